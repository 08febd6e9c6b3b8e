/*
 * A read-only view that adds each message at the end and follows it only while the user is there.
 * Add and resizeEvent ask IsAtEnd before they change anything, because the change itself can move
 * the end of the scroll bar.
 */
#include "ui/run_log.h"

#include "ui/program_colors.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QTextBlock>

TCVRunLog::TCVRunLog(QWidget *parent) : QPlainTextEdit(parent)
{
    setReadOnly(true);
    setUndoRedoEnabled(false);
}

void TCVRunLog::Add(const QString &line, TMessageLogType type, bool highlight)
{
    const bool isAtEnd = IsAtEnd();
    QTextCharFormat format;
    if (highlight)
        format.setFontWeight(QFont::Bold);
    if (type == mlError)
        format.setForeground(GetReadableRed());
    // A cursor of its own leaves the user's selection alone.
    QTextCursor end(document());
    end.movePosition(QTextCursor::End);
    // An empty document already has one block, which the first message uses.
    if (!document()->isEmpty())
        end.insertBlock();
    end.insertText(line, format);
    if (isAtEnd)
        ShowEnd();
}

void TCVRunLog::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::Copy))
        QGuiApplication::clipboard()->setText(toPlainText());
    else
        QPlainTextEdit::keyPressEvent(event);
}

// What stands below it comes and goes.
void TCVRunLog::resizeEvent(QResizeEvent *event)
{
    const bool isAtEnd = IsAtEnd();
    QPlainTextEdit::resizeEvent(event);
    if (isAtEnd)
        ShowEnd();
}

bool TCVRunLog::IsAtEnd() const
{
    return verticalScrollBar()->value() == verticalScrollBar()->maximum();
}

void TCVRunLog::ShowEnd()
{
    verticalScrollBar()->setValue(verticalScrollBar()->maximum());
}

QStringList TCVRunLog::GetLines() const
{
    // Splitting an empty text would give one empty line.
    return document()->isEmpty() ? QStringList() : toPlainText().split(u'\n');
}

#include "moc_run_log.cpp"
