/*
 * Tests the text search both through the window of the program and directly on TextSearch. For the
 * window, Find builds the script lines that search, and FindTitles runs a script and reduces the
 * found lines to their titles. The direct tests change a sample catalogue, bring its index up to
 * date and then ask a TextSearch on the same database.
 */
#include "host/browsing/text_search.h"

#include "config/program_settings.h"
#include "host/run_program.h"
#include "search/fulltext_run.h"
#include "support/catalogue/test_catalogue.h"

namespace
{
// Quotes inside the words are escaped, as the script puts the words in quotes itself: sweeper
// "wheel nuts" is sent as "sweeper \"wheel nuts\"".
QString Find(const QString &words)
{
    return u"set SearchedWords \"%1\"\nclick StartTextSearch\nget FoundTexts\n"_s.arg(
        QString(words).replace(u'"', u"\\\""_s));
}

// The titles of what is found.
QStringList FindTitles(const QString &script)
{
    QStringList titles = Answers({}, u"click ShowTexts\n"_s + script);
    for (QString &title : titles)
        title = title.section(u'\t', 0, 0);
    return titles;
}
} // namespace

TEST(TextSearch, FindsTheDocumentsOfTheMachine)
{
    // This script already reads FoundTexts once. With Find between two machines there are three
    // readings, and the single expected title is what they give together.
    const QString start = u"click ShowStart\nset edtModel %1\nset edtSerNo %2\nclick Btn_start_Ser\n"
                          "click ShowTexts\nget FoundTexts\n"_s;
    // The search runs again for another machine.
    EXPECT_EQ(FindTitles(start.arg(u"HL25"_s).arg(120) + Find(u"valve*"_s) + start.arg(u"KM10"_s).arg(5)),
              QStringList{u"Relief valve 210 bar"_s});
    EXPECT_EQ(FindTitles(start.arg(u"HL25"_s).arg(318) + Find(u"sweeper \"wheel nuts\""_s)),
              QStringList{u"Maintenance schedule"_s});
}

TEST(TextSearch, FindsWhatOnlyAnAssemblyOrAPartHas)
{
    SampleCatalogue sample;
    TVakDbs &database = sample.database;
    sample.config.Write(Settings::documentLanguage, u"EN"_s);
    const QStringList documents = {u"drehmomente-en.txt"_s, u"tsi-druckventil-en.html"_s};
    // Without these chapters the two documents can be reached only through an assembly or a part.
    for (const QString &document : documents)
        database.DeleteRecords(u"KAPITEL"_s, {u"K_NR"_s}, {document});
    database.DeleteRecords(RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"KM.10"_s, u"HY-100"_s}); // it has the valve
    ASSERT_TRUE(UpdateCatalogueIndex(database));
    // Searches for everything in the index, so other documents are dropped by their number.
    // Sorting makes the result independent of the order of finding.
    const auto find = [&](const QString &machine = {}) {
        TextSearch search(database);
        search.SetStart({machine});
        QStringList titles;
        for (const FoundText &text : search.Find(u"*"_s)) {
            if (documents.contains(SplitDocumentKey(text.key).key.number))
                titles << text.title;
        }
        titles.sort();
        return titles;
    };
    EXPECT_EQ(find(), (QStringList{u"Relief valve 210 bar"_s, u"Tightening torques"_s}));
    EXPECT_EQ(find(u"KM.10"_s), QStringList{u"Tightening torques"_s});
    TextSearch open(database); // while an update comes
    // This search stays open while a document loses its links and the index is rebuilt. It has to
    // use the new index, so one text fewer is found.
    const size_t count = open.Find(u"*"_s).size();
    database.DeleteRecords(u"DOKULINK"_s, {u"D_NR"_s}, {documents.first()});
    ASSERT_TRUE(RebuildCatalogueIndex(database, {}));
    EXPECT_EQ(open.Find(u"*"_s).size(), count - 1);
    sample.AddFilter(u"DOKU"_s, u"D_WERK"_s, u"02"_s);
    EXPECT_EQ(find(), QStringList());
}

TEST(TextSearch, FindsTheFallbackLanguageWhereADocumentIsMissing)
{
    const QString language = u"config USER\\DokuSprache "_s;
    const QString words = u"\"1000 heures\" sweeper Kehrmaschine"_s;
    // The words are French, English and German, but a title is expected in just the first two
    // languages.
    EXPECT_EQ(FindTitles(language + u"FR\n"_s + Find(words) + language + u"EN\n"_s),
              (QStringList{u"Plan d'entretien"_s, u"Operating manual, sweeper"_s}));
}

TEST(TextSearch, OpensWhatWasFound)
{
    const QStringList answers = Answers({}, u"click ShowTexts\n"_s + Find(u"hydr?* +hydraulic +coolant"_s) +
                                                u"click OpenFoundText\nwait 10000 PdfWindow\nwindows\nget PdfText\n"_s);
    EXPECT_FALSE(answers.filter(u"PdfWindow: \"Maintenance schedule\""_s).isEmpty()) << qPrintable(answers.join(u'\n'));
    // Of the three search words, the window is given the plain one that comes second, not the
    // pattern before it.
    EXPECT_EQ(answers.last(), u"hydraulic"_s) << "the window has looked for it";
}
