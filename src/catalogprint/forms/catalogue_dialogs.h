#pragma once

// The editors of the properties that only layouts of catalogues have, and of the parts list in the viewer.
void RegisterCataloguePropertyEditors();
