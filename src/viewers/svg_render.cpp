/*
 * Renders SVG drawings from a scene or a file into images that keep their proportions.
 */
#include "viewers/svg_render.h"

#include "base/file_system.h"

QImage RenderWholeDrawing(const SvgScene &scene, const QSize &size)
{
    // A view box of 200 x 100 in a size of 50 x 50 gives 50 x 25; very flat drawings still get one
    // pixel.
    const QSizeF fitting = scene.GetViewBox().size().scaled(size, Qt::KeepAspectRatio);
    return scene.Render(scene.GetViewBox(), fitting.toSize().expandedTo({1, 1}));
}

QImage RenderSvgFile(const QString &fileName, const QSize &size)
{
    QByteArray file;
    ReadFileToString(fileName, file);
    return RenderWholeDrawing(SvgScene(file), size);
}
