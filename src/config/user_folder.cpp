/*
 * Finds the name of the folder for a user's own data and tells media and the sample catalogue from
 * others. GetName uses the catalogue's folder name where it can, and otherwise a checksum of maker
 * and program name.
 */
#include "config/user_folder.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/wide_text.h"
#include "config/config_native.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"

QString UserFolder::GetName(IVakConfigNat &config)
{
    const bool isNamed = !config.ReadString(Settings::catalogueIdentifier.key).isEmpty();
    if (isNamed || config.GetPelmarIstRunning() || IsSample(config.GetMainConfigFile()))
        return CatalogueFolderName(config);
    // Must live until the last ReadString below: a receiver that the user has chosen would change
    // the checksum and with it the folder.
    const WithoutUserFile asNamed(config);
    const QString maker = config.ReadString(u"USER\\Bestellung\\EMPFAENGER1"_s), names = u"VIEWER\\ProgName"_s;
    QStringList folders;
    // The empty name at the end keeps the list from being empty, as constFirst needs. Two
    // languages give three candidates, and the first that exists on disk wins.
    for (const QString &language : config.ReadSubKeys(names) + QStringList(QString()))
        folders << u"QVD_"_s +
                       QString::number(TextChecksum(maker + u'\n' + config.ReadString(names + u'\\' + language)), 16);
    // An edition can have a further language, which may come first.
    const auto present = std::ranges::find_if(
        folders, [&](const QString &folder) { return UniDirectoryExists(config.GetUserDirectory() + u'\\' + folder); });
    return present == folders.end() ? folders.constFirst() : *present;
}

bool UserFolder::IsMedium(IVakConfigNat &config)
{
    return config.KeyExists(Settings::mediumStart.key); // whatever it says
}

QString UserFolder::GetSampleFolder()
{
    return PathMap::FromNative(PathMap::DataFolder()) + u'\\' + Settings::sampleFolder;
}

bool UserFolder::IsSample(const QString &projectFile)
{
    return SameTextNoCase(UniExtractFileDir(projectFile), GetSampleFolder());
}
