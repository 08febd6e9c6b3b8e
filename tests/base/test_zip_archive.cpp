/*
 * Packs and unpacks archives in a temporary folder and compares files, modes, reports and
 * leftovers. Each test of the fixture starts with an empty folder out as the target. MakeArchive
 * builds a small a.zip beside it, which Patch or a raw rewrite can damage afterwards. Unpacked
 * lists what has reached out, which is how the tests show that a refused archive leaves nothing
 * behind.
 */
#include "base/zip_archive.h"
#include "base/zip_files.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"

#include <gtest/gtest.h>

#include <QtEndian>

namespace
{
class Zip : public testing::Test
{
protected:
    Zip() { QDir(dir.Native()).mkdir(u"out"_s); }

    // Paths are relative to out: the 5 added skips "/out/" behind the folder's own path. Sorting
    // makes the result independent of the order on the disk.
    QStringList Unpacked()
    {
        QStringList names;
        QDirIterator it(dir.Native(u"out"_s), QDir::Files | QDir::Hidden | QDir::System, QDirIterator::Subdirectories);
        while (it.hasNext())
            names << it.next().mid(dir.Native().size() + 5);
        names.sort();
        return names;
    }
    // Changes one number in the list of entries at the end of the archive.
    template <typename T>
    void Patch(qsizetype offset, T value)
    {
        QByteArray archive = dir.Read(u"a.zip"_s);
        // The last record in the list belongs to the entry added last, so first.txt stays intact.
        // Offsets count from the start of the record's signature.
        qToLittleEndian(value, archive.data() + archive.lastIndexOf("PK\x01\x02") + offset);
        dir.Write(u"a.zip"_s, archive);
    }
    void MakeArchive(const QString &entryName, const QByteArray &content = "content")
    {
        const auto archive = ZipArchive::Create(dir.Path(u"a.zip"_s));
        // Five bytes that come before the entry under test, so they show whether anything was
        // unpacked before the refusal.
        archive->AddData(u"first.txt"_s, "first");
        archive->AddData(entryName, content);
        archive->Finish();
    }

    const StoredTempDir dir;
};

TEST_F(Zip, PacksAndUnpacksFolders)
{
    dir.Write(u"in/Größe.txt"_s, "text");
    dir.Write(u"in/sub/b.bin"_s, QByteArray(300000, 'b'));
    dir.Write(u"in/sub/empty"_s, {});
    dir.Write(u"in/sub/other.doc"_s, "not asked for");
    QFile old(dir.Native(u"in/Größe.txt"_s));
    old.open(QIODevice::ReadWrite);
    // An even second, since the usual zip time field counts in steps of two.
    const QDateTime time(QDate(2001, 2, 3), QTime(4, 5, 6));
    old.setFileTime(time, QFileDevice::FileModificationTime);
    old.close();
    dir.Write(u"a.zip"_s, "an older archive");
    QFile::setPermissions(dir.Native(u"a.zip"_s), QFile::ReadOwner);

    TestReport report;
    // Patterns may be full paths or relative to the base folder, and E* finds empty without regard
    // to case.
    EXPECT_TRUE(ZipFilesWithProgress({dir.Path(u"in\\*.txt"_s), u"sub\\b.bin"_s, u"sub\\E*"_s}, dir.Path(u"in"_s),
                                     dir.Path(u"a.zip"_s), report));
    EXPECT_EQ(report.position, 100);
    EXPECT_EQ(report.messages, QStringList({u"Dateien werden gepackt"_s, u"Packen beendet"_s}));

    dir.Write(u"out/SUB/B.BIN"_s, "old");
    QFile::setPermissions(dir.Native(u"out/SUB/B.BIN"_s), QFile::ReadOwner);
    EXPECT_TRUE(UnzipAllWithProgress(dir.Path(u"a.zip"_s), dir.Path(u"out"_s), report));
    // Unpacking reports bytes, 4 + 300000 + 0, where packing ended at 100.
    EXPECT_EQ(report.position, 300004);
    EXPECT_EQ(Unpacked(), QStringList({u"Größe.txt"_s, u"SUB/B.BIN"_s, u"SUB/empty"_s}));
    EXPECT_EQ(dir.Read(u"out/SUB/B.BIN"_s), QByteArray(300000, 'b'));
    EXPECT_EQ(QFileInfo(dir.Native(u"out/Größe.txt"_s)).lastModified(), time);

    EXPECT_TRUE(UnzipFile(dir.Path(u"a.zip"_s), dir.Path(u"out\\one"_s), u"sub\\B.bin"_s));
    EXPECT_TRUE(QFile::exists(dir.Native(u"out/one/sub/b.bin"_s)));
    EXPECT_FALSE(UnzipFile(dir.Path(u"a.zip"_s), dir.Path(u"out"_s), u"c"_s));
}

TEST_F(Zip, ProgramsNamedTwiceArePackedOnceAndCanBeRun)
{
    dir.Write(u"in/tool"_s, "#!/bin/sh\n");
    dir.Write(u"in/text"_s);
    // The set-user bit in 04755 must be lost on the way, while the right to run comes back for
    // all.
    ASSERT_EQ(chmod(QFile::encodeName(dir.Native(u"in/tool"_s)), 04755), 0);
    EXPECT_TRUE(ZipFilesWithProgress({dir.Path(u"in\\tool"_s), dir.Path(u"in\\*"_s), dir.Path(u"IN\\TOOL"_s)}, {},
                                     dir.Path(u"a.zip"_s)));
    EXPECT_TRUE(UnzipAllWithProgress(dir.Path(u"a.zip"_s), dir.Path(u"out"_s)));
    EXPECT_EQ(Unpacked(), QStringList({u"text"_s, u"tool"_s}));
    EXPECT_EQ(dir.Mode(u"out/tool"_s) & 07111, 0111u);
    EXPECT_EQ(dir.Mode(u"out/text"_s) & 07111, 0u);

    ZipArchive::Open(dir.Path(u"a.zip"_s))->ExtractTo(dir.Path(u"data"_s), RunReport::None(), {.allowToRun = false});
    EXPECT_EQ(dir.Mode(u"data/tool"_s) & 07111, 0u);
}

TEST_F(Zip, ArchivesInASharedFolderBelongToAllWhoShareIt)
{
    ASSERT_EQ(chmod(QFile::encodeName(dir.Native()), 0777), 0);
    // This mask alone would leave a new file at 0600, so the 0666 below has to come about in spite
    // of it.
    const mode_t former = umask(077);
    MakeArchive(u"a.txt"_s);
    umask(former);
    EXPECT_EQ(dir.Mode(u"a.zip"_s) & 0777, 0666u);
}

TEST_F(Zip, FailedPackingIsReported)
{
    dir.Write(u"in/a.txt"_s, "a");
    dir.Write(u"in/sub/a.txt"_s, "another a");
    const QStringList cases[] = {
        {dir.Path(u"in\\a.txt"_s), dir.Path(u"in\\missing.txt"_s)},
        {dir.Path(u"in\\a.txt"_s), dir.Path(u"in\\sub\\a.txt"_s)}, // the same name without folders
        {}};
    // Each list must fail as a whole, even where a.txt alone could be packed, and leave no
    // archive.
    for (const QStringList &files : cases) {
        TestReport report;
        EXPECT_FALSE(ZipFilesWithProgress(files, {}, dir.Path(u"a.zip"_s), report));
        EXPECT_TRUE(report.messages.value(1).startsWith(u"[E] Fehler beim packen: "_s))
            << report.messages.join(u'|').toStdString();
        EXPECT_FALSE(QFile::exists(dir.Native(u"a.zip"_s)));
    }
}

TEST_F(Zip, NothingIsWrittenOutsideTheFolder)
{
    // The link leads from out back to its parent, so link/evil.txt would land outside although its
    // name has no dots or drive in front.
    QFile::link(dir.Native(), dir.Native(u"out/link"_s));
    for (const QString &name :
         {u"../evil.txt"_s, u"a/../../evil.txt"_s, u"..\\evil.txt"_s, u"/evil.txt"_s, u"C:\\evil.txt"_s,
          u"\\\\server\\share\\evil.txt"_s, u"link/evil.txt"_s, u"LINK/sub/evil.txt"_s}) {
        MakeArchive(name);
        EXPECT_THROW(UnzipAllWithProgress(dir.Path(u"a.zip"_s), dir.Path(u"out"_s)), CVException) << name.toStdString();
        EXPECT_EQ(Unpacked(), QStringList()) << name.toStdString();
        EXPECT_FALSE(QFile::exists(dir.Native(u"evil.txt"_s))) << name.toStdString();
    }
    // A link of the file's own name is replaced.
    dir.Write(u"precious.txt"_s, "old");
    QFile::link(dir.Native(u"precious.txt"_s), dir.Native(u"out/first.txt"_s));
    MakeArchive(u"b.txt"_s);
    EXPECT_TRUE(UnzipAllWithProgress(dir.Path(u"a.zip"_s), dir.Path(u"out"_s)));
    EXPECT_EQ(dir.Read(u"precious.txt"_s), "old");
    EXPECT_EQ(dir.Read(u"out/first.txt"_s), "first");
}

TEST_F(Zip, LinksAndHugeContentsAreRefused)
{
    MakeArchive(u"b.txt"_s, "/etc");
    Patch<quint16>(4, 0x031E);                  // made on Unix
    // The upper half of this field holds the Unix mode; the content /etc would be the link's
    // target.
    Patch<quint32>(38, quint32(0120777) << 16); // a symbolic link
    EXPECT_THROW(UnzipAllWithProgress(dir.Path(u"a.zip"_s), dir.Path(u"out"_s)), CVException);
    EXPECT_EQ(Unpacked(), QStringList());

    MakeArchive(u"b.txt"_s, QByteArray(1000, 'b'));
    const auto archive = ZipArchive::Open(dir.Path(u"a.zip"_s));
    // first.txt and b.txt have 5 + 1000 bytes together, so 1004 is one too few and 1005 just
    // enough.
    EXPECT_THROW(archive->ExtractTo(dir.Path(u"out"_s), RunReport::None(), {.maxTotalSize = 1004}), CVException);
    EXPECT_EQ(Unpacked(), QStringList());
    EXPECT_EQ(archive->ExtractTo(dir.Path(u"out"_s), RunReport::None(), {.maxTotalSize = 1005}), 2);
    EXPECT_THROW(archive->Read(u"b.txt"_s, 999), CVException);
    EXPECT_EQ(archive->Read(u"b.txt"_s, 1000).size(), 1000);
}

TEST_F(Zip, DamageLeavesTheOldFile)
{
    // Offset 24 holds the unpacked size. A size far too small and one a single byte too large must
    // both be noticed.
    const auto lieAboutSize = [this](quint32 size) { Patch<quint32>(24, size); };
    const std::function<void()> damages[] = {
        [&] { lieAboutSize(10); },
        [&] { lieAboutSize(200001); },
        [&] { Patch<quint32>(16, 12345); }, // the checksum
        [&] {
            QByteArray archive = dir.Read(u"a.zip"_s);
            const qsizetype middle = archive.size() / 2;
            archive[middle] = char(archive[middle] ^ 0x55);
            dir.Write(u"a.zip"_s, archive);
        },
        [&] { dir.Write(u"a.zip"_s, dir.Read(u"a.zip"_s).chopped(30)); },
        [&] { dir.Write(u"a.zip"_s, "no archive"); },
    };
    // Random bytes hardly shrink, so the middle of the archive lies in this content; the fixed
    // seed repeats the same bytes in each run.
    QByteArray content(200000, '\0');
    QRandomGenerator random(1);
    for (char &byte : content)
        byte = char(random.generate());
    dir.Write(u"out/b.txt"_s, "old");
    for (const auto &damage : damages) {
        MakeArchive(u"b.txt"_s, content);
        damage();
        EXPECT_THROW(UnzipAllWithProgress(dir.Path(u"a.zip"_s), dir.Path(u"out"_s)), CVException);
        EXPECT_EQ(dir.Read(u"out/b.txt"_s), "old");
        // No temporary file may stay beside the old one.
        EXPECT_FALSE(Unpacked().join(u'|').contains(u".new-"_s));
    }
}
} // namespace
