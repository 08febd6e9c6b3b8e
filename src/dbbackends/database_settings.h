#pragma once

#include "config/setting.h"

// The settings of the databases. Each type has its own section: see TVakDbsDataBase::GetConfigSection.
namespace Settings
{
// Of every section. 0: any number.
inline const Setting<int> maxTransactionRows{u"MaxTransactionRows"_s, 0};
// The name of a TCVPersistStringType. Of the sections of servers; where the tables hold wide text it says nothing.
inline const Setting<QString> persistStringType{u"PersistStringType"_s};

inline const Setting<FilePath> h2DataFolder{u"DATABASE\\H2Database\\Verzeichnis\\Data"_s, u"Data"_s};
inline const Setting<FilePath> h2LocalFolder{u"DATABASE\\H2Database\\Verzeichnis\\Local"_s};
inline const Setting<bool> h2OnServer{u"DATABASE\\H2Database\\ServerMode"_s, false};
inline const Setting<QString> h2Server{u"DATABASE\\H2Database\\Server"_s};
inline const Setting<int> h2Port{u"DATABASE\\H2Database\\Port"_s, 9299};
inline const Setting<QString> h2ServerDatabase{u"DATABASE\\H2Database\\ServerPath"_s};

inline const Setting<QString> mySqlHost{u"DATABASE\\MySQLNative\\Host"_s};
inline const Setting<int> mySqlPort{u"DATABASE\\MySQLNative\\Port"_s, 3306};
inline const Setting<QString> mySqlDatabase{u"DATABASE\\MySQLNative\\Database"_s};
// Tables are made so that they take part in transactions, whatever the server does by itself.
inline const Setting<bool> mySqlTransactions{u"DATABASE\\MySQLNative\\SupportTransactions"_s, false};

inline const Setting<QString> msSqlServer{u"DATABASE\\ADOMSSQL\\DataSource"_s}; // name\instance,port
inline const Setting<QString> msSqlDatabase{u"DATABASE\\ADOMSSQL\\InitialCatalog"_s};
inline const Setting<QString> msSqlNetwork{u"DATABASE\\ADOMSSQL\\NetworkLibrary"_s}; // empty: as the server likes
inline const Setting<bool> msSqlSystemLogin{u"DATABASE\\ADOMSSQL\\UseNTSecurity"_s, false};
inline const Setting<bool> msSqlSnapshots{u"DATABASE\\ADOMSSQL\\UseSnapShotIsolation"_s, false};
// There is one driver here; it is kept for programs that have a choice.
inline const Setting<bool> msSqlNativeClient{u"DATABASE\\ADOMSSQL\\UseNativeClient"_s, false};
inline const Setting<bool> msSqlMaxTypes{u"DATABASE\\ADOMSSQL\\UseNVarcharMax"_s, false};

inline const Setting<QString> oracleAlias{u"DATABASE\\OracleNative\\Alias"_s}; // an entry of tnsnames.ora
inline const Setting<QString> oracleOwner{u"DATABASE\\OracleNative\\TableSpace"_s, u"SYSTEM"_s}; // of the tables
inline const Setting<bool> oracleInsertsForUpdate{u"DATABASE\\OracleNative\\SpecialUpdateMode"_s, false};
inline const Setting<bool> oracleClobs{u"DATABASE\\OracleNative\\UseCLob"_s, false};
inline const Setting<QStringList> oracleInitStatements{u"DATABASE\\OracleNative\\SessionInitStatements"_s};
} // namespace Settings
