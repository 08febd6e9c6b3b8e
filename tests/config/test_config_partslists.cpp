/*
 * Checks how TVakConfigExe turns settings into column sets, levels and headers of parts lists, and
 * column sets back into settings. Each test starts with a project file of its own in a temporary
 * folder. It either sends an object through the file and compares, or writes single keys and looks
 * at the object built from them. The description of the levels is shared between callers, so one
 * test watches when it is replaced.
 */
#include "config/config_facade.h"

#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
class ConfigPartsLists : public testing::Test
{
protected:
    ConfigPartsLists() { config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true); }

    StoredTempDir folder;
    TVakConfigExe config;
    const QString levels = u"DATABASE\\Stueckliste\\Ebenen\\"_s;
};
} // namespace

TEST_F(ConfigPartsLists, ColumnSetsReadBackAsWritten)
{
    TStuecklistenFelder felder;
    felder.KeyFeld = u"KATALOG.K_SACH"_s;
    for (const QString &name : {u"KATALOG.K_POS"_s, u"MAT.M_TEXTNR"_s, u"MAT.M_OWN"_s})
        felder.AddFeld(std::make_unique<TStuecklistenFeld>(name));
    TStuecklistenFeld &own = felder.GetFeld(2);
    own.StdBreite = own.StdText = own.Visible = false;
    own.Breite = 17;
    own.Text.SetText(u"EN"_s, u"Own"_s);
    own.Sprache = u"FR"_s;
    own.CharCase = ecUpperCase;
    own.InExport = own.ExactSearch = true;
    felder.matrix.SetEnabled(true);
    felder.matrix.Width = 5;
    felder.matrix.headingFields = QStringList{u"MAT.M_MATNR"_s};
    felder.matrix.GetProductDialog()->AddFeld(std::make_unique<TStuecklistenFeld>(u"MAT.M_VER"_s));
    // Stands for a column left over from a longer set. Three columns are written over it, and
    // exactly three must come back.
    config.WriteString(u"SET\\Felder\\Feld7\\Name"_s, u"of a longer set"_s);
    config.WriteStuecklistenFelder(u"SET"_s, felder);

    TStuecklistenFelder read;
    config.ReadStuecklistenFelder(u"SET"_s, read);
    ASSERT_EQ(read.Count(), 3);
    EXPECT_EQ(read.KeyFeld, u"KATALOG.K_SACH"_s);
    // The test has set neither width nor text for this column; 24 and Pos are the defaults that
    // belong to its name.
    EXPECT_EQ(read.GetFeld(0).Breite, 24);
    EXPECT_EQ(read.GetFeld(0).Text.GetText(u"DE"_s), u"Pos"_s);
    // The text is shown, not its number.
    EXPECT_TRUE(read.GetFeld(1).multiLanguage);
    EXPECT_EQ(read.GetFeld(1).Breite, 50);
    const TStuecklistenFeld &readOwn = read.GetFeld(2);
    EXPECT_EQ(readOwn.GetName(), u"MAT.M_OWN"_s);
    EXPECT_TRUE(readOwn.InExport && readOwn.ExactSearch);
    EXPECT_FALSE(readOwn.StdBreite || readOwn.StdText || readOwn.Visible || readOwn.MussFeld);
    EXPECT_EQ(readOwn.Breite, 17);
    EXPECT_EQ(readOwn.Text.GetText(u"EN"_s) + readOwn.Sprache, u"OwnFR"_s);
    EXPECT_EQ(readOwn.CharCase, ecUpperCase);
    ASSERT_TRUE(read.matrix.GetEnabled());
    EXPECT_EQ(read.matrix.Width, 5);
    EXPECT_EQ(read.matrix.Height, 15);
    EXPECT_EQ(read.matrix.headingFields, felder.matrix.headingFields);
    ASSERT_EQ(read.matrix.GetProductDialog()->Count(), 1);

    felder.matrix.SetEnabled(false);
    config.WriteStuecklistenFelder(u"SET"_s, felder);
    // Switching the matrix off removes its whole key, so that the old width and headings can't
    // come back.
    EXPECT_FALSE(config.KeyExists(u"SET\\Matrix"_s));
}

TEST_F(ConfigPartsLists, LevelsHaveColumnsInBothForms)
{
    config.WriteString(u"DATABASE\\Stueckliste\\StdEbene"_s, u"OLD"_s);
    config.WriteString(levels + "KNEW\\Felder\\Feld1\\Name"_L1, u"KATALOG.K_MENGE"_s);
    config.WriteInteger(levels + "KNEW\\LinkColor1"_L1, 255);
    // In this form the name of the column is itself the key under Felder. KNEW above uses the
    // other one, with numbered keys and the name in a value. The K before a level's name belongs
    // to the key: KNEW is found as NEW.
    config.WriteInteger(levels + "KOLD\\Felder\\KATALOG.K_POS\\Breite"_L1, 9);
    config.WriteBool(levels + "KOLD\\Felder\\KATALOG.K_POS\\StdBreite"_L1, false);
    config.WriteString(u"DATABASE\\Edit\\Stueckliste\\Items\\KEDIT\\Felder\\Feld1\\Name"_s, u"MAT.M_MATNR"_s);
    config.WriteString(u"DATABASE\\Edit\\Stueckliste\\Items\\KOLD\\Felder\\Feld1\\Name"_s, u"MAT.M_MATNR"_s);

    const auto description = config.GetStuecklistenDescription();
    ASSERT_EQ(description->Count(), 2);
    const TEbenenDaten *level = description->FindEbene(u"NEW"_s);
    ASSERT_TRUE(level && level->Count() == 1);
    EXPECT_EQ(level->KeyFeld, u"KATALOG.K_POS"_s);
    EXPECT_EQ(level->LinkColor[1], 255);
    EXPECT_EQ(level->LinkColor[0], 0x00FFFF);
    EXPECT_TRUE(level->Transparent);
    level = description->GetDefaultEbene();
    ASSERT_EQ(level->Count(), 1);
    EXPECT_EQ(level->GetFeld(0).GetName(), u"KATALOG.K_POS"_s);
    EXPECT_EQ(level->GetFeld(0).Breite, 9);

    EXPECT_EQ(config.GetStuecklistenEbenenNames(false).join(u' '), u"NEW OLD"_s);
    // With true the levels of the edit lists are added behind the others. OLD occurs in both
    // places but is named once.
    EXPECT_EQ(config.GetStuecklistenEbenenNames(true).join(u' '), u"NEW OLD EDIT"_s);
    TStuecklistenFelderEditListe liste;
    config.ReadStuecklistenFelderEditListe(u"DATABASE\\Edit\\Stueckliste"_s, liste);
    ASSERT_EQ(liste.items.size(), 2u);
    EXPECT_EQ(liste.items[0].itemKey, u"EDIT"_s);
    EXPECT_EQ(liste.items[0].Count(), 1);
}

TEST_F(ConfigPartsLists, EachVariantHasItsOwnDescription)
{
    config.WriteString(levels + "KA\\SortFeld"_L1, u"common"_s);
    config.WriteVariant = u"V"_s;
    config.WriteString(levels + "KA\\SortFeld"_L1, u"variant"_s);
    const auto common = config.GetStuecklistenDescription();
    config.ReadVariant = u"V"_s;
    EXPECT_EQ(config.GetStuecklistenDescription()->FindEbene(u"A"_s)->SortFeld, u"variant"_s);
    // Each variant keeps its own description, so going back to the common settings gives the same
    // object as before. After NotifyChanged a new one is built, while the old one stays valid for
    // whoever still holds it.
    config.ReadVariant.clear();
    EXPECT_EQ(config.GetStuecklistenDescription(), common);
    config.NotifyChanged();
    EXPECT_NE(config.GetStuecklistenDescription(), common);
    EXPECT_EQ(common->FindEbene(u"A"_s)->SortFeld, u"common"_s);
}

TEST_F(ConfigPartsLists, InfoHeadersHaveDefaults)
{
    // Nothing is stored under this key, so both defaults apply: the line break separates two
    // fields, and !!Menge gives the German caption Menge.
    const TInfoHeader header = config.ReadInfoHeader(u"VIEWER\\Info\\"_s, u"MAT.M_MATNR\r\nMAT.M_VER"_s, u"!!Menge"_s);
    EXPECT_EQ(header.caption.GetText(u"DE"_s), u"Menge"_s);
    EXPECT_EQ(header.fields.join(u' '), u"MAT.M_MATNR MAT.M_VER"_s);
}
