package catalogue;

import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import javax.imageio.ImageIO;

/**
 * A program that turns an SVG drawing into a picture beside it, with the drawing's name. Its arguments: "png" or "tiff", the
 * length of the picture's longer side, the drawing's folder and its name. It ends with 0 only when the picture is whole.
 */
public final class SVG2PNG {
    private SVG2PNG() {
    }

    public static void main(String[] arguments) throws IOException {
        String kind = arguments[0];
        int length = Integer.parseInt(arguments[1]);
        Path drawing = Path.of(arguments[2], arguments[3]);

        SvgScene scene = new SvgScene(Files.readAllBytes(drawing));
        double[] box = scene.viewBox();
        double scale = length / Math.max(box[2], box[3]);
        int width = Math.max(1, (int) Math.round(box[2] * scale));
        int height = Math.max(1, (int) Math.round(box[3] * scale));
        BufferedImage picture = new BufferedImage(width, height, BufferedImage.TYPE_INT_RGB);
        picture.setRGB(0, 0, width, height, scene.paint(box[0], box[1], box[2], box[3], width, height), 0, width);

        String name = drawing.getFileName().toString().replaceFirst("\\.[^.]*$", "");
        Path target = drawing.resolveSibling(name + (kind.equals("tiff") ? ".tif" : ".png"));
        if (!ImageIO.write(picture, kind, target.toFile())) {
            throw new IOException(kind);
        }
        System.exit(0);
    }
}
