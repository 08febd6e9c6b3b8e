#pragma once

#include "base/run_report.h"

#include <QPlainTextEdit>

// The messages of a run. The newest is in view, unless the user reads others. Ctrl+C copies all of them, the context
// menu those that are selected.
class TCVRunLog : public QPlainTextEdit
{
    Q_OBJECT

public:
    explicit TCVRunLog(QWidget *parent = nullptr);

    void Add(const QString &line, TMessageLogType type = mlNormal, bool highlight = false);
    QStringList GetLines() const;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    bool IsAtEnd() const;
    void ShowEnd();
};
