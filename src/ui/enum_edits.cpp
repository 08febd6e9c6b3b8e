/*
 * Edits for enumerations, in which one token is chosen or several are ticked. Filling loads tokens
 * with their texts and shows the token itself where a text is blank. In the ticking edits m_ticked
 * is the value, in the order of ticking, and the check states in m_items are kept in step with it.
 * A click changes a check state, ItemChanged carries that over to m_ticked, and ShowTicks
 * refreshes the display. IgnoreBlankText must be set before filling, KeepUnlisted before SetValue.
 */
#include "ui/enum_edits.h"

#include "ui/form_helpers.h"

#include "base/translation.h"
#include "db/catalogue_db.h"
#include "db/field_types.h"
#include "db/model/enum_set.h"
#include "imaging/named_pictures.h"

namespace
{
// As high as its rows, up to five.
class ShortList : public QListView
{
public:
    ShortList()
    {
        setEditTriggers(NoEditTriggers);
        // The fixed height policy makes the layout follow sizeHint, which depends on the number of
        // rows.
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        setUniformItemSizes(true);
    }

    QSize sizeHint() const override
    {
        // An empty list is still one row high, and from the sixth row on it scrolls. Without rows
        // sizeHintForRow gives -1, so the font height steps in. Three rows of 20 pixels with a
        // frame of 1 make 62.
        const int rows = std::clamp(model() ? model()->rowCount() : 0, 1, 5);
        const int rowHeight = std::max(sizeHintForRow(0), fontMetrics().height());
        return {QListView::sizeHint().width(), rows * rowHeight + 2 * frameWidth()};
    }
    QSize minimumSizeHint() const override { return {0, sizeHint().height()}; }
};

QString EnumOfField(TVakDbs &dbs, const QString &table, const QString &field)
{
    // Without a connection the name is empty, which leaves the lists below without entries.
    return dbs.GetConnected() ? dbs.GetFieldEnumName(table + u'.' + field) : QString();
}

QString TextLanguage(TVakDbs &dbs, const QString &language)
{
    return language.isEmpty() ? dbs.GetConfig().GetDataBaseLanguage() : language;
}

void FillChoice(ChoiceEdit &edit, TVisObject &vis, const QString &language, const QString &name, bool ignoreBlankText)
{
    edit.Clear();
    QStringList tokens;
    QStringList texts;
    if (!name.isEmpty())
        vis.ListEnumTokens({name}, tokens, texts, language, true);
    // The empty entry lets a choice be taken back. It is added only if there are tokens, so an
    // unknown enumeration gives a list with no entries at all.
    if (!tokens.isEmpty())
        edit.AddItem({}, {});
    for (qsizetype i = 0; i < tokens.size(); ++i) {
        // Empty tokens are skipped, as the empty entry already stands for them. A token X with a
        // blank text appears as X, or not at all with ignoreBlankText.
        if (!tokens[i].isEmpty() && !(texts[i].isEmpty() && ignoreBlankText))
            edit.AddItem(tokens[i], texts[i].isEmpty() ? tokens[i] : texts[i]);
    }
}
} // namespace

void TCVEnumComboBox::FillByEnumName(TVisObject &vis, const QString &language, const QString &name)
{
    FillChoice(*this, vis, language, name, IgnoreBlankText);
    // Filling by name selects the empty entry at once, whereas FillByField leaves nothing
    // selected.
    SetIndex(GetItemCount() > 0 ? 0 : -1);
}

void TCVEnumComboBox::FillByField(TVakDbs &dbs, TVisObject &vis, const QString &language, const QString &table,
                                  const QString &field)
{
    FillChoice(*this, vis, TextLanguage(dbs, language), EnumOfField(dbs, table, field), IgnoreBlankText);
    SetIndex(-1);
}

TCVEnumListBox::TCVEnumListBox(QWidget *parent) : ChoiceEdit(parent), m_list(new ShortList)
{
    m_list->setModel(m_items);
    AddControl(m_list);
    // Must follow setModel, which gives the view a new selection model; an earlier connection
    // would stay with the old one.
    connect(m_list->selectionModel(), &QItemSelectionModel::currentRowChanged, this, [this] { Changed(); });
}

void TCVEnumListBox::FillByField(TVakDbs &dbs, TVisObject &vis, const QString &language, const QString &table,
                                 const QString &field)
{
    FillChoice(*this, vis, TextLanguage(dbs, language), EnumOfField(dbs, table, field), IgnoreBlankText);
    SetIndex(-1);
    // The height depends on the rows just added, so the layout has to ask for it again.
    m_list->updateGeometry();
}

int TCVEnumListBox::GetIndex() const
{
    return m_list->currentIndex().row();
}

void TCVEnumListBox::SetIndex(int index)
{
    // An index of -1 gives an invalid model index, which clears the current row; GetIndex then
    // reads -1 again.
    m_list->setCurrentIndex(m_items->index(index, 0));
}

EnumCheckEdit::EnumCheckEdit(QWidget *parent) : ChoiceEdit(parent)
{
    connect(m_items, &QStandardItemModel::itemChanged, this, &EnumCheckEdit::ItemChanged);
}

void EnumCheckEdit::Clear()
{
    ChoiceEdit::Clear();
    // Emptied before ShowTicks, which may look up the item of each ticked token, and those items
    // are gone.
    m_ticked.clear();
    ShowTicks();
}

void EnumCheckEdit::AddEntry(const QString &token, const QString &text)
{
    // Keeps tokens unique, which IndexOfToken depends on: a repeated token replaces the former
    // entry and moves to the end.
    if (const int former = IndexOfToken(token); former >= 0)
        m_items->removeRow(former);
    AddItem(token, text.isEmpty() ? token : text);
    QStandardItem *item = m_items->item(GetItemCount() - 1);
    item->setCheckable(true);
}

void EnumCheckEdit::Fill(TVakDbs &dbs, const QString &language, const QString &name)
{
    Clear();
    if (dbs.GetConnected() && !name.isEmpty()) {
        TVakRecords records;
        SelectEnumRecordsSorted(records, dbs, name, true, TextLanguage(dbs, language));
        for (const TVakRecord &record : records) {
            const QString &token = record.Value(u"E_TOKEN"_s);
            const QString text = record.ValueOrEmpty(u"S_BENENN"_s);
            if (!token.isEmpty() && !(text.isEmpty() && IgnoreBlankText))
                AddEntry(token, text);
        }
    }
    // Without entries there is nothing to tick, so the edit stays disabled, as its subclasses
    // start out.
    setEnabled(GetItemCount() > 0);
    ShowTicks();
}

void EnumCheckEdit::FillByField(TVakDbs &dbs, const QString &language, const QString &table, const QString &field)
{
    const auto description = dbs.GetConfig().GetDataBaseDescription();
    const TVakDataBaseField *described = description->FindField(table, field);
    // Only a set brings its own separator; other fields keep the one already in m_separator.
    if (const auto *config = described ? dynamic_cast<const TSoEnumTypeConfig *>(&described->GetTypeConfig()) : nullptr)
        m_separator = config->GetSeparator(true, false);
    Fill(dbs, language, EnumOfField(dbs, table, field));
}

QString EnumCheckEdit::GetValue() const
{
    // The order is part of the value: ticking B and then A puts B first.
    return EncodeSoeStrings(m_ticked);
}

void EnumCheckEdit::SetValue(const QString &value)
{
    // Holds off ItemChanged, which would otherwise answer every setCheckState below; Changed is
    // called once at the end instead.
    const QScopedValueRollback updating(m_updating, true);
    RemoveUnlisted();
    m_ticked.clear();
    for (const QString &token : SplitSoeValues(value)) {
        // With A and B listed, the tokens A, X, A tick A and X if KeepUnlisted is set, X getting
        // an entry of its own. Otherwise X is dropped and only A is ticked. A repeated token
        // counts once.
        if (IndexOfToken(token) < 0 && KeepUnlisted)
            m_items->item(AddUnlisted(token))->setCheckable(true);
        if (IndexOfToken(token) >= 0 && !m_ticked.contains(token))
            m_ticked << token;
    }
    for (int i = 0; i < GetItemCount(); ++i)
        m_items->item(i)->setCheckState(m_ticked.contains(GetToken(i)) ? Qt::Checked : Qt::Unchecked);
    ShowTicks();
    Changed();
}

QStringList EnumCheckEdit::GetValues(const QString &format) const
{
    QStringList values;
    for (const QString &token : m_ticked)
        values << FormatValue(KeepWrapped ? EncodeSoeValue(token) : token, format);
    return values;
}

QString EnumCheckEdit::GetTickedText() const
{
    QStringList texts;
    // Needs an entry for every ticked token; SetValue ensures this by ticking only what the list
    // contains.
    for (const QString &token : m_ticked)
        texts << m_items->item(IndexOfToken(token))->text();
    return texts.join(m_separator);
}

void EnumCheckEdit::ItemChanged(const QStandardItem *item)
{
    const QString token = GetToken(item->row());
    const bool ticked = item->checkState() == Qt::Checked;
    // The signal also comes for changes other than ticking, such as a new text. These, and the
    // changes made by SetValue, must not touch m_ticked.
    if (m_updating || ticked == m_ticked.contains(token))
        return;
    if (ticked)
        m_ticked << token;
    else
        m_ticked.removeOne(token);
    ShowTicks();
    Changed();
}

void EnumCheckEdit::AddSortActions(QMenu &menu)
{
    const auto add = [&](const QString &picture, const QString &caption, bool descending) {
        QAction *action = menu.addAction(GetNamedPicture(picture).Icon(), TranslateText(caption));
        action->setEnabled(TickCount() > 1);
        // Captures descending by value, because the action is triggered after this method has
        // returned.
        connect(action, &QAction::triggered, this, [this, descending] { Sort(descending); });
    };
    add(u"ImgSortAscending"_s, u"!!Aufsteigend sortieren"_s, false);
    add(u"ImgSortDescending"_s, u"!!Absteigend sortieren"_s, true);
}

void EnumCheckEdit::Sort(bool descending)
{
    T2DStringArray grid;
    // Sorts by the shown text regardless of case, with the encoded token carried along in the
    // second column. Only m_ticked gets a new order; the entries of the list stay where they are.
    for (const QString &token : m_ticked)
        grid.AddRow({UpperCaseText(m_items->item(IndexOfToken(token))->text()), EncodeSoeValue(token)});
    m_ticked = SplitSoeValues(SoeValueFromGrid(grid, descending));
    ShowTicks();
    Changed();
}

// A drop-down list that stays open while its entries are ticked, and shows the texts of all that are.
class TCVEnumCheckComboBox::List : public DropDownList
{
public:
    List()
    {
        setMaxVisibleItems(8);
        // Keys arrive at the view but mouse events at its viewport, so both are watched.
        view()->installEventFilter(this);
        view()->viewport()->installEventFilter(this);
    }

    void SetText(const QString &text)
    {
        m_text = text;
        SetPlainHint(*this, text);
        update();
    }

    void showPopup() override
    {
        DropDownList::showPopup();
        // ShowTicks leaves the combo box without a current entry; the space key needs one to
        // toggle.
        view()->setCurrentIndex(model()->index(0, 0));
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QStylePainter painter(this);
        QStyleOptionComboBox option;
        initStyleOption(&option);
        painter.drawComplexControl(QStyle::CC_ComboBox, option);
        const QRect place = style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
        // Draws the joined texts in place of the current entry, of which there is none, shortened
        // to the width of the field.
        option.currentText = fontMetrics().elidedText(m_text, Qt::ElideRight, place.width() - 4);
        painter.drawControl(QStyle::CE_ComboBoxLabel, option);
    }

    void keyPressEvent(QKeyEvent *event) override
    {
        const int key = event->key();
        // Up and Down would change the current entry of an ordinary combo box; here they open the
        // list. Other keys are passed on to the parent.
        if (key == Qt::Key_F4 || key == Qt::Key_Space || key == Qt::Key_Down || key == Qt::Key_Up)
            showPopup();
        else
            event->ignore();
    }

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // The second of two quick clicks arrives as a double click and has to count as a press
        // too, or it would toggle nothing.
        const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
        if (watched == view()->viewport() && (isPress || event->type() == QEvent::MouseButtonRelease)) {
            const QModelIndex entry = view()->indexAt(static_cast<QMouseEvent *>(event)->position().toPoint());
            // An entry toggles only if press and release both fall on it. Releasing outside the
            // entries compares two invalid indexes, which Toggle ignores.
            if (isPress)
                m_pressed = entry;
            else if (std::exchange(m_pressed, {}) == entry) // the click that opened the list ends over it
                Toggle(entry);
            // A press goes on to the view, but the release is swallowed, which keeps the list
            // open.
            return !isPress;
        }
        if (event->type() == QEvent::KeyPress && watched == view()) {
            const int key = static_cast<QKeyEvent *>(event)->key();
            if (key == Qt::Key_Space) {
                Toggle(view()->currentIndex());
                return true;
            }
            // Closes the list without toggling; the ticks made so far have already taken effect.
            if (key == Qt::Key_Return || key == Qt::Key_Enter) {
                hidePopup();
                return true;
            }
        }
        return DropDownList::eventFilter(watched, event);
    }

private:
    void Toggle(const QModelIndex &index)
    {
        if (index.isValid()) {
            const bool ticked = index.data(Qt::CheckStateRole).toInt() == Qt::Checked;
            // Going through the model raises itemChanged, by which EnumCheckEdit learns of the
            // tick.
            model()->setData(index, ticked ? Qt::Unchecked : Qt::Checked, Qt::CheckStateRole);
        }
    }

    QString m_text;
    QPersistentModelIndex m_pressed;
};

TCVEnumCheckComboBox::TCVEnumCheckComboBox(QWidget *parent) : EnumCheckEdit(parent), m_list(new List)
{
    KeepWrapped = true;
    m_list->setModel(m_items);
    AddControl(m_list);
    m_sort = AddButton(u"ImgSort"_s, u"!!Sortieren"_s);
    m_sort->setPopupMode(QToolButton::InstantPopup);
    auto *menu = new QMenu(m_sort);
    connect(menu, &QMenu::aboutToShow, this, [this, menu] {
        // Rebuilt at each opening, since the actions are enabled according to the number of ticks
        // at that moment.
        menu->clear();
        AddSortActions(*menu);
    });
    m_sort->setMenu(menu);
    m_sort->hide();
    setEnabled(false);
}

void TCVEnumCheckComboBox::SetSortButtonVisible(bool visible)
{
    m_sort->setVisible(visible);
}

void TCVEnumCheckComboBox::ShowTicks()
{
    // No single entry is the current one; what the box shows comes from SetText.
    m_list->setCurrentIndex(-1);
    m_list->SetText(GetTickedText());
    m_sort->setEnabled(TickCount() > 1);
}

TCVEnumCheckListBox::TCVEnumCheckListBox(QWidget *parent) : EnumCheckEdit(parent), m_list(new ShortList)
{
    m_list->setModel(m_items);
    AddControl(m_list);
    connect(m_list, &QListView::customContextMenuRequested, this, &TCVEnumCheckListBox::OpenMenu);
    setEnabled(false);
}

void TCVEnumCheckListBox::SetSortMenuVisible(bool visible)
{
    // Qt emits customContextMenuRequested only under the custom policy, so otherwise OpenMenu is
    // not reached.
    m_list->setContextMenuPolicy(visible ? Qt::CustomContextMenu : Qt::DefaultContextMenu);
}

void TCVEnumCheckListBox::OpenMenu(const QPoint &place)
{
    QMenu menu;
    // A disabled first line serves as heading and shows the ticked texts in their present order.
    menu.addAction(GetTickedText())->setEnabled(false);
    menu.addSeparator();
    AddSortActions(menu);
    // The place is relative to the viewport. exec returns only when the menu has closed, so a
    // local menu suffices.
    menu.exec(m_list->viewport()->mapToGlobal(place));
}

void TCVEnumCheckListBox::ShowTicks()
{
    m_list->updateGeometry();
    // Up to five rows are all in view; beyond that ticked ones can be scrolled away, and the hint
    // names them.
    SetPlainHint(*m_list, GetItemCount() > 5 ? GetTickedText() : QString());
}

#include "moc_enum_edits.cpp"
