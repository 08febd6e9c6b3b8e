#include "base/pe_version.h"

#include <QtEndian>

namespace
{
constexpr quint32 versionResource = 16;
constexpr quint32 anyEntry = 0xFFFFFFFF;
constexpr quint32 isDirectory = 0x80000000;

// 0 behind the end of the data.
template <typename Number>
Number NumberAt(QByteArrayView data, qsizetype position)
{
    return position >= 0 && position + qsizetype(sizeof(Number)) <= data.size()
               ? qFromLittleEndian<Number>(data.data() + position)
               : 0;
}

// The resources lie in three levels of directories: by type, name and language.
class Resources
{
public:
    explicit Resources(QIODevice &file);

    // The first one of the type.
    QByteArray Read(quint32 type);

private:
    struct Section {
        quint32 address, size, offset;
    };

    QByteArray ReadBytes(qint64 offset, qint64 size);
    qint64 OffsetOf(quint32 address) const; // -1 outside the sections
    quint32 FindEntry(quint32 directory, quint32 id);

    QIODevice &m_file;
    std::vector<Section> m_sections;
    qint64 m_start = -1;
};

Resources::Resources(QIODevice &file) : m_file(file)
{
    constexpr int sectionSize = 40;
    constexpr int largestHeaders = 64 * 1024;
    const quint32 start = NumberAt<quint32>(ReadBytes(0, 64), 60);
    const QByteArray headers = ReadBytes(start, largestHeaders);
    if (!headers.startsWith(QByteArray("PE\0\0", 4)))
        return;
    const int optional = 24;
    const int sections = optional + NumberAt<quint16>(headers, 20);
    for (int i = 0; i < NumberAt<quint16>(headers, 6); ++i) {
        const int section = sections + i * sectionSize;
        m_sections.push_back({NumberAt<quint32>(headers, section + 12), NumberAt<quint32>(headers, section + 16),
                              NumberAt<quint32>(headers, section + 20)});
    }
    const bool is64Bit = NumberAt<quint16>(headers, optional) == 0x20B;
    const quint32 address = NumberAt<quint32>(headers, optional + (is64Bit ? 128 : 112));
    m_start = address ? OffsetOf(address) : -1;
}

// As many as the file has.
QByteArray Resources::ReadBytes(qint64 offset, qint64 size)
{
    return offset >= 0 && offset < m_file.size() && m_file.seek(offset) ? m_file.read(size) : QByteArray();
}

qint64 Resources::OffsetOf(quint32 address) const
{
    for (const Section &section : m_sections) {
        if (address >= section.address && address - section.address < section.size)
            return qint64(section.offset) + (address - section.address);
    }
    return -1;
}

// Where the entry leads, from the start of the resources; 0 when there is none.
quint32 Resources::FindEntry(quint32 directory, quint32 id)
{
    constexpr int headerSize = 16, entrySize = 8;
    const QByteArray header = ReadBytes(m_start + directory, headerSize);
    const int count = NumberAt<quint16>(header, 12) + NumberAt<quint16>(header, 14);
    const QByteArray entries = ReadBytes(m_start + directory + headerSize, count * entrySize);
    for (qsizetype entry = 0; entry + entrySize <= entries.size(); entry += entrySize) {
        if (id == anyEntry || NumberAt<quint32>(entries, entry) == id)
            return NumberAt<quint32>(entries, entry + 4);
    }
    return 0;
}

QByteArray Resources::Read(quint32 type)
{
    constexpr int largestVersion = 64 * 1024; // its length has 16 bits
    if (m_start < 0)
        return {};
    quint32 entry = isDirectory;
    for (const quint32 id : {type, anyEntry, anyEntry}) {
        if (!(entry & isDirectory))
            return {};
        entry = FindEntry(entry & ~isDirectory, id);
    }
    if (!entry || entry & isDirectory)
        return {};
    const QByteArray place = ReadBytes(m_start + entry, 8);
    return ReadBytes(OffsetOf(NumberAt<quint32>(place, 0)), qMin<qint64>(NumberAt<quint32>(place, 4), largestVersion));
}

// A version is a tree of blocks: its strings lie in tables, one for each language. A block has its length, that of its
// value, a type, its key, the value and the blocks inside; each begins at a multiple of 4 bytes.
class VersionBlocks
{
public:
    explicit VersionBlocks(const QByteArray &data) : m_data(data) {}

    // The first text of that key so many levels below the blocks from begin to end.
    QString Find(const QString &key, int depth, qsizetype begin, qsizetype end) const
    {
        constexpr int headSize = 6;
        for (qsizetype next; begin + headSize < end; begin = next) {
            const int length = NumberAt<quint16>(m_data, begin);
            if (length <= headSize)
                break;
            const qsizetype blockEnd = qMin(begin + length, end);
            next = Aligned(blockEnd);
            const QString ownKey = TextAt(begin + headSize, blockEnd);
            const qsizetype value = Aligned(begin + headSize + (ownKey.size() + 1) * 2);
            QString text;
            if (depth > 0)
                text = Find(key, depth - 1, Aligned(value + NumberAt<quint16>(m_data, begin + 2)), blockEnd);
            else if (ownKey == key)
                text = TextAt(value, blockEnd).trimmed();
            if (!text.isEmpty())
                return text;
        }
        return {};
    }

private:
    static qsizetype Aligned(qsizetype position) { return (position + 3) & ~qsizetype(3); }

    QString TextAt(qsizetype position, qsizetype end) const
    {
        QString text;
        for (; position + 2 <= end; position += 2) {
            const auto unit = NumberAt<quint16>(m_data, position);
            if (!unit)
                break;
            text += QChar(unit);
        }
        return text;
    }

    const QByteArray &m_data;
};
} // namespace

QString ReadPeVersionEntry(QIODevice &file, const QString &entry)
{
    constexpr int stringDepth = 3;
    const QByteArray version = Resources(file).Read(versionResource);
    return VersionBlocks(version).Find(entry, stringDepth, 0, version.size());
}
