#pragma once

#include "catalog/chapter_node.h"
#include "ui/tree_loader.h"
#include "ui/vak_form.h"

class EditFieldPanel;
class QLabel;
class QPushButton;
class TCVComboSprachEdit;

// What was cut or copied. It goes from one assembly, part or the documentation to another.
struct ChapterClipboard {
    std::unique_ptr<TDokuKnoten> entry;
    bool isCut = false;
};

// Chapters and documents as a tree, in one language, and the fields of the entry that is selected. Everything that is
// done here is in the catalogue at once, and what others do there is seen when a chapter opens.
class ChapterEditor : public TVakForm
{
    Q_OBJECT

public:
    // The node says what is edited: the chapters of the documentation, or the documents of an assembly or a part. The
    // caption is that of the whole. The clipboard must live longer.
    ChapterEditor(QObject *owner, std::unique_ptr<TDokuKnoten> root, const QString &caption,
                  ChapterClipboard &clipboard);
    ~ChapterEditor() override;

    bool HasChanged() const { return m_hasChanged; } // anything in the catalogue

    void reject() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    // Where something new goes: into the chapter that is selected, or behind the document. A folder goes beside the
    // chapter that was made from it.
    struct Place {
        std::unique_ptr<TDokuKnoten> chapter; // as it is in the database now
        int index = -1;
    };
    using Command = void (ChapterEditor::*)();

    QWidget *MakeTreePanel();
    QWidget *MakeEntryPanel();
    void AddCommand(const QString &name, const QString &picture, const QString &caption, Command command,
                    const QKeySequence &key = {});
    void ShowTree();
    void Reload();                             // what others have changed too
    void Refresh(const LocalizedKey &chapter); // after it has changed

    const TDokuKnoten *GetSelected() const; // null for none and for the roots
    void SelectionChanged();
    void SaveFields();
    void ShowSelected();
    void ShowUsage();
    std::unique_ptr<TDokuKnoten> ReadAgain(const TDokuKnoten &entry);
    Place GetPlace(const QString &folder = {});
    // Selects the entry when one is given.
    void ShowChange(const TDokuKnoten &chapter, const TDokuKnoten *entry);

    void AddChapter();
    void AddDocument();
    void AddFile();
    void ImportFolder();
    void Cut();
    void Copy();
    void Paste();
    void PasteLink();
    void MoveUp() { Move(-1); }
    void MoveDown() { Move(1); }
    void Move(int offset);
    void RenameChapter();
    void Delete();
    bool ChooseDocument(TBasisDokument &document);
    void SetEntryDocument(const LocalizedKey &document);
    void ChooseEntryDocument();
    void ClearEntryDocument() { SetEntryDocument({}); }
    void EditEntryDocument();

    const std::unique_ptr<TDokuKnoten> m_root;
    const QString m_caption;
    TCVComboSprachEdit *const m_language;
    DataTree *const m_tree;
    TreeLoader m_loader;
    QMenu *const m_menu;
    QLabel *const m_chapter;
    QLabel *const m_document;
    QLabel *const m_usage;
    QPushButton *const m_renameChapter;
    QPushButton *const m_chooseDocument;
    QPushButton *const m_clearDocument;
    QPushButton *const m_editDocument;
    EditFieldPanel *m_fields = nullptr;
    std::unique_ptr<TDokuKnoten> m_entry; // whose fields are shown
    DataTreeItem *m_entryItem = nullptr;
    ChapterClipboard &m_clip;
    bool m_hasChanged = false;
};
