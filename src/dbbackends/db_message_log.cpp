#include "dbbackends/db_message_log.h"

#include "base/registry.h"

namespace
{
const QString loginKey = u"SOFTWARE\\Corvane\\Pelmar"_s;
const QString loginName = u"LastLoginName"_s;

QList<DbMessage> messages;
} // namespace

void LogDbMessage(const QString &text, qint64 durationMs, const QString &result)
{
    if (!messages.isEmpty() && messages.constLast().text == text)
        return;
    if (messages.size() == 100)
        messages.removeFirst();
    messages.append({text, durationMs, result});
}

const QList<DbMessage> &GetDbMessages()
{
    return messages;
}

QString GetLastDbMessage()
{
    return messages.isEmpty() ? QString() : messages.constLast().text;
}

bool RowMatchesSelectCondition(const TSqlSelect &select, const QStringList &names, const QStringList &values)
{
    QStringList fields;
    for (int i = 0; i < names.size(); ++i) {
        const TSqlField field =
            select.SelectsAllFields() ? TSqlField(select.GetMainTable(), names[i]) : select.fields.GetField(i);
        fields << field.table + u'.' + field.field;
    }
    return select.where.Evaluate(fields, values);
}

QString ReadLastLoginName()
{
    try {
        return RegReadTextDef(RegistryStore::CurrentUser, loginKey, loginName);
    } catch (const CVException &) {
        return {}; // it only saves typing
    }
}

void WriteLastLoginName(const QString &user)
{
    try {
        TCVInstRegistry registry;
        if (registry.OpenKey(u'\\' + loginKey, true))
            RegWriteValueText(RegistryStore::CurrentUser, loginKey, loginName, user);
    } catch (const CVException &) {
    }
}
