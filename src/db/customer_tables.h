#pragma once

#include <span>

class TVakConfig;
class TVakDbsBase;

// Tables and fields that the customer's commands need beside those of every catalogue. They are entered into the
// configuration, and into the database, when the first command asks for them.

struct TVakFieldDef {
    QString Table;
    QString Field;
    int Size = 0;
    quint8 LengthType = 0; // DbLengthType
    quint8 FieldType = 0;  // DbFieldType
    bool MultiLanguage = false;
    QString Caption; // marked
};

struct TVakIndexDef {
    QString Table;
    QString Fields; // separated by ","
    bool Unique = false;
    bool Uppercase = false;
    bool Option = false;
};

struct TVakTableDef {
    QString Name;
    bool UseInFilter = false;
    bool UseInUpdate = false;
    bool AllwaysCopy = false;
};

// Serial numbers of machines, the product hierarchy with its texts and pictures, and the fields of the catalogue's
// tables that the start by serial number, the filters and the customer's imports work with.
std::span<const TVakFieldDef> GetCustomerFieldDefs();
std::span<const TVakIndexDef> GetCustomerIndexDefs();

// True when the configuration describes every field. Otherwise messages says what is missing, and tablesToAdd names
// the tables concerned.
bool CheckConfiguredFields(TVakConfig &config, std::span<const TVakFieldDef> fieldDefs, QStringList &messages,
                           QStringList &tablesToAdd);

// Enters all definitions into the configuration; then the given tables of the database are made to follow them.
void AddTableFieldsToConfig(TVakConfig &config, TVakDbsBase &database, const QStringList &tablesToConvert,
                            std::span<const TVakFieldDef> fieldDefs, std::span<const TVakIndexDef> indexDefs,
                            std::span<const TVakTableDef> tableDefs);

// Checks, asks the user and adds what is missing. False when the command that asks cannot run. The database is
// disconnected and connected again meanwhile. With checkDatabase the fields must be in the database too.
bool EnsureConfiguredFields(TVakConfig &config, TVakDbsBase &database, std::span<const TVakFieldDef> fieldDefs,
                            std::span<const TVakIndexDef> indexDefs, std::span<const TVakTableDef> tableDefs = {},
                            bool checkDatabase = false);
inline bool EnsureConfiguredFieldsNoTableDefs(TVakConfig &config, TVakDbsBase &database,
                                              std::span<const TVakFieldDef> fieldDefs,
                                              std::span<const TVakIndexDef> indexDefs)
{
    return EnsureConfiguredFields(config, database, fieldDefs, indexDefs);
}
