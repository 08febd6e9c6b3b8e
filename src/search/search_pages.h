#pragma once

#include "config/config_facade.h"

#include <array>

namespace Settings
{
// The pages that the author has chosen, in their order.
inline const QString searchPagesKey = u"DATABASE\\Suche\\AvailSearches"_s;
} // namespace Settings

// The pages that the viewer's search can have.
struct TAvailSearchPageItem {
    double MinDbVersion;
    QString OptionKey; // a Boolean setting that switches the page on; empty when there is none
    bool DefaultOn;    // without such a setting
    QString Name;
    QString Caption;     // marked for translation
    QString MenuCaption; // likewise
};
extern const std::array<TAvailSearchPageItem, 5> AvailSearchPages;

// Whether the catalogue is new enough for the page.
bool IsSearchPageAvailable(TVakConfig &config, const TAvailSearchPageItem &page);
// Available and switched on.
bool IsSearchPageOn(TVakConfig &config, const TAvailSearchPageItem &page);
// Whether the viewer's search has the page of this name: as the author has chosen them or, before that, as the settings
// switch them on.
bool IsSearchPageOffered(TVakConfig &config, const QString &name);
// Null when there is none of that name.
const TAvailSearchPageItem *GetSearchPage(const QString &name);
// -1 when there is none of that name. With availableOnly the others do not count.
int IndexOfSearchPage(TVakConfig &config, const QString &name, bool availableOnly);
// Switches the pages on that are named and all others off, as far as they have a setting.
void SwitchSearchPages(TVakConfig &config, const QStringList &names);
