#include "db/model/enum_set.h"

#include "base/string_lists.h"

namespace
{
const QString opening = u"<SOE>"_s;
const QString closing = u"</SOE>"_s;

QString Unwrapped(QString text)
{
    return text.remove(opening).remove(closing);
}
} // namespace

bool IsSoeValue(const QString &text)
{
    return text.isEmpty() || (text.startsWith(opening) && text.endsWith(closing));
}

QString EncodeSoeValue(const QString &text)
{
    return IsSoeValue(text) ? text : opening + text + closing;
}

QString DecodeSoeValue(const QString &text)
{
    return IsSoeValue(text) ? Unwrapped(text) : text;
}

QString EncodeSoeList(const QString &text)
{
    QString result;
    for (const QString &part : SplitTextMultiSep(text, {u","_s, u";"_s}))
        result += EncodeSoeValue(part);
    return result;
}

QString EncodeSoeStrings(const QStringList &list)
{
    return EncodeSoeList(JoinWideStrings(list, u","_s));
}

QStringList SplitSoeValues(const QString &text, bool keepWrapped, bool sort)
{
    QStringList values;
    qsizetype pos = 0;
    for (;;) {
        const qsizetype start = text.indexOf(opening, pos);
        if (start < 0)
            break;
        if (start > pos)
            values << text.sliced(pos, start - pos);
        const qsizetype end = text.indexOf(closing, start);
        pos = end < 0 ? start + opening.size() : end + closing.size();
        const QString value = text.sliced(start, pos - start);
        values << (keepWrapped ? value : Unwrapped(value));
    }
    if (pos < text.size())
        values << text.sliced(pos);
    if (sort)
        values.sort();
    return values;
}

QString SoeValuesToCommaText(const QString &text, bool keepWrapped, bool sort)
{
    return JoinWideStrings(SplitSoeValues(text, keepWrapped, sort), u","_s);
}

QString SoeValueFromGrid(T2DStringArray grid, bool descending)
{
    if (grid.ColCount() != 2)
        return {};
    grid.SortDirections({0}, {descending});
    const QString value = grid.GetColumn(1).join(QString());
    return IsSoeValue(value) ? value : QString();
}
