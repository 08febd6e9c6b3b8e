/*
 * Shows a PDF file as a column of pages fitted to the width, and linearizes it or extracts its
 * words. Open keeps the file name only when loading succeeds, and the other methods work on that
 * name, so Open comes first.
 */
#include "viewers/pdf_document.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/pdf_text.h"
#include "base/program_launcher.h"
#include "base/translation.h"

#include <QPdfDocument>
#include <QPdfView>

TCVPdf::TCVPdf(QWidget *parent) : QWidget(parent), m_document(new QPdfDocument(this))
{
    auto *view = new QPdfView(this);
    view->setObjectName(u"Pages"_s);
    view->setPageMode(QPdfView::PageMode::MultiPage);
    view->setZoomMode(QPdfView::ZoomMode::FitToWidth);
    view->setDocument(m_document);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(view);
}

bool TCVPdf::Open(const QString &fileName)
{
    const QPdfDocument::Error error = m_document->load(PathMap::ToNative(fileName));
    const bool opened = error == QPdfDocument::Error::None;
    m_fileName = opened ? fileName : QString();
    m_lastError = opened ? QString() : TranslateText(u"!!PDF-Dokument kann nicht geladen werden"_s);
    return opened;
}

bool TCVPdf::SaveLinearized()
{
    // False without an open document; true without any work when the file is linearized already.
    if (m_fileName.isEmpty() || IsLinearizedPdf(m_fileName))
        return !m_fileName.isEmpty();
    constexpr int limitMs = 5 * 60'000;
    constexpr int withWarnings = 3; // the new file is whole
    const QString newFile = MakeTempFileName(u"pdf"_s);
    // Removes the temporary file on each way out, also when copying back raises an exception.
    const auto deleteNew = qScopeGuard([&] { UniDeleteFile(newFile); });
    try {
        const auto result = ProgramLauncher::Run(
            u"qpdf"_s, {u"--linearize"_s, PathMap::ToNative(m_fileName), PathMap::ToNative(newFile)}, {}, {}, limitMs);
        // The result is examined as well as the exit code, so the document is overwritten only by
        // a file that carries the linearization mark.
        if (result.aborted || (result.exitCode != 0 && result.exitCode != withWarnings) || !IsLinearizedPdf(newFile))
            return false;
        CopyFileWithProgress(newFile, m_fileName);
        return true;
    } catch (const CVException &) {
        return false;
    }
}

bool TCVPdf::GetAllWords(const QString &textFile, const QString &xmlFile, QString &message) const
{
    try {
        ExtractPdfWords(m_fileName, textFile, xmlFile);
        message.clear();
        return true;
    } catch (const std::exception &e) {
        message = GetExceptionTextW(e);
        return false;
    }
}

bool IsLinearizedPdf(const QString &fileName)
{
    QFile file(PathMap::ToNative(fileName));
    // Only the first 500 bytes are searched, which spares reading large files. One that cannot be
    // opened counts as not linearized.
    return file.open(QIODevice::ReadOnly) && file.read(500).contains("/Linearized 1");
}
