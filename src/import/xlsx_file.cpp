/*
 * Reads the active sheet of an xlsx archive cell by cell, and writes a table as a new archive with
 * one sheet. Reading starts at the archive's root relations, which lead to the workbook, whose own
 * relations lead to styles, shared texts and the sheet. The order counts: XlsxFile must hold the
 * date base, the date formats and the shared texts before ReadCells runs, because SetValue needs
 * them to turn a stored value into a SheetCell. Cells go to the callback during parsing, so some
 * may have arrived when damage further on raises a CVException.
 */
#include "import/xlsx_file.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/zip_archive.h"

namespace
{
// Whether a number format shows dates or times.
bool IsDateFormat(const QString &format)
{
    // Texts, fillers, colours and languages aside. Hours in brackets may pass 24.
    static const QRegularExpression others(uR"("[^"]*"|\\.|_.|\*.|\[(?!h+\]|m+\]|s+\])[^\]]*\])"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression dateLetter(u"[dmyhs]"_s, QRegularExpression::CaseInsensitiveOption);
    // Only the first section of the format is judged. [Red]0" days" shrinks to 0 and is a number,
    // while [h]:mm keeps its brackets and is a date.
    return format.section(u';', 0, 0).remove(others).contains(dateLetter);
}

// Numbers that a file may use without defining them. ReadStyles takes this answer only where the
// file has no format of its own under the id.
bool IsBuiltInDateFormat(int id)
{
    return (id >= 14 && id <= 22) || (id >= 27 && id <= 36) || (id >= 45 && id <= 47) || (id >= 50 && id <= 58);
}

// Calls replacement for each match.
QString ReplaceMatches(const QString &text, const QRegularExpression &pattern,
                       const std::function<QString(const QRegularExpressionMatch &)> &replacement)
{
    QString result;
    qsizetype done = 0;
    for (auto matches = pattern.globalMatch(text); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        result += QStringView(text).sliced(done, match.capturedStart() - done);
        result += replacement(match);
        done = match.capturedEnd();
    }
    return result.append(QStringView(text).sliced(done));
}

// Characters that XML does not allow are stored as _x0007_.
QString DecodeCellText(const QString &text)
{
    static const QRegularExpression code(u"_x([0-9A-Fa-f]{4})_"_s);
    if (!text.contains("_x"_L1))
        return text;
    // _x005F_x0007_ becomes _x0007_ and stays so: the first code gives the underscore, and the
    // result is not searched again.
    return ReplaceMatches(
        text, code, [](const auto &match) { return QString(QChar(match.capturedView(1).toUShort(nullptr, 16))); });
}

QString EncodeCellText(const QString &text)
{
    // Tab, line feed and carriage return are allowed in XML and stay. An underscore that begins
    // something like _x0007_ is encoded too, or DecodeCellText would turn that text into a control
    // character. The lookahead keeps each match at one character, the one that the replacement
    // reads.
    static const QRegularExpression special(uR"([\x00-\x08\x0B\x0C\x0E-\x1F\x{FFFE}\x{FFFF}]|_(?=x[0-9A-Fa-f]{4}_))"_s);
    return ReplaceMatches(text, special, [](const auto &match) {
        return WideFormatText(u"_x%4.4x_"_s, {match.capturedView()[0].unicode()});
    });
}

// The characters of a cell or of a text that cells share, without hints on how to pronounce them.
class TextCollector
{
public:
    // Needs every token in order, since the flags carry over from one call to the next. Text can
    // come in pieces, from several runs or chunks of the file, and is joined: runs AB and C give
    // ABC. Hints hold t elements as well, which is why they need a flag of their own.
    void Take(const QXmlStreamReader &xml)
    {
        const QStringView name = xml.name();
        if (xml.isCharacters()) {
            if (m_isText)
                m_text += xml.text();
        } else if (name == "rPh"_L1) {
            m_isHint = xml.isStartElement();
        } else if (name == "t"_L1 || name == "v"_L1) {
            m_isText = xml.isStartElement() && !m_isHint;
        }
    }
    QString Finish() { return std::exchange(m_text, {}); }

private:
    QString m_text;
    bool m_isText = false;
    bool m_isHint = false;
};

// "AB12" is column 28, row 12. False for anything else.
bool ParsePosition(QStringView text, int &column, int &row)
{
    constexpr int lastColumn = 16384;
    constexpr int lastRow = 1048576;
    int value = 0;
    qsizetype letters = 0;
    // A counts as 1 and Z as 26, so XFD is 24 * 676 + 6 * 26 + 4 = 16384, the last column. A
    // fourth letter stays in the rest, which then is no number and gives row 0.
    for (; letters < text.size() && letters < 3 && text[letters] >= u'A' && text[letters] <= u'Z'; ++letters)
        value = value * 26 + text[letters].unicode() - u'A' + 1;
    column = value;
    row = text.sliced(letters).toInt();
    return column > 0 && column <= lastColumn && row > 0 && row <= lastRow;
}

// A ZIP archive of XML files that name each other.
class XlsxFile
{
public:
    explicit XlsxFile(const QString &fileName) : m_fileName(fileName)
    {
        try {
            m_archive = ZipArchive::Open(fileName);
        } catch (const std::exception &) {
            Fail(u"!!Die Datei %s ist beschädigt"_s); // nobody needs to know what it consists of
        }
    }

    void ReadActiveSheet(const std::function<void(SheetCell &&cell)> &take);

private:
    struct Relation {
        QString id;
        QString type;
        QString target; // a part
    };

    [[noreturn]] void Fail(const QString &message) const
    {
        throw CVException(WideFormatText(TranslateWideText(message), {PathMap::ToNative(m_fileName)}));
    }
    void Parse(const QString &part, const std::function<void(const QXmlStreamReader &)> &take) const;
    std::vector<Relation> ReadRelations(const QString &part) const;
    QString ReadActiveSheetId(const QString &workbook);
    void ReadStyles(const QString &part);
    void ReadTexts(const QString &part);
    void ReadCells(const QString &part, const std::function<void(SheetCell &&cell)> &take) const;
    void SetValue(SheetCell &cell, const QXmlStreamAttributes &attributes, const QString &value, bool isFormula) const;

    const QString m_fileName;
    std::unique_ptr<ZipArchive> m_archive;
    bool m_from1904 = false;
    std::vector<bool> m_isDate; // by the number of the cell's format
    QStringList m_texts;        // that cells share
};

// Feeds the XML reader chunk by chunk and calls take for each token. take must copy what it wants
// to keep, because the reader moves on afterwards.
void XlsxFile::Parse(const QString &part, const std::function<void(const QXmlStreamReader &)> &take) const
{
    QXmlStreamReader xml;
    m_archive->Read(part, [&](const char *data, qint64 size) {
        xml.addData(QByteArray(data, size));
        while (!xml.isEndDocument() && xml.readNext() != QXmlStreamReader::Invalid)
            take(xml);
        // Running out of data at the end of a chunk is normal: the reader resumes after the next
        // addData.
        if (xml.hasError() && xml.error() != QXmlStreamReader::PrematureEndOfDocumentError)
            Fail(u"!!Die Datei %s ist beschädigt"_s);
    });
    // No more data will come, so a part that ends early or is empty counts as damaged.
    if (!xml.isEndDocument())
        Fail(u"!!Die Datei %s ist beschädigt"_s);
}

std::vector<XlsxFile::Relation> XlsxFile::ReadRelations(const QString &part) const
{
    // Without a slash, lastIndexOf gives -1 and the folder is empty: an empty part leads to
    // _rels/.rels, and xl/workbook.xml to xl/_rels/workbook.xml.rels.
    const qsizetype nameStart = part.lastIndexOf(u'/') + 1;
    const QString folder = part.first(nameStart);
    std::vector<Relation> relations;
    Parse(folder + "_rels/"_L1 + part.sliced(nameStart) + ".rels"_L1, [&](const QXmlStreamReader &xml) {
        if (!xml.isStartElement() || xml.name() != "Relationship"_L1)
            return;
        const QXmlStreamAttributes attributes = xml.attributes();
        const QString target = attributes.value("Target"_L1).toString();
        // Targets are relative to the part's folder unless they begin with a slash: from xl/,
        // worksheets/sheet1.xml is xl/worksheets/sheet1.xml, while /xl/styles.xml only loses its
        // slash.
        const QString path = target.startsWith(u'/') ? target.sliced(1) : QDir::cleanPath(folder + target);
        relations.push_back(
            {attributes.value("Id"_L1).toString(), attributes.value("Type"_L1).toString().section(u'/', -1), path});
    });
    return relations;
}

// Gives the sheet's relation id, not its name, and sets m_from1904 on the way, as both stand in
// the workbook.
QString XlsxFile::ReadActiveSheetId(const QString &workbook)
{
    int active = -1;
    QStringList sheets;
    Parse(workbook, [&](const QXmlStreamReader &xml) {
        if (!xml.isStartElement())
            return;
        const QXmlStreamAttributes attributes = xml.attributes();
        if (xml.name() == "workbookPr"_L1)
            m_from1904 = TextToBool(attributes.value("date1904"_L1));
        else if (xml.name() == "workbookView"_L1 && active < 0)
            active = attributes.value("activeTab"_L1).toInt();
        else if (xml.name() == "sheet"_L1)
            for (const QXmlStreamAttribute &attribute : attributes)
                if (attribute.name() == "id"_L1)
                    sheets << attribute.value().toString();
    });
    // A missing or excessive tab number falls back to the first sheet; without sheets the id is
    // empty.
    return sheets.value(active, sheets.value(0));
}

void XlsxFile::ReadStyles(const QString &part)
{
    QHash<int, bool> ownFormats;
    bool inCellFormats = false;
    Parse(part, [&](const QXmlStreamReader &xml) {
        // Cells refer to the xf entries in cellXfs by position. Those in cellStyleXfs have the
        // same name and would shift the numbers.
        if (xml.name() == "cellXfs"_L1)
            inCellFormats = xml.isStartElement();
        if (!xml.isStartElement())
            return;
        const int id = xml.attributes().value("numFmtId"_L1).toInt();
        if (xml.name() == "numFmt"_L1)
            ownFormats[id] = IsDateFormat(xml.attributes().value("formatCode"_L1).toString());
        else if (xml.name() == "xf"_L1 && inCellFormats)
            m_isDate.push_back(ownFormats.value(id, IsBuiltInDateFormat(id)));
    });
}

void XlsxFile::ReadTexts(const QString &part)
{
    TextCollector text;
    Parse(part, [&](const QXmlStreamReader &xml) {
        text.Take(xml);
        // Empty texts are added too, because cells refer to a text by its position.
        if (xml.isEndElement() && xml.name() == "si"_L1)
            m_texts << DecodeCellText(text.Finish());
    });
}

// The attributes are those of the cell.
void XlsxFile::SetValue(SheetCell &cell, const QXmlStreamAttributes &attributes, const QString &value,
                        bool isFormula) const
{
    // Sets only the field that belongs to the kind, so whoever takes the cell must look at kind
    // first. The last branch also serves cells that name no type.
    const QStringView type = attributes.value("t"_L1);
    if (type == "s"_L1 || type == "str"_L1 || type == "inlineStr"_L1) {
        cell.kind = SheetCell::Text;
        // Shared texts were decoded by ReadTexts; a second pass would turn a literal _x0007_ into
        // a control character. A number outside the list gives an empty text.
        cell.text = type == "s"_L1 ? m_texts.value(value.toInt()) : DecodeCellText(value);
    } else if (type == "e"_L1 || (value.isEmpty() && isFormula)) {
        // Decided before the test for a merely empty value: a formula without a stored result is a
        // gap, not an empty cell.
        cell.kind = SheetCell::Unreadable;
    } else if (value.isEmpty()) {
        cell.kind = SheetCell::Formatted;
    } else if (type == "b"_L1) {
        cell.kind = SheetCell::Boolean;
        cell.number = value.toInt();
    } else if (type == "d"_L1) {
        cell.kind = SheetCell::Date;
        cell.number = ToDateTime(QDateTime::fromString(value, Qt::ISODate));
    } else {
        // Without s a cell has format 0. With a format that the styles do not list, the value
        // counts as a plain number.
        const size_t format = attributes.value("s"_L1).toUInt();
        cell.kind = format < m_isDate.size() && m_isDate[format] ? SheetCell::Date : SheetCell::Number;
        cell.number = value.toDouble();
        // A stored 59 becomes 60 with the usual base and 1521 with that of 1904; 0.5 stays 0.5, a
        // time.
        if (cell.kind == SheetCell::Date)
            cell.number = FromSheetDate(cell.number, m_from1904);
    }
}

void XlsxFile::ReadCells(const QString &part, const std::function<void(SheetCell &&cell)> &take) const
{
    SheetCell cell;
    // Kept from the start tag, because the value comes later and the end tag has no attributes.
    QXmlStreamAttributes attributes;
    TextCollector text;
    bool isFormula = false;
    Parse(part, [&](const QXmlStreamReader &xml) {
        text.Take(xml);
        const QStringView name = xml.name();
        if (xml.isStartElement() && name == "row"_L1) {
            const int row = xml.attributes().value("r"_L1).toInt();
            // Column goes back to 0, so a first cell without a position lands in column 1. A row
            // without a number follows the previous one.
            cell = {.row = row > 0 ? row : cell.row + 1};
        } else if (xml.isStartElement() && name == "c"_L1) {
            attributes = xml.attributes();
            isFormula = false;
            const QStringView position = attributes.value("r"_L1);
            // Positions may be left out: after B3, a cell without one is in column 3 of row 3.
            if (position.isEmpty())
                ++cell.column;
            else if (!ParsePosition(position, cell.column, cell.row))
                Fail(u"!!Die Datei %s ist beschädigt"_s);
        } else if (xml.isStartElement() && name == "f"_L1) {
            isFormula = true;
        } else if (xml.isEndElement() && name == "c"_L1) {
            SetValue(cell, attributes, text.Finish(), isFormula);
            // Drops empty cells with format 0, but passes on empty ones with another format. take
            // gets a copy, as row and column are still needed to place the next cell.
            if (cell.kind != SheetCell::Formatted || attributes.value("s"_L1).toInt() != 0)
                take(SheetCell(cell));
        }
    });
}

void XlsxFile::ReadActiveSheet(const std::function<void(SheetCell &&cell)> &take)
{
    const auto find = [](const std::vector<Relation> &relations, auto member, QStringView value) {
        const auto found = std::ranges::find(relations, value, member);
        return found == relations.end() ? QString() : found->target;
    };
    const auto &parts = m_archive->Entries(); // LibreOffice names its own format first
    const bool isOther = !parts.isEmpty() && parts.first().name == "mimetype"_L1;
    const QString workbook = isOther ? QString() : find(ReadRelations({}), &Relation::type, u"officeDocument");
    // A binary workbook has a name ending in .bin, and the name is empty when no workbook was
    // found; both end here.
    if (!workbook.endsWith(".xml"_L1))
        Fail(u"!!Das Format der Datei %s wird nicht gelesen. Bitte speichern Sie die Tabelle als xlsx."_s);
    const std::vector<Relation> relations = ReadRelations(workbook);
    const QString sheet = find(relations, &Relation::id, ReadActiveSheetId(workbook));
    // Without styles m_isDate stays empty, and values that name no type are all plain numbers.
    if (const QString styles = find(relations, &Relation::type, u"styles"); !styles.isEmpty())
        ReadStyles(styles);
    if (const QString texts = find(relations, &Relation::type, u"sharedStrings"); !texts.isEmpty())
        ReadTexts(texts);
    ReadCells(sheet, take);
}

// The fixed parts name each other: the part names here must match those in WriteXlsxFile, and an
// rId in the workbook must match one in its relations.
constexpr auto contentTypes = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
<Override PartName="/xl/workbook.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/>
<Override PartName="/xl/worksheets/sheet1.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/>
<Override PartName="/xl/styles.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml"/>
</Types>)";
constexpr auto packageRelations = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
<Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="xl/workbook.xml"/>
</Relationships>)";
constexpr auto workbookRelations = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
<Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/worksheet" Target="worksheets/sheet1.xml"/>
<Relationship Id="rId2" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles" Target="styles.xml"/>
</Relationships>)";
constexpr auto workbookWithOneSheet = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<workbook xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships">
<sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets>
</workbook>)";
// The second cell format is that of texts.
constexpr auto textStyles = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main">
<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts>
<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>
<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>
<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>
<cellXfs count="2"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/><xf numFmtId="49" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/></cellXfs>
<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>
</styleSheet>)";

// Rows and cells carry no position and count by their order, so empty texts must be written too,
// or later ones would move to the left. ReadCells numbers them the same way.
QByteArray SheetXml(const T2DStringArray &table)
{
    QByteArray content;
    QXmlStreamWriter xml(&content);
    xml.writeStartDocument();
    xml.writeStartElement(u"worksheet"_s);
    xml.writeDefaultNamespace(u"http://schemas.openxmlformats.org/spreadsheetml/2006/main"_s);
    xml.writeStartElement(u"sheetData"_s);
    for (int row = 0; row < table.RowCount(); ++row) {
        xml.writeStartElement(u"row"_s);
        for (const QString &text : table.GetRow(row)) {
            xml.writeStartElement(u"c"_s);
            // The second entry of cellXfs in textStyles, counted from 0.
            xml.writeAttribute(u"s"_s, u"1"_s);
            xml.writeAttribute(u"t"_s, u"inlineStr"_s);
            xml.writeStartElement(u"is"_s);
            xml.writeStartElement(u"t"_s);
            xml.writeAttribute(u"xml:space"_s, u"preserve"_s);
            xml.writeCharacters(EncodeCellText(text));
            xml.writeEndElement();
            xml.writeEndElement();
            xml.writeEndElement();
        }
        xml.writeEndElement();
    }
    xml.writeEndDocument();
    return content;
}
} // namespace

void ReadXlsxFile(const QString &fileName, const std::function<void(SheetCell &&cell)> &take)
{
    XlsxFile(fileName).ReadActiveSheet(take);
}

void WriteXlsxFile(const QString &fileName, const T2DStringArray &table)
{
    const auto archive = ZipArchive::Create(fileName);
    archive->AddData(u"[Content_Types].xml"_s, contentTypes);
    archive->AddData(u"_rels/.rels"_s, packageRelations);
    archive->AddData(u"xl/workbook.xml"_s, workbookWithOneSheet);
    archive->AddData(u"xl/_rels/workbook.xml.rels"_s, workbookRelations);
    archive->AddData(u"xl/styles.xml"_s, textStyles);
    archive->AddData(u"xl/worksheets/sheet1.xml"_s, SheetXml(table));
    // Not reached when adding a part throws.
    archive->Finish();
}
