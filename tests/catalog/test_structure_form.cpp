/*
 * Drives the window that generates the structure, and the run without a person, and compares the
 * rows they leave in the database. A handler is set up before the window is shown, because showing
 * it blocks until it is closed; the handler then presses the buttons by name. Questions are
 * answered by a scripted user, and the log file shows how a run ended.
 */
#include "catalog/forms/structure_form.h"

#include "catalog/customer_structure.h"

#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"

#include "base/text_files.h"

#include <QAbstractButton>
#include <QListWidget>
#include <QRegularExpression>
#include <QTreeWidget>

namespace
{
struct StructureForm : SampleForms {
    // Texts have other numbers each time.
    QStringList Rows()
    {
        // Joins the fields with bars in a fixed order, which the tests rely on when they cut a row
        // into sections or search for "|K|HL.20|".
        return Select(u"select S_KNOTEN || '|' || S_LFDNR || '|' || S_VKNOTEN || '|' || S_TYP || '|' || S_KVARI || '|' "
                      "|| S_WERK from STRUKT order by S_KNOTEN, S_LFDNR"_s);
    }
    static void Click(QDialog &window, const QString &name) { Find<QAbstractButton>(window, name).click(); }

    const QString log = catalogue.folder.Path(u"structure.log"_s);
};

// Whose author presses "Abbruch" before anything is written.
struct CancelledCreator : TVakStructurCreator {
    using TVakStructurCreator::TVakStructurCreator;
    // The click is queued and not made at once, so it comes when events are next handled during
    // the run. The window to press in is whichever is modal at that moment.
    void HierarchyBuilt() override
    {
        QTimer::singleShot(0, [] { Find<QAbstractButton>(*QApplication::activeModalWidget(), u"btnEnde"_s).click(); });
    }
};
std::unique_ptr<TVakStructurCreator> CreateCancelled(TVakDbs &database, TVisObject &vis, RunReport &report)
{
    return std::make_unique<CancelledCreator>(database, vis, report);
}
} // namespace

TEST_F(StructureForm, MakesTheSameWithAndWithoutAPerson)
{
    config.WriteString(BrannokStructureKey + u"\\LogDateiName"_s, log);
    const QStringList stored = Rows();
    WhenModal([&](QDialog &window) {
        Click(window, u"CheckBoxLogdatei"_s);
        // Switches the root of the documents off, which brings up the question on starting. After
        // "No" nothing has run, so the start button is still there; switching it on again lets the
        // second start go through.
        Click(window, u"cb_DokuRoot"_s);
        Click(window, u"btnStarten"_s); // "No" to the question whether documents shall go
        EXPECT_FALSE(Find<QAbstractButton>(window, u"btnStarten"_s).isHidden());
        Click(window, u"cb_DokuRoot"_s);
        Click(window, u"btnStarten"_s);
        EXPECT_TRUE(Find<QAbstractButton>(window, u"btnStarten"_s).isHidden());
        Click(window, u"btnSchliessen"_s);
    });
    ShowStructureGenerator(&owner, CreateBrannokStructurCreator, BrannokStructureKey);
    const QStringList rows = Rows();
    // Picks the stored diagram and document rows of the machines. Each must come back under the
    // same machine with the same target; the running number, the second section, is left out
    // because it may differ.
    for (const QString &machine : stored.filter(QRegularExpression(u"^(HL|RL|KM).*\\|[DE]\\|"_s))) {
        const QString leadsTo = machine.section(u'|', 2);
        EXPECT_FALSE(rows.filter(leadsTo).filter(machine.section(u'|', 0, 0) + u'|').isEmpty()) << qPrintable(machine);
    }
    EXPECT_TRUE(ReadTextLines(log).value(5).startsWith(u"Die Struktur wurde mit 0 Warnungen/Fehlern erzeugt ("_s));

    // Empties the table, so that equal rows can only come from the second run.
    database.DeleteAllRecords(StructureTable);
    EXPECT_TRUE(RunStructureGenerator(&owner, CreateBrannokStructurCreator, BrannokStructureKey, true, {u"0"_s}, log));
    EXPECT_EQ(Rows(), rows);
    EXPECT_EQ(DetectTextFileEncoding(log), ekUtf16Le);
}

TEST_F(StructureForm, AsksBeforeMachinesGoThatStillExist)
{
    // Starts the structure at KT, so the machines below LT, such as HL.20, would disappear.
    config.WriteString(BrannokStructureKey + u"\\RootNode\\KVari"_s, u"KT"_s);
    for (const bool deletesOld : {false, true}) {
        // "No" has to come first: after "Yes" the machines are gone and there would be nothing
        // left to ask about.
        for (const TMsgDlgBtn answer : {mbNo, mbYes}) {
            config.WriteBool(BrannokStructureKey + u"\\DeleteOld"_s, deletesOld);
            ScriptedUser user;
            user.Expect(u"HL.20  Hoflader"_s, answer);
            WhenModal([&](QDialog &window) {
                Click(window, u"btnStarten"_s);
                Click(window, u"btnSchliessen"_s);
            });
            ShowStructureGenerator(&owner, CreateBrannokStructurCreator, BrannokStructureKey);
            // KM.10 lies below KT and stays, so the question must not name it.
            EXPECT_FALSE(user.shown.last().contains(u"KM.10"_s));
            EXPECT_EQ(Rows().filter(u"|K|HL.20|"_s).isEmpty(), answer == mbYes);
        }
        // Builds from the whole catalogue again, which brings back the machines for the next
        // round.
        ASSERT_TRUE(
            RunStructureGenerator(&owner, CreateBrannokStructurCreator, BrannokStructureKey, true, {u"0"_s}, log));
    }
}

TEST_F(StructureForm, StartsOnlyFromAnAssembly)
{
    WhenModal([&](QDialog &window) {
        const auto &start = Find<QAbstractButton>(window, u"btnStarten"_s);
        EXPECT_TRUE(start.isEnabled());
        // Without a selected assembly in the tree there is no place to start from, and the button
        // follows the selection at once.
        Find<QWidget>(window, u"pnlStartNode"_s).findChild<QTreeWidget *>()->clearSelection();
        EXPECT_FALSE(start.isEnabled());
        Click(window, u"btnSchliessen"_s);
    });
    ShowStructureGenerator(&owner, CreateBrannokStructurCreator, BrannokStructureKey);
}

// A cancelled run and a start from an assembly that does not exist both return false, give their
// reason in the last line of the log and leave the table unchanged.
TEST_F(StructureForm, SaysThatNothingWasMade)
{
    const QStringList rows = Rows();
    EXPECT_FALSE(RunStructureGenerator(&owner, CreateCancelled, BrannokStructureKey, false, {u"0"_s}, log));
    EXPECT_TRUE(ReadTextLines(log).last().startsWith(u"[W] Die Erstellung der Stuktur wurde abgebrochen"_s));
    EXPECT_FALSE(RunStructureGenerator(&owner, CreateCancelled, BrannokStructureKey, false, {u"missing"_s}, log));
    EXPECT_TRUE(ReadTextLines(log).last().contains(u"Baugruppe missing nicht gefunden!"_s));
    EXPECT_EQ(Rows(), rows);
}
