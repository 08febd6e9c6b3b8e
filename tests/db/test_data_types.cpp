/*
 * Checks how stored field values turn into plain text, HTML, print text and numbers, with one test
 * for each kind of value and no database involved. The fixture's Value() wraps a raw string with a
 * table, a field, a language and optional settings, and the type objects are handed the result.
 * Pictures are checked apart from that, first as scaled versions of one element and then as
 * entries of a cache. Enumerations extend the fixture with a small in-memory set of tokens, which
 * the single and the set type share through one pointer.
 */
#include "db/enumerations.h"

#include "config/config_facade.h"
#include "support/picture_file.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
struct DataTypes : testing::Test {
    DataTypes() { config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true); }

    // The table and field given here come back in picture references such as MAT,M_X,BOOL_1, so
    // changing them changes many expected strings. The settings are passed as a pointer, and the
    // tests keep the object alive for the whole call.
    FieldValue Value(const QString &value, const TTypeConfig *settings = nullptr) const
    {
        return {u"MAT"_s, u"M_X"_s, value, u"DE"_s, settings};
    }

    // Must stay above config: members are destroyed in reverse order, so config goes while its
    // folder still exists.
    StoredTempDir folder;
    TVakConfigExe config;
};
} // namespace

TEST_F(DataTypes, PlainValuesAreEncoded)
{
    TDataType type;
    EXPECT_EQ(type.FieldValueToHtml(Value(u"a <b>"_s), true), u"<html>a&#160;&#60;b&#62;</html>"_s);
    // A single # encloses a coded picture name in print text, so a literal one has to be doubled.
    EXPECT_EQ(type.FieldValueToPrintText(Value(u"a#1"_s)), u"a##1"_s);
}

TEST_F(DataTypes, PictureNamesSurviveCoding)
{
    // The characters a, b and c have the codes 61, 62 and 63 in hexadecimal, set between two #
    // marks.
    EXPECT_EQ(TDataType::MakeCodedValue(u"abc"_s), u"#616263#"_s);
    for (const QString &name : {u"Größe"_s, u"Ключ,1"_s}) {
        const QString coded = TDataType::MakeCodedValue(name);
        // Cuts off the # at either end, since the decoder takes the bare hexadecimal digits.
        EXPECT_EQ(HexToWideText(coded.sliced(1, coded.size() - 2)), name);
    }
}

TEST_F(DataTypes, Prices)
{
    TDataTypePrice type(config);
    TPriceTypeConfig price;
    price.useSystemSettings = false;
    price.showCurrency = false;
    price.bold = true;
    // Stored prices have a decimal point; shown ones get a comma and two decimals here, so 12.5
    // becomes 12,50.
    EXPECT_EQ(type.ValueToHtml(Value(u"12.5"_s, &price), true), u"<html><p align=\"right\"><b>12,50</b></p></html>"_s);
    // An empty price gives no paragraph and no bold tags; only the outer html element remains, and
    // that only if asked for.
    EXPECT_EQ(type.ValueToHtml(Value(QString(), &price), true), u"<html></html>"_s);
    EXPECT_EQ(type.ValueToHtml(Value(QString(), &price), false), QString());
    EXPECT_EQ(type.ValueToPrintHtml(Value(u"12.5"_s, &price), true), u"<html><b>12,50</b></html>"_s);
    EXPECT_EQ(type.FieldValueToPrintText(Value(u"12.5"_s, &price)), u"12,50"_s);
    EXPECT_EQ(type.ValueToNumber(Value(u"12.5"_s, &price)), 12.5);
    // The number is read from the stored form, not from the displayed one with its comma. NaN
    // equals nothing, not even itself, hence isnan instead of a comparison.
    EXPECT_TRUE(std::isnan(type.ValueToNumber(Value(u"1.234,56"_s, &price))));
}

TEST_F(DataTypes, Booleans)
{
    TDataTypeBoolean type;
    for (const QString &value : {u"1"_s, u"j"_s, u"True"_s, u"BOOL_1"_s})
        EXPECT_TRUE(type.IsTrueValue(value)) << qPrintable(value);
    for (const QString &value : {u"0"_s, u"N"_s, u""_s, u"BOOL_0"_s})
        EXPECT_FALSE(type.IsTrueValue(value)) << qPrintable(value);

    TBooleanTypeConfig variant;
    // With the settings as constructed, only a true value has a picture; false yields an empty
    // one.
    EXPECT_TRUE(type.GetBoolPicture(Value(u"0"_s, &variant)).IsEmpty());
    EXPECT_FALSE(type.GetBoolPicture(Value(u"1"_s, &variant)).IsEmpty());
    variant.visualVariant = 2;
    const QImage point = type.GetBoolPicture(Value(u"1"_s, &variant)).ToImage();
    variant.visualVariant = 3;
    // Variants 2 and 3 mirror each other: the picture for true in one is the picture for false in
    // the other.
    EXPECT_EQ(type.GetBoolPicture(Value(u"0"_s, &variant)).ToImage(), point);

    EXPECT_EQ(type.FieldValueToHtml(Value(u"J"_s), false), u"<img src=\"MAT,M_X,BOOL_1\">"_s);
    // This folder ends in a separator, so the file name follows directly. The exported file is
    // named after the value 1, while the reference in plain HTML ends in BOOL_1.
    HtmlPictures pictures{.folder = u"C:\\out\\"_s};
    EXPECT_EQ(type.FieldValueToImageHtml(Value(u"J"_s), false, pictures),
              u"<p align=\"center\"><img src=\"C:\\out\\MAT,M_X,1.png\"></p>"_s);
    EXPECT_EQ(pictures.files, QStringList(u"MAT,M_X,1.png"_s));
}

TEST_F(DataTypes, Dates)
{
    TDataTypeDate type;
    TDateTypeConfig date;
    date.useSystemFormat = false;
    // The quoted points are literal characters of the format and appear without their quotes.
    date.formats.SetText(u"DE"_s, u"dd\".\"MM\".\"yyyy"_s);
    EXPECT_EQ(type.FieldValueToPrintText(Value(u"20240229"_s, &date)), u"29.02.2024"_s);
    // 2024 has a 29 February but no 30th. A value that is no real date is shown as it is stored
    // instead of being shifted to March.
    EXPECT_EQ(type.FieldValueToPrintText(Value(u"20240230"_s, &date)), u"20240230"_s);
    EXPECT_EQ(type.FieldValueToHtml(Value(u"20240229"_s, &date), true), u"<html>29.02.2024</html>"_s);
}

TEST_F(DataTypes, FormattedTexts)
{
    TDataTypeFormatString type;
    TFormatStringTypeConfig format;
    // Six digits are split into two groups, so 123456 becomes 123-456 through $1-$2.
    format.storedValueExpression = u"^(\\d{3})(\\d{3})$"_s;
    format.visualFormat.SetText(u"DE"_s, u"$1-$2"_s);
    format.SetCharsToRemove(u"- "_s);
    TVakMultiSprache visual;
    visual.SetText(u"DE"_s, u"<$1>"_s);
    // An unclosed group is no valid expression. It stands before the usable variant to show that a
    // broken one doesn't keep later ones from matching.
    format.AddFormat(u"("_s, visual);
    format.AddFormat(u"A(.*)"_s, visual);
    // Takes format by reference, so clearing the expression further down affects the later calls.
    const auto shown = [&](const QString &value) { return type.FieldValueToText(Value(value, &format)); };
    EXPECT_EQ(shown(u"123456"_s), u"123-456"_s);
    EXPECT_EQ(shown(u"A1"_s), u"A1"_s) << "the variants count only without a first expression";
    format.storedValueExpression.clear();
    // A(.*) captures the 1 behind the A, and <$1> puts it in angle brackets. In HTML these must be
    // encoded, as the next check shows.
    EXPECT_EQ(shown(u"A1"_s), u"<1>"_s);
    EXPECT_EQ(type.FieldValueToHtml(Value(u"A1"_s, &format), false), u"&#60;1&#62;"_s);
    EXPECT_EQ(shown(u"12345"_s), u"12345"_s);
    // The way back from the editor: the tags go, then the hyphen and the blank listed in
    // SetCharsToRemove.
    EXPECT_EQ(type.EditTextToFieldValue(Value(u"<html>123-4 56</html>"_s, &format)), u"123456"_s);
}

TEST(PictureElement, MakesSmallerVersionsOnly)
{
    const struct {
        QSize stored;
        PictureRequest request;
        QSize size;
    } cases[] = {
        {{200, 100}, {.height = 50}, {100, 50}}, {{200, 100}, {.height = 150}, {200, 100}},
        {{200, 100}, {.icon = true}, {16, 16}},  {{12, 12}, {.icon = true}, {12, 12}},
        {{400, 3}, {.height = 2}, {267, 2}},     {{3, 400}, {.height = 16}, {1, 16}},
    };
    for (const auto &c : cases) {
        TPictureElement element;
        element.SetPicture(PictureFile(c.stored.width(), c.stored.height()));
        // Asks twice, because the second answer must equal the first even if the element keeps
        // what it has made.
        for (int time = 0; time < 2; ++time) {
            TCVPng png;
            element.GetPicture(png, c.request);
            EXPECT_EQ(png.Pixels().size(), c.size) << c.stored.width();
        }
    }

    TPictureElement element;
    element.SetPicture(PictureFile(20, 10));
    TCVPng png;
    element.GetPicture(png, {.print = true});
    // Without a print picture of its own, the element prints the ordinary one.
    EXPECT_EQ(png.Width(), 20);
    element.SetPrintPicture(PictureFile(200, 100));
    element.GetPicture(png, {.print = true});
    EXPECT_EQ(png.Width(), 200);
}

TEST(PictureElement, TheCacheDropsWhatWasNotUsedForLong)
{
    // Noise, so that its file is as large as its pixels.
    QImage noise(600, 600, QImage::Format_RGB32);
    quint32 *pixels = reinterpret_cast<quint32 *>(noise.bits());
    // The fixed seed gives the same noise in each run. A row takes 600 * 4 bytes, a multiple of
    // four, so the pixels lie without gaps and can be filled in one go.
    QRandomGenerator(1).generate(pixels, pixels + 600 * 600);
    TPictureElement large;
    large.SetPicture(PngPicture(noise).SaveToData());
    ASSERT_GT(large.Size(), 1'000'000);

    TPictureElementCache cache;
    for (int i = 0; i < 25; ++i)
        cache.Add(QString::number(i), large);
    // Looking an entry up counts as use. This makes 1 the entry unused for longest, so Trim drops
    // it although 0 was added earlier.
    EXPECT_TRUE(cache.Find(u"0"_s));
    cache.Trim();
    EXPECT_EQ(cache.Count(), 20);
    EXPECT_TRUE(cache.Find(u"0"_s));
    EXPECT_FALSE(cache.Find(u"1"_s));
}

namespace
{
// Gives each way of showing a token one entry: 0 is text, 1 is icon, 2 is both. N asks for both
// but has no picture, and E has only an English text. The base class is constructed first, so
// config is ready when the members below receive it.
struct Enumerations : DataTypes {
    Enumerations()
    {
        const auto value = std::make_shared<TEnumValue>(u"Reihe"_s);
        value->AddEntry(Entry(u"T"_s, u"0"_s, u"Text & mehr"_s));
        value->AddEntry(Entry(u"I"_s, u"1"_s, u"Symbol"_s));
        value->AddEntry(Entry(u"B"_s, u"2"_s, u"Beides #1"_s));
        value->AddEntry(Entry(u"N"_s, u"2"_s, u"Ohne"_s, false));
        TEnumEntry english = Entry(u"E"_s, u"0"_s, {});
        english.texts.SetText(u"EN"_s, u"English"_s);
        value->AddEntry(english);
        enums->AddValue(value);
        enums->AddField(u"MAT"_s, u"M_X"_s, value);
    }

    static TEnumEntry Entry(const QString &token, const QString &showIcon, const QString &text, bool icon = true)
    {
        TEnumEntry entry{.token = token, .showIcon = showIcon};
        entry.texts.SetText(u"DE"_s, text);
        entry.icon.limitIconWidth = true;
        if (icon)
            entry.icon.SetPicture(PictureFile(40, 20));
        return entry;
    }

    // Has to be declared before the two types that are constructed from it. The constructor fills
    // it afterwards, which works because they hold the same object.
    std::shared_ptr<TEnums> enums = std::make_shared<TEnums>();
    TDataTypeEnum single{config, enums};
    TDataTypeSetOfEnum set{config, enums};
};
} // namespace

TEST_F(Enumerations, TokensAreShownByTextOrIcon)
{
    const auto coded = [](const QString &token) { return TDataType::MakeCodedValue(u"MAT,M_X,"_s + token); };
    const struct {
        QString token;
        QString text;
        QString html;
        QString print;
    } cases[] = {
        {u"T"_s, u"Text & mehr"_s, u"Text&#160;&#38;&#160;mehr"_s, u"Text & mehr"_s},
        {u"I"_s, u""_s, u"<img src=\"MAT,M_X,I\">"_s, coded(u"I"_s)},
        {u"B"_s, u"Beides #1"_s, u"<img src=\"MAT,M_X,B\"><ind width=\"2\">Beides&#160;#1</ind>"_s,
         coded(u"B"_s) + u" Beides ##1"_s},
        {u"N"_s, u"Ohne"_s, u"Ohne"_s, u"Ohne"_s},
        {u"E"_s, u""_s, u"E"_s, u"English"_s},
        {u"?#"_s, u"?#"_s, u"?#"_s, u"?##"_s},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(single.FieldValueToText(Value(c.token)), c.text) << qPrintable(c.token);
        EXPECT_EQ(single.FieldValueToHtml(Value(c.token), false), c.html) << qPrintable(c.token);
        EXPECT_EQ(single.FieldValueToPrintText(Value(c.token)), c.print) << qPrintable(c.token);
    }
    // Written after the type was constructed, so the fallback languages have to be read at each
    // call.
    config.WriteStringList(u"DATABASE\\LANGUAGESFALLBACK"_s, {u"EN"_s});
    EXPECT_EQ(single.FieldValueToHtml(Value(u"E"_s), true), u"<html>English</html>"_s);
}

TEST_F(Enumerations, SetsJoinTheirTokens)
{
    const QString value = u"<SOE>T</SOE><SOE>E</SOE><SOE>N</SOE>"_s;
    // E contributes an empty text but keeps its separator. The order is that of the value, not of
    // the enumeration.
    EXPECT_EQ(set.FieldValueToText(Value(value)), u"Text & mehr, , Ohne"_s);
    EXPECT_EQ(set.FieldValueToPrintText(Value(u"<SOE>N</SOE><SOE>T</SOE>"_s)), u"Ohne, Text & mehr"_s);
    TSoEnumTypeConfig lines;
    lines.SetLineBreak(true);
    EXPECT_EQ(set.FieldValueToHtml(Value(value, &lines), true),
              u"<html>Text&#160;&#38;&#160;mehr<br>E<br>Ohne</html>"_s);
    EXPECT_EQ(set.FieldValueToText(Value(u"<SOE>N</SOE><SOE>N</SOE>"_s, &lines)), u"Ohne\r\nOhne"_s);

    HtmlPictures pictures{.folder = u"img"_s};
    EXPECT_EQ(set.FieldValueToImageHtml(Value(u"<SOE>I</SOE><SOE>E</SOE>"_s), false, pictures),
              u"<img src=\"img/MAT,M_X,I.png\">, E"_s);
    EXPECT_EQ(pictures.names, QStringList(u"MAT,M_X,I"_s));

    TCVPngs pngs;
    // N has no picture and is left out, so two of the three tokens remain.
    set.AddTokenPngs(pngs, Value(u"<SOE>I</SOE><SOE>N</SOE><SOE>B</SOE>"_s), {.icon = true});
    ASSERT_EQ(pngs.Count(), 2);
    EXPECT_EQ(pngs.Items[0].Texts.GetText(u"DE"_s), u"Symbol"_s) << "the hint of an icon without text";
    EXPECT_EQ(pngs.Items[1].Texts.LanguageCount(), 0);
    EXPECT_EQ(pngs.MaxWidth, 16);
}

TEST_F(Enumerations, ListTokens)
{
    QStringList tokens;
    QStringList texts;
    // An unknown enumeration adds nothing. Both lists run in parallel in the order of entry, so
    // index 3 is N in each.
    single.ListTokens({u"Reihe"_s, u"Fehlt"_s}, tokens, texts, u"DE"_s, true);
    EXPECT_EQ(tokens.join(u""_s), u"TIBNE"_s);
    EXPECT_EQ(texts.value(3), u"Ohne"_s);
    tokens.clear();
    single.FindTokensByText(tokens, u"Reihe"_s, u"*e"_s, u"DE"_s);
    // The pattern is open at its end: Beides #1 matches by an e in the middle. Symbol has no e,
    // and E has no German text to search.
    EXPECT_EQ(tokens.join(u""_s), u"TBN"_s);
    EXPECT_EQ(single.GetTokenText(u"Reihe"_s, u"X"_s, u"DE"_s, u"Ersatz"_s), u"Ersatz"_s);
    // T is shown by text only, so its icon appears only when the last argument forces it.
    EXPECT_EQ(single.TokenIconHtml(u"Reihe"_s, u"T"_s, false), u"<html></html>"_s);
    EXPECT_EQ(single.TokenIconHtml(u"Reihe"_s, u"T"_s, true), u"<html><img src=\"ENUM,Reihe,T\"></html>"_s);
}
