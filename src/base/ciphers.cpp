/*
 * Enciphers and deciphers bytes, streams, hexadecimal texts and files with libgcrypt. Texts and
 * files end in TCrypt::RunStream, which cuts the data into chunks, handles the fill bytes and
 * passes each chunk to one CipherEngine; EncipherBytes and DecipherBytes use the engine directly
 * and fill nothing up. The file functions build a fresh TCrypt per call, whose key comes from two
 * variables of the thread that CatalogueFileKey sets for its lifetime, or from the installation
 * when they are empty.
 */
#include "base/ciphers.h"

#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/shared_file.h"
#include "base/translation.h"

#include <gcrypt.h>

static constexpr int blockSize = 8;

// One cipher with its key and IV; data go through it in one direction.
class CipherEngine
{
public:
    CipherEngine(BlockCipher cipher, CipherMode mode, const QByteArray &key, const QByteArray &iv)
    {
        // Once in the process, whoever is first.
        if (!gcry_control(GCRYCTL_INITIALIZATION_FINISHED_P)) {
            // libgcrypt wants the version check before any other use; it also sets up the
            // library's inner state. The finished flag comes last, as it makes the test above skip
            // all this from then on.
            gcry_check_version(nullptr);
            gcry_control(GCRYCTL_DISABLE_SECMEM, 0);
            gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0);
        }
        // Indexed by the value of CipherMode, so the order must follow that enumeration.
        static constexpr int modes[] = {GCRY_CIPHER_MODE_ECB, GCRY_CIPHER_MODE_CBC, GCRY_CIPHER_MODE_CFB,
                                        GCRY_CIPHER_MODE_OFB, GCRY_CIPHER_MODE_CFB8};
        const bool blowfish = cipher == BlockCipher::Blowfish;
        // Only the Blowfish key is measured here; a wrong length for Idea comes back as an error
        // of gcry_cipher_setkey.
        if (blowfish && (key.isEmpty() || key.size() > 56))
            throw CVException(u"Blowfish: Key must be between 1 and 56 bytes"_s);
        if (mode != CipherMode::Ecb && iv.size() != blockSize)
            throw CVException(u"Blowfish: IV not set"_s);
        gcry_cipher_hd_t handle = nullptr;
        Check(gcry_cipher_open(&handle, blowfish ? GCRY_CIPHER_BLOWFISH : GCRY_CIPHER_IDEA, modes[int(mode)], 0));
        // Owned from here on, so the handle is closed when one of the next steps throws.
        m_handle.reset(handle);
        // A weak key is in use like any other: what it has enciphered must stay readable.
        gcry_cipher_ctl(handle, GCRYCTL_SET_ALLOW_WEAK_KEY, nullptr, 1);
        // Even where weak keys are allowed libgcrypt reports them, though the key is set; so this
        // one code is let pass and all others raise.
        const gcry_error_t error = gcry_cipher_setkey(handle, key.constData(), size_t(key.size()));
        if (gcry_err_code(error) != GPG_ERR_WEAK_KEY)
            Check(error);
        if (mode != CipherMode::Ecb)
            Check(gcry_cipher_setiv(handle, iv.constData(), blockSize));
    }

    // Works in place: without an input buffer libgcrypt takes the output buffer as input. The
    // handle keeps the chaining state, so several calls in a row give the same as one call over
    // all the data, as long as each but the last has whole blocks.
    void Run(char *data, qsizetype size, bool encrypt)
    {
        Check(encrypt ? gcry_cipher_encrypt(m_handle.get(), data, size_t(size), nullptr, 0)
                      : gcry_cipher_decrypt(m_handle.get(), data, size_t(size), nullptr, 0));
    }

private:
    static void Check(gcry_error_t error)
    {
        if (error)
            throw CVException(QString::fromUtf8(gcry_strerror(error)));
    }

    std::unique_ptr<gcry_cipher_handle, decltype(&gcry_cipher_close)> m_handle{nullptr, &gcry_cipher_close};
};

QByteArray EncipherBytes(BlockCipher cipher, CipherMode mode, const QByteArray &key, const QByteArray &iv,
                         const QByteArray &data)
{
    // Shares the caller's bytes until data() detaches it, so the engine overwrites a copy of its
    // own.
    QByteArray result = data;
    CipherEngine(cipher, mode, key, iv).Run(result.data(), result.size(), true);
    return result;
}

QByteArray DecipherBytes(BlockCipher cipher, CipherMode mode, const QByteArray &key, const QByteArray &iv,
                         const QByteArray &data)
{
    QByteArray result = data;
    CipherEngine(cipher, mode, key, iv).Run(result.data(), result.size(), false);
    return result;
}

QByteArray Sha1Digest(const QByteArray &data)
{
    QByteArray digest(int(gcry_md_get_algo_dlen(GCRY_MD_SHA1)), Qt::Uninitialized);
    gcry_md_hash_buffer(GCRY_MD_SHA1, digest.data(), data.constData(), size_t(data.size()));
    return digest;
}

TCrypt::TCrypt()
{
    ResetKey();
}

void TCrypt::ResetKey()
{
    m_use20ByteKey = false;
    SetKeyAndIV(InstallationKeys::Instance().Get(InstallationKeys::DefaultKey),
                InstallationKeys::Instance().Get(InstallationKeys::DefaultIV));
}

// Clears the two other fill settings whatever the value is. SetNoPadding(false) therefore leads to
// counted fill bytes, not back to the zeros of a new object; SetUsePadChar and SetNoExtraBlock
// take effect only when called afterwards.
void TCrypt::SetNoPadding(bool value)
{
    m_noPadding = value;
    m_usePadChar = false;
    m_noExtraBlock = false;
}

static const QByteArray &Checked(const QByteArray &key, int length)
{
    if (key.size() != length)
        throw CVException(u"Key must be %1 bytes"_s.arg(length));
    return key;
}

void TCrypt::SetKeyAndIV(const QByteArray &key16, const QByteArray &iv)
{
    m_key16 = Checked(key16, 16);
    SetIV(iv);
}

// Stores the key but does not select it; RunStream keeps to the 16-byte key until
// SetUse20ByteKey(true).
void TCrypt::SetKey20AndIV(const QByteArray &key20, const QByteArray &iv)
{
    m_key20 = Checked(key20, 20);
    SetIV(iv);
}

void TCrypt::SetKeyAndIVText(const QByteArray &key16, const QByteArray &ivText)
{
    SetKeyAndIV(key16, ivText.leftJustified(blockSize, '\0', true));
}

void TCrypt::SetKey20AndIVText(const QByteArray &key20, const QByteArray &ivText)
{
    SetKey20AndIV(key20, ivText.leftJustified(blockSize, '\0', true));
}

void TCrypt::SetKey8AndIV(const QByteArray & /*key8*/, const QByteArray &iv)
{
    SetIV(iv);
}

void TCrypt::SetIV(const QByteArray &iv)
{
    m_iv = Checked(iv, blockSize);
}

// Removes counted fill bytes; false when the end of the data cannot have been made by them.
static bool RemoveFillBytes(QByteArray &data)
{
    // The data are at least one whole block here. The last byte tells how many to remove, and all
    // of those must hold the same number: an end of 05 03 03 03 loses three bytes, an end of 03 02
    // 03 is refused.
    const int count = data.back();
    if (count < 1 || count > blockSize || !data.endsWith(QByteArray(count, char(count))))
        return false;
    data.chop(count);
    return true;
}

// Reads one chunk ahead, because only the last one is filled up or stripped and a full chunk does
// not show whether more follows. False can come only from deciphering. An empty source skips the
// loop and leaves an empty destination.
bool TCrypt::RunStream(QIODevice &source, QIODevice &dest, bool encrypt) const
{
    // Must stay a multiple of the block size: chunks before the last go to the engine without
    // filling.
    constexpr qsizetype chunkSize = 65536;
    const auto readChunk = [&source] {
        QByteArray chunk(chunkSize, Qt::Uninitialized);
        chunk.truncate(ReadFromStream(source, chunk.data(), chunkSize));
        return chunk;
    };
    CipherEngine engine(BlockCipher::Blowfish, m_mode, m_use20ByteKey ? m_key20 : m_key16, m_iv);
    source.seek(0);
    dest.seek(0);
    bool valid = true;
    QByteArray chunk = readChunk();
    while (!chunk.isEmpty()) {
        const QByteArray next = chunk.size() == chunkSize ? readChunk() : QByteArray();
        const qsizetype size = chunk.size();
        if (next.isEmpty()) {
            // Bytes missing to a whole block: 13 bytes give 3, 16 give 0.
            int fill = int(-size & (blockSize - 1));
            // Enciphered data with fill bytes are whole blocks; any other length means damage.
            if (!encrypt && !m_noPadding && fill > 0) {
                valid = false;
                break;
            }
            // Counted fill bytes need at least one to be there, else the last data byte would be
            // read as the count. So 16 bytes become 24; a fixed fill character gets the extra
            // block too.
            if (encrypt && !m_noPadding && !m_noExtraBlock && fill == 0)
                fill = blockSize;
            chunk.append(fill, m_noPadding ? '\0' : m_usePadChar ? m_padChar : char(fill));
        }
        engine.Run(chunk.data(), chunk.size(), encrypt);
        // The zeros only completed the last block for the engine; 13 bytes went through as 16 and
        // are written as 13.
        if (m_noPadding)
            chunk.truncate(size);
        else if (!encrypt && next.isEmpty() && !m_usePadChar && !m_noExtraBlock)
            valid = RemoveFillBytes(chunk);
        WriteToStream(dest, chunk.constData(), chunk.size());
        chunk = next;
    }
    // Cuts off what a longer old content leaves behind. After a failure it also drops the chunks
    // already written, since damage shows only at the end.
    SetStreamSize(dest, valid ? dest.pos() : 0);
    return valid;
}

void TCrypt::EncryptStream(QIODevice &source, QIODevice &dest) const
{
    RunStream(source, dest, true);
}

bool TCrypt::DecryptStream(QIODevice &source, QIODevice &dest) const
{
    return RunStream(source, dest, false);
}

QByteArray TCrypt::RunBytes(const QByteArray &data, bool encrypt) const
{
    QBuffer source;
    source.setData(data);
    source.open(QIODevice::ReadOnly);
    QBuffer dest;
    dest.open(QIODevice::WriteOnly);
    if (!RunStream(source, dest, encrypt))
        throw CVException(
            TranslateWideText(u"!!Die Daten sind beschädigt oder wurden mit einem anderen Schlüssel verschlüsselt"_s));
    return dest.data();
}

QByteArray TCrypt::EncryptStringToHex(const QByteArray &text) const
{
    return BytesToHex(RunBytes(text, true));
}

QByteArray TCrypt::DecryptHexString(const QByteArray &hex) const
{
    return RunBytes(HexToBytes(hex), false);
}

QString TCrypt::EncryptWideToHex(const QString &text) const
{
    // The bytes are borrowed, not copied; the text outlives the call that reads them.
    const auto *bytes = reinterpret_cast<const char *>(text.utf16());
    return QString::fromLatin1(EncryptStringToHex(QByteArray::fromRawData(bytes, text.size() * 2)));
}

QString TCrypt::DecryptHexToWide(const QString &hex) const
{
    const QByteArray bytes = DecryptHexString(hex.toLatin1());
    // Fill bytes that deciphering leaves in place become null characters: with the settings of a
    // new TCrypt, "AB" has 4 bytes, is filled up to 8 and comes back as 4 characters.
    return QString(reinterpret_cast<const QChar *>(bytes.constData()), bytes.size() / 2);
}

bool HexTextToBytes(const QByteArray &hex, std::span<char> buffer)
{
    QByteArray digits;
    for (char ch : hex) {
        if (isxdigit(uchar(ch)))
            digits += ch;
    }
    // An odd last digit is dropped and surplus bytes are ignored: "1A-2B-3" for a buffer of 4
    // gives 1A 2B 00 00 and false, for a buffer of 2 it gives true.
    const QByteArray bytes = QByteArray::fromHex(digits.left(digits.size() & ~1)).left(qsizetype(buffer.size()));
    std::ranges::fill(buffer, '\0');
    std::ranges::copy(bytes, buffer.begin());
    return bytes.size() == qsizetype(buffer.size());
}

// Of a catalogue that is worked for; empty: the installation's.
static thread_local QByteArray fileWriteKey;
// Kept apart from the write key, so that a thread can write for another catalogue and still read
// with the key it had.
static thread_local QByteArray fileReadKey;

// Remembers the keys in force so that scopes can be nested; they must end in reverse order and on
// the thread that began them. If the lookup of the key throws, nothing has changed yet.
CatalogueFileKey::CatalogueFileKey(const QString &nativeFolder, Use use)
    : m_outerWriteKey(fileWriteKey), m_outerReadKey(fileReadKey)
{
    fileWriteKey = InstallationKeys::OfCatalogue(nativeFolder).Get(InstallationKeys::FileKey);
    if (use == ForAll)
        fileReadKey = fileWriteKey;
}

CatalogueFileKey::~CatalogueFileKey()
{
    fileWriteKey = m_outerWriteKey;
    fileReadKey = m_outerReadKey;
}

static TCrypt FileCipher(const QByteArray &catalogueKey, const QString &keyText)
{
    TCrypt crypt;
    // Switches to counted fill bytes, which give back the exact length and let deciphering notice
    // a wrong key.
    crypt.SetUsePadChar(false);
    crypt.SetKeyAndIVText(catalogueKey.isEmpty() ? InstallationKeys::Instance().Get(InstallationKeys::FileKey)
                                                 : catalogueKey,
                          TextToAnsi(keyText));
    return crypt;
}

void EncryptStreamWithText(QIODevice &source, QIODevice &dest, const QString &keyText)
{
    FileCipher(fileWriteKey, keyText).EncryptStream(source, dest);
}

bool DecryptStreamWithText(QIODevice &source, QIODevice &dest, const QString &keyText)
{
    return FileCipher(fileReadKey, keyText).DecryptStream(source, dest);
}

void EncryptFileToFile(const QString &source, const QString &target, const QString &keyText)
{
    UniDeleteFile(target);
    // A target that is still there could not be deleted; it is then left alone.
    if (!IsExistingFile(source) || IsExistingFile(target))
        return;
    const std::unique_ptr<QFile> file = OpenFileForReading(source);
    ReplaceAtomically(target, [&](QIODevice &dest) { EncryptStreamWithText(*file, dest, keyText); });
    // Last, because the replacement has a file time of its own.
    SetFileAgeByName(target, QueryFileAge(source));
}

void EncryptFileInPlace(const QString &fileName, const QString &keyText)
{
    if (!IsExistingFile(fileName))
        return;
    const std::unique_ptr<QFile> file = OpenFileForReading(fileName);
    ReplaceAtomically(fileName, [&](QIODevice &dest) { EncryptStreamWithText(*file, dest, keyText); });
}

bool DecryptFileToStream(const QString &fileName, QIODevice &dest, const QString &keyText)
{
    // The opened file is a temporary that lives to the end of the whole expression, thus through
    // the deciphering.
    return IsExistingFile(fileName) && DecryptStreamWithText(*OpenFileForReading(fileName), dest, keyText);
}

bool DecryptFileToFile(const QString &source, const QString &target, const QString &keyText)
{
    UniDeleteFile(target);
    if (!IsExistingFile(source) || IsExistingFile(target))
        return false;
    bool valid = false;
    try {
        ReplaceAtomically(target, [&](QIODevice &dest) { valid = DecryptFileToStream(source, dest, keyText); });
    } catch (const std::exception &) {
        return false;
    }
    // A false result inside the call does not stop ReplaceAtomically, so an emptied target has to
    // be removed here.
    if (!valid)
        UniDeleteFile(target);
    return valid;
}
