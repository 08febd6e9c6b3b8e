/*
 * Creates media with the authoring program and then opens their Vak.cvk in separate runs, as a
 * reader does who has nothing else. What the reader sees, or what he has saved in a folder of his
 * own, is compared with the expected answers.
 */
#include "host/run_program.h"
#include "support/read_only_folder.h"

#include <QTemporaryDir>

// What a batch of the authoring program puts on a medium, somebody else can use.
TEST(Media, OpenOnAnotherComputerWithTheirPassword)
{
    const QTemporaryDir author, user, disc;
    const QString log = disc.filePath(u"export.log"_s);
    const QString medium = disc.filePath(u"medium"_s);
    // The encryption and its password are settings, so they have to be written before the export
    // that uses them. The author gets a data folder of his own, and nothing kept there can help
    // the reader below.
    EXPECT_EQ(Answers({u"--authoring"_s},
                      u"config PELMAR\\Export\\CD\\UseEncryption True\nconfig PELMAR\\Export\\CD\\Password geheim\n"
                      "call 300 ExportCDByStruct %1 HL.20 \"\" 1 KAT %2\n"_s.arg(medium, log),
                      author.path()),
              QStringList(u"-1"_s));
    ASSERT_TRUE(QFile::exists(medium + u"/Vak.cvk"_s));
    // Declared only after the export, which still has to write there, and kept until the end of
    // the test so that the later runs meet a medium as unchangeable as a disc.
    const ReadOnlyFolder readOnly(medium);
    // The script enters no password. It waits up to 5000 for PdfWindow, because the window list
    // asked for next has to include it.
    EXPECT_EQ(Answers({medium + u"/Vak.cvk"_s},
                      u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\nget Heading\nfind-text hydraulic\n"
                      "select Documents2 \"Maintenance schedule\"\nkey Return\nwait 5000 PdfWindow\nwindows\n"_s,
                      user.path()),
              (QStringList{u"Yard loader HL 20"_s, u"EN\twartung-en.pdf\t\tMaintenance schedule"_s,
                           u"EN\tba-hoflader-en.html\t\tOperating manual, yard loaders"_s,
                           u"PdfWindow: \"Maintenance schedule\""_s,
                           u"MainWindow: \"Yard loader HL 20, 345 - Parts catalogue\""_s}));

    // They write quotations although nothing can be written there, and learn that this medium has no prices.
    EXPECT_EQ(
        Answers({medium + u"/Vak.cvk"_s},
                u"select PageControl Search\nset Edit_M_MATNR 1020300\nclick ButtonStart\nselect TreeView 1020300\n"
                "click btnOrder\ntype 2\nkey Return\nclick Quote\nclick ChooseBill\nclick New\n"
                "set Edit_E_Firma2 Aigner\nset Edit_E_Strasse Hof\nset Edit_E_PLZ 1\nset Edit_E_Ort Ulm\n"
                "click btnOk\nclick btnOk\nclick btnOk\nget LabelContent\nclick OK\n"_s,
                user.path()),
        QStringList(u"1020300 Fuel filter"_s));
    // A new process with the same user folder finds the quotation, with the quantity 2 typed
    // before, so it was stored outside the medium.
    EXPECT_EQ(Answers({medium + u"/Vak.cvk"_s}, u"trigger File \"Quotations and orders...\"\nclick Open\nget Items\n"_s,
                      user.path()),
              QStringList(u"1020300\tFuel filter\t2\t\t0\t19\t\t"_s));
}

TEST(Media, OpenMachinesWithoutNodesOfTheStructure)
{
    const QTemporaryDir folder;
    const QString medium = folder.filePath(u"medium"_s);
    const QString start = u"config DATABASE\\Rootknoten\\Struktur\\Knoten "_s;
    // The setting is empty just while the medium is created and becomes ALL again in the same
    // script. The viewer below must then find the whole catalogue and a machine without nodes to
    // start from.
    Answers({u"--authoring"_s}, start + u"\"\"\ncreate-medium CDANDTABLET \"%1\"\n"_s.arg(medium) + start + u"ALL\n"_s);
    const QStringList answers =
        Answers({medium + "/Vak.cvk"_L1}, u"click ShowCatalogue\nget Heading\nclick ShowStart\n"
                                          "set edtModel HL25\nset edtSerNo 120\n"
                                          "click Btn_start_Ser\nget Heading\nget Filter\nwindows\n"_s);
    EXPECT_EQ(answers, (QStringList{u"Whole catalogue"_s, u"Yard loader HL 25"_s,
                                    u"Showing only what fits: Serial number: 120"_s,
                                    u"MainWindow: \"Yard loader HL 25, 120 - Parts catalogue\""_s}));
}
