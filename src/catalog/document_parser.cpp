/*
 * Extracts the text of a document and the addresses of the files it needs, and copies those files
 * to another folder. Parse starts a new result and chooses the way by extension; pages and XML
 * documents fill References and Links, office documents only deliver text. The loops work through
 * lists that grow while they run, so frames, style sheets and their parts are followed until
 * nothing new turns up. CopyReferencedFiles then works on the References of the last Parse.
 * Problems are gathered in Errors, which lives on from call to call.
 */
#include "catalog/document_parser.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/file_transfer.h"
#include "base/file_types.h"
#include "base/html_document.h"
#include "base/office_converter.h"
#include "base/path_map.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "config/medium_files.h"

#include <QBuffer>
#include <QXmlStreamReader>

namespace
{
// Larger ones are no text for people. XML takes twenty times its size in memory.
constexpr qint64 MaxPageSize = 100'000'000;
constexpr qint64 MaxXmlSize = 25'000'000;

bool IsXmlDocument(const QString &fileName)
{
    return IsExtInList(UniExtractFileExt(fileName), {"XML"_L1});
}

bool IsPage(const QString &fileName)
{
    // XHTML counts as a page here but is not among the extensions of IsParsableFile, so it is read
    // as a frame and not as the document with which Parse starts.
    return IsExtInList(UniExtractFileExt(fileName), {"HTML"_L1, "HTM"_L1, "XHTML"_L1, "XML"_L1});
}

// Reading a document asks no strangers: what belongs to a local one lies on this computer, what belongs to a page of
// the web on its server. Nor does a stranger's page read what is private.
bool IsFromSamePlace(const QString &document, const QString &file)
{
    return IsHttpUrl(document) ? QUrl(document).authority() == QUrl(file).authority()
                               : !IsHttpUrl(file) && !IsPrivate(UniExtractFileDir(document), file);
}

QString ShownName(const QString &address)
{
    return IsHttpUrl(address) ? address : PathMap::ToNative(address);
}

// The longest end that both paths have in common, from a "\" on.
QString CommonTail(const QString &a, const QString &b)
{
    // Capitals do not matter for the comparison, but the result is cut from the original text.
    // Both are indexed alike, which needs the upper-case copies to have the same length as their
    // originals.
    const QString upperA = UpperCaseText(a);
    const QString upperB = UpperCaseText(b);
    qsizetype tail = 0;
    for (qsizetype size = 1; size <= qMin(a.size(), b.size()) && upperA[a.size() - size] == upperB[b.size() - size];
         ++size) {
        // Only a backslash ends a match, so half a folder name counts for nothing. For
        // C:\cat\DOKU\A1 and D:\media\DOKU\A1 the tail is \DOKU\A1, 8 characters; the comparison
        // stops at the "t" of cat against the "a" of media.
        if (a[a.size() - size] == u'\\')
            tail = size;
    }
    return a.right(tail);
}

// Ends downloads that take too long.
class DownloadGuard : public RunReport
{
public:
    explicit DownloadGuard(const QDeadlineTimer &limit) : m_limit(limit) {}

private:
    void ShowPosition(const QString &, qint64, qint64) override
    {
        if (m_limit.hasExpired())
            Cancel();
    }
    // A reference to the caller's deadline, which has to outlive the guard.
    const QDeadlineTimer &m_limit;
};

// Documents use names that only their DTD declares.
class AnyEntity : public QXmlStreamEntityResolver
{
    // Without a replacement the reader stops with an error at the first undeclared name, and the
    // references behind it would be lost.
    QString resolveUndeclaredEntity(const QString &) override { return u" "_s; }
};
} // namespace

bool TCVFileParser::IsParsableFile(const QString &fileName)
{
    const QString extension = UniExtractFileExt(fileName);
    return IsExtInList(extension, {"HTML"_L1, "HTM"_L1, "RTF"_L1, "XML"_L1}) || IsWordFileExt(extension);
}

void TCVFileParser::Parse(const QString &fileOrUrl, bool writeText)
{
    // The former result goes even if the new file cannot be parsed. Errors is left alone, as it
    // gathers the messages of several calls.
    References.clear();
    Links.clear();
    if (!IsParsableFile(fileOrUrl))
        return;
    // One clock for the page, its frames and their downloads; it is not started again for each of
    // them. Office documents have their own limit in OfficeSeconds.
    m_limit.setRemainingTime(std::chrono::seconds(PageSeconds));
    try {
        if (writeText)
            OpenTextFile();
        // Closes the text file on an exception too, before the handler below reports it.
        const auto close = qScopeGuard([this] { CloseTextFile(); });
        // XML has to be asked for first, since IsPage accepts it as well. An office document
        // yields nothing but text, so without writeText it is not even opened.
        if (IsXmlDocument(fileOrUrl))
            ParseXmlDocument(fileOrUrl);
        else if (IsPage(fileOrUrl))
            ParsePages(fileOrUrl);
        else if (writeText)
            ParseOfficeDocument(fileOrUrl);
    } catch (const std::exception &e) {
        AddError(fileOrUrl, GetExceptionTextW(e));
    }
    // Sorting waits until the end because ParseStyleSheets walks this list by index while adding
    // to it.
    References.sort();
}

void TCVFileParser::AddError(const QString &address, const QString &reason)
{
    Errors << ShownName(address) + u": "_s + reason;
}

// Empty addresses and those that end in a delimiter, and so name a folder, are dropped. The test
// for duplicates is also what lets ParseStyleSheets come to an end.
void TCVFileParser::AddReference(const QString &address)
{
    if (!address.isEmpty() && !address.endsWith(u'\\') && !address.endsWith(u'/') && !References.contains(address))
        References << address;
}

QByteArray TCVFileParser::Load(const QString &fileOrUrl) const
{
    if (!IsHttpUrl(fileOrUrl)) {
        if (!IsExistingFile(fileOrUrl))
            throw CVException(TranslateText(u"!!Datei nicht gefunden"_s));
        // The size is asked before reading, so that too large a file never gets into memory. A
        // local XML file of 30,000,000 bytes is refused, while an HTML file of that size is read.
        const qint64 size = QueryFileSize(fileOrUrl);
        if (size > (IsXmlDocument(fileOrUrl) ? MaxXmlSize : MaxPageSize))
            throw CVException(TranslateText(u"!!Das Dokument ist zu groß"_s) + u" ("_s + FormatFileSize(size) + u')');
        QByteArray content;
        ReadFileToString(fileOrUrl, content);
        return content;
    }
    const DownloadLimit limit = OnTimeout ? OnTimeout() : DownloadLimit();
    FileTransfer transfer;
    transfer.TimeoutSeconds = limit.seconds;
    transfer.AbsoluteTimeout = limit.isAbsolute;
    transfer.MaxSize = MaxPageSize;
    QBuffer content;
    content.open(QIODevice::WriteOnly);
    // The transfer has its own time limit for each file. The guard adds the deadline of the whole
    // page, so many small downloads cannot exceed it together.
    DownloadGuard guard(m_limit);
    transfer.Get(fileOrUrl, content, guard);
    return content.data();
}

// The page, and those in its frames, each once.
void TCVFileParser::ParsePages(const QString &first)
{
    QStringList pages{first};
    for (qsizetype i = 0; i < pages.size(); ++i) {
        // A copy, because ParsePage appends frames to the list and can thereby move its elements.
        const QString page = pages[i];
        AddReference(ResolveAddress(page, {}));
        // Each page has its own handler: a frame that cannot be read costs only itself, and the
        // others still give their references.
        try {
            ParsePage(page, pages);
        } catch (const std::exception &e) {
            AddError(page, GetExceptionTextW(e));
        }
    }
    ParseStyleSheets();
}

void TCVFileParser::ParsePage(const QString &address, QStringList &pages)
{
    const QByteArray content = Load(address);
    const auto loadPart = [&](const QString &file) {
        if (!IsFromSamePlace(address, file))
            throw CVException(TranslateText(u"!!Dateien anderer Computer werden nicht gelesen"_s));
        return Load(file);
    };
    const HtmlDocument page = IsXmlDocument(address) ? HtmlDocument::FromXml(content, address, loadPart, m_limit)
                                                     : HtmlDocument::FromHtml(content, m_limit);
    if (m_text.isOpen())
        WriteTextPiece(page.text);
    // The base that a page declares can be relative itself, so it is resolved against the page's
    // address first.
    const QString base = page.base.isEmpty() ? address : ResolveAddress(address, page.base);
    for (const QString &file : page.files)
        AddReference(ResolveAddress(base, file));
    for (const QString &link : page.links) {
        if (const QString linked = ResolveAddress(base, link); IsPage(linked) && !Links.contains(linked))
            Links << linked;
    }
    // Players carry their media in the address. "player.swf?file=a.flv" is split into "player.swf"
    // and "file=a.flv"; both are added, and so is "a.flv", the value after the first equals sign.
    for (const QString &player : page.players) {
        if (ResolveAddress(base, player).isEmpty())
            continue;
        for (const QString &part : player.split(u'?', Qt::SkipEmptyParts)) {
            AddReference(ResolveAddress(base, part));
            if (const QString value = part.section(u'=', 1); !value.isEmpty())
                AddReference(ResolveAddress(base, value));
        }
    }
    for (const QString &source : page.frames) {
        const QString frame = ResolveAddress(base, source);
        AddReference(frame);
        // Addresses on the web need no extension to be pages, so each web frame counts as one. A
        // local frame needs the extension of a page; otherwise it stays a mere reference.
        const bool isPage = IsHttpUrl(frame) || IsPage(frame);
        if (!frame.isEmpty() && isPage && IsFromSamePlace(address, frame) && !pages.contains(frame))
            pages << frame;
    }
}

// What the style sheets of pages refer to in turn.
void TCVFileParser::ParseStyleSheets()
{
    // Sheets found here are appended to the same list and reached later in this loop, so imports
    // of imports are followed. Only local sheets are opened.
    for (qsizetype i = 0; i < References.size(); ++i) {
        const QString file = References[i];
        if (!IsExtInList(UniExtractFileExt(file), {"CSS"_L1}) || IsHttpUrl(file) || !IsExistingFile(file))
            continue;
        for (const QString &address : FindStyleSheetAddresses(QString::fromUtf8(Load(file))))
            AddReference(ResolveAddress(file, address));
    }
}

void TCVFileParser::ParseXmlDocument(const QString &document)
{
    QStringList files{document};
    for (qsizetype i = 0; i < files.size(); ++i) {
        bool isXml = false;
        try {
            isXml = ReadXmlReferences(files[i], document, files);
        } catch (const std::exception &e) {
            AddError(files[i], GetExceptionTextW(e));
        }
        // Only the document itself decides whether a page is made. A style sheet that cannot be
        // read is reported, and the page is tried all the same.
        if (files[i] == document && !isXml)
            return;
    }
    ParsePages(document);
}

// Adds the document type, the style sheets and their parts; false for a file that is no XML.
bool TCVFileParser::ReadXmlReferences(const QString &file, const QString &document, QStringList &further)
{
    QByteArray content = Load(file);
    if (content.isEmpty()) {
        Errors << TranslateText(u"!!Datei hat die Länge 0:"_s) + u' ' + ShownName(file);
        return false;
    }
    // The byte order mark has to go, since the test below looks for the declaration at the very
    // start.
    if (content.startsWith("\xEF\xBB\xBF"))
        content.remove(0, 3);
    QBuffer start(&content);
    start.open(QIODevice::ReadOnly);
    if (!StreamStartsWithXmlDeclaration(start)) {
        // The beginning of the file is added to the message to show what it holds instead. It ends
        // at the first zero byte, even before 256 bytes are reached.
        Errors << TranslateText(u"!!Der XML-Header ist unvollständig oder fehlt in Datei:"_s) + u' ' + ShownName(file)
               << AnsiToText(QByteArray(content.left(256).constData()));
        return false;
    }
    // Each address becomes a reference, but only style sheets other than CSS are read in turn, if
    // they come from the document's own place. Since each is listed once, sheets that include each
    // other do not go round in circles.
    const auto addModule = [&](const QString &address) {
        AddReference(address);
        const bool isModule = !address.isEmpty() && !IsExtInList(UniExtractFileExt(address), {"CSS"_L1});
        if (isModule && IsFromSamePlace(document, address) && !further.contains(address))
            further << address;
    };
    // The reader hands over the data of a processing instruction as plain text, not as attributes.
    // From type="text/xsl" href="a.xsl" this captures a.xsl.
    static const QRegularExpression sheet(u"\\bhref\\s*=\\s*[\"']([^\"']+)"_s,
                                          QRegularExpression::CaseInsensitiveOption);
    AnyEntity entities;
    QXmlStreamReader reader(content);
    reader.setEntityResolver(&entities);
    while (!reader.atEnd()) {
        const auto token = reader.readNext();
        if (token == QXmlStreamReader::DTD && !reader.dtdSystemId().isEmpty())
            AddReference(ResolveAddress(document, reader.dtdSystemId().toString()));
        else if (token == QXmlStreamReader::ProcessingInstruction)
            addModule(ResolveAddress(document, sheet.match(reader.processingInstructionData()).captured(1)));
        else if (token == QXmlStreamReader::StartElement &&
                 (reader.qualifiedName() == "xsl:include"_L1 || reader.qualifiedName() == "xsl:import"_L1))
            addModule(ResolveAddress(file, reader.attributes().value("href"_L1).toString()));
    }
    return true; // what is damaged is told when the page is made
}

void TCVFileParser::ParseOfficeDocument(const QString &fileName)
{
    for (const QString &line : ReadOfficeText(fileName, OfficeSeconds * 1000).split(u'\n'))
        WriteTextPiece(line);
}

void TCVFileParser::OpenTextFile()
{
    // The file then stays closed, and WriteTextPiece does nothing.
    if (OutputTextFile.isEmpty())
        return;
    m_text.setFileName(PathMap::ToNative(OutputTextFile));
    if (!m_text.open(QIODevice::WriteOnly))
        throw EFCreateError(OutputTextFile);
    m_piecesOnLine = 0;
}

void TCVFileParser::WriteTextPiece(const QString &text)
{
    constexpr int maxPieces = 21;
    if (!m_text.isOpen())
        return;
    // A blank goes before each piece except the first of a line. The 21st piece ends the line and
    // sets the counter back to 0.
    QByteArray bytes = (m_piecesOnLine > 0 ? " " : "") + text.toUtf8();
    if (++m_piecesOnLine == maxPieces) {
        bytes += "\r\n";
        m_piecesOnLine = 0;
    }
    // Flushing at once brings a full disk to light here, where it can still be reported. Otherwise
    // part of the text could wait in the buffer until the file is closed.
    if (m_text.write(bytes) != bytes.size() || !m_text.flush())
        throw EWriteError(OutputTextFile);
}

QString TCVFileParser::GetPlace(const QString &reference, const QString &sourceFolder, const QString &targetFolder)
{
    QString source = StripTrailingDelimiters(sourceFolder);
    QString folder = StripTrailingDelimiters(targetFolder);
    QString path = NormalPath(reference);
    if (!StripBaseDirectory(source, path)) {
        // A reference beside the source folder still gets a place if both folders end alike. From
        // C:\cat\DOKU\A1 to D:\media\DOKU\A1 the tail \DOKU\A1 is cut off both, and
        // C:\cat\DOKU\B2\x.png goes to D:\media\DOKU\B2\x.png. Without a common tail it gets none.
        const qsizetype tail = CommonTail(source, folder).size();
        path = NormalPath(reference);
        folder.chop(tail);
        source.chop(tail);
        if (tail == 0 || !StripBaseDirectory(source, path))
            return {};
    }
    // A page can come from a stranger, and name what its reader has beside it.
    if (PathMap::IsInside(source, PathMap::FromNative(QDir::homePath())))
        return {};
    const QString place = folder + u'\\' + path;
    return PathMap::IsInside(folder, place) ? place : QString();
}

// Whether no link leads out of the folder that holds both: pages can share what lies beside their own folder.
static bool StaysInFolder(QString folder, const QString &reference)
{
    const QString path = NormalPath(reference);
    // Climbs until the folder holds the file. For C:\a\b and C:\a\img\x.png that is C:\a, against
    // which the path is then tested.
    for (QString rest = path; !StripBaseDirectory(folder, rest); rest = path)
        folder = UniExtractFileDir(folder);
    return PathMap::IsInside(folder, path);
}

void TCVFileParser::CopyReferencedFiles(const QString &sourceFolder, const QString &targetFolder, const QString &key)
{
    for (const QString &reference : std::as_const(References)) {
        if (reference.isEmpty() || IsHttpUrl(reference))
            continue;
        QString place = GetPlace(reference, sourceFolder, targetFolder);
        if (!place.isEmpty() && !ImportedFolder.isEmpty() && !StaysInFolder(ImportedFolder, reference))
            place.clear();
        // Existence is tested before the place, so a file that is gone is reported as not found
        // even if it would have been left behind anyway.
        if (!IsExistingFile(reference))
            Errors << WideFormatText(TranslateText(u"!!Datei: %s wurde nicht gefunden"_s),
                                     {ShownName(NormalPath(reference))});
        else if (place.isEmpty() || IsPrivate(sourceFolder, reference))
            Errors << WideFormatText(
                TranslateText(u"!!Datei %s wird nicht mitgenommen. Bitte legen Sie das Dokument mit "
                              "seinen Bildern in einen eigenen Ordner."_s),
                {ShownName(NormalPath(reference))});
        else
            CopyReferencedFile(reference, place, key);
    }
}

// Catches its own exceptions, so that one file that cannot be copied does not keep the remaining
// references from their turn.
void TCVFileParser::CopyReferencedFile(const QString &source, const QString &target, const QString &key)
{
    try {
        // A file of the same content is no conflict, so documents can share pictures.
        if (KeepOthers && IsExistingFile(target) && !CompareFiles(source, target))
            throw CVException(TranslateText(u"!!Ein anderes Dokument hat schon eine Datei dieses Namens"_s));
        const QFileInfo original(PathMap::ToNative(source));
        // If the target's native name differs from the source's, and the source folder also has a
        // file of that other name, two different files would end up in one.
        const QString stored = QFileInfo(PathMap::ToNative(target)).fileName();
        if (stored != original.fileName() && original.dir().exists(stored)) // beside "a.png" lies "A.png"
            throw CVException(TranslateText(u"!!Ein anderes Dokument hat schon eine Datei dieses Namens"_s));
        UniForceDirectories(UniExtractFileDir(target));
        // A new edition takes precedence over the key, which is then not used. HasReplaced stays
        // true once a file was replaced, whatever the later ones give.
        if (IsNewEdition)
            HasReplaced |= ReplaceChangedFile(source, target);
        else if (key.isEmpty())
            CopyFileIfChanged(source, target);
        else
            EncryptFileToFile(source, target, key);
    } catch (const std::exception &e) {
        AddError(source, GetExceptionTextW(e));
    }
}
