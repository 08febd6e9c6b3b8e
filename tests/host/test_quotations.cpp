/*
 * Tests quotations, orders, baskets and customers through their classes, without the windows of
 * the program. The catalogue tests work on a SampleCatalogue, two of them on a MySQL server, where
 * a second session holds locks. Often a second copy, made from the same stored state, plays a
 * colleague: one side saves, then the other, and the test looks at what is merged, what is refused
 * with EOthersChanges and what stays. Results are mostly read back from the store or as they would
 * be printed, since the saved object itself could hide a value that was never written.
 */
#include "host/orders/basket.h"
#include "host/orders/quotation.h"

#include "base/file_system.h"
#include "catalogprint/orders/order_data.h"
#include "config/order_settings.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/jdbc.h"
#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"
#include "support/java_test.h"
#include "support/read_only_folder.h"
#include "support/scripted_user.h"

namespace
{
// Somebody else on the same server, who saves only after a while.
class Colleague
{
public:
    // Connects to the database named in the configuration of the catalogue, so both sides use the
    // same tables through connections of their own.
    explicit Colleague(TestCatalogue &catalogue)
        : m_session(u"jdbc:mariadb://127.0.0.1:%1/%2"_s.arg(MariaServer::Get().Port())
                        .arg(catalogue.config.Read(Settings::mySqlDatabase)),
                    MariaServer::user, MariaServer::password)
    {
    }
    // Runs the statements inside a transaction and returns while it is still open. The caller then
    // meets rows that are locked and changes that it cannot see yet.
    void Writes(const QStringList &statements)
    {
        m_session.EnterLevel(1);
        for (const QString &sql : statements)
            m_session.Execute(sql);
        // The timer fires only while events are processed, so the code under test has to let them
        // run while it waits, or the lock would stay. The lambda holds this object, which must
        // therefore live until then.
        QTimer::singleShot(100, qApp, [this] { m_session.LeaveLevel(1, true); });
    }

private:
    // Declared before the session, hence constructed earlier and destroyed later: it is in place
    // while the session connects and while it closes.
    const ExpectedJavaErrors m_expected;
    TJDBCConnection m_session;
};
} // namespace

TEST(Quotations, KeepTheChangesOfTwoClerks)
{
    SampleCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    TOrder order = NewQuotation(database);
    SetOrderAddress(order, akBill, *Companies(database).Find(u"K2"_s));
    for (const QString &part : {u"1010500"_s, u"1030500"_s, u"9010100"_s}) {
        TBasketItem item;
        item.GetRecord().SetValue(u"OI_MATNR"_s, part);
        item.GetRecord().SetBooleanValue(u"OI_ISQUOTE"_s, true);
        order.Basket.Add(item);
    }
    SaveQuotation(database, order, osQuote);
    EXPECT_EQ(order.GetDispId(), u"1"_s);

    // Both copies are loaded before either is saved. This common state is what tells later which
    // side has changed a field.
    TOrder mine, theirs;
    for (TOrder *copy : {&mine, &theirs})
        ASSERT_TRUE(copy->LoadById(database, order.GetId()));
    theirs.Charges.AddCharge(u"Fracht"_s, 19, 10);
    theirs.GetRecord().SetValue(u"O_COMMENT"_s, u"neu"_s);
    // The tab in the remark is deliberate: it is read back as a blank. The remark has to be set
    // before the deletion below, which moves this item from index 1 to 0.
    theirs.Basket.GetItem(1).Details.SetValue(TBasketItem::Remark, u"sehr\teilig"_s);
    theirs.Basket.Delete(0);
    SaveQuotation(database, theirs, osQuote);
    mine.Details.SetValue(u"NamedPlace"_s, u"Lindau"_s);
    // This copy still has three items, so 9010100 is at index 2. In the merged quotation it is at
    // index 1, because the other clerk has deleted the first one.
    mine.Basket.GetItem(2).Values(osQuote).SetQuantity(7);
    SaveQuotation(database, mine, osQuote);
    TOrder kept;
    kept.LoadById(database, order.GetId());
    // Different fields do not collide: the charge, the comment and the deletion of one side stand
    // beside the place and the quantity of the other.
    EXPECT_EQ(kept.Charges.Count(), 1);
    EXPECT_EQ(kept.GetFieldText(u"O_COMMENT"_s) + kept.GetDetail(u"NamedPlace"_s), u"neuLindau"_s);
    ASSERT_EQ(kept.Basket.Count(), 2);
    EXPECT_EQ(kept.Basket.GetItem(0).GetDetail(TBasketItem::Remark), u"sehr eilig"_s);
    EXPECT_EQ(kept.Basket.GetItem(1).GetMatNr(), u"9010100"_s);
    EXPECT_EQ(kept.Basket.GetItem(1).Values(osQuote).GetQuantity(), 7);

    // Now both change the same field. Whoever saves second gets the exception, whose lines name
    // the value that the other one stored.
    theirs.GetRecord().SetValue(u"O_COMMENT"_s, u"von ihnen"_s);
    SaveQuotation(database, theirs, osQuote);
    mine.GetRecord().SetValue(u"O_COMMENT"_s, u"von mir"_s);
    // The answer says whose value wins and repeats the lines that were shown. If nothing is thrown
    // the lines stay empty, and the comparison below fails.
    EOthersChanges::Answer answer{.keepMine = true};
    try {
        SaveQuotation(database, mine, osQuote);
    } catch (const EOthersChanges &e) {
        answer.lines = e.Lines;
    }
    EXPECT_EQ(answer.lines, QStringList(u"Kommentar \"von ihnen\""_s));
    SaveQuotation(database, mine, osQuote, answer);
    kept.LoadById(database, order.GetId());
    EXPECT_EQ(kept.GetFieldText(u"O_COMMENT"_s), u"von mir"_s);

    // The order was billed to K2 with the address that K2 still has, so it needs none of its own.
    // After the move the two differ, and it does.
    EXPECT_FALSE(TakesOwnAddress(kept, database, akBill));
    Companies companies(database);
    CompanyAddress moved = *companies.Find(u"K2"_s);
    moved.texts.SetField(afStreet, u"Sonnenberg 2"_s);
    companies.Save(moved);
    EXPECT_TRUE(TakesOwnAddress(kept, database, akBill)) << "others may not see him";
}

TEST(Companies, KeepTheChangesOfTwoClerks)
{
    SampleCatalogue catalogue;
    // Both objects exist before the first save, so that they play two clerks at work at the same
    // time.
    Companies mine(catalogue.database), theirs(catalogue.database);
    const auto save = [](Companies &companies, AdressField field, const QString &text) {
        CompanyAddress address = *companies.Find(u"K1"_s);
        address.texts.SetField(field, text);
        companies.Save(address);
    };
    save(theirs, afPhone, u"+49 111"_s);
    save(mine, afFax, u"+49 222"_s);
    // The second save changed the fax alone and must not put back the old phone number of its own
    // copy.
    const TVakBestAdress &kept = mine.Find(u"K1"_s)->texts;
    EXPECT_EQ(kept.GetField(afPhone) + kept.GetField(afFax), u"+49 111+49 222"_s);
    // This side has never seen the fax 222 that the other one saved. Its own 333 would overwrite
    // it unnoticed, so the save is refused.
    EXPECT_THROW(save(theirs, afFax, u"+49 333"_s), EOthersChanges);
}

TEST(Quotations, LeaveNoNumberToOthersWhenTheyAreDeleted)
{
    SampleCatalogue catalogue;
    // Saves a quotation and deletes it at once. The store is as empty before the second call as
    // before the first, and still the number 1 is not given again.
    const auto save = [&] {
        TOrder order = NewQuotation(catalogue.database);
        SaveQuotation(catalogue.database, order, osQuote);
        const QString number = order.GetDispId();
        order.Delete(catalogue.database);
        return number;
    };
    EXPECT_EQ(save(), u"1"_s);
    EXPECT_EQ(save(), u"2"_s);
}

TEST(Quotations, HaveNumbersOfTheirOwnOnAServer)
{
    SampleCatalogue catalogue(u"MySQLNative"_s);
    Colleague colleague(catalogue);
    TOrder first = NewQuotation(catalogue.database);
    SaveQuotation(catalogue.database, first, osQuote);
    // Setting o_id to itself changes nothing but locks the rows, and the number 2 is inserted
    // without being visible yet. The save below has to wait for the end of this transaction and
    // then take 3; reading at once it would find only the 1 and take 2 as well.
    colleague.Writes({u"update ordertab set o_id = o_id"_s, // as the program does
                      u"insert into ordertab (o_id, o_dispid) values ('other', '2')"_s});
    TOrder order = NewQuotation(catalogue.database);
    SaveQuotation(catalogue.database, order, osQuote);
    EXPECT_EQ(order.GetDispId(), u"3"_s);
}

TEST(Baskets, TakeWhatTwoWindowsOrderAtOnce)
{
    SampleCatalogue catalogue(u"MySQLNative"_s);
    Colleague colleague(catalogue);
    Basket basket(catalogue.database);
    // The name goes into SQL text, where MySQL reads a backslash as an escape character. Doubled,
    // it arrives as one.
    const QString user = GetOrderUser(catalogue.config).replace(u'\\', u"\\\\"_s);
    // Puts two pieces of the same part into the basket and returns the index of their entry.
    const auto order = [&] {
        TVakRecords parts;
        parts.Add({{u"M_MATNR"_s, u"9010200"_s}, {u"K_MENGE"_s, u"2"_s}});
        return basket.Add(parts).entry;
    };
    // The other window takes row 1 of the same user but has not finished. The addition has to wait
    // and then become the second entry, index 1.
    colleague.Writes(
        {u"insert into bestell (b_user, b_satzid, b_lfdnr, b_quantity) values ('%1', '1', '1', '1')"_s.arg(user)});
    EXPECT_EQ(order(), 1);
    // The quantity 5 is still uncommitted when two more are ordered. The sum must be 5 + 2 = 7;
    // counting from the 2 known before would give 4 and lose the other change.
    colleague.Writes({u"update bestell set b_quantity = '5' where b_lfdnr = '2'"_s});
    EXPECT_EQ(order(), 1);
    EXPECT_EQ(basket.GetContents().GetEntry(1).Quantity, u"7"_s);
}

TEST(Quotations, NameCustomersThatStay)
{
    SampleCatalogue catalogue;
    Companies companies(catalogue.database);
    const size_t count = companies.GetAddresses().size();
    TVakBestAdress texts;
    texts.SetField(afName, u"Weingut Rössler"_s);
    texts.SetField(afKndID, u"4711"_s);
    // Without ids a new customer is created, and Save returns the id given to him. The same texts
    // then lead FindOrAdd to him and not to a second entry.
    const QString customer = companies.Save({.company = {}, .id = {}, .texts = texts});
    EXPECT_EQ(companies.FindOrAdd(texts).id, customer);
    EXPECT_TRUE(Companies::IsCustomer(companies.FindOrAdd(texts))) << "who is both";
    texts.SetField(afName, u"Rössler GmbH"_s);
    // Company and id are equal for the address that stands for the company itself, so a new name
    // here renames the company.
    companies.Save({.company = customer, .id = customer, .texts = texts});
    EXPECT_EQ(companies.Find(customer)->companyName, u"Rössler GmbH"_s);
    companies.Delete(customer);
    // The customer is gone, so the texts are added as a new address, and one added in this way
    // does not count as a customer.
    const CompanyAddress first = companies.FindOrAdd(texts);
    EXPECT_FALSE(Companies::IsCustomer(first));
    companies.Delete(first.id);
    // After a deletion the same texts get the same id again, so the id must not depend on chance
    // or on a running count.
    EXPECT_EQ(companies.FindOrAdd(texts).id, first.id) << "as for others who add it in a copy";
    TVakBestAdress person;
    person.SetField(afName2, u"Petra Sommer"_s);
    person.SetField(afCity, u"Lindau"_s);
    EXPECT_EQ(GetAddressLine(person), u"Petra Sommer, Lindau"_s);
    // The copy keeps the company but loses its id, so Save adds a further address to that company
    // instead of changing the first one.
    CompanyAddress second = first;
    second.id.clear();
    second.texts.SetField(afCity, u"Meersburg"_s);
    second.texts.SetField(afKndID, u"4712"_s);
    second.id = companies.Save(second);
    // The two are first and second; the customer created at the start has been deleted.
    EXPECT_EQ(companies.GetAddresses().size(), count + 2);
    EXPECT_TRUE(Companies::IsCustomer(*companies.Find(second.id))) << "such as a store of the dealer";
    EXPECT_EQ(companies.Find(first.id)->texts.GetField(afKndID), u"4712"_s) << "the number is that of the company";

    TOrder order = NewQuotation(catalogue.database);
    SetOrderAddress(order, akBill, second);
    SaveQuotation(catalogue.database, order, osQuote);
    // Made after the quotation is saved. The address that it is billed to cannot be deleted, while
    // the other one of the same company can, without taking the second with it.
    Companies later(catalogue.database); // with the dealer and his supplier
    EXPECT_THROW(later.Delete(second.id), CVException);
    later.Delete(first.id);
    EXPECT_FALSE(later.Find(first.id));
    EXPECT_TRUE(later.Find(second.id));
}

TEST(Quotations, KeepTheCustomerWhomAColleagueDeletesMeanwhile)
{
    SampleCatalogue catalogue;
    Companies colleague(catalogue.database);
    CompanyAddress first = *colleague.Find(u"K1"_s);
    const CompanyAddress second = *colleague.Find(u"K1-2"_s);
    // Both addresses are taken over before the colleague deletes one, so the order refers to
    // something that is gone when it is saved.
    TOrder order = NewQuotation(catalogue.database);
    SetOrderAddress(order, akBill, second);
    SetOrderAddress(order, akDeliver, first);
    colleague.Delete(second.id);
    SaveQuotation(catalogue.database, order, osQuote);
    EXPECT_FALSE(Companies(catalogue.database).Find(second.id)) << "nobody is put back";
    // Loads the order from the store for each field, so it shows what a later printout would
    // contain.
    const auto print = [&](const QString &name) {
        TVakOrderData printed;
        printed.Load(order.GetId(), catalogue.config, catalogue.database);
        QString field;
        return printed.GetValue(0, 0, name, catalogue.config, field);
    };
    // The address no longer exists, so these texts can come only from what was saved with the
    // order.
    EXPECT_EQ(print(u"Bill.City"_s) + print(u"Bill.Company"_s),
              second.texts.GetField(afCity) + second.texts.GetField(afName));
    // Removes the record of the company too. The export then has to take number and names, its
    // fields 2 to 4, from the order as well.
    catalogue.database.DeleteRecords(u"USERTAB"_s, {u"U_ID"_s}, {second.company});
    QStringList exported;
    order.WriteExportRow(catalogue.database, exported);
    EXPECT_EQ(exported.mid(2, 3), QStringList({second.texts.GetField(afKndID), second.texts.GetField(afName),
                                               second.texts.GetField(afName2)}));
}

// He may only read the catalogue, and write it one day.
TEST(Companies, HaveAddressesThatOnlyAReaderSees)
{
    SampleCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    TVakConfig &config = catalogue.config;
    // The connection is closed before the folder is protected and opened again afterwards, so that
    // the database is opened as one that cannot be written.
    database.SetConnected(false);
    TVakConfigExe colleagueConfig;
    TVakDbsExe colleague;
    // The colleague reads the same main configuration with objects of his own, which makes him
    // another user of the same catalogue.
    colleagueConfig.SetMainConfigFile(config.GetMainConfigFile(), true);
    colleague.SetConfig(&colleagueConfig);
    // Personal settings go to the user's own file, because the main one is about to become
    // unwritable.
    config.SetFileForKey(u"USER"_s, config.MakeUserCfg(config.GetMainConfigFile()), true);
    DeleteDirectory(config.GetCatalogUserDirectory(), true); // that of another test
    // An optional, so that the protection can be lifted in the middle of the test; in_place
    // constructs the object where it stays.
    std::optional<ReadOnlyFolder> protection(std::in_place, catalogue.folder.Native());
    if (!*protection)
        GTEST_SKIP() << "mounting is not allowed here";
    database.SetConnected(true);
    ScriptedUser user;
    user.Expect(u"Nur Sie sehen es"_s);
    CompanyAddress site = *Companies(database).Find(u"K1"_s);
    // Without an id this becomes a new address of the same customer, K1.
    site.id.clear();
    // Changes one field of the current address and reads the saved one back into site, so that the
    // next call continues with the same id. If Save throws, site stays as it was.
    const auto save = [&](AdressField field, const QString &text) {
        CompanyAddress address = site;
        address.texts.SetField(field, text);
        Companies companies(database);
        site = *companies.Find(companies.Save(address));
    };
    save(afCity, u"Baustele"_s);
    save(afCity, u"Baustelle"_s);
    EXPECT_EQ(site.company, u"K1"_s);
    // The number belongs to the customer, whose record lies in the catalogue that cannot be
    // written, and not to this private address.
    EXPECT_THROW(save(afKndID, u"4711"_s), CVException) << "that is the customer's";
    database.SetConnected(false);
    protection.reset();

    database.SetConnected(true);
    // The catalogue can be written now, yet the address must stay a private one: the colleague
    // below does not find it.
    save(afCity, u"Baustelle 2"_s);
    TOrder order = NewQuotation(database);
    SetOrderAddress(order, akBill, site);
    database.SetConnected(false);

    colleague.SetConnected(true);
    Companies companies(colleague);
    EXPECT_FALSE(companies.Find(site.id));
    // Deletes both addresses of the customer, after which nothing is left that the private one
    // could belong to.
    companies.Delete(u"K1"_s);
    companies.Delete(u"K1-2"_s);
    colleague.SetConnected(false);

    database.SetConnected(true);
    EXPECT_FALSE(Companies(database).Find(site.id)) << "it goes with the customer";
    // The address has gone, but the order keeps the texts that it took over, the customer number
    // among them.
    EXPECT_EQ(ReadOrderAddress(database, order, akBill).texts.GetField(afKndID), site.texts.GetField(afKndID));
}

TEST(Quotations, SayWhichPartsHaveNoPriceAndWhereTheGoodsGo)
{
    SampleCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    Basket basket(database);
    TVakRecords parts;
    for (const QString &number : {u"3010100"_s, u"3010300"_s}) // on request, and 142 euros
        parts.Add({{u"M_MATNR"_s, number}});
    basket.Add(parts);
    TOrder order = NewQuotation(database);
    // Added on the side of the order, so prices and missing prices are asked for with osOrder
    // below.
    AddBasket(order, osOrder, basket.GetContents(), database);
    SetOrderAddress(order, akBill, *Companies(database).Find(u"K2"_s));
    SetOrderAddress(order, akDeliver, *Companies(database).Find(u"K2"_s));
    SaveQuotation(database, order, osOrder);

    // Kind has to be set before Load, as the printout is that of an order. Loading anew for each
    // value means that a change shows only after Update has written it.
    const auto print = [&](int row, const QString &name) {
        TVakOrderData printed;
        printed.Kind = osOrder;
        printed.Load(order.GetId(), catalogue.config, database);
        QString field;
        return printed.GetValue(row, 0, name, catalogue.config, field);
    };
    EXPECT_EQ(GetPartsWithoutPrice(order, osOrder).size(), 1);
    // A price on request is printed as an empty text and not as 0, which would say that the part
    // is free.
    EXPECT_EQ(print(0, u"POS.ORDERITEM.OI_OPRICE"_s), QString());
    EXPECT_TRUE(print(1, u"POS.ORDERITEM.OI_OPRICE"_s).startsWith(u"142"_s));
    // Customer and delivery are both K2, so the flag alone decides: his name is printed for a
    // direct delivery, and that of another address without it. Comparing with isDirect checks both
    // directions.
    for (const bool isDirect : {false, true}) {
        order.GetRecord().SetBooleanValue(u"O_DIRECT"_s, isDirect);
        order.Update(database, nullptr);
        EXPECT_EQ(print(0, u"Deliver.Name"_s), order.Addresses[GetDeliveryKind(order, osOrder)].GetField(afName));
        EXPECT_EQ(print(0, u"Deliver.Name"_s) == u"Hofgut Sonnenberg"_s, isDirect);
    }
    // Item 0 had no price so far. A price of 0 is something else, and the state has to differ, or
    // the change would not count as one to be saved.
    const OrderState state = GetOrderState(order);
    order.Basket.GetItem(0).Details.SetValue(TBasketItem::CataloguePrice, u"0"_s);
    EXPECT_NE(GetOrderState(order), state) << "it is free now, which is saved";
}

TEST(Quotations, NameTheirMakerAsHeIsNowUntilTheyAreOrdered)
{
    SampleCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    TOrder order = NewQuotation(database);
    const QString maker = order.GetCUser();
    const QString date = u"20200101T000000"_s;
    // Saves the order after a change of the dealer's street in the settings and returns the street
    // that the order's dealer address then has. The result equals the street passed in only if the
    // order took the new address. A stored order is first given a maker, an old date and an old
    // stamp, and is loaded again so that the copy in memory agrees.
    const auto save = [&](const QString &madeBy, OrderSide side, const QString &street) {
        if (order.IsQuoted() || order.IsOrdered()) {
            // Lives until the end of the block and so covers the update, which sets T_STAMP
            // itself.
            const BulkWriting withStamp(database, true);
            database.UpdateRecord(u"ORDERTAB"_s, {u"O_ID"_s}, {order.GetId()},
                                  {{u"O_CUSER"_s, madeBy}, {u"O_QFTIME"_s, date}, {u"T_STAMP"_s, u"1"_s}}, nullptr);
            order.LoadById(database, order.GetId());
        }
        TVakBestAdress address = ReadDefaultAddress(catalogue.config, akBuyer);
        address.SetField(afStreet, street);
        WriteDefaultAddress(address, catalogue.config, akBuyer);
        SaveQuotation(database, order, side);
        return Companies(database).Find(order.GetDealerAddress())->texts.GetField(afStreet);
    };
    // The failed save must not spoil the order: without the field, the same object is saved
    // successfully next.
    order.GetRecord().SetValue(u"NO_FIELD"_s, u"x"_s); // which is refused
    EXPECT_ANY_THROW(save(maker, osQuote, u"Am See 0"_s));
    order.GetRecord().DeleteField(u"NO_FIELD"_s);
    EXPECT_EQ(save(maker, osQuote, u"Am See 1"_s), u"Am See 1"_s);
    // The quotation is somebody else's, so whoever edits it does not become its sender, and the
    // street stays the first one.
    EXPECT_EQ(save(u"colleague"_s, osQuote, u"Am See 2"_s), u"Am See 1"_s);
    // For his own quotation the maker's address follows the settings, though the date of the offer
    // stays.
    EXPECT_EQ(save(maker, osQuote, u"Am See 3"_s), u"Am See 3"_s);
    EXPECT_EQ(order.GetFieldText(u"O_QFTIME"_s), date) << "what it offers is the same";
    EXPECT_EQ(order.GetFieldText(u"T_STAMP"_s), u"1"_s) << "a copy with changes counts as newer";
    order.GetRecord().SetValue(u"O_CUSER"_s, u"colleague"_s);
    order = GetOrderOf(database, order);
    EXPECT_EQ(save(maker, osOrder, u"Am See 4"_s), u"Am See 4"_s) << "who orders gets the goods";
    EXPECT_EQ(order.GetBillId(), order.GetDealerAddress()) << "without a customer he orders for himself";
    // Once ordered, the address is fixed: the settings say 5, the order still 4, and the list
    // below names the difference.
    EXPECT_EQ(save(maker, osOrder, u"Am See 5"_s), u"Am See 4"_s);
    EXPECT_EQ(ListChangedAddresses(order, database), QStringList(u"Absender: Straße / Postfach \"Am See 5\""_s));
    // Changes the stored order behind the back of the copy in memory, which still has the old
    // comment.
    database.UpdateRecord(u"ORDERTAB"_s, {u"O_ID"_s}, {order.GetId()}, {{u"O_COMMENT"_s, u"a colleague's"_s}}, nullptr);
    TOrder corrected;
    corrected.LoadById(database, order.GetId());
    // With true as the last argument the changed address is taken over after all. The comment and
    // the stamp must still be those in the store, not those of the older copy.
    SaveQuotation(database, order, osOrder, {}, true);
    for (const QString &field : {u"O_COMMENT"_s, u"T_STAMP"_s})
        EXPECT_EQ(order.GetFieldText(field), corrected.GetFieldText(field));
    EXPECT_TRUE(ListChangedAddresses(order, database).isEmpty());
    EXPECT_EQ(Companies(database).Find(order.GetBillId())->texts.GetField(afStreet), u"Am See 5"_s);
    // The settings now say 6 and the order 5, yet nothing is listed, because the order is marked
    // as made by a colleague.
    save(u"colleague"_s, osOrder, u"Am See 6"_s);
    EXPECT_TRUE(ListChangedAddresses(order, database).isEmpty()) << "only who orders knows what has gone out";
}

TEST(Quotations, StayAsTheCustomerHasThemWhenTheyAreOrdered)
{
    SampleCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    TVakRecords parts;
    parts.Add({{u"M_MATNR"_s, u"1020300"_s}}); // 7.60 euros
    Basket(database).Add(parts);
    TOrder quotation = NewQuotation(database);
    AddBasket(quotation, osQuote, Basket(database).GetContents(), database);
    // A handle on the values of the item and not a copy: the quantity set through it reaches the
    // order below.
    TBasketItemCalcData agreed = quotation.Basket.GetItem(0).Values(osQuote);
    agreed.SetQuantity(3);
    agreed.SetItemPrice(10);
    agreed.SetDiscount(5);
    agreed.SetItemTax(20); // of his country
    quotation.Details.SetValue(u"PaymentTerm"_s, u"30 Tage"_s);
    // A date long past, so that a creation time set anew for the order would be noticed.
    quotation.GetRecord().SetValue(u"O_CTIME"_s, u"20200101T000000"_s);
    SetOrderAddress(quotation, akBill, *Companies(database).Find(u"K1"_s));
    SaveQuotation(database, quotation, osQuote);

    TOrder order = GetOrderOf(database, quotation);
    // Copied before the order is saved, so the colleague holds a second order from the same
    // quotation.
    TOrder colleague = order;
    // The agreed quantity is kept, but price and discount are not: 3 x 7.60 = 22.80. The tax is
    // likewise 19 and not the 20 agreed, and the payment term is empty.
    EXPECT_EQ(order.NetTotal(osOrder), 22.8);
    EXPECT_EQ(order.Basket.GetItem(0).Values(osOrder).GetItemTax(), 19);
    EXPECT_EQ(order.GetDetail(u"PaymentTerm"_s), QString());
    EXPECT_EQ(order.GetBillId(), u"K1"_s);
    EXPECT_EQ(order.GetFieldText(u"O_CTIME"_s), quotation.GetFieldText(u"O_CTIME"_s))
        << "else readers who give it to others find it under another number";
    order.Details.SetValue(u"PaymentTerm"_s, u"sofort"_s);
    order.GetRecord().SetValue(u"O_COMMENT"_s, u"eilt"_s);
    order.Basket.GetItem(0).Details.SetValue(TBasketItem::Remark, u"netto"_s);
    SetOrderAddress(order, akBill, *Companies(database).Find(u"K2"_s));
    SaveQuotation(database, order, osOrder);
    // Another name in this field must not change who is said to have ordered; the message below is
    // compared with the name in GetCUser.
    database.UpdateRecord(u"ORDERTAB"_s, {u"O_ID"_s}, {order.GetId()}, {{u"O_OFUSER"_s, u"who corrected it"_s}},
                          nullptr);
    order.LoadById(database, order.GetId());
    EXPECT_EQ(order.GetDispId(), quotation.GetDispId());
    QStringList exported;
    order.WriteExportRow(database, exported);
    EXPECT_EQ(exported.mid(0, 2), QStringList({order.GetDispId(), u""_s})) << "it has no date as a quotation";
    TOrder kept;
    kept.LoadById(database, quotation.GetId());
    // Customer, comment and remark were changed on the order only, and the quotation must not show
    // any of it.
    EXPECT_EQ(GetOrderState(kept), GetOrderState(quotation));
    // For a quotation that is already ordered, GetOrderOf returns the existing order with its
    // changes instead of a fresh one.
    EXPECT_EQ(GetOrderState(GetOrderOf(database, kept)), GetOrderState(order));

    colleague.Details.SetValue(u"NamedPlace"_s, u"Lindau"_s);
    EOthersChanges::Answer answer;
    try {
        SaveQuotation(database, colleague, osOrder);
    } catch (const EOthersChanges &e) {
        answer.lines = e.Lines;
    }
    EXPECT_EQ(answer.lines, QStringList(u"Dieses Angebot hat inzwischen %1 bestellt."_s.arg(order.GetCUser())));
    // With the shown lines confirmed, the changes go into the existing order: the term is from the
    // first clerk, the place from the second.
    SaveQuotation(database, colleague, osOrder, answer);
    EXPECT_EQ(colleague.GetDetail(u"PaymentTerm"_s) + colleague.GetDetail(u"NamedPlace"_s), u"sofortLindau"_s);
    TVakRecords entries;
    // The quotation and a single order. A second order from the same quotation would make three.
    EXPECT_EQ(database.GetRecords(entries, u"ORDERTAB"_s, {}, {}), 2);
}

TEST(Quotations, NamePartsInTheLanguageOfTheirReader)
{
    SampleCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    TVakRecords parts;
    for (const QString &number : {u"1020300"_s, u"1020400"_s})
        parts.Add({{u"M_MATNR"_s, number}});
    // Set before the parts are added, so that the basket and the quotation hold German names.
    catalogue.config.WriteString(u"USER\\DataBaseSprache"_s, u"DE"_s);
    Basket(database).Add(parts);
    TOrder order = NewQuotation(database);
    AddBasket(order, osQuote, Basket(database).GetContents(), database);
    // The name of item 0 is left as the catalogue has it and appears in English later. This one
    // differs from the catalogue, so it is kept as written.
    order.Basket.GetItem(1).Details.SetValue(u"MAT.M_TEXTNR"_s, u"Altes Teil"_s); // as it was called then
    SaveQuotation(database, order, osQuote);

    catalogue.config.WriteString(u"USER\\DataBaseSprache"_s, u"EN"_s);
    TVakOrderData printed;
    printed.Load(order.GetId(), catalogue.config, database);
    QString field;
    EXPECT_EQ(printed.GetValue(0, 0, u"POS.MAT.M_TEXTNR"_s, catalogue.config, field), u"Fuel filter"_s);
    EXPECT_EQ(printed.GetValue(1, 0, u"POS.MAT.M_TEXTNR"_s, catalogue.config, field), u"Altes Teil"_s);
}

TEST(Quotations, KeepTheirOwnCurrencyAndTax)
{
    SampleCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    TVakRecords parts;
    for (const QString &number : {u"1020300"_s, u"1020400"_s}) // the second one has no price in francs
        parts.Add({{u"M_MATNR"_s, number}});
    Basket(database).Add(parts);
    TOrder order = NewQuotation(database);
    // Currency and country have to be set before the parts are added, because AddBasket looks up
    // price and tax by them.
    order.GetRecord().SetValue(u"O_USEWKZ"_s, u"CHF"_s);
    order.GetRecord().SetValue(u"O_USELKZ"_s, u"CH"_s);
    AddBasket(order, osQuote, Basket(database).GetContents(), database);
    const TBasketItemCalcData values = std::as_const(order.Basket).GetItem(0).Values(osQuote);
    EXPECT_EQ(values.GetItemPrice(), 9.2);
    EXPECT_EQ(values.GetItemTax(), 8.1);
    EXPECT_EQ(GetPartsWithoutPrice(order, osQuote).size(), 1);
    EXPECT_TRUE(IsTaxRateKnown(order, catalogue.config));
    // The rate for CH is known to the configuration of the sample, and the one for AT is not.
    order.GetRecord().SetValue(u"O_USELKZ"_s, u"AT"_s);
    EXPECT_FALSE(IsTaxRateKnown(order, catalogue.config));
}

TEST(Quotations, ShowSmallPricesThatFitTheirSums)
{
    // At least two decimals, and more where rounding would distort: 0.0335 shown as 0.03 would not
    // fit a sum of 3.35 for a hundred pieces.
    const std::pair<double, QString> prices[] = {{7, u"7.00"_s}, {7.6, u"7.60"_s}, {0.0335, u"0.0335"_s}};
    // The decimal sign may be a comma or a point, so it is unified before the comparison.
    for (const auto &[price, text] : prices)
        EXPECT_EQ(UnitPriceText(price).replace(u',', u'.'), text);
}

TEST(Baskets, CountAPartOnceForEachPlace)
{
    SampleCatalogue catalogue;
    Basket basket(catalogue.database);
    // Orders the part from a row of an assembly, or by itself when the assembly is empty, and
    // returns the index of its entry.
    const auto order = [&](const QString &assembly, const QString &quantity) {
        TVakRecords parts;
        parts.Add({{u"K_VARI"_s, assembly},
                   {u"K_LFDNR"_s, assembly.isEmpty() ? QString() : u"00006"_s},
                   {u"M_MATNR"_s, u"9010200"_s},
                   {u"K_MENGE"_s, quantity}});
        return basket.Add(parts).entry;
    };
    EXPECT_EQ(order(u"FA-100"_s, u"2"_s), 0);
    // The same part without an assembly is an entry of its own. A quantity that is no number
    // counts as 1.
    EXPECT_EQ(order({}, u"n. B."_s), 1);
    // The same place again adds to the first entry, and a decimal comma is understood: 2 + 1,5 =
    // 3.5.
    EXPECT_EQ(order(u"FA-100"_s, u"1,5"_s), 0);
    ASSERT_EQ(basket.GetContents().GetCount(), 2);
    EXPECT_EQ(basket.GetContents().GetEntry(0).Quantity, u"3.5"_s);
    EXPECT_EQ(basket.GetContents().GetEntry(1).Quantity, u"1"_s);
    TVakRecords again;
    again.Add({{u"M_MATNR"_s, u"9010200"_s}});
    EXPECT_EQ(basket.Add(again).former, 1);
}

TEST(Baskets, ForgetTheirSubjectWithTheLastPart)
{
    SampleCatalogue catalogue;
    Basket basket(catalogue.database);
    TVakRecords parts;
    parts.Add({{u"M_MATNR"_s, u"1020300"_s}});
    parts.Add({{u"M_MATNR"_s, u"1010400"_s}});
    basket.Add(parts);
    basket.SetHeader({.type = 0, .subject = u"Frühjahr"_s});
    // Removes by index. The remaining part moves up to 0, so the same call below empties the
    // basket, and only then does the subject go.
    basket.Remove({0});
    EXPECT_EQ(basket.GetHeader().subject, u"Frühjahr"_s);
    basket.Remove({0});
    EXPECT_EQ(basket.GetHeader().subject, QString());
}

TEST(Baskets, KeepThePriceOfTheirPart)
{
    SampleCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    TVakRecords parts;
    parts.Add({{u"K_VARI"_s, u"MO-120"_s}, {u"K_LFDNR"_s, u"00001"_s}, {u"M_MATNR"_s, u"1020300"_s}});
    // A new Basket each time, so that its contents are read from the store and not from an earlier
    // object.
    Basket(database).Add(parts);
    EXPECT_EQ(Basket(database).GetContents().GetEntry(0).Price, u"7.60"_s);
    // An author puts another part into its row.
    database.UpdateRecord(u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s}, {u"MO-120"_s, {}, u"00001"_s},
                          {{u"K_MATNR"_s, u"1010400"_s}}, nullptr);
    // The catalogue row now holds 1010400, but the basket still has the price of the part that was
    // ordered.
    EXPECT_EQ(Basket(database).GetContents().GetEntry(0).Price, u"7.60"_s);
    // A row by itself, as other programs order it, has the price of what it holds.
    database.DeleteRecords(u"SBDETAIL"_s, {u"B_LFDNR"_s}, {u"1"_s});
    EXPECT_EQ(Basket(database).GetContents().GetEntry(0).Price, u"189.00"_s);
}

TEST(Baskets, SpeakTheLanguageOfTheCatalogue)
{
    SampleCatalogue catalogue;
    TVakRecords parts;
    parts.Add({{u"M_MATNR"_s, u"1020300"_s}});
    QStringList texts;
    // The part is added once, in German. The second round only reads the same basket, so its name
    // must come in the current language and not as it was when added.
    for (const QString &language : {u"DE"_s, u"EN"_s}) {
        catalogue.config.WriteString(u"USER\\DataBaseSprache"_s, language);
        Basket basket(catalogue.database);
        if (texts.isEmpty())
            basket.Add(parts);
        texts << basket.GetContents().GetEntryValue(0, u"MAT.M_TEXTNR"_s);
    }
    EXPECT_EQ(texts, QStringList({u"Kraftstofffilter"_s, u"Fuel filter"_s}));
}
