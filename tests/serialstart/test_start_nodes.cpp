/*
 * Runs the dialogs, the panel and the export options for choosing a start node against the sample
 * database of the fixture and checks what they select, show and store. A dialog blocks its caller,
 * so each test first says with ChooseInDialog or WhenModal what is to happen in the next one and
 * only then calls the function or presses the button that opens it. Places in a tree are given as
 * ways of child numbers, which depend on the sample rows and their order. What the panel stores is
 * checked by reading it back from the configuration.
 */
#include "serialstart/export_options.h"
#include "serialstart/schematics_tree.h"
#include "serialstart/selection_dialogs.h"
#include "serialstart/start_nodes.h"

#include "support/modal_window.h"
#include "support/scripted_user.h"

#include "support/sample_forms.h"
#include "ui/value_edits.h"

#include <QGroupBox>
#include <QListWidget>

namespace
{
class StartNodes : public SampleForms
{
protected:
    void InsertSchematic(const QString &node, const QString &number, const QString &opens,
                         const QString &schematic = {})
    {
        Insert(u"ESTRUCT"_s, {{u"ES_KEY"_s, node},
                              {u"ES_LFDNR"_s, number},
                              {u"ES_KEYDEST"_s, opens},
                              {u"ES_DESTSCHEMAENTRY"_s, schematic}});
    }
    static TEDocuPosition Node(const QString &node)
    {
        TEDocuPosition position;
        position.SetToNode({node});
        return position;
    }
    static TEDocuPosition Entry(const QString &node, const QString &number)
    {
        TEDocuPosition position;
        position.SetToEntry({node}, number);
        return position;
    }
    static TDokuKapitelPosition Chapter(const QString &node, const QString &language = u"DE"_s)
    {
        TDokuKapitelPosition position;
        position.SetNode(language, {node});
        return position;
    }
    // Opens the way of these places among their siblings and selects the last one.
    static void Select(DataTree &tree, const QList<int> &way)
    {
        // The way begins below the top item, so an empty way selects the top item itself.
        DataTreeItem *item = tree.TopItem(0);
        for (int place : way) {
            // Children are read when their parent opens, so this must come before Child(). The
            // last item of the way is selected but not opened.
            item->setExpanded(true);
            item = item->Child(place);
        }
        tree.Reveal(*item);
    }
    // In the next dialog; it must offer OK for exactly what can be chosen.
    static void ChooseInDialog(const QList<int> &way, bool canChoose = true)
    {
        // This only registers the answer and returns before any dialog exists, so the way and the
        // flag are captured by copy. If nothing can be chosen, the dialog is cancelled, and the
        // caller can check that its variable kept its value.
        WhenModal([=](QDialog &dialog) {
            auto &ok = Find<QPushButton>(dialog, u"btnOk"_s);
            Select(*dialog.findChild<DataTree *>(), way);
            EXPECT_EQ(ok.isEnabled(), canChoose) << way.size();
            (canChoose ? ok : Find<QPushButton>(dialog, u"btnAbbrechen"_s)).click();
        });
    }

    ScriptedUser user;
};
} // namespace

TEST_F(StartNodes, SchematicsAreReadWhenTheyOpen)
{
    TFormEDocuSchematicsTree view(&owner);
    auto &tree = *qobject_cast<DataTree *>(view.GetMainPanel());
    InsertSchematic(u"X"_s, u"10"_s, {}, u"SP-1"_s);
    // Inserted after number 10 but shown before it, as numbers are ordered by value: Child(0) of
    // the top item is the entry that opens Y, which the ways below rely on.
    InsertSchematic(u"X"_s, u"9"_s, u"Y"_s);
    InsertSchematic(u"Y"_s, u"1"_s, u"X"_s);
    InsertSchematic(u"Y"_s, u"2"_s, u"empty"_s);
    view.SetRootPosition(Node(u"X"_s));
    EXPECT_EQ(view.GetSelectedPosition(), Node(u"X"_s));
    EXPECT_EQ(tree.TopItem(0)->childCount(), 2);

    // Only what leads to the place is read.
    view.SelectPosition(Entry(u"Y"_s, u"2"_s));
    EXPECT_EQ(view.GetSelectedPosition(), Entry(u"Y"_s, u"2"_s));
    // A place that is not found leaves the selection where it was.
    view.SelectPosition(Node(u"gone"_s));
    EXPECT_EQ(view.GetSelectedPosition(), Entry(u"Y"_s, u"2"_s));
    view.SelectPosition(Entry(u"X"_s, u"10"_s));
    EXPECT_EQ(view.GetSelectedSchematic(), VersionedKey{u"SP-1"_s});

    // A node that lies in itself; the note below it is no place, least of all all diagrams.
    Select(tree, {0, 0, 0});
    EXPECT_EQ(tree.GetSelectedItem()->text(0), u"Rekursion entdeckt!"_s);
    EXPECT_EQ(view.GetSelectedPosition(), std::nullopt);
    EXPECT_TRUE(view.GetSelectedSchematic().IsEmpty());

    // Others have changed it.
    InsertSchematic(u"Y"_s, u"3"_s, {}, u"SP-2"_s);
    InsertSchematic(u"empty"_s, u"1"_s, {}, u"SP-3"_s);
    DataTreeItem *node = tree.TopItem(0)->Child(0);
    // Closing the item lets the next opening read the rows again. Items that are still valid must
    // survive this: the pointer taken before is compared afterwards, and its children grow from
    // two to three.
    tree.TopItem(0)->setExpanded(false);
    view.SelectPosition(Entry(u"empty"_s, u"1"_s));
    EXPECT_EQ(view.GetSelectedSchematic(), VersionedKey{u"SP-3"_s});
    EXPECT_EQ(tree.TopItem(0)->Child(0), node);
    EXPECT_EQ(node->childCount(), 3);

    // Without a connection the tree is emptied. The root position is kept meanwhile, so the second
    // call builds the same root with its two entries again.
    database.SetConnected(false);
    view.DatabaseChanged();
    EXPECT_EQ(tree.topLevelItemCount(), 0);
    database.SetConnected(true);
    view.DatabaseChanged();
    ASSERT_EQ(tree.topLevelItemCount(), 1);
    EXPECT_EQ(tree.TopItem(0)->childCount(), 2);
}

TEST_F(StartNodes, DialogsChangeOnlyWhatIsChosen)
{
    // This closes a circle: HL.25 holds STROM, and STROM now holds HL.25. The number zz puts the
    // new entry behind the one of the sample, so the way 0, 0, 1, 0 ends on the note and 0, 0, 0
    // still on the first entry of STROM.
    InsertSchematic(u"STROM"_s, u"zz"_s, u"HL.25"_s);
    TEDocuPosition schematic = Node(u"STROM"_s);
    ChooseInDialog({0, 0, 1, 0}, false); // the note that it lies in itself
    EXPECT_FALSE(SelectSchematic(&owner, schematic));
    EXPECT_EQ(schematic, Node(u"STROM"_s));
    // The same node could be a start point, but without allowPositions only an entry below it is
    // accepted. The next dialog goes one step further down and succeeds.
    ChooseInDialog({0, 0}, false);
    EXPECT_FALSE(SelectSchematic(&owner, schematic, {.allowPositions = false}));
    ChooseInDialog({0, 0, 0});
    EXPECT_TRUE(SelectSchematic(&owner, schematic, {.allowPositions = false}));
    EXPECT_TRUE(schematic.IsEntry());
    EXPECT_EQ(schematic.GetKey(), u"STROM"_s);

    VersionedKey assembly = {u"HL.25"_s};
    // Nothing is selected here, so OK can only return what the dialog preselected from the
    // variable.
    WhenModal([](QDialog &dialog) { Find<QPushButton>(dialog, u"btnOk"_s).click(); });
    EXPECT_TRUE(SelectBaugruppe(&owner, assembly)); // it was selected
    EXPECT_EQ(assembly, VersionedKey{u"HL.25"_s});
    ChooseInDialog({1, 0});
    EXPECT_TRUE(SelectBaugruppe(&owner, assembly));
    EXPECT_EQ(assembly, VersionedKey{u"KM.10"_s});

    TDokuKapitelPosition chapter = Chapter(u"HL.25"_s);
    // With chaptersOnly documents can still be selected in the tree, but OK stays disabled for
    // them and the chapter passed in is unchanged.
    ChooseInDialog({0, 0, 0, 0, 0, 0}, false); // a document
    EXPECT_FALSE(SelectDokuKapitel(&owner, chapter, {.root = Chapter(u"0"_s), .chaptersOnly = true}));
    EXPECT_EQ(chapter, Chapter(u"HL.25"_s));
    ChooseInDialog({0});
    EXPECT_TRUE(SelectDokuKapitel(&owner, chapter, {.root = Chapter(u"0"_s), .chaptersOnly = true}));
    EXPECT_EQ(chapter, Chapter(u"01"_s));
}

TEST_F(StartNodes, PanelKeepsWhereTheViewerStarts)
{
    TFormSelectStartNodePanel panel(&owner);
    QWidget &main = *panel.GetMainPanel();
    const auto text = [&](const QString &name) { return Find<TextFieldEdit>(main, name).GetText(); };
    const auto press = [&](const QString &name) {
        Find<TextFieldEdit>(main, name).findChild<QToolButton *>()->click();
    };
    QString message;
    // With nothing chosen before, each field names the whole of its area, and such a start point
    // is valid.
    panel.LoadFromConfig(config);
    EXPECT_EQ(text(u"ComboStueckliste"_s), u"Gesamter Katalog"_s);
    EXPECT_EQ(text(u"ComboDoku"_s), u"gesamte Dokumentation"_s);
    EXPECT_EQ(text(u"ComboEDocu"_s), u"Alle Schaltpläne"_s);
    EXPECT_TRUE(panel.Validate(message));

    // The answer has to be registered before the press, because the click returns only when the
    // dialog has closed.
    ChooseInDialog({1, 0});
    press(u"ComboStueckliste"_s);
    EXPECT_TRUE(text(u"ComboStueckliste"_s).contains(u"Kehrmaschine KM 10"_s));
    ChooseInDialog({0});
    press(u"ComboEDocu"_s);
    // Switching the diagrams off must not forget their place: below, EDocuEnabled is false while
    // EDocuPosition is still HL.25.
    Find<QGroupBox>(main, u"GroupBoxEDocu"_s).setChecked(false);
    Find<QCheckBox>(main, u"cb_DokuStartKnotenForEachLanguage"_s).click();
    auto &languages = *main.findChild<DataTree *>();
    ASSERT_EQ(languages.topLevelItemCount(), 3);
    // SetCheck changes only the box, so the handler is called by hand as if the user had clicked.
    // Item 1 is English, and its chapter can be chosen although it is switched off.
    languages.TopItem(1)->SetCheck(Qt::Unchecked);
    languages.OnCheck(*languages.TopItem(1), 0);
    ChooseInDialog({0});
    languages.OnLink(*languages.TopItem(1), 3, {});
    EXPECT_EQ(languages.TopItem(1)->text(1), u"Auental plant"_s);
    panel.SaveToConfig();

    // Read into a fresh object, so that the checks see what was stored and not what the panel
    // remembers.
    TVakViewerStartPoint start;
    start.LoadFromConfig(config, u"DE"_s);
    EXPECT_EQ(start.Module, VersionedKey{u"KM.10"_s});
    EXPECT_FALSE(start.EDocuEnabled);
    EXPECT_EQ(start.EDocuPosition, Node(u"HL.25"_s));
    EXPECT_TRUE(start.LanguageDependentDoku);
    EXPECT_FALSE(start.DokuRootData.Find(u"EN"_s)->Enabled);
    EXPECT_EQ(start.DokuRootData.Find(u"EN"_s)->position, Chapter(u"01"_s, u"EN"_s));
}

TEST_F(StartNodes, PanelRefusesPlacesThatDoNotExist)
{
    TFormSelectStartNodePanel panel(&owner);
    const TVakViewerStartPoint whole;
    // Each of these differs from the valid start point in one place only, so a message can come
    // from nothing else.
    TVakViewerStartPoint module = whole, schematic = whole, chapter = whole, language = whole;
    module.Module = {u"gone"_s};
    schematic.EDocuPosition = Node(u"gone"_s);
    chapter.DokuPosition = Chapter(u"gone"_s);
    language.LanguageDependentDoku = true;
    language.DokuRootData.SetStartPosition(u"DE"_s, false, Chapter(u"gone"_s)); // also where it is switched off
    const struct {
        TVakViewerStartPoint start;
        QString message;
    } cases[] = {{whole, {}},
                 {module, u"Die Baugruppe existiert nicht."_s},
                 {schematic, u"Startknoten der Schaltpläne wurde nicht gefunden"_s},
                 {chapter, u"Startknoten der Dokumentation wurde nicht gefunden"_s},
                 {language, u"Startknoten der Dokumentation wurde nicht gefunden"_s}};
    for (const auto &c : cases) {
        QString message;
        panel.SetStartPoint(c.start);
        // Validate must return true exactly for the cases without a message. The text starts empty
        // each time, so none is left from the case before.
        EXPECT_EQ(panel.Validate(message), c.message.isEmpty());
        EXPECT_EQ(message, c.message);
    }
    // The same missing chapter is accepted once the documentation is switched off, as there is
    // nothing to start in.
    config.WriteBool(u"VIEWER\\MitDoku"_s, false);
    QString message;
    panel.SetStartPoint(chapter);
    EXPECT_TRUE(panel.Validate(message));

    // A chapter that is reached through another language.
    config.WriteBool(u"VIEWER\\MitDoku"_s, true);
    // The number 00000 puts this entry first below the German root, so the way 0 reaches it. It
    // opens the node HOF-ANL in English.
    Insert(u"KAPITEL"_s, {{u"K_SPRACH"_s, u"DE"_s},
                          {u"K_KNOTEN"_s, u"0"_s},
                          {u"K_LFDNR"_s, u"00000"_s},
                          {u"K_SEQNR"_s, u"0"_s},
                          {u"K_TEXT"_s, u"English"_s},
                          {u"K_VSPRACH"_s, u"EN"_s},
                          {u"K_VKNOTEN"_s, u"HOF-ANL"_s}});
    // Replaces the missing chapter set above by the configured start, the whole documentation.
    // After the warning the position must still be this root, so the choice was not taken over.
    panel.LoadFromConfig(config);
    ChooseInDialog({0});
    user.Expect(u"nicht für alle Sprachen erreichbar"_s);
    Find<TextFieldEdit>(*panel.GetMainPanel(), u"ComboDoku"_s).findChild<QToolButton *>()->click();
    EXPECT_TRUE(panel.GetStartPoint().DokuPosition.IsRootNode());
}

TEST_F(StartNodes, ExportOptionsShowOnlyWhatCanBeChosen)
{
    TFormDlgExportStartOpt options(&owner);
    const auto isShown = [&](const QString &name) {
        // isHidden() asks for the state of the group itself; isVisible() would also be false while
        // the window around it is not shown.
        return !Find<QGroupBox>(*options.GetMainPanel(), name).isHidden();
    };
    const QString key = u"PELMAR\\Export\\CDAndTablet"_s;
    int changes = 0;
    options.OnConfigChange = [&] { ++changes; };
    config.DeleteKey(Settings::filterKey);
    database.NotifyFilterChanged();
    // A single start type leaves nothing to choose, so it does not count as an option. Saving then
    // must not create the key either.
    options.AddStartTyp(u"!!Struktur"_s);
    options.LoadOptions(key, true);
    EXPECT_FALSE(options.HasOptions());
    options.SaveTabletVariant();
    EXPECT_FALSE(config.KeyExists(key));

    config.AddVariant(u"Nord"_s);
    config.AddVariant(u"Süd"_s);
    config.WriteString(key + u"\\TabletVariant"_s, u"Süd"_s);
    config.WriteBool(key + u"\\TabletVariantEnabled"_s, true);
    options.AddStartTyp(u"!!Stückliste"_s);
    options.LoadOptions(key, true);
    for (const QString &name : {u"RadioStartTyp"_s, u"Gb_Configs"_s, u"gbx_TabletVariant"_s})
        EXPECT_TRUE(isShown(name));
    EXPECT_EQ(options.GetTabletVariant(), u"Süd"_s);
    EXPECT_EQ(options.GetSelectedVariant(), QString());
    // Loading reports no change. Below, both calls of SelectVariant do, also the one with an
    // unknown name, which falls back to no variant; hence the two.
    EXPECT_EQ(changes, 0);
    options.SelectVariant(u"Nord"_s);
    EXPECT_EQ(options.GetSelectedVariant(), u"Nord"_s);
    options.SelectVariant(u"gone"_s);
    EXPECT_EQ(options.GetSelectedVariant(), QString());
    EXPECT_EQ(changes, 2);
    EXPECT_EQ(options.GetStartTyp(), -1);
    options.SetStartTyp(1);
    // With two types the valid places are 0 and 1, so 7 is ignored and 1 stays.
    options.SetStartTyp(7);
    EXPECT_EQ(options.GetStartTyp(), 1);

    // The stored variant no longer exists. Loading falls back to the remaining one, and saving
    // writes that name over the old one.
    config.DeleteVariant(u"Süd"_s);
    options.LoadOptions(key, true);
    options.SaveTabletVariant();
    EXPECT_EQ(config.ReadString(key + u"\\TabletVariant"_s), u"Nord"_s);
    options.LoadOptions(key, false); // another kind of export
    EXPECT_FALSE(isShown(u"gbx_TabletVariant"_s));
    EXPECT_EQ(options.GetTabletVariant(), QString());
    options.SetStartTypesVisible(false);
    options.LoadOptions(key, false);
    EXPECT_FALSE(isShown(u"RadioStartTyp"_s));
}
