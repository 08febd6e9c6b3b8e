/*
 * Keeps a growable memory block behind the QIODevice interface and adds helpers that turn failed
 * transfers into exceptions. QIODevice holds the position, which readData and writeData ask for,
 * while SetCapacity alone allocates the block and keeps m_size at or below m_capacity. Writing
 * grows the block in steps; loading sizes it first and then fills it.
 */
#include "base/streams.h"

#include "base/file_system.h"
#include "base/shared_file.h"
#include "base/translation.h"

#include <cstring>

TFastMemoryStream::TFastMemoryStream(bool largeSteps) : m_growthStep(largeSteps ? 32768 : 8192)
{
    open(QIODevice::ReadWrite | QIODevice::Unbuffered);
}

TFastMemoryStream::~TFastMemoryStream()
{
    free(m_block);
}

void TFastMemoryStream::SetCapacity(qint64 capacity)
{
    // Rounds up to a whole step, which the mask can do because both steps are powers of two: with
    // 8192, 10000 becomes 16384. A capacity equal to the current size stays exact, so the block
    // can be trimmed to its contents.
    if (capacity > 0 && capacity != m_size)
        capacity = (capacity + m_growthStep - 1) & ~qint64(m_growthStep - 1);
    if (capacity == m_capacity)
        return;
    if (capacity == 0) {
        free(m_block);
        m_block = nullptr;
    } else {
        // Kept in a separate pointer: when realloc fails, the old block is still valid and m_block
        // must go on owning it.
        void *block = realloc(m_block, size_t(capacity));
        if (!block)
            throw EStreamError(
                TextForThisThread(u"!!Expandieren des Speicher-Stream wegen Speichermangel nicht möglich"_s));
        m_block = static_cast<char *>(block);
    }
    m_capacity = capacity;
    m_size = std::min(m_size, m_capacity);
}

void TFastMemoryStream::SetSize(qint64 size)
{
    SetCapacity(size);
    if (size > m_size)
        memset(m_block + m_size, 0, size_t(size - m_size));
    m_size = size;
    if (pos() > m_size)
        seek(m_size);
}

qint64 TFastMemoryStream::readData(char *data, qint64 maxSize)
{
    // Behind the end the difference is negative, and clamp makes that a read of 0 bytes.
    const qint64 count = std::clamp<qint64>(m_size - pos(), 0, maxSize);
    if (count > 0)
        memcpy(data, m_block + pos(), size_t(count));
    return count;
}

qint64 TFastMemoryStream::writeData(const char *data, qint64 size)
{
    if (size <= 0)
        return 0;
    const qint64 end = pos() + size;
    if (end > m_capacity)
        SetCapacity(end);
    // A seek behind the end leaves a gap of undefined bytes: with size 10, position 20 and 5 bytes
    // to write, bytes 10 to 19 are cleared and the size becomes 25.
    if (pos() > m_size)
        memset(m_block + m_size, 0, size_t(pos() - m_size));
    memcpy(m_block + pos(), data, size_t(size));
    m_size = std::max(m_size, end);
    return size;
}

void TFastMemoryStream::LoadFromFile(const QString &fileName)
{
    const std::unique_ptr<QFile> file = OpenFileForReading(fileName);
    SetSize(file->size());
    if (file->read(m_block, m_size) != m_size)
        throw EReadError(*file);
    seek(0);
}

void TFastMemoryStream::SaveToFile(const QString &fileName) const
{
    ReplaceAtomically(fileName, QByteArray::fromRawData(m_block, m_size));
}

std::unique_ptr<QFile> OpenFileForReading(const QString &fileName)
{
    auto file = std::make_unique<QFile>();
    OpenToRead(*file, fileName);
    return file;
}

qint64 ReadFromStream(QIODevice &stream, char *buffer, qint64 size)
{
    qint64 done = 0;
    while (done < size) {
        const qint64 count = stream.read(buffer + done, size - done);
        if (count < 0)
            throw EReadError(stream);
        // Nothing more to read ends the loop without an error, so the caller has to compare the
        // result with size.
        if (count == 0)
            break;
        done += count;
    }
    return done;
}

void WriteToStream(QIODevice &stream, const char *data, qint64 size)
{
    if (stream.write(data, size) != size)
        throw EWriteError(stream);
}

void SetStreamSize(QIODevice &stream, qint64 size)
{
    // The class has no Q_OBJECT macro, so qobject_cast cannot recognise it.
    if (auto *memory = dynamic_cast<TFastMemoryStream *>(&stream))
        memory->SetSize(size);
    else if (auto *buffer = qobject_cast<QBuffer *>(&stream))
        buffer->buffer().resize(size);
    else if (auto *file = qobject_cast<QFileDevice *>(&stream); file && !file->resize(size))
        throw EWriteError(stream);
}
