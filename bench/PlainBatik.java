import java.awt.Color;
import java.awt.Graphics2D;
import java.awt.image.BufferedImage;
import java.io.StringReader;
import java.nio.file.Files;
import java.nio.file.Path;
import org.apache.batik.anim.dom.SAXSVGDocumentFactory;
import org.apache.batik.bridge.BridgeContext;
import org.apache.batik.bridge.GVTBuilder;
import org.apache.batik.bridge.UserAgentAdapter;
import org.apache.batik.ext.awt.image.GraphicsUtil;
import org.w3c.dom.Document;

/** Draws an SVG file with Batik alone; prints the milliseconds for so many times. Arguments: file, count, width, height. */
public final class PlainBatik {
    public static void main(String[] arguments) throws Exception {
        String file = Files.readString(Path.of(arguments[0]));
        int count = Integer.parseInt(arguments[1]);
        draw(file, count, arguments);
        long start = System.nanoTime();
        draw(file, count, arguments);
        System.out.println((System.nanoTime() - start) / 1_000_000);
    }

    private static void draw(String file, int count, String[] arguments) throws Exception {
        for (int i = 0; i < count; i++) {
            Document document = new SAXSVGDocumentFactory(null).createDocument("file:/a.svg", new StringReader(file));
            var picture = new GVTBuilder().build(new BridgeContext(new UserAgentAdapter()), document);
            var image = new BufferedImage(Integer.parseInt(arguments[2]), Integer.parseInt(arguments[3]),
                    BufferedImage.TYPE_INT_ARGB_PRE);
            Graphics2D graphics = GraphicsUtil.createGraphics(image);
            graphics.setColor(Color.WHITE);
            graphics.fillRect(0, 0, image.getWidth(), image.getHeight());
            graphics.scale(image.getWidth() / 800.0, image.getHeight() / 520.0);
            picture.paint(graphics);
        }
    }
}
