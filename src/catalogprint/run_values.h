#pragma once

#include "print/print_data.h"

// What the functions of texts say about the page, the time and the catalogue; empty for others. A placeholder has the
// usual width.
QString GetRunValue(const TPrintDataObjectBase &data, const QString &function, bool placeholder);
