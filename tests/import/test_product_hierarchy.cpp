#include "import/forms/product_hierarchy_wizard.h"
#include "import/product_hierarchy_import.h"

#include "serialstart/product_hierarchy.h"

#include "import/saved_mapping.h"
#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QListWidget>
#include <QPlainTextEdit>

namespace
{
struct ProductHierarchy : SampleForms {
    ProductHierarchy()
    {
        config.SetTimeStampLogFile(false);
        Map(u"NavFelder"_s, {u"SYS_EBENE1"_s, u"SYS_EBENE2"_s, u"SYS_EBENE3"_s, u"P_MODNO"_s});
        Map(u"NavTxtFelder"_s, {u"P_KEY"_s, LanguageColumn, u"U_PRODTEXT.P_TEXT"_s, u"P_PICTO"_s});
        for (const auto name : {"NavFelderAscii"_L1, "NavTxtFelderAscii"_L1})
            config.WriteInteger(key + name + "\\Trennzeichen"_L1, 1);
    }

    void Map(const QString &name, const QStringList &fields) { SaveMapping(config, key + name, fields); }
    ImportResult Import(const QString &hierarchy, const QString &texts)
    {
        ProductImportOrder order = LoadProductImportOrder(config);
        order.hierarchy.files = SplitFileListText(hierarchy);
        order.texts.files = SplitFileListText(texts);
        order.log = {.fileName = log, .marksLines = true};
        const ImportResult result = RunImportAlone(database, order);
        logged = ReadTextLines(log);
        return result;
    }
    QStringList LoggedErrors() const { return logged.filter(u"[E] "_s); }
    QStringList Products()
    {
        return Select(u"select P_PARID || '|' || P_KEYID || '|' || P_KEY || '|' || coalesce(P_MODNO, '') || '|' || "
                      "P_SORT from U_PRODUCTS order by cast(P_KEYID as int)"_s);
    }

    const QString key = u"Plugin\\SerialStart\\General\\Import\\ProductHierarchy\\"_s;
    const QString log = catalogue.folder.Path(u"run.log"_s);
    QStringList logged;
    const QString models = catalogue.folder.Write(u"models.csv"_s, "Firma;Gruppe;Modell;Baugruppe\n"
                                                                   "NEU;LADER;L1;HL.20\n"
                                                                   "NEU;;L3;HL.20\n"
                                                                   "NEU;LADER;L2;HL.25\n"
                                                                   "NEU;LADER;L1;HL.25\n"
                                                                   "LANG;LANG;" +
                                                                       QByteArray(60, 'x') +
                                                                       ";HL.20\n"
                                                                       "ALT;LADER;A1;RL.40\n"
                                                                       ";;;\n"
                                                                       "Summe: 6;;;\n"
                                                                       "Stand:;2026;12;31\n");
    const QString texts = catalogue.folder.Write(u"texts.csv"_s, "Schluessel;Sprache;Text;Bild\n"
                                                                 "NEU;DE;Neue Firma;HL\n"
                                                                 "NEU;EN;New company;\n"
                                                                 ";DE;Ohne;\n"
                                                                 "ALT;;Ohne Sprache;\n"
                                                                 "ALT;DE;Alte Firma;\n");
};
} // namespace

TEST_F(ProductHierarchy, ReplacesTheProductsOfTheViewer)
{
    const ImportResult result = Import(models, texts);
    EXPECT_TRUE(result.isStored);
    EXPECT_EQ(result.errors, 4);
    EXPECT_EQ(LoggedErrors(),
              (QStringList{u"[E] Fehler in Importdaten Zeile: 3 Ebene 2 wurde nicht zugeordnet oder ist leer"_s,
                           u"[E] Fehler in Importdaten Zeile: 6 \""_s + QString(60, u'x') +
                               u"\" ist zu lang für das Feld Produktschlüssel"_s,
                           u"[E] Fehler in Importdaten Zeile: 4 Schlüssel darf nicht leer sein"_s,
                           u"[E] Fehler in Importdaten Zeile: 5 Sprachkürzel darf nicht leer sein"_s}))
        << qPrintable(logged.join(u'\n'));
    EXPECT_EQ(logged.filter(u"hatte schon"_s), QStringList(u"[W] Zeile 5: NEU / LADER / L1 hatte schon die Baugruppe "
                                                           "HL.20. Die letzte Zeile gilt."_s));
    // Rejected rows leave nothing, and a model that comes again is the same one.
    EXPECT_EQ(Products(),
              (QStringList{u"0|1|NEU||00001"_s, u"1|2|LADER||00001"_s, u"2|3|L1|HL.25|00003"_s, u"2|4|L2|HL.25|00002"_s,
                           u"0|5|ALT||00002"_s, u"5|6|LADER||00001"_s, u"6|7|A1|RL.40|00001"_s}))
        << qPrintable(Products().join(u'\n'));
    const std::vector<TProductNode> companies = ReadProducts(database, u"0"_s, u"EN"_s);
    ASSERT_EQ(companies.size(), 2);
    EXPECT_EQ(companies[0].text, u"New company"_s);
    EXPECT_EQ(companies[0].picture, u"HL"_s); // only one of its rows names it
    EXPECT_EQ(companies[1].text, u"Alte Firma"_s);
}

// At night nobody sees what another system has written.
TEST_F(ProductHierarchy, StayWhenNothingSensibleTakesTheirPlace)
{
    ASSERT_TRUE(Import(models, texts).isStored);
    const QStringList names = Select(u"select P_KEY from U_PRODTEXT"_s);
    const QByteArray heading = "Schluessel;Sprache;Text;Bild\n";
    const std::pair<QByteArray, QString> cases[] = {
        {"", u"enthalten die Dateien nichts"_s},
        {heading, u"enthalten die Dateien nichts"_s},
        {"<html>\n<body>Error</body>\n</html>\n", u"Keiner der Texte"_s},
        {heading + "NEU;D;Neue Firma;\nNEU;E;New company;\n", u"keine Sprache \"E\""_s},
        {heading + "NEU;DE;Neue Firma;\n;DE;Ohne;\n", u"1 von 2 Zeilen sind fehlerhaft"_s},
        {heading + "NEU;DE;Neue Firma;\n;;;\nALT;DE;Alte Firma;\n", u"Darunter sind Zeilen der Tabelle"_s},
        {"PK\x03\x04 another program's spreadsheet", u"texts"_s}};
    for (const auto &[content, problem] : cases) {
        EXPECT_FALSE(Import(models, catalogue.folder.Write(u"texts.csv"_s, content)).isStored) << content.constData();
        EXPECT_FALSE(logged.filter(problem).isEmpty()) << qPrintable(logged.join(u'\n'));
        EXPECT_EQ(Select(u"select P_KEY from U_PRODTEXT"_s), names);
    }
}

TEST_F(ProductHierarchy, StayWhenMachinesFollowAnEmptyRow)
{
    const QStringList products = Products();
    EXPECT_FALSE(Import(catalogue.folder.Write(u"models.csv"_s, "Firma;Gruppe;Modell;Baugruppe\nNEU;LADER;L1;HL.20\n"
                                                                ";;;\nSumme:;1;LADER;\nNEU;LADER;L2;HL.25\n"),
                        texts)
                     .isStored);
    EXPECT_EQ(Products(), products);
}

TEST_F(ProductHierarchy, ReadsSeveralFilesAsOne)
{
    const QString more = catalogue.folder.Write(u"more.csv"_s, "Firma;Gruppe;Modell;Baugruppe\nALT;LADER;A2;RL.40\n");
    EXPECT_TRUE(Import(u'<' + models + u'|' + more + u'>', texts).isStored);
    EXPECT_EQ(Products().last(), u"6|8|A2|RL.40|00002"_s);
}

TEST_F(ProductHierarchy, TouchesNothingBeforeFilesAndColumnsAreInOrder)
{
    const QStringList products = Products();
    const auto expectProblem = [&](const ImportResult &result, const QString &problem) {
        EXPECT_FALSE(result.isStored);
        EXPECT_GT(result.errors, 0);
        EXPECT_FALSE(logged.filter(problem).isEmpty()) << qPrintable(logged.join(u'\n'));
        EXPECT_EQ(Products(), products);
    };
    expectProblem(Import(models, {}), u"Bitte wählen Sie mindestens eine Datei aus!"_s);
    expectProblem(Import(u'<' + models + u"|missing.csv>"_s, texts), u"missing.csv"_s);
    Map(u"NavFelder"_s, {u"SYS_EBENE1"_s, u"SYS_EBENE2"_s});
    expectProblem(Import(models, texts), u"Das Feld \"Baugruppe\" wurde nicht zugeordnet!"_s);
}

TEST_F(ProductHierarchy, HasSettingsForEachVariantAndGoesOnWithTheLastOne)
{
    config.AddVariant(u"Werk2"_s);
    {
        const QScopedValueRollback variant(config.WriteVariant, u"Werk2"_s);
        Map(u"NavFelder"_s, {u"SYS_EBENE1"_s, u"SYS_EBENE2"_s, {}, u"P_MODNO"_s});
    }
    WhenModal([&](QDialog &window) {
        const auto click = [&](const QString &name) { Find<QAbstractButton>(window, name).click(); };
        Find<QListWidget>(window, u"ListBox"_s).setCurrentRow(1);
        click(u"btnWeiter"_s);
        EXPECT_TRUE(Find<QWidget>(window, u"FneProductHierarchy"_s).isVisible());
        click(u"btnZurueck"_s);
        EXPECT_TRUE(Find<QWidget>(window, u"ListBox"_s).isVisible());
        click(u"btnUebernehmen"_s);
        click(u"btnSchliessen"_s);
    });
    ShowProductHierarchyImport(&owner);
    EXPECT_TRUE(Import(models, texts).isStored);
    EXPECT_EQ(logged.first(), u"Importiere Navigationsstruktur (Variante: Werk2)"_s);
    EXPECT_EQ(Products().value(1), u"1|2|LADER|HL.25|00003"_s) << qPrintable(Products().join(u'\n'));
}

TEST_F(ProductHierarchy, IsImportedByAPersonPageByPage)
{
    Map(u"NavFelder"_s, {});
    config.WriteFileNameList(key + u"NavFileNames"_s, {models});
    config.WriteFileNameList(key + u"NavTxtFileNames"_s, {texts});
    WhenModal([&](QDialog &window) {
        const auto click = [&](const QString &name) { Find<QAbstractButton>(window, name).click(); };
        const auto assign = [&](int column, const QString &field) {
            auto &page = Find<QWidget>(window, u"tshExcelNav"_s);
            Find<QComboBox>(page, u"ComboSpalte"_s).setCurrentIndex(column);
            Find<QComboBox>(page, u"ComboSysFeld1"_s).setCurrentText(field);
        };
        for (int page = 0; page < 2; ++page) // files and their format
            click(u"btnWeiter"_s);
        for (int level = 1; level <= 3; ++level)
            assign(level - 1, u"Ebene %1"_s.arg(level));
        for (int page = 0; page < 3; ++page)
            click(u"btnWeiter"_s);
        const auto &problems = Find<QPlainTextEdit>(window, u"MemoFehler"_s);
        EXPECT_TRUE(problems.toPlainText().contains(u"\"Baugruppe\""_s)) << qPrintable(problems.toPlainText());
        EXPECT_FALSE(Find<QAbstractButton>(window, u"btnStarten"_s).isEnabled());
        for (int page = 0; page < 3; ++page)
            click(u"btnZurueck"_s);
        assign(3, u"Baugruppe"_s);
        for (int page = 0; page < 3; ++page)
            click(u"btnWeiter"_s);
        EXPECT_EQ(problems.toPlainText(), u"Prüfung erfolgreich"_s);
        click(u"btnStarten"_s);
        click(u"btnSchliessen"_s);
    });
    ShowProductHierarchyImport(&owner);
    EXPECT_EQ(Products().size(), 7);
    EXPECT_TRUE(Import(models, texts).isStored); // with the columns that were chosen
}

// Whoever wants to keep them does not lose them by the next change either.
TEST_F(ProductHierarchy, KeepsColumnsThatTheFileLacks)
{
    Map(u"NavFelder"_s, {u"SYS_EBENE1"_s, u"SYS_EBENE2"_s, u"SYS_EBENE3"_s, u"P_MODNO"_s, {}, u"P_MODVER"_s});
    config.WriteFileNameList(key + u"NavFileNames"_s, {models});
    config.WriteFileNameList(key + u"NavTxtFileNames"_s, {texts});
    const auto show = [&](TMsgDlgBtn answer) {
        ScriptedUser user;
        user.Expect(u"weniger Spalten"_s, answer);
        WhenModal([&](QDialog &window) {
            const auto click = [&](const QString &name) { Find<QAbstractButton>(window, name).click(); };
            click(u"btnWeiter"_s);
            click(u"btnWeiter"_s);
            EXPECT_EQ(Find<QWidget>(window, u"tshExcelNav"_s).isVisible(), answer != mbAbort);
            Find<QComboBox>(Find<QWidget>(window, u"tshExcelNav"_s), u"ComboSysFeld2"_s).setCurrentIndex(1);
            click(u"btnUebernehmen"_s);
            click(u"btnSchliessen"_s);
        });
        ShowProductHierarchyImport(&owner);
        return config.ReadSubKeys(key + u"NavFelder\\Felder"_s).size();
    };
    EXPECT_EQ(show(mbAbort), 6);
    EXPECT_EQ(show(mbNo), 6);
    EXPECT_EQ(show(mbYes), 4);
}

// Columns used to count from the first one with something in it: a table whose column A happened to be empty replaced
// all products by wrong ones.
TEST_F(ProductHierarchy, ColumnsCountFromTheFirstAlsoWhereThatIsEmpty)
{
    const QString fromB = PathMap::FromNative(QStringLiteral(SOURCE_DIR "/tests/import/files/xlwt.xls"));
    const QStringList products = Products();
    Map(u"NavFelder"_s, {u"SYS_EBENE1"_s, u"SYS_EBENE2"_s, {}, {}, {}, {}, u"P_MODNO"_s});
    EXPECT_FALSE(Import(fromB, texts).isStored);
    EXPECT_FALSE(LoggedErrors().filter(u"Spalte A von"_s).isEmpty()) << qPrintable(logged.join(u'\n'));
    EXPECT_EQ(Products(), products);

    config.WriteFileNameList(key + u"NavFileNames"_s, {fromB});
    config.WriteFileNameList(key + u"NavTxtFileNames"_s, {texts});
    ScriptedUser user;
    user.Expect(u"beginnt erst in Spalte 2"_s, mbYes);
    WhenModal([&](QDialog &window) {
        const auto click = [&](const QString &name) { Find<QAbstractButton>(window, name).click(); };
        click(u"btnWeiter"_s);
        EXPECT_TRUE(Find<QWidget>(window, u"tshExcelNav"_s).isVisible());
        click(u"btnUebernehmen"_s);
        click(u"btnSchliessen"_s);
    });
    ShowProductHierarchyImport(&owner);
    const QString text = catalogue.folder.Write(u"texts.csv"_s, "Schluessel;Sprache;Text;Bild\n4711;DE;Firma;\n");
    EXPECT_TRUE(Import(fromB, text).isStored) << qPrintable(logged.join(u'\n'));
    EXPECT_EQ(Products().value(2), u"0|3|4711||00002"_s) << qPrintable(Products().join(u'\n'));
}

TEST_F(ProductHierarchy, KeepsTheColumnWhileThePreviewChanges)
{
    config.WriteFileNameList(key + u"NavFileNames"_s, {models});
    config.WriteFileNameList(key + u"NavTxtFileNames"_s, {texts});
    WhenModal([&](QDialog &window) {
        const auto click = [&](const QString &name) { Find<QAbstractButton>(window, name).click(); };
        click(u"btnWeiter"_s);
        click(u"btnWeiter"_s);
        auto &page = Find<QWidget>(window, u"tshExcelNav"_s);
        Find<QComboBox>(page, u"ComboSpalte"_s).setCurrentIndex(3);
        Find<QAbstractButton>(page, u"CheckBoxTrim"_s).click();
        EXPECT_EQ(Find<QComboBox>(page, u"ComboSpalte"_s).currentIndex(), 3);
        EXPECT_EQ(Find<QComboBox>(page, u"ComboSysFeld1"_s).currentText(), u"Baugruppe"_s);
        click(u"btnSchliessen"_s);
    });
    ShowProductHierarchyImport(&owner);
}
