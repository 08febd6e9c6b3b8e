// The start dialog on a catalogue with a million rows in parts lists; aim: a second from the first call to the first
// key.

#include "compare_with.h"
#include "db/field_types.h"
#include "large_catalogue.h"
#include "serialstart/customer_start_form.h"
#include "serialstart/schematics_tree.h"
#include "serialstart/structure_tree.h"
#include "ui/value_edits.h"

#include <QApplication>
#include <QListWidget>

namespace
{
// What the dialog needs around it. Members are destroyed in reverse order: the window first, then
// the form and the TVisObject, which were given pointers to the catalogue, and the catalogue last.
// Declaring the catalogue further down would turn this round.
struct Program {
    Program()
    {
        vis.Init(&catalogue.config, &catalogue.database);
        owner.SetConfig(&catalogue.config);
        owner.SetDbs(&catalogue.database);
        owner.SetVisObject(&vis);
        window.resize(900, 600);
        window.show();
    }
    // Handles the events that showing the dialog has queued before it returns, so that their work
    // counts towards the time of the call.
    void Open()
    {
        ShowStartDialog(owner, TFormBrannokStartDlgEinstiegMain::New, {.parent = &window});
        QApplication::processEvents();
    }

    LargeCatalogue catalogue;
    TVisObject vis;
    TVakForm owner;
    QWidget window;
};

void FirstCall(benchmark::State &state)
{
    // A second call in the same Program could profit from what the first one loaded, so each
    // iteration gets a new one, made and destroyed while the clock is stopped.
    for (auto _ : state) {
        state.PauseTiming();
        auto program = std::make_unique<Program>();
        state.ResumeTiming();
        program->Open();
        state.PauseTiming();
        program.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(FirstCall)->Iterations(3)->Unit(benchmark::kMillisecond);

// From the last character of a number to the answer.
void CheckNumber(benchmark::State &state)
{
    Program program;
    program.Open();
    auto *model = program.window.findChild<TextFieldEdit *>(u"edtModel"_s);
    for (auto _ : state) {
        // The text changes twice per iteration, from RL40 to RL4 and back. Setting RL40 alone
        // would change nothing from the second iteration on, so the time covers both changes.
        model->SetText(u"RL4"_s);
        model->SetText(u"RL40"_s);
    }
}
BENCHMARK(CheckNumber)->Unit(benchmark::kMillisecond);

// From the choice of a group to the list of its series.
void OpenGroup(benchmark::State &state)
{
    Program program;
    program.Open();
    program.window.findChild<QListWidget *>(u"lbxCompany"_s)->setCurrentRow(0);
    auto *groups = program.window.findChild<QListWidget *>(u"lbxGroup"_s);
    for (auto _ : state) {
        // Row 1 stays the current row after the first iteration. Only because the selection is
        // cleared does setting it select something again.
        groups->clearSelection();
        groups->setCurrentRow(1);
    }
    state.counters["series"] = program.window.findChild<QListWidget *>(u"lbxSeries"_s)->count();
}
BENCHMARK(OpenGroup)->Unit(benchmark::kMillisecond);

// The navigation structure with start nodes among 2,000 machines, until everything in view is read.
void ShowStartNodes(benchmark::State &state)
{
    Program program;
    TVakStructTreeView view(&program.owner);
    view.EmbedInto(&program.window);
    auto *tree = program.window.findChild<DataTree *>();
    QList<VersionedKey> nodes;
    // Takes the last machines of the catalogue: an argument of 1 gives M1999 alone, 1999 gives
    // M0001 to M1999.
    for (auto i = 2000 - state.range(0); i < 2000; ++i)
        nodes << VersionedKey{u'M' + QString::number(i).rightJustified(4, u'0')};
    for (auto _ : state) {
        view.LoadStructure();
        view.SetMultiSelect(true);
        view.ShowRootNodes(nodes);
        // No events are processed in this loop, so the items in view are loaded by direct calls.
        for (DataTreeItem *item : tree->VisibleItems())
            tree->OnLoad(*item);
        if (view.GetSelectedNodes() != nodes)
            state.SkipWithError("the start nodes were not found");
    }
}
BENCHMARK(ShowStartNodes)->Arg(1)->Arg(1999)->Unit(benchmark::kMillisecond);

// A place among 100,000 circuit diagrams of 2,000 machines.
void ShowSchematic(benchmark::State &state)
{
    Program program;
    TVakDbs &database = program.catalogue.database;
    TVakRecords rows;
    const auto add = [&](const QString &node, int number, const QString &opens, const QString &schematic) {
        rows.Add({{u"ES_KEY"_s, node},
                  {u"ES_LFDNR"_s, QString::number(number)},
                  {u"ES_KEYDEST"_s, opens},
                  {u"ES_DESTSCHEMAENTRY"_s, schematic}});
    };
    // Node 0 gets a row for each machine, which opens E0 to E1999, and each of those nodes gets 50
    // rows that name a schematic: 102,000 rows together.
    for (int machine = 0; machine < 2000; ++machine) {
        const QString node = u"E%1"_s.arg(machine);
        add(u"0"_s, 1000 + machine, node, {});
        for (int i = 0; i < 50; ++i)
            add(node, i, {}, u"SP-1"_s);
    }
    const BulkWriting writing(database);
    for (const TVakRecord &row : rows)
        database.InsertRecord(u"ESTRUCT"_s, row, nullptr);
    TFormEDocuSchematicsTree view(&program.owner);
    TEDocuPosition place;
    // The last entry of the last machine, number 49 below E1999.
    place.SetToEntry({u"E1999"_s}, u"49"_s);
    for (auto _ : state) {
        // Without going back to the root, the place would already be selected from the second
        // iteration on.
        view.SetRootPosition();
        view.SelectPosition(place);
        if (view.GetSelectedPosition() != place)
            state.SkipWithError("the place was not found");
    }
}
BENCHMARK(ShowSchematic)->Unit(benchmark::kMillisecond);
} // namespace

int main(int argc, char **argv)
{
    return RunBenchmarks<QApplication>(argc, argv);
}
