#pragma once

#include "db/catalogue_db.h"
#include "media/updates/update_list.h"

// What authors do with the list of updates. All of it asks the user.

// Lets the user choose a kind and adds an update of it, which is not available yet. A price list is checked as its
// readers will import it. Null, and nothing has changed, when the user cancels or the list cannot have another one.
TVakUpdateItem *AddUpdate(TVakUpdates &updates, TVakDbs &database);
// Saves the list. Price lists that have become available are sent now: they come behind all that others have published
// meanwhile, and are newer than all media, whenever the author has imported them.
void SaveAndRelease(TVakUpdates &updates, TVakDbs &database);
// Brings the server up to date, where there is one, after these numbers have become available or unavailable, or were
// deleted. They stay in changed when the user has read that it failed.
void TellServer(const TVakUpdates &updates, QStringList &changed, TVakConfig &config);
// Whether it may be deleted, though viewers or other updates can need it.
bool ConfirmDeletion(const TVakUpdates &updates, int index, TVakConfig &config);
// Whether one that people could have already may become unavailable, or available again.
bool ConfirmAvailability(const TVakUpdates &updates, int index, bool isAvailable);
