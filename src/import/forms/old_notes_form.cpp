/*
 * Shows a modal dialog that reads old notes from a folder, lists them in a tree and imports the
 * recognised ones. LoadNotes fills m_notes, and both ShowNotes and UpdateImportButton derive what
 * the user sees from that list, so they have to run after each change to it. Import hands over the
 * same list without reading the folder again, so what is imported is what was loaded, even if the
 * path was edited since. The folder shown at the start comes from the configuration.
 */
#include "import/forms/old_notes_form.h"

#include "import/old_notes.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "hostlink/host_link.h"
#include "ui/data_tree.h"
#include "ui/dialog_frame.h"
#include "ui/guarded.h"
#include "ui/message_dialogs.h"
#include "ui/vak_form.h"
#include "ui/value_edits.h"

#include <QLabel>
#include <QPushButton>

namespace
{
const QString folderKey = u"Plugin\\BrannokStart\\DefaultNotesImportDir"_s;

class TFormImportOldNodes : public TVakForm
{
public:
    explicit TFormImportOldNodes(QObject *owner);

private:
    void LoadNotes();
    void ShowNotes();
    void UpdateImportButton();
    void Import();

    // Filled by LoadNotes alone; while it is empty the tree stays empty and the import button
    // stays disabled.
    std::vector<OldNoteFile> m_notes;
    PathEdit *const m_folder;
    DataTree *const m_tree;
    TCVButtonPanel *const m_buttons;
};

TFormImportOldNodes::TFormImportOldNodes(QObject *owner)
    : TVakForm(owner), m_folder(new PathEdit(PathEdit::Folder)), m_tree(new DataTree),
      m_buttons(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))
{
    setObjectName(u"FormImportOldNodes"_s);
    setWindowTitle(u"!!Notizen importieren"_s);
    m_folder->setObjectName(u"edtFolder"_s);
    m_folder->SetValue(GetConfig().ReadFileName(folderKey));
    auto *label = new QLabel(u"!!Datenpfad Notizen:"_s);
    label->setBuddy(m_folder);
    auto *load = new QPushButton(u"!!Notizen einlesen"_s);
    load->setObjectName(u"btnLoadNodes"_s);
    // In a dialog Qt lets Enter press an auto-default button, so Enter in the path field could
    // otherwise start reading the notes.
    load->setAutoDefault(false);
    connect(load, &QPushButton::clicked, this, Guarded(this, &TFormImportOldNodes::LoadNotes));
    m_tree->setObjectName(u"tree"_s);
    m_tree->SetColumns({{u"!!MatNr / Baugruppe"_s, 26},
                        {u"!!Text MatNr/BG"_s, 26},
                        {u"!!Inhalt"_s, 32},
                        {u"!!KVar/MatNr"_s, 13},
                        {u"!!KVer/MatVer"_s, 10}});
    m_buttons->GetButton(btOK)->setText(u"!!Import"_s);
    m_buttons->OnClickOk = [this] { Import(); };

    auto *choice = new QHBoxLayout;
    choice->addWidget(label);
    choice->addWidget(m_folder, 1);
    choice->addWidget(load);
    QVBoxLayout *layout = LayOutDialog(this, new TCVTitle(u"!!Notizen aus Altsystem importieren"_s), m_buttons);
    layout->addLayout(choice);
    layout->addWidget(m_tree, 1);
    PrepareLayout();
    ResizeToText(150, 32);
    UpdateImportButton();
}

void TFormImportOldNodes::LoadNotes()
{
    const QString folder = m_folder->GetValue();
    // A folder that does not exist leaves the list, the tree and the button as they were after the
    // last successful load.
    if (!UniDirectoryExists(folder))
        return;
    const WaitCursor waiting;
    m_notes = LoadOldNotes(GetDbs(), GetVisObject(), {GetViewerLanguage(), GetDataBaseLanguage()}, folder);
    ShowNotes();
    UpdateImportButton();
}

void TFormImportOldNodes::ShowNotes()
{
    const ViewUpdate update(m_tree);
    m_tree->clear();
    if (m_notes.empty())
        return;
    // Once there is a note, both headings appear, even when one of them gets no children.
    DataTreeItem *parts = m_tree->Add(nullptr, TranslateText(u"!!Bauteile"_s));
    DataTreeItem *assemblies = m_tree->Add(nullptr, TranslateText(u"!!Baugruppen"_s));
    const TPicture pictures[] = {GetNamedPicture(u"ImgBoolFalse"_s), GetNamedPicture(u"ImgBoolTrue"_s)};
    for (const OldNoteFile &note : m_notes) {
        // The bool serves as index into pictures: false takes element 0, true element 1, so the
        // order of that array matters.
        DataTreeItem *item = m_tree->Add(note.isOfPart ? parts : assemblies, note.caption, pictures[note.isRecognised]);
        // Column 0 already holds the caption; the four texts go to columns 1 to 4, in the order
        // set up by SetColumns.
        int column = 1;
        for (const QString &text : {note.targetText, note.text, note.target.number, note.target.version})
            item->setText(column++, text.trimmed());
    }
    m_tree->expandAll();
}

void TFormImportOldNodes::UpdateImportButton()
{
    m_buttons->GetButton(btOK)->setEnabled(!m_notes.empty());
}

void TFormImportOldNodes::Import()
{
    if (AskYesNo(TranslateText(u"!!Wollen Sie die erkannten Notizen importieren?"_s)) == mbYes) {
        OldNoteResult result;
        {
            const WaitCursor waiting;
            result = ImportRecognisedNotes(GetDbs(), GetDataBaseLanguage(), m_notes);
        }
        QString message =
            WideFormatText(TranslateText(u"!!%d Notizen wurden aus Altsystem importiert."_s), {result.imported});
        if (result.known > 0)
            message += "\r\n"_L1 + WideFormatText(TranslateText(u"!!%d Notizen wurden nicht importiert da sie schon im "
                                                                "System vorhanden sind!"_s),
                                                  {result.known});
        if (result.warnings.isEmpty())
            ShowInfoMessage(message);
        else
            UserInteraction::Current().ShowWithDetails(message, mtWarning, {.lines = result.warnings});
        // Sent after each confirmed import that did not throw, even when no note was new.
        SendHostCommand({u"UPLI"_s});
    }
    // The dialog closes after a No as well; in that case nothing was imported and no command was
    // sent.
    accept();
}
} // namespace

void ShowImportOldNotes(QObject *owner)
{
    TFormImportOldNodes(owner).ShowModal();
}
