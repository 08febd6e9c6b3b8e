#pragma once

#include "media/updates/update_list.h"

class RunReport;

// The server from which users fetch the updates, for authors who cannot publish into its folder directly.

bool HasUpdateServer(TVakConfig &config);
// Notes beside a new archive that the server does not have it, also where there is none yet.
void NoteAsUnsent(const QString &archive);
// Sends the files of an update there and those of all other available ones with such a note, and then the list, so that
// nobody is offered what has not arrived. False when it was cancelled or failed, with messages, and before anything is
// sent when the server has updates of another folder.
bool SendUpdate(const TVakUpdates &updates, int index, TVakConfig &config, RunReport &report);
