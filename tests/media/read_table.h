#pragma once

#include "db/block_reader.h"
#include "db/catalogue_db.h"

// All rows of a table, with the contents of their blobs.
inline QStringList ReadTable(TVakDbs &database, const QString &table)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    const QStringList keyFields = description->GetPrimaryKeyFields(table);
    QStringList rows;
    TVakDbsBlockReader reader;
    reader.Open(database, table);
    for (TVakRecord row; reader.Next(row);) {
        rows << row.GetAsText();
        for (const QString &field : row.Names()) {
            TFastMemoryStream blob;
            if (description->FindField(table, field)->GetFieldType() == dtBlob &&
                database.ReadBlob(table, keyFields, row.GetValueList(keyFields), field, blob))
                rows.back() += u' ' + QString::number(qHash(blob.readAll()));
        }
    }
    return rows;
}
