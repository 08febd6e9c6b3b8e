#include "documents/pdf_document.h"

#include "support/java_test.h"
#include "support/stored_temp_dir.h"

#include <QPdfWriter>
#include <QProcess>
#include <QScrollBar>
#include <QTest>

namespace
{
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
    for (const bool backwards : {false, false, false, false, true}) {
        EXPECT_TRUE(pdf.Find(u"oil"_s, backwards));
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
        QProcess::execute(u"qpdf"_s, {u"--rotate="_s + turn, dir.Native(u"a.pdf"_s), dir.Native(u"b.pdf"_s)});
        ASSERT_TRUE(pdf.Open(dir.Path(u"b.pdf"_s)));
        pdf.resize(800, 1200);
        pdf.show();
        ASSERT_TRUE(pdf.Find(u"mmmm"_s));
        pdf.grab(); // pages are drawn later
        QTest::qWait(300);
        const QImage seen = pdf.grab().toImage();
        QRect mark, letters;
        for (int y = 0; y < seen.height(); ++y) {
            for (int x = 0; x < seen.width(); ++x) {
                const QColor color = seen.pixelColor(x, y);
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

TEST_F(PdfDocument, SaysWhatCannotBeRead)
{
    const ExpectedJavaErrors quiet;
    EXPECT_FALSE(pdf.Open(dir.Write(u"b.pdf"_s, "no document")));
    EXPECT_FALSE(pdf.GetLastError().isEmpty());
    EXPECT_TRUE(pdf.GetLastError().isEmpty());
    EXPECT_FALSE(pdf.SaveLinearized());
    QString message;
    EXPECT_FALSE(pdf.GetAllWords(dir.Path(u"b.txt"_s), {}, message));
    EXPECT_FALSE(message.isEmpty());
    EXPECT_EQ(dir.Read(u"b.txt"_s), "<missing>");
}
