#pragma once

#include <QString>

// The English names of the catalogue's tables and fields, such as "TableModuleStruct" for KATALOG. Letter case does not
// matter. What has none keeps its physical name.
QString GetTableDisplayAlias(const QString &table);
QString GetFieldDisplayAlias(const QString &table, const QString &field);
