#include "host/browsing/pdf_window.h"

#include "documents/pdf_document.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "ui/guarded.h"
#include "ui/tool_bars.h"

namespace
{
void AddZoomCommands(TCVPdf &pdf)
{
    auto *toolBar = new TCVToolBar(&pdf, tstSmall);
    const auto add = [&](const QString &name, const QString &picture, const QString &caption, const QKeySequence &keys,
                         auto action) {
        QAction *command = toolBar->AddCommand(name, picture, caption);
        command->setShortcut(keys);
        QObject::connect(command, &QAction::triggered, &pdf, Guarded(action));
    };
    add(u"ZoomPdfIn"_s, u"imgPanZoomPlus"_s, u"!!Vergrößern"_s, QKeySequence::ZoomIn, [&pdf] { pdf.Zoom(1.25); });
    add(u"ZoomPdfOut"_s, u"imgPanZoomMinus"_s, u"!!Verkleinern"_s, QKeySequence::ZoomOut,
        [&pdf] { pdf.Zoom(1 / 1.25); });
    add(u"FitPdfToWidth"_s, u"imgPanExpand"_s, u"!!Ganze Seitenbreite"_s, Qt::CTRL | Qt::Key_0,
        [&pdf] { pdf.FitToWidth(); });
    static_cast<QBoxLayout *>(pdf.layout())->insertWidget(0, toolBar);
}
} // namespace

bool ShowPdfWindow(const QString &fileName, const QString &key, QWidget *parent)
{
    const TempFile plain(u"pdf"_s); // stays open in the window
    if (!key.isEmpty() && !DecryptFileToFile(fileName, plain, key))
        return false;
    auto window = std::make_unique<TCVPdf>(parent);
    if (!window->Open(key.isEmpty() ? fileName : plain))
        return false;
    AddZoomCommands(*window);
    window->setWindowFlag(Qt::Window);
    window->setObjectName(u"PdfWindow"_s);
    window->setWindowTitle(UniExtractFileName(fileName));
    window->setAttribute(Qt::WA_DeleteOnClose);
    const QSize letter = window->fontMetrics().size(0, u"x"_s);
    window->resize(QSize(letter.width() * 110, letter.height() * 45).boundedTo(parent->screen()->availableSize()));
    window->setFocus(); // the pages take the keys that scroll
    window.release()->show();
    return true;
}
