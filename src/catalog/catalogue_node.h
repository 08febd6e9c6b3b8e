#pragma once

#include "catalog/assembly_header.h"
#include "catalog/drawing_pool.h"
#include "catalog/parts_list.h"

// A sheet of an assembly: the place of one drawing of the pool.
class TKnotenZeichnung : public TVakDatenSatz
{
public:
    TKnotenZeichnung() : TVakDatenSatz(u"IMAGES"_s) { m_ignoresOtherTables = true; }

    VersionedKey GetAssembly() const { return GetRecord().GetKey(u"I_TIFFNAME"_s, u"I_VER"_s); }
    void SetAssembly(const VersionedKey &assembly);
    VersionedKey GetImage() const { return GetRecord().GetKey(u"I_IMAGES"_s, u"I_PVER"_s); }
    void SetImage(const VersionedKey &image);
    // The drawing, read when it is first asked for.
    TPoolEntry &GetPoolEntry();       // raises CVException before database version 3.6
    TPoolZeichnung *GetPoolDrawing(); // null from then on

    void Clear() override;
    void InitEmpty(TVakDbsBase &database) override;
    void LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal) override;
    bool IsReferenced(TVakDbsBase &) const override { return false; }
    bool IsValidKeyValue(const QString &field, const QString &value) const override;

protected:
    void UpdateReferences(TVakDbsBase &) override {}
    void DeleteReferences(TVakDbsBase &) override {}
    const TVakDatenSatz *RecordOfTable(const QString &table) const override;

private:
    TVakDbsBase *m_database = nullptr;
    std::optional<TPoolEntry> m_entry;
    std::optional<TPoolZeichnung> m_drawing;
};

// The sheets of one assembly in their order, read when they are first asked for and saved as a whole.
class TKnotenZeichnungen
{
public:
    void Init(TVakDbs &database, const VersionedKey &assembly);
    void Reset(TVakDbs &database);
    void Clear() { *this = {}; }

    int Count();
    TKnotenZeichnung &GetDrawing(int index);
    TKnotenZeichnung &AddSheet(); // with the next free number
    void RemoveSheet(int index);
    // The sheets keep their numbers and exchange what they show.
    void Exchange(int index, int other);
    void SetAssembly(const VersionedKey &assembly); // saving moves the rows
    bool IsModified() const;
    // Before saving: others may have added sheets to the stored assembly since the new ones got their numbers. Returns
    // the changed numbers by the former ones.
    QHash<QString, QString> RenumberNewSheets(const VersionedKey &storedAssembly);
    QHash<QString, VersionedKey> GetImages(); // by the numbers of the sheets
    // Goes on from the stored sheets, with what was changed here. Returns what both have changed, for people: then the
    // stored order counts as a whole or, with keepMine, the one here.
    QStringList MergeOthersChanges(const VersionedKey &storedAssembly, bool keepMine);
    void Save(QStringList *warnings);

private:
    void Load();

    TVakDbs *m_database = nullptr;
    VersionedKey m_assembly;
    bool m_loaded = true;
    std::vector<TKnotenZeichnung> m_sheets;
    std::vector<TKnotenZeichnung> m_storedSheets;
};

// An assembly as a whole: header, parts list and sheets. What changes in its key changes in all of them.
class TKatalogKnoten
{
public:
    TKatalogKnoten() = default;
    TKatalogKnoten(const TKatalogKnoten &source) { *this = source; }
    TKatalogKnoten &operator=(const TKatalogKnoten &source);
    virtual ~TKatalogKnoten() = default;

    virtual void Clear();
    // An assembly that does not exist yet, as part of nothing. It gets its key with Rename, and its part.
    void InitNew(TVakDbs &database);
    bool IsNew() const { return m_isNew; }
    // Parts list and sheets are read later. Without a language that of the database counts. False when there is no such
    // assembly.
    virtual bool Load(TVakDbs &database, const VersionedKey &assembly, const QString &language = {});
    virtual bool IsValid();

    VersionedKey GetKey() const; // "0" or "$$" for a root
    const QString &GetLanguage() const { return m_language; }
    TKnotenDaten &GetHeader() { return m_header; }
    const TKnotenDaten &GetHeader() const { return m_header; }
    TStueckliste &GetPartsList() { return m_partsList; }
    TKnotenZeichnungen &GetSheets() { return m_sheets; }
    TVakDbs &GetDatabase() const { return *m_database; }
    // In which the entries of this type of parts list name their sheet; empty when they do not.
    QString GetSheetField() const;

    // The assemblies that the parts list opens; with unique each once.
    std::vector<TKatalogKnoten> GetChildNodes(bool unique);

    // In memory, until it is saved.
    void Rename(const VersionedKey &assembly);
    bool IsModified() const;
    // Raises CVException, with a text for people, when an entry now names a part or an assembly that does not exist, or
    // leads back to this one. Refused is then the index of that entry, otherwise -1.
    void CheckEntries(int &refused);
    // The first step of a transaction that reads something before it saves: nobody else saves the assembly then.
    void Hold();
    // All that has changed, in one transaction; whatever points to the assembly follows a new key. What others have
    // saved since it was loaded stays. Raises EOthersChanges where both have changed the same, until the answer
    // has its lines, also those given; go on with a copy from before then.
    void Save(QStringList *warnings, const EOthersChanges::Answer &answer = {}, const QStringList &othersChanges = {});

private:
    QStringList MergeOthersSheets(bool keepMine);
    void WatchKey();
    void RenumberNewSheets();

    TVakDbs *m_database = nullptr;
    QString m_language = u"undefined"_s;
    bool m_isNew = false;
    TKnotenDaten m_header;
    TStueckliste m_partsList;
    TKnotenZeichnungen m_sheets;
};
