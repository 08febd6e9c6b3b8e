#pragma once

#include "config/config_facade.h"

// Copies a value of an assembly's row in KATALOG into a field of its entry in STRUKT. A setting.
struct DbFieldMapping {
    QString OrgDBField; // without their tables
    QString DestDBField;
    EditCharCase CharCase = ecUpperCase; // of the copied value

    void LoadFromConfig(TVakConfig &config, const QString &key);
    void SaveToConfig(TVakConfig &config, const QString &key) const;
};

// The list below the key.
std::vector<DbFieldMapping> ReadFieldMappings(TVakConfig &config, const QString &key);
