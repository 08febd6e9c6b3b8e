#include "media/forms/media_wizard.h"

#include "media/forms/media_options_page.h"
#include "media/forms/media_selection.h"
#include "media/forms/viewer_panel.h"

#include "catalogprint/forms/order_addresses.h"
#include "import/forms/price_selection.h"
#include "serialstart/export_options.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/value_edits.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/viewer_programs.h"
#include "db/record_filter.h"

#include <QButtonGroup>
#include <QGroupBox>
#include <QRadioButton>
#include <QScopedValueRollback>

namespace
{
const Setting<QString> selectedConfig{u"SelectedConfig"_s}; // the variant chosen last, below the key of the type
const Setting<QString> filterState{u"SNRFilter"_s};         // a whole subtree there
const Setting<bool> selectAddresses{u"DATABASE\\Bestellung\\AdressSelect"_s, false};
const Setting<bool> selectPrices{u"VIEWER\\Preis\\PreisSelectExp"_s, false};
const Setting<bool> presetFilter{u"DATABASE\\SNRFilter\\SetFilterForCD"_s, false};

// The customer's code can refuse the medium; the last plug-in that has an opinion decides.
bool AskPlugins(TPluginApiWrapper *plugins)
{
    int answer = 1;
    for (int plugin = 0; plugins && plugin < plugins->GetPluginCount(); ++plugin) {
        const int own = plugins->ConfirmCreateMedia(plugin, 1, 0);
        answer = own == -1 ? answer : own;
    }
    return answer == 1;
}

void NotifyPlugins(TPluginApiWrapper *plugins, const QString &name, const QString &value)
{
    for (int plugin = 0; plugins && plugin < plugins->GetPluginCount(); ++plugin) {
        if (plugins->NotifyNamedValue(plugin, name, value))
            return;
    }
}

void TellResult(TPluginApiWrapper *plugins, const QString &result)
{
    NotifyPlugins(plugins, u"ApiMakeCDResult"_s, result);
}

QGroupBox *NewGroupOf(const QString &name, const QString &caption, TVakForm &form)
{
    auto *box = Named(name, new QGroupBox(caption));
    new QVBoxLayout(box);
    form.EmbedInto(box);
    return box;
}
} // namespace

TFormMakeCD::TFormMakeCD(QObject *owner)
    : WizardForm(owner), m_filter(GetDbs()), m_types(new QButtonGroup(this)),
      m_startOptions(new TFormDlgExportStartOpt(this)), m_selections(new TMakeCDSelections(*this, *m_startOptions)),
      m_cdViewer(new TFormDlgSelectViewerPanel(this)), m_tabletViewer(new TFormDlgSelectViewerPanel(this)),
      m_cdViewerBox(NewGroupOf(u"gbx_Viewer"_s, u"!!Viewer"_s, *m_cdViewer)),
      m_tabletViewerBox(NewGroupOf(u"gbx_TabletViewer"_s, u"!!Tablet Viewer"_s, *m_tabletViewer)),
      m_folder(Named(u"FilenameEditPfad"_s, new PathEdit(PathEdit::Folder))), m_options(new MediaOptionsPage),
      m_recipients(new TFormBestAdrGrid(this)), m_senders(new TFormBestAdrGrid(this))
{
    setObjectName(u"FormMakeCD"_s);
    AddPage(u"tshSelectExportType"_s, u"!!Katalogtyp wählen..."_s, NewTypePage());
    AddPage(u"tshHauptauswahl"_s, u"!!Wie soll der Katalog gestartet werden?"_s, NewPageOf(*m_startOptions));
    AddPage(u"tshActSelection"_s, u"!!Wählen Sie den gewünschten Knoten"_s, m_selections);
    AddPage(u"tshDateiWahl"_s, u"!!Pfade auswählen..."_s, NewFolderPage());
    AddPage(u"tshOtherSettings"_s, u"!!Sonstige Einstellungen"_s, m_options);
    AddPage(u"tshStandardEmpf"_s, u"!!Auswahl des Standardempfängers für den Warenkorb"_s, NewPageOf(*m_recipients));
    AddPage(u"tshAbsender"_s, u"!!Auswahl des Standardabsenders für den Warenkorb"_s, NewPageOf(*m_senders));
    AddRunPage(u"tshExport"_s, u"!!Export läuft..."_s, u"ListBoxLog"_s, u"LabelInfo"_s);
    PrepareLayout();
    ResizeToText(110, 34);

    m_startOptions->OnConfigChange = [this] { LoadSettings(m_startOptions->GetSelectedVariant()); };
    m_startOptions->OnFilterChange = [this] { m_selections->RefreshSelection(); };
    m_startOptions->OnEditFilter = [this] { EditFilter(); };
    m_tabletViewer->OfferTabletViewerModes();
    m_recipients->SetAddressKind(akSupplier);
    m_senders->SetAddressKind(akBuyer);
    for (TFormBestAdrGrid *addresses : {m_recipients, m_senders}) {
        addresses->SetMode(TFormBestAdrGrid::mdEmbeddedSelect);
    }
    Buttons().OnClickStarten = [this] {
        if (CheckPage() && ConfirmRun())
            StartRun();
    };
    m_types->button(GetLastExportType(GetConfig()))->setChecked(true);
    ShowPage(TypePage);
}

QWidget *TFormMakeCD::NewTypePage()
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    for (int type = 0; type < ExportTypes().size(); ++type) {
        auto *button = Named(ExportTypes()[type].name, new QRadioButton(ExportTypes()[type].caption));
        m_types->addButton(button, type);
        layout->addWidget(button);
    }
    layout->addStretch();
    connect(m_types, &QButtonGroup::idToggled, this, [this](int type, bool isChosen) {
        if (isChosen)
            setWindowTitle(TranslateTitle(ExportTypes()[type].caption));
        m_isLoaded = false;
    });
    return page;
}

QWidget *TFormMakeCD::NewFolderPage()
{
    auto *folder = new QGroupBox(u"!!Ausgabeverzeichnis"_s);
    (new QVBoxLayout(folder))->addWidget(m_folder);
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    for (QGroupBox *box : {m_cdViewerBox, m_tabletViewerBox, folder})
        layout->addWidget(box);
    layout->addStretch();
    return page;
}

// The choices

void TFormMakeCD::ShowPage(int page)
{
    if (GetPage() == TypePage && page != TypePage && !m_isLoaded) {
        const TMakeCDExportTypesDef &type = ExportTypes()[m_types->checkedId()];
        m_startOptions->LoadOptions(type.settingsKey, type.hasCDViewer && type.hasTabletViewer);
        m_startOptions->SelectVariant(GetConfig().Read(selectedConfig.Of(type.settingsKey)));
        if (!m_isLoaded) // the standard configuration was selected before
            LoadSettings({});
    }
    if (page == OptionsPage)
        m_options->TakeProposals(*CreateCreator(GetOrder(), *this));
    WizardForm::ShowPage(page);
}

void TFormMakeCD::LoadSettings(const QString &variant)
{
    const WaitCursor waiting;
    TVakConfig &config = GetConfig();
    const MediaOrder order = LoadMediaOrder(config, m_types->checkedId(), variant);
    const TMakeCDExportTypesDef &type = order.GetType();
    const QScopedValueRollback readVariant(config.ReadVariant, variant);
    m_filter.Load(filterState.Of(type.settingsKey).key);
    m_startOptions->RefreshFilterState();
    m_selections->LoadSettings(config);
    m_selections->AllowStructure(!type.hasTabletViewer);
    m_cdViewer->OfferCDViewerModes(type.offersOfflineViewer);
    m_cdViewer->LoadViewerSetting(Settings::cdViewerKey);
    m_tabletViewer->LoadViewerSetting(Settings::tabletViewerKey);
    m_cdViewerBox->setVisible(type.hasCDViewer);
    m_tabletViewerBox->setVisible(type.hasTabletViewer);
    m_folder->SetValue(order.targetFolder);
    m_options->Show(order, config);
    m_hasAddresses = config.Read(selectAddresses);
    for (TFormBestAdrGrid *addresses : {m_recipients, m_senders}) {
        if (m_hasAddresses)
            addresses->LoadSettings();
    }
    m_isLoaded = true;
}

MediaOrder TFormMakeCD::GetOrder() const
{
    MediaOrder order{.exportType = m_types->checkedId(),
                     .variant = m_startOptions->GetSelectedVariant(),
                     .targetFolder = StripTrailingDelimiters(m_folder->GetValue()),
                     .cdViewer = m_cdViewer->GetViewerProgram(),
                     .tabletViewer = m_tabletViewer->GetViewerProgram(),
                     .tabletVariant = m_startOptions->GetTabletVariant()};
    order.log.isUnicode = GetConfig().IsUnicodeLogFile();
    m_selections->GetCurrent().ApplyTo(order);
    m_options->Read(order);
    return order;
}

void TFormMakeCD::SaveSettings()
{
    TVakConfig &config = GetConfig();
    ConfigCache cache(config);
    SetLastExportType(config, m_types->checkedId());
    if (m_isLoaded) {
        const MediaOrder order = GetOrder();
        config.Write(selectedConfig.Of(order.GetType().settingsKey), order.variant);
        SaveMediaOrder(order, config);
        const QScopedValueRollback writeVariant(config.WriteVariant, order.variant);
        m_cdViewer->SaveViewerSetting(Settings::cdViewerKey);
        m_tabletViewer->SaveViewerSetting(Settings::tabletViewerKey);
        GetDbs().GetFilter().SaveStateToConfig(config, filterState.Of(order.GetType().settingsKey).key);
        m_selections->SaveSettings();
        m_startOptions->SaveTabletVariant();
        for (TFormBestAdrGrid *addresses : {m_recipients, m_senders}) {
            if (m_hasAddresses)
                addresses->Save();
        }
    }
    cache.Finish();
}

void TFormMakeCD::FilterChanged(QObject *)
{
    m_startOptions->RefreshFilterState();
    m_selections->RefreshSelection();
}

// In a copy of the settings: what is chosen there belongs to the medium and not to the author's display.
void TFormMakeCD::EditFilter()
{
    TVakConfigExe copy;
    copy.SetFileForKey({}, {}, true); // in memory
    copy.CopyFrom(GetConfig(), {});
    copy.SetPelmarIstRunning(GetConfig().GetPelmarIstRunning());
    TVakFilter &filter = GetDbs().GetFilter();
    filter.SaveStateToConfig(copy);
    EditViewerFilter(filter, &copy);
}

// The way through the pages

bool TFormMakeCD::IsPageNeeded(int page) const
{
    if (page == StartPage)
        return m_startOptions->HasOptions();
    return m_hasAddresses || (page != RecipientPage && page != SenderPage);
}

void TFormMakeCD::UpdateButtons()
{
    WizardForm::UpdateButtons();
    Buttons()
        .GetButton(btSchliessen)
        ->setText(TranslateText(GetPage() == RunPage ? u"!!Schließen"_s : u"!!Abbrechen"_s));
    Buttons().GetButton(btUebernehmen)->setEnabled(!GetConfig().IsReadOnly(false));
}

bool TFormMakeCD::CheckPage()
{
    if (GetPage() == OptionsPage && !m_options->Check())
        return false;
    if (m_isLoaded && !m_options->ConfirmChanges(HasExported(GetConfig()))) // also from the pages before
        return false;
    if (GetPage() == FolderPage)
        return CheckFolderPage();
    if (GetPage() != SelectionPage)
        return true;
    QString problem;
    if (m_selections->GetCurrent().Validate(problem))
        problem = FindIndexProblem(GetOrder(), GetConfig());
    if (!problem.isEmpty())
        ShowErrorMessage(problem);
    return problem.isEmpty();
}

bool TFormMakeCD::CheckFolderPage()
{
    const MediaOrder order = GetOrder();
    if (const QString problem = FindFolderProblem(order, GetConfig()); !problem.isEmpty()) {
        ShowErrorMessage(problem);
        m_folder->setFocus();
        return false;
    }
    for (const auto &[isUsed, program] : {std::pair(order.GetType().hasCDViewer, order.cdViewer),
                                          std::pair(order.GetType().hasTabletViewer, order.tabletViewer)}) {
        if (isUsed && !IsExistingFile(program)) {
            ShowErrorMessage(
                WideFormatText(TranslateText(u"!!Datei %s nicht gefunden!"_s), {PathMap::ToNative(program)}));
            return false;
        }
    }
    if (order.GetType().hasCDViewer && CheckViewerVersion(order.cdViewer, GetApplicationExeName()) != mbOK)
        return false;
    const QString named = LoadMediaOrder(GetConfig(), order.exportType, order.variant).targetFolder;
    QList<PathChoice> choices = {{u"!!Ausgabeverzeichnis"_s, order.targetFolder, named}};
    if (order.GetType().hasCDViewer)
        choices << m_cdViewer->GetChoice(u"!!Viewer"_s);
    if (order.GetType().hasTabletViewer)
        choices << m_tabletViewer->GetChoice(u"!!Tablet Viewer"_s);
    return ConfirmPaths(choices);
}

// The run

bool TFormMakeCD::ConfirmRun()
{
    const MediaOrder order = GetOrder();
    if (ExportExists(order) &&
        !ConfirmLoss(TranslateText(u"!!In dem Verzeichnis befindet sich bereits eine Export."_s) + "\r\n"_L1 +
                     TranslateText(u"!!Wollen Sie diesen überschreiben?"_s))) {
        ShowPage(FolderPage);
        m_folder->setFocus();
        m_folder->GetLine().selectAll();
        return false;
    }
    SaveSettings();
    TVakConfig &config = GetConfig();
    const bool isAgreed = AskPlugins(GetFilterWrapper());
    const QScopedValueRollback readVariant(config.ReadVariant, order.variant);
    const QScopedValueRollback writeVariant(config.WriteVariant, order.variant);
    NotifyPlugins(GetFilterWrapper(), u"ApiMultiConfigName"_s, order.variant);
    if (!order.withoutPrices && IsPriceExportActive(config, order.variant) && config.Read(selectPrices))
        return TFormSelectPreise(this).ShowModal();
    return isAgreed;
}

void TFormMakeCD::Run()
{
    MediaOrder order = GetOrder();
    auto creator = CreateCreator(order, *this);
    bool isComplete = creator->ExportCD();
    if (!isComplete && !WasCancelled() && creator->NeedsRoomOfFormer() && ConfirmDeletion()) {
        order.deletesFormer = true;
        creator = CreateCreator(order, *this);
        isComplete = creator->ExportCD();
    }
    if (WasCancelled())
        TVakForm::reject(); // the run is over
    else if (isComplete)
        ApplyFilterToMedium(order);
}

// Many sticks hold only one medium.
bool TFormMakeCD::ConfirmDeletion()
{
    return ConfirmLoss(
        TranslateText(u"!!Auf dem Datenträger ist kein Platz für das neue Medium neben dem bisherigen."_s) +
        u"\r\n\r\n"_s +
        TranslateText(u"!!Soll das bisherige zuerst gelöscht werden? Bis das neue vollständig ist, kann dann niemand "
                      "damit arbeiten. Was Benutzer eingetragen haben, bleibt."_s));
}

// The author chooses what users see at first.
void TFormMakeCD::ApplyFilterToMedium(const MediaOrder &order)
{
    const QScopedValueRollback readVariant(GetConfig().ReadVariant, order.variant);
    if (!GetConfig().Read(presetFilter))
        return;
    TVakConfigExe medium;
    medium.SetMainConfigFile(order.targetFolder + "\\Vak.cvk"_L1, true);
    medium.SetPelmarIstRunning(GetConfig().GetPelmarIstRunning());
    TVakFilter filter;
    filter.LoadFromConfig(medium, GetFilterWrapper());
    for (int i = 0; i < filter.Count(); ++i) {
        filter.GetFilterTyp(i).FilterAktiv = false;
        filter.GetFilterTyp(i).ResetToFirstDefault();
    }
    filter.SaveStateToConfig(medium);
    EditViewerFilter(filter, &medium, TranslateText(u"!!Katalog erstellen"_s));
    filter.SaveStateToConfig(medium);
    DeleteFormerConfiguration(order.targetFolder);
}

bool TFormMakeCD::ConfirmCancel()
{
    if (!ConfirmLoss(TranslateText(u"!!Wollen Sie die Katalog-Erstellung wirklich abbrechen?"_s)))
        return false;
    TellResult(GetFilterWrapper(), u"MakeCdCancel"_s);
    return true;
}

void TFormMakeCD::reject()
{
    if (IsRunning()) {
        WizardForm::reject();
    } else if (GetPage() == RunPage) {
        TellResult(GetFilterWrapper(), u"MakeCdClose"_s);
        accept();
    } else {
        TellResult(GetFilterWrapper(), u"MakeCdCancel"_s);
        WizardForm::reject();
    }
}

namespace
{
class TBrannokMakeCD : public TFormMakeCD
{
public:
    using TFormMakeCD::TFormMakeCD;

protected:
    std::unique_ptr<TVakStandardCDCreator> CreateCreator(const MediaOrder &order, RunReport &report) override
    {
        return std::make_unique<TBrannokCDCreator>(order, GetDbs(), report);
    }
};
} // namespace

void ShowMediaWizard(QObject *owner)
{
    TBrannokMakeCD(owner).ShowModal();
}

#include "moc_media_wizard.cpp"
