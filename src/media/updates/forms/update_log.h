#pragma once

#include "ui/data_tree.h"

// The course of an update run: an item for each update, with its errors and warnings, and its messages below. The
// update manager fills such a tree and keeps it as an XML file, which can be looked at later.

// What the icon of an item says. The numbers stand in the files.
enum UpdateLogImage { uiNone = -1, uiDone = 0, uiInformation = 1, uiWarning = 2, uiError = 3 };
void SetUpdateLogImage(DataTreeItem &item, UpdateLogImage image);

// Makes the folder when it is missing. Raises CVException when the file cannot be written.
void SaveTreeToXml(const DataTree &tree, const QString &fileName);
// Replaces the items and, where the file has them, the columns. Raises CVException for a file that is no such log; the
// tree then stays as it was.
void LoadTreeFromXml(DataTree &tree, const QString &fileName);
// Lets the user choose the file.
void OpenTreeXmlWithDialog(DataTree &tree);
