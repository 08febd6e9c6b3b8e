#pragma once

#include "ui/vak_form.h"

class QStackedWidget;
class TCVButtonPanel;
class TCVRunLog;
class TCVRunProgress;
class TCVTitle;

// Base of the wizards: pages that follow each other below a title with the caption of the page. The last page shows the
// run; until then "Schließen" leaves the wizard, during the run only "Abbruch" (btEnde) is there. One with a single
// page before the run needs just "Starten". The wizard is the report of its run.
//
//     TFormMakeCD::TFormMakeCD(QObject *owner) : WizardForm(owner)
//     {
//         AddPage(u"tshHeader"_s, u"!!Medium auswählen"_s, new HeaderPage);
//         AddRunPage(u"tshExport"_s, u"!!Export läuft..."_s, u"ListBoxLog"_s, u"LabelInfo"_s);
//         PrepareLayout();
//         ShowPage(0);
//     }
class WizardForm : public TVakForm, public RunReport
{
    Q_OBJECT

public:
    explicit WizardForm(QObject *owner = nullptr);

    int GetPage() const;
    // Override to prepare a page; the base shows it and updates the buttons.
    virtual void ShowPage(int page);
    // "Weiter" and "Starten" go on only when this is true. It tells the user what is wrong.
    virtual bool CheckPage() { return true; }

    bool IsRunning() const { return m_running; }
    QStringList GetLog() const; // the messages of the run

protected:
    void AddPage(const QString &name, const QString &caption, QWidget *content);
    // The last one shows the messages of the run and how far it is, below what it makes, if that can be seen. The names
    // are those of the messages and of the text below them.
    void AddRunPage(const QString &name, const QString &caption, const QString &logName, const QString &textName,
                    QWidget *preview = nullptr);
    // For AddPage: shows another form, which loses its own margins.
    static QWidget *NewPageOf(TVakForm &form);
    int GetPageCount() const;
    TCVButtonPanel &Buttons() const { return *m_buttons; }
    TCVTitle &Title() const { return *m_title; }

    // Override to leave pages out.
    virtual bool IsPageNeeded(int page) const { return true; }
    // Where "Weiter" (step 1) and "Zurück" (step -1) lead; outside the pages when there is none.
    int GetNextPage(int step) const;
    // Whether all is said, so that the run can start from this page: the last one before it.
    virtual bool CanStart() const { return GetNextPage(1) == GetPageCount() - 1; }
    // Override to do more than enable and show the buttons by page.
    virtual void UpdateButtons();

    // What "Starten" does once the page is checked.
    void StartRun();
    // Does the run, which gets *this as its report. The last page is shown and "Schließen" comes back when it is over,
    // also after an exception.
    virtual void Run() = 0;
    // Whether the run may be cancelled now; override to ask the user.
    virtual bool ConfirmCancel() { return true; }
    // "Übernehmen"; without settings to keep, hide the button.
    virtual void SaveSettings() {}

    void reject() override;
    // Serves the wizard, so that "Abbruch" works.
    void ShowPosition(const QString &text, qint64 position, qint64 max) override;
    void ShowMessage(const QString &text, TMessageLogType type, bool highlight) override;

private:
    void ShowCaption(const QString &caption);

    TCVTitle *const m_title;
    QStackedWidget *const m_pages;
    TCVButtonPanel *const m_buttons;
    TCVRunLog *m_log = nullptr; // these are there with AddRunPage
    TCVRunProgress *m_progress = nullptr;
    QStringList m_captions; // marked
    bool m_running = false;
};
