/*
 * Lets the user pick a field from a tree of tables and returns it as "TABLE.FIELD". The tree is
 * filled from the main description, then from an optional second one and from the caller's virtual
 * tables, before the default is selected and the dialog runs. Every item carries its full name in
 * a data role, empty for tables, and the OK button, activation and the result go by that name.
 * System fields are in the tree from the start and are only hidden or shown.
 */
#include "ui/field_selection.h"

#include "ui/data_tree.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/vak_form.h"

namespace
{
// By their place in the strip of icons.
enum FieldIcon { BuiltInTable, UserTable, SystemField, BuiltInField, UserField };

constexpr int NameRole = Qt::UserRole; // "TABLE.FIELD"; tables have none

// The type number picks the bit: for type 3 and a mask of 8, 8 >> 3 & 1 gives 1 and the field
// passes. T_STAMP is left out whatever the mask says.
bool IsOffered(const TVakDataBaseField &field, const FieldSelection &selection)
{
    constexpr quint16 textTypes = 1 << dtString | 1 << dtMemo | 1 << dtBoolean;
    const int types = selection.typeMask | (selection.addTextTypes ? textTypes : 0);
    return types >> field.GetFieldType() & 1 && field.GetName() != "T_STAMP"_L1 &&
           (!field.MehrSprachig || selection.includeMultiLanguage);
}

class TFormDlgSelectFeld : public TVakForm
{
public:
    TFormDlgSelectFeld(QObject *owner, TVakConfig &config)
        : TVakForm(owner), m_tree(Named(u"TreeView"_s, new DataTree)),
          m_system(Named(u"CheckBoxSystem"_s, new QCheckBox(u"!!Systemfelder anzeigen"_s))),
          m_name(Named(u"Label1"_s, new QLabel)), m_buttons(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))
    {
        SetConfig(&config);
        setObjectName(u"FormDlgSelectFeld"_s);
        setWindowTitle(u"!!Wählen Sie das gewünschte Feld aus"_s);
        m_name->setTextFormat(Qt::PlainText);
        // The icons have to be loaded before the tables are added, because each item is given its
        // icon when it is created.
        FillImageListFromStrip(m_icons, u"ImgTableFieldIcon"_s);

        QVBoxLayout *content = LayOutDialog(this, nullptr, m_buttons);
        content->addWidget(m_tree);
        content->addWidget(m_system);
        content->addWidget(m_name);
        PrepareLayout();
        ResizeToText(60, 30);
        m_tree->setFocus();

        // Selecting a table gives an empty name, which clears the label and disables OK.
        m_tree->OnSelect = [this] {
            m_name->setText(SelectedName());
            m_buttons->GetButton(btOK)->setEnabled(!SelectedName().isEmpty());
        };
        // Activating an item does not go through the OK button, so tables have to be turned away
        // here as well.
        m_tree->OnActivate = [this](DataTreeItem &item) {
            if (!NameOf(item).isEmpty())
                accept();
        };
        connect(m_system, &QCheckBox::toggled, this, [this] { ShowSystemFields(); });
        // Called once by hand to bring label and OK button in line with the empty tree; otherwise
        // OK would stay enabled until the first selection.
        m_tree->OnSelect();
    }

    // Tables appear in the order of the description, not in that of selection.tables, and one
    // without any offered field still gets its entry. May be called repeatedly: the last step also
    // hides the system fields just added.
    void AddTables(const TVakDataBaseDescription &description, const FieldSelection &selection)
    {
        const QString language = GetViewerLanguage();
        const QStringList fallbackLanguages = GetConfig().GetLanguagesFallback();
        for (const TVakDataBaseTable &table : description) {
            if (!selection.tables.contains(table.name))
                continue;
            DataTreeItem *top = Add(nullptr, table.GetDisplayText(), table.IsUserTable() ? UserTable : BuiltInTable);
            for (const TVakDataBaseField &field : table.fields) {
                if (!IsOffered(field, selection))
                    continue;
                // The system flag is asked first, so a field that is both system and user field
                // counts as a system field and follows the check box.
                const FieldIcon icon = field.flags & dffSystem ? SystemField
                                       : field.IsUserField()   ? UserField
                                                               : BuiltInField;
                DataTreeItem *item = Add(top, field.GetDisplayText(language, fallbackLanguages), icon,
                                         table.name + u'.' + field.GetName());
                if (icon == SystemField)
                    m_systemFields << item;
            }
        }
        ShowSystemFields();
    }

    // The caller has already chosen these fields, so neither the type mask nor the list of tables
    // applies, and none is treated as a system field.
    void AddTables(const TVirtualUserTables &tables)
    {
        for (const TVirtualUserTable &table : tables.Tables) {
            DataTreeItem *top = Add(nullptr, table.Caption, UserTable);
            for (const TVirtualUserField &field : table.Fields)
                Add(top, field.Caption.isEmpty() ? field.Name : field.Caption, UserField,
                    table.Name + u'.' + field.Name);
        }
    }

    void Select(const QString &name)
    {
        // An empty name must not be searched for: tables have empty names, so the first of them
        // would match.
        for (QTreeWidgetItemIterator it(m_tree); *it && !name.isEmpty(); ++it) {
            auto &item = static_cast<DataTreeItem &>(**it);
            if (NameOf(item) != name)
                continue;
            // Ticking the box runs ShowSystemFields at once through its signal, so the item is
            // visible before it is revealed. The box stays ticked afterwards.
            if (item.isHidden())
                m_system->setChecked(true);
            m_tree->Reveal(item);
            return;
        }
    }

    void OpenFirstTable() { m_tree->expandItem(m_tree->topLevelItem(0)); }

    QString SelectedName() const
    {
        const DataTreeItem *item = m_tree->GetSelectedItem();
        return item ? NameOf(*item) : QString();
    }

private:
    static QString NameOf(const DataTreeItem &item) { return item.data(0, NameRole).toString(); }

    DataTreeItem *Add(DataTreeItem *parent, const QString &text, FieldIcon icon, const QString &name = {})
    {
        DataTreeItem *item = m_tree->Add(parent, text, {m_icons.icons.value(icon), m_icons.size});
        item->setData(0, NameRole, name);
        return item;
    }

    // Rows that appear or vanish shift the others, so the current item is scrolled back into view.
    void ShowSystemFields()
    {
        for (DataTreeItem *item : m_systemFields)
            item->setHidden(!m_system->isChecked());
        m_tree->scrollToItem(m_tree->currentItem());
    }

    DataTree *const m_tree;
    QCheckBox *const m_system;
    QLabel *const m_name;
    TCVButtonPanel *const m_buttons;
    TPngImageList m_icons;
    QList<DataTreeItem *> m_systemFields;
};
} // namespace

// Searches from the back, where the table added last is found at once. For a known name the given
// caption is ignored and the table keeps its own.
TVirtualUserTable &TVirtualUserTables::FindOrAdd(const QString &name, const QString &caption)
{
    const auto found =
        std::find_if(Tables.rbegin(), Tables.rend(), [&](const auto &table) { return table.Name == name; });
    return found != Tables.rend() ? *found : Tables.emplace_back(TVirtualUserTable{name, caption, {}});
}

bool ShowSelectFieldDialog(TVakConfig &config, const FieldSelection &selection, const QString &defaultField,
                           QString &field, QObject *owner)
{
    return ShowSelectFieldDialogDescriptions(config, *config.GetDataBaseDescription(), selection, defaultField, field,
                                             owner);
}

bool ShowSelectFieldDialogDescriptions(TVakConfig &config, const TVakDataBaseDescription &description,
                                       const FieldSelection &selection, const QString &defaultField, QString &field,
                                       QObject *owner)
{
    TFormDlgSelectFeld dialog(owner ? owner : GetMainWindow(), config);
    dialog.AddTables(description, selection);
    if (selection.extraDescription)
        dialog.AddTables(*selection.extraDescription, selection);
    if (selection.virtualTables)
        dialog.AddTables(*selection.virtualTables);
    // Counts the tables asked for, not those found: one database table and one virtual table make
    // 2, and the tree stays closed. The extra description adds nothing, as its tables must be
    // named in selection.tables too.
    const size_t virtualCount = selection.virtualTables ? selection.virtualTables->Tables.size() : 0;
    if (selection.tables.size() + virtualCount == 1)
        dialog.OpenFirstTable();
    // Comes after all tables have been added, since the default may lie in any of them. An unknown
    // name selects nothing.
    dialog.Select(defaultField);
    const bool chosen = dialog.ShowModal();
    field = chosen ? dialog.SelectedName() : defaultField;
    return chosen;
}
