/*
 * Turns table rows into XML elements with an attribute for each field and reads them back, with
 * the blobs in files beside the XML. XmlRowWriter appends records to a buffer that the caller has
 * begun with XmlFileStart; WriteXmlFile then closes the root element, compresses and enciphers as
 * asked and replaces the file. XmlRowReader holds the text of one file: Open leads it to the root
 * element, and each call of Next gives one record. What GetBlobs and HasField tell belongs to that
 * record, until the next call. Both classes remember which column belongs to which name or
 * position, so that rows of the same shape need no new search.
 */
#include "db/xml_rows.h"

#include "base/ciphers.h"
#include "base/compression.h"
#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "config/dom_config_file.h"
#include "db/database_setup.h"

namespace
{
constexpr int blobsPerFolder = 1'000;
const QString blobSuffix = u".blob"_s;

QByteArray AttributeStart(const QString &name)
{
    return ' ' + name.toUtf8() + "=\"";
}

// Blobs\T, and from the thousandth on a folder level for each two hexadecimal digits of the thousands.
QString BlobFolder(const QString &table, int blobNumber)
{
    QString folder = u"Blobs\\"_s + table;
    const int thousands = blobNumber / blobsPerFolder;
    if (thousands == 0)
        return folder;
    QString digits = QString::number(thousands, 16).toUpper();
    // The loop below cuts pairs, so an odd count of digits gets a zero in front. Blob 1,000 gives
    // "1", then "01" and Blobs\T\01; blob 256,000 gives "100", then "0100" and Blobs\T\01\00.
    if (digits.size() % 2)
        digits.prepend(u'0');
    for (qsizetype i = 0; i < digits.size(); i += 2)
        folder += u'\\' + digits.mid(i, 2);
    return folder;
}

// start is " NAME=\"".
void AppendAttribute(QByteArray &xml, const QByteArray &start, const QString &value)
{
    xml += start;
    const qsizetype begin = xml.size();
    // One byte for each character is enough as long as all are printable ASCII, so such a value is
    // copied without a temporary string.
    xml.resize(begin + value.size());
    char *out = xml.data() + begin;
    for (const QChar ch : value) {
        // The first character that needs more, which includes tabs and line breaks, drops what was
        // copied and converts the whole value again. The loop has to end there, because out may
        // point into memory that the text has left.
        if (ch < u' ' || ch > u'~' || ch == u'"' || ch == u'&' || ch == u'\'' || ch == u'<' || ch == u'>') {
            xml.resize(begin);
            xml += EscapeXmlText(value).toUtf8();
            break;
        }
        *out++ = ch.toLatin1();
    }
    xml += '"';
}

// Some exports count their files and rows, which nobody needs.
void NoteOther(QSet<QString> &elements, const QString &name)
{
    if (name != "Count"_L1)
        elements << name;
}

QString GetErrorText(const QString &fileName)
{
    return TranslateWideText(u"!!Fehler in Datei:"_s) + u' ' + UniExtractFileName(fileName);
}
} // namespace

void WriteXmlFile(const QString &fileName, QByteArray &xml, const XmlFileWrapping &wrapping)
{
    // This changes the buffer of the caller: for another file it must be started again from
    // XmlFileStart, or the root element would be closed twice.
    xml += "</CORVANE>\n";
    if (wrapping.keyText.isEmpty() && !wrapping.compress) {
        ReplaceAtomically(fileName, xml);
        return;
    }
    ReplaceAtomically(fileName, [&](QIODevice &device) {
        QBuffer plain(&xml);
        plain.open(QIODevice::ReadOnly);
        if (wrapping.keyText.isEmpty())
            return CompressStream(plain, device, 1);
        if (!wrapping.compress)
            return EncryptStreamWithText(plain, device, wrapping.keyText);
        // Compressing comes first, since enciphered bytes have no patterns left that could be
        // shortened.
        TFastMemoryStream compressed;
        CompressStream(plain, compressed, 1);
        // Writing has left the position at the end; without going back there would be nothing to
        // encipher.
        compressed.seek(0);
        EncryptStreamWithText(compressed, device, wrapping.keyText);
    });
}

void AppendFileToXmlIndex(QByteArray &index, const QString &name)
{
    index += "<File";
    AppendAttribute(index, AttributeStart(u"Name"_s), name);
    index += "/>\n";
}

QStringList ReadXmlIndex(const QString &fileName, const QString &keyText, QSet<QString> *otherElements)
{
    const auto index = TVakConfigXML::ReadDocument(*OpenFileForReading(fileName), keyText);
    if (!index)
        throw CVException(GetErrorText(fileName));
    QStringList files;
    for (const auto &node : index->children) {
        if (node->name == "File"_L1)
            files << node->Attribute(u"Name"_s);
        else if (otherElements)
            NoteOther(*otherElements, node->name);
    }
    return files;
}

QString RequireExportFile(const QString &folder, const QString &name)
{
    const QString file = folder + u'\\' + name;
    // The folder is tested first, so a name that leads out of it is refused before anything is
    // looked up there. Both cases give the same message.
    if (!PathMap::IsInside(folder, file) || !IsExistingFile(file))
        throw CVException(TranslateWideText(u"!!Datei wurde nicht gefunden:"_s) + u' ' + PathMap::ToNative(file));
    return file;
}

// Writing

XmlRowWriter::XmlRowWriter(TVakDbsBase &database, const QString &table, const QString &folder,
                           const XmlRowOptions &options)
    : m_database(database), m_table(table), m_folder(folder), m_options(options),
      m_keyFields(database.GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(table))
{
    RemoveMissingFields(database, table, m_keyFields);
}

void XmlRowWriter::AppendRecord(QByteArray &xml, const TVakRecord &record)
{
    // The index of a column is a position in this list of names, so other names, or the same ones
    // in another order, need new columns.
    if (record.Names() != m_names)
        FindColumns(record.Names());
    xml += "<Record";
    for (const Column &column : m_columns) {
        if (!column.isBlob) {
            AppendAttribute(xml, column.attributeStart, record.Values().at(column.index));
            continue;
        }
        const QString file = WriteBlob(column, record);
        if (!file.isEmpty() && m_options.blobFiles)
            *m_options.blobFiles << file;
        // The attribute holds the path below the folder: with D:\Out, the file D:\Out\Blobs\T\x
        // becomes Blobs\T\x. Without a file the result is an empty text, which is the mark for an
        // empty blob.
        if (!file.isEmpty() || m_options.marksEmptyBlobs)
            AppendAttribute(xml, column.attributeStart, file.mid(m_folder.size() + 1));
    }
    xml += ">\n</Record>\n";
}

void XmlRowWriter::FindColumns(const QStringList &names)
{
    const auto description = m_database.GetConfig().GetDataBaseDescription();
    m_names = names;
    m_columns.clear();
    for (int i = 0; i < names.size(); ++i) {
        const QString &name = names.at(i);
        const TVakDataBaseField *field = description->FindField(m_table, name);
        if (!field)
            continue;
        // The name becomes that of an attribute, and one that XML does not allow would make the
        // whole file unreadable.
        if (!IsXmlName(name))
            throw CVException(WideFormatText(TranslateWideText(u"!!\"%s\" kann kein Name in XML sein"_s), {name}));
        const bool isBlob = field->GetFieldType() == dtBlob;
        // What is described as a blob can lie in a memo column of this database, so its real type
        // is asked for. For other fields the type stays dtBlob, and isHeldAsText is false.
        quint8 type = dtBlob;
        int length = 0;
        bool caseInsensitive = false;
        if (isBlob)
            m_database.GetFieldInfo(m_table, name, type, length, caseInsensitive, false);
        m_columns.push_back({i, AttributeStart(isBlob ? name + blobSuffix : name), isBlob, type == dtMemo});
    }
}

// Returns the file; empty when there is no blob.
QString XmlRowWriter::WriteBlob(const Column &column, const TVakRecord &record)
{
    const QString &value = record.Values().at(column.index);
    if (value.isEmpty())
        return {};
    QString folder = m_folder;
    if (m_options.blobSubFolders) {
        // The number counts on through all records of this writer and passes over empty values. It
        // is raised before use, so 999 blobs lie directly in the folder of the table and the next
        // one opens folder 01.
        folder += u'\\' + BlobFolder(m_table, ++m_blobNumber);
        UniForceDirectories(folder);
    }
    const QString file = MakeRandomFileName(folder, u"blob"_s);
    // The value is the content itself here and goes out as UTF-16, two bytes for each unit,
    // without asking the database again.
    if (column.isHeldAsText) {
        WriteStringToFile(file, QByteArray(reinterpret_cast<const char *>(value.utf16()), value.size() * 2));
        return file;
    }
    m_database.ExportBlobToFile(m_table, m_keyFields, record.GetValueList(m_keyFields), m_names.at(column.index), file);
    // A value in the record does not prove that the blob has content. An empty file is removed, so
    // that the caller sees the same as for a missing blob.
    if (QueryFileSize(file) > 0)
        return file;
    UniDeleteFile(file);
    return {};
}

// Reading

XmlRowReader::XmlRowReader(const TVakDataBaseTable &table)
{
    for (const TVakDataBaseField &field : table.fields) {
        const QString &name = field.GetName();
        if (field.GetFieldType() == dtBlob) {
            m_columns.push_back({name + blobSuffix, -1, name});
            continue;
        }
        // The place is taken before the name is added, so it is the index of the field in m_names
        // as well as in m_emptyValues; both lists must grow together.
        m_columns.push_back({name, int(m_names.size()), {}});
        m_names << name;
        // These values stand in for attributes that a row lacks. The stamp is taken once, so all
        // rows without T_STAMP get the same one from this reader.
        m_emptyValues << (field.IsInteger() ? u"0"_s : name == "T_STAMP"_L1 ? NowToHexStamp() : QString());
    }
}

void XmlRowReader::Open(const QString &fileName, const QString &keyText)
{
    m_fileName = fileName;
    // The old reader points to m_text and has to go first, and a QBuffer takes new data only while
    // it is closed. When reading the new file fails, m_xml stays null and Next returns false.
    m_xml.reset();
    m_text.close();
    m_text.setData(TVakConfigXML::ReadText(*OpenFileForReading(fileName), keyText));
    if (m_text.size() == 0)
        throw CVException(GetErrorText(fileName));
    m_text.open(QIODevice::ReadOnly);
    m_xml = std::make_unique<QXmlStreamReader>(&m_text); // which is quicker than with the whole text at once
    // Names are compared as they are written, and a prefix that nobody has declared is no error.
    m_xml->setNamespaceProcessing(false);
    // This stops at the root element, so that Next finds its children.
    m_xml->readNextStartElement();
    CheckErrors();
    if (m_xml->qualifiedName().compare("html"_L1, Qt::CaseInsensitive) ==
        0) // a server's answer, not a table without rows
        throw CVException(GetErrorText(fileName));
}

void XmlRowReader::CheckErrors() const
{
    if (m_xml->hasError())
        throw CVException(GetErrorText(m_fileName) + u"\r\n"_s + m_xml->errorString());
}

const XmlRowReader::Column *XmlRowReader::FindColumn(QStringView attribute, size_t position)
{
    // The usual case: the attribute stands where it stood in the row before.
    if (position < m_columns.size() && m_columns[position].attribute == attribute)
        return &m_columns[position];
    const auto column = std::find_if(m_columns.begin(), m_columns.end(),
                                     [&](const Column &known) { return known.attribute == attribute; });
    if (column == m_columns.end())
        return nullptr;
    // There is no column at this position to change places with, as when attributes that are not
    // described stand before this one.
    if (position >= m_columns.size())
        return &*column;
    // With columns A, B, C and attributes C, A, B, the first row turns them into C, B, A and then
    // C, A, B; the second row needs no search. A pointer from an earlier call can mean another
    // column afterwards, so Next uses each one before it asks for the next.
    std::swap(*column, m_columns[position]); // the next row has the same order
    return &m_columns[position];
}

bool XmlRowReader::Next(TVakRecord &record)
{
    while (m_xml && m_xml->readNextStartElement()) {
        if (m_xml->qualifiedName() != "Record"_L1) {
            NoteOther(m_otherElements, m_xml->qualifiedName().toString());
            m_xml->skipCurrentElement();
            continue;
        }
        QStringList values = m_emptyValues;
        m_blobs.clear();
        m_found.assign(size_t(m_names.size()), false);
        const QXmlStreamAttributes attributes = m_xml->attributes();
        for (qsizetype i = 0; i < attributes.size(); ++i) {
            const Column *column = FindColumn(attributes[i].qualifiedName(), size_t(i));
            if (!column) {
                m_otherFields << attributes[i].qualifiedName().toString();
                continue;
            }
            if (column->place < 0) {
                m_blobs.push_back({column->blobField, attributes[i].value().toString()});
                continue;
            }
            values[column->place] = attributes[i].value().toString();
            m_found[size_t(column->place)] = true;
        }
        // Reads up to the end of the row even if it holds elements of its own; otherwise the next
        // call would begin inside this one.
        for (; m_xml->readNextStartElement(); m_xml->skipCurrentElement())
            NoteOther(m_otherElements, m_xml->qualifiedName().toString());
        // Before the record is filled, so that a damaged row raises an exception and leaves the
        // record as it was.
        CheckErrors();
        record.SetFields(m_names, values);
        return true;
    }
    // The loop ends in the same way at the end of the root element and at an error; this tells
    // them apart.
    if (m_xml)
        CheckErrors();
    return false;
}

bool XmlRowReader::HasField(const QString &name) const
{
    // Blobs are not among these names and give false. A row must have been read before, because
    // m_found gets its size in Next.
    const qsizetype place = m_names.indexOf(name);
    return place >= 0 && m_found[size_t(place)];
}
