/*
 * Keeps a tree of chapters in database rows, where a chapter is simply the rows that name it as
 * their parent. A node reads its children through LoadEntries when they are first asked for, holds
 * them for editing in m_children and as a snapshot in m_loadedChildren, and StoreChildren writes
 * the difference. Fields are reached through Names and OwnerFields, so the same code serves both
 * tables. New chapter numbers come from one key creator at the top of the tree. A node needs
 * InitEmpty or LoadFromRecord before it can read or store.
 */
#include "catalog/chapter_node.h"

#include "base/number_date_text.h"
#include "base/paths.h"
#include "base/translation.h"
#include "catalog/document_sources.h"

namespace
{
const VersionedKey RootChapter{u"0"_s};
// Marks the root of the orphans. Its children are gathered by ReadOrphans, not looked up under
// this number.
const VersionedKey OrphansChapter{u"$$"_s};

// After "@0004" or, before database version 4.6, "00010".
QString PlaceAfter(const QString &place)
{
    // The width counts the mark: "@0004" gives "@" and 4, then "@0005"; "00010" gives "00011".
    // Padding does not cut, so "@9999" grows to "@10000". An empty place counts as 0 and gives
    // "00001".
    const QString mark = place.startsWith(u'@') ? u"@"_s : QString();
    const int number = place.sliced(mark.size()).toInt() + 1;
    return mark + QString::number(number).rightJustified(5 - mark.size(), u'0');
}
} // namespace

// Here and below, an index out of range raises std::out_of_range, because at() checks it.
QString TDokuKnotenList::GetSequenceText(int index) const
{
    return Nodes.at(index)->GetPlaceInParent();
}

int TDokuKnotenList::GetSequenceNumber(int index) const
{
    return Nodes.at(index)->GetSequenceNrInParent();
}

void TDokuKnotenList::SetSequenceText(int index, const QString &text)
{
    Nodes.at(index)->SetPlaceInParent(text);
}

void TDokuKnotenList::SetSequenceNumber(int index, int number)
{
    Nodes.at(index)->SetSequenceNrInParent(number);
}

// AddChild sets this mark; StoreChildren clears it after the commit.
bool TDokuKnotenList::IsNewEntry(int index) const
{
    return Nodes.at(index)->NewMark;
}

// MoveChild sets this mark, so that the numbering gives the moved entry another place.
bool TDokuKnotenList::NeedsNewNumber(int index) const
{
    return Nodes.at(index)->SecondMark;
}

void TDokuKnotenList::SetNewEntry(int index, bool value)
{
    Nodes.at(index)->NewMark = value;
}

void TDokuKnotenList::SetNeedsNewNumber(int index, bool value)
{
    Nodes.at(index)->SecondMark = value;
}

// The candidate for one counter value. Without original and affixes: "@", "@1", "@2". Original "A"
// with suffix "-K": "A-K", "A-K0", "A-K1". With prefix "K-": "K-A", "K-0A", "K-1A". When both
// affixes are set, the number follows the prefix.
QString TDokuKapitelKeyCreator::Compose(const QString &original, int counter) const
{
    if (original.isEmpty() && m_prefix.isEmpty() && m_suffix.isEmpty())
        return counter == 0 ? u"@"_s : u'@' + QString::number(counter);
    if (counter == 0)
        return AddAffix(original);
    const QString number = QString::number(counter - 1);
    return m_prefix.isEmpty() ? original + m_suffix + number : m_prefix + number + original + m_suffix;
}

QString TDokuKapitelKeyCreator::NewChapterKey(const TDokuKnoten &entry, const QString &original)
{
    const TDokuKnoten::KeyFields &parent = entry.Names().parent;
    const TDokuKnoten::KeyFields &child = entry.Names().child;
    // Read once for the life of the creator, from both the parent and the child fields, and
    // without any filter: numbers of other languages and owners count as taken too. Later numbers
    // are added as they are tried.
    if (!m_taken) {
        m_taken.emplace();
        for (const QString &field : {parent.number, child.number}) {
            for (const QStringList &row : entry.ReadDifferent({field}))
                m_taken->insert(row.first());
        }
    }
    // The number has to fit both fields: the entry names it as the chapter it opens, and the
    // entries inside name it as their parent.
    const auto fits = [&](const QString &key) {
        return entry.Database().ValueFitsField(key, entry.GetTableName(), parent.number) &&
               entry.Database().ValueFitsField(key, entry.GetTableName(), child.number);
    };
    // The counter is a reference into m_counters, so the next call with the same original goes on
    // where this one stopped instead of trying all numbers again. It still points at the number
    // just given, which m_taken then skips.
    for (int &counter = m_counters[original];; ++counter) {
        QString key = Compose(original, counter);
        // A number that is too long for the field falls back to "@" with the counter, losing
        // original and affix. When even that is too long, larger counters would not help, so the
        // search ends with the exception.
        if (!fits(key))
            key = u'@' + QString::number(counter);
        if (!fits(key))
            throw CVException(TranslateText(u"!!Feld zu klein:"_s) + u' ' + child.number);
        if (m_taken->contains(key))
            continue;
        // Entered before the database is asked: a number that turns out to be in use there is
        // skipped from then on as well.
        m_taken->insert(key);
        // Somebody else may have made such a chapter meanwhile.
        const LocalizedKey chapter = {entry.GetParentChapter().language, {key}};
        if (entry.ReadRows(parent, chapter, false).Count() == 0 && entry.ReadRows(child, chapter, false).Count() == 0)
            return key;
    }
}

void TDokuKnoten::Set(const QString &field, const QString &value)
{
    // Old databases lack some.
    if (GetRecord().HasField(field))
        SetFieldValue(GetTableName(), field, value);
}

// Catalogues before version 3.2 know no versions, and keep every language to itself.
QStringList TDokuKnoten::StoredFields(const KeyFields &fields) const
{
    QStringList names = {GetRecord().HasField(fields.language) ? fields.language : Names().parent.language,
                         fields.number};
    if (GetRecord().HasField(fields.version))
        names << fields.version;
    return names;
}

LocalizedKey TDokuKnoten::GetKeyOf(const TVakRecord &row, const KeyFields &fields) const
{
    // Without a version field there are just two values; value(2) then gives an empty version
    // instead of failing.
    const QStringList values = row.GetValues(StoredFields(fields), false);
    return {values[0], {values[1], values.value(2)}};
}

void TDokuKnoten::SetKeyOf(const KeyFields &fields, const LocalizedKey &key)
{
    Set(fields.language, key.language);
    Set(fields.number, key.key.number);
    Set(fields.version, key.key.version);
}

// Flag and reference change together here, so an empty key also takes the chapter flag away.
// AddTitleChild sets the flag alone, for a chapter that has no number yet.
void TDokuKnoten::SetChildChapter(const LocalizedKey &chapter)
{
    SetKeyOf(Names().child, chapter);
    Set(Names().isChapter, BoolToDigitText(!chapter.IsEmpty()));
}

int TDokuKnoten::GetSequenceNrInParent() const
{
    return GetRecord().HasField(Names().sequenceNr) ? Get(Names().sequenceNr).toInt() : -1;
}

void TDokuKnoten::SetSequenceNrInParent(int number)
{
    if (GetRecord().HasField(Names().sequenceNr))
        SetIntegerValue(Names().sequenceNr, number);
}

void TDokuKnoten::SetDocuKey(const LocalizedKey &document)
{
    // The document read before belongs to the old key; GetDocument loads the new one when it is
    // next asked for.
    SetKeyOf(Names().document, document);
    m_document.reset();
}

const TBasisDokument &TDokuKnoten::GetDocument() const
{
    // The empty document is put in place before loading, so a key that leads nowhere is not looked
    // up at each call. SetDocuKey and Clear drop it.
    if (!m_document) {
        m_document.emplace();
        if (m_database)
            m_document->LoadDocument(*m_database, GetDocuKey());
    }
    return *m_document;
}

// Parent, database, key creator and the two marks stay. Destroying the children here ends all
// references that GetChild has given out.
void TDokuKnoten::Clear()
{
    TVakDatenSatz::Clear();
    m_synthetic = m_recursion = m_childrenLoaded = false;
    m_children.Nodes.clear();
    m_loadedChildren.clear();
    m_document.reset();
}

void TDokuKnoten::InitEmpty(TVakDbsBase &database)
{
    Clear();
    m_database = &database;
    TVakDatenSatz::InitEmpty(database);
}

void TDokuKnoten::LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal)
{
    m_database = &database;
    TVakDatenSatz::LoadFromRecord(database, record, takeOverAsOriginal);
}

// Of the key fields, just the number of the parent chapter must not be blank. The others may be,
// such as the language that CreateRootOfOrphans leaves empty.
bool TDokuKnoten::IsValidKeyValue(const QString &field, const QString &value) const
{
    return IsKeyField(field) && (field != Names().parent.number || !value.trimmed().isEmpty());
}

// Of the chapter it lies in, and of the document and the chapter that it names.
void TDokuKnoten::CheckLanguages(TVakDbsBase &database)
{
    const FieldNames &names = Names();
    for (const KeyFields &fields : {names.parent, names.document, names.child}) {
        const LocalizedKey key = GetKeyOf(fields);
        // The parent chapter is checked even when its key is empty, since every entry lies in one.
        // The language of document or opened chapter matters only when the entry names one.
        const bool isUsed = fields.number == names.parent.number || !key.IsEmpty();
        if (!isUsed || IsValidLanguageCode(database, key.language))
            continue;
        const QString message = u"!!Ungültiges Sprachkürzel"_s;
        // The error is kept with its field for display, and the exception then stops Insert or
        // Update before the row is written.
        Errors.AddFieldErrorText(message, {fields.language}, {key.language});
        throw CVException(TranslateWideText(message) + u' ' + key.language);
    }
}

void TDokuKnoten::Insert(TVakDbsBase &database, QStringList *warnings)
{
    CheckLanguages(database);
    TVakDatenSatz::Insert(database, warnings);
}

void TDokuKnoten::Update(TVakDbsBase &database, QStringList *warnings)
{
    CheckLanguages(database);
    TVakDatenSatz::Update(database, warnings);
}

std::unique_ptr<TDokuKnoten> TDokuKnoten::Clone() const
{
    std::unique_ptr<TDokuKnoten> clone = NewNode();
    clone->CopyFrom(*this);
    // The copy must not report its changes to whoever listens to the original. It also has no
    // parent, as NewNode sets none.
    clone->OnKeyChanged = {};
    clone->NewMark = NewMark;
    clone->SecondMark = SecondMark;
    clone->m_synthetic = m_synthetic;
    return clone;
}

void TDokuKnoten::CreateRootNode(TVakDbsBase &database, const QString &language)
{
    // Copied first, because InitEmpty clears the record. The owner has to survive: ReadRows uses
    // it to find the root's children, so for DOKULINK it must be set before this call.
    const TVakRecord owner = GetRecord();
    InitEmpty(database);
    for (const QString &field : OwnerFields())
        Set(field, owner.ValueOrEmpty(field));
    SetParentChapter({language, RootChapter});
    SetPlaceInParent({});
    SetChildTitle(u"--RootNode--"_s);
    TakeOverAsOriginal();
    // Comes after InitEmpty, whose Clear resets the flag. From here on GetOpenedChapter answers
    // with the parent key, and StoreChildren does not write the node itself.
    m_synthetic = true;
}

// Takes no owner along, unlike CreateRootNode, because ReadOrphans collects across all owners and
// languages.
void TDokuKnoten::CreateRootOfOrphans(TVakDbsBase &database)
{
    InitEmpty(database);
    SetParentChapter({{}, OrphansChapter});
    SetPlaceInParent({});
    SetChildTitle(u"--RootOfOrphans--"_s);
    TakeOverAsOriginal();
    m_synthetic = true;
}

LocalizedKey TDokuKnoten::GetOpenedChapter() const
{
    // A root keeps its chapter in the parent fields and has an empty child reference.
    return m_synthetic ? GetParentChapter() : GetChildChapter();
}

// The rows whose fields name the chapter.
TVakRecords TDokuKnoten::ReadRows(const KeyFields &fields, const LocalizedKey &chapter, bool ignoreLanguage) const
{
    QStringList names = StoredFields(fields);
    QStringList values = QStringList{chapter.language} + chapter.key.Values();
    // Cuts the version off where the table has no such field, so that names and values stay the
    // same length.
    values.resize(names.size());
    // The language is the first of both lists, see StoredFields.
    if (ignoreLanguage) {
        names.removeFirst();
        values.removeFirst();
    }
    TVakRecords rows;
    m_database->GetRecords(rows, GetTableName(), OwnerFields() + names,
                           GetRecord().GetValues(OwnerFields(), false) + values);
    return rows;
}

// Reads the whole table, whatever the owner of this entry. The values of each row stand in the
// order of the fields, so results for different fields can be compared as sets.
QSet<QStringList> TDokuKnoten::ReadDifferent(const QStringList &fields) const
{
    TSqlSelect select;
    select.SetMainTable(GetTableName());
    select.Distinct = true;
    select.fields.AddFields(GetTableName(), fields);
    QSet<QStringList> different;
    for (const OpenQuery query(*m_database, m_database->OpenSqlSelect(select)); !m_database->IsEof(query);
         m_database->NextRecord(query)) {
        QStringList values;
        for (int i = 0; i < fields.size(); ++i)
            values << m_database->GetFieldValueByIndex(query, i);
        different.insert(values);
    }
    return different;
}

// The entries of chapters that nothing opens, of all languages and owners.
TVakRecords TDokuKnoten::ReadOrphans() const
{
    const QStringList fields = OwnerFields() + StoredFields(Names().parent);
    const QSet<QStringList> opened = ReadDifferent(OwnerFields() + StoredFields(Names().child));
    TVakRecords orphans;
    // What is named as a parent but not as an opened chapter remains. Both lists have owner,
    // language, number and version in the same order, which the subtraction relies on.
    for (const QStringList &chapter : ReadDifferent(fields) - opened) {
        // The language stands between the owner fields and the number. With the four owner fields
        // of DOKULINK the language is at 4, the number at 5 and the version at 6; with none, the
        // number is at 1.
        const qsizetype number = OwnerFields().size() + 1;
        // Nothing opens the topmost chapters either, but their entries are reached from the root.
        if (IsRootKey(chapter[number], chapter.value(number + 1)))
            continue;
        TVakRecords rows;
        m_database->GetRecords(rows, GetTableName(), fields, chapter);
        for (const TVakRecord &row : rows)
            orphans.Add(row);
    }
    return orphans;
}

void TDokuKnoten::LoadEntries()
{
    if (m_childrenLoaded || !m_database)
        return;
    // Set for entries without a chapter too. When AddChild gives such an entry a number later, the
    // children added in memory are not mixed with another read. A node without a database stays
    // unmarked and can still load once it has one.
    m_childrenLoaded = true;
    TVakRecords rows;
    if (IsRootOfOrphans())
        rows = ReadOrphans();
    else if (!GetOpenedChapter().IsEmpty())
        rows = ReadRows(Names().parent, GetOpenedChapter(), false);
    TakeRows(rows);
}

void TDokuKnoten::TakeRows(TVakRecords &rows)
{
    // From version 4.6 on the sequence number decides and the place is used among equal numbers;
    // before that the place alone.
    QStringList order = {Names().place};
    if (DbVersionAtLeast46(*m_database))
        order.prepend(Names().sequenceNr);
    rows.SortByFieldKinds(order, {feAutomatic, feAutomatic});
    // Includes the chapter of this node. If A holds an entry that opens B, and B one that opens A,
    // the latter is marked as recursion. The mark does not stop LoadEntries: whoever walks down
    // the tree has to ask IsRecursion.
    QSet<LocalizedKey> chaptersAbove;
    for (const TDokuKnoten *above = this; above; above = above->m_parent)
        chaptersAbove.insert(above->GetOpenedChapter());
    for (const TVakRecord &row : rows) {
        std::unique_ptr<TDokuKnoten> child = NewNode();
        child->LoadFromRecord(*m_database, row, true);
        // The snapshot is a separate copy, so that StoreChildren still knows this row after the
        // child has been moved, changed or removed.
        m_loadedChildren.push_back(child->Clone());
        child->m_parent = this;
        child->m_recursion = child->HasChildReference() && chaptersAbove.contains(child->GetChildChapter());
        m_children.Nodes.push_back(std::move(child));
    }
}

int TDokuKnoten::ChildCount()
{
    LoadEntries();
    return m_children.Count();
}

TDokuKnoten &TDokuKnoten::GetChild(int index)
{
    LoadEntries();
    return *m_children.Nodes.at(index);
}

// Compares key values, not addresses, so a node read elsewhere finds its counterpart here.
int TDokuKnoten::IndexOfChild(const TDokuKnoten &node)
{
    LoadEntries();
    const auto found =
        std::ranges::find_if(m_children.Nodes, [key = node.GetKeyValues()](const std::unique_ptr<TDokuKnoten> &child) {
            return child->HasKeyValues(key);
        });
    return found == m_children.Nodes.end() ? -1 : int(found - m_children.Nodes.begin());
}

// One creator for the whole tree: chapters in different branches that are not stored yet are
// absent from the database, and separate creators could give them the same number.
TDokuKapitelKeyCreator &TDokuKnoten::ChapterKeys()
{
    TDokuKnoten *top = this;
    while (top->m_parent)
        top = top->m_parent;
    if (!top->m_chapterKeys)
        top->m_chapterKeys = std::make_unique<TDokuKapitelKeyCreator>();
    return *top->m_chapterKeys;
}

TDokuKnoten &TDokuKnoten::AddChild(std::unique_ptr<TDokuKnoten> node, int index)
{
    LoadEntries();
    // The first child makes the entry a chapter. It takes language and version from the chapter it
    // lies in, and just the number is new. This comes before the parent of the child is set below,
    // which would otherwise be empty. All of it stays in memory until StoreChildren.
    if (!m_synthetic && !HasChildReference()) {
        const LocalizedKey parent = GetParentChapter();
        SetChildChapter({parent.language, {ChapterKeys().NewChapterKey(*this), parent.key.version}});
    }
    if (!m_synthetic)
        Set(Names().isChapter, BoolToDigitText(true));
    node->SetParentChapter(GetOpenedChapter());
    // Asked for while the node is not yet in the list, so its own empty place does not take part.
    node->SetPlaceInParent(NewUniqueSequenceText(m_children));
    node->NewMark = true;
    node->m_parent = this;
    TDokuKnoten &added = *node;
    // Any index outside the list appends, not just -1.
    const bool isInside = index >= 0 && index < m_children.Count();
    m_children.Nodes.insert(isInside ? m_children.Nodes.begin() + index : m_children.Nodes.end(), std::move(node));
    return added;
}

TDokuKnoten &TDokuKnoten::NewChild(int index)
{
    return AddChild(NewNode(), index);
}

TDokuKnoten &TDokuKnoten::AddTitleChild(bool isChapter, const QString &title, int index)
{
    TDokuKnoten &child = NewChild(index);
    // The flag alone makes IsChapter true; a number follows when the first child is added to it.
    child.Set(Names().isChapter, BoolToDigitText(isChapter));
    child.SetChildTitle(title);
    return child;
}

TDokuKnoten *TDokuKnoten::AddDocumentChild(const TBasisDokument &document, int index)
{
    // Taken over before the key is checked, so the reasons are kept when no child is made.
    Errors.AddCascade(document.Errors);
    if (document.GetKey().IsEmpty())
        return nullptr;
    TDokuKnoten &child = NewChild(index);
    child.SetDocuKey(document.GetKey());
    child.SetChildTitle(document.GetTitel());
    return &child;
}

TDokuKnoten *TDokuKnoten::AddDocumentChild(TVakDbs &database, const QString &fileName, bool copyToPool, int index)
{
    TBasisDokument document;
    const QString language = GetParentChapter().language;
    if (copyToPool)
        document.ImportFile(database, fileName, language);
    else
        document.RegisterFile(database, fileName, language);
    // The catalogue had the program where it is, and media would lack its folder.
    if (copyToPool && IsExecutableDocument(fileName) && IsFullPathName(document.GetFile()))
        document.ReplaceFile(database, fileName, true);
    return AddDocumentChild(document, index);
}

// Looks at all children before it answers: one that already shows this very file makes the result
// empty, even if a candidate was found earlier.
TBasisDokument TDokuKnoten::FindFormerEdition(TVakDbs &database, const QString &fileName)
{
    TBasisDokument former;
    const DocumentSources sources(database);
    for (int i = 0; i < ChildCount(); ++i) {
        const TBasisDokument &document = GetChild(i).GetDocument();
        const QString source = document.GetFile().isEmpty() ? QString() : sources.Find(document.GetFile());
        if (!SameTextNoCase(UniExtractFileName(source), UniExtractFileName(fileName)))
            continue;
        if (IsSameDocumentFile(database.ExpandDokuFileName(document.GetFile()), fileName))
            return {};
        // The first match is kept unless a later one has the same full path. With sources
        // C:/a/plan.pdf and D:/b/plan.pdf, asking for D:/b/plan.pdf gives the second.
        if (former.GetKey().IsEmpty() || SameTextNoCase(source, fileName)) // that of the same folder comes first
            former = document;
    }
    return former;
}

// The target index counts after the node has been taken out: moving 0 to 2 in A B C D gives B C A
// D. Both indexes must lie within the list.
void TDokuKnoten::MoveChild(int from, int to)
{
    LoadEntries();
    auto &nodes = m_children.Nodes;
    std::unique_ptr<TDokuKnoten> node = std::move(nodes.at(from));
    nodes.erase(nodes.begin() + from);
    node->SecondMark = true;
    nodes.insert(nodes.begin() + to, std::move(node));
}

// Removes the child from memory and destroys it. Its row goes in StoreChildren, which misses its
// saved place. Other indexes are ignored.
void TDokuKnoten::DeleteChild(int index)
{
    LoadEntries();
    if (index >= 0 && index < m_children.Count())
        m_children.Nodes.erase(m_children.Nodes.begin() + index);
}

// The place that the entry has in this chapter in the database; empty for one that is new here.
QString TDokuKnoten::GetSavedPlace() const
{
    // Reads the original record, so a place changed in memory does not matter. An entry that came
    // from another chapter counts as new, since its old place says nothing about this one.
    const bool isNewHere = NewMark || GetKeyOf(GetOriginalRecord(), Names().parent) != GetParentChapter();
    return isNewHere ? QString() : GetOriginalRecord().ValueOrEmpty(Names().place);
}

// Stores this entry and its direct children; changes further down need a call on the child
// concerned. The order matters: removed rows go first and free their places, then the places are
// renumbered and moved, then new and changed entries are written.
void TDokuKnoten::StoreChildren(QStringList *warnings)
{
    LoadEntries();
    DbTransaction transaction(*m_database);
    // AddChild may have given this entry its chapter number, which has to be stored along with the
    // children that name it. A root has no row.
    if (!m_synthetic && IsModified())
        Update(*m_database, warnings);
    QSet<QString> kept;
    for (const auto &child : m_children.Nodes)
        kept.insert(child->GetSavedPlace());
    // A row that was read but whose place no child claims any more has been removed here. Rows
    // added by others are not in the snapshot and so stay. Somebody else may have deleted the row
    // already, hence the question to the database.
    for (const auto &loaded : m_loadedChildren) {
        if (!kept.contains(loaded->GetSavedPlace()) && loaded->ExistsInDatabase(*m_database))
            loaded->Delete(*m_database);
    }
    RenumberSequence(m_children, *m_database);
    // The first function tells the place a row still has in the database, empty for a new one; the
    // second writes the row with its new place.
    MoveSequenceRows(
        m_children, *m_database, [&](int i) { return m_children.Nodes[i]->GetSavedPlace(); },
        [&](int i) { m_children.Nodes[i]->Update(*m_database, warnings); });
    for (const auto &child : m_children.Nodes)
        StoreChild(*child, warnings);
    transaction.Commit();
    // Renewed after the commit, so that an exception before it leaves the old snapshot for another
    // attempt.
    m_loadedChildren.clear();
    for (const auto &child : m_children.Nodes) {
        child->NewMark = child->SecondMark = false;
        m_loadedChildren.push_back(child->Clone());
    }
}

void TDokuKnoten::StoreChild(TDokuKnoten &child, QStringList *warnings)
{
    // Somebody else may have taken the place meanwhile.
    while (child.GetSavedPlace().isEmpty() && child.ExistsInDatabase(*m_database))
        child.SetPlaceInParent(PlaceAfter(child.GetPlaceInParent()));
    if (child.NewMark)
        child.Insert(*m_database, warnings);
    else if (child.IsModified())
        child.Update(*m_database, warnings);
}

std::vector<std::unique_ptr<TDokuKnoten>> TDokuKnoten::ReadOpeners(const LocalizedKey &chapter,
                                                                   bool ignoreLanguage) const
{
    std::vector<std::unique_ptr<TDokuKnoten>> entries;
    // Entries that open nothing have empty child fields, and all of them would match an empty key.
    if (chapter.IsEmpty())
        return entries;
    for (const TVakRecord &row : ReadRows(Names().child, chapter, ignoreLanguage)) {
        entries.push_back(NewNode());
        entries.back()->LoadFromRecord(*m_database, row, true);
    }
    return entries;
}

bool TDokuKnoten::SameOwner(const TDokuKnoten &other) const
{
    return GetTableName() == other.GetTableName() &&
           GetRecord().GetValues(OwnerFields(), false) == other.GetRecord().GetValues(OwnerFields(), false);
}

// An entry that opens nothing has no such match, not even another that opens nothing.
bool TDokuKnoten::SameChildReference(const TDokuKnoten &other) const
{
    return HasChildReference() && SameOwner(other) && GetChildChapter() == other.GetChildChapter();
}

bool TDokuKnoten::DeleteEntry(bool withDocuments)
{
    // Walks the children that are in memory, without loading more: what has not been read cannot
    // hold unsaved changes.
    const std::function<bool(const TDokuKnoten &)> isUnsaved = [&](const TDokuKnoten &node) {
        return node.NewMark || node.IsModified() ||
               std::ranges::any_of(node.m_children.Nodes, [&](const auto &child) { return isUnsaved(*child); });
    };
    if (m_synthetic || isUnsaved(*this))
        return true;
    DbTransaction transaction(*m_database);
    QSet<LocalizedKey> deletedChapters;
    DeleteTree(withDocuments, deletedChapters);
    transaction.Commit();
    // Without a parent nobody in the tree owns the node, so it remains with the caller, though its
    // row is gone.
    if (!m_parent)
        return false;
    // This ends the node itself: nothing of it may be used any more.
    const QString place = GetPlaceInParent();
    TDokuKnoten &parent = *m_parent;
    // Left in the snapshot, the entry would look removed at the next StoreChildren, which would
    // then delete any row that somebody else has put in this place meanwhile.
    std::erase_if(parent.m_loadedChildren, [&](const auto &child) { return child->GetPlaceInParent() == place; });
    std::erase_if(parent.m_children.Nodes, [this](const auto &child) { return child.get() == this; });
    return false;
}

// Goes down first and deletes its own row last. IsUsedOnlyOnce asks the database each time: if two
// entries of the tree open the same chapter, the first leaves its contents, and the second, then
// the last opener, deletes them.
void TDokuKnoten::DeleteTree(bool withDocuments, QSet<LocalizedKey> &deletedChapters)
{
    const LocalizedKey chapter = GetChildChapter();
    if (HasChildReference() && !deletedChapters.contains(chapter) && IsUsedOnlyOnce()) {
        // Noted before going down, so that a chapter reached again from below is not entered
        // twice.
        deletedChapters.insert(chapter);
        LoadEntries();
        for (const auto &child : m_children.Nodes)
            child->DeleteTree(withDocuments, deletedChapters);
    }
    TBasisDokument document;
    // Read while the entry is still whole. The document itself goes after the row, because this
    // row would count as a reference to it.
    if (withDocuments)
        document = GetDocument();
    Delete(*m_database);
    if (!document.GetKey().IsEmpty() && !document.IsReferenced(*m_database))
        document.Delete(*m_database);
}

// Built once and shared by all nodes. Older databases may lack some of these fields; StoredFields
// and Set allow for that.
const TDokuKnoten::FieldNames &TKapitelKnoten::Names() const
{
    static const FieldNames names = {.parent = {u"K_SPRACH"_s, u"K_KNOTEN"_s, u"K_KNVER"_s},
                                     .child = {u"K_VSPRACH"_s, u"K_VKNOTEN"_s, u"K_VKNVER"_s},
                                     .document = {u"K_DSPRACH"_s, u"K_NR"_s, u"K_NRVER"_s},
                                     .place = u"K_LFDNR"_s,
                                     .sequenceNr = u"K_SEQNR"_s,
                                     .isChapter = u"K_KAP"_s,
                                     .title = u"K_TEXT"_s,
                                     .docuPage = u"K_SEITE"_s,
                                     .externalView = u"K_EXTVIEW"_s};
    return names;
}

bool TKapitelKnoten::IsShowBold() const
{
    return TextToBool(Get(u"K_FETT"_s));
}

std::unique_ptr<TDokuKnoten> TKapitelKnoten::NewNode() const
{
    // Needs a database in this node, as Database() dereferences the pointer. The new node gets the
    // same one, but no parent.
    auto node = std::make_unique<TKapitelKnoten>();
    node->InitEmpty(Database());
    return node;
}

bool TKapitelKnoten::IsReferenced(TVakDbsBase &database) const
{
    // Asks for the chapter as it is stored, not as edited. An entry that opened none is not looked
    // up.
    const VersionedKey chapter = GetOriginalRecord().GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s);
    return !chapter.IsEmpty() && database.RecordExists(u"STRUKT"_s, {u"S_KVARI"_s, u"S_KVER"_s}, chapter.Values());
}

void TKapitelKnoten::Update(TVakDbsBase &database, QStringList *warnings)
{
    // Taken before the row is written, as it is needed afterwards to find the references by their
    // old number.
    const VersionedKey oldChapter = GetOriginalRecord().GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s);
    const VersionedKey newChapter = GetChildChapter().key;
    DbTransaction transaction(database);
    TDokuKnoten::Update(database, warnings);
    // References move just when one chapter replaces another. A first chapter has no old number to
    // look for, and a removed one has no new number to write. One transaction covers row and
    // references, so they change together or not at all.
    if (!oldChapter.IsEmpty() && !newChapter.IsEmpty() && oldChapter != newChapter)
        RenameReferences(oldChapter, newChapter);
    transaction.Commit();
}

void TKapitelKnoten::RenameReferences(const VersionedKey &oldChapter, const VersionedKey &newChapter)
{
    // Just rows of type "D" with both the old number and the old version are changed; the language
    // plays no part.
    Database().UpdateRecord(StructureTable, {u"S_TYP"_s, u"S_KVARI"_s, u"S_KVER"_s},
                            QStringList{u"D"_s} + oldChapter.Values(),
                            {{u"S_KVARI"_s, newChapter.number}, {u"S_KVER"_s, newChapter.version}}, nullptr);
}

const TDokuKnoten::FieldNames &TDokuLinkKnoten::Names() const
{
    static const FieldNames names = {.parent = {u"D_SPRACH"_s, u"D_KNOTEN"_s, u"D_KNVER"_s},
                                     .child = {u"D_VSPRACH"_s, u"D_VKNOTEN"_s, u"D_VKNVER"_s},
                                     .document = {u"D_DSPRACH"_s, u"D_NR"_s, u"D_VER"_s},
                                     .place = u"D_LFDNR"_s,
                                     .sequenceNr = u"D_SEQNR"_s,
                                     .isChapter = u"D_KAP"_s,
                                     .title = u"D_TEXT"_s,
                                     .docuPage = u"D_SEITE"_s,
                                     .externalView = u"D_EXTVIEW"_s};
    return names;
}

void TDokuLinkKnoten::SetOwner(const VersionedKey &module, const VersionedKey &material)
{
    GetRecord().SetKey(u"D_KVARI"_s, u"D_KVER"_s, module);
    GetRecord().SetKey(u"D_MATNR"_s, u"D_MVER"_s, material);
}

// These fields are part of each search in ReadRows and stand first in ReadOrphans. Without them
// the trees of different owners would run together, as their chapter numbers may be equal.
QStringList TDokuLinkKnoten::OwnerFields() const
{
    return {u"D_KVARI"_s, u"D_KVER"_s, u"D_MATNR"_s, u"D_MVER"_s};
}

std::unique_ptr<TDokuKnoten> TDokuLinkKnoten::NewNode() const
{
    auto node = std::make_unique<TDokuLinkKnoten>();
    // InitEmpty clears the record, so the owner is set after it. A child without it would be
    // stored outside the tree of its parent.
    node->InitEmpty(Database());
    node->SetOwner(GetOwnerModule(), GetOwnerMaterial());
    return node;
}
