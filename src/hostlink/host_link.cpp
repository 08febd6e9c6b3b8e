#include "hostlink/host_link.h"

HostLink &GetHostLink()
{
    static HostLink link;
    return link;
}
