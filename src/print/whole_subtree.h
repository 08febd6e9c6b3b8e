#pragma once

#include "base/shared_file.h"
#include "config/config_facade.h"

class TPrintConfigBaseObject;

// Writes settings in place of all that stands at the key, in one step: after a failure in the middle the old ones are
// still there. write gets the configuration and the key to write to.
void ReplaceConfigSubtree(TVakConfig &config, const QString &key,
                          const std::function<void(TVakConfig &target, const QString &key)> &write);
// The same with a tree of print objects.
void SavePrintTree(const TPrintConfigBaseObject &root, TVakConfig &config, const QString &key);

// While it lives, other programs that save print settings wait, so that nobody saves between what another one compares
// and writes. Null for settings without a file.
std::unique_ptr<FileLock> HoldPrintSettings(TVakConfig &config);
