/*
 * Prints the parts lists of an assembly and of those below it. The assemblies are collected first,
 * and a document then joins the data, a layout and the page engine for the run. The section
 * repeats its content for one assembly after another, while the table asks the data for the header
 * or the current entry. The data keeps its position as assembly, entry and column page, which can
 * be saved and restored during layout. Installing the hooks and registering the classes connects
 * this with the general print code.
 */
#include "catalogprint/forms/parts_list_print.h"

#include "gears3d/drawing_import.h"
#include "gears3d/drawing_links.h"
#include "print/forms/field_choice.h"
#include "print/forms/print_windows.h"
#include "ui/vak_form.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/database_routines.h"
#include "db/plugin_filter.h"

namespace
{
// The complete position within the data. The cast in IsEqual requires that both states come from
// the same kind of data object.
struct PartsListState : TPrintDataObjectDataStateObject {
    int assembly = 0;
    int entry = 0;
    int columnPage = 0;

    bool IsEqual(const TPrintDataObjectDataStateObject &other) const override
    {
        const auto &state = static_cast<const PartsListState &>(other);
        return assembly == state.assembly && entry == state.entry && columnPage == state.columnPage;
    }
};
} // namespace

// The first language is the main one for texts and drawings; for an empty list it is an empty
// string.
PartsListData::PartsListData(const PrintServices &services, const QStringList &languages)
    : TPrintDataObjectBase(services), m_languages(languages), m_language(languages.value(0))
{
}

// Numbers count from 1, so "2" gives the second language. Zero, text that is no number, or a
// number beyond the list falls back to the main language.
QString PartsListData::GetLanguageCode(const QString &number)
{
    return m_languages.value(number.toInt() - 1, m_language);
}

// Drops what belonged to the previous assembly before reading the new one. An index behind the
// last assembly is allowed and marks the end: everything is then empty and nothing is read.
void PartsListData::SelectAssembly(int index)
{
    m_assembly = index;
    m_entry = ColumnPage = 0;
    m_entries.Clear();
    m_header.Clear();
    m_drawing.reset();
    if (AssembliesDone())
        return;
    TEbenenDaten level;
    m_entries = ReadPartsList(GetDbs(), Assemblies[size_t(index)], level);
    GetDbs().ReadBaugruppenKopf(m_header, Assemblies[size_t(index)]);
}

QString PartsListData::GetFunctionValue(const QString &name, bool placeholder)
{
    if (name == "Date"_L1)
        return QLocale().toString(QDate::currentDate(), QLocale::ShortFormat);
    return placeholder ? u"1000"_s : QString();
}

// An unset m_drawing means not looked for yet, an empty one means there is none. The database is
// thus searched once per assembly, even when no drawing is found.
QString PartsListData::GetDrawingFileName()
{
    if (m_drawing || AssembliesDone())
        return m_drawing.value_or(QString());
    m_drawing.emplace();
    TVakRecords sheets;
    GetDbs().GetRecords(sheets, u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, Assemblies[size_t(m_assembly)].Values());
    if (sheets.Count() == 0)
        return {};
    // An assembly can have several sheets; the first by I_BLATT is the one printed.
    sheets.SortByFieldKinds({u"I_BLATT"_s}, {feAutomatic});
    const VersionedKey image = sheets.GetRecord(0).GetKey(u"I_IMAGES"_s, u"I_PVER"_s);
    const ImageVariant variant = FindImageVariant(GetDbs(), image, {}, m_language);
    const QString fileName =
        MakeDrawingFileName(GetDbs(), image, variant.usage, variant.language, {}, variant.imageType);
    // Registered as temporary before it is written, so that a file left by a failed read is
    // covered too. The name is kept in m_drawing only after a successful read.
    AddTempFile(fileName);
    if (GetDbs().ReadPoolImageToFile(image, fileName, variant.language, variant.usage))
        m_drawing = fileName;
    return *m_drawing;
}

void PartsListData::FillFieldValues(const std::vector<TPrintPropertyTextDataField *> &fields)
{
    FillValues(m_header, fields);
}

void PartsListData::FillEntryValues(const std::vector<TPrintPropertyTextDataField *> &fields)
{
    FillValues(m_entries.GetRecord(m_entry), fields);
}

// Sets the simple kinds directly and gathers the database fields for a single query. Both lists
// grow together: of a fixed text, field A, a function and field B, just A and B are collected, and
// texts[0] and texts[1] go back to them.
void PartsListData::FillValues(const TVakRecord &record, const std::vector<TPrintPropertyTextDataField *> &fields)
{
    TStuecklistenFelder columns;
    std::vector<TPrintPropertyTextDataField *> columnFields;
    for (TPrintPropertyTextDataField *field : fields) {
        // A database field first gets an empty text. If the record turns out to be empty below, no
        // value of an earlier row remains.
        field->DataValue.SetText(field->Kind == fkFunction      ? GetFunctionValue(field->Value, true)
                                 : field->Kind == fkFixedText   ? field->GetText(m_language)
                                 : field->Kind == fkControlFile ? GetNamedValue(field->Value)
                                                                : QString());
        if (field->Kind != fkDatabaseField)
            continue;
        columns.AddFeld(std::make_unique<TStuecklistenFeld>(field->Value));
        columnFields.push_back(field);
    }
    if (columnFields.empty() || record.FieldCount() == 0)
        return;
    // So far the columns have just their names; the description from the configuration is applied
    // before their texts are requested.
    GetDbs().GetConfig().ApplyDataBaseDescription(columns);
    const QStringList texts = GetDbs().FillStuecklistenZeileTexts(columns,
                                                                  {.assembly = Assemblies[size_t(m_assembly)],
                                                                   .lfdNr = record.ValueOrEmpty(u"K_LFDNR"_s),
                                                                   .sheet = {},
                                                                   .katalog = &record},
                                                                  {}, m_language, true);
    for (size_t i = 0; i < columnFields.size(); ++i)
        columnFields[i]->DataValue = {.Text = texts[qsizetype(i)], .FieldName = columnFields[i]->Value};
}

std::unique_ptr<TPrintDataObjectDataStateObject> PartsListData::CreateDataState()
{
    auto state = std::make_unique<PartsListState>();
    state->assembly = m_assembly;
    state->entry = m_entry;
    state->columnPage = ColumnPage;
    return state;
}

// SelectAssembly resets entry and column page, so these are restored after it. It is skipped for
// the same assembly, which saves reading the parts list again.
void PartsListData::RestoreDataState(const TPrintDataObjectDataStateObject &state)
{
    const auto &saved = static_cast<const PartsListState &>(state);
    if (m_assembly != saved.assembly)
        SelectAssembly(saved.assembly);
    m_entry = saved.entry;
    ColumnPage = saved.columnPage;
}

QString PartsListConfig::EditDatabaseField(const QStringList &tables, const QString &current, quint16 fieldTypes,
                                           int level)
{
    return ChoosePrintField(*this, tables, current, fieldTypes, level);
}

QString PartsListSection::GetTypeCaption() const
{
    return TranslateText(u"!!Abschnitt für Stücklisten"_s);
}

// Runs the base class once per assembly, from the one where the data stands. Cancelling ends it
// with false between two assemblies.
bool PartsListSection::PrintObject()
{
    auto &data = static_cast<PartsListData &>(*GetDataObject());
    const int firstPage = data.GetActPage() + 1;
    for (; !data.AssembliesDone(); data.NextAssembly()) {
        if (data.CheckAbort())
            return false;
        TPrintSection::PrintObject();
    }
    // Makes the section span the pages of the whole loop. If three pages existed before and the
    // last one is now 9, it covers 4 to 9; without a new page the result is false.
    FirstPage = firstPage;
    return LastPage >= firstPage;
}

// Collects the fields of all cells first, so that the values for these rows are fetched together
// rather than cell by cell. The header takes them from the head of the assembly, other rows from
// the current entry.
void PartsListTable::FillRows(int kind, TPrintTableObjectRows &rows)
{
    std::vector<TPrintPropertyTextDataField *> fields;
    for (int row = 0; row < rows.GetRowCount(); ++row) {
        for (int column = 0; column < rows.GetColumnCount(); ++column) {
            const auto ofCell = rows.GetCell(column, row).Text->Fields.GetFields();
            fields.insert(fields.end(), ofCell.begin(), ofCell.end());
        }
    }
    if (kind == TPrintTableObjectRows::Header)
        Data().FillFieldValues(fields);
    else
        Data().FillEntryValues(fields);
    // A second pass is needed because the text of a cell is composed from the field values just
    // filled in.
    for (int row = 0; row < rows.GetRowCount(); ++row) {
        for (int column = 0; column < rows.GetColumnCount(); ++column) {
            TPrintTableObjectCell &cell = rows.GetCell(column, row);
            cell.CellText = cell.Text->GetText(Data().GetLanguages(), Data().GetViewerLanguage());
        }
    }
}

// Lists the root first and then goes depth first through the parts lists. If A contains B and C,
// and B contains C as well, the result is A, B, C. Remembering known assemblies also ends the
// recursion when one contains itself. An empty root gives an empty list.
std::vector<VersionedKey> GetAssembliesBelow(TVakDbs &database, const VersionedKey &root)
{
    std::vector<VersionedKey> assemblies;
    QSet<VersionedKey> known;
    // A std::function, because the lambda has to call itself by name.
    const std::function<void(const VersionedKey &)> add = [&](const VersionedKey &assembly) {
        if (assembly.IsEmpty() || known.contains(assembly))
            return;
        known.insert(assembly);
        assemblies.push_back(assembly);
        TEbenenDaten level;
        for (const TVakRecord &entry : ReadPartsList(database, assembly, level))
            add(GetInnerAssembly(entry));
    };
    add(root);
    return assemblies;
}

// Falls back to the language of the database, so that the data has a main language even when the
// caller names none.
PartsListDocument::PartsListDocument(const TVakForm &form, const std::vector<VersionedKey> &assemblies,
                                     const QStringList &languages)
    : Data({.dbs = &form.GetDbs(), .visObject = &form.GetVisObject(), .plugins = form.GetFilterWrapper()},
           languages.isEmpty() ? QStringList(form.GetDataBaseLanguage()) : languages)
{
    Data.Assemblies = assemblies;
}

// Shows its own progress, titled like the layout, and keeps the report alive until the other
// overload has returned.
bool PartsListDocument::Print(TPrintConfigBase &layout)
{
    constexpr bool canCancel = true;
    constexpr bool delayed = true;
    const auto report = UserInteraction::Current().StartProgress(layout.Name->Value, canCancel, delayed);
    Engine.SetTitle(layout.Name->Value);
    return Print(layout, *report);
}

bool PartsListDocument::Print(TPrintConfigBase &layout, RunReport &report)
{
    Data.SetReport(report);
    layout.SetDataObject(&Data);
    layout.SetEngine(&Engine);
    // The layout belongs to the caller and can outlive this document and the report. The guard
    // clears the pointers on an exception as well, so that none is left dangling.
    const auto release = qScopeGuard([&] {
        Data.SetReport(RunReport::None());
        layout.SetDataObject(nullptr);
        layout.SetEngine(nullptr);
    });
    Engine.NewDocument();
    return layout.PrintObject();
}

namespace
{
void PrintBelow(TVakForm &owner, CataloguePrint print, RunReport &report)
{
    PartsListDocument document(owner, GetAssembliesBelow(owner.GetDbs(), print.assembly), print.languages);
    // Fields that take their value from the control file look it up by name during layout, so
    // these must be set before Print.
    for (const QString &name : print.namedValues.Keys())
        document.Data.SetNamedValue(name, print.namedValues.GetValueDef(name));
    document.Engine.SetTitle(GetModuleHeadingLineIfHead(owner.GetDbs(), owner.GetVisObject(), owner.GetFilterWrapper(),
                                                        print.assembly, TranslateText(u"!!Gesamter Katalog"_s),
                                                        owner.GetDataBaseLanguage(), owner.GetViewerLanguage(), true));
    document.Engine.SetInchRulers(print.config->MassSystem->Value == msInches);
    document.Print(*print.config, report);
    document.Engine.Preview(true); // also what was ready when it was cancelled
}
} // namespace

void InstallCataloguePrint(TVakConfig &config)
{
    InstallPrintWindows();
    PrintForms::Current().printCatalogue = PrintBelow;
    // The lambda refers to the configuration instead of copying it and fills a new job per
    // drawing, so the parameters are those valid at the time of rendering.
    PrintForms::Current().renderDrawing = [&config](const QString &fileName, const QString &outFile, QSize &size) {
        DrawingJob job;
        LoadXvlSecurityParams(config, job.params);
        RenderDrawingForPrint(fileName, outFile, size, job);
    };
    RegisterPrintClasses();
    RegisterPrintClass<PartsListConfig>(u"PartsListConfig"_s);
    RegisterPrintClass<PartsListSection>(u"PartsListSection"_s);
    RegisterPrintClass<PartsListTable>(u"PartsListTable"_s);
}
