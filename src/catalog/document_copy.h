#pragma once

#include "base/error_cascade.h"

// Copies documents with all that they need: a page has its pictures and style sheets, a program its whole folder.

// What the folders above know of documents; filled at start.
struct DocumentServices {
    // The address under which this computer serves a file, and its end.
    std::function<QString(const QString &fileName, const QString &key)> getServerUrl;
    std::function<void()> purgeServedDocuments;
};
DocumentServices &GetDocumentServices();

// Pages that are shown and read through the document server.
bool IsServedDocument(const QString &fileName);

struct DocumentCopyOptions {
    QString baseUrl = {};   // the address that the catalogue keeps for the document; only one of the server counts
    QString key = {};       // enciphers what is copied
    bool allowPrint = true; // without it, and with a key, PDF documents are protected
    // For a target that other documents share: their files stay as they are, and the document takes only files along
    // that lie in this folder.
    QString importedFolder = {};
};
// Never raises: false and a message when the document could not be copied. Messages also tell what is missing beside
// it. Documents of the web are not copied.
bool CopyDocumentWithReferences(const QString &source, const QString &target, const DocumentCopyOptions &options,
                                TCVErrorCascade *messages);

// For documents that are enciphered with the key already: they are copied as they are. Raises CVException when a file
// cannot be written. False for the folder of a program.
bool CopyEncryptedDocumentWithReferences(const QString &source, const QString &target, const QString &baseUrl,
                                         const QString &key, TCVErrorCascade *messages);
