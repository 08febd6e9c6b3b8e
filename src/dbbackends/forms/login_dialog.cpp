#include "dbbackends/forms/login_dialog.h"

#include "base/registry.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

static const QString loginKey = u"SOFTWARE\\Corvane\\Pelmar"_s;
static const QString loginName = u"LastLoginName"_s;

static QLabel *NewValueLabel(const QString &name, const QString &text)
{
    auto *label = new QLabel(text);
    label->setObjectName(name);
    label->setTextFormat(Qt::PlainText);
    return label;
}

QString ReadLastLoginName()
{
    try {
        return RegReadTextDef(RegistryStore::CurrentUser, loginKey, loginName);
    } catch (const CVException &) {
        return {}; // it only saves typing
    }
}

void WriteLastLoginName(const QString &user)
{
    try {
        TCVInstRegistry registry;
        if (registry.OpenKey(u'\\' + loginKey, true))
            RegWriteValueText(RegistryStore::CurrentUser, loginKey, loginName, user);
    } catch (const CVException &) {
    }
}

TVakLoginDialog::TVakLoginDialog(const QString &typeName, const QString &server, const QString &database,
                                 const QString &user, const QString &password)
    : TVakForm(GetMainWindow()), m_user(new QLineEdit(user.isEmpty() ? ReadLastLoginName() : user)),
      m_password(new QLineEdit(password))
{
    setObjectName(u"VakLoginDialog"_s);
    setWindowTitle(u"!!Datenbankanmeldung"_s);
    m_user->setObjectName(u"edtUser"_s);
    m_user->setMinimumWidth(TextWidth(*this, 30));
    m_password->setObjectName(u"edtPassword"_s);
    m_password->setEchoMode(QLineEdit::Password);

    auto *fields = new QFormLayout;
    fields->addRow(u"!!Datenbanktyp:"_s, NewValueLabel(u"lbType"_s, typeName));
    if (!server.isEmpty())
        fields->addRow(u"!!Server:"_s, NewValueLabel(u"lbServer"_s, server));
    fields->addRow(u"!!Datenbank:"_s, NewValueLabel(u"lbDatabase"_s, database));
    fields->addRow(u"!!Benutzer:"_s, m_user);
    fields->addRow(u"!!Passwort:"_s, m_password);
    LayOutDialog(this, new TCVTitle(u"!!Datenbankanmeldung"_s), new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))
        ->addLayout(fields);
    PrepareLayout();
    (m_user->text().isEmpty() ? m_user : m_password)->setFocus();
}

bool TVakLoginDialog::Execute(QString &user, QString &password)
{
    if (!ShowModal())
        return false;
    user = m_user->text();
    password = m_password->text();
    WriteLastLoginName(user);
    return true;
}

#include "moc_login_dialog.cpp"
