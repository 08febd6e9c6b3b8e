/*
 * Keeps a column of path editors whose last one is empty. Text in that one appends another, and
 * leaving an editor removes the empty ones before the last. SetFiles rebuilds the column, while
 * the queries start from GetFiles and then expand the names or look for them on disk. Since at
 * least one editor exists after construction, first() and last() can be used without a check.
 */
#include "ui/multi_file_edit.h"

#include "base/file_system.h"
#include "base/file_types.h"

static bool IsExcelFile(const QString &fileName)
{
    return IsExcelFileExt(UniExtractFileExt(fileName));
}

TCVMultiFileEdit::TCVMultiFileEdit(QWidget *parent) : QScrollArea(parent)
{
    auto *content = new QWidget;
    m_layout = new QVBoxLayout(content);
    m_layout->setContentsMargins({});
    m_layout->setSpacing(0);
    // This stretch stays the last item of the layout; editors are inserted before it and so stay
    // together at the top.
    m_layout->addStretch();
    setWidget(content);
    setWidgetResizable(true);
    SetFiles({});
}

QSize TCVMultiFileEdit::sizeHint() const
{
    // Room for four editors; further ones are reached by scrolling.
    return {QScrollArea::sizeHint().width(), 4 * m_edits.first()->sizeHint().height() + 2 * frameWidth()};
}

void TCVMultiFileEdit::AddEdit(const QString &file)
{
    auto *edit = new PathEdit(PathEdit::File);
    edit->SetDialog(m_dialog);
    // Set before OnChange is assigned below, so filling the list from SetFiles neither appends
    // extra editors nor calls the owner's OnChange.
    edit->SetValue(file);
    m_layout->insertWidget(int(m_edits.size()), edit);
    if (m_edits.isEmpty())
        setFocusProxy(edit);
    else
        setTabOrder(m_edits.last(), edit);
    m_edits << edit;
    edit->OnChange = [this] {
        if (!m_edits.last()->GetText().isEmpty())
            AddEdit({});
        if (OnChange)
            OnChange();
    };
    // Not before the next edit has the focus.
    edit->OnExit = [this] { QTimer::singleShot(0, this, &TCVMultiFileEdit::RemoveEmptyEdits); };
}

void TCVMultiFileEdit::RemoveEmptyEdits()
{
    // Begins at size - 2 to spare the last editor, and runs backwards so that a removal does not
    // shift the indexes still to come.
    for (qsizetype i = m_edits.size() - 2; i >= 0; --i) {
        if (m_edits[i]->GetText().isEmpty())
            delete m_edits.takeAt(i);
    }
    // The former first editor may just have been deleted.
    setFocusProxy(m_edits.first());
}

QStringList TCVMultiFileEdit::GetFiles() const
{
    QStringList files;
    for (const PathEdit *edit : m_edits)
        files << edit->GetValue();
    files.removeAll(QString());
    return files;
}

void TCVMultiFileEdit::SetFiles(const QStringList &files)
{
    // The list is emptied before the new editors come, so the first of them becomes the focus
    // proxy again.
    qDeleteAll(std::exchange(m_edits, {}));
    for (const QString &file : files)
        AddEdit(file);
    AddEdit({});
}

void TCVMultiFileEdit::SetDialog(const PathEdit::Dialog &dialog)
{
    // Kept for editors that AddEdit creates later.
    m_dialog = dialog;
    for (PathEdit *edit : m_edits)
        edit->SetDialog(dialog);
}

QStringList TCVMultiFileEdit::GetExpandedFiles() const
{
    QStringList files;
    for (const QString &entry : GetFiles()) {
        QStringList found;
        FindFilesToList(found, UniExtractFileDir(entry), UniExtractFileName(entry));
        // Only a pattern drops the lock files: "*.*" leaves out an Excel file whose name begins
        // with "~$", but the same name typed in full stays.
        if (HasWildcards(entry)) {
            found.removeIf(
                [](const QString &file) { return UniExtractFileName(file).startsWith("~$"_L1) && IsExcelFile(file); });
        }
        files << found;
    }
    return files;
}

bool TCVMultiFileEdit::HasNonExcelFile() const
{
    const QStringList files = GetExpandedFiles();
    // With no files at all, all_of is true and the result is false.
    return !std::all_of(files.begin(), files.end(), IsExcelFile);
}

QStringList TCVMultiFileEdit::GetMissingFiles() const
{
    QStringList files = GetFiles();
    files.removeIf(IsExistingFile);
    return files;
}

void TCVMultiFileEdit::FocusFirstMissingFile()
{
    // Empty when nothing is missing; the focus then stays where it is.
    const QString missing = GetMissingFiles().value(0);
    for (PathEdit *edit : m_edits) {
        if (!missing.isEmpty() && edit->GetValue() == missing) {
            edit->setFocus();
            edit->GetLine().selectAll();
            return;
        }
    }
}

#include "moc_multi_file_edit.cpp"
