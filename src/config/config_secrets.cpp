#include "config/config_facade.h"

#include "base/base64.h"
#include "base/ciphers.h"
#include "base/installation_keys.h"

// Secret values stand in the configuration as enciphered text; the attribute "Version" of their key names the method: 0
// is the older one, which only knows the characters of Windows-1252, 1 the newer.

namespace
{
const QString versionAttribute = u"Version"_s;
// Readers skip these bytes; they keep equal values from beginning with equal text.
const QByteArray valuePrefix = "~catalogue~secret~value~";

QByteArray OldKey()
{
    return Sha1Digest(InstallationKeys::Instance().Get(InstallationKeys::ValueKeyText)).left(16);
}

// The feedback register starts as a block of ones, enciphered once.
QByteArray OldRegister(const QByteArray &key)
{
    return EncipherBytes(BlockCipher::Idea, CipherMode::Ecb, key, {}, QByteArray(8, '\xFF'));
}

TCrypt NewCrypt()
{
    TCrypt crypt;
    crypt.SetKeyAndIV(InstallationKeys::Instance().Get(InstallationKeys::ValueKey),
                      InstallationKeys::Instance().Get(InstallationKeys::ValueIV));
    crypt.SetCipherMode(CipherMode::Cfb);
    crypt.SetNoPadding(true);
    crypt.SetNoExtraBlock(true);
    return crypt;
}

[[noreturn]] void RaiseUnknownVersion()
{
    throw CVException(u"Unknown Version-ID for Encryption"_s);
}
} // namespace

QString TVakConfig::ReadEncryptedString(const QString &key, const QString &defaultValue)
{
    const int version = ReadIntegerAttribute(key, versionAttribute, 0);
    if (version != 0 && version != 1)
        RaiseUnknownVersion();
    const QString stored = ReadString(key, defaultValue);
    if (version == 1)
        return NewCrypt().DecryptHexToWide(stored);
    if (stored == defaultValue)
        return defaultValue;
    const QByteArray cipherKey = OldKey();
    const QByteArray plain = DecipherBytes(BlockCipher::Idea, CipherMode::Cfb8, cipherKey, OldRegister(cipherKey),
                                           DecodeBase64(TextToCp1252(stored)));
    return Cp1252ToText(plain.mid(valuePrefix.size()));
}

void TVakConfig::WriteEncryptedString(const QString &key, const QString &value, int version)
{
    if (version == -1)
        version = GetDataBaseVersion() >= 4.2 ? 1 : 0;
    if (version != 0 && version != 1)
        RaiseUnknownVersion();
    QString stored;
    if (version == 1) {
        stored = NewCrypt().EncryptWideToHex(value);
    } else {
        const QByteArray cipherKey = OldKey();
        stored = Cp1252ToText(EncodeBase64(EncipherBytes(BlockCipher::Idea, CipherMode::Cfb8, cipherKey,
                                                         OldRegister(cipherKey), valuePrefix + TextToCp1252(value))));
    }
    // A value without its version could not be read.
    ConfigCache bracket(*this);
    WriteString(key, stored);
    WriteIntegerAttribute(key, versionAttribute, version);
    bracket.Finish();
}
