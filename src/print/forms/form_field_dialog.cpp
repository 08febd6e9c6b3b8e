/*
 * Lets the user set the size, number and border lines of a form field's boxes on a working copy,
 * m_style, which goes back into the caller's style on OK. The width, count and line controls
 * change the copy and then call ShowPreview, which hands it to a sample text object that the
 * preview widget paints. SetBoxCount keeps the list of boxes in step with their number, and
 * ShowLines shows the widths of the boxes chosen there. The style needs at least one box, because
 * the first and the last are read without a check.
 */
#include "print/forms/form_field_dialog.h"

#include "base/translation.h"
#include "print/forms/print_controls.h"
#include "print/forms/property_list.h"
#include "print/text_object.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QPainter>
#include <QScrollArea>
#include <QSpinBox>

// Shows the field as it is printed, with a number in each box.
class TFormFormularFieldDlg::Preview : public QWidget
{
public:
    explicit Preview(const TPrintDataTextFormularObject &field) : m_field(field)
    {
        // Both directions use the same ratio of pixels to length, so the boxes keep their
        // proportions.
        constexpr int pixels = 500;
        constexpr double length = 1000;
        m_painter.SetClientSize(pixels, pixels);
        m_painter.SetPageSize(length, length);
    }

    // Strings the numbers together, "123" for 3 boxes, and takes the size of the widget from the
    // field. The field must therefore have its new size before this is called.
    void ShowNumbers(int count)
    {
        constexpr int margin = 10;
        m_text.clear();
        for (int i = 1; i <= count; ++i)
            m_text += QString::number(i);
        const QRectF rect = m_field.GetDesignRect();
        resize(m_painter.ToPixelX(rect.width()) + margin, m_painter.ToPixelY(rect.height()) + margin);
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        // Lent for this one paint event: the painter lives on the stack, so the pointer is cleared
        // before it goes.
        m_painter.Canvas = &painter;
        painter.fillRect(rect(), Qt::white);
        m_field.PaintPreview(m_painter, m_text);
        m_field.PaintFrameInEditor(m_painter);
        m_painter.Canvas = nullptr;
    }

private:
    // Not owned and read at each paint, so the field has to outlive this widget.
    const TPrintDataTextFormularObject &m_field;
    TPrintPainter m_painter;
    QString m_text;
};

TFormFormularFieldDlg::TFormFormularFieldDlg(QObject *owner, TPrintPropertyFormularFieldStyle &style)
    : TVakForm(owner), m_edited(style), m_count(new QSpinBox), m_boxes(new QComboBox),
      m_sample(MakePrintObject<TPrintDataTextFormularObject>()), m_preview(new Preview(*m_sample))
{
    setObjectName(u"FormFormularFieldDlg"_s);
    setWindowTitle(u"!!Formularfeld definieren ..."_s);
    m_style.Assign(style);
    // With an owner the sample takes over that object's properties, and ShowPreview leaves its
    // size alone. Without one ShowPreview works the size out.
    if (style.GetOwner())
        m_sample->AssignProperties(*style.GetOwner());

    auto *scrollBox = new QScrollArea;
    scrollBox->setObjectName(u"ScrollBox"_s);
    m_preview->setObjectName(u"pbPreview"_s);
    scrollBox->setWidget(m_preview);
    scrollBox->setMinimumSize(TextWidth(*this, 90), TextWidth(*this, 18));
    auto *previewBox = new QGroupBox(u"!!Vorschau"_s);
    (new QVBoxLayout(previewBox))->addWidget(scrollBox);
    auto *settings = new QHBoxLayout;
    settings->addWidget(NewSizeBox());
    settings->addWidget(NewLinesBox());
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] {
        m_edited.Assign(m_style);
        accept();
    };
    QVBoxLayout *layout = LayOutDialog(this, nullptr, buttons);
    layout->addLayout(settings);
    layout->addWidget(previewBox, 1);
    PrepareLayout();

    m_boxes->addItem(TranslateText(u"!!Alle"_s));
    // Fills the list of boxes and shows lines and preview for the first time. The signals are
    // connected after it, so building the dialog does not start the slots.
    SetBoxCount(int(m_style.Fields.size()));
    connect(m_count, &QSpinBox::valueChanged, this, Guarded(this, &TFormFormularFieldDlg::SetBoxCount));
    connect(m_boxes, &QComboBox::currentIndexChanged, this, Guarded(this, &TFormFormularFieldDlg::ShowLines));
}

TFormFormularFieldDlg::~TFormFormularFieldDlg()
{
    // Qt deletes child widgets in the base class destructor, when m_sample is already gone.
    delete m_preview; // before the sample that it shows
}

QWidget *TFormFormularFieldDlg::NewSizeBox()
{
    constexpr int maxCount = 1000;
    m_count->setObjectName(u"EditCharCount"_s);
    m_count->setRange(1, maxCount);
    m_count->setValue(int(m_style.Fields.size()));
    auto *box = new QGroupBox(u"!!Allgemeines"_s);
    auto *layout = new QFormLayout(box);
    layout->addRow(u"!!Breite:"_s, NewLengthEdit(u"EditWidth"_s, &TPrintPropertyFormularFieldStyle::Width));
    layout->addRow(u"!!Höhe:"_s, NewLengthEdit(u"EditHeight"_s, &TPrintPropertyFormularFieldStyle::Height));
    layout->addRow(u"!!Anzahl Zeichen:"_s, m_count);
    return box;
}

// The pointer to member lets one method serve width and height. The edit gets its value before it
// is connected, so filling it starts no preview.
PrintLengthEdit *TFormFormularFieldDlg::NewLengthEdit(const QString &name,
                                                      double TPrintPropertyFormularFieldStyle::*length)
{
    auto *edit = new PrintLengthEdit(m_edited.GetMassSystem(), {});
    edit->setObjectName(name);
    edit->SetLength(m_style.*length);
    connect(edit, &QDoubleSpinBox::valueChanged, this, Guarded([this, edit, length] {
                m_style.*length = edit->GetLength();
                ShowPreview();
            }));
    return edit;
}

QWidget *TFormFormularFieldDlg::NewLinesBox()
{
    constexpr int maxWidth = 10;
    using Box = TPrintPropertyFormularFieldElement;
    auto *box = new QGroupBox(u"!!Rahmen"_s);
    auto *layout = new QFormLayout(box);
    m_boxes->setObjectName(u"ComboBoxFieldSelect"_s);
    layout->addRow(u"!!Einstellung für Zelle:"_s, m_boxes);
    const auto add = [&](const QString &name, const QString &caption, int Box::*width) {
        auto *combo = new TPenWidthCombo;
        combo->setObjectName(name);
        // The entry for no line comes first, so that an entry's index is the width itself: index 3
        // is a width of 3.
        combo->addItem(TranslateText(u"!!Keine Linie"_s));
        for (int i = 1; i <= maxWidth; ++i)
            combo->addItem(QString::number(i));
        layout->addRow(caption, combo);
        m_sides.push_back({width, combo});
        // Comes from a choice of the user and not from setCurrentIndex, so ShowLines can fill the
        // lists without writing widths back into the boxes.
        connect(combo, &QComboBox::activated, this, Guarded([this, width](int index) {
                    for (Box &selected : GetSelectedBoxes())
                        selected.*width = index;
                    ShowPreview();
                }));
    };
    add(u"PenWidthComboLeft"_s, u"!!Linie links"_s, &Box::LineLeft);
    add(u"PenWidthComboRight"_s, u"!!Linie rechts"_s, &Box::LineRight);
    add(u"PenWidthComboTop"_s, u"!!Linie oben"_s, &Box::LineTop);
    add(u"PenWidthComboBottom"_s, u"!!Linie unten"_s, &Box::LineBottom);
    return box;
}

// Entry 0 means all boxes, and so does no entry (-1); entry 3 gives a span of one box, Fields[2].
// The span points into m_style.Fields and must not be kept across a resize.
std::span<TPrintPropertyFormularFieldElement> TFormFormularFieldDlg::GetSelectedBoxes()
{
    const std::span boxes(m_style.Fields);
    const int selected = m_boxes->currentIndex();
    return selected <= 0 ? boxes : boxes.subspan(size_t(selected - 1), 1);
}

// New boxes are like the last one.
void TFormFormularFieldDlg::SetBoxCount(int count)
{
    const TPrintPropertyFormularFieldElement last = m_style.Fields.back();
    m_style.Fields.resize(size_t(count), last);
    // The list would otherwise report changes halfway. ShowLines runs once below, when list and
    // boxes agree again.
    const QSignalBlocker blocker(m_boxes);
    // If box 8 was chosen and 5 are left, the choice goes back to all boxes before entry 8 is
    // removed.
    if (m_boxes->currentIndex() > count)
        m_boxes->setCurrentIndex(0);
    while (m_boxes->count() > count + 1)
        m_boxes->removeItem(m_boxes->count() - 1);
    // With just the entry for all boxes there, count() is 1 and the new entry is called 1, so
    // index and box number stay equal.
    while (m_boxes->count() < count + 1)
        m_boxes->addItem(QString::number(m_boxes->count()));
    ShowLines();
    ShowPreview();
}

// Boxes that differ show no width.
void TFormFormularFieldDlg::ShowLines()
{
    const auto boxes = GetSelectedBoxes();
    for (const Side &side : m_sides) {
        const int width = boxes.front().*side.width;
        const bool agree = std::ranges::all_of(boxes, [&](const auto &box) { return box.*side.width == width; });
        // Index -1 leaves the list blank, also for a width without an entry: 12 is not among 0 to
        // 10, yet it stays in the boxes until the user picks another.
        side.combo->setCurrentIndex(agree && width < side.combo->count() ? width : -1);
    }
}

void TFormFormularFieldDlg::ShowPreview()
{
    TPrintPosition &position = m_sample->Pos->Position;
    if (!m_edited.GetOwner()) {
        // 10 boxes of width 5 make a field 50 wide.
        position.Width = m_style.Width * double(m_style.Fields.size());
        position.Height = m_style.Height;
    }
    position.X = position.Y = 0;
    // The options go first, as ShowNumbers measures the sample.
    m_sample->FormularFieldOptions->Assign(m_style);
    m_preview->ShowNumbers(int(m_style.Fields.size()));
}

#include "moc_form_field_dialog.cpp"
