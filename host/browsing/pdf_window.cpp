/*
 * Shows PDF documents in windows with a tool bar for zooming, paging, searching, copying and
 * printing. ShowPdfWindow first looks for a window that has the file open already; otherwise it
 * deciphers the file if there is a key, opens it in a new window and lets that window delete
 * itself when it is closed. Copying and printing first check the permissions, which are read once
 * and kept. For printing, the pages are drawn as pictures by a source that refers to the window.
 */
#include "host/browsing/pdf_window.h"

#include "catalog/pdf_tool.h"
#include "documents/pdf_document.h"
#include "print/page_engine.h"
#include "print/print_output.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/tool_bars.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/program_launcher.h"
#include "base/translation.h"
#include "base/user_interaction.h"

#include <QPageSize>

namespace
{
// Without a paper of their own: the pages go onto the one that is set for the printer.
class PrintedPdf : public PrintSource
{
public:
    // Keeps a reference, so the document must stay open until the printing is done.
    explicit PrintedPdf(const TCVPdf &pdf) : m_pdf(pdf)
    {
        for (int i = 0; i < pdf.GetPageCount(); ++i) {
            // In tenths of a millimetre. QPageSize takes 595 by 842 points for A4, which gives
            // 2100 by 2970.
            const QSizeF size = QPageSize(pdf.GetPageSize(i), QPageSize::Point).size(QPageSize::Millimeter) * 10;
            m_pages.emplace_back().Setup = {.Width = qRound(size.width()), .Height = qRound(size.height())};
        }
    }

    int GetPageCount() const override { return int(m_pages.size()); }
    const TVPEPage *GetPage(int index) const override { return &m_pages.at(size_t(index)); }
    void PaintPage(int index, PrintCanvas &canvas) const override
    {
        constexpr double dpi = 300;
        const PageSetup &paper = m_pages.at(size_t(index)).Setup;
        // There are 254 units to the inch: 2100 by 2970 become 2480 by 3508 pixels at 300 dpi.
        const QSize pixels = (QSizeF(paper.Width, paper.Height) * dpi / 254).toSize();
        canvas.Picture(QRect(0, 0, paper.Width, paper.Height), {.image = m_pdf.DrawPage(index, pixels)});
    }

private:
    const TCVPdf &m_pdf;
    std::vector<TVPEPage> m_pages;
};

class PdfWindow : public TCVPdf
{
public:
    explicit PdfWindow(QWidget *parent)
        : TCVPdf(parent), m_toolBar(new TCVToolBar(this, tstSmall)), m_page(Named(u"PdfPage"_s, new QLineEdit)),
          m_pageCount(Named(u"PdfPageCount"_s, new QLabel)), m_text(Named(u"PdfText"_s, new QLineEdit)),
          m_answer(Named(u"PdfAnswer"_s, new QLabel))
    {
        setObjectName(u"PdfWindow"_s);
        // With a parent it would otherwise be embedded there as a child widget.
        setWindowFlag(Qt::Window);
        // From the moment it is shown the window owns itself; see the release in ShowPdfWindow.
        setAttribute(Qt::WA_DeleteOnClose);
        static_cast<QBoxLayout *>(layout())->insertWidget(0, m_toolBar);
        Add(u"ZoomPdfIn"_s, u"imgPanZoomPlus"_s, u"!!Vergrößern"_s, QKeySequence::ZoomIn, [this] { Zoom(1.25); });
        // The reciprocal of zooming in, so that one step each way leads back to the same size.
        Add(u"ZoomPdfOut"_s, u"imgPanZoomMinus"_s, u"!!Verkleinern"_s, QKeySequence::ZoomOut,
            [this] { Zoom(1 / 1.25); });
        Add(u"FitPdfToWidth"_s, u"imgPanExpand"_s, u"!!Ganze Seitenbreite"_s, Qt::CTRL | Qt::Key_0,
            [this] { FitToWidth(); });
        m_toolBar->addSeparator();
        m_page->setToolTip(TranslateText(u"!!Seite"_s));
        m_page->setMaximumWidth(fontMetrics().averageCharWidth() * 10);
        m_toolBar->addWidget(m_page);
        m_toolBar->addWidget(m_pageCount);
        connect(m_page, &QLineEdit::returnPressed, this, Guarded([this] { GoToPage(); }));
        // Keeps the page field right however the page was changed, also by scrolling.
        OnPageChanged = [this] { NamePage(); };
        OnWebLink = [](const QString &address) { ProgramLauncher::OpenDocument(address); };
        m_toolBar->addSeparator();
        Add(u"CopyPdfText"_s, u"imgToClipboard"_s, u"!!Markierten Text kopieren"_s, QKeySequence::Copy,
            [this] { Copy(); });
        Add(u"PrintPdf"_s, u"imgPrinter"_s, u"!!Drucken..."_s, QKeySequence::Print, [this] { Print(); });
        m_toolBar->addSeparator();
        m_text->setPlaceholderText(TranslateText(u"!!Suchen"_s));
        m_text->setClearButtonEnabled(true);
        m_text->setMaximumWidth(fontMetrics().averageCharWidth() * 30);
        m_toolBar->addWidget(m_text);
        Add(u"FindPrevious"_s, u"imgSearchPrevious"_s, u"!!Vorige Stelle"_s, QKeySequence::FindPrevious,
            [this] { Search(true); });
        Add(u"FindNext"_s, u"imgSearchNext"_s, u"!!Nächste Stelle"_s, QKeySequence::FindNext,
            [this] { Search(false); });
        m_toolBar->addWidget(m_answer);
        connect(m_text, &QLineEdit::returnPressed, this, Guarded([this] { Search(false); }));
        // An answer belongs to the text that was looked for and goes as soon as that is edited.
        connect(m_text, &QLineEdit::textChanged, m_answer, &QLabel::clear);
        connect(new QShortcut(QKeySequence::Find, this), &QShortcut::activated, this, [this] {
            m_text->setFocus();
            m_text->selectAll();
        });
        connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &QWidget::close);
    }

    void Show(const PdfSource &source)
    {
        // Fills the field at the start too, since the page need not change when the document is
        // shown.
        NamePage();
        if (source.page > 0)
            ShowPage(source.page - 1);
        if (source.word.isEmpty())
            return;
        m_text->setText(source.word);
        // Not through Search, which would report a word that is missing.
        Find(source.word);
    }

    // Takes a while in large documents.
    void ReadPermissions()
    {
        const WaitCursor waiting;
        m_permissions = ReadPdfPermissions(GetFileName());
    }

private:
    void Add(const QString &name, const QString &picture, const QString &caption, const QKeySequence &keys,
             const std::function<void()> &action)
    {
        QAction *command = m_toolBar->AddCommand(name, picture, caption);
        command->setShortcut(keys);
        connect(command, &QAction::triggered, this, Guarded(action));
    }

    // As it is printed on the page, and where that is another number, also its place in the document.
    void NamePage()
    {
        // The fifth of 20 pages with the label "iii" shows "iii" and " (5 / 20)"; without a label,
        // or with the label "5", it shows "5" and " / 20".
        const QString number = QString::number(GetCurrentPage() + 1);
        const QString label = GetPageLabel(GetCurrentPage());
        m_page->setText(label.isEmpty() ? number : label);
        m_pageCount->setText(label.isEmpty() || label == number ? u" / %1"_s.arg(GetPageCount())
                                                                : u" (%1 / %2)"_s.arg(number).arg(GetPageCount()));
    }

    void GoToPage()
    {
        // Labels go before places. With the labels i, ii, 1, 2 the input "2" leads to the fourth
        // page; "4" is no label there and leads to the fourth page as a plain number.
        const QString wanted = m_page->text().trimmed();
        int page = 0;
        while (page < GetPageCount() && GetPageLabel(page).compare(wanted, Qt::CaseInsensitive) != 0)
            ++page;
        if (page == GetPageCount())
            page = wanted.toInt() - 1;
        // A text that is no number became -1 above. Such input is replaced by the name of the
        // current page.
        if (page < 0 || page >= GetPageCount())
            NamePage();
        else
            ShowPage(page);
        m_page->selectAll();
    }

    void Search(bool backwards)
    {
        const WaitCursor waiting;
        const bool found = Find(m_text->text(), backwards);
        m_answer->setText(found || m_text->text().isEmpty() ? QString() : TranslateText(u"!!Nicht gefunden"_s));
    }

    void CheckPermission(PdfPermission permission, const QString &refusal)
    {
        // Read at the first need, because it takes a while. For an enciphered document this has
        // happened on opening, as its plain file is gone by now.
        if (!m_permissions)
            ReadPermissions();
        if (!(*m_permissions & permission))
            throw CVException(TranslateText(refusal));
    }

    void Copy()
    {
        const QString text = GetSelectedText();
        // Without a selection the clipboard keeps what it has, and no refusal is shown.
        if (text.isEmpty())
            return;
        CheckPermission(canExtractContent, u"!!Aus diesem Dokument darf nichts kopiert werden."_s);
        QGuiApplication::clipboard()->setText(text);
    }

    void Print()
    {
        CheckPermission(canPrint, u"!!Dieses Dokument darf nicht gedruckt werden."_s);
        // Lives on the stack with a reference to this window, so the printing has to end within
        // this method.
        const PrintedPdf pages(*this);
        PrintJobSettings settings = {.collate = true, .currentPage = GetCurrentPage() + 1};
        if (!ShowPrintDialog(this, settings, pages.GetPageCount(), nullptr))
            return;
        const auto progress = UserInteraction::Current().StartProgress(
            TranslateText(u"!!Drucken..."_s) + u' ' + windowTitle(), true, true);
        TCVPrinterBasicPrint(pages, *progress).Print(windowTitle(), settings);
    }

    TCVToolBar *const m_toolBar;
    QLineEdit *const m_page;
    QLabel *const m_pageCount;
    QLineEdit *const m_text;
    QLabel *const m_answer;
    // Empty until they have been read; then a combination of PdfPermission bits.
    std::optional<int> m_permissions;
};

// Compares with the path of the original file, which ShowPdfWindow sets, so an enciphered document
// is found too although its window has read a temporary file.
PdfWindow *FindWindow(const QString &fileName)
{
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (auto *pdf = dynamic_cast<PdfWindow *>(window); pdf && pdf->windowFilePath() == fileName)
            return pdf;
    }
    return nullptr;
}
} // namespace

bool ShowPdfWindow(const PdfSource &source, QWidget *parent)
{
    if (PdfWindow *open = FindWindow(source.fileName)) {
        // Takes away this one state, so a maximized window comes back maximized.
        open->setWindowState(open->windowState() & ~Qt::WindowMinimized);
        open->raise();
        open->activateWindow();
        open->Show(source);
        return true;
    }
    const WaitCursor waiting;
    const TempFile plain(u"pdf"_s); // stays open in the window
    if (!source.key.isEmpty() && !DecryptFileToFile(source.fileName, plain, source.key))
        return false;
    // Until the release below, each early return or exception deletes the window.
    auto window = std::make_unique<PdfWindow>(parent);
    if (!window->OpenForReading(source.key.isEmpty() ? source.fileName : plain))
        return false;
    // What is needed of the file later has to be read now, before the temporary one goes at the
    // end of this function.
    if (!source.key.isEmpty()) { // while there is a plain file
        window->ReadPermissions();
        window->GetRotations();
        window->GetLinks();
    }
    const QStringList titles = {source.title, window->GetTitle(), UniExtractFileName(source.fileName)};
    window->setWindowFilePath(source.fileName);
    // The first title that is not empty. The file's name ends the list so that one is found.
    window->setWindowTitle(*std::find_if(titles.begin(), titles.end(), [](const QString &t) { return !t.isEmpty(); }));
    const QSize letter = window->fontMetrics().size(0, u"x"_s);
    // Sized by the font, about 110 letters wide and 45 lines high, but not beyond the parent's
    // screen. The parent is needed for that.
    window->resize(QSize(letter.width() * 110, letter.height() * 45).boundedTo(parent->screen()->availableSize()));
    window->setFocus(); // the pages take the keys that scroll
    window->show();
    window.release()->Show(source);
    return true;
}
