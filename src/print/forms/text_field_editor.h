#pragma once

#include "print/data_text.h"
#include "print/print_tree.h"
#include "ui/vak_form.h"

class PrintTextEdit;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;
class QSpinBox;
class QStackedWidget;
class TextFieldEdit;

// What the owner of an element says of the fields that it may show, see TPrintConfigBaseObject.
struct TextFieldSources {
    bool higherLevel = false; // values can come from an assembly above
    quint16 fieldTypes = 0;
    int level = 0;
};
TextFieldSources GetTextFieldSources(const TPrintPropertyTextData &text);
// The configuration that the property belongs to.
TPrintConfigBase &GetPrintRoot(const TPrintProperty &property);

// Offers the kinds of texts that are among the allowed bits, in the given order. The data of an item is its kind.
void FillTextKinds(QComboBox &combo, std::initializer_list<quint8> kinds, quint8 allowed);

// Edits one element of a data text, a filter or a list of fields, in place and with every change at once. Other dialogs
// show it within themselves, see EmbedInto.
class TFormPrintPropertyDlgDataBaseFieldHelpDlg : public TVakForm
{
    Q_OBJECT

public:
    static constexpr quint8 SingleKinds =
        1 << fkDatabaseField | 1 << fkFunction | 1 << fkControlFile | 1 << fkPartProperty;
    static constexpr quint8 AllKinds = SingleKinds | 1 << fkFixedText | 1 << fkFormatted;

    explicit TFormPrintPropertyDlgDataBaseFieldHelpDlg(QObject *owner);

    // The field and the configuration must live as long as they are shown. An element of a kind that is not among these
    // is shown as an empty one of the first kind, which it becomes with the first change.
    void SetField(TPrintPropertyTextDataField &field, TPrintConfigBase &root, const TextFieldSources &sources,
                  quint8 kinds = SingleKinds, quint8 functionGroup = TPrintFieldFunction::ForTexts);
    void SetTables(const QStringList &tables) { m_tables = tables; } // from which the user chooses a field
    void ShowKindSelector(bool visible);

    std::function<void()> OnChange;

private:
    // Where a value of a record comes from, besides its name.
    struct RecordControls {
        RecordControls(const QString &suffix);
        void AddTo(QWidget &page, const QString &caption, QWidget *name);
        void SetLanguages(TPrintConfigBase &root);
        void Load(const TPrintPropertyTextDataField &field);
        void Save(TPrintPropertyTextDataField &field) const;

        QLabel *languageLabel;
        QComboBox *language;
        QCheckBox *higherLevel;
        QPushButton *settings;
    };

    void AddPages();
    void LoadField();
    void FillFunctions(quint8 group);
    void UpdateDataBaseLanguage();
    void ShowKindPage();
    void FormToField();
    void ChooseDatabaseField();
    void EditHigherLevelSettings();

    TPrintPropertyTextDataField *m_field = nullptr;
    TPrintConfigBase *m_root = nullptr;
    TextFieldSources m_sources;
    QStringList m_tables;
    bool m_loading = false;

    QWidget *const m_kindPanel;
    QComboBox *const m_kind;
    QStackedWidget *const m_pages;
    TextFieldEdit *const m_databaseField;
    RecordControls m_databaseRecord;
    QComboBox *const m_partProperty;
    RecordControls m_partRecord;
    PrintTextEdit *const m_fixedText;
    QComboBox *const m_function;
    QLineEdit *const m_controlValue;
};

// From which assembly above a value comes.
class TFormPrintPropertyDlgDataBaseFieldHelpDlgEinstellungen : public TVakForm
{
    Q_OBJECT

public:
    TFormPrintPropertyDlgDataBaseFieldHelpDlgEinstellungen(QObject *owner,
                                                           const TPrintConfigDataFromHigherLevel &settings);
    TPrintConfigDataFromHigherLevel GetSettings() const;

private:
    void AddLevels(QVBoxLayout &layout);
    void UpdateEnabled();

    const TPrintConfigDataFromHigherLevel m_settings; // as they were
    QRadioButton *const m_levelsUp;
    QSpinBox *const m_levelCount;
    QRadioButton *const m_ofType;
    QComboBox *const m_typeName;
    QSpinBox *const m_typeCorrection;
    QRadioButton *const m_topLevel;
    QRadioButton *const m_installationPoint;
};
