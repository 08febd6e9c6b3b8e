#include "db/model/database_types.h"

namespace
{
template <typename Statement>
std::unique_ptr<TVakSqlStatement> Make()
{
    return std::make_unique<Statement>();
}

const DatabaseType databaseTypes[] = {
    {.id = u"H2Database"_s,
     .caption = u"!!H2 Datenbank"_s,
     .dialect = Make<TVakH2DatabaseSqlStatement>,
     .filesKey = u"DATABASE\\H2Database"_s},
    {.id = u"ADOMSSQL"_s, .caption = u"!!Microsoft SQL-Server über ADO"_s, .dialect = Make<TVakMSSQLSqlStatement>},
    {.id = u"OracleNative"_s, .caption = u"!!Oracle SQL Direkt"_s, .dialect = Make<TVakOracleSqlStatement>},
    {.id = u"MySQLNative"_s,
     .caption = u"!!MySQL Direkt"_s,
     .dialect = Make<TVakMYSQLSqlStatement>,
     .unicodeDialect = Make<TVakMySQLUniSqlStatement>},
    {.id = u"ADSTABLE"_s, .dialect = Make<TVakADSSqlStatement>, .filesKey = u"DATABASE\\AdsTable"_s},
};
} // namespace

std::span<const DatabaseType> AllDatabaseTypes()
{
    return databaseTypes;
}

const DatabaseType *FindDatabaseType(const QString &id)
{
    const auto found = std::find_if(std::begin(databaseTypes), std::end(databaseTypes),
                                    [&](const DatabaseType &type) { return type.id == id; });
    return found == std::end(databaseTypes) ? nullptr : found;
}

TVakSqlStatementClass GetSqlStatementClass(const QString &databaseType, bool unicode)
{
    const DatabaseType *type = FindDatabaseType(databaseType);
    if (!type)
        return nullptr;
    return unicode && type->unicodeDialect ? type->unicodeDialect : type->dialect;
}
