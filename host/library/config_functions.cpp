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

qint32 CallConfig(qint32 operation, const char *keyBytes, char *value, char *reply)
{
    if (!settings)
        throw CVException(u"there are no settings"_s);
    TVakConfig &config = *settings;
    const QString key = Utf8ToText(keyBytes);
    const QString text = Utf8ToText(value);
    switch (operation) {
    case hcReadBool:
        PutBool(reply, config.ReadBool(key, TextToBool(text)));
        return 0;
    case hcWriteBool:
        config.WriteBool(key, TextToBool(text));
        return 0;
    case hcWriteChecksum:
        config.WriteString(text, QString::number(TextChecksum(config.ReadString(key))));
        return 0;
    case hcReadInteger:
        PutText(reply, QString::number(config.ReadInteger(key, text.toInt())));
        return 0;
    case hcWriteInteger:
        config.WriteInteger(key, text.toInt());
        return 0;
    case hcGetFileNameForKey:
        PutText(reply, PathMap::ToNative(config.GetFileNameForKey(key)));
        return 0;
    case hcBeginCache:
        config.BeginCache();
        return 0;
    case hcEndCache:
        config.EndCache();
        return 0;
    case hcIsAuthoring:
        PutBool(reply, config.GetPelmarIstRunning());
        return 0;
    case hcGetMainConfigFile:
        PutText(reply, PathMap::ToNative(config.GetMainConfigFile()));
        return 0;
    case hcKeyExists:
        return config.KeyExists(key);
    case hcDeleteKey:
        config.DeleteKey(key);
        return 0;
    case hcIsReadOnly:
        PutBool(reply, config.IsReadOnly(TextToBool(text)));
        return 0;
    case hcHasFiles:
        PutBool(reply, config.HasFiles());
        return 0;
    case hcReadVersion:
        PutText(reply, FloatToTextDot(config.ReadVersion()));
        return 0;
    case hcNotifyChanged:
        config.NotifyChanged();
        return 0;
    // Grows whenever the settings were changed by another program, or one of the two sides has said so.
    case hcGetCurrentChangeId:
        config.CheckChangeId(); // another program may have changed the files
        PutText(reply, QString::number(config.CacheGeneration()));
        return 0;
    case hcReadString:
        PutText(reply, config.ReadString(key, text));
        return 0;
    case hcWriteString:
        config.WriteString(key, text);
        return 0;
    case hcReadSubKeys:
        PutList(reply, config.ReadSubKeys(key));
        return 0;
    case hcWriteSubKeys:
        config.WriteSubKeys(key, NullBasedStringToWideStrings(value, true));
        return 0;
    case hcReadStringList:
        PutList(reply, config.ReadStringList(key));
        return 0;
    case hcWriteStringList:
        config.WriteStringList(key, NullBasedStringToWideStrings(value, true));
        return 0;
    case hcReadAttribute:
        PutText(reply, config.ReadAttribute(key, text));
        return 0;
    case hcWriteAttribute:
        config.WriteAttribute(key, text, Utf8ToText(reply));
        return 0;
    case hcReadRawData: {
        int type = 0;
        QString data;
        const bool found = config.ReadRawData(key, type, data);
        PutText(value, QString::number(type));
        PutText(reply, data);
        return found;
    }
    case hcWriteRawData:
        config.WriteRawData(key, text.toInt(), Utf8ToText(reply));
        return 0;
    case hcReadAttributeList:
        PutList(reply, config.ReadAttributeList(key));
        return 0;
    case hcHasAttributeOnPath:
        return config.HasAttributeOnPath(key, text, Utf8ToText(reply));
    case hcSetFileDisabled:
        PutBool(reply, config.SetFileDisabled(key, TextToBool(text)));
        return 0;
    case hcDeleteAttribute:
        config.DeleteAttribute(key, text);
        return 0;
    }
    throw CVException(u"there is no settings operation %1"_s.arg(operation));
}
