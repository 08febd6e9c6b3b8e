#pragma once

#include <QBuffer>
#include <QImage>

inline QByteArray PictureFile(int width, int height, const char *format = "png")
{
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(Qt::darkGreen);
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    image.save(&file, format);
    return file.data();
}

// As a camera writes it that was held upright: the picture has to be turned by 90 degrees.
inline QByteArray CameraPicture(const QByteArray &jpeg)
{
    const QByteArray exif =
        QByteArray::fromHex("ffe1 0022 457869660000 4d4d002a00000008 0001 0112 0003 00000001 0006 0000 00000000");
    return jpeg.left(2) + exif + jpeg.mid(2);
}
