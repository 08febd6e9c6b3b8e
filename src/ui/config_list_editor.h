#pragma once

#include "ui/cell_delegate.h"
#include "ui/vak_form.h"

class DataGrid;
class QGroupBox;
class QMenu;
class TCVEditToolBar;
class TBaseFormListEdit;
class TConfigList;

// Settings that are ordered lists of small records: the items below numbered keys, the list that owns them, and the
// form in which people edit them. Each kind of list derives its own classes of item and list.

class TConfigItem
{
public:
    virtual ~TConfigItem() = default;
    virtual void LoadFromConfig(TVakConfig &config, const QString &key) = 0;
    virtual void SaveToConfig(TVakConfig &config, const QString &key) const = 0;
    virtual QString GetCellText(int column, const QString &language) const = 0;
    virtual void Assign(const TConfigItem &source) = 0;

    TConfigList *Owner = nullptr;
};

// A command of a list beside new, edit, delete, up and down.
struct TExtMenuItem {
    bool NeedsRow = false;                                           // only while there is a current row
    QString Caption;                                                 // marked
    QString ImageName;                                               // of a named picture, or empty
    std::function<void(TBaseFormListEdit &editor, int row)> Handler; // -1 unless it needs one
};

class TConfigList
{
public:
    virtual ~TConfigList() = default;

    virtual void LoadFromConfig(TVakConfig &config, const QString &key);
    // Replaces everything below the key, in one step.
    virtual void SaveToConfig(TVakConfig &config, const QString &key) const;
    // The dialog for an item; false when the user cancelled.
    virtual bool EditItem(TConfigItem &item, TVakForm &owner) = 0;
    virtual void Assign(const TConfigList &source);
    // Without columns the editor shows one, without header, and its commands as buttons beside the list.
    virtual QList<TListViewColDesc> GetColumns() const { return {}; }

    TConfigItem &AddItem();
    TConfigItem &GetItem(int index) const { return *m_items.at(index); }
    int GetCount() const { return int(m_items.size()); }
    int IndexOf(const TConfigItem &item) const;
    void Clear() { m_items.clear(); }
    void Delete(int index);
    void Remove(const TConfigItem &item) { Delete(IndexOf(item)); }
    void Exchange(int i, int j);

    QStringList Options;          // what the owner of the editor tells the list
    TVakConfig *Config = nullptr; // of the last load
    std::vector<TExtMenuItem> ExtraActions;

protected:
    virtual std::unique_ptr<TConfigItem> NewItem() const = 0;

private:
    friend class TBaseFormListEdit;
    struct Row {
        std::shared_ptr<TConfigItem> item;
        QString name;   // which an edit can change in the item
        QString values; // as they are stored
        bool operator==(const Row &other) const { return values == other.values; }
    };
    std::vector<Row> GetRows() const;

    std::vector<std::shared_ptr<TConfigItem>> m_items;
};

// Base of the dialogs that edit one item.
class TConfigItemEdit : public TVakForm
{
    Q_OBJECT

public:
    using TVakForm::TVakForm;

    // Override to fill the controls. The item must outlive the form.
    virtual void SetEditItem(TConfigItem &item) { EditedItem = &item; }

protected:
    TConfigItem *EditedItem = nullptr;
};

// Edits a list; usually embedded into another form, which decides when it is saved.
class TBaseFormListEdit : public TVakForm
{
    Q_OBJECT

public:
    explicit TBaseFormListEdit(QObject *owner = nullptr);

    void SetList(std::unique_ptr<TConfigList> list, const QStringList &options = {});
    TConfigList &GetList() const { return *m_list; }
    void SetTitle(const QString &text);
    void LoadFromConfig(TVakConfig &config, const QString &key);
    bool HasChanges() const { return m_list->GetRows() != m_loaded; }
    // Adds what others have stored since to what was changed here; false when the user cancels.
    bool CanSave(TVakConfig &config, const QString &key);
    void SaveToConfig(TVakConfig &config, const QString &key) const; // nothing without changes

    void LanguageChanged() override;

private:
    using Command = void (TBaseFormListEdit::*)(int row);
    void New(int);
    void Edit(int row);
    void Delete(int row);
    void MoveUp(int row);
    void MoveDown(int row);
    void Run(Command command);
    void ShowItems();
    void UpdateButtons();

    std::unique_ptr<TConfigList> m_list;
    std::vector<TConfigList::Row> m_loaded;
    QString m_language;
    QGroupBox *const m_group;
    DataGrid *const m_grid;
    TCVEditToolBar *const m_toolBar;
    QWidget *const m_buttons; // in place of the tool bar
    QMenu *const m_menu;
    QAction *m_edit = nullptr;
    QAction *m_delete = nullptr;
    QAction *m_up = nullptr;
    QAction *m_down = nullptr;
    QList<QAction *> m_extraActions;
};
