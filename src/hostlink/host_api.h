#pragma once

#include <QEvent>
#include <QString>

#include <type_traits>

class QWidget;
struct JNIEnv_;

// The boundary between the program that opens catalogues (the host) and the library. Both include this header, and
// apart from Qt's own types nothing else crosses. Every call runs on the user-interface thread.
//
// Host and library hand each other records of procedures. An entry has a number that counts 4 for each place, and so
// does the size at the start of the record; an older side has a shorter record or leaves entries empty, and the other
// side does without them. The same number means different things in the two records.
//
// Wide texts end with a zero; null is an empty one. Paths are native. What a procedure returns, or puts where a pointer
// to a pointer leads, is released through the release entries of the side that made it; everything else stays with the
// caller. A host procedure that fails throws a std::exception. The library's procedures and exports throw nothing.
//
//     list            per item "s", the item and a zero, then a final zero; an empty list is two zeros
//     record          a list of field names and values in turn
//     set of records  an array of records that ends with a null
//
// How a host begins (tests/small_host is a whole one):
//
//  1. It exports the four functions below from its program, and only these, with a link option for each:
//     -Wl,--export-dynamic-symbol=CallConfig. Their settings must be there before the library is.
//  2. It loads libcatalogplugin.so with dlopen and RTLD_LOCAL; it stays loaded until the process ends.
//  3. It calls InitW with its window and a THostCallbackRecord, then CheckHostVersion with its own version and
//     RegisterWindow with "MAINWINDOW" and the window that gets the commands (see HostCommandEvent).
//  4. It tells what happens by DatabaseChanged, FilterChanged and LanguageChanged.
//
// What each role needs. Without the rest only the features are missing that use it.
//
//     both             CallConfig; of the function record the releasing entries, GetConnected, GetRecord, GetRecords,
//     the
//                      queries, GetFieldInfo, GetSqlTableName, GetSqlFieldName, EncodeStringValue, GetJavaEnvironment
//     viewer           of the callback record ShowParts or ShowPartsWithPath, for orders; GetNamedValue
//     authoring program   of the function record all that write rows, blobs and tables, and the transactions
//
// CheckStart, ShowStartDialog, AdjustStart, CheckUpdates and what belongs to them are offered to viewers alone;
// RunCommand, CanCreateMedia and the import of catalogue data to authoring programs.
//
// Rows and queries name the rows by fields and values in the same order. In the entries whose names end with Like a
// value can hold "*" for any text and "?" for any character. The SQL of CreateAbfrageSqlString is one select statement
// in the words of the database, with the names that GetSqlTableName and GetSqlFieldName gave; its parameters stand
// there as ":" and their name. Types of fields:
//
//     0 text    1 long text    2 blob     3 "1" or "0"       4 integer           5 number
//     6 price   7 date         8 a value of an enumeration   9 name of a picture
//     10 path   11 several values of an enumeration

// -1 is true and 0 false; a reader takes every other value for true.
using HostBool = qint16;
constexpr HostBool ToHostBool(bool value)
{
    return value ? -1 : 0;
}

using HostText = const char16_t *;
inline QString ToQString(HostText text)
{
    return QString::fromUtf16(text);
}
using HostRecordSet = char16_t **;

// The smallest buffers that a caller supplies where an entry does not take a capacity. Capacities count characters; a
// longer text is cut there.
constexpr int HostShortTextCapacity = 64;
constexpr int HostTextCapacity = 10'000;
constexpr int HostLongTextCapacity = 40'000;
constexpr int HostConfigCapacity = 256'000; // bytes

template <template <typename> class Entry, int LastEntry>
struct HostRecord {
    qintptr size = LastEntry + 4;
    void *procedures[LastEntry / 4] = {};

    template <typename Signature>
    bool Has(Entry<Signature> entry) const
    {
        return entry.number > 0 && entry.number < size;
    }
    // Null where the record does not offer the procedure.
    template <typename Signature>
    Signature *Get(Entry<Signature> entry) const
    {
        return Has(entry) ? reinterpret_cast<Signature *>(procedures[entry.number / 4 - 1]) : nullptr;
    }
    // Does nothing for an entry outside the record.
    template <typename Signature>
    void Set(Entry<Signature> entry, std::type_identity_t<Signature> *procedure)
    {
        if (Has(entry))
            procedures[entry.number / 4 - 1] = reinterpret_cast<void *>(procedure);
    }
};

// What the library can call at any time; filled by the host.
template <typename Signature>
struct FunctionEntry {
    int number;
};
using THostFunctionRecord = HostRecord<FunctionEntry, 404>;

// What the host gets with InitW. The library puts its own procedures in; those marked "host" it takes out.
template <typename Signature>
struct CallbackEntry {
    int number;
};
using THostCallbackRecord = HostRecord<CallbackEntry, 1128>;

// The library exports these under the names InitW, SetUTF8Mode and GetUTF8Mode. InitW comes first and can come again,
// with another record.
using InitWProcedure = void(QWidget *hostWindow, THostCallbackRecord *callbacks);
using SetUTF8ModeProcedure = void(qint32 on);
using GetUTF8ModeProcedure = bool();

// Offered by the host program under these names. The library does without those that are missing.
#define HOST_PROGRAM_FUNCTION extern "C" __attribute__((weak, visibility("default")))
HOST_PROGRAM_FUNCTION THostFunctionRecord *GetExportFunktionRecordW();
// 8-bit texts, in UTF-8 unless the host has called SetUTF8Mode(0). The caption "-" without a callback is a separator.
HOST_PROGRAM_FUNCTION void AddMenuItem(const char *menu, const char *caption, const char *hint, void (*callback)());
// See HostConfigOperation.
HOST_PROGRAM_FUNCTION qint32 CallConfig(qint32 operation, const char *key, char *value, char *reply);
// Translates a marked text into result, which holds HostTextCapacity characters, and returns its length.
HOST_PROGRAM_FUNCTION qint32 ExecTranslateW(HostText text, char16_t *result);

// All texts are UTF-8, but for change ids, which are in the ANSI code page. Values and replies have
// HostConfigCapacity bytes; what does not fit is refused, never cut. Booleans are "1" and "0".
// Where a value is a default, the host replies with it when there is none stored.
enum HostConfigOperation {
    hcReadBool = 5,      // value: default
    hcWriteBool = 6,     // value
    hcWriteChecksum = 8, // value: the key that gets it
    hcReadInteger = 9,   // value: default
    hcWriteInteger = 10, // value
    hcGetFileNameForKey = 15,
    hcEndCache = 16,
    hcBeginCache = 17,
    hcIsAuthoring = 18,
    hcGetMainConfigFile = 19,
    hcKeyExists = 22, // returns 1 or 0
    hcDeleteKey = 25,
    hcIsReadOnly = 26, // value: whether to tell the user
    hcHasFiles = 27,
    hcReadVersion = 28,
    hcNotifyChanged = 29,
    hcGetCurrentChangeId = 30,
    hcReadString = 101,  // value: default
    hcWriteString = 102, // value
    hcReadSubKeys = 111,
    hcWriteSubKeys = 112, // value: list
    hcReadStringList = 113,
    hcWriteStringList = 114,    // value: list
    hcReadAttribute = 120,      // value: name
    hcWriteAttribute = 121,     // value: name; reply: the attribute's value, to be read
    hcReadRawData = 125,        // value: type, to be written; returns 1 when there is a value
    hcWriteRawData = 126,       // value: type; reply: the value, to be read
    hcReadAttributeList = 127,  // each item a name, "|" and a value
    hcHasAttributeOnPath = 128, // value: name; reply: the attribute's value, to be read; returns 1 or 0
    hcSetFileDisabled = 130,    // value
    hcDeleteAttribute = 131     // value: name
};

// Sent to the window that the host has registered as "MAINWINDOW": a command and its texts, joined by tabs. The
// window's event() returns whether it carried the command out, or could do so. A number is followed by its version.
//
//     E     assembly, part                           show the assembly, with the part selected if there is one
//     BP    each assembly of a path                  open them one after the other
//     BPP   three texts, each assembly of a path     the same for a path to parts
//     D2    document, page, language                 show the document
//     K3    language, chapter, running number        show an entry of the documentation
//     ED    schematic, type, identifier              show an item of a circuit diagram
//     MI    assembly, two texts                      show a place on its drawing
//     O     text                                     open what the text names
//     UPLI                                           there are new notes
class HostCommandEvent : public QEvent
{
public:
    static constexpr int Number = 0x2881;
    enum Kind { Execute = 0x4A15, Query = 0x4A16 };

    HostCommandEvent(Kind kind, HostText command) : QEvent(Type(Number)), kind(kind), command(command) {}

    const Kind kind;
    const HostText command;
};

// Sent by the host to the library's main window, which then calls entry 188 of the function record.
constexpr QEvent::Type HostWakeUpEvent = QEvent::Type(0x712);

// Tells the window that an embedded panel is in, or the panel, that something happened. The library posts 16 after a
// link in a panel has led somewhere else; what it gets itself lets the panel do idle work.
class HostPanelEvent : public QEvent
{
public:
    static constexpr int Number = 0x4EA;

    HostPanelEvent(qintptr code, qintptr value) : QEvent(Type(Number)), code(code), value(value) {}

    const qintptr code;
    const qintptr value;
};

// Small records of data. Their size, too, counts 4 for each field; a reader uses only fields inside it.
struct THostStartRecord {
    qintptr size = 24;
    qintptr kind = 0;
    char16_t *text1 = nullptr;
    char16_t *text2 = nullptr;
    char16_t *node = nullptr; // of the navigation structure, where the user starts
    char16_t *nodeVersion = nullptr;
};

struct THostStartDialogRecord {
    qintptr size = 16;
    QWidget *parent = nullptr; // null hides the dialog
    HostText parameter1 = nullptr;
    HostText parameter2 = nullptr;
};

struct TRelInfoRecord {
    qintptr size = 104;
    char16_t *dataKey = nullptr;
    char16_t *text = nullptr;
    char16_t *partsListTexts[7] = {}; // assembly, version and running number, sub-assembly, version, material, version
    char16_t *imageTexts[2] = {};
    char16_t *documentTexts[7] = {};
    char16_t *furtherText = nullptr;
    char16_t *documentText8 = nullptr;
    char16_t *modules = nullptr; // lists; null for a path of one step or none
    char16_t *versions = nullptr;
    char16_t *rootModule = nullptr;
    char16_t *rootVersion = nullptr;
    char16_t *runningNumbers = nullptr;
};
static_assert(sizeof(TRelInfoRecord) == 26 * sizeof(void *));

// An open query of the host's database; 0 is none.
using HostQuery = qintptr;

// The function record. Flags that the library passes are -1 or 0 in 32 bits.
namespace HostFunction
{
template <typename Signature>
using Entry = FunctionEntry<Signature>;

// Releasing what the host has returned
inline constexpr Entry<void(char16_t *record)> ReleaseRecord{4};
inline constexpr Entry<void(HostRecordSet records)> ReleaseRecords{8};
inline constexpr Entry<void(char16_t *value)> ReleaseValue{228};
inline constexpr Entry<void(char16_t **text)> ReleaseText{312};

// Connection and state of the database
inline constexpr Entry<void()> StartTransaction{12};
inline constexpr Entry<void()> CommitTransaction{16};
inline constexpr Entry<void()> RollbackTransaction{20};
inline constexpr Entry<qint32()> GetTransactionLevel{144};
inline constexpr Entry<void(qint32 connect)> SetConnected{24};
inline constexpr Entry<HostBool()> GetConnected{28};
inline constexpr Entry<void(qint32 on)> SetDbsNotification{32};
inline constexpr Entry<HostBool()> GetDbsNotification{36};
inline constexpr Entry<void(qint32 on)> SetStructureChangeMode{40};
inline constexpr Entry<HostBool()> GetStructureChangeMode{44};
inline constexpr Entry<void(qint32 on)> SetNotifyChangeDataBase{136};
inline constexpr Entry<HostBool()> GetNotifyChangeDataBase{140};
inline constexpr Entry<void(qint32 keep)> SetKeepTimeStamp{268};
inline constexpr Entry<HostBool()> GetKeepTimeStamp{272};
inline constexpr Entry<void(HostText user, HostText password)> SilentLogin{160};
inline constexpr Entry<void(char16_t *password, qint32 capacity)> GetPassWord{164};
inline constexpr Entry<void(char16_t *user, qint32 capacity)> GetUser{168};
inline constexpr Entry<qint32()> GetDBFeatures{304};
inline constexpr Entry<void(char16_t **ids, char16_t **names, qint32 restricted)> GetDatabaseTypes{372};
inline constexpr Entry<HostBool()> HasCreateTablePermission{380};

// Rows. Names and values are lists in the same order. What reads returns null where there is nothing.
inline constexpr Entry<HostRecordSet(HostText table, HostText names, HostText values)> GetRecords{48};
inline constexpr Entry<HostRecordSet(HostText table)> GetAllRecords{52};
inline constexpr Entry<char16_t *(HostText table, HostText names, HostText values)> GetRecord{56};
inline constexpr Entry<HostRecordSet(HostText table, HostText names, HostText values)> GetRecordsUnlimited{172};
inline constexpr Entry<HostRecordSet(HostText table, HostText names, HostText values, qint32 maxRows)> GetRecordsMax{
    280};
// upperCase is 1 or 0.
inline constexpr Entry<HostRecordSet(HostText table, HostText names, HostText values, qint32 upperCase)>
    GetRecordsByAnyFields{224};
inline constexpr Entry<HostBool(HostText table, HostText names, HostText values)> RecordExists{132};
inline constexpr Entry<qint32(HostText table)> GetTableRecordCount{352};
inline constexpr Entry<void(HostText table, HostText record)> InsertRecord{108};
inline constexpr Entry<void(HostText table, const char16_t *const *records)> InsertRecords{240};
inline constexpr Entry<void(HostText table, HostText names, HostText values, HostText record)> UpdateRecord{112};
inline constexpr Entry<void(HostText table, HostText names, HostText values, HostText record)> UpdateRecordLike{276};
inline constexpr Entry<void(HostText table, HostText names, HostText values)> DeleteRecords{116};
inline constexpr Entry<void(HostText table, HostText names, HostText values)> DeleteRecordsLike{152};
inline constexpr Entry<void(HostText table)> DeleteAllRecords{120};
// What the last write or blob operation reported; false when there is nothing.
inline constexpr Entry<HostBool(char16_t **messages)> GetMessages{316};

// Blobs
inline constexpr Entry<HostBool(HostText table, HostText names, HostText values, HostText blobField, HostText fileName,
                                qintptr reserved)>
    ReadBlobToFile{60};
inline constexpr Entry<void(HostText table, HostText names, HostText values, HostText blobField, HostText fileName)>
    WriteBlobFromFile{64};

// Queries. Those without maxRows stand for hosts that do not offer the others.
inline constexpr Entry<HostQuery(HostText table, HostText names, HostText values, HostText orderFields)> CreateAbfrage{
    72};
inline constexpr Entry<HostQuery(HostText table, HostText names, HostText fromValues, HostText toValues,
                                 HostText orderFields)>
    CreateAbfrageFromToUnlimited{76};
inline constexpr Entry<HostQuery(HostText table, HostText orderFields)> CreateAbfrageTableUnlimited{80};
inline constexpr Entry<HostQuery(HostText table, HostText names, HostText values)> CreateAbfrageUnlimited{84};
inline constexpr Entry<HostQuery(HostText table, HostText names, HostText fromValues, HostText toValues,
                                 HostText orderFields, qint32 maxRows)>
    CreateAbfrageFromTo{176};
inline constexpr Entry<HostQuery(HostText table, HostText orderFields, qint32 maxRows)> CreateAbfrageTable{180};
inline constexpr Entry<HostQuery(HostText table, HostText names, HostText values, qint32 maxRows)> CreateAbfrageMax{
    284};
inline constexpr Entry<HostQuery(HostText sql, HostText names, HostText values)> CreateAbfrageSqlString{220};
inline constexpr Entry<void(HostQuery query)> NextRecord{88};
inline constexpr Entry<HostBool(HostQuery query)> IsEof{92};
inline constexpr Entry<void(HostQuery query)> CloseAbfrage{96};
inline constexpr Entry<qint32(HostQuery query)> GetAbfrageRecordCount{100};
inline constexpr Entry<char16_t *(HostQuery query)> GetAbfrageRecord{104};
inline constexpr Entry<char16_t *(HostQuery query, HostText field)> GetFieldValueByName{232};
inline constexpr Entry<char16_t *(HostQuery query, qint32 index)> GetFieldValueByIndex{236};

// Tables and fields. Of the three ways to ask for a field, a newer host offers all, an older one only the first.
inline constexpr Entry<void(HostText table)> CreateTable{68};
inline constexpr Entry<HostBool(HostText table)> TableExists{128};
inline constexpr Entry<HostBool(HostText table, HostText field, qint32 *type, qint32 *length)> GetFieldTypeAndLength{
    124};
inline constexpr Entry<HostBool(HostText table, HostText field, qint32 *type, qint32 *length, qint32 lengthInChars)>
    GetFieldInfoInChars{184};
inline constexpr Entry<HostBool(HostText table, HostText field, qint32 *type, qint32 *length, HostBool *caseInsensitive,
                                qint32 lengthInChars)>
    GetFieldInfo{264};
inline constexpr Entry<HostBool(HostText table, char16_t *indexes, qint32 capacity)> GetTableIndexes{392};

// Values and names as the database writes them
inline constexpr Entry<HostBool(HostText value, HostText table, HostText field)> ValueFitsField{156};
// Shortens the value in its place.
inline constexpr Entry<void(char16_t *value, HostText table, HostText field, qint32 keepStart)> TruncateValueToField{
    192};
inline constexpr Entry<void(HostText name, char16_t *result, qint32 capacity)> GetSqlAliasName{204};
inline constexpr Entry<void(HostText name, char16_t *result, qint32 capacity)> GetSqlTableName{208};
inline constexpr Entry<void(HostText name, char16_t *result, qint32 capacity)> GetSqlFieldName{400};
inline constexpr Entry<void(HostText value, char16_t *result, qint32 capacity)> EncodeLikeValue{212};
inline constexpr Entry<void(HostText value, char16_t *result, qint32 capacity)> EncodeStringValue{216};
inline constexpr Entry<void(HostText value, char16_t *result, qint32 capacity)> GetLikeEscapeClause{368};

// The program
inline constexpr Entry<void()> WakeUp{188};
inline constexpr Entry<JNIEnv_ *()> GetJavaEnvironment{248};
inline constexpr Entry<void(char16_t *language, qint32 capacity)> GetDataBaseLanguage{252};
inline constexpr Entry<void(char16_t *language, qint32 capacity)> GetDokuLanguage{256};
inline constexpr Entry<void(HostText text, HostText language, char16_t *result, qint32 capacity)> Translate{260};
inline constexpr Entry<void(HostText name, HostText list)> SetValueList{288};
inline constexpr Entry<HostBool(HostText name, char16_t *list, qint32 capacity)> GetValueList{292};
// Names that the host keeps for a purpose, such as "PARTS_LIST": the fields that no parts list shows.
inline constexpr Entry<void(HostText name, char16_t **list)> GetTextList{404};
} // namespace HostFunction

// The callback record
namespace HostCallback
{
template <typename Signature>
using Entry = CallbackEntry<Signature>;

// Releasing what the library has returned
inline constexpr Entry<void(void *memory)> ReleaseBlock{264};
inline constexpr Entry<void(HostRecordSet records)> ReleaseRecords{532};
inline constexpr Entry<void(char16_t *text)> ReleaseText{536};
inline constexpr Entry<void(const void *memory)> ReleaseStream{620};

// The program and its windows
inline constexpr Entry<HostBool(HostText version)> CheckHostVersion{304};
inline constexpr Entry<HostBool()> IsHostTooOld{80};
inline constexpr Entry<void(HostText name, QWidget *window)> RegisterWindow{100};
inline constexpr Entry<void(HostBool force, HostBool *canClose)> QueryClose{156};
inline constexpr Entry<void(qint32 index)> MoveToMonitor{668};
inline constexpr Entry<HostBool(HostBool on)> SetElevated{980};
// The Java archives that the library needs: native paths, separated by "|"
inline constexpr Entry<void(char16_t *classPath, qint32 capacity)> GetJavaClassPath{444};
// Host: a value by its name, such as "ActiveKatalogKVari"; false when it does not know the name.
inline constexpr Entry<HostBool(HostText name, char16_t *value, qint32 capacity)> GetNamedValue{136};

// What happened. A database notification comes from the library, the others from the host.
inline constexpr Entry<void()> DatabaseChanged{152};
inline constexpr Entry<void()> FilterChanged{344};
inline constexpr Entry<void()> LanguageChanged{360};
inline constexpr Entry<void(qint32 kind, HostText name, HostText record, const char *ansiLines, HostText lines)>
    ApplicationEvent{944};
// Host: the record filter in the configuration was changed. The two numbers are 0.
inline constexpr Entry<void(QWidget *mainWindow, qint32, qint32)> DatabaseNotification{296};

// Translation. The text is UTF-8 and has HostTextCapacity bytes.
inline constexpr Entry<HostBool(char *text)> TranslateInPlace{88};
// Host: its own texts have numbers from 0; a negative one means none.
inline constexpr Entry<qint32(HostText language, HostText text)> FindTextId{248};
// Host: text has HostTextCapacity characters.
inline constexpr Entry<HostBool(HostText language, qint32 id, char16_t *text)> GetTextById{252};

// Host: parts, with the path of assemblies that leads to them in newer hosts
inline constexpr Entry<HostBool(HostRecordSet records, HostBool, HostBool)> ShowParts{548};
inline constexpr Entry<HostBool(HostRecordSet records, HostBool, HostBool, HostText modules, HostText versions,
                                HostText runningNumbers)>
    ShowPartsWithPath{788};

// Start of a catalogue
inline constexpr Entry<HostBool()> CheckStart{348};
inline constexpr Entry<HostBool(const THostStartDialogRecord *request)> ShowStartDialog{352};
inline constexpr Entry<void(const THostStartRecord *start)> StartCatalogue{356}; // host
inline constexpr Entry<void(HostBool state)> StartDialogState{364};              // host
inline constexpr Entry<HostBool(HostText text1, HostText text2, HostBool *changed, char16_t *result1, qint32 capacity1,
                                char16_t *result2, qint32 capacity2)>
    AdjustStart{120};
inline constexpr Entry<qint32(HostBool *, HostBool *)> CheckUpdates{1056};

// Menus and automation
inline constexpr Entry<HostBool(void (*callback)(), HostBool *enabled, HostBool *second, qint32 value)> GetMenuState{
    164};
inline constexpr Entry<HostBool(const char *command, HostText, HostText, HostText, HostText, HostText, HostText,
                                qintptr, qintptr, qintptr, qintptr)>
    RunCommand{300};
// messages has HostLongTextCapacity characters.
inline constexpr Entry<HostBool(qintptr, char16_t *messages)> CanCreateMedia{956};
inline constexpr Entry<HostBool(qintptr, HostText text)> IsEmptyText{1028};

// Documents. second asks for a second assembly.
inline constexpr Entry<HostBool(HostText module, HostText version, HostText part, HostText partVersion, HostText second,
                                HostText secondVersion, HostText language, qintptr, qintptr, HostBool *flag)>
    HasDocuments{664};
inline constexpr Entry<HostRecordSet(HostText module, HostText version, HostText part, HostText partVersion,
                                     HostText language, HostText node, HostText nodeVersion, qintptr, HostBool *flag)>
    GetDocumentLinks{672};
inline constexpr Entry<HostBool(HostText, HostText, HostText, HostText source, HostText target, HostText, qintptr,
                                char16_t **messages, HostBool *handled)>
    CopyDocument{952};

// Headings. name is one of those that GetHeadingInfo gives.
inline constexpr Entry<qint32()> GetHeadingCount{436};
inline constexpr Entry<void(qint32 index, char16_t *group, char16_t *name, char16_t *groupCaption, char16_t *caption,
                            HostText language, qint32 capacity)>
    GetHeadingInfo{440};
inline constexpr Entry<void(qintptr, HostText name, HostText modules, HostText versions, HostText runningNumbers,
                            HostText assembly, HostText assemblyVersion, qintptr, qintptr, qintptr, char16_t *text,
                            qint32 capacity)>
    GetHeadingText{1024};
inline constexpr Entry<HostBool(qintptr, qintptr, qintptr, qintptr, char16_t *result)> GetEmptyText{960};

// Import of catalogue data. fileName has HostTextCapacity, messages HostLongTextCapacity characters.
inline constexpr Entry<HostBool(HostText table)> IsImportTableHandled{1000};
inline constexpr Entry<HostBool(HostText table, HostText record, char16_t **newRecord)> AdjustImportRecord{1004};
inline constexpr Entry<HostBool(HostText rootFolder, HostText, HostText, char16_t *fileName, char16_t *messages)>
    PrepareImportGraphicFile{580};
inline constexpr Entry<HostBool(qintptr, qintptr, qintptr, qintptr, HostText source, HostText target,
                                char16_t *messages)>
    CopyImportFile{576};

// Print fields
inline constexpr Entry<qint32()> GetPrintFieldCount{400};
inline constexpr Entry<HostBool(qint32 index, qint32 usage, qint32 fieldType, qint32 configKind)> IsPrintFieldOffered{
    404};
inline constexpr Entry<void(qint32 index, char16_t *table, char16_t *field, char16_t *tableCaption,
                            char16_t *fieldCaption, qintptr, qint32 capacity)>
    GetPrintFieldInfo{408};
inline constexpr Entry<void(HostText table, HostText field, qint32 valueKind, qint32 configKind, HostText recordTable,
                            HostText record, HostText language, char16_t *value, qint32 capacity)>
    GetPrintFieldValue{412};
inline constexpr Entry<void()> EndPrint{544};
inline constexpr Entry<qint32(qintptr, qintptr)> GetAssemblyCommandCount{868};
inline constexpr Entry<void(qintptr, HostText vari, HostText ver, char16_t *caption, qint32 capacity,
                            HostBool *available, qintptr)>
    GetAssemblyCommandInfo{872};
inline constexpr Entry<void(qintptr, HostText vari, HostText ver)> ExecuteAssemblyCommand{876};

// Circuit diagrams. A reference is a text in the assembly that the path leads to; what it leads to is another assembly,
// whose number and version are returned, or an item of a diagram, which the host is told to show. linkText has
// HostShortTextCapacity characters, the others HostTextCapacity.
inline constexpr Entry<HostBool(HostText, HostText, HostText assembly, HostText version, HostText, HostText reference,
                                HostText, char16_t *linkText, HostText path)>
    CheckDestinationModule{1092}; // shows nothing
inline constexpr Entry<HostBool(HostText, HostText, HostText assembly, HostText version, HostText, HostText reference,
                                HostText, char16_t *number, char16_t *numberVersion, char16_t *extra, HostText path)>
    SelectDestinationModule{1096};
inline constexpr Entry<qint32(HostText type)> IsSchematicsInfoType{984};
// caption has HostShortTextCapacity characters. The icon is a PNG and stays with the library.
inline constexpr Entry<HostBool(HostText type, qint32 index, char16_t *caption, qintptr, const void **icon,
                                qint32 *iconSize)>
    GetSchematicsInfoTypeCaption{988};
inline constexpr Entry<HostBool(HostText type, qint32 mode, HostText record, HostBool *hasInfo, HostBool *flag2,
                                HostBool *flag3)>
    HasSchematicsInfo{992};
inline constexpr Entry<HostBool(HostText type, qint32 mode, HostText record)> ShowSchematicsInfo{996};
using FindMechanicalLinksProcedure = HostBool(HostText kind, HostText itemId, qintptr, qintptr, qintptr, qintptr,
                                              qintptr, qintptr, qintptr, HostText schema, HostText schemaVersion,
                                              HostText mainSheet);
// For the kind "E", an item of a diagram: keeps the assemblies whose drawings show it. The other adds them to the rows
// of a parts list.
inline constexpr Entry<FindMechanicalLinksProcedure> FindMechanicalLinks{1112};
inline constexpr Entry<FindMechanicalLinksProcedure> FindMechanicalLinks2{1116};
inline constexpr Entry<HostRecordSet(const char16_t *const *rows)> AddMechanicalLinkRows{1128};

// Record filter of the library
inline constexpr Entry<HostBool()> FilterExists{284};
inline constexpr Entry<HostBool(HostText table, HostText record)> FilterPasses{288};
inline constexpr Entry<HostBool(char16_t *fields, qint32 capacity)> GetFilterFields{292};
inline constexpr Entry<void(HostBool on)> SetFilterEnabled{584};

// Related-information panels. A panel is named by the handle that RelInfoCreate returns.
inline constexpr Entry<qint32()> RelInfoGetCount{188};
inline constexpr Entry<void(qint32 index, char16_t *description, qint32 capacity)> RelInfoGetEntry{192};
inline constexpr Entry<qintptr(qint32 index)> RelInfoCreate{196};
inline constexpr Entry<void(qintptr panel)> RelInfoFree{200};
inline constexpr Entry<void(qintptr panel, HostText key)> RelInfoSaveSettings{204};
inline constexpr Entry<void(qintptr panel, HostText key)> RelInfoLoadSettings{208};
// These two return 0 when the panel has no such form.
inline constexpr Entry<qintptr(qintptr panel, QWidget *parent)> RelInfoEmbedPanelForm{212};
inline constexpr Entry<qintptr(qintptr panel, QWidget *parent)> RelInfoEmbedDetailForm{216};
inline constexpr Entry<void(qintptr panel, const TRelInfoRecord *record)> RelInfoSetData{220};
inline constexpr Entry<HostBool(qintptr panel)> RelInfoHasContent{224};
inline constexpr Entry<HostBool(qintptr panel)> RelInfoHasContentEx{1016};
inline constexpr Entry<void(qintptr panel, HostText name, HostText value)> RelInfoSetValue{380};
// value has HostTextCapacity characters, all zero.
inline constexpr Entry<void(qintptr panel, HostText name, char16_t *value)> RelInfoGetValue{384};
inline constexpr Entry<void(qintptr panel, qint32 command)> RelInfoCommand{388};
inline constexpr Entry<HostBool(qintptr panel, qint32 *width, qint32 *height)> RelInfoGetPreferredSize{644};
inline constexpr Entry<void(const TRelInfoRecord *record)> ShowRelatedInfo{228}; // host
} // namespace HostCallback
