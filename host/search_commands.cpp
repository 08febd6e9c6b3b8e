#include "host/search_commands.h"

#include "host/catalogue.h"

#include "search/index_build.h"

QList<ScriptCommand> SearchCommands(Catalogue &catalogue)
{
    const auto buildIndexes = [&catalogue](const QStringList &) {
        QStringList messages;
        const auto addMessage = [&](const QString &text, IndexMessageKind) { messages << text; };
        if (!CreateSearchIndexes(catalogue.Database(), false, ibAlways, {}, addMessage))
            throw CVException(messages.join(u'\n'));
        return messages;
    };
    return {{u"search-index"_s, {}, u"build the indexes that searches use"_s, buildIndexes}};
}
