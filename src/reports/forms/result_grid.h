#pragma once

#include "ui/vak_form.h"

class DataGrid;
class QLabel;
class TReportsQueryObject;

// The answer to a report, to be copied, exported and printed. A part of other forms (EmbedInto).
class TFormReportGridResult : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormReportGridResult(QObject *owner);

    void Clear();
    // The grid asks the report for the cells in view: call Clear before its answer changes or it goes.
    void ShowResult(const TReportsQueryObject &report);

private:
    void ShowHasRows(bool hasRows);
    void FitColumns();
    void Export();
    void Print();

    const TReportsQueryObject *m_report = nullptr;
    QString m_title; // of exports and prints: the caption with the parameters
    DataGrid *const m_grid;
    QLabel *const m_noRows;
    QList<QAction *> m_commands; // for which there must be rows
};
