#pragma once

#include "db/price_text.h"
#include "ui/vak_form.h"

class DataGrid;
class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;

// Lets the user choose whose prices the catalogue shows: those of a country in its currency, or prices that belong to
// no country.
class TFormSelectPreise : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormSelectPreise(QObject *owner = nullptr);

private:
    enum Group { OwnLanguage, All }; // as it is stored

    void FillGrid();
    int FindActive() const;
    const TCurrencyRec *GetSelected() const;
    void UpdateOk();
    void ShowTaxRate();
    void StoreTaxRates();
    void AddAllCountries();
    void Store();
    void UpdateQuotationCurrency(const TCurrencyRec &chosen);

    const bool m_isAuthoring;
    TLandCodeRecs m_countries;
    std::vector<TCurrencyRec> m_shown;
    QRadioButton *const m_ownLanguage;
    QRadioButton *const m_all;
    DataGrid *const m_grid;
    QLineEdit *const m_taxRate;            // of the selected country
    QMap<QString, QString> m_enteredRates; // by country
    QLabel *const m_country;
    QLabel *const m_currency;
    QCheckBox *const m_byCountry;
    QPushButton *m_ok;
};
