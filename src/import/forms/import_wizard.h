#pragma once

#include "import/import_order.h"
#include "ui/setting_edits.h"
#include "ui/wizard_form.h"

#include <list>

class QGroupBox;
class QPlainTextEdit;
class QVBoxLayout;
class TCVMultiFileEdit;
class TFormFormatExcel;
class TFormFormatExcelAscii;

// Files of one kind that a wizard imports, and how they are read. Without a mapping their columns are fixed.
struct ImportSource {
    TCVMultiFileEdit *files = nullptr;
    TFormFormatExcelAscii *format = nullptr;
    TFormFormatExcel *mapping = nullptr;
    ImportKeys keys;
    bool isRequired = true;
    int formatPage = -1;
    int mappingPage = -1;
};

// Base of the import wizards. First the user says which files are imported and how they are read, then a page checks
// all of it, and the last one shows the run. A wizard makes its pages in their order, and then loads its settings:
//
//     TFormImport::TFormImport(QObject *owner) : TVakImportWizardForm(owner), m_parts(AddSource(u"FneParts"_s, keys))
//     {
//         auto *page = new QWidget;
//         ... // with AddFileList(...) and NewLogBox(...)
//         AddFilesPage(u"tshDateiwahl"_s, page);
//         AddFormatPage(m_parts, u"tshAscii"_s);
//         AddMappingPage(m_parts, u"tshExcel"_s, u"!!Teile einlesen..."_s);
//         AddRunPages();
//         PrepareLayout();
//         LoadSettings();
//         ShowPage(0);
//     }
class TVakImportWizardForm : public WizardForm
{
    Q_OBJECT

public:
    // Of the last run.
    const ImportResult &GetResult() const { return m_result; }

    void ShowPage(int page) override;
    bool CheckPage() override;

protected:
    explicit TVakImportWizardForm(QObject *owner);

    // The reference holds as long as the form.
    ImportSource &AddSource(const QString &editName, const ImportKeys &keys, bool isRequired = true);
    // For the page below: the list of a source's files with its caption.
    static void AddFileList(QVBoxLayout &layout, const QString &caption, const ImportSource &source);
    // The page on which the files of all sources are chosen.
    void AddFilesPage(const QString &name, QWidget *page);
    void AddFormatPage(ImportSource &source, const QString &name);
    void AddMappingPage(ImportSource &source, const QString &name, const QString &caption);
    // The last two pages.
    void AddRunPages();
    // A check box for the log file with its name.
    QGroupBox *NewLogBox(const QString &boxName, const QString &editName, const Setting<bool> &isWritten,
                         const Setting<FilePath> &fileName);
    // What the user has chosen.
    static ImportTable GetTable(const ImportSource &source);
    // Further settings, which are loaded and saved with the others.
    SettingEdits &Settings() { return m_settings; }

    // In the variant, where there is one.
    virtual void LoadSettings();
    void SaveSettings() override;
    QString SelectedVariant;

    // What the pages say, but for the log.
    virtual std::unique_ptr<ImportOrder> MakeOrder() const = 0;

    // Leaves out the format pages of spreadsheets.
    bool IsPageNeeded(int page) const override;
    bool CanStart() const override;
    void UpdateButtons() override;
    void Run() override;

private:
    bool PreparePage(int page);
    void ShowCheck();
    std::unique_ptr<ImportOrder> MakeLoggedOrder() const;

    std::list<ImportSource> m_sources;
    SettingEdits m_settings;
    int m_filesPage = -1;
    QGroupBox *m_logBox = nullptr;
    PathEdit *m_logFile = nullptr;
    QCheckBox *const m_background;
    QPlainTextEdit *const m_problems;
    bool m_isChecked = false; // and nothing is wrong
    ImportResult m_result;
};
