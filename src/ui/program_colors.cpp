/*
 * Turns colour numbers into colours. GetProgramColor looks in themeColors first, then takes the
 * built-in fallback for numbers from COLOR_THEMEMAIN on, or the application palette for those
 * below. ResolveColor does the same for stored values, which hold either a colour or such a
 * number. ApplyTheme fills themeColors and then builds the palette from it, so reading has to come
 * before painting.
 */
#include "ui/program_colors.h"

#include "base/file_system.h"
#include "base/ini_files.h"

namespace
{
// Ties the name of an entry in the theme to the place in the palette that supplies the colour when
// the theme has none.
struct SystemColor {
    QString name;
    QPalette::ColorRole role;
    QPalette::ColorGroup group = QPalette::Active;
};

// By number.
const std::array<SystemColor, COLOR_THEMEMAIN> &SystemColors()
{
    // The position is the number, so an entry must not be moved or left out: the unused one at 25
    // keeps COLOR_HOTLIGHT at 26.
    static const std::array<SystemColor, COLOR_THEMEMAIN> colors = {{
        {u"COLOR_SCROLLBAR"_s, QPalette::Midlight},
        {u"COLOR_BACKGROUND"_s, QPalette::Dark},
        {u"COLOR_ACTIVECAPTION"_s, QPalette::Highlight},
        {u"COLOR_INACTIVECAPTION"_s, QPalette::Mid},
        {u"COLOR_MENU"_s, QPalette::Window},
        {u"COLOR_WINDOW"_s, QPalette::Base},
        {u"COLOR_WINDOWFRAME"_s, QPalette::Shadow},
        {u"COLOR_MENUTEXT"_s, QPalette::WindowText},
        {u"COLOR_WINDOWTEXT"_s, QPalette::Text},
        {u"COLOR_CAPTIONTEXT"_s, QPalette::HighlightedText},
        {u"COLOR_ACTIVEBORDER"_s, QPalette::Window},
        {u"COLOR_INACTIVEBORDER"_s, QPalette::Window},
        {u"COLOR_APPWORKSPACE"_s, QPalette::Mid},
        {u"COLOR_HIGHLIGHT"_s, QPalette::Highlight},
        {u"COLOR_HIGHLIGHTTEXT"_s, QPalette::HighlightedText},
        {u"COLOR_BTNFACE"_s, QPalette::Window},
        {u"COLOR_BTNSHADOW"_s, QPalette::Dark},
        {u"COLOR_GRAYTEXT"_s, QPalette::Text, QPalette::Disabled},
        {u"COLOR_BTNTEXT"_s, QPalette::ButtonText},
        {u"COLOR_INACTIVECAPTIONTEXT"_s, QPalette::WindowText},
        {u"COLOR_BTNHIGHLIGHT"_s, QPalette::Light},
        {u"COLOR_3DDKSHADOW"_s, QPalette::Shadow},
        {u"COLOR_3DLIGHT"_s, QPalette::Midlight},
        {u"COLOR_INFOTEXT"_s, QPalette::ToolTipText},
        {u"COLOR_INFOBK"_s, QPalette::ToolTipBase},
        {u"-NOT USED-"_s, QPalette::Window},
        {u"COLOR_HOTLIGHT"_s, QPalette::Link},
        {u"COLOR_GRADIENTACTIVECAPTION"_s, QPalette::Highlight},
        {u"COLOR_GRADIENTINACTIVECAPTION"_s, QPalette::Mid},
        {u"COLOR_MENUHILIGHT"_s, QPalette::Highlight},
        {u"COLOR_MENUBAR"_s, QPalette::Window},
    }};
    return colors;
}

struct OwnColor {
    QString name;
    TColor fallback;
};

// Those from COLOR_THEMEMAIN on.
const std::array<OwnColor, 8> &OwnColors()
{
    // Red is in the lowest byte: 0x0000FF is pure red, and 0x713800 is a dark blue with red 0,
    // green 0x38 and blue 0x71.
    static const std::array<OwnColor, 8> colors = {{
        {u"COLOR_THEMEMAIN"_s, 0x713800},
        {u"COLOR_THEMEMAINTEXT"_s, 0xFFFFFF},
        {u"COLOR_HIGHLIGHT2"_s, 0x74E7F9},
        {u"COLOR_HIGHLIGHT2TEXT"_s, clBlack},
        {u"COLOR_EDITCTRLHIGHLIGHT"_s, 0x0000FF},
        {u"COLOR_ERRORINDICATION"_s, 0x0000FF},
        {u"COLOR_HOTLIGHT2"_s, 0x74E7F9},
        {u"COLOR_HOTLIGHT2TEXT"_s, 0x0000FF},
    }};
    return colors;
}

// The theme's, by number.
std::map<int, QColor> themeColors;

// Plain blue, as links are without a theme of the desktop, is hard to read.
void ChooseLinkColor(QPalette &palette)
{
    const QColor onLight(0x00, 0x5A, 0x9E);
    const QColor onDark(0x6C, 0xB6, 0xF0);
    const QColor link = palette.color(QPalette::Link);
    // The two replacements are tested as well, so that a colour chosen on a light desktop can be
    // exchanged when it turns dark, and back. Any other link colour is left as it is.
    if (link == Qt::blue || link == onLight || link == onDark)
        palette.setColor(QPalette::Link, palette.color(QPalette::Base).lightness() < 128 ? onDark : onLight);
}

// For what themes have no colour for, such as every other row of a list.
QColor Between(const QColor &a, const QColor &b)
{
    return QColor((a.red() + b.red()) / 2, (a.green() + b.green()) / 2, (a.blue() + b.blue()) / 2);
}

// A colour of its own, or a number that stands for one.
bool IsKnownColor(TColor color)
{
    // A top byte of 0xFF marks a number. There are 31 + 8 = 39 of them, so 38 passes and 39 does
    // not; GetProgramColor would throw for it.
    return quint32(color) >> 24 != 0xFF || size_t(color & 0xFF) < SystemColors().size() + OwnColors().size();
}

// An entry that is missing, not a number or unknown adds nothing to themeColors, and the usual
// colour stays in force.
void ReadColor(const TBigIniFile &theme, int number, const QString &name)
{
    int color = 0;
    if (TryTextToInteger(theme.ReadString(u"Colormap"_s, name), color) && IsKnownColor(color))
        themeColors[number] = ResolveColor(color);
}

void ReadTheme(const QString &fileName)
{
    const TBigIniFile theme(fileName);
    for (size_t i = 0; i < SystemColors().size(); ++i)
        ReadColor(theme, int(i), SystemColors()[i].name);
    for (size_t i = 0; i < OwnColors().size(); ++i)
        ReadColor(theme, COLOR_THEMEMAIN + int(i), OwnColors()[i].name);
}
} // namespace

QColor GetReadableRed()
{
    const QColor red = GetProgramColor(COLOR_ERRORINDICATION);
    // Pure red is already at full brightness, so lighter() takes away saturation instead and the
    // red becomes paler.
    return QGuiApplication::palette().color(QPalette::Base).lightness() < 128 ? red.lighter(150) : red;
}

QColor GetProgramColor(int color)
{
    if (const auto found = themeColors.find(color); found != themeColors.end())
        return found->second;
    // at() throws for numbers beyond the table, and likewise below for negative ones, which become
    // huge as size_t.
    if (color >= COLOR_THEMEMAIN)
        return ResolveColor(OwnColors().at(size_t(color - COLOR_THEMEMAIN)).fallback);
    const SystemColor &system = SystemColors().at(size_t(color));
    // Read from the palette at each call, so these colours follow a change of the desktop.
    return QGuiApplication::palette().color(system.group, system.role);
}

QColor ResolveColor(TColor color)
{
    // Only the low byte counts then: 0xFF00000F is number 15, COLOR_BTNFACE. The cast keeps the
    // sign from spoiling the shift.
    if (quint32(color) >> 24 == 0xFF)
        return GetProgramColor(color & 0xFF);
    // Red comes from the lowest byte: 0x74E7F9 gives red 0xF9, green 0xE7 and blue 0x74, a light
    // yellow.
    return QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
}

void ApplyTheme(const QString &fileName)
{
    // Cleared first, or numbers that the new theme refers to could still yield colours of the old
    // one.
    themeColors.clear();
    try {
        ReadTheme(fileName);
    } catch (const std::exception &e) { // the colours of the system do as well
        qWarning("The colours are those of the system: %s", qUtf8Printable(GetExceptionTextW(e)));
    }

    QPalette palette = QGuiApplication::palette();
    // Comes before the loop, so that a COLOR_HOTLIGHT of the theme wins.
    ChooseLinkColor(palette);
    // Runs in ascending order. Several numbers share a role, and the highest one set wins in the
    // palette: with both COLOR_BTNFACE (15) and COLOR_MENUBAR (30), the window takes the latter.
    // GetProgramColor still tells them apart.
    for (const auto &[number, color] : themeColors) {
        if (number >= COLOR_THEMEMAIN)
            continue;
        const SystemColor &system = SystemColors()[size_t(number)];
        if (system.group == QPalette::Disabled)
            palette.setColor(QPalette::Disabled, system.role, color);
        else
            palette.setColor(system.role, color);
        // The table ties this number to the window background; buttons have a role of their own.
        if (number == COLOR_BTNFACE)
            palette.setColor(QPalette::Button, color);
    }
    // Without theme colours, the desktop's own shades for other rows and disabled texts stay.
    if (!themeColors.empty()) {
        const QColor text = palette.color(QPalette::Text);
        const QColor base = palette.color(QPalette::Base);
        palette.setColor(QPalette::AlternateBase, Between(base, palette.color(QPalette::Window)));
        const auto gray = themeColors.find(COLOR_GRAYTEXT);
        // Has to follow the loop, since setColor without a group also overwrites the disabled
        // colours. Without a gray in the theme, black text on white gives 127 for each part.
        for (const QPalette::ColorRole role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
            palette.setColor(QPalette::Disabled, role, gray != themeColors.end() ? gray->second : Between(text, base));
    }
    QApplication::setPalette(palette);
}

void FollowPaletteChange()
{
    // Setting the palette can itself report a change. A second run picks the same link colour and
    // ends there.
    QPalette palette = QGuiApplication::palette();
    ChooseLinkColor(palette);
    QApplication::setPalette(palette); // does nothing when it has this one already
}
