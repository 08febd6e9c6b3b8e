#pragma once

#include "base/exceptions.h"

#include <span>

enum class BlockCipher { Blowfish, Idea };
// Cfb and Ofb feed back whole blocks, Cfb8 single bytes.
enum class CipherMode { Ecb = 0, Cbc = 1, Cfb = 2, Ofb = 3, Cfb8 = 4 };

// The plain algorithms. Ecb takes no IV, every other mode one of 8 bytes; data of Ecb and Cbc are whole blocks of 8
// bytes. Raises CVException when a length does not fit.
QByteArray EncipherBytes(BlockCipher cipher, CipherMode mode, const QByteArray &key, const QByteArray &iv,
                         const QByteArray &data);
QByteArray DecipherBytes(BlockCipher cipher, CipherMode mode, const QByteArray &key, const QByteArray &iv,
                         const QByteArray &data);
QByteArray Sha1Digest(const QByteArray &data);

// Blowfish over streams and texts. A new one has the installation's default key and IV, mode Cbc, and fills the last
// block with zero bytes, which deciphering leaves in place.
class TCrypt
{
public:
    TCrypt();

    void SetCipherMode(CipherMode mode) { m_mode = mode; }
    // The fixed fill byte that SetUsePadChar turns on. Without it each fill byte holds their number, 1 to 8, and
    // deciphering checks and removes them.
    void SetPadChar(char value) { m_padChar = value; }
    void SetUsePadChar(bool value) { m_usePadChar = value; }
    // Data of whole blocks get no further block of fill bytes; then deciphering never removes any.
    void SetNoExtraBlock(bool value) { m_noExtraBlock = value; }
    // The result is as long as the data; for the modes Cfb and Ofb.
    void SetNoPadding(bool value);
    // The key of 20 bytes is in use instead of that of 16.
    void SetUse20ByteKey(bool value) { m_use20ByteKey = value; }

    // Keys and IVs raise CVException when they have another length than the name says, IVs 8 bytes.
    void SetKeyAndIV(const QByteArray &key16, const QByteArray &iv);
    void SetKey20AndIV(const QByteArray &key20, const QByteArray &iv);
    // The IV is the first 8 bytes of the text, filled up with zeros.
    void SetKeyAndIVText(const QByteArray &key16, const QByteArray &ivText);
    void SetKey20AndIVText(const QByteArray &key20, const QByteArray &ivText);
    // Changes the IV only: an 8-byte key is never in use.
    void SetKey8AndIV(const QByteArray &key8, const QByteArray &iv);
    void SetIV(const QByteArray &iv);
    // Back to the installation's default key and IV.
    void ResetKey();

    // Both read the whole source and make the result the content of the destination; empty data stay empty. Deciphering
    // gives false, and no result, when the fill bytes show that the data are damaged or were made with another key.
    void EncryptStream(QIODevice &source, QIODevice &dest) const;
    [[nodiscard]] bool DecryptStream(QIODevice &source, QIODevice &dest) const;

    // Two upper-case hexadecimal digits per byte; wide text as UTF-16 little endian. Deciphering raises CVException
    // where DecryptStream gives false.
    QByteArray EncryptStringToHex(const QByteArray &text) const;
    QByteArray DecryptHexString(const QByteArray &hex) const;
    QString EncryptWideToHex(const QString &text) const;
    QString DecryptHexToWide(const QString &hex) const;

private:
    bool RunStream(QIODevice &source, QIODevice &dest, bool encrypt) const;
    QByteArray RunBytes(const QByteArray &data, bool encrypt) const;

    QByteArray m_key16;
    QByteArray m_key20;
    QByteArray m_iv;
    CipherMode m_mode = CipherMode::Cbc;
    char m_padChar = 0;
    bool m_usePadChar = true;
    bool m_noExtraBlock = false;
    bool m_noPadding = false;
    bool m_use20ByteKey = false;
};

// Fills the buffer from pairs of hexadecimal digits, other characters left out; false when there are too few, with
// zeros in the rest.
bool HexTextToBytes(const QByteArray &hex, std::span<char> buffer);

// For files that belong to another catalogue than the one that is open. While it lives, this thread enciphers with the
// file key that was published in that catalogue's folder, and reads with it too unless it only writes for it.
class CatalogueFileKey
{
public:
    enum Use { ForWriting, ForAll };
    CatalogueFileKey(const QString &nativeFolder, Use use);
    ~CatalogueFileKey();
    Q_DISABLE_COPY_MOVE(CatalogueFileKey)

private:
    const QByteArray m_outerWriteKey;
    const QByteArray m_outerReadKey;
};

// Whole files and streams under the installation's file key. The key text only gives the IV: it changes the first 8
// bytes, the secret is the file key. The result is up to 8 bytes longer than the data. False: the file is missing, or
// the data were not enciphered with this key; the destination is then empty.
void EncryptStreamWithText(QIODevice &source, QIODevice &dest, const QString &keyText);
[[nodiscard]] bool DecryptStreamWithText(QIODevice &source, QIODevice &dest, const QString &keyText);
// Replaces the target and gives it the file time of the source; without a source the target is gone and nothing
// happens.
void EncryptFileToFile(const QString &source, const QString &target, const QString &keyText);
void EncryptFileInPlace(const QString &fileName, const QString &keyText);
[[nodiscard]] bool DecryptFileToStream(const QString &fileName, QIODevice &dest, const QString &keyText);
[[nodiscard]] bool DecryptFileToFile(const QString &source, const QString &target, const QString &keyText);
