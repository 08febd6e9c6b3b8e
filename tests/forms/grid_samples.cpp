/*
 * Shows grids, trees, tool bars and the forms built on them with made-up content. Single controls
 * go through ShowControl, which wraps them in a modal dialog and deletes them with it. Samples
 * that need settings or a database make a TextCatalogue first, so that it outlives the form that
 * uses it. Grid and tree get their content from callbacks that run while the dialog is open, so
 * whatever the callbacks share is held by the callbacks themselves.
 */
#include "forms/grid_samples.h"

#include "dbbackends/native_database.h"
#include "ui/config_list_editor.h"
#include "ui/data_grid.h"
#include "ui/data_tree.h"
#include "ui/dialog_frame.h"
#include "ui/field_selection.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/reusable_texts.h"
#include "ui/tool_bars.h"
#include "ui/vak_form.h"
#include "ui/value_edits.h"

#include "base/html_snippets.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/program_settings.h"

namespace
{
// Settings and a database with some reusable texts, for as long as the form is open.
class TextCatalogue
{
public:
    TextCatalogue() : owner(GetMainWindow())
    {
        // The settings file lies in the temporary folder, so the samples neither read nor change
        // the settings of the user.
        config.SetMainConfigFile(PathMap::FromNative(m_folder.filePath(u"Katalog.cvk"_s)), true);
        config.Write(Settings::viewerLanguages, {u"DE"_s, u"EN"_s});
        config.SetViewerLanguage(GetTranslationLanguage());
        // Form and database only get pointers to the other members, so all of them have to stay
        // together in this object.
        owner.SetConfig(&config);
        owner.SetDbs(&m_database);
        m_database.SetConfig(&config);
    }

    // Kept out of the constructor because the samples for settings and fields need no connected
    // database. It must be called before a form looks for texts.
    void AddTexts()
    {
        m_database.SetConnected(true);
        // The table is made from the description in the settings, so its columns are the ones the
        // program knows. FindTable's result is used without a check, so the name has to be one
        // that the description contains.
        m_database.CreateTable(*config.GetDataBaseDescription()->FindTable(u"SPRACHE"_s), nullptr);
        // The four words begin alike, so a search can be narrowed step by step: "Schraube" is in
        // all of them, "Schrauben" in three and "Schraubenk" in one.
        for (const QString &text : {u"Schraube"_s, u"Schraubendreher"_s, u"Schraubenkopf"_s, u"Schraubenschlüssel"_s}) {
            TVakMultiSprache texts;
            texts.SetText(u"DE"_s, text);
            // Each text is its own identifier, which works because no two of them are equal.
            texts.SetTextId(text);
            StoreTextIdTexts(m_database, text, texts, nullptr);
        }
    }

    // Members are destroyed from the last to the first, so the database goes before the settings
    // that it points to.
    TVakConfigExe config;
    TVakForm owner;

private:
    const QTemporaryDir m_folder;
    TVakDbsExe m_database;
};

// Takes a control without a parent. The layout makes it a child of the local form, so it is gone
// when this returns, and callers must not use it afterwards. The size is given in columns and
// lines of text.
void ShowControl(QWidget *control, int columns, int lines)
{
    TCVForm form(GetMainWindow());
    form.setWindowTitle(u"Katalog"_s);
    LayOutDialog(&form, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addWidget(control);
    form.PrepareLayout();
    form.ResizeToText(columns, lines);
    control->setFocus();
    form.ShowModal();
}

void ShowGrid()
{
    auto *grid = new DataGrid;
    grid->setObjectName(u"Grid"_s);
    grid->SetColumns({{u"!!Nummer"_s, 10, Qt::AlignRight}, {u"Benennung"_s, 30}, {u"Blatt"_s, 12}, {u"!!Aktiv"_s, 8}});
    // The cells are computed when they are asked for, so a million rows need no storage. Rows
    // count from 0 but show from 1: row 0 gives "1" and "M8 x 1". The third column holds a link
    // whose target is the same number, and the fourth stays without text because it shows a check
    // box.
    grid->OnCellText = [](int row, int column) {
        const QString number = QString::number(row + 1);
        return column == 0   ? number
               : column == 1 ? u"Zylinderschraube mit Innensechskant M8 x %1"_s.arg(number)
               : column == 2
                   ? u"<html>%1 <a href=\"%1\">"_s.arg(number) + ImageHtmlSnippet(u"ImgLink_11"_s) + u"</a></html>"_s
                   : QString();
    };
    // Both callbacks for checks work on this one set. They share its ownership, so it lives as
    // long as the grid holds them. At first rows 1 and 3 are checked, which show the numbers 2 and
    // 4.
    const auto checked = std::make_shared<QSet<int>>(QSet<int>{1, 3});
    grid->OnCellStyle = [checked](int row, int column, CellStyle &style) {
        if (column == 1)
            style.picture = GetNamedPicture(u"ImgBauteil"_s);
        if (column == 3)
            style.check = checked->contains(row) ? Qt::Checked : Qt::Unchecked;
        // Rows ending in 5 are disabled and those ending in 7 have a bold number, so the lines
        // that show 6 and 8 are the first of each kind.
        style.enabled = row % 10 != 5;
        style.bold = column == 0 && row % 10 == 7;
    };
    grid->OnCheck = [checked](int row, int) {
        // This toggles: remove tells whether the row was in the set, and only when it was not is
        // the row added.
        if (!checked->remove(row))
            checked->insert(row);
    };
    grid->OnLink = [](int, int, const QString &link) { ShowInfoMessage(link); };
    // Hints exist for the first column only. The first index of SetCell parts captions from values
    // and the second counts the pairs; row 3, for example, gets the order number 21.
    grid->OnCellHintNeeded = [](TFlyer &hint, int row, int column, const QString &) {
        if (column != 0)
            return;
        hint.SetCell(0, 0, u"Bestellnummer"_s);
        hint.SetCell(1, 0, QString::number(row * 7));
        hint.SetCell(0, 1, u"Werkstoff"_s);
        hint.SetCell(1, 1, u"Stahl, verzinkt"_s);
    };
    grid->SetEditor(1, [](QWidget *parent, int, int) {
        auto *edit = new TextFieldEdit(parent);
        edit->SetChoices({u"Schraube"_s, u"Mutter"_s});
        return edit;
    });
    auto *menu = new QMenu(grid);
    menu->setObjectName(u"menuGrid"_s);
    grid->AddCopyMenu(*menu);
    grid->SetPopupMenu(menu);
    // Comes after the callbacks, so that they are in place when the rows appear.
    grid->SetRowCount(1'000'000);
    ShowControl(grid, 110, 25);
}

void ShowTree()
{
    auto *tree = new DataTree;
    tree->setObjectName(u"TreeView"_s);
    tree->SetColumns({{u"Benennung"_s, 35}, {u"!!Nummer"_s, 15}});
    // Adds an item and derives its second column from the length of the text: "Motor" has five
    // letters and gets "47.5".
    const auto add = [tree](DataTreeItem *parent, const QString &text, const QString &picture) {
        DataTreeItem *item = tree->Add(parent, text, GetNamedPicture(picture));
        item->setText(1, u"47.%1"_s.arg(text.size()));
        return item;
    };
    // Fills an item when it is opened. The check for children keeps a second opening from adding
    // the same two parts again, and it leaves the machine alone, whose children are added below.
    tree->OnExpand = [add](DataTreeItem &item) {
        if (item.childCount() == 0) {
            add(&item, u"Kolben"_s, u"ImgBauteil"_s);
            add(&item, u"Pleuelstange mit Lagerschalen und Schrauben"_s, u"ImgBauteil"_s);
        }
    };
    DataTreeItem *machine = add(nullptr, u"Radlader"_s, u"ImgBaugruppe"_s);
    machine->SetBold(true);
    // Set by hand to agree with the children: "Motor" is checked and the other two are not.
    machine->SetCheck(Qt::PartiallyChecked);
    for (const QString &text : {u"Motor"_s, u"Getriebe"_s, u"Kabine"_s}) {
        DataTreeItem *item = add(machine, text, u"ImgBaugruppe"_s);
        item->SetCheck(text == "Motor"_L1 ? Qt::Checked : Qt::Unchecked);
        item->SetCheckEnabled(text != "Kabine"_L1);
        // These items have no children yet. Being lazy, they can be opened all the same, and
        // OnExpand then supplies the parts.
        item->SetLazy(true);
    }
    add(machine, u"<html><a href=\"doc\">Betriebsanleitung</a></html>"_s, u"ImgPDF"_s);
    machine->setExpanded(true);
    // The first child is "Motor". It is opened from here, after OnExpand has been set, so the
    // dialog starts with its parts already filled in.
    tree->Reveal(*machine->Child(0));
    machine->Child(0)->setExpanded(true);
    ShowControl(tree, 90, 20);
}

void ShowToolBars()
{
    auto *panel = new QWidget;
    auto *layout = new QVBoxLayout(panel);
    auto *menu = new QMenu(panel);
    // The order matters, because the states below are set by position: index 2 is the command to
    // delete and index 3 the one with the printer.
    const std::pair<QString, QString> commands[] = {{u"ImgNew"_s, u"!!Neu"_s},
                                                    {u"ImgEdit"_s, u"!!Bearbeiten"_s},
                                                    {u"ImgDelete"_s, u"!!Löschen"_s},
                                                    {u"ImgPrinter"_s, u"!!Aktiv"_s}};
    for (const auto &[picture, text] : commands)
        menu->addAction(GetNamedPicture(picture).Icon(), text);
    menu->actions().at(2)->setEnabled(false);
    menu->actions().at(3)->setCheckable(true);
    menu->actions().at(3)->setChecked(true);
    menu->addMenu(GetNamedPicture(u"ImgToClipboard"_s).Icon(), u"!!Kopieren"_s)->addAction(u"!!Zelle"_s);
    // One menu feeds three bars, so the styles can be compared with the same normal, disabled,
    // checked and nested commands. The menu belongs to the panel and lives as long as the bars.
    for (TCVToolbarStyleType style : {tstSmall, tstMarker, tstWindows}) {
        auto *bar = new TCVEditToolBar;
        bar->SetToolbarStyleType(style);
        bar->BuildFromMenu(menu);
        layout->addWidget(bar);
    }
    ShowControl(panel, 70, 12);
}

// An entry for the list editor that exists only while the form is open, hence the empty functions
// for loading and saving.
struct Plant : TConfigItem {
    void LoadFromConfig(TVakConfig &, const QString &) override {}
    void SaveToConfig(TVakConfig &, const QString &) const override {}
    QString GetCellText(int column, const QString &) const override
    {
        return column == 0 ? name : u"Katalog "_s + name;
    }
    // The cast relies on the list holding nothing but Plant objects, which is what Plants::NewItem
    // makes.
    void Assign(const TConfigItem &source) override { name = static_cast<const Plant &>(source).name; }

    QString name;
};

struct Plants : TConfigList {
    explicit Plants(bool withColumns) : withColumns(withColumns)
    {
        // A virtual call made from this constructor reaches the overrides of Plants, since the
        // base is complete by then. The cast needs AddItem to deliver a Plant.
        for (const QString &name : {u"Ulm"_s, u"Graz"_s, u"Brno"_s})
            static_cast<Plant &>(AddItem()).name = name;
    }
    bool EditItem(TConfigItem &item, TVakForm &) override
    {
        // The name is edited in place, and the result tells the editor whether the input was
        // confirmed.
        return ExecuteInputQuery(u"Katalog"_s, u"Name:"_s, static_cast<Plant &>(item).name);
    }
    std::unique_ptr<TConfigItem> NewItem() const override { return std::make_unique<Plant>(); }
    QList<TListViewColDesc> GetColumns() const override
    {
        // An empty list of columns is the case of the sample "settings"; two columns make
        // "settings-table".
        return withColumns ? QList<TListViewColDesc>{{u"Werk"_s, 15}, {u"Katalog"_s, 30}} : QList<TListViewColDesc>();
    }

    const bool withColumns;
};

void ShowSettings(bool withColumns)
{
    // The catalogue is declared before the editor that gets its form, so it is destroyed after it.
    TextCatalogue catalogue;
    TBaseFormListEdit editor(&catalogue.owner);
    editor.SetList(std::make_unique<Plants>(withColumns));
    editor.SetTitle(u"Werke"_s);
    auto *place = new QWidget;
    editor.EmbedInto(place);
    ShowControl(place, 80, 18);
}

void ShowFieldSelection()
{
    TextCatalogue catalogue;
    QString field;
    ShowSelectFieldDialog(catalogue.config, {.tables = {u"MAT"_s, u"KATALOG"_s}, .typeMask = 0xFFF}, u"MAT.M_MATNR"_s,
                          field);
}

void ShowTexts()
{
    TextCatalogue catalogue;
    // Without this step there would be no table and no text for the search to show.
    catalogue.AddTexts();
    ShowReusableTextSearch(catalogue.owner, ecNormal, true);
}
} // namespace

std::vector<FormSample> GridSamples()
{
    return {{u"grid"_s, ShowGrid},
            {u"tree"_s, ShowTree},
            {u"tool-bars"_s, ShowToolBars},
            {u"settings"_s, [] { ShowSettings(false); }},
            {u"settings-table"_s, [] { ShowSettings(true); }},
            {u"fields"_s, ShowFieldSelection},
            {u"reusable-texts"_s, ShowTexts}};
}
