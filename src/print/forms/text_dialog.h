#pragma once

#include "print/forms/text_field_editor.h"

class PrintFieldListEdit;
class PrintTextEdit;

// Defines what a data text prints: a fixed text, one value, or a format with several.
class TFormPrintPropertyDlgDataBaseField : public TVakForm
{
    Q_OBJECT

public:
    // The property changes with OK. It has an owner.
    TFormPrintPropertyDlgDataBaseField(QObject *owner, TPrintPropertyTextData &property,
                                       const TextFieldSources &sources);

private:
    // For one kind of text: its own element, so that nothing is lost while the user looks at other kinds.
    struct SinglePage {
        TPrintPropertyTextDataField field;
        TFormPrintPropertyDlgDataBaseFieldHelpDlg *editor;
    };

    void AddSinglePages();
    void AddFormatPage();
    void LoadProperty();
    quint8 LoadSingleText();
    quint8 GetKind() const;
    void ShowKindPage();
    void GetText(TPrintPropertyTextData &text) const; // as it is entered now

    TPrintPropertyTextData &m_property;
    TPrintConfigBase &m_root;
    const TextFieldSources m_sources;
    const quint8 m_kinds;
    TPrintPropertyTextData m_text;  // as the page for formats has it
    TPrintPropertyTextData m_shown; // what the dialog opened with
    std::map<quint8, SinglePage> m_single;
    QComboBox *const m_kind;
    QStackedWidget *const m_singlePages;
    QWidget *const m_formatPage;
    PrintTextEdit *const m_format;
    PrintFieldListEdit *m_fields = nullptr;
    std::optional<bool> m_isLarge; // the page for formats needs more room
};

bool ExecuteTextDataDlg(TPrintPropertyTextData &property, const TextFieldSources &sources);
