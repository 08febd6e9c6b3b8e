/*
 * Checks that the fulltext index follows the catalogue: its DOKU rows, the files they name and the
 * times of these files. The fixture makes two documents to be indexed and one that D_NOFULTXT
 * keeps out. The tests then change rows or files, call Update and compare the whole index, written
 * as one string by Index, and the messages of that run. No message at all means that the run had
 * nothing to do.
 */
#include "base/file_system.h"
#include "base/number_date_text.h"
#include "search/fulltext_run.h"

#include "search/fulltext_test.h"
#include "support/catalogue/test_catalogue.h"
#include "support/test_report.h"

#include <QDateTime>

namespace
{
struct FulltextRun : FulltextTest, TestCatalogue {
    FulltextRun()
    {
        // Both base classes have a member named folder, so each use must say which one is meant.
        config.SetPdfPath(TestCatalogue::folder.Path(u"Docu"_s));
        for (const QString &name : {u"a.txt"_s, u"b.txt"_s, u"hidden.txt"_s})
            AddDocument(name, "Text " + name.toLatin1());
        ChangeRow(u"hidden.txt"_s, u"D_NOFULTXT"_s, u"1"_s);
    }
    void AddDocument(const QString &name, const QByteArray &text)
    {
        // An hour old, so that the files written later with another age surely differ in time.
        Write(name, text, -3600);
        database.InsertRecord(u"DOKU"_s, {{u"D_SPRACH"_s, u"DE"_s}, {u"D_NR"_s, name}, {u"D_FILE"_s, name}}, nullptr);
    }
    // With a file of that age in seconds.
    void Write(const QString &name, const QByteArray &text, int age)
    {
        TestCatalogue::folder.Write(u"Docu/"_s + name, text);
        QFile file(TestCatalogue::folder.Native(u"Docu/"_s + name));
        // Qt sets the time of an open file only. It is done after the text is written, as writing
        // would set the present time again.
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        // The age is added to the present: -3600 is an hour ago, 10 is ten seconds ahead.
        EXPECT_TRUE(file.setFileTime(QDateTime::currentDateTime().addSecs(age), QFile::FileModificationTime));
    }
    void ChangeRow(const QString &name, const QString &field, const QString &value)
    {
        database.UpdateRecord(u"DOKU"_s, {u"D_SPRACH"_s, u"D_NR"_s}, {u"DE"_s, name}, {{field, value}}, nullptr);
    }
    // The names of the documents in the index, each with its text.
    QString Index(const QString &password = {})
    {
        QStringList texts;
        // The texts are trimmed because reading a file puts a line break at its end; the result
        // looks like "a.txt=Text a.txt b.txt=Text b.txt".
        for (const auto &[key, text] : Read(config.Read(Settings::fulltextFolder), password))
            texts << SplitDocumentKey(key).key.number + u'=' + text.trimmed();
        return texts.join(u' ');
    }
    bool Update()
    {
        // The expectations are about the last run alone.
        report.messages.clear();
        return UpdateCatalogueIndex(database, report);
    }

    TestReport report;
};
} // namespace

TEST_F(FulltextRun, ReadsWhatHasChanged)
{
    // The second pass must start like the first, so the index is deleted and b.txt gets its old
    // text and time back.
    for (const bool ownProcess : {false, true}) {
        config.Write(Settings::fulltextOwnProcess, ownProcess);
        DeleteDirectoryTree(config.Read(Settings::fulltextFolder), true);
        Write(u"b.txt"_s, "Text b.txt", -3600);
        ASSERT_TRUE(Update()) << qPrintable(report.messages.join(u'\n'));
        EXPECT_EQ(report.messages, QStringList{u"2 Dokumente im Volltext aktualisiert"_s});
        EXPECT_EQ(Index(), u"a.txt=Text a.txt b.txt=Text b.txt"_s);
        ASSERT_TRUE(Update());
        EXPECT_EQ(report.messages, QStringList());

        const QList<LocalizedKey> documents = {{u"DE"_s, {u"a.txt"_s}}, {u"DE"_s, {u"b.txt"_s}}};
        EXPECT_EQ(CountUnread(database, documents), 0);
        Write(u"b.txt"_s, "new", 10);
        EXPECT_EQ(CountUnread(database, documents), 1);
        ASSERT_TRUE(Update());
        EXPECT_EQ(report.messages, QStringList{u"1 Dokumente im Volltext aktualisiert"_s});
        EXPECT_EQ(Index(), u"a.txt=Text a.txt b.txt=new"_s);

        // The file is now older than the one that was read. A different time must therefore be
        // enough for reading it again, not just a newer one.
        Write(u"b.txt"_s, "former", -7200); // what was withdrawn can be found no more
        ASSERT_TRUE(Update());
        EXPECT_EQ(Index(), u"a.txt=Text a.txt b.txt=former"_s);
        ASSERT_TRUE(Update());
        EXPECT_EQ(report.messages, QStringList());
    }
}

TEST_F(FulltextRun, TakesOutWhatIsNoLongerThere)
{
    // One document for each case: a gets the mark that keeps it out, b loses its row, c loses its
    // file, and d stays as it is.
    AddDocument(u"c.txt"_s, "c");
    AddDocument(u"d.txt"_s, "d");
    ASSERT_TRUE(Update());
    ChangeRow(u"a.txt"_s, u"D_NOFULTXT"_s, u"1"_s);
    database.DeleteRecords(u"DOKU"_s, {u"D_SPRACH"_s, u"D_NR"_s}, {u"DE"_s, u"b.txt"_s});
    UniDeleteFile(TestCatalogue::folder.Path(u"Docu\\c.txt"_s));
    ASSERT_TRUE(Update());
    EXPECT_EQ(report.messages.size(), 1) << qPrintable(report.messages.join(u'\n'));
    // The row of c still exists, so its key stays with an empty text, while a and b are gone
    // entirely.
    EXPECT_EQ(Index(), u"c.txt= d.txt=d"_s);
}

TEST_F(FulltextRun, GoesOnAfterBadDocumentsAndTriesThemAgain)
{
    // The first two begin like a PDF and a ZIP container but have no usable content, and the frame
    // of the third names its own page.
    AddDocument(u"0.pdf"_s, "%PDF-1.4 no more");
    AddDocument(u"1.doc"_s, "PK\3\4 no more");
    AddDocument(u"2.html"_s, "<frameset><frame src='2.html'></frameset>");
    const QByteArray path = qgetenv("PATH");
    const auto restore = qScopeGuard([&] { qputenv("PATH", path); });
    qputenv("PATH", ""); // LibreOffice is missing
    const ExpectedJavaErrors quiet;
    // The bad documents are in the index with empty texts after the first run, yet the second must
    // try and report them again.
    for (int run = 0; run < 2; ++run) {
        ASSERT_TRUE(Update());
        EXPECT_EQ(Index(), u"0.pdf= 1.doc= 2.html= a.txt=Text a.txt b.txt=Text b.txt"_s);
        for (const QString &name : {u"0.pdf"_s, u"1.doc"_s, u"2.html"_s})
            EXPECT_FALSE(report.messages.filter(name).isEmpty()) << qPrintable(name);
    }
    EXPECT_EQ(CountUnread(database, {{u"DE"_s, {u"0.pdf"_s}}}), 0) << "it was read";
}

TEST_F(FulltextRun, KeepsTheTextsOfPagesThatCannotBeReached)
{
    const QString page = u"http://127.0.0.1:9/a.html"_s; // nobody answers there
    AddDocument(u"c.txt"_s, "page");
    AddDocument(u"empty.txt"_s, "");
    ASSERT_TRUE(Update());
    // The key stays the same and only the place of the document changes, so the text "page" read
    // before is what must survive.
    ChangeRow(u"c.txt"_s, u"D_FILE"_s, page);
    ASSERT_TRUE(Update());
    EXPECT_EQ(report.messages.filter(u"aktualisiert"_s), QStringList()) << "none has a new text";
    EXPECT_EQ(Index(), u"a.txt=Text a.txt b.txt=Text b.txt c.txt=page empty.txt="_s);
}

TEST_F(FulltextRun, KeepsTheFormerIndexUntilTheNewOneIsThere)
{
    ASSERT_TRUE(Update());
    TestReport cancelled;
    // Cancels as soon as the report is shown, while the new index is not yet complete.
    cancelled.onShow = [&] { cancelled.Cancel(); };
    EXPECT_FALSE(RebuildCatalogueIndex(database, u"geheim"_s, cancelled));
    // Readable without a password, so neither the texts nor the encryption have changed.
    EXPECT_EQ(Index(), u"a.txt=Text a.txt b.txt=Text b.txt"_s);
    ASSERT_TRUE(RebuildCatalogueIndex(database, u"geheim"_s, report));
    EXPECT_EQ(Index(u"geheim"_s), u"a.txt=Text a.txt b.txt=Text b.txt"_s);
    // Update is given no password; it can succeed only if the rebuild has stored the new one.
    EXPECT_TRUE(Update()); // with the password
    ASSERT_TRUE(RebuildCatalogueIndex(database, {}, report));
    EXPECT_EQ(Index(), u"a.txt=Text a.txt b.txt=Text b.txt"_s);
}

TEST_F(FulltextRun, BringsTheIndexOfACopyUpToDate)
{
    const FulltextTarget copy{.folder = FulltextTest::folder.Path(u"Copy"_s)};
    TCVLucene reference(FulltextTest::folder.Path(u"Reference"_s));
    // b.txt is listed twice and must be taken once; hidden.txt is listed but marked as kept out.
    const QList<LocalizedKey> documents = {
        {u"DE"_s, {u"a.txt"_s}}, {u"DE"_s, {u"b.txt"_s}}, {u"DE"_s, {u"b.txt"_s}}, {u"DE"_s, {u"hidden.txt"_s}}};
    EXPECT_FALSE(UpdateFulltextIndex(database, copy, documents, report, &reference)); // it has no index
    ASSERT_EQ(reference.WriteOpen(true), 0);
    // The time is later than that of the file, so the reference counts as up to date for a.txt.
    EXPECT_TRUE(reference.AddTextFile(MakeDocumentKey(documents[0]), u"a"_s, Now()));
    EXPECT_EQ(reference.WriteClose(), 0);
    Fill(copy.folder, {{u"other"_s, u"other"_s}});
    report.messages.clear();
    EXPECT_TRUE(UpdateFulltextIndex(database, copy, documents, report, &reference));
    // The copy gets b.txt alone, since the reference already has a.txt, and its own entry "other"
    // is left in place.
    EXPECT_EQ(Read(copy.folder),
              (Texts{{u"other"_s, u"other"_s}, {MakeDocumentKey(documents[1]), u"Text b.txt\r\n"_s}}));
}
