/*
 * Builds small print layouts in memory, prints them into an engine and compares the texts of the
 * pages. A layout holds sections, these hold pages, and pages hold texts, bands and tables, whose
 * rows come from as many numbers as count says. A test adds objects, sets count and calls Print,
 * which starts a new document each time, so a layout can be changed and printed again. Further
 * tests paint finished pages, or send lists of layouts through a configuration file and compare
 * what comes back.
 */
#include "db/plugin_filter.h"
#include "print/drawing_object.h"
#include "print/page_engine.h"
#include "print/print_forms.h"
#include "print/viewer_print_configs.h"
#include "support/print/number_table.h"
#include "support/print/page_texts.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"

#include <QPainter>

#include <gtest/gtest.h>

#include <set>

namespace
{
struct PrintRun : testing::Test {
    PrintRun()
    {
        RegisterPrintClasses();
        RegisterPrintClass<Layout>(u"Layout"_s);
        RegisterPrintClass<NumberTable>(u"NumberTable"_s);
    }

    // A named page shows its name as its first child, so expected texts begin with it; an unnamed
    // one shows just what a test adds.
    TPrintPage &AddPage(const QString &name = {}) const
    {
        TPrintPage &page = section.AddChild<TPrintPage>();
        page.Name->Value = name;
        if (!name.isEmpty())
            AddText(page, name);
        return page;
    }
    static TPrintDataTextObject &AddText(TPrintConfigBaseObject &parent, const QString &format)
    {
        auto &text = parent.AddChild<TPrintDataTextObject>();
        text.Text->FormatString = format;
        for (const QString &name : {u"Page"_s, u"AllPages"_s}) {
            if (!format.contains(u'%'))
                break;
            TPrintPropertyTextDataField field;
            field.Kind = fkFunction;
            field.Value = name;
            text.Text->Fields.AddField(field);
        }
        return text;
    }
    // With room for so many rows below its header.
    static NumberTable &AddTable(TPrintConfigBaseObject &parent, int rows, int columns = 1)
    {
        constexpr int rowHeight = 100;
        auto &table = parent.AddChild<NumberTable>();
        table.SetColumnCount(columns);
        table.Pos->Position.Height = rowHeight * (rows + 1);
        return table;
    }

    // The texts of each page, pages separated by "|".
    QString Print()
    {
        Numbers data;
        data.count = count;
        data.SetReport(report);
        layout->SetDataObject(&data);
        layout->SetEngine(&engine);
        engine.NewDocument();
        result = layout->PrintObject();
        return GetPageTexts(engine).join(u'|');
    }

    StoredTempDir folder;
    TestReport report;
    TCVVPEngine engine;
    std::unique_ptr<Layout> layout = MakePrintObject<Layout>();
    // Refers into layout and must be declared after it. A test that replaces layout must not use
    // section or AddPage afterwards.
    TPrintSection &section = layout->AddChild<TPrintSection>();
    int count = 0; // of the rows
    bool result = false;
};
} // namespace

TEST_F(PrintRun, GoesOnWithTheFirstPageThatHasSomethingLeft)
{
    count = 7;
    AddTable(AddPage(u"first"_s), 2);
    TPrintPage &next = AddPage(u"next"_s);
    next.UseDataState->Value = true;
    AddTable(next, 3);
    // "-a" is the heading of column a, "1a" its first row. Pages of two rows take 1-2, 3-4, 5-6
    // and 7; then no rows are left for the page with UseDataState, and it is not printed.
    EXPECT_EQ(Print(), u"first -a 1a 2a|first -a 3a 4a|first -a 5a 6a|first -a 7a"_s);
    section.ExchangeChildren(0, 1);
    EXPECT_EQ(Print(), u"next -a 1a 2a 3a|next -a 4a 5a 6a|next -a 7a|first -a"_s);
    EXPECT_TRUE(result);
    EXPECT_EQ(report.text, u"Druck fertig erstellt"_s);
}

TEST_F(PrintRun, EndsWithAMessageWhereThereIsNoRoom)
{
    TPrintPage &page = AddPage(u"text"_s);
    auto &band = page.AddChild<TPrintBand>();
    AddText(band, u"sum"_s);
    band.BandDataControl->Value = TPrintPropertyBandDataControl::AtListEnd;
    band.Pos->Position.AutoHeight = true;
    // More than the height of a page, so the band fits nowhere. The run tries one further page and
    // then ends with a message instead of adding pages for ever.
    band.Pos->Position.MinHeight = 3000;
    EXPECT_EQ(Print(), u"text|text"_s);
    EXPECT_EQ(report.messages.size(), 1);

    // A table that waits for a page with more room than any page has.
    count = 1;
    page.DeleteChild(band);
    report.messages.clear();
    TPrintPosition &position = AddTable(page, 1).Pos->Position;
    position.AutoHeight = true;
    position.MinHeight = 3000;
    position.MaxHeight = 9000;
    EXPECT_EQ(Print(), u"text|text"_s);
    EXPECT_EQ(report.messages.size(), 1);
}

TEST_F(PrintRun, ShowsTheSameRowsInAllColumnsOfAWideTable)
{
    count = 5;
    const auto makeWide = [](NumberTable &table) {
        table.Pos->Position.Width = 1000;
        // Beside the fixed 200 there is room for one column of 600 in a width of 1000, so columns
        // b, c and d need pages of their own.
        for (int column = 0; column < 4; ++column)
            table.SetColumnInfo(column, {.Width = column == 0 ? 200.0 : 600.0, .Fixed = column == 0});
    };
    TPrintPage &first = AddPage();
    first.PrintOnPages->Value = TPrintPropertySatz::FrontPages;
    makeWide(AddTable(first, 3, 4));
    TPrintPage &next = AddPage();
    next.PrintOnPages->Value = TPrintPropertySatz::BackPages;
    makeWide(AddTable(next, 2, 4));
    // The first page settles rows 1 to 3 for all columns. The back page holds two, so column c
    // needs a further page for row 3, which stops there although a front page has room for three.
    // Row 4 comes after column d is done.
    EXPECT_EQ(Print(), u"-a -b 1a 1b 2a 2b 3a 3b|-a -c 1a 1c 2a 2c|-a -c 3a 3c|-a -d 1a 1d 2a 2d|-a -d 3a 3d|"
                       u"-a -b 4a 4b 5a 5b|-a -c 4a 4c 5a 5c|-a -d 4a 4d 5a 5d"_s);
}

TEST_F(PrintRun, LetsALongRowGoOnOnTheNextPage)
{
    static constexpr int lineCount = 50;
    // One row of as many lines as there are data; what does not fit becomes a row of its own.
    class Lines : public NumberTable
    {
    public:
        QString GetClassName() const override { return u"Lines"_s; }
        void FillRows(int kind, TPrintTableObjectRows &rows) override
        {
            QStringList lines;
            // Kind 1 is the row with data. It reaches from the list position up to m_end, which is
            // the first line not in it.
            for (int line = GetListPosition(); kind == 1 && line < m_end; ++line)
                lines << QString::number(line + 1);
            rows.GetCell(0, 0).CellText = lines.join(u"\r\n"_s);
        }
        // Moves on to where the row was cut and lets the next row try to take all the rest: cut
        // after 12 lines, the position goes from 0 to 12 and m_end from 12 back to 50.
        void NextItem() override { SetListPosition(std::exchange(m_end, lineCount)); }
        int GetSubItemCount(int) override { return m_end - GetListPosition(); }
        void SetSubItemLimit(int, int count) override { m_end = GetListPosition() + count; }
        void ClearSubItemLimit(int) override { m_end = lineCount; }

    private:
        int m_end = lineCount;
    };
    count = lineCount;
    auto &table = AddPage().AddChild<Lines>();
    table.SetColumnCount(1);
    table.Pos->Position.Height = 800;
    const QStringList pages = Print().replace(u"\r\n"_s, u" "_s).split(u'|');
    EXPECT_GT(pages.size(), 2);
    QStringList lines;
    for (const QString &page : pages)
        lines << page.simplified().split(u' ');
    ASSERT_EQ(lines.size(), count) << qPrintable(pages.join(u'|'));
    for (int line = 0; line < count; ++line)
        EXPECT_EQ(lines[line], QString::number(line + 1));
    EXPECT_EQ(pages[0].count(u' '), pages[1].count(u' ')) << "a page takes as many as fit";
}

// No page has room for the third row: what follows it is printed nevertheless.
TEST_F(PrintRun, CutsARowThatIsHigherThanThePage)
{
    class HighRow : public NumberTable
    {
    public:
        QString GetClassName() const override { return u"HighRow"_s; }
        void FillRows(int kind, TPrintTableObjectRows &rows) override
        {
            NumberTable::FillRows(kind, rows);
            // The position counts from zero, so this is the third row; sixty line breaks make it
            // higher than the table.
            if (kind == 1 && GetListPosition() == 2)
                rows.GetCell(0, 0).CellText += QString(u"\r\n"_s).repeated(60);
        }
    };
    count = 5;
    const auto addTable = [](TPrintPage &page, int height) {
        auto &table = page.AddChild<HighRow>();
        table.SetColumnCount(1);
        table.Pos->Position.Height = height;
    };
    addTable(AddPage(), 600);
    // Row 3 does not fit below row 2 and not on an empty page either, which leaves a page with
    // just the heading. After that it is cut, with one message, and rows 4 and 5 follow.
    EXPECT_EQ(Print().remove(u"\r\n"_s), u"-a 1a 2a|-a|-a 3a|-a 4a 5a"_s);
    EXPECT_EQ(report.messages.size(), 1);

    // Another page that has more room takes it whole.
    report.messages.clear();
    addTable(AddPage(), 9000);
    EXPECT_EQ(Print().remove(u"\r\n"_s), u"-a 1a 2a|-a|-a 3a 4a 5a"_s);
}

TEST_F(PrintRun, KeepsAnUnwantedLastPageWhenNoOtherTakesItsRows)
{
    count = 3;
    TPrintPage &page = AddPage();
    page.NotPrintAsEndPage->Value = TPrintPropertyPageNotPrintAsEndPage::NotAsFrontPage;
    AddTable(page, 3);
    EXPECT_EQ(Print(), u"-a 1a 2a 3a"_s);
    AddTable(AddPage(u"other"_s), 3);
    // As the single page it had to be printed in spite of its setting, or the rows would have been
    // lost; now the other page takes them.
    EXPECT_EQ(Print(), u"other -a 1a 2a 3a"_s);
}

TEST_F(PrintRun, ShowsPageNumbersWhereTheirBandIsPrinted)
{
    count = 5;
    TPrintPage &page = AddPage();
    AddTable(page, 2);
    auto &band = page.AddChild<TPrintBand>();
    band.BandDataControl->Value = TPrintPropertyBandDataControl::AtListEnd;
    AddText(band, u"end: %1/%2"_s);
    AddText(page, u"%1/%2"_s);
    // The total already stands on the first page, although it is not known before the last row is
    // placed. The text in the band appears where the list ends, on page 3.
    EXPECT_EQ(Print(), u"-a 1a 2a 1/3|-a 3a 4a 2/3|-a 5a end: 3/3 3/3"_s);
}

TEST_F(PrintRun, LeavesOutWhatAFilterRejectsWithAllThatIsInIt)
{
    count = 3;
    auto &band = AddPage(u"page"_s).AddChild<TPrintBand>();
    AddText(band, u"text"_s);
    AddText(band, u"%1"_s);
    AddTable(band, 1);
    TPrintPropertyTextDataField field;
    field.Value = u"a"_s;
    // The condition reads a = b once the next line has changed the copied field, and it does not
    // hold. The table's three rows then stay unprinted, yet the run must end after one page.
    band.Filter->Items = {field, TPrintPropertyRowFilter::TPrintPropertyRowFilterOperator{u"="_s}, field};
    std::get<TPrintPropertyTextDataField>(band.Filter->Items[2]).Value = u"b"_s;
    EXPECT_EQ(Print(), u"page"_s);
    EXPECT_TRUE(report.messages.isEmpty());
}

TEST_F(PrintRun, FillsBrochuresUpToWholeSheets)
{
    for (int i = 1; i <= 5; ++i)
        AddPage(QString::number(i));
    TPrintPage &filler = AddPage(u"filler"_s);
    filler.BroschuerenFuellseite->Value.Active = true;
    EXPECT_EQ(Print(), u"1|2|3|4|5|filler|filler|filler"_s);
    // Removes the name text that AddPage put in; a filler without content still counts as a page,
    // so five pages again become eight.
    filler.DeleteChild(filler.GetChild(0));
    EXPECT_EQ(Print(), u"1|2|3|4|5|||"_s) << "blank ones as well";
}

TEST_F(PrintRun, LaysLargePagesAtTheEnd)
{
    AddPage(u"1"_s).PageAtEnd->Value = TPageAtEndObject::MovesToEnd;
    TPrintPage &second = AddPage(u"2"_s);
    second.PageAtEnd->Value = TPageAtEndObject::LeavesPlaceholder;
    second.PageSize->PageSize.SetPageType(TPageSizeValue::A3);
    AddPage(u"3"_s);
    auto mark = std::make_unique<TCVVPBookMark>();
    // Page counts from zero: 1 is the second page, which ends up at index 3, behind the
    // placeholder, page 3 and page 1. The entry has to follow the page itself, not its
    // placeholder.
    mark->Page = 1;
    TCVVPBookMark &toSecond = engine.GetBookMarks().AddChild(std::move(mark));
    EXPECT_EQ(Print(), u"Platzhalter für 2\r\nSeite 2|3|1|2"_s);
    EXPECT_EQ(toSecond.Page, 3);
    // GetPageSetup counts from one, so this is the placeholder; it has the height of an ordinary
    // page rather than that of A3.
    EXPECT_EQ(engine.GetPageSetup(1).Height, 2970);

    // The sides of a sheet stay together and have one size.
    layout->Duplex->Value = true;
    EXPECT_EQ(Print().section(u'|', 2), u"3||1|2"_s);
    // Pages 1 and 2 are the two sides of one sheet at the end, so page 1 takes on the width that
    // page 2 needs.
    EXPECT_EQ(engine.GetPageSetup(5).Width, engine.GetPageSetup(6).Width);
    // The last sheet has nothing on its back, of which nothing can be said.
    AddPage(u"4"_s);
    AddPage(u"5"_s).PageAtEnd->Value = TPageAtEndObject::LeavesPlaceholder;
    EXPECT_EQ(Print().section(u'|', 4), u"Platzhalter für 5\r\nSeite 5||1|2|5|"_s);
}

TEST_F(PrintRun, EndsWhenItIsCancelledAndTakesItsSettingsBack)
{
    // Static, because a local class cannot use the ordinary variables of the function around it;
    // hence they are reset below for a repeated run.
    static bool isActive;
    static int calls;
    isActive = false;
    calls = 0;
    struct Customer : TBaseFilterWrapper {
        QStringList GetPrintPropertyNames(const QString &) override { return {u"Own"_s}; }
        void TransferProperty(const QString &, TVakMemoryConfig &, const QString &,
                              TransferDirection direction) override
        {
            isActive = direction == tdBeforePrint;
            ++calls;
        }
    };
    RegisterFilterWrapperClass([] { return std::make_unique<Customer>(); });
    InstallPluginFilter([] { return nullptr; });
    const auto removeCustomer = qScopeGuard(RemovePluginFilter);
    // Built after the filter class is registered, unlike that of the fixture. The old layout is
    // destroyed here and its section with it, so the new one gets a section of its own.
    layout = MakePrintObject<Layout>();
    count = 100'000;
    AddTable(layout->AddChild<TPrintSection>().AddChild<TPrintPage>(), 10);
    report.onShow = [this] {
        if (engine.GetPageCount() > 1)
            report.Cancel();
    };
    Print();
    EXPECT_FALSE(result);
    EXPECT_NE(report.text, u"Druck fertig erstellt"_s);
    // One transfer before printing and one after it, so the setting is taken back although the run
    // was cancelled.
    EXPECT_EQ(calls, 2);
    EXPECT_FALSE(isActive);
}

TEST_F(PrintRun, LetsTheDotsOfAllLinesStandBelowEachOther)
{
    constexpr int step = 15;
    TPrintPage &page = AddPage();
    for (const quint8 alignment : {0, 2}) {
        TPrintDataTextObject &text = AddText(page, u"Öl"_s);
        text.Pos->Position.X = 102 + alignment;
        text.Align->Alignment = alignment;
        text.FillChar->Value.Active = true;
        text.FillChar->Value.Spacing = step;
    }
    Print();
    std::set<int> places;
    for (const auto &object : engine.GetPage(0)->Objects) {
        const PrintText &text = dynamic_cast<const TVPEWideStringTextObject &>(*object).Text;
        if (text.text == u"."_s)
            places.insert(int(text.box.center().x()) % step);
    }
    // The centres of the dots lie on multiples of the step, counted from zero and not from the
    // text: 105 and 120 fit whether a text begins at 102 or at 104. Without dots the set would be
    // empty, and the test would fail as well.
    EXPECT_EQ(places, std::set<int>{0});

    for (TPrintDataTextObject *text : page.ChildrenOfClass<TPrintDataTextObject>())
        text->FillChar->Value.Spacing = 0.4;
    EXPECT_EQ(Print(), u"Öl Öl"_s);
}

TEST_F(PrintRun, FitsDrawingsIntoTheirBoxes)
{
    // In a box of 1000 by 1000, fitting doubles 500 by 200 to 1000 by 400, and centred it begins
    // at (1000 - 400) / 2 = 300. A drawing of 3000 by 1000 is reduced even without fitting, to 333
    // high, and at the bottom it begins at 667. With turning, 200 by 500 comes out as 500 by 200.
    const struct {
        QSize size;
        bool fit;
        bool turn;
        quint8 alignment;
        QRect place;
    } cases[] = {{{500, 200}, false, false, 0, {0, 0, 500, 200}},
                 {{500, 200}, true, false, 4, {0, 300, 1000, 400}},
                 {{3000, 1000}, false, false, 8, {0, 667, 1000, 333}},
                 {{500, 200}, false, true, 2, {500, 0, 500, 200}},
                 {{200, 500}, false, true, 2, {500, 0, 500, 200}}};
    auto &drawing = AddPage().AddChild<TPrintStaticDrawingObject>();
    drawing.Pos->Position = {.Width = 1000, .Height = 1000};
    for (const auto &c : cases) {
        const QString name = u"%1x%2.png"_s.arg(c.size.width()).arg(c.size.height());
        QImage image(c.size, QImage::Format_RGB32);
        image.fill(Qt::red);
        ASSERT_TRUE(image.save(folder.Native(name)));
        drawing.FileName->FileName = folder.Path(name);
        drawing.Scale->Value = c.fit;
        drawing.Turn->Value = c.turn;
        drawing.Align->Alignment = c.alignment;
        Print();
        const auto &picture = dynamic_cast<const TVPEPictureObject &>(*engine.GetPage(0)->Objects.at(0));
        EXPECT_EQ(QRect(picture.Left, picture.Top, picture.Width, picture.Height), c.place) << qPrintable(name);
    }
    drawing.FileName->FileName = folder.Path(u"missing.png"_s);
    EXPECT_TRUE(Print().startsWith(u"Zeichnung "_s));
}

// A book has hundreds of them, each of which is large as a picture.
TEST_F(PrintRun, DrawsDrawingsWhenTheirPageIsPainted)
{
    QImage image(400, 200, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter(&image).fillRect(0, 0, 100, 50, Qt::red);
    int drawn = 0;
    PrintForms::Current().measureDrawing = [&](const QString &, const QSize &) { return image.size(); };
    QSize pixels;
    const auto draw = [&](const QString &, const QSize &size) { return ++drawn, pixels = size, image; };
    PrintForms::Current().drawDrawing = draw;
    // The callbacks refer to local variables, so they must be gone before these are, even when the
    // test ends early.
    const auto forget = qScopeGuard([] { PrintForms::Current() = {}; });
    auto &drawing = AddPage().AddChild<TPrintStaticDrawingObject>();
    drawing.FileName->FileName = folder.Write(u"a.svg"_s);
    drawing.Turn->Value = true;
    // Red is the upper left corner of the image. In the upright box the image is turned to the
    // left, which brings that corner to the lower left, around (20, 350).
    const std::pair<QSizeF, QPoint> cases[] = {{{400, 200}, {50, 20}}, {{200, 400}, {20, 350}}};
    for (const auto &[box, red] : cases) {
        drawing.Pos->Position = {.Width = box.width(), .Height = box.height()};
        Print();
        EXPECT_EQ(std::exchange(drawn, 0), 0);
        QImage page(500, 500, QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter painter(&page);
        PrintPictures pictures;
        // At 254 dots an inch a pixel is a tenth of a millimetre, so lengths in the layout are
        // pixels here.
        PrintCanvas canvas(painter, pictures, 254, 254);
        engine.PaintPage(0, canvas);
        engine.PaintPage(0, canvas);
        // Painting twice draws once, because pictures keeps the image; the exchange sets the
        // counter back for the next case.
        EXPECT_EQ(std::exchange(drawn, 0), 1);
        EXPECT_EQ(page.pixelColor(red), Qt::red);
        // 400 tenths of a millimetre are 40 / 25.4 * 300 = 472 dots. The upright box asks for the
        // same size, as the image is turned afterwards.
        EXPECT_EQ(pixels, QSize(472, 236)) << "at 300 dots an inch";
        // One that cannot be drawn after all is named.
        PrintForms::Current().drawDrawing = [&](const QString &, const QSize &) -> QImage { throw CVException({}); };
        QStringList failures;
        PrintPictures others;
        PrintCanvas failing(painter, others, 254, 254);
        failing.OnFailure = [&](const QString &message) { failures << message; };
        engine.PaintPage(0, failing);
        EXPECT_TRUE(failures.size() == 1 && failures[0].contains("a.svg"_L1)) << qPrintable(failures.join(u'\n'));
        PrintForms::Current().drawDrawing = draw;
    }
}

TEST_F(PrintRun, LayoutsAreStoredWholeOrNotAtAll)
{
    struct Broken : TPrintPage {
        void SaveToConfig(TVakConfig &, const QString &) const override { throw CVException(u"broken"_s); }
    };
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    const auto list = MakePrintObject<TPrintConfigList>();
    for (const QString &name : {u"b"_s, u"A"_s}) {
        auto &stored = list->AddChild<Layout>();
        stored.Name->Value = name;
        TPrintPage &page = stored.AddChild<TPrintSection>().AddChild<TPrintPage>();
        AddTable(page, 4, 5).SetColumnInfo(2, {.Width = 123, .DynamicSize = true});
        AddText(page.AddChild<TPrintBand>(), name);
    }
    list->SaveList(config);
    EXPECT_EQ(config.ReadString(u"PRINT\\Objects\\o1\\Name"_s), u"A"_s);

    const auto loaded = MakePrintObject<TPrintConfigList>();
    loaded->LoadList(config);
    const auto *table = dynamic_cast<NumberTable *>(&loaded->GetChild(1).GetChild(0).GetChild(0).GetChild(0));
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 5);
    EXPECT_EQ(table->GetColumnWidth(2), 123);
    loaded->SaveList(config);
    const auto again = MakePrintObject<TPrintConfigList>();
    again->LoadList(config);
    EXPECT_TRUE(again->IsEqual(*loaded));

    list->DeleteChild(list->GetChild(0));
    list->GetChild(0).GetChild(0).AddChild<Broken>();
    // The list now has one layout, and saving it throws in the middle. The two layouts of the
    // earlier save must still be there, so nothing of the failed one may have replaced them.
    EXPECT_THROW(list->SaveList(config), CVException);
    loaded->LoadList(config);
    EXPECT_EQ(loaded->GetConfigCount(), 2);
}

TEST_F(PrintRun, TwoWhoEditLayoutsKeepWhatBothHaveDone)
{
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    const auto list = MakePrintObject<TPrintConfigList>();
    for (const char *name : {"both", "hers", "his", "theirs"})
        list->AddChild<Layout>().Name->Value = QLatin1StringView(name);
    list->SaveList(config);
    TVakConfigExe otherProgram;
    otherProgram.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);

    const auto his = MakePrintObject<TPrintConfigList>();
    const auto hers = MakePrintObject<TPrintConfigList>();
    // Both read the same state before either saves, so his later save meets a file that he has not
    // seen.
    his->LoadToEdit(config);
    hers->LoadToEdit(otherProgram);
    const auto change = [](TPrintConfigList &layouts, const QString &name) {
        layouts.FindConfig(name)->AddChild<TPrintSection>().AddChild<TPrintPage>();
    };
    change(*hers, u"hers"_s);
    hers->FindConfig(u"both"_s)->Name->Value = u"both, hers"_s;
    hers->AddChild<Layout>().Name->Value = u"new"_s;
    hers->SaveEdits(otherProgram);
    change(*his, u"his"_s);
    change(*his, u"both"_s);
    his->DeleteChild(*his->FindConfig(u"theirs"_s));
    his->SaveEdits(config);

    list->LoadList(config);
    QStringList names;
    for (int i = 0; i < list->GetConfigCount(); ++i)
        names << list->GetConfigItem(i).Name->Value + QString(list->GetConfigItem(i).GetChildCount(), u'+');
    // He changed what she had renamed, so both versions stay: his under the old name, hers under
    // the new one. His deletion of "theirs" holds, as she had not touched it, and her new layout
    // survives his save. A plus stands for a section.
    EXPECT_EQ(names, (QStringList{u"both+"_s, u"both, hers"_s, u"hers+"_s, u"his+"_s, u"new"_s}));
}

TEST_F(PrintRun, PagesWithoutASizeOfTheirOwnHaveThatOfTheLayout)
{
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    const auto list = MakePrintObject<TPrintConfigList>();
    auto &layout = list->AddChild<Layout>();
    layout.PageSize->PageSize.SetPageType(TPageSizeValue::Custom);
    layout.PageSize->PageSize.SetWidth(1500);
    layout.PageSize->PageSize.SetHeight(1900);
    layout.AddChild<TPrintSection>().AddChild<TPrintPage>();
    list->SaveList(config);
    list->LoadList(config);
    // The page was given no size, so after loading the 1500 by 1900 must come from its layout.
    const auto &page = dynamic_cast<const TPrintPage &>(list->GetChild(0).GetChild(0).GetChild(0));
    EXPECT_EQ(page.PageSize->PageSize, list->GetConfigItem(0).PageSize->PageSize);
}

TEST(ViewerPrintConfigs, AreForTheKindsOfAssembliesThatTheyName)
{
    const StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    config.WriteString(u"Plugin\\PrintCatalogViewer\\Data\\Old\\Config"_s, u"all"_s);
    TViewerPrintConfig configs;
    configs.LoadFromConfig(config);
    ASSERT_EQ(configs.Items.size(), 1U);
    configs.Items.push_back(
        {.Config = u"some"_s, .LangOpt = 2, .ControlFile = folder.Path(u"c.hdr"_s), .ModulTypes = {u"A"_s, {}}});
    configs.SaveToConfig(config);

    EXPECT_EQ(config.ReadSubKeys(u"Plugin\\PrintCatalogViewer\\Data"_s), (QStringList{u"Elem0"_s, u"Elem1"_s}));
    // Stored relative to the folder of the configuration file; loading makes a full path of it
    // again.
    EXPECT_EQ(config.ReadString(u"Plugin\\PrintCatalogViewer\\Data\\Elem1\\ControlFile"_s), u"c.hdr"_s);
    configs.LoadFromConfig(config);
    const TViewerPrintConfigElem &some = configs.Items[1];
    // An entry without a list of kinds also holds for B. One with a list rejects what is not in
    // it, and the empty kind can be listed too, shown as "(leer)".
    EXPECT_TRUE(configs.Items[0].IsActiveForType(u"B"_s));
    EXPECT_FALSE(some.IsActiveForType(u"B"_s));
    EXPECT_TRUE(some.IsActiveForType({}));
    EXPECT_EQ(some.GetModulTypesText(), u"A,(leer)"_s);
    EXPECT_EQ(some.ControlFile, folder.Path(u"c.hdr"_s));
}
