#pragma once

#include <QObject>

// The author brings the index for the document search up to date, or has it built anew with another password.
void ShowTextSearchSetup(QObject *owner);
