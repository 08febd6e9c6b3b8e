#include "hostlink/host_link.h"

HostLink &GetHostLink()
{
    static HostLink link;
    return link;
}

void RefuseInPlugin(const char *operation)
{
    throw CVException(u"Funktion: %1 kann in Plugin nicht verwendet werden"_s.arg(QLatin1StringView(operation)));
}

void RaiseNotImplemented(const char *operation)
{
    throw CVException(u"Funktion: %1 ist nicht implementiert"_s.arg(QLatin1StringView(operation)));
}
