/*
 * Copies the icons and their pictures row by row into a new database, once with a rollback and
 * once with a commit, and checks that only the commit leaves them there. ReadIcons reads source
 * and copy in the same way.
 */
#include "copy_target.h"

#include "db/block_reader.h"

// Rows in their order, the blobs among them.
static QStringList ReadIcons(TVakDbs &database)
{
    QStringList rows;
    TVakDbsBlockReader reader;
    EXPECT_TRUE(reader.Open(database, u"ICONS"_s));
    for (TVakRecord row; reader.Next(row);) {
        TFastMemoryStream picture;
        database.ReadBlob(u"ICONS"_s, {u"I_ICON"_s}, {row.Value(u"I_ICON"_s)}, u"I_DATA"_s, picture);
        rows << row.GetAsText() + QString::number(qHash(picture.readAll()));
    }
    return rows;
}

TEST(CatalogueCopy, IconsComeIntoANewDatabase)
{
    SampleCatalogue source;
    CopyTarget copy(source);
    for (const bool commit : {false, true}) {
        ASSERT_TRUE(copy.target.CreateDatabase());
        copy.target.StartTransaction();
        TVakDbsBlockReader reader;
        reader.Open(source.database, u"ICONS"_s);
        for (TVakRecord row; reader.Next(row);) {
            const QStringList key = {row.Value(u"I_ICON"_s)};
            TFastMemoryStream picture;
            source.database.ReadBlob(u"ICONS"_s, {u"I_ICON"_s}, key, u"I_DATA"_s, picture);
            // The picture is written to the row with this key, so the row goes in first.
            copy.target.InsertRecord(u"ICONS"_s, row);
            copy.target.WriteBlobFromStream(u"ICONS"_s, {u"I_ICON"_s}, key, u"I_DATA"_s, picture, nullptr);
        }
        commit ? copy.target.CommitTransaction() : copy.target.RollbackTransaction();
        // Closed before Open connects to the same database for reading.
        copy.target.Close();

        const QStringList expected = commit ? ReadIcons(source.database) : QStringList();
        EXPECT_EQ(ReadIcons(copy.Open()), expected);
        // Keeps the second round from passing with a source that has no icons.
        EXPECT_EQ(expected.isEmpty(), !commit);
    }
    EXPECT_EQ(copy.target.GetDatabaseDirectory(), copy.folder.Path());
}
