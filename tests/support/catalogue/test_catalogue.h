#pragma once

#include "dbbackends/native_database.h"
#include "support/stored_temp_dir.h"

// A catalogue for one test: a connected database with all built-in tables, empty, and its configuration, in a temporary
// folder. Starts Java where that is not done yet.
class TestCatalogue
{
public:
    // In files of H2, or in the type of database that the environment names in TEST_DATABASE: so the tests of most
    // folders can be run on MariaDB ("MySQLNative"). Those that look at files of H2 fail there.
    TestCatalogue();
    // In a database of this type.
    explicit TestCatalogue(const QString &databaseType);

    // Shows only rows whose field has the value or none.
    void AddFilter(const QString &table, const QString &field, const QString &value);

    StoredTempDir folder;
    TVakConfigExe config;
    TVakDbsExe database;

protected:
    // With a copy of the catalogue in a native folder.
    TestCatalogue(const QString &source, const QString &projectFile);
    // A new database with empty tables; false when the type is none or that which it has.
    bool MoveTo(const QString &databaseType);
};

// The same with the sample catalogue in it.
class SampleCatalogue : public TestCatalogue
{
public:
    SampleCatalogue();
    explicit SampleCatalogue(const QString &databaseType);
};
