/*
 * Puts two kinds of objects on parts list pages: the drawings of the assembly, and a gallery with
 * pictures of its parts. Both take their content from the data object behind Data(), whose indices
 * say how far the assembly has been printed, and move those indices on while printing, so that the
 * next page goes on where this one stopped. GetDataState reports whether something is left. The
 * gallery passes over parts without a picture and builds a cell from two helper objects, one for
 * the picture and one for the text below it.
 */
#include "catalogprint/parts_list_pictures.h"

#include "catalogprint/parts_list_sections.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "db/field_types.h"
#include "imaging/mixed_text.h"
#include "imaging/stored_pictures.h"
#include "print/text_object.h"

namespace
{
void Place(TPrintPageObject &object, const QRectF &rect)
{
    object.Pos->Position = {.X = rect.left(), .Y = rect.top(), .Width = rect.width(), .Height = rect.height()};
}
} // namespace

// Drawings

QString TPrintStkDrawingObject::GetTypeCaption() const
{
    return TranslateText(u"!!Baugruppenzeichnung"_s) + u' ' + Name->Value;
}

bool TPrintStkDrawingObject::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInPartsListSection(target);
}

// What its filter keeps from this assembly is not waited for.
bool TPrintStkDrawingObject::HasPendingItems() const
{
    return !m_filtered && !Data().ImagesDone();
}

// The filter mark belongs to what was printed before; left set, it would make HasPendingItems
// report nothing pending for drawings still to come.
void TPrintStkDrawingObject::ResetPrintState()
{
    TPrintDrawingObject::ResetPrintState();
    m_filtered = false;
}

// Looks ahead at the drawing that is next without moving the index, so that the page can know its
// extent before PrintObject uses it up. The page keeps the largest extent of its drawing objects.
void TPrintStkDrawingObject::PrepareForRecord()
{
    TPrintDrawingObject::PrepareForRecord();
    auto *page = TPrintPropertyObject::FindParentOfClass<TPrintPage>();
    if (!page || Data().ImagesDone())
        return;
    m_drawingFile = Data().GetCurrentImageFile();
    // Only pages that choose their size by it ask for it.
    if (page->AutoPageSize->FromSize != 0 || page->AutoPageSize->ToSize != 0)
        page->MaxDrawingSize = std::max(page->MaxDrawingSize, GetDrawingExtent(m_drawingFile));
}

bool TPrintStkDrawingObject::PrintObject()
{
    if (!ShouldPrint())
        return false;
    if (!Data().ImagesDone()) {
        // Asked for again because the index is shared: another drawing object may have moved it
        // since PrepareForRecord. The file has to be fetched before NextImage, which makes the
        // following drawing the current one. The index also moves on when the file name is empty,
        // so an unreadable drawing does not hold up the rest.
        m_drawingFile = Data().GetCurrentImageFile();
        Data().NextImage();
        TPrintDrawingObject::PrintObject();
    }
    return true;
}

void TPrintStkDrawingObject::GetDataState(PrintDataState &state)
{
    TPrintDrawingObject::GetDataState(state);
    // Or-ed in, so that a start already noted in the state is kept.
    state.AtListStart |= Data().NoImageYet();
    state.Add(!Data().ImagesDone());
}

// Pictures of parts

void TPrintPartsImagesObject::CreateProperties()
{
    constexpr int defaultColumns = 3;
    constexpr int defaultPictureHeight = 400;
    constexpr int defaultTextHeight = 200;
    // Value and default are set together, so a new object starts out at its default.
    const auto addLength = [this](const QString &name, const QString &caption, int value) {
        auto *property = &AddProperty<TPrintPropertyDimension>(name, caption);
        property->Value = property->DefaultValue = value;
        return property;
    };
    const auto addText = [this](const QString &name, const QString &caption) {
        auto *property = &AddProperty<TPrintPropertyTextData>(name, caption);
        property->Tables = {u"KATALOG"_s, u"MAT"_s, u"PREISE"_s};
        return property;
    };
    TPrintPageObject::CreateProperties();
    Frame = &AddProperty<TPrintPropertyFrame>(u"Frame"_s, u"!!Rahmen"_s);
    NumOfColumns = &AddProperty<TPrintPropertyInteger>(u"NumOfColumns"_s, u"!!Anzahl Spalten"_s);
    NumOfColumns->Value = NumOfColumns->DefaultValue = defaultColumns;
    Direction = &AddProperty<TPrintPropertyGalleryDirection>(u"Direction"_s, u"!!Laufrichtung"_s);
    PictureAlign = &AddProperty<TPrintPropertyAlign>(u"PictureAlign"_s, u"!!Einzelteilgrafik: Ausrichtung"_s);
    PictureHeight = addLength(u"PictureHeight"_s, u"!!Einzelteilgrafik: Höhe"_s, defaultPictureHeight);
    PictureText = addText(u"PictureText"_s, u"!!Einzelteilgrafik: Daten"_s);
    PictureFrame = &AddProperty<TPrintPropertyFrame>(u"PictureFrame"_s, u"!!Einzelteilgrafik: Rahmen"_s);
    PictureBackColor =
        &AddProperty<TPrintPropertyColor>(u"PictureBackColor"_s, u"!!Einzelteilgrafik: Hintergrundfarbe"_s);
    // The text properties from here on are copied one by one to the text object in
    // PrintPictureText; a new one has no effect until it is assigned there too.
    TextFont = &AddProperty<TPrintPropertyFont>(u"TextFont"_s, u"!!Textfeld: Schriftart"_s);
    TextPlacement = addLength(u"TextPlacement"_s, u"!!Textfeld: Laufweite"_s, 0);
    TextHeight = addLength(u"TextHeight"_s, u"!!Textfeld: Höhe"_s, defaultTextHeight);
    TextOption = &AddProperty<TPrintPropertyFlagOption>(u"TextOption"_s, u"!!Textfeld: Drehung"_s);
    TextFillChar = &AddProperty<TPrintPropertyFillChar>(u"TextFillChar"_s, u"!!Textfeld: Füllzeichen"_s);
    TextWordWrap = &AddProperty<TPrintPropertyBool>(u"TextWordWrap"_s, u"!!Textfeld: automatischer Zeilenumbruch"_s);
    TextWordWrap->Value = TextWordWrap->DefaultValue = true;
    TextAlign = &AddProperty<TPrintPropertyAlign>(u"TextAlign"_s, u"!!Textfeld: Ausrichtung"_s);
    TextFrame = &AddProperty<TPrintPropertyFrame>(u"TextFrame"_s, u"!!Textfeld: Rahmen"_s);
    TextBackColor = &AddProperty<TPrintPropertyColor>(u"TextBackColor"_s, u"!!Textfeld: Hintergrundfarbe"_s);
    TextText = addText(u"TextText"_s, u"!!Textfeld: Daten"_s);
}

QString TPrintPartsImagesObject::GetTypeCaption() const
{
    return TranslateText(u"!!Einzelteilgrafiken"_s) + u' ' + Name->Value;
}

bool TPrintPartsImagesObject::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInPartsListSection(target);
}

// The property is recognised by its address. The picture field gets a code of its own because
// RenderPartImage needs a field that yields a picture.
quint16 TPrintPartsImagesObject::GetTextDataCode(const TPrintPropertyTextData &textData) const
{
    constexpr quint16 picturesOnly = 512;
    return &textData == PictureText ? picturesOnly : TPrintPageObject::GetTextDataCode(textData);
}

quint8 TPrintPartsImagesObject::GetInheritedSetting(const TPrintProperty &property) const
{
    constexpr quint8 databaseFields = 1;
    constexpr quint8 allFields = 63;
    return &property == PictureText ? databaseFields : allFields;
}

// Works on the row at the current index of the data object, so callers set that index first.
// Without a target it just tells whether the part has a picture. It fails unless exactly one field
// is chosen and its text names exactly one image.
bool TPrintPartsImagesObject::RenderPartImage(TCVPng *png) const
{
    PrintFieldList picture = PictureText->Fields;
    const TVakRecord *row = Data().GetPartsImageRow();
    if (!row || NumOfColumns->Value < 1 || picture.GetFieldCount() != 1)
        return false;
    Data().FillValues({.row = row, .image = nullptr, .levels = {}, .lines = {}}, picture.GetFields(), false);
    const QString &name = picture.GetField(0).Value;
    // The field name is split at its first dot: "KATALOG.X" gives the table "KATALOG" and the
    // field "X". The language code is fixed, whatever language is printed.
    const QString text = Data().GetVisObject().GetPrintText(name.section(u'.', 0, 0), name.section(u'.', 1),
                                                            picture.GetField(0).DataValue.Text, u"EN"_s);
    QStringList images;
    ListMixedStringImageNames(text, images);
    if (images.size() != 1)
        return false;
    TCVPng unused;
    QSize size;
    return Data().GetVisObject().GetCodedValueImage(images.first(), png ? *png : unused, size, !png);
}

void TPrintPartsImagesObject::ResetPrintState()
{
    TPrintPageObject::ResetPrintState();
    // The answers are kept by row number, and the same number means a different part there.
    m_hasImage.clear(); // another assembly
}

// Gives the first row from the current one on that has a picture, or the row count when none is
// left. The shared index is moved during the search, because RenderPartImage reads it, and put
// back at the end. Answers are remembered, as this is called several times for a cell.
int TPrintPartsImagesObject::FindPartWithImage() const
{
    TPrintDataObjectBaseStkListen &data = Data();
    const int current = data.GetPartsImageRowIndex();
    for (; !data.PartsImageRowsDone(); data.NextPartsImageRow()) {
        const int row = data.GetPartsImageRowIndex();
        if (!m_hasImage.contains(row))
            m_hasImage.insert(row, RenderPartImage(nullptr));
        if (m_hasImage.value(row))
            break;
    }
    const int found = data.GetPartsImageRowIndex();
    data.SetPartsImageRowIndex(current);
    return found;
}

bool TPrintPartsImagesObject::IsImageListDone() const
{
    // Rows without a picture do not count as left: with 10 rows, the index at 7 and no picture in
    // rows 7 to 9, the search ends at 10 and the list is done.
    return FindPartWithImage() >= Data().GetPartsImageRowCount();
}

bool TPrintPartsImagesObject::PrintObject()
{
    if (!ShouldPrint())
        return false;
    const double cellHeight = PictureHeight->Value + TextHeight->Value;
    // A cell height of zero has to be ruled out before the division below.
    if (IsImageListDone() || NumOfColumns->Value < 1 || cellHeight <= 0)
        return true;
    BeginPlacement();
    DrawFrame(Frame->Frame, GetPageClippedPosition(), *GetEngine(), {});
    const QRectF inner = ApplyInnerMargins(WorkPosition.GetRect(), Frame->Frame, *Align);
    const int columns = NumOfColumns->Value;
    // Whole rows only: a height of 2000 with the default cell of 400 + 200 gives 3. With no room
    // for a row the loop does not run, so the remainder by rows is not taken with zero.
    const int rows = int(inner.height() / cellHeight);
    const QSizeF cell(inner.width() / columns, cellHeight);
    for (int place = 0; place < rows * columns && !IsImageListDone();) {
        // With 3 columns and 2 rows, place 4 is row 1, column 1 when going row by row, and row 0,
        // column 2 when going down the columns.
        const bool isRowByRow = Direction->Value == TPrintPropertyGalleryDirection::LeftToRight;
        const int row = isRowByRow ? place / columns : place % rows;
        const int column = isRowByRow ? place % columns : place / rows;
        // The loop condition has made sure that there is such a row. The index stays on it until
        // the cell is finished, since PrintPictureText reads the same row.
        Data().SetPartsImageRowIndex(FindPartWithImage());
        TCVPng png;
        if (RenderPartImage(&png)) {
            PrintCell({inner.topLeft() + QPointF(column * cell.width(), row * cell.height()), cell}, png);
            ++place;
        }
        // Moves on even when rendering failed; the next part then takes the free cell, and the
        // loop still comes to an end.
        Data().NextPartsImageRow();
    }
    EndPlacement();
    return true;
}

void TPrintPartsImagesObject::PrintCell(const QRectF &cell, const TCVPng &png)
{
    const QString fileName = MakeTempFileName(u"png"_s);
    Data().AddTempFile(fileName);
    png.SaveToFile(fileName);
    const double pictureHeight = PictureHeight->Value;
    PrintPicture(fileName, {cell.topLeft(), QSizeF(cell.width(), pictureHeight)});
    // Moving the top edge down by the picture height leaves the text height: 600 - 400 = 200 by
    // default.
    PrintPictureText(cell.adjusted(0, pictureHeight, 0, 0));
}

void TPrintPartsImagesObject::PrintPicture(const QString &fileName, const QRectF &rect)
{
    auto &picture = AddChild<TPrintStaticDrawingObject>();
    // The child serves for one picture. The guard removes it on leaving, so that children do not
    // pile up with the number of parts.
    const auto remove = qScopeGuard([&] { DeleteChild(picture); });
    picture.FileName->FileName = fileName;
    picture.Frame->Assign(*PictureFrame);
    picture.BackColor->Assign(*PictureBackColor);
    picture.Align->Assign(*PictureAlign);
    Place(picture, rect);
    picture.PrepareForRecord();
    picture.PrintObject();
}

void TPrintPartsImagesObject::PrintPictureText(const QRectF &rect)
{
    // Made once and used again for the following cells; its properties are assigned anew each
    // time.
    if (!m_pictureText) {
        m_pictureText = std::make_unique<TPrintDataTextObject>();
        PreparePrintObject(*m_pictureText, this);
    }
    TPrintDataTextObject &text = *m_pictureText;
    text.Font->Assign(*TextFont);
    text.Frame->Assign(*TextFrame);
    text.Placement->Assign(*TextPlacement);
    text.Option->Assign(*TextOption);
    text.BackColor->Assign(*TextBackColor);
    text.FillChar->Assign(*TextFillChar);
    text.WordWrap->Assign(*TextWordWrap);
    text.Text->Assign(*TextText);
    text.Align->Assign(*TextAlign);
    Place(text, rect);
    // Has to come after the assignment of Text, as the values go into the fields of the text
    // object. The empty line range stands for the whole value.
    Data().FillValues({.row = Data().GetPartsImageRow(), .image = nullptr, .levels = {}, .lines = {}},
                      text.Text->Fields.GetFields(), false);
    text.PrintObject();
    text.RenderObject();
}

void TPrintPartsImagesObject::GetDataState(PrintDataState &state)
{
    TPrintPageObject::GetDataState(state);
    state.AtListStart |= Data().IsFirstPartsImageRow();
    state.Add(!IsImageListDone());
}
