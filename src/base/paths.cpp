/*
 * Cleans, joins and cuts path texts, and treats URLs, file names, version numbers and file sizes
 * as text too. NameStart and ExtensionStart find the two cutting points on which the functions for
 * folder, name and extension rest, so these agree on where a name begins. They know "\" and ":"
 * but not "/", so other spellings have to go through NormalPath first.
 */
#include "base/paths.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/wide_text.h"

#include <QDir>
#include <QProcessEnvironment>
#include <QRegularExpression>
#include <QUrl>

QString NormalPath(const QString &path)
{
    static const QRegularExpression aboveRoot(u"^/?(\\.\\.(/|$))+"_s);
    // Finds what needs work: a "/", a part "." or "..", or a doubled "\" that is not at the very
    // start, where it marks a server.
    static const QRegularExpression other(u"/|(^|[\\\\:])\\.\\.?(\\\\|$)|.\\\\\\\\"_s);
    if (!path.contains(other))
        return path;
    const QString text = QString(path).replace(u'\\', u'/');
    const bool hasDrive = text.size() > 1 && text[1] == u':';
    // Of a server's "//" the first slash is held back from cleanPath, which could fold the pair
    // into one: "\\server\a\..\b" is cleaned as "/server/a/../b" and ends as "\\server\b".
    const qsizetype start = hasDrive ? 2 : text.startsWith("//"_L1);
    QString parts = QDir::cleanPath(text.sliced(start));
    // Nothing lies above a root, so a ".." left at its front is dropped: "C:\..\a" gives "C:\a".
    if (hasDrive || parts.startsWith(u'/'))
        parts.replace(aboveRoot, u"/"_s);
    parts.prepend(text.first(start));
    return parts.replace(u'/', u'\\');
}

QString AddTrailingBackslash(const QString &path)
{
    return path.isEmpty() || path.endsWith('\\') ? path : path + '\\';
}

QString NormalDir(const QString &dir)
{
    if (dir.isEmpty() || dir.endsWith(':') || dir.endsWith('\\'))
        return dir;
    const bool isDriveLetter = dir.size() == 1 && QChar(dir[0]).toLower() >= 'a' && QChar(dir[0]).toLower() <= 'z';
    return dir + (isDriveLetter ? u":\\"_s : u"\\"_s);
}

// Delimiters go before variables are expanded, so one that ends a variable's value stays. A root
// loses its own too: "C:\" gives "C:".
QString StripTrailingDelimiters(const QString &path, bool expandEnv)
{
    qsizetype length = path.size();
    while (length > 0 && (path[length - 1] == '\\' || path[length - 1] == '/'))
        --length;
    return expandEnv ? ExpandEnvironmentVariables(path.left(length)) : path.left(length);
}

// The variables of the process by upper-case name. The names that stored paths use are there even when the system has
// none of them, and folders have the stored form.
static QMap<QString, QString> EnvironmentVariables()
{
    QMap<QString, QString> variables = {{u"TEMP"_s, QDir::tempPath()},
                                        {u"TMP"_s, QDir::tempPath()},
                                        {u"USERPROFILE"_s, QDir::homePath()},
                                        {u"USERNAME"_s, qEnvironmentVariable("USER")}};
    const QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const QString &name : environment.keys())
        variables[UpperCaseText(name)] = environment.value(name);
    for (QString &value : variables) {
        // A ":" marks a list of folders, such as "/usr/bin:/bin", which is no single path and
        // stays unchanged.
        if (value.startsWith('/') && !value.contains(':'))
            value = PathMap::FromNative(value);
    }
    return variables;
}

QString ExpandEnvironmentVariables(const QString &text)
{
    if (text.count('%') < 2)
        return text;
    QString result = text;
    const QMap<QString, QString> variables = EnvironmentVariables();
    // Unknown names stay in the text with their "%". The map is sorted by name, so a reference
    // inside a value is expanded only when its name comes later.
    for (auto it = variables.begin(); it != variables.end(); ++it)
        result.replace('%' + it.key() + '%', it.value(), Qt::CaseInsensitive);
    return result;
}

QString ExtractPathUpToDelimiter(const QString &text, const QString &delimiters)
{
    for (qsizetype i = text.size(); i > 0; --i) {
        if (text[i - 1] == ':' || delimiters.contains(text[i - 1]))
            return text.left(i);
    }
    return {};
}

// Where the file's name begins.
static qsizetype NameStart(const QString &path)
{
    return std::max(path.lastIndexOf('\\'), path.lastIndexOf(':')) + 1;
}

// Where the extension's "." stands, or the length of the name.
static qsizetype ExtensionStart(const QString &path)
{
    const qsizetype dot = path.lastIndexOf('.');
    // A dot in a folder's name does not count: "C:\a.b\c" has its dot at 4 but its name at 7. In
    // ".txt" the whole name is the extension.
    return dot >= NameStart(path) ? dot : path.size();
}

QString UniExtractFileDir(const QString &name)
{
    const qsizetype end = NameStart(name);
    // The "\" stays where it belongs to a root: after ":", after another "\", or alone at the
    // start.
    const bool dropsDelimiter = end > 1 && name[end - 1] == '\\' && name[end - 2] != '\\' && name[end - 2] != ':';
    return name.left(dropsDelimiter ? end - 1 : end);
}

QString UniExtractFileName(const QString &name)
{
    return name.mid(NameStart(name));
}

QString UniExtractFileExt(const QString &name)
{
    return name.mid(ExtensionStart(name));
}

QString GetFileExtWithoutDot(const QString &fileName, const QString &fallback)
{
    const QString ext = UniExtractFileExt(fileName);
    return ext.isEmpty() ? fallback : ext.mid(1);
}

QString StripFileExtension(const QString &fileName, bool nameOnly)
{
    const QString name = fileName.left(ExtensionStart(fileName));
    return nameOnly ? UniExtractFileName(name) : name;
}

QString ReplaceFileExtension(const QString &fileName, const QString &ext)
{
    return StripFileExtension(fileName) + ext;
}

QString FindFreeName(const QString &fileName, const std::function<bool(const QString &name)> &isTaken)
{
    QString name = fileName;
    // Each try starts from the given name, so numbers do not pile up: "a_2.txt", then "a_3.txt".
    for (int number = 2; isTaken(name); ++number)
        name = StripFileExtension(fileName) + u'_' + QString::number(number) + UniExtractFileExt(fileName);
    return name;
}

bool IsFullPathName(const QString &path)
{
    return path.size() >= 2 && (path.startsWith("\\\\"_L1) || path[1] == ':');
}

QString ExpandRelativePath(const QString &path, const QString &baseDir)
{
    if (path.isEmpty() || baseDir.isEmpty() || IsFullPathName(path))
        return NormalPath(path);
    return NormalPath(StripTrailingDelimiters(baseDir) + '\\' + path);
}

bool StripBaseDirectory(const QString &base, QString &path)
{
    const QString folder = StripTrailingDelimiters(base);
    const qsizetype length = folder.size();
    // The folder must be followed by "\" or the end, else "C:\ab" would count as lying in "C:\a".
    if (SameTextNoCase(folder, QStringView(path).left(length)) && (path.size() == length || path[length] == '\\')) {
        // The "\" after the folder goes as well; a path that is the folder itself becomes empty.
        path.remove(0, length + 1);
        return true;
    }
    if (path.size() > 3)
        path.remove(0, path[1] == ':' ? 3 : 2);
    return false;
}

bool IsHttpUrl(const QString &text)
{
    return text.startsWith("http:"_L1, Qt::CaseInsensitive) || text.startsWith("https:"_L1, Qt::CaseInsensitive);
}

QString NormalizePathOrUrl(const QString &text)
{
    if (!IsHttpUrl(text))
        return NormalPath(text);
    const QString url = QString(text).replace('\\', '/');
    // Only a URL with "/../" goes through QUrl, because that can change its percent-encoding.
    return url.contains("/../"_L1) ? QUrl(url).adjusted(QUrl::NormalizePathSegments).toString() : url;
}

// The set also holds line breaks and square brackets, which HasOnlyAllowedFileNameChars lets pass;
// a name made here passes that test.
QString ReplaceInvalidFileNameChars(const QString &name)
{
    QString result = name;
    for (QChar &ch : result) {
        if ("\n\r\"*/:<>?[\\]|"_L1.contains(ch))
            ch = '_';
    }
    return result;
}

bool HasOnlyAllowedFileNameChars(const QString &name)
{
    return std::none_of(name.begin(), name.end(), [](QChar ch) { return "<>:\"/\\|?*"_L1.contains(ch); });
}

QString UniQuotedStr(const QString &text, QChar quote)
{
    return quote + QString(text).replace(quote, QString(2, quote)) + quote;
}

int CompareVersionPart(const QString &a, const QString &b)
{
    const QString partA = TrimText(a);
    const QString partB = TrimText(b);
    // One part that is no number makes both compare as text, so "10" is above "9" but below "9a".
    if (!IsIntegerText(partA) || !IsIntegerText(partB))
        return CompareTextOrdinal(partA, partB);
    const int numberA = partA.toInt();
    const int numberB = partB.toInt();
    return numberA < numberB ? -1 : numberA > numberB;
}

static QStringList VersionParts(const QString &version)
{
    return QString(version).replace(',', '.').split('.');
}

int CompareVersionStrings(const QString &a, const QString &b)
{
    const QStringList partsA = VersionParts(a);
    const QStringList partsB = VersionParts(b);
    for (qsizetype i = 0; i < std::min(partsA.size(), partsB.size()); ++i) {
        if (const int result = CompareVersionPart(partsA[i], partsB[i]))
            return result;
    }
    return 0;
}

bool VersionPrefixEqual(const QString &a, const QString &b, int parts)
{
    const QStringList partsA = VersionParts(a);
    const QStringList partsB = VersionParts(b);
    for (int i = 0; i < parts; ++i) {
        // Compared as text, so "01" differs from "1". A missing part counts as empty: over three
        // parts, "1.2" and "1.2.0" differ.
        if (TrimText(partsA.value(i)) != TrimText(partsB.value(i)))
            return false;
    }
    return true;
}

QString FormatFileSize(qint64 size)
{
    static const QString units[] = {u"Byte"_s, u"kB"_s, u"MB"_s, u"GB"_s};
    double value = double(size);
    int unit = 0;
    // The limit is 1024 but the step 1000: 1500 becomes 1.5 kB, while 1010000 stays at 1010 kB.
    while (value > 1024 && unit < 3) {
        value /= 1000;
        ++unit;
    }
    return unit == 0 ? WideFormatText(u"%d %s"_s, {size, units[0]})
                     : WideFormatText(u"%.2f %s"_s, {value, units[unit]});
}
