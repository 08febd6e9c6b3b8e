#pragma once

#include <QString>

class QWidget;

// Shows a PDF document in a window of its own; the key is that of an enciphered one. False, and no window, when this
// program cannot read it.
bool ShowPdfWindow(const QString &fileName, const QString &key, QWidget *parent);
