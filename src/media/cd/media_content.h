#pragma once

#include "db/record_filter.h"
#include "media/cd/media_order.h"

// Looks at the entries of the nodes and of all nodes that these open, until one is found.
bool FindInStructure(TVakDbs &source, QList<VersionedKey> nodes,
                     const std::function<bool(const TVakRecord &entry)> &isFound);

// An error for each chosen place that does not exist or leads to nothing that can be copied through the filter. False
// when the medium would be empty, or lack its machines; an update would then delete them.
bool CheckContent(const MediaOrder &order, TVakDbs &database, const TVakFilter &filter, RunReport &report);
