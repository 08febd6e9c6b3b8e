/*
 * Builds the wizard that imports prices from one list of files. The constructor adds the pages,
 * loads the settings into them and shows the first; the base class runs the wizard and calls back
 * for what is special to prices. MakeOrder turns the state of the controls into a
 * PriceImportOrder, and SaveSettings extends the saving of the base class. The caller learns from
 * the result of the form whether prices were stored.
 */
#include "import/forms/price_wizard.h"

#include "import/forms/import_wizard.h"
#include "import/forms/mapping_page.h"
#include "import/price_import.h"

#include "config/program_settings.h"

#include <QCheckBox>
#include <QGroupBox>

namespace
{
class TFormPreisExcelImport : public TVakImportWizardForm
{
public:
    explicit TFormPreisExcelImport(QObject *owner);

protected:
    std::unique_ptr<ImportOrder> MakeOrder() const override;
    void SaveSettings() override;

private:
    QWidget *NewFilesPage();

    // Refers to the source that AddSource of the base class hands out; the pages for format and
    // mapping and the order all work on this same one.
    ImportSource &m_prices;
    QCheckBox *const m_deleteOld;
    QCheckBox *const m_zeroAsText;
    QCheckBox *const m_withoutCountry;
    QCheckBox *const m_byOrderNumber;
};

TFormPreisExcelImport::TFormPreisExcelImport(QObject *owner)
    : TVakImportWizardForm(owner), m_prices(AddSource(u"FilenameEditPreis"_s, ::Settings::priceFiles)),
      m_deleteOld(new QCheckBox(u"!!Alle vorhandenen Einträge löschen"_s)),
      m_zeroAsText(new QCheckBox(u"!!Ersetze Preis = 0.00 durch Ersatztext "_s)),
      m_withoutCountry(new QCheckBox(u"!!Datei im alten Preisformat importieren"_s)),
      m_byOrderNumber(new QCheckBox(u"!!Preise über Bestellnummer zugeordnet"_s))
{
    setObjectName(u"FormPreisExcelImport"_s);
    setWindowTitle(u"!!Preise importieren..."_s);
    AddFilesPage(u"tshDateiwahl"_s, NewFilesPage());
    AddFormatPage(m_prices, u"tshPriceAscii"_s);
    AddMappingPage(m_prices, u"tshPriceExcel"_s, u"!!Preise importieren..."_s);
    AddRunPages();
    m_prices.mapping->SetFields(PriceSystemFields(), {u"PREISE"_s});
    PrepareLayout();
    ResizeToText(110, 32);
    // Must come after NewFilesPage has tied the check boxes to their settings, and before the
    // first page is shown, so that the user sees the stored values.
    LoadSettings();
    ShowPage(0);
}

QWidget *TFormPreisExcelImport::NewFilesPage()
{
    m_deleteOld->setObjectName(u"CheckBoxDelete"_s);
    m_zeroAsText->setObjectName(u"cb_FillPreisWithText"_s);
    m_withoutCountry->setObjectName(u"cb_AltesFormat"_s);
    m_byOrderNumber->setObjectName(u"cb_UseBestNr"_s);
    // Inside this class the plain name Settings finds the method of the base class; the keys in
    // the namespace of the same name therefore need the leading colons.
    Settings().Add(::Settings::deleteOldPrices, m_deleteOld);
    Settings().Add(::Settings::showTextForNoPrice, m_zeroAsText);
    Settings().Add(::Settings::pricesWithoutCountry, m_withoutCountry);
    Settings().Add(::Settings::pricesByOrderNumber, m_byOrderNumber);

    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    AddFileList(*layout, u"!!Importdatei:"_s, m_prices);
    for (QCheckBox *box : {m_deleteOld, m_zeroAsText, m_withoutCountry, m_byOrderNumber})
        layout->addWidget(box);
    layout->addWidget(NewLogBox(
        u"CheckBoxLogdatei"_s, u"FilenameEditLogdatei"_s, {::Settings::priceImportKey + u"\\WriteLog"_s, false},
        {::Settings::priceImportKey + u"\\LogDateiName"_s, GetConfig().ExpandRelativePath(u"Log\\ImportPrice.log"_s)}));
    // Newer databases have such a text for each price field.
    const double version = GetConfig().GetDataBaseVersion();
    // The lower limit is included, the upper is not: 3.1 and 3.7 show the box, 3.0 and 3.8 hide
    // it.
    m_zeroAsText->setVisible(version >= 3.1 && version < 3.8);
    m_deleteOld->setVisible(!GetConfig().Read(::Settings::deletingPricesForbidden));
    return page;
}

std::unique_ptr<ImportOrder> TFormPreisExcelImport::MakeOrder() const
{
    auto order = std::make_unique<PriceImportOrder>();
    order->prices = GetTable(m_prices);
    // Trimming is chosen on the mapping page, so it is added to the table after GetTable has
    // delivered it.
    order->prices.trimLeft = m_prices.mapping->GetTrimLeadingSpaces();
    // Designated initialisers must follow the order in which the struct declares its members, or
    // this does not compile.
    order->options = {.deleteOld = m_deleteOld->isChecked(),
                      .withoutCountry = m_withoutCountry->isChecked(),
                      .byOrderNumber = m_byOrderNumber->isChecked(),
                      .zeroAsText = m_zeroAsText->isChecked()};
    return order;
}

// Also when the list is only sent, and imported later.
void TFormPreisExcelImport::SaveSettings()
{
    // The base class saves first, so that KeepPriceFormat works on the configuration as this
    // wizard leaves it.
    TVakImportWizardForm::SaveSettings();
    KeepPriceFormat(GetConfig());
}
} // namespace

bool ShowPriceImport(QObject *owner)
{
    TFormPreisExcelImport form(owner);
    form.GetConfig().IsReadOnly(true);
    form.ShowModal();
    // Read while the form still exists; isStored counts here, not the way in which the dialog was
    // closed.
    return form.GetResult().isStored;
}
