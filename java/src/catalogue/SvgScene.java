package catalogue;

import java.awt.Color;
import java.awt.Graphics2D;
import java.awt.RenderingHints;
import java.awt.geom.AffineTransform;
import java.awt.geom.IllegalPathStateException;
import java.awt.geom.Rectangle2D;
import java.awt.image.BufferedImage;
import java.awt.image.DataBufferInt;
import java.io.ByteArrayInputStream;
import java.io.IOException;
import java.io.StringReader;
import java.lang.management.ManagementFactory;
import java.nio.FloatBuffer;
import java.nio.charset.StandardCharsets;
import java.text.AttributedString;
import java.text.CharacterIterator;
import java.util.ArrayDeque;
import java.util.ArrayList;
import java.util.Deque;
import java.util.IdentityHashMap;
import java.util.List;
import java.util.Map;
import java.util.concurrent.Callable;
import java.util.concurrent.FutureTask;
import java.util.concurrent.TimeUnit;
import java.util.concurrent.TimeoutException;
import javax.xml.XMLConstants;
import org.apache.batik.anim.dom.SAXSVGDocumentFactory;
import org.apache.batik.anim.dom.SVGDOMImplementation;
import org.apache.batik.anim.dom.SVGOMTextElement;
import org.apache.batik.bridge.Bridge;
import org.apache.batik.bridge.BridgeContext;
import org.apache.batik.bridge.BridgeException;
import org.apache.batik.bridge.ExternalResourceSecurity;
import org.apache.batik.bridge.GVTBuilder;
import org.apache.batik.bridge.NoLoadExternalResourceSecurity;
import org.apache.batik.bridge.SVGTextElementBridge;
import org.apache.batik.bridge.UserAgentAdapter;
import org.apache.batik.dom.svg.SVGOMUseShadowRoot;
import org.apache.batik.ext.awt.image.GraphicsUtil;
import org.apache.batik.gvt.CompositeGraphicsNode;
import org.apache.batik.gvt.GraphicsNode;
import org.apache.batik.gvt.text.TextPaintInfo;
import org.apache.batik.util.HaltingThread;
import org.apache.batik.util.ParsedURL;
import org.apache.batik.util.SVGConstants;
import org.w3c.dom.Element;
import org.w3c.dom.NamedNodeMap;
import org.w3c.dom.Node;
import org.w3c.dom.svg.SVGDocument;
import org.xml.sax.Attributes;
import org.xml.sax.InputSource;
import org.xml.sax.SAXException;
import org.xml.sax.helpers.AttributesImpl;

/**
 * An SVG drawing that can be asked about its elements and painted. Elements are known by their numbers, in the order of the
 * document from 0, the root, on. Coordinates are the units of the root's view box. Scripts never run, and nothing is loaded
 * from outside the document.
 */
public final class SvgScene {
    /** So much of a processor's time a drawing may take, and each million pixels of it. Real ones took 20 seconds. */
    private static final long MAX_SECONDS = 40;
    private static final long MAX_SECONDS_PER_MEGAPIXEL = 5;
    private static final KnownElements KNOWN = new KnownElements();

    private final SVGDocument document;
    private final List<Element> elements = new ArrayList<>();
    private final Map<Node, Integer> numbers = new IdentityHashMap<>();
    private final SvgPictures pictures;
    private boolean isBlended;
    private BridgeContext context;
    private GraphicsNode picture;
    private double[] viewBox;

    SvgScene(byte[] file) throws IOException {
        this(file, null, 0);
    }

    /** For a drawing that is a picture in another: the place where it is shown, and in how many others it lies. */
    SvgScene(byte[] file, Rectangle2D place, int depth) throws IOException {
        pictures = new SvgPictures(depth);
        document = (SVGDocument) new Reader().createDocument("file:/drawing.svg", new ByteArrayInputStream(file));
        Element root = document.getDocumentElement();
        SvgRepair.repair(root);
        replaceNewerStyles(file);
        viewBox = numbersOf(root.getAttribute("viewBox"));
        if (!isUsable(viewBox)) {
            viewBox = new double[] {0, 0, lengthOf(root, "width"), lengthOf(root, "height")};
        }
        if (!isUsable(viewBox) && place != null) {
            viewBox = new double[] {0, 0, place.getWidth(), place.getHeight()};
        }
        if (!isUsable(viewBox)) {
            setRootSize(0, 0, 1000, 1000);
            build();
            Rectangle2D content = picture.getBounds();
            viewBox = content == null || content.isEmpty()
                    ? new double[] {0, 0, 1, 1}
                    : new double[] {content.getX(), content.getY(), content.getWidth(), content.getHeight()};
        }
        // One unit is one pixel of the picture, whatever size the drawing asks for.
        setRootSize(viewBox[0], viewBox[1], viewBox[2], viewBox[3]);
        build();
        number(root);
    }

    public static SvgScene open(byte[] file) throws Exception {
        return inTime(MAX_SECONDS, () -> new SvgScene(file));
    }

    /** What would never end is given up, and stops at the next element. */
    private static <T> T inTime(long seconds, Callable<T> work) throws Exception {
        FutureTask<T> task = new FutureTask<>(work);
        HaltingThread thread = new HaltingThread(task, "Draw");
        thread.setDaemon(true);
        thread.start();
        while (true) {
            try {
                return task.get(1, TimeUnit.SECONDS);
            } catch (TimeoutException e) {
                if (ManagementFactory.getThreadMXBean().getThreadCpuTime(thread.getId()) > seconds * 1_000_000_000) {
                    thread.halt();
                    throw e;
                }
            }
        }
    }

    /** Loads in a thread of its own all that the first drawing needs, so that it opens as quickly as the others. */
    public static void prepare() {
        String smallest = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 9 9'>"
                + "<path d='M0 0L9 9' style='stroke:black'/><text y='9'>1</text></svg>";
        Thread thread = new Thread(() -> {
            try {
                SvgScene scene = new SvgScene(smallest.getBytes(StandardCharsets.US_ASCII));
                int[] text = {2};
                scene.texts(text);
                scene.charExtents(text);
                scene.paint(0, 0, 9, 9, 90, 90);
                scene.close();
            } catch (IOException | RuntimeException e) {
                // Whoever opens a drawing is told.
            }
        }, "Prepare drawings");
        thread.setDaemon(true);
        thread.start();
    }

    /** With the corner of its view box at 0, 0. */
    GraphicsNode picture() {
        return picture;
    }

    /** Left, top, width and height. */
    public double[] viewBox() {
        return viewBox;
    }

    /**
     * For each element its parent's number, its name and its attributes, ended by the character 1; the fields and
     * each name and value are separated by the character 2.
     */
    public String elements() {
        StringBuilder text = new StringBuilder();
        for (Element element : elements) {
            text.append(numbers.getOrDefault(element.getParentNode(), -1)).append('\2').append(element.getNodeName());
            NamedNodeMap attributes = element.getAttributes();
            for (int i = 0; i < attributes.getLength(); i++) {
                Node attribute = attributes.item(i);
                text.append('\2').append(attribute.getNodeName()).append('\2').append(attribute.getNodeValue());
            }
            text.append('\1');
        }
        return text.toString();
    }

    /**
     * The texts of elements as they are drawn, with all that stands inside: where each begins in the text element around
     * it, the character 2, the text and the character 1.
     */
    public String texts(int[] wanted) {
        StringBuilder texts = new StringBuilder();
        for (int number : wanted) {
            TextBridge bridge = textBridge(number);
            if (bridge != null) {
                Element element = elements.get(number);
                texts.append(bridge.startOf(element)).append('\2').append(bridge.textOf(element));
            }
            texts.append('\1');
        }
        return texts.toString();
    }

    /** For each character of those texts left, top, width and height in the element's own coordinates. */
    public float[] charExtents(int[] wanted) {
        float[][] extents = new float[wanted.length][];
        int length = 0;
        for (int i = 0; i < wanted.length; i++) {
            TextBridge bridge = textBridge(wanted[i]);
            extents[i] = bridge == null ? new float[0] : bridge.extentsOf(elements.get(wanted[i]));
            length += extents[i].length;
        }
        FloatBuffer all = FloatBuffer.allocate(length);
        for (float[] piece : extents) {
            all.put(piece);
        }
        return all.array();
    }

    /** From the coordinates of an element's children to those of the drawing: a, b, c, d, e, f. */
    public double[] ctm(int number) {
        AffineTransform transform = new AffineTransform();
        GraphicsNode node = context.getGraphicsNode(elements.get(number));
        if (node != null) {
            transform.translate(viewBox[0], viewBox[1]);
            transform.concatenate(node.getGlobalTransform());
        }
        double[] matrix = new double[6];
        transform.getMatrix(matrix);
        return matrix;
    }

    /** Paints a part of the drawing onto white, one number a pixel, row by row. */
    public int[] render(double left, double top, double partWidth, double partHeight, int width, int height)
            throws Exception {
        long megapixels = (long) width * height / 1_000_000;
        return inTime(MAX_SECONDS + megapixels * MAX_SECONDS_PER_MEGAPIXEL,
                () -> paint(left, top, partWidth, partHeight, width, height));
    }

    int[] paint(double left, double top, double partWidth, double partHeight, int width, int height) {
        BufferedImage image = new BufferedImage(width, height, BufferedImage.TYPE_INT_ARGB_PRE);
        Graphics2D graphics = GraphicsUtil.createGraphics(image);
        graphics.setRenderingHint(RenderingHints.KEY_ANTIALIASING, RenderingHints.VALUE_ANTIALIAS_ON);
        graphics.setRenderingHint(RenderingHints.KEY_STROKE_CONTROL, RenderingHints.VALUE_STROKE_PURE);
        graphics.setRenderingHint(RenderingHints.KEY_INTERPOLATION, RenderingHints.VALUE_INTERPOLATION_BILINEAR);
        graphics.setColor(Color.WHITE);
        graphics.fillRect(0, 0, width, height);
        graphics.clipRect(0, 0, width, height);
        graphics.scale(width / partWidth, height / partHeight);
        graphics.translate(viewBox[0] - left, viewBox[1] - top);
        try {
            picture.paint(graphics);
        } catch (RuntimeException e) { // an effect that Java cannot do
            if (!dropFilters(picture)) {
                throw e;
            }
            return paint(left, top, partWidth, partHeight, width, height);
        } finally {
            graphics.dispose();
        }
        return ((DataBufferInt) image.getRaster().getDataBuffer()).getData();
    }

    /** False when there was none. */
    private static boolean dropFilters(GraphicsNode node) {
        boolean hasChanged = node.getFilter() != null;
        node.setFilter(null);
        if (node instanceof CompositeGraphicsNode group) {
            for (Object child : group.getChildren()) {
                hasChanged |= dropFilters((GraphicsNode) child);
            }
        }
        return hasChanged;
    }

    public void close() {
        context.dispose();
    }

    private void replaceNewerStyles(byte[] file) {
        String text = new String(file, StandardCharsets.ISO_8859_1).replace("\0", ""); // that of UTF-16, too
        isBlended = text.contains(SvgBlending.PROPERTY);
        boolean hasBaselines = text.contains("dominant-baseline");
        boolean hasMarkers = text.contains("auto-start-reverse") || text.contains("context-");
        if (hasBaselines || hasMarkers) {
            context = new Bridges(pictures);
            ((Bridges) context).readStyles(document);
        }
        if (hasBaselines) {
            SvgStyled.moveTextsToBaseline(document);
        }
        if (hasMarkers) {
            SvgStyled.copyMarkers(document);
        }
    }

    private void setRootSize(double left, double top, double width, double height) {
        Element root = document.getDocumentElement();
        root.setAttribute("viewBox", left + " " + top + " " + width + " " + height);
        root.setAttribute("width", String.valueOf(width));
        root.setAttribute("height", String.valueOf(height));
        root.removeAttribute("preserveAspectRatio");
    }

    /** Leaves out what cannot be drawn, as browsers do. */
    private void build() {
        while (true) {
            if (context != null) {
                context.dispose();
            }
            context = new Bridges(pictures);
            try {
                picture = new GVTBuilder().build(context, document);
                if (isBlended) {
                    SvgBlending.apply(document, context);
                }
                return;
            } catch (BridgeException e) {
                Element element = documentElementOf(e.getElement());
                if (element == null || element.getParentNode() == null || element == document.getDocumentElement()) {
                    throw e;
                }
                if (!SvgRepair.repairAttribute(element, e)) {
                    element.getParentNode().removeChild(element);
                }
            } catch (IllegalPathStateException e) { // an outline without a beginning
                if (!SvgOutlines.cutDamagedEnds(document)) {
                    throw e;
                }
            }
        }
    }

    /** For what a "use" element shows, that element: its copy is made anew each time. */
    private static Element documentElementOf(Element element) {
        for (Node node = element; node != null; node = node.getParentNode()) {
            if (node instanceof SVGOMUseShadowRoot copy) {
                return documentElementOf((Element) copy.getCSSParentNode());
            }
        }
        return element;
    }

    private void number(Element element) {
        numbers.put(element, elements.size());
        elements.add(element);
        for (Node child = element.getFirstChild(); child != null; child = child.getNextSibling()) {
            if (child instanceof Element inner) {
                number(inner);
            }
        }
    }

    private TextBridge textBridge(int number) {
        for (Node node = elements.get(number); node instanceof Element element; node = node.getParentNode()) {
            if (element instanceof SVGOMTextElement text
                    && text.getSVGContext() instanceof TextBridge bridge) {
                return bridge;
            }
        }
        return null;
    }

    private static boolean isUsable(double[] box) {
        return box.length == 4 && box[2] > 0 && box[3] > 0;
    }

    /** None for a text with anything else in it. */
    static double[] numbersOf(String text) {
        try {
            String trimmed = text.trim();
            String[] pieces = trimmed.isEmpty() ? new String[0] : trimmed.split("[\\s,]+");
            double[] result = new double[pieces.length];
            for (int i = 0; i < pieces.length; i++) {
                result[i] = Double.parseDouble(pieces[i]);
            }
            return result;
        } catch (NumberFormatException e) {
            return new double[0];
        }
    }

    /** In pixels; 0 for per cent and what cannot be read. */
    private static double lengthOf(Element element, String attribute) {
        String text = element.getAttribute(attribute).trim();
        String[][] units = {{"px", "1"}, {"pt", "1.3333333333"}, {"pc", "16"}, {"mm", "3.7795275591"},
            {"cm", "37.795275591"}, {"in", "96"}, {"", "1"}};
        for (String[] unit : units) {
            if (text.endsWith(unit[0])) {
                double[] value = numbersOf(text.substring(0, text.length() - unit[0].length()));
                return value.length == 1 ? value[0] * Double.parseDouble(unit[1]) : 0;
            }
        }
        return 0;
    }

    /** Makes documents acceptable that browsers show and Batik refuses, and cuts off what lies outside. */
    private static final class Reader extends SAXSVGDocumentFactory {
        private final Deque<String> colors = new ArrayDeque<>();
        private boolean isRoot = true;

        Reader() {
            super(null);
        }

        @Override
        public InputSource resolveEntity(String publicId, String systemId) throws SAXException {
            InputSource known = super.resolveEntity(publicId, systemId);
            return known != null ? known : new InputSource(new StringReader(""));
        }

        @Override
        public void startElement(String uri, String localName, String rawName, Attributes attributes)
                throws SAXException {
            AttributesImpl changed = new AttributesImpl(attributes);
            // What came after version 1.1.
            String link = attributes.getValue("", "href");
            if (link != null && changed.getIndex(SVGConstants.XLINK_NAMESPACE_URI, "href") < 0) {
                changed.addAttribute(SVGConstants.XLINK_NAMESPACE_URI, "href", "xlink:href", "CDATA", link);
            }
            if (isRoot && changed.getIndex("xmlns:xlink") < 0) { // else the links do not count
                changed.addAttribute(XMLConstants.XMLNS_ATTRIBUTE_NS_URI, "xlink", "xmlns:xlink", "CDATA",
                        SVGConstants.XLINK_NAMESPACE_URI);
            }
            isRoot = false;
            colors.push(SvgColors.replaceCurrentColor(changed, colors.isEmpty() ? "" : colors.peek()));
            SvgColors.replaceIn(changed);
            boolean outside = isOutside(changed.getValue(SVGConstants.XLINK_NAMESPACE_URI, "href"));
            boolean isUnknown = SVGConstants.SVG_NAMESPACE_URI.equals(uri) && !KNOWN.has(localName);
            boolean group = isUnknown || (outside && !localName.equals("a"));
            if (isUnknown) {
                int id = changed.getIndex("id");
                if (id >= 0) { // so that what refers to it is drawn without it
                    changed.removeAttribute(id);
                }
                changed.addAttribute("", "display", "display", "CDATA", "none");
            }
            if (localName.equals("svg")) {
                int version = changed.getIndex("version");
                if (version >= 0) {
                    changed.removeAttribute(version);
                }
                changed.addAttribute("", "version", "version", "CDATA", "1.1");
            } else if (localName.equals("stop") && changed.getIndex("offset") < 0) {
                changed.addAttribute("", "offset", "offset", "CDATA", "0");
            }
            super.startElement(uri, group ? "g" : localName, group ? "g" : rawName, changed);
        }

        @Override
        public void endElement(String uri, String localName, String rawName) throws SAXException {
            colors.pop();
            super.endElement(uri, localName, rawName);
        }

        /** Such as one that names a style sheet. */
        @Override
        public void processingInstruction(String target, String data) {
        }

        private static boolean isOutside(String address) {
            return address != null && !address.isBlank() && !address.startsWith("#") && !address.startsWith("data:");
        }
    }

    private static final class KnownElements extends SVGDOMImplementation {
        boolean has(String name) {
            return factories.containsKey(name);
        }
    }

    private static final class Bridges extends BridgeContext {
        private final SvgPictures pictures;

        Bridges(SvgPictures pictures) {
            super(new Offline());
            this.pictures = pictures;
            // Else characters have no places.
            setDynamicState(DYNAMIC);
        }

        void readStyles(SVGDocument document) {
            setDocument(document);
            initializeDocument(document);
        }

        @Override
        public void registerSVGBridges() {
            super.registerSVGBridges();
            putBridge(new TextBridge());
            putBridge(pictures);
        }
    }

    private static final class Offline extends UserAgentAdapter {
        @Override
        public ExternalResourceSecurity getExternalResourceSecurity(ParsedURL resource, ParsedURL owner) {
            return "data".equals(resource.getProtocol()) ? () -> { } : new NoLoadExternalResourceSecurity();
        }
    }

    private static final class TextBridge extends SVGTextElementBridge {
        @Override
        public Bridge getInstance() {
            return new TextBridge();
        }

        /** Batik refuses to turn the letters of a piece that has none, or only blanks that are not drawn. */
        @Override
        protected void addGlyphPositionAttributes(AttributedString text, Element element, BridgeContext context) {
            TextPaintInfo info = (TextPaintInfo) elemTPI.get(element);
            if (info == null || info.startChar <= info.endChar) {
                super.addGlyphPositionAttributes(text, element, context);
            }
        }

        int startOf(Element element) {
            TextPaintInfo info = (TextPaintInfo) elemTPI.get(element);
            return info == null ? 0 : Math.max(info.startChar, 0);
        }

        String textOf(Element element) {
            TextPaintInfo info = (TextPaintInfo) elemTPI.get(element);
            if (info == null || laidoutText == null || info.startChar < 0) {
                return "";
            }
            StringBuilder text = new StringBuilder();
            var characters = laidoutText.getIterator(null, info.startChar, info.endChar + 1);
            for (char c = characters.first(); c != CharacterIterator.DONE; c = characters.next()) {
                text.append(c);
            }
            return text.toString();
        }

        /** Null for a character that the font has joined with the one before. */
        private Rectangle2D extentOf(Element element, int character) {
            try {
                return getExtentOfChar(element, character);
            } catch (NullPointerException e) {
                return null;
            }
        }

        float[] extentsOf(Element element) {
            float[] extents = new float[textOf(element).length() * 4];
            for (int i = 0; i * 4 < extents.length; i++) {
                Rectangle2D extent = extentOf(element, i);
                if (extent != null) {
                    extents[i * 4] = (float) extent.getX();
                    extents[i * 4 + 1] = (float) extent.getY();
                    extents[i * 4 + 2] = (float) extent.getWidth();
                    extents[i * 4 + 3] = (float) extent.getHeight();
                }
            }
            return extents;
        }
    }
}
