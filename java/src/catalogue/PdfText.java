package catalogue;

import java.awt.geom.Point2D;
import java.io.BufferedWriter;
import java.io.File;
import java.io.IOException;
import java.io.Writer;
import java.net.URLEncoder;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.text.Normalizer;
import java.util.ArrayList;
import java.util.Collections;
import java.util.Comparator;
import java.util.IdentityHashMap;
import java.util.List;
import java.util.Map;
import java.util.Set;
import java.util.TreeMap;
import java.util.logging.Level;
import java.util.logging.Logger;
import java.util.stream.Collectors;
import javax.xml.stream.XMLOutputFactory;
import javax.xml.stream.XMLStreamException;
import javax.xml.stream.XMLStreamWriter;
import org.apache.pdfbox.cos.COSBase;
import org.apache.pdfbox.io.MemoryUsageSetting;
import org.apache.pdfbox.pdmodel.PDDocument;
import org.apache.pdfbox.pdmodel.PDPage;
import org.apache.pdfbox.pdmodel.common.PDRectangle;
import org.apache.pdfbox.pdmodel.encryption.InvalidPasswordException;
import org.apache.pdfbox.pdmodel.interactive.action.PDActionGoTo;
import org.apache.pdfbox.pdmodel.interactive.action.PDActionURI;
import org.apache.pdfbox.pdmodel.interactive.annotation.PDAnnotation;
import org.apache.pdfbox.pdmodel.interactive.annotation.PDAnnotationLink;
import org.apache.pdfbox.pdmodel.interactive.annotation.PDAnnotationMarkup;
import org.apache.pdfbox.pdmodel.interactive.documentnavigation.destination.PDDestination;
import org.apache.pdfbox.pdmodel.interactive.documentnavigation.destination.PDNamedDestination;
import org.apache.pdfbox.pdmodel.interactive.documentnavigation.destination.PDPageDestination;
import org.apache.pdfbox.text.PDFTextStripper;
import org.apache.pdfbox.text.TextPosition;
import org.apache.pdfbox.util.Matrix;

/** Takes the text out of PDF documents and, for a second file, the place of each word and web link. */
public final class PdfText {
    private static final long MAX_MEMORY = 64L << 20;
    /** Held here, else its level is forgotten. It tells of fonts that every document lacks. */
    private static final Logger FONT_LOG = Logger.getLogger("org.apache.pdfbox.pdmodel.font");

    static {
        FONT_LOG.setLevel(Level.SEVERE);
    }

    private PdfText() {}

    /** For people, the reason is that the document is damaged; what exactly the reader misses tells them nothing. */
    private static final class DamagedDocumentException extends IOException {
        DamagedDocumentException(IOException reason) {
            super(reason.getMessage(), reason);
        }
    }

    static PDDocument open(String pdfFile) throws IOException {
        File file = new File(pdfFile);
        try {
            return PDDocument.load(file, "", MemoryUsageSetting.setupMixed(MAX_MEMORY));
        } catch (InvalidPasswordException e) {
            throw e;
        } catch (IOException e) {
            throw file.canRead() ? new DamagedDocumentException(e) : e;
        }
    }

    /** False when pages are damaged. They have what could be read before the damage. */
    public static boolean extract(String pdfFile, String textFile, String xmlFile) throws IOException, XMLStreamException {
        try (PDDocument document = open(pdfFile)) {
            TextWriter reader = new TextWriter();
            try (Writer text = newWriter(textFile)) {
                reader.read(document, text);
            }
            if (!xmlFile.isEmpty()) {
                try (Writer file = newWriter(xmlFile)) {
                    writeWords(document, XMLOutputFactory.newFactory().createXMLStreamWriter(file));
                }
            }
            return !reader.isDamaged;
        }
    }

    /** How each page is turned to be seen: 0, 90, 180 or 270 degrees clockwise. */
    public static int[] rotations(String pdfFile) throws IOException {
        try (PDDocument document = open(pdfFile)) {
            int[] rotations = new int[document.getNumberOfPages()];
            for (int i = 0; i < rotations.length; i++) {
                rotations[i] = document.getPage(i).getRotation();
            }
            return rotations;
        }
    }

    /**
     * The links of all pages, one a line: its page, its place in points from the lower left corner, the page that it leads
     * to, or -1, and else its address. Links to other files are left out. Comments are among them, as
     * addresses that begin with "comment:".
     */
    public static String links(String pdfFile) throws IOException {
        try (PDDocument document = open(pdfFile)) {
            Map<COSBase, Integer> pages = new IdentityHashMap<>();
            for (PDPage page : document.getPages()) {
                pages.put(page.getCOSObject(), pages.size());
            }
            StringBuilder links = new StringBuilder();
            int number = 0;
            for (PDPage page : document.getPages()) {
                PDRectangle size = page.getCropBox();
                List<PDAnnotation> annotations = new ArrayList<>(page.getAnnotations());
                annotations.sort(Comparator.comparingDouble(PdfText::orderOf));
                for (PDAnnotation annotation : annotations) {
                    PDRectangle place = annotation.getRectangle();
                    int target = -1;
                    String address = null;
                    if (annotation instanceof PDAnnotationLink link) {
                        target = findTarget(document, link, pages);
                        address = target < 0 && link.getAction() instanceof PDActionURI web ? web.getURI() : null;
                    } else if (hasHiddenText(annotation)) {
                        String text = URLEncoder.encode(annotation.getContents().replaceAll("\\r\\n?", "\n"),
                                StandardCharsets.UTF_8);
                        address = "comment:" + text.replace("+", "%20");
                    }
                    if (place != null && (target >= 0 || address != null)) {
                        links.append(number).append(' ').append(place.getLowerLeftX() - size.getLowerLeftX()).append(' ')
                                .append(place.getLowerLeftY() - size.getLowerLeftY()).append(' ').append(place.getWidth())
                                .append(' ').append(place.getHeight()).append(' ').append(target).append(' ')
                                .append(address == null ? "" : address.replaceAll("\\s", "%20")).append('\n');
                    }
                }
                number++;
            }
            return links.toString();
        }
    }

    /** A click finds a link below a highlight, and a note within a frame that has a comment itself. */
    private static double orderOf(PDAnnotation annotation) {
        PDRectangle place = annotation.getRectangle();
        return place == null || annotation instanceof PDAnnotationLink ? 0 : place.getWidth() * place.getHeight();
    }

    /** As that of a note of which the page shows only the sign. */
    private static boolean hasHiddenText(PDAnnotation annotation) {
        return annotation instanceof PDAnnotationMarkup && !"FreeText".equals(annotation.getSubtype())
                && !annotation.isHidden() && annotation.getContents() != null && !annotation.getContents().isBlank();
    }

    private static int findTarget(PDDocument document, PDAnnotationLink link, Map<COSBase, Integer> pages) {
        try {
            PDDestination target = link.getAction() instanceof PDActionGoTo jump ? jump.getDestination()
                    : link.getDestination();
            if (target instanceof PDNamedDestination named) {
                target = document.getDocumentCatalog().findNamedDestinationPage(named);
            }
            if (!(target instanceof PDPageDestination place)) {
                return -1;
            }
            return place.getPage() == null ? place.getPageNumber()
                    : pages.getOrDefault(place.getPage().getCOSObject(), -1);
        } catch (IOException e) { // a damaged link leads nowhere
            return -1;
        }
    }

    private static BufferedWriter newWriter(String file) throws IOException {
        return Files.newBufferedWriter(Path.of(file), StandardCharsets.UTF_8);
    }

    private static void writeWords(PDDocument document, XMLStreamWriter xml) throws IOException, XMLStreamException {
        xml.writeStartDocument("UTF-8", "1.0");
        xml.writeStartElement("Document");
        for (int i = 0; i < document.getNumberOfPages(); i++) {
            PDPage page = pageAt(document, i);
            PDRectangle size = page.getCropBox();
            xml.writeStartElement("Page");
            xml.writeAttribute("Width", round(size.getWidth()));
            xml.writeAttribute("Height", round(size.getHeight()));
            WordWriter words = new WordWriter(xml);
            words.setStartPage(i + 1);
            words.setEndPage(i + 1);
            words.read(document, Writer.nullWriter());
            writeLinks(page, size, xml);
            xml.writeEndElement();
        }
        xml.writeEndElement();
        xml.writeEndDocument();
        xml.close();
    }

    /** An empty one where the list of pages is damaged. */
    private static PDPage pageAt(PDDocument document, int index) {
        try {
            return document.getPage(index);
        } catch (IllegalStateException | IndexOutOfBoundsException e) {
            return new PDPage();
        }
    }

    private static void writeLinks(PDPage page, PDRectangle size, XMLStreamWriter xml)
            throws IOException, XMLStreamException {
        for (PDAnnotation annotation : page.getAnnotations()) {
            if (annotation instanceof PDAnnotationLink link && link.getRectangle() != null
                    && link.getAction() instanceof PDActionURI target && target.getURI() != null) {
                PDRectangle place = link.getRectangle();
                writePlaced(xml, "Link", clean(target.getURI()), place.getLowerLeftX() - size.getLowerLeftX(),
                        size.getUpperRightY() - place.getUpperRightY(), place.getWidth(), place.getHeight());
            }
        }
    }

    /** Points, from the upper left corner of the page. */
    private static void writePlaced(XMLStreamWriter xml, String name, String text, float x, float y, float width,
            float height) throws XMLStreamException {
        xml.writeStartElement(name);
        xml.writeAttribute("X", round(x));
        xml.writeAttribute("Y", round(y));
        xml.writeAttribute("Width", round(width));
        xml.writeAttribute("Height", round(height));
        xml.writeCharacters(text);
        xml.writeEndElement();
    }

    private static String round(float value) {
        return Float.toString(Math.round(value * 10) / 10f);
    }

    /** XML has no place for control characters, which some fonts give. */
    private static String clean(String text) {
        return text.replaceAll("[^\\x20-\\uD7FF\\uE000-\\uFFFD\\x{10000}-\\x{10FFFF}]", "");
    }

    private static boolean isRightToLeft(String text) {
        return text.codePoints().map(Character::getDirectionality)
                .anyMatch(direction -> direction == Character.DIRECTIONALITY_RIGHT_TO_LEFT
                        || direction == Character.DIRECTIONALITY_RIGHT_TO_LEFT_ARABIC);
    }

    /**
     * Words that are written from right to left, upwards or downwards only come out well when their letters are sorted by
     * their places; the columns of other pages would be mixed by that.
     */
    private static class PageReader extends PDFTextStripper {
        /** Only for the words themselves: their places come out as if they were level. */
        private final boolean readsSlanted;
        private boolean isWriting;
        boolean isDamaged;

        PageReader(boolean readsSlanted) throws IOException {
            this.readsSlanted = readsSlanted;
        }

        void read(PDDocument document, Writer text) throws IOException {
            try {
                writeText(document, text);
            } catch (IllegalStateException | IndexOutOfBoundsException e) { // the list of pages
                isDamaged = true;
            }
        }

        @Override
        public void processPage(PDPage page) throws IOException {
            isWriting = false;
            try {
                super.processPage(page);
            } catch (IOException | RuntimeException e) {
                if (isWriting) {
                    throw e;
                }
                isDamaged = true;
                writePage();
                endPage(page);
            }
        }

        @Override
        protected void processTextPosition(TextPosition letter) {
            String text = letter.getUnicode();
            // So some programs write the places where a word may be divided.
            boolean isMark = text.isBlank() && letter.getWidth() <= 0;
            if (!isMark) {
                super.processTextPosition(text.length() > 1 || isArabicForm(text) ? turn(letter) : letter);
            }
        }

        /** Two letters in one sign would stay as they are when the word is turned. */
        private static TextPosition turn(TextPosition letter) {
            String letters = Normalizer.normalize(letter.getUnicode(), Normalizer.Form.NFKC).strip();
            if (letters.length() < 2 || !isRightToLeft(letters)) {
                return letter;
            }
            return new TextPosition((int) letter.getRotation(), letter.getPageWidth(), letter.getPageHeight(),
                    letter.getTextMatrix(), letter.getEndX(), letter.getEndY(), letter.getHeight(),
                    letter.getIndividualWidths()[0], letter.getWidthOfSpace(),
                    new StringBuilder(letters).reverse().toString(), letter.getCharacterCodes(), letter.getFont(),
                    letter.getFontSize(), (int) letter.getFontSizeInPt());
        }

        private static boolean isArabicForm(String text) {
            return text.length() == 1 && text.charAt(0) >= 0xFB50 && text.charAt(0) <= 0xFEFC;
        }

        @Override
        protected void writePage() throws IOException {
            isWriting = true;
            int usual = getCurrentPage().getRotation();
            List<List<TextPosition>> articles = charactersByArticle.stream().map(List::copyOf).toList();
            Set<TextPosition> slanted = Collections.newSetFromMap(new IdentityHashMap<>());
            if (readsSlanted) {
                articles.forEach(letters -> findSlanted(letters, slanted));
            }
            for (int turn = 0; turn < 360; turn += 90) {
                int direction = (usual + turn) % 360;
                boolean isEmpty = true;
                for (int i = 0; i < articles.size(); i++) {
                    List<TextPosition> letters = charactersByArticle.get(i);
                    letters.clear();
                    articles.get(i).stream().filter(letter -> letter.getDir() == direction)
                            .filter(letter -> !slanted.contains(letter)).forEach(letters::add);
                    isEmpty &= letters.isEmpty();
                }
                if (!isEmpty) {
                    setSortByPosition(turn > 0 || charactersByArticle.stream().flatMap(List::stream)
                            .anyMatch(letter -> isRightToLeft(letter.getUnicode())));
                    super.writePage();
                }
            }
            Map<Integer, List<TextPosition>> bySlant = articles.stream().flatMap(List::stream).filter(slanted::contains)
                    .collect(Collectors.groupingBy(PageReader::slantOf, TreeMap::new, Collectors.toList()));
            for (List<TextPosition> lines : bySlant.values()) {
                charactersByArticle.forEach(List::clear);
                lines.stream().map(PageReader::level).forEach(charactersByArticle.get(0)::add);
                setSortByPosition(true);
                super.writePage();
            }
        }

        /** Not the letters on a curve, each of which has a slant of its own: they are read as if they were level. */
        private static void findSlanted(List<TextPosition> letters, Set<TextPosition> slanted) {
            for (int i = 1; i < letters.size(); i++) {
                Matrix before = letters.get(i - 1).getTextMatrix();
                Matrix matrix = letters.get(i).getTextMatrix();
                if (slantOf(letters.get(i)) != 0 && matrix.getShearY() == before.getShearY()
                        && matrix.getScaleX() == before.getScaleX()) {
                    slanted.add(letters.get(i - 1));
                    slanted.add(letters.get(i));
                }
            }
        }

        /** Whole degrees to the left; 0 for letters that stand straight or nearly so, as in scans. */
        private static int slantOf(TextPosition letter) {
            Matrix matrix = letter.getTextMatrix();
            if (matrix.getShearY() == 0 || matrix.getScaleX() == 0) {
                return 0;
            }
            int degrees = (int) Math.round(Math.toDegrees(Math.atan2(matrix.getShearY(), matrix.getScaleX())));
            int fromStraight = Math.floorMod(degrees + 45, 90) - 45;
            return Math.abs(fromStraight) <= 5 ? 0 : degrees;
        }

        private static TextPosition level(TextPosition letter) {
            Matrix back = Matrix.getRotateInstance(-Math.toRadians(slantOf(letter)), 0, 0);
            Matrix place = letter.getTextMatrix().multiply(back);
            Point2D.Float end = back.transformPoint(letter.getEndX(), letter.getEndY());
            return new TextPosition(0, letter.getPageWidth(), letter.getPageHeight(), place, end.x, end.y,
                    letter.getHeight(), end.x - place.getTranslateX(), letter.getWidthOfSpace(), letter.getUnicode(),
                    letter.getCharacterCodes(), letter.getFont(), letter.getFontSize(), (int) letter.getFontSizeInPt());
        }
    }

    /** Some fonts give a tab for a blank, and other control characters within words. */
    private static final class TextWriter extends PageReader {
        TextWriter() throws IOException {
            super(true);
            // Many documents have article threads that cover only a part of the page.
            setShouldSeparateByBeads(false);
        }

        @Override
        protected void writeString(String text) throws IOException {
            super.writeString(text.replace('\t', ' ').replaceAll("[\\x01-\\x19]", ""));
        }
    }

    private static final class WordWriter extends PageReader {
        private final XMLStreamWriter xml;

        WordWriter(XMLStreamWriter xml) throws IOException {
            super(false);
            this.xml = xml;
        }

        @Override
        protected void writeString(String text, List<TextPosition> letters) throws IOException {
            int start = 0;
            for (int i = 0; i <= letters.size(); i++) {
                if (i == letters.size() || letters.get(i).getUnicode().isBlank()) {
                    writeWord(letters.subList(start, i));
                    start = i + 1;
                }
            }
        }

        private void writeWord(List<TextPosition> letters) throws IOException {
            if (letters.isEmpty()) {
                return;
            }
            StringBuilder word = new StringBuilder();
            float height = 0;
            for (TextPosition letter : letters) {
                word.append(letter.getUnicode());
                height = Math.max(height, letter.getHeightDir());
            }
            if (isRightToLeft(word.toString())) {
                // Arabic letters come in the forms that they have within words.
                String usual = Normalizer.normalize(word.reverse(), Normalizer.Form.NFKC);
                word.replace(0, word.length(), usual);
            }
            TextPosition first = letters.get(0);
            TextPosition last = letters.get(letters.size() - 1);
            try {
                writePlaced(xml, "Word", clean(word.toString()), first.getXDirAdj(), first.getYDirAdj() - height,
                        last.getXDirAdj() + last.getWidthDirAdj() - first.getXDirAdj(), height);
            } catch (XMLStreamException e) {
                throw new IOException(e);
            }
        }
    }
}
