#pragma once

class QObject;

// The authoring program's window for the updates of a catalogue: keeps the list of those that are published, and leads
// the author to a new one.
void ShowUpdateDialog(QObject *owner);
