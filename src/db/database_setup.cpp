/*
 * Connects a database anew without telling anyone, has it created with as many tries as the user
 * wants, empties tables, and holds the catalogue's description against what the database really
 * has. The description and the settings come from TVakConfig, the real structure from TVakDbsBase.
 * QuietConnection carries state from its constructor to its end: the former notify setting, and a
 * pointer whose null means that the end has been dealt with. The free functions keep nothing
 * between calls.
 */
#include "db/database_setup.h"

#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/model/database_types.h"

namespace
{
// It takes over whether it notifies when it connects.
void Reconnect(TVakDbsBase &database, bool notify)
{
    database.SetConnected(false);
    database.SetNotifyChangeDataBase(notify);
    database.SetConnected(true);
}
} // namespace

QuietConnection::QuietConnection(TVakDbsBase &database)
    : m_database(&database), m_notify(database.GetNotifyChangeDataBase())
{
    // m_notify has read the former setting by now, as members are initialised before the body;
    // asked after this line, the database would answer with the changed one.
    Reconnect(database, false);
}

QuietConnection::~QuietConnection()
{
    // Null after Finish, even after one that raised, so the connection is not tried a second time.
    if (!m_database)
        return;
    try {
        // Reached when the caller left without Finish, for example through an exception. A second
        // exception leaving a destructor would end the program, so a failure is logged instead.
        Reconnect(*m_database, m_notify);
    } catch (const std::exception &e) {
        qWarning("The database could not be connected again: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

void QuietConnection::Finish()
{
    // The pointer is cleared before Reconnect runs: should that raise, the destructor finds null
    // and does nothing. Finish may therefore be called once.
    Reconnect(*std::exchange(m_database, nullptr), m_notify);
}

bool IsTableUpToDate(TVakDbsBase &database, const QString &table)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    // Texts must match exactly: described with 50 characters but stored with 60 gives false. For
    // other types it is enough that the field is there, and fields that the description lacks go
    // unnoticed.
    return described && database.TableExists(table) && std::ranges::all_of(described->fields, [&](const auto &field) {
               quint8 type = 0;
               int length = 0;
               bool caseInsensitive = false;
               return database.GetFieldInfo(table, field.GetName(), type, length, caseInsensitive, true) &&
                      (field.GetFieldType() != dtString || field.GetSize() == length);
           });
}

bool IndexesMatchDescription(TVakDbsBase &database, const QString &table, bool allIndexes)
{
    // No list for the differences, as the answer alone is wanted here.
    return database.CheckTableIndexes(table, nullptr, allIndexes);
}

bool CreateDatabaseWithRetry(TVakDbsBase &database, bool setVersion, QStringList *messages, double version,
                             const QStringList &keepTables)
{
    // Ends with success or with an answer other than Retry. A plain false and an exception lead to
    // the same question.
    for (;;) {
        QString message;
        try {
            if (database.CreateDatabase(setVersion, messages, version, keepTables))
                return true;
            message = TranslateWideText(u"!!Die Datenbank kann nicht erstellt werden."_s);
        } catch (const std::exception &e) {
            // The hint at the running viewer is left out for a CVDBException, even while the
            // configuration reports it as running.
            const bool viewerMayRun =
                database.GetConfig().GetPelmarIstRunning() && !dynamic_cast<const CVDBException *>(&e);
            message = TranslateWideText(viewerMayRun ? u"!!Die Datenbank kann nicht erstellt werden, evtl. ist im "
                                                       "Moment der CD/DVD Viewer gestartet."_s
                                                     : u"!!Die Datenbank kann nicht erstellt werden."_s) +
                      u"\r\n\r\n"_s + TranslateWideText(u"!!Die ursprüngliche Fehlermeldung ist:"_s) + u"\r\n"_s +
                      GetExceptionTextW(e);
        }
        if (MessageDialogOwned(message, mtError, {mbAbort, mbRetry}, mbAbort) != mbRetry)
            return false;
    }
}

bool DeleteTables(TVakDbsBase &database, const QStringList &tables, RunReport &report)
{
    try {
        // One table at a time, so that its message comes before the work on it. After a failure
        // the earlier tables stay emptied, unless the caller has a transaction around this and
        // undoes it.
        for (const QString &table : tables) {
            report.Message(WideFormatText(TranslateWideText(u"!!Tabelle %s wird gelöscht"_s), {table}), mlNormal, true);
            database.ClearTables({table});
        }
    } catch (const std::exception &e) {
        report.Message(TranslateWideText(u"!!Datenbank erzeugen"_s) + u": "_s + GetExceptionTextW(e), mlError);
        return false;
    }
    return true;
}

bool CheckIndexLengths(int maxLength, const TVakDataBaseDescription &description, const QString &language,
                       bool withOptional, QStringList &messages)
{
    bool allFit = true;
    for (const TVakDataBaseTable &table : description) {
        for (int i = 0; i < table.IndexCount(); ++i) {
            const TVakDataBaseIndex &index = table.GetIndex(i);
            if (index.optional && !withOptional)
                continue;
            int length = 0;
            QStringList fields;
            for (const QString &name : index.Fields) {
                // A name that the table does not describe adds nothing to the sum.
                if (const TVakDataBaseField *field = table.FindField(name)) {
                    length += field->GetSize();
                    fields << WideFormatText(u"%s (%d)"_s, {field->GetDisplayText(language, {}), field->GetSize()});
                }
            }
            // The limit itself still fits: with maxLength 100, fields of 60 and 40 pass, while 60
            // and 41 are reported with 101. The loop goes on after a finding, so the caller gets
            // the complete list.
            if (length <= maxLength)
                continue;
            messages << WideFormatText(u"%s (%s) -> %d"_s, {table.GetDisplayText(), fields.join(u", "_s), length});
            allFit = false;
        }
    }
    return allFit;
}

void RemoveMissingFields(TVakDbsBase &database, const QString &table, QStringList &fields)
{
    fields.removeIf([&](const QString &field) { return !database.FieldExists(table, field); });
}

QStringList ListMultiLanguageFields(TVakConfig &config, const QString &table)
{
    QStringList names;
    const auto description = config.GetDataBaseDescription();
    // Goes by the description, not by the real table; an undescribed table gives an empty list.
    if (const TVakDataBaseTable *described = description->FindTable(table)) {
        for (const TVakDataBaseField &field : described->fields) {
            if (field.MehrSprachig)
                names << field.GetName();
        }
    }
    return names;
}

bool IsOnDatabaseServer(TVakConfig &config)
{
    const DatabaseType *type = FindDatabaseType(config.GetDataBaseType());
    // A type without files counts as a server. One with files does so when ServerMode is set under
    // its key, and a missing setting means no. An unknown type gives false.
    return type && (!type->IsFiles() || config.ReadBool(type->filesKey + "\\ServerMode"_L1, false));
}

QString ReadDatabasePassword(TVakDbsBase &database)
{
    TVakConfig &config = database.GetConfig();
    const DatabaseType *type = FindDatabaseType(config.GetDataBaseType());
    return type && type->IsFiles() ? config.ReadEncryptedString(type->PasswordKey()) : QString();
}
