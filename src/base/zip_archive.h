#pragma once

#include "base/exceptions.h"
#include "base/run_report.h"

#include <QDateTime>
#include <QList>

struct UnpackOptions {
    QStringList entryNames; // empty: all
    qint64 maxTotalSize = qint64(64) << 30;
    bool allowToRun = true; // programs stay programs
};

// One ZIP archive, open for reading or being made. Names inside an archive use "/". Failures raise CVException with the
// archive's name, and so does cancelling a run. Nothing is ever written outside the destination folder: an entry whose
// name leads out of it raises before the first file is unpacked.
class ZipArchive
{
public:
    struct Entry {
        QString name;
        qint64 size = 0;
        QDateTime modified;

        bool IsFolder() const { return name.endsWith(QLatin1Char('/')); }
        // With a final "/"; empty for what lies at the top.
        QString Folder() const { return name.left(name.lastIndexOf(QLatin1Char('/')) + 1); }
    };

    static std::unique_ptr<ZipArchive> Open(const QString &fileName);
    // The archive appears under its name only when Finish succeeds.
    static std::unique_ptr<ZipArchive> Create(const QString &fileName);
    ~ZipArchive();

    const QList<Entry> &Entries() const;
    // Names of entries that a caller asks for ignore letter case and may have "\" between the folders.
    QByteArray Read(const QString &entryName, qint64 maxSize) const;
    // The same in pieces, for what may be large. Damage may show only after the last one.
    void Read(const QString &entryName, const std::function<void(const char *data, qint64 size)> &take) const;
    // Unpacks all entries, or those of the given names that exist, over existing files. Raises before writing when the
    // sizes add up to more than maxTotalSize or the archive holds a link, and during the run when an entry is damaged
    // or has another size than it says; a file that exists stays as it was until the new one is whole. Returns the
    // number of files.
    int ExtractTo(const QString &folder, RunReport &report = RunReport::None(),
                  const UnpackOptions &options = {}) const;

    void AddFile(const QString &entryName, const QString &fileName);
    void AddData(const QString &entryName, const QByteArray &data);
    // Raises when nothing was added.
    void Finish(RunReport &report = RunReport::None());

private:
    explicit ZipArchive(const QString &fileName);
    struct Private;
    std::unique_ptr<Private> d;
};
