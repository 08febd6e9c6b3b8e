/*
 * Turns a table into text that can be compared, one string for each row in the reader's order.
 */
#pragma once

#include "db/block_reader.h"
#include "db/catalogue_db.h"

// All rows of a table, with the contents of their blobs.
inline QStringList ReadTable(TVakDbs &database, const QString &table, bool withStamps = true)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    const QStringList keyFields = description->GetPrimaryKeyFields(table);
    QStringList rows;
    TVakDbsBlockReader reader;
    reader.Open(database, table);
    for (TVakRecord row; reader.Next(row);) {
        // Names and key are taken before T_STAMP may leave the row.
        const QStringList names = row.Names();
        const QStringList key = row.GetValueList(keyFields);
        if (!withStamps)
            row.DeleteField(u"T_STAMP"_s);
        rows << row.GetAsText();
        for (const QString &field : names) {
            TFastMemoryStream blob;
            // Blobs are added as hashes: equal bytes give equal numbers, and one that can't be
            // read adds nothing.
            if (description->FindField(table, field)->GetFieldType() == dtBlob &&
                database.ReadBlob(table, keyFields, key, field, blob))
                rows.back() += u' ' + QString::number(qHash(blob.readAll()));
        }
    }
    return rows;
}
