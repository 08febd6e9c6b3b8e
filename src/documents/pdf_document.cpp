#include "documents/pdf_document.h"

#include "documents/pdf_pages.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/pdf_text.h"
#include "base/program_launcher.h"
#include "base/translation.h"

#include <QPdfDocument>
#include <QScreen>
#include <QScrollBar>

TCVPdf::TCVPdf(QWidget *parent)
    : QWidget(parent), m_document(new QPdfDocument(this)), m_view(new PdfPages(*m_document, this))
{
    m_view->setObjectName(u"Pages"_s);
    m_view->OnRotationsNeeded = [this]() -> const QList<int> & { return GetRotations(); };
    setFocusProxy(m_view);
    FitToWidth();
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
}

bool TCVPdf::Open(const QString &fileName)
{
    const QPdfDocument::Error error = m_document->load(PathMap::ToNative(fileName));
    const bool opened = error == QPdfDocument::Error::None;
    m_fileName = opened ? fileName : QString();
    m_rotations.reset();
    m_lastError = opened ? QString() : TranslateText(u"!!PDF-Dokument kann nicht geladen werden"_s);
    return opened;
}

void TCVPdf::Zoom(double factor)
{
    constexpr double smallest = 0.1, largest = 8;
    double zoom = m_view->zoomFactor();
    if (m_view->zoomMode() != QPdfView::ZoomMode::Custom) {
        const QMargins margins = m_view->documentMargins();
        const double pageWidth = m_document->pagePointSize(0).width() * m_view->screen()->logicalDotsPerInch() / 72;
        zoom = (m_view->viewport()->width() - margins.left() - margins.right()) / qMax(1.0, pageWidth);
    }
    const double newZoom = qBound(smallest, zoom * factor, largest);
    QScrollBar *bar = m_view->verticalScrollBar();
    const double position = bar->value() / zoom;
    m_view->setZoomMode(QPdfView::ZoomMode::Custom);
    m_view->setZoomFactor(newZoom);
    bar->setValue(qRound(position * newZoom));
}

void TCVPdf::FitToWidth()
{
    m_view->setZoomMode(QPdfView::ZoomMode::FitToWidth);
}

const QList<int> &TCVPdf::GetRotations()
{
    if (!m_rotations) {
        m_rotations.emplace();
        try {
            m_rotations = ReadPdfRotations(m_fileName);
        } catch (const CVException &) {
            // Only the marks on turned pages are in a wrong place then.
        }
    }
    return *m_rotations;
}

bool TCVPdf::Find(const QString &text, bool backwards)
{
    return m_view->Find(text, backwards);
}

QString TCVPdf::GetSelectedText() const
{
    return m_view->GetSelectedText();
}

QString TCVPdf::GetTitle() const
{
    return m_document->metaData(QPdfDocument::MetaDataField::Title).toString().trimmed();
}

int TCVPdf::GetPageCount() const
{
    return m_document->pageCount();
}

QSizeF TCVPdf::GetPageSize(int page) const
{
    return m_document->pagePointSize(page);
}

QImage TCVPdf::DrawPage(int page, const QSize &size) const
{
    QImage paper(size, QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, m_document->render(page, size));
    return paper;
}

bool TCVPdf::SaveLinearized()
{
    if (m_fileName.isEmpty() || IsLinearizedPdf(m_fileName))
        return !m_fileName.isEmpty();
    constexpr int limitMs = 5 * 60'000;
    constexpr int withWarnings = 3; // the new file is whole
    const TempFile newFile(u"pdf"_s);
    try {
        const auto result = ProgramLauncher::Run(
            u"qpdf"_s, {u"--linearize"_s, PathMap::ToNative(m_fileName), PathMap::ToNative(newFile)}, {}, {}, limitMs);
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
    return file.open(QIODevice::ReadOnly) && file.read(500).contains("/Linearized 1");
}
