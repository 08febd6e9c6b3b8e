#pragma once

#include "db/icon_container.h"
#include "ui/tree_loader.h"
#include "ui/vak_form.h"

// The assemblies of the catalogue as a tree in which people choose one. It is shown inside another form. What lies
// below an assembly is read when it comes into view; one that lies in itself shows a note in place of its entries.
class TFormVakTreeView : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormVakTreeView(QObject *owner = nullptr);

    std::function<void()> OnSelectionChanged;

    // Shows only what passes the record filter; before the tree is built.
    void SetUseFilter(bool useFilter) { m_useFilter = useFilter; }
    // The whole catalogue, and a root without a heading of its own, is named by the caption.
    void SetRoot(const VersionedKey &module, const QString &caption);

    // Opens the shortest way to the assembly. False, and nothing changed, when it does not lie below the root.
    bool SelectModule(const VersionedKey &module);
    // Empty without a selection.
    VersionedKey GetSelectedModule() const;
    QString GetSelectedCaption();

    void DatabaseChanged() override;

private:
    void ShowRoot();
    void ReadEntries(const VersionedKey &module, TreeLoader::Nodes &entries);
    void ShowItem(DataTreeItem &item);

    DataTree *const m_tree;
    TreeLoader m_loader;
    VersionedKey m_root;
    QString m_rootCaption;
    TIconContainerPictureList m_icons; // of the types of parts lists
    bool m_useFilter = false;
};
