/*
 * Builds the index of part numbers and texts for a sample catalogue and checks what it finds and
 * when it declines to answer. The fixture switches the index on for three fields; the tests then
 * call Build and query through Search. An empty string from Search means that the index knows of
 * no match, while nullopt means that it can't answer. The later tests disturb a finished or
 * running build and check that no mixture of two builds is ever used.
 */
#include "search/part_index.h"

#include "support/catalogue/test_catalogue.h"
#include "support/test_report.h"

namespace
{
class PartIndex : public testing::Test
{
protected:
    PartIndex()
    {
        catalogue.config.WriteBool(u"DATABASE\\Creator\\SearchIndexMatIndexActive"_s, true);
        catalogue.config.WriteStringList(u"DATABASE\\Creator\\SearchIndexMatIndexFields"_s,
                                         {u"M_MATNR"_s, u"M_TEXTNR"_s, u"M_BESTNR"_s});
    }

    bool Build() { return CreateSearchIndexes(catalogue.database, false, ibAlways); }

    // The numbers found; nothing when the database has to be asked.
    std::optional<QString> Search(const std::vector<std::pair<QString, QString>> &criteria,
                                  const QString &language = u"DE"_s)
    {
        TStuecklistenFelder columns;
        QStringList texts;
        // Columns and texts run in parallel: the text at one position belongs to the column at the
        // same position, so both are added in the same step.
        for (const auto &[field, text] : criteria) {
            columns.AddFeld(std::make_unique<TStuecklistenFeld>(u"MAT."_s + field));
            texts << text;
        }
        catalogue.config.ApplyDataBaseDescription(columns);
        TMatKeys keys;
        if (!keys.Search(catalogue.database, columns, language, texts))
            return std::nullopt;
        QStringList numbers;
        for (int i = 0; i < keys.Count(); ++i)
            numbers << keys.GetKey(i).number;
        return numbers.join(u' ');
    }

    SampleCatalogue catalogue;
};
} // namespace

TEST_F(PartIndex, FindsPartsAsTheDatabaseWould)
{
    EXPECT_EQ(Search({{u"M_MATNR"_s, u"1010100"_s}}), std::nullopt);
    // The line break, the CR LF pair and the tab in M_BESTNR are there for the "A B C D" case
    // below, where each of them has to match one blank and the case of letters must not matter.
    catalogue.database.InsertRecord(
        u"MAT"_s, {{u"M_MATNR"_s, u"0 ß"_s}, {u"M_VER"_s, u"b"_s}, {u"M_BESTNR"_s, u"a\nb\r\nc\td"_s}}, nullptr);
    ASSERT_TRUE(Build());

    const QString number = u"M_MATNR"_s;
    const QString text = u"M_TEXTNR"_s;
    // Without a wildcard the whole value must match: "10101" finds nothing although 1010100 begins
    // with it. "?" stands for one character, so "hy-13?" finds HY-130 and HY-131. Several criteria
    // must all hold: "*9?" leaves only 1010090 of the three oil filters. An empty criterion is
    // answered with no parts, but "*?" and a field outside the index give nullopt.
    const struct {
        std::vector<std::pair<QString, QString>> criteria;
        QString language;
        std::optional<QString> found;
    } cases[] = {
        {{{number, u"1010100"_s}}, u"DE"_s, u"1010100"_s},
        {{{number, u"10101"_s}}, u"DE"_s, u""_s},
        {{{number, u"hy-13?"_s}}, u"DE"_s, u"HY-130 HY-131"_s},
        {{{text, u"*ölfilter*"_s}}, u"DE"_s, u"1010090 1010100 1010110"_s},
        {{{text, u"*ölfilter*"_s}, {number, u"*9?"_s}}, u"DE"_s, u"1010090"_s},
        {{{text, u"oil filter"_s}}, u"EN"_s, u"1010100"_s},
        {{{text, u"spray*"_s}}, u"FR"_s, u"5020400"_s}, // has no French text
        {{{text, u"oil*"_s}}, u"FR"_s, u""_s},          // has one
        {{{u"M_BESTNR"_s, u"A B C D"_s}}, u"DE"_s, u"0 ß"_s},
        {{{number, {}}}, u"DE"_s, u""_s},
        {{{number, u"*?"_s}}, u"DE"_s, std::nullopt},
        {{{u"M_GEWICHT"_s, u"0.4"_s}}, u"DE"_s, std::nullopt}, // not in the index
    };
    for (const auto &[criteria, language, found] : cases)
        EXPECT_EQ(Search(criteria, language), found) << criteria[0].second.toStdString();
}

TEST_F(PartIndex, IsNotTrustedWhenItIsDamaged)
{
    const std::vector<std::pair<QString, QString>> criteria = {{u"M_MATNR"_s, u"1010100"_s},
                                                               {u"M_TEXTNR"_s, u"*"_s
                                                                               u"filter"_s}};
    ASSERT_TRUE(Build());
    ASSERT_EQ(Search(criteria), u"1010100"_s);

    const QString name = u"MatIndex/M_TEXTNR_DE.idx.gzip"_s;
    // The intact file is kept for two uses: to undo the damage, and later to pass as a file from a
    // former build.
    const QByteArray sound = catalogue.folder.Read(name);
    catalogue.folder.Write(name, sound.left(sound.size() / 2));
    EXPECT_EQ(Search(criteria), std::nullopt);
    catalogue.folder.Write(name, sound);
    // Putting the file back is enough, so the failed search before has not switched the index off
    // for good.
    ASSERT_EQ(Search(criteria), u"1010100"_s);

    ASSERT_TRUE(Build());
    // The file is whole and readable but belongs to the first build, while the others come from
    // the second. Such a mixture has to be refused like a damaged file.
    catalogue.folder.Write(name, sound); // of another build
    EXPECT_EQ(Search(criteria), std::nullopt);
}

TEST_F(PartIndex, StaysWithTheProgramThatTookOver)
{
    TestReport report;
    int shown = 0;
    report.onShow = [&] {
        ++shown;
        // The inner Build has a report of its own, so it doesn't come back here. It finishes
        // first, and the outer build must then give up without spoiling the new files.
        if (shown == 2) { // while the files are written
            EXPECT_TRUE(Build());
        }
    };
    EXPECT_FALSE(CreateSearchIndexes(catalogue.database, false, ibAlways, report));
    EXPECT_EQ(Search({{u"M_TEXTNR"_s, u"*ölfilter"_s}}), u"1010100"_s);
}

TEST_F(PartIndex, IsEncipheredWithTheDatabase)
{
    const auto files = [&] { return QDir(catalogue.folder.Native(u"MatIndex"_s)).entryList(QDir::Files); };
    ASSERT_TRUE(Build());
    EXPECT_EQ(files().filter(QRegularExpression(u"\\.idx\\.gzip$"_s)).size(), files().size());
    catalogue.database.SetConnected(true);
    catalogue.config.WriteEncryptedString(u"DATABASE\\H2Database\\Password"_s, u"secret"_s);
    ASSERT_TRUE(Build());
    // Comparing with the number of all files shows that no unencrypted file of the first build is
    // left beside the new ones.
    EXPECT_EQ(files().filter(QRegularExpression(u"\\.idx\\.gzip\\.crypt$"_s)).size(), files().size());
    EXPECT_EQ(Search({{u"M_TEXTNR"_s, u"*ölfilter"_s}}), u"1010100"_s);
}
