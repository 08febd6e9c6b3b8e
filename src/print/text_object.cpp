/*
 * Prints text boxes in a print layout, shows them in the layout editor, and carries a data text
 * that is too high for its page over to the next one. Printing goes from PrintObject through the
 * placement of the box to RenderText, which draws frame, text and fill characters. Field values
 * come in stages: PrepareForRecord fills those that do not depend on an image, RenderObject the
 * ones that do, and page numbers are set by an object that runs after printing. Texts share
 * counters in the data object, by which they tell whether another one took room since the last
 * page. Form fields use the same path but put one character into each box.
 */
#include "print/text_object.h"

#include "base/translation.h"
#include "db/field_types.h"
#include "db/plugin_hooks.h"
#include "print/page_engine.h"

namespace
{
// Used for both directions: vertically, toLeft stands for the top and toRight for the bottom, as
// the offsets in GetBoxes show.
enum : quint8 { toLeft = 0, toRight = 1, centred = 2 };

// Engine and canvas take whole units. Callers round each edge and not the width, so that two boxes
// with a common edge still meet after rounding.
int Whole(double length)
{
    return int(RoundCommercial(length));
}

// Swaps 0 and 1. The centre has to be left out, because 1 - 2 would wrap round to 255 in a quint8.
quint8 Mirrored(quint8 place)
{
    return place == centred ? place : 1 - place;
}

// Of each line, so that a turned text lies in its box as an upright one.
quint8 LineAlignment(const TPrintPropertyAlign &align, quint8 quarterTurns)
{
    // A quarter turn makes the vertical place of the box decide where a line begins. With one turn
    // a text at the top (0) gets lines aligned to the left (0), with three turns the same text
    // gets them aligned to the right (1).
    const quint8 horizontal = align.GetHorizontalAlign();
    const quint8 vertical = align.GetVerticalAlign();
    switch (quarterTurns) {
    case 1:
        return vertical;
    case 2:
        return Mirrored(horizontal);
    case 3:
        return Mirrored(vertical);
    }
    return horizontal;
}

// Draws in tenths of a millimetre on the layout of an editor.
class LayoutCanvas
{
public:
    explicit LayoutCanvas(const TPrintPainter &painter) : m_painter(*painter.Canvas)
    {
        // Scale gives whole pixels, so a long length is scaled to keep the fraction. If 100'000
        // units become 50'000 pixels, one unit is 0.5 pixels, and with 254 tenths of a millimetre
        // to the inch that makes 127 dpi. The lower bound keeps the resolution above zero.
        constexpr double longLength = 100'000;
        constexpr double unitsPerInch = 254;
        const double dpi = std::max(painter.Scale(longLength) / longLength, 0.001) * unitsPerInch;
        // The destructor restores the painter, so the shifted origin lasts only as long as this
        // object. Whoever paints in pixels afterwards finds the old coordinates.
        m_painter.save();
        m_painter.translate(painter.GetOffsetX(), painter.GetOffsetY());
        m_canvas.emplace(m_painter, m_pictures, dpi, dpi);
        m_canvas->SetPreview(true);
    }
    ~LayoutCanvas() { m_painter.restore(); }
    PrintCanvas *operator->() { return &*m_canvas; }

private:
    QPainter &m_painter;
    // Declared before the canvas that is built with them, and therefore destroyed after it.
    PrintPictures m_pictures;
    std::optional<PrintCanvas> m_canvas;
};

// Expects the box in tenths of a millimetre. Pen and filling get the same colour.
void FillBox(LayoutCanvas &canvas, const QRectF &box, int penWidth, QRgb color)
{
    canvas->Box({Whole(box.left()), Whole(box.top())}, {Whole(box.right()), Whole(box.bottom())}, penWidth, color,
                color);
}

// Prints a text with the numbers of the pages.
class TAfterPrintDataTextObjectObject : public TAfterPrintObject
{
public:
    TAfterPrintDataTextObjectObject(int page, TPrintDataTextObject &object)
        : TAfterPrintObject(page), m_object(object), m_rect(object.GetPageClippedPosition())
    {
        // A copy, because the object's own fields take other values with the next record, long
        // before Execute runs. Rectangle and page are kept from the same moment.
        m_text.Assign(*object.Text);
        m_text.SetOwner(&object);
    }

    // The engine has to be on the stored page before anything is drawn, and the page numbers have
    // to be in the copied fields before GetText joins them. Font, frame and alignment still come
    // from the object, which must therefore live until then.
    void Execute(TPrintConfigBaseObject &, TCVVPEngine &engine) override
    {
        TPrintDataObjectBase &data = *m_object.GetDataObject();
        data.SelectEnginePage(Page, engine);
        data.FillPageNumberFields(m_text.Fields.GetFields(), Page);
        m_object.RenderText(m_text.GetText(data.GetLanguages(), data.GetViewerLanguage()), m_rect, false, true);
    }

private:
    TPrintDataTextObject &m_object;
    TPrintPropertyTextData m_text; // with the values of the page's record
    const QRectF m_rect;
};
} // namespace

void TPrintTextObject::CreateProperties()
{
    TPrintPageObject::CreateProperties();
    Font = &AddProperty<TPrintPropertyFont>(u"Font"_s, u"!!Schriftart"_s);
    Frame = &AddProperty<TPrintPropertyFrame>(u"Frame"_s, u"!!Rahmen"_s);
    Placement = &AddProperty<TPrintPropertyDimension>(u"Placement"_s, u"!!Laufweite"_s);
    Option = &AddProperty<TPrintPropertyFlagOption>(u"Option"_s, u"!!Drehung"_s);
    BackColor = &AddProperty<TPrintPropertyColor>(u"BackColor"_s, u"!!Hintergrundfarbe"_s);
    FillChar = &AddProperty<TPrintPropertyFillChar>(u"FillChar"_s, u"!!Füllzeichen"_s);
    WordWrap = &AddProperty<TPrintPropertyBool>(u"WordWrap"_s, u"!!automatischer Zeilenumbruch"_s);
    // Value and default are set together, so that a new object does not count as changed from its
    // default.
    WordWrap->Value = WordWrap->DefaultValue = true;
}

// A suppressed object also returns true: it is finished, not waiting for another page. The text is
// drawn between BeginPlacement and EndPlacement, since its rectangle comes from the current
// placement.
bool TPrintTextObject::PrintObject()
{
    if (!ShouldPrint())
        return true;
    BeginPlacement();
    RenderText(GetText(), GetPageClippedPosition(), false, true);
    TPrintPageObject::PrintObject();
    EndPlacement();
    return true;
}

// MakePrintText describes the same font for measuring and for the editor. A change to one of the
// two has to be made in the other, or texts are printed in another size than they were measured
// in.
void TPrintTextObject::SetEngineFont(TCVVPEngine &engine) const
{
    const TCVPrintFont &font = Font->PrintFont;
    engine.FontName = font.GetFamily();
    engine.FontSize = font.Size - m_smallerBy;
    engine.TextColor = font.Color;
    engine.FontBold = font.Style & TCVPrintFont::Bold;
    engine.FontItalic = font.Style & TCVPrintFont::Italic;
    engine.FontUnderline = font.Style & TCVPrintFont::Underline;
    engine.FontStrikeOut = font.Style & TCVPrintFont::StrikeOut;
    engine.Transparent = true;
    // The letter spacing, in spite of the name; MakePrintText passes the same value as
    // charSpacing.
    engine.CharSpacing = GetPlacement();
}

// Takes the reduction by FitLine into account, so that measuring again after each step gives a
// smaller width.
PrintText TPrintTextObject::MakePrintText(const QString &text, const QRectF &box) const
{
    const TCVPrintFont &font = Font->PrintFont;
    return {.text = text,
            .box = box,
            .fontName = font.GetFamily(),
            .fontSize = double(font.Size - m_smallerBy),
            .bold = (font.Style & TCVPrintFont::Bold) != 0,
            .italic = (font.Style & TCVPrintFont::Italic) != 0,
            .underline = (font.Style & TCVPrintFont::Underline) != 0,
            .strikeOut = (font.Style & TCVPrintFont::StrikeOut) != 0,
            .color = ToPrintColor(font.Color),
            .alignment = LineAlignment(*Align, Option->Value),
            .hPlace = Align->GetHorizontalAlign(),
            .vPlace = Align->GetVerticalAlign(),
            .rotation = GetRotation(),
            .charSpacing = double(GetPlacement()),
            .wordWrap = WordWrap->Value,
            .lineSpacing = Font->RowHeight};
}

// Each margin is rounded by itself, as the edges are when they are drawn. Margins larger than the
// box give a rectangle of negative size; nothing here limits them.
QRectF TPrintTextObject::GetInnerRect(const QRectF &rect) const
{
    const QMarginsF &margins = Align->Margins;
    if (!Align->HasMargins())
        return rect;
    return rect.adjusted(Whole(margins.left()), Whole(margins.top()), -Whole(margins.right()),
                         -Whole(margins.bottom()));
}

void TPrintTextObject::RegisterTextImages(const QString &text) const
{
    // Names of images are only looked for in texts with this character, which spares most texts
    // the parsing.
    if (!text.contains(u'#'))
        return;
    QStringList names;
    ListMixedStringImageNames(text, names);
    TCVVPEngine &engine = *GetEngine();
    for (const QString &name : names) {
        TCVPng png;
        QSize size;
        // Asks the engine first, so that an image used in many texts is fetched and added once. A
        // name without an image is passed over. This has to happen before a text is measured or
        // written, which is why MeasureText and RenderText both call it.
        if (!engine.HasNamedGraphic(name) && GetDataObject()->GetVisObject().GetCodedValueImage(name, png, size))
            engine.AddNamedGraphic(name, png, size.width(), size.height());
    }
}

// With noText only the frame and the background are drawn. They come first, because a background
// drawn later would cover the text.
void TPrintTextObject::RenderText(const QString &text, const QRectF &rect, bool noText, bool withFrame)
{
    TCVVPEngine &engine = *GetEngine();
    const PrintColor &background = GetBackColor().Value;
    if (withFrame)
        DrawFrame(GetFrame(), rect, engine, background.Transparent ? std::nullopt : std::optional(background.Color));
    if (noText)
        return;
    SetEngineFont(engine);
    const QRectF inner = GetInnerRect(rect);
    engine.Rotation = GetRotation();
    engine.TextAlignment = LineAlignment(*Align, Option->Value);
    RegisterTextImages(text);
    if (!text.isEmpty())
        engine.WriteMixedText(Whole(inner.left()), Whole(inner.top()), Whole(inner.right()), Whole(inner.bottom()),
                              text, Align->GetHorizontalAlign(), Align->GetVerticalAlign(), WordWrap->Value,
                              Font->RowHeight);
    // The grid is worked out along the horizontal axis only, so turned texts get no fill
    // characters.
    if (FillChar->Value.Active && Option->Value == 0)
        PrintFillChars(text, inner, rect);
    // The engine is shared, and the rotation would otherwise apply to whatever is printed next.
    engine.Rotation = 0;
}

// They stand on a grid that begins at the edge of the page, so that those of several lines lie below each other.
void TPrintTextObject::PrintFillChars(const QString &text, const QRectF &inner, const QRectF &outer) const
{
    TCVVPEngine &engine = *GetEngine();
    const int step = Whole(FillChar->Value.Spacing);
    const quint8 place = Align->GetHorizontalAlign();
    // A step of zero would divide by zero below and never end the loop. A centred text has no
    // single free side to fill.
    if (step <= 0 || place == centred)
        return;
    const QRectF box(0, 0, Whole(inner.width()), 0);
    const int width = text.isEmpty() ? 0 : engine.MeasureMixedText(MakePrintText(text, box)).width();
    int x = 0;
    double end = 0;
    if (place == toLeft) {
        // Both parts are rounded down to the grid. With a step of 20, a left edge at 105 and a
        // text 130 wide, this gives 120 + 100 = 220. The text ends at 235, and the two steps added
        // below lead to 260. Two steps always exceed what the two roundings took away, so the
        // first character is centred behind the text.
        x = width / step * step + Whole(inner.left()) / step * step;
        if (!text.isEmpty())
            x += 2 * step;
        else if (outer.left() > x)
            x += step;
        end = outer.right();
    } else {
        const int left = Whole(outer.left());
        // The first grid position that is not left of the box: for a step of 20 and an edge at 105
        // it is 100 at first, then 120.
        x = left / step * step;
        if (x < left)
            x += step;
        // Stops half a step before the text, as each character is centred on its position and
        // reaches to both sides of it.
        end = inner.right() - width - step / 2;
    }
    engine.TextAlignment = centred;
    // Each character gets a box two steps wide around its grid position, so that characters of
    // different widths keep the same distance between their centres.
    for (; x <= end; x += step)
        engine.WriteText(x - step, Whole(inner.top()), x + step, Whole(inner.bottom()), FillChar->Value.FillText,
                         centred, Align->GetVerticalAlign(), false, 1);
}

// Wraps at the current working width less the side margins, so the width must be settled before
// the height means anything. The margins are added again, which makes the result comparable with
// the size of the whole box.
QSizeF TPrintTextObject::MeasureText(const QString &text) const
{
    const QMarginsF &margins = Align->Margins;
    const double sides = Align->HasMargins() ? margins.left() + margins.right() : 0;
    RegisterTextImages(text);
    const QSize size =
        GetEngine()->MeasureMixedText(MakePrintText(text, QRectF(0, 0, Whole(WorkPosition.Width - sides), 0)));
    return {size.width() + sides, size.height() + margins.top() + margins.bottom()};
}

// A text that wraps gets higher instead of wider and never counts as too wide here.
bool TPrintTextObject::IsTooWide(const QString &text) const
{
    return !WordWrap->Value && GetRotation() == 0 && MeasureText(text).width() > WorkPosition.Width;
}

// Makes the font smaller by one until the line fits, down to two thirds of its size. For size 12
// it tries 12, 11, 10, 9 and 8. If 8 is still too wide it returns false, and the text stays at 8.
// TakeFittingText sets the reduction back for the next text.
bool TPrintTextObject::FitLine(const QString &text)
{
    const int size = Font->PrintFont.Size;
    for (; IsTooWide(text); ++m_smallerBy) {
        if (size - m_smallerBy <= size * 2 / 3)
            return false;
    }
    return true;
}

void TPrintTextObject::PaintPreview(const TPrintPainter &painter, const QString &text) const
{
    PaintTextBox(painter, GetDesignRect().translated(painter.GetPageOrigin()), text);
}

void TPrintTextObject::PaintTextBox(const TPrintPainter &painter, const QRectF &rect, const QString &text) const
{
    LayoutCanvas canvas(painter);
    if (const PrintColor &background = GetBackColor().Value; !background.Transparent)
        FillBox(canvas, rect, 0, ToPrintColor(background.Color));
    // The text keeps its margins, while the background above fills the whole rectangle, as in
    // print.
    canvas->Text(MakePrintText(text, GetInnerRect(rect)), {});
}

void TPrintTextObject::PaintFrameInEditor(const TPrintPainter &painter) const
{
    const TPrintFrame &frame = GetFrame();
    const QRect rect = GetLayoutPixelRect(painter);
    const auto draw = [&](const TPrintFrame::Side &side, int x1, int y1, int x2, int y2) {
        if (frame.Style != TPrintFrame::FullFrame && !side.Visible)
            return;
        // A full frame has one width for all sides, that of the left one, and ignores which sides
        // are visible.
        const int width = frame.Style == TPrintFrame::FullFrame ? frame.Left.Width : side.Width;
        const int thickness = std::max(1, painter.Scale(width));
        const int before = thickness / 2;
        // The line is centred on the edge and longer by its own thickness, which closes the
        // corners. With a thickness of 3, a line from 10 to 50 covers 9 to 52.
        painter.Canvas->fillRect(x1 - before, y1 - before, x2 - x1 + thickness, y2 - y1 + thickness, Qt::black);
    };
    if (frame.Style == TPrintFrame::NoFrame)
        return;
    const int right = rect.x() + rect.width();
    const int bottom = rect.y() + rect.height();
    draw(frame.Top, rect.x(), rect.y(), right, rect.y());
    draw(frame.Right, right, rect.y(), right, bottom);
    draw(frame.Bottom, rect.x(), bottom, right, bottom);
    draw(frame.Left, rect.x(), rect.y(), rect.x(), bottom);
}

void TPrintTextObject::PaintLayout(const TPrintPainter &painter) const
{
    // The caption is escaped because the canvas reads mixed text, where some characters would
    // otherwise act as codes.
    PaintPreview(painter, EscapeMixedStringText(TranslateText(GetTypeCaption())));
    PaintFrameInEditor(painter);
    DrawLayoutFrame(painter);
}

// The result has one bit for each kind, so a kind must be below 8 to fit. Without a configuration
// above the object only the four general kinds are offered.
quint8 GetAllowedTextFields(const TPrintConfigBaseObject &object)
{
    const auto bit = [](PrintFieldKind kind) { return quint8(1 << kind); };
    quint8 kinds = bit(fkDatabaseField) | bit(fkFunction) | bit(fkFixedText) | bit(fkFormatted);
    const auto *config = object.FindParentOfClass<TPrintConfigBase>();
    if (config && config->AllowsControlFileFields())
        kinds |= bit(fkControlFile);
    if (config && config->AllowsPartPropertyFields())
        kinds |= bit(fkPartProperty);
    return kinds;
}

void TPrintDataTextObject::CreateProperties()
{
    TPrintTextObject::CreateProperties();
    Text = &AddProperty<TPrintPropertyTextData>(u"Text"_s, u"!!Text"_s);
    Text->Tables = {u"KATALOG"_s, u"MAT"_s, u"PREISE"_s};
    Pos->Position.AutoHeightAllowed = true;
}

QString TPrintDataTextObject::GetTypeCaption() const
{
    return TranslateText(u"!!Textfeld"_s) + u' ' + Name->Value;
}

// Joins the values the fields hold at the moment. They have to be filled before, see
// PrepareForRecord and RenderObject.
QString TPrintDataTextObject::GetText()
{
    TPrintDataObjectBase &data = *GetDataObject();
    return Text->GetText(data.GetLanguages(), data.GetViewerLanguage());
}

bool TPrintDataTextObject::GetInheritedOption() const
{
    const auto *config = TPrintPropertyObject::FindParentOfClass<TPrintConfigBase>();
    return config && config->GetDataTextOption();
}

quint8 TPrintDataTextObject::GetInheritedSetting(const TPrintProperty &) const
{
    return GetAllowedTextFields(*this);
}

// Such a field can only be filled in RenderObject. Database fields count when they belong to
// IMAGES or when a plugin claims the field and says so; without plugins, or when the name cannot
// be split into table and field, the answer is no.
bool TPrintDataTextObject::IsImageDependentField(const TPrintPropertyTextDataField &field) const
{
    if (field.Kind != fkDatabaseField)
        return false;
    if (field.Value.startsWith("IMAGES."_L1))
        return true;
    TPluginApiWrapper *plugins = GetDataObject()->GetPlugins();
    QString table;
    QString name;
    if (!plugins || !SplitBracketedFieldName(field.Value, table, name))
        return false;
    for (int plugin = 0; plugin < plugins->GetPluginCount(); ++plugin) {
        if (plugins->IsPluginField(plugin, table, name) && plugins->IsImageDependentField(plugin, table, name))
            return true;
    }
    return false;
}

bool TPrintDataTextObject::HasImageDependentFields() const
{
    return std::ranges::any_of(Text->Fields.GetFields(),
                               [this](const auto *field) { return IsImageDependentField(*field); });
}

bool TPrintDataTextObject::UsesPageNumbers() const
{
    return std::ranges::any_of(Text->Fields.GetFields(), &TPrintPropertyTextDataField::IsPageNumber);
}

// Fills one of the two groups and leaves the values of the other as they are. Together, a call
// with false and one with true cover all fields.
void TPrintDataTextObject::FillFields(bool imageDependent)
{
    std::vector<TPrintPropertyTextDataField *> fields = Text->Fields.GetFields();
    std::erase_if(fields, [&](const auto *field) { return IsImageDependentField(*field) != imageDependent; });
    if (!fields.empty())
        GetDataObject()->FillFieldValues(fields);
}

void TPrintDataTextObject::PrepareForRecord()
{
    FillFields(false);
}

void TPrintDataTextObject::ResetPrintState()
{
    TPrintTextObject::ResetPrintState();
    m_rest.clear();
    // No count of continued texts equals this, so a text that has not been split yet never
    // believes that it had the whole page to itself.
    m_continuedTexts = -1;
}

void TPrintDataTextObject::GetDataState(PrintDataState &state)
{
    TPrintTextObject::GetDataState(state);
    if (!HasRest())
        return;
    // Set after the inherited state, to override it: a rest needs another page even if the data
    // itself is at its end.
    state.State = PrintDataState::HasData;
    state.AllDone = false;
}

// A fixed box offers its own height. One with automatic height gets the smaller of its maximum and
// what the layout still has below the current position.
double TPrintDataTextObject::GetRoom() const
{
    const TPrintPosition &position = Pos->Position;
    const TPrintLayoutManager *manager = GetParentLayoutManager();
    if (!position.AutoHeight)
        return WorkPosition.Height;
    return manager ? std::min(position.MaxHeight, manager->GetAvailableHeight(WorkPosition)) : position.MaxHeight;
}

// Only a box that may grow, and lies directly in a band controlled by the start of the list, can
// continue its text on further pages. TakeFittingText relies on the check of the parent's type.
bool TPrintDataTextObject::HasPagesOfRoom() const
{
    const auto *band = dynamic_cast<const TPrintBand *>(GetParent());
    return Pos->Position.AutoHeight && band &&
           band->BandDataControl->Value == TPrintPropertyBandDataControl::AtListStart;
}

// Returns what goes on this page and keeps the remainder in m_rest. It raises room when the band
// can take the whole page, and PrintObject needs that new value for the height.
QString TPrintDataTextObject::TakeFittingText(const QString &text, double &room)
{
    TPrintDataObjectBase &data = *GetDataObject();
    const bool goesOn = HasRest();
    // Takes back what this text added on the previous page. It is added again at the end if there
    // is still a rest, so each unfinished text counts once.
    data.UnfinishedTexts -= goesOn;
    m_rest.clear();
    m_smallerBy = 0;
    if (!data.KeepsWholeTexts || text.isEmpty())
        return text;
    const double halfLine = GetHeightOf(u"X"_s) / 2; // a box can be a little lower than its line
    if (GetHeightOf(text) < room + halfLine) {
        const auto isNeeded = [&](const auto *field) { return data.NeedsWholeLine(*field); };
        if (std::ranges::any_of(Text->Fields.GetFields(), isNeeded) && !FitLine(text))
            data.CutTexts << TranslateText(GetTypeCaption());
        // Finishing a rest also counts as progress. Other texts see from it that the page was
        // shared, and try again on the next one.
        data.ContinuedTexts += goesOn;
        return text;
    }
    if (!HasPagesOfRoom()) {
        data.CutTexts << TranslateText(GetTypeCaption());
        return text;
    }
    // The available height is read again after this call, since the room passed in was limited by
    // the box's maximum height.
    auto *band = static_cast<TPrintBand *>(GetParent());
    band->UseWholePage();
    room = band->LayoutManager.GetAvailableHeight(WorkPosition);
    qsizetype length = GetFittingLength(text, room, QTextBoundaryFinder::Line);
    // Compared before this text adds to the count itself. If the number is still the one stored at
    // the last attempt, this text alone had the page, and waiting for another would not help. Then
    // it may break inside a word, and if not even one character fits, the text is reported as cut
    // and printed whole, which ends the otherwise endless series of pages.
    const bool hasAllRoom = data.ContinuedTexts == m_continuedTexts; // no other text took any since the last page
    if (length == 0 && hasAllRoom)
        length = GetFittingLength(text, room, QTextBoundaryFinder::Grapheme);
    if (length == 0 && hasAllRoom) {
        data.CutTexts << TranslateText(GetTypeCaption());
        return text;
    }
    data.ContinuedTexts += length > 0;
    m_continuedTexts = data.ContinuedTexts;
    // Trimmed, so that the next page does not begin with the blanks of the break. If length is 0
    // here, the whole text moves on and this page gets an empty one.
    m_rest = text.mid(length).trimmed();
    data.UnfinishedTexts += HasRest();
    return text.left(length);
}

qsizetype TPrintDataTextObject::GetFittingLength(const QString &text, double room,
                                                 QTextBoundaryFinder::BoundaryType ends) const
{
    std::vector<qsizetype> lengths;
    for (QTextBoundaryFinder finder(ends, text); finder.toNextBoundary() > 0;) {
        // Blanks before a break need no room. For "ab cd" the line boundaries 3 and 5 become the
        // lengths 2 and 5.
        qsizetype length = finder.position();
        while (length > 0 && text[length - 1].isSpace())
            --length;
        lengths.push_back(length);
    }
    // A binary search, because each measurement is costly. It needs heights that do not shrink as
    // the text gets longer. If even the first piece is too high, the result is 0.
    const auto end =
        std::ranges::partition_point(lengths, [&](qsizetype length) { return GetHeightOf(text.left(length)) <= room; });
    return end == lengths.begin() ? 0 : *std::prev(end);
}

bool TPrintDataTextObject::PrintObject()
{
    // Remembered for RenderObject, which runs later and must not draw a text that was left out
    // here.
    m_printed = ShouldPrint();
    if (!m_printed)
        return true;
    BeginPlacement();
    // These texts lack values at this point, so they are neither split nor drawn yet. Their height
    // is settled with what the fields contain now.
    const bool isLater = UsesPageNumbers() || HasImageDependentFields();
    double room = GetRoom();
    const QString whole = HasRest() ? m_rest : GetText();
    const QString text = isLater ? whole : TakeFittingText(whole, room);
    // The minimum height wins over the room. With a minimum of 50 and a room of 300, a text of 420
    // gives 300 and one of 30 gives 50. This has to come before drawing, so that the frame gets
    // the final height.
    if (const TPrintPosition &position = Pos->Position; position.AutoHeight)
        WorkPosition.Height = std::max(position.MinHeight, std::min(room, GetHeightOf(text)));
    if (!isLater)
        RenderText(text, GetPageClippedPosition(), false, true);
    EndPlacement();
    return true;
}

// Image fields are filled first, because CreateAfterPrintObject copies the field values. A text
// that also has page numbers is not drawn here, or it would appear twice.
void TPrintDataTextObject::RenderObject()
{
    if (m_printed && HasImageDependentFields()) {
        FillFields(true);
        if (!UsesPageNumbers())
            RenderText(GetText(), GetPageClippedPosition(), false, true);
    }
    if (m_printed && UsesPageNumbers())
        CreateAfterPrintObject();
}

void TPrintDataTextObject::CreateAfterPrintObject()
{
    TPrintDataObjectBase &data = *GetDataObject();
    data.AddAfterPrintObject(std::make_unique<TAfterPrintDataTextObjectObject>(data.GetActPage(), *this));
}

void TPrintDataTextFormularObject::CreateProperties()
{
    TPrintDataTextObject::CreateProperties();
    FormularFieldOptions =
        &AddProperty<TPrintPropertyFormularFieldStyle>(u"FormularFieldOptions"_s, u"!!Feldformatierung"_s);
    for (TPrintProperty *unused : {(TPrintProperty *)Option, (TPrintProperty *)FillChar, (TPrintProperty *)WordWrap,
                                   (TPrintProperty *)Placement})
        unused->Visible = false;
}

QString TPrintDataTextFormularObject::GetTypeCaption() const
{
    return TranslateText(u"!!Formularfeld"_s) + u' ' + Name->Value;
}

// Places the row of boxes as one block. Five boxes of 50 in a width of 400 leave 150, so a centred
// row begins 75 from the left. Too many boxes make the offset negative unless the row is at the
// left, and GetBoxLines then clips their lines.
std::vector<QRectF> TPrintDataTextFormularObject::GetBoxes(const QRectF &inner) const
{
    const auto offset = [](quint8 place, double room) {
        return place == toLeft ? 0 : place == toRight ? room : room / 2;
    };
    const TPrintPropertyFormularFieldStyle &style = *FormularFieldOptions;
    const double left =
        inner.left() + offset(Align->GetHorizontalAlign(), inner.width() - double(style.Fields.size()) * style.Width);
    const double top = inner.top() + offset(Align->GetVerticalAlign(), inner.height() - style.Height);
    std::vector<QRectF> boxes;
    for (size_t i = 0; i < style.Fields.size(); ++i)
        boxes.emplace_back(left + double(i) * style.Width, top, style.Width, style.Height);
    return boxes;
}

// The lines are returned as filled bars, for print and editor alike. Lines of width 0 are left
// out, as is what lies outside the inner rectangle.
std::vector<QRectF> TPrintDataTextFormularObject::GetBoxLines(size_t index, const QRectF &box,
                                                              const QRectF &inner) const
{
    const std::vector<TPrintPropertyFormularFieldElement> &fields = FormularFieldOptions->Fields;
    const TPrintPropertyFormularFieldElement &field = fields[index];
    std::vector<QRectF> bars;
    const auto add = [&](const QRectF &bar) {
        if (const QRectF visible = bar.intersected(inner); !visible.isEmpty())
            bars.push_back(visible);
    };
    // Neighbours share an edge, on which their lines are centred; the outer ones lie inside.
    if (const int width = field.LineLeft; width > 0)
        add({box.left() - (index == 0 ? 0 : width / 2), box.top(), double(width), box.height()});
    if (const int width = field.LineRight; width > 0) {
        // For a common edge at 100 and a width of 4, the right line of one box and the left line
        // of the next both cover 98 to 102. The last box has no neighbour, and its line ends at
        // the edge.
        const int inside = index + 1 == fields.size() ? width : width - width / 2;
        add({box.right() - inside, box.top(), double(width), box.height()});
    }
    if (const int width = field.LineTop; width > 0)
        add({box.left(), box.top(), box.width(), double(width)});
    if (const int width = field.LineBottom; width > 0)
        add({box.left(), box.bottom() - width, box.width(), double(width)});
    return bars;
}

void TPrintDataTextFormularObject::RenderText(const QString &text, const QRectF &rect, bool noText, bool withFrame)
{
    constexpr bool frameOnly = true;
    // The inherited method draws just frame and background, as it would otherwise print the text
    // in one piece.
    TPrintDataTextObject::RenderText({}, rect, frameOnly, withFrame);
    if (noText)
        return;
    TCVVPEngine &engine = *GetEngine();
    // Markup is removed first, since each character left takes a box. Characters beyond the last
    // box are dropped, and with too few the remaining boxes are drawn empty.
    const QString characters = MixedStringToPlainText(text);
    const QRectF inner = GetInnerRect(rect);
    const std::vector<QRectF> boxes = GetBoxes(inner);
    SetEngineFont(engine);
    engine.Rotation = 0;
    engine.TextAlignment = Align->GetHorizontalAlign();
    for (size_t i = 0; i < boxes.size(); ++i) {
        // Set again for each box, because the lines need an opaque black filling and the character
        // after them a transparent background.
        engine.PenWidth = 0;
        engine.FillColor = clBlack;
        engine.Transparent = false;
        for (const QRectF &bar : GetBoxLines(i, boxes[i], inner))
            engine.Box(Whole(bar.left()), Whole(bar.top()), Whole(bar.right()), Whole(bar.bottom()));
        engine.Transparent = true;
        engine.FillColor = 0xFFFFFF;
        if (const QString character = characters.mid(qsizetype(i), 1); !character.isEmpty())
            engine.WriteText(Whole(boxes[i].left()), Whole(boxes[i].top()), Whole(boxes[i].right()),
                             Whole(boxes[i].bottom()), character, centred, centred, false, 1);
    }
}

void TPrintDataTextFormularObject::PaintPreview(const TPrintPainter &painter, const QString &text) const
{
    LayoutCanvas canvas(painter);
    const QRectF inner = GetInnerRect(GetDesignRect().translated(painter.GetPageOrigin()));
    const std::vector<QRectF> boxes = GetBoxes(inner);
    constexpr int visible = 1; // at least one pixel wide
    for (size_t i = 0; i < boxes.size(); ++i) {
        for (const QRectF &bar : GetBoxLines(i, boxes[i], inner))
            FillBox(canvas, bar, visible, qRgb(0, 0, 0));
        PrintText character = MakePrintText(EscapeMixedStringText(text.mid(qsizetype(i), 1)), boxes[i]);
        // The alignment of the object places the row of boxes, not the characters in them, which
        // are centred as in print.
        character.hPlace = character.vPlace = centred;
        canvas->Text(character, {});
    }
}

void TPrintDataTextFormularObject::PaintLayout(const TPrintPainter &painter) const
{
    PaintPreview(painter, {});
    PaintFrameInEditor(painter);
    DrawLayoutFrame(painter);
}
