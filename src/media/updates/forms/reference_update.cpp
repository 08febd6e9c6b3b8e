/*
 * Runs the update manager as the second page of a wizard, on a catalogue that is chosen on the
 * first page. The wizard owns a separate configuration and database object and hands both to the
 * embedded manager. Entering the import page loads the project file into that configuration and
 * looks for updates; Run connects the database just for the run. The choices of the first page are
 * stored in the wizard's usual configuration, not in that of the reference catalogue.
 */
#include "media/updates/forms/reference_update.h"

#include "base/file_system.h"
#include "base/logged_run.h"
#include "base/translation.h"
#include "config/medium_files.h"
#include "media/updates/forms/update_manager.h"
#include "media/updates/update_order.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/value_edits.h"

#include <QGroupBox>
#include <QRadioButton>

namespace
{
// Has to match the order of the AddPage calls in the constructor.
enum WizardPage { DestinationPage, ImportPage };

const Setting<FilePath> projectFile{u"PELMAR\\ImportUpdate\\ReferenceCVK"_s};
const Setting<int> downloadFrom{u"PELMAR\\ImportUpdate\\DownloadFrom"_s, 0}; // 0: where updates are made
const Setting<bool> writesLog{u"PELMAR\\ImportUpdate\\WriteLog"_s, false};
const Setting<FilePath> logFile{u"PELMAR\\ImportUpdate\\LogDateiName"_s, u"Log\\ImportUpdatelog.xml"_s};
} // namespace

TFormImportUpdateNew::TFormImportUpdateNew(QObject *owner)
    : WizardForm(owner), m_projectFile(Named(u"edtReferenceCD"_s, new PathEdit(PathEdit::File))),
      m_fromFolder(Named(u"rbtUpdateFolder"_s, new QRadioButton(u"!!Server - Downloadverzeichnis"_s))),
      m_withLog(Named(u"GroupBoxLogdatei"_s, new QGroupBox(u"!!Logdatei"_s))),
      m_logFile(Named(u"FilenameEditLogdatei"_s, new PathEdit(PathEdit::File))),
      m_manager(new TFormUpdateManagerNew(this))
{
    setObjectName(u"FormImportUpdateNew"_s);
    setWindowTitle(u"!!Import Update in Referenz-CD"_s);
    // Its updates are made here, and installed only here.
    m_referenceConfig.UpdateImportConfig = true;
    // The manager asks its own configuration for this. With UpdateImportConfig set, a false here
    // would make IsUpdateAllowed refuse the run.
    m_referenceConfig.SetPelmarIstRunning(GetConfig().GetPelmarIstRunning());
    m_reference.SetConfig(&m_referenceConfig);
    m_manager->SetConfig(&m_referenceConfig);
    m_manager->SetDbs(&m_reference);
    // The manager's own buttons are hidden while it is embedded, so a change of its choice has to
    // reach the buttons of the wizard.
    m_manager->OnCanStartChanged = [this] { UpdateButtons(); };

    AddPage(u"tshDestination"_s, u"!!Auswahl der Referenz-CD"_s, NewDestinationPage());
    AddPage(u"tshImport"_s, u"!!Aktualisierung"_s, NewImportPage());
    PrepareLayout();
    ResizeToText(140, 38);
    m_settings.Load(GetConfig());
    ShowPage(DestinationPage);
}

QWidget *TFormImportUpdateNew::NewDestinationPage()
{
    auto *project = new QGroupBox(u"!!Projektdatei"_s);
    m_projectFile->SetDialog({.filter = u"!!Corvane-Katalog (*.cvk)|*.cvk|Alle Dateien (*.*)|*.*"_s});
    (new QVBoxLayout(project))->addWidget(m_projectFile);

    auto *source = Named(u"rgrDownloadFrom"_s, new QGroupBox(u"!!Download von"_s));
    auto *fromServer = Named(u"rbtConfigured"_s, new QRadioButton(u"!!Konfigurierter Download"_s));
    auto *sourceLayout = new QVBoxLayout(source);
    sourceLayout->addWidget(m_fromFolder);
    sourceLayout->addWidget(fromServer);

    m_withLog->setCheckable(true);
    m_logFile->SetDialog({.title = u"!!Speichern unter"_s, .filter = u"!!Alle Dateien(*.*)|*.*"_s});
    (new QVBoxLayout(m_withLog))->addWidget(m_logFile);

    m_settings.Add(projectFile, m_projectFile);
    // Two radio buttons stand for one number, 0 for the folder and 1 for the configured download.
    // A stored number other than 1 selects the folder.
    m_settings.Join(
        downloadFrom, [this] { return m_fromFolder->isChecked() ? 0 : 1; },
        [=, this](int place) { (place == 1 ? fromServer : m_fromFolder)->setChecked(true); });
    m_settings.Add(writesLog, m_withLog);
    m_settings.Add(logFile, m_logFile);

    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(project);
    layout->addWidget(source);
    layout->addWidget(m_withLog);
    layout->addStretch();
    return page;
}

QWidget *TFormImportUpdateNew::NewImportPage()
{
    auto *page = new QWidget;
    m_manager->EmbedInto(page);
    return page;
}

void TFormImportUpdateNew::ShowPage(int page)
{
    // Found out before the base class changes the page: entering the import page loads the
    // catalogue and searches, while showing it again does neither.
    const bool isOpened = page == ImportPage && GetPage() != ImportPage;
    if (isOpened)
        m_referenceConfig.SetMainConfigFile(m_projectFile->GetValue(), true);
    // Read after SetMainConfigFile, so that the caption names the catalogue just chosen.
    Title().SetSubCaption(page == ImportPage
                              ? TranslateWideText(u"!!Katalogkennung:"_s) + u' ' + m_referenceConfig.GetKennung(false)
                              : QString());
    WizardForm::ShowPage(page);
    if (isOpened)
        CheckForUpdates();
}

bool TFormImportUpdateNew::CheckPage()
{
    if (GetPage() != DestinationPage)
        return true;
    // The name of the log file is looked at only while the box is checked, so a bad name does not
    // hold up a run without a log.
    const QString logProblem =
        m_withLog->isChecked() ? FindLogProblem({.fileName = m_logFile->GetValue()}, u"xml"_s) : QString();
    if (!logProblem.isEmpty()) {
        m_logFile->setFocus();
        ShowInfoMessage(logProblem);
        return false;
    }
    if (!IsExistingFile(m_projectFile->GetValue())) {
        m_projectFile->setFocus();
        ShowInfoMessage(TranslateWideText(u"!!Bitte wählen Sie einen gültigen Dateinamen"_s));
        return false;
    }
    // The project file goes in together with the path stored so far. The download folder cannot be
    // edited here, so the same path stands in both places; with the configured download it is
    // empty and left out.
    QList<PathChoice> choices = {{u"!!Projektdatei"_s, m_projectFile->GetValue(), GetConfig().Read(projectFile)}};
    if (const QString folder = StripTrailingDelimiters(GetUpdateFolder(), true); !folder.isEmpty())
        choices << PathChoice{u"!!Server - Downloadverzeichnis"_s, folder, folder};
    return ConfirmPaths(choices);
}

QString TFormImportUpdateNew::GetUpdateFolder() const
{
    return m_fromFolder->isChecked() ? ReadUpdateFolder(GetConfig()) : QString();
}

void TFormImportUpdateNew::CheckForUpdates()
{
    // The search processes window messages while it waits, so the user can click meanwhile. The
    // flag makes IsBusy true, which leaves just the stop button visible and turns closing into
    // stopping.
    m_isChecking = true;
    UpdateButtons();
    const auto end = qScopeGuard([this] {
        m_isChecking = false;
        UpdateButtons();
    });
    // Handed over for each search, so that a choice changed after going back takes effect. An
    // empty OfflineFolder sends the manager to the configured download.
    m_manager->LogFileName = m_withLog->isChecked() ? m_logFile->GetValue() : QString();
    m_manager->OfflineFolder = GetUpdateFolder();
    m_manager->CheckForUpdates();
}

bool TFormImportUpdateNew::CanStart() const
{
    // The manager keeps its choice when the user goes back to the first page, so the page has to
    // be asked as well.
    return GetPage() == ImportPage && m_manager->CanStart();
}

// The run is shown where the updates were chosen, so that the user can go back afterwards.
void TFormImportUpdateNew::UpdateButtons()
{
    for (const TCVButtonType type : {btUebernehmen, btSchliessen, btZurueck, btWeiter, btStarten})
        Buttons().SetButtonVisible(type, !IsBusy());
    Buttons().SetButtonVisible(btEnde, IsBusy());
    const bool atStart = GetPage() == DestinationPage;
    Buttons().GetButton(btUebernehmen)->setEnabled(atStart && !GetConfig().IsReadOnly(false));
    Buttons().GetButton(btZurueck)->setEnabled(!atStart);
    Buttons().GetButton(btWeiter)->setEnabled(atStart);
    Buttons().GetButton(btStarten)->setEnabled(CanStart());
    Buttons().GetButton(atStart ? btWeiter : btStarten)->setDefault(true);
}

void TFormImportUpdateNew::Run()
{
    SaveSettings();
    m_reference.SetConnected(true);
    // Start can turn back early or throw; the guard disconnects in these cases too.
    const auto disconnect = qScopeGuard([this] {
        m_reference.SetConnected(false);
        m_manager->RefreshSelection();
    });
    m_manager->Start();
}

void TFormImportUpdateNew::reject()
{
    // While busy, the window stays open and the manager is asked to stop: a search ends without a
    // question, a run only after the user has confirmed.
    if (IsBusy())
        m_manager->Stop();
    else
        WizardForm::reject();
}

void TFormImportUpdateNew::SaveSettings()
{
    m_settings.Store(GetConfig());
}

void ShowUpdateImport(QObject *mainWindow)
{
    TFormImportUpdateNew(mainWindow).ShowModal();
}

#include "moc_reference_update.cpp"
