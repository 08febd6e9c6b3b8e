#pragma once

#include "base/user_interaction.h"

// Lets a job run by itself in a program with windows. While it lives nobody is asked: questions get their safe answer,
// and what would be shown goes to standard error and is kept for the job's log. Progress is shown as before.
class UnattendedRun
{
public:
    UnattendedRun();
    ~UnattendedRun();
    UnattendedRun(const UnattendedRun &) = delete;
    UnattendedRun &operator=(const UnattendedRun &) = delete;

    // Errors begin with "[E] " and warnings with "[W] ".
    const QStringList &GetMessages() const { return m_messages; }

private:
    QStringList m_messages;
    std::unique_ptr<UserInteraction> m_windows;
};
