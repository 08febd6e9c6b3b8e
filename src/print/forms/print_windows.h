#pragma once

// Lets the page engine show its preview and its dialogs, and print on the system's printers. Programs with forms call
// it once at start. With the variable CATALOGUE_PRINT_FOLDER they print into that folder instead, as PDF.
void InstallPrintWindows();
