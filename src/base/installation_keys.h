#pragma once

#include "base/exceptions.h"

#include <QMap>

// The keys and IVs with which an installation enciphers its files, in a file that only its owner can read. Each is made
// at random when it is first needed. Files can be exchanged only between installations that share them, so a published
// catalogue has the keys that its viewers need in its folder.
class InstallationKeys
{
public:
    enum Key {
        DefaultKey,  // 16 bytes: TCrypt
        DefaultIV,   // 8 bytes
        FileKey,     // 16 bytes: files and streams
        PdfOwnerKey, // 16 bytes: the owner's password of protected PDF documents
    };
    static int Length(Key key);

    // Of this installation.
    static InstallationKeys &Instance();
    // Where the file of this installation lies; set before the first use. Native path.
    static void SetFolder(const QString &nativeFolder);
    // For what belongs to the catalogue in that folder: where it was published with keys, they go before the own ones.
    // Native path.
    static InstallationKeys OfCatalogue(const QString &nativeFolder);
    // The catalogue that is open: its keys become those of Instance().
    static void SetCatalogueFolder(const QString &nativeFolder);
    // Writes what viewers need into the folder of a catalogue, for everybody who can read that: the key of its files,
    // and the default ones. Raises EFCreateError or EStreamError.
    void Publish(const QString &nativeFolder, const QByteArray &fileKey);
    // The file that Publish writes.
    static QString GetPublishedFile(const QString &nativeFolder);

    explicit InstallationKeys(const QString &nativeFolder);
    // Raises CVException when the file is damaged, or when a missing key cannot be stored.
    QByteArray Get(Key key);
    // Raises CVException when the length is wrong. What the old key enciphered can no longer be read.
    void Set(Key key, const QByteArray &value);

private:
    using Values = QMap<QByteArray, QByteArray>;

    static Values ReadFile(const QString &fileName);
    void Store(Key key, const QByteArray &value, bool replace);

    QString m_fileName;
    Values m_values;
    Values m_published; // with the catalogue that is open
};
