#pragma once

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

// Reads the theme's colours, gives the application its palette and the look that all windows share. Host and library
// call it once at start.
void ApplyTheme();
