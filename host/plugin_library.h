#pragma once

class QWidget;

// Loads the library from the program's own folder and lets it set itself up. It stays loaded until the process ends.
// Raises CVException.
void LoadPluginLibrary(QWidget &hostWindow);
