/*
 * Covers the ways in which an index gets into another folder: written by a separate Java process,
 * copied with a choice of its documents, or merged from an update into an installed index. The
 * tests fill small indexes, run the worker and read the result back as a map from key to text.
 * Many first place something in the way, such as a lock, a folder left by a killed program or
 * files that do not belong to an index. They then check that the result is complete, or that
 * nothing has changed, and that no work folders remain.
 */
#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/shared_file.h"
#include "search/fulltext_transfer.h"

#include "search/fulltext_test.h"
#include "support/catalogue/test_catalogue.h"
#include "support/run_tool.h"
#include "support/test_report.h"

namespace
{
struct FulltextProcess : FulltextTest {
};

struct FulltextCopy : FulltextTest, TestCatalogue {
    FulltextCopy()
    {
        Fill(source, {{u"a"_s, u"one"_s}, {u"b"_s, u"two"_s}, {u"c"_s, u"three"_s}});
        worker.TargetFolder = target;
        // Leaves out b, whose text is "two"; the tests look for this word to see whether anything
        // of b got into the copy.
        worker.OnAcceptKey = [](const QString &key) { return key != u"b"_s; };
    }

    const QString source = config.Read(Settings::fulltextFolder);
    const QString target = FulltextTest::folder.Path(u"Copy"_s);
    // The worker needs config, which comes from a base class and so exists before the members.
    TVakCopyLuceneWorker worker{config};
    TestReport report;
};

struct FulltextMerge : FulltextTest {
    bool Merge(const QString &password = {}, bool ownProcess = false)
    {
        TVakMergeLuceneWorker worker;
        worker.TargetPath = installed;
        worker.SourcePath = update;
        worker.Password = password;
        worker.External = ownProcess;
        return worker.Run(report);
    }

    // Not const, because a test points it to another folder for a single merge.
    QString installed = folder.Path(u"Lucene"_s);
    const QString update = folder.Path(u"Update"_s);
    TestReport report;
};
} // namespace

TEST_F(FulltextProcess, WritesTheSameIndex)
{
    // One line of the text is the name of a Java method that closes the index. It must arrive as
    // text and not end the writing.
    const QString text = u"Zeile 1\r\nZeile 2 \U0001F527\nwriteIndexClose\n中\r\n"_s;
    for (const QString &password : {QString(), u"geheim"_s}) {
        const QString path = folder.Path(u"Größe"_s + password);
        TCVLuceneExtWorker index(path, password);
        // The key contains tabs, one text has three million characters and one is empty, so
        // neither separators nor sizes may confuse the exchange with the process.
        Fill(index, {{u"DE\t1\t"_s, text}, {u"b"_s, QString(3'000'000, u'x')}, {u"empty"_s, {}}});
        // Replaces b and leaves the two others as they are.
        Fill(index, {{u"b"_s, u"new"_s}});
        EXPECT_EQ(Read(path, password), (Texts{{u"DE\t1\t"_s, text}, {u"b"_s, u"new"_s}, {u"empty"_s, {}}}));
        EXPECT_FALSE(IsExistingFile(path + u"\\write.lock"_s));
    }
}

TEST_F(FulltextProcess, TellsWhatFails)
{
    const QString path = folder.Path(u"Index"_s);
    Fill(path, {{u"a"_s, u"a"_s}}, u"geheim"_s);
    TCVLuceneExtWorker wrong(path);
    EXPECT_NE(wrong.WriteOpen(false), 0);
    EXPECT_TRUE(wrong.GetLastError().contains("password"_L1)) << qPrintable(wrong.GetLastError());

    TCVLucene other(path, u"geheim"_s);
    ASSERT_EQ(other.WriteOpen(false), 0);
    TCVLuceneExtWorker index(path, u"geheim"_s);
    EXPECT_NE(index.WriteOpen(false), 0);
    // The lock has to go before the loop below can write.
    other.WriteClose();

    // Nothing is left of a process that has not closed the index.
    for (const bool isKilled : {false, true}) {
        // The first pass leaves with the index still open, and the destructor must clean up, or
        // the WriteOpen of the second pass would fail.
        TCVLuceneExtWorker killed(path, u"geheim"_s);
        ASSERT_EQ(killed.WriteOpen(false), 0) << qPrintable(killed.GetLastError());
        EXPECT_TRUE(killed.AddTextFile(u"b"_s, u"b"_s, 1));
        if (!isKilled)
            continue;
        // Limited to java processes that are children of this test. KILL cannot be caught, so the
        // process has no chance to remove its lock file.
        RunTool(u"pkill"_s, {u"-KILL"_s, u"-P"_s, QString::number(QCoreApplication::applicationPid()), u"java"_s});
        // The end of the process is noticed in the event loop, so this waits for IsWriting to
        // change instead of asking once.
        ASSERT_TRUE(AppLoop::WaitUntil([&] { return !killed.IsWriting(); }, 10000));
        EXPECT_FALSE(killed.AddTextFile(u"c"_s, u"c"_s, 1));
        EXPECT_NE(killed.WriteClose(), 0);
        EXPECT_TRUE(IsExistingFile(path + u"\\write.lock"_s));
    }
    // The lock file still exists here, so the writer must not take the mere file for a lock that
    // is held.
    Fill(index, {{u"c"_s, u"c"_s}});
    // These are a and c. Neither pass has closed its index, so b was never saved.
    EXPECT_EQ(Read(path, u"geheim"_s).size(), 2U);
}

TEST_F(FulltextCopy, HasTheDocumentsOfTheCopy)
{
    // A file of an earlier copy, in the place where the new one goes.
    FulltextTest::folder.Write(u"Copy/_9.fdt"_s, "old");
    // Foreign things inside the source. They contain "two" as well, so the search for this word
    // below also finds them if they are copied.
    UniForceDirectories(source + u"\\.Trash-1000"_s); // of a network disk
    for (const QString &file : {u"\\.Trash-1000\\_0.fdt"_s, u"\\photo.jpg"_s})
        WriteStringToFile(source + file, "two");
    for (const QString &password : {QString(), u"new"_s}) {
        TVakConfigExe copyConfig;
        copyConfig.SetMainConfigFile(FulltextTest::folder.Path(u"copy.cvk"_s), true);
        copyConfig.WriteEncryptedString(Settings::fulltextPasswordKey, u"old"_s);
        worker.Password = password;
        worker.TargetConfig = &copyConfig;
        EXPECT_TRUE(worker.Run(report)) << qPrintable(report.messages.join(u'\n'));
        EXPECT_EQ(Read(target, password), (Texts{{u"a"_s, u"one"_s}, {u"c"_s, u"three"_s}}));
        // A new password is stored in the configuration of the copy; without one the entry "old"
        // stays untouched.
        EXPECT_EQ(copyConfig.ReadEncryptedString(Settings::fulltextPasswordKey),
                  password.isEmpty() ? u"old"_s : password);
        EXPECT_FALSE(PathExists(target + u"\\.Trash-1000"_s));
        // Lucene keeps the bytes of a deleted document in its files until they are rewritten.
        // Reading the index would not show them, so the files themselves are searched.
        for (const QString &file : ListFilesInDirectory(target))
            EXPECT_FALSE(FulltextTest::folder.Read(u"Copy/"_s + file).contains("two")) << "b is still there";
    }
}

TEST_F(FulltextCopy, ForAnUpdateHasWhatIsNewOrChanged)
{
    // Without this function each document is accepted.
    worker.OnAcceptKey = {};
    worker.ReferenceFolder = FulltextTest::folder.Path(u"Reference"_s);
    EXPECT_TRUE(worker.Run(report)); // it has no index yet
    EXPECT_EQ(Read(target, {}), (Texts{{u"a"_s, u"one"_s}, {u"b"_s, u"two"_s}, {u"c"_s, u"three"_s}}));
    for (const QString &password : {QString(), u"new"_s}) {
        DeleteDirectoryTree(worker.ReferenceFolder, true);
        // The reference has a with the same text and b with another one, and c is missing there.
        // So a is left out, while b counts as changed and c as new.
        Fill(worker.ReferenceFolder + u"\\Lucene"_s, {{u"a"_s, u"one"_s}, {u"b"_s, u"former"_s}}, password);
        worker.Password = password;
        EXPECT_TRUE(worker.Run(report)) << qPrintable(report.messages.join(u'\n'));
        EXPECT_EQ(Read(target, password), (Texts{{u"b"_s, u"two"_s}, {u"c"_s, u"three"_s}}));
    }
}

TEST_F(FulltextCopy, LeavesNothingThatMustNotBeThere)
{
    worker.OnAcceptKey = [](const QString &) { return false; };
    EXPECT_TRUE(worker.Run(report));
    // When no document is accepted the run succeeds, but no empty index is made.
    EXPECT_FALSE(PathExists(target));

    for (const QString &password : {QString(), u"new"_s}) {
        TestReport cancelled;
        worker.Password = password;
        // Cancels at the first key while accepting it, so the copying is under way and its
        // beginnings have to be removed.
        worker.OnAcceptKey = [&](const QString &) {
            cancelled.Cancel();
            return true;
        };
        EXPECT_FALSE(worker.Run(cancelled));
        EXPECT_FALSE(PathExists(target));
    }

    // A source without an index is no failure either, and again no folder appears.
    DeleteDirectoryTree(source, true);
    EXPECT_TRUE(worker.Run(report));
    EXPECT_FALSE(PathExists(target));
}

TEST_F(FulltextMerge, ReplacesTheFormerTexts)
{
    EXPECT_TRUE(Merge()); // an update without documents
    EXPECT_FALSE(PathExists(installed));
    Fill(update, {{u"a"_s, u"one"_s}, {u"b"_s, u"two"_s}});
    EXPECT_TRUE(Merge()) << qPrintable(report.messages.join(u'\n'));
    // As in a synchronised folder, when another computer has installed other updates.
    folder.Write(u"Lucene/segments_1 (conflicted copy 2026-12-30)"_s);
    // The name of the additional file begins like that of a Lucene commit, but must not be taken
    // for one.
    EXPECT_EQ(Read(installed), (Texts{{u"a"_s, u"one"_s}, {u"b"_s, u"two"_s}}));
    folder.Write(u"Lucene/segments_1.sync-conflict-20261230"_s);
    Fill(update, {{u"b"_s, u"three"_s}, {u"c"_s, u"four"_s}});
    EXPECT_TRUE(Merge());
    EXPECT_EQ(Read(installed), (Texts{{u"a"_s, u"one"_s}, {u"b"_s, u"three"_s}, {u"c"_s, u"four"_s}}));
}

TEST_F(FulltextMerge, SwapsAnEncryptedIndexWithTheNewOne)
{
    const QString password = u"geheim"_s;
    Fill(installed, {{u"a"_s, u"one"_s}, {u"b"_s, u"two"_s}}, password);
    Fill(update, {{u"b"_s, u"three"_s}}, password);
    // Left behind by programs that were killed: the former index, whose place is taken, and half a new one.
    folder.Write(u"Lucene_Old/segments_1"_s);
    folder.Write(u"Lucene_Merge/segments_1"_s);
    // The second pass merges the same update again, in a process of its own. As b replaces b, the
    // texts stay the same.
    for (const bool ownProcess : {false, true}) {
        EXPECT_TRUE(Merge(password, ownProcess)) << qPrintable(report.messages.join(u'\n'));
        EXPECT_EQ(Read(installed, password), (Texts{{u"a"_s, u"one"_s}, {u"b"_s, u"three"_s}}));
        EXPECT_FALSE(PathExists(installed + u"_Old"_s));
        EXPECT_FALSE(PathExists(installed + u"_Merge"_s));
    }
    // Killed between two renames.
    ASSERT_TRUE(UniRenameFile(installed, installed + u"_Old"_s));
    EXPECT_TRUE(Merge(password));
    EXPECT_EQ(Read(installed, password), (Texts{{u"a"_s, u"one"_s}, {u"b"_s, u"three"_s}}));
}

// As when next year's edition is copied over a catalogue that has got updates.
TEST_F(FulltextMerge, GivesWayToAnIndexThatIsCopiedOverIt)
{
    const QString next = folder.Path(u"Next"_s);
    const QString former = u"geheim"_s;
    // Makes a fresh update with these texts and merges it into the given path. Merge takes its
    // target from the member installed, which is set back on return.
    const auto bring = [&](const QString &path, const Texts &texts, const QString &password) {
        DeleteDirectoryTree(update, true);
        Fill(update, texts, password);
        const QScopedValueRollback target(installed, path);
        EXPECT_TRUE(Merge(password)) << qPrintable(report.messages.join(u'\n'));
    };
    // The four cases: no password in either edition, one in the former only, one in the new only,
    // and a different one in each.
    for (const auto &[password, newPassword] :
         {std::pair(u""_s, u""_s), {former, u""_s}, {u""_s, former}, {former, u"neu"_s}}) {
        DeleteDirectoryTree(installed, true);
        DeleteDirectoryTree(next, true);
        // Three merges here against one for the next edition, so the installed index has the
        // longer history, and the copied one must win all the same.
        for (const QString &text : {u"one"_s, u"two"_s, u"three"_s})
            bring(installed, {{u"a"_s, text}, {text, text}}, password);
        bring(next, {{u"a"_s, u"new"_s}}, newPassword);
        // Copies into the folder without emptying it first, so files of both editions can lie
        // together there.
        ASSERT_TRUE(CopyDirectoryTree(next, installed));
        EXPECT_EQ(Read(installed, newPassword), (Texts{{u"a"_s, u"new"_s}}));
        // The mixed folder must also be fit for further updates, not just for reading.
        bring(installed, {{u"b"_s, u"update"_s}}, newPassword);
        EXPECT_EQ(Read(installed, newPassword), (Texts{{u"a"_s, u"new"_s}, {u"b"_s, u"update"_s}}));
    }
}

// Settings can name any folder, and network disks put their own things into each.
TEST_F(FulltextMerge, KeepsWhatIsNotOfTheIndex)
{
    const QString password = u"geheim"_s;
    Fill(update, {{u"a"_s, u"two"_s}}, password);
    // Some names resemble those of an index: _notes.txt begins with an underscore, and _0.cfs
    // would be an index file if it did not lie in a foreign subfolder.
    const QStringList files = {u"photo.jpg"_s, u"_notes.txt"_s, u".Trash-1000/photo.jpg"_s, u"@eaDir/_0.cfs"_s};
    for (const QString &file : files)
        folder.Write(u"Lucene/"_s + file, "own");
    // A work folder left by an earlier merge, in which something foreign has been put meanwhile.
    folder.Write(u"Lucene_Merge/@eaDir/photo.jpg"_s, "other");
    // Repeated, because the foreign files must survive each merge and not be lost or renamed by a
    // later one.
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(Merge(password)) << qPrintable(report.messages.join(u'\n'));
        EXPECT_EQ(Read(installed, password), (Texts{{u"a"_s, u"two"_s}}));
        for (const QString &file : files)
            EXPECT_EQ(folder.Read(u"Lucene/"_s + file), "own") << qPrintable(file);
        // Lucene has a folder @eaDir of its own already, so the one from the work folder comes in
        // under a new name and overwrites nothing.
        EXPECT_EQ(folder.Read(u"Lucene/@eaDir_2/photo.jpg"_s), "other");
        EXPECT_FALSE(PathExists(installed + u"_Merge"_s));
    }
}

// As when an administrator has linked the folder to a larger disk, where its users may write nothing else.
TEST_F(FulltextMerge, StaysInALinkedFolder)
{
    const QString password = u"geheim"_s;
    Fill(update, {{u"a"_s, u"two"_s}}, password);
    ASSERT_TRUE(Merge(password));
    // Someone's own folder, under the name that a swap next to the real index would use for the
    // former one.
    folder.Write(u"disk/index_Old/letter.txt"_s, "own");
    // The index moves to disk/index, and a link takes its former place.
    ASSERT_TRUE(QDir().rename(folder.Native(u"Lucene"_s), folder.Native(u"disk/index"_s)) &&
                QFile::link(folder.Native(u"disk/index"_s), folder.Native(u"Lucene"_s)));
    Fill(update, {{u"a"_s, u"three"_s}}, password);
    EXPECT_TRUE(Merge(password)) << qPrintable(report.messages.join(u'\n'));
    // Read through the real path, which shows that the new text went to where the link points.
    EXPECT_EQ(Read(folder.Path(u"disk/index"_s), password), (Texts{{u"a"_s, u"three"_s}}));
    EXPECT_TRUE(QFileInfo(folder.Native(u"Lucene"_s)).isSymLink());
    EXPECT_EQ(folder.Read(u"disk/index_Old/letter.txt"_s), "own");
    // Whatever the merge needs for its work inside the linked folder must be gone afterwards.
    EXPECT_EQ(QDir(folder.Native(u"disk/index"_s)).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList());
}

TEST_F(FulltextMerge, ThatFailsChangesNothing)
{
    Fill(installed, {{u"a"_s, u"one"_s}});
    Fill(update, {{u"a"_s, u"two"_s}});
    // A failed merge must report it and leave the installed index readable with its former text.
    const auto expectFailure = [&] {
        EXPECT_FALSE(Merge());
        EXPECT_EQ(Read(installed), (Texts{{u"a"_s, u"one"_s}}));
    };
    {
        // Held until the end of the block, like the writer in the next one, so that each failure
        // has one cause.
        const auto otherProgram = FileLock::TryLock(installed, FileLock::Exclusive);
        expectFailure();
    }
    {
        TCVLucene writer(installed);
        ASSERT_EQ(writer.WriteOpen(false), 0);
        expectFailure();
    }
    // Cuts the file that holds the stored texts to five bytes. This comes last because it spoils
    // the update for any further merge.
    folder.Write(u"Update/_0.fdt"_s, folder.Read(u"Update/_0.fdt"_s).left(5)); // damaged
    expectFailure();
}
