/*
 * Hands out the bytes with which an installation enciphers, stored by name as hexadecimal text.
 * Get asks the published values of a catalogue first, then its own in memory, then its own file,
 * and makes a random value only when these lack the name. Store rewrites that file under a lock,
 * so several programs can share it. SetFolder and SetCatalogueFolder replace the content of the
 * one shared instance.
 */
#include "base/installation_keys.h"

#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <QRandomGenerator>

// Stored names and lengths, in the order of Key.
static constexpr struct {
    const char *name;
    int length;
} keys[] = {{"DefaultKey", 16}, {"DefaultIV", 8}, {"FileKey", 16}, {"PdfOwnerKey", 16}};

static const QString publishedName = u"/catalogue.keys"_s; // beside its configuration

// The files have one key a line.
static QByteArray FormatLine(const QByteArray &name, const QByteArray &value)
{
    return name + '=' + value.toHex() + '\n';
}

int InstallationKeys::Length(Key key)
{
    return keys[key].length;
}

InstallationKeys::InstallationKeys(const QString &nativeFolder) : m_fileName(nativeFolder + "/installation.keys"_L1) {}

InstallationKeys &InstallationKeys::Instance()
{
    static InstallationKeys instance(PathMap::DataFolder());
    return instance;
}

void InstallationKeys::SetFolder(const QString &nativeFolder)
{
    Instance() = InstallationKeys(nativeFolder);
}

InstallationKeys InstallationKeys::OfCatalogue(const QString &nativeFolder)
{
    // A copy, so Instance() stays as it is. A folder without a published file leaves the copy with
    // no published values.
    InstallationKeys keys = Instance();
    keys.m_published = ReadFile(GetPublishedFile(nativeFolder));
    return keys;
}

void InstallationKeys::SetCatalogueFolder(const QString &nativeFolder)
{
    Instance() = OfCatalogue(nativeFolder);
}

QString InstallationKeys::GetPublishedFile(const QString &nativeFolder)
{
    return nativeFolder + publishedName;
}

void InstallationKeys::Publish(const QString &nativeFolder, const QByteArray &fileKey)
{
    QByteArray content = FormatLine(keys[FileKey].name, fileKey);
    for (const Key key : {DefaultKey, DefaultIV})
        content += FormatLine(keys[key].name, Get(key));
    ReplaceAtomically(GetPublishedFile(nativeFolder), content);
}

QByteArray InstallationKeys::Get(Key key)
{
    const QByteArray name = keys[key].name;
    if (m_published.contains(name))
        return m_published[name];
    // A missing name makes the file be read again: another program, or a copy from OfCatalogue,
    // may have stored it meanwhile.
    if (!m_values.contains(name))
        m_values = ReadFile(m_fileName);
    if (!m_values.contains(name)) {
        QByteArray value(Length(key), Qt::Uninitialized);
        for (char &byte : value)
            byte = char(QRandomGenerator::system()->generate());
        Store(key, value, false);
    }
    // Store may have kept another program's value, so the local one must not be returned.
    return m_values[name];
}

void InstallationKeys::Set(Key key, const QByteArray &value)
{
    if (value.size() != Length(key))
        throw CVException(u"%1: %2 Bytes"_s.arg(QLatin1String(keys[key].name)).arg(Length(key)));
    Store(key, value, true);
}

InstallationKeys::Values InstallationKeys::ReadFile(const QString &fileName)
{
    Values values;
    if (!QFile::exists(fileName))
        return values;
    for (const QByteArray &line : OpenFileForReading(fileName)->readAll().split('\n')) {
        const qsizetype separator = line.indexOf('=');
        // Skips the empty piece after the last newline, where indexOf gives -1.
        if (separator > 0)
            values[line.left(separator)] = QByteArray::fromHex(line.mid(separator + 1));
    }
    // A damaged key must not be replaced by a new one: what it has enciphered would be lost for good.
    for (const auto &[name, length] : keys) {
        // fromHex skips what is no digit, so the length tells of the loss: 30 digits instead of 32
        // give 15 bytes, not 16.
        if (values.contains(name) && values[name].size() != length)
            throw CVException(WideFormatText(TranslateWideText(u"!!Datei %s ist beschädigt"_s), {fileName}));
    }
    return values;
}

// With replace false a value that another program has stored meanwhile stays.
void InstallationKeys::Store(Key key, const QByteArray &value, bool replace)
{
    QDir().mkpath(QFileInfo(m_fileName).path());
    const auto lock = LockWithTimeOut(m_fileName, FileLock::Exclusive, false);
    // Creates the file for its owner alone. Where it exists, NewOnly makes open fail and the file
    // stays untouched.
    QFile(m_fileName).open(QIODevice::NewOnly | QIODevice::WriteOnly, QFile::ReadOwner | QFile::WriteOwner);
    // Read under the lock, else the rewriting below would drop what others have stored since the
    // last read.
    m_values = ReadFile(m_fileName);
    const QByteArray name = keys[key].name;
    if (!replace && m_values.contains(name))
        return;
    m_values[name] = value;
    QByteArray content;
    for (auto it = m_values.cbegin(); it != m_values.cend(); ++it)
        content += FormatLine(it.key(), it.value());
    ReplaceAtomically(m_fileName, content);
}
