#pragma once

#include "base/wide_text.h"

// Places in a parts list on which it can depend whether a page is printed.
QStringList GetPartsListMarkerNames();
QString GetPartsListMarkerCaption(const QString &name); // translated; empty for any other name
