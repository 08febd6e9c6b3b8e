package catalogue;

import java.awt.Composite;
import java.util.HashMap;
import java.util.Locale;
import java.util.Map;
import java.util.regex.Matcher;
import java.util.regex.Pattern;
import org.apache.batik.anim.dom.SVGOMUseElement;
import org.apache.batik.bridge.BridgeContext;
import org.apache.batik.ext.awt.image.SVGComposite;
import org.apache.batik.gvt.CompositeGraphicsNode;
import org.apache.batik.gvt.GraphicsNode;
import org.apache.batik.util.SVGConstants;
import org.w3c.dom.Document;
import org.w3c.dom.Element;
import org.w3c.dom.Node;
import org.w3c.dom.NodeList;

/** Shades that let through what lies below them, which Batik does not know: they would hide item numbers. */
final class SvgBlending {
    static final String PROPERTY = "mix-blend-mode";
    private static final Pattern MODE = Pattern.compile(PROPERTY + "\\s*:\\s*([a-z]+)", Pattern.CASE_INSENSITIVE);
    private static final Pattern RULE = Pattern.compile("([^{}]*)\\{([^{}]*)\\}");
    private static final Pattern CLASS = Pattern.compile("\\.([\\w-]+)");
    private static final Map<String, Composite> MODES = Map.of("multiply", SVGComposite.MULTIPLY, "darken",
            SVGComposite.DARKEN, "screen", SVGComposite.SCREEN, "lighten", SVGComposite.LIGHTEN);

    private SvgBlending() {
    }

    static void apply(Document document, BridgeContext context) {
        apply(document.getDocumentElement(), readClasses(document), context);
    }

    private static void apply(Node node, Map<String, Composite> classes, BridgeContext context) {
        if (node instanceof Element element) {
            blend(element, classes, context);
        }
        if (node instanceof SVGOMUseElement use && use.getCSSFirstChild() != null) { // its own copy
            apply(use.getCSSFirstChild(), classes, context);
        }
        for (Node child = node.getFirstChild(); child != null; child = child.getNextSibling()) {
            apply(child, classes, context);
        }
    }

    private static void blend(Element element, Map<String, Composite> classes, BridgeContext context) {
        Composite mode = modeIn(element.getAttribute("style"));
        for (String name : element.getAttribute("class").split("\\s+")) {
            mode = mode == null ? classes.get(name) : mode;
        }
        GraphicsNode node = mode == null ? null : context.getGraphicsNode(element);
        CompositeGraphicsNode parent = node == null ? null : node.getParent();
        if (parent != null) {
            // Its own one can stand for its opacity.
            CompositeGraphicsNode blended = new CompositeGraphicsNode();
            parent.set(parent.indexOf(node), blended);
            blended.add(node);
            blended.setComposite(mode);
        }
    }

    private static Map<String, Composite> readClasses(Document document) {
        Map<String, Composite> classes = new HashMap<>();
        NodeList sheets = document.getElementsByTagNameNS(SVGConstants.SVG_NAMESPACE_URI, "style");
        for (int i = 0; i < sheets.getLength(); i++) {
            for (Matcher rule = RULE.matcher(sheets.item(i).getTextContent()); rule.find();) {
                Composite mode = modeIn(rule.group(2));
                for (Matcher name = CLASS.matcher(rule.group(1)); mode != null && name.find();) {
                    classes.put(name.group(1), mode);
                }
            }
        }
        return classes;
    }

    private static Composite modeIn(String style) {
        Matcher mode = MODE.matcher(style);
        return mode.find() ? MODES.get(mode.group(1).toLowerCase(Locale.ROOT)) : null;
    }
}
