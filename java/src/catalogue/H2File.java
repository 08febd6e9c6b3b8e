package catalogue;

import java.io.File;
import java.io.IOException;
import java.nio.channels.FileChannel;
import java.nio.channels.NonWritableChannelException;
import java.sql.Connection;
import java.sql.SQLException;
import java.util.Collections;
import java.util.HashSet;
import java.util.Set;
import org.h2.engine.Database;
import org.h2.engine.SessionLocal;
import org.h2.jdbc.JdbcConnection;
import org.h2.message.DbException;
import org.h2.mvstore.Cursor;
import org.h2.mvstore.DataUtils;
import org.h2.mvstore.FileStore;
import org.h2.mvstore.MVMap;
import org.h2.mvstore.MVStore;
import org.h2.mvstore.MVStoreException;
import org.h2.mvstore.MVStoreTool;
import org.h2.mvstore.Page;
import org.h2.mvstore.tx.TransactionStore;
import org.h2.store.fs.FileUtils;

/** What H2 leaves to do for the file of a database. */
public final class H2File {
    private static final int ENOUGH_PERCENT = 50;
    private static final String NEW_FILE = ".tempFile";

    private static final String ORDERLY_END = "clean";

    /** Writes a row as it is. */
    private static final MVMap.DecisionMaker<Object> SAME_ROW = new MVMap.DecisionMaker<>() {
        @Override
        public MVMap.Decision decide(Object row, Object other) {
            return row == null ? MVMap.Decision.ABORT : MVMap.Decision.PUT;
        }

        @Override
        public <T> T selectValue(T row, T other) {
            return row;
        }
    };

    /** Files that could not grow. What they have within may still do, until their disk has room again. */
    private static final Set<String> CROWDED = Collections.synchronizedSet(new HashSet<>());

    private H2File() {}

    /**
     * To be called for every connection. Deleted blobs are removed when the database is closed. H2 would do it in a
     * thread of its own, and what is stored while that changes a map can count pages as free that the stored map still
     * needs: when the file ends there, it cannot be opened again.
     *
     * <p>False when the file cannot grow: then the connection is closed, and another one can go on without that.
     */
    static boolean prepare(Connection connection) {
        if (connection instanceof JdbcConnection h2 && h2.getSession() instanceof SessionLocal session) {
            Database database = session.getDatabase();
            if (database.isPersistent()) {
                database.setCloseDelay(0); // otherwise others could not write when the file tells to wait
            }
            MVStore store = database.getStore().getMvStore();
            store.setOldestVersionTracker(null);
            if (database.isPersistent() && !database.isReadOnly() && store.getReuseSpace() && canGrow(store)) {
                try {
                    protect(store);
                } catch (MVStoreException e) {
                    CROWDED.add(fileOf(store));
                    database.shutdownImmediately();
                    return false;
                }
            }
            keepDeletions(connection); // opening may have undone what a program left that was ended
        }
        return true;
    }

    private static String fileOf(MVStore store) {
        String name = store.getFileStore().getFileName();
        return name.substring(name.lastIndexOf(':') + 1);
    }

    private static boolean canGrow(MVStore store) {
        String file = fileOf(store);
        if (CROWDED.contains(file) && new File(file).getUsableSpace() > store.getFileStore().size()) {
            CROWDED.remove(file);
        }
        return !CROWDED.contains(file);
    }

    /**
     * Makes the file such that it opens in its newest state, whatever ended the program that wrote it and whatever ends
     * this one. H2 finds that state by the header or at the end of the file, and takes the file for damaged when the header
     * tells of an orderly end but something that is listed is missing: then it goes back to a far older state. So all is
     * written behind what is there, and the header changes only when it can point to what the disk has.
     */
    private static void protect(MVStore store) {
        store.setReuseSpace(false);
        store.setVersionsToKeep(Integer.MAX_VALUE);
        store.getStoreHeader().remove(ORDERLY_END);
        storeAnew(store);
        store.sync();
        store.getStoreHeader().put(ORDERLY_END, 1); // storing takes it away, and writes the header for that
        storeAnew(store);
        store.sync();
        store.setVersionsToKeep(0);
        store.setRetentionTime(-1); // the clocks of several computers differ
    }

    /**
     * To be called after each change; within a transaction its end does it. When rows are deleted such that all others
     * are in one branch of their tree, that branch is the whole tree from then on. If nothing in it has changed H2 does not
     * store this, and the file keeps the former tree: the rows are there again at the next opening, or the file is damaged
     * because their place was given back.
     */
    static void keepDeletions(Connection connection) {
        if (connection instanceof JdbcConnection h2
                && h2.getSession() instanceof SessionLocal session
                && session.getAutoCommit()) {
            Database database = session.getDatabase();
            if (database.isPersistent() && !database.isReadOnly()) {
                keepDeletions(database.getStore().getMvStore());
            }
        }
    }

    private static void keepDeletions(MVStore store) {
        if (store.isClosed()) { // a write has failed
            return;
        }
        boolean isComplete = true;
        Cursor<String, String> stored = store.getLayoutMap().cursor(DataUtils.META_ROOT);
        while (stored.hasNext() && stored.next().startsWith(DataUtils.META_ROOT)) {
            String id = stored.getKey().substring(DataUtils.META_ROOT.length());
            MVMap<Object, Object> map = store.getMap(Integer.parseInt(id, 16));
            if (map != null && !map.isClosed() && isForgotten(map.getRootPage(), stored.getValue())) {
                map.operate(map.firstKey(), null, SAME_ROW);
                isComplete = false;
            }
        }
        if (!isComplete) {
            store.commit();
        }
    }

    private static boolean isForgotten(Page<?, ?> root, String stored) {
        return root.isSaved() && !root.isLeaf() && root.getPos() != DataUtils.parseHexLong(stored);
    }

    private static void storeAnew(MVStore store) {
        store.setStoreVersion(store.getStoreVersion());
        store.commit();
    }

    /**
     * Closes a database that was written, with all its connections. In its own way of closing H2 moves the content
     * about, and a program that dies meanwhile leaves a file that cannot be opened again. Here only the place of what is
     * no longer in use is given back, once all else is on the disk.
     */
    static void close(Connection connection) {
        Database database = ((SessionLocal) ((JdbcConnection) connection).getSession()).getDatabase();
        MVStore store = database.getStore().getMvStore();
        try {
            database.getLobStorage().close();
            store.commit();
            keepDeletions(store);
            if (store.isClosed()) { // a write has failed
                CROWDED.add(fileOf(store));
                return;
            }
            if (store.getReuseSpace()) { // it could not grow
                return;
            }
            end(store);
        } catch (MVStoreException | DbException e) {
            CROWDED.add(fileOf(store));
            throw e;
        } finally {
            database.shutdownImmediately();
        }
    }

    private static void end(MVStore store) {
        storeAnew(store); // without the list of what is no longer in use
        storeAnew(store);
        store.sync();
        store.close();
    }

    /**
     * Makes the last whole state of a damaged file the one that it opens with. It can be a later one than H2 would take:
     * H2's own way of closing can leave a file whose last states it does not find again.
     */
    public static void recover(String file, String password) {
        MVStore store = builder(file, password).recoveryMode().open();
        try {
            protect(store);
            end(store);
        } finally {
            store.closeImmediately();
        }
    }

    /**
     * Some queries leave temporary tables, which H2 cannot take out of a file that is only read. All else is closed when
     * it says so.
     */
    static void closeReading(Connection connection) throws SQLException {
        boolean onlyReads = connection instanceof JdbcConnection h2
                && h2.getSession() instanceof SessionLocal session
                && session.getDatabase().isReadOnly();
        try {
            connection.close();
        } catch (SQLException e) {
            if (!onlyReads || !(e.getCause() instanceof MVStoreException)) {
                throw e;
            }
        }
    }

    /** H2FileState in C++ has the same in the same order. */
    private enum State { SOUND, IN_TRANSACTION, LACKS_LAST_CHANGES, UNREADABLE, LOST }

    public static int findState(String file, String password) {
        State state = stateOf(file, password, false);
        return (state == State.LACKS_LAST_CHANGES ? stateOf(file, password, true) : state).ordinal();
    }

    /** As H2 would open it, or in its last whole state. */
    private static State stateOf(String file, String password, boolean recovers) {
        FileStore opened = new FileStore(); // MVStore would leave its own one locked when others empty the file meanwhile
        try {
            opened.open(file, true, keyOf(password));
            MVStore.Builder builder = new MVStore.Builder().fileStore(opened).autoCommitDisabled().readOnly();
            try (MVStore store = (recovers ? builder.recoveryMode() : builder).open()) {
                if (recovers) {
                    // Half a file may only have the state before the first table was made.
                    boolean hasTables = store.getMapNames().stream().anyMatch(map -> map.matches("table\\.[1-9].*"));
                    return hasTables ? State.LACKS_LAST_CHANGES : State.LOST;
                }
                if (lacksLastState(store)) {
                    return State.LACKS_LAST_CHANGES;
                }
                boolean isInTransaction = store.getMapNames().stream()
                        .anyMatch(map -> map.startsWith(TransactionStore.UNDO_LOG_NAME_PREFIX) && store.hasData(map));
                return isInTransaction ? State.IN_TRANSACTION : State.SOUND;
            }
        } catch (MVStoreException | NonWritableChannelException e) { // the second for an empty file
            return State.UNREADABLE;
        } finally {
            opened.close();
        }
    }

    /** After an orderly end the header names the last state, and H2 goes back to an older one when a part of it is missing. */
    private static boolean lacksLastState(MVStore store) {
        return store.getStoreHeader().containsKey(ORDERLY_END)
                && DataUtils.readHexLong(store.getStoreHeader(), "version", 0) > store.getCurrentVersion();
    }

    /**
     * Writes the content of a closed database into the empty file beside it, which then takes its place, when most of the
     * old one is no longer in use.
     */
    public static void compact(String file, String password) throws IOException {
        if (compactInto(file, password, file + NEW_FILE)) {
            FileUtils.moveAtomicReplace(file + NEW_FILE, file);
        }
    }

    /** The same into a file that stays where it is. False when it is not worth it. */
    public static boolean compactInto(String file, String password, String target) throws IOException {
        try (MVStore source = builder(file, password).readOnly().open()) {
            if (lacksLastState(source)
                    || source.getFillRate() * source.getChunksFillRate() > ENOUGH_PERCENT * 100) {
                return false;
            }
            write(source, target, password);
            return true;
        }
    }

    private static void write(MVStore source, String file, String password) throws IOException {
        try (MVStore target = builder(file, password).compress().open()) {
            MVStoreTool.compact(source, target);
        }
        try (FileChannel written = FileUtils.open(file, "rw")) {
            written.force(true); // it is about to be the only one
        }
    }

    static MVStore.Builder builder(String file, String password) {
        MVStore.Builder builder = new MVStore.Builder().fileName(file).autoCommitDisabled();
        char[] key = keyOf(password);
        return key == null ? builder : builder.encryptionKey(key);
    }

    /** Null for a file that is not encrypted. */
    private static char[] keyOf(String password) {
        if (password.isEmpty()) {
            return null;
        }
        // The database takes it up to the first blank, and only the lower byte of each character.
        char[] key = password.split(" ", 2)[0].toCharArray();
        for (int i = 0; i < key.length; i++) {
            key[i] &= 0xff;
        }
        return key;
    }
}
