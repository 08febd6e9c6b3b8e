/*
 * Shows the documentation of a machine beside a parts list. A selection arrives in
 * RelatedInfoChanged, which finds the machine, rebuilds the chapter panels when it differs from
 * m_shown, and then hides the top entries that are not offered at the selected place. Each panel
 * holds a tree that FillTree fills recursively from the database. Its items keep the keys with
 * which OpenDocument reads a record again. Whoever needs the same machine rebuilt must empty
 * m_shown first.
 */
#include "catalog/forms/documents_page.h"

#include "catalog/document_links.h"
#include "ui/data_tree.h"
#include "ui/panels.h"
#include "ui/program_colors.h"

#include "base/html_snippets.h"
#include "base/translation.h"
#include "config/program_settings.h"

#include <QScrollArea>

namespace
{
// Kept by each tree item: the chapter that contains the entry and its number there, which together
// find the record again. The format is filled for top items only.
struct ChapterEntry : TreeItemData {
    explicit ChapterEntry(const TVakRecord &row)
        : chapter{row.Value(u"K_SPRACH"_s), row.GetKey(u"K_KNOTEN"_s, u"K_KNVER"_s)},
          runningNumber(row.Value(u"K_LFDNR"_s))
    {
    }

    const LocalizedKey chapter;
    const QString runningNumber;
    QString visibleFormat;
};

// The chapter that an entry leads to, not the one it lies in. FillTree returns at once when this
// key is empty.
LocalizedKey OpenedChapter(const TVakRecord &row)
{
    return {row.ValueOrEmpty(u"K_VSPRACH"_s), row.GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s)};
}

// Adds up the rows, so it must run after entries were hidden or shown: three visible rows of 20
// pixels give 60, and none give 0, which also takes the tree out of the tab order.
void FitHeight(DataTree &tree)
{
    int height = 0;
    for (QTreeWidgetItemIterator it(&tree); *it; ++it)
        height += tree.visualItemRect(*it).height(); // nothing for hidden ones
    tree.setFixedHeight(height);
    tree.setFocusPolicy(height > 0 ? Qt::StrongFocus : Qt::NoFocus); // nobody would see where the keys go
}

QString CaptionOf(const TVakRecord &row, bool isSpecial)
{
    const QString document = row.Value(u"K_NR"_s);
    const QString text = HtmlEncodeText(row.Value(u"K_TEXT"_s), false, true);
    if (document.isEmpty())
        return EncloseInHtml(text);
    // On dark desktops the usual colour of links could not be read there.
    const QString style =
        isSpecial ? u" style=\"color:%1\""_s.arg(GetProgramColor(COLOR_HIGHLIGHT2TEXT).name()) : QString();
    // Escaped, as a quotation mark in the number would end the attribute. The link handler ignores
    // this address and uses the item's keys.
    return EncloseInHtml(u"<a href=\"%1\"%2>%3</a>"_s.arg(document.toHtmlEscaped(), style, text));
}
} // namespace

TFormDokuRelInfo::TFormDokuRelInfo(QObject *owner)
    : TDllRelatedInfoBaseForm(owner), m_content(new QScrollArea), m_error(new QLabel)
{
    setObjectName(u"FormDokuRelInfo"_s);
    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    m_content->setObjectName(u"pnlContend"_s);
    m_content->setFrameShape(QFrame::NoFrame);
    m_content->setFocusPolicy(Qt::NoFocus);
    m_content->setWidgetResizable(true);
    m_content->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto *chapters = new QWidget;
    auto *chapterLayout = new QVBoxLayout(chapters);
    chapterLayout->setContentsMargins({});
    // This stretch stays last, so that the panels gather at the top.
    chapterLayout->addStretch(1);
    chapters->setMinimumWidth(1); // long captions take several lines
    m_content->setWidget(chapters);
    m_error->setObjectName(u"pnlContend2"_s);
    m_error->setTextFormat(Qt::PlainText);
    m_error->setWordWrap(true);
    m_error->setAlignment(Qt::AlignCenter);
    m_error->hide();
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(m_content);
    layout->addWidget(m_error);
    SetMainPanel(panel);
    PrepareLayout();
}

void TFormDokuRelInfo::RelatedInfoChanged(const TRelInfoData &data)
{
    // Must be compared before m_data is overwritten. Without a machine the search is repeated even
    // for the same path.
    const bool isSameList = HasMachine() && data.path == m_data.path;
    m_data = data;
    TVakDbs &database = GetDbs();
    if (!isSameList &&
        !m_documents.FindMachine(database, data, GetConfig().Read(Settings::machineLevel), GetDokuLanguage())) {
        ClearPage();
        return;
    }
    if (m_documents.GetMachine() != m_shown)
        ShowMachine();
    const int count = data.path.Count();
    // Only a path that ends in the selected assembly sets the place: A/B with B selected does, A/B
    // with C selected leaves the hidden entries as they were.
    if (count > 0 && data.path.GetModuleId(count - 1).module == data.subAssembly) {
        m_documents.SetPlace(data);
        HideOthers();
    }
}

void TFormDokuRelInfo::DatabaseChanged()
{
    // With an empty path, a later change of language does not search for the old selection.
    m_data = {};
    m_documents.Forget();
    ClearPage();
}

void TFormDokuRelInfo::FilterChanged(QObject *)
{
    if (m_shown.IsEmpty())
        return;
    m_documents.Forget();
    // Otherwise the same machine would count as shown and keep its old panels. The call below
    // passes m_data itself, so the paths are equal and only HasMachine can cause a new search.
    m_shown = {};
    RelatedInfoChanged(m_data);
}

void TFormDokuRelInfo::LanguageChanged()
{
    TDllRelatedInfoBaseForm::LanguageChanged();
    m_documents.Forget();
    m_shown = {};
    // Unlike a new filter, this also searches when no machine was shown, because the search
    // depends on the language.
    if (m_data.path.Count() > 0)
        RelatedInfoChanged(m_data);
}

void TFormDokuRelInfo::ClearPage()
{
    for (const Chapter &chapter : m_chapters)
        delete chapter.panel;
    // The entries hold plain pointers to the deleted panels and their trees, so they must go too.
    m_chapters.clear();
    m_shown = {};
}

void TFormDokuRelInfo::ShowMachine()
{
    const WaitCursor waiting;
    const ViewUpdate update(GetMainPanel());
    ClearPage();
    // Set after ClearPage, which empties it, and before reading: after an error the message stays,
    // and further selections do not read the same machine again.
    m_shown = m_documents.GetMachine();
    QString error;
    try {
        for (const TVakRecord &entry : ReadChapterEntries(GetDbs(), GetDokuLanguage(), m_shown, false))
            AddChapter(entry);
    } catch (const std::exception &e) {
        error = TranslateText(u"!!Dokumentation zu Baureihe nicht bestimmbar!"_s) + u"\r\n("_s + GetExceptionTextW(e) +
                u')';
    }
    m_error->setText(error);
    m_error->setVisible(!error.isEmpty());
    m_content->setVisible(error.isEmpty());
}

void TFormDokuRelInfo::AddChapter(const TVakRecord &entry)
{
    auto *panel = new TCVAdvancedPanel;
    panel->SetCaption(entry.Value(u"K_TEXT"_s), true);
    panel->SetMinimizeButtonVisible(false);
    auto *tree = new DataTree;
    tree->setObjectName(u"Documents%1"_s.arg(m_chapters.size() + 1));
    tree->setFrameShape(QFrame::NoFrame);
    tree->setRootIsDecorated(false);
    // Rows that nobody can collapse keep the height from FitHeight right.
    tree->setItemsExpandable(false);
    // As high as what it shows; the page scrolls.
    tree->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    tree->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    tree->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    auto *layout = new QVBoxLayout(panel->GetContent());
    layout->setContentsMargins({});
    layout->addWidget(tree);
    auto *page = static_cast<QVBoxLayout *>(m_content->widget()->layout());
    // Inserts before the stretch: with two panels the layout counts 3, and the new one goes to
    // index 2.
    page->insertWidget(page->count() - 1, panel);
    m_chapters.push_back({entry.ValueOrEmpty(u"K_DOCTYPE"_s), panel, tree});

    tree->OnLink = [this](DataTreeItem &item, int, const QString &) { OpenDocument(item); };
    tree->OnActivate = [this](DataTreeItem &item) { OpenDocument(item); };
    tree->OnSelect = [this, tree] {
        for (const Chapter &chapter : m_chapters) {
            // Keeps one selection on the whole page. A tree that was just cleared has no selected
            // item, so its own handler would clear nothing in return.
            if (tree->GetSelectedItem() && chapter.tree != tree)
                chapter.tree->clearSelection();
        }
    };
    QList<LocalizedKey> above;
    // An entry without a document number opens a chapter, whose contents fill the tree. Otherwise
    // the machine's own chapter is read and reduced to this one entry.
    if (entry.Value(u"K_NR"_s).isEmpty())
        FillTree(*tree, nullptr, OpenedChapter(entry), above);
    else // a document without a chapter of its own
        FillTree(*tree, nullptr, {GetDokuLanguage(), m_shown}, above, entry.Value(u"K_LFDNR"_s));
}

// A chapter that lies in itself ends there.
void TFormDokuRelInfo::FillTree(DataTree &tree, DataTreeItem *parent, const LocalizedKey &chapter,
                                QList<LocalizedKey> &above, const QString &onlyEntry)
{
    // The list holds only the chapters on the way down. If B and C both open D, it appears under
    // each, but a D that opens B again ends there.
    if (chapter.IsEmpty() || above.contains(chapter))
        return;
    above << chapter;
    ChapterDocuments rows = ReadChapterDocuments(GetDbs(), chapter.language, chapter.key, true);
    // Both lists match by index only until the sorting below, so the formats are copied first.
    for (int i = 0; i < rows.entries.Count(); ++i) {
        const QString format = rows.documents.GetRecord(i).ValueOrEmpty(u"D_VISIBLEFORMAT"_s);
        rows.entries.GetRecord(i).SetValue(u"D_VISIBLEFORMAT"_s, format);
    }
    rows.entries.SortByFieldKinds({u"K_TEXT"_s}, {feAutomatic});
    for (const TVakRecord &row : rows.entries) {
        // The recursive call passes no such number, so everything below the chosen entry is shown.
        if (!onlyEntry.isEmpty() && row.Value(u"K_LFDNR"_s) != onlyEntry)
            continue;
        auto entry = std::make_unique<ChapterEntry>(row);
        if (!parent)
            entry->visibleFormat = row.Value(u"D_VISIBLEFORMAT"_s);
        // Read before the entry is moved into the tree.
        const bool isSpecial = !entry->visibleFormat.isEmpty();
        DataTreeItem *item = tree.Add(parent, CaptionOf(row, isSpecial), {}, std::move(entry));
        if (isSpecial)
            item->setBackground(0, GetProgramColor(COLOR_HIGHLIGHT2));
        FillTree(tree, item, OpenedChapter(row), above);
        item->setExpanded(true);
    }
    // Balances the append above; the early return comes before both.
    above.removeLast();
}

void TFormDokuRelInfo::OpenDocument(const DataTreeItem &item)
{
    // A double click on a link is a click first.
    if (m_opened.isValid() && m_opened.elapsed() < QApplication::doubleClickInterval())
        return;
    m_opened.start();
    const auto &entry = *item.Get<ChapterEntry>();
    TVakRecord row;
    // Nothing happens when the record can't be read, or when it has no document number, as with a
    // mere chapter heading.
    if (!GetDbs().ReadKapitelRecord(row, entry.chapter.language, entry.chapter.key, entry.runningNumber))
        return;
    if (!row.Value(u"K_NR"_s).isEmpty())
        ShowDocument(row.Value(u"K_DSPRACH"_s), row.GetKey(u"K_NR"_s, u"K_NRVER"_s), row.ValueOrEmpty(u"K_SEITE"_s));
}

void TFormDokuRelInfo::HideOthers()
{
    const ViewUpdate update(GetMainPanel());
    for (const Chapter &chapter : m_chapters) {
        // Top items suffice, since Qt hides the children of a hidden item with it.
        for (int i = 0; i < chapter.tree->topLevelItemCount(); ++i) {
            DataTreeItem *item = chapter.tree->TopItem(i);
            item->setHidden(
                !m_documents.IsOffered(GetDbs(), item->Get<ChapterEntry>()->visibleFormat, chapter.documentType));
        }
        FitHeight(*chapter.tree);
    }
}

TDLLRelatedInfoDoku::TDLLRelatedInfoDoku(QObject *owner) : TDllRelatedInfoBase(owner)
{
    DetailFormClass = [](QObject *form) -> TRelatedInfoBaseForm * { return new TFormDokuRelInfo(form); };
}

bool TDLLRelatedInfoDoku::HasContent()
{
    // Until the form exists nobody can tell whether there is a machine, so the panel counts as
    // filled.
    if (!GetConfig().GetPelmarIstRunning() || !DetailForm)
        return true;
    // The cast relies on DetailFormClass creating this very type.
    return static_cast<const TFormDokuRelInfo &>(*DetailForm).HasMachine();
}

void RegisterDocumentsPage()
{
    RegisterRelatedInfoEntry(
        {.SectionKey = Settings::partsListInfoKey,
         .BaseKey = u"Plugin\\RelatedInfo\\BrannokDoku"_s,
         .Options = reoAtelion | reoCommonEntry | reoBesidePartsList,
         .DisplayText = u"!!Dokumente"_s,
         .PanelClass = [](QObject *owner) -> TRelatedInfoBase * { return new TDLLRelatedInfoDoku(owner); },
         .DefMinWidth = 300,
         .DefMinHeight = 220});
}

#include "moc_documents_page.cpp"
