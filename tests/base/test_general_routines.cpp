/*
 * Compares small text functions with fixed results: splitting at a character, splitting versions,
 * mirroring paths below a cache folder and filling templates. Each is called with plain values and
 * touches no file.
 */
#include "base/general_routines.h"

#include <gtest/gtest.h>

TEST(GeneralRoutines, SplitsNames)
{
    QString first = u"STUELI.TNR.1"_s, rest;
    // The same variable is source and target, so the text must be read before the first result is
    // written.
    SplitAtFirstChar(first, u'.', first, rest);
    EXPECT_EQ(first, u"STUELI"_s);
    EXPECT_EQ(rest, u"TNR.1"_s);
    // Without the separator both parts are empty; the text does not become the first part.
    SplitAtFirstChar(u"TNR"_s, u'.', first, rest);
    EXPECT_TRUE(AreBothEmpty(first, rest));

    const std::pair<QString, QStringList> versions[] = {
        {u"4.1.2.7"_s, {u"4.1"_s, u"2"_s}}, {u"4"_s, {u"4"_s, u""_s}}, {u"4..2"_s, {u"4"_s, u"2"_s}}};
    // The first two numbers stay together and only the third is kept as the rest. An empty second
    // number is dropped, so "4..2" gives "4" and "2".
    for (const auto &[text, parts] : versions) {
        SplitVersionText(text, first, rest);
        EXPECT_EQ(QStringList({first, rest}), parts);
    }
}

TEST(GeneralRoutines, MirrorsFileNamesBelowAFolder)
{
    const std::pair<QString, QString> cases[] = {
        {u"\\\\server\\share\\a.pdf"_s, u"C:\\cache\\server\\share\\a.pdf.xml"_s},
        {u"D:\\a.pdf"_s, u"C:\\cache\\D\\a.pdf.xml"_s},
        {u"c:\\CACHE\\a.pdf"_s, u"c:\\CACHE\\a.pdf.xml"_s},
        {u"http://host/a.pdf"_s, u""_s},
        {u""_s, u""_s},
    };
    // Shares lose their leading backslashes and drives their colon. A source already below the
    // folder, whatever its case, only gets the extension, and web addresses give nothing.
    for (const auto &[source, mirrored] : cases)
        EXPECT_EQ(BuildMirroredFileName(source, u"C:\\cache\\"_s, u".XML"_s), mirrored) << source.toStdString();
}

TEST(GeneralRoutines, TemplatesAreFilledInOnePass)
{
    const QStringList values = {u"%2"_s, u"b"_s, u"c"_s};
    // A filled-in value is not searched again, so the "%2" from the first value stays. "%12" is
    // "%1" followed by a 2, and numbers without a value stay as they are.
    for (const auto &[text, filled] :
         {std::pair{u"%1 (%2)"_s, u"%2 (b)"_s}, {u"%12"_s, u"%22"_s}, {u"%4 %0 %"_s, u"%4 %0 %"_s}})
        EXPECT_EQ(FillTemplate(text, values), filled);
}
