/*
 * Checks the binary request that goes to a separate drawing process and how ImageWorker deals with
 * that process when it answers, dies or keeps silent. The first case needs no process and looks at
 * the bytes alone. The others start either the usual worker or a shell script put in its place,
 * which gets the path of the socket to connect to as its first argument. The result tells a failed
 * job (wrFailed) from a case the worker could not be used for (wrUnusable).
 */
#include "drawings/drawing_links.h"
#include "drawings/image_worker.h"

#include "support/java_test.h"
#include "support/stored_temp_dir.h"

#include <QTest>

namespace
{
class DrawingWorker : public JavaTest
{
protected:
    DrawingWorker()
    {
        drawing = dir.Write(u"a.svg"_s, "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 40 20\"><text "
                                        "y=\"9\">6</text></svg>");
    }
    // A program of this name that does as the commands say.
    void UseProgram(const QByteArray &commands)
    {
        worker.Program = dir.Write(u"worker"_s, "#!/bin/sh\n" + commands);
        // A file just written may not be executed, and without this the script could not be
        // started.
        QFile::setPermissions(dir.Native(u"worker"_s), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    WorkerResult Read(const QString &fileName) { return worker.CreateAndReadHotspotFile(fileName, links, {}, {}); }

    StoredTempDir dir;
    QString drawing;
    ImageWorker worker;
    THotSpotLinksArray links;
};
} // namespace

TEST(WorkerRequest, BlocksHaveAFixedForm)
{
    WorkerRequest request{.viewerVersions = u"XVL=1"_s,
                          .fileName = u"Z:\\ä.jt"_s,
                          .linkSource = {u"group"_s, u"name"_s, u"(.)"_s, 1, 2, true},
                          .resultFile = u"r"_s};
    request.params.SetValue(u"FilePassword"_s, u"p"_s);
    QByteArray block = request.ToBlock();
    // Strings are UTF-16 with a fixed room of 1001 units, or 2002 bytes: the file name starts at
    // 2006 and ends at 4008. The parameters have 10001 units, from 12028 to 32030, and the last
    // number of four bytes brings the total to 32034.
    ASSERT_EQ(block.size(), 32034);
    const struct {
        int offset;
        QByteArray bytes;
    } fields[] = {{0, QByteArray(4, 0)},
                  {4, "X\0V\0"_ba},
                  {2006, "Z\0:\0\\\0\xE4\0"_ba},
                  {4008, QByteArray(4, 0)},
                  {4012, "g\0"_ba},
                  {6014, "n\0"_ba},
                  {8016, "(\0"_ba},
                  {10018, "\1\0\0\0\2\0\0\0r\0\0\0"_ba},
                  {12028, "s\0F\0"_ba},
                  {32030, "\1\0\0\0"_ba}};
    for (const auto &field : fields)
        EXPECT_EQ(block.mid(field.offset, field.bytes.size()), field.bytes) << field.offset;
    EXPECT_EQ(WorkerRequest::FromBlock(block).ToBlock(), block);

    const WorkerRequest picture{.command = WorkerRequest::Picture, .outFile = u"o"_s, .size = {3, 258}};
    block = picture.ToBlock();
    EXPECT_EQ(block.mid(4008, 6), "\1\0\0\0o\0"_ba);
    // Numbers are stored with the low byte first, so the height 258, or 256 + 2, becomes the bytes
    // 2, 1, 0, 0.
    EXPECT_EQ(block.mid(6014, 10), "\3\0\0\0\2\1\0\0\0\0"_ba);
    EXPECT_EQ(WorkerRequest::FromBlock(block).ToBlock(), block);

    // 1000 characters and the closing zero just fill the room of 1001. One more gives an empty
    // block, not a path cut short that might name another file.
    request.fileName = QString(1000, u'x');
    EXPECT_EQ(WorkerRequest::FromBlock(request.ToBlock()).fileName, request.fileName);
    request.fileName += u'x';
    EXPECT_TRUE(request.ToBlock().isEmpty());
}

TEST_F(DrawingWorker, ReadsAndDrawsLikeThisProgram)
{
    const ExpectedJavaErrors quiet; // the worker's too
    EXPECT_EQ(Read(drawing), wrDone);
    THotSpotLinksArray own;
    ReadDrawingHotspots(drawing, own);
    EXPECT_EQ(own.LinkCount(), 1);
    // The worker has to find the same rows as a direct read in this process.
    EXPECT_EQ(links, own);
    QSize size(200, 200);
    EXPECT_EQ(worker.RenderWithWorker(drawing, dir.Path(u"a.png"_s), size), wrDone);
    EXPECT_EQ(size, QSize(200, 100));
    EXPECT_EQ(QImage(dir.Native(u"a.png"_s)).size(), size);

    // A damaged drawing is an answer from a working worker, so the links are emptied and the next
    // request succeeds.
    EXPECT_EQ(Read(dir.Write(u"b.svg"_s, "<svg")), wrFailed);
    EXPECT_EQ(links.LinkCount(), 0);
    EXPECT_EQ(Read(drawing), wrDone);
    EXPECT_EQ(Read(dir.Path(u"missing.svg"_s)), wrUnusable);
}

TEST_F(DrawingWorker, OneThatDiesOrNeverAnswersIsGivenUp)
{
    worker.MinuteMs = 300;
    worker.Program = dir.Path(u"missing"_s);
    EXPECT_EQ(Read(drawing), wrUnusable);
    UseProgram("exit 1");
    EXPECT_EQ(Read(drawing), wrUnusable);

    // Connects and keeps silent; what it has started goes with it.
    UseProgram(
        "echo x >> \"$0.started\"; sleep 987 & echo $! > \"$0.child\"; exec python3 -c \"import socket, sys, time\n"
        "s = socket.socket(socket.AF_UNIX); s.connect(sys.argv[1]); time.sleep(60)\" \"$1\"");
    worker.MinuteMs = 1000;
    EXPECT_EQ(Read(drawing), wrFailed);
    // Each start adds one line, so two lines mean that a silent worker was tried a second time
    // before giving up.
    EXPECT_EQ(dir.Read(u"worker.started"_s), "x\nx\n");
    const QString child = u"/proc/%1/cmdline"_s.arg(dir.Read(u"worker.child"_s).trimmed());
    const auto hasEnded = [&] {
        QFile file(child);
        // The entry under /proc vanishes once the process has been collected. Until then a dead
        // process has an empty command line, so both count as ended.
        return !file.open(QIODevice::ReadOnly) || file.readAll().isEmpty();
    };
    EXPECT_TRUE(QTest::qWaitFor(hasEnded, 5000)); // a busy machine takes a moment to end it

    // This worker connects, takes up to nine bytes of the request and exits without an answer.
    UseProgram("exec python3 -c \"import socket, sys\n"
               "s = socket.socket(socket.AF_UNIX); s.connect(sys.argv[1]); s.recv(9)\" \"$1\"");
    worker.MinuteMs = 10'000;
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(Read(drawing), wrFailed);
    // Staying below the ten seconds set above shows that the lost connection itself is noticed and
    // not waited out.
    EXPECT_LT(time.elapsed(), 9000);
}
