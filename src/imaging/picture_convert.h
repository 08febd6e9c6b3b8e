#pragma once

#include "imaging/named_pictures.h"
#include "imaging/raster_image.h"

// Reads raster files of any type into pictures that the program can show, and writes files that a web browser can show.
// File names have the stored form. Nothing raises unless its comment says so.

// Types by content, see picture_format.h. RasterTypeOfFile takes a missing file for a TIFF.
int RasterTypeOfFile(const QString &fileName);
int RasterTypeOfStream(QIODevice &stream);
bool IsGifFile(const QString &fileName);
bool IsPngFile(const QString &fileName);
bool IsJpegFile(const QString &fileName);
// "bmp", "tif", "gif", "pcx", "jpg", "png" or "ico"; empty for a missing file and for less than 4 bytes.
QString RasterExtensionOfFile(const QString &fileName);
QString RasterExtensionOfStream(QIODevice &stream);
QString RasterExtensionOfData(const QByteArray &data);
// Only GIF and PNG files can be.
bool IsTransparentImage(const QString &fileName);
// The colour that stands for "transparent" in a bitmap made of this GIF or PNG file.
std::optional<QRgb> GetTransparentColor(const QString &fileName);

// False when the file is missing or damaged; the picture then stays as it was.
bool LoadFileIntoBitmap(const QString &fileName, BitmapPicture &bitmap);
bool LoadPictureFileAsPng(const QString &fileName, PngPicture &png);
bool LoadPictureAsPng(const QByteArray &data, PngPicture &png); // the content of such a file
// The name of a missing file is taken as that of a built-in picture.
bool LoadPictureFile(const QString &fileName, TPicture &picture);
bool GifFileToPng(const QString &fileName, PngPicture &png);
// These write folder\name.bmp and return its path, empty on failure.
QString GifFileToBmp(const QString &fileName, const QString &folder, const QString &name);
QString IconFileToBmp(const QString &fileName, const QString &folder, const QString &name, bool transparent);

// With shrinkOnly each side is limited by itself, and a picture that fits stays as it is; else the result has exactly
// the given size. ScaleBitmap raises CVException for an empty picture.
void ScaleBitmap(BitmapPicture &bitmap, int width, int height, bool shrinkOnly);
void ScaleBitmapKeepTransparency(BitmapPicture &bitmap, int width, int height, bool shrinkOnly);
void ResizePng(PngPicture &png, int width, int height, bool shrinkOnly);
// Raises CVException when the source cannot be read or the target not be written.
void ResizeImageFile(const QString &source, const QString &target, int width, bool shrinkOnly, int height);
// By 90 or 270 degrees clockwise, into a PNG. Raises CVException for other angles and when a file fails.
void RotateImageFile(int angle, const QString &source, const QString &target);
// Saves a PNG without its transparency when no pixel uses it. False when the file cannot be read or written.
bool MakePngOpaqueIfAllOpaque(const QString &fileName);

// These write a file into the folder that a web browser can show, under the name and the extension of its new type, and
// return its path, empty on failure.
QString ConvertToWebFormat(const QString &source, const QString &folder, const QString &name, bool gifAsPng,
                           bool transparency);
QString ConvertWebImage(const QString &source, const QString &folder, const QString &name, bool transparency);
QString GifToWebGif(const QString &source, const QString &folder, const QString &name, bool transparency);
QString PngToWebPng(const QString &source, const QString &folder, const QString &name, bool transparency);

// Converts an image file and puts it, at most 1300 x 1000 pixels large (an icon: 16 x 16), into the target folder.
// Result is the new file, empty on failure; the reasons are added to the messages, which may be null.
void ImportImageFile(const QString &source, const QString &targetFolder, const QString &targetName, QString &result,
                     QStringList *messages, bool gifAsPng, bool makeIcon, bool transparency);
