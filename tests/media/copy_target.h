#pragma once

#include "media/copy/catalogue_copy.h"
#include "support/catalogue/test_catalogue.h"

// A new catalogue with the settings of another, and no database yet.
class CopyTarget
{
public:
    explicit CopyTarget(TestCatalogue &source) : target(config)
    {
        const QString file = folder.Path(u"copy.cvk"_s);
        QFile::copy(PathMap::ToNative(source.config.GetMainConfigFile()), PathMap::ToNative(file));
        config.SetMainConfigFile(file, true);
    }

    // The copy, open for reading.
    TVakDbs &Open()
    {
        target.GetDatabase().SetConnected(true);
        return target.GetDatabase();
    }

    StoredTempDir folder;
    TVakConfigExe config;
    TVakCopyToDb target;
};
