/*
 * Joins the plain field mapping with the generic configuration list, so that mappings can be
 * loaded, saved, shown and edited as its entries.
 */
#pragma once

#include "ui/config_list_editor.h"

#include "db/field_mapping.h"

class TDBMappingConfiguration : public TConfigItem, public DbFieldMapping
{
public:
    void LoadFromConfig(TVakConfig &config, const QString &key) override
    {
        /* The call has to name its class: unqualified, it would be this override calling itself. */
        DbFieldMapping::LoadFromConfig(config, key);
    }
    void SaveToConfig(TVakConfig &config, const QString &key) const override
    {
        DbFieldMapping::SaveToConfig(config, key);
    }
    QString GetCellText(int column, const QString &language) const override;
    void Assign(const TConfigItem &source) override;
};

class TDBMappingConfigurationList : public TConfigList
{
public:
    bool EditItem(TConfigItem &item, TVakForm &owner) override;
    const TDBMappingConfiguration &GetMapping(int index) const
    {
        /* The unchecked cast holds as long as NewItem creates this type. */
        return static_cast<const TDBMappingConfiguration &>(GetItem(index));
    }

protected:
    std::unique_ptr<TConfigItem> NewItem() const override { return std::make_unique<TDBMappingConfiguration>(); }
};
