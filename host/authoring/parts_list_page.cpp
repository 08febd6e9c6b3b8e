/*
 * Shows the entries of the edited assembly in a grid and puts the selected ones into a panel of
 * fields beside it. Each selection goes through ShowSelected, which completes and checks the
 * former rows before the panel gets the new ones. A change in the panel comes back through
 * OnChange, which drops the cached texts of those rows so that the grid asks for them again.
 * m_texts runs parallel to the entries: what inserts, removes or moves entries must change both
 * and then call ListChanged. A typed part or assembly number is first noted in m_enteredKey, and
 * CompleteKeys fills in its counterpart later.
 */
#include "host/authoring/parts_list_page.h"

#include "host/authoring/edit_field_panel.h"
#include "host/authoring/key_search.h"

#include "ui/data_grid.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/vak_form.h"
#include "ui/value_edits.h"

#include "base/translation.h"
#include "db/edit_fields.h"
#include "db/field_types.h"
#include "db/parts_list_rows.h"
#include "db/read_ahead.h"
#include "search/where_used.h"

#include <QApplication>
#include <QSplitter>

namespace
{
// What an entry names, and the assembly that it opens: number and version.
const QStringList PartFields = {u"K_MATNR"_s, u"K_MVER"_s};
const QStringList AssemblyFields = {u"K_SACH"_s, u"K_SVER"_s};

// What the catalogue has set for editing lists of this type.
TStuecklistenFelder GetConfiguredFields(TVakConfig &config, const QString &type)
{
    TStuecklistenFelderEditListe sets;
    config.ReadStuecklistenFelderEditListe(u"DATABASE\\Edit\\Stueckliste"_s, sets);
    TStuecklistenFelder fields;
    // The set of the type itself wins, and the default set is a fallback. When neither exists,
    // fields stays empty and GetEntryFields puts its own list together.
    for (const QString &name : {type, sets.defaultItemKey}) {
        const auto set = std::ranges::find(sets.items, name, &TStuecklistenFelderEdit::itemKey);
        if (set == sets.items.end())
            continue;
        fields = *set;
        break;
    }
    // Backwards, because deleting a field moves the later ones down: going up, the one after it
    // would be skipped. Only fields of the entry's own table stay.
    for (int i = fields.Count() - 1; i >= 0; --i) {
        fields.GetFeld(i).Editing = true;
        if (fields.GetFeld(i).GetTableName() != RowTable)
            fields.DeleteFeld(i);
    }
    return fields;
}

// Without such a set what an entry names comes first, then the catalogue's own fields. The columns of the type say
// which of them are required.
TStuecklistenFelder GetEntryFields(TVakConfig &config, const QString &type)
{
    // A set without a visible field counts as none, or the panel would have nothing to type in.
    if (TStuecklistenFelder configured = GetConfiguredFields(config, type); configured.VisibleCount() > 0)
        return configured;
    const QStringList names = {u"K_POS"_s,      u"K_MATNR"_s,    u"K_MVER"_s, u"K_MENGE"_s,
                               u"K_MENGEART"_s, u"K_BESTFLAG"_s, u"K_SACH"_s, u"K_SVER"_s};
    TStuecklistenFelder all;
    FillStuecklistenFelderFromTable(all, RowTable, config);
    // Both captions are replaced in each caption language, so that the assembly's number and
    // version can be told from those of the part.
    for (const QString &language : config.GetCaptionLanguages()) {
        all.FindFeldByParts(RowTable, u"K_SACH"_s)->Text.SetText(language, TranslateText(u"!!Baugruppe"_s, language));
        all.FindFeldByParts(RowTable, u"K_SVER"_s)
            ->Text.SetText(language, TranslateText(u"!!Baugruppe Version"_s, language));
    }
    TStuecklistenFelder fields;
    const auto add = [&](const TStuecklistenFeld &field) {
        fields.AddFeld(std::make_unique<TStuecklistenFeld>(field));
        fields.GetFeld(fields.Count() - 1).Editing = true;
    };
    const auto types = config.GetStuecklistenDescription();
    const TEbenenDaten *columns = types->GetEbene(type);
    // Has to come before add, which copies the field together with its MussFeld. A field for which
    // the type has no column is not required. When the type has no description at all, the loop
    // does not run and the fields keep what the table gave them.
    for (int i = 0; columns && i < all.Count(); ++i) {
        const TStuecklistenFeld *column = columns->FindFeld(all.GetFeld(i).GetName());
        all.GetFeld(i).MussFeld = column && column->MussFeld;
    }
    for (const QString &name : names) {
        if (const TStuecklistenFeld *field = all.FindFeldByParts(RowTable, name))
            add(*field);
    }
    // The catalogue's own fields follow in the order of the table. One that names already contains
    // is passed over, as it would stand there twice.
    for (int i = 0; i < all.Count(); ++i) {
        if (IsUserTableField(config, RowTable, all.GetFeld(i).GetFieldName()) &&
            !names.contains(all.GetFeld(i).GetFieldName()))
            add(all.GetFeld(i));
    }
    return fields;
}
} // namespace

PartsListPage::PartsListPage(TVakForm &form, AssemblyEdit &edit)
    : m_form(form), m_edit(edit), m_grid(new DataGrid), m_parts(new QSplitter)
{
    m_grid->setObjectName(u"Entries"_s);
    // The grid is given no texts in advance: it asks for a cell, and CellText reads the row then
    // if need be.
    m_grid->OnCellText = [this](int row, int column) { return CellText(row, column); };
    m_grid->OnCellStyle = [this](int row, int column, CellStyle &style) {
        if (column == 0)
            style.picture =
                GetNamedPicture(GetList().GetEntry(row).IsSubAssembly() ? u"imgBaugruppe"_s : u"imgBauteil"_s);
    };
    m_grid->OnSelect = [this] {
        m_appends = false;
        ShowSelected();
    };
    connect(m_grid, &DataGrid::pressed, this, [this] { m_appends = false; }); // also on the row that is selected
    auto *commands = new GridCommands(*m_grid);
    commands->Add(
        u"AddEntry"_s, u"!!Hinzufügen"_s, [this] { AddEntry(); }, Qt::Key_Insert);
    m_delete = commands->Add(
        u"DeleteEntry"_s, u"!!Löschen"_s, [this] { DeleteEntries(); }, Qt::Key_Delete);
    m_moveUp = commands->Add(
        u"EntryUp"_s, u"!!Nach oben"_s, [this] { MoveEntries(-1); }, Qt::ALT | Qt::Key_Up);
    m_moveDown = commands->Add(
        u"EntryDown"_s, u"!!Nach unten"_s, [this] { MoveEntries(1); }, Qt::ALT | Qt::Key_Down);

    auto *list = new QWidget;
    auto *listLayout = new QVBoxLayout(list);
    listLayout->setContentsMargins({});
    listLayout->addWidget(m_grid, 1);
    listLayout->addWidget(commands);
    m_parts->addWidget(list);
    // MakeFields adds the panel to the splitter itself, so the list must already be in it to come
    // first.
    MakeFields();
    (new QVBoxLayout(this))->addWidget(m_parts);
}

void PartsListPage::MakeFields()
{
    // Null the first time, which delete allows. Later this also takes the old panel out of the
    // splitter, and the new one gets the place beside the list.
    delete m_fields;
    m_type = m_edit.GetNode().GetHeader().GetKEbene();
    m_fields = new EditFieldPanel(m_form, GetEntryFields(m_form.GetConfig(), m_type));
    // A key is only noted here, since its number may be half typed. The kind of the entry depends
    // on the assembly fields and follows at once, before FieldChanged has the rows drawn again.
    m_fields->OnChange = [this](const QString &field) {
        if (PartFields.contains(field) || AssemblyFields.contains(field))
            m_enteredKey = PartFields.contains(field) ? PartFields : AssemblyFields;
        if (AssemblyFields.contains(field))
            SetKinds();
        FieldChanged();
    };
    AddSearch(PartFields, ChooseOrMakePart);
    AddSearch(AssemblyFields, ChooseAssembly);
    m_parts->addWidget(m_fields);
    m_parts->setSizes({6000, 4000}); // a ratio
    TranslateComponentTree(m_fields);
}

void PartsListPage::ShowList()
{
    if (m_type != m_edit.GetNode().GetHeader().GetKEbene())
        MakeFields();
    const auto levels = m_form.GetConfig().GetStuecklistenDescription();
    m_columns.Clear();
    if (const TEbenenDaten *level = levels->GetEbene(m_edit.GetNode().GetHeader().GetKEbene()))
        m_columns = *level;
    // The list can show values of the entry and of its part; columns of other tables go, from the
    // end so that the indexes still to come stay right.
    for (int i = m_columns.Count() - 1; i >= 0; --i) {
        const QString &table = m_columns.GetFeld(i).GetTableName();
        if (table != RowTable && table != PartTable)
            m_columns.DeleteFeld(i);
    }
    m_grid->SetColumns(GetColumnDescriptions(m_columns, m_form.GetViewerLanguage()));
    // An empty item means that the row has not been read, so all rows are read again with the new
    // columns.
    m_texts.assign(size_t(GetList().Count()), {});
    const bool isNew = m_shownRows.isEmpty();
    // The copy is needed: ListChanged takes its argument by reference and clears m_shownRows
    // before it selects the rows.
    ListChanged(isNew ? QList<int>{0} : QList(m_shownRows));
    // Comes after ListChanged, since OnSelect clears it. Without a former selection row 0 is
    // merely preselected, and a new entry then goes to the end instead of below it.
    m_appends = isNew;
    m_grid->FitColumns();
}

const QString &PartsListPage::CellText(int row, int column)
{
    // Reads the whole block around the row. The reference that is returned is good only until the
    // texts of the row are cleared or m_texts grows or shrinks.
    if (m_texts.at(size_t(row)).isEmpty())
        ReadTexts(row);
    return m_texts.at(size_t(row)).at(column);
}

void PartsListPage::ReadTexts(int shownRow)
{
    constexpr int blockSize = 50;
    // Row 73 gives 73 - 23 = 50, so rows 50 to 99 are read, or 50 to 79 when the list has 80.
    // Those that already have their texts are left out.
    const int firstRow = shownRow - shownRow % blockSize; // the grid asks for them in either direction
    QList<int> rows;
    for (int row = firstRow; row < std::min(firstRow + blockSize, GetList().Count()); ++row) {
        if (m_texts.at(size_t(row)).isEmpty())
            rows << row;
    }
    TVakDbs &database = m_form.GetDbs();
    ReadAhead parts(database);
    // The results are not kept: this names the parts and texts that the loop below will need,
    // which then asks for the same ones through GetColumnValues.
    parts.ReadFor([&] {
        for (const int row : std::as_const(rows)) {
            TVakRecord part;
            database.GetRecord(part, PartTable, {PartNumber, u"M_VER"_s},
                               GetList().GetEntry(row).GetRecord().GetKey(u"K_MATNR"_s, u"K_MVER"_s).Values());
            for (int i = 0; i < m_columns.Count(); ++i) {
                const TStuecklistenFeld &field = m_columns.GetFeld(i);
                if (field.multiLanguage && field.GetTableName() == PartTable)
                    database.GetLanguageText(field.GetName(), m_form.GetDataBaseLanguage(),
                                             part.ValueOrEmpty(field.GetFieldName()), true);
            }
        }
    });
    for (const int row : std::as_const(rows)) {
        const TStueckListenEntry &entry = GetList().GetEntry(row);
        QStringList &texts = m_texts.at(size_t(row));
        texts = entry.GetColumnValues(database, m_columns);
        for (int i = 0; i < m_columns.Count(); ++i) {
            const TStuecklistenFeld &field = m_columns.GetFeld(i);
            if (field.multiLanguage && texts.at(i).isEmpty())
                texts[i] = GetTextOfAnyLanguage(entry, field);
            TVisObject &vis = m_form.GetVisObject();
            // The decimal sign is set in the plain text, before GetHtml turns it into what the
            // grid shows.
            const QString text = vis.WithDecimalSign(field.GetTableName(), field.GetFieldName(), texts.at(i));
            texts[i] = vis.GetHtml(field.GetTableName(), field.GetFieldName(), text, m_form.GetDataBaseLanguage());
        }
    }
}

// What has no name in the language of the list is not without one.
QString PartsListPage::GetTextOfAnyLanguage(const TStueckListenEntry &entry, const TStuecklistenFeld &field) const
{
    // For a column of the part, the key of the text stands in the part's record, otherwise in the
    // entry's own.
    const bool isPart = field.GetTableName() == PartTable;
    const TVakRecord &row = isPart ? entry.GetMaterial().GetRecord() : entry.GetRecord();
    return m_form.GetDbs().GetLanguageText(field.GetName(), m_form.GetDataBaseLanguage(),
                                           row.ValueOrEmpty(field.GetFieldName()), true);
}

void PartsListPage::ListChanged(const QList<int> &selected)
{
    m_fields->ShowRecords({}); // they may have moved
    // Row numbers alone do not tell that the entries are others: after row 3 is deleted, row 3 is
    // the next entry. With the old numbers gone, ShowSelected does not take it for the same and
    // return early.
    m_shownRows.clear();
    m_grid->SetRowCount(GetList().Count());
    m_grid->SetSelectedRows(selected);
    ShowSelected();
}

void PartsListPage::CheckValues()
{
    // Comes first, because it may put values into the fields, which the check then has to see.
    CompleteKeys();
    m_fields->CheckValues();
    if (m_type != m_edit.GetNode().GetHeader().GetKEbene()) // it says what is required
        ShowList();
}

int PartsListPage::FindIncompleteEntry() const
{
    for (int i = 0; i < GetList().Count(); ++i) {
        const TStueckListenEntry &entry = GetList().GetEntry(i);
        // An old entry that nobody has touched is passed over even when it lacks a value, so it
        // does not hold up other changes.
        if ((entry.NewInList || entry.IsModified()) && !m_fields->FindMissingValue(entry).isEmpty())
            return i;
    }
    return -1;
}

void PartsListPage::RequireValues(int index) const
{
    m_fields->RequireValues(GetList().GetEntry(index));
}

void PartsListPage::SelectEntry(int index)
{
    m_grid->SelectRow(index);
    FocusFirstControl(m_fields);
}

void PartsListPage::ShowEntry(const QString &number)
{
    for (int i = 0; i < GetList().Count(); ++i) {
        if (GetList().GetEntry(i).GetKLfdNr() != number)
            continue;
        m_grid->SelectRow(i);
        // The row counts as chosen, so the next new entry goes below it and not to the end.
        m_appends = false;
        return;
    }
}

void PartsListPage::RemoveBlankEntries()
{
    QSet<int> blank;
    for (int i = 0; i < GetList().Count(); ++i) {
        // AddEntry takes its preset values over as the original, so a new entry counts as modified
        // only when something differs from them.
        if (GetList().GetEntry(i).NewInList && !GetList().GetEntry(i).IsModified())
            blank.insert(i);
    }
    if (blank.isEmpty())
        return;
    RemoveEntries(blank);
    ListChanged(GetList().Count() > 0 ? QList<int>{0} : QList<int>());
}

void PartsListPage::ShowSelected()
{
    const QList<int> rows = m_grid->GetSelectedRows();
    // An empty selection goes on even when it is not new, so that the actions below are disabled.
    if (rows == m_shownRows && !rows.isEmpty())
        return;
    // Still concerns the former rows: it writes to those in m_shownRows, which must not change
    // before.
    CompleteKeys();
    if (!m_fields->IsValid()) {
        // The former rows are selected again before CheckValues raises its exception, so the grid
        // and the fields still show the same entries.
        m_grid->SetSelectedRows(m_shownRows); // until it is right
        CheckValues();
    }
    m_shownRows = rows;
    // Needs the new m_shownRows, and has to come before anything is typed, as it records which
    // parts the rows had.
    NoteParts();
    QList<TVakDatenSatz *> entries;
    for (const int row : rows)
        entries << &GetList().GetEntry(row);
    m_fields->ShowRecords(entries);
    m_delete->setEnabled(!rows.isEmpty());
    // Relies on rows in ascending order. With rows 0 and 3 of four selected, neither direction is
    // possible: first() is 0, and 3 + 1 is not below 4.
    m_moveUp->setEnabled(!rows.isEmpty() && rows.first() > 0);
    m_moveDown->setEnabled(!rows.isEmpty() && rows.last() + 1 < m_grid->RowCount());
}

void PartsListPage::AddEntry()
{
    CheckValues();
    // With rows 2 and 4 selected the new entry gets index 5. It goes to the end when nothing is
    // selected or row 0 is only preselected.
    const int row = m_appends || m_shownRows.isEmpty() ? GetList().Count() : m_shownRows.last() + 1;
    TStueckListenEntry &entry = GetList().InsertEntry(row);
    if (entry.HasField(RowTable, u"K_BESTFLAG"_s))
        entry.SetFieldValue(RowTable, u"K_BESTFLAG"_s, u"1"_s);
    entry.SetKindBySubAssembly();
    // Has to follow the preset values above. If it came earlier, they would count as typed, and
    // RemoveBlankEntries would keep the entry.
    entry.TakeOverAsOriginal(); // blank, until something is typed
    // Keeps m_texts in step with the entries; the empty item is read when the grid asks for the
    // row.
    m_texts.insert(m_texts.begin() + row, QStringList());
    ListChanged({row});
    FocusFirstControl(m_fields);
}

void PartsListPage::RemoveEntries(const QSet<int> &rows)
{
    GetList().RemoveEntries(rows);
    int row = 0;
    // The predicate sees the texts in order and counts them in row, which is captured by
    // reference, so that the numbers match those in rows.
    std::erase_if(m_texts, [&](const QStringList &) { return rows.contains(row++); });
}

void PartsListPage::DeleteEntries()
{
    // The action is enabled only while rows are shown, so there is a first one. The entry that
    // moves up to its place is selected next, or the last one: after rows 8 and 9 of ten are
    // deleted, eight remain and row 7 is selected.
    const int first = m_shownRows.first();
    RemoveEntries(QSet(m_shownRows.begin(), m_shownRows.end()));
    ListChanged(GetList().Count() > 0 ? QList<int>{qMin(first, GetList().Count() - 1)} : QList<int>());
}

void PartsListPage::MoveEntries(int offset)
{
    CheckValues();
    QList<int> rows = m_shownRows;
    // The row that leads must go first. When rows 2 and 3 move down, 3 goes to 4 and then 2 to 3;
    // the other way round, 2 would change places with 3 and the same entry would be moved twice.
    if (offset > 0)
        std::ranges::reverse(rows);
    for (int &row : rows) {
        GetList().MoveEntry(row, row + offset);
        std::swap(m_texts[size_t(row)], m_texts[size_t(row + offset)]);
        row += offset;
    }
    ListChanged(rows);
}

void PartsListPage::FieldChanged()
{
    m_appends = false;
    // Only cleared here; the refresh makes the grid ask for the visible ones, and CellText reads
    // them again.
    for (const int row : std::as_const(m_shownRows))
        m_texts[size_t(row)].clear();
    m_grid->Refresh();
    m_grid->WidenColumns();
}

// Parts and assemblies

void PartsListPage::AddSearch(const QStringList &keyFields, bool (*choose)(TVakForm &, VersionedKey &))
{
    // A new number with the version of the former one means nothing yet.
    const auto leave = [=, this] {
        // Going from the number to its version stays within the pair, so nothing is completed yet.
        // Without any focused widget, isAncestorOf is false for both edits and the key is
        // completed.
        const QWidget *now = QApplication::focusWidget();
        if (std::ranges::none_of(keyFields, [&](const QString &field) {
                const FieldEdit *edit = m_fields->GetEdit(field);
                return edit && edit->isAncestorOf(now);
            }))
            CompleteKeys();
    };
    for (const QString &field : keyFields) {
        if (FieldEdit *edit = m_fields->GetEdit(field))
            edit->OnExit = leave;
    }
    if (auto *edit = qobject_cast<TextFieldEdit *>(m_fields->GetEdit(keyFields.first()))) {
        edit->AddButton(u"imgSearch_12"_s, u"!!Suchen"_s, [=, this] {
            VersionedKey key;
            if (!choose(m_form, key))
                return;
            SetKey(keyFields, key);
            // Set after SetKey, whose edits report their new values too, so that CompleteKeys goes
            // by the key that was searched for.
            m_enteredKey = keyFields;
            CompleteKeys();
        });
    }
}

VersionedKey PartsListPage::GetShownKey(const QStringList &keyFields) const
{
    const FieldEdit *number = m_fields->GetEdit(keyFields.first());
    const FieldEdit *version = m_fields->GetEdit(keyFields.last());
    // A field that the catalogue does not show counts as empty. Only the number is trimmed; the
    // version is taken as it stands.
    return {number ? number->GetValue().trimmed() : QString(), version ? version->GetValue() : QString()};
}

void PartsListPage::SetKey(const QStringList &keyFields, const VersionedKey &key)
{
    // The records are written directly, because a number or version without a field in the panel
    // would otherwise keep its old value.
    for (const int row : std::as_const(m_shownRows))
        GetList().GetEntry(row).GetRecord().SetKey(keyFields.first(), keyFields.last(), key);
    for (const auto &[field, value] :
         {std::pair(keyFields.first(), key.number), std::pair(keyFields.last(), key.version)}) {
        if (FieldEdit *edit = m_fields->GetEdit(field))
            edit->SetValue(value);
    }
    if (keyFields == AssemblyFields)
        SetKinds();
    FieldChanged();
}

void PartsListPage::SetKinds()
{
    for (const int row : std::as_const(m_shownRows))
        GetList().GetEntry(row).SetKindBySubAssembly();
    // When several rows are shown, the field gets the kind of the first one.
    if (FieldEdit *kind = m_fields->GetEdit(u"K_ART"_s)) // where the catalogue shows it
        kind->SetValue(GetList().GetEntry(m_shownRows.first()).GetRecord().ValueOrEmpty(u"K_ART"_s));
}

// Once for each that is entered: the other one can be changed afterwards.
void PartsListPage::CompleteKeys()
{
    if (m_enteredKey == PartFields) {
        TakeAssemblyOfPart();
    } else if (m_enteredKey == AssemblyFields) {
        TakePartOfAssembly(GetShownKey(AssemblyFields));
        m_formerParts.clear(); // the assembly stays when they change
    }
    m_enteredKey.clear(); // only now: the edits tell of what they are given, too
}

void PartsListPage::NoteParts()
{
    m_formerParts.clear();
    for (const int row : std::as_const(m_shownRows))
        m_formerParts << GetList().GetEntry(row).GetRecord().GetKey(PartFields.first(), PartFields.last());
}

// Whoever enters the number of an assembly wants the row to open it, until he corrects the number or its version.
void PartsListPage::TakeAssemblyOfPart()
{
    bool opensOne = false;
    // Finds out whether the assemblies that the rows open came with their former parts. If row
    // part 4711 opens an assembly whose header names 4711, it may be replaced. If the header names
    // another part, the user chose that assembly himself and all rows keep theirs. After an
    // assembly was entered m_formerParts is empty, so any assembly that a row opens counts as its
    // own.
    for (qsizetype i = 0; i < m_shownRows.size(); ++i) {
        const VersionedKey opened = GetList().GetEntry(m_shownRows[i]).GetSubAssembly();
        if (opened.IsEmpty())
            continue;
        TVakRecord header;
        if (i >= m_formerParts.size() || !m_form.GetDbs().ReadBaugruppenKopf(header, opened) ||
            header.GetKey(PartFields.first(), PartFields.last()) != m_formerParts[i])
            return; // one of its own
        opensOne = true;
    }
    // Without a field for the assembly the user could not see or undo what is entered for him.
    if (!m_fields->GetEdit(AssemblyFields.first()))
        return;
    const VersionedKey part = GetShownKey(PartFields);
    // The assembly is set first, then the part is replaced by the one its header names. A new
    // number that opens nothing clears an assembly that only belonged to the former part.
    if (IsAssemblyToOpen(part)) {
        SetKey(AssemblyFields, part);
        TakePartOfAssembly(part);
    } else if (opensOne) {
        SetKey(AssemblyFields, {});
    }
    // The next correction is compared with the part that the rows have now.
    NoteParts();
}

// Example: assembly A1 is the part P7. If there is no part A1, whoever types A1 gets a row with P7
// that opens A1. If there is a part A1, the row keeps it and opens nothing.
bool PartsListPage::IsAssemblyToOpen(const VersionedKey &part)
{
    TVakDbs &database = m_form.GetDbs();
    TVakRecord header;
    if (part.IsEmpty() || !database.ReadBaugruppenKopf(header, part) || LeadsHere(part))
        return false;
    // The row gets the part that the assembly is, which must not replace another one.
    return header.GetKey(PartFields.first(), PartFields.last()) == part ||
           !database.RecordExists(PartTable, {PartNumber, u"M_VER"_s}, part.Values());
}

// The assembly is the one that is edited, or one above it.
bool PartsListPage::LeadsHere(const VersionedKey &assembly)
{
    const TKnotenDaten &header = m_edit.GetNode().GetHeader();
    // The database knows a saved assembly by its saved key, even while the header already has
    // another one. For a new assembly there is only the key in the header.
    const VersionedKey edited = m_edit.IsNew() ? header.GetKey() : header.GetSavedKey();
    if (assembly == header.GetKey() || assembly == edited)
        return true;
    // Prevents a loop: if A contains B and B is being edited, an entry in B that opens A would
    // make A contain itself. The search goes upwards from the edited assembly.
    TSearchPartVerwendungCalcObject above(m_form.GetDbs(), TSearchPartVerwendungCalcObject::wuAssembly, edited,
                                          {assembly});
    above.Execute(0);
    return above.GetTopModules().contains(assembly);
}

// An entry that opens an assembly shows the part that the assembly is.
void PartsListPage::TakePartOfAssembly(const VersionedKey &assembly)
{
    TVakRecord header;
    // An empty or unknown assembly leaves the part as it is.
    if (!assembly.IsEmpty() && m_form.GetDbs().ReadBaugruppenKopf(header, assembly))
        SetKey(PartFields, header.GetKey(PartFields.first(), PartFields.last()));
}

#include "moc_parts_list_page.cpp"
