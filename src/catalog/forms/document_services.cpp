/*
 * Stores two document server functions in a shared record, through which other code calls them.
 */
#include "catalog/forms/document_services.h"

#include "catalog/document_copy.h"
#include "documents/doc_server.h"

void InstallDocumentServices()
{
    DocumentServices &services = GetDocumentServices();
    services.getServerUrl = BuildDocServerUrl;
    services.purgeServedDocuments = PurgeServedDocuments;
}
