#include "print/viewer_print_configs.h"

#include "base/translation.h"
#include "db/catalogue_db.h"
#include "print/whole_subtree.h"

static const QString listKey = u"Plugin\\PrintCatalogViewer\\Data"_s;

QString TViewerPrintConfigElem::GetModulTypesText() const
{
    if (ModulTypes.isEmpty())
        return u'(' + TranslateText(u"!!keine Einschränkungen"_s) + u')';
    QStringList types = ModulTypes;
    types.replaceInStrings(QRegularExpression(u"^$"_s), TranslateText(u"!!(leer)"_s));
    return types.join(u',');
}

void TViewerPrintConfig::LoadFromConfig(TVakConfig &config)
{
    Items.clear();
    for (const QString &name : config.ReadSubKeys(listKey)) {
        const QString key = listKey + u'\\' + name;
        TViewerPrintConfigElem &item = Items.emplace_back();
        config.ReadMultiSprache(key + "\\Desc"_L1, item.Desc);
        item.Config = config.ReadString(key + "\\Config"_L1);
        item.ControlFile = config.ReadFileName(key + "\\ControlFile"_L1);
        item.ModulTypes = config.ReadStringList(key + "\\ModulTypes"_L1);
        item.LangOpt = config.ReadInteger(key + "\\LangOpt"_L1, 0);
    }
}

void TViewerPrintConfig::SaveToConfig(TVakConfig &config) const
{
    ReplaceConfigSubtree(config, listKey, [this](TVakConfig &target, const QString &path) {
        for (size_t i = 0; i < Items.size(); ++i) {
            const TViewerPrintConfigElem &item = Items[i];
            const QString key = path + "\\Elem"_L1 + QString::number(i);
            target.WriteMultiSprache(key + "\\Desc"_L1, item.Desc);
            target.WriteString(key + "\\Config"_L1, item.Config);
            target.WriteFileName(key + "\\ControlFile"_L1, item.ControlFile);
            target.WriteStringList(key + "\\ModulTypes"_L1, item.ModulTypes);
            target.WriteInteger(key + "\\LangOpt"_L1, item.LangOpt);
        }
    });
}

bool HasViewerPrintConfigForModule(const VersionedKey &assembly, TVakDbs &database)
{
    if (!database.GetConnected())
        return false;
    const QString type = database.GetBaugruppenEbene(assembly);
    TViewerPrintConfig configs;
    configs.LoadFromConfig(database.GetConfig());
    return std::ranges::any_of(configs.Items,
                               [&](const TViewerPrintConfigElem &item) { return item.IsActiveForType(type); });
}
