package catalogue;

import java.io.IOException;
import java.nio.channels.FileChannel;
import java.sql.Connection;
import org.h2.engine.Database;
import org.h2.engine.SessionLocal;
import org.h2.jdbc.JdbcConnection;
import org.h2.mvstore.MVStore;
import org.h2.mvstore.MVStoreException;
import org.h2.mvstore.MVStoreTool;
import org.h2.mvstore.tx.TransactionStore;
import org.h2.store.fs.FileUtils;

/** What H2 leaves to do for the file of a database. */
public final class H2File {
    private static final int ENOUGH_PERCENT = 50;

    private H2File() {}

    /**
     * To be called for every connection. Deleted blobs are removed when the database is closed. H2 would do it in a
     * thread of its own, and what is stored while that changes a map can count pages as free that the stored map still
     * needs: when the file ends there, it cannot be opened again.
     */
    static void prepare(Connection connection) {
        if (connection instanceof JdbcConnection h2 && h2.getSession() instanceof SessionLocal session) {
            session.getDatabase().getStore().getMvStore().setOldestVersionTracker(null);
        }
    }

    /**
     * Closes a database that was written, with all its connections. In its own way of closing H2 moves the content
     * about, and a program that dies meanwhile leaves a file that cannot be opened again. Here everything is on the disk
     * already, but for the removal of blobs. Returns the number of the last state, as lastState does, 0 when it is not
     * known.
     */
    static long close(Connection connection) {
        Database database = ((SessionLocal) ((JdbcConnection) connection).getSession()).getDatabase();
        try {
            MVStore store = database.getStore().getMvStore();
            database.getLobStorage().close();
            store.commit();
            return store.isClosed() ? 0 : store.getCurrentVersion(); // closed: a write has failed
        } finally {
            database.shutdownImmediately();
        }
    }

    /**
     * The number of the last state that was stored in the file of a database; each later state has a higher one. It is
     * negative when a program ended in a transaction: H2 undoes that when the database is opened, but only for writing.
     * 0 when this program has the file open already, or when it cannot be read: then opening it tells why.
     */
    public static long lastState(String file, String password) {
        try (MVStore store = builder(file, password).readOnly().open()) {
            long state = store.getCurrentVersion();
            for (String map : store.getMapNames()) {
                if (map.startsWith(TransactionStore.UNDO_LOG_NAME_PREFIX) && store.hasData(map)) {
                    return -state;
                }
            }
            return state;
        } catch (MVStoreException e) {
            return 0;
        }
    }

    /**
     * Writes the content of a closed database into the empty file beside it, which then takes its place, when most of the
     * old one is no longer in use.
     */
    public static void compact(String file, String password) throws IOException {
        String copy = file + ".tempFile";
        try (MVStore source = builder(file, password).readOnly().open()) {
            if (source.getChunksFillRate() > ENOUGH_PERCENT) {
                return;
            }
            try (MVStore target = builder(copy, password).open()) {
                MVStoreTool.compact(source, target);
            }
        }
        try (FileChannel written = FileUtils.open(copy, "rw")) {
            written.force(true); // it is about to be the only one
        }
        FileUtils.moveAtomicReplace(copy, file);
    }

    private static MVStore.Builder builder(String file, String password) {
        MVStore.Builder builder = new MVStore.Builder().fileName(file).autoCommitDisabled();
        if (!password.isEmpty()) {
            // The database takes it up to the first blank, and only the lower byte of each character.
            char[] key = password.split(" ", 2)[0].toCharArray();
            for (int i = 0; i < key.length; i++) {
                key[i] &= 0xff;
            }
            builder.encryptionKey(key);
        }
        return builder;
    }
}
