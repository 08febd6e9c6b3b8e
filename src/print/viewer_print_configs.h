#pragma once

#include "base/containers.h"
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
    bool IsEqual(const TViewerPrintConfigElem &other) const;
    bool IsActiveForType(const QString &type) const { return ModulTypes.isEmpty() || ModulTypes.contains(type); }
};

class TViewerPrintConfig
{
public:
    std::vector<TViewerPrintConfigElem> Items;

    bool IsEqual(const TViewerPrintConfig &other) const;
    void LoadFromConfig(TVakConfig &config);
    void SaveToConfig(TVakConfig &config) const;
};

// The values of a control file by "SECTION/KEY", files among them with their full names. Empty without the file.
TMapStrToStr ReadControlFileValues(const QString &controlFile);

// Puts what the viewer needs for printing into a catalogue's copy, the project file "Vak.cvk" in that folder: the
// offers, the print configurations that they use, and the files of both. problems tell of files that are missing.
// Other failures are shown, and the answer is false.
bool CopyViewerPrintConfigurations(const QString &targetFolder, TVakConfig &config, QStringList &problems);

bool HasViewerPrintConfigForModule(const VersionedKey &assembly, TVakDbs &database);
