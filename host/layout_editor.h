#pragma once

#include "print/print_tree.h"
#include "ui/vak_form.h"

class DataTree;
class DataTreeItem;
class LayoutView;
class TPrintPropertyForm;

// The catalogue's print layouts: their objects as a tree, the page that is selected, and the properties of what is
// selected on it. OK stores them all.
class LayoutEditor : public TVakForm
{
    Q_OBJECT

public:
    explicit LayoutEditor(QObject *owner);
    ~LayoutEditor() override;

    std::function<void(TPrintConfigBase &layout)> OnPreview;

private:
    TPrintConfigBaseObject *GetSelected() const;
    DataTreeItem *AddItem(DataTreeItem *parent, TPrintConfigBaseObject &object);
    void SelectObject(TPrintConfigBaseObject &object);
    void ShowSelected();
    void FillAddMenu();
    void AddObject(const QString &className);
    void DeleteObject();
    void MoveObject(int offset);
    void Preview();
    void Save();

    const std::unique_ptr<TPrintConfigList> m_layouts;
    DataTree *const m_tree;
    LayoutView *const m_view;
    QWidget *const m_propertyPanel;
    QMenu *const m_addMenu;
    QPushButton *m_delete = nullptr;
    QPushButton *m_moveUp = nullptr;
    QPushButton *m_moveDown = nullptr;
    TPrintPropertyForm *m_properties = nullptr;
};
