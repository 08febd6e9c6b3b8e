/*
 * Tests the form that lists configuration variants and the dialog it opens for choosing, creating
 * and deleting them. The fixture prepares Werk with a setting below Import\Price and Messe without
 * one, then points the form at that key. The tests press the buttons as a user would and compare
 * the list, the selection and the keys left in the configuration. Answers and dialog actions are
 * queued before the click that needs them, because the click does not return until the dialog is
 * closed.
 */
#include "serialstart/config_variants.h"

#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"

#include <QtTest/QTest>

namespace
{
struct ConfigVariants : SampleForms {
    ConfigVariants()
    {
        config.WriteString(u"Variants\\Werk\\Import\\Price\\File"_s, u"a.txt"_s);
        // Messe holds nothing below the key, so at first it appears in the dialog but not in the
        // list of the form.
        config.AddVariant(u"Messe"_s);
        form.SetCVKKey(u"Import\\Price"_s);
    }
    QStringList Names()
    {
        QStringList names;
        const auto &list = Find<QListWidget>(*form.GetMainPanel(), u"ListBox"_s);
        // Row 0 is skipped because it is no variant; while nothing is chosen, GetSelectedVariant
        // returns an empty string.
        for (int i = 1; i < list.count(); ++i)
            names << list.item(i)->text();
        return names;
    }
    QPushButton &Button(const QString &name) { return Find<QPushButton>(*form.GetMainPanel(), name); }
    void ChooseInDialog(const std::function<void(QDialog &dialog)> &act)
    {
        WhenModal(act);
        Button(u"ButtonNew"_s).click();
    }
    static void Press(QDialog &dialog, const QString &button) { Find<QPushButton>(dialog, button).click(); }

    ScriptedUser user;
    TFormSelectKonfig form{&owner};
};
} // namespace

TEST_F(ConfigVariants, AreListedWhereTheyHoldSettings)
{
    // Without a key there is nothing to look for in the variants, and FillList throws instead of
    // showing an empty list.
    EXPECT_THROW(TFormSelectKonfig(&owner).FillList(), CVException);
    EXPECT_EQ(Names(), QStringList(u"Werk"_s));
    EXPECT_EQ(form.GetSelectedVariant(), QString());
    EXPECT_FALSE(Button(u"ButtonDelete"_s).isEnabled());

    // One that was chosen stays, until it is deleted.
    ChooseInDialog([](QDialog &dialog) {
        EXPECT_EQ(Find<QListWidget>(dialog, u"ListBox"_s).count(), 2);
        Find<QListWidget>(dialog, u"ListBox"_s).setCurrentRow(1);
        Press(dialog, u"btnOk"_s);
    });
    EXPECT_EQ(form.GetSelectedVariant(), u"Messe"_s);
    // An unknown name ends with no variant selected. Messe stays in the list after FillList
    // although it still has no setting there.
    form.SelectVariant(u"gone"_s);
    form.FillList();
    EXPECT_EQ(form.GetSelectedVariant(), QString());
    EXPECT_EQ(Names(), (QStringList{u"Werk"_s, u"Messe"_s}));
    user.Expect(u"vollständig gelöscht"_s, mbYes);
    ChooseInDialog([](QDialog &dialog) {
        Find<QListWidget>(dialog, u"ListBox"_s).setCurrentRow(1);
        Press(dialog, u"ButtonDelete"_s);
        EXPECT_EQ(Find<QListWidget>(dialog, u"ListBox"_s).currentRow(), 0);
        // The deletion has already taken effect, so leaving the dialog this way does not bring
        // Messe back.
        Press(dialog, u"btnAbbrechen"_s);
    });
    EXPECT_EQ(Names(), QStringList(u"Werk"_s));
}

TEST_F(ConfigVariants, LoseOnlyTheSettingsOfTheirList)
{
    // While WriteVariant is set, writing goes below Variants\Werk. It is cleared at once, as the
    // full path written further down would otherwise land inside the variant too.
    config.WriteVariant = u"Werk"_s;
    config.WriteString(u"VIEWER\\Title"_s, u"Werk"_s);
    config.WriteVariant.clear();
    form.SelectVariant(u"Werk"_s);
    user.Expect(u"wirklich löschen"_s, mbNo);
    Button(u"ButtonDelete"_s).click();
    EXPECT_TRUE(form.HasVariants());
    user.Expect(u"wirklich löschen"_s, mbYes);
    Button(u"ButtonDelete"_s).click();
    EXPECT_FALSE(form.HasVariants());
    // Import is gone and VIEWER stays: the button removes what lies below the form's key, not the
    // variant as a whole.
    EXPECT_EQ(config.ReadSubKeys(u"Variants\\Werk"_s), QStringList(u"VIEWER"_s));

    // Also when nothing else is in it.
    config.WriteString(u"Variants\\Messe\\Import\\Price\\File"_s, u"b.txt"_s);
    form.FillList();
    form.SelectVariant(u"Messe"_s);
    user.Expect(u"wirklich löschen"_s, mbYes);
    Button(u"ButtonDelete"_s).click();
    // Messe has lost its only setting but still exists as a variant.
    EXPECT_EQ(config.GetVariants(), (QStringList{u"Werk"_s, u"Messe"_s}));
}

TEST_F(ConfigVariants, HaveNamesThatKeysCanHold)
{
    // An empty message marks a name that is allowed. The name with a line break at its end is a
    // case of its own, because $ in a regular expression also matches before a final line break.
    const struct {
        QString name, message;
    } cases[] = {
        {u"A1"_s, {}},
        {u"a.b"_s, {}},
        {u"Werk_Ulm-2"_s, {}},
        {u"1Werk"_s, u"muss mit einem"_s},
        {u"_Werk"_s, u"ist nicht erlaubt"_s},
        {u"Werk Ulm"_s, u"ist nicht erlaubt"_s},
        {u"Bär"_s, u"ist nicht erlaubt"_s},
        {u"Werk\n"_s, u"ist nicht erlaubt"_s},
    };
    for (const auto &[name, message] : cases) {
        EXPECT_EQ(IsValidVariantName(name), message.isEmpty()) << name.toStdString();
        user.Enter(name);
        if (!message.isEmpty()) {
            user.Expect(message);
            // The prompt comes up again after a refused name, and nullopt leaves it without an
            // entry.
            user.Enter(std::nullopt);
        }
        ChooseInDialog([](QDialog &dialog) {
            Press(dialog, u"ButtonNew"_s);
            Press(dialog, u"btnOk"_s);
        });
        EXPECT_EQ(config.GetVariants().contains(name), message.isEmpty());
    }
}
