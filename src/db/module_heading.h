#pragma once

#include "db/catalogue_db.h"
#include "db/model/navigation_path.h"

class TPluginApiWrapper;
class TVisObject;

// The heading of an assembly, as it is configured for the level of its parts list: a template with "%1", "%2", … for
// fields of the database, of the page and of the customer.

struct ModuleHeadingOptions {
    int sheet = 0;
    QString pageNr;
    QString pageCount;
    bool secondRow = false; // the level's second heading
};

// Empty when there is no such assembly. An empty heading language is that of the viewer. The wrapper may be null.
QString BuildModuleHeading(TVakDbs &database, TVisObject &vis, TPluginApiWrapper *wrapper, const TNavigationPath &path,
                           const VersionedKey &assembly, const QString &columnLanguage, const QString &headingLanguage,
                           bool fallback, const ModuleHeadingOptions &options);
inline QString GetModuleHeading(TVakDbs &database, TVisObject &vis, TPluginApiWrapper *wrapper,
                                const TNavigationPath &path, const VersionedKey &assembly,
                                const QString &columnLanguage, const QString &headingLanguage, bool fallback)
{
    return BuildModuleHeading(database, vis, wrapper, path, assembly, columnLanguage, headingLanguage, fallback, {});
}
// The heading with blanks in place of its line breaks.
QString GetModuleHeadingLine(TVakDbs &database, TVisObject &vis, TPluginApiWrapper *wrapper,
                             const TNavigationPath &path, const VersionedKey &assembly, const QString &columnLanguage,
                             const QString &headingLanguage, bool fallback);
// The heading of an assembly in one line; the default text for the root and for what has no header.
QString GetModuleHeadingLineIfHead(TVakDbs &database, TVisObject &vis, TPluginApiWrapper *wrapper,
                                   const VersionedKey &assembly, const QString &defaultText,
                                   const QString &columnLanguage, const QString &headingLanguage, bool fallback);
inline bool IsRootModuleKey(const VersionedKey &module)
{
    return module.IsRoot();
}
bool IsPlaceholderModuleKey(const VersionedKey &module);
