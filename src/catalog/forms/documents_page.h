#pragma once

#include "catalog/document_record.h"
#include "catalog/machine_documents.h"
#include "hostlink/host_panels.h"

class DataTree;
class DataTreeItem;
class TCVAdvancedPanel;

namespace Settings
{
// The level of machines in the catalogue; empty: any assembly can be one.
inline const Setting<QString> machineLevel{u"Plugin\\BrannokStart\\DokuInPartsList\\MaschineListType"_s};
} // namespace Settings

// The documentation of the machine that a parts list belongs to: a panel for each of its chapters, with the documents
// that concern the list. It follows what is selected there.
class TFormDokuRelInfo : public TDllRelatedInfoBaseForm
{
    Q_OBJECT

public:
    explicit TFormDokuRelInfo(QObject *owner = nullptr);

    void RelatedInfoChanged(const TRelInfoData &data);
    bool HasMachine() const { return !m_documents.GetMachine().IsEmpty(); }

    void LoadFromPanel(TRelatedInfoBase &panel) override { RelatedInfoChanged(panel.data); }
    void DatabaseChanged() override;
    void FilterChanged(QObject *sender) override;
    void LanguageChanged() override;

private:
    struct Chapter {
        QString documentType;
        TCVAdvancedPanel *panel;
        DataTree *tree;
    };

    void ShowMachine();
    void ClearPage();
    void AddChapter(const TVakRecord &entry);
    void FillTree(DataTree &tree, DataTreeItem *parent, const LocalizedKey &chapter, QList<LocalizedKey> &above,
                  const QString &onlyEntry = {});
    void OpenDocument(const DataTreeItem &item);
    void HideOthers();

    QScrollArea *const m_content;
    QLabel *const m_error;
    TRelInfoData m_data;
    MachineDocuments m_documents;
    VersionedKey m_shown; // the machine of the panels
    std::vector<Chapter> m_chapters;
    QElapsedTimer m_opened;
};

class TDLLRelatedInfoDoku : public TDllRelatedInfoBase
{
    Q_OBJECT

public:
    explicit TDLLRelatedInfoDoku(QObject *owner);

    // The authoring program shows it only where there is documentation.
    bool HasContent() override;
    // The form learns that from the main window, as all forms do.
    void FilterChanged() override {}
};

// Offers the panel to the program. To be called once at start.
void RegisterDocumentsPage();
