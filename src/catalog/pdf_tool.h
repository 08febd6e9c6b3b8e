#pragma once

#include <QString>

// Protects PDF documents that are given away, and takes their text for the full-text index. Runs inside the Java
// machine. Nothing here raises unless it says so.

bool IsPdfToolAvailable();

// What readers may do; the document opens without a password.
enum PdfPermission {
    canExtractContent = 1,
    canModify = 2,
    canPrintDegraded = 4,
    canModifyAnnotations = 8,
    canFillInForm = 16,
    canExtractForAccessibility = 32,
    canAssemble = 64,
    canPrint = 128
};
constexpr int PdfPermissionsWithPrint = canExtractContent | canPrintDegraded | canFillInForm | canPrint;
constexpr int PdfPermissionsWithoutPrint = canFillInForm;

// Whoever knows the owner's password can do everything; without one it is that of this installation. An existing target
// is replaced. False for a document that is damaged or protected already; then there is no target.
[[nodiscard]] bool EncryptPdfWithPermissions(const QString &source, const QString &target, const QString &ownerPassword,
                                             int permissions);
[[nodiscard]] inline bool EncryptPdf(const QString &source, const QString &target, const QString &ownerPassword,
                                     bool allowPrint)
{
    return EncryptPdfWithPermissions(source, target, ownerPassword,
                                     allowPrint ? PdfPermissionsWithPrint : PdfPermissionsWithoutPrint);
}

// What a document permits to everybody: canExtractContent and canPrint. Raises CVException when it cannot be read.
int ReadPdfPermissions(const QString &source);

// Into a UTF-8 file without byte-order mark. False, with a message and no file, when that does not work.
[[nodiscard]] bool ExtractPdfText(const QString &source, const QString &target, QString &message);
