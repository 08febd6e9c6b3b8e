#pragma once

#include "db/model/partslist_columns.h"
#include "ui/vak_form.h"

class DataGrid;
class QCheckBox;
class QComboBox;
class QPushButton;

// What is edited of a column.
enum TFeldRows {
    frFeldName = 1,
    frBreite,
    frText, // in the language that is chosen above the grid
    frAusBaugruppe,
    frMussFeld,
    frEditing,
    frVisible,
    frAddData,
    // Only one column can have each of these four. The last two are for types of parts lists.
    frPosFeld,
    frPosFeld3D,
    frSortFeld,
    frBlattIndex,
    frInHotSpot,
    frInFlyer,
    frInRelatedInfo,
    frSprache, // of a text in several languages
    frURLParamName,
    frInternetSeparator,
    frColumnFilterFeld,
    frSearchDisjunctive, // of enumerations
    frExport,
    frNoManEdit,
    frAccumulation,
    frCase,
    frExportName,
    frExactSearch,
    frOnlyTextId
};

// Edits the columns of a parts list or another list of the catalogue: each is a column here too, and each of its
// properties a row. People drag the columns into their order. Widths and headings follow the database until somebody
// enters others. The editor is shown inside another form, which sets it up
// first, then loads and saves it.
class TFormStkListeFelderIntern : public TPelmarOptForm
{
    Q_OBJECT

public:
    explicit TFormStkListeFelderIntern(QObject *owner = nullptr);

    void SetRows(const QList<TFeldRows> &rows) { m_rows = rows; }
    // Where fields can come from.
    void SetAllowedTables(const QStringList &tables) { m_tables = tables; }
    // Types of fields beside texts, memos and Booleans: a bit for each DbFieldType.
    void AddTypeMask(quint16 mask) { m_typeMask |= mask; }
    QStringList Languages;           // of the headings; none: those of the viewer
    bool UserInterfaceTexts = false; // the viewer's languages are those that the program speaks
    // Offers "Default-Felder", which replaces all columns by these.
    void SetDefaultColumnsHandler(std::function<void(TStuecklistenFelder &columns)> handler);
    std::function<void(TStuecklistenFeld &column)> OnNewColumn;
    // Offers the settings of a parts list of variants.
    void SetMatrixVisible(bool visible);

    // Where the columns are kept: below a key of the configuration, or else by the owner. That object gets them when
    // they are saved, with what belongs to the type of a parts list when it is a TEbenenDaten.
    void SetConfigKey(const QString &key) { m_configKey = key; }
    void SetExternalColumns(TStuecklistenFelder *columns) { m_external = columns; }

    void LoadSettings() override;
    void LanguageChanged() override;

protected:
    void DoSave() override;

private:
    struct Property;

    quint8 TypeOf(const TStuecklistenFeld &column) const;
    TStuecklistenFeld *ColumnAt(int column) const;
    const Property &PropertyAt(int row) const;
    QString GetTextLanguage() const;

    void ShowLanguages();
    void ShowColumns();
    void TakeMatrix();
    QString CellText(int row, int column) const;
    QString FieldCaption(const TStuecklistenFeld &column) const;
    bool HasBox(int row, const TStuecklistenFeld &column) const;
    bool IsChecked(int row, const TStuecklistenFeld &column) const;
    void ToggleBox(int row, int column);
    bool IsEntered(int row, const TStuecklistenFeld *column) const;
    QWidget *NewEditor(QWidget *parent, int row, int column);
    void SetText(int row, int column, const QString &text);
    void Changed();

    void ChooseField(int column);
    void ReplaceInFields(const QString &name, const QString &newName);
    void RenameColumn(TStuecklistenFeld &column, const QString &name);
    void AddColumn(const QString &name);
    void DeleteColumn();
    void ColumnMoved(int from, int to);
    void EditMatrix();

    QList<TFeldRows> m_rows;
    QStringList m_tables = {u"MAT"_s, u"KATALOG"_s, u"PREISE"_s};
    quint16 m_typeMask = 0;
    QString m_configKey;
    TStuecklistenFelder *m_external = nullptr;
    TEbenenDaten m_columns; // as they are edited
    QStringList m_fieldCaptions;
    std::function<void(TStuecklistenFelder &columns)> m_defaultColumns;

    QComboBox *const m_language;
    QCheckBox *const m_matrix;
    QPushButton *const m_matrixSettings;
    DataGrid *const m_grid;
    QAction *m_delete = nullptr;
    QAction *m_defaults = nullptr;
};

// The settings of a parts list of variants; false when the user cancelled. These must be enabled.
bool ShowMatrixConfig(QObject *owner, TStuecklistenFelderMatrixOptionen &matrix);
