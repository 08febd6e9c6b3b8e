/*
 * Edits the addresses used by orders, in two forms that work together. One form holds a single
 * address in line edits and checks the required fields; the other shows the saved addresses of one
 * kind in a grid and opens the first as a modal dialog to create, copy or change one. The grid
 * works on a list in memory that is read from the configuration on loading and written back on
 * saving if something changed. Selected and default address are kept both as a row number and as a
 * copy, so the copies have to be renewed when the list changes. The kind must be set before
 * loading, because it chooses the configuration keys.
 */
#include "catalogprint/forms/order_addresses.h"

#include "base/translation.h"
#include "config/order_settings.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/tool_bars.h"

#include <QLabel>
#include <QLineEdit>

namespace
{
// Fields that stand in one row, below one label.
const std::vector<QList<AdressField>> addressRows = {{afKndID},        {afName},   {afName2},
                                                     {afContact},      {afStreet}, {afZip, afCity, afCountry},
                                                     {afPhone, afFax}, {afEmail},  {afUrl}};

// Loading and saving share this key, so a changed name affects both alike. The kind is its last
// part, which gives a list per kind.
QString AddressListKey(AdressKind kind)
{
    return "USER\\BestellAdressen\\"_L1 + GetAdressKindName(kind);
}
} // namespace

// Builds the edits from addressRows and starts as an embedded form for a supplier. A caller that
// wants a dialog has to switch on title and buttons with SetDialogMode(true).
TFormBestAdress::TFormBestAdress(QObject *owner)
    : TVakForm(owner), m_title(new TCVTitle(u"!!Adresse bearbeiten"_s)),
      m_buttons(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))
{
    setObjectName(u"FormBestAdress"_s);
    setWindowTitle(u"!!Adresse bearbeiten"_s);
    // CheckRequiredFields returns true when something is missing. It has then told the user and
    // moved the focus, so the dialog just stays open.
    m_buttons->OnClickOk = [this] {
        if (!CheckRequiredFields(true))
            accept();
    };

    // A field added to addressRows needs a name here too, because names.at() throws for one that
    // is not in the map.
    const std::map<AdressField, QString> names = {
        {afKndID, u"Edit_E_KndID"_s},    {afName, u"Edit_E_Firma1"_s},    {afName2, u"Edit_E_Firma2"_s},
        {afContact, u"Edit_E_Abteil"_s}, {afStreet, u"Edit_E_Strasse"_s}, {afZip, u"Edit_E_PLZ"_s},
        {afCity, u"Edit_E_Ort"_s},       {afCountry, u"Edit_E_Land"_s},   {afPhone, u"Edit_E_Tel"_s},
        {afFax, u"Edit_E_Fax"_s},        {afEmail, u"Edit_E_EMAIL"_s},    {afUrl, u"Edit_E_URL"_s}};
    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    auto *layout = new QFormLayout;
    // Labels are appended in the order of addressRows. UpdateLabels relies on the index of a label
    // being that of its row.
    for (const QList<AdressField> &fields : addressRows) {
        auto *label = new QLabel;
        label->setTextFormat(Qt::RichText);
        m_labels.push_back(label);
        auto *edits = new QHBoxLayout;
        // The city gets twice the stretch of its neighbours: in the row of zip, city and country
        // the shares are 1:2:1.
        for (const AdressField field : fields)
            edits->addWidget(AddEdit(names.at(field), field), field == afCity ? 2 : 1);
        label->setBuddy(edits->itemAt(0)->widget());
        layout->addRow(label, edits);
    }
    LayOutDialog(panel, m_title, m_buttons)->addLayout(layout);
    SetMainPanel(panel);
    ResizeToText(80, 16);
    PrepareLayout();
    SetDialogMode(false);
    // This needs the edits and labels made above, because it changes the visibility of the
    // customer number and its label.
    SetAddressKind(akSupplier);
    UpdateLabels();
    AskBeforeLoss();
}

// Stores the edit under its field, so a field that has no edit keeps the null that the loops over
// m_edits test for. The handler reads OnFieldChange when the text changes, so it can be assigned
// after construction. Text set by code is reported too, since textChanged does not tell it from
// typing.
QLineEdit *TFormBestAdress::AddEdit(const QString &name, AdressField field)
{
    auto *edit = new QLineEdit;
    edit->setObjectName(name);
    m_edits[field] = edit;
    connect(edit, &QLineEdit::textChanged, this, Guarded([this, edit] {
                if (OnFieldChange)
                    OnFieldChange(*edit);
            }));
    return edit;
}

void TFormBestAdress::SetDialogMode(bool isDialog)
{
    m_title->setVisible(isDialog);
    m_buttons->setVisible(isDialog);
}

void TFormBestAdress::SetTitle(const QString &title)
{
    setWindowTitle(TranslateText(title));
    m_title->SetCaption(TranslateText(title));
}

// The first label is hidden together with the number, which works because afKndID stands alone in
// the first of the addressRows. CheckRequiredFields later skips the hidden edit.
void TFormBestAdress::SetAddressKind(AdressKind kind)
{
    m_kind = kind;
    // Only who orders has a number with the supplier.
    m_labels.front()->setVisible(kind == akBuyer);
    m_edits[afKndID]->setVisible(kind == akBuyer);
}

// Takes over just the required flags; the addresses in the list are ignored.
void TFormBestAdress::SetAddressList(const TBestAdressRecords &list)
{
    m_list.required = list.required;
    UpdateLabels();
}

// Joins the captions of a row into one label and marks the required ones. If only the city is
// required in the row of zip, city and country, just the middle caption is bold.
void TFormBestAdress::UpdateLabels()
{
    for (size_t row = 0; row < addressRows.size(); ++row) {
        QStringList captions;
        for (const AdressField field : addressRows[row]) {
            // The label shows rich text, so a caption containing an ampersand or an angle bracket
            // must be escaped or it would be read as markup.
            const QString caption = GetAdressFieldCaption(field, GetTranslationLanguage()).toHtmlEscaped();
            captions << (m_list.IsRequired(field) ? "<b>"_L1 + caption + "</b>"_L1 : caption);
        }
        m_labels[row]->setText(captions.join(" / "_L1));
    }
}

// The label texts are put together here from captions in the current language, so they have to be
// built anew after the base class has switched.
void TFormBestAdress::LanguageChanged()
{
    TVakForm::LanguageChanged();
    UpdateLabels();
}

// A line edit cuts text that is longer than its maximum length, so limits must be set, wide
// enough, before the address is.
void TFormBestAdress::SetAddress(const TVakBestAdress &address)
{
    for (int field = 0; field < AdressFieldCount; ++field) {
        if (m_edits[size_t(field)])
            m_edits[size_t(field)]->setText(address.GetField(field));
    }
}

// Overwrites the kind and the fields that have an edit. Pass in the address that was shown, not an
// empty one, if its other fields are to survive.
void TFormBestAdress::ReadAddress(TVakBestAdress &address) const
{
    address.kind = m_kind;
    for (int field = 0; field < AdressFieldCount; ++field) {
        if (m_edits[size_t(field)])
            address.SetField(field, m_edits[size_t(field)]->text());
    }
}

void TFormBestAdress::SetMaxLength(AdressField field, int length)
{
    if (m_edits[field])
        m_edits[field]->setMaxLength(length);
}

// A disabled edit cannot be filled in, so its field must not be required either. SetAddressList
// replaces these flags, so call this after it.
void TFormBestAdress::SetFurther()
{
    for (const AdressField field : {afKndID, afName2, afUrl}) {
        m_edits[field]->setEnabled(false);
        m_list.required[field] = false;
    }
    UpdateLabels();
}

void TFormBestAdress::ClearFields()
{
    SetAddress({});
}

// Reads the edits into a fresh address and looks for the first required field that is missing
// there. The flags are relaxed in a copy, so a field hidden now is required again once its edit is
// shown.
bool TFormBestAdress::CheckRequiredFields(bool showMessage)
{
    TVakBestAdress address;
    ReadAddress(address);
    TBestAdressRecords required = m_list;
    // Nobody could enter these here.
    for (int field = 0; field < AdressFieldCount; ++field) {
        if (!m_edits[size_t(field)] || m_edits[size_t(field)]->isHidden())
            required.required[size_t(field)] = false;
    }
    // The result is a field index, or negative when nothing is missing. It can be used for m_edits
    // without a null test, because fields without an edit were just made optional.
    const int missing = FirstMissingRequiredField(address, required);
    if (missing < 0)
        return false;
    FocusControlSafe(m_edits[size_t(missing)]);
    if (showMessage && missing == afEmail)
        ShowInfoMessage(TranslateText(u"!!Bitte geben Sie eine gültige E-Mail-Adresse an"_s));
    else if (showMessage)
        ShowInfoMessage(TranslateText(u"!!Feld %s darf nicht leer sein"_s)
                            .replace("%s"_L1, GetAdressFieldCaption(missing, GetTranslationLanguage())));
    return true;
}

// Sets up the commands before the tool bar, which takes its buttons from the finished menu. The
// grid calls back for texts, check marks and selection, so the addresses exist just once, in
// m_addresses.
TFormBestAdrGrid::TFormBestAdrGrid(QObject *owner)
    : TPelmarOptForm(owner), m_title(new TCVTitle(u"!!Adresse auswählen"_s)), m_toolBar(new TCVEditToolBar),
      m_grid(new DataGrid), m_menu(new QMenu(this)), m_buttons(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))
{
    setObjectName(u"FormBestAdrGrid"_s);
    setWindowTitle(u"!!Adresse auswählen"_s);
    m_menu->setObjectName(u"PopupMenu"_s);
    m_grid->SetPopupMenu(m_menu);
    const auto add = [&](const QString &name, const QString &caption, const QString &picture, const QKeySequence &key,
                         const std::function<void()> &run) {
        QAction *action = AddListCommand(*m_grid, caption, run, key);
        action->setIcon(GetNamedPicture(picture).Icon());
        action->setObjectName(name);
        return action;
    };
    add(u"miNew"_s, u"!!Neu"_s, u"ImgNew"_s, Qt::Key_Insert, [this] { EditAddress(true, false); });
    // These commands work on the selected row and are disabled without one. The command for a new
    // address is left out, so that an empty list can be filled.
    m_rowCommands << add(u"miEdit"_s, u"!!Bearbeiten"_s, u"ImgEdit"_s, Qt::Key_F2, [this] { EditSelected(); })
                  << add(u"miDefault"_s, u"!!Als Standard definieren"_s, u"ImgUpdate"_s, {},
                         [this] { SetDefault(m_grid->GetSelectedRow()); })
                  << add(u"miCopy"_s, u"!!Kopie erzeugen"_s, u"ImgCopy"_s, {}, [this] { EditAddress(false, false); })
                  << add(u"miDelete"_s, u"!!Löschen"_s, u"ImgDelete"_s, Qt::Key_Delete, [this] { DeleteSelected(); });
    m_toolBar->BuildFromMenu(m_menu);

    m_grid->setObjectName(u"Grid"_s);
    m_grid->SetMultiSelect(false);
    // Column 0 is the check mark of the default, so the fields are shifted by one: column 3 shows
    // field 2. The columns in SetAddressKind must therefore keep the order of the fields.
    m_grid->OnCellText = [this](int row, int column) {
        return column == 0 ? QString() : m_addresses[size_t(row)].GetField(column - 1);
    };
    m_grid->OnCellStyle = [this](int row, int column, CellStyle &style) {
        if (column == 0)
            style.check = row == m_defaultRow ? Qt::Checked : Qt::Unchecked;
    };
    m_grid->OnCellHintNeeded = [](TFlyer &hint, int, int column, const QString &) {
        if (column == 0)
            hint.SetCell(0, 0, TranslateText(u"!!Als Standard definieren"_s));
    };
    // Checking the row that is already the default passes -1, so a second click leaves the list
    // without a default.
    m_grid->OnCheck = [this](int row, int) { SetDefault(row == m_defaultRow ? -1 : row); };
    m_grid->OnSelect = [this] { SelectionChanged(); };
    m_grid->OnActivate = [this](int) { Activate(); };
    m_buttons->OnClickOk = [this] { Activate(); };

    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    QVBoxLayout *layout = LayOutDialog(panel, m_title, m_buttons);
    layout->addWidget(m_toolBar);
    layout->addWidget(m_grid);
    SetMainPanel(panel);
    ResizeToText(130, 18);
    SetAddressKind(akSupplier);
    PrepareLayout();
    UpdateCommands();
}

// The number column is defined for the other kinds as well but shown just for buyers. This way the
// column indexes used by OnCellText stay the same for each kind.
void TFormBestAdrGrid::SetAddressKind(AdressKind kind)
{
    m_kind = kind;
    m_grid->SetColumns({{u"!!Als Standard definieren"_s, 22},
                        {u"!!Nr"_s, 10, Qt::AlignLeft, kind == akBuyer},
                        {u"!!Firma"_s, 22},
                        {u"!!Name"_s, 18},
                        {u"!!Kontakt / Abteilung"_s, 18},
                        {u"!!Straße / Postfach"_s, 20},
                        {u"!!PLZ"_s, 8},
                        {u"!!Ort"_s, 16},
                        {u"!!Land"_s, 12},
                        {u"!!Telefon"_s, 16},
                        {u"!!Fax"_s, 16},
                        {u"!!E-Mail"_s, 22},
                        {u"!!URL"_s, 22}});
}

// The mode is stored even when it is outside the named ones, because Activate looks at it too.
// Within the range, embedded modes lose title and buttons, and the modes for selecting lose the
// editing commands.
void TFormBestAdrGrid::SetMode(int mode)
{
    m_mode = mode;
    if (mode < mdSelect || mode > mdEmbeddedEditToo)
        return;
    const bool isEmbedded = mode != mdSelect && mode != mdSelectToo;
    m_title->setHidden(isEmbedded);
    m_buttons->setHidden(isEmbedded);
    // Relies on the order of the enum: 0 to 2 select, 3 and 4 edit.
    if (mode <= mdSelectToo) {
        m_toolBar->hide();
        m_grid->SetPopupMenu(nullptr);
        // Hiding tool bar and menu would leave the shortcuts working, so Insert or Delete could
        // still change the list.
        for (QAction *command : m_menu->actions())
            m_grid->removeAction(command); // with its key
    }
}

// The default is stored apart from the list and is matched with it in ShowAddresses. Loading
// counts as no change, so DoSave writes nothing until the user has edited something.
void TFormBestAdrGrid::LoadSettings()
{
    TBestAdressRecords list;
    LoadFromConfig(list, GetConfig(), AddressListKey(m_kind));
    ReadRequiredFields(m_required, GetConfig(), GetAdressKindName(m_kind));
    m_default = ReadDefaultAddress(GetConfig(), m_kind);
    if (m_kind == akSupplier && !GetConfig().GetPelmarIstRunning())
        list.Add(m_default); // another medium can have changed the list since
    m_addresses.clear();
    for (int i = 0; i < list.Count(); ++i)
        m_addresses.push_back(*list.GetItem(i));
    ShowAddresses();
    SetChanged(false);
}

// Writes the whole list and the default together, so that the two fit when they are loaded again.
// Without a default an empty address is written.
void TFormBestAdrGrid::DoSave()
{
    if (!GetChanged())
        return;
    TBestAdressRecords list;
    for (const TVakBestAdress &address : m_addresses)
        list.Add(address);
    SaveToConfig(list, GetConfig(), AddressListKey(m_kind));
    WriteDefaultAddress(m_default, GetConfig(), m_kind);
}

// Finds the row of the default by comparing addresses. A default that is not in the list is
// cleared, so that m_default and m_defaultRow agree.
void TFormBestAdrGrid::ShowAddresses()
{
    m_grid->SetRowCount(int(m_addresses.size()));
    const auto isDefault = [this](const TVakBestAdress &address) { return address.SameAddress(m_default); };
    const auto found = std::ranges::find_if(m_addresses, isDefault);
    m_defaultRow = found == m_addresses.end() ? -1 : int(found - m_addresses.begin());
    if (m_defaultRow < 0)
        ClearBestAdress(m_default);
    // With no previous row SelectionChanged does not ask OnChanging, since the old selection
    // belongs to a list that was replaced.
    m_row = -1;
    if (!m_addresses.empty())
        m_grid->SelectRow(0);
    // Needed for an empty list, where no row is selected and m_selected would otherwise keep an
    // old address.
    SelectionChanged();
}

// Lets OnChanging refuse to leave a row that still exists; the old row is then selected again.
// Should that call this method once more, row equals m_row and nobody is asked twice. Otherwise
// the address is copied to m_selected before the listeners are told.
void TFormBestAdrGrid::SelectionChanged()
{
    const int row = m_grid->GetSelectedRow();
    if (row != m_row && m_row >= 0 && m_row < m_grid->RowCount() && OnChanging && !OnChanging()) {
        m_grid->SelectRow(m_row);
        return;
    }
    m_row = row;
    m_selected = row < 0 ? TVakBestAdress() : m_addresses[size_t(row)];
    UpdateCommands();
    if (OnSelectionChanged)
        OnSelectionChanged();
}

void TFormBestAdrGrid::UpdateCommands()
{
    for (QAction *command : m_rowCommands)
        command->setEnabled(m_row >= 0);
}

void TFormBestAdrGrid::Activate()
{
    if (m_mode == mdSelectToo || m_mode == 5)
        accept();
    else if (m_mode == mdEmbeddedEdit)
        EditSelected();
    else if (OnDoubleClick)
        OnDoubleClick();
}

// Serves three commands: (true, false) creates, (false, false) copies and (false, true) changes
// the selected row. The dialog opens again until the address differs from the others or the user
// cancels. A copy therefore has to be altered before it is accepted. Returns true when the list
// was changed.
bool TFormBestAdrGrid::EditAddress(bool isNew, bool replace)
{
    TFormBestAdress form(this);
    form.SetDialogMode(true);
    form.SetAddressKind(m_kind);
    form.SetAddressList(m_required);
    TVakBestAdress address = isNew ? TVakBestAdress() : m_selected;
    // With a limit of 30 and a text of 42 characters the edit gets 42, because a smaller maximum
    // would cut the text. Without OnMaxLength the loop does not run and the edits keep their own
    // limit.
    for (int field = 0; field < AdressFieldCount && OnMaxLength; ++field) // what is longer already stays
        form.SetMaxLength(AdressField(field),
                          std::max(OnMaxLength(AdressField(field)), int(address.GetField(field).size())));
    form.SetAddress(address);
    while (form.ShowModal()) {
        form.ReadAddress(address);
        // The row being edited is left out of the comparison; otherwise confirming it unchanged
        // would be refused as a duplicate.
        const TVakBestAdress *replaced = replace ? &m_addresses[size_t(m_row)] : nullptr;
        const auto isSame = [&](const TVakBestAdress &other) {
            return &other != replaced && other.SameAddress(address);
        };
        if (std::ranges::any_of(m_addresses, isSame)) {
            ShowErrorMessage(TranslateText(u"!!Identische Adresse vorhanden!"_s));
            continue;
        }
        if (replace) {
            m_addresses[size_t(m_row)] = address;
        } else {
            m_addresses.push_back(address);
            m_grid->SetRowCount(int(m_addresses.size()));
            m_grid->SelectRow(int(m_addresses.size()) - 1);
        }
        m_grid->Refresh();
        // After a replacement the row number is the same, but m_selected still holds the old
        // address and has to be copied again.
        SelectionChanged();
        SetChanged(true);
        // Every order needs these two; the others are for some.
        if (!replace && m_addresses.size() == 1 && (m_kind == akSupplier || m_kind == akBuyer))
            SetDefault(0);
        return true;
    }
    return false;
}

// m_default is a copy, so after the default row was edited it must be set again or the old address
// would be saved as default.
void TFormBestAdrGrid::EditSelected()
{
    if (m_row >= 0 && EditAddress(false, true) && m_row == m_defaultRow)
        SetDefault(m_row);
}

// Needs a selected row, which holds because UpdateCommands disables the command without one. If
// the default is deleted the first remaining address takes its place, or none when the list is
// empty.
void TFormBestAdrGrid::DeleteSelected()
{
    const int row = m_row;
    const bool wasDefault = row == m_defaultRow;
    m_addresses.erase(m_addresses.begin() + row);
    m_row = -1; // it is gone: nobody has to agree
    // Rows behind the deleted one move up: with the default in row 3, deleting row 1 makes it row
    // 2.
    if (m_defaultRow > row)
        --m_defaultRow;
    m_grid->ShowRows(int(m_addresses.size()), row);
    SelectionChanged();
    SetChanged(true);
    if (wasDefault)
        SetDefault(m_addresses.empty() ? -1 : 0);
}

// Copies the address, so it must run after the row has its final content. The refresh redraws the
// check marks, which OnCellStyle derives from m_defaultRow.
void TFormBestAdrGrid::SetDefault(int row)
{
    m_defaultRow = row;
    if (row < 0)
        ClearBestAdress(m_default);
    else
        m_default = m_addresses[size_t(row)];
    m_grid->Refresh();
    SetChanged(true);
}

#include "moc_order_addresses.cpp"
