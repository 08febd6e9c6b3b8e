#pragma once

#include "catalog/viewer_start.h"
#include "ui/data_tree.h"
#include "ui/vak_form.h"

class AssemblyView;
class PluginLibrary;
class SchematicView;
struct TEDocuFromMechanikLink;
class QListWidget;
class QStackedWidget;
class TCVToolBar;
class TVakKapitelTreeView;

// What the program shows of a catalogue: its structure with all assemblies as a tree, and beside it the assembly or the
// documents that are selected there. Only what passes the record filter appears.
class CatalogueForm : public TVakForm
{
    Q_OBJECT

public:
    CatalogueForm(QObject *owner, const PluginLibrary &library);

    // The tree begins there; without a node where the catalogue does. Nothing leads back to what was shown before.
    void StartAt(const VersionedKey &node);
    const VersionedKey &GetStart() const { return m_start; }
    QString GetStartName() const; // such as that of a machine; empty for the whole catalogue
    // The assembly of the machine that was chosen, where no node leads to it. Gives its name.
    void SetMachine(const VersionedKey &assembly) { m_machine = assembly; }
    // Opens the assembly, and in it the entry of the part when one is given. False when there is no such assembly.
    bool ShowAssembly(const VersionedKey &assembly, const VersionedKey &part = {});
    // The last assembly of the path, in its place. False when the tree does not lead there.
    bool ShowPath(const TNavigationPath &path);
    // An assembly that the tree leads to, and in a drawing the place with this text.
    bool HasAssembly(const VersionedKey &assembly);
    // Somewhere in the tree, the part or one that it replaces. Also those that no parts list has.
    bool OffersPart(const VersionedKey &part);
    bool ShowPlace(const VersionedKey &assembly, const VersionedKey &drawing, const QString &text);
    // In its circuit diagram. False when there is no such item.
    bool ShowSchematicItem(const TEDocuFromMechanikLink &item);
    bool HasDocument(const QString &language, const VersionedKey &document) const;
    // These open the file with the program that the user has for it. False when there is no such document.
    // Of a PDF document the page, from 1 on, or the place of the word.
    bool ShowDocument(const QString &language, const VersionedKey &document, int page = 0, const QString &word = {});
    bool ShowChapterEntry(const TDokuKapitelPosition &position);
    // Null when none is shown.
    const VersionedKey *GetAssembly() const;
    VersionedKey GetSelectedPart() const; // in the assembly; empty for none
    // For the program's commands; its page may be hidden.
    const AssemblyView &GetAssemblyView() const { return *m_assembly; }
    // Back and Forward.
    void AddVisitCommands(TCVToolBar &bar);
    void SetPartsListMenu(QMenu *menu);
    void AddAssemblyCommand(QAction *command);                             // to the tree's menu of an assembly
    void AllowOrders(std::function<void(const TVakRecords &parts)> order); // of parts in a parts list
    // After the catalogue was edited. Then this assembly is shown, unless the key is empty.
    void ShowChanges(VersionedKey assembly);

    void DatabaseChanged() override;
    void FilterChanged(QObject *sender) override;
    void LanguageChanged() override;

private:
    // What Back leads to: an assembly or a circuit diagram.
    struct Visit {
        TNavigationPath assembly;
        VersionedKey schematic;

        // Whichever entry of a list led there: edits and the filter can choose another one.
        bool operator==(const Visit &other) const
        {
            return assembly.GetAsText() == other.assembly.GetAsText() && schematic == other.schematic;
        }
    };

    void ShowStructure(const VersionedKey &node);
    void ShowFirst();
    bool ShowAgain(const VersionedKey &formerName = {}, const VersionedKey &newName = {});
    void ShowPage(const std::function<void()> &page);
    void ShowItem(DataTreeItem &item);
    void Fill(DataTreeItem &item);
    void AddStartPlaces();
    void AddWholeCatalogue();
    void AddStructureEntry(DataTreeItem *parent, const TVakRecord &row);
    void AddAssembly(DataTreeItem &parent, const VersionedKey &assembly, const QString &runningNumber);
    QString GetHeading(const DataTreeItem &item);
    DataTreeItem *FindInner(DataTreeItem &item, const VersionedKey &assembly, const QString &runningNumber);
    void ShowContents(const DataTreeItem &folder);
    void NoteVisit();       // whenever another page is shown
    Visit GetVisit() const; // an empty one for folders and documents
    void KeepVisit();
    void GoTo(qsizetype visit);
    bool ShowVisit(const Visit &visit);
    bool ShowSchematic(const VersionedKey &schema);
    DataTreeItem *FindPath(const TNavigationPath &path, DataTreeItem *&above);
    DataTreeItem *FindAssembly(const VersionedKey &assembly);
    DataTreeItem *FindAssemblyBelow(const QTreeWidgetItem &folder, const QSet<VersionedKey> &assemblies);
    void AddSchematic(DataTreeItem *parent, const TVakRecord &row);
    DataTreeItem *FindSchematic(const VersionedKey &entry);

    VersionedKey m_start;
    VersionedKey m_machine;
    DataTree *const m_tree;
    QAction *m_back = nullptr;
    QAction *m_forward = nullptr;
    QStackedWidget *const m_pages;
    QListWidget *const m_contents; // of a folder in the structure
    AssemblyView *const m_assembly;
    QList<QAction *> m_assemblyCommands;
    TVakKapitelTreeView *const m_documents;
    SchematicView *const m_schematic;
    QList<Visit> m_visits;
    qsizetype m_visit = -1; // the one that is shown, or was before a folder or documents
};
