/*
 * Lets the user assign the columns of a file to system and database fields, above a preview of the
 * file. m_mapping holds the assignments of all columns, while the boxes show those of one column:
 * SelectColumn brings them to the screen, and SaveScreenDataToObjects writes them back after a
 * change. Since filling the widgets sends the same signals as the user does, m_isShowing is set
 * meanwhile and the handlers return at once. The owner calls SetFields before the settings are
 * loaded, then SetTextOptions and SetFileName when the page is about to appear.
 */
#include "import/forms/mapping_page.h"

#include "ui/choice_edits.h"
#include "ui/data_grid.h"
#include "ui/field_selection.h"
#include "ui/form_helpers.h"
#include "ui/program_colors.h"
#include "ui/value_edits.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "import/forms/text_format_page.h"
#include "import/import_order.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>

namespace
{
// Stands first in each system field box. Its empty name is what SaveScreenDataToObjects skips, and
// index 0 is where ShowColumn falls back to.
const AnzRec noSystemField = {{}, u"!!(keines)"_s};

QStringList GetTextLanguages(TVakConfig &config)
{
    // The empty entry has to stay first: UpdateLanguageBoxes goes to index 0 for fields without a
    // language.
    QStringList languages = QStringList(QString()) + config.GetDataBaseLanguages();
    if (config.GetDataBaseVersion() >= 5.4)
        languages << SharedTextLanguage;
    return languages;
}
} // namespace

TFormFormatExcel::TFormFormatExcel(QObject *owner)
    : TVakForm(owner), m_column(new DropDownList), m_trim(new QCheckBox(u"!!Führende Leerzeichen entfernen"_s)),
      m_header(new QCheckBox(u"!!Erste Zeile ist Überschrift"_s)), m_grid(new TCVStringGrid)
{
    setObjectName(u"FormFormatExcel"_s);
    setWindowTitle(u"!!Importiere Exceldatei..."_s);
    auto *panel = new QWidget;
    auto *mapping = new QHBoxLayout;
    mapping->addWidget(NewColumnPanel());
    mapping->addWidget(NewSystemFieldPanel());
    mapping->addWidget(NewDatabaseFieldPanel(), 1);
    auto *layout = new QVBoxLayout(panel);
    layout->addLayout(mapping);
    layout->addWidget(m_grid, 1);
    SetMainPanel(panel);
    PrepareLayout();

    m_grid->setObjectName(u"StringGrid"_s);
    m_grid->SetMultiSelect(false);
    m_grid->setSelectionBehavior(QAbstractItemView::SelectColumns);
    // Marks the first row only while it counts as a heading. The style is asked for when cells are
    // drawn, so the check box below has to refresh the grid.
    m_grid->OnCellStyle = [this](int row, int, CellStyle &style) {
        if (row > 0 || !HasHeader())
            return;
        style.bold = true;
        style.background = GetProgramColor(COLOR_BTNFACE);
    };
    // Grid and column box both lead to SelectColumn, which moves the other one along. m_isShowing
    // keeps that from coming back here.
    connect(m_grid->selectionModel(), &QItemSelectionModel::currentColumnChanged, this,
            Guarded([this](const QModelIndex &current, const QModelIndex &) { SelectColumn(current.column()); }));
    connect(m_column, &QComboBox::currentIndexChanged, this, Guarded([this](int column) { SelectColumn(column); }));
    connect(m_header, &QCheckBox::toggled, this, [this] { m_grid->Refresh(); });
    // Uses clicked, not toggled, because reading the file again is meant for the user's click and
    // not for setChecked in LoadFromConfig.
    connect(m_trim, &QCheckBox::clicked, this, Guarded([this] { LoadPreview(); }));
}

QWidget *TFormFormatExcel::NewColumnPanel()
{
    m_column->setObjectName(u"ComboSpalte"_s);
    m_trim->setObjectName(u"CheckBoxTrim"_s);
    m_header->setObjectName(u"CheckBoxUeber"_s);
    auto *panel = new QWidget;
    auto *column = new QFormLayout;
    column->addRow(u"!!Spalte"_s, m_column);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addLayout(column);
    layout->addWidget(m_header);
    layout->addWidget(m_trim);
    layout->addStretch();
    return panel;
}

QWidget *TFormFormatExcel::NewSystemFieldPanel()
{
    auto *group = new QGroupBox(u"!!Systemfelder"_s);
    group->setObjectName(u"GroupBoxSystemFields"_s);
    auto *layout = new QVBoxLayout(group);
    for (size_t i = 0; i < m_systemFields.size(); ++i) {
        m_systemFields[i] = new DropDownList;
        m_systemFields[i]->setObjectName(u"ComboSysFeld%1"_s.arg(i + 1));
        m_systemFields[i]->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        // Also sent when ShowColumn sets the box; SaveScreenDataToObjects then returns because of
        // m_isShowing.
        connect(m_systemFields[i], &QComboBox::currentIndexChanged, this,
                Guarded([this] { SaveScreenDataToObjects(); }));
        layout->addWidget(m_systemFields[i]);
    }
    return group;
}

QWidget *TFormFormatExcel::NewDatabaseFieldPanel()
{
    auto *group = new QGroupBox(u"!!Datenbankfelder"_s);
    group->setObjectName(u"GroupBoxFields"_s);
    auto *layout = new QGridLayout(group);
    layout->setColumnStretch(0, 1);
    auto *languageLabel = new QLabel(u"!!Sprache"_s);
    languageLabel->setObjectName(u"LbSpracheDb"_s);
    layout->addWidget(languageLabel, 0, 1);
    const QStringList languages = GetTextLanguages(GetConfig());
    for (size_t i = 0; i < m_databaseFields.size(); ++i) {
        auto *field = new TextFieldEdit;
        field->setObjectName(u"ComboEdit%1"_s.arg(i + 1));
        field->SetCharCase(ecUpperCase);
        field->setMinimumWidth(TextWidth(*field, 32));
        field->AddButton(u"ImgDb_12"_s, u"!!Feld auswählen"_s, [this, field] { ChooseField(*field); });
        field->AddButton(u"ImgDelete_12"_s, u"!!Löschen"_s, [field] { field->SetText({}); });
        field->OnChange = [this] { SaveScreenDataToObjects(); };
        auto *language = new DropDownList;
        language->setObjectName(u"ComboBox%1"_s.arg(i + 1));
        language->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        language->addItems(languages);
        connect(language, &QComboBox::currentIndexChanged, this, Guarded([this] { SaveScreenDataToObjects(); }));
        // Row 0 of the grid layout holds the caption of the languages, so field i goes into row i
        // + 1.
        layout->addWidget(field, int(i) + 1, 0);
        layout->addWidget(language, int(i) + 1, 1);
        m_databaseFields[i] = {field, language};
    }
    return group;
}

// Offers the system fields that the database version knows; a field with MinVersion 5.0 is missing
// at 4.3. Afterwards the boxes stand on the first entry until LoadFromConfig or SelectColumn shows
// the mapping again.
void TFormFormatExcel::SetFields(const std::vector<AnzRec> &systemFields, const QStringList &tables)
{
    m_tables = tables;
    m_mapping.SystemFieldDefs = {noSystemField};
    std::ranges::copy_if(
        systemFields, std::back_inserter(m_mapping.SystemFieldDefs),
        [version = GetConfig().GetDataBaseVersion()](const AnzRec &field) { return version >= field.MinVersion; });
    // Clearing and filling changes the current index of the boxes. Without this the emptied boxes
    // would be saved over the fields of the selected column.
    const QScopedValueRollback showing(m_isShowing, true);
    for (DropDownList *box : m_systemFields) {
        box->clear();
        for (const AnzRec &field : m_mapping.SystemFieldDefs)
            box->addItem(TranslateWideText(field.Caption), field.Name);
        box->updateGeometry(); // as wide as its entries
    }
}

void TFormFormatExcel::SetTextOptions(const TCVAsciiImportOptions &options)
{
    m_textOptions = options;
    // The same file can look different with other options. With the name gone, SetFileName does
    // not take it for one already shown.
    m_fileName.clear();
}

// Returns false only when the user aborts. An unchanged name, or a file that does not exist,
// leaves everything as it is and counts as success.
bool TFormFormatExcel::SetFileName(const QString &fileName)
{
    if (fileName == m_fileName || !IsExistingFile(fileName))
        return true;
    m_fileName = fileName;
    bool isShown = false;
    const auto finish = qScopeGuard([&] {
        if (!isShown)
            m_fileName.clear(); // the next time it is read again
    });
    // The order matters. The preview supplies the first used column and the number of columns; the
    // shift in CountFromColumnA can lengthen the mapping, so it has to come before the comparison
    // with the file. The column list is filled once more at the end because both steps can change
    // the length of the mapping.
    LoadPreview();
    CountFromColumnA();
    isShown = FitMappingToFile();
    FillColumnList();
    return isShown;
}

void TFormFormatExcel::LoadPreview()
{
    // The check box for leading spaces can be clicked before there is a file.
    if (m_fileName.isEmpty())
        return;
    {
        const WaitCursor waiting;
        // Ends with the block, before FillColumnList. If it were still set there, SelectColumn
        // would return at once and the boxes would not be renewed.
        const QScopedValueRollback showing(m_isShowing, true);
        m_firstUsedColumn = FillPreviewGrid(*m_grid, m_fileName, m_textOptions, m_trim->isChecked());
    }
    FillColumnList();
}

// Columns that were chosen before can count from the first one that the file uses.
void TFormFormatExcel::CountFromColumnA()
{
    if (m_mapping.CountsFromColumnA)
        return;
    // Set before the question and whatever the answer, so that this mapping is not asked about
    // twice.
    m_mapping.CountsFromColumnA = true;
    // Counted from 1: if the file begins in column 3, two columns are unused, and fields that were
    // assigned to column 1 move to column 3.
    const size_t unused = size_t(m_firstUsedColumn) - 1;
    const QString question =
        u"!!Die Datei beginnt erst in Spalte %d. Bisher zählten die Spalten ab dort, jetzt zählen sie "
        "ab der ersten. Sollen die zugeordneten Felder mit nach rechts rücken?"_s;
    // Nothing to ask when the file begins in the first column or nothing is assigned; both ways of
    // counting then agree.
    if (unused > 0 && m_mapping.Count() > 0 &&
        MessageDialogOwned(WideFormatText(TranslateWideText(question), {m_firstUsedColumn}), mtConfirmation,
                           {mbYes, mbNo}, mbYes, this) == mbYes)
        m_mapping.Columns.insert(m_mapping.Columns.begin(), unused, {});
}

// Also columns that only the mapping has, so that their fields can be taken away.
void TFormFormatExcel::FillColumnList()
{
    // An empty box has the index -1, which becomes the first column.
    const int selected = std::max(0, m_column->currentIndex());
    // With 4 columns in the file and 6 in the mapping the list runs from 1 to 6.
    const int count = std::max(m_grid->ColumnCount(), m_mapping.Count());
    {
        const QScopedValueRollback showing(m_isShowing, true);
        m_column->clear();
        for (int i = 1; i <= count; ++i)
            m_column->addItem(QString::number(i));
    }
    ShowFieldsInHeader();
    // Keeps the selection where possible: index 4 becomes 2 when three columns are left. Without
    // columns this is -1, which SelectColumn ignores.
    SelectColumn(std::min(selected, count - 1));
}

void TFormFormatExcel::ShowFieldsInHeader()
{
    for (int column = 0; column < m_grid->ColumnCount(); ++column) {
        QStringList fields;
        // The mapping reaches only as far as fields were assigned and can be shorter than the
        // grid. Such columns show their bare number.
        if (column < m_mapping.Count()) {
            const TExcelUmsetzFeld &mapped = m_mapping.Columns[size_t(column)];
            for (const QString &name : mapped.SystemFields)
                fields << m_mapping.GetSystemFieldCaption(name);
            for (const MappedField &field : mapped.DatabaseFields)
                fields << (field.language.isEmpty() ? field.name : field.name + u' ' + field.language);
        }
        const QString number = QString::number(column + 1);
        // The second column with a system field captioned Price and a database field A.B in the
        // language de gets the heading "2: Price, A.B de".
        m_grid->model()->setHeaderData(column, Qt::Horizontal,
                                       fields.isEmpty() ? number : number + ": "_L1 + fields.join(", "_L1));
    }
    m_grid->FitColumns();
}

bool TFormFormatExcel::FitMappingToFile()
{
    const size_t columns = size_t(m_grid->ColumnCount());
    // Empty columns at the end can go without a question. With 3 columns in the file and 5 in the
    // mapping, of which the fourth has a field and the fifth none, the fifth is dropped and the
    // fourth leads to the question. An empty column before a used one stays, since the position
    // says which column is meant.
    while (m_mapping.Columns.size() > columns && m_mapping.Columns.back().IsEmpty())
        m_mapping.Columns.pop_back();
    if (m_mapping.Columns.size() <= columns)
        return true;
    const TMsgDlgBtn answer = MessageDialogOwned(
        TranslateWideText(u"!!Importdatei hat weniger Spalten als zugeordnet sind! Sollen die Spalten abgeschnitten "
                          "werden?"_s),
        mtConfirmation, {mbYes, mbNo, mbAbort}, mbNo, this);
    if (answer == mbYes)
        m_mapping.Columns.resize(columns);
    // No keeps the surplus columns, which then appear in the column list only. Any other answer
    // makes SetFileName fail and the page is not shown.
    return answer == mbYes || answer == mbNo;
}

// Counts from 0. All changes of the selection pass through here, so that list, grid and field
// boxes show the same column.
void TFormFormatExcel::SelectColumn(int column)
{
    if (m_isShowing || column < 0)
        return;
    const QScopedValueRollback showing(m_isShowing, true);
    m_column->setCurrentIndex(column);
    // A column that only the mapping has cannot be marked in the preview, so no other one may look
    // selected.
    if (column >= m_grid->ColumnCount())
        m_grid->clearSelection();
    else if (m_grid->currentIndex().column() != column || !m_grid->selectionModel()->hasSelection())
        m_grid->selectColumn(column);
    ShowColumn();
}

void TFormFormatExcel::ShowColumn()
{
    // The callers may have set this already. Each rollback restores the value it found, so the
    // outer one stays in force when this one ends.
    const QScopedValueRollback showing(m_isShowing, true);
    const size_t column = size_t(std::max(0, m_column->currentIndex()));
    // A column beyond the end of the mapping is shown as an empty one; looking at it does not
    // lengthen the mapping.
    const TExcelUmsetzFeld shown = column < m_mapping.Columns.size() ? m_mapping.Columns[column] : TExcelUmsetzFeld();
    // findData gives -1 for a name that the list lacks, and value gives an empty one when the
    // column has fewer fields than there are boxes. Both end at the first entry.
    for (size_t i = 0; i < m_systemFields.size(); ++i)
        m_systemFields[i]->setCurrentIndex(std::max(0, m_systemFields[i]->findData(shown.SystemFields.value(int(i)))));
    for (size_t i = 0; i < m_databaseFields.size(); ++i) {
        const MappedField field = i < shown.DatabaseFields.size() ? shown.DatabaseFields[i] : MappedField();
        m_databaseFields[i].field->SetValue(field.name);
        m_databaseFields[i].language->setCurrentIndex(
            std::max(0, m_databaseFields[i].language->findText(field.language)));
    }
    UpdateLanguageBoxes();
}

// Builds the selected column anew from all boxes, whichever of them changed.
void TFormFormatExcel::SaveScreenDataToObjects()
{
    if (m_isShowing || m_column->currentIndex() < 0)
        return;
    // Before the boxes are read, so that a language left over from another field is not stored
    // with one that has none.
    UpdateLanguageBoxes();
    const size_t column = size_t(m_column->currentIndex());
    // Choosing a field for column 5 of a mapping with two columns makes it five long, with 3 and 4
    // empty. The reference below is taken only afterwards, because resizing can move the columns.
    if (column >= m_mapping.Columns.size())
        m_mapping.Columns.resize(column + 1);
    TExcelUmsetzFeld &changed = m_mapping.Columns[column];
    changed.SystemFields.clear();
    changed.DatabaseFields.clear();
    changed.EDocuMatFields.clear();
    // Empty boxes leave no gap. If the first and the third are filled, the fields appear in the
    // first and second when the column is shown again.
    for (const DropDownList *box : m_systemFields) {
        if (const QString name = box->currentData().toString(); !name.isEmpty())
            changed.SystemFields << name;
    }
    for (const FieldRow &row : m_databaseFields) {
        if (const QString name = row.field->GetValue(); !name.isEmpty())
            changed.DatabaseFields.push_back({name, row.language->currentText()});
    }
    ShowFieldsInHeader();
}

// Only texts in several languages have one.
void TFormFormatExcel::UpdateLanguageBoxes()
{
    // Setting the index below would otherwise call SaveScreenDataToObjects, which itself calls
    // this method.
    const QScopedValueRollback showing(m_isShowing, true);
    const auto description = GetConfig().GetDataBaseDescription();
    for (const auto &[field, language] : m_databaseFields) {
        // An empty or unknown name finds no description, so its language box is disabled and set
        // back to the empty entry.
        const TVakDataBaseField *described = description->FindFieldByFullName(field->GetValue());
        language->setEnabled(described && described->MehrSprachig);
        if (!language->isEnabled())
            language->setCurrentIndex(0);
    }
}

void TFormFormatExcel::ChooseField(TextFieldEdit &edit)
{
    const double version = GetConfig().GetDataBaseVersion();
    FieldSelection selection{.tables = m_tables, .addTextTypes = true, .includeMultiLanguage = true};
    // Each type with the database version from which it is offered. Version 4.1 gets prices,
    // pictures, dates and both kinds of enumerations, but no integers, which need 4.3.
    for (const auto &[type, since] : {std::pair{dtPrice, 0.0},
                                      {dtPicture, 0.0},
                                      {dtDate, 4.0},
                                      {dtEnum, 4.0},
                                      {dtEnumSet, 4.0},
                                      {dtInteger, 4.3}}) {
        if (version >= since)
            selection.typeMask |= quint16(1 << type);
    }
    QString field;
    if (ShowSelectFieldDialog(GetConfig(), selection, edit.GetValue(), field, this))
        edit.SetText(field);
}

void TFormFormatExcel::LoadFromConfig(TVakConfig &config, const QString &key)
{
    ImportTable stored;
    LoadColumns(config, key, stored);
    // Taken over one by one, because assigning the whole mapping would replace the SystemFieldDefs
    // that SetFields has put there.
    m_mapping.Columns = std::move(stored.mapping.Columns);
    m_mapping.CountsFromColumnA = stored.mapping.CountsFromColumnA;
    m_header->setChecked(stored.hasHeader);
    m_trim->setChecked(stored.trimLeft);
    ShowFieldsInHeader();
    // Only the boxes are renewed here. The list of columns follows when SetFileName reads a file.
    ShowColumn();
}

void TFormFormatExcel::SaveToConfig(TVakConfig &config, const QString &key) const
{
    // Has to stay the counterpart of LoadFromConfig: what is added to one of them belongs in the
    // other too.
    SaveColumns(config, key, {.hasHeader = HasHeader(), .trimLeft = GetTrimLeadingSpaces(), .mapping = m_mapping});
}

bool TFormFormatExcel::HasHeader() const
{
    return m_header->isChecked();
}

bool TFormFormatExcel::GetTrimLeadingSpaces() const
{
    return m_trim->isChecked();
}

#include "moc_mapping_page.cpp"
