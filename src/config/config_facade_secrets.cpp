#include "config/config_facade.h"

#include "base/base64.h"
#include "base/ciphers.h"
#include "base/installation_keys.h"
#include "base/path_map.h"
#include "base/paths.h"

// Secret values stand in the configuration as enciphered text; the attribute "Version" of their key names the method: 0
// is the older one, which only knows the characters of Windows-1252, 1 the newer.

namespace
{
const QString versionAttribute = u"Version"_s;
// Readers skip these bytes; they keep equal values from beginning with equal text.
const QByteArray valuePrefix = "~catalogue~secret~value~";

// Catalogues that are open at the same time, such as one and the medium that is made of it, can have different ones.
InstallationKeys GetKeys(TVakConfig &config)
{
    return InstallationKeys::OfCatalogue(PathMap::ToNative(UniExtractFileDir(config.GetMainConfigFile())));
}

QByteArray OldKey(InstallationKeys keys)
{
    return Sha1Digest(keys.Get(InstallationKeys::ValueKeyText)).left(16);
}

// The feedback register starts as a block of ones, enciphered once.
QByteArray OldRegister(const QByteArray &key)
{
    return EncipherBytes(BlockCipher::Idea, CipherMode::Ecb, key, {}, QByteArray(8, '\xFF'));
}

TCrypt NewCrypt(InstallationKeys keys)
{
    TCrypt crypt;
    crypt.SetKeyAndIV(keys.Get(InstallationKeys::ValueKey), keys.Get(InstallationKeys::ValueIV));
    crypt.SetCipherMode(CipherMode::Cfb);
    crypt.SetNoPadding(true);
    crypt.SetNoExtraBlock(true);
    return crypt;
}

[[noreturn]] void RaiseUnknownVersion()
{
    throw CVException(u"Unknown Version-ID for Encryption"_s);
}

QString Decipher(const InstallationKeys &keys, const QString &stored, int version)
{
    if (version == 1)
        return NewCrypt(keys).DecryptHexToWide(stored);
    const QByteArray cipherKey = OldKey(keys);
    const QByteArray plain = DecipherBytes(BlockCipher::Idea, CipherMode::Cfb8, cipherKey, OldRegister(cipherKey),
                                           DecodeBase64(TextToCp1252(stored)));
    return Cp1252ToText(plain.mid(valuePrefix.size()));
}
} // namespace

QString TVakConfig::ReadEncryptedString(const QString &key, const QString &defaultValue)
{
    const int version = ReadIntegerAttribute(key, versionAttribute, 0);
    if (version != 0 && version != 1)
        RaiseUnknownVersion();
    const QString stored = ReadString(key, defaultValue);
    return version == 0 && stored == defaultValue ? defaultValue : Decipher(GetKeys(*this), stored, version);
}

void TVakConfig::WriteEncryptedString(const QString &key, const QString &value, int version)
{
    if (version == -1)
        version = GetDataBaseVersion() >= 4.2 ? 1 : 0;
    if (version != 0 && version != 1)
        RaiseUnknownVersion();
    QString stored;
    if (version == 1) {
        stored = NewCrypt(GetKeys(*this)).EncryptWideToHex(value);
    } else {
        const QByteArray cipherKey = OldKey(GetKeys(*this));
        stored = Cp1252ToText(EncodeBase64(EncipherBytes(BlockCipher::Idea, CipherMode::Cfb8, cipherKey,
                                                         OldRegister(cipherKey), valuePrefix + TextToCp1252(value))));
    }
    // A value without its version could not be read.
    ConfigCache bracket(*this);
    WriteString(key, stored);
    WriteIntegerAttribute(key, versionAttribute, version);
    bracket.Finish();
}

void TVakConfig::RewriteSecretsOf(TVakConfig &source)
{
    const InstallationKeys keys = GetKeys(source);
    for (const QString &key : ReadSubKeysRecursive({})) {
        const QString version = ReadAttribute(key, versionAttribute);
        if (version == "0"_L1 || version == "1"_L1)
            WriteEncryptedString(key, Decipher(keys, ReadString(key), version.toInt()), version.toInt());
    }
}
