/*
 * Turns entries into rows of the structure table and their names into rows of the text table,
 * touching only what changed. The root texts and the old rows are read first, because Write looks
 * up both. New rows and most new texts gather in memory and go out in batches, so Flush must be
 * called after the last entry; changed rows are updated at once. Old rows that Write meets are
 * taken out of m_oldRows, and what remains there at the end has no entry any more. OnWarnings must
 * be set before use, as it is called even with an empty list.
 */
#include "catalog/structure_writer.h"

#include "db/edit_fields.h"
#include "db/model/sql_select.h"
#include "imaging/named_pictures.h"

#include <QBuffer>

namespace
{
const QString textField = u"STRUKT.S_TEXT"_s;
const QStringList keyFields = {u"S_KNOTEN"_s, u"S_VER"_s, u"S_LFDNR"_s};

bool HasSharedTexts(TVakDbs &database)
{
    return database.GetConfig().GetDataBaseVersion() >= 5.4;
}
} // namespace

void StructureWriter::WriteRootIcons()
{
    try {
        DbTransaction transaction(m_database);
        for (const StructureEntryType &type : GetStructureEntryTypes()) {
            QBuffer picture;
            picture.open(QIODevice::ReadWrite);
            SaveNamedPictureToStream(type.picture, picture);
            // Saving leaves the position behind the data, and the blob is read from the current
            // position.
            picture.seek(0);
            m_database.DeleteRecords(u"ICONS"_s, {u"I_ICON"_s}, {type.icon});
            m_database.InsertRecord(u"ICONS"_s, {{u"I_ICON"_s, type.icon}}, nullptr);
            m_database.WriteBlobFromStream(u"ICONS"_s, {u"I_ICON"_s}, {type.icon}, u"I_DATA"_s, picture, nullptr);
        }
        transaction.Commit();
    } catch (const std::exception &e) {
        qWarning("The icons of the structure stay as they were: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

void StructureWriter::WriteRootTexts()
{
    QStringList warnings;
    for (const StructureEntryType &type : GetStructureEntryTypes()) {
        TVakMultiSprache &texts = m_typeTexts[type.textId];
        m_database.GetConfig().ReadMultiSprache(type.textKey, texts, type.text);
        // Without shared texts nothing is stored here; StoreTexts later takes the texts from
        // m_typeTexts for each entry of the kind.
        if (!HasSharedTexts(m_database))
            continue;
        // What people have translated counts more than the program's own text.
        TVakMultiSprache stored;
        // Translations in the database only count while the configuration has no text of its own
        // for this kind.
        if (!m_database.GetConfig().KeyExists(type.textKey) && m_database.ReadMultiSpracheByTextId(stored, type.textId))
            texts.MergeNonEmptyTexts(stored);
        texts.SetTextId(type.textId);
        m_sharedTexts[type.textId] = m_database.StoreMultiSprache(textField, {}, {}, texts, &warnings);
    }
    OnWarnings(warnings);
}

void StructureWriter::ReadOldRows()
{
    TVakRecords rows;
    m_database.GetAllRecords(rows, StructureTable);
    for (const TVakRecord &row : rows)
        m_oldRows.insert(row.GetValueList(keyFields), row);
}

TVakRecord StructureWriter::MakeRow(const TStructurCreatorNodeObject &entry) const
{
    TVakRecord row = {{u"S_KNOTEN"_s, entry.node},
                      {u"S_VER"_s, {}},
                      {u"S_LFDNR"_s, entry.number},
                      {u"S_VKNOTEN"_s, entry.opens},
                      {u"S_VVER"_s, {}},
                      {u"S_TYP"_s, entry.type},
                      {u"S_KVARI"_s, entry.start.number},
                      {u"S_KVER"_s, entry.start.version},
                      {u"S_ICON"_s, entry.icon}};
    const auto description = m_database.GetConfig().GetDataBaseDescription();
    // These come after the fixed fields and can replace them. Fields that the table lacks are left
    // out. S_TEXT is set last by Write, since its number is known only once the texts are stored.
    for (const auto &[field, value] : entry.extraFields) {
        if (!description->FindField(StructureTable, field))
            continue;
        QString stored = value;
        for (const DbFieldMapping &mapping : m_mappings) {
            if (mapping.DestDBField == field)
                stored = FitCharCase(stored, mapping.CharCase);
        }
        row.SetValue(field, stored);
    }
    return row;
}

void StructureWriter::Write(const TStructurCreatorNodeObject &entry)
{
    constexpr int rowsAtOnce = 1000;
    TVakRecord row = MakeRow(entry);
    const QStringList key = row.GetValueList(keyFields);
    const auto found = m_oldRows.constFind(key);
    if (found == m_oldRows.constEnd()) {
        row.SetValue(u"S_TEXT"_s, StoreTexts(entry, {}));
        m_newRows.Add(std::move(row));
        // Counts structure rows alone, but the texts waiting with them go out at the same time.
        if (m_newRows.Count() >= rowsAtOnce)
            Flush();
        return;
    }
    // A copy, because the iterator is no longer valid once the row is erased, and the old values
    // are still needed for the text number and the comparison.
    const TVakRecord old = *found;
    m_oldRows.erase(found);
    // The texts are stored even if the row turns out to be unchanged, as a new wording can keep
    // its old number.
    row.SetValue(u"S_TEXT"_s, StoreTexts(entry, old.ValueOrEmpty(u"S_TEXT"_s)));
    if (old.CompareValues(row, {}, true, true))
        return;
    QStringList warnings;
    m_database.UpdateRecord(StructureTable, keyFields, key, row, &warnings);
    OnWarnings(warnings);
}

void StructureWriter::Flush()
{
    // Texts go first, so the rows inserted after them find the numbers they refer to.
    Insert(TextTable, m_newTexts);
    Insert(StructureTable, m_newRows);
}

void StructureWriter::Insert(const QString &table, TVakRecords &rows)
{
    QStringList warnings;
    if (rows.Count() > 0)
        m_database.InsertRecords(table, rows, &warnings);
    rows.Clear();
    OnWarnings(warnings);
}

QString StructureWriter::StoreTexts(const TStructurCreatorNodeObject &entry, const QString &oldNumber)
{
    const QString &id = entry.texts.GetTextId();
    const bool isShared = HasSharedTexts(m_database) && !id.isEmpty();
    const auto known = m_sharedTexts.constFind(id);
    // An entry that has a different old number does not stop here, but has its texts stored under
    // the shared id below.
    if (isShared && known != m_sharedTexts.constEnd() && (oldNumber.isEmpty() || oldNumber == *known))
        return *known;
    const auto ofType = m_typeTexts.find(id);
    const bool isOfType = !HasSharedTexts(m_database) && ofType != m_typeTexts.end();
    const TVakMultiSprache &texts = isOfType ? ofType->second : entry.texts;
    // Only texts without an old number and without a shared id can be batched: nothing has to be
    // looked up or replaced for them.
    if (oldNumber.isEmpty() && !isShared)
        return AddTexts(texts, entry.opens);
    QStringList warnings;
    const QString number =
        m_database.StoreMultiSprache(textField, NewTextNumber(entry.opens), oldNumber, texts, &warnings);
    // Later entries with the same id return this number without storing the texts again.
    if (isShared)
        m_sharedTexts[id] = number;
    OnWarnings(warnings);
    return number;
}

// Writes them in batches, which StoreMultiSprache cannot.
QString StructureWriter::AddTexts(const TVakMultiSprache &texts, const QString &node)
{
    // An entry without any text gets an empty number and uses up none.
    if (texts.AllTextsEmpty())
        return {};
    const QString number = NewTextNumber(node);
    for (const QString &language : texts.GetLanguages()) {
        TVakRecord row = {{u"S_FELD"_s, textField},
                          {u"S_SPRACH"_s, language},
                          {u"S_TEXTNR"_s, number},
                          {u"S_BENENN"_s, texts.GetText(language)}};
        // On such databases only texts without an id come here, so the field stays empty.
        if (HasSharedTexts(m_database))
            row.SetValue(u"S_TEXTID"_s, {});
        m_newTexts.Add(std::move(row));
    }
    return number;
}

// That of the node in each structure. Else updates would give the names of other machines to media that have only some.
QString StructureWriter::NewTextNumber(const QString &node)
{
    // Read once, at the first new text. From then on the set also holds the numbers of texts that
    // still wait in m_newTexts, which a query would not find.
    if (!m_textNumbers) {
        m_textNumbers.emplace();
        TSqlSelect select;
        select.SetMainTable(TextTable);
        select.fields.AddField(TextTable, u"S_TEXTNR"_s);
        select.where.AddValueCompare({}, TextTable, u"S_FELD"_s, u"="_s, textField);
        const OpenQuery query(m_database, m_database.OpenSqlSelect(select));
        for (; !m_database.IsEof(query); m_database.NextRecord(query))
            m_textNumbers->insert(m_database.GetFieldValueByIndex(query, 0));
    }
    QString number = node;
    // The node's name is taken if it is free. Otherwise the counter goes on from its last value:
    // with "1" taken, the next number is "2".
    while (number.isEmpty() || m_textNumbers->contains(number))
        number = QString::number(++m_lastTextNumber);
    m_textNumbers->insert(number);
    return number;
}
