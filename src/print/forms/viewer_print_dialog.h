#pragma once

#include "print/viewer_print_configs.h"
#include "ui/wizard_form.h"

class QButtonGroup;
class QGroupBox;
class QLabel;
class QListWidget;
class QProgressBar;
class PrintLanguageChoice;
class TPrintConfigBase;
class TPrintConfigList;

// Prints an assembly with everything below it, in one of the ways that the catalogue offers for assemblies of this
// type. It ends in the preview; the dialog closes with it. Where there is only one way, nobody has to choose it.
class TFormPrintViewerSelectDlg : public WizardForm
{
    Q_OBJECT

public:
    explicit TFormPrintViewerSelectDlg(QObject *owner);
    ~TFormPrintViewerSelectDlg() override;

    void SetAssembly(const VersionedKey &assembly);

protected:
    void showEvent(QShowEvent *event) override;
    void UpdateButtons() override;
    void Run() override;
    void ShowPosition(const QString &text, qint64 position, qint64 max) override;

private:
    QWidget *MakeSelectionPage();
    QWidget *MakeRunPage();
    void LoadConfigurations();
    const TViewerPrintConfigElem *GetSelected() const;
    TPrintConfigBase *GetSelectedPrintConfig();
    bool HasLanguageChoice() const;
    void GoOn();
    QStringList GetPrintLanguages() const;

    VersionedKey m_assembly;
    TViewerPrintConfig m_configs; // those for the assembly
    std::unique_ptr<TPrintConfigList> m_printConfigs;
    QGroupBox *m_selectionBox = nullptr;
    QButtonGroup *m_selection = nullptr;
    PrintLanguageChoice *const m_languages;
    QListWidget *m_messages = nullptr;
    QLabel *m_message = nullptr;
    QProgressBar *m_progress = nullptr;
    bool m_wasShown = false;
};
