package de.corvane.util.lucene;

import java.io.BufferedReader;
import java.io.EOFException;
import java.io.IOException;
import java.io.InputStreamReader;
import java.io.PrintStream;
import java.io.Reader;
import java.nio.charset.StandardCharsets;

/**
 * Writes an index for another program, which sends commands on the standard input: fields in UTF-8 with a line feed
 * between them and a carriage return and a line feed behind the last one. Texts can have several lines: the field before
 * them tells their length in UTF-16 units. What is wrong stands on the standard error.
 */
public final class LuceneStreamCommands {
    /** All else is in the index. */
    private static final int TEXTS_FAILED = 2;

    private static final PrintStream ERRORS = new PrintStream(System.err, true, StandardCharsets.UTF_8);

    private final Reader input;
    private boolean allAdded = true;

    private LuceneStreamCommands(Reader input) {
        this.input = input;
    }

    /** Ends after the index is closed. When the other program ends first, the index stays as it was. */
    public static void main(String[] arguments) {
        Reader input = new InputStreamReader(System.in, StandardCharsets.UTF_8);
        int result = Lucene.FAILED;
        try {
            result = new LuceneStreamCommands(new BufferedReader(input, 1 << 16)).run();
        } catch (IOException | RuntimeException e) {
            ERRORS.println(e);
        }
        System.exit(result);
    }

    private int run() throws IOException {
        while (true) {
            String command = readField();
            switch (command) {
                case "writeIndexInit" -> {
                    int result = open();
                    if (result != Lucene.OK) {
                        return report(result);
                    }
                }
                case "writeIndexAddTextFile" -> add();
                case "writeIndexClose" -> {
                    int result = Lucene.writeIndexClose(readField());
                    return result != Lucene.OK ? report(result) : allAdded ? Lucene.OK : TEXTS_FAILED;
                }
                default -> throw new IOException("Unknown command: " + command);
            }
        }
    }

    private int open() throws IOException {
        int mode = Integer.parseInt(readField());
        String id = readField();
        String path = readField();
        String cipher = readField();
        String password = readField();
        return Lucene.writeIndexInit(mode, id, path, cipher, password, Boolean.parseBoolean(readField()));
    }

    private void add() throws IOException {
        String id = readField();
        String key = readField();
        String content = readText(Integer.parseInt(readField()));
        long modified = Long.parseLong(readField());
        if (Lucene.writeIndexAddTextFile(id, key, content, modified, readField(), readField()) == null) {
            allAdded = false;
            ERRORS.println(key.replace('\t', ' ') + ": " + Lucene.getLastError());
        }
    }

    private static int report(int result) {
        ERRORS.println(Lucene.getLastError());
        return result;
    }

    private String readField() throws IOException {
        StringBuilder field = new StringBuilder();
        for (int unit = input.read(); unit != '\n'; unit = input.read()) {
            if (unit < 0) {
                throw new EOFException("The other program has ended");
            }
            field.append((char) unit);
        }
        boolean isLast = field.length() > 0 && field.charAt(field.length() - 1) == '\r';
        return isLast ? field.substring(0, field.length() - 1) : field.toString();
    }

    /** With the line feed behind it. */
    private String readText(int length) throws IOException {
        char[] text = new char[length + 1];
        for (int read = 0; read < text.length;) {
            int count = input.read(text, read, text.length - read);
            if (count < 0) {
                throw new EOFException("The other program has ended");
            }
            read += count;
        }
        return new String(text, 0, length);
    }
}
