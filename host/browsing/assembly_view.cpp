/*
 * Shows one assembly of the catalogue: its drawing with places to click, the parts list, and the
 * panels that belong to the selected row. ShowAssembly reads it all for a path, and a row number
 * of the grid is also the index in m_rows. A selection in the list goes through RowSelected to the
 * sheet, the marked links and the panels; a click in the drawing goes back to the list through
 * SelectPosition. Cell texts are read in blocks when first asked for. Opening assemblies and
 * documents is left to the owner by OnOpen and OnDocument.
 */
#include "host/browsing/assembly_view.h"

#include "host/browsing/drawing_panel.h"
#include "host/browsing/notes_panel.h"
#include "host/browsing/parts_list_info.h"
#include "host/browsing/related_panels.h"

#include "drawings/drawing_import.h"
#include "search/substitution.h"
#include "ui/data_grid.h"
#include "ui/form_helpers.h"
#include "ui/program_colors.h"
#include "ui/tool_bars.h"
#include "ui/vak_form.h"

#include "base/app_loop.h"
#include "base/html_snippets.h"
#include "base/number_date_text.h"
#include "base/text_table.h"
#include "base/translation.h"
#include "config/program_settings.h"
#include "db/drawing_variants.h"
#include "db/field_types.h"
#include "db/module_heading.h"
#include "db/parts_list_rows.h"
#include "db/read_ahead.h"

// Language and usage pick the file, and the type comes from the same variant, so that the bytes
// and their type belong together.
PoolDrawing ReadPoolDrawing(TVakDbs &database, const VersionedKey &image, const ImageVariant &variant)
{
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    database.ReadPoolImage(image, variant.language, variant.usage, file);
    return {.file = file.data(), .type = variant.imageType};
}

TGearLink MakeHotspotLink(const TVakRecord &hotspot, const TEbenenDaten &level)
{
    // Text that is not a number becomes 0, as toInt gives it.
    const auto coordinate = [&](const QString &field) { return hotspot.Value(field).toInt(); };
    TGearLink link;
    link.Text = hotspot.Value(u"L_TEXT"_s);
    link.Kind = hotspot.ValueOrEmpty(u"L_ART"_s);
    link.ExtInfo = hotspot.ValueOrEmpty(u"L_EXTINFO"_s);
    link.Place = {QPoint(coordinate(u"L_KOORD_L"_s), coordinate(u"L_KOORD_O"_s)),
                  QPoint(coordinate(u"L_KOORD_R"_s), coordinate(u"L_KOORD_U"_s))};
    // The level's colours and forms are those of parts, then those of assemblies, each first unmarked.
    const size_t first = link.Kind == "G"_L1 ? 2 : 0;
    // Kind "G" reads the entries 2 and 3, unmarked and marked; each other kind, also an empty one,
    // reads 0 and 1.
    link.Color = ResolveColor(level.LinkColor[first]);
    link.LinkStyle = level.LinkForm[first];
    link.ColorMarked = ResolveColor(level.LinkColor[first + 1]);
    link.LinkStyleMarked = level.LinkForm[first + 1];
    return link;
}

void ApplyViewerSettings(TVakConfig &config, TCVImageView &view)
{
    LoadLinkSourceSettings(config, view.LinkSource);
    // This is a copy: what is loaded into it reaches the view only through CopyParams.
    TMapStrToStr params = view.GetParams();
    LoadXvlSecurityParams(config, params);
    view.CopyParams(params);
}

// To another place of the catalogue; the others are numbers of positions.
static bool IsReference(const TGearLink &link)
{
    // Kind "G" with the text "12" is a position, with "12a" a reference. Other kinds are never
    // references, whatever their text.
    return link.Kind == "G"_L1 && !IsDigitChars(link.Text);
}

namespace
{
// One line that ends in dots where its place is too narrow.
class LineLabel : public QLabel
{
    // The text is shortened anew at each painting and text() keeps the whole of it, so a wider
    // label shows more again.
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        const QString line = fontMetrics().elidedText(text(), Qt::ElideRight, width());
        style()->drawItemText(&painter, rect(), Qt::AlignVCenter, palette(), isEnabled(), line, foregroundRole());
    }
};
} // namespace

AssemblyView::AssemblyView(TVakForm &form, const PluginLibrary &library)
    : m_form(form), m_library(library), m_heading(Named(u"Heading"_s, new QLabel)),
      m_orderButton(Named(u"OrderPart"_s, new QToolButton)), m_order(new QAction(this)),
      m_replacement(Named(u"Replacement"_s, new LineLabel)), m_headingLines(Named(u"HeadingLines"_s, new QLabel)),
      m_sheetTabs(Named(u"Sheets"_s, new QTabBar)), m_drawing(new DrawingPanel),
      m_noDrawing(Named(u"NoDrawing"_s, new QLabel)), m_list(Named(u"PartsList"_s, new DataGrid)),
      m_related(new RelatedPanels(library)), m_notes(new NotesPanel)
{
    m_heading->setTextFormat(Qt::PlainText);
    m_heading->setWordWrap(true);
    QFont bold = m_heading->font();
    bold.setBold(true);
    m_heading->setFont(bold);
    m_order->setText(u"!!Bestellen"_s);
    m_order->setIcon(GetNamedPicture(u"imgShopBasket"_s).Icon());
    m_order->setShortcut(Qt::CTRL | Qt::Key_B);
    // AllowOrders shows it. CanOrder takes this visibility as the sign that orders are possible at
    // all, so hiding the action also keeps it disabled from the next selection on.
    m_order->setVisible(false);
    m_order->setEnabled(false); // no part is selected
    m_orderButton->setDefaultAction(m_order);
    m_orderButton->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    m_orderButton->hide();
    m_replacement->setTextFormat(Qt::PlainText);
    // Without Ignored the label would ask for the width of its whole text, and a long one would
    // widen the view instead of being shortened.
    m_replacement->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    m_headingLines->setTextFormat(Qt::PlainText);
    m_headingLines->setWordWrap(true);
    m_sheetTabs->setDrawBase(false);
    m_sheetTabs->setExpanding(false);
    m_noDrawing->setAlignment(Qt::AlignCenter);
    m_noDrawing->setWordWrap(true);
    m_noDrawing->hide();
    m_list->SetMultiSelect(false);

    auto *drawings = new QWidget;
    auto *drawingLayout = new QVBoxLayout(drawings);
    drawingLayout->setContentsMargins({});
    auto *sheets = new QHBoxLayout;
    sheets->addWidget(m_sheetTabs);
    sheets->addStretch();
    drawingLayout->addLayout(sheets);
    drawingLayout->addWidget(m_drawing, 1);
    drawingLayout->addWidget(m_noDrawing, 1);
    auto *parts = new QSplitter(Qt::Vertical);
    parts->addWidget(drawings);
    auto *list = new QSplitter;
    list->addWidget(m_list);
    auto *beside = new QSplitter(Qt::Vertical);
    beside->addWidget(m_related);
    beside->addWidget(m_notes);
    list->addWidget(beside);
    list->setSizes({3000, 1000}); // ratios
    parts->addWidget(list);
    parts->setSizes({3000, 2000});
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, layout->spacing(), 0, 0);
    auto *heading = new QHBoxLayout;
    auto *texts = new QVBoxLayout;
    texts->setSpacing(0);
    texts->addWidget(m_heading);
    texts->addWidget(m_replacement); // has its place always: what is clicked must not move
    heading->addLayout(texts, 1);
    heading->addWidget(m_drawing->GetToolBar());
    heading->addWidget(m_orderButton);
    layout->addLayout(heading);
    layout->addWidget(m_headingLines);
    layout->addWidget(parts, 1);

    m_list->OnCellText = [this](int row, int column) { return CellText(row, column); };
    m_list->OnCellStyle = [this](int row, int column, CellStyle &style) {
        const bool isPart = GetInnerAssembly(m_rows[size_t(row)].katalog).IsEmpty();
        if (column == 0)
            style.picture = GetNamedPicture(isPart ? u"imgBauteil"_s : u"imgBaugruppe"_s);
    };
    m_list->OnSelect = [this] { RowSelected(); };
    m_list->OnActivate = [this](int row) { OpenAssembly(row); };
    m_list->OnCellHintNeeded = [this](TFlyer &hint, int row, int column, const QString &link) {
        int line = 0;
        // With 7 fields in the level, the columns 0 to 6 belong to them and 7 is the mark of
        // documents. GetFeld must not be asked for that last one.
        if (column != m_level.Count()) {
            for (const auto &[caption, value] : DescribeRow(row, &TStuecklistenFeld::InFlyerAnzeigen)) {
                hint.SetCell(0, line, caption);
                hint.SetCell(1, line++, value);
            }
            return;
        }
        if (link.isEmpty())
            return;
        for (const TVakRecord &document : GetDocuments(row).GetLinks())
            hint.SetCell(0, line++, GetDokuLinkTitle(m_form.GetDbs(), document));
    };
    m_list->horizontalHeader()->setSectionsClickable(true);
    // The signal gives the logical number of the section, which stays the index of the field in
    // the level even when the columns are moved.
    connect(m_list->horizontalHeader(), &QHeaderView::sectionClicked, this, Guarded(this, &AssemblyView::ChooseValue));
    m_list->OnLink = [this](int row, int column, const QString &) {
        if (column == m_level.Count())
            ShowDocuments(row);
    };
    m_drawing->OnSettingsNeeded = [this](TCVImageView &view) { ApplyViewerSettings(m_form.GetConfig(), view); };
    m_drawing->OnLinkClick = [this](const QString &text) { SelectPosition(text); };
    m_drawing->OnLinkDblClick = [this](const TGearLink &link) { OpenPlace(link); };
    m_drawing->OnScrollPage = [this](int offset) { ScrollSheets(offset); };
    m_drawing->OnHint = [this](const TGearLink &link) { return GetHint(link); };
    connect(m_sheetTabs, &QTabBar::currentChanged, this, Guarded(this, &AssemblyView::ShowSheet));
}

void AssemblyView::ShowAssembly(const TNavigationPath &path)
{
    TVakDbs &database = m_form.GetDbs();
    const VersionedKey assembly = path.GetModuleId(path.Count() - 1).module;
    const bool isShown = assembly == m_assembly;
    const int selected = isShown ? m_list->GetSelectedRow() : -1;
    // An assembly that is shown again keeps its selected entry and its sheet. Both are remembered
    // by their numbers, not by their index, because rows and sheets are read anew below and may
    // have moved.
    const QString selectedEntry = selected < 0 ? QString() : GetValue(selected, u"KATALOG.K_LFDNR"_s);
    const int sheet = isShown ? m_sheetTabs->currentIndex() : -1;
    const QString shownSheet = sheet < 0 ? QString() : m_sheets[size_t(sheet)].number;
    if (!isShown)
        Forget();
    m_path = path;
    m_assembly = assembly;
    m_heading->setText(GetModuleHeadingLineIfHead(database, m_form.GetVisObject(), nullptr, m_assembly,
                                                  m_form.GetRootNodeCaption({}), m_form.GetDataBaseLanguage(),
                                                  m_form.GetViewerLanguage(), true));
    const QStringList lines = GetHeadingLines(m_library, path, m_form.GetViewerLanguage());
    m_headingLines->setText(lines.join(u'\n'));
    m_headingLines->setVisible(!lines.isEmpty());
    // The grid is emptied before m_rows, and filled after it, because its callbacks use the grid's
    // row numbers as indexes into m_rows.
    m_list->SetRowCount(0);
    m_rows.clear();
    for (const TVakRecord &record : ReadPartsList(database, m_assembly, m_level))
        m_rows.push_back({record, {}});
    // The filter is kept by column number, and the level has just been read again, so an old
    // number could mean another field.
    m_columnFilter.clear();
    ShowColumns();
    m_list->SetRowCount(int(m_rows.size()));
    // With the filter empty every row fits and no cell text is read for it; this brings back rows
    // that an earlier filter has hidden.
    FilterRows();
    FitColumns();
    ShowRelated(-1);
    // Needs the rows, since ShowSheet compares the links with their positions. It also has to come
    // before the selection below, because RowSelected turns to the sheet of the row and marks
    // links in its drawing.
    ReadSheets(shownSheet);
    for (size_t row = 0; row < m_rows.size() && !selectedEntry.isEmpty(); ++row) {
        if (m_rows[row].katalog.Value(u"K_LFDNR"_s) == selectedEntry)
            m_list->SelectRow(int(row));
    }
    if (!isShown)
        AppLoop::Post(this, [this] { SortTabOrderByPosition(this); }); // once all has its place
}

// Makes the next ShowAssembly treat its assembly as a new one, even if it is the same: selection
// and sheet are not kept and the drawing is read again.
void AssemblyView::Forget()
{
    m_assembly = {};
    m_shownDrawing = {};
}

// A path that starts below the root gets "0" put in front: A, B becomes 0, A, B. One that starts
// with the root is returned as it is, and m_path itself is not changed.
TNavigationPath AssemblyView::GetWholePath() const
{
    TNavigationPath path = m_path;
    if (!path.GetModuleId(0).module.IsRoot())
        path.InsertModuleId(0, {u"0"_s});
    return path;
}

void AssemblyView::ShowColumns()
{
    QList<TListViewColDesc> columns = GetColumnDescriptions(m_level, m_form.GetViewerLanguage());
    for (int i = 0; i < m_level.Count(); ++i) {
        // The caption tells the filter: a column "Farbe" that is limited to "rot" reads "Farbe:
        // rot", followed by the arrow.
        const auto chosen = m_columnFilter.find(i);
        if (chosen != m_columnFilter.end())
            columns[i].caption += u": "_s + chosen->second;
        // Such as weights: they stand below each other by their size.
        if (m_form.GetVisObject().GetFieldType(m_level.GetFeld(i).GetTableName(), m_level.GetFeld(i).GetFieldName()) ==
            dtFloat)
            columns[i].alignment = Qt::AlignRight;
        if (m_level.GetFeld(i).ColumnFilterEnabled)
            columns[i].caption += u" \u25be"_s; // a click gives a choice
    }
    // The column for the mark of documents. Moving it to the front changes only its place on the
    // screen; its logical number stays m_level.Count(), which the callbacks test for.
    columns << TListViewColDesc{.width = 2};
    // moveSection counts by places on the screen, so m_level.Count() means the column of the mark
    // only while the columns stand in their first order.
    m_list->SetColumns({}); // forgets their order
    m_list->SetColumns(columns);
    // The mark of documents stands where it is always in view.
    m_list->horizontalHeader()->moveSection(m_level.Count(), 0);
}

// At the heading of a column that the catalogue has ticked for it: only rows with the value are left.
void AssemblyView::ChooseValue(int column)
{
    // The number is tested first because the column of the mark has no field in the level.
    if (column >= m_level.Count() || !m_level.GetFeld(column).ColumnFilterEnabled)
        return;
    // Comparing the values needs the texts of every row, and those not shown so far are read from
    // the database now.
    const WaitCursor waiting;
    // Taken from all rows, also from those that are hidden, so that another value can be chosen
    // while a filter is set.
    QStringList values;
    for (int row = 0; row < int(m_rows.size()); ++row)
        values << HtmlSnippetToText(CellText(row, column), true);
    values.removeDuplicates();
    std::ranges::sort(values, [](const QString &a, const QString &b) { return CompareNaturalNoCase(a, b) < 0; });
    // popup returns at once, so the menu has to outlive this method and deletes itself when it
    // closes. For the same reason its actions hold copies of the column and the value.
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // No value stands for all rows. An empty text is a value of its own, that of the cells without
    // text.
    const auto add = [&](const QString &caption, const std::optional<QString> &value) {
        QAction *action = menu->addAction(caption, this, Guarded([this, column, value] {
                                              if (value)
                                                  m_columnFilter[column] = *value;
                                              else
                                                  m_columnFilter.erase(column);
                                              // ShowColumns sets up all columns anew, which is why
                                              // the widths have to be fitted again at the end.
                                              ShowColumns();
                                              FilterRows();
                                              FitColumns();
                                          }));
        action->setCheckable(true);
        const auto chosen = m_columnFilter.find(column);
        action->setChecked(chosen == m_columnFilter.end() ? !value : value == chosen->second);
    };
    add(TranslateText(u"!!Alle"_s), std::nullopt);
    menu->addSeparator();
    // A menu takes a single & as the mark of a shortcut key, so "R&D" is passed as "R&&D". The
    // filter gets the value unchanged, else it would match no cell.
    for (const QString &value : std::as_const(values))
        add(value.isEmpty() ? TranslateText(u"!!(leer)"_s) : QString(value).replace(u'&', u"&&"_s), value);
    const QHeaderView &header = *m_list->horizontalHeader();
    menu->popup(header.viewport()->mapToGlobal(QPoint(header.sectionViewportPosition(column), header.height())));
}

// Rows are hidden and not removed, so that the grid's row numbers still fit m_rows. With filters
// on several columns a row has to fit all of them. The texts are converted just as in ChooseValue,
// because they are compared with the values from there.
void AssemblyView::FilterRows()
{
    for (int row = 0; row < int(m_rows.size()); ++row) {
        const bool fits = std::ranges::all_of(m_columnFilter, [&](const auto &filter) {
            return HtmlSnippetToText(CellText(row, filter.first), true) == filter.second;
        });
        // Equal means that the state is the wrong one: hidden though it fits, or shown though it
        // does not. Rows that are right already are left alone.
        if (m_list->isRowHidden(row) == fits)
            m_list->setRowHidden(row, !fits);
    }
}

// As wide as their texts, unless the catalogue has a width of its own for them, or the user. Numbers always fit.
void AssemblyView::FitColumns()
{
    m_list->FitColumns();
    constexpr int numberWidth = 16;
    for (int i = 0; i < m_level.Count(); ++i) {
        // The catalogue's width is the lower limit, and the width of the texts counts only up to
        // 16. With a Breite of 10, texts of 5 give 10, of 12 give 12 and of 30 give 16; with a
        // Breite of 20 the result is always 20.
        if (!m_level.GetFeld(i).StdBreite)
            m_list->setColumnWidth(i, std::max(TextWidth(*m_list, m_level.GetFeld(i).Breite),
                                               std::min(m_list->columnWidth(i), TextWidth(*m_list, numberWidth))));
    }
    // Comes last, so that the widths of the user win over those worked out above.
    m_list->Delegate().RestoreWidths();
}

void AssemblyView::OpenAssembly(int row)
{
    // No selection (-1) and a row without an assembly of its own both give an empty key, and
    // nothing is opened.
    const VersionedKey inner = row < 0 ? VersionedKey() : GetInnerAssembly(m_rows[size_t(row)].katalog);
    if (!inner.IsEmpty() && OnOpen)
        OnOpen(inner, m_rows[size_t(row)].katalog.Value(u"K_LFDNR"_s));
}

QString AssemblyView::CellText(int row, int column)
{
    // An empty list means that the row has not been read. One that has been read holds at least
    // the entry for the mark of documents, so it is not read twice.
    if (m_rows[size_t(row)].texts.isEmpty())
        ReadTexts(row);
    return m_rows[size_t(row)].texts.at(column);
}

// Reads up to 50 rows from the wanted one on, without those that are there already. If row 30 is
// asked for and the rows from 60 on have been read, it fetches 30 to 59. The database is asked
// first, and the texts are made ready for display afterwards.
void AssemblyView::ReadTexts(int firstRow)
{
    constexpr int blockSize = 50;
    // Made once, as it is the same for all rows. The anchor around the picture is what makes it a
    // link in the cell.
    static const QString mark =
        EncloseInHtml(u"<a href=\"documents\">"_s + StripHtmlEnvelope(ImageHtmlSnippet(u"ImgDoku"_s)) + u"</a>"_s);
    const QString language = m_form.GetDataBaseLanguage();
    QList<int> rows;
    for (int row = firstRow; row < std::min(firstRow + blockSize, int(m_rows.size())); ++row) {
        if (m_rows[size_t(row)].texts.isEmpty())
            rows << row;
    }
    ReadAhead::Run(m_form.GetDbs(), [&] {
        for (const int row : std::as_const(rows)) {
            Row &shown = m_rows[size_t(row)];
            shown.texts = m_form.GetDbs().FillStuecklistenZeileTexts(m_level,
                                                                     {.assembly = m_assembly,
                                                                      .lfdNr = shown.katalog.Value(u"K_LFDNR"_s),
                                                                      .sheet = GetValue(row, m_level.BlattIndexFeld),
                                                                      .katalog = &shown.katalog},
                                                                     {}, language, true);
            // Added behind the texts of the fields, where CellText looks for it under the number
            // of the last column.
            shown.texts << (GetDocuments(row).Exist() ? mark : QString());
        }
    });
    // Only the fields are converted: the mark behind them is HTML already. The decimal sign has to
    // be put in while the text is still plain, before GetHtml. From here on the cell texts are
    // HTML, so whoever compares them or shows them as plain text converts them back.
    for (const int row : std::as_const(rows)) {
        QStringList &texts = m_rows[size_t(row)].texts;
        for (int i = 0; i < m_level.Count(); ++i) {
            const TStuecklistenFeld &field = m_level.GetFeld(i);
            TVisObject &vis = m_form.GetVisObject();
            const QString text = vis.WithDecimalSign(field.GetTableName(), field.GetFieldName(), texts.at(i));
            texts[i] = vis.GetHtml(field.GetTableName(), field.GetFieldName(), text, language);
        }
    }
}

EntryDocuments AssemblyView::GetDocuments(int row) const
{
    const TVakRecord &entry = m_rows[size_t(row)].katalog;
    return {m_library, m_form.GetDokuLanguage(), m_assembly, entry.GetKey(u"K_MATNR"_s, u"K_MVER"_s),
            GetInnerAssembly(entry)};
}

// The only one at once, else there is a choice.
void AssemblyView::ShowDocuments(int row)
{
    const TVakRecords links = GetDocuments(row).GetLinks();
    // A document without a page number is opened with 0.
    const auto show = [this](const TVakRecord &link) {
        if (OnDocument)
            OnDocument(link.Value(u"D_DSPRACH"_s), link.GetKey(u"D_NR"_s, u"D_VER"_s),
                       link.ValueOrEmpty(u"D_SEITE"_s).toInt());
    };
    if (links.Count() == 1) {
        show(links.GetRecord(0));
        return;
    }
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const TVakRecord &link : links)
        menu->addAction(GetDokuLinkTitle(m_form.GetDbs(), link).replace(u'&', u"&&"_s), this, [this, show, link] {
            AppLoop::Post(this, [show, link] { show(link); });
        }); // the menu goes first
    const QRect cell = m_list->visualRect(m_list->model()->index(row, m_level.Count()));
    menu->popup(m_list->viewport()->mapToGlobal(cell.bottomLeft()));
}

// The answer depends on the drawing that is loaded at the moment and may change with the sheet, so
// it has to be asked for anew each time and not be kept.
const QString &AssemblyView::GetKeyField() const
{
    return m_drawing->Is3D() && !m_level.KeyFeld3D.isEmpty() ? m_level.KeyFeld3D : m_level.KeyFeld;
}

QString AssemblyView::GetValue(int row, const QString &field) const
{
    // Fields are named with their table: "KATALOG.K_LFDNR" is looked up as "K_LFDNR".
    return m_rows[size_t(row)].katalog.ValueOrEmpty(field.section(u'.', 1));
}

// Takes the first row if the part is listed several times. If it is not listed, the selection
// stays as it is.
bool AssemblyView::SelectMaterial(const VersionedKey &material)
{
    for (size_t row = 0; row < m_rows.size(); ++row) {
        if (m_rows[row].katalog.GetKey(u"K_MATNR"_s, u"K_MVER"_s) != material)
            continue;
        m_list->SelectRow(int(row));
        return true;
    }
    return false;
}

VersionedKey AssemblyView::GetSelectedPart() const
{
    const int row = m_list->GetSelectedRow();
    return row < 0 ? VersionedKey() : m_rows[size_t(row)].katalog.GetKey(u"K_MATNR"_s, u"K_MVER"_s);
}

QString AssemblyView::GetSelectedEntry() const
{
    const int row = m_list->GetSelectedRow();
    return row < 0 ? QString() : m_rows[size_t(row)].katalog.ValueOrEmpty(u"K_LFDNR"_s);
}

ShownDrawing AssemblyView::GetShownDrawing() const
{
    return {m_sheets.empty() ? -1 : m_sheetTabs->currentIndex(), m_drawing->GetVisibleShare(),
            m_drawing->GetSeenModel()};
}

void AssemblyView::SetPartsListMenu(QMenu *menu)
{
    m_list->AddCopyMenu(*menu);
    m_list->SetPopupMenu(menu);
}

// To be called once: each call adds a connection, and after a second one a single click would
// order twice.
void AssemblyView::AllowOrders(std::function<void(const TVakRecords &parts)> order)
{
    connect(m_order, &QAction::triggered, this, Guarded([this, order] {
                TVakRecords parts;
                // Relies on the action being enabled only for a row that CanOrder has accepted, as
                // -1 would be no valid index.
                parts.Add(GetOrderedPart(m_list->GetSelectedRow()));
                order(parts);
            }));
    m_order->setVisible(true);
    m_orderButton->show();
    auto *menu = new QMenu(m_list);
    menu->addAction(m_order);
    SetPartsListMenu(menu);
}

bool AssemblyView::CanOrder(int row) const
{
    TVakRecord part;
    // The database is asked only if orders are allowed and a row is selected. A part that is
    // missing in the table cannot be ordered.
    return m_order->isVisible() && row >= 0 &&
           m_form.GetDbs().GetRecord(part, PartTable, {u"M_MATNR"_s, u"M_VER"_s}, GetSelectedPart().Values()) &&
           TextToBool(part.ValueOrEmpty(u"M_BESTFLAG"_s));
}

// As many as are built in there.
TVakRecord AssemblyView::GetOrderedPart(int row) const
{
    const TVakRecord &entry = m_rows[size_t(row)].katalog;
    TVakRecord part = {{u"K_LFDNR"_s, entry.Value(u"K_LFDNR"_s)}, {u"K_MENGE"_s, entry.ValueOrEmpty(u"K_MENGE"_s)}};
    part.SetKey(u"K_VARI"_s, u"K_VER"_s, m_assembly);
    part.SetKey(u"M_MATNR"_s, u"M_VER"_s, entry.GetKey(u"K_MATNR"_s, u"K_MVER"_s));
    return part;
}

void AssemblyView::RowSelected()
{
    const int row = m_list->GetSelectedRow();
    m_order->setEnabled(CanOrder(row));
    const Replacements replacements =
        row < 0 ? Replacements()
                : DescribeReplacements(m_form.GetDbs(), GetSelectedPart(), m_form.GetDataBaseLanguage(),
                                       &m_rows[size_t(row)].katalog);
    m_replacement->setText(replacements.numbers);
    // The paragraph makes it rich text, which a tool tip wraps, while plain text would stay on one
    // long line. An empty hint gets none, so that no empty tip appears.
    const QString hint = HtmlEncodeText(replacements.text, false, true);
    m_replacement->setToolTip(hint.isEmpty() ? hint : u"<p>"_s + hint + u"</p>"_s);
    // The sheet is changed before the links are marked: marks belong to the drawing that is
    // loaded, and GetKeyField may name another field once the drawing changes between 2D and 3D.
    if (row >= 0)
        ShowSheetOf(row);
    m_drawing->MarkLinks(row < 0 ? QString() : GetValue(row, GetKeyField()));
    ShowRelated(row);
}

// If the entry's number fits no sheet, the present one stays. The tab bar signals only a real
// change, so a row on the same sheet does not load the drawing again.
void AssemblyView::ShowSheetOf(int row)
{
    const QString number = GetValue(row, m_level.BlattIndexFeld);
    for (size_t i = 0; i < m_sheets.size(); ++i) {
        if (m_sheets[i].number == number)
            m_sheetTabs->setCurrentIndex(int(i));
    }
}

// Without a row that of the whole list.
void AssemblyView::ShowRelated(int row)
{
    // Without a row, the number of the entry and the material stay empty, and the notes get the
    // empty material too.
    TRelInfoData selected{.dataKey = Settings::partsListInfoKey, .subAssembly = m_assembly, .path = GetWholePath()};
    if (row >= 0) {
        const TVakRecord &entry = m_rows[size_t(row)].katalog;
        selected.assembly = m_assembly;
        selected.runningNumber = entry.Value(u"K_LFDNR"_s);
        selected.material = entry.GetKey(u"K_MATNR"_s, u"K_MVER"_s);
    }
    m_related->Show(selected, m_form.GetConfig());
    m_notes->Show(m_form.GetDbs(), m_form.GetDataBaseLanguage(), m_assembly, selected.material);
    // The parent is the splitter around both panels, which goes when both are hidden and leaves
    // its width to the list. isHidden tells only of the panel itself; isVisible would be false as
    // long as the splitter is hidden, and it would never come back.
    m_notes->parentWidget()->setVisible(!m_related->isHidden() || !m_notes->isHidden());
}

void AssemblyView::MarkPlace(const VersionedKey &drawing, const QString &text)
{
    for (size_t i = 0; i < m_sheets.size(); ++i) {
        if (m_sheets[i].image == drawing)
            m_sheetTabs->setCurrentIndex(int(i));
    }
    // If the whole text is not found, its first word is tried: for "12 links" that is "12".
    if (!m_drawing->MarkLinks(text))
        m_drawing->MarkLinks(text.section(u' ', 0, 0));
}

// Searches all rows, also those that a filter hides, and gives the first one if several share the
// position.
int AssemblyView::FindPosition(const QString &position) const
{
    for (size_t row = 0; row < m_rows.size(); ++row) {
        if (GetValue(int(row), GetKeyField()) == position)
            return int(row);
    }
    return -1;
}

void AssemblyView::SelectPosition(const QString &position)
{
    if (const int row = FindPosition(position); row >= 0) {
        m_list->SelectRow(row);
        m_list->setFocus();
    }
}

void AssemblyView::OpenPlace(const TGearLink &link)
{
    if (FindPosition(link.Text) >= 0) {
        // Opens the selected row and not the one just found, so it relies on a selection made
        // before, as SelectPosition does at a click. Where several rows share a position, the
        // user's choice among them counts.
        OpenAssembly(m_list->GetSelectedRow());
        return;
    }
    if (!IsReference(link))
        return;
    const DrawingReference reference = {m_library, m_path, link.Text};
    VersionedKey assembly;
    // Only a reference that neither gives an assembly nor leads anywhere is an error. One that
    // leads somewhere without giving an assembly ends below without opening anything.
    if (!reference.Follow(assembly) && !reference.LeadsAnywhere())
        throw CVException(TranslateText(u"!!\"%1\" ist in diesem Katalog nicht zu finden."_s).arg(link.Text));
    if (!assembly.IsEmpty() && OnOpen)
        OnOpen(assembly, {});
}

// The columns that the catalogue has ticked for this, with their headings.
QList<std::pair<QString, QString>> AssemblyView::DescribeRow(int row, bool TStuecklistenFeld::*isShown)
{
    QList<std::pair<QString, QString>> values;
    for (int i = 0; i < m_level.Count(); ++i) {
        const TStuecklistenFeld &field = m_level.GetFeld(i);
        // The flag is tested first, so that a row whose fields are not ticked needs no reading.
        // Fields without text are left out, and the values returned are HTML.
        const QString text = field.*isShown ? CellText(row, i) : QString();
        if (!text.isEmpty())
            values << std::pair(field.Text.GetTextWithFallback(m_form.GetViewerLanguage()), text);
    }
    return values;
}

QString AssemblyView::GetHint(const TGearLink &link)
{
    QStringList names;
    // Does not stop at the first match: several rows may share a position, and the hint names them
    // all.
    for (size_t row = 0; row < m_rows.size(); ++row) {
        const TVakRecord &entry = m_rows[row].katalog;
        if (GetValue(int(row), GetKeyField()) != link.Text)
            continue;
        const auto values = DescribeRow(int(row), &TStuecklistenFeld::InLinksAnzeigen);
        for (const auto &[caption, value] : values)
            names << caption + u": "_s + HtmlSnippetToText(value, true);
        // Without a ticked field that has text, the name of the part stands in. So each matching
        // row adds at least one line, and an empty list below means that no row has this position.
        if (values.isEmpty())
            names << m_form.GetDbs().GetMaterialText(entry.GetKey(u"K_MATNR"_s, u"K_MVER"_s),
                                                     m_form.GetDataBaseLanguage(), true);
    }
    if (names.isEmpty() && IsReference(link))
        return TranslateText(u"!!Doppelklick folgt dem Verweis"_s);
    return names.join("\r\n"_L1);
}

// Drawings

void AssemblyView::ReadSheets(const QString &firstSheet)
{
    TVakRecords records;
    m_form.GetDbs().GetRecords(records, u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, m_assembly.Values());
    records.SortByFieldKinds({u"I_BLATT"_s}, {feAutomatic});
    m_sheets.clear();
    // The wanted sheet is replaced by the first one if it is no longer there. Without any drawing
    // the index is -1, for which ShowSheet puts a message in place of the drawing.
    int first = records.Count() > 0 ? 0 : -1;
    for (const TVakRecord &record : records) {
        if (record.Value(u"I_BLATT"_s) == firstSheet)
            first = int(m_sheets.size());
        m_sheets.push_back({record.Value(u"I_BLATT"_s), record.GetKey(u"I_IMAGES"_s, u"I_PVER"_s)});
    }
    {
        // Removing and adding tabs changes the current one, and each change would call ShowSheet
        // and load a drawing in between. As the signals are blocked, ShowSheet has to be called by
        // hand afterwards.
        const QSignalBlocker blocker(m_sheetTabs);
        while (m_sheetTabs->count() > 0)
            m_sheetTabs->removeTab(0);
        for (const Sheet &sheet : m_sheets)
            m_sheetTabs->addTab(TranslateText(u"!!Blatt %1"_s).arg(sheet.number));
        m_sheetTabs->setCurrentIndex(first);
        m_sheetTabs->setVisible(m_sheets.size() > 1);
        m_sheetTabs->updateGeometry(); // a hidden bar does not tell that it has got tabs
    }
    ShowSheet(first);
}

void AssemblyView::ScrollSheets(int offset)
{
    // Added in 64 bits, so that a large offset cannot overflow, and then limited to the tabs: from
    // index 3 of 5 sheets, 10 leads to 4 and -10 to 0.
    const qint64 wanted = m_sheetTabs->currentIndex() + qint64(offset);
    m_sheetTabs->setCurrentIndex(int(qBound(qint64(0), wanted, qint64(m_sheetTabs->count() - 1))));
}

void AssemblyView::ShowSheet(int index)
{
    m_drawing->setVisible(index >= 0);
    m_drawing->GetToolBar()->setVisible(index >= 0);
    m_noDrawing->setVisible(index < 0);
    if (index < 0) {
        m_noDrawing->setText(TranslateText(u"!!Zu dieser Baugruppe gibt es keine Zeichnung."_s));
        // No drawing is shown now, so the next one must not be taken for one that is already
        // loaded.
        m_shownDrawing = {};
        return;
    }
    TVakDbs &database = m_form.GetDbs();
    const Sheet &sheet = m_sheets[size_t(index)];
    const ImageVariant variant = FindImageVariant(database, sheet.image, {}, m_form.GetDataBaseLanguage());
    TVakRecords records;
    database.GetRecords(records, u"LINKS"_s, {u"L_IMAGES"_s, u"L_VER"_s}, sheet.image.Values());
    // Holds the positions for 2D and for 3D, because the new drawing is not loaded yet and
    // GetKeyField would still answer for the former one.
    QSet<QString> positions;
    for (int row = 0; row < int(m_rows.size()); ++row)
        positions << GetValue(row, m_level.KeyFeld) << GetValue(row, m_level.KeyFeld3D);
    std::vector<TGearLink> links;
    for (const TVakRecord &record : records) {
        // The places belong to one language and usage of the image; those of other variants would
        // not fit the file that is shown.
        if (record.ValueOrEmpty(u"L_SPRACH"_s) != variant.language ||
            record.ValueOrEmpty(u"L_USAGE"_s) != variant.usage)
            continue;
        links.push_back(MakeHotspotLink(record, m_level));
        if (!IsReference(links.back()) && !positions.contains(links.back().Text))
            links.back().LinkStyle = lsNone; // the title of the drawing, or a part that does not fit the machine
    }
    const DrawingKey key{sheet.image, variant.language, variant.usage};
    // When the same assembly is read again its rows may have changed, so the links are renewed,
    // but the file need not be read a second time.
    if (m_shownDrawing == key) {
        m_drawing->ShowLinks(links);
        return;
    }
    const PoolDrawing drawing = ReadPoolDrawing(database, sheet.image, variant);
    m_drawing->DrawingName = sheet.image.number;
    m_drawing->ShowDrawing(drawing.file, drawing.type, links);
    // Set last: if reading or showing throws, the new drawing does not count as shown and the next
    // try reads it again.
    m_shownDrawing = key;
}

#include "moc_assembly_view.cpp"
