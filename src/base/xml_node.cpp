/*
 * Turns XML into a tree of XmlNode and back. Reading runs through ReadDocument, which pulls tokens
 * from a QXmlStreamReader and lets ReadElement build the nodes by recursion; a reader error
 * becomes an exception, so no partial tree gets out. Writing goes through ToByteArray, where
 * AppendNode first builds the whole text in memory, checking names and escaping values, and the
 * text is encoded last. A node owns its children, so pointers and references from the lookup
 * methods are valid only while that part of the tree exists.
 */
#include "base/xml_node.h"

#include "base/shared_file.h"
#include "base/translation.h"

namespace
{
// Deeper documents are damaged or made to exhaust the stack.
constexpr int MaxDepth = 1000;

// The ranges of the XML standard.
bool IsNameStart(char32_t ch)
{
    // The table below starts at 0xC0, so ASCII is settled here. The colon counts, which lets
    // prefixed names through as a whole.
    if (ch < 0x80)
        return (ch >= 'a' && ch <= 'z') || (ch >= 'A' && ch <= 'Z') || ch == '_' || ch == ':';
    static constexpr std::pair<char32_t, char32_t> ranges[] = {
        {0xC0, 0xD6},     {0xD8, 0xF6},     {0xF8, 0x2FF},    {0x370, 0x37D},   {0x37F, 0x1FFF},  {0x200C, 0x200D},
        {0x2070, 0x218F}, {0x2C00, 0x2FEF}, {0x3001, 0xD7FF}, {0xF900, 0xFDCF}, {0xFDF0, 0xFFFD}, {0x10000, 0xEFFFF}};
    return std::any_of(std::begin(ranges), std::end(ranges),
                       [ch](const auto &range) { return ch >= range.first && ch <= range.second; });
}

bool IsNameChar(char32_t ch)
{
    // Digits, "-" and "." may follow but not begin a name: "a1" passes, "1a" does not.
    return IsNameStart(ch) || (ch >= '0' && ch <= '9') || ch == '-' || ch == '.' || ch == 0xB7 ||
           (ch >= 0x300 && ch <= 0x36F) || ch == 0x203F || ch == 0x2040;
}

void CheckName(const QString &name)
{
    if (!IsXmlName(name))
        throw CVException(WideFormatText(TranslateWideText(u"!!\"%s\" kann kein Name in XML sein"_s), {name}));
}

void AppendEscaped(QString &out, const QString &text, bool attribute)
{
    // Control characters have no legal escape in XML 1.0, so they are refused before anything is
    // appended.
    if (!IsXmlText(text)) {
        throw CVException(
            WideFormatText(TranslateWideText(u"!!\"%s\" enthält Zeichen, die XML nicht aufnehmen kann"_s), {text}));
    }
    for (const QChar ch : text) {
        switch (ch.unicode()) {
        case u'&':
            out += "&amp;"_L1;
            break;
        case u'<':
            out += "&lt;"_L1;
            break;
        // XML forbids "]]>" in text, and escaping each ">" rules it out.
        case u'>':
            out += "&gt;"_L1;
            break;
        case u'"':
            out += attribute ? "&quot;"_L1 : "\""_L1;
            break;
        case u'\r': // as it stands a reader would make a line feed of it
            out += "&#13;"_L1;
            break;
        case u'\n':
        case u'\t':
            // A reader turns a raw line feed or tab in an attribute value into a blank. In element
            // text both survive as they are.
            if (attribute) {
                out += ch == u'\n' ? "&#10;"_L1 : "&#9;"_L1;
                break;
            }
            [[fallthrough]];
        default:
            out += ch;
        }
    }
}

// Blanks between elements say nothing.
bool IsLayout(const XmlNode &node)
{
    return TrimText(node.text).isEmpty();
}

// Writes start tag, text, children and end tag in this order. The tree does not record where text
// stood between children: <a>x<b/>y</a> is read as the text "xy" with a child and written as
// <a>xy<b/></a>.
void AppendNode(QString &out, const XmlNode &node, const XmlNode::WriteOptions &options, int depth)
{
    CheckName(node.name);
    out += u'<' + node.name;
    for (const auto &[name, value] : node.attributes) {
        CheckName(name);
        out += u' ' + name + u"=\""_s;
        AppendEscaped(out, value, true);
        out += u'"';
    }
    if (node.text.isEmpty() && node.children.empty()) {
        out += "/>"_L1;
        return;
    }
    out += u'>';
    const bool ownText = node.children.empty() || !IsLayout(node);
    if (ownText)
        AppendEscaped(out, node.text, false);
    const bool breakUp = options.lineBreaks && !ownText;
    // Children inherit breakUp, not the caller's setting. Below an element with text of its own no
    // line breaks are added at any depth, as they would become part of the content.
    XmlNode::WriteOptions childOptions = options;
    childOptions.lineBreaks = breakUp;
    const auto startLine = [&](int level) {
        if (breakUp)
            out += u'\n' + QString(level * options.indent, u' ');
    };
    for (const auto &child : node.children) {
        startLine(depth + 1);
        AppendNode(out, *child, childOptions, depth + 1);
    }
    if (!node.children.empty())
        startLine(depth);
    out += "</"_L1 + node.name + u'>';
}

// Reads the content of the element whose start tag was read last.
void ReadElement(QXmlStreamReader &reader, XmlNode &node, int depth)
{
    // The root has depth 0, so 1000 nested elements are read and the next one is an error. After
    // raiseError the reader is at its end, which stops the loops of all enclosing calls;
    // ReadDocument then raises.
    if (depth == MaxDepth)
        return reader.raiseError(TranslateWideText(u"!!Die Elemente sind zu tief verschachtelt"_s));
    // Name and attributes have to be copied now, because the next readNext replaces them in the
    // reader.
    node.name = reader.qualifiedName().toString();
    for (const QXmlStreamAttribute &attribute : reader.attributes())
        node.attributes.emplace_back(attribute.qualifiedName().toString(), attribute.value().toString());
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
        case QXmlStreamReader::StartElement:
            // The recursive call reads up to the child's end tag, so an EndElement seen in this
            // loop belongs to this node.
            ReadElement(reader, *node.children.emplace_back(std::make_unique<XmlNode>()), depth + 1);
            break;
        case QXmlStreamReader::Characters:
            node.text += reader.text();
            break;
        case QXmlStreamReader::EndElement:
            // Whether blanks are mere layout is known only at the end tag. <a> </a> keeps its
            // blank, <a> <b/> </a> loses both.
            if (!node.children.empty() && IsLayout(node))
                node.text.clear();
            return;
        default:
            break;
        }
    }
}

std::unique_ptr<XmlNode> ReadDocument(QXmlStreamReader &reader)
{
    // Names keep their prefixes and xmlns declarations arrive as ordinary attributes, so both are
    // written back as they were read.
    reader.setNamespaceProcessing(false);
    auto root = std::make_unique<XmlNode>();
    // Goes on after the root has ended, so that damage behind it is found too.
    while (!reader.atEnd()) {
        if (reader.readNext() == QXmlStreamReader::StartElement)
            ReadElement(reader, *root, 0);
    }
    if (reader.hasError()) {
        throw CVException(WideFormatText(TranslateWideText(u"!!Zeile %d, Spalte %d: %s"_s),
                                         {reader.lineNumber(), reader.columnNumber(), reader.errorString()}));
    }
    return root;
}
} // namespace

std::unique_ptr<XmlNode> XmlNode::Clone() const
{
    auto copy = std::make_unique<XmlNode>(name, text);
    copy->attributes = attributes;
    for (const auto &child : children)
        copy->children.push_back(child->Clone());
    return copy;
}

bool XmlNode::HasAttribute(const QString &attribute) const
{
    return std::any_of(attributes.begin(), attributes.end(),
                       [&](const auto &entry) { return entry.first == attribute; });
}

QString XmlNode::Attribute(const QString &attribute, const QString &fallback) const
{
    for (const auto &[known, value] : attributes) {
        if (known == attribute)
            return value;
    }
    return fallback;
}

void XmlNode::SetAttribute(const QString &attribute, const QString &value)
{
    for (auto &[known, knownValue] : attributes) {
        if (known == attribute) {
            knownValue = value;
            return;
        }
    }
    attributes.emplace_back(attribute, value);
}

XmlNode *XmlNode::Child(const QString &childName) const
{
    for (const auto &child : children) {
        if (child->name == childName)
            return child.get();
    }
    return nullptr;
}

// Nodes live on the heap, so the returned reference stays valid when more children are added and
// the vector grows.
XmlNode &XmlNode::AddChild(const QString &childName, const QString &childText)
{
    return *children.emplace_back(std::make_unique<XmlNode>(childName, childText));
}

XmlNode &XmlNode::ChildOrNew(const QString &childName)
{
    XmlNode *child = Child(childName);
    return child ? *child : AddChild(childName);
}

// The fallback is for a missing child only; one with empty text gives the empty text.
QString XmlNode::ChildText(const QString &childName, const QString &fallback) const
{
    const XmlNode *child = Child(childName);
    return child ? child->text : fallback;
}

std::unique_ptr<XmlNode> XmlNode::Read(QIODevice &device)
{
    QXmlStreamReader reader(&device);
    return ReadDocument(reader);
}

std::unique_ptr<XmlNode> XmlNode::Read(const QByteArray &document)
{
    QXmlStreamReader reader(document);
    return ReadDocument(reader);
}

std::unique_ptr<XmlNode> XmlNode::ReadFile(const QString &fileName)
{
    const std::unique_ptr<QFile> file = OpenFileForReading(fileName);
    try {
        return Read(*file);
    } catch (const CVException &e) {
        throw CVException(file->fileName() + u": "_s + e.Message());
    }
}

QByteArray XmlNode::ToByteArray(const WriteOptions &options) const
{
    QString text;
    if (options.declaration) {
        text = u"<?xml version=\"1.0\" encoding=\""_s + QString::fromLatin1(options.encoding) + u"\"?>"_s;
        if (options.lineBreaks)
            text += u'\n';
    }
    AppendNode(text, *this, options, 0);
    if (options.lineBreaks)
        text += u'\n';
    // Must agree with the declaration written above. UTF-16 goes out as little endian with a byte
    // order mark, which tells a reader the byte order.
    if (options.encoding == "UTF-8")
        return text.toUtf8();
    QStringEncoder encoder(QStringEncoder::Utf16LE, QStringEncoder::Flag::WriteBom);
    return encoder(text);
}

void XmlNode::Write(QIODevice &device, const WriteOptions &options) const
{
    const QByteArray document = ToByteArray(options);
    if (device.write(document) != document.size())
        throw EWriteError(device);
}

void XmlNode::WriteFile(const QString &fileName, const WriteOptions &options) const
{
    ReplaceAtomically(fileName, ToByteArray(options));
}

bool IsXmlName(const QString &text)
{
    // Characters above 0xFFFF are surrogate pairs in a QString and match the ranges only as whole
    // code points. toUcs4 replaces a broken pair by 0xFFFD, which IsNameStart accepts, hence the
    // additional test for valid UTF-16.
    const QList<uint> characters = text.toUcs4();
    return !characters.isEmpty() && text.isValidUtf16() && IsNameStart(characters.first()) &&
           std::all_of(characters.begin(), characters.end(), IsNameChar);
}

bool IsXmlText(const QString &text)
{
    // Single UTF-16 units are enough here: isValidUtf16 has checked the surrogates, and these lie
    // below 0xFFFE. An empty text passes.
    return text.isValidUtf16() && std::none_of(text.begin(), text.end(), [](QChar ch) {
               return (ch < u' ' && ch != u'\t' && ch != u'\n' && ch != u'\r') || ch >= u'\xFFFE';
           });
}
