#pragma once

#include "base/user_interaction.h"

#include <QWidget>

// Lets messages, questions and progress appear in windows. Host and library call it once at start; the main window is
// the one that people know as the program.
void InstallUserWindows(QWidget *mainWindow);

// These ask through UserInteraction, as those of base/user_interaction.h do, so that unattended runs and tests answer
// them too. Texts are translated by the caller.

// True after OK; otherwise the value stays as it was.
bool ExecuteInputQuery(const QString &caption, const QString &prompt, QString &value);
void ShowInputDialog(const QString &caption, const QString &prompt, const QString &defaultValue, QString &value);

// The filter holds descriptions and patterns in turn, separated by "|". File names have the stored form.
bool ExecuteOpenFileDialog(const QString &defaultExt, const QString &filter, const QString &initialDir,
                           const QString &title, QString &fileName);
bool ExecuteSaveFileDialog(const QString &defaultExt, const QString &filter, const QString &initialDir,
                           const QString &title, QString &fileName, int filterIndex = 0);
// For saving under another name, beginning in the folder of the file, which is made when it is missing.
FileRequest PrepareSaveDialog(const QString &fileName);

// One large button for each item: its first line in bold, the others below it. Returns the index, -1 when cancelled.
int ChooseCommandLink(const QString &instruction, const QStringList &items, const QList<bool> &enabled = {});
// The same for marked texts.
int ChooseTranslatedCommandLink(const QString &instruction, const QStringList &items, const QList<bool> &enabled = {});

// A small list with OK and Abbruch. Returns the index, -1 when cancelled.
int ChooseFromList(const QString &caption, const QString &text, const QStringList &items, const QString &selected = {});
bool EditMultiLineText(const QString &caption, QString &text, bool wordWrap = true, bool readOnly = false);
