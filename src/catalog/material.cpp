/*
 * Finds out where a part is used and carries a new key or a deletion over to the rows that refer
 * to it. The look-ups go by the saved key, since that is what the references still hold while the
 * record already has a new one. DOKULINK is asked only from database version 3.6 on and S_ITEMS
 * from 5.1. IsUsedInPartsLists serves twice: as part of IsReferenced, and in DeleteReferences to
 * decide whether rows of parts lists may go.
 */
#include "catalog/material.h"

#include "catalog/references.h"
#include "db/edit_bracket.h"

namespace
{
const QStringList RowMaterialFields = {u"K_MATNR"_s, u"K_MVER"_s};
const QStringList LinkMaterialFields = {u"D_MATNR"_s, u"D_MVER"_s};
const QStringList SubstitutionMaterialFields = {u"SI_MATNR"_s, u"SI_MVER"_s};

bool HasVersion(TVakDbsBase &database, double version)
{
    return database.GetConfig().GetDataBaseVersion() >= version;
}

bool HasDocumentLinksOfParts(TVakDbsBase &database)
{
    return HasVersion(database, 3.6);
}

bool HasSubstitutions(TVakDbsBase &database)
{
    return HasVersion(database, 5.1);
}
} // namespace

bool TMaterial::IsLinkedToDocuments(TVakDbsBase &database) const
{
    return HasDocumentLinksOfParts(database) &&
           database.RecordExists(u"DOKULINK"_s, LinkMaterialFields, GetSavedKey().Values());
}

bool TMaterial::IsUsedInPartsLists(TVakDbsBase &database) const
{
    TVakRecords rows;
    database.GetRecords(rows, RowTable, RowMaterialFields, GetSavedKey().Values());
    return std::ranges::any_of(rows, [&](const TVakRecord &row) {
        const VersionedKey assembly = row.GetKey(u"K_VARI"_s, u"K_VER"_s);
        const QStringList headerFields = {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s};
        // A header row has the key of its list in both pairs of fields. For a row in list A,
        // version 1, the query looks for K_VARI = K_SACH = A and K_VER = K_SVER = 1; without such
        // a row the list does not count as a use.
        return assembly.IsRoot() || TVakDbs::IsBaugruppenKopf(row) ||
               (!assembly.IsEmpty() &&
                database.RecordExists(RowTable, headerFields, assembly.Values() + assembly.Values()));
    });
}

bool TMaterial::IsUsedInSubstitutions(TVakDbsBase &database) const
{
    return HasSubstitutions(database) &&
           database.RecordExists(u"S_ITEMS"_s, SubstitutionMaterialFields, GetSavedKey().Values());
}

bool TMaterial::IsReferenced(TVakDbsBase &database) const
{
    return IsLinkedToDocuments(database) || IsUsedInPartsLists(database) || IsUsedInSubstitutions(database);
}

bool TMaterial::IsValidKeyValue(const QString &field, const QString &value) const
{
    // Of the key fields only the number has to hold more than blanks; an empty version is
    // accepted.
    return IsKeyField(field) && (field != PartNumber || !value.trimmed().isEmpty());
}

void TMaterial::UpdateReferences(TVakDbsBase &database)
{
    const QStringList oldKey = GetSavedKey().Values();
    const VersionedKey newKey = GetKey();
    // With the same key there is nothing to move, and the edit of the search index is not even
    // begun.
    if (oldKey == newKey.Values())
        return;
    const auto row = [&](const QStringList &fields) {
        return TVakRecord{{fields[0], newKey.number}, {fields[1], newKey.version}};
    };
    SearchIndexEdit edit(database);
    UpdateKatalogRecord(database, RowMaterialFields, oldKey, row(RowMaterialFields), nullptr);
    if (HasDocumentLinksOfParts(database))
        MoveDocumentLinks(database, LinkMaterialFields, GetSavedKey(), newKey);
    if (HasSubstitutions(database))
        database.UpdateRecord(u"S_ITEMS"_s, SubstitutionMaterialFields, oldKey, row(SubstitutionMaterialFields),
                              nullptr);
    MovePartReferences(database, GetSavedKey(), newKey);
    edit.End();
}

void TMaterial::DeleteReferences(TVakDbsBase &database)
{
    DeletePartData(database, GetSavedKey());
    // A single row in an existing list is enough to keep all rows of the part, also those in lists
    // without a header.
    if (IsUsedInPartsLists(database))
        return;
    TVakRecords rows;
    database.GetRecords(rows, RowTable, RowMaterialFields, GetSavedKey().Values());
    const QStringList rowKey = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s};
    for (const TVakRecord &row : rows)
        DeleteKatalogRecord(database, rowKey, row.GetValueList(rowKey));
}
