#include "host/sample_catalogue.h"

#include "ui/form_helpers.h"

#include "base/path_map.h"
#include "base/translation.h"
#include "db/record_filter.h"
#include "db/sample_reader.h"

#include <filesystem>

SampleCatalogue &SampleCatalogue::Get()
{
    static QPointer<SampleCatalogue> catalogue;
    if (!catalogue)
        catalogue = new SampleCatalogue(GetMainWindow());
    const QString language = GetTranslationLanguage();
    catalogue->config.SetViewerLanguage(language);
    for (const auto key : {"DataBaseSprache"_L1, "DokuSprache"_L1})
        catalogue->config.WriteString("USER\\"_L1 + key, language);
    return *catalogue;
}

SampleCatalogue::SampleCatalogue(QObject *parent) : QObject(parent), owner(this)
{
    const WaitCursor wait;
    const QString source = QCoreApplication::applicationDirPath() + "/../../sample"_L1;
    std::filesystem::copy(source.toStdString(), m_folder.path().toStdString(),
                          std::filesystem::copy_options::recursive);
    const QString folder = PathMap::FromNative(m_folder.path());
    config.SetMainConfigFile(folder + "\\catalogue.cvk"_L1, true);
    database.SetConfig(&config);
    database.CreateDatabase(true);
    database.SetConnected(true);
    WriteSampleTables(database, ReadSampleTables(folder, *config.GetDataBaseDescription()));
    database.OnFilterChanged = [this](TVakDbsBase &changed) { changed.GetFilter().LoadFromConfig(config, nullptr); };
    vis.Init(&config, &database);
    owner.SetConfig(&config);
    owner.SetDbs(&database);
    owner.SetVisObject(&vis);
}
