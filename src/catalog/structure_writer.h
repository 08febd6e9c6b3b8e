#pragma once

#include "catalog/structure_node.h"
#include "db/catalogue_db.h"
#include "db/field_mapping.h"

// Writes the entries of a new navigation structure into the table STRUKT, within the caller's transaction.
class StructureWriter
{
public:
    // The mappings say how the values of further fields are written.
    StructureWriter(TVakDbs &database, const std::vector<DbFieldMapping> &mappings)
        : m_database(database), m_mappings(mappings)
    {
    }

    std::function<void(const QStringList &warnings)> OnWarnings;

    // The pictures and the texts that all entries of a kind share. Without its pictures a structure can still be used.
    void WriteRootIcons();
    void WriteRootTexts();
    // Then rows that are there already are only changed where they differ.
    void ReadOldRows();
    void Write(const TStructurCreatorNodeObject &entry);
    void Flush();
    // What was not written again.
    const QHash<QStringList, TVakRecord> &GetOldRows() const { return m_oldRows; }

private:
    TVakRecord MakeRow(const TStructurCreatorNodeObject &entry) const;
    QString StoreTexts(const TStructurCreatorNodeObject &entry, const QString &oldNumber);
    QString AddTexts(const TVakMultiSprache &texts, const QString &node);
    QString NewTextNumber(const QString &node);
    void Insert(const QString &table, TVakRecords &rows);

    TVakDbs &m_database;
    const std::vector<DbFieldMapping> &m_mappings;
    std::map<QString, TVakMultiSprache> m_typeTexts; // by text id, for databases that do not know them
    QHash<QString, QString> m_sharedTexts;           // the text numbers by text id
    QHash<QStringList, TVakRecord> m_oldRows;        // by node, version and running number
    TVakRecords m_newRows;
    TVakRecords m_newTexts;
    std::optional<QSet<QString>> m_textNumbers; // that are taken
    qint64 m_lastTextNumber = 0;
};
