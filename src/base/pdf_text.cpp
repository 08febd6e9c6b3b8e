#include "base/pdf_text.h"

#include "base/file_system.h"
#include "base/java_bridge.h"
#include "base/path_map.h"
#include "base/translation.h"

namespace
{
const char *const pdfTextClass[] = {"catalogue/PdfText"};
const TJavaMethodRow pdfTextRows[] = {
    {pdfTextClass[0], "Static", "extract", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"},
    {pdfTextClass[0], "Static", "rotations", "(Ljava/lang/String;)[I"},
    {pdfTextClass[0], "Static", "links", "(Ljava/lang/String;)Ljava/lang/String;"}};
std::vector<jclass> pdfTextClasses;
std::vector<jmethodID> pdfTextMethods;

void LookUpMethods()
{
    InitJniGlobals();
    if (pdfTextClasses.empty())
        LookupJavaClassesAndMethods(pdfTextClasses, pdfTextClass, pdfTextMethods, pdfTextRows);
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
            throw CVException(TranslateWideText(u"!!Das PDF-Dokument ist beschädigt"_s));
        throw;
    }
}

QList<int> ReadPdfRotations(const QString &pdfFile)
{
    LookUpMethods();
    TJniParameterList arguments;
    arguments.AddString(PathMap::ToNative(pdfFile));
    const auto rotations = CallJavaStatic<jintArray>(pdfTextClasses[0], pdfTextMethods[1], arguments.GetValues());
    QList<int> list(JniEnv->GetArrayLength(rotations.Get()));
    JniEnv->GetIntArrayRegion(rotations.Get(), 0, jsize(list.size()), list.data());
    return list;
}

QList<PdfFileLink> ReadPdfLinks(const QString &pdfFile)
{
    LookUpMethods();
    TJniParameterList arguments;
    arguments.AddString(PathMap::ToNative(pdfFile));
    const auto lines = CallJavaStatic<QString>(pdfTextClasses[0], pdfTextMethods[2], arguments.GetValues());
    QList<PdfFileLink> links;
    for (const QString &line : lines.split(u'\n', Qt::SkipEmptyParts)) {
        const QStringList parts = line.split(u' ');
        const auto number = [&](int index) { return parts.value(index).toDouble(); };
        links.append(
            {int(number(0)), QRectF(number(1), number(2), number(3), number(4)), int(number(5)), parts.value(6)});
    }
    return links;
}

void ExtractPdfWords(const QString &pdfFile, const QString &textFile, const QString &xmlFile)
{
    LookUpMethods();
    auto deleteParts = qScopeGuard([&] {
        UniDeleteFile(textFile);
        UniDeleteFile(xmlFile);
    });
    TJniParameterList arguments;
    for (const QString &file : {pdfFile, textFile, xmlFile})
        arguments.AddString(file.isEmpty() ? u""_s : PathMap::ToNative(file));
    WithPdfErrors([&] { CallJavaStatic(pdfTextClasses[0], pdfTextMethods[0], arguments.GetValues()); });
    deleteParts.dismiss();
}
