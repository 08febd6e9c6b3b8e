/*
 * Streams an SVG document token by token from a reader into a writer, leaving out active elements
 * and attributes and turning links to picture files into data URLs. PrepareSvgFile unpacks the
 * source, runs SvgCopy over it and uses what the copy reports, changes and missing links, to
 * choose the file to return and the errors to list. A linked SVG drawing passes through a second
 * SvgCopy, whose missing links join those of the outer one.
 */
#include "drawings/svg_prepare.h"

#include "drawings/svg_scene.h"

#include "base/base64.h"
#include "base/compression.h"
#include "base/file_system.h"
#include "base/file_types.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "imaging/picture_format.h"

#include <QXmlStreamReader>

namespace
{
QStringView LocalNameOf(QStringView qualifiedName)
{
    // Without a colon lastIndexOf gives -1, so the cut is at 0 and the whole name remains;
    // "xlink:href" has it at 5 and gives "href".
    return qualifiedName.sliced(qualifiedName.lastIndexOf(u':') + 1);
}

// Elements that run something or show another page.
bool IsActiveElement(QStringView name)
{
    static const QSet<QString> names{u"script"_s, u"handler"_s, u"iframe"_s, u"object"_s, u"embed"_s};
    return names.contains(LowerCaseText(name.toString()));
}

bool IsActiveAttribute(QStringView name, const QString &value)
{
    static const QRegularExpression ignored(u"[\\x00-\\x20]"_s); // as browsers do
    // The colon test spares most values the copy and the search. Blanks and control characters go
    // before the search, so "java script:" is found as well.
    return name.startsWith("on"_L1, Qt::CaseInsensitive) ||
           (value.contains(u':') && QString(value).remove(ignored).contains("javascript:"_L1, Qt::CaseInsensitive));
}

bool IsPicture(QByteArray &file)
{
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    int compression;
    const int type = DetectPictureFormat(stream, compression);
    // Of TIFF only the two classic headers pass, little-endian and big-endian. The literal with
    // the zero byte keeps its full length as a QByteArray, so all four bytes are compared.
    if (type == ptTiff)
        return file.startsWith("II*"_ba) || file.startsWith("MM\0*"_ba);
    return true;
}

QString FindLinkedFile(const QString &link, const QString &folder)
{
    if (link.startsWith("file:"_L1, Qt::CaseInsensitive))
        return PathMap::FromNative(QUrl(link).toLocalFile());
    // The link as written comes first, then its decoded form: "a%20b.png" may be the real name of
    // a file, and otherwise "a b.png" is tried.
    for (const QString &path : {link, QUrl::fromPercentEncoding(link.toUtf8())}) {
        const QString full = ExpandRelativePath(path, folder);
        if (IsExistingFile(full))
            return full;
    }
    return {};
}

// Copies a document without what is active and with its pictures inside.
class SvgCopy
{
public:
    SvgCopy(const QByteArray &document, const QString &folder, bool isInside = false)
        : m_reader(document), m_writer(&m_copy), m_folder(folder), m_isInside(isInside)
    {
        // Names and prefixes stay as they are.
        m_reader.setNamespaceProcessing(false);
    }

    // Raises CVException for a damaged document.
    const QByteArray &Make()
    {
        while (!m_reader.atEnd())
            CopyNext();
        // The reader is at its end after an error too, so the end of the loop alone does not tell
        // whether the document was complete.
        if (m_reader.hasError())
            throw CVException(m_reader.errorString());
        // The reference points into this object and is valid only as long as it lives.
        return m_copy;
    }
    bool IsChanged() const { return m_changed; }
    // Links to pictures that could not be taken along.
    const QStringList &GetMissing() const { return m_missing; }

private:
    void CopyNext()
    {
        switch (m_reader.readNext()) {
        case QXmlStreamReader::StartElement:
            CopyElement();
            break;
        case QXmlStreamReader::DTD: // entities are in their places by now
        case QXmlStreamReader::EntityReference:
        // Nothing to copy: the error ends the loop in Make, which then raises.
        case QXmlStreamReader::Invalid:
            break;
        default:
            m_writer.writeCurrentToken(m_reader);
        }
    }

    void CopyElement()
    {
        const QString name = m_reader.qualifiedName().toString();
        if (IsActiveElement(LocalNameOf(name))) {
            // This reads up to and including the matching end tag, so CopyNext never passes on an
            // end without a start.
            m_reader.skipCurrentElement();
            m_changed = true;
            return;
        }
        // The tag stays open for the attributes below. Its end is written by CopyNext when the
        // reader reaches the end token.
        m_writer.writeStartElement(name);
        for (const QXmlStreamAttribute &attribute : m_reader.attributes()) {
            const QStringView attributeName = attribute.qualifiedName();
            const QString value = attribute.value().toString();
            // This test comes before the one for links, so that a link that runs a script is
            // dropped instead of being looked up as a file.
            if (IsActiveAttribute(attributeName, value))
                m_changed = true;
            else if (LocalNameOf(attributeName) == "href"_L1)
                m_writer.writeAttribute(attributeName.toString(), Embed(LocalNameOf(name), value));
            else
                m_writer.writeAttribute(attributeName.toString(), value);
        }
    }

    QString Embed(QStringView element, const QString &link)
    {
        const bool isPicture = element == "image"_L1 || element == "feImage"_L1;
        // Links of other elements, such as "a", lead somewhere but are not needed for drawing, so
        // they stay.
        if (!isPicture && element != "use"_L1)
            return link;
        if (link.isEmpty() || link.startsWith(u'#') || link.startsWith("data:"_L1, Qt::CaseInsensitive))
            return link;
        const QString fileName = FindLinkedFile(link, m_folder);
        // Something used from another file cannot be taken along: the picture stays empty, and the
        // link is listed as missing.
        const QByteArray picture = isPicture ? ReadPicture(fileName) : QByteArray();
        if (picture.isEmpty()) {
            if (!m_missing.contains(link))
                m_missing << link;
            return link;
        }
        m_changed = true;
        const QString kind = GetFileExtWithoutDot(fileName);
        // The type comes from the file's extension, "png" giving "data:image/png". Drawings get
        // "svg+xml", which fits because ReadPicture returns them unpacked.
        return u"data:image/%1;base64,\r\n%2"_s.arg(IsSvgFileExt(kind) ? u"svg+xml"_s : kind,
                                                    QLatin1StringView(EncodeBase64(picture)));
    }

    // Empty for what is none. What a drawing inside links to in turn could have no end.
    QByteArray ReadPicture(const QString &fileName)
    {
        // An unreadable file or a damaged inner drawing must not spoil the outer one: the error
        // becomes an empty result, and Embed lists the link.
        try {
            QByteArray file;
            if (!fileName.isEmpty())
                ReadFileToString(fileName, file);
            if (!IsSvgFileExt(GetFileExtWithoutDot(fileName)))
                return IsPicture(file) ? file : QByteArray();
            // One level only: if A shows B.svg and B shows C.svg, B is embedded in A, and C is
            // reported as missing.
            if (m_isInside)
                return {};
            // Relative links of the inner drawing start from its own folder, not from that of the
            // outer one.
            SvgCopy drawing(UnpackSvg(file), UniExtractFileDir(fileName), true);
            const QByteArray copy = drawing.Make();
            m_missing << drawing.GetMissing();
            m_missing.removeDuplicates();
            return copy;
        } catch (const CVException &) {
            return {};
        }
    }

    QXmlStreamReader m_reader;
    QByteArray m_copy;
    // Must stand after m_copy: members are made in this order, and the writer holds a pointer to
    // that array.
    QXmlStreamWriter m_writer;
    const QString m_folder;
    const bool m_isInside; // a drawing that is a picture in another
    bool m_changed = false;
    QStringList m_missing;
};
} // namespace

QString PrepareSvgFile(const QString &sourceName, QStringList *errors, bool compress)
{
    try {
        QByteArray file;
        ReadFileToString(sourceName, file);
        const QByteArray document = UnpackSvg(file);
        SvgCopy copy(document, UniExtractFileDir(sourceName));
        QByteArray result = copy.Make();
        if (errors) {
            const QString text = TranslateText(u"!!Grafik (%s) konnte nicht importiert werden."_s);
            for (const QString &link : copy.GetMissing())
                *errors << PathMap::ToNative(sourceName) + u": "_s + WideFormatText(text, {link});
        }
        // UnpackSvg returns a plain file as it is, so a difference means that the source was
        // compressed.
        if (!copy.IsChanged() && document != file)
            return sourceName;
        if (compress) {
            QBuffer plain(&result), packed;
            plain.open(QIODevice::ReadOnly);
            packed.open(QIODevice::WriteOnly);
            CompressStream(plain, packed, 0);
            // The buffer above reads from result itself, so result can be replaced only when the
            // compression is done.
            result = packed.data();
        }
        // The extension stays that of the source even if the contents are now packed; UnpackSvg
        // goes by the contents, not by the name.
        const QString resultName = MakeTempFileName(GetFileExtWithoutDot(sourceName));
        WriteStringToFile(resultName, result);
        return resultName;
    } catch (const std::exception &) {
        // Wider than CVException, so that other failures also end in an empty name. Missing
        // pictures may already be in the list by then.
        if (errors)
            *errors << TranslateWideText(u"!!Fehler in Datei:"_s) + u' ' + PathMap::ToNative(sourceName);
        return {};
    }
}
