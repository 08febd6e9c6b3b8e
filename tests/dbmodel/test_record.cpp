/*
 * Checks the record, an ordered list of named text values, and the list of records built on it.
 * Typed values are written as text and converted back when a field is read, so the tests compare
 * both forms. Field names are brought to upper case on the way in, for the letters from a to z.
 * The list tests describe a row order as one joined string, which makes moves, copies and sorts
 * easy to compare.
 */
#include "db/model/record.h"

TEST(Record, FindsFieldsWhateverTheLetterCase)
{
    TVakRecord record;
    record.SetValue(u"k_Sach"_s, u"4711"_s);
    record.SetValue(u"K_GRÖßE"_s, u"L"_s); // only letters from a to z count
    // This overwrites the first value, and the field keeps its place in front.
    record.SetValue(u"K_SACH"_s, u"4712"_s);
    EXPECT_EQ(record.Names(), QStringList({u"K_SACH"_s, u"K_GRÖßE"_s}));
    EXPECT_EQ(record.Value(u"k_sach"_s), u"4712"_s);
    EXPECT_TRUE(record.HasField(u"k_GRÖßE"_s));
    EXPECT_FALSE(record.HasField(u"K_grösse"_s));
    // IndexOfField takes the name as it is, so the caller must pass it in upper case.
    EXPECT_EQ(record.IndexOfField(u"k_sach"_s), -1);

    EXPECT_FALSE(record.FieldByName(u"K_VER"_s));
    // With false a missing field yields empty text; GetValueList throws instead and names the
    // field in upper case.
    EXPECT_EQ(record.GetValues({u"K_VER"_s, u"K_SACH"_s}, false), QStringList({u""_s, u"4712"_s}));
    try {
        record.GetValueList({u"K_SACH"_s, u"k_ver"_s});
        FAIL();
    } catch (const CVException &e) {
        EXPECT_EQ(e.Message(), u"The field K_VER does not exist"_s);
    }
    EXPECT_THROW(record.DeleteField(u"K_VER"_s, true), CVException);
    record.DeleteField(u"k_sach"_s);
    EXPECT_EQ(record.GetAsText(), u"K_GRÖßE = L"_s);
}

TEST(Record, ReadsTypedValuesFromText)
{
    // The temporary record lives until the end of the statement, so the field may safely refer to
    // it while it is read.
    for (const QString &value : {u"yes"_s, u"Ja"_s, u"true"_s, u"1"_s, u"X"_s})
        EXPECT_TRUE(TVakRecord({{u"A"_s, value}}).FieldByName(u"A"_s).GetAsBoolean()) << value.toStdString();
    for (const QString &value : {u""_s, u"0"_s, u"Nein"_s, u"false"_s})
        EXPECT_FALSE(TVakRecord({{u"A"_s, value}}).FieldByName(u"A"_s).GetAsBoolean()) << value.toStdString();

    TVakRecord record;
    // A TDateTime counts days from 30 December 1899, with the time of day as the fraction. The
    // fractions .5 and .125 are exact in binary, which allows comparison without a tolerance.
    const TDateTime noon = 45232.5; // 2 November 2023
    record.SetDateTimeValue(u"D"_s, noon);
    record.SetFloatValue(u"F"_s, -0.125);
    record.SetInt64Value(u"I"_s, Q_INT64_C(-9000000000));
    record.SetBooleanValue(u"B"_s, true);
    EXPECT_EQ(record.Values(), QStringList({u"20231102T120000"_s, u"-0.125"_s, u"-9000000000"_s, u"1"_s}));
    EXPECT_EQ(record.FieldByName(u"D"_s).GetAsDateTime(), noon);
    EXPECT_EQ(record.FieldByName(u"F"_s).GetAsFloat(), -0.125);
    EXPECT_EQ(record.FieldByName(u"I"_s).GetAsInt64(), Q_INT64_C(-9000000000));
    // Zero stands for no date: it is stored as empty text and read back as 0.
    record.SetDateTimeValue(u"D"_s, 0);
    EXPECT_EQ(record.Value(u"D"_s), u""_s);
    EXPECT_EQ(record.FieldByName(u"D"_s).GetAsDateTime(), 0);
    // Eight digits are a date everywhere but in the change stamp.
    const TVakRecord stamps = {{u"T_STAMP"_s, u"00018000"_s}, {u"D"_s, u"20231102"_s}};
    // The tolerance of 1e-4 days is about nine seconds.
    EXPECT_NEAR(stamps.FieldByName(u"T_STAMP"_s).GetAsDateTime(), 21901.5, 1e-4);
    EXPECT_EQ(stamps.FieldByName(u"D"_s).GetAsDateTime(), 45232);
}

TEST(Record, KeepsTheMarkOfUpdatedRows)
{
    const TVakRecord updated = {{u"T_STAMP"_s, u"UPD"_s}};
    TVakRecord copy;
    copy.Assign(updated);
    // The mark survives both the copying and the new stamp, so the copy is updated and deleted at
    // once. Neither UPD nor DEL is a date, hence the 0 below.
    copy.SetValue(u"T_STAMP"_s, u"DEL"_s);
    EXPECT_TRUE(copy.IsUpdated());
    EXPECT_TRUE(copy.IsDeleted());
    EXPECT_EQ(copy.FieldByName(u"T_STAMP"_s).GetAsDateTime(), 0);
    EXPECT_TRUE(updated.IsUpdated());
    EXPECT_FALSE(updated.IsDeleted());
}

TEST(Record, ComparesValues)
{
    const TVakRecord a = {{u"A"_s, u"1"_s}};
    // A field that is missing equals one that is empty, and the order of the fields does not
    // matter.
    const TVakRecord empty = {{u"A"_s, u"1"_s}, {u"B"_s, u""_s}};
    const TVakRecord more = {{u"B"_s, u"x"_s}, {u"A"_s, u"1"_s}};
    const TVakRecord stamped = {{u"A"_s, u"1"_s}, {u"T_STAMP"_s, u"UPD"_s}};
    const struct {
        const TVakRecord &left;
        const TVakRecord &right;
        QStringList ignore;
        bool ignoreStamp, ignoreMissing, equal;
    } cases[] = {
        {a, empty, {}, false, false, true},    {a, more, {}, false, false, false},
        {a, more, {}, false, true, true},      {a, more, {u"b"_s}, false, false, true},
        {empty, more, {}, false, true, false}, {a, stamped, {}, true, false, true},
        {a, stamped, {}, false, false, false},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(c.left.CompareValues(c.right, c.ignore, c.ignoreStamp, c.ignoreMissing), c.equal)
            << c.left.GetAsText().toStdString() << " / " << c.right.GetAsText().toStdString();
        // Swapping the two sides must not change the answer.
        EXPECT_EQ(c.right.CompareValues(c.left, c.ignore, c.ignoreStamp, c.ignoreMissing), c.equal);
    }
    EXPECT_TRUE(a.MatchesValues({}, {}));
    // One name without a value is a mismatch, not an error, while two empty lists match.
    EXPECT_FALSE(a.MatchesValues({u"A"_s}, {}));
    EXPECT_TRUE(more.MatchesValues({u"a"_s}, {u"1"_s}));
}

namespace
{
TVakRecords MakeRecords(const QStringList &values)
{
    TVakRecords records;
    for (const QString &value : values)
        records.Add({{u"A"_s, value}});
    return records;
}

QString Joined(const TVakRecords &records)
{
    QString text;
    for (const TVakRecord &record : records)
        text += record.Value(u"A"_s);
    return text;
}
} // namespace

TEST(Records, MoveRows)
{
    const struct {
        int from, to;
        QString result;
    } moves[] = {{0, 99, u"bcda"_s}, {3, 0, u"dabc"_s}, {1, 2, u"acbd"_s}, {2, -1, u"abcd"_s}, {4, 0, u"abcd"_s}};
    for (const auto &move : moves) {
        TVakRecords records = MakeRecords({u"a"_s, u"b"_s, u"c"_s, u"d"_s});
        records.Move(move.from, move.to);
        EXPECT_EQ(Joined(records), move.result);
    }

    TVakRecords records = MakeRecords({u"a"_s, u"b"_s});
    records.Insert({{u"A"_s, u"c"_s}}, 0);
    // Index -1 appends, which gives cabd, and the exchange with the invalid index 4 is ignored.
    records.Insert({{u"A"_s, u"d"_s}}, -1);
    records.Exchange(0, 4);
    EXPECT_EQ(Joined(records), u"cabd"_s);
    // The source is the list itself, so only the four rows present at the start may be copied, or
    // the loop would not end.
    records.AppendCopies(records);
    EXPECT_EQ(Joined(records), u"cabdcabd"_s);
    // The search starts at index 2 and finds the second a; a negative start, as below, means the
    // beginning.
    EXPECT_EQ(records.IndexOfValues({u"A"_s}, {u"a"_s}, 2), 5);
    EXPECT_EQ(records.IndexOfRecord({{u"A"_s, u"a"_s}}, -3), 1);

    EXPECT_EQ(records.Extract(1).Value(u"A"_s), u"a"_s);
    TVakRecords target = MakeRecords({u"x"_s});
    records.MoveAllTo(target);
    EXPECT_EQ(Joined(target), u"xcbdcabd"_s);
    EXPECT_EQ(records.Count(), 0);
    // Reading or deleting at an invalid index throws, unlike moving and exchanging.
    EXPECT_THROW(records.GetRecord(0), EListError);
    EXPECT_THROW(target.Delete(-1), EListError);
}

TEST(Records, SortByFields)
{
    TVakRecords records;
    for (const auto &[pos, name] : {std::pair(u"10"_s, u"b"_s), {u"9"_s, u"B"_s}, {u"9"_s, u"a"_s}})
        records.Add({{u"A"_s, pos + name}, {u"POS"_s, pos}, {u"NAME"_s, name}});
    // As text, 10 comes before 9, and a comes before B because the letter case is ignored.
    records.SortByFields({u"POS"_s, u"NAME"_s});
    EXPECT_EQ(Joined(records), u"10b9a9B"_s);
    // The second argument makes numbers compare by value, so 9 comes before 10.
    records.SortByFields({u"pos"_s, u"NAME"_s}, true);
    EXPECT_EQ(Joined(records), u"9a9B10b"_s);
    // The empty name is skipped. B and b are equal here, so the position decides between them, 9
    // before 10.
    records.SortByFieldKinds({u"NAME"_s, u""_s, u"POS"_s}, {feNormal, feNormal, feZahl});
    EXPECT_EQ(Joined(records), u"9a9B10b"_s);
    // By character code the capital B comes before a and b.
    records.SortByFieldKinds({u"NAME"_s}, {feBinary});
    EXPECT_EQ(Joined(records), u"9B9a10b"_s);

    records.Add({{u"A"_s, u"x"_s}, {u"POS"_s, u"1"_s}});
    // The new row has no NAME. The sort must fail before it moves a row, so the order below is the
    // old one.
    EXPECT_THROW(records.SortByFields({u"POS"_s, u"NAME"_s}), CVException);
    EXPECT_EQ(Joined(records), u"9B9a10bx"_s);
}
