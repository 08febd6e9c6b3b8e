#pragma once

#include "base/exceptions.h"

#include <QFile>

#include <memory>

// A memory stream that grows in coarse steps.
class TFastMemoryStream : public QIODevice
{
public:
    explicit TFastMemoryStream(bool largeSteps = false);

    qint64 size() const override { return m_size; }
    bool isSequential() const override { return false; }
    void SetSize(qint64 size);
    qint64 Capacity() const { return m_capacity; }
    void SetCapacity(qint64 capacity);
    void Clear() { SetSize(0); }
    QByteArray Data() const { return QByteArray(m_block, m_size); }
    const char *Memory() const { return m_block; }
    void LoadFromFile(const QString &fileName);
    void SaveToFile(const QString &fileName) const;
    ~TFastMemoryStream() override;

protected:
    qint64 readData(char *data, qint64 maxSize) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    const int m_growthStep;
    char *m_block = nullptr;
    qint64 m_size = 0;
    qint64 m_capacity = 0;
};

// By its stored or native path. Raises EFOpenError.
std::unique_ptr<QFile> OpenFileForReading(const QString &fileName);
// These raise EStreamError where the device only returns less. Reading fills the buffer unless the stream ends before.
qint64 ReadFromStream(QIODevice &stream, char *buffer, qint64 size);
void WriteToStream(QIODevice &stream, const char *data, qint64 size);
// Cuts or extends a file or memory stream, or raises EStreamError; other devices stay as they are.
void SetStreamSize(QIODevice &stream, qint64 size);
