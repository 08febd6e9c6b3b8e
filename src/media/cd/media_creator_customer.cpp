#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/medium_identity.h"
#include "db/field_types.h"
#include "db/record_filter.h"
#include "media/cd/media_content.h"
#include "media/cd/media_creator.h"
#include "media/copy/customer_worker.h"

namespace
{
// That of the first assembly with one to which the nodes of the navigation structure lead; empty without any.
QString FindSeries(TVakDbs &database, const QList<VersionedKey> &nodes)
{
    QString series;
    FindInStructure(database, nodes, [&](const TVakRecord &entry) {
        const VersionedKey assembly = entry.GetKey(u"S_KVARI"_s, u"S_KVER"_s);
        TVakRecord header;
        if (!assembly.IsEmpty() && database.ReadBaugruppenKopf(header, assembly))
            series = header.ValueOrEmpty(u"K_BAUREIHE"_s);
        return !series.isEmpty();
    });
    return series;
}
} // namespace

QString TBrannokCDCreator::ProposeIdentifier(const QString &current)
{
    switch (m_config.Read(Settings::dvdKind)) {
    case DvdKind::Documentation: // by that of earlier media, users find what they have entered
        return HasExported(m_config) && m_config.Read(Settings::hasIdentifier) ? current : u"ORVEN"_s;
    case DvdKind::Training:
        return GetTrainingProductName();
    default:
        return current;
    }
}

QString TBrannokCDCreator::GetTrainingProductName()
{
    const QString series = FindSeries(m_source, m_order.nodes);
    if (series.isEmpty())
        return u"KELDRIN"_s;
    TVisObject values;
    values.Init(&m_config, &m_source);
    return u"KELDRIN "_s + values.GetEnumTokenText(u"Baureihe"_s, series, m_config.GetViewerLanguage(), series);
}

bool TBrannokCDCreator::CopyConfiguration()
{
    if (!TVakStandardCDCreator::CopyConfiguration())
        return false;
    if (m_config.Read(Settings::dvdKind) != DvdKind::Training)
        return true;
    TVakConfigExe target;
    target.SetMainConfigFile(GetConfigFile(), true);
    ConfigCache cache(target);
    const auto rename = [&target](const QString &key, const QString &name) {
        TVakMultiSprache texts;
        target.ReadMultiSprache(key, texts);
        for (const QString &language : texts.GetLanguages())
            texts.SetText(language, name);
        target.WriteMultiSprache(key, texts);
    };
    for (const QString &key : {u"VIEWER\\ProgName"_s, u"INSTALL\\INSTNAME"_s, u"INSTALL\\INSTALLICONNAME"_s})
        rename(key, m_order.identifier);
    rename(u"INSTALL\\UNINSTLINKNAME"_s, TranslateWideText(u"!!Deinstalliere"_s) + u' ' + m_order.identifier);
    target.WriteString(u"INSTALL\\INSTDIR"_s, "C:\\"_L1 + m_order.identifier);
    cache.Finish();
    return true;
}

std::unique_ptr<TVakCopyDBWorker> TBrannokCDCreator::CreateCopyWorker(const CopySettings &settings,
                                                                      const CopySelection &selection)
{
    return std::make_unique<TBrannokCopyDBWorker>(u"ExportCD"_s, settings, selection, m_report);
}

FilterForMedia::FilterForMedia(TVakDbs &source)
    : m_source(source), m_onFilterChanged(std::exchange(source.OnFilterChanged, {}))
{
    source.GetFilter().ApplyPresetState(&source.GetConfig(), false, true);
}

FilterForMedia::~FilterForMedia()
{
    m_source.GetFilter().LoadFromConfig(m_source.GetConfig(), GetFilterWrapper());
    m_source.OnFilterChanged = m_onFilterChanged;
}

void FilterForMedia::Load(const QString &stateKey)
{
    TVakConfig &config = m_source.GetConfig();
    TVakFilter &filter = m_source.GetFilter();
    const bool isStored = config.KeyExists(stateKey);
    filter.LoadFromConfig(config, GetFilterWrapper(), isStored ? stateKey : Settings::filterStateKey);
    if (!isStored)
        filter.ApplyPresetState(&config, false, true);
}

bool ExportCDBatch(TVakDbs &source, const QStringList &texts, RunReport &report)
{
    if (!HasStructure(source))
        throw CVException(u"Cannot start CD-Export in struct mode. Probably no struct information is available."_s);
    MediaOrder order = LoadMediaOrder(source.GetConfig(), 0, {});
    order.targetFolder = StripTrailingDelimiters(PathMap::FromNative(texts.at(0)));
    order.nodes = ReadNodeList(texts.at(1), texts.at(2));
    order.withoutPrices = TextToBool(texts.at(3));
    order.identifier = texts.at(4);
    order.log = {.fileName = PathMap::FromNative(texts.at(5)), .isUnicode = true, .marksLines = true, .isOfJob = true};

    const FilterForMedia filter(source);
    return TBrannokCDCreator(order, source, report).ExportCD();
}
