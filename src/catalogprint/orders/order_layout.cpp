/*
 * Puts the first content of an order layout together: bands, texts with a fixed caption, texts
 * bound to database fields, and whole address blocks. The text methods go through AddText, which
 * adds a child to the given parent and returns it, so a caller can go on to change its fields and
 * format. A text with data holds a list of fields and one format string for each viewer language.
 * In these formats %1 and %2 stand for the fields in the order they were added, so both have to be
 * changed together.
 */
#include "catalogprint/orders/order_layout.h"

#include "base/translation.h"

namespace
{
// In all languages of the viewer, each made by the function.
template <typename Make>
TVakMultiSprache InAllLanguages(TVakConfig &config, const Make &make)
{
    TVakMultiSprache texts;
    for (const QString &language : config.GetViewerLanguages())
        texts.SetText(language, make(language));
    return texts;
}
} // namespace

TPrintFrame LinesFrame(bool hasTop, bool hasBottom)
{
    TPrintFrame frame;
    frame.SetFrameStyle(TPrintFrame::OwnSides);
    frame.SetPenWidth(1);
    frame.Top = {hasTop, 1};
    frame.Bottom = {hasBottom, 1};
    return frame;
}

// Appends, so the order of calls decides which place in the format a key fills. Kind keeps its
// default here, whereas the page number sets fkFunction.
void AddDatabaseField(TPrintPropertyTextData &text, const QString &key)
{
    TPrintPropertyTextDataField field;
    field.Value = key;
    text.Fields.AddField(field);
}

TPrintBand &OrderLayout::CreateBand(TPrintConfigBaseObject &parent, const QString &caption,
                                    const BandHeight &height) const
{
    auto &band = parent.AddChild<TPrintBand>();
    band.Name->Value = TranslateText(caption);
    TPrintPosition &position = band.Pos->Position;
    position.X = position.Y = 0;
    position.Width = 100;
    position.Height = height.height;
    position.Align = TPrintPosition::AtTop;
    position.AutoHeight = height.isAutomatic;
    position.MaxHeight = height.max;
    position.MinHeight = height.min;
    return band;
}

TPrintDataTextObject &OrderLayout::AddText(TPrintConfigBaseObject &parent, const Box &box, const QString &name,
                                           const TextStyle &style) const
{
    auto &text = parent.AddChild<TPrintDataTextObject>();
    text.Name->Value = name;
    TPrintPosition &position = text.Pos->Position;
    position.X = box.left;
    position.Y = box.top;
    position.Width = box.width;
    position.Height = box.height;
    text.Font->PrintFont.Size = style.size;
    text.Font->PrintFont.Style = style.style;
    text.Align->Alignment = style.alignment;
    constexpr double twoLines = 100;
    // The default height of 50 gives a single line; a box of 100, that is 10 mm, or more wraps.
    text.WordWrap->Value = box.height >= twoLines; // a line that has no room begins in one that can be read
    if (style.hasBottomLine)
        text.Frame->Frame = LinesFrame(false, true);
    constexpr int languageOfPrint = -1;
    text.Text->UserLanguage = languageOfPrint;
    return text;
}

// The caption is translated twice: once without a language for the name of the object, and once
// for each viewer language for the print. No field is added, so the format is the whole text.
TPrintDataTextObject &OrderLayout::CreateFixedText(TPrintConfigBaseObject &parent, const Box &box,
                                                   const QString &caption, const TextStyle &style) const
{
    TPrintDataTextObject &text = AddText(parent, box, TranslateText(caption), style);
    text.Text->FormatStringMulti =
        InAllLanguages(m_config, [&](const QString &language) { return TranslateText(caption, language); });
    return text;
}

// The key is split at its first dot: "MISC.CURRENCY" gives the group "MISC" and the field
// "CURRENCY", and further dots stay in the field. Both captions only name the object; what prints
// is found by the key.
TPrintDataTextObject &OrderLayout::CreateFieldText(TPrintConfigBaseObject &parent, const Box &box, const QString &key,
                                                   const TextStyle &style) const
{
    const QString group = key.section(u'.', 0, 0);
    const QString name = m_adapter.GetGroupCaption(group) + u' ' +
                         m_adapter.GetFieldCaption(group, key.section(u'.', 1), m_config.GetViewerLanguage());
    TPrintDataTextObject &text = AddText(parent, box, name, style);
    AddDatabaseField(*text.Text, key);
    return text;
}

// Replaces the format in each viewer language. The text needs its field already or soon after, as
// %1 stands for the first one.
void OrderLayout::SetCaptionPrefix(TPrintDataTextObject &text, const QString &caption) const
{
    text.Text->FormatStringMulti =
        InAllLanguages(m_config, [&](const QString &language) { return TranslateText(caption, language) + " %1"_L1; });
}

void OrderLayout::SetFormat(TPrintDataTextObject &text, const QString &format) const
{
    text.Text->FormatStringMulti = InAllLanguages(m_config, [&](const QString &) { return format; });
}

void OrderLayout::CreatePageNumberText(TPrintPage &page) const
{
    constexpr quint8 middleLeft = 3;
    TPrintDataTextObject &text =
        AddText(page, {.left = 100, .top = 1900, .width = 500}, TranslateText(u"!!Seite"_s), {.alignment = middleLeft});
    text.Text->FormatStringMulti = InAllLanguages(m_config, [](const QString &language) {
        return TranslateText(u"!!Seite"_s, language) + " %1 "_L1 + TranslateText(u"!!von"_s, language) + " %2"_L1;
    });
    // Must follow the format above: "Page" is added first and fills %1, "AllPages" fills %2.
    for (const QString &function : {u"Page"_s, u"AllPages"_s}) {
        TPrintPropertyTextDataField field;
        field.Kind = fkFunction;
        field.Value = function;
        text.Text->Fields.AddField(field);
    }
}

// Lines start 70 below the top and are 50 apart. With a top of 0 the first is at 70 and the tenth,
// Email, at 520, so the block ends at 570.
void OrderLayout::AddAddressBlock(TPrintBand &band, const AddressBlock &block) const
{
    constexpr double width = 550;
    constexpr double lineHeight = 50;
    constexpr quint8 bottomLeft = 6;
    const QString group = GetAdressKindXmlTag(block.kind) + u'.';
    CreateFixedText(band, {.left = block.left, .top = block.top, .width = width}, block.title,
                    {.style = TCVPrintFont::Underline});
    double line = block.top + 70;
    // Moves the shared position on with each call, so the order of calls is the order on paper.
    const auto addLine = [&](const QString &field, quint8 style = 0) -> TPrintDataTextObject & {
        TPrintDataTextObject &text =
            CreateFieldText(band, {.left = block.left, .top = line, .width = width}, group + field,
                            {.style = style, .alignment = bottomLeft, .hasBottomLine = true});
        line += lineHeight;
        return text;
    };
    TPrintDataTextObject &number = addLine(u"KndID"_s, TCVPrintFont::Bold);
    // Without a number only the text is cleared. The object keeps its place and its bottom line,
    // so the lines below do not move up.
    if (block.hasNumber)
        SetCaptionPrefix(number, u"!!KdNr:"_s);
    else
        number.Text->Clear();
    for (const QString &field : {u"Name"_s, block.secondName, u"Contact"_s, u"Street"_s})
        addLine(field);
    // Zip and city share a line: City becomes the second field, and the format has to name both
    // places.
    TPrintDataTextObject &city = addLine(u"Zip"_s);
    AddDatabaseField(*city.Text, group + "City"_L1);
    SetFormat(city, u"%1 %2"_s);
    addLine(u"Country"_s);
    SetCaptionPrefix(addLine(u"Phone"_s), u"!!Tel:"_s);
    SetCaptionPrefix(addLine(u"Fax"_s), u"!!Fax:"_s);
    SetCaptionPrefix(addLine(u"Email"_s), u"!!E-Mail:"_s);
}
