/*
 * Decodes the parameters of an element from big-endian bytes into numbers and text. All reading
 * passes through Take, which checks what is left and moves the position, so the other methods need
 * no bounds checks of their own. The widths come from the CgmPrecisions that the reader refers to,
 * which must outlive it.
 */
#include "drawings/cgm_parameters.h"

#include "base/translation.h"
#include "base/wide_text.h"

#include <QtEndian>

void ThrowDamagedDrawing()
{
    throw CVException(TranslateText(u"!!Die Datei ist beschädigt."_s));
}

QByteArrayView CgmParameters::Take(qsizetype size)
{
    // Checked before the position moves; a negative size is refused as well.
    if (size < 0 || size > Left())
        ThrowDamagedDrawing();
    return m_data.sliced(std::exchange(m_pos, m_pos + size), size);
}

quint32 CgmParameters::Unsigned(int bits)
{
    quint32 value = 0;
    for (char byte : Take(bits / 8))
        value = value << 8 | uchar(byte);
    return value;
}

qint32 CgmParameters::Signed(int bits)
{
    // Moves the sign bit to the top and shifts back, which fills with the sign: the 8 bits FE
    // become -2. The width must be 8 to 32, as a shift by 32 is undefined.
    return qint32(Unsigned(bits) << (32 - bits)) >> (32 - bits);
}

double CgmParameters::Real(CgmPrecisions::RealForm form)
{
    // Fixed forms are integers divided by the range of their fraction: 00018000 is 1.5. The limit
    // at the end is a negated comparison so that NaN is refused, too.
    double value = 0;
    switch (form) {
    case CgmPrecisions::Float32:
        value = qFromBigEndian<float>(Take(4).data());
        break;
    case CgmPrecisions::Float64:
        value = qFromBigEndian<double>(Take(8).data());
        break;
    case CgmPrecisions::Fixed32:
        value = qFromBigEndian<qint32>(Take(4).data()) / 65536.0;
        break;
    case CgmPrecisions::Fixed64:
        value = double(qFromBigEndian<qint64>(Take(8).data())) / 4294967296.0;
        break;
    }
    // Farther away nothing can be drawn.
    if (!(std::abs(value) < 1e12))
        ThrowDamagedDrawing();
    return value;
}

QByteArray CgmParameters::Bytes()
{
    // A length byte of 255 announces pieces, each with 16 bits in front: the top bit says that
    // another follows, the rest is its length. 8003 with 3 bytes, then 0002 with 2, gives 5 bytes.
    const quint32 size = Unsigned(8);
    if (size < 255)
        return Take(size).toByteArray();
    QByteArray bytes;
    for (quint32 part = 0x8000; part & 0x8000;) {
        part = Unsigned(16);
        bytes += Take(part & 0x7FFF);
    }
    return bytes;
}

QString CgmParameters::Text()
{
    QByteArray text = Bytes();
    // What switches to UTF-8 and back.
    for (const char *escape : {"\x1B%G", "\x1B%/G", "\x1B%/H", "\x1B%/I", "\x1B%@"})
        text.replace(escape, "");
    return text.isValidUtf8() ? QString::fromUtf8(text) : Cp1252ToText(text);
}

int CgmParameters::Precision()
{
    const int bits = Integer();
    if (bits != 8 && bits != 16 && bits != 24 && bits != 32)
        ThrowDamagedDrawing();
    return bits;
}

CgmPrecisions::RealForm CgmParameters::RealPrecision()
{
    const bool isFixed = Enum() == 1;
    const int whole = Integer();
    const int fraction = Integer();
    // Only the sum decides between the short and the long form.
    if (whole + fraction != 32 && whole + fraction != 64)
        ThrowDamagedDrawing();
    const bool isShort = whole + fraction == 32;
    return isFixed   ? isShort ? CgmPrecisions::Fixed32 : CgmPrecisions::Fixed64
           : isShort ? CgmPrecisions::Float32
                     : CgmPrecisions::Float64;
}
