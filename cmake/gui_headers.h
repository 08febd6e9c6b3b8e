#pragma once

#include "core_headers.h"

#include <QtWidgets/QtWidgets>
