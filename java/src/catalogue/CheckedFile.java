package catalogue;

import java.io.IOException;
import java.nio.ByteBuffer;
import java.nio.channels.FileChannel;
import java.nio.channels.FileLock;
import java.sql.Connection;
import java.sql.DriverManager;
import java.sql.SQLException;
import java.util.HashMap;
import java.util.Map;
import org.h2.engine.Constants;
import org.h2.store.fs.FileBaseDefault;
import org.h2.store.fs.FilePath;
import org.h2.store.fs.split.FilePathSplit;
import org.h2.util.IOUtils;

/**
 * The file of a database as H2 opens it. As soon as H2 has it locked, what it defines is checked in the same open file, and
 * H2 then reads the same bytes: who can write in the folder can neither exchange nor change it in between.
 */
public final class CheckedFile extends FilePathSplit {
    private static final int LINK = 90901; // a number that H2 does not use

    private static final ThreadLocal<Opening> OPENING = new ThreadLocal<>();

    static {
        OwnFile.register();
        FilePath.register(new CheckedFile()); // in place of H2's own for "split:"
    }

    private static final class Opening {
        private final String password;
        private RememberedFile file; // none when this program has the database open already
        private SQLException refusal;

        Opening(String password) {
            this.password = password;
        }
    }

    /** The only way to open the file of a database. */
    static Connection connect(String url, String user, String password) throws SQLException {
        if (url.matches("jdbc:h2:(?!(?:split|mem|ssl|tcp):).*")) {
            throw new SQLException(url + " would not be checked");
        }
        Opening opening = new Opening(url.contains(";CIPHER=") ? password : "");
        OPENING.set(opening);
        try {
            return DriverManager.getConnection(url, user, password);
        } catch (SQLException e) {
            IOUtils.closeSilently(opening.file); // H2 would keep the lock until Java has collected its garbage
            throw opening.refusal != null ? opening.refusal : e;
        } finally {
            OPENING.remove();
            if (opening.file != null) {
                opening.file.forget();
            }
        }
    }

    @Override
    public FilePath unwrap(String fileName) {
        return OwnFile.of(super.unwrap(fileName));
    }

    @Override
    public FileChannel open(String mode) throws IOException {
        Opening opening = OPENING.get();
        if (opening == null || !name.endsWith(Constants.SUFFIX_MV_FILE)) {
            return super.open(mode);
        }
        if (opening.file != null) {
            return new View(opening.file);
        }
        try {
            opening.file = new RememberedFile(super.open(mode), () -> check(opening));
            return opening.file;
        } catch (OwnFile.LinkException e) {
            opening.refusal = new SQLException(e.getMessage(), null, LINK, e);
            throw e;
        }
    }

    private void check(Opening opening) throws IOException {
        try {
            H2Definitions.check(name, opening.password);
        } catch (SQLException e) {
            opening.refusal = e;
            throw new IOException(e);
        }
    }

    private interface Check {
        void run() throws IOException;
    }

    /** Until the database is open, it gives again what was read from it before, whatever others have written since. */
    private static final class RememberedFile extends FileBaseDefault {
        private static final int BLOCK = 4096;

        private final FileChannel file;
        private final Check check;
        private volatile Map<Long, byte[]> blocks = new HashMap<>(); // null once the database is open
        private long size;

        RememberedFile(FileChannel file, Check check) throws IOException {
            this.file = file;
            this.check = check;
            size = file.size();
        }

        synchronized void forget() {
            blocks = null;
        }

        @Override
        public FileLock tryLock(long position, long length, boolean shared) throws IOException {
            FileLock lock = file.tryLock(position, length, shared);
            if (lock != null && size > 0) {
                check.run();
            }
            return lock;
        }

        @Override
        public long size() throws IOException {
            return blocks == null ? file.size() : size;
        }

        @Override
        public int read(ByteBuffer target, long position) throws IOException {
            return blocks == null ? file.read(target, position) : readRemembered(target, position);
        }

        private synchronized int readRemembered(ByteBuffer target, long position) throws IOException {
            if (blocks == null) {
                return file.read(target, position);
            }
            if (position >= size) {
                return -1;
            }
            int start = (int) (position % BLOCK);
            int length = (int) Math.min(Math.min(target.remaining(), BLOCK - start), size - position);
            target.put(getBlock(position / BLOCK), start, length);
            return length;
        }

        private byte[] getBlock(long number) throws IOException {
            byte[] block = blocks.get(number);
            if (block == null) {
                ByteBuffer buffer = ByteBuffer.allocate(BLOCK);
                while (buffer.hasRemaining() && file.read(buffer, number * BLOCK + buffer.position()) > 0) {}
                block = buffer.array();
                blocks.put(number, block);
            }
            return block;
        }

        @Override
        public int write(ByteBuffer source, long position) throws IOException {
            return blocks == null ? file.write(source, position) : writeRemembered(source, position);
        }

        private synchronized int writeRemembered(ByteBuffer source, long position) throws IOException {
            if (blocks == null) {
                return file.write(source, position);
            }
            ByteBuffer written = source.duplicate();
            int length = file.write(source, position);
            for (int done = 0; done < length; ) {
                int start = (int) ((position + done) % BLOCK);
                int part = Math.min(length - done, BLOCK - start);
                written.get(getBlock((position + done) / BLOCK), start, part);
                done += part;
            }
            size = Math.max(size, position + length);
            return length;
        }

        @Override
        protected synchronized void implTruncate(long newSize) throws IOException {
            file.truncate(newSize);
            size = Math.min(size, newSize);
            if (blocks != null) {
                blocks.keySet().removeIf(number -> (number + 1) * BLOCK > newSize);
            }
        }

        @Override
        public void force(boolean metaData) throws IOException {
            file.force(metaData);
        }

        @Override
        protected void implCloseChannel() throws IOException {
            file.close();
        }
    }

    /** For the check, which closes what it has read. H2 holds the lock. */
    private static final class View extends FileBaseDefault {
        private final RememberedFile file;

        View(RememberedFile file) {
            this.file = file;
        }

        @Override
        public long size() throws IOException {
            return file.size();
        }

        @Override
        public int read(ByteBuffer target, long position) throws IOException {
            return file.read(target, position);
        }

        @Override
        protected void implTruncate(long newSize) throws IOException {
            throw new IOException("only read");
        }

        @Override
        public FileLock tryLock(long position, long length, boolean shared) {
            return new FileLock(this, position, length, true) {
                @Override
                public boolean isValid() {
                    return true;
                }

                @Override
                public void release() {}
            };
        }
    }
}
