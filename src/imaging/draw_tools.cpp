/*
 * Measures texts in pixels, paints pictures with a QPainter and finds pictures in a laid-out
 * document. Widths taken from a font go through GetTextExtentItalic, so a change to its allowance
 * for italics also shifts the wrapping of texts that relies on them.
 */
#include "imaging/draw_tools.h"

#include "base/string_lists.h"

#include <QAbstractTextDocumentLayout>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QPainter>
#include <QTextBlock>
#include <QTextDocument>

QSize GetTextExtentItalic(const QFont &font, const QString &text)
{
    const QFontMetrics metrics(font);
    const int height = metrics.height();
    // The allowance is a sixth of the height: 3 for a height of 20, and at least 1 for tiny fonts.
    return {metrics.horizontalAdvance(text) + (font.italic() ? std::max(1, height / 6) : 0), height};
}

QSize GetCanvasTextExtent(const QPainter &canvas, const QString &text)
{
    return text.isEmpty() ? QSize(0, 0) : GetTextExtentItalic(canvas.font(), text);
}

QSize GetMultiLineTextExtent(const QFont &font, const QString &text)
{
    QSize size(0, 0);
    for (const QString &line : SplitLines(text)) {
        // An empty line still adds the full height of the font.
        const QSize extent = GetTextExtentItalic(font, line);
        size = QSize(std::max(size.width(), extent.width()), size.height() + extent.height());
    }
    return size;
}

int GetFontCharWidth(const QFont &font)
{
    return GetFontTextWidth(font, u"A"_s);
}

int GetFontTextWidth(const QFont &font, const QString &text)
{
    return std::max(1, GetTextExtentItalic(font, text).width());
}

int GetFontLineHeight(const QFont &font)
{
    return QFontMetrics(font).height();
}

int GetScreenTextWidth(const QString &text)
{
    // Fonts need a QGuiApplication. Without one, 10 pixels are taken per character, so 4
    // characters give 40.
    if (!qobject_cast<QGuiApplication *>(QCoreApplication::instance()))
        return int(text.size()) * 10;
    return GetTextExtentItalic(QGuiApplication::font(), text).width();
}

void StretchDrawTransparent(QPainter &canvas, const BitmapPicture &bitmap, const QRectF &rect)
{
    if (bitmap.IsEmpty())
        return;
    canvas.save();
    canvas.setRenderHint(QPainter::SmoothPixmapTransform);
    canvas.drawImage(rect, bitmap.ToImage());
    canvas.restore();
}

void DrawPictureAndAdvance(QPainter &canvas, QRect &rect, const TPicture &picture, bool backwards)
{
    const qreal pixelRatio = canvas.device()->devicePixelRatio();
    const QSize size(picture.Width(), std::min(picture.Height(), rect.height()));
    // The source is counted in the pixmap's own pixels, the target in logical ones: at ratio 2, a
    // 16 x 16 picture in a rectangle 10 high is taken from 32 x 20 pixels.
    canvas.drawPixmap(rect.topLeft(), picture.Pixmap(pixelRatio), QRectF(QPointF(), size * pixelRatio).toRect());
    rect.translate(backwards ? 2 - picture.Width() : picture.Width() + 2, 0);
}

int FindHtmlImageAt(const QTextDocument &document, int x, int y)
{
    if (x < 0 || y < 0)
        return -1;
    // ExactHit gives -1 beside the text instead of the nearest position.
    const int position = document.documentLayout()->hitTest(QPointF(x, y), Qt::ExactHit);
    if (position < 0 || document.characterAt(position) != QChar::ObjectReplacementCharacter)
        return -1;
    // A picture takes one replacement character in the document, so its index is the number of
    // such characters before it.
    int count = 0;
    for (int i = 0; i < position; i++)
        count += document.characterAt(i) == QChar::ObjectReplacementCharacter;
    return count;
}
