/*
 * Tests the block ciphers against fixed results, then what is built on them: encrypted files,
 * texts as hexadecimal digits and the store of installation keys. The fixture points that store to
 * a temporary folder, so the tests can change and damage keys freely. The file tests depend on the
 * stored FileKey as well as on the text given as key.
 */
#include "base/ciphers.h"
#include "base/installation_keys.h"
#include "base/streams.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
// Works with keys of its own.
class Ciphers : public testing::Test
{
protected:
    // dir is built before this body runs, though it is declared below, and it outlives the body of
    // the destructor. The store is thus never left pointing to a deleted folder.
    Ciphers() { InstallationKeys::SetFolder(dir.Native(u"keys"_s)); }
    ~Ciphers() override { InstallationKeys::SetFolder(PathMap::DataFolder()); }

    const StoredTempDir dir;
};

QByteArray Hex(const char *digits)
{
    return QByteArray::fromHex(digits);
}

TEST_F(Ciphers, GivePublishedResults)
{
    // 28 characters and the closing zero make 29 bytes. CBC needs whole blocks of 8, so its case
    // fills them up to 32, while CFB and OFB return 29 bytes.
    const QByteArray phrase("7654321 Now is the time for ", 29);
    const QByteArray phraseKey = Hex("0123456789ABCDEFF0E1D2C3B4A59687");
    const QByteArray phraseIV = Hex("FEDCBA9876543210");
    const struct {
        BlockCipher cipher;
        CipherMode mode;
        QByteArray key, iv, data, result;
    } cases[] = {
        {BlockCipher::Blowfish, CipherMode::Ecb, Hex("F0"), {}, Hex("FEDCBA9876543210"), Hex("F9AD597C49DB005E")},
        {BlockCipher::Blowfish, CipherMode::Cbc, phraseKey, phraseIV, phrase.leftJustified(32, '\0'),
         Hex("6B77B4D63006DEE605B156E27403979358DEB9E7154616D959F1652BD5FF92CC")},
        {BlockCipher::Blowfish, CipherMode::Cfb, phraseKey, phraseIV, phrase,
         Hex("E73214A2822139CAF26ECF6D2EB9E76E3DA3DE04D1517200519D57A6C3")},
        {BlockCipher::Blowfish, CipherMode::Ofb, phraseKey, phraseIV, phrase,
         Hex("E73214A2822139CA62B343CC5B65587310DD908D0C241B2263C2CF80DA")},
        {BlockCipher::Idea,
         CipherMode::Ecb,
         Hex("00010002000300040005000600070008"),
         {},
         Hex("0000000100020003"),
         Hex("11FBED2B01986DE5")},
    };
    for (const auto &[cipher, mode, key, iv, data, result] : cases) {
        EXPECT_EQ(EncipherBytes(cipher, mode, key, iv, data).toHex(), result.toHex());
        EXPECT_EQ(DecipherBytes(cipher, mode, key, iv, result), data);
    }
    // One byte at a time: the register starts as the IV and takes in each cipher byte.
    const QByteArray key(16, 'k');
    // Encrypting the IV alone gives the block whose first byte CFB8 combines with "a" by XOR.
    const QByteArray first = EncipherBytes(BlockCipher::Idea, CipherMode::Ecb, key, {}, QByteArray(8, '\xFF'));
    EXPECT_EQ(EncipherBytes(BlockCipher::Idea, CipherMode::Cfb8, key, QByteArray(8, '\xFF'), "ab")[0],
              char('a' ^ first[0]));
    EXPECT_EQ(Sha1Digest("abc").toHex(), "a9993e364706816aba3e25717850c26c9cd0d89d");
    // Key lengths outside the range of Blowfish: none at all, and one byte more than its 56.
    EXPECT_THROW(EncipherBytes(BlockCipher::Blowfish, CipherMode::Ecb, {}, {}, phrase), CVException);
    EXPECT_THROW(EncipherBytes(BlockCipher::Blowfish, CipherMode::Ecb, QByteArray(57, 'k'), {}, phrase), CVException);
}

TEST_F(Ciphers, FilesComeBackWhole)
{
    // Encrypted files grow to the next multiple of 8 above their size, so a full last block gets
    // another one: 8 and 9 both become 16. Empty files stay empty.
    const struct {
        int size, encryptedSize;
    } cases[] = {{0, 0}, {8, 16}, {9, 16}, {65535, 65536}, {65536, 65544}, {200001, 200008}};
    for (const auto &[size, encryptedSize] : cases) {
        QByteArray content(size, '\0');
        std::iota(content.begin(), content.end(), '\0');
        const QString plain = dir.Write(u"plain"_s, content);
        const QString secret = dir.Path(u"secret"_s);
        EncryptFileToFile(plain, secret, u"Schlüsseltext"_s);
        EXPECT_EQ(dir.Read(u"secret"_s).size(), encryptedSize);
        // Left out for size 0, because empty content is found in anything.
        EXPECT_TRUE(size == 0 || !dir.Read(u"secret"_s).contains(content.left(8)));

        TFastMemoryStream stream;
        // Decrypting has to replace this, not append to it.
        stream.write("left from before");
        // The shorter key equals the first eight characters of the longer one.
        EXPECT_TRUE(DecryptFileToStream(secret, stream, u"Schlüsse"_s)) << "only 8 bytes count";
        EXPECT_EQ(stream.Data(), content);
        EncryptFileInPlace(plain, u"Schlüsseltext"_s);
        // Equal bytes show that encrypting in place gives the same result as encrypting into
        // another file, with nothing random in it.
        EXPECT_EQ(dir.Read(u"plain"_s), dir.Read(u"secret"_s));
    }
}

TEST_F(Ciphers, WrongKeyAndDamageAreNoticed)
{
    const QString plain = dir.Write(u"plain"_s, QByteArray(100, 'x'));
    const QString secret = dir.Path(u"secret"_s);
    const QString target = dir.Write(u"target"_s, "old");
    InstallationKeys::Instance().Set(InstallationKeys::FileKey, QByteArray(16, 'j'));
    EncryptFileToFile(plain, secret, u"a"_s);
    const QByteArray content = dir.Read(u"secret"_s);
    // 100 bytes become 104 when encrypted; without the last 3 the size is no multiple of 8.
    dir.Write(u"cut"_s, content.chopped(3));

    EXPECT_FALSE(DecryptFileToFile(dir.Path(u"cut"_s), target, u"a"_s));
    // A failed decryption removes the target, even though it existed before.
    EXPECT_FALSE(QFile::exists(dir.Native(u"target"_s)));
    InstallationKeys::Instance().Set(InstallationKeys::FileKey, QByteArray(16, 'k'));
    TFastMemoryStream stream;
    EXPECT_FALSE(DecryptFileToStream(secret, stream, u"a"_s));
    // The text key is the same, so the changed FileKey alone causes the failure, and no partial
    // data stays in the stream.
    EXPECT_EQ(stream.size(), 0);
    EXPECT_FALSE(DecryptFileToStream(u"Z:\\no\\such\\file"_s, stream, u"a"_s));
}

TEST_F(Ciphers, TextsAsHexadecimalDigits)
{
    TCrypt standard;
    EXPECT_EQ(standard.EncryptStringToHex({}), "");
    // Two characters are 4 bytes and get filled up to a block of 8, so two zero characters come
    // back with them.
    EXPECT_EQ(standard.DecryptHexToWide(standard.EncryptWideToHex(u"Öl"_s)), QString(u"Öl\0\0"_s));

    TCrypt values;
    values.SetKeyAndIV(QByteArray(16, 'k'), QByteArray(8, 'i'));
    values.SetCipherMode(CipherMode::Cfb);
    values.SetNoPadding(true);
    values.SetNoExtraBlock(true);
    for (const QString &text : {u""_s, u"a"_s, u"Größe"_s, QString(40000, u'x')}) {
        const QString hex = values.EncryptWideToHex(text);
        // Without padding each character takes 2 bytes, or 4 digits: 5 characters give 20.
        EXPECT_EQ(hex.size(), text.size() * 4);
        EXPECT_EQ(values.DecryptHexToWide(hex), text);
    }

    char bytes[2];
    // Separators are skipped, and both cases of the digits are accepted.
    EXPECT_TRUE(HexTextToBytes("0a-0B", bytes));
    EXPECT_EQ(QByteArray(bytes, 2), Hex("0A0B"));
    EXPECT_FALSE(HexTextToBytes("FF1", bytes));
    // The odd digit is dropped and the rest of the buffer cleared: it held 0A 0B before.
    EXPECT_EQ(QByteArray(bytes, 2), Hex("FF00"));
}

TEST_F(Ciphers, KeysBelongToTheInstallation)
{
    // The folder has no keys yet, so asking for one creates and stores it.
    const QByteArray key = InstallationKeys::Instance().Get(InstallationKeys::FileKey);
    EXPECT_EQ(key.size(), 16);
    const QString file = dir.Native(u"keys/installation.keys"_s);
    // Only the owner may read or write the key file.
    EXPECT_FALSE(QFile::permissions(file) &
                 (QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther | QFile::WriteOther));

    // Another program, or the next start.
    InstallationKeys again(dir.Native(u"keys"_s));
    EXPECT_EQ(again.Get(InstallationKeys::FileKey), key);
    InstallationKeys other(dir.Native(u"medium"_s));
    EXPECT_NE(other.Get(InstallationKeys::FileKey), key);
    // Set also writes the file, so the new instance in the next check reads this key from the
    // folder.
    other.Set(InstallationKeys::FileKey, key);
    EXPECT_EQ(InstallationKeys(dir.Native(u"medium"_s)).Get(InstallationKeys::FileKey), key);
    EXPECT_THROW(other.Set(InstallationKeys::FileKey, "short"), CVException);

    // A damaged key is not replaced by a new one.
    dir.Write(u"keys/installation.keys"_s, "FileKey=0102\n");
    // 0102 is only 2 of the 16 bytes. Replacing it would make files encrypted with the former key
    // unreadable, so Get fails and leaves the file as it is.
    EXPECT_THROW(InstallationKeys(dir.Native(u"keys"_s)).Get(InstallationKeys::FileKey), CVException);
    EXPECT_EQ(dir.Read(u"keys/installation.keys"_s), "FileKey=0102\n");
}
} // namespace
