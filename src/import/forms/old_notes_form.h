#pragma once

class QObject;

// Lets the user choose the folder with the notes of the former documentation system, see them, and import them.
void ShowImportOldNotes(QObject *owner);
