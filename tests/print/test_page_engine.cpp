/*
 * Draws two pages with the engine, writes them to a PDF file and has outside tools read it back,
 * so that positions and bookmarks are checked apart from the code that wrote them. The fixture
 * paints each engine page onto a PDF page of the size the engine gives for it. Layout coordinates
 * are tenths of a millimetre from the top left corner, and the PDF's points are converted to them
 * before comparing.
 */
#include "print/page_engine.h"
#include "print/pdf_file.h"
#include "support/picture_file.h"
#include "support/run_tool.h"
#include "support/stored_temp_dir.h"

#include <QXmlStreamReader>
#include <gtest/gtest.h>

namespace
{
struct PageEngine : testing::Test {
    void SavePdf(const QString &fileName)
    {
        QFile file(folder.Native(fileName));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite | QIODevice::Truncate));
        PdfFile pdf(file, engine.GetTitle());
        for (int i = 0; i < engine.GetPageCount(); ++i)
            engine.PaintPage(i, pdf.NewPage(engine.GetPageSize(i, PaperA4)));
        // The parent comes first, since the second entry refers to its key. Page indexes count
        // from 0, so the 1 of Getriebe is the page that qpdf reports as 2.
        pdf.AddBookMark({}, u";0"_s, u"Übersicht"_s, -1);
        pdf.AddBookMark(u";0"_s, u";0;0"_s, u"Getriebe"_s, 1);
        pdf.Close();
    }

    StoredTempDir folder;
    TCVVPEngine engine;
};
} // namespace

TEST_F(PageEngine, TextsInPdfFilesLieWhereTheLayoutPutsThem)
{
    engine.SetTitle(u"Ersatzteile"_s);
    engine.NewDocument();
    engine.FontName = u"Liberation Sans"_s;
    engine.FontSize = 20;
    engine.WriteText(200, 300, 1200, 500, u"Größe"_s, 0, 0, false, 1);
    engine.WriteText(200, 1000, 1200, 1500, u"Mitte"_s, 2, 2, false, 1);
    engine.SetPaperSize(8);
    engine.AddPage();
    engine.Picture(100, 100, 500, 300, folder.Write(u"a.png"_s, PictureFile(40, 20)));
    engine.Line(100, 400, 500, 400);
    SavePdf(u"a.pdf"_s);

    EXPECT_TRUE(RunTool(u"qpdf"_s, {u"--check"_s, folder.Native(u"a.pdf"_s)}).contains("No syntax or stream encoding"));
    QXmlStreamReader words(RunTool(u"pdftotext"_s, {u"-bbox"_s, folder.Native(u"a.pdf"_s), u"-"_s}));
    QHash<QString, QRectF> places; // in tenths of a millimetre
    while (!words.atEnd()) {
        if (words.readNext() != QXmlStreamReader::StartElement || words.name() != "word"_L1)
            continue;
        const auto length = [&](const char *name) {
            // A point is 1/72 inch and an inch is 254 tenths of a millimetre, so 56.7 points give
            // about 200.
            return words.attributes().value(QLatin1StringView(name)).toDouble() * 254 / 72;
        };
        const QPointF corner(length("xMin"), length("yMin"));
        const QPointF opposite(length("xMax"), length("yMax"));
        // readElementText moves the reader on to the end tag, so the attributes have to be read
        // before it.
        places[words.readElementText()] = QRectF(corner, opposite);
    }
    // A word that was not found yields an empty rectangle at 0, which fails these checks too.
    EXPECT_NEAR(places[u"Größe"_s].left(), 200, 2);
    EXPECT_NEAR(places[u"Größe"_s].top(), 300, 2);
    // Centred both ways in its box: (200 + 1200) / 2 = 700 and (1000 + 1500) / 2 = 1250.
    EXPECT_NEAR(places[u"Mitte"_s].center().x(), 700, 2);
    EXPECT_NEAR(places[u"Mitte"_s].center().y(), 1250, 2);
    const QByteArray outline = RunTool(u"qpdf"_s, {u"--json"_s, u"--json-key=outlines"_s, folder.Native(u"a.pdf"_s)});
    EXPECT_TRUE(outline.contains("Getriebe")) << outline.toStdString();
    EXPECT_TRUE(outline.contains("\"destpageposfrom1\": 2")) << outline.toStdString();
}
