/*
 * Edits one assembly in a dialog whose tabs share a single edit object, m_edit: header fields,
 * parts list and sheets. OK runs Save, which has CheckValues bring the input of the pages in
 * order, asks what else is to be renamed, and then stores through one call to m_edit.Save. Only
 * after that does the dialog accept and GetAssembly have a key to return. The header page is
 * missing for the root and the sheet page for older databases, so m_header and m_sheets can be
 * null and shared code has to test them.
 */
#include "host/authoring/assembly_editor.h"

#include "host/authoring/edit_field_panel.h"
#include "host/authoring/key_search.h"
#include "host/authoring/parts_list_page.h"
#include "host/authoring/sheet_page.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/saving.h"
#include "ui/value_edits.h"

#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/edit_fields.h"
#include "db/module_heading.h"
#include "db/parts_list_rows.h"
#include "db/record_filter.h"

#include <QTabWidget>

namespace
{
const QStringList MainFields = {u"KATALOG.K_VARI"_s, u"MAT.M_TEXTNR"_s, u"KATALOG.K_EBENE"_s};

// Also of criteria that nobody uses now.
QStringList GetFilterFields(const TVakFilter &filter)
{
    // Every criterion item gives two names, its Von and its Bis: table T with A and B gives "T.A"
    // and "T.B". Names can repeat here; GetHeaderFields drops the repetitions.
    QStringList fields;
    for (int i = 0; i < filter.Count(); ++i) {
        for (const TVakFilterItem &item : filter.GetFilterTyp(i).Filteritems)
            fields << item.Tabelle + u'.' + item.Von << item.Tabelle + u'.' + item.Bis;
    }
    return fields;
}

// The assembly's own, and those of its part but the key. What people enter first comes first, then the machines that it
// fits.
TStuecklistenFelder GetHeaderFields(TVakDbs &database)
{
    TVakConfig &config = database.GetConfig();
    const QStringList builtIn = {u"K_VARI"_s, u"K_VER"_s, u"K_EBENE"_s, u"K_MATNR"_s, u"K_MVER"_s};
    TStuecklistenFelder fields;
    FillStuecklistenFelderFromTable(fields, RowTable, config);
    // Runs from the end, so that deleting a field does not move those still to be visited.
    for (int i = fields.Count() - 1; i >= 0; --i) {
        const QString &name = fields.GetFeld(i).GetFieldName();
        fields.GetFeld(i).Editing = true;
        if (!builtIn.contains(name) && !IsUserTableField(config, RowTable, name))
            fields.DeleteFeld(i);
    }
    TStuecklistenFelder part = BuildEditFields(PartTable, config);
    part.DeleteFelderNamed({u"MAT.M_MATNR"_s, u"MAT.M_VER"_s});
    fields.AddMissingFelder(part);
    TStuecklistenFelder ordered;
    // A name is taken at its first place only, so a main field that is also a criterion stays
    // among the main fields. Names without a field are passed over, since criteria may refer to
    // fields that are not edited here.
    for (const QString &name : MainFields + GetFilterFields(database.GetFilter())) {
        if (const TStuecklistenFeld *field = fields.FindFeld(name); field && !ordered.FindFeld(name))
            ordered.AddFeld(std::make_unique<TStuecklistenFeld>(*field));
    }
    // Appends what neither list named, so ordering loses no field.
    ordered.AddMissingFelder(fields);
    return ordered;
}
} // namespace

AssemblyEditor::AssemblyEditor(QObject *owner, const VersionedKey &assembly, const QString &entry)
    : FieldsForm(owner), m_edit(GetDbs(), assembly), m_pages(new QTabWidget)
{
    setObjectName(u"AssemblyEditor"_s);
    if (assembly.IsEmpty())
        setWindowTitle(u"!!Neue Baugruppe"_s);
    else
        setWindowTitle(GetModuleHeadingLineIfHead(GetDbs(), GetVisObject(), nullptr, assembly, GetRootNodeCaption({}),
                                                  GetDataBaseLanguage(), GetViewerLanguage(), true));
    m_pages->setObjectName(u"Pages"_s);
    if (!m_edit.IsRoot())
        AddHeaderPage();
    m_entries = new PartsListPage(*this, m_edit);
    m_pages->addTab(m_entries, u"!!Stückliste"_s);
    // Before, drawings had no entry of their own.
    if (GetConfig().GetDataBaseVersion() >= 3.6) {
        m_sheets = new SheetPage(*this, m_edit);
        m_pages->addTab(m_sheets, u"!!Zeichnungen"_s);
    }
    // A new assembly starts on its header. That counts on IsRoot being false for an empty key,
    // since the root has no header page to show.
    m_pages->setCurrentWidget(assembly.IsEmpty() ? static_cast<QWidget *>(m_header) : m_entries);
    // Other pages work on the same m_edit, so the list is shown anew whenever its tab comes to the
    // front.
    connect(m_pages, &QTabWidget::currentChanged, this, Guarded([this] {
                if (m_pages->currentWidget() == m_entries)
                    m_entries->ShowList();
            }));

    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] { Save(); };
    LayOutDialog(this, nullptr, buttons)->addWidget(m_pages, 1);
    ResizeToText(190, 45);
    PrepareLayout();
    // The signal was connected after the first page had been chosen, so the list needs this first
    // call. The entry can be selected only once the list is there.
    m_entries->ShowList();
    m_entries->ShowEntry(entry);
    if (assembly.IsEmpty())
        m_header->GetEdit(u"K_VARI"_s)->setFocus();
}

AssemblyEditor::~AssemblyEditor() = default;

void AssemblyEditor::AddHeaderPage()
{
    m_header = new EditFieldPanel(*this, GetHeaderFields(GetDbs()));
    m_header->ShowBold(MainFields);
    m_header->ShowRecord(m_edit.GetNode().GetHeader());
    m_pages->addTab(m_header, u"!!Baugruppe"_s);
    // Leaving the number field takes over the part only while the assembly is new. For an existing
    // one this happens on leaving the part's number or version, and in CheckValues.
    if (m_edit.IsNew())
        m_header->GetEdit(u"K_VARI"_s)->OnExit = [this] { TakePart(); };
    // The cast is used without a test: the field K_MATNR must have a TextFieldEdit.
    auto *part = qobject_cast<TextFieldEdit *>(m_header->GetEdit(u"K_MATNR"_s));
    part->OnExit = [this] { TakePart(); };
    part->AddButton(u"imgSearch_12"_s, u"!!Suchen"_s, [this, part] {
        VersionedKey key;
        if (!ChooseOrMakePart(*this, key))
            return;
        // Setting values from code is not leaving a field, so TakePart has to be called once
        // number and version are both in place.
        part->SetValue(key.number);
        m_header->GetEdit(u"K_MVER"_s)->SetValue(key.version);
        TakePart();
    });
    m_header->GetEdit(u"K_MVER"_s)->OnExit = [this] { TakePart(); };
}

// The header record also has fields of the part. They can change when m_edit takes over another
// part, so the panel must show the record again.
void AssemblyEditor::TakePart()
{
    m_edit.TakePart();
    m_header->ShowRecord(m_edit.GetNode().GetHeader());
}

// Returns nothing, so a check can stop Save only by an exception. The header comes first, because
// TakePart may still fill in values that are then required.
void AssemblyEditor::CheckValues()
{
    if (m_header) {
        m_header->CheckValues();
        TakePart();
        // An existing header that nobody touched may have gaps; they do not keep people from
        // saving the parts list.
        if (m_edit.IsNew() || m_edit.GetNode().GetHeader().IsModified())
            m_header->RequireValues(m_edit.GetNode().GetHeader());
    }
    m_entries->CheckValues();
    m_entries->RemoveBlankEntries();
    // Searched only after the blank entries are gone, so that these do not count as incomplete and
    // the index fits the list as shown: if blank entry 2 is removed, an incomplete entry 4 is
    // found as 3.
    if (const int entry = m_entries->FindIncompleteEntry(); entry >= 0) {
        ShowEntry(entry);
        m_entries->RequireValues(entry);
    }
    if (m_sheets)
        m_sheets->CheckValues();
}

void AssemblyEditor::Save()
{
    CheckValues();
    // A question that need not be asked counts as No, so nothing is renamed without a Yes. Cancel
    // stays distinct from No, and ends Save before anything is stored.
    const auto ask = [](bool isNeeded, const QString &question, const VersionedKey &key) {
        return isNeeded
                   ? MessageDialog(TranslateText(question).arg(key.number), mtConfirmation, {mbYes, mbNo, mbCancel})
                   : mbNo;
    };
    const TMsgDlgBtn part =
        ask(m_edit.CanRenamePart(), u"!!Soll auch das Material der Baugruppe die Nummer \"%1\" bekommen?"_s,
            m_edit.GetNode().GetKey());
    if (part == mbCancel)
        return;
    // Names the saved key, since the documents still go by the old number; the question before
    // names the new one.
    const TMsgDlgBtn documents =
        ask(m_edit.CanRenameDocuments(),
            u"!!Die Maschine findet die Dokumentation und die Schaltpläne von \"%1\" über ihre Nummer. "
            "Sollen sie mit umbenannt werden?"_s,
            m_edit.GetNode().GetHeader().GetSavedKey());
    if (documents == mbCancel)
        return;
    QStringList messages;
    try {
        if (!SaveWithOthersChanges([&](const EOthersChanges::Answer &answer) {
                // The callback can run again after a conflict with others' changes. Without this,
                // warnings of the abandoned attempt would be shown twice. The answers about
                // renaming hold for every attempt.
                messages.clear();
                m_saved = m_edit.Save(
                    messages,
                    {.othersChanges = answer, .renamePart = part == mbYes, .renameDocuments = documents == mbYes});
            }))
            return;
    } catch (...) {
        // Brings the refused entry into view before the exception goes on; a negative index means
        // that no single entry was to blame.
        if (m_edit.GetRefusedEntry() >= 0)
            ShowEntry(m_edit.GetRefusedEntry());
        throw;
    }
    ShowSaveWarnings(messages);
    accept();
}

void AssemblyEditor::ShowEntry(int index)
{
    m_pages->setCurrentWidget(m_entries);
    m_entries->SelectEntry(index);
}

void AssemblyEditor::reject()
{
    if (!m_edit.IsModified() ||
        ConfirmLoss(TranslateText(u"!!Sollen die Änderungen an dieser Baugruppe verworfen werden?"_s)))
        TVakForm::reject();
}

QWidget *AssemblyEditor::GetShownFields() const
{
    return m_pages->currentWidget();
}

#include "moc_assembly_editor.cpp"
