#pragma once

#include "db/model/chapter_position.h"

class TVakConfig;

// Where the documentation of each language begins. A language without settings starts at its root node.
void LoadDokuRootKnotenData(TVakConfig &config, TDokuRootKnotenData &data);
void SaveDokuRootKnotenData(TVakConfig &config, const TDokuRootKnotenData &data);
