/*
 * Searches for parts with a configurable mask and shows the hits in a tree that leads down to the
 * modules where a part is used. StartSearch turns the fields into a query; after that an idle
 * handler works in short slices, either fetching hits or finding the places of items that were
 * opened. Those waiting items are in m_pending, which points into the tree and so has to be
 * emptied before the items are deleted. A finished calculation stays with its part, and the levels
 * below are filled from it as they are opened. A changed filter just marks the places as outdated,
 * and a later idle slice drops them and looks for the selected one again.
 */
#include "search/forms/part_search_page.h"

#include "base/app_loop.h"
#include "base/host_services.h"
#include "base/html_snippets.h"
#include "base/logs.h"
#include "base/translation.h"
#include "catalog/viewer_start.h"
#include "db/field_types.h"
#include "db/text_patterns.h"
#include "hostlink/app_events.h"
#include "search/substitution.h"
#include "ui/data_tree.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/progress_dialogs.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>

namespace
{
// The time one idle slice may take. The loops and calculations return when it is used up, so that
// input is handled in between.
constexpr int sliceMs = 100;
const QString partTable = u"MAT"_s;
const QString rowTable = u"KATALOG"_s;
// Number first, then version: the code takes the two by index, so the order matters.
const QStringList partKey = {u"M_MATNR"_s, u"M_VER"_s};

using Calculation = TSearchPartVerwendungCalcObject;

const QString PlacesOfSubstitute = u"!!Hier steht, wo dieses Teil ein anderes ersetzen kann."_s;

QString GetIconName(Calculation::Kind kind)
{
    return kind == Calculation::wuSubstitute ? u"ImgSubst"_s : u"ImgBauteil"_s;
}

QPushButton *NewButton(const QString &name, const QString &caption)
{
    auto *button = new QPushButton(caption);
    button->setObjectName(name);
    // In a dialog Qt lets a focused auto-default button take Enter. Here DoIdleWork chooses
    // between ButtonStart and ButtonGoTo, and the focus on another button must not override that.
    button->setAutoDefault(false);
    return button;
}
} // namespace

// What an item of the result stands for: a part that was found or, below it, a module on the way to one of its places.
struct TFormSearchPart::TSearchPartNodeObject : TreeItemData {
    Calculation::Kind kind = Calculation::wuPart; // of a part
    bool isModule = false;
    VersionedKey key;
    bool canOrder = false;
    std::shared_ptr<const Calculation> calculation; // of a part whose places are known
    QList<VersionedKey> children;                   // of a module
    // Read by GetItemStructureNode when first needed. An empty key is an answer too and is kept,
    // so the database is not asked again for the same item.
    std::optional<VersionedKey> structureNode;
};

TFormSearchPart::TFormSearchPart(QObject *owner)
    : TFormDetailStartFormBase(owner), m_fields(new QGridLayout),
      ButtonStart(NewButton(u"ButtonStart"_s, u"!!Suche starten"_s)),
      BtnCancel(NewButton(u"BtnCancel"_s, u"!!Suche abbrechen"_s)),
      btnOrder(NewButton(u"btnOrder"_s, u"!!Bestellen"_s)), ButtonGoTo(NewButton(u"ButtonGoTo"_s, u"!!Gehe zu"_s)),
      TreeView(Named(u"TreeView"_s, new DataTree)),
      PanelNotFound(
          Named(u"PanelNotFound"_s, new QLabel(u"!!Die Suche ist abgeschlossen. Es liegen keine Ergebnisse vor."_s))),
      m_replacement(Named(u"lblReplacement"_s, new QLabel))
{
    setObjectName(u"FormSearchPart"_s);
    TreeView->SetSortable();
    TreeView->OnSelect = [this] {
        UpdateButtons();
        ShowReplacement();
    };
    TreeView->OnExpand = [this](DataTreeItem &item) { ExpandItem(item); };
    TreeView->OnCollapse = [this](DataTreeItem &item) { CollapseItem(item); };
    TreeView->OnLoad = [this](DataTreeItem &item) { LoadItemTexts(item); };
    connect(TreeView, &QTreeWidget::itemDoubleClicked, this,
            Guarded([this](QTreeWidgetItem *item) { ActivateItem(static_cast<const DataTreeItem &>(*item)); }));
    PanelNotFound->setAlignment(Qt::AlignCenter);
    PanelNotFound->setWordWrap(true);
    // The label shares its grid cell with the tree and lies above it; without this it would catch
    // the mouse there.
    PanelNotFound->setAttribute(Qt::WA_TransparentForMouseEvents);
    PanelNotFound->hide();
    m_replacement->setTextFormat(Qt::PlainText);
    m_replacement->setWordWrap(true);

    ButtonStart->setDefault(true);
    connect(ButtonStart, &QPushButton::clicked, this, Guarded(this, &TFormSearchPart::StartSearch));
    connect(BtnCancel, &QPushButton::clicked, this, Guarded(this, &TFormSearchPart::CancelSearch));
    connect(btnOrder, &QPushButton::clicked, this, Guarded(this, &TFormSearchPart::OrderSelected));
    connect(ButtonGoTo, &QPushButton::clicked, this, Guarded([this] {
                TreeView->setFocus(); // whoever comes back looks at the next place
                // The selected item is used without a check, as UpdateButtons enables the button
                // only when CanStart has found a selected module.
                if (OnGoTo)
                    OnGoTo(*TreeView->GetSelectedItem(), GetSelectedTarget().node.number);
                DoStart();
            }));
    // Only some programs take orders; there a double click orders the part.
    if (!gAppEvents.OnShowParts)
        btnOrder->hide();
    TreeView->setExpandsOnDoubleClick(!gAppEvents.OnShowParts);

    auto *progress = Named(u"KitLight"_s, new TCVBiAutoProgress);
    auto *searchButtons = new QHBoxLayout;
    searchButtons->addWidget(ButtonStart);
    searchButtons->addWidget(BtnCancel);
    searchButtons->addWidget(progress);
    searchButtons->addStretch();
    auto *result = new QGridLayout;
    result->addWidget(TreeView, 0, 0);
    result->addWidget(PanelNotFound, 0, 0);
    auto *placeButtons = new QHBoxLayout;
    placeButtons->addWidget(m_replacement, 1);
    placeButtons->addWidget(btnOrder);
    placeButtons->addWidget(ButtonGoTo);

    auto *panel = Named(u"PanelMain"_s, new QWidget);
    auto *content = new QVBoxLayout(panel);
    content->addLayout(m_fields);
    content->addLayout(searchButtons);
    content->addLayout(result, 1);
    content->addLayout(placeButtons);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    SetMainPanel(panel);
    // The panel gets the key presses that the focused child has not used, since Qt passes ignored
    // keys on to the parent. The tree is watched itself, because it would use typed letters for
    // its own item search.
    panel->installEventFilter(this);
    TreeView->installEventFilter(this);
    PrepareLayout();
    ResizeToText(100, 35);
    AppLoop::AddIdleHandler(this, [this] { return DoIdleWork(); });
}

TFormSearchPart::~TFormSearchPart() = default;

// What is typed in the result or on a button is the next thing to be searched for, in the field that was used for text.
bool TFormSearchPart::TypeIntoField(QKeyEvent &event)
{
    // Keys with Ctrl, Alt or Meta remain shortcuts, and whatever is not a letter or digit, such as
    // a space, keeps its meaning for the tree or button.
    const bool isText = !event.text().isEmpty() && event.text().at(0).isLetterOrNumber() &&
                        !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    QLineEdit *field = nullptr;
    for (const TEditControl &entry : m_edits.GetEntries()) {
        QWidget *edit = entry.Control->GetEdit();
        // An edit made of several widgets hands its focus to an inner one, and the line edit is
        // found at the end of that chain. Controls that end in something else are passed over.
        while (edit->focusProxy())
            edit = edit->focusProxy();
        auto *text = qobject_cast<QLineEdit *>(edit);
        // The first line edit is taken unless it is empty and a later one has text. With the
        // contents "", "M8" and "bolt" the second is chosen: it replaces the empty first one, and
        // the third finds a field that is already filled.
        if (text && (!field || (field->text().isEmpty() && !text->text().isEmpty())))
            field = text;
    }
    if (!isText || !field)
        return false;
    field->setFocus();
    if (auto *page = FindParentOfClass<QScrollArea>(field)) // on small screens
        page->ensureWidgetVisible(field);
    // With everything selected, the key sent on replaces the former text instead of being added to
    // it.
    field->selectAll();
    QCoreApplication::sendEvent(field, &event);
    return true;
}

// The arrow that the fields have no use for leads to the result. There Enter goes from a part to its first place; the
// button that goes on from there is the default one.
bool TFormSearchPart::eventFilter(QObject *watched, QEvent *event)
{
    const bool takesNoText = watched == TreeView || qobject_cast<QPushButton *>(GetMainPanel()->focusWidget());
    if (event->type() == QEvent::KeyPress && takesNoText && TypeIntoField(static_cast<QKeyEvent &>(*event)))
        return true;
    // The key stays 0 for events of the tree itself, so arrows and Enter are acted on only once
    // they reach the panel, after the focused widget has left them unused.
    const int key =
        watched == GetMainPanel() && event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    DataTreeItem *selected = TreeView->GetSelectedItem();
    // Enter is taken over for a selected part in where-used mode, and the empty way makes
    // SelectPlace follow the first child on each level. For a module the event goes on to the base
    // class.
    if (key == Qt::Key_Down && TreeView->topLevelItemCount() > 0)
        TreeView->setFocus();
    else if ((key == Qt::Key_Return || key == Qt::Key_Enter) && m_whereUsed && HasFocusWithin(TreeView) && selected &&
             !selected->Parent())
        Guarded([&] { SelectPlace(*selected, {}); })();
    else
        return TFormDetailStartFormBase::eventFilter(watched, event);
    return true;
}

void TFormSearchPart::SetWhereUsedMode(bool whereUsed)
{
    // Hits depend on the mode: FetchResults leaves out unused parts and AddResultItem makes items
    // expandable in where-used mode only, so old results cannot stay.
    m_whereUsed = whereUsed;
    ClearResults();
}

void TFormSearchPart::SetApplySerialFilter(bool apply)
{
    // The hits do not depend on this filter, so they stay; just their places are looked for again
    // in an idle slice.
    m_topModules.ApplyFilter = apply;
    m_placesOutdated = true;
}

// Configuration and mask

void TFormSearchPart::SetConfigKey(const QString &key)
{
    TFormDetailStartFormBase::SetConfigKey(key);
    LoadConfiguration();
}

void TFormSearchPart::LanguageChanged()
{
    // Labels and column titles are made from texts in the viewer's language, so the mask is built
    // anew instead of being changed in place.
    LoadConfiguration();
    TFormDetailStartFormBase::LanguageChanged();
}

void TFormSearchPart::DatabaseChanged()
{
    // The top modules were read from the former database and must not serve for the new one.
    m_topModules.Reset();
    if (GetDbs().GetConnected())
        LoadConfiguration();
    else
        ClearResults();
}

void TFormSearchPart::FilterChanged(QObject *)
{
    // Later, for a start from this page changes the filter before it asks what is selected.
    m_placesOutdated = true;
}

void TFormSearchPart::LoadConfiguration()
{
    // Comes before the columns change, since the hits and a running query were made for the old
    // ones.
    ClearResults();
    if (GetConfigKey().isEmpty())
        return;
    TVakConfig &config = GetConfig();
    m_searchInSubstitutes =
        config.GetDataBaseVersion() >= 5.1 && config.ReadBool(GetConfigKey() + u"\\SearchInSubst"_s, false);
    config.ReadStuecklistenFelder(GetConfigKey() + u"\\Fields"_s, m_searchColumns);
    config.ReadStuecklistenFelder(GetConfigKey() + u"\\DisplayFields"_s, m_displayColumns);
    const QStringList excluded = HostServices::Current().GetHostTextList(u"PARTS_LIST"_s);
    m_searchColumns.DeleteFelderNamed(excluded);
    m_displayColumns.DeleteFelderNamed(excluded);
    // The defaults are set after the host's exclusions, so a list that these have emptied still
    // gets a column.
    if (m_displayColumns.Count() == 0)
        m_displayColumns.AddFeld(std::make_unique<TStuecklistenFeld>(u"MAT.M_TEXTNR"_s));
    if (m_searchColumns.Count() == 0) {
        auto column = std::make_unique<TStuecklistenFeld>(u"MAT.M_MATNR"_s);
        column->StdText = false;
        config.TranslateToMultiSprache(column->Text, u"!!Teilenummer:"_s);
        column->StdBreite = false;
        column->Breite = 50;
        m_searchColumns.AddFeld(std::move(column));
    }
    config.ApplyDataBaseDescription(m_searchColumns);
    config.ApplyDataBaseDescription(m_displayColumns);

    // Earlier inputs are kept under the configuration key, so pages with different keys do not
    // share their suggestions.
    m_history = std::make_unique<TAutoCompletionHistory>(u"USER\\"_s + GetConfigKey());
    m_history->LoadHistory(config);
    BuildMask();
    TreeView->SetColumns(GetColumnDescriptions(m_displayColumns, GetViewerLanguage()));
    UpdateButtons();
}

void TFormSearchPart::BuildMask()
{
    // The old controls have to go first, as the new ones take the same grid rows.
    m_edits.ClearAll();
    for (int i = 0; i < m_searchColumns.Count(); ++i) {
        const TStuecklistenFeld &column = m_searchColumns.GetFeld(i);
        auto control = std::make_unique<TCVEditControl>(
            GetDbs(), GetVisObject(), column.GetTableName(), column.GetFieldName(),
            EditControlOptions{
                .mode = emSearch, .language = GetDataBaseLanguage(), .multiSelect = column.SearchDisjunctive},
            GetMainPanel());
        control->SetAutoCompleteHandler(
            [this](QStringList &list, const QString &table, const QString &text, const QString &field) {
                list = m_history->GetHistorySuggestions(skParts, table, field, text);
                return !list.isEmpty();
            });
        FieldEdit *edit = control->GetEdit();
        edit->setObjectName(u"Edit_"_s + column.GetFieldName());
        edit->SetCharCase(column.CharCase);
        edit->OnChange = [this] { UpdateButtons(); };
        // One character more than the configured width, within limits: 50 gives 51, 2 gives 5 and
        // 80 gives 60.
        edit->setMinimumWidth(TextWidth(*edit, std::clamp(column.Breite + 1, 5, 60)));

        const QString text = column.Text.GetTextWithFallback(GetViewerLanguage());
        auto *label = new QLabel(text.isEmpty() ? column.GetFieldName() : text);
        // The text comes from the configuration; left to itself, QLabel would show anything that
        // looks like markup as rich text.
        label->setTextFormat(Qt::PlainText);
        m_fields->addWidget(label, i, 0, Qt::AlignRight);
        m_fields->addWidget(edit, i, 1);
        // The key is the column's index in m_searchColumns, by which StartSearch finds the column
        // again. The two must therefore change together, as they do in LoadConfiguration.
        m_edits.Add({i, column.GetName(), label, std::move(control)});
    }
    // Column 2 holds nothing and takes the spare width, which keeps labels and fields together on
    // the left.
    m_fields->setColumnStretch(2, 1);
    SortTabOrderByPosition(GetMainPanel());
}

bool TFormSearchPart::HasCriterion() const
{
    return std::ranges::any_of(
        m_edits.GetEntries(), [](const TEditControl &entry) { return !entry.Control->GetValue().trimmed().isEmpty(); });
}

void TFormSearchPart::UpdateButtons()
{
    // In where-used mode the button stays in view, since opening an item can start work long after
    // the query has ended. Otherwise it shows up with the query and goes with it.
    BtnCancel->setVisible(IsSearching() || m_whereUsed);
    BtnCancel->setEnabled(IsBusy());
    ButtonStart->setEnabled(!IsBusy() && HasCriterion());
    ButtonGoTo->setEnabled(CanStart());
    ShowBusyAnimation(IsBusy());
    const DataTreeItem *selected = TreeView->GetSelectedItem();
    const auto *node = selected ? selected->Get<TSearchPartNodeObject>() : nullptr;
    btnOrder->setEnabled(node && node->canOrder);
    DoSelectionChange();
}

// Search

void TFormSearchPart::StartSearch()
{
    const WaitCursor wait;
    ClearResults();
    UpdateMainFormNow();
    // Runs on an exception too, so the buttons fit the state even when the query could not be
    // started.
    const auto update = qScopeGuard([this] { UpdateButtons(); });

    SearchConditionOptions options;
    options.wildcardFlags = GetSearchWildcardFlags(GetConfig());
    options.adjustValue = OnAdjustCriterion;
    TStuecklistenFelder columns;
    QStringList criteria;
    for (const TEditControl &entry : m_edits.GetEntries()) {
        const TStuecklistenFeld &column = m_searchColumns.GetFeld(entry.Key);
        if (AddSearchConditions(columns, criteria, column, *entry.Control,
                                GetVisObject().GetFieldType(column.GetTableName(), column.GetFieldName()), options)) {
            m_history->AddHistoryValue(skParts, column.GetTableName(), column.GetFieldName(),
                                       entry.Control->GetValue().trimmed());
        }
    }
    QStringList shownFields;
    const auto description = GetConfig().GetDataBaseDescription();
    for (int i = 0; i < m_displayColumns.Count(); ++i) {
        const QString &field = m_displayColumns.GetFeld(i).GetFieldName();
        // Columns that the part table does not have are left out of the query. ShowPartTexts reads
        // with ValueOrEmpty, so they need no special case there.
        if (description->FindField(partTable, field))
            shownFields << field;
    }
    // If this gives a set, FetchResults skips the usage query for parts outside it; if it gives
    // nothing, every part that passes is asked about.
    if (m_searchInSubstitutes)
        m_substitutes = ReadFewSubstitutes(GetDbs());
    m_search.Start(GetDbs(), columns, criteria, GetDataBaseLanguage(), shownFields);
    // ClearResults has reset this, and it is set again only after Start has returned, so
    // SearchAgain does not repeat a search that failed to start.
    m_hasSearched = true;
    m_history->SaveHistory(GetConfig());
}

void TFormSearchPart::SearchAgain()
{
    if (!m_hasSearched || !HasCriterion())
        return;
    // A selection still waiting from an earlier repeat is kept when nothing is selected now. All
    // of this has to be noted before StartSearch, which deletes the items.
    std::optional<Selection> selected = m_former;
    DataTreeItem *part = TreeView->GetSelectedItem();
    const std::optional<Way> place = TakeWayToSelected(part);
    if (part) {
        const auto &node = *part->Get<TSearchPartNodeObject>();
        selected = {node.kind, node.key, place};
    }
    m_topModules.Reset();
    StartSearch();
    // Set after StartSearch, because ClearResults in there resets it. AddResultItem uses it up
    // when the same part turns up again.
    m_former = selected;
}

void TFormSearchPart::CancelSearch()
{
    // Hits already shown stay in the tree. Parts still waiting for their places are closed and can
    // be opened again to start anew.
    StopQuery();
    DropPending();
    UpdateButtons();
}

void TFormSearchPart::StopQuery()
{
    m_search.Stop();
    UpdateButtons();
}

void TFormSearchPart::ClearResults()
{
    m_search.Stop();
    m_hasSearched = false;
    m_former.reset();
    // The entries point to tree items, so they go before the tree is cleared.
    m_pending.clear();
    TreeView->clear();
    m_replacement->clear();
    PanelNotFound->hide();
    UpdateButtons();
}

// One slice of the work that is left; true while there is more.
bool TFormSearchPart::DoIdleWork()
{
    // While the page is not active, waiting work and the mark for outdated places are left as they
    // are and taken up when it is active again.
    if (!GetPageActive())
        return false;
    // Enter starts the search and, in the result, goes to the place.
    const bool isInResult = HasFocusWithin(TreeView);
    ButtonStart->setDefault(!isInResult);
    ButtonGoTo->setDefault(isInResult && ButtonGoTo->isEnabled());
    // The mark is cleared before the work, so several filter changes since the last slice cost a
    // single pass through ForgetPlaces.
    if (std::exchange(m_placesOutdated, false))
        ForgetPlaces();
    if (!IsBusy())
        return false;
    // A refusal puts the slice off without dropping it: true keeps the idle handler going.
    if (OnIdleCheck && !OnIdleCheck(sliceMs))
        return true;
    try {
        // Whoever opens a part is waiting for its places.
        if (m_pending.empty())
            FetchResults();
        else
            FindPlaces();
        UpdateButtons();
    } catch (const std::exception &e) {
        // It would be raised again and again.
        m_search.Stop();
        DropPending();
        ReportUnhandled(e);
        // UpdateButtons can read the database through CanStart and so may throw as well; nothing
        // must leave this handler.
        Guarded([this] { UpdateButtons(); })();
    }
    return IsBusy();
}

void TFormSearchPart::FetchResults()
{
    const ViewUpdate viewUpdate(TreeView);
    QElapsedTimer timer;
    timer.start();
    TVakRecord part;
    // The time is checked between records, so a slow usage query for one part can make the slice
    // longer than sliceMs.
    while (IsSearching() && !timer.hasExpired(sliceMs)) {
        if (!m_search.Next(part) || (OnResultFilter && !OnResultFilter(part)))
            continue;
        // One part can give two items in where-used mode: one for its own places and one for those
        // where it serves as a substitute. With neither it is not shown at all. Outside that mode
        // every part that passes the filter gives one item.
        const VersionedKey key = part.GetKey(partKey[0], partKey[1]);
        if (!m_whereUsed || IsPartUsed(GetDbs(), key))
            AddResultItem(part, Calculation::wuPart);
        TVakRecords places;
        if (m_whereUsed && m_searchInSubstitutes && (!m_substitutes || m_substitutes->contains(key)))
            FindSubstituteUsages(GetDbs(), places, key, true);
        if (places.Count() > 0)
            AddResultItem(part, Calculation::wuSubstitute);
    }
    // Sorting waits for the end of the query, so it is done once for all hits.
    if (!IsSearching())
        TreeView->SortAgain();
    PanelNotFound->setVisible(!IsSearching() && TreeView->topLevelItemCount() == 0);
}

void TFormSearchPart::AddResultItem(const TVakRecord &part, Calculation::Kind kind)
{
    auto node = std::make_unique<TSearchPartNodeObject>();
    node->kind = kind;
    node->key = part.GetKey(partKey[0], partKey[1]);
    // An empty or non-numeric flag turns into 0, and the part cannot be ordered.
    node->canOrder = part.ValueOrEmpty(u"M_BESTFLAG"_s).toInt() != 0;
    DataTreeItem *item = TreeView->Add(nullptr, {}, GetNamedPicture(GetIconName(kind)), std::move(node));
    ShowPartTexts(*item, part);
    if (kind == Calculation::wuSubstitute)
        item->setToolTip(0, TranslateWideText(PlacesOfSubstitute));
    // A lazy item can be opened although it has no children yet; opening it then leads to
    // ExpandItem, which queues the search for places.
    item->SetLazy(m_whereUsed);
    if (!TreeView->currentItem())
        TreeView->Reveal(*item);
    // The kind is compared as well as the key, because the same part may be in the tree both for
    // itself and as a substitute.
    if (!m_former || m_former->kind != kind || m_former->part != item->Get<TSearchPartNodeObject>()->key)
        return;
    // Taken out of m_former first, so that a later hit does not move the selection once more.
    const Selection selection = *std::exchange(m_former, {});
    TreeView->Reveal(*item);
    if (selection.place)
        SelectPlace(*item, *selection.place);
}

void TFormSearchPart::ShowPartTexts(DataTreeItem &item, const TVakRecord &part)
{
    const QString language = GetDataBaseLanguage();
    for (int i = 0; i < m_displayColumns.Count(); ++i) {
        const TStuecklistenFeld &column = m_displayColumns.GetFeld(i);
        const QString &field = column.GetFieldName();
        QString value = part.ValueOrEmpty(field);
        // The steps build on each other: ReadText replaces the value of a multi-language column,
        // then the decimal sign is put in, then the HTML is made. Cells with an image keep the
        // HTML, the others get plain text.
        if (column.multiLanguage)
            value = m_search.ReadText(field, value);
        value = GetVisObject().WithDecimalSign(column.GetTableName(), field, value);
        const QString html = GetVisObject().GetHtml(column.GetTableName(), field, value, language);
        item.setText(i, HasImgTag(html) ? html : HtmlToText(html));
    }
    if (OnItemTextsLoaded)
        OnItemTextsLoaded(item);
}

void TFormSearchPart::LoadItemTexts(DataTreeItem &item)
{
    // Parts got their texts from the query. A module is read here, when its item is loaded: its
    // header names a part, and that part's record fills the columns.
    const TSearchPartNodeObject *node = item.Get<TSearchPartNodeObject>();
    if (!node || !node->isModule)
        return;
    TVakRecord header, part;
    if (GetDbs().ReadBaugruppenKopf(header, node->key) &&
        GetDbs().GetRecord(part, partTable, partKey, header.GetKey(u"K_MATNR"_s, u"K_MVER"_s).Values()))
        ShowPartTexts(item, part);
    // Also reached when the header or the part was not found, so a module does not stay without a
    // caption.
    if (item.text(0).isEmpty())
        item.setText(0, node->key.IsRoot() ? GetRootNodeCaption(GetViewerLanguage()) : node->key.number);
}

// Places

void TFormSearchPart::ExpandItem(DataTreeItem &item)
{
    const TSearchPartNodeObject *node = item.Get<TSearchPartNodeObject>();
    // Children mean that the places are there or that the placeholder is waiting, so a part is not
    // queued twice.
    if (!node || item.childCount() > 0)
        return;
    if (node->isModule) {
        AddModules(item, node->children);
    } else if (m_whereUsed) {
        // The placeholder carries no node, which is why code that may meet it checks the result of
        // Get for null. ShowProgress writes into it until the places replace it.
        TreeView->Add(&item, u"..."_s);
        m_pending.push_back({.item = &item});
        UpdateButtons();
    }
}

void TFormSearchPart::CollapseItem(DataTreeItem &item)
{
    // Closing a part gives up its search only while that is still waiting. A part whose places are
    // known keeps its children for the next time.
    const auto pending = std::find_if(m_pending.begin(), m_pending.end(),
                                      [&](const Pending &candidate) { return candidate.item == &item; });
    if (pending == m_pending.end())
        return;
    m_pending.erase(pending);
    ForgetPlacesOf(item);
    UpdateButtons();
}

void TFormSearchPart::FindPlaces()
{
    m_topModules.OnAccept = OnAcceptTopModule;
    // The top modules are loaded in slices too. Until they are complete, each idle slice ends here
    // and the pending parts wait.
    if (!m_topModules.Load(GetDbs(), sliceMs))
        return;
    // Items in view come first.
    auto next = std::find_if(m_pending.begin(), m_pending.end(),
                             [this](const Pending &pending) { return TreeView->IsInView(*pending.item); });
    if (next == m_pending.end())
        next = m_pending.begin();
    TSearchPartNodeObject &node = *next->item->Get<TSearchPartNodeObject>();
    if (!next->calculation) {
        // A copy, so that OnGetTopModules can change the list for this part without touching the
        // one shared by all.
        QList<VersionedKey> topModules = m_topModules.GetModules();
        if (OnGetTopModules)
            OnGetTopModules(topModules);
        next->calculation = std::make_shared<Calculation>(GetDbs(), node.kind, node.key, topModules);
        next->calculation->OnRecordFilter = OnWhereUsedRecordFilter;
    }
    // The calculation stays in the pending entry between slices and goes on where it stopped.
    if (!next->calculation->Execute(sliceMs)) {
        ShowProgress(*next);
        return;
    }
    DataTreeItem &item = *next->item;
    // The wanted place and the calculation are taken out before the entry is erased, as next is
    // invalid afterwards. AddModules reads the calculation from the node, so it has to be there
    // first.
    const std::optional<Way> wantedPlace = next->wantedPlace;
    node.calculation = std::move(next->calculation);
    m_pending.erase(next);
    const ViewUpdate viewUpdate(TreeView);
    item.DeleteChildren();
    AddModules(item, AcceptedModules(node.calculation->GetTopModules()));
    if (wantedPlace && TreeView->GetSelectedItem() == &item) // nobody has gone on meanwhile
        SelectPlace(item, *wantedPlace);
}

// The place at the end of that way, as far as it is there, else the first one that follows. The part's places are
// looked for when they are not known yet.
void TFormSearchPart::SelectPlace(DataTreeItem &part, const Way &way)
{
    // Opening calls ExpandItem through OnExpand. Either the children are there afterwards, or the
    // part is in m_pending; then the way is stored there and FindPlaces calls this method again.
    part.setExpanded(true);
    for (Pending &pending : m_pending) {
        if (pending.item == &part) {
            pending.wantedPlace = way;
            return;
        }
    }
    DataTreeItem *place = &part;
    // Child 0 is the choice unless a sibling matches the way on this level. For the way A, C with
    // A and B below the part and D and E below A, it takes A, then D as there is no C, and from
    // there on the first child each time.
    for (qsizetype level = 0; place->childCount() > 0; ++level) {
        DataTreeItem *next = place->Child(0);
        for (int i = 1; level < way.size() && i < place->childCount(); ++i) {
            if (place->Child(i)->Get<TSearchPartNodeObject>()->key == way[level])
                next = place->Child(i);
        }
        ExpandItem(*next); // a lazy item has no children yet
        place = next;
    }
    TreeView->Reveal(*place);
}

void TFormSearchPart::ShowProgress(Pending &pending)
{
    constexpr int intervalMs = 500;
    // The timer is not valid at first, so the first progress shows at once and later ones at most
    // every half second.
    if (pending.sinceShown.isValid() && !pending.sinceShown.hasExpired(intervalMs))
        return;
    pending.sinceShown.start();
    DataTreeItem &placeholder = *pending.item->Child(0);
    placeholder.setText(0, TranslateWideText(u"!!Laden..."_s));
    placeholder.setText(1, QString::number(pending.calculation->GetFoundCount()) + u' ' +
                               TranslateWideText(u"!!Einbauorte wurden gefunden"_s));
}

QList<VersionedKey> TFormSearchPart::AcceptedModules(QList<VersionedKey> modules) const
{
    // A refused module takes its branch with it, since the modules below are reached through its
    // item.
    if (OnAcceptModule)
        modules.removeIf([this](const VersionedKey &module) { return !OnAcceptModule(module); });
    return modules;
}

void TFormSearchPart::AddModules(DataTreeItem &parent, const QList<VersionedKey> &modules)
{
    QList<VersionedKey> path;
    const DataTreeItem *top = &parent;
    // Collects the modules from below the part down to the parent. With B opened under part P and
    // module A, the path is A, B, and for a new module C the calculation is asked about A, B, C.
    for (; top->Parent(); top = top->Parent())
        path.prepend(top->Get<TSearchPartNodeObject>()->key);
    const TSearchPartNodeObject &part = *top->Get<TSearchPartNodeObject>();
    for (const VersionedKey &module : modules) {
        auto node = std::make_unique<TSearchPartNodeObject>();
        node->isModule = true;
        node->key = module;
        // The children are found one level ahead: they tell whether the item can be opened or is
        // itself a place to go to, and ExpandItem later adds them from here.
        node->children = AcceptedModules(part.calculation->GetChildren(path + QList{module}));
        const bool hasChildren = !node->children.isEmpty();
        TreeView->Add(&parent, {}, GetNamedPicture(GetIconName(part.kind)), std::move(node))->SetLazy(hasChildren);
    }
}

// They are looked for again when the items are opened.
void TFormSearchPart::DropPending()
{
    // The list is emptied before the items are closed. Closing one calls CollapseItem, which would
    // otherwise erase from the list during the loop.
    for (const Pending &pending : std::exchange(m_pending, {}))
        ForgetPlacesOf(*pending.item);
}

void TFormSearchPart::ForgetPlaces()
{
    DataTreeItem *part = TreeView->GetSelectedItem();
    // The way is kept as keys, because the items themselves are deleted below. Part ends up at the
    // top-level item, which survives.
    const std::optional<Way> place = TakeWayToSelected(part);
    DropPending();
    m_topModules.Reset();
    for (int i = 0; i < TreeView->topLevelItemCount(); ++i)
        ForgetPlacesOf(*TreeView->TopItem(i));
    if (!place)
        return;
    // FindPlaces goes to the wanted place only while the part is selected, so it is selected
    // before its places are asked for.
    TreeView->Reveal(*part);
    SelectPlace(*part, *place);
}

// From the part, to which it leads, to the selected item; nothing when that is the part itself, or none.
std::optional<TFormSearchPart::Way> TFormSearchPart::TakeWayToSelected(DataTreeItem *&part)
{
    // No way means that the part itself, or nothing, is selected. An empty way means that the
    // placeholder was selected, and SelectPlace then goes to the first place. With B selected
    // below A, the way is A, B.
    std::optional<Way> way;
    for (; part && part->Parent(); part = part->Parent()) {
        if (!way)
            way.emplace();
        if (const auto *module = part->Get<TSearchPartNodeObject>()) // else places are still being looked for
            way->prepend(module->key);
    }
    return way;
}

void TFormSearchPart::ForgetPlacesOf(DataTreeItem &part)
{
    // Closed, emptied and lazy again, the item goes through ExpandItem anew when it is opened.
    part.setExpanded(false);
    part.DeleteChildren();
    part.SetLazy(m_whereUsed);
}

void TFormSearchPart::ReleasePage()
{
    // The hits stay; what goes is the waiting work, the loaded top modules and the running query.
    DropPending();
    m_topModules.Reset();
    StopQuery();
}

// Where to go

// That of the machine in which the item lies; empty for a part.
VersionedKey TFormSearchPart::GetItemStructureNode(DataTreeItem *item)
{
    // Climbs to the level just below the part. From C in P, A, B, C it goes to B and then A, where
    // it stops because P has no parent. A part stays where it is and gives an empty key, as it is
    // no module.
    while (item && item->Parent() && item->Parent()->Parent())
        item = item->Parent();
    TSearchPartNodeObject *node = item ? item->Get<TSearchPartNodeObject>() : nullptr;
    if (!node || !node->isModule)
        return {};
    if (!node->structureNode) {
        TVakRecord entry;
        GetDbs().GetRecord(entry, u"STRUKT"_s, {u"S_TYP"_s, u"S_KVARI"_s, u"S_KVER"_s},
                           {u"K"_s, node->key.number, node->key.version});
        node->structureNode = entry.GetKey(u"S_KNOTEN"_s, u"S_VER"_s);
    }
    return *node->structureNode;
}

TFormDetailStartFormBase::Target TFormSearchPart::GetSelectedTarget()
{
    return {.node = GetItemStructureNode(TreeView->GetSelectedItem())};
}

bool TFormSearchPart::IsWayOpen(const DataTreeItem &place)
{
    const DataTreeItem *above = place.Parent();
    const auto &node = *above->Get<TSearchPartNodeObject>();
    // A module right below the part has no step above it to check. For C in P, A, B, C the
    // calculation is asked about B and C, then about A and B, and both have to be open.
    if (!node.isModule)
        return true;
    const DataTreeItem *part = above;
    while (part->Parent())
        part = part->Parent();
    return part->Get<TSearchPartNodeObject>()->calculation->IsOpened(node.key,
                                                                     place.Get<TSearchPartNodeObject>()->key) &&
           IsWayOpen(*above);
}

// A catalogue that begins with its parts list needs no node.
bool TFormSearchPart::CanStart()
{
    DataTreeItem *item = TreeView->GetSelectedItem();
    const auto *node = item ? item->Get<TSearchPartNodeObject>() : nullptr;
    // The order counts: IsWayOpen needs an item with a parent, which a module has and a part does
    // not.
    return node && node->isModule && IsWayOpen(*item) &&
           (!GetItemStructureNode(item).IsEmpty() || !HasStrukturRootNodes(GetConfig()));
}

bool TFormSearchPart::StartSelected()
{
    if (!CanStart())
        return false;
    const DataTreeItem *item = TreeView->GetSelectedItem();
    TNavigationPath path;
    // The loop stops before the part, so the path holds modules only, with the topmost first.
    for (const DataTreeItem *step = item; step->Parent(); step = step->Parent())
        path.InsertModuleId(0, step->Get<TSearchPartNodeObject>()->key);
    gAppEvents.OnNavigatePath(this, path, GetNavigationTarget(*item).ValueOrEmpty(u"K_LFDNR"_s));
    close();
    return true;
}

// The row in the parts list that the item stands for; empty when the item leads to others.
TVakRecord TFormSearchPart::GetNavigationTarget(const DataTreeItem &place)
{
    const TSearchPartNodeObject &module = *place.Get<TSearchPartNodeObject>();
    if (!module.children.isEmpty())
        return {};
    const DataTreeItem *top = &place;
    while (top->Parent())
        top = top->Parent();
    const TSearchPartNodeObject &part = *top->Get<TSearchPartNodeObject>();
    TVakRecords rows;
    // The usages of a substitute are asked for by the part alone and can lie in other modules, so
    // the loop below narrows them to this one. When several rows fit, the last is taken.
    if (part.kind == Calculation::wuSubstitute)
        FindSubstituteUsages(GetDbs(), rows, part.key, true);
    else
        GetDbs().ReadKatalogRowsOfMaterial(module.key, rows, part.key);
    TVakRecord target;
    for (const TVakRecord &row : rows) {
        if (row.GetKey(u"K_VARI"_s, u"K_VER"_s) == module.key)
            target = row;
    }
    return target;
}

void TFormSearchPart::ActivateItem(const DataTreeItem &item)
{
    const TSearchPartNodeObject *node = item.Get<TSearchPartNodeObject>();
    // Qt ignores click() on a disabled button, so a double click keeps to the same conditions as
    // the buttons themselves.
    if (node && node->isModule && node->children.isEmpty())
        ButtonGoTo->click();
    else if (gAppEvents.OnShowParts)
        btnOrder->click();
}

void TFormSearchPart::ShowReplacement()
{
    const DataTreeItem *item = TreeView->GetSelectedItem();
    const auto *node = item ? item->Get<TSearchPartNodeObject>() : nullptr;
    // Cleared first, so that no text of the former part is left when a module is selected or
    // reading the replacements fails.
    m_replacement->clear();
    if (!node || node->isModule)
        return;
    m_replacement->setText(node->kind == Calculation::wuSubstitute
                               ? TranslateWideText(PlacesOfSubstitute)
                               : DescribeReplacements(GetDbs(), node->key, GetDataBaseLanguage()).text);
}

void TFormSearchPart::OrderSelected()
{
    // Relies on the button being enabled only for an item with canOrder, which AddResultItem sets
    // for parts and no module has.
    const TSearchPartNodeObject &part = *TreeView->GetSelectedItem()->Get<TSearchPartNodeObject>();
    TVakRecord order;
    // The item keeps the part's key but not its record, so a new one is filled for the order.
    // M_BESTFLAG can be 1, as canOrder stands for a flag other than 0.
    order.SetKey(partKey[0], partKey[1], part.key);
    order.SetValue(u"M_BESTFLAG"_s, u"1"_s);
    order.SetValue(u"K_MENGE"_s, u"1"_s);
    TVakRecords rows;
    rows.Add(order);
    gAppEvents.OnShowParts(this, rows, true, false, nullptr);
}
