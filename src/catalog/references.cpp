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
};

const std::vector<Reference> assemblyReferences = {
    {u"STRUKT"_s, u"S_KVARI"_s, u"S_KVER"_s, u"S_TYP"_s, u"K"_s},
    {u"NOTIZ"_s, u"N_KVARI"_s, u"N_KVER"_s, u"N_TYP"_s, u"S"_s},
    {u"CUSTPROP"_s, u"C_KVARI"_s, u"C_KVER"_s},
    {u"S_CHAIN"_s, u"SC_VARI"_s, u"SC_VER"_s},
    {u"EMECHLINK"_s, u"EM_KVARI"_s, u"EM_KVER"_s},
    {u"TREEID"_s, u"T_VARI"_s, u"T_VER"_s},
    {u"U_PRODUCTS"_s, u"P_MODNO"_s, u"P_MODVER"_s},
    {u"U_SERNO"_s, u"U_MODNO"_s, u"U_MODVER"_s},
};

const std::vector<Reference> partReferences = {
    {u"PREISE"_s, u"P_MATNR"_s, u"P_MVER"_s},
    {u"NOTIZ"_s, u"N_KVARI"_s, u"N_KVER"_s, u"N_TYP"_s, u"M"_s},
    {u"CUSTPROP"_s, u"C_MATNR"_s, u"C_MVER"_s},
    {u"S_CHAIN"_s, u"SC_MATNR"_s, u"SC_MVER"_s},
    {u"HISTORY"_s, u"H_MATNR_A"_s, u"H_MVER_A"_s},
    {u"HISTORY"_s, u"H_MATNR_N"_s, u"H_MVER_N"_s},
    {u"EPARTS"_s, u"EP_LINKPARTNO"_s, u"EP_LINKPARTNOVER"_s},
};

const std::vector<Reference> drawingReferences = {{u"WEBPOOL"_s, u"WP_IMAGES"_s, u"WP_VER"_s}};

void MoveReferences(TVakDbsBase &database, const std::vector<Reference> &references, const VersionedKey &from,
                    const VersionedKey &to)
{
    for (const Reference &reference : references) {
        if (!database.DbFieldExists(reference.table, reference.numberField))
            continue;
        QStringList fields = {reference.numberField, reference.versionField};
        QStringList type;
        if (!reference.typeField.isEmpty()) {
            fields << reference.typeField;
            type << reference.type;
        }
        // Rows with the number in their key may be there already, such as a price list with the part's new number.
        const bool isInKey = database.GetConfig()
                                 .GetDataBaseDescription()
                                 ->GetPrimaryKeyFields(reference.table)
                                 .contains(reference.numberField);
        if (!isInKey || !database.RecordExists(reference.table, fields, to.Values() + type))
            database.UpdateRecord(reference.table, fields, from.Values() + type,
                                  {{fields[0], to.number}, {fields[1], to.version}}, nullptr);
    }
}
} // namespace

void MoveDocumentLinks(TVakDbsBase &database, const QStringList &ownerFields, const VersionedKey &from,
                       const VersionedKey &to)
{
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

void MoveDrawingReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to)
{
    MoveReferences(database, drawingReferences, from, to);
}
