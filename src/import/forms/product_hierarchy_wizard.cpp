/*
 * Builds the wizard that imports a product structure and its texts from two lists of files, each
 * with its own format and mapping pages. The settings depend on a variant of the configuration:
 * SelectedVariant names the one whose settings are loaded, while m_variants holds what the user
 * has picked. ShowPage brings the two together when a page other than the choice of variant is
 * shown. MakeOrder and SaveSettings then use SelectedVariant, so the order and the saved settings
 * belong to the same variant.
 */
#include "import/forms/product_hierarchy_wizard.h"

#include "import/forms/import_wizard.h"
#include "import/forms/mapping_page.h"
#include "import/product_hierarchy_import.h"

#include "serialstart/config_variants.h"

#include "base/translation.h"

#include <QGroupBox>
#include <QPushButton>

namespace
{
class TFormExcelSerialStartProductImport : public TVakImportWizardForm
{
public:
    explicit TFormExcelSerialStartProductImport(QObject *owner);

    void ShowPage(int page) override;

protected:
    bool IsPageNeeded(int page) const override;
    void SaveSettings() override;
    std::unique_ptr<ImportOrder> MakeOrder() const override;

private:
    // These are page indexes and must match the order in which the constructor adds the first two
    // pages.
    enum { VariantPage, FilesPage };

    QWidget *NewVariantPage();
    QWidget *NewFilesPage();

    ImportSource &m_hierarchy;
    ImportSource &m_texts;
    TFormSelectKonfig *const m_variants;
    QPushButton *const m_newVariant;
};

TFormExcelSerialStartProductImport::TFormExcelSerialStartProductImport(QObject *owner)
    : TVakImportWizardForm(owner), m_hierarchy(AddSource(u"FneProductHierarchy"_s, ::Settings::productFiles)),
      m_texts(AddSource(u"FneProductHierarchyTxt"_s, ::Settings::productTextFiles)),
      m_variants(new TFormSelectKonfig(this)), m_newVariant(new QPushButton(u"!!Neue Variante..."_s))
{
    setObjectName(u"FormExcelSerialStartProductImport"_s);
    setWindowTitle(u"!!Import Produktstruktur..."_s);
    AddPage(u"tshHauptAuswahl"_s, u"!!Variante wählen"_s, NewVariantPage());
    AddFilesPage(u"tshDateiwahl"_s, NewFilesPage());
    AddFormatPage(m_hierarchy, u"tshAsciiNav"_s);
    AddMappingPage(m_hierarchy, u"tshExcelNav"_s, u"!!Navigation einlesen..."_s);
    AddFormatPage(m_texts, u"tshAsciiNavTxt"_s);
    AddMappingPage(m_texts, u"tshExcelNavTxt"_s, u"!!Navigationstexte einlesen..."_s);
    AddRunPages();
    m_hierarchy.mapping->SetFields(ProductHierarchyImport::HierarchyFields(), {u"U_PRODUCTS"_s});
    // The columns of the text file can fill fields of two tables, those of the texts and those of
    // the products they belong to.
    m_texts.mapping->SetFields(ProductHierarchyImport::TextFields(), {u"U_PRODTEXT"_s, u"U_PRODUCTS"_s});
    PrepareLayout();
    ResizeToText(120, 34);
    // Set before LoadSettings so that the settings of the right variant are loaded. As both values
    // now agree, the first ShowPage does not load them a second time.
    SelectedVariant = m_variants->GetSelectedVariant();
    LoadSettings();
    ShowPage(m_variants->HasVariants() ? VariantPage : FilesPage);
}

QWidget *TFormExcelSerialStartProductImport::NewVariantPage()
{
    m_variants->SetCVKKey(::Settings::productImportKey);
    // Selects the variant that SaveSettings stored last; the constructor takes it over from here,
    // so the pages must be built before it asks for the selection.
    m_variants->SelectVariant(GetConfig().Read(::Settings::productImportVariant));
    return NewPageOf(*m_variants);
}

QWidget *TFormExcelSerialStartProductImport::NewFilesPage()
{
    m_newVariant->setObjectName(u"ButtonNewVar"_s);
    m_newVariant->setAutoDefault(false);
    // Calls ShowPage directly, because IsPageNeeded reports the variant page as not needed as long
    // as there are no variants.
    connect(m_newVariant, &QPushButton::clicked, this, Guarded([this] { ShowPage(VariantPage); }));
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    AddFileList(*layout, u"!!Navigationsstruktur:"_s, m_hierarchy);
    AddFileList(*layout, u"!!Texte:"_s, m_texts);
    layout->addWidget(NewLogBox(u"GbLogfile"_s, u"FneLogFile"_s,
                                {::Settings::productImportKey + u"\\WriteLog"_s, false},
                                {::Settings::productImportKey + u"\\LogDateiName"_s,
                                 GetConfig().ExpandRelativePath(u"Log\\ImportProductHierarchy.log"_s)}));
    layout->addWidget(m_newVariant, 0, Qt::AlignLeft);
    return page;
}

void TFormExcelSerialStartProductImport::ShowPage(int page)
{
    // Changing from variant A to B reloads the settings once, on leaving the choice. Going back
    // and keeping B loads nothing, so what was entered on the later pages survives.
    if (page != VariantPage && SelectedVariant != m_variants->GetSelectedVariant()) {
        SelectedVariant = m_variants->GetSelectedVariant();
        LoadSettings();
    }
    // Checked at each change of page, since the first variant can come into being while the wizard
    // is open; from then on the variant page is part of the normal path.
    m_newVariant->setVisible(!m_variants->HasVariants());
    TVakImportWizardForm::ShowPage(page);
}

// Without variants there is nothing to choose; the button leads there all the same.
bool TFormExcelSerialStartProductImport::IsPageNeeded(int page) const
{
    return page == VariantPage ? m_variants->HasVariants() : TVakImportWizardForm::IsPageNeeded(page);
}

void TFormExcelSerialStartProductImport::SaveSettings()
{
    ConfigCache cache(GetConfig());
    // Written together with the settings of the wizard, so that the next start selects the variant
    // they were saved for.
    GetConfig().Write(::Settings::productImportVariant, SelectedVariant);
    TVakImportWizardForm::SaveSettings();
    cache.Finish();
}

std::unique_ptr<ImportOrder> TFormExcelSerialStartProductImport::MakeOrder() const
{
    auto order = std::make_unique<ProductImportOrder>();
    order->hierarchy = GetTable(m_hierarchy);
    order->texts = GetTable(m_texts);
    // Takes the variant whose settings are loaded rather than asking m_variants again, so it fits
    // the two tables above.
    order->variant = SelectedVariant;
    return order;
}
} // namespace

void ShowProductHierarchyImport(QObject *owner)
{
    TFormExcelSerialStartProductImport form(owner);
    form.GetConfig().IsReadOnly(true);
    form.ShowModal();
}
