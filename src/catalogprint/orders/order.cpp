/*
 * Loads, saves and prices orders with their items, charges and addresses, and handles the
 * companies and addresses they refer to. An order is one ORDERTAB row plus its ORDERITEM rows; its
 * details, charges and addresses lie in blobs of the order row, so the row is handled first and
 * the parts after it. Items hold separate values for the quotation and the order side, and the
 * totals take the side as an argument. Changes of an id and deletions reach dependent rows through
 * the saved id.
 */
#include "catalogprint/orders/order.h"

#include "catalogprint/orders/company_address.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/string_lists.h"
#include "config/order_settings.h"
#include "db/catalogue_db.h"
#include "db/native_db.h"

namespace
{
const QString tab = u"\t"_s;
const QString itemTable = u"ORDERITEM"_s;
const QString itemOrder = u"OI_OID"_s;

// In the form of the user's locale, as older programs read it.
QString AmountText(double amount)
{
    return FormatFloatText('f', 0, 2, amount);
}

// Sums of decimal numbers. What binary ones leave behind them must not decide over half a cent.
constexpr qint64 amountParts = 1'000'000;

// Binary numbers hold 1.005 as slightly less than that. Counted in millionths it becomes exactly
// 1005000, so a later rounding to cents sees a true half.
qint64 ToAmountParts(long double amount)
{
    return RoundCommercial(amount * amountParts);
}

// Rounds to six decimals, not to cents: 0.1 + 0.2 gives 0.3, while a tax of 1.9019 stays as it is.
double ToAmount(long double sum)
{
    return double(ToAmountParts(sum)) / amountParts;
}

// The addresses of an order are settings below one key each, in a file of their own.
QString AddressKey(int kind)
{
    return "BestellAdressen"_L1 + GetAdressKindConfigKey(AdressKind(kind));
}
} // namespace

bool TVakOrderBaseDatenSatz::IsValidKeyValue(const QString &field, const QString &value) const
{
    return GetKeyFields().value(0) != field || !value.trimmed().isEmpty();
}

bool TVakOrderBaseDatenSatz::Flag(const QString &field) const
{
    const TVakField value = GetRecord().FieldByName(field);
    return value && value.GetAsBoolean();
}

// The id under which other rows still know this record. Once the key is edited it differs from the
// current one; without an original value, the current key is used.
QString TVakOrderBaseDatenSatz::SavedId() const
{
    const QString saved = GetOriginalValue(GetTableName(), GetKeyFields().value(0));
    return saved.isEmpty() ? GetKeyValues().value(0) : saved;
}

bool TVakOrderBaseDatenSatz::IsInOrders(TVakDbsBase &database, const QStringList &fields) const
{
    return std::ranges::any_of(
        fields, [&](const QString &field) { return database.RecordExists(u"ORDERTAB"_s, {field}, {SavedId()}); });
}

void TVakOrderBaseDatenSatz::RenameIn(TVakDbsBase &database, const QString &table, const QString &field)
{
    const QString id = GetKeyValues().value(0);
    // With saved id 7 and current id 8, rows holding 7 in the field get 8. This works only while
    // the original value is still the old id.
    if (SavedId() != id)
        database.UpdateRecord(table, {field}, {SavedId()}, {{field, id}}, nullptr);
}

bool TAddress::IsReferenced(TVakDbsBase &database) const
{
    return IsInOrders(database, {u"O_DEALADR"_s, u"O_BILLID"_s, u"O_DELIVID"_s, u"O_SUPPLADR"_s});
}

// Adds to the addresses already there, which is why TOrderUser::LoadByKey clears the list first.
void TAddressList::LoadForUser(TVakDbsBase &database, const QString &userId)
{
    TVakRecords rows;
    database.GetRecords(rows, u"ADDRESS"_s, {u"A_UID"_s}, {userId});
    for (const TVakRecord &row : rows)
        m_items.emplace_back().LoadFromRecord(database, row, true);
}

const TAddress *TAddressList::FindById(const QString &id) const
{
    const auto found = std::ranges::find(m_items, id, &TAddress::GetId);
    return found == m_items.end() ? nullptr : &*found;
}

bool TOrderUser::LoadByKey(TVakDbsBase &database, const QStringList &keyValues)
{
    const bool found = TVakOrderBaseDatenSatz::LoadByKey(database, keyValues);
    // Cleared even when the user is not found, so that addresses of the previous one do not
    // remain.
    Addresses.Clear();
    if (found)
        Addresses.LoadForUser(database, keyValues.value(0));
    return found;
}

bool TOrderUser::IsReferenced(TVakDbsBase &database) const
{
    return IsInOrders(database, {u"O_UID"_s, u"O_DEALERID"_s, u"O_SUPPLID"_s});
}

void TOrderUser::UpdateReferences(TVakDbsBase &database)
{
    RenameIn(database, u"ADDRESS"_s, u"A_UID"_s);
}

void TOrderUser::DeleteReferences(TVakDbsBase &database)
{
    database.DeleteRecords(u"ADDRESS"_s, {u"A_UID"_s}, {SavedId()});
}

double TBasketItemCalcData::Get(QLatin1StringView name) const
{
    const TVakField field = m_record.FieldByName(Field(name));
    return field ? field.GetAsFloat() : 0;
}

// Unit price times quantity, less the discount in percent, rounded to millionths first and then to
// cents. 3 pieces at 19.99 less 5 percent are 56.9715, which becomes 5697.15 cents and is stored
// as 56.97.
void TBasketItemCalcData::CalculatePrice()
{
    constexpr int cents = 100;
    const long double price = (long double)GetItemPrice() * GetQuantity() * (100 - GetDiscount()) / 100;
    SetPrice(double(RoundCommercial((long double)ToAmountParts(price) * cents / amountParts)) / cents);
}

// False only when the unit price is 0 and the catalogue price reads as an empty text. The default
// of 0 makes a missing entry count as a price.
bool TBasketItem::HasPrice(OrderSide side) const
{
    return Values(side).GetItemPrice() != 0 || Details.GetValueDef(CataloguePrice, u"0"_s) != QString();
}

// ORDERITEM names go to the item's own record, the names listed here to its getters and the rest
// to the details. There the value form is an entry of its own: MAT.M_MATNR comes from the getter,
// its value form from the detail MAT.M_MATNR.V.
QString TBasketItem::GetFieldText(const QString &name, bool valueForm, OrderSide side) const
{
    if (name.startsWith("ORDERITEM."_L1))
        return Text(name.section(u'.', 1));
    if (name == "KATALOG.K_VARI"_L1)
        return GetKVari();
    if (name == "KATALOG.K_VER"_L1)
        return GetKVer();
    if (name == "KATALOG.K_LFDNR"_L1)
        return GetKLfdNr();
    if (name == "KATALOG.K_MENGE"_L1 || name == "EPARTLINK.EP_QUANT"_L1)
        return FloatToTextDot(Values(side).GetQuantity());
    if (name == "MAT.M_MATNR"_L1 && !valueForm)
        return GetMatNr();
    if (name == "MAT.M_VER"_L1 && !valueForm)
        return GetMVer();
    return GetDetail(valueForm ? name + ".V"_L1 : name);
}

void TBasketItem::LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal)
{
    TVakOrderBaseDatenSatz::LoadFromRecord(database, record, takeOverAsOriginal);
    Details.SetDelimitedText(tab, ReadBlobText(database, u"OI_DETAILS"_s));
}

bool TBasketItem::LoadByKey(TVakDbsBase &database, const QStringList &keyValues)
{
    const bool found = TVakOrderBaseDatenSatz::LoadByKey(database, keyValues);
    // Sets the numbers of both sides again from their float values, skipping fields the record
    // lacks. TBasket::LoadForOrder uses LoadFromRecord, so its items do not pass here.
    for (const QChar side : u"QO"_s) {
        for (const char *name : {"ITEMPRICE", "QUANTU", "QUANT", "DISCOUNT", "LIMIT", "PRICE"}) {
            const QString field = u"OI_"_s + side + QLatin1StringView(name);
            if (const TVakField value = GetRecord().FieldByName(field))
                GetRecord().SetFloatValue(field, value.GetAsFloat());
        }
    }
    return found;
}

void TBasketItem::Insert(TVakDbsBase &database, QStringList *warnings)
{
    LoadPrimaryKeyFields(database); // it may be new
    // Row and details are committed together, the row first because the blob is written into it.
    DbTransaction transaction(database);
    TVakOrderBaseDatenSatz::Insert(database, warnings);
    WriteBlobText(database, u"OI_DETAILS"_s, Details.GetDelimitedText(tab));
    transaction.Commit();
}

void TBasketItem::Update(TVakDbsBase &database, QStringList *warnings)
{
    DbTransaction transaction(database);
    TVakOrderBaseDatenSatz::Update(database, warnings);
    WriteBlobText(database, u"OI_DETAILS"_s, Details.GetDelimitedText(tab));
    transaction.Commit();
}

int TBasket::CountOfKind(OrderSide side) const
{
    return int(std::ranges::count_if(m_items, [&](const TBasketItem &item) { return item.IsOn(side); }));
}

int TBasket::IndexOfNth(OrderSide side, int n) const
{
    for (int i = 0; i < Count(); ++i) {
        // The counter goes down only for items on the side. With sides Q, O, Q and n = 1 for Q,
        // the first lowers it to 0, the second is passed over and the third gives index 2.
        if (GetItem(i).IsOn(side) && n-- == 0)
            return i;
    }
    return -1;
}

void TBasket::LoadForOrder(TVakDbsBase &database, const QString &orderId)
{
    TVakRecords rows;
    database.GetRecords(rows, itemTable, {itemOrder}, {orderId});
    rows.SortByFieldKinds({u"OI_LFDNR"_s}, {feAutomatic});
    for (const TVakRecord &row : rows)
        m_items.emplace_back().LoadFromRecord(database, row, true);
}

// Replaces a stored name by the one in the current database language, but only if the catalogue
// has the stored name in one of its languages. A name that matches none of them stays, such as one
// typed by hand. The search comes last because it looks up the name language by language.
void TBasket::TranslateNames(TVakDbs &database)
{
    const QString name = u"MAT.M_TEXTNR"_s;
    TVakConfig &config = database.GetConfig();
    for (TBasketItem &item : m_items) {
        const auto nameIn = [&](const QString &language) {
            return database.GetMaterialText({item.GetMatNr(), item.GetMVer()}, language, true);
        };
        const QString stored = item.GetDetail(name);
        const QString shown = nameIn(config.GetDataBaseLanguage());
        const QStringList languages = config.GetDataBaseLanguages();
        if (!shown.isEmpty() && shown != stored && std::ranges::find(languages, stored, nameIn) != languages.end())
            item.Details.SetValue(name, shown);
    }
}

void TBasket::SaveForOrder(TVakDbsBase &database, const QString &orderId)
{
    // The old rows are deleted and the items written anew, so removed items vanish and the numbers
    // run from 1 without gaps. Deleting and writing share one transaction, so that a failure
    // between them does not cost the order its items.
    DbTransaction transaction(database);
    database.DeleteRecords(itemTable, {itemOrder}, {orderId});
    for (int i = 0; i < Count(); ++i) {
        TBasketItem &item = GetItem(i);
        item.SetOrderId(orderId);
        item.SetLfdNr(QString::number(i + 1));
        item.Insert(database, nullptr);
    }
    transaction.Commit();
}

double TBasket::NetTotal(OrderSide side) const
{
    double total = 0;
    for (const TBasketItem &item : m_items)
        total += item.Values(side).GetPrice();
    return ToAmount(total);
}

// Each item is taxed at its own rate, and its tax is not rounded to cents: 10.01 at 19 percent
// adds 1.9019.
double TBasket::TaxTotal(OrderSide side) const
{
    double total = 0;
    for (const TBasketItem &item : m_items)
        total += item.Values(side).GetPrice() * item.Values(side).GetItemTax() / 100;
    return ToAmount(total);
}

double TBasket::GrossTotal(OrderSide side) const
{
    return ToAmount(NetTotal(side) + TaxTotal(side));
}

void TAdditionalCharges::AddChargeFromText(const QString &description, const QString &amount, const QString &tax)
{
    TAdditionalCharge charge{.Description = description};
    TryTextToFloatDot(amount, charge.Amount);
    TryTextToFloatDot(tax, charge.Tax);
    Add(charge);
}

QString TAdditionalCharges::SaveToText(const QString &separator) const
{
    QString text;
    for (const TAdditionalCharge &charge : m_items) {
        // Three items for each: one more would shift all that follow.
        const QString description = QString(charge.Description).replace(separator, u"_"_s);
        text += "Description="_L1 + description + separator + "Amount="_L1 + AmountText(charge.Amount) + separator +
                "Tax="_L1 + AmountText(charge.Tax) + separator;
    }
    return text;
}

void TAdditionalCharges::LoadFromText(const QString &separator, const QString &text)
{
    // Makes an empty text mean no charges, as TOrder::LoadByKey needs when no order was found.
    Clear();
    const QStringList items = SplitText(text, separator);
    // Only whole groups of three are read. The saved text ends with a separator, so an empty
    // seventh item may follow two charges; the loop takes the groups at 0 and 3 and stops at 6.
    for (qsizetype first = 0; first + 2 < items.size(); first += 3) {
        QHash<QString, QString> values;
        // Cut at the first equals sign only, so a description such as a=b stays whole.
        for (const QString &item : items.mid(first, 3))
            values.insert(item.section(u'=', 0, 0), item.section(u'=', 1));
        AddChargeFromText(values[u"Description"_s], values[u"Amount"_s], values[u"Tax"_s]);
    }
}

double TAdditionalCharges::TaxableAmount() const
{
    double total = 0;
    for (const TAdditionalCharge &charge : m_items)
        total += charge.Tax > 0 ? charge.Amount : 0;
    return total;
}

double TAdditionalCharges::UntaxedAmount() const
{
    double total = 0;
    for (const TAdditionalCharge &charge : m_items)
        total += charge.Tax > 0 ? 0 : charge.Amount;
    return total;
}

double TAdditionalCharges::TaxTotal() const
{
    double total = 0;
    for (const TAdditionalCharge &charge : m_items)
        total += charge.Tax > 0 ? charge.Tax * charge.Amount / 100 : 0;
    return ToAmount(total);
}

double TAdditionalCharges::GrossTotal() const
{
    return ToAmount(NetTotal() + TaxTotal());
}

TOrder::TOrder() : TVakOrderBaseDatenSatz(u"ORDERTAB"_s)
{
    for (int kind = 0; kind < AdressKindCount; ++kind)
        Addresses[size_t(kind)].kind = AdressKind(kind);
}

TDateTime TOrder::GetQuoteTime() const
{
    const TVakField time = GetRecord().FieldByName(u"O_QFTIME"_s);
    return time ? time.GetAsDateTime() : 0;
}

// Charges count for the quotation alone. With items of 100 on both sides and charges of 20, the
// quote side gives 120 and the order side 100.
double TOrder::NetTotal(OrderSide side) const
{
    return Basket.NetTotal(side) + (side == osQuote ? Charges.NetTotal() : 0);
}

double TOrder::TaxTotal(OrderSide side) const
{
    return ToAmount(Basket.TaxTotal(side) + (side == osQuote ? Charges.TaxTotal() : 0));
}

double TOrder::GrossTotal(OrderSide side) const
{
    return ToAmount(NetTotal(side) + TaxTotal(side));
}

void TOrder::Clear()
{
    Basket.Clear();
    TVakOrderBaseDatenSatz::Clear();
}

bool TOrder::LoadByKey(TVakDbsBase &database, const QStringList &keyValues)
{
    const bool found = TVakOrderBaseDatenSatz::LoadByKey(database, keyValues);
    if (found)
        Basket.LoadForOrder(database, GetId());
    // Details, charges and addresses are replaced even when nothing was found, so none of a
    // previous order remain.
    Details.SetDelimitedText(tab, found ? ReadBlobText(database, u"O_DETAILS"_s) : QString());
    Charges.LoadFromText(tab, found ? ReadBlobText(database, u"O_ADDITION"_s) : QString());
    LoadAddresses(database);
    // Without the reset, the copy would take over the pointer to the state loaded before, and each
    // reload would lengthen the chain. The copy comes last so that it holds all parts.
    Loaded.reset();
    Loaded = std::make_shared<TOrder>(*this);
    return found;
}

void TOrder::Insert(TVakDbsBase &database, QStringList *warnings)
{
    DbTransaction transaction(database);
    TVakOrderBaseDatenSatz::Insert(database, warnings);
    SaveParts(database);
    transaction.Commit();
}

void TOrder::Update(TVakDbsBase &database, QStringList *warnings)
{
    DbTransaction transaction(database);
    TVakOrderBaseDatenSatz::Update(database, warnings);
    SaveParts(database);
    transaction.Commit();
}

// Insert and Update call this after writing the row and within their transaction, as the blobs
// need the row.
void TOrder::SaveParts(TVakDbsBase &database)
{
    Basket.SaveForOrder(database, GetId());
    WriteBlobText(database, u"O_DETAILS"_s, Details.GetDelimitedText(tab));
    WriteBlobText(database, u"O_ADDITION"_s, Charges.SaveToText(tab));
    SaveAddresses(database);
}

void TOrder::UpdateReferences(TVakDbsBase &database)
{
    RenameIn(database, itemTable, itemOrder);
}

void TOrder::DeleteReferences(TVakDbsBase &database)
{
    database.DeleteRecords(itemTable, {itemOrder}, {SavedId()});
}

void TOrder::SaveAddresses(TVakDbsBase &database)
{
    // The file outlives the inner block, where the addresses are written through the cache. Config
    // and cache are finished and gone before the file is read into the blob.
    const TempFile file(u"tmp"_s);
    {
        TVakConfigExe config;
        config.SetMainConfigFile(file, true);
        ConfigCache cache(config);
        for (int kind = 0; kind < AdressKindCount; ++kind)
            SaveToConfig(Addresses[size_t(kind)], config, AddressKey(kind));
        cache.Finish();
    }
    database.WriteBlobFromFile(GetTableName(), GetKeyFields(), GetKeyValues(), u"O_ADRDATA"_s, file, nullptr);
}

void TOrder::LoadAddresses(TVakDbsBase &database)
{
    const TempFile file(u"tmp"_s);
    const bool found = database.ReadBlobToFile(GetTableName(), GetKeyFields(), GetKeyValues(), u"O_ADRDATA"_s, file) &&
                       QueryFileSize(file) > 0;
    TVakConfigExe config;
    if (found)
        config.SetMainConfigFile(file, true);
    for (int kind = 0; kind < AdressKindCount; ++kind) {
        TVakBestAdress &address = Addresses[size_t(kind)];
        ClearBestAdress(address);
        if (found)
            LoadFromConfig(address, config, AddressKey(kind));
    }
}

// Appends 35 columns in a fixed order: 5 for the order and its customer, 9 for each of two
// addresses, 5 details, user and currency, and 5 empty ones. A missing value still takes its
// column, or the later ones would shift.
bool TOrder::WriteExportRow(TVakDbsBase &database, QStringList &row) const
{
    TOrderUser user;
    const bool isThere = user.LoadById(database, GetUserId());
    const TVakBestAdress &saved = Addresses[akBill]; // when he was deleted
    const QString quoted = IsQuoted() ? QString::fromLatin1(DateTimeToStamp(GetQuoteTime())) : QString();
    row << GetDispId() << quoted << (isThere ? user.GetCustNo() : saved.GetField(afKndID))
        << (isThere ? user.GetCompany() : saved.GetField(afName))
        << (isThere ? user.GetName() : saved.GetField(afName2));
    for (const AdressKind kind : {akBill, akDeliver}) {
        const TVakBestAdress address = ReadOrderAddress(database, *this, kind).texts;
        for (const AdressField field : {afName, afContact, afStreet, afZip, afCity, afCountry, afFax, afPhone, afEmail})
            row << address.GetField(field);
    }
    for (const QString &name :
         {u"DeliveryTerm"_s, u"NamedPlace"_s, u"TransportType"_s, u"Validity"_s, u"AdditionalComments"_s})
        row << GetDetail(name);
    row << GetCUser() << GetCurrency() << QStringList(5, QString());
    return true;
}

QString UnitPriceText(double price)
{
    constexpr int minDecimals = 2;
    constexpr int maxDecimals = 6;
    // Counts the digits after the dot: 3 has none and is shown with 2 decimals, 0.125 with 3, and
    // a longer fraction is rounded to 6.
    const auto decimals = int(FloatToTextDot(price).section(u'.', 1).size());
    return FormatFloatText('f', 0, std::clamp(decimals, minDecimals, maxDecimals), price);
}

// The match is exact and includes the table, so OI_QPRICE alone is no price field here. Quantities
// and discounts are not in the list.
bool IsOrderPriceField(const QString &name)
{
    static const QStringList fields = {
        u"ORDERITEM.OI_QITEMPRICE"_s, u"ORDERITEM.OI_QUOIPRICE"_s, u"ORDERITEM.OI_QLIMIT"_s, u"ORDERITEM.OI_QPRICE"_s,
        u"ORDERITEM.OI_OITEMPRICE"_s, u"ORDERITEM.OI_OUOIPRICE"_s, u"ORDERITEM.OI_OLIMIT"_s, u"ORDERITEM.OI_OPRICE"_s};
    return fields.contains(name);
}
