#include "print/print_canvas.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/logs.h"
#include "base/shared_file.h"
#include "imaging/draw_tools.h"
#include "imaging/picture_convert.h"
#include "print/print_forms.h"

#include <QFontMetricsF>

#include <cmath>

namespace
{
constexpr int KeptPictureKilobytes = 64 * 1024;
// What a picture takes of it. Two always have room, however large they are, or each repainting would read them anew.
int CostOf(const QImage &picture)
{
    return int(std::min<qint64>(picture.sizeInBytes() / 1024 + 1, KeptPictureKilobytes / 2));
}

QSize PixelsOfDrawing(const QSize &place)
{
    constexpr double pixelsPerTenth = 300 / 254.0; // 300 dots an inch
    return (QSizeF(place) * pixelsPerTenth).toSize().expandedTo({1, 1}).boundedTo(LargestDrawing);
}

constexpr double UnitsPerPoint = 3.6 * PrintTextScale;

MixedTextStyle StyleOf(const PrintText &text)
{
    return {.faceName = text.fontName,
            .fontHeight = -text.fontSize * UnitsPerPoint,
            .bold = text.bold,
            .italic = text.italic,
            .strikeOut = text.strikeOut,
            .underline = text.underline,
            .angle = text.rotation,
            .charWidth = text.charSpacing * PrintTextScale,
            .wordWrap = text.wordWrap,
            .lineSpacing = text.lineSpacing,
            .hAlign = text.hPlace,
            .vAlign = text.vPlace};
}

QRectF Scaled(const QRectF &rect, double scale)
{
    return {rect.left() * scale, rect.top() * scale, rect.width() * scale, rect.height() * scale};
}

// Puts the elements of one line into the output, one run for all characters between two pictures.
class LineWriter
{
public:
    LineWriter(TCVDrawSimpleOutput &output, const MixedTextStyle &style, int lineHeight)
        : m_output(output), m_style(style), m_lineHeight(lineHeight)
    {
    }

    void Write(const TMixedStringGraphic &line, QPointF origin)
    {
        m_origin = origin;
        m_advance = 0;
        const int height = MixedLineHeight(m_output.Font, line, -1);
        for (const TMixedStringGraphicElement &element : line) {
            if (element.IsPicture()) {
                WriteRun(height);
                const QSizeF size = element.GetSize();
                Add({.size = size, .Bitmap = element.GetBitmap()}, height - size.height(), size.width());
                continue;
            }
            m_run += element.GetChar();
            if (m_style.charWidth != 0 && !element.GetChar().isHighSurrogate())
                WriteRun(height);
        }
        WriteRun(height, false);
    }

private:
    void WriteRun(int height, bool goesOn = true)
    {
        if (m_run.isEmpty())
            return;
        const double width = !goesOn                  ? 0
                             : m_style.charWidth != 0 ? m_style.charWidth * m_run.size()
                                                      : GetDCTextWidth(m_output.Font, m_run);
        Add({.Text = std::exchange(m_run, {})}, height - m_lineHeight, width);
    }
    void Add(TCVDrawSimpleOutputObject item, double top, double width)
    {
        const QPointF place = m_origin + RotateVector({m_advance, top}, m_style.angle);
        item.X = place.x();
        item.Y = place.y();
        m_output.Add(std::move(item));
        m_advance += width;
    }

    TCVDrawSimpleOutput &m_output;
    const MixedTextStyle &m_style;
    const int m_lineHeight;
    QPointF m_origin;
    double m_advance = 0;
    QString m_run;
};
} // namespace

PrintPictures::PrintPictures() : m_pictures(KeptPictureKilobytes), m_scaled(KeptPictureKilobytes) {}

QImage DrawForPrint(const QString &fileName, int turned, const QSize &size)
{
    const QImage picture =
        PrintForms::Call(&PrintForms::drawDrawing, fileName, turned % 180 == 0 ? size : size.transposed());
    return turned == 0 ? picture : picture.transformed(QTransform().rotate(turned));
}

std::optional<PrintPicture> PrintPictures::Find(const QString &fileName, const QSize &place, int turned)
{
    const FileStamp stamp = FileStamp::Of(fileName);
    if (!stamp.Exists())
        return std::nullopt;
    const bool isDrawing = IsGearFileExt(UniExtractFileExt(fileName));
    const QSize pixels = isDrawing ? PixelsOfDrawing(place) : QSize();
    const QString key = u"%1|%2|%3|%4|%5|%6"_s.arg(fileName)
                            .arg(stamp.modified)
                            .arg(stamp.size)
                            .arg(turned)
                            .arg(pixels.width())
                            .arg(pixels.height());
    if (const PrintPicture *known = m_pictures.object(key))
        return *known;
    PrintPicture picture;
    PngPicture png;
    if (isDrawing) {
        try {
            picture.image = DrawForPrint(fileName, turned, pixels);
        } catch (const std::exception &e) {
            DebugOutput(GetExceptionTextW(e));
            return std::nullopt; // for one drawing nobody wants to lose the book
        }
    } else if (IsTransparentImage(fileName) && LoadPictureFileAsPng(fileName, png)) {
        picture.image = png.ToImage();
    } else if (RasterImage raster; raster.LoadFromFile(fileName)) {
        picture.image = raster.Image();
        picture.isPhoto = IsJpegFile(fileName);
        // In this order of the colours PDF files keep one bit for each pixel.
        if (raster.GetColorDepth() == 1)
            picture.image = picture.image.convertToFormat(QImage::Format_Mono, {0xff000000, 0xffffffff});
    }
    m_pictures.insert(key, new PrintPicture(picture), CostOf(picture.image));
    return picture;
}

QImage PrintPictures::Scale(const QImage &picture, const QSize &size)
{
    const QString key = u"%1|%2|%3"_s.arg(picture.cacheKey()).arg(size.width()).arg(size.height());
    if (const QImage *known = m_scaled.object(key))
        return *known;
    const QImage scaled = picture.hasAlphaChannel()
                              ? picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                              : RasterImage(picture).Scaled(picture.rect(), size);
    m_scaled.insert(key, new QImage(scaled), CostOf(scaled));
    return scaled;
}

TCVDrawSimpleOutput ArrangePrintText(const PrintText &text, const MixedPictureProvider &pictures)
{
    const MixedTextStyle style = StyleOf(text);
    const QRectF box = Scaled(text.box, PrintTextScale);
    TMixedStringGraphicList lines;
    BuildMixedLines(lines, text.text, style.fontHeight, pictures);
    Quad block;
    LayoutMixedText(lines, block, box, style);

    TCVDrawSimpleOutput output;
    output.Font = MixedTextFont(style);
    output.TextColor = text.color;
    output.angle = text.rotation;
    if (QuadOverflowSquared(block, box) > 0)
        output.clipRect = box;
    const int lineHeight = GetFontLineHeight(output.Font);
    const int extra = std::max(int(std::floor(text.lineSpacing * lineHeight - lineHeight + 0.5)), -lineHeight);
    const double blockWidth = std::trunc(QLineF(block[0], block[1]).length());
    LineWriter writer(output, style, lineHeight);
    double top = 0;
    for (const TMixedStringGraphic &line : lines) {
        double left = 0;
        if (text.alignment != 0) {
            left = blockWidth - MixedLineWidth(output.Font, line, -1, style.charWidth);
            if (text.alignment != 1)
                left /= 2;
        }
        writer.Write(line, block[0] + RotateVector({left, top}, text.rotation));
        top += MixedLineHeight(output.Font, line, -1) + extra;
    }
    return output;
}

QSize MeasurePrintText(const PrintText &text, const MixedPictureProvider &pictures)
{
    const MixedTextStyle style = StyleOf(text);
    TMixedStringGraphicList lines;
    BuildMixedLines(lines, text.text, style.fontHeight, pictures);
    Quad block;
    LayoutMixedText(lines, block, {0, 0, text.box.width() * PrintTextScale, 1'000'000}, style);
    return {int(QLineF(block[0], block[1]).length() / PrintTextScale),
            int(QLineF(block[0], block[3]).length() / PrintTextScale)};
}

PrintCanvas::PrintCanvas(QPainter &painter, PrintPictures &pictures, double dpiX, double dpiY)
    : m_painter(painter), m_pictures(pictures), m_dpiX(dpiX), m_dpiY(dpiY),
      m_visible(painter.hasClipping() ? std::optional(painter.clipBoundingRect()) : std::nullopt)
{
    m_painter.setRenderHints(QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    m_painter.setLayoutDirection(Qt::LayoutDirectionAuto); // that of the text, not that of the window
}

bool PrintCanvas::IsVisible(const QRectF &box) const
{
    const QRectF place(box.left() * m_dpiX / 254, box.top() * m_dpiY / 254, box.width() * m_dpiX / 254,
                       box.height() * m_dpiY / 254);
    return !m_visible || m_visible->intersects(place);
}

void PrintCanvas::SetPen(int width, QRgb color)
{
    m_painter.setPen(QPen(QColor(color), std::max(1, width) * m_penUnit, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
}

void PrintCanvas::Line(QPoint from, QPoint to, int penWidth, QRgb color)
{
    SetPen(penWidth, color);
    // Smoothing would blur level lines.
    m_painter.setRenderHint(QPainter::Antialiasing, from.x() != to.x() && from.y() != to.y());
    m_painter.drawLine(ToDevice(from), ToDevice(to));
    m_painter.setRenderHint(QPainter::Antialiasing, false);
}

void PrintCanvas::Box(QPoint corner, QPoint opposite, int penWidth, QRgb color, std::optional<QRgb> fillColor)
{
    const QRect rect = QRect(ToDevice(corner), ToDevice(opposite)).normalized();
    // Thin ones are lines and stay visible.
    if (fillColor)
        m_painter.fillRect(QRect(rect.topLeft(), (rect.size() - QSize(1, 1)).expandedTo({1, 1})), QColor(*fillColor));
    if (penWidth <= 0)
        return;
    SetPen(penWidth, color);
    m_painter.setBrush(Qt::NoBrush);
    m_painter.drawRect(QRect(rect.topLeft(), rect.size() - QSize(1, 1)));
}

QRect PrintCanvas::ToDevice(const QRect &box) const
{
    return {ToDevice(box.topLeft()), QSize(ToDeviceX(box.left() + box.width()), ToDeviceY(box.top() + box.height())) -
                                         QSize(ToDeviceX(box.left()), ToDeviceY(box.top()))};
}

bool PrintCanvas::Picture(const QRect &box, const QString &fileName, int turned)
{
    if (!IsVisible(box))
        return true;
    const QRect frame = ToDevice(box);
    const std::optional<PrintPicture> picture = m_pictures.Find(fileName, box.size(), turned);
    if (!picture) {
        SetPen(1, 0xff000000);
        m_painter.setBrush(Qt::NoBrush);
        m_painter.drawRect(frame);
        m_painter.drawLine(frame.topLeft(), frame.bottomRight());
        m_painter.drawLine(frame.bottomLeft(), frame.topRight());
        return false;
    }
    Picture(box, *picture);
    return true;
}

void PrintCanvas::Picture(const QRect &box, const PrintPicture &picture)
{
    const QRect frame = ToDevice(box);
    if (picture.image.isNull() || frame.isEmpty() || !IsVisible(box))
        return;
    const QSize size = picture.image.size().scaled(frame.size(), Qt::KeepAspectRatio).expandedTo({1, 1});
    const QRect place(
        frame.topLeft() + QPoint((frame.width() - size.width()) / 2, (frame.height() - size.height()) / 2), size);
    m_painter.save();
    if (m_preview && size.width() < picture.image.width()) {
        m_painter.drawImage(place, m_pictures.Scale(picture.image, size));
    } else {
        m_painter.setRenderHint(QPainter::LosslessImageRendering, !picture.isPhoto);
        m_painter.drawImage(place, picture.image);
    }
    m_painter.restore();
}

void PrintCanvas::Text(const PrintText &text, const MixedPictureProvider &pictures)
{
    if (!IsVisible(text.box))
        return;
    const TCVDrawSimpleOutput output = ArrangePrintText(text, pictures);
    if (output.Items.empty())
        return;
    const QPointF scale(m_dpiX / 254 / PrintTextScale, m_dpiY / 254 / PrintTextScale);
    // PDF files have the scale of the layout. There each change of the painter's state would make them larger.
    const bool isPlain = scale == QPointF(1, 1) && output.angle == 0 && output.clipRect.isEmpty();
    if (!isPlain) {
        m_painter.save();
        m_painter.scale(scale.x(), scale.y());
        if (!output.clipRect.isEmpty())
            m_painter.setClipRect(output.clipRect, Qt::IntersectClip);
    }
    m_painter.setFont(output.Font);
    m_painter.setPen(QColor(output.TextColor));
    DrawItems(output);
    if (!isPlain)
        m_painter.restore();
}

void PrintCanvas::DrawItems(const TCVDrawSimpleOutput &output)
{
    const double ascent = QFontMetricsF(output.Font).ascent();
    const QTransform transform = m_painter.transform();
    for (const TCVDrawSimpleOutputObject &item : output.Items) {
        QPointF place(item.X, item.Y);
        if (output.angle != 0) {
            m_painter.setTransform(QTransform().rotate(output.angle / 10.0) *
                                   QTransform::fromTranslate(item.X, item.Y) * transform);
            place = {};
        }
        if (item.IsText())
            m_painter.drawText(place + QPointF(0, ascent), item.Text);
        else
            m_painter.drawImage(QRectF(place, item.size), item.Bitmap->ToImage());
    }
}
