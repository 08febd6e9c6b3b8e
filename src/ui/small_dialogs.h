#pragma once

#include "ui/vak_form.h"

class QCheckBox;
class QGroupBox;
class QLineEdit;
class QListWidget;
class QPlainTextEdit;

// Code asks for texts and choices through ui/message_dialogs.h; these three forms are what then appears.

class TInputDialog : public TCVForm
{
    Q_OBJECT

public:
    // An empty prompt takes no room.
    TInputDialog(QObject *owner, const QString &caption, const QString &prompt, const QString &value);
    QString GetValue() const;

private:
    QLineEdit *const m_edit;
};

class TFormListDialog : public TVakForm
{
    Q_OBJECT

public:
    // Without the selected text the first one is selected.
    TFormListDialog(QObject *owner, const QString &caption, const QString &text, const QStringList &items,
                    const QString &selected);
    int GetSelected() const; // -1 for none

private:
    QListWidget *const m_items;
};

class TDlgMultilineEditForm : public TCVForm
{
    Q_OBJECT

public:
    // Line ends are CR LF.
    TDlgMultilineEditForm(QObject *owner, const QString &caption, const QString &text, bool wordWrap, bool readOnly);
    QString GetText() const;

private:
    void ShowLineCount();

    QPlainTextEdit *const m_edit;
    QLabel *const m_status;
};

// The login that the viewer uses without asking, see config/login_infos.h. Only some databases know that of the system.
class TDialogLoginInfos : public TVakForm
{
    Q_OBJECT

public:
    // stored: with the question whether there is such a login at all.
    TDialogLoginInfos(QObject *owner, bool showNTSecurity, bool stored);

    void Load(TVakConfig &config, const QString &databaseType);
    void Save(TVakConfig &config, const QString &databaseType);
    void SetLogin(const QString &user, const QString &password, bool useNTSecurity);
    void GetLogin(QString &user, QString &password, bool &useNTSecurity) const;

private:
    void UpdateEnabled();

    QGroupBox *const m_auto;
    QLineEdit *const m_user;
    QLineEdit *const m_password;
    QCheckBox *const m_useNTSecurity;
    const bool m_showNTSecurity;
};

void EditLoginInfos(const QString &databaseType, bool showNTSecurity, TVakConfig &config, QObject *owner = nullptr);
// False, and the values as they were, when the user cancels.
bool AskLoginInfos(bool showNTSecurity, QString &user, QString &password, bool &useNTSecurity,
                   QObject *owner = nullptr);
