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
JavaMethods pdfSecurity("catalogue/PdfSecurity");
const auto protectPdf = pdfSecurity.Static("protect", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;I)V");
const auto readPermissions = pdfSecurity.Static<jint>("permissions", "(Ljava/lang/String;)I");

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
        pdfSecurity.Class();
        return true;
    } catch (const std::exception &) {
        return false;
    }
}

int ReadPdfPermissions(const QString &source)
{
    if (!IsPdfToolAvailable())
        return 0;
    int permissions = 0;
    WithPdfErrors([&] { permissions = readPermissions.Call(PathMap::ToNative(source)); });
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
        protectPdf.Call(PathMap::ToNative(source), PathMap::ToNative(target), password, permissions);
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
