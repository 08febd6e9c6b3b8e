/*
 * Provides modal dialogs for a row filter, for a single item of it and for the page sizes between
 * which a page is printed. The filter dialog works on its own copy: commands change the items of
 * m_filter, FilterToGrid then rebuilds the grid from them, and TakeOver writes the copy back with
 * OK. Fields and operators are edited in a second dialog, opened through EditFilterItem, which
 * also keeps a copy until OK. RegisterFilterEditors makes the filter and page size dialogs
 * available as property editors.
 */
#include "print/forms/filter_dialogs.h"

#include "base/translation.h"
#include "imaging/named_pictures.h"
#include "print/forms/property_list.h"
#include "print/geometry_properties.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/guarded.h"
#include "ui/message_dialogs.h"
#include "ui/tool_bars.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QTableWidget>

namespace
{
using FilterField = TPrintPropertyTextDataField;
using FilterOperator = TPrintPropertyRowFilter::TPrintPropertyRowFilterOperator;

// Feeds both the menu for new items and the operator box, in this order.
const QStringList FilterOperators = {u"("_s, u")"_s, u"="_s,  u"like"_s, u"not like"_s, u"<>"_s,
                                     u"<"_s, u">"_s, u"<="_s, u">="_s,   u"and"_s,      u"or"_s};

// The last filter that was copied, for all dialogs of the program.
std::optional<TPrintPropertyRowFilter> &CopiedFilter()
{
    // Empty until the first copy; it then outlives the dialog, so a filter copied in one can be
    // pasted in another.
    static std::optional<TPrintPropertyRowFilter> filter;
    return filter;
}

// Edits one filter item, which holds either a field or an operator; that choice decides which
// controls are built. It is fixed while the dialog is open.
class TFormDlgPrintRowPropertyFilterField : public TVakForm
{
public:
    TFormDlgPrintRowPropertyFilterField(TPrintPropertyRowFilter::Item &item, TPrintConfigBase &root,
                                        const TextFieldSources &sources)
        : TVakForm(GetMainForm()), m_edited(item), m_item(item)
    {
        SetConfig(&root.GetConfig());
        setObjectName(u"FormDlgPrintRowPropertyFilterField"_s);
        setWindowTitle(u"!!Feld definieren"_s);
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this] {
            // The caller's item changes only here, so cancelling leaves it untouched.
            m_edited = m_item;
            accept();
        };
        QVBoxLayout *layout = LayOutDialog(this, nullptr, buttons);
        // Both branches pass on a reference into m_item, not a copy. Nothing may put the other
        // alternative into m_item while the controls exist.
        if (auto *field = std::get_if<FilterField>(&m_item))
            layout->addWidget(NewFieldPanel(*field, root, sources));
        else
            layout->addLayout(NewOperatorLayout(std::get<FilterOperator>(m_item)));
        PrepareLayout();
    }

private:
    QWidget *NewFieldPanel(FilterField &field, TPrintConfigBase &root, const TextFieldSources &sources)
    {
        using FieldEditorForm = TFormPrintPropertyDlgDataBaseFieldHelpDlg;
        auto *panel = Named(u"tshStandard"_s, new QWidget);
        auto *editor = new FieldEditorForm(this);
        editor->SetTables({u"KATALOG"_s, u"MAT"_s, u"PREISE"_s});
        editor->ShowKindSelector(true);
        // The kinds form a bit mask. The shift binds tighter than the |, so this adds the bit for
        // fixed texts to those of SingleKinds.
        editor->SetField(field, root, sources, FieldEditorForm::SingleKinds | 1 << fkFixedText,
                         TPrintFieldFunction::ForFilters);
        editor->EmbedInto(panel);
        return panel;
    }

    QLayout *NewOperatorLayout(FilterOperator &edited)
    {
        auto *words = Named(u"ComboBoxOP"_s, new QComboBox);
        words->addItems(FilterOperators);
        // A box that is not editable can select only entries it has. A word from outside the list
        // is therefore added, or the box would show another operator than the item holds.
        if (!FilterOperators.contains(edited.OperatorText))
            words->addItem(edited.OperatorText);
        words->setCurrentText(edited.OperatorText);
        // Connected only after the box is filled: addItems makes the first entry current, and an
        // earlier connection would have written "(" into the operator.
        connect(words, &QComboBox::currentTextChanged, this,
                [&edited](const QString &word) { edited.OperatorText = word; });
        auto *layout = new QFormLayout;
        layout->addRow(u"!!Operator"_s, words);
        return layout;
    }

    TPrintPropertyRowFilter::Item &m_edited;
    TPrintPropertyRowFilter::Item m_item;
};

// Edits the two size limits of a page. A size is stored as its position in Names, so the entries
// of both boxes must keep that order.
class TFormPrintPropertyAutoPageSize : public TVakForm
{
public:
    explicit TFormPrintPropertyAutoPageSize(TPrintPropertyAutoPageSize &property) : TVakForm(GetMainForm())
    {
        setObjectName(u"FormPrintPropertyAutoPageSize"_s);
        setWindowTitle(u"!!Seitensteuerung"_s);
        auto *form = new QFormLayout;
        const auto add = [&](const QString &name, const QString &caption, quint8 size) {
            auto *sizes = new QComboBox;
            sizes->setObjectName(name);
            // An empty name still gets an entry, with a caption of its own; leaving it out would
            // shift the positions of the names after it.
            for (const QString &text : TPrintPropertyAutoPageSize::Names)
                sizes->addItem(text.isEmpty() ? TranslateText(u"!!Keine Angabe"_s) : text);
            sizes->setCurrentIndex(size);
            form->addRow(caption, sizes);
            return sizes;
        };
        QComboBox *from = add(u"ComboFrom"_s, u"!!Seite nur drucken, falls Zeichnung größer als"_s, property.FromSize);
        QComboBox *to = add(u"ComboTo"_s, u"!!und kleiner gleich"_s, property.ToSize);
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this, &property, from, to] {
            // With nothing selected the index is -1, which the cast alone would turn into 255; max
            // makes it 0.
            property.FromSize = quint8(std::max(0, from->currentIndex()));
            property.ToSize = quint8(std::max(0, to->currentIndex()));
            accept();
        };
        LayOutDialog(this, nullptr, buttons)->addLayout(form);
        PrepareLayout();
    }
};
// Edits a filter as a grid of one row in which column i shows Items[i]. The methods rely on this
// match, so each change to the items must end in FilterToGrid.
class TFormDlgPrintRowProperty : public TVakForm
{
public:
    // With OK the filter changes, and the row, which can be null.
    TFormDlgPrintRowProperty(TPrintPropertyRowFilter &filter, const TextFieldSources &sources, quint8 massSystem,
                             PrintRowSettings *row);

private:
    QWidget *NewRowPanel();
    QWidget *NewFilterPanel();
    void AddCommands(QMenu &menu);
    void FilterToGrid(int selected);
    int GetSelected() const;
    void Insert(const TPrintPropertyRowFilter::Item &item);
    void AddField();
    void EditItem();
    void MoveItem(int from, int to);
    void DeleteItem();
    void Test();
    void TakeOver();

    // The caller's filter, written only by TakeOver; everything else works on m_filter.
    TPrintPropertyRowFilter &m_edited;
    TPrintPropertyRowFilter m_filter;
    TPrintConfigBase &m_root;
    const TextFieldSources m_sources;
    // Null when a filter is edited without a table row; the height controls are then hidden and
    // their values are not used.
    PrintRowSettings *const m_row;
    PrintLengthEdit *const m_height;
    QCheckBox *const m_autoHeight;
    QTableWidget *const m_grid;
};

TFormDlgPrintRowProperty::TFormDlgPrintRowProperty(TPrintPropertyRowFilter &filter, const TextFieldSources &sources,
                                                   quint8 massSystem, PrintRowSettings *row)
    : TVakForm(GetMainForm()), m_edited(filter), m_root(GetPrintRoot(filter)), m_sources(sources), m_row(row),
      m_height(new PrintLengthEdit(massSystem, {.largest = 5000, .step = 0.01})),
      m_autoHeight(new QCheckBox(u"!!Zeilenhöhe automatisch vergrößern"_s)), m_grid(new QTableWidget)
{
    SetConfig(&m_root.GetConfig());
    setObjectName(u"FormDlgPrintRowProperty"_s);
    setWindowTitle(row ? u"!!Zeileneigenschaften"_s : u"!!Filtereigenschaften"_s);
    // Must come before FilterToGrid at the end, which reads the copy.
    m_filter.Assign(filter);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] { TakeOver(); };
    buttons->AddCustomButton(u"btnTest"_s, u"!!Test"_s, [this] { Test(); });
    buttons->SetCustomButtonsLeft(true);
    QVBoxLayout *layout = LayOutDialog(this, new TCVTitle(windowTitle()), buttons);
    layout->addWidget(NewRowPanel());
    layout->addWidget(NewFilterPanel(), 1);
    ResizeToText(80, row ? 18 : 13);
    PrepareLayout();
    FilterToGrid(0);
}

QWidget *TFormDlgPrintRowProperty::NewRowPanel()
{
    // The controls are filled and put into the panel even without a row, from the defaults. They
    // were created with the dialog and get their parent through this layout.
    const PrintRowSettings row = m_row ? *m_row : PrintRowSettings();
    m_height->setObjectName(u"EditSize"_s);
    m_height->SetLength(row.height);
    m_autoHeight->setObjectName(u"cb_AutoHeight"_s);
    m_autoHeight->setChecked(row.autoHeight);
    auto *panel = Named(u"pnlRow"_s, new QWidget);
    auto *layout = new QFormLayout(panel);
    layout->setContentsMargins({});
    layout->addRow(u"!!Zeilenhöhe"_s, m_height);
    layout->addRow(m_autoHeight);
    panel->setVisible(m_row);
    return panel;
}

QWidget *TFormDlgPrintRowProperty::NewFilterPanel()
{
    auto *menu = Named(u"popGrid"_s, new QMenu(this));
    // The menu must be complete before the tool bar is built from it; the same menu also opens on
    // a right click in the grid.
    AddCommands(*menu);
    auto *toolBar = new TCVEditToolBar;
    toolBar->BuildFromMenu(menu);

    m_grid->setObjectName(u"GridFilter"_s);
    m_grid->setRowCount(1);
    m_grid->verticalHeader()->hide();
    m_grid->horizontalHeader()->setSectionsMovable(true);
    m_grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_grid->setSelectionMode(QAbstractItemView::SingleSelection);
    m_grid->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_grid, &QWidget::customContextMenuRequested, this,
            [this, menu](QPoint point) { menu->popup(m_grid->viewport()->mapToGlobal(point)); });
    connect(m_grid, &QTableWidget::cellDoubleClicked, this, Guarded([this](int, int) { EditItem(); }));
    // The header is still busy with its own move.
    connect(m_grid->horizontalHeader(), &QHeaderView::sectionMoved, this, Guarded([this](int, int from, int to) {
                {
                    // Puts the dragged column back, since only the items may change their order,
                    // not the columns. After a drag from 0 to 2, moveSection(2, 0) restores the
                    // header and MoveItem(0, 2) then moves the item. Without the blocker, the way
                    // back would count as another move by the user.
                    const QSignalBlocker blocker(m_grid->horizontalHeader());
                    m_grid->horizontalHeader()->moveSection(to, from);
                }
                MoveItem(from, to);
            }),
            Qt::QueuedConnection);

    auto *panel = new QWidget;
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(new QLabel(u"!!Filter"_s));
    layout->addWidget(toolBar);
    layout->addWidget(m_grid, 1);
    return panel;
}

void TFormDlgPrintRowProperty::AddCommands(QMenu &menu)
{
    QMenu *newItem = menu.addMenu(GetNamedPicture(u"ImgNew"_s).Icon(), u"!!Neu"_s);
    newItem->addAction(u"!!Feld"_s, this, Guarded([this] { AddField(); }));
    // Each action keeps its own copy of the word, as it runs long after the loop.
    for (const QString &word : FilterOperators)
        newItem->addAction(word, this, Guarded([this, word] { Insert(FilterOperator{word}); }));
    const auto add = [&](const QString &picture, const QString &caption, const std::function<void()> &run,
                         const QKeySequence &key = {}) {
        QAction *command = AddListCommand(*m_grid, caption, run, key);
        command->setIcon(GetNamedPicture(picture).Icon());
        menu.addAction(command);
    };
    add(
        u"ImgEdit"_s, u"!!Bearbeiten"_s, [this] { EditItem(); }, Qt::Key_F2);
    // At the first column the target is -1, which MoveItem ignores; the command to the right
    // relies on the same check at the other end.
    add(
        u"ImgBack"_s, u"!!nach links"_s, [this] { MoveItem(GetSelected(), GetSelected() - 1); },
        Qt::ALT | Qt::Key_Left);
    add(
        u"ImgForward"_s, u"!!nach rechts"_s, [this] { MoveItem(GetSelected(), GetSelected() + 1); },
        Qt::ALT | Qt::Key_Right);
    add(
        u"ImgDelete"_s, u"!!Löschen"_s, [this] { DeleteItem(); }, Qt::Key_Delete);
    // Starts from a new filter each time and copies the content into it, so an earlier copy is
    // dropped.
    add(u"ImgToClipboard"_s, u"!!Kopieren"_s, [this] { CopiedFilter().emplace().Assign(m_filter); });
    // Replaces the whole filter instead of inserting into it. With nothing copied yet, the filter
    // stays as it is and the grid is just drawn again.
    add(u"ImgFromClipboard"_s, u"!!Paste"_s, [this] {
        if (CopiedFilter())
            m_filter.Assign(*CopiedFilter());
        FilterToGrid(GetSelected());
    });
}

int TFormDlgPrintRowProperty::GetSelected() const
{
    // Gives 0 when no cell is current, so with an empty filter the result is not a valid index.
    // Callers compare it with the number of items first.
    return std::max(0, m_grid->currentColumn());
}

void TFormDlgPrintRowProperty::FilterToGrid(int selected)
{
    const int count = int(m_filter.Items.size());
    m_grid->clearContents();
    // An empty filter keeps one blank column. This also keeps the upper limit of the clamp below
    // at 0 or more, as std::clamp requires.
    m_grid->setColumnCount(std::max(1, count));
    for (int column = 0; column < count; ++column) {
        const auto &item = m_filter.Items[size_t(column)];
        const auto *field = std::get_if<FilterField>(&item);
        auto *cell = new QTableWidgetItem(field ? field->GetDisplayText(GetConfig())
                                                : std::get<FilterOperator>(item).OperatorText);
        cell->setTextAlignment(Qt::AlignCenter);
        m_grid->setItem(0, column, cell);
    }
    m_grid->resizeColumnsToContents();
    // After the last of three items is deleted, selected is still 2 but two columns remain, so
    // column 1 becomes current.
    m_grid->setCurrentCell(0, std::clamp(selected, 0, m_grid->columnCount() - 1));
}

// Behind the selected one.
void TFormDlgPrintRowProperty::Insert(const TPrintPropertyRowFilter::Item &item)
{
    // With three items and column 1 selected the place is 2. In an empty filter GetSelected() + 1
    // gives 1, and the number of items brings it down to 0.
    const int place = std::min(GetSelected() + 1, int(m_filter.Items.size()));
    m_filter.Items.insert(m_filter.Items.begin() + place, item);
    FilterToGrid(place);
}

void TFormDlgPrintRowProperty::AddField()
{
    // The new field stays outside the filter while it is edited and is inserted only with OK.
    FilterField field;
    field.Kind = fkFixedText;
    TPrintPropertyRowFilter::Item item = field;
    if (EditFilterItem(item, m_root, m_sources))
        Insert(item);
}

void TFormDlgPrintRowProperty::EditItem()
{
    const int selected = GetSelected();
    // The size is tested first because the blank column of an empty filter can be double-clicked
    // too. The dialog gets the item in m_filter itself, so with OK only the grid is left to
    // update.
    if (selected < int(m_filter.Items.size()) && EditFilterItem(m_filter.Items[size_t(selected)], m_root, m_sources))
        FilterToGrid(selected);
}

void TFormDlgPrintRowProperty::MoveItem(int from, int to)
{
    const int count = int(m_filter.Items.size());
    // Refuses the blank column as a source and targets beyond either end.
    if (from >= count || to < 0 || to >= count)
        return;
    const auto items = m_filter.Items.begin();
    // Moves one item and shifts those in between by one place. With A B C D, from 0 to 2 gives B C
    // A D, and from 2 to 0 gives C A B D.
    if (from < to)
        std::rotate(items + from, items + from + 1, items + to + 1);
    else
        std::rotate(items + to, items + from, items + from + 1);
    FilterToGrid(to);
}

void TFormDlgPrintRowProperty::DeleteItem()
{
    const int selected = GetSelected();
    if (selected < int(m_filter.Items.size()))
        m_filter.Items.erase(m_filter.Items.begin() + selected);
    FilterToGrid(selected);
}

// With values that the user gives.
void TFormDlgPrintRowProperty::Test()
{
    // The values entered go into this copy, so a test leaves the edited filter unchanged.
    TPrintPropertyRowFilter tested;
    tested.Assign(m_filter);
    QString expression;
    for (auto &item : tested.Items) {
        auto *field = std::get_if<FilterField>(&item);
        if (!field) {
            expression += std::get<FilterOperator>(item).OperatorText;
            continue;
        }
        QString value;
        // Fixed texts bring their own value; for each other field the user is asked, and
        // cancelling one question ends the test without a result.
        if (field->Kind == fkFixedText)
            value = field->GetText(GetConfig().GetViewerLanguage());
        else if (!ExecuteInputQuery(TranslateText(u"!!Geben Sie den Wert ein"_s), field->GetDisplayText(GetConfig()),
                                    value))
            return;
        field->DataValue.SetText(value);
        // The expression is only for display and Evaluate does not receive it. A field with 12,
        // the operator < and a field with 20 read as "12"<"20", followed by = 1 or = 0.
        expression += u'"' + value + u'"';
    }
    QString message;
    const bool matches = tested.Evaluate(message);
    // A message from Evaluate takes the place of the result.
    ShowInfoMessage(message.isEmpty() ? expression + " = "_L1 + (matches ? u'1' : u'0') : message);
}

void TFormDlgPrintRowProperty::TakeOver()
{
    // Row and filter are written together, and only here, so cancelling changes neither.
    if (m_row)
        *m_row = {.height = double(RoundCommercial(m_height->GetLength())), .autoHeight = m_autoHeight->isChecked()};
    m_edited.Assign(m_filter);
    accept();
}

} // namespace

bool ShowRowProperties(TPrintPropertyRowFilter &filter, const TextFieldSources &sources, quint8 massSystem,
                       PrintRowSettings *row)
{
    // The dialog keeps references to the filter and the row. They stay valid because ShowModal
    // returns before the temporary dialog and the arguments end.
    return TFormDlgPrintRowProperty(filter, sources, massSystem, row).ShowModal();
}

bool ShowAutoPageSize(TPrintPropertyAutoPageSize &property)
{
    return TFormPrintPropertyAutoPageSize(property).ShowModal();
}

bool EditFilterItem(TPrintPropertyRowFilter::Item &item, TPrintConfigBase &root, const TextFieldSources &sources)
{
    return TFormDlgPrintRowPropertyFilterField(item, root, sources).ShowModal();
}

void RegisterFilterEditors()
{
    // The editor is found by the class name, while the cast inside is unchecked: name and cast
    // must stay in step. No row is passed, so the dialog shows the filter alone and the unit
    // matters only to the hidden height field.
    RegisterPropertyEditor(u"TPrintPropertyRowFilter"_s, [](TPrintProperty &property, QPoint) {
        const TextFieldSources sources = {.higherLevel = true,
                                          .fieldTypes = GetPrintRoot(property).GetTextDataCode({})};
        return ShowRowProperties(static_cast<TPrintPropertyRowFilter &>(property), sources, msCentimetres);
    });
    RegisterPropertyEditor(u"TPrintPropertyAutoPageSize"_s, [](TPrintProperty &property, QPoint) {
        return ShowAutoPageSize(static_cast<TPrintPropertyAutoPageSize &>(property));
    });
}
