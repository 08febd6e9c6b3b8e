/*
 * Holds one row of a table while it is edited: its current values, the row as last loaded or
 * saved, and the texts of its multi-language fields, which are read on first demand. Loading fills
 * both states, setters change the current one, and Insert and UpdateRow store the texts and then
 * the row in a transaction before the current state becomes the saved one. An outer transaction
 * can still undo such a save, so the saved state is read through Original(), which first takes
 * back what was undone. MergeOthersChanges lays local changes over a row that others have changed
 * meanwhile.
 */
#include "db/data_record.h"

#include "base/translation.h"
#include "db/edit_bracket.h"
#include "db/model/partslist_columns.h"
#include "db/renames.h"

namespace
{
const QString katalog = u"KATALOG"_s;
const QString mat = u"MAT"_s;

// Fields of the key of documents and chapters that hold a language code.
const QStringList languageKeyFields = {u"K_SPRACH"_s,  u"K_DSPRACH"_s, u"K_VSPRACH"_s, u"D_SPRACH"_s,
                                       u"D_DSPRACH"_s, u"D_VSPRACH"_s, u"P_SPRACH"_s};

// The hierarchy of assemblies, which the search index holds.
const QStringList hierarchyFields = {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s};

// Nobody enters these: they change when a row is written, or others around it.
const QStringList unownedFields = {u"T_STAMP"_s, u"K_SEQNR"_s, u"D_SEQNR"_s};

// Puts on top of the stored text what was changed here. Returns the languages in which both have changed it; there the
// stored text stays. With another id it is another text as a whole.
QStringList MergeTexts(TVakMultiSprache &stored, const TVakMultiSprache &mine, const TVakMultiSprache &loaded)
{
    if (mine.SameTexts(loaded) || mine.SameTexts(stored))
        return {};
    if (stored.SameTexts(loaded)) {
        stored = mine;
        return {};
    }
    // With one id in all three, languages are merged singly: DE changed here and EN by others
    // gives both changes and no conflict; DE changed to different texts on both sides returns "DE"
    // and leaves the stored text. With differing ids the loaded text is no basis for comparison,
    // so each language whose text differs is a conflict.
    const bool isSameText = mine.GetTextId() == loaded.GetTextId() && stored.GetTextId() == loaded.GetTextId();
    QStringList both;
    for (const QString &language : mine.GetLanguages()) {
        const QString text = mine.GetText(language);
        if (text == stored.GetText(language) || (isSameText && text == loaded.GetText(language)))
            continue;
        if (isSameText && stored.GetText(language) == loaded.GetText(language))
            stored.SetText(language, text);
        else
            both << language;
    }
    return both;
}
} // namespace

void EOthersChanges::RequireAnswer(const QStringList &lines, const Answer &answer)
{
    // An answer covers just the lines it was given for. If it holds A and now A and B have
    // changed, the exception carries both; if A alone or nothing is left, the call passes.
    if (std::ranges::any_of(lines, [&](const QString &line) { return !answer.lines.contains(line); }))
        throw EOthersChanges(lines);
}

void TEditMultiSprachListe::SetRecord(TVakDbsBase &database, const QString &table, const TVakRecord &record)
{
    m_database = &database;
    m_table = table;
    m_record = record;
    // Copies of this list share m_read, so the database is read once for the current and the
    // original state, while each copy has its own m_texts. A new m_read leaves earlier copies with
    // what they have read. The database is kept as a pointer and must outlive the list and its
    // copies.
    m_read = std::make_shared<std::optional<Texts>>();
    m_texts.clear();
    m_loaded = false;
}

void TEditMultiSprachListe::Load() const
{
    if (m_loaded)
        return;
    if (!*m_read)
        *m_read = Read();
    // Copied from the shared reading, so an original that loads late still gets the texts as they
    // were read, although the current list has been edited since.
    m_texts = **m_read;
    m_loaded = true;
}

TEditMultiSprachListe::Texts TEditMultiSprachListe::Read() const
{
    QStringList languages = m_database->GetConfig().GetDataBaseLanguages();
    if (languages.isEmpty())
        languages << u"DE"_s;
    // One place for each field of the record, so that the same index serves for both; that of a
    // plain field stays empty. A multi-language field without a number gets a text object too, so
    // that it can be filled.
    Texts texts(m_record.FieldCount());
    for (int i = 0; i < m_record.FieldCount(); ++i) {
        if (!IsMultiLanguageField(i))
            continue;
        TVakMultiSprache &text = texts[i].emplace();
        const TVakField field = m_record.GetField(i);
        if (!field.GetAsString().isEmpty())
            m_database->ReadMultiSprache(text, m_table + u'.' + field.GetName(), field.GetAsString());
        text.AddMissingLanguages(languages);
    }
    return texts;
}

bool TEditMultiSprachListe::IsMultiLanguageField(int index) const
{
    return index >= 0 && index < m_record.FieldCount() &&
           m_database->GetConfig().GetDataBaseDescription()->IsMultiLanguageField(m_table, m_record.Names().at(index));
}

TVakMultiSprache *TEditMultiSprachListe::GetTexts(int index)
{
    if (!m_loaded && !IsMultiLanguageField(index))
        return nullptr; // plain values are asked for most often, and need no texts
    Load();
    return index >= 0 && index < int(m_texts.size()) && m_texts[index] ? &*m_texts[index] : nullptr;
}

const TVakMultiSprache *TEditMultiSprachListe::GetTexts(int index) const
{
    return const_cast<TEditMultiSprachListe *>(this)->GetTexts(index);
}

void TEditMultiSprachListe::SetTexts(int index, const TVakMultiSprache &texts)
{
    if (TVakMultiSprache *current = GetTexts(index))
        *current = texts;
}

// As long as neither list is loaded the numbers are compared, and the same number under the same
// name counts as the same text. For another number compareTexts decides: false takes it as a
// difference at once, true reads and compares the texts. A loaded list may have been edited under
// an unchanged number, so then both are loaded and their texts count. Differences in plain fields
// are left to the caller.
bool TEditMultiSprachListe::IsDifferent(const TEditMultiSprachListe &other, bool compareTexts) const
{
    const auto differentAt = [&](int index) {
        const TVakMultiSprache *mine = GetTexts(index);
        const TVakMultiSprache *others = other.GetTexts(index);
        return mine && others ? !mine->SameTexts(*others) : mine != others;
    };
    if (m_loaded || other.m_loaded) {
        Load();
        other.Load();
        if (m_texts.size() != other.m_texts.size())
            return true;
        for (int i = 0; i < int(m_texts.size()); ++i) {
            if (differentAt(i))
                return true;
        }
        return false;
    }
    if (m_record.FieldCount() != other.m_record.FieldCount())
        return true;
    for (int i = 0; i < m_record.FieldCount(); ++i) {
        const bool sameName = m_record.Names().at(i) == other.m_record.Names().at(i);
        if (sameName && m_record.Values().at(i) == other.m_record.Values().at(i))
            continue;
        if (IsMultiLanguageField(i) && (!sameName || !compareTexts || differentAt(i)))
            return true;
    }
    return false;
}

bool TEditMultiSprachListe::SameTextObjects(const TEditMultiSprachListe &other) const
{
    for (int i = 0; i < m_record.FieldCount(); ++i) {
        const TVakMultiSprache *mine = GetTexts(i);
        const TVakMultiSprache *others = other.GetTexts(i);
        if (mine && others ? !mine->Equals(*others) : mine != others)
            return false;
    }
    return true;
}

void TVakDatenSatz::Clear()
{
    m_current.Clear();
    m_texts.Clear();
    m_original = {};
    m_replaced.reset();
    m_isAsLoaded = false;
    Errors.Clear();
    m_flags.clear();
}

void TVakDatenSatz::LoadPrimaryKeyFields(TVakDbsBase &database)
{
    if (m_table.isEmpty())
        throw CVException(u"Tablename Missing"_s);
    m_keyFields = database.GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(m_table);
}

void TVakDatenSatz::InitEmpty(TVakDbsBase &database)
{
    Clear();
    LoadPrimaryKeyFields(database);
    const auto description = database.GetConfig().GetDataBaseDescription();
    if (const TVakDataBaseTable *table = description->FindTable(m_table)) {
        for (const TVakDataBaseField &field : table->fields) {
            // Blobs are left out, since RowToWrite does not carry them, and so are fields that the
            // database lacks. The rest start with a value that suits their type: "0" for integers
            // and booleans, "0.00" for prices, otherwise empty.
            if (field.GetFieldType() == dtBlob || !database.DbFieldExists(m_table, field.GetName()))
                continue;
            QString value;
            if (field.IsInteger() || field.IsBoolean())
                value = u"0"_s;
            else if (field.GetFieldType() == dtPrice)
                value = u"0.00"_s;
            m_current.SetValue(field.GetName(), value);
        }
    }
    m_texts.SetRecord(database, m_table, m_current);
    TakeOverAsOriginal();
}

// The record passed in must not be this object's own row, because Clear empties that first.
// Without takeOverAsOriginal there is no saved row and no saved key: the checks against others'
// changes do nothing, and Delete goes by the current key.
void TVakDatenSatz::LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal)
{
    Clear();
    LoadPrimaryKeyFields(database);
    m_current = record;
    m_texts.SetRecord(database, m_table, m_current);
    if (takeOverAsOriginal)
        TakeOverAsOriginal();
    m_isAsLoaded = takeOverAsOriginal;
}

bool TVakDatenSatz::LoadByKey(TVakDbsBase &database, const QStringList &keyValues)
{
    LoadPrimaryKeyFields(database);
    TVakRecord record;
    if (database.GetRecord(record, m_table, m_keyFields, keyValues)) {
        LoadFromRecord(database, record, true);
        return true;
    }
    // InitEmpty clears Errors, so the message can be added only after it. The caller gets false
    // and a row with default values, which looks like a new one.
    InitEmpty(database);
    QString message = TranslateWideText(u"!!Datensatz nicht gefunden!"_s) + u' ' + TranslateWideText(u"!!Tabelle:"_s) +
                      u' ' + m_table + u' ';
    for (qsizetype i = 0; i < keyValues.size(); ++i)
        message += u" Schluessel"_s + QString::number(i) + u" : "_s + keyValues.at(i) + u' ';
    Errors.AddErrorText(message);
    return false;
}

void TVakDatenSatz::TakeOverAsOriginal()
{
    m_original = {m_current, m_texts, GetKeyValues()};
    m_replaced.reset();
}

void TVakDatenSatz::RevertChanges()
{
    // Original() comes first, since it may replace m_original; the texts in the next line then
    // belong to the same saved row.
    m_current = Original().record;
    m_texts = m_original.texts;
}

void TVakDatenSatz::NoticeUndoneSaves()
{
    const ReplacedRow *undone = nullptr;
    // Runs from the latest save back to the first, so undone ends at the earliest one that was
    // undone; its row is what the database holds again. If A was saved as B and B as C, and both
    // were undone, the nodes hold B and then A, and A becomes the original.
    for (const ReplacedRow *replaced = m_replaced.get(); replaced; replaced = replaced->earlier.get()) {
        if (*replaced->fate == tfUndone)
            undone = replaced;
    }
    if (!undone)
        return;
    m_original = undone->row;
    // Saves before the undone one stay in the chain, as their transaction may still be open. The
    // copy keeps them alive when the assignment frees the node that undone points to.
    m_replaced = std::shared_ptr(undone->earlier);
    // The texts that were stored along are gone too.
    for (int i = 0; i < m_current.FieldCount(); ++i) {
        // Just the text numbers go back. Plain values stay, and so count as changes against the
        // restored row, which can be saved again.
        if (m_texts.IsMultiLanguageField(i))
            m_current.SetValueAt(i, m_original.record.ValueOrEmpty(m_current.Names().at(i)));
    }
}

// Nothing tells this object that an outer transaction has ended; the fate is looked up when the
// saved row is asked for. Code that reads m_original without calling this first may get a row that
// was rolled back.
const TVakDatenSatz::SavedRow &TVakDatenSatz::Original() const
{
    if (m_replaced)
        const_cast<TVakDatenSatz *>(this)->NoticeUndoneSaves();
    return m_original;
}

TVakRecord &TVakDatenSatz::GetRecord()
{
    Original();
    return m_current;
}

const TVakDatenSatz *TVakDatenSatz::RequireTable(const QString &table) const
{
    const TVakDatenSatz *record = RecordOfTable(table);
    if (!record && !m_ignoresOtherTables)
        throw CVException(TranslateWideText(u"!!Ungültige Tabelle"_s));
    return record;
}

TVakDatenSatz *TVakDatenSatz::RequireTable(const QString &table)
{
    return const_cast<TVakDatenSatz *>(std::as_const(*this).RequireTable(table));
}

int TVakDatenSatz::FieldIndex(const QString &field) const
{
    const int index = m_current.IndexOfField(UpperCaseFieldName(field));
    if (index < 0)
        throw CVException(TranslateWideText(u"!!Feld nicht vorhanden: "_s) + field);
    return index;
}

void TVakDatenSatz::CheckPrimaryKeyFields() const
{
    if (m_keyFields.isEmpty())
        throw CVException(TranslateWideText(u"!!Keine Primärschlüssel vorhanden"_s));
}

bool TVakDatenSatz::IsValidLanguageCode(TVakDbsBase &database, const QString &code) const
{
    return database.GetConfig().GetAllLanguages().contains(code);
}

bool TVakDatenSatz::HasField(const QString &table, const QString &field) const
{
    const TVakDatenSatz *record = RequireTable(table);
    return record && record->m_current.HasField(field);
}

bool TVakDatenSatz::IsFilled() const
{
    return m_current.FieldCount() > 0 && m_current.FieldCount() >= m_keyFields.size();
}

QString TVakDatenSatz::GetValue(const QString &table, const QString &field, const QString &language) const
{
    const TVakDatenSatz *record = RequireTable(table);
    if (!record)
        return {};
    const int index = record->FieldIndex(field);
    const TVakMultiSprache *texts = record->m_texts.GetTexts(index);
    return texts ? texts->GetText(language) : record->m_current.Values().at(index);
}

QString TVakDatenSatz::GetOriginalValue(const QString &table, const QString &field, const QString &language) const
{
    // RecordOfTable and IndexOfField do not throw here, so an unknown table or field gives an
    // empty value, where GetValue would raise an exception for the field.
    const TVakDatenSatz *record = RecordOfTable(table);
    if (!record)
        return {};
    const SavedRow &original = record->Original();
    const int index = original.record.IndexOfField(UpperCaseFieldName(field));
    if (index < 0)
        return {};
    const TVakMultiSprache *texts = original.texts.GetTexts(index);
    return texts ? texts->GetText(language) : original.record.Values().at(index);
}

const TVakMultiSprache *TVakDatenSatz::GetMultiSprache(const QString &table, const QString &field) const
{
    const TVakDatenSatz *record = RequireTable(table);
    return record ? record->m_texts.GetTexts(record->m_current.IndexOfField(UpperCaseFieldName(field))) : nullptr;
}

const TVakMultiSprache *TVakDatenSatz::GetOriginalMultiSprache(const QString &table, const QString &field) const
{
    const TVakDatenSatz *record = RequireTable(table);
    if (!record)
        return nullptr;
    const SavedRow &original = record->Original();
    return original.texts.GetTexts(original.record.IndexOfField(UpperCaseFieldName(field)));
}

QStringList TVakDatenSatz::GetColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns) const
{
    return ColumnValues(database, columns, {&m_current});
}

QStringList TVakDatenSatz::ColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns,
                                        std::initializer_list<const TVakRecord *> records)
{
    QStringList values;
    for (int i = 0; i < columns.Count(); ++i) {
        const TStuecklistenFeld &column = columns.GetFeld(i);
        TVakField field;
        // The records are asked in their order, and the first that has the column's field wins. A
        // column that none of them has still gets an empty entry, so that values and columns keep
        // the same index.
        for (const TVakRecord *record : records) {
            if (!field)
                field = record->FieldByName(column.GetFieldName());
        }
        if (!field) {
            values << QString();
        } else if (column.multiLanguage) {
            const QString language =
                column.Sprache.isEmpty() ? database.GetConfig().GetViewerLanguage() : column.Sprache;
            values << database.GetLanguageText(column.GetName(), language, field.GetAsString(), false);
        } else {
            values << field.GetAsString();
        }
    }
    return values;
}

// For a multi-language field this sets the number; its text is changed with SetTextValue. The
// value is in the row before OnKeyChanged is called, so the handler finds the new key there. It is
// also called when the new value equals the old one.
void TVakDatenSatz::SetFieldValue(const QString &table, const QString &field, const QString &value)
{
    TVakDatenSatz *record = RequireTable(table);
    if (!record)
        return;
    const int index = record->FieldIndex(field);
    const QString oldValue = record->m_current.Values().at(index);
    record->m_current.SetValueAt(index, value);
    if (record->OnKeyChanged && record->IsKeyField(record->m_current.Names().at(index)))
        record->OnKeyChanged(*record, table, field, oldValue, value);
}

void TVakDatenSatz::SetTextValue(const QString &language, const QString &table, const QString &field,
                                 const QString &value)
{
    TVakDatenSatz *record = RequireTable(table);
    if (!record)
        return;
    TVakMultiSprache *texts = record->m_texts.GetTexts(record->FieldIndex(field));
    if (!texts) {
        SetFieldValue(table, field, value);
        return;
    }
    if (language.isEmpty())
        throw CVException(TranslateWideText(u"!!keine Sprache für mehrsprachiges Feld"_s));
    texts->SetText(language, value);
}

void TVakDatenSatz::SetMultiSprache(const QString &table, const QString &field, const TVakMultiSprache &texts)
{
    if (TVakDatenSatz *record = RequireTable(table))
        record->m_texts.SetTexts(record->FieldIndex(field), texts);
}

bool TVakDatenSatz::IsModified() const
{
    const SavedRow &original = Original();
    // SameValues sees changed plain values and numbers, IsDifferent sees an edited text, whose
    // number stays the same until it is stored. With false for compareTexts another number is
    // enough, and no text is read for the comparison.
    return !m_current.SameValues(original.record) || m_texts.IsDifferent(original.texts, false);
}

bool TVakDatenSatz::IsFieldModified(const QString &table, const QString &field, const QString &language) const
{
    const TVakMultiSprache *texts = GetMultiSprache(table, field);
    if (!texts || !language.isEmpty())
        return GetValue(table, field, language) != GetOriginalValue(table, field, language);
    const TVakMultiSprache *original = GetOriginalMultiSprache(table, field);
    return !original || !texts->Equals(*original);
}

bool TVakDatenSatz::EqualsMultTables(const TVakDatenSatz &other) const
{
    return m_current.SameValues(other.m_current) && m_texts.Equals(other.m_texts, false);
}

bool TVakDatenSatz::EqualsDatenSatz(const TVakDatenSatz &other) const
{
    return m_current.SameValues(other.m_current) && m_texts.SameTextObjects(other.m_texts);
}

bool TVakDatenSatz::ExistsInDatabase(TVakDbsBase &database) const
{
    return database.RecordExists(m_table, m_keyFields, GetKeyValues());
}

void TVakDatenSatz::RequireUnchanged(TVakDbsBase &database) const
{
    if (!m_isAsLoaded)
        return;
    const SavedRow &original = Original();
    // The row is held before it is read, so that what is compared is what is held. The saved key
    // is used, as the current one may have been edited.
    HoldRows(database, m_table, m_keyFields, original.keyValues);
    TVakRecord row;
    RequireSameRow(database, database.GetRecord(row, m_table, m_keyFields, original.keyValues) ? &row : nullptr);
}

TEditMultiSprachListe TVakDatenSatz::TextsOf(TVakDbsBase &database, const TVakRecord &row) const
{
    TEditMultiSprachListe texts;
    texts.SetRecord(database, m_table, row);
    return texts;
}

QString TVakDatenSatz::DescribeValue(TVakDbsBase &database, const QString &name, const QString &value,
                                     const QString &textLanguage) const
{
    const QString language = database.GetConfig().GetViewerLanguage();
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseField *field = description->FindField(m_table, name);
    const QString caption = database.GetConfig().GetFieldDisplayName(m_table, name, language);
    if (!textLanguage.isEmpty())
        return caption + u" ("_s + textLanguage + u") \""_s + value + u'"';
    const bool isTextNumber = field && field->MehrSprachig;
    return caption + u" \""_s +
           (isTextNumber ? database.GetLanguageText(m_table + u'.' + name, language, value, true) : value) + u'"';
}

QStringList TVakDatenSatz::DescribeDifferences(TVakDbsBase &database, const TVakRecord &row) const
{
    const SavedRow &original = Original();
    const TEditMultiSprachListe texts = TextsOf(database, row);
    QStringList differences;
    for (int i = 0; i < original.record.FieldCount(); ++i) {
        const QString &name = original.record.Names().at(i);
        if (unownedFields.contains(name) || !row.HasField(name))
            continue;
        // What nobody has looked at here is compared by its number.
        const TVakMultiSprache *loaded = m_texts.IsLoaded() ? original.texts.GetTexts(i) : nullptr;
        if (!loaded) {
            if (row.Value(name) != original.record.Value(name))
                differences << DescribeValue(database, name, row.Value(name));
            continue;
        }
        const TVakMultiSprache *stored = texts.GetTexts(row.IndexOfField(name));
        for (const QString &language : loaded->GetLanguages()) {
            if (stored->GetText(language) != loaded->GetText(language))
                differences << DescribeValue(database, name, stored->GetText(language), language);
        }
    }
    return differences;
}

QStringList TVakDatenSatz::TakeOverRow(TVakDbsBase &database, const TVakRecord &row, bool keepMine)
{
    if (!m_isAsLoaded)
        return {};
    // A copy and not a reference, because TakeOverAsOriginal below overwrites m_original. After it
    // the stored row is the new original, and what is then laid over it from mine counts as
    // modified, ready for the next save.
    const SavedRow loaded = Original();
    const SavedRow mine = {m_current, m_texts, {}};
    m_current = row;
    m_texts = TextsOf(database, row);
    TakeOverAsOriginal();
    QStringList both;
    for (int i = 0; i < mine.record.FieldCount(); ++i) {
        const QString &name = mine.record.Names().at(i);
        const QString &value = mine.record.Values().at(i);
        if (unownedFields.contains(name) && row.HasField(name))
            continue;
        if (mine.texts.IsLoaded() && mine.texts.IsMultiLanguageField(i)) {
            TVakMultiSprache &stored = *m_texts.GetTexts(m_current.IndexOfField(name));
            const TVakMultiSprache &texts = *mine.texts.GetTexts(i);
            const QStringList languages = MergeTexts(stored, texts, *loaded.texts.GetTexts(i));
            for (const QString &language : languages)
                both << DescribeValue(database, name, stored.GetText(language), language);
            // A text with another id is replaced as a whole. With the same id just the languages
            // in conflict are overwritten, and what others changed in the remaining languages
            // stays.
            if (keepMine && !languages.isEmpty() && stored.GetTextId() != texts.GetTextId())
                stored = texts;
            for (const QString &language : keepMine ? languages : QStringList())
                stored.SetText(language, texts.GetText(language));
        } else if (value != loaded.record.ValueOrEmpty(name) && value != row.ValueOrEmpty(name)) {
            // Loaded 5, stored 5, mine 7: 7 is taken without a conflict. Loaded 5, stored 6, mine
            // 7: the line names 6, and 7 goes in only with keepMine. Mine 5 with stored 6 is no
            // change from here and does not reach this point, so 6 stays.
            const bool isOnlyMine = row.ValueOrEmpty(name) == loaded.record.ValueOrEmpty(name);
            if (!isOnlyMine)
                both << DescribeValue(database, name, row.ValueOrEmpty(name));
            if (isOnlyMine || keepMine)
                m_current.SetValue(name, value);
        }
    }
    return both;
}

QStringList TVakDatenSatz::MergeOthersChanges(TVakDbsBase &database, bool keepMine)
{
    if (!m_isAsLoaded)
        return {};
    QStringList keyValues = Original().keyValues;
    HoldRows(database, m_table, m_keyFields, keyValues);
    // Others may have renamed the row since it was loaded. A key from FollowRename takes the place
    // of the old one and is held in turn; without this step a renamed row would be reported as
    // deleted.
    if (const QStringList renamed = HasNumber() ? FollowRename(database, *this) : QStringList(); !renamed.isEmpty()) {
        keyValues = renamed;
        HoldRows(database, m_table, m_keyFields, keyValues);
    }
    TVakRecord row;
    if (!database.GetRecord(row, m_table, m_keyFields, keyValues))
        RequireSameRow(database, nullptr);
    return TakeOverRow(database, row, keepMine);
}

void TVakDatenSatz::RequireSameRow(TVakDbsBase &database, const TVakRecord *row) const
{
    if (!m_isAsLoaded)
        return;
    if (!row)
        throw CVException(TranslateWideText(u"!!Der Datensatz wurde inzwischen gelöscht"_s) + u": "_s + GetSavedName());
    // The time stamp tells what the row does not show: another picture or text.
    const auto isHidden = [](const TVakDataBaseField &field) {
        return field.MehrSprachig || field.GetFieldType() == dtBlob;
    };
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *table = description->FindTable(m_table);
    const bool showsAll = table && std::ranges::none_of(table->fields, isHidden);
    if (!row->CompareValues(Original().record, {}, showsAll, true))
        throw CVException(TranslateWideText(u"!!Inzwischen hat jemand anders diesen Datensatz geändert:"_s) + u' ' +
                          (GetSavedName() + u' ' + DescribeDifferences(database, *row).join(u", "_s)).trimmed());
}

// Returns by field name the number under which each text is now stored; fields without an entry
// are plain or were left alone. The first key field is used without a test, so callers must run
// CheckPrimaryKeyFields before.
TVakRecord TVakDatenSatz::StoreTexts(TVakDbsBase &database, bool asNew, QStringList *warnings) const
{
    TVakRecord numbers;
    if (!asNew && !m_texts.IsLoaded())
        return numbers; // nobody has seen them, so they are as they were
    for (int i = 0; i < m_current.FieldCount(); ++i) {
        const TVakMultiSprache *texts = m_texts.GetTexts(i);
        if (!texts)
            continue;
        const QString &name = m_current.Names().at(i);
        // A new row may be a copy: the number that it holds then belongs to the row it was copied from.
        const QString oldNumber = asNew ? QString() : m_current.Values().at(i);
        TVakMultiSprache filled;
        if (asNew)
            filled.MergeNonEmptyTexts(*texts);
        numbers.SetValue(name, database.StoreMultiSprache(m_table + u'.' + name, m_current.Value(m_keyFields.first()),
                                                          oldNumber, asNew ? filled : *texts, warnings));
    }
    return numbers;
}

TVakRecord TVakDatenSatz::RowToWrite(TVakDbsBase &database, const TVakRecord &textNumbers) const
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    TVakRecord row = m_current;
    // A text field without a new number is dropped, so that an update leaves the stored number
    // alone, even if others have changed it. Blob fields are dropped too; their content goes
    // through WriteBlobText.
    for (const QString &name : m_current.Names()) {
        const TVakDataBaseField *field = description->FindField(m_table, name);
        if (textNumbers.HasField(name))
            row.SetValue(name, textNumbers.Value(name));
        else if (field && (field->MehrSprachig || field->GetFieldType() == dtBlob))
            row.DeleteField(name);
    }
    return row;
}

void TVakDatenSatz::TakeOverAsSaved(TVakDbsBase &database, const TVakRecord &textNumbers)
{
    std::shared_ptr<const ReplacedRow> replaced;
    if (const auto fate = database.GetTransactionFate()) {
        // If a transaction is still open around this save, the row before it is kept together with
        // that transaction's fate. Earlier nodes are linked in while theirs is open. A settled one
        // is no longer needed, because Insert and UpdateRow have called Original() before and so
        // taken back what was undone.
        const bool isOpen = m_replaced && *m_replaced->fate == tfOpen;
        replaced = std::make_shared<ReplacedRow>(m_original, fate, isOpen ? m_replaced : nullptr);
    }
    for (int i = 0; i < textNumbers.FieldCount(); ++i)
        m_current.SetValue(textNumbers.Names().at(i), textNumbers.Values().at(i));
    // This resets m_replaced, so the new chain is set after it. The numbers must be in m_current
    // by now, because the next update stores the texts under them. The row no longer counts as
    // loaded: writing changes fields such as T_STAMP, which are not read back here.
    TakeOverAsOriginal();
    m_replaced = replaced;
    m_isAsLoaded = false;
}

void TVakDatenSatz::Insert(TVakDbsBase &database, QStringList *warnings)
{
    CheckPrimaryKeyFields();
    // Called for its effect: an earlier save that was undone is taken back before TakeOverAsSaved
    // notes the row that is being replaced.
    Original();
    for (const QString &field : m_keyFields) {
        const QString &value = m_current.Value(field);
        if (languageKeyFields.contains(field) && !IsValidLanguageCode(database, value)) {
            const QString message = u"!!Ungültiges Sprachkürzel"_s;
            Errors.AddFieldErrorText(message, {field}, {value});
            throw CVException(TranslateWideText(message));
        }
    }

    QStringList added;
    DbTransaction transaction(database);
    // Texts come first, since the row needs their numbers, and share its transaction, so a failed
    // insert leaves none behind. The object takes the numbers over after the commit, so an
    // exception before that leaves its values as they were.
    const TVakRecord textNumbers = StoreTexts(database, true, &added);
    const TVakRecord row = RowToWrite(database, textNumbers);
    if (m_table == katalog)
        InsertKatalogRecord(database, row, &added);
    else if (m_table == mat)
        InsertMatRecord(database, row, &added);
    else
        database.InsertRecord(m_table, row, &added);
    transaction.Commit();

    TakeOverAsSaved(database, textNumbers);
    Errors.AddLines(added, mlWarning);
    if (warnings)
        *warnings += added;
}

// By which people know it: other rows only follow an assembly, a part, a drawing or a document.
bool TVakDatenSatz::HasNumber() const
{
    return (m_table == katalog && IsKeyField(u"K_SACH"_s)) ||
           QStringList{mat, u"POOLENTRY"_s, u"DOKU"_s}.contains(m_table);
}

// Does not ask whether others have changed the row; RequireUnchanged and MergeOthersChanges do
// that. With forced the references are updated even when the key has stayed the same.
void TVakDatenSatz::UpdateRow(TVakDbsBase &database, QStringList *warnings, bool forced)
{
    CheckPrimaryKeyFields();
    const SavedRow &original = Original();
    const QStringList newKey = m_current.GetValueList(m_keyFields);
    const bool keyChanged = KeyChanged();
    if (keyChanged) {
        // Where the database ignores the case of letters, the row itself may have the new key.
        TVakRecord existing;
        // Renaming "a1" to "A1" may find the row itself, whose stored key still equals the old
        // one, and passes. A row whose stored key is "A1" is another one and stops the update.
        if (database.GetRecord(existing, m_table, m_keyFields, newKey) &&
            existing.GetValueList(m_keyFields) != original.keyValues)
            throw CVException(TranslateWideText(u"!!Schlüssel ist in Datenbank bereits vorhanden"_s));
    }

    QStringList added;
    DbTransaction transaction(database);
    const TVakRecord textNumbers = StoreTexts(database, false, &added);
    const TVakRecord row = RowToWrite(database, textNumbers);
    // Compares with the saved row to pick the way of writing: a KATALOG row goes through
    // UpdateKatalogRecord when one of the hierarchy fields has changed, while a change to K_SEQNR
    // alone is a plain update. MAT rows take UpdateMatRecord in either case.
    const auto hasChanged = [&](const QString &field) {
        return m_current.ValueOrEmpty(field) != original.record.ValueOrEmpty(field);
    };
    if (m_table == mat)
        UpdateMatRecord(database, m_keyFields, original.keyValues, row, &added);
    else if (m_table == katalog && std::ranges::any_of(hierarchyFields, hasChanged))
        UpdateKatalogRecord(database, m_keyFields, original.keyValues, row, &added);
    else
        database.UpdateRecord(m_table, m_keyFields, original.keyValues, row, &added);
    // Looked for after the write, which keeps others from deleting it until the end.
    if (!database.RecordExists(m_table, m_keyFields, newKey))
        throw CVException(TranslateWideText(u"!!Der Datensatz wurde inzwischen gelöscht"_s));
    if (forced || keyChanged)
        UpdateReferences(database);
    // Noted inside the transaction, so that a rename is kept only together with the row's new key.
    if (keyChanged && HasNumber())
        NoteRename(database, m_table, original.keyValues, newKey);
    transaction.Commit();

    TakeOverAsSaved(database, textNumbers);
    added.removeDuplicates();
    if (warnings)
        *warnings += added;
}

void TVakDatenSatz::Delete(TVakDbsBase &database)
{
    CheckPrimaryKeyFields();
    // After a change of the key that was not saved the new one may be that of another row.
    const QStringList savedKey = Original().keyValues;
    // The saved key is empty for a row that was loaded without becoming the original; the current
    // key then serves.
    const QStringList keyValues = savedKey.isEmpty() ? m_current.GetValueList(m_keyFields) : savedKey;
    DbTransaction transaction(database);
    // References, row and noted rename go in one transaction: if a step throws, none of them is
    // gone. The object itself keeps its values.
    DeleteReferences(database);
    if (m_table == katalog)
        DeleteKatalogRecord(database, m_keyFields, keyValues);
    else if (m_table == mat)
        DeleteMatRecord(database, m_keyFields, keyValues);
    else
        database.DeleteRecordWithTexts(m_table, m_keyFields, keyValues);
    if (HasNumber())
        ForgetRename(database, m_table, keyValues);
    transaction.Commit();
}

bool TVakDatenSatz::Save(TVakDbsBase &database, bool isNew)
{
    TCVErrorCascade errors;
    QStringList warnings;
    try {
        // Insert has a transaction of its own inside this one, and its end does not settle the
        // save yet. If this outer one is undone, Original() later takes back what TakeOverAsSaved
        // has noted.
        DbTransaction transaction(database);
        if (isNew)
            Insert(database, &warnings);
        else
            Update(database, &warnings);
        transaction.Commit();
    } catch (const std::exception &e) {
        errors.AddErrorText(TranslateWideText(u"!!Exception:"_s) + GetExceptionTextW(e));
    }
    // Exceptions end here: the caller learns of them by false, the user by the dialog. Warnings
    // alone bring up a dialog too, but the result is true.
    const bool saved = !errors.HasErrors();
    errors.AddLines(warnings, mlWarning);
    if (errors.Count() > 0) {
        const QString title = saved ? u"!!Warnungen beim Speichern."_s : u"!!Fehler beim Speichern."_s;
        errors.ShowCascade(TranslateWideText(title), nullptr, saved ? mtWarning : mtError);
    }
    return saved;
}

QString TVakDatenSatz::ReadBlobText(TVakDbsBase &database, const QString &blobField) const
{
    return database.ReadBlobText(m_table, m_keyFields, GetKeyValues(), blobField);
}

// The blob is no part of the values that Insert and UpdateRow write, so its text goes to the
// database at once and does not wait for the next save.
void TVakDatenSatz::WriteBlobText(TVakDbsBase &database, const QString &blobField, const QString &text)
{
    database.WriteBlobText(m_table, m_keyFields, GetKeyValues(), blobField, text, nullptr);
}

void TVakDatenSatz::AddFlag(const QString &flag)
{
    if (!HasFlag(flag))
        m_flags << flag;
}
