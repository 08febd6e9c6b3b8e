#pragma once

class QObject;

// Shows the author the wizard that imports the machines' documentation, see documentation_import.h.
void ShowDeviceDocumentationImport(QObject *owner);
