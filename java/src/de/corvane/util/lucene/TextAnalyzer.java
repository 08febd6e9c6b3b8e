package de.corvane.util.lucene;

import java.io.IOException;
import java.io.Reader;
import java.io.StringReader;
import java.util.ArrayDeque;
import java.util.Deque;
import java.util.regex.Matcher;
import java.util.regex.Pattern;
import org.apache.lucene.analysis.Analyzer;
import org.apache.lucene.analysis.TokenFilter;
import org.apache.lucene.analysis.TokenStream;
import org.apache.lucene.analysis.tokenattributes.CharTermAttribute;
import org.apache.lucene.analysis.tokenattributes.OffsetAttribute;
import org.apache.lucene.analysis.tokenattributes.PositionIncrementAttribute;

/**
 * Takes the words out of texts, for the index. Some stand there in two ways, so that questions find them in both: words
 * that are divided at the end of a line also as a whole, and those behind an apostrophe, as in "l'entretien", also without
 * what stands before it. The apostrophe itself can be the one of the keyboard or that of printers.
 */
final class TextAnalyzer extends Analyzer {
    @Override
    public TokenStream tokenStream(String field, Reader reader) {
        StringBuilder text = new StringBuilder();
        try {
            char[] block = new char[1 << 16];
            for (int count = reader.read(block); count > 0; count = reader.read(block)) {
                text.append(block, 0, count);
            }
        } catch (IOException e) {
            throw new java.io.UncheckedIOException(e);
        }
        return new OtherForms(Lucene.ANALYZER.tokenStream(field, new StringReader(text.toString())), text.toString());
    }

    private static final class OtherForms extends TokenFilter {
        /** The rest of a divided word. A capital begins a word of its own, unless all letters are capitals. */
        private static final Pattern REST =
                Pattern.compile("(?:(?<=\\p{Lu})[-\u2010]\\s*\\R\\s*(?=\\p{Lu}{2})|[-\u2010]\\s*\\R\\s*(?=\\p{Ll}))([\\p{L}\\p{M}]+)");

        private record Word(String text, int start, int end) {}

        private final CharTermAttribute word = addAttribute(CharTermAttribute.class);
        private final OffsetAttribute place = addAttribute(OffsetAttribute.class);
        private final PositionIncrementAttribute step = addAttribute(PositionIncrementAttribute.class);
        private final Matcher rest;
        private final int length;
        private final Deque<Word> others = new ArrayDeque<>();

        OtherForms(TokenStream words, String text) {
            super(words);
            rest = REST.matcher(text).useTransparentBounds(true);
            length = text.length();
        }

        @Override
        public boolean incrementToken() throws IOException {
            if (!others.isEmpty()) {
                Word other = others.remove();
                word.setEmpty().append(other.text);
                place.setOffset(other.start, other.end);
                step.setPositionIncrement(0);
                return true;
            }
            if (!input.incrementToken()) {
                return false;
            }
            String text = word.toString();
            int start = place.startOffset();
            int end = place.endOffset();
            int apostrophe = Math.max(text.lastIndexOf('\''), text.lastIndexOf('\u2019'));
            if (apostrophe >= 0 && apostrophe < text.length() - 2) {
                others.add(new Word(text.substring(apostrophe + 1), start + apostrophe + 1, end));
            }
            if (apostrophe >= 0) {
                others.add(new Word(text.indexOf('\u2019') < 0 ? text.replace('\'', '\u2019') : text.replace('\u2019', '\''),
                        start, end));
            }
            StringBuilder whole = new StringBuilder(text);
            while (rest.region(end, length).lookingAt()) {
                rest.group(1).codePoints().map(Character::toLowerCase).forEach(whole::appendCodePoint);
                end = rest.end();
            }
            if (whole.length() > text.length()) {
                others.add(new Word(whole.toString(), start, end));
            }
            return true;
        }
    }
}
