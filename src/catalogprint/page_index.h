#pragma once

#include "catalogprint/catalogue_data.h"
#include "print/table_object.h"

// A directory of printed pages with the texts that these have for it: of the pages before it, or of those that follow.
class TPrintPageIndexSection : public TPrintSection
{
public:
    QString GetClassName() const override { return u"TPrintPageIndexSection"_s; }
    QString GetTypeCaption() const override;
    bool ActPageIsRight() const override;
    bool PrintObject() override;
    bool PrintIndexNow();

    TPrintPropertyBool *Direction = nullptr; // of those that follow

    bool InvertPageSide = false; // while it is printed at the end, to be moved

protected:
    void CreateProperties() override;
};

class TPrintPageIndexTable : public TPrintTableObject
{
public:
    QString GetClassName() const override { return u"TPrintPageIndexTable"_s; }
    QString GetTypeCaption() const override { return u"!!Seitenverzeichnis"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    int GetInheritedValue() const override { return 6; }
    bool IsAtListEnd() const override { return Data().PageIndexDone(); }
    bool IsAtListStart() const override { return Data().IsFirstPageIndexRow(); }
    void NextItem() override { Data().NextPageIndexRow(); }
    int GetListPosition() const override { return Data().GetPageIndexRow(); }
    void SetListPosition(int position) override { Data().SetPageIndexRow(position); }
    int GetColumnPage() const override { return Data().GetPageIndexTableColumnPage(); }
    void SetColumnPage(int index) override { Data().SetPageIndexTableColumnPage(index); }
    void FillRows(int kind, TPrintTableObjectRows &rows) override;
    void RowsPrinted(int kind, TPrintTableObjectRows &rows) override;
    void PrepareRows(int kind, TPrintTableObjectRows &rows) override;

private:
    TPrintDataObjectCatalog &Data() const { return static_cast<TPrintDataObjectCatalog &>(*GetDataObject()); }
    void ResolvePageIndexFields(const PrintFields &fields) const;
};

// Which text of a page "PageIndex.Column1" and so on stand for, from 1; -1 for other fields.
int GetPageIndexColumn(const TPrintPropertyTextDataField &field);
