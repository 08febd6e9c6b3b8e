#include "config/catalogue_texts.h"
#include "config/medium_files.h"

#include "base/file_system.h"
#include "base/host_services.h"
#include "base/path_map.h"
#include "config/config_store.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"

namespace
{
struct Host : HostServices {
    QStringList GetHostValueList(const QString &name) override
    {
        return name == "PriceEnabled"_L1 ? QStringList(price) : QStringList();
    }
    QString price;
};
} // namespace

TEST(MediaSettings, PutFilesOntoTheMedium)
{
    const StoredTempDir dir;
    TVakConfigNat config;
    config.SetMainConfigFile(dir.Path(u"main.cvk"_s), true);
    TVakConfigNat medium;
    medium.SetMainConfigFile(dir.Write(u"medium/medium.cvk"_s, "<CORVANE/>"), true);
    const QString target = dir.Path(u"medium\\"_s);
    TestReport report;

    config.WriteFileName(u"VIEWER\\Logo"_s, dir.Write(u"pictures/logo.png"_s));
    for (TVakConfigNat *each : {&config, &medium}) // which began as a copy
        each->WriteString(u"VIEWER\\Other"_s, u"missing.png"_s);
    EXPECT_TRUE(CopyLogoToMedia(config, medium, u"VIEWER\\Logo"_s, report, target));
    EXPECT_EQ(medium.ReadString(u"VIEWER\\Logo"_s), u"Logo\\logo.png"_s);
    EXPECT_EQ(dir.Read(u"medium/Logo/logo.png"_s), "x");
    EXPECT_TRUE(CopyLogoToMedia(config, medium, u"VIEWER\\None"_s, report, target));
    EXPECT_FALSE(CopyLogoToMedia(config, medium, u"VIEWER\\Other"_s, report, target));
    EXPECT_EQ(report.messages.size(), 1);
    EXPECT_EQ(medium.ReadString(u"VIEWER\\Other"_s), QString());
    // A stranger's catalogue can lie anywhere beside them.
    TVakConfigNat foreign;
    foreign.SetMainConfigFile(dir.Write(u"downloads/main.cvk"_s, "<CORVANE/>"), true);
    dir.Write(u".ssh/key"_s);
    foreign.WriteString(u"VIEWER\\Logo"_s, u"..\\.ssh\\key"_s);
    EXPECT_FALSE(CopyLogoToMedia(foreign, medium, u"VIEWER\\Logo"_s, report, target));
    EXPECT_FALSE(PathExists(target + u"Logo\\key"_s));
    EXPECT_TRUE(report.messages.last().contains("versteckt"_L1)) << qPrintable(report.messages.last());
    report.messages.resize(1);

    config.WriteFileName(u"HELPFILES\\DE\\Main"_s, dir.Write(u"help.pdf"_s));
    config.WriteFileName(u"HELPFILES\\EN"_s, u"gone.pdf"_s);
    CopyHelpFilesToMedia(config, medium, report, target);
    EXPECT_EQ(medium.ReadString(u"HELPFILES\\DE\\Main"_s), u"Help\\help.pdf"_s);
    EXPECT_EQ(report.messages.size(), 2);
    ASSERT_TRUE(QFile::link(u"/proc/self/mem"_s, dir.Native(u"locked.png"_s))); // nobody can read it
    config.WriteFileName(u"VIEWER\\Logos\\A"_s, dir.Path(u"locked.png"_s));
    config.WriteFileName(u"VIEWER\\Logos\\B"_s, dir.Path(u"help.pdf"_s));
    config.WriteFileName(u"VIEWER\\Logos\\C"_s, dir.Write(u"pictures/help.pdf"_s, "other"));
    CopyLogosToMedia(config, &medium, target, report);
    EXPECT_EQ(report.messages.size(), 3);
    EXPECT_EQ(medium.ReadString(u"VIEWER\\Logos\\B"_s), u"LOGO\\help.pdf"_s);
    EXPECT_EQ(medium.ReadString(u"VIEWER\\Logos\\C"_s), u"LOGO\\help_2.pdf"_s);

    config.WriteString(u"USER\\CDORG\\VIEWER\\Old"_s, {});
    CopyToCDOrigin(config, u"\\VIEWER"_s);
    EXPECT_EQ(config.ReadSubKeys(u"USER\\CDORG\\VIEWER"_s), config.ReadSubKeys(u"VIEWER"_s));
}

// It can come from anybody.
TEST(MediaSettings, NameViewersAndFoldersThatTheirUserConfirmsOnce)
{
    const StoredTempDir dir;
    const QString folder = dir.Path(u"out"_s), viewer = dir.Write(u"viewer/Vak.exe"_s);
    ASSERT_TRUE(QFile::link(dir.Native(u"home"_s), PathMap::ToNative(folder)));
    ScriptedUser user;
    const auto confirm = [&](const QString &entered) {
        return ConfirmPaths({{u"!!Ausgabeverzeichnis"_s, entered, folder}, {u"!!Viewer"_s, viewer, viewer}});
    };
    user.Expect(dir.Native(u"home"_s) + u"\r\n"_s, mbNo); // where the link leads
    EXPECT_FALSE(confirm(folder));
    EXPECT_FALSE(IsChosenPath(folder) || IsChosenPath(viewer));
    user.Expect(u"Viewer: "_s + PathMap::ToNative(viewer), mbYes);
    EXPECT_TRUE(confirm(dir.Path(u"own"_s)));
    EXPECT_TRUE(IsChosenPath(dir.Path(u"own\\"_s)) && IsChosenPath(viewer) && !IsChosenPath(folder));
    EXPECT_TRUE(confirm(dir.Path(u"own"_s))); // without a question
    ASSERT_TRUE(QFile::link(dir.Native(u"loop"_s), dir.Native(u"loop"_s)));
    EXPECT_FALSE(IsChosenPath(dir.Path(u"loop"_s)));
}

// Whoever shares the folder can exchange what lies in it while an update is copied.
TEST(UpdateTargets, KeepCopiesInTheFolderThatTheyHaveOpened)
{
    const StoredTempDir dir;
    dir.Write(u"update.txt"_s, "new");
    dir.Write(u"catalogue/Doku/A.txt"_s, "old");
    dir.Write(u"home/a.txt"_s, "mine");
    TVakConfigExe config;
    config.SetMainConfigFile(dir.Write(u"catalogue/vak.cvk"_s, "<CORVANE/>"), true);
    config.SetPelmarIstRunning(true); // also the reference of an author, which can come from anybody
    const auto copy = [&](const UpdateTarget &target, const QString &name) {
        target.CopyFile(dir.Path(u"update.txt"_s), dir.Path(u"catalogue\\"_s + name));
    };
    const UpdateTarget target(config);
    copy(target, u"doku\\a.txt"_s);
    EXPECT_EQ(dir.Read(u"catalogue/Doku/A.txt"_s), "new");
    ASSERT_TRUE(QFile::link(dir.Native(u"home"_s), dir.Native(u"catalogue/z"_s)));
    EXPECT_THROW(copy(target, u"z\\a.txt"_s), EFCreateError);
    ASSERT_TRUE(QFile::rename(dir.Native(u"catalogue"_s), dir.Native(u"former"_s)) &&
                QFile::link(dir.Native(u"home"_s), dir.Native(u"catalogue"_s)));
    EXPECT_THROW(copy(target, u"a.txt"_s), EFCreateError);
    EXPECT_THROW(UpdateTarget{config}, EFOpenError);
    EXPECT_EQ(dir.Read(u"home/a.txt"_s), "mine");
}

TEST(MediaSettings, AskTheHostForPrices)
{
    const StoredTempDir dir;
    TVakConfigNat config;
    config.SetMainConfigFile(dir.Path(u"main.cvk"_s), true);
    config.WriteBool(u"VIEWER\\Preis\\aktiv"_s, true);
    auto host = std::make_unique<Host>();
    QString &price = host->price;
    auto before = HostServices::Install(std::move(host));
    EXPECT_TRUE(IsPriceEnabled(config));
    price = u"0"_s;
    EXPECT_FALSE(IsPriceEnabled(config));
    HostServices::Install(std::move(before));
}
