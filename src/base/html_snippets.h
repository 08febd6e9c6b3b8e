#pragma once

#include <QColor>
#include <QString>

// Small HTML texts in which cells, hints and prints show field values: "<html>...</html>", with special characters as
// numbered references. Several may follow each other in one text. Most values are plain texts, which all of these
// return as they are, without copying.

bool IsHtmlSnippet(QStringView text);
QString EncloseInHtml(const QString &text, bool enclose = true);
QString StripHtmlEnvelope(const QString &text);
// Line breaks are CR LF; they and blanks become nothing and blanks unless asked for.
QString HtmlEncodeText(const QString &text, bool nbspSpaces, bool brLineBreaks);
QString TextToHtml(const QString &text);
// Removes the tags and decodes numbered references, not named ones.
QString HtmlToText(const QString &html);
// What a cell shows as plain text. Pictures of Boolean values give their text.
QString HtmlSnippetToText(const QString &text, bool linesToBlanks);

// These leave a text that is no snippet alone. Alignment: 3 left, 4 right, any other centred.
QString AlignHtmlSnippet(const QString &text, int alignment);
QString ColorHtmlSnippet(const QString &text, const QColor &color);

QString ImageHtmlSnippet(const QString &source);
bool HasImgTag(QStringView text);
// The first picture's source; empty when there is none.
QString GetImgSrc(const QString &html);
// The first one of each snippet, joined with ";".
QString GetAllImgSrcs(const QString &html);
// A file name that survives as a source and can be told back from it: "a_b c" gives "a__b_20c".
QByteArray EncodeFileNameForHtml(const QString &name);
