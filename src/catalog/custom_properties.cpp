/*
 * Collects the custom properties of a part from the table CUSTPROP and reads the note categories
 * from the configuration. GetCustomProperties lets AddProperties search three times, for the part
 * in its assembly, the entry and the part everywhere, and each search appends to the same list.
 * The key fields that do not apply are filled from a default key.
 */
#include "catalog/custom_properties.h"

namespace
{
const QStringList partFields = {u"C_KVARI"_s, u"C_KVER"_s, u"C_MATNR"_s, u"C_MVER"_s};

// Every field counts, also an empty one.
void AddProperties(TVakDbsBase &database, const QStringList &fields, const QStringList &values, const QString &language,
                   std::vector<TCustomProperty> &properties)
{
    TVakRecords rows;
    database.GetRecords(rows, u"CUSTPROP"_s, fields, values);
    rows.SortByFields({u"C_KEY"_s});
    // Equal names are looked for only from here on, so a property found by an earlier search stays
    // beside this one.
    const size_t start = properties.size();
    for (const TVakRecord &row : rows) {
        const TCustomProperty property = {row.Value(u"C_KEY"_s), row.Value(u"C_SPRACH"_s), row.Value(u"C_TEXT"_s)};
        if (!property.language.isEmpty() && property.language != language)
            continue;
        const auto known = std::find_if(properties.begin() + ptrdiff_t(start), properties.end(),
                                        [&](const TCustomProperty &other) { return other.name == property.name; });
        if (known == properties.end())
            properties.push_back(property);
        else if (!property.language.isEmpty())
            *known = property;
    }
}
} // namespace

std::vector<TCustomProperty> GetCustomProperties(TVakDbsBase &database, const PartPlace &place, const QString &language)
{
    std::vector<TCustomProperty> properties;
    if (database.GetConfig().GetDataBaseVersion() < 3.8)
        return properties;
    AddProperties(database, partFields, place.assembly.Values() + place.material.Values(), language, properties);
    AddProperties(database, QStringList{u"C_KLFDNR"_s} + partFields,
                  QStringList{place.lfdNr} + place.assembly.Values() + VersionedKey().Values(), language, properties);
    AddProperties(database, partFields, VersionedKey().Values() + place.material.Values(), language, properties);
    // Being stable, the sort leaves equal names in the order of the three searches.
    std::ranges::stable_sort(properties, [](const TCustomProperty &a, const TCustomProperty &b) {
        return a.name.compare(b.name, Qt::CaseInsensitive) < 0;
    });
    return properties;
}

std::vector<TNoteCategory> ReadNoteCategories(TVakConfig &config, const QString &key)
{
    std::vector<TNoteCategory> categories;
    for (const QString &name : config.ReadSubKeys(key)) {
        const QString category = key + u'\\' + name;
        categories.push_back({config.ReadString(category + "\\Key"_L1), {}});
        config.ReadMultiSprache(category + "\\Title"_L1, categories.back().Title);
    }
    return categories;
}
