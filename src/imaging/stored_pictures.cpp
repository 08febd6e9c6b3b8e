#include "imaging/stored_pictures.h"

#include "base/exceptions_streams.h"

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
    TCVPNGData data;
    data.Store(png);
    MaxWidth = std::max(MaxWidth, png.Width());
    MaxHeight = std::max(MaxHeight, png.Height());
    TotalWidth += png.Width();
    TotalHeight += png.Height();
    Items.push_back(std::move(data));
    return Count() - 1;
}

bool TCVPngs::LoadInto(int index, TCVPng &png) const
{
    if (index < 0 || index >= Count())
        throw EListError(u"Listenindex überschreitet das Maximum (%1)"_s.arg(index));
    return Items[index].LoadInto(png);
}
