#pragma once

#include "ui/config_list_editor.h"

// Settings that copy values of KATALOG into fields of STRUKT.
class TDBMappingConfiguration : public TConfigItem
{
public:
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetCellText(int column, const QString &language) const override;
    void Assign(const TConfigItem &source) override;

    QString OrgDBField; // without their tables
    QString DestDBField;
    EditCharCase CharCase = ecUpperCase; // of the copied value
};

class TDBMappingConfigurationList : public TConfigList
{
public:
    bool EditItem(TConfigItem &item, TVakForm &owner) override;
    const TDBMappingConfiguration &GetMapping(int index) const
    {
        return static_cast<const TDBMappingConfiguration &>(GetItem(index));
    }

protected:
    std::unique_ptr<TConfigItem> NewItem() const override { return std::make_unique<TDBMappingConfiguration>(); }
};
