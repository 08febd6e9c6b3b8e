#include "support/catalogue/test_catalogue.h"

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
    if (QFile::exists(folder.Native(dataFolder)))
        return folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(projectFile), true);
    TVakDbsExe database;
    database.SetConfig(&config);
    database.SetConnected(true);
    database.StartTransaction();
    for (const TVakDataBaseTable &table : *config.GetDataBaseDescription())
        database.CreateTable(table, nullptr);
    database.CommitTransaction();
    database.SetConnected(false);
    return folder;
}
} // namespace

TestCatalogue::TestCatalogue()
{
    StartJava();
    std::filesystem::copy(EmptyDatabase().Native(dataFolder).toStdString(), folder.Native(dataFolder).toStdString());
    config.SetMainConfigFile(folder.Path(projectFile), true);
    database.SetConfig(&config);
    database.SetConnected(true);
}
