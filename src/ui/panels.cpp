/*
 * Builds a panel that folds below its caption bar, and a scroll area whose bars are switched by
 * hand. Whether the content widget is hidden is the only record of the folded state, so the button
 * and SetMinimized cannot disagree about it. Clicks on a link pass through the virtual
 * DoExtTextLinkClick, where a descendant can step in before the callback.
 */
#include "ui/panels.h"

#include "ui/guarded.h"

namespace
{
// Tab goes to the first link at once, not to the label before it.
class LinkLabel : public QLabel
{
protected:
    // The label takes the focus first and then moves it on within its own links, forwards or
    // backwards like the key. Focus from a click or from code is left alone.
    void focusInEvent(QFocusEvent *event) override
    {
        QLabel::focusInEvent(event);
        if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
            focusNextPrevChild(event->reason() == Qt::TabFocusReason);
    }
};
} // namespace

TCVAdvancedPanel::TCVAdvancedPanel(QWidget *parent)
    : QFrame(parent), m_minimize(new QToolButton), m_caption(new QLabel), m_extText(new LinkLabel),
      m_content(new QWidget)
{
    setFrameStyle(QFrame::StyledPanel);
    m_minimize->setAutoRaise(true);
    m_minimize->setArrowType(Qt::DownArrow);
    // A tool button takes the focus only by Tab unless told otherwise; this lets a click give it
    // too.
    m_minimize->setFocusPolicy(Qt::StrongFocus);
    m_caption->setTextFormat(Qt::PlainText);
    m_caption->setWordWrap(true);
    m_extText->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    m_extText->hide();
    // Scripts find the link by the name of the panel.
    connect(this, &QObject::objectNameChanged, m_extText,
            [this](const QString &name) { m_extText->setObjectName(name + "_ExtText"_L1); });

    auto *bar = new QFrame;
    // Without this the bar would not paint its background role.
    bar->setAutoFillBackground(true);
    bar->setBackgroundRole(QPalette::Button);
    auto *captions = new QHBoxLayout(bar);
    // The stretch of 1 gives the caption the spare width and pushes link and button to the right
    // edge.
    captions->addWidget(m_caption, 1);
    captions->addWidget(m_extText);
    captions->addWidget(m_minimize);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(m_content);
    // Less high than other panels.
    const QMargins margins = captions->contentsMargins();
    // Whole numbers: a margin of 9 becomes 4.
    captions->setContentsMargins(margins.left(), margins.top() / 2, margins.right(), margins.bottom() / 2);

    connect(m_minimize, &QToolButton::clicked, this, [this] { SetMinimized(!IsMinimized()); });
    connect(m_extText, &QLabel::linkActivated, this,
            Guarded([this](const QString &link) { DoExtTextLinkClick(link); }));
}

QString TCVAdvancedPanel::GetCaption() const
{
    return m_caption->text();
}

void TCVAdvancedPanel::SetCaption(const QString &caption, bool bold)
{
    m_caption->setText(caption);
    // Starts from the default font, so bold from an earlier call does not linger.
    QFont font;
    font.setBold(bold);
    m_caption->setFont(font);
}

void TCVAdvancedPanel::SetExtText(const QString &text, const QColor &linkColor)
{
    // A fresh palette drops the link colour of an earlier call; without a valid new one the label
    // inherits the usual colour again.
    QPalette colors;
    if (linkColor.isValid())
        colors.setColor(QPalette::Link, linkColor);
    m_extText->setPalette(colors);
    m_extText->setText(text);
    m_extText->setHidden(text.isEmpty());
}

void TCVAdvancedPanel::DoExtTextLinkClick(const QString &link)
{
    if (OnExtTextLinkClick)
        OnExtTextLinkClick(link);
}

bool TCVAdvancedPanel::IsMinimized() const
{
    // isHidden looks at the widget's own flag. With !isVisible() the panel would count as
    // minimized whenever its window is not shown yet.
    return m_content->isHidden();
}

void TCVAdvancedPanel::SetMinimized(bool minimized)
{
    m_content->setHidden(minimized);
    m_minimize->setArrowType(minimized ? Qt::RightArrow : Qt::DownArrow);
}

void TCVAdvancedPanel::SetMinimizeButtonVisible(bool visible)
{
    m_minimize->setVisible(visible);
}

TCVVirtualScrollBox::TCVVirtualScrollBox(QWidget *parent) : QAbstractScrollArea(parent)
{
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

void TCVVirtualScrollBox::SetScrollBarVisible(Qt::Orientation bar, bool visible)
{
    // Always on rather than as needed, so a bar keeps its place even when there is nothing to
    // scroll, and the viewport does not change its size with the range.
    const Qt::ScrollBarPolicy policy = visible ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff;
    if (bar == Qt::Horizontal)
        setHorizontalScrollBarPolicy(policy);
    else
        setVerticalScrollBarPolicy(policy);
}

#include "moc_panels.cpp"
