/*
 * Prepares what tests of media share: a sample catalogue, two viewers as small files, and an order
 * for a medium with the node KM.10. Create runs the export to its end, while Cancel breaks it off;
 * IsMarked then looks for UNFERTIG.txt in the target folder. Medium opens a folder as a catalogue
 * for reading the result.
 */
#pragma once

#include "config/medium_files.h"
#include "media/cd/media_creator.h"
#include "media/cd/medium_folder.h"

#include "support/catalogue/test_catalogue.h"
#include "support/test_report.h"

enum { CD, Stick, Intranet, Tablet, CDAndTablet };

// A catalogue with viewers beside it, from which media are made.
class MediaTest : public testing::Test
{
protected:
    MediaTest()
    {
        order.targetFolder = folder.Path(u"medium"_s);
        order.nodes = {{u"KM.10"_s}};
        order.cdViewer = folder.Write(u"cd/Vak.exe"_s);
        order.tabletViewer = folder.Write(u"tablet/RAVovodi.exe"_s, "#!/bin/sh\nexit 0\n");
        QFile::setPermissions(folder.Native(u"tablet/RAVovodi.exe"_s), QFile::ReadOwner | QFile::ExeOwner);
        ChoosePath(order.cdViewer);
        ChoosePath(order.tabletViewer);
    }

    bool Create()
    {
        // Problems thus tells of the latest run alone.
        report.messages.clear();
        return TBrannokCDCreator(order, source.database, report).ExportCD();
    }
    // Breaks off in the middle.
    bool Cancel(const QString &step = {})
    {
        TestReport cancelled;
        cancelled.onShow = [&] {
            // An empty step is contained in any text, so by default the first message shown
            // cancels; otherwise the export goes on until step appears.
            if (cancelled.text.contains(step))
                cancelled.Cancel();
        };
        return !TVakStandardCDCreator(order, source.database, cancelled).ExportCD();
    }
    bool IsMarked() const { return QFile::exists(folder.Native(u"medium/UNFERTIG.txt"_s)); }
    QString Problems() const { return report.messages.filter(QRegularExpression(u"^\\[[EW]\\]"_s)).join(u'|'); }

    SampleCatalogue source;
    StoredTempDir folder;
    MediaOrder order;
    TestReport report;
};

class Medium
{
public:
    explicit Medium(const QString &folder)
    {
        config.SetMainConfigFile(folder + u"\\Vak.cvk"_s, true);
        database.SetConfig(&config);
        database.SetConnected(true);
    }
    ~Medium() { database.SetConnected(false); }

    // Declared before database, which points to it, and so destroyed after it.
    TVakConfigExe config;
    TVakDbsExe database;
};
