#pragma once

#include "print/text_object.h"

class TPrintTableObject;

// A column, as the cells in it know it.
struct TPrintTableColumnInfo {
    double Width = 500;
    bool Matrix = false;      // for one column per product of a family
    bool DynamicSize = false; // takes the room that is left
    bool Fixed = true;        // is there on every page of a wide table
    bool Temporary = false;   // goes again after printing
    bool Printed = true;      // belongs to the part of the table that is being printed
};

class TPrintTableObjectCell : public TPrintTextObject
{
public:
    QString GetClassName() const override { return u"TPrintTableObjectCell"_s; }
    QString GetText() override { return CellText; }
    const TPrintPropertyColor &GetBackColor() const override;
    bool PrintObject() override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override; // only to the rows of a table
    void SetPlace(const QRectF &place);                                 // in the table
    TPrintTableColumnInfo GetColumnInfo() const;
    void SetColumnInfo(const TPrintTableColumnInfo &info);
    // Copies everything but what belongs to the column.
    void AssignKeepSize(const TPrintTableObjectCell &other);

    TPrintPropertyDimension *Width = nullptr;
    TPrintPropertyTextData *Text = nullptr;
    TPrintPropertyBool *Matrix = nullptr;
    TPrintPropertyBool *DynamicSize = nullptr;
    TPrintPropertyBool *Fixed = nullptr;
    TPrintPropertyColorSecondRow *BackColorSecondRow = nullptr;

    QString CellText;          // for the current record
    bool SuppressText = false; // somebody else prints it
    bool FillRow = false;      // while it prints: an empty one
    bool AlternateRow = false; // while it prints: every second one
    bool Printed = true;
    bool Temporary = false;

protected:
    void CreateProperties() override;
};

class TPrintTableObjectRow : public TPrintConfigBaseObject
{
public:
    QString GetClassName() const override { return u"TPrintTableObjectRow"_s; }
    int GetCellCount() const { return GetChildCount(); }
    void SetCellCount(int count);
    bool CanHoldClass(const QString &registeredName) const override;
    TPrintTableObjectCell &GetCell(int index) const { return static_cast<TPrintTableObjectCell &>(GetChild(index)); }
    // The configured height, or that of its highest text. The cells must have their widths.
    double GetRowHeight() const;

    TPrintPropertyDimension *Height = nullptr;
    TPrintPropertyRowFilter *RowFilter = nullptr;
    TPrintPropertyBool *AutoHeight = nullptr;

    bool Hidden = false; // for the current record

protected:
    void CreateProperties() override;
};

// Rows that are printed together.
class TPrintTableObjectRows : public TPrintConfigBaseObject
{
public:
    enum Kind : quint8 { Header = 0, Data = 1, Sections = 2 };
    static const QStringList Captions; // marked, by kind

    QString GetClassName() const override { return u"TPrintTableObjectRows"_s; }
    QString GetTypeCaption() const override { return Captions.value(GetBlockKind()); }
    int GetRowCount() const { return GetChildCount(); }
    void SetRowCount(int count);
    TPrintTableObjectRow &GetRow(int index) const { return static_cast<TPrintTableObjectRow &>(GetChild(index)); }
    TPrintTableObjectCell &GetCell(int column, int row) const { return GetRow(row).GetCell(column); }
    int GetColumnCount() const { return GetRowCount() > 0 ? GetRow(0).GetCellCount() : 0; }
    double GetRowHeight(int row) const { return GetRow(row).Height->Value; }
    void SetTableRowHeight(int row, double height);
    void InsertRow(int index);
    // The data rows hold the columns, so that the last one of them stays.
    bool CanDeleteRow() const { return GetRowCount() > (GetBlockKind() == Data ? 1 : 0); }
    void DeleteRow(int index);
    void ExchangeRows(int a, int b) { ExchangeChildren(a, b); }
    // Gives all rows the columns of the first one.
    void NormalizeColumns();
    bool IsHidden() const; // all its rows are

    int GetInheritedValue() const override;
    bool GetInheritedOption() const override;
    quint8 GetInheritedSetting(const TPrintProperty &property) const override;
    bool CanHoldClass(const QString &registeredName) const override;

    int GetBlockKind() const { return GetParent()->IndexOfComponent(*this); }

private:
    const TPrintTableObject &GetTable() const;
};

// A list of data as a table: header rows on each page, then rows for one data item after the other, as many as fit. The
// kinds of tables walk through their data.
class TPrintTableObject : public TPrintPageObject
{
public:
    // The data. kind is that of the block, see TPrintTableObjectRows::Kind.
    virtual void FillRows(int kind, TPrintTableObjectRows &rows) = 0; // the texts of its cells for the current item
    virtual void RowsPrinted(int kind, TPrintTableObjectRows &rows) {}
    virtual void PrepareRows(int kind, TPrintTableObjectRows &rows); // hides rows that the item does not need
    // An item can go on on the next page when it has several lines.
    virtual void SetSubItemLimit(int kind, int count) {}
    virtual void ClearSubItemLimit(int kind) {}
    virtual int GetSubItemCount(int kind) { return 1; }
    virtual bool IsAtListEnd() const = 0;
    virtual bool IsAtListStart() const = 0;
    virtual void NextItem() = 0;
    virtual int GetListPosition() const = 0;
    virtual void SetListPosition(int position) = 0;
    // Which part of the columns of a wide table is printed.
    virtual int GetColumnPage() const = 0;
    virtual void SetColumnPage(int index) = 0;
    virtual bool HasMoreColumnPages(int index) const;
    virtual bool SupportsMatrixColumns() const { return false; }
    // What editors offer: the blocks as bits, and for the texts in each block.
    virtual quint8 GetRowTypes() const { return 1 << TPrintTableObjectRows::Header | 1 << TPrintTableObjectRows::Data; }
    virtual int GetRowBlockInheritedValue(int kind) const { return GetInheritedValue(); }
    virtual bool GetRowBlockInheritedOption(int kind) const { return GetInheritedOption(); }
    virtual quint8 GetRowBlockFieldKinds(int kind) const { return GetAllowedTextFields(*this); }
    virtual TPrintTableObjectRows &GetDataRows() { return GetRowBlock(TPrintTableObjectRows::Data); }

    // Columns and rows
    TPrintTableObjectRows &GetRowBlock(int kind) const { return static_cast<TPrintTableObjectRows &>(GetChild(kind)); }
    TPrintTableObjectRows &GetHeaderRows() const { return GetRowBlock(TPrintTableObjectRows::Header); }
    int GetColumnCount() const;
    void SetColumnCount(int count);
    double GetColumnWidth(int column) const { return GetColumnInfo(column).Width; }
    TPrintTableColumnInfo GetColumnInfo(int column) const;
    void SetColumnInfo(int column, const TPrintTableColumnInfo &info);
    void ExchangeColumns(int a, int b);
    void InsertColumn(int index);
    void DeleteColumn(int index); // never the last one
    void RemoveTemporaryColumns();

    void LoadFromConfig(TVakConfig &config, const QString &path) override;
    void SaveToConfig(TVakConfig &config, const QString &path) const override;
    void BeginPrintRun() override;
    void BeginPlacement() override;
    bool PrintObject() override;
    void RenderObject() override { RemoveTemporaryColumns(); }
    void GetDataState(PrintDataState &state) override;
    bool HasPendingRows() const override;
    QPointF GetContainerRect() const override { return GetDesignRect().topLeft(); }
    QPointF GetContainerInnerRect() const override { return GetPrintRect(false).topLeft(); }
    void PaintLayout(const TPrintPainter &painter) const override;

    TPrintPropertyFrame *Frame = nullptr;
    TPrintPropertyFont *Font = nullptr;
    TPrintPropertyBool *PrintOnlyIfDataAvailable = nullptr;
    TPrintPropertyBool *PrintAllRows = nullptr;

protected:
    void CreateProperties() override;

private:
    // One page's share of the table.
    struct Pass {
        double available = 0;
        double used = 0;
        int items = 0;
        bool hasData = false;   // at least one item was placed
        std::optional<int> end; // the item that ends the part, when other columns have shown it already
    };
    template <typename Change>
    void ForEachRow(Change change) const;
    std::vector<int> GetColumnPages(int &pages) const;
    void ComputeColumnPages();
    double LayoutRowCells(TPrintTableObjectRows &rows) const; // returns the height
    void PrintRows(TPrintTableObjectRows &rows, double top, bool fill, bool alternate);
    double GetAvailableHeight() const;
    bool PrintHeader(Pass &pass);
    void PrintItems(Pass &pass);
    bool PrintItem(Pass &pass, bool fill);
    bool ShortenItem(const Pass &pass, TPrintTableObjectRows &rows);
    bool CutsHighRows() const;
    static double CutRows(TPrintTableObjectRows &rows, double room); // returns the height
    void FinishColumnPage(int first, const Pass &pass);
    void PrintPass();

    // It began on a page without placing a single item there. Asking for another page would then never end.
    bool m_printIncomplete = false;
    bool m_isRowTooHigh = false; // for the page of the last attempt
};
