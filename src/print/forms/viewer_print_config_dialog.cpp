/*
 * Edits the list of print settings for the viewer in a grid and writes it back when the user
 * confirms. The dialog works on m_configs and keeps m_loaded as the state it started from;
 * comparing the two tells whether there is anything to save or lose, and comparing m_loaded with
 * the stored state reveals changes by others. The grid gets its texts from GetCellText. Edits come
 * back in two ways: some editors write to the item themselves, the plain choices pass their text
 * to TakeText. Commands that add, remove or move rows change m_configs first and then call
 * ShowItems.
 */
#include "print/forms/viewer_print_config_dialog.h"

#include "base/path_map.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "print/print_tree.h"
#include "print/whole_subtree.h"
#include "ui/choice_edits.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/language_edits.h"

#include <QFormLayout>

namespace
{
// An edit that does more than change the text of its cell.
template <typename Edit>
class ItemEdit : public Edit, public TCVTreeInplaceEditor
{
public:
    using Edit::Edit;

    // Both callbacks must be set before the grid starts the editor, because calling an empty
    // std::function throws.
    std::function<void(Edit &edit)> OnStart;
    std::function<void(Edit &edit)> OnEnd;

    void StartEdit(const QString &) override { OnStart(*this); }
    // The value goes into the item through OnEnd, so there is no text to return. TakeText ignores
    // the columns that use such an editor, and the empty string does no harm there.
    QString EndEdit() override
    {
        OnEnd(*this);
        return {};
    }
};

using TCVInplaceSprachEdit = ItemEdit<TCVSprachEdit>;

QString EmptyTypeText()
{
    return TranslateText(u"!!(leer)"_s);
}

class TFormViewerPrintSelectOneStuecklistenTypDialog : public TVakForm
{
public:
    TFormViewerPrintSelectOneStuecklistenTypDialog(QObject *owner, const QString &type)
        : TVakForm(owner), m_type(Named(u"ComboBoxTyp"_s, new QComboBox))
    {
        setObjectName(u"FormViewerPrintSelectOneStuecklistenTypDialog"_s);
        setWindowTitle(u"!!Stücklistentyp auswählen..."_s);
        constexpr bool withEditSets = true;
        // Must precede setCurrentText, which in a box that is not editable can only select a
        // listed entry. A type that is missing from the list would otherwise not be shown.
        m_type->setEditable(true);
        m_type->addItems(GetConfig().GetStuecklistenEbenenNames(withEditSets));
        m_type->setCurrentText(type);
        auto *fields = new QFormLayout;
        fields->addRow(u"!!Stücklistentyp:"_s, m_type);
        LayOutDialog(this, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addLayout(fields);
        ResizeToText(50, 3);
        PrepareLayout();
    }

    QString GetType() const { return m_type->currentText(); }

private:
    QComboBox *const m_type;
};

// Changes type only after OK. Callers can therefore pass an element of their list directly, as
// Edit does, and it survives a cancelled dialog.
bool SelectOneType(QString &type, QObject *owner)
{
    TFormViewerPrintSelectOneStuecklistenTypDialog form(owner, type);
    if (!form.ShowModal())
        return false;
    type = form.GetType();
    return true;
}

class TViewerPrintSelectStuecklistenTyp : public TVakForm
{
public:
    TViewerPrintSelectStuecklistenTyp(QObject *owner, const QStringList &types)
        : TVakForm(owner), m_types(types), m_grid(Named(u"grid"_s, new DataGrid))
    {
        setObjectName(u"ViewerPrintSelectStuecklistenTyp"_s);
        setWindowTitle(u"!!Auswahl"_s);
        m_grid->SetColumns({{}});
        m_grid->horizontalHeader()->hide();
        m_grid->SetMultiSelect(false);
        m_grid->OnCellText = [this](int row, int) { return m_types[row].isEmpty() ? EmptyTypeText() : m_types[row]; };
        m_grid->OnActivate = [this](int) { Edit(); };

        auto *commands = new GridCommands(*m_grid);
        // Needs a selected row. The same row number is selected again, which is now the entry that
        // followed the deleted one; after the last entry was deleted it equals the new row count.
        const auto remove = [this] {
            const int row = m_grid->GetSelectedRow();
            m_types.removeAt(row);
            ShowTypes(row);
        };
        commands->Add(
            u"btnNew"_s, u"!!Neu"_s, [this] { Add(); }, Qt::Key_Insert);
        m_grid->SetRowCommands({commands->Add(
                                    u"btnEdit"_s, u"!!Bearbeiten"_s, [this] { Edit(); }, Qt::Key_F2),
                                commands->Add(u"btnDelete"_s, u"!!Löschen"_s, remove, Qt::Key_Delete)});
        QVBoxLayout *layout = LayOutDialog(this, new TCVTitle(u"!!Aktiv bei diesen Stücklistentypen"_s),
                                           new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}));
        layout->addWidget(m_grid);
        layout->addWidget(commands);
        ResizeToText(50, 15);
        PrepareLayout();
        ShowTypes(0);
    }

    const QStringList &GetTypes() const { return m_types; }

private:
    void ShowTypes(int selected) { m_grid->ShowRows(int(m_types.size()), selected); }

    void Add()
    {
        QString type;
        if (!SelectOneType(type, this))
            return;
        m_types << type;
        ShowTypes(int(m_types.size()) - 1);
    }

    void Edit()
    {
        const int row = m_grid->GetSelectedRow();
        if (SelectOneType(m_types[row], this))
            ShowTypes(row);
    }

    QStringList m_types;
    DataGrid *const m_grid;
};

// An empty type is that of assemblies without one. False when cancelled.
bool EditTypeList(QStringList &types, QObject *owner)
{
    TViewerPrintSelectStuecklistenTyp form(owner, types);
    if (!form.ShowModal())
        return false;
    types = form.GetTypes();
    return true;
}
} // namespace

TFormPrintViewerConfigDlg::TFormPrintViewerConfigDlg(QObject *owner)
    : TVakForm(owner), m_grid(Named(u"Grid"_s, new DataGrid))
{
    setObjectName(u"FormPrintViewerConfigDlg"_s);
    setWindowTitle(u"!!Einstellungen des Ausdrucks"_s);
    ReadPrintConfigs();
    m_configs.LoadFromConfig(GetConfig());
    // Taken before the first edit. Save and the question before closing both rely on it, so it
    // must not change while the dialog is open.
    m_loaded = m_configs;

    m_grid->SetMultiSelect(false);
    m_grid->SetColumns({{u"!!Beschreibung"_s, 28},
                        {u"!!Konfiguration"_s, 16},
                        {u"!!Sprachauswahl"_s, 18},
                        {u"!!Steuerdatei"_s, 16},
                        {u"!!Aktiv bei diesen Stücklistentypen"_s, 26}});
    m_grid->OnCellText = [this](int row, int column) { return GetCellText(row, column); };
    m_grid->OnEdit = [this](int row, int column, const QString &text) { TakeText(row, column, text); };
    m_grid->OnSelect = [this] { UpdateButtons(); };
    for (const int column : {Description, Configuration, Languages, ControlFile, AssemblyTypes})
        m_grid->SetEditor(column,
                          [this](QWidget *parent, int row, int column) { return NewEditor(parent, row, column); });

    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] {
        // Text in a cell that is still being edited reaches its item only now. Without this step
        // Save would compare and store the list without the latest entry.
        m_grid->EndEditing();
        if (Save())
            accept();
    };
    auto *content = new QHBoxLayout;
    content->addWidget(m_grid, 1);
    content->addWidget(MakeButtons());
    LayOutDialog(this, new TCVTitle(u"!!Einstellungen"_s), buttons)->addLayout(content);
    ResizeToText(170, 20);
    PrepareLayout();
    // Comes after MakeButtons, since UpdateButtons uses the three buttons that are created there.
    ShowItems(0);
    AskBeforeLoss([this] { return !m_configs.IsEqual(m_loaded); });
}

bool TFormPrintViewerConfigDlg::Save()
{
    if (m_configs.IsEqual(m_loaded))
        return true;
    const auto saveUnlessChanged = [this] {
        // Lives until the lambda returns, so it covers reading, comparing and writing as one step.
        // It has ended by the time the question below is shown, and nothing is held while the user
        // thinks.
        const auto turn = HoldPrintSettings(GetConfig());
        TViewerPrintConfig stored;
        stored.LoadFromConfig(GetConfig());
        if (!stored.IsEqual(m_loaded))
            return false;
        m_configs.SaveToConfig(GetConfig());
        return true;
    };
    if (saveUnlessChanged())
        return true;
    const QString question =
        u"!!Inzwischen hat jemand anders diese Einstellungen geändert. Sollen Ihre sie ersetzen?"_s;
    // Refusing returns false, which keeps the dialog open with the user's edits intact.
    if (!ConfirmLoss(TranslateText(question)))
        return false;
    m_configs.SaveToConfig(GetConfig());
    return true;
}

void TFormPrintViewerConfigDlg::ReadPrintConfigs()
{
    const auto configs = MakePrintObject<TPrintConfigList>();
    configs->LoadList(GetConfig());
    for (int i = 0; i < configs->GetConfigCount(); ++i)
        m_configNames << configs->GetConfigItem(i).Name->Value;
    const int maxLanguages = m_configNames.isEmpty() ? 3 : configs->GetConfigItem(0).GetMaxPrintLanguages();
    m_languageOptions << TranslateText(u"!!keine Auswahl"_s);
    // Each option extends the one before it, so its index is the number of languages it names and
    // can be stored as LangOpt. With three languages the entries after the first end in 1, then 1,
    // 2 and then 1, 2, 3.
    for (int number = 1; number <= maxLanguages; ++number)
        m_languageOptions << (number == 1 ? TranslateText(u"!!Sprache"_s) + u' ' : m_languageOptions.last() + ", "_L1) +
                                 QString::number(number);
}

QWidget *TFormPrintViewerConfigDlg::MakeButtons()
{
    auto *commands = Named(u"PanelButtonsRight"_s, new GridCommands(*m_grid, Qt::Vertical));
    const auto add = [this] {
        m_configs.Items.emplace_back();
        ShowItems(int(m_configs.Items.size()) - 1);
        m_grid->setCurrentIndex(m_grid->model()->index(m_grid->GetSelectedRow(), Description));
    };
    const auto remove = [this] {
        const int row = m_grid->GetSelectedRow();
        m_configs.Items.erase(m_configs.Items.begin() + row);
        ShowItems(row);
    };
    commands->Add(u"BtnNew"_s, u"!!Neu"_s, add, Qt::Key_Insert);
    m_delete = commands->Add(u"BtnDel"_s, u"!!Löschen"_s, remove, Qt::CTRL | Qt::Key_Delete);
    m_up = commands->Add(
        u"BtnUp"_s, u"!!Nach oben"_s, [this] { Move(-1); }, Qt::ALT | Qt::Key_Up);
    m_down = commands->Add(
        u"BtnDown"_s, u"!!Nach unten"_s, [this] { Move(1); }, Qt::ALT | Qt::Key_Down);
    return commands;
}

void TFormPrintViewerConfigDlg::Move(int offset)
{
    const int row = m_grid->GetSelectedRow();
    // The target row is not checked here. UpdateButtons enables the commands only where a
    // neighbour exists: row 2 moved by -1 changes places with row 1, and the selection follows it
    // there.
    std::swap(m_configs.Items[size_t(row)], m_configs.Items[size_t(row + offset)]);
    ShowItems(row + offset);
}

void TFormPrintViewerConfigDlg::ShowItems(int selected)
{
    m_grid->ShowRows(int(m_configs.Items.size()), selected);
    // Called directly because the buttons depend on the number of rows as well as on the
    // selection: a row added below the selected one makes moving down possible.
    UpdateButtons();
}

void TFormPrintViewerConfigDlg::UpdateButtons()
{
    const int row = m_grid->GetSelectedRow();
    m_delete->setEnabled(row >= 0);
    m_up->setEnabled(row > 0);
    m_down->setEnabled(row >= 0 && row + 1 < m_grid->RowCount());
}

QString TFormPrintViewerConfigDlg::GetCellText(int row, int column) const
{
    const TViewerPrintConfigElem &item = m_configs.Items[size_t(row)];
    switch (column) {
    case Description:
        return item.Desc.GetText(GetViewerLanguage());
    case Configuration:
        return item.Config;
    case Languages:
        // A stored number beyond the options of this configuration is shown as no choice, but the
        // item keeps it until the cell is edited.
        return m_languageOptions.value(item.LangOpt, m_languageOptions.first());
    case ControlFile:
        return PathMap::ToNative(item.ControlFile);
    default:
        return item.GetModulTypesText();
    }
}

QWidget *TFormPrintViewerConfigDlg::NewEditor(QWidget *parent, int row, int column)
{
    // The callbacks below keep this reference into the vector. Adding or erasing items can
    // invalidate it, so an editor must be finished before the list changes.
    TViewerPrintConfigElem &item = m_configs.Items[size_t(row)];
    if (column == Description) {
        auto *edit = new TCVInplaceSprachEdit(EditCtrl, false, parent);
        edit->OnStart = [this, &item](TCVSprachEdit &texts) {
            TVakMultiSprache value = item.Desc;
            // Works on a copy, so that the user can fill in each viewer language while the item
            // stays as it is until OnEnd assigns the result.
            value.AddMissingLanguages(GetConfig().GetViewerLanguages());
            texts.AssignValue(value);
            texts.SelectLanguage(GetViewerLanguage());
        };
        edit->OnEnd = [&item](TCVSprachEdit &texts) { item.Desc.Assign(texts.GetMultiSprache()); };
        return edit;
    }
    if (column == ControlFile) {
        auto *edit = new ItemEdit<PathEdit>(PathEdit::File, parent);
        edit->SetDialog(
            {.title = u"!!Steuerdatei"_s, .filter = TranslateText(u"!!Steuerdatei (*.hdr)"_s) + "|*.hdr"_L1});
        edit->OnStart = [&item](PathEdit &file) { file.SetValue(item.ControlFile); };
        edit->OnEnd = [&item](PathEdit &file) { item.ControlFile = file.GetValue(); };
        return edit;
    }
    if (column == AssemblyTypes) {
        auto *edit = new TextFieldEdit(parent);
        edit->GetLine().setReadOnly(true);
        edit->AddButton(u"ImgEdit"_s, u"!!Bearbeiten"_s, [this, edit, &item] {
            // The type list is changed in the item itself as soon as its dialog is confirmed.
            // SetValue only refreshes the text in the read-only line.
            if (EditTypeList(item.ModulTypes, this))
                edit->SetValue(item.GetModulTypesText());
        });
        return edit;
    }
    auto *choice = new TCVComboEdit(parent);
    choice->KeepUnlisted = true;
    // The displayed text is also the value of the entry, which is why TakeText has to search for a
    // language option to find its number.
    for (const QString &text : column == Configuration ? m_configNames : m_languageOptions)
        choice->AddItem(text, text);
    return choice;
}

// Handles only the two columns with plain choices. A language text becomes its index, so the
// option naming two languages gives 2, and a text that is not among the options gives -1, which is
// raised to 0.
void TFormPrintViewerConfigDlg::TakeText(int row, int column, const QString &text)
{
    TViewerPrintConfigElem &item = m_configs.Items[size_t(row)];
    if (column == Configuration)
        item.Config = text;
    else if (column == Languages)
        item.LangOpt = std::max(0, int(m_languageOptions.indexOf(text)));
}

#include "moc_viewer_print_config_dialog.cpp"
