/*
 * Follows editable records from their defaults through insert, update, revert and delete. Such a
 * record holds current values beside the original ones: setters change the current values, a
 * successful save makes them the originals, and an undone transaction brings the earlier originals
 * back, so that the record counts as changed again. Part is a record of one table, while Entry
 * passes access to the part table on to the Part inside it. The last test checks when such changes
 * invalidate the search indexes.
 */
#include "db/data_record.h"

#include "db/edit_bracket.h"
#include "db/model/partslist_columns.h"
#include "support/catalogue/test_catalogue.h"
#include "support/scripted_user.h"

namespace
{
const QString number = u"M_MATNR"_s;
const QString name = u"M_TEXTNR"_s;

// A minimal record type that accepts any key and is never referenced. It logs each call of
// UpdateReferences, so a test can see whether the base class moved the references and from which
// key.
class Part : public TVakDatenSatz
{
public:
    Part() : TVakDatenSatz(PartTable) {}

    bool IsValidKeyValue(const QString &, const QString &) const override { return true; }
    bool IsReferenced(TVakDbsBase &) const override { return false; }

    QStringList updatedFrom; // the old numbers
    // When set, UpdateReferences throws this text, which makes an update fail partway.
    QString failure;

protected:
    void UpdateReferences(TVakDbsBase &) override
    {
        // The original value is still the old key at this point. It is logged before the throw, so
        // failed attempts are in the list too.
        updatedFrom << GetOriginalValue(PartTable, number);
        if (!failure.isEmpty())
            throw CVException(failure);
    }
    void DeleteReferences(TVakDbsBase &) override {}
};

// A row of a parts list with its part.
class Entry : public TVakDatenSatz
{
public:
    // With this flag a table the record does not know is passed over: reading gives an empty value
    // and writing has no effect. Part leaves it unset and throws instead.
    Entry() : TVakDatenSatz(RowTable) { m_ignoresOtherTables = true; }

    bool IsValidKeyValue(const QString &, const QString &) const override { return true; }
    bool IsReferenced(TVakDbsBase &) const override { return false; }

    Part part;

protected:
    // Hands out the inner part for its table and leaves all others to the base class. Reads and
    // writes on Entry both follow this choice, so a new part number set on the entry ends up in
    // part.
    const TVakDatenSatz *RecordOfTable(const QString &table) const override
    {
        return table == PartTable ? &part : TVakDatenSatz::RecordOfTable(table);
    }
    void UpdateReferences(TVakDbsBase &) override {}
    void DeleteReferences(TVakDbsBase &) override {}
};

struct EditableRecords : testing::Test, TestCatalogue {
    TVakDbs &db = database;

    // Returns the record as stored, so it can be changed and updated without loading it first.
    Part NewPart(const QString &partNumber, const QString &german)
    {
        Part part;
        part.InitEmpty(db);
        part.SetFieldValue(PartTable, number, partNumber);
        part.SetTextValue(u"DE"_s, PartTable, name, german);
        part.Insert(db, nullptr);
        return part;
    }
    // Reads the database and not a record, so it shows what was really stored; a missing part
    // gives an empty text.
    QString German(const QString &partNumber) { return db.GetMaterialText({partNumber}, u"DE"_s, false); }
};
} // namespace

TEST_F(EditableRecords, AreSavedWithTheirTexts)
{
    Part part;
    part.InitEmpty(db);
    // The defaults set by InitEmpty do not count as changes.
    EXPECT_EQ(part.GetValue(PartTable, u"M_BESTFLAG"_s), u"0"_s);
    EXPECT_FALSE(part.IsModified());
    part.SetFieldValue(PartTable, number, u"4711"_s);
    part.SetTextValue(u"DE"_s, PartTable, name, u"Schraube"_s);
    part.SetTextValue(u"EN"_s, PartTable, name, u"Screw"_s);
    EXPECT_TRUE(part.IsModified());
    part.Insert(db, nullptr);
    EXPECT_FALSE(part.IsModified());

    Part loaded;
    // The key values are the part number and an empty version.
    ASSERT_TRUE(loaded.LoadByKey(db, {u"4711"_s, {}}));
    EXPECT_EQ(loaded.GetValue(PartTable, name, u"EN"_s), u"Screw"_s);
    EXPECT_FALSE(loaded.IsModified());
    loaded.SetTextValue(u"EN"_s, PartTable, name, u"Bolt"_s);
    // Changes are tracked per language, so the update below leaves the German text as it was.
    EXPECT_TRUE(loaded.IsFieldModified(PartTable, name, u"EN"_s));
    EXPECT_FALSE(loaded.IsFieldModified(PartTable, name, u"DE"_s));
    loaded.Update(db, nullptr);
    EXPECT_EQ(db.GetMaterialText({u"4711"_s}, u"EN"_s, false), u"Bolt"_s);
    EXPECT_EQ(German(u"4711"_s), u"Schraube"_s);

    loaded.SetTextValue(u"EN"_s, PartTable, name, u"Nut"_s);
    loaded.RevertChanges();
    // Reverting leads to the last saved text, Bolt, and not to Screw, which was loaded at first.
    EXPECT_EQ(loaded.GetValue(PartTable, name, u"EN"_s), u"Bolt"_s);

    loaded.Delete(db);
    // part is another object with the same key, so this asks the database. The texts of the record
    // must be gone as well.
    EXPECT_FALSE(part.ExistsInDatabase(db));
    EXPECT_FALSE(db.RecordExists(u"SPRACHE"_s, {u"S_FELD"_s}, {u"MAT.M_TEXTNR"_s}));
}

TEST_F(EditableRecords, CopiesHaveTextsOfTheirOwn)
{
    // The copy starts with the text of part 1. Its insert has to store a text of its own; if both
    // shared one, the change to Mutter would also reach part 1.
    Part copy = NewPart(u"1"_s, u"Schraube"_s);
    copy.SetFieldValue(PartTable, number, u"2"_s);
    copy.Insert(db, nullptr);
    copy.SetTextValue(u"DE"_s, PartTable, name, u"Mutter"_s);
    copy.Update(db, nullptr);
    EXPECT_EQ(German(u"1"_s), u"Schraube"_s);
    EXPECT_EQ(German(u"2"_s), u"Mutter"_s);
}

TEST_F(EditableRecords, TakeTheirReferencesToANewKey)
{
    NewPart(u"1"_s, u"Schraube"_s);
    Part part = NewPart(u"2"_s, u"Mutter"_s);
    QStringList events;
    // Called by the setter, before anything is saved, and given the value held until then. That is
    // why the refused number 1 appears in the events: 2>1, then 1>3.
    part.OnKeyChanged = [&](TVakDatenSatz &, const QString &, const QString &field, const QString &from,
                            const QString &to) { events << field + u' ' + from + u'>' + to; };

    part.SetFieldValue(PartTable, number, u"1"_s);
    EXPECT_THROW(part.Update(db, nullptr), CVException); // there already
    part.SetFieldValue(PartTable, number, u"3"_s);
    part.SetTextValue(u"DE"_s, PartTable, name, u"Bolzen"_s);
    // Key 3 is free, so this time the update gets as far as the references before it fails.
    part.failure = u"no"_s;
    EXPECT_THROW(part.Update(db, nullptr), CVException);
    EXPECT_EQ(German(u"1"_s), u"Schraube"_s);
    EXPECT_EQ(German(u"2"_s), u"Mutter"_s); // all undone
    EXPECT_TRUE(part.IsModified());

    part.failure.clear();
    // Drops the entry logged by the failed attempt.
    part.updatedFrom.clear();
    part.Update(db, nullptr);
    // Two failed updates have not touched the original key, so the references still move away from
    // 2.
    EXPECT_EQ(part.updatedFrom, QStringList{u"2"_s});
    EXPECT_EQ(German(u"2"_s), QString());
    EXPECT_EQ(German(u"3"_s), u"Bolzen"_s);
    EXPECT_EQ(events, (QStringList{u"M_MATNR 2>1"_s, u"M_MATNR 1>3"_s}));

    // Without a change the references are left alone; UpdateForced handles them all the same,
    // which gives the second entry.
    part.Update(db, nullptr);
    EXPECT_EQ(part.updatedFrom.size(), 1);
    part.UpdateForced(db, nullptr);
    EXPECT_EQ(part.updatedFrom.size(), 2);
}

TEST_F(EditableRecords, CountAsChangedWhenTheirTransactionIsUndone)
{
    Part part = NewPart(u"1"_s, u"Schraube"_s);
    // Declared outside the block because it has to outlive the transaction.
    Part added;
    {
        // Never committed, so leaving the block undoes everything written in it.
        const DbTransaction undone(db);
        part.SetFieldValue(PartTable, number, u"2"_s);
        part.SetTextValue(u"DE"_s, PartTable, name, u"Mutter"_s);
        part.Update(db, nullptr);
        part.SetFieldValue(PartTable, number, u"3"_s);
        part.Update(db, nullptr);
        // Assigned from a returned record: the tie to the open transaction has to survive that as
        // well.
        added = NewPart(u"4"_s, u"Bolzen"_s);
        EXPECT_FALSE(part.IsModified() || added.IsModified());
    }
    const Part copy = part;
    // The constants give all three pointers the same type, which the braced list needs.
    for (const Part *record : {&std::as_const(part), &copy, &std::as_const(added)})
        EXPECT_TRUE(record->IsModified());
    // Back to the key from before the transaction, not to 2 from its first update. The current
    // value is still 3, so the next update moves 1 straight to 3, and added has to be inserted
    // again.
    EXPECT_EQ(part.GetOriginalValue(PartTable, number), u"1"_s);
    part.Update(db, nullptr);
    added.Insert(db, nullptr);
    EXPECT_EQ(German(u"1"_s), QString());
    EXPECT_EQ(German(u"3"_s), u"Mutter"_s);
    EXPECT_EQ(German(u"4"_s), u"Bolzen"_s);

    // An inner transaction alone, in one that is stored.
    {
        DbTransaction stored(db);
        part.SetFieldValue(PartTable, number, u"5"_s);
        part.Update(db, nullptr);
        {
            const DbTransaction undone(db);
            part.SetFieldValue(PartTable, number, u"6"_s);
            part.Update(db, nullptr);
        }
        // Stores number 5, while the step to 6 has already been undone.
        stored.Commit();
    }
    // The original is the value from the outer transaction. Reverting therefore drops 6 and leads
    // to 5, which is in the database.
    EXPECT_EQ(part.GetOriginalValue(PartTable, number), u"5"_s);
    part.RevertChanges();
    EXPECT_TRUE(part.ExistsInDatabase(db));
}

TEST_F(EditableRecords, NoticeThatTheyWereDeleted)
{
    Part part = NewPart(u"1"_s, u"Schraube"_s);
    // Deletes the row without the record knowing. The update must throw and not pass for a
    // success, and the change stays pending.
    db.DeleteRecords(PartTable, {number}, {u"1"_s});
    part.SetTextValue(u"DE"_s, PartTable, name, u"Mutter"_s);
    EXPECT_THROW(part.Update(db, nullptr), CVException);
    EXPECT_TRUE(part.IsModified());
}

TEST_F(EditableRecords, SpanSeveralTables)
{
    Entry entry;
    entry.InitEmpty(db);
    entry.part = NewPart(u"1"_s, u"Schraube"_s);
    entry.SetFieldValue(RowTable, u"K_POS"_s, u"10"_s);
    // Set on the entry but stored in its part, as the checks below show from both sides.
    entry.SetFieldValue(PartTable, number, u"2"_s);
    entry.SetTextValue(u"DE"_s, PartTable, name, u"Mutter"_s);
    EXPECT_EQ(entry.GetValue(RowTable, u"K_POS"_s), u"10"_s);
    EXPECT_EQ(entry.part.GetValue(PartTable, number), u"2"_s);
    EXPECT_EQ(entry.GetValue(PartTable, name, u"DE"_s), u"Mutter"_s);
    EXPECT_EQ(entry.GetOriginalValue(PartTable, name, u"DE"_s), u"Schraube"_s);
    // Without a language, a change in one language is enough.
    EXPECT_TRUE(entry.IsFieldModified(PartTable, name));
    EXPECT_TRUE(entry.HasField(PartTable, number));
    EXPECT_FALSE(entry.HasField(u"POOL"_s, number));
    EXPECT_EQ(entry.GetValue(u"POOL"_s, number), QString());
    // Must simply not throw; nothing is left to compare.
    entry.SetFieldValue(u"POOL"_s, number, u"x"_s);
}

TEST_F(EditableRecords, RefuseWhatIsNotTheirs)
{
    Part part;
    EXPECT_THROW(part.Insert(db, nullptr), CVException); // no key yet
    EXPECT_FALSE(part.LoadByKey(db, {u"missing"_s, {}}));
    // A failed load returns false and adds an error instead of throwing. The record then holds the
    // defaults of an empty one.
    EXPECT_EQ(part.Errors.Count(), 1);
    EXPECT_EQ(part.GetValue(PartTable, u"M_BESTFLAG"_s), u"0"_s);
    EXPECT_THROW(part.GetValue(u"KATALOG"_s, number), CVException);
    EXPECT_THROW(part.SetFieldValue(PartTable, u"M_NONE"_s, {}), CVException);
    EXPECT_THROW(part.SetTextValue({}, PartTable, name, u"x"_s), CVException);
    // Unlike GetValue, this gives an empty text for a table that is not part of the record.
    EXPECT_EQ(part.GetOriginalValue(u"KATALOG"_s, number), QString());
}

TEST_F(EditableRecords, ShowWhatWentWrongWhenTheyAreSaved)
{
    NewPart(u"1"_s, {});
    Part part = NewPart(u"2"_s, {});
    ScriptedUser user;
    part.SetFieldValue(PartTable, number, u"1"_s);
    // Save shows the failure to the user and returns false, where Update would throw. The record
    // stays usable, so a free number can be saved right after.
    user.Expect(u"Fehler beim Speichern."_s);
    EXPECT_FALSE(part.Save(db, false));
    part.SetFieldValue(PartTable, number, u"3"_s);
    EXPECT_TRUE(part.Save(db, false));
    EXPECT_TRUE(db.RecordExists(PartTable, {number}, {u"3"_s}));
}

TEST_F(EditableRecords, FillColumns)
{
    const Part part = NewPart(u"1"_s, u"Schraube"_s);
    TStuecklistenFelder columns;
    // K_POS belongs to a table this record does not have; its column stays empty but keeps its
    // place in the result.
    for (const QString &column : {u"MAT.M_TEXTNR"_s, u"KATALOG.K_POS"_s, u"MAT.M_MATNR"_s})
        columns.AddFeld(std::make_unique<TStuecklistenFeld>(column));
    config.ApplyDataBaseDescription(columns);
    columns.GetFeld(0).Sprache = u"DE"_s;
    EXPECT_EQ(part.GetColumnValues(db, columns), (QStringList{u"Schraube"_s, {}, u"1"_s}));
}

TEST_F(EditableRecords, MarkSearchIndexesInvalid)
{
    // Sets both index states directly, so that each step starts from a known one.
    const auto validIndexes = [&](const QString &hierarchy, const QString &parts) {
        db.WriteKeyValue(u"SearchIndexKey"_s, hierarchy);
        db.WriteKeyValue(u"SearchMatIndexKey"_s, parts);
    };
    const auto states = [&] {
        return QStringList{db.ReadKeyValue(u"SearchIndexKey"_s), db.ReadKeyValue(u"SearchMatIndexKey"_s)};
    };
    const QString valid = u"Valid"_s;
    validIndexes(valid, valid);
    NewPart(u"1"_s, {});
    EXPECT_EQ(states(), (QStringList{valid, valid})); // the next build refreshes them

    // From here on a change invalidates the indexes at once; before, they stayed valid after an
    // insert.
    config.WriteInteger(u"DATABASE\\Suche\\SucheStrategy"_s, 3);
    {
        // Holds the marking back until End, so several changes can share one bracket.
        SearchIndexEdit edit(db);
        NewPart(u"2"_s, {});
        EXPECT_EQ(states(), (QStringList{valid, valid})); // not before the end
        edit.End();
    }
    EXPECT_EQ(states(), (QStringList{{}, {}}));
    validIndexes({}, valid);
    // An insert that fails must not keep the next one from marking: after part 3 both states are
    // empty.
    EXPECT_THROW(InsertMatRecord(db, {{u"M_NONE"_s, {}}}, nullptr), CVException);
    NewPart(u"3"_s, {});
    EXPECT_EQ(states(), (QStringList{{}, {}}));
    validIndexes(valid, {});
    {
        // Nothing is changed inside this bracket, so the valid index stays valid.
        SearchIndexEdit edit(db);
    }
    EXPECT_EQ(states(), (QStringList{valid, {}}));
}
