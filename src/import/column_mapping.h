#pragma once

#include "base/run_report.h"
#include "db/model/multi_language_text.h"

class TVakConfig;
class TVakDbsBase;
class TVakRecord;

// What becomes of the columns of an imported file. A column can fill a system field, which is a role that only the
// import knows, such as a level of a hierarchy, and fields of the database.

struct AnzRec {
    QString Name;          // in the settings and for the import
    QString Caption;       // for people, marked
    double MinVersion = 0; // of the database
};

// The system field of a column that says for each row in which language its texts are.
inline const QString LanguageColumn = u"SprachKrzl"_s;

// Texts for parts of circuit diagrams. Settings can hold them; they are only kept.
struct TEDocuMatUmsetzData {
    int FieldType = 0;
    QStringList Languages;
    TVakMultiSprache Texts;
};

// In place of a language: the cell does not hold a text but names one that several fields share.
inline const QString SharedTextLanguage = u"Text-ID"_s;

struct MappedField {
    QString name;     // "TABLE.FIELD"
    QString language; // where the field has several

    bool operator==(const MappedField &) const = default;
};

// One column.
struct TExcelUmsetzFeld {
    QStringList SystemFields;
    std::vector<MappedField> DatabaseFields;
    QString PropertyName; // of a custom property; only kept
    QString PropertyLanguage;
    std::vector<TEDocuMatUmsetzData> EDocuMatFields;

    bool IsEmpty() const
    {
        return SystemFields.isEmpty() && DatabaseFields.empty() && PropertyName.isEmpty() && EDocuMatFields.empty();
    }
};

// All columns of a file, counted from 0.
class TExcelUmsetzListe
{
public:
    std::vector<TExcelUmsetzFeld> Columns;
    std::vector<AnzRec> SystemFieldDefs; // those that the import offers
    // Older ones count the columns of a spreadsheet from the first that it uses, which nobody can see.
    bool CountsFromColumnA = false;

    int Count() const { return int(Columns.size()); }
    // Translated; the name itself where the import offers no such field.
    QString GetSystemFieldCaption(const QString &name) const;
    // The columns that have this system field, or this database field in this language; one that has it twice is there
    // twice.
    QList<int> FindColumns(const QString &name, const QString &language = {}) const;
    bool IsAssigned(const QString &name) const { return !FindColumns(name).isEmpty(); }
    // The last one where several have it; -1 when none does.
    int FindColumn(const QString &systemField) const;
    QStringList GetUnknownDatabaseFields(TVakConfig &config) const;

    void LoadFromConfig(TVakConfig &config, const QString &key);
    void SaveToConfig(TVakConfig &config, const QString &key) const;
};

// Adds a line for everything that is wrong; false when there is something. Each of the required fields must belong to a
// column. The source is a marked text for the file.
bool CheckMapping(TVakConfig &config, const TExcelUmsetzListe &mapping, QStringList &problems,
                  const QStringList &required, const QString &source);
void ReportNotAssigned(QStringList &problems, const QString &source, const QString &name,
                       const TExcelUmsetzListe &mapping);
void ReportNotAssignedEither(QStringList &problems, const QString &source, const QString &name1, const QString &name2,
                             const TExcelUmsetzListe &mapping);

// What a mapping says of one table, found out once for all rows of a file.
class MappedTable
{
public:
    MappedTable(TVakConfig &config, const TExcelUmsetzListe &mapping, const QString &table);

    // Whether a row has texts for which only its column of languages says the language.
    bool NeedsLanguage(const QStringList &cells) const;
    // Puts the cells of a row into the record, but for texts in several languages.
    void FillRecord(const QStringList &cells, TVakRecord &record) const;
    // Stores these texts for the row with that key; other languages stay.
    void StoreMappedTexts(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues,
                          const QStringList &cells, QStringList &warnings) const;

private:
    struct TextField {
        QString name;
        std::vector<std::pair<QString, int>> texts; // the columns by their language; empty: that of the row
    };

    const QString m_table;
    std::vector<std::pair<QString, int>> m_fields; // with their columns
    std::vector<TextField> m_textFields;
    const int m_languageColumn; // says the language of each row; -1 when there is none
};

// What shall be done with a row.
enum ImportMode { imInsert = 0, imUpdate = 1, imDelete = 2, imDeleteHierarchy = 3 };
ImportMode ParseImportMode(const QString &text);
