#pragma once

#include <QString>

// Fonts and colours as they are stored.

// 0x00BBGGRR; with 0xFF in the top byte the number of a system colour.
using TColor = qint32;
constexpr TColor clBlack = 0;

// The colour's name, such as "clBlack" or "clWindowText", else "$" and eight hexadecimal digits.
QString ColorToText(TColor color);
// A name in any letter case, or a number, hexadecimal after "$" or "0x". False, and the colour as it was, for others.
bool TryTextToColor(const QString &text, TColor &color);

struct TFontData {
    QString name = QStringLiteral("Arial");
    int size = 8; // points
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    TColor color = clBlack;
    int charSet = 1;
    int pitch = 0; // 0 default, 1 variable, 2 fixed

    // Bit 0 bold, 1 italic, 2 underline, 3 strike-out.
    int StyleBits() const { return int(bold) | int(italic) << 1 | int(underline) << 2 | int(strikeOut) << 3; }
    void SetStyleBits(int bits);

    bool operator==(const TFontData &) const = default;
};
