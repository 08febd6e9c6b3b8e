#pragma once

#include <QStringView>

#include <initializer_list>

// The types of files, by their extensions.

// File extensions, with or without ".", in any letter case.
bool IsExtInList(QStringView ext, std::initializer_list<QLatin1StringView> table);
bool IsVideoFileExt(QStringView ext);
bool IsAudioFileExt(QStringView ext);
bool IsMediaFileExt(QStringView ext);
bool IsExecutableFileExt(QStringView ext);
bool IsImageFileExt(QStringView ext);
bool IsSvgFileExt(QStringView ext);
bool IsXvlFileExt(QStringView ext);
bool IsJtFileExt(QStringView ext);
bool IsIsoViewFileExt(QStringView ext);
bool Is3DViaFileExt(QStringView ext);
bool IsGearFileExt(QStringView ext); // any of the five before
bool IsBrowserFileExt(QStringView ext);
bool IsHtmlFileExt(QStringView ext);
bool IsExcelFileExt(QStringView ext);
bool IsWordFileExt(QStringView ext); // only DOC when an old Word is registered
