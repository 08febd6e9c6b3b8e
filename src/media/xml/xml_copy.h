#pragma once

#include "media/copy/catalogue_copy.h"
#include "media/xml/xml_export.h"

// The target of a copy that becomes an update. Its documents lie in the folder "Doku" of the export.
class TVakCopyToXML : public IVakDbCopy
{
public:
    // The source also describes the tables; it must live as long.
    TVakCopyToXML(TVakDbsBase &source, const XmlExportOptions &options) : m_source(source), m_options(options) {}

    TVakConfig &GetConfig() override { return m_source.GetConfig(); }
    bool CreateDatabase() override;
    void Close() override;
    void RollbackTransaction() override { m_export.reset(); }
    bool StoresBlobsInRecord() const override { return true; }
    void InsertRecord(const QString &table, const TVakRecord &record) override { m_export->WriteRecord(table, record); }
    QString GetPdfPath() override { return m_options.folder + u"\\Doku"_s; }
    QString GetDatabaseDirectory() override { return m_options.folder; }

private:
    TVakDbsBase &m_source;
    const XmlExportOptions m_options;
    std::optional<TCVExpXmlObject> m_export; // while a run writes
};
