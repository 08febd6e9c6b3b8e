#pragma once

#include <QToolBar>

enum TCVToolbarStyleType {
    tstWindows, // as the desktop shows tool bars
    tstMarker,  // large pictures with their captions, to choose a page or view
    tstSmall    // small pictures, captions as hints
};

// A tool bar within a form. Its buttons can be reached with Tab; those that do not fit are in a menu at its end.
class TCVToolBar : public QToolBar
{
    Q_OBJECT

public:
    explicit TCVToolBar(QWidget *parent = nullptr, TCVToolbarStyleType style = tstMarker);

    void SetToolbarStyleType(TCVToolbarStyleType style);
    TCVToolbarStyleType GetToolbarStyleType() const { return m_style; }
    // With a named picture.
    QAction *AddCommand(const QString &name, const QString &picture, const QString &caption);

protected:
    void actionEvent(QActionEvent *event) override;

private:
    TCVToolbarStyleType m_style;
};

// Shows the commands of a menu as buttons. Both share their actions, so that texts, pictures and states always agree.
class TCVEditToolBar : public TCVToolBar
{
    Q_OBJECT

public:
    explicit TCVEditToolBar(QWidget *parent = nullptr) : TCVToolBar(parent, tstSmall) {}

    // Null empties the tool bar. Entries that the menu gets later appear here as well.
    void BuildFromMenu(QMenu *menu);
    // Beside the pictures instead of hints.
    void SetShowCaptions(bool show);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void Resync();

    QPointer<QMenu> m_menu;
};
