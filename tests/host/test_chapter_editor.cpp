/*
 * Runs the whole program from scripts that press buttons, fill fields and query the database, and
 * compares what it prints. Authoring runs change chapters and documents. The effect is then read
 * back, either by sql lines at the end of the same script or by a second run on the same data
 * folder. A test makes its own temporary folder, so its edits don't reach the other tests.
 */
#include "host/run_program.h"

#include <QTemporaryDir>

TEST(Authors, EditTheChaptersThatTheViewerShows)
{
    const QTemporaryDir data;
    // Order matters here: the document has its new text before Copy, so the pasted chapter carries
    // "What to do" too. RenameChapter comes after the paste and changes the number of the chapter,
    // not the title that the trees show. The closing query expects no row with '@' in K_KNOTEN or
    // K_VKNOTEN once the dialog is closed.
    const QString edit = u"trigger Edit Documentation...\nselect Chapters \"All documentation\"\n"
                         "click AddChapter\ntype News\nkey Return\n"
                         "click AddDocument\nwait 30000 Grid \"Maintenance schedule\"\nselect Grid \"Maintenance "
                         "schedule\"\nclick btnOk\n"
                         "set K_TEXT \"What to do\"\n"
                         // A copy goes into another chapter, and what it was made of moves to the first place.
                         "select Chapters \"All documentation\" News\nclick Copy\n"
                         "select Chapters \"All documentation\" \"Seefeld plant\"\nclick Paste\n"
                         "select Chapters \"All documentation\" News\nclick MoveUp\nclick MoveUp\n"
                         "click RenameChapter\nset edtValue NEWS\nclick btnOk\n"
                         "select Chapters \"All documentation\" \"Auental plant\"\nclick Delete\nclick btnYes\n"
                         "click btnSchliessen\n"
                         "sql select count(*) as OLD from KAPITEL where K_KNOTEN = '@' or K_VKNOTEN = '@'\n"_s;
    // A query prints its column name, then its rows, then ok; here that is OLD, 0, ok.
    const ProgramRun author = RunProgram({u"--authoring"_s}, edit, data.path());
    EXPECT_TRUE(author.output.endsWith(u"OLD\n0\nok\n"_s)) << qPrintable(author.output);

    // Without --authoring, but with the same data path, so this run sees what the first one
    // stored.
    const ProgramRun viewer =
        RunProgram({},
                   u"select PageControl Documentation\n"
                   "select TreeViewKapitel \"All documentation\" \"Seefeld plant\" News \"What to do\"\n"
                   "get TreeViewKapitel\n"_s,
                   data.path());
    // News was moved up twice and so stands before Seefeld plant, which holds the pasted copy with
    // its own "What to do". Auental plant is gone, as its deletion was answered with yes.
    EXPECT_TRUE(viewer.output.endsWith(u"All documentation\n  News\n    What to do\n  Seefeld plant\n"
                                       "    Cleaning machines\n    News\n      What to do\nok\n"_s))
        << qPrintable(viewer.output);
}

TEST(Authors, TakeDocumentsFromTheDocumentationToAnAssembly)
{
    const QTemporaryDir data;
    const QString script =
        u"trigger Edit Documentation...\nselect Chapters \"All documentation\" \"Seefeld plant\"\n"
        "click Cut\nclick btnSchliessen\n"
        "trigger Edit \"Open assembly...\"\nwait 30000 Grid MO-100\nselect Grid MO-100\nclick btnOk\n"
        "trigger Edit \"Documents of the assembly...\"\nclick Paste\n"
        "click AddDocument\nwait 30000 Grid \"Maintenance schedule\"\nselect Grid \"Maintenance schedule\"\nclick "
        "btnOk\n"
        "click EditDocument\nset D_TITEL Maintenance\nclick btnOk\nclick btnSchliessen\n"
        // What was cut elsewhere stays there.
        "sql select K_TEXT from KAPITEL where K_TEXT='Seefeld plant'\n"
        "sql select D_TEXT from DOKULINK where D_KVARI='MO-100' and D_KNOTEN<>'0'\n"
        "sql select D_TITEL from DOKU where D_TITEL='Maintenance'\n"_s;
    const ProgramRun author = RunProgram({u"--authoring"_s}, script, data.path());
    // endsWith fits the last query alone; the results of the two before it are looked up with
    // contains.
    EXPECT_TRUE(author.output.endsWith(u"D_TITEL\nMaintenance\nok\n"_s)) << qPrintable(author.output);
    EXPECT_TRUE(author.output.contains(u"K_TEXT\nSeefeld plant\n"_s)) << qPrintable(author.output);
    // Rows with D_KNOTEN '0' are left out of that query, so this title has to lie deeper in the
    // assembly: it came along with the chapter that was pasted. The line breaks around it make
    // sure that a whole row matches.
    EXPECT_TRUE(author.output.contains(u"\nCleaning machines\n"_s)) << qPrintable(author.output);
}

TEST(Authors, PasteWhatLiesInAChapterThatGotAnotherNumber)
{
    // The number changes between Copy and PasteLink, so what was copied must still be found
    // although its chapter is now called SEEFELD.
    const QTemporaryDir data;
    const QString script = u"trigger Edit Documentation...\nselect Chapters \"All documentation\" \"Seefeld plant\" "
                           u"\"Cleaning machines\"\n"
                           "click Copy\nselect Chapters \"All documentation\" \"Seefeld plant\"\n"
                           "click RenameChapter\nset edtValue SEEFELD\nclick btnOk\n"
                           "select Chapters \"All documentation\"\nclick PasteLink\nclick btnSchliessen\n"
                           "sql select K_KNOTEN from KAPITEL where K_TEXT='Cleaning machines' order by 1\n"_s;
    const ProgramRun author = RunProgram({u"--authoring"_s}, script, data.path());
    // Two rows are expected: the link at the top, under 0, and the entry in the renamed chapter.
    // "order by 1" fixes their order, on which endsWith relies.
    EXPECT_TRUE(author.output.endsWith(u"K_KNOTEN\n0\nSEEFELD\nok\n"_s)) << qPrintable(author.output);
}
