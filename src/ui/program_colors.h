#pragma once

#include "base/file_system.h"
#include "base/font_data.h"

#include <QColor>

// The colours that windows are painted with, by the numbers that settings and themes know them by. Those up to 30 come
// from the palette; the last eight are the program's own. A file CVTheme.ini beside the program can change each.
enum ProgramColor {
    COLOR_WINDOW = 5,
    COLOR_WINDOWTEXT = 8,
    COLOR_HIGHLIGHT = 13,
    COLOR_HIGHLIGHTTEXT = 14,
    COLOR_BTNFACE = 15,
    COLOR_BTNSHADOW = 16,
    COLOR_GRAYTEXT = 17,
    COLOR_BTNTEXT = 18,
    COLOR_INFOTEXT = 23,
    COLOR_INFOBK = 24,
    COLOR_HOTLIGHT = 26, // links and headings
    COLOR_THEMEMAIN = 31,
    COLOR_THEMEMAINTEXT = 32,
    COLOR_HIGHLIGHT2 = 33,
    COLOR_HIGHLIGHT2TEXT = 34,
    COLOR_EDITCTRLHIGHLIGHT = 35,
    COLOR_ERRORINDICATION = 36, // what cannot be right, such as a date that does not exist
    COLOR_HOTLIGHT2 = 37,
    COLOR_HOTLIGHT2TEXT = 38
};

QColor GetProgramColor(int color);
// For red texts and marks; lighter on a dark desktop.
QColor GetReadableRed();
// A colour as it is stored, which may be a system colour.
QColor ResolveColor(TColor color);

// Reads the colours of the theme, in the stored form a file CVTheme.ini beside the program, and gives the application
// its palette. Host and library call it once at start.
void ApplyTheme(const QString &fileName = GetApplicationDir() + QStringLiteral("\\CVTheme.ini"));
// After the desktop changed its colours, as between day and night. The application calls it.
void FollowPaletteChange();
