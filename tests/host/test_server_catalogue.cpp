/*
 * Opens, fills and changes catalogues whose data lies on a MariaDB server, and makes new ones both
 * in files and on that server. Scripts act as author or viewer, and a later run of the program
 * checks what an earlier one has left behind. Two tests let the database fail exactly once, to see
 * that a second attempt works. The server is shared, so tests that fill a database from nothing
 * ask for a new one first.
 */
#include "host/run_program.h"

#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"

#include "dbbackends/database_settings.h"
#include "dbbackends/jdbc.h"

// An author opens a catalogue whose database is still empty, fills it and lets viewers in.
TEST(ServerCatalogue, IsMadeFilledOpenedAndCopied)
{
    SampleCatalogue sample;
    const StoredTempDir folder;
    const QString tables = folder.Native(u"tables"_s);
    sample.database.SetConnected(false);
    const QString file = sample.folder.Native(u"catalogue.cvk"_s);
    // The export has to come before the configuration is switched to the server, as it reads the
    // sample data from the files.
    Answers({u"--authoring"_s, file}, u"export-tables \"%1\"\n"_s.arg(tables));
    // From here on the same project file points to an empty database.
    MariaServer::Get().UseNewDatabase(sample.config);
    const QString login = u"set edtUser katalog\nset edtPassword \"%1\"\nclick btnOk\n"_s.arg(MariaServer::password);
    // btnYes answers the question that follows the login to an empty database. After the import
    // the author stores a user and password for automatic login; the two btnOk at the end close
    // first that window and then the one that opened it.
    EXPECT_EQ(Answers({u"--authoring"_s, file},
                      login + u"click btnYes\nimport-tables \"%1\"\nsql select count(*) from mat\n"
                              "trigger File Database...\nclick ButtonLoginInfos\nset gbxAuto True\n"
                              "set EditUser katalog\nset EditPassword \"%2\"\nclick btnOk\nclick btnOk\n"_s.arg(
                                  tables, MariaServer::password)),
              (QStringList{u"COUNT(*)"_s, u"90"_s}));

    const QString showMachine = u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\nget Heading\n"_s;
    const QStringList heading = {u"Yard loader HL 20"_s};
    // This script has no login, so it works only with the one stored above.
    EXPECT_EQ(Answers({file}, showMachine), heading);
    // A job logs in as viewers do, whoever runs it.
    const QStringList job = {u"GenerateStruct"_s, file, u"1"_s, u"0"_s, {}, folder.Native(u"job.log"_s)};
    EXPECT_EQ(RunJob(job, folder.Native(u"night"_s)).exitCode, 0);
    const QString medium = folder.Native(u"medium"_s);
    // The author still logs in by hand although viewers no longer have to.
    Answers({u"--authoring"_s, file}, login + u"create-medium STICK %1\n"_s.arg(medium));
    // The copy on the medium must open without a login as well.
    EXPECT_EQ(Answers({medium + u"/Vak.cvk"_s}, showMachine), heading);
}

// What was saved must not be ordered again.
TEST(ServerCatalogue, EmptiesTheBasketInASecondAttempt)
{
    SampleCatalogue sample(u"MySQLNative"_s);
    // The first deletion from BESTELL fails and the second succeeds: @tried is empty at the start
    // of a session, is set to 1 just before the error is raised, and keeps this value when the
    // statement is undone. The variable belongs to the session of the program, not to this
    // connection, so the failure is still to come when the program deletes.
    TJDBCConnection(u"jdbc:mariadb://127.0.0.1:%1/%2"_s.arg(MariaServer::Get().Port())
                        .arg(sample.config.Read(Settings::mySqlDatabase)),
                    MariaServer::user, MariaServer::password)
        .Execute(u"create trigger once before delete on bestell for each row if @tried is null then set @tried = 1; "
                 "signal sqlstate '45000'; end if"_s);
    // The first btnOk after the error message closes it, and the next one tries again. BESTELL
    // must then be empty while ORDERTAB holds one record and not two, because the order was
    // already saved when the deletion failed.
    EXPECT_EQ(
        Answers({sample.folder.Native(u"catalogue.cvk"_s)},
                u"set edtUser katalog\nset edtPassword \"%1\"\nclick btnOk\n"
                "select PageControl Search\nset Edit_M_MATNR 1020300\nclick ButtonStart\n"
                "select TreeView 1020300\nclick btnOrder\nclick Quote\nclick ChooseBill\n"
                "select Addresses \"Industriering 7\"\nclick btnOk\nclick btnOk\n"
                "get LabelInstruction\nclick btnOk\nclick btnOk\n"
                "sql select count(*) from BESTELL\nsql select count(*) from ORDERTAB\n"_s.arg(MariaServer::password)),
        (QStringList{u"An internal error occurred."_s, u"COUNT(*)"_s, u"0"_s, u"COUNT(*)"_s, u"1"_s}));
}

TEST(ServerCatalogue, ShowsWhatIsChosenAgainAfterAFailure)
{
    SampleCatalogue sample(u"MySQLNative"_s);
    TJDBCConnection connection(u"jdbc:mariadb://127.0.0.1:%1/%2"_s.arg(MariaServer::Get().Port())
                                   .arg(sample.config.Read(Settings::mySqlDatabase)),
                               MariaServer::user, MariaServer::password);
    // Raises an error on the first call in a session and returns 1 from then on.
    connection.Execute(u"create function fail_once() returns int begin if @tried is null then set @tried = 1; "
                       "signal sqlstate '45000'; end if; return 1; end"_s);
    // The table must give up its name first, so that the view can take it and the program reads
    // through the view without knowing.
    connection.Execute(u"alter table images rename to all_images"_s);
    // Only the rows for MO-100 depend on the function, so the other pictures load as usual. Once
    // it returns 1, the rows for MO-100 are there too.
    connection.Execute(u"create view images as select * from all_images where i_tiffname <> 'MO-100' or "
                       "fail_once() = 1"_s);
    const QString choose =
        u"select Structure \"Yard loader HL 20\" \"Parts catalogue\" \"MO-100 (Diesel engine 18 kW)\"\n"_s;
    // The same assembly is chosen twice. The second choice must load it again and not be passed
    // over as the current one; the hotspot then works on its picture.
    EXPECT_EQ(Answers({sample.folder.Native(u"catalogue.cvk"_s)},
                      u"set edtUser katalog\nset edtPassword \"%1\"\nclick btnOk\n"
                      "set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\n"_s.arg(MariaServer::password) +
                          choose + u"get LabelInstruction\nclick btnOk\n"_s + choose + u"hotspot 6\nget Heading\n"_s),
              (QStringList{u"An internal error occurred."_s, u"MO-100 (Diesel engine 18 kW)"_s}));
}

// Nothing of it was saved then.
TEST(SavedQuotation, LeavesTheBasketWhenItsPartsAreTakenOutAgain)
{
    SampleCatalogue sample;
    sample.database.SetConnected(false);
    // One call of arg fills both places, the search field and the row of the result.
    const QString order = u"set Edit_M_MATNR %1\nclick ButtonStart\nselect TreeView %1\nclick btnOrder\n"_s;
    // 1020300 becomes a saved quotation, then 1020400 goes into the basket with the subject
    // "Spring". TakeBasket brings both into the quotation, which is why the comment reads
    // "Spring". Both are taken out again before saving, so the basket must still hold its one
    // record.
    EXPECT_EQ(
        Answers(
            {sample.folder.Native(u"catalogue.cvk"_s)},
            u"select PageControl Search\n"_s + order.arg(u"1020300"_s) +
                u"click Quote\nclick ChooseBill\nselect Addresses \"Industriering 7\"\nclick btnOk\n"
                "click btnOk\n"_s +
                order.arg(u"1020400"_s) + u"set Subject Spring\nclick btnSchliessen\n"_s +
                u"trigger File \"Quotations and orders...\"\n"
                "select Quotations \"Lohnunternehmen Bachmann KG\"\nclick Open\n"
                "click TakeBasket\nget Comment\nset Comment \"\"\nselect Items 1020400\nclick RemoveItem\nclick btnOk\n"
                "click btnSchliessen\nsql select count(*) from BESTELL\n"_s),
        (QStringList{u"Spring"_s, u"COUNT(*)"_s, u"1"_s}));
}

// By these, what people have entered and the updates find the next edition.
TEST(NewCatalogue, BelongsTogetherWithNextYears)
{
    const StoredTempDir folder;
    const int year = QDate::currentDate().year();
    // In these texts %1 stands for the current year and %2 for the last two digits of the next, so
    // the expectations do not age.
    struct Case {
        QString name, identifier, folder;
    };
    // In 2030 the second name would be "2030/31 Насосы (2030)", of which both results keep only
    // the word, the identifier in Latin letters. 1600 is no year of an edition, and a year joined
    // to letters as in ZR2030 stays. A name that is nothing but the year is kept, since nothing
    // would be left of it.
    const std::vector<Case> cases = {
        {u"Müller Pumpen %1"_s, u"Mueller Pumpen"_s, u"Müller Pumpen"_s},
        {u"%1/%2 Насосы (%1)"_s, u"Nasosy"_s, u"Насосы"_s},
        {u"Press 1600, ZR%1"_s, u"Press 1600, ZR%1"_s, u"Press 1600, ZR%1"_s},
        {u"%1"_s, u"%1"_s, u"%1"_s},
    };
    QString script;
    QStringList expected;
    for (const auto &[name, identifier, userFolder] : cases) {
        const auto inYear = [&](QString text) {
            return text.replace(u"%1"_s, QString::number(year)).replace(u"%2"_s, QString::number(year + 1).right(2));
        };
        // Each case adds two expected lines, so the folders are called 0, 2, 4 and 6 and none is
        // used twice.
        script += u"new-catalogue %1 \"%2\" EN\nconfig VIEWER\\Kennung\nconfig INSTALL\\INSTDIR\n"_s.arg(
            folder.Native(QString::number(expected.size())), inYear(name));
        expected << inYear(identifier) << inYear(userFolder);
    }
    EXPECT_EQ(Answers({u"--authoring"_s}, script), expected);
}

// A firm begins with nothing, in files and on a server.
TEST(NewCatalogue, HasAMachineThatOpens)
{
    const StoredTempDir folder;
    // The assembly is called AB.10, while viewers below enter AB10 and must find it. The structure
    // is made last because it is built from the assembly.
    const QString makeMachine =
        u"trigger Edit \"New assembly...\"\nset K_VARI AB.10\nset K_MATNR AB.10\nset K_EBENE MASCHINE\n"
        "set M_TEXTNR Loader\nclick btnOk\nmake-structure AB.10 %1\n"_s.arg(folder.Native(u"structure.log"_s));
    const QString showMachine = u"set edtModel AB10\nset edtSerNo 3\nclick Btn_start_Ser\nget Heading\n"_s;
    const QStringList heading = {u"Loader"_s};
    const QString files = folder.Native(u"files"_s);
    Answers({u"--authoring"_s}, u"new-catalogue %1 Alpha DE EN\n"_s.arg(files) + makeMachine);
    EXPECT_EQ(Answers({files + u"/catalogue.cvk"_s}, showMachine), heading);
    // A folder that already holds a catalogue must be refused, and the next check opens the first
    // one again.
    EXPECT_NE(RunProgram({u"--authoring"_s}, u"new-catalogue %1"_s.arg(files)).exitCode, 0);
    EXPECT_EQ(Answers({files + u"/catalogue.cvk"_s}, showMachine), heading) << "it must not be touched";

    // This configuration serves only to have an empty database made; the catalogue itself gets the
    // name of it through the dialog.
    TVakConfigExe settings;
    settings.SetMainConfigFile(folder.Path(u"settings.cvk"_s), true);
    const QString database = MariaServer::Get().UseNewDatabase(settings);
    const QString onServer = folder.Native(u"server"_s);
    const QString login = u"set edtUser katalog\nset edtPassword \"%1\"\nclick btnOk\n"_s.arg(MariaServer::password);
    const QString make = u"trigger File \"New catalogue...\"\nset Folder %1\nset Name Beta\n"
                         "select DatabaseType \"MySQL, direct\"\nclick btnOk\nset edtServer 127.0.0.1\nset edtPort %2\n"
                         "set edtDatabase %3\nclick btnOk\n"_s.arg(onServer)
                             .arg(MariaServer::Get().Port())
                             .arg(database);
    Answers({u"--authoring"_s}, make + login + makeMachine);
    EXPECT_EQ(Answers({onServer + u"/catalogue.cvk"_s}, login + showMachine), heading);
    // The text is from the middle of "Loader", so the search must match more than beginnings.
    const QString search =
        u"trigger Edit \"Open assembly...\"\nset EditSearch oad\nkey Return\nwait 1500\nget Grid\n"_s;
    EXPECT_EQ(Answers({u"--authoring"_s, onServer + u"/catalogue.cvk"_s}, login + search),
              QStringList(u"AB.10\t\tLoader"_s));
    // Another catalogue must not take the place of what the database holds.
    const QString again = QString(make).replace(u"/server"_s, u"/other"_s) + login +
                          u"get LabelContent\nclick btnOk\nclick btnAbbrechen\nsql select 1 as OPEN from MAT\n"_s;
    // The script is the one that made the first catalogue, with another folder but the same
    // database. It must be turned down with a message, and after the dialog is cancelled the query
    // must still reach an open catalogue.
    const QStringList answers = Answers({u"--authoring"_s}, again);
    EXPECT_TRUE(answers.join(u'\n').contains(u"in this database already"_s)) << qPrintable(answers.join(u'\n'));
    EXPECT_TRUE(answers.contains(u"OPEN"_s)) << "the former one";
    // The refused attempt must not leave its folder behind, nor harm the catalogue that owns the
    // database.
    EXPECT_FALSE(QFile::exists(folder.Native(u"other"_s)));
    EXPECT_EQ(Answers({onServer + u"/catalogue.cvk"_s}, login + showMachine), heading);
}
