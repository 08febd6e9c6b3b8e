/*
 * Sends texts, records and settings across the boundary between host and library again and again
 * with changing lengths, so that a wrong size or a forgotten release has a chance to show. The
 * database test stacks two layers: TVakDbsNatDll calls the functions offered for TVakDbsDll, which
 * in turn calls the one-row storage. The settings test does the same with a library-side and a
 * host-side configuration. The last two tests load the real library and try the limits of a fixed
 * buffer.
 */
#include "host/catalogue.h"
#include "host/library/config_functions.h"
#include "host/library/database_functions.h"
#include "host/main_window.h"
#include "hostlink/host_config.h"
#include "hostlink/host_database.h"
#include "hostlink/host_records.h"
#include "support/stored_temp_dir.h"

#include "base/language_plugins.h"
#include "base/translation.h"
#include "db/api_records.h"

#include <gtest/gtest.h>

// These run once more under valgrind, which finds every byte that is read or written outside a buffer and all memory
// that nobody gives back. So they use no Java: the database behind the host is this one row.

namespace
{
// The round number also serves as text length in the loops, so lengths run from 0 to 999 and the
// empty text is included.
constexpr int rounds = 1000;

// The first value has characters beyond ASCII and one that takes two UTF-16 units, 8 units in
// total, so counting characters instead of units would go wrong. The second value is empty and
// must survive as such.
const TVakRecord storedRow = {{u"M_MATNR"_s, u"Größe 😀"_s}, {u"M_VER"_s, u""_s}};

THostFunctionRecord OneRowDatabase()
{
    using namespace HostFunction;
    THostFunctionRecord functions;
    // Results are allocated by the side that answers. The caller gives them back through the
    // matching release function set below: record sets, single records and field values each have
    // their own.
    functions.Set(GetRecords, [](HostText, HostText, HostText) {
        TVakRecords records;
        records.Add(storedRow);
        return RecordsToApiArray(records);
    });
    functions.Set(GetRecord, [](HostText, HostText, HostText) { return RecordToApiText(storedRow); });
    functions.Set(InsertRecord, [](HostText, HostText) {});
    functions.Set(CreateAbfrage, [](HostText, HostText, HostText, HostText) { return HostQuery(1); });
    functions.Set(IsEof, [](HostQuery) { return HostBool(0); });
    functions.Set(GetAbfrageRecord, [](HostQuery) { return RecordToApiText(storedRow); });
    functions.Set(GetFieldValueByName, [](HostQuery, HostText) { return NewWideChars(storedRow.Values().first()); });
    functions.Set(EncodeStringValue, [](HostText value, char16_t *result, qint32 capacity) {
        CopyTextToWideBuffer(QString::fromUtf16(value), result, capacity);
    });
    // Cuts after the first character. It writes to index 1 even for an empty text, so the caller's
    // buffer needs room for two characters at least.
    functions.Set(TruncateValueToField, [](char16_t *value, HostText, HostText, qint32) { value[1] = 0; });
    functions.Set(ReleaseRecord, FreeWideChars);
    functions.Set(ReleaseRecords, FreeApiRecordSet);
    functions.Set(ReleaseValue, FreeWideChars);
    return functions;
}
} // namespace

TEST(Memory, OfDatabaseCalls)
{
    const THostFunctionRecord storage = OneRowDatabase();
    TVakConfigExe config;
    TVakDbsDll hostDatabase;
    // The address of the record is handed over, so storage has to outlive both databases.
    hostDatabase.SetHostRecord(&storage);
    hostDatabase.SetConfig(&config);
    THostFunctionRecord functions;
    OfferDatabase(functions, hostDatabase);
    TVakDbsNatDll database;
    database.SetHostRecord(&functions);

    const QStringList key = {u"M_MATNR"_s};
    TVakRecords records;
    TVakRecord record;
    QString cut;
    for (int i = 0; i < rounds; ++i) {
        const QString text(i, u'x');
        ASSERT_EQ(database.GetRecords(records, u"MAT"_s, key, {text}), 1);
        ASSERT_TRUE(database.GetRecord(record, u"MAT"_s, key, {text}));
        ASSERT_TRUE(record.SameValues(storedRow));
        const OpenQuery query(database, database.CreateAbfrage(u"MAT"_s, key, {text}));
        database.GetAbfrageRecord(query, record);
        ASSERT_EQ(database.GetFieldValueByName(query, key.first()), storedRow.Values().first());
        ASSERT_EQ(database.EncodeStringValue(text), text);
        // Texts of length 0 and 1 are not changed by the cut after one character and give true;
        // from length 2 on something is lost and the result is false.
        ASSERT_EQ(database.TruncateValueToField(text, u"MAT"_s, key.first(), true, cut), i < 2);
    }
}

TEST(Memory, OfSettingsCalls)
{
    const StoredTempDir folder;
    TVakConfigExe hostConfig;
    hostConfig.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    OfferConfig(hostConfig);
    TVakConfigNatDll config;
    // From here on reads and writes of config go through CallConfig to hostConfig, which was
    // offered just before.
    config.SetDllCallBackFunction(CallConfig);
    config.BeginCache();
    for (int i = 0; i < rounds; ++i) {
        // The number of entries and their length vary independently: round 0 and every tenth after
        // it write an empty list, round 19 writes nine entries of 19 characters.
        const QStringList list(i % 10, QString(i, u'ä'));
        config.WriteStringList(u"VIEWER\\List"_s, list);
        ASSERT_EQ(config.ReadStringList(u"VIEWER\\List"_s), list);
        config.WriteAttribute(u"VIEWER"_s, u"Name"_s, u"x"_s);
        int type = 0;
        QString value;
        config.WriteRawData(u"VIEWER\\Raw"_s, cvString, QString(i, u'x'));
        // In round 0 the stored value is empty and must still count as present.
        ASSERT_TRUE(config.ReadRawData(u"VIEWER\\Raw"_s, type, value));
        ASSERT_EQ(value.size(), i);
    }
    config.EndCache();
}

// The real library, in a program whose catalogue has settings but no database.
TEST(Memory, OfLibraryCalls)
{
    const StoredTempDir folder;
    TCVLPluginManager languages;
    InstallLanguagePluginManager(&languages);
    Catalogue catalogue(false);
    catalogue.Config().SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    MainWindow window(Role::Viewer, catalogue);
    PluginLibrary &library = window.Library();
    library.Load();
    // Makes sure that the library was really loaded before its functions are called in the loop.
    ASSERT_TRUE(library.Find(HostCallback::GetHeadingInfo));

    const ApiChars record(RecordToApiText(storedRow));
    for (int i = 0; i < rounds; ++i) {
        const int capacity = i % 30 + 1;
        // The buffers have exactly the announced capacity, from 1 to 30, so writing a single
        // character too many leaves the allocation.
        std::vector<char16_t> texts[4];
        for (std::vector<char16_t> &text : texts)
            text.resize(size_t(capacity));
        library.Call(HostCallback::GetHeadingInfo, 0, texts[0].data(), texts[1].data(), texts[2].data(),
                     texts[3].data(), u"EN", capacity);
        // One place is kept for the terminator. The name has 16 characters: capacity 1 gives an
        // empty text, 5 gives the first four characters, and from 17 on it is complete.
        ASSERT_EQ(QString::fromUtf16(texts[0].data()), u"BrannokExtension"_s.left(capacity - 1));
        library.Call(HostCallback::RelInfoGetEntry, 0, texts[0].data(), capacity);
        HostBool changed = 0;
        ASSERT_TRUE(library.Call(HostCallback::AdjustStart, u"ä", u"b", &changed, texts[0].data(), capacity,
                                 texts[1].data(), capacity));
        ASSERT_TRUE(library.Call(HostCallback::FilterPasses, u"MAT", record.get()));
        library.Call(HostCallback::ApplicationEvent, 1, u"Test", record.get(), "a\r\nb", u"a\r\nb");
        // TranslateInPlace is told no capacity, so the buffer must have the full HostTextCapacity,
        // however short the text is.
        std::vector<char> text(HostTextCapacity);
        qstrcpy(text.data(), "!!Teilekatalog");
        ASSERT_TRUE(library.Call(HostCallback::TranslateInPlace, text.data()));
    }

    // The library ends with the program.
    QMetaObject::invokeMethod(qApp, &QCoreApplication::quit, Qt::QueuedConnection);
    // The quit is queued because it has an effect only once the loop runs; exec then handles it
    // and returns.
    QCoreApplication::exec();
    // The manager is a local variable, so the global pointer to it is dropped before it goes out
    // of scope.
    InstallLanguagePluginManager(nullptr);
}

// Under valgrind a buffer that is one character too small shows.
TEST(Memory, OfMessagesThatAreLongerThanTheirBuffer)
{
    const ApiChars buffer(AllocApiWideBuffer(HostLongTextCapacity));
    const auto write = [&](const QStringList &lines) {
        CopyLinesToBuffer(lines, buffer.get());
        return QString::fromUtf16(buffer.get());
    };
    EXPECT_EQ(write({}), QString());
    EXPECT_EQ(write({u"a"_s, {}, u"b"_s}), u"a\r\n\r\nb"_s);
    const QString longest(39'999, u'x');
    EXPECT_EQ(write({longest}), longest);
    // With 39,999 characters the text still fits beside its terminator. One more, and it is cut to
    // 39,990 characters plus three dots, which makes 39,993.
    EXPECT_EQ(write({longest + u'x'}), longest.left(39'990) + u"..."_s);
    // A null buffer is accepted and nothing is written.
    CopyLinesToBuffer({u"a"_s}, nullptr);
}
