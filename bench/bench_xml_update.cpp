// Writes and reads the files of an update with a million rows, against walking the same XML, and installs 100,000
// changed rows, against the same look-ups and updates in plain Java.

#include "media/xml/xml_import.h"

#include "media/xml/xml_export.h"
#include "support/catalogue/test_catalogue.h"

#include <QProcess>
#include <QXmlStreamReader>
#include <ctime>
#include <iostream>

namespace
{
constexpr int LargeCount = 1'000'000;
constexpr int ChangedCount = 100'000;

// Of this thread: what other programs do at the same time counts less.
qint64 ProcessorMs()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec * 1000 + time.tv_nsec / 1'000'000;
}

// Work that the function hands to other threads or processes isn't in the result, apart from what
// this thread spends on it.
qint64 Measure(const std::function<void()> &run)
{
    const qint64 start = ProcessorMs();
    run();
    return ProcessorMs() - start;
}

// VmHWM is the highest resident memory so far, in kB: 204800 gives 200. It doesn't fall when
// memory is freed, so the difference of two readings is the growth of the peak, not the present
// use. Gives 0 if the file can't be opened.
qint64 PeakMemoryMB()
{
    QFile status(u"/proc/self/status"_s);
    static const QRegularExpression peak(u"VmHWM:\\s*(\\d+)"_s);
    return status.open(QIODevice::ReadOnly)
               ? peak.match(QString::fromLatin1(status.readAll())).captured(1).toLongLong() / 1024
               : 0;
}

// The result refers into the description, so the caller has to keep that alive for as long as it
// uses the table.
const TVakDataBaseTable &GetTable(const TRefVakDataBaseDescription &description)
{
    return *description->FindTable(RowTable);
}

// With all fields of the table.
void Export(TestCatalogue &catalogue, const QString &folder, int count)
{
    const auto description = catalogue.config.GetDataBaseDescription();
    QStringList names;
    for (const TVakDataBaseField &field : GetTable(description).fields)
        names << field.GetName();
    TCVExpXmlObject writer(catalogue.database, {.folder = folder});
    for (int i = 0; i < count; ++i) {
        // All fields first get a digit from 0 to 6, then the three below are overwritten. Row 123
        // holds 4 everywhere but in K_VARI, ASSEMBLY2, K_VER, 00, and K_LFDNR, 10023. No two rows
        // share these three.
        TVakRecord row(names, QStringList(names.size(), QString::number(i % 7)));
        row.SetValue(u"K_VARI"_s, u"ASSEMBLY"_s + QString::number(i / 50));
        row.SetValue(u"K_VER"_s, u"00"_s);
        row.SetValue(u"K_LFDNR"_s, QString::number(i % 50 + 10000));
        writer.WriteRecord(RowTable, row);
    }
    writer.Finish();
}

// Only steps through the tokens and builds no records, which makes it the measure for what reading
// costs beyond the parsing.
void WalkPlainly(const QString &folder)
{
    const QDir files(PathMap::ToNative(folder));
    for (const QString &name : files.entryList({u"KATALOG0*.xml"_s})) {
        QFile file(files.filePath(name));
        file.open(QIODevice::ReadOnly);
        QXmlStreamReader xml(&file);
        while (!xml.atEnd())
            xml.readNext();
    }
}

void Import(TestCatalogue &catalogue, const QString &folder)
{
    // A failed import must not pass for a fast one, so it ends the program.
    if (!TImportXMLToTable(catalogue.database, {}, RunReport::None()).Import(RowTable, folder))
        throw CVException(u"The import failed"_s);
}
} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    TestCatalogue catalogue;
    const auto description = catalogue.config.GetDataBaseDescription();
    const StoredTempDir large;
    // Read before the export, so the growth printed below covers both writing and reading.
    const qint64 memory = PeakMemoryMB();
    const qint64 write = Measure([&] { Export(catalogue, large.Path(), LargeCount); });
    const qint64 read = Measure([&] {
        XmlExportReader reader(large.Path(), {}, GetTable(description));
        // The empty body leaves just the cost of reading and of filling the record.
        for (TVakRecord row; reader.Next(row);) {
        }
    });
    std::cout << "a million rows: " << PeakMemoryMB() - memory << " MB more memory" << std::endl;
    const qint64 walk = Measure([&] { WalkPlainly(large.Path()); });
    std::cout << "writing " << write << " ms, reading " << read << " ms, walking the XML " << walk << " ms, ratio "
              << double(read) / double(walk) << std::endl;

    const StoredTempDir changes;
    Export(catalogue, changes.Path(), ChangedCount);
    // The same files are imported twice. The first time their rows are new to the table; the
    // second time each of them is already there and has to be looked up and updated.
    const qint64 insert = Measure([&] { Import(catalogue, changes.Path()); });
    const qint64 update = Measure([&] { Import(catalogue, changes.Path()); });
    // Java opens the same database files next, and H2 lets only one process at a time have them
    // open.
    catalogue.database.SetConnected(false);
    QStringList columns;
    for (const TVakDataBaseField &field : GetTable(description).fields)
        columns << field.GetName();
    QProcess java;
    // Messages of Java go to our own error output, so that its standard output holds nothing but
    // the number converted below.
    java.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    java.start(u"java"_s, {u"-cp"_s, u"/usr/share/java/h2.jar"_s, QStringLiteral(SOURCE_DIR "/bench/PlainUpdate.java"),
                           u"jdbc:h2:split:"_s + catalogue.folder.Native(u"Data/TSData"_s) + u";WRITE_DELAY=0"_s,
                           QString::number(ChangedCount), columns.join(u',')});
    // Waits without a time limit. If Java can't be started or reports failure, there is no figure
    // to divide by.
    if (!java.waitForFinished(-1) || java.exitCode() != 0)
        return 1;
    const double plain = java.readAll().toDouble();
    std::cout << "100,000 new rows: " << insert << " ms; changed ones: " << update << " ms, plain Java " << plain
              << " ms, ratio " << double(update) / plain << std::endl;
}
