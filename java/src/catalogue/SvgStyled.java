package catalogue;

import java.util.HashMap;
import java.util.Map;
import org.apache.batik.bridge.CSSUtilities;
import org.apache.batik.css.engine.SVGCSSEngine;
import org.apache.batik.util.SVGConstants;
import org.w3c.dom.Element;
import org.w3c.dom.NamedNodeMap;
import org.w3c.dom.Node;
import org.w3c.dom.NodeList;
import org.w3c.dom.svg.SVGDocument;

/** Draws with the means of version 1.1 what depends on styles and came later. The document has its style sheets already. */
final class SvgStyled {
    /** Where texts stand that are not set on their base line, in parts of the letters' height below it. */
    private static final Map<String, Double> BASELINES = Map.of("central", 0.35, "middle", 0.26, "mathematical", 0.5,
            "hanging", 0.73, "text-before-edge", 0.9, "text-top", 0.9, "text-after-edge", -0.21, "text-bottom", -0.21,
            "ideographic", -0.21);
    private static final Map<String, Integer> MARKERS = Map.of("marker-start", SVGCSSEngine.MARKER_START_INDEX,
            "marker-mid", SVGCSSEngine.MARKER_MID_INDEX, "marker-end", SVGCSSEngine.MARKER_END_INDEX);
    private static final String REVERSED = "auto-start-reverse";

    private final SVGDocument document;
    private final Map<String, Element> markers = new HashMap<>();
    private final Map<String, String> copies = new HashMap<>();

    private SvgStyled(SVGDocument document) {
        this.document = document;
    }

    static void moveTextsToBaseline(SVGDocument document) {
        NodeList texts = document.getElementsByTagNameNS(SVGConstants.SVG_NAMESPACE_URI, "text");
        for (int i = 0; i < texts.getLength(); i++) {
            Element text = (Element) texts.item(i);
            Double part = BASELINES.get(baselineOf(text));
            if (part != null) {
                float size = CSSUtilities.getComputedStyle(text, SVGCSSEngine.FONT_SIZE_INDEX).getFloatValue();
                text.setAttribute("transform", text.getAttribute("transform") + " translate(0," + part * size + ")");
            }
        }
    }

    /** Groups hand it down to their texts, which version 1.1 did not know. */
    private static String baselineOf(Element text) {
        String baseline = "auto";
        for (Node node = text; node instanceof Element element && baseline.equals("auto"); node = node.getParentNode()) {
            baseline = CSSUtilities.getComputedStyle(element, SVGCSSEngine.DOMINANT_BASELINE_INDEX).getCssText();
        }
        return baseline;
    }

    /** Line ends that turn at the beginning of a line, or have its colour, need a copy for each case. */
    static void copyMarkers(SVGDocument document) {
        new SvgStyled(document).copyMarkers();
    }

    private void copyMarkers() {
        NodeList all = document.getElementsByTagNameNS(SVGConstants.SVG_NAMESPACE_URI, "marker");
        for (int i = 0; i < all.getLength(); i++) {
            Element marker = (Element) all.item(i);
            if (marker.getAttribute("orient").equals(REVERSED) || dependsOnLine(marker)) {
                markers.putIfAbsent(marker.getAttribute("id"), marker);
            }
        }
        for (String shape : new String[] {"path", "line", "polyline", "polygon"}) {
            NodeList lines = document.getElementsByTagNameNS(SVGConstants.SVG_NAMESPACE_URI, shape);
            for (int i = 0; i < lines.getLength(); i++) {
                Element line = (Element) lines.item(i);
                MARKERS.forEach((property, index) -> takeCopy(line, property, index));
            }
        }
        markers.values().forEach(marker -> {
            if (marker.getAttribute("orient").equals(REVERSED)) {
                marker.setAttribute("orient", "auto");
            }
        });
    }

    private void takeCopy(Element line, String property, int index) {
        String wanted = CSSUtilities.getComputedStyle(line, index).getCssText();
        int hash = wanted.indexOf('#');
        Element marker = hash < 0 ? null : markers.get(wanted.substring(hash + 1).replaceAll("[\"')\\s]+$", ""));
        if (marker == null) {
            return;
        }
        boolean turned = property.equals("marker-start") && marker.getAttribute("orient").equals(REVERSED);
        String stroke = CSSUtilities.getComputedStyle(line, SVGCSSEngine.STROKE_INDEX).getCssText();
        String fill = CSSUtilities.getComputedStyle(line, SVGCSSEngine.FILL_INDEX).getCssText();
        String key = marker.getAttribute("id") + '\1' + turned + '\1' + stroke + '\1' + fill;
        String id = copies.computeIfAbsent(key, k -> addCopy(marker, turned, stroke, fill));
        line.setAttribute("style", line.getAttribute("style") + ";" + property + ":url(#" + id + ")");
    }

    /** At the end of the document, so that the numbers of its elements stay. */
    private String addCopy(Element marker, boolean turned, String stroke, String fill) {
        Element copy = (Element) marker.cloneNode(true);
        String id = "line-end-" + copies.size() + "-" + marker.getAttribute("id");
        copy.setAttribute("id", id);
        copy.setAttribute("orient", marker.getAttribute("orient").equals(REVERSED) ? "auto" : marker.getAttribute("orient"));
        useColors(copy, stroke, fill);
        if (turned) {
            turn(copy);
        }
        Element definitions = document.createElementNS(SVGConstants.SVG_NAMESPACE_URI, "defs");
        definitions.appendChild(copy);
        document.getDocumentElement().appendChild(definitions);
        return id;
    }

    private void turn(Element marker) {
        double x = numberOf(marker, "refX", 0);
        double y = numberOf(marker, "refY", 0);
        Element group = document.createElementNS(SVGConstants.SVG_NAMESPACE_URI, "g");
        group.setAttribute("transform", "rotate(180," + x + "," + y + ")");
        while (marker.getFirstChild() != null) {
            group.appendChild(marker.getFirstChild());
        }
        marker.appendChild(group);
        double[] box = {0, 0, numberOf(marker, "markerWidth", 3), numberOf(marker, "markerHeight", 3)};
        double[] given = SvgScene.numbersOf(marker.getAttribute("viewBox"));
        if (given.length == 4) {
            box = given;
        }
        marker.setAttribute("viewBox",
                (2 * x - box[0] - box[2]) + " " + (2 * y - box[1] - box[3]) + " " + box[2] + " " + box[3]);
    }

    private static double numberOf(Element element, String attribute, double absent) {
        try {
            return Double.parseDouble(element.getAttribute(attribute).trim());
        } catch (NumberFormatException e) {
            return absent;
        }
    }

    private static boolean dependsOnLine(Node node) {
        NamedNodeMap attributes = node.getAttributes();
        for (int i = 0; attributes != null && i < attributes.getLength(); i++) {
            if (attributes.item(i).getNodeValue().contains("context-")) {
                return true;
            }
        }
        for (Node child = node.getFirstChild(); child != null; child = child.getNextSibling()) {
            if (dependsOnLine(child)) {
                return true;
            }
        }
        return false;
    }

    private static void useColors(Node node, String stroke, String fill) {
        NamedNodeMap attributes = node.getAttributes();
        for (int i = 0; attributes != null && i < attributes.getLength(); i++) {
            Node attribute = attributes.item(i);
            if (attribute.getNodeValue().contains("context-")) {
                attribute.setNodeValue(
                        attribute.getNodeValue().replace("context-stroke", stroke).replace("context-fill", fill));
            }
        }
        for (Node child = node.getFirstChild(); child != null; child = child.getNextSibling()) {
            useColors(child, stroke, fill);
        }
    }
}
