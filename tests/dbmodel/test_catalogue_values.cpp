/*
 * Checks the small value types of the model: filter criteria, order addresses, chapter positions
 * and string collections. The tests build the objects directly and read them back, without a
 * database. Much of the checking concerns what a repeated, empty or malformed entry does to a
 * collection, and whether insertion order or sorted order comes back. The address tests also go
 * through a TVakRecord, from which an address loads its fields.
 */
#include "db/model/chapter_position.h"
#include "db/model/filter_criteria.h"
#include "db/model/order_addresses.h"
#include "db/model/record.h"
#include "db/model/string_sets.h"

TEST(FilterCriterion, AcceptsTheValuesOfItsKind)
{
    // The largest signed 64-bit number is accepted and its successor refused. A date needs eight
    // digits that form a real day: 29 February 2024 passes, day 00 does not. Empty text is a value
    // for fkText but not for fkNumeric.
    const struct {
        FilterKind kind;
        QString text;
        bool valid;
    } cases[] = {
        {fkNumeric, u"-12"_s, true},
        {fkNumeric, u"9223372036854775807"_s, true},
        {fkNumeric, u"9223372036854775808"_s, false},
        {fkNumeric, u"12a"_s, false},
        {fkNumeric, u""_s, false},
        {fkDate, u"20240229"_s, true},
        {fkDateField, u"20240200"_s, false},
        {fkDate, u"2024022"_s, false},
        {fkDate, u"2024-2-9"_s, false},
        {fkText, u""_s, true},
    };
    for (const auto &c : cases) {
        TVakFilterTyp typ;
        typ.Art = c.kind;
        typ.AddValue(c.text);
        // The second call must change nothing: a valid value still counts once, an invalid one
        // leaves the count at 0.
        typ.AddValue(c.text);
        EXPECT_EQ(typ.ValueCount(), c.valid ? 1 : 0) << c.kind << " " << c.text.toStdString();
    }
    EXPECT_EQ(GetFilterKindFieldTypes(fkEnumSetField), 0x0800);
    EXPECT_EQ(GetFilterKindFieldTypes(9), 1);
}

TEST(FilterCriterion, OffersPresetAndFormerValues)
{
    TVakFilterTyp typ;
    typ.Filtername = u"SNR"_s;
    typ.AddDefaultValues({u"x"_s, u"7"_s, u"x"_s});
    // Of these six texts only 8 may remain, and only once: 7 is already a preset, and the two
    // placeholder texts and the empty text are no values.
    for (const QString &text : {u"7"_s, u"<Kein>"_s, u"mehrere Werte"_s, u""_s, u"8"_s, u"8"_s})
        typ.AddHistoryValue(text);
    EXPECT_EQ(typ.FilterLookupValues, QStringList({u"8"_s}));

    typ.AddValue(u"5"_s);
    // Without FilterCombo the reset leaves the chosen 5 alone; with it, the value is replaced.
    typ.ResetToFirstDefault();
    EXPECT_EQ(typ.FilterValue, QStringList({u"5"_s}));
    typ.FilterCombo = true;
    typ.ResetToFirstDefault(); // the first preset is no number
    EXPECT_EQ(typ.FilterValue, QStringList());
    typ.RemoveInvalidValues(typ.FilterPreValues);
    EXPECT_EQ(typ.FilterPreValues, QStringList({u"7"_s}));
    EXPECT_EQ(typ.GetCaption(u"DE"_s), u"(SNR)"_s);

    QObject control;
    AttachFilterName(&control, u"first"_s);
    // A second name replaces the first one on the same object.
    AttachFilterName(&control, u"last"_s);
    EXPECT_EQ(GetAttachedFilterName(&control), u"last"_s);
}

namespace
{
TVakBestAdress MakeAdress(std::initializer_list<std::pair<AdressField, QString>> fields)
{
    TVakBestAdress address;
    for (const auto &[field, text] : fields)
        address.SetField(field, text);
    return address;
}
} // namespace

TEST(OrderAddresses, AreListedOnce)
{
    TBestAdressRecords list;
    EXPECT_TRUE(list.Add(MakeAdress({{afName, u"Meyer"_s}})));
    // An additional id does not make the address a new one, but a different letter case in the
    // name does.
    EXPECT_FALSE(list.Add(MakeAdress({{afName, u"Meyer"_s}, {afAdressId, u"5"_s}})));
    EXPECT_FALSE(list.Add(MakeAdress({{afAdressId, u"5"_s}})));
    EXPECT_TRUE(list.Add(MakeAdress({{afName, u"MEYER"_s}})));
    list.Delete(0);
    // After the deletion the upper-case entry stands at index 0, which shows that the refused
    // addresses left nothing in between.
    EXPECT_EQ(list.GetItem(0)->GetField(afName), u"MEYER"_s);
    EXPECT_EQ(list.GetItem(-1), nullptr);
}

TEST(OrderAddresses, NameTheFirstMissingField)
{
    TBestAdressRecords list;
    list.required = DefaultRequiredAdressFields(akBuyer);
    list.required[afEmail] = true;
    // The street is a single blank, which counts as missing just like an empty field.
    TVakBestAdress address = MakeAdress({{afName2, u"A"_s}, {afStreet, u" "_s}, {afZip, u"1"_s}, {afCity, u"B"_s}});
    EXPECT_EQ(FirstMissingRequiredField(address, list), afStreet);
    address.SetField(afStreet, u"C"_s);
    // A mail address that is empty, has two @ signs or contains a letter beyond ASCII is reported
    // like a missing one.
    for (const QString &mail : {u""_s, u"a@b@c"_s, u"ä@b.de"_s}) {
        address.SetField(afEmail, mail);
        EXPECT_EQ(FirstMissingRequiredField(address, list), afEmail) << mail.toStdString();
    }
    address.SetField(afEmail, u"a@b.de"_s);
    EXPECT_EQ(FirstMissingRequiredField(address, list), -1);
}

TEST(OrderAddresses, ComeFromTheOrderHeader)
{
    TVakRecord record;
    // Each column holds its own number, so the value read back tells which column a field came
    // from, for example 12 for afKndID.
    for (int n = 1; n <= 12; ++n)
        record.SetValue(u"B_RECH"_s + QString::number(n), QString::number(n));
    TVakBestAdress address;
    address.LoadFromRecord(akBill, record);
    EXPECT_EQ(address.GetField(afKndID), u"12"_s);
    EXPECT_EQ(address.GetField(afName), u"1"_s);
    EXPECT_EQ(address.GetField(afUrl), u"11"_s);
    EXPECT_THROW(address.LoadFromRecord(akDeliver, record), CVException);
    EXPECT_EQ(IndexOfAdressField(u"Zip"_s), afZip);
    // The names are case-sensitive, and an unknown one gives 0, not -1.
    EXPECT_EQ(IndexOfAdressField(u"ZIP"_s), 0);
}

TEST(ChapterPosition, TellsEntriesFromNodes)
{
    TDokuKapitelPosition position;
    position.SetPosition(u"DE"_s, {u"0"_s}, {});
    EXPECT_TRUE(position.IsRootNode());
    // The arguments are read from the object that is being changed, so the old path must survive
    // until the new one is built.
    position.SetPosition(position.GetSprache(), {position.GetPositionKnoten(), u"1"_s}, {});
    EXPECT_TRUE(position.IsNode());
    EXPECT_FALSE(position.IsRootNode());
    position.SetPosition(u"DE"_s, {u"0"_s}, u"5"_s);
    EXPECT_TRUE(position.IsEntry());
    EXPECT_FALSE(position.IsRootNode());

    TKapitelVerwendung met;
    // One call records both ends of the use, the entry in DE and the node in EN. The root node of
    // DE is not contained, although it shares the path of the recorded entry.
    met.Add(u"DE"_s, {u"0"_s}, u"5"_s, u"EN"_s, {u"7"_s, u"A"_s});
    EXPECT_TRUE(met.Contains(position));
    position.SetNode(u"EN"_s, {u"7"_s, u"A"_s});
    EXPECT_TRUE(met.Contains(position));
    position.SetRootNode(u"DE"_s);
    EXPECT_FALSE(met.Contains(position));

    TDokuRootKnotenData data;
    data.SetStartPosition(u"DE"_s, true, position);
    data.SetStartPosition(u"EN"_s, true, position);
    // The second start position for DE replaces the first, so the count stays at 2.
    data.SetStartPosition(u"DE"_s, false, position);
    EXPECT_EQ(data.GetCount(), 2);
    EXPECT_FALSE(data.Find(u"DE"_s)->Enabled);
}

TEST(StringSets, KeepOrderAndAnswers)
{
    TCVBTreeStringExList pairs;
    for (const QString &text : {u"k3"_s, u"K2"_s, u"K10"_s, u"K1"_s, u"K2"_s})
        pairs.AddPair(text, QString::number(pairs.CopyToList().size()));
    // The numbers are the sizes before each insertion. The second K2 would have brought 4 but the
    // first answer, 1, stays; k3 falls out because the prefix is case-sensitive. The order is that
    // of text, so K10 comes before K2.
    EXPECT_EQ(pairs.CopyToArray(u"K"_s), TextPairs({{u"K1"_s, u"3"_s}, {u"K10"_s, u"2"_s}, {u"K2"_s, u"1"_s}}));

    // A queue in which each tuple waits once.
    TCVStringsBTree queue;
    for (const QStringList &tuple : {QStringList{u"1"_s}, {u"1"_s, u"A"_s}, {u"1"_s}, {u"0"_s}})
        queue.AddStrings(tuple);
    QList<QStringList> visited;
    while (queue.GetCount() > 0) {
        // The front tuple is noted before it is deleted by value; its successor then moves to
        // index 0, and the loop ends when the queue is empty.
        visited.append(queue.GetItem(0));
        EXPECT_TRUE(queue.Delete(queue.GetItem(0)));
    }
    EXPECT_EQ(visited, QList<QStringList>({{u"1"_s}, {u"1"_s, u"A"_s}, {u"0"_s}}));
    EXPECT_FALSE(queue.ContainsValues({u"0"_s}));

    TBlackWhiteCache2Strings cache;
    cache.AddWhite(u"B"_s, u"1"_s);
    cache.AddWhite(u"A"_s, u"2"_s);
    cache.AddBlack(u"A"_s, u"2"_s);
    // Clearing the black pairs must leave the white ones, including A/2, which was in both sets.
    cache.ClearBlack();
    EXPECT_FALSE(cache.IsBlack(u"A"_s, u"2"_s));
    EXPECT_EQ(cache.GetWhitePairs(), TextPairs({{u"A"_s, u"2"_s}, {u"B"_s, u"1"_s}}));
}
