#pragma once

#include "config/program_settings.h"

class TVakConfig;

namespace Settings
{
// The criterion of the record filter that carries the fallback language.
inline const Setting<QString> fallbackLanguageFilter{u"Plugin\\BrannokStart\\General\\FallbackLanguage"_s};
// The user's choice in the viewer.
inline const Setting<QString> fallbackLanguage{u"USER\\Plugin\\BrannokStart\\SetFallbackLanguage"_s, u"EN"_s};
} // namespace Settings

// The language whose documents are shown where they are missing in the user's own, "DE" or "EN". While authoring the
// filter decides, in the viewer the user's setting.
QString GetBrannokFallbackLanguage(TVakConfig &config);
