/*
 * Keeps the header row of an assembly together with the record of its part, m_material, so that
 * both are loaded, compared, merged and saved as one. In a header K_VARI and K_VER equal K_SACH
 * and K_SVER. Other rows with its K_VARI and K_VER are its contents, and those naming it in K_SACH
 * and K_SVER are its uses. Insert, Update and Delete handle the records themselves;
 * UpdateReferences and DeleteReferences handle what refers to them, found by the saved key.
 */
#include "catalog/assembly_header.h"

#include "catalog/references.h"
#include "db/edit_bracket.h"

namespace
{
const QStringList HeaderKeyFields = {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s};
const QStringList OpenedAssemblyFields = {u"K_SACH"_s, u"K_SVER"_s};
const QStringList KatalogRowKey = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s};

// For these numbers LoadByKey builds a header in memory instead of asking the database. With a
// version they are ordinary numbers.
bool IsRootNumber(const VersionedKey &assembly)
{
    return assembly.version.isEmpty() && (assembly.number == "0"_L1 || assembly.number == "$$"_L1);
}

// All rows but the header.
void DeleteRowsOf(TVakDbsBase &database, const QStringList &fields, const VersionedKey &assembly)
{
    if (assembly.IsEmpty())
        return;
    TVakRecords rows;
    database.GetRecords(rows, RowTable, fields, assembly.Values());
    for (const TVakRecord &row : rows) {
        // The header matches both field lists that DeleteReferences passes, so it has to be left
        // out here.
        if (!TVakDbs::IsBaugruppenKopf(row))
            DeleteKatalogRecord(database, KatalogRowKey, row.GetValueList(KatalogRowKey));
    }
}
} // namespace

// A header needs both pairs of key fields to be equal, so this setter and SetKVer each write two
// fields.
void TKnotenDaten::SetKVari(const QString &number)
{
    GetRecord().SetValue(u"K_VARI"_s, number);
    GetRecord().SetValue(u"K_SACH"_s, number);
}

void TKnotenDaten::SetKVer(const QString &version)
{
    GetRecord().SetValue(u"K_VER"_s, version);
    GetRecord().SetValue(u"K_SVER"_s, version);
}

bool TKnotenDaten::IsRoot(const QString &number) const
{
    return GetRecord().HasField(u"K_VARI"_s) && GetKey() == VersionedKey{number};
}

// Holds when the two key pairs of the header agree and the part it names is the one in m_material.
// UpdateReferences refuses to run otherwise.
bool TKnotenDaten::IsConsistent() const
{
    return KeyFieldsKnown() && m_material.KeyFieldsKnown() &&
           GetKey() == GetRecord().GetKey(u"K_SACH"_s, u"K_SVER"_s) && GetMaterialKey() == m_material.GetKey();
}

// The part fields are compared with empty values, so only links that name no part count.
bool TKnotenDaten::HasDocumentLinks(TVakDbsBase &database) const
{
    return database.RecordExists(u"DOKULINK"_s, {u"D_KVARI"_s, u"D_KVER"_s, u"D_MATNR"_s, u"D_MVER"_s},
                                 GetSavedKey().Values() + QStringList{{}, {}});
}

void TKnotenDaten::LoadPrimaryKeyFields(TVakDbsBase &)
{
    m_keyFields = HeaderKeyFields;
}

void TKnotenDaten::Clear()
{
    TVakDatenSatz::Clear();
    m_material.Clear();
}

void TKnotenDaten::InitEmpty(TVakDbsBase &database)
{
    TVakDatenSatz::InitEmpty(database);
    GetRecord().SetValue(u"K_LFDNR"_s, u"00000"_s);
    // Makes the preset K_LFDNR part of the original, so that it does not count as a change by the
    // user.
    TakeOverAsOriginal();
    m_material.InitEmpty(database);
}

void TKnotenDaten::LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal)
{
    TVakDatenSatz::LoadFromRecord(database, record, takeOverAsOriginal);
    m_material.LoadByKey(database, GetMaterialKey().Values());
}

bool TKnotenDaten::LoadByKey(TVakDbsBase &database, const QStringList &keyValues)
{
    // Accepts number and version or all four header key values, as the number is first and the
    // version last in both. {"A1", "2"} and {"A1", "2", "A1", "2"} lead to the same row.
    const VersionedKey assembly{keyValues.value(0), keyValues.isEmpty() ? QString() : keyValues.last()};
    if (!IsRootNumber(assembly))
        return TVakDatenSatz::LoadByKey(database, assembly.Values() + assembly.Values());
    InitEmpty(database);
    SetKVari(assembly.number);
    SetKVer(assembly.version);
    TakeOverAsOriginal();
    return true;
}

void TKnotenDaten::RevertChanges()
{
    TVakDatenSatz::RevertChanges();
    m_material.RevertChanges();
}

bool TKnotenDaten::EqualsMultTables(const TVakDatenSatz &other) const
{
    const auto *node = dynamic_cast<const TKnotenDaten *>(&other);
    return node && TVakDatenSatz::EqualsMultTables(other) && m_material.EqualsMultTables(node->m_material);
}

QStringList TKnotenDaten::GetColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns) const
{
    return ColumnValues(database, columns, {&GetRecord(), &m_material.GetRecord()});
}

bool TKnotenDaten::IsReferenced(TVakDbsBase &database) const
{
    return database.RecordExists(RowTable, OpenedAssemblyFields, GetSavedKey().Values()) || HasDocumentLinks(database);
}

bool TKnotenDaten::IsValidKeyValue(const QString &field, const QString &value) const
{
    // Only K_VARI must not be blank; the other three key fields may be. Fields outside the key
    // give false.
    return HeaderKeyFields.contains(field) && (field != "K_VARI"_L1 || !value.trimmed().isEmpty());
}

const TVakDatenSatz *TKnotenDaten::RecordOfTable(const QString &table) const
{
    return table == PartTable ? &m_material : TVakDatenSatz::RecordOfTable(table);
}

void TKnotenDaten::Insert(TVakDbsBase &database, QStringList *warnings)
{
    SearchIndexEdit edit(database);
    DbTransaction transaction(database);
    TVakDatenSatz::Insert(database, warnings);
    // The part may be in the database already. It is then updated, and only if it was changed
    // here.
    if (!m_material.ExistsInDatabase(database))
        m_material.Insert(database, warnings);
    else if (m_material.IsModified())
        m_material.Update(database, warnings);
    transaction.Commit();
    edit.End();
}

void TKnotenDaten::Update(TVakDbsBase &database, QStringList *warnings)
{
    SearchIndexEdit edit(database);
    DbTransaction transaction(database);
    // The qualified call bypasses overrides and asks about the header row alone; the part is
    // judged separately below.
    if (TVakDatenSatz::IsModified())
        TVakDatenSatz::Update(database, warnings);
    if (m_material.IsModified())
        m_material.Update(database, warnings);
    transaction.Commit();
    edit.End();
}

QStringList TKnotenDaten::MergeOthersChanges(TVakDbsBase &database, bool keepMine)
{
    QStringList both = TVakDatenSatz::MergeOthersChanges(database, keepMine);
    // Asked before the part is loaded again, which would replace the changes it tells of.
    const bool isPartModified = m_material.IsModified();
    if (m_material.GetKey() != GetMaterialKey()) {
        // Others have chosen another part or renamed this one. What was entered here belongs to the one that was shown.
        TVakRecord renamed;
        // The part that was shown still exists, so the entries are merged and saved to it at once,
        // before LoadByKey below puts the other part in its place.
        if (isPartModified && m_material.ExistsInDatabase(database)) {
            both += m_material.MergeOthersChanges(database, keepMine);
            m_material.Update(database, nullptr);
        } else if (isPartModified &&
                   database.GetRecord(renamed, PartTable, m_material.GetKeyFields(), GetMaterialKey().Values())) {
            // The shown part is gone but the new key exists, so it counts as renamed, say from P1
            // to P2. The entries are carried to that row, and returning here keeps LoadByKey from
            // replacing them.
            both += m_material.TakeOverRow(database, renamed, keepMine);
            return both;
        }
        m_material.LoadByKey(database, GetMaterialKey().Values());
    } else if (isPartModified) {
        both += m_material.MergeOthersChanges(database, keepMine);
    }
    return both;
}

void TKnotenDaten::Delete(TVakDbsBase &database)
{
    SearchIndexEdit edit(database);
    // Removes the header only. The part stays, and rows and links are left to DeleteReferences.
    TVakDatenSatz::Delete(database);
    edit.End();
}

// Has to run when the header is already stored under its new key, while the saved key and the
// original record still hold the old values; without that difference there is nothing to change.
void TKnotenDaten::UpdateReferences(TVakDbsBase &database)
{
    const VersionedKey oldKey = GetSavedKey();
    const VersionedKey newKey = GetKey();
    const auto check = [](bool isRight) {
        if (!isRight)
            throw CVException(u"TKnotenDaten.UpdateReferences: invalid data"_s);
    };
    check(!oldKey.IsEmpty() && !newKey.IsEmpty() && IsConsistent());
    // Collects only what differs. When A1 becomes B1 with the same part, rows naming A1 get the
    // new K_SACH and K_SVER; when only the part changes, they get just its K_MATNR and K_MVER.
    TVakRecord changes;
    if (GetOriginalRecord().GetKey(u"K_MATNR"_s, u"K_MVER"_s) != GetMaterialKey()) {
        check(database.RecordExists(PartTable, {PartNumber, u"M_VER"_s}, GetMaterialKey().Values()));
        changes.SetKey(u"K_MATNR"_s, u"K_MVER"_s, GetMaterialKey());
    }
    if (newKey != oldKey) {
        check(database.RecordExists(RowTable, HeaderKeyFields, newKey.Values() + newKey.Values()));
        changes.SetKey(u"K_SACH"_s, u"K_SVER"_s, newKey);
    }
    SearchIndexEdit edit(database);
    if (changes.FieldCount() > 0)
        UpdateKatalogRecord(database, OpenedAssemblyFields, oldKey.Values(), changes, nullptr);
    if (newKey != oldKey) {
        database.UpdateRecord(u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, oldKey.Values(),
                              {{u"I_TIFFNAME"_s, newKey.number}, {u"I_VER"_s, newKey.version}}, nullptr);
        MoveDocumentLinks(database, {u"D_KVARI"_s, u"D_KVER"_s}, oldKey, newKey);
        MoveAssemblyReferences(database, oldKey, newKey);
    }
    edit.End();
}

void TKnotenDaten::DeleteReferences(TVakDbsBase &database)
{
    const VersionedKey assembly = GetSavedKey();
    // Finds the uses of this assembly in others; the second call finds its own contents by K_VARI
    // and K_VER. Both spare the header, which Delete removes.
    DeleteRowsOf(database, OpenedAssemblyFields, assembly);
    database.DeleteRecordsWithTexts(u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, assembly.Values());
    DeleteRowsOf(database, {u"K_VARI"_s, u"K_VER"_s}, assembly);
    DeleteAssemblyData(database, assembly);
}
