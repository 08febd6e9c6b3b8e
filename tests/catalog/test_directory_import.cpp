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
        folder.Write(u"Manuals/tool.exe"_s);
        folder.Write(u"Manuals/Oil/b.txt"_s, "oil");
        folder.Write(u"Manuals/Air/b.txt"_s, "air");
        folder.Write(u"Manuals/Air/New/c.htm"_s, "c");
        QDir().mkpath(folder.Native(u"Manuals/"_s + longName));
        QFile::link(folder.Native(u"Manuals"_s), folder.Native(u"Manuals/Air/loop"_s));
    }
    const QString longName = u"Z"_s.repeated(60); // does not fit the title

    // Cancelled at the last file in the folder of that name.
    bool Import(bool copyToPool, const QString &cancelAt = u"?"_s, std::optional<int> answer = {})
    {
        TKapitelKnoten root;
        root.CreateRootNode(database, u"DE"_s);
        TDirectoryParserForChapterInsert importer(database, root, copyToPool);
        TestReport report;
        importer.OnFilterFile = [&, accepts = importer.OnFilterFile](const QString &path) {
            if (report.max > 0 && path.contains(cancelAt))
                report.Cancel();
            return accepts(path);
        };
        if (answer)
            importer.OnQuestion = [=](const QString &, const QStringList &, bool &) { return *answer; };
        const bool done = importer.Parse(folder.Path(u"Manuals\\"_s), report);
        EXPECT_FALSE(importer.Errors.HasErrors());
        messages = importer.Errors.GetTexts({});
        return done;
    }
    QStringList messages;
    static QString Describe(TDokuKnoten &node)
    {
        QStringList entries;
        for (int i = 0; i < node.ChildCount(); ++i)
            entries << Describe(node.GetChild(i));
        return node.GetChildTitle() + (entries.isEmpty() ? QString() : u'(' + entries.join(u' ') + u')');
    }
    QString Chapters()
    {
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
        const QString whole =
            u"--RootNode--(Manuals(a.pdf Air(b.txt New(c.htm)) Oil(%1) %2))"_s.arg(name, longName.left(50));
        database.DeleteAllRecords(u"KAPITEL"_s);
        database.DeleteAllRecords(u"DOKU"_s);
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
        bool done;
        int documents;
    } cases[] = {{{}, true, 8}, {1, true, 9}, {0, true, 13}, {-1, false, 14}};
    Import(true);
    for (const auto &c : cases) {
        database.DeleteAllRecords(u"KAPITEL"_s);
        EXPECT_EQ(Import(true, u"?"_s, c.answer), c.done) << c.documents;
        EXPECT_EQ(database.GetTableRecordCount(u"DOKU"_s), c.documents);
    }
}

TEST_F(DirectoryImport, TakesTheFilesOfPagesAlong)
{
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
