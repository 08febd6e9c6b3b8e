#pragma once

#include "config/config_facade.h"
#include "db/model/versioned_key.h"

class TVakDbs;

// One way of printing that the viewer offers for an assembly.
struct TViewerPrintConfigElem {
    TVakMultiSprache Desc;  // as people see it
    QString Config;         // the print configuration's name
    int LangOpt = 0;        // how many languages the user can choose
    QString ControlFile;    // gives values to the print
    QStringList ModulTypes; // of the assemblies it is for; empty: all

    QString GetModulTypesText() const;
    bool IsActiveForType(const QString &type) const { return ModulTypes.isEmpty() || ModulTypes.contains(type); }
};

class TViewerPrintConfig
{
public:
    std::vector<TViewerPrintConfigElem> Items;

    void LoadFromConfig(TVakConfig &config);
    void SaveToConfig(TVakConfig &config) const;
};

bool HasViewerPrintConfigForModule(const VersionedKey &assembly, TVakDbs &database);
