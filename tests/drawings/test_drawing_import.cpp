/*
 * Checks the way of drawing files into the database, the display of configured pictures and the
 * conversion of XVL files by an outside tool. Import runs ImportDrawingFile on a file and then
 * reads the blob back from the POOL table, so the tests see what was really stored. Its messages
 * and its success stay in fields of the fixture until the next call. For the converter, a shell
 * script takes the place of the tool.
 */
#include "drawings/drawing_import.h"
#include "drawings/xvl_converter.h"

#include "base/file_system.h"
#include "drawings/viewer_kinds.h"
#include "imaging/raster_image.h"
#include "support/catalogue/test_catalogue.h"
#include "support/colors.h"
#include "support/picture_file.h"

#include <QLabel>

namespace
{
// As scanners write it: packed as in ZIP files, and to be turned by 90 degrees.
QByteArray ScannedPage(int width, int height)
{
    // qCompress puts four bytes with the length in front; without them a plain zlib stream
    // remains, as TIFF expects for compression 8.
    const QByteArray pixels = qCompress(QByteArray(width * height, '\xff')).mid(4);
    // Header, number of entries, nine entries of 12 bytes and the offset of the next directory:
    // 122 bytes. Tag 273 points there for the pixels, so another tag changes this sum too.
    constexpr int headSize = 8 + 2 + 9 * 12 + 4;
    // In ascending order, as TIFF demands. The 6 for tag 274 is what asks for the turn.
    const std::pair<quint16, quint32> tags[] = {{256, width}, {257, height}, {258, 8},
                                                {259, 8},     {262, 1},      {273, headSize},
                                                {274, 6},     {278, height}, {279, pixels.size()}};
    // Big endian, which is also how QDataStream writes by default.
    QByteArray head = "MM";
    QDataStream out(&head, QIODevice::Append);
    out << quint16(42) << quint32(8) << quint16(std::size(tags));
    for (const auto &[tag, value] : tags)
        out << tag << quint16(4) << quint32(1) << value;
    // No further directory follows.
    out << quint32(0);
    return head + pixels;
}

class DrawingImport : public testing::Test
{
protected:
    QString WriteRaster(const QString &name, QImage::Format imageFormat, ExportFormat format) const
    {
        QImage image(40, 20, QImage::Format_RGB32);
        image.fill(White);
        // The painter is a temporary and ends with this statement, before the image is converted.
        QPainter(&image).fillRect(0, 0, 10, 10, Qt::black);
        RasterImage raster(image.convertToFormat(imageFormat));
        raster.SetExportFormat(format);
        raster.ExportImage(catalogue.folder.Path(name));
        return catalogue.folder.Path(name);
    }
    // What the pool holds afterwards.
    QByteArray Import(const QString &source, const VersionedKey &image = {u"4711"_s, u"2"_s})
    {
        messages.clear();
        imported = ImportDrawingFile(catalogue.database, image, source, messages);
        TFastMemoryStream stream;
        // Read even if the import failed; then this is what an earlier import left under the same
        // key.
        catalogue.database.ReadBlob(u"POOL"_s, {u"P_IMAGES"_s, u"P_VER"_s}, image.Values(), u"P_DATA"_s, stream);
        return stream.Data();
    }
    static RasterImage Picture(QByteArray file)
    {
        QBuffer buffer(&file);
        buffer.open(QIODevice::ReadOnly);
        RasterImage picture;
        picture.LoadImageFromStream(buffer);
        return picture;
    }

    TestCatalogue catalogue;
    QStringList messages;
    bool imported = false;
};
} // namespace

TEST_F(DrawingImport, PicturesBecomeCompactAndStandUpright)
{
    const QByteArray jpeg = PictureFile(40, 20, "jpg");
    // The scan is stored as 40 x 20 and expected as 20 x 40, because its turn is applied to the
    // pixels. The same goes for the camera picture, which also gives a message.
    const struct {
        QString source;
        int type, compression, depth;
        QSize size;
        QString message;
    } cases[] = {
        {WriteRaster(u"a.bmp"_s, QImage::Format_RGB32, efBmp), ptPng, 0, 24, {40, 20}, {}},
        {WriteRaster(u"a.pcx"_s, QImage::Format_RGB32, efPcx), ptPng, 0, 24, {40, 20}, {}},
        {WriteRaster(u"plain.tif"_s, QImage::Format_Mono, efTiff), ptTiff, 160, 1, {40, 20}, {}},
        {WriteRaster(u"colour.tif"_s, QImage::Format_RGB32, efTiffPackBits), ptPng, 0, 24, {40, 20}, {}},
        {catalogue.folder.Write(u"scan.tif"_s, ScannedPage(40, 20)), ptPng, 0, 8, {20, 40}, {}},
        {catalogue.folder.Write(u"a.jpg"_s, jpeg), ptJpeg, 0, 24, {40, 20}, {}},
        {catalogue.folder.Write(u"b.jpg"_s, CameraPicture(jpeg)),
         ptJpeg,
         0,
         24,
         {20, 40},
         u"JPEG mit EXIF-Header wird gewandelt (4711/2)"_s},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(qPrintable(c.source));
        const RasterImage picture = Picture(Import(c.source));
        EXPECT_TRUE(imported);
        // value(0) is empty if there is no message, which fits the cases without one.
        EXPECT_EQ(messages.value(0), c.message);
        EXPECT_EQ(picture.GetFileType(), c.type);
        EXPECT_EQ(picture.GetExportOptions(), c.compression);
        EXPECT_EQ(picture.GetColorDepth(), c.depth);
        EXPECT_EQ(picture.Image().size(), c.size);
    }
    // The plain JPEG (a.jpg, at index 5) is stored byte for byte, not packed again.
    EXPECT_EQ(Import(cases[5].source), jpeg);
}

TEST_F(DrawingImport, SaysWhatIsTooLargeOrCannotBeRead)
{
    const QString wide = catalogue.folder.Write(u"wide.png"_s, PictureFile(4000, 100));
    const QByteArray before = Import(wide);
    EXPECT_EQ(messages, QStringList());
    // The same file passed silently before; the warning depends on this setting.
    catalogue.config.Write(Settings::imageWarnings, true);
    Import(wide);
    EXPECT_EQ(messages,
              QStringList(u"Datei %1 überschreitet Grenzwerte"_s.arg(catalogue.folder.Native(u"wide.png"_s))));
    // A limit of 0 is exceeded by any file with content, which adds a second message.
    catalogue.config.Write(Settings::imageWarningsSize, 0);
    Import(wide);
    EXPECT_EQ(messages.size(), 2);

    for (const QString &damaged : {u"a.tif"_s, u"a.png"_s, u"a.svg"_s}) {
        // A failed import must leave the earlier picture in the pool.
        EXPECT_EQ(Import(catalogue.folder.Write(damaged, "no picture")), before);
        EXPECT_FALSE(imported);
        EXPECT_TRUE(messages.last().startsWith("Fehler beim Konvertieren der Datei: "_L1))
            << qPrintable(messages.last());
    }
    for (const QString &unknown : {u"a.xv3"_s, u"a.jt"_s, u"a.cgm"_s, u"a.smg"_s}) {
        // Models are stored as they are even if they cannot be read; a message tells of it.
        EXPECT_EQ(Import(catalogue.folder.Write(unknown, "no model")), "no model");
        EXPECT_TRUE(messages.value(0).startsWith("Fehler in Datei: "_L1)) << qPrintable(unknown);
    }
    Import(catalogue.folder.Path(u"missing.png"_s));
    EXPECT_FALSE(imported);
    EXPECT_EQ(messages, QStringList(u"Kann Datei %1 nicht finden"_s.arg(catalogue.folder.Native(u"missing.png"_s))));
}

TEST_F(DrawingImport, ShowsConfiguredPictures)
{
    QLabel label;
    catalogue.config.WriteFileName(u"VIEWER\\Logos\\Start"_s, WriteRaster(u"logo.bmp"_s, QImage::Format_RGB32, efBmp));
    LoadConfiguredImage(catalogue.config, u"VIEWER\\Logos\\Start"_s, label);
    // Nothing here showed the label, so the call did. Without a configured file it hides the label
    // again.
    EXPECT_TRUE(label.isVisible());
    EXPECT_EQ(label.pixmap().size(), QSize(40, 20));
    LoadConfiguredImage(catalogue.config, u"VIEWER\\Logos\\Other"_s, label);
    EXPECT_FALSE(label.isVisible());
}

// The tool: a script that the test puts where the program looks for it.
TEST_F(DrawingImport, OnlyAKnownToolThatSucceedsChangesXvlDrawings)
{
    const QString tool = GetApplicationDir() + u"\\3D\\XVL_5_1\\xvlplaysdkembed.exe"_s;
    // Runs however the test ends, so the script does not stay in the program's folder for other
    // tests.
    const auto deleteTool =
        qScopeGuard([] { QDir(QCoreApplication::applicationDirPath() + u"/3D"_s).removeRecursively(); });
    UniForceDirectories(UniExtractFileDir(tool));
    const auto convert = [&](const QByteArray &commands, bool known = true) {
        // The loop leaves the last argument in $out, which is the file that the tool has to write.
        WriteStringToFile(tool, "#!/bin/sh\nfor out; do :; done\n" + commands);
        QFile::setPermissions(PathMap::ToNative(tool), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        // The checksum is taken from the script just written, so this must follow the writing.
        // Otherwise 1 stands in the list, and the tool counts as unknown.
        catalogue.config.Write(Settings::xvlConverterChecksums, {QString::number(known ? FileCrc32(tool) : 1, 16)});
        LoadViewerVersions(catalogue.config);
        const QString drawing = catalogue.folder.Write(u"a b.xv3"_s, "old");
        TPlayerSDKHelper helper;
        helper.FilePassword = u"pass word"_s;
        helper.AccessControlUser = u"me"_s;
        // Makes a minute 300 ms long, so that the script sleeping for 60 seconds runs out of time
        // soon.
        helper.MinuteMs = 300;
        const bool converted = helper.Convert(drawing);
        return std::pair(converted, catalogue.folder.Read(u"a b.xv3"_s));
    };
    // Prints the arguments with bars between them and cuts off from the first path on. "pass word"
    // must arrive as one argument, and the two bars after "me" are an empty one.
    EXPECT_EQ(convert("printf '%s|' \"$@\" | sed 's/|\\/.*//' > \"$out\""),
              std::pair(true, "-p|pass word|-a|me||-il|-e"_ba));
    // An unknown tool is not run, and that counts as success with the drawing unchanged.
    EXPECT_EQ(convert("echo new > \"$out\"", false), std::pair(true, "old"_ba));
    // The script has already written something when it fails, so its output must not go straight
    // into the drawing.
    EXPECT_EQ(convert("echo part > \"$out\"; exit 3"), std::pair(false, "old"_ba));
    // Success without any output counts as a failure.
    EXPECT_EQ(convert("true"), std::pair(false, "old"_ba));
    EXPECT_EQ(convert("echo part > \"$out\"; sleep 60"), std::pair(false, "old"_ba));
    // Even 0 gets a minute; 100 << 20, which is 104,857,600, gets 26.
    EXPECT_EQ(TPlayerSDKHelper::TimeoutMinutes(0), 1);
    EXPECT_EQ(TPlayerSDKHelper::TimeoutMinutes(100 << 20), 26);
    // The known versions are kept outside the catalogue, so they are cleared for the tests that
    // follow.
    catalogue.config.Write(Settings::xvlConverterChecksums, {});
    LoadViewerVersions(catalogue.config);
}
