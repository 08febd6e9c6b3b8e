#pragma once

#include "db/model/multi_language_text.h"
#include "imaging/png_picture.h"

// Pictures of records, each with a text in several languages, such as its hint.

struct TCVBitmap : BitmapPicture {
    TVakMultiSprache Texts;

    // The texts stay.
    TCVBitmap &operator=(const BitmapPicture &picture);
};

class TCVPng : public PngPicture
{
public:
    TCVPng() = default;
    explicit TCVPng(const PngPicture &picture) : PngPicture(picture) {}
    // The texts stay.
    TCVPng &operator=(const PngPicture &picture);
    void Clear() { *this = TCVPng(); }

    TVakMultiSprache Texts;
};

// A picture kept as the bytes of its PNG file.
struct TCVPNGData {
    QByteArray Data;
    TVakMultiSprache Texts;

    // False when the data are damaged.
    bool LoadInto(TCVPng &png) const;
    // These return false, and change nothing, for an empty picture.
    bool StoreImage(const TCVPng &png);
    bool Store(const TCVPng &png);
};

class TCVPngs
{
public:
    // Returns the index. An empty picture gets an entry too.
    int Add(const TCVPng &png);
    void Clear() { *this = TCVPngs(); }
    int Count() const { return int(Items.size()); }

    int MaxWidth = 0;
    int TotalHeight = 0;
    int TotalWidth = 0;
    int MaxHeight = 0;
    std::vector<TCVPng> Items;
};
