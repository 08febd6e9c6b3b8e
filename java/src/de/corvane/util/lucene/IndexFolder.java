package de.corvane.util.lucene;

import java.io.File;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.security.GeneralSecurityException;
import java.security.SecureRandom;
import java.util.Arrays;
import javax.crypto.SecretKeyFactory;
import javax.crypto.spec.PBEKeySpec;
import javax.crypto.spec.SecretKeySpec;
import org.apache.lucene.store.Directory;
import org.apache.lucene.store.FSDirectory;

/** Opens the folder of an index. The key of an encrypted one comes from its password and from a file beside the index. */
final class IndexFolder {
    static final class WrongPasswordException extends IOException {
        private static final long serialVersionUID = 1;

        WrongPasswordException() {
            super("The index has another password");
        }
    }

    private static final String SEAL_NAME = "password.check";
    private static final int SALT_SIZE = 16;
    private static final int KEY_SIZE = 32;
    private static final int CHECK_SIZE = 16;
    private static final int ROUNDS = 100_000;

    private IndexFolder() {}

    /** For writing, a folder without an index takes any password, or none. */
    static Directory open(File folder, String cipher, String password, boolean forWriting) throws IOException {
        // A synchronised folder keeps "segments_1 (conflicted copy)" when two computers have written. Lucene fails on it.
        File[] conflicts = folder.listFiles((parent, name) -> name.matches("segments_1[^0-9a-z].*"));
        if (conflicts != null && new File(folder, "segments_1").exists()) {
            for (File conflict : conflicts) {
                conflict.delete();
            }
        }
        Path seal = folder.toPath().resolve(SEAL_NAME);
        boolean isNew = forWriting && !holdsIndex(folder);
        if (password.isEmpty()) {
            if (isNew) {
                Files.deleteIfExists(seal);
            } else if (Files.exists(seal) && Files.size(seal) > 0) {
                throw new WrongPasswordException();
            }
            return FSDirectory.open(folder);
        }
        byte[] key = readKey(seal, password);
        if (key.length == 0 && isNew) {
            writeSeal(seal, password);
            key = readKey(seal, password);
        }
        if (key.length == 0) {
            throw new WrongPasswordException();
        }
        return new EncryptedDirectory(folder, cipher, new SecretKeySpec(key, "AES"));
    }

    static boolean holdsIndex(File folder) {
        String[] files = folder.list((parent, name) -> name.startsWith("segments"));
        return files != null && files.length > 0;
    }

    /** Empty unless the password is the right one. */
    private static byte[] readKey(Path seal, String password) throws IOException {
        byte[] stored = Files.exists(seal) ? Files.readAllBytes(seal) : new byte[0];
        if (stored.length != SALT_SIZE + CHECK_SIZE) {
            return new byte[0];
        }
        byte[] derived = derive(password, Arrays.copyOf(stored, SALT_SIZE));
        boolean fits = Arrays.equals(stored, SALT_SIZE, stored.length, derived, KEY_SIZE, derived.length);
        return Arrays.copyOf(derived, fits ? KEY_SIZE : 0);
    }

    private static void writeSeal(Path seal, String password) throws IOException {
        byte[] text = new byte[SALT_SIZE + CHECK_SIZE];
        new SecureRandom().nextBytes(text);
        System.arraycopy(derive(password, Arrays.copyOf(text, SALT_SIZE)), KEY_SIZE, text, SALT_SIZE, CHECK_SIZE);
        Files.createDirectories(seal.getParent());
        Files.write(seal, text);
    }

    /** The key, then what tells whether a password is the right one. */
    private static byte[] derive(String password, byte[] salt) throws IOException {
        try {
            PBEKeySpec spec = new PBEKeySpec(password.toCharArray(), salt, ROUNDS, (KEY_SIZE + CHECK_SIZE) * 8);
            return SecretKeyFactory.getInstance("PBKDF2WithHmacSHA256").generateSecret(spec).getEncoded();
        } catch (GeneralSecurityException e) {
            throw new IOException(e);
        }
    }
}
