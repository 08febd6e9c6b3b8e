#pragma once

#include "base/exceptions.h"

class IVakConfigNat;

// What the users of a catalogue enter and choose lies in a folder of its own in their documents: settings, the baskets
// and notes of a medium that cannot be written, and its updates.
namespace UserFolder
{
inline const QString settingsFile = u"KymUser.cfg"_s;
inline const QString authorFile = u"Author.cfg"_s; // the languages of who writes it
inline const QString dataFolder = u"Data"_s;
inline const QString updatesFolder = u"Import"_s;
// Below that of a catalogue: what was found in two places. It is joined with the rest when the catalogue is opened.
inline const QString second = u"Second"_s;

// Its name. Media that name no identifier are told apart by their maker and their contents.
QString GetName(IVakConfigNat &config);
// Takes over what users have in another folder, but for what is there already. Database and settings then go to
// "Second". Raises CVException when something stays behind.
void TakeOver(const QString &from, const QString &to,
              const QStringList &names = {dataFolder, settingsFile, updatesFolder});
// Before, media without an identifier shared one folder. The first that needs a file or folder of there gets it.
void TakeOverCommon(IVakConfigNat &config, const QString &name);

// The sample catalogue, whose settings lie beside it.
QString GetSampleFolder();
bool IsSample(const QString &projectFile);
// Earlier versions took the folder around the sample for that of all media that began as copies of it. What users have
// there goes to its place. Raises CVException when something stays behind; the next call then goes on. isAboutToGo:
// also when the settings of the program, which tell of it, were lost.
void LeaveSampleFolder(bool isAboutToGo = false);
} // namespace UserFolder
