#pragma once

#include "catalogprint/run_values.h"

#include "db/model/partslist_columns.h"
#include "db/model/record.h"
#include "print/data_text.h"
#include "print/print_data.h"

class TPrintPropertySort;

using PrintFields = std::vector<TPrintPropertyTextDataField *>;
// An assembly, the one above it, and so on up to the first one.
struct PrintLevel {
    const TVakRecord *header;
    const TVakRecord *reference; // the entry of the level above that opens it; the header where there is none
};
using PrintLevels = std::vector<PrintLevel>;

// Which lines of a value stand on this page; the others follow on the next ones.
struct TLineRangeInfo {
    int FirstLine = 0;
    int LastLine = -1; // -1 is the end

    int Count(int all) const { return (LastLine < 0 ? all : LastLine + 1) - FirstLine; }
};

struct TPrintPartsListEntry {
    TVakRecord Row; // of KATALOG
    TLineRangeInfo Lines;
    QList<int> Sheets;   // the drawings that it is printed with
    int MatrixPart = -1; // its row in the table of parts and products
};

struct TFootNoteEntry {
    int PluginIndex = -1;
    int ItemIndex = 0;
    TLineRangeInfo Lines;
};

// The order of rows by their texts, the first one being the most significant: by the alphabet of the language, numbers
// inside the texts by their value.
std::vector<int> SortedTexts(const std::vector<QStringList> &texts, const QString &language);

// How far the current assembly has been printed.
struct TPrintDataObjectBaseStkListenData {
    int PartsTableColumnPage = 0;
    int FootNoteTableColumnPage = 0;
    int SheetIndex = 0;
    int ImageIndex = 0; // drawings handed out
    int EntryIndex = 0;
    bool AtFirstEntry = true;
    int PartsImageRow = 0;
    int FootNoteIndex = 0;

    bool operator==(const TPrintDataObjectBaseStkListenData &) const = default;
};

struct TPrintDataObjectBaseStkListenDataStateObject : TPrintDataObjectDataStateObject {
    TPrintDataObjectBaseStkListenData Data;

    bool IsEqual(const TPrintDataObjectDataStateObject &other) const override
    {
        return Data == static_cast<const TPrintDataObjectBaseStkListenDataStateObject &>(other).Data;
    }
};

// What fields get their values from. Any of it may be missing.
struct PrintFieldSource {
    const TVakRecord *row = nullptr; // of KATALOG
    const TVakRecord *image = nullptr;
    PrintLevels levels;
    TLineRangeInfo lines;
};

// Prints the parts lists of assemblies with their drawings, one assembly at a time. Tables, drawings and galleries walk
// through it; what one page could not take comes on the next.
class TPrintDataObjectBaseStkListen : public TPrintDataObjectBase
{
public:
    using TPrintDataObjectBase::TPrintDataObjectBase;

    bool UseDisplayFilter = false; // only what fits the chosen machine

    // The assembly
    virtual const TPrintPropertySort &GetEntrySortProperty() const = 0;
    virtual const TVakRecord *GetModuleRecord() const = 0; // its header; null when there is none
    virtual PrintLevels GetHigherLevelRecords() const = 0; // of that assembly
    virtual const TVakRecord *GetRootRecord() const = 0;   // the header of the first one; may be null
    virtual void LoadModule(const VersionedKey &assembly, const QString &language);
    // In the order of the texts of these fields; nothing changes without any.
    void SortRecords(TVakRecords &records, const TPrintPropertySort &sort);
    std::vector<int> GetSortedOrder(const TVakRecords &records, const TPrintPropertySort &sort);

    // Values. A placeholder has the usual width of a value that is not known yet.
    void FillValues(const PrintFieldSource &source, const PrintFields &fields, bool placeholders);
    // Those fields that take their value from a level above, or those that do not.
    void FillDatabaseFieldValues(bool higherLevel, const TVakRecord *row, const PrintLevels &levels,
                                 const PrintFields &fields);

    // Drawings and entries that belong together are printed sheet after sheet. By the field an entry names its sheets
    // itself, else the drawings name its position. Nothing changes for an assembly with fewer drawings than minimum.
    void PrepareSheetIndex(int minimum, const QString &field, bool bySheetField);
    bool UsesSheetIndex() const { return m_sheetCount > 0; }
    int GetSheetCount() const { return std::max(1, m_sheetCount); }
    void ResetSheet(); // to the first one, and the first entry that stands on it
    void NextSheet();
    bool AllSheetsDone() const { return Data.SheetIndex >= GetSheetCount(); }
    void DropEntriesWithoutSheet();

    // Entries
    void ResetEntries();
    void NextEntry();
    int GetEntryIndex() const { return Data.EntryIndex; }
    void SetEntryIndex(int index);
    bool IsFirstEntry() const { return Data.AtFirstEntry; }
    bool EntriesDone() const { return Data.EntryIndex >= int(Entries.size()); }
    const TPrintPartsListEntry *GetCurrentPartsListEntry() const; // null at the end
    int GetEntryLineCount(const PrintFields &fields);
    void SplitEntry(int lines); // leaves so many to the current one
    void JoinEntry();

    // Drawings
    void ResetImages() { Data.ImageIndex = 0; }
    void NextImage() { ++Data.ImageIndex; }
    bool NoImageYet() const { return Data.ImageIndex == 0; }
    int GetImageCount() const;
    bool ImagesDone() const { return Data.ImageIndex >= GetImageCount(); }
    QString GetCurrentImageFile(); // empty when there is none, or when it could not be read
    const TVakRecord *GetCurrentImageRecord() const;

    // Pictures of the parts
    bool IsFirstPartsImageRow() const { return Data.PartsImageRow == 0; }
    bool PartsImageRowsDone() const { return Data.PartsImageRow >= SortedRows.Count(); }
    const TVakRecord *GetPartsImageRow() const;
    int GetPartsImageRowCount() const { return SortedRows.Count(); }
    int GetPartsImageRowIndex() const { return Data.PartsImageRow; }
    void SetPartsImageRowIndex(int index) { Data.PartsImageRow = index; }
    void NextPartsImageRow() { ++Data.PartsImageRow; }

    // The customer's footnotes
    bool FootNotesDone();
    bool IsFirstFootNote() const { return Data.FootNoteIndex < 1; }
    void NextFootNote() { ++Data.FootNoteIndex; }
    int GetFootNoteIndex() const { return Data.FootNoteIndex; }
    void SetFootNoteIndex(int index) { Data.FootNoteIndex = index; }
    int GetFootNoteLineCount();
    void SplitFootNote(int lines);
    void JoinFootNote();
    void FillFootNoteValues(const PrintFields &fields);

    int GetPartsTableColumnPage() const { return Data.PartsTableColumnPage; }
    void SetPartsTableColumnPage(int page) { Data.PartsTableColumnPage = page; }
    int GetFootNoteTableColumnPage() const { return Data.FootNoteTableColumnPage; }
    void SetFootNoteTableColumnPage(int page) { Data.FootNoteTableColumnPage = page; }

    QString GetFunctionValue(const QString &name, bool placeholder) override
    {
        return GetRunValue(*this, name, placeholder);
    }
    QString GetPluginFieldValue(const QString &table, const QString &field) override;
    void FillFieldValues(const PrintFields &fields) override;
    bool PageFlowAllows(const TPageDataFlowValue &flow) override;
    bool HasDrawings() override { return GetImageCount() > 0; }
    std::unique_ptr<TPrintDataObjectDataStateObject> CreateDataState() override;
    void RestoreDataState(const TPrintDataObjectDataStateObject &state) override;

protected:
    void ClearModule(const VersionedKey &assembly);
    void LoadEntries(const VersionedKey &assembly);
    void LoadImages(const VersionedKey &assembly, const QString &language);
    void SetEntries(const TVakRecords &rows);
    void RemoveImages() { m_images.clear(); }
    void KeepOnlyImage(int index); // all of them when there is no such drawing
    // As the parts list shows them, or the part properties, for a row with the key fields of KATALOG.
    void FillRowValues(const TVakRecord &row, const PrintFields &fields);
    TVakRecords ReadImages(const VersionedKey &assembly); // in their order
    // A temporary file with the drawing, one for all assemblies that show it; empty when it could not be read.
    QString ProvideDrawing(const TVakRecord &image, const QString &language);
    static QStringList GetTexts(const PrintFields &fields);

    TPrintDataObjectBaseStkListenData Data;
    std::vector<TPrintPartsListEntry> Entries;
    TVakRecords SortedRows;

private:
    struct Image {
        TVakRecord row;
        std::optional<QString> file; // once it was asked for
    };

    const TVakRecord *FindHigherLevelRow(const TPrintPropertyTextDataField &field, const PrintLevels &levels) const;
    const TStuecklistenFelder &GetColumns(const PrintFields &fields);
    void FillPluginFieldValues(const PrintFieldSource &source, const PrintFields &fields);
    void FillImageValues(const TVakRecord &image, const PrintFields &fields);
    void MatchByField(const QString &field);
    void MatchByPosition(const QString &field);
    QStringList GetEntryTexts(const QString &field);
    void SkipToSheet();
    VersionedKey GetModuleKey() const;
    std::optional<TFootNoteEntry> FindNextFootNote();
    template <typename Call>
    void ForEachPlugin(Call call) const;

    std::vector<Image> m_images;
    std::map<QStringList, QString> m_drawingFiles; // of the whole run, by what is read
    QString m_language;                            // of the drawings
    int m_sheetCount = 0;
    std::vector<TFootNoteEntry> m_footNotes; // those that were asked for
    std::map<QStringList, TStuecklistenFelder> m_columns;
};
