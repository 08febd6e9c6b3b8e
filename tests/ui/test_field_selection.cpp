#include "ui/field_selection.h"

#include "config/config_facade.h"
#include "support/modal_window.h"
#include "support/stored_temp_dir.h"
#include "ui/data_tree.h"

#include <QtTest/QTest>

namespace
{
// What the dialog offers, a line for each item, and what it returns after the user's keys.
struct Outcome {
    QStringList offered;
    QString field;
    bool chosen;
};

Outcome Choose(const FieldSelection &selection, const QString &defaultField,
               const std::function<void(QWidget &dialog)> &act)
{
    const StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"settings.cvk"_s), true);
    Outcome outcome;
    WhenModal([&](QDialog &dialog) {
        for (QTreeWidgetItemIterator it(dialog.findChild<DataTree *>(), QTreeWidgetItemIterator::NotHidden); *it; ++it)
            outcome.offered << (*it)->data(0, Qt::UserRole).toString();
        act(dialog);
        if (dialog.isVisible())
            QTest::keyClick(&dialog, Qt::Key_Escape);
    });
    outcome.chosen = ShowSelectFieldDialog(config, selection, defaultField, outcome.field);
    return outcome;
}
} // namespace

TEST(FieldSelection, OffersWhatTheCallerAllows)
{
    const auto nothing = [](QWidget &) {};
    TVirtualUserTables tables;
    TVirtualUserTable &order = tables.FindOrAdd(u"ORDER"_s, u"Bestellung"_s);
    order.AddField(u"SUM"_s, {});
    EXPECT_EQ(&tables.FindOrAdd(u"ORDER"_s, {}), &order);
    const Outcome onlyTexts =
        Choose({.tables = {u"MAT"_s}, .addTextTypes = true, .virtualTables = &tables}, {}, nothing);
    EXPECT_TRUE(onlyTexts.offered.contains(u"MAT.M_MATNR"_s));
    EXPECT_FALSE(onlyTexts.offered.contains(u"MAT.M_TEXTNR"_s)); // in several languages
    EXPECT_FALSE(onlyTexts.offered.contains(u"MAT.T_STAMP"_s));
    EXPECT_EQ(onlyTexts.offered.last(), u"ORDER.SUM"_s);
    EXPECT_FALSE(onlyTexts.chosen);
    const Outcome all = Choose({.tables = {u"MAT"_s}, .typeMask = 0xFFF, .includeMultiLanguage = true}, {}, nothing);
    EXPECT_TRUE(all.offered.contains(u"MAT.M_TEXTNR"_s));
}

TEST(FieldSelection, ReturnsTheFieldOrTheDefault)
{
    const FieldSelection selection = {.tables = {u"MAT"_s, u"KATALOG"_s}, .addTextTypes = true};
    const auto press = [](std::initializer_list<Qt::Key> keys) {
        return [keys = std::vector<Qt::Key>(keys)](QWidget &dialog) {
            for (Qt::Key key : keys)
                QTest::keyClick(dialog.findChild<DataTree *>(), key);
        };
    };
    const Outcome next = Choose(selection, u"MAT.M_MATNR"_s, press({Qt::Key_Down, Qt::Key_Return}));
    EXPECT_TRUE(next.chosen);
    EXPECT_EQ(next.field, u"MAT.M_BESTNR"_s);
    const Outcome hidden = Choose(selection, u"MAT.M_VER"_s, press({Qt::Key_Return}));
    EXPECT_EQ(hidden.field, u"MAT.M_VER"_s);
    const Outcome cancelled = Choose(selection, u"MAT.M_MATNR"_s, press({Qt::Key_Down, Qt::Key_Escape}));
    EXPECT_FALSE(cancelled.chosen);
    EXPECT_EQ(cancelled.field, u"MAT.M_MATNR"_s);
}
