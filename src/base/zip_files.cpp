#include "base/zip_files.h"

#include "base/file_system.h"
#include "base/paths.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"
#include "base/zip_archive.h"

// Shows the progress of one run to whom it concerns.
struct TZipHelper {
    ProgressDisplay *progressBar;
    const TZipProgressCallback &progressCallback;
    const TZipStatusCallback &statusCallback;

    bool operator()(int percent) const
    {
        if (progressBar) {
            progressBar->SetMax(100);
            progressBar->SetPosition(percent);
            progressBar->SetBarVisible(percent > 0);
        } else if (progressCallback) {
            progressCallback(percent, 100, {});
        }
        return true;
    }
    void ShowStatus(const QString &text) const
    {
        if (statusCallback)
            statusCallback(0, 0, text, 0);
    }
};

static QString EntryName(const QString &file, const QString &baseDir)
{
    if (baseDir.isEmpty())
        return UniExtractFileName(file);
    QString name = file;
    if (!StripBaseDirectory(baseDir, name))
        throw CVException(TranslateWideText(u"!!Datei liegt nicht im Ordner"_s) + u' ' + baseDir + ": "_L1 + file);
    return name.replace(u'\\', u'/');
}

bool ZipFilesWithProgress(const QStringList &files, const QString &baseDir, const QString &zipName,
                          ProgressDisplay *progressBar, const TZipProgressCallback &progressCallback,
                          const TZipStatusCallback &statusCallback)
{
    if (IsExistingFile(zipName) && !ForceDeleteFile(zipName, true))
        return false;
    const WaitCursor waitCursor;
    const TZipHelper helper{progressBar, progressCallback, statusCallback};
    helper.ShowStatus(TranslateWideText(u"!!Dateien werden gepackt"_s));
    try {
        if (const QString folder = UniExtractFileDir(zipName); !folder.isEmpty())
            UniForceDirectories(folder);
        const auto archive = ZipArchive::Create(zipName);
        for (const QString &item : files) {
            const QString file = ExpandRelativePath(item, baseDir);
            QStringList found = {file};
            if (HasWildcards(UniExtractFileName(file)))
                found = ListFilesInDirectory(UniExtractFileDir(file), UniExtractFileName(file));
            for (const QString &name : found)
                archive->AddFile(EntryName(name, baseDir), name);
        }
        archive->Finish(helper);
    } catch (const std::exception &e) {
        helper.ShowStatus(WideFormatText(TranslateWideText(u"!!Fehler beim packen: %s"_s), {GetExceptionTextW(e)}));
        return false;
    }
    helper.ShowStatus(TranslateWideText(u"!!Packen beendet"_s));
    return true;
}

bool UnzipAllWithProgress(const QString &zipName, const QString &destDir, ProgressDisplay *progressBar,
                          const TZipProgressCallback &progressCallback, const TZipStatusCallback &statusCallback)
{
    UniForceDirectories(destDir);
    return ZipArchive::Open(zipName)->ExtractTo(destDir, {},
                                                TZipHelper{progressBar, progressCallback, statusCallback}) > 0;
}

bool UnzipFile(const QString &zipName, const QString &destDir, const QString &fileName)
{
    return ZipArchive::Open(zipName)->ExtractTo(destDir, {fileName}) > 0;
}
