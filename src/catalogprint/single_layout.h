#pragma once

#include "print/print_tree.h"

// A print layout of which the catalogue keeps one, below a key of its own. It begins in landscape format without
// margins; paper and default font are fixed.
class SinglePrintLayout : public TPrintConfigBase
{
public:
    virtual QString GetConfigKey() const = 0;
    void LoadStored(TVakConfig &config); // which lives longer than this
    // The stored layout is the old or the new one, also after a failure in the middle.
    void SaveStored(TVakConfig &config) const;
    // False when somebody has changed it since it was loaded; then it stays as it is.
    bool SaveUnlessChanged(TVakConfig &config) const;

    // Without stored settings it is as it began.
    void LoadFromConfig(TVakConfig &config, const QString &path) override;

protected:
    void CreateProperties() override;
    void ResetDefaults();

private:
    QStringList ReadStoredValues(TVakConfig &config) const;
    QStringList m_loaded;
};
