#pragma once

#include "catalogprint/catalogue_data.h"
#include "print/table_object.h"

// A table that walks through the entries of the current assembly.
class PartsListTable : public TPrintTableObject
{
public:
    QString GetTypeCaption() const override { return u"!!Stückliste"_s; }
    bool GetInheritedOption() const override { return true; }
    bool IsAtListEnd() const override { return Data().EntriesDone(); }
    bool IsAtListStart() const override { return Data().IsFirstEntry(); }
    void NextItem() override { Data().NextEntry(); }
    int GetListPosition() const override { return Data().GetEntryIndex(); }
    void SetListPosition(int position) override { Data().SetEntryIndex(position); }
    int GetColumnPage() const override { return Data().GetPartsTableColumnPage(); }
    void SetColumnPage(int index) override { Data().SetPartsTableColumnPage(index); }

protected:
    TPrintDataObjectBaseStkListen &Data() const
    {
        return static_cast<TPrintDataObjectBaseStkListen &>(*GetDataObject());
    }
    // Of the assembly for the head of the table, else of the current entry.
    PrintFieldSource GetSource(int kind) const;
    void FillCells(int kind, TPrintTableObjectRows &rows, bool placeholders);
};

// The parts list in a book. For a family of products one column stands for each of them.
class TPrintStkLstObject : public PartsListTable
{
public:
    bool HasMatrixColumns() const { return CountMatrixColumns() > 0; }

    QString GetClassName() const override { return u"TPrintStkLstObject"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    int GetInheritedValue() const override { return 3; }
    bool SupportsMatrixColumns() const override { return true; }
    void PrepareForRecord() override { ExpandMatrixColumns(); }
    void RewindData() override;
    int GetSubItemCount(int kind) override;
    void SetSubItemLimit(int kind, int count) override;
    void ClearSubItemLimit(int kind) override;
    void FillRows(int kind, TPrintTableObjectRows &rows) override;
    void RowsPrinted(int kind, TPrintTableObjectRows &rows) override;
    void PrepareRows(int kind, TPrintTableObjectRows &rows) override;

private:
    TPrintDataObjectCatalog &GetCatalogData() const;
    int CountMatrixColumns() const;
    void ExpandMatrixColumns();
    void InsertMatrixColumn();
    void FillMatrixColumn(int column, int product, int kind, TPrintTableObjectRows &rows);
    void SetMatrixQuantities(int product, const PrintFields &fields) const;
};

// Whether a table below the object has a column for each product of a family.
bool HasMatrixTable(const TPrintConfigBaseObject &object);
