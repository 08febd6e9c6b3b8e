/*
 * Lists addresses from its own Companies object and lets the user add, edit, delete or choose one.
 * The rows are pointers into the list of that object, which is read anew by saving and deleting;
 * ShowAddresses has to follow both before the grid asks for a cell again. Without a company the
 * window shows the customers and offers new ones, with a company just the addresses of that one.
 * The caller takes the choice from GetSelected while the form still exists.
 */
#include "host/orders/companies_form.h"

#include "base/logs.h"
#include "base/translation.h"
#include "catalogprint/forms/order_addresses.h"
#include "config/order_settings.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/grid_commands.h"
#include "ui/saving.h"

namespace
{
// By column: the order must be that of the headings that the constructor gives the grid.
constexpr AdressField shownFields[] = {afKndID, afName, afName2, afStreet, afZip, afCity};
}

CompaniesForm::CompaniesForm(QObject *owner, const QString &company)
    : TVakForm(owner), m_companies(GetDbs()), m_company(company), m_grid(new DataGrid)
{
    setObjectName(u"CompaniesForm"_s);
    setWindowTitle(company.isEmpty() ? u"!!Kunden"_s : u"!!Adressen des Kunden"_s);
    m_grid->setObjectName(u"Addresses"_s);
    m_grid->SetColumns({{u"!!Kundennummer"_s, 14},
                        {u"!!Firma"_s, 30},
                        {u"!!Name"_s, 22},
                        {u"!!Straße / Postfach"_s, 22},
                        {u"!!PLZ"_s, 8},
                        {u"!!Ort"_s, 20}});
    m_grid->SetMultiSelect(false);
    m_grid->OnCellText = [this](int row, int column) { return GetCellText(row, column); };
    m_grid->OnActivate = [this](int) { accept(); };

    auto *commands = new GridCommands(*m_grid);
    if (company.isEmpty())
        commands->Add(
            u"New"_s, u"!!Neuer Kunde..."_s, [this] { Edit({}); }, Qt::Key_Insert);
    // The copy keeps company and texts and loses only its id, so saving it adds a further address
    // to the same company.
    const auto addAddress = [this] {
        CompanyAddress address = *GetSelected();
        address.id.clear();
        Edit(address);
    };
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    // These act on the selected row, and their handlers use GetSelected without asking for null;
    // they belong here and not beside the command for new customers, which works in an empty list
    // too.
    m_grid->SetRowCommands({commands->Add(u"NewAddress"_s, u"!!Weitere Adresse..."_s, addAddress),
                            commands->Add(
                                u"Edit"_s, u"!!Bearbeiten..."_s, [this] { Edit(*GetSelected()); }, Qt::Key_F2),
                            commands->Add(
                                u"Delete"_s, u"!!Löschen"_s, [this] { Delete(); }, Qt::Key_Delete),
                            buttons->GetButton(btOK)});
    QVBoxLayout *layout = LayOutDialog(this, nullptr, buttons);
    layout->addWidget(m_grid, 1);
    layout->addWidget(commands);
    ResizeToText(140, 24);
    PrepareLayout();
    ShowAddresses({});
}

// An id that is not shown, or an empty one, passes -1 as the row to select.
void CompaniesForm::SelectAddress(const QString &id)
{
    const auto found = std::ranges::find(m_rows, id, &CompanyAddress::id);
    m_grid->ShowRows(int(m_rows.size()), found == m_rows.end() ? -1 : int(found - m_rows.begin()));
}

// Points into the list of m_companies, so it must not be kept across a save or a deletion.
const CompanyAddress *CompaniesForm::GetSelected() const
{
    const int row = m_grid->GetSelectedRow();
    return row < 0 ? nullptr : m_rows[size_t(row)];
}

QString CompaniesForm::GetCellText(int row, int column) const
{
    return m_rows[size_t(row)]->texts.GetField(shownFields[column]);
}

// With a company its addresses are shown whatever their ids are; the customer filter applies only
// to the full list.
void CompaniesForm::ShowAddresses(const QString &selectedId)
{
    m_rows.clear();
    for (const CompanyAddress &address : m_companies.GetAddresses()) {
        if (m_company.isEmpty() ? Companies::IsCustomer(address) : address.company == m_company)
            m_rows.push_back(&address);
    }
    SelectAddress(selectedId);
    m_grid->FitColumns(); // towns stand at the end
}

// Works on a copy, as saving replaces the elements of the list. The loop ends when Save has
// returned an id or the user cancels the form. After an error, or when the user does not settle a
// conflict, the id is still empty and the form opens again with what was typed.
void CompaniesForm::Edit(CompanyAddress address)
{
    TBestAdressRecords required;
    ReadRequiredFields(required, GetConfig(), GetAdressKindName(akBuyer));
    TFormBestAdress form(this);
    form.SetDialogMode(true);
    form.SetAddressKind(akBuyer);
    form.SetAddressList(required);
    for (int field = 0; field < AdressFieldCount; ++field)
        form.SetMaxLength(AdressField(field), m_companies.GetMaxLength(AdressField(field)));
    form.SetAddress(address.texts);
    if (address.id.isEmpty())
        form.SetTitle(address.company.isEmpty() ? u"!!Neuer Kunde"_s : u"!!Weitere Adresse"_s);
    // His name changes with his own address only, as long as there is one.
    const CompanyAddress *own = m_companies.Find(address.company);
    // A new customer has neither id nor company, so both are equal and all fields are open.
    // Address 2 of company 1 is a further one as long as address 1 exists; without it, address 2
    // is edited like an own one.
    if (address.id != address.company && (address.id.isEmpty() || (own && own->company == address.company)))
        form.SetFurther();
    QString id;
    const auto save = [&](const EOthersChanges::Answer &answer) { id = m_companies.Save(address, answer); };
    while (id.isEmpty() && form.ShowModal()) { // again when the user wants to go on
        form.ReadAddress(address.texts);
        try {
            if (SaveWithOthersChanges(save))
                ShowAddresses(id);
        } catch (const std::exception &e) { // nothing that was typed is lost
            ReportUnhandled(e);
        }
    }
}

void CompaniesForm::Delete()
{
    // Copied, because deleting reads the list anew while the id is still needed for the display.
    const CompanyAddress address = *GetSelected();
    if (!ConfirmLoss(TranslateText(u"!!Soll die Adresse \"%1\" gelöscht werden?"_s).arg(GetAddressLine(address.texts))))
        return;
    // Runs on an exception as well: by then the list may have been read anew, and the old row
    // pointers would lead nowhere.
    const auto show = qScopeGuard([&] { ShowAddresses(address.id); }); // as they are now
    m_companies.Delete(address.id);
}
