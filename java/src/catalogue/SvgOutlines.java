package catalogue;

import java.awt.geom.IllegalPathStateException;
import java.awt.geom.PathIterator;
import org.apache.batik.parser.AWTPathProducer;
import org.apache.batik.parser.DefaultPointsHandler;
import org.apache.batik.parser.ParseException;
import org.apache.batik.parser.PathParser;
import org.apache.batik.parser.PointsParser;
import org.apache.batik.util.SVGConstants;
import org.w3c.dom.Document;
import org.w3c.dom.Element;
import org.w3c.dom.NodeList;

/** Damaged outlines are drawn as far as they are sound, as browsers do. */
final class SvgOutlines {
    private static final String COMMANDS = "MLQCZ"; // by their numbers in PathIterator
    private static final int[] NUMBERS = {2, 2, 4, 6, 0};

    private SvgOutlines() {
    }

    /** False when all were sound. */
    static boolean cutDamagedEnds(Document document) {
        boolean hasChanged = false;
        for (String name : new String[] {"path", "polyline", "polygon"}) {
            NodeList all = document.getElementsByTagNameNS(SVGConstants.SVG_NAMESPACE_URI, name);
            for (int i = 0; i < all.getLength(); i++) {
                Element element = (Element) all.item(i);
                String attribute = name.equals("path") ? "d" : "points";
                String given = element.getAttribute(attribute);
                String sound = name.equals("path") ? soundPath(given) : soundPoints(given);
                if (!sound.equals(given)) {
                    element.setAttribute(attribute, sound);
                    hasChanged = true;
                }
            }
        }
        return hasChanged;
    }

    private static String soundPath(String path) {
        AWTPathProducer shape = new AWTPathProducer();
        PathParser parser = new PathParser();
        parser.setPathHandler(shape);
        try {
            parser.parse(path);
            return path;
        } catch (ParseException | IllegalPathStateException e) {
            StringBuilder text = new StringBuilder();
            float[] numbers = new float[6];
            for (PathIterator part = shape.getShape().getPathIterator(null); !part.isDone(); part.next()) {
                int command = part.currentSegment(numbers);
                text.append(COMMANDS.charAt(command));
                for (int i = 0; i < NUMBERS[command]; i++) {
                    text.append(numbers[i]).append(' ');
                }
            }
            return text.toString();
        }
    }

    private static String soundPoints(String points) {
        StringBuilder text = new StringBuilder();
        PointsParser parser = new PointsParser();
        parser.setPointsHandler(new DefaultPointsHandler() {
            @Override
            public void point(float x, float y) {
                text.append(x).append(',').append(y).append(' ');
            }
        });
        try {
            parser.parse(points);
            return points;
        } catch (ParseException e) {
            return text.toString();
        }
    }
}
