/*
 * Copies, inserts, moves and renames chapters in a tree of nodes and writes the result to the
 * database. AddHierarchicCopy clones the source, has AddCopy build the whole copy in memory, and
 * then stores it level by level in one transaction through StoreTree. AddChildAndStore and
 * MoveHere put a clone of the entry, or the entry itself, under this node once CheckLiesOutside
 * has ruled out that a chapter comes to lie in itself. RenameChapter changes the stored rows
 * directly, so it has to reload its node at the end.
 */
#include "catalog/chapter_node.h"

#include "base/translation.h"

// One instance goes through a whole run of AddCopy, so that new numbers all get the same affix and
// a chapter met twice is copied once.
struct TDokuKnoten::Copying {
    TDokuKapitelKeyCreator keys;
    bool decorateTitle = false;
    QHash<LocalizedKey, LocalizedKey> chapters; // the copies by what they were made of
};

TDokuKnoten &TDokuKnoten::AddCopy(TDokuKnoten &source, Copying &copying, int index)
{
    std::unique_ptr<TDokuKnoten> copy = NewNode();
    if (GetTableName() == source.GetTableName()) {
        // Taken before CopyFrom overwrites the record and put back below, so that the copy belongs
        // to the owner of this tree and not to that of the source.
        const TVakRecord owner = copy->GetRecord();
        copy->CopyFrom(source);
        copy->OnKeyChanged = {};
        // The copy must not open the chapter of the source. It gets a chapter of its own further
        // down, or none.
        copy->SetKeyOf(Names().child, {});
        for (const QString &field : OwnerFields())
            copy->Set(field, owner.ValueOrEmpty(field));
    } else {
        // Records of different tables cannot be copied whole, so the common values are carried
        // over one by one, each read under the field name that the source's table has for it.
        copy->SetDocuKey(source.GetDocuKey());
        copy->SetChildTitle(source.GetChildTitle());
        copy->Set(Names().docuPage, source.Get(source.Names().docuPage));
        copy->Set(Names().externalView, source.Get(source.Names().externalView));
    }
    if (source.IsChapter()) // also while it is empty
        copy->Set(Names().isChapter, BoolToDigitText(true));
    copy->m_childrenLoaded = true;
    TDokuKnoten &added = AddChild(std::move(copy), index);

    const LocalizedKey chapter = source.GetChildChapter();
    if (copying.decorateTitle && !chapter.IsEmpty())
        added.SetChildTitle(copying.keys.AddAffix(source.GetChildTitle()));
    // A chapter that lies in two places is copied at the first and only linked at the second. Its
    // children are not built again there but left to be loaded.
    if (const auto known = copying.chapters.constFind(chapter); known != copying.chapters.constEnd()) {
        added.SetChildChapter(*known);
        added.m_childrenLoaded = false;
    } else if (!chapter.IsEmpty() && source.ChildCount() > 0) {
        // The root has no number from which a new one could be derived, so an empty one is passed.
        const QString number = copying.keys.NewChapterKey(added, chapter.key.IsRoot() ? QString() : chapter.key.number);
        added.SetChildChapter({added.GetParentChapter().language, {number, chapter.key.version}});
        // Has to come before the loop: a chapter that contains itself then finds its copy here,
        // where it would otherwise be copied without end.
        copying.chapters.insert(chapter, added.GetChildChapter());
        for (int i = 0; i < source.ChildCount(); ++i)
            added.AddCopy(source.GetChild(i), copying, -1);
    }
    return added;
}

void TDokuKnoten::StoreTree(QStringList &warnings)
{
    // A link to a chapter that was copied elsewhere holds no children in memory. The descent ends
    // there, and the rows of that chapter are written once.
    if (m_children.Count() == 0)
        return;
    StoreChildren(&warnings);
    for (const auto &child : m_children.Nodes)
        child->StoreTree(warnings);
}

TDokuKnoten &TDokuKnoten::AddHierarchicCopy(const TDokuKnoten &source, const CopyOptions &options, int index)
{
    Copying copying{.decorateTitle = options.decorateTitle};
    if (options.isPrefix)
        copying.keys.SetPrefix(options.affix);
    else
        copying.keys.SetSuffix(options.affix);
    // What is copied is read before anything is written: the copy may lie among it.
    const std::unique_ptr<TDokuKnoten> original = source.Clone();
    TDokuKnoten &copy = AddCopy(*original, copying, index);
    // Made from the original title, so that a title which AddCopy has decorated does not get the
    // affix twice. An entry without a chapter gets it only here.
    if (options.decorateTitle)
        copy.SetChildTitle(copying.keys.AddAffix(original->GetChildTitle()));
    try {
        QStringList warnings;
        DbTransaction transaction(*m_database);
        // Writes the row of the copy itself, which is a child of this node; StoreTree then writes
        // what lies below it.
        StoreChildren(&warnings);
        copy.StoreTree(warnings);
        transaction.Commit();
        Errors.AddLines(warnings, mlWarning);
    } catch (...) {
        // Takes the copy out of the tree again, which would otherwise show an entry whose rows
        // were never committed.
        std::erase_if(m_children.Nodes, [&](const auto &child) { return child.get() == &copy; });
        throw;
    }
    return copy;
}

TDokuKnoten &TDokuKnoten::AddChildAndStore(const TDokuKnoten &node, int index)
{
    // Between owners the chapters are copied under new numbers, so the check for nesting below is
    // not needed on this path.
    if (!SameOwner(node))
        return AddHierarchicCopy(node, {}, index);
    CheckLiesOutside(node);
    TDokuKnoten &added = AddChild(node.Clone(), index);
    StoreChildren(nullptr);
    return added;
}

QSet<LocalizedKey> TDokuKnoten::ReadChaptersUp(const LocalizedKey &start) const
{
    // Holds what has been seen, so that chapters lying in each other do not keep the loop going.
    // If C lies in B and B in A, the start C gives C, B and A.
    QSet<LocalizedKey> chapters = {start};
    for (QList<LocalizedKey> waiting = {start}; !waiting.isEmpty();) {
        for (const TVakRecord &row : ReadRows(Names().child, waiting.takeLast(), false)) {
            const LocalizedKey above = GetKeyOf(row, Names().parent);
            if (!chapters.contains(above))
                waiting << above;
            chapters.insert(above);
        }
    }
    return chapters;
}

void TDokuKnoten::CheckLiesOutside(const TDokuKnoten &entry) const
{
    const bool isItself = !m_synthetic && HasKeyValues(entry.GetKeyValues());
    const LocalizedKey chapter = GetOpenedChapter().IsEmpty() ? GetParentChapter() : GetOpenedChapter();
    // With B inside A, putting A into B is refused: the way up from B gives B and A, and A is the
    // chapter that the entry opens.
    if (isItself || (entry.HasChildReference() && ReadChaptersUp(chapter).contains(entry.GetChildChapter())))
        throw CVException(TranslateText(u"!!Ein Kapitel kann nicht in sich selbst liegen."_s));
}

TDokuKnoten &TDokuKnoten::MoveHere(const TDokuKnoten &entry, int index)
{
    CheckLiesOutside(entry);
    TDokuKnoten *moved = nullptr;
    if (const int from = IndexOfChild(entry); from >= 0) {
        const int last = ChildCount() - 1;
        // The target counts with the entry still in its old place. Moving from 1 to 3 therefore
        // ends at 2, moving from 2 to 0 stays 0, and a negative index means the end.
        const int to = index < 0 ? last : index > from ? index - 1 : index;
        moved = &GetChild(from);
        MoveChild(from, to);
    } else {
        moved = &AddChild(entry.Clone(), index);
        moved->NewMark = false; // the row stays, with all that the catalogue has added to it
        moved->SecondMark = true;
    }
    StoreChildren(nullptr);
    return *moved;
}

void TDokuKnoten::RenameChapter(const VersionedKey &newKey)
{
    const LocalizedKey chapter = GetChildChapter();
    if (newKey == chapter.key)
        return;
    if (TrimText(newKey.number).isEmpty() || newKey.IsRoot() || chapter.key.IsRoot())
        throw CVException(TranslateText(u"!!Das ist keine Nummer für ein Kapitel."_s));
    const FieldNames &names = Names();
    const auto languagesOf = [&](const KeyFields &fields, const VersionedKey &key) {
        QSet<QString> languages;
        for (const TVakRecord &row : ReadRows(fields, {{}, key}, true))
            languages.insert(GetKeyOf(row, fields).language);
        return languages;
    };
    DbTransaction transaction(*m_database);
    // The same number in another language is the same chapter for those who read that.
    const QSet<QString> languages =
        chapter.IsEmpty() ? QSet{GetParentChapter().language}
                          : languagesOf(names.parent, chapter.key) + languagesOf(names.child, chapter.key);
    // A node without a chapter gets its first number here. There are no rows to change then, and
    // Update below stores the node alone.
    if (chapter.IsEmpty())
        SetChildChapter({GetParentChapter().language, newKey});
    for (const KeyFields &fields : {names.parent, names.child}) {
        if (!m_database->ValueFitsField(newKey.number, GetTableName(), fields.number))
            throw CVException(TranslateText(u"!!Feld zu klein:"_s) + u' ' + fields.number);
        // Entries of that chapter that nothing opens any more are in it again.
        const bool takesOrphans = chapter.IsEmpty() && fields.number == names.parent.number;
        // A number is taken only if it is used in one of the languages of this chapter; the same
        // number in other languages does not stand in the way.
        if (!takesOrphans && languagesOf(fields, newKey).intersects(languages))
            throw CVException(TranslateWideText(u"!!Schlüssel ist in Datenbank bereits vorhanden"_s));
        if (chapter.IsEmpty())
            continue;
        TVakRecord change;
        // Leaves out the first key column, the language, so that the rows of all languages change
        // together. The remaining columns line up with number and version.
        const QStringList columns = StoredFields(fields).sliced(1);
        for (qsizetype i = 0; i < columns.size(); ++i)
            change.SetValue(columns[i], newKey.Values()[i]);
        m_database->UpdateRecord(
            GetTableName(), OwnerFields() + columns,
            GetRecord().GetValues(OwnerFields(), false) + chapter.key.Values().first(columns.size()), change, nullptr);
    }
    if (chapter.IsEmpty())
        Update(*m_database, nullptr);
    else
        RenameReferences(chapter.key, newKey);
    transaction.Commit();
    // A node lying in the very chapter that it opens has had its parent key changed as well, and
    // could not be found below under the old one.
    if (GetParentChapter().key == chapter.key)
        SetParentChapter({GetParentChapter().language, newKey});
    LoadByKey(*m_database, GetKeyValues());
}
