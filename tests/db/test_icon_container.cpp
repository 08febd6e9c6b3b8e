/*
 * Checks that pictures are loaded once and kept by name, and that a configuration can replace the
 * default icons and the window icon. The pictures are blue images in a temporary folder, told
 * apart by their width. Named and window icons outlive a test, so the last two tests end by
 * putting back the default and clearing the window icon.
 */
#include "db/icon_container.h"

#include "config/config_facade.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
QString WritePicture(const StoredTempDir &folder, const QString &name, int width)
{
    // This format has no alpha channel, so transparency found later can only come from the
    // installing code.
    QImage image(width, 8, QImage::Format_RGB32);
    image.fill(Qt::blue);
    image.save(folder.Native(name));
    return folder.Path(name);
}
} // namespace

TEST(IconContainer, KeepsPicturesByName)
{
    StoredTempDir folder;
    const QString file = WritePicture(folder, u"a.png"_s, 30);
    TIconContainerPictureList icons;
    // Two names are added and the index of the last one comes back; a name that cannot be loaded
    // gives -1.
    EXPECT_EQ(icons.AddAll({u"ImgBauteil"_s, file}), 1);
    EXPECT_EQ(icons.Add(u"fehlt"_s), -1);
    EXPECT_EQ(icons.MaxWidth(), 30);

    // The file is now wider, but the kept picture stays in use until DropFileIcons makes the list
    // read it again.
    WritePicture(folder, u"a.png"_s, 40);
    EXPECT_EQ(icons.Add(file), 1);
    EXPECT_EQ(icons.GetPicture(1).Width(), 30);
    icons.DropFileIcons();
    TPicture picture;
    icons.AssignPicture(file, picture);
    EXPECT_EQ(picture.Width(), 40);
    // A missing picture leaves the target as it was.
    icons.AssignPicture(u"fehlt"_s, picture);
    EXPECT_EQ(picture.Width(), 40);
    EXPECT_TRUE(icons.GetPicture(2).IsEmpty());
}

TEST(IconContainer, TheCatalogueReplacesDefaultIcons)
{
    StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    const QString key = u"PELMAR\\DefaultIcons\\Bauteil"_s;
    config.WriteString(key, WritePicture(folder, u"b.bmp"_s, 20));
    config.WriteBoolAttribute(key, u"IsTransparent"_s, false);
    InstallDefaultIcons(config);
    EXPECT_EQ(GetNamedPicture(u"ImgBauteil"_s).Width(), 20);
    EXPECT_EQ(GetNamedPicture(u"ImgBauteil"_s).ToImage().pixelColor(0, 0), QColor(Qt::blue));

    // The picture is blue throughout, so its corner must turn transparent whichever pixel sets the
    // colour.
    config.WriteBoolAttribute(key, u"IsTransparent"_s, true);
    InstallDefaultIcons(config);
    EXPECT_EQ(GetNamedPicture(u"ImgBauteil"_s).ToImage().pixelColor(0, 0).alpha(), 0);

    // Without the entry, the next install goes back to the picture kept as ImgBauteilDefault.
    config.DeleteValue(key);
    InstallDefaultIcons(config);
    EXPECT_EQ(GetNamedPicture(u"ImgBauteil"_s).ToImage(), GetNamedPicture(u"ImgBauteilDefault"_s).ToImage());
}

TEST(IconContainer, TheCatalogueGivesTheProgramItsIcon)
{
    StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    config.WriteFileName(u"VIEWER\\Icon"_s, folder.Path(u"fehlt.ico"_s));
    EXPECT_FALSE(SetApplicationIconFromConfig(config));
    config.WriteFileName(u"VIEWER\\Icon"_s, WritePicture(folder, u"c.ico"_s, 32));
    EXPECT_TRUE(SetApplicationIconFromConfig(config));
    EXPECT_EQ(QGuiApplication::windowIcon().availableSizes().value(0), QSize(32, 8));
    QGuiApplication::setWindowIcon({});
}
