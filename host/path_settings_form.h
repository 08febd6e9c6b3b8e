#pragma once

#include "config/path_settings.h"
#include "ui/cv_form.h"

class PathEdit;
class QComboBox;
class QGridLayout;
class QLineEdit;

// Where people say which folders of this computer are the drives and servers that catalogues name.
class PathSettingsForm : public TCVForm
{
    Q_OBJECT

public:
    explicit PathSettingsForm(QObject *owner);

private:
    struct Row {
        QLineEdit *root;
        PathEdit *folder;
    };
    void AddRow(const PathSettings::Place &place = {});
    void Save();

    QGridLayout *const m_grid;
    QComboBox *const m_codePage;
    std::vector<Row> m_rows; // the last one is empty, for another place
};
