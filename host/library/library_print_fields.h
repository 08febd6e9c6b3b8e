#pragma once

class PluginLibrary;

// Lets the program's own prints show the fields that the library has for them, until RemovePluginFilter.
void InstallLibraryPrintFields(const PluginLibrary &library);
