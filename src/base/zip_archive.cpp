/*
 * Reads, unpacks and builds ZIP archives with libzip. Open lists the entries once; from then on a
 * position in that list is also libzip's index of the entry, and Read and ExtractTo both fetch
 * content through ReadEntry. ExtractTo has Select check all that is wanted before it writes file
 * by file. For packing the order is Create, then AddFile or AddData, then Finish: adding merely
 * registers sources, and Finish writes the archive. An object that goes away without a successful
 * Finish discards what was added.
 */
#include "base/zip_archive.h"

#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <sys/stat.h>
#include <zip.h>

// Both sides of a comparison go through this: "docs\a.txt" and "Docs/A.txt" each become
// "DOCS/A.TXT".
static QString NormalName(const QString &entryName)
{
    return UpperCaseText(entryName).replace(u'\\', u'/');
}

struct ZipArchive::Private {
    explicit Private(const QString &name) : fileName(name) {}
    // Runs before the members are destroyed, so the bytes in addedData outlive the archive that
    // points to them.
    ~Private() { zip_discard(archive); }

    [[noreturn]] void Fail(const QString &reason, const QString &entryName = {}) const
    {
        const QString place = PathMap::ToNative(fileName) + (entryName.isEmpty() ? QString() : u", "_s + entryName);
        throw CVException(WideFormatText(TranslateWideText(u"!!ZIP-Archiv %s"_s), {place}) + ": "_L1 + reason);
    }
    [[noreturn]] void Fail(zip_error_t *error, const QString &entryName = {}) const
    {
        Fail(QString::fromUtf8(zip_error_strerror(error)), entryName);
    }

    void Open(int flags);
    QList<qsizetype> Select(const QString &folder, const UnpackOptions &options) const;
    qsizetype Find(const QString &entryName) const; // raises
    void ReadEntry(qsizetype index, const std::function<void(const char *data, qint64 size)> &write) const;
    void Add(const QString &entryName, zip_source_t *source, mode_t mode = 0666);
    mode_t GetMode(qsizetype index) const;

    const QString fileName;
    zip_t *archive = nullptr;
    QList<Entry> entries;
    // The archive reads them when it is finished.
    QByteArrayList addedData;
};

void ZipArchive::Private::Open(int flags)
{
    int code = 0;
    archive = zip_open(QFile::encodeName(PathMap::ToNative(fileName)).constData(), flags, &code);
    if (archive)
        return;
    // Without an archive there is no object to ask for the error. The bare code is made into a
    // zip_error_t, which needs its own clean-up.
    zip_error_t error;
    zip_error_init_with_code(&error, code);
    const auto cleanUp = qScopeGuard([&error] { zip_error_fini(&error); });
    Fail(&error);
}

// The indexes of what is to be unpacked, after all of it has been checked.
QList<qsizetype> ZipArchive::Private::Select(const QString &folder, const UnpackOptions &options) const
{
    QSet<QString> wanted;
    for (const QString &name : options.entryNames)
        wanted << NormalName(name);
    QSet<QString> checkedFolders;
    QList<qsizetype> selected;
    // Counting down avoids a sum that could overflow. With a limit of 100 and sizes of 60 and 50,
    // 40 is left after the first entry and the second raises.
    qint64 sizeLeft = options.maxTotalSize;
    for (qsizetype i = 0; i < entries.size(); ++i) {
        const Entry &entry = entries[i];
        if (!wanted.isEmpty() && !wanted.contains(NormalName(entry.name)))
            continue;
        const QString entryFolder = entry.Folder();
        if (!checkedFolders.contains(entryFolder)) {
            if (!PathMap::IsInside(folder, entryFolder))
                Fail(TranslateWideText(u"!!Der Name führt aus dem Zielordner hinaus"_s), entry.name);
            checkedFolders << entryFolder;
        }
        if (S_ISLNK(GetMode(i)))
            Fail(TranslateWideText(u"!!Verknüpfungen werden nicht entpackt"_s), entry.name);
        // libzip's sizes are unsigned. One that turns negative as qint64 has to be caught
        // separately, since it would pass the comparison and enlarge sizeLeft.
        if (entry.size < 0 || entry.size > sizeLeft)
            Fail(TranslateWideText(u"!!Der Inhalt ist zu groß"_s));
        sizeLeft -= entry.size;
        selected << i;
    }
    return selected;
}

// Passes the content on in pieces. Damage may show only after the last one.
void ZipArchive::Private::ReadEntry(qsizetype index,
                                    const std::function<void(const char *data, qint64 size)> &write) const
{
    const Entry &entry = entries[index];
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(archive, zip_uint64_t(index), 0),
                                                                  &zip_fclose);
    if (!file)
        Fail(zip_get_error(archive), entry.name);
    std::array<char, 65536> buffer;
    qint64 done = 0;
    while (const qint64 count = zip_fread(file.get(), buffer.data(), buffer.size())) {
        if (count < 0)
            Fail(zip_file_get_error(file.get()), entry.name);
        done += count;
        // Surplus data ends the loop before this piece is passed on, so write gets at most
        // entry.size bytes in total. The comparison after the loop then raises, as it does when
        // data is missing.
        if (done > entry.size)
            break;
        write(buffer.data(), count);
    }
    if (done != entry.size)
        Fail(TranslateWideText(u"!!Der Inhalt hat eine andere Größe als angegeben"_s), entry.name);
}

// The rights that the archive names for an entry; none when it comes from a system that has other ones.
mode_t ZipArchive::Private::GetMode(qsizetype index) const
{
    zip_uint8_t system = 0;
    zip_uint32_t attributes = 0;
    zip_file_get_external_attributes(archive, zip_uint64_t(index), 0, &system, &attributes);
    // Unix keeps the file mode in the upper 16 bits: 0x81ED0000 gives 0x81ED, a regular file with
    // the rights 0755.
    return system == ZIP_OPSYS_UNIX ? attributes >> 16 : 0;
}

// Takes charge of source: libzip owns it once zip_file_add succeeds, and after a failure it must
// be freed here. A name that the archive already has is such a failure, as no overwrite flag is
// given.
void ZipArchive::Private::Add(const QString &entryName, zip_source_t *source, mode_t mode)
{
    if (!source)
        Fail(zip_get_error(archive), entryName);
    const zip_int64_t index = zip_file_add(archive, entryName.toUtf8().constData(), source, ZIP_FL_ENC_UTF_8);
    if (index < 0) {
        zip_source_free(source);
        Fail(zip_get_error(archive), entryName);
    }
    zip_file_set_external_attributes(archive, zip_uint64_t(index), 0, ZIP_OPSYS_UNIX,
                                     zip_uint32_t(S_IFREG | mode) << 16);
}

ZipArchive::ZipArchive(const QString &fileName) : d(std::make_unique<Private>(fileName)) {}

ZipArchive::~ZipArchive() = default;

std::unique_ptr<ZipArchive> ZipArchive::Open(const QString &fileName)
{
    std::unique_ptr<ZipArchive> result(new ZipArchive(fileName));
    Private &d = *result->d;
    d.Open(ZIP_RDONLY);
    const zip_int64_t count = zip_get_num_entries(d.archive, 0);
    // Each pass appends one entry or raises, which keeps list positions equal to libzip's indexes.
    for (zip_int64_t i = 0; i < count; ++i) {
        zip_stat_t info;
        if (zip_stat_index(d.archive, zip_uint64_t(i), 0, &info) != 0)
            d.Fail(zip_get_error(d.archive));
        // Some programs write "\" between the folders.
        const QString name = QString::fromUtf8(info.name).replace(u'\\', u'/');
        d.entries.append({name, qint64(info.size), QDateTime::fromSecsSinceEpoch(info.mtime)});
    }
    return result;
}

const QList<ZipArchive::Entry> &ZipArchive::Entries() const
{
    return d->entries;
}

qsizetype ZipArchive::Private::Find(const QString &entryName) const
{
    const QString name = NormalName(entryName);
    // When several entries differ only in letter case, the first one is found.
    const auto entry =
        std::ranges::find_if(entries, [&](const Entry &candidate) { return NormalName(candidate.name) == name; });
    if (entry == entries.end())
        Fail(TranslateWideText(u"!!Nicht vorhanden"_s), entryName);
    return entry - entries.begin();
}

QByteArray ZipArchive::Read(const QString &entryName, qint64 maxSize) const
{
    const qsizetype index = d->Find(entryName);
    // The announced size serves as limit and reservation, because ReadEntry does not deliver more
    // than that.
    const qint64 size = d->entries[index].size;
    if (size < 0 || size > maxSize)
        d->Fail(TranslateWideText(u"!!Der Inhalt ist zu groß"_s), entryName);
    QByteArray content;
    content.reserve(size);
    d->ReadEntry(index, [&](const char *data, qint64 size) { content.append(data, size); });
    return content;
}

void ZipArchive::Read(const QString &entryName, const std::function<void(const char *data, qint64 size)> &take) const
{
    d->ReadEntry(d->Find(entryName), take);
}

namespace
{
// A folder that files are unpacked into. Names in an archive find the files there in any letter case.
class TargetFolder
{
public:
    // Creates the folder if needed and lists it once, keyed by upper-case name. With "Readme.txt"
    // on disk, an entry "README.TXT" gets the path of that file and replaces it instead of landing
    // beside it.
    explicit TargetFolder(const QString &path) : m_path(QDir::cleanPath(PathMap::ToNative(path)))
    {
        if (!QDir().mkpath(m_path))
            throw EFolderCreateError(path);
        const QDir::Filters all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
        for (const QString &name : QDir(m_path).entryList(all, QDir::Unsorted))
            m_names[UpperCaseText(name)] = name;
    }

    // The path of the existing file as it is spelled, or of a new one.
    QString FilePath(const QString &name)
    {
        // A new name gets an empty spelling from operator[] and is then filled in, so a later
        // entry differing only in letter case is given the same path.
        QString &spelling = m_names[UpperCaseText(name)];
        if (spelling.isEmpty())
            spelling = name;
        return m_path + u'/' + spelling;
    }

private:
    QString m_path;
    QHash<QString, QString> m_names;
};
} // namespace

int ZipArchive::ExtractTo(const QString &folder, RunReport &report, const UnpackOptions &options) const
{
    const QList<qsizetype> selected = d->Select(folder, options);
    qint64 totalSize = 0;
    for (qsizetype index : selected)
        totalSize += d->entries[index].size;

    report.Step({}, totalSize);
    qint64 done = 0;
    // The exception passes through ReadEntry and PutFile, so a run can be cancelled in the middle
    // of a file.
    const auto advance = [&](qint64 size) {
        report.Position(done += size);
        if (report.Cancelled())
            d->Fail(TranslateWideText(u"!!Abgebrochen"_s));
    };
    int files = 0;
    std::map<QString, TargetFolder> folders;
    for (qsizetype index : selected) {
        const Entry &entry = d->entries[index];
        // try_emplace makes a TargetFolder only for a folder not met before; "Docs/" and "docs/"
        // share one. This comes before the test for folder entries, which is how empty folders get
        // created.
        const QString entryFolder = entry.Folder();
        TargetFolder &target =
            folders.try_emplace(UpperCaseText(entryFolder), folder + u'/' + entryFolder).first->second;
        if (entry.IsFolder())
            continue;
        const QString path = target.FilePath(entry.name.mid(entryFolder.size()));
        const auto write = [&](QIODevice &file) {
            d->ReadEntry(index, [&](const char *data, qint64 size) {
                if (file.write(data, size) != size)
                    throw EWriteError(path);
                advance(size);
            });
        };
        PutFile(path, path, write, CopiedFile{options.allowToRun ? d->GetMode(index) : 0, entry.modified});
        ++files;
    }
    advance(0); // nothing but empty files
    return files;
}

std::unique_ptr<ZipArchive> ZipArchive::Create(const QString &fileName)
{
    std::unique_ptr<ZipArchive> result(new ZipArchive(fileName));
    result->d->Open(ZIP_CREATE | ZIP_TRUNCATE);
    return result;
}

void ZipArchive::AddFile(const QString &entryName, const QString &fileName)
{
    const QString path = PathMap::ToNative(fileName);
    struct stat info = {};
    if (stat(QFile::encodeName(path).constData(), &info) != 0)
        throw EFOpenError(fileName);
    // stat follows links, so a link to a regular file is accepted and packed as that file.
    if (!S_ISREG(info.st_mode))
        throw EFOpenError(fileName, S_ISDIR(info.st_mode) ? EISDIR : EACCES);
    // The content is read in Finish, so the file must stay in place until then; -1 means up to its
    // end. Of its rights only the execute bits are taken over: 0755 gives 0777, 0644 gives 0666.
    d->Add(entryName, zip_source_file(d->archive, QFile::encodeName(path).constData(), 0, -1),
           0666 | (info.st_mode & 0111));
}

void ZipArchive::AddData(const QString &entryName, const QByteArray &data)
{
    // libzip is given only a pointer, so the list must hold the bytes until Finish. When the list
    // grows, the QByteArray objects move but their data does not.
    d->addedData << data;
    d->Add(entryName, zip_source_buffer(d->archive, d->addedData.back().constData(), zip_uint64_t(data.size()), 0));
}

void ZipArchive::Finish(RunReport &report)
{
    // An archive without files would not be written at all.
    if (zip_get_num_entries(d->archive, 0) == 0)
        d->Fail(TranslateWideText(u"!!Es gibt keine Dateien zum Packen"_s));
    struct Run {
        RunReport &report;
        bool stopped = false;
        std::exception_ptr exception = nullptr;
    } run{report};
    report.Step({}, 100);
    // Called about once per hundredth of progress; a part of 0.25 becomes position 25. The report
    // is asked about cancelling here, and the second callback merely hands the answer to libzip.
    zip_register_progress_callback_with_state(
        d->archive, 0.01,
        [](zip_t *, double part, void *state) {
            auto &run = *static_cast<Run *>(state);
            // No exception may pass through the library.
            try {
                run.report.Position(qint64(part * 100));
                run.stopped = run.stopped || run.report.Cancelled();
            } catch (...) {
                run.stopped = true;
                run.exception = std::current_exception();
            }
        },
        nullptr, &run);
    zip_register_cancel_callback_with_state(
        d->archive, [](zip_t *, void *state) { return int(static_cast<Run *>(state)->stopped); }, nullptr, &run);
    // A successful zip_close frees the archive, so the pointer is cleared or the destructor would
    // discard it again. After a failure the archive is still there to be asked for its error.
    if (zip_close(d->archive) == 0) {
        d->archive = nullptr;
        ShareWithFolder(PathMap::ToNative(d->fileName));
        return;
    }
    // Comes first because an exception also sets stopped and would otherwise be reported as
    // cancelling.
    if (run.exception)
        std::rethrow_exception(run.exception);
    d->Fail(run.stopped ? TranslateWideText(u"!!Abgebrochen"_s) : QString::fromUtf8(zip_strerror(d->archive)));
}
