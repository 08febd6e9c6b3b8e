/*
 * Makes columns from the database description, reads query rows into records and puts the rows of
 * a parts list in order. ReadPartsList fetches the rows together with the key of their level and
 * hands both to SortPartsList. That sorts by place first and then, when the level names another
 * sort field, by the displayed texts of that field.
 */
#include "db/parts_list_rows.h"

#include "db/sequence_list.h"

void FillStuecklistenFelderFromTable(TStuecklistenFelder &columns, const QString &table, TVakConfig &config)
{
    // Cleared before the lookup, so an unknown table leaves no columns instead of the former ones.
    columns.Clear();
    const auto description = config.GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return;
    const QStringList languages = config.GetCaptionLanguages();
    const QStringList fallbackLanguages = config.GetLanguagesFallback();
    for (const TVakDataBaseField &field : described->fields) {
        // Blobs get no column, so an index into columns is not an index into the described fields.
        if (field.GetFieldType() == dtBlob)
            continue;
        auto column = std::make_unique<TStuecklistenFeld>(table + u'.' + field.GetName());
        field.FillDisplayTexts(column->Text, languages, fallbackLanguages);
        column->Breite = field.GetSize();
        column->multiLanguage = field.MehrSprachig;
        if (field.MehrSprachig)
            column->Sprache = config.GetDataBaseLanguage();
        columns.AddFeld(std::move(column));
    }
}

void ReadPartsListRowIntoRecord(TVakDbsBase &database, DbQuery query, const QString &table, TVakRecord &record,
                                const TStuecklistenFelder &columns)
{
    record.Clear();
    for (int i = 0; i < columns.Count(); ++i) {
        const TStuecklistenFeld &column = columns.GetFeld(i);
        // i is also the index in the query, so columns of other tables are passed over but still
        // counted. With A.X, B.Y, A.Z and table A, the values 0 and 2 are read.
        if (column.GetTableName() == table)
            record.SetValue(column.GetFieldName(), database.GetFieldValueByIndex(query, i));
    }
}

void SortEntriesByPlace(TVakDbsBase &database, TVakRecords &rows)
{
    const QStringList fields =
        DbVersionAtLeast46(database) ? QStringList{u"K_SEQNR"_s, u"K_LFDNR"_s} : QStringList{u"K_LFDNR"_s};
    rows.SortByFieldKinds(fields, {feAutomatic, feAutomatic});
}

QStringList SortPartsList(TVakDbs &database, const QString &level, TVakRecords &rows)
{
    SortEntriesByPlace(database, rows);
    const auto types = database.GetConfig().GetStuecklistenDescription();
    const TEbenenDaten *type = types->GetEbene(level);
    const QString place = DbVersionAtLeast46(database) ? u"K_SEQNR"_s : u"K_LFDNR"_s;
    QStringList texts;
    // The rows already stand by place, so no second sort is needed here. When place is K_SEQNR,
    // "KATALOG.K_SEQNR" ends here, while "KATALOG.K_LFDNR" goes on to the sort by text.
    if (!type || type->SortFeld.isEmpty() || type->SortFeld == "KATALOG."_L1 + place) {
        for (const TVakRecord &row : rows)
            texts << row.ValueOrEmpty(place);
        return texts;
    }

    TStuecklistenFelder column;
    column.AddFeld(std::make_unique<TStuecklistenFeld>(type->SortFeld));
    database.GetConfig().ApplyDataBaseDescription(column);
    const QString language = database.GetConfig().GetDataBaseLanguage();
    // One text for each row at the same index, which the sort below relies on; value(0) gives an
    // empty one when no text comes back.
    for (const TVakRecord &row : rows)
        texts << database
                     .FillStuecklistenZeileTexts(column,
                                                 {.assembly = row.GetKey(u"K_VARI"_s, u"K_VER"_s),
                                                  .lfdNr = row.ValueOrEmpty(u"K_LFDNR"_s),
                                                  .katalog = &row},
                                                 {}, language, true)
                     .value(0);
    const SortColumn byText = {.type = feAutomatic};
    TVakRecords sorted;
    QStringList sortedTexts;
    // The sort yields row numbers, so records and texts can be picked in the same order: texts
    // "b", "a" give 1, 0. Records are moved out of rows, which is replaced as a whole afterwards.
    for (const int row : SortedOrder(rows.Count(), {&byText, 1}, [&](int row, int) { return texts.at(row); })) {
        sorted.Add(std::move(rows.GetRecord(row)));
        sortedTexts << texts.at(row);
    }
    rows = std::move(sorted);
    return sortedTexts;
}

TVakRecords ReadPartsList(TVakDbs &database, const VersionedKey &assembly, TEbenenDaten &level)
{
    QString levelKey;
    TVakRecords records;
    database.ReadStuecklisteRecords(levelKey, records, true, false, assembly);
    const auto levels = database.GetConfig().GetStuecklistenDescription();
    // Without a description for the key, level keeps what the caller had in it.
    if (const TEbenenDaten *found = levels->GetEbene(levelKey))
        level = *found;
    SortPartsList(database, levelKey, records);
    return records;
}
