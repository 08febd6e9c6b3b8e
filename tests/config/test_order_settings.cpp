/*
 * Runs the order and documentation settings against a new project file that the fixture sets up
 * for each test. Values go in through the save functions or directly under their config keys, and
 * come back through the load functions, so the key paths written here are part of what is checked.
 * The tests share no state beyond the fixture, whose config object every load and save goes
 * through.
 */
#include "config/order_settings.h"

#include "config/config_facade.h"
#include "config/documentation_start.h"
#include "support/stored_temp_dir.h"

// The temporary folder is a base class, so it is built before config and destroyed after it; the
// project file's folder outlives the object that uses it.
struct OrderSettings : testing::Test, StoredTempDir {
    OrderSettings() { config.SetMainConfigFile(Path(u"main.cvk"_s), true); }

    TVakConfigExe config;
};

TEST_F(OrderSettings, KnowOrderTypes)
{
    TBestellTypen typen;
    LoadFromConfig(typen, config);
    // With nothing configured there are three built-in types and the first is checked. An unknown
    // number such as x gives an empty text, not an error.
    ASSERT_EQ(typen.items.size(), 3);
    EXPECT_EQ(typen.GetCheckedIndex(), 0);
    EXPECT_EQ(GetBestellTypText(config, u"2"_s, u"DE"_s), u"Angebot"_s);
    EXPECT_EQ(GetBestellTypText(config, u"x"_s, u"DE"_s), u""_s);

    config.WriteInteger(u"DATABASE\\Bestellung\\BestellArt"_s, 2);
    LoadFromConfig(typen, config);
    // Checked is not exclusive: with 2 stored, the first and the third entry are both checked.
    EXPECT_TRUE(typen.items[0].Checked && typen.items[2].Checked);

    TVakMultiSprache caption;
    caption.SetText(u"DE"_s, u"Leihe"_s);
    // The number stored in Nr identifies a type, not its position: Typ0 is found as 7. BestellArt
    // still holds 2, which this type does not carry, so the checked index becomes -1.
    config.WriteInteger(u"DATABASE\\Bestellung\\BestellTypen\\Typ0\\Nr"_s, 7);
    config.WriteMultiSprache(u"DATABASE\\Bestellung\\BestellTypen\\Typ0\\Texte"_s, caption);
    EXPECT_EQ(GetBestellTypText(config, u"7"_s, u"DE"_s), u"Leihe"_s);
    LoadFromConfig(typen, config);
    EXPECT_EQ(typen.GetCheckedIndex(), -1);
}

TEST_F(OrderSettings, KeepAddresses)
{
    TBestAdressRecords list;
    for (const QString &name : {u"Meyer"_s, u"Schulze"_s}) {
        TVakBestAdress address;
        address.kind = akBill;
        address.SetField(afName, name);
        // Both addresses get the same id on purpose; the list must keep them as two entries.
        address.SetField(afAdressId, u"5"_s);
        list.Add(address);
    }
    const QString key = u"USER\\BestellAdressen\\RECHNUNG"_s;
    SaveToConfig(list, config, key);
    EXPECT_FALSE(list.GetModified());
    // Addresses are numbered from 0 in the order they were added, so ADRESS1 is the second one.
    EXPECT_EQ(config.ReadString(key + u"\\ADRESS1\\NAME"_s), u"Schulze"_s);

    TBestAdressRecords read;
    LoadFromConfig(read, config, key);
    ASSERT_EQ(read.Count(), 2);
    EXPECT_EQ(read.GetItem(1)->kind, akBill);
    EXPECT_EQ(read.GetItem(1)->GetField(afAdressId), u"5"_s);
    EXPECT_FALSE(read.GetModified());
    // A count that is not a number reads as an empty list, and loading replaces the two entries
    // that read already holds.
    config.WriteAttribute(key, u"Count"_s, u"abc"_s);
    LoadFromConfig(read, config, key);
    EXPECT_EQ(read.Count(), 0);

    TVakBestAdress numbered;
    // The number for the kind is appended to the key, here B_ABS1 for akBuyer. On loading, the
    // record takes the kind that was asked for, whatever it was saved with.
    SaveToConfigNumbered(numbered = *list.GetItem(0), config, akBuyer, u"USER\\B_ABS"_s);
    EXPECT_EQ(config.ReadString(u"USER\\B_ABS1"_s), u"Meyer"_s);
    LoadFromConfigNumbered(numbered, config, akDeliver, u"USER\\B_ABS"_s);
    EXPECT_EQ(numbered.GetField(afName), u"Meyer"_s);
    EXPECT_EQ(numbered.kind, akDeliver);
}

TEST_F(OrderSettings, FindRequiredFields)
{
    const QString kind = u"Absender"_s;
    // Starts from an empty list on each call, so the names show what this one read found, in the
    // order of the field indexes.
    const auto required = [&](const QString &baseKey = {}) {
        TBestAdressRecords list;
        ReadRequiredFields(list, config, kind, baseKey);
        QStringList names;
        for (int i = 0; i < AdressFieldCount; ++i)
            if (list.IsRequired(i))
                names.append(GetAdressFieldName(i));
        return names.join(u' ');
    };
    EXPECT_EQ(required(), u"Name2 Street Zip City"_s);
    // One stored field replaces the whole default set: only Fax is left, without the four
    // defaults.
    config.WriteBool(u"USER\\BestellAdressen\\Absender\\Pflichtfelder\\Fax"_s, true);
    EXPECT_EQ(required(), u"Fax"_s);
    // Nothing is stored under this base key, so the defaults apply again.
    EXPECT_EQ(required(u"PRINT\\Felder"_s), u"Name2 Street Zip City"_s);

    TBestAdressRecords list;
    MoveRequiredFieldsToDatabase(list, config, kind);
    EXPECT_FALSE(config.KeyExists(u"USER\\BestellAdressen\\Absender\\Pflichtfelder"_s));
    EXPECT_TRUE(config.KeyExists(u"DATABASE\\Bestellung\\Pflichtfelder\\Absender"_s));
    // The read without a base key also finds the fields at their new place, so moving them changes
    // nothing for the caller.
    EXPECT_EQ(required(), u"Fax"_s);
}

TEST_F(OrderSettings, KeepWhereTheDocumentationStarts)
{
    config.WriteStringList(u"DATABASE\\Doku\\LANGUAGES"_s, {u"DE"_s, u"EN"_s});
    TDokuRootKnotenData data;
    LoadDokuRootKnotenData(config, data);
    ASSERT_EQ(data.GetCount(), 2);
    // A language without a stored position is enabled and starts at the root node.
    EXPECT_TRUE(data.Find(u"EN"_s)->Enabled && data.Find(u"EN"_s)->position.IsRootNode());

    TDokuKapitelPosition entry;
    // The start for EN may lie in a chapter of another language: the entry names DE and has to
    // come back unchanged, while DE itself stays at its root.
    entry.SetEntry(u"DE"_s, {u"7"_s, u"A"_s}, u"00002"_s);
    data.SetStartPosition(u"EN"_s, false, entry);
    SaveDokuRootKnotenData(config, data);
    LoadDokuRootKnotenData(config, data);
    EXPECT_FALSE(data.Find(u"EN"_s)->Enabled);
    EXPECT_EQ(data.Find(u"EN"_s)->position, entry);
    EXPECT_TRUE(data.Find(u"DE"_s)->position.IsRootNode());
}
