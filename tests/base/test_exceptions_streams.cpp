/*
 * Checks the wording of exceptions, the way the memory stream reserves space, the cutting of
 * streams and the rounding of halves. The error texts are compared whole, with the native path and
 * the German reason, so a change of wording in the code below shows up here.
 */
#include "base/path_copy.h"
#include "base/shared_file.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

TEST(ExceptionsStreams, ExceptionKeepsItsWholeText)
{
    const CVException own(u"Датеи ß"_s);
    EXPECT_EQ(GetExceptionTextW(own), u"Датеи ß"_s);
    // The bytes of a standard exception are read as UTF-8.
    EXPECT_EQ(GetExceptionTextW(std::runtime_error("größer")), u"größer"_s);
    EXPECT_FALSE(own.StackTrace().isEmpty());
}

// People see the path that they can type, and why it did not work.
TEST(ExceptionsStreams, FileErrorsTellPlaceAndReason)
{
    const StoredTempDir dir;
    dir.Write("a");
    const auto textOf = [](const std::function<void()> &run) -> QString {
        try {
            run();
        } catch (const EStreamError &e) {
            return e.Message();
        }
        // An empty text means that nothing was thrown, which matches none of the expected texts.
        return {};
    };
    const QByteArray data("x");
    const std::pair<std::function<void()>, QString> cases[] = {
        {[&] { OpenFileForReading(dir.Path("none.txt")); },
         "Datei " + dir.Native("none.txt") + " kann nicht geöffnet werden: Datei oder Ordner nicht vorhanden"},
        {[&] { ReplaceAtomically(dir.Path("none\\a.txt"), data); },
         "Datei " + dir.Native("none/a.txt") + " kann nicht erstellt werden: Datei oder Ordner nicht vorhanden"},
        {[&] { CopyFileWithProgress(dir.Path("a"), dir.Path("a\\b")); },
         "Datei " + dir.Native("a/b") + " kann nicht erstellt werden: Es gibt schon eine Datei dieses Namens"},
        {[&] {
             // Linux refuses each write to this device as if the disk were full. Unbuffered makes
             // the error appear in the write itself and not in a later flush.
             QFile full("/dev/full");
             full.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
             WriteToStream(full, data.constData(), data.size());
         },
         "Stream-Schreibfehler: /dev/full: Der Datenträger ist voll"},
    };
    for (const auto &[run, text] : cases)
        EXPECT_EQ(textOf(run), text);
}

TEST(ExceptionsStreams, MemoryStreamGrowsInSteps)
{
    TFastMemoryStream small;
    small.write("x", 1);
    EXPECT_EQ(small.Capacity(), 8192);
    small.write(QByteArray(8192, 'y'));
    // Space grows in steps of 8192 bytes: 8193 bytes need two steps, which is 16384. SetSize
    // rounds up in the same way, while SetCapacity takes the number as it is.
    EXPECT_EQ(small.Capacity(), 16384);
    EXPECT_EQ(small.size(), 8193);
    small.seek(0);
    EXPECT_EQ(small.read(3), "xyy");

    TFastMemoryStream sized;
    sized.SetSize(10000);
    EXPECT_EQ(sized.Capacity(), 16384);
    sized.SetCapacity(10000);
    EXPECT_EQ(sized.Capacity(), 10000);
    sized.SetSize(0);
    EXPECT_EQ(sized.Capacity(), 0);
}

TEST(ExceptionsStreams, TellsWhenAStreamCannotBeCut)
{
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    SetStreamSize(file, 10);
    EXPECT_EQ(file.size(), 10);
    // The file is opened for reading only, so the system refuses to change its length.
    EXPECT_THROW(SetStreamSize(*OpenFileForReading(file.fileName()), 0), EStreamError);
}

TEST(ExceptionsStreams, RoundsHalfAwayFromZero)
{
    // Rounding to the even neighbour, the usual default of floating point, would give 0 here.
    EXPECT_EQ(RoundCommercial(0.5L), 1);
    EXPECT_EQ(RoundCommercial(-0.5L), -1);
    EXPECT_EQ(RoundCommercial(-0.4L), 0);
    EXPECT_EQ(RoundCommercial(2.4999L), 2);
}
