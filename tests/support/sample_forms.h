/*
 * Lets forms be tested without a host program. HostLog registers a HostWindow as MAINWINDOW and
 * installs host services that pass requests for Java on to the former ones and answer text lists
 * from a table; its destructor undoes both. SampleForms connects the sample catalogue with the
 * main window and reloads the filter from the configuration at each notice of a change.
 */
#pragma once

#include "db/field_types.h"
#include "db/record_filter.h"
#include "hostlink/main_window.h"

#include "support/catalogue/test_catalogue.h"
#include "support/host_window.h"

// Takes the commands to the host's window while it lives, and answers for the host.
class HostLog
{
public:
    explicit HostLog(QStringList &commands) : m_window(commands)
    {
        GetHostLink().windows.insert(u"MAINWINDOW"_s, &m_window);
        auto services = std::make_unique<Services>();
        // Install takes over the object, so a plain pointer is kept to reach it later. The former
        // services are known only when Install returns them, hence they are stored afterwards.
        m_services = services.get();
        m_services->former = HostServices::Install(std::move(services));
    }
    ~HostLog()
    {
        // Install hands back the Services object, which dies with the unused result; m_services
        // must not be used after this.
        HostServices::Install(std::move(m_services->former));
        GetHostLink().windows.remove(u"MAINWINDOW"_s);
    }
    HostLog(const HostLog &) = delete;
    HostLog &operator=(const HostLog &) = delete;

    void SetTextList(const QString &name, const QStringList &list) const { m_services->textLists.insert(name, list); }

private:
    struct Services : HostServices {
        JNIEnv_ *GetJniEnv() override { return former->GetJniEnv(); }
        // A name that was not set gives an empty list.
        QStringList GetHostTextList(const QString &name) override { return textLists.value(name); }

        QHash<QString, QStringList> textLists;
        std::unique_ptr<HostServices> former;
    };
    HostWindow m_window;
    Services *m_services;
};

// The sample catalogue with the main window that owns the forms of the test.
class SampleForms : public testing::Test
{
protected:
    SampleForms()
    {
        for (const auto key : {"ViewerSprache"_L1, "DataBaseSprache"_L1, "DokuSprache"_L1})
            config.WriteString("USER\\"_L1 + key, u"DE"_s);
        vis.Init(&config, &database);
        owner.SetConfig(&config);
        owner.SetDbs(&database);
        owner.SetVisObject(&vis);
        owner.InstallAppEvents(false);
        // As the host does it.
        database.OnFilterChanged = [this](TVakDbsBase &) { database.GetFilter().LoadFromConfig(config, nullptr); };
        // Comes after the handler is set, so that the filter is loaded once at the start.
        database.NotifyFilterChanged();
    }

    void Insert(const QString &table, const TVakRecord &record) { database.InsertRecord(table, record, nullptr); }
    // The first column of all rows.
    QStringList Select(const QString &sql)
    {
        QStringList values;
        for (const OpenQuery query(database, database.CreateAbfrageSqlString(sql, {}, {})); !database.IsEof(query);
             database.NextRecord(query))
            values << database.GetFieldValueByIndex(query, 0);
        return values;
    }
    void AddFilter(const QString &table, const QString &field, const QString &value)
    {
        catalogue.AddFilter(table, field, value);
    }

    // Must stay the first member: config and database refer into it, and vis and owner, which hold
    // pointers to both, are destroyed before it.
    SampleCatalogue catalogue;
    TVakConfig &config = catalogue.config;
    TVakDbs &database = catalogue.database;
    TVisObject vis;
    TFormDllMainWindow owner;
};
