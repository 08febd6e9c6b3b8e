/*
 * Collects note files from a folder, derives from each file name the part it belongs to, and
 * stores those notes in NOTIZ. The fixture builds a small parts tree that the names are matched
 * against. Loading alone returns a text, a target and whether the target exists, and most tests
 * stop there. The last one runs the form twice over the same files to show that a note is not
 * stored again.
 */
#include "import/old_notes.h"

#include "import/forms/old_notes_form.h"
#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"
#include "ui/data_tree.h"
#include "ui/dialog_frame.h"

#include <QPushButton>

namespace
{
struct OldNotes : SampleForms {
    OldNotes()
    {
        // Two machines of the model 12.5, and a function of the second.
        const auto add = [&](const VersionedKey &parent, const QString &number, const VersionedKey &child,
                             const QString &serial, const QString &function) {
            Insert(u"KATALOG"_s, {{u"K_VARI"_s, parent.number},
                                  {u"K_VER"_s, parent.version},
                                  {u"K_LFDNR"_s, number},
                                  {u"K_SACH"_s, child.number},
                                  {u"K_SVER"_s, child.version},
                                  {u"K_EBENE"_s, u"MASCHINE"_s},
                                  {u"K_SERIEVON"_s, serial},
                                  {u"K_FUNKTION"_s, function}});
        };
        // Number 00000 is the row of an assembly itself, with itself as the child. The higher
        // numbers are what it contains.
        add({u"12.5"_s}, u"00000"_s, {u"12.5"_s}, {}, {});
        add({u"12.5"_s}, u"00001"_s, {u"M1000"_s}, u"1000"_s, {});
        add({u"12.5"_s}, u"00002"_s, {u"M200"_s}, u"200"_s, {});
        // Below a machine the parts carry the machine's number as their version, so this pump is
        // PUMP in version M1000. That pair is what the recognised names have to lead to.
        add({u"M1000"_s, u"M1000"_s}, u"00001"_s, {u"PUMP"_s, u"M1000"_s}, {}, u"1.2 / 3"_s);
        add({u"PUMP"_s, u"M1000"_s}, u"00000"_s, {u"PUMP"_s, u"M1000"_s}, {}, {});
        Insert(u"MAT"_s, {{u"M_MATNR"_s, u"27-0815"_s}});
    }

    void Write(const QString &name) { catalogue.folder.Write(u"notes/"_s + name + u".notiz"_s, "Öl\n\"dicht\""); }
    std::vector<OldNoteFile> Load()
    {
        return LoadOldNotes(database, vis, {u"DE"_s, u"DE"_s}, catalogue.folder.Path(u"notes"_s));
    }
};
} // namespace

// Folders of Windows programs lead to the whole disk.
TEST_F(OldNotes, AreFoundOnceWhereverLinksLead)
{
    Write(u"27-0815"_s);
    Write(u"more/27-0816"_s);
    const QString folder = catalogue.folder.Native(u"notes"_s);
    // Following this link would search the whole disk. The next one leads back into a folder that
    // is searched anyway, so each of the two notes must still be found once.
    QFile::link(u"/"_s, folder + u"/z:"_s);
    QFile::link(folder + u"/more"_s, folder + u"/again"_s);
    EXPECT_EQ(Load().size(), 2);
}

TEST_F(OldNotes, AreRecognisedByTheirNames)
{
    // In STL2_12p5_1p2-3 the p stands for a point and the hyphen for " / ", giving the second
    // machine of model 12.5 and function "1.2 / 3". Machines count by serial number as a value:
    // 200 comes before 1000, so M1000 is the second. A name of the right form that leads to
    // nothing, such as 27-9999, keeps its target but is not recognised; the malformed ones have an
    // empty target.
    const struct {
        QString name;
        VersionedKey target;
        bool isRecognised;
    } cases[] = {
        {u"27-0815"_s, {u"27-0815"_s}, true},
        {u"27-9999"_s, {u"27-9999"_s}, false},
        {u"LAY_M1000#PUMP"_s, {u"PUMP"_s, u"M1000"_s}, true},
        {u"LAY_M1000#NONE"_s, {u"NONE"_s, u"M1000"_s}, false},
        {u"LAY_M1000"_s, {}, false},
        {u"LAY#M1000_PUMP"_s, {}, false},
        {u"STL2_12p5_1p2-3"_s, {u"PUMP"_s, u"M1000"_s}, true},
        {u"STL_12p5_1p2-3"_s, {}, false}, // the first machine has no such function
        {u"STL3_12p5_1p2-3"_s, {}, false},
        {u"STL2_12p5_1P2-3"_s, {}, false},
        {u"STL2_12p5_1p2_3"_s, {}, false},
    };
    for (const auto &[name, target, isRecognised] : cases) {
        Write(u"sub/"_s + name);
        const std::vector<OldNoteFile> notes = Load();
        // An assertion, because the lines below read the first element.
        ASSERT_EQ(notes.size(), 1u);
        EXPECT_EQ(notes[0].isRecognised, isRecognised) << qPrintable(name);
        EXPECT_EQ(notes[0].target, target) << qPrintable(name);
        // The file was written with bare line feeds and without one at its end. Loading turns them
        // into carriage return and line feed and ends the last line too.
        EXPECT_EQ(notes[0].text, u"Öl\r\n\"dicht\"\r\n"_s);
        // The file is removed before the next name is tried, so that a load finds exactly one.
        QFile::remove(catalogue.folder.Native(u"notes/sub/"_s + name + u".notiz"_s));
    }
}

TEST_F(OldNotes, AreImportedOnce)
{
    for (const QString &name : {u"27-0815"_s, u"27-9999"_s, u"LAY_M1000#PUMP"_s, u"STL2_12p5_1p2-3"_s})
        Write(name);
    config.WriteString(u"Plugin\\BrannokStart\\DefaultNotesImportDir"_s, catalogue.folder.Path(u"notes"_s));
    QStringList commands;
    const HostLog host(commands);
    ScriptedUser user;
    // Three of the four names are recognised, and two of those lead to the same pump. The first
    // round thus stores 2 and leaves out 1. In the second round the parts have their notes
    // already, so 0 are stored and 3 left out; 27-9999 is in neither sum.
    for (const QString &result : {u"2 Notizen wurden aus Altsystem importiert.\r\n1 Notizen wurden nicht"_s,
                                  u"0 Notizen wurden aus Altsystem importiert.\r\n3 Notizen wurden nicht"_s}) {
        WhenModal([&](QDialog &window) {
            auto &import = *window.findChild<TCVButtonPanel *>()->GetButton(btOK);
            // There is nothing to import until the nodes have been loaded, and the button stays
            // disabled up to then.
            EXPECT_FALSE(import.isEnabled());
            Find<QPushButton>(window, u"btnLoadNodes"_s).click();
            EXPECT_EQ(Find<DataTree>(window, u"tree"_s).TopItem(1)->childCount(), 2);
            // The answers must be prepared before the click, as the question and the result appear
            // while it is being handled, in this order.
            user.Expect(u"Wollen Sie"_s, mbYes);
            user.Expect(result);
            import.click();
        });
        ShowImportOldNotes(&owner);
    }
    EXPECT_EQ(commands, (QStringList{u"UPLI"_s, u"UPLI"_s}));
    // The condition on the title keeps notes that the sample data may contain out of the
    // comparison.
    EXPECT_EQ(
        Select(u"select N_SPRACH || '|' || N_TYP || '|' || N_KVARI || '|' || N_KVER || '|' || N_LFDNR || '|' || "
               "N_TITEL from NOTIZ where N_TITEL like '%Altsystem' order by N_TYP"_s),
        (QStringList{u"DE|M|27-0815||00001|Notiz aus Altsystem"_s, u"DE|S|PUMP|M1000|00001|Notiz aus Altsystem"_s}));
}
