#pragma once

#include "base/logged_run.h"
#include "catalog/viewer_start.h"
#include "config/medium_identity.h"
#include "media/cd/export_types.h"

// What an author orders: a medium of one kind with a part of the catalogue. The wizard or an automation command fills
// it, and TVakStandardCDCreator carries it out. File names have the stored form.
struct MediaOrder {
    int exportType = 0; // see ExportTypes()
    QString variant;    // of the configuration; empty: the standard one
    QString targetFolder;

    // What is on the medium, and where it starts: nodes of the navigation structure or, without any, what the start
    // point opens.
    QList<VersionedKey> nodes;
    TVakViewerStartPoint start;

    // The programs that the kind of medium carries; the other one does not matter.
    QString cdViewer;
    QString tabletViewer;
    QString tabletVariant; // empty: tablets get the same one

    QString identifier;          // empty: none
    QStringList auxIdentifiers;  // lines that the viewer shows with it
    QString password;            // for data and documents; empty: everybody can read them
    bool allMaterials = false;   // also parts that no assembly contains
    bool updateFullText = false; // index the documents that are newer than their entry
    bool withoutPrices = false;  // also where the catalogue shows them
    bool convertDrawings = true; // beforehand, for tablets
    bool withInstallers = true;  // the programs that its installer runs
    bool deletesFormer = false;  // before the new one is made, where there is no room for both
    RunLog log;

    const TMakeCDExportTypesDef &GetType() const { return ExportTypes().at(exportType); }
};

namespace Settings
{
// What the author chose last for one kind of medium: they lie below its settings key, in the variant.
inline const Setting<FilePath> mediaFolder{u"Pfad"_s};
inline const Setting<bool> mediaAllMaterials{u"CopyCompleteMat"_s, false};
inline const Setting<bool> mediaUpdateFullText{u"UpdateVolltext"_s, false};
inline const Setting<bool> mediaWithoutPrices{u"CopyPreise"_s, false}; // whatever the key says
inline const Setting<bool> mediaHasPassword{u"UseEncryption"_s, false};
inline const Setting<bool> mediaConvertDrawings{u"TabletImagesPreConvert"_s, true};
inline const Setting<bool> mediaHasLog{u"WriteLog"_s, false};
inline const Setting<FilePath> mediaLog{u"LogDateiName"_s}; // empty: the one of the kind of medium

// For all kinds. The viewers are read with GetViewerProgramMode.
inline const Setting<FilePath> cdViewerProgram{u"INSTALL\\APPEXENAME"_s}; // what the installer installs
inline const Setting<FilePath> tabletViewerProgram{u"INSTALL\\APPTABLETEXENAME"_s};
inline const QString cdViewerKey = u"PELMAR\\ViewerVerzeichnis"_s;
inline const QString tabletViewerKey = u"PELMAR\\TabletViewerVerzeichnis"_s;
// The project file of the medium that updates are for.
inline const Setting<FilePath> updateReference{u"PELMAR\\Update\\CompareCVK"_s};
} // namespace Settings

// Whether media can have prices at all.
bool IsPriceExportActive(TVakConfig &config, const QString &variant);
// Whether this one gets them.
inline bool HasPrices(const MediaOrder &order, TVakConfig &config)
{
    return !order.withoutPrices && IsPriceExportActive(config, order.variant);
}

// As automation gives them: two lists separated by tabs, of which the second can be shorter.
QList<VersionedKey> ReadNodeList(const QString &nodes, const QString &versions);

// The order that the settings describe, with what the author chose last.
MediaOrder LoadMediaOrder(TVakConfig &config, int exportType, const QString &variant);
// Keeps them for the next time, but for where the catalogue starts and which viewers it gets: they have panels.
void SaveMediaOrder(const MediaOrder &order, TVakConfig &config);
// The log file that was chosen for a kind of medium, or its usual one.
QString ReadMediaLogFile(TVakConfig &config, int exportType);
// Older catalogues have it readable; it is then encrypted.
QString ReadMediaPassword(TVakConfig &config, int exportType);

// The folders that are the medium's alone, as "\\Data".
QStringList ListMediumParts(const MediaOrder &order);
// Why the medium cannot be made in its folder, for the user; empty when it can. It must be neither that of the
// catalogue nor that of a viewer, or their files would be overwritten, and it replaces nothing but a former medium.
QString FindFolderProblem(const MediaOrder &order, TVakConfig &config);
// Or why the catalogue's tables do not fit into the medium's database.
QString FindIndexProblem(const MediaOrder &order, TVakConfig &config);
// Whether the folder holds a viewer already, so that the author must agree to its being replaced.
bool ExportExists(const MediaOrder &order);
