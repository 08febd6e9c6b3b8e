/*
 * Times RasterImage and PngPicture against QImage for shrinking, turning and loading pictures.
 * Drawing makes the pictures from a fixed seed, so each run has the same ones, and it does so
 * before CompareWith gets the two sides. Results go to DoNotOptimize, as nothing else uses them.
 */
#include "compare_with.h"
#include "imaging/png_picture.h"
#include "imaging/raster_image.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>

// A drawing of 1189 x 841 mm at 300 dpi: a thousand lines and texts on white.
static QImage Drawing(QImage::Format format, const QSize &size = {14043, 9933})
{
    QImage image(size, format);
    // One bit for each pixel: 0 is white and 1 is black.
    if (format == QImage::Format_Mono)
        image.setColorTable({0xffffffff, 0xff000000});
    image.fill(Qt::white);
    QPainter painter(&image);
    QRandomGenerator random(1);
    for (int i = 0; i < 1000; i++) {
        const QPoint at(random.bounded(size.width()), random.bounded(size.height()));
        // The lines run to the right and down by up to 1999 pixels; what passes the edge of the
        // image is cut off.
        painter.drawLine(at, at + QPoint(random.bounded(2000), random.bounded(2000)));
        painter.drawEllipse(at, 50, 50);
    }
    return image;
}

static void ShrinkBilevelDrawing(benchmark::State &state)
{
    const QImage image = Drawing(QImage::Format_Mono);
    const RasterImage raster(image);
    // Nearly the shape of the drawing: 14043 / 1600 is about 8.78, and 9933 / 8.78 about 1131. So
    // ignoring the aspect ratio distorts nothing visible.
    const QSize view(1600, 1131);
    CompareWith(
        state, [&] { benchmark::DoNotOptimize(raster.Scaled(image.rect(), view)); },
        [&] { benchmark::DoNotOptimize(image.scaled(view, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)); });
}
BENCHMARK(ShrinkBilevelDrawing)->Unit(benchmark::kMillisecond);

static void ShrinkColourPicture(benchmark::State &state)
{
    const QImage image = Drawing(QImage::Format_RGB32, {6000, 4000});
    const RasterImage raster(image);
    const QSize view(1600, 1067);
    CompareWith(
        state, [&] { benchmark::DoNotOptimize(raster.Scaled(image.rect(), view)); },
        [&] { benchmark::DoNotOptimize(image.scaled(view, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)); });
}
BENCHMARK(ShrinkColourPicture)->Unit(benchmark::kMillisecond);

static void TurnBilevelDrawing(benchmark::State &state)
{
    const QImage image = Drawing(QImage::Format_Mono);
    CompareWith(
        state,
        [&] {
            // Rotate changes the image itself, so each run needs a new one and its making counts
            // in the time; transformed leaves its source as it was.
            RasterImage raster(image);
            raster.Rotate(90);
            benchmark::DoNotOptimize(raster);
        },
        [&] { benchmark::DoNotOptimize(image.transformed(QTransform().rotate(90))); });
}
BENCHMARK(TurnBilevelDrawing)->Unit(benchmark::kMillisecond);

static void LoadFiles(benchmark::State &state, const char *format)
{
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    Drawing(QImage::Format_RGB32, {3000, 2000}).save(&buffer, format);
    CompareWith(
        state,
        [&] {
            RasterImage raster;
            raster.LoadImageFromStream(buffer);
            benchmark::DoNotOptimize(raster);
        },
        [&] {
            // QImageReader starts at the position of the buffer, which saving has left at the end.
            buffer.seek(0);
            benchmark::DoNotOptimize(QImageReader(&buffer, format).read());
        });
}
BENCHMARK_CAPTURE(LoadFiles, png, "png")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LoadFiles, jpeg, "jpeg")->Unit(benchmark::kMillisecond);

static void LoadIcon(benchmark::State &state)
{
    const PngPicture png(Drawing(QImage::Format_ARGB32, {16, 16}));
    const QByteArray data = png.SaveToData();
    CompareWith(
        state,
        [&] {
            PngPicture read;
            read.LoadFromData(data);
            benchmark::DoNotOptimize(read);
        },
        [&] { benchmark::DoNotOptimize(QImage::fromData(data, "png")); });
}
BENCHMARK(LoadIcon);

// No application object is made. Lines and circles in a QImage do without one; drawing texts would
// need a QGuiApplication.
BENCHMARK_MAIN();
