package de.corvane.util.lucene;

import java.io.IOException;
import java.io.StringReader;
import java.util.ArrayList;
import java.util.Comparator;
import java.util.HashSet;
import java.util.List;
import java.util.Set;
import org.apache.lucene.analysis.TokenStream;
import org.apache.lucene.analysis.tokenattributes.CharTermAttribute;
import org.apache.lucene.analysis.tokenattributes.OffsetAttribute;
import org.apache.lucene.document.Document;
import org.apache.lucene.document.Field;
import org.apache.lucene.index.IndexReader;
import org.apache.lucene.index.IndexWriter;
import org.apache.lucene.index.IndexWriterConfig;
import org.apache.lucene.index.Term;
import org.apache.lucene.search.IndexSearcher;
import org.apache.lucene.search.MultiTermQuery;
import org.apache.lucene.search.Query;
import org.apache.lucene.store.RAMDirectory;
import org.apache.lucene.util.Version;

/** Finds the places of a text that show why a search has found it. */
final class TextContexts {
    private static final int MAX_WORDS = 1000; // that one wildcard stands for
    /** People wait for it. */
    private static final int MAX_LENGTH = 1 << 22;

    private record Word(String text, int start, int end) {}

    /** From the first to the last of some found words. The length is 0 for a single one. */
    private record Place(int first, int last, int differentWords, int length) {}

    private final String text;
    private final List<Word> found;

    TextContexts(String text, String query, String field) throws IOException {
        this.text = text.substring(0, Math.min(text.length(), MAX_LENGTH));
        List<Word> words = readWords(this.text);
        Set<String> searched = findSearchedWords(words, query, field);
        words.removeIf(word -> !searched.contains(word.text));
        found = words;
    }

    private static List<Word> readWords(String text) throws IOException {
        List<Word> words = new ArrayList<>();
        try (TokenStream stream = Lucene.TEXT_ANALYZER.tokenStream("", new StringReader(text))) {
            CharTermAttribute word = stream.addAttribute(CharTermAttribute.class);
            OffsetAttribute place = stream.addAttribute(OffsetAttribute.class);
            while (stream.incrementToken()) {
                words.add(new Word(word.toString(), place.startOffset(), place.endOffset()));
            }
        }
        return words;
    }

    /** An index of these words alone tells which of them the query means. */
    private static Set<String> findSearchedWords(List<Word> words, String query, String field) throws IOException {
        Set<String> different = new HashSet<>();
        words.forEach(word -> different.add(word.text));
        RAMDirectory folder = new RAMDirectory();
        try (IndexWriter writer = new IndexWriter(folder, new IndexWriterConfig(Version.LUCENE_36, Lucene.ANALYZER))) {
            Document document = new Document();
            document.add(new Field(field, String.join(" ", different), Field.Store.NO, Field.Index.ANALYZED));
            writer.addDocument(document);
        }
        Set<Term> terms = new HashSet<>();
        try (IndexReader reader = IndexReader.open(folder); IndexSearcher searcher = new IndexSearcher(reader)) {
            Query parsed = TextQuery.parse(query, field,
                    new MultiTermQuery.TopTermsScoringBooleanQueryRewrite(MAX_WORDS));
            searcher.rewrite(parsed).extractTerms(terms);
        }
        Set<String> searched = new HashSet<>();
        terms.forEach(term -> searched.add(term.text()));
        return searched;
    }

    String[] get(String before, String after, int length, int count) {
        List<Place> places = findPlaces(length);
        // Groups of words stand close together.
        places.sort(Comparator.comparingInt((Place place) -> -place.differentWords).thenComparingInt(Place::length));
        List<Place> best = new ArrayList<>();
        for (Place place : places) {
            if (best.size() < count && best.stream().allMatch(other -> isApart(place, other, length))) {
                best.add(place);
            }
        }
        best.sort(Comparator.comparingInt(Place::first));
        return best.stream().map(place -> show(place, before, after, length)).toArray(String[]::new);
    }

    /** One for each found word, with those that follow it in the length. */
    private List<Place> findPlaces(int length) {
        List<Place> places = new ArrayList<>();
        for (int first = 0; first < found.size(); first++) {
            Set<String> different = new HashSet<>();
            int last = first;
            for (int i = first; i < found.size() && found.get(i).end - found.get(first).start <= length; i++) {
                last = different.add(found.get(i).text) ? i : last;
            }
            int end = last > first ? found.get(last).end : found.get(first).start;
            places.add(new Place(first, last, different.size(), end - found.get(first).start));
        }
        return places;
    }

    private boolean isApart(Place a, Place b, int length) {
        return Math.abs(found.get(a.first).start - found.get(b.first).start) > length;
    }

    private String show(Place place, String before, String after, int length) {
        int start = found.get(place.first).start;
        int end = found.get(place.last).end;
        // More behind the words than before them: narrow columns show only the beginning.
        int margin = Math.max(0, length - (end - start));
        int first = start - margin / 4;
        int from = first <= 0 ? 0 : text.indexOf(' ', first);
        from = from < 0 || from > start ? start : from;
        int last = end + margin * 3 / 4;
        int to = last >= text.length() ? text.length() : Math.max(end, text.lastIndexOf(' ', last));
        StringBuilder shown = new StringBuilder(from > 0 ? "... " : "");
        int next = from;
        for (Word word : found) {
            if (word.start >= next && word.end <= to) {
                shown.append(text, next, word.start).append(before).append(text, word.start, word.end).append(after);
                next = word.end;
            }
        }
        shown.append(text, next, to).append(to < text.length() ? " ..." : "");
        return shown.toString().replaceAll("\\s+", " ").strip();
    }
}
