/*
 * Runs folder imports into a temporary catalogue and compares the chapter tree, the document
 * records, the pool folder Docu and the messages with what is expected. The fixture lays out a
 * small tree below Manuals; a test may change it, runs one or more imports and reads the results
 * back. Catalogue, pool and source folder last from one import to the next within a test, so the
 * order of the calls matters: what a later run must do depends on what the earlier ones stored.
 */
#include "base/file_system.h"
#include "catalog/directory_import.h"

#include "support/catalogue/test_catalogue.h"
#include "support/test_report.h"

namespace
{
struct DirectoryImport : testing::Test, TestCatalogue {
    DirectoryImport()
    {
        config.WriteStringList(u"DATABASE\\LANGUAGES"_s, {u"DE"_s, u"EN"_s});
        config.SetPdfPath(folder.Path(u"Docu"_s));
        QDir().mkpath(folder.Native(u"Docu"_s));
        folder.Write(u"Manuals/a.pdf"_s, "a");
        // The expected chapters have no tool.exe, so the importer's own filter has to turn it away
        // while it accepts pdf, txt and htm.
        folder.Write(u"Manuals/tool.exe"_s);
        folder.Write(u"Manuals/Oil/b.txt"_s, "oil");
        folder.Write(u"Manuals/Air/b.txt"_s, "air");
        folder.Write(u"Manuals/Air/New/c.htm"_s, "c");
        QDir().mkpath(folder.Native(u"Manuals/"_s + longName));
        // The link leads back to a folder above itself, so an import that followed it would
        // descend again and again.
        QFile::link(folder.Native(u"Manuals"_s), folder.Native(u"Manuals/Air/loop"_s));
    }
    const QString longName = u"Z"_s.repeated(60); // does not fit the title

    // Cancelled at the last file in the folder of that name.
    bool Import(bool copyToPool, const QString &cancelAt = u"?"_s, std::optional<int> answer = {},
                std::optional<int> newEdition = {}, const QString &from = u"Manuals\\"_s)
    {
        TKapitelKnoten root;
        root.CreateRootNode(database, u"DE"_s);
        TDirectoryParserForChapterInsert importer(database, root, copyToPool);
        TestReport report;
        // The capture copies the importer's own filter before the assignment replaces it, so the
        // wrapper can still ask it. Cancelling waits until report.max is set; earlier calls of the
        // filter pass through. No path here contains the default "?", so the import then runs to
        // its end.
        importer.OnFilterFile = [&, accepts = importer.OnFilterFile](const QString &path) {
            if (report.max > 0 && path.contains(cancelAt))
                report.Cancel();
            return accepts(path);
        };
        // Without an answer the importer keeps the OnQuestion it was constructed with, which the
        // tests use as a case of its own.
        if (answer)
            importer.OnQuestion = [=](const QString &, const QStringList &, bool &) { return *answer; };
        if (newEdition)
            importer.OnNewEdition = [=](const QString &, const QStringList &) { return *newEdition; };
        const bool done = importer.Parse(folder.Path(from), report);
        EXPECT_FALSE(importer.Errors.HasErrors());
        // Kept although there were no errors, because the cascade also holds mere notices, such as
        // that a document is absent from a new edition.
        messages = importer.Errors.GetTexts({});
        return done;
    }
    QStringList messages;
    // Gives the title of a node and, in brackets, its children by recursion, for example Air(b.txt
    // New(c.htm)). An empty chapter has no brackets and so looks like a document.
    static QString Describe(TDokuKnoten &node)
    {
        QStringList entries;
        for (int i = 0; i < node.ChildCount(); ++i)
            entries << Describe(node.GetChild(i));
        return node.GetChildTitle() + (entries.isEmpty() ? QString() : u'(' + entries.join(u' ') + u')');
    }
    QString Chapters()
    {
        // The tree is built anew from the database, so that the comparison covers what was stored
        // and not the nodes of the importer.
        TKapitelKnoten root;
        root.CreateRootNode(database, u"DE"_s);
        return Describe(root);
    }
};
} // namespace

TEST_F(DirectoryImport, GivesTheSameHoweverOftenItRuns)
{
    for (const bool copyToPool : {true, false}) {
        const QString name = copyToPool ? u"b(1).txt"_s : u"b.txt(1)"_s; // there is another b.txt
        // Air comes before Oil, so its b.txt keeps the plain title and that in Oil gets the
        // number. Of the 60 letters of the empty folder 50 remain.
        const QString whole =
            u"--RootNode--(Manuals(a.pdf Air(b.txt New(c.htm)) Oil(%1) %2))"_s.arg(name, longName.left(50));
        database.DeleteAllRecords(u"KAPITEL"_s);
        database.DeleteAllRecords(u"DOKU"_s);
        // The cancelled run leaves an incomplete tree. The first full run must complete it and the
        // second must add nothing: there are 4 records, for a.pdf, c.htm and the two b.txt.
        EXPECT_FALSE(Import(copyToPool, u"New"_s));
        EXPECT_NE(Chapters(), whole);
        for (int i = 0; i < 2; ++i) {
            EXPECT_TRUE(Import(copyToPool));
            EXPECT_EQ(Chapters(), whole);
            EXPECT_EQ(database.GetTableRecordCount(u"DOKU"_s), 4);
        }
    }
    EXPECT_EQ(folder.Read(u"Docu/Manuals/Oil/b.txt"_s), "oil");
}

TEST_F(DirectoryImport, AsksAboutDocumentsOfOtherChapters)
{
    const struct {
        std::optional<int> answer;
        // DOKU is not cleared between the cases, so the counts run on from the 4 of the first
        // import: 4 more without an answer make 8, then come 2 more for 1, 4 more for 0, and a
        // single one for -1, which ends the import early.
        bool done;
        int documents;
    } cases[] = {{{}, true, 8}, {1, true, 10}, {0, true, 14}, {-1, false, 15}};
    Import(true); // the page is not used again
    for (const auto &c : cases) {
        // Deleting the chapters alone leaves their documents behind, so the importer meets files
        // that the catalogue already has.
        database.DeleteAllRecords(u"KAPITEL"_s);
        EXPECT_EQ(Import(true, u"?"_s, c.answer), c.done) << c.documents;
        EXPECT_EQ(database.GetTableRecordCount(u"DOKU"_s), c.documents);
    }
}

TEST_F(DirectoryImport, KeepsTheEditionsOfAManualApart)
{
    const auto write = [this](const QByteArray &torque) {
        folder.Write(u"Manuals/start.htm"_s, "<a href=page.htm>Torques</a>");
        folder.Write(u"Manuals/page.htm"_s, "<link rel=stylesheet href=page.css><img src=Air/1.png>" + torque);
        folder.Write(u"Manuals/page.css"_s, "/*" + torque + "*/");
        folder.Write(u"Manuals/Air/1.png"_s, torque);
    };
    // Takes the last 5 bytes of the page, so a torque must have five characters, as "10 Nm" has.
    // Style sheet and picture are read whole, and a mixture of two editions shows in the joined
    // text.
    const auto pool = [this](const QString &name) {
        return folder.Read(u"Docu/"_s + name + u"/page.htm"_s).last(5) +
               folder.Read(u"Docu/"_s + name + u"/page.css"_s) + folder.Read(u"Docu/"_s + name + u"/Air/1.png"_s);
    };
    write("10 Nm");
    Import(true);
    EXPECT_EQ(pool(u"Manuals"_s), "10 Nm/*10 Nm*/10 Nm");
    const int documents = database.GetTableRecordCount(u"DOKU"_s);
    const QString chapters = Chapters();

    write("20 Nm");
    // -1 gives up the import, and by then nothing in the pool may have changed.
    EXPECT_FALSE(Import(true, u"?"_s, {}, -1));
    EXPECT_EQ(pool(u"Manuals"_s), "10 Nm/*10 Nm*/10 Nm");
    // Beside the other, also when that is no longer in the catalogue.
    EXPECT_TRUE(Import(true, u"?"_s, {}, 1));
    EXPECT_EQ(pool(u"Manuals"_s), "10 Nm/*10 Nm*/10 Nm");
    EXPECT_EQ(pool(u"Manuals(1)"_s), "20 Nm/*20 Nm*/20 Nm");
    // With both tables empty the folders Manuals and Manuals(1) still lie in the pool, so the next
    // import has to take Manuals(2) and may not write into either.
    database.DeleteAllRecords(u"KAPITEL"_s);
    database.DeleteAllRecords(u"DOKU"_s);
    EXPECT_TRUE(Import(true));
    EXPECT_EQ(pool(u"Manuals(2)"_s), "20 Nm/*20 Nm*/20 Nm");
    EXPECT_EQ(Chapters(), chapters);

    // The same documents show the new one. Its files are older than what was there, and a page stands for its pictures.
    const auto date = [this](const QString &file) { return QFileInfo(folder.Native(file)).lastModified(); };
    const QDateTime old(QDate(2001, 1, 1), {});
    for (const QString &file : {u"Docu/Manuals(2)/page.htm"_s, u"Docu/Manuals(2)/Air/1.png"_s}) {
        QFile stored(folder.Native(file));
        EXPECT_TRUE(stored.open(QIODevice::ReadWrite) && stored.setFileTime(old, QFile::FileModificationTime));
    }
    // Of the page's files just the picture changes. The page must still get a newer date than the
    // 2001 set above, although its own text stays the same.
    folder.Write(u"Manuals/Air/1.png"_s, "30 Nm");
    QFile::remove(folder.Native(u"Manuals/a.pdf"_s));
    EXPECT_TRUE(Import(true, u"?"_s, {}, 0));
    EXPECT_EQ(pool(u"Manuals(2)"_s), "20 Nm/*20 Nm*/30 Nm");
    EXPECT_GT(date(u"Docu/Manuals(2)/page.htm"_s), old.addYears(1));
    // The missing a.pdf is reported, but its record and its place in the chapters stay, as the two
    // comparisons at the end show.
    EXPECT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages.value(0).contains("fehlt das Dokument a.pdf"_L1)) << qPrintable(messages.value(0));
    EXPECT_EQ(database.GetTableRecordCount(u"DOKU"_s), documents);
    EXPECT_EQ(Chapters(), chapters);
}

// Browsers and scanners number files as the pool once did.
TEST_F(DirectoryImport, DocumentsKeepTheirFilesWhateverTheseAreCalled)
{
    // Goes from the number to the record and from there to the file, so a file mixed up between
    // two documents shows as wrong content.
    const auto shown = [this](const QString &number) {
        TBasisDokument document;
        EXPECT_TRUE(document.LoadDocument(database, {u"DE"_s, {number}})) << qPrintable(number);
        QByteArray content;
        ReadFileToString(database.ExpandDokuFileName(document.GetFile()), content);
        return content;
    };
    folder.Write(u"Manuals/Plan(1).pdf"_s, "hydraulics");
    folder.Write(u"Manuals/Plan(2).pdf"_s, "brakes");
    folder.Write(u"Manuals/FAQ.htm"_s, "questions<img src=bild.png>");
    // This needs a file system that tells upper and lower case apart; elsewhere the second file
    // would overwrite the first.
    folder.Write(u"Manuals/faq.htm"_s, "answers");
    folder.Write(u"Manuals/Bild.png"_s, "big");
    folder.Write(u"Manuals/bild.png"_s, "small");
    Import(true);
    EXPECT_EQ(messages.filter(u"FAQ.htm"_s).filter(u"faq.htm"_s).size(), 1) << qPrintable(messages.join(u'\n'));
    // One numbered file goes while another comes, so a document that took its file by counting
    // would now show that of its neighbour.
    QFile::remove(folder.Native(u"Manuals/Plan(1).pdf"_s));
    folder.Write(u"Manuals/Plan(3).pdf"_s, "air conditioning");
    folder.Write(u"Manuals/faq.htm"_s, "new answers");
    Import(true, u"?"_s, {}, 0);
    EXPECT_EQ(messages.filter(u"fehlt das Dokument Plan(1).pdf"_s).size(), 1) << qPrintable(messages.join(u'\n'));
    EXPECT_EQ(shown(u"Plan(1).pdf"_s), "hydraulics");
    EXPECT_EQ(shown(u"Plan(2).pdf"_s), "brakes");
    EXPECT_EQ(shown(u"Plan(3).pdf"_s), "air conditioning");
    EXPECT_EQ(shown(u"FAQ.htm"_s), "questions<img src=bild.png>");
    EXPECT_EQ(shown(u"faq.htm"_s), "new answers");
    EXPECT_EQ(shown(u"Bild.png"_s), "big");
    EXPECT_EQ(shown(u"bild.png"_s), "small");

    // The next edition lies elsewhere, and comes again from there.
    QDir().mkpath(folder.Native(u"Next"_s));
    EXPECT_TRUE(QDir().rename(folder.Native(u"Manuals"_s), folder.Native(u"Next/Manuals"_s)));
    const int documents = database.GetTableRecordCount(u"DOKU"_s);
    // The order counts: 1 puts the edition from the new place beside the former one, and 0 then
    // replaces it there. Either way the existing records show the new content and none is added.
    for (const int replace : {1, 0}) {
        folder.Write(u"Next/Manuals/faq.htm"_s, "answer " + QByteArray::number(replace));
        Import(true, u"?"_s, {}, replace, u"Next\\Manuals"_s);
        EXPECT_EQ(shown(u"faq.htm"_s), "answer " + QByteArray::number(replace));
        EXPECT_EQ(database.GetTableRecordCount(u"DOKU"_s), documents);
    }
}

// Machines have manuals of the same names.
TEST_F(DirectoryImport, OnlyTheSameFolderIsReplacedAtOnce)
{
    Import(true);
    folder.Write(u"HL25/Manuals/a.pdf"_s, "other machine");
    folder.Write(u"HL25/Manuals/safety.pdf"_s, "for all machines");
    // Runs an importer of its own because the text of the question is wanted. It stays empty if
    // OnNewEdition is not called.
    const auto import = [this](const QString &name, int answer) {
        TKapitelKnoten root;
        root.CreateRootNode(database, u"DE"_s);
        TDirectoryParserForChapterInsert importer(database, root, true);
        QString question;
        importer.OnNewEdition = [&](const QString &text, const QStringList &) {
            question = text;
            return answer;
        };
        EXPECT_TRUE(importer.Parse(folder.Path(name), RunReport::None()));
        return question;
    };
    // The question names the folder from which the catalogue has its Manuals. Although the answer
    // is 0, the a.pdf of that folder stays and the other one goes to Manuals(1).
    EXPECT_TRUE(import(u"HL25\\Manuals"_s, 0).contains(folder.Native(u"Manuals"_s)));
    EXPECT_EQ(folder.Read(u"Docu/Manuals/a.pdf"_s), "a");
    EXPECT_EQ(folder.Read(u"Docu/Manuals(1)/a.pdf"_s), "other machine");
    // From now on each knows its own.
    folder.Write(u"HL25/Manuals/a.pdf"_s, "new");
    // safety.pdf is the same as before, so a.pdf is the one file that counts.
    EXPECT_TRUE(import(u"HL25\\Manuals"_s, 0).endsWith("Dateien: 1."_L1));
    EXPECT_EQ(folder.Read(u"Docu/Manuals/a.pdf"_s), "a");
    EXPECT_EQ(folder.Read(u"Docu/Manuals(1)/a.pdf"_s), "new");
    // An import of unchanged files must neither ask nor undo a title that was changed in the
    // catalogue.
    database.UpdateRecord(u"KAPITEL"_s, {u"K_TEXT"_s}, {u"Air"_s}, {{u"K_TEXT"_s, u"Climate"_s}}, nullptr);
    const QString chapters = Chapters();
    EXPECT_EQ(import(u"Manuals"_s, 0), QString());
    EXPECT_EQ(Chapters(), chapters);
}

// Folders of the same name once came into the same one of the pool.
TEST_F(DirectoryImport, ANewEditionLeavesTheFilesOfOtherManuals)
{
    Import(true);
    folder.Write(u"Docu/Manuals/brake.pdf"_s, "other machine");
    TKapitelKnoten other;
    other.CreateRootNode(database, u"DE"_s);
    // Makes the file in the pool a document of another chapter, so the import below meets a
    // brake.pdf that it may not overwrite and has to number its own.
    other.AddDocumentChild(database, folder.Path(u"Docu\\Manuals\\brake.pdf"_s), true);
    other.StoreChildren(nullptr);
    folder.Write(u"Manuals/brake.pdf"_s, "this machine");
    folder.Write(u"Manuals/a.pdf"_s, "new");
    EXPECT_TRUE(Import(true, u"?"_s, {}, 0));
    EXPECT_EQ(folder.Read(u"Docu/Manuals/brake.pdf"_s), "other machine");
    EXPECT_EQ(folder.Read(u"Docu/Manuals/brake(1).pdf"_s), "this machine");
    EXPECT_EQ(folder.Read(u"Docu/Manuals/a.pdf"_s), "new");
}

TEST_F(DirectoryImport, ASinglePageIsReplacedWhereTheOthersLeadToIt)
{
    const auto write = [this](const QByteArray &torque) {
        folder.Write(u"Manuals/Air/New/c.htm"_s, "<a href=../../start.htm></a><img src=../1.png>" + torque);
        folder.Write(u"Manuals/Air/1.png"_s, torque);
    };
    write("10 Nm");
    Import(true);
    write("20 Nm");
    TBasisDokument page;
    EXPECT_TRUE(page.LoadDocument(database, {u"DE"_s, {u"c.htm"_s}}));
    // The page keeps its path in the pool, so links to it still work, and the picture it shows is
    // renewed with it.
    page.ReplaceFile(database, folder.Path(u"Manuals\\Air\\New\\c.htm"_s), true);
    EXPECT_EQ(page.GetFile(), u"Manuals\\Air\\New\\c.htm"_s);
    EXPECT_TRUE(folder.Read(u"Docu/Manuals/Air/New/c.htm"_s).endsWith("20 Nm"));
    EXPECT_EQ(folder.Read(u"Docu/Manuals/Air/1.png"_s), "20 Nm");
}

TEST_F(DirectoryImport, TakesTheFilesOfPagesAlong)
{
    // Three steps up from Manuals/Air/New lies secret.png, outside the imported folder, so it must
    // stay behind. The script and b.txt are inside.
    folder.Write(u"Manuals/Air/New/c.htm"_s,
                 "<img src=1.png><script src=../c.js></script><img src=../../../secret.png><img src=../../Oil/b.txt>");
    for (const QString &page : {u"Manuals/d.htm"_s, u"Manuals/e.htm"_s})
        folder.Write(page, "<img src=missing.png>");
    folder.Write(u"Manuals/Air/New/1.png"_s, "picture");
    folder.Write(u"Manuals/Air/c.js"_s, "script");
    folder.Write(u"secret.png"_s);
    EXPECT_TRUE(Import(true));
    EXPECT_EQ(folder.Read(u"Docu/Manuals/Air/c.js"_s), "script");
    EXPECT_EQ(folder.Read(u"Docu/secret.png"_s), "<missing>");
    EXPECT_EQ(messages.filter(u"missing.png"_s).size(), 1) << "each message once";
    // The picture is a document of its own too, with the same file.
    EXPECT_EQ(ListFilesInDirectory(folder.Path(u"Docu\\Manuals\\Air\\New"_s)).size(), 2);
}
