#pragma once

#include "db/data_record.h"

// Where others have changed the same, it asks whose values count, and calls it again with the answer. False when the
// user cancels: nothing is saved then.
bool SaveWithOthersChanges(const std::function<void(const EOthersChanges::Answer &answer)> &save);
// What people should know of something that was saved; nothing without warnings.
void ShowSaveWarnings(QStringList warnings);
