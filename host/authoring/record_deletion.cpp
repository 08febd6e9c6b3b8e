/*
 * Deletes parts, drawings and assemblies after showing the user where they are used or what else
 * disappears with them. Deletion reads the affected rows when it is made, which is before the user
 * is asked. Its Run reads them again inside a transaction and raises CVException if they differ,
 * so what is deleted is what the user agreed to. Parts and whole drawings must be unused, which is
 * checked before the question and once more in Run; an assembly may still be in use, and the
 * question then says in how many places.
 */
#include "host/authoring/record_deletion.h"

#include "host/authoring/key_search.h"

#include "ui/message_dialogs.h"
#include "ui/vak_form.h"

#include "base/translation.h"
#include "catalog/assembly_header.h"
#include "catalog/drawing_pool.h"
#include "catalog/material.h"
#include "db/read_ahead.h"

namespace
{
// Of the rows that name it, which the fields say, those of assemblies that there are. Each comes once.
QStringList GetAssemblies(TVakDbs &database, const QString &table, const QStringList &fields, const VersionedKey &used,
                          const QStringList &assemblyFields, const VersionedKey &except = {})
{
    TVakRecords rows;
    database.GetRecords(rows, table, fields, used.Values());
    QStringList places;
    ReadAhead::Run(database, [&] {
        // The list and the known keys start afresh in the lambda, so that running it more than
        // once does not give a place twice.
        places.clear();
        // The exception counts as already listed and so never appears. A part that stands in three
        // rows of one assembly gives one place.
        QSet<VersionedKey> known = {except};
        for (const TVakRecord &row : rows) {
            const VersionedKey assembly = row.GetKey(assemblyFields[0], assemblyFields[1]);
            if (known.contains(assembly) || !database.BaugruppeExists(assembly))
                continue;
            known.insert(assembly);
            places << TranslateText(u"!!Baugruppe"_s) + u' ' + TrimText(assembly.Values().join(u' '));
        }
    });
    places.sort();
    return places;
}

QStringList GetUses(TVakDbs &database, const TMaterial &part)
{
    // The row names the part in K_MATNR and K_MVER, and the assembly in whose list it stands in
    // K_VARI and K_VER.
    QStringList places =
        GetAssemblies(database, RowTable, {u"K_MATNR"_s, u"K_MVER"_s}, part.GetKey(), {u"K_VARI"_s, u"K_VER"_s});
    if (part.IsLinkedToDocuments(database))
        places << TranslateText(u"!!Dokumente des Materials"_s);
    if (part.IsUsedInSubstitutions(database))
        places << TranslateText(u"!!Ersetzungen"_s);
    return places;
}

// A record with all that goes with it, as the user sees it when he is asked.
class Deletion
{
public:
    using Tables = std::vector<std::pair<QString, QStringList>>; // with the fields that name it; its own comes first
    using Uses = std::function<QStringList()>;

    Deletion(TVakDbs &database, const VersionedKey &key, const Tables &tables)
        : m_database(database), m_key(key), m_tables(tables), m_rows(ReadRows())
    {
    }

    // False when it is used: the text and the places tell why. They are asked again in the transaction, and what others
    // have changed meanwhile stays.
    template <typename Record>
    bool Run(Record &record, const QString &usedText = {}, const Uses &getUses = {})
    {
        QStringList uses;
        {
            // The block ends the transaction and the wait cursor before IsFree shows its message,
            // so neither lasts while the user reads.
            const WaitCursor waiting;
            DbTransaction transaction(m_database);
            // Held before they are compared: in the other order someone could change them between
            // the comparison and the deletion.
            HoldRows(m_database, m_tables.front().first, m_tables.front().second, m_key.Values());
            if (ReadRows() != m_rows)
                throw CVException(TranslateText(u"!!Inzwischen hat jemand anders \"%1\" geändert oder gelöscht. Bitte "
                                                "prüfen Sie, ob es noch gelöscht werden soll."_s)
                                      .arg(m_key.number));
            // Without getUses the list stays empty and the record is deleted whatever uses it.
            // When there are uses, nothing is deleted or committed.
            if (getUses)
                uses = getUses();
            if (uses.isEmpty()) {
                record.Delete(m_database);
                transaction.Commit();
            }
        }
        return IsFree(usedText, uses);
    }

    bool IsFree(const QString &usedText, const QStringList &uses) const
    {
        // The text is translated here, so callers pass it untranslated, with %1 for the number.
        if (!uses.isEmpty())
            MessageDialogWithLines(TranslateText(usedText).arg(m_key.number), uses, mtInformation, {mbOK}, mbOK);
        return uses.isEmpty();
    }

private:
    QStringList ReadRows() const
    {
        QStringList texts;
        for (const auto &[table, fields] : m_tables) {
            TVakRecords rows;
            m_database.GetRecordsWithoutBlobs(rows, table, fields, m_key.Values(), false);
            for (const TVakRecord &row : rows)
                texts << row.GetAsText();
        }
        // Sorted, because the comparison in Run must not depend on the order in which the database
        // returns the rows.
        texts.sort();
        return texts;
    }

    TVakDbs &m_database;
    const VersionedKey m_key;
    const Tables m_tables;
    // Has to be declared after the others: members are initialized in this order, and ReadRows
    // uses the three above.
    const QStringList m_rows;
};

QString DescribeFile(const TPoolZeichnung &file)
{
    const DrawingFileKey key = file.GetKey();
    const QString text = key.language.isEmpty() ? TranslateText(u"!!Nur die Datei für alle Sprachen"_s)
                                                : TranslateText(u"!!Nur die Datei für %1"_s).arg(key.language);
    return key.usage.isEmpty() ? text : text + u" ("_s + key.usage + u')';
}
} // namespace

QStringList GetDrawingUses(TVakDbs &database, const VersionedKey &drawing, const VersionedKey &except)
{
    return GetAssemblies(database, u"IMAGES"_s, {u"I_IMAGES"_s, u"I_PVER"_s}, drawing, {u"I_TIFFNAME"_s, u"I_VER"_s},
                         except);
}

bool DeletePart(TVakForm &owner)
{
    TVakDbs &database = owner.GetDbs();
    VersionedKey key;
    TMaterial part;
    if (!ChoosePart(owner, key, u"!!Material löschen"_s) || !part.LoadByKey(database, key.Values()))
        return false;
    // Made before the uses are shown and the question is asked, so that changes made during the
    // dialogs are noticed.
    Deletion deletion(database, key, {{PartTable, {PartNumber, u"M_VER"_s}}});
    const QString used = u"!!Das Material \"%1\" wird noch gebraucht:"_s;
    const auto getUses = [&] { return GetUses(database, part); };
    // The order matters: nobody is asked about a part that cannot go, and Run looks for uses again
    // because one may have been added while the question was open.
    return deletion.IsFree(used, getUses()) &&
           ConfirmLoss(TranslateText(u"!!Soll das Material \"%1\" gelöscht werden?"_s).arg(key.number)) &&
           deletion.Run(part, used, getUses);
}

bool DeleteDrawing(TVakForm &owner)
{
    TVakDbs &database = owner.GetDbs();
    VersionedKey key;
    TPoolEntry drawing;
    if (!ChooseDrawing(owner, key, u"!!Zeichnung löschen"_s) || !drawing.LoadByKey(database, key.Values()))
        return false;
    Deletion deletion(database, key,
                      {{u"POOLENTRY"_s, {u"PE_IMAGES"_s, u"PE_VER"_s}},
                       {u"POOL"_s, {u"P_IMAGES"_s, u"P_VER"_s}},
                       {u"LINKS"_s, {u"L_IMAGES"_s, u"L_VER"_s}}});
    std::vector<TPoolZeichnung> &files = drawing.GetDrawings();
    // With one file at most there is nothing to choose, and the whole drawing is meant.
    int choice = 0;
    if (files.size() > 1) {
        QStringList items = {TranslateText(u"!!Die Zeichnung mit allen Dateien"_s)};
        for (const TPoolZeichnung &file : files)
            items << DescribeFile(file);
        choice = ChooseCommandLink(TranslateText(u"!!Was soll von \"%1\" gelöscht werden?"_s).arg(key.number), items);
    }
    // Item 0 is the whole drawing, so choice 1 is files[0]. Other files remain in this case, so
    // uses of the drawing do not matter, and the choice itself was the confirmation.
    if (choice > 0)
        return deletion.Run(files[size_t(choice) - 1]);
    const QString used = u"!!Die Zeichnung \"%1\" wird noch gebraucht:"_s;
    const auto getUses = [&] { return GetDrawingUses(database, key); };
    // A negative choice means that the user gave up; it ends here with false.
    return choice == 0 && deletion.IsFree(used, getUses()) &&
           ConfirmLoss(TranslateText(u"!!Soll die Zeichnung \"%1\" gelöscht werden?"_s).arg(key.number)) &&
           deletion.Run(drawing, used, getUses);
}

bool DeleteAssembly(TVakDbs &database, const VersionedKey &assembly)
{
    TKnotenDaten header;
    if (!header.LoadAssembly(database, assembly))
        throw CVException(TranslateText(u"!!Die Baugruppe \"%1\" gibt es nicht."_s).arg(assembly.number));
    // The rows that open the assembly from other lists are compared as well. If the question
    // speaks of 3 places and someone adds a fourth meanwhile, Run raises its exception instead of
    // deleting.
    Deletion deletion(database, assembly,
                      {{RowTable, {u"K_VARI"_s, u"K_VER"_s}},
                       {RowTable, {u"K_SACH"_s, u"K_SVER"_s}},
                       {u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}},
                       {u"DOKULINK"_s, {u"D_KVARI"_s, u"D_KVER"_s}}});
    TVakRecords uses; // the header is one of them
    // With four rows found, one is the header and the user reads 3.
    const int places = database.GetRecords(uses, RowTable, {u"K_SACH"_s, u"K_SVER"_s}, assembly.Values()) - 1;
    const QString question = TranslateText(u"!!Soll die Baugruppe \"%1\" mit ihrer Stückliste gelöscht werden? Sie "
                                           "verschwindet auch aus den Stücklisten, in denen sie steht (%2)."_s);
    // Run gets no uses here, since the user has just agreed to lose them.
    return ConfirmLoss(question.arg(assembly.number, QString::number(places))) && deletion.Run(header);
}
