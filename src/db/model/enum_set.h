#pragma once

#include "base/text_table.h"

// A set of enumeration values is stored as one text: each value between "<SOE>" and "</SOE>", without separators. The
// empty text is the empty set.

// Whether the text is an encoded set, also of one value or none.
bool IsSoeValue(const QString &text);
QString EncodeSoeValue(const QString &text);
// The values of a set run together.
QString DecodeSoeValue(const QString &text);
// Values separated by "," or ";".
QString EncodeSoeList(const QString &text);
QString EncodeSoeStrings(const QStringList &list);
// Text outside the marks counts as a value too.
QStringList SplitSoeValues(const QString &text, bool keepWrapped = false, bool sort = false);
QString SoeValuesToCommaText(const QString &text, bool keepWrapped = false, bool sort = false);
// The set in the second column, ordered by the first; empty for a table of another width.
QString SoeValueFromGrid(T2DStringArray grid, bool descending);
