#include "config/config_facade.h"

#include "base/base64.h"
#include "base/ciphers.h"
#include "base/installation_keys.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "base/user_interaction.h"

#include <QRandomGenerator>
#include <QSet>

// Secret values stand in the configuration as enciphered text; the attribute "Version" of their key names the method: 0
// is the older one, which only knows the characters of Windows-1252, 1 the newer. The attribute "Key" holds the key of
// the value itself, so that all authors of a catalogue can use its passwords. Published catalogues have one for all
// values, in a file beside them, as older viewers need it. Older values without either have that of the installation
// where they were entered.

namespace
{
const QString versionAttribute = u"Version"_s;
const QString keyAttribute = u"Key"_s;
constexpr int keyBytes = 16; // behind them stands the IV
constexpr int ivBytes = 8;
// It keeps equal values from beginning with equal text, and shows whether the key was the right one.
const QByteArray valuePrefix = "~catalogue~secret~value~";

QString GetNativeFolder(TVakConfig &config)
{
    return PathMap::ToNative(UniExtractFileDir(config.GetMainConfigFile()));
}

bool IsPublished(TVakConfig &config)
{
    return QFile::exists(InstallationKeys::GetPublishedFile(GetNativeFolder(config)));
}

// That of the published catalogue or, without one, of this installation. Catalogues that are open at the same time,
// such as one and the medium that is made of it, can have different ones.
QByteArray GetCommonKey(TVakConfig &config, int version)
{
    InstallationKeys keys = InstallationKeys::OfCatalogue(GetNativeFolder(config));
    return version == 0 ? Sha1Digest(keys.Get(InstallationKeys::ValueKeyText))
                        : keys.Get(InstallationKeys::ValueKey) + keys.Get(InstallationKeys::ValueIV);
}

// Behind the key stands the digest of the stored text: older programs change that and leave the attribute.
QByteArray GetOwnKey(TVakConfig &config, const QString &key)
{
    const QByteArray bytes = QByteArray::fromHex(config.ReadAttribute(key, keyAttribute).toLatin1());
    return bytes.endsWith(Sha1Digest(config.ReadString(key).toLatin1())) ? bytes.left(keyBytes + ivBytes)
                                                                         : QByteArray();
}

QByteArray MakeKey()
{
    QByteArray bytes(keyBytes + ivBytes, Qt::Uninitialized);
    for (char &byte : bytes)
        byte = char(QRandomGenerator::system()->generate());
    return bytes;
}

// The feedback register starts as a block of ones, enciphered once.
QByteArray OldRegister(const QByteArray &key)
{
    return EncipherBytes(BlockCipher::Idea, CipherMode::Ecb, key, {}, QByteArray(8, '\xFF'));
}

TCrypt NewCrypt(const QByteArray &key)
{
    TCrypt crypt;
    crypt.SetKeyAndIV(key.left(keyBytes), key.mid(keyBytes));
    crypt.SetCipherMode(CipherMode::Cfb);
    crypt.SetNoPadding(true);
    crypt.SetNoExtraBlock(true);
    return crypt;
}

void CheckVersion(int version)
{
    if (version != 0 && version != 1)
        throw CVException(u"Unknown Version-ID for Encryption"_s);
}

// People type passwords in one script, if not in Latin letters. Another key makes letters of all scripts of them.
bool IsTyped(const QString &text)
{
    constexpr QChar lastLatin = u'\u02ff';
    QSet<uchar> scripts;
    for (const QChar ch : text) {
        if (ch > lastLatin)
            scripts.insert(ch.row());
    }
    return scripts.size() <= 1;
}

// The value, which may have been copied as it stood in the source; nothing when its key is not here.
std::optional<QString> Decipher(TVakConfig &config, const QString &key, TVakConfig &source)
{
    const int version = config.ReadIntegerAttribute(key, versionAttribute, 0);
    const QString stored = config.ReadString(key);
    const QByteArray ownKey = GetOwnKey(config, key);
    const QByteArray cipherKey = ownKey.isEmpty() ? GetCommonKey(source, version) : ownKey;
    if (version == 1) {
        const QString value = NewCrypt(cipherKey).DecryptHexToWide(stored);
        return !ownKey.isEmpty() || IsPublished(source) || IsTyped(value) ? std::optional(value) : std::nullopt;
    }
    const QByteArray oldKey = cipherKey.left(keyBytes);
    const QByteArray plain = DecipherBytes(BlockCipher::Idea, CipherMode::Cfb8, oldKey, OldRegister(oldKey),
                                           DecodeBase64(TextToCp1252(stored)));
    return plain.startsWith(valuePrefix) ? std::optional(Cp1252ToText(plain.mid(valuePrefix.size()))) : std::nullopt;
}

QString GetUnreadableText(const QString &key)
{
    return TranslateText(
               u"!!Ein Passwort dieses Katalogs hat jemand anders oder auf einem anderen Computer eingegeben. "
               "Es fehlt hier, bis der Katalog dort noch einmal zum Bearbeiten geöffnet wird, oder bis Sie "
               "es neu eingeben:"_s) +
           u' ' + key;
}
} // namespace

QString TVakConfig::ReadEncryptedString(const QString &key, const QString &defaultValue)
{
    const int version = ReadIntegerAttribute(key, versionAttribute, 0);
    CheckVersion(version);
    if (version == 0 && ReadString(key, defaultValue) == defaultValue)
        return defaultValue;
    if (const std::optional<QString> value = Decipher(*this, key, *this))
        return *value;
    static QSet<QString> told; // forms read them again and again
    if (const QString place = GetMainConfigFile() + key; !told.contains(place)) {
        told << place;
        ShowErrorMessage(GetUnreadableText(key));
    }
    return defaultValue;
}

void TVakConfig::WriteEncryptedString(const QString &key, const QString &value, int version)
{
    if (version == -1)
        version = GetDataBaseVersion() >= 4.2 ? 1 : 0;
    CheckVersion(version);
    const bool isPublished = IsPublished(*this);
    QByteArray cipherKey = isPublished ? GetCommonKey(*this, version) : GetOwnKey(*this, key);
    if (cipherKey.isEmpty())
        cipherKey = MakeKey();
    QString stored;
    if (version == 1) {
        stored = NewCrypt(cipherKey).EncryptWideToHex(value);
    } else {
        const QByteArray oldKey = cipherKey.left(keyBytes);
        stored = Cp1252ToText(EncodeBase64(EncipherBytes(BlockCipher::Idea, CipherMode::Cfb8, oldKey,
                                                         OldRegister(oldKey), valuePrefix + TextToCp1252(value))));
    }
    // A value without its version and key could not be read.
    ConfigCache bracket(*this);
    WriteString(key, stored);
    WriteIntegerAttribute(key, versionAttribute, version);
    if (isPublished)
        DeleteAttribute(key, keyAttribute);
    else
        WriteAttribute(key, keyAttribute, QString::fromLatin1((cipherKey + Sha1Digest(stored.toLatin1())).toHex()));
    bracket.Finish();
}

void TVakConfig::RewriteSecretsOf(TVakConfig &source)
{
    ConfigCache bracket(*this);
    for (const QString &key : ReadSubKeysRecursive({})) {
        const QString version = ReadAttribute(key, versionAttribute);
        if (version != "0"_L1 && version != "1"_L1)
            continue;
        if (const std::optional<QString> value = Decipher(*this, key, source))
            WriteEncryptedString(key, *value, version.toInt());
        else if (&source != this)
            throw CVException(GetUnreadableText(key)); // whoever gets the copy would be locked out
    }
    bracket.Finish();
}
