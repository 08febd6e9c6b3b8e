/*
 * Builds the main window for authors or viewers and keeps it in step with the open catalogue.
 * After the constructor has made menus, tool bar and pages, the catalogue's signals drive it: a
 * change leads to ShowCatalogue, which loads the library the first time and picks the start page
 * or the catalogue page. Commands arrive as lists of texts, from the library as events and from
 * the search window directly. They meet in RunCommand, which lets the view find the target, while
 * ShowView brings its page to the front. Filter, title and page commands follow from the page
 * shown.
 */
#include "host/main_window.h"

#include "host/authoring/assembly_menu.h"
#include "host/authoring/chapter_menu.h"
#include "host/authoring/layout_editor.h"
#include "host/authoring/list_settings_form.h"
#include "host/authoring/new_catalogue.h"
#include "host/authoring/print_catalogue.h"
#include "host/authoring/start_settings_form.h"
#include "host/authoring/table_exchange.h"
#include "host/authoring/text_search_setup.h"
#include "host/browsing/catalogue_form.h"
#include "host/browsing/parts_list_print.h"
#include "host/browsing/search_window.h"
#include "host/browsing/text_search_form.h"
#include "host/catalogue.h"
#include "host/orders/basket_form.h"
#include "host/orders/order_addresses_form.h"
#include "host/orders/quotation_list_form.h"
#include "host/path_settings_form.h"
#include "host/sample_catalogue.h"

#include "base/language_plugins.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "catalog/schematics.h"
#include "catalog/viewer_start.h"
#include "catalogprint/forms/catalogue_print.h"
#include "catalogprint/orders/order_print_config.h"
#include "catalogprint/orders/order_tables.h"
#include "catalogprint/viewer_parts_list.h"
#include "config/language_table.h"
#include "config/program_settings.h"
#include "db/database_setup.h"
#include "db/record_filter.h"
#include "dbbackends/sql_backend.h"
#include "import/forms/price_selection.h"
#include "import/forms/price_wizard.h"
#include "media/transfer/forms/connection_form.h"
#include "media/updates/update_order.h"
#include "media/updates/update_report.h"
#include "media/updates/update_selection.h"
#include "search/search_pages.h"
#include "serialstart/config_variants.h"
#include "serialstart/machine_search.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/message_dialogs.h"
#include "ui/tool_bars.h"
#include "ui/user_places.h"

namespace
{
// Without any plug-in the program speaks German.
bool IsInstalled(const QString &language)
{
    return GetLanguagePluginManager()->HasLanguage(language) || language == "DE"_L1;
}

bool HasTextSearch(TVakConfig &config)
{
    const int page = IndexOfSearchPage(config, u"Documentation"_s, false);
    return IsSearchPageOn(config, AvailSearchPages[page]);
}

QString KeyOf(const QString &caption)
{
    // For "&Datei" the sequence reads "Alt+D", of which "D" is left. A caption without a key gives
    // an empty text.
    return QKeySequence::mnemonic(caption).toString().right(1);
}

// The part, assembly or document that a command leads to.
QString NameTarget(const QStringList &command)
{
    // For BP the last pair counts: {"BP", "A", "1", "B", "2"} has five entries, so index 3 names
    // "B". For E the part at index 3 goes before the assembly at index 1.
    const bool isPath = command.value(0) == "BP"_L1; // pairs of number and version
    const QString part = command.value(0) == "E"_L1 ? command.value(3) : QString();
    return part.isEmpty() ? command.value(isPath ? command.size() - 2 : 1) : part;
}

const QString catalogueLayouts = u"!!&Kataloge..."_s;
const QString partsListLayout = u"!!&Stücklisten im Viewer..."_s;
const QString orderLayout = u"!!&Bestellungen..."_s;

// Says which entry of the menu led to the editor.
QString LayoutTitle(const QString &menuEntry)
{
    // The entry is translated first and then loses its key mark and dots, which have no place in a
    // title.
    return TranslateText(u"!!Drucklayouts"_s) + ": "_L1 + TranslateText(menuEntry).remove(u'&').remove("..."_L1);
}

// The library names its menus without a key: they get the first letter that is free.
void AddMenuKeys(const QMenuBar &bar, QString taken)
{
    // Collects the keys of all menus before any is given out, or an early menu could take the
    // letter of a later one.
    for (const QAction *menu : bar.actions())
        taken += KeyOf(menu->text());
    for (QAction *menu : bar.actions()) {
        QString text = menu->text();
        // With "DK" taken, "Drucke" cannot have its D and becomes "D&rucke".
        const auto isFree = [&](QChar ch) { return ch.isLetter() && !taken.contains(ch, Qt::CaseInsensitive); };
        const auto letter = std::find_if(text.cbegin(), text.cend(), isFree);
        // A menu that has a key keeps it, and one without a free letter stays without.
        if (!KeyOf(text).isEmpty() || letter == text.cend())
            continue;
        // Read before the insertion below, which can move the text and make the iterator invalid.
        taken += *letter;
        menu->setText(text.insert(letter - text.cbegin(), u'&'));
    }
}
} // namespace

// The steps depend on each other: the library is there before the view, which works with it, and
// AddFileMenu runs before AddToolBar, which needs the basket command made there. The signals are
// connected last, when everything their slots touch exists.
MainWindow::MainWindow(Role role, Catalogue &catalogue, bool olderProgram)
    : m_catalogue(catalogue), m_library(*this, catalogue, olderProgram), m_pages(new QStackedWidget),
      m_message(new QLabel(u"!!Es ist kein Katalog geöffnet."_s)), m_startPanel(new QWidget),
      m_startPage(ScrollWhereTooSmall(m_startPanel)), m_cataloguePanel(new QWidget), m_textPanel(new QWidget),
      m_view(new CatalogueForm(&catalogue.FormOwner(), m_library)),
      m_textSearch(new TextSearchForm(&catalogue.FormOwner())), m_filter(new QLabel), m_editFilter(new QToolButton),
      m_showEverything(new QToolButton), m_showStart(new QAction(u"!!&Maschine wählen"_s, this)),
      m_showCatalogue(new QAction(u"!!&Katalog"_s, this)), m_showTexts(new QAction(u"!!Dokumenten&suche"_s, this)),
      m_languages(this), m_catalogueCommands(this), m_visitCommands(this)
{
    setObjectName(u"MainWindow"_s);
    setWindowTitle(role == Role::Authoring ? u"!!Katalogbearbeitung"_s : u"!!Teilekatalog"_s);
    // The groups serve to switch many commands on and off at once. Left exclusive, as Qt makes
    // them, they would let only one checkable command be checked.
    for (QActionGroup *commands : {&m_catalogueCommands, &m_visitCommands})
        commands->setExclusionPolicy(QActionGroup::ExclusionPolicy::None);
    AddFileMenu(role);
    if (role == Role::Authoring) {
        AddEditMenu();
        AddImportMenu();
    } else {
        AddPrintMenu();
        AddOptionsMenu();
    }
    AddToolBar(role);
    AddPages();
    AddStatusBar();
    connect(&m_catalogue, &Catalogue::FilterChanged, this, Guarded(this, &MainWindow::ShowFilter));
    connect(&m_catalogue, &Catalogue::LanguageChanged, this, Guarded(this, &MainWindow::ShowFilter));
    // Qt calls slots in the order of connection, so ShowCatalogue has chosen the page by the time
    // ShowFilter describes the filter for it.
    connect(&m_catalogue, &Catalogue::Changed, this, Guarded(this, &MainWindow::ShowCatalogue));
    connect(&m_catalogue, &Catalogue::Changed, this, Guarded(this, &MainWindow::ShowFilter));
    // The search window is only marked here; ShowSearch replaces it at its next use.
    for (const auto signal : {&Catalogue::Changed, &Catalogue::LanguageChanged})
        connect(&m_catalogue, signal, this, [this] { m_isSearchOutdated = true; });
    // None, until a catalogue is open.
    ShowFilter();
    m_catalogueCommands.setEnabled(false);

    const QFontMetrics metrics = fontMetrics();
    resize(
        QSize(metrics.averageCharWidth() * 170, metrics.lineSpacing() * 48).boundedTo(screen()->availableSize() * 0.9));
    new WindowPlace(*this, WindowPlace::WithPosition);
}

// For commands that need an open catalogue: their group is off until there is one. What must work
// without, such as opening a catalogue, is added to its menu directly.
template <typename Run>
QAction *MainWindow::AddCommand(QMenu *menu, const QString &caption, const Run &run)
{
    return m_catalogueCommands.addAction(menu->addAction(caption, this, Guarded(run)));
}

void MainWindow::AddFileMenu(Role role)
{
    QMenu *menu = menuBar()->addMenu(u"!!&Datei"_s);
    if (role == Role::Authoring)
        menu->addAction(u"!!Ne&uer Katalog..."_s, QKeySequence::New, this,
                        Guarded([this] { NewCatalogueForm(this, m_catalogue).ShowModal(); }));
    menu->addAction(u"!!Katalog ö&ffnen..."_s, QKeySequence::Open, this, Guarded(this, &MainWindow::ChooseCatalogue));
    menu->addAction(u"!!&Beispielkatalog öffnen"_s, this, Guarded([this] { OpenSampleCatalogue(m_catalogue); }));
    menu->addSeparator();
    // The button in the status bar takes over this action, so text and enabled state are shared,
    // and ShowFilter reaches the menu entry through the button.
    m_editFilter->setDefaultAction(menu->addAction(u"!!An&zeigefilter..."_s, this, Guarded([this] { EditFilter(); })));
    m_showEverything->setDefaultAction(
        menu->addAction(u"!!&Alles zeigen"_s, this, Guarded([this] { m_catalogue.ShowEverything(); })));
    m_languageMenu = menu->addMenu(u"!!&Sprache"_s);
    OfferLanguages();
    // Connected to the group and not to single entries, so it holds when OfferLanguages makes the
    // entries anew.
    connect(&m_languages, &QActionGroup::triggered, this,
            Guarded([this](QAction *action) { SetLanguage(action->data().toString()); }));
    menu->addAction(u"!!&Laufwerke und Server..."_s, this, Guarded([this] { PathSettingsForm(this).ShowModal(); }));
    AddCommand(menu, u"!!S&uchen..."_s, [this] { ShowSearch(); })->setShortcut(QKeySequence::Find);
    if (role == Role::Viewer)
        AddViewerCommands(menu);
    else
        AddAuthorCommands(menu);
    AddCommand(menu, u"!!P&reisliste wählen..."_s, [this] {
        if (TFormSelectPreise(&m_catalogue.FormOwner()).ShowModal())
            ShowPartsListAnew();
    });
    menu->addSeparator();
    menu->addAction(u"!!B&eenden"_s, QKeySequence::Quit, this, &QWidget::close);
}

void MainWindow::AddViewerCommands(QMenu *menu)
{
    // Set for viewers only. It stays null for authors, which CountBasket tests.
    m_showBasket = AddCommand(menu, u"!!&Warenkorb..."_s, [this] { ShowBasket(); });
    m_showBasket->setShortcut(Qt::CTRL | Qt::SHIFT | Qt::Key_B); // without Shift a part is ordered
    m_view->AllowOrders([this](const TVakRecords &parts) { AddToBasket(parts); });
    QAction *quotations = AddCommand(menu, u"!!An&gebote und Bestellungen..."_s, [this] { ShowQuotations(); });
    quotations->setVisible(false);
    AddCommand(menu, u"!!A&dressen für Bestellungen..."_s,
               [this] { OrderAddressesForm(&m_catalogue.FormOwner()).ShowModal(); });
    QAction *entries = AddCommand(menu, u"!!Ein&träge einer anderen Ausgabe..."_s, [this] { AddEntries(); });
    // Whether these are shown depends on the catalogue's settings, so it is decided anew at each
    // change. The settings are read only when a catalogue is open.
    connect(&m_catalogue, &Catalogue::Changed, menu, [this, quotations, entries] {
        const bool isOpen = m_catalogue.IsOpen();
        quotations->setVisible(isOpen && m_catalogue.Config().Read(Settings::quotationSystem));
        entries->setVisible(!isOpen || !IsOnDatabaseServer(m_catalogue.Config()));
    });
}

void MainWindow::AddAuthorCommands(QMenu *menu)
{
    AddCommand(menu, u"!!S&tücklisten und Teilesuche..."_s, [this] { EditLists(); });
    AddCommand(menu, u"!!Stücklisten und Teilesuche einer &Variante..."_s, [this] { EditVariantLists(); });
    AddCommand(menu, u"!!Start des Vie&wers..."_s, [this] { EditStart(); });
    AddCommand(menu, u"!!Date&nbank..."_s, [this] { m_catalogue.Database().Configure(); });
    AddCommand(menu, u"!!Katalo&g drucken..."_s, [this] {
        PrintCatalogue(m_catalogue.FormOwner(), GetAssembly());
    })->setShortcut(QKeySequence::Print);
    QMenu *layouts = menu->addMenu(u"!!&Drucklayouts"_s);
    // The submenu itself joins the group, which puts its entries out of reach while no catalogue
    // is open, though they are not in the group.
    m_catalogueCommands.addAction(layouts->menuAction());
    layouts->addAction(catalogueLayouts, this, Guarded([this] { EditLayouts(); }));
    layouts->addAction(partsListLayout, this, Guarded([this] { EditPartsListLayout(); }));
    layouts->addAction(orderLayout, this,
                       Guarded([this] { EditLayout(orderLayout, *MakePrintObject<TPrintConfigBestell>()); }));
    AddCommand(menu, u"!!V&olltextindex..."_s, [this] { ShowTextSearchSetup(&m_catalogue.FormOwner()); });
    AddCommand(menu, u"!!A&ktualisierungen einrichten..."_s, [this] {
        ShowConnectionConfig(
            &m_catalogue.FormOwner(), u"!!Konfiguration Aktualisierung..."_s,
            {.rootKey = updateConnectionKey,
             .options = {{Settings::updatesEnabled, u"!!Neue Medien können aktualisiert werden"_s},
                         {Settings::updateReport, u"!!Updates bringen einen Bericht mit"_s},
                         {Settings::updateProtection, u"!!Auch Programm und Einstellungen können aktualisiert werden"_s,
                          u"!!Medien, die vorher erstellt wurden, nehmen keine Updates der "
                          "Einstellungen an. Sie müssen neu erstellt werden."_s}}});
    });
}

void MainWindow::AddEditMenu()
{
    QMenu *menu = menuBar()->addMenu(u"!!&Bearbeiten"_s);
    AddAssemblyMenu(*menu, m_catalogue, *m_view);
    menu->addSeparator();
    AddChapterMenu(*menu, m_catalogue, *m_view);
}

// The library adds its own imports.
void MainWindow::AddImportMenu()
{
    const QString name = u"!!&Import"_s;
    QMenu *menu = menuBar()->addMenu(name);
    // The name keeps the caption before translation. AddLibraryCommand finds the menu by it, and
    // ShowLanguage starts from it at each change of language.
    menu->setObjectName(name);
    m_libraryMenus << menu;
    AddCommand(menu, u"!!&Preise importieren..."_s, [this] {
        if (ShowPriceImport(&m_catalogue.FormOwner()))
            ShowPartsListAnew();
    });
    AddCommand(menu, u"!!&Tabellen importieren..."_s, [this] {
        if (ChooseTablesToImport(m_catalogue, m_library))
            m_view->DatabaseChanged();
    });
    AddCommand(menu, u"!!Tabellen &exportieren..."_s, [this] { ChooseFolderToExport(m_catalogue); });
}

void MainWindow::AddOptionsMenu()
{
    AddCommand(menuBar()->addMenu(u"!!&Optionen"_s), u"!!&Aktualisierung..."_s, [this] { ShowUpdates(); });
}

void MainWindow::AddToolBar(Role role)
{
    auto *bar = new TCVToolBar(nullptr, tstSmall);
    bar->setObjectName(u"Pages"_s);
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    m_view->AddVisitCommands(*bar);
    // The bar holds nothing but the visit commands at this point. Run later, this would also take
    // in the page commands, and ShowPage would switch them off with the others.
    for (QAction *command : bar->actions())
        m_visitCommands.addAction(command);
    addToolBar(bar);
    setContextMenuPolicy(Qt::NoContextMenu); // Qt's own one would only hide the bar
    m_showStart->setEnabled(false);
    m_showCatalogue->setEnabled(false);
    m_showTexts->setVisible(false);
    // For authors m_showBasket is null, so the lines below must not be reached.
    if (role == Role::Authoring)
        return;
    const auto add = [&](QAction *action, const QString &name, const QString &picture) {
        action->setObjectName(name);
        action->setIcon(GetNamedPicture(picture).Icon());
        action->setIconVisibleInMenu(false);
        bar->addAction(action);
    };
    add(m_showStart, u"ShowStart"_s, u"imgSearch_32"_s);
    add(m_showCatalogue, u"ShowCatalogue"_s, u"imgPardoDavidavEdit_32"_s);
    add(m_showTexts, u"ShowTexts"_s, u"imgDocu_32"_s);
    // A click flips the mark of a checkable button, even that of the page already shown. All three
    // slots end in ShowPage, which sets the marks right again.
    for (QAction *page : {m_showStart, m_showCatalogue, m_showTexts})
        page->setCheckable(true);
    connect(m_showStart, &QAction::triggered, this, Guarded([this] { ShowStartDialog(); }));
    connect(m_showCatalogue, &QAction::triggered, this, [this] { ShowPage(m_cataloguePanel); });
    connect(m_showTexts, &QAction::triggered, this, Guarded([this] { ShowTextSearch(); }));
    bar->addSeparator();
    add(m_showBasket, u"ShowBasket"_s, u"imgShopBasket"_s);
}

void MainWindow::AddPages()
{
    m_message->setObjectName(u"Message"_s);
    m_message->setAlignment(Qt::AlignCenter);
    // A stack shows the widget it got first, so the message is what is seen before any catalogue
    // is open.
    for (QWidget *page : {static_cast<QWidget *>(m_message), m_startPage, m_cataloguePanel, m_textPanel})
        m_pages->addWidget(page);
    m_view->EmbedInto(m_cataloguePanel);
    m_textSearch->EmbedInto(m_textPanel);
    m_textSearch->OnOpen = [this](const LocalizedKey &document, const QString &word) {
        m_view->ShowDocument(document.language, document.key, 0, word);
    };
    setCentralWidget(m_pages);
}

void MainWindow::AddStatusBar()
{
    m_filter->setObjectName(u"Filter"_s);
    m_filter->setTextFormat(Qt::PlainText);
    m_editFilter->setObjectName(u"EditFilter"_s);
    m_showEverything->setObjectName(u"ShowEverything"_s);
    for (QWidget *widget : {static_cast<QWidget *>(m_filter), static_cast<QWidget *>(m_editFilter),
                            static_cast<QWidget *>(m_showEverything)})
        statusBar()->addWidget(widget);
}

// Those of the program, as far as the catalogue allows them, and those that only its texts have.
void MainWindow::OfferLanguages()
{
    // A deleted action leaves its group and menu by itself, so the list can be filled anew from
    // nothing.
    qDeleteAll(m_languages.actions());
    QStringList codes = GetLanguageCodesW();
    if (m_catalogue.IsOpen()) {
        // If the program has DE, EN and FR, viewers may use DE and EN, and the texts are in EN and
        // ES, the menu offers DE, EN and ES.
        const QStringList allowed = m_catalogue.Config().GetViewerLanguages(true);
        codes.removeIf([&](const QString &code) { return !allowed.contains(code); });
        codes += m_catalogue.Config().GetDataBaseLanguages();
    }
    codes.removeDuplicates();
    for (const QString &code : codes) {
        // A language that is not in the built-in table is shown by its code.
        const int row = IndexOfLanguage(code);
        QAction *action = m_languages.addAction(row < 0 ? code : BuiltInLanguageTable()[size_t(row)].nativeName);
        action->setCheckable(true);
        action->setData(code);
        m_languageMenu->addAction(action);
    }
}

void MainWindow::SetLanguage(const QString &code)
{
    const QString language = UpperCaseText(code);
    if (!IsInstalled(language) &&
        !(m_catalogue.IsOpen() && m_catalogue.Config().GetDataBaseLanguages().contains(language)))
        throw CVException(TranslateText(u"!!Die Sprache \"%1\" ist nicht installiert."_s).arg(code));
    // Here the language is known to be installed, since the test above lets others through only
    // with an open catalogue.
    if (!m_catalogue.IsOpen())
        return ShowLanguage(language);
    if (IsInstalled(language))
        ShowLanguage(language); // the library may have something to say about the change
    m_catalogue.SetLanguage(language);
    // Shown from the settings, which may name another language for the viewer than the one chosen.
    // For a language that only the texts have, this is the only time the window is translated.
    ShowLanguage(m_catalogue.Config().GetViewerLanguage());
}

void MainWindow::ShowLanguage(const QString &language)
{
    SetTranslationLanguage(language);
    // Back to the first caption, or the title in the former language, with the key added to it,
    // would be what gets translated next.
    for (QMenu *menu : m_libraryMenus)
        menu->setTitle(menu->objectName());
    TranslateComponentTree(this);
    TranslateComponentTree(m_view); // its commands, which the window only shows
    QString pageKeys;
    for (QAction *page : {m_showStart, m_showCatalogue, m_showTexts}) {
        page->setShortcut(QKeySequence::mnemonic(page->text())); // buttons of tool bars have no keys
        pageKeys += KeyOf(page->text());
    }
    // Only after the translation, as the keys depend on the new texts. The keys of the pages count
    // as taken.
    AddMenuKeys(*menuBar(), pageKeys);
    // After the translation too, because the basket's text holds a count and is put together here
    // from the translated name.
    CountBasket();
    // The catalogue may have texts in a language that its viewers do not offer.
    const QString texts = m_catalogue.IsOpen() ? m_catalogue.Config().GetDataBaseLanguage() : language;
    // Decides which entry gets the mark. If the texts are in ES, which is neither installed nor
    // offered to viewers, ES is marked although the window speaks EN; otherwise it is the window's
    // own language. Without a catalogue both are the same.
    const bool isOffered = IsInstalled(texts) || m_catalogue.Config().GetViewerLanguages(true).contains(texts);
    for (QAction *action : m_languages.actions())
        action->setChecked(action->data() == (isOffered ? language : texts));
    // Qt has its own texts for standard buttons and dialogs. A language without a plug-in gets the
    // English ones, and if no file is found the former translator is taken out, so that no old
    // language stays behind.
    const QString menus = IsInstalled(language) ? language : u"EN"_s;
    if (m_qtTexts.load(u"qtbase_"_s + LowerCaseText(menus), QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&m_qtTexts);
    else
        QCoreApplication::removeTranslator(&m_qtTexts);
}

void MainWindow::ShowWhileOpening()
{
    m_message->setText(TranslateText(u"!!Der Katalog wird geöffnet..."_s));
    show();
    // Until the window has been painted; nobody can use it yet.
    for (const QDeadlineTimer limit(300); !windowHandle()->isExposed() && !limit.hasExpired(); QThread::msleep(2))
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    // Paints at once instead of waiting for the next pass of the event loop.
    repaint();
}

void MainWindow::OpeningEnded()
{
    m_message->setText(TranslateText(u"!!Es ist kein Katalog geöffnet."_s));
}

void MainWindow::ChooseCatalogue()
{
    QString fileName;
    if (ExecuteOpenFileDialog(u"cvk"_s, TranslateText(u"!!Kataloge (*.cvk)"_s) + u"|*.cvk"_s, {},
                              TranslateText(u"!!Katalog öffnen"_s), fileName))
        m_catalogue.Open(fileName);
}

void MainWindow::AddEntries()
{
    QString fileName;
    if (!ExecuteOpenFileDialog(u"cvk"_s, TranslateText(u"!!Kataloge (*.cvk)"_s) + u"|*.cvk"_s, {},
                               TranslateText(u"!!Einträge einer anderen Ausgabe"_s), fileName))
        return;
    TVakDbsDataBase &database = *m_catalogue.Database().GetVakDbsDataBase();
    QStringList different;
    // With a list, the call adds what is missing and names what was saved later in the other
    // edition. Only after a Yes does the second call, without a list, take that over too. A No
    // keeps what the first call added.
    const bool hasAdded = database.AddEntries(fileName, &different);
    different.removeDuplicates(); // customers have the names of their addresses
    if (different.isEmpty())
        ShowInfoMessage(TranslateText(hasAdded ? u"!!Was hier fehlte, ist jetzt auch hier."_s
                                               : u"!!Dort ist nichts eingetragen, was hier fehlt oder älter ist."_s));
    else if (MessageDialogWithLines(TranslateText(u"!!Was hier fehlte, ist jetzt auch hier. Dies wurde dort "
                                                  "später gespeichert. Soll es hier so werden wie dort?"_s),
                                    different, mtConfirmation, {mbYes, mbNo}, mbNo) == mbYes)
        database.AddEntries(fileName, nullptr);
    ShowPartsListAnew();
}

void MainWindow::ShowSearch()
{
    // The mark is cleared along with the old window. m_search has to read as null after the
    // deletion, or the test below would make no new one.
    if (std::exchange(m_isSearchOutdated, false))
        delete m_search;
    if (!m_search) {
        // Stays empty for authors, which tells the search window that there is no ordering.
        std::function<void(const TVakRecords &parts)> order;
        if (!m_catalogue.Config().GetPelmarIstRunning()) // authors order nothing
            order = [this](const TVakRecords &parts) { OrderFound(parts); };
        m_search = new SearchWindow(&m_catalogue.FormOwner(), order);
    } else if (m_catalogue.Config().GetPelmarIstRunning() && m_searchedState != TVakDbsDataBaseSQL::CountWrites()) {
        // Authors change data while the window is kept, so its results are renewed when something
        // was written since the last search. Viewers get their former results again.
        m_search->SearchAgain();
    }
    // Noted before the window opens, so what is written while it is open leads to a new search
    // next time.
    m_searchedState = TVakDbsDataBaseSQL::CountWrites();
    const QList<QStringList> commands = m_search->ChooseResult(m_view->GetStart());
    // The commands run in their order, and the first that finds nothing ends the rest with a
    // message that names its target.
    for (const QStringList &command : commands) {
        if (!RunCommand(command, false))
            throw CVException(WideFormatText(TranslateText(u"!!%s ist durch den eingestellten Filter ausgeblendet."_s),
                                             {NameTarget(command)}));
    }
}

void MainWindow::EditLayouts()
{
    const auto layouts = MakePrintObject<TPrintConfigList>();
    layouts->LoadToEdit(m_catalogue.Config());
    LayoutEditor editor(&m_catalogue.FormOwner(), *layouts);
    editor.setWindowTitle(LayoutTitle(catalogueLayouts));
    editor.OnSave = [&] {
        layouts->SaveEdits(m_catalogue.Config());
        return true;
    };
    editor.SetPreview([this](TPrintConfigBase &layout) {
        const VersionedKey *open = GetAssembly();
        // A preview is possible without an open assembly; the document then gets the number 0.
        CatalogueDocument document(m_catalogue.FormOwner(), open ? *open : VersionedKey{u"0"_s});
        if (document.Print(layout))
            document.Engine.Preview(false);
    });
    editor.ShowModal();
}

void MainWindow::EditLayout(const QString &menuEntry, SinglePrintLayout &layout,
                            const std::function<void(TPrintConfigBase &)> &preview)
{
    layout.LoadStored(m_catalogue.Config());
    LayoutEditor editor(&m_catalogue.FormOwner(), layout);
    editor.setWindowTitle(LayoutTitle(menuEntry));
    // Answers whether the layout was stored. That is so at once if nobody else changed it since
    // LoadStored, and otherwise only after the user agrees to replace it; without that, nothing is
    // written.
    editor.OnSave = [&] {
        const QString question =
            u"!!Inzwischen hat jemand anders dieses Drucklayout geändert. Soll Ihres es ersetzen?"_s;
        if (layout.SaveUnlessChanged(m_catalogue.Config()))
            return true;
        if (!ConfirmLoss(TranslateText(question)))
            return false;
        layout.SaveStored(m_catalogue.Config());
        return true;
    };
    if (preview)
        editor.SetPreview(preview);
    editor.ShowModal();
}

void MainWindow::EditPartsListLayout()
{
    const auto layout = MakePrintObject<TPrintConfigStkListe>();
    // The argument is not needed, since the print uses the very object that the editor was given.
    // An assembly is required here and not for opening the editor, so the layout can be edited
    // without one.
    EditLayout(partsListLayout, *layout, [&](TPrintConfigBase &) {
        CheckAssembly();
        PrintShownAssembly(*m_view, m_view->GetAssemblyView(), PrintedDrawings::AllSheets, *layout);
    });
}

void MainWindow::CheckAssembly() const
{
    if (!GetAssembly())
        throw CVException(TranslateText(u"!!Dafür muss eine Baugruppe geöffnet sein."_s));
}

// The library has further ones for the same menu.
void MainWindow::AddPrintMenu()
{
    const QString name = u"!!D&rucken"_s;
    QMenu *menu = menuBar()->addMenu(name);
    menu->setObjectName(name);
    m_libraryMenus << menu;
    const auto add = [&](const QString &caption, PrintedDrawings drawings) {
        QAction *action = menu->addAction(caption, this, Guarded([this, drawings] {
                                              CheckAssembly();
                                              PrintShownAssembly(*m_view, m_view->GetAssemblyView(), drawings);
                                          }));
        // The state is worked out each time the menu opens. When it closes the entry is enabled
        // again, because Qt ignores the shortcut of a disabled action; CheckAssembly then explains
        // what is missing.
        connect(menu, &QMenu::aboutToShow, action, [this, action] { action->setEnabled(GetAssembly()); });
        connect(menu, &QMenu::aboutToHide, action, [action] { action->setEnabled(true); }); // for its key
        return action;
    };
    add(u"!!&Stückliste und sichtbare Zeichnung..."_s, PrintedDrawings::AsSeen)->setShortcut(QKeySequence::Print);
    add(u"!!Stückliste mit &allen Zeichnungen..."_s, PrintedDrawings::AllSheets);
}

void MainWindow::EditStart()
{
    if (StartSettingsForm(&m_catalogue.FormOwner()).ShowModal())
        m_view->FilterChanged(this); // shows the structure again
}

void MainWindow::EditLists()
{
    if (!ListSettingsForm(&m_catalogue.FormOwner()).ShowModal())
        return;
    // The form also sets what the part search shows, so the search window must be made anew.
    m_isSearchOutdated = true;
    ShowPartsListAnew();
}

void MainWindow::ShowPartsListAnew()
{
    m_view->FilterChanged(this);
}

void MainWindow::EditVariantLists()
{
    const QString variant = ChooseVariant(&m_catalogue.FormOwner());
    if (variant.isEmpty())
        return;
    // Both are turned to the chosen variant, so that the form reads and stores the same one. They
    // get their former values back at the end of the function, also when the form raises an
    // exception.
    const QScopedValueRollback read(m_catalogue.Config().ReadVariant, variant);
    const QScopedValueRollback write(m_catalogue.Config().WriteVariant, variant);
    ListSettingsForm(&m_catalogue.FormOwner()).ShowModal();
}

void MainWindow::ShowCatalogue()
{
    activateWindow(); // opening may have shown others
    // Starts from the state without a catalogue: both commands off and the message in front. That
    // is what remains when the catalogue was closed or when loading the library below raises an
    // exception.
    m_showStart->setEnabled(false);
    m_showCatalogue->setEnabled(false);
    ShowPage(m_message);
    m_catalogueCommands.setEnabled(m_catalogue.IsOpen());
    m_showTexts->setVisible(m_catalogue.IsOpen() && HasTextSearch(m_catalogue.Config()));
    if (!m_catalogue.IsOpen())
        return;
    const bool isViewer = !m_catalogue.Config().GetPelmarIstRunning();
    // Set before Load, so that the library finds the list when it first reads its settings.
    // Authors get an empty one.
    m_library.valueLists[u"LockedFilter"_s] =
        isViewer ? m_catalogue.Config().ReadStringList(u"VIEWER\\LockedFilter"_s) : QStringList();
    // The library reads its settings as soon as it is there.
    if (!m_library.IsLoaded()) {
        m_library.Load();
        m_library.RegisterWindow(u"TREEIMAGEVIEWWINDOW"_s, m_cataloguePanel);
        m_view->DatabaseChanged(); // its first parts list came without what the library adds
    }
    // Has to come before ShowLanguage, which marks one of the entries made here.
    OfferLanguages();
    ShowLanguage(m_catalogue.Config().GetViewerLanguage());
    // Some catalogues need no choice of a machine, and the authoring program shows everything.
    const bool startsWithDialog =
        m_library.Find(HostCallback::ShowStartDialog) && m_library.Call(HostCallback::CheckStart);
    m_showStart->setEnabled(startsWithDialog);
    // Without nodes to choose from, the whole parts list can be looked at from the beginning.
    m_showCatalogue->setEnabled(!HasStrukturRootNodes(m_catalogue.Config()));
    // Without the dialog, ShowView switches the catalogue's command on. With it, and with nodes to
    // choose from, the command stays off until ShowView is told that something was found.
    if (startsWithDialog)
        ShowStartDialog();
    else
        ShowView(true);
}

// The serial number that was stored last says nothing before a machine is open.
bool MainWindow::ChoosesMachine() const
{
    return m_pages->currentWidget() == m_startPage && m_view->GetStart().IsEmpty();
}

void MainWindow::ShowFilter()
{
    const bool choosesMachine = ChoosesMachine();
    const QString filter = m_catalogue.DescribeFilter(!choosesMachine);
    // The action's state governs the menu entry, while setVisible hides only the button in the
    // status bar.
    m_showEverything->defaultAction()->setEnabled(!filter.isEmpty());
    m_showEverything->setVisible(!filter.isEmpty());
    // Whether a catalogue is open is asked first, because the constructor calls this before there
    // is one.
    const bool hasCriteria = m_catalogue.IsOpen() && m_catalogue.Database().GetFilter().ShowFilterPanel();
    m_editFilter->defaultAction()->setEnabled(hasCriteria);
    m_editFilter->setVisible(hasCriteria);
    // Three cases: a filter is named, its absence is stated where there are criteria to set, and
    // otherwise the line stays empty, also while a machine is still being chosen.
    if (!filter.isEmpty())
        m_filter->setText(TranslateText(u"!!Gezeigt wird, was dazu passt:"_s) + u' ' + filter);
    else
        m_filter->setText(hasCriteria && !choosesMachine ? TranslateText(u"!!Gezeigt wird alles."_s) : QString());
    ShowTitle();
}

// Begins with what the window shows: the machine, or the project file that is edited.
void MainWindow::ShowTitle()
{
    // Authors see "a.cvk (/data) - " before the program's title. Viewers see the machine, as in
    // "Bagger, 4711 - ", or without the comma when there is no serial number. If neither is known,
    // the program's title stands alone.
    QStringList parts;
    if (m_catalogue.IsOpen() && m_catalogue.Config().GetPelmarIstRunning()) {
        const QFileInfo project(PathMap::ToNative(m_catalogue.Config().GetMainConfigFile()));
        parts << project.fileName() + u" ("_s + project.path() + u')';
    } else if (const QString machine = m_view->GetStartName(); !machine.isEmpty()) {
        const QString number = m_catalogue.GetSerialNumber();
        parts << (number.isEmpty() ? machine : machine + u", "_s + number);
    }
    SetApplicationTitle(m_programTitle); // for messages
    // Must be set before setWindowTitle, which sends an event at once. The event method compares
    // the new title with this one and would otherwise take it for a new program title and come
    // back here without end.
    m_shownTitle = (parts << m_programTitle).join(u" - "_s);
    setWindowTitle(m_shownTitle);
}

void MainWindow::EditFilter()
{
    TVakFilter chosen; // the catalogue learns of the choice when it is made
    m_catalogue.FormOwner().EditViewerFilter(chosen);
}

void MainWindow::ShowPage(QWidget *page)
{
    // The page changes first, since ShowFilter asks through ChoosesMachine which one is in front.
    m_pages->setCurrentWidget(page);
    m_showStart->setChecked(page == m_startPage);
    m_showCatalogue->setChecked(page == m_cataloguePanel);
    m_showTexts->setChecked(page == m_textPanel);
    m_visitCommands.setEnabled(page == m_cataloguePanel);
    ShowFilter();
}

void MainWindow::ShowStartDialog()
{
    // The library gets the panel of this page as the parent for its dialog, so the page is brought
    // to the front before the call.
    ShowPage(m_startPage);
    const THostStartDialogRecord request{.parent = m_startPanel};
    m_library.Call(HostCallback::ShowStartDialog, &request);
}

void MainWindow::ShowTextSearch()
{
    ShowPage(m_textPanel);
    FocusFirstControl(m_textPanel);
    // Passed on at each visit, as another machine may have been opened in the meantime.
    m_textSearch->SetStart(m_view->GetStart());
}

const VersionedKey *MainWindow::GetAssembly() const
{
    return m_view->GetAssembly();
}

void MainWindow::closeEvent(QCloseEvent *event)
{
    // Starts as true, so the window closes when the library has no such procedure or leaves the
    // value alone.
    HostBool canClose = ToHostBool(true);
    m_library.Call(HostCallback::QueryClose, ToHostBool(false), &canClose);
    event->setAccepted(canClose);
}

bool MainWindow::event(QEvent *event)
{
    // A title other than the one ShowTitle set comes from elsewhere, such as the translation. It
    // is taken as the program's new title, and the full one is built around it.
    if (event->type() == QEvent::WindowTitleChange && windowTitle() != m_shownTitle && !isMinimized()) {
        m_programTitle = windowTitle();
        ShowTitle();
    }
    if (event->type() != HostCommandEvent::Number)
        return QMainWindow::event(event);
    // The texts are separated by tabs: "E\tA1\t01" becomes {"E", "A1", "01"}. The result of this
    // method is the answer to the sender, and a query gets it without anything being shown.
    const auto *command = static_cast<HostCommandEvent *>(event);
    return RunCommand(QString::fromUtf16(command->command).split(u'\t'), command->kind == HostCommandEvent::Query);
}

bool MainWindow::CanRunCommand(const QStringList &command) const
{
    // Only documents and MI targets are looked up. For the other known codes the answer is yes
    // without a look at the target, so running one can still fail.
    const QString code = command.value(0);
    const VersionedKey key = {command.value(1), command.value(2)};
    if (code == "D2"_L1)
        return m_view->HasDocument(command.value(4), key);
    if (code == "MI"_L1)
        return m_view->HasAssembly(key);
    return QStringList{u"E"_s, u"BP"_s, u"K3"_s, u"ED"_s, u"UPLI"_s}.contains(code);
}

bool MainWindow::RunCommand(const QStringList &command, bool onlyAsk)
{
    LogCommand(onlyAsk ? QStringList(u"?"_s) + command : command);
    const auto text = [&](int index) { return command.value(index); };
    const QString code = text(0);
    if (onlyAsk)
        return CanRunCommand(command);
    // StartCatalogue sets this when it gets an empty node. The next command uses it up, whatever
    // its code, and if it is an E its assembly becomes the machine. Queries have returned before
    // this line, so they do not use it up.
    const bool isMachine = std::exchange(m_expectsMachine, false);
    if (code == "E"_L1) {
        const bool found = m_view->ShowAssembly({text(1), text(2)}, {text(3), text(4)});
        if (found && isMachine) {
            m_view->SetMachine({text(1), text(2)});
            ShowTitle();
        }
        return ShowView(found);
    }
    // Here and for K3 the view's answer is returned directly: ShowView is not called, so the page
    // in front is left as it is.
    if (code == "D2"_L1)
        return m_view->ShowDocument(text(4), {text(1), text(2)}, text(3).toInt(), text(5));
    if (code == "K3"_L1) {
        TDokuKapitelPosition entry;
        entry.SetEntry(text(1), {text(2), text(3)}, text(4));
        return m_view->ShowChapterEntry(entry);
    }
    if (code == "ED"_L1)
        return ShowView(m_view->ShowSchematicItem({{text(1), text(2)}, text(3), text(4)}));
    if (code == "MI"_L1)
        return ShowView(m_view->ShowPlace({text(1), text(2)}, {}, text(3)));
    if (code == "UPLI"_L1) { // there are new notes
        ShowPartsListAnew();
        return true;
    }
    if (code != "BP"_L1)
        return false;
    TNavigationPath path;
    // Takes number and version in pairs. Past the end text() is empty, so {"BP", "A", "1", "B"}
    // gives A with version 1 and B without a version; "BP" alone gives an empty path, which
    // ShowPath refuses.
    for (int i = 1; i < command.size(); i += 2)
        path.AddModuleId({text(i), text(i + 1)});
    return ShowView(ShowPath(path));
}

// In another machine, too. Readers come to it as from the start dialog: the former one's serial number says nothing
// there.
bool MainWindow::ShowPath(const TNavigationPath &path)
{
    if (path.Count() == 0)
        return false;
    const VersionedKey top = path.GetModuleId(0).module;
    const bool isOpen = m_catalogue.Config().GetPelmarIstRunning() || !m_view->GetStart().IsEmpty();
    // For authors a machine always counts as open. The structure is searched only when none is
    // open or the open one lacks the first assembly of the path.
    if (!isOpen || !m_view->HasAssembly(top)) {
        const MachineTarget machine = FindStructureNode(m_catalogue.Database(), top);
        // An empty node must not get to StartCatalogue, which would take the next E command for
        // the choice of a machine. Without a node the view tries the path where it is.
        if (machine.isFound && !machine.node.IsEmpty()) {
            StartCatalogue(machine.node);
            m_catalogue.ShowEverything();
        }
    }
    return m_view->ShowPath(path);
}

void MainWindow::AddLibraryCommand(const QString &menu, const QString &caption, const QString &hint, void (*run)())
{
    // The name is the caption before translation, so commands for the program's own print or
    // import menu join it. A new menu goes into m_libraryMenus, from where ShowLanguage gives it
    // its title.
    auto *target = menuBar()->findChild<QMenu *>(menu);
    if (!target) {
        target = menuBar()->addMenu(menu);
        target->setObjectName(menu);
        m_libraryMenus << target;
    }
    // A line between commands: hint and procedure are not used for it.
    if (caption == "-"_L1) {
        target->addSeparator();
        return;
    }
    QAction *action = target->addAction(caption, this, Guarded(run));
    action->setStatusTip(hint);
    // Asked each time the menu opens, with the procedure's address to tell the library which
    // command is meant. If the library does not answer, the command is enabled.
    connect(target, &QMenu::aboutToShow, action, [this, action, run] {
        HostBool enabled = ToHostBool(true);
        HostBool ignored = ToHostBool(true);
        m_library.Call(HostCallback::GetMenuState, run, &enabled, &ignored, 0);
        action->setEnabled(enabled);
    });
}

void MainWindow::AddToBasket(const TVakRecords &parts)
{
    for (const TVakRecord &part : parts)
        LogCommand({u"part"_s, part.GetAsText()});
    Basket basket(m_catalogue.Database());
    const Basket::Added added = basket.Add(parts);
    BasketForm form(&m_catalogue.FormOwner(), basket);
    form.ShowAdded(added);
    form.ShowModal();
    // Counted after the form has closed, because entries can change while it is open.
    CountBasket();
}

void MainWindow::OrderFound(const TVakRecords &parts)
{
    QStringList others;
    for (const TVakRecord &part : parts) {
        // While a machine is still being chosen there is nothing to compare with, so no part is
        // listed as unfitting.
        const VersionedKey key = part.GetKey(u"M_MATNR"_s, u"M_VER"_s);
        if (!ChoosesMachine() && !m_view->OffersPart(key))
            others << TrimText(key.number + u' ' + key.version);
    }
    const QString question = u"!!Das passt nicht zu dem, was gerade gezeigt wird. Trotzdem bestellen?"_s;
    // No is the default, and it drops the whole order, including the parts that fit.
    if (others.isEmpty() ||
        MessageDialogWithLines(TranslateText(question), others, mtWarning, {mbYes, mbNo}, mbNo) == mbYes)
        AddToBasket(parts);
}

void MainWindow::ShowNewUpdates()
{
    // The order matters: settings and database are touched only when a catalogue is open, and new
    // updates are looked for only where the catalogue allows them.
    if (m_catalogue.IsOpen() && m_catalogue.Config().Read(Settings::updatesEnabled) &&
        HasNewUpdates(m_catalogue.Database()))
        ShowUpdates();
}

void MainWindow::ShowUpdates()
{
    // Zero means no, so nothing is opened again unless the library asks for it.
    HostBool reload = 0;
    HostBool marksChanged = 0;
    m_library.Call(HostCallback::CheckUpdates, &reload, &marksChanged);
    if (reload)
        m_catalogue.Open(m_catalogue.Config().GetMainConfigFile());
}

void MainWindow::ShowBasket()
{
    Basket basket(m_catalogue.Database());
    BasketForm(&m_catalogue.FormOwner(), basket).ShowModal();
    CountBasket();
}

void MainWindow::CountBasket()
{
    if (!m_showBasket)
        return;
    TVakRecords entries;
    // Without a catalogue the list stays empty, and the button shows the bare name. Three entries
    // give "Warenkorb (3)" in German. Only the icon text is set, so the menu entry keeps its own
    // text.
    if (m_catalogue.IsOpen())
        m_catalogue.Database().ReadOrders(entries, false, Basket::OrderKey, GetOrderUser(m_catalogue.Config()));
    const QString name = TranslateText(u"!!Warenkorb"_s);
    m_showBasket->setIconText(entries.Count() == 0 ? name : name + u" (%1)"_s.arg(entries.Count()));
}

void MainWindow::ShowQuotations()
{
    // The list opens only if the tables it needs are there.
    if (EnsureOrderTables(m_catalogue.Config(), m_catalogue.Database()))
        QuotationListForm(&m_catalogue.FormOwner()).ShowModal();
    CountBasket(); // a quotation can take its parts
}

void MainWindow::StartCatalogue(const VersionedKey &node)
{
    LogCommand({u"start"_s, node.number, node.version});
    if (node.number == "DOKU"_L1) // the table: somebody looks up a document, and the open machine stays
        return;
    // An empty node means that the machine is not known yet; RunCommand learns it from the next
    // command.
    m_expectsMachine = node.IsEmpty();
    m_view->StartAt(node);
    ShowView(true);
    // Needed in its own right: ShowView leaves the title alone when the catalogue page is already
    // in front.
    ShowTitle();
}

bool MainWindow::ShowView(bool found)
{
    // Does nothing if the target was not found, so the reader stays where he was, and does not
    // move the focus if the page is already in front. The argument is returned so that RunCommand
    // can use it as its answer.
    if (found && m_pages->currentWidget() != m_cataloguePanel) {
        m_showCatalogue->setEnabled(true);
        ShowPage(m_cataloguePanel);
        FocusFirstControl(m_cataloguePanel);
    }
    return found;
}
