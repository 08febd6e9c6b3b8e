#pragma once

#include <QString>

// Documents for browsers: a web server on this computer alone, with a thread of its own. It starts with the first
// address that is asked for and ends with the program. It gives out only what lies in the folders named here, also to
// pages that guess addresses, but no databases, and deciphers documents on their way. Programs of other users get
// nothing.

// The address under which a browser gets a document, with all that lies in and below its folder, so that its pictures
// and links work. The key is that of EncryptFileToFile, empty for a plain file; files without one of their own get the
// first key that was given. An address of the web comes back as it is. Raises CVException when no port is free.
QString BuildDocServerUrl(const QString &fileName, const QString &key = {});

// To be called when a catalogue is opened, for the folder of its documents. Pages that lie in it get all of it, but
// where everybody has files of his own, as in /tmp, only what everybody may read. In a viewer, which names the folder
// of the project file, it must not be one where the reader has his own files: beside or above the project file, and
// elsewhere in his home. Pages of other catalogues get nothing of this one.
void ServeDocumentFolder(const QString &folder, const QString &projectFolder = {});
// Whether browsers get nothing else from where a document lies. A plain one shows its pictures when it is opened as a
// file.
bool IsServedAlone(const QString &fileName);

// Removes the deciphered copies, when the documents that were opened are no longer needed.
void PurgeServedDocuments();
