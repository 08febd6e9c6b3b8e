#pragma once

#include "base/run_report.h"

#include <QPointer>
#include <memory>

class QObject;

enum TMsgDlgType { mtWarning, mtError, mtInformation, mtConfirmation, mtCustom };

// A button and, at the same time, the answer that pressing it gives. mbNone: closed without a button.
enum TMsgDlgBtn {
    mbNone = 0,
    mbOK = 1,
    mbCancel = 2,
    mbAbort = 3,
    mbRetry = 4,
    mbIgnore = 5,
    mbYes = 6,
    mbNo = 7,
    mbAll = 8,
    mbNoToAll = 9,
    mbYesToAll = 10,
    mbHelp = 11
};

class TMsgDlgButtons
{
public:
    constexpr TMsgDlgButtons(std::initializer_list<TMsgDlgBtn> buttons)
    {
        for (TMsgDlgBtn button : buttons)
            m_bits |= 1u << button;
    }
    constexpr bool Contains(TMsgDlgBtn button) const { return m_bits & (1u << button); }

private:
    unsigned m_bits = 0;
};

struct MessageRequest {
    QString message;
    TMsgDlgType type = mtInformation;
    TMsgDlgButtons buttons = {mbOK};
    TMsgDlgBtn defaultButton = mbOK;
    // What an unattended run answers. mbNone: No, Cancel, Abort or OK, the first of them that is offered.
    TMsgDlgBtn safeAnswer = mbNone;
    // Captions in place of the buttons' own, in the order of the buttons shown; empty ones keep the own caption.
    QStringList captions = {};
    QString verificationText = {};
    bool *verificationChecked = nullptr;
    // The form that the dialog belongs to, or none.
    QObject *owner = nullptr;
};

struct FileRequest {
    bool open = true;
    QString title = {};
    // Descriptions and patterns in turn, separated by "|".
    QString filter = {};
    int filterIndex = 0;
    QString defaultExt = {};
    QString initialDir = {};
};

struct DetailsRequest {
    QStringList lines = {};
    // Offered when the user saves the lines.
    QString defaultFolder = {};
    QString fileName = {};
    QString caption = {};
};

// Shown while another program holds something. It goes away when it is destroyed.
class LockWaitDisplay
{
public:
    virtual ~LockWaitDisplay() = default;
    virtual void SetMessage(const QString &message) {} // in place of the first one
    virtual bool ContinuePressed() const = 0;
    // Serves the display's own window; true once the user wants to end the program or the time-out has passed.
    virtual bool ProcessAndCheckExit() = 0;
};

// Everything that code without forms says to and asks of people. One is installed per copy of this library; the forms
// install the one that shows windows, an unattended run keeps the default one, which logs to standard error and answers
// with the safe default. All calls come from the user-interface thread. Texts are translated by the caller. Paths have
// the stored form.
class UserInteraction
{
public:
    virtual ~UserInteraction() = default;

    static UserInteraction &Current();
    // Returns the one installed before. Null installs the default one.
    static std::unique_ptr<UserInteraction> Install(std::unique_ptr<UserInteraction> interaction);

    virtual TMsgDlgBtn Ask(const MessageRequest &request) = 0;
    // A message with a button that opens the lines.
    virtual void ShowWithDetails(const QString &message, TMsgDlgType type, const DetailsRequest &details) = 0;
    // Index of the chosen item, -1 when none was chosen. Items beyond the end of enabled can be chosen.
    virtual int ChooseCommandLink(const QString &instruction, const QStringList &items, const QList<bool> &enabled,
                                  const QString &verificationText, bool *verificationChecked) = 0;
    virtual int ChooseFromList(const QString &caption, const QString &text, const QStringList &items,
                               const QString &selected) = 0;
    // These four leave the value alone and return false when the user cancels.
    virtual bool InputText(const QString &caption, const QString &prompt, QString &value) = 0;
    virtual bool EditMultiLineText(const QString &caption, QString &text, bool wordWrap, bool readOnly) = 0;
    virtual bool ChooseFile(const FileRequest &request, QString &fileName) = 0;
    virtual bool ChooseFolder(const QString &title, QString &folder) = 0;

    // A window that shows a long run and goes away with its report. With delayed it appears only after a second.
    virtual std::unique_ptr<RunReport> StartProgress(const QString &title, bool showCancel, bool delayed) = 0;
    virtual std::unique_ptr<LockWaitDisplay> StartLockWait(const QString &title, const QString &message,
                                                           int timeoutMs) = 0;
    virtual void PushWaitCursor() = 0;
    virtual void PopWaitCursor() = 0;
    // What the task bar shows during a long run, but only while the program is minimised; empty: its own title again.
    virtual void ShowMinimizedTitle(const QString &title) {}
    // Repaints the main window at once, for loops that wait.
    virtual void UpdateMainFormNow() = 0;
    // Asks the program to close in an orderly way, with an exit code other than 0. Returns at once.
    virtual void RequestClose(const QString &reason) = 0;
};

// Shows the wait cursor while it lives.
class WaitCursor
{
public:
    WaitCursor() { UserInteraction::Current().PushWaitCursor(); }
    ~WaitCursor() { UserInteraction::Current().PopWaitCursor(); }
    WaitCursor(const WaitCursor &) = delete;
    WaitCursor &operator=(const WaitCursor &) = delete;
};

// The usual messages and questions, in short.
TMsgDlgBtn MessageDialog(const QString &msg, TMsgDlgType type, TMsgDlgButtons buttons);
TMsgDlgBtn MessageDialogOwned(const QString &msg, TMsgDlgType type, TMsgDlgButtons buttons, TMsgDlgBtn defaultButton,
                              QObject *owner = nullptr);
// Style: 0 OK; 1 OK, Cancel; 2 Abort, Retry, Ignore; 3 Yes, No, Cancel; 4 Yes, No; 5 Retry, Cancel.
TMsgDlgBtn MessageDialogByStyle(const QString &msg, TMsgDlgType type, int style);
// Msg, an empty line, then the lines.
TMsgDlgBtn MessageDialogWithLines(const QString &msg, const QStringList &lines, TMsgDlgType type,
                                  TMsgDlgButtons buttons, TMsgDlgBtn defaultButton);
void ShowInfoMessage(const QString &msg);
void ShowErrorMessage(const QString &msg);
inline void ShowErrorBox(const QString &msg)
{
    ShowErrorMessage(msg);
}
void ShowMessageWithList(const QString &msg, const QStringList &list);
void ShowExceptionMessage(const std::exception &e);
TMsgDlgBtn AskYesNo(const QString &msg);
// Before something is lost for good: whoever just presses Enter keeps it.
bool ConfirmLoss(const QString &question);
