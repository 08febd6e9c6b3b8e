/*
 * Answers the program's questions from two queues while a ScriptedUser lives. Messages take the
 * next entry of m_answers; inputs, choices and file dialogs take the next of m_entries, in the
 * order in which Expect and Enter were called. A question that finds its queue empty fails the
 * test but gets a cancelling answer, so that the program can go on. Entries left over fail the
 * test in the destructor.
 */
#include "support/scripted_user.h"

#include <gtest/gtest.h>

class ScriptedUser::Interaction : public UserInteraction
{
public:
    explicit Interaction(ScriptedUser &user) : m_user(user) {}

private:
    struct LockWait : LockWaitDisplay {
        explicit LockWait(const QString &message) : m_message(message) {}
        bool ContinuePressed() const override { return false; }
        bool ProcessAndCheckExit() override
        {
            // After two minutes the wait is reported and ended by returning true, so that a
            // deadlock fails the test instead of blocking it.
            if (!m_end.hasExpired())
                return false;
            ADD_FAILURE() << "A wait without end: " << qPrintable(m_message);
            return true;
        }

    private:
        const QString m_message;
        const QDeadlineTimer m_end{std::chrono::minutes(2)};
    };

    TMsgDlgBtn Ask(const MessageRequest &request) override
    {
        m_user.shown << request.message;
        if (m_user.m_answers.empty()) {
            ADD_FAILURE() << "Unexpected message: " << qPrintable(request.message);
            return mbNone;
        }
        // Copied, because pop_front destroys the entry.
        const Expected expected = m_user.m_answers.front();
        m_user.m_answers.pop_front();
        EXPECT_TRUE(request.message.contains(expected.text))
            << qPrintable(request.message) << "\nshould be: " << qPrintable(expected.text);
        // An expected mbNone skips the check that the message offers the button.
        EXPECT_TRUE(expected.answer == mbNone || request.buttons.Contains(expected.answer))
            << "No such button: " << qPrintable(request.message);
        // The entry has been taken by now, so the callback may itself call Expect for messages
        // that follow.
        if (m_user.onAsk)
            m_user.onAsk();
        return expected.answer;
    }

    void ShowWithDetails(const QString &message, TMsgDlgType type, const DetailsRequest &details) override
    {
        // Uses up an entry of Expect like a plain message; its answer is dropped, and the details
        // follow the message in shown.
        Ask({.message = message, .type = type});
        m_user.shown << details.lines;
    }

    // The index of the text that is entered.
    int Choose(const QString &question, const QStringList &items)
    {
        QString item;
        // With the items A, B, C the entry B gives 1. Cancelling gives -1, and so does a text that
        // is not among the items.
        return TakeEntry(question, item) ? int(items.indexOf(item)) : -1;
    }

    int ChooseCommandLink(const QString &instruction, const QStringList &items, const QList<bool> &, const QString &,
                          bool *) override
    {
        return Choose(instruction, items);
    }

    int ChooseFromList(const QString &, const QString &text, const QStringList &items, const QString &) override
    {
        return Choose(text, items);
    }

    bool TakeEntry(const QString &question, QString &text)
    {
        m_user.shown << question;
        if (m_user.m_entries.empty()) {
            ADD_FAILURE() << "Unexpected question: " << qPrintable(question);
            return false;
        }
        const std::optional<QString> entry = m_user.m_entries.front();
        m_user.m_entries.pop_front();
        // On a cancel the caller's text stays as it was.
        text = entry.value_or(text);
        return entry.has_value();
    }

    bool InputText(const QString &, const QString &prompt, QString &value) override { return TakeEntry(prompt, value); }
    bool EditMultiLineText(const QString &caption, QString &text, bool, bool) override
    {
        return TakeEntry(caption, text);
    }
    bool ChooseFile(const FileRequest &request, QString &fileName) override
    {
        return TakeEntry(request.title, fileName);
    }
    bool ChooseFolder(const QString &title, QString &folder) override { return TakeEntry(title, folder); }

    std::unique_ptr<RunReport> StartProgress(const QString &, bool, bool) override
    {
        return std::make_unique<RunReport>();
    }
    std::unique_ptr<LockWaitDisplay> StartLockWait(const QString &, const QString &message, int) override
    {
        // Waits depend on timing, so their messages go to the callback and not into shown.
        if (m_user.onWait)
            m_user.onWait(message);
        return std::make_unique<LockWait>(message);
    }
    void PushWaitCursor() override {}
    void PopWaitCursor() override {}
    void UpdateMainFormNow() override {}
    void RequestClose(const QString &reason) override { ADD_FAILURE() << "The program closes: " << qPrintable(reason); }

    ScriptedUser &m_user;
};

// The queues are declared before m_former and thus exist already when the Interaction that refers
// to them is installed.
ScriptedUser::ScriptedUser() : m_former(UserInteraction::Install(std::make_unique<Interaction>(*this))) {}

ScriptedUser::~ScriptedUser()
{
    // The former interaction returns before the queues are checked; the Interaction that comes
    // back is destroyed here, while the members it refers to still exist.
    UserInteraction::Install(std::move(m_former));
    for (const Expected &expected : m_answers)
        ADD_FAILURE() << "Was not shown: " << qPrintable(expected.text);
    EXPECT_TRUE(m_entries.empty()) << "Some questions were not asked";
}

void ScriptedUser::Expect(const QString &text, TMsgDlgBtn answer)
{
    m_answers.push_back({text, answer});
}

void ScriptedUser::Enter(const std::optional<QString> &text)
{
    m_entries.push_back(text);
}
