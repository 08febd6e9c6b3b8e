// The start dialog on a catalogue with a million rows in parts lists; aim: a second from the first call to the first
// key.

#include "base/java_vm.h"
#include "db/field_types.h"
#include "large_catalogue.h"
#include "serialstart/customer_start_form.h"
#include "ui/value_edits.h"

#include <QApplication>
#include <QListWidget>

#include <benchmark/benchmark.h>

namespace
{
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
        groups->clearSelection();
        groups->setCurrentRow(1);
    }
    state.counters["series"] = program.window.findChild<QListWidget *>(u"lbxSeries"_s)->count();
}
BENCHMARK(OpenGroup)->Unit(benchmark::kMillisecond);
} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    JavaVm::Destroy();
}
