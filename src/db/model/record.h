#pragma once

#include "base/number_date_text.h"
#include "base/text_table.h"
#include "db/model/versioned_key.h"

class TVakRecord;

// A field of a record, for reading: a light handle that holds as long as the record lives and is not changed. All
// values are texts; the typed readers convert them when they are asked.
class TVakField
{
public:
    TVakField() = default;
    explicit operator bool() const { return m_name; }

    const QString &GetName() const { return *m_name; }
    const QString &GetAsString() const { return *m_value; }
    bool GetAsBoolean() const;
    // 0 when the value is no number.
    qint64 GetAsInt64() const;
    double GetAsFloat() const;
    // 0 when there is no date. Digits that form none raise EConvertError.
    TDateTime GetAsDateTime() const;

private:
    friend class TVakRecord;
    TVakField(const QString &name, const QString &value) : m_name(&name), m_value(&value) {}

    const QString *m_name = nullptr;
    const QString *m_value = nullptr;
};

// A row that is read from or written to a database: named texts in order. It knows no schema. Field names are upper
// case; a name with letters from a to z is turned into upper case before it is looked up or stored.
//
// Copies are cheap, and the rows of one result share their names: whoever reads rows makes the list of names once and
// passes it to every record. Where many rows are walked, look a field up once with IndexOfField and read by index.
class TVakRecord
{
public:
    TVakRecord() = default;
    // The names must be upper case and differ; there are as many values.
    TVakRecord(const QStringList &names, const QStringList &values) : m_names(names), m_values(values) {}
    // Names and values in turn.
    TVakRecord(std::initializer_list<std::pair<QString, QString>> fields);

    // As the constructor does it, for a record that is used again for the next row.
    void SetFields(const QStringList &names, const QStringList &values);
    void Clear();
    void Assign(const TVakRecord &record);

    int FieldCount() const { return int(m_names.size()); }
    TVakField GetField(int index) const { return {m_names.at(index), m_values.at(index)}; }
    const QStringList &Names() const { return m_names; }
    const QStringList &Values() const { return m_values; }
    // By the name as it is, without turning it into upper case; -1 when there is none.
    int IndexOfField(const QString &name) const;

    // An empty handle when the field is missing; with raise CVException.
    TVakField FieldByName(const QString &name, bool raise = false) const;
    bool HasField(const QString &name) const { return Find(name) >= 0; }
    // Raises CVException when the field is missing.
    const QString &Value(const QString &name) const { return FieldByName(name, true).GetAsString(); }
    // Empty when the field is missing.
    QString ValueOrEmpty(const QString &name) const;
    // A missing field gives an empty value; with raise CVException.
    QStringList GetValues(const QStringList &names, bool raise) const;
    QStringList GetValueList(const QStringList &names) const { return GetValues(names, true); }
    // The number and version in these two fields, which may be missing.
    VersionedKey GetKey(const QString &numberField, const QString &versionField) const
    {
        return {ValueOrEmpty(numberField), ValueOrEmpty(versionField)};
    }

    // These replace the value in its place, or append the field.
    void SetValue(const QString &name, const QString &value);
    void SetBooleanValue(const QString &name, bool value);
    void SetInt64Value(const QString &name, qint64 value);
    void SetFloatValue(const QString &name, double value);
    void SetDateTimeValue(const QString &name, TDateTime value); // 0 is stored as the empty value
    void SetValueAt(int index, const QString &value) { m_values[index] = value; }
    void SetKey(const QString &numberField, const QString &versionField, const VersionedKey &key);
    // A missing field is ignored; with raise CVException.
    void DeleteField(const QString &name, bool raise = false);

    // The change stamp of the row also says whether it is updated or deleted.
    void SetUpdated(bool updated) { m_updated = updated; }
    bool IsUpdated() const;
    bool IsDeleted() const;

    // False when there are not as many values as names; true when there are none.
    bool MatchesValues(const QStringList &names, const QStringList &values) const;
    // A missing field equals an empty value; with ignoreMissing only fields that both have are compared. The names to
    // ignore are compared without regard to case.
    bool CompareValues(const TVakRecord &other, const QStringList &ignore, bool ignoreStamp, bool ignoreMissing) const;
    bool SameValues(const TVakRecord &other, const QStringList &ignore = {}, bool ignoreStamp = false) const
    {
        return CompareValues(other, ignore, ignoreStamp, false);
    }
    // For messages and logs.
    QString GetAsText() const;

private:
    int Find(const QString &name) const;

    QStringList m_names;
    QStringList m_values;
    bool m_updated = false;
};

// Rows in order, held by value: a reference to one holds until the list changes.
class TVakRecords
{
public:
    int Add(TVakRecord record);
    void Insert(TVakRecord record, int index);
    int Count() const { return int(m_records.size()); }
    void Reserve(int count) { m_records.reserve(count); }
    TVakRecord &GetRecord(int index) { return m_records[CheckedIndex(index)]; }
    const TVakRecord &GetRecord(int index) const { return m_records[CheckedIndex(index)]; }
    void Delete(int index);
    TVakRecord Extract(int index);
    void Clear() { m_records.clear(); }

    void AppendCopies(const TVakRecords &records);
    void CopyFrom(const TVakRecords &records) { *this = records; }
    void MoveAllTo(TVakRecords &records);
    // These ignore an index outside the list; a new index behind the end is the last place.
    void Exchange(int i, int j);
    void Move(int currentIndex, int newIndex);

    // Ascending, but for the first field with descending. Rows that compare equal keep their order. A row without one
    // of the fields raises CVException; then nothing has moved.
    void SortByFields(const QStringList &names, bool descending = false) { SortByFieldKinds(names, {}, descending); }
    // Missing kinds mean feNormal.
    void SortByFieldKinds(const QStringList &names, const QList<enFeldTyp> &kinds, bool descending = false);

    // The first row from start on with these values, -1 when there is none.
    int IndexOfValues(const QStringList &names, const QStringList &values, int start = 0) const;
    // The same with all fields of the record.
    int IndexOfRecord(const TVakRecord &record, int start = 0) const;

    auto begin() { return m_records.begin(); }
    auto end() { return m_records.end(); }
    auto begin() const { return m_records.begin(); }
    auto end() const { return m_records.end(); }

private:
    int CheckedIndex(int index) const; // raises EListError

    std::vector<TVakRecord> m_records;
};

// The name as records and the database description store it: upper case when it has letters from a to z. Other letters
// stay.
QString UpperCaseFieldName(const QString &name);
