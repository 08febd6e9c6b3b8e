/*
 * Shows the chapters and documents under one root as a tree and lets people edit, add, import,
 * move, copy and delete entries. Tree items own copies of the entries; commands read the entry or
 * chapter concerned again, change and store that copy, and then have the loader refresh the tree
 * by chapter key. The selected entry is cloned once more into m_entry, which the field panel
 * edits. SaveFields stores m_entry before a command, a change of language or selection, and
 * closing. The clipboard holds a copy too, so whatever renames, saves or deletes entries must keep
 * m_clip up to date.
 */
#include "host/authoring/chapter_editor.h"

#include "host/authoring/edit_field_panel.h"
#include "host/authoring/key_search.h"
#include "host/authoring/record_editor.h"

#include "serialstart/chapter_tree.h"
#include "ui/choice_edits.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/message_dialogs.h"
#include "ui/saving.h"
#include "ui/tool_bars.h"

#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "catalog/directory_import.h"
#include "catalog/document_sources.h"
#include "catalog/edit_fields.h"
#include "catalog/viewer_start.h"
#include "config/medium_files.h"

#include <QFormLayout>
#include <QSplitter>

namespace
{
// The loader's node together with the entry that it owns. EntryOf casts without a check, so nodes
// of this tree have to come from MakeItem.
struct ChapterItem : TreeNode {
    std::unique_ptr<TDokuKnoten> entry;
};

const TDokuKnoten &EntryOf(const TreeNode &node)
{
    return *static_cast<const ChapterItem &>(node).entry;
}

// Unlike the overload for nodes, this one accepts null and returns null for it.
const TDokuKnoten *EntryOf(const DataTreeItem *item)
{
    const auto *node = item ? item->Get<ChapterItem>() : nullptr;
    return node ? node->entry.get() : nullptr;
}

// Identifies a chapter for the loader. The separator keeps the parts distinct: number "1" with
// version "23" would otherwise equal number "12" with version "3".
QString KeyOf(const LocalizedKey &chapter)
{
    return QStringList{chapter.language, chapter.key.number, chapter.key.version}.join(u'\n');
}

// An item that opens a chapter is keyed by that chapter, so entries that open the same one share a
// key, the one Refresh looks for. Other items are keyed by their own record. Without a title of
// its own, an entry shows that of its document.
std::unique_ptr<TreeNode> MakeItem(std::unique_ptr<TDokuKnoten> entry)
{
    auto item = std::make_unique<ChapterItem>();
    const LocalizedKey chapter = entry->GetOpenedChapter();
    item->caption = entry->GetChildTitle();
    if (item->caption.isEmpty())
        item->caption = entry->GetDocument().GetTitel();
    item->canOpen = !chapter.IsEmpty();
    item->key = item->canOpen ? KeyOf(chapter) : entry->GetKeyValues().join(u'\n');
    // Moved last, since caption and key are read from the entry before.
    item->entry = std::move(entry);
    return item;
}

bool IsRoot(const TDokuKnoten &entry)
{
    return entry.IsRootNode() || entry.IsRootOfOrphans();
}

// Entries of chapters that nothing opens; null when there are none.
std::unique_ptr<TreeNode> MakeOrphans(const TDokuKnoten &root, TVakDbs &database)
{
    // CreateRootOfOrphans turns the object itself into the other root, so it gets a clone and the
    // caller's root stays what it was.
    std::unique_ptr<TDokuKnoten> orphans = root.Clone();
    orphans->CreateRootOfOrphans(database);
    if (orphans->ChildCount() == 0)
        return nullptr;
    std::unique_ptr<TreeNode> item = MakeItem(std::move(orphans));
    item->caption = TranslateText(u"!!Verwaiste Einträge"_s);
    return item;
}

// The place of an entry that was deleted may have been given to another one: that has nothing in common with it.
bool IsSameEntry(const TDokuKnoten &entry, const TDokuKnoten &other)
{
    const TDokuKnoten::FieldNames &names = entry.Names();
    // One equal value that is not empty is enough: an entry renamed from "A" to "B" that still has
    // document 7 is the same one. Two empty values prove nothing and do not count.
    return std::ranges::any_of(
        QStringList{names.title, names.document.number, names.child.number}, [&](const QString &field) {
            const QString value = entry.GetOriginalValue(entry.GetTableName(), field);
            return !value.isEmpty() && value == other.GetOriginalValue(other.GetTableName(), field);
        });
}

class NewChapterForm : public TCVForm
{
public:
    // Create raises what people must correct.
    NewChapterForm(QWidget *owner, std::function<void(const QString &title, const QString &number)> create)
        : TCVForm(owner), Title(Named(u"Title"_s, new QLineEdit)), Number(Named(u"Number"_s, new QLineEdit))
    {
        setObjectName(u"NewChapterForm"_s);
        setWindowTitle(u"!!Neues Kapitel"_s);
        auto *panel = new QWidget;
        auto *fields = new QFormLayout(panel);
        fields->addRow(u"!!Titel"_s, Title);
        fields->addRow(u"!!Nummer"_s, Number);
        auto *hint = new QLabel(u"!!Die Dokumentation einer Maschine hat deren Nummer. Ohne Angabe wird eine Nummer "
                                "vergeben, sobald etwas im Kapitel liegt."_s);
        hint->setWordWrap(true);
        fields->addRow(hint);
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this, create = std::move(create)] {
            // An exception from create skips accept, so the form stays open with what was typed.
            create(Title->text().trimmed(), Number->text().trimmed());
            accept();
        };
        LayOutDialog(this, nullptr, buttons)->addWidget(panel, 1);
        connect(Title, &QLineEdit::textChanged, this,
                [=](const QString &text) { buttons->GetButton(btOK)->setEnabled(!text.trimmed().isEmpty()); });
        // The signal comes only with a change, so the state for the empty title has to be set
        // here. A title of nothing but spaces counts as empty, too.
        buttons->GetButton(btOK)->setEnabled(false);
        ResizeToText(70, 15);
        PrepareLayout();
        Title->setFocus();
    }

    QLineEdit *const Title;
    QLineEdit *const Number;
};

// False when the user cancels.
bool AskCopyToPool(bool &copyToPool, const QString &file = {})
{
    QString question = TranslateText(u"!!Wo sollen die Dateien liegen?"_s);
    if (IsExecutableDocument(file))
        question +=
            u"\r\n\r\n"_s +
            TranslateText(u"!!Zu einem Programm gehört sein Ordner: in den Pool kommen alle %1 Dateien in %2, und "
                          "von dort auf Medien."_s)
                .arg(GetProgramFiles(file).size())
                .arg(PathMap::ToNative(UniExtractFileDir(file)));
    const int choice =
        ChooseCommandLink(question, {TranslateText(u"!!Im Dokumentenpool des Katalogs: sie werden dorthin kopiert."_s),
                                     TranslateText(u"!!Wo sie sind: der Katalog merkt sich nur ihren Ort."_s)});
    // Choice 0 is the pool, 1 leaves the files where they are, and a negative one is a cancel. The
    // flag is written even then, so callers must look at the result first.
    copyToPool = choice == 0;
    return choice >= 0;
}

// Others may have deleted or renamed whose documents these are: nobody would find new ones.
void RequireOwner(TVakDbs &database, const TDokuKnoten &root)
{
    // A root of another type has no owner to check: both keys stay empty and both tests are passed
    // over.
    const auto *links = dynamic_cast<const TDokuLinkKnoten *>(&root);
    const VersionedKey assembly = links ? links->GetOwnerModule() : VersionedKey();
    const VersionedKey part = links ? links->GetOwnerMaterial() : VersionedKey();
    if (!assembly.IsEmpty() && !database.BaugruppeExists(assembly))
        throw CVException(TranslateText(u"!!Die Baugruppe \"%1\" gibt es nicht."_s).arg(assembly.number));
    if (!part.IsEmpty() && !database.RecordExists(PartTable, {PartNumber, u"M_VER"_s}, part.Values()))
        throw CVException(TranslateText(u"!!Das Material \"%1\" gibt es nicht."_s).arg(part.number));
}

void ShowErrors(const TCVErrorCascade &errors)
{
    if (errors.Count() == 0)
        return;
    QString text = TranslateText(errors.HasErrors() ? u"!!Nicht alle Dateien wurden übernommen."_s
                                                    : u"!!Warnungen beim Speichern."_s) +
                   u"\r\n"_s;
    constexpr int enough = 5; // the rest stands in the details
    // Of eight messages, five are listed and dots follow; exactly five are listed without dots.
    for (int i = 0; i < std::min(errors.Count(), enough); ++i) {
        const TCVError &error = errors.GetError(i);
        text += u"\r\n"_s + TranslateText(error.Message) + error.Details.join(QString());
    }
    if (errors.Count() > enough)
        text += u"\r\n..."_s;
    errors.ShowCascade(text, nullptr, mtWarning);
}
} // namespace

ChapterEditor::ChapterEditor(QObject *owner, std::unique_ptr<TDokuKnoten> root, const QString &caption,
                             ChapterClipboard &clipboard)
    : TVakForm(owner), m_root(std::move(root)), m_caption(caption), m_language(new TCVComboSprachEdit),
      m_tree(new DataTree), m_loader(*m_tree), m_menu(new QMenu(m_tree)), m_chapter(new QLabel), m_document(new QLabel),
      m_usage(new QLabel), m_renameChapter(new QPushButton(u"!!Ändern..."_s)),
      m_chooseDocument(new QPushButton(u"!!Wählen..."_s)), m_clearDocument(new QPushButton(u"!!Lösen"_s)),
      m_editDocument(new QPushButton(u"!!Bearbeiten..."_s)), m_clip(clipboard)
{
    setObjectName(u"ChapterEditor"_s);
    setWindowTitle(caption);
    auto *parts = new QSplitter;
    // Both panels must exist before ShowTree, because selecting an item fills the fields and
    // labels of the entry panel.
    parts->addWidget(MakeTreePanel());
    parts->addWidget(MakeEntryPanel());
    parts->setSizes({1000, 1000}); // a ratio
    LayOutDialog(this, nullptr, new TCVButtonPanel(dsCustom, {btSchliessen}))->addWidget(parts, 1);
    ResizeToText(150, 40);
    PrepareLayout();
    ShowTree();
    m_tree->setFocus();
}

ChapterEditor::~ChapterEditor() = default;

// Enter takes over what was typed, and more can follow.
void ChapterEditor::keyPressEvent(QKeyEvent *event)
{
    // Handled here instead of in the base class, which gets all other keys. Guarded, since Qt does
    // not support exceptions that leave an event handler.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        Guarded([this] { SaveFields(); })();
    else
        TVakForm::keyPressEvent(event);
}

// The name becomes the action's object name, by which ShowSelected decides what is enabled: "Cut",
// "Copy" and "Delete" in full, "Move" and "Paste" as beginnings. Renaming a command can therefore
// change when it is available.
void ChapterEditor::AddCommand(const QString &name, const QString &picture, const QString &caption, Command command,
                               const QKeySequence &key)
{
    // Input is saved first. If that raises, the command does not run, so it never works on an
    // entry with changes still pending.
    const auto run = [this, command] {
        SaveFields();
        (this->*command)();
    };
    QAction *action = AddListCommand(*m_tree, caption, run, key);
    action->setIcon(GetNamedPicture(picture).Icon());
    action->setObjectName(name);
}

QWidget *ChapterEditor::MakeTreePanel()
{
    m_language->setObjectName(u"Language"_s);
    m_language->FillLanguages(GetConfig());
    m_language->SetValue(GetDokuLanguage());
    // ShowTree replaces the entry being edited, so its input has to be stored before.
    m_language->OnChange = [this] {
        SaveFields();
        ShowTree();
    };

    m_tree->setObjectName(u"Chapters"_s);
    m_tree->SetPopupMenu(m_menu);
    AddCommand(u"AddChapter"_s, u"ImgNew"_s, u"!!Neues Kapitel..."_s, &ChapterEditor::AddChapter, Qt::Key_Insert);
    AddCommand(u"AddDocument"_s, u"ImgDoku"_s, u"!!Dokument aus dem Katalog..."_s, &ChapterEditor::AddDocument);
    AddCommand(u"AddFile"_s, u"imgOpen"_s, u"!!Dokument aus einer Datei..."_s, &ChapterEditor::AddFile);
    AddCommand(u"ImportFolder"_s, u"ImgImportFiles"_s, u"!!Verzeichnisstruktur als Kapitelbaum einfügen"_s,
               &ChapterEditor::ImportFolder);
    m_menu->addSeparator();
    AddCommand(u"Cut"_s, u"ImgCutClipboard"_s, u"!!Ausschneiden"_s, &ChapterEditor::Cut, QKeySequence::Cut);
    AddCommand(u"Copy"_s, u"ImgToClipboard"_s, u"!!Kopieren"_s, &ChapterEditor::Copy, QKeySequence::Copy);
    AddCommand(u"Paste"_s, u"ImgFromClipboard"_s, u"!!Einfügen"_s, &ChapterEditor::Paste, QKeySequence::Paste);
    AddCommand(u"PasteLink"_s, u"ImgLink"_s, u"!!Als Verweis einfügen"_s, &ChapterEditor::PasteLink);
    m_menu->addSeparator();
    AddCommand(u"MoveUp"_s, u"ImgButtonUp"_s, u"!!Nach oben"_s, &ChapterEditor::MoveUp, Qt::CTRL | Qt::Key_Up);
    AddCommand(u"MoveDown"_s, u"ImgButtonDown"_s, u"!!Nach unten"_s, &ChapterEditor::MoveDown, Qt::CTRL | Qt::Key_Down);
    AddCommand(u"Delete"_s, u"ImgDelete"_s, u"!!Löschen"_s, &ChapterEditor::Delete, QKeySequence::Delete);
    m_menu->addSeparator();
    AddCommand(u"Refresh"_s, u"ImgRefresh"_s, u"!!Aktualisieren"_s, &ChapterEditor::Reload, QKeySequence::Refresh);
    m_tree->OnSelect = [this] { SelectionChanged(); };
    // Reads the children from a clone, so the entry that the item owns is left alone.
    m_loader.OnChildren = [this](const TreeNode &node, TreeLoader::Nodes &entries) {
        const std::unique_ptr<TDokuKnoten> chapter = EntryOf(node).Clone();
        for (int i = 0; i < chapter->ChildCount(); ++i)
            entries.push_back(MakeItem(chapter->GetChild(i).Clone()));
        // Only the real root gets the orphans, as its last child, and only if there are some.
        if (std::unique_ptr<TreeNode> orphans = chapter->IsRootNode() ? MakeOrphans(*chapter, GetDbs()) : nullptr)
            entries.push_back(std::move(orphans));
        return true;
    };
    m_loader.OnUpdate = [](DataTreeItem &item) {
        item.setIcon(0, GetChapterPicture(item, !EntryOf(&item)->GetDocuKey().IsEmpty()).Icon());
        item.SetBold(EntryOf(&item)->IsShowBold());
    };

    auto *toolBar = new TCVEditToolBar;
    toolBar->BuildFromMenu(m_menu);
    auto *panel = new QWidget;
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(m_language);
    layout->addWidget(toolBar);
    layout->addWidget(m_tree, 1);
    return panel;
}

QWidget *ChapterEditor::MakeEntryPanel()
{
    auto *panel = new QWidget;
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    auto *rows = new QFormLayout;
    const auto addRow = [&](const QString &caption, const QString &name, QLabel *label,
                            std::initializer_list<std::pair<QPushButton *, Command>> buttons) {
        auto *row = new QHBoxLayout;
        label->setObjectName(name);
        label->setWordWrap(true);
        // Titles are data: QLabel would otherwise guess at the format and might interpret one that
        // looks like markup.
        label->setTextFormat(Qt::PlainText);
        rows->addRow(caption, label);
        row->addStretch();
        for (const auto &[button, command] : buttons) {
            // An auto-default button would react to Enter, which keyPressEvent uses to save the
            // fields.
            button->setAutoDefault(false);
            // The command is copied into the handler, which is called long after the loop and its
            // list of buttons are gone.
            connect(button, &QPushButton::clicked, this, Guarded([this, command = command] {
                        SaveFields();
                        (this->*command)();
                    }));
            row->addWidget(button);
        }
        if (buttons.size() > 0)
            rows->addRow(row); // titles need the width
    };
    m_renameChapter->setObjectName(u"RenameChapter"_s);
    m_chooseDocument->setObjectName(u"ChooseDocument"_s);
    m_clearDocument->setObjectName(u"ClearDocument"_s);
    m_editDocument->setObjectName(u"EditDocument"_s);
    addRow(u"!!Kapitel"_s, u"Chapter"_s, m_chapter, {{m_renameChapter, &ChapterEditor::RenameChapter}});
    addRow(u"!!Dokument"_s, u"Document"_s, m_document,
           {{m_chooseDocument, &ChapterEditor::ChooseEntryDocument},
            {m_clearDocument, &ChapterEditor::ClearEntryDocument},
            {m_editDocument, &ChapterEditor::EditEntryDocument}});
    addRow(u"!!Verwendung"_s, u"Usage"_s, m_usage, {});
    const int margin = style()->pixelMetric(QStyle::PM_LayoutLeftMargin);
    rows->setContentsMargins(margin, 0, margin, 0); // as the fields below
    layout->addLayout(rows);

    TEditFelder fields;
    // The root's table decides which fields the entries have: chapters and links to documents are
    // edited with different sets.
    if (m_root->GetTableName() == "KAPITEL"_L1)
        fields.InitForChapters(GetDbs());
    else
        fields.InitForDocumentLinks(GetDbs());
    m_fields = new EditFieldPanel(*this, fields);
    layout->addWidget(m_fields, 1);
    return panel;
}

void ChapterEditor::ShowTree()
{
    const WaitCursor waiting;
    // CreateRootNode changes the object, so m_root is kept as a template from which the tree can
    // be built again for any language.
    std::unique_ptr<TDokuKnoten> root = m_root->Clone();
    root->CreateRootNode(GetDbs(), m_language->GetValue());
    std::unique_ptr<TreeNode> top = MakeItem(std::move(root));
    top->caption = m_caption;
    DataTreeItem *item = m_loader.SetRoot(std::move(top));
    item->setExpanded(true);
    m_tree->Reveal(*item);
    ShowSelected();
}

void ChapterEditor::Reload()
{
    // ShowTree is handed over for the loader to call. ShowSelected follows in any case, so that
    // m_entry and the labels match the entry that is selected afterwards.
    m_loader.Reload([this] { ShowTree(); });
    ShowSelected();
}

void ChapterEditor::Refresh(const LocalizedKey &chapter)
{
    m_hasChanged = true;
    m_loader.Refresh(KeyOf(chapter));
    // Any change can make orphans or give them a place again, so their node is refreshed with the
    // chapter. The count is read anew in each turn, as refreshing may alter the items.
    for (int i = 0; i < m_tree->TopItem(0)->childCount(); ++i) {
        const TDokuKnoten *entry = EntryOf(m_tree->TopItem(0)->Child(i));
        if (entry && entry->IsRootOfOrphans())
            m_loader.Refresh(KeyOf(entry->GetOpenedChapter()));
    }
}

// The selected entry

const TDokuKnoten *ChapterEditor::GetSelected() const
{
    // Null without a selection and for both kinds of root. Copy, Delete and Move dereference the
    // result untested and rely on ShowSelected having disabled their actions.
    const TDokuKnoten *entry = EntryOf(m_tree->GetSelectedItem());
    return entry && !IsRoot(*entry) ? entry : nullptr;
}

void ChapterEditor::SelectionChanged()
{
    // When saving fails, the handler below goes back to the old item, which can call this method
    // again. Returning here keeps the faulty input in the fields instead of saving it a second
    // time or overwriting it.
    if (m_entryItem && m_tree->GetSelectedItem() == m_entryItem)
        return; // back at what is wrong there
    try {
        SaveFields();
    } catch (...) {
        m_tree->Reveal(*m_entryItem);
        throw;
    }
    ShowSelected();
}

void ChapterEditor::SaveFields()
{
    // Without changes this does nothing, so it can be called ahead of any command.
    if (!m_entry || !m_entry->IsModified())
        return;
    m_fields->CheckValues();
    m_fields->RequireValues(*m_entry);
    // Taken before saving, since the clipboard's copy is still known by this key afterwards.
    const QStringList key = m_entry->GetKeyValues();
    QStringList warnings;
    std::unique_ptr<TDokuKnoten> saved;
    // May run more than once: first without an answer, then with what the user chose about fields
    // changed by both sides. Each run starts from a fresh clone, and an exception leaves it before
    // Commit.
    const auto store = [&](const EOthersChanges::Answer &answer) {
        saved = m_entry->Clone(); // the entry stays as it was entered while people are asked
        DbTransaction transaction(GetDbs());
        const QStringList both = saved->MergeOthersChanges(GetDbs(), answer.keepMine);
        // Must come after the merge, which brings in what the database has under this key now. If
        // that is another entry, updating would overwrite something unrelated.
        if (!IsSameEntry(*saved, *m_entry))
            throw CVException(TranslateText(u"!!Der Eintrag ist nicht mehr da."_s));
        EOthersChanges::RequireAnswer(both, answer);
        saved->Update(GetDbs(), &warnings);
        transaction.Commit();
    };
    // Giving up is raised as an error, because a plain return would let the waiting command go on
    // as if the input were stored.
    if (!SaveWithOthersChanges(store))
        throw CVException(TranslateText(u"!!Der Eintrag ist noch nicht gespeichert."_s));
    saved->LoadByKey(GetDbs(), saved->GetKeyValues());
    // The panel has to turn to the new record before the assignment below destroys the one it has
    // been showing.
    m_fields->ShowRecord(*saved);
    m_entry = std::move(saved);
    // A copy of the same entry in the clipboard would otherwise bring back the old values when it
    // is pasted.
    if (m_clip.entry && m_clip.entry->GetTableName() == m_entry->GetTableName() && m_clip.entry->HasKeyValues(key))
        m_clip.entry = m_entry->Clone();
    Refresh(m_entry->GetParentChapter());
    ShowSaveWarnings(warnings);
}

void ChapterEditor::reject()
{
    // Input that cannot be saved must not lock people in: the error is reported, then they may
    // discard the changes. If they decline, the window stays open.
    try {
        SaveFields();
    } catch (const std::exception &e) { // perhaps somebody else has deleted the entry
        ReportUnhandled(e);
        if (!ConfirmLoss(TranslateText(u"!!Sollen die Änderungen verworfen werden?"_s)))
            return;
    }
    TVakForm::reject();
}

void ChapterEditor::ShowSelected()
{
    const TDokuKnoten *selected = GetSelected();
    // The fields write to this clone, not to the tree's entry, so the tree shows the stored state
    // until SaveFields succeeds. As there, the panel gets the new record before m_entry lets go of
    // the old one.
    std::unique_ptr<TDokuKnoten> entry = selected ? selected->Clone() : nullptr;
    m_fields->ShowRecords(entry ? QList<TVakDatenSatz *>{entry.get()} : QList<TVakDatenSatz *>());
    m_entry = std::move(entry);
    m_entryItem = m_tree->GetSelectedItem();

    const LocalizedKey document = selected ? selected->GetDocuKey() : LocalizedKey();
    m_chapter->setText(selected ? selected->GetChildChapter().key.Values().join(u' ').trimmed() : QString());
    m_document->setText(document.IsEmpty() ? QString() : selected->GetDocument().GetTitel());
    ShowUsage();
    m_renameChapter->setEnabled(selected && selected->IsChapter());
    m_chooseDocument->setEnabled(selected);
    // Only an entry that is also a chapter can lose its document; any other would have nothing
    // left to show.
    m_clearDocument->setEnabled(!document.IsEmpty() && selected->IsChapter());
    m_editDocument->setEnabled(!document.IsEmpty());
    // A selected entry is never a root, so its item has a parent. Directly below the orphans,
    // moving up and down is switched off.
    const bool hasOrder = selected && !EntryOf(m_tree->GetSelectedItem()->Parent())->IsRootOfOrphans();
    for (QAction *action : m_menu->actions()) {
        const QString name = action->objectName();
        if (QStringList{u"Cut"_s, u"Copy"_s, u"Delete"_s}.contains(name))
            action->setEnabled(selected);
        else if (name.startsWith("Move"_L1))
            action->setEnabled(hasOrder);
        else if (name.startsWith("Paste"_L1))
            action->setEnabled(m_clip.entry && (name == "Paste"_L1 || !m_clip.isCut));
    }
}

// Several entries can open the same chapter: who changes it should know.
void ChapterEditor::ShowUsage()
{
    const TDokuKnoten *selected = GetSelected();
    QStringList places;
    if (selected && selected->HasChildReference()) {
        for (const auto &use : selected->GetReferencingEntries(false)) {
            const auto above = use->GetParentEntries();
            // An entry above gives its title. Without one, the use lies either directly in this
            // tree's root, shown by the window's caption, or among the orphans. A chapter opened
            // from "Motor" and from the root thus reads "Motor" and the caption, separated by a
            // comma.
            const bool isInRoot = use->GetParentChapter().key == EntryOf(m_tree->TopItem(0))->GetOpenedChapter().key;
            places << (!above.empty() ? above.front()->GetChildTitle()
                       : isInRoot     ? m_caption
                                      : TranslateText(u"!!Verwaiste Einträge"_s));
        }
        if (selected->IsReferenced(GetDbs()))
            places << TranslateText(u"!!Navigation"_s);
    }
    m_usage->setText(places.join(", "_L1));
}

// As it is in the catalogue now. When somebody else has renamed it or deleted it, the user sees what there is before he
// goes on.
std::unique_ptr<TDokuKnoten> ChapterEditor::ReadAgain(const TDokuKnoten &entry)
{
    std::unique_ptr<TDokuKnoten> current = entry.Clone();
    // Roots pass unread. Other entries must still exist under their key with the same title,
    // document and opened chapter: if "Motor" has become "Pumpe", loading succeeds but the entry
    // counts as gone.
    if (IsRoot(entry) ||
        (current->LoadByKey(GetDbs(), entry.GetKeyValues()) && current->GetChildTitle() == entry.GetChildTitle() &&
         current->GetDocuKey() == entry.GetDocuKey() &&
         (!entry.HasChildReference() || current->GetChildChapter() == entry.GetChildChapter())))
        return current;
    // Reloading may destroy the tree's entries, and the argument may be one of them, so it is not
    // used after this. Callers must not keep pointers from GetSelected past the exception either.
    Reload();
    throw CVException(TranslateText(u"!!Der Eintrag ist nicht mehr da."_s));
}

// Finds where something new goes. A selected chapter takes it in, a selected document gets it as
// its next neighbour, and without a usable selection it goes into the root. The chapter returned
// is a copy that the caller changes and stores.
ChapterEditor::Place ChapterEditor::GetPlace(const QString &folder)
{
    RequireOwner(GetDbs(), *m_root);
    const DataTreeItem *item = m_tree->GetSelectedItem();
    const TDokuKnoten *selected = GetSelected();
    if (selected && selected->IsChapter()) {
        std::unique_ptr<TDokuKnoten> chapter = ReadAgain(*selected);
        // A chapter already made from this very folder does not take it in once more; the place is
        // then beside it, in its parent.
        if (folder.isEmpty() || !TDirectoryParserForChapterInsert::IsMadeFrom(GetDbs(), *chapter, folder))
            return {std::move(chapter)};
    }
    if (!selected || EntryOf(item->Parent())->IsRootOfOrphans())
        return {EntryOf(m_tree->TopItem(0))->Clone()};
    Place place{ReadAgain(*EntryOf(item->Parent()))};
    // Directly behind the selected entry: if that is child 2, the new one becomes child 3.
    place.index = place.chapter->IndexOfChild(*selected) + 1;
    return place;
}

void ChapterEditor::ShowChange(const TDokuKnoten &chapter, const TDokuKnoten *entry)
{
    Refresh(chapter.GetParentChapter()); // it may have become a chapter only now
    Refresh(chapter.GetOpenedChapter());
    if (entry) {
        // The loader walks down through the nodes whose chapter lies above the entry, and stops at
        // the one with its key. The entry usually belongs to the chapter passed along, so callers
        // must keep that alive until here.
        const QSet<LocalizedKey> above = entry->GetChaptersAbove();
        m_loader.Select(
            {.isReached = [&](const TreeNode &node) { return EntryOf(node).HasKeyValues(entry->GetKeyValues()); },
             .leadsThere = [&](const TreeNode &node) { return above.contains(EntryOf(node).GetOpenedChapter()); }});
    }
    // Needed even if the selection stayed the same, because the entry behind it may have been read
    // anew.
    ShowSelected();
}

// What the menu does

void ChapterEditor::AddChapter()
{
    // Declared outside the callback because added points into place.chapter, and both are needed
    // after the form has closed.
    Place place;
    const TDokuKnoten *added = nullptr;
    QStringList warnings;
    const auto create = [&](const QString &title, const QString &number) {
        // Pressing OK again after an error starts from a fresh copy of the chapter, so the child
        // added by the failed attempt is not stored as well.
        place = GetPlace();
        TDokuKnoten &entry = place.chapter->AddTitleChild(true, title, place.index);
        // Storing and numbering belong together: if the number is refused, no chapter without it
        // is left behind.
        DbTransaction transaction(GetDbs());
        place.chapter->StoreChildren(&warnings);
        if (!number.isEmpty())
            entry.RenameChapter({number});
        transaction.Commit();
        added = &entry;
    };
    if (!NewChapterForm(this, create).ShowModal())
        return;
    ShowChange(*place.chapter, added);
    ShowSaveWarnings(warnings);
}

// The language starts as that of the tree, but the choice may change it along with the key. False
// also when the chosen document cannot be loaded.
bool ChapterEditor::ChooseDocument(TBasisDokument &document)
{
    LocalizedKey key{m_language->GetValue(), {}};
    return ::ChooseDocument(*this, key.language, key.key) && document.LoadDocument(GetDbs(), key);
}

void ChapterEditor::AddDocument()
{
    TBasisDokument document;
    if (!ChooseDocument(document))
        return;
    // Looked up only after the dialog, which may have been open while others changed the chapter.
    const Place place = GetPlace();
    const TDokuKnoten *entry = place.chapter->AddDocumentChild(document, place.index);
    place.chapter->StoreChildren(nullptr);
    ShowChange(*place.chapter, entry);
}

void ChapterEditor::AddFile()
{
    QString file;
    bool copyToPool = false;
    if (!ExecuteOpenFileDialog({}, TranslateText(u"!!Alle Dateien"_s) + u"|*"_s, {}, TranslateText(u"!!Dokument"_s),
                               file) ||
        !AskCopyToPool(copyToPool, file))
        return;
    if (copyToPool && IsExecutableDocument(file))
        ChoosePath(GetDbs().GetConfig().GetPdfPath()); // programs take their folders from there onto media
    const Place place = GetPlace();
    if (TBasisDokument former = place.chapter->FindFormerEdition(GetDbs(), file); !former.GetKey().IsEmpty()) {
        const QString source = DocumentSources(GetDbs()).Find(former.GetFile());
        const bool isSameFile = SameTextNoCase(source, file);
        const QString name = UniExtractFileName(file);
        QStringList choices = {
            TranslateText(u"!!Ersetzen: Nummern und Titel bleiben, alle Verweise zeigen die neue Ausgabe."_s),
            TranslateText(u"!!Weiteres Dokument: die bisherige Ausgabe bleibt daneben."_s)};
        // The likelier answer comes first: replacing for the same path, adding for a file of the
        // same name from elsewhere.
        if (!isSameFile) // machines have manuals of the same names
            choices.swapItemsAt(0, 1);
        const int choice = ChooseCommandLink(
            isSameFile ? TranslateText(u"!!Das Kapitel zeigt schon eine andere Ausgabe von %1."_s).arg(name)
                       : TranslateText(u"!!Das Kapitel zeigt schon eine Datei %1 aus dem Ordner %2."_s)
                             .arg(name, PathMap::ToNative(UniExtractFileDir(source))),
            choices);
        // Follows the swap: for the same path, 0 replaces and 1 adds; for another folder, 0 adds
        // and 1 replaces. A cancel is negative, matches neither, and ends the command below.
        const bool replaces = choice == (isSameFile ? 0 : 1);
        if (replaces) {
            former.ReplaceFile(GetDbs(), file, copyToPool);
            ShowErrors(former.Errors);
            Reload();
        }
        if (replaces || choice < 0)
            return;
    }
    const TDokuKnoten *entry = place.chapter->AddDocumentChild(GetDbs(), file, copyToPool, place.index);
    place.chapter->StoreChildren(nullptr);
    // No entry may have come of the file; then there are no pages to look for, and the errors say
    // what happened.
    const QStringList missing = entry ? entry->GetDocument().FindMissingPages(GetDbs(), file) : QStringList();
    if (!missing.isEmpty())
        place.chapter->Errors.AddError(
            TranslateText(u"!!Das Dokument führt zu Seiten, die nicht im Katalog sind, wie %1. "
                          "Ihr Ordner lässt sich als Kapitelbaum einfügen."_s)
                .arg(UniExtractFileName(missing.first())),
            {}, mlWarning);
    ShowErrors(place.chapter->Errors);
    ShowChange(*place.chapter, entry);
}

void ChapterEditor::ImportFolder()
{
    const QString title = TranslateText(u"!!Verzeichnisstruktur als Kapitelbaum einfügen"_s);
    QString folder;
    bool copyToPool = false;
    if (!UserInteraction::Current().ChooseFolder(title, folder) || !AskCopyToPool(copyToPool))
        return;
    // The folder is passed along so that a chapter made from it earlier is met beside the
    // selection instead of being filled with itself.
    const Place place = GetPlace(folder);
    TDirectoryParserForChapterInsert importer(GetDbs(), *place.chapter, copyToPool, place.index);
    importer.OnQuestion = [](const QString &question, const QStringList &choices, bool &applyToAll) {
        return UserInteraction::Current().ChooseCommandLink(question, choices, {},
                                                            TranslateText(u"!!Für alle weiteren"_s), &applyToAll);
    };
    importer.OnNewEdition = [](const QString &question, const QStringList &choices) {
        return ChooseCommandLink(question, choices);
    };
    try {
        importer.Parse(folder, *UserInteraction::Current().StartProgress(title, true, false));
    } catch (const std::exception &e) {
        // A failure joins the collected errors, so that the tree is still updated and one message
        // at the end tells everything.
        importer.Errors.AddErrorText(GetExceptionTextW(e));
    }
    ShowChange(*place.chapter, nullptr); // also after a failure: folders are stored one by one
    DataTreeItem *selected = m_tree->GetSelectedItem();
    (selected ? selected : m_tree->TopItem(0))->setExpanded(true);
    for (const QString &file : importer.GetLeftOut())
        importer.Errors.AddError(
            TranslateText(u"!!Das ist kein Dokument und kam nicht mit: %1"_s).arg(PathMap::ToNative(file)), {},
            mlWarning);
    ShowErrors(importer.Errors);
}

void ChapterEditor::Cut()
{
    Copy();
    // Set after Copy, which replaces the whole clipboard and with it this flag. Nothing leaves its
    // chapter until Paste; showing the selection again switches linking off.
    m_clip.isCut = true;
    ShowSelected();
}

void ChapterEditor::Copy()
{
    m_clip = {GetSelected()->Clone()};
    ShowSelected();
}

void ChapterEditor::Paste()
{
    const WaitCursor waiting;
    // Raises when the entry has changed or gone since it was copied, before anything is pasted.
    m_clip.entry = ReadAgain(*m_clip.entry);
    const Place place = GetPlace();
    if (!m_clip.isCut || !place.chapter->SameOwner(*m_clip.entry)) { // what belongs elsewhere stays there, too
        // The clipboard is kept here, so the same entry can be pasted again. After a move it is
        // emptied, as the entry lies elsewhere by then.
        ShowChange(*place.chapter, &place.chapter->AddHierarchicCopy(*m_clip.entry, {}, place.index));
        return;
    }
    const TDokuKnoten &moved = place.chapter->MoveHere(*m_clip.entry, place.index);
    // The chapter that lost the entry is known only from the clipboard, so it has to be refreshed
    // before that is emptied.
    Refresh(m_clip.entry->GetParentChapter());
    m_clip = {};
    ShowChange(*place.chapter, &moved);
}

void ChapterEditor::PasteLink()
{
    // Adds one more entry for what was copied, whereas Paste has AddHierarchicCopy make a copy.
    m_clip.entry = ReadAgain(*m_clip.entry);
    const Place place = GetPlace();
    ShowChange(*place.chapter, &place.chapter->AddChildAndStore(*m_clip.entry, place.index));
}

void ChapterEditor::Move(int offset)
{
    // The parent is read again, so the step counts from the present order and not from the one on
    // display.
    const std::unique_ptr<TDokuKnoten> chapter = ReadAgain(*EntryOf(m_tree->GetSelectedItem()->Parent()));
    const int from = chapter->IndexOfChild(*GetSelected());
    const int to = from + offset;
    // At either end nothing happens: of three children, the last has index 2, and an offset of 1
    // would lead to 3. A negative start means that the entry is no longer in the chapter.
    if (from < 0 || to < 0 || to >= chapter->ChildCount())
        return;
    chapter->MoveChild(from, to);
    chapter->StoreChildren(nullptr);
    ShowChange(*chapter, &chapter->GetChild(to));
}

void ChapterEditor::Delete()
{
    std::unique_ptr<TDokuKnoten> entry = ReadAgain(*GetSelected());
    QString text = TranslateText(entry->HasChildReference()
                                     ? u"!!Soll \"%1\" mit allem gelöscht werden, was nur dort zu finden ist?"_s
                                     : u"!!Soll \"%1\" gelöscht werden?"_s)
                       .arg(m_tree->GetSelectedItem()->text(0));
    // Matters only when the last entry for the chapter goes; while others remain, the navigation
    // still leads to something.
    if (entry->IsReferenced(GetDbs()) && entry->IsUsedOnlyOnce())
        text += u"\r\n"_s + TranslateText(u"!!Die Navigation führt noch dorthin, bis sie neu erzeugt wird."_s);
    bool withDocuments = false;
    const MessageRequest question = {
        .message = text,
        .type = mtConfirmation,
        .buttons = {mbYes, mbNo},
        .defaultButton = mbNo,
        .verificationText = TranslateText(u"!!Auch Dokumente löschen, die sonst nirgends gezeigt werden"_s),
        .verificationChecked = &withDocuments,
        .owner = this};
    if (UserInteraction::Current().Ask(question) != mbYes)
        return;
    const WaitCursor waiting;
    entry = ReadAgain(*entry); // the question may have stood there for long
    // Kept from before the deletion, as the tree needs it afterwards.
    const LocalizedKey chapter = entry->GetParentChapter();
    // The result is reversed from what one might expect: true means that the entry could not be
    // deleted.
    if (entry->DeleteEntry(withDocuments))
        throw CVException(TranslateText(u"!!Der Eintrag lässt sich nicht löschen."_s));
    if (m_clip.entry && !m_clip.entry->ExistsInDatabase(GetDbs())) // it or what it lay in
        m_clip = {};
    Refresh(chapter);
    ShowSelected();
}

void ChapterEditor::RenameChapter()
{
    std::unique_ptr<TDokuKnoten> entry = ReadAgain(*GetSelected());
    // Only the number is offered for editing; the version stays as it is.
    VersionedKey key = entry->GetChildChapter().key;
    if (!ExecuteInputQuery(TranslateText(u"!!Dokumentation"_s),
                           TranslateText(u"!!Nummer des Kapitels, in allen Sprachen und in der Navigation"_s),
                           key.number))
        return;
    key.number = key.number.trimmed();
    // Read again after the input, so that the old key is the one valid just before renaming.
    entry = ReadAgain(*entry);
    const VersionedKey oldKey = entry->GetChildChapter().key;
    entry->RenameChapter(key);
    if (m_clip.entry) { // it may open the chapter, or lie in it
        const LocalizedKey chapter = m_clip.entry->GetParentChapter();
        // An entry lying in the renamed chapter carries its number. If "100" becomes "200", a copy
        // still pointing to "100" has to be set to "200" first, or loading it below would look
        // under the old number.
        if (chapter.key == oldKey && m_clip.entry->SameOwner(*entry))
            m_clip.entry->SetParentChapter({chapter.language, key});
        m_clip.entry->LoadByKey(GetDbs(), m_clip.entry->GetKeyValues());
    }
    if (m_root->GetTableName() == "KAPITEL"_L1)
        RenameDokuStart(GetConfig(), oldKey, key);
    // The number changes in all languages and wherever the chapter is opened, so refreshing a
    // single chapter would not be enough.
    Reload();
    ShowChange(*EntryOf(m_tree->TopItem(0)), entry.get());
}

void ChapterEditor::SetEntryDocument(const LocalizedKey &document)
{
    // Goes the same way as typed input, so changes by others are noticed here, too. SaveFields
    // does not update the label and the buttons, hence ShowSelected.
    m_entry->SetDocuKey(document);
    SaveFields();
    ShowSelected();
}

void ChapterEditor::ChooseEntryDocument()
{
    TBasisDokument document;
    if (ChooseDocument(document))
        SetEntryDocument(document.GetKey());
}

void ChapterEditor::EditEntryDocument()
{
    LocalizedKey document = GetSelected()->GetDocuKey();
    if (!EditDocument(*this, document))
        return;
    if (m_clip.entry) // it may have its number or its title
        m_clip.entry->LoadByKey(GetDbs(), m_clip.entry->GetKeyValues());
    // Set by hand, since Reload does not do it as Refresh does. The whole tree is read again
    // because other entries may show the same document and take their caption from its title.
    m_hasChanged = true;
    Reload();
}

#include "moc_chapter_editor.cpp"
