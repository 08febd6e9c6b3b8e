#pragma once

#include <QString>

class TVakConfigXMLFast;

// What passes between the settings that a catalogue brings and the file in which its user has his own. All change the
// user's file; callers open its cache.
namespace UserSettings
{
inline const QString downloadKey = QStringLiteral("USER\\Update\\Download");

// Of the criteria: what the catalogue decides, not the user.
void CopySerialNumberFilters(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user);
// Where updates come from, but for the proxy, which is the user's.
void CopyDownload(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user);

// What the maker has changed since the last call: the address for updates, and where the user has none of his own, that
// for orders, countries, currencies and taxes.
void TakeOverChanges(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user);
// The user has all that the catalogue brings.
void RememberCatalogue(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user);
// Whether a path below "USER" is a part of a country or an address. Those of two make no sense together.
bool IsPartOfEntry(const QString &path);

// What people enter for themselves: sender with customer number, country and currency of the prices, languages. From
// the settings of another catalogue, where they differ from what that one brings, and as far as this one knows them.
// True when a language was among them.
bool TakeOverPersonal(TVakConfigXMLFast &other, TVakConfigXMLFast &otherUser, TVakConfigXMLFast &catalogue,
                      TVakConfigXMLFast &user);
// The same for other settings of the same user of this catalogue. Their addresses are added to his.
void Join(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &second, TVakConfigXMLFast &user);
} // namespace UserSettings
