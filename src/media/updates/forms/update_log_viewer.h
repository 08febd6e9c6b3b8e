#pragma once

#include "ui/vak_form.h"

class DataTree;
class PathEdit;
class QLabel;

// Shows the log of an earlier update run, see update_log.h.
class TFormUpdateLogViewer : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormUpdateLogViewer(QObject *owner = nullptr);

private:
    void Load();

    PathEdit *const m_file;
    DataTree *const m_tree;
    QLabel *const m_status;
};

// The command of the authoring program's menu.
void ShowUpdateLogViewer(QObject *mainWindow);
