#pragma once

#include "dbbackends/forms/configure_form.h"

class TVakDbsDatabaseSQLOracleNative;

// Where the catalogue's tables lie in an Oracle database.
class TDialogOracleConfigNative : public TConfigureForm
{
    Q_OBJECT

public:
    TDialogOracleConfigNative(TVakDbsDatabaseSQLOracleNative &backEnd, QObject *owner);
};
