/*
 * Wizard that brings the full-text index up to date or builds it anew. Its settings page ties that
 * choice to the password: while the text equals the stored one the user decides, and a different
 * text forces a rebuild. Run then reads those widgets, hands the wizard itself to the index
 * functions and reports how it ended.
 */
#include "host/authoring/text_search_setup.h"

#include "base/translation.h"
#include "search/fulltext_run.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/wizard_form.h"

#include <QCheckBox>
#include <QFormLayout>

namespace
{
class TextSearchSetup : public WizardForm
{
public:
    explicit TextSearchSetup(QObject *owner);

protected:
    void Run() override;

private:
    QWidget *NewSettingsPage();

    // Has to stay declared above m_newPassword: members are initialised in the order of their
    // declaration, and that field is created with this text.
    const QString m_password; // of the index that is there
    QCheckBox *const m_rebuild;
    QCheckBox *const m_ownProcess;
    QLineEdit *const m_newPassword;
};

TextSearchSetup::TextSearchSetup(QObject *owner)
    : WizardForm(owner), m_password(GetConfig().ReadEncryptedString(Settings::fulltextPasswordKey)),
      m_rebuild(new QCheckBox(u"!!Alle Dokumente neu lesen"_s)),
      m_ownProcess(new QCheckBox(u"!!Den Index in einem eigenen Prozess schreiben"_s)),
      m_newPassword(new QLineEdit(m_password))
{
    setObjectName(u"TextSearchSetup"_s);
    setWindowTitle(u"!!Volltextindex"_s);
    AddPage(u"Settings"_s, u"!!Dokumente für die Suche aufbereiten"_s, NewSettingsPage());
    AddRunPage(u"Run"_s, u"!!Dokumente für die Suche aufbereiten"_s, u"Log"_s, u"Text"_s);
    PrepareLayout();
    ResizeToText(100, 24);
    ShowPage(0);
}

QWidget *TextSearchSetup::NewSettingsPage()
{
    m_rebuild->setObjectName(u"Rebuild"_s);
    m_ownProcess->setObjectName(u"OwnProcess"_s);
    m_ownProcess->setChecked(GetConfig().Read(Settings::fulltextOwnProcess));
    m_newPassword->setObjectName(u"Password"_s);
    m_newPassword->setEchoMode(QLineEdit::Password);
    // Nothing of the former index can be used then.
    connect(m_newPassword, &QLineEdit::textChanged, this, [this](const QString &password) {
        // Typing the stored password again gives the box back, but unticked, even if the user had
        // ticked it before.
        m_rebuild->setEnabled(password == m_password);
        m_rebuild->setChecked(password != m_password);
    });
    auto *page = new QWidget;
    auto *layout = new QFormLayout(page);
    layout->addRow(new QLabel(u"!!Gelesen werden die Dokumente, die neu sind oder geändert wurden."_s));
    layout->addRow(m_rebuild);
    layout->addRow(m_ownProcess);
    layout->addRow(u"!!Kennwort zum Verschlüsseln:"_s, m_newPassword);
    return page;
}

void TextSearchSetup::Run()
{
    // Written before the work starts, so the choice is kept even if the run is cancelled.
    GetConfig().Write(Settings::fulltextOwnProcess, m_ownProcess->isChecked());
    const bool done = m_rebuild->isChecked() ? RebuildCatalogueIndex(GetDbs(), m_newPassword->text(), *this)
                                             : UpdateCatalogueIndex(GetDbs(), *this);
    // Asked first, so that a cancelled run is never reported as up to date, whatever was returned.
    // A run that returns false without being cancelled gets no message here.
    if (Cancelled())
        Message(TranslateText(u"!!Abbruch durch Benutzer!"_s), mlWarning);
    else if (done)
        Message(TranslateText(u"!!Die Dokumentensuche ist auf dem neuesten Stand."_s));
}
} // namespace

void ShowTextSearchSetup(QObject *owner)
{
    TextSearchSetup(owner).ShowModal();
}
