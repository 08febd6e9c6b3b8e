/*
 * Turns bytes into base64 text with Qt's encoder and back with a lenient decoder of its own.
 */
#include "base/base64.h"

#include "base/exceptions.h"

QByteArray EncodeBase64(const QByteArray &data)
{
    return data.toBase64();
}

static quint32 SixBits(char ch)
{
    if (ch >= 'A' && ch <= 'Z')
        return quint32(ch - 'A');
    if (ch >= 'a' && ch <= 'z')
        return quint32(ch - 'a' + 26);
    if (ch >= '0' && ch <= '9')
        return quint32(ch - '0' + 52);
    return ch == '+' ? 62 : 63;
}

QByteArray DecodeBase64(const QByteArray &text)
{
    if (text.size() % 4 != 0)
        throw CVException(u"Base64: Incorrect string format"_s);
    QByteArray result(text.size() / 4 * 3, Qt::Uninitialized);
    char *out = result.data();
    // Four characters of six bits make three bytes. "=" counts as 63 here, and what it adds is cut
    // off below: "QQ==" gives 41 0F FF, of which 41 stays.
    for (qsizetype i = 0; i < text.size(); i += 4) {
        const quint32 group =
            SixBits(text[i]) << 18 | SixBits(text[i + 1]) << 12 | SixBits(text[i + 2]) << 6 | SixBits(text[i + 3]);
        *out++ = char(group >> 16);
        *out++ = char(group >> 8);
        *out++ = char(group);
    }
    // Empty text has no last but one character to look at.
    if (text.isEmpty())
        return result;
    if (text[text.size() - 2] == '=')
        result.chop(2);
    else if (text.endsWith('='))
        result.chop(1);
    return result;
}
