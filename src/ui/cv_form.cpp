/*
 * Gives forms their common behaviour: who frees them, over which window they appear, how their
 * texts are prepared and what happens when they are left. An owner need not be a widget, so it is
 * kept beside the Qt parent, and the helpers at the top climb along these owners. AskBeforeLoss
 * has to be called before the form is first shown, because showEvent then records the values with
 * which reject compares. Escape and the closing of the window lead to reject unless the cancel
 * button was given something else to do or is disabled.
 */
#include "ui/cv_form.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/user_places.h"
#include "ui/vak_form.h"

#include "base/app_loop.h"
#include "base/translation.h"

// The Qt parent of a form is only the nearest widget, so for forms the true owner is asked.
static QObject *OwnerOf(QObject *component)
{
    const auto *form = qobject_cast<TCVForm *>(component);
    return form ? form->Owner() : component->parent();
}

static QWidget *NearestWidget(QObject *component)
{
    while (component && !component->isWidgetType())
        component = OwnerOf(component);
    return static_cast<QWidget *>(component);
}

// The window in which people see the owner. Its form may be hidden while its panel is shown inside another one.
static QWidget *WindowOf(QObject *owner)
{
    for (; owner; owner = OwnerOf(owner)) {
        const auto *form = qobject_cast<TVakForm *>(owner);
        QWidget *widget = form && form->GetMainPanel() ? form->GetMainPanel() : qobject_cast<QWidget *>(owner);
        if (IsControlShowing(widget))
            return widget->window();
    }
    QWidget *active = QApplication::activeWindow();
    return active ? active : GetMainWindow();
}

// The titles are visited under their index; where the visitor returns nothing, the title stays as
// it is.
static void VisitTabTexts(QObject *component, const TextVisitor &visit)
{
    auto *tabs = static_cast<QTabWidget *>(component);
    for (int i = 0; i < tabs->count(); ++i) {
        if (const std::optional<QString> text = visit(QString::number(i), tabs->tabText(i)))
            tabs->setTabText(i, *text);
    }
}

namespace
{
// Greys a label with the control that it names.
class LabelState : public QObject
{
public:
    explicit LabelState(QLabel *label) : QObject(label), m_label(*label)
    {
        // The label needs a buddy. It owns this object, and the filter goes with it.
        label->buddy()->installEventFilter(this);
        label->setEnabled(label->buddy()->isEnabled());
    }

protected:
    bool eventFilter(QObject *control, QEvent *event) override
    {
        if (event->type() == QEvent::EnabledChange)
            m_label.setEnabled(static_cast<QWidget *>(control)->isEnabled());
        return false;
    }

private:
    QLabel &m_label;
};

// The press of a button leaves a field, which may refuse what was typed: by the time that its message is closed the
// mouse has been released, and the button would wait for that.
class ReleasedButton : public QObject
{
public:
    explicit ReleasedButton(QAbstractButton *button) : QObject(button) { button->installEventFilter(this); }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() == QEvent::MouseButtonPress) {
            auto *button = static_cast<QAbstractButton *>(watched);
            // The filter sees the press before the button does, so the look at the mouse has to
            // wait. In a usual click the mouse is still held then and nothing happens.
            AppLoop::Post(button, [button] {
                if (QGuiApplication::mouseButtons() == Qt::NoButton)
                    button->setDown(false);
            });
        }
        return false;
    }
};
} // namespace

TCVForm::TCVForm(QObject *owner) : QDialog(NearestWidget(owner)), m_owner(owner)
{
    [[maybe_unused]] static const bool translated = [] {
        AddComponentTexts(QTabWidget::staticMetaObject, VisitTabTexts);
        return true;
    }();
    // Qt frees the form with a parent widget, but an owner of another kind is not its parent.
    if (owner && !owner->isWidgetType())
        connect(owner, &QObject::destroyed, this, [this] { delete this; });
}

bool TCVForm::ShowModal()
{
    const UsualCursor cursor;
    const bool accepted = exec() == Accepted;
    // A form that closes right behind its own question leaves some window managers with nothing to give the keys to.
    if (QWidget *window = WindowOf(m_owner); window && !QApplication::activeWindow() && !window->isMinimized())
        window->activateWindow();
    return accepted;
}

void TCVForm::AskBeforeLoss(std::function<bool()> hasChanges)
{
    m_hasChanges =
        hasChanges ? std::move(hasChanges) : [this] { return m_firstValues && GetEnteredValues() != *m_firstValues; };
}

TCVForm::EnteredValues TCVForm::GetEnteredValues() const
{
    // The user property is the one that Qt marks as the value of a class, such as the text of a
    // line edit; controls without one are left out, and so are those in child windows.
    EnteredValues values;
    for (const QWidget *control : findChildren<QWidget *>()) {
        const QMetaProperty value = control->metaObject()->userProperty();
        // A selected row or the place of a scroll bar is nothing that was entered.
        const bool isOwn = control->window() == this && !FindParentOfClass<QAbstractItemView>(control);
        if (isOwn && value.isValid() && !qobject_cast<const QAbstractItemView *>(control) &&
            !qobject_cast<const QAbstractSlider *>(control))
            values.insert(control, value.read(control));
    }
    return values;
}

void TCVForm::reject()
{
    // Stays true when the function raises an exception, so the user is asked then too.
    bool hasChanges = true;
    try {
        hasChanges = m_hasChanges && m_hasChanges();
    } catch (const std::exception &) { // it cannot be read
    }
    if (!hasChanges || ConfirmLoss(TranslateText(u"!!Sollen die Änderungen verworfen werden?"_s)))
        QDialog::reject();
}

void TCVForm::ShowStayOnTop()
{
    // Qt hides a window whose flags change, so show() has to follow.
    setWindowFlag(Qt::WindowStaysOnTopHint);
    show();
}

void TCVForm::ResizeToText(int columns, int lines)
{
    const QSize screen = this->screen()->availableSize();
    const QSize size(TextWidth(*this, columns), fontMetrics().lineSpacing() * lines);
    // On a screen with 1000 free pixels in height, 60 lines of 20 end at 900 instead of 1200.
    resize(size.boundedTo(screen * 0.9));
    if (!objectName().isEmpty() && !m_place)
        m_place = new WindowPlace(*this, WindowPlace::OnlySize);
}

void TCVForm::CenterOnMonitor()
{
    CenterWindow(*this, screen()->availableGeometry());
}

void TCVForm::PlaceAtCursor()
{
    const QPoint cursor = QCursor::pos();
    CenterWindow(*this, QRect(cursor, cursor));
}

// Belongs at the end and is called once: components made later stay untranslated, and a second
// call would give labels and buttons a second filter.
void TCVForm::PrepareLayout()
{
    SortTabOrderByPosition(this);
    TranslateComponentTree(this);
    for (QLabel *label : findChildren<QLabel *>()) {
        if (label->buddy())
            new LabelState(label);
    }
    for (QAbstractButton *button : findChildren<QAbstractButton *>())
        new ReleasedButton(button);
}

QString TCVForm::GetCaption() const
{
    constexpr auto debugMark = "DEBUG - "_L1;
    const QString caption = windowTitle();
    return caption.startsWith(debugMark) ? caption.mid(debugMark.size()) : caption;
}

int TCVForm::ScaleToDpi(int value)
{
    // At 120 dots per inch 8 becomes 10.
    return qRound(value * QGuiApplication::primaryScreen()->logicalDotsPerInchX() / 96);
}

void TCVForm::showEvent(QShowEvent *event)
{
    if (!m_firstValues && m_hasChanges)
        m_firstValues = GetEnteredValues();
    // Only when the program shows the form as a window of its own: a spontaneous event comes from
    // the window system, as after minimizing, and must not move it.
    if (isWindow() && !event->spontaneous()) {
        const QWidget *window = WindowOf(m_owner);
        if (window && window != this && window->windowHandle())
            windowHandle()->setTransientParent(window->windowHandle());
        // The attribute is set once something has moved the window, and that place stays.
        if (!testAttribute(Qt::WA_Moved))
            CenterWindow(*this, window && window != this ? window->frameGeometry() : screen()->availableGeometry());
    }
    QDialog::showEvent(event);
}

QPushButton *TCVForm::FindCancelButton() const
{
    const auto *panel = findChild<TCVButtonPanel *>();
    return panel ? panel->GetCancelButton() : nullptr;
}

void TCVForm::keyPressEvent(QKeyEvent *event)
{
    QPushButton *button = event->matches(QKeySequence::Cancel) ? FindCancelButton() : nullptr;
    // A disabled button ignores click(), so Escape then does nothing.
    if (button)
        button->click();
    else
        QDialog::keyPressEvent(event);
}

void TCVForm::closeEvent(QCloseEvent *event)
{
    const QPushButton *button = FindCancelButton();
    if (button && !button->isEnabled())
        event->ignore();
    else
        QDialog::closeEvent(event);
}

TCVForm *TopModalForm()
{
    // Also null while the active modal window is of another class, such as a message box.
    return qobject_cast<TCVForm *>(QApplication::activeModalWidget());
}

#include "moc_cv_form.cpp"
