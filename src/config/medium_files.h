#pragma once

#include "base/run_report.h"
#include "config/config_native.h"

// Where updates may write: into the folder of the catalogue's project file, and nowhere else. The settings of a medium,
// and links in it, can name any other place. Whatever an update writes asks first.
class UpdatePlaces
{
public:
    // Authors have their data and documents where they like; nothing is forbidden there.
    explicit UpdatePlaces(IVakConfigNat &config);

    // Raises CVException for a place outside, for hidden files that are no documents, and for all places when the
    // catalogue lies among the files of the user's home folder.
    void Check(const QString &target) const;
    // The same for all files below a folder that are to be copied into another.
    void CheckFiles(const QString &source, const QString &target) const;

private:
    QString m_folder; // these are native, without links; empty: all is allowed
    QString m_documents;
    bool m_isHome = false;
};

// What a medium gets of the files that the settings name.

// Keeps the delivered state of a subtree below "USER\CDORG", in place of the one kept before. Always true.
bool CopyToCDOrigin(IVakConfigNat &config, const QString &key);

// Copies the file named at key into a folder of the medium and names the copy in its configuration. False when there is
// a file name but no copy, with a message.
bool CopyLogoToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, const QString &key, RunReport &report,
                     const QString &targetDir, const QString &folder = u"Logo"_s);
// The same for all help files, into the folder "Help".
void CopyHelpFilesToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, RunReport &report,
                          const QString &targetDir);
// Copies the viewer's logos that exist. targetConfig may be null.
void CopyLogosToMedia(IVakConfigNat &config, IVakConfigNat *targetConfig, const QString &targetDir);
