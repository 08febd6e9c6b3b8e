/*
 * Declares the footnote table as a thin layer over the parts list data object: list position,
 * column page and end of list are passed on to it, so that the table holds no state of its own.
 */
#pragma once

#include "catalogprint/parts_list_data.h"
#include "print/table_object.h"

// The footnotes that the customer's code has for the current assembly.
class TPrintFootNodeTable : public TPrintTableObject
{
public:
    QString GetClassName() const override { return u"TPrintFootNodeTable"_s; }
    QString GetTypeCaption() const override { return u"!!Fußnoten"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override; // only where that code has any
    // CanAddTo passes this number to the plugins as the usage for which a table must be available.
    int GetInheritedValue() const override { return 4; }
    bool IsAtListEnd() const override { return Data().FootNotesDone(); }
    bool IsAtListStart() const override { return Data().IsFirstFootNote(); }
    void NextItem() override { Data().NextFootNote(); }
    int GetListPosition() const override { return Data().GetFootNoteIndex(); }
    // Moves the shared data object, so every reader of its current footnote sees the new position.
    void SetListPosition(int position) override { Data().SetFootNoteIndex(position); }
    int GetColumnPage() const override { return Data().GetFootNoteTableColumnPage(); }
    void SetColumnPage(int index) override { Data().SetFootNoteTableColumnPage(index); }
    int GetSubItemCount(int kind) override;
    void SetSubItemLimit(int kind, int count) override;
    void ClearSubItemLimit(int kind) override;
    void GetDataState(PrintDataState &state) override;
    void FillRows(int kind, TPrintTableObjectRows &rows) override;
    void PrepareRows(int kind, TPrintTableObjectRows &rows) override;

private:
    TPrintDataObjectBaseStkListen &Data() const
    {
        // The cast is not checked: a data object must be set, and it must be one for parts lists.
        // A const method may return it changeable because the table only points to it.
        return static_cast<TPrintDataObjectBaseStkListen &>(*GetDataObject());
    }
};
