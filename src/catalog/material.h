#pragma once

#include "db/catalogue_db.h"
#include "db/data_record.h"

// A part: its number with a version, its name and what the catalogue keeps of it, a row of the table MAT. Parts lists,
// document links and substitutions refer to it by its key. Whether it is used is asked for the key that it was saved
// with.
class TMaterial : public TVakDatenSatz
{
public:
    TMaterial() : TVakDatenSatz(PartTable) {}
    TMaterial(const TMaterial &) = default;
    TMaterial &operator=(const TMaterial &) = default;

    VersionedKey GetKey() const { return GetRecord().GetKey(PartNumber, u"M_VER"_s); }
    VersionedKey GetSavedKey() const { return GetOriginalRecord().GetKey(PartNumber, u"M_VER"_s); }
    void SetMaterialNumber(const QString &number) { SetFieldValue(PartTable, PartNumber, number); }
    void SetMaterialVersion(const QString &version) { SetFieldValue(PartTable, u"M_VER"_s, version); }

    bool IsLinkedToDocuments(TVakDbsBase &database) const;
    // By an assembly that exists, or as the part that an assembly is.
    bool IsUsedInPartsLists(TVakDbsBase &database) const;
    bool IsUsedInSubstitutions(TVakDbsBase &database) const;
    bool IsReferenced(TVakDbsBase &database) const override;
    bool IsValidKeyValue(const QString &field, const QString &value) const override;

protected:
    void UpdateReferences(TVakDbsBase &database) override;
    // A part that is still used is deleted all the same; only rows of assemblies that no longer exist go with it.
    void DeleteReferences(TVakDbsBase &database) override;
};
