/*
 * Edits a list of parts-list columns in a grid turned on its side: a grid column stands for a list
 * column, a row for one of its properties, and an empty column at the end takes new ones.
 * LoadSettings copies the list from an external object or the configuration into m_columns; the
 * grid callbacks work on that copy, and DoSave writes it back when something was changed. When
 * columns come, go or move, ShowColumns builds the grid anew. The matrix dialog edits further
 * options of the list and embeds a second such editor for its product dialog.
 */
#include "catalog/forms/column_editor.h"

#include "db/edit_fields.h"
#include "ui/choice_edits.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/field_selection.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/guarded.h"
#include "ui/language_edits.h"

#include "base/app_loop.h"
#include "base/html_snippets.h"
#include "base/language_plugins.h"
#include "base/translation.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QSpinBox>

namespace
{
constexpr int LargestWidth = 1000;
const QList<EditCharCase> CharCases = {ecNormal, ecUpperCase, ecLowerCase};

QPushButton *NewButton(const QString &name, const QString &caption)
{
    auto *button = new QPushButton(caption);
    button->setObjectName(name);
    // Otherwise Enter in a dialog could press this button, as QDialog makes its push buttons
    // auto-default.
    button->setAutoDefault(false);
    return button;
}

QSpinBox *NewNumberEdit(const QString &name, int largest)
{
    auto *edit = new QSpinBox;
    edit->setObjectName(name);
    // Has to be set before a value: QSpinBox clamps to its range, which by default ends at 99.
    // With a largest value of 1000, 1200 turns into 1000.
    edit->setRange(0, largest);
    return edit;
}
} // namespace

// A row of the grid: a flag or text of the column, or a field of the whole list that holds the name of one column.
struct TFormStkListeFelderIntern::Property {
    using Flag = bool TStuecklistenFeld::*;
    using Text = QString TStuecklistenFeld::*;
    using ColumnName = QString TEbenenDaten::*;

    QString caption;
    // Empty for rows such as width or text that need code of their own; CellText, NewEditor and
    // SetText tell those by the row kind.
    std::variant<std::monostate, Flag, Text, ColumnName> value = {};

    // True for the sort field and the sheet index, which HasBox offers only when the external list
    // is a TEbenenDaten.
    bool IsOfType() const
    {
        const auto *name = std::get_if<ColumnName>(&value);
        return name && (*name == &TEbenenDaten::SortFeld || *name == &TEbenenDaten::BlattIndexFeld);
    }
};

// Finds the entry by the distance of the row kind from frFeldName, so the table has to follow the
// order of TFeldRows without gaps: the kind one above frFeldName takes the second entry, the
// width. The row number counts only within m_rows, which may leave out or reorder kinds.
const TFormStkListeFelderIntern::Property &TFormStkListeFelderIntern::PropertyAt(int row) const
{
    static const Property properties[] = {
        {u"!!Feld:"_s},
        {u"!!Breite:"_s},
        {u"!!Text:"_s},
        {u"!!Üb.Baugruppe:"_s, &TStuecklistenFeld::Verwendungsfeld},
        {u"!!Muss-Feld:"_s, &TStuecklistenFeld::MussFeld},
        {u"!!Editierbar:"_s, &TStuecklistenFeld::Editing},
        {u"!!sichtbar:"_s, &TStuecklistenFeld::Visible},
        {u"!!Zusatzdaten:"_s},
        {u"!!Positionsfeld:"_s, Property::ColumnName(&TEbenenDaten::KeyFeld)},
        {u"!!Positionsfeld 3D:"_s, Property::ColumnName(&TEbenenDaten::KeyFeld3D)},
        {u"!!Sortierung:"_s, &TEbenenDaten::SortFeld},
        {u"!!Blattindex:"_s, &TEbenenDaten::BlattIndexFeld},
        {u"!!in Hotspot:"_s, &TStuecklistenFeld::InLinksAnzeigen},
        {u"!!in Flyer:"_s, &TStuecklistenFeld::InFlyerAnzeigen},
        {u"!!in Zusatzinfo:"_s, &TStuecklistenFeld::InRelatedInfoAnzeigen},
        {u"!!Sprache:"_s, &TStuecklistenFeld::Sprache},
        {u"!!Warenkorb:"_s, &TStuecklistenFeld::URLParamName},
        {u"!!Internet"_s},
        {u"!!Spalte mit Filter:"_s, &TStuecklistenFeld::ColumnFilterEnabled},
        {u"!!Suche disjunkt:"_s, &TStuecklistenFeld::SearchDisjunctive},
        {u"!!Export:"_s, &TStuecklistenFeld::InExport},
        {u"!!Man. kein Edit:"_s, &TStuecklistenFeld::NoManEdit},
        {u"!!Man. Kumulierung:"_s, &TStuecklistenFeld::Accumulation},
        {u"!!Eingabe:"_s},
        {u"!!Export-Name:"_s, &TStuecklistenFeld::ExportName},
        {u"!!Genaue Suche:"_s, &TStuecklistenFeld::ExactSearch},
        {u"!!Nur Text-ID:"_s, &TStuecklistenFeld::OnlyTextIdAllowed},
    };
    return properties[m_rows.at(row) - frFeldName];
}

TFormStkListeFelderIntern::TFormStkListeFelderIntern(QObject *owner)
    : TPelmarOptForm(owner), m_language(Named(u"ComboBoxSprache"_s, new DropDownList)),
      m_matrix(Named(u"CheckBoxMatrix"_s, new QCheckBox(u"!!Variantenstückliste"_s))),
      m_matrixSettings(NewButton(u"ButtonMatrix"_s, u"!!Einstellungen"_s)), m_grid(Named(u"GridFelder"_s, new DataGrid))
{
    setObjectName(u"FormStkListeFelderIntern"_s);
    // A default that SetRows can replace, so a row is told by its kind in m_rows and not by its
    // number.
    m_rows = {frFeldName,         frBreite,    frText,    frAusBaugruppe,  frMussFeld,
              frEditing,          frVisible,   frPosFeld, frPosFeld3D,     frSortFeld,
              frBlattIndex,       frInHotSpot, frInFlyer, frInRelatedInfo, frColumnFilterFeld,
              frSearchDisjunctive};
    auto *panel = Named(u"PanelMain"_s, new QWidget);
    m_grid->setSelectionBehavior(QAbstractItemView::SelectItems);
    m_grid->setSelectionMode(QAbstractItemView::SingleSelection);
    m_grid->horizontalHeader()->setSectionsMovable(true);
    m_grid->verticalHeader()->setDefaultAlignment(Qt::AlignRight | Qt::AlignVCenter);
    m_grid->verticalHeader()->setHighlightSections(false);
    m_grid->verticalHeader()->show();
    m_grid->setMinimumHeight(7 * CalcGridRowHeight(m_grid->font())); // a page with several of them is scrolled
    auto *commands = new GridCommands(*m_grid);
    // Count is the index of the empty column, for which ColumnAt gives null; ChooseField then adds
    // a column instead of renaming one.
    commands->Add(
        u"ButtonAddColumn"_s, u"!!Spalte hinzufügen"_s, [this] { ChooseField(m_columns.Count()); }, Qt::Key_Insert);
    m_delete = commands->Add(
        u"ButtonDeleteColumn"_s, u"!!Spalte löschen"_s, [this] { DeleteColumn(); }, Qt::CTRL | Qt::Key_Delete);
    // Calling an empty std::function throws, so this button stays hidden until
    // SetDefaultColumnsHandler has been given a handler.
    m_defaults = commands->Add(u"ButtonDefaultColumns"_s, u"!!Default-Felder"_s, [this] {
        m_defaultColumns(m_columns);
        Changed();
        ShowColumns();
    });

    auto *top = new QHBoxLayout;
    top->addWidget(m_language);
    top->addStretch();
    top->addWidget(m_matrix);
    top->addWidget(m_matrixSettings);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addLayout(top);
    layout->addWidget(m_grid, 1);
    layout->addWidget(commands);
    SetMainPanel(panel);
    // Hidden until the owner asks for it. The editor inside the matrix dialog leaves it so and
    // therefore does not offer the same dialog again.
    SetMatrixVisible(false);
    m_defaults->setVisible(false);
    PrepareLayout();

    // Texts and states are read from m_columns through these callbacks, so after a change of a
    // value a Refresh is enough.
    m_grid->OnCellText = [this](int row, int column) { return CellText(row, column); };
    m_grid->OnCellStyle = [this](int row, int column, CellStyle &style) {
        const TStuecklistenFeld *feld = ColumnAt(column);
        if (m_rows[row] == frInternetSeparator)
            style.background = palette().color(QPalette::Button);
        style.editable = IsEntered(row, feld);
        if (!feld || !HasBox(row, *feld))
            return;
        style.check = IsChecked(row, *feld) ? Qt::Checked : Qt::Unchecked;
        // Exact search is greyed out while the column is searched disjunctively; its stored flag
        // stays as it is.
        style.enabled = m_rows[row] != frExactSearch || !feld->SearchDisjunctive;
    };
    m_grid->OnCheck = [this](int row, int column) { ToggleBox(row, column); };
    m_grid->OnLink = [this](int, int column, const QString &) { ChooseField(column); };
    m_grid->OnEdit = [this](int row, int column, const QString &text) { SetText(row, column, text); };
    // Without a current cell the column is -1; ColumnAt gives null for that as well as for the
    // empty column, and neither can be deleted.
    m_grid->OnSelect = [this] { m_delete->setEnabled(ColumnAt(m_grid->currentIndex().column())); };
    connect(m_grid->horizontalHeader(), &QHeaderView::sectionMoved, this,
            Guarded([this](int, int from, int to) { ColumnMoved(from, to); }));
    connect(m_language, &QComboBox::currentIndexChanged, m_grid, &DataGrid::Refresh);
    // The toggled signal also comes when LoadSettings sets the box, clicked only from the user. So
    // loading keeps the settings button in step without marking the form as changed.
    connect(m_matrix, &QCheckBox::toggled, m_matrixSettings, &QWidget::setEnabled);
    connect(m_matrix, &QCheckBox::clicked, this, [this] { Changed(); });
    connect(m_matrixSettings, &QPushButton::clicked, this, Guarded([this] { EditMatrix(); }));
}

void TFormStkListeFelderIntern::SetDefaultColumnsHandler(std::function<void(TStuecklistenFelder &columns)> handler)
{
    m_defaultColumns = std::move(handler);
    m_defaults->setVisible(bool(m_defaultColumns));
}

void TFormStkListeFelderIntern::SetMatrixVisible(bool visible)
{
    m_matrix->setVisible(visible);
    m_matrixSettings->setVisible(visible);
}

// Fills the working copy from the external list or, without one, from the configuration key; with
// neither it stays empty. A TEbenenDaten is copied whole, a plain list only as far as the Assign
// of the base class goes.
void TFormStkListeFelderIntern::LoadSettings()
{
    // Clears what an earlier load left in fields that the Assign of the base class does not reach.
    m_columns = {};
    if (const auto *type = dynamic_cast<const TEbenenDaten *>(m_external))
        m_columns = *type;
    else if (m_external)
        m_columns.TStuecklistenFelder::Assign(*m_external);
    else if (!m_configKey.isEmpty())
        GetConfig().ReadStuecklistenFelder(m_configKey, m_columns);
    m_matrix->setChecked(m_columns.matrix.GetEnabled());
    // Needed besides the toggled connection, which stays silent when the box already had this
    // state.
    m_matrixSettings->setEnabled(m_matrix->isChecked());
    ShowLanguages();
    ShowColumns();
}

void TFormStkListeFelderIntern::DoSave()
{
    // Comes before GetChanged, so that text still being typed in a cell reaches SetText and counts
    // as a change.
    m_grid->EndEditing();
    if (!GetChanged())
        return;
    const WaitCursor waiting;
    // A click on the box only marks the form as changed; its state gets into m_columns here,
    // before the copy goes out.
    TakeMatrix();
    // The same choice as in LoadSettings, so the list returns to where it came from.
    if (auto *type = dynamic_cast<TEbenenDaten *>(m_external))
        *type = m_columns;
    else if (m_external)
        m_external->Assign(m_columns);
    else if (!m_configKey.isEmpty())
        GetConfig().WriteStuecklistenFelder(m_configKey, m_columns);
}

void TFormStkListeFelderIntern::LanguageChanged()
{
    TPelmarOptForm::LanguageChanged();
    // ShowColumns sets up columns and editors anew, so an open editor has to be finished first.
    m_grid->EndEditing();
    ShowLanguages();
    ShowColumns();
}

void TFormStkListeFelderIntern::TakeMatrix()
{
    // Asks isVisibleTo because isVisible is also false while the whole page is hidden, for
    // instance behind another tab. If the owner has not shown the box itself, the stored flag
    // stays untouched.
    if (m_matrix->isVisibleTo(m_matrix->parentWidget()) && m_matrix->isChecked() != m_columns.matrix.GetEnabled())
        m_columns.matrix.SetEnabled(m_matrix->isChecked());
}

// Offers the languages set by the owner or, when there are none, those of the viewer; for user
// interface texts the latter are cut down to languages with a plugin.
void TFormStkListeFelderIntern::ShowLanguages()
{
    QStringList languages = Languages;
    if (languages.isEmpty()) {
        languages = GetConfig().GetViewerLanguages(UserInterfaceTexts);
        if (UserInterfaceTexts)
            languages.removeIf([](const QString &code) { return !GetLanguagePluginManager().HasLanguage(code); });
    }
    // Clearing and filling the box changes its index, which would refresh the grid in between.
    const QSignalBlocker blocker(m_language);
    m_language->clear();
    for (const QString &code : languages)
        m_language->addItem(TranslateText(u"!!Text"_s) + u"  "_s + code, code);
    // For a viewer language that is not offered findData gives -1; the first language is chosen
    // then.
    m_language->setCurrentIndex(std::max(0, m_language->findData(GetViewerLanguage())));
}

QString TFormStkListeFelderIntern::GetTextLanguage() const
{
    // When no language is offered the box has no current index, and texts are read and written as
    // DE.
    return m_language->currentIndex() < 0 ? u"DE"_s : m_language->currentData().toString();
}

// Builds the grid from m_columns and keeps the current cell as far as possible. It has to run
// after columns were added, removed, renamed or moved, because captions, column count and editors
// are renewed here.
void TFormStkListeFelderIntern::ShowColumns()
{
    const QPersistentModelIndex current = m_grid->currentIndex();
    const int row = current.row();
    // After a shorter list was loaded the old index may lie past the end: with 3 columns, 5
    // becomes 3, the empty one. Without a current cell it is -1, which is raised to 0 at the end.
    const int column = std::min(current.column(), m_columns.Count());
    // Display names can differ between the variants of the configuration.
    const QScopedValueRollback variant(GetConfig().ReadVariant, GetTitleText());
    QList<TListViewColDesc> columns;
    m_fieldCaptions.clear();
    for (int i = 0; i <= m_columns.Count(); ++i) {
        const TStuecklistenFeld *feld = ColumnAt(i);
        m_fieldCaptions << (feld ? FieldCaption(*feld) : QString());
        int width = 12;
        // The longer caption line plus 4 counts, but at least 12: lines of 6 and 15 characters
        // give 19, lines of 5 and 7 stay at 12.
        for (const QString &line : m_fieldCaptions.last().split(u"\r\n"_s))
            width = std::max(width, int(line.size()) + 4);
        columns << TListViewColDesc{feld ? QString::number(i + 1) : QString(), width};
    }
    m_grid->SetColumns(columns);
    for (int i = 0; i <= m_columns.Count(); ++i)
        m_grid->SetEditor(i, [this](QWidget *parent, int row, int column) { return NewEditor(parent, row, column); });
    m_grid->SetRowCount(int(m_rows.size()));
    for (int i = 0; i < m_rows.size(); ++i)
        m_grid->model()->setHeaderData(i, Qt::Vertical, TranslateText(PropertyAt(i).caption));
    // Captions have two lines, so this row needs more height than the others; SetRows may have
    // left it out.
    if (const qsizetype names = m_rows.indexOf(frFeldName); names >= 0)
        m_grid->resizeRowToContents(int(names));
    m_grid->setCurrentIndex(m_grid->model()->index(std::max(0, row), std::max(0, column)));
}

// Null for the empty column and for -1. The pointer leads into m_columns and must not be used
// after that column was deleted.
TStuecklistenFeld *TFormStkListeFelderIntern::ColumnAt(int column) const
{
    return column >= 0 && column < m_columns.Count() ? &m_columns.GetFeld(column) : nullptr;
}

// A field that the description does not know counts as a string, so HasBox gives it a box for
// exact search but none for disjunctive search.
quint8 TFormStkListeFelderIntern::TypeOf(const TStuecklistenFeld &column) const
{
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseField *field = description->FindFieldByFullName(column.GetName());
    return field ? field->GetFieldType() : quint8(dtString);
}

QString TFormStkListeFelderIntern::FieldCaption(const TStuecklistenFeld &column) const
{
    // ShowColumns splits at this same line break to find the width.
    return GetConfig().GetTableDisplayName(column.GetTableName()) + u"\r\n"_s +
           GetConfig().GetFieldDisplayName(column.GetTableName(), column.GetFieldName());
}

QString TFormStkListeFelderIntern::CellText(int row, int column) const
{
    const TStuecklistenFeld *feld = ColumnAt(column);
    if (m_rows[row] == frFeldName) {
        // The cell is HTML, so the caption has to be encoded. The link leads through OnLink to
        // ChooseField, also in the empty column.
        const QString caption = feld ? HtmlEncodeText(m_fieldCaptions[column], true, true) + u"&#160;"_s : QString();
        return EncloseInHtml(caption + u"<a href=\"field\">...</a>"_s);
    }
    if (!feld)
        return {};
    if (m_rows[row] == frBreite)
        return QString::number(feld->Breite);
    if (m_rows[row] == frText)
        return feld->Text.GetText(GetTextLanguage());
    if (m_rows[row] == frCase)
        return GetCharCaseName(feld->CharCase);
    // Rows with a box and rows without a value end up with an empty text.
    const auto *text = std::get_if<Property::Text>(&PropertyAt(row).value);
    return text ? feld->*(*text) : QString();
}

// Decides where a box is shown and thereby which cells may come to IsChecked and ToggleBox. Both
// take the property for a flag or a column name; for another row std::get would throw.
bool TFormStkListeFelderIntern::HasBox(int row, const TStuecklistenFeld &column) const
{
    const Property &property = PropertyAt(row);
    // The sort field and the sheet index get no box for a list read by configuration key, as
    // m_external is null then.
    if (std::holds_alternative<Property::ColumnName>(property.value))
        return !property.IsOfType() || dynamic_cast<TEbenenDaten *>(m_external);
    // This and the next test come before the general one, since both rows are flags too and would
    // otherwise get a box for whatever field type.
    if (m_rows[row] == frSearchDisjunctive)
        return TypeOf(column) == dtEnum || TypeOf(column) == dtEnumSet;
    if (m_rows[row] == frExactSearch)
        return TypeOf(column) != dtDate;
    return std::holds_alternative<Property::Flag>(property.value);
}

bool TFormStkListeFelderIntern::IsChecked(int row, const TStuecklistenFeld &column) const
{
    const Property &property = PropertyAt(row);
    if (const auto *flag = std::get_if<Property::Flag>(&property.value))
        return column.*(*flag);
    // The list holds one name for the row, so the box is ticked in the column that bears it.
    return m_columns.*std::get<Property::ColumnName>(property.value) == column.GetName();
}

// In a column name row a tick writes the name of this column over the one that was there: with the
// field at A, ticking B leaves only B ticked. Removing the tick empties the field.
void TFormStkListeFelderIntern::ToggleBox(int row, int column)
{
    TStuecklistenFeld &feld = *ColumnAt(column);
    const bool checked = !IsChecked(row, feld);
    const Property &property = PropertyAt(row);
    if (const auto *flag = std::get_if<Property::Flag>(&property.value))
        feld.*(*flag) = checked;
    else
        m_columns.*std::get<Property::ColumnName>(property.value) = checked ? feld.GetName() : QString();
    // Other cells can change too: a tick may leave another column, and disjunctive search greys
    // out exact search.
    m_grid->Refresh();
    Changed();
}

// Typed or chosen in the cell, or else in the dialog that typing opens.
bool TFormStkListeFelderIntern::IsEntered(int row, const TStuecklistenFeld *column) const
{
    // The field row can be edited even in the empty column, the language row only where the column
    // is multi-language; in the empty column nothing else can be entered.
    const TFeldRows kind = m_rows[row];
    if (!column || kind == frFeldName || kind == frSprache)
        return kind == frFeldName || (column && column->multiLanguage);
    return kind == frBreite || kind == frText || kind == frCase ||
           std::holds_alternative<Property::Text>(PropertyAt(row).value);
}

QWidget *TFormStkListeFelderIntern::NewEditor(QWidget *parent, int row, int column)
{
    // Posted with a copy of the column number; the null result means that there is no editor for
    // this cell.
    if (m_rows[row] == frFeldName) { // the dialog comes when the grid has done with the click
        AppLoop::Post(this, [this, column] { ChooseField(column); });
        return nullptr;
    }
    if (m_rows[row] == frBreite) {
        auto *edit = NewNumberEdit({}, LargestWidth);
        edit->setParent(parent);
        return edit;
    }
    const auto newChoice = [&](const QStringList &texts) {
        auto *edit = new TCVComboEdit(parent);
        for (const QString &text : texts)
            edit->AddItem(text, text);
        return edit;
    };
    if (m_rows[row] == frCase) {
        QStringList names;
        for (const EditCharCase charCase : CharCases)
            names << GetCharCaseName(charCase);
        return newChoice(names);
    }
    // The empty first choice allows a language to be taken away again.
    if (m_rows[row] == frSprache)
        return newChoice(QStringList(QString()) + GetConfig().GetDataBaseLanguages());
    return new TextFieldEdit(parent);
}

// Takes the text of a cell editor. It relies on IsEntered to keep the empty column away, as
// ColumnAt is dereferenced, and on NewEditor making no editor for the field row, for which
// std::get would throw.
void TFormStkListeFelderIntern::SetText(int row, int column, const QString &text)
{
    TStuecklistenFeld &feld = *ColumnAt(column);
    if (m_rows[row] == frBreite) {
        // Text that is no number gives 0. The flag is cleared because the width has now been
        // entered by hand, as StdText is for texts below.
        feld.Breite = text.toInt();
        feld.StdBreite = false;
    } else if (m_rows[row] == frText) {
        feld.Text.SetText(GetTextLanguage(), text);
        feld.StdText = false;
    } else if (m_rows[row] == frCase) {
        // The editor returns the displayed name, so the value is found by comparing names; one
        // that matches none leaves CharCase as it was.
        for (const EditCharCase charCase : CharCases) {
            if (GetCharCaseName(charCase) == text)
                feld.CharCase = charCase;
        }
    } else {
        feld.*std::get<Property::Text>(PropertyAt(row).value) = text;
    }
    Changed();
}

void TFormStkListeFelderIntern::Changed()
{
    SetChanged(true);
}

// Of a column, or of a new one behind the last.
void TFormStkListeFelderIntern::ChooseField(int column)
{
    TStuecklistenFeld *feld = ColumnAt(column);
    const FieldSelection selection = {
        .tables = m_tables, .typeMask = m_typeMask, .addTextTypes = true, .includeMultiLanguage = true};
    QString name;
    if (!ShowSelectFieldDialog(GetConfig(), selection, feld ? feld->GetName() : QString(), name, m_grid))
        return;
    if (!feld)
        AddColumn(name);
    else if (feld->GetName() != name)
        RenameColumn(*feld, name);
    Changed();
    ShowColumns();
    // The index also fits a new column, which now stands where the empty one was: with 4 columns,
    // 4 was the empty one and is now the fifth column.
    m_grid->setCurrentIndex(m_grid->model()->index(0, column));
}

// In the fields of the whole list that hold the name of a column.
void TFormStkListeFelderIntern::ReplaceInFields(const QString &name, const QString &newName)
{
    // Otherwise position, sorting or sheet index would go on naming a column that is gone. An
    // empty new name clears the fields that held the old one.
    for (QString *field : {&m_columns.KeyFeld, &m_columns.KeyFeld3D, &m_columns.SortFeld, &m_columns.BlattIndexFeld}) {
        if (*field == name)
            *field = newName;
    }
}

void TFormStkListeFelderIntern::RenameColumn(TStuecklistenFeld &column, const QString &name)
{
    // An answer other than yes sets StdText, so the texts count as standard ones again.
    column.StdText = AskYesNo(TranslateText(u"!!Wollen Sie die Sprachtexte behalten?"_s)) != mbYes;
    // Has to precede SetName, as the search needs the old name.
    ReplaceInFields(column.GetName(), name);
    column.SetName(name);
    // Has to follow SetName, so that the description of the new field is applied.
    GetConfig().ApplyDataBaseDescriptionToFeld(column);
}

void TFormStkListeFelderIntern::AddColumn(const QString &name)
{
    auto column = std::make_unique<TStuecklistenFeld>(name);
    GetConfig().ApplyDataBaseDescriptionToFeld(*column);
    // The language is preset only when the grid has the row for it; without the row nobody could
    // see or change it here.
    if (column->multiLanguage && m_rows.contains(frSprache))
        column->Sprache = GetConfig().GetDataBaseLanguage();
    // The owner can still adjust the column before it enters the list.
    if (OnNewColumn)
        OnNewColumn(*column);
    m_columns.AddFeld(std::move(column));
}

void TFormStkListeFelderIntern::DeleteColumn()
{
    const int column = m_grid->currentIndex().column();
    if (!ColumnAt(column))
        return;
    // A copy, since the column that bears the name is about to be destroyed.
    const QString name = ColumnAt(column)->GetName();
    m_columns.DeleteFeld(column);
    // The list can hold the same field twice; as long as one of them is left, the name stays valid
    // in the fields of the list.
    if (!m_columns.FindFeld(name))
        ReplaceInFields(name, {});
    Changed();
    ShowColumns();
}

// The empty column stays at the end.
void TFormStkListeFelderIntern::ColumnMoved(int from, int to)
{
    const int last = m_columns.Count() - 1;
    // Swaps neighbours until the column has arrived, so those in between keep their order: moving
    // 1 to 3 in A B C D gives A C B D, then A C D B. A drop behind the empty column ends at the
    // last real one, and dragging the empty column itself swaps nothing.
    for (int column = from; from <= last && column != std::min(to, last);) {
        const int next = column < to ? column + 1 : column - 1;
        m_columns.ExchangeFelder(column, next);
        column = next;
    }
    Changed();
    // The header has not finished the move yet.
    AppLoop::Post(this, [this, column = std::min(to, last)] {
        // Putting sections back emits sectionMoved again, which would lead into this method once
        // more.
        const QSignalBlocker blocker(m_grid->horizontalHeader());
        // The new order is now in m_columns, so the header returns to its own. Visual and logical
        // positions have to agree, or the next move would report places that do not fit m_columns.
        // Going upwards, the sections before i are already in place.
        for (int i = 0; i < m_grid->ColumnCount(); ++i)
            m_grid->horizontalHeader()->moveSection(m_grid->horizontalHeader()->visualIndex(i), i);
        ShowColumns();
        m_grid->setCurrentIndex(m_grid->model()->index(0, column));
    });
}

void TFormStkListeFelderIntern::EditMatrix()
{
    // The dialog gets the matrix options themselves and writes to them on OK, so the state of the
    // check box has to be in them before.
    TakeMatrix();
    if (ShowMatrixConfig(m_grid, m_columns.matrix))
        Changed();
}

namespace
{
// Texts with "%1", "%2", ... and the fields that stand for these.
class HeadingFields : public QWidget
{
public:
    HeadingFields(TVakConfig &config, const QStringList &fields)
        : m_config(config), m_list(Named(u"ListFields"_s, new QListWidget))
    {
        auto *commands = new GridCommands(*m_list, Qt::Vertical);
        commands->Add(
            u"ButtonNewField"_s, u"!!neues Feld"_s, [this] { New(); }, Qt::Key_Insert);
        commands->Add(
            u"ButtonDeleteField"_s, u"!!Feld löschen"_s, [this] { Delete(); }, Qt::Key_Delete);
        commands->Add(
            u"ButtonFieldUp"_s, u"!!Feld nach oben"_s, [this] { Move(-1); }, Qt::ALT | Qt::Key_Up);
        commands->Add(
            u"ButtonFieldDown"_s, u"!!Feld nach unten"_s, [this] { Move(1); }, Qt::ALT | Qt::Key_Down);
        auto *layout = new QHBoxLayout(this);
        layout->setContentsMargins({});
        layout->addWidget(m_list, 1);
        layout->addWidget(commands);
        Show(fields, 0);
    }

    const QStringList &GetFields() const { return m_fields; }

private:
    void Show(const QStringList &fields, int selected)
    {
        m_fields = fields;
        m_list->clear();
        // The number is the position, so deleting or moving a field changes what a placeholder
        // stands for: in A, B, C, deleting A makes B %1. The first percent sign of the pattern
        // stays as text, so the row reads "%1 B".
        for (int i = 0; i < m_fields.size(); ++i)
            m_list->addItem(u"%%1 %2"_s.arg(QString::number(i + 1), m_fields[i]));
        // Deleting the first field asks for row -1 and gets 0. The inner max keeps the upper bound
        // of clamp from falling below the lower one when the list is empty.
        m_list->setCurrentRow(std::clamp(selected, 0, std::max(0, m_list->count() - 1)));
    }

    void New()
    {
        const FieldSelection selection = {
            .tables = {u"MAT"_s, u"KATALOG"_s, u"PREISE"_s}, .addTextTypes = true, .includeMultiLanguage = true};
        QString field;
        // The old size is the index of the field just added, which becomes the selected one.
        if (ShowSelectFieldDialog(m_config, selection, {}, field, this))
            Show(m_fields + QStringList(field), int(m_fields.size()));
    }
    void Delete()
    {
        const int row = m_list->currentRow();
        QStringList fields = m_fields;
        if (row < 0)
            return;
        fields.removeAt(row);
        Show(fields, row - 1);
    }
    void Move(int step)
    {
        const int row = m_list->currentRow();
        QStringList fields = m_fields;
        // Without a selection, or at the end towards which the field should go, nothing happens.
        if (row < 0 || row + step < 0 || row + step >= fields.size())
            return;
        fields.swapItemsAt(row, row + step);
        Show(fields, row + step);
    }

    TVakConfig &m_config;
    QListWidget *const m_list;
    QStringList m_fields;
};

// Edits the matrix options through controls that hold copies; Store alone carries them over, so
// closing the dialog otherwise leaves the options as they were. The form keeps a reference, so the
// options have to outlive it.
class TFormOptMatrixConfig : public TVakForm
{
public:
    TFormOptMatrixConfig(QObject *owner, TStuecklistenFelderMatrixOptionen &matrix)
        : TVakForm(owner), m_matrix(matrix), m_width(NewNumberEdit(u"SpinEditWidth"_s, LargestWidth)),
          m_height(NewNumberEdit(u"SpinEditHeight"_s, LargestWidth)),
          m_heading(Named(u"EditHeadingText"_s, new TCVSprachEdit)),
          m_fields(new HeadingFields(GetConfig(), matrix.headingFields)), m_columns(new TFormStkListeFelderIntern(this))
    {
        setObjectName(u"FormOptMatrixConfig"_s);
        setWindowTitle(u"!!Variantenstückliste konfigurieren"_s);
        m_width->setValue(matrix.Width);
        m_height->setValue(matrix.Height);
        TVakMultiSprache heading;
        heading.SetLanguages(GetConfig().GetViewerLanguages());
        heading.UpdateExistingLanguages(matrix.headingText);
        m_heading->AssignValue(heading);
        m_heading->SelectLanguage(GetViewerLanguage());

        auto *pages = Named(u"PageControl"_s, new QTabWidget);
        auto *general = new QWidget;
        auto *sizes = new QFormLayout(general);
        sizes->addRow(u"!!Spaltenbreite:"_s, m_width);
        sizes->addRow(u"!!Überschriftenhöhe:"_s, m_height);
        pages->addTab(general, u"!!Allgemein"_s);
        auto *texts = new QWidget;
        auto *textLayout = new QVBoxLayout(texts);
        auto *label = new QLabel(u"!!Überschriftentext:"_s);
        label->setBuddy(m_heading);
        textLayout->addWidget(label);
        textLayout->addWidget(m_heading);
        textLayout->addWidget(m_fields, 1);
        pages->addTab(texts, u"!!Beschriftung"_s);
        auto *columns = new QWidget;
        new QVBoxLayout(columns);
        pages->addTab(columns, u"!!Produktdialog"_s);
        // The lambda is called on the spot and yields the button panel. OK runs Store, which
        // closes the dialog itself through accept.
        QVBoxLayout *layout = LayOutDialog(this, nullptr, [this] {
            auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
            buttons->OnClickOk = [this] { Store(); };
            return buttons;
        }());
        layout->addWidget(pages);

        // Rows, tables, default handler and source have to be set before LoadSettings, which
        // builds the grid from them.
        m_columns->SetRows({frFeldName, frText, frSprache, frBreite, frMussFeld});
        m_columns->SetAllowedTables({u"MAT"_s, u"KATALOG"_s});
        m_columns->UserInterfaceTexts = true;
        m_columns->SetDefaultColumnsHandler(
            [this](TStuecklistenFelder &columns) { columns.Assign(BuildMatrixDialogDefaultColumns(GetConfig())); });
        // The embedded editor works on its own copy of this list too and gives it back when Store
        // saves it.
        m_columns->SetExternalColumns(matrix.GetProductDialog());
        m_columns->EmbedInto(columns);
        m_columns->LoadSettings();
        PrepareLayout();
        ResizeToText(90, 24);
    }

private:
    void Store()
    {
        m_matrix.Width = m_width->value();
        m_matrix.Height = m_height->value();
        // Merged and not assigned, as the edit was set up with the viewer languages only and the
        // stored text may hold others.
        m_matrix.headingText.MergeTexts(m_heading->GetMultiSprache());
        m_matrix.headingFields = m_fields->GetFields();
        m_columns->Save();
        accept();
    }

    TStuecklistenFelderMatrixOptionen &m_matrix;
    QSpinBox *const m_width;
    QSpinBox *const m_height;
    TCVSprachEdit *const m_heading;
    HeadingFields *const m_fields;
    TFormStkListeFelderIntern *const m_columns;
};
} // namespace

bool ShowMatrixConfig(QObject *owner, TStuecklistenFelderMatrixOptionen &matrix)
{
    // The result tells EditMatrix whether the options were taken over and the form counts as
    // changed.
    return TFormOptMatrixConfig(owner, matrix).ShowModal();
}

#include "moc_column_editor.cpp"
