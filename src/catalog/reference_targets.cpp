#include "catalog/reference_targets.h"

#include "db/catalogue_selects.h"

namespace
{
// The ids of the diagram's texts that are the designation, alone or with an addition behind a blank.
QStringList FindDesignations(TVakDbs &database, const VersionedKey &schema, const QString &reference)
{
    const QStringList fields = {u"ET_SCHEMA"_s, u"ET_SCHEMAVER"_s, u"ET_TEXT"_s};
    TVakRecords texts, exact;
    // This read takes "*" for any ending.
    database.GetRecordsMax(texts, u"ETRANS"_s, fields, schema.Values() << reference + u" *"_s, 0);
    database.GetRecords(exact, u"ETRANS"_s, fields, schema.Values() << reference);
    texts.AppendCopies(exact);
    QStringList ids;
    for (const TVakRecord &text : texts)
        ids << text.Value(u"ET_TEXTID"_s);
    ids.removeDuplicates(); // one row a language
    return ids;
}
} // namespace

bool IsElectricalReference(const QString &reference)
{
    return reference.startsWith(u'-') || reference.startsWith(u'=');
}

QString NormalizeFunctionNumber(const QString &reference)
{
    const qsizetype slash = reference.indexOf(u'/');
    if (slash < 1)
        return reference;
    const QString suffix = reference.mid(slash + 1).trimmed();
    return reference.left(slash).trimmed() + u" / "_s + (suffix.size() == 1 ? u"0"_s : QString()) + suffix;
}

TVakRecords FindAssembliesByFunction(TVakDbs &database, const VersionedKey &assembly, const QString &reference)
{
    static const QRegularExpression functionNumber(u"[0-9]{2}\\.[0-9]{2}\\.[0-9]{2}"_s);
    const QString table = u"KATALOG"_s;
    TVakRecords found;
    TVakRecord header;
    if (IsElectricalReference(reference) || !functionNumber.match(reference).hasMatch() ||
        !database.ReadBaugruppenKopf(header, assembly))
        return found;
    TSqlDbsSelect select;
    select.SetMainTable(table);
    select.where.AddFieldCompare({}, table, u"K_SACH"_s, u"="_s, table, u"K_VARI"_s);
    select.where.AddFieldCompare(u"and"_s, table, u"K_SVER"_s, u"="_s, table, u"K_VER"_s);
    select.where.AddValueCompare(u"and"_s, table, u"K_VER"_s, u"="_s, assembly.version);
    select.where.AddValueCompare(u"and"_s, table, u"K_FUNKTION"_s, u"like"_s,
                                 NormalizeFunctionNumber(reference) + u'*');
    const OpenQuery query(database, database.OpenSqlSelect(select));
    database.FetchAllRecords(query, found);
    return found;
}

TEDocuFromMechanikLinks FindLinkedItems(TVakDbs &database, const QString &reference, const TNavigationPath &path)
{
    TEDocuFromMechanikLinks items;
    if (!HasSchematicTexts(database.GetConfig()))
        return items;
    const QString itemType = u"I"_s;
    for (const VersionedKey &schema : GetPathSchematics(database, path)) {
        for (const QString &textId : FindDesignations(database, schema, reference)) {
            TVakRecords rows;
            database.GetRecords(rows, u"EITEMS"_s,
                                {u"EI_SCHEMA"_s, u"EI_SCHEMAVER"_s, u"EI_ITEMTYPE"_s, u"EI_NODECAPTION"_s},
                                schema.Values() << itemType << textId);
            for (const TVakRecord &row : rows)
                items << TEDocuFromMechanikLink{schema, itemType, row.Value(u"EI_ITEMID"_s)};
        }
    }
    return items;
}
