/*
 * Shows a circuit diagram: its sheets as tabs, the drawing of the current sheet, the items of the
 * diagram, and the parts and assemblies of the selected item. A diagram is opened by its entry,
 * which leads to the items first and then to the sheets. Items and hotspots are tied together by a
 * key of type and id, so a click in the drawing selects a row and a selected row marks its places.
 * Parts are read at once on selection, while the search for assemblies waits for a timer that is
 * restarted with each new selection.
 */
#include "host/browsing/schematic_view.h"

#include "host/browsing/drawing_panel.h"
#include "host/library/plugin_library.h"

#include "ui/data_grid.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/tool_bars.h"
#include "ui/vak_form.h"

#include "base/translation.h"
#include "db/api_records.h"
#include "db/module_heading.h"
#include "db/parts_list_rows.h"
#include "db/record_filter.h"

namespace
{
const QString documentType = u"SCHEMATICS"_s; // of the library

// Type and id with a space between them. Hotspots and items have different field names but must
// give the same key, as comparing these texts is how one finds the other.
QString ItemKey(const TVakRecord &record, const QString &typeField, const QString &idField)
{
    return record.Value(typeField) + u' ' + record.Value(idField);
}

QString KeyOfItem(const TVakRecord &item)
{
    return ItemKey(item, u"EI_ITEMTYPE"_s, u"EI_ITEMID"_s);
}

TGearLink MakeHotspot(const TVakRecord &record)
{
    const auto coordinate = [&](const QString &field) { return record.Value(field).toInt(); };
    TGearLink link;
    link.Text = ItemKey(record, u"EH_ITEMTYPE"_s, u"EH_ITEMID"_s);
    // Made of two corners, so the right and bottom coordinates still belong to the place. A field
    // that is no number counts as 0.
    link.Place = {QPoint(coordinate(u"EH_LEFT"_s), coordinate(u"EH_TOP"_s)),
                  QPoint(coordinate(u"EH_RIGHT"_s), coordinate(u"EH_BOTTOM"_s))};
    link.LinkStyle = lsNone; // most of the sheet would be covered
    return link;
}
} // namespace

SchematicView::SchematicView(TVakForm &form, const PluginLibrary &library)
    : m_form(form), m_library(library), m_heading(Named(u"SchematicHeading"_s, new QLabel)),
      m_document(Named(u"SchematicDocument"_s, new QToolButton)), m_sheetTabs(Named(u"SchematicSheets"_s, new QTabBar)),
      m_drawing(Named(u"Schematic"_s, new DrawingPanel)), m_itemList(Named(u"SchematicItems"_s, new DataGrid)),
      m_partList(Named(u"SchematicParts"_s, new DataGrid))
{
    m_heading->setTextFormat(Qt::PlainText);
    m_heading->setWordWrap(true);
    QFont bold = m_heading->font();
    bold.setBold(true);
    m_heading->setFont(bold);
    m_document->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    m_document->setAutoRaise(true);
    m_sheetTabs->setDrawBase(false);
    m_sheetTabs->setExpanding(false);
    m_itemList->SetMultiSelect(false);
    m_partList->SetMultiSelect(false);

    auto *heading = new QHBoxLayout;
    heading->addWidget(m_heading, 1);
    heading->addWidget(m_document);
    auto *drawings = new QWidget;
    auto *drawingLayout = new QVBoxLayout(drawings);
    drawingLayout->setContentsMargins({});
    auto *sheets = new QHBoxLayout;
    sheets->addWidget(m_sheetTabs, 1);
    sheets->addWidget(m_drawing->GetToolBar());
    drawingLayout->addLayout(sheets);
    drawingLayout->addWidget(m_drawing, 1);
    auto *lists = new QSplitter;
    lists->addWidget(m_itemList);
    lists->addWidget(m_partList);
    auto *parts = new QSplitter(Qt::Vertical);
    parts->addWidget(drawings);
    parts->addWidget(lists);
    parts->setSizes({3000, 1300}); // a ratio
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, layout->spacing(), 0, 0);
    layout->addLayout(heading);
    layout->addWidget(parts, 1);

    m_rest.setSingleShot(true);
    // In milliseconds. Whoever runs through the list with the arrow keys starts no search for
    // assemblies until he stops at an item.
    m_rest.setInterval(150);
    connect(&m_rest, &QTimer::timeout, this, Guarded(this, &SchematicView::AddAssemblies));
    connect(m_document, &QToolButton::clicked, this, Guarded(this, &SchematicView::ShowDocument));
    // Sheets are changed through the tabs, by the user as well as by ItemSelected, and this
    // connection draws them.
    connect(m_sheetTabs, &QTabBar::currentChanged, this, Guarded(this, &SchematicView::ShowSheet));
    m_itemList->OnCellText = [this](int row, int column) { return ItemText(row, column); };
    m_itemList->OnSelect = [this] { ItemSelected(); };
    m_partList->OnCellText = [this](int row, int column) {
        // In the order of the columns that ShowSchematic sets; the column is the index.
        static const QStringList fields = {u"TEILENUMMER"_s, u"BEZEICHNUNG"_s, u"MENGE"_s};
        return m_parts.GetRecord(row).ValueOrEmpty(fields[column]);
    };
    m_partList->OnCellStyle = [this](int row, int column, CellStyle &style) {
        // The presence of the field tells an assembly from a part, whatever its value.
        const bool isAssembly = m_parts.GetRecord(row).HasField(u"PLUG-IN"_s);
        if (column == 0)
            style.picture = GetNamedPicture(isAssembly ? u"imgBaugruppe"_s : u"imgBauteil"_s);
    };
    m_partList->OnActivate = [this](int row) { OpenAssembly(row); };
    // By key, not by row, because a link in the drawing knows nothing of the list.
    const auto find = [this](const QString &key) {
        return std::find_if(m_items.begin(), m_items.end(),
                            [&](const Item &item) { return KeyOfItem(item.row) == key; });
    };
    m_drawing->OnLinkClick = [this, find](const QString &key) {
        // A hotspot may belong to no item of the list; a click on it does nothing then.
        if (const auto item = find(key); item != m_items.end())
            m_itemList->SelectRow(int(item - m_items.begin()));
    };
    m_drawing->OnHint = [this, find](const TGearLink &link) {
        const auto item = find(link.Text);
        // The second text of an item, its description.
        return item == m_items.end() ? QString() : ItemText(int(item - m_items.begin()), 1);
    };
}

// Diagrams

TVakRecord SchematicView::ChooseEntry(const QString &numberField, const QString &versionField,
                                      const VersionedKey &key) const
{
    TVakRecords entries;
    // An empty key is not looked up; the result is then a record without fields, which
    // ShowSchematic refuses.
    if (!key.IsEmpty())
        m_form.GetDbs().GetRecords(entries, u"ESCHEMAENTRY"_s, {numberField, versionField}, key.Values());
    ApplyDisplayFilter(m_form.GetDbs(), u"ESCHEMAENTRY"_s, entries);
    // The entry in the language of the documents, else the first. IndexOfValues gives -1 when
    // there is none, which max turns into 0.
    const int own = entries.IndexOfValues({u"EH_LANG"_s}, {m_form.GetDokuLanguage()});
    return entries.Count() > 0 ? entries.GetRecord(std::max(own, 0)) : TVakRecord();
}

TVakRecord SchematicView::FindEntry(const VersionedKey &schema) const
{
    return ChooseEntry(u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s, schema);
}

bool SchematicView::ShowSchematic(const VersionedKey &entry)
{
    // The diagram that is open already needs no look into the database.
    return entry == m_entry.GetKey(u"EH_SCHEMAENTRY"_s, u"EH_SCHEMAENTRYVER"_s) ||
           ShowSchematic(ChooseEntry(u"EH_SCHEMAENTRY"_s, u"EH_SCHEMAENTRYVER"_s, entry));
}

bool SchematicView::ShowSchematic(const TVakRecord &entry)
{
    if (entry.FieldCount() == 0)
        return false;
    // Showing the same entry again keeps the sheet and the selection as they are.
    if (m_entry.FieldCount() > 0 && m_entry.SameValues(entry))
        return true;
    // From here on the order matters: the sheets and items are read with the key that m_schematic
    // holds, and OfferDocument passes m_entry to the library.
    m_entry = entry;
    m_schematic.emplace(m_form.GetDbs(), entry.GetKey(u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s));
    m_heading->setText(m_schematic->GetSchematicTitle(m_form.GetViewerLanguage()));
    const auto caption = [](const QString &text) { return TranslateText(text); };
    m_itemList->SetColumns({{caption(u"!!Nummer"_s)}, {caption(u"!!Benennung"_s), 30}, {caption(u"!!Blatt"_s)}});
    m_partList->SetColumns({{caption(u"!!Teilenummer"_s)}, {caption(u"!!Benennung"_s), 30}, {caption(u"!!Menge"_s)}});
    OfferDocument();
    // Before the sheets, because ReadSheets draws the first one, and ShowSheet looks up the
    // selected row in m_items.
    ReadItems();
    ReadSheets();
    return true;
}

void SchematicView::Close()
{
    // Otherwise the search for assemblies could still start after closing. With the entry cleared,
    // the next ShowSchematic reads even the same diagram anew.
    m_rest.stop();
    m_entry.Clear();
}

void SchematicView::ReadSheets()
{
    // The drawings are left out, as they can be large; ShowSheet reads the one that it needs.
    m_form.GetDbs().GetRecordsWithoutBlobs(m_sheets, u"ESHEET"_s, {u"ES_SCHEMA"_s, u"ES_SCHEMAVER"_s},
                                           m_schematic->GetSchema().Values(), false);
    m_sheets.SortByFieldKinds({u"ES_SHEET"_s}, {feAutomatic});
    {
        // Removing and adding tabs changes the current one, which would draw sheets on the way.
        // ShowSheet is called once at the end instead.
        const QSignalBlocker blocker(m_sheetTabs);
        while (m_sheetTabs->count() > 0)
            m_sheetTabs->removeTab(0);
        for (const TVakRecord &sheet : m_sheets) {
            const auto text = [&](const QString &field) {
                return m_schematic->TranslateText(sheet.Value(field), m_form.GetViewerLanguage());
            };
            // A tab bar takes a single ampersand as the mark of a shortcut; doubled, it is shown
            // as itself.
            m_sheetTabs->addTab((text(u"ES_NAME"_s) + u' ' + text(u"ES_TITLE"_s)).trimmed().replace(u'&', u"&&"_s));
        }
    }
    m_sheetTabs->setVisible(m_sheets.Count() > 1);
    m_sheetTabs->updateGeometry(); // tabs that come while it is hidden do not count otherwise
    // A diagram without sheets empties the drawing, so nothing of the previous one stays.
    ShowSheet(m_sheets.Count() > 0 ? 0 : -1);
}

void SchematicView::ShowSheet(int index)
{
    // Cleared before the early return as well, since ItemSelected relies on this list to know what
    // the sheet shows.
    m_shownItems.clear();
    if (index < 0) {
        m_drawing->ShowDrawing({}, {}, {});
        return;
    }
    TVakDbs &database = m_form.GetDbs();
    const TVakRecord &sheet = m_sheets.GetRecord(index);
    // Number, version and sheet, in the order of the field names in both queries below.
    const QStringList key = m_schematic->GetSchema().Values() << sheet.Value(u"ES_SHEET"_s);
    QBuffer drawing;
    drawing.open(QIODevice::ReadWrite);
    database.ReadBlob(u"ESHEET"_s, {u"ES_SCHEMA"_s, u"ES_SCHEMAVER"_s, u"ES_SHEET"_s}, key, u"ES_DATA"_s, drawing);
    TVakRecords hotspots;
    database.GetRecords(hotspots, u"EHOTSPOT"_s, {u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s, u"EH_SHEET"_s}, key);
    std::vector<TGearLink> links;
    for (const TVakRecord &hotspot : hotspots) {
        links.push_back(MakeHotspot(hotspot));
        // The same key that KeyOfItem makes, so that ItemSelected can look for an item here.
        m_shownItems << links.back().Text;
    }
    m_drawing->DrawingName = key.first() + u' ' + key.last();
    m_drawing->ShowDrawing(drawing.data(), sheet.Value(u"ES_TYPE"_s), links);
    // The new sheet starts with unmarked links, so the selected item is marked again.
    if (const int row = m_itemList->GetSelectedRow(); row >= 0)
        m_drawing->MarkLinks(KeyOfItem(m_items[size_t(row)].row));
}

// Items

void SchematicView::ReadItems()
{
    TVakRecords items;
    m_form.GetDbs().GetRecords(items, u"EITEMS"_s, {u"EI_SCHEMA"_s, u"EI_SCHEMAVER"_s},
                               m_schematic->GetSchema().Values());
    items.SortByFieldKinds({u"EI_SORT"_s}, {feAutomatic});
    // The list is emptied before the items go, so that it cannot ask for the text of a row that no
    // longer exists.
    m_itemList->SetRowCount(0);
    m_items.clear();
    for (const TVakRecord &item : items)
        m_items.push_back({item, {}});
    m_itemList->SetRowCount(int(m_items.size()));
    m_itemList->FitColumns();
}

QString SchematicView::ItemText(int row, int column)
{
    Item &item = m_items[size_t(row)];
    // Translated when a row is first asked for, and kept in the item. The three texts are those of
    // the columns number, name and sheet.
    if (item.texts.isEmpty()) {
        const QString language = m_form.GetDataBaseLanguage();
        item.texts = {m_schematic->TranslateText(item.row.Value(u"EI_NAME"_s), language),
                      m_schematic->TranslateText(item.row.Value(u"EI_DESCRIPTION"_s), language),
                      m_schematic->GetSheetName(item.row.Value(u"EI_MAINSHEET"_s), language)};
    }
    return item.texts[column];
}

bool SchematicView::SelectItem(const QString &type, const QString &id)
{
    for (size_t row = 0; row < m_items.size(); ++row) {
        if (m_items[row].row.Value(u"EI_ITEMTYPE"_s) != type || m_items[row].row.Value(u"EI_ITEMID"_s) != id)
            continue;
        // The list reports the selection through OnSelect, and ItemSelected does the rest.
        m_itemList->SelectRow(int(row));
        return true;
    }
    return false;
}

void SchematicView::ItemSelected()
{
    const int row = m_itemList->GetSelectedRow();
    // A search still waiting belongs to the previous item. It is started again at the end, when
    // there is a new one.
    m_rest.stop();
    if (row < 0) {
        m_parts.Clear();
        ShowParts();
        return;
    }
    const TVakRecord &item = m_items[size_t(row)].row;
    const int mainSheet = m_sheets.IndexOfValues({u"ES_SHEET"_s}, {item.Value(u"EI_MAINSHEET"_s)});
    // The sheet stays when it shows the item already, even if another is its main sheet. Otherwise
    // the tab's signal runs ShowSheet before the next line, so the links to be marked are those of
    // the new sheet.
    if (mainSheet >= 0 && !m_shownItems.contains(KeyOfItem(item)))
        m_sheetTabs->setCurrentIndex(mainSheet);
    m_drawing->MarkLinks(KeyOfItem(item));
    // Shown without waiting for the assemblies, which AddAssemblies appends to the same records
    // later.
    m_parts = ReadParts(item);
    ShowParts();
    m_rest.start();
}

// Parts and assemblies of an item

void SchematicView::ShowParts()
{
    m_partList->SetRowCount(0);
    m_partList->SetRowCount(m_parts.Count());
    m_partList->FitColumns();
}

// Returns the rows for the list and, besides, fills m_mechanicalParts, from which
// AddAssembliesWithParts later starts. Both therefore have to belong to the same item.
TVakRecords SchematicView::ReadParts(const TVakRecord &item)
{
    TVakDbs &database = m_form.GetDbs();
    const QStringList schema = m_schematic->GetSchema().Values();
    TVakRecords links, parts;
    m_mechanicalParts.clear();
    database.GetRecords(links, u"EPARTLINK"_s, {u"EP_SCHEMA"_s, u"EP_SCHEMAVER"_s, u"EP_ITEMTYPE"_s, u"EP_ITEMID"_s},
                        schema + item.GetValueList({u"EI_ITEMTYPE"_s, u"EI_ITEMID"_s}));
    for (const TVakRecord &link : links) {
        TVakRecord part;
        // A link whose part has no record gives no row.
        if (!database.GetRecord(part, u"EPARTS"_s, {u"EP_SCHEMA"_s, u"EP_SCHEMAVER"_s, u"EP_PARTNO"_s, u"EP_PARTVER"_s},
                                schema + link.GetValueList({u"EP_PARTNO"_s, u"EP_PARTVER"_s})))
            continue;
        if (const VersionedKey key = part.GetKey(u"EP_LINKPARTNO"_s, u"EP_LINKPARTNOVER"_s); !key.IsEmpty())
            m_mechanicalParts << key;
        // Without K_MATNR and PLUG-IN, which is why OpenAssembly does nothing for such a row.
        parts.Add({{u"TEILENUMMER"_s, part.Value(u"EP_VISIBLEPARTNO"_s)},
                   {u"BEZEICHNUNG"_s,
                    m_schematic->TranslateText(part.Value(u"EP_DESCRIPTION"_s), m_form.GetDataBaseLanguage())},
                   {u"MENGE"_s, link.Value(u"EP_QUANT"_s)}});
    }
    return parts;
}

void SchematicView::AddAssemblies()
{
    const int row = m_itemList->GetSelectedRow();
    if (row < 0)
        return;
    // Asked first, as a library may lack this function. Its assemblies come before the others,
    // which are then left out where they would repeat one of these.
    if (m_library.Find(HostCallback::AddMechanicalLinkRows))
        AddAssembliesThatShow(m_items[size_t(row)].row);
    AddAssembliesWithParts();
    ShowParts();
}

void SchematicView::AddAssembliesWithParts()
{
    TVakDbs &database = m_form.GetDbs();
    for (const VersionedKey &part : std::as_const(m_mechanicalParts)) {
        TVakRecords uses;
        database.GetRecords(uses, u"KATALOG"_s, {u"K_MATNR"_s, u"K_MVER"_s}, part.Values());
        for (const TVakRecord &use : uses) {
            const VersionedKey assembly = use.GetKey(u"K_VARI"_s, u"K_VER"_s);
            TEbenenDaten level;
            // An assembly is skipped when it is listed already, when it is not offered, or when
            // the parts list as read here lacks the part although KATALOG has it. The parts list
            // is read last, for those that pass the other tests. An assembly with two of the parts
            // gets one row, for the first of them.
            if (m_parts.IndexOfValues({u"K_VARI"_s, u"K_VER"_s}, assembly.Values()) >= 0 || !OnIsOffered(assembly) ||
                ReadPartsList(database, assembly, level).IndexOfValues({u"K_MATNR"_s, u"K_MVER"_s}, part.Values()) < 0)
                continue;
            const QString heading =
                GetModuleHeadingLineIfHead(database, m_form.GetVisObject(), nullptr, assembly, {},
                                           m_form.GetDataBaseLanguage(), m_form.GetViewerLanguage(), true);
            // K_MATNR and K_MVER make OpenAssembly open the assembly at this part.
            m_parts.Add({{u"PLUG-IN"_s, u"1"_s},
                         {u"TEILENUMMER"_s, TrimText(assembly.number + u' ' + assembly.version)},
                         {u"BEZEICHNUNG"_s, heading},
                         {u"MENGE"_s, {}},
                         {u"K_VARI"_s, assembly.number},
                         {u"K_VER"_s, assembly.version},
                         {u"K_MATNR"_s, part.number},
                         {u"K_MVER"_s, part.version}});
        }
    }
}

// The library knows those whose drawings show the item.
void SchematicView::AddAssembliesThatShow(const TVakRecord &item)
{
    const VersionedKey schema = m_schematic->GetSchema();
    // The library keeps what it finds here, and AddMechanicalLinkRows below turns it into rows, so
    // this call has to come first.
    m_library.Call(HostCallback::FindMechanicalLinks, u"E", ApiText(item.Value(u"EI_ITEMID"_s)), 0, 0, 0, 0, 0, 0, 0,
                   ApiText(schema.number), ApiText(schema.version), ApiText(item.Value(u"EI_MAINSHEET"_s)));
    // Two owners: this array is made and freed here, while the records that come back are the
    // library's and are released through it.
    const std::unique_ptr<char16_t *, decltype(&FreeApiRecordSet)> own(RecordsToApiArray(m_parts), FreeApiRecordSet);
    const HostRecordSet all = m_library.Call(HostCallback::AddMechanicalLinkRows, own.get());
    const auto release = qScopeGuard([&] { m_library.Call(HostCallback::ReleaseRecords, all); });
    TVakRecords rows;
    if (all)
        ApiTextsToRecords(all, rows);
    // An assembly comes once for each place that the diagram is linked with.
    for (int i = m_parts.Count(); i < rows.Count(); ++i) {
        // The answer begins with the rows that were handed over, so the loop starts after them:
        // with 2 parts and 5 rows in the answer, rows 2 to 4 are looked at.
        if (m_parts.IndexOfRecord(rows.GetRecord(i)) < 0)
            m_parts.Add(rows.GetRecord(i));
    }
}

void SchematicView::OpenAssembly(int part)
{
    const TVakRecord row = m_parts.GetRecord(part); // the list may change meanwhile
    // Rows from AddAssembliesWithParts name a part and open the assembly there. The library's rows
    // open it with a drawing and the number of the selected item instead.
    if (row.HasField(u"K_MATNR"_s))
        OnOpenPart(row.GetKey(u"K_VARI"_s, u"K_VER"_s), row.GetKey(u"K_MATNR"_s, u"K_MVER"_s));
    else if (row.HasField(u"PLUG-IN"_s) && OnOpen)
        OnOpen(row.GetKey(u"K_VARI"_s, u"K_VER"_s), row.GetKey(u"L_IMAGES"_s, u"L_VER"_s),
               ItemText(m_itemList->GetSelectedRow(), 0));
}

// The document of the diagram

void SchematicView::OfferDocument()
{
    const ApiChars caption(AllocApiWideBuffer(HostShortTextCapacity));
    const void *icon = nullptr;
    qint32 iconSize = 0;
    HostBool exists = 0, ignored = 0;
    const ApiChars entry(RecordToApiText(m_entry));
    // Each call is made only if the one before succeeded. When the chain breaks off early, exists
    // is still 0 and the button is hidden.
    const bool isOffered = m_library.Call(HostCallback::IsSchematicsInfoType, ApiText(documentType)) &&
                           m_library.Call(HostCallback::GetSchematicsInfoTypeCaption, ApiText(documentType), 0,
                                          caption.get(), 0, &icon, &iconSize) &&
                           m_library.Call(HostCallback::HasSchematicsInfo, ApiText(documentType), 0, entry.get(),
                                          &exists, &ignored, &ignored);
    m_document->setVisible(isOffered);
    // Visible but disabled means that the library knows this kind of document and has none for
    // this diagram.
    m_document->setEnabled(exists);
    m_document->setText(TranslateText(QString::fromUtf16(caption.get())));
    m_document->setIcon(QPixmap::fromImage(QImage::fromData(static_cast<const uchar *>(icon), iconSize)));
}

void SchematicView::ShowDocument()
{
    // The entry goes to the library as a whole record, as in OfferDocument, so both ask about the
    // same diagram.
    const ApiChars entry(RecordToApiText(m_entry));
    m_library.Call(HostCallback::ShowSchematicsInfo, ApiText(documentType), 0, entry.get());
}

#include "moc_schematic_view.cpp"
