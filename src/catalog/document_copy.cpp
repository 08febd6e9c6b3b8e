#include "catalog/document_copy.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/file_types.h"
#include "base/html_document.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "catalog/document_links.h"
#include "catalog/document_parser.h"
#include "catalog/pdf_tool.h"
#include "config/medium_files.h"
#include "config/user_folder.h"

namespace
{
void CopyOneFile(const QString &source, const QString &target, const QString &key)
{
    if (key.isEmpty())
        CopyFileIfChanged(source, target);
    else
        EncryptFileToFile(source, target, key);
}

// Everything below the program's folder, to the same places. The current file is the one that a failure is about, such
// as a link that leads out of the folder in which a stranger's program came.
void CopyProgramFolder(const QString &source, const QString &target, const QString &key, QString &current,
                       const QString &importedFolder = {})
{
    const QString sourceFolder = AddTrailingBackslash(UniExtractFileDir(source));
    const QString targetFolder = AddTrailingBackslash(UniExtractFileDir(target));
    for (const QString &file : GetProgramFiles(source)) {
        current = sourceFolder + file;
        if (!importedFolder.isEmpty() && !PathMap::IsInside(importedFolder, current))
            throw EFOpenError(current, ELOOP);
        UniForceDirectories(UniExtractFileDir(targetFolder + file));
        if (key.isEmpty())
            CopyFileWithProgress(current, targetFolder + file);
        else
            EncryptFileToFile(current, targetFolder + file, key);
    }
}

// A stranger's program can lie among files of whoever makes the medium, or beside links to them. A pool outside of the
// catalogue counts for those who have put a program there themselves.
bool TakesFolder(const QString &program, const DocumentCopyOptions &options)
{
    const QString folder = UniExtractFileDir(program), catalogue = options.catalogueFolders.value(0);
    const QString pool = options.sharedFolder.isEmpty() ? catalogue : options.sharedFolder;
    const bool isPoolChosen = IsChosenPath(pool);
    QStringList places;
    std::ranges::transform(options.catalogueFolders, std::back_inserter(places), PathMap::FollowLinks);
    const auto isOwn = [&](const QString &file) {
        const QString path = folder + u'\\' + file;
        return !places.contains(QFileInfo(PathMap::FollowLinks(path)).path()) &&
               (PathMap::IsInside(catalogue, path) || (isPoolChosen && PathMap::IsInside(pool, path)));
    };
    return catalogue.isEmpty() ||
           (!PathMap::IsInside(folder, pool) && std::ranges::all_of(GetProgramFiles(program), isOwn));
}

// What cannot be protected goes out as it is, with a message.
void CopyProtectedPdf(const QString &source, const QString &target, const DocumentCopyOptions &options,
                      TCVErrorCascade &messages)
{
    if (!IsPdfToolAvailable()) {
        CopyOneFile(source, target, options.key);
        messages.AddErrorText(TranslateText(u"!!PDF-Verschlüsselung nicht verfügbar"_s));
        return;
    }
    const TempFile protectedFile(u"pdf"_s);
    if (!EncryptPdf(source, protectedFile, {}, options.allowPrint)) {
        CopyOneFile(source, target, options.key);
        messages.AddErrorText(WideFormatText(TranslateText(u"!!PDF-Sicherheit konnte nicht gesetzt werden (%s)"_s),
                                             {PathMap::ToNative(source)}));
        return;
    }
    SetFileAgeByName(protectedFile, QueryFileAge(source));
    UniDeleteFile(target);
    CopyOneFile(protectedFile, target, options.key);
}

// The files that a served page refers to have addresses of the server; they lie below the folder in which the page has
// the path of its own address.
void MakeReferencesFiles(TCVFileParser &parser, const QString &source, const QString &baseUrl)
{
    const QString path = GetLocalDocumentPath(ResolveAddress(baseUrl, {}));
    const qsizetype position = path.isEmpty() ? -1 : source.lastIndexOf(path, -1, Qt::CaseInsensitive);
    const QString root = AddTrailingBackslash(StripTrailingDelimiters(source.left(qMax(qsizetype(0), position))));
    QStringList files;
    for (const QString &reference : std::as_const(parser.References)) {
        if (IsLocalDocumentUrl(reference))
            files << (position > 0 ? root : QString()) + GetLocalDocumentPath(reference);
    }
    parser.References = files;
}

// The document itself, which refers to itself too, is there already, maybe under another name.
void CopyReferences(TCVFileParser &parser, const QString &source, const QString &target, const QString &key,
                    TCVErrorCascade &messages)
{
    parser.References.removeIf([&](const QString &file) { return SameTextNoCase(file, source); });
    parser.CopyReferencedFiles(UniExtractFileDir(source), UniExtractFileDir(target), key);
    messages.AddLines(parser.Errors, mlWarning);
}

void KeepOwnReferences(TCVFileParser &parser, const QString &folder)
{
    parser.References.removeIf([&](QString file) { return !StripBaseDirectory(folder, file); });
}
} // namespace

DocumentServices &GetDocumentServices()
{
    static DocumentServices services;
    return services;
}

bool IsServedDocument(const QString &fileName)
{
    return IsHtmlFileExt(GetFileExtWithoutDot(fileName));
}

bool IsExecutableDocument(const QString &fileName)
{
    return IsExecutableFileExt(GetFileExtWithoutDot(fileName));
}

QStringList GetProgramFiles(const QString &fileName)
{
    QStringList files;
    FindFilesByMode(files, AddTrailingBackslash(UniExtractFileDir(fileName)), u"*.*"_s, RelativeRecursive);
    // It can be the catalogue of a supplier, in which people have entered customers and notes.
    const QString entries = UserFolder::sharedEntries + u"\\TSLocal"_s;
    files.removeIf([&](const QString &file) { return (u'\\' + file).contains(entries, Qt::CaseInsensitive); });
    return files;
}

bool IsSameDocumentFile(const QString &a, const QString &b)
{
    if (!IsExistingFile(a) || !CompareFiles(a, b))
        return false;
    if (SameTextNoCase(a, b))
        return true;
    if (IsServedDocument(b)) {
        TCVFileParser parser;
        parser.Parse(b);
        return std::ranges::all_of(parser.References, [&](const QString &file) {
            const QString place = TCVFileParser::GetPlace(file, UniExtractFileDir(b), UniExtractFileDir(a));
            return place.isEmpty() || !IsExistingFile(file) || CompareFiles(place, file);
        });
    }
    if (!IsExecutableDocument(a))
        return true;
    const QStringList files = GetProgramFiles(a);
    return files == GetProgramFiles(b) && std::ranges::all_of(files, [&](const QString &file) {
               return CompareFiles(UniExtractFileDir(a) + u'\\' + file, UniExtractFileDir(b) + u'\\' + file);
           });
}

bool CopyDocumentWithReferences(const QString &source, const QString &target, const DocumentCopyOptions &options,
                                TCVErrorCascade *messages)
{
    if (IsHttpUrl(source))
        return false;
    TCVErrorCascade found;
    const auto tell = qScopeGuard([&] {
        if (messages)
            messages->AddCascade(found);
    });
    if (source.contains(u'*') || source.contains(u'?') || !IsExistingFile(source)) {
        found.AddErrorText(
            WideFormatText(TranslateText(u"!!Kann Datei %s nicht finden"_s), {PathMap::ToNative(source)}));
        return false;
    }
    // What lies in the pool is the author's own, with its links.
    QString folder = options.importedFolder, path = source;
    if (!options.sharedFolder.isEmpty() && !StripBaseDirectory(options.sharedFolder, path))
        folder = UniExtractFileDir(source);
    QString current = source;
    try {
        // Authors collect documents by links, too.
        if (PathMap::LeadsAstray(PathMap::ToNative(source), PathMap::FollowLinks(source), folder))
            throw EFOpenError(source, ELOOP);
        UniForceDirectories(UniExtractFileDir(target));
        const bool isProgram = IsExecutableDocument(source);
        if (isProgram && TakesFolder(source, options)) {
            CopyProgramFolder(source, target, options.key, current, folder);
            return true;
        }
        if (isProgram)
            found.AddErrorText(
                TranslateText(
                    u"!!Das Programm %1 geht ohne die Dateien neben ihm mit, denn es hat im Ordner des Katalogs keinen "
                    "eigenen. Braucht es sie, so fügen Sie es noch einmal in den Dokumentenpool ein."_s)
                    .arg(PathMap::ToNative(source)));
        const bool isPdf = IsExtInList(GetFileExtWithoutDot(source), {"PDF"_L1});
        if (isPdf && !(options.allowPrint && options.key.isEmpty()))
            CopyProtectedPdf(source, target, options, found);
        else if (options.isNewEdition)
            ReplaceChangedFile(source, target);
        else
            CopyOneFile(source, target, options.key);
        if (TCVFileParser::IsParsableFile(source)) {
            const bool isServed = IsLocalDocumentUrl(options.baseUrl);
            TCVFileParser parser;
            parser.Parse(isServed ? options.baseUrl : source);
            if (isServed)
                MakeReferencesFiles(parser, source, options.baseUrl);
            if (!options.importedFolder.isEmpty())
                KeepOwnReferences(parser, options.importedFolder);
            parser.ImportedFolder = folder;
            parser.KeepOthers = !options.importedFolder.isEmpty() && !options.isNewEdition;
            parser.IsNewEdition = options.isNewEdition;
            CopyReferences(parser, source, target, options.key, found);
            if (parser.HasReplaced) // the time of the page stands for all
                SetFileAgeByName(target, DosDateTime(QDateTime::currentDateTime()));
        }
        return true;
    } catch (const std::exception &e) {
        found.AddErrorText(
            WideFormatText(TranslateText(u"!!Datei %s kann nicht kopiert werden"_s), {PathMap::ToNative(current)}),
            {GetExceptionTextW(e)});
        return false;
    }
}

bool CopyEncryptedDocumentWithReferences(const QString &source, const QString &target, const QString &baseUrl,
                                         const QString &key, TCVErrorCascade *messages)
{
    UniForceDirectories(UniExtractFileDir(target));
    if (IsExecutableDocument(source)) {
        QString current;
        CopyProgramFolder(source, target, key, current);
        return false;
    }
    CopyFileIfChanged(source, target);
    if (!TCVFileParser::IsParsableFile(source))
        return true;
    const DocumentServices &services = GetDocumentServices();
    QString address = source;
    if (IsLocalDocumentUrl(baseUrl))
        address = baseUrl;
    else if (IsServedDocument(source) && services.getServerUrl)
        address = services.getServerUrl(source, key);
    TCVFileParser parser;
    parser.Parse(address);
    if (services.purgeServedDocuments)
        services.purgeServedDocuments();
    for (QString &reference : parser.References) {
        if (IsLocalDocumentUrl(reference))
            reference = GetLocalDocumentPath(reference);
    }
    TCVErrorCascade found;
    CopyReferences(parser, source, target, {}, found);
    if (messages)
        messages->AddCascade(found);
    return true;
}
