#include "dbbackends/entered_items.h"

#include "db/model/table_names.h"

#include <QCryptographicHash>

namespace
{
const QString basketTable = u"BESTELL"_s;
const QString basketHeaderTable = u"BEST_H"_s;
const QString quotationTable = u"ORDERTAB"_s;
const QString quotationNumber = u"O_DISPID"_s;
// In saved items; nobody types these.
constexpr char itemEnd = '\x1e';
constexpr QChar fieldEnd(0x1f);
const QStringList notCompared = {quotationNumber, u"T_STAMP"_s};

// How the rows of a table belong to items. All rows of an item have the same key.
struct RowKind {
    QString name; // that of the item
    QStringList key;
    bool isNumbered = false; // by the last field of the key
};

RowKind GetKind(const TVakDataBaseTable &table)
{
    static const QStringList line = {u"B_USER"_s, u"B_SATZID"_s, u"B_LFDNR"_s};
    static const std::pair<QString, RowKind> kinds[] = {
        {basketTable, {.name = basketTable, .key = line, .isNumbered = true}},
        {u"SBDETAIL"_s, {.name = basketTable, .key = line, .isNumbered = true}},
        {u"NOTIZ"_s, // in several languages
         {.name = u"NOTIZ"_s,
          .key = {u"N_TYP"_s, u"N_KVARI"_s, u"N_KVER"_s, u"N_DVER"_s, u"N_KLFDNR"_s, u"N_LFDNR"_s},
          .isNumbered = true}},
        {quotationTable, {.name = quotationTable, .key = {u"O_ID"_s}}},
        {u"ORDERITEM"_s, {.name = quotationTable, .key = {u"OI_OID"_s}}}};
    const auto hasField = [&](const QString &field) { return table.HasField(field); };
    for (const auto &[name, kind] : kinds) {
        if (name == table.name && std::ranges::all_of(kind.key, hasField))
            return kind;
    }
    // A catalogue can have tables in a form of its own.
    RowKind kind{.name = table.name, .key = {}};
    if (const TVakDataBaseIndex *key = table.GetPrimaryIndex()) {
        kind.key = key->Fields;
        return kind;
    }
    for (const TVakDataBaseField &field : table.fields)
        kind.key << field.GetName();
    return kind;
}

qsizetype IndexOfField(const TVakDataBaseTable &table, const QString &field)
{
    return std::ranges::find(table.fields, field, &TVakDataBaseField::GetName) - table.fields.begin();
}

QByteArray GetDigest(const QByteArray &data)
{
    return QCryptographicHash::hash(data, QCryptographicHash::Sha256);
}

template <typename Item>
auto *FindQuotationNumber(Item &item)
{
    for (auto &row : item.rows) {
        const qsizetype field = IndexOfField(*row.table, quotationNumber);
        if (row.table->name == quotationTable && field < row.values.size())
            return &row.values[field];
    }
    return static_cast<decltype(&item.rows.front().values[0])>(nullptr);
}

bool IsInBasket(const QStringList &scope)
{
    return (scope.constFirst() == basketTable || scope.constFirst() == basketHeaderTable) && scope.size() > 2;
}

// However many of it are ordered. Parts that were found by a search are named in the details alone.
QByteArray GetPart(const TVakDataBaseTable &table, const QStringList &values)
{
    if (table.name != basketTable)
        return {};
    QStringList part;
    for (const QString &field :
         {u"B_KVARI"_s, u"B_KVER"_s, u"B_KLFDNR"_s, u"B_ITEMID"_s, u"B_PARTNO"_s, u"B_PARTVER"_s})
        part << values.value(IndexOfField(table, field));
    return GetDigest(part.join(u'\n').toUtf8());
}

// In the source, and where they are copied to.
using KeysOfRows = QHash<QStringList, QStringList>;

// Many at once: a statement for each would take longer than all the rest.
void CopyAttachments(SqlSession &source, SqlSession &target, const QString &table, const QString &field,
                     const QStringList &key, const KeysOfRows &keysOfRows)
{
    constexpr qsizetype blockSize = 1 << 20;
    const QString update = "update %1 set %2 = substring(cast(? as blob), ?, ?) where %3 = ?"_L1.arg(
        table, field, key.join(" = ? and "_L1));
    QByteArray block;
    std::vector<QStringList> places; // in the block, with the key
    const auto write = [&] {
        target.Update(update, places, &block);
        block.clear();
        places.clear();
    };
    // Small ones come with their rows; to ask for the blob of a row takes the longer the more there are.
    const auto rows = source.Select("select %1, case when octet_length(%2) <= 65536 then rawtohex(%2) end from %3 "
                                    "where octet_length(%2) > 0"_L1.arg(key.join(u','), field, table));
    const QString selectOne = "select %1 from %2 where %3 = ?"_L1.arg(field, table, key.join(" = ? and "_L1));
    for (; !rows->IsEof(); rows->Next()) {
        const QStringList keyThere = rows->Row().first(key.size());
        const auto found = keysOfRows.constFind(keyThere);
        if (found == keysOfRows.constEnd())
            continue;
        const QString &hex = rows->Row().last();
        const QByteArray data =
            hex.isEmpty() ? source.Select(selectOne, keyThere)->ReadBlob(0) : QByteArray::fromHex(hex.toLatin1());
        places.push_back(QStringList{QString::number(block.size() + 1), QString::number(data.size())} + *found);
        block += data;
        if (block.size() >= blockSize)
            write();
    }
    write();
}
} // namespace

EnteredItems::EnteredItems(const Description &description, const QStringList &tables, const GetSession &getSession)
    : m_description(description)
{
    for (const QString &name : tables) {
        if (const TVakDataBaseTable *table = description->FindTable(name))
            ReadTable(*table, getSession(name));
    }
    for (auto &[key, item] : m_items) {
        QByteArrayList digests, details;
        for (const Row &row : item.rows) {
            digests << row.digest;
            if (row.table->name != basketTable)
                details << row.digest;
        }
        std::ranges::sort(digests);
        std::ranges::sort(details);
        if (!item.part.isEmpty())
            item.part = GetDigest(item.part + details.join());
        item.content = GetDigest(digests.join());
    }
}

EnteredItems::EnteredItems(const QByteArray &saved)
{
    for (const QByteArray &line : saved.split(itemEnd)) {
        QStringList fields = QString::fromUtf8(line).split(fieldEnd);
        if (fields.size() < 4)
            continue;
        Item item;
        item.content = QByteArray::fromBase64(fields.takeFirst().toLatin1());
        item.part = QByteArray::fromBase64(fields.takeFirst().toLatin1());
        item.number = fields.takeFirst();
        item.scope = fields;
        m_items[{item.scope, item.number}] = std::move(item);
    }
}

QByteArray EnteredItems::Save() const
{
    QByteArray saved;
    for (const auto &[key, item] : m_items) {
        const QStringList fields = QStringList{QString::fromLatin1(item.content.toBase64()),
                                               QString::fromLatin1(item.part.toBase64()), item.number} +
                                   item.scope;
        saved += fields.join(fieldEnd).toUtf8() + itemEnd;
    }
    return saved;
}

void EnteredItems::ReadTable(const TVakDataBaseTable &table, SqlSession &session)
{
    const RowKind kind = GetKind(table);
    const QStringList names = session.Select(u"select * from %1 where 1=2"_s.arg(table.name))->Names();
    m_columns[table.name] = names;
    QStringList selected;
    std::vector<qsizetype> columns;
    for (const TVakDataBaseField &field : table.fields) {
        const QString &name = field.GetName();
        const bool isHere = names.contains(name);
        columns.push_back(isHere ? selected.size() : -1);
        if (isHere)
            selected << (field.GetFieldType() == dtBlob ? u"rawtohex(hash('SHA-256', %1))"_s.arg(name) : name);
    }
    const auto rows = session.Select("select %1 from %2"_L1.arg(selected.join(u','), table.name));
    for (; !rows->IsEof(); rows->Next()) {
        Row row{.table = &table, .values = {}, .digest = {}, .source = &session};
        QStringList content(table.name);
        for (size_t i = 0; i < columns.size(); ++i) {
            const TVakDataBaseField &field = table.fields[i];
            const qsizetype column = columns[i];
            QString value = column < 0 ? QString() : rows->Row().at(column);
            if (value.isEmpty() && (field.IsBoolean() || field.IsInteger()))
                value = u"0"_s; // of an edition without this field
            row.values << value;
            // What an edition does not have yet is no difference.
            if (!kind.key.contains(field.GetName()) && !notCompared.contains(field.GetName()) && !value.isEmpty() &&
                value != "0"_L1)
                content << field.GetName() + u'=' + value;
        }
        // A basket is shown in the language of whoever opens it, with the texts that its parts have there.
        if (content.contains("B_KEY=MAT.M_TEXTNR"_L1))
            content.removeIf([](const QString &field) { return field.startsWith("B_VALUE="_L1); });
        row.digest = GetDigest(content.join(u'\n').toUtf8());
        QStringList scope(kind.name);
        for (const QString &field : kind.key)
            scope << row.values.at(IndexOfField(table, field));
        const QString number = kind.isNumbered ? scope.takeLast() : QString();
        Item &item = m_items[{scope, number}];
        item.scope = scope;
        item.number = number;
        item.isNumbered = kind.isNumbered;
        if (item.part.isEmpty())
            item.part = GetPart(table, row.values);
        item.rows.push_back(row);
    }
}

const EnteredItems::Item *EnteredItems::Find(const Item &item) const
{
    const auto found = m_items.find({item.scope, item.number});
    return found == m_items.end() ? nullptr : &found->second;
}

const EnteredItems::Item *EnteredItems::FindSame(const Item &item) const
{
    for (auto it = m_items.lower_bound({item.scope, {}}); it != m_items.end() && it->second.scope == item.scope; ++it) {
        if (it->second.content == item.content)
            return &it->second;
    }
    return nullptr;
}

// Behind all others, in their form.
QString EnteredItems::GetFreeNumber(const Item &item) const
{
    int last = 0;
    for (auto it = m_items.lower_bound({item.scope, {}}); it != m_items.end() && it->second.scope == item.scope; ++it)
        last = std::max(last, it->second.number.toInt());
    const QString number = QString::number(last + 1);
    return item.number.startsWith(u'0') ? number.rightJustified(item.number.size(), u'0') : number;
}

QStringList EnteredItems::GetBasketOwners() const
{
    QStringList owners;
    for (const auto &[key, item] : m_items) {
        if (item.scope.constFirst() == basketTable && IsInBasket(item.scope) && !owners.contains(item.scope.at(1)))
            owners << item.scope.at(1);
    }
    return owners;
}

void EnteredItems::RenameBasketOwner(const QString &former, const QString &owner)
{
    Items items;
    for (auto &[key, item] : m_items) {
        if (IsInBasket(item.scope) && item.scope.at(1) == former)
            item.scope[1] = owner;
        items[{item.scope, item.number}] = std::move(item);
    }
    m_items = std::move(items);
}

void EnteredItems::KeepBasketsOf(const QStringList &owners)
{
    std::erase_if(m_items, [&](const auto &entry) {
        return IsInBasket(entry.second.scope) && !owners.contains(entry.second.scope.at(1));
    });
}

void EnteredItems::RemoveSame(const EnteredItems &others)
{
    std::erase_if(m_items, [&](const auto &entry) { return others.FindSame(entry.second); });
}

QStringList EnteredItems::GetTables() const
{
    QSet<QString> tables;
    for (const auto &[key, item] : m_items) {
        for (const Row &row : item.rows)
            tables << row.table->name;
    }
    return tables.values();
}

ItemsUpdate::ItemsUpdate(const ItemsChange &change, const EnteredItems &target) : m_result(target)
{
    const EnteredItems &source = change.source;
    const auto findKnown = [&](const Item &item) {
        const Item *const given = change.given ? change.given->Find(item) : nullptr;
        return given && target.FindSame(*given) ? given : change.base ? change.base->Find(item) : nullptr;
    };
    for (const auto &[key, item] : target.m_items) {
        if (const QString *number = FindQuotationNumber(item))
            TakeQuotationNumber(*number);
    }
    for (const auto &[key, item] : source.m_items) {
        const Item *const known = findKnown(item);
        const auto isRefused = [&](const EnteredItems *entries) { return entries->FindSame(item); };
        if ((!known || known->content != item.content) && std::ranges::none_of(change.refused, isRefused))
            Take(item, known);
    }
    // What was ordered there is not to be ordered again.
    for (const EnteredItems *former : {change.isStillSameFile ? change.base : nullptr, change.given}) {
        if (!former)
            continue;
        for (const auto &[key, item] : former->m_items) {
            const Item *present = IsInBasket(item.scope) && !source.Find(item) ? m_result.FindSame(item) : nullptr;
            if (present)
                Remove(Item(*present));
        }
    }
}

void ItemsUpdate::Take(const Item &item, const Item *base)
{
    if (m_result.FindSame(item)) // both can have begun with the same
        return;
    if (const Item *const former = base ? m_result.FindSame(*base) : nullptr) {
        Item changed = item;
        changed.number = former->number;
        if (QString *const number = FindQuotationNumber(changed))
            *number = *FindQuotationNumber(*former);
        Remove(Item(*former));
        return Add(changed);
    }
    // A line of a basket that was changed on both sides: nobody wants to order it twice.
    const auto isSameLine = [&](const auto &entry) {
        return entry.second.scope == item.scope && entry.second.part == item.part;
    };
    if (base && !item.part.isEmpty() && base->part == item.part && std::ranges::any_of(m_result.m_items, isSameLine))
        return;
    const Item *const present = m_result.Find(item);
    if (!present)
        return Add(item);
    if (item.scope.constFirst() == basketHeaderTable)
        return JoinSubjects(Item(*present), item);
    if (!item.isNumbered)
        return;
    Item further = item;
    further.number = m_result.GetFreeNumber(item);
    Add(further);
}

void ItemsUpdate::Remove(const Item &item)
{
    if (const QString *const number = FindQuotationNumber(item))
        m_quotationNumbers.remove(*number);
    m_removed.push_back(item);
    m_result.m_items.erase({item.scope, item.number});
}

void ItemsUpdate::Add(Item item)
{
    GiveFreeQuotationNumber(item);
    m_result.m_items[{item.scope, item.number}] = item;
    m_added.push_back(std::move(item));
}

// Both stand above a joined basket, where there is room for them.
void ItemsUpdate::JoinSubjects(Item present, const Item &item)
{
    EnteredItems::Row &row = present.rows.front();
    const qsizetype field = IndexOfField(*row.table, u"B_BETREFF"_s);
    if (field == row.values.size())
        return;
    const QString former = row.values.at(field), added = item.rows.front().values.at(field);
    const QString joined = former.isEmpty() ? added : former + u", "_s + added;
    if (added.isEmpty() || former.contains(added) || joined.size() > row.table->fields[size_t(field)].GetSize())
        return;
    Remove(present);
    row.values[field] = joined;
    Add(present);
}

// Customers know quotations by it.
void ItemsUpdate::GiveFreeQuotationNumber(Item &item)
{
    QString *const number = FindQuotationNumber(item);
    if (!number || number->isEmpty())
        return;
    if (m_quotationNumbers.contains(*number)) {
        const QString free = QString::number(m_lastQuotation + 1);
        m_renumbered << *number + u" → "_s + free;
        *number = free;
    }
    TakeQuotationNumber(*number);
}

void ItemsUpdate::TakeQuotationNumber(const QString &number)
{
    m_quotationNumbers << number;
    m_lastQuotation = std::max(m_lastQuotation, number.toInt());
}

EnteredItems ItemsUpdate::GetShared(const EnteredItems &source) const
{
    EnteredItems shared = m_result;
    std::erase_if(shared.m_items, [&](const auto &entry) { return !source.FindSame(entry.second); });
    return shared;
}

void ItemsUpdate::Write(const EnteredItems::GetSession &getSession) const
{
    for (const auto &[name, columns] : m_result.m_columns.asKeyValueRange()) {
        const TVakDataBaseTable &table = *m_result.m_description->FindTable(name);
        const QString item = GetKind(table).name;
        const auto isHere = [&](const Item &changed) { return changed.scope.constFirst() == item; };
        if (std::ranges::any_of(m_removed, isHere) || std::ranges::any_of(m_added, isHere))
            WriteTable(table, columns, getSession(name));
    }
}

void ItemsUpdate::WriteTable(const TVakDataBaseTable &table, const QStringList &columns, SqlSession &session) const
{
    const RowKind kind = GetKind(table);
    const auto keyOf = [&](const Item &item) {
        return item.scope.sliced(1) + (kind.isNumbered ? QStringList(item.number) : QStringList());
    };
    const auto whereAll = [](const QStringList &fields) {
        return " where "_L1 + fields.join(" = ? and "_L1) + " = ?"_L1;
    };
    std::vector<QStringList> removed, added;
    for (const Item &item : m_removed) {
        if (item.scope.constFirst() == kind.name)
            removed.push_back(keyOf(item));
    }
    session.Update("delete from "_L1 + table.name + whereAll(kind.key), removed);

    QStringList fields;
    std::vector<std::pair<const EnteredItems::Row *, QStringList>> withAttachments; // and all values that it has here
    for (const TVakDataBaseField &field : table.fields) {
        if (columns.contains(field.GetName()) && field.GetFieldType() != dtBlob)
            fields << field.GetName();
    }
    for (const Item &item : m_added) {
        for (const EnteredItems::Row &row : item.rows) {
            if (row.table->name != table.name)
                continue;
            QStringList values = row.values;
            for (qsizetype i = 0; i < kind.key.size(); ++i)
                values[IndexOfField(table, kind.key[i])] = keyOf(item).at(i);
            QStringList stored;
            for (const QString &field : std::as_const(fields))
                stored << values.at(IndexOfField(table, field));
            added.push_back(stored);
            withAttachments.emplace_back(&row, values);
        }
    }
    const QStringList places(fields.size(), u"?"_s);
    session.Update("insert into %1 (%2) values (%3)"_L1.arg(table.name, fields.join(u','), places.join(u',')), added);

    const QStringList key = table.GetPrimaryIndex() ? table.GetPrimaryIndex()->Fields : QStringList();
    const auto valuesOfKey = [&](const QStringList &values) {
        QStringList texts;
        for (const QString &field : key)
            texts << values.at(IndexOfField(table, field));
        return texts;
    };
    std::map<SqlSession *, KeysOfRows> keys;
    for (const auto &[row, values] : withAttachments)
        keys[row->source].insert(valuesOfKey(row->values), valuesOfKey(values));
    for (const TVakDataBaseField &field : table.fields) {
        if (field.GetFieldType() != dtBlob || !columns.contains(field.GetName()) || key.isEmpty())
            continue;
        for (const auto &[source, keysOfRows] : keys)
            CopyAttachments(*source, session, table.name, field.GetName(), key, keysOfRows);
    }
}
