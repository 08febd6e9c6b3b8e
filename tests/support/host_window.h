/*
 * Stands in for a host's window: counts panel events and appends the text of each command event to
 * the caller's list, which must outlive the window.
 */
#pragma once

#include "hostlink/host_link.h"

// The window of a host, which keeps what it is told.
class HostWindow : public QWidget
{
public:
    explicit HostWindow(QStringList &commands) : m_commands(commands) {}

    // What it cannot do.
    QString refusedCode;
    int panelEvents = 0;

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == HostPanelEvent::Number)
            ++panelEvents;
        if (event->type() != HostCommandEvent::Number)
            return QWidget::event(event);
        const auto *command = static_cast<HostCommandEvent *>(event);
        const QString text = QString::fromUtf16(command->command);
        m_commands << (command->kind == HostCommandEvent::Query ? u"?"_s : QString()) + text;
        // Only the part before the first tab counts: with refusedCode "A", the command "A\t1" is
        // recorded and still answered with false.
        return text.section(u'\t', 0, 0) != refusedCode;
    }

private:
    QStringList &m_commands;
};
