/*
 * Checks how typed drive and server names become roots, and how places and the ANSI code page last
 * from Save to the next Load. Apply then carries loaded settings into process-wide state, which
 * PathMap::ToNative and AnsiToText use.
 */
#include "config/path_settings.h"

#include "base/path_map.h"
#include "base/registry_store.h"
#include "base/wide_text.h"

#include <gtest/gtest.h>

TEST(PathSettings, KnowDrivesAndServersAsPeopleWriteThem)
{
    // An empty root means the text is refused: Z:, a folder below a drive, bare backslashes or a
    // name without them.
    const std::pair<QString, QString> cases[] = {
        {u"k"_s, u"K:"_s},
        {u" K:\\ "_s, u"K:"_s},
        {u"//srv/Katalog/"_s, u"\\\\srv\\Katalog"_s},
        {u"\\\\srv"_s, u"\\\\srv"_s},
        {u"Z:"_s, {}},
        {u"K:\\Katalog"_s, {}},
        {u"\\\\"_s, {}},
        {u"srv"_s, {}},
        {{}, {}},
    };
    for (const auto &[typed, root] : cases)
        EXPECT_EQ(PathSettings::RootFromText(typed), root) << typed.toStdString();
}

TEST(PathSettings, HoldForTheNextStart)
{
    const QTemporaryDir folder;
    // Has to come before the first Load, which is expected to find no places.
    RegistryStore::SetFolder(folder.filePath(u"registry"_s));
    PathSettings settings = PathSettings::Load();
    EXPECT_TRUE(settings.places.isEmpty());
    settings.places = {{u"K:"_s, folder.path()}, {u"\\\\srv\\Katalog"_s, folder.path() + u"/Ä"_s}};
    settings.ansiCodePage = "windows-1251";
    settings.Save();

    const PathSettings loaded = PathSettings::Load();
    EXPECT_EQ(loaded.places, settings.places);
    loaded.Apply();
    EXPECT_EQ(PathMap::ToNative(u"K:\\a"_s), folder.filePath(u"a"_s));
    // Server roots match regardless of case: katalog finds Katalog.
    EXPECT_EQ(PathMap::ToNative(u"\\\\srv\\katalog\\a"_s), folder.filePath(u"Ä/a"_s));
    EXPECT_EQ(AnsiToText("\xC4"), u"Д"_s);

    settings.places.removeFirst();
    settings.ansiCodePage = "no-such-page";
    settings.Save();
    EXPECT_EQ(PathSettings::Load().places, settings.places);
    PathSettings::Load().Apply(); // leaves the code page as it was
    EXPECT_EQ(AnsiToText("\xC4"), u"Д"_s);
    // The code page outlives this test, so it is set again for those that follow.
    SetAnsiCodePage("windows-1252");
}
