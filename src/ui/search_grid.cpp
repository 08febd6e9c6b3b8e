/*
 * A search form that fills its grid in short slices while the program is idle, so that typing
 * stays possible. Input starts a pause; after it StartSearch sets up a list of searches, OpenPage
 * runs the first one page by page, FetchRows hands the rows to TakeRow, and EndPage goes on with
 * the next page or search until StopSearch ends it all. m_query has a value while a search runs,
 * and the front of m_searches is the one being read. Derived forms choose the rows with
 * AddSearchConditions and AcceptRecord.
 */
#include "ui/search_grid.h"

#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/progress_dialogs.h"

#include "base/app_loop.h"
#include "base/html_snippets.h"
#include "base/logs.h"
#include "base/translation.h"

// A text that happens to look like an HTML snippet is still shown as it is.
static QString ShownAsText(const QString &text)
{
    return IsHtmlSnippet(text) ? TextToHtml(text) : text;
}

TFormSimpleSelectSearchGrid::TFormSimpleSelectSearchGrid(QObject *owner)
    : TVakForm(owner), Grid(Named(u"Grid"_s, new TCVStringGrid)), EditSearch(Named(u"EditSearch"_s, new QLineEdit)),
      ButtonCancelSearch(Named(u"btnCancel"_s, new QPushButton(u"!!Suche abbrechen"_s))),
      MenuGrid(Named(u"menuGrid"_s, new QMenu(this))), m_title(new TCVTitle),
      m_searchLabel(Named(u"LabelPosHelper"_s, new QLabel(u"!!Nummer"_s))), m_note(Named(u"LabelNote"_s, new QLabel)),
      m_progress(Named(u"KitLight"_s, new TCVBiAutoProgress)),
      m_buttons(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))
{
    setObjectName(u"FormSimpleSelectSearchGrid"_s);
    Grid->SetMultiSelect(false);
    Grid->SetSortable();
    Grid->SetPopupMenu(MenuGrid);
    Grid->OnSelect = [this] { UpdateControls(); };
    Grid->OnActivate = [this](int) { Confirm(); };
    ButtonCancelSearch->setAutoDefault(false);
    m_searchLabel->setBuddy(EditSearch);
    m_note->setWordWrap(true);
    m_note->setAlignment(Qt::AlignCenter);
    // The note lies over the grid in the same cell, so clicks have to pass through it.
    m_note->setAttribute(Qt::WA_TransparentForMouseEvents);
    m_buttons->OnClickOk = [this] { Confirm(); };
    m_buttons->AddCustomButton(u"btnNew"_s, u"!!Neu"_s, [this] { MakeNewEntry(); });
    m_buttons->GetCustomButton(u"btnNew"_s)->hide();
    QMenu *copy = Grid->AddCopyMenu(*MenuGrid);
    m_copyRecords = new QAction(u"!!Ausgewählte Datensätze"_s, this);
    // In an empty menu value(0) is null, and insertAction then appends.
    copy->insertAction(copy->actions().value(0), m_copyRecords);
    connect(m_copyRecords, &QAction::triggered, this, Guarded([this] { OnCopyRecords(); }));

    auto *panel = Named(u"PanelMain"_s, new QWidget);
    auto *content = new QGridLayout(panel);
    content->setContentsMargins({});
    content->addWidget(m_searchLabel, 0, 0);
    content->addWidget(EditSearch, 0, 1);
    content->addWidget(ButtonCancelSearch, 0, 2);
    content->addWidget(new QLabel(u"!!Suchergebnis"_s), 1, 0, 1, 2);
    content->addWidget(m_progress, 1, 2);
    auto *result = new QGridLayout;
    result->addWidget(Grid, 0, 0);
    result->addWidget(m_note, 0, 0);
    content->addLayout(result, 2, 0, 1, 3);
    m_content = LayOutDialog(this, m_title, m_buttons);
    SetMainPanel(panel);
    PrepareLayout();
    ResizeToText(70, 30);
    EditSearch->setFocus();

    m_pause.setSingleShot(true);
    // Each change of the text starts these 600 ms anew, so only a break in typing leads to a
    // search.
    m_pause.setInterval(600);
    connect(&m_pause, &QTimer::timeout, this, Guarded([this] { SearchAfterPause(); }));
    connect(EditSearch, &QLineEdit::textChanged, this, Guarded([this] {
                StopSearch();
                ClearResults();
                m_pause.start();
            }));
    EditSearch->installEventFilter(this);
    connect(ButtonCancelSearch, &QPushButton::clicked, this, Guarded([this] { StopSearch(); }));
    AppLoop::AddIdleHandler(this, [this] { return FetchRows(); });
    // During this constructor UpdateControls is the one of this class, as the members of a derived
    // form don't exist yet.
    ShowSearching(false);
    ClearResults();
}

TFormSimpleSelectSearchGrid::~TFormSimpleSelectSearchGrid() = default;

void TFormSimpleSelectSearchGrid::EmbedInto(QWidget *parent)
{
    TVakForm::EmbedInto(parent);
    // Taken out of its parent again, the panel returns to the form's own layout. Confirm tells by
    // its place whether the form is embedded.
    if (!parent)
        m_content->addWidget(GetMainPanel());
}

void TFormSimpleSelectSearchGrid::SetColumns(const TStuecklistenFelder &columns)
{
    // The first column has to hold the value that identifies a row, for GetSelectedValue and the
    // search for m_wanted read column 0.
    m_columns = columns;
    ClearResults();
    Grid->SetColumns(GetColumnDescriptions(columns, GetViewerLanguage()));
}

void TFormSimpleSelectSearchGrid::SetFixedFilter(const QString &field, const QString &value)
{
    m_filterField = field;
    m_filterValue = value;
}

void TFormSimpleSelectSearchGrid::SetTitle(const QString &text)
{
    m_title->SetCaption(text);
    setWindowTitle(text);
    TranslateComponentProperties(m_title);
    TranslateComponentProperties(this);
}

void TFormSimpleSelectSearchGrid::SetSearchLabel(const QString &text)
{
    m_searchLabel->setText(text);
    TranslateComponentProperties(m_searchLabel);
}

// The handler gets the search text and puts the text to search for into its second argument; false
// means that nothing was made. An empty handler hides the button again.
void TFormSimpleSelectSearchGrid::SetNewEntryHandler(std::function<bool(const QString &, QString &)> handler)
{
    m_newEntry = std::move(handler);
    m_buttons->GetCustomButton(u"btnNew"_s)->setVisible(bool(m_newEntry));
}

QString TFormSimpleSelectSearchGrid::GetSelectedValue() const
{
    return GetCellValue(0, Grid->GetSelectedRow());
}

QString TFormSimpleSelectSearchGrid::GetCellValue(int column, int row) const
{
    return Grid->GetCellValue(column, row);
}

void TFormSimpleSelectSearchGrid::UpdateCurrentRow(const TVakRecord &record)
{
    if (!IsSelectionValid())
        return;
    const Cells cells = GetCells(record);
    Grid->SetRow(Grid->GetSelectedRow(), cells.texts, cells.values);
}

bool TFormSimpleSelectSearchGrid::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == EditSearch && event->type() == QEvent::KeyPress && Grid->RowCount() > 0 &&
        static_cast<QKeyEvent *>(event)->key() == Qt::Key_Down) {
        // Without a selection the row is negative and max makes it 0, the first row; a selected
        // row 3 stays selected.
        Grid->SelectRow(std::max(0, Grid->GetSelectedRow()));
        Grid->setFocus();
        return true;
    }
    const auto isEnter = [event] {
        const int key = static_cast<QKeyEvent *>(event)->key();
        return key == Qt::Key_Return || key == Qt::Key_Enter;
    };
    // The type must be checked before isEnter, which casts to a key event without looking.
    if (watched != EditSearch || event->type() != QEvent::KeyPress || !isEnter())
        return TVakForm::eventFilter(watched, event);
    // Whoever presses Enter while typing wants to see results, not to close the form.
    Guarded([this] { m_pause.isActive() ? SearchAfterPause() : Confirm(); })();
    return true;
}

void TFormSimpleSelectSearchGrid::DatabaseChanged()
{
    // StopSearch can leave the note that nothing was found, so ClearResults has to come after it.
    StopSearch();
    ClearResults();
}

QString TFormSimpleSelectSearchGrid::GetSearchText() const
{
    QString text = EditSearch->text().trimmed();
    if (OnPrepareSearchText)
        OnPrepareSearchText(text);
    return text;
}

void TFormSimpleSelectSearchGrid::ClearResults()
{
    Grid->Clear();
    ShowNote({});
    UpdateControls();
}

void TFormSimpleSelectSearchGrid::ShowNote(const QString &text)
{
    m_note->setText(text);
    m_note->setVisible(!text.isEmpty());
    TranslateComponentProperties(m_note);
}

void TFormSimpleSelectSearchGrid::ShowSearching(bool searching)
{
    ButtonCancelSearch->setVisible(searching);
    m_progress->SetEnableAnimation(searching);
    m_progress->setVisible(searching);
    // Comes last, because derived forms look at whether the cancel button is hidden.
    UpdateControls();
}

void TFormSimpleSelectSearchGrid::AddSearchButton(QPushButton *button)
{
    button->setAutoDefault(false);
    // This is the cell of ButtonCancelSearch, so the derived form must see to it that only one of
    // the two shows.
    static_cast<QGridLayout *>(GetMainPanel()->layout())->addWidget(button, 0, 2);
}

void TFormSimpleSelectSearchGrid::SearchAfterPause()
{
    m_pause.stop();
    StopSearch();
    ClearResults();
    // Counts what is left after trimming and OnPrepareSearchText. An empty text starts no search
    // and gets no note, even if MinSearchLength is 0; only a direct call of StartSearch searches
    // without text.
    const qsizetype length = GetSearchText().size();
    if (length > 0 && length >= MinSearchLength)
        StartSearch();
    else if (length > 0)
        ShowNote(u"!!Minimale Anzahl von Zeichen für Suche nicht erreicht"_s);
}

void TFormSimpleSelectSearchGrid::MakeNewEntry()
{
    QString text = EditSearch->text();
    if (!m_newEntry || !m_newEntry(text, text))
        return;
    EditSearch->setText(text); // mostly the same that has just been searched for
    // Needed for an unchanged text, for which textChanged isn't emitted. For a changed one it ends
    // the pause that has just begun, so there is no second search.
    SearchAfterPause();
    // Set only now, because stopping a search that was still running would have used it up.
    m_wanted = text;
}

void TFormSimpleSelectSearchGrid::SearchAgain()
{
    // Read first, since the new search empties the grid.
    const QString selected = GetSelectedValue();
    SearchAfterPause();
    m_wanted = selected;
}

void TFormSimpleSelectSearchGrid::StartSearch()
{
    StopSearch();
    ClearResults();
    const WaitCursor wait;
    ShowSearching(true);
    // If anything fails before the query is open, this takes the busy display away again. After
    // success m_query has a value and the display stays.
    const auto failed = qScopeGuard([this] { ShowSearching(m_query.has_value()); });
    UpdateMainFormNow();

    const QString text = GetSearchText();
    // "4711" is the same in upper and lower case, so it is compared without a function; "M8" goes
    // through upper.
    const bool hasLetters = UpperCaseText(text) != LowerCaseText(text);
    const QString function = hasLetters ? u"upper"_s : QString();
    const QStringList tableKey = GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(TableName);
    TSqlSelect search;
    search.SetMainTable(TableName);
    search.orderBy.AddOrderField(TableName, SearchField, omAscending);
    if (!text.isEmpty())
        search.where.AddFunctionCompare({}, function, TableName, SearchField, u"like"_s, function, text + u'*');
    m_searches = {{search}};
    // Rows without text have no place in pages.
    if (text.isEmpty() && !tableKey.contains(SearchField))
        m_searches[0].pageSize = std::numeric_limits<int>::max();
    if (!text.isEmpty())
        AddFurtherSearches(text, m_searches);
    for (Search &part : m_searches) {
        // Rows of a search with takeRow go to that function and not into the grid, so the filters
        // of the grid don't apply to it. EndPage restricts the searches that come of it.
        if (!part.takeRow)
            Restrict(part.select);
    }
    // Several searches can find the same record, and then the primary key tells what is already
    // shown. A single search needs no such check.
    m_rowKey = m_searches.size() > 1 ? tableKey : QStringList();
    m_rowsShown.clear();
    OpenPage();
}

void TFormSimpleSelectSearchGrid::Restrict(TSqlSelect &select)
{
    if (!m_filterField.isEmpty())
        select.where.AddValueCompare(u"and"_s, TableName, m_filterField, u"="_s, m_filterValue);
    AddSearchConditions(select.where);
}

void TFormSimpleSelectSearchGrid::OpenPage()
{
    const Search &search = m_searches.front();
    TSqlSelect page = search.select;
    page.Limit = search.pageSize;
    // Pages go by the last order field, whose value TakeRow keeps in lastText.
    const TSqlField &order = page.orderBy.GetField(page.orderBy.Count() - 1);
    // The comparison includes the last text, because more rows with it may follow. If a page ends
    // with "M8", the next one begins with the "M8" rows again, and TakeRow skips those it has
    // read.
    if (!search.lastText.isEmpty())
        page.where.AddValueCompare(u"and"_s, order.table, order.field, u">="_s, search.lastText);
    m_pageRows = 0;
    m_newRows = 0;
    m_query.emplace(GetDbs(), GetDbs().OpenSqlSelect(page));
}

void TFormSimpleSelectSearchGrid::EndPage()
{
    Search &search = m_searches.front();
    std::vector<Search> found;
    if (search.takeFound)
        found = search.takeFound();
    // With a page size of 100, 60 rows mean that this search is finished. 100 rows of which none
    // is new would bring the same page for ever, so the next one asks for 200.
    if (m_pageRows < search.pageSize)
        m_searches.erase(m_searches.begin());
    else if (m_newRows == 0) // more rows than a page have the same text
        search.pageSize *= 2;
    for (Search &part : found)
        Restrict(part.select);
    // Searches that were just found run before those still waiting.
    m_searches.insert(m_searches.begin(), found.begin(), found.end());
    if (m_searches.empty())
        StopSearch();
    else
        OpenPage();
}

void TFormSimpleSelectSearchGrid::StopSearch()
{
    // Without a running search only the display is reset; rows, note and selection stay as they
    // are.
    ShowSearching(false);
    if (!m_query)
        return;
    m_query.reset();
    // Sorting can move rows, so it comes before any row is selected by its number.
    Grid->SortAgain();
    // Counts for one search only; the next must not select this value again.
    const QString made = std::exchange(m_wanted, {});
    for (int row = 0; !made.isEmpty() && row < Grid->RowCount(); ++row) {
        if (GetCellValue(0, row) != made)
            continue;
        Grid->SelectRow(row);
        Grid->setFocus(); // so that Enter takes it
    }
    if (Grid->RowCount() == 1)
        Grid->SelectRow(0);
    if (Grid->RowCount() == 0)
        ShowNote(u"!!Die Suche ist abgeschlossen. Es liegen keine Ergebnisse vor."_s);
}

// One slice, short enough that nobody notices it while typing. It ends before the next page when there is something new
// to see. True while there are more rows.
bool TFormSimpleSelectSearchGrid::FetchRows()
{
    if (!m_query)
        return false;
    QElapsedTimer time;
    time.start();
    const int rows = Grid->RowCount();
    try {
        TVakRecord record;
        // TakeRow ends the query at MaxRows and EndPage after the last search, so m_query is
        // checked again before each access.
        while (m_query && time.elapsed() < 50) {
            if (!GetDbs().IsEof(*m_query)) {
                GetDbs().GetAbfrageRecord(*m_query, record);
                // The cursor moves on before TakeRow, which may close the query.
                GetDbs().NextRecord(*m_query);
                TakeRow(record);
            } else if (Grid->RowCount() > rows) {
                break;
            } else {
                EndPage();
            }
        }
    } catch (const std::exception &e) {
        StopSearch();
        // After an error the note of StopSearch that there are no results would be wrong.
        ShowNote({});
        ReportUnhandled(e);
    }
    UpdateControls();
    return m_query.has_value();
}

void TFormSimpleSelectSearchGrid::TakeRow(const TVakRecord &record)
{
    // Repeated rows count, too, for EndPage compares this with the page size. Only m_newRows
    // leaves them out.
    ++m_pageRows;
    Search &search = m_searches.front();
    const TSqlOrderByFieldList &order = search.select.orderBy;
    search.lastText = record.ValueOrEmpty(order.GetField(order.Count() - 1).field);
    const size_t row = qHash(record.Values());
    if (search.rowsRead.contains(row)) // at the end of the page before
        return;
    search.rowsRead.insert(row);
    ++m_newRows;
    if (search.takeRow) {
        search.takeRow(record);
        return;
    }
    bool accept = true;
    AcceptRecord(record, accept);
    // Without a row key the 0 is stored below but not looked at.
    const size_t key = m_rowKey.isEmpty() ? 0 : qHash(record.GetValues(m_rowKey, false));
    if (!accept || (!m_rowKey.isEmpty() && m_rowsShown.contains(key)))
        return;
    m_rowsShown.insert(key);
    AddRow(record);
    // Nothing may use the query after this.
    if (Grid->RowCount() >= MaxRows)
        StopSearch();
}

// Both lists have one entry for each column, in the same order: the stored value and the text
// shown for it. In a column with several languages the text is looked up in the database language.
TFormSimpleSelectSearchGrid::Cells TFormSimpleSelectSearchGrid::GetCells(const TVakRecord &record)
{
    Cells cells;
    for (int i = 0; i < m_columns.Count(); ++i) {
        const TStuecklistenFeld &column = m_columns.GetFeld(i);
        const QString value = record.ValueOrEmpty(column.GetFieldName());
        cells.values << value;
        if (column.multiLanguage)
            cells.texts << ShownAsText(GetDbs().GetFieldLanguageText(column.GetTableName(), column.GetFieldName(),
                                                                     GetDataBaseLanguage(), value, true));
        else
            cells.texts << FormatCellText(column.GetFieldName(), value);
    }
    return cells;
}

void TFormSimpleSelectSearchGrid::AddRow(const TVakRecord &record)
{
    // Derived forms also add rows after a search without results, and then its note must go.
    if (!m_note->isHidden())
        ShowNote({});
    const Cells cells = GetCells(record);
    Grid->AddRow(cells.texts, cells.values);
}

void TFormSimpleSelectSearchGrid::AcceptRecord(const TVakRecord &record, bool &accept)
{
    // The caller sets accept to true, so without a handler each record is taken.
    if (OnFilterRecord)
        OnFilterRecord(record, accept);
}

QString TFormSimpleSelectSearchGrid::FormatCellText(const QString &, const QString &value)
{
    return ShownAsText(value);
}

void TFormSimpleSelectSearchGrid::UpdateControls()
{
    m_buttons->GetButton(btOK)->setEnabled(IsSelectionValid());
    m_copyRecords->setVisible(bool(OnCopyRecords));
    // Copying needs just a row, while OK needs a valid selection.
    m_copyRecords->setEnabled(Grid->GetSelectedRow() >= 0);
}

void TFormSimpleSelectSearchGrid::Confirm()
{
    // Enter and a double click get here even while OK is disabled.
    if (!IsSelectionValid())
        return;
    // Embedded, the panel is no longer inside this form, so there is no dialog to close and
    // OnSelect is told instead.
    if (isAncestorOf(GetMainPanel()))
        accept();
    else if (OnSelect)
        OnSelect();
}
