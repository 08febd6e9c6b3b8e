#include "config/dom_config_file.h"

#include "base/ciphers.h"
#include "base/compression.h"
#include "base/number_date_text.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"

namespace
{
void CheckKeyPart(const QString &part, const QString &key)
{
    const QString text = u"TVakConfigXML: Key darf kein%1 enthalten: %2"_s;
    if (part.contains(u' '))
        throw CVException(text.arg(u"e Leerzeichen"_s, key));
    QChar wrong;
    if (part.contains(u'>'))
        wrong = u'>';
    else if (part.contains(u'<'))
        wrong = u'<';
    else if (const QChar first = part[0]; !(first < u'\x80' && (first.isLetter() || first == u'_')))
        wrong = first;
    if (!wrong.isNull())
        throw CVException(text.arg(u' ' + wrong + u" Zeichen"_s, key));
    CheckConfigName(part);
}
} // namespace

TVakConfigXML::TVakConfigXML(const QString &rootName) : m_rootName(rootName) {}

TVakConfigXML::~TVakConfigXML()
{
    if (m_cacheDepth == 0)
        return;
    m_cacheDepth = 1;
    try {
        EndCache();
    } catch (const std::exception &e) {
        qWarning("%s could not be saved: %s", qUtf8Printable(m_fileName), qUtf8Printable(GetExceptionTextW(e)));
    }
}

void TVakConfigXML::LoadFromFile(const QString &fileName)
{
    m_fileName = fileName;
    m_cacheDepth = 0;
    Reload();
}

void TVakConfigXML::CreateEmptyFile()
{
    CheckConfigName(m_rootName);
    UniForceDirectories(UniExtractFileDir(m_fileName));
    const QByteArray root = m_rootName.toUtf8();
    WriteFile("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<" + root + " Version=\"1.1\">\r\n</" + root + ">\r\n");
}

void TVakConfigXML::Reload()
{
    if (!FileStamp::Of(m_fileName).Exists())
        CreateEmptyFile();
    // Whatever fails from here on: an old document must not replace a file that could not be read.
    m_document.reset();
    m_stamp = FileStamp::Of(m_fileName);
    m_lastLoad.start();

    const auto file = FileOpenWithTimeOut(m_fileName, false, false);
    try {
        m_document = ReadDocument(file->Device(), KeyText);
    } catch (const std::exception &e) {
        if (ShowErrors)
            ShowXmlErrors({GetExceptionTextW(e), PathMap::ToNative(m_fileName)});
        throw CVException(TranslateWideText(u"!!Fehler in Datei:"_s) + u' ' + UniExtractFileName(m_fileName));
    }
}

QByteArray TVakConfigXML::ReadText(QIODevice &content, const QString &keyText)
{
    TFastMemoryStream data;
    if (keyText.isEmpty())
        data.write(content.readAll());
    else if (!DecryptStreamWithText(content, data, keyText))
        return {};
    data.seek(0);
    if (IsCompressedStream(data) && !DecompressMemoryStream(data))
        return {};
    QByteArray document = data.Data();
    if (document.startsWith("\xFF\xFE") || document.startsWith("\xFE\xFF")) {
        const QString text = QStringDecoder(QStringDecoder::Utf16)(document);
        document = text.mid(text.startsWith("<?xml"_L1) ? text.indexOf("?>"_L1) + 2 : 0).toUtf8(); // now in UTF-8
    }
    if (document.startsWith("\xEF\xBB\xBF"))
        document.remove(0, 3);
    // The first line can be missing, but tells whether the key was the right one.
    const bool isXml = document.left(40).contains("<?xml") || (keyText.isEmpty() && document.trimmed().startsWith('<'));
    return isXml ? document : QByteArray();
}

std::unique_ptr<XmlNode> TVakConfigXML::ReadDocument(QIODevice &content, const QString &keyText)
{
    const QByteArray text = ReadText(content, keyText);
    return text.isEmpty() ? nullptr : XmlNode::Read(text);
}

XmlNode &TVakConfigXML::Document()
{
    if (!m_document)
        throw CVException(TranslateWideText(u"!!Fehler in Datei:"_s) + u' ' + UniExtractFileName(m_fileName));
    return *m_document;
}

bool TVakConfigXML::IsReadOnly() const
{
    return HasFileAttr(m_fileName, faReadOnly);
}

void TVakConfigXML::SaveToFile(bool noWrite)
{
    if (noWrite || IsReadOnly())
        return;
    const QByteArray document = Document().ToByteArray({});
    if (UpperCaseText(UniExtractFileExt(m_fileName)) == ".CVK"_L1 && IsExistingFile(m_fileName))
        CopyFileWithProgress(m_fileName, ReplaceFileExtension(m_fileName, u".~cvk"_s));
    WriteFile(document);
}

void TVakConfigXML::WriteFile(const QByteArray &document)
{
    TFastMemoryStream data;
    data.write(document);
    if (Compressed)
        CompressMemoryStream(data, 1);
    const auto file = FileOpenWithTimeOut(m_fileName, true, false);
    data.seek(0);
    if (!KeyText.isEmpty())
        EncryptStreamWithText(data, file->Device(), KeyText);
    else if (file->Device().write(data.Memory(), data.size()) != data.size())
        throw EWriteError(m_fileName);
    file->Commit();
    m_stamp = FileStamp::Of(m_fileName);
}

// What another program wrote is taken over after a while. Without such a change a caller's own work on the document
// would be lost for nothing.
void TVakConfigXML::CheckReload()
{
    if (m_cacheDepth == 0 && m_lastLoad.hasExpired(MaxConfigAgeMs) && FileStamp::Of(m_fileName) != m_stamp)
        Reload();
}

XmlNode &TVakConfigXML::NodeOfKey(const QString &key)
{
    const QStringList parts = QString(m_rootName + u'\\' + key).replace(u'/', u'\\').split(u'\\', Qt::SkipEmptyParts);
    for (const QString &part : parts)
        CheckKeyPart(part, key);
    CheckReload();
    XmlNode *node = &Document();
    for (qsizetype i = node->name == parts.first() ? 1 : 0; i < parts.size(); ++i)
        node = &node->ChildOrNew(parts[i]);
    return *node;
}

void TVakConfigXML::WriteValue(const QString &key, const QString &text)
{
    NodeOfKey(key).text = CleanXmlText(text);
    if (m_cacheDepth == 0)
        SaveToFile();
}

void TVakConfigXML::WriteAttributeValue(const QString &key, const QString &name, const QString &value)
{
    CheckConfigName(name);
    NodeOfKey(key).SetAttribute(name, CleanXmlText(value));
    if (m_cacheDepth == 0)
        SaveToFile();
}

void TVakConfigXML::WriteString(const QString &key, const QString &value)
{
    WriteValue(key, u's' + value);
}

void TVakConfigXML::WriteInteger(const QString &key, int value)
{
    WriteValue(key, u'i' + QString::number(value));
}

void TVakConfigXML::WriteBool(const QString &key, bool value)
{
    WriteValue(key, value ? u"bTrue"_s : u"bFalse"_s);
}

void TVakConfigXML::BeginCache()
{
    if (m_cacheDepth == 0)
        Reload();
    ++m_cacheDepth;
}

void TVakConfigXML::EndCache()
{
    if (m_cacheDepth > 0 && --m_cacheDepth == 0)
        SaveToFile();
}

QString TVakConfigXML::GetNodeText(const XmlNode &node)
{
    QString text = node.text;
    if (text.endsWith(u'\n') && !text.endsWith("\r\n"_L1))
        text.chop(1);
    return text;
}

QString CleanXmlText(const QString &text)
{
    QString clean = WithoutHalfCharacters(text);
    clean.removeIf([](QChar ch) { return ch < u' ' && ch != u'\t' && ch != u'\n' && ch != u'\r'; });
    return clean;
}

QString EscapeXmlText(const QString &text)
{
    QString escaped;
    for (const QChar ch : CleanXmlText(text)) {
        switch (ch.unicode()) {
        case u'\t':
            escaped += "&#x09;"_L1;
            break;
        case u'\n':
            escaped += "&#x0A;"_L1;
            break;
        case u'\r':
            escaped += "&#x0D;"_L1;
            break;
        case u'"':
            escaped += "&quot;"_L1;
            break;
        case u'&':
            escaped += "&amp;"_L1;
            break;
        case u'\'':
            escaped += "&apos;"_L1;
            break;
        case u'<':
            escaped += "&lt;"_L1;
            break;
        case u'>':
            escaped += "&gt;"_L1;
            break;
        default:
            escaped += ch;
        }
    }
    return escaped;
}

QString UnescapeXmlText(const QString &text)
{
    if (!text.contains(u'&'))
        return text;
    static const std::pair<QString, QString> references[] = {
        {u"&lt;"_s, u"<"_s},    {u"&gt;"_s, u">"_s},    {u"&apos;"_s, u"'"_s}, {u"&quot;"_s, u"\""_s},
        {u"&#x0D;"_s, u"\r"_s}, {u"&#x0A;"_s, u"\n"_s}, {u"&#xD;"_s, u"\r"_s}, {u"&#xA;"_s, u"\n"_s},
        {u"&#x09;"_s, u"\t"_s}, {u"&amp;"_s, u"&"_s}, // last: what it starts is text
    };
    QString plain = text;
    for (const auto &[reference, ch] : references)
        plain.replace(reference, ch);
    return plain;
}
