/*
 * Writes and reads the folder of XML files that carries an update. The writer collects the rows of
 * each table in memory, writes a numbered file whenever a part is full, and in Finish writes the
 * remaining parts and then the lists. The reader goes the other way, from a table's list to its
 * files and from these to the rows.
 */
#include "media/xml/xml_export.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/translation.h"

TCVExpXmlObject::TCVExpXmlObject(TVakDbsBase &source, const XmlExportOptions &options)
    : m_folder(options.folder), m_wrapping{.keyText = options.password, .compress = options.compress}
{
    UniForceDirectories(m_folder);
    // An old list left here would make the new export look whole before Finish has run.
    for (const QString &mask : {u"*.xml"_s, u"*.blob"_s, u"*.pdf"_s})
        DeleteFilesInDirectory(m_folder, mask, false, false);
    const auto description = source.GetConfig().GetDataBaseDescription();
    for (const TVakDataBaseTable &table : *description)
        m_tables.try_emplace(table.name, XmlRowWriter(source, table.name, m_folder, {.marksEmptyBlobs = true}));
}

void TCVExpXmlObject::WriteRecord(const QString &name, const TVakRecord &record)
{
    const auto found = m_tables.find(name);
    if (found == m_tables.end())
        return;
    Table &table = found->second;
    table.rows.AppendRecord(table.part, record);
    if (++table.rowsInPart == RowsPerXmlFile)
        FinishPart(name, table);
}

// The number of rows is known only now, so its element is inserted behind the file's start, before
// the rows. With two files written, the next of table KATALOG is KATALOG000003.xml.
void TCVExpXmlObject::FinishPart(const QString &name, Table &table)
{
    table.part.insert(XmlFileStart.size(), "<Count RecCount=\"" + QByteArray::number(table.rowsInPart) + "\"/>\n");
    table.files << name + u"%1.xml"_s.arg(table.files.size() + 1, 6, 10, QChar(u'0'));
    WriteXmlFile(m_folder + u'\\' + table.files.constLast(), table.part, m_wrapping);
    table.part.resize(XmlFileStart.size()); // keeps its memory
    table.rowsInPart = 0;
}

void TCVExpXmlObject::Finish()
{
    // This also writes parts without rows, so each described table gets at least one file, if only
    // with the count 0. The lists follow in a loop of their own, after the last part of the last
    // table.
    for (auto &[name, table] : m_tables)
        FinishPart(name, table);
    for (const auto &[name, table] : m_tables) {
        QByteArray index = XmlFileStart;
        for (const QString &file : table.files)
            AppendFileToXmlIndex(index, file);
        index += "<Count RecCount=\"" + QByteArray::number(table.files.size()) + "\"/>\n";
        WriteXmlFile(m_folder + u'\\' + name + u".xml"_s, index, m_wrapping);
    }
    // Rows that come later find no table and are ignored, and a second call writes nothing.
    m_tables.clear();
}

XmlExportReader::XmlExportReader(const QString &folder, const QString &password, const TVakDataBaseTable &table)
    : m_folder(folder), m_password(password), m_rows(table)
{
    const QString index = folder + u'\\' + table.name + u".xml"_s;
    if (!IsExistingFile(index))
        return;
    QStringList names;
    // A wrong password shows only as a file that cannot be read, so with a password the message
    // names both causes.
    try {
        names = ReadXmlIndex(index, password);
    } catch (const CVException &) {
        const QString message = password.isEmpty() ? u"!!Fehler in Updatedatei: %s"_s
                                                   : u"!!Falsches Passwort oder Fehler in Updatedatei: %s"_s;
        throw CVException(WideFormatText(TranslateWideText(message), {UniExtractFileName(index)}));
    }
    for (const QString &name : names)
        m_files << RequireExportFile(folder, name);
}

bool XmlExportReader::Next(TVakRecord &row)
{
    // A loop, since a part can be without rows: the end of one file opens the next until a row
    // comes or no file is left.
    while (!m_rows.Next(row)) {
        if (m_next == m_files.size())
            return false;
        m_rows.Open(m_files.at(m_next++), m_password);
    }
    return true;
}

std::vector<XmlExportReader::Blob> XmlExportReader::GetBlobs() const
{
    std::vector<Blob> blobs;
    // An empty name means a blob without content and must stay empty; there is no file to look
    // for.
    for (const XmlRowReader::Blob &blob : m_rows.GetBlobs())
        blobs.push_back({blob.field, blob.file.isEmpty() ? QString() : RequireExportFile(m_folder, blob.file)});
    return blobs;
}
