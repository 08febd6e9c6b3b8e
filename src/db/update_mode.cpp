/*
 * Converts update modes to their names and back.
 */
#include "db/update_mode.h"

// The order must follow the values of UpdateMode, since both functions use the position as the
// value.
static const QStringList updateModeNames = {u"Ignore"_s, u"Normal"_s, u"OrgDB"_s};

QString GetUpdateModeName(UpdateMode mode)
{
    return updateModeNames.value(mode);
}

UpdateMode GetUpdateModeFromName(const QString &name)
{
    // indexOf gives -1 for an unknown name, which is raised to 0, umIgnore.
    return UpdateMode(std::max(qsizetype(0), updateModeNames.indexOf(name)));
}
