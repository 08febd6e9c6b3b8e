#pragma once

#include "ui/choice_edits.h"

class QListView;
class QMenu;
class QToolButton;
class TVakDbs;
class TVakRecords;
class TVisObject;

// Edits for the enumerations of the catalogue (db/enumerations.h). An empty language is that of the database.

// One token. Where there are any, a blank entry comes first.
class TCVEnumComboBox : public TCVComboEdit
{
    Q_OBJECT

public:
    using TCVComboEdit::TCVComboEdit;

    bool IgnoreBlankText = false; // leaves out tokens without a text; to be set before filling
    void FillByEnumName(TVisObject &vis, const QString &language, const QString &name);
    // Nothing is chosen afterwards.
    void FillByField(TVakDbs &dbs, TVisObject &vis, const QString &language, const QString &table,
                     const QString &field);
};

class TCVEnumListBox : public ChoiceEdit
{
    Q_OBJECT

public:
    explicit TCVEnumListBox(QWidget *parent = nullptr);

    bool IgnoreBlankText = false;
    void FillByField(TVakDbs &dbs, TVisObject &vis, const QString &language, const QString &table,
                     const QString &field);

    int GetIndex() const override;
    void SetIndex(int index) override;

private:
    QListView *const m_list;
};

// Any number of tokens, in the order in which they were ticked or sorted. The value is a set, see db/model/enum_set.h.
class EnumCheckEdit : public ChoiceEdit
{
    Q_OBJECT

public:
    bool IgnoreBlankText = false;
    // GetValues gives the tokens as they stand in the set.
    bool KeepWrapped = false;

    // By text. Without tokens the edit is disabled.
    void Fill(TVakDbs &dbs, const QString &language, const QString &name);
    // The texts are separated as the field's settings say.
    void FillByField(TVakDbs &dbs, const QString &language, const QString &table, const QString &field);
    void Clear() override;

    QString GetValue() const override;
    void SetValue(const QString &value) override;
    QStringList GetValues(const QString &format = {}) const override;
    QString GetTickedText() const;

    int GetIndex() const override { return -1; }
    void SetIndex(int) override {}

protected:
    explicit EnumCheckEdit(QWidget *parent);
    // Sorts the ticked tokens by their texts.
    void AddSortActions(QMenu &menu);
    virtual void ShowTicks() {}

    int TickCount() const { return int(m_ticked.size()); }

private:
    void AddEntry(const QString &token, const QString &text);
    void ItemChanged(const QStandardItem *item);
    void Sort(bool descending);

    QStringList m_ticked;
    QString m_separator = u", "_s;
    bool m_updating = false;
};

class TCVEnumCheckComboBox : public EnumCheckEdit
{
    Q_OBJECT

public:
    explicit TCVEnumCheckComboBox(QWidget *parent = nullptr);

    void SetSortButtonVisible(bool visible);

protected:
    void ShowTicks() override;

private:
    class List;

    List *const m_list;
    QToolButton *m_sort;
};

class TCVEnumCheckListBox : public EnumCheckEdit
{
    Q_OBJECT

public:
    explicit TCVEnumCheckListBox(QWidget *parent = nullptr);

    // Opens with a right click or the menu key.
    void SetSortMenuVisible(bool visible);

protected:
    void ShowTicks() override;

private:
    void OpenMenu(const QPoint &place);

    QListView *const m_list;
};
