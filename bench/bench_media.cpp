// Copies a catalogue with a million rows in parts lists, nothing of it, one machine in a hundred, and all. The last is
// compared with a plain statement for each table, and with an update of that copy once one row in a thousand has
// changed.

#include "base/java_vm.h"
#include "large_catalogue.h"
#include "media/copy/copy_worker.h"
#include "media/xml/xml_copy.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>

#include <iostream>

namespace
{
// The same tables into the same database by plain Java. Milliseconds; 0 when it fails.
qint64 CopyPlainly(const QString &source, const QString &target)
{
    const auto url = [](const QString &folder) { return u"jdbc:h2:split:"_s + folder + u"/Data/TSData"_s; };
    QProcess java;
    // Errors go to the console, so that the output holds the number alone.
    java.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    java.start(u"java"_s, {u"-Xmx1g"_s, u"-cp"_s, u"/usr/share/java/h2.jar"_s,
                           QStringLiteral(SOURCE_DIR "/bench/PlainCopy.java"), url(source), url(target), u"KATALOG"_s,
                           u"MAT"_s, u"SPRACHE"_s, u"STRUKT"_s, u"U_PRODUCTS"_s, u"U_PRODTEXT"_s, u"U_SERNO"_s});
    return java.waitForFinished(-1) ? java.readAll().trimmed().toLongLong() : 0;
}

// Milliseconds, without the time that the tables take to be made.
qint64 Copy(TestCatalogue &source, const CopySelection &selection, const StoredTempDir &folder)
{
    // Update opens the copy by this name in the same folder, so the two must agree.
    const QString file = folder.Path(u"copy.cvk"_s);
    QFile::copy(PathMap::ToNative(source.config.GetMainConfigFile()), PathMap::ToNative(file));
    TVakConfigExe config;
    config.SetMainConfigFile(file, true);
    TVakCopyToDb target(config);
    QElapsedTimer timer;
    timer.start();
    RunReport report;
    TVakCopyDBWorker worker({.source = source.database, .target = target, .prices = true}, selection, report);
    worker.Execute();
    const qint64 ms = timer.elapsed();
    target.GetDatabase().SetConnected(true);
    std::cout << target.GetDatabase().GetTableRecordCount(RowTable) << " rows in parts lists: " << ms << " ms"
              << std::endl;
    // Left closed, as Update and the Java program open the same database later.
    target.GetDatabase().SetConnected(false);
    return ms;
}

void ChangeRows(TVakDbs &database)
{
    const QStringList keyFields = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s};
    database.StartTransaction();
    // Sets K_MENGE in C0000, C0031, C0062 and so on up to C30969, as 4 is just the least width of
    // the number. The key values stand in the order of keyFields, with K_VER empty.
    for (int i = 0; i < 1000; ++i)
        database.UpdateRecord(RowTable, keyFields, {u"C%1"_s.arg(i * 31, 4, 10, QChar(u'0')), {}, u"00005"_s},
                              {{u"K_MENGE"_s, u"99"_s}}, nullptr);
    database.CommitTransaction();
}

// Milliseconds for exporting as XML what has changed in the source against the copy that Copy left
// in folder. That copy is the reference and is connected before the clock starts. The rows are
// counted after the clock has been read, by going through the export again.
qint64 Update(TestCatalogue &source, const CopySelection &selection, const StoredTempDir &folder)
{
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"copy.cvk"_s), true);
    TVakDbsExe reference;
    reference.SetConfig(&config);
    reference.SetConnected(true);
    const StoredTempDir exported;
    TVakCopyToXML target(source.database, {.folder = exported.Path()});
    QElapsedTimer timer;
    timer.start();
    TVakCopyDBWorker({.source = source.database, .target = target, .reference = &reference, .prices = true}, selection,
                     RunReport::None())
        .Execute();
    const qint64 ms = timer.elapsed();
    int count = 0;
    XmlExportReader reader(exported.Path(), {}, *source.config.GetDataBaseDescription()->FindTable(RowTable));
    for (TVakRecord row; reader.Next(row); ++count) {
    }
    std::cout << "an update with " << count << " rows of parts lists: " << ms << " ms" << std::endl;
    return ms;
}
} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    LargeCatalogue catalogue;
    CopySelection selection;
    // The {} makes a folder object that lasts for this call alone, as no later step reads this
    // copy. The selection is still empty.
    Copy(catalogue, selection, {});
    // M0000, M0100 and so on up to M1900.
    for (int i = 0; i < 20; ++i)
        selection.nodes << VersionedKey{u"M%1"_s.arg(i * 100, 4, 10, QChar(u'0'))};
    Copy(catalogue, selection, {});
    selection.nodes = {{u"0"_s}};
    // Lives on after the copy, as Update and CopyPlainly both work in it.
    const StoredTempDir folder;
    const qint64 own = Copy(catalogue, selection, folder);
    // Has to follow the copy, which keeps the old values, so that Update finds a difference.
    ChangeRows(catalogue.database);
    const qint64 update = Update(catalogue, selection, folder);
    std::cout << "ratio to the copy: " << double(update) / double(own) << std::endl;
    // The source is let go before another process opens it, which H2 would refuse otherwise. The
    // plain copy comes last because it writes into the database that Update needs as its
    // reference.
    catalogue.database.SetConnected(false);
    const qint64 plain = CopyPlainly(catalogue.folder.Native(), folder.Native());
    std::cout << "plain Java: " << plain << " ms, ratio " << double(own) / double(plain) << std::endl;
    JavaVm::Destroy();
}
