#pragma once

#include "catalogprint/assembly_list.h"
#include "catalogprint/matrix_data.h"
#include "catalogprint/parts_list_data.h"

class TPrintConfig;
class TPrintSection;

// How far the book has been printed.
struct TPrintDataObjectCatalogData {
    int KeywordTableColumnPage = 0;
    int TocTableColumnPage = 0;
    int PageIndexTableColumnPage = 0;
    int ModuleIndex = 0;
    int KeywordGroupIndex = 0;
    int TocIndex = 0;
    int PageIndexRow = 0;

    bool operator==(const TPrintDataObjectCatalogData &) const = default;
};

struct TPrintDataObjectCatalogDataStateObject : TPrintDataObjectBaseStkListenDataStateObject {
    TPrintDataObjectCatalogData Cursor;

    bool IsEqual(const TPrintDataObjectDataStateObject &other) const override
    {
        return TPrintDataObjectBaseStkListenDataStateObject::IsEqual(other) &&
               Cursor == static_cast<const TPrintDataObjectCatalogDataStateObject &>(other).Cursor;
    }
};

// An entry of the table of contents: an assembly or a section of the configuration.
struct TPrintTOCData {
    std::optional<TPrintBaugruppenDaten> Module;
    TPrintSection *Section = nullptr;
};

// A printed entry of a parts list, for the keyword index.
struct TPrintKeyword {
    VersionedKey Assembly;
    QString LfdNr;
    VersionedKey Material;
    int Page = -1; // -1: not printed
    int Module = 0;
    int Number = -1; // in the order in which they were printed
};

// Keywords that are printed as one.
struct TGroupedStichWort {
    std::vector<int> Rows;
    bool IsContinuation = false; // of the group before, on the next page
};

// A page index that is printed when the pages that follow it exist.
class TPageIndexAfterPrintObjectBase
{
public:
    virtual ~TPageIndexAfterPrintObjectBase() = default;
    virtual bool Execute() = 0;
};

// Prints a catalogue, or the part of it below an assembly, as a book: one assembly after the other with drawings and
// parts lists; on which page each was printed; and from that the table of contents, the keyword index and indexes of
// pages.
class TPrintDataObjectCatalog : public TPrintDataObjectBaseStkListen
{
public:
    explicit TPrintDataObjectCatalog(const PrintServices &services);
    ~TPrintDataObjectCatalog() override;

    VersionedKey Root = {u"0"_s}; // the first assembly
    QString Language;             // of the drawings
    void SetPrintLanguages(const QStringList &languages) { m_printLanguages = languages; }
    // Sections that are repeated in several languages change the first one.
    void SetFirstPrintLanguage(const QString &language) { m_printLanguages[0] = language; }
    TPrintConfig *GetPrintConfig() const; // null for one of another kind

    // Assemblies
    int GetModuleCount() const { return m_modules.Count(); }
    const TPrintBaugruppenDaten *GetModule(int index) const { return m_modules.Get(index); } // null outside the list
    bool ModulesDone() const { return m_cursor.ModuleIndex >= m_modules.Count(); }
    void NextModule();
    QString GetModuleLevel() const; // empty at the end
    // The first place at or after from, else the last one before it; -1 when the assembly is not in the book.
    int FindModuleIndex(const VersionedKey &assembly, int from) const;
    int GetPathDepth(int module) const; // 0 outside the list
    const TPrintMatrixData *GetMatrix() const { return m_matrix.get(); }
    bool ModuleUsesMatrix(const QString &level) const;
    PrintLevels GetLevels(const TPrintBaugruppenDaten &module) const;
    int LastModulePage = -1; // once the last assembly was printed

    // On which pages they are
    int GetModulePage(int module) const; // -1 when it has none
    QString GetModulePageText(int module) const;
    QString GetModulePageCountText(int module) const;
    int FindModuleForPage(int page) const; // -1 when there is none
    QString GetChapterTextOfPage(int page);
    QString GetModuleChapterText(int module);

    // The table of contents
    int GetTocCount() const { return int(m_toc.size()); }
    bool TocDone() const { return m_cursor.TocIndex >= GetTocCount(); }
    bool IsFirstTocEntry() const { return m_cursor.TocIndex < 1; }
    bool CurrentTocIsModule() const;
    void NextTocEntry();
    int GetTocIndex() const { return m_cursor.TocIndex; }
    void SetTocIndex(int index) { m_cursor.TocIndex = index; }
    const TPrintTOCData *GetCurrentTocData() const { return GetTocData(m_cursor.TocIndex); }
    const TPrintTOCData *GetTocData(int index) const; // null outside the list
    int TocToModuleIndex(int tocIndex);               // -1 for a section, and for an assembly that is not printed
    int ModuleToTocIndex(int module);
    QString GetTocChapterText(int tocIndex) const;
    void FillTocPageFields(const PrintFields &fields, int tocIndex);
    void FillSectionColumns(const TPrintTOCData &entry, const PrintFields &fields);
    int GetTocTableColumnPage() const { return m_cursor.TocTableColumnPage; }
    void SetTocTableColumnPage(int page) { m_cursor.TocTableColumnPage = page; }

    // The keyword index, sorted and grouped when it is first asked for
    void BuildKeywordIndex(); // adds what was not printed
    void RecordKeyword(const TVakRecord &row, int module);
    bool KeywordsDone();
    bool IsFirstKeywordGroup();
    void NextKeywordGroup() { ++m_cursor.KeywordGroupIndex; }
    void ResetKeywordGroup() { m_cursor.KeywordGroupIndex = 0; }
    int GetKeywordGroupIndex() const { return m_cursor.KeywordGroupIndex; }
    void SetKeywordGroupIndex(int index) { m_cursor.KeywordGroupIndex = index; }
    // The rows of KATALOG, and the numbers of their keywords.
    void GetKeywordGroupRecords(TVakRecords &records, std::vector<int> &rows);
    TVakRecord GetKeywordRecord(int row); // empty when it is gone
    int GetKeywordPage(int row) const;
    const TPrintBaugruppenDaten *GetKeywordModule(int row) const; // the assembly that it stands in
    int GetKeywordGroupSize() const;
    void ResizeKeywordGroup(int count); // the others form a group after it
    void JoinKeywordGroupContinuation();
    int GetKeywordTableColumnPage() const { return m_cursor.KeywordTableColumnPage; }
    void SetKeywordTableColumnPage(int page) { m_cursor.KeywordTableColumnPage = page; }

    // Indexes of pages
    bool BeginPageIndex() { return RunPendingPageIndex(); }
    void EndPageIndex() { m_pageIndexEnds.insert(GetActPage()); }
    bool HasPendingPageIndex() const { return m_pendingPageIndex != nullptr; }
    void SetPendingPageIndex(std::unique_ptr<TPageIndexAfterPrintObjectBase> index);
    bool RunPendingPageIndex();
    void PreparePageIndexList(int lastPage, int firstPage, bool withFollowing);
    bool PageIndexDone() const { return m_cursor.PageIndexRow >= int(m_pageIndexPages.size()); }
    bool IsFirstPageIndexRow() const { return m_cursor.PageIndexRow == 0; }
    void NextPageIndexRow() { ++m_cursor.PageIndexRow; }
    int GetPageIndexRow() const { return m_cursor.PageIndexRow; }
    void SetPageIndexRow(int row) { m_cursor.PageIndexRow = row; }
    const TPrintPageInfo *GetCurrentPageIndexInfo() const; // null at the end
    int GetCurrentPageIndexPage() const;                   // -1 at the end
    const TPrintPageInfo *GetPageInfo(int page) const;     // null when the page has none
    int GetPageIndexTableColumnPage() const { return m_cursor.PageIndexTableColumnPage; }
    void SetPageIndexTableColumnPage(int page) { m_cursor.PageIndexTableColumnPage = page; }

    QString GetFunctionValue(const QString &name, bool placeholder) override;
    QStringList GetLanguages() override { return m_printLanguages; }
    QString GetDrawingFileName() override { return m_mainImageFile; }
    QString GetLanguageCode(const QString &number) override;
    void PrepareData() override;
    void RunAfterPrintObjects(TPrintConfigBaseObject &config, TCVVPEngine &engine) override;
    void DeletePages(int first, int last, bool keepPageInfos, TCVVPEngine &engine) override;
    void MovePage(int from, int to, TCVVPEngine &engine) override;
    void SettingsChanged() override { m_keywordsDirty = true; }
    void NotePageOfEntry(int entry, int page, bool forContents) override;
    int GetCurrentEntry() override { return m_cursor.ModuleIndex; }
    std::unique_ptr<TPrintDataObjectDataStateObject> CreateDataState() override;
    void RestoreDataState(const TPrintDataObjectDataStateObject &state) override;
    const TPrintPropertySort &GetEntrySortProperty() const override;
    const TVakRecord *GetModuleRecord() const override;
    PrintLevels GetHigherLevelRecords() const override;
    const TVakRecord *GetRootRecord() const override { return m_rootRecord ? &*m_rootRecord : nullptr; }
    void LoadModule(const VersionedKey &assembly, const QString &language) override;

private:
    struct Walk;
    struct ModulePage {
        int page = -1;
        bool isFinal = false; // else only a reference to it was printed
    };

    void BuildModuleList();
    void CollectModules(Walk &walk, const VersionedKey &assembly, const TVakRecord *reference);
    void SortModules(TPrintBaugruppenDatenList &modules, const TPrintPropertySort &sort);
    void BuildContents(const TPrintBaugruppenDatenList &modules);
    void LoadCurrentModule();
    void LoadMatrix(const VersionedKey &assembly);
    void SkipHiddenModules();
    void SkipHiddenTocEntries();
    void MapContents();
    void EnsureKeywordIndex();
    QStringList GetKeywordTexts(int row, const PrintFields &fields);
    void SortKeywords();

    QStringList m_printLanguages;
    std::optional<TVakRecord> m_rootRecord;
    QString m_mainImageFile;
    std::unique_ptr<AssemblyReader> m_reader; // these two from the beginning of the run
    std::unique_ptr<AssemblyRules> m_rules;
    TPrintBaugruppenDatenList m_modules;
    std::vector<ModulePage> m_modulePages; // by module
    std::unique_ptr<TPrintMatrixData> m_matrix;
    TPrintDataObjectCatalogData m_cursor;

    std::vector<TPrintTOCData> m_toc;
    std::vector<int> m_modulesOfToc; // by entry; made when the first one is asked for
    std::vector<int> m_tocOfModules;

    std::vector<TPrintKeyword> m_keywords;
    std::vector<TGroupedStichWort> m_keywordGroups;
    bool m_keywordsDirty = true;

    std::set<int> m_pageIndexEnds; // pages on which an index of pages ended
    std::vector<TPrintPageInfo> m_pageIndexPages;
    std::unique_ptr<TPageIndexAfterPrintObjectBase> m_pendingPageIndex;
};
