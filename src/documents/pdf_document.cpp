/*
 * Shows a PDF file in a widget and reads its words, links and page rotations for callers. Both
 * ways of opening end in Load, which sets the file name and drops what was read from the file
 * before. OpenForReading has qpdf draw the comments into a temporary copy and shows that, while
 * m_fileName still names the file that was asked for. Links and rotations are read from that file
 * at first need and then kept. PdfPages draws the pages and calls back for rotations, page changes
 * and clicks.
 */
#include "documents/pdf_document.h"

#include "documents/pdf_pages.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/pdf_text.h"
#include "base/program_launcher.h"
#include "base/translation.h"

#include <QPdfBookmarkModel>
#include <QPdfDocument>
#include <QProcess>
#include <QScreen>
#include <QSplitter>
#include <QTimer>
#include <QToolTip>
#include <QTreeView>

constexpr int writtenWithWarnings = 3; // of qpdf: the new file is whole

// The members are set up in the order of their declaration, not of this list: m_view needs
// m_document, so that must stay declared before it.
TCVPdf::TCVPdf(QWidget *parent)
    : QWidget(parent), m_document(new QPdfDocument(this)), m_view(new PdfPages(*m_document, this)),
      m_parts(new QSplitter)
{
    m_view->setObjectName(u"Pages"_s);
    // A callback rather than a list, so that the file is read for rotations only when a place on a
    // page has to be worked out.
    m_view->OnRotationsNeeded = [this]() -> const QList<int> & { return GetRotations(); };
    setFocusProxy(m_view);
    FitToWidth();
    m_view->OnPageChanged = [this] {
        if (OnPageChanged)
            OnPageChanged();
    };
    m_view->OnClick = [this](int page, const QPointF &place) { FollowLink(page, place); };
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    m_parts->setChildrenCollapsible(false);
    m_parts->addWidget(m_view);
    layout->addWidget(m_parts);
}

bool TCVPdf::Open(const QString &fileName)
{
    return Load(fileName, fileName);
}

// Whether a program has left it to the viewer to draw its notes or fields, from qpdf's list of objects.
static bool HasUndrawnNotes(const QByteArray &objects)
{
    // These patterns depend on the spacing of qpdf's JSON. From "/Subtype": "/Ink" the name that
    // is compared below is Ink, without the slash.
    static const QByteArray type = "\"/Subtype\": \"/";
    static const QByteArray object = "\"obj:";
    static const QByteArrayList notes = {"Highlight", "Underline", "StrikeOut", "Squiggly", "Text",
                                         "FreeText",  "Square",    "Circle",    "Line",     "Ink",
                                         "Polygon",   "PolyLine",  "Caret"};
    // The flag holds for the form as a whole, so the single notes need no look then.
    if (objects.contains("\"/NeedAppearances\": true"))
        return true;
    for (qsizetype at = objects.indexOf(type); at >= 0; at = objects.indexOf(type, at + 1)) {
        const qsizetype name = at + type.size();
        if (!notes.contains(objects.sliced(name, objects.indexOf('"', name) - name)))
            continue;
        // The object around the match reaches from the last object key before it to the next one
        // behind it. A note without an appearance (/AP) in that stretch is one that the program
        // left undrawn.
        const qsizetype start = objects.lastIndexOf(object, at);
        const qsizetype end = objects.indexOf(object, at); // behind the last one is the trailer
        if (!objects.sliced(start, (end < 0 ? objects.size() : end) - start).contains("\"/AP\":"))
            return true;
    }
    return false;
}

static bool HasSucceeded(QProcess &process)
{
    constexpr int limitMs = 20'000; // else comments are missing, and nobody is told
    return process.waitForFinished(limitMs) && process.exitStatus() == QProcess::NormalExit &&
           (process.exitCode() == 0 || process.exitCode() == writtenWithWarnings);
}

// The view draws nothing of the kind itself. A document of 1,400 pages takes a quarter of a second, so windows wait:
// who opens it from a menu must not lose that meanwhile.
static bool MergeComments(const QString &fileName, const QString &target)
{
    // Two runs of qpdf go side by side: one merges on the chance that nothing has to be drawn, the
    // other lists the objects to find out. If notes lack an appearance, they are drawn into
    // another file and merged from there into the same target.
    QProcess merging, listing;
    const auto merge = [&](const QString &source) {
        ProgramLauncher::Start(merging, u"qpdf"_s,
                               {u"--stream-data=preserve"_s, u"--generate-appearances"_s,
                                u"--flatten-annotations=all"_s, PathMap::ToNative(source), PathMap::ToNative(target)});
    };
    // Declared behind both processes, so that it closes them before they are destroyed, on every
    // way out, also by an exception.
    const auto end = qScopeGuard([&] {
        ProgramLauncher::Close(merging, 0);
        ProgramLauncher::Close(listing, 0);
    });
    // Keeps the result of the first run when drawing the notes raises an exception: the target is
    // then still the first merged copy, and that is shown.
    bool isMerged = false;
    try {
        merge(fileName);
        ProgramLauncher::Start(listing, u"qpdf"_s, {u"--json=2"_s, u"--json-key=qpdf"_s, PathMap::ToNative(fileName)});
        const bool isListed = HasSucceeded(listing); // first, for it writes more than fits between programs
        isMerged = HasSucceeded(merging);
        if (!isListed || !HasUndrawnNotes(listing.readAllStandardOutput()))
            return isMerged;
        // Must live until the second run has been waited for, as qpdf reads from it.
        const TempFile drawn(u"pdf"_s);
        DrawPdfNotes(fileName, drawn);
        merge(drawn);
        isMerged = HasSucceeded(merging);
    } catch (const CVException &) {
        // The tool is missing, or Java cannot read the document. What there is, is shown.
    }
    return isMerged;
}

bool TCVPdf::OpenForReading(const QString &fileName)
{
    const TempFile merged(u"pdf"_s); // stays open in the view
    // When merging fails or the merged copy cannot be loaded, the plain file is opened instead.
    // Only when that fails too is the result false, with the error of the last attempt.
    if (!(MergeComments(fileName, merged) && Load(fileName, merged)) && !Open(fileName))
        return false;
    ShowBookmarks();
    return true;
}

// fileName is what the document is known by and what links, rotations and words are read from;
// shownFile is what is drawn. After a failure the name is empty, so that SaveLinearized has
// nothing to write.
bool TCVPdf::Load(const QString &fileName, const QString &shownFile)
{
    const QPdfDocument::Error error = m_document->load(PathMap::ToNative(shownFile));
    const bool opened = error == QPdfDocument::Error::None;
    m_fileName = opened ? fileName : QString();
    // Both belong to the file before. Empty optionals make the next call of GetRotations or
    // GetLinks read again.
    m_rotations.reset();
    m_links.reset();
    m_lastError = opened ? QString() : TranslateText(u"!!PDF-Dokument kann nicht geladen werden"_s);
    return opened;
}

void TCVPdf::Zoom(double factor)
{
    constexpr double smallest = 0.1, largest = 8;
    double zoom = m_view->zoomFactor();
    // While pages are fitted, zoomFactor does not tell their scale, so it is worked out from the
    // first page. With 812 pixels of width, margins of 6 and a page of 600 points at 96 dots per
    // inch, it is (812 - 12) / 800 = 1, and a factor of 1.25 leads to 1.25. The lower limit of 1
    // avoids a division by zero when there is no page.
    if (m_view->zoomMode() != QPdfView::ZoomMode::Custom) {
        const QMargins margins = m_view->documentMargins();
        const double pageWidth = m_document->pagePointSize(0).width() * m_view->screen()->logicalDotsPerInch() / 72;
        zoom = (m_view->viewport()->width() - margins.left() - margins.right()) / qMax(1.0, pageWidth);
    }
    const double newZoom = qBound(smallest, zoom * factor, largest);
    // Mode and factor change within one call, so that the view returns to its place once, after
    // both.
    m_view->KeepPlace([&] {
        m_view->setZoomMode(QPdfView::ZoomMode::Custom);
        m_view->setZoomFactor(newZoom);
    });
}

void TCVPdf::FitToWidth()
{
    m_view->KeepPlace([this] { m_view->setZoomMode(QPdfView::ZoomMode::FitToWidth); });
}

int TCVPdf::GetCurrentPage() const
{
    return m_view->GetCurrentPage();
}

void TCVPdf::ShowPage(int page)
{
    m_view->ShowPage(page);
}

QString TCVPdf::GetPageLabel(int page) const
{
    return m_document->pageLabel(page);
}

void TCVPdf::ShowBookmarks()
{
    // The tree of the document before takes its model along, which is its child.
    delete std::exchange(m_bookmarks, nullptr);
    // Without a parent at first, so that the early return below deletes it. Later the tree becomes
    // its owner, since setModel does not take it over.
    auto model = std::make_unique<QPdfBookmarkModel>(nullptr);
    model->setDocument(m_document);
    if (model->rowCount({}) == 0)
        return;
    m_bookmarks = new QTreeView;
    m_bookmarks->setObjectName(u"Bookmarks"_s);
    m_bookmarks->setHeaderHidden(true);
    m_bookmarks->setModel(model.get());
    model.release()->setParent(m_bookmarks);
    m_parts->insertWidget(0, m_bookmarks);
    m_parts->setSizes({1000, 3000}); // a ratio
    // Places on the page can be wrong, and some lead nowhere.
    const auto show = [this](const QModelIndex &bookmark) {
        ShowPage(bookmark.data(int(QPdfBookmarkModel::Role::Page)).toInt());
    };
    // Clicks serve the mouse, activation the keyboard. Where one click causes both, the same page
    // is merely shown again.
    connect(m_bookmarks, &QTreeView::clicked, this, show);
    connect(m_bookmarks, &QTreeView::activated, this, show);
}

const QList<PdfFileLink> &TCVPdf::GetLinks()
{
    if (!m_links) {
        // An empty list is stored before reading, so that a file whose links cannot be read is not
        // tried again at each click. The returned reference is good until the next Load.
        m_links.emplace();
        try {
            m_links = ReadPdfLinks(m_fileName);
        } catch (const CVException &) {
            // The document can be read without them.
        }
    }
    return *m_links;
}

void TCVPdf::FollowLink(int page, const QPointF &place)
{
    // Links are measured from the lower edge of the page, clicks from the upper one: on a page 842
    // points high, a click 100 points down is at 742.
    const QPointF fromBelow(place.x(), m_document->pagePointSize(page).height() - place.y());
    for (const PdfFileLink &link : GetLinks()) {
        if (link.page != page || !link.place.contains(fromBelow))
            continue;
        // Many programs leave the beginning out.
        const bool isBare = link.address.startsWith("www."_L1, Qt::CaseInsensitive);
        const QString address = isBare ? "http://" + link.address : link.address;
        // A page in the document goes before an address, and an address before a comment. The
        // first link at the place decides, even if nothing can be done with it. The tip gets its
        // own copy of the text, as the list can be gone when the timer fires.
        if (link.targetPage >= 0)
            ShowPage(link.targetPage);
        else if (IsHttpUrl(address) && OnWebLink)
            OnWebLink(address);
        else if (!link.comment.isEmpty())
            QTimer::singleShot(0, m_view, [this, text = Qt::convertFromPlainText(link.comment, Qt::WhiteSpaceNormal)] {
                QToolTip::showText(QCursor::pos(), text, m_view); // the rest of the click would hide it
            });
        return;
    }
}

const QList<int> &TCVPdf::GetRotations()
{
    if (!m_rotations) {
        // As in GetLinks, a failure leaves an empty list and is not repeated; pages missing from
        // it count as not turned.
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
    // Where the rendered page is transparent, the white of the paper shows through.
    QImage paper(size, QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, m_document->render(page, size));
    return paper;
}

bool TCVPdf::SaveLinearized()
{
    // A file that is linearized already counts as success, no file as failure.
    if (m_fileName.isEmpty() || IsLinearizedPdf(m_fileName))
        return !m_fileName.isEmpty();
    constexpr int limitMs = 5 * 60'000;
    // qpdf writes to a temporary file, which replaces the document only after the exit code and
    // the new file itself have been checked. A run that fails or takes too long leaves the
    // document as it was.
    const TempFile newFile(u"pdf"_s);
    try {
        const auto result = ProgramLauncher::Run(
            u"qpdf"_s, {u"--linearize"_s, PathMap::ToNative(m_fileName), PathMap::ToNative(newFile)}, {}, {}, limitMs);
        if (result.aborted || (result.exitCode != 0 && result.exitCode != writtenWithWarnings) ||
            !IsLinearizedPdf(newFile))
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
    // The dictionary that marks a linearized file is its first object, so the beginning is enough.
    // A file that cannot be opened counts as not linearized.
    QFile file(PathMap::ToNative(fileName));
    return file.open(QIODevice::ReadOnly) && file.read(500).contains("/Linearized 1");
}
