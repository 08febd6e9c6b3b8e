/*
 * Tests the list editor through its buttons, its keys and the configuration, with a list of plants
 * as the sample. No dialog for a single item opens: the names given to Enter() are used up one by
 * one as rows are added or edited, and when none is left the user is taken to cancel. Names()
 * reads the list inside the form, so tests that care about storage save and load before they
 * compare.
 */
#include "ui/config_list_editor.h"

#include "support/stored_temp_dir.h"
#include "ui/data_grid.h"

#include <QtTest/QTest>

namespace
{
struct Plant : TConfigItem {
    void LoadFromConfig(TVakConfig &config, const QString &key) override
    {
        name = config.ReadString(key + u"\\Name"_s);
        kind = config.ReadInteger(key + u"\\Kind"_s, 0);
    }
    void SaveToConfig(TVakConfig &config, const QString &key) const override
    {
        config.WriteString(key + u"\\Name"_s, name);
        config.WriteInteger(key + u"\\Kind"_s, kind);
        config.WriteEncryptedString(key + u"\\Password"_s, name);
    }
    QString GetCellText(int, const QString &) const override { return name; }
    // The cast needs a Plant as the source, which holds because the list makes nothing else in
    // NewItem(). Only the name is copied; kind stays as it was.
    void Assign(const TConfigItem &source) override { name = static_cast<const Plant &>(source).name; }

    QString name;
    int kind = 0;
};

// The dialog enters the next name; without one the user cancels.
struct Plants : TConfigList {
    // A cancelled edit returns before the item is touched.
    bool EditItem(TConfigItem &item, TVakForm &) override
    {
        if (entries.isEmpty())
            return false;
        static_cast<Plant &>(item).name = entries.takeFirst();
        return true;
    }
    std::unique_ptr<TConfigItem> NewItem() const override { return std::make_unique<Plant>(); }

    QStringList entries;
};

struct PlantEditor : testing::Test {
    PlantEditor()
    {
        config.SetMainConfigFile(folder.Path(u"settings.cvk"_s), true);
        form.SetConfig(&config);
        // The form takes over the list, which is why the casts to Plants and Plant below are
        // valid.
        form.SetList(std::make_unique<Plants>());
        form.show();
    }

    void Enter(const QStringList &names) { static_cast<Plants &>(form.GetList()).entries = names; }
    // click() does nothing on a disabled button, so a test may click once too often.
    void Click(const QString &button) { form.findChild<QToolButton *>(button)->click(); }
    bool CanClick(const QString &button) { return form.findChild<QToolButton *>(button)->isEnabled(); }
    QStringList Names()
    {
        QStringList names;
        for (int i = 0; i < form.GetList().GetCount(); ++i)
            names << static_cast<Plant &>(form.GetList().GetItem(i)).name;
        return names;
    }

    StoredTempDir folder;
    TVakConfigExe config;
    // Declared last and so destroyed first, while the configuration it points to still exists.
    TBaseFormListEdit form;
};
} // namespace

TEST_F(PlantEditor, ReplacesWhatIsStored)
{
    const QString key = u"Plants"_s;
    // The names are not in alphabetical order, so the check below also shows that the stored order
    // is kept.
    for (const QString &name : {u"Ulm"_s, u"Graz"_s, u"Brno"_s, u"Lyon"_s})
        config.WriteString(key + u"\\P"_s + name + u"\\Name"_s, name);
    form.LoadFromConfig(config, key);
    EXPECT_EQ(Names(), (QStringList{u"Ulm"_s, u"Graz"_s, u"Brno"_s, u"Lyon"_s}));
    form.GetList().Delete(1);
    form.SaveToConfig(config, key);
    // Saving numbers the items from 0 and removes the old keys such as "PUlm"; otherwise the next
    // load would bring Graz back.
    EXPECT_EQ(config.ReadSubKeys(key), (QStringList{u"Elem0"_s, u"Elem1"_s, u"Elem2"_s}));
    form.LoadFromConfig(config, key);
    EXPECT_EQ(Names(), (QStringList{u"Ulm"_s, u"Brno"_s, u"Lyon"_s}));
    // The name stays the same, so a change of another field alone must be saved too.
    static_cast<Plant &>(form.GetList().GetItem(0)).kind = 1;
    form.SaveToConfig(config, key);
    EXPECT_EQ(config.ReadInteger(key + u"\\Elem0\\Kind"_s, 0), 1);
}

TEST_F(PlantEditor, KeepsWhatOthersHaveStoredMeanwhile)
{
    const QString key = u"Plants"_s;
    // Writes past the form into the same configuration, as another user would while the form is
    // open.
    const auto store = [&](const QStringList &names) {
        Plants others;
        for (const QString &name : names)
            static_cast<Plant &>(others.AddItem()).name = name;
        others.SaveToConfig(config, key);
    };
    // Loads again after saving, so the names returned are the stored ones and the next step starts
    // from what both sides have agreed on.
    const auto save = [&] {
        EXPECT_TRUE(form.CanSave(config, key));
        form.SaveToConfig(config, key);
        form.LoadFromConfig(config, key);
        return Names();
    };
    store({u"Ulm"_s, u"Graz"_s});
    form.LoadFromConfig(config, key);
    store({u"Brno"_s});
    EXPECT_EQ(save(), QStringList(u"Brno"_s)) << "nothing was changed here";
    // Lyon comes from the others and Wien from the form, and neither may push the other out.
    store({u"Brno"_s, u"Lyon"_s});
    Enter({u"Wien"_s});
    Click(u"btnNew"_s);
    EXPECT_EQ(save(), (QStringList{u"Brno"_s, u"Lyon"_s, u"Wien"_s}));
    // Row 0 is Brno after the last load. It is renamed in its place instead of being added beside
    // the stored Brno.
    form.findChild<DataGrid *>()->SelectRow(0);
    Enter({u"Graz"_s});
    Click(u"btnEdit"_s);
    EXPECT_EQ(save(), (QStringList{u"Graz"_s, u"Lyon"_s, u"Wien"_s})) << "a row with another name is the same row";
}

TEST_F(PlantEditor, ChangesTheList)
{
    EXPECT_TRUE(CanClick(u"btnNew"_s));
    EXPECT_FALSE(CanClick(u"btnEdit"_s) || CanClick(u"btnDelete"_s) || CanClick(u"btnUp"_s) || CanClick(u"btnDown"_s));
    Enter({u"Ulm"_s, u"Graz"_s, u"Brno"_s});
    for (int i = 0; i < 4; ++i) // the last one is cancelled
        Click(u"btnNew"_s);
    EXPECT_EQ(Names(), (QStringList{u"Ulm"_s, u"Graz"_s, u"Brno"_s}));
    // The newest row, Brno, is selected and stands last.
    EXPECT_FALSE(CanClick(u"btnDown"_s));
    // Brno goes from third to first place, and the selection goes with it, or the second click
    // would move another row.
    Click(u"btnUp"_s);
    Click(u"btnUp"_s);
    EXPECT_FALSE(CanClick(u"btnUp"_s));
    EXPECT_EQ(Names(), (QStringList{u"Brno"_s, u"Ulm"_s, u"Graz"_s}));
    // Brno is now between Ulm and Graz and still selected, so the Return key below renames it to
    // Wien.
    Click(u"btnDown"_s);
    Enter({u"Wien"_s});
    QTest::keyClick(form.findChild<DataGrid *>(), Qt::Key_Return);
    EXPECT_EQ(Names(), (QStringList{u"Ulm"_s, u"Wien"_s, u"Graz"_s}));
    auto &grid = *form.findChild<DataGrid *>();
    Click(u"btnUp"_s); // which turns grey: the keyboard must not go on to its neighbours
    EXPECT_EQ(form.focusWidget(), &grid);
    EXPECT_EQ(form.findChild<QToolButton *>(u"btnDelete"_s)->focusPolicy(), Qt::NoFocus);
    form.activateWindow(); // its keys work only then
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    // Moves Wien from the top back below Ulm, as the button would.
    QTest::keyClick(&grid, Qt::Key_Down, Qt::AltModifier);
    EXPECT_EQ(Names(), (QStringList{u"Ulm"_s, u"Wien"_s, u"Graz"_s}));
    QTest::keyClick(&grid, Qt::Key_Delete);
    EXPECT_EQ(Names(), (QStringList{u"Ulm"_s, u"Graz"_s}));
    // Two rows are left, so the third click meets a disabled button and must do no harm.
    for (int i = 0; i < 3; ++i)
        Click(u"btnDelete"_s);
    EXPECT_EQ(Names(), QStringList());
    EXPECT_FALSE(CanClick(u"btnDelete"_s));
}
