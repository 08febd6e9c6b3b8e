#pragma once

#include "ui/value_edits.h"

#include <QScrollArea>

// Names of files, one below the other, with an empty line for the next one. A name can have wildcards.
class TCVMultiFileEdit : public QScrollArea
{
    Q_OBJECT

public:
    explicit TCVMultiFileEdit(QWidget *parent = nullptr);

    // Without empty names; in the stored form.
    QStringList GetFiles() const;
    void SetFiles(const QStringList &files);
    int FilledFileCount() const { return int(GetFiles().size()); }
    void SetDialog(const PathEdit::Dialog &dialog);

    // With wildcards replaced by the files that fit, without the locks that spreadsheets leave beside open files.
    QStringList GetExpandedFiles() const;
    bool HasNonExcelFile() const;
    // A name with wildcards counts as missing.
    QStringList GetMissingFiles() const;
    bool AllFilesExist() const { return GetMissingFiles().isEmpty(); }
    void FocusFirstMissingFile();

    std::function<void()> OnChange;

    QSize sizeHint() const override;

private:
    void AddEdit(const QString &file);
    void RemoveEmptyEdits();

    QVBoxLayout *m_layout;
    QList<PathEdit *> m_edits; // the last one is empty
    PathEdit::Dialog m_dialog;
};
