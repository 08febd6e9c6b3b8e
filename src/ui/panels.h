#pragma once

#include <QAbstractScrollArea>

class QLabel;
class QToolButton;

// A panel below a caption that hides and shows it. Beside the caption there can be a text with links.
class TCVAdvancedPanel : public QFrame
{
    Q_OBJECT

public:
    explicit TCVAdvancedPanel(QWidget *parent = nullptr);

    QString GetCaption() const;
    void SetCaption(const QString &caption, bool bold = false);
    // An HTML text. An invalid colour is that of all links.
    void SetExtText(const QString &text, const QColor &linkColor = {});
    std::function<void(const QString &link)> OnExtTextLinkClick;

    bool IsMinimized() const;
    void SetMinimized(bool minimized);
    void SetMinimizeButtonVisible(bool visible);

    // Gets a layout from whoever fills it.
    QWidget *GetContent() const { return m_content; }

protected:
    virtual void DoExtTextLinkClick(const QString &link);

private:
    QToolButton *const m_minimize;
    QLabel *const m_caption;
    QLabel *const m_extText;
    QWidget *const m_content;
};

// A view with scroll bars for what a descendant draws into its viewport. The last position of a bar is its maximum;
// both are hidden at first.
class TCVVirtualScrollBox : public QAbstractScrollArea
{
    Q_OBJECT

public:
    explicit TCVVirtualScrollBox(QWidget *parent = nullptr);

    void SetScrollBarVisible(Qt::Orientation bar, bool visible);
};
