/*
 * Fills the chapter table KAPITEL from a table of document uses: a tree for each documentation
 * language, from chapter "0" over plant, two levels and series down to the document type, which
 * holds the documents. Execute reads the pairs of technical and service information first, because
 * the rows of uses look them up. Rows with the same first four cells form a group; a new group
 * makes GroupRow store the pending entries, clear the old documentation of its series and add the
 * links to it. Links are written at once, document entries wait in their chapters until
 * StoreEntries numbers them by title.
 */
#include "import/documentation_import.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "catalog/chapter_node.h"
#include "db/field_types.h"

namespace
{
const QString chapterTable = u"KAPITEL"_s;
const QString indent(10, u' ');

// Counted from 0. Column 4, between series and type, has no name and is not used by itself, but it
// counts when DocumentRow compares whole rows.
enum UseColumn { PlantColumn, Level1Column, Level2Column, SeriesColumn, TypeColumn = 5, FromColumn, ToColumn };
// One column for each of the 30 document languages follows, in the order of the list below: DE is
// column 8, EN 9, FR 10. Execute therefore asks for 8 + 30 = 38 columns. A new language must go
// where the file has its column, and DE and EN must stay in front as long as they stand in for the
// others.
constexpr int firstDocumentColumn = 8;
// The languages of the documents' columns.
const QStringList documentLanguages = {u"DE"_s, u"EN"_s, u"FR"_s, u"ES"_s, u"IT"_s, u"RU"_s, u"PT"_s, u"NL"_s,
                                       u"DA"_s, u"SV"_s, u"FI"_s, u"NO"_s, u"CS"_s, u"PL"_s, u"SL"_s, u"RO"_s,
                                       u"TR"_s, u"US"_s, u"JA"_s, u"EL"_s, u"HU"_s, u"ET"_s, u"LV"_s, u"LT"_s,
                                       u"SK"_s, u"BG"_s, u"SR"_s, u"HR"_s, u"ZH"_s, u"AR"_s};
// Those that stand in for a missing document.
constexpr int fallbackLanguageCount = 2;

// The place in this list becomes K_SEQNR of the link to the type's chapter: ANL gets 1, SUL gets
// 6. Types that are not in it get 0, and so do links without a type.
const QStringList orderedTypes = {u"ANL"_s, u"SEU"_s, u"TSI"_s, u"BMB"_s, u"PLN"_s, u"SUL"_s};
const QStringList typesWithSerialRange = {u"ANL"_s, u"PLN"_s, u"SEU"_s};

// Files name documents with a suffix that the catalogue does not have: the last "_" and what follows.
QString GetDocumentNumber(const QString &cell)
{
    // "4711_2_DE" becomes "4711_2", a cell without "_" stays whole, and "_DE" becomes empty, which
    // DocumentEntry treats like an empty cell.
    const qsizetype end = cell.lastIndexOf(u'_');
    return end < 0 ? cell : cell.first(end);
}

// Which machines a document is for, behind its title.
QString GetSerialRange(const QStringList &cells)
{
    // An open end gets a default, so a type in the list has a range even if both cells are empty:
    // " (SN 1-9999)". With only an end of 500 it is " (SN 1-500)". The leading blank matters, as
    // the text is appended to the title.
    if (!typesWithSerialRange.contains(cells.at(TypeColumn)))
        return {};
    const QString &from = cells.at(FromColumn);
    const QString &to = cells.at(ToColumn);
    return WideFormatText(u" (SN %s-%s)"_s, {from.isEmpty() ? u"1"_s : from, to.isEmpty() ? u"9999"_s : to});
}

// Documents follow each other by their titles. Only numbers that are too small change.
std::vector<TVakRecord *> NumberByTitle(TVakRecords &entries)
{
    // Pointers into the given entries; they hold only as long as the caller neither adds nor moves
    // any.
    std::vector<TVakRecord *> changed;
    int last = -1;
    const SortColumn byTitle{.type = feAutomatic};
    for (const int i : SortedOrder(entries.Count(), {&byTitle, 1},
                                   [&](int row, int) { return entries.GetRecord(row).ValueOrEmpty(u"K_TEXT"_s); })) {
        TVakRecord &entry = entries.GetRecord(i);
        const int number = entry.ValueOrEmpty(u"K_SEQNR"_s).toInt();
        // Each number is at least one more than that before it, and larger ones stay, so gaps
        // survive. In the order of titles, 0, 0, 0 becomes 0, 1, 2, while 0, 5, 3 becomes 0, 5, 6
        // and only the last entry counts as changed.
        last = std::max(number, last + 1);
        if (number == last)
            continue;
        entry.SetValue(u"K_SEQNR"_s, QString::number(last));
        changed.push_back(&entry);
    }
    return changed;
}
} // namespace

DocumentationImport::DocumentationImport(ImportRun &run, TVisObject &values, const ImportTable &uses,
                                         const ImportTable &serviceInfos, const DocumentationOptions &options)
    : m_run(run), m_database(run.GetDbs()), m_values(values), m_uses(uses), m_serviceInfos(serviceInfos),
      m_options(options), m_languages(m_database.GetConfig().GetDokuLanguages())
{
}

// False when the tables could not be cleared, the run was cancelled or RequireRows does not accept
// the counts; in the last two cases the entries of the last group are not stored.
bool DocumentationImport::Execute()
{
    if (m_options.deletesAllChapters && !m_run.ClearTables({chapterTable}))
        return false;
    // Asked after the clearing and before anything is inserted. DeleteOldDocumentation goes
    // through these languages and not the configured ones, so it also finds entries in languages
    // that are no longer set up.
    for (const OpenQuery query(m_database,
                               m_database.CreateAbfrageSqlString(u"select distinct K_VSPRACH from KAPITEL"_s, {}, {}));
         !m_database.IsEof(query); m_database.NextRecord(query))
        m_storedLanguages << m_database.GetFieldValueByIndex(query, 0);
    m_storedLanguages.removeAll(QString()); // of entries that lead to no chapter
    // Must come before the uses: DocumentEntry needs both the service for a technical number and
    // the set of all service numbers. If a technical number comes twice, the later service
    // replaces the earlier.
    m_run.ReadRows(m_serviceInfos, 2, [this](int, const QStringList &cells) {
        if (m_run.IsBehindTable()) { // perhaps a sum
            // Only remembered here. It becomes an error in DocumentEntry if a use names this
            // number; a sum that no use names does no harm.
            m_missedTechnical << GetDocumentNumber(cells.at(0));
            return false;
        }
        const QString service = GetDocumentNumber(cells.at(1));
        m_serviceOfTechnical.insert(GetDocumentNumber(cells.at(0)), service);
        m_serviceNumbers << service;
        return true;
    });
    const RowCounts uses = m_run.ReadRows(m_uses, firstDocumentColumn + int(documentLanguages.size()),
                                          [this](int row, const QStringList &cells) {
                                              const bool isTaken = DocumentRow(row, cells);
                                              m_run.LogWarnings(m_warnings);
                                              return isTaken;
                                          });
    if (m_run.Cancelled() || !m_run.RequireRows(uses))
        return false;
    // GroupRow stores a group when the next one begins, so the last group is still pending here.
    // The renumbering below reads the chapters from the database and needs these entries there.
    StoreEntries();
    for (const LocalizedKey &chapter : std::as_const(m_mixedChapters))
        RenumberChapter(chapter);
    m_run.LogWarnings(m_warnings);
    return true;
}

// Works in two halves: first everything that can reject the row, then the changes to the database.
// A rejected row thus neither deletes the old documentation of its series nor leaves links behind.
// The result says whether the row was taken; a repeated row is not.
bool DocumentationImport::DocumentRow(int row, const QStringList &cells)
{
    if (!CheckUse(row, cells) || m_rows.contains(cells))
        return false;
    m_rows << cells;
    std::vector<std::pair<QString, TVakRecords>> entries;
    for (const QString &language : m_languages) {
        // DocumentEntryWithFallback relies on this. A language without a column would have the
        // index -1 there, pass for one of the first two and read its number from column 7, the end
        // of the serial range.
        if (!documentLanguages.contains(language))
            continue;
        entries.emplace_back(language, DocumentEntryWithFallback(language, cells));
        // CheckUse could not test these keys, since the chapter for a service information is put
        // together only while the entries are made. Entries without such a chapter have an empty
        // key here.
        for (const TVakRecord &entry : entries.back().second) {
            if (!m_run.CheckKeyFits(chapterTable, {u"K_VKNOTEN"_s}, {entry.ValueOrEmpty(u"K_VKNOTEN"_s)}, row))
                return false;
        }
    }
    // Compared with the row before only, so a group that comes back after another one runs through
    // GroupRow again.
    if (const QStringList group = cells.first(SeriesColumn + 1); group != m_group)
        GroupRow(group);
    const QString &series = cells.at(SeriesColumn);
    const QString &type = cells.at(TypeColumn);
    for (auto &[language, documents] : entries) {
        // Comes before the loop over the documents and does not depend on it: the chapter of the
        // type exists even in a language that has no document in this row.
        EnsureLink(language, {.from = series, .to = series + type, .documentType = type},
                   [&] { return GetTokenText(m_options.documentTypes, type, language); });
        for (TVakRecord &entry : documents) {
            // The entries of one row can belong to different chapters: those of the type and those
            // that hold service information. The key is taken before the entry is moved away.
            const LocalizedKey key{language, {entry.Value(u"K_KNOTEN"_s), {}}};
            Chapter &chapter = GetChapter(key);
            entry.SetValue(u"K_LFDNR"_s, IntToStr5(++chapter.lastNumber));
            chapter.newEntries.Add(std::move(entry));
            m_changedChapters << key;
        }
    }
    return true;
}

bool DocumentationImport::CheckUse(int row, const QStringList &cells)
{
    const QStringList group = cells.first(SeriesColumn + 1);
    // All four cells empty is reported as an empty series, one to three as an incomplete
    // definition. Both reject the row.
    if (const qsizetype missing = group.count(QString()); missing > 0) {
        const QString text = missing == group.size()
                                 ? indent + TranslateWideText(u"!!Leere Baureihe gefunden, Zeile %d"_s)
                                 : TranslateWideText(u"!!Unvollständige Definition der Dokumentenverwendung in Zeile "
                                                     "%d gefunden"_s);
        m_run.Message(WideFormatText(text, {row}), mlWarning);
        return false;
    }
    // Without a type the series would lie in itself.
    if (!m_run.CheckRequiredField(cells.at(TypeColumn), u"!!Dokumentenart"_s, row))
        return false;
    // Cut, they would mean something else.
    const QString &series = cells.at(SeriesColumn);
    const QString &type = cells.at(TypeColumn);
    // Tests each part of the group and also the chapter of the type, whose key is series and type
    // joined: "S1" and "ANL" give "S1ANL", which can be too long although both parts fit.
    for (const QString &chapter : group + QStringList{series + type}) {
        if (!m_run.CheckKeyFits(chapterTable, {u"K_VKNOTEN"_s}, {chapter}, row))
            return false;
    }
    if (!m_run.CheckKeyFits(chapterTable, {u"K_WERK"_s, u"K_DOCTYPE"_s, u"K_SERIEVON"_s, u"K_SERIEBIS"_s},
                            {cells.at(PlantColumn), type, cells.at(FromColumn), cells.at(ToColumn)}, row))
        return false;
    // Covers the columns of all languages, also those that are not configured, so a number that is
    // too long there rejects the row as well.
    for (const QString &cell : cells.sliced(firstDocumentColumn)) {
        if (!m_run.CheckKeyFits(chapterTable, {u"K_NR"_s}, {GetDocumentNumber(cell)}, row))
            return false;
    }
    return true;
}

void DocumentationImport::GroupRow(const QStringList &group)
{
    // What is pending belongs to the group before. It has to be in the database before m_group
    // changes and the links and chapters of the new group are looked up.
    StoreEntries();
    m_group = group;
    const QString &plant = group.at(PlantColumn);
    const QString &level1 = group.at(Level1Column);
    const QString &level2 = group.at(Level2Column);
    const QString &series = group.at(SeriesColumn);
    m_run.Message(WideFormatText(TranslateWideText(u"!!Dokumentation zu Baureihe %s (Werk %s) wird importiert"_s),
                                 {series, plant}));
    // It may come again in this run.
    if (!m_series.contains(series)) {
        // Noted before the deletion and kept for the whole run. A second deletion for the same
        // series would take away what this run has stored for it.
        m_series << series;
        DeleteOldDocumentation(series);
    }
    // From top to bottom, each link starting where the one before ends. The false for the series
    // asks for a link from exactly this level 2, so a series can lie below several of them.
    for (const QString &language : m_languages) {
        EnsureLink(language, {.from = u"0"_s, .to = plant, .plant = plant},
                   [&] { return GetTokenText(m_options.plants, plant, language); });
        EnsureLink(language, {.from = plant, .to = level1, .plant = plant},
                   [&] { return ProductText(level1, language); });
        EnsureLink(language, {.from = level1, .to = level2, .plant = plant},
                   [&] { return ProductText(level2, language); });
        EnsureLink(
            language, {.from = level2, .to = series, .plant = plant},
            [&] { return GetTokenText(m_options.series, series, language); }, false);
    }
}

// Finds the old documentation by the entries that open the series' chapter, in all languages
// stored when the run began, and leaves the removal to TKapitelKnoten. A true result of
// DeleteEntry ends the import with an exception.
void DocumentationImport::DeleteOldDocumentation(const QString &series)
{
    QStringList languages;
    for (const QString &language : std::as_const(m_storedLanguages)) {
        TVakRecords entries;
        m_database.GetRecords(entries, chapterTable, {u"K_VSPRACH"_s, u"K_VKNOTEN"_s, u"K_KNVER"_s},
                              {language, series, {}});
        for (const TVakRecord &record : entries) {
            TKapitelKnoten entry;
            entry.LoadFromRecord(m_database, record, true);
            if (entry.DeleteEntry(false))
                throw CVException(TranslateWideText(u"!!Löschen alter Dokumentation"_s) + u": "_s + series);
            languages << record.Value(u"K_SPRACH"_s);
        }
    }
    languages.removeDuplicates();
    if (!languages.isEmpty())
        m_run.Message(indent + TranslateWideText(u"!!Löschen alter Dokumentation"_s) + u": "_s +
                      languages.join(", "_L1));
}

// Keys have two parts, or four when the origin counts too, so both kinds can share m_links without
// being confused. The database is asked once for each key.
bool DocumentationImport::HasLink(const QString &language, const Link &link, bool fromAnywhere)
{
    QStringList fields = {u"K_VSPRACH"_s, u"K_VKNOTEN"_s};
    QStringList key = {language, link.to};
    if (!fromAnywhere) {
        fields << u"K_SPRACH"_s << u"K_KNOTEN"_s;
        key << language << link.from;
    }
    if (m_links.contains(key))
        return true;
    // Holds even if the database does not have it yet, because EnsureLink inserts the link right
    // after a false result. Calling this just to ask would keep the link from being made.
    m_links << key; // it is there from now on
    return m_database.RecordExists(chapterTable, fields, key);
}

// The text comes through a function so that the lookups, and the warning of ProductText, happen
// only for links that are really added.
void DocumentationImport::EnsureLink(const QString &language, const Link &link, const std::function<QString()> &getText,
                                     bool fromAnywhere)
{
    // A chapter must not lie in itself. If level 1 and level 2 are the same, this step drops out
    // and the series hangs directly below that chapter.
    if (link.from == link.to || HasLink(language, link, fromAnywhere))
        return;
    const QString text = getText();
    m_database.InsertRecord(chapterTable,
                            {{u"K_SPRACH"_s, language},
                             {u"K_KNOTEN"_s, link.from},
                             {u"K_LFDNR"_s, IntToStr5(++GetChapter({language, {link.from, {}}}).lastNumber)},
                             {u"K_VSPRACH"_s, language},
                             {u"K_VKNOTEN"_s, link.to},
                             {u"K_TEXT"_s, text.isEmpty() ? link.to : text},
                             {u"K_WERK"_s, link.plant},
                             {u"K_DOCTYPE"_s, link.documentType},
                             {u"K_SEQNR"_s, QString::number(orderedTypes.indexOf(link.documentType) + 1)}},
                            &m_warnings);
}

// The language itself first, then English. The result can still be empty; EnsureLink then shows
// the key.
QString DocumentationImport::GetTokenText(const QString &enumeration, const QString &token, const QString &language)
{
    const QString text = m_values.GetEnumTokenText(enumeration, token, language, token);
    return text.isEmpty() ? m_values.GetEnumTokenText(enumeration, token, u"EN"_s, token) : text;
}

// Tries four sources in turn: the product text in the language, then in English, then the material
// text in the language, then in English. Only when all are empty is there a warning, and
// EnsureLink falls back to the key.
QString DocumentationImport::ProductText(const QString &key, const QString &language)
{
    const QString english = u"EN"_s;
    TVakRecord product;
    m_database.GetRecord(product, u"U_PRODTEXT"_s, {u"P_KEY"_s}, {key});
    const QString number = product.ValueOrEmpty(u"P_TEXT"_s);
    QString text = m_database.GetFieldLanguageText(u"U_PRODTEXT"_s, u"P_TEXT"_s, language, number, true);
    if (text.isEmpty())
        text = m_database.GetFieldLanguageText(u"U_PRODTEXT"_s, u"P_TEXT"_s, english, number, false);
    if (text.isEmpty())
        text = m_database.GetMaterialText({key, {}}, language, true);
    if (text.isEmpty())
        text = m_database.GetMaterialText({key, {}}, english, false);
    if (text.isEmpty())
        m_run.Message(WideFormatText(TranslateWideText(u"!!Keine Bezeichnung gefunden für \"%s\" in Sprache %s"_s),
                                     {key, language}),
                      mlWarning);
    return text;
}

// Unknown documents are kept too, with empty texts, so that each pair of language and number is
// read once. The result is a reference because DocumentEntry marks in it that the document has
// been reported.
DocumentationImport::Document &DocumentationImport::LookupDocument(const QString &language, const QString &number)
{
    const QStringList key = {language, number};
    if (const auto place = m_documents.find(key); place != m_documents.end())
        return *place;
    TVakRecord record;
    const bool isKnown = m_database.ReadDokuRecord(record, language, {number, {}});
    return *m_documents.insert(key, {record.ValueOrEmpty(u"D_TITEL"_s), record.ValueOrEmpty(u"D_WERK"_s),
                                     record.ValueOrEmpty(u"D_LEVEL"_s), isKnown});
}

TVakRecords DocumentationImport::DocumentEntryWithFallback(const QString &language, const QStringList &cells)
{
    const auto numberIn = [&](qsizetype i) { return GetDocumentNumber(cells.at(firstDocumentColumn + i)); };
    // The fields that all entries of the row share. K_TEXT holds only the serial range until
    // DocumentEntry puts the title in front; K_LFDNR is set in DocumentRow, once the chapter is
    // known.
    TVakRecord entry = {{u"K_SPRACH"_s, language},
                        {u"K_KNOTEN"_s, cells.at(SeriesColumn) + cells.at(TypeColumn)},
                        {u"K_LFDNR"_s, {}},
                        {u"K_SERIEVON"_s, cells.at(FromColumn)},
                        {u"K_SERIEBIS"_s, cells.at(ToColumn)},
                        {u"K_TEXT"_s, GetSerialRange(cells)},
                        {u"K_FALLBACKSPRACHE"_s, {}},
                        {u"K_EXTVIEW"_s, BoolToDigitText(m_options.isExternalView)},
                        {u"K_SEQNR"_s, u"0"_s}};
    TVakRecords entries;
    const qsizetype own = documentLanguages.indexOf(language);
    // DE and EN have no substitute: if their cell is empty, there is no entry.
    if (own < fallbackLanguageCount || !numberIn(own).isEmpty()) {
        DocumentEntry(entries, entry, numberIn(own), language);
        return entries;
    }
    // Both substitutes are added, not just the first that exists. With an empty FR cell and
    // numbers for DE and EN, the French chapter gets two entries, told apart by K_FALLBACKSPRACHE.
    for (int i = 0; i < fallbackLanguageCount; ++i) {
        entry.SetValue(u"K_FALLBACKSPRACHE"_s, documentLanguages.at(i));
        DocumentEntry(entries, entry, numberIn(i), documentLanguages.at(i));
    }
    return entries;
}

// The entry has what follows the title.
void DocumentationImport::DocumentEntry(TVakRecords &entries, TVakRecord entry, const QString &number,
                                        const QString &documentLanguage)
{
    if (number.isEmpty())
        return;
    Document &document = LookupDocument(documentLanguage, number);
    // The exchange runs only for unknown documents and sets the mark, so each of them is reported
    // once however many rows name it.
    if (!document.isKnown && !std::exchange(document.isReported, true))
        m_run.Message(indent + TranslateWideText(u"!!Dokument nicht gefunden"_s) +
                          WideFormatText(u" %s/%s"_s, {documentLanguage, number}),
                      mlWarning);
    // A service information gets no entry of its own in the type's chapter, even if a column names
    // it; AddServiceInfo puts it below its technical information.
    if ((!document.isKnown && m_options.onlyKnownDocuments) || m_serviceNumbers.contains(number))
        return;
    QString title = document.title;
    if (title.isEmpty())
        title = WideFormatText(document.isKnown ? u"ID without Text: %s (%s)"_s : u"Unknown ID: %s (%s)"_s,
                               {number, documentLanguage});
    entry.SetValue(u"K_TEXT"_s, title + entry.Value(u"K_TEXT"_s));
    entry.SetValue(u"K_DSPRACH"_s, documentLanguage);
    entry.SetValue(u"K_NR"_s, number);
    entry.SetValue(u"K_WERK"_s, document.plant);
    entry.SetValue(u"K_LEVEL"_s, document.level);
    const QString service = m_serviceOfTechnical.value(number);
    // Without this the document would silently lose its service information. Taking the number out
    // of the set reports it once.
    if (service.isEmpty() && m_missedTechnical.remove(number))
        m_run.Refuse(WideFormatText(TranslateWideText(u"!!Die Serviceinformation zu %s steht hinter einer leeren "
                                                      "Zeile. Die Datenbank bleibt, wie sie ist."_s),
                                    {number}));
    // The fallback language is part of the key because the DE and EN substitutes may have the same
    // number: "S1ANL" with 4711 gives "S1ANL4711DE" and "S1ANL4711EN", so each opens its own
    // chapter.
    const QString serviceChapter = entry.Value(u"K_KNOTEN"_s) + number + entry.Value(u"K_FALLBACKSPRACHE"_s);
    entry.SetValue(u"K_VSPRACH"_s, service.isEmpty() ? QString() : entry.Value(u"K_SPRACH"_s));
    entry.SetValue(u"K_VKNOTEN"_s, service.isEmpty() ? QString() : serviceChapter);
    // A copy, since AddServiceInfo builds the second entry from the same values.
    entries.Add(entry);
    if (!service.isEmpty())
        AddServiceInfo(entries, std::move(entry), service);
}

// In the chapter that the entry of the technical information opens.
void DocumentationImport::AddServiceInfo(TVakRecords &entries, TVakRecord entry, const QString &number)
{
    const QString technical = entry.Value(u"K_NR"_s);
    if (!m_loggedTechnical.contains(technical)) {
        m_loggedTechnical << technical;
        m_run.Message(indent +
                      WideFormatText(TranslateWideText(u"!!TEI und SEI anlegen (%s -> %s)"_s), {technical, number}));
    }
    // The order matters: the chapter that the technical entry opens becomes the home of this one,
    // and only then is the link emptied, as a service information opens nothing further.
    entry.SetValue(u"K_KNOTEN"_s, entry.Value(u"K_VKNOTEN"_s));
    entry.SetValue(u"K_VSPRACH"_s, {});
    entry.SetValue(u"K_VKNOTEN"_s, {});
    entry.SetValue(u"K_NR"_s, number);
    // The title replaces the whole text including the serial range. Without one, the text of the
    // technical information stays. Plant and level stay those of the technical information in both
    // cases.
    if (const QString title = LookupDocument(entry.Value(u"K_DSPRACH"_s), number).title; !title.isEmpty())
        entry.SetValue(u"K_TEXT"_s, title);
    entries.Add(std::move(entry));
}

// Reads a chapter from the database at its first use and counts on in memory afterwards. Anything
// that inserts into a chapter must take its number from here, or K_LFDNR would be given twice.
DocumentationImport::Chapter &DocumentationImport::GetChapter(const LocalizedKey &key)
{
    if (const auto place = m_chapters.find(key); place != m_chapters.end())
        return *place;
    TVakRecords entries;
    m_database.ReadKapitelRowsOfNode(entries, key.language, key.key);
    Chapter chapter{.isStored = entries.Count() > 0};
    // The highest number, not the count, because deleted entries leave gaps: with 1, 2 and 7
    // stored, the next is 8.
    for (const TVakRecord &entry : entries)
        chapter.lastNumber = std::max(chapter.lastNumber, entry.Value(u"K_LFDNR"_s).toInt());
    return *m_chapters.insert(key, chapter);
}

void DocumentationImport::StoreEntries()
{
    TVakRecords rows;
    for (const LocalizedKey &key : std::exchange(m_changedChapters, {})) {
        Chapter &chapter = m_chapters[key];
        NumberByTitle(chapter.newEntries);
        // The first storing of a new chapter needs no more, as all its entries were numbered
        // together. If there were entries before, from the database or from an earlier group, the
        // new ones were numbered without them, and the chapter is noted for RenumberChapter.
        if (std::exchange(chapter.isStored, true))
            m_mixedChapters << key;
        chapter.newEntries.MoveAllTo(rows);
    }
    m_database.InsertRecords(chapterTable, rows, &m_warnings);
}

// Orders old and new entries together. With A = 0 and C = 1 stored and B = 0 added, B becomes 1
// and C becomes 2. K_SEQNR is not among the key fields, so the changed records still find their
// rows.
void DocumentationImport::RenumberChapter(const LocalizedKey &key)
{
    const QStringList keyFields = {u"K_SPRACH"_s, u"K_KNOTEN"_s, u"K_KNVER"_s, u"K_LFDNR"_s};
    TVakRecords entries;
    m_database.ReadKapitelRowsOfNode(entries, key.language, key.key);
    for (const TVakRecord *entry : NumberByTitle(entries))
        m_database.UpdateRecord(chapterTable, keyFields, entry->GetValueList(keyFields),
                                {{u"K_SEQNR"_s, entry->Value(u"K_SEQNR"_s)}}, &m_warnings);
}

// Empty when all three enumerations exist. Otherwise one text serves for all of them and does not
// say which one is lacking.
QString FindEnumerationProblem(TVakDbs &database, const DocumentationOptions &options)
{
    const QStringList names = database.GetEnumNames();
    const bool areChosen =
        names.contains(options.plants) && names.contains(options.series) && names.contains(options.documentTypes);
    return areChosen ? QString() : TranslateWideText(u"!!Zweisung von Aufzählungtypen wird benötigt"_s);
}

void DocumentationImportOrder::Check(TVakDbs &database, QStringList &problems) const
{
    ImportOrder::Check(database, problems);
    // Added to what the general check has found, so that people see all problems at once.
    if (const QString problem = FindEnumerationProblem(database, options); !problem.isEmpty())
        problems << problem;
}

bool DocumentationImportOrder::Import(ImportRun &run) const
{
    run.Message(TranslateWideText(u"!!Import"_s) + u' ' + TranslateWideText(u"!!Dokumentation zu Geräten"_s));
    TVisObject values;
    // Before the import starts, which takes the texts of plants, series and types from this
    // object.
    values.Init(&run.GetDbs().GetConfig(), &run.GetDbs());
    const bool isDone = DocumentationImport(run, values, uses, serviceInfos, options).Execute();
    if (isDone)
        run.Message(TranslateWideText(u"!!Import beeendet"_s), mlNormal, true);
    return isDone;
}

DocumentationImportOrder LoadDocumentationImportOrder(TVakConfig &config)
{
    DocumentationImportOrder order;
    order.uses = LoadImportTable(config, Settings::documentationFiles);
    order.serviceInfos = LoadImportTable(config, Settings::serviceInfoFiles);
    // The import also works without service information; each document then gets a plain entry
    // that opens no chapter.
    order.serviceInfos.isRequired = false;
    // Taken over from the uses, which must therefore be loaded first.
    order.serviceInfos.textOptions = order.uses.textOptions;
    order.options = {.plants = config.Read(Settings::documentationPlants),
                     .series = config.Read(Settings::documentationSeries),
                     .documentTypes = config.Read(Settings::documentationTypes),
                     .isExternalView = config.Read(Settings::documentsOpenOutside),
                     .onlyKnownDocuments = config.Read(Settings::onlyKnownDocuments),
                     .deletesAllChapters = config.Read(Settings::deleteAllChapters)};
    return order;
}
