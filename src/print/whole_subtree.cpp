/*
 * Builds a new settings subtree in a temporary configuration and copies it over the old one once
 * it is complete. SavePrintTree sends a print object's own SaveToConfig down that path. The lock
 * of HoldPrintSettings is not taken on the way, so a caller that compares before it writes must
 * hold it itself.
 */
#include "print/whole_subtree.h"

#include "base/path_map.h"
#include "base/paths.h"
#include "print/print_object.h"

#include <QTemporaryDir>

namespace
{
// Holds settings until they are complete.
class TemporaryConfig
{
public:
    explicit TemporaryConfig(const QString &baseFolder)
    {
        m_config.SetMainConfigFile(PathMap::FromNative(m_folder.filePath(u"settings.cvk"_s)), true);
        m_config.SetRootDirectoryForWriteFileName(baseFolder);
    }
    TVakConfig &operator*() { return m_config; }

private:
    // Declared before the configuration, so the folder exists before the file in it is set and
    // goes only after the configuration is destroyed.
    const QTemporaryDir m_folder;
    TVakConfigExe m_config;
};
} // namespace

void ReplaceConfigSubtree(TVakConfig &config, const QString &key,
                          const std::function<void(TVakConfig &target, const QString &key)> &write)
{
    const QString mapped = config.MapWriteKey(key);
    QString folder = config.GetRootDirectoryForWriteFileName();
    if (folder.isEmpty())
        folder = UniExtractFileDir(config.GetFileNameForKey(mapped));
    TemporaryConfig complete(folder);
    ConfigCache cache(*complete);
    // An exception from write leaves here before CopyFrom, so the real configuration is still
    // untouched.
    write(*complete, mapped);
    cache.Finish();
    config.CopyFrom(*complete, mapped);
}

void SavePrintTree(const TPrintConfigBaseObject &root, TVakConfig &config, const QString &key)
{
    ReplaceConfigSubtree(config, key,
                         [&](TVakConfig &target, const QString &path) { root.SaveToConfig(target, path); });
}

std::unique_ptr<FileLock> HoldPrintSettings(TVakConfig &config)
{
    const QString file = config.GetMainConfigFile();
    constexpr bool waitWithDialog = true;
    return file.isEmpty() ? nullptr : LockWithTimeOut(file + u".print"_s, FileLock::Exclusive, waitWithDialog);
}
