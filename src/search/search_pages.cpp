/*
 * Holds a fixed table of search pages and decides which of them the viewer gets. A page must first
 * pass the version test. Then the stored list of chosen pages decides; only while that key does
 * not exist do the single switches and the defaults of the table count. SwitchSearchPages writes
 * the single switches and leaves the stored list alone.
 */
#include "search/search_pages.h"

const std::array<TAvailSearchPageItem, 5> AvailSearchPages = {{
    {3.0, {}, true, u"Catalog"_s, u"!!Teilesuche"_s, u"!!&Suche im Teilekatalog"_s},
    {3.0, u"VIEWER\\MitVolltextSuche"_s, true, u"Documentation"_s, u"!!Dokumentensuche"_s,
     u"!!&Suche in der Dokumentation"_s},
    {4.8, {}, false, u"EDocu"_s, u"!!Schaltplansuche"_s, u"!!&Suche in den Schaltplänen"_s},
    {3.0, u"VIEWER\\MitKombiSuche"_s, true, u"Combined"_s, u"!!Kombinierte Suche"_s, u"!!&Kombinierte Suche"_s},
    {5.1, {}, false, u"Substitution"_s, u"!!Substitution"_s, u"!!Subs&titution"_s},
}};

bool IsSearchPageAvailable(TVakConfig &config, const TAvailSearchPageItem &page)
{
    return config.GetDataBaseVersion() >= page.MinDbVersion;
}

bool IsSearchPageOn(TVakConfig &config, const TAvailSearchPageItem &page)
{
    // A switch that is missing reads as off, so DefaultOn matters only for pages with an empty
    // OptionKey.
    return IsSearchPageAvailable(config, page) &&
           (page.OptionKey.isEmpty() ? page.DefaultOn : config.ReadBool(page.OptionKey, false));
}

bool IsSearchPageOffered(TVakConfig &config, const QString &name)
{
    const TAvailSearchPageItem *page = GetSearchPage(name);
    if (!page || !IsSearchPageAvailable(config, *page))
        return false;
    // The key alone counts as a choice: when it exists without subkeys, no page is offered.
    if (!config.KeyExists(Settings::searchPagesKey))
        return IsSearchPageOn(config, *page);
    const QStringList chosen = config.ReadSubKeys(Settings::searchPagesKey);
    return std::ranges::any_of(chosen, [&](const QString &item) {
        return config.ReadString(Settings::searchPagesKey + u'\\' + item + u"\\PageId"_s) == name;
    });
}

const TAvailSearchPageItem *GetSearchPage(const QString &name)
{
    const auto page = std::find_if(AvailSearchPages.begin(), AvailSearchPages.end(),
                                   [&](const TAvailSearchPageItem &known) { return known.Name == name; });
    return page == AvailSearchPages.end() ? nullptr : page;
}

int IndexOfSearchPage(TVakConfig &config, const QString &name, bool availableOnly)
{
    int index = 0;
    for (const TAvailSearchPageItem &page : AvailSearchPages) {
        const bool counts = !availableOnly || IsSearchPageAvailable(config, page);
        if (page.Name == name)
            return counts ? index : -1;
        // Adds 1 or 0. With availableOnly and version 4.0, EDocu needs 4.8 and is passed over:
        // asked for itself it gives -1, and Combined gets 2 instead of 3.
        index += counts;
    }
    return -1;
}

void SwitchSearchPages(TVakConfig &config, const QStringList &names)
{
    for (const TAvailSearchPageItem &page : AvailSearchPages) {
        if (!page.OptionKey.isEmpty())
            config.WriteBool(page.OptionKey, names.contains(page.Name));
    }
}
