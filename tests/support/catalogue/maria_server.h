#pragma once

#include "config/config_facade.h"

#include <QProcess>
#include <QTemporaryDir>

// A MariaDB server of this test program, in a temporary folder. It begins with the first test that needs it and ends
// with the program.
class MariaServer
{
public:
    static MariaServer &Get();

    inline static const QString user = u"katalog"_s;
    inline static const QString password = u"geheim '€"_s;

    int Port() const { return m_port; }
    // Lets the configuration name a new, empty database and returns its name.
    QString UseNewDatabase(TVakConfig &config);
    // At once, as when the computer fails; the data stay.
    void Kill();
    void Start();

private:
    MariaServer();
    ~MariaServer() { Kill(); }

    QTemporaryDir m_folder;
    QProcess m_process;
    int m_port = 0;
    int m_databases = 0;
};
