#include "db/db_base.h"

#include "base/translation.h"
#include "config/program_settings.h"
#include "db/backend_base.h"

namespace
{
constexpr double currentVersion = 5.9;

// A table that is split off in version "to" takes over the length that its field had before.
const struct {
    double from;
    double to;
    QString sourceTable, sourceField, targetTable, targetField;
} lengthCorrections[] = {
    {3.5, 3.6, u"POOL"_s, u"P_IMAGES"_s, u"POOLENTRY"_s, u"PE_IMAGES"_s},
    {3.5, 3.6, u"POOL"_s, u"P_VER"_s, u"POOLENTRY"_s, u"PE_VER"_s},
};

// After a failure: what went wrong first is what people need to know.
template <typename Reopen>
void TryToReopen(const Reopen &reopen)
{
    try {
        reopen();
    } catch (const std::exception &e) {
        qWarning("The database could not be opened again: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}
} // namespace

bool TVakDbsBase::CreateDatabase(bool setVersion, QStringList *messages, double version, const QStringList &keepTables)
{
    const bool connected = GetConnected();
    if (!CloseConnection(false))
        return false;
    TVakConfig &config = GetConfig();
    const double oldVersion = config.GetDataBaseVersion();
    try {
        if (setVersion)
            config.SetDataBaseVersion(version == 0 ? currentVersion : version);
        TVakDataBaseDescription description;
        config.AssignDataBaseDescription(description);
        if (FixFirstCreateLengths(description, config.GetDataBaseVersion(), oldVersion))
            config.WriteDataBaseDescription(description);
        bool removed = false;
        for (int i = description.TableCount() - 1; i >= 0 && !keepTables.isEmpty(); --i) {
            if (!keepTables.contains(description.GetTable(i).name)) {
                description.DeleteTable(i);
                removed = true;
            }
        }
        if (!removed) {
            if (TVakDbsDataBase *backend = GetVakDbsDataBase())
                backend->DeleteDatabase();
        }
        const bool created = CreateTables(description, {}, true, messages);
        if (connected)
            SetConnected(true);
        return created;
    } catch (...) {
        config.SetDataBaseVersion(oldVersion);
        TryToReopen([&] { SetConnected(connected); });
        throw;
    }
}

bool TVakDbsBase::FixFirstCreateLengths(TVakDataBaseDescription &description, double newVersion, double oldVersion)
{
    bool changed = false;
    for (const auto &row : lengthCorrections) {
        if (oldVersion < row.to || newVersion >= row.from + 0.01)
            continue;
        const TVakDataBaseTable *sourceTable = description.FindTable(row.sourceTable);
        TVakDataBaseTable *targetTable = description.FindTable(row.targetTable);
        const TVakDataBaseField *source = sourceTable ? sourceTable->FindField(row.sourceField) : nullptr;
        TVakDataBaseField *target = targetTable ? targetTable->FindField(row.targetField) : nullptr;
        if (!source || !target || (target->LaengenTyp == source->LaengenTyp && target->GetSize() == source->GetSize()))
            continue;
        target->LaengenTyp = source->LaengenTyp;
        target->SetSize(source->GetSize());
        changed = true;
    }
    return changed;
}

bool TVakDbsBase::CreateTables(const TVakDataBaseDescription &description, const QStringList &tableNames,
                               bool allTables, QStringList *messages)
{
    const int level = GetTransactionLevel();
    const bool connected = GetConnected();
    const bool notification = GetDbsNotification();
    const bool notifyChange = GetNotifyChangeDataBase();
    const auto restore = [&] {
        SetConnected(false);
        SetNotifyChangeDataBase(notifyChange);
        if (connected)
            SetConnected(true);
        SetStructureChangeMode(false);
        SetDbsNotification(notification);
        while (GetTransactionLevel() < level) {
            SetConnected(true);
            StartTransaction();
        }
    };

    bool created = false;
    try {
        SetConnected(false);
        SetDbsNotification(false);
        SetNotifyChangeDataBase(false);
        SetStructureChangeMode(true);
        SetConnected(true);
        if (GetConnected()) {
            std::optional<DbTransaction> transaction;
            if (GetDBFeatures() & dfTransactionalTables)
                transaction.emplace(*this);
            for (const TVakDataBaseTable &table : description) {
                if (allTables || tableNames.contains(table.name))
                    CreateTable(table, messages);
            }
            if (transaction)
                transaction->Commit();
            created = true;
        }
    } catch (...) {
        TryToReopen(restore);
        throw;
    }
    restore();
    return created;
}

void TVakDbsBase::ClearTables(const QStringList &tables)
{
    bool created = false;
    // Creating a table commits what was written before, and could itself not be undone.
    if (GetTransactionLevel() == 0 && GetConfig().Read(Settings::createOnDelete)) {
        try {
            created = CreateTables(*GetConfig().GetDataBaseDescription(), tables, false, nullptr);
        } catch (const CVException &e) {
            qWarning("Tables are emptied, since they cannot be created anew: %s", e.what());
        }
    }
    // The texts go last: they belong to rows that stand until here.
    if (!created) {
        for (const QString &table : tables)
            DeleteAllRecords(table);
    }
    DeleteTableTexts(tables);
}

bool TVakDbsBase::CheckTableStructure(const QString &table, QStringList *messages, bool onlyLongerInConfig)
{
    TVakConfig &config = GetConfig();
    const auto description = config.GetDataBaseDescription();
    bool same = true;
    const auto report = [&](const QString &field, const QString &marked, const QString &configured = {},
                            const QString &found = {}) {
        same = false;
        if (!messages)
            return;
        QString line = config.GetTableDisplayName(table);
        if (!field.isEmpty())
            line += u'.' + config.GetFieldDisplayName(table, field);
        line += u": "_s + TranslateWideText(marked);
        if (!configured.isEmpty()) {
            line += u" ("_s +
                    WideFormatText(TranslateWideText(u"!!Konfiguration: %s - Datenbank: %s"_s), {configured, found}) +
                    u')';
        }
        *messages << line;
    };

    if (!TableExists(table)) {
        report({}, u"!!Tabelle nicht gefunden"_s);
        return same;
    }
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return same;
    for (const TVakDataBaseField &field : described->fields) {
        quint8 type = 0;
        int length = 0;
        bool caseInsensitive = false;
        const int wanted = field.GetFieldType();
        if (!GetFieldInfo(table, field.GetName(), type, length, caseInsensitive, true)) {
            report(field.GetName(), u"!!Feld nicht gefunden"_s);
        } else if (wanted != type) {
            // Most types are kept as text.
            static const QSet<int> keptAsText = {dtFloat, dtPrice, dtDate, dtEnum, dtPath};
            const bool shortText = wanted == dtBoolean && length == 1;
            if (type == dtString && !shortText && !keptAsText.contains(wanted))
                report(field.GetName(), u"!!Feldtyp unterschiedlich"_s, GetFieldTypeName(wanted),
                       GetFieldTypeName(type));
        } else if (length != field.GetSize()) {
            const bool accepted = onlyLongerInConfig && field.GetSize() <= length;
            if (!accepted && type != dtMemo && type != dtBlob && type != dtInteger)
                report(field.GetName(), u"!!Feldlänge unterschiedlich"_s, QString::number(field.GetSize()),
                       QString::number(length));
        }
    }
    return same;
}

bool TVakDbsBase::CheckDatabaseStructure(QStringList *messages, bool onlyLongerInConfig, RunReport &report)
{
    const auto description = GetConfig().GetDataBaseDescription();
    bool same = true;
    int done = 0;
    report.Step({}, description->TableCount());
    for (const TVakDataBaseTable &table : *description) {
        same = CheckTableStructure(table.name, messages, onlyLongerInConfig) && same;
        report.Position(++done);
    }
    return same;
}

bool TVakDbsBase::CheckTableIndexes(const QString &table, QStringList *messages, bool allIndexes)
{
    TVakConfig &config = GetConfig();
    const auto description = config.GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described || !TableExists(table))
        return false;
    const auto report = [&](const QString &marked, std::initializer_list<FormatArg> args) {
        if (messages)
            *messages << WideFormatText(TranslateWideText(marked), args);
    };
    QStringList found;
    bool complete = GetTableIndexes(table, found);
    if (!complete) {
        report(u"!!%s: Indexe nicht bestimmbar"_s, {config.GetTableDisplayName(table)});
    } else {
        for (QString &entry : found)
            entry = UpperCaseText(entry);
        const bool optionalToo = GetDBFeatures() & dfOptionalIndexes;
        for (int i = 0; i < described->IndexCount(); ++i) {
            const TVakDataBaseIndex &index = described->GetIndex(i);
            const QString fields = index.Fields.join(u',');
            if ((!allIndexes && !index.Unique) || (index.optional && !optionalToo) || found.contains(fields))
                continue;
            report(u"!!%s: Index %s nicht gefunden"_s, {config.GetTableDisplayName(table), fields});
            complete = false;
        }
    }
    return complete;
}

QString TVakDbsBase::ReadKeyValue(const QString &key)
{
    TVakRecord row;
    if (!GetConfig().GetDataBaseDescription()->HasTable(u"KEYVALUE"_s) ||
        !GetRecord(row, u"KEYVALUE"_s, {u"KV_KEY"_s}, {key}))
        return {};
    return row.ValueOrEmpty(u"KV_VALUE"_s);
}

void TVakDbsBase::WriteKeyValue(const QString &key, const QString &value)
{
    if (!TableExists(u"KEYVALUE"_s))
        return;
    // Half a value is worse than none.
    if (!ValueFitsField(value, u"KEYVALUE"_s, u"KV_VALUE"_s))
        throw CVException(WideFormatText(TranslateWideText(u"!!Der Wert von %s ist zu lang"_s), {key}));
    DbTransaction transaction(*this);
    DeleteRecords(u"KEYVALUE"_s, {u"KV_KEY"_s}, {key});
    InsertRecord(u"KEYVALUE"_s, {{u"KV_KEY"_s, key}, {u"KV_VALUE"_s, value}}, nullptr);
    transaction.Commit();
}
