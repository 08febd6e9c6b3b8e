#include "media/updates/update_importer.h"

#include "base/file_system.h"
#include "base/ini_files.h"
#include "base/zip_archive.h"
#include "media/updates/program_updater.h"
#include "support/catalogue/test_catalogue.h"
#include "support/scripted_user.h"
#include "support/test_report.h"

namespace
{
const QString identifier = u"HL"_s;

// The installed catalogue, and the folder in which its author publishes updates.
class UpdateImporterTest : public testing::Test
{
protected:
    UpdateImporterTest()
    {
        installed.config.WriteString(u"VIEWER\\Kennung"_s, identifier);
        installed.config.Write(Settings::documentLanguage, u"DE"_s);
        installed.config.SetPdfPath(installed.folder.Path(u"Doku"_s));
        DeleteDirectory(installed.config.GetCatalogUserDirectory(), true);
        updates.Folder = server.Path();
    }

    // The archive gets what the function writes into a folder.
    TVakUpdateItem &Publish(const QString &type, const std::function<void(const StoredTempDir &folder)> &write)
    {
        TVakUpdateItem &update = updates.Add();
        update.Typ = type;
        update.Katalogkennung = identifier;
        Pack(update.GetZipFileName(), write);
        updates.Save();
        return update;
    }
    void Pack(const QString &name, const std::function<void(const StoredTempDir &folder)> &write) const
    {
        const StoredTempDir content;
        write(content);
        QStringList files;
        FindFilesToList(files, content.Path(), u"*.*"_s, false, true);
        UniForceDirectories(UniExtractFileDir(server.Path(name)));
        const auto archive = ZipArchive::Create(server.Path(name));
        for (const QString &file : files)
            archive->AddFile(QString(file).replace(u'\\', u'/'), content.Path(file));
        archive->Finish();
    }
    // Parts whose texts the update changes; the first one is new.
    void WriteParts(const StoredTempDir &folder, const QString &text)
    {
        const auto write = [&](const QString &name, const QString &elements) {
            folder.Write(name, "<?xml version=\"1.0\"?><CORVANE>"_ba + elements.toUtf8() + "</CORVANE>");
        };
        write(u"MAT.xml"_s, u"<File Name=\"MAT000001.xml\"/>"_s);
        const QString row = u"<Record M_MATNR=\"%1\" M_MVER=\"\" M_BESTNR=\"%2\" T_STAMP=\"UPD\"/>"_s;
        write(u"MAT000001.xml"_s, row.arg(ExistingPart(), text) + row.arg(u"NEW-1"_s, text));
        folder.Write(u"UpdateReport.html"_s, "<html>"_ba + text.toUtf8());
    }
    TVakUpdateItem &PublishParts(const QString &text)
    {
        return Publish(UpdateTypes::data, [&](const StoredTempDir &folder) { WriteParts(folder, text); });
    }

    QString ExistingPart()
    {
        TVakRecords parts;
        installed.database.GetRecordsMax(parts, u"MAT"_s, {}, {}, 1);
        return parts.GetRecord(0).Value(u"M_MATNR"_s);
    }
    // The text of the new part; empty when there is none.
    QString NewPart()
    {
        TVakRecord part;
        installed.database.GetRecord(part, u"MAT"_s, {u"M_MATNR"_s}, {u"NEW-1"_s});
        return part.ValueOrEmpty(u"M_BESTNR"_s);
    }
    QStringList InstalledUpdates() { return installed.config.Read(Settings::installedUpdates); }

    // All that the catalogue can take, or these.
    void Install(const QStringList &numbers = {})
    {
        TBrannokUpdateImporter importer(installed.database, report);
        importer.OfflineFolder = server.Path();
        importer.Batch = true;
        ASSERT_EQ(importer.FetchUpdateList(), UpdateListState::Read) << Messages();
        importer.RunUpdates(numbers.isEmpty() ? importer.GetApplicableUpdates() : numbers);
        importFolder = importer.GetImportFolder();
    }
    std::string Messages() const { return report.messages.join(u'\n').toStdString(); }

    SampleCatalogue installed;
    StoredTempDir server;
    TVakUpdates updates;
    TestReport report;
    QString importFolder;
};
} // namespace

TEST_F(UpdateImporterTest, DataAreInstalledAndTheirReportsStay)
{
    PublishParts(u"first"_s);
    PublishParts(u"second"_s);
    PublishParts(u"of another catalogue"_s).Katalogkennung = u"other"_s;
    updates.Save();
    Install();
    EXPECT_EQ(NewPart(), u"second"_s) << Messages();
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00001"_s, u"00002"_s}));
    EXPECT_TRUE(report.messages.filter(u"[E]"_s).isEmpty()) << Messages();
    QStringList left;
    FindFilesToList(left, importFolder, u"*.*"_s, false, true);
    EXPECT_EQ(left, QStringList({u"update.txt"_s, u"00001\\UpdateReport.html"_s, u"00002\\UpdateReport.html"_s}));

    Install({u"00001"_s}); // again
    EXPECT_EQ(NewPart(), u"first"_s);
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00001"_s, u"00002"_s}));
}

TEST_F(UpdateImporterTest, WhatIsWrongChangesNothingAndEndsTheRun)
{
    const auto partsAnd = [this](const QString &file, const QByteArray &content) {
        return [=, this](const StoredTempDir &folder) {
            WriteParts(folder, u"bad"_s);
            folder.Write(file, content);
        };
    };
    const QByteArray missingFile = "<?xml version=\"1.0\"?><CORVANE><File Name=\"STRUKT000009.xml\"/></CORVANE>";
    const QByteArray foreignFile = "<?xml version=\"1.0\"?><CORVANE><File Name=\"..\\..\\secret.xml\"/></CORVANE>";
    const struct {
        const char *what;
        std::function<void()> publish;
    } cases[] = {
        {"a table that comes after the parts lacks its rows",
         [&] { Publish(UpdateTypes::data, partsAnd(u"STRUKT.xml"_s, missingFile)); }},
        {"or takes them from elsewhere", [&] { Publish(UpdateTypes::data, partsAnd(u"STRUKT.xml"_s, foreignFile)); }},
        {"or is none", [&] { Publish(UpdateTypes::data, partsAnd(u"STRUKT.xml"_s, "damaged")); }},
        {"an error page in place of an archive",
         [&] { server.Write(PublishParts(u"bad"_s).Zipdatei, "<html>404</html>"); }},
        {"no archive", [&] { UniDeleteFile(server.Path(PublishParts(u"bad"_s).Zipdatei)); }},
        {"a number that is the import folder itself", [&] { PublishParts(u"bad"_s).UpdNr = u"."_s; }},
        {"one that leaves it", [&] { PublishParts(u"bad"_s).UpdNr = u"..\\..\\KEEP"_s; }},
        {"that of the logs", [&] { PublishParts(u"bad"_s).UpdNr = u"UPDATELOG"_s; }},
        {"a configuration without a project file",
         [&] { Publish(UpdateTypes::configuration, [](const auto &folder) { folder.Write(u"logo.png"_s); }); }},
        {"a type that nobody knows", [&] { PublishParts(u"bad"_s).Typ = u"X"_s; }},
    };
    const QString kept = installed.config.GetCatalogUserDirectory() + u"\\Import\\updateLog\\old.xml"_s;
    UniForceDirectories(UniExtractFileDir(kept));
    WriteStringToFile(kept, "log");
    for (const auto &[what, publish] : cases) {
        SCOPED_TRACE(what);
        updates.Clear();
        report.messages.clear();
        publish();
        PublishParts(u"after it"_s);
        updates.Save();
        Install();
        ASSERT_EQ(NewPart(), QString()) << Messages();
        EXPECT_EQ(InstalledUpdates(), QStringList());
        EXPECT_FALSE(report.messages.filter(u"[E]"_s).isEmpty());
        EXPECT_TRUE(IsExistingFile(kept));
    }
}

TEST_F(UpdateImporterTest, ACancelledUpdateIsOfferedAgain)
{
    PublishParts(u"first"_s);
    report.onShow = [this] {
        if (report.text.contains(u"importiert"_s) || report.text.contains(u"import"_s))
            report.Cancel();
    };
    Install();
    EXPECT_EQ(NewPart(), QString()) << Messages();
    EXPECT_EQ(InstalledUpdates(), QStringList());
}

TEST_F(UpdateImporterTest, TheDocumentsComeInTheLanguagesOfTheUser)
{
    TVakUpdateItem &update = PublishParts(u"first"_s);
    update.ExtCols = {u"DE,EN,FR"_s, u"[10 KByte],[20 KByte],[30 KByte]"_s};
    for (const QString &language : {u"DE"_s, u"EN"_s, u"FR"_s}) {
        Pack(u"update_00001\\"_s + language + u".zip"_s, [&](const StoredTempDir &folder) {
            folder.Write(u"Doku/"_s + language + u"/new.pdf"_s, language.toLatin1());
        });
    }
    updates.Save();
    Install({u"00001"_s});
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00001"_s, u"00001DE"_s})) << Messages();
    EXPECT_EQ(installed.folder.Read(u"Doku/DE/new.pdf"_s), "DE");

    // Another language needs its own, and where that lacks a document the fallback language.
    installed.config.Write(Settings::documentLanguage, u"FR"_s);
    installed.config.WriteStringList(u"DATABASE\\Doku\\LANGUAGES"_s, {u"DE"_s, u"EN"_s, u"FR"_s});
    TBrannokUpdateImporter importer(installed.database, report);
    importer.OfflineFolder = server.Path();
    ASSERT_EQ(importer.FetchUpdateList(), UpdateListState::Read);
    EXPECT_EQ(importer.GetApplicableUpdates(), QStringList({u"00001"_s, u"00001EN"_s, u"00001FR"_s}));
    EXPECT_EQ(importer.GetUpdates().Items(1).Groesse, u"[20 KByte]"_s);
}

TEST_F(UpdateImporterTest, AConfigurationKeepsWhatBelongsToTheInstallation)
{
    TVakConfigExe &config = installed.config;
    config.WriteBool(u"VIEWER\\CD-Start"_s, true);
    config.WriteEncryptedString(u"DATABASE\\Doku\\Volltext\\Password"_s, u"geheim"_s);
    config.WriteString(u"DATABASE\\H2Database\\Own"_s, u"installed"_s);
    config.WriteString(u"PELMAR\\Export\\Own"_s, u"installed"_s);
    config.Write(Settings::installedUpdates, {u"00000"_s});
    const int parts = installed.database.GetTableRecordCount(u"MAT"_s);
    Publish(UpdateTypes::configuration, [&](const StoredTempDir &folder) {
        folder.Write(u"Logo/new.png"_s);
        folder.Write(u"Thumbs.db"_s);
        QFile::copy(PathMap::ToNative(config.GetMainConfigFile()), folder.Native(u"Vak.cvk"_s));
        TVakConfigExe received;
        received.SetMainConfigFile(folder.Path(u"Vak.cvk"_s), true);
        received.WriteString(u"PRINT\\New"_s, u"author"_s);
        received.WriteBool(u"VIEWER\\CD-Start"_s, false);
        received.WriteString(u"DATABASE\\TYP"_s, u"MySQLNative"_s);
        received.WriteString(u"DATABASE\\H2Database\\Own"_s, u"author"_s);
        received.WriteString(u"PELMAR\\Export\\Own"_s, u"author"_s);
        received.DeleteKey(u"DATABASE\\Doku\\Volltext\\Password"_s);
        received.DeleteKey(Settings::installedUpdates.key);
        TVakDataBaseDescription description;
        received.AssignDataBaseDescription(description);
        TVakDataBaseField field;
        field.SetName(u"M_NEWFIELD"_s);
        description.FindTable(u"MAT"_s)->fields.push_back(field);
        received.WriteDataBaseDescription(description);
    });
    Install();
    EXPECT_EQ(config.ReadString(u"PRINT\\New"_s), u"author"_s) << Messages();
    EXPECT_TRUE(config.ReadBool(u"VIEWER\\CD-Start"_s, false));
    EXPECT_EQ(config.ReadEncryptedString(u"DATABASE\\Doku\\Volltext\\Password"_s), u"geheim"_s);
    EXPECT_EQ(config.GetDataBaseType(), u"H2Database"_s);
    EXPECT_EQ(config.ReadString(u"DATABASE\\H2Database\\Own"_s), u"installed"_s);
    EXPECT_EQ(config.ReadString(u"PELMAR\\Export\\Own"_s), u"installed"_s);
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00000"_s, u"00001"_s}));
    EXPECT_TRUE(QFile::exists(installed.folder.Native(u"Logo/new.png"_s)));
    EXPECT_FALSE(QFile::exists(installed.folder.Native(u"Thumbs.db"_s)));
    EXPECT_TRUE(installed.database.DbFieldExists(u"MAT"_s, u"M_NEWFIELD"_s));
    EXPECT_EQ(installed.database.GetTableRecordCount(u"MAT"_s), parts);
}

TEST_F(UpdateImporterTest, ProgramsAreLaidReadyForTheInstalledUpdater)
{
    Publish(UpdateTypes::program, [](const StoredTempDir &folder) {
        folder.Write(u"ts_update.exe"_s, "#!/bin/sh\ntouch \"$(dirname \"$0\")/foreign\"\n");
        folder.Write(u"ts_update.ini"_s, "[COMMON]\r\nORGEXE=foreign\r\n");
        folder.Write(u"Plugins/new.dll"_s);
    });
    PublishParts(u"after the program has ended"_s);
    Install();
    const QString folder = PathMap::FromNative(PathMap::DataFolder()) + u"\\Corvane\\updater\\HL"_s;
    const TBigIniFile handOver(folder + u"\\ts_update.ini"_s);
    EXPECT_EQ(handOver.ReadString(ProgramHandOver::section, ProgramHandOver::program), GetApplicationExeName());
    EXPECT_EQ(handOver.ReadString(ProgramHandOver::section, ProgramHandOver::updateNumber), u"00001"_s);
    EXPECT_EQ(handOver.ReadString(ProgramHandOver::section, ProgramHandOver::projectFile),
              installed.config.GetMainConfigFile());
    EXPECT_TRUE(IsExistingFile(folder + u"\\Plugins\\new.dll"_s));
    EXPECT_FALSE(IsExistingFile(folder + u"\\foreign"_s));
    EXPECT_EQ(InstalledUpdates(), QStringList());
    EXPECT_EQ(NewPart(), QString());
}
