#pragma once

#include <QDialog>

#include <functional>
#include <stdexcept>

// Does what a user does with the next modal window, as soon as it waits for input; the window has to be closed by then.
void WhenModal(const std::function<void(QDialog &window)> &act);
void PressWhenModal(Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier);

// The component of this name.
template <typename Component>
Component &Find(const QWidget &window, const QString &name)
{
    auto *component = window.findChild<Component *>(name);
    if (!component)
        throw std::runtime_error(qPrintable(u"There is no "_s + name));
    return *component;
}
