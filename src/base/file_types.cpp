#include "base/file_types.h"

#include "base/system_environment.h"

bool IsExtInList(QStringView ext, std::initializer_list<QLatin1StringView> table)
{
    if (ext.startsWith(u'.'))
        ext = ext.mid(1);
    return std::any_of(table.begin(), table.end(),
                       [&](QLatin1StringView entry) { return ext.compare(entry, Qt::CaseInsensitive) == 0; });
}

bool IsVideoFileExt(QStringView ext)
{
    return IsExtInList(ext, {"AIF"_L1,  "AIFC"_L1, "AIFF"_L1, "ASF"_L1,  "ASX"_L1, "AU"_L1,  "AVI"_L1,  "IVF"_L1,
                             "M1V"_L1,  "MOV"_L1,  "MP2"_L1,  "MP2V"_L1, "MPA"_L1, "MPE"_L1, "MPEG"_L1, "MPG"_L1,
                             "MPV2"_L1, "SND"_L1,  "QT"_L1,   "WM"_L1,   "WMV"_L1, "WVX"_L1});
}

bool IsAudioFileExt(QStringView ext)
{
    return IsExtInList(ext, {"M3U"_L1, "MID"_L1, "MIDI"_L1, "MP3"_L1, "RMI"_L1, "WAV"_L1, "WAX"_L1, "WMA"_L1});
}

bool IsMediaFileExt(QStringView ext)
{
    return IsAudioFileExt(ext) || IsVideoFileExt(ext);
}

bool IsExecutableFileExt(QStringView ext)
{
    return IsExtInList(ext, {"BAT"_L1, "EXE"_L1, "COM"_L1});
}

bool IsImageFileExt(QStringView ext)
{
    return IsExtInList(ext, {"JPG"_L1, "PNG"_L1, "BMP"_L1, "WMF"_L1, "TIF"_L1, "TIFF"_L1});
}

bool IsSvgFileExt(QStringView ext)
{
    return IsExtInList(ext, {"SVG"_L1, "SVGZ"_L1});
}

bool IsXvlFileExt(QStringView ext)
{
    return IsExtInList(ext, {"XV3"_L1, "XV2"_L1});
}

bool IsJtFileExt(QStringView ext)
{
    return IsExtInList(ext, {"JT"_L1});
}

bool IsIsoViewFileExt(QStringView ext)
{
    return IsExtInList(ext, {"CGM"_L1, "ISO"_L1, "ISOZ"_L1});
}

bool Is3DViaFileExt(QStringView ext)
{
    return IsExtInList(ext, {"SMG"_L1});
}

bool IsGearFileExt(QStringView ext)
{
    return IsSvgFileExt(ext) || IsXvlFileExt(ext) || IsJtFileExt(ext) || IsIsoViewFileExt(ext) || Is3DViaFileExt(ext);
}

bool IsBrowserFileExt(QStringView ext)
{
    return IsExtInList(ext, {"TXT"_L1, "HTML"_L1, "HTM"_L1, "GIF"_L1});
}

bool IsHtmlFileExt(QStringView ext)
{
    return IsExtInList(ext, {"HTM"_L1, "HTML"_L1, "XML"_L1});
}

bool IsExcelFileExt(QStringView ext)
{
    return IsExtInList(ext, {"XLS"_L1, "XLSX"_L1, "XLSM"_L1, "XLSB"_L1});
}

bool IsWordFileExt(QStringView ext)
{
    if (IsExtInList(ext, {"DOC"_L1}))
        return true;
    if (!IsExtInList(ext, {"DOCX"_L1, "DOCM"_L1}))
        return false;
    // The office program of this system registers nothing and reads them.
    const int version = GetComServerVersion(u"Word.Application"_s);
    return version == 0 || version >= 12;
}
