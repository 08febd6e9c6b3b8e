#include "host/drawing_commands.h"

#include "gears3d/drawing_links.h"

#include "base/path_map.h"

namespace
{
QString StoredPath(const QString &argument)
{
    return PathMap::FromNative(QFileInfo(argument).absoluteFilePath());
}

QStringList ReadHotspots(const QStringList &arguments)
{
    THotSpotLinksArray links;
    if (!ReadDrawingHotspots(StoredPath(arguments.first()), links))
        throw CVException(u"the drawing cannot be read"_s);
    QStringList lines;
    for (int row = 0; row < links.LinkCount(); ++row) {
        // A key has line breaks of its own.
        lines << links.GetRow(row).join(u'\t').replace(u'\r', u' ').replace(u'\n', u'/');
    }
    return lines;
}

QStringList RenderDrawing(const QStringList &arguments)
{
    if (arguments.size() != 4)
        throw CVException(u"use: render FILE PICTURE WIDTH HEIGHT"_s);
    QSize size(arguments[2].toInt(), arguments[3].toInt());
    RenderDrawingForPrint(StoredPath(arguments[0]), StoredPath(arguments[1]), size);
    if (!QFile::exists(arguments[1]))
        throw CVException(u"there is no picture; pictures are printed as they are"_s);
    return {u"%1 x %2"_s.arg(size.width()).arg(size.height())};
}
} // namespace

QList<ScriptCommand> DrawingCommands()
{
    return {
        {u"hotspots"_s, u"FILE"_s, u"list the hotspots of a drawing: text, version, key, kind and place"_s,
         ReadHotspots},
        {u"render"_s, u"FILE PICTURE WIDTH HEIGHT"_s, u"draw a drawing into a picture file, as for printing"_s,
         RenderDrawing},
    };
}
