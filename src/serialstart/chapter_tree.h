#pragma once

#include "db/model/chapter_position.h"
#include "ui/data_tree.h"
#include "ui/start_page.h"

// The documentation as a tree of chapters, from a start position and in one language. A chapter is read when it comes
// into view; one that lies in itself shows a note in place of its entries.
class TVakKapitelTreeView : public TVakForm
{
    Q_OBJECT

public:
    explicit TVakKapitelTreeView(QObject *owner = nullptr);

    std::function<void()> OnSelectionChange; // while the database is connected
    std::function<void()> OnItemStart;       // an entry without others below it

    // The tree is built anew now, or when updates are enabled. The caption of the root is in the given language, or in
    // that of the user.
    void SetStartPosition(const TDokuKapitelPosition &position, const QString &language = {});
    void RebuildIfPending(const QString &language);
    void SetUpdateEnabled(bool enabled) override;
    // Shows only what passes the record filter.
    void SetApplyFilter(bool apply) { m_applyFilter = apply; }
    bool IsEmpty() const;

    // The selection stays when the position is not found.
    void SelectPosition(const TDokuKapitelPosition &position);
    // The entry when nothing lies below it, else the chapter that it opens; empty without a selection.
    TDokuKapitelPosition GetSelectedPosition() const;
    // The chapter that the selected item opens, and the entry that it is.
    void GetSelectedNode(QString &language, QString &chapter, QString &version) const;
    void GetSelectedEntry(QString &language, QString &chapter, QString &version, QString &runningNumber) const;

private:
    DataTree *const m_tree;
    TDokuKapitelPosition m_start;
    bool m_rebuildPending = false;
    bool m_applyFilter = false;
};

// The page of the start dialog.
class TFormSerialStartShowKapitelTree : public TFormDetailStartFormBase
{
    Q_OBJECT

public:
    explicit TFormSerialStartShowKapitelTree(QObject *owner = nullptr);

    void SetApplyFilter(bool apply) { m_chapters->SetApplyFilter(apply); }

    void SetStartParameters(const QString &, const QString &) override;
    void SetPageActive(bool active) override;
    bool IsEmpty() override { return m_chapters->IsEmpty(); }
    bool StartSelected() override;
    Target GetSelectedTarget() override;

private:
    void Refresh();

    TVakKapitelTreeView *const m_chapters;
    bool m_refreshPending = false;
};
