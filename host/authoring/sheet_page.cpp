/*
 * Keeps three columns in step: the sheets with the fields of their drawing, the picture, and the
 * table of hotspots. Selecting a sheet runs ShowSheet, which refills the fields, the list of
 * files, the picture and then the hotspots. Commands change the data behind m_edit first and then
 * refill the page, through SheetsChanged when the number or order of sheets is different,
 * otherwise through ShowSheet or ShowHotspots. The methods work on m_shownSheet, the sheet whose
 * data the fields hold, which can differ from the selected row for a moment.
 */
#include "host/authoring/sheet_page.h"

#include "host/authoring/edit_field_panel.h"
#include "host/authoring/key_search.h"
#include "host/authoring/record_deletion.h"
#include "host/browsing/drawing_panel.h"

#include "ui/choice_edits.h"
#include "ui/data_grid.h"
#include "ui/edit_control.h"
#include "ui/grid_commands.h"
#include "ui/message_dialogs.h"
#include "ui/tool_bars.h"
#include "ui/vak_form.h"
#include "ui/value_edits.h"

#include "base/translation.h"
#include "db/edit_fields.h"

#include <QSplitter>

namespace
{
struct HotspotColumn {
    QString field;
    QString caption;
    int width;
};
// The order matters: column 0 must be the text, which the code compares as the hotspot's number,
// and those after it the coordinates, which get an integer editor and are never used to look for a
// place.
const std::vector<HotspotColumn> hotspotColumns = {
    {u"L_TEXT"_s, u"!!Text"_s, 8},      {u"L_KOORD_L"_s, u"!!Links"_s, 6}, {u"L_KOORD_O"_s, u"!!Oben"_s, 6},
    {u"L_KOORD_R"_s, u"!!Rechts"_s, 6}, {u"L_KOORD_U"_s, u"!!Unten"_s, 6},
};
} // namespace

SheetPage::SheetPage(TVakForm &form, AssemblyEdit &edit)
    : m_form(form), m_edit(edit), m_sheets(new DataGrid),
      m_fields(new EditFieldPanel(form, BuildEditFields(u"POOLENTRY"_s, form.GetConfig()))), m_files(new TCVComboEdit),
      m_drawing(new DrawingPanel), m_hotspots(new DataGrid)
{
    m_sheets->setObjectName(u"SheetList"_s);
    m_sheets->SetMultiSelect(false);
    m_sheets->SetColumns({{.caption = u"!!Blatt"_s, .width = 6}, {.caption = u"!!Zeichnung"_s, .width = 20}});
    m_sheets->OnCellText = [this](int row, int column) {
        TKnotenZeichnung &sheet = GetSheets().GetDrawing(row);
        if (column == 0)
            return sheet.GetRecord().ValueOrEmpty(u"I_BLATT"_s);
        const VersionedKey key = m_edit.GetDrawing(sheet).entry.GetKey();
        // Trimmed because the version can be empty: "Z100" and "" give "Z100" and not "Z100 ".
        return TrimText(key.number + u' ' + key.version);
    };
    m_sheets->OnSelect = [this] { ShowSheet(); };
    auto *commands = new GridCommands(*m_sheets);
    commands->Add(
        u"ImportSheet"_s, u"!!Neues Bild..."_s, [this] { ImportSheet(); }, Qt::Key_Insert);
    commands->Add(u"AddFromPool"_s, u"!!Aus dem Pool..."_s, [this] { AddFromPool(); });
    auto *fileCommands = new GridCommands(*m_sheets);
    // These need a sheet to work on, so they go into m_sheetCommands, which ShowSheet disables
    // when there is none. The two commands above also work on an empty list.
    m_sheetCommands << fileCommands->Add(u"ReplaceFile"_s, u"!!Bild ersetzen..."_s, [this] { ReplaceFile(); })
                    << fileCommands->Add(u"AddLanguage"_s, u"!!Weitere Sprache..."_s, [this] { AddLanguage(); });
    m_files->setObjectName(u"Files"_s);
    // The choice is kept in the drawing itself, so coming back to its sheet shows the same file
    // again.
    m_files->OnChange = [this] {
        if (EditedDrawing *drawing = GetDrawing(); drawing && m_files->GetIndex() >= 0) {
            drawing->file = size_t(m_files->GetIndex());
            ShowDrawing();
        }
    };
    auto *order = new GridCommands(*m_sheets);
    m_sheetCommands << order->Add(
        u"DeleteSheet"_s, u"!!Löschen"_s, [this] { DeleteSheet(); }, Qt::Key_Delete);
    m_moveUp = order->Add(
        u"SheetUp"_s, u"!!Nach oben"_s, [this] { MoveSheet(-1); }, Qt::ALT | Qt::Key_Up);
    m_moveDown = order->Add(
        u"SheetDown"_s, u"!!Nach unten"_s, [this] { MoveSheet(1); }, Qt::ALT | Qt::Key_Down);
    // The list shows number and version from the same entry that the fields edit, so it has to be
    // drawn again while they are typed.
    m_fields->OnChange = [this](const QString &) { m_sheets->Refresh(); };

    QList<TListViewColDesc> columns;
    for (const HotspotColumn &column : hotspotColumns)
        columns << TListViewColDesc{.caption = column.caption, .width = column.width};
    m_hotspots->setObjectName(u"Hotspots"_s);
    m_hotspots->SetColumns(columns);
    // There are rows only while GetHotspots gives a list, since ShowHotspots counts them from it;
    // hence no check for null.
    m_hotspots->OnCellText = [this](int row, int column) {
        return GetHotspots()->GetHotSpot(row).GetRecord().ValueOrEmpty(hotspotColumns[size_t(column)].field);
    };
    for (int i = 0; i < columns.size(); ++i) {
        m_hotspots->SetEditor(i, [this, i](QWidget *parent, int, int) -> QWidget * {
            if (i > 0)
                return new TCVIntegerEdit(parent);
            return TCVEditControl(m_form.GetDbs(), m_form.GetVisObject(), u"LINKS"_s, hotspotColumns[0].field, {},
                                  parent)
                .GetEdit();
        });
    }
    m_hotspots->OnEdit = [this](int row, int column, const QString &text) { EditHotspot(row, column, text); };
    m_hotspots->OnSelect = [this] { HotspotSelected(); };
    auto *hotspotCommands = new GridCommands(*m_hotspots);
    m_addHotspot = hotspotCommands->Add(
        u"AddHotspot"_s, u"!!Hinzufügen"_s, [this] { AddHotspot(); }, Qt::Key_Insert);
    // As the lists beside it have it: no cell of a hotspot can be empty.
    m_deleteHotspots = hotspotCommands->Add(
        u"DeleteHotspots"_s, u"!!Löschen"_s, [this] { DeleteHotspots(); }, Qt::Key_Delete);

    m_drawing->OnSettingsNeeded = [this](TCVImageView &view) { ApplyViewerSettings(m_form.GetConfig(), view); };
    m_drawing->OnFrame = [this](const QRect &place) { PlaceHotspot(place); };
    // Several hotspots can have the same text; the first of them is selected.
    m_drawing->OnLinkClick = [this](const QString &text) {
        for (int i = 0; i < m_hotspots->RowCount(); ++i) {
            if (m_hotspots->GetCellText(i, 0) == text)
                return m_hotspots->SelectRow(i);
        }
    };

    const auto column = [](std::initializer_list<QWidget *> widgets) {
        auto *panel = new QWidget;
        auto *layout = new QVBoxLayout(panel);
        layout->setContentsMargins({});
        for (QWidget *widget : widgets)
            layout->addWidget(widget);
        return panel;
    };
    auto *hint =
        new QLabel(u"!!Ein Rahmen, den Sie in der Zeichnung aufziehen, ist der Ort des markierten Hotspots."_s);
    hint->setWordWrap(true);
    auto *parts = new QSplitter;
    parts->addWidget(column({m_sheets, commands, fileCommands, order, m_fields}));
    parts->addWidget(column({m_files, m_drawing->GetToolBar(), m_drawing}));
    parts->addWidget(column({m_hotspots, hotspotCommands, hint}));
    parts->setSizes({3300, 4700, 3700}); // a ratio
    (new QVBoxLayout(this))->addWidget(parts);
    SheetsChanged(0);
}

void SheetPage::CheckValues()
{
    // An open cell is closed first, so that its text reaches the hotspot before the caller goes
    // on. Commands that refill the page call this before they change anything; DeleteSheet does
    // not, as the values go with the sheet.
    m_hotspots->EndEditing();
    m_fields->CheckValues();
}

EditedDrawing *SheetPage::GetDrawing()
{
    // Goes by m_shownSheet and not by the selection of the list, which is already on the next
    // sheet while ShowSheet still checks the former one.
    return m_shownSheet < 0 ? nullptr : &m_edit.GetDrawing(GetSheets().GetDrawing(m_shownSheet));
}

THotSpotListe *SheetPage::GetHotspots()
{
    EditedDrawing *drawing = GetDrawing();
    // Null in two cases: no sheet is shown, or its drawing has no file yet.
    return drawing && drawing->HasFile() ? &drawing->GetFile().GetHotSpots() : nullptr;
}

// Sheets

void SheetPage::SheetsChanged(int selected)
{
    // The fields let go of the former entry first. Otherwise ShowSheet would check values of a
    // sheet that may have been removed or moved.
    m_fields->ShowRecords({});
    m_shownSheet = -1;
    m_sheets->SetRowCount(GetSheets().Count());
    // After the last of three sheets is deleted, selected is 2 and the count 2, so row 1 is
    // selected. Without sheets the result is -1, which ShowSheet takes as none.
    m_sheets->SetSelectedRows({qMin(selected, GetSheets().Count() - 1)});
    ShowSheet();
}

void SheetPage::ShowSheet()
{
    // Read before the selection may be put back below.
    const int row = m_sheets->GetSelectedRow();
    // The fields still belong to the former sheet here. When they hold something wrong, the
    // selection returns to that sheet and CheckValues raises, so nothing after it runs and
    // m_shownSheet stays.
    if (!m_fields->IsValid()) {
        m_sheets->SetSelectedRows({m_shownSheet}); // until it is right
        CheckValues();
    }
    // From here on GetDrawing and GetHotspots answer for the new sheet. A hotspot of the former
    // one no longer counts as new, because m_newHotspot is a mere row number.
    m_shownSheet = row;
    m_newHotspot = -1;
    EditedDrawing *drawing = GetDrawing();
    m_fields->ShowRecords(drawing ? QList<TVakDatenSatz *>{&drawing->entry} : QList<TVakDatenSatz *>());
    for (QAction *command : std::as_const(m_sheetCommands))
        command->setEnabled(drawing);
    // With three sheets, up is possible on rows 1 and 2, down on rows 0 and 1. MoveSheet relies on
    // this and does not check the range itself.
    m_moveUp->setEnabled(row > 0);
    m_moveDown->setEnabled(row >= 0 && row + 1 < m_sheets->RowCount());
    ShowFiles();
    ShowDrawing();
}

void SheetPage::ShowFiles()
{
    EditedDrawing *drawing = GetDrawing();
    // Without its handler the box can be cleared and filled while drawing->file keeps its value;
    // an index reported on the way would overwrite it. The handler is put back at the end.
    const auto change = std::exchange(m_files->OnChange, nullptr);
    m_files->Clear();
    for (size_t i = 0; drawing && i < drawing->entry.GetDrawings().size(); ++i) {
        const DrawingFileKey key = drawing->entry.GetDrawings()[i].GetKey();
        m_files->AddItem(QString::number(i),
                         TrimText(GetFieldDisplayValue(key.language, u"POOL"_s, u"P_SPRACH"_s) + u' ' + key.usage));
    }
    m_files->SetIndex(drawing ? int(drawing->file) : -1);
    // One file leaves nothing to choose, so the box appears from two on.
    m_files->setVisible(m_files->GetItemCount() > 1);
    m_files->OnChange = change;
}

void SheetPage::ShowDrawing()
{
    EditedDrawing *drawing = GetDrawing();
    m_addHotspot->setEnabled(GetHotspots());
    const PoolDrawing content = drawing ? m_edit.GetContent(*drawing) : PoolDrawing();
    m_drawing->ShowDrawing(content.file, content.type, {});
    // Comes after the picture, because the links are laid over what the view shows now.
    ShowHotspots(0);
}

bool SheetPage::ChooseFile(QString &fileName)
{
    return ExecuteOpenFileDialog({}, TranslateText(u"!!Alle Dateien"_s) + u"|*.*"_s, {},
                                 TranslateText(u"!!Bild einlesen"_s), fileName);
}

void SheetPage::ImportSheet()
{
    // SheetsChanged will empty the fields, so what is typed in them must be taken or refused
    // first.
    CheckValues();
    QString fileName;
    if (!ChooseFile(fileName))
        return;
    m_edit.ImportSheet(fileName);
    SheetsChanged(GetSheets().Count() - 1);
}

void SheetPage::AddFromPool()
{
    CheckValues();
    VersionedKey drawing;
    if (!ChooseDrawing(m_form, drawing))
        return;
    GetSheets().AddSheet().SetImage(drawing);
    SheetsChanged(GetSheets().Count() - 1);
}

void SheetPage::ReplaceFile()
{
    // The saved key and not the typed one: other assemblies refer to the drawing by what the
    // database has. An empty one means that the drawing is not stored yet, so nobody else can show
    // it.
    const VersionedKey drawing = GetDrawing()->entry.GetSavedKey();
    const VersionedKey assembly = m_edit.GetNode().GetHeader().GetSavedKey();
    const QStringList others = drawing.IsEmpty() ? QStringList() : GetDrawingUses(m_form.GetDbs(), drawing, assembly);
    const QString question = TranslateText(u"!!Diese Baugruppen zeigen die Zeichnung \"%1\" auch. Soll sie überall ein "
                                           "neues Bild bekommen?"_s);
    // The new picture would appear in those assemblies too, hence the question with No as the
    // default. Without other uses it is not asked.
    if (!others.isEmpty() &&
        MessageDialogWithLines(question.arg(drawing.number), others, mtConfirmation, {mbYes, mbNo}, mbNo) != mbYes)
        return;
    QString fileName;
    if (!ChooseFile(fileName))
        return;
    m_edit.ReplaceFile(*GetDrawing(), fileName);
    ShowSheet();
}

void SheetPage::AddLanguage()
{
    EditedDrawing &drawing = *GetDrawing();
    // Languages that have a file already are taken off the list, whatever the usage of that file.
    // The comparison is by display value, since that is what the list contains.
    QStringList languages;
    FillFixedValueList(m_form.GetConfig(), u"POOL"_s, u"P_SPRACH"_s, languages);
    for (const TPoolZeichnung &file : drawing.entry.GetDrawings())
        languages.removeAll(GetFieldDisplayValue(file.GetKey().language, u"POOL"_s, u"P_SPRACH"_s));
    const int chosen = ChooseFromList(TranslateText(u"!!Weitere Sprache"_s), TranslateText(u"!!Sprache"_s), languages);
    QString fileName;
    if (chosen < 0 || !ChooseFile(fileName))
        return;
    // The entry "--" stands for no language and is stored as an empty one.
    m_edit.AddFile(drawing, languages[chosen] == "--"_L1 ? QString() : languages[chosen], fileName);
    ShowSheet();
}

void SheetPage::DeleteSheet()
{
    const int row = m_shownSheet;
    // The next sheet moves up into the same row, so selecting that row again shows it.
    GetSheets().RemoveSheet(row);
    SheetsChanged(row);
}

void SheetPage::MoveSheet(int offset)
{
    CheckValues();
    const int row = m_shownSheet;
    // The neighbour takes this place and the selection goes along with the moved sheet, so the
    // command can be repeated at once.
    m_edit.ExchangeSheets(row, row + offset);
    SheetsChanged(row + offset);
}

// Hotspots

void SheetPage::ShowHotspots(int selected)
{
    // Link, table row and hotspot have the same index, because all are made in the order of the
    // list. GetSeenPlace and GetPlaceFor are asked with the row for this reason, so no hotspot may
    // be skipped here.
    THotSpotListe *hotspots = GetHotspots();
    const auto levels = m_form.GetConfig().GetStuecklistenDescription();
    const TEbenenDaten *level = levels->GetEbene(m_edit.GetNode().GetHeader().GetKEbene());
    std::vector<TGearLink> links;
    for (int i = 0; hotspots && i < hotspots->Count(); ++i)
        links.push_back(MakeHotspotLink(hotspots->GetHotSpot(i).GetRecord(), level ? *level : TEbenenDaten()));
    m_drawing->ShowLinks(links);
    m_hotspots->SetRowCount(int(links.size()));
    m_hotspots->FitColumns();
    m_hotspots->SetSelectedRows({selected});
    // Called directly, so that the command and the marks are right even when the same row number
    // stays selected.
    HotspotSelected();
}

void SheetPage::HotspotSelected()
{
    const int row = m_hotspots->GetSelectedRow();
    m_deleteHotspots->setEnabled(m_hotspots->GetSelectedCount() > 0);
    // The view gets the number of the hotspot, not its row.
    m_drawing->MarkLinks(row < 0 ? QString() : m_hotspots->GetCellText(row, 0));
}

void SheetPage::AddHotspot()
{
    // Not null, because ShowDrawing enables the command only when there is a list.
    THotSpotListe &hotspots = *GetHotspots();
    THotSpot hotspot;
    hotspot.InitEmpty(m_form.GetDbs());
    hotspot.GetRecord().SetValue(u"L_ART"_s, u"N"_s);
    // A drawing without objects gives the hotspot a provisional place in the middle, which the
    // number or a frame corrects later. One with objects requires a choice, which brings text and
    // place; when the user cancels, nothing has been added.
    if (!m_drawing->HasObjects())
        hotspot.SetPlace(m_drawing->GetMiddle());
    else if (!ChooseObject(hotspot))
        return;
    hotspots.Add(hotspot);
    ShowHotspots(hotspots.Count() - 1);
    // The row is remembered until the hotspot gets its number or a frame, so that EditHotspot can
    // look for the number in the drawing.
    m_newHotspot = hotspots.Count() - 1;
    GoToNumber(m_newHotspot);
}

// What is typed next is the number; the cell is open as long as it has none.
void SheetPage::GoToNumber(int row)
{
    const QModelIndex number = m_hotspots->model()->index(row, 0);
    m_hotspots->setFocus();
    m_hotspots->setCurrentIndex(number);
    if (m_hotspots->GetCellText(row, 0).isEmpty())
        m_hotspots->edit(number);
}

// Those that have no hotspot yet.
bool SheetPage::ChooseObject(THotSpot &hotspot)
{
    // Objects are recognised by L_EXTINFO and not by their text, which the user can change in the
    // table.
    QSet<QString> known;
    for (int i = 0; i < GetHotspots()->Count(); ++i)
        known << GetHotspots()->GetHotSpot(i).GetRecord().ValueOrEmpty(u"L_EXTINFO"_s);
    const THotSpotLinksArray objects = m_drawing->GetOwnHotspots();
    // Leads from the position in the offered list back to the object. When the second of three is
    // known already, rows is {0, 2}, and choosing the second entry gives object 2.
    QList<int> rows;
    QStringList texts;
    for (int row = 0; row < objects.LinkCount(); ++row) {
        if (known.contains(objects.GetExtInfo(row)))
            continue;
        rows << row;
        texts << u"%1 (%2)"_s.arg(objects.GetText(row), GetLinkPath(objects.GetExtInfo(row)).replace(u'\n', u" / "_s));
    }
    if (rows.isEmpty())
        throw CVException(
            TranslateText(u"!!Alle Objekte der Zeichnung, die einen Namen haben, sind schon Hotspots."_s));
    const int chosen =
        ChooseFromList(TranslateText(u"!!Hotspot hinzufügen"_s), TranslateText(u"!!Objekt der Zeichnung"_s), texts);
    if (chosen < 0)
        return false;
    const int row = rows[chosen];
    hotspot.GetRecord().SetValue(u"L_TEXT"_s, objects.GetText(row));
    hotspot.GetRecord().SetValue(u"L_EXTINFO"_s, objects.GetExtInfo(row));
    hotspot.SetPlace({QPoint(objects.GetLeft(row).toInt(), objects.GetTop(row).toInt()),
                      QPoint(objects.GetRight(row).toInt(), objects.GetBottom(row).toInt())});
    return true;
}

// A new hotspot takes the place of its number, if the drawing shows it, as those do that are imported. Others stay
// where they are seen.
void SheetPage::EditHotspot(int row, int column, const QString &text)
{
    THotSpot &hotspot = GetHotspots()->GetHotSpot(row);
    // Must be read before the record changes and ShowHotspots builds the links anew, as it is the
    // place that the user sees now.
    QRect seen = m_drawing->GetSeenPlace(row);
    hotspot.GetRecord().SetValue(hotspotColumns[size_t(column)].field, text);
    // Any edit of a cell ends the state of being new, also one in another row.
    const bool isNew = std::exchange(m_newHotspot, -1) == row;
    ShowHotspots(row);
    // A typed coordinate is the place already, an object of the drawing has its own, and a hotspot
    // that is not seen has nothing to keep.
    if (column > 0 || m_drawing->HasObjects() || seen.isNull())
        return;
    QRect place = m_drawing->GetPlaceFor(row, seen);
    // With "7" in rows 0 and 1 and now in row 2, earlier is 2. The first two texts "7" of the
    // drawing count it down to 0, the third is taken, and after that it is -1, so no further one
    // matches. If the drawing has just two, the hotspot stays where it was seen.
    int earlier = 0; // those with the same number take the places before
    for (int i = 0; i < row; ++i)
        earlier += m_hotspots->GetCellText(i, 0) == text;
    // For a hotspot that is not new the list stays empty, so the loop below does not run.
    const THotSpotLinksArray texts = isNew ? m_drawing->GetOwnHotspots() : THotSpotLinksArray();
    for (int i = 0; i < texts.LinkCount(); ++i) {
        if (texts.GetText(i) == text && earlier-- == 0)
            place = {QPoint(texts.GetLeft(i).toInt(), texts.GetTop(i).toInt()),
                     QPoint(texts.GetRight(i).toInt(), texts.GetBottom(i).toInt())};
    }
    hotspot.SetPlace(place);
    ShowHotspots(row);
}

void SheetPage::DeleteHotspots()
{
    // Rows shift when hotspots go, so the remembered number would point to another one.
    m_newHotspot = -1;
    const QList<int> rows = m_hotspots->GetSelectedRows();
    // Goes from the last row to the first, so that the remaining indexes stay valid: of rows 1 and
    // 3, 3 goes first. This counts on ascending rows, and on at least one, which HotspotSelected
    // ensures by disabling the command.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        GetHotspots()->Remove(*row);
    // When rows 3 and 4 of five are deleted, three remain and row 2 is selected.
    ShowHotspots(qMin(rows.first(), GetHotspots()->Count() - 1));
}

void SheetPage::PlaceHotspot(const QRect &place)
{
    const int row = m_hotspots->GetSelectedRow();
    // A frame without a marked hotspot has no effect.
    if (row < 0)
        return;
    GetHotspots()->GetHotSpot(row).SetPlace(m_drawing->GetPlaceFor(row, place));
    // The user has chosen the place, so a number typed afterwards must not move the hotspot to
    // where the drawing shows that number.
    m_newHotspot = -1;
    ShowHotspots(row);
    GoToNumber(row);
}

#include "moc_sheet_page.cpp"
