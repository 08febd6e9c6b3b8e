/*
 * Holds the description of the four order tables as data and passes it on to the configuration
 * code. Three functions append the fields of their tables to one vector, which GetOrderFields
 * builds anew for each call; the indexes and table names stand beside it as constants.
 * EnsureOrderTables and DescribeOrderTables hand over this same description, so a column added
 * here reaches both. The first works on the database, the second only extends the configuration,
 * and only if its check finds fields lacking.
 */
#include "catalogprint/orders/order_tables.h"

#include "db/customer_tables.h"
#include "db/model/database_description.h"

namespace
{
// Lengths in characters. Amounts are text columns too, so amountLength limits the written number
// and not its value.
constexpr int idLength = 40;
constexpr int textLength = 100;
constexpr int amountLength = 20;

TVakFieldDef TextField(const QString &table, const QString &name, const QString &caption, int length = textLength)
{
    return {table, name, length, ltUserDefined, dtString, false, caption};
}

// O_ID and OI_OID are both made here and so have the same length; a key that is longer in one
// table than in another could not be matched.
TVakFieldDef IdField(const QString &table, const QString &name, const QString &caption)
{
    return TextField(table, name, caption, idLength);
}

// For columns without a length of their own, which is why it is 0. Only a boolean gets ltBool:
// O_DIRECT becomes {0, ltBool, dtBoolean}, while O_DETAILS becomes {0, ltUserDefined, dtBlob}.
TVakFieldDef OtherField(const QString &table, const QString &name, DbFieldType type, const QString &caption)
{
    return {table, name, 0, type == dtBoolean ? ltBool : ltUserDefined, type, false, caption};
}

void AddOrderFields(std::vector<TVakFieldDef> &fields)
{
    const QString table = u"ORDERTAB"_s;
    // Both lambdas hold references to the local table name and to the caller's vector, so they
    // must not outlive this function.
    const auto text = [&](const QString &name, const QString &caption) {
        fields.push_back(TextField(table, name, caption));
    };
    const auto id = [&](const QString &name, const QString &caption) {
        fields.push_back(IdField(table, name, caption));
    };
    id(u"O_ID"_s, u"!!Schlüssel"_s);
    id(u"O_DISPID"_s, u"!!Angebotsnummer"_s);
    text(u"O_COMMENT"_s, u"!!Kommentar"_s);
    text(u"O_CTIME"_s, u"!!Erstellungsdatum"_s);
    text(u"O_CUSER"_s, u"!!Ersteller"_s);
    text(u"O_QFTIME"_s, u"!!Erstellungsdatum Angebot"_s);
    text(u"O_QFUSER"_s, u"!!Ersteller Angebot"_s);
    text(u"O_OFTIME"_s, u"!!Erstellungsdatum Bestellung"_s);
    text(u"O_OFUSER"_s, u"!!Ersteller Bestellung"_s);
    fields.push_back(OtherField(table, u"O_DIRECT"_s, dtBoolean, u"!!Direktbestellung"_s));
    id(u"O_UID"_s, u"!!Benutzer"_s);
    id(u"O_DEALERID"_s, u"!!Händler"_s);
    id(u"O_DEALADR"_s, u"!!Adresse des Händlers"_s);
    id(u"O_SUPPLID"_s, u"!!Lieferant"_s);
    id(u"O_SUPPLADR"_s, u"!!Adresse des Lieferanten"_s);
    id(u"O_BILLID"_s, u"!!Rechnungsadresse"_s);
    id(u"O_DELIVID"_s, u"!!Lieferadresse"_s);
    id(u"O_BASEWKZ"_s, u"!!Basiswährung"_s);
    id(u"O_BASELKZ"_s, u"!!Basis-Länderkennzeichen"_s);
    id(u"O_USEWKZ"_s, u"!!Verwendete Währung"_s);
    id(u"O_USELKZ"_s, u"!!Verwendetes Länderkennzeichen"_s);
    // The factor is a text column like the currencies and country codes around it; whoever
    // calculates with it has to convert it first.
    id(u"O_FACTOR"_s, u"!!Umrechnungsfaktor"_s);
    fields.push_back(OtherField(table, u"O_DETAILS"_s, dtBlob, u"!!sonstige Bestellfelder"_s));
    fields.push_back(OtherField(table, u"O_ADDITION"_s, dtBlob, u"!!Zusatzkosten"_s));
    fields.push_back(OtherField(table, u"O_ADRDATA"_s, dtBlob, u"!!Adressen"_s));
}

void AddItemFields(std::vector<TVakFieldDef> &fields)
{
    const QString table = u"ORDERITEM"_s;
    fields.push_back(IdField(table, u"OI_OID"_s, u"!!Schlüssel"_s));
    // Kept as text, where "10" compares as less than "2". Numerical order needs a conversion by
    // the reader.
    fields.push_back(TextField(table, u"OI_LFDNR"_s, u"!!Bestellpositionsnummer"_s, 10));
    // These five carry a field kind of their own, such as ltMatNr or ltVersion, and are written
    // out because TextField always sets ltUserDefined.
    fields.push_back({table, u"OI_KVARI"_s, 20, ltMatNr, dtString, false, u"!!Baugruppe"_s});
    fields.push_back({table, u"OI_KVER"_s, 5, ltVersion, dtString, false, u"!!Baugruppe Version"_s});
    fields.push_back({table, u"OI_KLFDNR"_s, 5, ltLfdnr, dtString, false, u"!!Position"_s});
    fields.push_back({table, u"OI_MATNR"_s, 20, ltMatNr, dtString, false, u"!!Teilenummer"_s});
    fields.push_back({table, u"OI_MVER"_s, 5, ltVersion, dtString, false, u"!!Version"_s});
    fields.push_back(TextField(table, u"OI_TYPE"_s, u"!!Typ"_s, 20));
    fields.push_back(OtherField(table, u"OI_ISQUOTE"_s, dtBoolean, u"!!Angebot"_s));
    fields.push_back(OtherField(table, u"OI_ISORDER"_s, dtBoolean, u"!!Bestellung"_s));
    // Only the ends of the names. The loop below puts the prefix of each side before them.
    const std::pair<QString, QString> amounts[] = {{u"ITEMPRICE"_s, u"!!Einzelpreis"_s}, {u"QUANT"_s, u"!!Menge"_s},
                                                   {u"QUANTU"_s, u"!!Mengeneinheit"_s},  {u"DISCOUNT"_s, u"!!Rabatt"_s},
                                                   {u"LIMIT"_s, u"!!Grenzpreis"_s},      {u"PRICE"_s, u"!!Preis"_s},
                                                   {u"ITEMTAX"_s, u"!!Steuer"_s}};
    // Each amount exists once for the quotation and once for the order: "OI_Q" + "PRICE" gives
    // OI_QPRICE, "OI_O" + "PRICE" gives OI_OPRICE. Seven amounts on two sides make 14 columns. The
    // print layout names some of them literally, so a changed prefix or ending has to be changed
    // there too.
    for (const QString &side : {u"OI_Q"_s, u"OI_O"_s}) {
        for (const auto &[name, caption] : amounts)
            fields.push_back(TextField(table, side + name, caption, amountLength));
    }
    // These share the caption of the two ITEMPRICE columns, so only the name tells them apart.
    fields.push_back(TextField(table, u"OI_QUOIPRICE"_s, u"!!Einzelpreis"_s, amountLength));
    fields.push_back(TextField(table, u"OI_OUOIPRICE"_s, u"!!Einzelpreis"_s, amountLength));
    fields.push_back(OtherField(table, u"OI_DETAILS"_s, dtBlob, u"!!Zusatzdaten"_s));
}

void AddPeopleFields(std::vector<TVakFieldDef> &fields)
{
    // Gives every column the default text length. The keys are therefore added separately through
    // IdField.
    const auto add = [&](const QString &table, std::initializer_list<std::pair<QString, QString>> texts) {
        for (const auto &[name, caption] : texts)
            fields.push_back(TextField(table, name, caption));
    };
    fields.push_back(IdField(u"USERTAB"_s, u"U_ID"_s, u"!!Schlüssel"_s));
    add(u"USERTAB"_s, {{u"U_NAME"_s, u"!!Name"_s},
                       {u"U_URL"_s, u"!!URL"_s},
                       {u"U_CUSTNO"_s, u"!!Kundennummer"_s},
                       {u"U_COMPANY"_s, u"!!Firma"_s}});
    fields.push_back(IdField(u"ADDRESS"_s, u"A_ID"_s, u"!!Schlüssel"_s));
    fields.push_back(IdField(u"ADDRESS"_s, u"A_UID"_s, u"!!Benutzer"_s));
    add(u"ADDRESS"_s, {{u"A_NAME"_s, u"!!Name"_s},
                       {u"A_CONTACT"_s, u"!!Kontakt / Abteilung"_s},
                       {u"A_STREET"_s, u"!!Straße / Postfach"_s},
                       {u"A_ZIPCODE"_s, u"!!PLZ"_s},
                       {u"A_CITY"_s, u"!!Ort"_s},
                       {u"A_COUNTRY"_s, u"!!Land"_s},
                       {u"A_PHONE"_s, u"!!Telefon"_s},
                       {u"A_FAX"_s, u"!!Fax"_s},
                       {u"A_EMAIL"_s, u"!!E-Mail"_s},
                       {u"A_ADRESSID"_s, u"!!Kunden-ID"_s}});
}

// The fields of one table stay together, in the order in which they are appended.
std::vector<TVakFieldDef> GetOrderFields()
{
    std::vector<TVakFieldDef> fields;
    AddOrderFields(fields);
    AddItemFields(fields);
    AddPeopleFields(fields);
    return fields;
}

// The second text may list several columns separated by commas. An item needs two, because all
// items of one order share the same OI_OID.
const TVakIndexDef indexes[] = {{u"ORDERTAB"_s, u"O_ID"_s, true},
                                {u"ORDERITEM"_s, u"OI_OID,OI_LFDNR"_s, true},
                                {u"USERTAB"_s, u"U_ID"_s, true},
                                {u"ADDRESS"_s, u"A_ID"_s, true}};

// Their rows stay where they were entered.
const TVakTableDef tables[] = {{u"ORDERTAB"_s}, {u"ORDERITEM"_s}, {u"USERTAB"_s}, {u"ADDRESS"_s}};
} // namespace

bool EnsureOrderTables(TVakConfig &config, TVakDbsBase &database)
{
    // Only gives the bare argument a name at the call.
    constexpr bool checkDatabase = true;
    return EnsureConfiguredFields(config, database, GetOrderFields(), indexes, tables, checkDatabase);
}

void DescribeOrderTables(TVakConfig &config, TVakDbsBase &database)
{
    // The messages and missing names are collected because the check asks for them, but only its
    // result counts here. When it succeeds the configuration stays as it is, so a second call adds
    // nothing twice.
    const std::vector<TVakFieldDef> fields = GetOrderFields();
    QStringList messages, missing;
    if (!CheckConfiguredFields(config, fields, messages, missing))
        AddTableFieldsToConfig(config, database, {}, fields, indexes, tables);
}
