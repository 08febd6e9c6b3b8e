#pragma once

class Catalogue;
class CatalogueForm;
class QMenu;

// How authors reach the chapters of the documentation, and the documents of the assembly that is shown.
void AddChapterCommands(QMenu &menu, Catalogue &catalogue, CatalogueForm &view);
