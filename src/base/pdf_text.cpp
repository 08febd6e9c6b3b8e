/*
 * Reads words, page rotations and links from PDF files and draws notes into them by calling static
 * Java methods with native paths. ExtractPdfWords runs its call inside WithPdfErrors, which turns
 * Java exceptions into messages for the user; the other functions let them through, so their
 * callers have to wrap them where such messages are wanted.
 */
#include "base/pdf_text.h"

#include "base/file_system.h"
#include "base/java_bridge.h"
#include "base/path_map.h"
#include "base/translation.h"

#include <QUrl>

namespace
{
JavaMethods pdfText("catalogue/PdfText");
// The signature has to match the Java method exactly: three strings in, a boolean out.
const auto extractText = pdfText.Static<bool>("extract", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)Z");
const auto readRotations = pdfText.Static<jintArray>("rotations", "(Ljava/lang/String;)[I");
const auto readLinks = pdfText.Static<QString>("links", "(Ljava/lang/String;)Ljava/lang/String;");

JavaMethods pdfNotes("catalogue/PdfNotes");
const auto drawNotes = pdfNotes.Static("draw", "(Ljava/lang/String;Ljava/lang/String;)V");

CVException DamagedPdf()
{
    return CVException(TranslateWideText(u"!!Das PDF-Dokument ist beschädigt"_s));
}
} // namespace

void WithPdfErrors(const std::function<void()> &run)
{
    try {
        run();
    } catch (const ECVJNIException &e) {
        const QString reason = GetExceptionTextW(e);
        if (reason.contains("InvalidPasswordException"_L1))
            throw CVException(TranslateWideText(u"!!Das Dokument ist mit einem Kennwort geschützt"_s));
        if (reason.contains("DamagedDocumentException"_L1))
            throw DamagedPdf();
        throw;
    }
}

QList<int> ReadPdfRotations(const QString &pdfFile)
{
    const auto rotations = readRotations.Call(PathMap::ToNative(pdfFile));
    QList<int> list(JniEnv->GetArrayLength(rotations.Get()));
    JniEnv->GetIntArrayRegion(rotations.Get(), 0, jsize(list.size()), list.data());
    return list;
}

QList<PdfFileLink> ReadPdfLinks(const QString &pdfFile)
{
    constexpr QLatin1StringView comment("comment:");
    QList<PdfFileLink> links;
    for (const QString &line : readLinks.Call(PathMap::ToNative(pdfFile)).split(u'\n', Qt::SkipEmptyParts)) {
        const QStringList parts = line.split(u' ');
        const auto number = [&](int index) { return parts.value(index).toDouble(); };
        // A line holds seven fields parted by blanks, and a missing number counts as 0. "0 10 20
        // 30 40 2 comment:a%20b" gives a rectangle at 10, 20, 30 wide and 40 high, with the
        // comment "a b"; the encoding keeps its blank from splitting the field.
        PdfFileLink link{int(number(0)), QRectF(number(1), number(2), number(3), number(4)), int(number(5)), {}, {}};
        if (parts.value(6).startsWith(comment))
            link.comment = QUrl::fromPercentEncoding(parts[6].sliced(comment.size()).toUtf8());
        else
            link.address = parts.value(6);
        links.append(link);
    }
    return links;
}

void DrawPdfNotes(const QString &pdfFile, const QString &targetFile)
{
    drawNotes.Call(PathMap::ToNative(pdfFile), PathMap::ToNative(targetFile));
}

void ExtractPdfWords(const QString &pdfFile, const QString &textFile, const QString &xmlFile, bool *hasDamagedPages)
{
    // Whatever throws below, no half-written output stays behind.
    auto deleteParts = qScopeGuard([&] {
        UniDeleteFile(textFile);
        UniDeleteFile(xmlFile);
    });
    const auto native = [](const QString &file) { return file.isEmpty() ? u""_s : PathMap::ToNative(file); };
    bool isWhole = false;
    WithPdfErrors([&] { isWhole = extractText.Call(native(pdfFile), native(textFile), native(xmlFile)); });
    // A caller that passes the flag accepts damaged pages and keeps the files; without it they
    // count as failure, and the guard deletes both.
    if (hasDamagedPages)
        *hasDamagedPages = !isWhole;
    else if (!isWhole)
        throw DamagedPdf();
    deleteParts.dismiss();
}
