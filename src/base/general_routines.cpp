#include "base/general_routines.h"

#include "base/paths.h"
#include "base/wide_text.h"

void SplitAtFirstChar(const QString &text, QChar ch, QString &before, QString &after)
{
    const QString whole = text; // may be one of the results
    const bool found = whole.contains(ch);
    before = found ? TextBeforeChar(whole, ch) : QString();
    after = found ? TextAfterChar(whole, ch) : QString();
}

void SplitVersionText(const QString &text, QString &majorMinor, QString &build)
{
    const QStringList parts = text.split(u'.');
    majorMinor = parts.value(1).isEmpty() ? parts[0] : parts[0] + u'.' + parts[1];
    build = parts.value(2);
}

bool AllStringsEmpty(const QStringList &texts)
{
    return std::all_of(texts.begin(), texts.end(), [](const QString &text) { return text.isEmpty(); });
}

bool AllStringsFilled(const QStringList &texts)
{
    return std::none_of(texts.begin(), texts.end(), [](const QString &text) { return text.isEmpty(); });
}

bool IsRootKey(const QString &key, const QString &version)
{
    return key == "0"_L1 && version.isEmpty();
}

QString BuildMirroredFileName(const QString &sourcePath, const QString &baseDir, const QString &suffix)
{
    if (sourcePath.isEmpty() || IsHttpUrl(sourcePath))
        return {};
    const QString ending = LowerCaseText(suffix);
    if (UpperCaseText(sourcePath).startsWith(UpperCaseText(baseDir)))
        return sourcePath + ending;
    QString path = RemoveChar(sourcePath, u':').replace("\\\\"_L1, "\\"_L1);
    if (!path.startsWith(u'\\'))
        path.prepend(u'\\');
    return StripTrailingDelimiters(baseDir) + path + ending;
}

QString FillTemplate(const QString &text, const QStringList &values)
{
    QString result;
    for (qsizetype i = 0; i < text.size();) {
        // The longest number that has a value: with three values "%12" is the first one and a 2.
        qsizetype end = i + 1;
        qsizetype used = 0;
        qsizetype position = 0;
        if (text.at(i) == u'%') {
            for (qsizetype number = 0; end < text.size() && text.at(end) >= u'0' && text.at(end) <= u'9'; ++end) {
                number = 10 * number + (text.at(end).unicode() - '0');
                if (number < 1 || number > values.size())
                    break;
                position = number;
                used = end + 1 - i;
            }
        }
        if (used > 0) {
            result += values.at(position - 1);
            i += used;
        } else {
            result += text.at(i++);
        }
    }
    return result;
}
