#pragma once

#include "import/column_mapping.h"
#include "import/table_readers.h"
#include "ui/vak_form.h"

class DropDownList;
class QCheckBox;
class TCVStringGrid;
class TextFieldEdit;

// The page of an import wizard on which the user says what becomes of the columns of a file, beside its first rows.
class TFormFormatExcel : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormFormatExcel(QObject *owner = nullptr);

    // What the columns can fill: those system fields that the database is new enough for, and the fields of the tables.
    void SetFields(const std::vector<AnzRec> &systemFields, const QStringList &tables);
    // How text files are read from now on.
    void SetTextOptions(const TCVAsciiImportOptions &options);
    // Where the file has fewer columns than the mapping, the user is asked whether to drop the others; false when the
    // user wants neither. A file that does not exist changes nothing.
    bool SetFileName(const QString &fileName);

    void LoadFromConfig(TVakConfig &config, const QString &key);
    void SaveToConfig(TVakConfig &config, const QString &key) const;

    const TExcelUmsetzListe &GetMapping() const { return m_mapping; }
    bool HasHeader() const; // the first row belongs to no data
    bool GetTrimLeadingSpaces() const;

private:
    struct FieldRow {
        TextFieldEdit *field;
        DropDownList *language;
    };

    QWidget *NewColumnPanel();
    QWidget *NewSystemFieldPanel();
    QWidget *NewDatabaseFieldPanel();
    void LoadPreview();
    void CountFromColumnA();
    bool FitMappingToFile();
    void FillColumnList();
    void ShowFieldsInHeader();
    void SelectColumn(int column);
    void ShowColumn();
    void SaveScreenDataToObjects();
    void UpdateLanguageBoxes();
    void ChooseField(TextFieldEdit &edit);

    TExcelUmsetzListe m_mapping;
    QStringList m_tables;
    TCVAsciiImportOptions m_textOptions;
    QString m_fileName;
    int m_firstUsedColumn = 1;
    bool m_isShowing = false; // the controls follow the mapping, not the user

    DropDownList *const m_column;
    QCheckBox *const m_trim;
    QCheckBox *const m_header;
    std::array<DropDownList *, 3> m_systemFields;
    std::array<FieldRow, 3> m_databaseFields;
    TCVStringGrid *const m_grid;
};
