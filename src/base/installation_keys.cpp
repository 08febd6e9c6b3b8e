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
} keys[] = {{"DefaultKey", 16}, {"DefaultIV", 8},     {"FileKey", 16},    {"ValueKey", 16},
            {"ValueIV", 8},     {"ValueKeyText", 83}, {"PdfOwnerKey", 16}};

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

QByteArray InstallationKeys::Get(Key key)
{
    const QByteArray name = keys[key].name;
    if (!m_values.contains(name))
        Load();
    if (!m_values.contains(name)) {
        QByteArray value(Length(key), Qt::Uninitialized);
        for (char &byte : value)
            byte = char(QRandomGenerator::system()->generate());
        Store(key, value, false);
    }
    return m_values[name];
}

void InstallationKeys::Set(Key key, const QByteArray &value)
{
    if (value.size() != Length(key))
        throw CVException(u"%1: %2 Bytes"_s.arg(QLatin1String(keys[key].name)).arg(Length(key)));
    Store(key, value, true);
}

// The file has one "Name=hexadecimal digits" a line. Names that are not known here are kept.
void InstallationKeys::Load()
{
    m_values.clear();
    if (!QFile::exists(m_fileName))
        return;
    for (const QByteArray &line : OpenFileForReading(m_fileName)->readAll().split('\n')) {
        const qsizetype separator = line.indexOf('=');
        if (separator > 0)
            m_values[line.left(separator)] = QByteArray::fromHex(line.mid(separator + 1));
    }
    // A damaged key must not be replaced by a new one: what it has enciphered would be lost for good.
    for (const auto &[name, length] : keys) {
        if (m_values.contains(name) && m_values[name].size() != length)
            throw CVException(WideFormatText(TranslateWideText(u"!!Datei %s ist beschädigt"_s), {m_fileName}));
    }
}

// With replace false a value that another program has stored meanwhile stays.
void InstallationKeys::Store(Key key, const QByteArray &value, bool replace)
{
    QDir().mkpath(QFileInfo(m_fileName).path());
    const auto lock = LockWithTimeOut(m_fileName, FileLock::Exclusive, false);
    QFile(m_fileName).open(QIODevice::NewOnly | QIODevice::WriteOnly, QFile::ReadOwner | QFile::WriteOwner);
    Load();
    const QByteArray name = keys[key].name;
    if (!replace && m_values.contains(name))
        return;
    m_values[name] = value;
    QByteArray content;
    for (auto it = m_values.cbegin(); it != m_values.cend(); ++it)
        content += it.key() + '=' + it.value().toHex() + '\n';
    ReplaceAtomically(m_fileName, content);
}
