/*
 * Keeps a list of records that is stored below one configuration key and lets people edit it in a
 * grid. The list owns the items and reads and writes them; the form owns the list, and its grid
 * asks the list for the texts. SetList comes first, since the form has no list before, then
 * LoadFromConfig, which also takes the snapshot m_loaded. The commands change the items in place,
 * and changes are found by comparing GetRows with that snapshot. To store them, CanSave merges
 * with what is stored by then, and SaveToConfig writes the result.
 */
#include "ui/config_list_editor.h"

#include "ui/data_grid.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/guarded.h"
#include "ui/saving.h"
#include "ui/tool_bars.h"

#include "base/merge.h"
#include "base/translation.h"

void TConfigList::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Config = &config;
    Clear();
    for (const QString &name : config.ReadSubKeys(key))
        AddItem().LoadFromConfig(config, key + u'\\' + name);
}

void TConfigList::SaveToConfig(TVakConfig &config, const QString &key) const
{
    ConfigCache cache(config);
    // Without this a list that became shorter would leave old items behind: of Elem0 to Elem2, two
    // items overwrite only the first two, and Elem2 would come back with the next load.
    config.DeleteSubKeys(key);
    for (int i = 0; i < GetCount(); ++i)
        GetItem(i).SaveToConfig(config, key + u"\\Elem"_s + QString::number(i));
    cache.Finish();
}

void TConfigList::Assign(const TConfigList &)
{
    throw CVException(u"Need to overload Assign-Methode for calling"_s);
}

TConfigItem &TConfigList::AddItem()
{
    // The items lie on the heap, so this reference stays valid when the vector grows.
    TConfigItem &item = *m_items.emplace_back(NewItem());
    item.Owner = this;
    return item;
}

int TConfigList::IndexOf(const TConfigItem &item) const
{
    const auto found =
        std::find_if(m_items.begin(), m_items.end(), [&](const auto &own) { return own.get() == &item; });
    return found == m_items.end() ? -1 : int(found - m_items.begin());
}

void TConfigList::Delete(int index)
{
    m_items.erase(m_items.begin() + index);
}

void TConfigList::Exchange(int i, int j)
{
    std::swap(m_items.at(i), m_items.at(j));
}

// Lets each item save itself into a configuration in memory and joins the keys and values to one
// text. So changes are found whatever the class of the item, provided that its SaveToConfig writes
// all that counts. The row shares the item but keeps name and values as they are now; a later edit
// of the item does not touch them.
std::vector<TConfigList::Row> TConfigList::GetRows() const
{
    std::vector<Row> rows;
    for (const auto &item : m_items) {
        TVakConfigExe memory;
        memory.SetFileForKey({}, {}, true);
        item->SaveToConfig(memory, u"Item"_s);
        Row &row = rows.emplace_back(item, item->GetCellText(0, {}));
        for (const QString &key : memory.ReadSubKeysRecursive({})) {
            int type;
            QString value;
            memory.ReadRawData(key, type, value); // texts, numbers and all others
            // Enciphered, the same text never looks the same twice.
            row.values += key + u'=' + memory.ReadEncryptedString(key, value) + u'\n';
        }
    }
    return rows;
}

TBaseFormListEdit::TBaseFormListEdit(QObject *owner)
    : TVakForm(owner), m_group(Named(u"gbxMain"_s, new QGroupBox)), m_grid(Named(u"grid"_s, new DataGrid)),
      m_toolBar(new TCVEditToolBar), m_buttons(new QWidget), m_menu(Named(u"menuGrid"_s, new QMenu(this)))
{
    setObjectName(u"BaseFormListEdit"_s);
    m_grid->SetMultiSelect(false);
    m_grid->SetPopupMenu(m_menu);

    auto *buttons = new QVBoxLayout(m_buttons);
    buttons->setContentsMargins({});
    // Menu, key and button share one action, so enabling it in UpdateButtons is enough for all of
    // them.
    const auto add = [&](const QString &actionName, const QString &buttonName, const QString &caption,
                         const QString &picture, const QKeySequence &key, Command command) {
        QAction *action = AddListCommand(
            *m_grid, caption, [this, command] { Run(command); }, key);
        action->setIcon(GetNamedPicture(picture).Icon());
        action->setObjectName(actionName);
        auto *button = new QToolButton;
        button->setObjectName(buttonName);
        button->setDefaultAction(action);
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        button->setFocusPolicy(IsKeyToDelete(key) ? Qt::NoFocus : Qt::StrongFocus);
        button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        buttons->addWidget(button);
        return action;
    };
    add(u"miNew"_s, u"btnNew"_s, u"!!Neu"_s, u"ImgNew"_s, Qt::Key_Insert, &TBaseFormListEdit::New);
    m_edit = add(u"miEdit"_s, u"btnEdit"_s, u"!!Bearbeiten"_s, u"ImgEdit"_s, Qt::Key_F2, &TBaseFormListEdit::Edit);
    m_delete =
        add(u"miDelete"_s, u"btnDelete"_s, u"!!Löschen"_s, u"ImgDelete"_s, Qt::Key_Delete, &TBaseFormListEdit::Delete);
    m_menu->addSeparator();
    m_up = add(u"miMoveUp"_s, u"btnUp"_s, u"!!Nach oben"_s, u"ImgButtonUp"_s, Qt::ALT | Qt::Key_Up,
               &TBaseFormListEdit::MoveUp);
    m_down = add(u"miMoveDown"_s, u"btnDown"_s, u"!!Nach unten"_s, u"ImgButtonDown"_s, Qt::ALT | Qt::Key_Down,
                 &TBaseFormListEdit::MoveDown);
    buttons->addStretch();
    m_toolBar->BuildFromMenu(m_menu);
    m_toolBar->hide();

    auto *list = new QVBoxLayout;
    list->addWidget(m_toolBar);
    list->addWidget(m_grid);
    auto *content = new QHBoxLayout(m_group);
    content->addLayout(list, 1);
    content->addWidget(m_buttons);
    SetMainPanel(m_group);

    m_grid->OnCellText = [this](int row, int column) { return m_list->GetItem(row).GetCellText(column, m_language); };
    m_grid->OnSelect = [this] { UpdateButtons(); };
    m_grid->OnActivate = [this](int) { m_edit->trigger(); };
    UpdateButtons();
    PrepareLayout();
}

void TBaseFormListEdit::SetList(std::unique_ptr<TConfigList> list, const QStringList &options)
{
    // The former list is freed in the next line; the grid must not ask it for rows any more.
    m_grid->SetRowCount(0);
    m_list = std::move(list);
    m_list->Options = options;
    m_language = GetViewerLanguage();

    const QList<TListViewColDesc> columns = m_list->GetColumns();
    m_grid->SetColumns(columns.isEmpty() ? QList{TListViewColDesc()} : columns);
    m_grid->horizontalHeader()->setHidden(columns.isEmpty());
    m_toolBar->setHidden(columns.isEmpty());
    m_buttons->setVisible(columns.isEmpty());

    // These actions refer to the ExtraActions of the former list.
    qDeleteAll(std::exchange(m_extraActions, {}));
    if (!m_list->ExtraActions.empty())
        m_extraActions << m_menu->addSeparator();
    for (const TExtMenuItem &extra : m_list->ExtraActions) {
        // The handler is reached by reference, so ExtraActions must not change as long as this
        // list is shown.
        QAction *action = AddListCommand(*m_grid, extra.Caption, [this, &extra] {
            extra.Handler(*this, extra.NeedsRow ? m_grid->GetSelectedRow() : -1);
            ShowItems();
        });
        action->setIcon(GetNamedPicture(extra.ImageName, false).Icon());
        action->setData(extra.NeedsRow);
        m_extraActions << action;
    }
    TranslateComponentTree(m_menu);
    ShowItems();
}

void TBaseFormListEdit::SetTitle(const QString &text)
{
    m_group->setTitle(text);
    TranslateComponentProperties(m_group);
}

void TBaseFormListEdit::LoadFromConfig(TVakConfig &config, const QString &key)
{
    m_grid->SetRowCount(0);
    m_list->LoadFromConfig(config, key);
    m_loaded = m_list->GetRows();
    ShowItems();
}

bool TBaseFormListEdit::CanSave(TVakConfig &config, const QString &key)
{
    std::vector<TConfigList::Row> rows = m_list->GetRows();
    if (rows == m_loaded)
        return true;
    // The callback reloads m_list to get what is stored now. Meanwhile rows keeps the items
    // entered here alive, and it gets the merged ones only behind RequireAnswer, so it is
    // unchanged when that raises an exception.
    const bool canSave = SaveWithOthersChanges([&](const EOthersChanges::Answer &answer) {
        const ConfigCache latest(config);
        m_list->LoadFromConfig(config, key);
        const auto nameOf = [](const TConfigList::Row &row) { return row.name; };
        QStringList both;
        const auto merged = MergeLists(m_loaded, rows, m_list->GetRows(), nameOf, TranslateText(u"!!Reihenfolge"_s),
                                       answer.keepMine, both);
        EOthersChanges::RequireAnswer(both, answer);
        rows = merged;
    });
    // Also after a cancel: m_list then holds what the callback loaded, and the entries of the user
    // have to come back.
    m_list->Clear();
    for (const TConfigList::Row &row : rows)
        m_list->m_items.push_back(row.item);
    ShowItems();
    return canSave;
}

// m_loaded stays as it is, so HasChanges goes on comparing with the last load.
void TBaseFormListEdit::SaveToConfig(TVakConfig &config, const QString &key) const
{
    if (HasChanges())
        m_list->SaveToConfig(config, key);
}

void TBaseFormListEdit::LanguageChanged()
{
    TVakForm::LanguageChanged();
    m_language = GetViewerLanguage();
    m_grid->Refresh();
}

void TBaseFormListEdit::ShowItems()
{
    // The grid also repaints when the number is the same, as after an edit or a move.
    m_grid->SetRowCount(m_list->GetCount());
    UpdateButtons();
}

// The commands rely on this instead of checking their row. With three rows, row 0 can only move
// down and row 2 only up; without a row, which is -1, all four are off. The separator among the
// extra actions carries no data, which counts as needing no row.
void TBaseFormListEdit::UpdateButtons()
{
    const int row = m_grid->GetSelectedRow();
    m_edit->setEnabled(row >= 0);
    m_delete->setEnabled(row >= 0);
    m_up->setEnabled(row > 0);
    m_down->setEnabled(row >= 0 && row < m_grid->RowCount() - 1);
    for (QAction *action : m_extraActions)
        action->setEnabled(row >= 0 || !action->data().toBool());
}

void TBaseFormListEdit::Run(Command command)
{
    (this->*command)(m_grid->GetSelectedRow());
    ShowItems();
}

// The row exists in those below: their actions are enabled only then.

void TBaseFormListEdit::New(int)
{
    TConfigItem &item = m_list->AddItem();
    // The item joins the list before its dialog opens; a cancel or an exception takes it out
    // again.
    auto remove = qScopeGuard([&] { m_list->Remove(item); });
    if (!m_list->EditItem(item, *this))
        return;
    remove.dismiss();
    // SelectRow raises an exception for a row that the grid does not have yet.
    ShowItems();
    m_grid->SelectRow(m_list->GetCount() - 1);
}

void TBaseFormListEdit::Edit(int row)
{
    m_list->EditItem(m_list->GetItem(row), *this);
}

void TBaseFormListEdit::Delete(int row)
{
    m_list->Delete(row);
}

void TBaseFormListEdit::MoveUp(int row)
{
    m_list->Exchange(row, row - 1);
    m_grid->SelectRow(row - 1);
}

void TBaseFormListEdit::MoveDown(int row)
{
    m_list->Exchange(row, row + 1);
    m_grid->SelectRow(row + 1);
}
