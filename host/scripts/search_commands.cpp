/*
 * Lets scripts build the search indexes, print the text by which a document is found, and search
 * for words. The commands that build or extract gather their messages in a ScriptReport; these
 * form the answer, or the error text where a build fails. All work on the database of the
 * catalogue, to which they hold a reference.
 */
#include "host/scripts/search_commands.h"

#include "host/browsing/text_search.h"
#include "host/catalogue.h"

#include "base/file_system.h"
#include "base/string_lists.h"
#include "search/document_text.h"
#include "search/fulltext_run.h"
#include "search/index_build.h"

QList<ScriptCommand> SearchCommands(Catalogue &catalogue)
{
    const auto buildIndexes = [&catalogue](const QStringList &) {
        ScriptReport report;
        if (!CreateSearchIndexes(catalogue.Database(), false, ibAlways, report))
            throw CVException(report.messages.join(u'\n'));
        return report.messages;
    };
    const auto documentText = [&catalogue](const QStringList &arguments) {
        // Language first, then number and version; a version that is left out stays empty.
        const LocalizedKey document{arguments[0], {arguments[1], arguments.value(2)}};
        ScriptReport report;
        QByteArray text;
        // The text is copied into memory inside the callback, which is handed the name of the text
        // file. If it is not called, text stays empty and the answer consists of the messages
        // alone.
        const auto keepText = [&](const QString &, const QString &textFile, QString &) {
            ReadFileToString(textFile, text);
            return true;
        };
        AddDocumentToIndex(catalogue.Database(), document, keepText, {.keepWords = false}, report);
        return report.messages + SplitLines(QString::fromUtf8(text));
    };
    const auto textIndex = [&catalogue](const QStringList &arguments) {
        ScriptReport report;
        // The password matters only for a new index; an update takes none.
        const bool done = arguments.value(0) == "new"_L1
                              ? RebuildCatalogueIndex(catalogue.Database(), arguments.value(1), report)
                              : UpdateCatalogueIndex(catalogue.Database(), report);
        if (!done)
            throw CVException(report.messages.join(u'\n'));
        return report.messages;
    };
    const auto findText = [&catalogue](const QStringList &arguments) {
        QStringList found;
        // All arguments form one search text, so "find-text oil filter" looks for "oil filter".
        for (const FoundText &text : TextSearch(catalogue.Database()).Find(arguments.join(u' ')))
            found << text.key + u'\t' + text.title;
        return found;
    };
    return {{u"search-index"_s, {}, u"build the indexes that searches use"_s, buildIndexes},
            {u"document-text"_s, u"LANGUAGE NUMBER [VERSION]"_s,
             u"print the text by which a document is found, after what is wrong with it"_s, documentText},
            {u"text-index"_s, u"[new [PASSWORD]]"_s,
             u"bring the index of the documents' texts up to date, or build it anew"_s, textIndex},
            {u"find-text"_s, u"WORD..."_s,
             u"print language, number, version and title of the documents with these words"_s, findText}};
}
