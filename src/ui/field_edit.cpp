#include "ui/field_edit.h"

#include "ui/guarded.h"
#include "ui/program_colors.h"

#include "base/property_access.h"

FieldEdit::FieldEdit(QWidget *parent) : QWidget(parent), m_layout(new QHBoxLayout(this))
{
    m_layout->setContentsMargins({});
    m_layout->setSpacing(0);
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
    if (m_control->metaObject()->indexOfProperty("readOnly") >= 0)
        SetBoolPropByName(m_control, "readOnly", m_readOnly);
    else
        m_control->setEnabled(!m_readOnly);
}

void FieldEdit::AddControl(QWidget *control)
{
    m_layout->addWidget(control, m_control ? 0 : 1);
    control->installEventFilter(this);
    if (m_control)
        return;
    m_control = control;
    setFocusProxy(control);
    setSizePolicy(control->sizePolicy());
}

void FieldEdit::Changed()
{
    if (OnChange)
        Guarded([this] { OnChange(); })();
}

void FieldEdit::MarkInvalid(const QString &message)
{
    QPalette colors;
    if (!message.isEmpty())
        colors.setColor(QPalette::Text, GetProgramColor(COLOR_ERRORINDICATION));
    m_control->setPalette(colors);
    m_control->setToolTip(message);
}

// Without a focus the program is not the active one; the user will come back to this edit.
void FieldEdit::FocusMoved(const QObject *now)
{
    if (!now)
        return;
    while (now && now != this)
        now = now->parent(); // beyond the window of a list or dialog that the edit has opened
    const bool focused = now;
    if (std::exchange(m_focused, focused) == focused)
        return;
    if (!focused)
        FocusLeft();
    const std::function<void()> &event = focused ? OnEnter : OnExit;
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
        used = (OnKeyDown && OnKeyDown(key)) || HandleKey(key);
    })();
    return used;
}

#include "moc_field_edit.cpp"
