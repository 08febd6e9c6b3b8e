#pragma once

#include "catalog/material.h"

// The header of an assembly: the row of KATALOG that names the assembly itself, and the part that the assembly is. The
// roots "0" and "$$" have no row. All other rows with the assembly's key are its parts list, see parts_list.h.
class TKnotenDaten : public TVakDatenSatz
{
public:
    TKnotenDaten() : TVakDatenSatz(RowTable) { m_ignoresOtherTables = true; }
    TKnotenDaten(const TKnotenDaten &) = default;
    TKnotenDaten &operator=(const TKnotenDaten &) = default;

    VersionedKey GetKey() const { return GetRecord().GetKey(u"K_VARI"_s, u"K_VER"_s); }
    VersionedKey GetSavedKey() const { return GetOriginalRecord().GetKey(u"K_VARI"_s, u"K_VER"_s); }
    VersionedKey GetMaterialKey() const { return GetRecord().GetKey(u"K_MATNR"_s, u"K_MVER"_s); }
    QString GetKEbene() const { return GetRecord().ValueOrEmpty(u"K_EBENE"_s); } // the type of its parts list
    // Both do not fire OnKeyChanged.
    void SetKVari(const QString &number);
    void SetKVer(const QString &version);

    QString GetSavedName() const override { return GetSavedKey().Values().join(u' ').trimmed(); }

    TMaterial &GetMaterial() { return m_material; }
    const TMaterial &GetMaterial() const { return m_material; }

    bool IsRootZero() const { return IsRoot(u"0"_s); }
    bool IsRootDollar() const { return IsRoot(u"$$"_s); }
    // Key and material of the header fit together.
    bool IsConsistent() const;
    bool HasDocumentLinks(TVakDbsBase &database) const;

    bool LoadAssembly(TVakDbsBase &database, const VersionedKey &assembly)
    {
        return LoadByKey(database, assembly.Values());
    }

    void Clear() override;
    void InitEmpty(TVakDbsBase &database) override;
    void LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal) override;
    // Number and version of the assembly, or the whole key of its header row.
    bool LoadByKey(TVakDbsBase &database, const QStringList &keyValues) override;
    void RevertChanges() override;
    bool IsFilled() const override { return TVakDatenSatz::IsFilled() && !GetKey().IsEmpty(); }
    bool IsModified() const override { return TVakDatenSatz::IsModified() || m_material.IsModified(); }
    bool EqualsMultTables(const TVakDatenSatz &other) const override;
    QStringList GetColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns) const override;
    bool IsReferenced(TVakDbsBase &database) const override;
    bool IsValidKeyValue(const QString &field, const QString &value) const override;

    // The part is saved along.
    void Insert(TVakDbsBase &database, QStringList *warnings) override;
    void Update(TVakDbsBase &database, QStringList *warnings) override;
    // Also those of the part.
    QStringList MergeOthersChanges(TVakDbsBase &database, bool keepMine = false) override;
    // Its places in other assemblies, its drawings and its entries go with it; the assemblies and parts in it stay.
    void Delete(TVakDbsBase &database) override;

protected:
    void LoadPrimaryKeyFields(TVakDbsBase &database) override;
    void UpdateReferences(TVakDbsBase &database) override;
    void DeleteReferences(TVakDbsBase &database) override;
    const TVakDatenSatz *RecordOfTable(const QString &table) const override;

private:
    bool IsRoot(const QString &number) const;

    TMaterial m_material;
};
