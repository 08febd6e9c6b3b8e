package de.corvane.util.lucene;

import java.io.ByteArrayOutputStream;
import java.io.File;
import java.io.IOException;
import java.io.PrintStream;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.text.Normalizer;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.Collections;
import java.util.HashMap;
import java.util.List;
import java.util.Map;
import java.util.concurrent.Callable;
import org.apache.lucene.analysis.Analyzer;
import org.apache.lucene.analysis.standard.StandardAnalyzer;
import org.apache.lucene.document.Document;
import org.apache.lucene.document.Field;
import org.apache.lucene.document.MapFieldSelector;
import org.apache.lucene.index.IndexReader;
import org.apache.lucene.index.IndexWriter;
import org.apache.lucene.index.IndexWriterConfig;
import org.apache.lucene.index.IndexWriterConfig.OpenMode;
import org.apache.lucene.index.Term;
import org.apache.lucene.index.TermDocs;
import org.apache.lucene.index.TermEnum;
import org.apache.lucene.search.FieldCache;
import org.apache.lucene.search.IndexSearcher;
import org.apache.lucene.store.Directory;
import org.apache.lucene.store.FSDirectory;
import org.apache.lucene.store.LockObtainFailedException;
import org.apache.lucene.util.Version;

/**
 * The full-text index of a catalogue's documents, for programs that call one static method after the other. Each caller
 * has an id, under which one reader and one writer can be open. Nothing throws: numbers are 0 for success, and
 * getLastError tells what was wrong.
 *
 * <p>An entry has the fields "key", which is found as a whole, "content", the text with its words, "modified", the
 * milliseconds since 1970 of the text's last change, and "source", those of the document from which it was read. Older
 * entries lack the last one.
 */
public final class Lucene {
    static final int OK = 0;
    static final int FAILED = 1;
    static final int LOCKED = 4;
    static final int WRONG_PASSWORD = 5;

    static final String CONTENT = "content";
    /** For questions. Without stop words: they would turn "Not-Aus" into "aus". */
    static final Analyzer ANALYZER = new StandardAnalyzer(Version.LUCENE_36, Collections.emptySet());
    static final Analyzer TEXT_ANALYZER = new TextAnalyzer();

    private static final String KEY = "key";
    private static final String MODIFIED = "modified";
    private static final String SOURCE = "source";
    private static final String EVERYTHING = "*";
    private static final int ENCRYPTED = 3;
    private static final int BUFFER_MB = 64; // for texts until they are written

    private static final Map<String, IndexWriter> WRITERS = new HashMap<>();
    private static final Map<String, OpenReader> READERS = new HashMap<>();
    private static final ByteArrayOutputStream DEBUG_TEXT = new ByteArrayOutputStream();
    private static int lastId;
    private static String lastError = "";

    private static final class OpenReader {
        private final int maxHits;
        private IndexReader reader;
        private boolean canDelete;

        OpenReader(IndexReader reader, int maxHits) {
            this.reader = reader;
            this.maxHits = maxHits;
        }
    }

    private interface Step {
        void run() throws Exception;
    }

    private Lucene() {}

    private static int attempt(Step step) {
        try {
            step.run();
            return OK;
        } catch (Throwable e) {
            lastError = e.getMessage() == null ? e.toString() : e.getMessage();
            return e instanceof LockObtainFailedException ? LOCKED
                    : e instanceof IndexFolder.WrongPasswordException ? WRONG_PASSWORD : FAILED;
        }
    }

    private static <T> T attempt(T otherwise, Callable<T> step) {
        List<T> result = new ArrayList<>();
        return attempt(() -> result.add(step.call())) == OK ? result.get(0) : otherwise;
    }

    /** An id that no other caller in this program has. */
    public static String newId() {
        return String.format("%08X", ++lastId);
    }

    public static String getLastError() {
        return lastError;
    }

    /** Whether the steps of writing are kept for getDebugString. */
    public static void setDebug(boolean on) {
        IndexWriter.setDefaultInfoStream(on ? new PrintStream(DEBUG_TEXT, true) : null);
    }

    /** What was kept since the last call. */
    public static String getDebugString() {
        String text = DEBUG_TEXT.toString();
        DEBUG_TEXT.reset();
        return text;
    }

    private static Directory openFolder(int mode, Object path, String cipher, String password, boolean forWriting)
            throws IOException {
        return IndexFolder.open(new File(path.toString()), cipher, mode == ENCRYPTED ? password : "", forWriting);
    }

    // Writing

    /**
     * Opens an index for writing, or begins a new one, which takes the place of the former when it is closed. The mode is
     * 3 for encrypted indexes, else 2.
     */
    public static int writeIndexInit(int mode, String id, Object path, String cipher, String password, boolean create) {
        return attempt(() -> {
            IndexWriterConfig config = new IndexWriterConfig(Version.LUCENE_36, TEXT_ANALYZER);
            config.setOpenMode(create ? OpenMode.CREATE : OpenMode.APPEND).setRAMBufferSizeMB(BUFFER_MB);
            writeIndexRollback(id);
            WRITERS.put(id, new IndexWriter(openFolder(mode, path, cipher, password, true), config));
        });
    }

    /** Whether another writer is at work. The lock of one that was killed is taken away. */
    public static boolean writeIndexIsLocked(String path) {
        return attempt(true, () -> IndexWriter.isLocked(FSDirectory.open(new File(path))));
    }

    /** Adds texts, each under its key, with the dates of their files. The encoding counts for those without a mark. */
    public static boolean writeIndexAddTextFiles(String id, String[] files, String[] keys, String encoding) {
        boolean added = true;
        for (int i = 0; i < files.length; i++) {
            File file = new File(files[i]);
            String key = keys[i];
            added &= attempt(() -> add(id, key, readText(file, encoding), file.lastModified() / 1000 * 1000, "")) == OK;
        }
        return added;
    }

    private static String readText(File file, String encoding) throws IOException {
        byte[] bytes = Files.readAllBytes(file.toPath());
        if (bytes.length >= 3 && bytes[0] == (byte) 0xEF && bytes[1] == (byte) 0xBB && bytes[2] == (byte) 0xBF) {
            return new String(bytes, 3, bytes.length - 3, StandardCharsets.UTF_8);
        }
        boolean isUtf16 = bytes.length >= 2 && (bytes[0] & 0xFF) + (bytes[1] & 0xFF) == 0xFF + 0xFE;
        return new String(bytes, isUtf16 ? "UTF-16" : encoding);
    }

    /**
     * Some documents have the accents of letters beside them, as characters of their own, and marks where words may be
     * divided. At the end of a line such a mark is a hyphen.
     */
    static String compose(String text) {
        String plain = text.indexOf('\u00AD') < 0 ? text
                : text.replaceAll("\u00AD(?=[ \\t]*\\R)", "-").replace("\u00AD", "");
        return Normalizer.normalize(plain, Normalizer.Form.NFC);
    }

    private static Document add(String id, String key, String content, long modified, String source)
            throws IOException {
        Document document = new Document();
        document.add(new Field(KEY, key, Field.Store.YES, Field.Index.NOT_ANALYZED_NO_NORMS));
        document.add(new Field(CONTENT, compose(content), Field.Store.YES, Field.Index.ANALYZED));
        document.add(new Field(MODIFIED, Long.toString(modified), Field.Store.YES, Field.Index.NO));
        if (!source.isEmpty()) {
            document.add(new Field(SOURCE, source, Field.Store.YES, Field.Index.NO));
        }
        WRITERS.get(id).updateDocument(new Term(KEY, key), document);
        return document;
    }

    /**
     * Adds a text in place of the one that has the same key. Null when that failed. The source is the time of the
     * document, empty when it is not known; the last one is not used.
     */
    public static Document writeIndexAddTextFile(String id, String key, String content, long modified, String source,
            String reserved) {
        return attempt(null, () -> add(id, key, content, modified, source));
    }

    /** Makes searches faster, and takes what was deleted out of the files of the index. */
    public static int writeIndexOptimize(String id) {
        return attempt(() -> WRITERS.get(id).forceMerge(1));
    }

    /** Until then readers see the index as it was. When it fails, the index stays so. */
    public static int writeIndexClose(String id) {
        int result = attempt(() -> {
            IndexWriter writer = WRITERS.get(id);
            if (writer.getConfig().getOpenMode() == OpenMode.CREATE) {
                writer.forceMerge(1);
            }
            writer.close();
        });
        if (result == OK) {
            WRITERS.remove(id);
        } else {
            String reason = lastError;
            writeIndexRollback(id);
            lastError = reason;
        }
        return result;
    }

    /** Closes the writer, if there is one, and leaves the index as it was. */
    public static int writeIndexRollback(String id) {
        IndexWriter writer = WRITERS.remove(id);
        return writer == null ? OK : attempt(writer::rollback);
    }

    // Reading

    /** A search gives the best maxHits entries. */
    public static int readIndexInit(int mode, String id, Object path, String cipher, String password, int maxHits) {
        readIndexClose(id);
        return attempt(() -> READERS.put(id,
                new OpenReader(IndexReader.open(openFolder(mode, path, cipher, password, false)), maxHits)));
    }

    /** Removes what was to be removed. */
    public static int readIndexClose(String id) {
        OpenReader open = READERS.remove(id);
        return open == null ? OK : attempt(open.reader::close);
    }

    /** Whether the index is still as it was when it was opened. */
    public static boolean readIndexIsCurrent(String id) {
        return attempt(false, () -> READERS.get(id).reader.isCurrent());
    }

    /** The entries that a search finds, the best first; "*" finds all, in no special order. */
    public static int[] readIndexFindDocumentIds(String id, String query, String field) {
        return attempt(new int[0], () -> {
            OpenReader open = READERS.get(id);
            if (query.equals(EVERYTHING)) {
                return listAll(open.reader);
            }
            try (IndexSearcher searcher = new IndexSearcher(open.reader)) {
                return Arrays.stream(searcher.search(TextQuery.parse(query, field, null), open.maxHits).scoreDocs)
                        .mapToInt(hit -> hit.doc).toArray();
            }
        });
    }

    private static int[] listAll(IndexReader reader) throws IOException {
        int[] ids = new int[reader.numDocs()];
        try (TermDocs documents = reader.termDocs(null)) {
            for (int i = 0; documents.next(); i++) {
                ids[i] = documents.doc();
            }
        }
        return ids;
    }

    public static String[] readIndexFindDocumentKeys(String id, String query, String field) {
        return attempt(new String[0], () -> {
            String[] keys = FieldCache.DEFAULT.getStrings(READERS.get(id).reader, KEY);
            return Arrays.stream(readIndexFindDocumentIds(id, query, field)).mapToObj(document -> keys[document])
                    .toArray(String[]::new);
        });
    }

    public static Document[] readIndexFindDocuments(String id, String query, String field) {
        return Arrays.stream(readIndexFindDocumentIds(id, query, field))
                .mapToObj(document -> readIndexGetDocumentWithId(id, document)).toArray(Document[]::new);
    }

    /** Null when there is none. */
    public static Document readIndexGetDocumentWithKey(String id, String key) {
        return attempt(null, () -> {
            int document = findKey(READERS.get(id).reader, key);
            return document < 0 ? null : READERS.get(id).reader.document(document);
        });
    }

    private static int findKey(IndexReader reader, String key) throws IOException {
        try (TermDocs documents = reader.termDocs(new Term(KEY, key))) {
            return documents.next() ? documents.doc() : -1;
        }
    }

    public static Document readIndexGetDocumentWithId(String id, int document) {
        return attempt(null, () -> READERS.get(id).reader.document(document));
    }

    public static String readIndexGetDocumentKeyWithId(String id, int document) {
        return attempt(null, () -> FieldCache.DEFAULT.getStrings(READERS.get(id).reader, KEY)[document]);
    }

    /** The text; null when there is no such entry. */
    public static String readIndexGetContent(String id, String key) {
        return attempt(null, () -> {
            int document = findKey(READERS.get(id).reader, key);
            return document < 0 ? null : readField(READERS.get(id).reader, document, CONTENT);
        });
    }

    /** Reads no text, unlike the whole entry. -1 when there is none. */
    public static long readIndexGetModified(String id, String key) {
        return readTime(id, key, MODIFIED);
    }

    /** The same for the time of the document. */
    public static long readIndexGetSource(String id, String key) {
        return readTime(id, key, SOURCE);
    }

    private static long readTime(String id, String key, String field) {
        return attempt(-1L, () -> {
            IndexReader reader = READERS.get(id).reader;
            int document = findKey(reader, key);
            String time = document < 0 ? null : readField(reader, document, field);
            return time == null ? -1 : Long.parseLong(time);
        });
    }

    private static String readField(IndexReader reader, int document, String field) throws IOException {
        return reader.document(document, new MapFieldSelector(field)).get(field);
    }

    /** The words of a field from one to another, in order; withLast tells whether that one counts, too. */
    public static String[] readIndexGetWords(String id, String field, boolean withLast, String first, String last) {
        List<String> words = new ArrayList<>();
        attempt(() -> {
            try (TermEnum terms = READERS.get(id).reader.terms(new Term(field, first))) {
                for (Term term = terms.term(); term != null && term.field().equals(field)
                        && term.text().compareTo(last) < (withLast ? 1 : 0); term = terms.term()) {
                    words.add(term.text());
                    terms.next();
                }
            }
        });
        return words.toArray(new String[0]);
    }

    /**
     * The parts of an entry's text in which most of the searched words stand, at most count, in their order. Each of the
     * words gets the marks before and after it. The length is about that of a part.
     */
    public static String[] readIndexGetContexts(String id, String query, String field, String before, String after,
            int document, int length, int count) {
        return attempt(new String[0], () -> new TextContexts(readField(READERS.get(id).reader, document, field), query,
                field).get(before, after, length, count));
    }

    /** Removes the entries with these keys as soon as the reader is closed. */
    @SuppressWarnings("deprecation") // a writer could not be open beside the reader
    public static boolean readIndexRemoveDocuments(String id, String[] keys) {
        return attempt(() -> {
            OpenReader open = READERS.get(id);
            if (!open.canDelete) {
                IndexReader former = open.reader;
                open.reader = former.clone(false);
                former.close();
                open.canDelete = true;
            }
            for (String key : keys) {
                open.reader.deleteDocuments(new Term(KEY, key));
            }
        }) == OK;
    }
}
