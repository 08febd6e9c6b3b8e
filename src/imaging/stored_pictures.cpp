/*
 * Joins pictures with their texts: assigning a bare picture replaces the base part alone, and
 * TCVPNGData converts to PNG bytes and back. TCVPngs keeps the sums and maxima of the sizes up to
 * date as it adds.
 */
#include "imaging/stored_pictures.h"

#include "base/exceptions.h"

TCVBitmap &TCVBitmap::operator=(const BitmapPicture &picture)
{
    BitmapPicture::operator=(picture);
    return *this;
}

TCVPng &TCVPng::operator=(const PngPicture &picture)
{
    PngPicture::operator=(picture);
    return *this;
}

bool TCVPNGData::LoadInto(TCVPng &png) const
{
    // Without data the picture in png stays and just its texts are replaced; after damaged data
    // the texts stay too.
    try {
        if (!Data.isEmpty())
            png.LoadFromData(Data);
    } catch (const CVException &) {
        return false;
    }
    png.Texts = Texts;
    return true;
}

bool TCVPNGData::StoreImage(const TCVPng &png)
{
    if (!png.HasImage())
        return false;
    Data = png.SaveToData();
    return true;
}

bool TCVPNGData::Store(const TCVPng &png)
{
    if (!StoreImage(png))
        return false;
    Texts = png.Texts;
    return true;
}

int TCVPngs::Add(const TCVPng &png)
{
    MaxWidth = std::max(MaxWidth, png.Width());
    MaxHeight = std::max(MaxHeight, png.Height());
    TotalWidth += png.Width();
    TotalHeight += png.Height();
    Items.push_back(png);
    return Count() - 1;
}
