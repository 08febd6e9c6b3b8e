/*
 * Covers the mode of a configured viewer program and the search for old plug-in libraries. The
 * mode comes from a stored number or, without one, from the program's path; a library is judged by
 * the version file next to it.
 */
#include "config/viewer_programs.h"

#include "base/file_system.h"
#include "config/config_facade.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

TEST(ViewerPrograms, KeepTheirModeAlsoInOlderProjects)
{
    StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"project.cvk"_s), true);
    const QString key = u"PELMAR\\Viewer"_s;
    const QString desktop = GetApplicationDir() + u"\\CdViewer\\Vak.exe"_s;
    const struct {
        QString program;
        int stored; // -2: no mode
        // The lower-case path still counts as the desktop viewer, and a stored -1 gives vmCustom
        // just as a missing mode does.
        int mode;
    } cases[] = {{LowerCaseText(desktop), -2, vmDesktop},
                 {u"C:\\Other\\Vak.exe"_s, -2, vmCustom},
                 {u"C:\\Other\\Vak.exe"_s, -1, vmCustom},
                 {u"C:\\Other\\Vak.exe"_s, vmTablet, vmTablet}};
    for (const auto &c : cases) {
        // Removes the Mode value of the previous case, which would otherwise decide this one.
        config.DeleteKey(key);
        config.WriteFileName(key, c.program);
        if (c.stored != -2)
            config.WriteInteger(key + u"\\Mode"_s, c.stored);
        QString program;
        EXPECT_EQ(GetViewerProgramMode(config, key, program), c.mode);
        EXPECT_EQ(UpperCaseText(program), UpperCaseText(c.program));
    }
    EXPECT_EQ(ViewerProgramByMode(vmDesktop, u"X"_s), desktop);
    EXPECT_EQ(ViewerProgramByMode(vmCustom, u"X"_s), u"X"_s);
    // An unknown mode gives back the program passed in.
    EXPECT_EQ(ViewerProgramByMode(17, u"X"_s), u"X"_s);
}

TEST(ViewerPrograms, TellOldLibrariesByTheirVersion)
{
    StoredTempDir folder;
    const QString old = folder.Write(u"VakPlug_Orven.dll"_s);
    // Has no version file and therefore counts as old.
    const QString unknown = folder.Write(u"vakplug.dll"_s);
    // None of these may be listed: one gets version 5.0.1 below, the others have an unsuitable
    // name or lie in a subfolder.
    for (const QString &name : {u"VakPlugNew.dll"_s, u"VakPlug_LANG_de.dll"_s, u"Other.dll"_s, u"sub/VakPlug.dll"_s})
        folder.Write(name);
    folder.Write(u"VakPlug_Orven.dll.version"_s, "4.9.17\n");
    folder.Write(u"VakPlugNew.dll.version"_s, "5.0.1\n");
    QStringList found = ListOldPluginDlls(folder.Path());
    found.sort();
    QStringList expected = {old, unknown};
    expected.sort();
    EXPECT_EQ(found, expected);
}
