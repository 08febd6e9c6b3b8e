/*
 * Takes price lists row by row into the table PREISE and remembers how and when each was read.
 * ImportRow turns a row into up to two records, one by part number and one by schematic order
 * number, and Store collects in m_found the pairs of country and currency it meets, such as
 * "DE/EUR". Execute flushes the rows, stamps the day, notes the time and then offers the pairs
 * found; the time is noted together with the day in the stamp, so this order matters. For an
 * update, CheckPriceUpdate makes a trial run with the format kept for the list and returns the
 * format that RunPriceImport then needs.
 */
#include "import/price_import.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/translation.h"
#include "config/program_settings.h"
#include "db/content_time.h"
#include "db/model/sql_select.h"
#include "db/plugin_filter.h"

namespace
{
const QString priceTable = u"PREISE"_s;
// Stands in P_MATNR and in P_WKZ of that row, so queries that collect currencies have to leave it
// out, as FindStoredPrices does.
const QString stampMark = u"$$$"_s;          // of the row that tells the day on which prices were imported
const QString priceTimeKey = u"PriceTime"_s; // that day, and the time
const QString numberColumn = u"MaterialNr"_s;
const QString versionColumn = u"MaterialVer"_s;
const QString orderNumberColumn = u"Preis BestNr"_s;
const QString schematicOrderNumberColumn = u"Preis EBestNr"_s;
const QString currencyColumn = u"Preis WKZ"_s;
const QString priceColumn = u"Preis Preis"_s;
const QString countryColumn = u"Preis LKZ"_s;
const QString modeColumn = u"Aktion beim Import"_s;
const QString formatMark = u"PriceFormat="_s;

// Databases of older versions lack these.
bool HasCountries(TVakDbs &database)
{
    return database.DbFieldExists(priceTable, u"P_IDKEY"_s);
}

// The field is part of m_schematicKey. Without it a list can name its prices by part numbers only.
bool HasSchematics(TVakDbs &database)
{
    return database.DbFieldExists(priceTable, u"P_EORDERNO"_s);
}

// The first 20 hex digits of the SHA-1 are 80 bits of it. Keys of this form lie in the settings
// and in the database, so another prefix or length would make lists unknown that were read before.
QString PriceListKey(const QByteArray &content)
{
    return u"PriceList"_s + QString::fromLatin1(Sha1Digest(content).toHex().first(20));
}

// A list is known by its content, which copies keep.
QString ContentKey(const QString &file)
{
    QByteArray content;
    ReadFileToString(file, content);
    return PriceListKey(content);
}

// Of how a list is read. One that was corrected, or that of the next month, has only its name.
std::array<QString, 2> FormatKeys(const QString &file)
{
    // The key by content comes first, and CheckPriceUpdate relies on that order. The name is taken
    // in lower case, so "Prices.CSV" and "prices.csv" share a format.
    return {ChildKey(Settings::priceImportKey, ContentKey(file)),
            ChildKey(Settings::priceImportKey, PriceListKey(UniExtractFileName(file).toLower().toUtf8()))};
}
} // namespace

std::vector<AnzRec> PriceSystemFields()
{
    return {
        {numberColumn, u"!!Materialnummer"_s},     {versionColumn, u"!!Materialnummer -Version"_s},
        {orderNumberColumn, u"!!Bestellnummer"_s}, {schematicOrderNumberColumn, u"!!Bestellnummer Schaltpläne"_s, 4.9},
        {currencyColumn, u"!!Währungskürzel"_s},   {priceColumn, u"!!Preis"_s},
        {countryColumn, u"!!Länderkürzel"_s, 3.1}, {modeColumn, u"!!Aktion beim Import"_s}};
}

void CheckPriceMapping(TVakDbs &database, const TExcelUmsetzListe &mapping, const PriceImportOptions &options,
                       QStringList &problems)
{
    // Where the table has the schematic field, neither kind of number is required by itself; the
    // check at the end wants at least one of the two columns. With order numbers, the part comes
    // from MAT instead, so that check is left out.
    const bool hasSchematics = HasSchematics(database);
    QStringList required;
    if (HasCountries(database) && !options.withoutCountry)
        required << countryColumn;
    if (options.byOrderNumber)
        required << orderNumberColumn;
    else if (!hasSchematics)
        required << numberColumn;
    required << currencyColumn << priceColumn;
    CheckMapping(database.GetConfig(), mapping, problems, required, u"!!Preise"_s);
    if (hasSchematics && !options.byOrderNumber && !mapping.IsAssigned(numberColumn) &&
        !mapping.IsAssigned(schematicOrderNumberColumn))
        ReportNotAssignedEither(problems, u"!!Preise"_s, numberColumn, schematicOrderNumberColumn, mapping);
}

// Where nobody has chosen yet: what their author sees, or else the German prices, which every catalogue shows then, or
// the first ones in euros. Lists that are sorted by currency begin with Swiss francs, wherever their maker is.
static void ChooseFirstPrices(TVakDbs &database, const QStringList &prices, const QString &ofAuthor, RunReport &report)
{
    // A key that exists counts as a choice, whatever its value, and is left as it is. The list is
    // known not to be empty further down, so first() there has something to take.
    TVakConfig &config = database.GetConfig();
    if (prices.isEmpty() || !HasCountries(database) || config.KeyExists(Settings::priceCountry.key))
        return;
    const QString standard = Settings::currency.defaultValue;
    // If the table has no prices for this default, those in the standard currency are put in front
    // of the whole list: from "CH/CHF" and "AT/EUR" comes "AT/EUR", and from "CH/CHF" alone
    // "CH/CHF".
    QString chosen = Settings::priceCountry.defaultValue + u'/' + standard;
    if (prices.contains(ofAuthor))
        chosen = ofAuthor;
    else if (!database.RecordExists(priceTable, {u"P_IDKEY"_s, u"P_WKZ"_s}, chosen.split(u'/')))
        chosen = (prices.filter(u'/' + standard) + prices).first();
    config.Write(Settings::priceCountry, chosen.section(u'/', 0, 0));
    config.SetCurrency(chosen.section(u'/', 1));
    const QString text = u"!!Zu sehen sind jetzt die Preise für %s. Andere wählen: Datei > \"Preisliste wählen...\""_s;
    report.Message(WideFormatText(TranslateWideText(text), {chosen}));
}

// Adds countries with their currencies, such as "DE/EUR", to those from which people choose: for all who open the same
// medium, since their own settings follow it.
static void OfferPrices(TVakDbs &database, const QStringList &prices, const QString &ofAuthor, RunReport &report)
{
    TVakConfig &config = database.GetConfig();
    const WithoutUserFile forAll(config);
    ConfigCache cache(config);
    TLandCodeRecs known;
    known.LoadFromConfig(config);
    QStringList countries = config.Read(Settings::priceCountries), currencies = config.Read(Settings::priceCurrencies);
    for (const QString &price : prices) {
        const QString country = price.section(u'/', 0, 0), currency = price.section(u'/', 1);
        currencies << currency;
        // Store leaves the country empty where the table has no field for it. A pair such as
        // "/EUR" then only adds its currency.
        if (country.isEmpty())
            continue;
        countries << country;
        bool isKnown = false;
        for (int i = 0; i < known.Count(); ++i)
            isKnown |= known.GetItem(i)->Land == country && known.GetItem(i)->Wkz == currency;
        // The limits hold only for the table of known countries. A pair with a longer code has
        // already gone into the two plain lists above, and stays there.
        if (isKnown || country.size() > config.ReadInteger(u"VIEWER\\Preis\\DefLenLand"_s, 2) ||
            currency.size() > config.ReadInteger(u"VIEWER\\Preis\\DefLenWkz"_s, 4))
            continue;
        // A country can have prices in several currencies, and all of them can be chosen.
        const TCurrencyRec *former = known.FindLand(country);
        // A further currency of a known country starts as a copy of its entry, so that its texts
        // carry over: "DE" with EUR gives a second "DE" that differs only in the currency.
        TCurrencyRec entry = former ? *former : TCurrencyRec{.Land = country, .Spk = TranslateWideText(u"!!Alle"_s)};
        entry.Wkz = currency;
        known.Add(entry);
        report.Message(
            WideFormatText(TranslateWideText(u"!!Liste der Länderkürzel/Währungskürzel um Eintrag %s/%s ergänzt"_s),
                           {country, currency}));
    }
    countries.removeDuplicates();
    currencies.removeDuplicates();
    known.SaveToConfig(config);
    config.Write(Settings::priceCountries, countries);
    config.Write(Settings::priceCurrencies, currencies);
    ChooseFirstPrices(database, prices, ofAuthor, report);
    cache.Finish();
}

// Gives the pairs in the same form as m_found. An empty country becomes noCountry, rows without a
// currency are dropped, and the stamp row is excluded by its mark in P_WKZ.
static QStringList FindStoredPrices(TVakDbs &database)
{
    TSqlSelect select;
    select.SetMainTable(priceTable);
    select.fields.AddFields(priceTable, {u"P_IDKEY"_s, u"P_WKZ"_s});
    select.Distinct = true;
    select.where.AddValueCompare({}, priceTable, u"P_WKZ"_s, u"<>"_s, stampMark);
    QStringList prices;
    const OpenQuery query(database, database.CreateAbfrageSql(select));
    for (; !database.IsEof(query); database.NextRecord(query)) {
        const QString country = database.GetFieldValueByIndex(query, 0);
        const QString currency = database.GetFieldValueByIndex(query, 1);
        if (!currency.isEmpty())
            prices << (country.isEmpty() ? noCountry : country) + u'/' + currency;
    }
    return prices;
}

// Takes the pairs from the table itself, with no import run needed. Execute passes on only what
// its own rows contained, and does so even where the table has no countries.
void OfferStoredPrices(TVakDbs &database, RunReport &report, const QString &ofAuthor)
{
    if (HasCountries(database))
        OfferPrices(database, FindStoredPrices(database), ofAuthor, report);
}

// WarnOfOtherLists compares this text with the entries of m_found, so both must be put together
// alike, with noCountry for an empty country and a slash before the currency.
QString ReadChosenPrices(TVakConfig &config)
{
    const QString country = config.Read(Settings::priceCountry);
    return (country.isEmpty() ? noCountry : country) + u'/' + config.GetCurrency();
}

// A field without a column has a negative index. ImportRow tests for that before it sets a field,
// and elsewhere reads with value(), which gives an empty text for such an index.
PriceImport::Columns::Columns(const TExcelUmsetzListe &mapping)
    : number(mapping.FindColumn(numberColumn)), version(mapping.FindColumn(versionColumn)),
      orderNumber(mapping.FindColumn(orderNumberColumn)),
      schematicOrderNumber(mapping.FindColumn(schematicOrderNumberColumn)),
      currency(mapping.FindColumn(currencyColumn)), price(mapping.FindColumn(priceColumn)),
      country(mapping.FindColumn(countryColumn)), mode(mapping.FindColumn(modeColumn))
{
}

// The first field of a key tells most rows apart.
PriceImport::PriceImport(ImportRun &run, const ImportTable &prices, const PriceImportOptions &options)
    : m_run(run), m_database(run.GetDbs()), m_prices(prices), m_options(options), m_columns(prices.mapping),
      m_tableFields(m_database.GetConfig(), prices.mapping, priceTable),
      m_materialKey(QStringList{u"P_MATNR"_s, u"P_MVER"_s, u"P_WKZ"_s} +
                    QStringList(HasCountries(m_database), u"P_IDKEY"_s)),
      m_schematicKey(QStringList(HasSchematics(m_database), u"P_EORDERNO"_s) + m_materialKey),
      m_materialPrices(m_database, priceTable, m_materialKey), m_schematicPrices(m_database, priceTable, m_schematicKey)
{
    m_prices.firstRowNumber = 0;
    m_prices.openingText = TranslateWideText(u"!!Laden"_s) + u" \"%s\""_s;
    // A string list made from a bool and a name holds the name once or not at all, so the keys
    // contain only fields that the table has. Copies of m_emptyPrice therefore tell through
    // HasField whether countries or schematic numbers can be stored.
    for (const QString &field : m_schematicKey + QStringList(u"P_PREIS"_s))
        m_emptyPrice.SetValue(field, {});
}

bool PriceImport::Execute()
{
    m_countries.LoadFromConfig(m_database.GetConfig());
    // This does not ask for isTrial. The trial in CheckPriceUpdate clears nothing because
    // MakeUpdateOrder has switched deleteOld off.
    if (m_options.deleteOld && !m_run.ClearTables({priceTable}))
        return false;
    RowCounts rows = m_run.ReadRows(m_prices, m_prices.mapping.Count(),
                                    [this](int row, const QStringList &cells) { return ImportRow(row, cells); });
    if (m_run.Cancelled())
        return false;
    // Rows can still be waiting in these two until Flush. It has to come before the records are
    // counted and before the stamp says that the prices are there.
    for (KeyedRows *prices : {&m_materialPrices, &m_schematicPrices}) {
        prices->Flush();
        m_run.LogWarnings(prices->Warnings);
    }
    // A trial ends before the stamp, the notes and the settings are written. What it leaves is
    // m_found, which LacksCountries evaluates afterwards.
    if (m_options.isTrial)
        return m_run.RequireRows(rows);
    // Rows that only change or delete prices find none after that.
    if (m_options.deleteOld && m_database.GetTableRecordCount(priceTable) == 0)
        rows.taken = 0;
    // An update may contain no usable row and still go on, so that it gets its stamp and
    // HasPricesOf recognises it.
    if (!m_options.isUpdate && !m_run.RequireRows(rows))
        return false;
    // The stamp goes first, since NotePriceTime reads the day back from that row. The other way
    // round, the noted day would be that of the previous import and ReadPriceTime would not accept
    // it.
    WritePriceImportStamp(m_database);
    NotePriceTime(m_database, m_prices.files);
    // OfferPrices below adds to these lists, so the countries and currencies of the deleted prices
    // have to go before it runs.
    if (m_options.deleteOld) {
        for (const auto &used : {Settings::priceCountries, Settings::priceCurrencies})
            m_database.GetConfig().Write(used, {});
    }
    // Comes before OfferPrices, which may write a first choice. Where nobody has chosen yet, the
    // key is still missing here and no warning appears.
    WarnOfOtherLists();
    OfferPrices(m_database, m_found, {}, m_run);
    return true;
}

bool PriceImport::ImportRow(int row, const QStringList &cells)
{
    // Sets a field only if a column is assigned and the table has the field. What FillRecord put
    // there from the general mapping otherwise stays.
    const auto take = [&cells](TVakRecord &price, const QString &field, int column) {
        if (column >= 0 && price.HasField(field))
            price.SetValue(field, cells.value(column));
    };
    TVakRecord common = m_emptyPrice;
    m_tableFields.FillRecord(cells, common);
    take(common, u"P_WKZ"_s, m_columns.currency);
    take(common, u"P_PREIS"_s, m_columns.price);
    // A column of -1 makes take skip the field, so a country column in the list is ignored when
    // prices are to be stored without one.
    take(common, u"P_IDKEY"_s, m_options.withoutCountry ? -1 : m_columns.country);
    TVakRecord material = common;
    take(material, u"P_MATNR"_s, m_columns.number);
    take(material, u"P_MVER"_s, m_columns.version);
    TVakRecord schematic = common;
    take(schematic, u"P_EORDERNO"_s, m_columns.schematicOrderNumber);

    // If no part has the order number, the row can still be used for its schematic number. The
    // part number is then empty, and only the schematic record is stored.
    const bool isFound = !m_options.byOrderNumber || FindMaterial(cells.value(m_columns.orderNumber), material);
    const QString number = isFound ? material.Value(u"P_MATNR"_s) : QString();
    const QString schematicNumber = schematic.ValueOrEmpty(u"P_EORDERNO"_s);
    if (isFound ? !CheckNumbers(row, number, schematicNumber) : schematicNumber.isEmpty())
        return false;
    const ImportMode mode = ParseImportMode(cells.value(m_columns.mode));
    if (mode == imDeleteHierarchy)
        return false; // prices have none
    // Currency and price are checked only for rows that bring a price; a row that deletes one
    // needs neither.
    if (mode == imInsert || mode == imUpdate) {
        if (!m_run.CheckRequiredField(common.Value(u"P_WKZ"_s), u"!!Währungskürzel"_s, row))
            return false; // without it nobody sees the price
        // Currency, price and country are the same in both records, so one result serves both. The
        // one for the part is passed because an error names its number.
        const auto price = FormatPrice(row, material);
        if (!price)
            return false;
        material.SetValue(u"P_PREIS"_s, *price);
        schematic.SetValue(u"P_PREIS"_s, *price);
    }
    if (m_run.IsBehindTable() && schematicNumber.isEmpty() &&
        !m_database.RecordExists(u"MAT"_s, {u"M_MATNR"_s}, {number}))
        return false; // a sum can have a currency, too
    // Both records are tried, since |= evaluates its right side even if the first was stored. The
    // row counts as taken if at least one of them was.
    bool isStored = !number.isEmpty() && Store(row, mode, material, m_materialKey, m_materialPrices);
    isStored |= !schematicNumber.isEmpty() && Store(row, mode, schematic, m_schematicKey, m_schematicPrices);
    return isStored;
}

// Names the part by the number under which it is ordered. Without such a number the other columns name it.
bool PriceImport::FindMaterial(const QString &orderNumber, TVakRecord &price)
{
    const QString hint = TranslateWideText(u"!!Hinweis zu"_s) + u' ' + TranslateWideText(u"!!Preise"_s) + ": "_L1;
    if (orderNumber.isEmpty()) {
        m_run.Message(hint + TranslateWideText(u"!!Das Feld"_s) + u' ' +
                          WideFormatText(TranslateWideText(u"!!%s darf nicht leer sein"_s),
                                         {m_prices.mapping.GetSystemFieldCaption(orderNumberColumn)}),
                      mlWarning);
        // This is no failure: the number from the part column stays in the record, and
        // CheckNumbers decides whether the row names enough.
        return true;
    }
    TVakRecord material;
    if (!m_database.GetRecord(material, u"MAT"_s, {u"M_BESTNR"_s}, {orderNumber})) {
        const QString text = u"!!Für Materialnummer/Bestellnummer %s wurde kein Material gefunden."_s;
        m_run.Message(hint + WideFormatText(TranslateWideText(text), {orderNumber}),
                      m_options.isUpdate ? mlNormal : mlWarning);
        return false;
    }
    // Replaces the version together with the number, so the values of the row's own columns for
    // them no longer count.
    price.SetKey(u"P_MATNR"_s, u"P_MVER"_s, material.GetKey(u"M_MATNR"_s, u"M_VER"_s));
    return true;
}

// With both columns assigned, one number is enough: the two are joined and only the joined text
// must not be empty. With a single column, its number is required.
bool PriceImport::CheckNumbers(int row, const QString &number, const QString &schematicNumber)
{
    const QString numberText = u"!!Materialnummer"_s;
    const QString schematicText = u"!!Bestellnummer Schaltpläne"_s;
    const bool hasSchematics = m_columns.schematicOrderNumber >= 0 && m_emptyPrice.HasField(u"P_EORDERNO"_s);
    if (hasSchematics && m_columns.number >= 0) {
        return m_run.CheckRequiredField(
            number + schematicNumber, TranslateWideText(numberText) + " / "_L1 + TranslateWideText(schematicText), row);
    }
    if (hasSchematics)
        return m_run.CheckRequiredField(schematicNumber, schematicText, row);
    return m_run.CheckRequiredField(number, numberText, row);
}

// The price as it is stored; nothing, with an error, when it is none.
std::optional<QString> PriceImport::FormatPrice(int row, const TVakRecord &record)
{
    QString price = record.Value(u"P_PREIS"_s);
    // Without a field for the country the price passes unchecked, exactly as the row has it.
    if (!record.HasField(u"P_IDKEY"_s))
        return price;
    // Other marks are for people; prices are stored with one of these two.
    if (HasDecimalMark(QLocale().decimalPoint()) && IsInt64Text(QString(price).remove(u'.').remove(u',')))
        price = ToLocaleDecimalText(price);
    // The text is converted only if it is a whole number once points and commas are removed:
    // "1189.00" becomes "118900" and qualifies, while a text with letters stays as it is.
    double value = 0;
    const bool isNumber = IsNumberChars(price) && TryTextToFloatDot(price, value);
    double typed = 0; // as its author may have meant it
    const QString &inFile = record.Value(u"P_PREIS"_s);
    // In "1.189" the point is read as a decimal mark, but its author may have meant 1189. If the
    // two readings differ, a warning names the row, and the decimal reading is still the one
    // stored.
    if (isNumber && TryTypedNumber(inFile, typed) && typed != value)
        m_run.Message(TranslateWideText(u"!!Zeile %1: Der Preis %2 hat einen Dezimalpunkt, keine Tausender"_s)
                          .arg(QString::number(row), inFile),
                      mlWarning);
    // The text comes from the entry of the country as it was loaded when the import began. Without
    // such an entry the zero itself is stored.
    if (isNumber && value == 0 && m_options.zeroAsText) {
        const TCurrencyRec *country = m_countries.FindLand(CountryOf(record));
        return country ? country->Text : price;
    }
    // Older databases also hold texts in place of prices.
    const bool isText = !IsNumberChars(price) && m_database.GetConfig().GetDataBaseVersion() < 4;
    // An empty price is accepted as well. It is returned as an empty text, which differs from the
    // empty optional at the end that makes ImportRow reject the row.
    if (isNumber || isText || price.isEmpty() || IsValidPriceText(price))
        return price;
    const QString number = record.Value(u"P_MATNR"_s);
    price = record.Value(u"P_PREIS"_s); // as people find it in the file
    m_run.LogRowError(
        row, number.isEmpty()
                 ? WideFormatText(TranslateWideText(u"!!Preis %s im falschen Zahlenformat"_s), {price})
                 : WideFormatText(TranslateWideText(u"!!Preis zu Materialnummer %s = %s im falschen Zahlenformat"_s),
                                  {number, price}));
    // The explanation appears once for an import, however many rows have a wrong price; exchange
    // returns the former value and sets the mark in one step.
    if (!std::exchange(m_isFormatExplained, true))
        m_run.Message(
            TranslateWideText(u"!!Preise stehen ohne Tausenderpunkte in der Datei, wie 1189,00 oder 1189.00"_s));
    return {};
}

// Where prices name none, there is one for all of them.
QString PriceImport::CountryOf(const TVakRecord &price) const
{
    // An empty country stays empty only if the known countries have an entry for it with the same
    // currency. If that entry has EUR, a price in EUR keeps the empty country and one in USD gets
    // noCountry.
    const QString country = price.Value(u"P_IDKEY"_s);
    const TCurrencyRec *known = m_countries.FindLand(country);
    return country.isEmpty() && !(known && known->Wkz == price.Value(u"P_WKZ"_s)) ? noCountry : country;
}

// People keep the price list that they have chosen, also when lists begin or cease to name countries.
void PriceImport::WarnOfOtherLists()
{
    TVakConfig &config = m_database.GetConfig();
    if (m_found.isEmpty() || !HasCountries(m_database) || !config.KeyExists(Settings::priceCountry.key))
        return;
    const QString chosen = ReadChosenPrices(config);
    // Who gets an update need not know that it is for another country.
    const bool isForAll = !(m_found + QStringList(chosen)).filter(noCountry + u'/').isEmpty();
    // Somebody with "DE/EUR" is not warned of an update that has only "CH/CHF", but is warned of a
    // normal import of it. If either side has prices without a country, the update warns too.
    if (m_found.contains(chosen) || (m_options.isUpdate && !isForAll))
        return;
    const QString text = u"!!Keine Preise für %s dabei. Andere wählen: Datei > \"Preisliste wählen...\""_s;
    m_run.Message(WideFormatText(TranslateWideText(text), {chosen}), mlWarning);
}

bool PriceImport::Store(int row, ImportMode mode, const TVakRecord &price, const QStringList &keyFields,
                        KeyedRows &rows)
{
    // A price that is cut would be another one too.
    const QStringList fields = keyFields + QStringList(u"P_PREIS"_s);
    if (!m_run.CheckKeyFits(priceTable, fields, price.GetValueList(fields), row))
        return false;
    // Noted before the trial returns, so that a trial also learns which countries a list names.
    // Rows that delete prices offer none and are left out.
    if (mode == imInsert || mode == imUpdate) {
        const QString country = price.HasField(u"P_IDKEY"_s) ? CountryOf(price) : QString();
        if (const QString found = country + u'/' + price.Value(u"P_WKZ"_s); !m_found.contains(found))
            m_found << found;
    }
    if (m_options.isTrial)
        return true;
    rows.Add(mode, price);
    m_run.LogWarnings(rows.Warnings);
    return true;
}

// True only if not a single price names a country. A list in which some do passes, and so does one
// in which no price was found.
bool PriceImport::LacksCountries() const
{
    return !m_found.isEmpty() && m_found.filter(noCountry + u'/').size() == m_found.size();
}

void PriceImportOrder::Check(TVakDbs &database, QStringList &problems) const
{
    ImportOrder::Check(database, problems);
    // A plugin that accepts the sample record replaces the check of the mapping. If there is none,
    // or it declines, the mapping has to be complete.
    TBaseFilterWrapper *plugin = GetFilterWrapper();
    const TVakRecord sample = {{u"P_MATNR"_s, u"XX"_s}, {u"P_PREIS"_s, u"10000"_s}};
    if (!plugin || !plugin->ValidateRecord(u"ApiValidateRecForPriceImport"_s, sample))
        CheckPriceMapping(database, prices.mapping, options, problems);
}

bool PriceImportOrder::Import(ImportRun &run) const
{
    TVakConfig &config = run.GetDbs().GetConfig();
    // Settings and database version can only switch options off in this copy, never on.
    // CheckPriceUpdate creates its PriceImport directly and does not pass through here.
    PriceImportOptions allowed = options;
    allowed.deleteOld &= !config.Read(Settings::deletingPricesForbidden);
    allowed.zeroAsText &= config.GetDataBaseVersion() < 3.8; // newer ones have such a text for each price field
    return PriceImport(run, prices, allowed).Execute();
}

// The order is part of the stored format, as a digit belongs to a switch by its position alone: in
// "00011000" the fourth and fifth are set, hasHeader and trimLeft. A new switch can only go at the
// end, where formats kept earlier have no digit and it reads as off.
static QList<bool *> GetSwitches(ImportTable &table, PriceImportOptions &options)
{
    TCVAsciiImportOptions &text = table.textOptions;
    return QList<bool *>() << &text.RemoveQuotes << &text.MultiLine << &text.AnsiAsUtf8 << &table.hasHeader
                           << &table.trimLeft << &table.mapping.CountsFromColumnA << &options.byOrderNumber
                           << &options.withoutCountry;
}

// The separator, the switches, and what each column fills: "PriceFormat=;/00011000/MaterialNr//Preis Preis"
QString PriceImportOrder::GetFormat() const
{
    // GetSwitches hands out pointers for writing, which a const method cannot take from its own
    // members, so they point into a copy.
    PriceImportOrder order = *this;
    const QString &separator = prices.textOptions.Separator;
    QString format = formatMark + (separator == "\t"_L1 ? u"Tab"_s : separator) + u'/';
    for (const bool *value : GetSwitches(order.prices, order.options))
        format += BoolToDigitText(*value);
    // A column that fills nothing still adds its slash, since the position of a part is the number
    // of its column.
    for (const TExcelUmsetzFeld &column : prices.mapping.Columns) {
        QStringList fields = column.SystemFields;
        for (const MappedField &field : column.DatabaseFields)
            fields << field.name;
        format += u'/' + fields.join(u',');
    }
    return format;
}

void PriceImportOrder::SetFormat(const QString &format)
{
    // A text without the mark, such as an empty one, changes nothing, and the order keeps the
    // settings with which it was loaded.
    if (!format.startsWith(formatMark))
        return;
    const QStringList parts = format.mid(formatMark.size()).split(u'/');
    prices.textOptions.Separator = parts.first() == "Tab"_L1 ? u"\t"_s : parts.first();
    qsizetype i = 0;
    for (bool *value : GetSwitches(prices, options))
        *value = parts.value(1).mid(i++, 1) == "1"_L1;
    prices.mapping.Columns.clear();
    // The first two parts are the separator and the switches. An empty part still creates a
    // column, so "MaterialNr//Preis Preis" gives three, of which the second fills nothing.
    for (const QString &column : parts.mid(2)) {
        TExcelUmsetzFeld &fields = prices.mapping.Columns.emplace_back();
        for (const QString &name : column.split(u',', Qt::SkipEmptyParts)) {
            // Only the point tells the two kinds apart, so the name of a system field must not
            // contain one.
            if (name.contains(u'.'))
                fields.DatabaseFields.push_back({name, {}});
            else
                fields.SystemFields << name;
        }
    }
}

PriceImportOrder LoadPriceImportOrder(TVakConfig &config)
{
    PriceImportOrder order;
    order.prices = LoadImportTable(config, Settings::priceFiles, PriceSystemFields());
    order.options = {.deleteOld = config.Read(Settings::deleteOldPrices),
                     .withoutCountry = config.Read(Settings::pricesWithoutCountry),
                     .byOrderNumber = config.Read(Settings::pricesByOrderNumber),
                     .zeroAsText = config.Read(Settings::showTextForNoPrice)};
    return order;
}

// Stores the format under both keys of each file: by content for the same list again, by name for
// its successor.
void KeepPriceFormat(TVakConfig &config)
{
    const PriceImportOrder order = LoadPriceImportOrder(config);
    ConfigCache cache(config);
    for (const QString &file : order.prices.files) {
        for (const QString &key : FormatKeys(file))
            config.WriteString(key, order.GetFormat());
    }
    cache.Finish();
}

static PriceImportOrder MakeUpdateOrder(TVakConfig &config, const QString &file, const QString &format)
{
    PriceImportOrder order = LoadPriceImportOrder(config);
    order.SetFormat(format);
    order.prices.files = {file};
    order.prices.mayCountFromFirstUsed = true; // who gets an update cannot assign its columns
    // Set after SetFormat, so that nothing in a format can decide these. An update adds to the
    // stored prices and must not clear the table.
    order.options.deleteOld = false;
    order.options.zeroAsText = config.GetShowAltPriceText();
    order.options.isUpdate = true;
    return order;
}

// Expects the format that CheckPriceUpdate returned for the same file. That one has already
// settled whether countries may be missing.
bool RunPriceImport(TVakDbs &database, const QString &file, const QString &format, const QString &logFile,
                    RunReport &report)
{
    PriceImportOrder order = MakeUpdateOrder(database.GetConfig(), file, format);
    order.log = {.fileName = logFile, .marksLines = true};
    return RunImportAlone(database, order, report).isStored;
}

QString CheckPriceUpdate(TVakDbs &database, const QString &file, RunReport &report)
{
    TVakConfig &config = database.GetConfig();
    const auto [ofContent, ofName] = FormatKeys(file);
    // The format kept for the content wins; the one kept for the name is only the value to fall
    // back on.
    PriceImportOrder order = MakeUpdateOrder(config, file, config.ReadString(ofContent, config.ReadString(ofName)));
    const bool isKnown = config.KeyExists(ofContent); // lists can begin and cease to name countries
    // A list known by name alone has to prove that it names countries, even if its predecessor was
    // read without them. The check then asks for the country column, and the trial shows whether
    // it is filled.
    order.options.withoutCountry &= isKnown;
    order.options.isTrial = true;
    QStringList problems;
    order.Check(database, problems);
    for (const QString &problem : std::as_const(problems))
        report.Message(problem, mlError);
    if (!problems.isEmpty())
        return {};
    ImportRun run(database, report);
    PriceImport prices(run, order.prices, order.options);
    prices.Execute();
    // A list whose very content was read before may lack countries. For another one without them
    // the result is empty, and the empty value passed below makes the run report the missing
    // country code.
    if (isKnown || !prices.LacksCountries())
        return order.GetFormat();
    run.CheckRequiredField({}, u"!!Länderkürzel"_s, 0);
    return {};
}

// The stamp row keeps the day in the field for the country. Without such a row the result is
// empty.
static QString ReadPriceDay(TVakDbs &database)
{
    TVakRecord stamp;
    database.GetRecord(stamp, priceTable, {u"P_MATNR"_s, u"P_WKZ"_s}, {stampMark, stampMark});
    return stamp.ValueOrEmpty(u"P_IDKEY"_s);
}

void NotePriceTime(TVakDbs &database, const QStringList &files)
{
    // One time serves all files of an import, so that HasPricesOf recognises each of them
    // afterwards.
    const QString now = ContentTime::Next(database);
    for (const QString &file : files)
        database.WriteKeyValue(ContentKey(file), now);
    database.WriteKeyValue(priceTimeKey, ReadPriceDay(database) + u' ' + now);
}

QString ReadPriceTime(TVakDbs &database)
{
    if (!HasCountries(database))
        return ContentTime::always;
    const QString day = ReadPriceDay(database);
    const QString noted = database.ReadKeyValue(priceTimeKey);
    // If the stamp has another day than the note, prices were stamped without NotePriceTime. The
    // result is then the day with "~" in place of the noted time, which no longer applies.
    return noted.section(u' ', 0, 0) == day ? noted.section(u' ', 1) : day + u'~';
}

// True for the files of the latest import only. Entries of earlier lists remain, but their time no
// longer equals the current one.
bool HasPricesOf(TVakDbs &database, const QString &file)
{
    const QString imported = database.ReadKeyValue(ContentKey(file));
    return !imported.isEmpty() && imported == ReadPriceTime(database);
}

void WritePriceImportStamp(TVakDbs &database)
{
    if (!HasCountries(database))
        return; // the field for the day is missing
    // The former stamp is deleted first, so that one row remains and ReadPriceDay cannot find an
    // older day.
    database.DeleteRecords(priceTable, {u"P_MATNR"_s, u"P_MVER"_s, u"P_WKZ"_s}, {stampMark, {}, stampMark});
    TVakRecord stamp = {
        {u"P_MATNR"_s, stampMark}, {u"P_MVER"_s, {}}, {u"P_WKZ"_s, stampMark}, {u"P_IDKEY"_s, NowStamp(false)}};
    if (HasSchematics(database))
        stamp.SetValue(u"P_EORDERNO"_s, {});
    database.InsertRecord(priceTable, stamp, nullptr);
}
