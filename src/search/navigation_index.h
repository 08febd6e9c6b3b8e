#pragma once

#include "search/index_build.h"

// Builds the index that tells whether an assembly lies somewhere below another one. TREEID gives every assembly a
// number, TREEMOD holds the pairs of those that lie below each other, as far as they can be reached from the root; each
// assembly also lies below itself.
class TVakSearchIndexCreator
{
public:
    // False, with a message, unless the index is valid afterwards.
    bool Execute(TVakDbsBase &database, bool clearOld, IndexBuildMode mode, RunReport &report);
};
