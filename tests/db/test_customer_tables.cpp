/*
 * Checks how missing customer tables and fields are reported and then created.
 * CheckConfiguredFields compares the wanted fields with the configuration and returns messages and
 * table names; EnsureConfiguredFields asks the user and, if they agree, extends both configuration
 * and database. ScriptedUser supplies the answers to its questions.
 */
#include "db/customer_tables.h"

#include "support/catalogue/test_catalogue.h"
#include "support/scripted_user.h"

#include <gtest/gtest.h>

TEST(CustomerTables, AreListedOnceAndFieldsInBlocks)
{
    StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    // U_NEW and MAT occur twice, apart from each other, but may be listed only once. M_MATNR is
    // already configured and must not be reported.
    std::vector<TVakFieldDef> fields = {{u"U_NEW"_s, u"A"_s},  {u"MAT"_s, u"M_ONE"_s},   {u"U_NEW"_s, u"B"_s},
                                        {u"DOKU"_s, u"D_X"_s}, {u"MAT"_s, u"M_MATNR"_s}, {u"U_OTHER"_s, u"A"_s}};
    for (int i = 0; i < 12; ++i)
        fields.push_back({u"MAT"_s, u"M_LONG%1"_s.arg(i, 2, 10, QChar(u'0'))});

    QStringList messages, tables;
    EXPECT_FALSE(CheckConfiguredFields(config, fields, messages, tables));
    EXPECT_EQ(tables, (QStringList{u"U_NEW"_s, u"MAT"_s, u"DOKU"_s, u"U_OTHER"_s}));
    const QString indent(10, u' ');
    // Missing tables come first in one message, without their fields. For known tables each change
    // of table starts a new block, so MAT appears again after DOKU, and its twelve long names are
    // split into two lines of six.
    EXPECT_EQ(messages, (QStringList{u""_s, u"Folgende Tabellen fehlen: "_s, indent + u"U_NEW,U_OTHER"_s,       //
                                     u""_s, u"Folgende Felder für Tabelle MAT fehlen: "_s, indent + u"M_ONE"_s, //
                                     u""_s, u"Folgende Felder für Tabelle DOKU fehlen: "_s, indent + u"D_X"_s,  //
                                     u""_s, u"Folgende Felder für Tabelle MAT fehlen: "_s,                      //
                                     indent + u"M_LONG00,M_LONG01,M_LONG02,M_LONG03,M_LONG04,M_LONG05"_s,       //
                                     indent + u"M_LONG06,M_LONG07,M_LONG08,M_LONG09,M_LONG10,M_LONG11"_s}));
}

TEST(CustomerTables, AreAddedToConfigurationAndDatabase)
{
    TestCatalogue catalogue;
    // This row has to survive the conversion of the database below.
    catalogue.database.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"4711"_s}, {u"M_VER"_s, u""_s}}, nullptr);
    const auto ensure = [&] {
        return EnsureConfiguredFields(catalogue.config, catalogue.database, GetCustomerFieldDefs(),
                                      GetCustomerIndexDefs(), {}, true);
    };
    {
        // The first question is refused: the call fails and the configuration stays without the
        // new table.
        ScriptedUser user;
        user.Expect(u"U_PRODTEXT"_s, mbNo);
        user.Expect(u"Funktion kann nicht ausgeführt werden"_s);
        EXPECT_FALSE(ensure());
    }
    EXPECT_FALSE(catalogue.config.GetDataBaseDescription()->HasTable(u"U_PRODTEXT"_s));
    {
        ScriptedUser user;
        user.Expect(u"K_SERIEVON"_s, mbYes);
        user.Expect(u"konvertiert"_s, mbYes);
        EXPECT_TRUE(ensure());
    }
    const auto description = catalogue.config.GetDataBaseDescription();
    const TVakDataBaseField *text = description->FindField(u"U_PRODTEXT"_s, u"P_TEXT"_s);
    ASSERT_TRUE(text);
    // The field must arrive with its properties, not just its name.
    EXPECT_TRUE(text->MehrSprachig);
    EXPECT_EQ(description->GetPrimaryKeyFields(u"U_PRODUCTS"_s), (QStringList{u"P_PARID"_s, u"P_KEYID"_s, u"P_KEY"_s}));
    EXPECT_TRUE(catalogue.database.FieldExists(u"KAPITEL"_s, u"K_SERIEBIS"_s));
    EXPECT_TRUE(catalogue.database.RecordExists(u"MAT"_s, {u"M_MATNR"_s}, {u"4711"_s}));

    // No answers are prepared, as everything is in place by now and the call has nothing to ask.
    ScriptedUser nobody;
    EXPECT_TRUE(ensure());
}
