#pragma once

class QObject;

// Shows the author the wizard that imports the customer's products, see product_hierarchy_import.h. Its settings can
// differ between the variants of the configuration.
void ShowProductHierarchyImport(QObject *owner);
