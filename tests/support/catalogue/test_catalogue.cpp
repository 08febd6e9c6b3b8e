/*
 * Gives each test its own copy of a catalogue folder, with empty tables or with the sample's rows.
 * Two template folders are built on first use; a constructor copies one of them, opens the project
 * file in the copy and connects. If TEST_DATABASE or the caller names another type of database,
 * MoveTo leaves the copied files and creates the tables in a new server database. The sample's
 * rows are then written once more, as they stay behind in the files.
 */
#include "support/catalogue/test_catalogue.h"

#include "db/record_filter.h"
#include "db/sample_reader.h"
#include "support/catalogue/maria_server.h"
#include "support/catalogue/server_stand_ins.h"
#include "support/java_test.h"

#include <filesystem>

namespace
{
const QString projectFile = u"project.cvk"_s;
const QString dataFolder = u"Data"_s; // where the configuration says nothing

// Made by the first test that needs it; every other gets a copy.
const StoredTempDir &EmptyDatabase()
{
    static const StoredTempDir folder;
    // The data folder is the sign that the template has been built, so later calls return here.
    if (QFile::exists(folder.Native(dataFolder)))
        return folder;
    StartJava();
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(projectFile), true);
    // As in the sample: temporary folders can have long names.
    config.WriteInteger(u"DATABASE\\TABLES\\DOKU\\Felder\\D_FILE\\Size"_s, 250);
    config.WriteInteger(u"DATABASE\\TABLES\\DOKU\\Felder\\D_FILE\\LaengenTyp"_s, 0);
    TVakDbsExe database;
    database.SetConfig(&config);
    database.SetConnected(true);
    database.StartTransaction();
    for (const TVakDataBaseTable &table : *config.GetDataBaseDescription())
        database.CreateTable(table, nullptr);
    database.CommitTransaction();
    // Disconnected before the constructors copy the folder file by file.
    database.SetConnected(false);
    return folder;
}

void UseNewDatabase(TVakConfig &config, const QString &databaseType)
{
    if (databaseType == "MySQLNative"_L1)
        MariaServer::Get().UseNewDatabase(config);
    else if (databaseType == "ADOMSSQL"_L1)
        UseNewSqlServer(config);
    else
        UseNewOracle(config);
}

const QString sampleFile = u"catalogue.cvk"_s;

// Likewise.
const StoredTempDir &SampleDatabase()
{
    static const StoredTempDir folder;
    if (QFile::exists(folder.Native(dataFolder)))
        return folder;
    StartJava();
    const QString sample = QStringLiteral(SOURCE_DIR "/sample");
    // The target folder exists already, so the content of the sample lands directly in it and not
    // in a subfolder.
    std::filesystem::copy(sample.toStdString(), folder.Native().toStdString(),
                          std::filesystem::copy_options::recursive);
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(sampleFile), true);
    TVakDbsExe database;
    database.SetConfig(&config);
    database.CreateDatabase(true);
    database.SetConnected(true);
    WriteSampleTables(database, ReadSampleTables(PathMap::FromNative(sample), *config.GetDataBaseDescription()));
    database.SetConnected(false);
    return folder;
}
} // namespace

static QString GetTestedType()
{
    return qEnvironmentVariable("TEST_DATABASE");
}

TestCatalogue::TestCatalogue() : TestCatalogue(GetTestedType()) {}

TestCatalogue::TestCatalogue(const QString &databaseType) : TestCatalogue(EmptyDatabase().Native(), projectFile)
{
    MoveTo(databaseType);
}

SampleCatalogue::SampleCatalogue() : SampleCatalogue(GetTestedType()) {}

SampleCatalogue::SampleCatalogue(const QString &databaseType) : TestCatalogue(SampleDatabase().Native(), sampleFile)
{
    // Copied files bring their rows along; only after a move are the tables empty and have to be
    // filled.
    if (MoveTo(databaseType))
        WriteSampleTables(database, ReadSampleTables(PathMap::FromNative(QStringLiteral(SOURCE_DIR "/sample")),
                                                     *config.GetDataBaseDescription()));
}

bool TestCatalogue::MoveTo(const QString &databaseType)
{
    // Without TEST_DATABASE the type is empty and the test stays on its copied files.
    if (databaseType.isEmpty() || databaseType == config.GetDataBaseType())
        return false;
    // The order counts: disconnect while the configuration still describes the old database, then
    // switch it, then set the login that the new connection needs.
    database.SetConnected(false);
    UseNewDatabase(config, databaseType);
    database.SetUser(MariaServer::user);
    database.SetPassWord(MariaServer::password);
    database.SetConnected(true);
    for (const TVakDataBaseTable &table : *config.GetDataBaseDescription())
        database.CreateTable(table, nullptr);
    return true;
}

// The parameter hides the constant of the same name: for the sample it is catalogue.cvk, not
// project.cvk.
TestCatalogue::TestCatalogue(const QString &source, const QString &projectFile)
{
    StartJava();
    std::filesystem::copy(source.toStdString(), folder.Native().toStdString(),
                          std::filesystem::copy_options::recursive);
    config.SetMainConfigFile(folder.Path(projectFile), true);
    database.SetConfig(&config);
    database.SetConnected(true);
}

void TestCatalogue::AddFilter(const QString &table, const QString &field, const QString &value)
{
    // Several calls add up, each with a criterion of its own, whose single item has the same field
    // as Von and Bis.
    TVakFilterTyp criterion;
    criterion.Filtername = table;
    criterion.Art = fkText;
    criterion.FilterAktiv = true;
    criterion.FilterValue = {value};
    criterion.Filteritems.Add({.Tabelle = table, .Von = field, .Bis = field, .Art = fkText});
    database.GetFilter().Add(criterion);
    database.GetFilter().Defined = true;
}
