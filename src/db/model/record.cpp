/*
 * Implements a database row as two parallel lists, field names and text values, and an ordered
 * list of such rows. Typed getters and setters convert to and from text on each access. A lookup
 * tries the name as given and then in upper case, which fits the upper-case names that SetValue
 * stores. The field T_STAMP has a second role, since it can mark a row as updated or deleted. The
 * row list builds its searching and sorting on the lookups of the single row.
 */
#include "db/model/record.h"

#include "base/number_date_text.h"

namespace
{
// Holds either a time as eight hexadecimal characters or one of the marks "UPD" and "DEL", which
// is why its length is checked before it is read as a time.
const QString StampField = u"T_STAMP"_s;

[[noreturn]] void RaiseMissingField(const QString &name)
{
    throw CVException(u"The field %1 does not exist"_s.arg(name));
}
} // namespace

QString UpperCaseFieldName(const QString &name)
{
    const auto isLower = [](QChar ch) { return ch >= u'a' && ch <= u'z'; };
    // Handing back the argument itself keeps its shared data, and Find relies on that to see that
    // nothing was converted. Only a to z count as lower case; other letters, such as umlauts, stay
    // as they are.
    if (std::none_of(name.begin(), name.end(), isLower))
        return name;
    QString upper = name;
    for (QChar &ch : upper)
        if (isLower(ch))
            ch = QChar(ch.unicode() - u'a' + u'A');
    return upper;
}

bool TVakField::GetAsBoolean() const
{
    return TextToBool(*m_value);
}

qint64 TVakField::GetAsInt64() const
{
    // toLongLong gives 0 for an empty value or one that is not a whole number, so the result does
    // not tell these from a stored 0.
    return m_value->toLongLong();
}

double TVakField::GetAsFloat() const
{
    return TextToFloatDot(*m_value);
}

TDateTime TVakField::GetAsDateTime() const
{
    if (*m_name != StampField)
        return StampToDateTime(m_value->toLatin1());
    // Rows that are marked as updated or deleted have no time.
    return m_value->size() == 8 ? HexStampToDateTime(*m_value) : 0;
}

TVakRecord::TVakRecord(std::initializer_list<std::pair<QString, QString>> fields)
{
    // Passing through SetValue puts the names in upper case and lets a later pair with the same
    // name replace the earlier value.
    for (const auto &[name, value] : fields)
        SetValue(name, value);
}

void TVakRecord::SetFields(const QStringList &names, const QStringList &values)
{
    // Taken over as they are, without conversion to upper case. Both lists must have the same
    // length and order, because value i belongs to name i throughout the class.
    m_names = names;
    m_values = values;
}

void TVakRecord::Clear()
{
    *this = {};
}

void TVakRecord::Assign(const TVakRecord &record)
{
    // Turns an "UPD" stamp into the flag of the copy, so the copy still counts as updated after
    // its T_STAMP has been overwritten with a time.
    const bool updated = record.IsUpdated();
    *this = record;
    m_updated = updated;
}

int TVakRecord::IndexOfField(const QString &name) const
{
    // Quicker than QStringList::indexOf, which counts where every row is asked for several fields.
    const qsizetype size = name.size();
    // The loop variable must stay a reference: the index is worked out from the address of the
    // element within the list, and a copy would have an unrelated address.
    for (const QString &candidate : m_names)
        if (candidate.size() == size &&
            std::equal(candidate.constData(), candidate.constData() + size, name.constData()))
            return int(&candidate - m_names.constData());
    return -1;
}

int TVakRecord::Find(const QString &name) const
{
    // Nearly every caller writes the name as it is stored.
    const int index = IndexOfField(name);
    if (index >= 0)
        return index;
    const QString upper = UpperCaseFieldName(name);
    // Equal data pointers mean that the name had no lower-case letters, so a second search would
    // only repeat the first. "Name" is looked for as "Name" and then as "NAME".
    return upper.constData() == name.constData() ? -1 : IndexOfField(upper);
}

TVakField TVakRecord::FieldByName(const QString &name, bool raise) const
{
    const int index = Find(name);
    if (index >= 0)
        return GetField(index);
    if (raise)
        RaiseMissingField(UpperCaseFieldName(name));
    return {};
}

QString TVakRecord::ValueOrEmpty(const QString &name) const
{
    const int index = Find(name);
    return index >= 0 ? m_values[index] : QString();
}

QStringList TVakRecord::GetValues(const QStringList &names, bool raise) const
{
    QStringList values;
    values.reserve(names.size());
    // The result has one value for each name, in the same order. Without raise, a missing field
    // leaves an empty string in its place, so callers can still go by position.
    for (const QString &name : names)
        values.append(raise ? Value(name) : ValueOrEmpty(name));
    return values;
}

void TVakRecord::SetValue(const QString &name, const QString &value)
{
    const int index = Find(name);
    if (index >= 0) {
        m_values[index] = value;
        return;
    }
    // Name and value are appended together, which keeps both lists equally long. Find has already
    // tried the upper-case form, so this cannot create a second field of that name.
    m_names.append(UpperCaseFieldName(name));
    m_values.append(value);
}

void TVakRecord::SetBooleanValue(const QString &name, bool value)
{
    SetValue(name, BoolToDigitText(value));
}

void TVakRecord::SetInt64Value(const QString &name, qint64 value)
{
    SetValue(name, QString::number(value));
}

void TVakRecord::SetFloatValue(const QString &name, double value)
{
    SetValue(name, FloatToTextDot(value));
}

void TVakRecord::SetDateTimeValue(const QString &name, TDateTime value)
{
    // 0 stands for no time and is stored as an empty value, not as a stamp.
    SetValue(name, value == 0 ? QString() : QString::fromLatin1(DateTimeToStamp(value)));
}

void TVakRecord::SetKey(const QString &numberField, const QString &versionField, const VersionedKey &key)
{
    SetValue(numberField, key.number);
    SetValue(versionField, key.version);
}

void TVakRecord::DeleteField(const QString &name, bool raise)
{
    const int index = Find(name);
    if (index >= 0) {
        // Both removals use the same index; leaving one out would assign all later values to the
        // wrong names.
        m_names.removeAt(index);
        m_values.removeAt(index);
    } else if (raise) {
        RaiseMissingField(UpperCaseFieldName(name));
    }
}

bool TVakRecord::IsUpdated() const
{
    return m_updated || ValueOrEmpty(StampField) == "UPD"_L1;
}

bool TVakRecord::IsDeleted() const
{
    return ValueOrEmpty(StampField) == "DEL"_L1;
}

bool TVakRecord::MatchesValues(const QStringList &names, const QStringList &values) const
{
    // Lists of different length never match, whereas two empty lists match every row.
    if (names.size() != values.size())
        return false;
    for (int i = 0; i < names.size(); ++i) {
        const int index = Find(names[i]);
        if (index < 0 || m_values[index] != values[i])
            return false;
    }
    return true;
}

bool TVakRecord::CompareValues(const TVakRecord &other, const QStringList &ignore, bool ignoreStamp,
                               bool ignoreMissing) const
{
    const auto isCompared = [&](const QString &name) {
        // The stamp is recognised by its exact name, while the names in ignore may be written in
        // either case.
        return !(ignoreStamp && name == StampField) && !ignore.contains(name, Qt::CaseInsensitive);
    };
    for (int i = 0; i < m_names.size(); ++i) {
        // Rows of one table mostly have their fields at the same places.
        const bool samePlace = i < other.m_names.size() && other.m_names[i] == m_names[i];
        const int index = samePlace ? i : other.IndexOfField(m_names[i]);
        // A field that other lacks counts as equal if it is empty here or ignoreMissing is set. So
        // A=1, B empty equals a row with just A=1, but A=1, B=2 does not unless ignoreMissing is
        // set.
        const bool equal = index >= 0 ? m_values[i] == other.m_values[index] : ignoreMissing || m_values[i].isEmpty();
        // The ignore list is searched only for fields that differ, which spares the search for
        // equal ones.
        if (!equal && isCompared(m_names[i]))
            return false;
    }
    // The first loop has covered the fields of this row. What remains are fields found only in
    // other, and there can be none when the names are identical.
    if (ignoreMissing || m_names == other.m_names)
        return true;
    for (int i = 0; i < other.m_names.size(); ++i)
        if (!other.m_values[i].isEmpty() && !m_names.contains(other.m_names[i]) && isCompared(other.m_names[i]))
            return false;
    return true;
}

QString TVakRecord::GetAsText() const
{
    QStringList fields;
    for (int i = 0; i < m_names.size(); ++i)
        fields.append(m_names[i] + " = "_L1 + m_values[i]);
    return fields.join("; "_L1);
}

int TVakRecords::CheckedIndex(int index) const
{
    if (index < 0 || index >= Count())
        throw EListError(u"Record index out of bounds (%1)"_s.arg(index));
    return index;
}

int TVakRecords::Add(TVakRecord record)
{
    m_records.push_back(std::move(record));
    return Count() - 1;
}

void TVakRecords::Insert(TVakRecord record, int index)
{
    // Appends the row and then moves it into place. A negative index, or one past the end, leaves
    // it as the last row.
    Move(Add(std::move(record)), index);
}

void TVakRecords::Delete(int index)
{
    m_records.erase(m_records.begin() + CheckedIndex(index));
}

TVakRecord TVakRecords::Extract(int index)
{
    // Moves the contents out first; the emptied row stays in the list until Delete removes it.
    TVakRecord record = std::move(GetRecord(index));
    Delete(index);
    return record;
}

void TVakRecords::AppendCopies(const TVakRecords &records)
{
    m_records.reserve(m_records.size() + records.m_records.size());
    // The count is taken before the loop, so appending a list to itself comes to an end: 3 rows
    // become 6. Assign also carries the updated state over into each copy.
    for (int i = 0, count = records.Count(); i < count; ++i)
        m_records.emplace_back().Assign(records.m_records[i]);
}

void TVakRecords::MoveAllTo(TVakRecords &records)
{
    // With the same list on both sides, the rows would be appended to the vector being read, and
    // the clear below would then drop them all.
    if (&records == this)
        return;
    std::move(m_records.begin(), m_records.end(), std::back_inserter(records.m_records));
    m_records.clear();
}

void TVakRecords::Exchange(int i, int j)
{
    if (i >= 0 && i < Count() && j >= 0 && j < Count())
        std::swap(m_records[i], m_records[j]);
}

void TVakRecords::Move(int currentIndex, int newIndex)
{
    if (currentIndex < 0 || currentIndex >= Count() || newIndex < 0)
        return;
    const auto current = m_records.begin() + currentIndex;
    const auto target = m_records.begin() + std::min(newIndex, Count() - 1);
    // Rotating shifts the rows between both places by one and keeps their order. From A B C D,
    // moving 0 to 2 gives B C A D, and moving 3 to 1 gives A D B C.
    if (target < current)
        std::rotate(target, current, current + 1);
    else
        std::rotate(current, current + 1, target + 1);
}

void TVakRecords::SortByFieldKinds(const QStringList &names, const QList<enFeldTyp> &kinds, bool descending)
{
    std::vector<SortColumn> columns;
    // An empty name is skipped, but i stays the position in names, so kinds still fit. Descending
    // applies to position 0 only; the other columns sort ascending, and a missing kind counts as
    // feNormal.
    for (int i = 0; i < names.size(); ++i)
        if (!names[i].isEmpty())
            columns.push_back({i, descending && i == 0, kinds.value(i, feNormal)});
    const std::vector<int> order =
        SortedOrder(Count(), columns, [&](int row, int column) { return m_records[row].Value(names[column]); });

    // The order is complete before the first row is moved, since the comparison reads the rows. It
    // must name each row exactly once: one left out would be lost, and one named twice would
    // arrive empty the second time.
    std::vector<TVakRecord> sorted;
    sorted.reserve(order.size());
    for (int row : order)
        sorted.push_back(std::move(m_records[row]));
    m_records = std::move(sorted);
}

int TVakRecords::IndexOfValues(const QStringList &names, const QStringList &values, int start) const
{
    for (int i = std::max(start, 0); i < Count(); ++i)
        if (m_records[i].MatchesValues(names, values))
            return i;
    return -1;
}

int TVakRecords::IndexOfRecord(const TVakRecord &record, int start) const
{
    // Only the fields of the given record are compared, so a row with further fields matches too:
    // A=1 finds a row with A=1, B=2.
    return IndexOfValues(record.Names(), record.Values(), start);
}
