#include "host/library/config_functions.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/string_lists.h"
#include "hostlink/host_api.h"
#include "hostlink/host_records.h"

namespace
{
TVakConfig *settings = nullptr; // CallConfig carries no object

void PutText(char *reply, const QString &text)
{
    const QByteArray bytes = ConfigText(text);
    if (reply)
        CopyTextToAnsiBuffer(reply, HostConfigCapacity, bytes);
}

void PutBool(char *reply, bool value)
{
    PutText(reply, BoolToDigitText(value));
}

void PutList(char *reply, const QStringList &list)
{
    WideStringsToNullBasedString(reply, HostConfigCapacity, list, 1);
}
} // namespace

void OfferConfig(TVakConfig &config)
{
    settings = &config;
}

namespace
{
// What the library passes. The value of some operations is written, the reply of some is read.
struct ConfigCall {
    TVakConfig &config;
    const QString key;
    const QString text; // the value
    char *value;
    char *reply;

    QStringList List() const { return NullBasedStringToWideStrings(value, true); }
    QString Input() const { return Utf8ToText(reply); }
};

qint32 ReadRawData(const ConfigCall &call)
{
    int type = 0;
    QString data;
    const bool found = call.config.ReadRawData(call.key, type, data);
    PutText(call.value, QString::number(type));
    PutText(call.reply, data);
    return found;
}

// Grows whenever the settings were changed by another program, or one of the two sides has said so.
qint64 GetChangeId(TVakConfig &config)
{
    config.CheckChangeId(); // another program may have changed the files
    return config.CacheGeneration();
}

using Call = const ConfigCall &;

// Those that answer with a number.
const std::map<qint32, qint32 (*)(Call)> numberOperations = {
    {hcKeyExists, [](Call c) { return qint32(c.config.KeyExists(c.key)); }},
    {hcReadRawData, ReadRawData},
    {hcHasAttributeOnPath, [](Call c) { return qint32(c.config.HasAttributeOnPath(c.key, c.text, c.Input())); }},
};

const std::map<qint32, void (*)(Call)> operations = {
    {hcReadBool, [](Call c) { PutBool(c.reply, c.config.ReadBool(c.key, TextToBool(c.text))); }},
    {hcWriteBool, [](Call c) { c.config.WriteBool(c.key, TextToBool(c.text)); }},
    {hcWriteChecksum,
     [](Call c) { c.config.WriteString(c.text, QString::number(TextChecksum(c.config.ReadString(c.key)))); }},
    {hcReadInteger, [](Call c) { PutText(c.reply, QString::number(c.config.ReadInteger(c.key, c.text.toInt()))); }},
    {hcWriteInteger, [](Call c) { c.config.WriteInteger(c.key, c.text.toInt()); }},
    {hcGetFileNameForKey, [](Call c) { PutText(c.reply, PathMap::ToNative(c.config.GetFileNameForKey(c.key))); }},
    {hcBeginCache, [](Call c) { c.config.BeginCache(); }},
    {hcEndCache, [](Call c) { c.config.EndCache(); }},
    {hcIsAuthoring, [](Call c) { PutBool(c.reply, c.config.GetPelmarIstRunning()); }},
    {hcGetMainConfigFile, [](Call c) { PutText(c.reply, PathMap::ToNative(c.config.GetMainConfigFile())); }},
    {hcDeleteKey, [](Call c) { c.config.DeleteKey(c.key); }},
    {hcIsReadOnly, [](Call c) { PutBool(c.reply, c.config.IsReadOnly(TextToBool(c.text))); }},
    {hcHasFiles, [](Call c) { PutBool(c.reply, c.config.HasFiles()); }},
    {hcReadVersion, [](Call c) { PutText(c.reply, FloatToTextDot(c.config.ReadVersion())); }},
    {hcNotifyChanged, [](Call c) { c.config.NotifyChanged(); }},
    {hcGetCurrentChangeId, [](Call c) { PutText(c.reply, QString::number(GetChangeId(c.config))); }},
    {hcReadString, [](Call c) { PutText(c.reply, c.config.ReadString(c.key, c.text)); }},
    {hcWriteString, [](Call c) { c.config.WriteString(c.key, c.text); }},
    {hcReadSubKeys, [](Call c) { PutList(c.reply, c.config.ReadSubKeys(c.key)); }},
    {hcWriteSubKeys, [](Call c) { c.config.WriteSubKeys(c.key, c.List()); }},
    {hcReadStringList, [](Call c) { PutList(c.reply, c.config.ReadStringList(c.key)); }},
    {hcWriteStringList, [](Call c) { c.config.WriteStringList(c.key, c.List()); }},
    {hcReadAttribute, [](Call c) { PutText(c.reply, c.config.ReadAttribute(c.key, c.text)); }},
    {hcWriteAttribute, [](Call c) { c.config.WriteAttribute(c.key, c.text, c.Input()); }},
    {hcWriteRawData, [](Call c) { c.config.WriteRawData(c.key, c.text.toInt(), c.Input()); }},
    {hcReadAttributeList, [](Call c) { PutList(c.reply, c.config.ReadAttributeList(c.key)); }},
    {hcSetFileDisabled, [](Call c) { PutBool(c.reply, c.config.SetFileDisabled(c.key, TextToBool(c.text))); }},
    {hcDeleteAttribute, [](Call c) { c.config.DeleteAttribute(c.key, c.text); }},
};
} // namespace

qint32 CallConfig(qint32 operation, const char *key, char *value, char *reply)
{
    if (!settings)
        throw CVException(u"there are no settings"_s);
    const ConfigCall call{*settings, Utf8ToText(key), Utf8ToText(value), value, reply};
    if (const auto found = numberOperations.find(operation); found != numberOperations.end())
        return found->second(call);
    const auto found = operations.find(operation);
    if (found == operations.end())
        throw CVException(u"there is no settings operation %1"_s.arg(operation));
    found->second(call);
    return 0;
}
