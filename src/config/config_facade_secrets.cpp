#include "config/config_facade.h"

#include "base/base64.h"
#include "base/ciphers.h"

#include <QRandomGenerator>

// Secret values stand in the configuration as enciphered text; the attribute "Version" of their key names the method: 0
// is the older one, which only knows the characters of Windows-1252, 1 the newer. The attribute "Key" holds the key of
// the value itself, so whoever may read the configuration can use its passwords: all authors of a catalogue, and the
// viewers of those that a medium gets.

namespace
{
const QString versionAttribute = u"Version"_s;
const QString keyAttribute = u"Key"_s;
constexpr int keyBytes = 16; // behind them stands the IV
constexpr int ivBytes = 8;
// Readers skip these bytes; they keep equal values from beginning with equal text.
const QByteArray valuePrefix = "~catalogue~secret~value~";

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
} // namespace

QString TVakConfig::ReadEncryptedString(const QString &key, const QString &defaultValue)
{
    const int version = ReadIntegerAttribute(key, versionAttribute, 0);
    CheckVersion(version);
    const QString stored = ReadString(key, defaultValue);
    const QByteArray cipherKey = QByteArray::fromHex(ReadAttribute(key, keyAttribute).toLatin1());
    if (cipherKey.size() != keyBytes + ivBytes)
        return defaultValue;
    if (version == 1)
        return NewCrypt(cipherKey).DecryptHexToWide(stored);
    const QByteArray oldKey = cipherKey.left(keyBytes);
    const QByteArray plain = DecipherBytes(BlockCipher::Idea, CipherMode::Cfb8, oldKey, OldRegister(oldKey),
                                           DecodeBase64(TextToCp1252(stored)));
    return Cp1252ToText(plain.mid(valuePrefix.size()));
}

void TVakConfig::WriteEncryptedString(const QString &key, const QString &value, int version)
{
    if (version == -1)
        version = GetDataBaseVersion() >= 4.2 ? 1 : 0;
    CheckVersion(version);
    const QByteArray cipherKey = MakeKey();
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
    WriteAttribute(key, keyAttribute, QString::fromLatin1(cipherKey.toHex()));
    bracket.Finish();
}
