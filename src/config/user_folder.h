#pragma once

#include <QString>

class IVakConfigNat;

// What the users of a catalogue enter and choose lies in a folder of its own in their documents: settings, and the
// baskets, quotations and notes of what they cannot write.
namespace UserFolder
{
inline const QString settingsFile = QStringLiteral("KymUser.cfg");
inline const QString sharedEntries = QStringLiteral("\\Entries"); // in a medium that they can write, for all of them
inline const QString authorFile = QStringLiteral("Author.cfg");   // the languages of who writes it

// Its name. For media that name no identifier, their maker and the name of their program stand for it.
QString GetName(IVakConfigNat &config);
// Whether it was made from a catalogue, for others.
bool IsMedium(IVakConfigNat &config);

// The sample catalogue, whose settings lie beside it.
QString GetSampleFolder();
bool IsSample(const QString &projectFile);
} // namespace UserFolder
