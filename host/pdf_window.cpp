/*
 * Opens a PDF in a viewer widget and, if that works, shows the widget as a separate window.
 */
#include "host/pdf_window.h"

#include "viewers/pdf_document.h"

#include "base/paths.h"

bool ShowPdfWindow(const QString &fileName, QWidget *parent)
{
    // Owned here until it is shown, so a failed Open leaves no widget behind with the parent.
    auto window = std::make_unique<TCVPdf>(parent);
    if (!window->Open(fileName))
        return false;
    window->setWindowFlag(Qt::Window);
    window->setObjectName(u"PdfWindow"_s);
    window->setWindowTitle(UniExtractFileName(fileName));
    // Nobody holds the window after release, so closing it must delete it.
    window->setAttribute(Qt::WA_DeleteOnClose);
    const QSize letter = window->fontMetrics().size(0, u"x"_s);
    window->resize(QSize(letter.width() * 110, letter.height() * 45).boundedTo(parent->screen()->availableSize()));
    window.release()->show();
    return true;
}
