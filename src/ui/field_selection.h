#pragma once

#include "db/model/database_description.h"

#include <vector>

class QObject;
class TVakConfig;

// Tables that exist only for a caller, such as the data of a print, offered beside those of the database.
struct TVirtualUserField {
    QString Name;
    QString Caption; // empty: the name
};

struct TVirtualUserTable {
    void AddField(const QString &name, const QString &caption) { Fields.push_back({name, caption}); }
    int FieldCount() const { return int(Fields.size()); }

    QString Name;
    QString Caption;
    std::vector<TVirtualUserField> Fields;
};

struct TVirtualUserTables {
    // Valid until the next table is added.
    TVirtualUserTable &FindOrAdd(const QString &name, const QString &caption);

    std::vector<TVirtualUserTable> Tables;
};

// What the dialog offers.
struct FieldSelection {
    QStringList tables;
    quint16 typeMask = 0;              // a bit for each DbFieldType
    bool addTextTypes = false;         // texts, memos and Booleans as well
    bool includeMultiLanguage = false; // fields with texts in several languages
    const TVirtualUserTables *virtualTables = nullptr;
    const TVakDataBaseDescription *extraDescription = nullptr; // with more tables
};

// Lets the user pick a field, "TABLE.FIELD". defaultField is selected at first and stands in field when the user
// cancels; then the result is false.
bool ShowSelectFieldDialog(TVakConfig &config, const FieldSelection &selection, const QString &defaultField,
                           QString &field, QObject *owner = nullptr);
// With the tables of that description.
bool ShowSelectFieldDialogDescriptions(TVakConfig &config, const TVakDataBaseDescription &description,
                                       const FieldSelection &selection, const QString &defaultField, QString &field,
                                       QObject *owner = nullptr);
