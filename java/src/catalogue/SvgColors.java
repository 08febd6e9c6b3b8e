package catalogue;

import java.awt.Color;
import java.util.ArrayList;
import java.util.List;
import java.util.Locale;
import java.util.Map;
import java.util.regex.Matcher;
import java.util.regex.Pattern;
import org.xml.sax.helpers.AttributesImpl;

/**
 * Colours with an opacity in them, which browsers know and Batik does not: each becomes a plain colour, with the opacity in
 * a property of its own. A value that Batik does not know would cost the whole style, and paint black what nobody sees.
 */
final class SvgColors {
    private static final Pattern NEWER = Pattern.compile("transparent|(?:rgb|hsl)a?\\(|#(?:[0-9a-f]{8}|[0-9a-f]{4})\\b"
            + "|(?:stroke-[\\w-]+|font-size)\\s*:[^;]*-[.\\d]", Pattern.CASE_INSENSITIVE);
    /** Up to a semicolon that stands in no brackets, as those of pictures do. */
    private static final Pattern DECLARATION = Pattern.compile("([\\w-]+)\\s*:\\s*((?:[^;(]|\\([^)]*\\))+)");
    private static final Pattern RULE = Pattern.compile("\\{([^{}]*)\\}");
    private static final Pattern COLOR =
            Pattern.compile("(?<![\\w-])color\\s*:\\s*((?:[^;(!]|\\([^)]*\\))+)", Pattern.CASE_INSENSITIVE);
    private static final Pattern CURRENT_COLOR = Pattern.compile("\\bcurrentColor\\b", Pattern.CASE_INSENSITIVE);
    /** Batik gives up a whole drawing for a negative one. */
    private static final List<String> LENGTHS = List.of("stroke-width", "stroke-dasharray", "font-size");
    private static final Pattern NEGATIVE = Pattern.compile("-[.\\d]");
    /** In the units of a hue; the longer ones first. */
    private static final List<Map.Entry<String, Double>> FULL_TURN = List.of(Map.entry("deg", 360.0),
            Map.entry("grad", 400.0), Map.entry("rad", 2 * Math.PI), Map.entry("turn", 1.0), Map.entry("", 360.0));
    /** A colour, and the property for its opacity. */
    private static final String[][] PROPERTIES = {{"fill", "fill-opacity"}, {"stroke", "stroke-opacity"},
        {"stop-color", "stop-opacity"}, {"flood-color", "flood-opacity"}, {"color", null}};

    private SvgColors() {
    }

    /** Of an element, its style among them. */
    static void replaceIn(AttributesImpl attributes) {
        for (String[] property : PROPERTIES) {
            int index = attributes.getIndex(property[0]);
            PlainColor color = index < 0 ? null : PlainColor.read(attributes.getValue(index));
            if (color == null) {
                continue;
            }
            attributes.setValue(index, color.textFor(property[0]));
            int opacity = property[1] == null ? -1 : attributes.getIndex(property[1]);
            if (opacity >= 0) {
                attributes.setValue(opacity, color.opacityWith(attributes.getValue(opacity)));
            } else if (property[1] != null && color.opacity < 1) {
                attributes.addAttribute("", property[1], property[1], "CDATA", color.opacityWith("1"));
            }
        }
        for (String property : LENGTHS) {
            int length = attributes.getIndex(property);
            if (length >= 0 && NEGATIVE.matcher(attributes.getValue(length)).find()) {
                attributes.removeAttribute(length);
            }
        }
        int style = attributes.getIndex("style");
        if (style >= 0) {
            attributes.setValue(style, inStyle(attributes.getValue(style)));
        }
    }

    /** For a colour that Batik does not know. Returns the colour for the elements inside, empty for one that it knows. */
    static String replaceCurrentColor(AttributesImpl attributes, String inherited) {
        String style = attributes.getValue("style") == null ? "" : attributes.getValue("style");
        Matcher declared = COLOR.matcher(style);
        String own = declared.find() ? declared.group(1) : attributes.getValue("color");
        String color = own == null || own.trim().equalsIgnoreCase("currentColor") ? inherited
                : PlainColor.read(own) == null ? "" : own.trim();
        for (int i = 0; !color.isEmpty() && i < attributes.getLength(); i++) {
            Matcher uses = CURRENT_COLOR.matcher(attributes.getValue(i));
            if (uses.find()) {
                attributes.setValue(i, uses.replaceAll(Matcher.quoteReplacement(color)));
            }
        }
        return color;
    }

    static String inSheet(String sheet) {
        return !NEWER.matcher(sheet).find() ? sheet
                : RULE.matcher(sheet).replaceAll(rule -> Matcher.quoteReplacement("{" + inStyle(rule.group(1)) + "}"));
    }

    private static String inStyle(String style) {
        if (!NEWER.matcher(style).find()) {
            return style;
        }
        List<String[]> declarations = new ArrayList<>();
        for (Matcher matcher = DECLARATION.matcher(style); matcher.find();) {
            declarations.add(new String[] {matcher.group(1).toLowerCase(Locale.ROOT), matcher.group(2).trim()});
        }
        declarations.removeIf(d -> LENGTHS.contains(d[0]) && NEGATIVE.matcher(d[1]).find());
        for (String[] property : PROPERTIES) {
            String[] declared = find(declarations, property[0]);
            String[] value = declared == null ? null : declared[1].split("(?=!)", 2);
            PlainColor color = value == null ? null : PlainColor.read(value[0]);
            if (color == null) {
                continue;
            }
            String important = value.length > 1 ? value[1] : "";
            declared[1] = color.textFor(property[0]) + important;
            String[] opacity = property[1] == null ? null : find(declarations, property[1]);
            if (opacity != null) {
                opacity[1] = color.opacityWith(opacity[1]);
            } else if (property[1] != null && color.opacity < 1) {
                declarations.add(new String[] {property[1], color.opacityWith("1") + important});
            }
        }
        StringBuilder result = new StringBuilder();
        declarations.forEach(declaration -> result.append(declaration[0]).append(':').append(declaration[1]).append(';'));
        return result.toString();
    }

    /** The last one counts. */
    private static String[] find(List<String[]> declarations, String name) {
        String[] found = null;
        for (String[] declaration : declarations) {
            found = declaration[0].equals(name) ? declaration : found;
        }
        return found;
    }

    private record PlainColor(int red, int green, int blue, float opacity) {
        /** Null for what Batik knows itself, and for what is no colour. */
        static PlainColor read(String text) {
            String value = text.trim().toLowerCase(Locale.ROOT);
            try {
                if (value.equals("transparent")) {
                    return new PlainColor(0, 0, 0, 0);
                }
                if (value.startsWith("#") && (value.length() == 9 || value.length() == 5)) {
                    int size = value.length() / 4;
                    int[] parts = new int[4];
                    for (int i = 0; i < 4; i++) {
                        String digits = value.substring(1 + i * size, 1 + (i + 1) * size);
                        parts[i] = Integer.parseInt(size == 1 ? digits + digits : digits, 16);
                    }
                    return new PlainColor(parts[0], parts[1], parts[2], parts[3] / 255f);
                }
                if (value.matches("(rgb|hsl)a?\\(.*\\)")) {
                    String[] parts = value.substring(value.indexOf('(') + 1, value.length() - 1).trim().split("[\\s,/]+");
                    float opacity = parts.length > 3 ? part(parts[3], 1) : 1;
                    if (value.startsWith("rgb")) {
                        return new PlainColor(Math.round(part(parts[0], 255)), Math.round(part(parts[1], 255)),
                                Math.round(part(parts[2], 255)), opacity);
                    }
                    return fromHsl(turns(parts[0]), part(parts[1], 1), part(parts[2], 1), opacity);
                }
            } catch (NumberFormatException | IndexOutOfBoundsException e) {
                return null;
            }
            return null;
        }

        private static float turns(String hue) {
            for (Map.Entry<String, Double> unit : FULL_TURN) {
                if (hue.endsWith(unit.getKey())) {
                    String number = hue.substring(0, hue.length() - unit.getKey().length());
                    return (float) (Float.parseFloat(number) / unit.getValue());
                }
            }
            throw new NumberFormatException(hue);
        }

        private static float part(String text, float whole) {
            float value = text.endsWith("%") ? Float.parseFloat(text.substring(0, text.length() - 1)) / 100 * whole
                    : Float.parseFloat(text);
            return Math.max(0, Math.min(whole, value));
        }

        private static PlainColor fromHsl(float hue, float saturation, float lightness, float opacity) {
            float value = lightness + saturation * Math.min(lightness, 1 - lightness);
            Color color = Color.getHSBColor(hue, value == 0 ? 0 : 2 * (1 - lightness / value), value);
            return new PlainColor(color.getRed(), color.getGreen(), color.getBlue(), opacity);
        }

        String textFor(String property) {
            boolean isPaint = property.equals("fill") || property.equals("stroke");
            return isPaint && opacity == 0 ? "none" : "rgb(" + red + "," + green + "," + blue + ")";
        }

        String opacityWith(String declared) {
            try {
                return String.valueOf(opacity * part(declared.trim(), 1));
            } catch (NumberFormatException e) {
                return String.valueOf(opacity);
            }
        }
    }
}
