/*
 * Checks which documents the page offers for the assembly selected in the catalogue. Tests write
 * chapter entries into the sample database, tell the page about a selection, and read the panels
 * and their trees back as a flat list. The last test works without the page and asks
 * MachineDocuments directly whether a rule admits a document at a given place. After records
 * change, the page is told through DatabaseChanged before the next selection.
 */
#include "base/html_snippets.h"
#include "catalog/forms/documents_page.h"
#include "catalog/machine_documents.h"
#include "ui/data_tree.h"
#include "ui/panels.h"

#include "support/sample_forms.h"

namespace
{
class DocumentsPage : public SampleForms
{
protected:
    // The documents that are offered, each behind its chapter.
    QStringList Shown(const TFormDokuRelInfo &page)
    {
        QStringList shown;
        // Each panel stands for a chapter and must contain a tree. Hidden items are left out, and
        // the markup of the rest is removed, so that the tests compare plain text.
        for (const auto *panel : page.GetMainPanel()->findChildren<TCVAdvancedPanel *>()) {
            shown << panel->GetCaption();
            auto *tree = panel->findChild<DataTree *>();
            for (QTreeWidgetItemIterator it(tree, QTreeWidgetItemIterator::NotHidden); *it; ++it)
                shown << u"- "_s + HtmlSnippetToText((*it)->text(0), false);
        }
        return shown;
    }
    // The way runs from the root to the selected assembly and must not be empty, as its last step
    // becomes both the assembly and the sub-assembly.
    static TRelInfoData Select(const QStringList &way, const QString &runningNumber = {})
    {
        TRelInfoData data{.assembly = {way.last()}, .runningNumber = runningNumber, .subAssembly = {way.last()}};
        for (const QString &step : way)
            data.path.AddModuleId({step});
        return data;
    }
    void InsertEntry(const QString &chapter, const QString &number, const QString &subChapter, const QString &type = {})
    {
        // The number doubles as the text, so the expected lists show directly which entry was
        // displayed.
        Insert(u"KAPITEL"_s, TVakRecord{{u"K_SPRACH"_s, u"DE"_s},
                                        {u"K_KNOTEN"_s, chapter},
                                        {u"K_LFDNR"_s, number},
                                        {u"K_VSPRACH"_s, u"DE"_s},
                                        {u"K_VKNOTEN"_s, subChapter},
                                        {u"K_DOCTYPE"_s, type},
                                        {u"K_TEXT"_s, number}});
    }
};
} // namespace

TEST_F(DocumentsPage, ShowsWhatConcernsThePartsList)
{
    TFormDokuRelInfo page(&owner);
    page.RelatedInfoChanged(Select({u"0"_s, u"HL.20"_s}));
    const QStringList ofMachine = {u"Anleitungen"_s,       u"- Betriebsanleitung Hoflader"_s,
                                   u"Serviceunterlagen"_s, u"- Anziehdrehmomente"_s,
                                   u"- Wartungsplan"_s,    u"Technische Serviceinformationen"_s};
    // A chapter without documents still has its panel, as the last caption shows.
    EXPECT_EQ(Shown(page), ofMachine);
    // The root alone names no machine, so no panel remains from the selection before.
    page.RelatedInfoChanged(Select({u"0"_s}));
    EXPECT_EQ(Shown(page), QStringList());

    // One that lies in no chapter below the machine's.
    TVakRecords entries;
    database.ReadKapitelRowsOfNode(entries, u"DE"_s, {u"HL.20"_s});
    // A copy of an existing row keeps its remaining fields valid. Emptying the three fields of the
    // chapter it opens and naming a document turns it into a document directly below the machine.
    TVakRecord entry = entries.GetRecord(0);
    for (const QString &field : {u"K_VSPRACH"_s, u"K_VKNOTEN"_s, u"K_VKNVER"_s})
        entry.SetValue(field, {});
    entry.SetValue(u"K_LFDNR"_s, u"99"_s);
    entry.SetValue(u"K_TEXT"_s, u"Merkblatt"_s);
    entry.SetValue(u"K_DSPRACH"_s, u"DE"_s);
    entry.SetValue(u"K_NR"_s, u"merkblatt.pdf"_s);
    Insert(u"KAPITEL"_s, entry);
    // The new record was written behind the page's back. The document must then appear exactly
    // once.
    page.DatabaseChanged();
    page.RelatedInfoChanged(Select({u"0"_s, u"HL.20"_s}));
    EXPECT_EQ(Shown(page).count(u"- Merkblatt"_s), 1);
}

TEST_F(DocumentsPage, ChaptersMayShareATypeAndLieInThemselves)
{
    config.SetDataBaseVersion(4.5);
    // Removes the chapters of the sample data, so that only the four entries below can appear.
    database.DeleteAllRecords(u"KAPITEL"_s);
    // Both chapters have the type SEU and must still get a panel each. Entry 2 comes before 10, so
    // numbers are not compared as text.
    InsertEntry(u"HL.20"_s, u"2"_s, u"A"_s, u"SEU"_s);
    InsertEntry(u"HL.20"_s, u"10"_s, u"B"_s, u"SEU"_s);
    InsertEntry(u"A"_s, u"a"_s, u"B"_s);
    InsertEntry(u"B"_s, u"b"_s, u"A"_s);
    TFormDokuRelInfo page(&owner);
    page.RelatedInfoChanged(Select({u"0"_s, u"HL.20"_s}));
    // Panel 2 opens A, whose entry a opens B, whose entry b leads back to A, where the walk stops.
    // Panel 10 starts at B and meets the same two entries the other way round.
    EXPECT_EQ(Shown(page), (QStringList{u"2"_s, u"- a"_s, u"- b"_s, u"10"_s, u"- b"_s, u"- a"_s}));
}

TEST_F(DocumentsPage, RulesNamePartsAndAssemblies)
{
    const auto insertRow = [this](const QString &assembly, const QString &number, const QString &part,
                                  const QString &inner) {
        Insert(u"KATALOG"_s, TVakRecord{{u"K_VARI"_s, assembly},
                                        {u"K_LFDNR"_s, number},
                                        {u"K_MATNR"_s, part},
                                        {u"K_MVER"_s, part.isEmpty() ? QString() : u"A"_s},
                                        {u"K_SACH"_s, inner}});
    };
    // The list holds part 4711 in version A and opens the assembly BG2. The rules below are
    // matched against these two rows and against the way to the list.
    insertRow(u"LIST"_s, u"1"_s, u"4711"_s, {});
    insertRow(u"LIST"_s, u"2"_s, {}, u"BG2"_s);
    // An entry of its own makes M the machine that FindMachine has to find on each way.
    InsertEntry(u"M"_s, u"1"_s, u"X"_s);

    // Without a rule a document is offered at the machine and directly below it, but no deeper. A
    // rule lists part, version and, in third place, an assembly: the second choice in "4711$$B,
    // 4711 $$ A" fits, while 4711 without a version does not. An assembly on the way, such as BG1,
    // counts for the type TSI too. One that the list merely opens, such as BG2, counts only
    // without that type.
    const struct {
        QStringList way;
        QString rule, type;
        bool isOffered;
    } cases[] = {
        {{u"0"_s, u"M"_s}, {}, {}, true},
        {{u"0"_s, u"M"_s, u"LIST"_s}, {}, {}, true},
        {{u"0"_s, u"M"_s, u"BG1"_s, u"LIST"_s}, {}, {}, false},
        {{u"0"_s, u"M"_s, u"BG1"_s, u"LIST"_s}, u"4711$$B, 4711 $$ A"_s, {}, true},
        {{u"0"_s, u"M"_s, u"BG1"_s, u"LIST"_s}, u"4711"_s, {}, false},
        {{u"0"_s, u"M"_s, u"BG1"_s, u"LIST"_s}, u"$$$$BG1"_s, u"TSI"_s, true},
        {{u"0"_s, u"M"_s, u"LIST"_s}, u"$$$$BG2"_s, {}, true},
        {{u"0"_s, u"M"_s, u"LIST"_s}, u"$$$$BG2"_s, u"TSI"_s, false},
        {{u"0"_s, u"M"_s, u"LIST"_s}, u"4711$$A"_s, u"TSI"_s, true},
    };
    for (const auto &c : cases) {
        MachineDocuments documents;
        const TRelInfoData place = Select(c.way);
        EXPECT_TRUE(documents.FindMachine(database, place, {}, u"DE"_s));
        documents.SetPlace(place);
        EXPECT_EQ(documents.IsOffered(database, c.rule, c.type), c.isOffered)
            << qPrintable(c.way.join(u'/') + u' ' + c.rule + u' ' + c.type);
    }
}
