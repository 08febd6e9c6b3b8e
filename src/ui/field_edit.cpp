/*
 * Gives value edits their common frame: a row of controls whose first one stands for the edit in
 * focus, size policy, read-only state and error mark. An event filter offers key presses to
 * OnKeyDown first and then to HandleKey, before a control sees them. Focus changes are watched
 * across the application and reduced to one enter and one exit for the whole edit. A derived class
 * must add its main control before read-only state or a mark is set, since both work on that
 * control.
 */
#include "ui/field_edit.h"

#include "ui/guarded.h"
#include "ui/program_colors.h"

#include "base/property_access.h"
#include "base/translation.h"
#include "db/edit_fields.h"
#include "imaging/named_pictures.h"

FieldEdit::FieldEdit(QWidget *parent) : QWidget(parent), m_layout(new QHBoxLayout(this))
{
    m_layout->setContentsMargins({});
    m_layout->setSpacing(0);
    setFocusPolicy(Qt::StrongFocus);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) { FocusMoved(now); });
}

QStringList FieldEdit::GetValues(const QString &format) const
{
    return {FormatValue(GetValue(), format)};
}

QString FieldEdit::FormatValue(const QString &value, const QString &format)
{
    return format.contains("%s"_L1) ? WideFormatText(format, {value}) : value;
}

void FieldEdit::SetReadOnly(bool readOnly)
{
    m_readOnly = readOnly;
    UpdateReadOnly();
}

void FieldEdit::UpdateReadOnly()
{
    // Controls with a readOnly property stay enabled, so that their text can still be selected and
    // copied; others can only be disabled.
    if (m_control->metaObject()->indexOfProperty("readOnly") >= 0)
        SetBoolPropByName(m_control, "readOnly", m_readOnly);
    else
        m_control->setEnabled(!m_readOnly);
    for (QToolButton *button : m_buttons)
        button->setEnabled(!m_readOnly);
}

void FieldEdit::AddControl(QWidget *control)
{
    m_layout->addWidget(control, m_control ? 0 : 1);
    if (!qobject_cast<FieldEdit *>(control)) // it has its own way with keys
        control->installEventFilter(this);
    if (m_control)
        return;
    m_control = control;
    // Goes straight to the inner widget when the control itself passes its focus on, as a nested
    // FieldEdit does.
    setFocusProxy(control->focusProxy() ? control->focusProxy() : control);
    setSizePolicy(control->sizePolicy());
}

void FieldEdit::AddControlInFront(QWidget *control)
{
    m_layout->insertWidget(0, control);
    control->installEventFilter(this);
}

// The order of calls fixes the index that PressButton takes: the first button added is 0. The main
// control has to be added earlier, or the button would take its place.
QToolButton *FieldEdit::AddButton(const QString &picture, const QString &hint, std::function<void()> onClick)
{
    auto *button = new QToolButton;
    button->setFocusPolicy(Qt::NoFocus);
    button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    button->setToolTip(hint);
    TranslateComponentProperties(button);
    if (picture.isEmpty())
        button->setText(u"..."_s);
    else
        button->setIcon(GetNamedPicture(picture).Icon());
    if (onClick)
        connect(button, &QToolButton::clicked, this, Guarded([call = std::move(onClick)] { call(); }));
    AddControl(button);
    m_buttons << button;
    return button;
}

// With a limit of 10, ten characters pass and eleven give the message; a limit of 0 or less turns
// the check off.
QString FieldEdit::GetLengthError(const QString &text) const
{
    if (m_maxLength <= 0 || text.size() <= m_maxLength)
        return {};
    return WideFormatText(TranslateText(u"!!Höchstens %d Zeichen"_s), {m_maxLength});
}

// The case is fitted before the filter is asked, so a filter for capitals also accepts small
// letters when the edit turns them into capitals.
QString FieldEdit::CleanText(QString text) const
{
    text = FitCharCase(text, m_charCase);
    return m_isAllowed ? text.removeIf([this](QChar ch) { return !m_isAllowed(ch); }) : text;
}

// With capitals set, "a" gives "A", while "A" gives nullopt and may take its normal way. A refused
// character gives an empty string, which differs from nullopt: nothing is to be typed.
std::optional<QString> FieldEdit::CleanKey(const QKeyEvent &event) const
{
    const QString typed = event.text();
    const bool isCommand = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    if (typed.isEmpty() || !typed.front().isPrint() || isCommand || m_readOnly)
        return std::nullopt;
    const QString clean = CleanText(typed);
    return clean == typed ? std::nullopt : std::optional(clean);
}

bool FieldEdit::PressButton(int index)
{
    // An index beyond the list gives null, so a button that does not exist is answered like a
    // hidden one.
    QToolButton *button = m_buttons.value(index);
    if (!button || !button->isVisible())
        return false;
    // A disabled button ignores click(), yet the result is true and the key counts as used.
    if (button->menu() && button->isEnabled())
        button->showMenu();
    else
        button->click();
    return true;
}

bool FieldEdit::HandleKey(QKeyEvent &event)
{
    if (event.key() != Qt::Key_F2)
        return false;
    return PressButton(event.modifiers() == Qt::ShiftModifier ? 1 : 0);
}

void FieldEdit::Changed()
{
    if (OnChange)
        Guarded([this] { OnChange(); })();
}

void FieldEdit::MarkInvalid(const QString &message)
{
    // Leaving early also keeps a tool tip that the control has of its own, as long as there was no
    // mark.
    if (message.isEmpty() && !m_marked)
        return;
    m_marked = !message.isEmpty();
    // Without colours set, this palette gives the control its usual look back.
    QPalette colors;
    if (m_marked) {
        const QColor paper = colors.color(QPalette::Base);
        const QColor mark = GetReadableRed();
        // One part red to six parts background: 200 and 255 give (200 + 1530) / 7 = 247, a faint
        // tint.
        const auto mix = [](int a, int b) { return (a + 6 * b) / 7; };
        const QColor tinted(mix(mark.red(), paper.red()), mix(mark.green(), paper.green()),
                            mix(mark.blue(), paper.blue()));
        for (const auto text : {QPalette::Text, QPalette::ButtonText})
            colors.setColor(text, mark);
        for (const auto background : {QPalette::Base, QPalette::Button})
            colors.setColor(background, tinted);
    }
    m_control->setPalette(colors);
    m_control->setToolTip(message);
}

// Only what happens in the edit's own window counts: from others the user comes back to where the focus was.
void FieldEdit::FocusMoved(const QWidget *now)
{
    // The chain of QObject parents is followed because QWidget::isAncestorOf stops at window
    // borders.
    const QObject *inside = now;
    while (inside && inside != this)
        inside = inside->parent(); // beyond the window of an open list
    // A null widget means that no widget of the application has the focus. Moves between the
    // edit's own controls end here too, as the state stays the same.
    if (!now || bool(inside) == m_focused || (!inside && now->window() != window()))
        return;
    // Set before the calls below, so that a focus change they cause is judged by the new state.
    // FocusLeft comes before OnExit, which thus finds its work done.
    m_focused = inside;
    if (!m_focused)
        FocusLeft();
    const std::function<void()> &event = m_focused ? OnEnter : OnExit;
    if (event)
        Guarded([&] { event(); })();
}

bool FieldEdit::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::KeyPress)
        return QWidget::eventFilter(watched, event);
    bool used = false;
    Guarded([&] {
        auto &key = static_cast<QKeyEvent &>(*event);
        // HandleKey is not asked once OnKeyDown has used the key. If either raises something, used
        // stays false and the control gets the key.
        used = (OnKeyDown && OnKeyDown(key)) || HandleKey(key);
    })();
    return used;
}

#include "moc_field_edit.cpp"
