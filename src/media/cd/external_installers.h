#pragma once

#include "config/config_facade.h"
#include "db/model/multi_language_text.h"

// A program that the installer of a medium runs before or after its own work, such as a driver or a runtime. Kept as
// "INSTALL\ExtInstaller\Install" with a number from 0; the installer reads it there.
class TVakExtInstall
{
public:
    // The installer puts them together; here they are only kept.
    struct Param {
        QString value;
        QString variable;
        QString postValue;
        QString condition;

        bool operator==(const Param &) const = default;
    };

    bool NeedAdmin = false;
    QString NeedIEVer;
    QString NeedJavaVer;
    QString NeedDotNetVer;
    QString NeedBSVer;
    QString InstallExe;       // with its folder
    QString StoredInstallExe; // as it stood in the settings
    TVakMultiSprache InstName;
    bool NoSkip = false;
    bool NeedReboot = false;
    bool CopyInstToTemp = false;

    // Returns its index.
    int AddParam(const Param &param);
    void ClearParams() { m_params.clear(); }
    int ParamCount() const { return int(m_params.size()); }
    bool GetParam(int index, Param &param) const;

    // False, and nothing but the parameters changes, when there is none of that number.
    bool LoadFromConfig(TVakConfig &config, int number);
    void SaveToConfig(TVakConfig &config, int number) const;

private:
    QList<Param> m_params;
};

class TVakExtInstList
{
public:
    void Add(TVakExtInstall entry) { m_entries.push_back(std::move(entry)); }
    void Clear() { m_entries.clear(); }
    void Delete(int index);
    int Count() const { return int(m_entries.size()); }
    // Null for an index that does not exist.
    TVakExtInstall *Items(int index);

    void LoadFromConfig(TVakConfig &config);
    // Replaces the stored list.
    void SaveToConfig(TVakConfig &config) const;

private:
    std::vector<TVakExtInstall> m_entries;
};
