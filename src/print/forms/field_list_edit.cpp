/*
 * Shows a list of items with buttons to change it, and builds on it an editor for the fields of a
 * print property. PrintItemList reaches the items only through its callbacks; after each change it
 * rebuilds the rows and reports the selected index through OnSelect. PrintFieldListEdit binds
 * these callbacks to its field list and loads the reported field into the editor below, whose
 * changes in turn refresh the row texts. The list stays empty until ShowFields is called.
 */
#include "print/forms/field_list_edit.h"

#include "ui/grid_commands.h"
#include "ui/guarded.h"

#include <QGroupBox>
#include <QLabel>
#include <QListWidget>

PrintItemList::PrintItemList(Items items, QWidget *parent)
    : QWidget(parent), m_items(std::move(items)), m_list(new QListWidget)
{
    m_list->setObjectName(u"ListBoxFields"_s);
    auto *commands = new GridCommands(*m_list, Qt::Vertical);
    commands->Add(
        u"ButtonNew"_s, u"!!Neu"_s, [this] { AddItem(); }, Qt::Key_Insert);
    commands->Add(
        u"ButtonDelete"_s, u"!!Löschen"_s, [this] { DeleteItem(); }, Qt::Key_Delete);
    commands->Add(
        u"ButtonOben"_s, u"!!Nach oben"_s, [this] { MoveItem(-1); }, Qt::ALT | Qt::Key_Up);
    commands->Add(
        u"ButtonUnten"_s, u"!!Nach unten"_s, [this] { MoveItem(1); }, Qt::ALT | Qt::Key_Down);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_list, 1);
    layout->addWidget(commands);
    // Serves selections made in the list itself; Select blocks this signal and calls OnSelect on
    // its own.
    connect(m_list, &QListWidget::currentRowChanged, this, Guarded([this](int row) {
                if (OnSelect)
                    OnSelect(row);
            }));
}

int PrintItemList::GetSelected() const
{
    return m_list->currentRow();
}

void PrintItemList::Select(int index)
{
    {
        // Rebuilding the rows would report passing selections. With the signal blocked, OnSelect
        // runs once at the end, and it runs even when the row number is the same but another item
        // now stands there.
        const QSignalBlocker blocker(m_list);
        UpdateTexts();
        m_list->setCurrentRow(index);
    }
    if (OnSelect)
        OnSelect(GetSelected());
}

void PrintItemList::UpdateTexts()
{
    const QSignalBlocker blocker(m_list);
    // Must be read before clear(), which loses the current row.
    const int selected = GetSelected();
    m_list->clear();
    for (int i = 0; i < m_items.count(); ++i)
        m_list->addItem(m_items.text(i));
    m_list->setCurrentRow(selected);
}

void PrintItemList::AddItem()
{
    m_items.add();
    Select(m_items.count() - 1);
}

void PrintItemList::DeleteItem()
{
    const int index = GetSelected();
    if (index < 0)
        return;
    m_items.remove(index);
    // Deleting row 2 selects row 1. Deleting row 0 of three gives -1, no selection, unless
    // keepsSelection is set: then row 0 stays selected and shows the former second item. An
    // emptied list gives -1 either way.
    Select(m_items.keepsSelection && m_items.count() > 0 ? std::max(0, index - 1) : index - 1);
}

void PrintItemList::MoveItem(int step)
{
    const int index = GetSelected();
    const int other = index + step;
    // The index needs its own test: with nothing selected, -1 and a step of 1 would give 0, a
    // valid target.
    if (index < 0 || other < 0 || other >= m_items.count())
        return;
    m_items.exchange(index, other);
    Select(other);
}

PrintFieldListEdit::PrintFieldListEdit(TVakForm &form, PrintFieldList &fields, TPrintConfigBase &root,
                                       const Options &options)
    : m_fields(fields), m_root(root), m_options(options),
      m_list(new PrintItemList({.count = [this] { return m_fields.GetFieldCount(); },
                                .text = [this](int i) { return m_options.text(i + 1, m_fields.GetField(i)); },
                                .add =
                                    [this] {
                                        TPrintPropertyTextDataField field;
                                        field.Kind = m_options.newKind;
                                        m_fields.AddField(field);
                                    },
                                .remove = [this](int i) { m_fields.DeleteField(i); },
                                .exchange = [this](int i, int j) { m_fields.ExchangeFields(i, j); }})),
      m_noField(new QLabel(u"!!kein Feld ausgewählt"_s)), m_fieldPanel(new QWidget),
      m_editor(new TFormPrintPropertyDlgDataBaseFieldHelpDlg(&form))
{
    m_list->OnSelect = [this](int index) { ShowField(index); };
    m_fieldPanel->setObjectName(u"PanelFormatField"_s);
    m_editor->EmbedInto(m_fieldPanel);
    m_editor->SetTables(options.tables);
    // Refreshes the texts without OnSelect, so a change in the editor does not load the field into
    // it again.
    m_editor->OnChange = [this] { m_list->UpdateTexts(); };
    auto *field = new QGroupBox(u"!!Eigenschaft des Feldes"_s);
    auto *fieldLayout = new QVBoxLayout(field);
    fieldLayout->addWidget(m_noField);
    fieldLayout->addWidget(m_fieldPanel);
    fieldLayout->addStretch();
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(new QLabel(u"!!Felder:"_s));
    layout->addWidget(m_list, 1);
    layout->addWidget(field);
}

void PrintFieldListEdit::ShowFields()
{
    // With no fields, -1 still passes through OnSelect to ShowField, which then shows the hint in
    // place of the editor.
    m_list->Select(m_fields.GetFieldCount() > 0 ? 0 : -1);
}

void PrintFieldListEdit::ShowField(int index)
{
    m_noField->setVisible(index < 0);
    m_fieldPanel->setVisible(index >= 0);
    if (index >= 0)
        m_editor->SetField(m_fields.GetField(index), m_root, m_options.sources, m_options.kinds);
}

#include "moc_field_list_edit.cpp"
