#pragma once

#include "base/run_report.h"
#include "ui/data_tree.h"

// What happened to each update of a run: its messages below it, and how many of them are errors and warnings. See
// update_log.h for the file that it can be kept in.
class UpdateStatusTree : public DataTree
{
    Q_OBJECT

public:
    explicit UpdateStatusTree(QWidget *parent = nullptr);

    void BeginUpdate(const QString &caption);
    // Below the update that is going on. Lines that only divide others are left out.
    void AddMessage(const QString &text, TMessageLogType type, bool withTime);
    void EndUpdate();

private:
    DataTreeItem *m_current = nullptr;
    int m_errors = 0;
    int m_warnings = 0;
};
