/*
 * Keeps the whole print position in the data object: NumberTable has none of its own and reads or
 * moves row and columnPage through Data(), while CreateDataState and RestoreDataState save and put
 * back the same pair. A test sets count before it prints; with 0 the table is at its end from the
 * start.
 */
#pragma once

#include "print/table_object.h"

// The least that a print needs: data, a table of them, and a configuration.

// A list of the numbers from 1 on.
class Numbers : public TPrintDataObjectBase
{
public:
    struct Place : TPrintDataObjectDataStateObject {
        Place(int row, int columnPage) : row(row), columnPage(columnPage) {}
        bool IsEqual(const TPrintDataObjectDataStateObject &other) const override
        {
            // The cast is not checked: both states must come from CreateDataState of a Numbers.
            const auto &place = static_cast<const Place &>(other);
            return row == place.row && columnPage == place.columnPage;
        }
        int row;
        int columnPage;
    };

    Numbers() : TPrintDataObjectBase({}) {}
    QString GetFunctionValue(const QString &, bool) override { return {}; }
    QString GetViewerLanguage() override { return u"DE"_s; }
    QString GetDrawingFileName() override { return {}; }
    QString GetPluginFieldValue(const QString &, const QString &) override { return {}; }
    QString GetLanguageCode(const QString &) override { return {}; }
    void FillFieldValues(const std::vector<TPrintPropertyTextDataField *> &fields) override
    {
        // Text fields show their own Value, as there are no records to look anything up in.
        for (TPrintPropertyTextDataField *field : fields)
            field->DataValue.SetText(field->Value);
    }
    void PrepareData() override {}
    std::unique_ptr<TPrintDataObjectDataStateObject> CreateDataState() override
    {
        return std::make_unique<Place>(row, columnPage);
    }
    void RestoreDataState(const TPrintDataObjectDataStateObject &state) override
    {
        row = static_cast<const Place &>(state).row;
        columnPage = static_cast<const Place &>(state).columnPage;
    }

    int count = 0;
    // Counts from 0; when it equals count, the list is past its last number.
    int row = 0;
    int columnPage = 0;
};

// Its cells show the row and the letter of their column.
class NumberTable : public TPrintTableObject
{
public:
    QString GetClassName() const override { return u"NumberTable"_s; }
    void FillRows(int kind, TPrintTableObjectRows &rows) override
    {
        // Fills only the first line of cells. With three columns, kind 0 gives -a, -b, -c; any
        // other kind at row 4 gives 5a, 5b, 5c, since the numbers shown start at 1.
        for (int column = 0; column < rows.GetColumnCount(); ++column)
            rows.GetCell(column, 0).CellText =
                (kind == 0 ? u"-"_s : QString::number(Data().row + 1)) + QChar(u'a' + column);
    }
    bool IsAtListEnd() const override { return Data().row >= Data().count; }
    bool IsAtListStart() const override { return Data().row == 0; }
    // Moves without a check of its own; IsAtListEnd compares with >= and so stays true beyond the
    // end.
    void NextItem() override { ++Data().row; }
    int GetListPosition() const override { return Data().row; }
    void SetListPosition(int position) override { Data().row = position; }
    int GetColumnPage() const override { return Data().columnPage; }
    void SetColumnPage(int index) override { Data().columnPage = index; }

private:
    // The table needs a data object that is set and is a Numbers.
    Numbers &Data() const { return static_cast<Numbers &>(*GetDataObject()); }
};

// Offers no choice of database fields: EditDatabaseField returns an empty text at once, without a
// dialog.
class Layout : public TPrintConfigBase
{
public:
    QString GetClassName() const override { return u"Layout"_s; }
    quint8 GetDataKind() const override { return 0; }
    QString EditDatabaseField(const QStringList &, const QString &, quint16, int) override { return {}; }
};
