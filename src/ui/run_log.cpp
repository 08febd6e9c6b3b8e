#include "ui/run_log.h"

#include "ui/program_colors.h"

#include <QScrollBar>
#include <QTextBlock>

TCVRunLog::TCVRunLog(QWidget *parent) : QPlainTextEdit(parent)
{
    setReadOnly(true);
    setUndoRedoEnabled(false);
}

void TCVRunLog::Add(const QString &line, TMessageLogType type, bool highlight)
{
    QScrollBar &bar = *verticalScrollBar();
    const bool isAtEnd = bar.value() == bar.maximum();
    QTextCharFormat format;
    if (highlight)
        format.setFontWeight(QFont::Bold);
    if (type == mlError)
        format.setForeground(GetProgramColor(COLOR_ERRORINDICATION));
    QTextCursor end(document());
    end.movePosition(QTextCursor::End);
    if (!document()->isEmpty())
        end.insertBlock();
    end.insertText(line, format);
    if (isAtEnd)
        bar.setValue(bar.maximum());
}

QStringList TCVRunLog::GetLines() const
{
    return document()->isEmpty() ? QStringList() : toPlainText().split(u'\n');
}

#include "moc_run_log.cpp"
