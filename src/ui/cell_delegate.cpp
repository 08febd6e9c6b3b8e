/*
 * Draws and runs the cells of a tree or table view: texts with HTML snippets, links and pictures,
 * editors, check boxes, hints, keys and the report of the selection. Painting, size hints and link
 * lookup share one cache of laid out documents, keyed by the cell text. Mouse, key and focus
 * events arrive through the event filter, which passes them to the callbacks or leaves them to Qt.
 * An entry that the owner refuses is kept with its cell, and the editor opens again with it. The
 * functions at the end export rows as text or as an array.
 */
#include "ui/cell_delegate.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/user_places.h"
#include "ui/vak_form.h"

#include "base/html_snippets.h"
#include "base/translation.h"
#include "db/field_types.h"
#include "db/model/partslist_columns.h"
#include "imaging/draw_tools.h"

#include <QAbstractTextDocumentLayout>
#include <QScrollBar>
#include <QTextDocument>

namespace
{
// A view that is not a tree is taken for a table without a test, so other kinds of view must not
// be passed.
QHeaderView &HeaderOf(const QAbstractItemView &view)
{
    if (const auto *tree = qobject_cast<const QTreeView *>(&view))
        return *tree->header();
    return *static_cast<const QTableView &>(view).horizontalHeader();
}

// Gives model numbers of columns in the order they are seen. If the third of three columns was
// dragged to the front and the second is hidden, the result is 2, 0.
QList<int> ShownColumns(const QAbstractItemView &view)
{
    const QHeaderView &header = HeaderOf(view);
    QList<int> columns;
    for (int position = 0; position < header.count(); ++position) {
        if (!header.isSectionHidden(header.logicalIndex(position)))
            columns << header.logicalIndex(position);
    }
    return columns;
}

// The captions belong to the model, so they are read from and written to it. A vertical header, or
// one without a model, has nothing to visit. What the visitor leaves alone is not written back.
void VisitCaptions(QObject *component, const TextVisitor &visit)
{
    const auto *header = qobject_cast<QHeaderView *>(component);
    QAbstractItemModel *model = header->model();
    const int count = model && header->orientation() == Qt::Horizontal ? header->count() : 0;
    for (int section = 0; section < count; ++section) {
        const QString caption = model->headerData(section, Qt::Horizontal).toString();
        if (const auto changed = visit(u"section%1"_s.arg(section), caption))
            model->setHeaderData(section, Qt::Horizontal, *changed, Qt::DisplayRole);
    }
}

// Without its end it would be another one.
bool HasNumber(const QString &text)
{
    return std::ranges::any_of(text, [](QChar letter) { return letter.isDigit(); });
}

// Whether the text is more than encoded characters and line breaks.
bool IsRich(const QString &text)
{
    // Text with nothing but line breaks can be drawn by the style without a document.
    // "<html>a<br>b</html>" has three tags, all of them on the list, and is not rich; with "<b>"
    // in it, the loop stops there and it is.
    if (!IsHtmlSnippet(text))
        return false;
    for (qsizetype tag = text.indexOf(u'<'); tag >= 0; tag = text.indexOf(u'<', tag + 1)) {
        const QStringView rest = QStringView(text).mid(tag);
        if (!rest.startsWith("<html>"_L1) && !rest.startsWith("</html>"_L1) && !rest.startsWith("<br>"_L1))
            return true;
    }
    return false;
}

// Snippets can stand side by side, one inside another and next to plain text. Returns them as one document, with
// numbers for the sources of its pictures.
QString ToDocument(const QString &snippet, QStringList &sources)
{
    // The picture pattern ends at the closing quote of the source. The rest of the tag, with other
    // attributes and its bracket, is copied as part of the text that follows.
    static const QRegularExpression tags(u"<html>|</html>|<img src=\"([^\"]*)\""_s);
    QString html;
    // Counts the snippets that are open, since they may be nested. At 0 the text is plain and has
    // to be encoded, above 0 it is HTML and stays as it is. The html tags themselves are dropped,
    // so one document results.
    int depth = 0;
    qsizetype done = 0;
    const auto append = [&](qsizetype end) {
        const QString part = snippet.mid(done, end - done);
        html += depth > 0 ? part : HtmlEncodeText(part, true, true);
    };
    for (auto found = tags.globalMatch(snippet); found.hasNext();) {
        const QRegularExpressionMatch tag = found.next();
        append(tag.capturedStart());
        done = tag.capturedEnd();
        if (tag.capturedView() == "<html>"_L1) {
            ++depth;
        } else if (tag.capturedView() == "</html>"_L1) {
            --depth;
        } else {
            // The number is the place of the source in the list. A first picture "x" is written as
            // source "0", and sources begins with "x"; LinePictures finds the pixmap by the same
            // number.
            html += u"<img src=\"%1\""_s.arg(sources.size());
            sources << tag.captured(1);
        }
    }
    // What follows the last tag, or the whole text when there was no tag.
    append(snippet.size());
    return html;
}

// Draws the pictures of a document, by their numbers, in the middle of the letters: Qt would put them on the line,
// which moves the text down. What follows stands apart.
class LinePictures : public QObject, public QTextObjectInterface
{
    Q_OBJECT
    Q_INTERFACES(QTextObjectInterface)

public:
    // Belongs to the document and is deleted with it when the cache drops it. The handler replaces
    // the one of Qt for images in this layout.
    explicit LinePictures(QTextDocument *document) : QObject(document)
    {
        document->documentLayout()->registerHandler(QTextFormat::ImageObject, this);
    }

    // The height is that of the letters above the line, however high the picture is, so that a
    // line with pictures does not grow. Half a letter is added to the width as a gap: a picture 16
    // wide, with letters of 7, takes 19.5.
    QSizeF intrinsicSize(QTextDocument *document, int, const QTextFormat &format) override
    {
        const QFontMetricsF letters(document->defaultFont());
        return {Picture(format).deviceIndependentSize().width() + letters.averageCharWidth() / 2, letters.ascent()};
    }

    void drawObject(QPainter *painter, const QRectF &place, QTextDocument *document, int,
                    const QTextFormat &format) override
    {
        const QPixmap picture = Picture(format);
        // Negative for a picture higher than the letters, which then begins above the line:
        // letters of 15 and a picture of 21 give -3.
        const qreal above =
            (QFontMetricsF(document->defaultFont()).height() - picture.deviceIndependentSize().height()) / 2;
        painter->drawPixmap(place.topLeft() + QPointF(0, above), picture);
    }

    // In the order of the numbers in the document. A number without an entry gives an empty
    // pixmap.
    QList<QPixmap> Pictures;

private:
    QPixmap Picture(const QTextFormat &format) const { return Pictures.value(format.toImageFormat().name().toInt()); }
};

// While there is an editor, whatever else is clicked, called by its key or closed waits for what was entered, and does
// not happen when that is refused. Buttons need not take the focus for it.
class EditorLeft : public QObject
{
public:
    // A child of the editor, so it goes away with it and Qt takes the filter off. It watches the
    // whole application, since a click can land in any window.
    EditorLeft(QWidget *editor, std::function<bool()> end) : QObject(editor), m_editor(*editor), m_end(std::move(end))
    {
        qApp->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (!IsLeaving(*watched, *event))
            return false;
        // Ending the editing runs code of the owner, which may delete the widget that was clicked.
        // In that case the event must not be delivered any more.
        const QPointer<QObject> target = watched;
        if (m_end() && target)
            return false;
        event->ignore(); // the window stays open
        return true;
    }

private:
    bool IsLeaving(const QObject &target, const QEvent &event) const
    {
        const QWidget *modal = QApplication::activeModalWidget();
        if (QApplication::activePopupWidget() || (modal && modal != m_editor.window())) // its own list or dialog
            return false;
        // Closing counts for the window that holds the editor, and other windows may close freely.
        if (event.type() == QEvent::Close)
            return &target == m_editor.window();
        // Qt sends a press to the native window before the widget. Counting that one as well would
        // end the editing even for clicks into the editor.
        const bool isClick = event.type() == QEvent::MouseButtonPress && target.isWidgetType();
        // Scrolling does not leave the editor, so scroll bars are let through.
        if ((!isClick && event.type() != QEvent::Shortcut) || qobject_cast<const QScrollBar *>(&target))
            return false;
        // Climbs from the target to its parents. Meeting the editor means that the target lies in
        // it; running out of parents means that it lies outside.
        const QObject *part = &target;
        while (part && part != &m_editor)
            part = part->parent();
        return !part;
    }

    const QWidget &m_editor;
    const std::function<bool()> m_end;
};
} // namespace

// Half a line of air is added to the text: a font height of 15 gives 22.5, rounded to 23.
int CalcGridRowHeight(const QFont &font)
{
    return qRound(QFontMetrics(font).height() * 1.5);
}

// Hidden columns are kept in the list, because ShowColumns takes the place in it as the number of
// the section.
QList<TListViewColDesc> GetColumnDescriptions(const TStuecklistenFelder &columns, const QString &language)
{
    QList<TListViewColDesc> descriptions;
    for (int i = 0; i < columns.Count(); ++i) {
        const TStuecklistenFeld &column = columns.GetFeld(i);
        descriptions << TListViewColDesc{column.Text.GetTextWithFallback(language), column.Breite, Qt::AlignLeft,
                                         column.Visible, column.GetName()};
    }
    return descriptions;
}

// The view must have its model by now. The connections below go to its present model and selection
// model, and a model set later would bring a selection model they do not know. The cache holds up
// to 500 documents, as each is entered with the cost 1.
CellDelegate::CellDelegate(QAbstractItemView *view)
    : QStyledItemDelegate(view), m_view(view), m_isTree(qobject_cast<QTreeView *>(view)), m_documents(500)
{
    // Runs for the first delegate and not again, so that the captions of headers are registered
    // once for the whole program.
    [[maybe_unused]] static const bool translated = [] {
        AddComponentTexts(QHeaderView::staticMetaObject, VisitCaptions);
        return true;
    }();
    // Before the view learns of it: the editor loses the focus when the view closes it, which must not count as
    // leaving.
    connect(this, &QAbstractItemDelegate::closeEditor, this, &CellDelegate::EditorClosed);
    view->setItemDelegate(this);
    // Keys and focus go to the view, but the mouse goes to its viewport, so both are watched.
    // Tracking sends moves without a pressed button, which the cursor over links needs.
    view->installEventFilter(this);
    view->viewport()->installEventFilter(this);
    view->viewport()->setMouseTracking(true);
    // A new current cell or a reset model counts only if the row is another one. A changed
    // selection is reported in any case.
    const auto selectionMoved = [this] { ReportSelection(false); };
    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] { ReportSelection(true); });
    connect(view->selectionModel(), &QItemSelectionModel::currentChanged, this, selectionMoved);
    connect(view->model(), &QAbstractItemModel::modelReset, this, selectionMoved);
    connect(view, &QAbstractItemView::doubleClicked, this, [this](const QModelIndex &index) {
        const QStyleOptionViewItem option = OptionOf(index);
        // Two quick clicks on a check box are two ticks and no activation. The place of the click
        // comes from the event filter, which sees the event before the view sends this signal.
        const bool onBox =
            option.features & QStyleOptionViewItem::HasCheckIndicator &&
            m_view->style()->subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &option, m_view).contains(m_clicked);
        if (!OnActivate || onBox)
            return;
        if (!m_view->selectionModel()->isSelected(index)) // a click with Ctrl has taken it out
            SelectRowOf(index);
        Guarded([&] { OnActivate(index); })();
    });
}

CellDelegate::~CellDelegate() = default;

// Takes the current cell when it is selected, and otherwise the selection if it is a single row.
// With several rows selected and the current one not among them, the result is invalid.
QModelIndex CellDelegate::SelectedIndex() const
{
    const QItemSelectionModel *selection = m_view->selectionModel();
    const QModelIndex current = m_view->currentIndex();
    if (selection->isSelected(current))
        return current;
    // While the selection moves, the current cell follows it.
    const QItemSelection ranges = selection->selection();
    if (ranges.size() != 1 || ranges.first().height() != 1)
        return {};
    return ranges.first().topLeft();
}

void CellDelegate::SelectRowOf(const QModelIndex &index)
{
    const QList<int> columns = ShownColumns(*m_view);
    if (!index.isValid() || columns.isEmpty())
        return;
    // A hidden cell cannot be scrolled to or seen as current, so the first shown column of the row
    // takes its place.
    const QModelIndex cell = columns.contains(index.column()) ? index : index.siblingAtColumn(columns.first());
    ReportAgain(cell);
    m_view->selectionModel()->setCurrentIndex(cell, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    m_view->scrollTo(cell);
}

// Widths are given in letters: 10 with letters of 7 pixels makes a section of 70. The model must
// already have the columns, as the place in the list is the section number.
void CellDelegate::ShowColumns(const QList<TListViewColDesc> &columns)
{
    QHeaderView &header = HeaderOf(*m_view);
    const int letter = GetFontCharWidth(m_view->font());
    for (int i = 0; i < columns.size(); ++i) {
        header.resizeSection(i, columns[i].width * letter);
        header.setSectionHidden(i, !columns[i].visible);
    }
    // Goes through VisitCaptions, which the constructor has registered.
    TranslateComponentProperties(&header);
    // Made at the first call and kept, so later calls only give it the new names.
    if (!m_widths)
        m_widths = new ColumnWidths(header);
    QStringList names;
    // A column without a name goes by its caption if that is a text for translation. It is taken
    // from the description, before translation, and so does not depend on the language.
    for (const TListViewColDesc &column : columns)
        names << (column.name.isEmpty() && column.caption.startsWith("!!"_L1) ? column.caption : column.name);
    m_widths->SetNames(m_view->objectName(), names);
}

void CellDelegate::RestoreWidths()
{
    if (m_widths)
        m_widths->Restore();
}

void CellDelegate::ReportSelection(bool always)
{
    const QModelIndex selected = SelectedIndex();
    // The new state is stored before the callback is looked at, so it is right even when nobody
    // listens. The old index is persistent: if rows are inserted above, it moves along and still
    // counts as the same row.
    const QPersistentModelIndex reported = std::exchange(m_reported, selected);
    // An index whose row was deleted becomes invalid, just like no selection. The flag remembers
    // that there was one, so that its loss is reported.
    const bool hadSelection = std::exchange(m_hadSelection, selected.isValid());
    // The column is not compared, so moving within a row is no new choice. The parent is, because
    // rows of a tree are counted anew under each one.
    const bool sameRow = hadSelection == selected.isValid() && reported.row() == selected.row() &&
                         reported.parent() == selected.parent();
    if (!OnSelect || (!always && sameRow))
        return;
    m_hasFailed = false;
    // Called from signals of Qt, through which no exception may pass. The failure is reported here
    // and remembered for ReportAgain.
    try {
        OnSelect();
    } catch (const std::exception &e) {
        m_hasFailed = true;
        ReportUnhandled(e);
    }
}

// What could not be shown, as when the server was away, is chosen once more.
void CellDelegate::ReportAgain(const QModelIndex &chosen)
{
    // The row is still selected, so choosing it again changes nothing for Qt and brings no signal.
    // The report has to be made by hand.
    if (m_hasFailed && m_view->selectionModel()->isSelected(chosen))
        ReportSelection(true);
}

// Ends the editing for a caller who wants to know of a refusal. Committing leads to setModelData,
// which stores the exception while m_isEnding is set; it is thrown from here once the editor is
// closed. Without an editor nothing happens.
void CellDelegate::EndEditing()
{
    if (!m_editor)
        return;
    m_isEnding = true;
    Q_EMIT commitData(m_editor);
    m_isEnding = false;
    Q_EMIT closeEditor(m_editor);
    // Emptied before it is thrown, or the next call would throw the same refusal again.
    if (m_refusal)
        std::rethrow_exception(std::exchange(m_refusal, nullptr));
}

void CellDelegate::EditorClosed(const QWidget *editor)
{
    // Cleared before anything else, so that losing the focus during the closing is not taken for
    // leaving the editor.
    m_editor = nullptr;
    // A message about what was entered has taken the keys from the editor. The view gives them on only when the editor
    // has them, and what is typed next would go nowhere.
    const QWidget *focus = m_view->window()->focusWidget();
    if (focus && (focus == editor || editor->isAncestorOf(focus)))
        m_view->setFocus();
    if (!m_refusedCell.isValid())
        return;
    // When the view has forgotten this editor.
    QMetaObject::invokeMethod(
        m_view,
        [this] {
            // Checked when the queued call runs, since the view may have been hidden or another
            // editor opened in the meantime.
            if (m_view->isVisible() && !m_editor) {
                m_view->setCurrentIndex(m_refusedCell);
                // Opening the editor calls setEditorData, which fills in the refused text while
                // m_refusedCell still names this cell. That is why the cell is forgotten
                // afterwards.
                m_view->edit(m_refusedCell);
            }
            m_refusedCell = QPersistentModelIndex();
        },
        Qt::QueuedConnection);
}

// Also for cells that are not being painted.
QStyleOptionViewItem CellDelegate::OptionOf(const QModelIndex &index) const
{
    // Builds what the view would pass to paint. Links and boxes are then looked for where they are
    // drawn.
    QStyleOptionViewItem option;
    option.initFrom(m_view);
    option.widget = m_view;
    option.font = m_view->font();
    option.rect = m_view->visualRect(index);
    option.showDecorationSelected = true;
    // A view without an icon size of its own uses the small icons of the style.
    const int iconSize = m_view->style()->pixelMetric(QStyle::PM_SmallIconSize, nullptr, m_view);
    option.decorationSize = m_view->iconSize().isValid() ? m_view->iconSize() : QSize(iconSize, iconSize);
    initStyleOption(&option, index);
    return option;
}

void CellDelegate::initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    // A box that cannot be ticked is drawn disabled, and its cell with it.
    if (option->features & QStyleOptionViewItem::HasCheckIndicator && !(index.flags() & Qt::ItemIsUserCheckable))
        option->state &= ~QStyle::State_Enabled;
    if (option->state & QStyle::State_HasFocus && !m_isTree && index.flags() & Qt::ItemIsEditable) {
        option->state &= ~QStyle::State_Selected; // what is typed goes there
        option->backgroundBrush = option->palette.base();
    }
    // The changed font also reaches Document, where it does not match the cached one, so a rich
    // cell gets a new layout while the mouse is over it.
    if (m_isTree && option->state & QStyle::State_MouseOver && index.column() == 0)
        option->font.setUnderline(true);
}

// Rich text is passed on with its tags, because paint needs them to choose the document. Other
// text is made plain here, which is what the style draws.
QString CellDelegate::displayText(const QVariant &value, const QLocale &locale) const
{
    QString text = value.toString();
    if (IsRich(text))
        return text;
    text = HtmlSnippetToText(text, false);
    // Lists run from left to right. Without these marks a size in the text would stand on its wrong side.
    if (text.isRightToLeft())
        text = QChar(0x2067) + text + QChar(0x2069);
    // The style breaks lines at this separator, and paint can turn it back into a blank. "a", CR,
    // LF, "b" becomes "a", separator, "b".
    return text.contains(u'\n') ? text.remove(u'\r').replace(u'\n', QChar::LineSeparator) : text;
}

// The callback of the owner decides alone if there is one. Otherwise a picture known by name wins
// over a coded value, for which the view has to lie in a form; without a form the name is tried
// all the same.
TPicture CellDelegate::Picture(const QString &source) const
{
    if (OnPicture)
        return OnPicture(source);
    if (!NamedPictureExists(source)) {
        if (const TVakForm *form = TVakForm::FindForm(m_view))
            return form->GetVisObject().GetCodedValuePicture(source);
    }
    return GetNamedPicture(source);
}

// The cache owns the document, and a later call may delete it to make room, so the reference must
// not be kept. Cells with the same text share one document, which is why PlaceDocument sets the
// width anew for the cell at hand.
QTextDocument &CellDelegate::Document(const QStyleOptionViewItem &option) const
{
    QTextDocument *document = m_documents.object(option.text);
    // The key is the text alone, so the font has to be compared. On a difference a new document
    // replaces the old one in the cache.
    if (document && document->defaultFont() == option.font)
        return *document;
    document = new QTextDocument;
    document->setDocumentMargin(0);
    document->setDefaultFont(option.font);
    QTextOption lines;
    lines.setWrapMode(QTextOption::NoWrap);
    document->setDefaultTextOption(lines);
    QStringList sources;
    const QString html = ToDocument(option.text, sources);
    const int maxHeight = std::max(option.fontMetrics.height(), option.decorationSize.height());
    auto *pictures = new LinePictures(document);
    for (const QString &source : sources) {
        TPicture picture;
        // One picture that cannot be had is replaced by a sign for the error, and the rest of the
        // cell is still shown.
        try {
            picture = Picture(source);
        } catch (const std::exception &) {
            picture = GetNamedPicture(u"ImgError"_s);
        }
        // Bounded by the height alone: with 16 allowed, a picture of 48 x 32 becomes 24 x 16.
        // Smaller pictures are not enlarged.
        if (picture.Height() > maxHeight)
            picture = TPicture(picture.Icon(), picture.Size().scaled(QWIDGETSIZE_MAX, maxHeight, Qt::KeepAspectRatio));
        pictures->Pictures << picture.Pixmap(m_view->devicePixelRatioF());
    }
    // The pictures must be in the handler by now, because the layout asks it for their sizes.
    document->setHtml(html);
    m_documents.insert(option.text, document);
    return *document;
}

// Lays the text out in its cell. Returns where it begins.
QPointF CellDelegate::PlaceDocument(QTextDocument &document, QStyleOptionViewItem option) const
{
    // The option is a copy, so the caller keeps its text. paint and LinkAt both take the place
    // from here, and so a link is found where it was drawn.
    option.text.clear();
    const int margin = m_view->style()->pixelMetric(QStyle::PM_FocusFrameHMargin, &option, m_view) + 1;
    const QRect rect =
        m_view->style()->subElementRect(QStyle::SE_ItemViewItemText, &option, m_view).adjusted(margin, 0, -margin, 0);
    // Setting the width lays the document out again, which is spared when it fits already.
    if (document.textWidth() != rect.width())
        document.setTextWidth(rect.width());
    // In the middle of the cell, but not above its top: a text of 20 in a cell of 30 starts 5
    // lower, and one of 40 starts at the top and loses its end.
    return {qreal(rect.x()), rect.y() + std::max(0.0, (rect.height() - document.size().height()) / 2)};
}

// Without room for a few letters nothing but dots would be left of a word.
void CellDelegate::CutShortText(QStyleOptionViewItem &cell) const
{
    // A number keeps its dots however narrow the cell is, since they show that digits are missing.
    if (HasNumber(cell.text))
        return;
    constexpr int fewLetters = 3;
    const int margin = m_view->style()->pixelMetric(QStyle::PM_FocusFrameHMargin, &cell, m_view) + 1;
    const int width = m_view->style()->subElementRect(QStyle::SE_ItemViewItemText, &cell, m_view).width() - 2 * margin;
    // With letters of 7 and dots of 10 pixels, the limit is 3 * 7 + 10 = 31. Below it the text is
    // cut off without dots, and a few letters remain to be seen.
    if (width < fewLetters * cell.fontMetrics.averageCharWidth() + cell.fontMetrics.horizontalAdvance(u'\u2026'))
        cell.textElideMode = Qt::ElideNone;
}

void CellDelegate::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    if (!IsRich(cell.text)) {
        // A row too low for two lines shows the text in one, with blanks for the breaks.
        if (cell.rect.height() < 2 * cell.fontMetrics.height())
            cell.text.replace(QChar::LineSeparator, u' ');
        CutShortText(cell);
        m_view->style()->drawControl(QStyle::CE_ItemViewItem, &cell, painter, m_view);
        return;
    }
    QTextDocument &document = Document(cell);
    const QPointF start = PlaceDocument(document, cell);
    // Must come after Document, which needs the text. Now the style draws the background, box,
    // icon and focus, and the text follows on top.
    cell.text.clear();
    m_view->style()->drawControl(QStyle::CE_ItemViewItem, &cell, painter, m_view);

    // Disabled goes before inactive, so a disabled cell looks the same in a window without the
    // focus.
    const auto group = !(cell.state & QStyle::State_Enabled)  ? QPalette::Disabled
                       : !(cell.state & QStyle::State_Active) ? QPalette::Inactive
                                                              : QPalette::Normal;
    QAbstractTextDocumentLayout::PaintContext context;
    context.palette.setColor(QPalette::Text, cell.palette.color(group, QPalette::Text));
    if (cell.state & QStyle::State_Selected) {
        // Links and coloured texts could not be read on the colour of the selection.
        QAbstractTextDocumentLayout::Selection all;
        all.cursor = QTextCursor(&document);
        all.cursor.select(QTextCursor::Document);
        all.format.setForeground(cell.palette.brush(group, QPalette::HighlightedText));
        context.selections << all;
    }
    painter->save();
    // The document does not wrap and may be wider than its cell. Without the clip it would run
    // into the next one.
    painter->setClipRect(cell.rect, Qt::IntersectClip);
    // Stays empty as long as the document fits, which sends it to the normal drawing below.
    const QString text = document.idealWidth() > document.textWidth() ? document.toPlainText() : QString();
    // Pictures and several lines cannot be shortened as one string. They are drawn as a document
    // and clipped.
    const bool isLine = !text.contains(QChar::ObjectReplacementCharacter) && !text.contains(u'\n');
    if (isLine && HasNumber(text)) {
        const bool isSelected = cell.state & QStyle::State_Selected;
        painter->setFont(cell.font);
        painter->setPen(cell.palette.color(group, isSelected ? QPalette::HighlightedText : QPalette::Text));
        // The point for drawText lies on the base line, while start is the top of the text, hence
        // the ascent. Formats within the text are given up here in favour of the dots.
        painter->drawText(start + QPointF(0, cell.fontMetrics.ascent()),
                          cell.fontMetrics.elidedText(text, Qt::ElideRight, int(document.textWidth())));
    } else {
        painter->translate(start);
        document.documentLayout()->draw(painter, context);
    }
    painter->restore();
}

QSize CellDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    // The base class prepares the option itself, so it gets the one that came in and not the
    // prepared copy.
    if (!IsRich(cell.text))
        return QStyledItemDelegate::sizeHint(option, index);
    QTextDocument &document = Document(cell);
    // Without a width the document takes as much as it needs. PlaceDocument sets the width of the
    // cell again before it is drawn.
    document.setTextWidth(-1);
    const QSize text = document.size().toSize();
    // One letter stands for the text, so that the style adds up box, icon and margins. If that
    // gives 20 x 18 and the document is 100 x 30, the hint is 120 x 30; the letter itself remains
    // as a little spare room.
    cell.text = u"A"_s;
    const QSize letter = m_view->style()->sizeFromContents(QStyle::CT_ItemViewItem, &cell, {}, m_view);
    return {letter.width() + text.width(), std::max(letter.height(), text.height())};
}

// Takes a point of the viewport and gives an empty text where no link is. Plain cells are sorted
// out first, without a document being made for them.
QString CellDelegate::LinkAt(const QPoint &point) const
{
    const QModelIndex index = m_view->indexAt(point);
    if (!index.isValid() || !IsRich(index.data().toString()))
        return {};
    const QStyleOptionViewItem option = OptionOf(index);
    QTextDocument &document = Document(option);
    const QPointF start = PlaceDocument(document, option);
    return document.documentLayout()->anchorAt(point - start);
}

bool CellDelegate::helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                             const QModelIndex &index)
{
    if (event->type() != QEvent::ToolTip || !index.isValid())
        return QStyledItemDelegate::helpEvent(event, view, option, index);
    // The callback comes first, then the hint of the model, and last the text of the cell if it
    // does not fit. When the callback fails, the hint stays empty and the others have their turn.
    QString hint;
    if (OnHint)
        Guarded([&] { hint = OnHint(index, LinkAt(event->pos())); })();
    if (hint.isEmpty())
        hint = index.data(Qt::ToolTipRole).toString();
    const QRect cell = m_view->visualRect(index);
    if (hint.isEmpty()) {
        const QSize needed = sizeHint(option, index);
        // The part scrolled out of view counts as missing too, so a cell at the edge also shows
        // its whole text.
        const QRect visible = cell.intersected(m_view->viewport()->rect());
        if (needed.width() > visible.width() || needed.height() > visible.height())
            hint = HtmlSnippetToText(index.data().toString(), false);
        if (!hint.isEmpty())
            hint = "<p>"_L1 + HtmlEncodeText(hint, false, true) + "</p>"_L1; // long lines are wrapped
    }
    // An empty hint takes away one that is still shown from the cell before.
    QToolTip::showText(event->globalPos(), hint, m_view->viewport(), cell);
    return true;
}

QWidget *CellDelegate::createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const
{
    QWidget *editor = nullptr;
    if (OnCreateEditor)
        Guarded([&] { editor = OnCreateEditor(parent, index); })();
    // No editor means that the cell is not edited, and nothing is remembered about it.
    if (!editor)
        return nullptr;
    editor->setAutoFillBackground(true);
    // Editors of several parts hand the focus on; leaving the part leaves the editor.
    if (QWidget *part = editor->focusProxy())
        part->installEventFilter(const_cast<CellDelegate *>(this));
    // From here on the event filter treats keys and focus as those of an editor.
    m_editor = editor;
    new EditorLeft(editor, [this, editor] {
        auto &delegate = const_cast<CellDelegate &>(*this);
        // The editor may have been closed already, and then there is nothing left to commit. The
        // answer tells EditorLeft whether the click or key may go on.
        if (m_editor == editor) {
            Q_EMIT delegate.commitData(editor);
            Q_EMIT delegate.closeEditor(editor);
        }
        return !HasRefused();
    });
    // Queued, because the view fills and shows the editor after this method has returned. If the
    // editor is gone by then, Qt drops the call.
    if (auto *special = dynamic_cast<TCVTreeInplaceEditor *>(editor))
        QMetaObject::invokeMethod(editor, Guarded([special] { special->EditorShown(); }), Qt::QueuedConnection);
    return editor;
}

void CellDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    // After a refusal people find what they typed and not the old value of the cell.
    const QString text = index == m_refusedCell ? m_refusedText : HtmlSnippetToText(index.data().toString(), false);
    if (auto *special = dynamic_cast<TCVTreeInplaceEditor *>(editor))
        Guarded([&] { special->StartEdit(text); })();
    else
        editor->metaObject()->userProperty().write(editor, text);
}

// With the mouse, which gives the focus to the button before.
static bool IsCancelling()
{
    // Looks at the focus, which the button has by the time the editor is left.
    const QWidget *focus = QApplication::focusWidget();
    const auto *panel = FindParentOfClass<TCVButtonPanel>(focus);
    return panel && (focus == panel->GetButton(btAbbrechen) || focus == panel->GetButton(btEnde));
}

void CellDelegate::setModelData(QWidget *editor, QAbstractItemModel *, const QModelIndex &index) const
{
    Guarded([&] {
        auto *special = dynamic_cast<TCVTreeInplaceEditor *>(editor);
        // A special editor hands over its own result; of others the user property is read, as the
        // text of a line edit.
        const QString text =
            special ? special->EndEdit() : editor->metaObject()->userProperty().read(editor).toString();
        // Leaving an ordinary editor without a change is no edit. A special editor is reported
        // even when its text is the same.
        if (!OnEdit || (!special && text == HtmlSnippetToText(index.data().toString(), false)))
            return;
        // The callback may load the view again or move rows, and a plain index could then point to
        // another cell.
        const QPersistentModelIndex cell = index;
        try {
            OnEdit(index, text);
        } catch (const std::exception &) {
            // Whoever presses one of these buttons gives the entry up, so there is no message and
            // the editor does not come back.
            if (IsCancelling())
                return;
            // Special editors are not opened again, which the invalid cell tells EditorClosed.
            m_refusedCell = special ? QPersistentModelIndex() : cell;
            m_refusedText = text;
            // Normally the exception goes to Guarded around this block. While EndEditing runs, it
            // is stored for its caller instead, since it could not pass through the signal.
            if (!m_isEnding)
                throw;
            m_refusal = std::current_exception();
        }
    })();
}

bool CellDelegate::editorEvent(QEvent *event, QAbstractItemModel *model, const QStyleOptionViewItem &option,
                               const QModelIndex &index)
{
    const bool isKey = event->type() == QEvent::KeyPress;
    const bool isClick = event->type() == QEvent::MouseButtonRelease;
    // Ticking and the callbacks can change the model, so the cell is kept persistent until they
    // are done.
    const QPersistentModelIndex cell = index;
    // In a tree with extended selection, a right click on a box ticks it as well. The base class
    // reacts to the left button alone, so it gets a copy of the event with that button.
    if (isClick && m_isTree && m_view->selectionMode() == QAbstractItemView::ExtendedSelection &&
        static_cast<QMouseEvent *>(event)->button() == Qt::RightButton) {
        const auto &click = *static_cast<QMouseEvent *>(event);
        QMouseEvent left(click.type(), click.position(), click.globalPosition(), Qt::LeftButton, Qt::NoButton,
                         click.modifiers());
        if (QStyledItemDelegate::editorEvent(&left, model, option, index) && OnCheck)
            Guarded([&] { OnCheck(cell); })();
        // The right click is left to the view even when it has ticked the box.
        return false;
    }
    if (QStyledItemDelegate::editorEvent(event, model, option, index)) {
        // The base class also claims the press on a box, without changing it. Keys and releases
        // are the events that tick.
        if (OnCheck && (isKey || isClick))
            Guarded([&] { OnCheck(cell); })();
        // The callback may have changed other boxes, as those of parents and children, so the
        // whole view is painted again.
        m_view->viewport()->update();
        return true;
    }
    if (!isClick || !OnLink || static_cast<QMouseEvent *>(event)->button() != Qt::LeftButton)
        return false;
    // Reached when the click has hit no box. A click beside a link is handed back to the view.
    const QString link = LinkAt(static_cast<QMouseEvent *>(event)->pos());
    if (link.isEmpty())
        return false;
    Guarded([&] { OnLink(cell, link); })();
    return true;
}

// The first cell that is selected with the current one, and for which the condition holds.
template <typename Condition>
QModelIndex CellDelegate::FindCell(const QModelIndex &current, Condition condition) const
{
    const bool wholeRow = m_view->selectionBehavior() == QAbstractItemView::SelectRows;
    const int count = current.model()->columnCount(current.parent());
    // Begins with the current cell and goes round the row: with four columns and the current one
    // 2, the order is 2, 3, 0, 1. When single cells are selected, only the current one is tried.
    for (int i = 0; i < (wholeRow ? count : 1); ++i) {
        const QModelIndex cell = current.siblingAtColumn((current.column() + i) % count);
        if (condition(cell))
            return cell;
    }
    return {};
}

// True means that the key has been used up, and false leaves it to the view.
bool CellDelegate::PressKey(QKeyEvent &event)
{
    if (event.matches(QKeySequence::Copy)) {
        const bool wholeRows = m_view->selectionBehavior() == QAbstractItemView::SelectRows;
        QString text = wholeRows ? GetGridText(*m_view, {.onlySelected = true})
                                 : HtmlSnippetToText(SelectedIndex().data().toString(), false);
        // The line end after the last row is taken off, so that pasting adds no empty line.
        CopyTextToClipboard(text.endsWith("\r\n"_L1) ? text.chopped(2) : text);
        return true;
    }
    const bool goesToEnd = event.key() == Qt::Key_Home || event.key() == Qt::Key_End;
    if (goesToEnd && event.modifiers() & Qt::ControlModifier) { // which alone would move without selecting
        QKeyEvent plain(event.type(), event.key(), event.modifiers() & ~Qt::ControlModifier);
        // The new event comes through the filter to this method again. It has no Ctrl any more, so
        // it falls through to the view and does not go round in circles.
        QCoreApplication::sendEvent(m_view, &plain);
        return true;
    }
    const QModelIndex current = SelectedIndex();
    const bool isEnter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
    // The number pad sets a modifier of its own, which must not keep its Enter from working.
    if (!current.isValid() || event.modifiers() & ~Qt::KeypadModifier || (!isEnter && event.key() != Qt::Key_Space))
        return false;

    // The callback says whether it has done something. If not, or if it has failed, Enter can
    // still follow a link in the row.
    if (isEnter && OnActivate) {
        bool done = false;
        Guarded([&] { done = OnActivate(current); })();
        if (done)
            return true;
    }
    if (!isEnter) {
        // Space ticks the first box of the row that can be ticked, wherever the current cell is.
        // Without such a box it follows a link, as Enter does.
        const QModelIndex box = FindCell(current, [](const QModelIndex &cell) {
            return cell.data(Qt::CheckStateRole).isValid() && cell.flags() & Qt::ItemIsUserCheckable;
        });
        // Takes the same way as a click, so that OnCheck is called and the view painted again.
        if (box.isValid())
            return editorEvent(&event, m_view->model(), OptionOf(box), box);
    }
    static const QRegularExpression target(u"<a href=\"([^\"]*)\""_s);
    // Gives the first link of a cell, so further ones can be reached by mouse but not by key.
    const auto linkOf = [](const QModelIndex &cell) { return target.match(cell.data().toString()).captured(1); };
    const QModelIndex cell = FindCell(current, [&](const QModelIndex &cell) { return !linkOf(cell).isEmpty(); });
    if (!OnLink || !cell.isValid())
        return false;
    Guarded([&] { OnLink(cell, linkOf(cell)); })();
    return true;
}

bool CellDelegate::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::ContextMenu && PopupMenu && (watched == m_view || watched == m_view->viewport())) {
        const auto &request = *static_cast<QContextMenuEvent *>(event);
        // By key the menu opens under the current row, as the mouse may be anywhere. By mouse it
        // opens where the click was, if that was in the viewport; elsewhere on the view the event
        // goes on.
        const bool byKey = request.reason() == QContextMenuEvent::Keyboard;
        const QPoint row = m_view->visualRect(m_view->currentIndex()).bottomLeft();
        if (byKey || watched == m_view->viewport())
            PopupMenu->popup(byKey ? m_view->viewport()->mapToGlobal(row) : request.globalPos());
        return byKey || watched == m_view->viewport();
    }
    if (watched == m_view->viewport()) {
        // A click on a row that is still selected gives a failed display another try.
        if (event->type() == QEvent::MouseButtonPress)
            ReportAgain(m_view->indexAt(static_cast<QMouseEvent *>(event)->pos()));
        // Kept for the handler of doubleClicked, whose signal names the cell but not the place.
        if (event->type() == QEvent::MouseButtonDblClick)
            m_clicked = static_cast<QMouseEvent *>(event)->pos();
        if (event->type() == QEvent::MouseMove && OnLink) {
            const bool onLink = !LinkAt(static_cast<QMouseEvent *>(event)->pos()).isEmpty();
            m_view->viewport()->setCursor(onLink ? Qt::PointingHandCursor : Qt::ArrowCursor);
        }
        // The viewport still gets the event, since these steps only look at it.
        return false;
    }
    if (watched == m_view) {
        if (event->type() == QEvent::KeyPress) {
            auto &press = *static_cast<QKeyEvent *>(event);
            // The editor hands on what it leaves. Enter ends the editing, and not the dialog too.
            const bool isEnter = press.key() == Qt::Key_Return || press.key() == Qt::Key_Enter;
            return m_editor ? isEnter : PressKey(press);
        }
        if (event->type() == QEvent::PaletteChange)
            m_documents.clear(); // links and pictures have its colours
        if (event->type() == QEvent::FocusIn) {
            // Whoever comes with the keyboard sees at once where they are.
            const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
            const bool byKey =
                reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason || reason == Qt::ShortcutFocusReason;
            const QModelIndex current = m_view->currentIndex();
            if (byKey && !SelectedIndex().isValid())
                SelectRowOf(current.isValid() ? current : m_view->model()->index(0, 0));
        }
        return false;
    }
    // What arrives below comes from the editor or from the part of it that has the focus. Once the
    // editing is over, neither concerns the delegate.
    if (!m_editor)
        return false;
    if (event->type() == QEvent::FocusOut) {
        // A dialog that the editor opened gives the focus back.
        const QWidget *modal = QApplication::activeModalWidget();
        if (modal && modal != m_editor->window())
            return false;
        // The base class is given the editor even if a part of it lost the focus, because the view
        // knows the editor alone.
        return QStyledItemDelegate::eventFilter(m_editor, event);
    }
    const bool isTab = event->type() == QEvent::KeyPress && (static_cast<QKeyEvent *>(event)->key() == Qt::Key_Tab ||
                                                             static_cast<QKeyEvent *>(event)->key() == Qt::Key_Backtab);
    // Of a part within the editor just Tab is passed on, which moves to the next cell. Its other
    // keys, as Enter in a list, stay with the part.
    return (watched == m_editor || isTab) && QStyledItemDelegate::eventFilter(m_editor, event);
}

namespace
{
// Calls visit for the first cell of each row, with its level.
template <typename Visit>
void ForEachRow(const QAbstractItemView &view, const CellTableOptions &options, const QModelIndex &parent, int level,
                const Visit &visit)
{
    // One of the two must fit, as in HeaderOf; the loop relies on a table when it is not a tree.
    const auto *tree = qobject_cast<const QTreeView *>(&view);
    const auto *table = qobject_cast<const QTableView *>(&view);
    const QAbstractItemModel &model = *view.model();
    const int count = model.rowCount(parent);
    for (int row = 0; row < count; ++row) {
        const bool hidden = tree ? tree->isRowHidden(row, parent) : table->isRowHidden(row);
        // Skips what lies below a hidden row too.
        if (hidden && !options.hiddenRows)
            continue;
        const QModelIndex first = model.index(row, 0, parent);
        // A row that is not selected is left out, but its children are still looked at and keep
        // their level. Whether a branch is open makes no difference.
        if (!options.onlySelected || view.selectionModel()->isSelected(first))
            visit(first, level);
        if (tree)
            ForEachRow(view, options, first, level + 1, visit);
    }
}

QString CellText(const QModelIndex &cell, bool plainText)
{
    const QString text = cell.data().toString();
    return plainText ? HtmlSnippetToText(text, false) : text;
}

QString Quoted(const QString &text)
{
    // Quotes are added just where a line break would otherwise end the row. Quotes inside are
    // doubled then: a, break, "b" becomes "a, break, ""b""".
    return text.contains(u'\n') ? u'"' + QString(text).replace(u'"', "\"\""_L1) + u'"' : text;
}
} // namespace

// Gives a line for each row, with the columns in the order they are seen. The last line has its
// line end too, which PressKey takes off for the clipboard.
QString GetGridText(const QAbstractItemView &view, const CellTextOptions &options, QChar separator)
{
    const QList<int> columns = ShownColumns(view);
    QString text;
    const auto addLine = [&](auto cellText) {
        for (int column : columns) {
            if (column != columns.first())
                text += separator;
            text += Quoted(cellText(column));
        }
        text += "\r\n"_L1;
    };
    if (options.withHeader)
        addLine([&](int column) { return view.model()->headerData(column, Qt::Horizontal).toString(); });
    // The braces make table options out of the text options, and what those do not hold keeps its
    // default.
    ForEachRow(view, {options}, {}, 0, [&](const QModelIndex &first, int) {
        addLine([&](int column) { return CellText(first.siblingAtColumn(column), options.plainText); });
    });
    return text;
}

// The column is given by its number in the model, so a hidden one can be read as well.
QString GetGridColumnText(const QAbstractItemView &view, int column, const CellTextOptions &options)
{
    QString text;
    ForEachRow(view, {options}, {}, 0, [&](const QModelIndex &first, int) {
        text += Quoted(CellText(first.siblingAtColumn(column), options.plainText)) + "\r\n"_L1;
    });
    return text;
}

T2DStringArray GridToStringArray(const QAbstractItemView &view, const CellTableOptions &options)
{
    QList<int> columns = ShownColumns(view);
    if (options.hiddenColumns) {
        // With hidden columns the order is that of the model, 0, 1, 2 and so on, and no longer the
        // one on the screen.
        columns.resize(view.model()->columnCount());
        std::iota(columns.begin(), columns.end(), 0);
    }
    T2DStringArray table;
    // Set before the first row, and equal to the number of texts that addRow collects for each.
    table.SetColCount(int(columns.size()));
    const auto addRow = [&](auto cellText) {
        QStringList texts;
        for (int column : columns)
            texts << cellText(column);
        table.AddRow(texts);
    };
    if (options.withHeader)
        addRow([&](int column) { return view.model()->headerData(column, Qt::Horizontal).toString(); });
    ForEachRow(view, options, {}, 0, [&](const QModelIndex &first, int level) {
        addRow([&](int column) {
            const QString text = CellText(first.siblingAtColumn(column), options.plainText);
            // The level of a tree row shows as indentation in the first column: at level 2 an
            // indent of two blanks puts four before the text. Rows of a table are at level 0 and
            // get none.
            return column == columns.first() ? options.indent.repeated(level) + text : text;
        });
    });
    return table;
}

#include "cell_delegate.moc"
