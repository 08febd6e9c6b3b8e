#pragma once

#include <QHash>
#include <QHeaderView>
#include <QPointer>
#include <QSplitter>

// What this user has made of the program's windows and lists. It lies in his registry, by names, and counts for all
// programs that have a window of that name.

// The window gets the size that the user gave it last, when its name is known and it has one; with its position for
// windows that stay open. Its splitters stand where he left them, too. Owned by the window.
class WindowPlace : public QObject
{
public:
    enum Extent { OnlySize, WithPosition };
    WindowPlace(QWidget &window, Extent extent);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void RestoreSplitters();
    void Store();

    QWidget &m_window;
    const Extent m_extent;
    bool m_isRestored = false; // the splitters
    bool m_isResized = false;  // by the user
    QHash<QString, QPointer<QSplitter>> m_movedSplitters;
};

// The columns that the user has dragged keep their widths, wherever they stand. A heading that is cut is shown whole
// while the mouse rests on it. Owned by the header.
class ColumnWidths : public QObject
{
public:
    explicit ColumnWidths(QHeaderView &header);

    // Of the columns by their numbers; without a name a column forgets its width.
    void SetNames(const QString &list, const QStringList &columns);
    // After others have set them.
    void Restore();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void ShowHint(const QHelpEvent &event) const;

    QHeaderView &m_header;
    QString m_list;
    QStringList m_columns;
    bool m_isPressed = false;
    QHash<int, int> m_dragged;
};
