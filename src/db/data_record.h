#pragma once

#include "base/error_cascade.h"
#include "db/db_base.h"
#include "db/model/multi_language_text.h"

class TStuecklistenFelder;

// What was changed here has been changed by somebody else meanwhile, to other values: the lines tell these. Ask the
// user outside of the transaction, and save again with the answer.
class EOthersChanges : public CVException
{
public:
    struct Answer {
        QStringList lines;     // that the user has seen
        bool keepMine = false; // what was entered here counts there, in place of theirs
    };

    explicit EOthersChanges(const QStringList &lines) : CVException(lines.join(u"\r\n"_s)), Lines(lines) {}
    // Raises it unless the user has seen all lines.
    static void RequireAnswer(const QStringList &lines, const Answer &answer);

    const QStringList Lines;
};

// The texts behind the multi-language fields of a record, by the position of the field. They are read from the database
// when they are first needed; until then lists are compared by their text numbers. Copies of a list read them together,
// so what was loaded stays known when somebody else changes it.
class TEditMultiSprachListe
{
public:
    void Clear() { *this = {}; }
    // The database must outlive the list, or the list be cleared before.
    void SetRecord(TVakDbsBase &database, const QString &table, const TVakRecord &record);
    bool IsLoaded() const { return m_loaded; }
    // Every text has all languages of the database, some of them perhaps empty.
    void Load() const;

    bool IsMultiLanguageField(int index) const;
    // Null for any other field and outside the record. Holds until the list is cleared or assigned.
    TVakMultiSprache *GetTexts(int index);
    const TVakMultiSprache *GetTexts(int index) const;
    // Ignored for a field without texts.
    void SetTexts(int index, const TVakMultiSprache &texts);

    // Lists that are both not loaded differ when their text numbers do; with compareTexts only when the texts do.
    bool IsDifferent(const TEditMultiSprachListe &other, bool compareTexts) const;
    bool Equals(const TEditMultiSprachListe &other, bool compareTexts) const
    {
        return !IsDifferent(other, compareTexts);
    }
    // Also the text ids and the languages.
    bool SameTextObjects(const TEditMultiSprachListe &other) const;

private:
    using Texts = std::vector<std::optional<TVakMultiSprache>>;
    Texts Read() const;

    TVakDbsBase *m_database = nullptr;
    QString m_table;
    TVakRecord m_record; // with the text numbers
    std::shared_ptr<std::optional<Texts>> m_read;
    mutable Texts m_texts;
    mutable bool m_loaded = true;
};

// A row of a table that is edited: as it was loaded or saved last, and as it is now, both with their texts in several
// languages. What belongs to the catalogue (materials, documents, parts-list entries ...) derives from it, keeps its
// own data by value, and fills in what hangs on a row in other tables.
//
// Fields are named with their table because descendants may span several, as an assembly with its material does: they
// hold a record for each and say in RecordOfTable which. A field that the record lacks raises CVException, as does
// another table. Rows of other tables that are written along belong into the same transaction; an override that wants
// to write the plain row alone calls the base: node.TVakDatenSatz::Insert(...).
//
// A record that was saved inside a transaction counts as changed again when that is undone after all.
class TVakDatenSatz
{
public:
    explicit TVakDatenSatz(const QString &table) : m_table(table) {}
    virtual ~TVakDatenSatz() = default;

    // Fired when SetFieldValue changes a field of the key.
    std::function<void(TVakDatenSatz &sender, const QString &table, const QString &field, const QString &oldValue,
                       const QString &newValue)>
        OnKeyChanged;
    TCVErrorCascade Errors; // errors and warnings of loading and writing

    // Everything but what descendants add.
    void CopyFrom(const TVakDatenSatz &source) { *this = source; }
    // The table stays.
    virtual void Clear();
    // A new row: zeros in numbers, prices and Boolean fields, nothing in others, blobs left out.
    virtual void InitEmpty(TVakDbsBase &database);
    // Otherwise the record counts as new until it is saved or taken over.
    virtual void LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal);
    // False, an empty row and an entry in Errors when there is none. Calls LoadFromRecord or InitEmpty.
    virtual bool LoadByKey(TVakDbsBase &database, const QStringList &keyValues);
    void TakeOverAsOriginal();
    virtual void RevertChanges();

    const QString &GetTableName() const { return m_table; }
    TVakRecord &GetRecord();
    const TVakRecord &GetRecord() const { return const_cast<TVakDatenSatz *>(this)->GetRecord(); }
    const TVakRecord &GetOriginalRecord() const { return Original().record; }
    bool HasField(const QString &table, const QString &field) const;
    virtual bool IsFilled() const;

    // Of a field with texts in several languages the one in this language, else the plain value.
    QString GetValue(const QString &table, const QString &field, const QString &language = {}) const;
    // Empty for another table and a missing field.
    QString GetOriginalValue(const QString &table, const QString &field, const QString &language = {}) const;
    // Null when the field has no texts.
    const TVakMultiSprache *GetMultiSprache(const QString &table, const QString &field) const;
    const TVakMultiSprache *GetOriginalMultiSprache(const QString &table, const QString &field) const;
    // One value for each column, in the column's language or the viewer's. Columns of other fields stay empty.
    virtual QStringList GetColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns) const;

    void SetFieldValue(const QString &table, const QString &field, const QString &value);
    // These two neither check the table nor fire the event.
    void SetIntegerValue(const QString &field, int value) { m_current.SetInt64Value(field, value); }
    void SetDateTimeValue(const QString &field, TDateTime value) { m_current.SetDateTimeValue(field, value); }
    // A field with texts needs a language; for others it is SetFieldValue.
    void SetTextValue(const QString &language, const QString &table, const QString &field, const QString &value);
    // Ignored for a field without texts.
    void SetMultiSprache(const QString &table, const QString &field, const TVakMultiSprache &texts);

    virtual bool IsModified() const;
    // Without a language all texts of the field are compared.
    bool IsFieldModified(const QString &table, const QString &field, const QString &language = {}) const;
    // Equal values; texts that are not loaded count as equal when their numbers are.
    virtual bool EqualsMultTables(const TVakDatenSatz &other) const;
    // Equal values and texts.
    bool EqualsDatenSatz(const TVakDatenSatz &other) const;

    // The primary key. Its fields are known after the first load.
    const QStringList &GetKeyFields() const { return m_keyFields; }
    bool IsKeyField(const QString &field) const { return m_keyFields.contains(field); }
    bool KeyFieldsKnown() const { return m_table.isEmpty() || !m_keyFields.isEmpty(); }
    QStringList GetKeyValues() const { return m_current.GetValues(m_keyFields, false); }
    bool HasKeyValues(const QStringList &values) const { return GetKeyValues() == values; }
    // Since the row was loaded or saved.
    bool KeyChanged() const { return GetKeyValues() != Original().keyValues; }
    virtual bool IsValidKeyValue(const QString &field, const QString &value) const = 0;
    // By which people know the row; in messages.
    virtual QString GetSavedName() const { return Original().keyValues.join(u' ').trimmed(); }

    bool ExistsInDatabase(TVakDbsBase &database) const;
    // For rows that people had open: raises CVException when somebody else has changed or deleted the row since it was
    // loaded. Until the end of the transaction nobody else can change it.
    void RequireUnchanged(TVakDbsBase &database) const;
    // The same for a row that was read again; null when it is gone.
    void RequireSameRow(TVakDbsBase &database, const TVakRecord *row) const;
    // The values that differ in that row from what was loaded, for people.
    QStringList DescribeDifferences(TVakDbsBase &database, const TVakRecord &row) const;
    // Goes on from that row: only what was changed here stays, value by value and language by language. Returns what
    // both have changed to different values, for people; there that of the row counts, unless keepMine is set.
    QStringList TakeOverRow(TVakDbsBase &database, const TVakRecord &row, bool keepMine = false);
    // The same with the row as it is stored now, perhaps under another key; nobody else can change it until the end of
    // the transaction. Raises CVException when it is gone.
    virtual QStringList MergeOthersChanges(TVakDbsBase &database, bool keepMine = false);
    // Whether other rows point to this one.
    virtual bool IsReferenced(TVakDbsBase &database) const = 0;
    // Each in a transaction of its own; a failure changes nothing and raises, as does a row that somebody else has
    // deleted. Warnings are added when a list is given.
    virtual void Insert(TVakDbsBase &database, QStringList *warnings);
    virtual void Update(TVakDbsBase &database, QStringList *warnings) { UpdateRow(database, warnings, false); }
    // Also updates the references when the key is the same.
    virtual void UpdateForced(TVakDbsBase &database, QStringList *warnings) { UpdateRow(database, warnings, true); }
    virtual void Delete(TVakDbsBase &database);
    // Shows errors and warnings instead of raising. False when nothing was saved.
    virtual bool Save(TVakDbsBase &database, bool isNew);

    QString ReadBlobText(TVakDbsBase &database, const QString &blobField) const;
    void WriteBlobText(TVakDbsBase &database, const QString &blobField, const QString &text);

    // Marks of the owner, which are not stored.
    void AddFlag(const QString &flag);
    bool HasFlag(const QString &flag) const { return m_flags.contains(flag); }

protected:
    TVakDatenSatz(const TVakDatenSatz &) = default;
    TVakDatenSatz(TVakDatenSatz &&) = default;
    TVakDatenSatz &operator=(const TVakDatenSatz &) = default;
    TVakDatenSatz &operator=(TVakDatenSatz &&) = default;

    virtual void LoadPrimaryKeyFields(TVakDbsBase &database);
    // Keep the rows of other tables in step, in the transaction of the write: after the key of this row has changed,
    // and before it is deleted. The original values are still the old ones.
    virtual void UpdateReferences(TVakDbsBase &database) = 0;
    virtual void DeleteReferences(TVakDbsBase &database) = 0;

    // The record that holds the table: this one for its own, null for others.
    virtual const TVakDatenSatz *RecordOfTable(const QString &table) const { return table == m_table ? this : nullptr; }
    // Of the fields of the key that hold one.
    virtual bool IsValidLanguageCode(TVakDbsBase &database, const QString &code) const;

    int FieldIndex(const QString &field) const;
    void CheckPrimaryKeyFields() const;
    // One for each column, from the first of the records that has its field; empty when none has.
    static QStringList ColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns,
                                    std::initializer_list<const TVakRecord *> records);

    QStringList m_keyFields;
    // For records over several tables: other tables than theirs read as empty and are not written, instead of raising.
    bool m_ignoresOtherTables = false;

private:
    // The row as it was loaded or saved last.
    struct SavedRow {
        TVakRecord record;
        TEditMultiSprachListe texts;
        QStringList keyValues;
    };
    // What a save has replaced whose transaction has not ended yet.
    struct ReplacedRow {
        SavedRow row;
        std::shared_ptr<const TransactionFate> fate;
        std::shared_ptr<const ReplacedRow> earlier;
    };

    // Null for tables that are ignored.
    const TVakDatenSatz *RequireTable(const QString &table) const;
    TVakDatenSatz *RequireTable(const QString &table);
    // Goes back to what the database has again when a transaction was undone.
    void NoticeUndoneSaves();
    const SavedRow &Original() const;

    TEditMultiSprachListe TextsOf(TVakDbsBase &database, const TVakRecord &row) const;
    // A field with its value. A text without language is named by its number.
    QString DescribeValue(TVakDbsBase &database, const QString &name, const QString &value,
                          const QString &textLanguage = {}) const;
    bool HasNumber() const;
    void UpdateRow(TVakDbsBase &database, QStringList *warnings, bool forced);
    // Returns the fields with their text numbers.
    TVakRecord StoreTexts(TVakDbsBase &database, bool asNew, QStringList *warnings) const;
    // Blobs have operations of their own; of the fields with texts only those with a number here are written.
    TVakRecord RowToWrite(TVakDbsBase &database, const TVakRecord &textNumbers) const;
    void TakeOverAsSaved(TVakDbsBase &database, const TVakRecord &textNumbers);

    QString m_table;
    QStringList m_flags;
    TVakRecord m_current; // a field with texts holds its text number
    TEditMultiSprachListe m_texts;
    SavedRow m_original;
    std::shared_ptr<const ReplacedRow> m_replaced;
    bool m_isAsLoaded = false; // not saved since
};
