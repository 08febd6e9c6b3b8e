/*
 * Tests the editing of assemblies in two ways. Some tests send clicks, keys and values to the real
 * program and compare its last answers, often rows read by sql. The others use AssemblyEdit and
 * TMaterial directly, mostly with two copies of the same data: both are loaded, one is saved, and
 * then the other has to merge, follow a new number, ask by EOthersChanges or refuse with
 * CVException. Loading both before either is saved is what makes the conflict. Each test works on
 * its own data.
 */
#include "host/authoring/assembly_edit.h"
#include "host/authoring/record_deletion.h"
#include "host/run_program.h"
#include "support/catalogue/test_catalogue.h"
#include "support/scripted_user.h"

#include "base/path_map.h"
#include "drawings/drawing_view.h"

#include <QTemporaryDir>

// Authors at work in the real program.

namespace
{
// Two commands: the first selects the engine in the tree, the second opens the editor for it. The
// closing line break lets further commands be appended directly.
const QString openEngine = u"select Structure ALL \"Agricultural machines\" \"Yard loader HL 20\" \"Parts catalogue\" "
                           "\"MO-100 (Diesel engine 18 kW)\"\ntrigger Edit \"Edit assembly...\"\n"_s;

// The last lines, without "ok".
QStringList LastAnswers(const QTemporaryDir &data, const QString &script, int count)
{
    // Answers from earlier steps are dropped, so a test names only the lines it cares about. An
    // sql command first answers with its column names, and count has to include that line where it
    // is compared.
    const QStringList lines = Answers({u"--authoring"_s}, script, data.path());
    return lines.mid(lines.size() - count);
}
} // namespace

TEST(AssemblyEditor, ChangesWhatTheViewShowsOnlyWithOk)
{
    // Both runs below use this folder. The second finds the data as they were only because the
    // first one cancels.
    const QTemporaryDir data;
    const QString edit = openEngine + u"select Entries 1010500\nclick EntryUp\nclick AddEntry\nset K_POS 10\n"
                                      "set K_MATNR \"1010100 \"\nset K_MENGE 2\n"_s; // as it is pasted
    const QString show =
        u"sql select K_POS from KATALOG where K_VARI='MO-100' and K_LFDNR>'00000' order by K_SEQNR\n"_s;
    // Cancelling asks whether the changes may be lost, hence the second click. The old order 7, 8,
    // 8, 9 must be back.
    const QStringList before = LastAnswers(data, edit + u"click btnAbbrechen\nclick btnYes\n"_s + show, 4);
    EXPECT_EQ(before, (QStringList{u"7"_s, u"8"_s, u"8"_s, u"9"_s}));
    // The entry with position 9 has moved up between the two with 8, and the new one with 10
    // stands behind it, as it was the selected one: 7, 8, 9, 10, 8. The last four of these are
    // compared. The space after the pasted number has not kept the entry from being saved.
    EXPECT_EQ(LastAnswers(data, edit + u"click btnOk\n"_s + show, 4), (QStringList{u"8"_s, u"9"_s, u"10"_s, u"8"_s}));
}

TEST(AssemblyEditor, EditsWhatIsSelectedInTheView)
{
    const QTemporaryDir data;
    // Takes only the first line of openEngine, which selects the engine without opening the
    // editor, and then selects a row in the view.
    const QString select = QString(openEngine).section(u'\n', 0, 0) + u"\nselect PartsList 1010500\n"_s;
    // Return in the part's dialog must not close it, since btnOk is clicked afterwards. The editor
    // of the assembly then has to open at the row that was selected in the view, and Return has to
    // lead from edit to edit without stopping at a button. At the end an entry is added and left
    // empty; the count of 0 shows that no such row is saved.
    const QString script = select +
                           u"trigger Edit \"Edit part...\"\nset M_GEWICHT 7\nkey Return\nclick btnOk\nget Heading\n"
                           "trigger Edit \"Edit assembly...\"\nget K_MATNR\n"
                           "select Entries 1010500\nkey Return\nkey Return\nfocus\n" // past the buttons
                           "click AddEntry\nclick btnOk\n"
                           "sql select count(*) as N from KATALOG where K_VARI='MO-100' and K_MATNR=''\n"_s;
    EXPECT_EQ(LastAnswers(data, script, 5),
              (QStringList{u"MO-100 (Diesel engine 18 kW)"_s, u"1010500"_s, u"K_MATNR"_s, u"N"_s, u"0"_s}));
}

TEST(AssemblyEditor, TakesDrawingsAlongWhenTheirNumbersChange)
{
    const QTemporaryDir data;
    // The first sheet's drawing becomes LEFT, an imported one becomes NEW and gets a hotspot, and
    // last the assembly itself is renumbered, all before a single OK.
    const QString script =
        openEngine +
        u"select Pages Drawings\nset PE_IMAGES LEFT\nclick ImportSheet\n"
        "set fileNameEdit \"%1/../sample/drawings/FA-200.png\"\nkey Return\nset PE_IMAGES NEW\n"
        "click AddHotspot\ntype 4\nkey Return\nselect Pages Assembly\nset K_VARI MO-101\nclick btnOk\nclick btnYes\n"
        "sql select I_BLATT, I_IMAGES from IMAGES where I_TIFFNAME='MO-101' order by I_BLATT\n"
        "sql select L_TEXT from LINKS where L_IMAGES='NEW'\n"
        "sql select K_VARI from KATALOG where K_SACH='MO-101' and K_MATNR='MO-101' order by K_VARI\n"_s.arg(
            QStringLiteral(BUILD_DIR));
    // Eleven lines are three answers with their column names: 4, 2 and 5. The renamed drawing
    // keeps sheet 1 and the imported one goes to the end. The machines that contain the engine
    // open it by its new number.
    EXPECT_EQ(LastAnswers(data, script, 11),
              (QStringList{u"I_BLATT\tI_IMAGES"_s, u"1\tLEFT"_s, u"2\tMO-2"_s, u"3\tNEW"_s, u"L_TEXT"_s, u"4"_s,
                           u"K_VARI"_s, u"HL.20"_s, u"HL.25"_s, u"KM.10"_s, u"MO-101"_s}));
}

// It finds them by its number.
TEST(AssemblyEditor, ARenamedMachineKeepsItsDocumentation)
{
    const QTemporaryDir data;
    // The questions after OK are left once at the first and once at the second, each time with
    // Escape, and the editor must still be there for another OK. Only the third round answers both
    // with yes. The structure is then built anew, because the documents appear in it under the
    // number of their machine.
    const QString script =
        u"select Structure ALL \"Agricultural machines\" \"Yard loader HL 25\" \"Parts catalogue\"\n"
        "trigger Edit \"Edit assembly...\"\nselect Pages Assembly\nset K_VARI HL.26\nclick btnOk\nkey Escape\n"
        "click btnOk\nclick btnYes\nkey Escape\nclick btnOk\nclick btnYes\nclick btnYes\nmake-structure 0 %1 "
        "documents\n"
        "sql select S_TYP, S_KVARI from STRUKT where S_KNOTEN='HL.26' order by S_TYP\n"_s.arg(
            data.filePath(u"log.txt"_s));
    EXPECT_EQ(LastAnswers(data, script, 4),
              (QStringList{u"S_TYP\tS_KVARI"_s, u"D\tHL.26"_s, u"E\tSTROM"_s, u"K\tHL.26"_s}));
}

TEST(AssemblyEditor, NewHotspotsTakeThePlaceOfTheirNumberOrAnObjectOfTheModel)
{
    const QTemporaryDir data;
    // The first half puts a drawing with texts under MO-2 and types a number that occurs in it.
    // The second half deletes a hotspot of a model and makes it again by choosing an object from
    // the list.
    const QString script =
        u"import-drawing \"%1/../tests/drawings/data/graphviz.svg\" MO-2\n"_s.arg(QStringLiteral(BUILD_DIR)) +
        openEngine +
        u"select Pages Drawings\nselect SheetList MO-2\nclick AddHotspot\ntype 12\nkey Return\nclick btnOk\n"
        "select Structure ALL \"Agricultural machines\" \"Yard loader HL 25\" \"Parts catalogue\"\n"
        "trigger Edit \"Edit assembly...\"\nselect Pages Drawings\nselect Hotspots 4\nclick DeleteHotspots\n"
        "click AddHotspot\nselect lbxItems \"4 (Yard loader / 4 %Rear axle)\"\nclick btnOk\nkey Return\nclick btnOk\n"
        "sql select L_TEXT, L_KOORD_L from LINKS where L_IMAGES='MO-2' and L_TEXT='12'\n"
        "sql select L_EXTINFO from LINKS where L_IMAGES='HLK' and L_TEXT='4'\n"_s;
    const QStringList answers = LastAnswers(data, script, 5);
    // The line with index 1 is the first row after the column names. The division drops the
    // remainder, so a coordinate from 184'000 to 184'999 passes. With too few answers, value gives
    // an empty string and the comparison fails without a crash.
    EXPECT_EQ(answers.value(1).section(u'\t', 1).toInt() / 1000, 184) << qPrintable(answers.join(u'\n'));
    EXPECT_TRUE(answers.last().endsWith("4 %Rear axle\rValue=4"_L1)) << qPrintable(answers.last());
}

// The names of the engines begin alike in German: "Dieselmotor".
TEST(AssemblyEditor, IsOpenedByAnyPartOfTheNameInTheOwnLanguage)
{
    const QTemporaryDir data;
    // The pause gives the search time to fill the grid before its row is read.
    const auto search = [](const QString &text) {
        return u"set EditSearch \"%1\"\nkey Return\nwait 1500\nget Grid\n"_s.arg(text);
    };
    const QString script = u"trigger Edit \"Open assembly...\"\n"_s + search(u"Diesel"_s) + search(u"Dieselmotor"_s) +
                           search(u"engine 36"_s) + u"key Return\nget Heading\n"_s;
    const QString large = u"MO-200\t\tDiesel engine 36 kW"_s;
    // Three searches answer with one row each, and the fourth line is the heading of the assembly
    // that Return has opened. "engine 36" stands in the middle of the name, not at its start.
    EXPECT_EQ(LastAnswers(data, script, 4),
              (QStringList{u"MO-100\t\tDiesel engine 18 kW"_s, large, large, u"MO-200 (Diesel engine 36 kW)"_s}));
}

TEST(AssemblyEditor, LeavesDrawingsThatCanBeDeletedOnceNothingShowsThem)
{
    const QTemporaryDir data;
    // Used twice, so both attempts are alike. The wait ends once the grid shows LEFT, with 30000
    // as its limit, because the row can be selected only then.
    const QString remove = u"trigger Edit \"Delete drawing...\"\nset EditSearch LEFT\nwait 30000 Grid LEFT\n"
                           "select Grid LEFT\nclick btnOk\n"_s;
    // The first attempt meets a drawing that is still on a sheet and is told where: "Assembly
    // MO-100". After the sheet has been removed and saved, the same steps lead to a question that
    // can be answered with yes.
    const QString script =
        openEngine +
        u"select Pages Drawings\nclick ImportSheet\nset fileNameEdit \"%1/../sample/drawings/FA-200.png\"\nkey Return\n"
        "set PE_IMAGES LEFT\nclick btnOk\n"_s.arg(QStringLiteral(BUILD_DIR)) +
        remove +
        u"get LabelContent\nclick btnOk\ntrigger Edit \"Edit assembly...\"\nselect Pages Drawings\n"
        "select SheetList LEFT\nclick DeleteSheet\nclick btnOk\n"_s +
        remove + u"click btnYes\nsql select count(*) as N from POOL where P_IMAGES='LEFT'\n"_s;
    // All answers of the run are compared here and not just the last ones, so an unexpected answer
    // in between fails the test too.
    const QStringList answers = Answers({u"--authoring"_s}, script, data.path());
    EXPECT_EQ(answers, (QStringList{u"Assembly MO-100"_s, u"N"_s, u"0"_s})) << qPrintable(answers.join(u'\n'));
}

TEST(AssemblyEditor, GivesANewAssemblyAPartAndRefusesTheNumberOfAnotherDrawing)
{
    const QTemporaryDir data;
    const QString file = QStringLiteral(BUILD_DIR "/../sample/drawings/FA-200.png");
    // The same file is brought in twice, first into the pool as TAKEN and then as the sheet of a
    // new assembly. The number TAKEN is refused with a message, the editor stays open, and FREE is
    // accepted. The part number is emptied on purpose before that.
    const QString script =
        u"import-drawing \"%1\" TAKEN\ntrigger Edit \"New assembly...\"\nset K_VARI NEW\nset K_MATNR \"\"\n"
        "select Pages Drawings\nclick ImportSheet\nset fileNameEdit \"%1\"\nkey Return\n"
        "set PE_IMAGES TAKEN\nclick btnOk\nget LabelInstruction\nclick btnOk\n"
        "set PE_IMAGES FREE\nclick btnOk\n"
        "sql select M_MATNR from MAT where M_MATNR in ('', 'NEW')\n"
        "sql select PE_IMAGES from POOLENTRY where PE_IMAGES in ('TAKEN', 'FREE') order by 1\n"_s.arg(file);
    // The emptied part number was replaced by that of the assembly: there is a part NEW and none
    // without a number. TAKEN remains in the pool beside FREE.
    EXPECT_EQ(LastAnswers(data, script, 6),
              (QStringList{u"The drawing \"TAKEN\" is already in the pool."_s, u"M_MATNR"_s, u"NEW"_s, u"PE_IMAGES"_s,
                           u"FREE"_s, u"TAKEN"_s}));
}

TEST(AssemblyEditor, NamesThePicturesThatADrawingLacks)
{
    const QTemporaryDir data;
    // The drawing refers to a picture that does not exist in the folder. It has to be closed
    // before the program starts, so that its content is on the disk.
    QFile drawing(data.filePath(u"linked.svg"_s));
    ASSERT_TRUE(drawing.open(QIODevice::WriteOnly));
    drawing.write("<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 9 9\"><image href=\"gone.png\"/></svg>");
    drawing.close();
    const QString script =
        openEngine +
        u"select Pages Drawings\nclick ImportSheet\nset fileNameEdit \"%1\"\nkey Return\nget LabelContent\n"
        "click btnOk\nget PE_IMAGES\nclick btnOk\n"_s.arg(drawing.fileName());
    // The missing picture is reported but does not stop the import: the sheet is there, and its
    // number "linked" comes from the file name without the extension.
    EXPECT_EQ(LastAnswers(data, script, 2),
              (QStringList{drawing.fileName() + u": The picture (gone.png) could not be imported."_s, u"linked"_s}));
}

TEST(NewAssemblies, HaveATypeAlsoInAnEmptyCatalogue)
{
    SampleCatalogue catalogue;
    // Without conditions all rows go, so there is no assembly left whose type could be an example
    // for the new one.
    catalogue.database.DeleteRecords(RowTable, {}, {});
    EXPECT_EQ(AssemblyEdit(catalogue.database, {}).GetNode().GetHeader().GetKEbene(), u"BAUGRUPPE"_s);
}

TEST(NewAssemblies, AreNoMachinesOnlyBecauseTheFirstOneWas)
{
    SampleCatalogue catalogue;
    catalogue.database.DeleteRecords(RowTable, {}, {});
    // Saves count assemblies of one type, numbered "MASCHINE0", "MASCHINE1" and so on, and returns
    // the type that the next new one starts with. The calls below build on each other, since
    // nothing is removed in between.
    const auto typeAfter = [&](const QString &type, int count) {
        for (int i = 0; i < count; ++i) {
            AssemblyEdit edit(catalogue.database, {});
            edit.GetNode().GetHeader().SetFieldValue(RowTable, u"K_VARI"_s, type + QString::number(i));
            edit.GetNode().GetHeader().SetFieldValue(RowTable, u"K_EBENE"_s, type);
            edit.TakePart();
            QStringList messages;
            edit.Save(messages, {});
        }
        return AssemblyEdit(catalogue.database, {}).GetNode().GetHeader().GetKEbene();
    };
    // Four machines alone do not make the next assembly a machine. Four of BAUGRUPPE change
    // nothing, and then five of STRUKTUR outnumber the four of each other type and decide. With
    // four there would be a tie.
    EXPECT_EQ(typeAfter(u"MASCHINE"_s, 4), u"BAUGRUPPE"_s);
    EXPECT_EQ(typeAfter(u"BAUGRUPPE"_s, 4), u"BAUGRUPPE"_s);
    EXPECT_EQ(typeAfter(u"STRUKTUR"_s, 5), u"STRUKTUR"_s);
}

TEST(AssemblyEditor, OpensTheAssemblyWhoseNumberIsEnteredAsPart)
{
    const QTemporaryDir data;
    // Tab leaves the field, which is when the number is looked at.
    const auto enter = [](const QString &number) { return u"click AddEntry\nset K_MATNR %1\nkey Tab\n"_s.arg(number); };
    const QString script = openEngine + enter(u"HY-110"_s) + enter(u"HY-120"_s) +
                           u"set K_SACH \"\"\nkey Tab\nset K_MENGE 2\nkey Tab\n"_s + enter(u"MO-100"_s) +
                           enter(u"HL.20"_s) +
                           u"click btnOk\nsql select K_MATNR || '>' || K_SACH from KATALOG where K_VARI='MO-100' and "
                           "K_MATNR in ('HY-110', 'HY-120', 'MO-100', 'HL.20') and K_LFDNR<>'00000' order by 1\n"_s;
    // HY-110 is an assembly and is opened by its row. For HY-120 the author has emptied K_SACH,
    // and entering the amount afterwards does not bring it back. MO-100 is the assembly being
    // edited and HL.20 is a machine that contains it, so neither row opens anything.
    EXPECT_EQ(LastAnswers(data, script, 4), (QStringList{u"HL.20>"_s, u"HY-110>HY-110"_s, u"HY-120>"_s, u"MO-100>"_s}));
}

TEST(AssemblyEditor, OpensAnotherAssemblyWhenNumberOrVersionIsCorrected)
{
    const QTemporaryDir data;
    // First a version 1 of HY-110 with the part PUMP is made, so that number and version together
    // decide what a row means. The amounts 91 to 94 serve as marks by which the four rows are
    // found again.
    const QString script =
        u"trigger Edit \"New assembly...\"\nset K_VARI HY-110\nset K_VER 1\nset K_MATNR PUMP\nclick btnOk\n"_s +
        openEngine +
        u"click AddEntry\nset K_MATNR HY-110\nkey Tab\nset K_MVER 1\nkey Tab\nset K_MENGE 91\n"
        "click AddEntry\nset K_MATNR HY-120\nkey Tab\nkey Tab\nset K_MATNR 1010100\nset K_MENGE 92\n"
        "click AddEntry\nset K_SACH HY-110\nkey Tab\nset K_SVER 1\nkey Tab\nset K_MENGE 93\n"
        "click AddEntry\nset K_MATNR 1010100\nset K_MVER 1\nkey Tab\nset K_MATNR HY-110\nkey Tab\nset K_MVER \"\"\n"
        "set K_MENGE 94\nclick btnOk\n"
        "sql select K_MENGE, K_MATNR, K_SACH || '/' || K_SVER from KATALOG where K_VARI='MO-100' and K_MENGE in "
        "('91', '92', '93', '94') order by 1\n"_s;
    // Row 91 gets its version after the number and changes to PUMP. Row 92 is corrected to a plain
    // part and loses the assembly. Row 93 starts from K_SACH and arrives at the same as 91. Row 94
    // has its version removed at the end and goes back to HY-110 without one.
    EXPECT_EQ(LastAnswers(data, script, 4), (QStringList{u"91\tPUMP\tHY-110/1"_s, u"92\t1010100\t/"_s,
                                                         u"93\tPUMP\tHY-110/1"_s, u"94\tHY-110\tHY-110/"_s}));
}

TEST(AssemblyEditor, ARowIsAPartOrOpensAnAssemblyAlsoWhenItIsCorrectedLater)
{
    const QTemporaryDir data;
    // Selecting another entry at the end makes sure that the corrected row has been left before
    // OK.
    const QString enter = u"select Entries %1\nset K_MATNR %2\nkey Tab\nkey Tab\nselect Entries 1010500\n"_s;
    const QString row = u"click btnOk\nsql select K_ART, K_SACH, K_MATNR from KATALOG where K_VARI='MO-100' and "
                        "K_LFDNR='00005'\n"_s;
    EXPECT_EQ(LastAnswers(data, openEngine + enter.arg(u"1010200"_s, u"HY-110"_s) + row, 1),
              QStringList(u"\tHY-110\tHY-110"_s));
    // Goes on with what the first run has saved and turns the row back: K_ART is "1" again and
    // K_SACH is empty. In between, K_ART was empty and K_SACH held the assembly.
    EXPECT_EQ(LastAnswers(data, openEngine + enter.arg(u"HY-110"_s, u"1010200"_s) + row, 1),
              QStringList(u"1\t\t1010200"_s));
}

TEST(NewAssemblies, HaveThePartOfTheirNumberUntilAnotherOneIsChosen)
{
    SampleCatalogue catalogue;
    AssemblyEdit edit(catalogue.database, {});
    TKnotenDaten &header = edit.GetNode().GetHeader();
    const QString name = u"M_TEXTNR"_s;
    // Does what happens when a number is typed: the field is set, TakePart looks for the part, and
    // the English name that the header then shows is returned.
    const auto type = [&](const QString &field, const QString &number) {
        header.SetFieldValue(RowTable, field, number);
        edit.TakePart();
        return header.GetValue(PartTable, name, u"EN"_s);
    };
    header.SetTextValue(u"EN"_s, PartTable, name, u"Cooling unit"_s);
    // No part has the number 1030, so the typed name stays. 1030200 exists and shows its own name,
    // but one more digit makes the number unknown again, and the typed name has to come back. What
    // was typed is thus kept apart from what was found.
    EXPECT_EQ(type(u"K_VARI"_s, u"1030 "_s), u"Cooling unit"_s) << "pasted with a space";
    EXPECT_EQ(type(u"K_VARI"_s, u"1030200"_s), u"Fan"_s);
    EXPECT_EQ(type(u"K_VARI"_s, u"10302005"_s), u"Cooling unit"_s) << "typed before the number";
    EXPECT_EQ(type(u"K_VARI"_s, u"1030200"_s), u"Fan"_s);
    // A name typed while the part "Fan" is shown replaces the one remembered before. It must not
    // bring along the other languages of that part, so the German name is empty afterwards.
    header.SetTextValue(u"EN"_s, PartTable, name, u"Cooler"_s);
    EXPECT_EQ(type(u"K_VARI"_s, u"10302006"_s), u"Cooler"_s) << "typed while another part was shown";
    EXPECT_EQ(header.GetValue(PartTable, name, u"DE"_s), QString());
    EXPECT_EQ(type(u"K_MATNR"_s, u"OWN"_s), u"Cooler"_s);
    // From the moment K_MATNR is set by hand, a new number for the assembly no longer changes the
    // part.
    type(u"K_VARI"_s, u"COOLER"_s);
    EXPECT_EQ(header.GetMaterialKey().number, u"OWN"_s) << "chosen";

    QStringList messages;
    edit.Save(messages, {});
    TMaterial part;
    // Saving makes the chosen part with the typed name. The part that was only shown in passing
    // keeps its name, and none is made for a number that was typed on the way.
    ASSERT_TRUE(part.LoadByKey(catalogue.database, {u"OWN"_s, {}}));
    EXPECT_EQ(part.GetValue(PartTable, name, u"EN"_s), u"Cooler"_s);
    part.LoadByKey(catalogue.database, {u"1030200"_s, {}});
    EXPECT_EQ(part.GetValue(PartTable, name, u"EN"_s), u"Fan"_s);
    EXPECT_FALSE(part.LoadByKey(catalogue.database, {u"10302006"_s, {}}));
}

TEST(AssemblyEditor, SavesUnderTheNumbersThatSomebodyElseHasGivenMeanwhile)
{
    SampleCatalogue catalogue;
    // Both must be loaded before either is changed, so that the first save makes the data of the
    // second one old.
    AssemblyEdit mine(catalogue.database, {u"HY-110"_s});
    AssemblyEdit others(catalogue.database, {u"HY-110"_s});
    const auto drawingOf = [](AssemblyEdit &edit) -> EditedDrawing & {
        return edit.GetDrawing(edit.GetNode().GetSheets().GetDrawing(0));
    };
    mine.GetNode().GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, u"8"_s);
    mine.GetNode().GetHeader().SetFieldValue(PartTable, u"M_BESTNR"_s, u"99"_s);
    mine.GetContent(drawingOf(mine)); // it is shown
    // Counted before the removal, so that hotspots - 1 is what must be left at the end.
    const int hotspots = drawingOf(mine).GetFile().GetHotSpots().Count();
    drawingOf(mine).GetFile().GetHotSpots().Remove(0);
    others.GetNode().GetHeader().SetKVari(u"HY-119"_s);
    drawingOf(others).entry.SetFieldValue(u"POOLENTRY"_s, u"PE_IMAGES"_s, u"PUMP"_s);
    QStringList messages;
    // Gives new numbers to the assembly, its part and its drawing, while the other edit still
    // knows all three by the old ones.
    others.Save(messages, {.renamePart = true});

    // Save returns the number it has really saved under. The author has changed no number, so the
    // new one is accepted. The amount, the order number and the removed hotspot must all be found
    // under the new numbers, and no row may come back under HY-110.
    EXPECT_EQ(mine.Save(messages, {}), (VersionedKey{u"HY-119"_s}));
    const auto exists = [&](const QString &table, const QStringList &fields, const QStringList &values) {
        return catalogue.database.RecordExists(table, fields, values);
    };
    EXPECT_TRUE(exists(RowTable, {u"K_VARI"_s, u"K_LFDNR"_s, u"K_MENGE"_s}, {u"HY-119"_s, u"00001"_s, u"8"_s}));
    EXPECT_TRUE(exists(PartTable, {PartNumber, u"M_BESTNR"_s}, {u"HY-119"_s, u"99"_s}));
    EXPECT_FALSE(exists(RowTable, {u"K_VARI"_s}, {u"HY-110"_s}));
    EXPECT_TRUE(exists(u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_IMAGES"_s}, {u"HY-119"_s, u"PUMP"_s}));
    TVakRecords links;
    EXPECT_EQ(catalogue.database.GetRecords(links, u"LINKS"_s, {u"L_IMAGES"_s}, {u"PUMP"_s}), hotspots - 1);
}

TEST(AssemblyEditor, HotspotsStayAtTheirPlacesWhenAPictureBringsNone)
{
    SampleCatalogue catalogue;
    const QString scan = PathMap::FromNative(QStringLiteral(BUILD_DIR "/../sample/drawings/FA-200.png")); // 800 * 400
    const QString doubled = catalogue.folder.Path(u"doubled.png"_s);
    const QImage picture(PathMap::ToNative(scan));
    ASSERT_TRUE(picture.scaled(picture.size() * 2).save(PathMap::ToNative(doubled)));
    const QString outlines =
        catalogue.folder.Write(u"outlines.svg"_s,
                               "<svg xmlns='http://www.w3.org/2000/svg' viewBox='-10 20 400 400'><path d='M0 0h9v9'/>"
                               "<text y='99'>Pump 2027</text></svg>"); // a title, and numbers that are no texts

    AssemblyEdit edit(catalogue.database, {u"FA-200"_s});
    EditedDrawing &drawing = edit.GetDrawing(edit.GetNode().GetSheets().GetDrawing(0));
    // Gives an empty rectangle unless there are exactly three hotspots, so each comparison below
    // also checks that none was lost or added.
    const auto placeOfFirst = [&]() -> QRect {
        THotSpotListe &hotspots = drawing.GetFile().GetHotSpots();
        return hotspots.Count() == 3 ? MakeHotspotLink(hotspots.GetHotSpot(0).GetRecord(), {}).Place : QRect();
    };
    const QRect place = placeOfFirst();
    ASSERT_EQ(place.topLeft(), QPoint(450, 276));
    edit.AddFile(drawing, u"EN"_s, doubled);
    // The new picture is twice as large in both directions, so 450 and 276 become 900 and 552.
    EXPECT_EQ(placeOfFirst().topLeft(), QPoint(900, 552));
    edit.ReplaceFile(drawing, outlines);
    // Both directions are scaled on their own and then moved to the origin of the view box: 450 /
    // 800 * 400 - 10 = 215 and 276 / 400 * 400 + 20 = 296. Coordinates in this kind of drawing
    // count in thousandths.
    EXPECT_EQ(placeOfFirst().topLeft(), QPoint(215'000, 296'000));
    edit.ReplaceFile(drawing, scan);
    // Going back to the first picture must give the very same rectangle, including its size, so
    // nothing may be lost by rounding on the way.
    EXPECT_EQ(placeOfFirst(), place);
    QStringList messages;
    edit.Save(messages, {});
    TVakRecords rows;
    catalogue.database.GetRecords(rows, u"LINKS"_s, {u"L_IMAGES"_s, u"L_KOORD_L"_s}, {u"FA-200"_s, u"450"_s});
    EXPECT_EQ(rows.Count(), 2) << "one of each language";

    AssemblyEdit other(catalogue.database, {u"FA-200"_s});
    EditedDrawing &model = other.GetDrawing(other.GetNode().GetSheets().GetDrawing(0));
    other.ReplaceFile(model, PathMap::FromNative(QStringLiteral(BUILD_DIR "/../sample/drawings/HLK.xv3")));
    EXPECT_EQ(model.GetFile().GetHotSpots().Count(), 0) << "places in a picture are no objects of a model";
}

TEST(AssemblyEditor, TellsWhichOthersGetTheNewPicture)
{
    const QTemporaryDir data;
    // Answering no to the list of other users must leave the drawing as it was, so the cancel
    // afterwards needs no further click.
    const QString script = openEngine + u"select Pages Drawings\nselect SheetList MO-1\nclick ReplaceFile\n"
                                        "get LabelContent\nclick btnNo\nclick btnAbbrechen\n"_s;
    EXPECT_EQ(LastAnswers(data, script, 1), QStringList(u"Assembly MO-200"_s));
}

TEST(AssemblyEditor, AsksWhichPictureCountsWhenTwoHaveReplacedIt)
{
    for (const bool keepMine : {false, true}) {
        // Each round needs fresh data, since the answer of the first one is saved.
        SampleCatalogue catalogue;
        AssemblyEdit mine(catalogue.database, {u"HY-110"_s});
        AssemblyEdit others(catalogue.database, {u"HY-110"_s});
        const auto replace = [](AssemblyEdit &edit, const char *file) {
            edit.ReplaceFile(
                edit.GetDrawing(edit.GetNode().GetSheets().GetDrawing(0)),
                PathMap::FromNative(QStringLiteral(BUILD_DIR "/../sample/drawings/") + QLatin1String(file)));
        };
        // The other edit saves its picture first, so the second save finds a file that is neither
        // the one it has loaded nor its own.
        replace(mine, "FA-100.svg");
        mine.GetNode().GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, u"8"_s);
        replace(others, "FA-200.png");
        QStringList messages;
        others.Save(messages, {});
        EOthersChanges::Answer answer{.keepMine = keepMine};
        try {
            // Expected to throw. If it did not, the lines would stay empty and the comparison
            // below would fail.
            mine.Save(messages, {});
        } catch (const EOthersChanges &e) {
            answer.lines = e.Lines;
        }
        EXPECT_EQ(answer.lines, QStringList(u"Zeichnung \"HY-110\""_s));
        // The answer carries the lines that were asked about, so that Save can tell which question
        // it belongs to. The same edit is saved again, so the refused save must have left its
        // changes intact.
        mine.Save(messages, {.othersChanges = answer});
        TVakRecord file;
        catalogue.database.GetRecord(file, u"POOL"_s, {u"P_IMAGES"_s}, {u"HY-110"_s});
        // The SVG file has its type in this field and the PNG file leaves it empty, which tells
        // whose picture has won. The amount is saved in both cases, as the question is about the
        // drawing only.
        EXPECT_EQ(file.Value(u"P_IMGTYPE"_s), keepMine ? u"svg"_s : QString());
        EXPECT_TRUE(catalogue.database.RecordExists(RowTable, {u"K_VARI"_s, u"K_MENGE"_s}, {u"HY-110"_s, u"8"_s}));
    }
}

TEST(AssemblyEditor, MovesSheetsWhoseDrawingGetsAnotherNumberMeanwhile)
{
    SampleCatalogue catalogue;
    AssemblyEdit mine(catalogue.database, {u"MO-100"_s});
    AssemblyEdit others(catalogue.database, {u"MO-100"_s});
    for (const int sheet : {0, 1})
        mine.GetDrawing(mine.GetNode().GetSheets().GetDrawing(sheet)); // they are shown
    mine.ExchangeSheets(0, 1);
    others.GetDrawing(others.GetNode().GetSheets().GetDrawing(0))
        .entry.SetFieldValue(u"POOLENTRY"_s, u"PE_IMAGES"_s, u"ENGINE"_s);
    QStringList messages;
    others.Save(messages, {});
    mine.Save(messages, {});
    TKatalogKnoten node;
    node.Load(catalogue.database, {u"MO-100"_s});
    // The order comes from this author and the number from the other: MO-2 is now first, and the
    // drawing that used to be first is second and called ENGINE.
    EXPECT_EQ(node.GetSheets().GetDrawing(0).GetImage().number, u"MO-2"_s);
    EXPECT_EQ(node.GetSheets().GetDrawing(1).GetImage().number, u"ENGINE"_s);
}

TEST(AssemblyEditor, LeavesTheDrawingThatHasTakenThePlaceOfADeletedOne)
{
    SampleCatalogue catalogue;
    AssemblyEdit mine(catalogue.database, {u"HY-110"_s});
    mine.ReplaceFile(mine.GetDrawing(mine.GetNode().GetSheets().GetDrawing(0)),
                     PathMap::FromNative(QStringLiteral(BUILD_DIR "/../sample/drawings/FA-200.png")));
    mine.GetNode().GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, u"8"_s);
    AssemblyEdit others(catalogue.database, {u"HY-110"_s});
    // The sheet stays in number but shows FA-100 instead. The replaced picture of the first author
    // belonged to HY-110 and must not end up in the drawing that stands there now.
    others.GetNode().GetSheets().RemoveSheet(0);
    others.GetNode().GetSheets().AddSheet().SetImage({u"FA-100"_s});
    QStringList messages;
    others.Save(messages, {});
    TPoolEntry drawing;
    drawing.LoadByKey(catalogue.database, {u"HY-110"_s, {}});
    // Deleted after the save, when the assembly no longer shows it.
    drawing.Delete(catalogue.database);

    EOthersChanges::Answer answer{.keepMine = true};
    try {
        mine.Save(messages, {});
    } catch (const EOthersChanges &e) {
        answer.lines = e.Lines;
    }
    EXPECT_EQ(answer.lines.size(), 1);
    // Keeping the own picture is impossible because its drawing is gone, so this answer is
    // refused. The edit must survive that too, since it is saved once more with the other answer.
    EXPECT_THROW(mine.Save(messages, {.othersChanges = answer}), CVException) << "nothing is left to be changed";
    answer.keepMine = false;
    mine.Save(messages, {.othersChanges = answer});
    // FA-100 is still an SVG file, so the PNG file was not written into it, and the changed amount
    // has been saved.
    EXPECT_TRUE(catalogue.database.RecordExists(u"POOL"_s, {u"P_IMAGES"_s, u"P_IMGTYPE"_s}, {u"FA-100"_s, u"svg"_s}));
    EXPECT_TRUE(catalogue.database.RecordExists(RowTable, {u"K_VARI"_s, u"K_MENGE"_s}, {u"HY-110"_s, u"8"_s}));
}

TEST(AssemblyEditor, KeepsWhatWasTypedIntoADeletedAssemblyFromANewOneWithItsPart)
{
    SampleCatalogue catalogue;
    AssemblyEdit mine(catalogue.database, {u"HY-110"_s});
    // An unsaved new number of one's own, so that the edit has something to save after its
    // assembly has disappeared.
    mine.GetNode().GetHeader().SetKVari(u"HY-118"_s);
    TKnotenDaten deleted;
    deleted.LoadAssembly(catalogue.database, {u"HY-110"_s});
    deleted.Delete(catalogue.database);
    AssemblyEdit others(catalogue.database, {});
    others.GetNode().GetHeader().SetKVari(u"HY-119"_s);
    // The new assembly takes the part of the deleted one. That alone must not make it look like
    // HY-110 under another number, or the changes would go into an assembly they were not meant
    // for.
    others.GetNode().GetHeader().GetRecord().SetValue(u"K_MATNR"_s, u"HY-110"_s);
    others.TakePart();
    QStringList messages;
    others.Save(messages, {});
    EXPECT_THROW(mine.Save(messages, {}), CVException);
    EXPECT_TRUE(catalogue.database.BaugruppeExists({u"HY-119"_s}));
}

TEST(AssemblyEditor, SavesADrawingWhoseFilesOthersAddAndDelete)
{
    SampleCatalogue catalogue;
    const VersionedKey assembly{u"HY-110"_s};
    const QString file = PathMap::FromNative(QStringLiteral(BUILD_DIR "/../sample/drawings/FA-100.svg"));
    const auto drawingOf = [](AssemblyEdit &edit) -> EditedDrawing & {
        return edit.GetDrawing(edit.GetNode().GetSheets().GetDrawing(0));
    };
    // Plays another author who adds the file in one language and saves at once.
    const auto addFile = [&](const QString &language) {
        AssemblyEdit others(catalogue.database, assembly);
        others.AddFile(drawingOf(others), language, file);
        QStringList messages;
        others.Save(messages, {});
    };
    // Added before the edit is loaded, so that it knows the English file, which is deleted behind
    // its back further on. The French one comes later and is unknown to it.
    addFile(u"EN"_s);
    AssemblyEdit mine(catalogue.database, assembly);
    mine.GetContent(drawingOf(mine));
    drawingOf(mine).entry.SetFieldValue(u"POOLENTRY"_s, u"PE_IMAGES"_s, u"PUMP"_s);
    TPoolEntry others;
    others.LoadByKey(catalogue.database, {u"HY-110"_s, {}});
    for (TPoolZeichnung &drawing : others.GetDrawings()) {
        if (drawing.GetKey().language == "EN"_L1)
            drawing.Delete(catalogue.database);
    }
    addFile(u"FR"_s);
    QStringList messages;
    mine.Save(messages, {});
    TVakRecords files;
    catalogue.database.GetRecordsWithoutBlobs(files, u"POOL"_s, {u"P_IMAGES"_s}, {u"PUMP"_s}, false);
    // The first file and the French one have moved to the new number. The English one does not
    // return, although the edit still had it, and nothing is left under HY-110.
    EXPECT_EQ(files.Count(), 2);
    EXPECT_TRUE(catalogue.database.RecordExists(u"LINKS"_s, {u"L_IMAGES"_s, u"L_SPRACH"_s}, {u"PUMP"_s, u"FR"_s}));
    EXPECT_FALSE(catalogue.database.RecordExists(u"POOL"_s, {u"P_IMAGES"_s}, {u"HY-110"_s}));
}

TEST(AssemblyEditor, TakesDocumentsAlongFromTheNumberOfSomebodyElse)
{
    SampleCatalogue catalogue;
    AssemblyEdit mine(catalogue.database, {u"HL.20"_s});
    AssemblyEdit others(catalogue.database, {u"HL.20"_s});
    mine.GetNode().GetHeader().SetKVari(u"HL.22"_s);
    others.GetNode().GetHeader().SetKVari(u"HL.21"_s);
    QStringList messages;
    others.Save(messages, {.renameDocuments = true});
    // The answer is written out because its text is known: others have renamed the machine to
    // HL.21, and the own number shall count. The documents have already moved from HL.20 to HL.21,
    // so they have to be fetched from there, although this save does not ask for it in its
    // options.
    mine.Save(messages, {.othersChanges = {{u"Baugruppe \"HL.21\""_s}, true}});
    EXPECT_TRUE(catalogue.database.RecordExists(u"KAPITEL"_s, {u"K_KNOTEN"_s}, {u"HL.22"_s}));
}

TEST(AssemblyEditor, KeepsEntriesOnTheirDrawingsWhileOthersMoveOrDeleteSheets)
{
    const VersionedKey assembly{u"MO-100"_s};
    // Loads the assembly anew and follows an entry from its sheet number to the drawing on that
    // sheet. An entry without a known sheet gives an empty number.
    const auto drawingOf = [&](TVakDbs &database, int entry) {
        TKatalogKnoten node;
        node.Load(database, assembly);
        const QString sheet = node.GetPartsList().GetEntry(entry).GetRecord().ValueOrEmpty(u"K_BLATT"_s);
        return node.GetSheets().GetImages().value(sheet).number;
    };
    QStringList messages;
    for (const bool isMovedByOthers : {false, true}) {
        SampleCatalogue catalogue;
        // Changes the sheet of the last entry and returns its index, which stays valid because no
        // entries are added.
        const auto putOnSheet = [](AssemblyEdit &edit, const QString &sheet) {
            TStueckliste &entries = edit.GetNode().GetPartsList();
            entries.GetEntry(entries.Count() - 1).SetFieldValue(RowTable, u"K_BLATT"_s, sheet);
            return entries.Count() - 1;
        };
        // Saves the entry without a sheet first, so that putting it on one is a change made by
        // exactly one of the two edits.
        AssemblyEdit former(catalogue.database, assembly);
        const int entry = putOnSheet(former, {});
        former.Save(messages, {});
        AssemblyEdit mine(catalogue.database, assembly);
        AssemblyEdit others(catalogue.database, assembly);
        mine.GetNode().GetSheets().AddSheet().SetImage({u"KA-100"_s});
        // One author puts the entry on sheet 1 while the other exchanges the sheets, in both
        // distributions. Sheet 1 meant MO-1 when it was entered, so the entry must follow MO-1 to
        // sheet 2 and not stay with the number.
        putOnSheet(isMovedByOthers ? mine : others, u"1"_s);
        (isMovedByOthers ? others : mine).ExchangeSheets(0, 1);
        others.Save(messages, {});
        mine.Save(messages, {});
        EXPECT_EQ(drawingOf(catalogue.database, entry), u"MO-1"_s) << isMovedByOthers;
    }

    SampleCatalogue catalogue;
    AssemblyEdit mine(catalogue.database, assembly);
    AssemblyEdit others(catalogue.database, assembly);
    mine.ExchangeSheets(0, 1);
    // Removes MO-1, which this edit has just moved to the second place. Afterwards the entries of
    // MO-1 belong to no sheet, while those of MO-2 keep theirs.
    others.GetNode().GetSheets().RemoveSheet(0);
    others.Save(messages, {});
    EOthersChanges::Answer answer;
    try {
        mine.Save(messages, {});
    } catch (const EOthersChanges &e) {
        answer.lines = e.Lines;
    }
    mine.Save(messages, {.othersChanges = answer});
    EXPECT_EQ(drawingOf(catalogue.database, 0), QString()) << "it has lost its drawing, and gets no other one";
    EXPECT_EQ(drawingOf(catalogue.database, mine.GetNode().GetPartsList().Count() - 1), u"MO-2"_s);
}

TEST(AssemblyEditor, FollowsAnotherNumberAlsoWhenThePartTellsNothing)
{
    for (const bool hasOtherPart : {false, true}) {
        SampleCatalogue catalogue;
        AssemblyEdit mine(catalogue.database, {u"HY-110"_s});
        mine.GetNode().GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, u"8"_s);
        QStringList messages;
        // Another author opens or creates an assembly, gives it a number and a part, and saves. An
        // empty key makes a new one.
        const auto save = [&](const VersionedKey &assembly, const QString &number, const QString &part) {
            AssemblyEdit others(catalogue.database, assembly);
            others.GetNode().GetHeader().SetKVari(number);
            others.GetNode().GetHeader().GetRecord().SetValue(u"K_MATNR"_s, part);
            others.TakePart();
            others.Save(messages, {});
        };
        // The assembly moves to HY-119, and then a new one appears with the part HY-110. In one
        // case both have that part, in the other only the newcomer has it. Following the part
        // could lead to HY-110V, but the changes belong to HY-119.
        save({u"HY-110"_s}, u"HY-119"_s, hasOtherPart ? u"1010500"_s : u"HY-110"_s);
        save({}, u"HY-110V"_s, u"HY-110"_s);
        EXPECT_EQ(mine.Save(messages, {}), (VersionedKey{u"HY-119"_s}));
    }
}

TEST(AssemblyEditor, KeepsWhatWasTypedIntoADeletedPartFromOneThatHadItsNumberBefore)
{
    SampleCatalogue catalogue;
    TMaterial renamed, part, deleted;
    renamed.LoadByKey(catalogue.database, {u"1010500"_s, {}});
    // Copied before the number changes, so that the old part can be inserted once more under
    // 1010500 while the first one lives on as 1010555.
    part = renamed;
    renamed.SetMaterialNumber(u"1010555"_s);
    renamed.Update(catalogue.database, nullptr);
    part.Insert(catalogue.database, nullptr);
    for (TMaterial *copy : {&part, &deleted})
        copy->LoadByKey(catalogue.database, {u"1010500"_s, {}});
    deleted.Delete(catalogue.database);
    part.SetFieldValue(PartTable, u"M_GEWICHT"_s, u"9"_s);
    // The part that was loaded is deleted and has no successor. 1010555 once had the same number
    // but is another part, so merging has to refuse instead of changing that one.
    EXPECT_THROW(part.MergeOthersChanges(catalogue.database), CVException);
}

TEST(AssemblyEditor, KeepsWhatWasTypedFromWhatHasTheNumberOfARenamedOne)
{
    SampleCatalogue catalogue;
    TMaterial mine, others, added;
    for (TMaterial *part : {&mine, &others, &added})
        part->LoadByKey(catalogue.database, {u"1010500"_s, {}});
    mine.SetFieldValue(PartTable, u"M_GEWICHT"_s, u"9"_s);
    others.SetMaterialNumber(u"1010555"_s);
    others.Update(catalogue.database, nullptr);
    // Takes the number that has just become free. The edit must follow its own part to 1010555 and
    // not be content with finding a part under the number it knows.
    added.Insert(catalogue.database, nullptr);
    mine.MergeOthersChanges(catalogue.database);
    EXPECT_EQ(mine.GetKeyValues(), (QStringList{u"1010555"_s, {}}));
    EXPECT_EQ(mine.GetRecord().Value(u"M_GEWICHT"_s), u"9"_s);

    AssemblyEdit edit(catalogue.database, {u"HY-110"_s});
    edit.GetNode().GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, u"8"_s);
    QStringList messages;
    // The first round moves the assembly to HY-119 and so frees its number, which the second round
    // gives to a new one. The order cannot be turned round.
    for (const VersionedKey &assembly : {VersionedKey{u"HY-110"_s}, VersionedKey()}) {
        AssemblyEdit other(catalogue.database, assembly);
        other.GetNode().GetHeader().SetKVari(assembly.IsEmpty() ? u"HY-110"_s : u"HY-119"_s);
        other.Save(messages, {});
    }
    // Unlike the part above, the assembly is refused. The new HY-110 must stay without entries,
    // which shows that the changed row was not written into it.
    EXPECT_THROW(edit.Save(messages, {}), CVException);
    EXPECT_EQ(AssemblyEdit(catalogue.database, {u"HY-110"_s}).GetNode().GetPartsList().Count(), 0);
}

TEST(AssemblyEditor, DeletesOnlyWhatTheAuthorHasSeen)
{
    SampleCatalogue catalogue;
    const VersionedKey assembly{u"HY-110"_s};
    ScriptedUser user;
    // Runs at the moment of the question, after the assembly has been read for it and before
    // anything is deleted, so that the author answers for data that are already old.
    user.onAsk = [&] {
        AssemblyEdit others(catalogue.database, assembly);
        others.GetNode().GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, u"8"_s);
        QStringList messages;
        others.Save(messages, {});
    };
    user.Expect(u"HY-110"_s, mbYes);
    EXPECT_THROW(DeleteAssembly(catalogue.database, assembly), CVException);
    // Without the change in between, the same question and answer delete the assembly. Expect is
    // set again because the first question has used it up.
    user.onAsk = {};
    user.Expect(u"HY-110"_s, mbYes);
    EXPECT_TRUE(DeleteAssembly(catalogue.database, assembly));
    EXPECT_FALSE(catalogue.database.BaugruppeExists(assembly));
}
