/*
 * Exercises the import of updates from end to end: a test publishes archives and their list in a
 * server folder, has an importer fetch the list and run some numbers, and then compares database,
 * record of installed updates, files and messages. The fixture holds the installed catalogue, the
 * server folder and the report that its helpers share. What a test changes in a published item
 * reaches the importer only through updates.Save(). InterruptedUpdate adds a second process,
 * started from this same executable, that is killed or runs out of disk space; afterwards the
 * catalogue must be old or new, and another run must complete it.
 */
#include "media/updates/update_importer.h"

#include "base/file_system.h"
#include "base/ini_files.h"
#include "base/zip_archive.h"
#include "config/medium_files.h"
#include "config/program_settings.h"
#include "dbbackends/database_settings.h"
#include "hostlink/main_window.h"
#include "import/saved_mapping.h"
#include "media/updates/forms/update_forms.h"
#include "media/updates/program_updater.h"
#include "media/updates/update_selection.h"
#include "search/fulltext_index.h"
#include "search/index_build.h"
#include "support/catalogue/test_catalogue.h"
#include "support/event_loop.h"
#include "support/java_test.h"
#include "support/scripted_user.h"
#include "support/small_disk.h"
#include "support/test_report.h"
#include "support/test_servers.h"

#include <QProcess>
#include <QRandomGenerator>

#include <filesystem>

namespace
{
const QString identifier = u"HL"_s;

// Works on a database that need not be the one of the fixture. An empty result means that the list
// could not be read or that nothing is installed, so the tests that check it compare it with
// numbers they expect.
QStringList InstallAll(TVakDbs &database, const QString &folder, RunReport &report)
{
    TBrannokUpdateImporter importer(database, report);
    importer.OfflineFolder = folder;
    importer.Batch = true;
    if (importer.FetchUpdateList() != UpdateListState::Read)
        return {};
    importer.RunUpdates(importer.GetApplicableUpdates());
    return importer.GetState().installed;
}

// Returns full paths, as QueryFileSize() needs them, whereas the calls with false as fourth
// argument deliver paths relative to the folder. Comparing two such lists reveals added and
// removed files but not changed contents; those have to be read separately.
QStringList ListFilesBelow(const QString &folder)
{
    QStringList files;
    FindFilesToList(files, folder, u"*.*"_s, true, true);
    return files;
}

// Changes only the description in the configuration. The column itself appears in the database
// when an update that brings this description is installed. The table has to be known to the
// description, because the result of FindTable() is used at once.
void AddField(TVakConfig &config, const QString &table, const QString &name)
{
    TVakDataBaseDescription description;
    config.AssignDataBaseDescription(description);
    description.FindTable(table)->fields.emplace_back(name);
    config.WriteDataBaseDescription(description);
}

// The installed catalogue, and the folder in which its author publishes updates.
class UpdateImporterTest : public testing::Test
{
protected:
    UpdateImporterTest()
    {
        installed.config.WriteString(u"VIEWER\\Kennung"_s, identifier);
        installed.config.Write(Settings::mediumStart, true);
        installed.config.Write(Settings::documentLanguage, u"DE"_s);
        installed.config.SetPdfPath(installed.folder.Path(u"Doku"_s));
        // The user's directory holds the import folder with reports and logs. One test compares
        // the files left there with an exact list, so remnants of an earlier run have to go first.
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
        // Writes the whole list, so a change made through the returned reference reaches the
        // server with the next publication at the latest. A change to the last item needs a Save()
        // of its own.
        updates.Save();
        return update;
    }
    void Pack(const QString &name, const std::function<void(const StoredTempDir &folder)> &write) const
    {
        const StoredTempDir content;
        write(content);
        QStringList files;
        FindFilesToList(files, content.Path(), u"*.*"_s, false, true);
        // The name can contain a folder, such as update_00001\DE.zip for documents, and this
        // folder does not exist before the first of them.
        UniForceDirectories(UniExtractFileDir(server.Path(name)));
        const auto archive = ZipArchive::Create(server.Path(name));
        // The relative paths become the names in the archive. ZIP separates folders with slashes,
        // FindFilesToList() with backslashes.
        for (const QString &file : files)
            archive->AddFile(QString(file).replace(u'\\', u'/'), content.Path(file));
        archive->Finish();
    }
    // A table consists of two files: MAT.xml merely names the files with rows, and MAT000001.xml
    // holds the Record elements. The rows are inserted as they are, so callers have to pass valid
    // XML.
    static void WriteTable(const StoredTempDir &folder, const QString &table, const QString &rows)
    {
        const auto write = [&](const QString &name, const QString &elements) {
            folder.Write(name, "<?xml version=\"1.0\"?><CORVANE>"_ba + elements.toUtf8() + "</CORVANE>");
        };
        write(table + u".xml"_s, u"<File Name=\""_s + table + u"000001.xml\"/>"_s);
        write(table + u"000001.xml"_s, rows);
    }
    // Parts whose texts the update changes; the first one is new.
    void WriteParts(const StoredTempDir &folder, const QString &text)
    {
        const QString row = u"<Record M_MATNR=\"%1\" M_VER=\"\" M_BESTNR=\"%2\" T_STAMP=\"UPD\"/>"_s;
        // The row of the existing part changes a record and that of NEW-1 adds one. Both values go
        // into one call of arg(), so a percent sign in the number of the part would not be taken
        // for a placeholder. The text is not escaped.
        WriteTable(folder, u"MAT"_s, row.arg(ExistingPart(), text) + row.arg(u"NEW-1"_s, text));
        folder.Write(u"UpdateReport.html"_s, "<img src=\"top.png\">"_ba + text.toUtf8());
        folder.Write(u"top.png"_s);
    }
    TVakUpdateItem &PublishParts(const QString &text)
    {
        return Publish(UpdateTypes::data, [&](const StoredTempDir &folder) { WriteParts(folder, text); });
    }

    // Takes whatever part the database delivers first, so the sample catalogue must contain at
    // least one.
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
        // A new importer for each call reads list and record afresh, like another start of the
        // program. The ASSERT below leaves only this helper; the test itself goes on, and its next
        // expectations fail as well.
        TBrannokUpdateImporter importer(installed.database, report);
        importer.OfflineFolder = server.Path();
        importer.Batch = true;
        ASSERT_EQ(importer.FetchUpdateList(), UpdateListState::Read) << Messages();
        importer.RunUpdates(numbers.isEmpty() ? importer.GetApplicableUpdates() : numbers);
        // Kept in the fixture because the importer ends with this function, while tests look into
        // the folder afterwards.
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
    // 00001 runs before 00002, so the text of the later one remains. The third update would have
    // left its own text if its identifier were ignored.
    EXPECT_EQ(NewPart(), u"second"_s) << Messages();
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00001"_s, u"00002"_s}));
    EXPECT_TRUE(report.messages.filter(u"[E]"_s).isEmpty()) << Messages();
    QStringList left;
    FindFilesToList(left, importFolder, u"*.*"_s, false, true);
    // Of the imported files just the report and its image survive; MAT.xml and MAT000001.xml are
    // gone after the run.
    EXPECT_EQ(left, QStringList({u"00001\\top.png"_s, u"00001\\UpdateReport.html"_s, u"00002\\top.png"_s,
                                 u"00002\\UpdateReport.html"_s}));
}

TEST_F(UpdateImporterTest, WhatIsWrongChangesNothingAndEndsTheRun)
{
    // The damaged updates made here also carry valid parts. If the import wrote these before it
    // noticed the damage, NewPart() would return "bad".
    const auto partsAnd = [this](const QString &file, const QByteArray &content) {
        // Copies file and content, since the returned function runs after partsAnd has ended and
        // its parameters are gone.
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
        {"one with hardly anything in it",
         [&] {
             // The name is right and the XML is well-formed, so neither of the two may be enough
             // for this file to replace the configuration.
             Publish(UpdateTypes::configuration,
                     [](const auto &folder) { folder.Write(u"Vak.cvk"_s, "<CORVANE Version=\"1.1\"/>"); });
         }},
        {"a type that nobody knows", [&] { PublishParts(u"bad"_s).Typ = u"X"_s; }},
    };
    // A log of an earlier run. The numbers "." and "UPDATELOG" would make the import folder itself
    // or its folder of logs, whose name differs only in case, the working folder of an update. If
    // that were emptied, this file would vanish.
    const QString kept = installed.config.GetCatalogUserDirectory() + u"\\Import\\updateLog\\old.xml"_s;
    UniForceDirectories(UniExtractFileDir(kept));
    WriteStringToFile(kept, "log");
    for (const auto &[what, publish] : cases) {
        SCOPED_TRACE(what);
        updates.Clear();
        report.messages.clear();
        publish();
        // A valid update behind the faulty one: if the run went on after the error, NewPart()
        // would return "after it".
        PublishParts(u"after it"_s);
        updates.Save();
        Install();
        // ASSERT rather than EXPECT, because the cases share one catalogue. Once a part has been
        // written, the following cases would no longer begin with an unchanged one.
        ASSERT_EQ(NewPart(), QString()) << Messages();
        EXPECT_EQ(InstalledUpdates(), QStringList());
        EXPECT_FALSE(report.messages.filter(u"[E]"_s).isEmpty());
        EXPECT_TRUE(IsExistingFile(kept));
    }
}

// Its settings can name any other place.
TEST_F(UpdateImporterTest, TheyWriteOnlyIntoTheFolderOfTheCatalogue)
{
    const StoredTempDir other;
    other.Write(u"Fotos/1.jpg"_s, "photo");
    const QString before = ListFilesBelow(other.Path()).join(u'\n');
    TVakConfigExe &config = installed.config;
    const QString index = Settings::fulltextFolder.key, pdf = Settings::pdfFolder.key;
    const QString formerIndex = config.ReadString(index);
    Publish(UpdateTypes::data, [&](const StoredTempDir &folder) {
        WriteParts(folder, u"bad"_s);
        folder.Write(u"Lucene/a"_s, "bad");
    });
    // Points the index at a folder with someone's photos. The update contains Lucene/a for the
    // index, and since data and index come in one archive, the parts are refused together with it.
    config.WriteString(index, other.Path(u"Fotos"_s));
    Install();
    EXPECT_EQ(NewPart(), QString());
    EXPECT_EQ(InstalledUpdates(), QStringList());
    EXPECT_EQ(report.messages.filter(u"[E]"_s).size(), 2) << Messages(); // the reason, and that the run has ended
    EXPECT_EQ(ListFilesBelow(other.Path()).join(u'\n'), before);
    config.WriteString(index, formerIndex);

    // Documents come behind their data.
    updates.Clear();
    const QString formerPdf = config.ReadString(pdf);
    {
        TVakUpdateItem &update = PublishParts(u"good"_s);
        update.ExtCols = {u"DE"_s};
        // The documents of a language lie in a folder named after the archive of the data:
        // update_00001.zip leads to update_00001\DE.zip. They are recorded under a number of their
        // own, 00001DE.
        Pack(StripFileExtension(update.Zipdatei) + u"\\DE.zip"_s,
             [](const StoredTempDir &folder) { folder.Write(u"Doku/a.desktop"_s, "bad"); });
        updates.Save();
        config.WriteString(pdf, other.Path());
        Install();
        // Unlike the index above, documents are separate from their data. The foreign folder costs
        // the update its documents, while the data are installed and recorded.
        EXPECT_TRUE(InstalledUpdates().contains(update.UpdNr)) << Messages();
        EXPECT_FALSE(InstalledUpdates().contains(update.UpdNr + u"DE"_s));
        EXPECT_EQ(ListFilesBelow(other.Path()).join(u'\n'), before);
    }
    config.WriteString(pdf, formerPdf);

    // A catalogue that was unpacked into the user's home.
    const QByteArray home = qgetenv("HOME");
    // With HOME set to the folder of the catalogue, an update would write straight into the user's
    // home, so nothing is installed. Once the former value is back, the same update goes in, which
    // shows that nothing but the place had held it up.
    qputenv("HOME", QFile::encodeName(installed.folder.Native()));
    PublishParts(u"bad"_s);
    Install();
    EXPECT_EQ(NewPart(), u"good"_s);
    qputenv("HOME", home);
    Install();
    EXPECT_EQ(NewPart(), u"bad"_s) << Messages();
}

// Whoever packs a medium, or can write beside it, can put them there.
TEST_F(UpdateImporterTest, LinksInTheCatalogueLeadNoWriterOut)
{
    const StoredTempDir other;
    other.Write(u"precious.sh"_s, "precious");
    other.Write(u"index/mine.idx"_s, "mine");
    const QString before = ListFilesBelow(other.Path()).join(u'\n');
    Publish(UpdateTypes::configuration, [&](const StoredTempDir &folder) {
        QFile::copy(PathMap::ToNative(installed.config.GetMainConfigFile()), folder.Native(u"Vak.cvk"_s));
        folder.Write(u"Help/.icons/logo.png"_s, "logo");
    });
    const QString project = u"catalogue.cvk"_s;
    // The first target does not exist. QFile::exists() returns false for such a link, yet writing
    // through it would create u.desktop in the other folder. The empty target makes Help a link to
    // that folder itself.
    for (const auto &[link, target] :
         {std::pair(project + u".received"_s, u"u.desktop"_s), std::pair(project + u".received"_s, u"precious.sh"_s),
          std::pair(project + u".new"_s, u"precious.sh"_s), std::pair(u"Help"_s, u""_s),
          std::pair(u"MatIndex"_s, u"index"_s)}) {
        SCOPED_TRACE((link + u" → "_s + target).toStdString());
        report.messages.clear();
        const QString place = installed.folder.Native(link);
        ASSERT_TRUE(QFile::link(other.Native(target), place));
        Install();
        EXPECT_EQ(InstalledUpdates(), QStringList());
        // One message has to name both the link and the place it leads to, so that a user can find
        // it.
        EXPECT_EQ(report.messages.filter(place).filter(other.Native(target)).size(), 1) << Messages();
        // The build of the indexes refuses for the links beside the project and for Help as well,
        // although no index lies there. It therefore cannot look merely at the folder it is about
        // to fill.
        EXPECT_THROW(CreateSearchIndexes(installed.database, true, ibAlways, report), CVException);
        EXPECT_EQ(ListFilesBelow(other.Path()).join(u'\n'), before);
        EXPECT_EQ(other.Read(u"precious.sh"_s), "precious");
        // Removes the link, not its target. The next round may need the same name, and a link left
        // over would be refused in place of the new one.
        QFile::remove(place);
    }
    // Those that stay within it harm nobody.
    installed.folder.Write(u"Hilfe/.icons/logo.png"_s, "old");
    ASSERT_TRUE(QFile::link(installed.folder.Native(u"Hilfe"_s), installed.folder.Native(u"Help"_s)));
    Install();
    // The image was packed as Help/.icons/logo.png and arrives in Hilfe, so a link whose target
    // lies within the catalogue is followed.
    EXPECT_EQ(installed.folder.Read(u"Hilfe/.icons/logo.png"_s), "logo") << Messages();
}

TEST_F(UpdateImporterTest, TheDataOfAnotherCatalogueStay)
{
    SampleCatalogue other;
    // Both connections are closed before the folder changes: the other database lets go of its
    // files, and the installed one has to connect anew to open them.
    other.database.SetConnected(false);
    installed.database.SetConnected(false);
    installed.config.Write(Settings::h2DataFolder, other.config.Read(Settings::h2DataFolder));
    installed.database.SetConnected(true);
    PublishParts(u"bad"_s).ContentTime = u"~~"_s;
    updates.Save();
    Install();
    // Neither the importer's own choice nor a number that is asked for explicitly may write into
    // these data.
    Install({u"00001"_s});
    EXPECT_EQ(NewPart(), QString()) << Messages();
}

TEST_F(UpdateImporterTest, AServerIsAskedAgainWhenItsConnectionIsLost)
{
    PublishParts(u"first"_s);
    TestWebServer web(server.Native());
    web.login = u"mechanic:geheim"_s;
    for (const QString &name : {u"update.txt"_s, u"update_00001.zip"_s})
        web.files[u"/upd/"_s + name] = server.Read(name);
    int archives = 0;
    web.onRequest = [&] {
        // Adds 1 for a request that names the archive and 0 for others, such as that for
        // update.txt.
        archives += web.requests.last().contains("update_00001.zip");
        // The first two requests for the archive are cut after 100 bytes, and from the third on -1
        // lets the answer through. That makes the two messages about a repetition that are
        // expected below.
        web.cutAfter = archives == 1 || archives == 2 ? 100 : -1;
    };
    TConnectionConfig connection;
    // Loaded first so that the settings not touched here keep their values when the connection is
    // saved again.
    connection.LoadFromConfig(installed.config, u"USER\\Update"_s, umDownload);
    connection.HttpUrl = web.Url(u"/upd"_s);
    connection.HttpUserId = u"mechanic"_s;
    connection.HttpPassword = u"geheim"_s;
    connection.SaveToConfig(installed.config, u"USER\\Update"_s, umDownload);

    // The certificate is one that nobody knows.
    TBrannokUpdateImporter importer(installed.database, report);
    {
        ScriptedUser user;
        // The boxes are expected in this order: the question about the certificate, answered with
        // No, and then the message that it was refused.
        user.Expect(u"Zertifikat"_s, mbNo);
        user.Expect(u"abgelehnt"_s);
        EXPECT_EQ(importer.FetchUpdateList(), UpdateListState::NotFetched);
        EXPECT_FALSE(HasNewUpdates(installed.database)) << "who is not trusted is not asked";
        // The server has not received a single request up to here, so neither name nor password
        // has been sent to it.
        EXPECT_TRUE(web.requests.isEmpty());
        user.Expect(u"Zertifikat"_s, mbYes);
        EXPECT_EQ(importer.FetchUpdateList(), UpdateListState::Read);
        // No further box is announced, so the Yes given to the importer must also hold for this
        // separate query.
        EXPECT_TRUE(HasNewUpdates(installed.database));
        importer.RunUpdates(importer.GetApplicableUpdates());
    }
    EXPECT_EQ(NewPart(), u"first"_s) << Messages();
    EXPECT_EQ(report.messages.filter(u"Vorgang wird wiederholt"_s).size(), 2) << Messages();
    EXPECT_TRUE(report.messages.filter(u"geheim"_s).isEmpty());
}

TEST_F(UpdateImporterTest, AnOlderOneDoesNotBringOldDataBack)
{
    const auto publish = [&](const QString &text) {
        TVakUpdateItem &update = PublishParts(text);
        update.ExtCols = {u"DE"_s};
        Pack(StripFileExtension(update.Zipdatei) + u"\\DE.zip"_s,
             [&](const StoredTempDir &folder) { folder.Write(u"Doku/new.pdf"_s, text.toLatin1()); });
        updates.Save();
    };
    for (const QString &text : {u"first"_s, u"second"_s, u"third"_s})
        publish(text);
    // 00003 goes in before 00001. The older one is recorded afterwards, but its text and its
    // document must not remain in place of the newer ones. 00002 was not asked for and stays out
    // of the record.
    Install({u"00003"_s});
    Install({u"00001"_s});
    EXPECT_EQ(NewPart(), u"third"_s) << Messages();
    EXPECT_EQ(installed.folder.Read(u"Doku/new.pdf"_s), "third");
    const QStringList all = {u"00001"_s, u"00001DE"_s, u"00003"_s, u"00003DE"_s};
    EXPECT_EQ(InstalledUpdates(), all);

    // A run that breaks off offers the newer one again.
    const QByteArray archive = server.Read(u"update_00003.zip"_s);
    server.Write(u"update_00003.zip"_s, "damaged");
    // 00002 brings older data, so 00003 has to be installed once more behind it. Its archive is
    // damaged and the run ends in between: "second" is in the database, and 00003 is no longer
    // recorded, because otherwise nobody would be offered it again.
    Install({u"00002"_s});
    EXPECT_EQ(NewPart(), u"second"_s) << Messages();
    EXPECT_FALSE(InstalledUpdates().contains(u"00003"_s));
    server.Write(u"update_00003.zip"_s, archive);
    Install({u"00003"_s});
    EXPECT_EQ(NewPart(), u"third"_s) << Messages();
    EXPECT_EQ(installed.folder.Read(u"Doku/new.pdf"_s), "third");
}

// Former versions only tell the day of an update, and the medium can be of the same.
TEST_F(UpdateImporterTest, OnTheDayOfTheMediumTheFilesTellWhatItHas)
{
    PublishParts(u"before it"_s).ExtCols = {u"DE"_s};
    updates.Save();
    // The files on the server have just been written, and a medium dated 60 seconds later already
    // contains them. 00001 and 00001DE are therefore recorded without an import, and NewPart()
    // stays empty.
    installed.config.Write(Settings::mediumDataTime, ContentTime::Of(QDateTime::currentDateTime().addSecs(60)));
    Install();
    EXPECT_EQ(NewPart(), QString()) << Messages();
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00001"_s, u"00001DE"_s})) << "they are not offered again";
    // Now the medium is 60 seconds older than the present, so the update published next is new to
    // it and gets imported.
    installed.config.Write(Settings::mediumDataTime, ContentTime::Of(QDateTime::currentDateTime().addSecs(-60)));
    PublishParts(u"after it"_s);
    Install();
    EXPECT_EQ(NewPart(), u"after it"_s) << Messages();
}

TEST_F(UpdateImporterTest, MissingDocumentsDoNotKeepAwayWhatFollows)
{
    // DE.zip is announced but not packed. The new column reaches the list on the server when the
    // second update is published.
    PublishParts(u"first"_s).ExtCols = {u"DE"_s};
    PublishParts(u"second"_s);
    Install({u"00001"_s, u"00002"_s});
    EXPECT_EQ(NewPart(), u"second"_s) << Messages();
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00001"_s, u"00002"_s}));
    // One warning instead of an error: an error would have ended the run before 00002.
    EXPECT_EQ(report.messages.filter(u"[W]"_s).filter(u"00001DE"_s).size(), 1) << Messages();

    // Nobody is told of them at each start. They come with the next update, if they are there by then.
    installed.config.WriteInteger(u"USER\\Update\\Download\\Protocol"_s, wpFile);
    // HasNewUpdates() is given just the database, so it takes the source of the updates from this
    // stored connection and not from an offline folder.
    installed.config.WriteString(u"USER\\Update\\Download\\File\\Folder"_s, updates.Folder);
    EXPECT_FALSE(HasNewUpdates(installed.database));
    PublishParts(u"third"_s);
    EXPECT_TRUE(HasNewUpdates(installed.database));
    Pack(u"update_00001\\DE.zip"_s, [](const StoredTempDir &folder) { folder.Write(u"Doku/new.pdf"_s, "new"); });
    // 00003 alone is asked for, yet the documents of 00001 come along, since their archive now
    // exists and they are still missing from the record.
    Install({u"00003"_s});
    EXPECT_TRUE(InstalledUpdates().contains(u"00001DE"_s)) << Messages();
}

// Several users of a catalogue can have the list open for days.
TEST_F(UpdateImporterTest, WhatOthersHaveInstalledMeanwhileIsNotPutBack)
{
    PublishParts(u"first"_s);
    TBrannokUpdateImporter early(installed.database, report);
    early.OfflineFolder = server.Path();
    early.Batch = true;
    ASSERT_EQ(early.FetchUpdateList(), UpdateListState::Read);
    PublishParts(u"second"_s);
    Install();
    ASSERT_EQ(NewPart(), u"second"_s) << Messages();
    // The list in early dates from before the other run, which has installed 00001 and 00002 in
    // the meantime. It has to consult the current record before it starts; otherwise "first" would
    // replace "second".
    early.RunUpdates({u"00001"_s});
    EXPECT_EQ(NewPart(), u"second"_s) << Messages();
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00001"_s, u"00002"_s}));

    // Also what the list did not know yet comes behind an older one.
    PublishParts(u"third"_s);
    ASSERT_EQ(early.FetchUpdateList(), UpdateListState::Read);
    PublishParts(u"newer"_s);
    Install({u"00004"_s});
    // The list in early ends at 00003, while the catalogue already has 00004. The older update
    // gets recorded, but the text of 00004 has to be the last one written.
    early.RunUpdates({u"00003"_s});
    EXPECT_EQ(NewPart(), u"newer"_s) << Messages();
    EXPECT_TRUE(InstalledUpdates().contains(u"00003"_s));

    // Others can go on while it runs.
    PublishParts(u"fifth"_s);
    ASSERT_EQ(early.FetchUpdateList(), UpdateListState::Read);
    // Runs a complete installation by a second importer while the first is at the start of an
    // update. At 00005 a sixth is published beforehand, so the outer run continues with a number
    // that is already outdated. The inner importer has no such callback, so this does not recurse.
    early.OnUpdateStarted = [&](const QString &number) {
        if (number == "00005"_L1)
            PublishParts(u"sixth"_s);
        Install();
    };
    early.RunUpdates({u"00003"_s, u"00005"_s});
    EXPECT_EQ(NewPart(), u"sixth"_s) << Messages();
}

TEST_F(UpdateImporterTest, ACancelledUpdateIsOfferedAgain)
{
    PublishParts(u"first"_s);
    // Cancels from within the run, as soon as the progress text speaks of importing, so it meets
    // an update that has already begun. Neither its rows nor its number may remain.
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
    // Two parallel lists, languages and sizes: the second size, 20 KByte, belongs to the second
    // language, EN.
    update.ExtCols = {u"DE,EN,FR"_s, u"[10 KByte],[20 KByte],[30 KByte]"_s};
    for (const QString &language : {u"DE"_s, u"EN"_s, u"FR"_s}) {
        Pack(u"update_00001\\"_s + language + u".zip"_s, [&](const StoredTempDir &folder) {
            folder.Write(u"Doku/"_s + language + u"/new.pdf"_s, language.toLatin1());
            // The document is packed as an executable file that cannot be written. The installed
            // copy must not take over the right to execute it.
            QFile::setPermissions(folder.Native(u"Doku/"_s + language + u"/new.pdf"_s),
                                  QFile::ReadOwner | QFile::ExeOwner);
        });
    }
    updates.Save();
    Install({u"00001"_s});
    // Asking for 00001 also brings the documents in the user's language, DE, but neither EN nor
    // FR.
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00001"_s, u"00001DE"_s})) << Messages();
    EXPECT_EQ(installed.folder.Read(u"Doku/DE/new.pdf"_s), "DE");
    EXPECT_FALSE(QFileInfo(installed.folder.Native(u"Doku/DE/new.pdf"_s)).isExecutable());

    // Another language needs its own, and where that lacks a document the fallback language.
    installed.config.Write(Settings::documentLanguage, u"FR"_s);
    installed.config.WriteStringList(u"DATABASE\\Doku\\LANGUAGES"_s, {u"DE"_s, u"EN"_s, u"FR"_s});
    TBrannokUpdateImporter importer(installed.database, report);
    importer.OfflineFolder = server.Path();
    ASSERT_EQ(importer.FetchUpdateList(), UpdateListState::Read);
    // FR is now the user's language and EN the fallback, so both are offered. DE, which is already
    // installed, is not.
    EXPECT_EQ(importer.GetApplicableUpdates(), QStringList({u"00001"_s, u"00001EN"_s, u"00001FR"_s}));
    EXPECT_EQ(importer.GetUpdates().Items(1).Groesse, u"[20 KByte]"_s);

    // Others who use the catalogue, too, read its documents in all languages.
    installed.config.Write(Settings::documentLanguage, u"DE"_s);
    const auto offered = [this] {
        TBrannokUpdateImporter importer(installed.database, report);
        importer.OfflineFolder = server.Path();
        importer.FetchUpdateList();
        QStringList numbers = importer.GetApplicableUpdates();
        numbers.sort();
        return numbers;
    };
    EXPECT_EQ(offered(), QStringList({u"00001"_s}));
    // Read access for others on the folder is what marks the catalogue as shared. With the setting
    // still at DE, this alone adds EN and FR to the offer.
    QFile::setPermissions(installed.folder.Native(), QFile::permissions(installed.folder.Native()) | QFile::ReadOther);
    EXPECT_EQ(offered(), QStringList({u"00001"_s, u"00001EN"_s, u"00001FR"_s}));
    update.Katalogkennung = u"other"_s;
    updates.Save();
    EXPECT_EQ(offered(), QStringList());
}

TEST_F(UpdateImporterTest, AConfigurationKeepsWhatBelongsToTheInstallation)
{
    TVakConfigExe &config = installed.config;
    config.WriteBool(u"VIEWER\\CD-Start"_s, true);
    config.WriteEncryptedString(u"DATABASE\\Doku\\Volltext\\Password"_s, u"geheim"_s);
    config.WriteString(u"DATABASE\\H2Database\\Own"_s, u"installed"_s);
    config.WriteString(u"PELMAR\\Export\\Own"_s, u"installed"_s);
    config.WriteString(u"DATABASE\\SNRFilterExpSettings\\Own"_s, u"installed"_s);
    config.Write(Settings::installedUpdates, {u"00000"_s});
    const int parts = installed.database.GetTableRecordCount(u"MAT"_s);
    Publish(UpdateTypes::configuration, [&](const StoredTempDir &folder) {
        folder.Write(u"Logo/new.png"_s);
        folder.Write(u"Thumbs.db"_s);
        // The author's project begins as a copy of the installed one, so the changes below are the
        // only differences that the import has to sort out.
        QFile::copy(PathMap::ToNative(config.GetMainConfigFile()), folder.Native(u"Vak.cvk"_s));
        TVakConfigExe received;
        received.SetMainConfigFile(folder.Path(u"Vak.cvk"_s), true);
        received.WriteString(u"PRINT\\New"_s, u"author"_s);
        received.WriteBool(u"VIEWER\\CD-Start"_s, false);
        received.WriteString(u"DATABASE\\TYP"_s, u"MySQLNative"_s);
        received.WriteString(u"DATABASE\\H2Database\\Own"_s, u"author"_s);
        received.WriteString(u"PELMAR\\Export\\Own"_s, u"author"_s);
        // The dividing line runs through PELMAR: its import settings come from the author, while
        // those under Export stay with the installation.
        received.WriteString(u"PELMAR\\IMPORT\\Preise\\New"_s, u"author"_s);
        received.WriteString(u"DATABASE\\SNRFilterExpSettings\\Own"_s, u"author"_s);
        // The two deleted keys check that a value missing from the author's project does not
        // remove the installed one.
        received.DeleteKey(u"DATABASE\\Doku\\Volltext\\Password"_s);
        received.DeleteKey(Settings::installedUpdates.key);
        // The new column makes the import convert the table MAT. The count of parts + 1 further
        // down shows that the rows already present survive this.
        AddField(received, u"MAT"_s, u"M_NEWFIELD"_s);
    });
    Publish(UpdateTypes::data, [](const StoredTempDir &folder) { // which needs the new field at once
        WriteTable(folder, u"MAT"_s, u"<Record M_MATNR=\"NEW-1\" M_NEWFIELD=\"filled\" T_STAMP=\"UPD\"/>"_s);
    });
    Install();
    EXPECT_EQ(config.ReadString(u"PRINT\\New"_s), u"author"_s) << Messages();
    EXPECT_TRUE(config.ReadBool(u"VIEWER\\CD-Start"_s, false));
    EXPECT_EQ(config.ReadEncryptedString(u"DATABASE\\Doku\\Volltext\\Password"_s), u"geheim"_s);
    EXPECT_EQ(config.GetDataBaseType(), u"H2Database"_s);
    EXPECT_EQ(config.ReadString(u"DATABASE\\H2Database\\Own"_s), u"installed"_s);
    EXPECT_EQ(config.ReadString(u"PELMAR\\Export\\Own"_s), u"installed"_s);
    EXPECT_EQ(config.ReadString(u"DATABASE\\SNRFilterExpSettings\\Own"_s), u"installed"_s);
    EXPECT_EQ(config.ReadString(u"PELMAR\\IMPORT\\Preise\\New"_s), u"author"_s);
    // The number recorded before, 00000, stays in front of the two new ones although the received
    // project had no record at all.
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00000"_s, u"00001"_s, u"00002"_s}));
    EXPECT_TRUE(QFile::exists(installed.folder.Native(u"Logo/new.png"_s)));
    EXPECT_FALSE(QFile::exists(installed.folder.Native(u"Thumbs.db"_s)));
    EXPECT_EQ(installed.database.GetTableRecordCount(u"MAT"_s), parts + 1);
    TVakRecord part;
    installed.database.GetRecord(part, u"MAT"_s, {u"M_MATNR"_s}, {u"NEW-1"_s});
    EXPECT_EQ(part.ValueOrEmpty(u"M_NEWFIELD"_s), u"filled"_s);
}

// As a medium for an intranet, which shows their data.
TEST_F(UpdateImporterTest, AConfigurationLeavesTheTablesOfAuthorsAsTheyAre)
{
    TVakConfigExe &config = installed.config;
    const StoredTempDir medium;
    Publish(UpdateTypes::configuration, [&](const StoredTempDir &folder) {
        QFile::copy(PathMap::ToNative(config.GetMainConfigFile()), folder.Native(u"Vak.cvk"_s));
        TVakConfigExe received;
        received.SetMainConfigFile(folder.Path(u"Vak.cvk"_s), true);
        received.WriteString(u"PRINT\\New"_s, u"author"_s);
        // Without this key in the received project, the import would lose the way to the foreign
        // data if it did not keep the installed value.
        received.DeleteKey(Settings::h2DataFolder.key);
        AddField(received, u"MAT"_s, u"M_NEWFIELD"_s);
    });
    TVakConfigExe intranet;
    QFile::copy(PathMap::ToNative(config.GetMainConfigFile()), medium.Native(u"Vak.cvk"_s));
    intranet.SetMainConfigFile(medium.Path(u"Vak.cvk"_s), true);
    // The intranet medium has a project of its own but reads the tables of the installed
    // catalogue, which here plays the part of the author.
    intranet.WriteFileName(Settings::h2DataFolder.key, config.Read(Settings::h2DataFolder));
    intranet.WriteFileName(Settings::h2LocalFolder.key, config.GetLocalDataBaseFolder());
    TVakDbsExe database;
    database.SetConfig(&intranet);
    database.SetConnected(true);
    EXPECT_EQ(InstallAll(database, server.Path(), report), QStringList(u"00001"_s)) << Messages();
    EXPECT_EQ(intranet.ReadString(u"PRINT\\New"_s), u"author"_s);
    // The configuration arrived with the description of the new field, but the table in the
    // author's database has not been converted.
    EXPECT_FALSE(installed.database.DbFieldExists(u"MAT"_s, u"M_NEWFIELD"_s));
    database.SetConnected(false);
}

// The table itself, as its author has it, or packed.
TEST_F(UpdateImporterTest, PricesAreImportedAsTheAuthorHasConfigured)
{
    const QString key = u"PELMAR\\IMPORT\\Preise\\Preis"_s;
    installed.config.WriteInteger(key + u"FelderFormat\\Trennzeichen"_s, 1);
    // The files have no heading, so their first line is already data, as with T1.
    installed.config.WriteBool(key + u"Felder\\Ueberschrift"_s, false);
    SaveMapping(installed.config, key + u"Felder"_s,
                {u"MaterialNr"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s});
    updates.Add().Zipdatei = u"prices_1.csv"_s;
    server.Write(u"prices_1.csv"_s, "T1;9;EUR;DE\n");
    updates.Add().Zipdatei = u"prices_2.zip"_s;
    Pack(u"prices_2.zip"_s,
         [](const StoredTempDir &folder) { folder.Write(u"prices.csv"_s, "T2;8;EUR;DE\nT3;8;;DE\n"); });
    // The author's lists have other columns by now.
    TVakUpdateItem &next = updates.Add();
    next.Zipdatei = u"prices_3.txt"_s;
    // This list brings its own format, which takes precedence over the stored mapping. The names
    // stand for columns, and an empty one skips its column: of T4, 7, EUR, DE, 8 the price is 8
    // from the fifth column, not 7 from the second.
    next.ExtCols = {u"PriceFormat=Tab/00011001/MaterialNr//Preis WKZ//Preis Preis"_s};
    server.Write(u"prices_3.txt"_s, "Nr\tOld\nT4\t7\tEUR\tDE\t8\n");
    // Has no format of its own and is read with the stored mapping, so that of the third list must
    // not have been saved.
    updates.Add().Zipdatei = u"prices_4.csv"_s; // by hand again
    server.Write(u"prices_4.csv"_s, "T5;8;EUR;DE\n");
    for (int i = 0; i < updates.Count(); ++i) {
        updates.Items(i).Typ = UpdateTypes::prices;
        updates.Items(i).Katalogkennung = identifier;
    }
    updates.Save();
    TFormDllMainWindow owner;
    InstallUpdateForms();
    Install();
    EXPECT_EQ(InstalledUpdates(), QStringList({u"00001"_s, u"00002"_s, u"00003"_s, u"00004"_s})) << Messages();
    EXPECT_TRUE(report.messages.contains(u"[W] Fehler in Importdaten Zeile: 1 Währungskürzel darf nicht leer sein"_s))
        << Messages();
    for (const auto &[part, price] : {std::pair(u"T1"_s, u"9"_s), std::pair(u"T2"_s, u"8"_s),
                                      std::pair(u"T4"_s, u"8"_s), std::pair(u"T5"_s, u"8"_s)}) {
        TVakRecord row;
        EXPECT_TRUE(installed.database.GetRecord(row, u"PREISE"_s, {u"P_MATNR"_s}, {part}));
        EXPECT_EQ(row.ValueOrEmpty(u"P_PREIS"_s), price);
    }
}

TEST_F(UpdateImporterTest, AnotherProgramReplacesThoseOfTheViewer)
{
    const StoredTempDir update;
    update.Write(u"ts_update.ini"_s, "[COMMON]\r\nORGEXE=foreign\r\n");
    update.Write(u"Plugins/new.dll"_s);
    // The name differs from the installed VIEWER.EXE only in case. The file under the existing
    // name has to be replaced, not joined by a second one.
    update.Write(u"viewer.exe"_s, "new");
    installed.folder.Write(u"VIEWER.EXE"_s, "old");
    update.Write(u"Vak.cvk"_s, "<CORVANE/>");
    PrepareProgramUpdater(installed.config, update.Path(), u"00007"_s, report);
    const QString folder = PathMap::FromNative(PathMap::DataFolder()) + u"\\Corvane\\updater\\HL"_s;
    const QString fileName = folder + u"\\ts_update.ini"_s;
    // Qt reports rights for the owner (0x7000) besides those for the current user. With the
    // owner's bits masked out just those of the user may be left, so neither group nor others can
    // enter the folder.
    EXPECT_EQ(QFile::permissions(PathMap::ToNative(folder)) & ~0x7000,
              QFile::ReadUser | QFile::WriteUser | QFile::ExeUser);

    TBigIniFile handOver(fileName);
    EXPECT_EQ(handOver.ReadString(ProgramHandOver::section, ProgramHandOver::program), GetApplicationExeName());
    // In place of this program, for which it would wait.
    const QString started = installed.folder.Native(u"started again"_s);
    // The updater starts the named program again when it is done. touch creates the file given as
    // its parameter, which makes this start visible.
    handOver.WriteString(ProgramHandOver::section, ProgramHandOver::program,
                         PathMap::FromNative(QStandardPaths::findExecutable(u"touch"_s)));
    // Quoted because the name contains a space and would otherwise arrive as two parameters.
    handOver.WriteString(ProgramHandOver::section, ProgramHandOver::parameters, u'"' + started + u'"');
    handOver.WriteString(ProgramHandOver::section, ProgramHandOver::processId, u"0"_s);
    // Has to come before the updater starts, which reads these changed entries from the file.
    handOver.Finish();
    const QByteArray project = installed.folder.Read(u"catalogue.cvk"_s);
    EXPECT_EQ(QProcess::execute(QStringLiteral(BUILD_DIR "/bin/ts_update.exe"), {PathMap::ToNative(fileName)}), 0);
    EXPECT_TRUE(QFile::exists(installed.folder.Native(u"Plugins/new.dll"_s)));
    EXPECT_EQ(installed.folder.Read(u"VIEWER.EXE"_s), "new");
    // The updater is a process of its own and has changed the project on disk, so the copy in
    // memory must be read again before the record can be checked.
    installed.config.RefreshDom();
    EXPECT_EQ(InstalledUpdates(), QStringList(u"00007"_s));
    // The Vak.cvk of the update is the nearly empty <CORVANE/>. If it replaced the project, the
    // size would shrink.
    EXPECT_GE(installed.folder.Read(u"catalogue.cvk"_s).size(), project.size());
    // The restarted program runs independently of the updater, so its file may appear only after
    // the updater has returned.
    EXPECT_TRUE(WaitUntil([&] { return QFile::exists(started); }));
    EXPECT_FALSE(PathExists(folder));
}

namespace
{
// Updates of everything that an installation keeps, and a process that installs them and is disturbed.
class InterruptedUpdate : public UpdateImporterTest
{
protected:
    static constexpr int rowCount = 3'000;
    const QString newText = QString(100, u'n');
    const QByteArray newDocument = QByteArray(300'000, 'd');
    // More when it is to be tried for long.
    const int attempts = std::max(2, qEnvironmentVariableIntValue("INTERRUPTIONS"));

    InterruptedUpdate()
    {
        // Puts PART-0 to PART-2999 into the table with the text "old". The first update carries
        // the same keys with "new", so counting the new rows tells how far it got.
        TVakRecords parts;
        QString rows;
        for (int i = 0; i < rowCount; ++i) {
            const QString number = u"PART-"_s + QString::number(i);
            parts.Add({{u"M_MATNR"_s, number}, {u"M_VER"_s, {}}, {u"M_BESTNR"_s, u"old"_s}});
            rows += u"<Record M_MATNR=\""_s + number + u"\" M_VER=\"\" M_BESTNR=\"new\" T_STAMP=\"UPD\"/>"_s;
        }
        installed.database.InsertRecords(u"MAT"_s, parts, nullptr);
        // The language is set after this item has been saved. It reaches the server with the list
        // that the second Publish() writes.
        Publish(UpdateTypes::data, [&](const StoredTempDir &folder) { WriteTable(folder, u"MAT"_s, rows); }).ExtCols = {
            u"DE"_s, {}};
        Pack(u"update_00001\\DE.zip"_s,
             [&](const StoredTempDir &folder) { folder.Write(u"Doku/new.pdf"_s, newDocument); });
        Publish(UpdateTypes::configuration, [&](const StoredTempDir &folder) {
            QFile::copy(PathMap::ToNative(installed.config.GetMainConfigFile()), folder.Native(u"Vak.cvk"_s));
            TVakConfigExe received;
            received.SetMainConfigFile(folder.Path(u"Vak.cvk"_s), true);
            // Two values in different branches of the project. ExpectOldOrNew() demands that both
            // are there or neither, which reveals a project that was written halfway.
            received.WriteString(u"PRINT\\New"_s, newText);
            received.WriteString(u"Plugin\\New"_s, newText);
            AddField(received, u"MAT"_s, u"M_NEWFIELD"_s);
        });
        // The tests copy the folder, so the files of the database must be closed and complete by
        // then.
        installed.database.SetConnected(false);
    }

    static void Copy(const QString &source, const QString &target)
    {
        std::filesystem::copy(source.toStdString(), target.toStdString(), std::filesystem::copy_options::recursive);
    }

    // Installs all in the catalogue of a native folder; false when it took longer and was killed.
    bool Install(const QString &folder, int limitMs)
    {
        // Hides the Install() of the base class: this one runs in a process of its own, which can
        // be killed without ending the test.
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        // HOME travels under another name, and the process puts it back itself, so both use the
        // same user's directory even if the start of the test program sets another.
        environment.insert(u"INSTALLING_HOME"_s, qEnvironmentVariable("HOME"));
        environment.insert(u"INSTALLING_PROJECT"_s, PathMap::FromNative(folder) + u"\\catalogue.cvk"_s);
        environment.insert(u"INSTALLING_FROM"_s, server.Path());
        environment.insert(u"TMPDIR"_s, server.Native()); // what it leaves goes
        QProcess run;
        run.setProcessEnvironment(environment);
        // Starts this same executable with a filter for the one test below. As a disabled test it
        // needs the additional switch, which also keeps it out of ordinary runs.
        run.start(QCoreApplication::applicationFilePath(),
                  {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=InstallingProcess.*"_s});
        QByteArray output;
        // Waits until the process reports that it is connected, so the limit covers the
        // installation and not the start of Java. The loop also ends when no output comes for 60
        // seconds.
        while (!output.contains("installing") && run.waitForReadyRead(60'000))
            output += run.readAllStandardError();
        const bool hasEnded = run.waitForFinished(limitMs);
        // Gives the process no chance to clean up. The wait after it ensures that nothing is still
        // writing when the folder is examined; if the process has already ended, neither has an
        // effect.
        run.kill();
        run.waitForFinished();
        return hasEnded;
    }

    void ExpectOldOrNew(const StoredTempDir &folder)
    {
        // Opens project and database from disk as the next start of the program would, so what
        // this start repairs counts as part of the result.
        TVakConfigExe config;
        ASSERT_TRUE(config.SetMainConfigFile(folder.Path(u"catalogue.cvk"_s), true));
        TVakDbsExe database;
        database.SetConfig(&config);
        database.SetConnected(true);
        const auto countNew = [&] {
            const OpenQuery query(
                database, database.CreateAbfrageSqlString(u"SELECT COUNT(*) FROM MAT WHERE M_BESTNR='new'"_s, {}, {}));
            return database.GetFieldValueByIndex(query, 0).toInt();
        };
        const QStringList recorded = config.Read(Settings::installedUpdates);
        const int newRows = countNew();
        // A count between 0 and 3000 is half an update. New rows without a record are allowed,
        // because the update is then simply repeated; a record without the rows is not, since they
        // would never be offered again.
        EXPECT_TRUE(newRows == rowCount || (newRows == 0 && recorded.isEmpty())) << newRows;
        const QByteArray document = folder.Read(u"Doku/new.pdf"_s);
        // Read() yields "<missing>" when there is no file. A shortened document matches neither
        // side, and a missing one must not be recorded.
        EXPECT_TRUE(document == newDocument || (document == "<missing>" && !recorded.contains(u"00001DE"_s)));
        const bool isConfigured = config.KeyExists(u"PRINT\\New"_s);
        EXPECT_EQ(config.ReadString(u"Plugin\\New"_s), isConfigured ? newText : QString());
        // The project may name the new field only once the table has it, whereas a table that is
        // ahead of its project is accepted.
        EXPECT_TRUE(!isConfigured || database.DbFieldExists(u"MAT"_s, u"M_NEWFIELD"_s));

        // The rest is offered again.
        report.messages.clear();
        // Whatever state the interruption left, one more run has to record both updates and the
        // documents and to bring all rows up to date.
        EXPECT_EQ(InstallAll(database, server.Path(), report), QStringList({u"00001"_s, u"00001DE"_s, u"00002"_s}))
            << Messages();
        EXPECT_EQ(countNew(), rowCount);
        database.SetConnected(false);
    }
};
} // namespace

// The process.
TEST(InstallingProcess, DISABLED_Installs)
{
    // Set before Java starts and the project is opened, so that both find the right home.
    qputenv("HOME", qgetenv("INSTALLING_HOME"));
    StartJava();
    TVakConfigExe config;
    config.SetMainConfigFile(qEnvironmentVariable("INSTALLING_PROJECT"), true);
    TVakDbsExe database;
    database.SetConfig(&config);
    database.SetConnected(true);
    // The sign for which the parent waits. stderr is not buffered, so it arrives at once.
    fputs("installing\n", stderr);
    TestReport report;
    InstallAll(database, qEnvironmentVariable("INSTALLING_FROM"), report);
}

TEST_F(InterruptedUpdate, IsOldOrNewAfterAKill)
{
    int duration = 0; // of a whole run, in ms
    // Attempt 0 runs to its end and measures the duration. The others follow, so two attempts make
    // three runs, each on a fresh copy of the catalogue.
    for (int attempt = 0; attempt <= attempts; ++attempt) {
        const StoredTempDir folder;
        Copy(installed.folder.Native(), folder.Native());
        QElapsedTimer time;
        time.start();
        // Picks a moment from 0 to duration - 1. The measured time includes the start of the
        // process, while the limit counts from its sign, so a late moment can also find the run
        // already finished.
        const int limit = attempt == 0 ? 60'000 : QRandomGenerator::global()->bounded(duration);
        const bool hasEnded = Install(folder.Native(), limit);
        SCOPED_TRACE(u"killed after %1 of %2 ms"_s.arg(limit).arg(duration).toStdString());
        if (attempt == 0) {
            EXPECT_TRUE(hasEnded);
            duration = int(time.elapsed());
        }
        ExpectOldOrNew(folder);
    }
}

TEST_F(InterruptedUpdate, IsOldOrNewOnAFullDisk)
{
    for (int attempt = 0; attempt < attempts; ++attempt) {
        const StoredTempDir folder;
        qint64 size = 0;
        // In KB, with 4 more for each file to cover the remainder and the space it occupies on
        // disk: 10,500 bytes count as 10 + 4 = 14.
        for (const QString &file : ListFilesBelow(installed.folder.Path()))
            size += QueryFileSize(file) / 1024 + 4;
        // First one in which the rows fit, but not a table that is converted.
        const int room = attempt == 0 ? 1'500 : QRandomGenerator::global()->bounded(2'500);
        SCOPED_TRACE(u"%1 KB free"_s.arg(room).toStdString());
        {
            // Declared before the disk that is mounted on it, so it is destroyed after that disk.
            const StoredTempDir place;
            const SmallDisk disk(place.Native(), int(size) + room);
            if (!disk)
                GTEST_SKIP() << "disks cannot be mounted here";
            Copy(installed.folder.Native(), place.Native());
            // Whether the run succeeds does not matter here; what counts is the state it leaves
            // when the space is used up.
            Install(place.Native(), 60'000);
            // Copied off the small disk while it is still mounted, since the final check installs
            // the rest and needs room for it.
            Copy(place.Native(), folder.Native());
        }
        ExpectOldOrNew(folder);
    }
}
