#pragma once

#include "import/table_readers.h"
#include "ui/vak_form.h"

class DropDownList;
class QCheckBox;
class TCVStringGrid;

// Shows the first rows of a file; its columns are numbered from 1. Returns the first column that has something.
int FillPreviewGrid(TCVStringGrid &grid, const QString &fileName, const TCVAsciiImportOptions &options,
                    bool trimLeft = true);

// The page of an import wizard on which the user says how text files are divided into cells, and sees it.
class TFormFormatExcelAscii : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormFormatExcelAscii(QObject *owner = nullptr);

    void LoadFromConfig(TVakConfig &config, const QString &key);
    void SaveToConfig(TVakConfig &config, const QString &key) const;
    TCVAsciiImportOptions GetOptions() const;
    // Without a text file, a spreadsheet is shown.
    void PreviewFirstTextFile(const QStringList &files);

private:
    void ShowPreview();

    DropDownList *const m_separator;
    QCheckBox *const m_removeQuotes;
    QCheckBox *const m_multiLine;
    QCheckBox *const m_ansiAsUtf8;
    TCVStringGrid *const m_grid;
    QString m_fileName; // the one shown
};
