#pragma once

#include "media/updates/update_list.h"

class RunReport;

// The server from which users fetch the updates, for authors who cannot publish into its folder directly.

bool HasUpdateServer(TVakConfig &config);
// Sends the files of an update there, -1 for none, and those of all other available ones that the server does not offer
// yet. The list comes last, so that nobody is offered what has not arrived. False when it was cancelled or failed, with
// messages, and before anything is sent when the server offers what the stored list lacks: it is that of another folder
// then, or an old one. The numbers in changed can be missing, as those of deleted updates.
bool SendUpdate(const TVakUpdates &updates, int index, TVakConfig &config, RunReport &report,
                const QStringList &changed = {});
