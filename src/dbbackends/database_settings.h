#pragma once

#include "config/setting.h"

// The settings of the databases. Each type has its own section: see TVakDbsDataBase::GetConfigSection.
namespace Settings
{
// Of every section. 0: any number.
inline const Setting<int> maxTransactionRows{u"MaxTransactionRows"_s, 0};

inline const Setting<FilePath> h2DataFolder{u"DATABASE\\H2Database\\Verzeichnis\\Data"_s, u"Data"_s};
inline const Setting<FilePath> h2LocalFolder{u"DATABASE\\H2Database\\Verzeichnis\\Local"_s};
inline const Setting<bool> h2OnServer{u"DATABASE\\H2Database\\ServerMode"_s, false};
inline const Setting<QString> h2Server{u"DATABASE\\H2Database\\Server"_s};
inline const Setting<int> h2Port{u"DATABASE\\H2Database\\Port"_s, 9299};
inline const Setting<QString> h2ServerDatabase{u"DATABASE\\H2Database\\ServerPath"_s};
} // namespace Settings
