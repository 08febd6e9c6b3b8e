// Reading a file of 200 MB line by line in each encoding, against QTextStream.

#include "base/path_map.h"
#include "base/text_files.h"
#include "compare_with.h"

#include <QTemporaryFile>
#include <QTextStream>

namespace
{
// In bytes, so the encodings with two bytes per character get about half as many lines.
constexpr qint64 FileSize = 200'000'000;

void WriteSample(QFile &file, EncodingKind kind)
{
    QString text;
    for (int i = 0; i < 10'000; ++i)
        text += u"%1;Kegelradgetriebe;Ø %2 mm;Zylinderschraube mit Innensechskant;Stück\r\n"_s.arg(i, 8).arg(i % 97);
    // Encoding an empty text gives just the mark at the start of a file, if the encoding has one.
    // It is cut off the block, or it would turn up again inside the file with each repetition.
    const QByteArray mark = EncodeTextFile({}, kind);
    const QByteArray block = EncodeTextFile(text, kind).mid(mark.size());
    file.write(mark);
    // Writes whole blocks only, so the file ends with a complete line and may exceed FileSize by
    // less than one block.
    while (file.size() < FileSize)
        file.write(block);
    // The reader opens the file by its name and wouldn't see what is still in this object's
    // buffer.
    file.flush();
}

void ReadLines(benchmark::State &state, EncodingKind kind, QStringConverter::Encoding encoding)
{
    QTemporaryFile file;
    if (!file.open())
        return state.SkipWithError("no temporary file");
    WriteSample(file, kind);
    const QString name = PathMap::FromNative(file.fileName());

    CompareWith(
        state,
        [&] {
            TUnicodeFileReader reader(name);
            while (!reader.Eof())
                benchmark::DoNotOptimize(reader.ReadLine());
        },
        [&] {
            // The same open file serves each run, and the run before has left it at its end.
            file.seek(0);
            QTextStream stream(&file);
            stream.setEncoding(encoding);
            while (!stream.atEnd())
                benchmark::DoNotOptimize(stream.readLine());
        });
}
BENCHMARK_CAPTURE(ReadLines, Ansi, ekAnsi, QStringConverter::Latin1)->Iterations(3);
BENCHMARK_CAPTURE(ReadLines, Utf8, ekUtf8Bom, QStringConverter::Utf8)->Iterations(3);
BENCHMARK_CAPTURE(ReadLines, Utf16BigEndian, ekUtf16Be, QStringConverter::Utf16BE)->Iterations(3);
BENCHMARK_CAPTURE(ReadLines, Utf16LittleEndian, ekUtf16Le, QStringConverter::Utf16LE)->Iterations(3);
} // namespace

BENCHMARK_MAIN();
