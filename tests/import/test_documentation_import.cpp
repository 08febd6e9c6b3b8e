/*
 * Writes CSV lists of which document belongs to which series, imports them into a sample database
 * and compares the chapters that KAPITEL holds afterwards. Settings go into the configuration
 * first, because the import order is loaded from there at the start of a run. Most tests then
 * check two things, the chapters and the lines of the log file. The last two drive the wizard
 * instead: a callback is registered first, clicks through the pages and closes the window, and the
 * stored chapters are read after that.
 */
#include "import/documentation_import.h"
#include "import/forms/documentation_wizard.h"

#include "ui/run_log.h"

#include "support/modal_window.h"
#include "support/sample_forms.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QPlainTextEdit>
#include <QTimer>

namespace
{
struct DocumentationImports : SampleForms {
    DocumentationImports()
    {
        // Expected log lines are compared as whole strings, which a time stamp in front would make
        // impossible.
        config.SetTimeStampLogFile(false);
        SetEnumerations(u"Dokuart"_s);
        config.WriteInteger(key + u"FelderAscii\\Trennzeichen"_s, 1);
    }

    // Plant and series keep valid assignments here while the document type varies. Tests pass an
    // unknown name to make the import refuse, or an empty text to leave the choice to the person
    // at the wizard.
    void SetEnumerations(const QString &types)
    {
        config.WriteString(key + u"Enum\\Werk"_s, u"Werk"_s);
        config.WriteString(key + u"Enum\\Baureihe"_s, u"Baureihe"_s);
        config.WriteString(key + u"Enum\\Dokumentenart"_s, types);
    }
    // With a heading; the columns are plant, product levels, series, an unused one, type, serial numbers and documents.
    QString WriteUses(const QString &name, const QByteArray &rows)
    {
        return catalogue.folder.Write(name, "Werk;Ebene 1;Ebene 2;Baureihe;;Art;von;bis;DE;EN;FR\n" + rows);
    }
    ImportResult Import(const QString &uses, const QString &serviceInfos = {})
    {
        // The order is loaded afresh in each call, so a setting changed between two imports takes
        // effect in the second without further steps.
        DocumentationImportOrder order = LoadDocumentationImportOrder(config);
        // The text may be a single path or several in the form <a|b>. An empty text gives an empty
        // list, which is how the default argument means that there are no service informations.
        order.uses.files = SplitFileListText(uses);
        order.serviceInfos.files = SplitFileListText(serviceInfos);
        order.log = {.fileName = log};
        const ImportResult result = RunImportAlone(database, order);
        logged = ReadTextLines(log);
        return result;
    }
    // The entries of a chapter in their order.
    QStringList Chapter(const QString &language, const QString &chapter)
    {
        // An entry reads title|chapter below|document|fallback language. "Anleitungen|HL.20ANL||"
        // thus leads on to another chapter and has no document. Without coalesce a single null
        // would turn the whole joined text into null. The cast makes the sequence numeric, so that
        // 10 follows 9, and K_LFDNR settles ties.
        return Select(u"select K_TEXT || '|' || coalesce(K_VKNOTEN, '') || '|' || coalesce(K_NR, '') || '|' || "
                      "coalesce(K_FALLBACKSPRACHE, '') from KAPITEL where K_SPRACH = '%1' and K_KNOTEN = '%2' "
                      "order by cast(K_SEQNR as int), K_LFDNR"_s.arg(language, chapter));
    }
    // Sorting by the joined text makes two snapshots comparable whatever order the rows are stored
    // in. Without a distinct, an entry stored twice shows up twice, which the check of the
    // repeated import relies on.
    QStringList AllChapters() { return Select(u"select K_SPRACH || K_KNOTEN || K_TEXT from KAPITEL order by 1"_s); }

    const QString key = u"Plugin\\BrannokStart\\Import\\Documentation\\"_s;
    const QString log = catalogue.folder.Path(u"run.log"_s);
    QStringList logged;
};
} // namespace

TEST_F(DocumentationImports, ReplacesTheDocumentsOfTheSeriesInTheFiles)
{
    // The file does not mention RL.40. Its entries are kept for comparison, since an import has to
    // leave such series alone until DeleteOld is set.
    const QStringList others = Chapter(u"DE"_s, u"RL.40"_s);
    const QString uses =
        WriteUses(u"uses.csv"_s, "01;LADER;HOFLADER;HL.20;;ANL;;;wartung-de.pdf_A1;wartung-en.pdf;wartung-fr.pdf\n"
                                 "01;LADER;HOFLADER;HL.20;;ANL;100;200;ba-hoflader-de.html;ba-hoflader-en.html;\n"
                                 "01;LADER;KOMMUNAL;HL.25;;SEU;;;wartung-de.pdf;;\n"
                                 "01;LADER;HOFLADER;HL.20;;ANL;;;drehmomente-de.txt;;\n"        // comes again
                                 "01;LADER;HOFLADER;HL.20;;ANL;;;drehmomente-de.txt;;\n"        // counts once
                                 "01;LADER;KOMMUNAL;HL.20;;TSI;;;tsi-druckventil-de.html;;\n"); // in a second place
    const ImportResult result = Import(uses);
    EXPECT_TRUE(result.isStored) << qPrintable(logged.join(u'\n'));
    EXPECT_EQ(result.errors, 0);
    // Both document types of HL.20 get a chapter of their own, whose key is the series followed by
    // the type: HL.20 and ANL give HL.20ANL.
    EXPECT_EQ(Chapter(u"DE"_s, u"HL.20"_s),
              (QStringList{u"Anleitungen|HL.20ANL||"_s, u"Technische Serviceinformationen|HL.20TSI||"_s}));
    // Empty serial numbers become the range 1-9999, while 100 and 200 are taken as they are. The
    // entries stand by title and not in the order of the rows, and the suffix in wartung-de.pdf_A1
    // does not become part of the document number.
    EXPECT_EQ(Chapter(u"DE"_s, u"HL.20ANL"_s),
              (QStringList{u"Anziehdrehmomente (SN 1-9999)||drehmomente-de.txt|"_s,
                           u"Betriebsanleitung Hoflader (SN 100-200)||ba-hoflader-de.html|"_s,
                           u"Wartungsplan (SN 1-9999)||wartung-de.pdf|"_s}));
    EXPECT_EQ(Chapter(u"DE"_s, u"HL.20TSI"_s),
              QStringList{u"Druckbegrenzungsventil 210 bar||tsi-druckventil-de.html|"_s});
    // What French users lack they see in German and English.
    EXPECT_EQ(Chapter(u"FR"_s, u"HL.20ANL"_s),
              (QStringList{u"Anziehdrehmomente (SN 1-9999)||drehmomente-de.txt|DE"_s,
                           u"Betriebsanleitung Hoflader (SN 100-200)||ba-hoflader-de.html|DE"_s,
                           u"Operating manual, yard loaders (SN 100-200)||ba-hoflader-en.html|EN"_s,
                           u"Plan d'entretien (SN 1-9999)||wartung-fr.pdf|"_s}));
    EXPECT_EQ(Chapter(u"DE"_s, u"HOFLADER"_s), QStringList{u"Hoflader HL 20|HL.20||"_s});
    // Series stand in the order in which the rows name them below KOMMUNAL, HL.25 before HL.20,
    // unlike the documents, which are sorted by title.
    EXPECT_EQ(Chapter(u"DE"_s, u"KOMMUNAL"_s), (QStringList{u"Hoflader HL 25|HL.25||"_s, u"Hoflader HL 20|HL.20||"_s}));
    EXPECT_EQ(Chapter(u"DE"_s, u"RL.40"_s), others);

    const QStringList chapters = AllChapters();
    EXPECT_TRUE(Import(uses).isStored);
    EXPECT_EQ(AllChapters(), chapters); // nothing is there twice
    // With DeleteOld the chapters of series that the file does not name go too, so RL.40 must now
    // be empty.
    config.WriteBool(key + u"DeleteOld"_s, true);
    EXPECT_TRUE(Import(uses).isStored);
    EXPECT_TRUE(Chapter(u"DE"_s, u"RL.40"_s).isEmpty());
}

TEST_F(DocumentationImports, ShowsServiceInformationBelowTheTechnicalOne)
{
    // The first column names the upper document and the second the one shown below it. Both carry
    // a suffix, _02 and _01, that has to be dropped before they match the numbers in the list of
    // uses.
    const QString infos = catalogue.folder.Write(u"infos.csv"_s, "TEI;SEI\ntsi-1_02;wartung-de.pdf_01\n");
    Insert(u"DOKU"_s, {{u"D_SPRACH"_s, u"DE"_s}, {u"D_NR"_s, u"tsi-1"_s}, {u"D_TITEL"_s, u"Ventil"_s}});
    EXPECT_TRUE(Import(WriteUses(u"uses.csv"_s, "01;LADER;HOFLADER;HL.20;;TSI;;;tsi-1;;\n"
                                                "01;LADER;HOFLADER;HL.20;;TSI;;;wartung-de.pdf;;\n"),
                       infos)
                    .isStored);
    // The second row of uses also asks for wartung-de.pdf in this chapter. It is missing here
    // because it already stands below tsi-1, whose chapter key is HL.20TSI followed by the
    // document number.
    EXPECT_EQ(Chapter(u"DE"_s, u"HL.20TSI"_s), QStringList{u"Ventil|HL.20TSItsi-1|tsi-1|"_s});
    EXPECT_EQ(Chapter(u"DE"_s, u"HL.20TSItsi-1"_s), QStringList{u"Wartungsplan||wartung-de.pdf|"_s});
    // When a German document stands in for a missing French one, the chapter below it has the
    // language added to its key, so tsi-1 becomes tsi-1DE.
    EXPECT_EQ(Chapter(u"FR"_s, u"HL.20TSItsi-1DE"_s), QStringList{u"Wartungsplan||wartung-de.pdf|DE"_s});
}

TEST_F(DocumentationImports, OrdersDocumentsByTheNumbersInTheirTitles)
{
    QByteArray rows;
    // The sequence 10, 11, 9 is that of the file and also that of a plain text sort. The expected
    // 9, 10, 11 can therefore come from neither, but needs the numbers in the titles compared by
    // value.
    for (const char *number : {"10", "11", "9"}) {
        Insert(u"DOKU"_s, {{u"D_SPRACH"_s, u"DE"_s},
                           {u"D_NR"_s, QLatin1StringView(number)},
                           {u"D_TITEL"_s, u"Ventil "_s + QLatin1StringView(number)}});
        rows += QByteArray("01;LADER;HOFLADER;HL.20;;TSI;;;") + number + ";;\n";
    }
    EXPECT_TRUE(Import(WriteUses(u"uses.csv"_s, rows)).isStored);
    EXPECT_EQ(Chapter(u"DE"_s, u"HL.20TSI"_s),
              (QStringList{u"Ventil 9||9|"_s, u"Ventil 10||10|"_s, u"Ventil 11||11|"_s}));
}

TEST_F(DocumentationImports, NamesRowsAndDocumentsThatAreWrong)
{
    // Rows 2 to 6 break one rule each: no second product level, no series, no type, a chapter name
    // that is too long, a serial number that is too long. Row 7 is well formed but names documents
    // that do not exist.
    const QString uses =
        WriteUses(u"uses.csv"_s, "01;LADER;;HL.20;;ANL;;;wartung-de.pdf;;\n"
                                 ";;;;;ANL;;;wartung-de.pdf;;\n"
                                 "01;LADER;HOFLADER;HL.20;;;;;wartung-de.pdf;;\n"
                                 "01;LADER;HOFLADER;HL.20-MIT-EINEM-VIEL-ZU-LANGEN-NAMEN;;ANL;;;wartung-de.pdf;;\n"
                                 "01;LADER;HOFLADER;HL.20;;ANL;1234567;;wartung-de.pdf;;\n"
                                 "01;LADER;HOFLADER;HL.20;;BMB;;;fehlt;;fehlt-fr\n");
    // Wrong rows are reported and skipped, but they do not keep the rest of the file from being
    // stored.
    EXPECT_TRUE(Import(uses).isStored);
    const QStringList expected = {
        u"Unvollständige Definition der Dokumentenverwendung in Zeile 2 gefunden"_s,
        u"          Leere Baureihe gefunden, Zeile 3"_s,
        u"Fehler in Importdaten Zeile: 4 Dokumentenart darf nicht leer sein"_s,
        u"Fehler in Importdaten Zeile: 5 \"HL.20-MIT-EINEM-VIEL-ZU-LANGEN-NAMEN\" ist zu lang für "
        "das Feld Kapitel"_s,
        u"Fehler in Importdaten Zeile: 6 \"1234567\" ist zu lang für das Feld "
        "Seriennummer von"_s,
        u"          Dokument nicht gefunden DE/fehlt"_s,
        u"          Dokument nicht gefunden FR/fehlt-fr"_s};
    // The count compares whole lines, so the spaces in front of some messages matter, and a
    // message written twice fails just as a missing one does.
    for (const QString &line : expected)
        EXPECT_EQ(logged.count(line), 1) << qPrintable(line) << "\n" << qPrintable(logged.join(u'\n'));
    // No ANL entry is left although the rejected rows asked for one. BMB serves as its own title.
    EXPECT_EQ(Chapter(u"DE"_s, u"HL.20"_s), QStringList{u"BMB|HL.20BMB||"_s});
    EXPECT_EQ(Chapter(u"DE"_s, u"HL.20BMB"_s), QStringList{u"Unknown ID: fehlt (DE)||fehlt|"_s});
    // By default an unknown document still gets an entry titled "Unknown ID". With this setting
    // the entry is left out, and since nothing else belongs to BMB its chapters end up empty in
    // both languages.
    config.WriteBool(key + u"CreateOnlyWithID"_s, true);
    EXPECT_TRUE(Import(uses).isStored);
    EXPECT_TRUE(Chapter(u"DE"_s, u"HL.20BMB"_s).isEmpty());
    EXPECT_TRUE(Chapter(u"FR"_s, u"HL.20BMB"_s).isEmpty());
}

TEST_F(DocumentationImports, LeavesAllChaptersWhenItCannotFinish)
{
    // With DeleteOld on, a run that stopped after clearing the old chapters would be noticed,
    // because the snapshot below would no longer match.
    config.WriteBool(key + u"DeleteOld"_s, true);
    const QStringList chapters = AllChapters();
    const QString uses = WriteUses(u"uses.csv"_s, "01;LADER;HOFLADER;HL.20;;ANL;;;wartung-de.pdf;;\n");
    // A refused import has to meet four conditions together: it is not stored, it counts at least
    // one error, the chapters are unchanged and the log gives the reason.
    const auto expectProblem = [&](const QString &files, const QString &problem) {
        const ImportResult result = Import(files);
        EXPECT_FALSE(result.isStored);
        EXPECT_GT(result.errors, 0);
        EXPECT_EQ(AllChapters(), chapters) << qPrintable(problem);
        EXPECT_FALSE(logged.filter(problem).isEmpty()) << qPrintable(logged.join(u'\n'));
    };
    // Below an empty row only what a document needs is missed, no sum.
    const QByteArray infos = "TEI;SEI\nfehlt;wartung-en.pdf\n;\nSumme;1\n";
    // The added row lies behind the empty one and concerns wartung-de.pdf, which the uses do name.
    // Losing it would change the result, so nothing is stored. The last import of this test has
    // the same text without that row and succeeds.
    EXPECT_FALSE(Import(uses, catalogue.folder.Write(u"infos.csv"_s, infos + "wartung-de.pdf;tsi-1\n")).isStored);
    EXPECT_EQ(AllChapters(), chapters);
    EXPECT_FALSE(logged.filter(u"Die Serviceinformation zu wartung-de.pdf steht"_s).isEmpty());
    expectProblem({}, u"Bitte wählen Sie mindestens eine Datei aus!"_s);
    // The first file of the list is valid and the second cannot be read. Nothing from the first
    // may be stored in that case, nor in the next one with its broken spreadsheet.
    expectProblem(u'<' + uses + u"|missing.csv>"_s, u"missing.csv"_s);
    expectProblem(u'<' + uses + u'|' + catalogue.folder.Write(u"broken.xlsx"_s, "no spreadsheet") + u'>',
                  u"broken.xlsx"_s);
    SetEnumerations(u"Gibt es nicht"_s);
    expectProblem(uses, u"Zweisung von Aufzählungtypen wird benötigt"_s);
    // Restoring the valid assignment lets the final import succeed, which shows that the refusals
    // before it left nothing behind that blocks a later run.
    SetEnumerations(u"Dokuart"_s);
    EXPECT_TRUE(Import(uses, catalogue.folder.Write(u"infos.csv"_s, infos)).isStored) << qPrintable(logged.join(u'\n'));
}

TEST_F(DocumentationImports, IsRunByAPersonPageByPage)
{
    // The type has no assignment at first, so it must be picked in the combo box. The last check
    // reads it from the configuration, where the wizard has to have saved it.
    SetEnumerations({});
    config.WriteFileNameList(key + u"FileNames"_s,
                             {WriteUses(u"uses.csv"_s, "01;LADER;HOFLADER;HL.20;;ANL;;;wartung-de.pdf;;\n")});
    // The callback has to be in place before the wizard is shown, since that call returns only
    // after the window is closed. The last click in here closes it.
    WhenModal([&](QDialog &window) {
        const auto click = [&](const QString &name) { Find<QAbstractButton>(window, name).click(); };
        Find<QComboBox>(window, u"cbxEnumDokumentenart"_s).setCurrentText(u"Dokuart"_s);
        click(u"btnWeiter"_s);
        EXPECT_TRUE(Find<QWidget>(window, u"tshAsciiTxt"_s).isVisible());
        click(u"btnWeiter"_s);
        EXPECT_EQ(Find<QPlainTextEdit>(window, u"MemoFehler"_s).toPlainText(), u"Prüfung erfolgreich"_s);
        click(u"btnStarten"_s);
        click(u"btnSchliessen"_s);
    });
    ShowDeviceDocumentationImport(&owner);
    EXPECT_EQ(Chapter(u"DE"_s, u"HL.20ANL"_s).size(), 1);
    EXPECT_EQ(config.ReadString(key + u"Enum\\Dokumentenart"_s), u"Dokuart"_s);
}

TEST_F(DocumentationImports, UndoesWhatWasDoneUntilItIsCancelled)
{
    config.WriteBool(key + u"DeleteOld"_s, true);
    // The row is repeated 20000 times to keep the import busy long enough to be interrupted. As
    // equal rows count once, the volume would not change the result.
    config.WriteFileNameList(
        key + u"FileNames"_s,
        {WriteUses(u"uses.csv"_s, QByteArray("01;LADER;HOFLADER;HL.20;;ANL;;;wartung-de.pdf;;\n").repeated(20000))});
    const QStringList chapters = AllChapters();
    WhenModal([&](QDialog &window) {
        const auto click = [&](const QString &name) { Find<QAbstractButton>(window, name).click(); };
        click(u"btnWeiter"_s);
        click(u"btnWeiter"_s);
        // The click on the start button returns when the run is over, so the cancelling click must
        // be queued before it. A timer of zero fires as soon as the running import lets events be
        // processed.
        QTimer::singleShot(0, &window, [&] { click(u"btnEnde"_s); });
        click(u"btnStarten"_s);
        // The log is read while the window is still open, because the list belongs to it.
        const QStringList lines = Find<TCVRunLog>(window, u"ListBoxLog"_s).GetLines();
        EXPECT_TRUE(lines.contains(u"Import wurde vom Benutzer abgebrochen"_s)) << qPrintable(lines.join(u'\n'));
        click(u"btnSchliessen"_s);
    });
    ShowDeviceDocumentationImport(&owner);
    EXPECT_EQ(AllChapters(), chapters);
}
