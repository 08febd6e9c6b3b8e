/*
 * Writes viewer settings to a new configuration, loads them and checks what the query functions
 * return. These take only a viewer kind, so LoadViewerVersions has to come first.
 */
#include "drawings/viewer_kinds.h"

#include "config/config_facade.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

TEST(ViewerKinds, OnlyXvlAndJtHaveAVersionToSet)
{
    EXPECT_EQ(GetViewerKindName(0) + GetViewerKindName(5) + GetViewerKindName(-1), QString());
    const StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"catalogue.cvk"_s), true);
    config.WriteInteger(u"VIEWER\\ViewerVersion\\JT"_s, 2);
    config.WriteInteger(u"VIEWER\\ViewerVersion\\CGM"_s, 2);
    config.WriteString(u"VIEWER\\InstalledViewer\\CGM"_s, u"-"_s);
    config.WriteString(u"VIEWER\\InstalledViewer\\_3DVIA"_s, u"7.5"_s);
    config.WriteString(u"VIEWER\\ViewerDownload\\_3DVIA"_s, u"https://example.com/viewer"_s);
    LoadViewerVersions(config);
    EXPECT_EQ(GetInstalledViewer(vk3DVia) + GetViewerDownload(vk3DVia), u"7.5https://example.com/viewer"_s);
    // This version was not written above, so it is a default.
    EXPECT_EQ(GetInstalledViewer(vkJt), u"13.0"_s);
    // A dash means that no viewer is installed.
    EXPECT_EQ(GetInstalledViewer(vkCgm), QString());
    // JT takes the 2 that was written, CGM ignores it and stays at 0, and XVL has 1 without any
    // entry.
    EXPECT_EQ(BuildViewerVersionsText(), u"XVL=1;JT=2;CGM=0;3DVIA=0"_s);
}
