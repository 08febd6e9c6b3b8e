#pragma once

#include "db/price_text.h"
#include "import/import_order.h"
#include "import/keyed_rows.h"

namespace Settings
{
// Of all prices that were imported: what the user can choose from.
inline const Setting<QStringList> priceCountries{u"USER\\Preis\\allLand"_s};
inline const Setting<QStringList> priceCurrencies{u"USER\\Preis\\allwkz"_s};
// Prices belong to no country.
inline const Setting<bool> pricesWithoutCountry{u"VIEWER\\Preis\\AltePreisDatei"_s, false};

// What the author chose last for the import.
inline const QString priceImportKey = u"PELMAR\\IMPORT\\Preise"_s;
inline const ImportKeys priceFiles{.files = priceImportKey + u"\\PreisDatei"_s,
                                   .format = priceImportKey + u"\\PreisFelderFormat"_s,
                                   .mapping = priceImportKey + u"\\PreisFelder"_s};
inline const Setting<bool> deleteOldPrices{priceImportKey + u"\\DeleteOld"_s, false};
inline const Setting<bool> pricesByOrderNumber{u"VIEWER\\Preis\\PreisAnBestNr"_s, false};
inline const Setting<bool> deletingPricesForbidden{u"PELMAR\\Rights\\Import\\Price\\DeleteNotAllowed"_s, false};
} // namespace Settings

struct PriceImportOptions {
    bool deleteOld = false;      // all prices go first
    bool withoutCountry = false; // the files name none
    bool byOrderNumber = false;  // a part is named by the number under which it is ordered
    bool zeroAsText = false;     // a price of 0 becomes the text that its country has for that
    // The catalogue can lack some or all of its parts; that is no failure, which would keep later updates out.
    bool isUpdate = false;
    bool isTrial = false; // nothing is stored
};

// What the columns can fill besides the fields of the table.
std::vector<AnzRec> PriceSystemFields();
// Adds a line for each problem.
void CheckPriceMapping(TVakDbs &database, const TExcelUmsetzListe &mapping, const PriceImportOptions &options,
                       QStringList &problems);

// Imports prices into the table PREISE: those of parts and, where the database has them, those of the order numbers in
// circuit diagrams, each for a country and a currency. New countries and currencies join the lists that the user can
// choose from.
class PriceImport
{
public:
    // Works inside the run, which must live as long.
    PriceImport(ImportRun &run, const ImportTable &prices, const PriceImportOptions &options);

    bool Execute();
    // Of the files: there are prices, and none of them names its country.
    bool LacksCountries() const;

private:
    struct Columns { // -1 where the files have none
        explicit Columns(const TExcelUmsetzListe &mapping);

        const int number;
        const int version;
        const int orderNumber;
        const int schematicOrderNumber;
        const int currency;
        const int price;
        const int country;
        const int mode;
    };

    bool ImportRow(int row, const QStringList &cells);
    bool FindMaterial(const QString &orderNumber, TVakRecord &price);
    bool CheckNumbers(int row, const QString &number, const QString &schematicNumber);
    std::optional<QString> FormatPrice(int row, const TVakRecord &record);
    QString CountryOf(const TVakRecord &price) const;
    void WarnOfOtherLists();
    bool Store(int row, ImportMode mode, const TVakRecord &price, const QStringList &keyFields, KeyedRows &rows);

    ImportRun &m_run;
    TVakDbs &m_database;
    ImportTable m_prices;
    const PriceImportOptions m_options;
    const Columns m_columns;
    const MappedTable m_tableFields;
    const QStringList m_materialKey;
    const QStringList m_schematicKey;
    TVakRecord m_emptyPrice; // with all fields that prices have in this database
    KeyedRows m_materialPrices;
    KeyedRows m_schematicPrices;

    TLandCodeRecs m_countries;
    QStringList m_found; // countries with their currencies, in the order of the files
    bool m_isFormatExplained = false;
};

// Options that the catalogue does not allow, or that it is too new for, have no effect.
struct PriceImportOrder : ImportOrder {
    void Check(TVakDbs &database, QStringList &problems) const override;
    bool Import(ImportRun &run) const override;

    // How the files are read, as a text that goes with them to other catalogues; other texts change nothing.
    QString GetFormat() const;
    void SetFormat(const QString &format);

    ImportTable prices;
    PriceImportOptions options;

protected:
    std::vector<const ImportTable *> GetTables() const override { return {&prices}; }
};
// With what the author chose last.
PriceImportOrder LoadPriceImportOrder(TVakConfig &config);
// Of the files that he chose last: before he publishes them he may import others, also of the same name.
void KeepPriceFormat(TVakConfig &config);

// Imports the prices that an update brings; none of those that are there is lost. Without a format the list is read as
// the last one that was imported here. What the report gets as warnings and errors concerns the file, not the parts
// that only other catalogues have.
bool RunPriceImport(TVakDbs &database, const QString &file, const QString &format, const QString &logFile,
                    RunReport &report);
// Tells the same of a file before it is published. Returns the format for those who get it: the one that was kept for
// it, or else for its name, or else the last one. Empty when nobody could import it.
QString CheckPriceUpdate(TVakDbs &database, const QString &file, RunReport &report);

// Lets people choose from all prices that are there, as after they came with whole tables. At first they see those that
// their author sees, if he is known.
void OfferStoredPrices(TVakDbs &database, RunReport &report, const QString &ofAuthor = {});
// Country and currency, such as "DE/EUR".
QString ReadChosenPrices(TVakConfig &config);

// Marks the day of the last import by a row that belongs to no part.
void WritePriceImportStamp(TVakDbs &database);

// When prices last came into a catalogue, see ContentTime: by price lists, or with whole tables.
void NotePriceTime(TVakDbs &database, const QStringList &files = {});
// Empty: nobody knows, as when others have written them. Catalogues of before version 3.1 do not tell it; theirs count
// as new.
QString ReadPriceTime(TVakDbs &database);
// Whether the last prices that came into the catalogue were those of this list.
bool HasPricesOf(TVakDbs &database, const QString &file);
