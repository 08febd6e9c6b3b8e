package de.corvane.util.lucene;

import java.io.EOFException;
import java.io.File;
import java.io.IOException;
import java.io.RandomAccessFile;
import java.nio.ByteBuffer;
import java.nio.channels.FileChannel;
import java.security.GeneralSecurityException;
import java.security.SecureRandom;
import java.util.Arrays;
import javax.crypto.Cipher;
import javax.crypto.SecretKey;
import javax.crypto.spec.IvParameterSpec;
import org.apache.lucene.store.FSDirectory;
import org.apache.lucene.store.IndexInput;
import org.apache.lucene.store.IndexOutput;

/**
 * A folder whose files are enciphered in blocks, each with an initial vector of its own: Lucene goes back in files that
 * it writes, and reads them anywhere.
 */
final class EncryptedDirectory extends FSDirectory {
    private static final int STORED_SIZE = 4096;
    private static final int VECTOR_SIZE = 16;
    /** The padding takes at least one byte. */
    private static final int BLOCK_SIZE = STORED_SIZE - VECTOR_SIZE - 1;

    private final SecretKey key;
    private final ThreadLocal<Cipher> cipher;
    private final SecureRandom random = new SecureRandom();

    EncryptedDirectory(File folder, String cipherName, SecretKey key) throws IOException {
        super(folder, null);
        this.key = key;
        cipher = ThreadLocal.withInitial(() -> {
            try {
                return Cipher.getInstance(cipherName);
            } catch (GeneralSecurityException e) {
                throw new IllegalArgumentException(e);
            }
        });
    }

    @Override
    public IndexOutput createOutput(String name) throws IOException {
        ensureOpen();
        ensureCanWrite(name);
        return new Output(name);
    }

    @Override
    public IndexInput openInput(String name, int bufferSize) throws IOException {
        ensureOpen();
        return new Input(name);
    }

    @Override
    public long fileLength(String name) throws IOException {
        ensureOpen();
        try (Blocks blocks = new Blocks(name, "r")) {
            return blocks.length();
        }
    }

    private final class Blocks implements AutoCloseable {
        private final RandomAccessFile file;
        private final FileChannel channel;

        Blocks(String name, String mode) throws IOException {
            file = new RandomAccessFile(new File(directory, name), mode);
            channel = file.getChannel();
        }

        /** Empty behind the end. */
        byte[] read(long number) throws IOException {
            ByteBuffer stored = ByteBuffer.allocate(STORED_SIZE);
            while (stored.hasRemaining() && channel.read(stored, number * STORED_SIZE + stored.position()) > 0) {
                // The rest may come with the next call.
            }
            return stored.position() == 0 ? new byte[0]
                    : convert(Cipher.DECRYPT_MODE, stored.array(), stored.array(), VECTOR_SIZE, stored.position());
        }

        void write(long number, byte[] block, int size) throws IOException {
            byte[] vector = new byte[VECTOR_SIZE];
            random.nextBytes(vector);
            byte[] text = convert(Cipher.ENCRYPT_MODE, vector, block, 0, size);
            file.seek(number * STORED_SIZE);
            byte[] stored = Arrays.copyOf(vector, VECTOR_SIZE + text.length);
            System.arraycopy(text, 0, stored, VECTOR_SIZE, text.length);
            file.write(stored);
        }

        long length() throws IOException {
            long last = Math.max(0, channel.size() - 1) / STORED_SIZE;
            return last * BLOCK_SIZE + read(last).length;
        }

        private byte[] convert(int mode, byte[] vector, byte[] bytes, int start, int end) throws IOException {
            try {
                Cipher converter = cipher.get();
                converter.init(mode, key, new IvParameterSpec(vector, 0, VECTOR_SIZE));
                return converter.doFinal(bytes, start, end - start);
            } catch (GeneralSecurityException | IllegalArgumentException e) {
                throw new IOException("The index cannot be deciphered: " + e.getMessage(), e);
            }
        }

        @Override
        public void close() throws IOException {
            file.close();
        }
    }

    private final class Output extends IndexOutput {
        private final String name;
        private final Blocks blocks;
        private final byte[] block = new byte[BLOCK_SIZE];
        private long number;
        private int size;
        private int position;
        private boolean changed;
        private long end;

        Output(String name) throws IOException {
            this.name = name;
            blocks = new Blocks(name, "rw");
        }

        @Override
        public void writeByte(byte value) throws IOException {
            if (position == BLOCK_SIZE) {
                goTo(number + 1);
            }
            block[position++] = value;
            size = Math.max(size, position);
            changed = true;
        }

        @Override
        public void writeBytes(byte[] bytes, int offset, int length) throws IOException {
            for (int written = 0; written < length;) {
                if (position == BLOCK_SIZE) {
                    goTo(number + 1);
                }
                int count = Math.min(length - written, BLOCK_SIZE - position);
                System.arraycopy(bytes, offset + written, block, position, count);
                written += count;
                position += count;
                size = Math.max(size, position);
                changed = true;
            }
        }

        private void goTo(long next) throws IOException {
            flush();
            byte[] old = next * BLOCK_SIZE < end ? blocks.read(next) : new byte[0];
            System.arraycopy(old, 0, block, 0, old.length);
            number = next;
            size = old.length;
            position = 0;
        }

        @Override
        public void flush() throws IOException {
            if (changed) {
                blocks.write(number, block, size);
                end = length();
                changed = false;
            }
        }

        @Override
        public void seek(long target) throws IOException {
            if (target / BLOCK_SIZE != number) {
                goTo(target / BLOCK_SIZE);
            }
            position = (int) (target % BLOCK_SIZE);
        }

        @Override
        public long getFilePointer() {
            return number * BLOCK_SIZE + position;
        }

        @Override
        public long length() {
            return Math.max(end, number * BLOCK_SIZE + size);
        }

        @Override
        public void close() throws IOException {
            try (blocks) {
                flush();
            }
            staleFiles.add(name); // to be synced
        }
    }

    private final class Input extends IndexInput {
        private final Blocks blocks;
        private final long length;
        private boolean isClone;
        private byte[] block = new byte[0];
        private long number = -1;
        private int position;

        Input(String name) throws IOException {
            super(name);
            blocks = new Blocks(name, "r");
            length = blocks.length();
            goTo(0);
        }

        private void goTo(long next) throws IOException {
            block = blocks.read(next);
            number = next;
            position = 0;
        }

        private void fill() throws IOException {
            if (position < block.length) {
                return;
            }
            if (getFilePointer() >= length) {
                throw new EOFException(toString());
            }
            goTo(number + 1);
        }

        @Override
        public byte readByte() throws IOException {
            fill();
            return block[position++];
        }

        @Override
        public void readBytes(byte[] bytes, int offset, int count) throws IOException {
            for (int read = 0; read < count;) {
                fill();
                int part = Math.min(count - read, block.length - position);
                System.arraycopy(block, position, bytes, offset + read, part);
                read += part;
                position += part;
            }
        }

        @Override
        public void seek(long target) throws IOException {
            if (target / BLOCK_SIZE != number) {
                goTo(target / BLOCK_SIZE);
            }
            position = (int) (target % BLOCK_SIZE);
        }

        @Override
        public long getFilePointer() {
            return number * BLOCK_SIZE + position;
        }

        @Override
        public long length() {
            return length;
        }

        /** Nothing writes into a block that was read, so both can go on with it. */
        @Override
        public Object clone() {
            Input copy = (Input) super.clone();
            copy.isClone = true;
            return copy;
        }

        @Override
        public void close() throws IOException {
            if (!isClone) {
                blocks.close();
            }
        }
    }
}
