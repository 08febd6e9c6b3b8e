/*
 * Streams the rows of one table into numbered part files and then writes the index that lists
 * them. Each row passes the optional filter and is appended by an XmlRowWriter to a buffer in
 * memory; a full buffer becomes a part file, whose name goes into the index text. The index is
 * written last, so its presence marks a finished export, which TableConversion relies on when it
 * looks for the remains of an ended run.
 */
#include "db/table_xml.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/block_reader.h"
#include "db/xml_rows.h"

bool TExportTableToXMLClass::ExportTable(const QString &table, const QString &keyText, QStringList *warnings,
                                         RunReport &report)
{
    m_writtenFiles.clear();
    if (!m_database.TableExists(table))
        return false;
    UniForceDirectories(m_folder);
    const QString base = m_folder + u'\\' + table;
    // Should this run be stopped, an older index must not list its files.
    UniDeleteFile(base + u".XML"_s);

    const int rowCount = m_database.GetTableRecordCount(table);
    QByteArray index = XmlFileStart;
    QByteArray part = XmlFileStart;
    int partCount = 0;
    int rowsRead = 0;
    report.Step({}, rowCount);
    const auto write = [&](const QString &fileName, QByteArray &xml) {
        report.Position(rowsRead, [&] {
            return WideFormatText(TranslateWideText(u"!!Datei \"%s\" wird gespeichert"_s),
                                  {UniExtractFileName(fileName)});
        });
        WriteXmlFile(fileName, xml, {.keyText = keyText});
        m_writtenFiles << fileName;
    };
    const auto finishPart = [&] {
        const QString name = table + QString::number(++partCount) + u".XML"_s;
        write(m_folder + u'\\' + name, part);
        AppendFileToXmlIndex(index, name);
        part.resize(XmlFileStart.size()); // keeps its memory
    };

    XmlRowWriter writer(m_database, table, m_folder, {.blobSubFolders = BlobSubFolders, .blobFiles = &m_writtenFiles});
    TVakDbsBlockReader reader;
    reader.Open(m_database, table);
    TVakRecord record;
    int rowsInPart = 0;
    while (!report.Cancelled() && reader.Next(record)) {
        // Counted before the filter is asked, so rows that it leaves out cause no mismatch at the
        // end.
        ++rowsRead;
        bool accept = true;
        if (OnFilterRecord)
            OnFilterRecord(table, record, accept);
        if (accept) {
            writer.AppendRecord(part, record);
            if (++rowsInPart == RowsPerXmlFile) {
                finishPart();
                rowsInPart = 0;
            }
        }
        report.Position(rowsRead, [&] { return ShowCounts ? RowsDoneText(rowsRead) : QString(); });
    }
    reader.Close();
    if (report.Cancelled())
        return false;
    // Runs even when no rows are left over. An empty table thus still gets T1.XML, and exactly
    // 10,000 rows give a full T1.XML and a T2.XML without rows. The index must name at least one
    // part, or the import refuses it.
    finishPart();

    if (rowsRead != rowCount) {
        const QString message = WideFormatText(
            TranslateWideText(u"!!Die Tabelle %s enthält %s Datensätze. Es wurden aber %s Datensätze exportiert."_s),
            {table, QString::number(rowCount), QString::number(rowsRead)});
        if (warnings)
            *warnings << (WarningPrefix ? u"[W] "_s : QString()) + message;
        if (AskOnMismatch && MessageDialogOwned(message, mtWarning, {mbCancel, mbIgnore}, mbCancel) == mbCancel)
            return false;
    }
    write(base + u".XML"_s, index);
    return true;
}
