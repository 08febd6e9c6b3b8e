/*
 * Supplies the drawing, table and heading for pages printed from a parts list, all drawing on the
 * TPrintDataObjectStkListe that ViewerData fetches. The drawing takes its crop area and file from
 * there. The automatic table builds its columns anew in PrepareForRecord, from the catalogue's
 * description of the parts list type. The heading looks up its text in PrintObject and hands it
 * out through GetText.
 */
#include "catalogprint/viewer_parts_list_objects.h"

#include "catalogprint/table_texts.h"

#include "db/module_heading.h"

namespace
{
// The cast is unchecked: the object must have a data object, and that must be a
// TPrintDataObjectStkListe.
TPrintDataObjectStkListe &ViewerData(const TPrintConfigBaseObject &object)
{
    return static_cast<TPrintDataObjectStkListe &>(*object.GetDataObject());
}
} // namespace

bool TPrintViewerDrawingObject::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInViewerSection(target);
}

TPrintCropArea TPrintViewerDrawingObject::GetCropArea() const
{
    return ViewerData(*this).CropArea;
}

QString TPrintViewerDrawingObject::GetDrawingFile()
{
    const QString &seen = ViewerData(*this).SeenDrawing;
    return seen.isEmpty() ? TPrintStkDrawingObject::GetDrawingFile() : seen;
}

bool TPrintViewerStkLstObject::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInViewerSection(target);
}

void TPrintViewerStkLstObject::FillRows(int kind, TPrintTableObjectRows &rows)
{
    FillCells(kind, rows, false);
}

void TPrintViewerStkLstObject::PrepareRows(int kind, TPrintTableObjectRows &rows)
{
    // Fields that the row filter needs are filled in first, since HideFilteredRows depends on
    // them.
    if (const PrintFields fields = GetRowFilterFields(rows); !fields.empty())
        Data().FillValues(GetSource(kind), fields, false);
    HideFilteredRows(rows);
}

// Columns as on the screen

void TPrintViewerStkLstAutoObject::CreateProperties()
{
    // The base class goes first because PrintAllRows, set below, must already exist.
    TPrintViewerStkLstObject::CreateProperties();
    BackColor = &AddProperty<TPrintPropertyColor>(u"BackColor"_s, u"!!Hintergrundfarbe"_s);
    BackColorSecondRow =
        &AddProperty<TPrintPropertyColorSecondRow>(u"BackColorSecondRow"_s, u"!!Hintergrundfarbe (alternierend)"_s);
    HeaderFont = &AddProperty<TPrintPropertyFontHeadline>(u"HeaderFont"_s, u"!!Schriftart (Überschrift)"_s);
    PrintAllRows->Value = PrintAllRows->DefaultValue = true;
}

void TPrintViewerStkLstAutoObject::SaveToConfig(TVakConfig &config, const QString &path) const
{
    config.WriteString(path + "\\ClassName"_L1, GetClassName());
    SaveProperties(config, path);
}

void TPrintViewerStkLstAutoObject::PrepareForRecord()
{
    // The columns must stand before the base class prepares the record. For an unknown type those
    // of the previous record stay.
    BuildColumns(ViewerData(*this).GetPartsListType());
    TPrintViewerStkLstObject::PrepareForRecord();
}

void TPrintViewerStkLstAutoObject::BuildColumns(const QString &type)
{
    // Keeps the description alive while level points into it.
    const auto levels = GetConfig().GetStuecklistenDescription();
    const TEbenenDaten *level = levels->GetEbene(type);
    if (!level)
        return;
    constexpr int heightOfSize8 = 50;
    // Size 8 gives 50 and size 12 gives 75; a negative size counts by its amount.
    const double rowHeight = heightOfSize8 * std::abs(Font->PrintFont.Size) / 8.0;
    SetColumnCount(0); // forgets what the cells were
    SetColumnCount(level->VisibleCount());
    for (TPrintTableObjectRows *rows : {&GetHeaderRows(), &GetDataRows()}) {
        rows->SetRowCount(1);
        rows->SetTableRowHeight(0, rowHeight);
    }
    // Widths are weights: 10, 30 and 0 count as 10, 30 and 1, together 41, so a table 820 wide
    // gets columns of 200, 600 and 20. Both loops need the same minimum of 1, or the shares would
    // not add up to the table's width.
    int characters = 0;
    for (int i = 0; i < level->VisibleCount(); ++i)
        characters += std::max(1, level->GetVisibleFeld(i)->Breite);
    for (int i = 0; i < level->VisibleCount(); ++i) {
        const TStuecklistenFeld &column = *level->GetVisibleFeld(i);
        SetColumnInfo(i, {.Width = std::max(1, column.Breite) * Pos->Position.Width / characters});
        TPrintTableObjectCell &heading = GetHeaderRows().GetCell(i, 0);
        PrepareCell(heading, fkFixedText, column.Text.GetTextWithFallback(GetDataObject()->GetViewerLanguage()));
        if (HeaderFont->IsActive)
            heading.Font->PrintFont = HeaderFont->PrintFont;
        else
            heading.Font->PrintFont.Style |= TCVPrintFont::Bold;
        PrepareCell(GetDataRows().GetCell(i, 0), fkDatabaseField, column.GetName());
    }
}

void TPrintViewerStkLstAutoObject::PrepareCell(TPrintTableObjectCell &cell, quint8 fieldKind, const QString &value)
{
    constexpr int margin = 10;
    cell.Frame->Frame.SetFrameStyle(TPrintFrame::FullFrame);
    cell.Frame->Frame.SetPenWidth(1);
    cell.Align->Margins = QMarginsF(margin, margin, margin, margin);
    cell.WordWrap->Value = true;
    cell.BackColor->Assign(*BackColor);
    cell.BackColorSecondRow->Assign(*BackColorSecondRow);
    TPrintPropertyTextDataField field;
    field.Kind = fieldKind;
    field.Value = value;
    // The field is added and replaces none, so BuildColumns has to start from fresh cells.
    cell.Text->Fields.AddField(field);
}

// The heading

bool TPrintViewerStkLstHeading::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInViewerSection(target);
}

bool TPrintViewerStkLstHeading::PrintObject()
{
    // Returns before the lookup, so m_heading keeps its former text.
    if (!ShouldPrint())
        return true;
    TPrintDataObjectStkListe &data = ViewerData(*this);
    // Must be set before the base class prints, as GetText only returns what is stored here.
    m_heading = GetModuleHeading(data.GetDbs(), data.GetVisObject(), data.GetPlugins(), data.Path, data.Module,
                                 data.PropertyLanguage, data.GetViewerLanguage(), true);
    return TPrintTextObject::PrintObject();
}
