/*
 * Builds the search indexes from small assembly structures and compares the stored pairs of upper
 * and lower assemblies with expected ones. Contain fills KATALOG, Build runs the indexing and
 * keeps its messages, and Index reads TREEID and TREEMOD back. Two key values tell who may build:
 * the state is empty, "InCreation" or "Valid", and the owner names the running builder. Tests step
 * into a running build through the report's onShow, which is called in the middle of the work. The
 * last one starts this same program a second time and kills it during a build.
 */
#include "search/index_build.h"
#include "search/navigation_index.h"
#include "search/part_index.h"

#include "db/edit_bracket.h"
#include "support/catalogue/test_catalogue.h"
#include "support/java_test.h"
#include "support/scripted_user.h"
#include "support/test_report.h"

#include <QProcess>
#include <csignal>

namespace
{
const char *const folderVariable = "TEST_CATALOGUE_FOLDER";
const QString state = u"SearchIndexKey"_s;
const QString owner = u"SearchIndexCreateIdentifier"_s;

// Assemblies by name, with those that they contain. "0" is the root.
using Assemblies = std::vector<std::pair<QString, QString>>;

class SearchIndexes : public testing::Test
{
protected:
    // Numbers the rows 00000, 00001 and so on, starting again with each call. A test that calls it
    // twice without emptying KATALOG puts the new rows under another parent.
    void Contain(const Assemblies &rows)
    {
        TVakRecords records;
        for (const auto &[parent, child] : rows)
            records.Add({{u"K_VARI"_s, parent},
                         {u"K_VER"_s, {}},
                         {u"K_LFDNR"_s, u"%1"_s.arg(records.Count(), 5, 10, QChar(u'0'))},
                         {u"K_SACH"_s, child},
                         {u"K_SVER"_s, {}}});
        catalogue.database.InsertRecords(u"KATALOG"_s, records, nullptr);
    }

    bool Build(IndexBuildMode mode = ibKeepValid, bool clearOld = false,
               const std::function<void(TestReport &report)> &onShow = {})
    {
        TestReport report;
        // The callback gets the report itself, so it can tell from the messages how far the build
        // is, or cancel it.
        if (onShow)
            report.onShow = [&] { onShow(report); };
        const bool valid = CreateSearchIndexes(catalogue.database, clearOld, mode, report);
        messages = report.messages;
        return valid;
    }

    // "A/B" for every assembly A with B below it, as plain SQL reads it.
    QStringList Index()
    {
        // T_ID values are translated back to names, because they may differ from build to build.
        // The sorting makes the result independent of the order in which rows were written.
        const OpenQuery query(catalogue.database,
                              catalogue.database.CreateAbfrageSqlString(
                                  u"select a.T_VARI || '/' || b.T_VARI from TREEMOD, TREEID a, TREEID b where "
                                  "a.T_ID = T_PARENT and b.T_ID = T_CHILD order by 1"_s,
                                  {}, {}));
        QStringList pairs;
        for (; !catalogue.database.IsEof(query); catalogue.database.NextRecord(query))
            pairs << catalogue.database.GetFieldValueByIndex(query, 0);
        return pairs;
    }

    TestCatalogue catalogue;
    QStringList messages;
};
} // namespace

TEST_F(SearchIndexes, HoldWhatLiesBelowEachAssembly)
{
    // A pair is expected when some way from the root passes both assemblies in that order without
    // meeting any assembly twice; each reachable assembly is also paired with itself. In "cycle",
    // B is reached only through A, so B/A is missing, and so is B/C, which would lead through A
    // again. With two ways in, 0 to B to A is such a way, so B/A is there. X and Y can't be
    // reached from the root and leave no pairs.
    const struct {
        const char *name;
        Assemblies rows;
        QString pairs;
    } cases[] = {
        {"empty", {}, {}},
        {"shared part",
         {{u"0"_s, u"A"_s}, {u"0"_s, u"B"_s}, {u"A"_s, u"C"_s}, {u"B"_s, u"C"_s}},
         u"0/0 0/A 0/B 0/C A/A A/C B/B B/C C/C"_s},
        {"headers and lost assemblies",
         {{u"0"_s, u"A"_s}, {u"A"_s, u"A"_s}, {u"X"_s, u"A"_s}, {u"Y"_s, u"Y"_s}},
         u"0/0 0/A A/A"_s},
        {"cycle",
         {{u"0"_s, u"A"_s}, {u"A"_s, u"B"_s}, {u"B"_s, u"A"_s}, {u"B"_s, u"0"_s}, {u"A"_s, u"C"_s}},
         u"0/0 0/A 0/B 0/C A/A A/B A/C B/B C/C"_s},
        {"cycle with two ways in",
         {{u"0"_s, u"A"_s}, {u"0"_s, u"B"_s}, {u"A"_s, u"B"_s}, {u"B"_s, u"A"_s}},
         u"0/0 0/A 0/B A/A A/B B/A B/B"_s},
    };
    for (const auto &[name, rows, pairs] : cases) {
        SCOPED_TRACE(name);
        catalogue.database.DeleteAllRecords(u"KATALOG"_s);
        Contain(rows);
        // What the former case left in the tables is brought up to date.
        EXPECT_TRUE(Build(ibAlways)) << messages.join(u'\n').toStdString();
        EXPECT_EQ(Index().join(u' '), pairs);
        EXPECT_TRUE(IsSearchIndexValid(catalogue.database));
    }
    // Only the root, A and B of the last case remain; C, known from earlier cases, must have been
    // removed.
    EXPECT_EQ(catalogue.database.GetTableRecordCount(u"TREEID"_s), 3);
}

TEST_F(SearchIndexes, TakeTimeForTheAssembliesNotForTheWaysBetweenThem)
{
    // Each level has two assemblies that both contain both of the next, so the ways double with
    // each level: 2 to the power of 59 lead from A0 to A60 alone. A build that followed each way
    // would not come to an end.
    Assemblies rows = {{u"0"_s, u"A0"_s}};
    for (int level = 0; level < 60; ++level) {
        for (const QString &parent : {u"A"_s, u"B"_s}) {
            for (const QString &child : {u"A"_s, u"B"_s})
                rows.emplace_back(parent + QString::number(level), child + QString::number(level + 1));
        }
    }
    Contain(rows);
    ASSERT_TRUE(Build());
    // The root has 122 pairs: itself, A0 and 120 below. A0 has 121. An assembly on level n has 1 +
    // 2 * (60 - n), which over two assemblies on each of 60 levels adds up to 2 * 60 * 60. B0 is
    // in no other assembly and doesn't count.
    EXPECT_EQ(Index().size(), 122 + 121 + 2 * 60 * 60);
}

TEST_F(SearchIndexes, RepairTheTableOfAssemblies)
{
    // A has two ids and "gone" is in no row of KATALOG. The build has to merge the first and
    // delete the second, along with the TREEMOD row that refers to both surplus ids.
    for (const auto &[id, vari] : {std::pair{u"7"_s, u"A"_s}, {u"8"_s, u"A"_s}, {u"9"_s, u"gone"_s}})
        catalogue.database.InsertRecord(u"TREEID"_s, {{u"T_ID"_s, id}, {u"T_VARI"_s, vari}, {u"T_VER"_s, {}}}, nullptr);
    catalogue.database.InsertRecord(u"TREEMOD"_s, {{u"T_PARENT"_s, u"8"_s}, {u"T_CHILD"_s, u"9"_s}}, nullptr);
    Contain({{u"0"_s, u"A"_s}});
    ASSERT_TRUE(Build());
    EXPECT_EQ(Index().join(u' '), u"0/0 0/A A/A"_s);
    EXPECT_EQ(catalogue.database.GetTableRecordCount(u"TREEID"_s), 2);
    EXPECT_EQ(catalogue.database.GetTableRecordCount(u"TREEMOD"_s), 3);
    // The id 7 is kept for A, so an existing entry is used again and not replaced by a new one.
    EXPECT_TRUE(catalogue.database.RecordExists(u"TREEID"_s, {u"T_ID"_s, u"T_VARI"_s}, {u"7"_s, u"A"_s}));
}

TEST_F(SearchIndexes, AreBuiltByOneProgramAtATime)
{
    const auto expectState = [&](const QString &expected, const QString &expectedOwner) {
        EXPECT_EQ(catalogue.database.ReadKeyValue(state), expected);
        EXPECT_EQ(catalogue.database.ReadKeyValue(owner), expectedOwner);
    };
    const auto expectMessage = [&](const QString &text) {
        EXPECT_TRUE(messages.join(u'\n').contains(text)) << messages.join(u'\n').toStdString();
    };
    // Acts as another program that has entered itself as the builder.
    const auto takeOver = [&] {
        catalogue.database.WriteKeyValue(state, u"InCreation"_s);
        catalogue.database.WriteKeyValue(owner, u"other"_s);
    };
    Contain({{u"0"_s, u"A"_s}});
    ASSERT_TRUE(Build());
    expectState(u"Valid"_s, {});
    EXPECT_TRUE(Build());
    expectMessage(u"Suchindex ist bereits gültig"_s);

    takeOver();
    EXPECT_FALSE(Build());
    expectMessage(u"Eine andere Programminstanz erzeugt gerade den Suchindex"_s);
    {
        ScriptedUser user;
        // Answering no must leave the other builder's entries untouched, which the next check of
        // the state confirms.
        user.Expect(u"soll die Erstellung trotzdem gestartet werden?"_s, mbNo);
        EXPECT_FALSE(Build(ibAsk));
    }
    expectState(u"InCreation"_s, u"other"_s);

    // What happens in between is seen before anything is committed.
    Contain({{u"A"_s, u"B"_s}});
    const auto whileBuilding = [&](const std::function<void()> &call) {
        // The callback is captured by value: the returned lambda is called after whileBuilding has
        // ended, when a reference to its parameter would be dead.
        return [&, call](TestReport &report) {
            if (report.messages.size() == 2)
                call();
        };
    };
    // ibAlways starts in spite of the other owner. The take-over then happens once two messages
    // are out, and the build has to notice it before its commit and leave the other's entries in
    // place.
    EXPECT_FALSE(Build(ibAlways, false, whileBuilding(takeOver)));
    expectMessage(u"Eine andere Programminstanz erzeugt gerade den Index"_s);
    expectState(u"InCreation"_s, u"other"_s);
    EXPECT_FALSE(Build(ibAlways, false, whileBuilding([&] { InvalidateSearchIndexes(catalogue.database); })));
    expectMessage(u"hat Daten geändert, die Indexerzeugung muss neu gestartet werden"_s);
    expectState({}, {});
    // B was added to KATALOG before these builds, but none of them got through, so the index still
    // shows the state of the last successful one.
    EXPECT_EQ(Index().join(u' '), u"0/0 0/A A/A"_s);

    EXPECT_FALSE(Build(ibAlways, false, [](TestReport &report) { report.Cancel(); }));
    expectMessage(u"Erstellung wurde vom Benutzer abgebrochen"_s);
    expectState({}, {});

    // The state is empty and not "Valid" after the cancelled build, so even ibKeepValid builds
    // anew.
    EXPECT_TRUE(Build(ibKeepValid, true));
    expectState(u"Valid"_s, {});
    EXPECT_EQ(Index().join(u' '), u"0/0 0/A 0/B A/A A/B B/B"_s);
}

TEST_F(SearchIndexes, AreOutdatedByEditsDuringTheBuild)
{
    catalogue.config.WriteInteger(u"DATABASE\\Suche\\SucheStrategy"_s, 3);
    Contain({{u"0"_s, u"A"_s}});
    const TVakRecord row = {
        {u"K_VARI"_s, u"A"_s}, {u"K_VER"_s, {}}, {u"K_LFDNR"_s, u"1"_s}, {u"K_SACH"_s, u"B"_s}, {u"K_SVER"_s, {}}};
    const auto edit = [&](TestReport &report) {
        // onShow may come more than once with two messages. The second condition makes sure that
        // the row is inserted only the first time.
        if (report.messages.size() == 2 && !catalogue.database.BaugruppeExists({u"A"_s}))
            InsertKatalogRecord(catalogue.database, row, nullptr);
    };
    EXPECT_FALSE(Build(ibKeepValid, false, edit));
    EXPECT_FALSE(IsSearchIndexValid(catalogue.database));
}

TEST_F(SearchIndexes, NeedFieldsThatHoldEveryAssembly)
{
    TVakDataBaseDescription description;
    catalogue.config.AssignDataBaseDescription(description);
    const int size = description.FindField(u"KATALOG"_s, u"K_VER"_s)->GetSize();
    // One character less than K_VER is enough for a refusal, since a version of full length could
    // not be stored in TREEID.
    description.AddField(u"TREEID"_s, u"T_VER"_s, {}, size - 1, dtString, 0, ltUserDefined, false);
    catalogue.config.WriteDataBaseDescription(description);
    EXPECT_FALSE(Build());
    EXPECT_TRUE(messages.join(u'\n').contains(u"Feld TREEID.T_VER ist zu klein"_s))
        << messages.join(u'\n').toStdString();
    // The build is refused before it writes this key.
    EXPECT_EQ(catalogue.database.ReadKeyValue(u"SearchIndexInvalidDate"_s), QString());
}

// Runs in a process of its own, until that is killed.
TEST(OtherProgram, DISABLED_StopsInTheMiddleOfABuild)
{
    StartJava();
    TVakConfigExe config;
    config.SetMainConfigFile(PathMap::FromNative(qEnvironmentVariable(folderVariable)) + u"\\project.cvk"_s, true);
    TVakDbsExe database;
    database.SetConfig(&config);
    database.SetConnected(true);
    TestReport report;
    report.onShow = [&] {
        if (!report.text.contains("Alte Index"_L1)) // the new ones are written
            return;
        puts("written");
        // Output to a pipe is buffered, so without the flush the waiting parent would not see the
        // word while this process sleeps.
        fflush(stdout);
        pause();
    };
    CreateSearchIndexes(database, true, ibKeepValid, report);
}

TEST_F(SearchIndexes, SurviveTheEndOfTheProgramThatBuilds)
{
    Contain({{u"0"_s, u"A"_s}});
    ASSERT_TRUE(Build());
    // Kept as the yardstick: after the crash the index must be exactly this one, without B.
    const QStringList index = Index();
    Contain({{u"A"_s, u"B"_s}});
    InvalidateSearchIndexes(catalogue.database);
    // Gives up this program's connection before the other process opens the same catalogue.
    catalogue.database.SetConnected(false);

    QProcess other;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QString::fromLatin1(folderVariable), catalogue.folder.Native());
    other.setProcessEnvironment(environment);
    other.start(QCoreApplication::applicationFilePath(),
                {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=OtherProgram.DISABLED_*"_s});
    QByteArray output;
    // Collects the output piece by piece, since the test framework prints lines of its own first
    // and the word may arrive split. The loop also ends when nothing comes for 60 seconds or the
    // process has ended.
    while (!output.contains("written") && other.waitForReadyRead(60'000))
        output += other.readAllStandardOutput();
    ASSERT_TRUE(output.contains("written")) << output.toStdString();
    other.kill();
    // The process has to be gone before this program connects to the database again.
    other.waitForFinished();

    catalogue.database.SetConnected(true);
    EXPECT_EQ(Index(), index);
    EXPECT_FALSE(IsSearchIndexValid(catalogue.database));
    // ibAlways is needed because the killed program can't withdraw its entry as builder, and
    // ibKeepValid gives way to such an entry.
    EXPECT_TRUE(Build(ibAlways));
    EXPECT_EQ(Index().join(u' '), u"0/0 0/A 0/B A/A A/B B/B"_s);
}
