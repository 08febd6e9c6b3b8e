/*
 * Offers work on drawings and documents as script commands: listing hotspots, rendering, importing
 * and serving a file. DrawingCommands ties the functions to the catalogue, and each turns its file
 * arguments into stored paths, returns lines of text and raises CVException when it fails. The
 * commands keep a reference to the catalogue, so it has to outlive them.
 */
#include "host/drawing_commands.h"

#include "host/catalogue.h"

#include "gears3d/drawing_import.h"
#include "gears3d/drawing_links.h"
#include "viewers/doc_server.h"

#include "base/path_map.h"

namespace
{
QString StoredPath(const QString &argument)
{
    // A relative path is completed from the current folder before it is converted.
    return PathMap::FromNative(QFileInfo(argument).absoluteFilePath());
}

// As the open catalogue reads its drawings. The last argument can ask for the worker.
DrawingJob MakeJob(Catalogue &catalogue, const QStringList &arguments)
{
    // The list must not be empty here, since last() needs an element.
    DrawingJob job{.useWorker = arguments.last() == "worker"_L1};
    LoadLinkSourceSettings(catalogue.Config(), job.linkSource);
    LoadXvlSecurityParams(catalogue.Config(), job.params);
    return job;
}

QStringList ReadHotspots(Catalogue &catalogue, const QStringList &arguments)
{
    THotSpotLinksArray links;
    if (!ReadDrawingHotspots(StoredPath(arguments.first()), links, MakeJob(catalogue, arguments)))
        throw CVException(u"the drawing cannot be read"_s);
    // Each hotspot has to stay on one line with tabs between its fields, so a key "A\r\n1" is
    // written as "A /1".
    QStringList lines;
    for (int row = 0; row < links.LinkCount(); ++row) {
        // A key has line breaks of its own.
        lines << links.GetRow(row).join(u'\t').replace(u'\r', u' ').replace(u'\n', u'/');
    }
    return lines;
}

QStringList RenderDrawing(Catalogue &catalogue, const QStringList &arguments)
{
    if (arguments.size() < 4)
        throw CVException(u"use: render FILE PICTURE WIDTH HEIGHT [worker]"_s);
    // Text that is not a number becomes 0.
    QSize size(arguments[2].toInt(), arguments[3].toInt());
    RenderDrawingForPrint(StoredPath(arguments[0]), StoredPath(arguments[1]), size, MakeJob(catalogue, arguments));
    if (!QFile::exists(arguments[1]))
        throw CVException(u"there is no picture; pictures are printed as they are"_s);
    return {u"%1 x %2"_s.arg(size.width()).arg(size.height())};
}

QStringList ImportDrawing(Catalogue &catalogue, const QStringList &arguments)
{
    if (arguments.size() < 2)
        throw CVException(u"use: import-drawing FILE NUMBER [VERSION]"_s);
    QStringList messages;
    // Without a third argument the version is empty.
    const VersionedKey image{arguments[1], arguments.value(2)};
    // The messages serve both ways: as the reason when the import fails, and as the command's
    // result when it succeeds.
    if (!ImportDrawingFile(catalogue.Database(), image, StoredPath(arguments[0]), messages))
        throw CVException(messages.join(u'\n'));
    return messages;
}

QStringList ServeDocument(const QStringList &arguments)
{
    if (arguments.isEmpty())
        throw CVException(u"use: serve FILE"_s);
    return {BuildDocServerUrl(StoredPath(arguments[0]))};
}
} // namespace

QList<ScriptCommand> DrawingCommands(Catalogue &catalogue)
{
    // Turns a function that needs the catalogue into one that takes only the arguments.
    // ServeDocument needs no catalogue and is entered directly.
    const auto with = [&catalogue](auto *command) {
        return [&catalogue, command](const QStringList &arguments) { return command(catalogue, arguments); };
    };
    return {
        {u"hotspots"_s, u"FILE [worker]"_s, u"list the hotspots of a drawing: text, version, key, kind and place"_s,
         with(ReadHotspots)},
        {u"render"_s, u"FILE PICTURE WIDTH HEIGHT [worker]"_s, u"draw a drawing into a picture file, as for printing"_s,
         with(RenderDrawing)},
        {u"serve"_s, u"FILE"_s, u"offer a document to browsers on this computer, and print its address"_s,
         ServeDocument},
        {u"import-drawing"_s, u"FILE NUMBER [VERSION]"_s, u"put a drawing into the catalogue's pool"_s,
         with(ImportDrawing)},
    };
}
