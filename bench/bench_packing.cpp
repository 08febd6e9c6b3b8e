/*
 * Times packing and unpacking against zlib for a stream in memory and against libzip for a folder
 * of small files. PartsList makes the content from a fixed seed, so all runs work on the same
 * bytes. The input is made before CompareWith gets the two sides, and for unpacking it is also
 * packed once beforehand.
 */
#include "base/compression.h"
#include "base/zip_archive.h"
#include "compare_with.h"

#include <zip.h>
#include <zlib.h>

// Parts lists as they are exported: texts that repeat, with numbers that do not.
static QByteArray PartsList(qsizetype size)
{
    QByteArray list;
    // A line has at most 68 bytes, so the last one passes size by 67 at most and the list needs no
    // second allocation.
    list.reserve(size + 100);
    QRandomGenerator random(1);
    while (list.size() < size)
        list += "<part number=\"" + QByteArray::number(random.generate()) +
                "\" quantity=\"1\">Zylinderkopfdichtung</part>\r\n";
    return list;
}

static void PackStream(benchmark::State &state)
{
    TFastMemoryStream source;
    source.write(PartsList(16 << 20));
    // compressBound gives the worst case, so compress has room for any result.
    QByteArray plainResult(qsizetype(compressBound(uLong(source.size()))), Qt::Uninitialized);
    CompareWith(
        state,
        [&] {
            TFastMemoryStream dest;
            CompressStream(source, dest, 0);
        },
        [&] {
            // zlib takes the room from size and writes the packed length back into it, so it is
            // set anew for each run.
            uLongf size = uLongf(plainResult.size());
            compress(reinterpret_cast<Bytef *>(plainResult.data()), &size,
                     reinterpret_cast<const Bytef *>(source.Memory()), uLong(source.size()));
        });
}
BENCHMARK(PackStream);

static void UnpackStream(benchmark::State &state)
{
    const QByteArray content = PartsList(16 << 20);
    TFastMemoryStream source;
    source.write(content);
    // From here on source holds the packed bytes, which both sides unpack.
    CompressMemoryStream(source, 0);
    QByteArray plainResult(content.size(), Qt::Uninitialized);
    TFastMemoryStream dest;
    CompareWith(
        state,
        [&] {
            // Both streams are used again in each run and have to start from the front.
            source.seek(0);
            dest.seek(0);
            if (!DecompressStream(source, dest, false))
                state.SkipWithError("damaged");
        },
        [&] {
            uLongf size = uLongf(plainResult.size());
            uncompress(reinterpret_cast<Bytef *>(plainResult.data()), &size,
                       reinterpret_cast<const Bytef *>(source.Memory()), uLong(source.size()));
        });
}
BENCHMARK(UnpackStream);

// Many small files, as an update package has them.
struct PackageFiles {
    // The names serve both as paths below dir and as entries in the archives. All files have the
    // same content of a little over 10,000 bytes, as PartsList starts from the same seed each
    // time.
    PackageFiles()
    {
        QDir(dir.path()).mkdir(u"in"_s);
        for (int i = 0; i < 5000; ++i) {
            names << u"in/part%1.xml"_s.arg(i);
            QFile file(dir.filePath(names.back()));
            file.open(QIODevice::WriteOnly);
            file.write(PartsList(10000));
        }
    }
    QByteArray Path(const QString &name) const { return QFile::encodeName(dir.filePath(name)); }

    const QTemporaryDir dir;
    QStringList names;
};

static void PackPlain(const PackageFiles &files, const QString &zipName)
{
    // Truncating starts each run with an empty archive; otherwise the names would be in it
    // already.
    zip_t *archive = zip_open(files.Path(zipName).constData(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (const QString &name : files.names)
        zip_file_add(archive, name.toUtf8().constData(), zip_source_file(archive, files.Path(name).constData(), 0, -1),
                     0);
    // The files are read and packed here; zip_file_add has just noted them.
    zip_close(archive);
}

static void PackFiles(benchmark::State &state)
{
    const PackageFiles files;
    CompareWith(
        state,
        [&] {
            const auto archive = ZipArchive::Create(files.dir.filePath(u"own.zip"_s));
            for (const QString &name : files.names)
                archive->AddFile(name, files.dir.filePath(name));
            archive->Finish();
        },
        [&] { PackPlain(files, u"plain.zip"_s); });
}
BENCHMARK(PackFiles);

static void UnpackFiles(benchmark::State &state)
{
    const PackageFiles files;
    PackPlain(files, u"a.zip"_s);
    // The own side raises the number and the plain side takes it as it stands, so a plain run gets
    // a new folder only if an own run came before it.
    int run = 0; // each into a new folder
    CompareWith(
        state,
        [&] { ZipArchive::Open(files.dir.filePath(u"a.zip"_s))->ExtractTo(files.dir.filePath(u"own%1"_s.arg(++run))); },
        [&] {
            const QString folder = u"plain%1/"_s.arg(run);
            // fopen makes no folders, and the entries have names such as in/part0.xml.
            QDir(files.dir.path()).mkpath(folder + "in"_L1);
            zip_t *archive = zip_open(files.Path(u"a.zip"_s).constData(), ZIP_RDONLY, nullptr);
            std::array<char, 65536> buffer;
            for (zip_int64_t i = 0; i < zip_get_num_entries(archive, 0); ++i) {
                zip_file_t *entry = zip_fopen_index(archive, zip_uint64_t(i), 0);
                FILE *file =
                    fopen(files.Path(folder + QString::fromUtf8(zip_get_name(archive, zip_uint64_t(i), 0))).constData(),
                          "wb");
                zip_int64_t count = 0;
                // 0 is the end of the entry and -1 an error; both end the loop.
                while ((count = zip_fread(entry, buffer.data(), buffer.size())) > 0)
                    fwrite(buffer.data(), 1, size_t(count), file);
                fclose(file);
                zip_fclose(entry);
            }
            zip_discard(archive);
        });
}
BENCHMARK(UnpackFiles);

BENCHMARK_MAIN();
