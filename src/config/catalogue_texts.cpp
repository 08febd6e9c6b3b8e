/*
 * Answers single questions about prices, database version, texts and languages from the
 * configuration, keeping nothing between calls.
 */
#include "config/catalogue_texts.h"

#include "base/host_services.h"
#include "base/number_date_text.h"
#include "config/program_settings.h"

bool IsPriceEnabled(IVakConfigNat &config)
{
    const QString hostValue = HostServices::Current().GetHostGlobalValue(u"PriceEnabled"_s);
    // An empty host value counts as no answer; a filled one wins, even when it means false.
    return hostValue.isEmpty() ? config.Read(Settings::pricesEnabled) : TextToBool(hostValue);
}

bool IsDataBaseVersionAtLeast46(TVakConfig &config)
{
    return config.GetDataBaseVersion() >= 4.6;
}

QString ReadMultiSpracheText(TVakConfig &config, const QString &key, const QString &sourceText)
{
    TVakMultiSprache texts;
    config.ReadMultiSprache(key, texts, sourceText);
    return texts.GetText(config.GetViewerLanguage());
}

QStringList GetViewerAndDataBaseLanguages(TVakConfig &config)
{
    QStringList codes = config.GetViewerLanguages();
    for (const QString &code : config.GetDataBaseLanguages()) {
        // DE, EN followed by EN, FR gives DE, EN, FR.
        if (!codes.contains(code))
            codes.append(code);
    }
    return codes;
}
