/*
 * Finds the circuit diagrams linked with assemblies, and their titles and texts, in the catalogue
 * database. The way from an assembly to the structure runs through three tables: EMECHLINK gives
 * the diagrams, ESCHEMAENTRY their entries, and ESTRUCT the places that show an entry. The display
 * filter is applied to entries and places but not to the links, so a diagram can be linked and
 * still have nothing to show. TEDocuSchematic keeps the data version and the texts of one diagram,
 * which SetSchema resets together. TEDocuPosition holds just keys and keeps no record that it has
 * read.
 */
#include "catalog/schematics.h"

#include "base/translation.h"
#include "db/record_filter.h"

namespace
{
// Each language of a diagram has a row of its own, so the same entry comes once.
QList<VersionedKey> ReadVisibleEntries(TVakDbs &database, const VersionedKey &schema)
{
    TVakRecords rows;
    database.GetRecords(rows, u"ESCHEMAENTRY"_s, {u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s}, schema.Values());
    // The filter gets whole rows, so it has to run before they are reduced to keys. An entry stays
    // if at least one of its language rows passes.
    ApplyDisplayFilter(database, u"ESCHEMAENTRY"_s, rows);
    QList<VersionedKey> entries;
    for (const TVakRecord &row : rows) {
        const VersionedKey entry = row.GetKey(u"EH_SCHEMAENTRY"_s, u"EH_SCHEMAENTRYVER"_s);
        if (!entries.contains(entry))
            entries << entry;
    }
    return entries;
}

// The rows of the structure that show the entry.
TVakRecords ReadVisiblePlaces(TVakDbs &database, const VersionedKey &entry)
{
    TVakRecords rows;
    database.GetRecords(rows, u"ESTRUCT"_s, {u"ES_DESTSCHEMAENTRY"_s, u"ES_DESTSCHEMAENTRYVER"_s}, entry.Values());
    ApplyDisplayFilter(database, u"ESTRUCT"_s, rows);
    return rows;
}

QList<VersionedKey> ReadLinkedSchematics(TVakDbs &database, const TNavigationPath &path)
{
    QList<VersionedKey> schematics;
    // Diagrams come in the order of the path, and one linked at several steps keeps its first
    // place.
    for (const TModuleId &step : path) {
        TVakRecords links;
        database.GetRecords(links, u"EMECHLINK"_s, {u"EM_KVARI"_s, u"EM_KVER"_s}, step.module.Values());
        for (const TVakRecord &link : links) {
            const VersionedKey schema = link.GetKey(u"EM_SCHEMA"_s, u"EM_SCHEMAVER"_s);
            if (!schematics.contains(schema))
                schematics << schema;
        }
    }
    return schematics;
}
} // namespace

bool IsEDocuSupported(TVakConfig &config)
{
    return config.GetDataBaseVersion() >= 4.8;
}

bool HasSchematicTexts(TVakConfig &config)
{
    // A database of version 5.0 supports diagrams but fails this test; SetSchema then leaves the
    // data version at 0.
    return config.GetDataBaseVersion() >= 5.6;
}

void TEDocuPosition::SetToEntry(const VersionedKey &node, const QString &runningNumber)
{
    m_isEntry = true;
    m_node = node;
    m_runningNumber = runningNumber;
}

void TEDocuPosition::SetToNode(const VersionedKey &node)
{
    // Passing an empty running number clears that of an earlier entry; otherwise two positions at
    // the same node would compare as different.
    SetToEntry(node, {});
    m_isEntry = false;
}

void TEDocuPosition::SetPosition(const VersionedKey &node, const QString &runningNumber)
{
    SetToEntry(node, runningNumber);
    m_isEntry = !runningNumber.isEmpty();
}

bool TEDocuPosition::ReadRecord(TVakDbs &database, TVakRecord &record) const
{
    // An entry is the row inside its node, found by ES_KEY and the running number. A node is found
    // by a row that leads to it, through ES_KEYDEST.
    if (m_isEntry) {
        return database.GetRecord(record, u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s, u"ES_LFDNR"_s},
                                  m_node.Values() << m_runningNumber);
    }
    return database.GetRecord(record, u"ESTRUCT"_s, {u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s}, m_node.Values());
}

bool TEDocuPosition::Exists(TVakDbs &database) const
{
    TVakRecord record;
    // The root counts as existing without a look at the table.
    return IsRoot() || ReadRecord(database, record);
}

QString TEDocuPosition::GetTitle(TVakDbs &database, const QString &language) const
{
    if (IsRoot())
        return TranslateWideText(u"!!Alle Schaltpläne"_s, language);
    TVakRecord record;
    if (!ReadRecord(database, record))
        return {};
    return database.GetFieldLanguageText(u"ESTRUCT"_s, u"ES_TITLE"_s, language, record.Value(u"ES_TITLE"_s), true);
}

void TEDocuSchematic::SetSchema(TVakDbs &database, const VersionedKey &schema)
{
    m_database = &database;
    m_schema = schema;
    // Text ids are looked up per diagram, so texts kept for the previous one must not survive the
    // change.
    m_texts.clear();
    // Stays 0 when there is no table of texts or no head row, which makes TranslateText return its
    // argument as it is.
    m_dataVersion = 0;
    TVakRecord head;
    if (HasSchematicTexts(database.GetConfig()) &&
        database.GetRecord(head, u"ESCHEMAHEAD"_s, {u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s}, schema.Values()))
        m_dataVersion = int(head.FieldByName(u"EH_DATAVER"_s, true).GetAsInt64());
}

QString TEDocuSchematic::TranslateText(const QString &textId, const QString &language)
{
    constexpr int firstWithTextIds = 2;
    constexpr int mostKept = 100;
    if (m_dataVersion < firstWithTextIds)
        return textId;
    // Has to come before the lookup, because clearing would invalidate the iterator. The 101st
    // text still goes in; the next call then empties the table, even if it asks for a text that
    // was kept.
    if (m_texts.size() > mostKept)
        m_texts.clear();
    auto texts = m_texts.find(textId);
    if (texts == m_texts.end()) {
        // Inserted before the rows are read, so that an id without rows is remembered as empty and
        // not queried again.
        texts = m_texts.insert(textId, {});
        TVakRecords rows;
        m_database->GetRecords(rows, u"ETRANS"_s, {u"ET_SCHEMA"_s, u"ET_SCHEMAVER"_s, u"ET_TEXTID"_s},
                               m_schema.Values() << textId);
        for (const TVakRecord &row : rows)
            texts->SetText(row.Value(u"ET_LANG"_s), row.Value(u"ET_TEXT"_s));
    }
    // The fallback is applied on each call and not stored, so one kept text serves requests in
    // different languages.
    return texts->GetTextWithFallback(language, m_database->GetConfig().GetLanguagesFallback());
}

QString TEDocuSchematic::GetSchematicTitle(const QString &language, const TNavigationPath *path)
{
    TVakRecord head;
    if (m_database->GetRecord(head, u"ESCHEMAHEAD"_s, {u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s}, m_schema.Values())) {
        if (const QString title = TranslateText(head.Value(u"EH_TITLE"_s), language); !title.isEmpty())
            return title;
    }
    // Stays empty without a path and is then not consulted. With a path whose assemblies have no
    // links it is empty too, but then each entry is skipped and the title is empty.
    QList<VersionedKey> reachable; // entries, each with all its places
    for (const VersionedKey &schema : path ? ReadLinkedSchematics(*m_database, *path) : QList<VersionedKey>())
        reachable << ReadVisibleEntries(*m_database, schema);
    for (const VersionedKey &entry : ReadVisibleEntries(*m_database, m_schema)) {
        if (path && !reachable.contains(entry))
            continue;
        const TVakRecords places = ReadVisiblePlaces(*m_database, entry);
        for (const TVakRecord &place : places) {
            const QString title = m_database->GetFieldLanguageText(u"ESTRUCT"_s, u"ES_TITLE"_s, language,
                                                                   place.Value(u"ES_TITLE"_s), true);
            if (!title.isEmpty())
                return title;
        }
    }
    return {};
}

QString TEDocuSchematic::GetSheetText(const QString &field, const QString &sheet, const QString &language)
{
    TVakRecord row;
    const bool found = m_database->GetRecord(row, u"ESHEET"_s, {u"ES_SCHEMA"_s, u"ES_SCHEMAVER"_s, u"ES_SHEET"_s},
                                             m_schema.Values() << sheet);
    return found ? TranslateText(row.Value(field), language) : QString();
}

QString TEDocuSchematic::GetSheetName(const QString &sheet, const QString &language)
{
    return GetSheetText(u"ES_NAME"_s, sheet, language);
}

QString TEDocuSchematic::GetSheetTitle(const QString &sheet, const QString &language)
{
    return GetSheetText(u"ES_TITLE"_s, sheet, language);
}

bool FindItemMainPosition(TVakDbs &database, const TEDocuFromMechanikLink &item, QString &sheet, QString &id)
{
    TVakRecord row;
    // The outputs are left untouched when the type or id is empty or there is no row. A row with
    // an empty sheet or id does overwrite them, although the result is false.
    if (item.itemType.isEmpty() || item.itemId.isEmpty() ||
        !database.GetRecord(row, u"EITEMS"_s, {u"EI_SCHEMA"_s, u"EI_SCHEMAVER"_s, u"EI_ITEMTYPE"_s, u"EI_ITEMID"_s},
                            item.schema.Values() << item.itemType << item.itemId))
        return false;
    sheet = row.Value(u"EI_MAINSHEET"_s);
    id = row.Value(u"EI_MAINID"_s);
    return !sheet.isEmpty() && !id.isEmpty();
}

QList<VersionedKey> GetPathSchematics(TVakDbs &database, const TNavigationPath &path)
{
    QList<VersionedKey> schematics = ReadLinkedSchematics(database, path);
    // Keeps the order of the remaining diagrams. One without visible entries goes as well, since
    // none_of is true for an empty list.
    schematics.removeIf([&](const VersionedKey &schema) {
        const QList<VersionedKey> entries = ReadVisibleEntries(database, schema);
        return std::none_of(entries.begin(), entries.end(),
                            [&](const VersionedKey &entry) { return ReadVisiblePlaces(database, entry).Count() > 0; });
    });
    return schematics;
}
