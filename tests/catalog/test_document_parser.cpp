/*
 * Checks that documents are reduced to their text, that the files they refer to are collected, and
 * that these are copied only within set limits. A test writes small files into a temporary folder,
 * lets the fixture parse one, and compares the text, the references and the number of errors. In
 * most office tests a shell script found through PATH plays the office program, so that it can
 * hang, fail or answer as needed. PATH and HOME belong to the whole process and are put back after
 * use. The copying tests parse nothing and set the references by hand.
 */
#include "catalog/document_parser.h"

#include "base/ciphers.h"
#include "base/file_system.h"

#include "support/stored_temp_dir.h"

#include <QStandardPaths>
#include <QTcpServer>
#include <gtest/gtest.h>

namespace
{
struct DocumentParsers : testing::Test {
    DocumentParsers() { parser.OutputTextFile = dir.Path(u"text.txt"_s); }

    // The text, with the references below the folder in its place, and the errors.
    QString Parse(const QString &file)
    {
        // Without this, a parse that writes no text would return the text of the call before. The
        // errors are emptied too, so that a test counts those of one call.
        QFile::remove(dir.Native(u"text.txt"_s));
        parser.Errors.clear();
        parser.Parse(dir.Path(file), true);
        return QString::fromUtf8(dir.Read(u"text.txt"_s));
    }
    QStringList References() const
    {
        QStringList names;
        // The + 1 drops the separator after the folder. What lies elsewhere, such as a web
        // address, stays whole.
        for (const QString &file : parser.References)
            names << (file.startsWith(dir.Path()) ? file.mid(dir.Path().size() + 1) : file);
        return names;
    }
    // Puts a program in the place of LibreOffice.
    void ReplaceOffice(const QByteArray &script)
    {
        dir.Write(u"bin/soffice"_s, "#!/bin/sh\n" + script);
        QFile::setPermissions(dir.Native(u"bin/soffice"_s), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        // The script's folder comes first, so it wins the search for soffice, while the old
        // folders behind it still supply sleep, seq and mkdir.
        qputenv("PATH", QFile::encodeName(dir.Native(u"bin"_s)) + ":" + path);
    }
    ~DocumentParsers() override { qputenv("PATH", path); }

    // Taken while the fixture is built, before a test can change the variable, so the destructor
    // has the former value to restore.
    const QByteArray path = qgetenv("PATH");
    StoredTempDir dir;
    TCVFileParser parser;
};
} // namespace

TEST_F(DocumentParsers, FollowFramesAndStyleSheetsOnce)
{
    // The page frames itself, and sub/b.htm leads back to it. The parser must notice what it has
    // read already, or it would not come to an end and "Two" would appear more than once.
    dir.Write(u"a.htm"_s, "<frameset><frame src=sub/b.htm><frame src=a.htm><frame src=no.htm>"
                          "<frame src=http://192.0.2.1/x.htm></frameset>");
    dir.Write(u"sub/b.htm"_s, "Two<iframe src=../a.htm></iframe><iframe src=c.pdf></iframe><img src=../img/1.png>"
                              "<link rel=stylesheet href=b.css><embed src='p.swf?file=d.xml'>");
    // The style sheet imports itself, a second circle. Its picture counts from the folder of the
    // style sheet, which gives sub\2.png.
    dir.Write(u"sub/b.css"_s, "@import 'b.css'; p { background: url(2.png) }");
    EXPECT_EQ(Parse(u"a.htm"_s).trimmed(), u"Two"_s);
    // The query of the embedded film is searched as well: p.swf?file=d.xml yields p.swf,
    // file=d.xml and d.xml.
    EXPECT_EQ(References(), (QStringList{u"a.htm"_s, u"img\\1.png"_s, u"no.htm"_s, u"sub\\2.png"_s, u"sub\\b.css"_s,
                                         u"sub\\b.htm"_s, u"sub\\c.pdf"_s, u"sub\\d.xml"_s, u"sub\\file=d.xml"_s,
                                         u"sub\\p.swf"_s, u"http://192.0.2.1/x.htm"_s}));
    EXPECT_EQ(parser.Errors.size(), 1) << "the missing page";
}

TEST_F(DocumentParsers, ReadXmlWithItsParts)
{
    // The document names S/main.xsl, but the file is s/Main.xsl, so it is found only when case is
    // ignored. The references keep the spelling of the document.
    dir.Write(u"a.XML"_s, "\xEF\xBB\xBF<?xml version='1.0'?><?xml-stylesheet type='text/xsl' href=\"S/main.xsl\"?>"
                          "<?xml-stylesheet type='text/css' href='a.css'?><!DOCTYPE d SYSTEM 'a.dtd'><d>Oil</d>");
    const QByteArray start = "<?xml version='1.0'?><xsl:stylesheet version='1.0' "
                             "xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>";
    dir.Write(u"s/Main.xsl"_s, start + "<xsl:include href='part.xsl'/></xsl:stylesheet>");
    // The picture exists only in the result of the transformation. It is expected as 1.png, beside
    // a.XML and not in the folder of the style sheet.
    dir.Write(u"s/part.xsl"_s, start +
                                   "<xsl:template match='/'><p>It is <xsl:value-of select='d'/></p><img src='1.png'/>"
                                   "</xsl:template></xsl:stylesheet>");
    EXPECT_EQ(Parse(u"a.XML"_s), u"It is Oil"_s);
    EXPECT_EQ(References(),
              (QStringList{u"1.png"_s, u"S\\main.xsl"_s, u"S\\part.xsl"_s, u"a.XML"_s, u"a.css"_s, u"a.dtd"_s}));
    // Neither a.css nor a.dtd was written. They are listed as references, but their absence is no
    // error.
    EXPECT_EQ(parser.Errors, QStringList());

    // Parts that include each other end with an error.
    dir.Write(u"s/part.xsl"_s, start + "<xsl:include href='main.xsl'/></xsl:stylesheet>");
    Parse(u"a.XML"_s);
    EXPECT_EQ(parser.Errors.size(), 1);
}

TEST_F(DocumentParsers, TellWhatIsWrong)
{
    // The counts are exact. A line break before the XML declaration costs two errors, an unclosed
    // element one, and a style sheet on the web one, though the page itself is well formed.
    const struct {
        QString file;
        QByteArray content;
        qsizetype errors;
    } cases[] = {
        {u"a.xml"_s, "", 1},
        {u"b.xml"_s, "\n<?xml version='1.0'?><a/>", 2},
        {u"c.xml"_s, "<?xml version='1.0'?><a>", 1},
        {u"d.txt"_s, "text", 0},
        {u"e.xml"_s, "<?xml version='1.0'?><?xml-stylesheet type='text/xsl' href='http://192.0.2.1/a.xsl'?><a/>", 1}};
    for (const auto &[file, content, errors] : cases) {
        dir.Write(file, content);
        Parse(file);
        EXPECT_EQ(parser.Errors.size(), errors) << qPrintable(file + u": "_s + parser.Errors.join(u'|'));
    }
    QFile huge(dir.Native(u"huge.htm"_s));
    // Resizing gives the file its length without writing 200 million bytes. One error is expected
    // for it.
    ASSERT_TRUE(huge.open(QIODevice::WriteOnly) && huge.resize(200'000'000));
    Parse(u"huge.htm"_s);
    EXPECT_EQ(parser.Errors.size(), 1);

    dir.Write(u"a.doc"_s, "no document");
    parser.OfficeSeconds = 1;
    // The first script outlasts the limit of one second. The second ends at once and with success,
    // but leaves no converted file. Both must give exactly one error.
    for (const QByteArray script : {"sleep 60", "echo 'Error: source file could not be loaded'"}) {
        ReplaceOffice(script);
        Parse(u"a.doc"_s);
        EXPECT_EQ(parser.Errors.size(), 1) << script.constData();
    }
    // Now no office program can be found at all, which is also a single error.
    qputenv("PATH", "/nowhere");
    Parse(u"a.doc"_s);
    EXPECT_EQ(parser.Errors.size(), 1);
}

TEST_F(DocumentParsers, WriteTheLinesOfOfficeDocuments)
{
    dir.Write(u"a.rtf"_s);
    // The script drops arguments until two are left and takes the first of these as the output
    // folder, so the parser must pass that folder second to last. It writes the numbers 1 to 22,
    // one on each line.
    ReplaceOffice(
        "while [ $# -gt 2 ]; do shift; done\nmkdir \"$1\"\nfor i in $(seq 22); do echo $i; done > \"$1/a.txt\"");
    // Lines are joined by spaces, but after the twenty-first comes a line break, so 22 starts a
    // new line.
    EXPECT_EQ(Parse(u"a.rtf"_s), u"1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21\r\n22 "_s);
    EXPECT_EQ(parser.Errors, QStringList());
}

TEST_F(DocumentParsers, ReadRealOfficeDocuments)
{
    if (QStandardPaths::findExecutable(u"lowriter"_s).isEmpty())
        GTEST_SKIP() << "needs LibreOffice Writer";
    dir.Write(u"a.rtf"_s, "{\\rtf1\\ansi\\ansicpg1252 Gr\\'f6\\'dfe 7\\par Zwei}");
    EXPECT_EQ(Parse(u"a.rtf"_s).trimmed(), u"Größe 7 Zwei"_s);
    EXPECT_EQ(parser.Errors, QStringList());
    // Listens on a free local port in place of a foreign server. Converting the page must not
    // fetch its pictures, so no connection may be waiting afterwards.
    QTcpServer stranger;
    ASSERT_TRUE(stranger.listen(QHostAddress::LocalHost));
    // Starts behind the scheme, so that the same address serves for http and ftp.
    const QByteArray place = "://127.0.0.1:" + QByteArray::number(stranger.serverPort()) + "/x.png'>";
    dir.Write(u"page.doc"_s, "<p>Drei<img src='http" + place + "<img src='ftp" + place);
    EXPECT_EQ(Parse(u"page.doc"_s).trimmed(), u"Drei"_s);
    EXPECT_FALSE(stranger.waitForNewConnection(0));
    dir.Write(u"damaged.doc"_s, "\xD0\xCF\x11\xE0" + QByteArray("wild").repeated(1000));
    EXPECT_EQ(Parse(u"damaged.doc"_s), u""_s);
    EXPECT_EQ(parser.Errors.size(), 1);
}

TEST_F(DocumentParsers, CopyOnlyWhatLiesInTheFoldersOfTheDocument)
{
    // Each file contains its own path, which later tells which source a copy came from. The name
    // straße2 begins like the permitted folder, so comparing the mere beginning of paths would let
    // it through.
    for (const QString &name :
         {u"straße/DOKU/A1/img/1.png"_s, u"straße/IMAGES/2.png"_s, u"secret/3.png"_s, u"straße2/4.png"_s})
        dir.Write(name, name.toUtf8());
    // A page that came by mail names what may lie beside it. An author has his pictures where he likes.
    ASSERT_TRUE(QFile::link(dir.Native(u"secret"_s), dir.Native(u"straße/DOKU/A1/link"_s)));
    parser.ImportedFolder = dir.Path(u"straße"_s);
    const auto copy = [&](const QString &target, const QString &key = {}) {
        parser.Errors.clear();
        parser.References = {dir.Path(u"straße\\DOKU\\A1\\img\\1.png"_s),
                             dir.Path(u"straße\\images\\2.png"_s),
                             dir.Path(u"straße\\DOKU\\A1\\..\\..\\..\\secret\\3.png"_s),
                             dir.Path(u"straße2\\4.png"_s),
                             dir.Path(u"straße\\DOKU\\A1\\link\\3.png"_s),
                             dir.Path(u"straße\\DOKU\\A1\\missing.png"_s),
                             u"http://example.com/x.png"_s};
        parser.CopyReferencedFiles(dir.Path(u"straße\\DOKU\\A1"_s), dir.Path(target), key);
        QStringList files;
        // Lists from the first folder of the target, so that copies landing beside the document's
        // own folder are seen too: for media\DOKU\A1 the search starts at media.
        FindFilesByMode(files, dir.Path(target.section(u'\\', 0, 0)), u"*.*"_s, RelativeRecursive);
        return files;
    };
    // The picture in images lies two folders above the document, and this target has no matching
    // folders above it, so the picture is refused.
    EXPECT_EQ(copy(u"other"_s), QStringList{u"img\\1.png"_s});
    EXPECT_EQ(parser.Errors.size(), 5);
    // Source and target both end in DOKU\A1. Two steps up from there is media, so the picture fits
    // in at media\images and there is one error fewer.
    EXPECT_EQ(copy(u"media\\DOKU\\A1"_s), (QStringList{u"DOKU\\A1\\img\\1.png"_s, u"images\\2.png"_s}));
    EXPECT_EQ(parser.Errors.size(), 4) << parser.Errors.join(u'\n').toStdString();
    parser.ImportedFolder.clear();
    // Without an imported folder the link into secret is followed. The way out through .. is still
    // refused.
    EXPECT_EQ(copy(u"own"_s), (QStringList{u"img\\1.png"_s, u"link\\3.png"_s}));
    copy(u"secured"_s, u"key"_s);
    // A copy made with a key is encrypted, and the same key must bring back the original bytes.
    EXPECT_TRUE(DecryptFileToFile(dir.Path(u"secured\\img\\1.png"_s), dir.Path(u"plain"_s), u"key"_s));
    EXPECT_EQ(dir.Read(u"plain"_s), "straße/DOKU/A1/img/1.png");
}

TEST_F(DocumentParsers, CopyNothingFromTheHomeItself)
{
    const QByteArray home = qgetenv("HOME");
    const auto restore = qScopeGuard([&] { qputenv("HOME", home); });
    qputenv("HOME", QFile::encodeName(dir.Native(u"home"_s)));
    // The order matters, as both rounds share the target: the first must leave no file there, the
    // second creates it.
    for (const QString &folder : {u"home"_s, u"home/manual"_s}) {
        parser.References = {dir.Write(folder + u"/.ssh/id_rsa"_s)};
        parser.CopyReferencedFiles(dir.Path(QString(folder).replace(u'/', u'\\')), dir.Path(u"pool"_s), {});
        EXPECT_EQ(PathExists(dir.Path(u"pool\\.ssh\\id_rsa"_s)), folder != "home"_L1);
        // The errors are not emptied between the rounds, so the one from the home folder is still
        // there and the second round adds none.
        EXPECT_EQ(parser.Errors.size(), 1);
    }
}
