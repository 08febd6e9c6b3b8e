#pragma once

#include "config/program_settings.h"
#include "db/block_reader.h"
#include "media/copy/catalogue_copy.h"
#include "support/catalogue/test_catalogue.h"

// A new catalogue with the settings of another, and no database yet.
class CopyTarget
{
public:
    explicit CopyTarget(TestCatalogue &source) : target(config)
    {
        const QString file = folder.Path(u"copy.cvk"_s);
        QFile::copy(PathMap::ToNative(source.config.GetMainConfigFile()), PathMap::ToNative(file));
        config.SetMainConfigFile(file, true);
        config.Write(Settings::databaseType, Settings::databaseType.defaultValue); // files, wherever the source lies
    }

    // The copy, open for reading.
    TVakDbs &Open()
    {
        target.GetDatabase().SetConnected(true);
        return target.GetDatabase();
    }

    StoredTempDir folder;
    TVakConfigExe config;
    TVakCopyToDb target;
};

// The target of an update that only notes what it gets: "TABLE UPD key", with the values of the fields that identify a
// row.
class NotedUpdate : public IVakDbCopy
{
public:
    explicit NotedUpdate(TestCatalogue &source) : m_config(source.config) {}

    TVakConfig &GetConfig() override { return m_config; }
    bool CreateDatabase() override { return true; }
    void Close() override { rows.sort(); }
    bool StoresBlobsInRecord() const override { return true; }
    void InsertRecord(const QString &table, const TVakRecord &record) override
    {
        const QStringList keyFields = m_config.GetDataBaseDescription()->GetPrimaryKeyFields(table);
        rows << table + u' ' + record.Value(u"T_STAMP"_s) + u' ' + record.GetValueList(keyFields).join(u',');
    }
    QString GetDatabaseDirectory() override { return folder.Path(); }

    StoredTempDir folder;
    QStringList rows;

private:
    TVakConfig &m_config;
};
