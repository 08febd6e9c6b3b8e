/*
 * Turns configuration XML into a tree of named nodes, changes the tree by paths with backslashes
 * between the names, and writes it back as UTF-8. Loading converts the bytes, parses them in one
 * pass straight into nodes and replaces the former tree only when all went well; saving walks the
 * tree recursively and escapes the values. Parser and setters bring text into the same stored
 * form, with CR LF as line break, so the change flags returned by writes compare like with like.
 * Each node owns its children, so a pointer to a node ends with that node or one above it.
 */
#include "config/config_tree.h"

#include "base/translation.h"
#include "base/xml_node.h"

namespace
{
// Among fewer children a plain search is faster than a hash.
constexpr size_t IndexedChildren = 16;

// Tab, LF and CR also lie below the blank, but XML allows them.
bool IsControl(QChar ch)
{
    return ch < u' ' && ch != u'\t' && ch != u'\n' && ch != u'\r';
}

// What a file cannot hold is replaced: control characters, and with them tabs, by blanks.
QString StorableValue(QString text)
{
    // Tabs are replaced only in company of a control character: "a\tb" stays as it is, but with a
    // 0x01 in the text both become blanks.
    if (std::any_of(text.cbegin(), text.cend(), IsControl)) {
        for (QChar &ch : text) {
            if (ch < u' ' && ch != u'\n' && ch != u'\r')
                ch = u' ';
        }
    }
    return WithoutHalfCharacters(text);
}

// Line feeds at the ends belong to the layout of the file; those that remain are CR LF.
QString WithStoredLineBreaks(QString text)
{
    if (!text.contains(u'\n'))
        return text;
    // Raw line ends of a file arrive here as bare LF, so a CR LF at the end is content and stays.
    // "abc\n\n" becomes "abc", while "abc\r\n\n" becomes "abc\r\n".
    while (text.endsWith(u'\n') && !text.endsWith("\r\n"_L1))
        text.chop(1);
    qsizetype leading = 0;
    while (leading < text.size() && text[leading] == u'\n')
        ++leading;
    text.remove(0, leading);
    // Taking out every CR first keeps a present CR LF from becoming CR CR LF: "a\nb\r\nc" ends as
    // "a\r\nb\r\nc".
    if (text.contains(u'\n'))
        text.remove(u'\r').replace(u'\n', u"\r\n"_s);
    return text;
}

// Files that people or other programs wrote may have another encoding, which the first line then names.
QByteArray ToUtf8(const QByteArray &data)
{
    if (data.startsWith("\xEF\xBB\xBF"))
        return data.mid(3);
    QByteArray encoding;
    if (data.startsWith("\xFF\xFE") || data.startsWith("\xFE\xFF")) {
        encoding = "UTF-16";
    } else if (data.startsWith("<?xml")) {
        static const QRegularExpression declared(u"encoding\\s*=\\s*[\"']([^\"']+)[\"']"_s);
        encoding = declared.match(QString::fromLatin1(data.left(data.indexOf('>')))).captured(1).toLatin1();
    }
    if (encoding.isEmpty() || encoding.compare("UTF-8", Qt::CaseInsensitive) == 0)
        return data;
    // With an encoding unknown to the decoder the bytes stay as they are and the parser judges
    // them as UTF-8. After a conversion the first line still names the old encoding, but the
    // parser skips that line.
    QStringDecoder decoder(encoding.constData());
    return decoder.isValid() ? QString(decoder(data)).toUtf8() : data;
}

void AppendEscaped(QByteArray &out, const QString &text)
{
    const auto isPlain = [](QChar ch) {
        return (ch >= u' ' && ch < u'\x80' && ch != u'<' && ch != u'>' && ch != u'&' && ch != u'"' && ch != u'\'') ||
               ch == u'\t';
    };
    // Plain ASCII needs one byte per character and is copied without a conversion.
    if (std::all_of(text.cbegin(), text.cend(), isPlain)) {
        const qsizetype start = out.size();
        out.resize(start + text.size());
        std::transform(text.cbegin(), text.cend(), out.begin() + start, [](QChar ch) { return char(ch.unicode()); });
        return;
    }
    // The bytes of longer UTF-8 characters are all 0x80 or above, so none is mistaken for a mark.
    // CR and LF go out as references, because the parser turns raw line ends into LF and strips
    // them at the ends of a text.
    for (const char byte : text.toUtf8()) {
        switch (byte) {
        case '<':
            out += "&lt;";
            break;
        case '>':
            out += "&gt;";
            break;
        case '&':
            out += "&amp;";
            break;
        case '"':
            out += "&quot;";
            break;
        case '\'':
            out += "&apos;";
            break;
        case '\n':
            out += "&#x0A;";
            break;
        case '\r':
            out += "&#x0D;";
            break;
        default:
            out += byte;
        }
    }
}

// Recursive, so the depth of the tree costs stack. Elements start on new lines, but text follows
// its start tag at once. A node with the text "abc" and one child is read back as "abc\n\n", from
// which ReadEndTag strips the layout.
void AppendNode(QByteArray &out, const TCVKNodeElement &node)
{
    const QByteArray name = node.Name().toUtf8();
    out += "\r\n<";
    out += name;
    for (const auto &[attribute, value] : node.Attributes()) {
        out += ' ';
        out += attribute.toUtf8();
        out += "=\"";
        AppendEscaped(out, value);
        out += '"';
    }
    out += '>';
    AppendEscaped(out, node.Text());
    for (const auto &child : node.Children())
        AppendNode(out, *child);
    if (node.ChildCount() > 0)
        out += "\r\n";
    out += "</";
    out += name;
    out += '>';
}
} // namespace

// Guards names given by callers; those in a file pass ReadName instead.
void CheckConfigName(const QString &name)
{
    if (name.isEmpty())
        throw CVException(u"Leere Tagnamen sind nicht zulässig"_s);
    if (!IsXmlName(name))
        throw CVException(WideFormatText(TranslateWideText(u"!!\"%s\" kann kein Schlüsselname sein"_s), {name}));
}

// Strips everything up to the blank, control characters included. The result is a view into the
// caller's text and must not outlive it.
QStringView TrimConfigText(QStringView text)
{
    while (!text.isEmpty() && text.front() <= u' ')
        text = text.sliced(1);
    while (!text.isEmpty() && text.back() <= u' ')
        text.chop(1);
    return text;
}

// Surrogates without a partner, and U+FFFE and U+FFFF, which XML forbids, become "¿". Valid pairs
// are stepped over whole, and the length stays the same.
QString WithoutHalfCharacters(QString text)
{
    if (text.isValidUtf16() && !text.contains(u'\xFFFE') && !text.contains(u'\xFFFF'))
        return text;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i].isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate())
            ++i;
        else if (text[i].isSurrogate() || text[i] >= u'\xFFFE')
            text[i] = u'¿';
    }
    return text;
}

// Reads the narrow XML of configuration files: elements, attributes, text, references, comments. It is several times
// faster than a general reader. A document type is skipped, with the entities that it declares.
class ConfigParser
{
public:
    // Keeps pointers into the data and no copy, so the bytes must outlive the parser and any Error
    // whose position is still to be used.
    explicit ConfigParser(const QByteArray &data) : m_pos(data.constData()), m_end(m_pos + data.size()) {}

    struct Error {
        const char *pos;
        QString message; // to be translated
    };

    // Works through nested elements with the stack m_open instead of recursion. Each ReadContent
    // takes one stretch of text and the tag behind it, until the end tag of the root empties the
    // stack. A root that closes itself with "/>" opens nothing, and the loop does not run.
    std::unique_ptr<TCVKNodeElement> Parse()
    {
        SkipProlog();
        if (StartsWith("<!DOCTYPE")) {
            SkipDocumentType();
            SkipProlog();
        }
        auto root = std::make_unique<TCVKNodeElement>();
        ReadStartTag(*root);
        while (!m_open.empty())
            ReadContent();
        SkipProlog();
        if (m_pos != m_end)
            Fail(m_pos, u"!!Hinter dem ersten Element darf nichts stehen"_s);
        return root;
    }

private:
    // Deeper files are no configuration, and would exhaust the stack later.
    static constexpr size_t MaxDepth = 1000;

    // The values are bits, so that ReadContent can combine those of a whole stretch and decide
    // once. Special marks bytes that need decoding or other treatment before they become text.
    enum CharKind : quint8 { Plain = 0, Blank = 1, Special = 2, Invalid = 4 };

    struct OpenElement {
        TCVKNodeElement *node;
        // Bytes of the input, so that the end tag can be compared without a conversion.
        QByteArrayView name;
    };

    // Leaves the parser from any depth. LoadFromData catches the error and works out line and
    // column from the position.
    [[noreturn]] static void Fail(const char *pos, const QString &message) { throw Error{pos, message}; }

    static const std::array<quint8, 256> &Kinds()
    {
        static const std::array<quint8, 256> kinds = [] {
            std::array<quint8, 256> table{};
            // The order counts: everything below the blank is invalid at first, then tab, LF and
            // CR are overwritten.
            std::fill_n(table.begin(), 0x20, Invalid);
            std::fill(table.begin() + 0x80, table.end(), Special);
            table[' '] = table['\t'] = Blank;
            table['\n'] = table['\r'] = Blank | Special;
            table['&'] = Special;
            return table;
        }();
        return kinds;
    }

    bool StartsWith(QByteArrayView text) const
    {
        // The length is tested first, so that memcmp does not read beyond m_end.
        return m_end - m_pos >= text.size() && memcmp(m_pos, text.data(), text.size()) == 0;
    }

    void SkipBlanks()
    {
        while (m_pos < m_end && (Kinds()[uchar(*m_pos)] & Blank))
            ++m_pos;
    }

    void SkipPast(QByteArrayView endMark, const QString &message)
    {
        const qsizetype at = QByteArrayView(m_pos, m_end).indexOf(endMark);
        // Reports the place where the search began, which is more useful than the end of the file.
        if (at < 0)
            Fail(m_pos, message);
        m_pos += at + endMark.size();
    }

    // A comment or a processing instruction.
    bool SkipRemark()
    {
        if (StartsWith("<!--"))
            SkipPast("-->", u"!!Der Kommentar hat kein Ende"_s);
        else if (StartsWith("<?"))
            SkipPast("?>", u"!!Die Verarbeitungsanweisung hat kein Ende"_s);
        else
            return false;
        return true;
    }

    void SkipProlog()
    {
        do
            SkipBlanks();
        while (SkipRemark());
    }

    // It ends at the ">" that stands neither in quotes nor in a remark nor between brackets.
    void SkipDocumentType()
    {
        const char *start = m_pos;
        bool inBrackets = false;
        while (m_pos < m_end) {
            // Remarks go first, because an apostrophe in a comment would otherwise begin a quoted
            // text.
            if (SkipRemark())
                continue;
            const char ch = *m_pos++;
            if (ch == '"' || ch == '\'')
                SkipPast({&ch, 1}, u"!!Der Text in Anführungszeichen hat kein Ende"_s);
            else if (ch == '[' || ch == ']')
                inBrackets = ch == '[';
            else if (ch == '>' && !inBrackets)
                return;
        }
        Fail(start, u"!!Der Dokumenttyp hat kein Ende"_s);
    }

    QByteArrayView ReadName()
    {
        const char *start = m_pos;
        for (; m_pos < m_end; ++m_pos) {
            const uchar ch = *m_pos;
            // Setting bit 0x20 makes capitals small, and the unsigned distance from 'a' is then
            // below 26 for ASCII letters alone. Bytes from 0x80 on belong to longer characters and
            // are accepted unseen. Digits, "-" and "." count only after the first character.
            const bool isLetter = uchar((ch | 0x20) - 'a') < 26 || ch >= 0x80 || ch == '_' || ch == ':';
            if (!isLetter && (m_pos == start || (uchar(ch - '0') >= 10 && ch != '-' && ch != '.')))
                break;
        }
        if (m_pos == start)
            Fail(start, u"!!Es fehlt ein Name"_s);
        return QByteArrayView(start, m_pos);
    }

    // Most names repeat from element to element.
    QString NameText(QByteArrayView name)
    {
        // A new entry is null, and since ReadName returns no empty name, null means not yet
        // converted.
        QString &known = m_names[name];
        if (known.isNull())
            known = ToText(name);
        return known;
    }

    static QString ToText(QByteArrayView bytes)
    {
        QString text = QString::fromUtf8(bytes);
        if (bytes.startsWith("\xEF\xBB\xBF")) // taken for a mark of the encoding and dropped
            text.prepend(QChar::ByteOrderMark);
        // fromUtf8 puts this character for whatever it cannot decode, for example U+1F600 stored
        // as the six bytes ED A0 BD ED B8 80. One that the file really contains takes the longer
        // way too.
        if (!text.contains(QChar::ReplacementCharacter))
            return text;
        // Older files hold characters beyond 16 bits as two halves.
        const QString older = Utf8ToText(bytes.toByteArray());
        if (older.isEmpty())
            Fail(bytes.data(), u"!!Der Text ist kein UTF-8"_s);
        return older;
    }

    // After ">" the element stays on m_open for ReadContent to continue; after "/>" it is complete
    // and is never put there.
    void ReadStartTag(TCVKNodeElement &node)
    {
        if (m_pos == m_end || *m_pos != '<')
            Fail(m_pos, u"!!Es fehlt ein Element"_s);
        ++m_pos;
        const QByteArrayView name = ReadName();
        node.m_name = NameText(name);
        for (;;) {
            const char *before = m_pos;
            SkipBlanks();
            if (StartsWith(">")) {
                ++m_pos;
                // A thousand elements may be open at once; one more fails unless it closes itself.
                if (m_open.size() == MaxDepth)
                    Fail(m_pos, u"!!Die Elemente sind zu tief verschachtelt"_s);
                m_open.push_back({&node, name});
                return;
            }
            if (StartsWith("/>")) {
                m_pos += 2;
                return;
            }
            // Nothing was skipped, so there is no blank to separate an attribute: a="1"b="2" is
            // refused.
            if (m_pos == before)
                Fail(m_pos, u"!!Der Anfang des Elements ist beschädigt"_s);
            ReadAttribute(node);
        }
    }

    void ReadAttribute(TCVKNodeElement &node)
    {
        const QString name = NameText(ReadName());
        SkipBlanks();
        if (!StartsWith("="))
            Fail(m_pos, u"!!Das Attribut hat keinen Wert"_s);
        ++m_pos;
        SkipBlanks();
        if (!StartsWith("\"") && !StartsWith("'"))
            Fail(m_pos, u"!!Der Wert des Attributs steht nicht in Anführungszeichen"_s);
        const char *start = m_pos + 1;
        const char *end = static_cast<const char *>(memchr(start, *m_pos, m_end - start));
        if (!end)
            Fail(m_pos, u"!!Der Wert des Attributs hat kein Ende"_s);
        if (const void *tag = memchr(start, '<', end - start))
            Fail(static_cast<const char *>(tag), u"!!Der Wert eines Attributs darf kein \"<\" enthalten"_s);
        QString value;
        AppendDecoded(value, start, end, true);
        m_pos = end + 1;
        // A repeated attribute keeps its first place and takes the last value, so names stay
        // unique within the node.
        for (auto &[known, knownValue] : node.m_attributes) {
            if (known == name) {
                knownValue = value;
                return;
            }
        }
        node.m_attributes.emplace_back(name, value);
    }

    // Text up to the next tag, and that tag.
    void ReadContent()
    {
        TCVKNodeElement &node = *m_open.back().node;
        const char *start = m_pos;
        const auto &kinds = Kinds();
        quint8 all = 0;
        bool onlyBlanks = true;
        for (; m_pos < m_end && *m_pos != '<'; ++m_pos) {
            const quint8 kind = kinds[uchar(*m_pos)];
            all |= kind;
            onlyBlanks = onlyBlanks && (kind & Blank);
        }
        if (m_pos == m_end)
            Fail(m_pos, u"!!Die Datei endet mitten in einem Element"_s);
        // Blanks ahead of any text are layout and are dropped. Once the node has text they are
        // added, since more text may follow them.
        if (!onlyBlanks || !node.m_text.isEmpty()) {
            // Plain ASCII is the same in Latin-1 and UTF-8 and skips the decoding.
            if (all & (Special | Invalid))
                AppendDecoded(node.m_text, start, m_pos, false);
            else if (node.m_text.isEmpty())
                node.m_text = QString::fromLatin1(start, m_pos - start);
            else
                node.m_text += QLatin1String(start, m_pos);
        }

        // The special forms also begin with "<" and must be tried first; what remains has to be a
        // start tag. Its node joins the tree before it is read, so an error leaves nothing without
        // an owner.
        if (StartsWith("</"))
            ReadEndTag(node);
        else if (StartsWith("<![CDATA["))
            ReadLiteralText(node);
        else if (!SkipRemark())
            ReadStartTag(*node.m_children.emplace_back(std::make_unique<TCVKNodeElement>(&node)));
    }

    // References are not resolved in such a section, but control characters are refused and line
    // ends unified as elsewhere.
    void ReadLiteralText(TCVKNodeElement &node)
    {
        const char *start = m_pos + strlen("<![CDATA[");
        SkipPast("]]>", u"!!Der wörtliche Text hat kein Ende"_s);
        AppendText(node.m_text, start, m_pos - strlen("]]>"));
    }

    void ReadEndTag(TCVKNodeElement &node)
    {
        const QByteArrayView name = m_open.back().name;
        m_pos += 2;
        if (!StartsWith(name))
            Fail(m_pos, u"!!Ende und Anfang des Elements passen nicht zusammen"_s);
        m_pos += name.size();
        SkipBlanks();
        // Also catches a longer name: "Ab" as the end of "A" passes the comparison above and fails
        // here.
        if (!StartsWith(">"))
            Fail(m_pos, u"!!Ende und Anfang des Elements passen nicht zusammen"_s);
        ++m_pos;
        // Only now is the text complete, as children and comments may have split it.
        node.m_text = WithStoredLineBreaks(std::move(node.m_text));
        m_open.pop_back();
    }

    static void CheckCharacters(const char *pos, const char *end)
    {
        for (; pos < end; ++pos) {
            if (Kinds()[uchar(*pos)] & Invalid)
                Fail(pos, u"!!Der Text enthält ein Steuerzeichen"_s);
        }
    }

    static void AppendText(QString &text, const char *pos, const char *end)
    {
        CheckCharacters(pos, end);
        QString piece = ToText({pos, end});
        // Raw line ends become LF before references are added, so a CR in the text of a node being
        // read can only come from a reference. WithStoredLineBreaks relies on that to tell content
        // from layout.
        piece.replace("\r\n"_L1, "\n"_L1).replace(u'\r', u'\n');
        if (!text.isEmpty() || !TrimConfigText(piece).isEmpty())
            text += piece;
    }

    // Appends text with its references resolved. In attributes blanks and unknown references stay as they are.
    void AppendDecoded(QString &text, const char *pos, const char *end, bool attribute)
    {
        // For "a&lt;b" the first round adds "a" and "<", the second adds "b" and ends.
        while (pos < end) {
            const char *stop = std::find(pos, end, '&');
            if (attribute) {
                CheckCharacters(pos, stop);
                text += ToText({pos, stop});
            } else {
                AppendText(text, pos, stop);
            }
            if (stop == end)
                return;
            const char *semicolon = std::find(stop, end, ';');
            if (semicolon == end)
                Fail(stop, u"!!\"&\" beginnt keinen Verweis"_s);
            AppendReference(text, stop, semicolon, attribute);
            pos = semicolon + 1;
        }
    }

    static void AppendReference(QString &text, const char *ampersand, const char *semicolon, bool attribute)
    {
        static constexpr std::pair<QByteArrayView, char16_t> entities[] = {
            {"amp", u'&'}, {"lt", u'<'}, {"gt", u'>'}, {"apos", u'\''}, {"quot", u'"'}};
        const QByteArrayView name(ampersand + 1, semicolon);
        if (name.startsWith('#')) {
            const bool hex = name.startsWith("#x");
            bool valid = false;
            const uint code = name.sliced(hex ? 2 : 1).toUInt(&valid, hex ? 16 : 10);
            // "#x41" and "#65" both give "A", while "#0" and "#xD800" fail. The comparison with
            // the blank precedes IsControl because a QChar holds just 16 bits.
            if (!valid || code > QChar::LastValidCodePoint || QChar::isSurrogate(code) ||
                (code < ' ' && IsControl(QChar(code))))
                Fail(ampersand, u"!!Der Verweis nennt kein Zeichen"_s);
            text += QChar::fromUcs4(code);
            return;
        }
        for (const auto &[entity, ch] : entities) {
            if (name == entity) {
                text += QChar(ch);
                return;
            }
        }
        const auto isNameCharacter = [](uchar ch) {
            return isalnum(ch) || ch >= 0x80 || QByteArrayView("-._:").contains(char(ch));
        };
        if (name.isEmpty() || !std::all_of(name.begin(), name.end(), isNameCharacter))
            Fail(ampersand, u"!!\"&\" beginnt keinen Verweis"_s);
        // In element text an unknown reference vanishes, so "a&x;b" becomes "ab". In an attribute
        // "&x;" is kept, and saving writes it as "&amp;x;", which reads back the same.
        if (attribute)
            text += ToText({ampersand, semicolon + 1});
    }

    const char *m_pos;
    const char *const m_end;
    std::vector<OpenElement> m_open;
    QHash<QByteArrayView, QString> m_names;
};

TCVKNodeElement::TCVKNodeElement(TCVKNodeElement *parent) : m_parent(parent) {}

TCVKNodeElement::~TCVKNodeElement() = default;

// Compares in the stored form: "a\nb" is kept as "a\r\nb", and a second call with "a\nb" returns
// false.
bool TCVKNodeElement::SetText(const QString &text)
{
    const QString stored = WithStoredLineBreaks(StorableValue(text));
    if (stored == m_text)
        return false;
    m_text = stored;
    return true;
}

// The pointer leads into the attribute list and holds only until an attribute is added or removed.
const QString *TCVKNodeElement::FindAttribute(const QString &name) const
{
    for (const auto &[known, value] : m_attributes) {
        if (known == name)
            return &value;
    }
    return nullptr;
}

bool TCVKNodeElement::SetAttribute(const QString &name, const QString &value)
{
    const QString stored = StorableValue(value);
    for (auto &[known, knownValue] : m_attributes) {
        // exchange returns the former value, so one step stores the new one and tells whether it
        // differs.
        if (known == name)
            return std::exchange(knownValue, stored) != stored;
    }
    CheckConfigName(name);
    m_attributes.emplace_back(name, stored);
    return true;
}

void TCVKNodeElement::RemoveAttribute(const QString &name)
{
    std::erase_if(m_attributes, [&](const auto &attribute) { return attribute.first == name; });
}

// The first of several children with the same name wins, in the search and in the index alike. The
// index is built on the first lookup among 16 or more children, although the method is const, so
// lookups in one node must not run in parallel.
TCVKNodeElement *TCVKNodeElement::FindChild(QStringView name) const
{
    if (m_children.size() < IndexedChildren) {
        for (const auto &child : m_children) {
            if (child->m_name == name)
                return child.get();
        }
        return nullptr;
    }
    if (!m_index) {
        m_index = std::make_unique<QHash<QStringView, TCVKNodeElement *>>();
        m_index->reserve(m_children.size());
        for (const auto &child : m_children)
            AddToIndex(*child);
    }
    return m_index->value(name);
}

// The keys are views into the names of the children. An indexed child must keep its name, and its
// entry has to go before the child does.
void TCVKNodeElement::AddToIndex(TCVKNodeElement &child) const
{
    TCVKNodeElement *&first = (*m_index)[child.m_name];
    if (!first)
        first = &child;
}

// Does not look for a child of that name, so duplicates can arise. The reference survives later
// additions, because the list holds pointers.
TCVKNodeElement &TCVKNodeElement::AddChildNamed(const QString &name)
{
    CheckConfigName(name);
    TCVKNodeElement &child = *m_children.emplace_back(std::make_unique<TCVKNodeElement>(this));
    child.m_name = name;
    if (m_index)
        AddToIndex(child);
    return child;
}

// Equal numbers of entries and children prove that no name occurs twice, so one entry can go. With
// 20 children and 19 entries the whole index is dropped, to be rebuilt on demand. The node itself
// is destroyed.
void TCVKNodeElement::RemoveChild(TCVKNodeElement &node)
{
    // Another child of the same name may take its place in the index.
    if (m_index && size_t(m_index->size()) == m_children.size())
        m_index->remove(node.m_name);
    else
        m_index.reset();
    std::erase_if(m_children, [&](const auto &child) { return child.get() == &node; });
}

bool TCVKNodeElement::KeepChildren(const std::function<bool(const QString &name)> &keep)
{
    m_index.reset();
    return std::erase_if(m_children, [&](const auto &child) { return !keep(child->m_name); }) > 0;
}

// The name and the place under the parent remain.
void TCVKNodeElement::Clear()
{
    m_attributes.clear();
    m_text.clear();
    m_index.reset();
    m_children.clear();
}

std::unique_ptr<TCVKNodeElement> TCVKNodeElement::Clone() const
{
    auto copy = std::make_unique<TCVKNodeElement>();
    copy->m_name = m_name;
    copy->Merge(*this);
    return copy;
}

// Text and attributes of the source win, but its empty text does not erase one here. Children are
// appended even if their names exist already, and FindChild then still finds the older ones. The
// source must be neither this node nor one above it, as the loops would run over lists that they
// extend.
void TCVKNodeElement::Merge(const TCVKNodeElement &source)
{
    if (!source.m_text.isEmpty())
        m_text = source.m_text;
    for (const auto &[name, value] : source.m_attributes)
        SetAttribute(name, value);
    for (const auto &child : source.m_children)
        AddChildNamed(child->m_name).Merge(*child);
}

TCVKConnector::TCVKConnector()
{
    Reset();
}

TCVKConnector::~TCVKConnector() = default;

// Destroys the former tree, and with it every node that a caller still points to.
void TCVKConnector::Reset()
{
    m_root = std::make_unique<TCVKNodeElement>();
    m_root->m_name = u"CORVANE"_s;
}

bool TCVKConnector::LoadFromStream(QIODevice &stream, QStringList &errors, const QString &systemId)
{
    return LoadFromData(stream.readAll(), errors, systemId);
}

bool TCVKConnector::LoadFromData(const QByteArray &data, QStringList &errors, const QString &systemId)
{
    errors.clear();
    const QByteArray utf8 = ToUtf8(data);
    try {
        // Assigned only after Parse has returned, so a faulty file leaves the former tree in
        // place.
        m_root = ConfigParser(utf8).Parse();
        return true;
    } catch (const ConfigParser::Error &error) {
        const QByteArrayView before(utf8.constData(), error.pos);
        const qsizetype line = std::count(before.begin(), before.end(), '\n') + 1;
        const qsizetype column = QString::fromUtf8(before.sliced(before.lastIndexOf('\n') + 1)).size() + 1;
        errors.append(WideFormatText(
            TranslateWideText(u"!!%s, Zeile %s, Spalte %s: %s"_s),
            {systemId, QString::number(line), QString::number(column), TranslateWideText(error.message)}));
        return false;
    }
}

void TCVKConnector::SaveToStream(QIODevice &stream) const
{
    const QByteArray data = ToByteArray();
    // A short write counts as a failure too, not just the -1 of an error.
    if (stream.write(data) != data.size())
        throw EWriteError(stream);
}

QByteArray TCVKConnector::ToByteArray() const
{
    QByteArray data(R"(<?xml version="1.0" encoding="UTF-8"?>)");
    AppendNode(data, *m_root);
    return data;
}

// The name of the root is not part of a path, and an empty path means the root. One backslash at
// the end is ignored: "A\" finds "A". Null if any part is missing.
TCVKNodeElement *TCVKConnector::FindNode(QStringView path) const
{
    TCVKNodeElement *node = m_root.get();
    while (node && !path.isEmpty()) {
        const qsizetype separator = path.indexOf(u'\\');
        node = node->FindChild(path.left(separator));
        path = separator < 0 ? QStringView() : path.sliced(separator + 1);
    }
    return node;
}

TCVKNodeElement &TCVKConnector::FindOrCreateNode(const QString &path, bool &created)
{
    created = false;
    TCVKNodeElement *node = m_root.get();
    QStringList parts = path.split(u'\\');
    // Treats a final backslash as FindNode does, and makes the root of an empty path.
    if (parts.last().isEmpty())
        parts.removeLast();
    while (!parts.isEmpty()) {
        TCVKNodeElement *child = node->FindChild(parts.first());
        if (!child)
            break;
        node = child;
        parts.removeFirst();
    }
    // All missing names are checked before the first node is added. With only "A" present,
    // "A\B\\C" throws for the empty name and leaves no "B" behind.
    for (const QString &part : parts)
        CheckConfigName(part);
    for (const QString &part : parts) {
        node = &node->AddChildNamed(part);
        created = true;
    }
    return *node;
}

// The default stands in for a missing node only; a node without text gives an empty string.
QString TCVKConnector::ReadText(const QString &path, const QString &defaultText) const
{
    const TCVKNodeElement *node = FindNode(path);
    return node ? node->Text() : defaultText;
}

QString TCVKConnector::ReadAttribute(const QString &path, const QString &name) const
{
    const TCVKNodeElement *node = FindNode(path);
    const QString *value = node ? node->FindAttribute(name) : nullptr;
    return value ? *value : QString();
}

bool TCVKConnector::WriteText(const QString &path, const QString &text)
{
    bool created = false;
    // SetText has to come first, since created is set on the way to it. Writing an empty text to a
    // new node is thus still reported as a change.
    return FindOrCreateNode(path, created).SetText(text) || created;
}

bool TCVKConnector::WriteAttribute(const QString &path, const QString &name, const QString &value)
{
    // Checked ahead of the path, so that a bad attribute name does not leave new nodes behind.
    CheckConfigName(name);
    bool created = false;
    return FindOrCreateNode(path, created).SetAttribute(name, value) || created;
}

bool TCVKConnector::DeleteNode(const QString &path)
{
    TCVKNodeElement *node = FindNode(path);
    if (!node)
        return false;
    // The root has no parent and must always exist, so it is emptied instead of removed.
    if (node->Parent())
        node->Parent()->RemoveChild(*node);
    else
        node->Clear();
    return true;
}

bool TCVKConnector::DeleteAttribute(const QString &path, const QString &name)
{
    TCVKNodeElement *node = FindNode(path);
    if (!node || !node->FindAttribute(name))
        return false;
    node->RemoveAttribute(name);
    return true;
}

// Attributes and children stay, and a missing node is not created.
bool TCVKConnector::ClearText(const QString &path)
{
    TCVKNodeElement *node = FindNode(path);
    return node && node->SetText({});
}

// Names come in the order of the children, repeated ones included; a missing node gives an empty
// list.
QStringList TCVKConnector::GetChildNames(const QString &path) const
{
    QStringList names;
    if (const TCVKNodeElement *node = FindNode(path)) {
        names.reserve(node->ChildCount());
        for (const auto &child : node->Children())
            names.append(child->Name());
    }
    return names;
}

// For "A\B" the root, "A" and "B" are asked in turn, and the first match decides. If a node on the
// way is missing, those above it have still been asked.
bool TCVKConnector::HasAttributeOnPath(const QString &path, const QString &name, const QString &value) const
{
    QStringView rest = path;
    for (const TCVKNodeElement *node = m_root.get(); node;) {
        const QString *found = node->FindAttribute(name);
        if (found && *found == value)
            return true;
        if (rest.isEmpty())
            return false;
        const qsizetype separator = rest.indexOf(u'\\');
        node = node->FindChild(rest.left(separator));
        rest = separator < 0 ? QStringView() : rest.sliced(separator + 1);
    }
    return false;
}
