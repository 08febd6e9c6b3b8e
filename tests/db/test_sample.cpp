/*
 * Checks the sample catalogue's text files and the reader that turns them into records. The
 * fixture copies the project file into a temporary folder and loads it, so that the tests read
 * their rows against the table description of that configuration. Two tests take the real sample:
 * one follows the references between its tables in memory, the other writes the tables to a new
 * database and queries them. The other two pass short texts through Read to pin down the rules of
 * the format and the line given with a mistake.
 */
#include "config/config_facade.h"
#include "db/customer_tables.h"
#include "db/record_filter.h"
#include "db/sample_reader.h"

#include "dbbackends/native_database.h"
#include "support/java_test.h"
#include "support/stored_temp_dir.h"

namespace
{
const QString sampleFolder = QStringLiteral(SOURCE_DIR "/sample");

// The sample's project file in a folder of its own, for it may be written.
class Sample : public testing::Test
{
protected:
    Sample()
    {
        QFile::copy(sampleFolder + "/catalogue.cvk"_L1, folder.Native(u"catalogue.cvk"_s));
        config.SetMainConfigFile(folder.Path(u"catalogue.cvk"_s), true);
    }

    // Writes the text to rows/rows.txt but reads the whole folder rows, so a test can first lay a
    // file beside it that the text refers to.
    SampleTables Read(const QByteArray &text)
    {
        folder.Write("rows/rows.txt"_L1, text);
        return ReadSampleTables(folder.Path(u"rows"_s), *config.GetDataBaseDescription());
    }

    // Declared before config, so the folder exists before the configuration is loaded from it and
    // is removed after the configuration is gone.
    StoredTempDir folder;
    TVakConfigExe config;
};

// The set merges equal values, so a reference made by many rows is checked once. The values keep
// the order of fields, which matters when two results are compared.
QSet<QStringList> Values(const SampleTables &tables, const QString &table, const QStringList &fields)
{
    QSet<QStringList> values;
    for (const TVakRecord &record : tables.at(table))
        values.insert(record.GetValueList(fields));
    return values;
}
} // namespace

TEST_F(Sample, IsComplete)
{
    QStringList messages, tablesToAdd;
    EXPECT_TRUE(CheckConfiguredFields(config, GetCustomerFieldDefs(), messages, tablesToAdd))
        << messages.join(u'\n').toStdString();
    const SampleTables tables = ReadSampleTables(PathMap::FromNative(sampleFolder), *config.GetDataBaseDescription());

    // Whatever a row names is there.
    const struct {
        QString table;
        // Paired by position with targetFields, since whole value lists are compared: in KAPITEL,
        // K_VSPRACH stands against K_SPRACH and K_VKNOTEN against K_KNOTEN.
        QStringList fields;
        QString target;
        QStringList targetFields;
    } references[] = {
        {u"KATALOG"_s, {u"K_MATNR"_s}, u"MAT"_s, {u"M_MATNR"_s}},
        {u"KATALOG"_s, {u"K_SACH"_s}, u"KATALOG"_s, {u"K_VARI"_s}},
        {u"PREISE"_s, {u"P_MATNR"_s}, u"MAT"_s, {u"M_MATNR"_s}},
        {u"S_ITEMS"_s, {u"SI_MATNR"_s}, u"MAT"_s, {u"M_MATNR"_s}},
        {u"S_ITEMS"_s, {u"SI_ST_NR"_s}, u"S_SET"_s, {u"ST_ST_NR"_s}},
        {u"S_CHAIN"_s, {u"SC_MATNR"_s}, u"MAT"_s, {u"M_MATNR"_s}},
        {u"S_CHAIN"_s, {u"SC_ST_SOURCE"_s}, u"S_SET"_s, {u"ST_ST_NR"_s}},
        {u"S_CHAIN"_s, {u"SC_ST_DEST"_s}, u"S_SET"_s, {u"ST_ST_NR"_s}},
        {u"IMAGES"_s, {u"I_TIFFNAME"_s}, u"KATALOG"_s, {u"K_VARI"_s}},
        {u"IMAGES"_s, {u"I_IMAGES"_s}, u"POOLENTRY"_s, {u"PE_IMAGES"_s}},
        {u"POOLENTRY"_s, {u"PE_IMAGES"_s}, u"POOL"_s, {u"P_IMAGES"_s}},
        {u"LINKS"_s, {u"L_IMAGES"_s}, u"IMAGES"_s, {u"I_IMAGES"_s}},
        {u"KAPITEL"_s, {u"K_VSPRACH"_s, u"K_VKNOTEN"_s}, u"KAPITEL"_s, {u"K_SPRACH"_s, u"K_KNOTEN"_s}},
        {u"KAPITEL"_s, {u"K_DSPRACH"_s, u"K_NR"_s}, u"DOKU"_s, {u"D_SPRACH"_s, u"D_NR"_s}},
        {u"DOKULINK"_s, {u"D_DSPRACH"_s, u"D_NR"_s}, u"DOKU"_s, {u"D_SPRACH"_s, u"D_NR"_s}},
        {u"STRUKT"_s, {u"S_VKNOTEN"_s}, u"STRUKT"_s, {u"S_KNOTEN"_s}},
        {u"STRUKT"_s, {u"S_ICON"_s}, u"ICONS"_s, {u"I_ICON"_s}},
        {u"ESTRUCT"_s, {u"ES_KEYDEST"_s}, u"ESTRUCT"_s, {u"ES_KEY"_s}},
        {u"ESTRUCT"_s, {u"ES_DESTSCHEMAENTRY"_s}, u"ESCHEMAENTRY"_s, {u"EH_SCHEMAENTRY"_s}},
        {u"EHOTSPOT"_s, {u"EH_ITEMID"_s}, u"EITEMS"_s, {u"EI_ITEMID"_s}},
        {u"EPARTLINK"_s, {u"EP_PARTNO"_s}, u"EPARTS"_s, {u"EP_PARTNO"_s}},
        {u"EPARTS"_s, {u"EP_LINKPARTNO"_s}, u"MAT"_s, {u"M_MATNR"_s}},
        {u"EMECHLINK"_s, {u"EM_KVARI"_s}, u"KATALOG"_s, {u"K_VARI"_s}},
        {u"U_PRODUCTS"_s, {u"P_KEY"_s}, u"U_PRODTEXT"_s, {u"P_KEY"_s}},
        {u"U_PRODUCTS"_s, {u"P_MODNO"_s}, u"STRUKT"_s, {u"S_KVARI"_s}},
        {u"U_SERNO"_s, {u"U_MODNO"_s}, u"U_PRODUCTS"_s, {u"P_MODNO"_s}},
        {u"U_PRODTEXT"_s, {u"P_PICTO"_s}, u"ICONS"_s, {u"I_ICON"_s}},
        {u"MAT"_s, {u"M_BILD"_s}, u"ICONS"_s, {u"I_ICON"_s}},
    };
    for (const auto &reference : references) {
        const QSet<QStringList> targets = Values(tables, reference.target, reference.targetFields);
        for (const QStringList &value : Values(tables, reference.table, reference.fields)) {
            // The last field alone decides whether a row refers to anything. A KAPITEL row with
            // K_VSPRACH filled and K_VKNOTEN empty passes, while one with both filled needs its
            // target.
            EXPECT_TRUE(value.last().isEmpty() || targets.contains(value))
                << reference.table.toStdString() << ": " << value.join(u'/').toStdString();
        }
    }
    // S_TYP chooses the table and field in which S_KVARI is looked up. An entry with K and HL.25
    // needs a KATALOG row whose K_VARI is HL.25; entries of other types are skipped.
    const QMap<QString, std::pair<QString, QString>> startTypes = {{u"K"_s, {u"KATALOG"_s, u"K_VARI"_s}},
                                                                   {u"E"_s, {u"ESTRUCT"_s, u"ES_KEY"_s}},
                                                                   {u"D"_s, {u"KAPITEL"_s, u"K_KNOTEN"_s}}};
    for (const TVakRecord &entry : tables.at(u"STRUKT"_s)) {
        const auto target = startTypes.find(entry.Value(u"S_TYP"_s));
        if (target != startTypes.end()) {
            EXPECT_TRUE(Values(tables, target->first, {target->second}).contains({entry.Value(u"S_KVARI"_s)}))
                << entry.GetAsText().toStdString();
        }
    }
    // E_FELD is table and field joined by a dot, and E_VALUE is the E_NAME under which the tokens
    // of that field must be listed in ENUM.
    for (const TVakRecord &link : tables.at(u"ENUMLINK"_s)) {
        const QStringList name = link.Value(u"E_FELD"_s).split(u'.');
        ASSERT_TRUE(config.GetDataBaseDescription()->IsEnumField(name[0], name[1]));
        for (const QStringList &value : Values(tables, name[0], {name[1]})) {
            // A cell can hold several tokens. From <SOE>a</SOE><SOE>b</SOE> the removal leaves
            // a</SOE>b</SOE>, and the split gives a and b without the empty rest. A cell without
            // marks is one token, an empty cell none.
            for (const QString &token : QString(value[0]).remove(u"<SOE>"_s).split(u"</SOE>"_s, Qt::SkipEmptyParts)) {
                EXPECT_TRUE(
                    Values(tables, u"ENUM"_s, {u"E_NAME"_s, u"E_TOKEN"_s}).contains({link.Value(u"E_VALUE"_s), token}))
                    << token.toStdString();
            }
        }
    }
    for (const TVakRecord &document : tables.at(u"DOKU"_s))
        EXPECT_TRUE(QFile::exists(sampleFolder + "/documents/"_L1 + document.Value(u"D_FILE"_s)));

    // Every position has its hotspot on the sheet that shows it, and every hotspot its position.
    for (const TVakRecord &image : tables.at(u"IMAGES"_s)) {
        QSet<QString> positions, hotspots;
        for (const TVakRecord &entry : tables.at(u"KATALOG"_s)) {
            // A sheet is known by K_VARI and K_BLATT together, so the same position on another
            // sheet of the assembly does not count here.
            if (entry.Value(u"K_VARI"_s) == image.Value(u"I_TIFFNAME"_s) &&
                entry.Value(u"K_BLATT"_s) == image.Value(u"I_BLATT"_s))
                positions.insert(entry.Value(u"K_POS"_s));
        }
        for (const TVakRecord &link : tables.at(u"LINKS"_s)) {
            // Links of kind G are left out of the comparison, as they have no position on this
            // sheet to match.
            const bool leadsElsewhere = link.Value(u"L_ART"_s) == "G"_L1;
            if (link.Value(u"L_IMAGES"_s) == image.Value(u"I_IMAGES"_s) && !leadsElsewhere)
                hotspots.insert(link.Value(u"L_TEXT"_s));
        }
        // Comparing the sets covers both directions: a position without a hotspot fails just as a
        // hotspot without a position does. Several rows with one position count once.
        EXPECT_EQ(positions, hotspots) << image.Value(u"I_TIFFNAME"_s).toStdString();
    }
}

TEST_F(Sample, WorksInADatabase)
{
    StartJava();
    TVakDbsExe database;
    database.SetConfig(&config);
    // The steps build on each other: configuration, creation, connection, then writing. The
    // assertion ends the test here if there is no database to fill.
    ASSERT_TRUE(database.CreateDatabase(true));
    database.SetConnected(true);
    const SampleTables tables = ReadSampleTables(PathMap::FromNative(sampleFolder), *config.GetDataBaseDescription());
    WriteSampleTables(database, tables);
    for (const auto &[name, records] : tables)
        EXPECT_EQ(database.GetTableRecordCount(name), records.Count()) << name.toStdString();

    QBuffer drawing;
    drawing.open(QIODevice::ReadWrite);
    // The records read from the text hold just the path of a drawing in P_DATA. Comparing the blob
    // with the file shows that the content was stored, not the path.
    ASSERT_TRUE(database.ReadBlob(u"POOL"_s, {u"P_IMAGES"_s}, {u"HY-110"_s}, u"P_DATA"_s, drawing));
    QFile file(sampleFolder + "/drawings/HY-110.svg"_L1);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(drawing.data(), file.readAll());

    // The engine of machine 345, with its price and, for want of a French text, an English one.
    config.WriteBool(u"USER\\SNRFilter\\Filter0\\FilterAktiv"_s, true);
    config.WriteStringList(u"USER\\SNRFilter\\Filter0\\FilterValue"_s, {u"345"_s});
    // Has to follow the two writes above, as the filter takes its values from the configuration at
    // this moment.
    database.GetFilter().LoadFromConfig(config, nullptr);
    TVakRecords entries;
    database.GetRecords(entries, u"KATALOG"_s, {u"K_VARI"_s, u"K_POS"_s}, {u"HL.25"_s, u"1"_s});
    // Works on the list in place: the query fetches the rows at position 1 of HL.25 whatever
    // machine they are for, and the filter leaves the one that fits 345.
    database.GetFilter().FilterRecords(u"KATALOG"_s, entries);
    ASSERT_EQ(entries.Count(), 1);
    const TVakRecord &engine = entries.GetRecord(0);
    EXPECT_EQ(engine.Value(u"K_SACH"_s), u"MO-200"_s);
    EXPECT_EQ(database.GetKatalogPrice({u"HL.25"_s}, engine.Value(u"K_LFDNR"_s)), u"4980.00"_s);
    EXPECT_EQ(database.GetMaterialText({u"5020400"_s}, u"FR"_s, true), u"Spray nozzle"_s);
}

TEST_F(Sample, RowsFollowTheRulesOfTheFormat)
{
    // Must exist before the text is read, because P_DATA below names it and a missing file counts
    // as a mistake.
    folder.Write("rows/a.svg"_L1);
    // A line with an equals sign sets a value for the rows after it, and the line with bars names
    // the columns. A row's own cell wins: x has K_MENGE 2, while y leaves the cell out and gets 1.
    // {K_MATNR} stands for the value of the row at hand, even though its column is named later.
    const SampleTables tables = Read(R"(
        # comment
        [KATALOG]
        K_SACH = {K_MATNR}
        K_MENGE = 1
        K_MATNR | K_MENGE
        K_VARI = A
        x | 2
        y
        K_VARI = B
        z

        [MAT]
        M_MATNR | M_TEXTNR:DE | M_TEXTNR:EN
        x       | Schraube    | Screw
        y       |             | Nut\nM8
        z

        [POOL]
        P_DATA = {P_IMAGES}.svg
        P_IMAGES
        a)");
    const TVakRecords &rows = tables.at(u"KATALOG"_s);
    ASSERT_EQ(rows.Count(), 3);
    const QStringList fields = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s, u"K_SEQNR"_s, u"K_SACH"_s, u"K_MENGE"_s};
    // The text gives neither K_LFDNR nor K_SEQNR; the reader counts them within a K_VARI. Under A,
    // x and y get 00001 and 00002, and z under B begins again at 00001.
    EXPECT_EQ(rows.GetRecord(0).GetValueList(fields).join(u'|'), u"A||00001|1|x|2"_s);
    EXPECT_EQ(rows.GetRecord(1).GetValueList(fields).join(u'|'), u"A||00002|2|y|1"_s);
    EXPECT_EQ(rows.GetRecord(2).GetValueList(fields).join(u'|'), u"B||00001|1|z|1"_s);

    const TVakRecords &parts = tables.at(u"MAT"_s);
    const TVakRecords &texts = tables.at(u"SPRACHE"_s);
    // A column with a language yields a row in SPRACHE for each filled cell: two for x, one for y
    // and none for z. The English text of y is therefore the one at index 2.
    ASSERT_EQ(texts.Count(), 3);
    // In the raw string \n is a backslash and a letter, which the reader turns into a carriage
    // return and a line feed.
    EXPECT_EQ(texts.GetRecord(2).Value(u"S_BENENN"_s), u"Nut\r\nM8"_s);
    EXPECT_EQ(texts.GetRecord(2).Value(u"S_FELD"_s), u"MAT.M_TEXTNR"_s);
    // The part and its text are tied by the same generated number. Part z has no text, so its
    // number stays empty.
    EXPECT_EQ(texts.GetRecord(2).Value(u"S_TEXTNR"_s), parts.GetRecord(1).Value(u"M_TEXTNR"_s));
    EXPECT_EQ(parts.GetRecord(2).Value(u"M_TEXTNR"_s), QString());
    EXPECT_EQ(tables.at(u"POOL"_s).GetRecord(0).Value(u"P_DATA"_s), folder.Path(u"rows\\a.svg"_s));
}

TEST_F(Sample, MistakesAreReportedWithTheirLine)
{
    const std::pair<QByteArray, int> cases[] = {
        {"M_MATNR\nx", 1},
        {"[MATERIAL]", 1},
        {"[MAT]\nM_MATNR | M_COLOUR", 2},
        {"[MAT]\nM_COLOUR = 1", 2},
        {"[MAT]\nM_MATNR:DE", 2},
        {"[MAT]\nM_MATNR\nx | y", 3},
        {"[MAT]\nM_MATNR\nx\n\nx", 5},
        {"[MAT]\nM_MATNR\na number with more than thirty characters", 3},
        {"[KATALOG]\nK_VARI | K_SEQNR\nx | first", 3},
        {"[POOL]\nP_IMAGES | P_DATA\nx | missing.svg", 3},
    };
    for (const auto &[text, line] : cases) {
        try {
            Read(text);
            // Reached only if the reader accepted the faulty text.
            ADD_FAILURE() << text.toStdString();
        } catch (const CVException &e) {
            EXPECT_TRUE(GetExceptionTextW(e).startsWith(u"rows.txt, %1: "_s.arg(line)))
                << GetExceptionTextW(e).toStdString();
        }
    }
}
