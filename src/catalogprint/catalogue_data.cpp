/*
 * Supplies the data for printing a catalogue: which assemblies come in which order, what each one
 * holds and on which page it begins. PrepareData walks the structure from Root into m_modules,
 * builds the contents from the same list or a second walk, and loads the first module that passes
 * the rules. NextModule then moves the cursor on. Hidden modules stay in the list and are only
 * skipped, so they can still be found and given a page. m_modulePages runs parallel to m_modules,
 * and page numbers noted there have to follow when pages are deleted or moved.
 */
#include "catalogprint/catalogue_data.h"

#include "catalogprint/catalogue_config.h"
#include "catalogprint/parts_list_sections.h"
#include "catalogprint/parts_list_table.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "config/language_table.h"
#include "db/parts_list_rows.h"
#include "db/plugin_hooks.h"

// One way through the structure.
struct TPrintDataObjectCatalog::Walk {
    TPrintBaugruppenDatenList &modules;
    const bool repeat; // assemblies come wherever they are used
    const TPrintPropertySort &sort;
    // Path and chapter grow and shrink with the recursion in CollectModules. The last number in
    // chapter counts the chapters found so far on the open level.
    std::vector<TPrintBaugruppenDaten::Step> path = {};
    QList<int> chapter = {};
};

TPrintDataObjectCatalog::TPrintDataObjectCatalog(const PrintServices &services)
    : TPrintDataObjectBaseStkListen(services)
{
}

TPrintDataObjectCatalog::~TPrintDataObjectCatalog() = default;

TPrintConfig *TPrintDataObjectCatalog::GetPrintConfig() const
{
    // Null for another kind of configuration. The callers here use the result unchecked, so this
    // object has to be run with a TPrintConfig.
    return dynamic_cast<TPrintConfig *>(PrintConfig);
}

// The order of the assemblies

// A shared assembly comes once unless they are repeated; one that contains itself ends there.
void TPrintDataObjectCatalog::CollectModules(Walk &walk, const VersionedKey &assembly, const TVakRecord *reference)
{
    const auto isAssembly = [&](const TPrintBaugruppenDaten::Step &step) { return step.assembly == assembly; };
    // Returns before anything is pushed, so path and chapter stay balanced for the caller. The
    // test against the path is needed even when assemblies are repeated, as a cycle would
    // otherwise never end.
    if (CheckAbort() || (!walk.repeat && walk.modules.FindAll(assembly)) || std::ranges::any_of(walk.path, isAssembly))
        return;
    const AssemblyReader::Assembly &read = m_reader->Get(assembly);
    walk.path.push_back({assembly, read.level});
    TVakRecords headers = read.headers;
    // An assembly with entries but no head row gets a header made from its key, so that it has a
    // place in the list.
    if (headers.Count() == 0 && read.hasEntries) {
        headers.Add(
            {{u"K_VARI"_s, assembly.number}, {u"K_VER"_s, assembly.version}, {u"K_EBENE"_s, {}}, {u"K_LFDNR"_s, {}}});
    }
    QStringList numbers;
    for (int number : walk.chapter)
        numbers << QString::number(number);
    // Several head rows give several modules with the same path and chapter number.
    for (const TVakRecord &header : headers) {
        walk.modules.Add({.Header = header,
                          .Reference = reference ? *reference : header,
                          .Path = walk.path,
                          .ChapterNumber = numbers.join(u'.')});
    }
    // Sorts a copy, because the cached rows are shared with the walk for the contents, which may
    // use another order.
    TVakRecords inner = read.inner;
    SortRecords(inner, walk.sort);
    // An assembly kept out of the contents opens no level, and its children count on in the level
    // above. If the root holds A, a hidden B with C inside, and D, then A is 1, C is 2 and D is 3.
    const bool isChapter = walk.chapter.isEmpty() || m_rules->IsModuleShown(assembly, true, false);
    if (isChapter)
        walk.chapter << 0;
    for (const TVakRecord &entry : inner) {
        if (m_rules->IsModuleShown(GetNamedAssembly(entry), true, false))
            ++walk.chapter.last();
        CollectModules(walk, GetNamedAssembly(entry), &entry);
    }
    if (isChapter)
        walk.chapter.removeLast();
    walk.path.pop_back();
}

void TPrintDataObjectCatalog::SortModules(TPrintBaugruppenDatenList &modules, const TPrintPropertySort &sort)
{
    // Without sort fields the order of the walk stays. Otherwise the references are gathered by
    // place, so the sorted indexes fit Reorder. Chapter numbers were given by the walk and move
    // along with their modules.
    if (sort.Fields.GetFieldCount() == 0)
        return;
    TVakRecords references;
    for (const TPrintBaugruppenDaten &module : modules)
        references.Add(module.Reference);
    modules.Reorder(GetSortedOrder(references, sort));
}

void TPrintDataObjectCatalog::BuildModuleList()
{
    const TPrintConfig &config = *GetPrintConfig();
    SetStatusText(TranslateText(u"!!Inhaltsverzeichnis wird erstellt"_s));
    // Made anew for each build, so nothing cached from an earlier run is used. The rules keep a
    // reference to the reader, which therefore comes first.
    m_reader = std::make_unique<AssemblyReader>(GetDbs(), UseDisplayFilter);
    m_rules = std::make_unique<AssemblyRules>(config.NichtAufzuloesendeTypen->Filters, *m_reader);
    m_modules.Clear();
    Walk walk{m_modules, config.RepeatBaugruppen->Value, *config.BaugruppenSort};
    CollectModules(walk, Root, nullptr);
    if (!config.BaugruppenSortStruct->Value)
        SortModules(m_modules, *config.BaugruppenSort);
    // Sized only after sorting, since the pages are stored by a module's final place.
    m_modulePages.assign(size_t(m_modules.Count()), {});

    const TPrintPropertySortInhalt &contents = *config.InhaltSort;
    // One list serves both only if order and repetition agree. If pages print an assembly used
    // twice only once and the contents repeat it, m_modules has it at one place and the second
    // walk lists it at two.
    if (contents.SameAsBaugruppe && config.RepeatBaugruppen->Value == config.RepeatBaugruppenInInhalt->Value) {
        BuildContents(m_modules);
    } else {
        TPrintBaugruppenDatenList listed;
        const TPrintPropertySort &sort = contents.SameAsBaugruppe ? *config.BaugruppenSort : contents.SortObject;
        Walk contentsWalk{listed, config.RepeatBaugruppenInInhalt->Value, sort};
        CollectModules(contentsWalk, Root, nullptr);
        if (!(contents.SameAsBaugruppe ? config.BaugruppenSortStruct->Value : contents.SortWithStruct))
            SortModules(listed, sort);
        BuildContents(listed);
    }
    m_cursor = {};
    SkipHiddenModules();
}

void TPrintDataObjectCatalog::SkipHiddenModules()
{
    while (!ModulesDone() && !m_rules->ModulePasses(m_modules[m_cursor.ModuleIndex], false))
        ++m_cursor.ModuleIndex;
}

void TPrintDataObjectCatalog::PrepareData()
{
    m_keywords.clear();
    m_keywordsDirty = true;
    LastModulePage = -1;
    BuildModuleList();
    // An aborted walk leaves an incomplete list, so nothing is loaded from it.
    if (CheckAbort())
        return;
    SkipHiddenTocEntries();
    LoadCurrentModule();
    m_rootRecord.reset();
    m_mainImageFile.clear();
    TVakRecord root;
    // Without a head for Root the record stays empty and there is no main image, but the current
    // module is already loaded.
    if (!GetDbs().ReadBaugruppenKopf(root, Root))
        return;
    m_rootRecord = root;
    const TVakRecords images = ReadImages(Root);
    if (images.Count() > 0)
        m_mainImageFile = ProvideDrawing(images.GetRecord(0), {});
}

void TPrintDataObjectCatalog::NextModule()
{
    ++m_cursor.ModuleIndex;
    SkipHiddenModules();
    LoadCurrentModule();
}

void TPrintDataObjectCatalog::LoadCurrentModule()
{
    // Past the last module nothing is loaded, and the data of the previous one stays.
    if (!ModulesDone())
        LoadModule(m_modules[m_cursor.ModuleIndex].GetKey(), Language);
}

void TPrintDataObjectCatalog::LoadModule(const VersionedKey &assembly, const QString &language)
{
    // Dropped before the check for an abort, so the matrix of the previous module is never left
    // behind.
    m_matrix.reset();
    SetProgress(TranslateText(u"!!Drucke Baugruppe"_s) + u' ' + assembly.number, m_cursor.ModuleIndex,
                m_modules.Count());
    if (CheckAbort())
        return;
    Language = language;
    ClearModule(assembly);
    LoadEntries(assembly);
    // A matrix module shows the drawings of its first part, taken in the order of the matrix and
    // not in the sorted one. Without parts it keeps its own.
    VersionedKey drawn = assembly;
    if (ModuleUsesMatrix(GetModuleLevel())) {
        LoadMatrix(assembly);
        if (m_matrix->GetParts().Count() > 0)
            drawn = m_matrix->GetParts().GetRecord(0).GetKey(u"K_VARI"_s, u"K_VER"_s);
    }
    LoadImages(drawn, language);
}

void TPrintDataObjectCatalog::LoadMatrix(const VersionedKey &assembly)
{
    m_matrix = std::make_unique<TPrintMatrixData>();
    m_matrix->LoadProductFamily(GetDbs(), assembly, UseDisplayFilter);
    const TVakRecords &parts = m_matrix->GetParts();
    std::vector<int> order(size_t(parts.Count()));
    std::iota(order.begin(), order.end(), 0);
    if (GetEntrySortProperty().Fields.GetFieldCount() > 0)
        order = GetSortedOrder(parts, GetEntrySortProperty());
    TVakRecords rows;
    for (int part : order)
        rows.Add(parts.GetRecord(part));
    SetEntries(rows);
    // Each entry remembers which part of the matrix it shows. With the order {2, 0, 1} the first
    // entry gets MatrixPart 2. This relies on SetEntries keeping one entry for each row, in that
    // order.
    for (size_t i = 0; i < order.size(); ++i)
        Entries[i].MatrixPart = order[i];
}

bool TPrintDataObjectCatalog::ModuleUsesMatrix(const QString &level) const
{
    // Only the first parts list section of the configuration decides. Without one, or without a
    // type section for the level, there is no matrix.
    const std::vector<TPrintStkLstSection *> sections = GetPrintConfig()->ChildrenOfClass<TPrintStkLstSection>();
    const TPrintStkLstTypSection *section = sections.empty() ? nullptr : sections.front()->FindTypSection(level);
    return section && HasMatrixTable(*section);
}

QString TPrintDataObjectCatalog::GetModuleLevel() const
{
    return ModulesDone() ? QString() : m_modules[m_cursor.ModuleIndex].GetLevel();
}

int TPrintDataObjectCatalog::FindModuleIndex(const VersionedKey &assembly, int from) const
{
    const QList<int> *places = m_modules.FindAll(assembly);
    if (!places)
        return -1;
    // Gives the next place at or after from, else the last one. With places 2, 5 and 9, from 4
    // gives 5 and from 10 gives 9. Only an assembly that is not in the list gives -1.
    const auto next = std::ranges::lower_bound(*places, from);
    return next == places->end() ? places->last() : *next;
}

int TPrintDataObjectCatalog::GetPathDepth(int module) const
{
    const TPrintBaugruppenDaten *found = GetModule(module);
    // The first assembly has depth 1, so 0 is left for an index outside the list.
    return found ? int(found->Path.size()) : 0;
}

// Pages

void TPrintDataObjectCatalog::NotePageOfEntry(int entry, int page, bool forContents)
{
    if (entry >= int(m_modulePages.size()))
        return; // a section inside the page has printed all the others
    // The first page noted is kept, except that a final one replaces one that is not. Later final
    // pages change nothing.
    ModulePage &noted = m_modulePages[size_t(entry)];
    if (noted.page >= 0 && (!forContents || noted.isFinal))
        return;
    noted = {page, forContents};
    if (!forContents)
        return;
    // Assemblies that have no page of their own are found at the first one below them.
    const std::vector<TPrintBaugruppenDaten::Step> &path = m_modules[entry].Path;
    // Goes from the module itself up to the first assembly and passes the page on to those that
    // are hidden and may use it.
    for (auto step = path.rbegin(); step != path.rend(); ++step) {
        if (m_rules->IsModuleShown(step->assembly, false, false) || !m_rules->UseSubModulesForPageNo(step->assembly))
            continue;
        const QList<int> *places = m_modules.FindAll(step->assembly);
        // Of several places the nearest one before this entry is meant: with places 3 and 8 and
        // entry 10 it is 8. Each further call thus gets a smaller index, so the recursion ends.
        const auto above = places ? std::ranges::lower_bound(*places, entry) : QList<int>::const_iterator();
        if (places && above != places->begin() && !m_modulePages[size_t(*std::prev(above))].isFinal)
            NotePageOfEntry(*std::prev(above), page, true);
    }
}

int TPrintDataObjectCatalog::GetModulePage(int module) const
{
    return module >= 0 && module < int(m_modulePages.size()) ? m_modulePages[size_t(module)].page : -1;
}

QString TPrintDataObjectCatalog::GetModulePageText(int module) const
{
    const int page = GetModulePage(module);
    return page < 0 ? QString() : GetPageNumberText(page);
}

QString TPrintDataObjectCatalog::GetModulePageCountText(int module) const
{
    const int page = GetModulePage(module);
    return page < 0 ? QString() : GetPageCountText(page);
}

int TPrintDataObjectCatalog::FindModuleForPage(int page) const
{
    // Pages behind the last module page belong to no assembly, though an earlier one would
    // otherwise be found.
    if (LastModulePage >= 0 && page > LastModulePage)
        return -1;
    // The last one that began on it or before. One that was printed goes before one that was only referred to.
    const auto isNearer = [](const ModulePage &noted, const ModulePage &best) {
        // A final page wins over one that is not, even if it lies further back: for page 4, a
        // final 2 beats a provisional 4. Among equals the later page wins, and on the same page
        // the later module.
        return noted.isFinal == best.isFinal ? noted.page >= best.page : noted.isFinal;
    };
    int nearest = -1;
    for (int i = 0; i < int(m_modulePages.size()); ++i) {
        const ModulePage &noted = m_modulePages[size_t(i)];
        if (noted.page >= 0 && noted.page <= page && (nearest < 0 || isNearer(noted, m_modulePages[size_t(nearest)])))
            nearest = i;
    }
    return nearest;
}

QString TPrintDataObjectCatalog::GetChapterTextOfPage(int page)
{
    // Pages after the modules count as one more chapter. The number comes from all modules in the
    // list, hidden ones included, so 12 modules give 13.
    if (LastModulePage >= 0 && page > LastModulePage)
        return QString::number(m_modules.Count() + 1);
    return GetModuleChapterText(FindModuleForPage(page));
}

QString TPrintDataObjectCatalog::GetModuleChapterText(int module)
{
    // Goes through the contents, because a module can stand at another place there than in
    // m_modules.
    return GetTocChapterText(ModuleToTocIndex(module));
}

void TPrintDataObjectCatalog::DeletePages(int first, int last, bool keepPageInfos, TCVVPEngine &engine)
{
    TPrintDataObjectBaseStkListen::DeletePages(first, last, keepPageInfos, engine);
    const auto isDeleted = [=](int page) { return page >= first && page <= last; };
    for (ModulePage &noted : m_modulePages) {
        // Back to the state BuildModuleList gives it, so the module can be noted again when it is
        // printed anew.
        if (isDeleted(noted.page))
            noted = {};
    }
    // The result is added to the flag with |=, so a deletion without keywords does not clear a
    // change still waiting.
    m_keywordsDirty |=
        std::erase_if(m_keywords, [&](const TPrintKeyword &keyword) { return isDeleted(keyword.Page); }) > 0;
}

void TPrintDataObjectCatalog::MovePage(int from, int to, TCVVPEngine &engine)
{
    TPrintDataObjectBaseStkListen::MovePage(from, to, engine);
    // Every page index stored here has to be moved alike, and a new member that holds one needs
    // the same. Modules without a page pass -1 through as well.
    for (ModulePage &noted : m_modulePages)
        noted.page = MovedPageIndex(noted.page, from, to);
    for (TPrintKeyword &keyword : m_keywords)
        keyword.Page = MovedPageIndex(keyword.Page, from, to);
    LastModulePage = MovedPageIndex(LastModulePage, from, to);
    // Elements of a set cannot be changed in place, so the moved ends are gathered in a new one.
    std::set<int> ends;
    for (int page : m_pageIndexEnds)
        ends.insert(MovedPageIndex(page, from, to));
    m_pageIndexEnds = std::move(ends);
}

// Values

QString TPrintDataObjectCatalog::GetFunctionValue(const QString &name, bool placeholder)
{
    // A placeholder gets a fixed text, and no page is looked up for it.
    if (name == "Chapters"_L1)
        return placeholder ? u"1000"_s : GetChapterTextOfPage(GetActPage());
    return TPrintDataObjectBaseStkListen::GetFunctionValue(name, placeholder);
}

QString TPrintDataObjectCatalog::GetLanguageCode(const QString &number)
{
    qint32 place = 1;
    if (!TryTextToInteger(number, place) && BuiltInLanguageCodes().contains(number))
        return number;
    // Places count from 1 and stop at the last language: with three languages, 5 gives the third.
    // A place of 0 or an empty list gives a negative index and so DE.
    const qsizetype index = std::min<qsizetype>(place, m_printLanguages.size()) - 1;
    return index < 0 ? u"DE"_s : m_printLanguages[index];
}

const TPrintPropertySort &TPrintDataObjectCatalog::GetEntrySortProperty() const
{
    return *GetPrintConfig()->StuecklistenSort;
}

const TVakRecord *TPrintDataObjectCatalog::GetModuleRecord() const
{
    if (!ModulesDone())
        return &m_modules[m_cursor.ModuleIndex].Header;
    // Once all modules are done, the record of the root stands in for them.
    return GetRootRecord();
}

PrintLevels TPrintDataObjectCatalog::GetHigherLevelRecords() const
{
    return ModulesDone() ? PrintLevels() : GetLevels(m_modules[m_cursor.ModuleIndex]);
}

PrintLevels TPrintDataObjectCatalog::GetLevels(const TPrintBaugruppenDaten &module) const
{
    PrintLevels levels = {{&module.Header, &module.Reference}};
    // Starts at the direct parent and ends at the first assembly: for the path R, A, B it adds A
    // and then R behind B itself. The levels hold pointers into the list, so they are valid only
    // until it changes.
    for (size_t i = module.Path.size() - 1; i > 0; --i) {
        if (const QList<int> *places = m_modules.FindAll(module.Path[i - 1].assembly)) {
            // An assembly above that stands at several places is taken from its first one.
            const TPrintBaugruppenDaten &above = m_modules[places->first()];
            levels.push_back({&above.Header, &above.Reference});
        }
    }
    return levels;
}

// Where the run is

std::unique_ptr<TPrintDataObjectDataStateObject> TPrintDataObjectCatalog::CreateDataState()
{
    auto state = std::make_unique<TPrintDataObjectCatalogDataStateObject>();
    state->Data = Data;
    // Only the position is kept and not the list, so a state has a meaning only as long as
    // m_modules stays the same.
    state->Cursor = m_cursor;
    return state;
}

void TPrintDataObjectCatalog::RestoreDataState(const TPrintDataObjectDataStateObject &state)
{
    TPrintDataObjectBaseStkListen::RestoreDataState(state);
    // The cast is unchecked, so the state must be one that CreateDataState of this class has made.
    m_cursor = static_cast<const TPrintDataObjectCatalogDataStateObject &>(state).Cursor;
}

void TPrintDataObjectCatalog::RunAfterPrintObjects(TPrintConfigBaseObject &config, TCVVPEngine &engine)
{
    // Comes before the base class, so a page index still waiting is done by the time that runs.
    RunPendingPageIndex();
    TPrintDataObjectBaseStkListen::RunAfterPrintObjects(config, engine);
}
