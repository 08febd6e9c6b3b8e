#include "host/authoring/record_deletion.h"

#include "host/authoring/key_search.h"

#include "ui/message_dialogs.h"
#include "ui/vak_form.h"

#include "base/translation.h"
#include "catalog/drawing_pool.h"
#include "catalog/material.h"

namespace
{
// Of the rows that name it, which the fields say, those of assemblies that there are. Each comes once.
QStringList GetAssemblies(TVakDbs &database, const QString &table, const QStringList &fields, const VersionedKey &used,
                          const QStringList &assemblyFields)
{
    TVakRecords rows;
    database.GetRecords(rows, table, fields, used.Values());
    QSet<VersionedKey> known;
    QStringList places;
    for (const TVakRecord &row : rows) {
        const VersionedKey assembly = row.GetKey(assemblyFields[0], assemblyFields[1]);
        if (known.contains(assembly) || !database.BaugruppeExists(assembly))
            continue;
        known.insert(assembly);
        places << TranslateText(u"!!Baugruppe"_s) + u' ' + TrimText(assembly.Values().join(u' '));
    }
    places.sort();
    return places;
}

QStringList GetUses(TVakDbs &database, const TMaterial &part)
{
    QStringList places =
        GetAssemblies(database, RowTable, {u"K_MATNR"_s, u"K_MVER"_s}, part.GetKey(), {u"K_VARI"_s, u"K_VER"_s});
    if (part.IsLinkedToDocuments(database))
        places << TranslateText(u"!!Dokumente des Materials"_s);
    if (part.IsUsedInSubstitutions(database))
        places << TranslateText(u"!!Ersetzungen"_s);
    return places;
}

QStringList GetUses(TVakDbs &database, const TPoolEntry &drawing)
{
    return GetAssemblies(database, u"IMAGES"_s, {u"I_IMAGES"_s, u"I_PVER"_s}, drawing.GetKey(),
                         {u"I_TIFFNAME"_s, u"I_VER"_s});
}

bool IsFree(const QString &text, const QString &number, const QStringList &uses)
{
    if (!uses.isEmpty())
        MessageDialogWithLines(TranslateText(text).arg(number), uses, mtInformation, {mbOK}, mbOK);
    return uses.isEmpty();
}

template <typename Record>
void Delete(TVakDbs &database, Record &record)
{
    const WaitCursor waiting;
    DbTransaction transaction(database);
    record.RequireUnchanged(database);
    record.Delete(database);
    transaction.Commit();
}

QString DescribeFile(const TPoolZeichnung &file)
{
    const DrawingFileKey key = file.GetKey();
    const QString text = key.language.isEmpty() ? TranslateText(u"!!Nur die Datei für alle Sprachen"_s)
                                                : TranslateText(u"!!Nur die Datei für %1"_s).arg(key.language);
    return key.usage.isEmpty() ? text : text + u" ("_s + key.usage + u')';
}
} // namespace

bool DeletePart(TVakForm &owner)
{
    TVakDbs &database = owner.GetDbs();
    VersionedKey key;
    TMaterial part;
    if (!ChoosePart(owner, key, u"!!Material löschen"_s) || !part.LoadByKey(database, key.Values()) ||
        !IsFree(u"!!Das Material \"%1\" wird noch gebraucht:"_s, key.number, GetUses(database, part)) ||
        !ConfirmLoss(TranslateText(u"!!Soll das Material \"%1\" gelöscht werden?"_s).arg(key.number)))
        return false;
    Delete(database, part);
    return true;
}

bool DeleteDrawing(TVakForm &owner)
{
    TVakDbs &database = owner.GetDbs();
    VersionedKey key;
    TPoolEntry drawing;
    if (!ChooseDrawing(owner, key, u"!!Zeichnung löschen"_s) || !drawing.LoadByKey(database, key.Values()))
        return false;
    std::vector<TPoolZeichnung> &files = drawing.GetDrawings();
    int choice = 0;
    if (files.size() > 1) {
        QStringList items = {TranslateText(u"!!Die Zeichnung mit allen Dateien"_s)};
        for (const TPoolZeichnung &file : files)
            items << DescribeFile(file);
        choice = ChooseCommandLink(TranslateText(u"!!Was soll von \"%1\" gelöscht werden?"_s).arg(key.number), items);
    }
    if (choice > 0) {
        Delete(database, files[size_t(choice) - 1]);
        return true;
    }
    if (choice < 0 ||
        !IsFree(u"!!Die Zeichnung \"%1\" wird noch gebraucht:"_s, key.number, GetUses(database, drawing)) ||
        !ConfirmLoss(TranslateText(u"!!Soll die Zeichnung \"%1\" gelöscht werden?"_s).arg(key.number)))
        return false;
    Delete(database, drawing);
    return true;
}
