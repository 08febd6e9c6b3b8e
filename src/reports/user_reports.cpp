/*
 * Loads and saves the reports and runs those in SQL. Execute lets MakeReportStatement build the
 * statement from the SQL and the current parameter values, then copies the records into a table in
 * memory, which the column and cell methods read. Row 0 of that table holds the column names, so
 * the rows seen from outside are shifted by one. A new SQL text always brings a new, empty set of
 * parameters.
 */
#include "reports/user_reports.h"

#include "base/java_bridge.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/config_facade.h"
#include "db/db_base.h"
#include "reports/report_statement.h"

#include <QRegularExpression>

namespace
{
const QString reportsKey = u"PELMAR\\REPORT\\UserReports"_s;
const QString captionKey = u"\\Caption"_s;
const QString sqlKey = u"\\SQL"_s;

// Whoever writes a query needs to know what the database says to it, but not where in Java it says so.
[[noreturn]] void RaiseQueryError(const QString &text)
{
    // Captures what follows the Java class name, up to the repeated statement or the end of the
    // line. From "org.x.SomeException: Table missing; SQL statement: ..." only "Table missing"
    // remains. A text of another form is shown whole.
    static const QRegularExpression javaText(JavaFailureMark + u"[\\w.$]+: (.*?)(; SQL statement:|\\r\\n|$)"_s);
    const QRegularExpressionMatch reason = javaText.match(text);
    throw CVException(TranslateWideText(u"!!Die Datenbank kann die Abfrage nicht ausführen:"_s) + "\r\n\r\n"_L1 +
                      (reason.hasMatch() ? reason.captured(1) : text));
}

DbQuery OpenReportQuery(TVakDbsBase &database, const ReportStatement &statement)
{
    QStringList names;
    // One name for each value, in the order of the "?" in the statement: p_0, p_1 and so on.
    for (qsizetype i = 0; i < statement.values.size(); ++i)
        names << u"p_%1"_s.arg(i);
    try {
        return database.CreateAbfrageSqlString(statement.sql, names, statement.values);
    } catch (const std::exception &e) {
        RaiseQueryError(GetExceptionTextW(e));
    }
}
} // namespace

void TReportQuerySQL::SetSQL(const QString &sql)
{
    m_sql = sql;
    m_params = FindReportParameters(sql);
}

void TReportQuerySQL::Assign(const TReportQuerySQL &other)
{
    Caption = other.Caption;
    SetSQL(other.m_sql);
}

QString TReportQuerySQL::GetColumnName(int column) const
{
    // The names come from the first record, so an answer without rows has none.
    return m_result.RowCount() > 0 ? m_result.GetCell(column, 0) : QString();
}

bool TReportQuerySQL::Execute(TVakDbsBase &database)
{
    // Comes before Reset: a statement that is refused raises its exception while the former answer
    // is still there.
    const ReportStatement statement = MakeReportStatement(m_sql, m_params);
    const WaitCursor waiting;
    Reset();
    const auto report =
        UserInteraction::Current().StartProgress(TranslateWideText(u"!!Abfrage wird ausgeführt..."_s), true, false);
    report->Step({});
    // Nothing here commits it. It is declared before the query, so the query is closed first when
    // the function is left.
    const DbTransaction undone(database);
    const OpenQuery query(database, OpenReportQuery(database, statement));
    TVakRecord row;
    for (; !database.IsEof(query); database.NextRecord(query)) {
        database.GetAbfrageRecord(query, row);
        if (m_result.RowCount() == 0)
            m_result.AddRow(row.Names());
        m_result.AddRow(row.Values());
        report->Position(GetRowCount(), [this] { return RowsDoneText(GetRowCount()); });
        // The rows read so far stay in the table, this one included, and the caller decides
        // whether to show them.
        if (report->Cancelled())
            return false;
    }
    return true;
}

TReportsQueryObjectList LoadUserReports(TVakConfig &config)
{
    TReportsQueryObjectList reports;
    for (const QString &name : config.ReadSubKeys(reportsKey)) {
        const QString key = reportsKey + u'\\' + name;
        auto report = std::make_unique<TReportQuerySQL>();
        report->Caption = config.ReadString(key + captionKey);
        report->SetSQL(config.ReadString(key + sqlKey));
        reports.push_back(std::move(report));
    }
    return reports;
}

void SaveUserReports(const TReportsQueryObjectList &reports, TVakConfig &config)
{
    ConfigCache cache(config);
    // The list replaces all stored reports: one that is not in it is gone afterwards.
    config.DeleteSubKeys(reportsKey);
    int number = 0;
    for (const auto &report : reports) {
        const auto *sqlReport = dynamic_cast<const TReportQuerySQL *>(report.get());
        if (!sqlReport)
            continue;
        // Numbers are given anew from 1, so deleting the second of three leaves ReportNo_1 and
        // ReportNo_2. Reports that are not in SQL are skipped and use no number.
        const QString key = reportsKey + u"\\ReportNo_%1"_s.arg(++number);
        config.WriteString(key + captionKey, sqlReport->Caption);
        config.WriteString(key + sqlKey, sqlReport->GetSQL());
    }
    cache.Finish();
}
