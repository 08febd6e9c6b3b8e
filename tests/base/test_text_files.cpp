/*
 * Writes small files in several encodings and has the reader and writer find out the encoding, the
 * lines and the positions by themselves. EncodeTextFile makes the input from one text, so the same
 * lines are expected whatever the encoding. Further tests append to existing files, strip UTF-8
 * marks, recognize XML and copy changed files. Each test with files has a StoredTempDir of its
 * own, where a.txt is simply overwritten from case to case.
 */
#include "base/text_files.h"

#include "base/wide_text.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

static QStringList ReadLines(TUnicodeFileReader &reader)
{
    QStringList lines;
    while (!reader.Eof())
        lines << reader.ReadLine();
    return lines;
}

TEST(TextFiles, ReadsLinesOfEveryEncoding)
{
    // The third line takes 600000 bytes in UTF-8, two for each letter, so long lines and divided
    // letters are tried too. The last line has no line end and must still count.
    const QStringList lines{"Größe", "", QString(300'000, u'ü'), "a€", "end"};
    const QString text = lines.join("\r\n");
    const StoredTempDir dir;
    for (const auto kind : {ekAnsi, ekUtf8, ekUtf8Bom, ekUtf16Be, ekUtf16Le}) {
        // UTF-8 without a mark cannot be known from the start of the file, so the second argument
        // announces it for this kind alone.
        TUnicodeFileReader reader(dir.Write("a.txt", EncodeTextFile(text, kind)), kind == ekUtf8);
        EXPECT_EQ(ReadLines(reader), lines) << kind;
        EXPECT_EQ(reader.LineCount(), 5);
        // Reading past the end gives an empty line and no exception.
        EXPECT_EQ(reader.ReadLine(), "");
    }
}

TEST(TextFiles, DropsCrAndZeroAnywhere)
{
    const StoredTempDir dir;
    // The length is given because the text contains a zero. A CR alone does not end a line, so
    // "x\ry" becomes "xy", and the last line feed does not open a fourth line.
    const QString text = QString::fromLatin1("x\ry\r\r\nz\0\n\n", 10);
    for (const auto kind : {ekAnsi, ekUtf16Be, ekUtf16Le}) {
        TUnicodeFileReader reader(dir.Write("a.txt", EncodeTextFile(text, kind)));
        EXPECT_EQ(ReadLines(reader), QStringList({"xy", "z", ""})) << kind;
    }
}

TEST(TextFiles, NamesLinesThatAreNoUtf8)
{
    const StoredTempDir dir;
    // The literal is divided because a hex escape would take the following digit 1 as its own.
    TUnicodeFileReader reader(dir.Write("a.txt", "\xEF\xBB\xBF"
                                                 "1\n2\nGr\xF6\n4\ncut \xE2\x82"));
    EXPECT_EQ(ReadLines(reader), QStringList({"1", "2", "", "4", ""}));
    EXPECT_EQ(reader.Errors(),
              QStringList({"Error in UTF8-Coding in Line 3: [Grö]", "Error in UTF8-Coding in Line 5: [cut â‚]"}));
}

TEST(TextFiles, ComesBackToPositions)
{
    const StoredTempDir dir;
    for (const auto kind : {ekAnsi, ekUtf16Be}) {
        QString text;
        for (int i = 0; i < 50'000; ++i)
            text += QString::number(i) + '\n';
        TUnicodeFileReader reader(dir.Write("a.txt", EncodeTextFile(text, kind)));
        QList<qint64> positions;
        while (!reader.Eof()) {
            // Taken before the line is read, so positions[i] is where line i starts.
            positions << reader.GetPosition();
            reader.ReadLine();
        }
        // Jumps to the end, to the start and to neighbours on both sides, so that target places
        // both near and far from the last one are tried.
        for (const int line : {49'999, 0, 12'345, 12'344, 12'346, 30'000}) {
            reader.SetPosition(positions[line]);
            EXPECT_EQ(reader.ReadLine(), QString::number(line));
            // The position must follow the lines handed out and not what was read ahead. Behind
            // the last line, 49999, it is the size of the stream.
            EXPECT_EQ(reader.GetPosition(), positions.value(line + 1, reader.GetStream()->size()));
        }
    }
}

TEST(TextFiles, AppendsInTheEncodingOfTheFile)
{
    const QByteArray utf8 = "Größe\r\n",
                     ansi = "Gr\xF6\xDF"
                            "e\r\n",
                     bom = "\xEF\xBB\xBF";
    // The existing content decides, and kind counts just for the empty file, which also gets its
    // mark. A mark is obeyed even if nothing follows it, UTF-8 is recognized without one, and
    // plain ASCII is continued as ANSI.
    const struct {
        QByteArray before;
        EncodingKind kind;
        QByteArray after;
    } cases[] = {{bom + utf8, ekUtf16Le, bom + utf8 + utf8},
                 {utf8, ekUtf8Bom, utf8 + utf8},
                 {ansi, ekUtf8, ansi + ansi},
                 {"plain\r\n", ekUtf16Le, "plain\r\n" + ansi},
                 {"\xFE\xFF", ekAnsi, EncodeTextFile("Größe\r\n", ekUtf16Be)},
                 {"", ekUtf8Bom, bom + utf8}};
    const StoredTempDir dir;
    for (const auto &c : cases) {
        TUnicodeFileWriter writer;
        writer.SetEncodingKind(c.kind);
        writer.OpenFile(dir.Write("a.txt", c.before), true);
        writer.WriteLine("Größe");
        writer.CloseFile();
        EXPECT_EQ(dir.Read("a.txt"), c.after) << c.before.constData();
    }
}

TEST(TextFiles, ReportsAFullDisk)
{
    TUnicodeFileWriter writer("Z:\\dev\\full", ekAnsi);
    // This call must not throw, since the line is still buffered. /dev/full refuses what is
    // written to it, so the error appears when closing.
    writer.WriteLine("lost");
    EXPECT_THROW(writer.CloseFile(), EStreamError);
}

TEST(TextFiles, StripsMarksAndKnowsXml)
{
    const StoredTempDir dir;
    const QString xml = dir.Write("a.xml", "\xEF\xBB\xBF<?xml version=\"1.0\"?>");
    // The UTF-8 mark before the declaration hides it from IsXmlFile until it is stripped. UTF-16
    // with its mark is recognized as it is.
    EXPECT_FALSE(IsXmlFile(xml));
    EXPECT_TRUE(StripUtf8BomFromFile(xml));
    EXPECT_FALSE(StripUtf8BomFromFile(xml));
    EXPECT_TRUE(IsXmlFile(xml));
    EXPECT_TRUE(IsXmlFile(dir.Write("b.xml", EncodeTextFile("<?xml version", ekUtf16Be))));

    TFastMemoryStream stream;
    stream.write("\xEF\xBB\xBFtext");
    // Writing has moved the position behind the text, so it goes back to the start, where the mark
    // is.
    stream.seek(0);
    EXPECT_TRUE(StripUtf8BomFromStream(stream));
    EXPECT_EQ(stream.Data(), "text");
}

TEST(TextFiles, CopiesWhatChanged)
{
    const StoredTempDir dir;
    const QString source = dir.Write("a", QByteArray(200, 'a'));
    const QString target = dir.Path("b");
    // The file is copied, yet the result is false: true means that an existing target differed and
    // was replaced, as after the change from 200 to 201 bytes.
    EXPECT_FALSE(CopyFileIfChanged(source, target));
    EXPECT_EQ(dir.Read("b"), dir.Read("a"));
    EXPECT_FALSE(CopyFileIfChanged(source, target));
    dir.Write("a", QByteArray(201, 'a'));
    EXPECT_TRUE(CopyFileIfChanged(source, target));
    EXPECT_EQ(dir.Read("b"), dir.Read("a"));
}
