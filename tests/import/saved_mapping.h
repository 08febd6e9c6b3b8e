#pragma once

#include "import/column_mapping.h"

#include "config/config_facade.h"

// Stores for an import which field each column of its files fills; "TABLE.FIELD" is one of the database.
inline void SaveMapping(TVakConfig &config, const QString &key, const QStringList &fields)
{
    TExcelUmsetzListe mapping;
    for (const QString &field : fields) {
        TExcelUmsetzFeld column;
        if (field.contains(u'.'))
            column.DatabaseFields = {{field, {}}};
        else if (!field.isEmpty())
            column.SystemFields = {field};
        mapping.Columns.push_back(column);
    }
    mapping.SaveToConfig(config, key + "\\Felder"_L1);
}
