/*
 * Times the display of drawings: opening and zooming a large scan, finding the texts of an SVG
 * drawing and rendering an SVG file. The first three are ordinary benchmarks on drawings made
 * here. The last runs after them from main, because it is compared with a Java program in a
 * process of its own. SVG work goes through the Java machine, so main starts that before the
 * benchmarks and ends it after DrawSvgFile.
 */
#include "compare_with.h"
#include "drawings/raster_view.h"
#include "drawings/svg_hotspots.h"
#include "drawings/svg_render.h"

#include "base/file_system.h"
#include "base/host_services.h"
#include "base/java_vm.h"
#include "base/path_map.h"

#include <QApplication>
#include <QBuffer>
#include <QImageReader>
#include <QPainter>

#include <iostream>

namespace
{
// Gives the drawing code its way to Java and leaves the other services as the base class has them.
class JavaOnly : public HostServices
{
    JNIEnv *GetJniEnv() override { return JavaVm::Env(); }
};

// A scanned drawing of 10,000 x 8,000 pixels.
const QByteArray &ScannedDrawing()
{
    // Made at the first call and kept, so later calls cost nothing. The fixed seed draws the same
    // lines each time.
    static const QByteArray file = [] {
        QImage image(10000, 8000, QImage::Format_Mono);
        // In an image of one bit per pixel the values are places in this table: 0 is white, 1 is
        // black.
        image.setColorTable({0xffffffff, 0xff000000});
        image.fill(0);
        {
            // The painter must be gone before the image is saved, hence the block around it.
            QPainter painter(&image);
            QRandomGenerator random(1);
            for (int i = 0; i < 2000; ++i) {
                const QPoint at(random.bounded(10000), random.bounded(8000));
                painter.drawLine(at, at + QPoint(random.bounded(1000), random.bounded(1000)));
            }
        }
        QTemporaryDir folder;
        const QString name = PathMap::FromNative(folder.filePath(u"scan.tif"_s));
        RasterImage(image).SaveImageToFile(name, 20000);
        QByteArray content;
        ReadFileToString(name, content);
        return content;
    }();
    return file;
}

// Takes the bytes by value because QBuffer wants an array it could change. They are shared until
// then, so no copy of the scan is made.
void Open(TCVImageView &view, QByteArray file)
{
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    view.LoadImageFromStream(stream);
}

QByteArray DrawingWithTexts(int count)
{
    QByteArray drawing = "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 5000 5000\">";
    // The factors scatter the texts over the drawing, and the remainder keeps them inside it: text
    // 200 stands at x 2500 and y 3500.
    for (int i = 0; i < count; ++i)
        drawing += "<text font-size=\"12\" x=\"" + QByteArray::number(i * 37 % 4900) + "\" y=\"" +
                   QByteArray::number(i * 91 % 4900) + "\">" + QByteArray::number(i) + "</text>";
    return drawing + "</svg>";
}
} // namespace

// Until it is seen. Qt reads no TIFF files by itself; for it the same picture is a PNG.
static void OpenScannedDrawing(benchmark::State &state)
{
    TCVGearDll view;
    view.resize(1600, 1000);
    RasterImage picture;
    QBuffer scan, png;
    scan.setData(ScannedDrawing());
    scan.open(QIODevice::ReadOnly);
    // The scan is decoded and saved as PNG before the loop, so neither is in the time.
    picture.LoadImageFromStream(scan);
    png.open(QIODevice::ReadWrite);
    picture.Image().save(&png, "png");
    CompareWith(
        state,
        [&] {
            Open(view, ScannedDrawing());
            // Grabbing makes the view paint itself, so the time runs until there is a picture and
            // not just until the file is loaded.
            benchmark::DoNotOptimize(view.grab());
        },
        [&] {
            // The last reading, or the saving before it, left the position behind the data.
            png.seek(0);
            benchmark::DoNotOptimize(QImageReader(&png).read());
        });
}
BENCHMARK(OpenScannedDrawing)->Unit(benchmark::kMillisecond);

static void ZoomScannedDrawing(benchmark::State &state)
{
    TCVGearDll view;
    view.resize(1600, 1000);
    Open(view, ScannedDrawing());
    const QImage picture = view.GetPicture().Image();
    // As large as the view, so that the plain side also scales the whole picture down to 1600 x
    // 1000.
    QImage window(view.size(), QImage::Format_RGB32);
    int step = 0;
    CompareWith(
        state,
        [&] {
            // Goes from 100 to 480 in steps of 20 and starts again, so no call has the zoom of the
            // one before it.
            view.SetZoom(100 + step++ % 20 * 20);
            benchmark::DoNotOptimize(view.grab());
        },
        [&] { QPainter(&window).drawImage(window.rect(), picture); });
}
BENCHMARK(ZoomScannedDrawing)->Unit(benchmark::kMillisecond);

// The time of one text must not grow with their number.
static void ReadHotspots(benchmark::State &state)
{
    const auto read = [](const QByteArray &drawing) {
        const SvgScene scene(drawing); // which lays out its texts when they are asked for
        THotSpotLinksArray links;
        CreateTextLinks(scene, links);
        benchmark::DoNotOptimize(links);
    };
    const QByteArray drawing = DrawingWithTexts(int(state.range(0)));
    for (int i = 0; i < 10; ++i)
        read(DrawingWithTexts(1000)); // Java gets quicker
    for (auto _ : state)
        read(drawing);
    // Gives the time for one text: 5,000 texts in 50 ms show as 10 µs.
    state.counters["each"] = benchmark::Counter(double(state.range(0)), benchmark::Counter::kIsIterationInvariantRate |
                                                                            benchmark::Counter::kInvert);
}
BENCHMARK(ReadHotspots)->Arg(500)->Arg(5000)->Arg(50000)->Iterations(3)->Unit(benchmark::kMillisecond);

static int DrawSvgFile()
{
    constexpr int count = 100;
    const QString fileName = QStringLiteral(SOURCE_DIR "/sample/drawings/HY-110.svg");
    const QSize size(1600, 1040);
    const auto draw = [&] {
        for (int i = 0; i < count; ++i)
            benchmark::DoNotOptimize(RenderSvgFile(PathMap::FromNative(fileName), size));
    };
    // The first hundred are not timed; they let Java compile what runs often.
    draw();
    QElapsedTimer timer;
    timer.start();
    draw();
    const qint64 own = timer.elapsed();

    // Gets the same file, count and size. It runs in a process of its own, after our measurement
    // is done, so the two do not compete.
    QProcess java;
    java.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    java.start(u"java"_s,
               {u"-cp"_s, JavaVm::AllJars().join(u':'), QStringLiteral(SOURCE_DIR "/bench/PlainBatik.java"), fileName,
                QString::number(count), QString::number(size.width()), QString::number(size.height())});
    if (!java.waitForFinished(-1) || java.exitCode() != 0)
        return 1;
    const double plain = java.readAll().toDouble();
    std::cout << "drawing an SVG file " << count << " times: " << own << " ms, Batik alone " << plain << " ms, ratio "
              << double(own) / plain << std::endl;
    return 0;
}

int main(int argc, char **argv)
{
    // Has to be set before the application is made, which chooses its platform then. No screen is
    // needed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    // 0 lifts Qt's limit on the memory of one decoded image.
    QImageReader::setAllocationLimit(0);
    // As in the program that reads large drawings.
    JavaVm::Start(JavaVm::AllJars(), {u"-Xmx%1m"_s.arg(2 * GetJavaMaxHeapMB())});
    // Must come before the benchmarks, whose drawing code asks the host for Java.
    HostServices::Install(std::make_unique<JavaOnly>());
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    // Still needs the Java machine, so it stands before Destroy. Its result becomes the exit code.
    const int result = DrawSvgFile();
    JavaVm::Destroy();
    return result;
}
