/*
 * Collects the report pages of installed updates in a folder of the user's choice and opens the
 * ones that are ticked. Opening the window and accepting a folder both lead to ShowReports, which
 * first copies the pages of the given update numbers out of the import folder and then lists what
 * the folder holds, so earlier updates appear as well. The folder edit is the state that the steps
 * share: while it names no existing folder, the button is disabled and the folder page is in
 * front.
 */
#include "media/updates/forms/installed_reports.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/path_copy.h"
#include "base/program_launcher.h"
#include "base/translation.h"
#include "media/updates/update_report.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/value_edits.h"

#include <QLabel>
#include <QTabWidget>

namespace
{
const Setting<FilePath> reportFolder{u"USER\\Update\\DestUpdateReportFolder"_s};
// Has to match the order in which the constructor adds the tabs.
enum Page { ReportsPage, FolderPage };
} // namespace

TFormShowUpdateReportNew::TFormShowUpdateReportNew(QObject *owner, const QString &importFolder,
                                                   const QStringList &numbers)
    : TVakForm(owner), m_importFolder(StripTrailingDelimiters(importFolder)), m_numbers(numbers),
      m_pages(new QTabWidget), m_grid(new TCVStringGrid), m_folder(new PathEdit(PathEdit::Folder))
{
    setObjectName(u"FormShowUpdateReportNew"_s);
    setWindowTitle(u"!!Updatereport anzeigen"_s);
    auto *buttons = new TCVButtonPanel(dsInfo, {btOK});
    m_show = buttons->AddCustomButton(u"btnShow"_s, u"!!Anzeigen"_s, [this] { ShowCheckedReports(); });
    m_pages->setObjectName(u"PG_Control"_s);
    m_pages->addTab(NewReportsPage(), u"!!Updatereports"_s);
    m_pages->addTab(NewFolderPage(), u"!!Dateiablage"_s);
    LayOutDialog(this, nullptr, buttons)->addWidget(m_pages);
    // Going back to the reports without a valid folder leads straight to the folder page again.
    // The signal that this second change sends does nothing, as the page is then no longer
    // ReportsPage.
    connect(m_pages, &QTabWidget::currentChanged, this, Guarded([this] {
                if (m_pages->currentIndex() == ReportsPage)
                    UpdatePageState();
            }));
    PrepareLayout();
    ResizeToText(80, 22);

    // Comes after both pages are built, since ShowReports reads the edit, fills the grid and picks
    // the page.
    m_folder->SetValue(GetConfig().Read(reportFolder));
    ShowReports();
}

QWidget *TFormShowUpdateReportNew::NewReportsPage()
{
    auto *page = new QWidget;
    page->setObjectName(u"tsh_ShowReport"_s);
    m_grid->setObjectName(u"gridReports"_s);
    m_grid->SetColumns({{u"!!Update-Nr"_s, 30}, {u"!!Installiert am"_s, 22}});
    m_grid->OnCellStyle = [this](int row, int column, CellStyle &style) {
        if (column == 0)
            style.check = m_checked.contains(row) ? Qt::Checked : Qt::Unchecked;
    };
    m_grid->OnCheck = [this](int row, int) {
        // remove() tells whether the row was in the set, so one click flips the tick: row 3 is
        // inserted when absent and taken out when present.
        if (!m_checked.remove(row))
            m_checked.insert(row);
    };
    (new QVBoxLayout(page))->addWidget(m_grid);
    return page;
}

QWidget *TFormShowUpdateReportNew::NewFolderPage()
{
    auto *page = new QWidget;
    page->setObjectName(u"tsh_Config"_s);
    auto *label = new QLabel(u"!!Ablageverzeichnis für die Updatereports"_s);
    label->setBuddy(m_folder);
    m_folder->setObjectName(u"edtUpdReportPath"_s);
    m_folder->SetDialog({.title = u"!!Ordner wählen"_s});
    m_folder->OnExit = [this] { LeaveFolderEdit(); };
    m_folder->OnKeyDown = [this](const QKeyEvent &event) {
        const bool isEnter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
        if (isEnter) { // takes the folder, and does not close the window
            // Losing the focus is what brings in LeaveFolderEdit by way of OnExit. If the folder
            // is still not valid after that, the user is put back into the edit.
            m_pages->setFocus();
            if (!IsFolderValid())
                m_folder->setFocus();
        }
        return isEnter;
    };
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(label);
    layout->addWidget(m_folder);
    layout->addStretch();
    return page;
}

bool TFormShowUpdateReportNew::IsFolderValid() const
{
    const QString folder = m_folder->GetValue();
    return !folder.isEmpty() && UniDirectoryExists(folder);
}

void TFormShowUpdateReportNew::LeaveFolderEdit()
{
    const QString folder = m_folder->GetValue();
    // The order of the conditions matters: only a named, missing folder raises the question, only
    // a yes makes the folder, and only a failure to make it shows the message. After a no or a
    // failure, ApplyReportFolder finds the folder invalid and keeps the stored setting.
    if (!folder.isEmpty() && !UniDirectoryExists(folder) &&
        AskYesNo(TranslateWideText(u"!!Das Verzeichnis existiert nicht!"_s) + u"\r\n"_s +
                 TranslateWideText(u"!!Soll das Verzeichis angelegt werden?"_s)) == mbYes &&
        !UniForceDirectories(folder)) {
        ShowErrorMessage(WideFormatText(TranslateWideText(u"!!Verzeichnis %s konnte nicht angelegt werden"_s),
                                        {m_folder->GetText()}));
    }
    ApplyReportFolder();
}

void TFormShowUpdateReportNew::ApplyReportFolder()
{
    if (!IsFolderValid()) {
        UpdatePageState();
        return;
    }
    GetConfig().Write(reportFolder, StripTrailingDelimiters(m_folder->GetValue()));
    ShowReports();
}

void TFormShowUpdateReportNew::ShowReports()
{
    if (IsFolderValid()) {
        CopyNewReports();
        FillReportList();
    }
    UpdatePageState();
}

QString TFormShowUpdateReportNew::GetReportFile(const QString &name) const
{
    return StripTrailingDelimiters(m_folder->GetValue()) + u'\\' + name + u'\\' + updateReportFile;
}

// What cannot be copied is missing in the list, that is all.
void TFormShowUpdateReportNew::CopyNewReports() const
{
    for (const QString &number : m_numbers) {
        const QString source = m_importFolder + u'\\' + number;
        // Derived from the report's own path, so that the copies land where FillReportList and
        // ShowCheckedReports look for them.
        const QString target = UniExtractFileDir(GetReportFile(u"update\\"_s + number));
        // Caught for each number: a failure ends the copying for that update, and the next one is
        // still tried.
        try {
            for (const QString &file : ListReportFiles(source))
                CopyFileWithProgress(source + u'\\' + file, target + u'\\' + file);
        } catch (const std::exception &e) {
            qWarning("%s", qUtf8Printable(GetExceptionTextW(e)));
        }
    }
}

void TFormShowUpdateReportNew::FillReportList()
{
    m_grid->Clear();
    // Ticks are row numbers and would point at other updates once the rows are new.
    m_checked.clear();
    const QString folder = StripTrailingDelimiters(m_folder->GetValue()) + u"\\update"_s;
    for (const QString &number : FindFoldersByMode(folder, RelativeTopOnly)) {
        const QString name = u"update\\"_s + number;
        TDateTime installed = 0;
        // The date of installation is the write time of the report page. A folder without that
        // page still gets a row, with an empty date.
        const bool exists = GetFileWriteTime(GetReportFile(name), installed);
        m_grid->AddRow(
            {name, exists ? FromDateTime(installed).toString(ShortDateFormat() + u' ' + LongTimeFormat()) : QString()},
            {name, {}});
    }
}

void TFormShowUpdateReportNew::UpdatePageState()
{
    const bool isValid = IsFolderValid();
    m_show->setEnabled(isValid);
    m_pages->setCurrentIndex(isValid ? ReportsPage : FolderPage);
}

void TFormShowUpdateReportNew::ShowCheckedReports() const
{
    for (int row = 0; row < m_grid->RowCount(); ++row) {
        const QString file = GetReportFile(m_grid->GetCellValue(0, row));
        // A listed folder may lack its page, see FillReportList, so a ticked row alone is not
        // enough to open it.
        if (m_checked.contains(row) && IsExistingFile(file))
            ProgramLauncher::OpenDocument(file);
    }
}

void ShowInstalledUpdateReports(QObject *owner, const QString &importFolder, const QStringList &numbers)
{
    TFormShowUpdateReportNew(owner, importFolder, numbers).ShowModal();
}

#include "moc_installed_reports.cpp"
