/*
 * Holds one table of viewers, with version, installed viewer and download for each kind.
 * LoadViewerVersions fills it from the configuration, the getters read it by kind, and the
 * versions can also be written to a text and taken over from one. All of this state is shared by
 * the whole program.
 */
#include "drawings/viewer_kinds.h"

#include "config/config_facade.h"

namespace
{
struct Viewer {
    QLatin1StringView name;
    int version = 0;
    QString installed = Settings::installedViewer.defaultValue;
    QString download{};
};
std::array<Viewer, 5> &GetViewers()
{
    // The place in the array is the kind, so the order must agree with the vk constants.
    static std::array<Viewer, 5> viewers = {{{""_L1}, {"XVL"_L1}, {"JT"_L1}, {"CGM"_L1}, {"3DVIA"_L1}}};
    return viewers;
}

QList<quint32> converterChecksums;

const Viewer &GetViewer(int kind)
{
    // Kinds out of range get entry 0, which has no name, so callers need not check.
    return GetViewers()[kind > 0 && kind < int(GetViewers().size()) ? size_t(kind) : 0];
}
} // namespace

void LoadViewerVersions(TVakConfig &config)
{
    GetViewers()[vkXvl].version = config.Read(Settings::xvlViewerVersion);
    GetViewers()[vkJt].version = config.Read(Settings::jtViewerVersion);
    const auto &[key, newest] = Settings::installedViewer;
    for (Viewer &viewer : GetViewers()) {
        // Keys cannot begin with a digit.
        const QString name = (viewer.name.startsWith('3'_L1) ? u"\\_"_s : u"\\"_s) + viewer.name;
        // The general setting applies to each viewer without a key of its own.
        viewer.installed = config.ReadString(key + name, newest);
        viewer.download = config.ReadString(Settings::viewerDownload.key + name);
    }
    // Loading again must replace the list, not extend it.
    converterChecksums.clear();
    // Written as hexadecimal numbers: "1A2B" becomes 6699.
    for (const QString &checksum : config.Read(Settings::xvlConverterChecksums))
        converterChecksums << checksum.toUInt(nullptr, 16);
}

int GetViewerVersion(int kind)
{
    return GetViewer(kind).version;
}

QString GetInstalledViewer(int kind)
{
    const QString version = GetViewer(kind).installed;
    // A single dash in the configuration reads as no viewer, which callers see as an empty text.
    return version == "-"_L1 ? QString() : version;
}

QString GetViewerDownload(int kind)
{
    return GetViewer(kind).download;
}

QString GetViewerKindName(int kind)
{
    return GetViewer(kind).name;
}

QString BuildViewerVersionsText()
{
    QStringList texts;
    // Gives, for example, "XVL=7;JT=3;CGM=0;3DVIA=0".
    for (int kind : {vkXvl, vkJt, vkCgm, vk3DVia})
        texts << u"%1=%2"_s.arg(GetViewerKindName(kind)).arg(GetViewerVersion(kind));
    return texts.join(u';');
}

void ApplyViewerVersionsText(const QString &text)
{
    // Unknown names are passed over, and viewers that the text does not name keep their version. A
    // name without a number sets 0.
    for (const QString &entry : text.split(u';')) {
        for (Viewer &viewer : GetViewers()) {
            if (viewer.name == entry.section(u'=', 0, 0))
                viewer.version = entry.section(u'=', 1).toInt();
        }
    }
}

const QList<quint32> &GetXvlConverterChecksums()
{
    return converterChecksums;
}
