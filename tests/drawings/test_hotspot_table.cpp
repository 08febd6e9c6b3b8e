/*
 * Checks the two stored forms of a hotspot table, .sen lines with fixed columns and XML elements,
 * and the keys that tie a hotspot to a part. Rows are compared as joined text, so a shifted or
 * lost field shows up. Reading a .sen file replaces what the array held, even when the file is
 * missing.
 */
#include "drawings/hotspot_table.h"

#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
// A row has eight fields: the text, two more, the type letter and the four coordinates from the
// left edge on.
QStringList Rows(const THotSpotLinksArray &links)
{
    QStringList rows;
    for (int row = 0; row < links.LinkCount(); ++row)
        rows << links.GetRow(row).join(u'|');
    return rows;
}
} // namespace

TEST(HotspotTable, SenFileGivesTheLinesThatAreWhole)
{
    const StoredTempDir dir;
    const QString drawing = dir.Path(u"a.tif"_s);
    // Four numbers take five characters each, then come the type letter and the text. The text is
    // trimmed, its braces become parentheses, and a small g becomes G. Three of the eight lines
    // are whole; the last needs no line end and may have a negative number.
    dir.Write(u"a.sen"_s, "10   20   110  40   N 7 {a}\r\n"
                          "1    2    3    4    gG-1\r\n"
                          "1    2    3    4    N   \r\n" // no text
                          "12a  2    3    4    N8\r\n"
                          "   1 2    3    4    N8\r\n" // aligned to the right
                          "1    2    3    4    X8\r\n"
                          "1    2\r\n"
                          "-5   2    3    4    N9");
    THotSpotLinksArray links;
    AddSenHotspotRow(links, u"old"_s, u"N"_s, u"1"_s, u"1"_s, u"1"_s, u"1"_s);
    ReadHotspotsBeside(drawing, links);
    EXPECT_EQ(Rows(links), (QStringList{u"7 (a)|||N|10|20|110|40"_s, u"G-1|||G|1|2|3|4"_s, u"9|||N|-5|2|3|4"_s}));

    ReadSenHotspots(dir.Path(u"missing.sen"_s), links);
    EXPECT_EQ(links.LinkCount(), 0);
}

TEST(HotspotTable, XmlFileGivesHotspotsOfAnyDepthAndKeepsLineBreaksInKeys)
{
    const StoredTempDir dir;
    THotSpotLinksArray links;
    ReadXmlHotspots(dir.Write(u"a.xml"_s, "<Drawing><Layer><Hotspot Text=\"1\" Left=\"x\" Other=\"y\"/></Layer>"
                                          "<hotspot Text=\"no\"/><Hotspot Art=\"N\"/></Drawing>"),
                    links);
    // Element names are matched by case, so the small hotspot is skipped. Unknown attributes are
    // dropped, missing ones stay empty, and Left is taken over without a check for a number.
    EXPECT_EQ(Rows(links), (QStringList{u"1||||x|||"_s, u"|||N||||"_s}));

    const QString key = MakeLinkKey({u"Frame"_s, u"Bolt=M8"_s}, u"7=b"_s, true);
    EXPECT_EQ(key, u"XVL2:\rPath=Frame\nBolt=M8\rValue=7=b"_s);
    EXPECT_EQ(GetLinkPath(key), u"Frame\nBolt=M8"_s);
    // The value runs to the end of the key, so an equals sign within it does no harm.
    EXPECT_EQ(GetLinkValue(key), u"7=b"_s);
    // An XML reader turns a raw line break in an attribute into a space, so a key in one survives
    // the round trip only if its breaks are written as character references.
    AddHotspotRow(links, u"<\"ü\">"_s, u"v"_s, key, u"N"_s, u"0"_s, u"0"_s, u"0"_s, u"0"_s);
    WriteXmlHotspots(dir.Path(u"b.x-sen"_s), links);
    THotSpotLinksArray readBack;
    ReadXmlHotspots(dir.Path(u"b.x-sen"_s), readBack);
    EXPECT_EQ(readBack, links);
}
