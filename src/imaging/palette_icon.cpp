/*
 * Draws icons from SVG files in colours that suit the desktop. The engine behind each icon reads
 * its file as text, exchanges the known colour codes for mixes of the palette's text and window
 * colours when the desktop is dark, and renders the result at the size asked for. Finished pixmaps
 * go into Qt's pixmap cache. A counter, shared with IconsOnPaper, keeps the original colours while
 * it is above zero.
 */
#include "imaging/palette_icon.h"

#include <QBuffer>
#include <QFile>
#include <QGuiApplication>
#include <QIconEngine>
#include <QImageReader>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>

namespace
{
// How far a colour of the drawings is from that of the background towards that of texts. In the light they stay.
struct DrawnColor {
    // Compared byte by byte with the text of the file. The quotes around the short white keep it
    // from matching the start of a longer code such as #ffffff.
    QByteArray code;
    int percentOfText;
};
const std::array<DrawnColor, 4> &DrawnColors()
{
    static const std::array<DrawnColor, 4> colors = {{
        {"#232629", 100}, // lines, also those of the icon theme
        {"#4d5861", 75},  // softer ones
        {"#c9d1d6", 35},  // areas
        {"\"#fff\"", 10}, // paper
    }};
    return colors;
}

// A count and not a flag, so that IconsOnPaper objects may be nested.
int onPaper = 0;

QByteArray MixedColor(const QPalette &palette, int percentOfText)
{
    const QColor text = palette.color(QPalette::WindowText);
    const QColor window = palette.color(QPalette::Window);
    // Text 240 on window 40 at 35 percent gives (8400 + 2600) / 100 = 110. At 100 percent it is
    // the text colour itself.
    const auto mix = [=](int a, int b) { return (a * percentOfText + b * (100 - percentOfText)) / 100; };
    return QColor(mix(text.red(), window.red()), mix(text.green(), window.green()), mix(text.blue(), window.blue()))
        .name()
        .toLatin1();
}

class PaletteIconEngine : public QIconEngine
{
public:
    explicit PaletteIconEngine(const QString &file) : m_file(file), m_drawnSize(QImageReader(file).size()) {}

    QIconEngine *clone() const override { return new PaletteIconEngine(*this); }

    QSize actualSize(const QSize &size, QIcon::Mode, QIcon::State) override
    {
        return m_drawnSize.scaled(size, Qt::KeepAspectRatio);
    }

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override
    {
        // A rectangle of 16 x 16 at ratio 2 asks for 32 x 32 pixels, so the drawing is not
        // enlarged from a smaller one.
        const qreal pixelRatio = painter->device()->devicePixelRatioF();
        painter->drawPixmap(rect, pixmap((QSizeF(rect.size()) * pixelRatio).toSize(), mode, state));
    }

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State) override
    {
        const QPalette palette = QGuiApplication::palette();
        const QColor text = palette.color(QPalette::WindowText);
        const bool isDark = !onPaper && text.lightness() > palette.color(QPalette::Window).lightness();
        // The text colour is part of the key for dark drawings alone. Light ones and those for
        // paper look the same and share an entry.
        const QString key = u"%1|%2x%3|%4|%5"_s.arg(m_file)
                                .arg(size.width())
                                .arg(size.height())
                                .arg(mode)
                                .arg(isDark ? text.name() : QString());
        QPixmap drawn;
        if (QPixmapCache::find(key, &drawn))
            return drawn;
        // Fitted into the size first, because the reader would stretch the drawing to whatever it
        // is given: 24 x 12 asked for at 32 x 32 becomes 32 x 16.
        drawn = Draw(actualSize(size, mode, {}), isDark);
        // The temporary icon holds a plain pixmap, so this does not come back to this engine.
        if (mode != QIcon::Normal && !drawn.isNull())
            drawn = QIcon(drawn).pixmap(drawn.size(), 1, mode); // as the style wants it
        QPixmapCache::insert(key, drawn);
        return drawn;
    }

private:
    QPixmap Draw(const QSize &size, bool isDark) const
    {
        QFile file(m_file);
        if (!file.open(QIODevice::ReadOnly))
            return {};
        QByteArray drawing = file.readAll();
        for (const DrawnColor &color : DrawnColors()) {
            const QByteArray dark = MixedColor(QGuiApplication::palette(), color.percentOfText);
            if (isDark)
                drawing.replace(color.code, color.code.startsWith('"') ? '"' + dark + '"' : dark);
        }
        QBuffer buffer(&drawing);
        QImageReader reader(&buffer, "svg");
        // Set before reading, so that the lines are rendered at this size instead of being scaled
        // as pixels.
        reader.setScaledSize(size);
        return QPixmap::fromImage(reader.read());
    }

    const QString m_file;
    const QSize m_drawnSize;
};
} // namespace

QIcon MakePaletteIcon(const QString &file)
{
    // The icon takes ownership of the engine.
    return QIcon(new PaletteIconEngine(file));
}

IconsOnPaper::IconsOnPaper()
{
    ++onPaper;
}

IconsOnPaper::~IconsOnPaper()
{
    --onPaper;
}
