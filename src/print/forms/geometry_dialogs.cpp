/*
 * Offers dialogs for the position, page offsets, alignment, page size, rotation and booklet
 * settings of print objects. Each fills its controls from m_copy, the working copy held by
 * PropertyDialog, and connects them afterwards, because a handler that reads all controls would
 * overwrite values not yet shown. Changes reach the copy either at once in a handler or through
 * TakeControls. Where there is a preview, the handler passes it the new values, and the preview
 * scales them to its own pixels. RegisterGeometryEditors makes the dialogs known.
 */
#include "base/translation.h"
#include "print/forms/print_controls.h"
#include "print/forms/property_dialog.h"
#include "print/forms/property_dialogs.h"
#include "print/forms/property_list.h"
#include "ui/form_helpers.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QFormLayout>
#include <QPainter>
#include <QSpinBox>
#include <QToolButton>

namespace
{
// What an object is placed on, and how far front and back pages move it. Lengths are tenths of a millimetre.
struct PageFrame {
    // An A4 page, 210 by 297 mm, which stands in where no band or page is found.
    QSize size = {2100, 2970};
    QPoint back;
    QPoint front;
};

// Looks for a band first and for a page second. A band has no offsets, so back and front stay at
// zero and the two outlines in the preview coincide. An object in neither gets the default page.
PageFrame FindPageFrame(const TPrintConfigBaseObject &object)
{
    if (const auto *band = object.FindParentOfClass<TPrintBand>()) {
        const QRectF rect = band->GetUsedRect();
        return {.size = {int(rect.width()), int(rect.height())}};
    }
    if (const auto *page = object.FindParentOfClass<TPrintPage>())
        return {{page->GetPrintWidth(), page->GetPrintHeight()}, page->GetPageOffset(true), page->GetPageOffset(false)};
    return {};
}

// The page with the object on it: as on back pages dotted, as on front pages solid.
class PositionPreview : public QWidget
{
public:
    explicit PositionPreview(const PageFrame &page) : m_page(page) {}

    // Takes a copy, so the caller may go on changing its own position.
    void SetPosition(const TPrintPosition &position)
    {
        m_position = position;
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        constexpr int shadowPart = 40;
        QPainter painter(this);
        const QRect page = ToPixels({{}, m_page.size});
        // The shadow is painted first and the page over it, which leaves a strip at the right and
        // bottom: 10 pixels for a widget 400 high.
        painter.fillRect(page.translated(height() / shadowPart, height() / shadowPart), Qt::black);
        painter.fillRect(page, Qt::white);
        DrawMargins(painter, m_page.back, Qt::DotLine);
        DrawMargins(painter, m_page.front, Qt::SolidLine);
        DrawObject(painter);
    }

private:
    // Fits the longer side of the page into nine tenths of the width and centres the page. A4 in a
    // widget of 330 by 330 gets 297 / 2970 = 0.1 pixels per unit, so it is 210 by 297 pixels and
    // starts at (60, 16.5) before rounding. The 1 in max keeps a page without a size from dividing
    // by zero. As the width sets the scale for both directions, the widget should be square.
    QRect ToPixels(const QRectF &rect) const
    {
        constexpr double part = 0.9;
        const double scale = width() * part / std::max({1, m_page.size.width(), m_page.size.height()});
        const QPointF origin((width() - scale * m_page.size.width()) / 2,
                             (height() - scale * m_page.size.height()) / 2);
        return {(origin + rect.topLeft() * scale).toPoint(), (origin + rect.bottomRight() * scale).toPoint()};
    }

    void DrawMargins(QPainter &painter, QPoint margin, Qt::PenStyle style) const
    {
        painter.setPen(QPen(Qt::red, 0, style));
        // Just the corner is of use here, since a default QSizeF is not an empty size but -1 by
        // -1.
        const QPoint corner = ToPixels({margin, QSizeF()}).topLeft();
        const QRect page = ToPixels({{}, m_page.size});
        // An offset of zero would draw a line on the edge of the page, so it is left out.
        if (margin.x() != 0)
            painter.drawLine(corner.x(), page.top(), corner.x(), page.bottom());
        if (margin.y() != 0)
            painter.drawLine(page.left(), corner.y(), page.right(), corner.y());
    }

    // An object aligned to a side spans the page along that side and uses one of its lengths: at
    // the right with width 300 on a page of 2100 it reaches from 1800 to 2100. Page offsets do not
    // move it. Any other alignment leaves the switch and is drawn at its own place below.
    void DrawObject(QPainter &painter) const
    {
        const QSizeF page = m_page.size;
        painter.setPen(QPen(Qt::black, 0));
        switch (m_position.Align) {
        case TPrintPosition::AtTop:
            painter.drawRect(ToPixels({0, 0, page.width(), m_position.Height}));
            return;
        case TPrintPosition::AtBottom:
            painter.drawRect(ToPixels({0, page.height() - m_position.Height, page.width(), m_position.Height}));
            return;
        case TPrintPosition::AtLeft:
            painter.drawRect(ToPixels({0, 0, m_position.Width, page.height()}));
            return;
        case TPrintPosition::AtRight:
            painter.drawRect(ToPixels({page.width() - m_position.Width, 0, m_position.Width, page.height()}));
            return;
        }
        // Drawn twice, moved by the offset of the front page and then by that of the back page, in
        // the line styles of the margins.
        painter.drawRect(ToPixels(m_position.GetRect().translated(m_page.front)));
        painter.setPen(QPen(Qt::black, 0, Qt::DotLine));
        painter.drawRect(ToPixels(m_position.GetRect().translated(m_page.back)));
    }

    const PageFrame m_page;
    TPrintPosition m_position;
};

class TFormPrintPropertyDlgPosition : public PropertyDialog<TPrintPropertyPosition>
{
public:
    // The property must have an owner, because the page frame is looked up from there.
    explicit TFormPrintPropertyDlgPosition(TPrintPropertyPosition &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgPosition"_s, u"!!Feld positionieren..."_s),
          m_placement(Named(u"ComboBoxPos"_s, new QComboBox)),
          m_autoHeight(Named(u"CheckBoxAutoHeight"_s, new QCheckBox(u"!!Automatische Höhe "_s))),
          m_preview(Named(u"PaintBox"_s, new PositionPreview(FindPageFrame(*property.GetOwner()))))
    {
        constexpr int previewSize = 45;
        const int side = TextWidth(*this, previewSize);
        // Square, as PositionPreview::ToPixels takes its scale from the width alone.
        m_preview->setFixedSize(side, side);
        auto *layout = new QHBoxLayout;
        layout->addLayout(NewFields());
        layout->addWidget(m_preview);
        m_layout->addLayout(layout);
        PrepareLayout();

        // Set before the signals are connected: ShowPosition reads all controls into the copy, so
        // an early call would replace the stored placement and automatic height with what the
        // empty controls show.
        m_placement->setCurrentIndex(m_copy.Position.Align);
        // Where automatic height is not allowed the box is unticked and hidden, so TakeControls
        // stores false.
        m_autoHeight->setChecked(m_copy.Position.AutoHeightAllowed && m_copy.Position.AutoHeight);
        m_autoHeight->setVisible(m_copy.Position.AutoHeightAllowed);
        const auto change = Guarded([this] { ShowPosition(); });
        connect(m_placement, &QComboBox::currentIndexChanged, this, change);
        connect(m_autoHeight, &QCheckBox::toggled, this, change);
        for (const Length &length : m_lengths)
            connect(length.edit, &QDoubleSpinBox::valueChanged, this, change);
        ShowPosition();
    }

protected:
    // The counterpart of filling the controls. Disabled edits are read too, so coordinates survive
    // a change of placement and are there again when the user goes back.
    void TakeControls() override
    {
        for (const Length &length : m_lengths)
            m_copy.Position.*length.value = length.edit->GetLength();
        // No entry gives -1, which becomes the first one, the free position.
        m_copy.Position.Align = quint8(std::max(0, m_placement->currentIndex()));
        m_copy.Position.AutoHeight = m_autoHeight->isChecked();
    }

private:
    // Ties an edit to the length it stands for, so that reading and connecting are loops over
    // m_lengths and a new length needs just a call of AddLength.
    struct Length {
        double TPrintPosition::*value;
        PrintLengthEdit *edit;
    };

    QLayout *NewFields()
    {
        auto *fields = new QFormLayout;
        m_x = AddLength(*fields, u"!!X-Koordinate:"_s, u"EditX"_s, &TPrintPosition::X);
        m_y = AddLength(*fields, u"!!Y-Koordinate:"_s, u"EditY"_s, &TPrintPosition::Y);
        m_width = AddLength(*fields, u"!!Breite:"_s, u"EditWidth"_s, &TPrintPosition::Width);
        m_height = AddLength(*fields, u"!!Höhe:"_s, u"EditHeight"_s, &TPrintPosition::Height);
        // The index is stored as Align and set from it, so this order must match the values of
        // TPrintPosition.
        for (const QString &text : {u"!!Normal"_s, u"!!Oben"_s, u"!!Unten"_s, u"!!Links"_s, u"!!Rechts"_s})
            m_placement->addItem(TranslateText(text));
        fields->addRow(u"!!Positionierung:"_s, m_placement);
        fields->addRow(m_autoHeight);
        // Puts caption and edit into a panel of their own, so that ShowPosition can hide both with
        // one call.
        const auto addLimit = [&](const QString &panelName, const QString &caption, const QString &name,
                                  double TPrintPosition::*value) {
            auto *panel = Named(panelName, new QWidget);
            auto *layout = new QFormLayout(panel);
            layout->setContentsMargins({});
            AddLength(*layout, caption, name, value);
            fields->addRow(panel);
            return panel;
        };
        m_maxHeight =
            addLimit(u"PanelMaxHeight"_s, u"!!maximale Höhe:"_s, u"EditHeightMax"_s, &TPrintPosition::MaxHeight);
        m_minHeight =
            addLimit(u"PanelMinHeight"_s, u"!!minimale Höhe:"_s, u"EditHeightMin"_s, &TPrintPosition::MinHeight);
        return fields;
    }

    // Fills the edit and enters it in m_lengths. The constructor connects the edits later, when
    // all of them have their values.
    PrintLengthEdit *AddLength(QFormLayout &layout, const QString &caption, const QString &name,
                               double TPrintPosition::*value)
    {
        auto *edit = Named(name, new PrintLengthEdit(m_property.GetMassSystem(), {.smallest = -10'000}));
        edit->SetLength(m_copy.Position.*value);
        layout.addRow(caption, edit);
        m_lengths.push_back({value, edit});
        return edit;
    }

    // Runs after each change: it first takes the controls into the copy, then works from the copy,
    // so that enabled fields and preview fit the same state.
    void ShowPosition()
    {
        TakeControls();
        const quint8 placement = m_copy.Position.Align;
        const bool isFree = placement == TPrintPosition::Free;
        const bool atSide = placement == TPrintPosition::AtLeft || placement == TPrintPosition::AtRight;
        m_x->setEnabled(isFree);
        m_y->setEnabled(isFree);
        // An object at the left or right takes its height from the page and needs a width; one at
        // the top or bottom is the other way round. A free one needs both.
        m_width->setEnabled(isFree || atSide);
        m_height->setEnabled(!atSide);
        m_autoHeight->setEnabled(isFree || placement == TPrintPosition::AtTop);
        m_maxHeight->setVisible(m_autoHeight->isChecked());
        m_minHeight->setVisible(m_autoHeight->isChecked());
        m_preview->SetPosition(m_copy.Position);
    }

    std::vector<Length> m_lengths;
    PrintLengthEdit *m_x = nullptr;
    PrintLengthEdit *m_y = nullptr;
    PrintLengthEdit *m_width = nullptr;
    PrintLengthEdit *m_height = nullptr;
    QWidget *m_maxHeight = nullptr;
    QWidget *m_minHeight = nullptr;
    QComboBox *const m_placement;
    QCheckBox *const m_autoHeight;
    PositionPreview *const m_preview;
};

// How far the printed area of an A4 page is moved.
class OffsetPreview : public QWidget
{
public:
    void SetOffset(QPointF offset)
    {
        m_offset = offset;
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        // Gives start and end of the visible part along one direction. For a length of 210 pixels
        // and a page of 2100, an offset of 300 gives 30 to 210, and one of -300 gives 0 to 180:
        // the area is cut off where it leaves the page.
        const auto moved = [](double offset, int length, int pageLength) {
            const int pixels = int(offset * length / pageLength);
            return pixels >= 0 ? std::pair(pixels, length) : std::pair(0, length + pixels);
        };
        // The default frame, so the offsets are shown on A4 whatever page they belong to.
        const PageFrame page;
        const auto [left, right] = moved(m_offset.x(), width(), page.size.width());
        const auto [top, bottom] = moved(m_offset.y(), height(), page.size.height());
        QPainter painter(this);
        painter.fillRect(rect(), palette().mid());
        const QRect area(left, top, right - left, bottom - top);
        // A white area inside a black one leaves a border one pixel wide.
        painter.fillRect(area, Qt::black);
        painter.fillRect(area.adjusted(1, 1, -1, -1), Qt::white);
    }

private:
    QPointF m_offset;
};

class TFormPrintPropertyDlgOffset : public PropertyDialog<TPrintPropertyOffset>
{
public:
    explicit TFormPrintPropertyDlgOffset(TPrintPropertyOffset &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgOffset"_s, u"!!Seitenränder definieren..."_s)
    {
        auto *layout = new QHBoxLayout;
        // NewSide gets the lengths by reference, so its edits write straight into the copy and the
        // class needs no TakeControls.
        layout->addWidget(NewSide({u"!!Rand Vorderseite"_s, u"EditLiX"_s, u"EditLiY"_s, u"Panellinks"_s, u"PaintBox"_s},
                                  m_copy.Offset.FrontX, m_copy.Offset.FrontY));
        layout->addWidget(NewSide({u"!!Rand Rückseite"_s, u"EditREX"_s, u"EditREY"_s, u"PanelRechts"_s, u"PaintBox1"_s},
                                  m_copy.Offset.BackX, m_copy.Offset.BackY));
        m_layout->addLayout(layout);
        PrepareLayout();
    }

private:
    struct SideTexts {
        QString caption;
        QString nameX;
        QString nameY;
        QString panel;
        QString preview;
    };

    // Builds the half of the dialog for one side of the sheet. The handlers keep references to x
    // and y beyond this call, so these must be members that live as long as the dialog, as those
    // of m_copy do.
    QWidget *NewSide(const SideTexts &texts, double &x, double &y)
    {
        constexpr int previewWidth = 26;
        auto *preview = Named(texts.preview, new OffsetPreview);
        const int width = TextWidth(*this, previewWidth);
        // Multiplies before it divides, because 2970 / 2100 in whole numbers would be 1. A width
        // of 210 gives a height of 297.
        preview->setFixedSize(width, width * PageFrame().size.height() / PageFrame().size.width());
        // Copied into each handler, as this local is gone when they run. It reads both lengths, so
        // a change of one redraws with the current value of the other.
        const auto show = [preview, &x, &y] { preview->SetOffset({x, y}); };
        show();

        auto *fields = new QFormLayout;
        const auto add = [&](const QString &caption, const QString &name, double &length) {
            auto *edit =
                Named(name, new PrintLengthEdit(m_property.GetMassSystem(), {.smallest = -100, .largest = 100}));
            // Comes before the connection, so setting the stored length does not write it back in
            // the unit of the edit.
            edit->SetLength(length);
            connect(edit, &QDoubleSpinBox::valueChanged, this, [edit, &length, show] {
                length = edit->GetLength();
                show();
            });
            fields->addRow(caption, edit);
        };
        add(u"!!Koordinate X"_s, texts.nameX, x);
        add(u"!!Koordinate Y"_s, texts.nameY, y);

        auto *panel = Named(texts.panel, new QWidget);
        (new QVBoxLayout(panel))->addWidget(preview, 0, Qt::AlignCenter);
        auto *box = new QGroupBox(texts.caption);
        auto *layout = new QVBoxLayout(box);
        layout->addLayout(fields);
        layout->addWidget(panel);
        return box;
    }
};

class TFormPrintPropertyDlgPageSize : public PropertyDialog<TPrintPropertyPageSize>
{
public:
    explicit TFormPrintPropertyDlgPageSize(TPrintPropertyPageSize &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgPageSize"_s, u"!!Seitengröße"_s),
          m_type(Named(u"ComboTyp"_s, new QComboBox)),
          m_width(Named(u"EditWidth"_s, new PrintLengthEdit(property.GetMassSystem(), {}))),
          m_height(Named(u"EditHeight"_s, new PrintLengthEdit(property.GetMassSystem(), {})))
    {
        // The index is used as the page type, so the names must stand in the order of the types.
        for (const QString &name : PrintPageSizeNames)
            m_type->addItem(TranslateText(name));
        auto *fields = new QFormLayout;
        fields->addRow(u"!!Typ:"_s, m_type);
        fields->addRow(u"!!Breite:"_s, m_width);
        fields->addRow(u"!!Höhe:"_s, m_height);
        m_layout->addLayout(fields);
        PrepareLayout();
        m_type->setCurrentIndex(m_copy.PageSize.GetPageType());
        // Loads the edits from the copy for the first time. It must come before TakeControls can
        // run, which would otherwise store the lengths of the empty edits.
        ShowSize();
        // Takes the new type into the copy, then shows the size that the copy has with it.
        connect(m_type, &QComboBox::currentIndexChanged, this, Guarded([this] {
                    TakeControls();
                    ShowSize();
                }));
    }

protected:
    // Lengths are rounded to whole units. The type is set after them so that it has the last word
    // over lengths that still come from the type before.
    void TakeControls() override
    {
        m_copy.PageSize.SetHeight(double(RoundCommercial(m_height->GetLength())));
        m_copy.PageSize.SetWidth(double(RoundCommercial(m_width->GetLength())));
        m_copy.PageSize.SetPageType(quint8(std::max(0, m_type->currentIndex())));
    }

private:
    // The lengths can be edited for the custom type alone, so a size that belongs to a type is not
    // changed under its name.
    void ShowSize()
    {
        m_width->SetLength(m_copy.PageSize.GetWidth());
        m_height->SetLength(m_copy.PageSize.GetHeight());
        // Every other type has its own size.
        m_width->setEnabled(m_type->currentIndex() == TPageSizeValue::Custom);
        m_height->setEnabled(m_width->isEnabled());
    }

    QComboBox *const m_type;
    PrintLengthEdit *const m_width;
    PrintLengthEdit *const m_height;
};

// By how many degrees a label is turned to show a text of that rotation.
int ToLabelAngle(int rotation)
{
    constexpr int rightAngle = 90;
    // Label and print count in opposite directions: rotation 1 becomes 270 degrees and 3 becomes
    // 90. Rotation 0 gives 360, a full turn.
    return (4 - rotation) * rightAngle;
}

TCVLabel *NewSampleLabel(const QString &name, const QString &text)
{
    auto *label = Named(name, new TCVLabel(text));
    QFont font = label->font();
    font.setBold(true);
    label->setFont(font);
    return label;
}

class TFormPrintPropertyDlgFlagOption : public PropertyDialog<TPrintPropertyFlagOption>
{
public:
    explicit TFormPrintPropertyDlgFlagOption(TPrintPropertyFlagOption &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgFlagOption"_s, u"!!Optionen..."_s),
          m_rotation(Named(u"Rg_Rotate"_s, new TRadioGroup(u"!!Drehung"_s))),
          m_sample(NewSampleLabel(u"Lb_Bsp"_s, u"!!Beispiel"_s))
    {
        constexpr int sampleSize = 20;
        m_rotation->SetItems(PrintRotationNames);
        m_sample->setFixedSize(TextWidth(*this, sampleSize), TextWidth(*this, sampleSize));
        m_sample->setAlignment(Qt::AlignCenter);
        m_sample->SetVerticalAlignment(vaCenter);
        auto *layout = new QHBoxLayout;
        layout->addWidget(m_rotation, 1);
        layout->addWidget(m_sample);
        m_layout->addLayout(layout);
        PrepareLayout();
        m_rotation->SetItemIndex(m_copy.Value);
        // Set after the stored choice is shown. The first sample is drawn by the direct call
        // below.
        m_rotation->OnClick = [this] { ShowRotation(); };
        ShowRotation();
    }

private:
    void ShowRotation()
    {
        // With nothing chosen the index is -1, which would turn into 255 as a quint8, so the
        // stored rotation stays.
        if (m_rotation->GetItemIndex() >= 0)
            m_copy.Value = quint8(m_rotation->GetItemIndex());
        m_sample->SetAngle(ToLabelAngle(m_copy.Value));
    }

    TRadioGroup *const m_rotation;
    TCVLabel *const m_sample;
};

class TFormPrintPropertyDlgBroschuerendruck : public PropertyDialog<TPrintPropertyBroschuerendruck>
{
public:
    explicit TFormPrintPropertyDlgBroschuerendruck(TPrintPropertyBroschuerendruck &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgBroschuerendruck"_s, u"!!Broschürendruck..."_s),
          m_active(Named(u"cb_Active"_s, new QCheckBox(u"!!Diese Seite ist die Füllseite für den Broschürendruck"_s))),
          m_followers(Named(u"ed_FolgeSeiten"_s, new QSpinBox))
    {
        auto *fields = new QFormLayout;
        fields->addRow(m_active);
        fields->addRow(u"!!Folgeseiten kommen noch"_s, m_followers);
        m_layout->addLayout(fields);
        PrepareLayout();
        m_active->setChecked(m_copy.Value.Active);
        // A spin box ends at 99 by default and would cut a stored 150 down to that. The limit has
        // to be raised before the value is set.
        m_followers->setMaximum(std::max(m_followers->maximum(), m_copy.Value.PagesFollows));
        m_followers->setValue(m_copy.Value.PagesFollows);
    }

protected:
    // No handler follows these two controls, so their values get into the copy here and nowhere
    // else.
    void TakeControls() override
    {
        m_copy.Value = {.Active = m_active->isChecked(), .PagesFollows = m_followers->value()};
    }

private:
    QCheckBox *const m_active;
    QSpinBox *const m_followers;
};

// A cell to scale, with a text in it between its margins.
class AlignPreview : public QWidget
{
public:
    AlignPreview()
        : m_inner(Named(u"Pan_in"_s, new QWidget(this))), m_sample(NewSampleLabel(u"Lb_BSP"_s, u"!!Beispieltext"_s))
    {
        // The label lies inside the inner widget, so it moves with the margins and is clipped by
        // them.
        m_sample->setParent(m_inner);
        QPalette paper = palette();
        // paintEvent fills the cell with white whatever the colour scheme, so a light text colour
        // could not be read on it.
        paper.setColor(QPalette::WindowText, Qt::black);
        m_sample->setPalette(paper);
    }

    void SetAngle(int degrees) { m_sample->SetAngle(degrees); }

    // A cell without a size is as large as this widget, a pixel for each unit.
    void SetValue(const TPrintPropertyAlign &align, QSizeF cell)
    {
        // The two directions are scaled apart, so the cell fills the widget even if its
        // proportions differ.
        const double scaleX = cell.width() > 0 ? width() / cell.width() : 1;
        const double scaleY = cell.height() > 0 ? height() / cell.height() : 1;
        // For a cell 1000 wide in a widget of 500 the scale is 0.5: margins of 100 at the left and
        // 200 at the right put the inner part from 50 to 400.
        const QPoint topLeft(int(scaleX * align.Margins.left()), int(scaleY * align.Margins.top()));
        const int right = width() - int(scaleX * align.Margins.right());
        const int bottom = height() - int(scaleY * align.Margins.bottom());
        // Margins that together exceed the cell would give a negative size, so it ends at zero.
        m_inner->setGeometry({topLeft, QSize(std::max(0, right - topLeft.x()), std::max(0, bottom - topLeft.y()))});
        // No layout ties the label to the inner widget, so it has to be resized along with it.
        m_sample->resize(m_inner->size());
        // Indexed by the numbers the property gives for each direction, which must lie between 0
        // and 2. Here the centre comes last, while in the grid of buttons it is in the middle.
        constexpr Qt::Alignment horizontal[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter};
        constexpr TVerticalAlignment vertical[] = {vaTop, vaBottom, vaCenter};
        m_sample->setAlignment(horizontal[align.GetHorizontalAlign()]);
        m_sample->SetVerticalAlignment(vertical[align.GetVerticalAlign()]);
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        constexpr double halfLine = 0.5;
        painter.fillRect(rect(), Qt::white);
        painter.setPen(QPen(Qt::black, 0, Qt::DashDotDotLine));
        // Half a pixel inwards the line runs through the middle of the outermost pixels. An inner
        // part from 10 to 60 is outlined at 10.5 and 59.5.
        painter.drawRect(QRectF(m_inner->geometry()).adjusted(halfLine, halfLine, -halfLine, -halfLine));
    }

private:
    QWidget *const m_inner;
    TCVLabel *const m_sample;
};

class TPropertyDlgAlign : public PropertyDialog<TPrintPropertyAlign>
{
public:
    explicit TPropertyDlgAlign(TPrintPropertyAlign &property)
        : PropertyDialog(property, u"PropertyDlgAlign"_s, u"!!Ausrichtung definieren ..."_s),
          m_cell(FindCellSize(*property.GetOwner())), m_placement(new QButtonGroup(this)),
          m_preview(Named(u"PanelCell"_s, new AlignPreview))
    {
        constexpr QSize previewSize(50, 25);
        // The size must be fixed before ShowSample, as the preview works out its scale from it.
        m_preview->setFixedSize(TextWidth(*this, previewSize.width()), TextWidth(*this, previewSize.height()));
        auto *settings = new QHBoxLayout;
        settings->addWidget(NewButtons(), 0, Qt::AlignTop);
        settings->addLayout(NewMargins());
        auto *box = new QGroupBox(u"!!Ausrichtung"_s);
        auto *layout = new QVBoxLayout(box);
        layout->addLayout(settings);
        layout->addWidget(m_preview, 0, Qt::AlignCenter);
        m_layout->addWidget(box);
        PrepareLayout();

        // The sample is turned like the text of the object, if that has a rotation. It is read
        // once, since this dialog does not change it.
        if (const auto *option =
                dynamic_cast<TPrintPropertyFlagOption *>(property.GetOwner()->FindProperty(u"Option"_s)))
            m_preview->SetAngle(ToLabelAngle(option->Value));
        ShowSample();
    }

private:
    // An object without a position gives a size of zero. AlignPreview then counts a pixel per
    // unit, and NewMargins uses a fixed upper limit.
    static QSizeF FindCellSize(const TPrintConfigBaseObject &object)
    {
        const auto *position = dynamic_cast<TPrintPropertyPosition *>(object.FindProperty(u"Pos"_s));
        return position ? position->Position.GetRect().size() : QSizeF(0, 0);
    }

    QWidget *NewButtons()
    {
        struct Button {
            QString name;
            QString hint;
            QString arrow;
        };
        // The place in this table is the stored alignment, row by row from the top left, so the
        // order must not change. Code 5 is row 5 / 3 = 1 and column 5 % 3 = 2, the right button of
        // the middle row.
        const Button buttons[] = {{u"SB_TopLeft"_s, u"!!Links/Oben"_s, u"↖"_s},
                                  {u"Sb_TopCenter"_s, u"!!Zentriert/Oben"_s, u"↑"_s},
                                  {u"SB_TopRight"_s, u"!!Rechts/Oben"_s, u"↗"_s},
                                  {u"SB_CenterLeft"_s, u"!!Links/Zentriert"_s, u"←"_s},
                                  {u"SB_CenterCenter"_s, u"!!Zentriert/Zentriert"_s, u"•"_s},
                                  {u"SB_CenterRight"_s, u"!!Rechts/Zentriert"_s, u"→"_s},
                                  {u"SB_BottomLeft"_s, u"!!Links/Unten"_s, u"↙"_s},
                                  {u"sb_BottomCenter"_s, u"!!Zentriert/Unten"_s, u"↓"_s},
                                  {u"Sb_BottomRight"_s, u"!!Rechts/Unten"_s, u"↘"_s}};
        constexpr int columns = 3;
        auto *panel = Named(u"PanelButtons"_s, new QWidget);
        auto *layout = new QGridLayout(panel);
        layout->setContentsMargins({});
        for (int code = 0; code < int(std::size(buttons)); ++code) {
            auto *button = Named(buttons[code].name, new QToolButton);
            button->setText(buttons[code].arrow);
            button->setToolTip(buttons[code].hint);
            button->setCheckable(true);
            button->setAutoRaise(true);
            button->setFocusPolicy(Qt::StrongFocus);
            button->setChecked(code == m_copy.Alignment);
            m_placement->addButton(button, code);
            layout->addWidget(button, code / columns, code % columns);
        }
        // idClicked comes from clicks and not from setChecked, so marking the stored button does
        // not call ShowSample.
        connect(m_placement, &QButtonGroup::idClicked, this, Guarded([this] { ShowSample(); }));
        return panel;
    }

    QLayout *NewMargins()
    {
        auto *layout = new QFormLayout;
        const auto add = [&](const QString &caption, const QString &name, double cellLength) {
            constexpr double largestWithoutCell = 100;
            const quint8 massSystem = m_property.GetMassSystem();
            // The cell is measured in stored units but the edit is limited in the unit it shows.
            // One margin can be as large as the cell itself; without a cell it ends at 100 stored
            // units.
            const double largest = ToDisplayUnit(massSystem, cellLength > 0 ? cellLength : largestWithoutCell);
            auto *edit = Named(name, new PrintLengthEdit(massSystem, {.largest = largest, .largeStep = 1}));
            layout->addRow(caption, edit);
            return edit;
        };
        m_left = add(u"!!Links"_s, u"EditLeft"_s, m_cell.width());
        m_top = add(u"!!Oben"_s, u"EditTop"_s, m_cell.height());
        m_right = add(u"!!Rechts"_s, u"EditRight"_s, m_cell.width());
        m_bottom = add(u"!!Unten"_s, u"EditBottom"_s, m_cell.height());
        // The four edits are filled before the first is connected: ShowSample reads them together
        // and would store zero for the margins that were still to come.
        m_left->SetLength(m_copy.Margins.left());
        m_top->SetLength(m_copy.Margins.top());
        m_right->SetLength(m_copy.Margins.right());
        m_bottom->SetLength(m_copy.Margins.bottom());
        for (PrintLengthEdit *edit : {m_left, m_top, m_right, m_bottom})
            connect(edit, &QDoubleSpinBox::valueChanged, this, Guarded([this] { ShowSample(); }));
        return layout;
    }

    void ShowSample()
    {
        // With no button checked checkedId() is -1, which becomes the top left.
        m_copy.Alignment = quint8(std::max(0, m_placement->checkedId()));
        // Margins are given in the order left, top, right, bottom.
        m_copy.Margins = {m_left->GetLength(), m_top->GetLength(), m_right->GetLength(), m_bottom->GetLength()};
        m_preview->SetValue(m_copy, m_cell);
    }

    // Read once from the object. It limits the margins and gives the preview its scale.
    const QSizeF m_cell;
    QButtonGroup *const m_placement;
    PrintLengthEdit *m_left = nullptr;
    PrintLengthEdit *m_top = nullptr;
    PrintLengthEdit *m_right = nullptr;
    PrintLengthEdit *m_bottom = nullptr;
    AlignPreview *const m_preview;
};
} // namespace

// The classes are local to this file, so a new dialog here needs its own line to be reachable.
void RegisterGeometryEditors()
{
    RegisterPropertyDialog<TFormPrintPropertyDlgPosition>();
    RegisterPropertyDialog<TFormPrintPropertyDlgOffset>();
    RegisterPropertyDialog<TPropertyDlgAlign>();
    RegisterPropertyDialog<TFormPrintPropertyDlgPageSize>();
    RegisterPropertyDialog<TFormPrintPropertyDlgFlagOption>();
    RegisterPropertyDialog<TFormPrintPropertyDlgBroschuerendruck>();
}
