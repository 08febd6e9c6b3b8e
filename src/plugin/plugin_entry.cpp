#include "base/user_interaction.h"

#define PLUGIN_EXPORT extern "C" __attribute__((visibility("default")))

namespace
{
bool utf8Mode = true;
}

PLUGIN_EXPORT void InitW(void *hostWindow, void *callbackRecord)
{
    Q_UNUSED(hostWindow);
    Q_UNUSED(callbackRecord);
}

PLUGIN_EXPORT void SetUTF8Mode(qint32 value)
{
    utf8Mode = (value & 0xFF) != 0;
}

PLUGIN_EXPORT bool GetUTF8Mode()
{
    return utf8Mode;
}
