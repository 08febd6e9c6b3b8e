/*
 * Prints whole catalogues and single parts lists from a sample database and compares the texts
 * found on each page. A test builds its layout from sections, pages, texts and tables, then a
 * fixture attaches a data object and the engine, prints, and reads the pages back as one string
 * each. The layout outlives a run, so a test can change a setting or a record and print again to
 * see the difference. Other tests look at sorting, at the splitting of entries and at storing
 * layouts in the configuration.
 */
#include "catalogprint/catalogue_config.h"
#include "catalogprint/control_sections.h"
#include "catalogprint/index_tables.h"
#include "catalogprint/orders/order_print_objects.h"
#include "catalogprint/page_index.h"
#include "catalogprint/parts_list_pictures.h"
#include "catalogprint/parts_list_sections.h"
#include "catalogprint/parts_list_table.h"
#include "catalogprint/viewer_parts_list_objects.h"

#include "db/field_types.h"
#include "imaging/png_picture.h"
#include "print/page_engine.h"
#include "print/print_forms.h"
#include "print/text_object.h"
#include "support/catalogue/test_catalogue.h"
#include "support/print/page_texts.h"
#include "support/test_report.h"

#include <QRegularExpression>

#include <gtest/gtest.h>

namespace
{
// Holds a catalogue layout with one assembly section, and in it one type section for BAUGRUPPE
// that has no page yet. Each test adds the pages it needs, so nothing is printed for assemblies
// until it does.
struct CataloguePrintRun : testing::Test {
    CataloguePrintRun()
    {
        RegisterPrintClasses();
        RegisterCataloguePrintClasses();
        vis.Init(&catalogue.config, &catalogue.database);
        config->SetConfig(catalogue.config);
        type.EbenenTyp->Value = u"BAUGRUPPE"_s;
        // Each drawing counts as 10 by 10, so layouts with drawings do not depend on real image
        // files. A test can put its own function here.
        PrintForms::Current().measureDrawing = [](const QString &, const QSize &) { return QSize(10, 10); };
    }
    // The forms are shared by the whole process. Resetting them keeps a replaced measureDrawing,
    // such as the one that throws, from reaching the next test.
    ~CataloguePrintRun() override { PrintForms::Current() = {}; }

    static TPrintPropertyTextDataField Field(const QString &name)
    {
        TPrintPropertyTextDataField field;
        // The dot decides the kind: KATALOG.K_POS is read from the database, while Page or
        // Chapters is worked out by the print.
        field.Kind = name.contains(u'.') ? fkDatabaseField : fkFunction;
        field.Value = name;
        return field;
    }
    static void SetText(TPrintPropertyTextData &text, const QString &format, const QStringList &fields)
    {
        text.FormatString = format;
        for (const QString &field : fields)
            text.Fields.AddField(Field(field));
    }
    static void AddText(TPrintConfigBaseObject &page, const QString &format, const QStringList &fields)
    {
        SetText(*page.AddChild<TPrintDataTextObject>().Text, format, fields);
    }
    // Makes one column for each field and puts the field into data row 0 as the whole text of its
    // cell. Further rows, headers and filters are left to the caller.
    template <typename Table>
    static Table &AddTable(TPrintConfigBaseObject &page, const QStringList &fields)
    {
        auto &table = page.AddChild<Table>();
        table.SetColumnCount(int(fields.size()));
        for (int column = 0; column < fields.size(); ++column)
            SetText(*table.GetDataRows().GetCell(column, 0).Text, u"%1"_s, {fields[column]});
        return table;
    }

    // Prints everything below root and returns one string per page. It can be called repeatedly:
    // each call makes fresh data from the current state of the database and starts a new document,
    // so pages of an earlier run do not show up in the result.
    QStringList Print(const VersionedKey &root)
    {
        TPrintDataObjectCatalog data({.dbs = &catalogue.database, .visObject = &vis});
        data.Root = root;
        data.UseDisplayFilter = true;
        data.SetPrintLanguages({u"EN"_s, u"DE"_s});
        data.SetReport(report);
        config->SetDataObject(&data);
        config->SetEngine(&engine);
        engine.NewDocument();
        config->PrintObject();
        // The data object ends with this function while config lives on, so it has to be detached
        // first. The page texts come from the engine and do not need it.
        config->SetDataObject(nullptr);
        return GetPageTexts(engine);
    }
    // Walks the bookmark tree depth first and writes one line for each mark, with a dot per level
    // in front and the page number behind. A child of the first mark on page 2 becomes ".HY-110
    // (Gear pump 11 cm³) 2".
    QStringList Bookmarks(const TCVVPBookMark &mark, int level = 0) const
    {
        QStringList lines;
        for (int i = 0; i < mark.GetCount(); ++i) {
            const TCVVPBookMark &child = mark.GetChild(i);
            lines << QString(level, u'.') + child.Caption + u' ' + QString::number(child.Page);
            lines << Bookmarks(child, level + 1);
        }
        return lines;
    }

    SampleCatalogue catalogue;
    TVisObject vis;
    TestReport report;
    TCVVPEngine engine;
    std::unique_ptr<TPrintConfig> config = MakePrintObject<TPrintConfig>();
    // Both references point into the tree that config owns. They are declared after it because
    // their initialisers add to it, and they must not be used once config has freed its children.
    TPrintStkLstSection &assemblies = config->AddChild<TPrintStkLstSection>();
    TPrintStkLstTypSection &type = assemblies.AddChild<TPrintStkLstTypSection>();
};

// The parts list that is open in the viewer, with a drawing and a table on each page.
struct ViewerPartsListRun : CataloguePrintRun {
    ViewerPartsListRun()
    {
        layout->SetConfig(catalogue.config);
        section.EbenenTyp->Value = u"BAUGRUPPE"_s;
        page.AddChild<TPrintViewerDrawingObject>();
        AddText(page, u"sheet %1:"_s, {u"IMAGES.I_BLATT"_s});
        AddTable<TPrintViewerStkLstObject>(page, {u"KATALOG.K_POS"_s});
    }

    QStringList PrintList(const VersionedKey &assembly,
                          const std::function<void(TPrintDataObjectStkListe &data)> &choose = {})
    {
        // The path names the machine KM.10 above the assembly, since the viewer reaches a list by
        // a way through the catalogue and not by its key alone.
        TPrintDataObjectStkListe data({.dbs = &catalogue.database, .visObject = &vis});
        data.Module = assembly;
        data.Path.AddModuleId({u"KM.10"_s});
        data.Path.AddModuleId(assembly);
        data.Language = u"DE"_s;
        data.PropertyLanguage = u"EN"_s;
        // Runs after the defaults are set and before the layout sees the data, so a test can
        // override each of them.
        if (choose)
            choose(data);
        layout->SetDataObject(&data);
        layout->SetEngine(&engine);
        engine.NewDocument();
        layout->PrintObject();
        layout->SetDataObject(nullptr);
        return GetPageTexts(engine);
    }

    std::unique_ptr<TPrintConfigStkListe> layout = MakePrintObject<TPrintConfigStkListe>();
    // A section without a type or a page stands in front of the one that fits. Pages come out only
    // if the print gets past it.
    TPrintDataObjectStkListeViewerSection &other = layout->AddChild<TPrintDataObjectStkListeViewerSection>();
    TPrintDataObjectStkListeViewerSection &section = layout->AddChild<TPrintDataObjectStkListeViewerSection>();
    TPrintPage &page = section.AddChild<TPrintPage>();
};
} // namespace

// The contents list the pages and chapters on which the assemblies and keywords are; so do the bookmarks.
TEST_F(CataloguePrintRun, RefersToTheRightPages)
{
    auto &contents = config->AddChild<TPrintSection>();
    // The assembly section was there first, at index 0, and the contents were added at index 1.
    // Swapping them puts the contents on page 1, ahead of the pages they refer to.
    config->ExchangeChildren(0, 1);
    AddTable<TPrintInhaltObject>(contents.AddChild<TPrintPage>(), {u"Chapters"_s, u"KATALOG.K_SACH"_s, u"Page"_s});
    auto &index = config->AddChild<TPrintSection>();
    AddTable<TPrintStichWortObject>(index.AddChild<TPrintPage>(), {u"KATALOG.K_MATNR"_s, u"Page"_s});
    auto &page = type.AddChild<TPrintPage>();
    AddText(page, u"[%1 %2/%3 %4]"_s, {u"KATALOG.K_SACH"_s, u"Page"_s, u"AllPages"_s, u"Chapters"_s});
    AddTable<TPrintStkLstObject>(page, {u"KATALOG.K_MATNR"_s, u"Page"_s});
    // Groups the keywords by part number, so that a part used in several lists has one entry that
    // collects its pages.
    config->StichWortGrouping->Value.Enabled = true;
    TPrintPropertyTextDataField part = Field(u"KATALOG.K_MATNR"_s);
    config->StichWortGrouping->Fields.Fields.AddField(part);
    config->PDFBookMarks->Clear();
    // Books also lead to what a part's row names.
    catalogue.database.UpdateRecord(RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"HY-100"_s, u"HY-110"_s},
                                    {{u"K_ART"_s, u"1"_s}}, nullptr);

    const QStringList pages = Print({u"HY-100"_s});
    // After the three names come "2", "1 3" and "2 4": HY-100 has no chapter and is on page 2,
    // HY-110 is chapter 1 on page 3, HY-120 is chapter 2 on page 4.
    EXPECT_EQ(pages.value(0), u"HY-100 HY-110 HY-120 2 1 3 2 4"_s);
    // The list of HY-100 shows a page just for the two rows that are assemblies, 3 and 4. The
    // bracket reads page 2 of 5 with an empty chapter, as the root has none.
    EXPECT_EQ(pages.value(1), u"HY-110 HY-120 2010100 2010200 2010300 2010400 3 4 [HY-100 2/5 ]"_s);
    EXPECT_TRUE(pages.value(3).endsWith(u"[HY-120 4/5 2]"_s)) << qPrintable(pages.value(3));
    // A part of both lists.
    EXPECT_TRUE(pages.value(4).contains(u"HY-110 2 "_s)) << qPrintable(pages.value(4));
    // Bookmarks count pages from 0, unlike the printed numbers: HY-100 says 2 on its page and has
    // the bookmark 1.
    EXPECT_EQ(Bookmarks(engine.GetBookMarks()),
              QStringList({u"HY-100 (Hydraulic system) 1"_s, u".HY-110 (Gear pump 11 cm³) 2"_s,
                           u".HY-120 (Control valve) 3"_s}));

    // Pages that fold out lie at the end. They keep their numbers, and bookmarks open them there.
    page.PageAtEnd->Value = TPageAtEndObject::LeavesPlaceholder;
    const QStringList folded = Print({u"HY-100"_s});
    EXPECT_EQ(folded.value(0), pages.value(0));
    // A placeholder with the old page number stays where the page would have been.
    EXPECT_TRUE(folded.value(2).endsWith(u"\r\n3"_s)) << qPrintable(folded.value(2));
    EXPECT_EQ(folded.value(4), pages.value(4));
    // The contents, three placeholders and the keyword index take up indexes 0 to 4, so the three
    // real pages follow at 5, 6 and 7. HY-120 is the third of them, hence its bookmark 7 below.
    EXPECT_EQ(folded.mid(5), pages.mid(1, 3));
    EXPECT_EQ(Bookmarks(engine.GetBookMarks()).last(), u".HY-120 (Control valve) 7"_s);
}

// Two equal neighbours, each with the same assembly in it.
TEST_F(CataloguePrintRun, LeadsToEachPlaceOfARepeatedAssembly)
{
    AddText(type.AddChild<TPrintPage>(), u"%1"_s, {u"KATALOG.K_SACH"_s});
    TVakDbs &database = catalogue.database;
    const QStringList place = {u"K_VARI"_s, u"K_SACH"_s};
    const TVakRecord values[] = {{{u"K_VARI"_s, u"HY-110"_s}, {u"K_SACH"_s, u"HY-120"_s}},
                                 {{u"K_VARI"_s, u"HY-100"_s}, {u"K_SACH"_s, u"HY-110"_s}}};
    // Both source rows are read from HY-100. The first is copied into HY-110, which then contains
    // HY-120; the second stays in HY-100, which then contains HY-110 twice. The number 00099 sets
    // the copies apart from the rows they came from.
    for (const TVakRecord &copied : values) {
        TVakRecord row;
        ASSERT_TRUE(database.GetRecord(row, u"KATALOG"_s, place, {u"HY-100"_s, copied.Value(u"K_SACH"_s)}));
        row.SetValue(u"K_VARI"_s, copied.Value(u"K_VARI"_s));
        row.SetValue(u"K_LFDNR"_s, u"00099"_s);
        database.InsertRecord(u"KATALOG"_s, row, nullptr);
    }
    // Has to follow the loop, which still reads this row. From here on HY-120 is reached through
    // HY-110 alone.
    database.DeleteRecords(u"KATALOG"_s, place, {u"HY-100"_s, u"HY-120"_s});
    // Both settings are needed here: one lets the pages of an assembly be printed again, the other
    // lets the contents list it again.
    config->RepeatBaugruppen->Value = config->RepeatBaugruppenInInhalt->Value = true;
    config->PDFBookMarks->Clear();
    const auto print = [&] {
        Print({u"HY-100"_s});
        // Cuts the names in brackets out of the captions, so that ".HY-110 (Gear pump 11 cm³) 1"
        // becomes ".HY-110 1".
        return Bookmarks(engine.GetBookMarks()).replaceInStrings(QRegularExpression(u" \\(.*\\)"_s), {}).join(u'|');
    };
    // There is no contents section, so HY-100 starts at 0. Each HY-110 leads to a page of its own,
    // 1 and 3, and each HY-120 to the page right after it.
    EXPECT_EQ(print(), u"HY-100 0|.HY-110 1|..HY-120 2|.HY-110 3|..HY-120 4"_s);
    // What the contents hide has no bookmark, wherever it stands.
    config->NichtAufzuloesendeTypen->Filters.push_back(
        {.Value = catalogue.database.GetBaugruppenEbene({u"HY-100"_s}), .HideModule = true});
    EXPECT_EQ(print(), QString());
}

TEST_F(CataloguePrintRun, TakesEachAssemblyWhereTheRulesAllowIt)
{
    AddText(type.AddChild<TPrintPage>(), u"%1 %2"_s, {u"KATALOG.K_SACH"_s, u"Chapters"_s});
    // An assembly that contains itself ends there.
    TVakRecord loop;
    // One existing row serves as the pattern for two loops. The first puts HY-100 back into
    // HY-110, a loop over two levels; the second puts HY-110 directly into itself.
    ASSERT_TRUE(
        catalogue.database.GetRecord(loop, u"KATALOG"_s, {u"K_VARI"_s, u"K_SACH"_s}, {u"HY-100"_s, u"HY-110"_s}));
    loop.SetValue(u"K_VARI"_s, u"HY-110"_s);
    loop.SetValue(u"K_SACH"_s, u"HY-100"_s);
    loop.SetValue(u"K_LFDNR"_s, u"00099"_s);
    catalogue.database.InsertRecord(u"KATALOG"_s, loop, nullptr);
    loop.SetValue(u"K_SACH"_s, u"HY-110"_s);
    loop.SetValue(u"K_LFDNR"_s, u"00098"_s);
    catalogue.database.InsertRecord(u"KATALOG"_s, loop, nullptr);

    const auto printed = [&] { return Print({u"KT"_s}).join(u'|'); };
    // Chapters follow the nesting: MO-110 is the first assembly in the first assembly of KM.10, so
    // 1.1.1. The root has no chapter, which leaves a space after KT. HY-110 appears once, without
    // anything below it, although it now contains HY-100 and itself.
    EXPECT_EQ(printed(), u"KT |KM.10 1|MO-100 1.1|MO-110 1.1.1|MO-120 1.1.2|HY-100 1.2|HY-110 1.2.1|HY-120 1.2.2|"
                         u"FA-200 1.3|KA-100 1.4|KB-100 1.5"_s);
    // The rule for the root leaves others without a type.
    std::vector<TPrintPropertyModuleFilterListElement> &rules = config->NichtAufzuloesendeTypen->Filters;
    // This rule has no Value. KB-100 loses its type in the next step, yet it must not fall under
    // the rule and still prints as 1.5.
    rules.push_back({.HideModule = true, .HideChilds = false});
    // The row in which K_VARI and K_SACH are equal belongs to the assembly itself, so this empties
    // the type of KB-100 and not that of a part in it.
    catalogue.database.UpdateRecord(u"KATALOG"_s, {u"K_VARI"_s, u"K_SACH"_s}, {u"KB-100"_s, u"KB-100"_s},
                                    {{u"K_EBENE"_s, {}}}, nullptr);
    EXPECT_TRUE(printed().endsWith(u"|KB-100 1.5"_s)) << qPrintable(printed());
    // A hidden type leaves its chapter to those below it.
    rules.push_back({.Value = u"MASCHINE"_s, .HideModule = true, .HideChilds = false});
    // KM.10 is gone and its chapter level with it: MO-100 moves from 1.1 to 1, and MO-110 from
    // 1.1.1 to 1.1.
    EXPECT_TRUE(printed().startsWith(u"KT |MO-100 1|MO-110 1.1|"_s)) << qPrintable(printed());
    // HideChilds makes the difference to the rule before: everything below the hidden type goes
    // too, and as this takes in the root, no page is left.
    rules.push_back({.Value = u"STRUKTUR"_s, .HideModule = true, .HideChilds = true});
    EXPECT_EQ(printed(), QString());
}

TEST_F(CataloguePrintRun, PrintsEachSheetWithItsEntries)
{
    // Divides the entries among the drawings by the sheet number in K_BLATT.
    type.UseImageIndex->Value = {
        .Enabled = true, .Typ = TUseImageIndexValue::BySheetIndex, .Field = u"KATALOG.K_BLATT"_s};
    config->NichtAufzuloesendeTypen->Filters.push_back(
        {.FilterFunction = TPrintPropertyModuleFilterListElement::WithoutEntries, .HideModule = true});
    auto &page = type.AddChild<TPrintPage>();
    AddText(page, u"sheet %1:"_s, {u"IMAGES.I_BLATT"_s});
    AddTable<TPrintStkLstObject>(page, {u"KATALOG.K_POS"_s});
    // MO-100 has two sheets, with positions 1 to 6 on the first and 7 to 9 on the second.
    // Positions 3 and 8 have two rows each. Pages of the assemblies inside MO-100 follow, so just
    // the first two are compared.
    EXPECT_EQ(Print({u"MO-100"_s}).first(2), QStringList({u"1 2 3 3 4 5 6 sheet 1:"_s, u"7 8 8 9 sheet 2:"_s}));
    // Moves position 1 to sheet 2. It leaves the first page and comes before 7 on the second, so
    // the order by position holds within a sheet.
    catalogue.database.UpdateRecord(u"KATALOG"_s, {u"K_VARI"_s, u"K_POS"_s}, {u"MO-100"_s, u"1"_s},
                                    {{u"K_BLATT"_s, u"2"_s}}, nullptr);
    EXPECT_EQ(Print({u"MO-100"_s}).first(2), QStringList({u"2 3 3 4 5 6 sheet 1:"_s, u"1 7 8 8 9 sheet 2:"_s}));

    // Without that, both drawings follow each other beside a list that is printed once, or again with each.
    type.UseImageIndex->Value = {};
    page.StkPageType->Value = TPrintPropertyStkPageType::DrawingAndPartsListPage;
    page.AddChild<TPrintStkDrawingObject>();
    // The complete list stands beside the first drawing; the page of the second has nothing but
    // its sheet text.
    EXPECT_EQ(Print({u"MO-100"_s}).first(2), QStringList({u"1 2 3 3 4 5 6 7 8 8 9 sheet 1:"_s, u"sheet 2:"_s}));
    type.PrintTyp->Value = TPrintPropertyStkSortTyp::Repeated;
    EXPECT_EQ(Print({u"MO-100"_s}).first(2),
              QStringList({u"1 2 3 3 4 5 6 7 8 8 9 sheet 1:"_s, u"1 2 3 3 4 5 6 7 8 8 9 sheet 2:"_s}));
}

TEST_F(CataloguePrintRun, GivesEachProductOfAFamilyAColumn)
{
    auto &table =
        AddTable<TPrintStkLstObject>(type.AddChild<TPrintPage>(), {u"KATALOG.K_SACH"_s, u"KATALOG.K_MENGE"_s});
    // Column 1 is a pattern that the print repeats for each product of the family. Its header cell
    // holds the name of the product, its data cell the quantity in that product.
    table.SetColumnInfo(1, {.Width = 200, .Matrix = true});
    SetText(*table.GetHeaderRows().GetCell(1, 0).Text, u"%1"_s, {u"KATALOG.K_SACH"_s});
    const QString family = Print({u"LT"_s}).first();
    // The three products head their columns, then the first row starts with MO-100 and its
    // quantity.
    EXPECT_TRUE(family.startsWith(u"HL.20 HL.25 RL.40 MO-100 1 "_s)) << qPrintable(family);
    EXPECT_TRUE(family.contains(u" FA-100 2 2 "_s)) << qPrintable(family);
    // The repeated columns belong to the printed output. The layout must keep its two, or the next
    // print and the stored settings would start from the widened table.
    EXPECT_EQ(table.GetColumnCount(), 2);
}

TEST_F(CataloguePrintRun, PutsAnIndexOfTheFollowingPagesBeforeThem)
{
    auto &index = config->AddChild<TPrintPageIndexSection>();
    // Puts the index in front of the assembly pages, although it can be filled only from what they
    // contribute.
    config->ExchangeChildren(0, 1);
    index.Direction->Value = true;
    auto &indexPage = index.AddChild<TPrintPage>();
    // Column1 and Column2 take the fields in the order in which the page registers them below:
    // K_SACH first, then Page.
    AddTable<TPrintPageIndexTable>(indexPage, {u"PageIndex.Column1"_s, u"PageIndex.Column2"_s});
    auto &front = indexPage.AddChild<TPrintDataTextObject>();
    front.Text->FormatString = u"front"_s;
    front.PrintOnPages->Value = TPrintPropertySatz::FrontPages;
    auto &page = type.AddChild<TPrintPage>();
    AddText(page, u"%1 p%2"_s, {u"KATALOG.K_SACH"_s, u"Page"_s});
    page.PageIndexData->PageIsInPageIndex() = true;
    for (const QString &field : {u"KATALOG.K_SACH"_s, u"Page"_s})
        page.PageIndexData->Fields.AddField(Field(field));
    // With an empty page, so that all others stay on their side of the sheet.
    EXPECT_EQ(Print({u"HY-100"_s}),
              QStringList({u"front HY-100 3 HY-110 4 HY-120 5"_s, {}, u"HY-100 p3"_s, u"HY-110 p4"_s, u"HY-120 p5"_s}));

    // The keyword index follows them, although it is printed before.
    AddTable<TPrintStkLstObject>(page, {u"KATALOG.K_MATNR"_s});
    AddTable<TPrintStichWortObject>(config->AddChild<TPrintSection>().AddChild<TPrintPage>(),
                                    {u"KATALOG.K_MATNR"_s, u"Page"_s});
    // HY-120 as root has a single page, number 3, so the parts in the keyword index all lead
    // there.
    const QStringList pages = Print({u"HY-120"_s});
    EXPECT_EQ(pages.first(), u"front HY-120 3"_s);
    EXPECT_TRUE(pages.last().endsWith(u"9020200 3 3 3 3 3 3"_s)) << qPrintable(pages.last());
}

TEST_F(CataloguePrintRun, ContentsShowTheLevelsOfTheHierarchy)
{
    auto &contents = config->AddChild<TPrintSection>();
    auto &table = AddTable<TPrintInhaltObject>(contents.AddChild<TPrintPage>(), {u"KATALOG.K_SACH"_s});
    TPrintTableObjectRows &rows = table.GetDataRows();
    // Two row patterns share the table, and the filters below decide which of them an entry uses.
    rows.SetRowCount(2);
    SetText(*rows.GetCell(0, 1).Text, u"- %1"_s, {u"KATALOG.K_SACH"_s});
    TPrintPropertyTextDataField top;
    top.Kind = fkFixedText;
    top.Value = u"1"_s;
    // Row 0 takes entries whose Hirarchy equals 1, row 1 those above 1. HY-100 is on level 1 and
    // prints plainly; HY-110 and HY-120 are on level 2 and get the dash.
    for (int row = 0; row < 2; ++row)
        rows.GetRow(row).RowFilter->Items = {
            Field(u"Hirarchy"_s), TPrintPropertyRowFilter::TPrintPropertyRowFilterOperator{row ? u">"_s : u"="_s}, top};
    // Here the contents were added behind the assembly section and not swapped, so they are on the
    // last page.
    EXPECT_EQ(Print({u"HY-100"_s}).last(), u"HY-100 - HY-110 - HY-120"_s);
}

TEST(PrintedTexts, StandInTheOrderOfTheirLanguage)
{
    // SortedTexts returns row numbers, which are turned back into texts here. The second column is
    // the same in each row, so it cannot influence the order.
    const auto sorted = [](const QStringList &texts, const QString &language) {
        std::vector<QStringList> rows;
        for (const QString &text : texts)
            rows.push_back({text, u"x"_s});
        QStringList result;
        for (const int row : SortedTexts(rows, language))
            result << texts[row];
        return result;
    };
    // In German Ö sorts like O, so "Öl" comes before "Oring". Case does not count, and digits
    // compare as numbers: 2 stands before 10.
    const QStringList german = {u"Öl 2"_s, u"Öl 10"_s, u"ölfilter"_s, u"Oring"_s, u"Wasserpumpe"_s, u"Zahnrad"_s};
    EXPECT_EQ(sorted({german[5], german[2], german[4], german[1], german[3], german[0]}, u"DE"_s), german);
    // Swedish has Ö as a letter of its own at the end of the alphabet, so the same word moves
    // behind Zahn.
    EXPECT_EQ(sorted({u"Ölfilter"_s, u"Zahn"_s, u"Oring"_s}, u"SV"_s),
              QStringList({u"Oring"_s, u"Zahn"_s, u"Ölfilter"_s}));
}

// As tables do it that try how much of an entry fits.
TEST_F(CataloguePrintRun, SplitsAnEntryWithoutLosingALine)
{
    TPrintDataObjectCatalog data({.dbs = &catalogue.database, .visObject = &vis});
    data.Root = {u"HY-110"_s};
    config->SetDataObject(&data);
    data.PrepareData();
    const auto lines = [&] {
        const TLineRangeInfo &range = data.GetCurrentPartsListEntry()->Lines;
        return std::pair(range.FirstLine, range.LastLine);
    };
    // Each call replaces the split before it, in both directions: 25 shortens the first piece, 37
    // lengthens it again. Were the counts applied one after another, lines would be lost or the
    // entry would end up in more than two pieces.
    for (const int count : {50, 25, 37})
        data.SplitEntry(count);
    // Lines count from 0, so 37 lines are 0 to 36. The rest starts at 37, and a last line of -1
    // means up to the end.
    EXPECT_EQ(lines(), std::pair(0, 36));
    data.NextEntry();
    EXPECT_EQ(lines(), std::pair(37, -1));
    // Joining works on the current entry, so the first piece has to be current again. It then
    // takes back the rest and runs from 0 to the end.
    data.SetEntryIndex(0);
    data.JoinEntry();
    EXPECT_EQ(lines(), std::pair(0, -1));
    // The range looks the same as before, but it belongs to the next entry; the piece split off
    // has gone from the list.
    data.NextEntry();
    EXPECT_EQ(lines(), std::pair(0, -1)) << "another entry";
    config->SetDataObject(nullptr);
}

// The temporary file that it was read into says nothing to anybody.
TEST_F(CataloguePrintRun, NamesADrawingThatCannotBeRead)
{
    // Replaces the function set by the fixture and puts the file name it was given into the error,
    // as a real reader may do.
    PrintForms::Current().measureDrawing = [](const QString &fileName, const QSize &) -> QSize {
        throw CVException(u"Damaged: "_s + fileName);
    };
    TVakRecord sheet;
    ASSERT_TRUE(catalogue.database.GetRecord(sheet, u"IMAGES"_s, {u"I_TIFFNAME"_s}, {u"HY-110"_s}));
    const QString name = sheet.ValueOrEmpty(u"I_IMAGES"_s);
    // It is also there for books in a language that it lacks.
    catalogue.database.UpdateRecord(u"POOL"_s, {u"P_IMAGES"_s}, {name},
                                    {{u"P_SPRACH"_s, catalogue.config.GetDataBaseLanguage()}}, nullptr);
    type.AddChild<TPrintPage>().AddChild<TPrintStkDrawingObject>();
    const QString pages = Print({u"HY-110"_s}).join(u'|');
    // The page carries the message in place of the drawing, and the print goes on. The drawing is
    // named as in the database.
    EXPECT_TRUE(pages.contains(u"Zeichnung "_s + name + u" kann nicht"_s)) << qPrintable(pages);
    // The exception spoke of the file it was given; on the page that name has been exchanged for
    // the name of the drawing.
    EXPECT_TRUE(pages.contains(u"Damaged: "_s + name)) << qPrintable(pages);
    EXPECT_TRUE(report.messages.join(u'|').contains(u"\r\n"_s + name)) << qPrintable(report.messages.join(u'|'));
}

// Changes settings at several depths of the tree, stores them and loads them into a new object,
// which must equal the first.
TEST_F(CataloguePrintRun, KeepsItsSettings)
{
    config->InhaltSort->SameAsBaugruppe = config->InhaltSort->SortWithStruct = false;
    config->InhaltSort->SortObject.Fields.AddField(Field(u"MAT.M_TEXTNR"_s));
    config->PDFBookMarks->Languages = {2, 1};
    config->PDFBookMarks->SectionsActive = config->PDFBookMarks->UserModuleTextsActive = true;
    config->PDFBookMarks->SectionText.FormatString = u"section"_s;
    config->PDFBookMarks->AddNew().Name = u"MASCHINE"_s;
    type.UseImageIndex->Value = {.Enabled = true, .Typ = 2, .Field = u"KATALOG.K_POS"_s};
    auto &pictures = type.AddChild<TPrintPage>().AddChild<TPrintPartsImagesObject>();
    pictures.NumOfColumns->Value = 5;
    pictures.Pos->Position.MaxHeight = pictures.Pos->Position.Height;
    config->SaveToConfig(catalogue.config, u"PRINT\\BOOK"_s);
    const auto loaded = MakePrintObject<TPrintConfig>();
    loaded->SetConfig(catalogue.config);
    loaded->LoadFromConfig(catalogue.config, u"PRINT\\BOOK"_s);
    EXPECT_TRUE(loaded->IsEqual(*config));
    // Without this the comparison above would prove little: a change deep inside the bookmarks has
    // to make the two unequal.
    loaded->PDFBookMarks->UserModuleTexts.front().Name = u"other"_s;
    EXPECT_FALSE(loaded->IsEqual(*config));
}

TEST_F(ViewerPartsListRun, PrintsWhatIsAskedFor)
{
    const QString all = u"1 2 3 3 4 5 6 7 8 8 9"_s;
    // Each case changes one choice and lists the pages it must give. SingleSheetIndex counts from
    // 0, so 1 prints sheet 2, while 7 is beyond the two sheets and prints both as if nothing had
    // been chosen. Without drawings there is no sheet to name, which leaves "sheet :" on a single
    // page. Without entries just the sheet texts remain.
    const struct {
        std::function<void(TPrintDataObjectStkListe &data)> choose;
        QStringList pages;
    } cases[] = {
        {{}, {all + u" sheet 1:"_s, u"sheet 2:"_s}},
        {[](auto &data) { data.MatchBySheetField = true; }, {u"1 2 3 3 4 5 6 sheet 1:"_s, u"7 8 8 9 sheet 2:"_s}},
        {[](auto &data) { data.SingleSheet = true, data.SingleSheetIndex = 1; }, {all + u" sheet 2:"_s}},
        {[](auto &data) { data.SingleSheet = true, data.SingleSheetIndex = 7; }, {all + u" sheet 1:"_s, u"sheet 2:"_s}},
        {[](auto &data) { data.WithDrawings = false; }, {all + u" sheet :"_s}},
        {[](auto &data) { data.SectionDrawings = false; }, {all + u" sheet :"_s}},
        {[](auto &data) { data.WithEntries = false; }, {u"sheet 1:"_s, u"sheet 2:"_s}},
    };
    for (const auto &test : cases)
        EXPECT_EQ(PrintList({u"MO-100"_s}, test.choose), test.pages);
}

TEST_F(ViewerPartsListRun, ShowsThePicturesOfTheParts)
{
    // Removes the drawing, the text and the table of the fixture, so that the pictures are alone
    // on the page.
    page.FreeChildren();
    auto &pictures = page.AddChild<TPrintPartsImagesObject>();
    pictures.Pos->Position = {.Width = 1800, .Height = 1800};
    SetText(*pictures.PictureText, {}, {u"MAT.M_BILD"_s});
    SetText(*pictures.TextText, u"%1/%2"_s, {u"KATALOG.K_POS"_s, u"Page"_s});
    layout->SaveToConfig(catalogue.config, u"PRINT\\LIST"_s);
    // The pictures are printed from what was stored, not from the objects built above. From here
    // on the references to the section, the page and the pictures must not be used, as their
    // objects have been freed.
    layout->FreeChildren();
    layout->LoadFromConfig(catalogue.config, u"PRINT\\LIST"_s);
    // Each of the six parts shows its position and the page, and all of them fit on page 1.
    EXPECT_EQ(PrintList({u"FA-100"_s}).first(), u"1/1 2/1 3/1 4/1 5/1 6/1"_s);
}

// A drawing that its filter keeps back is not waited for.
TEST_F(ViewerPartsListRun, EndsWithoutTheDrawings)
{
    auto &drawing = *page.ChildrenOfClass<TPrintViewerDrawingObject>().front();
    const TPrintPropertyTextDataField number = Field(u"KATALOG.K_SACH"_s);
    // A field compared with itself by "<>" is never true, so the filter rejects the drawing for
    // every sheet.
    drawing.Filter->Items = {number, TPrintPropertyRowFilter::TPrintPropertyRowFilterOperator{u"<>"_s}, number};
    // MO-100 has two sheets and would take two pages if the print went on until both were shown.
    EXPECT_EQ(PrintList({u"MO-100"_s}).size(), 1);
}

TEST_F(ViewerPartsListRun, TakesColumnsAndHeadingFromTheCatalogue)
{
    page.FreeChildren();
    page.AddChild<TPrintViewerStkLstHeading>();
    auto &table = page.AddChild<TPrintViewerStkLstAutoObject>();
    table.PrintAllRows->Value = false;
    table.Font->PrintFont.Size = 12;
    const QString first = PrintList({u"HY-100"_s}).first();
    EXPECT_TRUE(first.startsWith(u"HY-100 (Hydraulic system) Pos Teilenummer Benennung Menge"_s)) << qPrintable(first);
    EXPECT_TRUE(first.contains(u"1 HY-110 Gear pump"_s)) << qPrintable(first);
    // The test sets neither this height nor the bold style of the header; the table gives them to
    // its rows itself while it is set up for the print.
    EXPECT_EQ(table.GetHeaderRows().GetRowHeight(0), 75);
    EXPECT_TRUE(table.GetHeaderRows().GetCell(0, 0).Font->PrintFont.Style & TCVPrintFont::Bold);

    // Only its settings are stored.
    table.SaveToConfig(catalogue.config, u"TABLE"_s);
    EXPECT_FALSE(catalogue.config.KeyExists(u"TABLE\\Rows"_s));
}

// They are not printed, but stay stored.
TEST_F(CataloguePrintRun, LeavesOutWhatCannotStandThere)
{
    // Makes the class of the last stranger known too, so that it is left out because of its place
    // and not because of its name.
    RegisterOrderPrintClasses();
    AddTable<TPrintStkLstObject>(type.AddChild<TPrintPage>(), {u"KATALOG.K_POS"_s});
    // The path follows the tree: o1 is the assembly section, the next o1 its type section, the
    // last o1 the page. The strangers go below it, into the rows of the table, into a single row
    // and beside the table.
    const QString page = u"PRINT\\MIXED\\Objects\\o1\\Objects\\o1\\Objects\\o1"_s;
    const std::pair<QString, QString> strangers[] = {
        {page + u"\\Objects\\o1\\Rows\\Objects\\o2"_s, u"TPrintPage"_s},
        {page + u"\\Objects\\o1\\Rows\\Objects\\o1\\Objects\\o2"_s, u"TPrintBand"_s},
        {page + u"\\Objects\\o2"_s, u"TPrintConfig"_s},
        {page + u"\\Objects\\o3"_s, u"TPrintTableObjectRows"_s},
        {page + u"\\Objects\\o4"_s, u"TPrintViewerBestellLstObject"_s}, // that of orders
    };
    config->SaveToConfig(catalogue.config, u"PRINT\\MIXED"_s);
    for (const auto &[path, name] : strangers)
        catalogue.config.WriteString(path + u"\\ClassName"_s, name);
    // The layout has to come from the configuration with the strangers in it. The references
    // assemblies and type are not valid after this.
    config->FreeChildren();
    config->LoadFromConfig(catalogue.config, u"PRINT\\MIXED"_s);
    EXPECT_EQ(Print({u"HY-120"_s}), QStringList(u"1 2 3 4 4 5"_s));
    // Clears the stored tree before saving again, so the names found afterwards can come only from
    // what the loaded layout kept.
    catalogue.config.DeleteSubKeys(u"PRINT"_s);
    config->SaveToConfig(catalogue.config, u"PRINT\\MIXED"_s);
    for (const auto &[path, name] : strangers)
        EXPECT_EQ(catalogue.config.ReadString(path + u"\\ClassName"_s), name);
}
