/*
 * Adds GoogleTest to the GUI headers, with printers that show Qt strings and bytes as readable
 * text when a comparison fails.
 */
#pragma once

#include "gui_headers.h"

#include <gtest/gtest.h>

// How failed comparisons show Qt's texts.
inline void PrintTo(const QString &text, std::ostream *out)
{
    *out << testing::PrintToString(text.toStdString());
}
inline void PrintTo(QStringView text, std::ostream *out)
{
    PrintTo(text.toString(), out);
}
inline void PrintTo(const QByteArray &bytes, std::ostream *out)
{
    *out << testing::PrintToString(bytes.toStdString());
}
