/*
 * Reads a stored basket into entries, completes their prices and totals, and answers for single
 * values by key. The columns are loaded first, because the texts of an entry are kept in column
 * order and the same index is used for both. Each row then passes through ReadEntry, which fills
 * the fixed values, then the column texts, then the price and from it the total. Catalogues of
 * different versions store the texts differently, and this is settled while loading, so later
 * calls work on the entries alone.
 */
#include "catalogprint/orders/simple_basket.h"

#include "base/number_date_text.h"
#include "base/system_environment.h"
#include "config/catalogue_texts.h"
#include "db/api_records.h"
#include "db/price_text.h"
#include "db/read_ahead.h"

namespace
{
const QString priceField = u"PREISE.P_PREIS"_s;

// What an entry has beside the columns.
std::optional<QString> GetFixedValue(const TSimpleEntry &entry, const QString &key)
{
    // The pairs hold references into the entry, so no text is copied until one is returned.
    const std::pair<QLatin1StringView, const QString &> values[] = {{"KATALOG.K_VARI"_L1, entry.assembly.number},
                                                                    {"KATALOG.K_VER"_L1, entry.assembly.version},
                                                                    {"KATALOG.K_LFDNR"_L1, entry.KLfdnr},
                                                                    {"PREISE.P_PREIS"_L1, entry.Price},
                                                                    {"BESTELL.B_WKZ"_L1, entry.Wkz},
                                                                    {"BESTELL.AddData"_L1, entry.AddData},
                                                                    {"BESTELL.B_SCHEMA"_L1, entry.schema.number},
                                                                    {"BESTELL.B_SCHEMAVER"_L1, entry.schema.version},
                                                                    {"BESTELL.B_ITEMTYPE"_L1, entry.ItemType},
                                                                    {"BESTELL.B_ITEMID"_L1, entry.ItemId},
                                                                    {"BESTELL.B_PARTNO"_L1, entry.part.number},
                                                                    {"BESTELL.B_PARTVER"_L1, entry.part.version}};
    const auto found = std::ranges::find_if(values, [&](const auto &value) { return value.first == key; });
    if (found != std::end(values))
        return found->second;
    if (IsQuantityField(key))
        return entry.Quantity;
    // An empty result says that the key is no fixed value and the columns should be searched. A
    // fixed value that is merely blank is returned as a blank text and ends the search.
    return key == "BESTELL.B_PATH"_L1 ? std::optional(entry.Path.GetAsText()) : std::nullopt;
}

std::optional<double> ToNumber(const QString &text)
{
    double value = 0;
    // No number is not the same as 0: an entry without a price gets no total instead of a total of
    // 0.
    return !text.isEmpty() && IsNumberChars(text) && TryTextToFloatDot(text, value) ? std::optional(value)
                                                                                    : std::nullopt;
}
} // namespace

// Loading and reading both ask here, so a quantity stored under one of these names is found under
// the others as well.
bool IsQuantityField(const QString &name)
{
    return name == "BESTELL.B_QUANTITY"_L1 || name == "KATALOG.K_MENGE"_L1 || name == "EPARTLINK.EP_QUANT"_L1;
}

QString OrderDateText(const QString &stored)
{
    constexpr int dayLength = 8;
    // Only the first eight characters count: a text that starts with 20240131 shows 31 January
    // 2024 in the short form, and a time after it is dropped. What doesn't start with a valid day
    // is returned unchanged.
    const QString day = stored.left(dayLength);
    return IsValidYYYYMMDD(day) ? FromDateTime(YYYYMMDDToDate(day)).date().toString(ShortDateFormat()) : stored;
}

QString GetOrderUser(TVakConfig &config)
{
    constexpr bool withDomain = true;
    constexpr bool useComputerName = true;
    const bool isShared = config.ReadBool(u"USER\\Bestellung\\BestUseGlobal"_s, false);
    // With the shared setting the name is empty, so all users read the baskets stored under the
    // empty user.
    return isShared ? QString() : GetLoginUserName(withDomain, useComputerName);
}

TStuecklistenFelderTyp ReadOrderColumns(TVakConfig &config, const QString &key, const QString &oldKey)
{
    // A newer catalogue may still have its columns only under the old key: version 5.0 without the
    // new key reads the old one, and LoadFromConfig is told so as well.
    const bool isOld = config.GetDataBaseVersion() < 4.9 || !config.KeyExists(key);
    constexpr bool registerKinds = true;
    TStuecklistenFelderTyp columns;
    columns.LoadFromConfig(config, isOld ? oldKey : key, registerKinds, isOld);
    return columns;
}

void TSimpleSB::LoadColumns(TVakConfig &config)
{
    m_config = &config;
    m_columns = ReadOrderColumns(config, u"DATABASE\\BestellfelderSimple"_s, u"DATABASE\\Bestellfelder"_s);
    // Prices need both the permission and a price column. Without them CompletePrice returns at
    // once, and totals and their sum stay empty.
    m_pricesShown = IsPriceEnabled(config) && m_columns.IndexOfPriceColumn() >= 0;
    if (!m_pricesShown)
        m_columns.HidePriceColumns();
    m_originField = config.ReadBool(u"DATABASE\\Bestellung\\OriginUsed"_s, false)
                        ? config.ReadString(u"DATABASE\\Bestellung\\OriginTargetFields"_s)
                        : QString();
}

void TSimpleSB::Load(TVakDbs &database, const QString &user, const QString &satzId)
{
    // Has to come first: it sets m_config, and ReadEntry relies on the columns.
    LoadColumns(database.GetConfig());
    // Cleared before the test, so an empty satzId leaves an empty basket and not the one loaded
    // before.
    m_entries.clear();
    if (satzId.isEmpty())
        return;
    TVakRecords rows;
    constexpr bool headers = false;
    database.ReadOrders(rows, headers, satzId, user);
    rows.SortByFieldKinds({u"B_LFDNR"_s}, {feZahl});
    TVakRecords details;
    // Before 4.9 the details stay empty, which makes ReadValues take the texts from the row
    // itself.
    if (m_config->GetDataBaseVersion() >= 4.9)
        database.GetRecords(details, u"SBDETAIL"_s, {u"B_USER"_s, u"B_SATZID"_s}, {user, satzId});
    QHash<QString, TVakRecords> detailsByNumber;
    for (const TVakRecord &detail : details)
        detailsByNumber[detail.Value(u"B_LFDNR"_s)].Add(detail);
    ReadAhead::Run(database, [&] {
        // Cleared inside the function too, so running it again would start over and not add the
        // entries twice.
        m_entries.clear();
        for (const TVakRecord &row : rows)
            m_entries.push_back(ReadEntry(database, row, detailsByNumber.value(row.Value(u"B_LFDNR"_s))));
    });
}

// An unknown key and a detail stored without text both give an empty text.
static QString FindDetail(const TVakRecords &details, const QString &key)
{
    const int detail = key.isEmpty() ? -1 : details.IndexOfValues({u"B_KEY"_s}, {key});
    return detail < 0 ? QString() : details.GetRecord(detail).Value(u"B_VALUE"_s);
}

// Older catalogues lack some of the fields.
TSimpleEntry TSimpleSB::ReadEntry(TVakDbs &database, const TVakRecord &row, const TVakRecords &details)
{
    const auto text = [&](const QString &field) { return row.ValueOrEmpty(field); };
    TSimpleEntry entry;
    entry.ListKind = ListKindFromName(text(u"B_TYP"_s));
    entry.ManPart = TextToBool(text(u"B_MANPART"_s));
    entry.assembly = row.GetKey(u"B_KVARI"_s, u"B_KVER"_s);
    entry.KLfdnr = text(u"B_KLFDNR"_s);
    entry.schema = row.GetKey(u"B_SCHEMA"_s, u"B_SCHEMAVER"_s);
    entry.ItemType = text(u"B_ITEMTYPE"_s);
    entry.ItemId = text(u"B_ITEMID"_s);
    entry.part = row.GetKey(u"B_PARTNO"_s, u"B_PARTVER"_s);
    entry.Quantity = text(u"B_QUANTITY"_s);
    entry.Price = text(u"B_PRICE"_s);
    entry.Wkz = text(u"B_WKZ"_s);
    entry.AddData = text(u"B_ADDDATA"_s);
    entry.UpdatedFromPlugin = TextToBool(text(u"B_UPDATEDFROMPLUGIN"_s));
    StrToNavigationPath(text(u"B_PATH"_s), entry.Path);
    // The setting holds table and field, the row only the field: "T.F" becomes "F".
    if (!m_originField.isEmpty())
        entry.Origin = ApiObjectKindFromName(text(m_originField.section(u'.', 1)));
    // Known only from the details. Where it is empty, the catalogue price is found through the row
    // of the assembly.
    entry.material = {FindDetail(details, u"MAT.M_MATNR"_s), FindDetail(details, u"MAT.M_VER"_s)};
    // The order matters: the price may be taken from the column texts, and the older form of
    // storage may still replace price and quantity.
    ReadValues(row, details, entry);
    CompletePrice(database, entry);
    return entry;
}

void TSimpleSB::ReadValues(const TVakRecord &row, const TVakRecords &details, TSimpleEntry &entry) const
{
    // One text for each column, even if blank, so that a column index is always valid in Fields.
    entry.Fields = QStringList(qsizetype(m_columns.Columns.size()));
    for (size_t column = 0; column < m_columns.Columns.size(); ++column) {
        QString &value = entry.Fields[qsizetype(column)];
        const QString key = ColumnKey(column, entry);
        // As soon as an entry has any detail, the details alone count. A column missing there
        // stays blank, and its field in the row is not consulted.
        if (details.Count() > 0) {
            value = FindDetail(details, key);
            continue;
        }
        // As catalogues before kept them.
        value = row.ValueOrEmpty(u"B_FELD%1"_s.arg(column + 1));
        if (!value.isEmpty() && key == priceField)
            entry.Price = value;
        if (!value.isEmpty() && IsQuantityField(key))
            entry.Quantity = value;
    }
}

QString TSimpleSB::ColumnKey(size_t column, const TSimpleEntry &entry) const
{
    // The key depends on the kind of the entry, so one column can have different keys in different
    // rows of the basket.
    return m_columns.Columns[column].GetKindFieldName(entry.ListKind, true);
}

bool TSimpleSB::IsManualPart(const TSimpleEntry &entry) const
{
    // Before 5.2 a missing place in the catalogue is enough: with 5.0, an entry with neither
    // assembly nor KLfdnr is manual even if B_MANPART is not set. From 5.2 on only the flag
    // decides.
    return entry.ManPart ||
           (m_config->GetDataBaseVersion() < 5.2 && entry.assembly.IsEmpty() && entry.KLfdnr.isEmpty());
}

// Asks whether at least one price column has the option at this value. With several price columns
// the answer can be true for both values, and with none it is false for both, so one is not the
// opposite of the other.
bool TSimpleSB::HasPriceColumn(bool TStuecklistenFeldTyp::*option, bool value) const
{
    return std::ranges::any_of(m_columns.Columns, [&](const TStuecklistenFeldTyp &column) {
        return column.IsPriceField(lkMechanik) && column.*option == value;
    });
}

void TSimpleSB::CompletePrice(TVakDbs &database, TSimpleEntry &entry) const
{
    if (!m_pricesShown)
        return;
    // Its row in the catalogue may hold another part by now.
    const auto cataloguePrice = [&] {
        return entry.material.number.isEmpty() ? database.GetKatalogPrice(entry.assembly, entry.KLfdnr)
                                               : ReadListedPrice(database, entry.material);
    };
    // The price of these entries is read anew each time, whatever was stored.
    if (entry.ListKind == lkEDocu) {
        entry.Price = database.GetEPartsPrice(entry.schema, entry.part);
    } else if (entry.ListKind == lkMechanik && entry.UpdatedFromPlugin) {
        int column = m_columns.IndexOfPriceColumn();
        if (column < 0)
            column = m_columns.IndexOfField(u"B_PRICE"_s, lkMechanik);
        // Without a matching column the index is -1, for which value() gives an empty text.
        entry.Price = entry.Fields.value(column);
    } else if (entry.ListKind == lkMechanik && IsManualPart(entry)) {
        const bool isInCatalogue = !entry.assembly.IsEmpty() || !entry.KLfdnr.isEmpty();
        const bool isEntered = HasPriceColumn(&TStuecklistenFeldTyp::NoManEdit, false);
        // A manual part that also has a place in the catalogue takes the catalogue price only if
        // every price column has NoManEdit set. In the other cases the texts of the entry decide.
        entry.Price = isEntered || !isInCatalogue ? LookupPrice(database, entry) : cataloguePrice();
    } else if (entry.ListKind == lkMechanik && entry.Price.isEmpty()) {
        // A stored price is kept; only a missing one is looked up.
        entry.Price =
            HasPriceColumn(&TStuecklistenFeldTyp::Editing, true) ? LookupPrice(database, entry) : cataloguePrice();
    }
    const auto price = ToNumber(entry.Price);
    const auto quantity = ToNumber(entry.Quantity);
    // A price of 2.5 and a quantity of 4 give 10. If either is no number, the total stays empty.
    entry.Total = price && quantity ? FloatToTextDot(*price * *quantity) : QString();
}

QString TSimpleSB::ReadListedPrice(TVakDbs &database, const VersionedKey &material) const
{
    TVakRecord price;
    // Depends on the active country and currency. Without a matching record the result is empty,
    // which LookupPrice takes as a sign to keep the price it has.
    database.ReadPriceRecord(price, material, GetActiveCountry(*m_config), m_config->GetCurrency());
    return price.ValueOrEmpty(u"P_PREIS"_s);
}

// By the part that the entry's texts name.
QString TSimpleSB::LookupPrice(TVakDbs &database, const TSimpleEntry &entry) const
{
    VersionedKey material;
    QString orderNumber;
    for (size_t column = 0; column < m_columns.Columns.size(); ++column) {
        const TStuecklistenFeldTyp &type = m_columns.Columns[column];
        const QString name = type.GetKindFieldName(entry.ListKind, false);
        const QString &value = entry.Fields[qsizetype(column)];
        // Texts of a Verwendungsfeld belong to a higher assembly and must not be taken for the
        // part itself.
        const bool isOfMaterial = name.startsWith("MAT."_L1) && !type.Verwendungsfeld;
        if (name == "KATALOG.K_MATNR"_L1 || (isOfMaterial && name == "MAT.M_MATNR"_L1))
            material.number = value;
        else if (name == "KATALOG.K_MVER"_L1 || (isOfMaterial && name == "MAT.M_VER"_L1))
            material.version = value;
        else if (isOfMaterial && name == "MAT.M_BESTNR"_L1)
            orderNumber = value;
    }
    // Without a number there is nothing to search for, and without a price column that has Editing
    // off the stored price stands.
    if ((material.number.isEmpty() && orderNumber.isEmpty()) || !HasPriceColumn(&TStuecklistenFeldTyp::Editing, false))
        return entry.Price;
    TVakRecord part;
    // An order number goes before the material number. The price is then read with the key of the
    // part found, not with the texts of the entry.
    const bool found = orderNumber.isEmpty()
                           ? database.GetRecord(part, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, material.Values())
                           : database.GetRecord(part, u"MAT"_s, {u"M_BESTNR"_s}, {orderNumber});
    const QString listed = found ? ReadListedPrice(database, part.GetKey(u"M_MATNR"_s, u"M_VER"_s)) : QString();
    return listed.isEmpty() ? entry.Price : listed;
}

QString TSimpleSB::GetEntryValue(int index, const QString &key) const
{
    const TSimpleEntry &entry = GetEntry(index);
    if (key.isEmpty())
        return {};
    // Fixed values and the origin have at most one dot in their key. Longer ones, such as
    // "MAT.M_VER.V", can only be columns.
    if (key.count(u'.') < 2) {
        if (const auto fixed = GetFixedValue(entry, key))
            return *fixed;
        if (key == m_originField)
            return ApiObjectKindName(entry.Origin);
    }
    for (size_t column = 0; column < m_columns.Columns.size(); ++column) {
        // The first column with this key wins.
        if (ColumnKey(column, entry) == key)
            return entry.Fields[qsizetype(column)];
    }
    return {};
}

TVakRecord TSimpleSB::FillRecord(int index) const
{
    const TSimpleEntry &entry = GetEntry(index);
    // The prefix Fix_ keeps these apart from the column keys that are added to the same record
    // below.
    TVakRecord record = {{u"B_KVARI"_s, entry.assembly.number},
                         {u"B_KVER"_s, entry.assembly.version},
                         {u"B_KLFDNR"_s, entry.KLfdnr},
                         {u"Fix_SCHEMA"_s, entry.schema.number},
                         {u"Fix_SCHEMAVER"_s, entry.schema.version},
                         {u"Fix_ITEMTYPE"_s, entry.ItemType},
                         {u"Fix_ITEMID"_s, entry.ItemId},
                         {u"Fix_PARTNO"_s, entry.part.number},
                         {u"Fix_PARTVER"_s, entry.part.version},
                         {u"Fix_QUANTITY"_s, entry.Quantity},
                         {u"Fix_PRICE"_s, entry.Price},
                         {u"Fix_WKZ"_s, entry.Wkz},
                         {u"Fix_ADDDATA"_s, entry.AddData},
                         {u"Fix_TOTAL"_s, entry.Total},
                         {u"Fix_MANPART"_s, BoolToDigitText(entry.ManPart)},
                         {u"Fix_UPDATEDFROMPLUGIN"_s, BoolToDigitText(entry.UpdatedFromPlugin)},
                         {u"Fix_PATH"_s, entry.Path.GetAsText()},
                         {u"Fix_Origin"_s, ApiObjectKindName(entry.Origin)}};
    for (size_t column = 0; column < m_columns.Columns.size(); ++column) {
        const QString key = ColumnKey(column, entry);
        if (!key.isEmpty())
            record.SetValue(key, GetEntryValue(index, key));
    }
    return record;
}

QString TSimpleSB::GetTotalSum() const
{
    // Stays unset until a total is found, so a basket without any gives an empty text and not 0.
    // Entries without a total are skipped: 10, none and 2.5 give 12.5.
    std::optional<double> sum;
    for (const TSimpleEntry &entry : m_entries) {
        if (const auto total = ToNumber(entry.Total))
            sum = sum.value_or(0) + *total;
    }
    return sum ? FloatToTextDot(*sum) : QString();
}
