/*
 * Holds the geometry of printed things as properties: frames, positions, offsets, alignment and
 * page sizes, each with loading, saving and a text for display. Frame, position, offset and
 * alignment are stored as one text of numbers joined by semicolons, so LoadFromConfig and
 * SaveToConfig of a class must keep the same order. The two page size classes use a subkey for
 * each value. Offsets and page sizes also follow changes of the property they inherit from, as
 * long as they have no value of their own. ApplyInnerMargins turns an alignment and a frame into
 * the room left for the content.
 */
#include "print/geometry_properties.h"

#include "base/number_date_text.h"
#include "base/translation.h"

// The index is the stored size code and must stay in step with Lengths: code 2 is DIN A3 with 4200
// there. Code 0 has no name because it sets no limit.
const QStringList TPrintPropertyAutoPageSize::Names = {{},          u"DIN A4"_s, u"DIN A3"_s,  u"DIN A2"_s,
                                                       u"DIN A1"_s, u"DIN A0"_s, u"DIN 2A0"_s, u"DIN 4A0"_s};

namespace
{
// Two decimals and a comma, whatever the user's locale has.
QString StoredLength(double length)
{
    // QString::number ignores the locale and writes a point, so 12.5 becomes 12,50. The comma
    // cannot be mistaken for the semicolon between the numbers.
    return QString::number(length, 'f', 2).replace(u'.', u',');
}

// For display only: the length is converted to the unit of the property's measuring system. Stored
// texts come from StoredLength instead.
QString ShownLength(const TPrintProperty &property, double length)
{
    const quint8 system = property.GetMassSystem();
    return ToLocaleDecimalText(FloatToTextDot(ToDisplayUnit(system, length))) + u' ' + GetUnitName(system);
}

// Takes the numbers of a stored text one after the other; what is missing leaves the field alone.
class StoredNumbers
{
public:
    StoredNumbers(TVakConfig &config, const QString &key) : m_numbers(SplitStoredNumbers(config.ReadString(key))) {}

    // Converts to the type of the field: a whole-number field drops decimals, a bool is true for
    // anything but 0. After the last number further reads change nothing, so a field's default has
    // to be set before.
    template <typename T>
    StoredNumbers &operator>>(T &field)
    {
        if (m_next < m_numbers.size())
            field = T(m_numbers[m_next++]);
        return *this;
    }
    // The count of numbers in the text, however many have been read. It tells a missing number
    // from a stored 0.
    qsizetype Count() const { return m_numbers.size(); }

private:
    const QList<double> m_numbers;
    qsizetype m_next = 0;
};
} // namespace

// Reads up to ten numbers: the style, visibility and width of the left, top, right and bottom
// side, then the pen width. The frame is reset first, so that nothing of an earlier load shows
// through a short text.
void TPrintPropertyFrame::LoadFromConfig(TVakConfig &config, const QString &key)
{
    StoredNumbers numbers(config, key);
    Frame = {};
    quint8 style = TPrintFrame::NoFrame;
    numbers >> style;
    Frame.SetFrameStyle(style);
    // Pointers are needed here, since a braced list of the sides themselves would hold copies and
    // the numbers would be lost.
    for (TPrintFrame::Side *side : {&Frame.Left, &Frame.Top, &Frame.Right, &Frame.Bottom})
        numbers >> side->Visible >> side->Width;
    // A full frame with nine numbers and a left width of 3 thus gets a pen width of 3; other
    // styles get 1.
    int penWidth = style == TPrintFrame::FullFrame ? Frame.Left.Width : 1; // older forms end before it
    numbers >> penWidth;
    Frame.SetPenWidth(penWidth);
    Frame.ApplyStyle();
}

void TPrintPropertyFrame::SaveToConfig(TVakConfig &config, const QString &key) const
{
    // Saving is const, so the style is applied to a copy and the property stays as it is.
    TPrintFrame frame = Frame;
    frame.ApplyStyle();
    QStringList parts = {QString::number(frame.Style)};
    for (const TPrintFrame::Side &side : {frame.Left, frame.Top, frame.Right, frame.Bottom})
        parts << QString::number(int(side.Visible)) << QString::number(side.Width);
    config.WriteString(key, (parts << QString::number(frame.PenWidth)).join(u';'));
}

QString TPrintPropertyFrame::GetDisplayText() const
{
    static const QStringList styles = {u"!!kein Rahmen"_s, u"!!mit Rahmen"_s, u"!!Benutzerdefiniert"_s};
    return TranslateText(styles.value(Frame.Style));
}

void TPrintPropertyPosition::LoadFromConfig(TVakConfig &config, const QString &key)
{
    // Whether automatic height is allowed is not in the stored text, so it has to survive the
    // reset.
    const bool autoHeightAllowed = Position.AutoHeightAllowed;
    Position = {.Width = 0, .Height = 0, .MaxHeight = 0, .AutoHeightAllowed = autoHeightAllowed};
    StoredNumbers numbers(config, key);
    bool autoHeight = false;
    double maxHeight = 0;
    double minHeight = 0;
    numbers >> Position.X >> Position.Y >> Position.Width >> Position.Height >> Position.Align >> autoHeight;
    numbers >> maxHeight >> minHeight;
    Position.AutoHeight = autoHeightAllowed && autoHeight;
    // The maximum is the seventh number. With only six, or without automatic height, the height
    // itself is the maximum: 0;0;100;50;0;1 gives 50.
    Position.MaxHeight = Position.AutoHeight && numbers.Count() > 6 ? maxHeight : Position.Height;
    Position.MinHeight = Position.AutoHeight ? minHeight : 0;
}

void TPrintPropertyPosition::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key, QStringList{StoredLength(Position.X), StoredLength(Position.Y),
                                        StoredLength(Position.Width), StoredLength(Position.Height),
                                        QString::number(Position.Align), BoolToDigitText(Position.AutoHeight),
                                        StoredLength(Position.MaxHeight), StoredLength(Position.MinHeight)}
                                .join(u';'));
}

QString TPrintPropertyPosition::GetDisplayText() const
{
    static const QStringList sides = {{}, u"!!Oben"_s, u"!!Unten"_s, u"!!Links"_s, u"!!Rechts"_s};
    // An aligned position is described by its side alone. A free one, or a code beyond the list,
    // is shown with coordinates and size.
    if (Position.Align != TPrintPosition::Free && Position.Align < sides.size())
        return TranslateText(sides[Position.Align]);
    return u"x: "_s + ShownLength(*this, Position.X) + u" y: "_s + ShownLength(*this, Position.Y) + u' ' +
           TranslateText(u"!!Breite"_s) + u": "_s + ShownLength(*this, Position.Width) + u' ' +
           TranslateText(u"!!Höhe"_s) + u": "_s + ShownLength(*this, Position.Height);
}

void TPrintPropertyOffset::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Offset = {};
    // The back comes first in the stored text, although the display text begins with the front.
    StoredNumbers(config, key) >> Offset.BackX >> Offset.BackY >> Offset.FrontX >> Offset.FrontY;
}

void TPrintPropertyOffset::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key, QStringList{StoredLength(Offset.BackX), StoredLength(Offset.BackY),
                                        StoredLength(Offset.FrontX), StoredLength(Offset.FrontY)}
                                .join(u';'));
}

QString TPrintPropertyOffset::GetDisplayText() const
{
    return QStringList{TranslateText(u"!!Vorderseite X:"_s), ShownLength(*this, Offset.FrontX),
                       TranslateText(u"!!Vorderseite Y:"_s), ShownLength(*this, Offset.FrontY),
                       TranslateText(u"!!Rückseite X:"_s),   ShownLength(*this, Offset.BackX),
                       TranslateText(u"!!Rückseite Y:"_s),   ShownLength(*this, Offset.BackY)}
        .join(u' ');
}

// Each of the four parts is inherited on its own. If the parent's BackX goes from 10 to 15, a
// BackX of 10 follows to 15, while a BackX of 12 counts as the property's own and stays.
void TPrintPropertyOffset::ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue)
{
    // Must be copied before the loop, because the children are handed the value from before the
    // change.
    const std::unique_ptr<TPrintProperty> before = CreateCopy();
    for (double TPrintOffset::*part :
         {&TPrintOffset::BackX, &TPrintOffset::BackY, &TPrintOffset::FrontX, &TPrintOffset::FrontY}) {
        if (Offset.*part == Same(oldValue).Offset.*part)
            Offset.*part = Same(newValue).Offset.*part;
    }
    PropagateToChildren(*before);
}

bool TPrintPropertyAlign::HasMargins() const
{
    return std::max({Margins.left(), Margins.top(), Margins.right(), Margins.bottom()}) > 0;
}

// Alignment counts 0 to 8 row by row, so the remainder by 3 is the column. The table is needed
// because the result puts right before centred: 5 has column 2 and gives 1, right. Codes above 8
// count as left.
quint8 TPrintPropertyAlign::GetHorizontalAlign() const
{
    constexpr quint8 byColumn[] = {0, 2, 1};
    return Alignment > 8 ? 0 : byColumn[Alignment % 3];
}

// The quotient by 3 is the row, again with the middle last in the result: 5 lies in row 1 and
// gives 2, middle.
quint8 TPrintPropertyAlign::GetVerticalAlign() const
{
    constexpr quint8 byRow[] = {0, 2, 1};
    return Alignment > 8 ? 0 : byRow[Alignment / 3];
}

void TPrintPropertyAlign::LoadFromConfig(TVakConfig &config, const QString &key)
{
    // QMarginsF hands out its sides by value only, so the numbers are read into locals. Missing
    // margins are 0.
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
    StoredNumbers(config, key) >> Alignment >> left >> top >> right >> bottom;
    Margins = {left, top, right, bottom};
}

void TPrintPropertyAlign::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key, QStringList{QString::number(Alignment), StoredLength(Margins.left()),
                                        StoredLength(Margins.top()), StoredLength(Margins.right()),
                                        StoredLength(Margins.bottom())}
                                .join(u';'));
}

QString TPrintPropertyAlign::GetDisplayText() const
{
    const auto margin = [this](const QString &name, double length) {
        return TranslateText(name) + u": "_s + ShownLength(*this, length);
    };
    return TranslateText(PrintPlacementNames.value(Alignment)) + u" + "_s + TranslateText(u"!!Rand: "_s) +
           QStringList{margin(u"!!L"_s, Margins.left()), margin(u"!!O"_s, Margins.top()),
                       margin(u"!!R"_s, Margins.right()), margin(u"!!U"_s, Margins.bottom())}
               .join(u' ');
}

void TPrintPropertyPageSize::LoadFromConfig(TVakConfig &config, const QString &key)
{
    // Without a size of its own a page has that of what it lies in.
    if (const TPrintProperty *above = FindInheritedProperty())
        Assign(*above);
    // A missing or non-positive height keeps the inherited one, and the width is treated likewise.
    if (const double height = config.ReadFloat(key + "\\Height"_L1, 0); height > 0)
        PageSize.SetHeight(height);
    if (const double width = config.ReadFloat(key + "\\Width"_L1, 0); width > 0)
        PageSize.SetWidth(width);
    // The mask keeps the lower seven bits, so a stored 130 is read as 2. Without a stored type the
    // current one stays.
    PageSize.SetPageType(quint8(config.ReadInteger(key + "\\Typ"_L1, PageSize.GetPageType()) & 0x7F));
}

void TPrintPropertyPageSize::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteInteger(key + "\\Typ"_L1, PageSize.GetPageType());
    config.WriteFloat(key + "\\Height"_L1, PageSize.GetHeight());
    config.WriteFloat(key + "\\Width"_L1, PageSize.GetWidth());
}

QString TPrintPropertyPageSize::GetDisplayText() const
{
    return TranslateText(PrintPageSizeNames.value(PageSize.GetPageType()));
}

// Unlike an offset, a page size follows as a whole or not at all. If it differs from the old
// parent value it stays, and its children need no notice because nothing changes for them.
void TPrintPropertyPageSize::ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue)
{
    if (!IsEqual(oldValue))
        return;
    const std::unique_ptr<TPrintProperty> before = CreateCopy();
    Assign(newValue);
    PropagateToChildren(*before);
}

void TPrintPropertyAutoPageSize::LoadFromConfig(TVakConfig &config, const QString &key)
{
    constexpr int lastSize = int(std::size(Lengths)) - 1;
    KeyWasMissing = !config.KeyExists(key);
    // Limits the code to 0 to 7 before it is narrowed, since it serves as an index: 12 becomes 7
    // and -1 becomes 0, where a plain cast would make 255 of it.
    FromSize = quint8(std::clamp(config.ReadInteger(key + "\\From"_L1, FromSize), 0, lastSize));
    ToSize = quint8(std::clamp(config.ReadInteger(key + "\\To"_L1, ToSize), 0, lastSize));
}

void TPrintPropertyAutoPageSize::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteInteger(key + "\\From"_L1, FromSize);
    config.WriteInteger(key + "\\To"_L1, ToSize);
}

QString TPrintPropertyAutoPageSize::GetDisplayText() const
{
    QStringList parts;
    if (FromSize)
        parts << TranslateText(u"!!größer als"_s) << Names.value(FromSize);
    if (FromSize && ToSize)
        parts << TranslateText(u"!!und"_s);
    if (ToSize)
        parts << TranslateText(u"!!kleiner gleich"_s) << Names.value(ToSize);
    return parts.join(u' ');
}

// Margins and line widths add up. A box 1000 wide with margins of 20 left and 10 right and lines
// of 3 leaves 1000 - 30 - 6 = 964, starting 23 from its left edge.
QRectF ApplyInnerMargins(const QRectF &rect, const TPrintFrame &frame, const TPrintPropertyAlign &align)
{
    const auto rounded = [](double length) { return double(RoundCommercial(length)); };
    QRectF inner = rect;
    if (align.HasMargins()) {
        const QMarginsF &margins = align.Margins;
        inner = inner.marginsRemoved(
            {rounded(margins.left()), rounded(margins.top()), rounded(margins.right()), rounded(margins.bottom())});
    }
    // With other styles the sides may still hold widths, but they take no room.
    if (frame.Style == TPrintFrame::FullFrame || frame.Style == TPrintFrame::OwnSides)
        inner = inner.marginsRemoved(
            {double(frame.Left.Width), double(frame.Top.Width), double(frame.Right.Width), double(frame.Bottom.Width)});
    return inner;
}
