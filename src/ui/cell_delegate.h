#pragma once

#include "base/text_table.h"
#include "imaging/named_pictures.h"

#include <QAbstractItemView>
#include <QCache>
#include <QMenu>
#include <QStyledItemDelegate>

class ColumnWidths;
class QTextDocument;
class TStuecklistenFelder;

// What grids and trees have in common: columns, rich cells, editors in cells, keys, and the texts copied from them.
//
// The text of a cell may be an HTML snippet (base/html_snippets.h) with pictures by name and links.

struct TListViewColDesc {
    QString caption; // marked texts are translated
    int width = 10;  // in widths of an "A"
    Qt::Alignment alignment = Qt::AlignLeft;
    bool visible = true;
    QString name = {}; // by which users' widths are kept; empty: the caption, when it is marked
};
// The height of a row in that font.
int CalcGridRowHeight(const QFont &font);
// With the headings in that language.
QList<TListViewColDesc> GetColumnDescriptions(const TStuecklistenFelder &columns, const QString &language);

// An editor in a cell can be any widget whose user property is a text, such as every FieldEdit and QComboBox. One that
// edits more than the text of its cell derives from this class as well.
class TCVTreeInplaceEditor
{
public:
    virtual ~TCVTreeInplaceEditor() = default;
    virtual void StartEdit(const QString &cellText) = 0;
    virtual QString EndEdit() = 0; // the new text of the cell
    virtual void EditorShown() {}
};

// Draws the cells of a grid or tree and passes on what people do with them. Plain texts are drawn by the style alone. A
// text that does not fit its cell is shown whole while the mouse rests on it.
class CellDelegate : public QStyledItemDelegate
{
    Q_OBJECT

public:
    // The view has its model already.
    explicit CellDelegate(QAbstractItemView *view);
    ~CellDelegate() override;

    // The view fills these. What they raise is shown. A text that OnEdit refuses stays in its cell to be corrected.
    std::function<void()> OnSelect;
    std::function<bool(const QModelIndex &index)> OnActivate; // false: Enter goes on to the form
    std::function<void(const QModelIndex &index)> OnCheck;
    std::function<void(const QModelIndex &index, const QString &link)> OnLink;
    std::function<void(const QModelIndex &index, const QString &text)> OnEdit;
    std::function<QString(const QModelIndex &index, const QString &link)> OnHint;
    std::function<QWidget *(QWidget *parent, const QModelIndex &index)> OnCreateEditor;
    // Opens with a right click or the menu key, after the row under the mouse was selected.
    QPointer<QMenu> PopupMenu;
    // Finds the pictures of HTML snippets. Without it they are the named ones and those of the catalogue's values.
    std::function<TPicture(const QString &source)> OnPicture;

    // Widths, visibility and translated captions; the model has the columns already.
    void ShowColumns(const QList<TListViewColDesc> &columns);
    // Those that the user has chosen, after others have been set.
    void RestoreWidths();
    // The current cell when its row is selected, else that of the only selected row.
    QModelIndex SelectedIndex() const;
    // Selects the row of the cell alone and scrolls to it.
    void SelectRowOf(const QModelIndex &index);
    // Takes over what is being entered. Raises what OnEdit does, so that nobody goes on without it.
    void EndEditing();
    // What was entered last comes back in its cell.
    bool HasRefused() const { return m_refusedCell.isValid(); }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QString displayText(const QVariant &value, const QLocale &locale) const override;
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;
    bool helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                   const QModelIndex &index) override;

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override;
    bool editorEvent(QEvent *event, QAbstractItemModel *model, const QStyleOptionViewItem &option,
                     const QModelIndex &index) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QStyleOptionViewItem OptionOf(const QModelIndex &index) const;
    TPicture Picture(const QString &source) const;
    QTextDocument &Document(const QStyleOptionViewItem &option) const;
    QPointF PlaceDocument(QTextDocument &document, QStyleOptionViewItem option) const;
    void CutShortText(QStyleOptionViewItem &cell) const;
    QString LinkAt(const QPoint &point) const;
    template <typename Condition>
    QModelIndex FindCell(const QModelIndex &current, Condition condition) const;
    void ReportSelection(bool always);
    void ReportAgain(const QModelIndex &chosen);
    bool PressKey(QKeyEvent &event);
    void EditorClosed(const QWidget *editor);

    QAbstractItemView *const m_view;
    const bool m_isTree;
    QPointer<ColumnWidths> m_widths;                    // of the header
    mutable QCache<QString, QTextDocument> m_documents; // by their snippets
    mutable QPointer<QWidget> m_editor;
    mutable QPersistentModelIndex m_refusedCell;
    mutable QString m_refusedText; // as it was entered there
    mutable std::exception_ptr m_refusal;
    QPersistentModelIndex m_reported; // the row that the last OnSelect told of
    bool m_hadSelection = false;
    bool m_hasFailed = false; // that OnSelect
    bool m_isEnding = false;  // for whoever takes the refusal
    QPoint m_clicked;         // of the last double click
};

// The texts of a grid, or of all items of a tree. Columns follow each other as they are shown.
struct CellTextOptions {
    bool withHeader = false;
    bool onlySelected = false;
    bool plainText = true; // otherwise HTML snippets stay
};
// Lines end with CR LF. A text of several lines stands in double quotes.
QString GetGridText(const QAbstractItemView &view, const CellTextOptions &options, QChar separator = u'\t');
QString GetGridColumnText(const QAbstractItemView &view, int column, const CellTextOptions &options);

struct CellTableOptions : CellTextOptions {
    bool hiddenColumns = false; // as well; then every column has its number in the view
    bool hiddenRows = false;    // as well
    QString indent = {};        // before the first text, once for each level of a tree
};
T2DStringArray GridToStringArray(const QAbstractItemView &view, const CellTableOptions &options);

// Nothing is painted while it lives. For changes of many rows.
class ViewUpdate
{
public:
    explicit ViewUpdate(QWidget *view) : m_view(view), m_enabled(view->updatesEnabled())
    {
        view->setUpdatesEnabled(false);
    }
    ~ViewUpdate()
    {
        if (m_view)
            m_view->setUpdatesEnabled(m_enabled);
    }
    ViewUpdate(const ViewUpdate &) = delete;
    ViewUpdate &operator=(const ViewUpdate &) = delete;

private:
    const QPointer<QWidget> m_view;
    const bool m_enabled;
};
