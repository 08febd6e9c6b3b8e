#pragma once

#include "base/exceptions.h"

// A damaged file with settings of the user gets another name, "<file>.damaged", so that a new one can begin. Soon
// afterwards, when the program has its language and its windows, the user reads what happened and where the file lies.
// Native path. Raises CVException when the file cannot be renamed.
void PutDamagedFileAside(const QString &fileName, const QString &whatHappened);
