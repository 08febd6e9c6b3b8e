#pragma once

#include "db/catalogue_db.h"
#include "media/updates/update_list.h"

// What authors do with the list of updates. All of it asks the user.

// Lets the user choose a kind and adds an update of it, which is not available yet. A price list is checked as its
// readers will import it. Null, and nothing has changed, when the user cancels or the list cannot have another one.
TVakUpdateItem *AddUpdate(TVakUpdates &updates, TVakDbs &database);
// Makes it available. A price list that has waited until now comes behind all that people can have, which else would
// take its place again.
void Release(TVakUpdates &updates, int index, TVakDbs &database);
// Whether it may be deleted, though viewers or other updates can need it.
bool ConfirmDeletion(const TVakUpdates &updates, int index, TVakConfig &config);
void DeleteUpdate(TVakUpdates &updates, int index, TVakDbs &database);
// Whether one that stays in the list may become unavailable.
bool ConfirmWithdrawal(const TVakUpdates &updates, int index);
