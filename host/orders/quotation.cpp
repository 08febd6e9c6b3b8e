/*
 * Makes quotations and orders, saves them beside the changes of others, deletes and exports them.
 * A TOrder starts in NewQuotation and is filled by AddBasket, or GetOrderOf derives it from a
 * quotation; SaveQuotation brings it into the database. GetOrderState turns an order into named
 * texts, and saving merges three of these: as loaded, as edited and as stored now. TOrder::Loaded
 * carries the first, so it has to match the last reading. Rows are held before they are read for
 * such a comparison.
 */
#include "host/orders/quotation.h"

#include "base/merge.h"
#include "base/number_date_text.h"
#include "base/run_report.h"
#include "base/system_environment.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "catalogprint/orders/simple_basket.h"
#include "config/order_settings.h"
#include "db/backend_base.h"
#include "db/native_db.h"
#include "db/price_text.h"

namespace
{
const QString orderTable = u"ORDERTAB"_s;
// The customer may still have one that was deleted here, so its number does not come back.
const Setting<int> lastNumber{u"USER\\Bestellung\\LastQuotation"_s, 0};

// They identify a part when items are compared, and are all that an order copies from the rows of
// its quotation.
const QStringList itemPartFields = {u"OI_MATNR"_s, u"OI_MVER"_s,   u"OI_KVARI"_s,
                                    u"OI_KVER"_s,  u"OI_KLFDNR"_s, u"OI_TYPE"_s}; // and where it was found

// In the state of an order, beside its items.
const QString rowPrefix = u"Row\t"_s;
// The tab ends the kind of a name; Charges and Customer have none, so no field or term can be
// taken for them.
const QString termPrefix = u"Term\t"_s;
const QString chargesName = u"Charges"_s;
const QString customerName = u"Customer"_s;

// A country that the settings do not list gives an empty record, whose HasTaxRate IsTaxRateKnown
// reports.
TCurrencyRec ReadCountry(TVakConfig &config, const TOrder &order)
{
    TLandCodeRecs countries;
    countries.LoadFromConfig(config);
    const TCurrencyRec *country = countries.FindLand(order.GetFieldText(u"O_USELKZ"_s));
    return country ? *country : TCurrencyRec();
}

// In the order's own currency and country, which may not be those that the user sees.
QString ReadCataloguePrice(TVakDbs &database, const TOrder &order, const VersionedKey &part)
{
    TVakRecord listed;
    database.ReadPriceRecord(listed, part, order.GetFieldText(u"O_USELKZ"_s), order.GetCurrency());
    return listed.ValueOrEmpty(u"P_PREIS"_s);
}

// Puts the item on exactly one side. A price that is no number counts as 0 and leaves the
// catalogue price empty, so that it can be told from a real one. The sum is calculated last, from
// the quantity, price and tax set before.
void PutOnSide(TBasketItem &item, OrderSide side, double quantity, const QString &cataloguePrice, double tax)
{
    double price = 0;
    const bool hasPrice = TryTextToFloatDot(cataloguePrice, price);
    item.Details.SetValue(TBasketItem::CataloguePrice, hasPrice ? cataloguePrice : QString());
    item.GetRecord().SetBooleanValue(u"OI_ISQUOTE"_s, side == osQuote);
    item.GetRecord().SetBooleanValue(u"OI_ISORDER"_s, side == osOrder);
    TBasketItemCalcData values = item.Values(side);
    values.SetQuantity(quantity);
    values.SetItemPrice(price);
    values.SetItemTax(tax);
    values.CalculatePrice();
}

TBasketItem MakeItem(const TSimpleSB &basket, int index, OrderSide side, const QString &cataloguePrice, double tax)
{
    const TSimpleEntry &entry = basket.GetEntry(index);
    TBasketItem item;
    TVakRecord &row = item.GetRecord();
    row.SetKey(u"OI_KVARI"_s, u"OI_KVER"_s, entry.assembly);
    row.SetValue(u"OI_KLFDNR"_s, entry.KLfdnr);
    row.SetValue(u"OI_MATNR"_s, basket.GetEntryValue(index, u"MAT.M_MATNR"_s));
    row.SetValue(u"OI_MVER"_s, basket.GetEntryValue(index, u"MAT.M_VER"_s));
    row.SetValue(u"OI_TYPE"_s, ListKindName(entry.ListKind));
    // The same column can have another field in each kind of list; where a kind has no field for
    // it, the name is empty and nothing is stored.
    for (const TStuecklistenFeldTyp &column : basket.GetColumns().Columns) {
        const QString name = column.GetKindFieldName(entry.ListKind, true);
        if (!name.isEmpty())
            item.Details.SetValue(name, basket.GetEntryValue(index, name));
    }
    item.Details.SetValue(TBasketItem::Remark, entry.AddData);
    PutOnSide(item, side, TextToFloatDot(entry.Quantity), cataloguePrice, tax);
    return item;
}

// For the order with this id, within a transaction. Whoever holds the first quotation goes on alone, so no number is
// given twice.
QString NextNumber(TVakDbs &database, const QString &id)
{
    // Looks for the row with the lowest number, holds it and reads everything again, because
    // another user may have saved while this one waited. Only when the held row is still the first
    // does the number count. With 3 and 5 stored and 7 as the last one given, the result is 8.
    // Without any order the own id is the first, which holds nobody else up.
    QString held;
    for (;;) {
        TVakRecords orders;
        database.GetRecords(orders, orderTable, {}, {});
        std::pair first(std::numeric_limits<int>::max(), id);
        int last = database.GetConfig().Read(lastNumber);
        for (const TVakRecord &order : orders) {
            // A number with the suffix for private orders, such as 8-1f3a, is no integer and reads
            // as 0 here; for these the stored last number keeps the count.
            const int number = order.Value(u"O_DISPID"_s).toInt();
            first = std::min(first, std::pair(number, order.Value(u"O_ID"_s)));
            last = std::max(last, number);
        }
        if (first.second == held) {
            database.GetConfig().Write(lastNumber, last + 1);
            // What others get meanwhile is another one.
            const bool isPrivate = database.GetVakDbsDataBase()->IsPrivate(orderTable);
            // Two users with private orders can both get 8; the first four characters of the id
            // keep the two apart.
            return QString::number(last + 1) + (isPrivate ? u'-' + id.left(4) : QString());
        }
        held = first.second;
        HoldRows(database, orderTable, {u"O_ID"_s}, {held});
    }
}

// The order itself is stored already and counts as one.
bool IsNumberTaken(TVakDbs &database, const TVakRecord &order)
{
    TVakRecords same;
    return database.GetRecords(same, orderTable, {u"O_DISPID"_s}, {order.Value(u"O_DISPID"_s)}) > 1;
}

// By what they are: their numbers change with each that is removed before them. Equal ones are counted by tabs.
QStringList GetItemNames(const TBasket &basket)
{
    // The second of two equal parts gets one more tab at its end, the third two. So the names are
    // unique within a basket, and the same part has the same name in two states of an order.
    QStringList names;
    for (int i = 0; i < basket.Count(); ++i) {
        QString name = u"Item\t"_s + basket.GetItem(i).GetRecord().GetValues(itemPartFields, false).join(u'\t');
        while (names.contains(name))
            name += u'\t';
        names << name;
    }
    return names;
}

// What others have made of it.
QString DescribeChange(const QString &name, const TOrder &stored)
{
    const auto quoted = [](const QString &text) { return u" \""_s + text + u'"'; };
    if (name == chargesName)
        return TranslateText(u"!!Zusatzkosten"_s) + quoted(NumberText(stored.Charges.NetTotal()));
    if (name == customerName)
        return TranslateText(u"!!Kunde"_s) + quoted(GetAddressLine(stored.Addresses[akBill]));
    if (name.startsWith(termPrefix))
        return TranslateText(u"!!Bedingungen"_s) + quoted(stored.GetDetail(name.mid(termPrefix.size())));
    if (name.startsWith(rowPrefix))
        return TranslateText(u"!!Kommentar"_s) + quoted(stored.GetFieldText(name.mid(rowPrefix.size())));
    // The first section of the name is the word Item, the second the part number.
    const QString part = TranslateText(u"!!Teilenummer"_s) + u' ' + name.section(u'\t', 1, 1) + u": "_s;
    const qsizetype index = GetItemNames(stored.Basket).indexOf(name);
    if (index < 0)
        return part + TranslateText(u"!!Der Datensatz wurde inzwischen gelöscht"_s);
    const TBasketItem &item = stored.Basket.GetItem(int(index));
    const TBasketItemCalcData values = item.Values(item.IsOrder() ? osOrder : osQuote);
    return part + NumberText(values.GetQuantity()) + u" x "_s + UnitPriceText(values.GetItemPrice()) + u" = "_s +
           FormatFloatText('f', 0, 2, values.GetPrice()) + u' ' + item.GetDetail(TBasketItem::Remark);
}

// Takes over what others have saved, where nothing was changed here. False when there is nothing: it is new, or they
// have deleted it.
bool MergeOthersChanges(TVakDbs &database, TOrder &order, const EOthersChanges::Answer &answer)
{
    // Held before reading, so that nobody saves between the comparison here and the writing in
    // SaveQuotation.
    HoldRows(database, orderTable, {u"O_ID"_s}, {order.GetId()});
    TOrder stored;
    if (!stored.LoadById(database, order.GetId())) {
        // Neither quoted nor ordered means that it was not saved before, so there is nothing to
        // ask about.
        if (!order.IsQuoted() && !order.IsOrdered())
            return false;
        const QString text = TranslateText(u"!!Der Datensatz wurde inzwischen gelöscht"_s);
        EOthersChanges::RequireAnswer({text}, answer);
        // The question was answered, but not for the own state: the deletion stands and saving
        // ends here. With keepMine the order is inserted again.
        if (!answer.keepMine)
            throw CVException(text);
        return false;
    }
    const OrderState mine = GetOrderState(order);
    const OrderState theirs = GetOrderState(stored);
    QStringList both, lines;
    // Starts from the state at loading: what differs from it on one side only is taken from that
    // side, and what both have changed goes into the list of conflicts.
    const OrderState merged = MergeChanges(GetOrderState(*order.Loaded), mine, theirs, answer.keepMine, both);
    for (const QString &name : std::as_const(both)) {
        // Of the row itself people enter only the comment.
        if (!name.startsWith(rowPrefix) || name.endsWith("O_COMMENT"_L1))
            lines << DescribeChange(name, stored);
    }
    if (stored.IsOrdered() && !order.IsOrdered()) // nobody orders the same twice without knowing
        lines << TranslateText(u"!!Dieses Angebot hat inzwischen %1 bestellt."_s).arg(stored.GetCUser());
    EOthersChanges::RequireAnswer(lines, answer);

    // Where the merged value equals the own one nothing is copied. A name that is missing in the
    // result has an empty value, so a field that others have emptied is emptied here too.
    const auto isMine = [&](const QString &name) { return merged.value(name) == mine.value(name); };
    for (const QString &name : mine.keys() + theirs.keys()) {
        if (name.startsWith(rowPrefix) && !isMine(name))
            order.GetRecord().SetValue(name.mid(rowPrefix.size()), merged.value(name));
        else if (name.startsWith(termPrefix) && !isMine(name))
            order.Details.SetValue(name.mid(termPrefix.size()), merged.value(name));
    }
    if (!isMine(chargesName))
        order.Charges = stored.Charges;
    // Supplier and buyer come from the stored order in any case; SaveQuotation decides afterwards
    // whether the user's own ones replace them. The customer's two addresses stay when the
    // customer was changed here.
    for (const AdressKind kind : {akSupplier, akBuyer, akBill, akDeliver}) {
        if (isMine(customerName) && kind >= akBill)
            continue;
        SetOrderAddress(order, kind, GetOrderAddress(stored, kind));
    }
    // Own items keep their order and those that others have added follow. An item that is missing
    // in the merged state was removed by one side and is dropped.
    const QStringList names = GetItemNames(order.Basket);
    const QStringList storedNames = GetItemNames(stored.Basket);
    QStringList all = names + storedNames;
    all.removeDuplicates();
    TBasket items;
    for (const QString &name : std::as_const(all)) {
        if (!merged.contains(name))
            continue;
        items.Add(isMine(name) ? order.Basket.GetItem(int(names.indexOf(name)))
                               : stored.Basket.GetItem(int(storedNames.indexOf(name))));
    }
    order.Basket = items;
    // Stamp and loaded state are now those of the stored row, so the update and the test for
    // changes in SaveQuotation start from what the others have saved.
    order.GetRecord().SetValue(u"T_STAMP"_s, stored.GetFieldText(u"T_STAMP"_s));
    order.Loaded = stored.Loaded;
    return true;
}

// They separate what is stored of an order, and come with rows that people paste.
void ReplaceTabs(TOrder &order)
{
    const auto replaceIn = [](TMapStrToStr &texts) {
        for (const QString &name : texts.Keys())
            texts.Find(name)->replace(u'\t', u' ');
    };
    replaceIn(order.Details);
    for (int i = 0; i < order.Basket.Count(); ++i)
        replaceIn(order.Basket.GetItem(i).Details);
    // GetOrderState joins the charges with tabs, so their descriptions must not contain any.
    for (int i = 0; i < order.Charges.Count(); ++i)
        order.Charges.GetCharge(i).Description.replace(u'\t', u' ');
}

QString CsvLine(const QStringList &cells)
{
    // Each cell is quoted and quotes within it are doubled: the cells a"b and c;d give
    // "a""b";"c;d".
    QStringList quoted;
    for (const QString &cell : cells)
        quoted << u'"' + QString(cell).replace(u'"', u"\"\""_s) + u'"';
    return quoted.join(u';');
}
} // namespace

QString NumberText(double number)
{
    return ToLocaleDecimalText(FloatToTextDot(number));
}

// Nothing is stored yet: number and, where it is missing, id come with the first SaveQuotation.
// Base and used currency start out equal, which is why the factor is 1.
TOrder NewQuotation(TVakDbs &database)
{
    TVakConfig &config = database.GetConfig();
    TOrder order;
    order.InitEmpty(database);
    TVakRecord &row = order.GetRecord();
    row.SetDateTimeValue(u"O_CTIME"_s, Now());
    row.SetValue(u"O_CUSER"_s, GetLoginUserName(false));
    for (const QString &field : {u"O_BASEWKZ"_s, u"O_USEWKZ"_s})
        row.SetValue(field, config.GetCurrency());
    for (const QString &field : {u"O_BASELKZ"_s, u"O_USELKZ"_s})
        row.SetValue(field, GetActiveCountry(config));
    row.SetValue(u"O_FACTOR"_s, u"1"_s);
    return order;
}

// The prices of the basket hold for the user's currency and country. If the order has others, each
// price is read again for these, and so is the tax rate, which comes from the order's country.
void AddBasket(TOrder &order, OrderSide side, const TSimpleSB &basket, TVakDbs &database)
{
    TVakConfig &config = database.GetConfig();
    const bool isAsShown =
        order.GetCurrency() == config.GetCurrency() && order.GetFieldText(u"O_USELKZ"_s) == GetActiveCountry(config);
    const double tax = ReadCountry(config, order).TaxRate;
    for (int i = 0; i < basket.GetCount(); ++i) {
        const VersionedKey part(basket.GetEntryValue(i, u"MAT.M_MATNR"_s), basket.GetEntryValue(i, u"MAT.M_VER"_s));
        const QString price = isAsShown ? basket.GetEntry(i).Price : ReadCataloguePrice(database, order, part);
        order.Basket.Add(MakeItem(basket, i, side, price, tax));
    }
}

bool IsTaxRateKnown(const TOrder &order, TVakConfig &config)
{
    return ReadCountry(config, order).HasTaxRate;
}

TOrder GetOrderOf(TVakDbs &database, const TOrder &quotation)
{
    // Whoever else orders it makes the same one, and hears of it when he saves. That of a reader only he sees.
    const auto getId = [&](const QString &reader) {
        return QUuid::createUuidV5(QUuid(), quotation.GetId() + reader).toString(QUuid::WithoutBraces);
    };
    // One id contains the user's name and the other does not. Both are computed from the
    // quotation's id, so the order can be found again without a link stored anywhere. The user's
    // own one is tried first, then the common one.
    const QString ownId = getId(GetLoginUserName(false));
    TOrder order;
    if (order.LoadById(database, ownId) || order.LoadById(database, getId({})))
        return order;
    order = NewQuotation(database); // its maker is who orders, and gets the goods
    order.GetRecord().SetValue(u"O_ID"_s, database.GetVakDbsDataBase()->IsPrivate(orderTable) ? ownId : getId({}));
    // By number and time of creation, copies of the catalogue know that they belong together.
    for (const QString &field : {u"O_DISPID"_s, u"O_CTIME"_s, u"O_COMMENT"_s, u"O_BASEWKZ"_s, u"O_BASELKZ"_s,
                                 u"O_USEWKZ"_s, u"O_USELKZ"_s, u"O_FACTOR"_s})
        order.GetRecord().SetValue(field, quotation.GetFieldText(field));
    for (const AdressKind kind : {akSupplier, akBuyer, akBill, akDeliver})
        SetOrderAddress(order, kind, GetOrderAddress(quotation, kind));
    const TCurrencyRec country = ReadCountry(database.GetConfig(), order);
    for (int i = 0; i < quotation.Basket.Count(); ++i) {
        const TBasketItem &part = quotation.Basket.GetItem(i);
        // The agreed quantity is taken over, but the price is read from the catalogue again, as
        // the quoted one is what the customer pays. If the country has no rate, the tax of the
        // quotation stays: quoted with 19, ordered with 19.
        const TBasketItemCalcData agreed = part.Values(osQuote);
        TBasketItem &item = order.Basket.Add({});
        // Only the identifying fields are copied, so quantities and prices of the quotation do not
        // get into the row of the order.
        item.GetRecord() = {itemPartFields, part.GetRecord().GetValues(itemPartFields, false)};
        item.Details = part.Details;
        const QString price = ReadCataloguePrice(database, order, {part.GetMatNr(), part.GetMVer()});
        PutOnSide(item, osOrder, agreed.GetQuantity(), price,
                  country.HasTaxRate ? country.TaxRate : agreed.GetItemTax());
    }
    order.TakeOverAsOriginal(); // somebody else may store it first
    // The base for a later merge: only what the user changes from here on counts as his, and not
    // what was filled in above.
    order.Loaded = std::make_shared<TOrder>(order);
    return order;
}

// Items that are not on this side are passed over, as they have no price to miss.
QStringList GetPartsWithoutPrice(const TOrder &order, OrderSide side)
{
    QStringList parts;
    for (int i = 0; i < order.Basket.Count(); ++i) {
        const TBasketItem &item = order.Basket.GetItem(i);
        if (item.IsOn(side) && !item.HasPrice(side))
            parts << (item.GetMatNr() + u' ' + item.GetDetail(u"MAT.M_TEXTNR"_s)).trimmed();
    }
    return parts;
}

OrderState GetOrderState(const TOrder &order)
{
    const QString tab = u"\t"_s;
    OrderState state;
    TVakRecord row = order.GetRecord();
    QStringList customer;
    // The three ids leave the row and become one value, so a change of customer is merged as a
    // whole and never mixes the bill address of one with the delivery address of another.
    for (const QString &field : {u"O_UID"_s, u"O_BILLID"_s, u"O_DELIVID"_s}) {
        customer << order.GetFieldText(field);
        row.DeleteField(field);
    }
    for (const QString &field : row.Names()) {
        if (field != "T_STAMP"_L1)
            state[rowPrefix + field] = row.Value(field);
    }
    for (const QString &name : order.Details.Keys())
        state[termPrefix + name] = order.GetDetail(name);
    // Done before customer and charges are added, so these two names exist in each state, even
    // with empty values. For fields and terms, empty and missing are the same.
    state.removeIf([](const auto &value) { return value.value().isEmpty(); }); // forms write all of them
    state[customerName] = customer.join(tab);
    state[chargesName] = order.Charges.SaveToText(tab);
    const QStringList items = GetItemNames(order.Basket);
    for (int i = 0; i < order.Basket.Count(); ++i) {
        TVakRecord item = order.Basket.GetItem(i).GetRecord();
        // Position, order id and stamp can change by saving alone and would look like changes of a
        // user. Of the details just the remark and the catalogue price are compared.
        for (const QString &field : {u"OI_LFDNR"_s, u"OI_OID"_s, u"T_STAMP"_s})
            item.DeleteField(field);
        state[items[i]] = item.GetAsText() + tab + order.Basket.GetItem(i).GetDetail(TBasketItem::Remark) + tab +
                          order.Basket.GetItem(i).GetDetail(TBasketItem::CataloguePrice);
    }
    return state;
}

// Tells whether the address that is valid now should replace the one in the order. An empty one
// never does, and an order without one takes any other. Otherwise the user must have made the
// order, it must not be ordered yet unless alsoOrdered is set, and the address must differ from
// the one at loading; Loaded has to be set for that.
bool TakesOwnAddress(const TOrder &order, TVakDbs &database, AdressKind kind, bool alsoOrdered)
{
    TVakDbsDataBase &backend = *database.GetVakDbsDataBase();
    // The user's orders are private but this one is not: it belongs to the common data.
    if ((order.IsQuoted() || order.IsOrdered()) && backend.IsPrivate(orderTable) &&
        !backend.IsPrivate(orderTable, u"O_ID"_s, order.GetId()))
        return false; // the user may only read it
    const TVakBestAdress own =
        kind < akBill ? ReadDefaultAddress(database.GetConfig(), kind) : ReadOrderAddress(database, order, kind).texts;
    if (own.IsEmpty() || GetOrderAddress(order, kind).id.isEmpty())
        return !own.IsEmpty();
    return order.GetCUser() == GetLoginUserName(false) && (alsoOrdered || !order.IsOrdered()) &&
           !own.SameAddress(order.Loaded->Addresses[kind]);
}

// Names the fields that SaveQuotation would change if called with withChangedAddresses, so the
// user can be asked before. It shows the new text of each.
QStringList ListChangedAddresses(const TOrder &order, TVakDbs &database)
{
    QStringList changes;
    for (const AdressKind kind : {akSupplier, akBuyer}) {
        if (!TakesOwnAddress(order, database, kind, true))
            continue;
        const TVakBestAdress own = ReadDefaultAddress(database.GetConfig(), kind);
        for (int field = 0; field < afAdressId; ++field) {
            if (own.GetField(field) != order.Loaded->Addresses[kind].GetField(field))
                changes << GetAdressKindCaption(kind, false) + u": "_s + GetAdressFieldCaption(field, {}) + u" \""_s +
                               own.GetField(field) + u'"';
        }
    }
    return changes;
}

// The order of the steps matters: hold the customer, merge with the stored order, decide whether
// anything has changed, set addresses, date, id and number, then write. The caller's order is
// replaced only after the commit, so after an exception the form can go on with what it had, and
// call again with an answer.
void SaveQuotation(TVakDbs &database, TOrder &order, OrderSide side, const EOthersChanges::Answer &answer,
                   bool withChangedAddresses)
{
    TVakConfig &config = database.GetConfig();
    TOrder saved = order; // which stays as it is when that fails
    ReplaceTabs(saved);
    DbTransaction transaction(database);
    // Companies::Delete holds the same row before it looks for orders that name the address, so
    // one of the two waits for the other.
    HoldRows(database, u"USERTAB"_s, {u"U_ID"_s}, {saved.GetUserId()}); // from now on nobody deletes his addresses
    const bool isStored = !saved.GetId().isEmpty() && MergeOthersChanges(database, saved, answer);
    // Compared after the merge, when Loaded is what others have saved: taking over their changes
    // alone does not count as a change of this user. An order that is not on this side yet counts
    // as changed.
    const bool isChanged = !saved.IsOn(side) || GetOrderState(saved) != GetOrderState(*saved.Loaded);
    const BulkWriting asOldAsItIs(database, !isChanged); // who only looks at it has not saved it later than others
    Companies companies(database);
    const bool hasCustomer = !saved.GetUserId().isEmpty(); // else the dealer orders for himself
    // Remembered before the loop below replaces it, because bill and delivery may name the same
    // address and have to follow.
    const QString formerId = saved.GetDealerAddress();
    for (const AdressKind kind : {akSupplier, akBuyer}) { // only now: somebody else may have ordered it
        if (TakesOwnAddress(saved, database, kind, withChangedAddresses))
            SetOrderAddress(saved, kind, companies.FindOrAdd(ReadDefaultAddress(config, kind)));
    }
    for (const AdressKind kind : {akBill, akDeliver}) {
        const QString id = GetOrderAddress(saved, kind).id;
        // Suppose the dealer's address changes from 1 to 2. On an order, a bill address 1 becomes
        // 2 as well, while a delivery to the customer's address 7 stays. Without a customer both
        // are the dealer's in any case.
        if (side == osOrder && (!hasCustomer || (!id.isEmpty() && id == formerId)))
            SetOrderAddress(saved, kind, GetOrderAddress(saved, akBuyer));
    }
    TVakRecord &row = saved.GetRecord();
    if (isChanged) { // each version has its own date
        row.SetDateTimeValue(side == osOrder ? u"O_OFTIME"_s : u"O_QFTIME"_s, Now());
        row.SetValue(side == osOrder ? u"O_OFUSER"_s : u"O_QFUSER"_s, GetLoginUserName(false));
    }
    // The id comes before the number, since NextNumber needs it for an empty table and for the
    // suffix of private orders.
    if (saved.GetId().isEmpty())
        row.SetValue(u"O_ID"_s, Companies::NewId());
    const bool isNumbered = !saved.GetDispId().isEmpty();
    if (!isNumbered)
        row.SetValue(u"O_DISPID"_s, NextNumber(database, row.Value(u"O_ID"_s)));
    if (isStored)
        saved.Update(database, nullptr);
    else
        saved.Insert(database, nullptr);
    transaction.Commit();
    order = saved;
    // While there is none that could be held, two can become the first.
    while (!isNumbered && IsNumberTaken(database, order.GetRecord())) {
        // The order is already committed under the doubtful number, so the new one gets a
        // transaction of its own. The loop then looks again, as the other user may have corrected
        // to the same number.
        DbTransaction correction(database);
        order.GetRecord().SetValue(u"O_DISPID"_s, NextNumber(database, order.GetId()));
        order.Update(database, nullptr);
        correction.Commit();
    }
    // Also renews Loaded, which the next save takes as its base. Loading replaces the items, so
    // their names are translated after it.
    order.LoadById(database, order.GetId()); // as others read it, to compare with theirs
    order.Basket.TranslateNames(database);
}

void DeleteQuotation(TVakDbs &database, const TOrder &seen)
{
    DbTransaction transaction(database);
    // Held first, so the order cannot change between the comparison and the deletion.
    HoldRows(database, orderTable, {u"O_ID"_s}, {seen.GetId()});
    TOrder order;
    // If it is gone already, there is nothing to do and no error. The states are compared without
    // stamps, so only a change in content stops the deletion.
    if (order.LoadById(database, seen.GetId())) {
        if (GetOrderState(order) != GetOrderState(seen))
            throw CVException(
                TranslateText(u"!!Inzwischen hat jemand anders \"%1\" geändert oder gelöscht. Bitte prüfen "
                              "Sie, ob es noch gelöscht werden soll."_s)
                    .arg(seen.GetDispId()));
        order.Delete(database);
    }
    transaction.Commit();
}

// Writes the file once at the end, so cancelling leaves a former file untouched. Orders that
// cannot be loaded or give no row are left out, and the progress counts the lines collected so
// far. The time of the order is added as the last cell.
void ExportQuotations(TVakDbs &database, const QStringList &ids, const QString &fileName, RunReport &report)
{
    report.Step({}, ids.size());
    QStringList lines;
    for (const QString &id : ids) {
        TOrder order;
        QStringList cells;
        if (order.LoadById(database, id) && order.WriteExportRow(database, cells))
            lines << CsvLine(cells << order.GetFieldText(u"O_OFTIME"_s));
        report.Position(lines.size());
        if (report.Cancelled())
            return;
    }
    // The lines are separated by carriage return and line feed, with none after the last. The byte
    // order mark lets spreadsheet programs recognise UTF-8.
    SaveTextToFile(fileName, lines.join("\r\n"_L1), ekUtf8Bom);
}
