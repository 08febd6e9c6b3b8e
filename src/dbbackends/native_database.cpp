/*
 * Stands between the program and its databases: a back end is picked by the name of its type, and
 * logins, structure, rows, blobs and queries are passed on to it. On the way, values are fitted to
 * the lengths of their columns and listeners hear of changes to rows. BackEnd() creates the back
 * end on first use and needs an assigned configuration for that. Connecting replaces the back end,
 * but carries over the user, the password and the level of transactions. New queries pass through
 * SkipFilteredRows, so they start on a row that the filter accepts, or at their end.
 */
#include "dbbackends/native_database.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "db/model/database_types.h"
#include "dbbackends/h2_backend.h"
#include "dbbackends/mssql_backend.h"
#include "dbbackends/mysql_backend.h"
#include "dbbackends/oracle_backend.h"

namespace
{
// T has to derive from TVakDbsDataBaseSQL and bring a static IsDriverInstalled. That is stored as
// a function and not called here, so filling the table looks for no driver.
template <typename T>
BackEndType MakeType(const QString &driver, const QString &driverError)
{
    return {[] { return std::unique_ptr<TVakDbsDataBaseSQL>(std::make_unique<T>()); }, T::IsDriverInstalled, driver,
            driverError};
}

// The pointer leads into the map itself and stays valid until that entry is removed; other entries
// may come and go. Null means an unknown type.
const BackEndType *FindBackEndType(const QString &id)
{
    const auto found = GetBackEndTypes().find(id);
    return found == GetBackEndTypes().end() ? nullptr : &found->second;
}
} // namespace

// The map is filled on the first call, so it does not depend on the order in which static objects
// are created. Callers get the map itself, and what they change in it holds for the whole program.
std::map<QString, BackEndType> &GetBackEndTypes()
{
    static std::map<QString, BackEndType> types = {
        {u"H2Database"_s,
         MakeType<TVakDbsDataBaseH2>(u"h2"_s, u"!!h2.jar nicht gefunden oder JAVA SE 6 nicht verfügbar"_s)},
        {u"ADOMSSQL"_s,
         MakeType<TVakDbsDatabaseADOMSSQL>(u"jtds"_s, u"!!ADO-Schnittstelle Version >= %s nicht installiert"_s)},
        {u"OracleNative"_s, MakeType<TVakDbsDatabaseSQLOracleNative>(u"ojdbc"_s, u"!!Net8 Client nicht installiert"_s)},
        {u"MySQLNative"_s,
         MakeType<TVakDbsDataBaseMySQLDAC>(u"mariadb-java-client"_s, u"!!Der Treiber für MySQL fehlt"_s)},
    };
    return types;
}

// An unknown type counts as not installed, the same as a missing driver. GetDatabaseDriverError
// tells the two apart.
bool IsDatabaseDriverInstalled(const QString &typeName)
{
    const BackEndType *type = FindBackEndType(typeName);
    return type && type->isDriverInstalled();
}

QString GetDatabaseDriverError(const QString &typeName)
{
    const BackEndType *type = FindBackEndType(typeName);
    if (!type)
        return TranslateWideText(u"!!Unbekannter Datenbanktyp:"_s) + u' ' + typeName;
    // Translated first and filled in afterwards, as the text is looked up with its %s. For
    // MySQLNative, which has no %s, only " (/usr/share/java/mariadb-java-client.jar)" is added to
    // the text.
    return TranslateWideText(type->driverError).replace(u"%s"_s, u"2.7"_s) + u" (/usr/share/java/"_s + type->driver +
           u".jar)"_s;
}

// One set of dialogs for the whole program. A dialog that nobody has set is empty, so it has to be
// tested before it is called, as Configure does.
DatabaseDialogs &GetDatabaseDialogs()
{
    static DatabaseDialogs dialogs;
    return dialogs;
}

TVakDbsNat::TVakDbsNat() = default;

TVakDbsNat::~TVakDbsNat()
{
    // An exception that left a destructor would end the program, so a failed commit is only
    // logged. It also ends the loop: the levels that are still open are not tried any more.
    try {
        while (GetTransactionLevel() > 0)
            CommitTransaction();
    } catch (const std::exception &e) {
        qWarning("The last changes of a database were not stored: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

// Connection and login

TVakDbsDataBaseSQL &TVakDbsNat::BackEnd()
{
    // This only creates the back end, it does not connect it. SetDatabaseTyp leaves none behind
    // for an unknown type, hence the second test. The returned reference is good until
    // SetDatabaseTyp or SetConnectedEx replaces the back end.
    if (!m_backEnd)
        SetDatabaseTyp(GetConfig().GetDataBaseType());
    if (!m_backEnd)
        throw CVException(TranslateWideText(u"!!TVakDbs hat noch keine gültige Datenbank"_s));
    return *m_backEnd;
}

// The old database is closed while its back end still exists. With an unknown type there is no
// back end afterwards, and the next BackEnd() tries again with the type from the configuration.
void TVakDbsNat::SetDatabaseTyp(const QString &typeName)
{
    if (m_backEnd)
        SetConnected(false);
    m_backEnd.reset();
    const BackEndType *type = FindBackEndType(typeName);
    if (!type)
        return;
    m_backEnd = type->create();
    m_backEnd->SetConfig(m_config);
}

TVakConfig &TVakDbsNat::GetConfig()
{
    if (!m_config)
        throw CVException(TranslateWideText(u"!!TVakDbs wurde kein Konfigurationsobjekt zugewiesen"_s));
    return *m_config;
}

// Only the pointer is kept, so the configuration has to live as long as it is used here. An
// existing back end gets it at once but stays of its type; the type is read anew when connecting.
void TVakDbsNat::SetConfig(TVakConfig *config)
{
    m_config = config;
    if (m_backEnd)
        m_backEnd->SetConfig(config);
}

void TVakDbsNat::SetConnectedEx(bool connect, bool silent, bool useStoredLogin)
{
    // Asking for the state that already holds does nothing. Whoever wants to log in anew has to
    // disconnect first, as DBSSilentLogin does.
    if (!m_config || m_config->GetMainConfigFile().isEmpty() || GetConnected() == connect)
        return;
    if (!connect) {
        // What could not be stored is reported, but the database is closed all the same.
        std::exception_ptr failure;
        // Every open level is committed, also after one has failed. The loop relies on
        // CommitTransaction lowering the level even when it throws. Of several failures the last
        // one is thrown on, after the listeners have heard of the change.
        while (m_backEnd->GetLevel() > 0) {
            try {
                m_backEnd->CommitTransaction();
            } catch (const std::exception &) {
                failure = std::current_exception();
            }
        }
        m_backEnd->Disconnect();
        ChangeDataBase();
        if (failure)
            std::rethrow_exception(failure);
        return;
    }

    // Level and mode belong to the back end that is dropped below, so they are read before. A
    // caller that began two transactions before there was a connection finds two open after it.
    const int level = GetTransactionLevel();
    const bool structureChangeMode = m_backEnd && m_backEnd->structureChangeMode;
    m_backEnd.reset(); // the type may have changed
    // A silent login never forces the login, whatever m_forceLogin says. The flag itself stays set
    // for the next login that is not silent.
    DbLogin login{m_user, m_password, m_forceLogin && !silent, silent, useStoredLogin};
    try {
        // BackEnd() creates the new back end here, of the type that the configuration names now.
        // The mode is set before Connect, so that it already holds while connecting.
        BackEnd().structureChangeMode = structureChangeMode;
        m_backEnd->Connect(login);
    } catch (const std::exception &) {
        // Listeners are told of the failure as well, since the previous back end is gone by now.
        ChangeDataBase();
        throw;
    }
    // Read back from login, so that whatever Connect has changed in it serves the next connection
    // too.
    m_user = login.user;
    m_password = login.password;
    // Connect can also return without a connection and without an exception. Then no transactions
    // are opened and m_forceLogin keeps its value.
    if (m_backEnd->IsConnected()) {
        for (int i = 0; i < level; ++i)
            m_backEnd->StartTransaction();
        m_forceLogin = false;
    }
    ChangeDataBase();
}

void TVakDbsNat::DBSSilentLogin(const QString &user, const QString &password)
{
    // While a connection exists SetConnectedEx(true, ...) would return at once and the new user
    // would never be tried. The stored login is left aside, so only the given user and password
    // count.
    SetConnected(false);
    m_user = user;
    m_password = password;
    m_forceLogin = false;
    SetConnectedEx(true, true, false);
}

void TVakDbsNat::Configure()
{
    // Without a dialog, after a dialog that returns false, or without a connection at the end, the
    // remembered login stays as it was and nobody is notified.
    if (!GetDatabaseDialogs().configure || !GetDatabaseDialogs().configure(BackEnd()) || !BackEnd().IsConnected())
        return;
    const DbLogin login = BackEnd().GetLogin(); // perhaps to another server
    m_user = login.user;
    m_password = login.password;
    ChangeDataBase();
}

bool TVakDbsNat::IsTheSameDatabase(IVakDbsNat &other)
{
    TVakDbsDataBase *otherBackEnd = other.GetVakDbsDataBase();
    // The type is compared first, because places can only be compared within one kind of back end:
    // for MySQL they are host, port and database. typeid of the objects gives their real classes,
    // not the declared ones.
    return otherBackEnd && typeid(*otherBackEnd) == typeid(BackEnd()) &&
           otherBackEnd->GetPlace() == BackEnd().GetPlace();
}

// Drivers and abilities

void TVakDbsNat::GetDatabaseTypes(QStringList &ids, QStringList &names, bool restricted)
{
    ids.clear();
    names.clear();
    for (const DatabaseType &type : AllDatabaseTypes()) {
        // Types without a caption are not offered. Restricted, only those that are files remain,
        // and these only while GetPelmarIstRunning() says so; otherwise both lists end up empty.
        // An id and its name have the same index.
        if (type.caption.isEmpty() || (restricted && !(type.IsFiles() && GetConfig().GetPelmarIstRunning())))
            continue;
        ids << type.id;
        names << TranslateWideText(type.caption);
    }
}

QStringList TVakDbsNat::GetCacheQueries()
{
    QStringList texts;
    for (const QString &sql : BackEnd().GetCacheQueries())
        texts << RemoveText(sql, u"\r\n"_s);
    return texts;
}

// Events

void TVakDbsNat::ChangeDataBase()
{
    if (m_notifyDatabase && m_onChangeDataBase)
        m_onChangeDataBase(*this);
}

// Pointers that do not apply are null: there are no keys when inserting and no record when
// deleting. They point to data of the caller, so a listener must not keep them beyond the call.
void TVakDbsNat::FireDbsNotification(DbNotificationKind kind, const QString &table, const TVakRecord *record,
                                     const QStringList *keyFields, const QStringList *keyValues)
{
    if (m_notifyChanges && m_onNotification)
        m_onNotification(kind, table, record, keyFields, keyValues);
}

// Structure

void TVakDbsNat::CreateTable(const TVakDataBaseTable &table, QStringList *messages, bool)
{
    BackEnd().CreateTable(table, messages);
}

bool TVakDbsNat::FieldExists(const QString &table, const QString &field)
{
    return FindFieldInfo(BackEnd().GetFieldInfos(table), field);
}

bool TVakDbsNat::GetFieldInfo(const QString &table, const QString &field, quint8 &fieldType, int &length,
                              bool &caseInsensitive, bool lengthInChars)
{
    return BackEnd().GetFieldInfo(table, field, fieldType, length, caseInsensitive, lengthInChars);
}

bool TVakDbsNat::GetTableIndexes(const QString &table, QStringList &indexes)
{
    return BackEnd().GetTableIndexes(table, indexes);
}

// Rows

namespace
{
// How many characters a column takes; -1 for those that take any.
int GetColumnLimit(const TMapStrToFieldInfo *fields, const QString &field)
{
    const TFieldInfo *info = FindFieldInfo(fields, field);
    // Unknown fields, lengths of 0 and all other types, such as numbers and blobs, have no limit
    // here, and CutToLimit leaves their values alone.
    const bool hasLimit = info && info->length > 0 &&
                          (info->fieldType == dtString || info->fieldType == dtMemo || info->fieldType == dtBoolean);
    return hasLimit ? info->length : -1;
}

// Also cuts what is too long in UTF-8, where the column holds that. Characters of two units go as a whole.
QString CutToLimit(const QString &value, int limit, bool inUtf8, bool keepStart)
{
    if (limit < 0 || (value.size() <= limit && !inUtf8))
        return value;
    // With a limit of 5 in UTF-8 "äöüß" passes this line whole, having 4 characters. It takes 8
    // bytes, though, so the loop drops one character, finds 6 bytes, drops another and ends with
    // "äö" in 4 bytes.
    QString text = keepStart ? value.left(limit) : value.right(limit);
    if (inUtf8) {
        for (qsizetype size; (size = TextToUtf8(text).size()) > limit;) {
            // One UTF-16 unit takes at most 3 bytes in UTF-8, so a third of the excess can go at
            // once without cutting too much. At least one unit goes each time, or an excess of 1
            // or 2 bytes would loop forever.
            const qsizetype rest = text.size() - std::max<qsizetype>(1, (size - limit) / 3);
            text = keepStart ? text.left(rest) : text.right(rest);
        }
    }
    // An unchanged size means that nothing was cut, and callers recognise it by just that. Only a
    // real cut can have split a pair of surrogates, and then the half that is left goes too.
    if (text.isEmpty() || text.size() == value.size())
        return text;
    if (keepStart)
        return text.back().isHighSurrogate() ? text.chopped(1) : text;
    return text.front().isLowSurrogate() ? text.sliced(1) : text;
}

bool HoldsUtf8(TVakDbsDataBase &backEnd, const QString &table)
{
    // Where this holds, the length of a column counts bytes and not characters, so a value can be
    // too long although it has few enough characters.
    return backEnd.GetPersistStringType() == pstUTF8String && !backEnd.IsUnicodeTable(table);
}

// Fits records to the columns of a table and stamps them. What is cut is warned of.
class RecordFitter
{
public:
    RecordFitter(TVakDbsDataBaseSQL &backEnd, const QString &table, bool keepTimeStamp, QStringList *warnings)
        : m_table(table), m_fields(backEnd.GetFieldInfos(table)), m_inUtf8(HoldsUtf8(backEnd, table)),
          m_warnings(warnings)
    {
        const auto description = backEnd.GetConfig().GetDataBaseDescription();
        // Taken once, so all records of one batch carry the same stamp. It stays empty if the
        // table has no such field or the caller keeps the old stamps, and then Fit leaves the
        // field alone.
        if (!keepTimeStamp && description->FindFieldExact(table, stampField))
            m_stamp = backEnd.GetStampOfNow();
    }

    void Fit(TVakRecord &record)
    {
        // The stamp comes before the names are compared, so that a field it adds gets its limit as
        // well.
        if (!m_stamp.isEmpty())
            record.SetValue(stampField, m_stamp);
        // Records of a batch mostly have the same fields, so the limits are looked up again only
        // when the names differ from those of the record before. m_limits has one entry for each
        // name, in the same order.
        if (record.Names() != m_names) {
            m_names = record.Names();
            m_limits.clear();
            for (const QString &name : m_names)
                m_limits.push_back(GetColumnLimit(m_fields, name));
        }
        for (int i = 0; i < record.FieldCount(); ++i) {
            const QString &value = record.Values()[i];
            if (m_limits[i] < 0 || (value.size() <= m_limits[i] && !m_inUtf8))
                continue;
            const QString cut = CutToLimit(value, m_limits[i], m_inUtf8, true);
            if (cut.size() == value.size())
                continue;
            // The warning quotes the whole value, so it is written before the cut one takes its
            // place.
            if (m_warnings)
                *m_warnings << WideFormatText(
                    TranslateWideText(u"!!Das Feld %s.%s kann nur Werte mit maximal %d Zeichen aufnehmen, der "
                                      "einzufügende Wert (\"%s\") wird abgeschnitten"_s),
                    {m_table, m_names[i], m_limits[i], value});
            record.SetValueAt(i, cut);
        }
    }

private:
    inline static const QString stampField = u"T_STAMP"_s;

    // The fields are not copied: a fitter may only be used while the field information of the back
    // end exists. That is why it is made for one call and not kept.
    const QString m_table;
    const TMapStrToFieldInfo *const m_fields;
    const bool m_inUtf8;
    QStringList *const m_warnings;
    QString m_stamp;
    QStringList m_names;
    std::vector<int> m_limits; // of these names
};

// Patterns stay whole: cut, they would match other rows.
QStringList CutKeyValues(TVakDbsDataBase &backEnd, const QString &table, const QStringList &fields, QStringList values,
                         bool like = false)
{
    // What was inserted was cut to its column, so a key has to be cut in the same way to find it
    // again. With a column of 10 characters, a key of 12 is looked for by its first 10. Fields
    // without a value are passed over.
    const TMapStrToFieldInfo *infos = backEnd.GetFieldInfos(table);
    const bool inUtf8 = HoldsUtf8(backEnd, table);
    for (qsizetype i = 0; i < std::min(fields.size(), values.size()); ++i) {
        if (!like || !HasWildcards(values[i]))
            values[i] = CutToLimit(values[i], GetColumnLimit(infos, fields[i]), inUtf8, true);
    }
    return values;
}
} // namespace

void TVakDbsNat::InsertRecord(const QString &table, const TVakRecord &record, QStringList *warnings)
{
    TVakRecords records;
    records.Add(record);
    InsertRecords(table, records, warnings);
}

int TVakDbsNat::InsertRecords(const QString &table, const TVakRecords &records, QStringList *warnings)
{
    // Listeners get the records as the caller gave them, without stamp and cuts. All "before"
    // calls precede the one insertion and all "after" calls follow it, so after a failure they
    // have heard only of the attempt.
    for (const TVakRecord &record : records)
        FireDbsNotification(dnBeforeInsert, table, &record, nullptr, nullptr);

    // Fitting changes the records, so it is done on copies.
    std::vector<TVakRecord> copies(records.begin(), records.end());
    RecordFitter fitter(BackEnd(), table, m_keepTimeStamp, warnings);
    for (TVakRecord &record : copies)
        fitter.Fit(record);
    try {
        BackEnd().InsertRecords(table, copies);
    } catch (const std::exception &e) {
        // The records go as one batch, so the message lists all of them as they were sent, stamp
        // and cuts included.
        QString message = GetExceptionTextW(e);
        for (const TVakRecord &record : copies)
            message += u"\r\n"_s + record.GetAsText();
        throw CVException(message);
    }

    for (const TVakRecord &record : records)
        FireDbsNotification(dnAfterInsert, table, &record, nullptr, nullptr);
    return records.Count();
}

void TVakDbsNat::UpdateRows(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                            const TVakRecord &record, bool like, QStringList *warnings)
{
    FireDbsNotification(dnBeforeUpdate, table, &record, &keyFields, &keyValues);
    TVakRecord copy = record;
    const auto description = GetConfig().GetDataBaseDescription();
    // The loop runs over the names of the original, as fields are deleted from the copy meanwhile.
    // Names that the description does not know stay in.
    for (const QString &name : record.Names()) {
        const TVakDataBaseField *field = description->FindField(table, name);
        if (field && field->GetFieldType() == dtBlob)
            copy.DeleteField(name); // a record only says that there is one
    }
    RecordFitter(BackEnd(), table, m_keepTimeStamp, warnings).Fit(copy);
    BackEnd().UpdateRecord(table, keyFields, CutKeyValues(BackEnd(), table, keyFields, keyValues, like), copy, like);
    FireDbsNotification(dnAfterUpdate, table, &record, &keyFields, &keyValues);
}

void TVakDbsNat::DeleteRows(const QString &table, const QStringList &keyFields, const QStringList &keyValues, bool like)
{
    FireDbsNotification(dnBeforeDelete, table, nullptr, &keyFields, &keyValues);
    BackEnd().DeleteRecords(table, keyFields, {CutKeyValues(BackEnd(), table, keyFields, keyValues, like)}, like);
    FireDbsNotification(dnAfterDelete, table, nullptr, &keyFields, &keyValues);
}

// All keys go to the back end in one call, while listeners are told of each key on its own. After
// an exception no "after" call follows.
void TVakDbsNat::DeleteRecordsByKeys(const QString &table, const QStringList &keyFields, const QList<QStringList> &keys)
{
    for (const QStringList &key : keys)
        FireDbsNotification(dnBeforeDelete, table, nullptr, &keyFields, &key);
    BackEnd().DeleteRecords(table, keyFields, keys, false);
    for (const QStringList &key : keys)
        FireDbsNotification(dnAfterDelete, table, nullptr, &keyFields, &key);
}

void TVakDbsNat::DeleteAllRecords(const QString &table)
{
    // Null instead of keys tells listeners that the whole table is meant.
    FireDbsNotification(dnBeforeDelete, table, nullptr, nullptr, nullptr);
    BackEnd().DeleteAllRecords(table);
    FireDbsNotification(dnAfterDelete, table, nullptr, nullptr, nullptr);
}

bool TVakDbsNat::RecordExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    return BackEnd().RecordExists(table, keyFields, CutKeyValues(BackEnd(), table, keyFields, keyValues));
}

bool TVakDbsNat::GetRecord(TVakRecord &record, const QString &table, const QStringList &keyFields,
                           const QStringList &keyValues)
{
    // Cleared first, so a caller who gets false holds no values of an earlier row.
    record.Clear();
    const OpenQuery query(*this, CreateAbfrage(table, keyFields, keyValues, {}));
    if (IsEof(query))
        return false;
    GetAbfrageRecord(query, record);
    record.SetUpdated(false);
    return true;
}

// The query comes in already set on its first accepted row, so the filter is asked about that row
// twice and should answer the same both times. Here it also gets to see what the record itself
// says about being deleted, and may overrule that.
int TVakDbsNat::FetchRecords(TVakRecords &records, const QString &table, DbQuery openedQuery)
{
    records.Clear();
    const OpenQuery query(*this, openedQuery);
    for (ResultSet &rows = BackEnd().GetResult(query); !rows.IsEof(); rows.Next()) {
        TVakRecord record;
        GetAbfrageRecord(query, record);
        bool skip = record.IsDeleted();
        if (m_onFilter)
            m_onFilter(*this, table, query, skip);
        if (!skip)
            records.Add(std::move(record));
    }
    return records.Count();
}

int TVakDbsNat::GetRecords(TVakRecords &records, const QString &table, const QStringList &keyFields,
                           const QStringList &keyValues)
{
    return FetchRecords(records, table, CreateAbfrage(table, keyFields, keyValues, {}));
}

int TVakDbsNat::GetAllRecords(TVakRecords &records, const QString &table)
{
    return FetchRecords(records, table, CreateAbfrageTable(table, {}, 0));
}

int TVakDbsNat::GetRecordsMax(TVakRecords &records, const QString &table, const QStringList &keyFields,
                              const QStringList &keyValues, int maxRows)
{
    // The database counts maxRows before the filter has its say. Rows that are filtered out are
    // not replaced, so fewer can come back although more would match.
    return FetchRecords(records, table, CreateAbfrageMax(table, keyFields, keyValues, maxRows));
}

int TVakDbsNat::FetchByFields(TVakRecords &records, const QString &table, const QStringList &fields,
                              const QStringList &values, const QString &sqlOperator, bool upperCase)
{
    CheckValueCount(fields, values);
    // Only the exact operator "like" spares patterns from being cut. The function is applied to
    // column and value alike, so "upper" makes the comparison ignore case.
    const QStringList cutValues = CutKeyValues(BackEnd(), table, fields, values, sqlOperator == "like"_L1);
    const QString function = upperCase ? u"upper"_s : QString();
    TSqlSelect select;
    select.SetMainTable(table);
    for (qsizetype i = 0; i < fields.size(); ++i)
        select.where.AddFunctionCompare(i == 0 ? QString() : u"and"_s, function, table, fields[i], sqlOperator,
                                        function, cutValues[i]);
    return FetchRecords(records, table, CreateAbfrageSql(select));
}

// Blobs

bool TVakDbsNat::ReadBlob(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                          const QString &blobField, QIODevice &stream)
{
    // Emptied first, so nothing old is left in the stream when no row is found. False means no row
    // or an empty blob; a column that does not exist is an exception.
    SetStreamSize(stream, 0);
    const OpenQuery query(*this, SkipFilteredRows(BackEnd().OpenWithBlobs(
                                     table, keyFields, CutKeyValues(BackEnd(), table, keyFields, keyValues))));
    if (IsEof(query))
        return false;
    ResultSet &rows = BackEnd().GetResult(query);
    const qsizetype column = rows.Names().indexOf(UpperCaseFieldName(blobField));
    if (column < 0)
        throw CVException(TranslateWideText(u"!!Feld nicht gefunden"_s) + u": "_s + table + u'.' + blobField);
    const QByteArray blob = rows.ReadBlob(int(column));
    stream.seek(0);
    WriteToStream(stream, blob.constData(), blob.size());
    return !blob.isEmpty();
}

bool TVakDbsNat::ReadBlobToFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                const QString &blobField, const QString &fileName)
{
    TFastMemoryStream stream;
    // Without a row or with an empty blob no file is written, and one that exists stays as it is.
    if (!ReadBlob(table, keyFields, keyValues, blobField, stream))
        return false;
    stream.SaveToFile(fileName);
    return true;
}

void TVakDbsNat::WriteBlobFromFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                   const QString &blobField, const QString &fileName, QStringList *messages)
{
    const auto warn = [&](const QString &text, const QString &detail = {}) {
        if (messages)
            *messages << TranslateWideText(text) + u' ' + fileName + detail;
    };
    // An empty file name writes empty content and so clears the blob. A file that is missing or
    // too big leaves the blob untouched and only gives a message; one of length 0 gives a message
    // and is written all the same.
    QByteArray content;
    if (!fileName.isEmpty()) {
        const QFileInfo file(PathMap::ToNative(fileName));
        // Compared before reading, so a file that is too big never gets into memory.
        const qint64 limit = BackEnd().GetMaxBlobSize();
        if (!file.isFile())
            return warn(u"!!Datei wurde nicht gefunden:"_s);
        if (file.size() > limit)
            return warn(u"!!Datei ist zu groß:"_s, WideFormatText(u"(%d > %d)"_s, {file.size(), limit}));
        if (file.size() == 0)
            warn(u"!!Datei hat die Länge 0:"_s);
        content = OpenFileForReading(fileName)->readAll();
    }
    BackEnd().WriteBlob(table, keyFields, CutKeyValues(BackEnd(), table, keyFields, keyValues), blobField, content);
}

void TVakDbsNat::WriteBlobFromStream(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                     const QString &blobField, QIODevice &stream, QStringList *messages)
{
    const auto warn = [&](const QString &text) {
        if (messages)
            *messages << TranslateWideText(text);
    };
    if (stream.size() > BackEnd().GetMaxBlobSize())
        return warn(u"!!Stream ist zu lang"_s);
    if (stream.size() == 0)
        warn(u"!!Stream hat die Länge 0"_s);
    // The stream may stand anywhere after the caller has filled it, but its whole content is to be
    // stored.
    stream.seek(0);
    BackEnd().WriteBlob(table, keyFields, CutKeyValues(BackEnd(), table, keyFields, keyValues), blobField,
                        stream.readAll());
}

// Queries

DbQuery TVakDbsNat::SkipFilteredRows(DbQuery query)
{
    // Moves only over rows that the filter rejects: one that is accepted stays current, as does
    // the end. Handing back the query lets the methods that create one wrap their call in this.
    if (m_onFilter) {
        const QString table = BackEnd().GetAbfrageTableName(query);
        for (ResultSet &rows = BackEnd().GetResult(query); !rows.IsEof(); rows.Next()) {
            bool skip = false;
            m_onFilter(*this, table, query, skip);
            if (!skip)
                break;
        }
    }
    return query;
}

DbQuery TVakDbsNat::CreateAbfrage(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                  const QStringList &orderFields)
{
    CheckValueCount(keyFields, keyValues, u"TVakDbsNat.CreateAbfrage: "_s);
    return SkipFilteredRows(BackEnd().OpenSelect(table, keyFields, CutKeyValues(BackEnd(), table, keyFields, keyValues),
                                                 orderFields, 0, false));
}

DbQuery TVakDbsNat::CreateAbfrageMax(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                     int maxRows)
{
    // Databases compare whole values much faster than patterns.
    const bool hasPattern = std::any_of(keyValues.begin(), keyValues.end(), HasWildcards);
    // One pattern among the values makes the whole select compare by pattern. CutKeyValues then
    // still cuts the values without wildcards.
    return SkipFilteredRows(BackEnd().OpenSelect(
        table, keyFields, CutKeyValues(BackEnd(), table, keyFields, keyValues, hasPattern), {}, maxRows, hasPattern));
}

DbQuery TVakDbsNat::CreateAbfrageTable(const QString &table, const QStringList &orderFields, int maxRows)
{
    return SkipFilteredRows(BackEnd().OpenSelect(table, {}, {}, orderFields, maxRows, false));
}

DbQuery TVakDbsNat::CreateAbfrageFromTo(const QString &table, const QStringList &fields, const QStringList &fromValues,
                                        const QStringList &toValues, const QStringList &orderFields, int maxRows)
{
    return SkipFilteredRows(BackEnd().OpenFromTo(table, fields, fromValues, toValues, orderFields, maxRows));
}

DbQuery TVakDbsNat::CreateAbfrageSql(const TSqlSelect &select)
{
    const auto statement = ::CreateSqlStatement(*this);
    // Built twice from the same select: this text only goes along for the log, the next one is
    // executed. The parameters are fetched after the second build, to which they belong.
    const QString logText = statement->BuildSelectSql(BackEnd(), GetDatabaseTyp(), select, false, false);
    const QString sql = statement->BuildSelectSql(BackEnd(), GetDatabaseTyp(), select, false, true);
    QStringList names;
    QStringList values;
    statement->GetParameters(names, values);
    const DbQuery query = BackEnd().OpenSql(PlaceParameters(sql, names, values), values, logText);
    const DatabaseType *type = FindDatabaseType(GetDatabaseTyp());
    // The type writes its SQL for Unicode, but this very database does not hold its texts so, and
    // the rows are therefore checked against the select. A count has no such rows.
    if (type && type->unicodeDialect && !(GetDBFeatures() & dfUnicode) && !select.CountOnly)
        BackEnd().CheckRows(query, select);
    return SkipFilteredRows(query);
}

DbQuery TVakDbsNat::CreateAbfrageSqlString(const QString &sql, const QStringList &paramNames,
                                           const QStringList &paramValues)
{
    QStringList values = paramValues;
    const QString placed = PlaceParameters(sql, paramNames, values);
    return SkipFilteredRows(BackEnd().OpenSql(placed, values));
}

void TVakDbsNat::NextRecord(DbQuery query)
{
    // At the end the query stays where it is, so further calls do no harm. Otherwise it goes on by
    // one row and then over those that the filter rejects.
    ResultSet &rows = BackEnd().GetResult(query);
    if (!rows.IsEof())
        rows.Next();
    SkipFilteredRows(query);
}

void TVakDbsNat::CloseAbfrage(DbQuery query)
{
    // Not through BackEnd(), which would create a new back end or throw if the old one is already
    // gone.
    if (m_backEnd)
        m_backEnd->CloseQuery(query);
}

QString TVakDbsNat::GetFieldValueByName(DbQuery query, const QString &fieldName)
{
    // Names are compared in the form that UpperCaseFieldName gives them. A name that the query
    // does not have arrives at GetFieldText as column -1.
    return BackEnd().GetFieldText(query,
                                  int(BackEnd().GetResult(query).Names().indexOf(UpperCaseFieldName(fieldName))));
}

// Values and names

bool TVakDbsNat::ValueFitsField(const QString &value, const QString &table, const QString &field)
{
    QString cut;
    return TruncateValueToField(value, table, field, true, cut);
}

bool TVakDbsNat::TruncateValueToField(const QString &value, const QString &table, const QString &field, bool keepStart,
                                      QString &result)
{
    const int limit = GetColumnLimit(BackEnd().GetFieldInfos(table), field);
    const QString cut = CutToLimit(value, limit, HoldsUtf8(BackEnd(), table), keepStart);
    // Compared before result is written, so the caller may pass the same string as value and as
    // result.
    const bool fits = cut.size() == value.size();
    result = cut;
    return fits;
}
