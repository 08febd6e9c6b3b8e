/*
 * Follows field values from the tables of a catalogue through TVisObject to text, HTML and
 * pictures. The fixture describes extra fields of the parts table, stores an enumeration with
 * icons, links it to two of the fields and then initialises the object. Pictures are requested by
 * references, often taken from print text that was produced just before. Enumerations are kept
 * after the first reading until Reload(), while changed field settings take effect without it.
 */
#include "db/field_types.h"

#include "imaging/mixed_text.h"
#include "support/catalogue/test_catalogue.h"
#include "support/picture_file.h"

#include <QPainter>

namespace
{
const QString de = u"DE"_s;

struct FieldTypes : testing::Test, TestCatalogue {
    // Tokens and links are in the database before Init() is called, so the first reading finds
    // them all.
    FieldTypes()
    {
        AddFields(
            {{u"M_REIHE"_s, dtEnum}, {u"M_HINWEISE"_s, dtEnumSet}, {u"M_BILD"_s, dtPicture}, {u"M_JA"_s, dtBoolean}});
        AddToken(u"VS"_s, u"2"_s, u"Verschleißteil"_s);
        AddToken(u"DM"_s, u"1"_s, u"Drehmoment"_s);
        AddToken(u"TX"_s, u"0"_s, u"Text"_s);
        for (const QString &field : {u"MAT.M_REIHE"_s, u"MAT.M_HINWEISE"_s})
            database.InsertRecord(u"ENUMLINK"_s, {{u"E_FELD"_s, field}, {u"E_VALUE"_s, u"Hinweis"_s}}, nullptr);
        vis.Init(&config, &database);
    }

    void AddFields(std::initializer_list<std::pair<QString, quint8>> fields)
    {
        TVakDataBaseDescription description;
        config.AssignDataBaseDescription(description);
        for (const auto &[name, type] : fields)
            description.AddField(PartTable, name, {}, 50, type, 0, ltUserDefined, false);
        config.WriteDataBaseDescription(description);
    }
    // Expects the row to exist already, as the data goes into a field found by its key. A failed
    // assertion ends only this helper, and the test itself goes on.
    void WriteBlob(const QString &table, const QStringList &keys, const QStringList &values, const QString &field,
                   const QByteArray &data)
    {
        QBuffer stream;
        stream.setData(data);
        // QBuffer ignores setData() while it is open, so the data has to be set before.
        stream.open(QIODevice::ReadOnly);
        QStringList messages;
        database.WriteBlobFromStream(table, keys, values, field, stream, &messages);
        ASSERT_EQ(messages, QStringList());
    }
    // Each token gets a 32 by 32 icon, even one shown by text alone; E_SHOWICON decides what is
    // displayed. The English text ends in EN so that the languages can be told apart.
    void AddToken(const QString &token, const QString &showIcon, const QString &text)
    {
        TVakMultiSprache texts;
        texts.SetText(de, text);
        texts.SetText(u"EN"_s, text + u" EN"_s);
        const QString textNr = database.StoreMultiSprache(u"ENUM.E_TEXT"_s, token, {}, texts, nullptr);
        database.InsertRecord(
            u"ENUM"_s,
            {{u"E_NAME"_s, u"Hinweis"_s}, {u"E_TOKEN"_s, token}, {u"E_TEXT"_s, textNr}, {u"E_SHOWICON"_s, showIcon}},
            nullptr);
        WriteBlob(u"ENUM"_s, {u"E_NAME"_s, u"E_TOKEN"_s}, {u"Hinweis"_s, token}, u"E_ICONDATA"_s,
                  PictureFile(32, 32, "bmp"));
    }
    void AddIcon(const QString &name, const QByteArray &screen, const QByteArray &print)
    {
        TVakMultiSprache hint;
        hint.SetText(de, u"Hinweis zu "_s + name);
        const QString textNr = database.StoreMultiSprache(u"ICONS.I_HINT"_s, name, {}, hint, nullptr);
        database.InsertRecord(u"ICONS"_s, {{u"I_ICON"_s, name}, {u"I_HINT"_s, textNr}}, nullptr);
        WriteBlob(u"ICONS"_s, {u"I_ICON"_s}, {name}, u"I_DATA"_s, screen);
        // Without a print picture the field stays unwritten, and printing has only the screen
        // picture to use.
        if (!print.isEmpty())
            WriteBlob(u"ICONS"_s, {u"I_ICON"_s}, {name}, u"I_DATAPRT"_s, print);
    }
    QString Text(const QString &field, const QString &value)
    {
        return vis.GetValueDisplayText(PartTable, field, value, de);
    }

    TVisObject vis;
};
} // namespace

TEST_F(FieldTypes, TokensAreReadWithTextsAndIcons)
{
    EXPECT_EQ(Text(u"M_REIHE"_s, u"VS"_s), u"Verschleißteil"_s);
    // DM is shown by its icon only, so its plain text is empty.
    EXPECT_EQ(Text(u"M_REIHE"_s, u"DM"_s), QString());
    EXPECT_EQ(Text(u"M_HINWEISE"_s, u"<SOE>VS</SOE><SOE>TX</SOE>"_s), u"Verschleißteil, Text"_s);
    EXPECT_EQ(vis.GetHtml(PartTable, u"M_REIHE"_s, u"VS"_s, u"EN"_s),
              u"<html><img src=\"MAT,M_REIHE,VS\"><ind width=\"2\">Verschlei&#223;teil&#160;EN</ind></html>"_s);
    EXPECT_EQ(vis.GetEnumTokenText(u"Hinweis"_s, u"XX"_s, de, u"XX"_s), u"XX"_s);
    const TRefEnumValue value = vis.GetEnumValue(u"Hinweis"_s);
    ASSERT_TRUE(value);
    EXPECT_EQ(value->EntryCount(), 3);
    // An unknown enumeration gives an object without entries, not a null pointer.
    EXPECT_EQ(vis.GetEnumValue(u"Fehlt"_s)->EntryCount(), 0);

    QStringList pictures;
    ListMixedStringImageNames(vis.GetPrintText(PartTable, u"M_HINWEISE"_s, u"<SOE>TX</SOE><SOE>DM</SOE>"_s, de),
                              pictures);
    // TX contributes only text, so the single picture belongs to DM.
    ASSERT_EQ(pictures.size(), 1);
    TCVPng png;
    QSize size;
    EXPECT_TRUE(vis.GetCodedValueImage(pictures[0], png, size));
    EXPECT_EQ(size, QSize(32, 32));
    EXPECT_EQ(png.Texts.GetText(de), u"Drehmoment"_s);
    EXPECT_EQ(vis.GetCodedValuePicture(u"MAT,M_REIHE,VS"_s, -1, true).Size(), QSize(16, 16));
    EXPECT_EQ(vis.GetCodedValuePicture(u"ENUM,Hinweis,VS"_s, 20).Size(), QSize(20, 20));

    QImage canvas(100, 16, QImage::Format_RGB32);
    QPainter painter(&canvas);
    QRect rect(10, 0, 50, 16);
    EXPECT_TRUE(vis.DrawEnumIcon(u"Hinweis"_s, u"VS"_s, false, rect, painter));
    // Drawing moves the left edge past the icon: 10 plus a width of about 16 is beyond 20. The
    // caller can put text into the rest.
    EXPECT_GT(rect.left(), 20);
    EXPECT_FALSE(vis.DrawEnumIcon(u"Hinweis"_s, u"TX"_s, false, rect, painter));

    database.DeleteRecords(u"ENUM"_s, {u"E_TOKEN"_s}, {u"VS"_s});
    // The row is gone, but the entries read earlier still answer until Reload(). After that the
    // token is unknown and stands for itself.
    EXPECT_EQ(Text(u"M_REIHE"_s, u"VS"_s), u"Verschleißteil"_s);
    vis.Reload();
    EXPECT_EQ(Text(u"M_REIHE"_s, u"VS"_s), u"VS"_s);
    // The pointer taken before shares ownership, so Reload() neither destroys nor changes what its
    // holder sees.
    EXPECT_TRUE(value->HasToken(u"VS"_s)) << "for those who still hold it";
}

TEST_F(FieldTypes, OldCataloguesHaveNoEnumerations)
{
    config.SetDataBaseVersion(3.9);
    vis.Reload();
    // At this version no token is resolved: the text is empty, HTML shows the raw value, and the
    // enumeration is a null pointer, unlike an unknown one in a newer catalogue.
    EXPECT_EQ(Text(u"M_REIHE"_s, u"VS"_s), QString());
    EXPECT_EQ(vis.GetHtml(PartTable, u"M_REIHE"_s, u"a b"_s, de), u"<html>a&#160;b</html>"_s);
    EXPECT_FALSE(vis.GetEnumValue(u"Hinweis"_s));
}

TEST_F(FieldTypes, PictureListsAreReadFromTheCatalogue)
{
    AddIcon(u"Öl"_s, PictureFile(40, 20, "jpg"), PictureFile(400, 200));
    AddIcon(u"B"_s, PictureFile(10, 10), {});
    TCVPngs pngs;
    // Semicolon and comma both separate names, and a name without an icon is skipped. Height 16
    // turns 40 by 20 into 32 by 16.
    vis.GetValuePngs(pngs, PartTable, u"M_BILD"_s, u"B;Fehlt,Öl"_s, 16);
    ASSERT_EQ(pngs.Count(), 2);
    EXPECT_EQ(pngs.Items[1].Pixels().size(), QSize(32, 16));
    EXPECT_EQ(pngs.Items[1].Texts.GetText(de), u"Hinweis zu Öl"_s);

    TCVPng png;
    QSize size;
    QStringList names;
    ListMixedStringImageNames(vis.GetPrintText(PartTable, u"M_BILD"_s, u"Öl,B"_s, de), names);
    ASSERT_EQ(names.size(), 2);
    EXPECT_TRUE(vis.GetCodedValueImage(names[0], png, size));
    // The print picture has 400 pixels in width, but the reported size is that of the screen
    // picture, so the layout doesn't change.
    EXPECT_EQ(png.Width(), 400);
    EXPECT_EQ(size, QSize(40, 20)) << "a finer picture in the same place";
    EXPECT_TRUE(vis.GetCodedValueImage(names[1], png, size, true));
    EXPECT_FALSE(vis.GetValuePng(png, size, {}, {}, u"Fehlt"_s));

    TDataTypePicture type(config);
    type.SetDbs(&database);
    HtmlPictures files{.folder = u"img"_s};
    // Ö consists of the bytes C3 and 96 in UTF-8, each written as an underscore and two digits to
    // form a file name. The extension follows the stored format, and names keeps the original
    // spelling.
    EXPECT_EQ(type.ValueToImageHtml({.value = u"Öl,B"_s}, false, files),
              u"<img src=\"img/_C3_96l.jpg\"><img src=\"img/B.png\">"_s);
    EXPECT_EQ(files.names, (QStringList{u"Öl"_s, u"B"_s}));
}

TEST_F(FieldTypes, ChangedSettingsShowAtOnce)
{
    // Asked before the field is described, so that an answer remembered from this call would show
    // up as an error below.
    EXPECT_EQ(Text(u"M_NEU"_s, u"123"_s), u"123"_s);
    TVakDataBaseDescription description;
    config.AssignDataBaseDescription(description);
    TVakDataBaseField &field = description.AddField(PartTable, u"M_NEU"_s, {}, 50, dtString, 0, ltUserDefined, false);
    // The cast throws if a string field has other settings than these. They belong to the
    // description and must be filled in before it is written.
    auto &format = dynamic_cast<TFormatStringTypeConfig &>(field.GetTypeConfig());
    format.storedValueExpression = u"(\\d)(.*)"_s;
    format.visualFormat.SetText(de, u"$1.$2"_s);
    config.WriteDataBaseDescription(description);
    EXPECT_EQ(Text(u"M_NEU"_s, u"123"_s), u"1.23"_s);
    // Field names are found regardless of upper and lower case.
    EXPECT_EQ(Text(u"m_neu"_s, u"123"_s), u"1.23"_s);
    EXPECT_EQ(Text(u"M_ANDERS"_s, u"123"_s), u"123"_s) << "not by the settings of the field before";
    EXPECT_EQ(vis.GetFieldType(PartTable, u"M_JA"_s), dtBoolean);
    EXPECT_EQ(GetDescribedFieldType(description, PartTable, u"M_ANDERS"_s), -1);
}

TEST(FieldType, SplitsPictureReferences)
{
    QString table, field, value = u"alt"_s;
    EXPECT_FALSE(SplitCodedValue(u"a,b,c,d"_s, table, field, value));
    EXPECT_TRUE(SplitCodedValue(u"A,B"_s, table, field, value));
    // Two parts are enough, and the value then keeps what it held before; four parts are refused.
    EXPECT_EQ(table + field + value, u"ABalt"_s);
    EXPECT_TRUE(SplitCodedValue(u"A,B,C"_s, table, field, value));
    EXPECT_EQ(value, u"C"_s);
}
