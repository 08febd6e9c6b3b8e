/*
 * Builds small modal dialogs for a text, a choice from a list, a longer text and a login. The
 * constructors fill the controls and put them above a panel with OK and Cancel; the caller shows
 * the form and then asks a getter for the result. For the login, EditLoginInfos and AskLoginInfos
 * run this whole course: the first between configuration and form, the second between the caller's
 * variables and the form. Nothing is written back unless ShowModal returns true.
 */
#include "ui/small_dialogs.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

#include "base/translation.h"
#include "config/login_infos.h"

TInputDialog::TInputDialog(QObject *owner, const QString &caption, const QString &prompt, const QString &value)
    : TCVForm(owner), m_edit(Named(u"edtValue"_s, new QLineEdit(value)))
{
    setObjectName(u"InputDialog"_s);
    setWindowTitle(caption);
    m_edit->setMinimumWidth(TextWidth(*this, 50));
    // Typing replaces the given value at once.
    m_edit->selectAll();
    auto *title = new TCVTitle(prompt);
    title->setHidden(prompt.isEmpty());
    LayOutDialog(this, title, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addWidget(m_edit);
    PrepareLayout();
}

QString TInputDialog::GetValue() const
{
    return m_edit->text();
}

TFormListDialog::TFormListDialog(QObject *owner, const QString &caption, const QString &text, const QStringList &items,
                                 const QString &selected)
    : TVakForm(owner), m_items(Named(u"lbxItems"_s, new QListWidget))
{
    setObjectName(u"FormListDialog"_s);
    setWindowTitle(caption);
    m_items->addItems(items);
    // indexOf gives -1 for a text that is not among the items, which max turns into row 0. In an
    // empty list there is no row 0, so the current row stays -1.
    m_items->setCurrentRow(std::max(0, int(items.indexOf(selected))));
    connect(m_items, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    LayOutDialog(this, new TCVTitle(text), new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addWidget(m_items);
    ResizeToText(50, 20);
    PrepareLayout();
}

int TFormListDialog::GetSelected() const
{
    return m_items->currentRow();
}

TDlgMultilineEditForm::TDlgMultilineEditForm(QObject *owner, const QString &caption, const QString &text, bool wordWrap,
                                             bool readOnly)
    : TCVForm(owner), m_edit(Named(u"edit"_s, new QPlainTextEdit(text))), m_status(Named(u"stbMain"_s, new QLabel))
{
    setObjectName(u"DlgMultilineEditForm"_s);
    setWindowTitle(caption.isEmpty() ? u"!!Mehrzeiligen Text bearbeiten"_s : caption);
    m_edit->setLineWrapMode(wordWrap ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
    m_edit->setReadOnly(readOnly);
    // Tab moves on to the buttons, so it cannot be typed into the text.
    m_edit->setTabChangesFocus(true);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    // With nothing to confirm, one button is enough. Cancel stays and takes over the caption of
    // OK, so closing a read-only text ends the dialog as cancelled.
    if (readOnly) {
        buttons->GetButton(btAbbrechen)->setText(buttons->GetButton(btOK)->text());
        buttons->SetButtonVisible(btOK, false);
    }
    QVBoxLayout *layout = LayOutDialog(this, nullptr, buttons);
    layout->addWidget(m_edit);
    layout->addWidget(m_status);
    ResizeToText(70, 16);
    PrepareLayout();
    connect(m_edit, &QPlainTextEdit::textChanged, this, &TDlgMultilineEditForm::ShowLineCount);
    // The text was set before the signal was connected, so the first count has to be asked for
    // here.
    ShowLineCount();
    AskBeforeLoss();
}

QString TDlgMultilineEditForm::GetText() const
{
    // The editor separates lines with a single LF, whatever the text came with: "a", LF, "b" is
    // returned as "a", CR LF, "b".
    return m_edit->toPlainText().replace(u'\n', "\r\n"_L1);
}

void TDlgMultilineEditForm::ShowLineCount()
{
    // Blocks are the lines of the text itself; a long one that is wrapped counts once. An empty
    // text has one block, so the count is hidden for it as for a single line.
    const int lines = m_edit->document()->blockCount();
    m_status->setVisible(lines > 1);
    m_status->setText(WideFormatText(TranslateText(u"!!%d Zeilen"_s), {lines}));
}

TDialogLoginInfos::TDialogLoginInfos(QObject *owner, bool showNTSecurity, bool stored)
    : TVakForm(owner), m_auto(Named(u"gbxAuto"_s, new QGroupBox)), m_user(Named(u"EditUser"_s, new QLineEdit)),
      m_password(Named(u"EditPassword"_s, new QLineEdit)),
      m_useNTSecurity(Named(u"cbxUseNTSecurity"_s, new QCheckBox(u"!!Windows-Authentifizierung verwenden"_s))),
      m_showNTSecurity(showNTSecurity)
{
    setObjectName(u"DialogLoginInfos"_s);
    setWindowTitle(u"!!Anmeldeinformationen für den Viewer"_s);
    // Only a stored login can be switched off as a whole. Otherwise the box is a plain frame
    // around the fields.
    if (stored) {
        m_auto->setTitle(u"!!Beim Start des Viewers automatisch an der Datenbank anmelden"_s);
        m_auto->setCheckable(true);
    }
    m_password->setEchoMode(QLineEdit::Password);
    m_useNTSecurity->setVisible(showNTSecurity);

    auto *login = new QFormLayout(m_auto);
    login->addRow(u"!!Benutzer:"_s, m_user);
    login->addRow(u"!!Passwort:"_s, m_password);
    login->addRow(m_useNTSecurity);
    LayOutDialog(this, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addWidget(m_auto);
    connect(m_useNTSecurity, &QCheckBox::toggled, this, &TDialogLoginInfos::UpdateEnabled);
    // UpdateEnabled leaves the fields alone while the box is off. When it is turned on, they have
    // to be brought in line with the check box for Windows authentication.
    connect(m_auto, &QGroupBox::toggled, this, &TDialogLoginInfos::UpdateEnabled);
    PrepareLayout();
}

void TDialogLoginInfos::Load(TVakConfig &config, const QString &databaseType)
{
    QString user;
    QString password;
    bool useNTSecurity = false;
    // The box is set before the fields, for SetLogin ends in UpdateEnabled, which looks at the
    // box.
    m_auto->setChecked(ReadLoginInfos(config, databaseType, user, password, useNTSecurity));
    SetLogin(user, password, useNTSecurity);
}

void TDialogLoginInfos::Save(TVakConfig &config, const QString &databaseType)
{
    QString user;
    QString password;
    bool useNTSecurity = false;
    GetLogin(user, password, useNTSecurity);
    // The fields are passed on even when the box is off; its state goes along as a value of its
    // own.
    WriteLoginInfos(config, databaseType, m_auto->isChecked(), user, password, useNTSecurity);
}

void TDialogLoginInfos::SetLogin(const QString &user, const QString &password, bool useNTSecurity)
{
    m_user->setText(user);
    m_password->setText(password);
    m_useNTSecurity->setChecked(useNTSecurity);
    // setChecked sends no signal when the state stays the same, so the fields are updated here in
    // any case.
    UpdateEnabled();
}

void TDialogLoginInfos::GetLogin(QString &user, QString &password, bool &useNTSecurity) const
{
    user = m_user->text();
    password = m_password->text();
    // The check box can be set by SetLogin while it is hidden. A choice that the user cannot see
    // must not count: with m_showNTSecurity false the result is false.
    useNTSecurity = m_showNTSecurity && m_useNTSecurity->isChecked();
}

void TDialogLoginInfos::UpdateEnabled()
{
    // Enabling a field on its own would make it usable inside a box that is off.
    if (m_auto->isCheckable() && !m_auto->isChecked())
        return; // the box has disabled all of them
    // User and password are needed unless Windows authentication is both offered and chosen.
    const bool ownLogin = !m_showNTSecurity || !m_useNTSecurity->isChecked();
    m_user->setEnabled(ownLogin);
    m_password->setEnabled(ownLogin);
}

void EditLoginInfos(const QString &databaseType, bool showNTSecurity, TVakConfig &config, QObject *owner)
{
    TDialogLoginInfos dialog(owner, showNTSecurity, true);
    dialog.Load(config, databaseType);
    if (dialog.ShowModal())
        dialog.Save(config, databaseType);
}

bool AskLoginInfos(bool showNTSecurity, QString &user, QString &password, bool &useNTSecurity, QObject *owner)
{
    TDialogLoginInfos dialog(owner, showNTSecurity, false);
    // The caller's values are the proposal; they are overwritten only after OK.
    dialog.SetLogin(user, password, useNTSecurity);
    if (!dialog.ShowModal())
        return false;
    dialog.GetLogin(user, password, useNTSecurity);
    return true;
}

#include "moc_small_dialogs.cpp"
