/*
 * Checks the frame that imports run in. What the function given to Execute changes in the database
 * is kept if it returns true, and undone if it returns false, throws or was cancelled. The run
 * also counts errors and warnings and writes them to a log, which is compared line by line. A last
 * test covers the text form of file lists.
 */
#include "import/import_run.h"

#include "support/sample_forms.h"
#include "support/test_report.h"

namespace
{
struct ImportRuns : SampleForms {
    ImportRuns() { config.SetTimeStampLogFile(false); }

    QStringList Products() { return Select(u"select P_KEY from U_PRODUCTS order by P_KEYID"_s); }
    // Empties the products and adds one.
    bool Change(ImportRun &run)
    {
        // The result is true in any case, so callers decide the outcome themselves:
        // !Change(failing) does the work first and then reports failure, which gives the run
        // something to undo.
        EXPECT_TRUE(run.ClearTables({u"U_PRODUCTS"_s}));
        Insert(u"U_PRODUCTS"_s, {{u"P_PARID"_s, u"0"_s}, {u"P_KEYID"_s, u"1"_s}, {u"P_KEY"_s, u"NEU"_s}});
        return true;
    }

    const QString log = catalogue.folder.Path(u"run\\run.log"_s);
    TestReport report;
};
} // namespace

// Also where the program connects the database anew, which would store what is open.
TEST_F(ImportRuns, LeaveEverythingAsItWasUnlessTheySucceed)
{
    const QStringList products = Products();
    // Both values are tried, and afterwards the setting must be what it was, with no transaction
    // left open.
    for (const bool notify : {false, true}) {
        database.SetNotifyChangeDataBase(notify);
        database.SetDbsNotification(true);
        ImportRun failing(database, report);
        EXPECT_FALSE(failing.Execute([&] { return !Change(failing); }));
        ImportRun raising(database, report);
        // The return type must be written out. The body has no return statement, so it would be
        // deduced as void and not as the bool that Execute needs.
        const auto raise = [&]() -> bool {
            Change(raising);
            throw CVException(u"Kein Platz"_s);
        };
        // The exception is counted as one error and still reaches the caller after the changes are
        // undone.
        EXPECT_THROW(raising.Execute(raise), CVException);
        EXPECT_EQ(raising.GetErrorCount(), 1);
        EXPECT_EQ(Products(), products) << notify;
        EXPECT_EQ(database.GetTransactionLevel(), 0);
        EXPECT_TRUE(database.GetDbsNotification());
        EXPECT_EQ(database.GetNotifyChangeDataBase(), notify);
    }
    // The cancelling gets a report of its own, so that the shared one can serve the successful run
    // at the end.
    TestReport impatient;
    ImportRun cancelled(database, impatient);
    EXPECT_FALSE(cancelled.Execute([&] {
        impatient.Cancel();
        cancelled.Step({});
        // The function would end with true here, so the false from Execute can only come from the
        // cancelling.
        return Change(cancelled);
    }));
    EXPECT_EQ(Products(), products);
    EXPECT_EQ(impatient.messages.mid(2, 1), QStringList{u"[W] Import wurde vom Benutzer abgebrochen"_s});

    ImportRun run(database, report);
    // The counterpart with the same change shows that it does alter the products; otherwise the
    // comparisons above would prove nothing.
    EXPECT_TRUE(run.Execute([&] { return Change(run); }));
    EXPECT_EQ(Products(), QStringList{u"NEU"_s});
}

TEST_F(ImportRuns, WriteALogThatNamesEveryRejectedRow)
{
    ImportRun run(database, report, {.fileName = log, .marksLines = true});
    EXPECT_TRUE(run.Execute([&] {
        // The exclamation marks in front of the field name do not appear in the log.
        EXPECT_FALSE(run.CheckRequiredField({}, u"!!Schlüssel"_s, 2));
        EXPECT_FALSE(run.CheckKeyFits(u"U_PRODTEXT"_s, {u"P_KEY"_s}, {QString(50, u'x')}, 3));
        EXPECT_TRUE(run.CheckKeyFits(u"U_PRODTEXT"_s, {u"P_KEY"_s}, {u"x"_s}, 4));
        run.ReportReaderErrors({u"3:17"_s, u"Zeile:5"_s});
        QStringList warnings = {u"Zu lang"_s};
        // The list is emptied once it is written, so passing it again would not repeat the
        // warnings.
        run.LogWarnings(warnings);
        EXPECT_TRUE(warnings.isEmpty());
        return true;
    }));
    const QString stars(54, u'*');
    // The four errors are the missing key, the long key and the two from the reader. They do not
    // turn the run into a failure, because the function returned true.
    const QStringList lines = {u"[E] Fehler in Importdaten Zeile: 2 Schlüssel darf nicht leer sein"_s,
                               u"[E] Fehler in Importdaten Zeile: 3 \""_s + QString(50, u'x') +
                                   u"\" ist zu lang für das Feld Schlüssel"_s,
                               u"[E] Fehler in Importdatei bei Spalte 3, Zeile 17"_s,
                               u"[E] Zeile:5"_s,
                               u"[W] Zu lang"_s,
                               stars,
                               u"Import erfolgreich abgeschlossen"_s,
                               stars,
                               u"Der Import wurde mit 4 Fehlern und 1 Warnungen beendet"_s};
    const QStringList written = ReadTextLines(log);
    EXPECT_EQ(written, lines) << qPrintable(written.join(u'\n'));
}

TEST(ImportFiles, ComeAsOneTextFromAutomation)
{
    // The brackets mark a list and | separates its names. Text without brackets is one name, and
    // empty text gives no names instead of one empty name.
    EXPECT_EQ(SplitFileListText(u"<a.xls|ba.xls|c.xls>"_s), (QStringList{u"a.xls"_s, u"ba.xls"_s, u"c.xls"_s}));
    EXPECT_EQ(SplitFileListText(u"C:\\a.xls"_s), QStringList{u"C:\\a.xls"_s});
    EXPECT_EQ(SplitFileListText(u""_s), QStringList());
}
