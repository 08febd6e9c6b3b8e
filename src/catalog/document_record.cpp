#include "catalog/document_record.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "db/edit_fields.h"

namespace
{
const QStringList ChapterDocumentFields = {u"K_DSPRACH"_s, u"K_NR"_s, u"K_NRVER"_s};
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

// Below the folder, which ends in "\"; empty for a file elsewhere.
QString PathBelow(const QString &folder, const QString &file)
{
    return file.startsWith(folder, Qt::CaseInsensitive) ? file.sliced(folder.size()) : QString();
}

// A number for the document that the language does not have yet, made of the file's name.
QString UniqueDokuNr(TVakDbs &database, const QString &language, const QString &fileName, bool checkPoolFile)
{
    const int length =
        database.GetConfig().GetDataBaseDescription()->FindTable(u"DOKU"_s)->FindField(u"D_NR"_s)->GetSize();
    const QString extension = UniExtractFileExt(fileName);
    const QString base = fileName.chopped(extension.size());
    QString previous;
    for (int number = 0;; ++number) {
        const QString suffix = number == 0 ? QString() : u"(%1)"_s.arg(number);
        const QString candidate = FitSuffixIntoLength(base, suffix, length - int(extension.size())) + extension;
        if (candidate == previous || candidate.size() > length)
            throw CVException(TranslateText(u"!!Feld zu klein:"_s) + u" D_NR"_s);
        previous = candidate;
        const bool taken = database.RecordExists(u"DOKU"_s, DocumentKeyFields, {language, candidate, {}}) ||
                           (checkPoolFile && PathExists(PoolFolder(database) + candidate));
        if (!taken)
            return candidate;
    }
}

// Files are renamed a(1).pdf, a(1)(2).pdf ..., as they always were.
QString UniquePoolFileName(const QString &pool, const QString &path)
{
    QString candidate = path;
    for (int number = 1; PathExists(pool + candidate); ++number) {
        const QString extension = UniExtractFileExt(candidate);
        candidate = candidate.chopped(extension.size()) + u"(%1)"_s.arg(number) + extension;
    }
    return candidate;
}
} // namespace

DocumentFileCopier &GetDocumentFileCopier()
{
    static DocumentFileCopier copier = [](TVakDbs &, const QString &source, const QString &target, QStringList &) {
        CopyFileWithProgress(source, target);
    };
    return copier;
}

LocalizedKey TBasisDokument::GetKey() const
{
    return KeyOf(GetRecord());
}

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

void TBasisDokument::UpdateReferences(TVakDbsBase &database)
{
    if (GetKey() == GetSavedKey())
        return;
    for (const auto &[table, fields] :
         {std::pair(u"KAPITEL"_s, ChapterDocumentFields), std::pair(u"DOKULINK"_s, LinkDocumentFields)})
        database.UpdateRecord(table, fields, ValuesOf(GetSavedKey()), RowOf(fields, GetKey()), nullptr);
}

std::vector<TBasisDokument> TBasisDokument::FindDocumentsByFile(TVakDbs &database, const QString &file,
                                                                const QString &language)
{
    TVakRecords rows;
    database.GetRecordsByAnyFields(rows, u"DOKU"_s, {u"D_FILE"_s}, {file}, true);
    std::vector<TBasisDokument> documents;
    for (const TVakRecord &row : rows) {
        if (language.isEmpty() || row.Value(u"D_SPRACH"_s) == language)
            documents.emplace_back().LoadFromRecord(database, row, true);
    }
    return documents;
}

bool TBasisDokument::FindSameDocument(TVakDbs &database, const QString &file, const QString &language,
                                      TBasisDokument &found)
{
    if (!found.LoadDocument(database, {language, {UniExtractFileName(file)}}))
        return false;
    const QString stored = database.ExpandDokuFileName(found.GetFile());
    return QueryFileSize(stored) == QueryFileSize(file) && CompareFiles(stored, file);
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
    if (!CheckPool(database) || !IsExistingFile(file))
        return;
    if (TBasisDokument same; FindSameDocument(database, file, language, same)) {
        *this = same;
        return;
    }
    const QString below = PathBelow(PoolFolder(database), file);
    Import(database, file, language, below, !below.isEmpty());
}

void TBasisDokument::ImportFileUnderBase(TVakDbs &database, const QString &baseFolder, const QString &file,
                                         const QString &language)
{
    InitEmpty(database);
    const QString belowBase = PathBelow(baseFolder.endsWith(u'\\') ? baseFolder : baseFolder + u'\\', file);
    if (belowBase.isEmpty())
        throw CVException(u"Source not in Basepath"_s);
    if (!CheckPool(database) || !IsExistingFile(file))
        return;
    const QString below = PathBelow(PoolFolder(database), file);
    Import(database, file, language, below.isEmpty() ? UniquePoolFileName(PoolFolder(database), belowBase) : below,
           !below.isEmpty());
}

// Without a path the file lies in the pool itself, under the document's number.
void TBasisDokument::Import(TVakDbs &database, const QString &file, const QString &language, const QString &pathInPool,
                            bool isInPool)
{
    QString copied;
    try {
        const QString number = UniqueDokuNr(database, language, UniExtractFileName(file), pathInPool.isEmpty());
        const QString path = pathInPool.isEmpty() ? number : pathInPool;
        if (!database.ValueFitsField(path, u"DOKU"_s, u"D_FILE"_s)) {
            Errors.AddFieldErrorText(u"!!Der Dateiname ist zu lang und wird nicht gespeichert."_s, {u"D_FILE"_s},
                                     {path});
            return;
        }
        SetKey({language, {number}});
        SetTitel(number);
        SetFile(path);
        QStringList messages;
        if (!isInPool) {
            copied = PoolFolder(database) + path;
            UniForceDirectories(UniExtractFileDir(copied));
            GetDocumentFileCopier()(database, file, copied, messages);
        }
        Insert(database, &messages);
        Errors.AddLines(messages, mlWarning);
    } catch (const std::exception &e) {
        if (!copied.isEmpty())
            UniDeleteFile(copied);
        const QString message = TranslateText(u"!!Exception:"_s) + GetExceptionTextW(e);
        InitEmpty(database);
        Errors.AddErrorText(message);
    }
}

void TBasisDokument::RegisterFile(TVakDbs &database, const QString &file, const QString &language)
{
    InitEmpty(database);
    if (const auto known = FindDocumentsByFile(database, file, language); !known.empty()) {
        *this = known.front();
        return;
    }
    if (!database.ValueFitsField(file, u"DOKU"_s, u"D_FILE"_s)) {
        Errors.AddFieldErrorText(u"!!Der Dateiname ist zu lang und wird nicht gespeichert."_s, {u"D_FILE"_s}, {file});
        return;
    }
    const QString number = UniqueDokuNr(database, language, UniExtractFileName(file), false);
    SetKey({language, {number}});
    SetTitel(number);
    SetFile(file);
    QStringList warnings;
    Insert(database, &warnings);
    Errors.AddLines(warnings, mlWarning);
}
