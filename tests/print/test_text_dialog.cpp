/*
 * Checks the dialog for texts and those for lists, form fields and rules: what they show for a
 * stored property, how their controls depend on each other, and what OK writes back. The fixture
 * puts a text into each of two layouts, one of them with several languages. Tests set up a
 * property, act in a callback while its dialog is open, and then compare the fields or the display
 * text. A cancelled dialog has to be closed by the callback itself, while PressOk confirms at the
 * end.
 */
#include "print/text_object.h"
#include "support/print/print_dialogs.h"
#include "support/scripted_user.h"
#include "ui/field_edit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QRadioButton>
#include <QSpinBox>

namespace
{
// Both texts sit in the same structure of section, page and object, so a difference between them
// comes from the layout alone.
struct TextDialog : PrintDialogs {
    TPrintPropertyTextData *text = &AddText(*layout);
    TPrintPropertyTextData *multiText = &AddText(*multiLayout);

    static TPrintPropertyTextData &AddText(TPrintConfigBase &root)
    {
        return *root.AddChild<TPrintSection>().AddChild<TPrintPage>().AddChild<TPrintDataTextObject>().Text;
    }
};

// The part of the page that belongs to the shown kind of text.
QWidget &Page(const QDialog &dialog, const QString &name)
{
    return Find<QWidget>(dialog, name);
}

// The text is looked up first because a combo box ignores an unknown one, and the test would go on
// with the wrong kind. The assertion leaves only this function, not the callback that called it.
void ChooseKind(const QDialog &dialog, const QString &kind)
{
    auto &kinds = Find<QComboBox>(dialog, u"ComboArtX"_s);
    ASSERT_GE(kinds.findText(kind), 0);
    kinds.setCurrentText(kind);
}
} // namespace

TEST_F(TextDialog, OkAloneLosesNothing)
{
    const auto element = [](quint8 kind, const QString &value) {
        TPrintPropertyTextDataField field;
        field.Kind = kind;
        field.Value = value;
        return field;
    };
    struct Case {
        QString shownKind;
        QString format;
        std::vector<TPrintPropertyTextDataField> elements;
        QString displayText;
    };
    // The kind is not stored but follows from the format and the elements. A format without
    // elements is a fixed text, and so is a single fixed element. A single field or function has a
    // kind of its own, and a format with fields or more than one element is a formatted field,
    // even without a format string.
    const Case cases[] = {
        {u"Fester Text"_s, u"Blatt\r\neins"_s, {}, u"Blatt eins"_s},
        {u"Fester Text"_s, {}, {element(fkFixedText, u"Blatt"_s)}, u"Blatt"_s},
        {u"Text aus Datenbank"_s, {}, {element(fkDatabaseField, u"MAT.M_MATNR"_s)}, u"[MAT.M_MATNR]"_s},
        {u"Funktion"_s, {}, {element(fkFunction, u"Page"_s)}, u"{Seitennummer}"_s},
        {u"Formatiertes Feld"_s, u"Nr. %1"_s, {element(fkDatabaseField, u"MAT.M_MATNR"_s)}, u"Nr. [MAT.M_MATNR]"_s},
        {u"Formatiertes Feld"_s,
         {},
         {element(fkDatabaseField, u"MAT.M_MATNR"_s), element(fkFixedText, u"!"_s)},
         u"[MAT.M_MATNR] '!'"_s},
    };
    for (TPrintPropertyTextData *edited : {text, multiText}) {
        for (const Case &test : cases) {
            // One property serves all cases, so the elements and the language of the case before
            // have to go first.
            edited->Clear();
            edited->UserLanguage = 0;
            edited->FormatString = test.format;
            for (const TPrintPropertyTextDataField &field : test.elements)
                edited->Fields.AddField(field);
            ASSERT_TRUE(PressOk(*edited, [&](QDialog &dialog) {
                EXPECT_EQ(Find<QComboBox>(dialog, u"ComboArtX"_s).currentText(), test.shownKind);
            }));
            EXPECT_EQ(edited->GetDisplayText(), test.displayText);
        }
    }
}

TEST_F(TextDialog, BuildsAFormatWithSeveralFields)
{
    // No answer is prepared here: a dialog without changes closes without a question, and only the
    // second one, where the kind was changed, asks.
    WhenModal([](QDialog &dialog) { dialog.reject(); });
    EXPECT_FALSE(text->DoEdit({}));
    ScriptedUser user;
    WhenModal([&](QDialog &dialog) {
        ChooseKind(dialog, u"Funktion"_s);
        user.Expect(u"Änderungen verworfen"_s, mbYes);
        dialog.reject();
    });
    EXPECT_FALSE(text->DoEdit({}));
    EXPECT_TRUE(text->IsDefault());

    PressOk(*multiText, [](QDialog &dialog) {
        ChooseKind(dialog, u"Formatiertes Feld"_s);
        Find<FieldEdit>(dialog, u"MemoFormat"_s).SetValue(u"%1 von %2"_s);
        auto &fields = Find<QListWidget>(dialog, u"ListBoxFields"_s);
        QWidget &field = Page(dialog, u"PanelFormatField"_s);
        for (const QString &name : {u"MAT.A"_s, u"IMAGES.B"_s, u"[C].[D]"_s}) {
            Find<QPushButton>(dialog, u"ButtonNew"_s).click();
            // Ticked for all three fields before the name is entered, to see below which of them
            // keep it.
            Find<QCheckBox>(field, u"CheckBoxAusRoot"_s).setChecked(true);
            Find<FieldEdit>(field, u"EditDataBase"_s).SetValue(name);
        }
        Find<QComboBox>(field, u"ComboSprache"_s).setCurrentText(u"Sprache 2"_s);
        EXPECT_EQ(fields.item(2)->text(), u"%3 :[[C].[D] (2)]"_s);
        // Moves the third field up, which gives A, D, B. The first is then deleted, and D and B
        // remain as %1 and %2.
        Find<QPushButton>(dialog, u"ButtonOben"_s).click();
        fields.setCurrentRow(0);
        Find<QPushButton>(dialog, u"ButtonDelete"_s).click();
        // After deleting, no field is selected, and the editor is hidden so that it cannot write
        // to a field that is gone.
        EXPECT_EQ(fields.currentRow(), -1);
        EXPECT_TRUE(field.isHidden());
    });
    EXPECT_EQ(multiText->GetDisplayText(), u"[[C].[D] (2)] von [IMAGES.B]"_s);
    // The box was ticked for IMAGES.B too, but the entered name decides: for this table the higher
    // level is switched off again.
    EXPECT_FALSE(multiText->Fields.GetField(1).HigherLevel.Active) << "drawings are in no assembly above";
}

TEST_F(TextDialog, TextStaysWhenItGetsALanguage)
{
    PressOk(*multiText, [](QDialog &dialog) {
        QWidget &page = Page(dialog, u"PanelStaticField"_s);
        Find<FieldEdit>(page, u"EditStatic"_s).SetValue(u"Blatt"_s);
        Find<QComboBox>(page, u"boxSprache"_s).setCurrentIndex(2);
        // Choosing a language switches to another editor, which has to take over the text entered
        // before.
        EXPECT_EQ(Find<FieldEdit>(page, u"SprachEditStatic"_s).GetValue(), u"Blatt"_s);
    });
    EXPECT_EQ(multiText->UserLanguage, 2);
    EXPECT_EQ(multiText->GetDisplayText(), u"Blatt (2)"_s);
}

TEST_F(TextDialog, BoxesOfAFormFieldChangeAloneOrTogether)
{
    TPrintPropertyFormularFieldStyle style;
    style.Fields.resize(3);
    // Only the last box has a line on top, so the boxes differ at the start.
    style.Fields[2].LineTop = 4;
    style.Width = 50.123;
    WhenModal([](QDialog &dialog) {
        auto &boxes = Find<QComboBox>(dialog, u"ComboBoxFieldSelect"_s);
        auto &top = Find<QComboBox>(dialog, u"PenWidthComboTop"_s);
        // Entry 0 stands for all boxes together. Their lines are 0, 0 and 4, so there is no common
        // value to show.
        EXPECT_EQ(top.currentIndex(), -1);
        Find<QSpinBox>(dialog, u"EditCharCount"_s).setValue(5);
        boxes.setCurrentIndex(5);
        EXPECT_EQ(top.currentIndex(), 4) << "like the last box before";
        top.setCurrentIndex(0);
        // Setting the index from code does not emit activated, which Qt sends for a user's choice
        // only, so it is sent by hand.
        Q_EMIT top.activated(0);
        // Removes the box that is selected, so the choice returns to all boxes. The list then has
        // four boxes and the entry for all.
        Find<QSpinBox>(dialog, u"EditCharCount"_s).setValue(4);
        EXPECT_EQ(boxes.currentIndex(), 0);
        EXPECT_EQ(boxes.count(), 5);
        boxes.setCurrentIndex(1);
        top.setCurrentIndex(2);
        Q_EMIT top.activated(2);
        Find<QPushButton>(dialog, u"btnOk"_s).click();
    });
    EXPECT_TRUE(style.DoEdit({}));
    QList<int> tops;
    for (const TPrintPropertyFormularFieldElement &box : style.Fields)
        tops << box.LineTop;
    // The first box was set to 2, the second is untouched, the third and the copy made of it have
    // 4. The 0 set above went away with the fifth box.
    EXPECT_EQ(tops, (QList<int>{2, 0, 4, 4}));
    EXPECT_EQ(style.Width, 50.123) << "nobody changed it";
}

// The dialogs of all other lists, each opened, changed where it matters, and confirmed.
TEST_F(TextDialog, ListsAndRulesAreEditedInTheirDialogs)
{
    auto &page = *text->GetOwner()->FindParentOfClass<TPrintPage>();
    EXPECT_TRUE(PressOk(*page.PageIndexData, [](QDialog &dialog) {
        // Enables the page index first, then adds a field; the new field is selected at once, so
        // the name entered next belongs to it.
        Find<QGroupBox>(dialog, u"GroupBox"_s).setChecked(true);
        Find<QPushButton>(dialog, u"ButtonNew"_s).click();
        Find<FieldEdit>(dialog, u"EditDataBase"_s).SetValue(u"MAT.A"_s);
        EXPECT_EQ(Find<QListWidget>(dialog, u"ListBoxFields"_s).item(0)->text(), u"Feld 1:[MAT.A]"_s);
    }));
    EXPECT_TRUE(page.PageIndexData->PageIsInPageIndex());
    EXPECT_TRUE(page.PageIndexData->UsesField(u"MAT.A"_s));

    TPrintPropertyGrouping grouping;
    grouping.SetOwner(&page);
    EXPECT_TRUE(PressOk(grouping, [](QDialog &dialog) {
        Find<QGroupBox>(dialog, u"cb_Enabled"_s).setChecked(true);
        Find<QGroupBox>(dialog, u"cb_LimitValues"_s).setChecked(true);
        Find<QLineEdit>(dialog, u"EditTrenner"_s).setText(u";"_s);
        Find<QSpinBox>(dialog, u"EditMaxValues"_s).setValue(3);
        // The sample follows the inputs at once: three values with the new separator, and dots for
        // those that are cut off.
        EXPECT_EQ(Find<QLabel>(dialog, u"LabelBeispiel"_s).text(), u"1;2;3..."_s);
    }));
    EXPECT_TRUE(grouping.Value.Enabled);
    EXPECT_EQ(grouping.Value.MaxNumValues, 3);

    TPrintPropertyModuleFilterList rules;
    rules.SetOwner(&page);
    EXPECT_TRUE(PressOk(rules, [](QDialog &dialog) {
        auto &add = Find<QPushButton>(dialog, u"ButtonNew"_s);
        // Without a rule there is nothing to edit, so the panel appears only with the first one.
        EXPECT_TRUE(Find<QWidget>(dialog, u"PanelData"_s).isHidden());
        add.click();
        Find<QComboBox>(dialog, u"ComboType"_s).setCurrentText(u"Z"_s);
        Find<QRadioButton>(dialog, u"rb_WithoutImages"_s).setChecked(true);
        // A rule about missing pictures needs no type, so the list is disabled, but the Z chosen
        // before is kept and stored.
        EXPECT_FALSE(Find<QComboBox>(dialog, u"ComboType"_s).isEnabled());
        add.click();
        Find<QCheckBox>(dialog, u"cb_HideModule"_s).setChecked(true);
        // Moves the second rule to the top, so the results below are in the opposite order of
        // their creation.
        Find<QPushButton>(dialog, u"ButtonOben"_s).click();
    }));
    // Ends the test when a rule is missing, before the lines below read the second one.
    ASSERT_EQ(rules.Filters.size(), 2U);
    EXPECT_TRUE(rules.Filters[0].HideModule);
    EXPECT_EQ(rules.Filters[1].FilterFunction, TPrintPropertyModuleFilterListElement::WithoutDrawings);
    EXPECT_EQ(rules.Filters[1].Value, u"Z"_s);
}
