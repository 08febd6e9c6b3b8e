/*
 * Declares the two index tables of a catalogue, one for the contents and one for keywords. Both
 * are thin views: the list position and the column page are kept in the catalogue data object, and
 * the methods for moving through the list only pass on to it. The fill methods read the entry on
 * which that object stands, so moving the position changes what the next row shows.
 */
#pragma once

#include "catalogprint/catalogue_data.h"
#include "print/table_object.h"

// The table of contents: a block of rows for assemblies and one for sections.
class TPrintInhaltObject : public TPrintTableObject
{
public:
    QString GetClassName() const override { return u"TPrintInhaltObject"_s; }
    QString GetTypeCaption() const override { return u"!!Inhaltsverzeichnis"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    bool GetInheritedOption() const override { return true; }
    bool IsAtListEnd() const override { return Data().TocDone(); }
    bool IsAtListStart() const override { return Data().IsFirstTocEntry(); }
    void NextItem() override { Data().NextTocEntry(); }
    int GetListPosition() const override { return Data().GetTocIndex(); }
    void SetListPosition(int position) override { Data().SetTocIndex(position); }
    // Each of the two tables has its own column page in the data object, so they do not disturb
    // each other within one run.
    int GetColumnPage() const override { return Data().GetTocTableColumnPage(); }
    void SetColumnPage(int index) override { Data().SetTocTableColumnPage(index); }
    quint8 GetRowTypes() const override;
    int GetRowBlockInheritedValue(int kind) const override;
    bool GetRowBlockInheritedOption(int kind) const override;
    quint8 GetRowBlockFieldKinds(int kind) const override;
    // Depends on the current entry, so the answer can change with each step through the list.
    TPrintTableObjectRows &GetDataRows() override;
    void FillRows(int kind, TPrintTableObjectRows &rows) override;
    void RowsPrinted(int kind, TPrintTableObjectRows &rows) override;
    void PrepareRows(int kind, TPrintTableObjectRows &rows) override;

private:
    // An unchecked cast: the data object must be set and must be that of a catalogue. CanAddTo
    // keeps the table within catalogue configurations.
    TPrintDataObjectCatalog &Data() const { return static_cast<TPrintDataObjectCatalog &>(*GetDataObject()); }
    const TPrintTOCData *GetEntry(int kind) const; // null for the head and at the end
    // Placeholders are asked for in printed cells but not in filters, which compare the plain
    // values.
    void FillFields(int kind, const PrintFields &fields, bool placeholders) const;
};

// The keyword index: each group of keywords in one row, with its values joined.
class TPrintStichWortObject : public TPrintTableObject
{
public:
    QString GetClassName() const override { return u"TPrintStichWortObject"_s; }
    QString GetTypeCaption() const override { return u"!!Stichwortverzeichnis"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    bool GetInheritedOption() const override { return true; }
    bool IsAtListEnd() const override { return Data().KeywordsDone(); }
    bool IsAtListStart() const override { return Data().IsFirstKeywordGroup(); }
    void NextItem() override { Data().NextKeywordGroup(); }
    int GetListPosition() const override { return Data().GetKeywordGroupIndex(); }
    void SetListPosition(int position) override { Data().SetKeywordGroupIndex(position); }
    int GetColumnPage() const override { return Data().GetKeywordTableColumnPage(); }
    void SetColumnPage(int index) override { Data().SetKeywordTableColumnPage(index); }
    // The three methods for sub-items let a group of keywords be divided; they act on data rows
    // only.
    int GetSubItemCount(int kind) override;
    void SetSubItemLimit(int kind, int count) override;
    void ClearSubItemLimit(int kind) override;
    void FillRows(int kind, TPrintTableObjectRows &rows) override;
    void RowsPrinted(int kind, TPrintTableObjectRows &rows) override;
    void PrepareRows(int kind, TPrintTableObjectRows &rows) override;

private:
    // One keyword of the current group. It holds its own record, so pointers to that record are
    // good as long as the entry lives; the number is what the data object takes for the page and
    // the module.
    struct Entry {
        TVakRecord record;
        int keyword;
    };

    TPrintDataObjectCatalog &Data() const { return static_cast<TPrintDataObjectCatalog &>(*GetDataObject()); }
    std::vector<Entry> GetGroup(int kind) const;
    void FillFields(const Entry &entry, const PrintFields &fields) const;
    // Const for the table only: it writes values into the filter fields of the row.
    bool PassesFilter(const Entry &entry, const TPrintTableObjectRow &row) const;
    QString GetKeywordVariableText(const QString &name, int keyword) const;
};

// Different texts in their order, as the configuration groups keywords.
QString JoinKeywordValues(const QStringList &values, const TPrintPropertyGrouping::Options &options);
