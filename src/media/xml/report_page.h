#pragma once

#include "config/setting.h"
#include "db/model/record.h"

class TVakConfig;

namespace Settings
{
// The HTML page that gives the report of an update its look.
inline const Setting<FilePath> updateReportTemplate{u"PELMAR\\Update\\UpdateReport\\TemplateFile"_s};
} // namespace Settings

// What the template can name. "UPDKAT.KATALOG.K_POS" is the column K_POS of the catalogue's table, "UPDDOCU." begins
// the columns of the other.
struct TExportField {
    QString name;
    QString caption;
    QString value = {};
};

// The page that lists what an update changes. All texts are plain.
struct UpdateReportPage {
    QList<TExportField> fields; // the columns in their order
    TVakRecords catalogRows;    // the texts of the columns; deleted rows are struck out
    TVakRecords documentRows;
};

// In the template a text between two tags that reads ##NAME## becomes the value of that field, ####NAME#### its
// caption. A tag with ###### before the name of a file takes that file along; before UPD.LOGO the file that the field
// names. The lines <####TABLE_CATALOG> and <####TABLE_DOCU> become the tables. Everything else stays as it is. Raises
// CVException when there is no template or the page cannot be written.
void WriteUpdateReportPage(TVakConfig &config, const QString &fileName, const UpdateReportPage &page);
