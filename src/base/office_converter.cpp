#include "base/office_converter.h"

#include "base/path_map.h"
#include "base/program_launcher.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <QTemporaryDir>

QString ReadOfficeText(const QString &document, int limitMs)
{
    // With a profile of its own it neither waits for a running LibreOffice nor hands it the work.
    const QTemporaryDir folder;
    const QString profile = QUrl::fromLocalFile(folder.filePath(u"profile"_s)).toString(QUrl::FullyEncoded);
    const QString results = folder.filePath(u"text"_s);
    const ProgramLauncher::Result run =
        ProgramLauncher::Run(u"soffice"_s,
                             {u"-env:UserInstallation="_s + profile, u"--headless"_s, u"--norestore"_s,
                              u"--convert-to"_s, u"txt:Text (encoded):UTF8"_s, u"--outdir"_s, results,
                              QFileInfo(PathMap::ToNative(document)).absoluteFilePath()},
                             {}, {}, limitMs);
    if (run.aborted)
        throw CVException(TranslateWideText(u"!!LibreOffice hat nicht rechtzeitig geantwortet"_s));
    // The exit code says nothing.
    const QFileInfoList written = QDir(results).entryInfoList(QDir::Files);
    QFile text(written.isEmpty() ? QString() : written.first().filePath());
    if (written.isEmpty() || !text.open(QIODevice::ReadOnly))
        throw CVException(TranslateWideText(u"!!LibreOffice kann das Dokument nicht lesen"_s) + u": "_s +
                          QString::fromLocal8Bit(run.output).trimmed().section(u'\n', -1));
    return QString::fromUtf8(text.readAll());
}
