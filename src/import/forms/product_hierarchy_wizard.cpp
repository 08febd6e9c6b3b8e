#include "import/forms/product_hierarchy_wizard.h"

#include "import/forms/mapping_page.h"
#include "import/product_hierarchy_import.h"

#include "serialstart/config_variants.h"

#include "base/translation.h"
#include "db/record_filter.h"

#include <QGroupBox>
#include <QPushButton>

namespace
{
const QString settingsKey = u"Plugin\\SerialStart\\General\\Import\\ProductHierarchy"_s;
const Setting<QString> selectedConfig{settingsKey + u"\\SelectedConfig"_s}; // the variant used last

class TFormExcelSerialStartProductImport : public TVakImportWizardForm
{
public:
    explicit TFormExcelSerialStartProductImport(QObject *owner);

    void ShowPage(int page) override;

protected:
    bool IsPageNeeded(int page) const override;
    void SaveSettings() override;
    void CheckSettings(QStringList &problems) override;
    bool Import(ImportRun &run) override;

private:
    enum { VariantPage, FilesPage };

    QWidget *NewVariantPage();
    QWidget *NewFilesPage();

    ImportSource &m_hierarchy;
    ImportSource &m_texts;
    TFormSelectKonfig *const m_variants;
    QPushButton *const m_newVariant;
};

TFormExcelSerialStartProductImport::TFormExcelSerialStartProductImport(QObject *owner)
    : TVakImportWizardForm(owner), m_hierarchy(AddSource(u"FneProductHierarchy"_s, settingsKey + u"\\NavFileNames"_s)),
      m_texts(AddSource(u"FneProductHierarchyTxt"_s, settingsKey + u"\\NavTxtFileNames"_s)),
      m_variants(new TFormSelectKonfig(this)), m_newVariant(new QPushButton(u"!!Neue Variante..."_s))
{
    setObjectName(u"FormExcelSerialStartProductImport"_s);
    setWindowTitle(u"!!Import Produktstruktur..."_s);
    MarksLines = true;
    AddPage(u"tshHauptAuswahl"_s, u"!!Variante wählen"_s, NewVariantPage());
    AddFilesPage(u"tshDateiwahl"_s, NewFilesPage());
    AddFormatPage(m_hierarchy, u"tshAsciiNav"_s, settingsKey + u"\\NavFelderAscii"_s);
    AddMappingPage(m_hierarchy, u"tshExcelNav"_s, u"!!Navigation einlesen..."_s, settingsKey + u"\\NavFelder"_s);
    AddFormatPage(m_texts, u"tshAsciiNavTxt"_s, settingsKey + u"\\NavTxtFelderAscii"_s);
    AddMappingPage(m_texts, u"tshExcelNavTxt"_s, u"!!Navigationstexte einlesen..."_s,
                   settingsKey + u"\\NavTxtFelder"_s);
    AddRunPages();
    m_hierarchy.mapping->SetFields(ProductHierarchyImport::HierarchyFields(), {u"U_PRODUCTS"_s});
    m_texts.mapping->SetFields(ProductHierarchyImport::TextFields(), {u"U_PRODTEXT"_s, u"U_PRODUCTS"_s});
    PrepareLayout();
    ResizeToText(120, 34);
    SelectedVariant = m_variants->GetSelectedVariant();
    LoadSettings();
    ShowPage(m_variants->HasVariants() ? VariantPage : FilesPage);
}

QWidget *TFormExcelSerialStartProductImport::NewVariantPage()
{
    m_variants->SetCVKKey(settingsKey);
    m_variants->SelectVariant(GetConfig().Read(selectedConfig));
    return NewPageOf(*m_variants);
}

QWidget *TFormExcelSerialStartProductImport::NewFilesPage()
{
    m_newVariant->setObjectName(u"ButtonNewVar"_s);
    m_newVariant->setAutoDefault(false);
    connect(m_newVariant, &QPushButton::clicked, this, Guarded([this] { ShowPage(VariantPage); }));
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    AddFileList(*layout, u"!!Navigationsstruktur:"_s, m_hierarchy);
    AddFileList(*layout, u"!!Texte:"_s, m_texts);
    layout->addWidget(NewLogBox(
        u"GbLogfile"_s, u"FneLogFile"_s, {settingsKey + u"\\WriteLog"_s, false},
        {settingsKey + u"\\LogDateiName"_s, GetConfig().ExpandRelativePath(u"Log\\ImportProductHierarchy.log"_s)}));
    layout->addWidget(m_newVariant, 0, Qt::AlignLeft);
    return page;
}

void TFormExcelSerialStartProductImport::ShowPage(int page)
{
    if (page != VariantPage && SelectedVariant != m_variants->GetSelectedVariant()) {
        SelectedVariant = m_variants->GetSelectedVariant();
        LoadSettings();
    }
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
    GetConfig().Write(selectedConfig, SelectedVariant);
    TVakImportWizardForm::SaveSettings();
    cache.Finish();
}

void TFormExcelSerialStartProductImport::CheckSettings(QStringList &problems)
{
    TVakImportWizardForm::CheckSettings(problems);
    CheckProductMappings(GetConfig(), GetTable(m_hierarchy), GetTable(m_texts), problems);
}

bool TFormExcelSerialStartProductImport::Import(ImportRun &run)
{
    QString text = TranslateWideText(u"!!Importiere Navigationsstruktur"_s);
    if (!SelectedVariant.isEmpty())
        text = WideFormatText(u"%s (%s: %s)"_s, {text, TranslateWideText(u"!!Variante"_s), SelectedVariant});
    run.Message(text);
    const ImportTable hierarchy = GetTable(m_hierarchy);
    const ImportTable texts = GetTable(m_texts);
    return ProductHierarchyImport(run, hierarchy, texts).Execute();
}

// Rows that a filter hides must not be missing for the import.
void ResetRecordFilter(TVakForm &form)
{
    form.GetDbs().GetFilter().StoreUserState(&form.GetConfig(), true, true);
}
} // namespace

void ShowProductHierarchyImport(QObject *owner)
{
    TFormExcelSerialStartProductImport form(owner);
    ResetRecordFilter(form);
    form.GetConfig().IsReadOnly(true);
    form.ShowModal();
}

ImportResult ImportProductHierarchy(QObject *owner, const QString &hierarchyFiles, const QString &textFiles,
                                    const QString &logFile)
{
    TFormExcelSerialStartProductImport form(owner);
    ResetRecordFilter(form);
    return form.RunUnattended({hierarchyFiles, textFiles}, logFile);
}
