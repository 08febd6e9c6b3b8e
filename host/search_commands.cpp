/*
 * Offers a catalogue's search functions as script commands, each a lambda that holds the catalogue
 * by reference, so the catalogue must outlive the returned list. Messages gather in a report local
 * to the call and become output, or the text of a CVException where building or updating an index
 * fails.
 */
#include "host/search_commands.h"

#include "host/catalogue.h"

#include "base/file_system.h"
#include "base/string_lists.h"
#include "search/document_text.h"
#include "search/fulltext_run.h"
#include "search/index_build.h"

namespace
{
class ScriptReport : public RunReport
{
public:
    QStringList messages;

protected:
    // The message type is dropped, so errors and notes read alike.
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
    const auto documentText = [&catalogue](const QStringList &arguments) {
        // The first two arguments are indexed directly and must be present; value(2) gives an
        // empty version when the third is left out.
        const LocalizedKey document{arguments[0], {arguments[1], arguments.value(2)}};
        ScriptReport report;
        QByteArray text;
        // Rather than feeding an index, this callback reads the text file into text, which is
        // printed below the messages.
        const auto keepText = [&](const QString &, const QString &textFile, QString &) {
            ReadFileToString(textFile, text);
            return true;
        };
        AddDocumentToIndex(catalogue.Database(), document, keepText, {.keepWords = false}, report);
        return report.messages + SplitLines(QString::fromUtf8(text));
    };
    const auto textIndex = [&catalogue](const QStringList &arguments) {
        ScriptReport report;
        // Without an argument value(0) is an empty string, so the flag is false, as it is for a
        // word other than "new".
        if (!UpdateCatalogueIndex(catalogue.Database(), arguments.value(0) == "new"_L1, report))
            throw CVException(report.messages.join(u'\n'));
        return report.messages;
    };
    const auto findText = [&catalogue](const QStringList &arguments) {
        TVakConfig &config = catalogue.Config();
        TCVLucene index(config.Read(Settings::fulltextFolder),
                        config.ReadEncryptedString(Settings::fulltextPasswordKey));
        // Stays in scope through the search and the key lookups below.
        const TCVLucene::Reading reading(index);
        if (!reading)
            throw CVException(index.GetLastError());
        QStringList found;
        // The words form one query: the arguments brake and pad become "brake pad". No match gives
        // an empty list, not a failure.
        for (const int id : index.FindDocumentIds(arguments.join(u' ')))
            found << index.GetDocumentKeyWithId(id);
        return found;
    };
    return {{u"search-index"_s, {}, u"build the indexes that searches use"_s, buildIndexes},
            {u"document-text"_s, u"LANGUAGE NUMBER [VERSION]"_s,
             u"print the text by which a document is found, after what is wrong with it"_s, documentText},
            {u"text-index"_s, u"[new]"_s, u"bring the index of the documents' texts up to date, or build it anew"_s,
             textIndex},
            {u"find-text"_s, u"WORD..."_s,
             u"print language, number and version of the documents that have these words"_s, findText}};
}
