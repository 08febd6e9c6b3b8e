#include "hostlink/host_config.h"

#include "base/number_date_text.h"
#include "base/string_lists.h"
#include "db/api_records.h"
#include "hostlink/host_records.h"

namespace
{
// A text for one call: the host gets it as bytes that it may change.
class HostBytes
{
public:
    explicit HostBytes(const QString &text) : m_bytes(ConfigText(text)) {}
    operator char *() { return m_bytes.isEmpty() ? &m_end : m_bytes.data(); }

private:
    QByteArray m_bytes;
    char m_end = 0; // an empty QByteArray would take memory for it
};

// Older hosts reply in the ANSI code page.
QString ToPath(const QByteArray &reply)
{
    return FromHostPath(reply.isValidUtf8() ? Utf8ToText(reply) : AnsiToText(reply));
}

HostBytes BoolBytes(bool value)
{
    return HostBytes(BoolToDigitText(value));
}
} // namespace

int TVakConfigNatDll::Call(HostConfigOperation operation, const char *key, char *value, char *reply)
{
    if (!m_hostCall)
        RaiseNotImplemented("CallConfig");
    return CallHost(m_hostCall, operation, key, value, reply);
}

const char *TVakConfigNatDll::Ask(HostConfigOperation operation, const char *key, char *value)
{
    m_reply.front() = 0;
    Call(operation, key, value, m_reply.data());
    return m_reply.data();
}

QStringList TVakConfigNatDll::ReadList(HostConfigOperation operation, const QString &key)
{
    Ask(operation, HostBytes(key));
    return NullBasedStringToWideStrings(m_reply.data(), true);
}

void TVakConfigNatDll::WriteList(HostConfigOperation operation, const QString &key, const QStringList &list)
{
    std::for_each(list.begin(), list.end(), CheckApiText);
    const QByteArrayList items = WideStringsToAnsiStrings(list, 1);
    QByteArray block(NullBasedStringSize(items), Qt::Uninitialized);
    AnsiStringsToNullBasedString(block.data(), HostConfigCapacity, items); // raises for a longer one
    Call(operation, HostBytes(key), block.data());
}

QString TVakConfigNatDll::GetCurrentChangeId()
{
    return AnsiToText(Ask(hcGetCurrentChangeId));
}

bool TVakConfigNatDll::ReadRawData(const QString &key, int &type, QString &value)
{
    m_type[0] = '0';
    m_type[1] = 0;
    m_reply.front() = 0;
    const bool found = Call(hcReadRawData, HostBytes(key), m_type.data(), m_reply.data()) != 0;
    type = 0;
    value = Utf8ToText(m_reply.data());
    if (!found && value.isEmpty())
        return false;
    const QString typeText = Utf8ToText(m_type.data());
    if (!IsIntegerText(typeText))
        return found;
    type = typeText.toInt() & 0xFF;
    return found || type <= cvStringList;
}

QString TVakConfigNatDll::ReadString(const QString &key, const QString &defaultValue)
{
    return Utf8ToText(Ask(hcReadString, HostBytes(key), HostBytes(defaultValue)));
}

void TVakConfigNatDll::WriteString(const QString &key, const QString &value)
{
    Call(hcWriteString, HostBytes(key), HostBytes(value));
}

void TVakConfigNatDll::WriteBool(const QString &key, bool value)
{
    Ask(hcWriteBool, HostBytes(key), BoolBytes(value));
}

bool TVakConfigNatDll::ReadBool(const QString &key, bool defaultValue)
{
    return TextToBool(AnsiToText(Ask(hcReadBool, HostBytes(key), BoolBytes(defaultValue))));
}

void TVakConfigNatDll::WriteStringList(const QString &key, const QStringList &list)
{
    WriteList(hcWriteStringList, key, list);
}

void TVakConfigNatDll::WriteSubKeys(const QString &key, const QStringList &names)
{
    WriteList(hcWriteSubKeys, key, names);
}

void TVakConfigNatDll::DeleteKey(const QString &key)
{
    Ask(hcDeleteKey, HostBytes(key));
}

void TVakConfigNatDll::DeleteAttribute(const QString &key, const QString &name)
{
    Call(hcDeleteAttribute, HostBytes(key), HostBytes(name));
}

int TVakConfigNatDll::ReadInteger(const QString &key, int defaultValue)
{
    const QString value = AnsiToText(Ask(hcReadInteger, HostBytes(key), HostBytes(QString::number(defaultValue))));
    return IsIntegerText(value) ? value.toInt() : defaultValue;
}

void TVakConfigNatDll::WriteInteger(const QString &key, int value)
{
    Call(hcWriteInteger, HostBytes(key), HostBytes(QString::number(value)));
}

double TVakConfigNatDll::ReadVersion()
{
    return QByteArrayView(Ask(hcReadVersion)).toDouble(); // 0 when it is no number
}

QString TVakConfigNatDll::ReadAttribute(const QString &key, const QString &name)
{
    return Utf8ToText(Ask(hcReadAttribute, HostBytes(key), HostBytes(name)));
}

void TVakConfigNatDll::WriteAttribute(const QString &key, const QString &name, const QString &value)
{
    Call(hcWriteAttribute, HostBytes(key), HostBytes(name), HostBytes(value));
}

QString TVakConfigNatDll::GetFileNameForKey(const QString &key)
{
    return ToPath(Ask(hcGetFileNameForKey, HostBytes(key)));
}

bool TVakConfigNatDll::SetFileDisabled(const QString &keyPrefix, bool disabled)
{
    return TextToBool(AnsiToText(Ask(hcSetFileDisabled, HostBytes(keyPrefix), BoolBytes(disabled))));
}

bool TVakConfigNatDll::HasAttributeOnPath(const QString &key, const QString &name, const QString &value)
{
    return Call(hcHasAttributeOnPath, HostBytes(key), HostBytes(name), HostBytes(value)) != 0;
}

bool TVakConfigNatDll::HasFiles()
{
    return TextToBool(AnsiToText(Ask(hcHasFiles)));
}

bool TVakConfigNatDll::IsReadOnly(bool showMessage)
{
    return HasFiles() && TextToBool(AnsiToText(Ask(hcIsReadOnly, nullptr, BoolBytes(showMessage))));
}

bool TVakConfigNatDll::KeyExists(const QString &key)
{
    m_reply.front() = 0;
    return Call(hcKeyExists, HostBytes(key), HostBytes({}), m_reply.data()) > 0;
}

QString TVakConfigNatDll::GetMainConfigFile()
{
    return ToPath(Ask(hcGetMainConfigFile));
}

bool TVakConfigNatDll::GetPelmarIstRunning()
{
    return TextToBool(AnsiToText(Ask(hcIsAuthoring)));
}

void TVakConfigNatDll::WriteRawData(const QString &key, int type, const QString &value)
{
    Call(hcWriteRawData, HostBytes(key), HostBytes(QString::number(type)), HostBytes(value));
}

void TVakConfigNatDll::WriteChecksum(const QString &key, const QString &targetKey)
{
    Call(hcWriteChecksum, HostBytes(key), HostBytes(targetKey));
}
