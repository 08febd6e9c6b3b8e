/*
 * Keeps the rows of DOKU and their files in the document pool in step. An import starts with an
 * empty record, chooses number, title and place, and hands over to InsertWithFile, which copies
 * the file first and inserts the row afterwards. ReplaceFile chooses a place for a new edition and
 * leaves the change to ShowNewEdition, which puts the former path back if it fails. Changed keys
 * and titles are carried over to KAPITEL and DOKULINK. Most failures become lines of Errors; a
 * failed import leaves a record with nothing but its language.
 */
#include "catalog/document_record.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "catalog/document_parser.h"
#include "catalog/document_sources.h"
#include "db/edit_fields.h"

namespace
{
// These lists name the same key in three tables: language, number, version. ValuesOf and RowOf
// rely on exactly this order.
const QStringList ChapterDocumentFields = {u"K_DSPRACH"_s, u"K_NR"_s, u"K_NRVER"_s};
// The document's language is in D_DSPRACH here; D_SPRACH of this table is the language by which
// links are searched.
const QStringList LinkDocumentFields = {u"D_DSPRACH"_s, u"D_NR"_s, u"D_VER"_s};
const QStringList DocumentKeyFields = {u"D_SPRACH"_s, u"D_NR"_s, u"D_VER"_s};

QStringList ValuesOf(const LocalizedKey &key)
{
    return QStringList{key.language} + key.key.Values();
}

TVakRecord RowOf(const QStringList &fields, const LocalizedKey &key)
{
    TVakRecord row;
    const QStringList values = ValuesOf(key);
    for (qsizetype i = 0; i < fields.size(); ++i)
        row.SetValue(fields[i], values[i]);
    return row;
}

LocalizedKey KeyOf(const TVakRecord &record)
{
    return {record.ValueOrEmpty(u"D_SPRACH"_s), record.GetKey(u"D_NR"_s, u"D_VER"_s)};
}

QString PoolFolder(TVakDbs &database)
{
    return GetDocumentPoolPath(database) + u'\\';
}

// The exception is meant for the caller: the functions that use this call it outside Protected, so
// it does not become a line of Errors.
QString PathBelowBase(const QString &baseFolder, const QString &file)
{
    const QString path = PathBelow(baseFolder, file);
    if (path.isEmpty())
        throw CVException(u"Source not in Basepath"_s);
    return path;
}

// A number that the language does not have yet, with counters between name and extension.
QString UniqueDokuNr(TVakDbs &database, const QString &language, const QString &name, const QString &extension,
                     bool checkPoolFile)
{
    const int length =
        database.GetConfig().GetDataBaseDescription()->FindTable(u"DOKU"_s)->FindField(u"D_NR"_s)->GetSize();
    QString previous;
    // The first attempt has no counter, so plan.pdf is tried before plan(1).pdf and plan(2).pdf.
    for (int number = 0;; ++number) {
        const QString suffix = number == 0 ? QString() : u"(%1)"_s.arg(number);
        const QString candidate = FitSuffixIntoLength(name, suffix, length - int(extension.size())) + extension;
        // Two equal candidates in a row mean that the counter no longer finds room. Without this
        // test the loop would try the same taken number forever.
        if (candidate == previous || candidate.size() > length)
            throw CVException(TranslateText(u"!!Feld zu klein:"_s) + u" D_NR"_s);
        previous = candidate;
        // Only documents without a version count as taken. With checkPoolFile a file of that name
        // directly in the pool rules the number out too, because the number can become the file's
        // name.
        const bool taken = database.RecordExists(u"DOKU"_s, DocumentKeyFields, {language, candidate, {}}) ||
                           (checkPoolFile && PathExists(PoolFolder(database) + candidate));
        if (!taken)
            return candidate;
    }
}

QString MakeUniqueDokuNr(TVakDbs &database, const QString &language, const QString &fileName, bool checkPoolFile)
{
    const QString extension = UniExtractFileExt(fileName);
    return UniqueDokuNr(database, language, fileName.chopped(extension.size()), extension, checkPoolFile);
}

// The name where the field has room for it, else the number.
QString FittingName(TVakDbs &database, const QString &field, const QString &name, const QString &number)
{
    for (const QString &value : {name, number}) {
        if (database.ValueFitsField(value, u"DOKU"_s, field))
            return value;
    }
    throw CVException(u"The field %1 must be longer than the field D_NR"_s.arg(field));
}

// Whether the file came into the pool along with a page that refers to it, and is no document yet.
bool IsCopiedAlong(TVakDbs &database, const QString &pool, const QString &path, const QString &file)
{
    // The three conditions belong together: the file is there, has the same content, and no row of
    // DOKU names it. MakeUniquePoolFileName then keeps the path instead of making a second copy
    // with a counter.
    return IsExistingFile(pool + path) && CompareFiles(pool + path, file) &&
           TBasisDokument::FindDocumentsByFile(database, path, {}).empty();
}

// Files are renamed a(1).pdf, a(1)(2).pdf ..., as they always were.
QString MakeUniquePoolFileName(TVakDbs &database, const QString &path, const QString &file)
{
    const QString pool = PoolFolder(database);
    if (IsCopiedAlong(database, pool, path, file))
        return path;
    QString candidate = path;
    for (int number = 1; PathExists(pool + candidate); ++number) {
        const QString extension = UniExtractFileExt(candidate);
        candidate = candidate.chopped(extension.size()) + u"(%1)"_s.arg(number) + extension;
    }
    return candidate;
}

// The folder of the manual to which a page belongs that is there in a new edition; empty for a page by itself.
QString FindManualFolder(const QString &formerFile, const QString &source, const QString &file)
{
    // The path without its first folder. For Manual\html\a.htm it is \html\a.htm; with the source
    // C:\in\Manual\html\a.htm and the new file D:\new\Manual\html\a.htm the result is
    // D:\new\Manual. A file directly in the pool leaves just the backslash, which the size of 1
    // below recognises.
    const QString inner = u'\\' + formerFile.section(u'\\', 1);
    const auto isInside = [&inner](const QString &path) { return path.endsWith(inner, Qt::CaseInsensitive); };
    if (IsFullPathName(formerFile) || inner.size() == 1 || !isInside(source) || !isInside(file))
        return {};
    const QString folder = file.chopped(inner.size());
    const QString formerFolder = source.chopped(inner.size());
    // The folder has to bear the same name as before; D:\new\Other\html\a.htm would not count as
    // the same manual.
    return SameTextNoCase(UniExtractFileName(folder), UniExtractFileName(formerFolder)) ? folder : QString();
}
} // namespace

// Returns a name relative to the pool and creates nothing. Each attempt starts from the plain name
// again, so the counters do not pile up: setup, setup(1), setup(2).
QString GetFreePoolFolder(TVakDbs &database, const QString &name)
{
    QString free = name;
    for (int number = 1; PathExists(PoolFolder(database) + free); ++number)
        free = name + u"(%1)"_s.arg(number);
    return free;
}

QString PathBelow(const QString &folder, const QString &path)
{
    // The closing backslash keeps C:\pool2\a.pdf from counting as below C:\pool.
    const QString start = AddTrailingBackslash(folder);
    const QString full = NormalPath(path);
    // Empty means "not below", and the import functions use it that way to tell files from outside
    // from those already in the pool. Capitals are ignored in the comparison but kept in the
    // result.
    return full.startsWith(start, Qt::CaseInsensitive) ? full.sliced(start.size()) : QString();
}

LocalizedKey TBasisDokument::GetKey() const
{
    return KeyOf(GetRecord());
}

// The key as it was loaded. Rows of other tables still refer to it while a new key is only set in
// the record, so searches for usage have to take this one.
LocalizedKey TBasisDokument::GetSavedKey() const
{
    return KeyOf(GetOriginalRecord());
}

void TBasisDokument::SetKey(const LocalizedKey &key)
{
    GetRecord().SetValue(u"D_SPRACH"_s, key.language);
    GetRecord().SetKey(u"D_NR"_s, u"D_VER"_s, key.key);
}

bool TBasisDokument::LoadDocument(TVakDbsBase &database, const LocalizedKey &key)
{
    TVakRecord row;
    // The cast is not checked: the database handed over has to be a TVakDbs. If nothing is found,
    // the record is emptied, so that no former document shows through.
    if (key.IsEmpty() || !static_cast<TVakDbs &>(database).ReadDokuRecord(row, key.language, key.key)) {
        InitEmpty(database);
        return false;
    }
    LoadFromRecord(database, row, true);
    return true;
}

void TBasisDokument::SetFile(const QString &file)
{
    GetRecord().SetValue(u"D_FILE"_s, NormalizePathOrUrl(file));
}

bool TBasisDokument::IsUsedInChapters(TVakDbsBase &database) const
{
    return database.RecordExists(u"KAPITEL"_s, ChapterDocumentFields, ValuesOf(GetSavedKey()));
}

bool TBasisDokument::IsUsedInLinks(TVakDbsBase &database) const
{
    return database.RecordExists(u"DOKULINK"_s, LinkDocumentFields, ValuesOf(GetSavedKey()));
}

QStringList TBasisDokument::GetColumnValues(TVakDbsBase &, const TStuecklistenFelder &) const
{
    throw CVException(TranslateText(u"!!Funktion ist nicht realisiert"_s));
}

void TBasisDokument::UpdateReferences(TVakDbsBase &database)
{
    if (GetKey() == GetSavedKey())
        return;
    // Rows are found by the saved key and get the current one in the same fields. Without this
    // step chapters and links would point to a document that no longer has that key.
    for (const auto &[table, fields] :
         {std::pair(u"KAPITEL"_s, ChapterDocumentFields), std::pair(u"DOKULINK"_s, LinkDocumentFields)})
        database.UpdateRecord(table, fields, ValuesOf(GetSavedKey()), RowOf(fields, GetKey()), nullptr);
}

void TBasisDokument::Update(TVakDbsBase &database, QStringList *warnings)
{
    // Taken before the record is written, because this is the title that chapters and links can
    // still carry.
    const QString formerTitle = GetOriginalRecord().ValueOrEmpty(u"D_TITEL"_s);
    // Encloses the document and the texts that follow its title. Commit comes last, so an
    // exception on the way skips it.
    DbTransaction transaction(database);
    TVakDatenSatz::Update(database, warnings);
    for (const auto &[table, fields, title] : {std::tuple(u"KAPITEL"_s, ChapterDocumentFields, u"K_TEXT"_s),
                                               std::tuple(u"DOKULINK"_s, LinkDocumentFields, u"D_TEXT"_s)}) {
        // Only texts equal to the former title follow it. After a change from "Pump" to "Pump A"
        // an entry "Pump" is renamed, while "Pump, page 3" stays. An empty former title is left
        // out, as it would match the entries without a text. The rows are sought by the current
        // key.
        if (GetTitel() != formerTitle && !formerTitle.isEmpty())
            database.UpdateRecord(table, fields + QStringList{title}, ValuesOf(GetKey()) + QStringList{formerTitle},
                                  {{title, GetTitel()}}, warnings);
    }
    transaction.Commit();
}

std::vector<TBasisDokument> TBasisDokument::FindDocumentsByFile(TVakDbs &database, const QString &file,
                                                                const QString &language)
{
    TVakRecords rows;
    database.GetRecordsByAnyFields(rows, u"DOKU"_s, {u"D_FILE"_s}, {file}, true);
    std::vector<TBasisDokument> documents;
    for (const TVakRecord &row : rows) {
        // An empty language stands for all of them.
        if (language.isEmpty() || row.Value(u"D_SPRACH"_s) == language)
            documents.emplace_back().LoadFromRecord(database, row, true);
    }
    return documents;
}

bool TBasisDokument::SameDocumentExists(TVakDbs &database, const QString &file, const QString &language,
                                        TBasisDokument &found)
{
    // Looks only at the document without a version whose number is the bare file name; one that
    // was given a counter is not found. The output is overwritten even if the answer is false.
    if (!found.LoadDocument(database, {language, {UniExtractFileName(file)}}))
        return false;
    return IsSameDocumentFile(database.ExpandDokuFileName(found.GetFile()), file);
}

bool TBasisDokument::FindSameDocumentUnderBase(TVakDbs &database, const QString &baseFolder, const QString &file,
                                               const QString &language, TBasisDokument &found)
{
    // Called for its exception alone, which tells the caller that the file lies outside the base
    // folder.
    PathBelowBase(baseFolder, file);
    return SameDocumentExists(database, file, language, found);
}

bool TBasisDokument::CheckPool(TVakDbs &database)
{
    QString error;
    if (CheckDocumentPool(database, &error))
        return true;
    Errors.AddErrorText(error);
    return false;
}

void TBasisDokument::ImportFile(TVakDbs &database, const QString &file, const QString &language)
{
    InitEmpty(database);
    SetKey({language, {}});
    // A missing file adds no message here; the caller gets a record with only the language.
    if (!CheckPool(database) || !IsExistingFile(file))
        return;
    // A file that is a document already is taken over, so importing it again makes no second row.
    if (TBasisDokument same; SameDocumentExists(database, file, language, same)) {
        TakeOverDocument(same);
        return;
    }
    const QString name = UniExtractFileName(file);
    const QString pool = PoolFolder(database);
    const QString below = PathBelow(pool, file);
    Protected(database, language, [&] {
        // A file from outside needs a number that is free in the pool too, since the number may
        // have to serve as file name below. A file already in the pool would otherwise stand in
        // its own way.
        const QString number = MakeUniqueDokuNr(database, language, name, below.isEmpty());
        SetKey({language, {number}});
        // The same file serves documents of several languages.
        const bool isFree = !PathExists(pool + name) || CompareFiles(pool + name, file);
        // If another plan.pdf lies in the pool, the number becomes plan(1).pdf, and so does the
        // file, while the title stays plan.pdf as long as it fits. If the one in the pool has the
        // same content, only the number gets the counter and the file is shared.
        SetTitel(below.isEmpty() ? FittingName(database, u"D_TITEL"_s, name, number) : number);
        // Programs get a folder of their own, such as setup\setup.exe, or setup(1)\setup.exe if
        // the first is taken.
        const QString place = IsExecutableDocument(name)
                                  ? GetFreePoolFolder(database, StripFileExtension(name)) + u'\\' + name
                                  : FittingName(database, u"D_FILE"_s, isFree ? name : number, number);
        SetFile(below.isEmpty() ? place : below);
        InsertWithFile(database, file, {.importedFolder = UniExtractFileDir(file)});
        // The origin is noted only for a file brought in from outside. An empty path means that
        // InsertWithFile gave up and emptied the record.
        if (below.isEmpty() && !GetFile().isEmpty())
            DocumentSources(database).Note(GetFile(), file);
    });
}

void TBasisDokument::ImportFileUnderBase(TVakDbs &database, const QString &baseFolder, const QString &file,
                                         const QString &language)
{
    InitEmpty(database);
    SetKey({language, {}});
    const QString belowBase = PathBelowBase(baseFolder, file);
    if (!CheckPool(database) || !IsExistingFile(file))
        return;
    const QString below = PathBelow(PoolFolder(database), file);
    Protected(database, language, [&] {
        const QString number = MakeUniqueDokuNr(database, language, UniExtractFileName(file), false);
        SetKey({language, {number}});
        SetTitel(number);
        // The path below the base is kept in the pool, so pages still find each other by their
        // relative links. The number is chosen independently of it.
        SetFile(below.isEmpty() ? MakeUniquePoolFileName(database, belowBase, file) : below);
        // For the base C:\in and the file C:\in\Manual\html\a.htm this gives C:\in\Manual, the
        // first folder below the base.
        InsertWithFile(database, file,
                       {.importedFolder = AddTrailingBackslash(baseFolder) + belowBase.section(u'\\', 0, 0)});
    });
}

// Takes the place as the caller gives it. Unlike ImportFile it looks neither for a free name nor
// for a document that already has this file.
void TBasisDokument::ImportFileTo(TVakDbs &database, const QString &file, const QString &language,
                                  const PoolPlace &place)
{
    InitEmpty(database);
    SetKey({language, {}});
    if (!CheckPool(database) || !IsExistingFile(file))
        return;
    Protected(database, language, [&] {
        const QString number = MakeUniqueDokuNr(database, language, UniExtractFileName(file), false);
        SetKey({language, {number}});
        SetTitel(number);
        SetFile(place.path);
        InsertWithFile(database, file, {.importedFolder = place.importedFolder, .isNewEdition = true});
    });
}

// An empty place means that the document shall refer to the file where it lies; otherwise the file
// is copied to that place in the pool.
void TBasisDokument::ShowNewEdition(TVakDbs &database, const QString &file, const PoolPlace &place)
{
    const QString former = GetFile();
    const QString path = place.path.isEmpty() ? file : place.path;
    try {
        if (!CheckFileFits(database, path))
            return;
        // Has to come before the copying, because CopyIntoPool takes its target from the record.
        // That is why each failure below puts the former path back.
        SetFile(path);
        if (!place.path.isEmpty() &&
            !CopyIntoPool(database, file, {.importedFolder = place.importedFolder, .isNewEdition = true})) {
            SetFile(former);
            return;
        }
        // At an unchanged path the copy was all there was to do, and the row stays as it is.
        if (SameTextNoCase(former, GetFile()))
            return;
        // Indexes and updates know the former file, which can be the younger one.
        if (const QString stored = database.ExpandDokuFileName(GetFile()); !SameTextNoCase(stored, file))
            SetFileAgeByName(stored, DosDateTime(QDateTime::currentDateTime()));
        QStringList warnings;
        Update(database, &warnings);
        Errors.AddLines(warnings, mlWarning);
    } catch (const std::exception &e) {
        SetFile(former);
        Errors.AddErrorText(TranslateText(u"!!Exception:"_s) + GetExceptionTextW(e));
    }
}

void TBasisDokument::ReplaceFile(TVakDbs &database, const QString &file, bool copyToPool)
{
    if (!copyToPool)
        return ShowNewEdition(database, file, {});
    if (!CheckPool(database))
        return;
    const QString name = UniExtractFileName(file);
    // Empty for a file from outside. One that lies in the pool already keeps its place, and none
    // of the choices below applies.
    QString place = PathBelow(PoolFolder(database), file);
    // Other pages of the manual lead to this one, and it to them.
    DocumentSources sources(database);
    // Asked before ShowNewEdition changes the path, which is the key for the lookup.
    const QString source = sources.Find(GetFile());
    const bool isOfFolder = sources.IsOfFolder(GetFile());
    const QString manual = IsServedDocument(name) ? FindManualFolder(GetFile(), source, file) : QString();
    // A page that belongs to no known manual and a program bring files of their own, so they go
    // into a fresh folder instead of the former place.
    const bool needsFolder = (IsServedDocument(name) && manual.isEmpty()) || IsExecutableDocument(name);
    // The former place is used again only if it is inside the pool and this is the one document
    // that names the file. With a second one, overwriting would change that document as well.
    if (place.isEmpty() && !needsFolder && !IsFullPathName(GetFile()) && !IsHttpUrl(GetFile()) &&
        PathMap::IsInside(GetDocumentPoolPath(database), PoolFolder(database) + GetFile()) &&
        FindDocumentsByFile(database, GetFile(), {}).size() == 1)
        place = GetFile();
    if (place.isEmpty())
        place = GetFreePoolFolder(database, StripFileExtension(name)) + u'\\' + name;
    ShowNewEdition(database, file, {place, manual.isEmpty() ? UniExtractFileDir(file) : manual});
    // A new edition of its whole folder must find it as before.
    if (SameTextNoCase(GetFile(), place) && place != PathBelow(PoolFolder(database), file))
        sources.Note(place, isOfFolder ? source : file);
}

QStringList TBasisDokument::FindMissingPages(TVakDbs &database, const QString &file) const
{
    QStringList missing;
    if (!IsServedDocument(file))
        return missing;
    TCVFileParser parser;
    parser.Parse(file);
    // Keeps the closing backslash: Manual\a.htm gives "Manual\", and a file directly in the pool
    // gives an empty text, since lastIndexOf returns -1 there. Either can be put straight before a
    // relative path.
    const QString folder = GetFile().left(GetFile().lastIndexOf(u'\\') + 1);
    for (const QString &page : std::as_const(parser.Links)) {
        // A link counts as missing only if its page lies below the folder of this file and no
        // document of any language has the matching path. From C:\in\a.htm a link to
        // C:\in\sub\b.htm is looked up as Manual\sub\b.htm.
        const QString below = PathBelow(UniExtractFileDir(file), page);
        if (!below.isEmpty() && !SameTextNoCase(page, file) &&
            FindDocumentsByFile(database, folder + below, {}).empty())
            missing << page;
    }
    return missing;
}

void TBasisDokument::Protected(TVakDbs &database, const QString &language, const std::function<void()> &import)
{
    try {
        import();
    } catch (const std::exception &e) {
        // The message is added first; ForgetDocument carries the errors over while it empties the
        // rest.
        Errors.AddErrorText(TranslateText(u"!!Exception:"_s) + GetExceptionTextW(e));
        ForgetDocument(database, language);
    }
}

// The errors stay.
void TBasisDokument::ForgetDocument(TVakDbs &database, const QString &language)
{
    const TCVErrorCascade errors = Errors;
    InitEmpty(database);
    SetKey({language, {}});
    Errors = errors;
}

void TBasisDokument::InsertWithFile(TVakDbs &database, const QString &file, const DocumentCopyOptions &options)
{
    const QString language = GetKey().language;
    const QString target = PoolFolder(database) + GetFile();
    // Tested before anything is copied, so a path that the row could not hold leaves no file
    // behind.
    if (!CheckFileFits(database, GetFile()))
        return ForgetDocument(database, language);
    // Whether the target is new is settled here, before the copy. If copying or inserting fails, a
    // new copy is deleted again, but a file that was there before stays, such as one imported from
    // within the pool.
    auto deleteCopy = qScopeGuard([target, isNew = !PathExists(target)] {
        if (isNew)
            UniDeleteFile(target);
    });
    if (!CopyIntoPool(database, file, options))
        return ForgetDocument(database, language);
    QStringList warnings;
    Insert(database, &warnings);
    Errors.AddLines(warnings, mlWarning);
    // Only now does a row name the file, so the copy may remain.
    deleteCopy.dismiss();
}

// To the place that the record names. A file that lies there is not copied.
bool TBasisDokument::CopyIntoPool(TVakDbs &database, const QString &file, const DocumentCopyOptions &options)
{
    const QString target = PoolFolder(database) + GetFile();
    return SameTextNoCase(target, NormalPath(file)) || CopyDocumentWithReferences(file, target, options, &Errors);
}

bool TBasisDokument::CheckFileFits(TVakDbs &database, const QString &path)
{
    if (database.ValueFitsField(path, u"DOKU"_s, u"D_FILE"_s))
        return true;
    Errors.AddFieldErrorText(u"!!Der Dateiname ist zu lang und wird nicht gespeichert."_s, {u"D_FILE"_s}, {path});
    return false;
}

// Makes a document of a file that stays where it is: the path goes into the row as given, and
// nothing is copied to the pool.
void TBasisDokument::RegisterFile(TVakDbs &database, const QString &file, const QString &language)
{
    InitEmpty(database);
    SetKey({language, {}});
    for (const TBasisDokument &known : FindDocumentsByFile(database, file, language)) {
        if (PathMap::ToNative(known.GetFile()) == PathMap::ToNative(file)) // another can differ in capitals
            return TakeOverDocument(known);
    }
    if (!CheckFileFits(database, file))
        return;
    try {
        // The whole name is passed without a separate extension, so a counter goes to the very
        // end: plan.pdf(1). The pool is not asked, as no file is stored there.
        const QString number = UniqueDokuNr(database, language, UniExtractFileName(file), {}, false);
        SetKey({language, {number}});
        SetTitel(number);
        SetFile(file);
        QStringList warnings;
        Insert(database, &warnings);
        Errors.AddLines(warnings, mlWarning);
    } catch (const std::exception &e) {
        Errors.AddErrorText(TranslateText(u"!!Exception:"_s) + GetExceptionTextW(e));
        // Unlike Protected, this passes the exception on after noting it, so callers have to
        // expect both.
        throw;
    }
}
