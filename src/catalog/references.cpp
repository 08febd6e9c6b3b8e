#include "catalog/references.h"

namespace
{
struct Reference {
    QString table;
    QString numberField;
    QString versionField;
    // Where the table names other things too.
    QString typeField = {};
    QString type = {};
    // The rows say something of the assembly or part, and go with it.
    bool belongsToIt = false;
    // A row that has the new number already counts, as from a price list that came before the part got it.
    bool isReplaced = false;

    QStringList Fields() const
    {
        QStringList fields = {numberField, versionField};
        return typeField.isEmpty() ? fields : fields << typeField;
    }
    QStringList Values(const VersionedKey &key) const
    {
        return typeField.isEmpty() ? key.Values() : key.Values() << type;
    }
};

const std::vector<Reference> assemblyReferences = {
    {u"STRUKT"_s, u"S_KVARI"_s, u"S_KVER"_s, u"S_TYP"_s, u"K"_s},
    {u"NOTIZ"_s, u"N_KVARI"_s, u"N_KVER"_s, u"N_TYP"_s, u"S"_s, true},
    {u"CUSTPROP"_s, u"C_KVARI"_s, u"C_KVER"_s},
    {u"S_CHAIN"_s, u"SC_VARI"_s, u"SC_VER"_s},
    {u"EMECHLINK"_s, u"EM_KVARI"_s, u"EM_KVER"_s},
    {u"TREEID"_s, u"T_VARI"_s, u"T_VER"_s},
    {u"U_PRODUCTS"_s, u"P_MODNO"_s, u"P_MODVER"_s},
    {u"U_SERNO"_s, u"U_MODNO"_s, u"U_MODVER"_s},
};

const std::vector<Reference> partReferences = {
    {.table = u"PREISE"_s,
     .numberField = u"P_MATNR"_s,
     .versionField = u"P_MVER"_s,
     .belongsToIt = true,
     .isReplaced = true},
    {u"NOTIZ"_s, u"N_KVARI"_s, u"N_KVER"_s, u"N_TYP"_s, u"M"_s, true},
    {u"CUSTPROP"_s, u"C_MATNR"_s, u"C_MVER"_s},
    {u"S_CHAIN"_s, u"SC_MATNR"_s, u"SC_MVER"_s},
    {u"HISTORY"_s, u"H_MATNR_A"_s, u"H_MVER_A"_s},
    {u"HISTORY"_s, u"H_MATNR_N"_s, u"H_MVER_N"_s},
    {u"EPARTS"_s, u"EP_LINKPARTNO"_s, u"EP_LINKPARTNOVER"_s},
};

const std::vector<Reference> drawingReferences = {{u"WEBPOOL"_s, u"WP_IMAGES"_s, u"WP_VER"_s}};

const std::vector<Reference> chapterReferences = {
    {u"KAPITEL"_s, u"K_KNOTEN"_s, u"K_KNVER"_s},
    {u"KAPITEL"_s, u"K_VKNOTEN"_s, u"K_VKNVER"_s},
    {u"STRUKT"_s, u"S_KVARI"_s, u"S_KVER"_s, u"S_TYP"_s, u"D"_s},
};

const std::vector<Reference> schematicReferences = {
    {u"ESTRUCT"_s, u"ES_KEY"_s, u"ES_KEYVER"_s},
    {u"ESTRUCT"_s, u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s},
    {u"STRUKT"_s, u"S_KVARI"_s, u"S_KVER"_s, u"S_TYP"_s, u"E"_s},
};

const std::vector<Reference> &ReferencesTo(MachineDocument kind)
{
    return kind == MachineDocument::Chapter ? chapterReferences : schematicReferences;
}

// Whether rows beside those that move have the new number. Where the database does not tell capitals apart, a number of
// which only these were corrected finds the very rows that move.
bool IsTaken(TVakDbsBase &database, const QString &table, const QStringList &fields, const QStringList &from,
             const QStringList &to)
{
    return database.RecordExists(table, fields, to) && !database.RecordExists(table, fields + fields, from + to);
}

// One by one: some have their place already. What stays with the former number would belong to the next one that gets
// it.
void MoveSingleRows(TVakDbsBase &database, const Reference &reference, const QStringList &primaryKey,
                    const VersionedKey &from, const VersionedKey &to)
{
    TVakRecords rows;
    database.GetRecordsWithoutBlobs(rows, reference.table, reference.Fields(), reference.Values(from), false);
    for (const TVakRecord &row : rows) {
        TVakRecord moved = row;
        moved.SetKey(reference.numberField, reference.versionField, to);
        const QStringList former = row.GetValueList(primaryKey);
        if (!database.RecordExists(reference.table, primaryKey, moved.GetValueList(primaryKey)))
            database.UpdateRecord(reference.table, primaryKey, former,
                                  {{reference.numberField, to.number}, {reference.versionField, to.version}}, nullptr);
        else if (reference.isReplaced)
            database.DeleteRecordsWithTexts(reference.table, primaryKey, former);
    }
}

void MoveReferences(TVakDbsBase &database, const std::vector<Reference> &references, const VersionedKey &from,
                    const VersionedKey &to)
{
    for (const Reference &reference : references) {
        if (!database.DbFieldExists(reference.table, reference.numberField))
            continue;
        const QStringList fields = reference.Fields();
        const QStringList primaryKey =
            database.GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(reference.table);
        if (primaryKey.contains(reference.numberField) &&
            IsTaken(database, reference.table, fields, reference.Values(from), reference.Values(to)))
            MoveSingleRows(database, reference, primaryKey, from, to);
        else
            database.UpdateRecord(reference.table, fields, reference.Values(from),
                                  {{fields[0], to.number}, {fields[1], to.version}}, nullptr);
    }
}

void DeleteWhatBelongsTo(TVakDbsBase &database, const std::vector<Reference> &references, const VersionedKey &key)
{
    for (const Reference &reference : references) {
        if (reference.belongsToIt && database.DbFieldExists(reference.table, reference.numberField))
            database.DeleteRecordsWithTexts(reference.table, reference.Fields(), reference.Values(key));
    }
}
} // namespace

void MoveDocumentLinks(TVakDbsBase &database, const QStringList &ownerFields, const VersionedKey &from,
                       const VersionedKey &to)
{
    if (IsTaken(database, u"DOKULINK"_s, ownerFields, from.Values(), to.Values()))
        database.DeleteRecordsWithTexts(u"DOKULINK"_s, ownerFields, to.Values());
    database.UpdateRecord(u"DOKULINK"_s, ownerFields, from.Values(),
                          {{ownerFields[0], to.number}, {ownerFields[1], to.version}}, nullptr);
}

void MoveAssemblyReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to)
{
    MoveReferences(database, assemblyReferences, from, to);
}

void MovePartReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to)
{
    MoveReferences(database, partReferences, from, to);
}

bool CanMoveMachineDocument(TVakDbsBase &database, MachineDocument kind, const VersionedKey &from,
                            const VersionedKey &to)
{
    bool isUsed = false;
    for (const Reference &reference : ReferencesTo(kind)) {
        if (reference.table == StructureTable || !database.DbFieldExists(reference.table, reference.versionField))
            continue;
        const QStringList fields = reference.Fields();
        if (IsTaken(database, reference.table, fields, reference.Values(from), reference.Values(to)) ||
            !database.ValueFitsField(to.number, reference.table, reference.numberField))
            return false;
        isUsed = isUsed || database.RecordExists(reference.table, fields, reference.Values(from));
    }
    return isUsed;
}

bool MoveMachineDocument(TVakDbsBase &database, MachineDocument kind, const VersionedKey &from, const VersionedKey &to)
{
    if (!CanMoveMachineDocument(database, kind, from, to))
        return false;
    MoveReferences(database, ReferencesTo(kind), from, to);
    return true;
}

void DeletePartData(TVakDbsBase &database, const VersionedKey &part)
{
    DeleteWhatBelongsTo(database, partReferences, part);
}

void DeleteAssemblyData(TVakDbsBase &database, const VersionedKey &assembly)
{
    DeleteWhatBelongsTo(database, assemblyReferences, assembly);
}

void MoveDrawingReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to)
{
    MoveReferences(database, drawingReferences, from, to);
}
