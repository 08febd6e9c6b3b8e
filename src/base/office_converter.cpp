#include "base/office_converter.h"

#include "base/path_map.h"
#include "base/program_launcher.h"
#include "base/translation.h"

#include <QTemporaryDir>

namespace
{
// What LibreOffice does not know it takes for plain text: a damaged document would give pages of wild characters. So it
// is told what the first bytes promise.
QStringList FindInputFilters(const QString &nativePath)
{
    QFile file(nativePath);
    if (!file.open(QIODevice::ReadOnly))
        throw EFOpenError(nativePath);
    const QByteArray start = file.read(4);
    if (start == "\xD0\xCF\x11\xE0")
        return {u"MS Word 97"_s, u"MS Word 95"_s};
    if (start == "PK\3\4")
        return {u"MS Word 2007 XML"_s};
    return {QString()}; // RTF and pages go by the name of Word documents too
}
} // namespace

QString ReadOfficeText(const QString &document, int limitMs)
{
    const QString path = QFileInfo(PathMap::ToNative(document)).absoluteFilePath();
    // With a profile of its own it neither waits for a running LibreOffice nor hands it the work.
    const QTemporaryDir folder;
    const QString profile = QUrl::fromLocalFile(folder.filePath(u"profile"_s)).toString(QUrl::FullyEncoded);
    const QString results = folder.filePath(u"text"_s);
    if (QStandardPaths::findExecutable(u"soffice"_s).isEmpty())
        throw EProgramStartError(u"soffice"_s, ENOENT);
    QByteArray answer;
    for (const QString &filter : FindInputFilters(path)) {
        // Elsewhere it finds no files with umlauts in their names. Pictures of the web and of shares would tell a
        // stranger that somebody reads his document: nobody answers there.
        QStringList arguments = u"--unset=no_proxy --unset=NO_PROXY http_proxy=%1 https_proxy=%1 ftp_proxy=%1 "
                                "GIO_USE_VFS=local LC_ALL=C.UTF-8 soffice --headless"_s.arg("http://127.0.0.1:9"_L1)
                                    .split(u' ');
        arguments << u"-env:UserInstallation="_s + profile;
        if (!filter.isEmpty())
            arguments << u"--infilter="_s + filter;
        arguments << u"--convert-to"_s << u"txt:Text (encoded):UTF8"_s << u"--outdir"_s << results << path;
        const ProgramLauncher::Result run = ProgramLauncher::Run(u"env"_s, arguments, {}, {}, limitMs);
        if (run.aborted)
            throw CVException(TranslateWideText(u"!!LibreOffice hat nicht rechtzeitig geantwortet"_s));
        answer = run.output;
        // The exit code says nothing.
        const QFileInfoList written = QDir(results).entryInfoList(QDir::Files);
        if (written.isEmpty())
            continue;
        QFile text(written.first().filePath());
        if (text.open(QIODevice::ReadOnly))
            return QString::fromUtf8(text.readAll());
    }
    throw CVException(TranslateWideText(u"!!LibreOffice kann das Dokument nicht lesen"_s) + u": "_s +
                      QString::fromLocal8Bit(answer).trimmed().section(u'\n', -1));
}
