#pragma once

#include "base/host_services.h"
#include "db/field_types.h"
#include "db/record_filter.h"
#include "ui/vak_form.h"

#include "support/catalogue/test_catalogue.h"

// Takes the commands to the host's window while it lives.
class HostLog
{
public:
    explicit HostLog(QStringList &commands)
    {
        auto services = std::make_unique<Services>(commands);
        m_services = services.get();
        m_services->former = HostServices::Install(std::move(services));
    }
    ~HostLog() { HostServices::Install(std::move(m_services->former)); }
    HostLog(const HostLog &) = delete;
    HostLog &operator=(const HostLog &) = delete;

    void SetTextList(const QString &name, const QStringList &list) const { m_services->textLists.insert(name, list); }

private:
    struct Services : HostServices {
        explicit Services(QStringList &commands) : commands(commands) {}
        JNIEnv_ *GetJniEnv() override { return former->GetJniEnv(); }
        bool SendCommand(const QStringList &command, bool) override
        {
            commands << command.join(u'\t');
            return true;
        }
        QStringList GetHostTextList(const QString &name) override { return textLists.value(name); }

        QStringList &commands;
        QHash<QString, QStringList> textLists;
        std::unique_ptr<HostServices> former;
    };
    Services *m_services;
};

// The sample catalogue with a form that owns those of the test, as the program's main window does.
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
        // As the host does it.
        database.OnFilterChanged = [this](TVakDbsBase &) { database.GetFilter().LoadFromConfig(config, nullptr); };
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
    // Shows only rows whose field has the value or none.
    void AddFilter(const QString &table, const QString &field, const QString &value)
    {
        TVakFilterTyp criterion;
        criterion.Filtername = table;
        criterion.Art = fkText;
        criterion.FilterAktiv = true;
        criterion.FilterValue = {value};
        criterion.Filteritems.Add({.Tabelle = table, .Von = field, .Bis = field, .Art = fkText});
        database.GetFilter().Add(criterion);
    }

    SampleCatalogue catalogue;
    TVakConfig &config = catalogue.config;
    TVakDbs &database = catalogue.database;
    TVisObject vis;
    TVakForm owner;
};
