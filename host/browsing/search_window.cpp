/*
 * Fills a modal window with tabs, one for each configured page that has contents, and turns the
 * user's choice into commands. The page searches and the navigation handler pass their result to
 * Choose, which stores it and accepts the dialog. ChooseResult, waiting in ShowModal, then returns
 * it. The constructor puts handlers into the global gAppEvents and the destructor empties them
 * again. The pages stay alive between calls, so their state carries over.
 */
#include "host/browsing/search_window.h"

#include "host/authoring/key_search.h"
#include "host/browsing/text_search_form.h"

#include "base/app_loop.h"
#include "base/translation.h"
#include "hostlink/app_events.h"
#include "hostlink/main_window.h"
#include "search/forms/part_search_page.h"
#include "search/forms/search_page_list.h"
#include "search/search_pages.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/search_grid.h"

namespace
{
// Finds the rows of a table by the first of the fields and shows two of them.
class TableSearch : public TFormSimpleSelectSearchGrid
{
public:
    TableSearch(QObject *owner, const QString &table, const QStringList &fields) : TFormSimpleSelectSearchGrid(owner)
    {
        SetSearchedTable(*this, table, fields);
        // The hidden columns are still read, so that GetSelected can fetch keys that the user
        // doesn't see.
        for (int i = 2; i < fields.size(); ++i)
            Grid->setColumnHidden(i, true);
    }
    QString GetSelected(int column) const { return GetCellValue(column, Grid->GetSelectedRow()); }
};
} // namespace

// MakePage compares with these same strings, and PreparePage with the first one.
const QStringList SearchWindow::PageIds = {u"Catalog"_s, u"Documentation"_s, u"EDocu"_s};

SearchWindow::SearchWindow(QObject *owner, std::function<void(const TVakRecords &parts)> order)
    : TVakForm(owner), m_pages(Named(u"Pages"_s, new QTabWidget))
{
    setObjectName(u"SearchWindow"_s);
    setWindowTitle(u"!!Suche"_s);
    // Captures this, so the handler must not outlive the window.
    gAppEvents.OnNavigatePath = [this](TVakForm *, const TNavigationPath &path, const QString &runningNumber) {
        Choose(CommandsToPlace(GetDbs(), path, runningNumber));
    };
    if (order) {
        // Parts are handed over without closing the window, since Choose isn't called here.
        gAppEvents.OnShowParts = [order = std::move(order)](TVakForm *, const TVakRecords &parts, bool, bool,
                                                            const TNavigationPath *) {
            order(parts);
            return true;
        };
    }
    TPageConfigurationList pages;
    pages.LoadFromConfig(GetConfig(), Settings::searchPagesKey);
    for (int i = 0; i < pages.GetCount(); ++i) {
        const TPageConfigurationItem &page = pages.GetItem(i);
        TVakForm *content = MakePage(page.PageId);
        // A configured page without contents gets no tab.
        if (!content)
            continue;
        const QString title = page.Captions.GetTextWithFallback(GetViewerLanguage());
        auto *sheet = Named(page.PageId, new QWidget);
        new QVBoxLayout(sheet);
        m_pages->addTab(sheet, title.isEmpty() ? GetSearchPage(page.PageId)->Caption : title);
        // Remembers each page's default button for PreparePage, as the pages share one dialog. If
        // a page had several, the last would count.
        for (QPushButton *button : content->GetMainPanel()->findChildren<QPushButton *>()) {
            if (button->isDefault())
                m_beginButtons[sheet] = button;
        }
        content->EmbedInto(sheet);
    }
    // Connected after the tabs are added, because adding the first one already emits
    // currentChanged.
    connect(m_pages, &QTabWidget::currentChanged, this, Guarded([this] { PreparePage(m_pages->currentWidget()); }));
    LayOutDialog(this, nullptr, new TCVButtonPanel(dsWizard, {btSchliessen}))->addWidget(m_pages);
    PrepareLayout();
    ResizeToText(120, 36);
}

SearchWindow::~SearchWindow()
{
    gAppEvents.OnNavigatePath = {};
    gAppEvents.OnShowParts = {};
}

QList<QStringList> SearchWindow::ChooseResult(const VersionedKey &start)
{
    // Emptied first, so that closing the window returns nothing and not the previous choice.
    m_commands.clear();
    if (m_documents)
        m_documents->SetStart(start);
    AppLoop::Post(this, [this] { PreparePage(m_pages->currentWidget()); }); // once it is to be seen
    ShowModal();
    if (m_parts)
        m_parts->SetPageActive(false);
    return m_commands;
}

void SearchWindow::SearchAgain()
{
    if (m_parts)
        m_parts->SearchAgain();
    if (m_documents)
        m_documents->FilterChanged(this);
    if (m_schematics)
        m_schematics->SearchAgain();
}

// Lets people go on where they were, or else type at once and begin the search with Enter.
void SearchWindow::PreparePage(QWidget *page)
{
    // The tab widget has no current page when no configured page had contents.
    if (!page)
        return;
    if (m_parts)
        m_parts->SetPageActive(page->objectName() == "Catalog"_L1);
    // A page remembers its last focused child even while its tab is hidden. On the first visit
    // there is none.
    if (QWidget *last = page->focusWidget())
        last->setFocus();
    else
        FocusFirstControl(page);
    // The button is already marked as default, and setDefault does nothing when the value stays
    // the same. Hence it is switched off before it is switched on.
    if (QPushButton *button = m_beginButtons.value(page)) {
        button->setDefault(false); // a dialog knows only the one that was set when it was in the dialog
        button->setDefault(true);
    }
}

TVakForm *SearchWindow::MakePage(const QString &pageId)
{
    if (pageId == "Catalog"_L1)
        return MakePartSearch();
    if (pageId == "Documentation"_L1)
        return MakeDocumentSearch();
    return pageId == "EDocu"_L1 ? MakeSchematicSearch() : nullptr;
}

TVakForm *SearchWindow::MakePartSearch()
{
    auto *search = new TFormSearchPart(this);
    search->SetConfigKey(u"Plugin\\BrannokStart\\PartsSearch"_s);
    search->SetApplySerialFilter(true);
    m_parts = search;
    search->OnStart = [search](auto &) { search->StartSelected(); };
    return search;
}

TVakForm *SearchWindow::MakeDocumentSearch()
{
    auto *search = new TextSearchForm(this);
    m_documents = search;
    search->DatabaseChanged();
    search->OnOpen = [this](const LocalizedKey &document, const QString &word) {
        // The empty entry keeps the language and the word at their places in the command.
        Choose({{u"D2"_s, document.key.number, document.key.version, {}, document.language, word}});
    };
    return search;
}

TVakForm *SearchWindow::MakeSchematicSearch()
{
    // The order matters: the name is searched and shown beside the schema, and GetSelected reads
    // columns 1 to 4 for the command.
    auto *search = new TableSearch(this, u"EITEMS"_s,
                                   {u"EI_NAME"_s, u"EI_SCHEMA"_s, u"EI_SCHEMAVER"_s, u"EI_ITEMTYPE"_s, u"EI_ITEMID"_s});
    m_schematics = search;
    search->SetSearchLabel(u"!!Name"_s);
    search->OnSelect = [this, search] {
        Choose({{u"ED"_s, search->GetSelected(1), search->GetSelected(2), search->GetSelected(3),
                 search->GetSelected(4)}});
    };
    return search;
}

void SearchWindow::Choose(const QList<QStringList> &commands)
{
    // Stored before accept, which ends the ShowModal that ChooseResult waits in.
    m_commands = commands;
    accept();
}
