#include "media/copy/copy_files.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/general_routines.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "catalog/document_copy.h"
#include "catalog/document_links.h"
#include "catalog/document_parser.h"
#include "config/medium_files.h"
#include "config/user_folder.h"
#include "dbbackends/database_settings.h"

namespace
{
const QString importKey = u"PELMAR\\IMPORT\\DokuExcel\\"_s;

// What lies in none of the folders only loses its drive.
QString ShortenPath(const QString &path, const QStringList &folders)
{
    QString name = path;
    for (const QString &folder : folders) {
        if (folder.isEmpty())
            continue;
        name = path;
        if (StripBaseDirectory(folder, name))
            return name;
    }
    return name;
}

int GetMaxNameLength(TVakConfig &config)
{
    const auto description = config.GetDataBaseDescription();
    const TVakDataBaseField *field = description->FindField(u"DOKU"_s, u"D_FILE"_s);
    return field ? field->GetSize() : 0;
}

// Whether a name is the other one, or was made from it because that was taken.
bool IsMadeFrom(const QString &name, const QString &original)
{
    const QString stem = StripFileExtension(name);
    const QString originalStem = StripFileExtension(original);
    if (!SameTextNoCase(UniExtractFileExt(name), UniExtractFileExt(original)) ||
        !stem.startsWith(originalStem, Qt::CaseInsensitive))
        return false;
    const QString number = stem.mid(originalStem.size());
    return number.isEmpty() || (number.startsWith(u'_') && IsIntegerText(number.mid(1)));
}
} // namespace

DocumentFileCopier::DocumentFileCopier(RecordCopier &records)
    : m_records(records), m_sourceFolder(StripTrailingDelimiters(records.GetSource().GetConfig().GetPdfPath())),
      m_targetFolder(StripTrailingDelimiters(records.GetTarget().GetPdfPath())),
      m_importFolder(StripTrailingDelimiters(records.GetSource().GetConfig().ReadFileName(importKey + u"PDFPfad"_s))),
      m_servesImported(records.GetSource().GetConfig().ReadBool(importKey + u"UseSourceDocu"_s, false)),
      m_maxNameLength(GetMaxNameLength(records.GetSource().GetConfig()))
{
}

DocumentFileCopier::File DocumentFileCopier::FindFile(TVakRecord &document)
{
    const QString stored = document.ValueOrEmpty(u"D_FILE"_s);
    const bool isServed = IsLocalDocumentUrl(stored);
    if (stored.isEmpty() || (IsHttpUrl(stored) && !isServed))
        return {};
    const QString name = NormalPath(isServed ? GetLocalDocumentPath(stored) : stored);
    const QString targetFolder = GetTargetFolder(document.ValueOrEmpty(u"D_SPRACH"_s));
    if (!IsFullPathName(name) && !name.startsWith(".."_L1) && PathMap::IsInside(m_sourceFolder, name)) {
        const QString source = (isServed && m_servesImported ? m_importFolder : m_sourceFolder) + u'\\' + name;
        m_sources.insert(UpperCaseText(name), source);
        return {source, targetFolder + u'\\' + name};
    }
    const QString source = ExpandRelativePath(name, m_sourceFolder);
    const QString shortName = FindPlace(document, source);
    document.SetValue(u"D_FILE"_s, shortName);
    return {source, targetFolder + u'\\' + shortName};
}

QString DocumentFileCopier::GetTargetFolder(const QString &language) const
{
    if (!m_records.GetSettings().documentsByLanguage)
        return m_targetFolder;
    return m_records.GetTarget().GetDatabaseDirectory() + u'_' + language + u"\\Doku"_s;
}

// Of a file from elsewhere. The receivers of an update have it where they had it before.
QString DocumentFileCopier::FindPlace(const TVakRecord &document, const QString &source)
{
    QString name = ShortenPath(source, {m_sourceFolder, m_importFolder});
    if (name.size() > m_maxNameLength)
        name = UniExtractFileName(source);
    TVakRecord former;
    if (m_records.IsUpdate() &&
        m_records.GetSettings().reference->ReadDokuRecord(former, document.ValueOrEmpty(u"D_SPRACH"_s),
                                                          document.GetKey(u"D_NR"_s, u"D_VER"_s))) {
        const QString formerName = former.ValueOrEmpty(u"D_FILE"_s);
        if (IsMadeFrom(formerName, name)) {
            m_sources.insert(UpperCaseText(formerName), source);
            return formerName;
        }
    }
    return GetFreeName(name, source);
}

// Files from different folders can have the same name once these are shortened.
QString DocumentFileCopier::GetFreeName(const QString &name, const QString &source)
{
    const auto isTaken = [&](const QString &free) {
        const auto known = m_sources.constFind(UpperCaseText(free));
        if (known != m_sources.cend())
            return *known != source;
        return m_records.IsUpdate() &&
               m_records.GetSettings().reference->RecordExists(u"DOKU"_s, {u"D_FILE"_s}, {free});
    };
    const QString free = FindFreeName(name, isTaken);
    m_sources.insert(UpperCaseText(free), source);
    return free;
}

// A page is as new as the newest of its pictures and style sheets.
bool DocumentFileCopier::IsDue(const File &file, const QString &storedFile) const
{
    if (!m_records.IsUpdate())
        return true;
    const QString folder = m_records.GetSettings().reference->GetConfig().GetPdfPath();
    const QString name = IsLocalDocumentUrl(storedFile) ? GetLocalDocumentPath(storedFile) : storedFile;
    const QString former = StripTrailingDelimiters(folder) + u'\\' + name;
    // What was protected or unpacked only keeps the packed time. An older file can take the place of a newer one.
    const auto differs = [](const QString &a, const QString &b) {
        return QueryFileAge(a) != QueryFileAge(b) && !CompareFiles(a, b);
    };
    if (!IsExistingFile(former) || differs(file.source, former))
        return true;
    TCVFileParser parser;
    if (TCVFileParser::IsParsableFile(file.source))
        parser.Parse(file.source);
    return std::ranges::any_of(parser.References, [&](const QString &reference) {
        const QString place =
            TCVFileParser::GetPlace(reference, UniExtractFileDir(file.source), UniExtractFileDir(former));
        return !place.isEmpty() && IsExistingFile(reference) &&
               (IsExistingFile(place) ? differs(reference, place)
                                      : quint32(QueryFileAge(reference)) > quint32(QueryFileAge(former)));
    });
}

bool DocumentFileCopier::CopyFile(TVakRecord &document)
{
    if (!m_records.GetSettings().documentFiles)
        return false;
    const QString stored = document.ValueOrEmpty(u"D_FILE"_s);
    const File file = FindFile(document);
    if (file.source.isEmpty())
        return false;
    const bool isPrivate = IsPrivate(m_records.GetSource().GetConfig(), file.source);
    if (isPrivate || !IsExistingFile(file.source)) {
        const QString text = isPrivate ? GetLeftBehindText(m_records.GetSource().GetConfig(), file.source)
                                       : WideFormatText(TranslateWideText(u"!!Datei %s nicht gefunden!"_s),
                                                        {PathMap::ToNative(file.source)});
        m_records.GetReport().Message(text, mlWarning);
        return false;
    }
    if (!IsDue(file, document.Value(u"D_FILE"_s)))
        return false;
    CopyDocFile({.language = document.ValueOrEmpty(u"D_SPRACH"_s),
                 .document = document.GetKey(u"D_NR"_s, u"D_VER"_s),
                 .source = file.source,
                 .target = file.target,
                 .storedFile = stored,
                 .password = m_records.GetSettings().password});
    CopyWordFile(file);
    return true;
}

void DocumentFileCopier::CopyDocFile(const DocumentFileCopy &file)
{
    TPluginApiWrapper *wrapper = m_records.GetSettings().wrapper;
    QStringList messages;
    std::optional<bool> isCopied;
    if (wrapper)
        isCopied = wrapper->CopyDocumentFile(file, messages);
    if (!isCopied) {
        TCVErrorCascade errors;
        const QString url = IsHttpUrl(file.storedFile) ? file.storedFile : QString();
        TVakConfig &config = m_records.GetSource().GetConfig();
        const QString catalogue = UniExtractFileDir(config.GetMainConfigFile());
        isCopied = CopyDocumentWithReferences(
            file.source, file.target,
            {.baseUrl = url,
             .key = file.password,
             .sharedFolder = m_sourceFolder,
             .catalogueFolders = {catalogue, config.Read(Settings::h2DataFolder), config.GetLocalDataBaseFolder(),
                                  catalogue + UserFolder::sharedEntries}},
            &errors);
        for (int i = 0; i < errors.Count(); ++i)
            messages << TranslateWideText(errors.GetError(i).Message) << errors.GetError(i).Details;
    }
    if (wrapper)
        wrapper->ConfirmTableImport(file, messages);
    m_records.counts.documents += *isCopied;
    if (!*isCopied && GetFreeSpace(m_records.GetTarget().GetDatabaseDirectory()) < QueryFileSize(file.source))
        throw EFCreateError(file.target, ENOSPC);
    // Each once: a picture can be missing for a thousand pages.
    if (*isCopied) {
        messages.removeIf([this](const QString &message) { return m_toldMessages.contains(message); });
        m_toldMessages.unite({messages.begin(), messages.end()});
    }
    if (messages.isEmpty())
        return;
    RunReport &report = m_records.GetReport();
    report.Message(TranslateWideText(u"!!Fehler in"_s) + u' ' + PathMap::ToNative(file.source),
                   *isCopied ? mlWarning : mlError);
    for (const QString &message : std::as_const(messages))
        report.Message(Indented(message));
}

// The words of a document with their places, which were found when it was indexed.
void DocumentFileCopier::CopyWordFile(const File &file)
{
    const QString plain = BuildMirroredFileName(file.source, m_sourceFolder, u".xml"_s);
    const QString packed = plain + u'z';
    const bool isPacked = IsExistingFile(packed) && SourceIsNewer(plain, packed);
    const QString source = isPacked ? packed : plain;
    const QString target = file.target + (isPacked ? ".xmlz"_L1 : ".xml"_L1);
    if (!CanTakeAlong(m_records.GetSource().GetConfig(), source) || UpperCaseText(source) == UpperCaseText(target))
        return;
    if (const QString &password = m_records.GetSettings().password; password.isEmpty())
        CopyFileWithProgress(source, target);
    else
        EncryptFileToFile(source, target, password);
}
