#pragma once

#include "catalogprint/catalogue_data.h"
#include "print/table_object.h"

// The parts list of the current assembly. For a family of products one column stands for each of them.
class TPrintStkLstObject : public TPrintTableObject
{
public:
    bool HasMatrixColumns() const { return CountMatrixColumns() > 0; }

    QString GetClassName() const override { return u"TPrintStkLstObject"_s; }
    QString GetTypeCaption() const override { return u"!!Stückliste"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    bool GetInheritedOption() const override { return true; }
    int GetInheritedValue() const override { return 3; }
    bool SupportsMatrixColumns() const override { return true; }
    void PrepareForRecord() override { ExpandMatrixColumns(); }
    void RewindData() override;
    bool IsAtListEnd() const override { return GetCatalogData().EntriesDone(); }
    bool IsAtListStart() const override { return GetCatalogData().IsFirstEntry(); }
    void NextItem() override { GetCatalogData().NextEntry(); }
    int GetListPosition() const override { return GetCatalogData().GetEntryIndex(); }
    void SetListPosition(int position) override { GetCatalogData().SetEntryIndex(position); }
    int GetColumnPage() const override { return GetCatalogData().GetPartsTableColumnPage(); }
    void SetColumnPage(int index) override { GetCatalogData().SetPartsTableColumnPage(index); }
    int GetSubItemCount(int kind) override;
    void SetSubItemLimit(int kind, int count) override;
    void ClearSubItemLimit(int kind) override;
    void FillRows(int kind, TPrintTableObjectRows &rows) override;
    void RowsPrinted(int kind, TPrintTableObjectRows &rows) override;
    void PrepareRows(int kind, TPrintTableObjectRows &rows) override;

private:
    TPrintDataObjectCatalog &GetCatalogData() const;
    PrintFieldSource GetSource(int kind) const;
    int CountMatrixColumns() const;
    void ExpandMatrixColumns();
    void InsertMatrixColumn();
    void FillMatrixColumn(int column, int product, int kind, TPrintTableObjectRows &rows);
    void SetMatrixQuantities(int product, const PrintFields &fields) const;
};

// Whether a table below the object has a column for each product of a family.
bool HasMatrixTable(const TPrintConfigBaseObject &object);
