/*
 * Opens the property dialogs of a catalogue print from test code, works their controls by object
 * name and checks what the properties hold afterwards. One test fills four properties and presses
 * OK, to show that a dialog writes back exactly what it read. The other adds, cancels and moves
 * bookmark headings. Both share a fixture that registers the editors before a dialog is opened.
 */
#include "catalogprint/catalogue_config.h"
#include "catalogprint/forms/catalogue_dialogs.h"
#include "catalogprint/sheet_matching.h"
#include "support/print/print_dialogs.h"
#include "support/scripted_user.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QListWidget>

namespace
{
struct CatalogueDialogs : PrintDialogs {
    CatalogueDialogs()
    {
        RegisterCataloguePropertyEditors();
        catalogue->SetConfig(config);
    }
    std::unique_ptr<TPrintConfig> catalogue = MakePrintObject<TPrintConfig>();
};
} // namespace

TEST_F(CatalogueDialogs, OkAloneChangesNothing)
{
    TPrintPropertyPDFBookMarks &bookmarks = *catalogue->PDFBookMarks;
    bookmarks.Languages = {2, 5};
    bookmarks.RootNodeActive = bookmarks.SectionsActive = bookmarks.UserModuleTextsActive = true;
    bookmarks.RootNodeText.SetText(u"DE"_s, u"Buch"_s);
    bookmarks.SectionText.FormatString = u"Abschnitt"_s;
    TNamedTextData &text = bookmarks.AddNew();
    text.Name = u"MASCHINE"_s;
    text.FormatString = u"Maschine"_s;
    catalogue->InhaltSort->SameAsBaugruppe = catalogue->InhaltSort->SortWithStruct = false;
    TPrintPropertyUseImageIndex matching;
    matching.SetOwner(catalogue.get());
    matching.Value = {.Enabled = true, .Typ = TUseImageIndexValue::ByPosition, .Field = u"KATALOG.K_POS"_s};
    for (TPrintProperty *property :
         std::initializer_list<TPrintProperty *>{&bookmarks, &text, catalogue->InhaltSort, &matching}) {
        // The dialog works on the property itself, so the comparison needs a copy taken before OK
        // is pressed.
        const std::unique_ptr<TPrintProperty> before = property->CreateCopy();
        EXPECT_TRUE(PressOk(*property));
        EXPECT_TRUE(property->IsEqual(*before)) << qPrintable(property->GetClassName());
    }
}

TEST_F(CatalogueDialogs, BookmarksGetHeadingsOfTheirOwn)
{
    TPrintPropertyPDFBookMarks &bookmarks = *catalogue->PDFBookMarks;
    const auto add = [](QDialog &dialog, const QString &type, const QString &button) {
        // The click on btnNew opens a second dialog that keeps control until it closes, so its
        // script has to be in place before the click.
        WhenModal([&](QDialog &text) {
            Find<QComboBox>(text, u"ComboBoxTyp"_s).setCurrentText(type);
            Find<QPushButton>(text, button).click();
        });
        Find<QPushButton>(dialog, u"btnNew"_s).click();
    };
    PressOk(bookmarks, [&](QDialog &dialog) {
        Find<QCheckBox>(dialog, u"CheckBoxLanguage1"_s).setChecked(false);
        Find<QGroupBox>(dialog, u"GroupBoxUserDefinedModuleTexts"_s).setChecked(true);
        add(dialog, u"A"_s, u"btnOk"_s);
        add(dialog, u"B"_s, u"btnOk"_s);
        ScriptedUser user;
        // Cancelling the text C raises a question. The answer yes drops C, which the size of 2
        // below confirms.
        user.Expect(u"Änderungen verworfen"_s, mbYes);
        add(dialog, u"C"_s, u"btnAbbrechen"_s);
        EXPECT_FALSE(Find<QPushButton>(dialog, u"btnDown"_s).isEnabled());
        // B was added last and is the current row, so btnDown is disabled. One step up takes it
        // from row 1 to row 0 and gives the order B, A.
        Find<QPushButton>(dialog, u"btnUp"_s).click();
        EXPECT_EQ(Find<QListWidget>(dialog, u"ListBoxUserDefinedModuleTexts"_s).currentRow(), 0);
        EXPECT_FALSE(Find<QPushButton>(dialog, u"btnUp"_s).isEnabled());
    });
    EXPECT_EQ(bookmarks.Languages, QList<int>());
    ASSERT_EQ(bookmarks.UserModuleTexts.size(), 2u);
    EXPECT_EQ(bookmarks.UserModuleTexts[0].Name + bookmarks.UserModuleTexts[1].Name, u"BA"_s);
}
