/*
 * Compares documents of the database with the entries of an index and writes only what differs.
 * UpdateEntries is the core: Compare sorts the documents while the index is open for reading, then
 * AddDue writes the due texts through a writer of its own, and RemoveEntries takes out the
 * outdated entries last. Runs for the whole catalogue get their folder from ChangeIndex, while
 * UpdateFulltextIndex works straight in the given one. CountUnread uses the same comparison, but
 * writes nothing.
 */
#include "search/fulltext_run.h"

#include "search/document_text.h"
#include "search/fulltext_process.h"
#include "search/fulltext_transfer.h"

#include "base/file_system.h"
#include "base/paths.h"
#include "base/translation.h"
#include "db/block_reader.h"

#include <QElapsedTimer>

namespace
{
constexpr int saveIntervalMs = 300'000; // documents can take hours, and not all of that should get lost

struct Document {
    LocalizedKey key;
    QString file;
    bool isExcluded = false;
    TDateTime changed = 0; // the file
};

// What an index needs to be up to date.
struct Changes {
    std::vector<Document> due;
    QStringList outdated; // entries to be removed
};

Document ReadDocument(TVakDbs &database, const TVakRecord &row)
{
    const TVakField mark = row.FieldByName(u"D_NOFULTXT"_s, false); // since 4.1
    return {.key = {row.Value(u"D_SPRACH"_s), row.GetKey(u"D_NR"_s, u"D_VER"_s)},
            .file = database.ExpandDokuFileName(row.Value(u"D_FILE"_s)),
            .isExcluded = mark && mark.GetAsBoolean()};
}

std::vector<Document> ReadDocuments(TVakDbs &database, const QList<LocalizedKey> &keys)
{
    std::vector<Document> documents;
    // The set drops keys given twice, which would be read and written twice; their order gets lost
    // with that.
    for (const LocalizedKey &key : QSet<LocalizedKey>(keys.begin(), keys.end())) {
        TVakRecord row;
        // A key without a record stays in the list, with an empty file name.
        documents.push_back(database.ReadDokuRecord(row, key.language, key.key) ? ReadDocument(database, row)
                                                                                : Document{.key = key});
    }
    return documents;
}

// An older file can have taken the place of the one that was read.
bool IsOtherFile(TCVLucene &index, const QString &key, TDateTime changed)
{
    // An entry made from a file of 12:00 is due again when a file of 11:00 lies there now. A
    // source time of 0 is unknown and proves nothing.
    const TDateTime source = index.GetSourceTime(key);
    return source != 0 && DateTimeToMillis(source) != DateTimeToMillis(changed);
}

// Without an index every document is due. With removeOthers the entries of all others go.
Changes Compare(TVakDbs &database, TCVLucene *index, const std::vector<Document> &documents, TCVLucene *reference,
                bool removeOthers)
{
    Changes changes;
    const QStringList keys = index && removeOthers ? index->GetAllKeys() : QStringList();
    // Starts with all keys of the index and loses those that a document claims. With entries A, B,
    // C and documents A and C, B is left and becomes outdated.
    QSet<QString> others(keys.begin(), keys.end());
    for (const Document &document : documents) {
        const QString key = MakeDocumentKey(document.key);
        // Comes before the check for exclusion: an excluded document adds its key to outdated
        // itself, and it would stand there twice.
        others.remove(key);
        TCVLucene *known = index;
        TDateTime indexed = index ? index->GetModified(key) : 0;
        if (document.isExcluded) {
            if (indexed != 0)
                changes.outdated << key;
            continue;
        }
        // The reference is asked only where the index has no entry or one without a time. If its
        // entry is up to date, the document is not due and gets no entry here.
        if (reference && indexed == 0) {
            known = reference;
            indexed = reference->GetModified(key);
        }
        Document due = document;
        // The order matters: DocumentNeedsUpdate fills in due.changed, which IsOtherFile then
        // compares with the entry of the index that gave the time.
        if (DocumentNeedsUpdate(database, document.file, indexed, due.changed) || IsOtherFile(*known, key, due.changed))
            changes.due.push_back(due);
    }
    changes.outdated += others.values();
    return changes;
}

// Returns how many of them have a text, or nothing when the index failed.
std::optional<int> AddDue(TVakDbs &database, TCVLuceneBase &writer, const Changes &changes, RunReport &report)
{
    int added = 0;
    // This and changed are set in the loop below before each call of add, which sees them by
    // reference, as its parameters have no place for them.
    bool isFromWeb = false;
    TDateTime changed = 0;
    const auto add = [&](const QString &key, const QString &textFile, QString &error) {
        const bool hasText = QueryFileSize(textFile) > 0;
        if (!hasText && isFromWeb) // there is no network: what was read before is still good
            return true;
        // Without any text it stays due: the program that reads it may have been missing.
        const bool isAdded = hasText ? writer.AddTextFiles(key, textFile, changed) : writer.AddTextFile(key, u""_s, 0);
        if (!isAdded)
            error = writer.GetLastError();
        // Entries with an empty text are written but not counted, so a run that finds only scans
        // reports no number.
        added += isAdded && hasText;
        return isAdded;
    };
    report.Step(TranslateText(u"!!Die Texte der Dokumente werden gelesen"_s), qint64(changes.due.size()));
    QElapsedTimer sinceSaved;
    sinceSaved.start();
    for (qsizetype i = 0; i < qsizetype(changes.due.size()) && !report.Cancelled() && writer.IsWriting(); ++i) {
        const Document &document = changes.due[i];
        report.Position(i, [&] { return UniExtractFileName(document.file); });
        isFromWeb = IsHttpUrl(document.file);
        changed = document.changed;
        if (!AddDocumentToIndex(database, document.key, add, {}, report))
            writer.AddTextFile(MakeDocumentKey(document.key), u""_s, 0); // such as a scan: media know that it was read
        // Closing the writer is what saves. It happens between documents, so one that takes 20
        // minutes delays it by that much. The index is opened again with false, to go on with it
        // instead of creating a new one.
        if (sinceSaved.hasExpired(saveIntervalMs)) {
            if (writer.WriteClose() != 0 || writer.WriteOpen(false) != 0)
                return std::nullopt;
            sinceSaved.start();
        }
    }
    // Nothing means failure, while 0 is a success without texts, so callers must test the optional
    // before the number.
    return writer.WriteClose() == 0 ? std::optional(added) : std::nullopt;
}

bool RemoveEntries(TCVLucene &index, const QStringList &keys)
{
    if (keys.isEmpty())
        return true;
    if (index.ReadOpen() != 0)
        return false;
    const bool isRemoved =
        std::all_of(keys.begin(), keys.end(), [&](const QString &key) { return index.RemoveDocument(key); });
    // ReadClose stands first so that the index is closed even when a removal failed.
    return index.ReadClose() == 0 && isRemoved;
}

bool UpdateEntries(TVakDbs &database, const FulltextTarget &target, const std::vector<Document> &documents,
                   RunReport &report, TCVLucene *reference, bool removeOthers)
{
    report.Step(TranslateText(u"!!Lucene-Volltextindex wird aktualisiert"_s));
    const auto fail = [&](const TCVLuceneBase &failed) {
        report.Message(failed.GetLastError(), mlError);
        return false;
    };
    TCVLucene index(target.folder, target.password);
    const bool isNew = !IndexExists(target.folder);
    if (!isNew && index.ReadOpen() != 0)
        return fail(index);
    const Changes changes = Compare(database, isNew ? nullptr : &index, documents, reference, removeOthers);
    index.ReadClose();

    // A new index is created even if no document is due. It has no outdated entries, since Compare
    // had no index to find them in.
    if (isNew || !changes.due.empty()) {
        const auto writer = NewFulltextWriter(target.ownProcess, target.folder, target.password);
        if (writer->WriteOpen(isNew) != 0)
            return fail(*writer);
        const std::optional<int> added = AddDue(database, *writer, changes, report);
        if (!added)
            return fail(*writer);
        if (*added > 0)
            report.Message(WideFormatText(TranslateText(u"!!%d Dokumente im Volltext aktualisiert"_s), {*added}));
    }
    return RemoveEntries(index, changes.outdated) || fail(index);
}

bool ChangeCatalogueIndex(TVakDbs &database, const QString &password, bool rebuild, RunReport &report)
{
    TVakConfig &config = database.GetConfig();
    std::vector<Document> documents;
    TVakDbsBlockReader reader;
    reader.Open(database, u"DOKU"_s);
    for (TVakRecord row; reader.Next(row);)
        documents.push_back(ReadDocument(database, row));
    reader.Close();
    return ChangeIndex(config.Read(Settings::fulltextFolder), rebuild, report, [&](const QString &folder) {
        const FulltextTarget target{
            .folder = folder, .password = password, .ownProcess = config.Read(Settings::fulltextOwnProcess)};
        // A cancelled rebuild must count as failed, or ChangeIndex would replace the complete
        // index by a partial one. A cancelled update returns true and keeps what it has added.
        return UpdateEntries(database, target, documents, report, nullptr, true) && !(rebuild && report.Cancelled());
    });
}
} // namespace

bool UpdateFulltextIndex(TVakDbs &database, const FulltextTarget &target, const QList<LocalizedKey> &documents,
                         RunReport &report, TCVLucene *reference)
{
    std::optional<TCVLucene::Reading> reading;
    if (reference && !reading.emplace(*reference)) {
        report.Message(reference->GetLastError(), mlError);
        return false;
    }
    // Needs a name: a temporary would be destroyed at once, but its destructor has to work on the
    // files after the writer in UpdateEntries is gone.
    const SharedIndex shared(target.folder);
    return UpdateEntries(database, target, ReadDocuments(database, documents), report, reference, false);
}

int CountUnread(TVakDbs &database, const QList<LocalizedKey> &documents)
{
    TVakConfig &config = database.GetConfig();
    TCVLucene index(config.Read(Settings::fulltextFolder), config.ReadEncryptedString(Settings::fulltextPasswordKey));
    const TCVLucene::Reading reading(index);
    if (!reading)
        return 0;
    const QStringList keys = index.GetAllKeys();
    const Changes changes = Compare(database, &index, ReadDocuments(database, documents), nullptr, false);
    // Entries with time 0 stay due at each run, so being due is not enough here. A document
    // without an entry counts, a scan whose entry has time 0 does not, and a changed file counts
    // if it and its entry both have a time.
    return int(std::ranges::count_if(
        changes.due, [&, known = QSet<QString>(keys.begin(), keys.end())](const Document &document) {
            const QString key = MakeDocumentKey(document.key);
            // Scans have no text, and pages of the web no time.
            return !known.contains(key) || (document.changed != 0 && index.GetModified(key) != 0);
        }));
}

bool UpdateCatalogueIndex(TVakDbs &database, RunReport &report)
{
    const QString password = database.GetConfig().ReadEncryptedString(Settings::fulltextPasswordKey);
    return ChangeCatalogueIndex(database, password, false, report);
}

bool RebuildCatalogueIndex(TVakDbs &database, const QString &password, RunReport &report)
{
    if (!ChangeCatalogueIndex(database, password, true, report))
        return false;
    // Only now is the new index in place. Stored earlier, the password would not fit the old
    // index, which stays after a failed or cancelled rebuild.
    StoreFulltextPassword(database.GetConfig(), password);
    return true;
}
