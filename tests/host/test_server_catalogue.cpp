#include "host/run_program.h"

#include "db/table_xml.h"
#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"

#include <filesystem>

TEST(ServerCatalogue, IsMadeFilledOpenedAndCopied)
{
    SampleCatalogue sample;
    const StoredTempDir tables;
    for (const TVakDataBaseTable &table : *sample.config.GetDataBaseDescription())
        ASSERT_TRUE(TExportTableToXMLClass(sample.database, tables.Path()).ExportTable(table.name, {}, nullptr));
    std::filesystem::copy(sample.folder.Native(u"documents"_s).toStdString(),
                          tables.Native(u"documents"_s).toStdString());
    sample.database.SetConnected(false);
    MariaServer::Get().UseNewDatabase(sample.config);
    const QString file = sample.folder.Native(u"catalogue.cvk"_s);
    const QString login = u"set edtUser katalog\nset edtPassword \"%1\"\nclick btnOk\n"_s.arg(MariaServer::password);
    const QString showMachine = u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\nget Heading\n"
                                "screenshot /tmp/db/viewer.png\n"_s;

    qDebug() << Answers({u"--authoring"_s, file},
                        login + u"click btnYes\nimport-tables \"%1\"\nsql select count(*) from mat\n"
                                "form database-settings\nscreenshot /tmp/db/settings.png\nclick ButtonLoginInfos\nset "
                                "gbxAuto True\nset EditUser katalog\nset EditPassword \"%2\"\n"
                                "screenshot /tmp/db/login.png\nclick btnOk\nclick btnOk\nwindows\n"_s.arg(
                                    tables.Native(), MariaServer::password));
    qDebug() << Answers({file}, showMachine);
    const QString medium = tables.Native(u"medium"_s);
    qDebug() << Answers({u"--authoring"_s, file}, login + u"create-medium STICK %1\n"_s.arg(medium));
    qDebug() << Answers({medium + u"/Vak.cvk"_s}, showMachine);
}
