// The catalogue's content on a catalogue with a million rows in parts lists.

#include "catalog/catalogue_node.h"
#include "catalog/customer_structure.h"
#include "catalog/forms/module_tree.h"
#include "catalog/module_hierarchy.h"
#include "compare_with.h"
#include "db/field_types.h"
#include "dbbackends/jdbc.h"
#include "large_catalogue.h"

#include <QApplication>
#include <QVBoxLayout>

namespace
{
// The navigation structure: 4,000 rows when the way down ends at the machines, 600,000 when it goes on to the last
// assembly. A row must take the same time in both.
void MakeStructure(benchmark::State &state)
{
    // The catalogue is declared before the objects that are given its address, here and in the
    // benchmarks below, so it is destroyed after them.
    LargeCatalogue catalogue;
    TVisObject vis;
    vis.Init(&catalogue.config, &catalogue.database);
    // With argument 0 the list of types is cut to one entry, which ends the way down at the
    // machines. With argument 1 the configuration stays as the catalogue brings it.
    if (!state.range(0))
        catalogue.config.WriteStringList(BrannokStructureKey + u"\\EngineListTyps"_s, {u"BAUGRUPPE"_s});
    for (auto _ : state) {
        CreateBrannokStructurCreator(catalogue.database, vis, RunReport::None())
            ->Execute(BrannokStructureKey, {.startModule = {u"LT"_s}});
    }
    // Counted after the loop, so the count is not in the time.
    const int rows = catalogue.database.GetTableRecordCount(StructureTable);
    state.counters["rows"] = rows;
    // The two flags together give time divided by rows: 4,000 rows in 2 s show as 0.5 ms. Both
    // arguments can then be compared directly, though one makes 150 times as many rows.
    state.counters["time/row"] =
        benchmark::Counter(rows, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(MakeStructure)->ArgName("whole")->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kMillisecond);

// What a tree view needs around it. The members hold pointers to one another, so a Program must
// stay where it is and outlive the views made with its owner.
struct Program {
    Program()
    {
        vis.Init(&catalogue.config, &catalogue.database);
        owner.SetConfig(&catalogue.config);
        owner.SetDbs(&catalogue.database);
        owner.SetVisObject(&vis);
    }

    // Has to stay the first member: the two below are given pointers into it, and members are
    // destroyed in reverse order.
    LargeCatalogue catalogue;
    TVisObject vis;
    TVakForm owner;
};

// From the whole catalogue down to an assembly, against one query that reads all that lies above it.
void FindPath(benchmark::State &state)
{
    LargeCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    const QString module = state.range(0) ? u"C12345"_s : u"M0123"_s;
    // Climbs from the module to whatever contains it. UNION drops what was already found, so the
    // recursion ends even where assemblies are reached by several ways. The last condition leaves
    // out head rows, in which K_VARI and K_SACH are the same.
    const QString query = u"WITH RECURSIVE ABOVE(V) AS (SELECT CAST('%1' AS VARCHAR(30)) UNION "
                          "SELECT K_VARI FROM ABOVE JOIN KATALOG ON K_SACH = V AND K_SVER = '' WHERE K_VARI <> V) "
                          "SELECT COUNT(*) FROM ABOVE"_s.arg(module);
    // The counter holds the length of the path found, which shows that the search reached its
    // goal. On the other side COUNT(*) makes the database walk the whole recursion before it can
    // answer.
    CompareWith(
        state, [&] { state.counters["steps"] = int(FindModulePath(database, {u"0"_s}, {module}, true).size()); },
        [&] { const OpenQuery rows(database, database.CreateAbfrageSqlString(query, {}, {})); });
}
BENCHMARK(FindPath)->ArgName("deep")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// Whether each assembly lies below a machine; all of them must take ten times as long as a tenth.
void BelowMachine(benchmark::State &state)
{
    LargeCatalogue catalogue;
    for (auto _ : state) {
        // One cache serves all questions of a run, so what it learns for one assembly can help the
        // next. Made inside the loop, it starts empty and its construction is timed.
        TModuleSearchCache cache(catalogue.database, {u"M0001"_s});
        int below = 0;
        // The padding fills up to four digits but does not cut: 7 becomes C0007, 12345 becomes
        // C12345.
        for (int i = 0; i < state.range(0); ++i)
            below += cache.IsBelowRoot({u"C"_s + QString::number(i).rightJustified(4, u'0')});
        state.counters["below"] = below;
    }
}
BENCHMARK(BelowMachine)->Arg(3'200)->Arg(32'000)->Iterations(1)->Unit(benchmark::kMillisecond);

// Until people see the entries: 12 assemblies or 2,000 machines.
void OpenTree(benchmark::State &state)
{
    Program program;
    QWidget window;
    new QVBoxLayout(&window);
    TFormVakTreeView view(&program.owner);
    view.EmbedInto(&window);
    window.resize(400, 900);
    // Shown before the loop, so that opening the window itself is not timed.
    window.show();
    for (auto _ : state) {
        view.SetRoot({state.range(0) ? u"LT"_s : u"M0001"_s}, {});
        // Runs the waiting layout and paint events inside the timed part. Without it the time
        // would end before the entries are drawn.
        QApplication::processEvents();
    }
}
BENCHMARK(OpenTree)->ArgName("machines")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// To an assembly at the lowest level, from the whole catalogue.
void SelectInTree(benchmark::State &state)
{
    Program program;
    TFormVakTreeView view(&program.owner);
    for (auto _ : state) {
        // The root is set again in each run, so the time covers both building the tree's start and
        // the way down to the assembly. No window is shown and no events are processed here.
        view.SetRoot({u"0"_s}, {});
        view.SelectModule({u"C12345"_s});
    }
}
BENCHMARK(SelectInTree)->Unit(benchmark::kMillisecond);

// Entries without the head row: the table gets 20,001 rows, numbered 0 to 20,000.
constexpr int EntryCount = 20'000;
const QString PartsListRows = u"select * from katalog where k_vari = 'A' and k_ver = ''"_s;

struct LargeAssembly : TestCatalogue {
    // Row 0 is the head, with K_SACH equal to K_VARI; the others have an empty K_SACH. K_LFDNR is
    // padded to five digits, so that its order as text is that of the numbers: 00002 comes before
    // 00010.
    LargeAssembly()
    {
        TVakRecords records;
        for (int i = 0; i <= EntryCount; ++i) {
            const QString number = QString::number(i);
            records.Add({{u"K_VARI"_s, u"A"_s},
                         {u"K_SACH"_s, i == 0 ? u"A"_s : QString()},
                         {u"K_LFDNR"_s, number.rightJustified(5, u'0')},
                         {u"K_SEQNR"_s, number},
                         {u"K_POS"_s, number}});
        }
        database.InsertRecords(RowTable, records, nullptr);
    }
};

// The same database in plain Java, but for one step through JNI with each statement.
struct PlainAssembly : LargeAssembly {
    PlainAssembly()
    {
        // The database object lets go of the files before the second connection opens them.
        database.SetConnected(false);
        session.emplace(u"jdbc:h2:split:"_s + folder.Native(u"Data/TSData"_s) + u";WRITE_DELAY=0"_s, u"cv"_s, u"qz"_s);
    }
    void Read()
    {
        for (const auto rows = session->Select(PartsListRows); !rows->IsEof(); rows->Next())
            benchmark::DoNotOptimize(rows->Row().size());
    }

    // Optional because it can be opened only after the base class has filled the database and the
    // constructor has disconnected it. It closes before the base class and its folder are
    // destroyed.
    std::optional<TJDBCConnection> session;
};

void LoadAssembly(benchmark::State &state)
{
    LargeAssembly own;
    PlainAssembly plain;
    CompareWith(
        state,
        [&] {
            TStueckliste list;
            list.Init(own.database, {u"A"_s});
            benchmark::DoNotOptimize(list.Count());
        },
        [&] { plain.Read(); });
}
BENCHMARK(LoadAssembly)->Unit(benchmark::kMillisecond);

// Every entry gets another quantity.
void SaveAssembly(benchmark::State &state)
{
    LargeAssembly own;
    PlainAssembly plain;
    // Both sides write this value, but only the plain one raises it, at its end. The next save
    // through the node therefore has changed entries to write once the plain side has had its
    // turn.
    int quantity = 0;
    CompareWith(
        state,
        [&] {
            TKatalogKnoten node;
            node.Load(own.database, {u"A"_s});
            for (int i = 0; i < node.GetPartsList().Count(); ++i)
                node.GetPartsList().GetEntry(i).SetFieldValue(RowTable, u"K_MENGE"_s, QString::number(quantity));
            node.Save(nullptr);
        },
        [&] {
            // Reads first because the other side also loads the assembly before it saves.
            plain.Read();
            std::vector<QStringList> rows;
            // Starts at 1 to leave out the head row. The values stand in the order of the question
            // marks: quantity, then the number in its stored form, such as 00001.
            for (int i = 1; i <= EntryCount; ++i)
                rows.push_back({QString::number(quantity), QString::number(i).rightJustified(5, u'0')});
            plain.session->EnterLevel(1);
            plain.session->Update(u"update katalog set k_menge = ? where k_vari = 'A' and k_ver = '' and k_lfdnr = ?"_s,
                                  rows);
            plain.session->LeaveLevel(1, true);
            ++quantity;
        });
}
BENCHMARK(SaveAssembly)->Unit(benchmark::kMillisecond);
} // namespace

int main(int argc, char **argv)
{
    return RunBenchmarks<QApplication>(argc, argv);
}
