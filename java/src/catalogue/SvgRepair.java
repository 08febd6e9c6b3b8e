package catalogue;

import java.io.IOException;
import java.util.HashMap;
import java.util.IdentityHashMap;
import java.util.Map;
import java.util.Set;
import java.util.regex.Matcher;
import java.util.regex.Pattern;
import org.apache.batik.bridge.BridgeException;
import org.apache.batik.bridge.ErrorConstants;
import org.apache.batik.util.SVGConstants;
import org.w3c.dom.Element;
import org.w3c.dom.NamedNodeMap;
import org.w3c.dom.Node;
import org.w3c.dom.NodeList;

/** Changes what browsers show and Batik refuses, fetches from elsewhere or never finishes. */
final class SvgRepair {
    /** What Batik needs for a shape, and more for a text. */
    private static final long ELEMENT_BYTES = 4_500;
    private static final long TEXT_BYTES = 12_500;
    /** Beyond what any machine has. */
    private static final long MANY_ELEMENTS = 1_000_000_000;
    /** To an element or a file, and what stands in for it. */
    private static final Pattern REFERENCE = Pattern.compile("url\\(\\s*['\"]?([^'\")]*)['\"]?\\s*\\)([^;}!]*)");
    /** Batik does not name these in its messages. */
    private static final Set<String> NAMELESS = Set.of("offset", "gradientTransform", "patternTransform");
    private static final Pattern OUTSIDE_STYLE =
            Pattern.compile("@import[^;]*;|@font-face\\s*\\{[^}]*url\\((?!\\s*['\"]?(?:data:|#))[^}]*\\}");

    private final Map<String, Element> elements = new HashMap<>();
    private final Map<Element, Long> sizes = new IdentityHashMap<>();

    private SvgRepair() {
    }

    /** Raises an exception for a drawing that needs more memory than there is: databases use the same. */
    static void repair(Element root) throws IOException {
        SvgRepair repair = new SvgRepair();
        repair.findElements(root);
        repair.dropDeadReferences(root);
        long texts = root.getElementsByTagNameNS("*", "text").getLength();
        long needed = repair.sizeOf(root) * ELEMENT_BYTES + texts * TEXT_BYTES;
        if (needed > freeBytes(needed)) {
            throw new IOException("The drawing needs " + needed / 1_000_000 + " MB");
        }
    }

    /** Takes away what Batik says of an element, or only its damaged end; false when it names nothing of it. */
    static boolean repairAttribute(Element element, BridgeException e) {
        if (!ErrorConstants.ERR_ATTRIBUTE_VALUE_MALFORMED.equals(e.getCode())
                && !ErrorConstants.ERR_LENGTH_NEGATIVE.equals(e.getCode())) {
            return false;
        }
        NamedNodeMap attributes = element.getAttributes();
        Node damaged = null;
        for (int i = 0; i < attributes.getLength(); i++) {
            String name = attributes.item(i).getNodeName();
            if (e.getMessage().contains('"' + name + '"')) {
                damaged = attributes.item(i);
                break;
            }
            damaged = NAMELESS.contains(name) ? attributes.item(i) : damaged;
        }
        return damaged != null && repairAll(element, damaged.getNodeName(), damaged.getNodeValue());
    }

    /** The program that wrote it has made the same mistake elsewhere. False when nothing has changed. */
    private static boolean repairAll(Element damaged, String attribute, String value) {
        if (attribute.equals("d") || attribute.equals("points")) {
            return SvgOutlines.cutDamagedEnds(damaged.getOwnerDocument());
        }
        boolean isNeeded = attribute.equals("offset"); // without it, the gradient is refused
        NodeList all = damaged.getOwnerDocument().getElementsByTagNameNS("*", damaged.getLocalName());
        for (int i = 0; i < all.getLength(); i++) {
            Element element = (Element) all.item(i);
            if (element.getAttribute(attribute).equals(value)) {
                element.removeAttribute(attribute);
                if (isNeeded) {
                    element.setAttribute(attribute, "0");
                }
            }
        }
        return !isNeeded || !value.equals("0");
    }

    /** Tidies up when these are less than needed. */
    static long freeBytes(long needed) {
        long free = freeBytes();
        if (free < needed) {
            System.gc(); // of the drawing before
            free = freeBytes();
        }
        return Math.max(free, 1);
    }

    private static long freeBytes() {
        Runtime runtime = Runtime.getRuntime();
        long reserve = runtime.maxMemory() / 16;
        return runtime.maxMemory() - runtime.totalMemory() + runtime.freeMemory() - reserve;
    }

    private void findElements(Element element) {
        String id = element.getAttribute("id");
        if (!id.isEmpty() && !isUnknownFilter(element)) {
            elements.putIfAbsent(id, element);
        }
        for (Node child = element.getFirstChild(); child != null; child = child.getNextSibling()) {
            if (child instanceof Element inner) {
                findElements(inner);
            }
        }
    }

    /** One with effects that Batik does not know, which are groups here: it would take away what it is for. */
    private static boolean isUnknownFilter(Element element) {
        return "filter".equals(element.getLocalName())
                && element.getElementsByTagNameNS(SVGConstants.SVG_NAMESPACE_URI, "g").getLength() > 0;
    }

    /** A clip path, a mask, a filter, a colour or a font that is missing or lies outside counts as none, and so do links. */
    private void dropDeadReferences(Element element) {
        NamedNodeMap attributes = element.getAttributes();
        for (int i = 0; i < attributes.getLength(); i++) {
            Node attribute = attributes.item(i);
            if (attribute.getNodeValue().contains("url(")) {
                attribute.setNodeValue(withoutDeadReferences(attribute.getNodeValue()));
            }
        }
        String link = element.getAttributeNS(SVGConstants.XLINK_NAMESPACE_URI, "href").trim();
        if (link.startsWith("#") && !"a".equals(element.getLocalName()) && !elements.containsKey(link.substring(1))) {
            element.removeAttributeNS(SVGConstants.XLINK_NAMESPACE_URI, "href");
        }
        boolean isStyle = "style".equals(element.getLocalName());
        for (Node child = element.getFirstChild(); child != null; child = child.getNextSibling()) {
            if (child instanceof Element inner) {
                dropDeadReferences(inner);
            } else if (isStyle && child.getNodeValue() != null) {
                String style = OUTSIDE_STYLE.matcher(child.getNodeValue()).replaceAll("");
                child.setNodeValue(SvgColors.inSheet(withoutDeadReferences(style)));
            }
        }
    }

    private String withoutDeadReferences(String style) {
        return REFERENCE.matcher(style).replaceAll(reference -> {
            String target = reference.group(1);
            boolean isAlive = target.startsWith("data:")
                    || (target.startsWith("#") && elements.containsKey(target.substring(1)));
            return Matcher.quoteReplacement(
                    isAlive ? reference.group() : reference.group(2).isBlank() ? "none" : reference.group(2));
        });
    }

    /** How many elements are drawn for this one. What contains itself is shown without that. */
    private long sizeOf(Element element) {
        Long known = sizes.putIfAbsent(element, -1L);
        if (known != null) {
            return known;
        }
        long size = 1;
        if ("use".equals(element.getLocalName())) {
            String link = element.getAttributeNS(SVGConstants.XLINK_NAMESPACE_URI, "href").trim();
            Element target = link.startsWith("#") ? elements.get(link.substring(1)) : null;
            long copied = target == null ? 0 : sizeOf(target);
            if (copied < 0) {
                element.removeAttributeNS(SVGConstants.XLINK_NAMESPACE_URI, "href");
            }
            size += Math.max(copied, 0);
        }
        for (Node child = element.getFirstChild(); child != null; child = child.getNextSibling()) {
            if (child instanceof Element inner) {
                size += Math.max(sizeOf(inner), 0);
            }
        }
        size = Math.min(size, MANY_ELEMENTS);
        sizes.put(element, size);
        return size;
    }
}
