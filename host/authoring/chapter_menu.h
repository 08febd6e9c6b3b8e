#pragma once

class Catalogue;
class CatalogueForm;
class QMenu;

// How authors reach the chapters of the documentation, and the documents of the assembly that is shown and of the
// part that is selected in it.
void AddChapterMenu(QMenu &menu, Catalogue &catalogue, CatalogueForm &view);
