#pragma once

class Catalogue;
class CatalogueForm;
class QMenu;

// What the authoring program does with the assembly that is shown and with the part that is selected in it. The view
// shows at once what has been saved.
void AddAssemblyMenu(QMenu &menu, Catalogue &catalogue, CatalogueForm &view);
