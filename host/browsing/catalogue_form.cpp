/*
 * Shows a parts catalogue as a tree beside four pages: a folder's contents, an assembly, document
 * chapters and circuit diagrams. The tree is the hub: the other ways in look up an item and reveal
 * it, and the selection handler then fills the item from the database and shows its page. Items
 * are filled only when needed, so the searches work out from the database which places lead to a
 * target and fill the tree along that way. A target outside the tree is shown with the selection
 * cleared. Assemblies and diagrams shown are noted in a list of visits with a current index, which
 * serves Back and Forward and has to be put back whenever the tree is made anew.
 */
#include "host/browsing/catalogue_form.h"

#include "host/browsing/assembly_view.h"
#include "host/browsing/parts_list_info.h"
#include "host/browsing/pdf_window.h"
#include "host/browsing/schematic_view.h"
#include "host/library/plugin_library.h"

#include "catalog/document_copy.h"
#include "catalog/module_hierarchy.h"
#include "catalog/node_table.h"
#include "documents/doc_server.h"
#include "serialstart/chapter_tree.h"
#include "ui/form_helpers.h"
#include "ui/tool_bars.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/file_types.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/program_launcher.h"
#include "base/translation.h"
#include "config/program_settings.h"
#include "db/database_setup.h"
#include "db/field_types.h"
#include "db/module_heading.h"
#include "db/parts_list_rows.h"
#include "search/substitution.h"

namespace
{
// What a tree item stands for. Kind and id identify it in the searches; the other fields may
// change without making it another place.
struct Place : TreeItemData {
    enum Kind { Structure, Assembly, Documents, Schematics, Schematic };

    Place(Kind kind, const VersionedKey &id) : kind(kind), id(id) {}

    const Kind kind;
    const VersionedKey id; // node, assembly, chapter, or node and entry of circuit diagrams
    // FindInner() overwrites it when another entry leads to the same assembly, and PathOf() reads
    // it to build the path.
    QString runningNumber; // of its entry in the assembly above, or of the chapter's in its chapter
    QString language;      // of documents; empty: that of the user
    QString heading;       // of an assembly; read when it is shown
    // Set as the last step of Fill(), so that a read that throws leaves it false and the next
    // attempt starts anew.
    bool isFilled = false;
};

using PlaceKey = std::pair<Place::Kind, VersionedKey>;

// An item without a Place matches nothing, which lets the searches pass over it.
bool Shows(const DataTreeItem &item, Place::Kind kind, const VersionedKey &id)
{
    const Place *place = item.Get<Place>();
    return place && place->kind == kind && place->id == id;
}

// Looks at direct children only and does not fill the item, so callers that need everything below
// it have to call Fill() first.
DataTreeItem *FindPlace(const QTreeWidgetItem &item, Place::Kind kind, const VersionedKey &id)
{
    for (int i = 0; i < item.childCount(); ++i) {
        auto *child = static_cast<DataTreeItem *>(item.child(i));
        if (Shows(*child, kind, id))
            return child;
    }
    return nullptr;
}

DataTreeItem *FindChild(const DataTreeItem &item, const VersionedKey &assembly)
{
    return FindPlace(item, Place::Assembly, assembly);
}

// At any depth, as far as the tree has been filled.
DataTreeItem *FindItem(const QTreeWidgetItem &folder, const PlaceKey &key)
{
    // Depth first: a child is compared before what lies below it, and its whole branch before the
    // next child. The folder itself is not compared.
    for (int i = 0; i < folder.childCount(); ++i) {
        auto *child = static_cast<DataTreeItem *>(folder.child(i));
        if (Shows(*child, key.first, key.second))
            return child;
        if (DataTreeItem *inner = FindItem(*child, key))
            return inner;
    }
    return nullptr;
}

// What opens the place: assemblies, and folders of the structure.
QList<PlaceKey> ReadPlacesAbove(TVakDbs &database, const PlaceKey &place)
{
    QList<PlaceKey> above;
    TVakRecords rows;
    const QStringList id = place.second.Values();
    if (place.first == Place::Assembly) {
        // The key fills the first two fields; the empty string added to it is the value for K_ART,
        // so only rows with an empty K_ART count as leading to the assembly.
        database.GetRecords(rows, u"KATALOG"_s, {u"K_SACH"_s, u"K_SVER"_s, u"K_ART"_s}, id + QStringList(QString()));
        for (const TVakRecord &row : rows)
            above << PlaceKey(Place::Assembly, row.GetKey(u"K_VARI"_s, u"K_VER"_s));
        // K is the type that AddStructureEntry() turns into an assembly. Without it, entries for
        // documents or diagrams with an equal key would be taken for ways to this assembly.
        database.GetRecords(rows, u"STRUKT"_s, {u"S_KVARI"_s, u"S_KVER"_s, u"S_TYP"_s}, id + QStringList(u"K"_s));
    } else {
        // Reached for structure nodes only, since FindAssemblyBelow() asks for nothing but
        // assemblies and what this function returned before.
        database.GetRecords(rows, u"STRUKT"_s, {u"S_VKNOTEN"_s, u"S_VVER"_s}, id);
    }
    for (const TVakRecord &row : rows)
        above << PlaceKey(Place::Structure, row.GetKey(u"S_KNOTEN"_s, u"S_VER"_s));
    return above;
}

// The assemblies that lead to it, each with the number of the entry that leads on. The whole catalogue is none of them.
TNavigationPath PathOf(const DataTreeItem &item)
{
    TNavigationPath path;
    QString runningNumber;
    // Goes from the item upwards, so each number is carried one step on. If C is entry 30 of B and
    // B is entry 20 of A, the loop inserts C with no number, then B with 30, then A with 20; the
    // path reads A/20, B/30, C.
    for (const DataTreeItem *step = &item; step; step = step->Parent()) {
        const Place *place = step->Get<Place>();
        // The root counts only when it is the item itself, that is, while the path is still empty.
        // Below it, the path starts with the first assembly under the root.
        if (!place || place->kind != Place::Assembly || (place->id.IsRoot() && path.Count() > 0))
            break;
        path.InsertModuleId(0, place->id, runningNumber);
        runningNumber = place->runningNumber;
    }
    return path;
}
} // namespace

CatalogueForm::CatalogueForm(QObject *owner, const PluginLibrary &library)
    : TVakForm(owner), m_tree(Named(u"Structure"_s, new DataTree)), m_pages(new QStackedWidget),
      m_contents(Named(u"Contents"_s, new QListWidget)), m_assembly(new AssemblyView(*this, library)),
      m_documents(new TVakKapitelTreeView(this)), m_schematic(new SchematicView(*this, library))
{
    setObjectName(u"CatalogueForm"_s);
    const auto makeCommand = [this](const QString &name, const QString &picture, const QString &caption,
                                    QKeySequence::StandardKey keys, const std::function<void()> &run) {
        auto *command = new QAction(GetNamedPicture(picture).Icon(), caption, this);
        command->setObjectName(name);
        command->setShortcut(keys);
        connect(command, &QAction::triggered, this, Guarded(run));
        return command;
    };
    // On a page that is no visit, such as a chapter, Back returns to the current visit instead of
    // the one before it. With visits A, B and B current, it leads from a chapter to B, and from B
    // to A.
    m_back = makeCommand(u"Back"_s, u"ImgBack"_s, u"!!Zurück"_s, QKeySequence::Back,
                         [this] { GoTo(GetVisit() == Visit() ? m_visit : m_visit - 1); });
    m_forward = makeCommand(u"Forward"_s, u"ImgForward"_s, u"!!Vorwärts"_s, QKeySequence::Forward,
                            [this] { GoTo(m_visit + 1); });
    // No page has been added yet, so there is no visit to note; this only sets whether the two
    // commands are enabled, and they must exist by now.
    NoteVisit();
    auto *documents = new QWidget;
    new QVBoxLayout(documents);
    m_documents->EmbedInto(documents);
    // The order counts: ShowStructure() and ShowItem() choose the contents by index 0 and the
    // documents by index 2.
    m_pages->addWidget(m_contents);
    m_pages->addWidget(m_assembly);
    m_pages->addWidget(documents);
    m_pages->addWidget(m_schematic);
    auto *panel = new QSplitter;
    panel->addWidget(m_tree);
    panel->addWidget(m_pages);
    panel->setSizes({1000, 3000}); // a ratio
    SetMainPanel(panel);
    PrepareLayout();

    m_tree->OnItemText = [this](const DataTreeItem &item, int) { return GetHeading(item); };
    m_tree->OnLoad = [this](DataTreeItem &item) { Fill(item); };
    m_tree->OnExpand = [this](DataTreeItem &item) { Fill(item); };
    auto *menu = Named(u"AssemblyMenu"_s, new QMenu(m_tree));
    // With no selection the page stays as it is; whoever cleared the selection shows the page. The
    // menu is decided after that, because it depends on the page that is now current.
    m_tree->OnSelect = [this, menu, &library] {
        if (DataTreeItem *item = m_tree->GetSelectedItem())
            ShowPage([&] { ShowItem(*item); });
        const bool hasCommands = !m_assemblyCommands.isEmpty() || library.Find(HostCallback::GetAssemblyCommandCount);
        m_tree->SetPopupMenu(GetAssembly() && hasCommands ? menu : nullptr);
    };
    connect(menu, &QMenu::aboutToShow, this, Guarded([this, menu, &library] {
                // Emptied at each opening, or the commands would pile up. QMenu::clear() deletes
                // actions that the menu owns and no other widget shows, so those in
                // m_assemblyCommands need another owner.
                menu->clear();
                menu->addActions(m_assemblyCommands);
                if (library.Find(HostCallback::GetAssemblyCommandCount))
                    AddLibraryCommands(*menu, library, *GetAssembly());
            }));
    // Looks below the selected item first, so that the path grows by the entry that was opened.
    // ShowAssembly() may find the same assembly elsewhere in the tree, with another path.
    m_assembly->OnOpen = [this](const VersionedKey &assembly, const QString &runningNumber) {
        DataTreeItem *item = m_tree->GetSelectedItem();
        DataTreeItem *inner = item ? FindInner(*item, assembly, runningNumber) : nullptr;
        inner ? m_tree->Reveal(*inner) : void(ShowAssembly(assembly));
    };
    m_assembly->OnDocument = [this](const QString &language, const VersionedKey &document, int page) {
        if (!ShowDocument(language, document, page))
            throw CVException(TranslateText(u"!!Das Dokument \"%1\" ist nicht im Katalog."_s).arg(document.number));
    };
    m_schematic->OnOpen = [this](const VersionedKey &assembly, const VersionedKey &drawing,
                                 const QString &designation) { ShowPlace(assembly, drawing, designation); };
    m_schematic->OnOpenPart = [this](const VersionedKey &assembly, const VersionedKey &part) {
        ShowAssembly(assembly, part);
    };
    m_schematic->OnIsOffered = [this](const VersionedKey &assembly) { return HasAssembly(assembly); };
    connect(m_contents, &QListWidget::itemActivated, this, Guarded([this] {
                const DataTreeItem *folder = m_tree->GetSelectedItem();
                // ShowContents() adds one row per child in the same order, so the row is also the
                // index of the child.
                if (folder && m_contents->currentRow() < folder->childCount())
                    m_tree->Reveal(*folder->Child(m_contents->currentRow()));
            }));
    m_documents->SetApplyFilter(true);
    m_documents->OnItemStart = [this] { ShowChapterEntry(m_documents->GetSelectedEntry()); };
}

void CatalogueForm::AddVisitCommands(TCVToolBar &bar)
{
    for (QAction *command : {m_back, m_forward}) {
        // The tool bar makes the button when the action is added, so widgetForAction() below has
        // nothing to find before this.
        bar.addAction(command);
        // Everybody knows the arrows.
        static_cast<QToolButton *>(bar.widgetForAction(command))->setToolButtonStyle(Qt::ToolButtonIconOnly);
    }
}

CatalogueForm::Visit CatalogueForm::GetVisit() const
{
    // The contents and the documents give an empty visit. They are therefore never noted, and Back
    // leads from them to the last assembly or diagram.
    if (GetAssembly())
        return {.assembly = m_assembly->GetPath()};
    return {.schematic = m_pages->currentWidget() == m_schematic ? m_schematic->GetSchema() : VersionedKey()};
}

// Can be called after any change of page, as a visit equal to the current one is not added again.
// A new one cuts off what lay ahead: with A, B, C and A current, showing D leaves A, D.
void CatalogueForm::NoteVisit()
{
    const Visit shown = GetVisit();
    const bool isVisit = shown != Visit();
    if (isVisit && (m_visit < 0 || m_visits[m_visit] != shown)) {
        m_visits.resize(m_visit + 1);
        m_visits << shown;
        ++m_visit;
    }
    // Off a visit, index 0 is enough, because Back then returns to the current visit itself. On a
    // visit there has to be one before it.
    m_back->setEnabled(m_visit >= (isVisit ? 1 : 0));
    m_forward->setEnabled(m_visit + 1 < m_visits.size());
}

// What is shown is the same visit as before, though another entry of its list may lead to it now.
void CatalogueForm::KeepVisit()
{
    // Replaces the visit in place. NoteVisit() then finds no difference, where it would otherwise
    // add a visit and drop those ahead.
    if (m_visit >= 0 && GetVisit() != Visit())
        m_visits[m_visit] = GetVisit();
}

// Leaves out, on the way there, what the filter hides now or what is shown already.
void CatalogueForm::GoTo(qsizetype visit)
{
    const bool isForward = visit > m_visit;
    const Visit shown = GetVisit();
    QList<Visit> visits = m_visits; // showing one notes it
    qsizetype reached = m_visit;
    while (visit >= 0 && visit < visits.size()) {
        // A visit equal to the one shown is dropped like a hidden one, or the command would seem
        // to do nothing.
        if (visits[visit] != shown && ShowVisit(visits[visit])) {
            reached = visit;
            break;
        }
        visits.removeAt(visit);
        // Going forward, the next visit has moved to the same index. Going back, both indexes must
        // step down: from C in A, B, C with B hidden, the list becomes A, C, the search goes on at
        // 0, and C, should nothing be reached, is now at 1.
        if (!isForward) {
            --visit;
            --reached;
        }
    }
    // Puts back the copy, since revealing items has changed the members meanwhile.
    m_visits = visits;
    m_visit = reached;
    // Has to come before NoteVisit(): if the assembly was reached by another path, it would
    // otherwise count as a new visit and cut off those ahead.
    KeepVisit();
    NoteVisit();
}

// False when the filter hides it.
bool CatalogueForm::ShowVisit(const Visit &visit)
{
    if (!visit.schematic.IsEmpty())
        return ShowSchematic(visit.schematic);
    const VersionedKey assembly = visit.assembly.GetModuleId(visit.assembly.Count() - 1).module;
    DataTreeItem *above = nullptr;
    // On failure this leaves in above the last item that was reached, so that the search below
    // stays under it and does not stray to another machine.
    DataTreeItem *item = FindPath(visit.assembly, above);
    if (!item && above) // another entry of the same machine may lead there
        item = FindAssemblyBelow(*above, {assembly});
    if (!item)
        return visit.assembly.Count() == 1 && ShowAssembly(assembly); // nothing in the tree led to it
    m_tree->Reveal(*item);
    return true;
}

// Begins anew at a node, or at the whole catalogue for an empty key. What belongs to the former
// start is dropped first, because ShowFirst() already notes a visit.
void CatalogueForm::StartAt(const VersionedKey &node)
{
    m_machine = {};
    m_visits.clear(); // of another machine, with parts that do not fit this one
    m_visit = -1;
    m_assembly->Forget();
    ShowStructure(node);
    ShowFirst();
    // With an empty tree nothing was revealed, and the arrows would keep their former state
    // without this call.
    NoteVisit();
}

// Empty when the whole catalogue is shown or the start node is not in the database. Otherwise it
// is the heading of the machine or, if none is set, the text of the top item.
QString CatalogueForm::GetStartName() const
{
    if (!m_machine.IsEmpty())
        return GetModuleHeadingLineIfHead(GetDbs(), GetVisObject(), nullptr, m_machine, m_machine.number,
                                          GetDataBaseLanguage(), GetViewerLanguage(), true);
    return m_start.IsEmpty() || m_tree->topLevelItemCount() == 0 ? QString() : m_tree->TopItem(0)->text(0);
}

void CatalogueForm::ShowContents(const DataTreeItem &folder)
{
    m_contents->clear();
    for (int i = 0; i < folder.childCount(); ++i)
        m_contents->addItem(new QListWidgetItem(folder.Child(i)->icon(0), folder.Child(i)->text(0)));
    m_pages->setCurrentWidget(m_contents);
}

void CatalogueForm::DatabaseChanged()
{
    StartAt({});
}

void CatalogueForm::LanguageChanged()
{
    TVakForm::LanguageChanged();
    // Headings are kept in the places of the tree, so they change language only when the tree is
    // made anew. This does so and keeps the visits.
    FilterChanged(this);
}

const VersionedKey *CatalogueForm::GetAssembly() const
{
    // Points into the view, so the value changes with the next assembly opened there. Copy it
    // before showing anything else.
    return m_pages->currentWidget() == m_assembly ? &m_assembly->GetAssembly() : nullptr;
}

VersionedKey CatalogueForm::GetSelectedPart() const
{
    return GetAssembly() ? m_assembly->GetSelectedPart() : VersionedKey();
}

void CatalogueForm::SetPartsListMenu(QMenu *menu)
{
    m_assembly->SetPartsListMenu(menu);
}

void CatalogueForm::AddAssemblyCommand(QAction *command)
{
    m_assemblyCommands << command;
}

void CatalogueForm::AllowOrders(std::function<void(const TVakRecords &parts)> order)
{
    m_assembly->AllowOrders(std::move(order));
}

// Takes the new name of the assembly and finds the former one in what is open. The key comes by
// value, so it also holds when the caller passes on what GetAssembly() points to.
void CatalogueForm::ShowChanges(VersionedKey assembly)
{
    const VersionedKey edited = GetAssembly() ? *GetAssembly() : VersionedKey();
    const VersionedKey part = GetSelectedPart();
    if (assembly != edited) { // the way back may lead to what has another name now
        m_visits.clear();
        m_visit = -1;
    }
    // Without this the view would take the assembly for one already shown and keep its old rows.
    m_assembly->Forget();
    ShowAgain(edited, assembly);
    // Needed when the way back ended elsewhere, for example because another assembly was open or
    // the changed one no longer stands where it did.
    if (!assembly.IsEmpty() && (!GetAssembly() || *GetAssembly() != assembly))
        ShowAssembly(assembly);
    if (!part.IsEmpty() && GetAssembly())
        m_assembly->SelectMaterial(part);
}

// Makes the tree anew and goes back to what was selected in it, or as near as possible. False when that is no longer
// there. An assembly may have got another name meanwhile.
bool CatalogueForm::ShowAgain(const VersionedKey &formerName, const VersionedKey &newName)
{
    const DataTreeItem *selected = m_tree->GetSelectedItem();
    const bool wasOpen = selected && selected->isExpanded();
    // Read before the tree goes, like the way below: the items are deleted with the tree, so only
    // their kinds and keys can lead back.
    TDokuKapitelPosition chapter = m_documents->GetSelectedPosition();
    QList<std::pair<Place::Kind, VersionedKey>> way; // to the selected item
    for (const DataTreeItem *item = selected; item; item = item->Parent()) {
        const Place *place = item->Get<Place>();
        const bool isRenamed = place->kind == Place::Assembly && place->id == formerName;
        way.prepend({place->kind, isRenamed ? newName : place->id});
    }
    ShowStructure(m_start);
    DataTreeItem *reached = nullptr;
    bool isThere = !way.isEmpty();
    for (const auto &[kind, id] : std::as_const(way)) {
        // The new tree holds little more than its top, so each level is filled before the next
        // step is looked for in it.
        if (reached)
            Fill(*reached);
        DataTreeItem *next = FindPlace(reached ? *reached : *m_tree->invisibleRootItem(), kind, id);
        // After the loop this tells whether the last step was found; reached is then the item
        // itself, or else its nearest ancestor that is left.
        isThere = next;
        if (!next)
            break;
        reached = next;
    }
    if (!reached) {
        ShowFirst();
        return false;
    }
    m_tree->Reveal(*reached);
    // An ancestor is opened even if the lost item was closed, so that what is left beside it can
    // be seen.
    reached->setExpanded(wasOpen || !isThere);
    const Place &place = *reached->Get<Place>();
    // Has to follow Reveal(), which leads to ShowItem() and so sets the start position. A place
    // without a language of its own takes that of the user, which may have just changed.
    if (isThere && place.kind == Place::Documents) {
        const QString language = place.language.isEmpty() ? GetDokuLanguage() : place.language;
        chapter.SetPosition(language, chapter.GetPositionKey(), chapter.GetEntryLfdNr());
        m_documents->SelectPosition(chapter);
    }
    return isThere;
}

// The tree

void CatalogueForm::ShowStructure(const VersionedKey &node)
{
    m_start = node;
    m_contents->clear();
    // Leaves the assembly page before the tree is emptied, so GetAssembly() is null for handlers
    // that run while the selection goes.
    m_pages->setCurrentIndex(0);
    m_tree->clear();
    m_schematic->Close();
    if (!GetDbs().GetConnected())
        return;
    const QList<VersionedKey> roots = node.IsEmpty() ? ReadStrukturRootNodes(GetConfig()) : QList<VersionedKey>{node};
    for (const VersionedKey &root : roots) {
        TVakRecords rows;
        GetDbs().GetRecords(rows, u"STRUKT"_s, {u"S_VKNOTEN"_s, u"S_VVER"_s}, root.Values());
        // A node can be an entry of several others and so have several rows; the first one gives
        // the text and icon. A node without a row is left out.
        if (rows.Count() > 0)
            AddStructureEntry(nullptr, rows.GetRecord(0));
    }
    if (roots.isEmpty())
        AddStartPlaces();
    // Expanding fills them through OnExpand. ShowFirst() relies on that when it looks at the
    // children of the start node.
    for (int i = 0; i < m_tree->topLevelItemCount(); ++i)
        m_tree->TopItem(i)->setExpanded(true);
    // The structure is made of the assemblies: authors need what does not stand there yet.
    if (node.IsEmpty() && GetConfig().GetPelmarIstRunning() &&
        !FindPlace(*m_tree->invisibleRootItem(), Place::Assembly, {u"0"_s}))
        AddWholeCatalogue();
}

// Of a machine what it begins with.
void CatalogueForm::ShowFirst()
{
    DataTreeItem *first = m_tree->TopItem(0);
    // Opens the first entry of the machine instead of the machine's own folder. A start node
    // without children is revealed itself.
    if (first && first->childCount() > 0 && !m_start.IsEmpty()) {
        first = first->Child(0);
        first->setExpanded(true);
    }
    if (first)
        m_tree->Reveal(*first);
}

void CatalogueForm::AddWholeCatalogue()
{
    m_tree->Add(nullptr, GetRootNodeCaption({}), GetNamedPicture(u"imgBaugruppe"_s),
                std::make_unique<Place>(Place::Assembly, VersionedKey{u"0"_s}));
}

// For catalogues that do not start with their structure.
void CatalogueForm::AddStartPlaces()
{
    TVakConfig &config = GetConfig();
    const QString language = GetDokuLanguage();
    TVakViewerStartPoint start;
    start.LoadFromConfig(config, language);
    if (start.PartsEnabled)
        m_tree->Add(nullptr, start.Module.IsRoot() ? GetRootNodeCaption({}) : QString(),
                    GetNamedPicture(u"imgBaugruppe"_s), std::make_unique<Place>(Place::Assembly, start.Module));
    // Settings for the language replace the general position, but can only narrow the general
    // switch: if documents are off in general, a language that has them on does not show them.
    if (const auto *own = start.DokuRootData.Find(language); own && start.LanguageDependentDoku) {
        start.DokuEnabled = start.DokuEnabled && own->Enabled;
        start.DokuPosition = own->position;
    }
    const TDokuKapitelPosition &chapter = start.DokuPosition;
    if (start.DokuEnabled && config.Read(Settings::withDocuments)) {
        auto place = std::make_unique<Place>(Place::Documents, chapter.GetPositionKey());
        place->runningNumber = chapter.GetEntryLfdNr();
        // Kept with the place, so this chapter stays in its language when the user's changes.
        // Entries of the structure leave it empty and follow the user.
        place->language = chapter.GetSprache();
        m_tree->Add(nullptr, chapter.GetCaption(GetDbs()), GetNamedPicture(u"imgFolderClose"_s), std::move(place));
    }
    const TEDocuPosition &schematic = start.EDocuPosition;
    if (!start.EDocuEnabled || !IsEDocuSupported(config))
        return;
    TVakRecord entry;
    // A node becomes a folder to be filled later. Otherwise the position names a single entry,
    // which is left out when ESTRUCT does not have it.
    if (schematic.IsNode())
        m_tree->Add(
            nullptr, schematic.GetTitle(GetDbs(), GetDataBaseLanguage()), GetNamedPicture(u"imgFolderClose"_s),
            std::make_unique<Place>(Place::Schematics, VersionedKey{schematic.GetKey(), schematic.GetVersion()}));
    else if (GetDbs().GetRecord(entry, u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s, u"ES_LFDNR"_s},
                                {schematic.GetKey(), schematic.GetVersion(), schematic.GetEntryLfdNr()}))
        AddSchematic(nullptr, entry);
}

void CatalogueForm::AddStructureEntry(DataTreeItem *parent, const TVakRecord &row)
{
    const QString type = row.Value(u"S_TYP"_s);
    // Any other type, an empty one included, makes a folder.
    const auto kind = type == "K"_L1   ? Place::Assembly
                      : type == "D"_L1 ? Place::Documents
                      : type == "E"_L1 ? Place::Schematics
                                       : Place::Structure;
    // A folder is known by the node it leads to, the others by the key of what they show.
    // ReadPlacesAbove() searches by the same fields, so the two have to change together.
    const VersionedKey id =
        kind == Place::Structure ? row.GetKey(u"S_VKNOTEN"_s, u"S_VVER"_s) : row.GetKey(u"S_KVARI"_s, u"S_KVER"_s);
    const QString text =
        GetDbs().GetLanguageText(u"STRUKT.S_TEXT"_s, GetDataBaseLanguage(), row.Value(u"S_TEXT"_s), true);
    TPicture icon = GetVisObject().GetNamedPicture(row.Value(u"S_ICON"_s), -1, true);
    if (icon.IsEmpty())
        icon = GetNamedPicture(u"imgFolderClose"_s);
    // Drops each ampersand: "&Motor" is shown as "Motor".
    m_tree->Add(parent, QString(text).remove(u'&'), icon, std::make_unique<Place>(kind, id));
}

void CatalogueForm::AddAssembly(DataTreeItem &parent, const VersionedKey &assembly, const QString &runningNumber)
{
    auto place = std::make_unique<Place>(Place::Assembly, assembly);
    place->runningNumber = runningNumber;
    // Added without a text, as the heading takes a database read; GetHeading() does that when it
    // is asked for.
    m_tree->Add(&parent, {}, GetNamedPicture(u"imgBaugruppe"_s), std::move(place));
}

QString CatalogueForm::GetHeading(const DataTreeItem &item)
{
    auto *place = item.Get<Place>();
    // Null means not read yet. A heading that was read as empty but is not null is not read again.
    if (place && place->heading.isNull())
        place->heading = GetModuleHeadingLineIfHead(GetDbs(), GetVisObject(), nullptr, place->id, place->id.number,
                                                    GetDataBaseLanguage(), GetViewerLanguage(), true);
    return place ? place->heading : QString();
}

// The tree shows an assembly once, though several entries may lead to it; a number says which one did.
DataTreeItem *CatalogueForm::FindInner(DataTreeItem &item, const VersionedKey &assembly, const QString &runningNumber)
{
    Fill(item);
    DataTreeItem *inner = FindChild(item, assembly);
    // Say B is entry 10 and entry 50 of A. Fill() stored 10; opening row 50 sets 50 here, and
    // PathOf() then names the entry that was used. An empty number keeps the one known.
    if (inner && !runningNumber.isEmpty())
        inner->Get<Place>()->runningNumber = runningNumber;
    return inner;
}

void CatalogueForm::Fill(DataTreeItem &item)
{
    Place *place = item.Get<Place>();
    if (!place || place->isFilled)
        return;
    qDeleteAll(item.takeChildren()); // of an attempt that failed
    if (place->kind == Place::Structure) {
        for (const TVakRecord &row : ReadNodeEntries(GetDbs(), GetStructureTable(), place->id))
            AddStructureEntry(&item, row);
    } else if (place->kind == Place::Schematics) {
        for (const TVakRecord &row : ReadNodeEntries(GetDbs(), GetSchematicTable(), place->id))
            AddSchematic(&item, row);
    } else if (place->kind == Place::Assembly) {
        TEbenenDaten level;
        // An assembly that is used several times gets one item, with the number of its first
        // entry.
        QSet<VersionedKey> known;
        for (const TVakRecord &row : ReadPartsList(GetDbs(), place->id, level)) {
            const VersionedKey assembly = GetInnerAssembly(row);
            // Rows that lead to no assembly, such as those of plain parts, get no item.
            if (assembly.IsEmpty() || known.contains(assembly))
                continue;
            known.insert(assembly);
            AddAssembly(item, assembly, row.Value(u"K_LFDNR"_s));
        }
    }
    place->isFilled = true;
}

// Nothing is shown when that fails, as without the server: then the same can be chosen once more.
void CatalogueForm::ShowPage(const std::function<void()> &page)
{
    try {
        page();
    } catch (...) {
        // Otherwise the view could take the assembly for shown already when it is chosen again,
        // and not read it.
        m_assembly->Forget();
        m_contents->clear();
        m_pages->setCurrentWidget(m_contents);
        m_tree->SetPopupMenu(nullptr);
        // The contents page is no visit, so nothing is added; the arrows are set so that Back
        // leads to the last visit.
        NoteVisit();
        throw;
    }
    NoteVisit();
}

void CatalogueForm::ShowItem(DataTreeItem &item)
{
    const Place *place = item.Get<Place>();
    // Comes first because ShowContents() lists the children. The place itself stays valid, as only
    // the children are replaced.
    Fill(item);
    if (place->kind == Place::Assembly) {
        m_assembly->ShowAssembly(PathOf(item));
        m_pages->setCurrentWidget(m_assembly);
    } else if (place->kind == Place::Documents) {
        TDokuKapitelPosition start;
        start.SetPosition(place->language.isEmpty() ? GetDokuLanguage() : place->language, place->id,
                          place->runningNumber);
        m_documents->SetStartPosition(start);
        m_pages->setCurrentIndex(2);
    } else if (place->kind == Place::Schematic) {
        // When the diagram cannot be shown, the page that was there stays.
        if (m_schematic->ShowSchematic(place->id))
            m_pages->setCurrentWidget(m_schematic);
    } else {
        ShowContents(item);
    }
}

// Null when the tree does not lead to it. What belongs to the open machine comes first.
DataTreeItem *CatalogueForm::FindAssembly(const VersionedKey &assembly)
{
    const DataTreeItem *selected = m_tree->GetSelectedItem();
    // With a folder of the structure selected no machine counts as open, and the whole tree is
    // searched.
    const bool isInMachine = selected && selected->Get<Place>()->kind != Place::Structure;
    const DataTreeItem *machine = isInMachine ? selected->Parent() : nullptr;
    while (machine && machine->Get<Place>()->kind != Place::Structure)
        machine = machine->Parent();
    DataTreeItem *item = machine ? FindAssemblyBelow(*machine, {assembly}) : nullptr;
    // The machine is then the only top item, so the search below it has covered everything and a
    // second one would find no more.
    const bool isWholeTree = machine && !machine->Parent() && m_tree->topLevelItemCount() == 1;
    return item || isWholeTree ? item : FindAssemblyBelow(*m_tree->invisibleRootItem(), {assembly});
}

// One of them. Goes up to the nearest place that the tree has already, and the same way down again.
DataTreeItem *CatalogueForm::FindAssemblyBelow(const QTreeWidgetItem &folder, const QSet<VersionedKey> &assemblies)
{
    // Maps each place to the next one on the way down to a target. With A in the parts list of B
    // and B in node N, next is B to A and N to B; once N is found in the tree, the way down is N,
    // B, A.
    QHash<PlaceKey, PlaceKey> next; // on the way down, which ends at itself
    for (const VersionedKey &assembly : assemblies)
        next[{Place::Assembly, assembly}] = {Place::Assembly, assembly};
    bool hasGrown = false;
    // First in, first out, so the places nearest to a target are tried before those further up. An
    // empty set of targets gives null at once.
    for (QList<PlaceKey> waiting = next.keys(); !waiting.isEmpty();) {
        PlaceKey step = waiting.takeFirst();
        if (DataTreeItem *item = FindItem(folder, step)) {
            while (item && step != next[step]) {
                step = next[step];
                // Has to be read before Fill() sets the flag. It tells whether the tree has gained
                // places that were not there when earlier steps were looked up.
                hasGrown |= !item->Get<Place>()->isFilled;
                Fill(*item);
                item = FindPlace(*item, step.first, step.second);
            }
            if (item)
                return item;
            continue; // the filter hides what leads on from there
        }
        for (const PlaceKey &above : ReadPlacesAbove(GetDbs(), step)) {
            // Keeps the first, shortest way on from each place, and ends the search where places
            // contain each other.
            if (!next.contains(above)) {
                next[above] = step;
                waiting << above;
            }
        }
    }
    // Repeats only if this pass filled a place for the first time; with the same tree the result
    // would be the same.
    return hasGrown ? FindAssemblyBelow(folder, assemblies) : nullptr; // another way may begin at what is there now
}

// Circuit diagrams

void CatalogueForm::AddSchematic(DataTreeItem *parent, const TVakRecord &row)
{
    const VersionedKey entry = row.GetKey(u"ES_DESTSCHEMAENTRY"_s, u"ES_DESTSCHEMAENTRYVER"_s);
    const VersionedKey inner = row.GetKey(u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s);
    const QString title = GetDbs().GetFieldLanguageText(u"ESTRUCT"_s, u"ES_TITLE"_s, GetDataBaseLanguage(),
                                                        row.Value(u"ES_TITLE"_s), true);
    // An entry without a diagram of its own leads to another node and becomes a folder for it.
    if (entry.IsEmpty())
        m_tree->Add(parent, title, GetNamedPicture(u"imgFolderClose"_s),
                    std::make_unique<Place>(Place::Schematics, inner));
    else
        m_tree->Add(parent, title, GetNamedPicture(u"imgEDocu"_s), std::make_unique<Place>(Place::Schematic, entry));
}

// Opens the nodes of diagrams that the tree shows, each once: they may lie in each other.
DataTreeItem *CatalogueForm::FindSchematic(const VersionedKey &entry)
{
    QSet<VersionedKey> known;
    // The iterator goes from an item to its first child, so children added by Fill() during the
    // walk are visited too.
    for (QTreeWidgetItemIterator it(m_tree); *it; ++it) {
        auto *item = static_cast<DataTreeItem *>(*it);
        if (Shows(*item, Place::Schematic, entry))
            return item;
        const Place *place = item->Get<Place>();
        // Nodes that contain each other would otherwise be filled again at every depth, and the
        // walk would not end.
        if (!place || place->kind != Place::Schematics || known.contains(place->id))
            continue;
        known << place->id;
        Fill(*item);
    }
    return nullptr;
}

bool CatalogueForm::ShowSchematic(const VersionedKey &schema)
{
    const TVakRecord entry = m_schematic->FindEntry(schema);
    // Comes before any change to the tree, so a diagram that cannot be shown leaves selection and
    // page alone.
    if (!m_schematic->ShowSchematic(entry))
        return false;
    if (DataTreeItem *place = FindSchematic(entry.GetKey(u"EH_SCHEMAENTRY"_s, u"EH_SCHEMAENTRYVER"_s)))
        m_tree->Reveal(*place);
    else
        m_tree->clearSelection();
    // Needed when the tree has no item for the diagram: no selection then shows the page and notes
    // the visit.
    m_pages->setCurrentWidget(m_schematic);
    NoteVisit();
    return true;
}

bool CatalogueForm::ShowSchematicItem(const TEDocuFromMechanikLink &item)
{
    return ShowSchematic(item.schema) && m_schematic->SelectItem(item.itemType, item.itemId);
}

void CatalogueForm::FilterChanged(QObject *)
{
    // Copies, because making the tree anew and revealing items in it add visits of their own.
    const auto visits = m_visits;
    const qsizetype visit = m_visit;
    const bool isVisit = GetVisit() != Visit();
    // What the filter hides now gives way to the place nearest to it.
    const bool isThere = ShowAgain() || !isVisit || ShowVisit(visits[visit]);
    m_visits = visits; // else nobody has gone anywhere
    m_visit = visit;
    // If the place is gone, its visit goes too and the one before becomes current. With A, B, C
    // and B hidden, A, C remains; if the nearest place X is an assembly, NoteVisit() makes that A,
    // X.
    if (isThere)
        KeepVisit();
    else
        m_visits.removeAt(m_visit--);
    NoteVisit();
}

// What the library asks for

bool CatalogueForm::ShowAssembly(const VersionedKey &assembly, const VersionedKey &part)
{
    // An unknown assembly changes nothing on the screen.
    if (!GetDbs().BaugruppeExists(assembly))
        return false;
    if (GetAssembly() && *GetAssembly() == assembly) {
        // It may lie in several places: the one that is open is meant.
    } else if (DataTreeItem *item = FindAssembly(assembly)) {
        m_tree->Reveal(*item);
    } else {
        // No item leads there, so none may stay selected; the path then consists of this assembly
        // alone.
        m_tree->clearSelection();
        TNavigationPath path;
        path.AddModuleId(assembly);
        ShowPage([&] {
            m_assembly->ShowAssembly(path);
            m_pages->setCurrentWidget(m_assembly);
        });
    }
    // Also false when the assembly is shown but has no entry for the part.
    return part.IsEmpty() || m_assembly->SelectMaterial(part);
}

// Selects nothing, but the search may fill parts of the tree on its way.
bool CatalogueForm::HasAssembly(const VersionedKey &assembly)
{
    return GetDbs().BaugruppeExists(assembly) && FindAssembly(assembly);
}

bool CatalogueForm::OffersPart(const VersionedKey &part)
{
    // Gathers the entries that use the part and, from database version 5.1 on, those found through
    // substitution.
    TVakRecords places, replaced;
    GetDbs().ReadVerwendungen(part, places);
    if (GetConfig().GetDataBaseVersion() >= 5.1)
        FindSubstituteUsages(GetDbs(), replaced, part, true);
    places.AppendCopies(replaced);
    EntryFilter filter(GetDbs());
    QSet<VersionedKey> assemblies;
    for (const TVakRecord &place : std::as_const(places)) {
        if (filter.Passes(place))
            assemblies << place.GetKey(u"K_VARI"_s, u"K_VER"_s);
    }
    // A part used nowhere counts as offered. If it is used but the filter passes none of its
    // places, the set is empty, the search finds nothing and the answer is false.
    return places.Count() == 0 || FindAssemblyBelow(*m_tree->invisibleRootItem(), assemblies);
}

bool CatalogueForm::ShowPlace(const VersionedKey &assembly, const VersionedKey &drawing, const QString &text)
{
    if (!ShowAssembly(assembly))
        return false;
    m_assembly->MarkPlace(drawing, text);
    return true;
}

bool CatalogueForm::ShowPath(const TNavigationPath &path)
{
    DataTreeItem *above = nullptr;
    DataTreeItem *item = FindPath(path, above);
    if (item)
        m_tree->Reveal(*item);
    return item;
}

// Null when the tree does not lead there; it leads to the one above then, if to any.
DataTreeItem *CatalogueForm::FindPath(const TNavigationPath &path, DataTreeItem *&above)
{
    // If the first assembly is not found, above is not touched, so callers have to pass it as
    // null.
    DataTreeItem *item = path.Count() > 0 ? FindAssembly(path.GetModuleId(0).module) : nullptr;
    for (int i = 1; item && i < path.Count(); ++i) {
        above = item;
        // The number of the entry that leads to a step is kept with the step before, as PathOf()
        // writes it: for A/50, B this looks in A for B and notes 50.
        item = FindInner(*item, path.GetModuleId(i).module, path.GetModuleId(i - 1).runningNumber);
    }
    return item;
}

// Tells only that the catalogue names a file; whether it exists is checked by ShowDocument().
bool CatalogueForm::HasDocument(const QString &language, const VersionedKey &document) const
{
    QString file, storedName;
    GetDbs().GetDokuFile(language, document, file, storedName);
    return !file.isEmpty();
}

// The documents of a medium have the password of its data; empty for a plain file.
static QString GetDocumentKey(TVakDbs &database, const QString &file)
{
    const QString password = ReadDatabasePassword(database);
    TFastMemoryStream content;
    // Decrypting is just the test here and the content is dropped. A file that cannot be read with
    // the password is treated as plain.
    return !password.isEmpty() && IsExistingFile(file) && DecryptFileToStream(file, content, password) ? password
                                                                                                       : QString();
}

// A plain page stays whole in the browser when this program ends. Browsers refuse scripts and frames much of what they
// do when the page is a file.
static bool NeedsServer(const QString &file, const QString &key)
{
    // A document with a key goes through the server, whatever its type. Of the plain ones, only
    // local files of the served types that do not stand alone are looked into below.
    if (!key.isEmpty() || !IsServedDocument(file) || IsHttpUrl(file) || IsServedAlone(file))
        return !key.isEmpty();
    QByteArray page;
    ReadFileToString(file, page);
    page = page.toLower();
    // "<frame" also matches "<frameset". A page with "<html" and plain text is opened as a file;
    // with a script in it, or without "<html", it goes through the server.
    return !page.contains("<html") || page.contains("<script") || page.contains("<frame") || page.contains("<iframe");
}

bool CatalogueForm::ShowDocument(const QString &language, const VersionedKey &document, int page, const QString &word)
{
    QString file, storedName;
    GetDbs().GetDokuFile(language, document, file, storedName);
    // Two failures are kept apart: false when the catalogue has no such document, an exception
    // when it names a local file that is missing.
    if (file.isEmpty())
        return false;
    if (!IsHttpUrl(file) && !IsExistingFile(file))
        throw CVException(TranslateText(u"!!Datei nicht gefunden:"_s) + u' ' + PathMap::ToNative(file));
    const QString key = GetDocumentKey(GetDbs(), file);
    TVakRecord record;
    GetDbs().ReadDokuRecord(record, language, document);
    // If the PDF window does not take the file, it goes on to the launcher like other documents.
    if (IsExtInList(GetFileExtWithoutDot(file), {"pdf"_L1}) &&
        ShowPdfWindow({file, key, record.ValueOrEmpty(u"D_TITEL"_s), page, word}, GetMainPanel()->window()))
        return true;
    return ProgramLauncher::OpenDocument(NeedsServer(file, key) ? BuildDocServerUrl(file, key) : file);
}

bool CatalogueForm::ShowChapterEntry(const TDokuKapitelPosition &position)
{
    TVakRecord entry;
    // False when the entry is missing or its document is not in the catalogue. An empty page field
    // gives page 0, as toInt() does for text that is no number.
    return GetDbs().ReadKapitelRecord(entry, position.GetSprache(), position.GetPositionKey(),
                                      position.GetEntryLfdNr()) &&
           ShowDocument(entry.Value(u"K_DSPRACH"_s), entry.GetKey(u"K_NR"_s, u"K_NRVER"_s),
                        entry.ValueOrEmpty(u"K_SEITE"_s).toInt());
}

#include "moc_catalogue_form.cpp"
