#include "catalog/chapter_node.h"

#include "base/number_date_text.h"
#include "base/translation.h"

namespace
{
const VersionedKey RootChapter{u"0"_s};
const VersionedKey OrphansChapter{u"$$"_s};

bool HasChapterVersions(TVakDbsBase &database)
{
    return database.GetConfig().GetDataBaseVersion() >= 3.2;
}
} // namespace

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

bool TDokuKnotenList::IsNewEntry(int index) const
{
    return Nodes.at(index)->NewMark;
}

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

void TDokuKnoten::Set(const QString &field, const QString &value)
{
    // Old databases lack some.
    if (GetRecord().HasField(field))
        SetFieldValue(GetTableName(), field, value);
}

LocalizedKey TDokuKnoten::GetKeyOf(const QString &language, const QString &number, const QString &version) const
{
    return {Get(language), {Get(number), Get(version)}};
}

void TDokuKnoten::SetKeyOf(const QString &language, const QString &number, const QString &version,
                           const LocalizedKey &key)
{
    Set(language, key.language);
    Set(number, key.key.number);
    Set(version, key.key.version);
}

LocalizedKey TDokuKnoten::GetParentChapter() const
{
    return GetKeyOf(Names().parentLanguage, Names().parentChapter, Names().parentVersion);
}

void TDokuKnoten::SetParentChapter(const LocalizedKey &chapter)
{
    SetKeyOf(Names().parentLanguage, Names().parentChapter, Names().parentVersion, chapter);
}

LocalizedKey TDokuKnoten::GetChildChapter() const
{
    return GetKeyOf(Names().childLanguage, Names().childChapter, Names().childVersion);
}

void TDokuKnoten::SetChildChapter(const LocalizedKey &chapter)
{
    SetKeyOf(Names().childLanguage, Names().childChapter, Names().childVersion, chapter);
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

LocalizedKey TDokuKnoten::GetDocuKey() const
{
    return GetKeyOf(Names().docuLanguage, Names().docu, Names().docuVersion);
}

void TDokuKnoten::SetDocuKey(const LocalizedKey &document)
{
    SetKeyOf(Names().docuLanguage, Names().docu, Names().docuVersion, document);
    m_document.reset();
}

const TBasisDokument &TDokuKnoten::GetDocument() const
{
    if (!m_document) {
        m_document.emplace();
        if (m_database)
            m_document->LoadDocument(*m_database, GetDocuKey());
    }
    return *m_document;
}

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
    m_database = static_cast<TVakDbs *>(&database);
    TVakDatenSatz::InitEmpty(database);
}

void TDokuKnoten::LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal)
{
    m_database = static_cast<TVakDbs *>(&database);
    TVakDatenSatz::LoadFromRecord(database, record, takeOverAsOriginal);
}

bool TDokuKnoten::IsValidKeyValue(const QString &field, const QString &value) const
{
    return IsKeyField(field) && (field != Names().parentChapter || !value.trimmed().isEmpty());
}

std::unique_ptr<TDokuKnoten> TDokuKnoten::Clone() const
{
    std::unique_ptr<TDokuKnoten> clone = NewNode();
    clone->CopyFrom(*this);
    clone->NewMark = NewMark;
    clone->SecondMark = SecondMark;
    return clone;
}

void TDokuKnoten::CreateRootNode(TVakDbs &database, const QString &language)
{
    const TVakRecord owner = GetRecord();
    InitEmpty(database);
    for (const QString &field : OwnerFields())
        Set(field, owner.ValueOrEmpty(field));
    SetParentChapter({language, RootChapter});
    SetPlaceInParent({});
    SetChildTitle(u"--RootNode--"_s);
    TakeOverAsOriginal();
    m_synthetic = true;
}

void TDokuKnoten::CreateRootOfOrphans(TVakDbs &database)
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
    return m_synthetic ? GetParentChapter() : GetChildChapter();
}

// The rows whose three fields name the chapter.
TVakRecords TDokuKnoten::ReadRows(const QStringList &fields, const LocalizedKey &chapter, bool ignoreLanguage) const
{
    QStringList names = OwnerFields();
    QStringList values = GetRecord().GetValues(names, false);
    names << fields[1];
    values << chapter.key.number;
    if (HasChapterVersions(*m_database)) {
        names << fields[2];
        values << chapter.key.version;
    }
    if (!ignoreLanguage) {
        names << fields[0];
        values << chapter.language;
    }
    TVakRecords rows;
    m_database->GetRecords(rows, GetTableName(), names, values);
    return rows;
}

void TDokuKnoten::LoadEntries()
{
    if (m_childrenLoaded || !m_database)
        return;
    m_childrenLoaded = true;
    const FieldNames &names = Names();
    TVakRecords rows;
    if (!IsRootOfOrphans()) {
        if (!GetOpenedChapter().IsEmpty())
            rows =
                ReadRows({names.parentLanguage, names.parentChapter, names.parentVersion}, GetOpenedChapter(), false);
        TakeRows(rows);
        return;
    }
    const auto keyOf = [](const TVakRecord &row, const QString &language, const QString &number,
                          const QString &version) {
        return LocalizedKey{row.ValueOrEmpty(language), {row.ValueOrEmpty(number), row.ValueOrEmpty(version)}};
    };
    TVakRecords all;
    m_database->GetAllRecords(all, GetTableName());
    QSet<LocalizedKey> opened;
    for (const TVakRecord &row : all)
        opened.insert(keyOf(row, names.childLanguage, names.childChapter, names.childVersion));
    for (const TVakRecord &row : all) {
        const LocalizedKey chapter = keyOf(row, names.parentLanguage, names.parentChapter, names.parentVersion);
        if (!chapter.key.IsRoot() && !opened.contains(chapter))
            rows.Add(row);
    }
    TakeRows(rows);
}

void TDokuKnoten::TakeRows(TVakRecords &rows)
{
    QStringList order = {Names().place};
    if (DbVersionAtLeast46(*m_database))
        order.prepend(Names().sequenceNr);
    rows.SortByFieldKinds(order, {feAutomatic, feAutomatic});
    QSet<LocalizedKey> chaptersAbove;
    for (const TDokuKnoten *above = this; above; above = above->m_parent)
        chaptersAbove.insert(above->GetOpenedChapter());
    for (const TVakRecord &row : rows) {
        std::unique_ptr<TDokuKnoten> child = NewNode();
        child->LoadFromRecord(*m_database, row, true);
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

// "@" and a number that no entry has as its chapter. The numbers in use are taken for one run from the start.
VersionedKey TDokuKnoten::NewChapterKey() const
{
    const auto keyOf = [](qint64 number) { return number == 0 ? u"@"_s : u'@' + QString::number(number); };
    const auto isTaken = [&](qint64 number) {
        return m_database->RecordExists(GetTableName(), {Names().parentChapter}, {keyOf(number)}) ||
               m_database->RecordExists(GetTableName(), {Names().childChapter}, {keyOf(number)});
    };
    qint64 taken = -1;
    qint64 free = 0;
    while (isTaken(free)) {
        taken = free;
        free = 2 * free + 1;
    }
    while (free - taken > 1) {
        const qint64 middle = (free + taken) / 2;
        (isTaken(middle) ? taken : free) = middle;
    }
    // Chapters of this tree that are not stored yet.
    QSet<QString> inMemory;
    const std::function<void(const TDokuKnoten &)> collect = [&](const TDokuKnoten &node) {
        inMemory.insert(node.GetChildChapter().key.number);
        for (const auto &child : node.m_children.Nodes)
            collect(*child);
    };
    const TDokuKnoten *top = this;
    while (top->m_parent)
        top = top->m_parent;
    collect(*top);
    while (inMemory.contains(keyOf(free)))
        ++free;
    if (!m_database->ValueFitsField(keyOf(free), GetTableName(), Names().childChapter))
        throw CVException(TranslateText(u"!!Feld zu klein:"_s) + u' ' + Names().childChapter);
    return {keyOf(free), GetParentChapter().key.version};
}

TDokuKnoten &TDokuKnoten::AddChild(std::unique_ptr<TDokuKnoten> node, int index)
{
    LoadEntries();
    if (!m_synthetic && !HasChildReference())
        SetChildChapter({GetParentChapter().language, NewChapterKey()});
    if (!m_synthetic)
        Set(Names().isChapter, BoolToDigitText(true));
    node->SetParentChapter(GetOpenedChapter());
    node->SetPlaceInParent(NewUniqueSequenceText(m_children));
    node->NewMark = true;
    node->m_parent = this;
    TDokuKnoten &added = *node;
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
    child.Set(Names().isChapter, BoolToDigitText(isChapter));
    child.SetChildTitle(title);
    return child;
}

TDokuKnoten &TDokuKnoten::AddDocumentChild(const QString &fileName, bool copyToPool, int index)
{
    TBasisDokument document;
    if (copyToPool)
        document.ImportFile(*m_database, fileName, GetOpenedChapter().language);
    else
        document.RegisterFile(*m_database, fileName, GetOpenedChapter().language);
    Errors.AddCascade(document.Errors);
    TDokuKnoten &child = NewChild(index);
    child.SetDocuKey(document.GetKey());
    child.SetChildTitle(document.GetTitel());
    return child;
}

void TDokuKnoten::MoveChild(int from, int to)
{
    LoadEntries();
    auto &nodes = m_children.Nodes;
    std::unique_ptr<TDokuKnoten> node = std::move(nodes.at(from));
    nodes.erase(nodes.begin() + from);
    node->SecondMark = true;
    nodes.insert(nodes.begin() + to, std::move(node));
}

void TDokuKnoten::DeleteChild(int index)
{
    LoadEntries();
    if (index >= 0 && index < m_children.Count())
        m_children.Nodes.erase(m_children.Nodes.begin() + index);
}

void TDokuKnoten::StoreChildren(QStringList *warnings)
{
    LoadEntries();
    const auto savedPlace = [this](const TDokuKnoten &node) {
        return node.NewMark ? QString() : node.GetOriginalRecord().ValueOrEmpty(Names().place);
    };
    DbTransaction transaction(*m_database);
    if (!m_synthetic && IsModified())
        Update(*m_database, warnings);
    QSet<QString> kept;
    for (const auto &child : m_children.Nodes)
        kept.insert(savedPlace(*child));
    for (const auto &loaded : m_loadedChildren) {
        if (!kept.contains(savedPlace(*loaded)) && loaded->ExistsInDatabase(*m_database))
            loaded->Delete(*m_database);
    }
    RenumberSequence(m_children, *m_database);
    MoveSequenceRows(
        m_children, *m_database, [&](int i) { return savedPlace(*m_children.Nodes[i]); },
        [&](int i) { m_children.Nodes[i]->Update(*m_database, warnings); });
    for (const auto &child : m_children.Nodes) {
        if (!child->NewMark) {
            if (child->TVakDatenSatz::IsModified())
                child->Update(*m_database, warnings);
            continue;
        }
        // Somebody else may have taken the place meanwhile.
        if (child->ExistsInDatabase(*m_database)) {
            QStringList chapterFields = GetKeyFields();
            chapterFields.removeAll(Names().place);
            child->SetPlaceInParent(m_database->GetNextFreeNumber(
                GetTableName(), Names().place, child->GetRecord().GetValues(chapterFields, false), chapterFields));
        }
        child->Insert(*m_database, warnings);
    }
    transaction.Commit();
    m_loadedChildren.clear();
    for (const auto &child : m_children.Nodes) {
        child->NewMark = child->SecondMark = false;
        m_loadedChildren.push_back(child->Clone());
    }
}

std::vector<std::unique_ptr<TDokuKnoten>> TDokuKnoten::GetReferencingEntries(bool ignoreLanguage) const
{
    std::vector<std::unique_ptr<TDokuKnoten>> entries;
    if (!HasChildReference())
        return entries;
    const TVakRecords rows = ReadRows({Names().childLanguage, Names().childChapter, Names().childVersion},
                                      GetChildChapter(), ignoreLanguage);
    for (const TVakRecord &row : rows) {
        entries.push_back(NewNode());
        entries.back()->LoadFromRecord(*m_database, row, true);
    }
    return entries;
}

bool TDokuKnoten::SameChildReference(const TDokuKnoten &other) const
{
    return GetTableName() == other.GetTableName() && GetChildChapter() == other.GetChildChapter() &&
           GetRecord().GetValues(OwnerFields(), false) == other.GetRecord().GetValues(OwnerFields(), false);
}

bool TDokuKnoten::DeleteEntry(bool withDocuments)
{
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
    if (!m_parent)
        return false;
    // This ends the node itself: nothing of it may be used any more.
    const QString place = GetPlaceInParent();
    TDokuKnoten &parent = *m_parent;
    std::erase_if(parent.m_loadedChildren, [&](const auto &child) { return child->GetPlaceInParent() == place; });
    std::erase_if(parent.m_children.Nodes, [this](const auto &child) { return child.get() == this; });
    return false;
}

void TDokuKnoten::DeleteTree(bool withDocuments, QSet<LocalizedKey> &deletedChapters)
{
    const LocalizedKey chapter = GetChildChapter();
    if (HasChildReference() && !deletedChapters.contains(chapter) && IsUsedOnlyOnce()) {
        deletedChapters.insert(chapter);
        LoadEntries();
        for (const auto &child : m_children.Nodes)
            child->DeleteTree(withDocuments, deletedChapters);
    }
    TBasisDokument document = GetDocument();
    Delete(*m_database);
    if (withDocuments && !document.GetKey().IsEmpty() && !document.IsReferenced(*m_database))
        document.Delete(*m_database);
}

const TDokuKnoten::FieldNames &TKapitelKnoten::Names() const
{
    static const FieldNames names = {.parentLanguage = u"K_SPRACH"_s,
                                     .parentChapter = u"K_KNOTEN"_s,
                                     .parentVersion = u"K_KNVER"_s,
                                     .place = u"K_LFDNR"_s,
                                     .sequenceNr = u"K_SEQNR"_s,
                                     .childLanguage = u"K_VSPRACH"_s,
                                     .childChapter = u"K_VKNOTEN"_s,
                                     .childVersion = u"K_VKNVER"_s,
                                     .isChapter = u"K_KAP"_s,
                                     .title = u"K_TEXT"_s,
                                     .docuLanguage = u"K_DSPRACH"_s,
                                     .docu = u"K_NR"_s,
                                     .docuVersion = u"K_NRVER"_s,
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
    auto node = std::make_unique<TKapitelKnoten>();
    node->InitEmpty(Database());
    return node;
}

bool TKapitelKnoten::IsReferenced(TVakDbsBase &database) const
{
    const VersionedKey chapter = GetOriginalRecord().GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s);
    return !chapter.IsEmpty() && database.RecordExists(u"STRUKT"_s, {u"S_KVARI"_s, u"S_KVER"_s}, chapter.Values());
}

void TKapitelKnoten::Update(TVakDbsBase &database, QStringList *warnings)
{
    const VersionedKey oldChapter = GetOriginalRecord().GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s);
    const VersionedKey newChapter = GetChildChapter().key;
    DbTransaction transaction(database);
    TDokuKnoten::Update(database, warnings);
    if (!oldChapter.IsEmpty() && !newChapter.IsEmpty() && oldChapter != newChapter)
        database.UpdateRecord(StructureTable, {u"S_TYP"_s, u"S_KVARI"_s, u"S_KVER"_s},
                              QStringList{u"D"_s} + oldChapter.Values(),
                              {{u"S_KVARI"_s, newChapter.number}, {u"S_KVER"_s, newChapter.version}}, nullptr);
    transaction.Commit();
}

const TDokuKnoten::FieldNames &TDokuLinkKnoten::Names() const
{
    static const FieldNames names = {.parentLanguage = u"D_SPRACH"_s,
                                     .parentChapter = u"D_KNOTEN"_s,
                                     .parentVersion = u"D_KNVER"_s,
                                     .place = u"D_LFDNR"_s,
                                     .sequenceNr = u"D_SEQNR"_s,
                                     .childLanguage = u"D_VSPRACH"_s,
                                     .childChapter = u"D_VKNOTEN"_s,
                                     .childVersion = u"D_VKNVER"_s,
                                     .isChapter = u"D_KAP"_s,
                                     .title = u"D_TEXT"_s,
                                     .docuLanguage = u"D_DSPRACH"_s,
                                     .docu = u"D_NR"_s,
                                     .docuVersion = u"D_VER"_s,
                                     .docuPage = u"D_SEITE"_s,
                                     .externalView = u"D_EXTVIEW"_s};
    return names;
}

void TDokuLinkKnoten::SetOwner(const VersionedKey &module, const VersionedKey &material)
{
    GetRecord().SetKey(u"D_KVARI"_s, u"D_KVER"_s, module);
    GetRecord().SetKey(u"D_MATNR"_s, u"D_MVER"_s, material);
}

QStringList TDokuLinkKnoten::OwnerFields() const
{
    return {u"D_KVARI"_s, u"D_KVER"_s, u"D_MATNR"_s, u"D_MVER"_s};
}

std::unique_ptr<TDokuKnoten> TDokuLinkKnoten::NewNode() const
{
    auto node = std::make_unique<TDokuLinkKnoten>();
    node->InitEmpty(Database());
    node->SetOwner(GetOwnerModule(), GetOwnerMaterial());
    return node;
}
