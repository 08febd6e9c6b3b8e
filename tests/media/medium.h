/*
 * Opens Vak.cvk in a folder as long as the object lives; config comes first because database
 * points to it.
 */
#pragma once

#include "dbbackends/native_database.h"

// A finished medium, open for its users.
class Medium
{
public:
    explicit Medium(const QString &folder)
    {
        config.SetMainConfigFile(folder + u"\\Vak.cvk"_s, true);
        database.SetConfig(&config);
        database.SetConnected(true);
    }
    ~Medium() { database.SetConnected(false); }

    TVakConfigExe config;
    TVakDbsExe database;
};
