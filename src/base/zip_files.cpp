/*
 * Packs files and masks into a new archive and unpacks archives, both through ZipArchive. While
 * packing, exceptions, cancelling included, end as an error message and the result false;
 * unpacking lets them through to the caller.
 */
#include "base/zip_files.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"
#include "base/zip_archive.h"

// With the base folder "C:\Docs" the file "C:\Docs\a\b.txt" becomes "a/b.txt"; without one just
// "b.txt" is left.
static QString EntryName(const QString &file, const QString &baseDir)
{
    if (baseDir.isEmpty())
        return UniExtractFileName(file);
    QString name = file;
    if (!StripBaseDirectory(baseDir, name))
        throw CVException(TranslateWideText(u"!!Datei liegt nicht im Ordner"_s) + u' ' + baseDir + ": "_L1 + file);
    return name.replace(u'\\', u'/');
}

bool ZipFilesWithProgress(const QStringList &files, const QString &baseDir, const QString &zipName, RunReport &report)
{
    if (IsExistingFile(zipName) && !ForceDeleteFile(zipName, true))
        return false;
    const WaitCursor waitCursor;
    report.Message(TranslateWideText(u"!!Dateien werden gepackt"_s));
    try {
        if (const QString folder = UniExtractFileDir(zipName); !folder.isEmpty())
            UniForceDirectories(folder);
        const auto archive = ZipArchive::Create(zipName);
        QSet<QString> packed; // a mask may also match what is named by itself
        for (const QString &item : files) {
            const QString file = ExpandRelativePath(item, baseDir);
            QStringList found = {file};
            if (HasWildcards(UniExtractFileName(file)))
                found = ListFilesInDirectory(UniExtractFileDir(file), UniExtractFileName(file));
            for (const QString &name : found) {
                const QString path = PathMap::ToNative(name);
                // A second entry of the same name would make AddFile raise and end the whole run.
                // Without a base folder, equal file names from two folders do that too.
                if (packed.contains(path))
                    continue;
                packed << path;
                archive->AddFile(EntryName(name, baseDir), name);
            }
        }
        // Raises when nothing was added, for example because no mask found a file.
        archive->Finish(report);
    } catch (const std::exception &e) {
        report.Message(WideFormatText(TranslateWideText(u"!!Fehler beim packen: %s"_s), {GetExceptionTextW(e)}),
                       mlError);
        return false;
    }
    report.Message(TranslateWideText(u"!!Packen beendet"_s));
    return true;
}

bool UnzipAllWithProgress(const QString &zipName, const QString &destDir, RunReport &report)
{
    UniForceDirectories(destDir);
    // ExtractTo counts files only, so an archive of bare folders gives false although the folders
    // are created.
    return ZipArchive::Open(zipName)->ExtractTo(destDir, report) > 0;
}

bool UnzipFile(const QString &zipName, const QString &destDir, const QString &fileName)
{
    // A name that the archive lacks selects nothing and gives 0, not an exception.
    return ZipArchive::Open(zipName)->ExtractTo(destDir, RunReport::None(), {.entryNames = {fileName}}) > 0;
}
