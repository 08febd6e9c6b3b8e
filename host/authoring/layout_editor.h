#pragma once

#include "print/print_tree.h"
#include "ui/vak_form.h"

class DataTree;
class DataTreeItem;
class LayoutView;
class TCVButtonPanel;
class TPrintPropertyForm;

// Print layouts: their objects as a tree, the page that is selected, and the properties of what is selected on it.
class LayoutEditor : public TVakForm
{
    Q_OBJECT

public:
    // Edits a single layout, or a list to which more can be added. It lives longer than the editor.
    LayoutEditor(QObject *owner, TPrintConfigBaseObject &root);
    ~LayoutEditor() override;

    std::function<bool()> OnSave; // by OK; false: the user goes on editing
    void SetPreview(const std::function<void(TPrintConfigBase &layout)> &preview);
    void reject() override;

private:
    TPrintConfigBaseObject *GetSelected() const;
    DataTreeItem *AddItem(DataTreeItem *parent, TPrintConfigBaseObject &object);
    void SelectObject(TPrintConfigBaseObject &object);
    void ShowSelected();
    void FillAddMenu();
    void AddObject(const QString &className);
    void CopyObject();
    void DeleteObject();
    void MoveObject(int offset);
    bool IsList() const { return dynamic_cast<const TPrintConfigList *>(&m_root); }

    TPrintConfigBaseObject &m_root;
    TCVButtonPanel *const m_buttons;
    DataTree *const m_tree;
    LayoutView *const m_view;
    QWidget *const m_propertyPanel;
    QMenu *const m_addMenu;
    QAction *m_copy = nullptr;
    QAction *m_delete = nullptr;
    QAction *m_moveUp = nullptr;
    QAction *m_moveDown = nullptr;
    TPrintPropertyForm *m_properties = nullptr;
    bool m_isModified = false;
};
