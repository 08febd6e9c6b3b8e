/*
 * Creates the XML export when a copy begins and finishes it on closing; after a rollback Close
 * does nothing.
 */
#include "media/xml/xml_copy.h"

bool TVakCopyToXML::CreateDatabase()
{
    m_export.emplace(m_source, m_options);
    return true;
}

void TVakCopyToXML::Close()
{
    if (!m_export)
        return;
    m_export->Finish();
    m_export.reset();
}
