package de.corvane.util.lucene;

import org.apache.lucene.index.Term;
import org.apache.lucene.queryParser.ParseException;
import org.apache.lucene.queryParser.QueryParser;
import org.apache.lucene.search.MultiTermQuery;
import org.apache.lucene.search.Query;
import org.apache.lucene.search.TermQuery;
import org.apache.lucene.util.Version;

/**
 * What people type: words, "groups of words", the wildcards * and ?, words that must stand there (+) or must not (-), and
 * similar words (~). All other signs are text.
 */
final class TextQuery {
    private TextQuery() {}

    /** rewriting is how wildcards become words; null for the fastest way. */
    static Query parse(String text, String field, MultiTermQuery.RewriteMethod rewriting) {
        if (!field.equals(Lucene.CONTENT)) {
            return new TermQuery(new Term(field, text));
        }
        QueryParser parser = new QueryParser(Version.LUCENE_36, field, Lucene.ANALYZER);
        parser.setAllowLeadingWildcard(true);
        parser.setAutoGeneratePhraseQueries(true); // for words such as "Not-Aus"
        if (rewriting != null) {
            parser.setMultiTermRewriteMethod(rewriting);
        }
        // In lower case, "NOT" and "OR" are words. Letter by letter, as the index does it: "Σ" and "İ" differ else.
        String words = Lucene.compose(text).codePoints().map(Character::toLowerCase)
                .collect(StringBuilder::new, StringBuilder::appendCodePoint, StringBuilder::append).toString()
                .replaceAll("(?<!\\S)[-+~]+(?!\\S)", " ");
        try {
            return parser.parse(words.replaceAll("[\\\\()\\[\\]{}^:!&|]", "\\\\$0"));
        } catch (ParseException e) {
            return parsePlain(parser, words);
        }
    }

    private static Query parsePlain(QueryParser parser, String words) {
        try {
            return parser.parse(QueryParser.escape(words));
        } catch (ParseException e) {
            throw new IllegalArgumentException(e);
        }
    }
}
