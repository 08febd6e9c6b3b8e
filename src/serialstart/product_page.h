#pragma once

#include "serialstart/machine_search.h"
#include "serialstart/product_hierarchy.h"
#include "ui/start_page.h"

class QGroupBox;
class QLabel;
class QListWidget;
class QPushButton;
class TFormBrannokSearchMaschineNr;

// The main page of the start dialog: the user types a serial number, or walks from company to series in lists that
// stand side by side. What is typed wins; it goes when the user enters a list.
class TFormBrannokStartSearchProducts : public TFormDetailStartFormBase
{
    Q_OBJECT

public:
    explicit TFormBrannokStartSearchProducts(QObject *owner = nullptr);

    void SetStartParameters(const QString &parameter1, const QString &parameter2) override;
    void FilterChanged(QObject *sender) override;
    void ResetPage() override;
    bool CanStart() override { return GetTarget().isFound; }
    Target GetSelectedTarget() override;
    VersionedKey GetSelectedModule() override;
    TPicture GetPicture() override;
    // With the serial number, else with what the catalogue has set for the product.
    void FillFilter(TVakFilter &filter) override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct TProductHierarchieControl {
        QListWidget *list;
        std::vector<TProductNode> nodes; // what it shows
    };

    class PictureView;

    void AddLevel(const QString &name, const QString &caption, QBoxLayout &layout);
    // Shows what lies below the parent, and on as long as there is only one to choose. Deeper lists become empty.
    void LoadLevels(size_t level, std::optional<QString> parentId);
    // What was selected stays selected as far as it is still there.
    void ReloadLevels();
    void StartFrom(const TProductHierarchieControl &level);
    void StartByHierarchy();
    // In that list; null when nothing is selected.
    static const TProductNode *SelectedNode(const TProductHierarchieControl &level);
    // In the deepest list that has a selection.
    const TProductNode *SelectedNode() const;
    const MachineTarget &GetTarget() const;
    // Of the deepest selected product that has one, down to this list.
    void UpdatePicture(const QObject *lowest = nullptr);
    void ShowPicture(const QString &name);

    std::vector<TProductHierarchieControl> m_levels; // from the top
    MachineTarget m_target;                          // of the node selected in them
    TFormBrannokSearchMaschineNr *const m_number;
    QGroupBox *const m_pictureBox;
    PictureView *const m_picture;
    QString m_pictureName;
    QGroupBox *const m_productBox;
    QLabel *const m_answer;
    QPushButton *const m_start;
};
