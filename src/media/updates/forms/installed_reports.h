#pragma once

#include "ui/vak_form.h"

class PathEdit;
class QPushButton;
class QTabWidget;
class TCVStringGrid;

// Shows what updates have changed in the catalogue. Each brings a page that tells it; they are kept in a folder that
// the user chooses, in "update\NUMBER\UpdateReport.html".
class TFormShowUpdateReportNew : public TVakForm
{
    Q_OBJECT

public:
    // The reports of the updates that were just installed are still in the import folder.
    TFormShowUpdateReportNew(QObject *owner, const QString &importFolder, const QStringList &numbers);

private:
    QWidget *NewReportsPage();
    QWidget *NewFolderPage();
    bool IsFolderValid() const;
    void LeaveFolderEdit();
    void ApplyReportFolder();
    void ShowReports();
    void CopyNewReports() const;
    void FillReportList();
    void UpdatePageState();
    void ShowCheckedReports() const;
    QString GetReportFile(const QString &name) const;

    const QString m_importFolder;
    const QStringList m_numbers;
    QTabWidget *const m_pages;
    TCVStringGrid *const m_grid;
    PathEdit *const m_folder;
    QPushButton *m_show;
    QSet<int> m_checked;
};

void ShowInstalledUpdateReports(QObject *owner, const QString &importFolder, const QStringList &numbers);
