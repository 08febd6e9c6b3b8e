#include "import/forms/price_wizard.h"

#include "import/saved_mapping.h"
#include "support/sample_forms.h"

#include "base/number_date_text.h"
#include "base/text_files.h"

#include <QLocale>

namespace
{
struct PriceImports : SampleForms {
    PriceImports()
    {
        QLocale::setDefault(QLocale(QLocale::German, QLocale::Germany));
        config.SetTimeStampLogFile(false);
        config.WriteInteger(key + u"FelderFormat\\Trennzeichen"_s, 1);
        config.WriteBool(key + u"Felder\\Ueberschrift"_s, false);
        Map({u"MaterialNr"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s, u"Aktion beim Import"_s});
    }
    ~PriceImports() override { QLocale::setDefault(QLocale::c()); }

    void Map(const QStringList &fields) { SaveMapping(config, key + u"Felder"_s, fields); }
    bool Import(const QByteArray &prices, PriceImportRun run = {})
    {
        run.files = catalogue.folder.Write(u"prices.csv"_s, prices);
        run.logFile = log;
        const bool isStored = RunPriceImport(owner, run);
        logged.clear();
        for (TUnicodeFileReader reader(log); !reader.Eof();)
            logged << reader.ReadLine();
        return isStored;
    }
    QStringList Prices(const QString &condition = u"P_MATNR like 'T%' or P_EORDERNO <> ''"_s)
    {
        return Select(u"select P_MATNR || '|' || P_EORDERNO || '|' || P_IDKEY || '|' || P_WKZ || '|' || P_PREIS from "
                      "PREISE where "_s +
                      condition + u" order by P_MATNR, P_EORDERNO, P_IDKEY, P_WKZ"_s);
    }

    const QString key = u"PELMAR\\IMPORT\\Preise\\Preis"_s;
    const QString log = catalogue.folder.Path(u"log.txt"_s);
    QStringList logged;
};
} // namespace

TEST_F(PriceImports, ChangeThePricesThatTheFileNames)
{
    EXPECT_TRUE(Import("T1;12,5;EUR;DE\nT1;9;EUR;AT\nT2;0.99;EUR;DE\nT3;7;EUR;DE;update\nT1;13;EUR;DE\n"));
    EXPECT_EQ(Prices(), (QStringList{u"T1||AT|EUR|9"_s, u"T1||DE|EUR|13"_s, u"T2||DE|EUR|0.99"_s}));
    EXPECT_TRUE(Import("T1;14;EUR;DE; Update \nT2;;EUR;DE;DELETE\nT4;1;EUR;DE;DELETE\nT4;2;EUR;DE;DELETE_H\n"));
    EXPECT_EQ(Prices(), (QStringList{u"T1||AT|EUR|9"_s, u"T1||DE|EUR|14"_s}));
    EXPECT_EQ(Prices(u"P_MATNR = '$$$'"_s), QStringList(u"$$$||"_s + NowStamp(false) + u"|$$$|"_s));
    EXPECT_EQ(logged.filter(u"[E]"_s) + logged.filter(u"[W]"_s), QStringList());
}
