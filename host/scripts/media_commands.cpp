/*
 * Lets a script export the catalogue, or some nodes of it, as a medium into a folder. The order is
 * loaded from the settings for that kind of medium, then the arguments replace its folder and
 * possibly its nodes; the viewer's print configurations follow once the export has succeeded.
 */
#include "host/scripts/media_commands.h"

#include "host/catalogue.h"

#include "base/path_map.h"
#include "media/cd/media_creator.h"
#include "print/viewer_print_configs.h"

QList<ScriptCommand> MediaCommands(Catalogue &catalogue)
{
    const auto createMedium = [&catalogue](const QStringList &arguments) {
        // The index alone does not tell whether the name was found, so the name at that index is
        // compared with the argument.
        const int exportType = ExportTypeByName(arguments[0]);
        if (ExportTypes()[exportType].name != arguments[0])
            throw CVException(u"there is no such kind of medium: "_s + arguments[0]);
        MediaOrder order = LoadMediaOrder(catalogue.Config(), exportType, {});
        order.targetFolder = PathMap::FromNative(QFileInfo(arguments[1]).absoluteFilePath());
        // Nodes from the script replace those of the loaded order. Without any, the loaded ones
        // stay.
        if (arguments.size() > 2)
            order.nodes.clear();
        for (const QString &node : arguments.mid(2))
            order.nodes << VersionedKey{node};
        ScriptReport report;
        const FilterForMedia filter(catalogue.Database());
        if (!TBrannokCDCreator(order, catalogue.Database(), report).ExportCD())
            throw CVException(report.messages.join(u'\n'));
        // As the library does it for the media that it makes.
        CopyViewerPrintConfigurations(order.targetFolder, catalogue.Config(), report.messages);
        DeleteFormerConfiguration(order.targetFolder);
        return report.messages;
    };
    return {{u"create-medium"_s, u"KIND FOLDER [NODE...]"_s,
             u"make a CD, STICK, INTRANET, TABLET or CDANDTABLET of the catalogue or of nodes of its structure"_s,
             createMedium}};
}
