/*
 * Sends the messages and questions of code without forms to the one installed UserInteraction, and
 * supplies the one that works without people: it logs, picks a cautious button and cancels
 * whatever needs input. The free functions further down build a request and pass it to
 * UserInteraction::Current(), so their result depends on what is installed at that moment.
 * UnattendedRun puts the logging one in place for its lifetime and keeps the former one alive,
 * because progress, wait cursor and title still go there. Nested runs must therefore end in the
 * reverse order of their start.
 */
#include "base/user_interaction.h"

#include "base/java_bridge.h"
#include "base/logged_run.h"
#include "base/string_lists.h"
#include "base/translation.h"
#include "base/unattended_run.h"

#include <cstdio>

namespace
{
// Answers for a run without people: logs everything and changes nothing that was not decided before.
class UnattendedInteraction : public UserInteraction
{
public:
    // With a list the messages are kept there too. Both must live as long.
    explicit UnattendedInteraction(QStringList *messages = nullptr, UserInteraction *progressWindows = nullptr)
        : m_messages(messages), m_progressWindows(progressWindows)
    {
    }

private:
    void Log(const QString &text, TMsgDlgType type = mtInformation)
    {
        fprintf(stderr, "%s\n", qUtf8Printable(text));
        // The mark goes only into the list: an error "Disk full" is printed bare but kept as "[E]
        // Disk full".
        if (m_messages)
            *m_messages << (type == mtError ? "[E] "_L1 : type == mtWarning ? "[W] "_L1 : ""_L1) + text;
    }

    class LockWait : public LockWaitDisplay
    {
    public:
        // A time-out of 0 or less means to wait without end; a QDeadlineTimer(0) would have
        // expired at once.
        explicit LockWait(int timeoutMs)
            : m_end(timeoutMs > 0 ? QDeadlineTimer(timeoutMs) : QDeadlineTimer(QDeadlineTimer::Forever))
        {
        }
        bool ContinuePressed() const override { return false; }
        bool ProcessAndCheckExit() override { return m_end.hasExpired(); }

    private:
        QDeadlineTimer m_end;
    };

    TMsgDlgBtn Ask(const MessageRequest &request) override
    {
        Log(request.message, request.type);
        if (request.safeAnswer != mbNone)
            return request.safeAnswer;
        // From refusing to agreeing: Yes and No give mbNo, OK and Cancel give mbCancel, a lone OK
        // gives mbOK. The default button of the request plays no part.
        for (TMsgDlgBtn button : {mbNo, mbCancel, mbAbort, mbOK}) {
            if (request.buttons.Contains(button))
                return button;
        }
        return mbNone;
    }

    void ShowWithDetails(const QString &message, TMsgDlgType type, const DetailsRequest &details) override
    {
        Log(message, type);
        // The lines are logged without a mark; only the message before them carries the type.
        for (const QString &line : details.lines)
            Log(line);
    }

    int ChooseCommandLink(const QString &instruction, const QStringList &, const QList<bool> &, const QString &,
                          bool *) override
    {
        Log(instruction);
        // Counts as "none chosen"; the check box value is left as the caller set it.
        return -1;
    }

    int ChooseFromList(const QString &, const QString &text, const QStringList &, const QString &) override
    {
        Log(text);
        return -1;
    }

    bool InputText(const QString &, const QString &prompt, QString &) override
    {
        Log(prompt);
        return false;
    }

    bool EditMultiLineText(const QString &, QString &, bool, bool) override { return false; }
    bool ChooseFile(const FileRequest &, QString &) override { return false; }
    bool ChooseFolder(const QString &, QString &) override { return false; }

    std::unique_ptr<RunReport> StartProgress(const QString &title, bool showCancel, bool delayed) override
    {
        // Without windows the caller still gets a report object, never null from this branch.
        return m_progressWindows ? m_progressWindows->StartProgress(title, showCancel, delayed)
                                 : std::make_unique<RunReport>();
    }

    std::unique_ptr<LockWaitDisplay> StartLockWait(const QString &title, const QString &message, int timeoutMs) override
    {
        // Lock waits are logged even when there are progress windows; only StartProgress and the
        // four functions after this one are passed on.
        Log(title + QLatin1String(": ") + message);
        return std::make_unique<LockWait>(timeoutMs);
    }

    void PushWaitCursor() override
    {
        if (m_progressWindows)
            m_progressWindows->PushWaitCursor();
    }
    void PopWaitCursor() override
    {
        if (m_progressWindows)
            m_progressWindows->PopWaitCursor();
    }
    void ShowMinimizedTitle(const QString &title) override
    {
        if (m_progressWindows)
            m_progressWindows->ShowMinimizedTitle(title);
    }
    void UpdateMainFormNow() override
    {
        if (m_progressWindows)
            m_progressWindows->UpdateMainFormNow();
    }

    void RequestClose(const QString &reason) override
    {
        Log(reason);
        // Queued, so that this returns first and the exit with code 3 happens when the event loop
        // runs next.
        QMetaObject::invokeMethod(
            QCoreApplication::instance(), [] { QCoreApplication::exit(3); }, Qt::QueuedConnection);
    }

    // Neither is owned. In an UnattendedRun they point to its m_messages and m_windows.
    QStringList *const m_messages;
    UserInteraction *const m_progressWindows;
};

// Created at the first call, so code that runs before anything is installed already finds the
// logging one.
std::unique_ptr<UserInteraction> &Installed()
{
    static std::unique_ptr<UserInteraction> interaction = std::make_unique<UnattendedInteraction>();
    return interaction;
}
} // namespace

// The reference holds only until another one is installed and the former one is destroyed.
UserInteraction &UserInteraction::Current()
{
    return *Installed();
}

std::unique_ptr<UserInteraction> UserInteraction::Install(std::unique_ptr<UserInteraction> interaction)
{
    // Current() dereferences the holder without a check, so it must not stay empty.
    if (!interaction)
        interaction = std::make_unique<UnattendedInteraction>();
    return std::exchange(Installed(), std::move(interaction));
}

UnattendedRun::UnattendedRun() : m_windows(std::exchange(Installed(), nullptr))
{
    // The holder has been empty since the initialiser took the former one out; m_windows is
    // already filled here, so its pointer is valid.
    Installed() = std::make_unique<UnattendedInteraction>(&m_messages, m_windows.get());
}

UnattendedRun::~UnattendedRun()
{
    // Destroys the logging one while m_messages, to which it points, still exists.
    Installed() = std::move(m_windows);
}

TMsgDlgBtn MessageDialog(const QString &msg, TMsgDlgType type, TMsgDlgButtons buttons)
{
    return MessageDialogOwned(msg, type, buttons, mbOK);
}

TMsgDlgBtn MessageDialogOwned(const QString &msg, TMsgDlgType type, TMsgDlgButtons buttons, TMsgDlgBtn defaultButton,
                              QObject *owner)
{
    // safeAnswer stays mbNone, so an unattended run chooses by the buttons alone.
    return UserInteraction::Current().Ask(
        {.message = msg, .type = type, .buttons = buttons, .defaultButton = defaultButton, .owner = owner});
}

TMsgDlgBtn MessageDialogByStyle(const QString &msg, TMsgDlgType type, int style)
{
    static constexpr TMsgDlgButtons styles[] = {
        {mbOK},        {mbOK, mbCancel},   {mbAbort, mbRetry, mbIgnore}, {mbYes, mbNo, mbCancel},
        {mbYes, mbNo}, {mbRetry, mbCancel}};
    // Release builds drop this check: the caller must keep style within 0 to 5, as it is the index
    // into the table.
    Q_ASSERT(style >= 0 && style < int(std::size(styles)));
    return MessageDialog(msg, type, styles[style]);
}

TMsgDlgBtn MessageDialogWithLines(const QString &msg, const QStringList &lines, TMsgDlgType type,
                                  TMsgDlgButtons buttons, TMsgDlgBtn defaultButton)
{
    return MessageDialogOwned(msg + QLatin1String("\r\n\r\n") + JoinLines(lines), type, buttons, defaultButton);
}

void ShowInfoMessage(const QString &msg)
{
    MessageDialog(msg, mtInformation, {mbOK});
}

// What Java says is for those who look after the program, so it waits behind a button.
static void ShowJavaFailure(const QString &before, const QString &javaText)
{
    // Cuts the blanks and opening brackets left in front of the Java part: "Copying failed ("
    // becomes "Copying failed".
    static const QRegularExpression opening(u"[\\s(]+$"_s);
    QString message = QString(before).remove(opening);
    if (message.isEmpty())
        message = TranslateWideText(u"!!Es ist ein innerer Fehler aufgetreten."_s);
    // The Java text is out of sight behind the button, so a full disk is named in the message
    // itself.
    if (TellsOfFullDisk(javaText))
        message += "\r\n\r\n"_L1 + SystemErrorText(ENOSPC);
    UserInteraction::Current().ShowWithDetails(message, mtError, {.lines = javaText.split("\r\n"_L1)});
}

void ShowErrorMessage(const QString &text)
{
    // The installed type decides: without people nobody can open the details, so the text goes
    // through WithoutJavaDetails first.
    const bool isUnattended = dynamic_cast<UnattendedInteraction *>(&UserInteraction::Current());
    const QString msg = isUnattended ? WithoutJavaDetails(text) : text;
    // The mark stays at the start of the Java part; what stands before it becomes the message.
    const qsizetype java = msg.indexOf(JavaFailureMark);
    if (java >= 0)
        ShowJavaFailure(msg.left(java), msg.mid(java));
    else
        MessageDialog(msg, mtError, {mbOK});
}

void ShowMessageWithList(const QString &msg, const QStringList &list)
{
    MessageDialogWithLines(msg, list, mtError, {mbOK}, mbOK);
}

void ShowExceptionMessage(const std::exception &e)
{
    // Goes through ShowErrorMessage so that a Java failure inside the exception text is split off
    // there too.
    ShowErrorMessage(GetExceptionTextW(e));
}

TMsgDlgBtn AskYesNo(const QString &msg)
{
    return MessageDialog(msg, mtConfirmation, {mbYes, mbNo});
}

bool ConfirmLoss(const QString &question)
{
    // Anything but Yes counts as no, also a dialog closed without a button and the answer of an
    // unattended run.
    return MessageDialogOwned(question, mtConfirmation, {mbYes, mbNo}, mbNo) == mbYes;
}
