#pragma once

#include "db/model/chapter_position.h"
#include "ui/start_page.h"
#include "ui/tree_loader.h"

// A book, open or closed as the item is, or a leaf when nothing lies below it.
TPicture GetChapterPicture(const DataTreeItem &item, bool hasDocument);

// The documentation as a tree of chapters, from a start position and in one language. A chapter is read when it comes
// into view; one that lies in itself shows a note in place of its entries.
class TVakKapitelTreeView : public TVakForm
{
    Q_OBJECT

public:
    explicit TVakKapitelTreeView(QObject *owner = nullptr);

    std::function<void()> OnSelectionChange; // while the database is connected
    std::function<void()> OnItemStart;       // for an entry without others below it

    // Shows only what passes the record filter; before the tree is built.
    void SetApplyFilter(bool apply) { m_applyFilter = apply; }
    // The tree is built anew, now or as soon as updates are enabled. The root has its caption in the given language, or
    // in that of the user.
    void SetStartPosition(const TDokuKapitelPosition &position, const QString &language = {});
    void RebuildIfPending(const QString &language);
    void SetUpdateEnabled(bool enabled) override;

    // The selection stays when the position is not found.
    void SelectPosition(const TDokuKapitelPosition &position);
    // The entry when nothing lies below it, else the chapter that it opens; empty without a selection.
    TDokuKapitelPosition GetSelectedPosition() const;
    // The chapter that the selected item opens, and the entry that it is.
    TDokuKapitelPosition GetSelectedNode() const;
    TDokuKapitelPosition GetSelectedEntry() const;

private:
    void ReadTreeIconSettings();
    void BuildChapterTree(const QString &language);
    bool ReadEntries(const TDokuKapitelPosition &chapter, TreeLoader::Nodes &entries);
    void ShowItem(DataTreeItem &item);
    void Refresh();

    DataTree *const m_tree;
    TreeLoader m_loader;
    TDokuKapitelPosition m_start;
    QString m_iconField; // of KAPITEL, whose values have pictures; empty: all items are books
    bool m_rebuildPending = false;
    bool m_applyFilter = false;
};

// The page of the start dialog.
class TFormSerialStartShowKapitelTree : public TFormDetailStartFormBase
{
    Q_OBJECT

public:
    explicit TFormSerialStartShowKapitelTree(QObject *owner = nullptr);

    void SetApplyFilter(bool apply);

    void SetStartParameters(const QString &parameter1, const QString &parameter2) override;
    void SetPageActive(bool active) override;
    void FilterChanged(QObject *sender) override;
    bool IsEmpty() override;
    bool StartSelected() override;
    Target GetSelectedTarget() override { return {.kind = u"D"_s, .node = {u"DOKU"_s}}; }
    void FillFilter(TVakFilter &) override {} // looking something up leaves the open machine as it is

private:
    void Refresh();

    TVakKapitelTreeView *const m_chapters;
    bool m_applyFilter = false;
    bool m_refreshPending = false; // until the page is active
};
