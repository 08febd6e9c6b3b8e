/*
 * Builds small Windows programs in memory and reads version entries back from them. Block nests
 * the parts of a version, Version puts the language tables into that tree, and Program adds the
 * headers, the resource directories and a section around it. One test compares entries for the
 * 32-bit and 64-bit header; the other reads cut and altered copies and compares no result, so
 * there it only matters that each call returns.
 */
#include "base/pe_version.h"

#include <QBuffer>
#include <QRandomGenerator>
#include <QtEndian>

#include <gtest/gtest.h>

namespace
{
template <typename Number>
QByteArray Bytes(Number number)
{
    number = qToLittleEndian(number);
    return QByteArray(reinterpret_cast<const char *>(&number), sizeof number);
}

QByteArray Aligned(QByteArray bytes)
{
    return bytes.append((4 - bytes.size() % 4) % 4, '\0');
}

QByteArray Wide(const QString &text)
{
    return QByteArray(reinterpret_cast<const char *>(text.utf16()), (text.size() + 1) * 2);
}

// A block of a version with what lies in it.
QByteArray Block(const QString &key, const QByteArray &value, const QByteArrayList &inner = {})
{
    // The first six bytes are filled in last, because the total length is known only then. Padding
    // goes before the value and before each child, not after the last one. A block without
    // children counts its value in UTF-16 units, so the 14 bytes of Viewer with its ending zero
    // count as 7.
    QByteArray block = Aligned(QByteArray(6, '\0') + Wide(key)) + value;
    for (const QByteArray &child : inner)
        block = Aligned(block) + child;
    const bool isText = inner.isEmpty();
    block.replace(0, 6,
                  Bytes(quint16(block.size())) + Bytes(quint16(isText ? value.size() / 2 : value.size())) +
                      Bytes(quint16(isText)));
    return block;
}

QByteArray Version(const QByteArrayList &tables)
{
    return Block(u"VS_VERSION_INFO"_s, QByteArray(52, 'x'),
                 {Block(u"VarFileInfo"_s, {}, {Block(u"Translation"_s, Bytes(quint32(0x04E40409)))}),
                  Block(u"StringFileInfo"_s, {}, tables)});
}

// Takes 24 bytes: 16 for the head and 8 for its single entry. Three in a row therefore start at 0,
// 24 and 48, and what follows them at 72.
QByteArray Directory(quint32 id, quint32 target)
{
    return QByteArray(14, '\0') + Bytes(quint16(1)) + Bytes(id) + Bytes(target);
}

// A program with one section, which holds the version.
QByteArray Program(const QByteArray &version, bool is64Bit)
{
    // The top bit in inner marks a target that is another directory. The data entry at 72 takes 16
    // bytes, so the version starts at 88. The reader must turn its address 0x3058 into place 512 +
    // 88 = 600 in the file.
    constexpr quint32 inner = 0x80000000, address = 0x3000, offset = 512;
    QByteArray file = "MZ" + QByteArray(58, '\0') + Bytes(quint32(64));
    // The list of data directories starts here within the optional header. Resources are its third
    // entry, 16 bytes on, which the 2 bytes of the magic number and the directories + 14 zeros
    // lead up to.
    const int directories = is64Bit ? 112 : 96;
    QByteArray optional = Bytes(quint16(is64Bit ? 0x20B : 0x10B)) + QByteArray(directories + 14, '\0') +
                          Bytes(quint32(address)) + Bytes(quint32(version.size()));
    file += QByteArray("PE\0\0", 4) + QByteArray(2, '\0') + Bytes(quint16(1)) + QByteArray(12, '\0') +
            Bytes(quint16(optional.size())) + QByteArray(2, '\0') + optional;
    const QByteArray resources = Directory(16, inner | 24) + Directory(1, inner | 48) + Directory(1033, 72) +
                                 Bytes(address + 88) + Bytes(quint32(version.size())) + QByteArray(8, '\0') + version;
    file += ".rsrc" + QByteArray(3, '\0') + Bytes(quint32(resources.size())) + Bytes(address) +
            Bytes(quint32(resources.size())) + Bytes(offset) + QByteArray(16, '\0');
    return file.leftJustified(offset, '\0') + resources;
}

QString Read(QByteArray file, const QString &entry)
{
    QBuffer buffer(&file);
    buffer.open(QIODevice::ReadOnly);
    return ReadPeVersionEntry(buffer, entry);
}

const QByteArray German = Block(u"040704B0"_s, {}, {Block(u"ProductName"_s, Wide(u"Betrachter"_s))});
const QByteArray English =
    Block(u"040904E4"_s, {},
          {Block(u"CompanyName"_s, Wide(u"ACME"_s)), Block(u"FileVersion"_s, Wide(u"4.9.1.0 "_s)),
           Block(u"ProductName"_s, Wide(u"Viewer"_s))});
} // namespace

TEST(PeVersion, IsReadFromTheFirstLanguageThatHasIt)
{
    for (const bool is64Bit : {false, true}) {
        const QByteArray program = Program(Version({German, English}), is64Bit);
        // German comes first but has no FileVersion, so the answer is taken from English, without
        // the space at its end.
        EXPECT_EQ(Read(program, u"FileVersion"_s), u"4.9.1.0"_s);
        EXPECT_EQ(Read(program, u"ProductName"_s), u"Betrachter"_s);
        EXPECT_EQ(Read(program, u"Comments"_s), QString());
    }
}

TEST(PeVersion, NothingInAFileIsTrusted)
{
    const QByteArray program = Program(Version({German, English}), false);
    for (qsizetype size = 0; size < program.size(); ++size)
        Read(program.left(size), u"FileVersion"_s);
    // The fixed seed repeats the same damage in each run, so a failure can be reproduced.
    QRandomGenerator random(1);
    for (int run = 0; run < 5'000; ++run) {
        QByteArray damaged = program;
        for (int i = 0; i < 4; ++i) {
            // Mostly where lengths and places stand.
            const char value = random.bounded(2) ? char(0xFF) : char(random.bounded(256));
            damaged[random.bounded(int(damaged.size()))] = value;
        }
        Read(damaged, u"FileVersion"_s);
    }
}
