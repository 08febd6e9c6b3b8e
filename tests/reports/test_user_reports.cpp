#include "reports/user_reports.h"

#include "import/table_readers.h"
#include "reports/forms/reports_dialog.h"
#include "support/java_test.h"
#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"

#include "db/user_rights.h"

#include <QComboBox>
#include <QPushButton>

namespace
{
const QString reportsKey = u"PELMAR\\REPORT\\UserReports"_s;

struct Reports : SampleForms {
    Reports()
    {
        admin.SetDbs(&database);
        owner.SetUserAdmin(&admin);
    }

    void Add(const QString &caption, const QString &sql)
    {
        TReportsQueryObjectList reports = LoadUserReports(config);
        auto report = std::make_unique<TReportQuerySQL>();
        report->Caption = caption;
        report->SetSQL(sql);
        reports.push_back(std::move(report));
        SaveUserReports(reports, config);
    }

    TVakUserAdmin admin;
};

struct ReportDatabases : testing::TestWithParam<QString> {
    ReportDatabases() { database.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"1"_s}}, nullptr); }

    TestCatalogue catalogue{GetParam()};
    TVakDbsExe &database = catalogue.database;
};
INSTANTIATE_TEST_SUITE_P(Types, ReportDatabases, testing::Values(u"H2Database"_s, u"MySQLNative"_s),
                         [](const auto &test) { return test.param.toStdString(); });

QStringList GetCaptions(const TReportsQueryObjectList &reports)
{
    QStringList captions;
    for (const auto &report : reports)
        captions << report->GetCaption();
    return captions;
}
} // namespace

TEST_F(Reports, AreStoredWithNumbersWithoutGaps)
{
    for (const QString &number : {u"1"_s, u"5"_s, u"7"_s})
        config.WriteString(reportsKey + u"\\ReportNo_"_s + number + u"\\Caption"_s, u"No. "_s + number);
    TReportsQueryObjectList reports = LoadUserReports(config);
    EXPECT_EQ(GetCaptions(reports), (QStringList{u"No. 1"_s, u"No. 5"_s, u"No. 7"_s}));
    reports.erase(reports.begin());
    SaveUserReports(reports, config);
    EXPECT_EQ(config.ReadSubKeys(reportsKey), (QStringList{u"ReportNo_1"_s, u"ReportNo_2"_s}));
    EXPECT_EQ(GetCaptions(LoadUserReports(config)), (QStringList{u"No. 5"_s, u"No. 7"_s}));
}

TEST_F(Reports, AnswerWithTheRowsThatFitTheirParameters)
{
    Insert(u"MAT"_s, {{u"M_MATNR"_s, u"O'Neil"_s}, {u"M_VER"_s, u"1"_s}});
    TReportQuerySQL report;
    const auto run = [&](const QString &sql, const QStringList &values) {
        report.SetSQL(sql);
        for (int i = 0; i < values.size(); ++i)
            report.SetParamValue(i, values[i]);
        return report.Execute(database) ? report.GetRowCount() : -1;
    };
    EXPECT_EQ(run(u"select M_MATNR, M_VER from MAT where M_MATNR = '#Number#'"_s, {u"O'Neil"_s}), 1);
    EXPECT_EQ(report.GetColCount(), 2);
    EXPECT_EQ(report.GetColumnName(1), u"M_VER"_s);
    EXPECT_EQ(report.GetCell(0, 0), u"O'Neil"_s);
    // Wherever people put a parameter.
    EXPECT_EQ(run(u"select '#a#' as A, upper('x#a#') || '#a#' as B from MAT where M_MATNR like '%#a#%' and "
                  "length(M_MATNR) > '#b#' and M_VER in ('#c#', '') and M_VER between '0' and '#c#'"_s,
                  {u"Neil"_s, u"3"_s, u"1"_s}),
              1);
    EXPECT_EQ(report.GetCell(1, 0), u"XNEILNeil"_s);
    EXPECT_EQ(run(u"select * from MAT where M_MATNR = '#Number#'"_s, {u"' or '1'='1"_s}), 0);
    EXPECT_EQ(report.GetColCount(), 0);
    const ExpectedJavaErrors expected;
    try {
        run(u"select M_NONE from MAT"_s, {});
        ADD_FAILURE();
    } catch (const std::exception &e) {
        EXPECT_TRUE(GetExceptionTextW(e).endsWith(u"\r\n\r\nColumn \"M_NONE\" not found"_s)) << e.what();
    }
}

// Neither by what their authors write nor by what is entered when they run.
TEST_P(ReportDatabases, StayAsTheyAre)
{
    const ExpectedJavaErrors expected;
    const QString file = catalogue.folder.Native(u"written"_s);
    const QStringList hostile = {u"delete from mat"_s,
                                 u"select 1; delete from mat"_s,
                                 u"update mat set M_VER = 'x'"_s,
                                 u"drop table mat"_s,
                                 u"truncate table mat"_s,
                                 u"create table T as select * from mat"_s,
                                 u"alter table mat add X int"_s,
                                 u"with x as (select 1) delete from mat"_s,
                                 u"/*!50000 delete from mat */"_s,
                                 u"select * from old table(delete from mat)"_s,
                                 u"explain analyze delete from mat"_s,
                                 u"call csvwrite('%1', 'select * from mat')"_s.arg(file)};
    TReportQuerySQL report;
    for (const QString &sql : hostile) {
        report.SetSQL(sql);
        EXPECT_THROW(report.Execute(database), CVException) << qPrintable(sql);
        // Even where the statement itself would reach the database.
        const DbTransaction transaction(database);
        EXPECT_THROW(database.CloseAbfrage(database.CreateAbfrageSqlString(sql, {}, {})), CVException)
            << qPrintable(sql);
    }
    // A server of MySQL takes this for reading, from users who may write files there.
    for (const QString &sql : {u"select * from mat into outfile '%1'"_s, u"select \"\\\", \" into outfile '%1' -- \""_s,
                               u"select 1 # '\n into outfile \"%1\" -- '"_s}) {
        report.SetSQL(sql.arg(file));
        EXPECT_THROW(report.Execute(database), CVException) << qPrintable(sql);
    }
    report.SetSQL(u"select '\\' as A, ' into outfile \"%1\" -- ' as B"_s.arg(file));
    EXPECT_TRUE(report.Execute(database));
    EXPECT_EQ(report.GetCell(0, 0), u"\\"_s);

    for (const QString &value : {u"x'; delete from mat; --"_s, u"x\\'; delete from mat; #"_s, u"\\"_s, u"' or ''='"_s,
                                 u"#Version#"_s, u"1); drop table mat"_s}) {
        report.SetSQL(u"select * from mat where M_MATNR = '#Number#' and M_VER <> '#Version#'"_s);
        report.SetParamValue(0, value);
        report.SetParamValue(1, u" or 1=1 or ''='"_s);
        EXPECT_TRUE(report.Execute(database));
        EXPECT_EQ(report.GetRowCount(), 0) << qPrintable(value);
        report.SetSQL(u"select * from mat where M_VER = #Number#"_s);
        report.SetParamValue(0, value);
        EXPECT_THROW(report.Execute(database), CVException) << qPrintable(value);
    }
    EXPECT_EQ(database.GetTableRecordCount(u"MAT"_s), 1);
    EXPECT_FALSE(database.TableExists(u"T"_s));
    EXPECT_FALSE(QFile::exists(file));
}

TEST_F(Reports, ShowExportAndForgetNothing)
{
    Insert(u"MAT"_s, {{u"M_MATNR"_s, u"Ö/1"_s}});
    Add(u"Parts: like"_s, u"select M_MATNR, M_VER from MAT where M_MATNR like '#Pattern#'"_s);
    ScriptedUser user;
    WhenModal([&](QDialog &window) {
        auto &start = Find<QPushButton>(window, u"btnStart"_s);
        auto &grid = Find<DataGrid>(window, u"gridResult"_s);
        auto &exports = Find<QAction>(window, u"miExport"_s);
        user.Enter(std::nullopt);
        start.click();
        EXPECT_EQ(grid.RowCount(), 0);
        EXPECT_FALSE(exports.isEnabled());

        user.Enter(u"Ö%"_s);
        start.click();
        ASSERT_EQ(grid.RowCount(), 1);
        EXPECT_EQ(grid.GetCellText(0, 0), u"Ö/1"_s);
        for (const QString &name : {u"new\\a.xls"_s, u"a.xlsx"_s, u"a.txt"_s}) {
            user.Enter(catalogue.folder.Path(name));
            exports.trigger();
        }
        window.reject();
    });
    ShowReportsDialog(&owner);

    EXPECT_EQ(catalogue.folder.Read(u"a.txt"_s), "\xEF\xBB\xBFM_MATNR\tM_VER\r\nÖ/1\t\r\n");
    for (const QString &name : {u"new\\a.xls"_s, u"a.xlsx"_s}) {
        TCVExcel table;
        table.Open(catalogue.folder.Path(name));
        EXPECT_EQ(table.GetCell(1, 0) + table.GetCell(0, 1), u"M_VERÖ/1"_s) << qPrintable(name);
    }
}

TEST_F(Reports, AreWrittenByThoseWhoMay)
{
    ScriptedUser user;
    WhenModal([&](QDialog &window) {
        EXPECT_FALSE(Find<QPushButton>(window, u"btnStart"_s).isEnabled());
        WhenModal([&](QDialog &editor) {
            auto &ok = *editor.findChild<TCVButtonPanel *>()->GetButton(btOK);
            user.Expect(u"!!Die Bezeichnung darf nicht leer sein"_s.mid(2));
            ok.click();
            Find<QLineEdit>(editor, u"EditCaption"_s).setText(u"Parts"_s);
            Find<QPlainTextEdit>(editor, u"EditSQL"_s).setPlainText(u"select count(*) from MAT"_s);
            Find<QPushButton>(editor, u"btnTest"_s).click();
            EXPECT_GT(Find<DataGrid>(editor, u"gridResult"_s).GetCellText(0, 0).toInt(), 50);
            ok.click();
        });
        Find<QAction>(window, u"ButtonNew"_s).trigger();
        EXPECT_EQ(Find<QComboBox>(window, u"comboQueries"_s).currentText(), u"Parts"_s);
        EXPECT_TRUE(Find<QPushButton>(window, u"btnStart"_s).isEnabled());
        Find<QAction>(window, u"ButtonDelete"_s).trigger();
        EXPECT_FALSE(Find<QPushButton>(window, u"btnStart"_s).isEnabled());
        window.reject();
    });
    ShowReportsDialog(&owner);
    EXPECT_EQ(LoadUserReports(config).size(), 0u);
}

TEST_F(Reports, AreOnlyRunByOthers)
{
    TVakUser anna(database);
    anna.SetFieldValue(u"USERGROUP"_s, u"U_NAME"_s, u"anna"_s);
    anna.Insert(database, nullptr);
    TVakGroup readers(database, false);
    readers.AddMember(anna);
    readers.SetRight(u"Reports\\Edit"_s, false);
    readers.Insert(database, nullptr);
    config.WriteBool(u"PELMAR\\Rights\\Active"_s, true);
    admin.SetCurrentUser(u"anna"_s);
    admin.Reload();
    Add(u"Parts"_s, u"select 1"_s);
    WhenModal([&](QDialog &window) {
        EXPECT_TRUE(Find<QPushButton>(window, u"btnStart"_s).isEnabled());
        for (const QString &command : {u"ButtonNew"_s, u"ButtonEdit"_s, u"ButtonDelete"_s})
            EXPECT_FALSE(Find<QAction>(window, command).isEnabled()) << qPrintable(command);
        window.reject();
    });
    ShowReportsDialog(&owner);
}
