#pragma once

#include <QString>

#include <functional>

// Path texts in the stored form (see path_map.h), with "\" between the parts. Nothing here looks at the disk.

// The one spelling of a name, in which texts and the file system find the same folders: only "\", and "." and ".." only
// where a relative path begins. Whatever reads names from settings, tables or pages makes it.
QString NormalPath(const QString &path);
QString AddTrailingBackslash(const QString &path);
// "\" appended, but for a path that is empty or ends with ":" or "\"; a single drive letter becomes its root.
QString NormalDir(const QString &dir);
QString StripTrailingDelimiters(const QString &path, bool expandEnv = false);
// Replaces %NAME%, in any letter case, by the variable's value.
QString ExpandEnvironmentVariables(const QString &text);
// Up to and including the last delimiter or ":"; empty when there is none.
QString ExtractPathUpToDelimiter(const QString &text, const QString &delimiters);

// C:\Temp\a.txt gives C:\Temp, C:\a.txt gives C:\.
QString UniExtractFileDir(const QString &name);
QString UniExtractFileName(const QString &name);
// With its "."; empty when there is none.
QString UniExtractFileExt(const QString &name);
QString GetFileExtWithoutDot(const QString &fileName, const QString &fallback = {});
QString StripFileExtension(const QString &fileName, bool nameOnly = false);
// The new extension includes its ".".
QString ReplaceFileExtension(const QString &fileName, const QString &ext);
// The name itself or, when it is taken, with the first number that is free: "name_2.ext".
QString FindFreeName(const QString &fileName, const std::function<bool(const QString &name)> &isTaken);

// "\\server" or a drive letter in front.
bool IsFullPathName(const QString &path);
// The normal path of what is relative to the folder. A full path, or an empty folder, only makes the path normal.
QString ExpandRelativePath(const QString &path, const QString &baseDir);
// When the path lies in the folder, the folder is removed from it and the result is true; else only its drive is
// removed.
bool StripBaseDirectory(const QString &base, QString &path);

bool IsHttpUrl(const QString &text);
QString NormalizePathOrUrl(const QString &text);

QString ReplaceInvalidFileNameChars(const QString &name);
bool HasOnlyAllowedFileNameChars(const QString &name);
// The text between quote characters, those inside it doubled.
QString UniQuotedStr(const QString &text, QChar quote);

// Below 0, 0 or above 0. Parts that are numbers compare as numbers. "1.2" equals "1.2.3"; "," counts as ".".
int CompareVersionPart(const QString &a, const QString &b);
int CompareVersionStrings(const QString &a, const QString &b);
bool VersionPrefixEqual(const QString &a, const QString &b, int parts);

// "1024 Byte", "1.03 kB".
QString FormatFileSize(qint64 size);
