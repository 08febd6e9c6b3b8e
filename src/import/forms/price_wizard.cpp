#include "import/forms/price_wizard.h"

#include "import/forms/mapping_page.h"

#include "config/program_settings.h"
#include "db/plugin_filter.h"

#include <QCheckBox>
#include <QGroupBox>

namespace
{
const QString priceImportKey = u"PELMAR\\IMPORT\\Preise"_s;
const Setting<bool> deleteOldPrices{priceImportKey + u"\\DeleteOld"_s, false};
const Setting<bool> pricesByOrderNumber{u"VIEWER\\Preis\\PreisAnBestNr"_s, false};
const Setting<bool> deletingForbidden{u"PELMAR\\Rights\\Import\\Price\\DeleteNotAllowed"_s, false};

class TFormPreisExcelImport : public TVakImportWizardForm
{
public:
    explicit TFormPreisExcelImport(QObject *owner);

    bool RunUnattended(const PriceImportRun &run, bool isShown);

protected:
    void CheckSettings(QStringList &problems) override;
    bool Import(ImportRun &run) override;

private:
    QWidget *NewFilesPage();
    PriceImportOptions GetOptions() const;

    ImportSource &m_prices;
    QCheckBox *const m_deleteOld;
    QCheckBox *const m_zeroAsText;
    QCheckBox *const m_withoutCountry;
    QCheckBox *const m_byOrderNumber;
    bool m_isUpdate = false;
};

TFormPreisExcelImport::TFormPreisExcelImport(QObject *owner)
    : TVakImportWizardForm(owner), m_prices(AddSource(u"FilenameEditPreis"_s, priceImportKey + u"\\PreisDatei"_s)),
      m_deleteOld(new QCheckBox(u"!!Alle vorhandenen Einträge löschen"_s)),
      m_zeroAsText(new QCheckBox(u"!!Ersetze Preis = 0.00 durch Ersatztext "_s)),
      m_withoutCountry(new QCheckBox(u"!!Datei im alten Preisformat importieren"_s)),
      m_byOrderNumber(new QCheckBox(u"!!Preise über Bestellnummer zugeordnet"_s))
{
    setObjectName(u"FormPreisExcelImport"_s);
    setWindowTitle(u"!!Preise importieren..."_s);
    MarksLines = true;
    AddFilesPage(u"tshDateiwahl"_s, NewFilesPage());
    AddFormatPage(m_prices, u"tshPriceAscii"_s, priceImportKey + u"\\PreisFelderFormat"_s);
    AddMappingPage(m_prices, u"tshPriceExcel"_s, u"!!Preise importieren..."_s, priceImportKey + u"\\PreisFelder"_s);
    AddRunPages();
    m_prices.mapping->SetFields(PriceSystemFields(), {u"PREISE"_s});
    PrepareLayout();
    ResizeToText(110, 32);
    LoadSettings();
    ShowPage(0);
}

QWidget *TFormPreisExcelImport::NewFilesPage()
{
    m_deleteOld->setObjectName(u"CheckBoxDelete"_s);
    m_zeroAsText->setObjectName(u"cb_FillPreisWithText"_s);
    m_withoutCountry->setObjectName(u"cb_AltesFormat"_s);
    m_byOrderNumber->setObjectName(u"cb_UseBestNr"_s);
    Settings().Add(deleteOldPrices, m_deleteOld);
    Settings().Add(::Settings::showTextForNoPrice, m_zeroAsText);
    Settings().Add(::Settings::pricesWithoutCountry, m_withoutCountry);
    Settings().Add(pricesByOrderNumber, m_byOrderNumber);

    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    AddFileList(*layout, u"!!Importdatei:"_s, m_prices);
    for (QCheckBox *box : {m_deleteOld, m_zeroAsText, m_withoutCountry, m_byOrderNumber})
        layout->addWidget(box);
    layout->addWidget(
        NewLogBox(u"CheckBoxLogdatei"_s, u"FilenameEditLogdatei"_s, {priceImportKey + u"\\WriteLog"_s, false},
                  {priceImportKey + u"\\LogDateiName"_s, GetConfig().ExpandRelativePath(u"Log\\ImportPrice.log"_s)}));
    // Newer databases have such a text for each price field.
    const double version = GetConfig().GetDataBaseVersion();
    m_zeroAsText->setVisible(version >= 3.1 && version < 3.8);
    m_deleteOld->setVisible(!GetConfig().Read(deletingForbidden));
    return page;
}

PriceImportOptions TFormPreisExcelImport::GetOptions() const
{
    const bool deleteOld = m_deleteOld->isChecked() && !GetConfig().Read(deletingForbidden);
    return {.deleteOld = deleteOld,
            .withoutCountry = m_withoutCountry->isChecked(),
            .byOrderNumber = m_byOrderNumber->isChecked(),
            .zeroAsText = m_zeroAsText->isChecked() && GetConfig().GetDataBaseVersion() < 3.8,
            .mayBeEmpty = m_isUpdate && !deleteOld};
}

void TFormPreisExcelImport::CheckSettings(QStringList &problems)
{
    TVakImportWizardForm::CheckSettings(problems);
    TBaseFilterWrapper *plugin = GetFilterWrapper();
    const TVakRecord sample = {{u"P_MATNR"_s, u"XX"_s}, {u"P_PREIS"_s, u"10000"_s}};
    if (!plugin || !plugin->ValidateRecord(u"ApiValidateRecForPriceImport"_s, sample))
        CheckPriceMapping(GetDbs(), GetTable(m_prices).mapping, GetOptions(), problems);
}

bool TFormPreisExcelImport::Import(ImportRun &run)
{
    ImportTable prices = GetTable(m_prices);
    prices.trimLeft = m_prices.mapping->GetTrimLeadingSpaces();
    return PriceImport(run, prices, GetOptions()).Execute();
}

bool TFormPreisExcelImport::RunUnattended(const PriceImportRun &run, bool isShown)
{
    m_isUpdate = true;
    UnicodeLog = run.isUnicodeLog;
    m_deleteOld->setChecked(m_deleteOld->isChecked() && run.deleteOld);
    m_zeroAsText->setChecked(run.zeroAsText);
    m_withoutCountry->setChecked(run.withoutCountry);
    return TVakImportWizardForm::RunUnattended({run.files}, run.logFile, isShown).isStored;
}
} // namespace

bool ShowPriceImport(QObject *owner)
{
    TFormPreisExcelImport form(owner);
    form.GetConfig().IsReadOnly(true);
    form.ShowModal();
    return form.GetResult().isStored;
}

bool RunPriceImport(TVakForm &owner, const PriceImportRun &run)
{
    return TFormPreisExcelImport(&owner).RunUnattended(run, owner.isVisible());
}
