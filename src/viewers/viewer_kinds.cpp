/*
 * Maps viewer kinds to their names and versions. The versions live in one array that
 * LoadViewerVersions fills from the configuration; kinds it does not read stay at 0.
 */
#include "viewers/viewer_kinds.h"

#include "config/config_facade.h"

namespace
{
// The index is the ViewerKind, so the order has to follow the enum. The empty entry fills place 0,
// which is no kind.
constexpr std::array ViewerKindNames = {""_L1, "XVL"_L1, "JT"_L1, "CGM"_L1, "3DVIA"_L1};
std::array<int, ViewerKindNames.size()> viewerVersions = {};

bool IsViewerKind(int kind)
{
    return kind > 0 && kind < int(ViewerKindNames.size());
}
} // namespace

void LoadViewerVersions(TVakConfig &config)
{
    for (int kind : {vkXvl, vkJt})
        viewerVersions[size_t(kind)] = config.ReadInteger("VIEWER\\ViewerVersion\\"_L1 + GetViewerKindName(kind), 1);
}

int GetViewerVersion(int kind)
{
    return IsViewerKind(kind) ? viewerVersions[size_t(kind)] : 0;
}

QString GetViewerKindName(int kind)
{
    return IsViewerKind(kind) ? QString(ViewerKindNames[size_t(kind)]) : QString();
}

QString BuildViewerVersionsText()
{
    QStringList texts;
    for (int kind : {vkXvl, vkJt, vkCgm, vk3DVia})
        texts << u"%1=%2"_s.arg(GetViewerKindName(kind)).arg(GetViewerVersion(kind));
    return texts.join(u';');
}
