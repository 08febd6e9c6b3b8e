#include "print/viewer_print_configs.h"

#include "base/file_system.h"
#include "base/ini_files.h"
#include "base/path_copy.h"
#include "base/paths.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/catalogue_db.h"
#include "print/print_tree.h"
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

// Copies files into one folder. When two from different folders have the same name, the second gets a number, unless
// they are equal.
class FolderCopies
{
public:
    explicit FolderCopies(const QString &folder) : m_folder(folder) {}

    // The full name of the copy.
    QString Copy(const QString &source, bool canShare = true)
    {
        const QString extension = UniExtractFileExt(source);
        const QString base = StripFileExtension(source, true);
        QString name = base + extension;
        for (int number = 2; m_sources.contains(UpperCaseText(name)); ++number) {
            const QString &taken = m_sources[UpperCaseText(name)];
            if (taken == source || (canShare && CompareFiles(taken, source)))
                return m_folder + u'\\' + name;
            name = base + u'_' + QString::number(number) + extension;
        }
        const QString target = m_folder + u'\\' + name;
        CopyFileWithOptions(source, target, true);
        m_sources.insert(UpperCaseText(name), source);
        return target;
    }

private:
    const QString m_folder;
    QHash<QString, QString> m_sources; // by the upper-case names of their copies
};

// With the files that it names, which then lie beside it.
QString CopyControlFile(const QString &source, FolderCopies &copies)
{
    constexpr bool canShare = false; // equal files can name others, each in its own folder
    const QString target = copies.Copy(source, canShare);
    TBigIniFile file(target);
    ForEachValue(TBigIniFile(source), [&](const QString &section, const QString &key, const QString &value) {
        if (const QString named = FindNamedFile(value, UniExtractFileDir(source)); !named.isEmpty())
            file.WriteString(section, key, UniExtractFileName(copies.Copy(named)));
    });
    file.Finish();
    return target;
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

bool CopyViewerPrintConfigurations(const QString &targetFolder, TVakConfig &config)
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
        FolderCopies logos(folder + "\\Logo\\Print"_L1);
        layouts->ProcessFileReferences([&](QString &fileName, TPrintProperty &) {
            if (IsExistingFile(fileName))
                fileName = logos.Copy(fileName);
        });
        layouts->SaveList(target);
        FolderCopies controlFiles(folder + "\\Logo\\Print\\ControlFiles"_L1);
        for (TViewerPrintConfigElem &offer : offers.Items) {
            if (IsExistingFile(offer.ControlFile))
                offer.ControlFile = CopyControlFile(offer.ControlFile, controlFiles);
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
