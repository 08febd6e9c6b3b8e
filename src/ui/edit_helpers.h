#pragma once

#include "ui/multi_file_edit.h"

class RunReport;

// An edit shows its text only while it is enabled.
void EnableEditWithText(FieldEdit &edit, bool enabled, const QString &text);
inline void EnableEditWithTextOrDefault(FieldEdit &edit, bool enabled, const QString &text, const QString &defaultText)
{
    EnableEditWithText(edit, enabled, text.isEmpty() ? defaultText : text);
}

// Whether all files that were entered exist, with requireOne also whether there is one. Otherwise the edit gets the
// focus where something is wrong, and the report or else the user is told.
bool CheckFileSelection(TCVMultiFileEdit &edit, bool requireOne, RunReport *report = nullptr);
