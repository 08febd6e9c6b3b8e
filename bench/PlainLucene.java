import java.io.File;
import java.util.ArrayList;
import java.util.List;
import java.util.Set;
import org.apache.lucene.analysis.standard.StandardAnalyzer;
import org.apache.lucene.document.Document;
import org.apache.lucene.document.Field;
import org.apache.lucene.index.IndexWriter;
import org.apache.lucene.index.IndexWriterConfig;
import org.apache.lucene.store.FSDirectory;
import org.apache.lucene.util.Version;

/** What bench_fulltext.cpp does, in plain Java. */
class PlainLucene {
    private static final List<String> TEXTS = new ArrayList<>();

    static void addText(String text) {
        TEXTS.add(text);
    }

    static void write(String folder) throws Exception {
        StandardAnalyzer analyzer = new StandardAnalyzer(Version.LUCENE_36, Set.of());
        IndexWriterConfig config = new IndexWriterConfig(Version.LUCENE_36, analyzer);
        config.setOpenMode(IndexWriterConfig.OpenMode.CREATE);
        try (IndexWriter writer = new IndexWriter(FSDirectory.open(new File(folder)), config)) {
            for (int i = 0; i < TEXTS.size(); i++) {
                Document document = new Document();
                document.add(new Field("key", "DE\t" + i + "\t", Field.Store.YES, Field.Index.NOT_ANALYZED_NO_NORMS));
                document.add(new Field("content", TEXTS.get(i), Field.Store.YES, Field.Index.ANALYZED));
                document.add(new Field("modified", "1700000000000", Field.Store.YES, Field.Index.NO));
                writer.addDocument(document);
            }
        }
    }
}
