/*
 * Draws, moves, stores and reloads the objects of a printed page, and holds the helpers for paper
 * sizes, page order, embedded pictures and the outline. Each object is stored as one line of
 * tab-separated fields that carry no names, so SaveToText and LoadFromText must agree on order and
 * number. Pictures also put a copy of their file into the folder, and the line names that copy.
 * When drawing, texts get their embedded pictures through a provider, which
 * TNamedGraphicObjectList supplies from its own entries.
 */
#include "print/page_document.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/number_date_text.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "imaging/png_picture.h"

#include <QPageSize>

namespace
{
// Stands for a line break inside a field, so that an object stays on one line. Changing it would
// leave the breaks in documents already stored unrecognised.
const QString StoredLineBreak = u"|$§$|"_s;

QString Stored(const QString &value)
{
    return QString(value).replace(u"\r\n"_s, StoredLineBreak);
}
QString Stored(int value)
{
    return QString::number(value);
}
QString Stored(double value)
{
    return FloatToTextDot(value);
}
QString StoredBool(bool value)
{
    return BoolToDigitText(value);
}
// Colours are stored as 0x00BBGGRR.
QString StoredColor(QRgb color)
{
    // Red and blue change places, and the mask drops the alpha that qRgb sets: opaque red,
    // 0xffff0000, is stored as 255.
    return QString::number(qRgb(qBlue(color), qGreen(color), qRed(color)) & 0xFFFFFF);
}

// Takes the fields of a stored line one after the other. Missing ones are empty.
class StoredFields
{
public:
    // Every getter consumes one field, so the calls must follow the stored order, each in a
    // statement of its own where the order of evaluation is not fixed.
    explicit StoredFields(const QString &line) : m_fields(line.split(u'\t')) {}

    // Past the end, value() returns an empty string, which Number() turns into 0.
    QString Text() { return m_fields.value(m_next++).replace(StoredLineBreak, u"\r\n"_s); }
    int Number() { return Text().toInt(); }
    double Float() { return TextToFloatDot(Text()); }
    bool Bool() { return TextToBool(Text()); }
    QRgb Color()
    {
        const QRgb color = Text().toUInt();
        // Swaps red and blue back and makes the colour opaque: 255 becomes 0xffff0000.
        return qRgb(qBlue(color), qGreen(color), qRed(color));
    }

private:
    QStringList m_fields;
    int m_next = 0;
};
} // namespace

void TVPEWideStringTextObject::Draw(PrintCanvas &canvas, const MixedPictureProvider &pictures) const
{
    canvas.Text(Text, pictures);
}

void TVPEWideStringTextObject::Offset(int dx, int dy)
{
    Text.box.translate(dx, dy);
}

QString TVPEWideStringTextObject::SaveToText(const QString &) const
{
    // The box is rounded to whole tenths of a millimetre.
    const QRect box = Text.box.toRect();
    // LoadFromText reads these fields by position. A new one belongs at the end, where lines
    // without it still load and give it an empty value.
    return QStringList{Stored(Text.text),          Stored(Text.fontName),
                       Stored(int(Text.fontSize)), Stored(box.left()),
                       Stored(box.top()),          Stored(box.width()),
                       Stored(box.height()),       Stored(int(Text.alignment)),
                       Stored(int(Text.hPlace)),   Stored(int(Text.vPlace)),
                       StoredColor(Text.color),    StoredBool(Text.bold),
                       StoredBool(Text.underline), StoredBool(Text.italic),
                       StoredBool(Text.strikeOut), Stored(int(Text.charSpacing)),
                       Stored(Text.rotation),      StoredBool(Text.wordWrap),
                       Stored(Text.lineSpacing)}
        .join(u'\t');
}

void TVPEWideStringTextObject::LoadFromText(const QString &, const QString &line)
{
    StoredFields fields(line);
    Text.text = fields.Text();
    Text.fontName = fields.Text();
    Text.fontSize = fields.Number();
    // Read into variables first, because the order in which arguments of a call are evaluated is
    // unspecified and the fields could get mixed up.
    const int left = fields.Number();
    const int top = fields.Number();
    const int width = fields.Number();
    const int height = fields.Number();
    Text.box = QRectF(left, top, width, height);
    Text.alignment = fields.Number();
    Text.hPlace = fields.Number();
    Text.vPlace = fields.Number();
    Text.color = fields.Color();
    Text.bold = fields.Bool();
    Text.underline = fields.Bool();
    Text.italic = fields.Bool();
    Text.strikeOut = fields.Bool();
    Text.charSpacing = fields.Number();
    Text.rotation = fields.Number();
    Text.wordWrap = fields.Bool();
    Text.lineSpacing = fields.Float();
}

void TVPEPictureObject::Draw(PrintCanvas &canvas, const MixedPictureProvider &pictures) const
{
    const QRect box(Left, Top, Width, Height);
    // If the picture can't be drawn, a message takes its place in the same box, and the canvas
    // reports it through OnFailure if that is set.
    if (canvas.Picture(box, FileName, Turned))
        return;
    const QString message = TranslateText(u"!!Zeichnung %s kann nicht gedruck werden!"_s)
                                .replace("%s"_L1, ShownName.isEmpty() ? PathMap::ToNative(FileName) : ShownName);
    // Escaped because this text may contain markup for embedded pictures, and a file name should
    // appear literally. OnFailure gets the plain message.
    canvas.Text(
        {.text = EscapeMixedStringText(message), .box = box, .fontName = u"ARIAL"_s, .hPlace = 2, .wordWrap = true},
        pictures);
    if (canvas.OnFailure)
        canvas.OnFailure(message);
}

void TVPEPictureObject::Offset(int dx, int dy)
{
    Left += dx;
    Top += dy;
}

QString TVPEPictureObject::SaveToText(const QString &folder) const
{
    const QString ext = UniExtractFileExt(FileName);
    // A drawing is stored as a finished PNG, other files keep their extension. The random name
    // keeps copies of several objects apart in one folder.
    const QString copy = MakeRandomFileName(folder, IsGearFileExt(ext) ? u".png"_s : ext);
    if (IsGearFileExt(ext))
        PngPicture(DrawForPrint(FileName, Turned)).SaveToFile(copy);
    else
        CopyFileWithProgress(FileName, copy);
    return QStringList{Stored(UniExtractFileName(copy)), Stored(Left), Stored(Top), Stored(Width), Stored(Height)}.join(
        u'\t');
}

void TVPEPictureObject::LoadFromText(const QString &folder, const QString &line)
{
    StoredFields fields(line);
    // The folder is the one being loaded from, not the one of the time of saving, so a stored
    // document can be moved. Any path in the field is cut off.
    FileName = folder + u'\\' + UniExtractFileName(fields.Text());
    Left = fields.Number();
    Top = fields.Number();
    Width = fields.Number();
    Height = fields.Number();
}

void TVPELineObject::Draw(PrintCanvas &canvas, const MixedPictureProvider &) const
{
    canvas.Line({X1, Y1}, {X2, Y2}, PenWidth, PenColor);
}

// Boxes use this too, as their corners are the same two points.
void TVPELineObject::Offset(int dx, int dy)
{
    X1 += dx;
    Y1 += dy;
    X2 += dx;
    Y2 += dy;
}

QString TVPELineObject::SaveToText(const QString &) const
{
    return QStringList{Stored(X1), Stored(Y1), Stored(X2), Stored(Y2), Stored(PenWidth), StoredColor(PenColor)}.join(
        u'\t');
}

void TVPELineObject::LoadFromText(const QString &, const QString &line)
{
    StoredFields fields(line);
    X1 = fields.Number();
    Y1 = fields.Number();
    X2 = fields.Number();
    Y2 = fields.Number();
    PenWidth = fields.Number();
    PenColor = fields.Color();
}

void TVPEBoxObject::Draw(PrintCanvas &canvas, const MixedPictureProvider &) const
{
    // Without a fill colour the canvas is told to draw the frame alone.
    canvas.Box({X1, Y1}, {X2, Y2}, PenWidth, PenColor, Transparent ? std::nullopt : std::optional(FillColor));
}

QString TVPEBoxObject::SaveToText(const QString &folder) const
{
    // The six fields of the line come first, then the two of the box.
    return QStringList{TVPELineObject::SaveToText(folder), Stored(int(Transparent)), StoredColor(FillColor)}.join(
        u'\t');
}

void TVPEBoxObject::LoadFromText(const QString &folder, const QString &line)
{
    TVPELineObject::LoadFromText(folder, line);
    // Skips the six fields that the line has read. A field added to TVPELineObject must raise this
    // number as well.
    StoredFields fields(line.section(u'\t', 6));
    Transparent = fields.Number() != 0;
    FillColor = fields.Color();
}

// The pages between the two places close the gap by one step. Moving page 5 to 2 sends 2, 3 and 4
// to 3, 4 and 5; moving 2 to 5 sends 3, 4 and 5 to 2, 3 and 4. With from equal to to, nothing
// changes.
int MovedPageIndex(int x, int from, int to)
{
    if (x == from)
        return to;
    if (to <= x && x < from)
        return x + 1;
    if (from < x && x <= to)
        return x - 1;
    return x;
}

bool PaperSizeTable(int code, int &width, int &height)
{
    struct Paper {
        int code;
        int width;
        int height;
    };
    // Where Qt has another size, or none.
    static constexpr Paper others[] = {{4, 2794, 4318},  {12, 2500, 3540}, {14, 2159, 3302},  {15, 2150, 2750},
                                       {24, 4318, 5588}, {25, 5588, 8636}, {26, 8636, 11176}, {52, 2969, 4572}};
    // Asked before Qt, so that these sizes win where Qt knows the code with another size.
    if (const auto *paper = std::ranges::find(others, code, &Paper::code); paper != std::end(others)) {
        width = paper->width;
        height = paper->height;
        return true;
    }
    const QPageSize::PageSizeId id = QPageSize::id(code);
    // Returns before width and height are touched, so the caller keeps its size.
    if (id == QPageSize::Custom)
        return false;
    const QPageSize paper(id);
    // Tenths of a millimetre for each unit: 254 for an inch, 10 for a millimetre. A4, 210 x 297
    // mm, gives 2100 x 2970; 8.5 x 11 inches give 2159 x 2794.
    const double unit = paper.definitionUnits() == QPageSize::Inch ? 254 : 10;
    width = qRound(paper.definitionSize().width() * unit);
    height = qRound(paper.definitionSize().height() * unit);
    // The same sheets, fed the other way round; Qt does not tell them apart.
    if ((code >= 75 && code <= 87) || code == 89 || code == 92 || code >= 106)
        std::swap(width, height);
    return true;
}

void TNamedGraphicObject::SetPng(const PngPicture &png)
{
    // Cleared first, so that a PNG without an image removes the old picture instead of keeping it.
    m_bitmap = {};
    if (png.HasImage())
        PngToBitmap(png, m_bitmap);
}

void TNamedGraphicObject::GetBitmap(BitmapPicture &bitmap, double &width, double &height) const
{
    bitmap = m_bitmap;
    width = m_bitmap.IsEmpty() ? 0 : Width;
    height = m_bitmap.IsEmpty() ? 0 : Height;
}

void TNamedGraphicObjectList::Add(const QString &name, const PngPicture &png, double width, double height)
{
    // Removing and appending can move the other entries in memory, so pointers from an earlier
    // Find must not be used after Add.
    std::erase_if(m_graphics, [&](const TNamedGraphicObject &graphic) { return graphic.Name == name; });
    TNamedGraphicObject &graphic = m_graphics.emplace_back();
    graphic.Name = name;
    graphic.Width = width;
    graphic.Height = height;
    graphic.SetPng(png);
}

const TNamedGraphicObject *TNamedGraphicObjectList::Find(const QString &name) const
{
    const auto graphic = std::ranges::find(m_graphics, name, &TNamedGraphicObject::Name);
    return graphic == m_graphics.end() ? nullptr : &*graphic;
}

MixedPictureProvider TNamedGraphicObjectList::GetProvider() const
{
    // Captures the list itself and looks names up when a text is drawn: graphics added later are
    // found, but the list must outlive the provider and stay where it is. For an unknown name the
    // arguments are left untouched.
    return [this](const QString &name, BitmapPicture &bitmap, double &width, double &height) {
        if (const TNamedGraphicObject *graphic = Find(name))
            graphic->GetBitmap(bitmap, width, height);
    };
}

// Takes ownership. The returned reference stays valid while siblings are added, since the vector
// moves only the pointers, and it ends with the parent's Clear or destruction.
TCVVPBookMark &TCVVPBookMark::AddChild(std::unique_ptr<TCVVPBookMark> child)
{
    child->m_parent = this;
    return *m_children.emplace_back(std::move(child));
}

// Deletes the whole subtree, so references to children end here. The link to the parent and the
// pointer given to SetData are kept.
void TCVVPBookMark::Clear()
{
    Caption.clear();
    Page = 0;
    m_children.clear();
}
