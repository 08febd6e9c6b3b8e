#include "drawings/worker_request.h"

#include "base/string_lists.h"
#include "base/wide_text.h"

#include <QtEndian>

namespace
{
constexpr qsizetype MaxTextLength = 1000;
constexpr qsizetype ParamsSize = 20002;

// Where the fields begin, in bytes. The first four bytes are left to callers with a window that gets the answer.
enum Field {
    VersionsField = 4,
    FileNameField = 2006,
    CommandField = 4008,
    AttributeGroupField = 4012, // or the name of the picture
    AttributeNameField = 6014,  // or its width and height
    KeyExpressionField = 8016,
    KeyExpressionGroupField = 10018,
    LevelField = 10022,
    ResultFileField = 10026,
    ParamsField = 12028,
    AllLevelsField = 32030,
};

class BlockWriter
{
public:
    void Text(Field field, const QString &text)
    {
        m_fits &= text.size() <= MaxTextLength;
        if (m_fits)
            Copy(field, text.utf16(), text.size());
    }
    void Number(qsizetype position, qint32 value) { qToLittleEndian(value, m_block.data() + position); }
    void Params(const TMapStrToStr &params)
    {
        const std::unique_ptr<char16_t, decltype(&FreeWideChars)> list(MapToNullBasedStringW(params), FreeWideChars);
        const char16_t *end = list.get();
        while (!NextNullBasedItem(end).isNull()) {
        }
        const qsizetype length = end - list.get();
        m_fits &= (length + 1) * 2 <= ParamsSize;
        if (m_fits)
            Copy(ParamsField, list.get(), length);
    }
    QByteArray Result() const { return m_fits ? m_block : QByteArray(); }

private:
    template <typename Char>
    void Copy(Field field, const Char *text, qsizetype length)
    {
        qToLittleEndian<char16_t>(text, length, m_block.data() + field);
    }

    QByteArray m_block = QByteArray(WorkerRequest::BlockSize, '\0');
    bool m_fits = true;
};

QString ReadText(const QByteArray &block, qsizetype position, qsizetype maxLength = MaxTextLength)
{
    QString text(maxLength, Qt::Uninitialized);
    qFromLittleEndian<char16_t>(block.constData() + position, maxLength, text.data());
    return text;
}

QString ReadFieldText(const QByteArray &block, Field field)
{
    const QString text = ReadText(block, field);
    return text.first(qMax(qsizetype(0), (text + QChar()).indexOf(QChar())));
}

qint32 ReadNumber(const QByteArray &block, qsizetype position)
{
    return qFromLittleEndian<qint32>(block.constData() + position);
}
} // namespace

QByteArray WorkerRequest::ToBlock() const
{
    BlockWriter block;
    block.Text(VersionsField, viewerVersions);
    block.Text(FileNameField, fileName);
    block.Number(CommandField, command);
    if (command == Picture) {
        block.Text(AttributeGroupField, outFile);
        block.Number(AttributeNameField, size.width());
        block.Number(AttributeNameField + 4, size.height());
        return block.Result();
    }
    block.Text(AttributeGroupField, linkSource.AttributeGroup);
    block.Text(AttributeNameField, linkSource.AttributeName);
    block.Text(KeyExpressionField, linkSource.KeyExpression);
    block.Number(KeyExpressionGroupField, linkSource.KeyExpressionGroup);
    block.Number(LevelField, linkSource.Level);
    block.Text(ResultFileField, resultFile);
    block.Params(params);
    block.Number(AllLevelsField, linkSource.AllLevels);
    return block.Result();
}

WorkerRequest WorkerRequest::FromBlock(const QByteArray &block)
{
    WorkerRequest request;
    request.command = Command(ReadNumber(block, CommandField));
    request.viewerVersions = ReadFieldText(block, VersionsField);
    request.fileName = ReadFieldText(block, FileNameField);
    if (request.command == Picture) {
        request.outFile = ReadFieldText(block, AttributeGroupField);
        request.size = {ReadNumber(block, AttributeNameField), ReadNumber(block, AttributeNameField + 4)};
        return request;
    }
    request.linkSource = {.AttributeGroup = ReadFieldText(block, AttributeGroupField),
                          .AttributeName = ReadFieldText(block, AttributeNameField),
                          .KeyExpression = ReadFieldText(block, KeyExpressionField),
                          .KeyExpressionGroup = ReadNumber(block, KeyExpressionGroupField),
                          .Level = ReadNumber(block, LevelField),
                          .AllLevels = ReadNumber(block, AllLevelsField) != 0};
    request.resultFile = ReadFieldText(block, ResultFileField);
    const QString params = ReadText(block, ParamsField, ParamsSize / 2);
    const QStringList items = NullBasedStringWToWideStrings(reinterpret_cast<const char16_t *>(params.utf16()));
    for (qsizetype i = 0; i + 1 < items.size(); i += 2)
        request.params.SetValue(items[i], items[i + 1]);
    return request;
}
