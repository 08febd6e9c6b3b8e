#pragma once

#include "catalog/document_record.h"

#include "base/number_date_text.h"
#include "db/sequence_list.h"

class TDokuKnoten;

// The entries of a chapter in their order.
class TDokuKnotenList : public TVakDatenSatzListMitReihenfolge
{
public:
    std::vector<std::unique_ptr<TDokuKnoten>> Nodes;

    int Count() const override { return int(Nodes.size()); }
    QString GetSequenceText(int index) const override;
    int GetSequenceNumber(int index) const override;
    void SetSequenceText(int index, const QString &text) override;
    void SetSequenceNumber(int index, int number) override;
    bool IsNewEntry(int index) const override;
    bool NeedsNewNumber(int index) const override;
    void SetNewEntry(int index, bool value) override;
    void SetNeedsNewNumber(int index, bool value) override;
};

// Finds numbers for new chapters: "@" with a counter or, for copies, that of the copied chapter with an affix. None is
// given twice, whatever the language, also when the chapters are not stored yet.
class TDokuKapitelKeyCreator
{
public:
    void SetPrefix(const QString &affix) { m_prefix = affix; }
    void SetSuffix(const QString &affix) { m_suffix = affix; }
    QString AddAffix(const QString &text) const { return m_prefix + text + m_suffix; }

    // An empty original is a new chapter. Raises CVException when the field has no room for another number.
    QString NewChapterKey(const TDokuKnoten &entry, const QString &original = {});

private:
    QString Compose(const QString &original, int counter) const;

    QString m_prefix;
    QString m_suffix;
    std::optional<QSet<QString>> m_taken; // read when the first number is needed
    QHash<QString, int> m_counters;       // where to go on, by the original
};

// One entry of the documentation: it lies in a chapter, has a title, and shows a document, or opens a chapter of its
// own, or both. A chapter exists through the entries in it; several entries may open the same one.
//
// Above the stored entries stand the root of a language, whose children lie in the chapter "0", and the root of the
// orphans: entries of chapters that no entry opens. The two tables that hold entries, KAPITEL and DOKULINK, have a
// class each.
class TDokuKnoten : public TVakDatenSatz
{
public:
    struct KeyFields {
        QString language, number, version;
    };
    struct FieldNames {
        KeyFields parent, child, document; // the chapter it lies in, the one it opens, the document it shows
        QString place, sequenceNr, isChapter, title, docuPage, externalView;
    };
    virtual const FieldNames &Names() const = 0;

    LocalizedKey GetParentChapter() const { return GetKeyOf(Names().parent); }
    void SetParentChapter(const LocalizedKey &chapter) { SetKeyOf(Names().parent, chapter); }
    QString GetPlaceInParent() const { return Get(Names().place); }
    void SetPlaceInParent(const QString &place) { Set(Names().place, place); }
    int GetSequenceNrInParent() const; // -1 before database version 4.6
    void SetSequenceNrInParent(int number);
    LocalizedKey GetChildChapter() const { return GetKeyOf(Names().child); } // empty for an entry that opens none
    void SetChildChapter(const LocalizedKey &chapter);
    bool HasChildReference() const { return !GetChildChapter().IsEmpty(); }
    LocalizedKey GetOpenedChapter() const; // the same, and for a root the topmost chapter
    // Also one that has nothing in it yet.
    bool IsChapter() const { return HasChildReference() || TextToBool(Get(Names().isChapter)); }
    QString GetChildTitle() const { return Get(Names().title); }
    void SetChildTitle(const QString &title) { Set(Names().title, title); }
    LocalizedKey GetDocuKey() const { return GetKeyOf(Names().document); }
    void SetDocuKey(const LocalizedKey &document);
    // Empty when the entry shows none; read when it is first asked for.
    const TBasisDokument &GetDocument() const;

    TDokuKnoten *GetParentNode() const { return m_parent; }
    bool IsRootNode() const { return m_synthetic && GetParentChapter().key.IsRoot(); }
    bool IsRootOfOrphans() const { return m_synthetic && !GetParentChapter().key.IsRoot(); }
    // It opens the chapter of an entry above it: its children would never end.
    bool IsRecursion() const { return m_recursion; }
    virtual bool IsShowBold() const { return false; }

    void CreateRootNode(TVakDbsBase &database, const QString &language);
    void CreateRootOfOrphans(TVakDbsBase &database);

    // Children are read when they are first asked for.
    int ChildCount();
    TDokuKnoten &GetChild(int index);
    int IndexOfChild(const TDokuKnoten &node); // the one in the same place; -1 when there is none
    // A new entry before the index, at the end for -1. An entry without a chapter gets a new one.
    TDokuKnoten &NewChild(int index = -1);
    TDokuKnoten &AddChild(std::unique_ptr<TDokuKnoten> node, int index = -1);
    TDokuKnoten &AddTitleChild(bool isChapter, const QString &title, int index = -1);
    // A child that shows the document. What was wrong with that is added to Errors; null when it has not become one.
    TDokuKnoten *AddDocumentChild(const TBasisDokument &document, int index = -1);
    // The same for a file, see document_record.h.
    TDokuKnoten *AddDocumentChild(TVakDbs &database, const QString &fileName, bool copyToPool, int index = -1);
    // What a child shows of another edition of the file: it has its name, but not its content. Empty when there is
    // none.
    TBasisDokument FindFormerEdition(TVakDbs &database, const QString &fileName);
    void MoveChild(int from, int to);
    void DeleteChild(int index);

    // This entry and what differs from the children that were read, in one transaction. Entries that others have added
    // or changed meanwhile stay.
    void StoreChildren(QStringList *warnings);
    // With everything below that nothing else opens; with documents also those that nothing else shows. True when it
    // refused, because something in it is not saved; then nothing is deleted.
    [[nodiscard]] bool DeleteEntry(bool withDocuments);

    // These change the database at once.
    // Makes the entry, from another chapter or another place in this one, a child of this. What lies below moves along.
    // Raises CVException, as does AddChildAndStore, when this itself lies below the entry.
    TDokuKnoten &MoveHere(const TDokuKnoten &entry, int index = -1);
    // A copy with everything below it, also from the other table: it gets chapters of its own, named like the copied
    // ones with the affix, and shows the same documents. A chapter that several entries open is copied once.
    struct CopyOptions {
        QString affix = {};
        bool isPrefix = false;
        bool decorateTitle = false; // the affix goes to the titles of copied chapters too
    };
    TDokuKnoten &AddHierarchicCopy(const TDokuKnoten &source, const CopyOptions &options, int index = -1);
    // A second entry that opens the same chapter or shows the same document. What belongs to another owner or lies in
    // the other table is copied.
    TDokuKnoten &AddChildAndStore(const TDokuKnoten &node, int index = -1);
    // Gives the chapter that this entry opens another number, wherever it is named and in all languages; a chapter with
    // nothing in it yet gets its first one. Raises CVException when there is such a chapter already.
    void RenameChapter(const VersionedKey &newKey);

    // The entries that open the same chapter, this one too.
    std::vector<std::unique_ptr<TDokuKnoten>> GetReferencingEntries(bool ignoreLanguage) const
    {
        return ReadOpeners(GetChildChapter(), ignoreLanguage);
    }
    // Those that open the chapter in which this one lies; none for entries of the topmost.
    std::vector<std::unique_ptr<TDokuKnoten>> GetParentEntries() const
    {
        return ReadOpeners(GetParentChapter(), false);
    }
    // The chapter in which it lies, and all that lead there.
    QSet<LocalizedKey> GetChaptersAbove() const { return ReadChaptersUp(GetParentChapter()); }
    bool IsUsedOnlyOnce() const { return GetReferencingEntries(false).size() <= 1; }
    bool SameOwner(const TDokuKnoten &other) const; // and of the same table
    bool SameChildReference(const TDokuKnoten &other) const;

    std::unique_ptr<TDokuKnoten> Clone() const; // without its children
    void InitEmpty(TVakDbsBase &database) override;
    void LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal) override;
    void Clear() override;
    bool IsValidKeyValue(const QString &field, const QString &value) const override;
    QString GetSavedName() const override { return GetOriginalRecord().ValueOrEmpty(Names().title); }
    void Insert(TVakDbsBase &database, QStringList *warnings) override;
    void Update(TVakDbsBase &database, QStringList *warnings) override;

    // Marks for numbering the children of a chapter.
    bool NewMark = false;
    bool SecondMark = false;

protected:
    using TVakDatenSatz::TVakDatenSatz;

    // Of the same class and owner, empty.
    virtual std::unique_ptr<TDokuKnoten> NewNode() const = 0;
    // Fields that keep the entries of one owner apart from those of others.
    virtual QStringList OwnerFields() const { return {}; }
    // Rows of other tables that name a chapter.
    virtual void RenameReferences(const VersionedKey &, const VersionedKey &) {}
    void DeleteReferences(TVakDbsBase &) override {}

    QString Get(const QString &field) const { return GetRecord().ValueOrEmpty(field); }
    void Set(const QString &field, const QString &value);
    TVakDbsBase &Database() const { return *m_database; }

private:
    friend class TDokuKapitelKeyCreator;
    struct Copying;

    QStringList StoredFields(const KeyFields &fields) const;
    LocalizedKey GetKeyOf(const TVakRecord &row, const KeyFields &fields) const;
    LocalizedKey GetKeyOf(const KeyFields &fields) const { return GetKeyOf(GetRecord(), fields); }
    void SetKeyOf(const KeyFields &fields, const LocalizedKey &key);
    TVakRecords ReadRows(const KeyFields &fields, const LocalizedKey &chapter, bool ignoreLanguage) const;
    std::vector<std::unique_ptr<TDokuKnoten>> ReadOpeners(const LocalizedKey &chapter, bool ignoreLanguage) const;
    QSet<QStringList> ReadDifferent(const QStringList &fields) const;
    QSet<LocalizedKey> ReadChaptersUp(const LocalizedKey &start) const;
    QString GetSavedPlace() const;
    void LoadEntries();
    void TakeRows(TVakRecords &rows);
    TVakRecords ReadOrphans() const;
    TDokuKapitelKeyCreator &ChapterKeys();
    void CheckLanguages(TVakDbsBase &database);
    void CheckLiesOutside(const TDokuKnoten &entry) const;
    void StoreChild(TDokuKnoten &child, QStringList *warnings);
    TDokuKnoten &AddCopy(TDokuKnoten &source, Copying &copying, int index);
    void StoreTree(QStringList &warnings);
    void DeleteTree(bool withDocuments, QSet<LocalizedKey> &deletedChapters);

    TVakDbsBase *m_database = nullptr;
    TDokuKnoten *m_parent = nullptr;
    bool m_synthetic = false;
    bool m_recursion = false;
    bool m_childrenLoaded = false;
    TDokuKnotenList m_children;
    std::vector<std::unique_ptr<TDokuKnoten>> m_loadedChildren; // as they were read or stored last
    mutable std::optional<TBasisDokument> m_document;
    std::unique_ptr<TDokuKapitelKeyCreator> m_chapterKeys; // of the topmost node, for all below
};

// Entries of the documentation's chapters.
class TKapitelKnoten : public TDokuKnoten
{
public:
    TKapitelKnoten() : TDokuKnoten(u"KAPITEL"_s) {}
    const FieldNames &Names() const override;
    bool IsShowBold() const override;
    // By the navigation structure.
    bool IsReferenced(TVakDbsBase &database) const override;
    // The navigation follows an entry that opens another chapter.
    void Update(TVakDbsBase &database, QStringList *warnings) override;

protected:
    std::unique_ptr<TDokuKnoten> NewNode() const override;
    void RenameReferences(const VersionedKey &oldChapter, const VersionedKey &newChapter) override;
    void UpdateReferences(TVakDbsBase &) override {}
};

// Documents that belong to an assembly or a part: each owner has a chapter tree of its own.
class TDokuLinkKnoten : public TDokuKnoten
{
public:
    TDokuLinkKnoten() : TDokuKnoten(u"DOKULINK"_s) {}
    const FieldNames &Names() const override;
    VersionedKey GetOwnerModule() const { return GetRecord().GetKey(u"D_KVARI"_s, u"D_KVER"_s); }
    VersionedKey GetOwnerMaterial() const { return GetRecord().GetKey(u"D_MATNR"_s, u"D_MVER"_s); }
    void SetOwner(const VersionedKey &module, const VersionedKey &material);
    bool IsReferenced(TVakDbsBase &) const override { return false; }

protected:
    std::unique_ptr<TDokuKnoten> NewNode() const override;
    QStringList OwnerFields() const override;
    void UpdateReferences(TVakDbsBase &) override {}
};
