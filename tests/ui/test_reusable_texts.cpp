/*
 * Plays a whole session in the search for reusable texts against a test database: searching,
 * adding, changing and picking. The dialog gets its configuration and database through the
 * fixture's owner form. ShowReusableTextSearch blocks, so the session runs in a callback queued
 * beforehand, and each smaller dialog inside it is answered by another callback queued before the
 * step that opens it.
 */
#include "ui/reusable_texts.h"

#include "support/catalogue/test_catalogue.h"
#include "support/event_loop.h"
#include "support/modal_window.h"
#include "ui/data_grid.h"
#include "ui/field_edit.h"
#include "ui/vak_form.h"

#include <QtTest/QTest>

namespace
{
struct ReusableTexts : testing::Test, TestCatalogue {
    ReusableTexts()
    {
        owner.SetConfig(&config);
        owner.SetDbs(&database);
    }

    void Add(const QString &textId, const QString &field, const QString &text)
    {
        TVakMultiSprache texts;
        texts.SetText(u"DE"_s, text);
        texts.SetTextId(textId);
        database.StoreMultiSprache(field, text, {}, texts, nullptr);
    }

    TVakForm owner;
};

// Gives the second column of the rows found. The search goes on after Return was handled, and the
// hidden cancel button marks its end, so the grid must not be read earlier.
QStringList Find(QWidget &dialog, const QString &text)
{
    auto *edit = dialog.findChild<QLineEdit *>(u"EditSearch"_s);
    edit->setText(text);
    QTest::keyClick(edit, Qt::Key_Return);
    const auto *cancel = dialog.findChild<QPushButton *>(u"btnCancel"_s);
    EXPECT_TRUE(WaitUntil([=] { return cancel->isHidden(); }));
    QStringList found;
    const auto *grid = dialog.findChild<DataGrid *>();
    for (int row = 0; row < grid->RowCount(); ++row)
        found << grid->GetCellText(row, 1);
    return found;
}
} // namespace

TEST_F(ReusableTexts, AreFoundMadeAndChanged)
{
    Add(u"A"_s, u"MAT.M_TEXTNR"_s, u"Schraube"_s);
    Add(u"A"_s, u"STRUKT.S_TEXT"_s, u"Schraube"_s);
    Add({}, u"MAT.M_TEXTNR"_s, u"Schraube ohne Id"_s);
    Add(u"STRUCT_K"_s, u"STRUKT.S_TEXT"_s, u"Schraubenkatalog"_s);
    // The callback runs after this function has returned, so it keeps its own copy of the text.
    const auto enter = [](const QString &text) {
        WhenModal([text](QDialog &dialog) {
            dialog.findChild<FieldEdit *>(u"edtText"_s)->SetValue(text);
            QTest::keyClick(&dialog, Qt::Key_Return);
        });
    };
    WhenModal([&](QDialog &dialog) {
        const auto *note = dialog.findChild<QLabel *>(u"LabelNote"_s);
        EXPECT_EQ(Find(dialog, u"Mutter"_s), QStringList());
        EXPECT_FALSE(note->isHidden());
        enter(u"Mutter"_s);
        dialog.findChild<QPushButton *>(u"btnNewText"_s)->click();
        EXPECT_TRUE(note->isHidden()) << "nothing was found";
        // Text "A" is stored for two fields but listed once. The text without an id and the one
        // with the id STRUCT_K are left out, although both begin with the same letters.
        EXPECT_EQ(Find(dialog, u"schr"_s), QStringList(u"Schraube"_s));

        auto *grid = dialog.findChild<DataGrid *>();
        enter(u"Schraube lang"_s);
        dialog.findChild<QPushButton *>(u"btnNewText"_s)->click();
        // The new text is appended below the row that was found, and it is selected.
        EXPECT_EQ(grid->GetCellText(1, 1), u"Schraube lang"_s);
        EXPECT_EQ(grid->GetSelectedRow(), 1);

        grid->SelectRow(0);
        enter(u"Schraube kurz"_s);
        dialog.findChild<QAction *>(u"miEdit"_s)->trigger();
        EXPECT_EQ(grid->GetCellText(0, 1), u"Schraube kurz"_s);
        EXPECT_EQ(Find(dialog, u"schraube"_s), (QStringList{u"Schraube kurz"_s, u"Schraube lang"_s}));
        grid->SelectRow(1);
        QTest::keyClick(grid, Qt::Key_Return);
    });
    // Row 1 was picked, so the id belongs to the text made during the session, and reading it back
    // gives that text.
    const QString textId = ShowReusableTextSearch(owner, ecNormal, true);
    EXPECT_EQ(textId.size(), 32);
    TVakMultiSprache texts;
    database.ReadMultiSpracheByTextId(texts, textId);
    EXPECT_EQ(texts.GetText(u"DE"_s), u"Schraube lang"_s);
}
