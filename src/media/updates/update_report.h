#pragma once

#include "media/updates/update_list.h"
#include "media/xml/report_page.h"

class RunReport;
class TVakDbs;

namespace Settings
{
inline const Setting<bool> updateReport{u"PELMAR\\Update\\UpdateReport\\Enabled"_s, false};
} // namespace Settings

inline const QString updateReportFile = u"UpdateReport.html"_s;
// The names of the report in a folder and of the pictures beside it that it shows; empty without a report.
QStringList ListReportFiles(const QString &folder);

// What a data update brings, for the page that tells its receivers: the rows of parts lists and the documents among its
// exported data, in the columns that the author has chosen. The database is the one that was exported.
UpdateReportPage CollectUpdateReport(TVakDbs &database, const QString &exportFolder, const QString &password,
                                     TVakUpdateItem &update, RunReport &report);
