#pragma once

#include "catalog/schematics.h"
#include "ui/tree_loader.h"
#include "ui/vak_form.h"

// An entry in the structure of the circuit diagrams: a row of the table ESTRUCT.
struct TEDocuStructRecord : TreeNode {
    // Raises CVException for a record without these fields.
    void Assign(const TVakRecord &record);

    VersionedKey node; // that it lies in
    QString runningNumber;
    VersionedKey opens;     // another node, or none
    VersionedKey schematic; // that it shows, or none
    QString title;          // the number of its texts
};

// The structure of the circuit diagrams as a tree in which people choose a node, an entry or a diagram. It is shown
// inside another form. What lies below a node is read when it comes into view, and again when it was closed.
class TFormEDocuSchematicsTree : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormEDocuSchematicsTree(QObject *owner = nullptr);

    std::function<void()> OnDblClick;

    void SetRootPosition(const TEDocuPosition &position = {});
    // The selection stays when the tree does not lead there.
    void SelectPosition(const TEDocuPosition &position);
    // A node when something lies below it, else an entry. None without a selection and for the notes in the tree.
    std::optional<TEDocuPosition> GetSelectedPosition();
    // Empty when the selected entry shows none.
    VersionedKey GetSelectedSchematic() const;

    void DatabaseChanged() override;

private:
    void ShowRoot();
    bool ReadChildren(const TEDocuStructRecord &parent, TreeLoader::Nodes &children);

    DataTree *const m_tree;
    TreeLoader m_loader;
    TEDocuPosition m_root;
};
