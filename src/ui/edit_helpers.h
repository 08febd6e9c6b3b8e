#pragma once

#include "ui/multi_file_edit.h"

// An edit shows its text only while it is enabled.
void EnableEditWithText(FieldEdit &edit, bool enabled, const QString &text);
inline void EnableEditWithTextOrDefault(FieldEdit &edit, bool enabled, const QString &text, const QString &defaultText)
{
    EnableEditWithText(edit, enabled, text.isEmpty() ? defaultText : text);
}

// Writes a line into the log of a run; messageType is 2 for an error and 0 for what belongs to it.
using LogLine = std::function<void(const QString &text, int messageType, bool highlight)>;
// Whether all files that were entered exist, with requireOne also whether there is one. Otherwise the edit gets the
// focus where something is wrong, and the log or else the user is told.
bool CheckFileSelection(TCVMultiFileEdit &edit, bool requireOne, const LogLine &log = {});
