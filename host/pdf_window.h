#pragma once

#include <QString>

class QWidget;

// Shows a PDF document in a window of its own. False, and no window, when this program cannot read it.
bool ShowPdfWindow(const QString &fileName, QWidget *parent);
