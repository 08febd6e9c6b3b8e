#pragma once

#include "catalog/document_record.h"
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

// One entry of the documentation: it lies in a chapter, has a title, and shows a document, or opens a chapter of its
// own, or both. A chapter exists through the entries in it; several entries may open the same one.
//
// Above the stored entries stand the root of a language, whose children lie in the chapter "0", and the root of the
// orphans: entries of chapters that no entry opens. The two tables that hold entries, KAPITEL and DOKULINK, have a
// class each.
class TDokuKnoten : public TVakDatenSatz
{
public:
    struct FieldNames {
        QString parentLanguage, parentChapter, parentVersion, place, sequenceNr;
        QString childLanguage, childChapter, childVersion, isChapter;
        QString title, docuLanguage, docu, docuVersion, docuPage, externalView;
    };
    virtual const FieldNames &Names() const = 0;

    LocalizedKey GetParentChapter() const;
    void SetParentChapter(const LocalizedKey &chapter);
    QString GetPlaceInParent() const { return Get(Names().place); }
    void SetPlaceInParent(const QString &place) { Set(Names().place, place); }
    int GetSequenceNrInParent() const; // -1 before database version 4.6
    void SetSequenceNrInParent(int number);
    LocalizedKey GetChildChapter() const; // empty for an entry that opens none
    void SetChildChapter(const LocalizedKey &chapter);
    bool HasChildReference() const { return !GetChildChapter().IsEmpty(); }
    QString GetChildTitle() const { return Get(Names().title); }
    void SetChildTitle(const QString &title) { Set(Names().title, title); }
    LocalizedKey GetDocuKey() const;
    void SetDocuKey(const LocalizedKey &document);
    // Empty when the entry shows none; read when it is first asked for.
    const TBasisDokument &GetDocument() const;

    TDokuKnoten *GetParentNode() const { return m_parent; }
    bool IsRootNode() const { return m_synthetic && GetParentChapter().key.IsRoot(); }
    bool IsRootOfOrphans() const { return m_synthetic && !GetParentChapter().key.IsRoot(); }
    // It opens the chapter of an entry above it: its children would never end.
    bool IsRecursion() const { return m_recursion; }
    virtual bool IsShowBold() const { return false; }

    void CreateRootNode(TVakDbs &database, const QString &language);
    void CreateRootOfOrphans(TVakDbs &database);

    // Children are read when they are first asked for.
    int ChildCount();
    TDokuKnoten &GetChild(int index);
    // A new entry before the index, at the end for -1. An entry without a chapter gets a new one.
    TDokuKnoten &NewChild(int index = -1);
    TDokuKnoten &AddChild(std::unique_ptr<TDokuKnoten> node, int index = -1);
    TDokuKnoten &AddTitleChild(bool isChapter, const QString &title, int index = -1);
    // A child that shows the document of a file; what did not work stands in Errors.
    TDokuKnoten &AddDocumentChild(const QString &fileName, bool copyToPool, int index = -1);
    void MoveChild(int from, int to);
    void DeleteChild(int index);

    // This entry and what differs from the children that were read, in one transaction. Entries that others have added
    // or changed meanwhile stay.
    void StoreChildren(QStringList *warnings);
    // With everything below that nothing else opens; with documents also those that nothing else shows. True when it
    // refused, because something in it is not saved; then nothing is deleted.
    [[nodiscard]] bool DeleteEntry(bool withDocuments);

    // The entries that open the same chapter, this one too.
    std::vector<std::unique_ptr<TDokuKnoten>> GetReferencingEntries(bool ignoreLanguage) const;
    bool IsUsedOnlyOnce() const { return GetReferencingEntries(false).size() <= 1; }
    bool SameChildReference(const TDokuKnoten &other) const;

    std::unique_ptr<TDokuKnoten> Clone() const; // without its children
    void InitEmpty(TVakDbsBase &database) override;
    void LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal) override;
    void Clear() override;
    bool IsValidKeyValue(const QString &field, const QString &value) const override;

    // Marks for numbering the children of a chapter.
    bool NewMark = false;
    bool SecondMark = false;

protected:
    using TVakDatenSatz::TVakDatenSatz;

    // Of the same class and owner, empty.
    virtual std::unique_ptr<TDokuKnoten> NewNode() const = 0;
    // Fields that keep the entries of one owner apart from those of others.
    virtual QStringList OwnerFields() const { return {}; }
    void DeleteReferences(TVakDbsBase &) override {}

    QString Get(const QString &field) const { return GetRecord().ValueOrEmpty(field); }
    void Set(const QString &field, const QString &value);
    TVakDbs &Database() const { return *m_database; }

private:
    LocalizedKey GetKeyOf(const QString &language, const QString &number, const QString &version) const;
    void SetKeyOf(const QString &language, const QString &number, const QString &version, const LocalizedKey &key);
    TVakRecords ReadRows(const QStringList &fields, const LocalizedKey &chapter, bool ignoreLanguage) const;
    LocalizedKey GetOpenedChapter() const;
    void LoadEntries();
    void TakeRows(TVakRecords &rows);
    VersionedKey NewChapterKey() const;
    void DeleteTree(bool withDocuments, QSet<LocalizedKey> &deletedChapters);

    TVakDbs *m_database = nullptr;
    TDokuKnoten *m_parent = nullptr;
    bool m_synthetic = false;
    bool m_recursion = false;
    bool m_childrenLoaded = false;
    TDokuKnotenList m_children;
    std::vector<std::unique_ptr<TDokuKnoten>> m_loadedChildren; // as they were read or stored last
    mutable std::optional<TBasisDokument> m_document;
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
