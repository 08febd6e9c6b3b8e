#include "host/search_commands.h"

#include "host/catalogue.h"

#include "search/index_build.h"

namespace
{
class ScriptReport : public RunReport
{
public:
    QStringList messages;

protected:
    void ShowMessage(const QString &text, TMessageLogType, bool) override { messages << text; }
};
} // namespace

QList<ScriptCommand> SearchCommands(Catalogue &catalogue)
{
    const auto buildIndexes = [&catalogue](const QStringList &) {
        ScriptReport report;
        if (!CreateSearchIndexes(catalogue.Database(), false, ibAlways, report))
            throw CVException(report.messages.join(u'\n'));
        return report.messages;
    };
    return {{u"search-index"_s, {}, u"build the indexes that searches use"_s, buildIndexes}};
}
