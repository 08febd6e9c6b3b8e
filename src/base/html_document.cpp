#include "base/html_document.h"

#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <QStringDecoder>

#include <libxml/HTMLparser.h>
#include <libxml/parserInternals.h>
#include <libxml/uri.h>
#include <libxslt/documents.h>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/xsltInternals.h>
#include <libxslt/xsltutils.h>

#include <condition_variable>
#include <mutex>
#include <thread>

namespace
{
QString FromXmlText(const xmlChar *text, int size = -1)
{
    return QString::fromUtf8(reinterpret_cast<const char *>(text), size);
}

[[noreturn]] void ThrowTimeIsOver()
{
    throw CVException(TranslateWideText(u"!!Das Dokument konnte nicht in der vorgesehenen Zeit gelesen werden"_s));
}

// In UTF-8, whatever the page is written in. Without a declaration it is UTF-8 where that is possible.
QByteArray DecodePage(const QByteArray &page)
{
    const auto encoding = QStringConverter::encodingForHtml(page);
    // Browsers read Latin 1 as the larger code page too.
    if (encoding == QStringConverter::Latin1)
        return Cp1252ToText(page).toUtf8();
    if (encoding && encoding != QStringConverter::Utf8)
        return QString(QStringDecoder(*encoding)(page)).toUtf8();
    if (page.isValidUtf8())
        return page;
    QStringDecoder declared = QStringDecoder::decoderForHtml(page);
    const bool isUndeclared = !declared.isValid() || declared.name() == "UTF-8"_L1;
    if (isUndeclared && !page.left(2000).toLower().contains("utf-8"))
        return AnsiToText(page).toUtf8();
    return QString(declared(page)).toUtf8();
}

// Collects text and addresses while the parser goes through a page; there is never a tree of it in memory.
class PageReader
{
public:
    // All text of a document that is no page counts.
    PageReader(HtmlDocument &result, const QDeadlineTimer &limit, bool isPage)
        : m_result(result), m_limit(limit), m_isPage(isPage)
    {
    }

    void Read(const QByteArray &utf8)
    {
        htmlSAXHandler events = {};
        events.startElement = [](void *self, const xmlChar *name, const xmlChar **attributes) {
            static_cast<PageReader *>(self)->StartElement(FromXmlText(name), attributes);
        };
        events.endElement = [](void *self, const xmlChar *name) {
            static_cast<PageReader *>(self)->EndElement(FromXmlText(name));
        };
        events.characters = [](void *self, const xmlChar *text, int size) {
            static_cast<PageReader *>(self)->AddText(FromXmlText(text, size));
        };
        events.ignorableWhitespace = events.characters;
        events.cdataBlock = [](void *self, const xmlChar *text, int size) {
            static_cast<PageReader *>(self)->AddRawText(FromXmlText(text, size));
        };
        events.error = NoteError;

        m_parser = htmlCreateMemoryParserCtxt(utf8.constData(), int(utf8.size()));
        if (!m_parser)
            return; // an empty page
        const auto free = qScopeGuard([this] { htmlFreeParserCtxt(m_parser); });
        *m_parser->sax = events;
        m_parser->userData = this;
        m_parser->options |= HTML_PARSE_IGNORE_ENC;
        xmlSwitchEncoding(m_parser, XML_CHAR_ENCODING_UTF8);
        htmlParseDocument(m_parser);
        m_result.files << FindStyleSheetAddresses(m_styles);
        if (m_isTimeOver)
            ThrowTimeIsOver();
    }

private:
    // A page with a million wrong tags has no other events.
    static void NoteError(void *self, const char *, ...) { static_cast<PageReader *>(self)->CheckTime(); }
    void CheckTime()
    {
        if (m_isTimeOver || !m_limit.hasExpired())
            return;
        m_isTimeOver = true;
        xmlStopParser(m_parser);
    }

    bool IsHidden(const QString &name) const
    {
        static const QSet<QString> hidden = {u"title"_s, u"noframes"_s, u"script"_s, u"style"_s};
        return m_isPage && hidden.contains(name);
    }

    // Elements that do not part the words around them.
    static bool IsInline(const QString &name)
    {
        static const QSet<QString> names = {u"a"_s,    u"abbr"_s, u"acronym"_s, u"b"_s,    u"bdo"_s,    u"big"_s,
                                            u"cite"_s, u"code"_s, u"del"_s,     u"dfn"_s,  u"em"_s,     u"font"_s,
                                            u"i"_s,    u"ins"_s,  u"kbd"_s,     u"mark"_s, u"nobr"_s,   u"q"_s,
                                            u"s"_s,    u"samp"_s, u"small"_s,   u"span"_s, u"strike"_s, u"strong"_s,
                                            u"sub"_s,  u"sup"_s,  u"tt"_s,      u"u"_s,    u"var"_s,    u"wbr"_s};
        return names.contains(name);
    }

    void PartWords(const QString &name)
    {
        if (name == "td"_L1 || name == "th"_L1)
            m_blankDue = true;
        else if (!IsInline(name))
            m_breakDue = true;
    }

    void StartElement(const QString &name, const xmlChar **attributes)
    {
        CheckTime();
        PartWords(name);
        m_hiddenDepth += IsHidden(name);
        m_isInStyle = name == "style"_L1;
        QHash<QString, QString> values;
        for (; attributes && attributes[0]; attributes += 2)
            values[FromXmlText(attributes[0]).toLower()] = FromXmlText(attributes[1]).trimmed();
        if (m_isPage && !values.isEmpty())
            AddAddresses(name, values);
    }

    void AddAddresses(const QString &name, const QHash<QString, QString> &values)
    {
        const auto add = [&](QStringList &list, const QString &attribute) {
            if (const QString value = values.value(attribute); !value.isEmpty())
                list << value;
        };
        static const QRegularExpression shownLink(u"\\b(stylesheet|icon)\\b"_s,
                                                  QRegularExpression::CaseInsensitiveOption);
        add(m_result.files, u"background"_s);
        m_styles += values.value(u"style"_s) + u'\n';
        if (name == "base"_L1) {
            if (m_result.base.isEmpty())
                m_result.base = values.value(u"href"_s);
        } else if (name == "link"_L1) {
            if (values.value(u"rel"_s).contains(shownLink))
                add(m_result.files, u"href"_s);
        } else if (name == "a"_L1 || name == "area"_L1) {
            add(m_result.links, u"href"_s);
        } else if (name == "frame"_L1 || name == "iframe"_L1) {
            add(m_result.frames, u"src"_s);
        } else if (name == "embed"_L1 || name == "applet"_L1 || name == "object"_L1) {
            for (const QString &attribute : {u"movie"_s, u"src"_s, u"data"_s})
                add(m_result.players, attribute);
        } else if (name == "param"_L1) {
            const QString parameter = values.value(u"name"_s).toLower();
            if (parameter == "movie"_L1 || parameter == "src"_L1)
                add(m_result.players, u"value"_s);
        } else {
            add(m_result.files, u"src"_s);
            add(m_result.files, u"poster"_s);
        }
    }

    void EndElement(const QString &name)
    {
        PartWords(name);
        m_hiddenDepth -= IsHidden(name);
    }

    void AddRawText(const QString &text)
    {
        if (!m_isPage)
            AddText(text);
        else if (m_isInStyle)
            m_styles += text + u'\n';
    }

    void AddText(const QString &text)
    {
        if (m_hiddenDepth > 0)
            return;
        for (const QChar ch : text) {
            if (ch.isSpace()) {
                m_blankDue = true;
                continue;
            }
            if (!m_result.text.isEmpty() && (m_breakDue || m_blankDue))
                m_result.text += m_breakDue ? u"\r\n"_s : u" "_s;
            m_breakDue = m_blankDue = false;
            m_result.text += ch;
        }
    }

    HtmlDocument &m_result;
    const QDeadlineTimer &m_limit;
    const bool m_isPage;
    htmlParserCtxtPtr m_parser = nullptr;
    bool m_isTimeOver = false;
    int m_hiddenDepth = 0;
    bool m_isInStyle = false;
    bool m_breakDue = false;
    bool m_blankDue = false;
    QString m_styles;
};

template <auto Free>
struct XmlDeleter {
    template <typename T>
    void operator()(T *object) const
    {
        Free(object);
    }
};
using XmlDoc = std::unique_ptr<xmlDoc, XmlDeleter<xmlFreeDoc>>;
using StyleSheet = std::unique_ptr<xsltStylesheet, XmlDeleter<xsltFreeStylesheet>>;

// Files that a document names as entities are not read into it.
void DeclareEntity(void *parser, const xmlChar *name, int type, const xmlChar *publicId, const xmlChar *systemId,
                   xmlChar *content)
{
    xmlChar blank[] = " ";
    if (type == XML_EXTERNAL_GENERAL_PARSED_ENTITY)
        xmlSAX2EntityDecl(parser, name, XML_INTERNAL_GENERAL_ENTITY, nullptr, nullptr, blank);
    else if (type != XML_EXTERNAL_PARAMETER_ENTITY)
        xmlSAX2EntityDecl(parser, name, type, publicId, systemId, content);
}

XmlDoc ReadXml(const QByteArray &xml, const QByteArray &uri, xmlDict *names = nullptr)
{
    const std::unique_ptr<xmlParserCtxt, XmlDeleter<xmlFreeParserCtxt>> parser(xmlNewParserCtxt());
    if (names) {
        // Style sheets compare names by their places in one dictionary.
        xmlDictFree(parser->dict);
        parser->dict = names;
        xmlDictReference(names);
    }
    parser->sax->entityDecl = DeclareEntity;
    XmlDoc document(xmlCtxtReadMemory(parser.get(), xml.constData(), int(xml.size()), uri.constData(), nullptr,
                                      XML_PARSE_NOENT | XML_PARSE_NOCDATA | XML_PARSE_NONET | XML_PARSE_NOERROR |
                                          XML_PARSE_NOWARNING));
    if (!document)
        throw CVException(
            u"%1 (%2)"_s.arg(QString::fromUtf8(parser->lastError.message).trimmed()).arg(parser->lastError.line));
    return document;
}

QByteArray ToUri(const QString &address)
{
    if (IsHttpUrl(address))
        return QUrl(address).toEncoded();
    return QUrl::fromLocalFile(PathMap::ToNative(address)).toEncoded();
}

// Stops a transformation that takes too long; the transforming thread itself can only wait.
class TransformLimit
{
public:
    TransformLimit(xsltTransformContext &context, const QDeadlineTimer &limit)
        : m_thread(
              [this, &context, left = std::chrono::milliseconds(limit.isForever() ? 1 << 30 : limit.remainingTime())] {
                  std::unique_lock lock(m_mutex);
                  if (m_ended.wait_for(lock, left, [this] { return m_isDone; }))
                      return;
                  context.state = XSLT_STATE_STOPPED;
                  context.xpathCtxt->opLimit = 1;
              })
    {
    }
    ~TransformLimit()
    {
        {
            const std::lock_guard lock(m_mutex);
            m_isDone = true;
        }
        m_ended.notify_one();
        m_thread.join();
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_ended;
    bool m_isDone = false;
    std::thread m_thread;
};

// Shows one document through its style sheet. The library asks for further files and tells errors through functions
// that it has once for the whole program.
class StyledDocument
{
public:
    StyledDocument(const HtmlDocument::Loader &load, const QDeadlineTimer &limit) : m_load(load), m_limit(limit)
    {
        xsltSetLoaderFunc(LoadFile);
        xsltSetGenericErrorFunc(this, AddError);
        xmlSetGenericErrorFunc(this, AddError);
        current = this;
    }
    ~StyledDocument()
    {
        current = nullptr;
        xmlSetGenericErrorFunc(nullptr, nullptr);
        xsltSetGenericErrorFunc(nullptr, nullptr);
        xsltSetLoaderFunc(nullptr);
    }

    // Empty when the document has no style sheet of this kind.
    static QString FindStyleSheet(const xmlDoc &document)
    {
        static const QRegularExpression type(u"\\btype\\s*=\\s*[\"'][^\"']*(xsl|xml)"_s);
        static const QRegularExpression file(u"\\bhref\\s*=\\s*[\"']([^\"']*)"_s);
        for (const xmlNode *node = document.children; node && node->type != XML_ELEMENT_NODE; node = node->next) {
            const QString content = node->type == XML_PI_NODE ? FromXmlText(node->content) : QString();
            if (FromXmlText(node->name) == "xml-stylesheet"_L1 && content.contains(type))
                return file.match(content).captured(1);
        }
        return {};
    }

    // The page, and whether it is plain text.
    QByteArray Show(xmlDoc &document, const QString &styleSheet, bool &isPlainText)
    {
        xmlChar *uri = xmlBuildURI(reinterpret_cast<const xmlChar *>(styleSheet.toUtf8().constData()), document.URL);
        const auto freeUri = qScopeGuard([&] { xmlFree(uri); });
        const StyleSheet style(xsltParseStylesheetFile(uri));
        if (!style)
            Fail();
        const std::unique_ptr<xsltTransformContext, XmlDeleter<xsltFreeTransformContext>> context(
            xsltNewTransformContext(style.get(), &document));
        const std::unique_ptr<xsltSecurityPrefs, XmlDeleter<xsltFreeSecurityPrefs>> rights(xsltNewSecurityPrefs());
        for (const xsltSecurityOption right :
             {XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY, XSLT_SECPREF_WRITE_NETWORK})
            xsltSetSecurityPrefs(rights.get(), right, xsltSecurityForbid);
        xsltSetCtxtSecurityPrefs(rights.get(), context.get());
        const XmlDoc page = [&] {
            const TransformLimit stop(*context, m_limit);
            return XmlDoc(xsltApplyStylesheetUser(style.get(), &document, nullptr, nullptr, nullptr, context.get()));
        }();
        if (m_limit.hasExpired())
            ThrowTimeIsOver();
        if (!page || context->state != XSLT_STATE_OK)
            Fail();
        isPlainText = style->method && FromXmlText(style->method) == "text"_L1;
        xmlFree(std::exchange(style->encoding, xmlStrdup(reinterpret_cast<const xmlChar *>("UTF-8"))));
        xmlChar *text = nullptr;
        int size = 0;
        xsltSaveResultToString(&text, &size, page.get(), style.get());
        const auto freeText = qScopeGuard([&] { xmlFree(text); });
        return QByteArray(reinterpret_cast<const char *>(text), size);
    }

private:
    [[noreturn]] void Fail() const
    {
        throw CVException(TranslateWideText(u"!!Das Stylesheet ist fehlerhaft"_s) + u": "_s + m_errors.simplified());
    }

    static void AddError(void *self, const char *format, ...)
    {
        va_list arguments;
        va_start(arguments, format);
        if (QString &errors = static_cast<StyledDocument *>(self)->m_errors; errors.size() < 1000)
            errors += QString::vasprintf(format, arguments);
        va_end(arguments);
    }

    static xmlDoc *LoadFile(const xmlChar *uri, xmlDict *names, int, void *, xsltLoadType)
    {
        try {
            const QUrl url(FromXmlText(uri));
            const QString address = url.isLocalFile() ? PathMap::FromNative(url.toLocalFile()) : url.toString();
            return ReadXml(current->m_load(address), reinterpret_cast<const char *>(uri), names).release();
        } catch (const std::exception &e) {
            current->m_errors += FromXmlText(uri) + u": "_s + GetExceptionTextW(e) + u'\n';
            return nullptr;
        }
    }

    static inline StyledDocument *current = nullptr;
    const HtmlDocument::Loader &m_load;
    const QDeadlineTimer &m_limit;
    QString m_errors;
};
} // namespace

HtmlDocument HtmlDocument::FromHtml(const QByteArray &page, const QDeadlineTimer &limit)
{
    HtmlDocument result;
    PageReader(result, limit, true).Read(DecodePage(page));
    return result;
}

HtmlDocument HtmlDocument::FromXml(const QByteArray &xml, const QString &address, const Loader &load,
                                   const QDeadlineTimer &limit)
{
    const XmlDoc document = ReadXml(xml, ToUri(address));
    HtmlDocument result;
    const QString styleSheet = StyledDocument::FindStyleSheet(*document);
    if (styleSheet.isEmpty()) {
        xmlChar *text = nullptr;
        int size = 0;
        xmlDocDumpMemoryEnc(document.get(), &text, &size, "UTF-8");
        const auto freeText = qScopeGuard([&] { xmlFree(text); });
        PageReader(result, limit, false).Read(QByteArray::fromRawData(reinterpret_cast<char *>(text), size));
        return result;
    }
    bool isPlainText = false;
    const QByteArray page = StyledDocument(load, limit).Show(*document, styleSheet, isPlainText);
    if (isPlainText)
        result.text = QString::fromUtf8(page);
    else
        PageReader(result, limit, true).Read(page);
    return result;
}

QStringList FindStyleSheetAddresses(const QString &styleSheet)
{
    static const QRegularExpression address(u"url\\(\\s*[\"']?([^\"')]+)|@import\\s+[\"']([^\"']+)"_s,
                                            QRegularExpression::CaseInsensitiveOption);
    QStringList addresses;
    for (auto matches = address.globalMatch(styleSheet); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        addresses << (match.captured(1) + match.captured(2)).trimmed();
    }
    return addresses;
}

QString ResolveAddress(const QString &page, const QString &address)
{
    static const QRegularExpression drive(u"^/?[A-Za-z]:/"_s);
    const auto toUrl = [](QString path) {
        path.replace(u'\\', u'/');
        return path.contains(drive) ? u"file:///"_s + path : path;
    };
    const QUrl folder =
        IsHttpUrl(page) ? QUrl(page)
                        : QUrl(u"file://"_s + (page.startsWith(u'\\') ? u""_s : u"/"_s) +
                               QString::fromLatin1(QUrl::toPercentEncoding(QString(page).replace(u'\\', u'/'), "/:")));
    const QUrl url = folder.resolved(QUrl(toUrl(address)));
    const QByteArray bytes = QByteArray::fromPercentEncoding(url.path(QUrl::FullyEncoded).toLatin1());
    // Old pages encode the letters of the code page.
    const QString path = bytes.isValidUtf8() ? QString::fromUtf8(bytes) : Cp1252ToText(bytes);
    if (IsHttpUrl(url.scheme() + u':'))
        return url.scheme() + u"://"_s + url.authority() + path;
    if (url.scheme() != "file"_L1)
        return {};
    if (path.contains(drive))
        return QString(path).replace(u'/', u'\\').mid(path.startsWith(u'/'));
    return path.startsWith("//"_L1) ? QString(path).replace(u'/', u'\\') : PathMap::FromNative(path);
}
