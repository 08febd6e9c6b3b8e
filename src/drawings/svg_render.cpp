/*
 * Makes images and picture files of SVG drawings in one of two ways. A document of up to
 * LargeDrawing bytes, counted after unpacking, becomes an SvgScene and is painted through it. For
 * a larger one ConvertSvgFile starts a separate Java process in a temporary folder, and
 * RenderLargeDrawing loads and scales the file that it leaves. Measuring and painting share
 * FittingSize, so their results agree.
 */
#include "drawings/svg_render.h"

#include "base/file_system.h"
#include "base/java_vm.h"
#include "base/path_map.h"
#include "base/program_launcher.h"
#include "base/shared_file.h"
#include "base/user_interaction.h"

namespace
{
constexpr qsizetype LargeDrawing = 1'000'000; // bytes; beyond it starting a program does not count
constexpr int ConverterLimitMs = 180'000;

QImage RenderLargeDrawing(const QString &fileName, const QSize &size)
{
    const TempFile target(u"png"_s);
    if (!ConvertSvgFile(fileName, target, skPng, qMax(size.width(), size.height())))
        throw UndrawableSvg();
    const QImage picture(PathMap::ToNative(target));
    // The converter knows only the longer side, so the picture can exceed the other one: for 800 x
    // 600 a square drawing arrives as 800 x 800 and is reduced to 600 x 600.
    const QSize fitting = picture.size().scaled(size, Qt::KeepAspectRatio).expandedTo({1, 1});
    return fitting == picture.size() ? picture
                                     : picture.scaled(fitting, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

QSize FittingSize(const SvgScene &scene, const QSize &size)
{
    // Very flat drawings would round to nothing: a box of 1000 x 1 in 100 x 100 gives 100 x 0,
    // which is raised to 100 x 1.
    return scene.GetViewBox().size().scaled(size, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
}

QByteArray ReadSvgFile(const QString &fileName)
{
    QByteArray file;
    ReadFileToString(fileName, file);
    return UnpackSvg(file);
}
} // namespace

QImage RenderWholeDrawing(const SvgScene &scene, const QSize &size)
{
    return scene.Render(scene.GetViewBox(), FittingSize(scene, size));
}

QSize MeasureSvgFile(const QString &fileName, const QSize &size)
{
    const WaitCursor waiting;
    const QByteArray document = ReadSvgFile(fileName);
    return document.size() > LargeDrawing ? QSize() : FittingSize(SvgScene(document), size);
}

QImage RenderSvgFile(const QString &fileName, const QSize &size)
{
    const WaitCursor waiting;
    const QByteArray document = ReadSvgFile(fileName);
    return document.size() > LargeDrawing ? RenderLargeDrawing(fileName, size)
                                          : RenderWholeDrawing(SvgScene(document), size);
}

bool ConvertSvgFile(const QString &source, const QString &target, SvgPictureKind kind, int size)
{
    const QString java = GetJavaExePath();
    // Removed with all its files on every return, so the picture has to be read before that.
    const QTemporaryDir folder;
    if (java.isEmpty() || !folder.isValid())
        return false;
    WriteStringToFile(PathMap::FromNative(folder.filePath(u"drawing.svg"_s)), ReadableSvg(ReadSvgFile(source)));

    // Order matters: what stands before the class name is for Java itself, what follows it is for
    // the program.
    const QStringList arguments{u"-Xms%1m"_s.arg(GetJavaInitialHeapMB()),
                                u"-Xmx%1m"_s.arg(GetJavaMaxHeapMB()),
                                u"-Djava.awt.headless=true"_s,
                                u"-cp"_s,
                                JavaVm::AllJars().join(u':'),
                                u"catalogue.SVG2PNG"_s,
                                kind == skTiff ? u"tiff"_s : u"png"_s,
                                QString::number(size),
                                folder.path(),
                                u"drawing.svg"_s};
    const auto run = ProgramLauncher::Run(java, arguments, {}, {}, ConverterLimitMs);
    QFile picture(folder.filePath(kind == skTiff ? u"drawing.tif"_s : u"drawing.png"_s));
    if (run.aborted || run.exitCode != 0 || !picture.open(QIODevice::ReadOnly))
        return false;
    UniForceDirectories(UniExtractFileDir(target));
    // The target is touched only here, after the run has succeeded and its picture could be
    // opened.
    ReplaceAtomically(target, picture.readAll());
    return true;
}
