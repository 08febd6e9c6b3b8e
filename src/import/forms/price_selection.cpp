/*
 * Lets the user pick a country and currency for the prices, and edit the tax rate of each country.
 * FillGrid copies the entries of m_countries that pass the filter into m_shown, whose indexes are
 * the grid rows; FindActive and GetSelected both work on that copy. Typed tax rates gather in
 * m_enteredRates while the user moves between rows and reach the configuration through Store when
 * OK is pressed. Store then writes the choice itself and, where there is an owner database, passes
 * it on to the quotations there.
 */
#include "import/forms/price_selection.h"

#include "import/price_import.h"

#include "ui/data_grid.h"
#include "ui/dialog_frame.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "config/program_settings.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

namespace
{
// The default 0 is Group::OwnLanguage, so without a stored value the list starts with the entries
// in the language of the viewer.
const Setting<int> priceGroup{u"USER\\Preis\\ActSelGroup"_s, 0};
const QString quotationKey = u"QUOTATION\\CurrencyConfig\\SelectedCurrency"_s;
const Setting<QString> quotationCountry{quotationKey + u"\\Land"_s};
const Setting<QString> quotationCurrency{quotationKey + u"\\Wkz"_s};
} // namespace

TFormSelectPreise::TFormSelectPreise(QObject *owner)
    : TVakForm(owner), m_isAuthoring(GetConfig().GetPelmarIstRunning()),
      m_ownLanguage(new QRadioButton(u"!!Auswahl nach Sprache der Bedienoberfläche"_s)),
      m_all(new QRadioButton(u"!!Alle"_s)), m_grid(new DataGrid), m_taxRate(new QLineEdit), m_country(new QLabel),
      m_currency(new QLabel), m_byCountry(new QCheckBox(u"!!länderspezifische Preislisten"_s))
{
    setObjectName(u"FormSelectPreise"_s);
    setWindowTitle(u"!!Preise"_s);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    m_ok = buttons->GetButton(btOK);
    // Writes the countries and currencies to the configuration at once, before OK; FillGrid must
    // follow because it reads the list of countries back from there.
    buttons->AddCustomButton(u"Btn_Vorgabe"_s, u"!!Vorgabe"_s, [this] {
        AddAllCountries();
        FillGrid();
    });
    buttons->OnClickOk = [this] {
        Store();
        accept();
    };
    QVBoxLayout *layout = LayOutDialog(this, new TCVTitle(u"!!Auswahl Preise"_s), buttons);

    auto *groups = new QGroupBox(u"!!Auswahl Preise"_s);
    groups->setObjectName(u"grp_Select"_s);
    auto *groupLayout = new QVBoxLayout(groups);
    m_ownLanguage->setObjectName(u"OwnLanguage"_s);
    m_all->setObjectName(u"All"_s);
    for (QRadioButton *button : {m_ownLanguage, m_all}) {
        groupLayout->addWidget(button);
        connect(button, &QRadioButton::clicked, this, Guarded([this] { FillGrid(); }));
    }
    auto *choice = new QGroupBox(u"!!Bitte wählen Sie Ihre Vorgabe"_s);
    auto *choiceLayout = new QVBoxLayout(choice);
    choiceLayout->addWidget(m_grid);
    auto *tax = new QFormLayout;
    m_taxRate->setObjectName(u"TaxRate"_s);
    tax->addRow(u"!!Steuersatz in Angeboten (%):"_s, m_taxRate);
    choiceLayout->addLayout(tax);
    // Qt emits textEdited for typing but not for setText, so ShowTaxRate can fill the field
    // without its text being recorded as entered.
    connect(m_taxRate, &QLineEdit::textEdited, this, [this](const QString &text) {
        if (const TCurrencyRec *entry = GetSelected())
            m_enteredRates[entry->Land] = text;
    });
    m_grid->setObjectName(u"Grid1"_s);
    m_grid->SetMultiSelect(false);
    m_grid->SetColumns({{u"!!Sprache"_s}, {u"!!Land"_s}, {u"!!Wkz"_s}});
    m_grid->OnCellText = [this](int row, int column) {
        const TCurrencyRec &entry = m_shown.at(size_t(row));
        if (column == 0)
            return entry.Spk.isEmpty() ? TranslateWideText(u"!!Alle"_s) : entry.Spk;
        return column == 1 ? entry.Land : entry.Wkz;
    };
    m_grid->OnSelect = [this] {
        UpdateOk();
        ShowTaxRate();
    };
    m_grid->OnActivate = [this](int) { m_ok->click(); };

    auto *current = new QGroupBox(u"!!aktuelle Einstellungen"_s);
    auto *currentLayout = new QFormLayout(current);
    m_country->setObjectName(u"Country"_s);
    m_currency->setObjectName(u"Currency"_s);
    m_byCountry->setObjectName(u"cb_NoLKZ"_s);
    currentLayout->addRow(u"!!Länderkürzel (default):"_s, m_country);
    currentLayout->addRow(u"!!Währungskürzel (default):"_s, m_currency);
    currentLayout->addRow(m_byCountry);
    connect(m_byCountry, &QCheckBox::clicked, this, [this] { UpdateOk(); });
    layout->addWidget(groups);
    layout->addWidget(choice, 1);
    layout->addWidget(current);

    TVakConfig &config = GetConfig();
    m_countries.LoadFromConfig(config);
    m_country->setText(config.Read(Settings::priceCountry));
    m_currency->setText(config.GetCurrency());
    // The box is the reverse of the stored setting, except that a quotation system forces it on
    // and locks it. With pricesWithoutCountry true it is off, but with quotationSystem also true
    // it is on.
    m_byCountry->setChecked(!config.Read(Settings::pricesWithoutCountry) || config.Read(Settings::quotationSystem));
    m_byCountry->setEnabled(!config.Read(Settings::quotationSystem));
    (config.Read(priceGroup) == All ? m_all : m_ownLanguage)->setChecked(true);
    PrepareLayout();
    ResizeToText(60, 28);
    // Needs m_countries, the group buttons and m_byCountry to be set already: the first two decide
    // which rows appear, the last decides what FindActive looks for.
    FillGrid();
    // The prices in use may belong to another language than the viewer's. The list is then widened
    // to all, so that their row can be found and selected.
    if (FindActive() < 0) {
        m_all->setChecked(true);
        FillGrid();
    }
}

void TFormSelectPreise::FillGrid()
{
    const QStringList imported = GetConfig().Read(Settings::priceCountries);
    const QString language = GetViewerLanguage();
    m_shown.clear();
    for (int i = 0; i < m_countries.Count(); ++i) {
        const TCurrencyRec &entry = *m_countries.GetItem(i);
        const bool isChosen = m_all->isChecked() || entry.Spk == language;
        // In authoring mode each entry of the chosen group is offered; otherwise an entry must be
        // visible and its country among the imported ones.
        if (isChosen && (m_isAuthoring || (entry.Visible && imported.contains(entry.Land))))
            m_shown.push_back(entry);
    }
    m_grid->SetRowCount(0); // nothing stays selected
    m_grid->SetRowCount(int(m_shown.size()));
    const int active = FindActive();
    // Else one that the user understands.
    const auto own = std::ranges::find(m_shown, language, &TCurrencyRec::Spk);
    // With the active entry in row 4 and the first one in the viewer's language in row 1, row 4 is
    // selected; without an active entry it is row 1. If there is neither, nothing is selected, and
    // UpdateOk decides whether OK is still possible.
    if (active >= 0 || own != m_shown.end())
        m_grid->SelectRow(active >= 0 ? active : int(own - m_shown.begin()));
    UpdateOk();
    ShowTaxRate();
}

void TFormSelectPreise::ShowTaxRate()
{
    const TCurrencyRec *entry = GetSelected();
    m_taxRate->setEnabled(entry);
    const QString stored = entry && entry->HasTaxRate ? ToLocaleDecimalText(FloatToTextDot(entry->TaxRate)) : QString();
    // A text typed earlier for this country wins over the stored rate, so it comes back when the
    // user returns to the row. This includes an emptied field, which is kept as an entry of its
    // own.
    m_taxRate->setText(entry ? m_enteredRates.value(entry->Land, stored) : stored);
}

void TFormSelectPreise::StoreTaxRates()
{
    if (m_enteredRates.isEmpty())
        return;
    constexpr double maxPercent = 100;
    // Entries are found again by country below, since positions can differ after loading. m_shown
    // is a separate copy and stays untouched, so a pointer from GetSelected remains valid.
    m_countries.LoadFromConfig(GetConfig()); // others can have changed the rest of it
    for (const auto &[country, text] : m_enteredRates.asKeyValueRange()) {
        double rate = 0;
        // Blank text passes and means no rate; "0" and "100" are accepted, while "101", "-1" or
        // letters throw. The exception leaves before SaveToConfig, so not even the correct rates
        // are saved then.
        if (!text.trimmed().isEmpty() && (!TryTypedNumber(text, rate) || rate < 0 || rate > maxPercent))
            throw CVException(TranslateText(u"!!Das ist kein Steuersatz:"_s) + u' ' + text);
        // There is no break after a match, because a country can have several entries, for example
        // one per language, and they must all get the same rate.
        for (int i = 0; i < m_countries.Count(); ++i) {
            TCurrencyRec &entry = *m_countries.GetItem(i);
            if (entry.Land != country)
                continue;
            entry.TaxRate = rate;
            // Tells a rate of 0 percent from no rate at all, as TaxRate is 0 in both cases.
            entry.HasTaxRate = !text.trimmed().isEmpty();
        }
    }
    m_countries.SaveToConfig(GetConfig());
}

// The row of the prices that are shown now; -1 when it is not among these.
int TFormSelectPreise::FindActive() const
{
    const QString language = GetViewerLanguage();
    // An empty country stands for prices without country. Such a search matches entries whose Land
    // is empty or noCountry, provided the currency fits too.
    const QString country = m_byCountry->isChecked() ? GetConfig().Read(Settings::priceCountry) : QString();
    const QString currency = GetConfig().GetCurrency();
    const auto isActive = [&](const TCurrencyRec &entry) {
        return entry.Wkz == currency && (entry.Land == country || (country.isEmpty() && entry.Land == noCountry));
    };
    // The same country and currency can occur in several languages, so the viewer's language is
    // tried first and any other after it.
    auto found =
        std::ranges::find_if(m_shown, [&](const auto &entry) { return entry.Spk == language && isActive(entry); });
    if (found == m_shown.end())
        found = std::ranges::find_if(m_shown, isActive);
    return found == m_shown.end() ? -1 : int(found - m_shown.begin());
}

// The pointer leads into m_shown and is valid until FillGrid rebuilds that vector; it is null when
// no row is selected.
const TCurrencyRec *TFormSelectPreise::GetSelected() const
{
    const int row = m_grid->GetSelectedRow();
    return row < 0 ? nullptr : &m_shown.at(size_t(row));
}

void TFormSelectPreise::UpdateOk()
{
    // With the box checked a country is needed, so a row must be selected. Without it OK works
    // with no selection, and Store then falls back on a currency of its own.
    m_ok->setEnabled(GetSelected() || !m_byCountry->isChecked());
}

void TFormSelectPreise::AddAllCountries()
{
    TVakConfig &config = GetConfig();
    QStringList countries = config.Read(Settings::priceCountries);
    QStringList currencies = config.Read(Settings::priceCurrencies);
    for (int i = 0; i < m_countries.Count(); ++i) {
        countries << m_countries.GetItem(i)->Land;
        currencies << m_countries.GetItem(i)->Wkz;
    }
    // Qt keeps the first of equal strings, so what was stored before stays in its order and new
    // values follow at the end.
    countries.removeDuplicates();
    currencies.removeDuplicates();
    config.Write(Settings::priceCountries, countries);
    config.Write(Settings::priceCurrencies, currencies);
}

void TFormSelectPreise::Store()
{
    TVakConfig &config = GetConfig();
    const TCurrencyRec *chosen = GetSelected();
    ConfigCache cache(config);
    // Comes before the writes below because it throws on a bad rate: neither the choice nor the
    // group is written then, and the dialog stays open since accept is not reached.
    StoreTaxRates();
    config.Write(Settings::pricesWithoutCountry, !m_byCountry->isChecked());
    config.Write(priceGroup, m_all->isChecked() ? All : OwnLanguage);
    if (m_isAuthoring)
        AddAllCountries();
    const QString country = chosen && m_byCountry->isChecked() ? chosen->Land : QString();
    // A selected row gives its currency even when the country is left out. Without a selection,
    // the own-language group clears the currency and the other group keeps the present one.
    const QString currency = chosen ? chosen->Wkz : m_ownLanguage->isChecked() ? QString() : config.GetCurrency();
    // Who only looks leaves the choice to the first prices that come.
    const bool isOther = country != config.Read(Settings::priceCountry) || currency != config.GetCurrency();
    if (isOther) {
        config.Write(Settings::priceCountry, country);
        config.SetCurrency(currency);
    }
    cache.Finish();
    if (isOther && chosen && HasOwnerDbs())
        UpdateQuotationCurrency(*chosen);
}

// Quotations are written in the same currency.
void TFormSelectPreise::UpdateQuotationCurrency(const TCurrencyRec &chosen)
{
    // This is the configuration of the owner database, not the one that Store has just written to.
    TVakConfig &config = GetOwnerDbs().GetConfig();
    // When both values already agree, the user is spared the message about setting the conversions
    // anew.
    if (config.Read(quotationCountry) == chosen.Land && config.Read(quotationCurrency) == chosen.Wkz)
        return;
    config.Write(quotationCountry, chosen.Land);
    config.Write(quotationCurrency, chosen.Wkz);
    if (config.Read(Settings::quotationSystem))
        ShowInfoMessage(TranslateWideText(u"!!Es wurde die Grundeinstellungen in der Preiskonfiguration geändert."_s) +
                        "\r\n"_L1 +
                        TranslateWideText(u"!!Bitte legen Sie die Währungsumrechnungen im Angebotssystem neu fest"_s));
}

#include "moc_price_selection.cpp"
