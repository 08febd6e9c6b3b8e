#pragma once

#include "ui/vak_form.h"

#include "db/model/partslist_columns.h"
#include "db/model/sql_select.h"

#include <QElapsedTimer>
#include <QTimer>

class QLineEdit;
class QPushButton;
class TCVBiAutoProgress;
class TCVButtonPanel;
class TCVStringGrid;
class TCVTitle;

// Finds the rows of a table whose search field begins with what is typed, and lets the user pick one. The search starts
// when the user pauses; its rows come in idle time and typing ends it. A form of its own or a part of another one
// (EmbedInto).
class TFormSimpleSelectSearchGrid : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormSimpleSelectSearchGrid(QObject *owner = nullptr);
    ~TFormSimpleSelectSearchGrid() override;

    QString TableName;
    QString SearchField;
    int MinSearchLength = 1;
    int MaxRows = std::numeric_limits<int>::max();

    // "TABLE.FIELD"; the first one holds the value that is picked. Columns with texts in several languages must say so.
    void SetColumns(const TStuecklistenFelder &columns);
    // Only rows with this value.
    void SetFixedFilter(const QString &field, const QString &value);
    void SetTitle(const QString &text);
    void SetSearchLabel(const QString &text);
    // Shows the button "Neu". The handler gets what was typed and returns true with a new text to search for.
    void SetNewEntryHandler(std::function<bool(const QString &searchText, QString &newSearchText)> handler);

    std::function<void()> OnSelect; // double click or Enter while the form is part of another one
    std::function<void(const TVakRecord &record, bool &accept)> OnFilterRecord;
    std::function<void(QString &text)> OnPrepareSearchText;
    // Adds "Ausgewählte Datensätze" to the copy menu.
    std::function<void()> OnCopyRecords;

    // Stored values of the current row; empty when there is none.
    QString GetSelectedValue() const;
    bool IsSelectionValid() const { return !GetSelectedValue().isEmpty(); }
    QString GetCellValue(int column, int row) const;
    void UpdateCurrentRow(const TVakRecord &record);

    void EmbedInto(QWidget *parent) override;

protected:
    virtual void StartSearch();
    virtual void StopSearch();
    virtual void AddRow(const TVakRecord &record);
    virtual void AcceptRecord(const TVakRecord &record, bool &accept);
    virtual void AddSearchConditions(TSqlCondition &condition) {}
    virtual void UpdateControls();
    // As an HTML snippet.
    virtual QString FormatCellText(const QString &fieldName, const QString &value);

    TCVStringGrid &Grid() const { return *m_grid; }
    QLineEdit &SearchEdit() const { return *m_edit; }
    QString GetSearchText() const;

private:
    TStuecklistenFelder m_columns;
    TCVStringGrid *m_grid = nullptr;
    QLineEdit *m_edit = nullptr;
};
