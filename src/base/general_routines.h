#pragma once

#include <QString>
#include <QStringList>

// Small rules of the catalogue's keys and names that several folders share.

// Both parts are empty when the character does not occur.
void SplitAtFirstChar(const QString &text, QChar ch, QString &before, QString &after);
inline QString JoinTableField(const QString &table, const QString &field)
{
    return table + u'.' + field;
}
// "4.1.2" gives "4.1" and "2".
void SplitVersionText(const QString &text, QString &majorMinor, QString &build);

inline bool AreBothEmpty(const QString &a, const QString &b)
{
    return a.isEmpty() && b.isEmpty();
}
// Both are true for no texts at all.
bool AllStringsEmpty(const QStringList &texts);
bool AllStringsFilled(const QStringList &texts);
inline bool SameStringArrays(const QStringList &a, const QStringList &b)
{
    return a == b;
}

// Whether this is the key of the catalogue's topmost assembly.
bool IsRootKey(const QString &key, const QString &version);

// The name, in the stored form, under which data about a file is kept below baseDir: C:\Docs\a.pdf with .XML gives
// C:\Cache\C\Docs\a.pdf.xml. A file that lies there already only gets the suffix. Empty for a web address or no path.
QString BuildMirroredFileName(const QString &sourcePath, const QString &baseDir, const QString &suffix);

// Puts the values into the template, "%1" standing for the first. What is inserted is not read again; a number without
// a value stays as it is.
QString FillTemplate(const QString &text, const QStringList &values);
