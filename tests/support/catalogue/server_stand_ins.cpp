#include "support/catalogue/server_stand_ins.h"

#include "config/program_settings.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/mssql_backend.h"
#include "dbbackends/native_database.h"
#include "dbbackends/oracle_backend.h"
#include "support/catalogue/maria_server.h"

namespace
{
QString GetUrl(const QString &database, const QString &mode)
{
    // DB_CLOSE_DELAY=-1 keeps the database while no connection is open; otherwise it would vanish
    // with the session that prepares it. NON_KEYWORDS allows columns with these names.
    return u"jdbc:h2:mem:%1;MODE=%2;DB_CLOSE_DELAY=-1;NON_KEYWORDS=KEY,VALUE,YEAR,MONTH,DAY,HOUR,USER"_s.arg(database,
                                                                                                             mode);
}

class SqlServerStandIn : public TVakDbsDatabaseADOMSSQL
{
    Address GetAddress() const override
    {
        Address address = TVakDbsDatabaseADOMSSQL::GetAddress();
        // The mode also carries the schema here. UseNewSqlServer connects without it, because the
        // schema does not exist until its first statement has run.
        address.url = GetUrl(address.database, u"MSSQLServer;SCHEMA=DBO"_s);
        return address;
    }
    // H2 has neither the procedures nor brackets in patterns.
    bool GetTableIndexes(const QString &table, QStringList &indexes) override
    {
        // The rows must come sorted by index and position for their columns to be joined in order.
        // H2 keeps unquoted names in capitals, hence upper().
        indexes = JoinIndexColumns(*Session().Select(
            u"select INDEX_NAME, COLUMN_NAME from INFORMATION_SCHEMA.INDEX_COLUMNS where TABLE_NAME = upper(?) order "
            "by INDEX_NAME, ORDINAL_POSITION"_s,
            {table}));
        return true;
    }
    // Goes past the direct base class to the general one. It has to match the escape clause below,
    // so both are overridden together.
    QString EncodeLikeValue(const QString &text) const override { return TVakDbsDataBase::EncodeLikeValue(text); }
    QString GetLikeEscapeClause(const QString &sqlOperator) const override
    {
        return TVakDbsDataBase::GetLikeEscapeClause(sqlOperator);
    }
};

class OracleStandIn : public TVakDbsDatabaseSQLOracleNative
{
    Address GetAddress() const override
    {
        Address address = TVakDbsDatabaseSQLOracleNative::GetAddress();
        address.url = GetUrl(address.database, u"Oracle"_s);
        return address;
    }
    // It has another statement for the owner.
    void PrepareSession(SqlSession &session) override { session.Execute(u"set schema cat"_s); }
};

template <typename StandIn>
QString UseStandIn(TVakConfig &config, const QString &type, const QString &mode,
                   std::initializer_list<QString> dictionary)
{
    static int databases = 0;
    const QString name = type + QString::number(++databases);
    config.Write(Settings::databaseType, type);
    // A reference into the shared table of back ends, so the change holds for all later databases
    // of this type in the program.
    BackEndType &backEnd = GetBackEndTypes().at(type);
    backEnd.create = [] { return std::make_unique<StandIn>(); };
    backEnd.isDriverInstalled = [] { return true; };
    // The first connection creates the database and makes this user its administrator; later ones
    // must give the same name and password.
    TJDBCConnection session(GetUrl(name, mode), MariaServer::user, MariaServer::password);
    for (const QString &sql : dictionary)
        session.Execute(sql);
    return name;
}
} // namespace

void UseNewSqlServer(TVakConfig &config)
{
    // The schemas come first because the following statements create objects in them. The function
    // gives the same version whatever property is asked for, and sys.databases stays empty.
    const QString name = UseStandIn<SqlServerStandIn>(
        config, u"ADOMSSQL"_s, u"MSSQLServer"_s,
        {u"create schema dbo"_s, u"create schema sys"_s,
         u"create alias dbo.serverproperty as 'String version(String name) { return \"15.0.2000.5\"; }'"_s,
         u"create table sys.databases (name varchar, collation_name varchar, snapshot_isolation_state varchar, "
         "snapshot_isolation_state_desc varchar)"_s});
    config.Write(Settings::msSqlServer, u"SRV\\KATALOG,1433"_s);
    config.Write(Settings::msSqlDatabase, name);
}

void UseNewOracle(TVakConfig &config)
{
    // The views give the columns of H2 the names of the Oracle dictionary and translate the types.
    // Whatever is not listed becomes CLOB, so an INTEGER column would be reported as CLOB as well.
    const QString name = UseStandIn<OracleStandIn>(
        config, u"OracleNative"_s, u"Oracle"_s,
        {u"create schema cat"_s, u"create role corvane_vak_user_write"_s, u"create role corvane_vak_user_readonly"_s,
         u"create view cat.all_tab_columns as select TABLE_SCHEMA OWNER, TABLE_NAME, COLUMN_NAME, 'C' CHAR_USED, "
         "CHARACTER_MAXIMUM_LENGTH CHAR_LENGTH, case DATA_TYPE when 'CHARACTER VARYING' then 'VARCHAR2' when 'NUMERIC' "
         "then 'NUMBER' when 'BINARY LARGE OBJECT' then 'BLOB' else 'CLOB' end DATA_TYPE from "
         "INFORMATION_SCHEMA.COLUMNS"_s,
         u"create view cat.all_ind_columns as select TABLE_SCHEMA TABLE_OWNER, TABLE_NAME, INDEX_NAME, COLUMN_NAME, "
         "ORDINAL_POSITION COLUMN_POSITION from INFORMATION_SCHEMA.INDEX_COLUMNS"_s});
    config.Write(Settings::oracleAlias, name);
    // In capitals, because H2 stores the unquoted schema cat as CAT and the views report it as the
    // owner in this form.
    config.Write(Settings::oracleOwner, u"CAT"_s);
}
