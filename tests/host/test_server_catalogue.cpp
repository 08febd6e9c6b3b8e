#include "host/run_program.h"

#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"

// An author opens a catalogue whose database is still empty, fills it and lets viewers in.
TEST(ServerCatalogue, IsMadeFilledOpenedAndCopied)
{
    SampleCatalogue sample;
    const StoredTempDir folder;
    const QString tables = folder.Native(u"tables"_s);
    sample.database.SetConnected(false);
    const QString file = sample.folder.Native(u"catalogue.cvk"_s);
    Answers({u"--authoring"_s, file}, u"export-tables \"%1\"\n"_s.arg(tables));
    MariaServer::Get().UseNewDatabase(sample.config);
    const QString login = u"set edtUser katalog\nset edtPassword \"%1\"\nclick btnOk\n"_s.arg(MariaServer::password);
    EXPECT_EQ(Answers({u"--authoring"_s, file},
                      login + u"click btnYes\nimport-tables \"%1\"\nsql select count(*) from mat\n"
                              "trigger File Database...\nclick ButtonLoginInfos\nset gbxAuto True\n"
                              "set EditUser katalog\nset EditPassword \"%2\"\nclick btnOk\nclick btnOk\n"_s.arg(
                                  tables, MariaServer::password)),
              (QStringList{u"COUNT(*)"_s, u"90"_s}));

    const QString showMachine = u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\nget Heading\n"_s;
    const QStringList heading = {u"HL.20 (Yard loader HL 20)"_s};
    EXPECT_EQ(Answers({file}, showMachine), heading);
    const QString medium = folder.Native(u"medium"_s);
    Answers({u"--authoring"_s, file}, login + u"create-medium STICK %1\n"_s.arg(medium));
    EXPECT_EQ(Answers({medium + u"/Vak.cvk"_s}, showMachine), heading);
}
