/*
 * Checks how single documents get into the pool and how they are copied out of it with the files
 * they need. One fixture joins a temporary catalogue with a pool folder and looks at number, title
 * and file of the records; the other works on plain folders with CopyDocumentWithReferences and
 * the PDF functions, and needs Java. Most expectations concern name clashes, files shared between
 * documents and what must stay behind. Steps within a test build on each other, since records,
 * files and collected messages remain.
 */
#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/path_copy.h"
#include "catalog/chapter_node.h"
#include "catalog/document_copy.h"
#include "catalog/document_record.h"
#include "catalog/pdf_tool.h"
#include "config/medium_files.h"

#include "documents/doc_server.h"
#include "support/catalogue/test_catalogue.h"
#include "support/java_test.h"
#include "support/run_tool.h"

#include <QPainter>
#include <QPdfWriter>

namespace
{
struct DocumentPool : testing::Test, TestCatalogue {
    DocumentPool()
    {
        config.SetPdfPath(folder.Path(u"Docu"_s));
        QDir().mkpath(folder.Native(u"Docu"_s));
    }
    // Number, title and file.
    static QStringList Describe(const TBasisDokument &document)
    {
        // The three are listed apart because they can differ: the number is unique in the
        // catalogue, the title may repeat, and the file is relative to the pool if it lies there.
        return {document.GetKey().key.number, document.GetTitel(), document.GetFile()};
    }
    QStringList Import(const QString &file, const QString &language = u"DE"_s)
    {
        TBasisDokument document;
        document.ImportFile(database, file, language);
        // Any message fails here, even a mere notice, so cases that expect one call ImportFile
        // themselves.
        EXPECT_EQ(document.Errors.GetTexts({}), QStringList());
        return Describe(document);
    }
    int CountDocuments() { return database.GetTableRecordCount(u"DOKU"_s); }
};

struct DocumentCopies : JavaTest {
    QString WritePdf(const QString &name, const QString &text)
    {
        QPdfWriter writer(dir.Native(name));
        // The painter is a temporary and ends with this statement, before the writer does, so the
        // file is complete when the path is returned.
        QPainter(&writer).drawText(1000, 1000, text);
        return dir.Path(name);
    }

    StoredTempDir dir;
};
} // namespace

TEST_F(DocumentPool, KeepsEachFileOnce)
{
    const QString first = folder.Write(u"in/a.txt"_s, "one");
    // The second import finds the same content under the same name and gives back the first record
    // instead of making a new one.
    EXPECT_EQ(Import(first), (QStringList{u"a.txt"_s, u"a.txt"_s, u"a.txt"_s}));
    EXPECT_EQ(Import(first), (QStringList{u"a.txt"_s, u"a.txt"_s, u"a.txt"_s}));
    EXPECT_EQ(CountDocuments(), 1);
    // Another file of that name, and the same one for another language.
    EXPECT_EQ(Import(folder.Write(u"in2/a.txt"_s, "two")), (QStringList{u"a(1).txt"_s, u"a.txt"_s, u"a(1).txt"_s}));
    // A record belongs to one language, so EN needs a new number, a(2).txt, but it shares the file
    // a.txt with the German one.
    EXPECT_EQ(Import(first, u"EN"_s), (QStringList{u"a(2).txt"_s, u"a.txt"_s, u"a.txt"_s}));
    EXPECT_EQ(folder.Read(u"Docu/a.txt"_s), "one");
    EXPECT_EQ(folder.Read(u"Docu/a(1).txt"_s), "two");
    // One that lies there already stays where it is.
    EXPECT_EQ(Import(folder.Write(u"Docu/sub/c.txt"_s)), (QStringList{u"c.txt"_s, u"c.txt"_s, u"sub\\c.txt"_s}));
}

TEST_F(DocumentPool, KeepsTheFilesOfOtherPages)
{
    // Both pages refer to img/1.png but bring different pictures. The second page can be numbered,
    // while its picture would have to overwrite that of the first; the picture stays and one
    // message tells of it.
    for (const QString &name : {u"in"_s, u"in2"_s}) {
        folder.Write(name + u"/img/1.png"_s, name.toUtf8());
        folder.Write(name + u"/a.htm"_s, "<img src=img/1.png>" + name.toUtf8());
    }
    Import(folder.Path(u"in\\a.htm"_s));
    TBasisDokument document;
    document.ImportFile(database, folder.Path(u"in2\\a.htm"_s), u"DE"_s);
    EXPECT_TRUE(folder.Read(u"Docu/a.htm"_s).endsWith("in"));
    EXPECT_TRUE(folder.Read(u"Docu/a(1).htm"_s).endsWith("in2"));
    EXPECT_EQ(folder.Read(u"Docu/img/1.png"_s), "in");
    EXPECT_EQ(document.Errors.Count(), 1);
}

TEST_F(DocumentPool, KeepsTheFoldersBelowABase)
{
    const QString file = folder.Write(u"in/sub/a.txt"_s);
    // Unlike ImportFile this makes a new document and a new file on each call, even for the same
    // source. The third name comes from numbering a(1).txt again. A caller that wants to avoid
    // copies asks FindSameDocumentUnderBase first, which finds the first of them.
    for (const QString &expected : {u"sub\\a.txt"_s, u"sub\\a(1).txt"_s, u"sub\\a(1)(2).txt"_s}) {
        TBasisDokument document;
        document.ImportFileUnderBase(database, folder.Path(u"in"_s), file, u"DE"_s);
        EXPECT_EQ(document.GetFile(), expected);
    }
    TBasisDokument found;
    EXPECT_TRUE(TBasisDokument::FindSameDocumentUnderBase(database, folder.Path(u"in"_s), file, u"DE"_s, found));
    EXPECT_EQ(found.GetFile(), u"sub\\a.txt"_s);
    // The file has to lie below the base. The second path begins with the base as text, but its
    // ".." leads to in\x outside of in\other, so comparing the beginnings is not enough.
    EXPECT_THROW(found.ImportFileUnderBase(database, folder.Path(u"other"_s), file, u"DE"_s), CVException);
    EXPECT_THROW(
        found.ImportFileUnderBase(database, folder.Path(u"in\\other"_s), folder.Path(u"in\\other\\..\\x"_s), u"DE"_s),
        CVException);
}

TEST_F(DocumentPool, ProgramsHaveFoldersOfTheirOwn)
{
    // The pool and the program's folder both have a manual.txt. As the program gets the folder
    // run, named after it, neither overwrites the other.
    folder.Write(u"Docu/manual.txt"_s, "manual");
    folder.Write(u"tools/run.bat"_s);
    folder.Write(u"tools/manual.txt"_s, "tool");
    folder.Write(u"tools/Entries/TSLocal1.mv.db"_s, "what people entered in it");
    EXPECT_EQ(Import(folder.Path(u"tools\\run.bat"_s)).last(), u"run\\run.bat"_s);
    EXPECT_EQ(Import(folder.Path(u"tools\\run.bat"_s)).last(), u"run\\run.bat"_s);
    EXPECT_EQ(folder.Read(u"Docu/manual.txt"_s), "manual");
    EXPECT_EQ(folder.Read(u"Docu/run/manual.txt"_s), "tool");
    EXPECT_EQ(folder.Read(u"Docu/run/Entries/TSLocal1.mv.db"_s), "<missing>");
    // Sameness covers the files around the program too: run.bat is unchanged, but the new
    // manual.txt makes it another program, which goes to run(1).
    folder.Write(u"tools/manual.txt"_s, "new tool");
    EXPECT_EQ(Import(folder.Path(u"tools\\run.bat"_s)).last(), u"run(1)\\run.bat"_s);

    // Also one that the catalogue had where it is.
    const QString known = folder.Write(u"known/calc.exe"_s);
    // The first pass records the path outside the pool. The second must not be content with that
    // record, since a copy in the pool was asked for.
    for (const bool copyToPool : {false, true}) {
        TKapitelKnoten chapter;
        chapter.CreateRootNode(database, u"DE"_s);
        chapter.AddDocumentChild(database, known, copyToPool);
        EXPECT_EQ(chapter.GetChild(0).GetDocument().GetFile(), copyToPool ? u"calc\\calc.exe"_s : known);
    }

    // Where they once came among the other documents, media do not get all of them.
    folder.Write(u"Docu/old.bat"_s);
    // old.bat lies directly in the shared folder, so its surroundings are the documents of others.
    // It is copied alone, and the message says that the rest was left.
    TCVErrorCascade messages;
    EXPECT_TRUE(CopyDocumentWithReferences(
        folder.Path(u"Docu\\old.bat"_s), folder.Path(u"medium\\old.bat"_s),
        {.sharedFolder = folder.Path(u"Docu"_s), .catalogueFolders = {folder.Path()}}, &messages));
    EXPECT_EQ(messages.Count(), 1);
    EXPECT_EQ(QDir(folder.Native(u"medium"_s)).entryList(QDir::Files), QStringList{u"old.bat"_s});
}

TEST_F(DocumentPool, ANewEditionTakesThePlaceOfTheFormer)
{
    const struct {
        QString name;
        bool copyToPool;
        QString place;
    } cases[] = {{u"a.pdf"_s, true, u"a.pdf"_s},
                 {u"shared.pdf"_s, true, u"shared\\shared.pdf"_s}, // by a document in another language
                 {u"a.htm"_s, true, u"a\\a.htm"_s},                // its pictures may be those of other pages
                 {u"b.pdf"_s, false, folder.Path(u"new\\b.pdf"_s)}};
    // This puts shared.pdf into the pool for EN. The German document added in the loop then uses
    // the same file, so its new edition has to go elsewhere.
    Import(folder.Write(u"old/shared.pdf"_s, "old"), u"EN"_s);
    for (const auto &[name, copyToPool, place] : cases) {
        TKapitelKnoten chapter;
        chapter.CreateRootNode(database, u"DE"_s);
        // The old file always goes into the pool; copyToPool of the case applies to the new
        // edition alone.
        chapter.AddDocumentChild(database, folder.Write(u"old/"_s + name, "old"), true);
        const QString file = folder.Write(u"new/"_s + name, "new");
        // A file with the same content is no new edition, so an empty key comes back.
        EXPECT_TRUE(chapter.FindFormerEdition(database, folder.Path(u"old\\"_s + name)).GetKey().IsEmpty());
        TBasisDokument document = chapter.FindFormerEdition(database, file);
        document.ReplaceFile(database, file, copyToPool);
        EXPECT_EQ(document.Errors.GetTexts({}), QStringList());
        // Loaded anew by the key in the chapter: the record stays the same and the chapter need
        // not be changed to show the new file.
        TBasisDokument stored;
        EXPECT_TRUE(stored.LoadDocument(database, chapter.GetChild(0).GetDocuKey()));
        EXPECT_EQ(stored.GetFile(), place);
        // ExpandDokuFileName takes both kinds of place, those relative to the pool and the full
        // path of b.pdf.
        QFile shown(PathMap::ToNative(database.ExpandDokuFileName(place)));
        EXPECT_TRUE(shown.open(QIODevice::ReadOnly));
        EXPECT_EQ(shown.readAll(), "new");
    }
    // The English document still shows the former edition.
    EXPECT_EQ(folder.Read(u"Docu/shared.pdf"_s), "old");

    // Machines have manuals of the same names: that from the same folder is the former one.
    TKapitelKnoten chapter;
    chapter.CreateRootNode(database, u"DE"_s);
    for (const QString &machine : {u"HL20"_s, u"HL25"_s, u"HL30"_s})
        chapter.AddDocumentChild(database, folder.Write(machine + u"/Manual.pdf"_s, machine.toUtf8()), true);
    const QString manual = folder.Write(u"HL25/Manual.pdf"_s, "new");
    // Three documents have the same file name, and HL25 was added second, hence child 1.
    EXPECT_EQ(chapter.FindFormerEdition(database, manual).GetKey(), chapter.GetChild(1).GetDocuKey());
    // Although the pool numbers its own copies in this way, a number in the name of a source file
    // belongs to the name and makes it another document.
    EXPECT_TRUE(chapter.FindFormerEdition(database, folder.Write(u"HL25/Manual(1).pdf"_s, "x")).GetKey().IsEmpty());

    const QString page = folder.Write(u"HL25/page.html"_s, "<img src=\"a/door.png\">");
    folder.Write(u"HL25/a/door.png"_s, "old");
    chapter.AddDocumentChild(database, page, true);
    // Page and picture are as they were imported. Once the picture changes, the page counts as a
    // new edition although its own text is the same.
    EXPECT_TRUE(chapter.FindFormerEdition(database, page).GetKey().IsEmpty());
    folder.Write(u"HL25/a/door.png"_s, "new");
    EXPECT_EQ(chapter.FindFormerEdition(database, page).GetKey(), chapter.GetChild(3).GetDocuKey());

    // The author's original lies beside the pool.
    TBasisDokument document;
    document.ImportFile(database, folder.Write(u"old/c.pdf"_s, "old"), u"DE"_s);
    // The record now leads out of the pool by "..". Replacing its file must not write there, even
    // though the former edition would normally be overwritten in place.
    document.SetFile(u"..\\old\\c.pdf"_s);
    document.Update(database, nullptr);
    document.ReplaceFile(database, folder.Write(u"new/c.pdf"_s, "new"), true);
    EXPECT_EQ(folder.Read(u"old/c.pdf"_s), "old");
}

TEST_F(DocumentPool, StoresNoDocumentWithoutItsFile)
{
    // Each import must report an error and leave no key, so that nobody can link to a record that
    // does not exist. The language is kept.
    const auto import = [this](const QString &file) {
        TBasisDokument document;
        document.ImportFileUnderBase(database, folder.Path(u"in"_s), file, u"DE"_s);
        EXPECT_TRUE(document.Errors.HasErrors()) << qPrintable(file);
        EXPECT_TRUE(document.GetKey().IsEmpty());
        EXPECT_EQ(document.GetKey().language, u"DE"_s);
    };
    // No room for the number.
    import(folder.Write(u"in/a."_s + QString(200, u'x')));
    // Its folder cannot be made.
    folder.Write(u"Docu/sub"_s);
    import(folder.Write(u"in/sub/b.txt"_s));
    config.SetPdfPath(folder.Path(u"missing"_s));
    import(folder.Write(u"in/b.txt"_s));
    EXPECT_EQ(CountDocuments(), 0);

    TBasisDokument registered;
    registered.RegisterFile(database, u"C:\\"_s + QString(2000, u'x'), u"DE"_s);
    EXPECT_TRUE(registered.Errors.HasErrors());
    // Both calls name the same file, in different case, and paths are compared without regard to
    // it, so one record results. The path of 2000 characters before them left none.
    registered.RegisterFile(database, folder.Path(u"in\\b.txt"_s), u"DE"_s);
    registered.RegisterFile(database, folder.Path(u"IN\\B.TXT"_s), u"DE"_s);
    EXPECT_EQ(CountDocuments(), 1);
}

TEST_F(DocumentCopies, TakeAlongWhatTheyNeed)
{
    // The link is percent-encoded: b%205%25.png stands for "b 5%.png". Decoding it twice or not at
    // all would miss the file.
    const QString page = dir.Write(u"docs/a 5%.htm"_s, "<img src='img/b%205%25.png'>");
    dir.Write(u"docs/img/b 5%.png"_s, "picture");
    TCVErrorCascade messages;
    EXPECT_TRUE(CopyDocumentWithReferences(page, dir.Path(u"file\\a.htm"_s), {}, &messages));
    EXPECT_EQ(dir.Read(u"file/img/b 5%.png"_s), "picture");
    // With a base address the references are resolved against the server's address of the page
    // instead of its path, with the same result.
    EXPECT_TRUE(CopyDocumentWithReferences(page, dir.Path(u"served\\a.htm"_s), {.baseUrl = BuildDocServerUrl(page)},
                                           &messages));
    EXPECT_EQ(dir.Read(u"served/img/b 5%.png"_s), "picture");
    EXPECT_EQ(messages.GetTexts({}), QStringList());

    // Those that are enciphered already are read through the server and stay as they are.
    const DocumentServices former = std::exchange(GetDocumentServices(), {.getServerUrl = BuildDocServerUrl});
    const auto restore = qScopeGuard([&] { GetDocumentServices() = former; });
    // Write first makes the folder secret/img and gives the path; its empty file is then
    // overwritten by the enciphered one.
    EncryptFileToFile(dir.Path(u"docs\\img\\b 5%.png"_s), dir.Write(u"secret/img/b 5%.png"_s), u"k"_s);
    EncryptFileToFile(page, dir.Path(u"secret\\a.htm"_s), u"k"_s);
    EXPECT_TRUE(CopyEncryptedDocumentWithReferences(dir.Path(u"secret\\a.htm"_s), dir.Path(u"same\\a.htm"_s), {},
                                                    u"k"_s, &messages));
    EXPECT_EQ(dir.Read(u"same/img/b 5%.png"_s), dir.Read(u"secret/img/b 5%.png"_s));
    // Two missing files would both read as "<missing>" and compare equal, so this makes sure that
    // there is one.
    EXPECT_NE(dir.Read(u"same/img/b 5%.png"_s), "<missing>");
    EXPECT_EQ(messages.GetTexts({}), QStringList());

    // Programs take their folder.
    dir.Write(u"docs/run.bat"_s);
    // A program does not name what it needs, so everything in its folder comes along, enciphered
    // with the key that was given.
    EXPECT_TRUE(CopyDocumentWithReferences(dir.Path(u"docs\\run.bat"_s), dir.Path(u"program\\run.bat"_s),
                                           {.key = u"k"_s}, &messages));
    EXPECT_TRUE(DecryptFileToFile(dir.Path(u"program\\img\\b 5%.png"_s), dir.Path(u"plain.png"_s), u"k"_s));
    EXPECT_EQ(dir.Read(u"plain.png"_s), "picture");

    // A web address is refused without a message. The wildcard and the target below a plain file
    // each add one, which makes 2.
    EXPECT_FALSE(CopyDocumentWithReferences(u"http://example.com/a.htm"_s, dir.Path(u"web.htm"_s), {}, &messages));
    EXPECT_EQ(messages.Count(), 0);
    EXPECT_FALSE(CopyDocumentWithReferences(dir.Path(u"*.htm"_s), dir.Path(u"all.htm"_s), {}, &messages));
    EXPECT_FALSE(CopyDocumentWithReferences(page, dir.Path(u"docs\\a 5%.htm\\x\\a.htm"_s), {}, &messages));
    EXPECT_EQ(messages.Count(), 2);
}

// An author adds what a supplier has sent, and links in it would put his own files onto the next medium.
TEST_F(DocumentCopies, LeaveBehindWhatLinksOfStrangersLeadTo)
{
    dir.Write(u"own/key"_s, "secret");
    dir.Write(u"own/a.mv.db"_s, "customers");
    // The same page and link are tried twice. In mail the link leads out of the document's folder
    // and both files stay behind with a message each. In the shared folder links are followed, but
    // the database is left out even there.
    for (const auto place : {"mail"_L1, "pool"_L1}) {
        const QString source = dir.Write(place + u"/page.htm"_s, "<img src='x/key'><img src='x/a.mv.db'>");
        ASSERT_TRUE(QFile::link(dir.Native(u"own"_s), dir.Native(place + u"/x"_s)));
        TCVErrorCascade messages;
        CopyDocumentWithReferences(source, dir.Path(u"medium\\"_s + place + u"\\page.htm"_s),
                                   {.sharedFolder = dir.Path(u"pool"_s)}, &messages);
        const bool isOwn = place == "pool"_L1;
        EXPECT_EQ(dir.Read(u"medium/"_s + place + u"/x/key"_s), isOwn ? "secret" : "<missing>");
        EXPECT_EQ(dir.Read(u"medium/"_s + place + u"/x/a.mv.db"_s), "<missing>");
        EXPECT_EQ(messages.Count(), isOwn ? 1 : 2);
    }
    // A program takes nothing along that lies around the catalogue or among its data, or to which links lead.
    dir.Write(u"got/catalogue/demo/run.exe"_s);
    ASSERT_TRUE(QFile::link(dir.Native(u"own"_s), dir.Native(u"got/catalogue/demo/x"_s)));
    dir.Write(u"got/catalogue/linked/run.exe"_s);
    // Data does not exist yet. The loop below writes run.exe into it before it comes to linked, so
    // the link has a target by then.
    ASSERT_TRUE(QFile::link(dir.Native(u"got/catalogue/Data"_s), dir.Native(u"got/catalogue/linked/x"_s)));
    const QString pool = dir.Path(u"disk\\pool"_s), catalogue = dir.Path(u"got\\catalogue"_s);
    for (const bool isChosen : {false, true}) {
        // The pool lies on another disk than the catalogue. Its tools folder is copied whole once
        // the pool was chosen as a path; before that the program goes alone, with a message.
        if (isChosen)
            ChoosePath(pool);
        for (const auto &[place, isWhole] :
             {std::pair(u"got/catalogue/tools/"_s, true), std::pair(u"got/catalogue/demo/"_s, false),
              std::pair(u"got/catalogue/Data/"_s, false), std::pair(u"got/catalogue/linked/"_s, false),
              std::pair(u"got/catalogue/"_s, false), std::pair(u"got/"_s, false),
              std::pair(u"disk/pool/tools/"_s, isChosen), std::pair(u"disk/pool/"_s, false)}) {
            TCVErrorCascade messages;
            const QString source = dir.Write(place + u"run.exe"_s);
            EXPECT_TRUE(CopyDocumentWithReferences(
                source, dir.Path(u"medium\\run.exe"_s),
                {.sharedFolder = pool, .catalogueFolders = {catalogue, catalogue + u"\\Data"_s}}, &messages));
            // A program copied alone gives one message, one with its whole folder none. The copy
            // itself succeeds in both cases.
            EXPECT_EQ(messages.Count(), isWhole ? 0 : 1) << qPrintable(source);
        }
    }
    TCVErrorCascade messages;
    // sharedFolder is empty here, and an empty path must not count as one that contains the
    // program.
    CopyDocumentWithReferences(dir.Path(u"got\\catalogue\\tools\\run.exe"_s), dir.Path(u"medium\\run.exe"_s),
                               {.catalogueFolders = {catalogue}}, &messages);
    EXPECT_EQ(messages.Count(), 0) << "not every catalogue has a pool";
    // Pages for several languages share pictures.
    dir.Write(u"mail/images/a.png"_s, "picture");
    const QString page = dir.Write(u"mail/en/page.htm"_s, "<img src='../images/a.png'>");
    // The picture lies beside the folder of the page, not below it, and still keeps its place
    // relative to the page. No messages are collected, so nullptr has to be accepted.
    CopyDocumentWithReferences(page, dir.Path(u"medium\\mail\\en\\page.htm"_s), {.sharedFolder = dir.Path(u"pool"_s)},
                               nullptr);
    EXPECT_EQ(dir.Read(u"medium/mail/images/a.png"_s), "picture");
    // Authors collect documents by links, too.
    dir.Write(u"own/sheet.pdf"_s, "sheet");
    // Both links end in .pdf, so the name of the link cannot decide. The one to key is refused and
    // the one to sheet.pdf is copied.
    for (const auto &[name, isCopied] : {std::pair("key"_L1, false), std::pair("sheet.pdf"_L1, true)}) {
        const QString link = u"mail/"_s + name + u".pdf"_s;
        ASSERT_TRUE(QFile::link(dir.Native(u"own/"_s + name), dir.Native(link)));
        EXPECT_EQ(CopyDocumentWithReferences(dir.Path(NormalPath(link)), dir.Path(u"pool\\a.pdf"_s),
                                             {.importedFolder = dir.Path(u"mail"_s)}, nullptr),
                  isCopied);
    }
}

TEST_F(DocumentCopies, OfPdfFilesAreProtectedOnRequest)
{
    const QString source = WritePdf(u"a.pdf"_s, u"Größe 7"_s);
    const QByteArray original = dir.Read(u"a.pdf"_s);
    const QString target = dir.Path(u"b.pdf"_s);
    // Asks qpdf anew on each call, so it shows the state of b.pdf at that moment, independently of
    // our own reading of the rights.
    const auto rights = [&] { return RunTool(u"qpdf"_s, {u"--show-encryption"_s, dir.Native(u"b.pdf"_s)}); };
    TCVErrorCascade messages;
    EXPECT_TRUE(CopyDocumentWithReferences(source, target, {}, &messages));
    // Without a request for protection the copy is the same byte for byte.
    EXPECT_EQ(dir.Read(u"b.pdf"_s), original);

    EXPECT_TRUE(CopyDocumentWithReferences(source, target, {.allowPrint = false}, &messages));
    EXPECT_TRUE(rights().contains("print low resolution: not allowed") && rights().contains("modify forms: allowed"))
        << rights().constData();
    EXPECT_EQ(ReadPdfPermissions(target), 0);
    // Here extracting and printing are allowed but changes are not, which is the opposite of the
    // case above, where forms could be filled in but not printed.
    ASSERT_TRUE(EncryptPdf(source, target, {}, true));
    EXPECT_EQ(ReadPdfPermissions(target), canExtractContent | canPrint);
    EXPECT_TRUE(rights().contains("print high resolution: allowed") && rights().contains("any purpose: allowed") &&
                rights().contains("modify anything: not allowed"))
        << rights().constData();
    EXPECT_EQ(messages.GetTexts({}), QStringList());

    // What cannot be protected goes out as it is.
    const ExpectedJavaErrors quiet;
    const QString damaged = dir.Write(u"c.pdf"_s, "no document");
    // The copy counts as done although protecting it failed; the error in the messages is the sign
    // that it went out without protection.
    EXPECT_TRUE(CopyDocumentWithReferences(damaged, target, {.allowPrint = false}, &messages));
    EXPECT_EQ(dir.Read(u"b.pdf"_s), "no document");
    EXPECT_TRUE(messages.HasErrors());
}

TEST_F(DocumentCopies, TextOfPdfFilesHasTheWordsInTheirOrder)
{
    // The name has characters beyond ASCII, so that the way of the path to Java and back is
    // covered as well.
    WritePdf(u"ä 中.pdf"_s, u"Größe\t7 mm"_s);
    QString message;
    ASSERT_TRUE(ExtractPdfText(dir.Path(u"ä 中.pdf"_s), dir.Path(u"a.txt"_s), message)) << qPrintable(message);
    const QByteArray text = dir.Read(u"a.txt"_s);
    // Spacing may differ from pdftotext, so both are simplified; words and their order must agree.
    EXPECT_EQ(text.simplified(), RunTool(u"pdftotext"_s, {dir.Native(u"ä 中.pdf"_s), u"-"_s}).simplified());
    EXPECT_TRUE(text.endsWith("\r\n") && !text.contains('\t'));

    const ExpectedJavaErrors quiet;
    // An empty file is no PDF. The text of the first extraction must go as well, or it would be
    // taken for that of b.pdf.
    EXPECT_FALSE(ExtractPdfText(dir.Write(u"b.pdf"_s), dir.Path(u"a.txt"_s), message));
    EXPECT_FALSE(message.isEmpty());
    EXPECT_EQ(dir.Read(u"a.txt"_s), "<missing>");
}
