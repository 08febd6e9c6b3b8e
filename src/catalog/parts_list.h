#pragma once

#include "catalog/entry_data.h"
#include "catalog/material.h"
#include "db/sequence_list.h"

// One entry of a parts list: a position with its part, or an assembly that it opens. The part and the type of that
// assembly's parts list are read when they are first asked for; the database must live as long.
class TStueckListenEntry : public TVakDatenSatz
{
public:
    TStueckListenEntry();
    TStueckListenEntry(const TStueckListenEntry &source);
    TStueckListenEntry &operator=(const TStueckListenEntry &source);

    VersionedKey GetAssembly() const { return GetRecord().GetKey(u"K_VARI"_s, u"K_VER"_s); }
    void SetAssembly(const VersionedKey &assembly);
    QString GetKLfdNr() const { return GetRecord().ValueOrEmpty(u"K_LFDNR"_s); }
    void SetKLfdNr(const QString &number) { GetRecord().SetValue(u"K_LFDNR"_s, number); }
    // An entry without K_ART opens an assembly when it names one.
    bool IsSubAssembly() const;
    void SetKindBySubAssembly(); // after that was changed
    VersionedKey GetSubAssembly() const { return GetRecord().GetKey(u"K_SACH"_s, u"K_SVER"_s); }
    // Empty for an entry that opens none.
    QString GetSubAssemblyLevel() const;
    // With either decimal sign; -1 when the quantity is no number.
    double GetQuantity() const;
    bool HasSeqNr() const { return m_hasSeqNr; }
    int GetSeqNr() const; // -2 before database version 4.6
    void SetSeqNr(int number);

    TMaterial &GetMaterial() { return const_cast<TMaterial &>(std::as_const(*this).GetMaterial()); }
    const TMaterial &GetMaterial() const;
    TPartListEntryAdditionalDataList &GetAdditionalData() { return m_additionalData; }
    bool IsValid() const;

    void Clear() override;
    void InitEmpty(TVakDbsBase &database) override;
    void LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal) override;
    bool EqualsMultTables(const TVakDatenSatz &other) const override;
    QStringList GetColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns) const override;
    bool IsReferenced(TVakDbsBase &database) const override;
    bool IsValidKeyValue(const QString &field, const QString &value) const override;
    QString GetSavedName() const override; // position and part

    // Marks for numbering the list.
    bool NewInList = false;
    bool NumberInvalid = false;

protected:
    void UpdateReferences(TVakDbsBase &) override {}
    void DeleteReferences(TVakDbsBase &) override {}
    const TVakDatenSatz *RecordOfTable(const QString &table) const override;

private:
    TVakDbsBase *m_database = nullptr;
    mutable std::unique_ptr<TMaterial> m_material; // large lists have many entries, and few parts are looked at
    mutable std::optional<std::pair<VersionedKey, QString>> m_subAssemblyLevel; // the assembly, and its type
    bool m_hasSeqNr = false;
    TPartListEntryAdditionalDataList m_additionalData;
};

class TStueckListenEntryList : public TVakDatenSatzListMitReihenfolge
{
public:
    std::vector<TStueckListenEntry> Entries;

    int Count() const override { return int(Entries.size()); }
    QString GetSequenceText(int index) const override { return Entries.at(index).GetKLfdNr(); }
    int GetSequenceNumber(int index) const override;
    void SetSequenceText(int index, const QString &text) override { Entries.at(index).SetKLfdNr(text); }
    void SetSequenceNumber(int index, int number) override { Entries.at(index).SetSeqNr(number); }
    bool IsNewEntry(int index) const override { return Entries.at(index).NewInList; }
    bool NeedsNewNumber(int index) const override { return Entries.at(index).NumberInvalid; }
    void SetNewEntry(int index, bool value) override { Entries.at(index).NewInList = value; }
    void SetNeedsNewNumber(int index, bool value) override { Entries.at(index).NumberInvalid = value; }
};

// The parts list of one assembly, read when it is first asked for and saved as a whole.
class TStueckliste
{
public:
    void Init(TVakDbs &database, const VersionedKey &assembly);
    void Reset(TVakDbs &database); // of no assembly; nothing will be read
    void Clear();

    const VersionedKey &GetAssembly() const { return m_assembly; }
    // The entries get the key too; saving moves their rows.
    void SetAssembly(const VersionedKey &assembly);
    int Count();
    TStueckListenEntry &GetEntry(int index);

    // A new entry before the index, with running number and place in the order at the next save.
    TStueckListenEntry &InsertEntry(int index);
    void RemoveEntry(int index) { RemoveEntries({index}); }
    void RemoveEntries(const QSet<int> &indexes);
    void MoveEntry(int from, int to);
    bool IsModified() const;
    // Running numbers are unique and every entry is right.
    bool IsValid();
    // The first step of a transaction that saves the list, when nobody else can change it any more: goes on from what
    // others have saved. Their entries stay where they are; a new or moved one comes behind the entry that it follows
    // here. Returns what both have changed, see TVakDatenSatz::TakeOverRow. Before database version 4.6, where the
    // place is the key of a row, it raises CVException instead.
    QStringList MergeOthersChanges(bool keepMine = false);
    // Writes what has changed, in one transaction. Where others may have the list open, MergeOthersChanges comes first.
    void Save(QStringList *warnings);

private:
    void Load();
    void NumberNewEntries();
    TVakRecords ReadRows() const;
    void SetEntriesAssembly(const VersionedKey &assembly);
    std::vector<TStueckListenEntry> MergeRows(const TVakRecords &rows, bool keepMine, QStringList &both);
    void PutInOrder(std::vector<TStueckListenEntry> stored);
    void RequireUnchangedRows(const TVakRecords &rows) const;

    TVakDbs *m_database = nullptr;
    VersionedKey m_assembly;
    VersionedKey m_savedAssembly; // below which the rows are
    bool m_loaded = true;
    bool m_orderChanged = false;
    TStueckListenEntryList m_entries;
    std::vector<TStueckListenEntry> m_removed; // their rows are still there
};
