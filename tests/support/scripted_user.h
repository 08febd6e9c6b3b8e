#pragma once

#include "base/user_interaction.h"

#include <deque>

// Takes the place of the user while it lives. What is not expected fails the test, and so does an answer that nobody
// asked for.
class ScriptedUser
{
public:
    ScriptedUser();
    ~ScriptedUser();
    ScriptedUser(const ScriptedUser &) = delete;
    ScriptedUser &operator=(const ScriptedUser &) = delete;

    // To the next message, which must contain the text.
    void Expect(const QString &text, TMsgDlgBtn answer = mbOK);
    // To the next file or folder that is to be chosen, or text to be entered; nothing cancels.
    void Enter(const std::optional<QString> &text);

    // What happens while a question waits for its answer.
    std::function<void()> onAsk;
    // Is called when a window would say that somebody or something is waited for. On a busy machine that can happen at
    // any time; only a wait without end fails.
    std::function<void(const QString &message)> onWait;

    // All that was shown, details included.
    QStringList shown;

private:
    class Interaction;

    struct Expected {
        QString text;
        TMsgDlgBtn answer;
    };
    std::deque<Expected> m_answers;
    std::deque<std::optional<QString>> m_entries;
    std::unique_ptr<UserInteraction> m_former;
};
