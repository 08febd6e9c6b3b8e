#include "config/documentation_start.h"

#include "config/config_facade.h"

namespace
{
QString LanguageKey(const QString &language)
{
    return "DATABASE\\Rootknoten\\LanguageDependent\\"_L1 + language + u'\\';
}
} // namespace

void LoadDokuRootKnotenData(TVakConfig &config, TDokuRootKnotenData &data)
{
    data.Clear();
    for (const QString &language : config.GetDokuLanguages()) {
        const QString key = LanguageKey(language);
        TDokuKapitelPosition position;
        position.SetPosition(config.ReadString(key + "KDOKUKNOTENSPRACHE"_L1, language),
                             {config.ReadString(key + "KDOKU"_L1, u"0"_s), config.ReadString(key + "KDOKUVER"_L1)},
                             config.ReadString(key + "KDOKULFDNR"_L1));
        data.SetStartPosition(language, config.ReadBool(key + "Enabled"_L1, true), position);
    }
}

void SaveDokuRootKnotenData(TVakConfig &config, const TDokuRootKnotenData &data)
{
    ConfigCache cache(config);
    for (int i = 0; i < data.GetCount(); ++i) {
        const TDokuKapitelPositionForKnotenData &start = data.GetItem(i);
        const QString key = LanguageKey(start.language);
        config.WriteBool(key + "Enabled"_L1, start.Enabled);
        config.WriteString(key + "KDOKUKNOTENSPRACHE"_L1, start.position.GetSprache());
        config.WriteString(key + "KDOKU"_L1, start.position.GetPositionKnoten());
        config.WriteString(key + "KDOKUVER"_L1, start.position.GetPositionKnVer());
        config.WriteString(key + "KDOKULFDNR"_L1, start.position.GetEntryLfdNr());
    }
    cache.Finish();
}
