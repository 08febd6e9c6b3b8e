#pragma once

#include "host/orders/companies.h"

#include "ui/vak_form.h"

class DataGrid;

// The addresses of customers, dealers and suppliers. OK chooses one.
class CompaniesForm : public TVakForm
{
public:
    // With a company only its addresses.
    explicit CompaniesForm(QObject *owner, const QString &company = {});

    void SelectAddress(const QString &id);
    // Null when there is none.
    const CompanyAddress *GetSelected() const;

private:
    QString GetCellText(int row, int column) const;
    void ShowAddresses(const QString &selectedId);
    void Edit(CompanyAddress address);
    void Delete();

    Companies m_companies;
    const QString m_company;
    std::vector<const CompanyAddress *> m_rows;
    DataGrid *const m_grid;
};
