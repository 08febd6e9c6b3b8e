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
    {pdfTextClass[0], "Static", "rotations", "(Ljava/lang/String;)[I"}};
std::vector<jclass> pdfTextClasses;
std::vector<jmethodID> pdfTextMethods;

void LookUpMethods()
{
    InitJniGlobals();
    if (pdfTextClasses.empty())
        LookupJavaClassesAndMethods(pdfTextClasses, pdfTextClass, pdfTextMethods, pdfTextRows);
}
} // namespace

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
    try {
        CallJavaStatic(pdfTextClasses[0], pdfTextMethods[0], arguments.GetValues());
    } catch (const ECVJNIException &e) {
        if (!GetExceptionTextW(e).contains("InvalidPasswordException"_L1))
            throw;
        throw CVException(TranslateWideText(u"!!Das Dokument ist mit einem Kennwort geschützt"_s));
    }
    deleteParts.dismiss();
}
