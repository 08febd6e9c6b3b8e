/*
 * Checks what crosses the C-style boundary to a host program: records flattened into char16_t
 * strings and read back, streams lent out as raw pointers, callbacks that fill buffers of a given
 * size, and a plugin's field definitions. The tests for records and streams hand each allocation
 * to the matching release function, since the receiving side holds only bare pointers. The last
 * test looks up delivery terms by code.
 */
#include "db/api_records.h"
#include "db/delivery_terms.h"
#include "db/order_list_callbacks.h"
#include "db/plugin_hooks.h"

#include "base/string_lists.h"

#include <gtest/gtest.h>

TEST(HostRecords, CrossTheBoundaryAndComeBack)
{
    TVakRecords records;
    // Even an empty list gives an array whose first entry is the closing null pointer, so it has
    // to be freed like a filled one.
    char16_t **none = RecordsToApiArray(records);
    EXPECT_EQ(none[0], nullptr);
    FreeApiRecordSet(none);

    // The second character of K_VARI takes two char16_t units and K_VER is empty; both must
    // survive the trip.
    records.Add({{u"K_VARI"_s, u"ä\U0001F527"_s}, {u"K_VER"_s, u""_s}});
    records.Add({{u"K_VARI"_s, u"2"_s}, {u"K_VER"_s, u"B"_s}});
    char16_t **texts = RecordsToApiArray(records);
    TVakRecords copies;
    // This record must be gone afterwards: the count of 2 shows that reading replaces the list
    // instead of adding to it.
    copies.Add({{u"OLD"_s, u"1"_s}});
    ApiTextsToRecords(texts, copies);
    FreeApiRecordSet(texts);
    ASSERT_EQ(copies.Count(), 2);
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(copies.GetRecord(i).SameValues(records.GetRecord(i))) << i;
    // Equal names would not be enough here: both records must hold the same implicitly shared
    // list, not a copy for each row.
    EXPECT_TRUE(copies.GetRecord(0).Names().isSharedWith(copies.GetRecord(1).Names()));

    // Three strings are one pair and a name without a value. The leftover b is dropped, and what
    // was written as a is found as A.
    char16_t *odd = WideStringsToNullBasedStringW({u"a"_s, u"1"_s, u"b"_s});
    TVakRecord record;
    ApiTextToRecord(odd, record);
    FreeWideChars(odd);
    EXPECT_EQ(record.FieldCount(), 1);
    EXPECT_EQ(record.ValueOrEmpty(u"A"_s), u"1"_s);
}

TEST(HostRecords, LentMemoryStaysUntilItIsReleased)
{
    const auto lend = [](const QByteArray &content) {
        auto stream = std::make_unique<TFastMemoryStream>();
        stream->open(QIODevice::WriteOnly);
        stream->write(content);
        // The stream is given away here, so the pointer that comes back is the only handle left
        // for releasing it.
        return LendToHost(std::move(stream));
    };
    const char *first = lend("first");
    const char *second = lend("second");
    // This pointer was never lent, so the call must leave both streams alone.
    ReleaseHostStream("unknown");
    ReleaseHostStream(first);
    // Releasing the first stream must not touch the second. The length is given, so the comparison
    // needs no terminator behind the content.
    EXPECT_EQ(QByteArray(second, 6), "second");
    ReleaseHostStream(second);
}

TEST(OrderListProviders, AreCalledWithTheirBuffers)
{
    const auto put = [](const QString &text, char16_t *buffer, int maxChars) {
        CopyTextToWideBuffer(text, buffer, maxChars);
    };
    // A static variable can be used in a lambda without a capture, which keeps the callbacks below
    // convertible to plain function pointers.
    static const auto write = put;
    const OrderListCallbacks full = {
        .fieldCount = [] { return 3; },
        .fieldTexts =
            [](int index, char16_t *group, char16_t *fieldName, char16_t *caption, char16_t *extra,
               const char16_t *language, int maxChars) {
                write(u"group"_s, group, maxChars);
                write(u"FIELD"_s + QString::number(index), fieldName, maxChars);
                write(QString::fromUtf16(language), caption, maxChars);
                // Twice as long as the buffer, so that the copy has to cut it.
                write(QString(2 * maxChars, u'x'), extra, maxChars);
            },
        .fieldValue =
            [](const char16_t *group, const char16_t *fieldName, const char16_t *orderRecord, const char16_t *rowRecord,
               char16_t *value, int maxChars, int flag) {
                TVakRecord order, row;
                ApiTextToRecord(orderRecord, order);
                ApiTextToRecord(rowRecord, row);
                write(QString::fromUtf16(group) + QString::fromUtf16(fieldName) + order.Value(u"A"_s) +
                          row.Value(u"B"_s) + QString::number(flag),
                      value, maxChars);
            },
    };
    const OrderListCallbacks bare = {};
    const OrderListProviders providers = {&full, &bare};

    QString group = u"old"_s, fieldName, caption, extra, value = u"old"_s;
    // Index 1 names the struct without callbacks, -1 and 2 lie outside the list. The count is 0
    // for them, and group and value keep their old text.
    for (int index : {-1, 1, 2}) {
        EXPECT_EQ(CallOrderListRowCountCallback(providers, index), 0);
        CallOrderListTextCallback(providers, index, 0, group, fieldName, caption, extra, u"DE"_s);
        CallOrderListValueCallback(providers, index, {}, {}, {}, {}, true, value);
    }
    EXPECT_EQ(group + value, u"oldold"_s);

    EXPECT_EQ(CallOrderListRowCountCallback(providers, 0), 3);
    CallOrderListTextCallback(providers, 0, 2, group, fieldName, caption, extra, {});
    EXPECT_EQ(group + fieldName + caption, u"groupFIELD2"_s);
    // The provider offered twice maxChars; what is left fits a buffer of 40000 units, the last of
    // which holds the terminator.
    EXPECT_EQ(extra.size(), 39999);
    // The result is g, f, the 1 of the order, the 2 of the row and then -1, because true reaches
    // the callback as the flag -1.
    CallOrderListValueCallback(providers, 0, u"g"_s, u"f"_s, {{u"A"_s, u"1"_s}}, {{u"B"_s, u"2"_s}}, true, value);
    EXPECT_EQ(value, u"gf12-1"_s);
}

TEST(PluginHooks, FindTheFieldsOfAPlugin)
{
    struct Wrapper : TPluginApiWrapper {
        int GetPluginCount() override { return 1; }
        int GetTableCount(int) override { return 2; }
        TPluginPrintFieldDef GetTableInfo(int, int fieldIndex, const QString &) override
        {
            // Werk comes second, so the search has to go past the first entry to find it.
            return {.table = u"Brannok"_s, .field = fieldIndex ? u"Werk"_s : u"Series"_s};
        }
    };
    Wrapper wrapper;
    EXPECT_TRUE(wrapper.IsPluginField(0, u"Brannok"_s, u"Werk"_s));
    EXPECT_FALSE(wrapper.IsPluginField(0, u"Brannok"_s, u"werk"_s));
    // GetTableInfo would answer for this plugin too, but index 1 is beyond the plugin count of 1.
    EXPECT_FALSE(wrapper.IsPluginField(1, u"Brannok"_s, u"Werk"_s));
    EXPECT_FALSE(TPluginApiWrapper().IsPluginField(0, {}, {}));
}

TEST(PluginHooks, OfferPrintFieldsWhereTheyApply)
{
    const TPluginPrintFieldDef fields[] = {{u"T"_s, u"TEXT"_s, u"Table"_s, u"Text"_s, 0, 0x03},
                                           {u"T"_s, u"LOGO"_s, u"Table"_s, u"Logo"_s, 1, 0x02}};
    // Rows two to five each change one value of the first row, which is enough to rule the field
    // out. The last row asks for index 2, past the two fields.
    const struct {
        int index, usage, fieldType, configKind;
        bool applies;
    } cases[] = {
        {0, 0, 0, 0, true},  {0, 4, 0, 0, false}, {0, 0, 1, 0, false}, {0, 0, 0, 2, false},
        {0, 0, 0, 8, false}, {1, 4, 1, 1, true},  {1, 0, 1, 0, false}, {2, 0, 0, 0, false},
    };
    for (const auto &c : cases)
        EXPECT_EQ(PluginPrintFieldApplies(fields, c.index, c.usage, c.fieldType, c.configKind), c.applies)
            << c.index << c.usage << c.fieldType << c.configKind;

    // Four units hold three characters and the terminator, so LOGO arrives as LOG. The old text
    // shows that an index past the end clears the buffers instead of leaving them alone.
    char16_t table[4], field[4], tableCaption[4], fieldCaption[4] = u"old";
    GetPluginPrintFieldTexts(fields, 1, table, field, tableCaption, fieldCaption, 4);
    EXPECT_EQ(QString::fromUtf16(field), u"LOG"_s);
    GetPluginPrintFieldTexts(fields, 2, table, field, tableCaption, fieldCaption, 4);
    EXPECT_EQ(fieldCaption[0], u'\0');
}

TEST(DeliveryTerms, AreFoundByTheirExactCode)
{
    // The leading exclamation marks are part of the result. A code that is not found comes back
    // unchanged, and upper and lower case count as different.
    EXPECT_EQ(GetDeliveryTermDescription(u"FOB"_s), u"!!Free On Board (FOB)"_s);
    EXPECT_EQ(GetDeliveryTermDescription(u"fob"_s), u"fob"_s);
}
