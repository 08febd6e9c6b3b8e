#pragma once

// Gives the documents of the catalogue what the folders above know of them, see DocumentServices. To be called once at
// start.
void InstallDocumentServices();
