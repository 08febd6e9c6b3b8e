/*
 * Checks which columns the edit dialogs offer for each table, as worked out from the configuration
 * alone. A test writes settings or adds user fields first and then builds the column list, because
 * the builders read the configuration when called. Shown() reduces a list to the names of its
 * visible or hidden columns. The last tests cover key fields, fixed values, shortening a text for
 * a suffix and the conversion of pictures.
 */
#include "db/edit_fields.h"

#include "support/catalogue/test_catalogue.h"

namespace
{
struct EditFields : testing::Test {
    EditFields() { config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true); }

    // Stores a column list under the given key, each column with a width of its own, 80, instead
    // of the standard one. Widths that differ later were therefore set by the builder.
    void Configure(const QString &key, const QStringList &names)
    {
        TStuecklistenFelder columns;
        for (const QString &name : names) {
            auto column = std::make_unique<TStuecklistenFeld>(name);
            column->StdBreite = false;
            column->Breite = 80;
            columns.AddFeld(std::move(column));
        }
        config.WriteStuecklistenFelder(u"DATABASE\\Edit\\"_s + key, columns);
    }
    void AddUserField(const QString &table, const QString &field)
    {
        // Copies the description, so the one in use changes only when the copy is written back.
        TVakDataBaseDescription description = *config.GetDataBaseDescription();
        description.AddField(table, field, {}, 20, dtString, 0, ltUserDefined, false);
        config.WriteDataBaseDescription(description);
    }

    StoredTempDir folder;
    TVakConfigExe config;
};

QStringList Shown(const TStuecklistenFelder &columns, bool visible = true)
{
    QStringList fields;
    for (int i = 0; i < columns.Count(); ++i) {
        if (columns.GetFeld(i).Visible == visible)
            fields << columns.GetFeld(i).GetFieldName();
    }
    return fields;
}
} // namespace

TEST_F(EditFields, AreTheUsualOnesWithoutSettings)
{
    AddUserField(u"KAPITEL"_s, u"X_NOTE"_s);
    const TStuecklistenFelder chapter = BuildChapterEditFields(config);
    // User fields follow the usual ones without any settings.
    EXPECT_EQ(Shown(chapter), (QStringList{u"K_TEXT"_s, u"K_SEITE"_s, u"K_FETT"_s, u"X_NOTE"_s}));
    EXPECT_TRUE(Shown(chapter, false).contains(u"K_KNOTEN"_s));
    EXPECT_TRUE(chapter.GetFeld(0).Editing);

    AddUserField(u"S_ITEMS"_s, u"X_SET"_s);
    const TStuecklistenFelder substitutes = BuildSubstSetItemEditFields(config);
    EXPECT_EQ(Shown(substitutes), (QStringList{u"M_MATNR"_s, u"M_TEXTNR"_s, u"X_SET"_s}));
    // The columns from MAT only describe the part and can't be edited here, unlike the fields of
    // S_ITEMS itself.
    EXPECT_FALSE(substitutes.GetFeld(0).Editing);
    EXPECT_TRUE(substitutes.FindFeld(u"S_ITEMS.X_SET"_s)->Editing);

    EXPECT_EQ(Shown(BuildMatrixDialogDefaultColumns(config)),
              (QStringList{u"K_POS"_s, u"M_MATNR"_s, u"M_TEXTNR"_s, u"M_BESTNR"_s, u"M_BESTFLAG"_s}));
}

TEST_F(EditFields, AreThoseOfTheSettingsAndTheKey)
{
    Configure(u"Structure"_s, {u"STRUKT.S_ICON"_s});
    const TStuecklistenFelder structure = BuildEditFields(u"STRUKT"_s, config);
    EXPECT_EQ(Shown(structure), QStringList(u"S_ICON"_s));
    // Key fields missing from the settings are added as hidden columns, so a record can still be
    // identified.
    EXPECT_TRUE(Shown(structure, false).contains(u"S_KNOTEN"_s));

    Configure(u"Dokumentenpool"_s, {u"DOKU.D_TITEL"_s, u"DOKU.D_SPRACH"_s});
    const TStuecklistenFelder documents = BuildEditFields(u"DOKU"_s, config);
    // The builder overrides the configured 80 for the title but keeps it for the language.
    EXPECT_EQ(documents.FindFeld(u"DOKU.D_TITEL"_s)->Breite, 50);
    EXPECT_EQ(documents.FindFeld(u"DOKU.D_SPRACH"_s)->Breite, 80);
    EXPECT_EQ(Shown(documents, false), (QStringList{u"D_NR"_s, u"D_FILE"_s, u"D_VER"_s}));
}

TEST_F(EditFields, RequireOfPartsWhatPartsListsDo)
{
    TStuecklistenFelder columns;
    columns.AddFeld(std::make_unique<TStuecklistenFeld>(u"MAT.M_BESTNR"_s));
    columns.GetFeld(0).MussFeld = true;
    config.WriteStuecklistenFelder(u"DATABASE\\Stueckliste\\Ebenen\\KTYPE"_s, columns);
    // Without edit settings for parts, the required fields are those of the parts list. Once there
    // are settings, as below, only their own flags count.
    EXPECT_TRUE(BuildEditFields(PartTable, config).FindFeld(u"MAT.M_BESTNR"_s)->MussFeld);
    Configure(u"Material"_s, {u"MAT.M_BESTNR"_s});
    EXPECT_FALSE(BuildEditFields(PartTable, config).FindFeld(u"MAT.M_BESTNR"_s)->MussFeld);
}

TEST_F(EditFields, KnowWhatOlderCataloguesLack)
{
    EXPECT_EQ(Shown(BuildEditFields(u"POOL"_s, config)), (QStringList{u"P_IMAGES"_s, u"P_SPRACH"_s, u"P_USAGE"_s}));
    EXPECT_TRUE(Shown(BuildPoolEntryEditFields(config), false).contains(u"PE_VER"_s));
    // At this version the language and usage of a drawing are not offered, so only its name
    // remains.
    config.SetDataBaseVersion(3.5);
    EXPECT_EQ(Shown(BuildEditFields(u"POOL"_s, config)), QStringList(u"P_IMAGES"_s));
}

TEST_F(EditFields, TellKeysAndFixedValues)
{
    EXPECT_TRUE(IsNonKeyField(u"KATALOG"_s, u"K_VARI"_s));
    EXPECT_FALSE(IsNonKeyField(u"KATALOG"_s, u"K_SACH"_s));
    EXPECT_FALSE(IsNonKeyField(u"MAT"_s, u"T_STAMP"_s));

    config.WriteStringList(u"DATABASE\\LANGUAGES"_s, {u"DE"_s, u"EN"_s});
    QStringList values;
    FillFixedValueList(config, u"POOL"_s, u"P_SPRACH"_s, values);
    // The empty language is shown as two hyphens, here and in the display value below, whereas the
    // empty usage stays empty.
    EXPECT_EQ(values, (QStringList{u"--"_s, u"DE"_s, u"EN"_s}));
    // Uses the list from before: its contents are replaced, not extended.
    FillFixedValueList(config, u"POOL"_s, u"P_USAGE"_s, values);
    EXPECT_EQ(values, (QStringList{u""_s, u"3D"_s, u"PR"_s}));
    EXPECT_EQ(GetFieldDisplayValue({}, u"POOL"_s, u"P_SPRACH"_s), u"--"_s);
}

TEST(FitSuffixIntoLength, ReplacesTheEndOfTheText)
{
    const struct {
        QString text, suffix;
        int length;
        QString result;
    } cases[] = {
        {u"0123456789"_s, u"(1)"_s, 13, u"0123456789(1)"_s},
        {u"0123456789"_s, u"(1)"_s, 10, u"0123456(1)"_s},
        {u"0123      9"_s, u"(1)"_s, 10, u"0123   (1)"_s},
        {u"0123456789"_s, u"(12)"_s, 3, u"12)"_s},
    };
    for (const auto &c : cases)
        EXPECT_EQ(FitSuffixIntoLength(c.text, c.suffix, c.length), c.result);
}

TEST(InternalPng, IsMadeOfAnyPicture)
{
    const StoredTempDir folder;
    QString png = u"alt"_s;
    QString error;
    // A missing file counts as success and leaves the path unchanged; a file that is no picture
    // fails with a message.
    EXPECT_TRUE(ConvertImageToInternalPng(folder.Path(u"fehlt.bmp"_s), png, &error));
    EXPECT_EQ(png, u"alt"_s);
    EXPECT_FALSE(ConvertImageToInternalPng(folder.Write(u"text.bmp"_s), png, &error));
    EXPECT_FALSE(error.isEmpty());
    QImage image(4, 3, QImage::Format_RGB32);
    image.save(folder.Native(u"bild.bmp"_s));
    ASSERT_TRUE(ConvertImageToInternalPng(folder.Path(u"bild.bmp"_s), png, &error));
    EXPECT_EQ(QImage(PathMap::ToNative(png)).size(), QSize(4, 3));
    // The conversion leaves a file behind that belongs to the caller, so the test deletes it after
    // reading.
    QFile::remove(PathMap::ToNative(png));
}
