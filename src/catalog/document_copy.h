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
// Programs, which need all files of their folder.
bool IsExecutableDocument(const QString &fileName);
// All files that go along with a program, itself among them: below its folder.
QStringList GetProgramFiles(const QString &fileName);
// Whether both are the same, also in the pictures of pages and all files of programs.
bool IsSameDocumentFile(const QString &a, const QString &b);

struct DocumentCopyOptions {
    QString baseUrl = {};   // the address that the catalogue keeps for the document; only one of the server counts
    QString key = {};       // enciphers what is copied
    bool allowPrint = true; // without it, and with a key, PDF documents are protected
    // For a target that other documents share: their files stay as they are, and the document takes only files along
    // that lie in this folder.
    QString importedFolder = {};
    // The files of the target are those of a former edition: see ReplaceChangedFile.
    bool isNewEdition = false;
    // The pool from which a medium is made, and the folders of its catalogue: that of the project file, and those in
    // which people enter something. What links in other documents lead to stays behind. Programs take their folder only
    // when they have one of their own in there.
    QString sharedFolder = {};
    QStringList catalogueFolders = {};
};
// Never raises: false and a message when the document could not be copied. Messages also tell what is missing beside
// it. Documents of the web are not copied.
bool CopyDocumentWithReferences(const QString &source, const QString &target, const DocumentCopyOptions &options,
                                TCVErrorCascade *messages);

// For documents that are enciphered with the key already: they are copied as they are. Raises CVException when a file
// cannot be written. False for the folder of a program.
bool CopyEncryptedDocumentWithReferences(const QString &source, const QString &target, const QString &baseUrl,
                                         const QString &key, TCVErrorCascade *messages);
