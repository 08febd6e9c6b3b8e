#pragma once

#include "catalogprint/catalogue_data.h"
#include "print/table_object.h"

// Cells with numbers that are known only when all pages exist. They keep their room in the table until then.

// With those of the page on which the cell stands.
class AfterPrintCell : public TAfterPrintObject
{
public:
    // A copy of the cell, as it stands on the current page. It gives up its text to this.
    AfterPrintCell(TPrintTableObjectCell &cell, int page);
    ~AfterPrintCell() override;
    void Execute(TPrintConfigBaseObject &config, TCVVPEngine &engine) override;

protected:
    virtual void FillPageFields(TPrintDataObjectBase &data, const PrintFields &fields);

private:
    std::unique_ptr<TPrintTableObjectCell> m_cell;
    const QRectF m_rect;
};

// In a parts list: where an assembly is printed.
class TAfterPrintObjectBaugruppenPage : public AfterPrintCell
{
public:
    TAfterPrintObjectBaugruppenPage(TPrintTableObjectCell &cell, int page, int module)
        : AfterPrintCell(cell, page), m_module(module)
    {
    }

protected:
    void FillPageFields(TPrintDataObjectBase &run, const PrintFields &fields) override;

private:
    const int m_module; // -1 for none
};

// In the table of contents.
class TAfterPrintObjectBaugruppenPageInhalt : public AfterPrintCell
{
public:
    TAfterPrintObjectBaugruppenPageInhalt(TPrintTableObjectCell &cell, int page, int tocIndex)
        : AfterPrintCell(cell, page), m_tocIndex(tocIndex)
    {
    }

protected:
    void FillPageFields(TPrintDataObjectBase &run, const PrintFields &fields) override;

private:
    const int m_tocIndex;
};

// Hands each cell with such a number over to what makes its text later.
void DeferPageCells(const TPrintTableObjectRows &rows, TPrintDataObjectBase &data,
                    const std::function<bool(const TPrintPropertyTextDataField &field)> &isDeferred,
                    const std::function<std::unique_ptr<TAfterPrintObject>(TPrintTableObjectCell &cell)> &makeObject);
void DeferPageNumbers(const TPrintTableObjectRows &rows, TPrintDataObjectBase &data); // of the current page
