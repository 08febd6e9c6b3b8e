#pragma once

#include "base/error_cascade.h"

// Copies documents with all that they need: a page has its pictures and style sheets, a program its whole folder.

// Finds out what a document refers to.
class DocumentParser
{
public:
    virtual ~DocumentParser() = default;

    virtual void Parse(const QString &fileOrUrl) = 0;
    // Those below the source folder, to the same places below the target; with a key they are enciphered. What is
    // missing is told in Errors.
    virtual void CopyReferencedFiles(const QString &sourceFolder, const QString &targetFolder, const QString &key) = 0;

    QStringList References; // full paths or addresses
    QStringList Errors;
};

// What the folders above know of documents; filled at start. Without them documents are copied alone.
struct DocumentServices {
    // Null for documents that refer to nothing. Gets the extension without its ".".
    std::function<std::unique_ptr<DocumentParser>(const QString &extension)> makeParser;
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
};
// Never raises: false and a message when the document could not be copied. Messages also tell what is missing beside
// it. Documents of the web are not copied.
bool CopyDocumentWithReferences(const QString &source, const QString &target, const DocumentCopyOptions &options,
                                TCVErrorCascade *messages);

// For documents that are enciphered with the key already: they are copied as they are. Raises CVException when a file
// cannot be written. False for the folder of a program.
bool CopyEncryptedDocumentWithReferences(const QString &source, const QString &target, const QString &baseUrl,
                                         const QString &key, TCVErrorCascade *messages);
