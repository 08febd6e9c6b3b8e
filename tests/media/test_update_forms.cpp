/*
 * Drives the update dialogs through their widgets, found by name, and checks both what these show
 * and what ends up on disk. The first test lets a user choose the folder for reports and opens the
 * dialog again to see what was kept, the second sends a log tree through XML and back, and the
 * third lets the update manager choose the row where its list begins. Temporary folders stand for
 * the import folder, the user's folder and the server. A question that ScriptedUser is to answer
 * has to be announced before the step that asks it.
 */
#include "media/updates/forms/installed_reports.h"
#include "media/updates/forms/update_log.h"
#include "media/updates/forms/update_manager.h"

#include "support/modal_window.h"
#include "support/read_only_folder.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"
#include "ui/data_grid.h"
#include "ui/value_edits.h"

#include <QPushButton>
#include <QTabWidget>
#include <QTest>

using UpdateForms = SampleForms;

TEST_F(UpdateForms, ReportsAreKeptInTheFolderOfTheUser)
{
    const StoredTempDir importFolder;
    importFolder.Write(u"00002/UpdateReport.html"_s, "<img src=\"a.png\">");
    importFolder.Write(u"00002/a.png"_s);
    const StoredTempDir kept;
    kept.Write(u"reports/update/00001/UpdateReport.html"_s, "first");
    {
        // The import folder has a report for 00002 but none for 00002DE, so one report is copied
        // and joins the 00001 that the user's folder already holds.
        TFormShowUpdateReportNew form(&owner, importFolder.Path(), {u"00002"_s, u"00002DE"_s});
        form.show();
        auto &pages = Find<QTabWidget>(form, u"PG_Control"_s);
        EXPECT_EQ(pages.currentIndex(), 1);
        EXPECT_FALSE(Find<QPushButton>(form, u"btnShow"_s).isEnabled());
        auto &folder = Find<PathEdit>(form, u"edtUpdReportPath"_s);
        ScriptedUser user;
        folder.SetValue(kept.Path(u"elsewhere"_s));
        // Announced before OnExit(), which asks during the call. After No the dialog stays on the
        // page with the path.
        user.Expect(u"existiert nicht"_s, mbNo);
        folder.OnExit();
        EXPECT_EQ(pages.currentIndex(), 1);
        folder.SetValue(kept.Path(u"reports"_s));
        // QApplication::focusWidget() is null while no window of the program is active, so the key
        // can be sent only after this wait.
        form.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
        folder.setFocus();
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return); // leaves the field, not the window
        EXPECT_TRUE(form.isVisible());
        EXPECT_EQ(pages.currentIndex(), 0);
        EXPECT_TRUE(Find<QPushButton>(form, u"btnShow"_s).isEnabled());
    }
    EXPECT_EQ(kept.Read(u"reports/update/00002/UpdateReport.html"_s), "<img src=\"a.png\">");
    EXPECT_EQ(kept.Read(u"reports/update/00002/a.png"_s), "x");

    // A folder that cannot be written only lacks the new ones.
    if (const ReadOnlyFolder full(kept.Native(u"reports/update"_s)); full) {
        importFolder.Write(u"00003/UpdateReport.html"_s, "third");
        TFormShowUpdateReportNew form(&owner, importFolder.Path(), {u"00003"_s});
        EXPECT_EQ(Find<TCVStringGrid>(form, u"gridReports"_s).RowCount(), 2);
    }

    // No numbers are passed this time, so the two rows can only come from the folder that the
    // first form has stored.
    TFormShowUpdateReportNew later(&owner, importFolder.Path(), {});
    auto &reports = Find<TCVStringGrid>(later, u"gridReports"_s);
    ASSERT_EQ(reports.RowCount(), 2);
    EXPECT_EQ(reports.GetCellText(0, 0), u"update\\00001"_s);
    EXPECT_FALSE(reports.GetCellText(1, 1).isEmpty());
}

TEST_F(UpdateForms, TheLogOfARunComesBackAsItWas)
{
    const StoredTempDir folder;
    const QString file = folder.Path(u"logs\\run.xml"_s);
    DataTree tree;
    tree.SetColumns({{u"Update"_s, 50}, {u"A&B"_s, 10, Qt::AlignHCenter}, {u"<Warnings>"_s}});
    DataTreeItem *update = tree.Add(nullptr, u"00001"_s);
    SetUpdateLogImage(*update, uiError);
    update->setText(1, u"2"_s);
    update->setText(2, u"0"_s);
    // Besides characters that XML must escape, the caption ends in U+0001, which XML 1.0 cannot
    // represent. The check after loading therefore compares only the beginning of the text.
    SetUpdateLogImage(*tree.Add(update, u"\"A\" < B & C\r\nsecond line\x01"_s), uiWarning);
    SaveTreeToXml(tree, file);

    DataTree loaded;
    LoadTreeFromXml(loaded, file);
    EXPECT_EQ(loaded.headerItem()->text(1), u"A&B"_s);
    EXPECT_EQ(loaded.columnWidth(0), tree.columnWidth(0));
    ASSERT_EQ(loaded.topLevelItemCount(), 1);
    EXPECT_EQ(loaded.topLevelItem(0)->text(1), u"2"_s);
    EXPECT_TRUE(loaded.topLevelItem(0)->child(0)->text(0).startsWith(u"\"A\" < B & C"_s));
    const QString again = folder.Path(u"again.xml"_s);
    // Comparing a second save byte by byte also covers what is written but not checked singly
    // above.
    SaveTreeToXml(loaded, again);
    EXPECT_EQ(folder.Read(u"again.xml"_s), folder.Read(u"logs/run.xml"_s));

    // What is no such log leaves the tree alone.
    EXPECT_THROW(LoadTreeFromXml(loaded, folder.Write(u"other.xml"_s, "<CORVANE><Item Caption=\"x\"/></CORVANE>")),
                 CVException);
    // The tree was filled before the refused load, so a loader that cleared it before recognising
    // the file would leave 0 here.
    EXPECT_EQ(loaded.topLevelItemCount(), 1);
}

TEST_F(UpdateForms, ALongListBeginsAtTheFirstUpdateThatCanBeInstalled)
{
    config.Write(Settings::catalogueIdentifier, u"KAT"_s);
    config.Write(Settings::mediumStart, true);
    const StoredTempDir server;
    TVakUpdates updates;
    updates.Folder = server.Path();
    for (int i = 0; i < 3; ++i)
        updates.Add().Katalogkennung = u"KAT"_s;
    updates.Items(1).Verfuegbar = false; // waits for its day
    updates.Save();
    QStringList installed{u"00001"_s};
    WriteUpdateList(config, installed);
    TFormUpdateManagerNew form(&owner);
    form.OfflineFolder = server.Path();
    form.Batch = true;
    form.CheckForUpdates();
    // Row 0 is 00001, which is recorded as installed, and row 1 is 00002, which is not available
    // yet. The selection therefore lands on row 2, the 00003.
    EXPECT_EQ(Find<DataGrid>(form, u"GridUpdate"_s).GetSelectedRow(), 2);
}
