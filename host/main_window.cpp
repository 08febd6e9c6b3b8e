#include "host/main_window.h"

#include "host/catalogue.h"
#include "host/plugin_library.h"
#include "host/sample_catalogue.h"

#include "hostlink/host_link.h"
#include "serialstart/customer_start_form.h"

#include "base/language_plugins.h"
#include "base/translation.h"
#include "ui/guarded.h"
#include "ui/message_dialogs.h"

namespace
{
// Without any plug-in the program speaks German.
bool IsInstalled(const QString &language)
{
    return GetLanguagePluginManager()->HasLanguage(language) || language == "DE"_L1;
}
} // namespace

MainWindow::MainWindow(Role role, Catalogue &catalogue)
    : m_catalogue(catalogue), m_pages(new QStackedWidget), m_message(new QLabel(u"!!Es ist kein Katalog geöffnet."_s)),
      m_startPanel(new QWidget), m_languages(this)
{
    setObjectName(u"MainWindow"_s);
    setWindowTitle(role == Role::Authoring ? u"!!Katalogbearbeitung"_s : u"!!Teilekatalog"_s);

    QMenu *fileMenu = menuBar()->addMenu(u"!!&Datei"_s);
    fileMenu->addAction(u"!!Katalog ö&ffnen..."_s, QKeySequence::Open, this,
                        Guarded(this, &MainWindow::ChooseCatalogue));
    fileMenu->addAction(u"!!&Beispielkatalog öffnen"_s, this, Guarded([this] { OpenSampleCatalogue(m_catalogue); }));
    fileMenu->addSeparator();
    AddLanguages(fileMenu->addMenu(u"!!&Sprache"_s));
    fileMenu->addSeparator();
    fileMenu->addAction(u"!!&Beenden"_s, QKeySequence::Quit, this, &QWidget::close);

    m_message->setObjectName(u"Message"_s);
    m_message->setAlignment(Qt::AlignCenter);
    m_pages->addWidget(m_message);
    m_pages->addWidget(m_startPanel);
    setCentralWidget(m_pages);
    connect(&m_catalogue, &Catalogue::Changed, this, Guarded(this, &MainWindow::ShowCatalogue));

    const QFontMetrics metrics = fontMetrics();
    resize(metrics.averageCharWidth() * 130, metrics.lineSpacing() * 40);
}

void MainWindow::AddLanguages(QMenu *menu)
{
    const TCVLPluginManager *plugins = GetLanguagePluginManager();
    for (int i = 0; i < plugins->Count(); ++i) {
        const TCVLPlugin &plugin = plugins->GetPlugin(i);
        QAction *action = m_languages.addAction(plugin.FullName);
        action->setCheckable(true);
        action->setData(plugin.Code);
        menu->addAction(action);
    }
    connect(&m_languages, &QActionGroup::triggered, this,
            Guarded([this](QAction *action) { SetLanguage(action->data().toString()); }));
}

void MainWindow::SetLanguage(const QString &code)
{
    const QString language = UpperCaseText(code);
    if (!IsInstalled(language))
        throw CVException(TranslateText(u"!!Die Sprache \"%1\" ist nicht installiert."_s).arg(code));
    if (m_catalogue.IsOpen())
        m_catalogue.SetLanguage(language);
    ShowLanguage(language);
}

void MainWindow::ShowLanguage(const QString &language)
{
    SetTranslationLanguage(language);
    TranslateComponentTree(this);
    for (QAction *action : m_languages.actions())
        action->setChecked(action->data() == language);
    if (m_qtTexts.load(u"qtbase_"_s + LowerCaseText(language), QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&m_qtTexts);
    else
        QCoreApplication::removeTranslator(&m_qtTexts);
}

void MainWindow::ChooseCatalogue()
{
    QString fileName;
    if (ExecuteOpenFileDialog(u"cvk"_s, TranslateText(u"!!Kataloge (*.cvk)"_s) + u"|*.cvk"_s, {},
                              TranslateText(u"!!Katalog öffnen"_s), fileName))
        m_catalogue.Open(fileName);
}

void MainWindow::ShowCatalogue()
{
    m_pages->setCurrentWidget(m_message);
    if (!m_catalogue.IsOpen())
        return;
    const QString language = m_catalogue.Config().GetViewerLanguage();
    ShowLanguage(IsInstalled(language) ? language : u"EN"_s);
    // The library reads its settings as soon as it is there.
    if (!std::exchange(m_libraryLoaded, true))
        LoadPluginLibrary(*this);
    if (!m_catalogue.Config().GetPelmarIstRunning())
        ShowStartDialog();
}

void MainWindow::ShowStartDialog()
{
    static MainWindow *window;
    window = this;
    GetHostLink().procedures.Set(HostCallback::StartCatalogue, [](const THostStartRecord *start) {
        window->StartCatalogue(QString::fromUtf16(start->node), QString::fromUtf16(start->nodeVersion));
    });
    m_pages->setCurrentWidget(m_startPanel);
    ::ShowStartDialog(m_catalogue.FormOwner(), TFormBrannokStartDlgEinstiegMain::New, {.parent = m_startPanel});
}

bool MainWindow::event(QEvent *event)
{
    if (event->type() != HostCommandEvent::Number)
        return QMainWindow::event(event);
    const auto *command = static_cast<HostCommandEvent *>(event);
    return RunCommand(QString::fromUtf16(command->command), command->kind == HostCommandEvent::Query);
}

bool MainWindow::RunCommand(const QString &command, bool onlyAsk)
{
    m_receivedCommands << (onlyAsk ? u"?\t"_s : QString()) + command;
    return true;
}

void MainWindow::StartCatalogue(const QString &node, const QString &version)
{
    m_receivedCommands << u"start\t"_s + node + u'\t' + version;
}
