/*
 * Imports price lists from CSV text or spreadsheets and compares the rows of PREISE, the log and
 * the settings that an import changes. Columns get their meaning from a mapping in the
 * configuration, which tests replace before they import. Lists come in through three ways that
 * share these settings: the import run directly, the check and import of updates, and the wizard.
 * Much of what is tested is what must not happen: prices lost to a cancelled run, an incomplete
 * list or an empty row in the middle.
 */
#include "import/forms/price_wizard.h"
#include "import/price_import.h"

#include "import/saved_mapping.h"
#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/test_report.h"

#include "base/number_date_text.h"
#include "base/text_files.h"

#include <QAbstractButton>
#include <QLocale>
#include <QRegularExpression>

namespace
{
struct PriceImports : SampleForms {
    PriceImports()
    {
        // German number habits apply by default, while the lists mix comma and point. The default
        // locale holds for the whole process, so the destructor sets it back for the tests that
        // follow.
        QLocale::setDefault(QLocale(QLocale::German, QLocale::Germany));
        config.SetTimeStampLogFile(false);
        config.WriteInteger(key + u"FelderFormat\\Trennzeichen"_s, 1);
        // Without a heading the first row is data, and messages about the data count it as row 0.
        config.WriteBool(key + u"Felder\\Ueberschrift"_s, false);
        Map({u"MaterialNr"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s, u"Aktion beim Import"_s});
    }
    ~PriceImports() override { QLocale::setDefault(QLocale::c()); }

    // The position in the list is the column, and an empty entry is a column that is not read.
    // Rows may be shorter than the mapping, as most here are that have no action in the fifth
    // column.
    void Map(const QStringList &fields) { SaveMapping(config, key + u"Felder"_s, fields); }
    bool Import(const QByteArray &prices, const PriceImportOptions &options = {})
    {
        PriceImportOrder order = LoadPriceImportOrder(config);
        order.prices.files = {catalogue.folder.Write(u"prices.csv"_s, prices)};
        // The two flags are copied one by one, so whatever else the loaded options contain stays
        // as the configuration has it.
        order.options.deleteOld = options.deleteOld;
        order.options.isUpdate = options.isUpdate;
        order.log = {.fileName = log, .marksLines = true};
        const bool isStored = RunImportAlone(database, order).isStored;
        logged = ReadTextLines(log);
        return isStored;
    }
    // A row reads part|order number|country|currency|price. The default condition picks the parts
    // and order numbers that the tests import and leaves out the row $$$, which is not a price.
    QStringList Prices(const QString &condition = u"P_MATNR like 'T%' or P_EORDERNO <> ''"_s)
    {
        return Select(u"select P_MATNR || '|' || P_EORDERNO || '|' || P_IDKEY || '|' || P_WKZ || '|' || P_PREIS from "
                      "PREISE where "_s +
                      condition + u" order by P_MATNR, P_EORDERNO, P_IDKEY, P_WKZ"_s);
    }

    // The key ends without a backslash because it is the beginning of a name: with "Felder" added
    // it becomes PreisFelder.
    const QString key = u"PELMAR\\IMPORT\\Preise\\Preis"_s;
    const QString log = catalogue.folder.Path(u"run.log"_s);
    QStringList logged;
};
} // namespace

TEST_F(PriceImports, ChangeThePricesThatTheFileNames)
{
    // T1 for DE occurs twice and the later row wins, 13 over 12,5. The update for T3 changes
    // nothing, since it applies to an existing price and there is none.
    EXPECT_TRUE(Import("T1;12,5;EUR;DE\nT1;9;EUR;AT\nT2;0.99;EUR;DE\nT3;7;EUR;DE;update\nT1;13;EUR;DE\n"));
    EXPECT_EQ(Prices(), (QStringList{u"T1||AT|EUR|9"_s, u"T1||DE|EUR|13"_s, u"T2||DE|EUR|0.99"_s}));
    // The action is recognised in any case and with spaces around it. DELETE needs no price, as
    // for T2, and does no harm where nothing is stored, as for T4. DELETE_H leaves the 14 of T1 in
    // place.
    EXPECT_TRUE(Import("T1;14;EUR;DE; Update \nT2;;EUR;DE;DELETE\nT4;1;EUR;DE;DELETE\n"
                       "T4;2;EUR;DE;DELETE_H\nT1;2;EUR;DE;DELETE_H\n"));
    EXPECT_EQ(Prices(), (QStringList{u"T1||AT|EUR|9"_s, u"T1||DE|EUR|14"_s}));
    // The row $$$ holds the stamp of the import in the place of a country.
    EXPECT_EQ(Prices(u"P_MATNR = '$$$'"_s), QStringList(u"$$$||"_s + NowStamp(false) + u"|$$$|"_s));
    EXPECT_EQ(logged.filter(u"[E]"_s) + logged.filter(u"[W]"_s), QStringList());
}

TEST_F(PriceImports, WarnOfWhatLooksLikeThousands)
{
    // A point followed by exactly three digits could be meant as thousands, so 1.200 is warned of
    // but still imported. 1.20 has two digits after the point, and 0,125 has a comma.
    EXPECT_TRUE(Import("T1;1.200;EUR;DE\nT2;1.20;EUR;DE\nT3;0,125;EUR;DE\n"));
    const QStringList warnings = logged.filter(u"[W]"_s);
    ASSERT_EQ(warnings.size(), 1);
    EXPECT_TRUE(warnings.first().contains(u"1.200"_s)) << qPrintable(warnings.first());
}

TEST_F(PriceImports, OfferPricesWithoutACountry)
{
    EXPECT_TRUE(Import("T1;5;EUR;\nT2;6;EUR;XX\n"));
    EXPECT_EQ(logged.filter(u"[W]"_s).filter(u"DE/EUR"_s).size(), 1); // which everybody goes on with
    const TLandCodeRecs countries = [&] {
        TLandCodeRecs list;
        list.LoadFromConfig(config);
        return list;
    }();
    ASSERT_TRUE(countries.HasLand(u"XX"_s));
    // An empty country column can be read back under XX. T1 has the column empty and T2 has XX
    // written out, and both have to be found.
    TVakRecord price;
    for (const QString &part : {u"T1"_s, u"T2"_s})
        EXPECT_TRUE(database.ReadPriceRecord(price, {part}, u"XX"_s, u"EUR"_s)) << qPrintable(part);
}

TEST_F(PriceImports, RejectWrongRowsAndKeepWhatIsStored)
{
    EXPECT_TRUE(Import("T1;12,5;EUR;DE\nT2;3;EUR;DE\n"));
    const QByteArray tooLong(100, 'T');
    // Counting from 0, rows 0 to 3 are wrong in their data and row 4 is not valid UTF-8. Row 5 is
    // good. Row 6 is empty and ends the list, so the price 5 behind it is not read.
    const QByteArray rows = "T1;1.234,5;EUR;DE\n"
                            "T1;auf Anfrage;EUR;DE\n"
                            ";5;EUR;DE\n" +
                            tooLong +
                            ";5;EUR;DE\n"
                            "T2;\xFF\xFE;EUR;DE\n"
                            "T2;4;EUR;DE\n"
                            ";;;\n"
                            "T2;5;EUR;DE\n";
    // The bytes FF FE are an error only when the text is read as UTF-8, so the setting must
    // precede this import.
    config.WriteBool(key + u"FelderFormat\\AnsiAsUTF8"_s, true);
    EXPECT_TRUE(Import(rows));
    // T1 keeps the 12.50 of the first import because both of its new rows were rejected, and T2
    // has the 4 from row 5.
    EXPECT_EQ(Prices(), (QStringList{u"T1||DE|EUR|12.50"_s, u"T2||DE|EUR|4"_s}));
    EXPECT_EQ(
        logged.filter(u"[E]"_s),
        (QStringList{
            u"[E] Fehler in Importdaten Zeile: 0 Preis zu Materialnummer T1 = 1.234,5 im falschen Zahlenformat"_s,
            u"[E] Fehler in Importdaten Zeile: 1 Preis zu Materialnummer T1 = auf Anfrage im falschen Zahlenformat"_s,
            u"[E] Fehler in Importdaten Zeile: 2 Materialnummer darf nicht leer sein"_s,
            u"[E] Fehler in Importdaten Zeile: 3 \""_s + QString::fromLatin1(tooLong) +
                u"\" ist zu lang für das Feld Materialnummer"_s,
            u"[E] Fehler in Importdatei bei Spalte 2, Zeile 5"_s}));
}

TEST_F(PriceImports, BelongToOrderNumbersToo)
{
    Insert(u"MAT"_s, {{u"M_MATNR"_s, u"T7"_s}, {u"M_VER"_s, u"A"_s}, {u"M_BESTNR"_s, u"B7"_s}});
    Map({u"Preis EBestNr"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s, u"MaterialNr"_s});
    // The row of E2 also names part T2 and gives a price to both. The third row has neither
    // number, which is the one error expected below.
    EXPECT_TRUE(Import("E1;1;EUR;DE\nE2;2;EUR;DE;T2\n;3;EUR;DE\nE1;4;EUR;DE\n"));
    EXPECT_EQ(Prices(), (QStringList{u"|E1|DE|EUR|4"_s, u"|E2|DE|EUR|2"_s, u"T2||DE|EUR|2"_s}));
    EXPECT_EQ(logged.filter(u"[E]"_s).size(), 1);

    // From here on an order number is looked up in MAT and the price goes to the part found: B7
    // leads to T7 in version A. B8 leads to no part, so it gets a warning and no price.
    config.WriteBool(u"VIEWER\\Preis\\PreisAnBestNr"_s, true);
    Map({u"Preis BestNr"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s});
    EXPECT_TRUE(Import("B7;5;EUR;DE\nB8;6;EUR;DE\n"));
    EXPECT_EQ(Prices(u"P_MATNR = 'T7' and P_MVER = 'A'"_s), QStringList(u"T7||DE|EUR|5"_s));
    EXPECT_EQ(
        logged.filter(u"[W]"_s),
        QStringList(u"[W] Hinweis zu Preise: Für Materialnummer/Bestellnummer B8 wurde kein Material gefunden."_s));
    // Lists of a whole company consist mostly of other parts.
    EXPECT_TRUE(Import("B7;5;EUR;DE\nB8;6;;\nB9;auf Anfrage;EUR;DE\n;;;\nB8;6;EUR;DE\n", {.deleteOld = true}));
    // B8 without a currency and B9 without a number would be errors for a known part. As neither
    // belongs to one, the log stays free of them.
    EXPECT_EQ(logged.filter(u"[E]"_s), QStringList());
}

// The dealer cannot mend a list, its author can.
TEST_F(PriceImports, OfUpdatesAreCheckedAsTheirReadersImportThem)
{
    Insert(u"MAT"_s, {{u"M_MATNR"_s, u"T7"_s}, {u"M_VER"_s, {}}, {u"M_BESTNR"_s, u"B7"_s}});
    config.WriteBool(u"VIEWER\\Preis\\PreisAnBestNr"_s, true);
    Map({u"Preis BestNr"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s});
    // The first row earns the warning about thousands and the second lacks its currency. B8
    // belongs to no part, and neither reader is told about it.
    const QString list = catalogue.folder.Write(u"list.csv"_s, "B7;1.200;EUR;DE\nB7;5;;DE\nB8;6;EUR;DE\n");
    const QStringList before = Prices(u"1 = 1"_s);
    TestReport author;
    // The check has to come first: it must leave the prices as they are, while the import after it
    // stores some.
    CheckPriceUpdate(database, list, author);
    EXPECT_EQ(Prices(u"1 = 1"_s), before);
    TestReport dealer;
    EXPECT_TRUE(RunPriceImport(database, list, {}, log, dealer));
    for (const TestReport *report : {&author, &dealer}) {
        QStringList problems = report->messages.filter(QRegularExpression(u"^\\[[WE]\\] "_s));
        // A message that reads "[W] [W] text" is cut to "[W] text", so that both reports can be
        // compared with the same list.
        problems.replaceInStrings(QRegularExpression(u"^(\\[.\\] )\\1"_s), u"\\1"_s); // the dealer's log has marks
        EXPECT_EQ(problems, (QStringList{u"[W] Zeile 0: Der Preis 1.200 hat einen Dezimalpunkt, keine Tausender"_s,
                                         u"[E] Fehler in Importdaten Zeile: 1 Währungskürzel darf nicht leer sein"_s}))
            << qPrintable(report->messages.join(u'\n'));
    }
}

TEST_F(PriceImports, AddNewCountriesToThoseThatTheUserChoosesFrom)
{
    config.Write(Settings::priceCountries, {u"DE"_s});
    // New countries are added behind DE in the order of the rows, and AT, which comes twice, is
    // added once.
    EXPECT_TRUE(Import("T1;1;EUR;AT\nT1;1;SEK;SE\nT1;1;USD;USA\nT1;1;EUR;AT\n"));
    EXPECT_EQ(config.Read(Settings::priceCountries), (QStringList{u"DE"_s, u"AT"_s, u"SE"_s, u"USA"_s}));
    TLandCodeRecs countries;
    countries.LoadFromConfig(config);
    ASSERT_TRUE(countries.HasLand(u"SE"_s));
    EXPECT_EQ(countries.GetCurrencyCode(u"SE"_s), u"SEK"_s);
    EXPECT_FALSE(countries.HasLand(u"USA"_s)); // longer than such a code is
    EXPECT_EQ(logged.filter(u"Liste der"_s).size(), 2) << qPrintable(logged.join(u'\n'));

    // The krona can still be chosen beside the euro.
    EXPECT_TRUE(Import("T1;1;EUR;SE\n"));
    countries.LoadFromConfig(config);
    const int count = countries.Count();
    EXPECT_EQ(countries.GetCurrencyCode(u"SE"_s), u"SEK"_s);
    // A second currency for a known country becomes a further entry at the end. Looking up SE
    // still gives SEK, because the earlier entry stays in front.
    EXPECT_EQ(countries.GetItem(count - 1)->Wkz, u"EUR"_s);
    // Both pairs are known by now, so the number of entries must not grow.
    EXPECT_TRUE(Import("T1;1;EUR;SE\nT1;1;SEK;SE\n"));
    countries.LoadFromConfig(config);
    EXPECT_EQ(countries.Count(), count);

    // Replacing the old prices also replaces the countries to choose from, which leaves CH alone.
    EXPECT_TRUE(Import("T1;2;CHF;CH\n", {.deleteOld = true}));
    EXPECT_EQ(Prices(u"P_MATNR <> '$$$'"_s), QStringList(u"T1||CH|CHF|2"_s));
    EXPECT_EQ(config.Read(Settings::priceCountries), QStringList(u"CH"_s));
    // This right outweighs deleteOld: T1 from the import before is still there beside T2.
    config.WriteBool(u"PELMAR\\Rights\\Import\\Price\\DeleteNotAllowed"_s, true);
    EXPECT_TRUE(Import("T2;2;EUR;DE\n", {.deleteOld = true}));
    EXPECT_EQ(Prices().size(), 2);

    // The country in the file is ignored with this setting, so T3 is stored with an empty one
    // although its row says DE.
    config.Write(Settings::pricesWithoutCountry, true);
    EXPECT_TRUE(Import("T3;3;EUR;DE\n"));
    EXPECT_EQ(Prices().last(), u"T3|||EUR|3"_s);
}

TEST_F(PriceImports, ChooseOnceWhatEverybodySeesAtFirst)
{
    config.SetFileForKey(u"USER"_s, catalogue.folder.Path(u"user.cfg"_s), true);
    // While this object exists the user's own settings are out of the way, and what is read is
    // what applies to everybody.
    const WithoutUserFile ofAll(config);
    // The cases show the preference. DE is chosen if the list has it, even behind AT. Otherwise a
    // country with the euro is taken, IT before CH, and failing that the first row, US. A list
    // without countries gives XX.
    for (const auto &[prices, country, currency] :
         {std::tuple("T1;1;EUR;AT\nT1;1;EUR;DE\n", u"DE"_s, u"EUR"_s),
          std::tuple("T1;1;CHF;CH\nT1;1;EUR;IT\n", u"IT"_s, u"EUR"_s),
          std::tuple("T1;1;USD;US\nT1;1;GBP;GB\n", u"US"_s, u"USD"_s), std::tuple("T1;1;EUR;\n", u"XX"_s, u"EUR"_s)}) {
        for (const QString &key : {Settings::priceCountry.key, Settings::currency.key})
            config.DeleteKey(key);
        // The second list has DE, the favourite, but must not change what the first one chose.
        for (const QByteArray &list : {QByteArray(prices), QByteArray("T1;1;EUR;DE\n")}) {
            // The user's file is active during the import and switched off for reading, so the
            // choice must have gone into the common settings to be seen.
            config.SetFileDisabled(u"USER"_s, false);
            EXPECT_TRUE(Import(list, {.deleteOld = true}));
            config.SetFileDisabled(u"USER"_s, true);
            EXPECT_EQ(config.Read(Settings::priceCountry), country) << prices;
            EXPECT_EQ(config.GetCurrency(), currency) << prices;
        }
    }
}

TEST_F(PriceImports, StoreNothingUnlessAllColumnsAreThere)
{
    const QStringList before = Prices(u"1 = 1"_s);
    // The imports here ask for the old prices to be deleted, so a mapping that was checked too
    // late would show as missing prices.
    const auto expectProblem = [&](const QStringList &fields, const QString &problem) {
        Map(fields);
        EXPECT_FALSE(Import("T1;1;EUR;DE\n", {.deleteOld = true}));
        EXPECT_FALSE(logged.filter(problem).isEmpty()) << qPrintable(logged.join(u'\n'));
        EXPECT_EQ(Prices(u"1 = 1"_s), before);
    };
    expectProblem({u"MaterialNr"_s, u"Preis Preis"_s, {}, u"Preis LKZ"_s}, u"Das Feld \"Währungskürzel\""_s);
    // A part number is not required as such; an order number would do, and the message names both.
    expectProblem({{}, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s},
                  u"\"Materialnummer\" oder \"Bestellnummer Schaltpläne\""_s);
}

// The settings are as old as the medium, and nobody there can change them.
TEST_F(PriceImports, OfUpdatesReadColumnsAsTheyWereAssigned)
{
    const QString fromB = PathMap::FromNative(QStringLiteral(SOURCE_DIR "/tests/import/files/xlwt.xls"));
    config.Write(Settings::pricesWithoutCountry, true);
    // Columns C to E are skipped and the currency is read from F. The mapping has no country,
    // which the setting above allows.
    Map({u"MaterialNr"_s, u"Preis Preis"_s, {}, {}, {}, u"Preis WKZ"_s});
    EXPECT_TRUE(RunPriceImport(database, fromB, {}, log, RunReport::None()));
    // The cell in F holds a truth value, and its text "True" is stored as the currency.
    EXPECT_EQ(Prices(u"P_MATNR = '0815'"_s), QStringList(u"0815|||True|12.50"_s));
}

// Authors publish lists after they have imported others, and some before they are valid.
TEST_F(PriceImports, KnowHowEachListIsRead)
{
    const auto apply = [&](const QString &file) {
        // The wizard takes its file from the settings. Applying without an import is enough to
        // have it remember how this file is read.
        config.WriteFileNameList(Settings::priceFiles.files, {file});
        WhenModal([](QDialog &window) {
            for (const QString &name : {u"btnUebernehmen"_s, u"btnSchliessen"_s})
                Find<QAbstractButton>(window, name).click();
        });
        ShowPriceImport(&owner);
    };
    const QString list = catalogue.folder.Write(u"prices.csv"_s, "T1;13;EUR;DE\n");
    apply(list);
    const QString withoutCountry = catalogue.folder.Write(u"all/prices.csv"_s, "T1;13;EUR;\n");
    EXPECT_EQ(CheckPriceUpdate(database, withoutCountry, RunReport::None()), QString()); // it may have lost them
    apply(withoutCountry);
    // The same file gave an empty text before it was applied. Now that its assignment is
    // remembered, the missing country is accepted.
    EXPECT_NE(CheckPriceUpdate(database, withoutCountry, RunReport::None()), QString());
    // The name equals that of the first list but the folder and the columns differ, so the
    // remembered format must belong to the path and not to the name alone.
    const QString sameName = catalogue.folder.Write(u"CH/prices.csv"_s, "T1;CHF;14;15\n");
    config.Write(Settings::pricesWithoutCountry, true);
    Map({u"MaterialNr"_s, u"Preis WKZ"_s, {}, u"Preis Preis"_s});
    apply(sameName);
    config.Write(Settings::pricesWithoutCountry, false); // as by the choice of a price list
    const QString corrected = catalogue.folder.Write(u"new/prices.csv"_s, "T1;CHF;14;16\n");
    // The text holds the separator, eight digits and then one field per column, with nothing
    // between two slashes where a column is skipped.
    EXPECT_EQ(CheckPriceUpdate(database, sameName, RunReport::None()),
              u"PriceFormat=;/00001001/MaterialNr/Preis WKZ//Preis Preis"_s);
    EXPECT_EQ(CheckPriceUpdate(database, corrected, RunReport::None()), QString()); // it can have countries by now
    // The current settings are changed completely here. The first list must still give the format
    // with which it was applied, whereas a list that was not applied gets the current one, with
    // tabs.
    config.WriteInteger(key + u"FelderFormat\\Trennzeichen"_s, 0);
    config.WriteBool(key + u"FelderFormat\\Hochkommata"_s, true);
    config.WriteBool(u"VIEWER\\Preis\\PreisAnBestNr"_s, true);
    Map({u"Preis BestNr"_s, {}, u"PREISE.P_MVER"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s});
    const QString format = CheckPriceUpdate(database, list, RunReport::None());
    EXPECT_EQ(format, u"PriceFormat=;/00001000/MaterialNr/Preis Preis/Preis WKZ/Preis LKZ/Aktion beim Import"_s);
    const QString other = catalogue.folder.Write(u"other.csv"_s, "B7\t\t5\tEUR\tDE\n");
    const QString otherFormat = CheckPriceUpdate(database, other, RunReport::None());
    EXPECT_EQ(otherFormat, u"PriceFormat=Tab/10001010/Preis BestNr//PREISE.P_MVER/Preis Preis/Preis WKZ/Preis LKZ"_s);

    PriceImportOrder order;
    // The first format comes again at the end to show that nothing of the one in between remains,
    // neither its columns nor its digits.
    for (const QString &text : {otherFormat, format, otherFormat}) {
        order.SetFormat(text);
        // Text that is not a format must leave the order unchanged.
        order.SetFormat(u"DE"_s); // another column of a list of updates
        EXPECT_EQ(order.GetFormat(), text);
    }
}

// A title with an empty row below it is a usual beginning of a price list.
TEST_F(PriceImports, KeepTheOldPricesWhenAnEmptyRowHidesTheNewOnes)
{
    const QStringList before = Prices(u"1 = 1"_s);
    // If there were no prices to begin with, the comparisons with this list would hold even after
    // a loss.
    ASSERT_FALSE(before.isEmpty());
    // T2 becomes a part of this catalogue, so a row about it behind the empty one counts as a row
    // of the table and not as a note.
    Insert(u"MAT"_s, {{u"M_MATNR"_s, u"T2"_s}, {u"M_VER"_s, {}}});
    // Reading stops at row 0, so deleting the old prices would leave none. The import refuses and
    // says that 2 rows were not read.
    EXPECT_FALSE(Import(";;;\nT1;1;EUR;DE\nT2;1;EUR;DE\n", {.deleteOld = true}));
    EXPECT_EQ(Prices(u"1 = 1"_s), before);
    EXPECT_EQ(
        logged.filter(u"["_s),
        QStringList(u"[E] Zeile 0 ist leer und beendet die Datei. Nicht eingelesen wurden die Zeilen dahinter: 2. "
                    "Darunter sind Zeilen der Tabelle. Die Datenbank bleibt, wie sie ist."_s))
        << qPrintable(logged.join(u'\n'));
    // Merged cells have the currency only once.
    EXPECT_FALSE(Import("T1;1;EUR;DE\nT2;1;;\nT3;1;;\n", {.deleteOld = true}));
    EXPECT_EQ(Prices(u"1 = 1"_s), before);
    // Notes and sums do no harm, nor do parts of other catalogues.
    EXPECT_TRUE(Import("T1;1;EUR;DE\n;;;\nSumme;1;;\nSumme;1;EUR;\nStand 2026;;;\n", {.deleteOld = true}));
    EXPECT_EQ(Prices(), QStringList(u"T1||DE|EUR|1"_s));
    // Nothing is there to be changed any more.
    EXPECT_FALSE(Import("T1;1;EUR;DE;UPDATE\n", {.deleteOld = true}));
    // With the old prices deleted, an update would find nothing to change and the table would end
    // up empty. The import is refused and T1 stays.
    EXPECT_EQ(Prices(), QStringList(u"T1||DE|EUR|1"_s));
    // An update without any prices must not keep the later ones out.
    EXPECT_TRUE(Import("\n", {.isUpdate = true}));
}

TEST_F(PriceImports, LeaveEverythingAsItWasWhenTheyAreCancelled)
{
    const QStringList before = Prices(u"1 = 1"_s);
    const QStringList countries = config.Read(Settings::priceCountries);
    // The list must be long enough for the cancelling to fall in the middle of the writing.
    QByteArray rows;
    for (int i = 0; i < 30'000; ++i)
        rows += 'T' + QByteArray::number(i) + ";1;EUR;AT\n";
    // The table is put together by hand because this test needs the run and its report, which it
    // cancels from within.
    ImportTable table{.files = {catalogue.folder.Write(u"prices.csv"_s, rows)},
                      .textOptions = {.Separator = u";"_s},
                      .hasHeader = false};
    table.mapping.LoadFromConfig(config, key + u"Felder\\Felder"_s);
    TestReport impatient;
    // The cancelling waits until more than 1000 prices are stored, so that there is something to
    // undo. The text is looked at first, which spares the query when no records are being counted.
    impatient.onShow = [&] {
        if (impatient.text.contains(u"Datensätze"_s) && Prices().size() > 1000)
            impatient.Cancel();
    };
    ImportRun run(database, impatient);
    EXPECT_FALSE(run.Execute([&] { return PriceImport(run, table, {.deleteOld = true}).Execute(); }));
    EXPECT_EQ(Prices(u"1 = 1"_s), before);
    // Undoing the database does not restore settings, so AT must not have been added to the
    // countries before the import was complete.
    EXPECT_EQ(config.Read(Settings::priceCountries), countries);
}
