/*
 * Gives scripts commands that read, render, import and serve drawing files and that click hotspots
 * in a view that is already open. DrawingCommands binds the catalogue to those functions that need
 * it, so that the runner can call them all with the argument list alone. File names go through
 * StoredPath before the drawing code gets them, and reading and rendering take their settings from
 * MakeJob. A function returns the lines of its answer or throws CVException, which the runner
 * turns into the failure of the script.
 */
#include "host/scripts/drawing_commands.h"

#include "host/catalogue.h"

#include "catalog/drawing_pool.h"
#include "documents/doc_server.h"
#include "drawings/drawing_import.h"
#include "drawings/drawing_links.h"
#include "drawings/zoom_box.h"

#include "base/path_map.h"

#include <QTest>

namespace
{
// A relative name is resolved against the current directory of the process first, so PathMap is
// given an absolute native path.
QString StoredPath(const QString &argument)
{
    return PathMap::FromNative(QFileInfo(argument).absoluteFilePath());
}

// As the open catalogue reads its drawings. The last argument can ask for the worker.
DrawingJob MakeJob(Catalogue &catalogue, const QStringList &arguments)
{
    // last() needs at least one argument. The runner's count sees to that, as both commands that
    // come here require a file.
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
    // A row becomes one line with tabs between its columns. A key "A", carriage return, line feed,
    // "B" comes out as "A /B", so a reader can still split the answer at line ends.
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
    QSize size(arguments[2].toInt(), arguments[3].toInt());
    RenderDrawingForPrint(StoredPath(arguments[0]), StoredPath(arguments[1]), size, MakeJob(catalogue, arguments));
    // The file on disk decides whether the command succeeded. It is looked up by the native
    // argument, not by the stored path, because QFile works with native names.
    if (!QFile::exists(arguments[1]))
        throw CVException(u"there is no picture; pictures are printed as they are"_s);
    return {u"%1 x %2"_s.arg(size.width()).arg(size.height())};
}

QStringList ImportDrawing(Catalogue &catalogue, const QStringList &arguments)
{
    if (arguments.size() < 2)
        throw CVException(u"use: import-drawing FILE NUMBER [VERSION]"_s);
    QStringList messages;
    // Without a third argument value(2) gives an empty version.
    const VersionedKey image{arguments[1], arguments.value(2)};
    TVakDbs &database = catalogue.Database();
    // The drawing and its pool entry belong to this one transaction. Commit is reached only when
    // the import has succeeded; a failure leaves the function by an exception before it.
    DbTransaction transaction(database);
    if (!ImportDrawingFile(database, image, StoredPath(arguments[0]), messages))
        throw CVException(messages.join(u'\n'));
    // Before, drawings had no entry of their own.
    if (TPoolEntry entry; database.GetConfig().GetDataBaseVersion() >= 3.6 &&
                          !database.RecordExists(u"POOLENTRY"_s, {u"PE_IMAGES"_s, u"PE_VER"_s}, image.Values())) {
        // Reached when no entry has this number and version yet, so importing a drawing again
        // leaves its existing entry as it is.
        entry.InitEmpty(database);
        entry.GetRecord().SetKey(u"PE_IMAGES"_s, u"PE_VER"_s, image);
        entry.Insert(database, &messages);
    }
    transaction.Commit();
    return messages;
}

QStringList ServeDocument(const QStringList &arguments)
{
    if (arguments.isEmpty())
        throw CVException(u"use: serve FILE"_s);
    return {BuildDocServerUrl(StoredPath(arguments[0]))};
}
// Where people click in a flat drawing.
QStringList ClickHotspot(const QStringList &arguments)
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest); // else the drawing may still move
    // The first visible view that knows the text and contains a ZoomBox takes the click; other
    // widgets are passed over.
    for (QWidget *widget : QApplication::allWidgets()) {
        auto *view = qobject_cast<TCVImageView *>(widget);
        const TGearLink *link = view && view->isVisible() ? view->FindLinkByText(arguments.first()) : nullptr;
        auto *box = link ? view->findChild<ZoomBox *>() : nullptr;
        if (!box)
            continue;
        // The view and the box count from different origins, so the difference between their zero
        // points is taken off. If these map to (50, 40) and (20, 10), origin is (30, 30), and a
        // link centred at (130, 90) is clicked where the box shows (100, 60).
        const QPoint origin = view->ClientToImage({}) - box->ToDrawing({});
        const QPoint place = box->ToBox(view->GetSeenPlace(*link).center() - origin);
        QTest::mouseMove(box->viewport(), place);
        QTest::mouseClick(box->viewport(), Qt::LeftButton, {}, place);
        // The double click comes on top of the single one, at the same place.
        if (arguments.value(1) == "open"_L1)
            QTest::mouseDClick(box->viewport(), Qt::LeftButton, {}, place);
        return {};
    }
    throw CVException(u"no drawing shows the hotspot \"%1\""_s.arg(arguments.first()));
}
} // namespace

QList<ScriptCommand> DrawingCommands(Catalogue &catalogue)
{
    // The commands keep a reference to the catalogue, which therefore has to outlive the list.
    const auto with = [&catalogue](auto *command) {
        return [&catalogue, command](const QStringList &arguments) { return command(catalogue, arguments); };
    };
    return {
        {u"hotspots"_s, u"FILE [worker]"_s, u"list the hotspots of a drawing: text, version, key, kind and place"_s,
         with(ReadHotspots)},
        {u"hotspot"_s, u"TEXT [open]"_s, u"click a hotspot of the drawing that is shown, or double-click it"_s,
         ClickHotspot},
        {u"render"_s, u"FILE PICTURE WIDTH HEIGHT [worker]"_s, u"draw a drawing into a picture file, as for printing"_s,
         with(RenderDrawing)},
        {u"serve"_s, u"FILE"_s, u"offer a document to browsers on this computer, and print its address"_s,
         ServeDocument},
        {u"import-drawing"_s, u"FILE NUMBER [VERSION]"_s, u"put a drawing into the catalogue's pool"_s,
         with(ImportDrawing)},
    };
}
