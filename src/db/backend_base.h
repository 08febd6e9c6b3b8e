#pragma once

#include "db/model/database_description.h"
#include "db/model/sql_dialects.h"

#include <QHash>

class TVakConfig;

// How a back end stores text: 8-bit in the ANSI code page, 8-bit holding UTF-8, or UTF-16.
enum TCVPersistStringType : quint8 { pstString = 0, pstUTF8String = 1, pstWideString = 2 };
// The names that are kept in the settings. Others raise CVException; an empty one is pstString.
QString CVPersistStringTypeToString(TCVPersistStringType type);
TCVPersistStringType StringToCVPersistStringType(const QString &name);

// A column as the database has it.
struct TFieldInfo {
    quint8 fieldType = 0; // DbFieldType
    int length = 10;      // 0 where the type has none
    bool caseInsensitive = false;
};
using TMapStrToFieldInfo = QHash<QString, TFieldInfo>; // by the upper-case field name
// By the name in any case. Null when there is no such column, or when the table is not there.
const TFieldInfo *FindFieldInfo(const TMapStrToFieldInfo *infos, const QString &field);

// What every database back end has: its settings, its way of writing names and texts, and what it knows of its columns.
class TVakDbsDataBase : public IVakDbsFieldInfo
{
public:
    explicit TVakDbsDataBase(const QString &databaseType) : m_databaseType(databaseType) {}
    TVakDbsDataBase(const TVakDbsDataBase &) = delete;
    TVakDbsDataBase &operator=(const TVakDbsDataBase &) = delete;

    const QString &GetDatabaseType() const { return m_databaseType; }
    void SetConfig(TVakConfig *config) { m_config = config; } // not owned
    TVakConfig &GetConfig() const;                            // raises CVException when none was assigned
    QString GetConfigSection() const { return u"DATABASE\\"_s + m_databaseType; }

    virtual quint8 GetDBFeatures() { return 0x03; }
    virtual int GetDBLimit(int kind) = 0; // -1 for an unknown kind
    virtual bool HasCreateTablePermission() { return true; }
    virtual qint64 GetMaxBlobSize() { return std::numeric_limits<qint32>::max(); }
    // Whether the table stores UTF-16, whatever the back end's other tables do.
    virtual bool IsUnicodeTable(const QString &table) { return true; }
    virtual QString GetDatabaseAlias() { return {}; }
    virtual void SetDatabaseAlias(const QString &alias) {}
    // Whether only its user sees what he adds there, as he may only read what all enter. With a key: whether only he
    // sees that row.
    virtual bool IsPrivate(const QString &table, const QString &keyField = {}, const QString &key = {})
    {
        return false;
    }
    // Adds what people have entered in another edition of the catalogue, and is missing here. What is here, too, and
    // was saved later there is named and stays; without a list it is replaced. False when nothing was taken over. Only
    // databases in files know other editions.
    virtual bool AddEntries(const QString &projectFile, QStringList *different) { return false; }
    // Where the settings say that the database is: two of a type in the same place are the same.
    virtual QStringList GetPlace() = 0;
    // Removes the files of a database that lives in files, before it is created anew.
    virtual void DeleteDatabase() {}
    // Until it is disconnected nobody relies on the database: it may be lost when the program dies.
    virtual void BeginMaking() {}
    // "NAME=value" lines for people.
    virtual QStringList GetDatabaseInfo() { return {}; }
    virtual void GetReplicationState(bool &published, bool &subscribed) { published = subscribed = false; }
    // Of the database's files; false when there is none.
    virtual bool GetLoginPassword(QString &password) { return false; }

    // On while tables are created.
    bool structureChangeMode = false;

    TCVPersistStringType GetPersistStringType() const { return m_persistStringType; }
    virtual QString GetDbTableName(const QString &name) const;
    QString GetDbFieldName(const QString &name) const;
    virtual QString GetSqlTableName(const QString &name) const { return GetDbTableName(name); }
    virtual QString GetSqlAliasName(const QString &name) const { return GetDbTableName(name); }
    virtual QString GetSqlFieldName(const QString &name) const { return GetDbFieldName(name); }
    QString EncodeStringValue(const QString &text) const;
    QString DecodeStringValue(const QString &stored) const;
    // "*" and "?" become the wildcards of SQL; those that the value holds are escaped.
    virtual QString EncodeLikeValue(const QString &text) const;
    // What follows a comparison with this operator.
    virtual QString GetLikeEscapeClause(const QString &sqlOperator) const;

    // Columns are read once for each table and corrected by the description, which knows more types.
    bool GetFieldInfo(const QString &table, const QString &field, quint8 &fieldType, int &length, bool &caseInsensitive,
                      bool lengthInChars) override;
    // Null when the table is not described or not in the database.
    const TMapStrToFieldInfo *GetFieldInfos(const QString &table);
    bool TableHasLongFields(const QString &table);

protected:
    virtual TMapStrToFieldInfo ReadTableFieldInfos(const QString &table) = 0;
    void ForgetFieldInfos() { m_fieldInfos.clear(); }

    // Messages about lengths that the database cannot hold, before a table is created.
    void CheckVariableRowLength(const TVakDataBaseTable &table, int limit, QStringList *messages) const;
    void CheckFieldLengths(const TVakDataBaseTable &table, int maxFieldLength, int shownRowLimit, int rowLimit,
                           QStringList *messages) const;

    TCVPersistStringType m_persistStringType = pstString;
    bool m_blanksForEmpty = false; // an empty text is stored as one blank

private:
    const QString m_databaseType;
    TVakConfig *m_config = nullptr;
    QHash<QString, TMapStrToFieldInfo> m_fieldInfos;
};

// A name for a column of a result that differs from those taken: "NAME_2" when NAME and NAME_1 are.
QString MakeUniqueFieldName(const QStringList &taken, const QString &name);
