/*
 * Carries the import wizards from the choice of files to the finished run. Derived forms register
 * their sources and add the pages; the numbers of these pages are kept in the sources, and
 * ShowPage uses them to prepare a page just before it appears. On the last page but one the order
 * is made and checked, and m_isChecked then decides whether the run can start. Run saves the
 * settings and makes a new order from the same edits.
 */
#include "import/forms/import_wizard.h"

#include "import/forms/mapping_page.h"
#include "import/forms/text_format_page.h"

#include "ui/dialog_frame.h"
#include "ui/multi_file_edit.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>

namespace
{
// One value for all import wizards, and read and written outside the variant.
const Setting<bool> backgroundProcess{u"PELMAR\\BackgroundProcess"_s, false};
} // namespace

TVakImportWizardForm::TVakImportWizardForm(QObject *owner)
    : WizardForm(owner), m_background(new QCheckBox(u"!!Anwendung als Icon während des Imports"_s)),
      m_problems(new QPlainTextEdit)
{
}

// The sources are kept in a std::list so that the returned reference outlives later calls. The
// file edit has no parent until AddFileList puts it into a layout.
ImportSource &TVakImportWizardForm::AddSource(const QString &editName, const ImportKeys &keys, bool isRequired)
{
    auto *files = new TCVMultiFileEdit;
    files->setObjectName(editName);
    files->SetDialog({.filter = u"!!Excel und ASCII Dateien (*.xls*,*.txt,*.seq,*.asc,*.csv)|"
                                "*.xls*;*.txt;*.seq;*.asc;*.csv"_s});
    return m_sources.emplace_back(ImportSource{.files = files, .keys = keys, .isRequired = isRequired});
}

void TVakImportWizardForm::AddFileList(QVBoxLayout &layout, const QString &caption, const ImportSource &source)
{
    auto *label = new QLabel(caption);
    label->setBuddy(source.files);
    layout.addWidget(label);
    layout.addWidget(source.files, 1);
}

void TVakImportWizardForm::AddFilesPage(const QString &name, QWidget *page)
{
    // Pages count from 0, so the count before adding is the number of the new page.
    m_filesPage = GetPageCount();
    AddPage(name, u"!!Dateien auswählen..."_s, page);
}

void TVakImportWizardForm::AddFormatPage(ImportSource &source, const QString &name)
{
    // The pointer also tells the other methods that this source has a format page; where it is
    // null, they skip the format.
    source.format = new TFormFormatExcelAscii(this);
    source.formatPage = GetPageCount();
    AddPage(name, u"!!Format der ASCII-Datei..."_s, NewPageOf(*source.format));
}

// The source needs a format page too, because PreparePage takes the text options for the preview
// from it.
void TVakImportWizardForm::AddMappingPage(ImportSource &source, const QString &name, const QString &caption)
{
    source.mapping = new TFormFormatExcel(this);
    source.mappingPage = GetPageCount();
    AddPage(name, caption, NewPageOf(*source.mapping));
}

void TVakImportWizardForm::AddRunPages()
{
    m_problems->setObjectName(u"MemoFehler"_s);
    m_problems->setReadOnly(true);
    m_background->setObjectName(u"cb_prio"_s);
    auto *check = new QWidget;
    auto *checkLayout = new QVBoxLayout(check);
    checkLayout->addWidget(m_problems);
    checkLayout->addWidget(m_background);
    // ShowPage finds this page by counting from the end, so no page may be added after these two.
    // In a wizard with files, format, check and run as pages 0 to 3, it is 4 - 2 = 2.
    AddPage(u"tshPRUEFUNG"_s, u"!!Einstellungen werden geprüft..."_s, check);
    AddRunPage(u"tshIMPORT"_s, u"!!Import läuft..."_s, u"ListBoxLog"_s, u"LabelInfo"_s);
}

QGroupBox *TVakImportWizardForm::NewLogBox(const QString &boxName, const QString &editName,
                                           const Setting<bool> &isWritten, const Setting<FilePath> &fileName)
{
    m_logBox = new QGroupBox(u"!!Logdatei"_s);
    m_logBox->setObjectName(boxName);
    m_logBox->setCheckable(true);
    m_logFile = new PathEdit(PathEdit::File);
    m_logFile->setObjectName(editName);
    m_logFile->SetDialog({.filter = u"!!Alle Dateien(*.*)|*.*"_s});
    (new QVBoxLayout(m_logBox))->addWidget(m_logFile);
    // The check mark of the box itself is the setting that says whether a log is written.
    m_settings.Add(isWritten, m_logBox);
    m_settings.Add(fileName, m_logFile);
    return m_logBox;
}

// What a source has no page for keeps the defaults of ImportTable.
ImportTable TVakImportWizardForm::GetTable(const ImportSource &source)
{
    ImportTable table{.files = source.files->GetFiles(), .isRequired = source.isRequired};
    if (source.format)
        table.textOptions = source.format->GetOptions();
    if (source.mapping) {
        table.hasHeader = source.mapping->HasHeader();
        table.mapping = source.mapping->GetMapping();
    }
    return table;
}

void TVakImportWizardForm::LoadSettings()
{
    TVakConfig &config = GetConfig();
    m_background->setChecked(config.Read(backgroundProcess));
    // Applies to all reads below and is taken back on return, so that other readers of the
    // configuration don't end up in this variant.
    const QScopedValueRollback variant(config.ReadVariant, SelectedVariant);
    for (const ImportSource &source : m_sources) {
        source.files->SetFiles(config.ReadFileNameList(source.keys.files));
        if (source.format)
            source.format->LoadFromConfig(config, source.keys.format);
        if (source.mapping)
            source.mapping->LoadFromConfig(config, source.keys.mapping);
    }
    m_settings.Load(config);
}

void TVakImportWizardForm::SaveSettings()
{
    TVakConfig &config = GetConfig();
    ConfigCache cache(config);
    config.Write(backgroundProcess, m_background->isChecked());
    const QScopedValueRollback variant(config.WriteVariant, SelectedVariant);
    // Has to use the same keys and the same variant as LoadSettings, or the next wizard would not
    // find what was saved here.
    for (const ImportSource &source : m_sources) {
        config.WriteFileNameList(source.keys.files, source.files->GetFiles());
        if (source.format)
            source.format->SaveToConfig(config, source.keys.format);
        if (source.mapping)
            source.mapping->SaveToConfig(config, source.keys.mapping);
    }
    m_settings.Store(config);
    cache.Finish();
}

bool TVakImportWizardForm::IsPageNeeded(int page) const
{
    // A page is left out only when it is the format page of a source without text files. With
    // a.xlsx alone the format page is skipped; with a.xlsx and b.csv it is shown. Pages that
    // belong to no source's format are always needed.
    return std::ranges::none_of(m_sources, [page](const ImportSource &source) {
        return source.format && source.formatPage == page && !source.files->HasNonExcelFile();
    });
}

bool TVakImportWizardForm::CheckPage()
{
    if (GetPage() != m_filesPage)
        return true;
    for (const ImportSource &source : m_sources) {
        // Stops at the first source with a problem, so that the focus lands in the list the
        // message is about.
        const QString problem = FindFileProblem(GetTable(source), false);
        if (problem.isEmpty())
            continue;
        source.files->setFocus();
        source.files->FocusFirstMissingFile();
        ShowErrorMessage(problem);
        return false;
    }
    return true;
}

void TVakImportWizardForm::ShowPage(int page)
{
    // When the preparation fails, as when the user aborts at a mapping page, the form stays where
    // it is.
    if (!PreparePage(page))
        return;
    // A result holds for one visit of the check page. Whoever goes back may change something, so
    // the check is made again on return.
    m_isChecked = false;
    if (page == GetPageCount() - 2)
        ShowCheck();
    WizardForm::ShowPage(page);
}

bool TVakImportWizardForm::PreparePage(int page)
{
    const WaitCursor waiting;
    for (const ImportSource &source : m_sources) {
        if (source.format && page == source.formatPage)
            source.format->PreviewFirstTextFile(source.files->GetFiles());
        if (source.mapping && page == source.mappingPage) {
            // The options go first, because they make the mapping page forget its file and read it
            // anew. Without a chosen file value(0) is empty, equals the forgotten name, and
            // SetFileName returns true at once.
            source.mapping->SetTextOptions(source.format->GetOptions());
            return source.mapping->SetFileName(source.files->GetFiles().value(0));
        }
    }
    return true;
}

void TVakImportWizardForm::ShowCheck()
{
    QStringList problems;
    MakeLoggedOrder()->Check(GetDbs(), problems);
    // Has to be read before the message of success joins the list, which would otherwise no longer
    // be empty.
    m_isChecked = problems.isEmpty();
    if (m_isChecked)
        problems << TranslateWideText(u"!!Prüfung erfolgreich"_s);
    m_problems->setPlainText(problems.join(u'\n'));
}

// Adds the log to what the derived form returns. m_logBox is used unasked, so every wizard has to
// call NewLogBox while it builds its pages.
std::unique_ptr<ImportOrder> TVakImportWizardForm::MakeLoggedOrder() const
{
    auto order = MakeOrder();
    if (m_logBox->isChecked())
        order->log = {.fileName = m_logFile->GetValue(), .isUnicode = GetConfig().IsUnicodeLogFile()};
    return order;
}

bool TVakImportWizardForm::CanStart() const
{
    return WizardForm::CanStart() && m_isChecked;
}

void TVakImportWizardForm::UpdateButtons()
{
    WizardForm::UpdateButtons();
    // Follows the same condition under which Run saves the settings.
    Buttons().GetButton(btUebernehmen)->setEnabled(!GetConfig().IsReadOnly(false));
}

void TVakImportWizardForm::Run()
{
    // Before the import, so that the choices are kept even when the run fails.
    if (!GetConfig().IsReadOnly(false))
        SaveSettings();
    if (m_background->isChecked())
        SendToBackground();
    // Brings the form back also when the import ends with an exception.
    const auto finish = qScopeGuard([this] {
        if (m_background->isChecked())
            RestoreFromBackground();
    });
    // The order is a temporary that lives until RunImport returns. It is made afresh and is not
    // the object that ShowCheck looked at.
    RunImport(GetDbs(), *MakeLoggedOrder(), *this, m_result);
}

#include "moc_import_wizard.cpp"
