#pragma once

#include "print/forms/text_field_editor.h"

class QListWidget;

// A list with buttons that add, delete and move its items. The items stay with the owner.
class PrintItemList : public QWidget
{
    Q_OBJECT

public:
    struct Items {
        std::function<int()> count;
        std::function<QString(int index)> text;
        std::function<void()> add; // at the end
        std::function<void(int index)> remove;
        std::function<void(int i, int j)> exchange;
        bool keepsSelection = false; // after the first item was deleted
    };
    explicit PrintItemList(Items items, QWidget *parent = nullptr);

    int GetSelected() const; // -1: none
    void Select(int index);
    void UpdateTexts();

    // Also when another item has come to the place of the selected one.
    std::function<void(int index)> OnSelect;

private:
    void AddItem();
    void DeleteItem();
    void MoveItem(int step);

    const Items m_items;
    QListWidget *const m_list;
};

// Edits the elements of a text or another property, one after the other.
class PrintFieldListEdit : public QWidget
{
    Q_OBJECT

public:
    struct Options {
        TextFieldSources sources;
        QStringList tables;
        quint8 kinds = TFormPrintPropertyDlgDataBaseFieldHelpDlg::SingleKinds;
        quint8 newKind = fkDatabaseField;
        std::function<QString(int number, const TPrintPropertyTextDataField &field)> text;
    };
    // Within a form, which owns it. The fields and the configuration live longer.
    PrintFieldListEdit(TVakForm &form, PrintFieldList &fields, TPrintConfigBase &root, const Options &options);

    // After the fields were changed elsewhere.
    void ShowFields();

private:
    void ShowField(int index);

    PrintFieldList &m_fields;
    TPrintConfigBase &m_root;
    const Options m_options;
    PrintItemList *const m_list;
    QLabel *const m_noField;
    QWidget *const m_fieldPanel;
    TFormPrintPropertyDlgDataBaseFieldHelpDlg *const m_editor;
};
