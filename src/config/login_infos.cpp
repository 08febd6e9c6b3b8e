#include "config/login_infos.h"

#include "base/ciphers.h"

#include <QRandomGenerator>

namespace
{
constexpr int keyBytes = 16;
constexpr int ivBytes = 8;

QString GetSection(const QString &databaseType)
{
    return "DATABASE\\"_L1 + databaseType + "\\LoginInfo\\"_L1;
}

TCrypt CryptWith(const QByteArray &keyAndIV)
{
    TCrypt crypt;
    crypt.SetKeyAndIV(keyAndIV.left(keyBytes), keyAndIV.mid(keyBytes));
    crypt.SetCipherMode(CipherMode::Cfb);
    crypt.SetNoPadding(true);
    return crypt;
}

QByteArray MakeKeyAndIV()
{
    QByteArray bytes(keyBytes + ivBytes, Qt::Uninitialized);
    for (char &byte : bytes)
        byte = char(QRandomGenerator::system()->generate());
    return bytes;
}
} // namespace

bool ReadLoginInfos(TVakConfig &config, const QString &databaseType, QString &user, QString &password,
                    bool &useNTSecurity)
{
    const QString section = GetSection(databaseType);
    if (!config.ReadBool(section + "Auto"_L1, false))
        return false;
    user = config.ReadString(section + "User"_L1);
    const QByteArray keyAndIV = QByteArray::fromHex(config.ReadString(section + "Key"_L1).toLatin1());
    // Older ones are enciphered with the keys of whoever entered them.
    password = keyAndIV.isEmpty() ? config.ReadEncryptedString(section + "Password"_L1)
                                  : CryptWith(keyAndIV).DecryptHexToWide(config.ReadString(section + "Password"_L1));
    useNTSecurity = config.ReadBool(section + "UseNTSecurity"_L1, false);
    return true;
}

void WriteLoginInfos(TVakConfig &config, const QString &databaseType, bool automatic, const QString &user,
                     const QString &password, bool useNTSecurity)
{
    const QString section = GetSection(databaseType);
    ConfigCache settings(config);
    config.WriteBool(section + "Auto"_L1, automatic);
    // An older password says how it was enciphered.
    for (const auto name : {"User"_L1, "Key"_L1, "Password"_L1, "UseNTSecurity"_L1})
        config.DeleteKey(section + name);
    if (automatic) {
        const QByteArray keyAndIV = MakeKeyAndIV();
        config.WriteString(section + "User"_L1, user);
        config.WriteString(section + "Key"_L1, QString::fromLatin1(keyAndIV.toHex()));
        config.WriteString(section + "Password"_L1, CryptWith(keyAndIV).EncryptWideToHex(password));
        config.WriteBool(section + "UseNTSecurity"_L1, useNTSecurity);
    }
    settings.Finish();
}
