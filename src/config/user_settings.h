#pragma once

#include <QString>

#include <functional>

class IVakConfigNat;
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

// A change that takes settings from a catalogue. Proxies, the certificates that the user has accepted, the folder for
// reports and what he keeps for each medium stay his own: whoever sets them answers all that he asks of servers, or
// writes among his files.
void KeepTrust(TVakConfigXMLFast &user, const std::function<void()> &takeOver);
void DeleteTrust(IVakConfigNat &config);

// Media can have one file for their users in common. What each maker names stays with his own medium there, also while
// another one is open: where its updates come from, with which login, and where orders go.
//
// Below this key lie the former, but for proxies. What the user changes there ends when the maker names something else.
QString GetDownloadKey(IVakConfigNat &config);
// Whether the user has chosen where his orders go; else it is what the maker of the open medium says. Another company
// gets those of all media. Who only corrects an address does so for media of that maker.
bool HasOwnReceiver(IVakConfigNat &config);
// Before another address is written there: in place of this one, or to return to it.
void RememberReceiver(IVakConfigNat &config);

// What the maker has changed since the last call, where the user has nothing of his own: the address for orders,
// countries, currencies and taxes.
void CopyChanges(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user);
// The user has all that the catalogue brings.
void RememberCatalogue(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user);
// Whether a path below "USER" is a part of a country or an address. Those of two make no sense together.
bool IsPartOfEntry(const QString &path);
} // namespace UserSettings
