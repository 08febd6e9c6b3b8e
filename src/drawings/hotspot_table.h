#pragma once

#include "base/text_table.h"

// The hotspots of a drawing, one a row: the text by which the parts list names a part, and the part's place in the
// drawing. Places are whole numbers as texts: pixels of a picture, thousandths of the units of an SVG drawing; for the
// parts of a 3D model all four are the row's number.
class THotSpotLinksArray : public T2DStringArray
{
public:
    THotSpotLinksArray() { SetColCount(8); }

    int LinkCount() const { return RowCount(); }
    // A row outside the table raises CVException.
    const QString &GetText(int row) const { return GetCell(0, row); }
    const QString &GetTextVer(int row) const { return GetCell(1, row); }
    // Which part of a 3D model it is, see MakeLinkKey.
    const QString &GetExtInfo(int row) const { return GetCell(2, row); }
    const QString &GetArt(int row) const { return GetCell(3, row); } // the kind, "N" or "G"
    const QString &GetLeft(int row) const { return GetCell(4, row); }
    const QString &GetTop(int row) const { return GetCell(5, row); }
    const QString &GetRight(int row) const { return GetCell(6, row); }
    const QString &GetBottom(int row) const { return GetCell(7, row); }
};

void AddHotspotRow(THotSpotLinksArray &links, const QString &text, const QString &textVer, const QString &extInfo,
                   const QString &art, const QString &left, const QString &top, const QString &right,
                   const QString &bottom);
inline void AddSenHotspotRow(THotSpotLinksArray &links, const QString &text, const QString &art, const QString &left,
                             const QString &top, const QString &right, const QString &bottom)
{
    AddHotspotRow(links, text, {}, {}, art, left, top, right, bottom);
}

// Files of fixed columns that older programs wrote beside pictures. The table is emptied first; it stays empty when the
// file does not exist. Damaged lines are skipped.
void ReadSenHotspots(const QString &fileName, THotSpotLinksArray &links);
// The ".sen" file of that name beside a drawing; without one the table stays as it is.
void ReadHotspotsBeside(const QString &drawing, THotSpotLinksArray &links);

// Adds the "Hotspot" elements of an XML file, at whatever depth they stand. Raises CVException for a damaged file.
void ReadXmlHotspots(const QString &fileName, THotSpotLinksArray &links);
void WriteXmlHotspots(const QString &fileName, const THotSpotLinksArray &links);

// What a hotspot of a 3D model keeps as ExtInfo to find its part again: the names from the top down to the part, and
// the part's value as the model has it. Stored with the links of a drawing.
QString MakeLinkKey(const QStringList &path, const QString &value, bool valueIsAttribute);
QString GetLinkPath(const QString &extInfo); // the names joined with line feeds; empty when there is no path
QString GetLinkValue(const QString &extInfo);
