#pragma once

#include "media/cd/media_creator.h"
#include "ui/wizard_form.h"

class MediaOptionsPage;
class PathEdit;
class QButtonGroup;
class QGroupBox;
class TFormBestAdrGrid;
class TFormDlgExportStartOpt;
class TFormDlgSelectViewerPanel;
class TMakeCDSelections;

// Leads authors to a medium: its kind, what it contains, its viewer and its folder. Each kind keeps what was chosen for
// it last, and so does each variant of the configuration.
class TFormMakeCD : public WizardForm
{
    Q_OBJECT

public:
    explicit TFormMakeCD(QObject *owner);

    void ShowPage(int page) override;
    bool CheckPage() override;
    void FilterChanged(QObject *sender) override;

protected:
    // For one question or run; the report must live as long.
    virtual std::unique_ptr<TVakStandardCDCreator> CreateCreator(const MediaOrder &order, RunReport &report) = 0;

    bool IsPageNeeded(int page) const override;
    void UpdateButtons() override;
    void SaveSettings() override;
    void Run() override;
    bool ConfirmCancel() override;
    void reject() override;

private:
    enum Page { TypePage, StartPage, SelectionPage, FolderPage, OptionsPage, RecipientPage, SenderPage, RunPage };

    QWidget *NewTypePage();
    QWidget *NewFolderPage();
    void LoadSettings(const QString &variant);
    MediaOrder GetOrder() const;
    bool CheckFolderPage();
    bool ConfirmRun();
    void EditFilter();
    bool ConfirmDeletion();
    void ApplyFilterToMedium(const MediaOrder &order);

    FilterForMedia m_filter;
    QButtonGroup *const m_types;
    TFormDlgExportStartOpt *const m_startOptions;
    TMakeCDSelections *const m_selections;
    TFormDlgSelectViewerPanel *const m_cdViewer;
    TFormDlgSelectViewerPanel *const m_tabletViewer;
    QGroupBox *const m_cdViewerBox;
    QGroupBox *const m_tabletViewerBox;
    PathEdit *const m_folder;
    MediaOptionsPage *const m_options;
    TFormBestAdrGrid *const m_recipients;
    TFormBestAdrGrid *const m_senders;
    bool m_isLoaded = false; // the settings of the chosen type
    bool m_hasAddresses = false;
};

// The command of the authoring program.
void ShowMediaWizard(QObject *owner);
