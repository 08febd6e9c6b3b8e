#pragma once

#include "host/library/plugin_library.h"

#include <QMainWindow>

class Catalogue;
class CatalogueForm;
class QLabel;
class QStackedWidget;
class QToolButton;
class SearchWindow;
class SinglePrintLayout;
class TNavigationPath;
class TextSearchForm;
class TPrintConfigBase;
class TVakRecords;
struct VersionedKey;

enum class Role { Viewer, Authoring };

// The host's window with its menus. Its texts are marked until SetLanguage is called.
class MainWindow : public QMainWindow
{
public:
    // olderProgram: the library gets only what programs of years ago offered.
    MainWindow(Role role, Catalogue &catalogue, bool olderProgram = false);

    PluginLibrary &Library() { return m_library; }

    // Raises CVException when the language is not installed.
    void SetLanguage(const QString &code);

    // Shows the window at once, for the first catalogue takes a while to open.
    void ShowWhileOpening();
    // It is open, or will not be.
    void OpeningEnded();
    // What the library asks for. Returns whether the command, its code first, was or could be carried out.
    bool RunCommand(const QStringList &command, bool onlyAsk);
    void StartCatalogue(const VersionedKey &node);
    // Parts to be ordered. Shows what is in the basket then.
    void AddToBasket(const TVakRecords &parts);
    // The searches find everything: asks before something comes in that does not fit the open machine.
    void OrderFound(const TVakRecords &parts);
    // The menu, made when there is none of that name yet, and the texts are marked. The caption "-" is a separator.
    void AddLibraryCommand(const QString &menu, const QString &caption, const QString &hint, void (*run)());
    // Lets the user install updates of the catalogue.
    void ShowUpdates();
    // The same at the start of the program, when there are new ones.
    void ShowNewUpdates();
    // For scripts.
    void LogCommand(const QStringList &command) { m_receivedCommands << command.join(u'\t'); }
    const QStringList &ReceivedCommands() const { return m_receivedCommands; }
    // Null when none is shown.
    const VersionedKey *GetAssembly() const;

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    bool CanRunCommand(const QStringList &command) const;
    bool ShowPath(const TNavigationPath &path);
    void ShowLanguage(const QString &language);
    // A command that needs an open catalogue.
    template <typename Run>
    QAction *AddCommand(QMenu *menu, const QString &caption, const Run &run);
    void AddFileMenu(Role role);
    void AddViewerCommands(QMenu *menu);
    void AddAuthorCommands(QMenu *menu);
    void OfferLanguages();
    void AddEditMenu();
    void AddPrintMenu();
    void AddImportMenu();
    void AddOptionsMenu();
    void AddToolBar(Role role);
    void AddPages();
    void AddStatusBar();
    void ChooseCatalogue();
    void AddEntries(); // of another edition
    void ShowBasket();
    void CountBasket(); // its button says how many parts there are
    void ShowQuotations();
    void ShowSearch();
    void EditLayouts();
    void EditStart();
    void EditLists();
    void ShowPartsListAnew(); // its columns or prices have changed
    void EditVariantLists();
    void EditLayout(const QString &menuEntry, SinglePrintLayout &layout,
                    const std::function<void(TPrintConfigBase &layout)> &preview = {});
    void EditPartsListLayout();
    void CheckAssembly() const; // raises CVException when none is shown
    void ShowCatalogue();
    bool ChoosesMachine() const;
    void ShowFilter();
    void ShowTitle();
    void ShowTextSearch();
    void EditFilter();
    void ShowPage(QWidget *page);
    // Unless nothing was found to show in it. Returns its argument.
    bool ShowView(bool found);
    void ShowStartDialog();

    Catalogue &m_catalogue;
    PluginLibrary m_library;
    QStackedWidget *const m_pages;
    QLabel *const m_message;
    QWidget *const m_startPanel;
    QWidget *const m_startPage; // small screens have no room for the whole panel
    QWidget *const m_cataloguePanel;
    QWidget *const m_textPanel;
    CatalogueForm *const m_view;
    TextSearchForm *const m_textSearch;
    QLabel *const m_filter;
    QToolButton *const m_editFilter;
    QToolButton *const m_showEverything;
    QAction *const m_showStart;
    QAction *const m_showCatalogue;
    QAction *const m_showTexts;
    QAction *m_showBasket = nullptr; // authors have none
    QPointer<SearchWindow> m_search; // with what was found last
    bool m_isSearchOutdated = false; // its tabs, fields or texts
    quint64 m_searchedState = 0;     // of the catalogue, by what was written until then
    bool m_expectsMachine = false;   // no node leads to it: its assembly is asked for next
    QString m_programTitle;          // which the library sets
    QString m_shownTitle;            // with what is shown before it
    QStringList m_receivedCommands;
    QMenu *m_languageMenu = nullptr;
    QActionGroup m_languages;
    QActionGroup m_catalogueCommands; // those that need an open catalogue
    QActionGroup m_visitCommands;     // Back and Forward; other pages have no use for them
    QList<QMenu *> m_libraryMenus;
    QTranslator m_qtTexts; // for Qt's own dialogs
};
