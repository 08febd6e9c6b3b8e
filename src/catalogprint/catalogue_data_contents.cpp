// The registers of a book: table of contents, keyword index and indexes of pages.

#include "catalogprint/catalogue_config.h"
#include "catalogprint/catalogue_data.h"
#include "catalogprint/parts_list_sections.h"
#include "catalogprint/table_texts.h"

#include "base/translation.h"
#include "db/parts_list_rows.h"

// Contents

// Sections of the configuration stand where they are printed: before the assemblies or after them.
void TPrintDataObjectCatalog::BuildContents(const TPrintBaugruppenDatenList &modules)
{
    m_toc.clear();
    // An empty m_modulesOfToc is the sign for MapContents to build both mappings anew, so it has
    // to be emptied whenever the entries change.
    m_modulesOfToc.clear();
    bool modulesListed = false;
    const auto listModules = [&] {
        for (const TPrintBaugruppenDaten &module : modules)
            m_toc.push_back({module, nullptr});
        modulesListed = true;
    };
    for (TPrintSection *section : GetPrintConfig()->ChildrenOfClass<TPrintSection>()) {
        if (section->MainIndexData->SectionIsInIndex())
            m_toc.push_back({{}, section});
        // The assemblies follow directly after the first parts list section and are listed once,
        // even when more such sections come. With the sections A, parts list P and B, all in the
        // index, the contents run A, P, the assemblies, B.
        if (!modulesListed && dynamic_cast<TPrintStkLstSection *>(section))
            listModules();
    }
    // Without a parts list section the assemblies still get their entries, at the end.
    if (!modulesListed)
        listModules();
}

const TPrintTOCData *TPrintDataObjectCatalog::GetTocData(int index) const
{
    // The pointer leads into m_toc and holds until BuildContents fills it again.
    return index >= 0 && index < GetTocCount() ? &m_toc[size_t(index)] : nullptr;
}

bool TPrintDataObjectCatalog::CurrentTocIsModule() const
{
    const TPrintTOCData *entry = GetCurrentTocData();
    return entry && entry->Module;
}

void TPrintDataObjectCatalog::SkipHiddenTocEntries()
{
    // The loop stops at a section and at the end of the list, because CurrentTocIsModule is false
    // for both. So Module has a value whenever the rules are asked.
    while (CurrentTocIsModule() && !m_rules->ModulePasses(*GetCurrentTocData()->Module, true))
        ++m_cursor.TocIndex;
}

void TPrintDataObjectCatalog::NextTocEntry()
{
    ++m_cursor.TocIndex;
    SkipHiddenTocEntries();
}

// An assembly at the same place, else the same assembly at its first place.
void TPrintDataObjectCatalog::MapContents()
{
    // The mappings are built once for each list of entries. With no entries m_modulesOfToc stays
    // empty, and the callers check for that before they use an index.
    if (!m_modulesOfToc.empty() || m_toc.empty())
        return;
    std::vector<const TPrintBaugruppenDaten *> listed;
    for (const TPrintTOCData &entry : m_toc)
        listed.push_back(entry.Module ? &*entry.Module : nullptr);
    std::vector<const TPrintBaugruppenDaten *> printed;
    for (const TPrintBaugruppenDaten &module : m_modules)
        printed.push_back(&module);
    // The same chapter, the same place in the same assembly, the same assembly.
    const auto identities = [](const TPrintBaugruppenDaten &module) {
        // The keys go from the narrowest to the widest. The word in front marks a chapter key as
        // distinct from a plain place key, as all of them share one hash.
        const QStringList place = module.GetIdentity(true);
        return std::array{QStringList{u"chapter"_s, module.ChapterNumber} + place, place, module.GetIdentity(false)};
    };
    const auto map = [&](const auto &from, const auto &to) {
        QHash<QStringList, int> places;
        // Runs backwards because insert replaces an earlier value: an assembly at 2 and 5 is
        // stored with 5 first and then with 2, so its first place remains.
        for (int i = int(to.size()) - 1; i >= 0; --i) {
            if (to[size_t(i)]) {
                for (const QStringList &identity : identities(*to[size_t(i)]))
                    places.insert(identity, i);
            }
        }
        std::vector<int> mapped;
        for (const TPrintBaugruppenDaten *module : from) {
            int place = -1;
            if (module) {
                // The narrowest key that is found wins; wider ones are ignored once place is set.
                for (const QStringList &identity : identities(*module)) {
                    if (place < 0)
                        place = places.value(identity, -1);
                }
            }
            // Sections and assemblies without a counterpart add -1, so the result has one element
            // for each element of from and takes the same indexes.
            mapped.push_back(place);
        }
        return mapped;
    };
    // Each direction needs its own search, as one is not the reverse of the other: when an
    // assembly is listed twice and printed once, both entries can lead to the one module, but that
    // leads back to a single entry.
    m_modulesOfToc = map(listed, printed);
    m_tocOfModules = map(printed, listed);
}

int TPrintDataObjectCatalog::TocToModuleIndex(int tocIndex)
{
    MapContents();
    // If the entry exists, m_toc is not empty, so MapContents has filled m_modulesOfToc to the
    // same size and the index fits.
    return GetTocData(tocIndex) ? m_modulesOfToc[size_t(tocIndex)] : -1;
}

int TPrintDataObjectCatalog::ModuleToTocIndex(int module)
{
    MapContents();
    // A valid module is not enough here: without entries in the contents nothing is mapped and
    // m_tocOfModules can be empty.
    return GetModule(module) && !m_tocOfModules.empty() ? m_tocOfModules[size_t(module)] : -1;
}

QString TPrintDataObjectCatalog::GetTocChapterText(int tocIndex) const
{
    const TPrintTOCData *entry = GetTocData(tocIndex);
    return entry && entry->Module ? entry->Module->ChapterNumber : QString();
}

void TPrintDataObjectCatalog::FillTocPageFields(const PrintFields &fields, int tocIndex)
{
    const TPrintTOCData *entry = GetTocData(tocIndex);
    if (!entry)
        return;
    // This is -1 for a section, whose pages are taken from the section itself below.
    const int module = TocToModuleIndex(tocIndex);
    for (TPrintPropertyTextDataField *field : fields) {
        // Fields of other kinds, and functions other than the three below, keep the value they
        // have.
        if (field->Kind != fkFunction)
            continue;
        if (field->Value == "Page"_L1) {
            field->DataValue.SetText(entry->Section ? GetPageNumberText(entry->Section->FirstPage)
                                                    : GetModulePageText(module));
        } else if (field->Value == "AllPages"_L1) {
            field->DataValue.SetText(entry->Section ? GetPageCountText(entry->Section->LastPage)
                                                    : GetModulePageCountText(module));
        } else if (field->Value == "Chapters"_L1) {
            field->DataValue.SetText(GetTocChapterText(tocIndex));
        }
    }
}

// "Sections.Column1" and so on are the texts that the section has for the contents.
void TPrintDataObjectCatalog::FillSectionColumns(const TPrintTOCData &entry, const PrintFields &fields)
{
    if (!entry.Section)
        return;
    const PrintFieldList &columns = entry.Section->MainIndexData->Fields;
    const QString prefix = u"Sections.Column"_s;
    for (TPrintPropertyTextDataField *field : fields) {
        if (field->Kind != fkDatabaseField || !field->Value.startsWith(prefix))
            continue;
        // toInt gives 0 for text that is no number, and the next check turns that away. Columns
        // count from 1: with four fields "Sections.Column4" reads GetField(3), while
        // "Sections.Column5" is left as it is.
        const int number = field->Value.sliced(prefix.size()).toInt();
        if (number < 1 || number > std::min(10, columns.GetFieldCount()))
            continue;
        const TPrintPropertyTextDataField &column = columns.GetField(number - 1);
        const QString text = column.GetText(GetLanguageCodeByNumber(column.UserLanguage));
        // The book can be in a language that the layout does not know.
        field->DataValue.SetText(text.isEmpty() ? column.ValueMulti.GetTextWithFallback(GetViewerLanguage()) : text);
    }
}

// Keywords

void TPrintDataObjectCatalog::RecordKeyword(const TVakRecord &row, int module)
{
    m_keywordsDirty = true;
    // Number is the count before the row is added, so 0 for the first and 2 for the third. It
    // stays with the keyword when SortKeywords moves it and still tells the order of printing.
    m_keywords.push_back({.Assembly = row.GetKey(u"K_VARI"_s, u"K_VER"_s),
                          .LfdNr = row.ValueOrEmpty(u"K_LFDNR"_s),
                          .Material = row.GetKey(u"K_MATNR"_s, u"K_MVER"_s),
                          .Page = GetActPage(),
                          .Module = module,
                          .Number = int(m_keywords.size())});
    // Until the inner assembly is printed, it is found where it is named.
    const VersionedKey inner = GetNamedAssembly(row);
    const QList<int> *places = inner.IsEmpty() ? nullptr : m_modules.FindAll(inner);
    for (int place : places ? *places : QList<int>()) {
        // Places before the current assembly are left alone. With module 4 and the inner assembly
        // at 2 and 7, the current page is noted for 7 but not for 2.
        if (place >= module)
            NotePageOfEntry(place, GetActPage(), false);
    }
}

void TPrintDataObjectCatalog::BuildKeywordIndex()
{
    // A row is recognised by its assembly and K_LFDNR; page, module and material play no part.
    const auto keyOf = [](const TPrintKeyword &keyword) { return keyword.Assembly.Values() << keyword.LfdNr; };
    QSet<QStringList> known;
    // This takes in rows that an earlier call added, so calling the method again does not add them
    // twice.
    for (const TPrintKeyword &keyword : m_keywords)
        known.insert(keyOf(keyword));
    // An assembly can stand in the book several times. Its rows are read once and belong to the
    // first place: for an assembly at 3 and 8 they get Module 3.
    QSet<VersionedKey> read;
    for (int module = 0; module < m_modules.Count() && !CheckAbort(); ++module) {
        const VersionedKey assembly = m_modules[module].GetKey();
        if (read.contains(assembly))
            continue;
        read.insert(assembly);
        QString level;
        TVakRecords rows;
        GetDbs().ReadStuecklisteRecords(level, rows, true, false, assembly);
        for (const TVakRecord &row : rows) {
            // Page and Number keep their default of -1, which marks a row that was not printed.
            const TPrintKeyword keyword{.Assembly = assembly,
                                        .LfdNr = row.ValueOrEmpty(u"K_LFDNR"_s),
                                        .Material = row.GetKey(u"K_MATNR"_s, u"K_MVER"_s),
                                        .Module = module};
            if (!known.contains(keyOf(keyword)))
                m_keywords.push_back(keyword);
        }
    }
    SettingsChanged();
}

void TPrintDataObjectCatalog::EnsureKeywordIndex()
{
    // After an abort the flag stays set, and the groups that exist remain in use.
    if (!m_keywordsDirty || CheckAbort())
        return;
    m_keywordsDirty = false;
    SortKeywords();
}

// What the fields show for a keyword. Pages count by their number.
QStringList TPrintDataObjectCatalog::GetKeywordTexts(int row, const PrintFields &fields)
{
    const TVakRecord record = GetKeywordRecord(row);
    const TPrintBaugruppenDaten *module = GetKeywordModule(row);
    const PrintLevels levels = module ? GetLevels(*module) : PrintLevels();
    // The same field objects serve one keyword after the other. Without the reset, a field that
    // gets no value this time would show the text of the keyword before.
    for (TPrintPropertyTextDataField *field : fields)
        field->DataValue = {};
    FillDatabaseFieldValues(true, &record, levels, fields);
    FillDatabaseFieldValues(false, &record, levels, fields);
    for (TPrintPropertyTextDataField *field : fields) {
        // Comes after the other values so that the plain number stands in the end, -1 for a row
        // that was not printed.
        if (IsPageFunction(*field))
            field->DataValue.SetText(QString::number(m_keywords[size_t(row)].Page));
    }
    return GetTexts(fields);
}

// Each keyword's row is read once, for its place and for its group. Groups stand where their first keyword does.
void TPrintDataObjectCatalog::SortKeywords()
{
    PrintFieldList sortFields = GetPrintConfig()->GetSort().Fields;
    const TPrintPropertyGrouping &grouping = GetPrintConfig()->GetGrouping();
    // Grouping that is switched off is treated like grouping without fields, which gives each
    // keyword a group of its own below.
    PrintFieldList groupFields = grouping.Value.Enabled ? grouping.Fields.Fields : PrintFieldList();
    PrintFields fields = sortFields.GetFields();
    const PrintFields ofGroup = groupFields.GetFields();
    // Sort fields come first and group fields behind them, and the texts are cut apart by that
    // order. With two sort fields and one group field, texts 0 and 1 give the place and text 2 the
    // group.
    fields.insert(fields.end(), ofGroup.begin(), ofGroup.end());

    std::vector<QStringList> places;
    std::vector<QStringList> groups;
    const int count = int(m_keywords.size());
    for (int row = 0; row < count; ++row) {
        SetProgress(TranslateText(u"!!Stichwortverzeichnis wird erstellt"_s), row, count);
        // Keywords and groups are replaced after this loop, so an abort here leaves both as they
        // were and the row numbers in the groups still fit.
        if (CheckAbort())
            return;
        const TPrintKeyword &keyword = m_keywords[size_t(row)];
        const QStringList texts = fields.empty() ? QStringList() : GetKeywordTexts(row, fields);
        // Without sort fields the order is material, then page, then K_LFDNR.
        places.push_back(sortFields.GetFieldCount() > 0
                             ? texts.first(sortFields.GetFieldCount())
                             : keyword.Material.Values() << QString::number(keyword.Page) << keyword.LfdNr);
        // As the last key it matters just for keywords whose other texts are equal.
        places.back() << QString::number(keyword.Number);
        groups.push_back(texts.sliced(fields.empty() ? 0 : sortFields.GetFieldCount()));
    }
    std::vector<TPrintKeyword> sorted;
    std::map<QStringList, size_t> known;
    m_keywordGroups.clear();
    // The rows of a group are indexes into sorted, not into the old m_keywords. They become usable
    // when sorted takes its place at the end, and row numbers from before the sort no longer fit.
    for (int row : SortedTexts(places, GetLanguageCodeByNumber(1))) {
        sorted.push_back(m_keywords[size_t(row)]);
        const int place = int(sorted.size()) - 1;
        // The current size is the index that a new group will get. For texts that are known
        // already nothing is inserted, and the iterator gives the index of the earlier group.
        const auto [group, added] = known.try_emplace(groups[size_t(row)], m_keywordGroups.size());
        // Without group fields the group texts are all equal, and the second condition keeps the
        // keywords from ending up in one group. With the group texts A, B, A the rows form {0, 2}
        // and {1}.
        if (added || ofGroup.empty())
            m_keywordGroups.push_back({.Rows = {place}});
        else
            m_keywordGroups[group->second].Rows.push_back(place);
    }
    m_keywords = std::move(sorted);
}

bool TPrintDataObjectCatalog::KeywordsDone()
{
    EnsureKeywordIndex();
    return m_cursor.KeywordGroupIndex >= int(m_keywordGroups.size());
}

bool TPrintDataObjectCatalog::IsFirstKeywordGroup()
{
    EnsureKeywordIndex();
    return m_cursor.KeywordGroupIndex < 1;
}

void TPrintDataObjectCatalog::GetKeywordGroupRecords(TVakRecords &records, std::vector<int> &rows)
{
    records.Clear();
    rows.clear();
    // Asked before the progress is set, because this call can build the groups whose count is
    // shown there.
    const bool isDone = KeywordsDone();
    SetProgress(TranslateText(u"!!Stichwortverzeichnis wird erstellt"_s), m_cursor.KeywordGroupIndex,
                int(m_keywordGroups.size()));
    if (isDone)
        return;
    rows = m_keywordGroups[size_t(m_cursor.KeywordGroupIndex)].Rows;
    // A row that is gone still adds an empty record, so records and rows stay in step.
    for (int row : rows)
        records.Add(GetKeywordRecord(row));
}

TVakRecord TPrintDataObjectCatalog::GetKeywordRecord(int row)
{
    TVakRecord record;
    if (row >= 0 && row < int(m_keywords.size())) {
        const TPrintKeyword &keyword = m_keywords[size_t(row)];
        GetDbs().GetRecord(record, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s},
                           keyword.Assembly.Values() << keyword.LfdNr);
    }
    return record;
}

int TPrintDataObjectCatalog::GetKeywordPage(int row) const
{
    return row >= 0 && row < int(m_keywords.size()) ? m_keywords[size_t(row)].Page : -1;
}

const TPrintBaugruppenDaten *TPrintDataObjectCatalog::GetKeywordModule(int row) const
{
    return row >= 0 && row < int(m_keywords.size()) ? GetModule(m_keywords[size_t(row)].Module) : nullptr;
}

int TPrintDataObjectCatalog::GetKeywordGroupSize() const
{
    const int group = m_cursor.KeywordGroupIndex;
    // Past the last group the size counts as 1.
    return group < int(m_keywordGroups.size()) ? int(m_keywordGroups[size_t(group)].Rows.size()) : 1;
}

void TPrintDataObjectCatalog::ResizeKeywordGroup(int count)
{
    const size_t current = size_t(m_cursor.KeywordGroupIndex);
    if (current >= m_keywordGroups.size())
        return;
    // A continuation from an earlier call is used again, so another change of size moves rows
    // between the same two groups and does not add a third.
    if (current + 1 == m_keywordGroups.size() || !m_keywordGroups[current + 1].IsContinuation)
        m_keywordGroups.insert(m_keywordGroups.begin() + qsizetype(current) + 1,
                               TGroupedStichWort{.Rows = {}, .IsContinuation = true});
    // Taken after the insertion, which can move the groups in memory and would leave an earlier
    // reference dangling.
    std::vector<int> &rest = m_keywordGroups[current + 1].Rows;
    std::vector<int> all = std::move(m_keywordGroups[current].Rows);
    all.insert(all.end(), rest.begin(), rest.end());
    // Both parts are joined and cut anew, so the group can also grow back: five rows with count 3
    // become 3 and 2, and a later count of 4 makes them 4 and 1. A count below 0 or above the
    // total is clamped; the full total leaves an empty continuation.
    const auto end = all.begin() + std::clamp(count, 0, int(all.size()));
    rest.assign(end, all.end());
    m_keywordGroups[current].Rows.assign(all.begin(), end);
}

void TPrintDataObjectCatalog::JoinKeywordGroupContinuation()
{
    const size_t next = size_t(m_cursor.KeywordGroupIndex) + 1;
    if (next >= m_keywordGroups.size() || !m_keywordGroups[next].IsContinuation)
        return;
    std::vector<int> &rows = m_keywordGroups[next - 1].Rows;
    rows.insert(rows.end(), m_keywordGroups[next].Rows.begin(), m_keywordGroups[next].Rows.end());
    // The erased group lies behind the current one, so KeywordGroupIndex still points to the same
    // group.
    m_keywordGroups.erase(m_keywordGroups.begin() + qsizetype(next));
}

// Indexes of pages

void TPrintDataObjectCatalog::SetPendingPageIndex(std::unique_ptr<TPageIndexAfterPrintObjectBase> index)
{
    m_pendingPageIndex = std::move(index);
}

bool TPrintDataObjectCatalog::RunPendingPageIndex()
{
    // Taken out of the member before it runs, so that HasPendingPageIndex is false meanwhile and a
    // new index can be set without destroying the one that is running. Nothing pending counts as
    // success.
    const auto index = std::exchange(m_pendingPageIndex, nullptr);
    return !index || index->Execute();
}

// The pages since the last index, or with those that follow it first.
void TPrintDataObjectCatalog::PreparePageIndexList(int lastPage, int firstPage, bool withFollowing)
{
    m_cursor.PageIndexRow = 0;
    m_pageIndexPages.clear();
    // Looks for the last index end that is not after lastPage. With ends on 4 and 9 and lastPage
    // 8, upper_bound gives 9, the one before it is 4 and start becomes 5. Without such an end the
    // list starts at page 0.
    const auto end = m_pageIndexEnds.upper_bound(lastPage);
    const int start = end == m_pageIndexEnds.begin() ? 0 : *std::prev(end) + 1;
    const auto addPages = [this](int first, int last) {
        // The entries are copied in the order of GetPageInfos, so a page without an info gets no
        // row.
        for (const TPrintPageInfo &info : GetPageInfos()) {
            if (info.Page >= first && info.Page <= last)
                m_pageIndexPages.push_back(info);
        }
    };
    // With start 5, firstPage 7 and lastPage 8 the order is 7, 8, 5, 6. Without withFollowing,
    // pages 5 to 8 are added in one run and firstPage is not used.
    if (withFollowing)
        addPages(firstPage, lastPage);
    addPages(start, withFollowing ? firstPage - 1 : lastPage);
}

const TPrintPageInfo *TPrintDataObjectCatalog::GetCurrentPageIndexInfo() const
{
    const int row = m_cursor.PageIndexRow;
    // The pointer leads into m_pageIndexPages and holds until PreparePageIndexList fills it again.
    return row >= 0 && row < int(m_pageIndexPages.size()) ? &m_pageIndexPages[size_t(row)] : nullptr;
}

int TPrintDataObjectCatalog::GetCurrentPageIndexPage() const
{
    const TPrintPageInfo *info = GetCurrentPageIndexInfo();
    return info ? info->Page : -1;
}

const TPrintPageInfo *TPrintDataObjectCatalog::GetPageInfo(int page) const
{
    const auto found = std::ranges::find(GetPageInfos(), page, &TPrintPageInfo::Page);
    return found == GetPageInfos().end() ? nullptr : &*found;
}
