#include "base/compression.h"
#include "base/file_system.h"
#include "search/document_text.h"

#include "support/catalogue/test_catalogue.h"
#include "support/java_test.h"
#include "support/run_tool.h"
#include "support/test_report.h"

#include <QPainter>
#include <QPdfWriter>

namespace
{
struct DocumentText : JavaTest, TestCatalogue {
    DocumentText()
    {
        config.SetPdfPath(folder.Path(u"Docu"_s));
        QDir().mkpath(folder.Native(u"Docu"_s));
    }
    void AddRow(const QString &file)
    {
        database.InsertRecord(u"DOKU"_s, {{u"D_SPRACH"_s, u"DE"_s}, {u"D_NR"_s, file.left(20)}, {u"D_FILE"_s, file}},
                              nullptr);
    }
    // What the index gets of a document, its lines joined with "|"; "-" when it was not added.
    QString Add(const QString &file, const DocumentTextOptions &options = {})
    {
        report.messages.clear();
        QString text;
        const auto index = [&](const QString &key, const QString &textFile, QString &) {
            EXPECT_EQ(key, u"DE\t"_s + file.left(20) + u'\t');
            QFile content(PathMap::ToNative(textFile));
            EXPECT_TRUE(content.open(QIODevice::ReadOnly));
            text = QString::fromUtf8(content.readAll().simplified());
            return true;
        };
        const bool added = AddDocumentToIndex(database, {u"DE"_s, {file.left(20)}}, index, options, report);
        EXPECT_EQ(added, !text.isEmpty()) << qPrintable(file);
        return added ? text : u"-"_s;
    }
    void WritePdf(const QString &name, const QString &text)
    {
        QPdfWriter writer(folder.Native(name));
        QPainter(&writer).drawText(1000, 1000, text);
    }

    TestReport report;
};
} // namespace

TEST_F(DocumentText, ComesOutOfFilesOfAllKinds)
{
    folder.Write(u"Docu/a.htm"_s, "<p>Gr&ouml;&szlig;e");
    folder.Write(u"Docu/utf8.txt"_s, "Gr\xC3\xB6\xC3\x9F"
                                     "e\n7");
    folder.Write(u"Docu/ansi.TXT"_s, "Gr\xF6\xDF"
                                     "e\n7");
    folder.Write(u"Docu/utf16.txt"_s, QByteArray("\xFF\xFE"
                                                 "a\0b\0",
                                                 6));
    folder.Write(u"Docu/a.xls"_s);
    folder.Write(u"Docu/letter.txt"_s, "A - b");
    WritePdf(u"Docu/a.pdf"_s, u"Größe 7 mm"_s);
    const struct {
        QString file;
        QString text;
        qsizetype messages;
    } cases[] = {{u"a.htm"_s, u"Größe"_s, 0},      {u"utf8.txt"_s, u"Größe 7"_s, 0}, {u"ansi.TXT"_s, u"Größe 7"_s, 0},
                 {u"utf16.txt"_s, u"ab"_s, 0},     {u"a.xls"_s, u"-"_s, 0},          {u"letter.txt"_s, u"A - b"_s, 1},
                 {u"a.pdf"_s, u"Größe 7 mm"_s, 0}, {u"missing.pdf"_s, u"-"_s, 1}};
    for (const auto &[file, text, messages] : cases) {
        AddRow(file);
        EXPECT_EQ(Add(file), text) << qPrintable(file);
        EXPECT_EQ(report.messages.size(), messages) << qPrintable(report.messages.join(u'\n'));
    }
}

// Whoever gets the index could read there what a stranger's catalogue names.
TEST_F(DocumentText, HasNothingPrivate)
{
    const StoredTempDir home;
    home.Write(u".notes/pin.txt"_s, "1234");
    const QString page = QDir(folder.Native(u"Docu"_s)).relativeFilePath(home.Native(u".notes/pin.htm"_s));
    home.Write(u".notes/pin.htm"_s, "1234");
    folder.Write(u"Docu/frame.htm"_s, "Page<iframe src='" + page.toUtf8() + "'></iframe>");
    folder.Write(u"Docu/a.cvk"_s, "<?xml version='1.0'?><a>1234</a>");
    folder.Write(u"Docu/a.xml"_s, "<?xml version='1.0'?><?xml-stylesheet type='text/xsl' href='a.xsl'?><a/>");
    folder.Write(u"Docu/a.xsl"_s, "<?xml version='1.0'?><xsl:stylesheet version='1.0' "
                                  "xmlns:xsl='http://www.w3.org/1999/XSL/Transform'><xsl:template match='/'>"
                                  "<p>Sheet<xsl:value-of select=\"document('a.cvk')\"/></p></xsl:template>"
                                  "</xsl:stylesheet>");
    for (const auto &[file, text] : {std::pair(home.Path(u".notes\\pin.txt"_s), u"-"_s),
                                     std::pair(u"frame.htm"_s, u"Page"_s), std::pair(u"a.xml"_s, u"Sheet"_s)}) {
        AddRow(file);
        EXPECT_EQ(Add(file), text) << qPrintable(file);
    }
}

TEST_F(DocumentText, OfPdfFilesKeepsTheWordsWithTheirPlaces)
{
    AddRow(u"a.pdf"_s);
    WritePdf(u"Docu/a.pdf"_s, u"Filter"_s);
    ASSERT_TRUE(QFile::link(folder.Native(folder.Write(u"own"_s, "own")), folder.Native(u"Docu/a.pdf.xmlz"_s)));
    EXPECT_EQ(Add(u"a.pdf"_s), u"Filter"_s);
    EXPECT_EQ(folder.Read(u"own"_s), "own") << "a stranger's link";
    EXPECT_TRUE(
        RunTool(u"gzip"_s, {u"-cd"_s, u"-S"_s, u"z"_s, folder.Native(u"Docu/a.pdf.xmlz"_s)}).contains("Filter"));
    EXPECT_EQ(Add(u"a.pdf"_s, {.keepWords = false}), u"Filter"_s);
    EXPECT_FALSE(IsExistingFile(folder.Path(u"Docu\\a.pdf.xmlz"_s)));
    EXPECT_EQ(Add(u"a.pdf"_s, {.pdfAllowed = false}), u"-"_s);
    EXPECT_EQ(report.messages.size(), 1);

    // Each of these is a message, and no more.
    const ExpectedJavaErrors quiet;
    RunTool(u"qpdf"_s, {u"--encrypt"_s, u"secret"_s, u"owner"_s, u"256"_s, u"--"_s, folder.Native(u"Docu/a.pdf"_s),
                        folder.Native(u"Docu/locked.pdf"_s)});
    folder.Write(u"Docu/cut.pdf"_s, folder.Read(u"Docu/a.pdf"_s).left(500));
    WritePdf(u"Docu/empty.pdf"_s, {});
    for (const QString &file : {u"locked.pdf"_s, u"cut.pdf"_s, u"empty.pdf"_s}) {
        AddRow(file);
        EXPECT_EQ(Add(file), u"-"_s);
        EXPECT_EQ(report.messages.size(), 1) << qPrintable(file + report.messages.join(u'\n'));
    }
}

TEST_F(DocumentText, OfDamagedPdfFilesReadsTheOtherPages)
{
    AddRow(u"a.pdf"_s);
    {
        QPdfWriter writer(folder.Native(u"Docu/a.pdf"_s));
        QPainter painter(&writer);
        painter.drawText(1000, 1000, u"Filter"_s);
        writer.newPage();
        painter.drawText(1000, 1000, u"Pumpe"_s);
    }
    QByteArray file = folder.Read(u"Docu/a.pdf"_s);
    const qsizetype first = file.indexOf("/FlateDecode");
    file.replace(file.indexOf("stream\n", first) + 12, 4, "\xFF\xFF\xFF\xFF");
    folder.Write(u"Docu/a.pdf"_s, file);
    const ExpectedJavaErrors quiet;
    EXPECT_EQ(Add(u"a.pdf"_s), u"Pumpe"_s);
    ASSERT_EQ(report.messages.size(), 1);
    EXPECT_TRUE(report.messages[0].contains(u"Das PDF-Dokument ist beschädigt"_s)) << qPrintable(report.messages[0]);
}

TEST_F(DocumentText, OfPdfFilesReadsFromRightToLeft)
{
    // "Oil filter" in Hebrew and Arabic.
    for (const QString &text : {u"\u05DE\u05E1\u05E0\u05DF \u05E9\u05DE\u05DF 1010100"_s,
                                u"\u0641\u0644\u062A\u0631 \u0632\u064A\u062A 1010100"_s,
                                // Two letters in one sign.
                                u"\u0627\u0644\u0622\u0644\u0627\u062A \u0632\u064A\u062A 1010100"_s}) {
        const QString file = text.left(1) + u".pdf"_s;
        AddRow(file);
        WritePdf(u"Docu/"_s + file, text);
        const QString words = Add(file);
        for (const QString &word : text.split(u' '))
            EXPECT_TRUE(words.contains(word)) << qPrintable(words);
        const QByteArray places =
            RunTool(u"gzip"_s, {u"-cd"_s, u"-S"_s, u"z"_s, folder.Native(u"Docu/"_s + file + u".xmlz"_s)});
        EXPECT_TRUE(QString::fromUtf8(places).contains(text.section(u' ', 0, 0))) << places.constData();
    }
}

TEST_F(DocumentText, OfPdfFilesReadsInAllDirections)
{
    {
        QPdfWriter writer(folder.Native(u"Docu/a.pdf"_s));
        writer.setPageSize(QPageSize(QSizeF(600, 600), QPageSize::Point));
        writer.setPageMargins({});
        QPainter painter(&writer);
        painter.translate(5000, 5000); // the middle, so that each begins at the height where the one before ends
        for (const QString &text : {u"Filter 1"_s, u"Pumpe 2"_s, u"Ventil 3"_s, u"Sperre 4"_s}) {
            painter.drawText(500, 0, text);
            painter.rotate(90);
        }
        painter.save();
        painter.rotate(-11);
        for (const QChar letter : u"Schild"_s) { // on a curve
            constexpr int radius = 3000;
            painter.drawText(0, -radius, letter);
            painter.rotate(qRadiansToDegrees(double(painter.fontMetrics().horizontalAdvance(letter)) / radius));
        }
        painter.restore();
        painter.rotate(45);
        painter.drawText(1000, 0, u"Klemmleiste 5"_s);
    }
    AddRow(u"a.pdf"_s);
    const QString words = u' ' + Add(u"a.pdf"_s) + u' ';
    for (const QString &text :
         {u"Filter 1"_s, u"Pumpe 2"_s, u"Ventil 3"_s, u"Sperre 4"_s, u"Klemmleiste 5"_s, u"Schild"_s})
        EXPECT_TRUE(words.contains(u' ' + text + u' ')) << qPrintable(words);
}

TEST_F(DocumentText, HasWordsWithoutWhatIsAroundThem)
{
    folder.Write(u"a.txt"_s, "(Hallo), <b>Welt!</b>\tHallo a \xE4\xB8\xAD");
    EXPECT_EQ(ReadWordList(folder.Path(u"a.txt"_s)), (QStringList{u"/B"_s, u"HALLO"_s, u"WELT"_s, u"中"_s}));
}

TEST_F(DocumentText, IsDueWhenTheFileIsNotOlder)
{
    const QString file = folder.Write(u"Docu/docs/a b.pdf"_s);
    TDateTime date = 0;
    ASSERT_TRUE(GetFileWriteTime(file, date));
    TDateTime found = 0;
    for (const QString &name : {file, u"http://127.0.0.1:3000/docs/a%20b.pdf"_s,
                                u"http://127.0.0.1:3000/"_s + QString(file).replace(u'\\', u'/')}) {
        EXPECT_TRUE(DocumentNeedsUpdate(database, name, date, found)) << qPrintable(name);
        EXPECT_EQ(found, date);
        EXPECT_FALSE(DocumentNeedsUpdate(database, name, date + 1, found)) << qPrintable(name);
    }
    EXPECT_TRUE(DocumentNeedsUpdate(database, u"http://example.com/a.pdf"_s, date + 1, found));
    EXPECT_EQ(found, 0);

    // Shares without a date for a file give this one. It needs a file system that knows it.
    QTemporaryFile undated(u"/dev/shm/XXXXXX.pdf"_s);
    ASSERT_TRUE(undated.open());
    ASSERT_TRUE(undated.setFileTime(QDate(1601, 1, 1).startOfDay(Qt::UTC), QFile::FileModificationTime));
    EXPECT_TRUE(DocumentNeedsUpdate(database, PathMap::FromNative(undated.fileName()), 0, found));
}
