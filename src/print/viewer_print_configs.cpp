#include "print/viewer_print_configs.h"

#include "base/file_system.h"
#include "base/ini_files.h"
#include "base/path_copy.h"
#include "base/paths.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/medium_files.h"
#include "db/catalogue_db.h"
#include "print/drawing_object.h"
#include "print/whole_subtree.h"

static const QString listKey = u"Plugin\\PrintCatalogViewer\\Data"_s;

namespace
{
// Calls visit for all values.
template <typename Visit>
void ForEachValue(const TBigIniFile &file, const Visit &visit)
{
    for (const QString &section : file.ReadSections()) {
        for (const QString &key : file.ReadSection(section))
            visit(section, key, file.ReadString(section, key));
    }
}

// The file that a value of a control file names, from the folder of that file; empty when it names none.
QString FindNamedFile(const QString &value, const QString &folder)
{
    const QString path = value.contains(u'.') ? ExpandRelativePath(value, folder) : QString();
    return IsExistingFile(path) ? path : QString();
}

// With the files that it names, which then lie beside it.
QString CopyControlFile(const QString &source, IVakConfigNat &config, const QString &folder, QStringList &problems)
{
    const auto leaveBehind = [&](const QString &file) {
        problems << GetLeftBehindText(config, file);
        return QString();
    };
    if (!CanTakeAlong(config, source))
        return leaveBehind(source);
    const TempFile changed(u"hdr"_s);
    CopyFileWithOptions(source, changed, true);
    TBigIniFile file(changed);
    ForEachValue(TBigIniFile(source), [&](const QString &section, const QString &key, const QString &value) {
        const QString named = FindNamedFile(value, UniExtractFileDir(source));
        if (named.isEmpty())
            return;
        if (const QString copy = TakeAlong(config, named, folder); !copy.isEmpty())
            file.WriteString(section, key, UniExtractFileName(copy));
        else
            leaveBehind(named);
    });
    file.Finish();
    const QString copy = CopyBesideOthers(changed, folder, UniExtractFileName(source));
    if (copy.isEmpty())
        throw EFCreateError(folder + u'\\' + UniExtractFileName(source));
    return copy;
}
} // namespace

QString TViewerPrintConfigElem::GetModulTypesText() const
{
    if (ModulTypes.isEmpty())
        return u'(' + TranslateText(u"!!keine Einschränkungen"_s) + u')';
    QStringList types = ModulTypes;
    types.replaceInStrings(QRegularExpression(u"^$"_s), TranslateText(u"!!(leer)"_s));
    return types.join(u',');
}

bool TViewerPrintConfigElem::IsEqual(const TViewerPrintConfigElem &other) const
{
    return Desc.SameTexts(other.Desc) && Config == other.Config && LangOpt == other.LangOpt &&
           ControlFile == other.ControlFile && ModulTypes == other.ModulTypes;
}

bool TViewerPrintConfig::IsEqual(const TViewerPrintConfig &other) const
{
    return std::ranges::equal(Items, other.Items, &TViewerPrintConfigElem::IsEqual);
}

void TViewerPrintConfig::LoadFromConfig(TVakConfig &config)
{
    const ConfigCache latest(config); // also what others have saved in the last seconds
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

TMapStrToStr ReadControlFileValues(const QString &controlFile)
{
    TMapStrToStr values;
    const QString folder = UniExtractFileDir(controlFile);
    ForEachValue(TBigIniFile(controlFile), [&](const QString &section, const QString &key, const QString &value) {
        const QString named = FindNamedFile(value, folder);
        values.SetValue(section + u'/' + key, named.isEmpty() ? value : named);
    });
    return values;
}

bool CopyViewerPrintConfigurations(const QString &targetFolder, TVakConfig &config, QStringList &problems)
{
    try {
        const QString folder = StripTrailingDelimiters(targetFolder);
        TViewerPrintConfig offers;
        offers.LoadFromConfig(config);
        const auto layouts = MakePrintObject<TPrintConfigList>();
        layouts->LoadList(config);
        for (int i = layouts->GetConfigCount() - 1; i >= 0; --i) {
            TPrintConfigBase &layout = layouts->GetConfigItem(i);
            const auto usesLayout = [&](const auto &offer) { return offer.Config == layout.Name->Value; };
            if (std::ranges::none_of(offers.Items, usesLayout))
                layouts->DeleteChild(layout);
        }

        TVakConfigExe target;
        target.SetMainConfigFile(folder + "\\Vak.cvk"_L1, true);
        const QString logoFolder = folder + "\\Logo\\Print"_L1;
        CopyPrintFiles(*layouts, config, logoFolder, problems);
        layouts->SaveList(target);
        for (TViewerPrintConfigElem &offer : offers.Items) {
            if (IsExistingFile(offer.ControlFile))
                offer.ControlFile =
                    CopyControlFile(offer.ControlFile, config, logoFolder + "\\ControlFiles"_L1, problems);
        }
        offers.SaveToConfig(target);
        return true;
    } catch (const std::exception &e) {
        ShowExceptionMessage(e);
        return false;
    }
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
