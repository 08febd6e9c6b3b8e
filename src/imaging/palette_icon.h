#pragma once

#include <QIcon>

// An icon from an SVG file whose lines have the colour of the program's texts, so that it can be read on light and dark
// desktops and follows a change between them. Other colours stay.
QIcon MakePaletteIcon(const QString &file);

// While it lives, icons are drawn for white paper: for pictures that are stored or printed.
class IconsOnPaper
{
public:
    IconsOnPaper();
    ~IconsOnPaper();
    IconsOnPaper(const IconsOnPaper &) = delete;
    IconsOnPaper &operator=(const IconsOnPaper &) = delete;
};
