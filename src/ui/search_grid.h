#pragma once

#include "ui/vak_form.h"

#include "db/model/partslist_columns.h"
#include "db/model/sql_select.h"

#include <QTimer>

class QLabel;
class QLineEdit;
class QPushButton;
class TCVBiAutoProgress;
class TCVButtonPanel;
class TCVStringGrid;
class TCVTitle;

// Finds the rows of a table whose search field begins with what is typed, and lets the user pick one. The search starts
// when the user pauses; its rows come in idle time and typing on ends it. A form of its own or a part of another one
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

    // "TABLE.FIELD"; the first one holds the value that is picked. multiLanguage must be set where it applies.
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
    std::function<void()> OnCopyRecords; // adds "Ausgewählte Datensätze" to the copy menu

    // Stored values, not what is shown. Those of the current row are empty when there is none.
    QString GetSelectedValue() const;
    bool IsSelectionValid() const { return !GetSelectedValue().isEmpty(); }
    QString GetCellValue(int column, int row) const;
    void UpdateCurrentRow(const TVakRecord &record);

    // After the table was changed: the same search once more, if there was one, with the same row selected.
    void SearchAgain();

    void DatabaseChanged() override;
    void EmbedInto(QWidget *parent) override;

protected:
    virtual void StartSearch();
    virtual void StopSearch();
    virtual void AddRow(const TVakRecord &record);
    virtual void AcceptRecord(const TVakRecord &record, bool &accept);
    // Rows of the table, or others that lead to them. It selects the last field of its order, which leads from page to
    // page.
    struct Search {
        TSqlSelect select;
        int pageSize = 500;
        // For rows that are not shown: each goes to takeRow, and after a page come those to which they lead.
        std::function<void(const TVakRecord &row)> takeRow = {};
        std::function<std::vector<Search>()> takeFound = {};

        QString lastText = {};      // the next page begins with it
        QSet<size_t> rowsRead = {}; // hashes, for pages overlap
    };
    // Their rows follow those that the search field finds. What is shown selects the key of the table and the fields of
    // the columns.
    virtual void AddFurtherSearches(const QString &text, std::vector<Search> &searches) {}
    // Of each search in the table. The condition selects by the search text already.
    virtual void AddSearchConditions(TSqlCondition &condition) {}
    virtual void UpdateControls();
    // May return an HTML snippet.
    virtual QString FormatCellText(const QString &fieldName, const QString &value);

    // Where the button is that ends a search; to be shown while there is none.
    void AddSearchButton(QPushButton *button);
    // As it is searched for.
    QString GetSearchText() const;

    bool eventFilter(QObject *watched, QEvent *event) override;

    TCVStringGrid *const Grid;
    QLineEdit *const EditSearch;
    QPushButton *const ButtonCancelSearch;
    QMenu *const MenuGrid;

private:
    struct Cells {
        QStringList texts;
        QStringList values;
    };
    Cells GetCells(const TVakRecord &record);
    void ClearResults();
    void ShowSearching(bool searching);
    void SearchAfterPause();
    void MakeNewEntry();
    void Restrict(TSqlSelect &select);
    void OpenPage();
    void EndPage();
    void TakeRow(const TVakRecord &record);
    bool FetchRows();
    void Confirm();
    void ShowNote(const QString &text);

    TCVTitle *const m_title;
    QLabel *const m_searchLabel;
    QLabel *const m_note; // over the empty grid
    TCVBiAutoProgress *const m_progress;
    TCVButtonPanel *const m_buttons;
    QLayout *m_content = nullptr; // between title and buttons
    QAction *m_copyRecords = nullptr;
    QTimer m_pause;
    TStuecklistenFelder m_columns;
    QString m_filterField;
    QString m_filterValue;
    std::function<bool(const QString &, QString &)> m_newEntry;

    // The running search. It reads page by page, for the database would make people wait for all rows at once. A page
    // begins with the last text of the one before: databases sort as they compare.
    std::optional<OpenQuery> m_query;
    std::vector<Search> m_searches; // the running one, and those that follow
    int m_pageRows = 0;
    int m_newRows = 0;        // of the page
    QStringList m_rowKey;     // with several searches: the fields that tell rows apart
    QSet<size_t> m_rowsShown; // hashes of their keys
    QString m_wanted;         // value to be selected when it is found, such as what the button "Neu" has made
};
