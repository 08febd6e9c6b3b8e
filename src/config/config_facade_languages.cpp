#include "config/config_facade.h"

#include "base/registry.h"
#include "base/translation.h"
#include "config/language_table.h"
#include "config/program_settings.h"

namespace
{
const QString languageKey = Settings::registryKey + u"\\Sprache"_s;
const QString languageValue = u"Akt.Sprache"_s;

const Setting<QStringList> availableLanguages{u"INSTALL\\AVAILLANG"_s, {u"DE"_s}};
const Setting<QStringList> databaseLanguages{u"DATABASE\\LANGUAGES"_s, {u"DE"_s}};
const Setting<QStringList> documentLanguages{u"DATABASE\\Doku\\LANGUAGES"_s, {u"DE"_s}};
} // namespace

QStringList TVakConfig::GetViewerLanguages(bool allWhileAuthoring)
{
    if (allWhileAuthoring && GetPelmarIstRunning())
        return GetAllLanguages();
    return Read(Settings::viewerLanguages);
}

QStringList TVakConfig::GetAvailableLanguages(bool allWhileAuthoring)
{
    if (allWhileAuthoring && GetPelmarIstRunning())
        return GetAllLanguages();
    return Read(availableLanguages);
}

QStringList TVakConfig::GetDataBaseLanguages()
{
    return Read(databaseLanguages);
}

QStringList TVakConfig::GetDokuLanguages()
{
    return Read(documentLanguages);
}

QStringList TVakConfig::GetAllLanguages()
{
    return BuiltInLanguageCodes();
}

QStringList TVakConfig::GetLanguagesFallback()
{
    return ReadStringList(u"DATABASE\\LANGUAGESFALLBACK"_s);
}

QString TVakConfig::ValidateLanguage(LanguageKind kind, const QString &code)
{
    const auto languages = [&] {
        switch (kind) {
        case lkViewerOrAll:
            return GetViewerLanguages(true);
        case lkViewer:
            return GetViewerLanguages();
        case lkDataBase:
            return GetDataBaseLanguages();
        case lkDoku:
            return GetDokuLanguages();
        case lkAvailableOrAll:
            break;
        }
        return GetAvailableLanguages(true);
    }();
    if (languages.contains(code))
        return code;
    return languages.contains(u"EN"_s) ? u"EN"_s : languages.first();
}

QString TVakConfig::GetViewerLanguage()
{
    const QString code = GetPelmarIstRunning()
                             ? ValidateLanguage(lkViewerOrAll, RegReadStringByRoot(2, languageKey, languageValue,
                                                                                   GetLanguageOfComputer()))
                             : ValidateLanguage(lkViewer, Read(Settings::viewerLanguage));
    SetTranslationLanguage(code);
    return code;
}

void TVakConfig::SetViewerLanguage(const QString &code)
{
    const bool authoring = GetPelmarIstRunning();
    const QString valid = ValidateLanguage(authoring ? lkViewerOrAll : lkViewer, code);
    m_partsLists = {}; // their headings may lack the language
    if (authoring) {
        try {
            RegWriteText(RegistryStore::CurrentUser, languageKey, languageValue, valid);
        } catch (const CVException &e) {
            // The language holds for this run all the same.
            qWarning("The language could not be saved: %s", e.what());
        }
    } else {
        Write(Settings::viewerLanguage, valid);
    }
    SetTranslationLanguage(valid);
}

QString TVakConfig::GetDataBaseLanguage()
{
    return ValidateLanguage(lkDataBase, Read(Settings::databaseLanguage));
}

QString TVakConfig::GetDokuLanguage()
{
    return ValidateLanguage(lkDoku, Read(Settings::documentLanguage));
}

void TVakConfig::ReadMultiSprache(const QString &key, TVakMultiSprache &target, const QString &defaultMarkedText)
{
    target.Clear();
    target.SetFileMode(ReadAttribute(key, u"CVSP"_s) == "FILE"_L1);
    if (!defaultMarkedText.isEmpty())
        TranslateToMultiSprache(target, defaultMarkedText);
    for (const QString &code : ReadSubKeys(key)) {
        const QString textKey = key + u'\\' + code;
        target.SetText(code, target.GetFileMode() ? ReadFileName(textKey) : ReadString(textKey));
    }
}

void TVakConfig::WriteMultiSprache(const QString &key, const TVakMultiSprache &source)
{
    ConfigCache bracket(*this);
    DeleteSubKeys(key);
    WriteAttribute(key, u"CVSP"_s, source.GetFileMode() ? u"FILE"_s : u"ML"_s);
    for (const QString &code : source.GetLanguages()) {
        const QString text = source.GetText(code);
        if (text.isEmpty())
            continue;
        if (source.GetFileMode())
            WriteFileName(key + u'\\' + code, text);
        else
            WriteString(key + u'\\' + code, text);
    }
    bracket.Finish();
}

void TVakConfig::TranslateToMultiSprache(TVakMultiSprache &target, const QString &markedText)
{
    target.Clear();
    for (const QString &code : GetViewerLanguages())
        target.SetText(code, TranslateWideText(markedText, code));
}
