#pragma once

#include "base/exceptions.h"

class IVakConfigNat;

// What the users of a catalogue enter and choose lies in a folder of its own in their documents: settings, and the
// baskets, quotations and notes of what cannot be written.
//
// Earlier versions had other places for it. When a catalogue is opened, they are taken over as copies: nothing there is
// moved or changed, so whatever fails is tried again, and an earlier version can go on with what it had. A copy of each
// place tells the next time what has come there since.
namespace UserFolder
{
inline const QString settingsFile = u"KymUser.cfg"_s;
inline const QString authorFile = u"Author.cfg"_s; // the languages of who writes it
inline const QString dataFolder = u"Data"_s;
inline const QString databaseFile = u"TSLocal.mv.db"_s; // in the folder for data

// Its name. For media that name no identifier, their maker and the name of their program stand for it.
QString GetName(IVakConfigNat &config);
// Whether it was made from a catalogue, for others. All editions of a medium have one place for what is entered while
// they cannot be written.
bool IsMedium(IVakConfigNat &config);
// That place, below the folder of the catalogue. What is no medium gets back what was entered there, so each such
// catalogue has a place of its own.
QString GetPlaceOfEntries(IVakConfigNat &config, const QString &folder);

// Where earlier versions kept what lies in this folder now, the place that was used last first.
QStringList GetFormerPlaces(IVakConfigNat &config, const QString &folder);
// In the folder: where the copy of a place lies.
QString GetCopyOfPlace(const QString &folder, const QString &place);
// Copies a file from the first of these places that has it, unless it is there already.
void CopyFormerFile(IVakConfigNat &config, const QString &folder, const QString &name);

// The sample catalogue, whose settings lie beside it.
QString GetSampleFolder();
bool IsSample(const QString &projectFile);
// Some of the former places lie in its folder. To be called before a new one takes its place.
void KeepFormerPlaces(const QString &sample, const QString &newSample);
// Whether the program itself has its files there, or had them when the user's home folder had another name. An earlier
// version named that folder as the one that the user has chosen for his documents.
bool IsFolderOfProgram(const QString &folder);
} // namespace UserFolder
