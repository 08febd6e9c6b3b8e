/*
 * Implements the controls shared by the print dialogs: a label with turned and shadowed text, a
 * combo box that draws pen widths as lines, a radio group, a coloured button, and colour and font
 * selection. Setters store the state and request a repaint, and the paint handlers derive the
 * picture from that state. The font dialog embeds Qt's own font dialog as a panel and translates
 * between TCVPrintFont and QFont. Colour and family are kept beside the panel, because it cannot
 * hold them faithfully.
 */
#include "print/forms/print_controls.h"

#include "ui/dialog_frame.h"
#include "ui/program_colors.h"

#include <QButtonGroup>
#include <QColorDialog>
#include <QFontDialog>
#include <QKeyEvent>
#include <QRadioButton>
#include <QStylePainter>
#include <QStyledItemDelegate>

namespace
{
// Turns a direction into a step of one pixel per axis, with y growing downwards. The direction is
// the index, so the table must keep the order of the enumerators.
QPoint StepOf(TDirection direction)
{
    constexpr QPoint steps[] = {{0, 0}, {0, -1}, {0, 1}, {-1, 0}, {1, 0}, {-1, -1}, {1, -1}, {-1, 1}, {1, 1}};
    return steps[direction];
}

struct ShadowPreset {
    TCVLabel::Copies highlight;
    TCVLabel::Copies shadow;
    bool faceColored = false;
};
// Indexed by TShadowStyle, so the rows must keep its order. The ssCustom row is a mere
// placeholder, as SetShadowStyle returns before reading it.
const ShadowPreset ShadowPresets[] = {
    {{drNone, 0}, {drNone, 0, 0}}, // ssNone
    {},                            // ssCustom
    {{drUpLeft, 1}, {drNone, 0, 0}},
    {{drUpLeft, 1}, {drDownRight, 1, 1}, true},
    {{drUpLeft, 1}, {drDownRight, 1, 1}},
    {{drUpLeft, 1}, {drDownRight, 1, 4}},
    {{drDownRight, 1}, {drNone, 0, 0}},
    {{drDownRight, 1}, {drUpLeft, 1, 1}, true},
    {{drDownRight, 1}, {drUpLeft, 1, 1}},
    {{drNone, 0}, {drDownRight, 2, 1}},
    {{drNone, 0}, {drDownRight, 1, 4}},
};

// Draws a number as a line of that width and other text as text. The margin on both sides equals
// the height: in a place of 100 by 20 at the origin the line runs from x 20 to 79. The flat cap
// keeps thick lines from growing beyond these ends.
void DrawPenWidth(QPainter &painter, const QRect &place, const QString &text, const QColor &color)
{
    bool isNumber = false;
    const int width = text.toInt(&isNumber);
    painter.setPen(QPen(color, isNumber ? width : 1, Qt::SolidLine, Qt::FlatCap));
    if (!isNumber) {
        painter.drawText(place, Qt::AlignCenter, text);
        return;
    }
    const int margin = place.height();
    const int middle = place.center().y();
    painter.drawLine(place.left() + margin, middle, place.right() - margin, middle);
}

class PenWidthDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QStyleOptionViewItem item = option;
        initStyleOption(&item, index);
        // The style then draws just the background and the selection; the line is painted over
        // them below.
        item.text.clear();
        option.widget->style()->drawControl(QStyle::CE_ItemViewItem, &item, painter, option.widget);
        const bool isSelected = option.state & QStyle::State_Selected;
        // DrawPenWidth changes the pen, which must not leak into the painting of the next item.
        painter->save();
        DrawPenWidth(*painter, option.rect, index.data().toString(),
                     option.palette.color(isSelected ? QPalette::HighlightedText : QPalette::Text));
        painter->restore();
    }
};

// As a part of another dialog, which the keys for OK and Cancel are meant for.
class FontPanel : public QFontDialog
{
public:
    FontPanel()
    {
        // The dialog's own buttons still exist when hidden, and must not compete for Enter with
        // those of the surrounding dialog.
        for (QPushButton *button : findChildren<QPushButton *>()) {
            button->setDefault(false);
            button->setAutoDefault(false);
        }
    }

protected:
    // An ignored key event goes on to the parent widget, where the surrounding dialog handles
    // Enter and Escape.
    void keyPressEvent(QKeyEvent *event) override { event->ignore(); }
    // Accepting or rejecting the panel closes the surrounding dialog with the same result. The
    // panel must be embedded in a QDialog: as a window of its own, window() would be the panel
    // itself and this call would never end.
    void done(int result) override { static_cast<QDialog *>(window())->done(result); }
};
} // namespace

TCVLabel::TCVLabel(const QString &text, QWidget *parent) : QLabel(text, parent) {}

template <typename Value>
void TCVLabel::Change(Value &member, const Value &value)
{
    // exchange returns the old value, so an unchanged value causes no repaint.
    if (std::exchange(member, value) != value)
        update();
}

void TCVLabel::SetAngle(int degrees)
{
    // The remainder of a negative number is negative in C++, hence the added 360: -90 becomes 270,
    // and 450 becomes 90.
    Change(m_angle, (degrees % 360 + 360) % 360);
}

void TCVLabel::SetOffset(QPoint offset)
{
    Change(m_offset, offset);
}

void TCVLabel::SetVerticalAlignment(TVerticalAlignment alignment)
{
    Change(m_vertical, alignment);
}

// Loads the copies of a preset, while ssCustom keeps the present ones. Assigning them after Change
// is fine, because update() only schedules the painting.
void TCVLabel::SetShadowStyle(TShadowStyle style)
{
    Change(m_style, style);
    if (style == ssCustom)
        return;
    m_highlight = ShadowPresets[style].highlight;
    m_shadow = ShadowPresets[style].shadow;
    m_faceColored = ShadowPresets[style].faceColored;
}

void TCVLabel::SetHighlight(const Copies &highlight)
{
    // Copies that differ from the preset make the style custom. This also makes them visible after
    // ssNone, for which paintEvent skips the copies.
    if (highlight != m_highlight)
        m_style = ssCustom;
    Change(m_highlight, highlight);
}

void TCVLabel::SetShadow(const Copies &shadow)
{
    if (shadow != m_shadow)
        m_style = ssCustom;
    Change(m_shadow, shadow);
}

void TCVLabel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (!isEnabled()) {
        // A disabled label looks engraved: a light copy one pixel down and right, the text above
        // it, and no shadow.
        DrawText(painter, {1, 1}, palette().color(QPalette::Light));
        DrawText(painter, {}, palette().color(QPalette::Disabled, QPalette::WindowText));
        return;
    }
    if (m_style != ssNone) {
        // Later drawing covers earlier, so the shadow comes first, then the highlight, and the
        // text itself last.
        DrawCopies(painter, m_shadow, palette().color(QPalette::Dark));
        DrawCopies(painter, m_highlight, palette().color(QPalette::Light));
    }
    DrawText(painter, {}, palette().color(m_faceColored ? QPalette::Button : foregroundRole()));
}

// Draws the text size times, each copy one step further out. Depth 1 and size 4 with the step (1,
// 1) give the offsets (1, 1) to (4, 4); size 0 draws nothing.
void TCVLabel::DrawCopies(QPainter &painter, const Copies &copies, const QColor &color) const
{
    for (int i = 0; i < copies.size; ++i)
        DrawText(painter, StepOf(copies.direction) * (copies.depth + i), color);
}

// The box around the turned text lies in the label as its alignments say.
void TCVLabel::DrawText(QPainter &painter, QPoint offset, const QColor &color) const
{
    const int flags =
        int(alignment() & Qt::AlignHorizontal_Mask) | Qt::TextExpandTabs | (wordWrap() ? int(Qt::TextWordWrap) : 0);
    // Measures the unturned text, wrapped at the width of the label if wrapping is on. The same
    // flags are used for drawing, so the lines break alike.
    const QRectF text = painter.boundingRect(QRectF(rect()), flags, this->text());
    // Qt turns clockwise for positive angles, so the minus makes m_angle count anticlockwise.
    const QTransform turn = QTransform().rotate(-m_angle);
    const QRectF box = turn.mapRect(QRectF({}, text.size()));
    const QSizeF free = QSizeF(size()) - box.size();
    const double left = alignment() & Qt::AlignRight     ? free.width()
                        : alignment() & Qt::AlignHCenter ? free.width() / 2
                                                         : 0;
    const double top = m_vertical == vaBottom ? free.height() : m_vertical == vaCenter ? free.height() / 2 : 0;
    painter.save();
    painter.setPen(color);
    // Subtracting the corner of the box brings it to (left, top). Text of 100 by 20 at 90 degrees
    // has the box (0, -100) of 20 by 100; centred both ways in a label of 200 by 120, the origin
    // moves to (90, 110). The offsets are applied before the rotation and so follow the axes of
    // the label, not of the text.
    painter.translate(QPointF(left, top) - box.topLeft() + m_offset + offset);
    painter.rotate(-m_angle);
    painter.drawText(QRectF({}, text.size()), flags, this->text());
    painter.restore();
}

TPenWidthCombo::TPenWidthCombo(QWidget *parent) : QComboBox(parent)
{
    setItemDelegate(new PenWidthDelegate(this));
}

// Draws the frame and arrow through the style but leaves out its label, which would show the
// number as text.
void TPenWidthCombo::paintEvent(QPaintEvent *)
{
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    const QRect place = style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
    DrawPenWidth(painter, place, currentText(), palette().color(QPalette::ButtonText));
}

TRadioGroup::TRadioGroup(const QString &caption, QWidget *parent)
    : QGroupBox(caption, parent), m_buttons(new QButtonGroup(this))
{
    // SetItems adds the buttons to this layout, so it has to exist from the start.
    new QVBoxLayout(this);
    // idClicked reports clicks of the user and not setChecked, so SetItemIndex does not call
    // OnClick. The handler is tested at each click and may be set later.
    connect(m_buttons, &QButtonGroup::idClicked, this, Guarded([this] {
                if (OnClick)
                    OnClick();
            }));
}

// Keeps existing buttons with their state and just changes their texts. Surplus ones are deleted
// from the end, so the ids remain the indexes 0 to n-1; a deleted button leaves group and layout
// by itself.
void TRadioGroup::SetItems(const QStringList &texts)
{
    while (m_buttons->buttons().size() > texts.size())
        delete m_buttons->buttons().constLast();
    for (int i = 0; i < texts.size(); ++i) {
        if (i == m_buttons->buttons().size()) {
            auto *button = new QRadioButton;
            m_buttons->addButton(button, i);
            layout()->addWidget(button);
        }
        m_buttons->button(i)->setText(texts[i]);
    }
}

int TRadioGroup::GetItemIndex() const
{
    // Gives -1 if no button is checked.
    return m_buttons->checkedId();
}

void TRadioGroup::SetItemIndex(int index)
{
    // An index without a button, such as -1, leaves the selection as it is.
    if (QAbstractButton *button = m_buttons->button(index))
        button->setChecked(true);
}

TColorButton::TColorButton(const QString &text, QWidget *parent) : QPushButton(text, parent)
{
    setAutoDefault(false);
}

void TColorButton::SetColors(TColor face, TColor text)
{
    m_face = ResolveColor(face);
    m_text = ResolveColor(text);
    update();
}

void TColorButton::paintEvent(QPaintEvent *)
{
    QStylePainter painter(this);
    QStyleOptionButton option;
    initStyleOption(&option);
    painter.drawControl(QStyle::CE_PushButtonBevel, option);
    // Half the button margin stays free around the filling, so the bevel remains visible as a
    // frame.
    const int margin = style()->pixelMetric(QStyle::PM_ButtonMargin, &option, this) / 2;
    painter.fillRect(rect().adjusted(margin, margin, -margin, -margin), m_face);
    painter.setPen(m_text);
    painter.drawText(rect(), Qt::AlignCenter | Qt::TextShowMnemonic, text());
}

bool ExecuteColorDialog(TColor &color, QWidget *parent)
{
    const QColor chosen = QColorDialog::getColor(ResolveColor(color), parent);
    // TColor has red in the lowest byte, then green, then blue: red 255, green 128 and blue 0 give
    // 0x80FF. A cancelled dialog returns an invalid colour, and the caller's value stays
    // untouched.
    if (chosen.isValid())
        color = TColor(chosen.red() | chosen.green() << 8 | chosen.blue() << 16);
    return chosen.isValid();
}

// The family is passed separately, because the one shown on the screen may differ from font.Name.
QFont ToScreenFont(const TCVPrintFont &font, const QString &family)
{
    QFont screenFont(family, font.Size);
    screenFont.setBold(font.Style & TCVPrintFont::Bold);
    screenFont.setItalic(font.Style & TCVPrintFont::Italic);
    screenFont.setUnderline(font.Style & TCVPrintFont::Underline);
    screenFont.setStrikeOut(font.Style & TCVPrintFont::StrikeOut);
    return screenFont;
}

TCVFontDialog::TCVFontDialog(QObject *owner, const TCVPrintFont &font,
                             std::function<void(const TCVPrintFont &font)> onApply)
    : TCVForm(owner), m_font(font), m_shownFamily(QFontInfo(QFont(font.Name)).family()), m_fonts(new FontPanel),
      m_color(new QPushButton(u"!!Farbe..."_s))
{
    setObjectName(u"CVFontDialog"_s);
    setWindowTitle(u"!!Schriftart auswählen"_s);
    m_color->setObjectName(u"ButtonColor"_s);
    m_color->setAutoDefault(false);
    connect(m_color, &QPushButton::clicked, this, Guarded(this, &TCVFontDialog::ChooseColor));
    // Turns the dialog into an ordinary child widget. Changing the flags hides it, hence the
    // explicit show() further down.
    m_fonts->setWindowFlags(Qt::Widget);
    m_fonts->setSizeGripEnabled(false);
    m_fonts->setOptions(QFontDialog::NoButtons | QFontDialog::DontUseNativeDialog | QFontDialog::ScalableFonts);
    m_fonts->setCurrentFont(ToScreenFont(font, m_shownFamily));

    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    // Must precede the move below, which may empty onApply. The button is hidden if there is
    // nothing to call.
    buttons->SetButtonVisible(btUebernehmen, onApply != nullptr);
    buttons->OnClickUebernehmen = [this, onApply = std::move(onApply)] { onApply(GetFont()); };
    QVBoxLayout *layout = LayOutDialog(this, nullptr, buttons);
    layout->addWidget(m_fonts);
    layout->addWidget(m_color, 0, Qt::AlignLeft);
    m_fonts->show();
    PrepareLayout();
    ShowColor();
}

void TCVFontDialog::ChooseColor()
{
    // Changes the colour in m_font, from where GetFont returns it; the panel knows nothing of it.
    if (ExecuteColorDialog(m_font.Color, this))
        ShowColor();
}

void TCVFontDialog::ShowColor()
{
    const int size = m_color->iconSize().height();
    QPixmap sample(size, size);
    sample.fill(ResolveColor(m_font.Color));
    m_color->setIcon(sample);
}

TCVPrintFont TCVFontDialog::GetFont() const
{
    const QFont chosen = m_fonts->currentFont();
    // Starting from m_font keeps what the panel does not offer, such as the colour.
    TCVPrintFont font = m_font;
    // If font.Name is not installed, the panel shows a substitute. As long as the user leaves that
    // family selected, the original name is kept, even if size or style change.
    if (chosen.family() != m_shownFamily)
        font.Name = chosen.family();
    font.Size = chosen.pointSize();
    font.Style = 0;
    // Print fonts know just bold or not: DemiBold counts as bold, Medium does not.
    if (chosen.weight() > QFont::Medium)
        font.Style |= TCVPrintFont::Bold;
    if (chosen.italic())
        font.Style |= TCVPrintFont::Italic;
    if (chosen.underline())
        font.Style |= TCVPrintFont::Underline;
    if (chosen.strikeOut())
        font.Style |= TCVPrintFont::StrikeOut;
    return font;
}

#include "moc_print_controls.cpp"
