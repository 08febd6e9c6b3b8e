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
} // namespace Settings
