#pragma once

#include <QtCore/QtCore>

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

// u"..."_s and "..."_L1 everywhere.
using namespace Qt::StringLiterals;
