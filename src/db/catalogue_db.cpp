/*
 * Answers the catalogue's questions to its database: assemblies and parts lists, prices, pictures,
 * documents, chapters, orders and enumerations. Most methods build a list of key fields and a
 * matching list of values, which must agree in order and length, and pass them to the general
 * record routines. HasVersion decides which fields the key has, as databases of different versions
 * have different columns. Parts list rows are put together from several tables by
 * FillStuecklistenZeile, on which the texts and the assembly titles build. New running numbers
 * come from GetNextFreeNumber, whose cache is shared by the whole process.
 */
#include "db/catalogue_db.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/general_routines.h"
#include "base/number_date_text.h"
#include "base/string_lists.h"
#include "base/translation.h"
#include "db/price_text.h"
#include "db/record_filter.h"

namespace
{
// Where the last free running number of a key was found, so that a series of inserts probes only a few numbers each.
class TNextNummernCache
{
public:
    int GetNumber(const QString &key) const
    {
        // An unknown key starts at 1. Looking up does not count as use; only SetNumber renews an
        // entry.
        const auto found = m_numbers.find(key);
        return found == m_numbers.end() ? 1 : found->second.number;
    }

    void SetNumber(const QString &key, int number)
    {
        // The clock rises with each call, so no two entries have the same lastUse and the cut
        // below is exact.
        m_numbers[key] = {number, ++m_clock};
        if (m_numbers.size() <= 1500)
            return;
        // The thousand most recently used stay.
        std::vector<quint64> uses;
        for (const auto &[name, entry] : m_numbers)
            uses.push_back(entry.lastUse);
        // With 1501 entries the element at index 501 is the oldest that stays; the 501 before it
        // are removed. Cutting down to 1000 and not to 1500 leaves room for 500 new keys before
        // the next pass.
        std::nth_element(uses.begin(), uses.end() - 1000, uses.end());
        const quint64 oldest = uses[uses.size() - 1000];
        std::erase_if(m_numbers, [&](const auto &entry) { return entry.second.lastUse < oldest; });
    }

private:
    struct Entry {
        int number = 1;
        quint64 lastUse = 0;
    };
    std::unordered_map<QString, Entry> m_numbers;
    quint64 m_clock = 0;
};

// Keys of tables that gained a version field in 3.2.
QStringList WithVersion(bool versioned, const QStringList &before, const QString &version,
                        const QStringList &after = {})
{
    // Called once for the fields and once for the values with the same flag, which keeps both
    // lists aligned: the version stands between before and after in both, or is left out of both.
    return (versioned ? before + QStringList{version} : before) + after;
}
} // namespace

QString TVakDbs::GetNextKatalogLfdNr(const VersionedKey &assembly)
{
    return GetNextFreeNumber(u"KATALOG"_s, u"K_LFDNR"_s, assembly.Values(), {u"K_VARI"_s, u"K_VER"_s});
}

QString TVakDbs::GetNextKapitelLfdNr(const QString &language, const VersionedKey &node)
{
    const bool versioned = HasVersion(3.2);
    return GetNextFreeNumber(u"KAPITEL"_s, u"K_LFDNR"_s, WithVersion(versioned, {language, node.number}, node.version),
                             WithVersion(versioned, {u"K_SPRACH"_s, u"K_KNOTEN"_s}, u"K_KNVER"_s));
}

QString TVakDbs::GetNextNotizLfdNr(const QString &language, const QString &type, const VersionedKey &owner,
                                   const QString &documentVersion, const QString &row)
{
    const bool versioned = HasVersion(3.2);
    return GetNextFreeNumber(
        u"NOTIZ"_s, u"N_LFDNR"_s,
        WithVersion(versioned, {language, type, owner.number, owner.version}, documentVersion, {row}),
        WithVersion(versioned, {u"N_SPRACH"_s, u"N_TYP"_s, u"N_KVARI"_s, u"N_KVER"_s}, u"N_DVER"_s, {u"N_KLFDNR"_s}));
}

QString TVakDbs::GetNextStruktLfdNr(const VersionedKey &node)
{
    return GetNextFreeNumber(u"STRUKT"_s, u"S_LFDNR"_s, node.Values(), {u"S_KNOTEN"_s, u"S_VER"_s});
}

QString TVakDbs::GetNextFreeNumber(const QString &table, const QString &field, const QStringList &keyValues,
                                   const QStringList &keyFields)
{
    // Static, so that all database objects share it; therefore the key below names the
    // configuration file too.
    static TNextNummernCache cache;
    constexpr int largestStep = 640;

    const QStringList fields = keyFields + QStringList{field};
    // The number is compared in the text form of IntToStr5, the same form in which the result is
    // returned.
    const auto isUsed = [&](int number) {
        return RecordExists(table, fields, keyValues + QStringList{IntToStr5(number)});
    };
    // Another database may use other numbers.
    const QString cacheKey = JoinWithTab({GetConfig().GetMainConfigFile(), table, field}) + u'\t' +
                             JoinWithTab(keyFields) + u'\t' + JoinWithTab(keyValues);
    // Only a hint: the rows may have changed since, so the number is tested again before it is
    // relied on.
    const int start = cache.GetNumber(cacheKey);
    const int max = GetConfig().GetFieldMaxNumber(table, field);

    // low is used, or 0; high is free at the end. Numbers are used from 1 on without large gaps.
    int low = 0;
    int high = 1;
    // When the hint is no longer in use, for example after its row was deleted, the search begins
    // again at 1.
    if (isUsed(start)) {
        low = start;
        high = std::min(start + 1, max);
    }
    // The distance doubles up to 640, which keeps the probes few in long series: 2, 4, 8 and so on
    // to 1024, then 1664. The bound max keeps the number within what the field can hold.
    while (low < high && isUsed(high)) {
        low = high;
        high = std::min(high + std::min(high, largestStep), max);
    }
    // low can reach high only at max, when the largest number that the field holds is in use.
    if (low >= high) {
        throw CVException(WideFormatText(TranslateWideText(u"!!Keine freie laufende Nummer für Feld %s gefunden"_s),
                                         {table + u'.' + field}) +
                          u'(' + keyValues.join(u", "_s) + u")\r\n"_s +
                          TranslateWideText(u"!!Bitte vergrößern Sie dieses Feld"_s));
    }
    // Halves the range between a used and a free number. With 1 to 5 in use and no hint, the loop
    // above ends with low 4 and high 8; then 6 is free, 5 is used, and the result is 6. Where
    // there are gaps, the number found is free but need not be the smallest.
    while (high - low > 1) {
        const int middle = low + (high - low) / 2;
        (isUsed(middle) ? low : high) = middle;
    }
    // The number is not reserved: until the caller inserts its row, another call gives the same
    // one. Once it is inserted, the next call finds this number used and as a rule needs just one
    // more probe.
    cache.SetNumber(cacheKey, high);
    return IntToStr5(high);
}

bool TVakDbs::BaugruppeExists(const VersionedKey &assembly)
{
    if (assembly.IsEmpty())
        return false;
    // The root counts as existing without a row in the table.
    if (assembly.IsRoot())
        return true;
    TVakRecord header;
    return ReadBaugruppenKopf(header, assembly);
}

bool TVakDbs::ReadBaugruppenKopf(TVakRecord &record, const VersionedKey &assembly)
{
    // The head of an assembly is the row in which it contains itself, so its key is given twice:
    // as the containing assembly and as the part.
    return GetRecord(record, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s},
                     assembly.Values() + assembly.Values());
}

bool TVakDbs::IsBaugruppenKopf(const TVakRecord &record)
{
    return record.Value(u"K_VARI"_s) == record.Value(u"K_SACH"_s) &&
           record.Value(u"K_VER"_s) == record.Value(u"K_SVER"_s);
}

QString TVakDbs::GetBaugruppenEbene(const VersionedKey &assembly)
{
    TVakRecord record;
    // Without a head, any row of the assembly serves to tell the level.
    if (ReadBaugruppenKopf(record, assembly) ||
        GetRecord(record, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, assembly.Values()))
        return record.ValueOrEmpty(u"K_EBENE"_s);
    return {};
}

int TVakDbs::ReadStuecklisteRecords(QString &level, TVakRecords &records, bool applyFilter, bool keepHeader,
                                    const VersionedKey &assembly)
{
    const bool filtering = applyFilter && GetFilter().IsFiltering();
    // Found out once before the loop, since testing a material costs another read for each row.
    const bool testMaterials = filtering && !GetFilter().GetFilteredFields(GetConfig(), {u"MAT"_s}).isEmpty();
    GetRecords(records, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, assembly.Values());

    bool headerSeen = false;
    TVakRecords kept;
    kept.Reserve(records.Count());
    for (TVakRecord &record : records) {
        // The first head sets the level, whatever the caller passed in; a later one replaces it
        // only while it is empty.
        if (IsBaugruppenKopf(record)) {
            // An entry by which the assembly contains itself looks like a head without a type.
            if (!headerSeen || level.isEmpty())
                level = record.ValueOrEmpty(u"K_EBENE"_s);
            headerSeen = true;
            if (!keepHeader)
                continue;
        }
        // A head that is kept has to pass the filter too, but its level has been taken by then.
        // The filter on the row comes first, as it needs no further read.
        if (filtering &&
            (!GetFilter().PassesFilter(u"KATALOG"_s, record) || (testMaterials && !MaterialPassesFilter(record))))
            continue;
        kept.Add(std::move(record));
    }
    records = std::move(kept);
    // Without a head the first row that passed the filter gives the level, so it is empty when
    // nothing is left.
    if (!headerSeen)
        level = records.Count() > 0 ? records.GetRecord(0).ValueOrEmpty(u"K_EBENE"_s) : QString();
    return records.Count();
}

void TVakDbs::ReadVerwendungen(const VersionedKey &material, TVakRecords &records)
{
    GetRecords(records, u"KATALOG"_s, {u"K_MATNR"_s, u"K_MVER"_s}, material.Values());
    // From the end, so that deleting a row does not move those still to be tested. Heads go
    // because they are no uses of the material in another assembly.
    for (int i = records.Count() - 1; i >= 0; --i) {
        if (IsBaugruppenKopf(records.GetRecord(i)))
            records.Delete(i);
    }
}

void TVakDbs::ReadKatalogRowsOfMaterial(const VersionedKey &assembly, TVakRecords &records,
                                        const VersionedKey &material)
{
    GetRecords(records, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_MATNR"_s, u"K_MVER"_s},
               assembly.Values() + material.Values());
}

QString TVakDbs::GetMaterialText(const VersionedKey &material, const QString &language, bool fallback)
{
    TVakRecord record;
    if (!GetRecord(record, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, material.Values()))
        return {};
    // M_TEXTNR does not hold the text itself but the value by which it is looked up for the
    // language.
    return GetLanguageText(u"MAT.M_TEXTNR"_s, language, record.ValueOrEmpty(u"M_TEXTNR"_s), fallback);
}

bool TVakDbs::MaterialPassesFilter(const TVakRecord &katalogRecord)
{
    if (!GetFilter().IsFiltering())
        return true;
    TVakRecord material;
    // The result is not tested: when the material has no row, the filter still decides on the
    // record as it is.
    GetRecord(material, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, katalogRecord.GetKey(u"K_MATNR"_s, u"K_MVER"_s).Values());
    return GetFilter().PassesFilter(u"MAT"_s, material);
}

QStringList TVakDbs::FillStuecklistenZeile(const TStuecklistenFelder &columns, const PartsListRow &row,
                                           const QString &defaultText)
{
    // Each record is read at most once, and only when a column needs it.
    std::optional<TVakRecord> header;
    std::optional<TVakRecord> katalog;
    std::optional<TVakRecord> material;
    std::optional<TVakRecord> price;
    std::optional<TVakRecord> image;
    // The record is created before it is read, so a row that was not found is remembered as well
    // and not looked for again by the next column.
    const auto once = [](std::optional<TVakRecord> &record, const auto &read) -> const TVakRecord & {
        if (!record)
            read(record.emplace());
        return *record;
    };
    const auto katalogRecord = [&]() -> const TVakRecord & {
        if (row.katalog)
            return *row.katalog;
        return once(katalog, [&](TVakRecord &record) {
            GetRecord(record, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s},
                      row.assembly.Values() << row.lfdNr);
        });
    };
    const auto materialRecord = [&]() -> const TVakRecord & {
        // A record from the caller saves the read. Otherwise the key comes from the parts list
        // row, so that a material column can cause KATALOG to be read first.
        if (row.material)
            return *row.material;
        return once(material, [&](TVakRecord &record) {
            GetRecord(record, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s},
                      katalogRecord().GetKey(u"K_MATNR"_s, u"K_MVER"_s).Values());
        });
    };
    const auto recordOf = [&](const QString &table, bool ofHeader) -> const TVakRecord * {
        if (table == "KATALOG"_L1) {
            // Verwendungsfeld columns take their value from the head of the assembly, the others
            // from the row itself. Both can stand in one line, hence two separate records.
            if (!ofHeader)
                return &katalogRecord();
            return &once(header, [&](TVakRecord &record) { ReadBaugruppenKopf(record, row.assembly); });
        }
        if (table == "MAT"_L1)
            return &materialRecord();
        if (table == "PREISE"_L1) {
            return &once(price, [&](TVakRecord &record) {
                TVakRecords prices;
                ReadPriceRecords(prices, materialRecord().GetKey(u"M_MATNR"_s, u"M_VER"_s),
                                 GetActiveCountry(GetConfig()), GetConfig().GetCurrency());
                // Filtered before one is chosen, so that the first price that passes is shown and
                // not the first one stored.
                if (GetFilter().IsFiltering())
                    GetFilter().FilterRecords(u"PREISE"_s, prices);
                if (prices.Count() > 0)
                    record = prices.GetRecord(0);
            });
        }
        if (table == "IMAGES"_L1) {
            return &once(image, [&](TVakRecord &record) {
                // A picture has the key of its assembly; the sheet tells several apart.
                GetRecord(record, u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s, u"I_BLATT"_s},
                          row.assembly.Values() << row.sheet);
            });
        }
        return nullptr;
    };

    QStringList values;
    values.reserve(columns.Count());
    for (int i = 0; i < columns.Count(); ++i) {
        const TStuecklistenFeld &column = columns.GetFeld(i);
        const TVakRecord *record = recordOf(column.GetTableName(), column.Verwendungsfeld);
        // defaultText stands for a field that cannot be found, be it for an unknown table or a
        // missing column. A field that is there but empty stays empty.
        const TVakField field = record ? record->FieldByName(column.GetFieldName()) : TVakField();
        values << (field ? field.GetAsString() : defaultText);
    }
    return values;
}

QStringList TVakDbs::FillStuecklistenZeileTexts(const TStuecklistenFelder &columns, const PartsListRow &row,
                                                const QString &defaultText, const QString &language, bool fallback)
{
    // A marker in place of defaultText: it shows which fields were missing, whereas defaultText
    // could also be the real value of a field.
    const QString missing = u"\t"_s;
    QStringList values = FillStuecklistenZeile(columns, row, missing);
    for (int i = 0; i < columns.Count(); ++i) {
        const TStuecklistenFeld &column = columns.GetFeld(i);
        // Missing fields are settled first, or the marker would be looked up as a text. For
        // columns in several languages the value is only the key to the text, and a language set
        // for the column goes before the one asked for.
        if (values.at(i) == missing)
            values[i] = defaultText;
        else if (column.multiLanguage)
            values[i] = GetLanguageText(column.GetName(), column.Sprache.isEmpty() ? language : column.Sprache,
                                        values.at(i), fallback);
    }
    return values;
}

QStringList TVakDbs::GetAssemblyTitles(const VersionedKey &assembly, const QStringList &languages,
                                       const TVakRecord *material, const TVakRecord *header)
{
    TVakRecord ownHeader;
    // A header given by the caller must be the head row of this assembly, as its K_EBENE selects
    // the level.
    if (!header) {
        if (!ReadBaugruppenKopf(ownHeader, assembly))
            return {};
        header = &ownHeader;
    }
    const auto levels = GetConfig().GetStuecklistenDescription();
    const TEbenenDaten *level = levels->FindEbene(header->ValueOrEmpty(u"K_EBENE"_s));
    // Without a described level the list is empty, not filled with empty titles; callers must not
    // count on one title for each language.
    if (!level)
        return {};

    const QString number = u"MAT.M_MATNR"_s;
    const QString name = u"MAT.M_TEXTNR"_s;
    TStuecklistenFelder columns;
    for (const QString &field : level->UeberschriftFelder)
        columns.AddFeld(std::make_unique<TStuecklistenFeld>(field));
    const auto templateIsMissing = [&](const QString &language) {
        return level->UeberschriftText.GetText(language).isEmpty();
    };
    // One language without a template is enough to need number and name. They are added at the
    // end, so that the placeholders in the templates of other languages keep their positions.
    if (std::ranges::any_of(languages, templateIsMissing)) {
        for (const QString &field : {number, name}) {
            if (!columns.FindFeld(field))
                columns.AddFeld(std::make_unique<TStuecklistenFeld>(field));
        }
    }
    // After the last column is added, so that the description reaches those of the standard
    // template too.
    GetConfig().ApplyDataBaseDescription(columns);
    const QStringList values =
        FillStuecklistenZeile(columns, {.assembly = assembly, .katalog = header, .material = material}, QString());

    // Placeholders count from 1. With no title fields described, number and name are the columns 0
    // and 1, and the template is "%1 (%2)"; after one other field it is "%2 (%3)". When no
    // template is missing the columns may be absent, but then this text is not used.
    const QString standardTemplate = u'%' + QString::number(columns.IndexOfFeld(number) + 1) + u" (%"_s +
                                     QString::number(columns.IndexOfFeld(name) + 1) + u')';
    QStringList titles;
    for (const QString &language : languages) {
        // A fresh copy for each language, because the texts replace the keys by which the next
        // language is looked up.
        QStringList shown = values;
        for (int i = 0; i < columns.Count(); ++i) {
            if (columns.GetFeld(i).multiLanguage)
                shown[i] = GetLanguageText(columns.GetFeld(i).GetName(), language, values.at(i), false);
        }
        titles << FillTemplate(
            templateIsMissing(language) ? standardTemplate : level->UeberschriftText.GetText(language), shown);
    }
    return titles;
}

QString TVakDbs::GetKatalogPrice(const VersionedKey &assembly, const QString &lfdNr)
{
    TVakRecord row;
    TVakRecord price;
    // The order matters: the price is looked up with the material key from the row just read.
    if (!GetRecord(row, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s}, assembly.Values() << lfdNr) ||
        !ReadPriceRecord(price, row.GetKey(u"K_MATNR"_s, u"K_MVER"_s), GetActiveCountry(GetConfig()),
                         GetConfig().GetCurrency()))
        return {};
    return price.ValueOrEmpty(u"P_PREIS"_s);
}

static QStringList StoredCountries(const QString &country)
{
    // A price for no particular country can be stored with an empty field or with noCountry. The
    // empty one is tried first and wins when both are there.
    return country == noCountry ? QStringList{QString(), country} : QStringList{country};
}

bool TVakDbs::ReadPriceRecord(TVakRecord &record, const VersionedKey &material, const QString &country,
                              const QString &currency)
{
    const bool countries = HasVersion(3.1);
    // Stops at the first form of the country that has a price. Before 3.1 the key has no country,
    // and the price found holds for whatever country was asked.
    return std::ranges::any_of(StoredCountries(country), [&](const QString &stored) {
        return GetRecord(record, u"PREISE"_s,
                         WithVersion(countries, {u"P_MATNR"_s, u"P_MVER"_s, u"P_WKZ"_s}, u"P_IDKEY"_s),
                         WithVersion(countries, material.Values() << currency, stored));
    });
}

void TVakDbs::ReadPriceRecords(TVakRecords &records, const VersionedKey &material, const QString &country,
                               const QString &currency)
{
    const bool countries = HasVersion(3.1);
    for (const QString &stored : StoredCountries(country)) {
        // Rows of the two forms are not mixed: the first form that yields prices ends the search.
        if (GetRecords(records, u"PREISE"_s,
                       WithVersion(countries, {u"P_MATNR"_s, u"P_MVER"_s, u"P_WKZ"_s}, u"P_IDKEY"_s),
                       WithVersion(countries, material.Values() << currency, stored)) > 0)
            return;
    }
}

QString TVakDbs::GetEPartsPrice(const VersionedKey &schema, const VersionedKey &part)
{
    TVakRecord row;
    TVakRecord price;
    // The price does not hang on the part itself but on the order number in its row.
    if (!GetRecord(row, u"EPARTS"_s, {u"EP_SCHEMA"_s, u"EP_SCHEMAVER"_s, u"EP_PARTNO"_s, u"EP_PARTVER"_s},
                   schema.Values() + part.Values()) ||
        !ReadEOrderPriceRecord(price, row.ValueOrEmpty(u"EP_ORDERNO"_s), GetActiveCountry(GetConfig()),
                               GetConfig().GetCurrency()))
        return {};
    return price.ValueOrEmpty(u"P_PREIS"_s);
}

bool TVakDbs::ReadEOrderPriceRecord(TVakRecord &record, const QString &orderNumber, const QString &country,
                                    const QString &currency)
{
    // Before 4.9 the answer is false without a query.
    return HasVersion(4.9) && std::ranges::any_of(StoredCountries(country), [&](const QString &stored) {
               return GetRecord(record, u"PREISE"_s, {u"P_EORDERNO"_s, u"P_WKZ"_s, u"P_IDKEY"_s},
                                {orderNumber, currency, stored});
           });
}

TVakRecord TVakDbs::MakePoolKey(const VersionedKey &image, const QString &language, const QString &usage)
{
    TVakRecord key;
    key.SetKey(u"P_IMAGES"_s, u"P_VER"_s, image);
    // Before 3.6 the key is the image alone, so language and usage make no difference: whatever is
    // asked for, the same picture is read or overwritten.
    if (HasVersion(3.6)) {
        key.SetValue(u"P_SPRACH"_s, language);
        key.SetValue(u"P_USAGE"_s, usage);
    }
    return key;
}

bool TVakDbs::ReadPoolImage(const VersionedKey &image, const QString &language, const QString &usage, QIODevice &stream)
{
    const TVakRecord key = MakePoolKey(image, language, usage);
    return ReadBlob(u"POOL"_s, key.Names(), key.Values(), u"P_DATA"_s, stream);
}

bool TVakDbs::ReadPoolImageToFile(const VersionedKey &image, const QString &fileName, const QString &language,
                                  const QString &usage)
{
    const TVakRecord key = MakePoolKey(image, language, usage);
    return ReadBlobToFile(u"POOL"_s, key.Names(), key.Values(), u"P_DATA"_s, fileName);
}

bool TVakDbs::WritePoolImageFromFile(const VersionedKey &image, QStringList *warnings, const QString &fileName,
                                     const QString &usage, const QString &language)
{
    const TVakRecord key = MakePoolKey(image, language, usage);
    // Holds only the fields that accompany the picture. The key fields join it just for an insert;
    // an update finds its row by them and leaves them alone.
    TVakRecord record;
    if (HasVersion(2.5))
        record.SetValue(u"T_STAMP"_s, NowToHexStamp());
    if (HasVersion(2.9)) {
        const QString extension = GetFileExtWithoutDot(fileName, {});
        // An extension that IsGearFileExt does not know is stored as empty, which also clears the
        // type of a picture that is replaced.
        record.SetValue(u"P_IMGTYPE"_s, IsGearFileExt(extension) ? extension : QString());
    }
    // The row has to exist before the picture can be written into it. The transaction joins the
    // two steps, and Commit is reached only when the file was taken.
    DbTransaction transaction(*this);
    if (!RecordExists(u"POOL"_s, key.Names(), key.Values())) {
        for (int i = 0; i < key.FieldCount(); ++i)
            record.SetValue(key.Names()[i], key.Values()[i]);
        InsertRecord(u"POOL"_s, record, warnings);
    } else if (!GetKeepTimeStamp() && record.FieldCount() > 0) {
        UpdateRecord(u"POOL"_s, key.Names(), key.Values(), record, warnings);
    }
    // The database says only so that it has not taken the file. An empty one it takes, and warns.
    QStringList refusals;
    // Collected apart from the caller's warnings, which may be null or already hold messages that
    // say nothing about this file.
    WriteBlobFromFile(u"POOL"_s, key.Names(), key.Values(), u"P_DATA"_s, fileName, &refusals);
    if (warnings)
        *warnings += refusals;
    // Refusals for an empty file are passed on as warnings but do not undo the write.
    if (!refusals.isEmpty() && QueryFileSize(fileName) != 0)
        return false;
    transaction.Commit();
    return true;
}

bool TVakDbs::ReadIconToFile(const QString &iconName, const QString &fileName, bool forPrint)
{
    // Deleted before anything can fail, so that after a false result no former icon lies there to
    // be taken for this one.
    UniDeleteFile(fileName);
    if (forPrint && !HasVersion(4.4))
        return false;
    return ReadBlobToFile(u"ICONS"_s, {u"I_ICON"_s}, {iconName}, forPrint ? u"I_DATAPRT"_s : u"I_DATA"_s, fileName);
}

bool TVakDbs::ReadDokuRecord(TVakRecord &record, const QString &language, const VersionedKey &document)
{
    const bool versioned = HasVersion(3.2);
    return GetRecord(record, u"DOKU"_s, WithVersion(versioned, {u"D_SPRACH"_s, u"D_NR"_s}, u"D_VER"_s),
                     WithVersion(versioned, {language, document.number}, document.version));
}

void TVakDbs::GetDokuFile(const QString &language, const VersionedKey &document, QString &fullPath, QString &storedFile)
{
    TVakRecord record;
    ReadDokuRecord(record, language, document);
    storedFile = record.ValueOrEmpty(u"D_FILE"_s);
    fullPath = ExpandDokuFileName(storedFile);
}

QString TVakDbs::ExpandDokuFileName(const QString &storedFile)
{
    // An empty name must stay empty, not turn into the PDF folder, and a web address is no path
    // that could be resolved.
    if (storedFile.isEmpty() || IsHttpUrl(storedFile))
        return storedFile;
    return ExpandRelativePath(storedFile, GetConfig().GetPdfPath());
}

bool TVakDbs::ReadKapitelRecord(TVakRecord &record, const QString &language, const VersionedKey &node,
                                const QString &row)
{
    const bool versioned = HasVersion(3.2);
    return GetRecord(record, u"KAPITEL"_s,
                     WithVersion(versioned, {u"K_SPRACH"_s, u"K_KNOTEN"_s}, u"K_KNVER"_s, {u"K_LFDNR"_s}),
                     WithVersion(versioned, {language, node.number}, node.version, {row}));
}

bool TVakDbs::ReadKapitelRecordByReference(TVakRecord &record, const QString &language, const VersionedKey &node)
{
    const bool versioned = HasVersion(3.2);
    // Searches from the other end: the row whose K_VKNOTEN refers to the node, not the row that
    // lies below it. From 3.2 the reference has its own language, K_VSPRACH; before that the
    // language of the row itself is compared.
    return GetRecord(
        record, u"KAPITEL"_s,
        WithVersion(versioned, {versioned ? u"K_VSPRACH"_s : u"K_SPRACH"_s, u"K_VKNOTEN"_s}, u"K_VKNVER"_s),
        WithVersion(versioned, {language, node.number}, node.version));
}

QString TVakDbs::GetKapitelText(const QString &language, const VersionedKey &node, const QString &row)
{
    TVakRecord record;
    ReadKapitelRecord(record, language, node, row);
    return record.ValueOrEmpty(u"K_TEXT"_s);
}

QString TVakDbs::GetKapitelTextByReference(const QString &language, const VersionedKey &node)
{
    TVakRecord record;
    ReadKapitelRecordByReference(record, language, node);
    return record.ValueOrEmpty(u"K_TEXT"_s);
}

void TVakDbs::ReadKapitelRowsOfNode(TVakRecords &records, const QString &language, const VersionedKey &node)
{
    const bool versioned = HasVersion(3.2);
    GetRecords(records, u"KAPITEL"_s, WithVersion(versioned, {u"K_SPRACH"_s, u"K_KNOTEN"_s}, u"K_KNVER"_s),
               WithVersion(versioned, {language, node.number}, node.version));
}

void TVakDbs::ReadKapitelRowsByReference(TVakRecords &records, const QString &language, const VersionedKey &node)
{
    const bool versioned = HasVersion(3.2);
    GetRecords(records, u"KAPITEL"_s,
               WithVersion(versioned, {versioned ? u"K_VSPRACH"_s : u"K_SPRACH"_s, u"K_VKNOTEN"_s}, u"K_VKNVER"_s),
               WithVersion(versioned, {language, node.number}, node.version));
}

void TVakDbs::ReadKapitelRowsOfDocument(TVakRecords &records, const QString &language, const VersionedKey &document)
{
    const bool versioned = HasVersion(3.2);
    // As with references between nodes, the document has its own language field from 3.2 on, and
    // the version is compared only there.
    GetRecords(records, u"KAPITEL"_s,
               WithVersion(versioned, {versioned ? u"K_DSPRACH"_s : u"K_SPRACH"_s, u"K_NR"_s}, u"K_NRVER"_s),
               WithVersion(versioned, {language, document.number}, document.version));
}

void TVakDbs::ReadOrders(TVakRecords &records, bool headers, const QString &orderId, const QString &user)
{
    QStringList fields;
    QStringList values;
    // Before 2.6 orders have no user, so the parameter is ignored and the orders of everybody are
    // read. An empty orderId likewise sets no condition.
    if (HasVersion(2.6)) {
        fields << u"B_USER"_s;
        values << user;
    }
    if (!orderId.isEmpty()) {
        fields << u"B_SATZID"_s;
        values << orderId;
    }
    GetRecords(records, headers ? u"BEST_H"_s : u"BESTELL"_s, fields, values);
}

bool TVakDbs::ReadOrderHeader(TVakRecord &record, const QString &user, const QString &orderId)
{
    return HasVersion(2.6) ? GetRecord(record, u"BEST_H"_s, {u"B_USER"_s, u"B_SATZID"_s}, {user, orderId})
                           : GetRecord(record, u"BEST_H"_s, {u"B_SATZID"_s}, {orderId});
}

QString TVakDbs::GetFieldEnumName(const QString &field)
{
    TVakRecord record;
    GetRecord(record, u"ENUMLINK"_s, {u"E_FELD"_s}, {field});
    return record.ValueOrEmpty(u"E_VALUE"_s);
}

QStringList TVakDbs::GetEnumNames()
{
    TVakRecords rows;
    GetAllRecords(rows, u"ENUM"_s);
    QStringList names;
    for (const TVakRecord &row : rows)
        names << row.ValueOrEmpty(u"E_NAME"_s);
    // An enumeration has a row for each of its tokens, so its name comes up repeatedly.
    names.sort();
    names.removeDuplicates();
    return names;
}

QString TVakDbs::GetEnumText(const QString &enumeration, const QString &token, const QString &language)
{
    TVakRecord record;
    if (!GetRecord(record, u"ENUM"_s, {u"E_NAME"_s, u"E_TOKEN"_s}, {enumeration, token}))
        return {};
    TVakMultiSprache texts;
    // E_TEXT holds the key of the texts; they are read together and the language is chosen from
    // them afterwards.
    ReadMultiSprache(texts, u"ENUM.E_TEXT"_s, record.ValueOrEmpty(u"E_TEXT"_s));
    return texts.GetText(language);
}
