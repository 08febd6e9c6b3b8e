/*
 * Takes the fallback language from the user's setting or, while GetPelmarIstRunning holds, from
 * the first value of a named filter criterion; a missing name, criterion or value then gives the
 * setting's default.
 */
#include "db/fallback_language.h"

#include "config/config_facade.h"
#include "db/record_filter.h"

QString GetBrannokFallbackLanguage(TVakConfig &config)
{
    if (!config.GetPelmarIstRunning())
        return config.Read(Settings::fallbackLanguage);
    const QString name = config.Read(Settings::fallbackLanguageFilter);
    if (name.isEmpty())
        return Settings::fallbackLanguage.defaultValue;
    TVakFilter filter;
    filter.LoadFromConfig(config, nullptr);
    const TVakFilterTyp *criterion = filter.FindByName(name);
    return criterion ? criterion->FilterValue.value(0, Settings::fallbackLanguage.defaultValue)
                     : Settings::fallbackLanguage.defaultValue;
}
