/*
 * Edits a copy of the criterion's values, which the caller fetches with GetValues after the dialog
 * has closed. m_values holds them in stored form, and the view shows their display texts in the
 * same order, so a row number is also an index into m_values. The commands therefore change
 * m_values first and then call ShowValues, which rebuilds the view and selects a row. The entry
 * above the list supplies the value to add, to change to or to delete.
 */
#include "serialstart/filter_value_editor.h"

#include "ui/date_edits.h"
#include "ui/dialog_frame.h"
#include "ui/grid_commands.h"
#include "ui/message_dialogs.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "db/model/filter_criteria.h"

namespace
{
constexpr int longestNumber = 18;

FieldEdit *NewFilterValueEntry(TVakForm &form, int kind)
{
    if (IsDateFilterKind(kind)) {
        auto *date = new TCVDateEdit;
        date->setObjectName(u"DateEdit"_s);
        date->Init(form.GetConfig(), form.GetDataBaseLanguage());
        return date;
    }
    auto *text = new TextFieldEdit;
    text->setObjectName(u"ed_value"_s);
    if (kind == fkNumeric) {
        // Digits alone get through, so neither a sign nor a decimal separator can be entered.
        text->SetCharFilter([](QChar ch) { return ch >= u'0' && ch <= u'9'; });
        text->SetMaxLength(longestNumber);
    }
    return text;
}
} // namespace

TFormEdFilter::TFormEdFilter(QObject *owner, const TVakFilterTyp &criterion)
    : TVakForm(owner), m_values(criterion.FilterValue), m_texts(GetConfig(), GetDataBaseLanguage(), criterion.Art),
      m_entry(NewFilterValueEntry(*this, criterion.Art)), m_list(new QListView), m_shown(new QStringListModel(this))
{
    setObjectName(u"FormEdFilter"_s);
    setWindowTitle(u"!!Filterwerte"_s);
    auto *title = new TCVTitle(criterion.GetCaption(GetViewerLanguage(), GetConfig().GetLanguagesFallback()));
    title->SetSubCaption(u"!!Eingabe von Filterwerten"_s);
    m_list->setObjectName(u"Lbx_Values"_s);
    m_list->setModel(m_shown);
    m_list->setUniformItemSizes(true);
    m_list->setEditTriggers(QListView::NoEditTriggers);

    auto *buttons = new QVBoxLayout;
    const auto add = [&](const QString &name, const QString &caption, void (TFormEdFilter::*run)()) {
        auto *button = new QPushButton(caption);
        button->setObjectName(name);
        // In a dialog push buttons are auto-default and could be pressed by Enter; here Enter
        // belongs to the entry, which adds its value.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, Guarded(this, run));
        buttons->addWidget(button);
        return button;
    };
    // Button and key may run different methods: the button for one value deletes what stands in
    // the entry, the key on the list what is selected there.
    const auto addDeletion = [&](const QString &name, const QString &caption, void (TFormEdFilter::*run)(),
                                 void (TFormEdFilter::*runInList)(), const QKeySequence &key) {
        QPushButton *button = add(name, caption, run);
        // A click leaves the focus where it was.
        button->setFocusPolicy(Qt::NoFocus);
        AddListCommand(
            *m_list, caption, [this, runInList] { (this->*runInList)(); }, key);
        return button;
    };
    QPushButton *addButton = add(u"Btn_neu"_s, u"!!Hinzufügen"_s, &TFormEdFilter::AddValue);
    m_change = add(u"Btn_change"_s, u"!!Ändern"_s, &TFormEdFilter::ChangeValue);
    m_delete = addDeletion(u"btn_Delete"_s, u"!!Wert löschen"_s, &TFormEdFilter::DeleteValue,
                           &TFormEdFilter::DeleteSelected, Qt::Key_Delete);
    addDeletion(u"btn_DelAll"_s, u"!!Alle löschen"_s, &TFormEdFilter::DeleteAll, &TFormEdFilter::DeleteAll,
                Qt::CTRL | Qt::SHIFT | Qt::Key_Delete);
    add(u"Btn_Load"_s, u"!!Laden"_s, &TFormEdFilter::Load);
    buttons->addStretch();

    auto *values = new QVBoxLayout;
    values->addWidget(m_entry);
    values->addWidget(m_list);
    auto *content = new QHBoxLayout;
    content->addLayout(values, 1);
    content->addLayout(buttons);
    LayOutDialog(this, title, new TCVButtonPanel(dsCustom, {btSchliessen}))->addLayout(content);
    PrepareLayout();
    ResizeToText(60, 22);

    m_entry->OnKeyDown = [addButton](const QKeyEvent &event) {
        const bool isEnter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
        if (isEnter)
            addButton->click();
        return isEnter;
    };
    // Only what the user selects. A click on the value that was added last finds it selected already.
    const auto take = [this](const QModelIndex &current) { m_entry->SetValue(m_values.at(current.row())); };
    // ShowValues also changes the current row. Without the test for focus, a value just added
    // would return to the entry that AddValue has emptied.
    connect(m_list->selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this, take](const QModelIndex &current) {
                if (current.isValid() && m_list->hasFocus())
                    take(current);
            });
    connect(m_list, &QListView::clicked, this, take);
    ResetEntry();
    if (m_values.size() == 1)
        m_entry->SetValue(m_values.first());
    ShowValues(m_values.size() == 1 ? 0 : -1);
}

void TFormEdFilter::ShowValues(qsizetype selected)
{
    QStringList texts;
    texts.reserve(m_values.size());
    for (const QString &value : m_values)
        texts << m_texts.ToDisplayValue(value);
    m_shown->setStringList(texts);
    // Row -1 gives an invalid index, which leaves nothing selected. The row has to be set each
    // time, since the new texts reset the view's selection.
    m_list->setCurrentIndex(m_shown->index(int(selected), 0));
    m_change->setEnabled(!m_values.isEmpty());
    m_delete->setEnabled(!m_values.isEmpty());
}

int TFormEdFilter::GetSelected() const
{
    // A view can have a current row that is not selected, so the selection is tested first.
    return m_list->selectionModel()->hasSelection() ? m_list->currentIndex().row() : -1;
}

QString TFormEdFilter::GetEnteredValue()
{
    const QString value = m_entry->GetValue();
    // An empty entry is returned without a message. The callers do nothing in that case, just as
    // after a refused value.
    if (value.isEmpty() || IsSelectableFilterValue(m_texts.GetKind(), value))
        return value;
    ShowErrorMessage(m_texts.GetErrorText());
    m_entry->setFocus();
    return {};
}

void TFormEdFilter::ResetEntry()
{
    m_entry->SetValue(IsDateFilterKind(m_texts.GetKind()) ? NowStamp(false) : QString());
}

void TFormEdFilter::AddValue()
{
    const QString value = GetEnteredValue();
    if (value.isEmpty())
        return;
    // A value that is already there is not added twice but selected. With {10, 20}, entering 20
    // gives place 1 and changes nothing; entering 30 gives place 2 and appends it. A date stays in
    // the entry after it is added.
    qsizetype place = m_values.indexOf(value);
    if (place < 0) {
        place = m_values.size();
        m_values << value;
        if (!IsDateFilterKind(m_texts.GetKind()))
            ResetEntry();
    }
    ShowValues(place);
}

void TFormEdFilter::ChangeValue()
{
    const int selected = GetSelected();
    // Without a selection the entry is not examined, so no message about its contents appears.
    const QString value = selected < 0 ? QString() : GetEnteredValue();
    // A value that is in the list already, be it the selected one, is not taken, which keeps this
    // method from making duplicates.
    if (value.isEmpty() || m_values.contains(value))
        return;
    m_values[selected] = value;
    ShowValues(selected);
}

// The one that stands in the entry. What was added last does not, but is selected.
void TFormEdFilter::DeleteValue()
{
    const int selected = GetSelected();
    const QString entered = m_entry->GetValue();
    // The entry has precedence over the selection: with 20 selected and 10 entered, 10 goes. A
    // value that is not in the list removes nothing and stays in the entry.
    if (m_values.removeOne(entered.isEmpty() && selected >= 0 ? m_values.at(selected) : entered))
        ResetEntry();
    ShowValues();
}

// By its key, whatever stands in the entry.
void TFormEdFilter::DeleteSelected()
{
    const int selected = GetSelected();
    if (selected < 0)
        return;
    m_values.removeAt(selected);
    ResetEntry();
    // Selects the row that moved up, or the new last one: after row 2 of three goes, min(2, 1)
    // gives 1. After the only row goes, min(0, -1) gives -1, no selection.
    ShowValues(std::min(qsizetype(selected), m_values.size() - 1));
}

void TFormEdFilter::DeleteAll()
{
    m_values.clear();
    ResetEntry();
    ShowValues();
}

void TFormEdFilter::Load()
{
    // Cancelling keeps the list. FileName receives the chosen file, from which the panel takes the
    // folder for next time.
    if (!ExecuteOpenFileDialog({}, TranslateText(u"!!Alle Dateien(*.*)|*.*"_s), InitialDir, {}, FileName))
        return;
    const WaitCursor waiting;
    // The contents of the file replace the list and are not added to it.
    m_values = ReadFilterValues(FileName, m_texts);
    if (!IsDateFilterKind(m_texts.GetKind()))
        ResetEntry();
    ShowValues();
}

#include "moc_filter_value_editor.cpp"
