#pragma once

#include <QDialog>

#include <functional>

// Does what a user does with the next modal window, as soon as it waits for input; the window has to be closed by then.
void WhenModal(const std::function<void(QDialog &window)> &act);
void PressWhenModal(Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier);
