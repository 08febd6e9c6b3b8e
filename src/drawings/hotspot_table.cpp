/*
 * Fills hotspot tables from fixed-column text or XML, writes them as XML, and builds and reads the
 * key by which a 3D part is found again. All rows share one column order, which AddHotspotRow,
 * HotspotAttributes and the getters of the table must agree on.
 */
#include "drawings/hotspot_table.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/text_files.h"
#include "base/xml_node.h"

namespace
{
// The attributes of a "Hotspot" element, by the table's columns.
const QStringList HotspotAttributes = {u"Text"_s, u"TextVer"_s, u"ExtInfo"_s, u"Art"_s,
                                       u"Left"_s, u"Top"_s,     u"Right"_s,   u"Bottom"_s};

void AddSenLine(const QString &line, THotSpotLinksArray &links)
{
    // Columns 0 to 19 hold four places of five characters each, column 20 the kind, and the text
    // starts at 21. "10   20   110  45   NBolt {2}" gives 10, 20, 110, 45, the kind N and the text
    // "Bolt (2)".
    const QString text = TrimText(line.mid(21)).replace(u'{', u'(').replace(u'}', u')');
    const QString art = UpperCaseText(TrimText(line.mid(20, 1)));
    if (text.isEmpty() || (art != u"N"_s && art != u"G"_s))
        return;
    QStringList place;
    for (int column = 0; column < 20; column += 5) {
        place << TrimRightText(line.mid(column, 5));
        if (!IsIntegerText(place.last()))
            return;
    }
    AddSenHotspotRow(links, text, art, place[0], place[1], place[2], place[3]);
}

void AddHotspotsBelow(const XmlNode &element, THotSpotLinksArray &links)
{
    for (const auto &child : element.children) {
        if (child->name == "Hotspot"_L1) {
            QStringList row;
            for (const QString &attribute : HotspotAttributes)
                row << child->Attribute(attribute);
            links.AddRow(row);
        }
        // Goes on below a "Hotspot" element too, so nested ones follow their parent as rows of
        // their own.
        AddHotspotsBelow(*child, links);
    }
}

QString ValueOfLine(const QString &text, QLatin1StringView name)
{
    // Lines end with a carriage return only, because the names of a path are joined with line
    // feeds. The first "=" separates, so a value may contain more of them; a line without one,
    // such as "XVL1:", is passed over.
    for (QStringView line : QStringView(text).split(u'\r')) {
        const qsizetype equals = line.indexOf(u'=');
        if (equals >= 0 && SameTextNoCase(line.first(equals), QString(name)))
            return line.sliced(equals + 1).toString();
    }
    return {};
}
} // namespace

void AddHotspotRow(THotSpotLinksArray &links, const QString &text, const QString &textVer, const QString &extInfo,
                   const QString &art, const QString &left, const QString &top, const QString &right,
                   const QString &bottom)
{
    links.AddRow({text, textVer, extInfo, art, left, top, right, bottom});
}

void ReadSenHotspots(const QString &fileName, THotSpotLinksArray &links)
{
    links.Clear();
    if (!IsExistingFile(fileName))
        return;
    TUnicodeFileReader reader(fileName);
    while (!reader.Eof())
        AddSenLine(reader.ReadLine(), links);
}

void ReadHotspotsBeside(const QString &drawing, THotSpotLinksArray &links)
{
    const QString fileName = ReplaceFileExtension(drawing, u".sen"_s);
    if (IsExistingFile(fileName))
        ReadSenHotspots(fileName, links);
}

void ReadXmlHotspots(const QString &fileName, THotSpotLinksArray &links)
{
    AddHotspotsBelow(*XmlNode::ReadFile(fileName), links);
}

void WriteXmlHotspots(const QString &fileName, const THotSpotLinksArray &links)
{
    XmlNode root(u"Hotspots"_s);
    for (int row = 0; row < links.LinkCount(); ++row) {
        XmlNode &hotspot = root.AddChild(u"Hotspot"_s);
        // The names are taken by column number, so the table may not have more columns than
        // HotspotAttributes has entries.
        for (int column = 0; column < links.ColCount(); ++column)
            hotspot.attributes.emplace_back(HotspotAttributes[column], links.GetCell(column, row));
    }
    root.WriteFile(fileName, {});
}

QString MakeLinkKey(const QStringList &path, const QString &value, bool valueIsAttribute)
{
    // The path A, B and the value "Bolt" give "XVL1:\rPath=A\nB\rValue=Bolt", from which
    // GetLinkPath returns "A\nB" and GetLinkValue "Bolt".
    return (valueIsAttribute ? "XVL2:\rPath="_L1 : "XVL1:\rPath="_L1) + path.join(u'\n') + "\rValue="_L1 + value;
}

QString GetLinkPath(const QString &extInfo)
{
    return ValueOfLine(extInfo, "Path"_L1);
}

QString GetLinkValue(const QString &extInfo)
{
    return ValueOfLine(extInfo, "Value"_L1);
}
