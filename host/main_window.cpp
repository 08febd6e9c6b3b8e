#include "host/main_window.h"

#include "base/language_plugins.h"
#include "base/translation.h"

MainWindow::MainWindow(Role role) : m_languages(this)
{
    setObjectName(u"MainWindow"_s);
    setWindowTitle(role == Role::Authoring ? u"!!Katalogbearbeitung"_s : u"!!Teilekatalog"_s);

    QMenu *fileMenu = menuBar()->addMenu(u"!!&Datei"_s);
    AddLanguages(fileMenu->addMenu(u"!!&Sprache"_s));
    fileMenu->addSeparator();
    fileMenu->addAction(u"!!&Beenden"_s, QKeySequence::Quit, this, &QWidget::close);

    auto *noCatalogue = new QLabel(u"!!Es ist kein Katalog geöffnet."_s);
    noCatalogue->setObjectName(u"NoCatalogue"_s);
    noCatalogue->setAlignment(Qt::AlignCenter);
    setCentralWidget(noCatalogue);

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
            [this](QAction *action) { SetLanguage(action->data().toString()); });
}

void MainWindow::SetLanguage(const QString &code)
{
    const QString language = UpperCaseText(code);
    // Without any plug-in the program speaks German.
    if (!GetLanguagePluginManager()->HasLanguage(language) && language != "DE"_L1)
        throw CVException(TranslateText(u"!!Die Sprache \"%1\" ist nicht installiert."_s).arg(code));
    SetTranslationLanguage(language);
    TranslateComponentTree(this);
    for (QAction *action : m_languages.actions())
        action->setChecked(action->data() == language);
    if (m_qtTexts.load(u"qtbase_"_s + LowerCaseText(code), QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&m_qtTexts);
    else
        QCoreApplication::removeTranslator(&m_qtTexts);
}
