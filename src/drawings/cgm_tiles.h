#pragma once

#include <QImage>
#include <QTransform>

// Scans and other large pictures stand in CGM files as rows of tiles.
struct CgmTileArray {
    QSize count;      // of the tiles
    QSize tile;       // in cells
    QRect picture;    // in cells from the corner of the first tile on; the rest of the tiles is not seen
    QTransform place; // from these cells to the drawing
    int next = 0;     // tile, row by row

    bool IsValid() const;
    // Of the next one, in cells.
    QPoint GetNextCorner() const { return {next % count.width() * tile.width(), next / count.width() * tile.height()}; }
};

enum CgmCompression {
    ctBackground = 0, // all cells have one colour
    ctForeground = 1,
    ctFaxGroup4 = 2,
    ctFaxGroup3 = 3,
    ctFaxGroup3Flat = 4, // with codes for two rows
    ctPlain = 5,
    ctJpeg = 7,
    ctPng = 9,
};

// The cells of a tile with two colours, 0 and 1; rows are filled up to a multiple of the padding's bits. Null for data
// that cannot be read.
QImage ReadTwoColorTile(int compression, const QSize &size, int rowPadding, const QByteArray &data);
