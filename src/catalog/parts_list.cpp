/*
 * Keeps the rows of one assembly in memory for editing and writes the differences back. Init binds
 * a list to a database and a key, and Load reads the rows at the first access that needs them.
 * From then on changes live as marks on the entries (NewInList, NumberInvalid), in m_removed and
 * in m_orderChanged. MergeOthersChanges reads the rows again and rebuilds the entries around them;
 * Save then numbers, deletes, moves and writes, and resets the marks after the commit. The running
 * number that an entry had when it was loaded ties it to its row throughout.
 */
#include "catalog/parts_list.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "catalog/assembly_header.h"
#include "db/edit_bracket.h"
#include "db/parts_list_rows.h"

namespace
{
// What the numbering of the list gets for an entry whose database has no K_SEQNR; GetSeqNr itself
// gives -2 there.
constexpr int NoSequenceNumber = -123;

// Taken from the record as loaded, so that it still finds the row after SetKLfdNr has given the
// entry another number.
QString SavedNumber(const TStueckListenEntry &entry)
{
    return entry.GetOriginalRecord().ValueOrEmpty(u"K_LFDNR"_s);
}

// The number of an entry that was deleted may have been given to another one. Where only its part is another one, that
// was exchanged or renamed.
bool IsOtherEntry(const TStueckListenEntry &entry, const TVakRecord &row)
{
    const QStringList named = {u"K_MATNR"_s, u"K_MVER"_s, u"K_SACH"_s, u"K_SVER"_s};
    const TVakRecord &loaded = entry.GetOriginalRecord();
    // Both must hold: the part or the opened assembly differs, and so does something besides these
    // and K_SEQNR. A row that went from part A to part B and is otherwise equal is still the same
    // entry; with another K_POS as well, it counts as another one.
    return row.GetValues(named, false) != loaded.GetValues(named, false) &&
           !row.CompareValues(loaded, named + QStringList{u"K_SEQNR"_s}, true, true);
}
} // namespace

TStueckListenEntry::TStueckListenEntry() : TVakDatenSatz(RowTable)
{
    m_ignoresOtherTables = true;
    m_additionalData.SetEntry(this);
}

// No move constructor is generated beside this one, so a vector of entries that grows, erases or
// rotates copies them, with their parts. Pointers and references to an entry do not survive such a
// change of the list.
TStueckListenEntry::TStueckListenEntry(const TStueckListenEntry &source) : TStueckListenEntry()
{
    *this = source;
}

TStueckListenEntry &TStueckListenEntry::operator=(const TStueckListenEntry &source)
{
    TVakDatenSatz::operator=(source);
    NewInList = source.NewInList;
    NumberInvalid = source.NumberInvalid;
    m_database = source.m_database;
    // Two entries must not share a part, as GetMaterial hands it out for changing. A part that has
    // not been read yet stays unread in the copy.
    m_material = source.m_material ? std::make_unique<TMaterial>(*source.m_material) : nullptr;
    m_subAssemblyLevel = source.m_subAssemblyLevel;
    m_hasSeqNr = source.m_hasSeqNr;
    m_additionalData = source.m_additionalData;
    // The additional data must refer to the entry that now holds them, and not to the source,
    // which may be gone soon after.
    m_additionalData.SetEntry(this);
    return *this;
}

void TStueckListenEntry::SetAssembly(const VersionedKey &assembly)
{
    SetFieldValue(RowTable, u"K_VARI"_s, assembly.number);
    SetFieldValue(RowTable, u"K_VER"_s, assembly.version);
}

bool TStueckListenEntry::IsSubAssembly() const
{
    return !GetInnerAssembly(GetRecord()).IsEmpty();
}

// An empty K_ART lets the entry open the assembly that it names, and "1" is written when it names
// none. It goes by K_SACH and K_SVER as they are now, so it has to be called after these were set.
void TStueckListenEntry::SetKindBySubAssembly()
{
    SetFieldValue(RowTable, u"K_ART"_s, GetSubAssembly().IsEmpty() ? u"1"_s : QString());
}

// The result is kept together with the key that it was read for, so another K_SACH or K_SVER leads
// to a new query and an unchanged one does not. An empty answer is kept too, so an assembly
// without a header row is looked up just once.
QString TStueckListenEntry::GetSubAssemblyLevel() const
{
    const VersionedKey assembly = IsSubAssembly() ? GetSubAssembly() : VersionedKey();
    if (!m_subAssemblyLevel || m_subAssemblyLevel->first != assembly) {
        TVakRecord header;
        // The header row of an assembly names that assembly as its own content, therefore the key
        // is given twice: for A1 in version 2 the search is for A1, 2, A1, 2.
        if (m_database && !assembly.IsEmpty())
            m_database->GetRecord(header, RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s},
                                  assembly.Values() + assembly.Values());
        m_subAssemblyLevel.emplace(assembly, header.ValueOrEmpty(u"K_EBENE"_s));
    }
    return m_subAssemblyLevel->second;
}

double TStueckListenEntry::GetQuantity() const
{
    double quantity = 0;
    return TryTextToFloatDot(GetRecord().ValueOrEmpty(u"K_MENGE"_s), quantity) ? quantity : -1;
}

int TStueckListenEntry::GetSeqNr() const
{
    return m_hasSeqNr ? GetRecord().ValueOrEmpty(u"K_SEQNR"_s).toInt() : -2;
}

// Without K_SEQNR in the database this does nothing, so callers need not ask for the version
// first.
void TStueckListenEntry::SetSeqNr(int number)
{
    if (m_hasSeqNr)
        SetIntegerValue(u"K_SEQNR"_s, number);
}

const TMaterial &TStueckListenEntry::GetMaterial() const
{
    const VersionedKey key = GetRecord().GetKey(u"K_MATNR"_s, u"K_MVER"_s);
    // Either key of the part may match, so a part whose key was changed in memory is kept whether
    // the entry still names the old key or already the new one. With any other key the part is
    // replaced: its unsaved changes are lost, and references from earlier calls no longer hold.
    if (!m_material || (m_material->GetSavedKey() != key && m_material->GetKey() != key)) {
        m_material = std::make_unique<TMaterial>();
        if (m_database)
            m_material->LoadByKey(*m_database, key.Values());
    }
    return *m_material;
}

bool TStueckListenEntry::IsValid() const
{
    qint32 number = 0;
    // Only a running number that reads as zero is refused: "00000" fails, while "00012" and a text
    // that is no number pass.
    const bool hasNumber = !TryTextToInteger(GetKLfdNr(), number) || number != 0;
    return KeyFieldsKnown() && hasNumber && (!m_hasSeqNr || GetRecord().HasField(u"K_SEQNR"_s));
}

void TStueckListenEntry::Clear()
{
    TVakDatenSatz::Clear();
    // Both are derived from the record and must not outlive it.
    m_material.reset();
    m_subAssemblyLevel.reset();
}

// Whether there is a K_SEQNR depends on the database, so it is settled here and in LoadFromRecord.
// An entry that went through neither behaves as if the field did not exist.
void TStueckListenEntry::InitEmpty(TVakDbsBase &database)
{
    m_database = &database;
    m_hasSeqNr = DbVersionAtLeast46(database);
    TVakDatenSatz::InitEmpty(database);
    m_material.reset();
    m_subAssemblyLevel.reset();
}

void TStueckListenEntry::LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal)
{
    m_database = &database;
    m_hasSeqNr = DbVersionAtLeast46(database);
    TVakDatenSatz::LoadFromRecord(database, record, takeOverAsOriginal);
}

// Reads the parts of both entries if they are not there yet. The comparison of the entries
// themselves comes first, so entries that differ already cost no query.
bool TStueckListenEntry::EqualsMultTables(const TVakDatenSatz &other) const
{
    const auto *entry = dynamic_cast<const TStueckListenEntry *>(&other);
    return entry && TVakDatenSatz::EqualsMultTables(other) && GetMaterial().EqualsMultTables(entry->GetMaterial()) &&
           m_additionalData.IsEqual(entry->m_additionalData);
}

QStringList TStueckListenEntry::GetColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns) const
{
    return ColumnValues(database, columns, {&GetRecord(), &GetMaterial().GetRecord()});
}

// A row of DOKULINK counts only when it names this part in this assembly; the same part in another
// assembly does not matter.
bool TStueckListenEntry::IsReferenced(TVakDbsBase &database) const
{
    return database.RecordExists(u"DOKULINK"_s, {u"D_KVARI"_s, u"D_KVER"_s, u"D_MATNR"_s, u"D_MVER"_s},
                                 GetAssembly().Values() + GetMaterial().GetKey().Values());
}

// Of the fields with a name, only K_VARI has to be filled. Others, such as K_VER, may be empty in
// a key.
bool TStueckListenEntry::IsValidKeyValue(const QString &field, const QString &value) const
{
    return !field.trimmed().isEmpty() && (field != "K_VARI"_L1 || !value.trimmed().isEmpty());
}

QString TStueckListenEntry::GetSavedName() const
{
    const TVakRecord &entry = GetOriginalRecord();
    return (entry.ValueOrEmpty(u"K_POS"_s) + u' ' + entry.ValueOrEmpty(u"K_MATNR"_s)).trimmed();
}

// Fields of the part table are answered from the part, which is read for this when necessary.
const TVakDatenSatz *TStueckListenEntry::RecordOfTable(const QString &table) const
{
    return table == PartTable ? &GetMaterial() : TVakDatenSatz::RecordOfTable(table);
}

int TStueckListenEntryList::GetSequenceNumber(int index) const
{
    const TStueckListenEntry &entry = Entries.at(index);
    return entry.HasSeqNr() ? entry.GetSeqNr() : NoSequenceNumber;
}

void TStueckliste::Init(TVakDbs &database, const VersionedKey &assembly)
{
    Clear();
    m_database = &database;
    m_assembly = assembly;
    // Clear leaves m_loaded true, which stands for "nothing to read". Setting it to false here is
    // what makes Load query the rows; after Reset the list just stays empty.
    m_loaded = false;
}

void TStueckliste::Reset(TVakDbs &database)
{
    Clear();
    m_database = &database;
}

void TStueckliste::Clear()
{
    *this = {};
}

// In their order, without the header.
TVakRecords TStueckliste::ReadRows() const
{
    TVakRecords rows;
    // Selects by the key under which the rows are stored. After SetAssembly that is still the old
    // one until Save has moved them.
    m_database->GetRecords(rows, RowTable, {u"K_VARI"_s, u"K_VER"_s}, m_savedAssembly.Values());
    // Only the first of several headers is one.
    for (int i = 0; i < rows.Count(); ++i) {
        if (TVakDbs::IsBaugruppenKopf(rows.GetRecord(i))) {
            rows.Delete(i);
            break;
        }
    }
    SortEntriesByPlace(*m_database, rows);
    return rows;
}

void TStueckliste::Load()
{
    if (m_loaded)
        return;
    m_loaded = true;
    // Has to be set before ReadRows, which selects by it.
    m_savedAssembly = m_assembly;
    const TVakRecords rows = ReadRows();
    m_entries.Entries.reserve(rows.Count());
    for (const TVakRecord &row : rows)
        m_entries.Entries.emplace_back().LoadFromRecord(*m_database, row, true);
}

void TStueckliste::SetAssembly(const VersionedKey &assembly)
{
    // Must come before the new key is set, as Load would otherwise read the rows of the other
    // assembly.
    Load();
    m_assembly = assembly;
    SetEntriesAssembly(assembly);
}

void TStueckliste::SetEntriesAssembly(const VersionedKey &assembly)
{
    for (TStueckListenEntry &entry : m_entries.Entries)
        entry.SetAssembly(assembly);
}

int TStueckliste::Count()
{
    Load();
    return m_entries.Count();
}

TStueckListenEntry &TStueckliste::GetEntry(int index)
{
    Load();
    return m_entries.Entries.at(index);
}

// The index runs from 0 to Count(), which appends. The returned reference holds until entries are
// next inserted, removed or moved.
TStueckListenEntry &TStueckliste::InsertEntry(int index)
{
    Load();
    TStueckListenEntry &entry = *m_entries.Entries.emplace(m_entries.Entries.begin() + index);
    entry.InitEmpty(*m_database);
    entry.GetRecord().SetKey(u"K_VARI"_s, u"K_VER"_s, m_assembly);
    entry.SetKLfdNr({});
    entry.NewInList = true;
    m_orderChanged = true;
    return entry;
}

// The indexes mean the places before the call, so several entries have to go in one call: removing
// 1 and then 3 from five entries would take the second and the original fifth. A new entry
// disappears without a trace, since it has no row; the others are kept for Save to delete theirs.
void TStueckliste::RemoveEntries(const QSet<int> &indexes)
{
    Load();
    std::vector<TStueckListenEntry> kept;
    kept.reserve(m_entries.Entries.size());
    for (int i = 0; i < m_entries.Count(); ++i) {
        const TStueckListenEntry &entry = m_entries.Entries[i];
        if (!indexes.contains(i))
            kept.push_back(entry);
        else if (!entry.NewInList)
            m_removed.push_back(entry);
    }
    m_entries.Entries = std::move(kept);
}

// The second index is the place that the entry has afterwards. From A B C D, moving 0 to 2 gives B
// C A D, and moving 3 to 1 gives A D B C. Only the moved entry is marked for a new number; those
// that merely shifted are not.
void TStueckliste::MoveEntry(int from, int to)
{
    Load();
    auto &entries = m_entries.Entries;
    if (from < to)
        std::rotate(entries.begin() + from, entries.begin() + from + 1, entries.begin() + to + 1);
    else
        std::rotate(entries.begin() + to, entries.begin() + from, entries.begin() + from + 1);
    entries.at(to).NumberInvalid = true;
    m_orderChanged = true;
}

// Does not read the list, so one that was never asked for counts as unmodified. A new key of the
// assembly shows in the entries, which carry it in their records.
bool TStueckliste::IsModified() const
{
    return m_orderChanged || !m_removed.empty() ||
           std::ranges::any_of(m_entries.Entries, &TStueckListenEntry::IsModified);
}

bool TStueckliste::IsValid()
{
    if (!m_database)
        return false;
    QSet<QString> numbers;
    return std::ranges::all_of(m_entries.Entries, [&](const TStueckListenEntry &entry) {
        // True for a number not met before, and for new entries, which have no number until Save.
        // Of two loaded entries with the number 00007 the second makes the list invalid.
        const bool isNew = entry.NewInList || !numbers.contains(entry.GetKLfdNr());
        numbers.insert(entry.GetKLfdNr());
        return isNew && (entry.NewInList || entry.IsValid());
    });
}

// Where the running number is not the place in the order, new rows take those behind all others: the rows that are
// there, also below a new number of the assembly, and those that are deleted only now.
void TStueckliste::NumberNewEntries()
{
    if (!DbVersionAtLeast46(*m_database) || std::ranges::none_of(m_entries.Entries, &TStueckListenEntry::NewInList))
        return;
    TVakRecords rows;
    // Asks below the key that the list is going to have, since the numbers must be free there.
    // Those below the old key come from the entries in memory.
    m_database->GetRecords(rows, RowTable, {u"K_VARI"_s, u"K_VER"_s}, m_assembly.Values());
    QSet<int> used;
    for (const TVakRecord &row : rows)
        used.insert(row.Value(u"K_LFDNR"_s).toInt());
    for (const auto *entries : {&m_entries.Entries, &m_removed}) {
        // New entries have no number yet and count as 0, which does no harm because numbers start
        // at 1.
        for (const TStueckListenEntry &entry : *entries)
            used.insert(entry.GetKLfdNr().toInt());
    }
    const int largest = m_database->GetConfig().GetFieldMaxNumber(RowTable, u"K_LFDNR"_s);
    // Runs on from one new entry to the next, so that two of them do not get the same number. With
    // 9 as the largest and 1, 2, 4 and 9 in use, the first gets 9 % 9 + 1 = 1, then 2, then 3,
    // which is free; the next one skips 4 and gets 5.
    int number = used.isEmpty() ? 0 : *std::ranges::max_element(used);
    for (TStueckListenEntry &entry : m_entries.Entries) {
        if (!entry.NewInList)
            continue;
        do
            number = number % largest + 1; // then those that are free between them
        while (used.contains(number));
        entry.SetKLfdNr(IntToStr5(number));
    }
}

// Looks only at the rows that this list is going to delete or change; what others did to the rest
// is not examined. When a row is gone, its entry is compared with a null pointer.
void TStueckliste::RequireUnchangedRows(const TVakRecords &rows) const
{
    QHash<QString, const TVakRecord *> byNumber;
    for (const TVakRecord &row : rows)
        byNumber[row.Value(u"K_LFDNR"_s)] = &row;
    const auto require = [&](const TStueckListenEntry &entry) {
        entry.RequireSameRow(*m_database, byNumber.value(SavedNumber(entry)));
    };
    std::ranges::for_each(m_removed, require);
    for (const TStueckListenEntry &entry : m_entries.Entries) {
        if (!entry.NewInList && entry.IsModified())
            require(entry);
    }
}

QStringList TStueckliste::MergeOthersChanges(bool keepMine)
{
    if (!m_loaded || !IsModified())
        return {};
    const TVakRecords rows = ReadRows();
    if (!DbVersionAtLeast46(*m_database)) {
        RequireUnchangedRows(rows);
        return {};
    }
    SetEntriesAssembly(m_savedAssembly); // its new number is no change of the entries
    QStringList both;
    // Has to run before PutInOrder: it decides which entries become new ones and which have lost
    // their row, and the order is built from that.
    std::vector<TStueckListenEntry> stored = MergeRows(rows, keepMine, both);
    PutInOrder(std::move(stored));
    // Now the stored rows that have just been loaded get the new key as well, and move with the
    // others at the next save.
    SetEntriesAssembly(m_assembly);
    return both;
}

// The stored entries with what was changed here, in their stored order.
std::vector<TStueckListenEntry> TStueckliste::MergeRows(const TVakRecords &rows, bool keepMine, QStringList &both)
{
    // The pointers lead into m_removed and m_entries. For this reason the results are collected in
    // vectors of their own, and the two lists are not resized while the rows are gone through.
    const auto byNumber = [](std::vector<TStueckListenEntry> &entries) {
        QHash<QString, TStueckListenEntry *> result;
        for (TStueckListenEntry &entry : entries) {
            if (!entry.NewInList)
                result[SavedNumber(entry)] = &entry;
        }
        return result;
    };
    const auto tell = [&](const QString &name, const QStringList &changes) {
        if (!changes.isEmpty())
            both << (name + u": "_s + changes.join(u", "_s));
    };
    const auto removed = byNumber(m_removed);
    const auto mine = byNumber(m_entries.Entries);
    std::vector<TStueckListenEntry> stored, stillRemoved;
    QSet<QString> numbers;
    for (const TVakRecord &row : rows) {
        const QString number = row.Value(u"K_LFDNR"_s);
        numbers.insert(number);
        if (const TStueckListenEntry *entry = removed.value(number); entry && !IsOtherEntry(*entry, row)) {
            const QStringList changes = entry->DescribeDifferences(*m_database, row);
            tell(entry->GetSavedName(), changes);
            // A removal stands when nobody changed the row, or when the own changes win. Otherwise
            // the code runs on, and the row comes back as a loaded entry below.
            if (changes.isEmpty() || keepMine) {
                stillRemoved.push_back(*entry);
                continue;
            }
        }
        TStueckListenEntry *entry = mine.value(number);
        if (entry && entry->IsModified()) {
            const QString name = entry->GetSavedName();
            if (!IsOtherEntry(*entry, row)) {
                tell(name, entry->TakeOverRow(*m_database, row, keepMine));
                stored.push_back(*entry);
                continue;
            }
            tell(name, entry->DescribeDifferences(*m_database, row));
            // The number now belongs to an entry of somebody else. With keepMine this one is
            // inserted beside it under a new number; without, the stored row takes its place.
            entry->NewInList = keepMine; // beside the other one
        }
        // Reached by rows that are unknown here, rows not changed here, rows whose removal was
        // given up and rows whose number went to another entry. If an entry was only moved here,
        // the fresh row inherits the mark, so the move is not lost.
        stored.emplace_back().LoadFromRecord(*m_database, row, true);
        stored.back().NumberInvalid = entry && !entry->NewInList && entry->NumberInvalid;
    }
    for (TStueckListenEntry &entry : m_entries.Entries) {
        // What remains was changed here and deleted by others. With keepMine it becomes a new
        // entry; without, it has no row any more and PutInOrder drops it. An entry that was not
        // changed here goes without a message.
        if (entry.NewInList || !entry.IsModified() || numbers.contains(SavedNumber(entry)))
            continue;
        tell(entry.GetSavedName(), {TranslateWideText(u"!!Der Datensatz wurde inzwischen gelöscht"_s)});
        entry.NewInList = keepMine;
    }
    m_removed = std::move(stillRemoved);
    return stored;
}

// New and moved entries come behind the stored one that they follow here, or to the beginning.
void TStueckliste::PutInOrder(std::vector<TStueckListenEntry> stored)
{
    QHash<QString, TStueckListenEntry *> byNumber;
    for (TStueckListenEntry &entry : stored)
        byNumber[SavedNumber(entry)] = &entry;
    // By the saved number of the entry that they follow, with the empty key for the beginning. Say
    // 1, 2, 3 and 4 are stored, 4 by somebody else, and the order here is 1, N, 3, 2 with N new
    // and 2 moved: N follows 1 and 2 follows 3, which gives 1, N, 3, 2, 4.
    QHash<QString, std::vector<TStueckListenEntry>> followers;
    QString before;
    for (const TStueckListenEntry &entry : m_entries.Entries) {
        // Null when the row is gone. Such an entry does not become the predecessor either, so what
        // follows it here attaches to the last one that still exists.
        const TStueckListenEntry *place = entry.NewInList ? &entry : byNumber.value(SavedNumber(entry));
        if (place && (entry.NewInList || entry.NumberInvalid))
            followers[before].push_back(*place);
        else if (place)
            before = SavedNumber(entry);
    }
    std::vector<TStueckListenEntry> entries = followers.value(QString());
    for (const TStueckListenEntry &entry : stored) {
        if (entry.NumberInvalid)
            continue;
        entries.push_back(entry);
        const auto &behind = followers[SavedNumber(entry)];
        entries.insert(entries.end(), behind.begin(), behind.end());
    }
    m_entries.Entries = std::move(entries);
}

void TStueckliste::Save(QStringList *warnings)
{
    if (!m_loaded || !IsModified())
        return;
    SearchIndexEdit edit(*m_database);
    DbTransaction transaction(*m_database);
    // Must precede RenumberSequence and the writing, which need the new entries to have their
    // numbers.
    NumberNewEntries();
    RenumberSequence(m_entries, *m_database);
    // Deleted first, so that the numbers and places of these rows are free for those that move up.
    for (TStueckListenEntry &entry : m_removed)
        entry.Delete(*m_database);
    // The first function tells under which number the row of an entry is still stored, with an
    // empty text for a new entry, which has no row to move.
    MoveSequenceRows(
        m_entries, *m_database,
        [&](int i) { return m_entries.IsNewEntry(i) ? QString() : SavedNumber(m_entries.Entries[i]); },
        [&](int i) { m_entries.Entries[i].Update(*m_database, warnings); });
    // Inserting comes after deleting and moving. Before database version 4.6 the place is the key,
    // so a new entry at place 2 needs the former second row to have moved away.
    for (TStueckListenEntry &entry : m_entries.Entries) {
        if (entry.NewInList)
            entry.Insert(*m_database, warnings);
        else if (entry.IsModified())
            entry.Update(*m_database, warnings);
    }
    transaction.Commit();
    edit.End();
    // Nothing of this may happen before the commit: if writing fails with an exception, the
    // removed entries and the old key must still be known.
    for (TStueckListenEntry &entry : m_entries.Entries)
        entry.NewInList = entry.NumberInvalid = false;
    m_savedAssembly = m_assembly;
    m_removed.clear();
    m_orderChanged = false;
}
