#include "catalog/pdf_tool.h"

#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/java_bridge.h"
#include "base/path_map.h"
#include "base/pdf_text.h"
#include "base/text_files.h"
#include "base/translation.h"

namespace
{
const char *const pdfSecurityClass[] = {"catalogue/PdfSecurity"};
const TJavaMethodRow pdfSecurityRows[] = {
    {pdfSecurityClass[0], "Static", "protect", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;I)V"},
    {pdfSecurityClass[0], "Static", "permissions", "(Ljava/lang/String;)I"}};
std::vector<jclass> pdfSecurityClasses;
std::vector<jmethodID> pdfSecurityMethods;

// Texts of PDF documents hold control characters that would join or part words wrongly.
QString CleanPdfLine(QString line)
{
    line.replace(u'\t', u' ');
    return line.removeIf([](QChar c) { return c >= QChar(1) && c <= QChar(25); });
}
} // namespace

bool IsPdfToolAvailable()
{
    try {
        InitJniGlobals();
        LookupJavaClassesAndMethods(pdfSecurityClasses, pdfSecurityClass, pdfSecurityMethods, pdfSecurityRows);
        return true;
    } catch (const std::exception &) {
        return false;
    }
}

int ReadPdfPermissions(const QString &source)
{
    if (!IsPdfToolAvailable())
        return 0;
    TJniParameterList arguments;
    arguments.AddString(PathMap::ToNative(source));
    int permissions = 0;
    WithPdfErrors([&] {
        permissions = CallJavaStatic<jint>(pdfSecurityClasses[0], pdfSecurityMethods[1], arguments.GetValues());
    });
    return permissions;
}

bool EncryptPdfWithPermissions(const QString &source, const QString &target, const QString &ownerPassword,
                               int permissions)
{
    if (!IsPdfToolAvailable())
        return false;
    const bool inPlace = PathMap::ToNative(source) == PathMap::ToNative(target);
    if (!inPlace && PathExists(target) && !UniDeleteFile(target))
        return false;
    try {
        const QString password =
            ownerPassword.isEmpty()
                ? QString::fromLatin1(InstallationKeys::Instance().Get(InstallationKeys::PdfOwnerKey).toHex())
                : ownerPassword;
        TJniParameterList arguments;
        for (const QString &text : {PathMap::ToNative(source), PathMap::ToNative(target), password})
            arguments.AddString(text);
        arguments.AddInt(permissions);
        CallJavaStatic(pdfSecurityClasses[0], pdfSecurityMethods[0], arguments.GetValues());
        return IsExistingFile(target);
    } catch (const std::exception &) {
        return false;
    }
}

bool ExtractPdfText(const QString &source, const QString &target, QString &message)
{
    message.clear();
    if (!IsPdfToolAvailable()) {
        message = TranslateText(u"!!PDFBox nicht gefunden"_s);
        return false;
    }
    const TempFile text(u"txt"_s);
    try {
        UniDeleteFile(target);
        ExtractPdfWords(source, text);
        TUnicodeFileReader reader(text, true);
        TUnicodeFileWriter writer(target, ekUtf8);
        while (!reader.Eof())
            writer.WriteLine(CleanPdfLine(reader.ReadLine()));
        writer.CloseFile();
        return true;
    } catch (const std::exception &e) {
        message = GetExceptionTextW(e);
        UniDeleteFile(target);
        return false;
    }
}
