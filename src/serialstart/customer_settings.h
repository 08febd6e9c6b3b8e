#pragma once

class QObject;

// Lets authors set what the customer's catalogue does with part search, navigation structure, documentation and the
// databases of the plants.
void ShowBrannokConfiguration(QObject *mainWindow);
