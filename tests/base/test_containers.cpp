/*
 * Fills the keyed maps and reads them back by key and by position, in sorted and in insertion
 * order, and sends events through a chain of handlers. Positions follow the current order, so a
 * removal shifts the later ones, and the tests check that keys and positions still agree
 * afterwards. The handlers share one owner object and are asked in the order in which they were
 * created.
 */
#include "base/containers.h"

#include <gtest/gtest.h>

TEST(Containers, SortedMapsFollowTheCodeUnits)
{
    TMapStrToStr map;
    for (const auto &key : {u"b"_s, u"A"_s, u"a"_s, u"A"_s})
        map.SetValue(key, key + u'1');
    // The second "A" overwrites the first. Capitals come before small letters, as 0x41 is less
    // than 0x61.
    EXPECT_EQ(map.Keys(), (QStringList{u"A"_s, u"a"_s, u"b"_s}));
    EXPECT_EQ(map.IndexOf(u"B"_s), -1);
    EXPECT_EQ(map.GetValueAt(1), u"a1"_s);
    map.Delete(0);
    // Without sorting the present order stays and a new key goes to the end, even one that was
    // deleted before.
    map.SetSorted(false);
    map.SetValue(u"A"_s, u"again"_s);
    EXPECT_EQ(map.Keys(), (QStringList{u"a"_s, u"b"_s, u"A"_s}));
    EXPECT_EQ(map.IndexOf(u"A"_s), 2);
    EXPECT_THROW(map.GetKeyAt(3), EListError);

    TMapIntToInt numbers;
    // With the extreme values a comparison by subtraction would overflow. The right order is
    // minimum, -5, 3, 7, maximum.
    for (int key : {7, std::numeric_limits<int>::max(), -5, std::numeric_limits<int>::min(), 3})
        numbers.SetValue(key, key / 2);
    EXPECT_EQ(numbers.GetKeyAt(1), -5);
    EXPECT_EQ(numbers.GetValueDef(std::numeric_limits<int>::min()), std::numeric_limits<int>::min() / 2);
}

TEST(Containers, RemovingKeepsKeysAndPositionsTogether)
{
    for (const bool sorted : {true, false}) {
        KeyedMap<int, std::unique_ptr<QObject>> map(sorted);
        // 37 and 100 have no common divisor, so this gives 100 different keys in the order 0, 37,
        // 74, 11. Once 37 and the first key, 0, are gone, 1 leads the sorted map and 74 the other.
        for (int key = 0; key < 100; ++key)
            map.SetValue(key * 37 % 100, std::make_unique<QObject>());
        const QPointer<QObject> owned = map.GetObject(37);
        map.Remove(37); // before the order was ever asked for
        EXPECT_FALSE(owned);
        EXPECT_FALSE(map.GetObject(37));
        map.Remove(map.GetKeyAt(0));
        map.Remove(1000);
        ASSERT_EQ(map.Count(), 98);
        for (int i = 0; i < map.Count(); ++i)
            EXPECT_EQ(map.IndexOf(map.GetKeyAt(i)), i);
        EXPECT_EQ(map.GetKeyAt(0), sorted ? 1 : 74);
    }
}

TEST(Containers, DelimitedTextSurvivesTheSeparator)
{
    TMapStrToStr map;
    map.SetValue(u"x;1"_s, u"a"_s);
    // A separator inside a key becomes an underscore, or reading the text back would split the
    // key.
    EXPECT_EQ(map.GetDelimitedText(u";"_s), u"x_1;a;"_s);
    map.SetDelimitedText(u";"_s, u"k;v;odd"_s);
    EXPECT_EQ(map.Keys(), QStringList{u"k"_s});
}

TEST(Containers, EventHandlersAreAskedInOrderUntilOneHandles)
{
    QObject owner;
    QString asked;
    TObjectMethodeHandler first(&owner);
    auto second = std::make_unique<TObjectMethodeHandler>(&owner);
    TObjectMethodeHandler third(&owner);
    const auto note = [&](QChar name, bool handles) {
        return [&asked, name, handles](QObject *, QEvent *event, bool &handled) {
            if (event->type() != QEvent::User)
                return;
            asked += name;
            handled = handles;
        };
    };
    first.OnMessage = note(u'1', false);
    second->OnMessage = note(u'2', true);
    third.OnMessage = note(u'3', false);
    QEvent event(QEvent::User);
    QCoreApplication::sendEvent(&owner, &event);
    EXPECT_EQ(asked, u"12"_s);
    // The second handler had stopped the first event before the third was asked. Without it the
    // same event adds "13".
    second.reset();
    QCoreApplication::sendEvent(&owner, &event);
    EXPECT_EQ(asked, u"1213"_s);
}
