#pragma once

#include "db/model/versioned_key.h"
#include "db/plugin_filter.h"

#include <map>
#include <set>

class TVakDbs;
class TVisObject;

// What the customer prints beside the fields of the database: the series of a machine, the plant that builds it with
// its logo, and the language. Values come from the assembly that a page shows and from those above it.
class CustomerPrintFields
{
public:
    CustomerPrintFields(TVakDbs &dbs, TVisObject &visObject) : m_dbs(dbs), m_visObject(visObject) {}
    ~CustomerPrintFields() { Clear(); }
    CustomerPrintFields(const CustomerPrintFields &) = delete;
    CustomerPrintFields &operator=(const CustomerPrintFields &) = delete;

    static const std::vector<TPluginPrintFieldDef> Fields;

    // Empty for fields that are none of these. Pictures are files that stay until Clear.
    QString GetValue(const PluginFieldRequest &request);
    void Clear(); // when a print has ended

    TVakDbs &GetDbs() const { return m_dbs; }

private:
    TVakRecords ReadUses(const VersionedKey &assembly) const;
    QString GetText(const PluginFieldRequest &request);
    QString FindPlant(const VersionedKey &assembly, std::set<VersionedKey> &visited) const;
    QString GetPlant(const VersionedKey &assembly);
    QString GetLogo(const VersionedKey &assembly);
    QString ReadLogo(const QString &plant);
    QString FindSeriesValue(const QString &field, const VersionedKey &assembly, const QString &language,
                            std::set<VersionedKey> &visited);

    TVakDbs &m_dbs;
    TVisObject &m_visObject;
    std::map<VersionedKey, QString> m_plants; // by assembly
    std::map<QString, QString> m_logos;       // by plant
    QStringList m_tempFiles;
};

// The customer's part in printing and in the creation of media.
class TBrannokApiWrapper : public TBaseFilterWrapper
{
public:
    // The fields live longer.
    explicit TBrannokApiWrapper(CustomerPrintFields &fields) : m_fields(fields) {}

    int GetTableCount(int plugin) override { return int(CustomerPrintFields::Fields.size()); }
    bool IsTableAvailable(int plugin, int fieldIndex, int usage, int fieldType, int configKind) override;
    TPluginPrintFieldDef GetTableInfo(int plugin, int fieldIndex, const QString &language) override;
    QString GetFieldValue(int plugin, const PluginFieldRequest &request) override { return m_fields.GetValue(request); }
    void PrintDataDestroyed() override { m_fields.Clear(); }
    bool CopyPluginDataToCD(const QString &targetFolder, QStringList &messages) override;
    QString GetHeaderText(const HeaderTextRequest &request) override;
    void AdjustPrintLanguages(QStringList &languages) override;

private:
    CustomerPrintFields &m_fields;
};
