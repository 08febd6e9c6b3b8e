package catalogue;

import java.awt.Graphics2D;
import java.awt.RenderingHints;
import java.awt.geom.Rectangle2D;
import java.awt.image.BufferedImage;
import java.awt.image.Raster;
import java.io.ByteArrayInputStream;
import java.io.IOException;
import java.io.InputStream;
import java.util.ArrayList;
import java.util.HashMap;
import java.util.Iterator;
import java.util.List;
import java.util.Map;
import javax.imageio.ImageIO;
import javax.imageio.ImageReadParam;
import javax.imageio.ImageReader;
import javax.imageio.metadata.IIOMetadata;
import javax.imageio.metadata.IIOMetadataNode;
import javax.imageio.stream.ImageInputStream;
import javax.imageio.stream.MemoryCacheImageInputStream;
import org.apache.batik.bridge.Bridge;
import org.apache.batik.bridge.BridgeContext;
import org.apache.batik.bridge.SVGImageElementBridge;
import org.apache.batik.ext.awt.image.GraphicsUtil;
import org.apache.batik.ext.awt.image.PadMode;
import org.apache.batik.ext.awt.image.renderable.Filter;
import org.apache.batik.ext.awt.image.renderable.PadRable8Bit;
import org.apache.batik.ext.awt.image.renderable.PaintRable;
import org.apache.batik.ext.awt.image.renderable.RedRable;
import org.apache.batik.gvt.CompositeGraphicsNode;
import org.apache.batik.gvt.GraphicsNode;
import org.apache.batik.util.ParsedURL;
import org.w3c.dom.Element;

/**
 * Pictures inside a drawing, PNG and JPEG. Java knows more of their kinds than Batik does. Other drawings are repaired like
 * the one around them. What cannot be read is left out.
 */
final class SvgPictures extends SVGImageElementBridge {
    /** Deeper ones are left out: a drawing that never ends would take Java's stack. */
    private static final int MAX_DEPTH = 10;
    private static final int MAX_PIXELS = 1 << 28;

    /** By their addresses; null for those that cannot be read. Drawings are built several times. */
    private final Map<String, Filter> known;
    private final int depth;

    private SvgPictures(Map<String, Filter> known, int depth) {
        this.known = known;
        this.depth = depth;
    }

    /** Depth: in how many other drawings the one with the pictures lies. */
    SvgPictures(int depth) {
        this(new HashMap<>(), depth);
    }

    @Override
    public Bridge getInstance() {
        return new SvgPictures(known, depth);
    }

    @Override
    protected GraphicsNode createImageGraphicsNode(BridgeContext context, Element element, ParsedURL address) {
        String name = address.toString();
        if (!known.containsKey(name)) {
            known.put(name, read(address, getImageBounds(context, element)));
        }
        Filter picture = known.get(name);
        return picture == null ? new CompositeGraphicsNode() : createRasterImageNode(context, element, picture, address);
    }

    private Filter read(ParsedURL address, Rectangle2D place) {
        if (!"data".equals(address.getProtocol())) {
            return null;
        }
        try (InputStream data = address.openStream()) {
            byte[] file = data.readAllBytes();
            try (ImageInputStream stream = new MemoryCacheImageInputStream(new ByteArrayInputStream(file))) {
                Iterator<ImageReader> readers = ImageIO.getImageReaders(stream);
                if (readers.hasNext()) {
                    return new Pixels(readPixels(readers.next(), stream));
                }
            }
            if (depth == MAX_DEPTH) {
                return null;
            }
            SvgScene drawing = new SvgScene(file, place, depth + 1);
            Rectangle2D size = new Rectangle2D.Double(0, 0, drawing.viewBox()[2], drawing.viewBox()[3]);
            return new PadRable8Bit(drawing.picture().getGraphicsNodeRable(true), size, PadMode.ZERO_PAD);
        } catch (IOException | RuntimeException e) {
            return null;
        }
    }

    /** Painted smoothly and without the copy that Batik makes each time. */
    @SuppressWarnings("unchecked") // its interfaces are older than the types of lists
    private static final class Pixels extends RedRable implements PaintRable {
        /** The picture, and copies each half as wide, which keep the thin lines of scans. */
        private final List<BufferedImage> sizes = new ArrayList<>();

        Pixels(BufferedImage image) {
            super(GraphicsUtil.wrap(image));
            sizes.add(image);
        }

        @Override
        public boolean paintRable(Graphics2D graphics) {
            BufferedImage image = sizes.get(0);
            double scale = Math.sqrt(Math.abs(graphics.getTransform().getDeterminant()));
            BufferedImage shown = image;
            for (int i = 1; scale < 0.5 && Math.min(shown.getWidth(), shown.getHeight()) > 1; i++) {
                if (i == sizes.size()) {
                    sizes.add(half(shown));
                }
                shown = sizes.get(i);
                scale *= 2;
            }
            graphics.drawImage(shown, 0, 0, image.getWidth(), image.getHeight(), null);
            return true;
        }

        private static BufferedImage half(BufferedImage image) {
            BufferedImage half =
                    new BufferedImage(image.getWidth() / 2, image.getHeight() / 2, BufferedImage.TYPE_INT_ARGB);
            Graphics2D graphics = half.createGraphics();
            graphics.setRenderingHint(RenderingHints.KEY_INTERPOLATION, RenderingHints.VALUE_INTERPOLATION_BILINEAR);
            graphics.drawImage(image, 0, 0, half.getWidth(), half.getHeight(), null);
            graphics.dispose();
            return half;
        }
    }

    /** In the only kind that Batik draws at all scales, and coarser where memory lacks. */
    private static BufferedImage readPixels(ImageReader reader, ImageInputStream stream) throws IOException {
        reader.setInput(stream, true, true);
        try {
            long pixels = (long) reader.getWidth(0) * reader.getHeight(0);
            if (pixels > MAX_PIXELS) {
                throw new IOException("The picture has " + pixels + " pixels");
            }
            long needed = pixels * 2 * Integer.BYTES;
            ImageReadParam parameters = reader.getDefaultReadParam();
            int step = (int) Math.ceil(Math.sqrt((double) needed / SvgRepair.freeBytes(needed)));
            parameters.setSourceSubsampling(step, step, 0, 0);
            return withPlainColors(reader.read(0, parameters), reader);
        } finally {
            reader.dispose();
        }
    }

    private static BufferedImage withPlainColors(BufferedImage picture, ImageReader reader) throws IOException {
        int width = picture.getWidth();
        int height = picture.getHeight();
        BufferedImage plain = new BufferedImage(width, height, BufferedImage.TYPE_INT_ARGB);
        Raster raster = picture.getRaster();
        if (raster.getNumBands() != 2) {
            Graphics2D graphics = plain.createGraphics();
            graphics.drawImage(picture, 0, 0, null);
            graphics.dispose();
            return plain;
        }
        // Java brightens grey that comes with an opacity.
        int transparent = transparentGrey(reader);
        int excess = raster.getSampleModel().getSampleSize(0) - Byte.SIZE;
        int[] samples = new int[width * 2];
        int[] row = new int[width];
        for (int y = 0; y < height; y++) {
            raster.getPixels(0, y, width, 1, samples);
            for (int x = 0; x < width; x++) {
                int grey = samples[2 * x] >> excess;
                int opacity = grey == transparent ? 0 : samples[2 * x + 1] >> excess;
                row[x] = grey * 0x10101 | opacity << 24;
            }
            plain.setRGB(0, y, width, 1, row, 0, width);
        }
        return plain;
    }

    /** Java misses it in a PNG with less than 8 bits. -1 when there is none. */
    private static int transparentGrey(ImageReader reader) throws IOException {
        IIOMetadata data = reader.getImageMetadata(0);
        IIOMetadataNode tree = (IIOMetadataNode) data.getAsTree(data.getNativeMetadataFormatName());
        if (!(tree.getElementsByTagName("tRNS_Grayscale").item(0) instanceof Element transparent)) {
            return -1;
        }
        Element header = (Element) tree.getElementsByTagName("IHDR").item(0);
        int bits = Integer.parseInt(header.getAttribute("bitDepth"));
        return Integer.parseInt(transparent.getAttribute("gray")) * 255 / ((1 << bits) - 1);
    }
}
