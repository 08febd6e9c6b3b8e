/*
 * Keeps one user's order in the database: a BESTELL row for an entry, SBDETAIL rows for the part's
 * field values, a BEST_H row for the header. Reload fills m_rows and m_contents, and the code
 * pairs them by index. Callers name an entry by that index, which KeyOf turns into the database
 * key, so an index holds only until the next change. Changes to entries are written first and then
 * read back with Reload.
 */
#include "host/orders/basket.h"

#include "base/number_date_text.h"
#include "config/order_settings.h"
#include "db/backend_base.h"
#include "db/native_db.h"
#include "db/read_ahead.h"

const QString Basket::OrderKey = u"1"_s;

namespace
{
// Values are passed in this order wherever these keys are used. Without B_LFDNR the key means the
// whole order.
const QStringList entryKey = {u"B_USER"_s, u"B_SATZID"_s, u"B_LFDNR"_s};
const QStringList headerKey = {u"B_USER"_s, u"B_SATZID"_s};
const QStringList partFields = {u"MAT.M_MATNR"_s, u"MAT.M_VER"_s}; // kept whether or not they are columns

// Holds the text itself in one language, so it is looked up and not copied from the MAT record.
const QString partText = u"MAT.M_TEXTNR"_s;

struct OrderedPart {
    VersionedKey part;
    VersionedKey assembly; // where it was found; empty for a part alone
    QString runningNumber; // there
    int number;            // of the entry
    double quantity;

    // The same part from another assembly, or from another line of the same one, is an entry of
    // its own.
    bool IsSamePlace(const OrderedPart &other) const
    {
        return part == other.part && assembly == other.assembly && runningNumber == other.runningNumber;
    }
};

// Parts lists have other texts, too.
double ReadQuantity(const QString &text)
{
    // "2.5" gives 2.5; "0", "-3" and words give 1.
    double quantity = 0;
    return TryTextToFloatDot(text, quantity) && quantity > 0 ? quantity : 1;
}

QStringList ReadPartTexts(TVakDbs &database, const TSimpleSB &contents, const QString &language)
{
    QStringList texts;
    // The list is cleared inside the lambda, so that running it again would not append the texts
    // twice. Text i belongs to entry i.
    ReadAhead::Run(database, [&] {
        texts.clear();
        for (int i = 0; i < contents.GetCount(); ++i)
            texts << database.GetMaterialText(contents.GetEntry(i).material, language, true);
    });
    return texts;
}
} // namespace

QString Basket::GetAddressColumn(AdressKind kind, int number)
{
    // Indexed by kind, so the names must keep the order of AdressKind. The first kind with number
    // 3 gives B_EMPF3.
    static const QString columns[] = {u"B_EMPF"_s, u"B_ABS"_s, u"B_RECH"_s, u"B_LIEF"_s};
    return columns[kind] + QString::number(number);
}

Basket::Basket(TVakDbs &database)
    : m_database(database), m_user(GetOrderUser(database.GetConfig())),
      m_language(database.GetConfig().GetDataBaseLanguage())
{
    // TranslateTexts walks the loaded entries, so they have to be there first.
    Reload();
    TranslateTexts();
}

// Entries may have been stored in another language. This fetches their texts in the present one
// and writes only those that differ.
void Basket::TranslateTexts()
{
    TVakDbsDataBase &backend = *m_database.GetVakDbsDataBase();
    if (backend.IsPrivate(u"SBDETAIL"_s) && !backend.IsPrivate(u"SBDETAIL"_s, u"B_USER"_s, m_user))
        return; // it is that of all: to write there would begin an empty one of his own
    const QStringList texts = ReadPartTexts(m_database, m_contents, m_language);
    DbTransaction transaction(m_database);
    bool hasChanged = false;
    for (int i = 0; i < m_contents.GetCount(); ++i) {
        const QString &text = texts.at(i);
        if (text.isEmpty() || text == m_contents.GetEntryValue(i, partText))
            continue; // the part may be gone
        m_database.UpdateRecord(u"SBDETAIL"_s, entryKey + QStringList(u"B_KEY"_s), KeyOf(i) + QStringList(partText),
                                {{u"B_VALUE"_s, text}}, nullptr);
        hasChanged = true;
    }
    transaction.Commit();
    if (hasChanged)
        Reload();
}

void Basket::Reload()
{
    constexpr bool headers = false;
    m_rows.Clear();
    m_database.ReadOrders(m_rows, headers, OrderKey, m_user);
    // Sorted as numbers, for as text 10 would come before 2. AddToEntries relies on the last row
    // having the highest number.
    m_rows.SortByFieldKinds({u"B_LFDNR"_s}, {feZahl});
    m_contents.Load(m_database, m_user, OrderKey);
}

QStringList Basket::KeyOf(int entry) const
{
    return m_rows.GetRecord(entry).GetValueList(entryKey);
}

Basket::Added Basket::Add(const TVakRecords &parts)
{
    // Tries again only if the basket was empty at the failure and has entries after a reload,
    // which means that another window was first. Any other failure goes on to the caller.
    for (;;) {
        try {
            return AddToEntries(parts);
        } catch (const CVException &) {
            // On a server two windows can both make the first entry.
            if (m_rows.Count() > 0)
                throw;
            Reload();
            if (m_rows.Count() == 0)
                throw;
        }
    }
}

// Adds to the quantity of an entry with the same part and place, or else appends one. Returns the
// index of the last part handled and its quantity before that, 0 for a new entry.
Basket::Added Basket::AddToEntries(const TVakRecords &parts)
{
    DbTransaction transaction(m_database);
    // Another window of the user may order at the same time. Whoever holds the entries, if only none, goes on alone.
    HoldRows(m_database, u"BESTELL"_s, headerKey, {m_user, OrderKey});
    // Read only after the rows are held, so that numbers and quantities are not out of date.
    Reload();
    std::vector<OrderedPart> ordered;
    for (int i = 0; i < m_contents.GetCount(); ++i) {
        const TSimpleEntry &entry = m_contents.GetEntry(i);
        ordered.push_back({.part = entry.material,
                           .assembly = entry.assembly,
                           .runningNumber = entry.KLfdnr,
                           .number = m_rows.GetRecord(i).Value(u"B_LFDNR"_s).toInt(),
                           .quantity = ReadQuantity(entry.Quantity)});
    }
    auto last = ordered.begin();
    double former = 0;
    for (const TVakRecord &part : parts) {
        // After entries 1, 2 and 5 the next number is 6: gaps are not filled.
        const OrderedPart added = {.part = part.GetKey(u"M_MATNR"_s, u"M_VER"_s),
                                   .assembly = part.GetKey(u"K_VARI"_s, u"K_VER"_s),
                                   .runningNumber = part.ValueOrEmpty(u"K_LFDNR"_s),
                                   .number = ordered.empty() ? 1 : ordered.back().number + 1,
                                   .quantity = ReadQuantity(part.ValueOrEmpty(u"K_MENGE"_s))};
        // Entries appended in this loop are searched too. A new part given twice, with 2 and then
        // 3, becomes one entry of 5, and former is 2.
        last = std::ranges::find_if(ordered, [&](const OrderedPart &known) { return known.IsSamePlace(added); });
        if (last == ordered.end()) {
            AddPart(part, added.number, added.quantity);
            // Inserting can move the vector's contents, so the iterator is taken anew from the
            // result.
            last = ordered.insert(last, added);
            former = 0;
            continue;
        }
        former = last->quantity;
        last->quantity += added.quantity;
        m_database.UpdateRecord(u"BESTELL"_s, entryKey, {m_user, OrderKey, QString::number(last->number)},
                                {{u"B_QUANTITY"_s, FloatToTextDot(last->quantity)}}, nullptr);
    }
    transaction.Commit();
    Reload();
    // The position also fits the reloaded rows, as new entries went to the end with the highest
    // numbers.
    return {.entry = int(last - ordered.begin()), .former = former};
}

// Opens no transaction of its own: it runs within that of AddToEntries, so that an entry and its
// details are committed together.
void Basket::AddPart(const TVakRecord &part, int number, double quantity)
{
    const VersionedKey assembly = part.GetKey(u"K_VARI"_s, u"K_VER"_s);
    const VersionedKey material = part.GetKey(u"M_MATNR"_s, u"M_VER"_s);
    const TVakRecord key(entryKey, {m_user, OrderKey, QString::number(number)});
    TVakRecord row = key;
    row.SetKey(u"B_KVARI"_s, u"B_KVER"_s, assembly);
    row.SetValue(u"B_KLFDNR"_s, part.ValueOrEmpty(u"K_LFDNR"_s));
    row.SetValue(u"B_TYP"_s, ListKindName(lkMechanik));
    // True for a part that was ordered without an assembly.
    row.SetBooleanValue(u"B_MANPART"_s, assembly.IsEmpty());
    row.SetValue(u"B_QUANTITY"_s, FloatToTextDot(quantity));
    m_database.InsertRecord(u"BESTELL"_s, row, nullptr);

    TVakRecord data;
    m_database.GetRecord(data, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, material.Values());
    QStringList fields = partFields;
    for (const TStuecklistenFeldTyp &column : m_contents.GetColumns().Columns)
        fields << column.GetKindFieldName(lkMechanik, true);
    // A key field can also be a column, and its detail would then be inserted twice under the same
    // key.
    fields.removeDuplicates();
    for (const QString &name : std::as_const(fields)) {
        if (!name.startsWith("MAT."_L1))
            continue;
        // The table name is cut off for the lookup: "MAT.M_VER" becomes "M_VER".
        const QString value = name == partText ? m_database.GetMaterialText(material, m_language, true)
                                               : data.ValueOrEmpty(name.section(u'.', 1));
        TVakRecord detail = key;
        detail.SetValue(u"B_KEY"_s, name);
        detail.SetValue(u"B_VALUE"_s, value);
        m_database.InsertRecord(u"SBDETAIL"_s, detail, nullptr);
    }
}

QList<int> Basket::GetEntries() const
{
    QList<int> entries(m_rows.Count());
    std::iota(entries.begin(), entries.end(), 0);
    return entries;
}

void Basket::Remove(const QList<int> &entries)
{
    // Keys are collected before anything is deleted, since indexes mean nothing after the reload.
    // No entry may be listed twice, because the size is compared with the number of rows below.
    QList<QStringList> keys;
    for (const int entry : entries)
        keys << KeyOf(entry);
    DbTransaction transaction(m_database);
    for (const QString &table : {u"BESTELL"_s, u"SBDETAIL"_s})
        m_database.DeleteRecordsByKeys(table, entryKey, keys);
    if (entries.size() == m_rows.Count()) // the subject goes with the last one
        m_database.DeleteRecords(u"BEST_H"_s, headerKey, {m_user, OrderKey});
    transaction.Commit();
    Reload();
}

void Basket::Update(int entry, const TVakRecord &values)
{
    m_database.UpdateRecord(u"BESTELL"_s, entryKey, KeyOf(entry), values, nullptr);
    Reload();
}

void Basket::SetQuantity(int entry, double quantity)
{
    // Written with a decimal point, the form that ReadQuantity parses.
    Update(entry, {{u"B_QUANTITY"_s, FloatToTextDot(quantity)}});
}

void Basket::SetNote(int entry, const QString &note)
{
    Update(entry, {{u"B_ADDDATA"_s, note}});
}

Basket::Header Basket::GetHeader() const
{
    TVakRecord row;
    m_database.ReadOrderHeader(row, m_user, OrderKey);
    // An empty type reads as 0.
    return {.type = row.ValueOrEmpty(u"B_ART"_s).toInt(), .subject = row.ValueOrEmpty(u"B_BETREFF"_s)};
}

// Replaces the whole row, so it works with or without an earlier header. Date and default
// addresses are taken anew each time. No reload is needed, as GetHeader reads from the database.
void Basket::SetHeader(const Header &header)
{
    TVakRecord row(headerKey, {m_user, OrderKey});
    row.SetValue(u"B_ART"_s, QString::number(header.type));
    row.SetValue(u"B_BETREFF"_s, header.subject);
    row.SetValue(u"B_BDATUM"_s, DateToYYYYMMDD(Now()));
    for (int kind = 0; kind < AdressKindCount; ++kind) {
        const TVakBestAdress address = ReadDefaultAddress(m_database.GetConfig(), AdressKind(kind));
        // Column numbers start at 1, not 0.
        for (int number = 1; number <= AdressColumnCount; ++number)
            row.SetValue(GetAddressColumn(AdressKind(kind), number), address.GetField(AdressFieldOfColumn(number)));
    }
    DbTransaction transaction(m_database);
    m_database.DeleteRecords(u"BEST_H"_s, headerKey, {m_user, OrderKey});
    m_database.InsertRecord(u"BEST_H"_s, row, nullptr);
    transaction.Commit();
}
