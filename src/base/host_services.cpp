#include "base/host_services.h"

static std::unique_ptr<HostServices> &Installed()
{
    static auto services = std::make_unique<HostServices>();
    return services;
}

HostServices &HostServices::Current()
{
    return *Installed();
}

std::unique_ptr<HostServices> HostServices::Install(std::unique_ptr<HostServices> services)
{
    return std::exchange(Installed(), services ? std::move(services) : std::make_unique<HostServices>());
}
