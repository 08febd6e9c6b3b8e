/*
 * Drives the PDF viewer as a reader would: it opens files, searches, clicks links and bookmarks,
 * drags over text, and then looks at pages, pixels or the selected text. The documents are made on
 * the spot, either drawn with QPdfWriter or written out as PDF source where a test needs fields,
 * links or annotations that a writer would not produce. A document has to be opened before the
 * other calls have something to work on, and what depends on the layout also needs the widget
 * sized and shown.
 */
#include "documents/pdf_document.h"

#include "support/java_test.h"
#include "support/stored_temp_dir.h"

#include <QPdfWriter>
#include <QProcess>
#include <QScrollBar>
#include <QTest>
#include <QTreeView>

namespace
{
// pdf is declared after dir and so destroyed first, while its files still exist.
class PdfDocument : public JavaTest
{
protected:
    StoredTempDir dir;
    TCVPdf pdf;
};
} // namespace

TEST_F(PdfDocument, GivesItsWordsAndIsWrittenAnewForBrowsers)
{
    {
        // The inner block ends the painter and then the writer, which completes the file before it
        // is opened.
        QPdfWriter writer(dir.Native(u"a.pdf"_s));
        QPainter painter(&writer);
        painter.drawText(1000, 1000, u"Größe 7"_s);
    }
    ASSERT_TRUE(pdf.Open(dir.Path(u"a.pdf"_s)));
    QString message;
    EXPECT_TRUE(pdf.GetAllWords(dir.Path(u"a.txt"_s), dir.Path(u"a.xml"_s), message)) << qPrintable(message);
    EXPECT_EQ(dir.Read(u"a.txt"_s).trimmed(), "Größe 7");
    const QByteArray words = dir.Read(u"a.xml"_s);
    EXPECT_TRUE(words.contains(">Größe</Word><Word ") && words.contains(">7</Word>")) << words.constData();

    EXPECT_FALSE(IsLinearizedPdf(dir.Path(u"a.pdf"_s)));
    // Rewrites the opened file in place; the same path is linearized afterwards and has to open
    // again.
    EXPECT_TRUE(pdf.SaveLinearized());
    EXPECT_TRUE(IsLinearizedPdf(dir.Path(u"a.pdf"_s)));
    EXPECT_TRUE(pdf.Open(dir.Path(u"a.pdf"_s)));
}

TEST_F(PdfDocument, FindsATextPageByPageAndBeginsAgain)
{
    {
        QPdfWriter writer(dir.Native(u"a.pdf"_s));
        QPainter painter(&writer);
        painter.drawText(1000, 1000, u"Oil filter, oil pump"_s);
        for (int page = 1; page < 20; ++page) {
            writer.newPage();
            painter.drawText(1000, 1000, page == 15 ? u"Oil sump"_s : u"Page"_s);
        }
    }
    ASSERT_TRUE(pdf.Open(dir.Path(u"a.pdf"_s)));
    pdf.resize(500, 500);
    pdf.show();
    const QScrollBar &bar = *pdf.findChild<QAbstractScrollArea *>()->verticalScrollBar();
    QList<int> pages;
    // The first page holds "oil" twice and the page with index 15 once. Four steps forward
    // therefore give 0, 0, 15 and, beginning again, 0; one step back from the first hit goes round
    // to 15.
    for (const bool backwards : {false, false, false, false, true}) {
        EXPECT_TRUE(pdf.Find(u"oil"_s, backwards));
        // maximum plus pageStep is the height of all 20 pages together, so a bar at three quarters
        // of it stands for page 15. Rounding absorbs the gaps and the place of the hit on its
        // page.
        pages << qRound(bar.value() * 20.0 / (bar.maximum() + bar.pageStep()));
    }
    EXPECT_EQ(pages, (QList<int>{0, 0, 15, 0, 15}));
    EXPECT_FALSE(pdf.Find(u"gearbox"_s));
}

TEST_F(PdfDocument, MarksWhatItFoundOnTurnedPages)
{
    {
        QPdfWriter writer(dir.Native(u"a.pdf"_s));
        QPainter painter(&writer);
        painter.drawText(1000, 1000, u"MMMM"_s);
    }
    for (const QString &turn : {u"0"_s, u"90"_s, u"180"_s, u"270"_s}) {
        // Each turn starts from the unturned a.pdf, so the angles do not add up.
        QProcess::execute(u"qpdf"_s, {u"--rotate="_s + turn, dir.Native(u"a.pdf"_s), dir.Native(u"b.pdf"_s)});
        ASSERT_TRUE(pdf.Open(dir.Path(u"b.pdf"_s)));
        pdf.resize(800, 1200);
        pdf.show();
        ASSERT_TRUE(pdf.Find(u"mmmm"_s));
        // The first grab only asks for the page to be drawn. The picture is taken after the wait,
        // or the letters could still be missing from it.
        pdf.grab(); // pages are drawn later
        QTest::qWait(300);
        const QImage seen = pdf.grab().toImage();
        QRect mark, letters;
        for (int y = 0; y < seen.height(); ++y) {
            for (int x = 0; x < seen.width(); ++x) {
                const QColor color = seen.pixelColor(x, y);
                // The orange is the colour of the mark and has to match the viewer's exactly.
                // Single pixels are joined into the smallest rectangle around the mark and around
                // the dark letters; the mark may fall short of the letters by four pixels at most.
                if (color == QColor(255, 170, 60))
                    mark |= QRect(x, y, 1, 1);
                else if (color.lightness() < 50)
                    letters |= QRect(x, y, 1, 1);
            }
        }
        EXPECT_FALSE(letters.isEmpty());
        EXPECT_TRUE(mark.adjusted(-4, -4, 4, 4).contains(letters)) << qPrintable(turn);
    }
}

TEST_F(PdfDocument, LeadsToItsPages)
{
    // Three pages, the first of them "i", with a bookmark for the last one, a filled-in field, and links to the last
    // page, to the web and to a file.
    QByteArray file =
        "%PDF-1.5\n"
        "1 0 obj<</Type/Catalog/Pages 2 0 R/Outlines 3 0 R/PageLabels<</Nums[0<</S/r>>1<</S/D>>]>>"
        "/AcroForm<</NeedAppearances true/Fields[9 0 R]/DA(/F 12 Tf 0 g)/DR<</Font<</F 10 0 R>>>>>>>>endobj\n"
        "2 0 obj<</Type/Pages/Count 3/MediaBox[0 0 600 600]/Kids[5 0 R 6 0 R 7 0 R]>>endobj\n"
        "3 0 obj<</First 4 0 R/Last 4 0 R/Count 1>>endobj\n"
        "4 0 obj<</Title(Axle)/Parent 3 0 R/Dest[7 0 R/Fit]>>endobj\n"
        "5 0 obj<</Type/Page/Parent 2 0 R/Annots[9 0 R"
        "<</Subtype/Highlight/Rect[0 400 600 600]/Contents(Above the link)>>"
        "<</Subtype/Link/Rect[0 400 600 600]/Dest[7 0 R/Fit]>>"
        "<</Subtype/Link/Rect[0 200 600 400]/A<</S/URI/URI(https://example.com)>>>>"
        "<</Subtype/Link/Rect[0 100 600 200]/A<</S/URI/URI(file:///etc/passwd)>>>>"
        "<</Subtype/Link/Rect[0 50 600 100]/A<</S/URI/URI(www.example.com)>>>>]>>endobj\n"
        "6 0 obj<</Type/Page/Parent 2 0 R>>endobj\n"
        "7 0 obj<</Type/Page/Parent 2 0 R>>endobj\n"
        "9 0 obj<</Type/Annot/Subtype/Widget/FT/Tx/T(f)/V(MMMM)/Rect[100 20 300 50]/DA(/F 20 Tf 0 g)/P 5 0 R/F "
        "4>>endobj\n"
        "10 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj\n"
        "trailer<</Root 1 0 R/Size 11>>\n%%EOF";
    QStringList addresses;
    pdf.OnWebLink = [&](const QString &address) { addresses << address; };
    // The source has no cross-reference table, so objects can be changed without counting offsets
    // anew, but the reader has to find them by itself.
    ASSERT_TRUE(pdf.OpenForReading(dir.Write(u"a.pdf"_s, file)));
    pdf.resize(900, 500);
    pdf.show();
    // The labels begin anew at the second page: small roman numerals from index 0, decimal ones
    // from index 1.
    EXPECT_EQ(pdf.GetPageLabel(0), u"i"_s);
    EXPECT_EQ(pdf.GetPageLabel(1), u"1"_s);
    EXPECT_TRUE(pdf.Find(u"MMMM"_s)) << "what was filled in is part of the page";

    auto &view = *pdf.findChild<QAbstractScrollArea *>(u"Pages"_s);
    // The pages are square and shown at the view's width, so a part of the width is also a part of
    // the page's height. PDF counts from the bottom: 0.1 is 540 of 600 and hits the link to the
    // last page, although a highlight covers the same area. 0.5 is 300, the web link; 0.7 is 180,
    // the file; 0.87 is 78, the address without a scheme.
    const auto click = [&](double part) { // of the first page's height
        // Needed before each click, since the first one has moved the view to the last page.
        pdf.ShowPage(0);
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {},
                          {view.viewport()->width() / 2, int(view.viewport()->width() * part)});
        return pdf.GetCurrentPage();
    };
    EXPECT_EQ(click(0.1), 2);
    EXPECT_EQ(click(0.5), 0);
    EXPECT_EQ(click(0.7), 0);
    EXPECT_EQ(click(0.87), 0);
    EXPECT_EQ(addresses, (QStringList{u"https://example.com"_s, u"http://www.example.com"_s}));

    auto &bookmarks = *pdf.findChild<QTreeView *>();
    Q_EMIT bookmarks.clicked(bookmarks.model()->index(0, 0));
    EXPECT_EQ(pdf.GetCurrentPage(), 2);
    pdf.ShowPage(1);
    // The page that was shown must stay the current one when a new width changes the height of all
    // pages.
    for (const int width : {600, 1100, 500}) {
        pdf.resize(width, 300);
        EXPECT_EQ(pdf.GetCurrentPage(), 1);
    }
}

TEST_F(PdfDocument, DrawsWhatItsProgramLeftToTheViewer)
{
    // A highlight, a filled-in field and a note with letters that their font lacks, a field without its font, one that
    // stores another text than it shows, one in which nobody has chosen yet, and a
    // damaged one.
    const QByteArray file =
        "%PDF-1.5\n"
        "1 0 obj<</Type/Catalog/Pages 2 0 R"
        "/AcroForm<</NeedAppearances true/Fields[5 0 R 8 0 R 9 0 R 10 0 R 11 0 R]/DA(/F 12 Tf 0 g)/DR<</Font<</F 6 0 "
        "R>>>>>>>>endobj\n"
        "2 0 obj<</Type/Pages/Count 1/MediaBox[0 0 600 600]/Kids[3 0 R]>>endobj\n"
        "3 0 obj<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R 7 0 R 8 0 R 9 0 R]>>endobj\n"
        "4 0 obj<</Type/Annot/Subtype/Highlight/Contents(85 Nm,\\rnot 58)/C[1 0 0]/Rect[0 400 600 600]/QuadPoints[0 "
        "600 600 600 0 400 600 400]"
        "/F 4>>endobj\n"
        "5 0 obj<</Type/Annot/Subtype/Widget/FT/Tx/T(f)/V<FEFF0141004F0044>/Rect[100 20 300 50]/F 4>>endobj\n"
        "6 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>endobj\n"
        "7 0 obj<</Type/Annot/Subtype/FreeText/Contents<FEFF017B00410052>/Rect[100 100 300 150]/F 4>>endobj\n"
        "8 0 obj<</Type/Annot/Subtype/Widget/FT/Tx/T(g)/V(WEST)/DA(/Gone 9 Tf)/Rect[100 60 300 90]/F 4>>endobj\n"
        "9 0 obj<</Type/Annot/Subtype/Widget/FT/Ch/Ff 131072/T(h)/Opt[[(k)(DIESEL)]]/V(k)/Rect[100 160 300 190]/F "
        "4>>endobj\n"
        "10 0 obj<</Type/Annot/Subtype/Widget/FT/Ch/Ff 131072/T(i)/Opt[[(k)(GAS)]]/Rect[100 200 300 230]/F 4>>endobj\n"
        "11 0 obj<</Type/Annot/Subtype/Widget/FT/Ch/Ff 131072/T(j)/Opt[[(k)]]/V(k)/Rect[100 240 300 270]>>endobj\n"
        "trailer<</Root 1 0 R/Size 12>>\n%%EOF";
    ASSERT_TRUE(pdf.OpenForReading(dir.Write(u"a.pdf"_s, file)));
    // At 60 dots for 600 units, the dot (30, 10) lies at 300 across and 500 up, inside the
    // highlight, whose colour 1 0 0 is red.
    EXPECT_EQ(pdf.DrawPage(0, {60, 60}).pixelColor(30, 10), QColor(Qt::red));
    // The carriage return in the annotation's text comes out as a line feed.
    EXPECT_EQ(pdf.GetLinks().value(0).comment, u"85 Nm,\nnot 58"_s);
    // Each search works only if the viewer has made up the missing appearance: letters outside
    // WinAnsi, a font name that the form does not define, and an option stored as k but shown as
    // DIESEL. The field without a value and the one whose option lacks its second text must not
    // spoil the others.
    EXPECT_TRUE(pdf.Find(u"\u0141OD"_s));
    EXPECT_TRUE(pdf.Find(u"WEST"_s));
    EXPECT_TRUE(pdf.Find(u"DIESEL"_s));
    EXPECT_TRUE(pdf.Find(u"\u017BAR"_s));
}

TEST_F(PdfDocument, CopiesDividedWordsWhole)
{
    QRect text; // parts of the page's width
    {
        QPdfWriter writer(dir.Native(u"a.pdf"_s));
        writer.setPageMargins({});
        writer.setResolution(100);
        QPainter painter(&writer);
        painter.setFont(QFont(u"DejaVu Sans"_s, 30));
        painter.drawText(QRect(100, 100, 700, 700), 0, u"Not-\nAus, Kühlmittel-\npumpe"_s, &text);
        // The rectangle surrounds all three lines. Cut to the width of the last one, its lower
        // right corner lies at the end of "pumpe", where the drag has to stop.
        text.setWidth(painter.fontMetrics().horizontalAdvance(u"pumpe"_s));
    }
    ASSERT_TRUE(pdf.Open(dir.Path(u"a.pdf"_s)));
    pdf.resize(850, 850);
    pdf.show();
    QWidget *pages = pdf.findChild<QAbstractScrollArea *>(u"Pages"_s)->viewport();
    // At 100 dots per inch an A4 page is 827 dots wide, so this converts the writer's dots to
    // those of the view.
    const double scale = pages->width() / 827.0; // dots of the page
    QTest::mousePress(pages, Qt::LeftButton, {}, ((text.topLeft() + QPoint(12, 25)) * scale));
    const QPointF end = (text.bottomRight() - QPointF(8, 20)) * scale;
    // Carries the left button as held, which makes the move a drag that goes on from the press
    // above.
    QMouseEvent move(QEvent::MouseMove, end, end, Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(pages, &move);
    // The hyphen at a line's end stays before the capital in "Aus" and goes before the small
    // letter in "pumpe"; both line breaks disappear.
    EXPECT_EQ(pdf.GetSelectedText(), u"Not-Aus, Kühlmittelpumpe"_s);
}

TEST_F(PdfDocument, SaysWhatCannotBeRead)
{
    const ExpectedJavaErrors quiet;
    EXPECT_FALSE(pdf.Open(dir.Write(u"b.pdf"_s, "no document")));
    EXPECT_FALSE(pdf.GetLastError().isEmpty());
    // Reading the error also clears it, so the order of these two lines matters.
    EXPECT_TRUE(pdf.GetLastError().isEmpty());
    EXPECT_FALSE(pdf.SaveLinearized());
    QString message;
    EXPECT_FALSE(pdf.GetAllWords(dir.Path(u"b.txt"_s), {}, message));
    EXPECT_FALSE(message.isEmpty());
    // A failed call leaves a message but no word file.
    EXPECT_EQ(dir.Read(u"b.txt"_s), "<missing>");
}
