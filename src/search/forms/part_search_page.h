#pragma once

#include "search/part_search.h"
#include "search/search_history.h"
#include "search/where_used.h"
#include "ui/edit_control.h"
#include "ui/start_page.h"

class DataTree;
class DataTreeItem;
class QGridLayout;
class QLabel;
class QPushButton;

// The page of the start dialog on which people find a part and then the places where it is built in. Which fields are
// searched and shown is configured below the page's key.
class TFormSearchPart : public TFormDetailStartFormBase
{
    Q_OBJECT

public:
    explicit TFormSearchPart(QObject *owner = nullptr);
    ~TFormSearchPart() override;

    // On at first: only parts that are built in somewhere are found, and each opens to its places.
    void SetWhereUsedMode(bool whereUsed);
    // Shows only places in machines that pass the filter.
    void SetApplySerialFilter(bool apply);

    void StartSearch();
    // After the catalogue was changed: the same once more, and what was selected is selected again. Nothing before the
    // first search.
    void SearchAgain();
    bool IsSearching() const { return m_search.IsSearching(); }
    // Also stops the look for places.
    void CancelSearch();
    void StopQuery();
    void ClearResults();

    // For dialogs that want more than the start dialog, which fills none of these.
    decltype(SearchConditionOptions::adjustValue) OnAdjustCriterion;
    std::function<void(QList<VersionedKey> &modules)> OnGetTopModules;
    std::function<void(DataTreeItem &item)> OnItemTextsLoaded;
    std::function<void(DataTreeItem &item, const QString &node)> OnGoTo;
    std::function<bool(int sliceMs)> OnIdleCheck; // false: not now
    // What these return false for is left out.
    std::function<bool(const TVakRecord &part)> OnResultFilter;
    std::function<bool(const VersionedKey &module, const TVakRecord &structureRow)> OnAcceptTopModule;
    std::function<bool(const VersionedKey &module)> OnAcceptModule;
    std::function<bool(const TVakRecord &katalogRow)> OnWhereUsedRecordFilter;

    void SetConfigKey(const QString &key) override;
    void LanguageChanged() override;
    void DatabaseChanged() override;
    void FilterChanged(QObject *sender) override;
    void ReleasePage() override;
    bool CanStart() override;
    bool StartSelected() override;
    Target GetSelectedTarget() override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct TSearchPartNodeObject;
    using Way = QList<VersionedKey>; // the modules below a part
    struct Selection {
        TSearchPartVerwendungCalcObject::Kind kind;
        VersionedKey part;
        std::optional<Way> place;
    };
    // A part whose places are looked for since its item was opened.
    struct Pending {
        DataTreeItem *item;
        std::shared_ptr<TSearchPartVerwendungCalcObject> calculation;
        QElapsedTimer sinceShown;
        std::optional<Way> wantedPlace; // to be selected then, see SelectPlace
    };

    void LoadConfiguration();
    void BuildMask();
    bool HasCriterion() const;
    void UpdateButtons();
    bool IsBusy() const { return IsSearching() || !m_pending.empty(); }

    bool TypeIntoField(QKeyEvent &event);
    bool DoIdleWork();
    void FetchResults();
    void AddResultItem(const TVakRecord &part, TSearchPartVerwendungCalcObject::Kind kind);
    void ShowPartTexts(DataTreeItem &item, const TVakRecord &part);
    void LoadItemTexts(DataTreeItem &item);

    void ExpandItem(DataTreeItem &item);
    void CollapseItem(DataTreeItem &item);
    void FindPlaces();
    void ShowProgress(Pending &pending);
    QList<VersionedKey> AcceptedModules(QList<VersionedKey> modules) const;
    void AddModules(DataTreeItem &parent, const QList<VersionedKey> &modules);
    void SelectPlace(DataTreeItem &part, const Way &way);
    void DropPending();
    void ForgetPlaces();
    static std::optional<Way> TakeWayToSelected(DataTreeItem *&part);
    void ForgetPlacesOf(DataTreeItem &part);

    VersionedKey GetItemStructureNode(DataTreeItem *item);
    static bool IsWayOpen(const DataTreeItem &place); // from its machine
    TVakRecord GetNavigationTarget(const DataTreeItem &place);
    void ActivateItem(const DataTreeItem &item);
    void ShowReplacement();
    void OrderSelected();

    QGridLayout *const m_fields;
    QPushButton *const ButtonStart;
    QPushButton *const BtnCancel;
    QPushButton *const btnOrder;
    QPushButton *const ButtonGoTo;
    DataTree *const TreeView;
    QLabel *const PanelNotFound;
    QLabel *const m_replacement; // what the selected part has to do with others

    TStuecklistenFelder m_searchColumns;
    TStuecklistenFelder m_displayColumns;
    TEditControls m_edits; // by the index of the search column
    std::unique_ptr<TAutoCompletionHistory> m_history;
    TPartSearch m_search;
    TTopModules m_topModules;
    std::vector<Pending> m_pending;
    std::optional<Selection> m_former; // to be selected when it is found again
    bool m_hasSearched = false;
    bool m_whereUsed = true;
    bool m_placesOutdated = false;
    bool m_searchInSubstitutes = false;
    std::optional<QSet<VersionedKey>> m_substitutes; // of the last search; see ReadFewSubstitutes
};
