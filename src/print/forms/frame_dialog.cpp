/*
 * Lets the user choose style, line width and sides of a print frame, and registers the dialog for
 * that property. The same two drawing functions paint the style icons and the live preview, in the
 * fixed coordinates of a small sample page that a scaled painter brings to the needed size. The
 * preview refers to the frame in the dialog's copy, so each handler changes the copy and then
 * calls update(). A click on the preview comes back through OnClick and toggles one side, after
 * the style has been switched to sides of their own.
 */
#include "base/translation.h"
#include "print/forms/print_controls.h"
#include "print/forms/property_dialog.h"
#include "print/forms/property_dialogs.h"

#include <QListWidget>
#include <QMouseEvent>
#include <QPainter>

namespace
{
using FrameSide = TPrintFrame::Side TPrintFrame::*;

// Given by two corners that both belong to it, so right() is 113 and bottom() is 101, just where
// the lines run.
constexpr QRect SampleFrame(QPoint(19, 18), QPoint(113, 101));
constexpr QSize SampleSize(133, 119);

// The sides of the sample as lines. Where the places to click on meet, the last one counts.
struct SampleSide {
    // A pointer to member, so that one table serves drawing and clicking for whichever frame is at
    // hand.
    FrameSide side;
    QPoint from;
    QPoint to;
};
// The order decides the corners: a click at the top left goes to Left, one at the bottom right to
// Bottom.
const SampleSide SampleSides[] = {{&TPrintFrame::Top, SampleFrame.topLeft(), SampleFrame.topRight()},
                                  {&TPrintFrame::Left, SampleFrame.topLeft(), SampleFrame.bottomLeft()},
                                  {&TPrintFrame::Right, SampleFrame.topRight(), SampleFrame.bottomRight()},
                                  {&TPrintFrame::Bottom, SampleFrame.bottomLeft(), SampleFrame.bottomRight()}};

// A paragraph on white paper.
void DrawSampleText(QPainter &painter)
{
    constexpr int margin = 12;
    constexpr int lineStep = 12;
    constexpr int lineHeight = 4;
    painter.fillRect(QRect({}, SampleSize), Qt::white);
    const QRect text = SampleFrame.adjusted(margin, margin, -margin, -margin);
    for (int y = text.top(); y < text.bottom(); y += lineStep) {
        // The lines start at 30, 42, 54, 66 and 78. As 78 + 12 passes the lower end at 89, that
        // one is the last and gets half the width, 35 of 71.
        const bool isLast = y + lineStep >= text.bottom();
        painter.fillRect(text.left(), y, isLast ? text.width() / 2 : text.width(), lineHeight, Qt::lightGray);
    }
}

void DrawSampleFrame(QPainter &painter, const TPrintFrame &frame)
{
    for (const SampleSide &sample : SampleSides) {
        const TPrintFrame::Side &side = frame.*sample.side;
        if (frame.Style == TPrintFrame::NoFrame || !side.Visible)
            continue;
        // A full frame has one width for its four sides, kept in Left. Otherwise each side brings
        // its own.
        const int width = frame.Style == TPrintFrame::FullFrame ? frame.Left.Width : side.Width;
        // The line lies centred on the side and is longer by its own width, so that two sides fill
        // their corner. A top line of width 5 starts at (17, 16) and measures 99 by 5.
        const QPoint corner = sample.from - QPoint(width / 2, width / 2);
        painter.fillRect(
            QRect(corner, QSize(sample.to.x() - sample.from.x() + width, sample.to.y() - sample.from.y() + width)),
            Qt::black);
    }
}

// Shows the frame, and tells on which side of it the user clicks.
class FramePreview : public QWidget
{
public:
    // Keeps a reference, so the frame must live as long as the widget and a change to it shows
    // after update().
    explicit FramePreview(const TPrintFrame &frame) : m_frame(frame)
    {
        setFixedSize(TCVForm::ScaleToDpi(SampleSize.width()), TCVForm::ScaleToDpi(SampleSize.height()));
        setCursor(Qt::PointingHandCursor);
    }

    // Called without a check, so it has to be set before the first click.
    std::function<void(FrameSide side)> OnClick;

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.scale(GetScale(), GetScale());
        DrawSampleText(painter);
        DrawSampleFrame(painter, m_frame);
    }

    void mousePressEvent(QMouseEvent *event) override
    {
        constexpr int reach = 4; // around the line
        // Back from widget pixels to sample coordinates, the reverse of the scaling in paintEvent.
        const QPoint point = (event->position() / GetScale()).toPoint();
        FrameSide hit = nullptr;
        for (const SampleSide &sample : SampleSides) {
            // Measured across the line alone, so a click beyond its ends counts too. At (60, 20)
            // Top is 2 away and is hit, while Left is 41 away.
            const int distance =
                sample.from.x() == sample.to.x() ? point.x() - sample.from.x() : point.y() - sample.from.y();
            if (std::abs(distance) <= reach)
                hit = sample.side;
        }
        if (hit)
            OnClick(hit);
    }

private:
    double GetScale() const { return double(width()) / SampleSize.width(); }

    const TPrintFrame &m_frame;
};

QIcon NewStyleIcon(quint8 style)
{
    constexpr int penWidth = 5;
    TPrintFrame frame;
    frame.SetFrameStyle(style);
    frame.Bottom.Visible = style != TPrintFrame::NoFrame;
    // Set after SetFrameStyle so that these widths hold: a full frame is drawn with the one of
    // Left, a single bottom line with its own.
    frame.Left.Width = frame.Bottom.Width = penWidth;
    constexpr int sharpness = 2; // for screens with more pixels
    QPixmap picture(SampleSize * sharpness);
    QPainter painter(&picture);
    painter.scale(sharpness, sharpness);
    DrawSampleText(painter);
    DrawSampleFrame(painter, frame);
    // The painter has to let go of the pixmap before the icon takes it.
    painter.end();
    QIcon icon(picture);
    // Without a picture for this state Qt would tint the normal one in the selected row.
    icon.addPixmap(picture, QIcon::Selected); // as it is
    return icon;
}

class TFormRahmenDlg : public PropertyDialog<TPrintPropertyFrame>
{
public:
    explicit TFormRahmenDlg(TPrintPropertyFrame &property)
        : PropertyDialog(property, u"FormRahmenDlg"_s, u"!!Rahmen definieren ..."_s),
          m_styles(Named(u"List"_s, new QListWidget)), m_penWidth(Named(u"PenWidthCombo"_s, new TPenWidthCombo)),
          m_preview(Named(u"pbPreview"_s, new FramePreview(m_copy.Frame)))
    {
        auto *columns = new QHBoxLayout;
        m_layout->addLayout(columns);
        const auto addColumn = [columns](const QString &caption) {
            auto *box = new QGroupBox(caption);
            columns->addWidget(box);
            return new QVBoxLayout(box);
        };
        addColumn(u"!!Einstellung"_s)->addLayout(NewStyleList());
        QVBoxLayout *width = addColumn(u"!!Linienbreite"_s);
        width->addWidget(m_penWidth);
        width->addStretch();
        QVBoxLayout *preview = addColumn(u"!!Vorschau"_s);
        auto *hint = new QLabel(u"!!Diagramm oder Schaltfäche klicken,um Rahmen  hinzuzufügen"_s);
        hint->setWordWrap(true);
        preview->addWidget(m_preview, 0, Qt::AlignHCenter);
        preview->addWidget(hint);
        preview->addStretch();
        PrepareLayout();

        // Controls are filled before their signals are connected, so the handlers are called by
        // hand here: PenWidthChosen inside FillPenWidths, then StyleChosen.
        FillPenWidths();
        // Row and style have the same number, which the order of the captions in NewStyleList must
        // keep.
        m_styles->setCurrentRow(m_copy.Frame.Style);
        StyleChosen();
        connect(m_styles, &QListWidget::currentRowChanged, this, Guarded([this] { StyleChosen(); }));
        connect(m_penWidth, &QComboBox::currentIndexChanged, this, Guarded([this] { PenWidthChosen(); }));
        m_preview->OnClick = [this](FrameSide side) { ToggleSide(side); };
    }

private:
    QLayout *NewStyleList()
    {
        constexpr int pictureSize = 64;
        const int size = ScaleToDpi(pictureSize);
        auto *markers = new QVBoxLayout;
        m_styles->setIconSize({size, size});
        m_styles->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        const QStringList captions = {u"!!Ohne"_s, u"!!Kontur"_s, u"!!Anpassen"_s};
        for (quint8 style = 0; style < captions.size(); ++style) {
            m_styles->addItem(new QListWidgetItem(NewStyleIcon(style), TranslateText(captions[style])));
            auto *marker = Named(u"Pfeil"_s + QString::number(style), new QLabel);
            marker->setPixmap(GetNamedPicture(u"ImgGreenMarker_12"_s).Pixmap(devicePixelRatioF()));
            QSizePolicy policy = marker->sizePolicy();
            // Hidden markers keep their place, so the visible one stays beside its row.
            policy.setRetainSizeWhenHidden(true);
            marker->setSizePolicy(policy);
            markers->addWidget(marker, 1, Qt::AlignVCenter);
            m_markers.push_back(marker);
        }
        // Measured last, since the hints depend on the icon size and the items. The list must be
        // high enough for its rows, as it has no scroll bar.
        const int frame = 2 * m_styles->frameWidth();
        m_styles->setFixedSize(m_styles->sizeHintForColumn(0) + frame,
                               int(captions.size()) * m_styles->sizeHintForRow(0) + frame);
        auto *layout = new QHBoxLayout;
        layout->addLayout(markers);
        layout->addWidget(m_styles);
        return layout;
    }

    // Wider lines than the dialog offers stay what they are.
    void FillPenWidths()
    {
        constexpr int offered = 20;
        // A frame of width 25 gets 25 entries, so the entry at width - 1 exists. Width 0 falls on
        // the first entry, and PenWidthChosen then makes it 1 in the copy.
        for (int width = 1; width <= std::max(offered, m_copy.Frame.PenWidth); ++width)
            m_penWidth->addItem(QString::number(width));
        m_penWidth->setCurrentIndex(std::max(0, m_copy.Frame.PenWidth - 1));
        PenWidthChosen();
    }

    void StyleChosen()
    {
        const int style = m_styles->currentRow();
        for (int i = 0; i < int(m_markers.size()); ++i)
            m_markers[size_t(i)]->setVisible(i == style);
        // Has to come before SetFrameStyle, while the frame still has its former style.
        if (style == TPrintFrame::OwnSides)
            m_copy.Frame.ApplyStyle(); // begins with the sides that were there
        // Without a chosen row currentRow() is -1, which becomes style 0.
        m_copy.Frame.SetFrameStyle(quint8(std::max(0, style)));
        m_preview->update();
    }

    void PenWidthChosen()
    {
        m_copy.Frame.SetPenWidth(m_penWidth->currentIndex() + 1);
        m_preview->update();
    }

    // A side with another width takes the chosen one first.
    void ToggleSide(FrameSide which)
    {
        m_styles->setFocus();
        // If this changes the row, StyleChosen runs at once, so the sides are set up before one of
        // them is toggled.
        m_styles->setCurrentRow(TPrintFrame::OwnSides);
        TPrintFrame::Side &side = m_copy.Frame.*which;
        // With 3 chosen, a visible side of width 1 stays and becomes 3; the next click finds equal
        // widths and hides it. A hidden side appears with 3.
        side.Visible = !side.Visible || side.Width != m_copy.Frame.PenWidth;
        if (side.Visible)
            side.Width = m_copy.Frame.PenWidth;
        m_preview->update();
    }

    QListWidget *const m_styles;
    std::vector<QLabel *> m_markers;
    TPenWidthCombo *const m_penWidth;
    FramePreview *const m_preview;
};
} // namespace

// The dialog class is local to this file, so other code gets at it through this registration.
void RegisterFrameEditor()
{
    RegisterPropertyDialog<TFormRahmenDlg>();
}
