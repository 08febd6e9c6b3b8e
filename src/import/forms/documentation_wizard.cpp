#include "import/forms/documentation_wizard.h"

#include "import/documentation_import.h"

#include "base/translation.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>

namespace
{
const QString documentationKey = u"Plugin\\BrannokStart\\Import\\Documentation"_s;

class TFormImportDocumentation : public TVakImportWizardForm
{
public:
    explicit TFormImportDocumentation(QObject *owner);

    bool CheckPage() override;

protected:
    void CheckSettings(QStringList &problems) override;
    bool Import(ImportRun &run) override;

private:
    QWidget *NewFilesPage();
    QComboBox *NewEnumerationBox(const QString &name, const QString &setting);
    QCheckBox *NewOptionBox(const QString &name, const QString &caption, const QString &setting);
    QString FindEnumerationProblem() const;

    ImportSource &m_uses;
    ImportSource &m_serviceInfos;
    QComboBox *const m_plants;
    QComboBox *const m_series;
    QComboBox *const m_documentTypes;
    QCheckBox *const m_externalView;
    QCheckBox *const m_onlyKnownDocuments;
    QCheckBox *const m_deleteAllChapters;
};

TFormImportDocumentation::TFormImportDocumentation(QObject *owner)
    : TVakImportWizardForm(owner), m_uses(AddSource(u"edtImportFiles"_s, documentationKey + u"\\FileNames"_s)),
      m_serviceInfos(AddSource(u"edtTEISEI"_s, documentationKey + u"\\TEISEI"_s, false)),
      m_plants(NewEnumerationBox(u"cbxEnumWerk"_s, u"Werk"_s)),
      m_series(NewEnumerationBox(u"cbxEnumBaureihe"_s, u"Baureihe"_s)),
      m_documentTypes(NewEnumerationBox(u"cbxEnumDokumentenart"_s, u"Dokumentenart"_s)),
      m_externalView(NewOptionBox(u"cbxExtView"_s, u"!!Externe Anzeige"_s, u"ExtView"_s)),
      m_onlyKnownDocuments(NewOptionBox(u"cbxCreateOnlyWithDocId"_s,
                                        u"!!Kapiteleintrag nur anlegen wenn Dokumentennummer vorhanden"_s,
                                        u"CreateOnlyWithID"_s)),
      m_deleteAllChapters(
          NewOptionBox(u"cbxDeleteAllCapters"_s, u"!!Vorhandene Kapitelstruktur löschen"_s, u"DeleteOld"_s))
{
    setObjectName(u"FormImportDocumentation"_s);
    setWindowTitle(u"!!Dokumentation zu Geräten"_s);
    AddFilesPage(u"tshDateiwahl"_s, NewFilesPage());
    AddFormatPage(m_uses, u"tshAsciiTxt"_s, documentationKey + u"\\FelderAscii"_s);
    AddRunPages();
    PrepareLayout();
    ResizeToText(110, 36);
    LoadSettings();
    ShowPage(0);
}

QComboBox *TFormImportDocumentation::NewEnumerationBox(const QString &name, const QString &setting)
{
    auto *box = new QComboBox;
    box->setObjectName(name);
    box->addItems(GetDbs().GetEnumNames());
    Settings().Add(Setting<QString>{documentationKey + u"\\Enum\\"_s + setting}, box);
    return box;
}

QCheckBox *TFormImportDocumentation::NewOptionBox(const QString &name, const QString &caption, const QString &setting)
{
    auto *box = new QCheckBox(caption);
    box->setObjectName(name);
    Settings().Add(Setting<bool>{documentationKey + u'\\' + setting, false}, box);
    return box;
}

QWidget *TFormImportDocumentation::NewFilesPage()
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    AddFileList(*layout, u"!!Navigationsstruktur:"_s, m_uses);
    AddFileList(*layout, u"!!Technik-/Serviceinfos:"_s, m_serviceInfos);
    auto *enumerations = new QGroupBox(u"!!Textmapping über Aufzählungstypen"_s);
    auto *enumerationsLayout = new QFormLayout(enumerations);
    enumerationsLayout->addRow(u"!!Werk:"_s, m_plants);
    enumerationsLayout->addRow(u"!!Baureihe"_s, m_series);
    enumerationsLayout->addRow(u"!!Dokumentenart"_s, m_documentTypes);
    auto *others = new QGroupBox(u"!!Sonstige Einstellungen"_s);
    auto *othersLayout = new QVBoxLayout(others);
    for (QCheckBox *box : {m_externalView, m_onlyKnownDocuments, m_deleteAllChapters})
        othersLayout->addWidget(box);
    auto *groups = new QHBoxLayout;
    groups->addWidget(enumerations, 1);
    groups->addWidget(others, 1);
    layout->addLayout(groups);
    layout->addWidget(NewLogBox(
        u"GbLogfile"_s, u"FneLogFile"_s, {documentationKey + u"\\WithLog"_s, false},
        {documentationKey + u"\\LogFile"_s, GetConfig().ExpandRelativePath(u"Log\\ImportProductDocumentation.log"_s)}));
    return page;
}

// Empty when all are chosen.
QString TFormImportDocumentation::FindEnumerationProblem() const
{
    for (const QComboBox *box : {m_plants, m_series, m_documentTypes}) {
        if (box->currentIndex() < 0)
            return TranslateWideText(u"!!Zweisung von Aufzählungtypen wird benötigt"_s);
    }
    return {};
}

bool TFormImportDocumentation::CheckPage()
{
    if (!TVakImportWizardForm::CheckPage())
        return false;
    const QString problem = FindEnumerationProblem();
    if (!problem.isEmpty())
        ShowErrorMessage(problem);
    return problem.isEmpty();
}

void TFormImportDocumentation::CheckSettings(QStringList &problems)
{
    TVakImportWizardForm::CheckSettings(problems);
    if (const QString problem = FindEnumerationProblem(); !problem.isEmpty())
        problems << problem;
}

bool TFormImportDocumentation::Import(ImportRun &run)
{
    run.Message(TranslateWideText(u"!!Import"_s) + u' ' + windowTitle());
    const ImportTable uses = GetTable(m_uses);
    ImportTable serviceInfos = GetTable(m_serviceInfos);
    serviceInfos.textOptions = uses.textOptions;
    const DocumentationOptions options = {.plants = m_plants->currentText(),
                                          .series = m_series->currentText(),
                                          .documentTypes = m_documentTypes->currentText(),
                                          .isExternalView = m_externalView->isChecked(),
                                          .onlyKnownDocuments = m_onlyKnownDocuments->isChecked(),
                                          .deletesAllChapters = m_deleteAllChapters->isChecked()};
    const bool isDone = DocumentationImport(run, GetVisObject(), uses, serviceInfos, options).Execute();
    if (isDone)
        run.Message(TranslateWideText(u"!!Import beeendet"_s), mlNormal, true);
    return isDone;
}
} // namespace

void ShowDeviceDocumentationImport(QObject *owner)
{
    TFormImportDocumentation form(owner);
    form.GetConfig().IsReadOnly(true);
    form.ShowModal();
}

ImportResult ImportDeviceDocumentation(QObject *owner, const QString &usageFiles, const QString &teiSeiFiles,
                                       const QString &logFile)
{
    return TFormImportDocumentation(owner).RunUnattended({usageFiles, teiSeiFiles}, logFile);
}
