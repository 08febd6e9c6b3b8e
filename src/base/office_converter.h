#pragma once

#include "base/exceptions.h"

// The text of a Word or RTF document, read by LibreOffice, which need not be installed. Windows stay alive meanwhile.
// Raises CVException when there is no text: the program is missing, the document is damaged or needs a password, or the
// limit has passed.
QString ReadOfficeText(const QString &document, int limitMs);
