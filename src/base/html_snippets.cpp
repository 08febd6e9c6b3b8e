#include "base/html_snippets.h"

static constexpr auto opening = "<html>"_L1;
static constexpr auto closing = "</html>"_L1;
static constexpr auto imgStart = "<img src=\""_L1;

bool IsHtmlSnippet(QStringView text)
{
    return text.startsWith(opening) && text.indexOf(closing, opening.size()) >= 0;
}

QString EncloseInHtml(const QString &text, bool enclose)
{
    return enclose ? opening + text + closing : text;
}

QString StripHtmlEnvelope(const QString &text)
{
    return IsHtmlSnippet(text) ? QString(text).remove(opening).remove(closing) : text;
}

QString HtmlEncodeText(const QString &text, bool nbspSpaces, bool brLineBreaks)
{
    const auto isPlain = [&](QChar ch) {
        const char16_t unit = ch.unicode();
        return unit < 0x80 && unit != u'"' && unit != u'&' && unit != u'<' && unit != u'>' && unit != u'\r' &&
               unit != u'\n' && !(nbspSpaces && unit == u' ');
    };
    const auto firstSpecial = std::find_if_not(text.begin(), text.end(), isPlain);
    if (firstSpecial == text.end())
        return text;

    QString result;
    result.reserve(text.size() * 2 + 8);
    result.append(text.constData(), firstSpecial - text.begin());
    for (qsizetype i = firstSpecial - text.begin(); i < text.size(); ++i) {
        const QChar ch = text[i];
        if (isPlain(ch)) {
            result += ch;
        } else if (ch == u' ') {
            result += "&#160;"_L1;
        } else if (ch == u'\r') {
            const bool linesFollow = i + 2 < text.size() && text[i + 1] == u'\n';
            if (linesFollow && brLineBreaks)
                result += "<br>"_L1;
            else if (linesFollow && nbspSpaces)
                result += "&#160;"_L1;
        } else if (ch != u'\n') {
            char32_t code = ch.unicode();
            if (ch.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate())
                code = QChar::surrogateToUcs4(ch, text[++i]);
            result += "&#"_L1 + QString::number(code) + u';';
        }
    }
    return result;
}

QString TextToHtml(const QString &text)
{
    return EncloseInHtml(HtmlEncodeText(text, true, true));
}

// Decodes the references from left to right; the first one that is none ends it.
static void DecodeReferences(QString &text)
{
    qsizetype start = text.indexOf("&#"_L1);
    if (start < 0)
        return;
    QString result;
    result.reserve(text.size());
    qsizetype done = 0;
    for (; start >= 0; start = text.indexOf("&#"_L1, done)) {
        const qsizetype end = text.indexOf(u';', start);
        if (end < 0)
            break;
        const QStringView digits = QStringView(text).mid(start + 2, end - start - 2);
        const bool isHex = digits.startsWith(u'x') || digits.startsWith(u'X') || digits.startsWith(u'$');
        bool valid = false;
        const char32_t code = isHex ? digits.mid(1).toUInt(&valid, 16) : digits.toUInt(&valid);
        if (!valid || code > QChar::LastValidCodePoint)
            break;
        result += QStringView(text).mid(done, start - done);
        // Older texts hold the two halves of a character as references of their own.
        if (code < 0x10000)
            result += QChar(char16_t(code));
        else
            result += QChar::fromUcs4(code);
        done = end + 1;
    }
    result += QStringView(text).mid(done);
    text = result;
}

QString HtmlToText(const QString &html)
{
    QString text = html;
    text.replace("<br>"_L1, "\r\n"_L1);
    qsizetype tag = text.indexOf(u'<');
    if (tag >= 0) {
        QString result;
        result.reserve(text.size());
        qsizetype done = 0;
        for (; tag >= 0; tag = text.indexOf(u'<', done)) {
            const qsizetype end = text.indexOf(u'>', tag);
            if (end < 0)
                break;
            result += QStringView(text).mid(done, tag - done);
            done = end + 1;
        }
        result += QStringView(text).mid(done);
        text = result;
    }
    DecodeReferences(text);
    return text.replace(QChar::Nbsp, u' ');
}

// The texts of Boolean pictures, whose sources are "Table,Field,BOOL_Text".
static QString BooleanTexts(const QString &text)
{
    QStringList texts;
    for (const QString &source : GetAllImgSrcs(text).split(u';')) {
        const QStringList parts = source.split(u',');
        if (parts.size() == 3 && parts[2].contains("BOOL_"_L1))
            texts << QString(parts[2]).remove("BOOL_"_L1);
    }
    return texts.join(u';');
}

QString HtmlSnippetToText(const QString &text, bool linesToBlanks)
{
    if (!IsHtmlSnippet(text))
        return text;
    QString plain = HtmlToText(text);
    if (linesToBlanks)
        plain.replace("\r\n"_L1, " "_L1);
    return HasImgTag(text) ? BooleanTexts(text) + plain : plain;
}

QString AlignHtmlSnippet(const QString &text, int alignment)
{
    if (!IsHtmlSnippet(text))
        return text;
    const auto name = alignment == 3 ? "left"_L1 : alignment == 4 ? "right"_L1 : "center"_L1;
    return EncloseInHtml("<p align=\""_L1 + name + "\">"_L1 + StripHtmlEnvelope(text) + "</p>"_L1);
}

QString ColorHtmlSnippet(const QString &text, const QColor &color)
{
    if (!IsHtmlSnippet(text))
        return text;
    return EncloseInHtml("<font color=\""_L1 + color.name() + "\">"_L1 + StripHtmlEnvelope(text) + "</font>"_L1);
}

QString ImageHtmlSnippet(const QString &source)
{
    return EncloseInHtml(imgStart + source + "\">"_L1);
}

bool HasImgTag(QStringView text)
{
    return text.contains(imgStart);
}

static QStringView FirstSource(QStringView snippet)
{
    const qsizetype tag = snippet.indexOf(imgStart);
    const qsizetype start = tag + imgStart.size();
    const qsizetype end = tag < 0 ? -1 : snippet.indexOf(u'"', start);
    return end < 0 ? QStringView() : snippet.mid(start, end - start);
}

QString GetImgSrc(const QString &html)
{
    return IsHtmlSnippet(html) ? FirstSource(html).toString() : QString();
}

QString GetAllImgSrcs(const QString &html)
{
    QString sources;
    QStringView rest = html;
    while (IsHtmlSnippet(rest)) {
        const qsizetype end = rest.indexOf(closing);
        const QStringView source = FirstSource(rest.left(end));
        if (!source.isEmpty() && !sources.isEmpty())
            sources += u';';
        sources += source;
        rest = rest.mid(end + closing.size());
    }
    return sources;
}

QByteArray EncodeFileNameForHtml(const QString &name)
{
    QByteArray result;
    const QByteArray utf8 = name.toUtf8();
    for (qsizetype i = 0; i < utf8.size(); ++i) {
        const char ch = utf8[i];
        const bool isAlnum = (ch >= '0' && ch <= '9') || (ch >= 'A' && ch <= 'Z') || (ch >= 'a' && ch <= 'z');
        if (isAlnum || ch == '-' || ch == '.' || ch == '\\' || ch == '~' || (ch == ':' && i == 1))
            result += ch;
        else if (ch == '_')
            result += "__";
        else
            result += '_' + QByteArray(1, ch).toHex().toUpper();
    }
    return result;
}
