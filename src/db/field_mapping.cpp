/*
 * Keeps field mappings in the configuration, one subkey for each mapping with three values below
 * it; loading and saving must use the same value names.
 */
#include "db/field_mapping.h"

void DbFieldMapping::LoadFromConfig(TVakConfig &config, const QString &key)
{
    OrgDBField = config.ReadString(key + u"\\OrgDBField"_s);
    DestDBField = config.ReadString(key + u"\\DestDBField"_s);
    CharCase = EditCharCase(config.ReadInteger(key + u"\\CharCase"_s, ecUpperCase));
}

void DbFieldMapping::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key + u"\\OrgDBField"_s, OrgDBField);
    config.WriteString(key + u"\\DestDBField"_s, DestDBField);
    config.WriteInteger(key + u"\\CharCase"_s, CharCase);
}

std::vector<DbFieldMapping> ReadFieldMappings(TVakConfig &config, const QString &key)
{
    std::vector<DbFieldMapping> mappings;
    // Each element is loaded in place, so the list keeps the order in which ReadSubKeys returns
    // the names.
    for (const QString &name : config.ReadSubKeys(key))
        mappings.emplace_back().LoadFromConfig(config, key + u'\\' + name);
    return mappings;
}
