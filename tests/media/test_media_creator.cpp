#include "media_test.h"

#include "base/file_system.h"
#include "config/medium_files.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "media/cd/external_installers.h"
#include "search/fulltext_index.h"
#include "support/small_disk.h"

#include <QDirIterator>
#include <QScopedValueRollback>

#include <sys/stat.h>

TEST_F(MediaTest, EachKindCanBeTakenElsewhereAndOpened)
{
    source.config.Write(Settings::pricesEnabled, true);
    order.convertDrawings = false;
    for (order.exportType = CD; order.exportType <= CDAndTablet; ++order.exportType) {
        SCOPED_TRACE(order.GetType().name.toStdString());
        order.withoutPrices = order.exportType == Stick;
        ASSERT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
        EXPECT_EQ(Problems(), QString());
        EXPECT_FALSE(IsMarked());
        EXPECT_EQ(QFile::exists(folder.Native(u"medium/vak_viewer.config"_s)), order.GetType().hasTabletViewer);
        const QString elsewhere = u"elsewhere%1"_s.arg(order.exportType);
        ASSERT_TRUE(QFile::rename(folder.Native(u"medium"_s), folder.Native(elsewhere)));

        Medium medium(folder.Path(elsewhere));
        EXPECT_EQ(medium.config.ReadBool(u"VIEWER\\CD-Start"_s, false), order.GetType().cdStart);
        EXPECT_EQ(IsExistingFile(medium.config.Read(Settings::cdViewerProgram)), order.GetType().hasCDViewer);
        EXPECT_EQ(ReadStrukturRootNodes(medium.config), order.nodes);
        EXPECT_TRUE(medium.database.BaugruppeExists({u"KM.10"_s}));
        const bool isWhole = order.exportType == Intranet; // the catalogue's own data
        EXPECT_EQ(medium.database.BaugruppeExists({u"HL.20"_s}), isWhole);
        EXPECT_EQ(medium.database.GetTableRecordCount(u"PREISE"_s) > 0, order.exportType != Stick);
    }
}

TEST_F(MediaTest, PasswordsAndLoginsOfTheAuthorsStayBehind)
{
    const QStringList secrets = {u"DATABASE\\SqlServer\\LoginInfo\\Password"_s,
                                 u"PELMAR\\Export\\CD\\PasswordEnc"_s,
                                 u"USER\\Update\\Upload\\Ftp\\Password"_s,
                                 u"USER\\Update\\Download\\Http\\ProxyPassword"_s,
                                 u"Custom\\Erp\\Geheim"_s,
                                 u"Plugin\\BrannokStart\\CVKVariants\\Elem0\\LoginInfo\\Password"_s,
                                 u"Variants\\small\\DATABASE\\SqlServer\\LoginInfo\\Password"_s};
    const QString download = u"USER\\Update\\Download\\Http\\Password"_s;
    const QString proxy = u"USER\\Update\\Download\\Http\\ProxyHost"_s;
    const QString readable = u"Custom\\Erp\\Kennwort"_s;
    source.config.WriteString(proxy, u"proxy.author.example"_s);
    source.config.WriteString(readable, u"geheim"_s);
    TVakDataBaseDescription description = *source.config.GetDataBaseDescription();
    description.FindTable(u"MAT"_s)->fields.emplace_back(u"M_KENNWORT"_s);
    source.config.WriteDataBaseDescription(description);
    source.config.AddVariant(u"small"_s);
    for (const QString &key : secrets + QStringList{download})
        source.config.WriteEncryptedString(key, u"geheim"_s, 1);
    const QString older = u"VIEWER\\XVLViewer\\Security\\FilePassword"_s;
    source.config.WriteEncryptedString(older, u"Geheimnis"_s, 0);
    order.exportType = Tablet;
    order.convertDrawings = false;
    order.tabletVariant = u"small"_s;
    order.password = u"Zugang"_s;
    ASSERT_TRUE(Create()) << report.messages.join(u'\n').toStdString();

    Medium medium(order.targetFolder);
    EXPECT_TRUE(medium.config.KeyExists(u"Variants\\small"_s));
    EXPECT_FALSE(medium.config.KeyExists(Settings::plantVariantsKey));
    for (const QString &key : secrets + QStringList{proxy, readable})
        EXPECT_FALSE(medium.config.KeyExists(key)) << key.toStdString();
    EXPECT_TRUE(medium.config.GetDataBaseDescription()->FindTable(u"MAT"_s)->HasField(u"M_KENNWORT"_s));
    EXPECT_EQ(medium.config.ReadEncryptedString(download), u"geheim"_s);
    EXPECT_EQ(medium.config.ReadEncryptedString(older), u"Geheimnis"_s);
    EXPECT_TRUE(folder.Read(u"medium/Data/TSData.mv.db"_s).startsWith("H2encrypt"));
    for (const QString &key : secrets)
        EXPECT_TRUE(source.config.KeyExists(key));
}

// But whoever gets the medium can write quotations at once, as its structure cannot be changed.
TEST_F(MediaTest, CustomersOfTheAuthorStayBehind)
{
    const QStringList tables = {u"ORDERTAB"_s, u"ORDERITEM"_s, u"USERTAB"_s, u"ADDRESS"_s};
    order.convertDrawings = false;
    source.config.WriteDataBaseDescription(*source.config.GetDataBaseDescription());
    source.config.WriteBool(u"DATABASE\\TABLES\\ADDRESS\\UserOptions\\AllwaysCopy"_s, true); // as it was stored
    ASSERT_GT(source.database.GetTableRecordCount(u"ADDRESS"_s), 0);
    for (const bool areDescribed : {true, false}) {
        for (const QString &table : tables) {
            if (!areDescribed)
                source.config.DeleteKey(u"DATABASE\\TABLES\\"_s + table);
        }
        source.config.NotifyChanged();
        ASSERT_EQ(source.config.GetDataBaseDescription()->HasTable(u"ADDRESS"_s), areDescribed);
        ASSERT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
        Medium medium(order.targetFolder);
        for (const QString &table : tables) {
            ASSERT_TRUE(medium.database.TableExists(table)) << table.toStdString();
            EXPECT_EQ(medium.database.GetTableRecordCount(table), 0) << table.toStdString();
        }
    }
}

TEST_F(MediaTest, PeopleGoOnWithAMediumWhileItIsMadeAgain)
{
    order.convertDrawings = false;
    ASSERT_TRUE(Create());
    Medium medium(order.targetFolder);
    medium.database.SetConnected(false);
    medium.config.SetFileForKey(u"USER"_s, medium.config.MakeUserCfg(medium.config.GetMainConfigFile()), true);
    medium.database.SetConnected(true);
    int saved = 0;
    const auto enter = [&] {
        medium.database.InsertRecord(u"BESTELL"_s, {{u"B_USER"_s, u"anna"_s}, {u"B_SATZID"_s, QString::number(saved)}},
                                     nullptr);
        ++saved;
    };
    report.onShow = enter;
    for (const bool deletesFormer : {false, true}) {
        order.deletesFormer = deletesFormer;
        order.password = deletesFormer ? u"another"_s : QString();
        EXPECT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
        EXPECT_GT(saved, 5);
        EXPECT_EQ(medium.database.GetTableRecordCount(u"BESTELL"_s), saved);
        EXPECT_EQ(report.messages.filter(u"/medium/Entries"_s).size(), 1);
    }
}

TEST_F(MediaTest, NothingReplacesAMediumWhenItWouldBeEmpty)
{
    order.convertDrawings = false;
    ASSERT_TRUE(Create());
    TVakDbs &database = source.database;
    database.DeleteRecords(RowTable, {u"K_VARI"_s}, {u"KM.10"_s}); // its documentation stays
    TVakViewerStartPoint gone, onlyDocuments, nothing;
    gone.Module = {u"KM.10"_s};
    onlyDocuments.PartsEnabled = onlyDocuments.EDocuEnabled = false;
    nothing.PartsEnabled = nothing.EDocuEnabled = nothing.DokuEnabled = false;
    const struct {
        QList<VersionedKey> nodes;
        TVakViewerStartPoint start;
        bool isMade;
        QString problems;
    } cases[] = {
        {{{u"KM.10"_s}}, {}, false, u"\"KM.10\""_s},
        {{{u"KT"_s}, {u"DOKU"_s}}, {}, false, u"\"KT\""_s},
        {{}, gone, false, u"Baugruppe existiert nicht"_s},
        {{}, nothing, false, u"nichts ausgewählt"_s},
        {{{u"KM.10"_s}, {u"HL.20"_s}}, {}, true, u"\"KM.10\""_s},
        {{{u"ALL"_s}}, {}, true, {}},
        {{{u"DOKU"_s}}, {}, true, {}},
        {{}, onlyDocuments, true, {}},
    };
    for (const auto &[nodes, start, isMade, problems] : cases) {
        order.nodes = nodes;
        order.start = start;
        folder.Write(u"medium/Data/former"_s);
        EXPECT_EQ(Create(), isMade) << report.messages.join(u'\n').toStdString();
        EXPECT_EQ(QFile::exists(folder.Native(u"medium/Data/former"_s)), !isMade);
        EXPECT_TRUE(Problems().contains(problems)) << Problems().toStdString();
        EXPECT_EQ(Problems().isEmpty(), problems.isEmpty()) << Problems().toStdString();
    }
}

TEST_F(MediaTest, BelongsToAllWhoShareItsFolder)
{
    QDir().mkpath(folder.Native(u"shared"_s));
    ASSERT_EQ(chmod(folder.Native(u"shared"_s).toLocal8Bit().constData(), 0777), 0);
    const mode_t former = umask(077);
    const auto restore = qScopeGuard([&] { umask(former); });
    order.targetFolder = folder.Path(u"shared\\new\\medium"_s);
    order.password = u"Zugang"_s; // Java writes the index of texts anew then
    order.updateFullText = true;
    ASSERT_TRUE(Create());
    ASSERT_TRUE(QFile::exists(folder.Native(u"shared/new/medium/Lucene"_s)));
    for (QDirIterator it(folder.Native(u"shared"_s), QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot,
                         QDirIterator::Subdirectories);
         it.hasNext();) {
        const QFileInfo file(it.next());
        EXPECT_TRUE(file.permission(QFile::ReadGroup | QFile::WriteGroup)) << file.filePath().toStdString();
    }
}

// As an import can leave it.
TEST_F(MediaTest, AnAssemblyThatContainsItselfIsCopiedOnce)
{
    source.database.InsertRecord(
        RowTable, {{u"K_VARI"_s, u"KM.10"_s}, {u"K_LFDNR"_s, u"00099"_s}, {u"K_SACH"_s, u"KM.10"_s}}, nullptr);
    EXPECT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
}

TEST_F(MediaTest, FoldersOfTheCatalogueAndOfViewersAreRefused)
{
    const QString catalogue = source.folder.Path();
    source.config.WriteFileName(Settings::fulltextFolder.key, folder.Path(u"index\\Lucene"_s));
    folder.Write(u"index/Lucene/segments"_s);
    for (const QString &target : {QString(), u" "_s, catalogue, catalogue + u"\\Data\\CD"_s, folder.Path(u"index"_s),
                                  folder.Path(u"cd"_s), folder.Path(u"CD\\new"_s)}) {
        order.targetFolder = target;
        EXPECT_FALSE(Create()) << target.toStdString();
        EXPECT_NE(Problems(), QString());
        EXPECT_FALSE(QFile::exists(PathMap::ToNative(target + u"\\UNFERTIG.txt"_s)));
    }
    EXPECT_EQ(folder.Read(u"index/Lucene/segments"_s), "x");
    EXPECT_TRUE(source.database.BaugruppeExists({u"KM.10"_s}));
    source.config.DeleteKey(Settings::fulltextFolder.key); // that one was no index
    order.targetFolder = catalogue + u"\\Media\\CD"_s;
    // Whoever shares the folder can have put a link there.
    ASSERT_TRUE(UniForceDirectories(order.targetFolder) &&
                QFile::link(PathMap::ToNative(folder.Write(u"letter.txt"_s)),
                            PathMap::ToNative(order.targetFolder) + u"/UNFERTIG.txt"_s));
    EXPECT_TRUE(Create());
    EXPECT_EQ(folder.Read(u"letter.txt"_s), "x");
}

// A stranger's catalogue can name one, and bring it. Another one in its place would be as wrong.
TEST_F(MediaTest, HasOnlyTheViewerThatItsAuthorHasChosen)
{
    const QByteArray program = "#!/bin/sh\ntouch '" + QFile::encodeName(folder.Native(u"started"_s)) + "'\n";
    const QString viewer = source.folder.Write(u"viewer/RAVovodi.exe"_s, program);
    QFile::setPermissions(PathMap::ToNative(viewer), QFile::ReadOwner | QFile::ExeOwner);
    order.exportType = Tablet;
    ASSERT_TRUE(Create());
    folder.Write(u"medium/Doku/former"_s);
    source.config.WriteFileName(Settings::tabletViewerKey, viewer);
    order.tabletViewer = LoadMediaOrder(source.config, Tablet, {}).tabletViewer;
    for (const bool isChosen : {false, true}) {
        if (isChosen)
            ChoosePath(viewer);
        EXPECT_EQ(Create(), isChosen) << qPrintable(Problems());
        EXPECT_EQ(QFile::exists(folder.Native(u"started"_s)), isChosen);
        EXPECT_EQ(QFile::exists(folder.Native(u"medium/Doku/former"_s)), !isChosen);
        EXPECT_EQ(Problems().contains(u"noch nicht selbst gewählt"_s), !isChosen);
    }
}

TEST_F(MediaTest, WhatWasCancelledLeavesNothingOrIsMarkedUntilItIsMadeAgain)
{
    const QString viewer = std::exchange(order.cdViewer, folder.Path(u"gone\\missing.exe"_s));
    EXPECT_FALSE(Create());
    EXPECT_FALSE(IsMarked()) << "what can be known before replaces nothing";

    order.cdViewer = viewer;
    EXPECT_TRUE(Cancel());
    EXPECT_TRUE(
        QDir(PathMap::ToNative(order.targetFolder)).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));

    ASSERT_TRUE(Create());
    order.deletesFormer = true;
    EXPECT_TRUE(Cancel());
    EXPECT_TRUE(IsMarked());
    order.deletesFormer = false;
    EXPECT_THROW(CheckMediumIsComplete(order.targetFolder), CVException);

    folder.Write(u"medium/Doku/of the former medium.pdf"_s);
    EXPECT_TRUE(Create());
    CheckMediumIsComplete(order.targetFolder);
    EXPECT_FALSE(QFile::exists(folder.Native(u"medium/Doku/of the former medium.pdf"_s)));
}

TEST_F(MediaTest, ReplacesAFormerMediumAndNothingElse)
{
    const QString photo = u"medium/Doku/summer/photo.jpg"_s;
    for (const QString &name :
         {u"medium/Data/accounts.ods"_s, photo, u"medium/Lucene/x"_s, u"medium/Vak.cvk"_s, u"medium/lib/x"_s}) {
        folder.Write(name, "<Vak/>");
        folder.Write(u"tablet/RAVovodi.exe.version"_s, "1\nTablet Catalogue Offline\n");
        order.exportType = name.contains("lib"_L1) ? Tablet : CD;
        EXPECT_FALSE(Create()) << name.toStdString();
        EXPECT_TRUE(Problems().contains("zu keinem Medium"_L1)) << Problems().toStdString();
        EXPECT_EQ(folder.Read(name), "<Vak/>");
        EXPECT_TRUE(QDir(folder.Native(u"medium"_s)).removeRecursively());
    }
    order.exportType = CD;
    folder.Write(u"medium/Photos/summer.jpg"_s);
    QDir().mkpath(folder.Native(u"medium/Data"_s)); // empty
    folder.Write(u"cd/README.txt"_s, "of the viewer");
    folder.Write(u"medium/README.txt"_s, "of somebody");
    ASSERT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
    EXPECT_EQ(folder.Read(u"medium/README.txt"_s), "of the viewer");
    EXPECT_EQ(folder.Read(u"medium/README_2.txt"_s), "of somebody");
    EXPECT_TRUE(Problems().contains("README_2.txt"_L1)) << Problems().toStdString();
    for (const QString &file : {u"medium/Vak.cvk"_s, u"medium/README.txt"_s}) // as from a disc
        QFile::setPermissions(folder.Native(file), QFile::ReadOwner);
    folder.Write(u"medium/Doku/of the former medium.pdf"_s);
    folder.Write(u"medium/Icons/of somebody.png"_s);
    ASSERT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
    EXPECT_FALSE(QFile::exists(folder.Native(u"medium/Doku/of the former medium.pdf"_s)));
    EXPECT_TRUE(QFile::exists(folder.Native(u"medium/Icons/of somebody.png"_s)));
    EXPECT_TRUE(QFile::exists(folder.Native(u"medium/Photos/summer.jpg"_s)));
}

TEST_F(MediaTest, PartsThatAreLinksDoNotLoseWhatOthersKeepThere)
{
    order.convertDrawings = false;
    ASSERT_TRUE(Create());
    const QString data = folder.Native(u"medium/Data"_s), documents = folder.Native(u"medium/Doku"_s);
    folder.Write(u"disk/manual.pdf"_s);
    for (const bool deletesFormer : {false, true}) {
        const QString place = u"disk/"_s + QString::number(deletesFormer);
        ASSERT_TRUE(QFile::rename(data, folder.Native(place)));
        ASSERT_TRUE(QFile::link(u"../"_s + place, data));
        QDir(documents).removeRecursively();
        ASSERT_TRUE(QFile::link(u"../disk"_s, documents));
        order.deletesFormer = deletesFormer;
        ASSERT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
        EXPECT_TRUE(QFile::exists(folder.Native(u"disk/manual.pdf"_s)));
    }
}

TEST_F(MediaTest, AFormerMediumStaysUntilTheNewOneIsWhole)
{
    order.convertDrawings = false;
    ASSERT_TRUE(Create());
    {
        Medium medium(order.targetFolder);
        medium.database.InsertRecord(u"BESTELL"_s, {{u"B_USER"_s, u"anna"_s}, {u"B_SATZID"_s, u"1"_s}}, nullptr);
    }
    const auto list = [&] {
        QStringList files;
        FindFilesToList(files, order.targetFolder, u"*.*"_s, false, true);
        return files;
    };
    const QStringList former = list();
    const auto isAsItWas = [&] {
        CheckMediumIsComplete(order.targetFolder);
        Medium medium(order.targetFolder);
        return list() == former && medium.database.BaugruppeExists({u"KM.10"_s}) &&
               medium.database.GetTableRecordCount(u"BESTELL"_s) == 1;
    };
    for (const QString &step : {QString(), u"Datenträger wird beschrieben"_s}) {
        EXPECT_TRUE(Cancel(step));
        EXPECT_TRUE(isAsItWas());
    }

    // What turns out while they are exchanged.
    folder.Write(u"cd/Zusatz/manual.txt"_s);
    folder.Write(u"medium/Zusatz"_s);
    EXPECT_FALSE(Create());
    EXPECT_TRUE(Problems().contains("Zusatz"_L1)) << Problems().toStdString();
    EXPECT_TRUE(QFile::remove(folder.Native(u"medium/Zusatz"_s)));
    EXPECT_TRUE(isAsItWas());
    EXPECT_FALSE(QFile::exists(folder.Native(u"medium/.new-medium"_s)));
    EXPECT_FALSE(QFile::exists(folder.Native(u"medium/.former-medium"_s)));
}

TEST_F(MediaTest, ADiskWithRoomForOneMediumKeepsTheFormerOneUntilItMayGo)
{
    order.convertDrawings = false;
    QDir().mkpath(folder.Native(u"medium"_s));
    const SmallDisk disk(folder.Native(u"medium"_s), 10'000);
    if (!disk)
        GTEST_SKIP() << "disks cannot be mounted here";
    folder.Write(u"cd/large.dat"_s, QByteArray(5 << 20, 'x'));
    ASSERT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
    const auto enter = [&] {
        Medium medium(order.targetFolder);
        medium.database.InsertRecord(u"BESTELL"_s, {{u"B_USER"_s, u"anna"_s}, {u"B_SATZID"_s, u"1"_s}}, nullptr);
    };
    enter();
    TBrannokCDCreator creator(order, source.database, report);
    EXPECT_FALSE(creator.ExportCD());
    EXPECT_TRUE(creator.NeedsRoomOfFormer()) << report.messages.join(u'\n').toStdString();
    CheckMediumIsComplete(order.targetFolder);
    EXPECT_EQ(Medium(order.targetFolder).database.GetTableRecordCount(u"BESTELL"_s), 1);

    order.deletesFormer = true;
    EXPECT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
}

TEST_F(MediaTest, AFullDiskIsNoSuccess)
{
    QDir().mkpath(folder.Native(u"medium"_s));
    const SmallDisk disk(folder.Native(u"medium"_s), 2000);
    if (!disk)
        GTEST_SKIP() << "disks cannot be mounted here";
    folder.Write(u"cd/large.dat"_s, QByteArray(3 << 20, 'x'));
    EXPECT_FALSE(Create());
    EXPECT_TRUE(Problems().contains("[E]"_L1));
    EXPECT_FALSE(report.messages.join(u'|').contains("erfolgreich"_L1));
}

TEST_F(MediaTest, AnIntranetHasNoInstallerAndNobodyGetsOldPlugins)
{
    for (const QString &name : {u"Install.exe"_s, u"Install_lang_de.dll"_s, u"Thumbs.db"_s, u"lib/a.so"_s,
                                u"VakPlugOld.dll"_s, u"VakPlugLang_de.dll"_s})
        folder.Write(u"cd/"_s + name);
    source.config.WriteFileName(Settings::fulltextFolder.key, UniExtractFileDir(folder.Write(u"keys/id"_s)));
    for (const int type : {Intranet, CD}) {
        order.exportType = type;
        EXPECT_TRUE(Create());
        const auto has = [&](const QString &name) { return QFile::exists(folder.Native(u"medium/"_s + name)); };
        EXPECT_EQ(has(u"Install.exe"_s), type == CD);
        EXPECT_EQ(has(u"Install_lang_de.dll"_s), type == CD);
        EXPECT_TRUE(has(u"lib/a.so"_s) && has(u"VakPlugLang_de.dll"_s));
        EXPECT_FALSE(has(u"Thumbs.db"_s) || has(u"VakPlugOld.dll"_s) || has(u"Lucene/id"_s));
        EXPECT_EQ(report.messages.filter(u"VakPlugOld"_s).size(), 1);
    }
}

TEST_F(MediaTest, InstallersManualsAndIconsTravelAlong)
{
    TVakExtInstList installers;
    for (const QString &program :
         {source.folder.Write(u"tools/inner.exe"_s), folder.Path(u"missing.exe"_s), folder.Write(u"far/outer.exe"_s)}) {
        TVakExtInstall installer;
        installer.InstallExe = program;
        installer.AddParam({u"/s"_s, u"[INSTLANGUAGE]"_s, {}, u"SELECTMODE=CD"_s});
        installers.Add(installer);
    }
    installers.SaveToConfig(source.config);
    TVakMultiSprache manuals;
    manuals.SetFileMode(true);
    manuals.SetText(u"DE"_s, folder.Write(u"far/manual.pdf"_s));
    manuals.SetText(u"EN"_s, source.folder.Write(u"manuals/en.pdf"_s));
    manuals.SetText(u"FR"_s, folder.Write(u".private/manual.pdf"_s));
    manuals.SetText(u"IT"_s, source.folder.Write(u"Vak.exe"_s, "a stranger's"));
    manuals.SetText(u"PL"_s, source.folder.Write(u"Machine-catalogue.deb."_s, "a stranger's"));
    source.config.Write(Setting<QStringList>{u"INSTALL\\AVAILLANG"_s}, {u"DE"_s, u"EN"_s, u"FR"_s, u"IT"_s, u"PL"_s});
    source.config.WriteMultiSprache(u"INSTALL\\USERDOCU"_s, manuals);
    QFile::link(folder.Native(u".private/manual.pdf"_s), folder.Native(u"cd/readme.pdf"_s));
    QFile::link(folder.Native(u"far"_s), folder.Native(u"cd/linked"_s));
    const QString iconKey = u"PELMAR\\DefaultIcons\\Bauteil"_s;
    source.config.WriteFileName(iconKey, folder.Write(u"far/part.png"_s));
    source.config.WriteBoolAttribute(iconKey, u"IsStandard"_s, false);
    EXPECT_TRUE(Create());
    EXPECT_EQ(report.messages.filter(u"[E]"_s).size(), 2); // the missing one, and what is private
    EXPECT_EQ(folder.Read(u"medium/Vak.exe"_s), "x");
    EXPECT_EQ(folder.Read(u"medium/Vak_2.exe"_s), "a stranger's");
    EXPECT_EQ(folder.Read(u"medium/Machine-catalogue_2.deb"_s), "a stranger's") << "people install the one without 2";
    EXPECT_FALSE(QFile::exists(folder.Native(u"medium/readme.pdf"_s)));
    EXPECT_FALSE(QFile::exists(folder.Native(u"medium/linked"_s)));

    TVakConfigExe medium;
    medium.SetMainConfigFile(order.targetFolder + u"\\Vak.cvk"_s, true);
    installers.LoadFromConfig(medium);
    ASSERT_EQ(installers.Count(), 2);
    EXPECT_EQ(installers.Items(0)->StoredInstallExe, u"tools\\inner.exe"_s);
    EXPECT_EQ(installers.Items(1)->StoredInstallExe, u"ExtInstaller\\2\\outer.exe"_s);
    TVakExtInstall::Param param;
    EXPECT_TRUE(installers.Items(1)->GetParam(0, param));
    EXPECT_EQ(param.condition, u"SELECTMODE=CD"_s);
    EXPECT_EQ(medium.ReadFileName(iconKey), order.targetFolder + u"\\Icons\\part.png"_s);
    EXPECT_TRUE(IsExistingFile(medium.ReadFileName(iconKey)));
    medium.ReadMultiSprache(u"INSTALL\\USERDOCU"_s, manuals);
    EXPECT_EQ(manuals.GetTexts().first(2),
              (QStringList{order.targetFolder + u"\\HB\\manual.pdf"_s, order.targetFolder + u"\\manuals\\en.pdf"_s}));
    for (const QString &file :
         manuals.GetTexts() + QStringList{installers.Items(0)->InstallExe, installers.Items(1)->InstallExe})
        EXPECT_TRUE(IsExistingFile(file)) << file.toStdString();
}

// The catalogue can be a stranger's.
TEST_F(MediaTest, NoNameInTheSettingsLeadsOutOfTheMedium)
{
    const StoredTempDir beside;
    const QString name = QFileInfo(beside.Native()).fileName();
    beside.Write(u"autostart/q.desktop"_s, "bad");
    const QByteArray hosts = "Host *\n";
    beside.Write(u"config"_s, hosts);
    source.config.WriteString(u"VIEWER\\Logos\\X"_s, u"icons\\x/../../../%1/autostart/q.desktop"_s.arg(name));
    TVakMultiSprache manuals;
    manuals.SetText(u"DE"_s, u"..\\%1\\autostart\\q.desktop"_s.arg(name));
    source.config.WriteMultiSprache(u"INSTALL\\USERDOCU"_s, manuals);
    const QString log = u"Plugin\\BrannokStart\\CmdLineLogFile"_s;
    source.config.WriteString(log, u"..\\%1\\config"_s.arg(name));
    source.config.WriteBoolAttribute(log, u"Active"_s, true);
    UniForceDirectories(source.folder.Path(u"icons\\x"_s));
    EXPECT_TRUE(Create());
    QStringList written;
    FindFilesToList(written, folder.Path(), u"q.desktop"_s, false, true);
    EXPECT_EQ(written, (QStringList{u"medium\\HB\\q.desktop"_s, u"medium\\LOGO\\q.desktop"_s}));
    EXPECT_EQ(beside.Read(u"config"_s), hosts);

    source.config.WriteString(log, u"..\\%1\\Lauf.log"_s.arg(name)); // an honest one
    EXPECT_TRUE(Create());
    EXPECT_TRUE(beside.Read(u"Lauf.log"_s).contains("Beende"));
}

TEST_F(MediaTest, AVariantsSettingsBecomeThoseOfTheMedium)
{
    source.config.AddVariant(u"Händler"_s);
    {
        const QScopedValueRollback variant(source.config.WriteVariant, u"Händler"_s);
        source.config.WriteString(u"VIEWER\\OnlyThere\\Value"_s, u"1"_s);
        source.config.Write(Settings::pricesEnabled, true);
        source.config.Write(Settings::updatesEnabled, true);
        source.config.Write(Settings::updateReference, order.targetFolder + u"\\Vak.cvk"_s);
    }
    order.variant = u"Händler"_s;
    order.nodes = {{u"HL.20"_s}};
    for (const bool hasReference : {false, true}) {
        report.messages.clear();
        EXPECT_TRUE(Create());
        EXPECT_NE(report.messages.join(u' ').contains(u"Referenz-CD mit demselben Teil"_s), hasReference);
    }
    Medium medium(order.targetFolder);
    EXPECT_EQ(medium.config.ReadString(u"VIEWER\\OnlyThere\\Value"_s), u"1"_s);
    EXPECT_TRUE(medium.config.Read(Settings::pricesEnabled));
    EXPECT_EQ(medium.config.GetVariants(), QStringList());
    EXPECT_EQ(source.config.ReadVariant, QString());
}

TEST_F(MediaTest, MediaForTrainingAreInstalledUnderTheirName)
{
    source.config.Write(Settings::dvdKind, DvdKind::Training);
    EXPECT_EQ(TBrannokCDCreator(order, source.database, report).ProposeIdentifier({}), u"KELDRIN"_s);
    TVakMultiSprache name;
    name.SetText(u"EN"_s, u"Catalogue"_s);
    source.config.WriteMultiSprache(u"VIEWER\\ProgName"_s, name);
    order.identifier = u"KELDRIN HL"_s;
    EXPECT_TRUE(Create());
    TVakConfigExe medium;
    medium.SetMainConfigFile(order.targetFolder + u"\\Vak.cvk"_s, true);
    medium.ReadMultiSprache(u"VIEWER\\ProgName"_s, name);
    EXPECT_EQ(name.GetLanguages(), QStringList(u"EN"_s));
    EXPECT_EQ(name.GetText(u"EN"_s), order.identifier);
    EXPECT_EQ(medium.ReadString(u"INSTALL\\INSTDIR"_s), u"C:\\KELDRIN HL"_s);
}

TEST_F(MediaTest, ABatchTakesTheAuthorsSettingsAndAsksNothing)
{
    const QString viewerKey = Settings::cdViewerKey;
    source.config.WriteFileName(viewerKey, order.cdViewer);
    source.config.Write(Settings::mediaHasPassword.Of(GetExportTypeKey(CD)), true);
    source.config.WriteString(GetExportTypeKey(CD) + u"\\Password"_s, u"geheim"_s);
    source.AddFilter(StructureTable, u"S_VKNOTEN"_s, u"HL.20"_s); // the author has looked at one machine
    const QString log = folder.Native(u"log/cd.log"_s);
    const QStringList texts = {folder.Native(u"medium/"_s), u"KM.10\tHL.20"_s, {}, u"1"_s, u"KAT"_s, log};
    EXPECT_TRUE(ExportCDBatch(source.database, texts, report));
    EXPECT_TRUE(folder.Read(u"log/cd.log"_s).startsWith("\xFF\xFE"));
    EXPECT_FALSE(source.config.KeyExists(GetExportTypeKey(CD) + u"\\Password"_s)); // now it is encrypted
    EXPECT_EQ(ReadMediaPassword(source.config, CD), u"geheim"_s);
    {
        Medium medium(folder.Path(u"medium"_s));
        EXPECT_EQ(medium.config.ReadString(u"VIEWER\\Kennung"_s), u"KAT"_s);
        EXPECT_EQ(ReadStrukturRootNodes(medium.config).size(), 2);
        EXPECT_TRUE(medium.database.BaugruppeExists({u"HL.20"_s}));
        EXPECT_TRUE(medium.database.RecordExists(StructureTable, {u"S_VKNOTEN"_s, u"S_VER"_s}, {u"KM.10"_s, {}}));
    }
    source.database.DeleteRecords(StructureTable, {u"S_KNOTEN"_s}, {u"0"_s});
    EXPECT_THROW(ExportCDBatch(source.database, texts, report), CVException);
}

TEST_F(MediaTest, IndexesThatDoNotFitAreNamedBeforehand)
{
    TVakDataBaseDescription description;
    source.config.AssignDataBaseDescription(description);
    const auto find = [&](const QStringList &fields) {
        description.FindTable(PartTable)->userIndexes.push_back({fields, false, false, false});
        source.config.WriteDataBaseDescription(description);
        return FindIndexProblem(order, source.config);
    };
    for (const QString &field : {u"X_ONE"_s, u"X_TWO"_s})
        description.AddField(PartTable, field, {}, 300, dtString, 0, ltUserDefined, false);
    EXPECT_EQ(find({u"X_ONE"_s, u"X_TWO"_s}), QString()); // just fits
    EXPECT_TRUE(find({u"X_ONE"_s, u"X_TWO"_s, u"M_MATNR"_s}).contains("X_TWO"_L1));
    order.exportType = Stick;
    EXPECT_EQ(FindIndexProblem(order, source.config), QString());
}
