#pragma once

#include "catalogprint/orders/order_print_config.h"
#include "catalogprint/page_references.h"
#include "print/drawing_object.h"
#include "print/table_object.h"

// What stands in the layout of an order, and only there.

// One of the types of order that there are.
class TPrintPropertyOrderType : public PrintValueProperty<TPrintPropertyOrderType, int>
{
public:
    TPrintPropertyOrderType() { EditKind = ByChoice; }
    QString GetClassName() const override { return u"TPrintPropertyOrderType"_s; }
    bool IsDefault() const override { return Value == 0; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override { Value = config.ReadInteger(key, Value); }
    void SaveToConfig(TVakConfig &config, const QString &key) const override { config.WriteInteger(key, Value); }
    QString GetDisplayText() const override;
    QStringList FillChoices() const override;
    void SetChoice(int index) override;

private:
    TBestellTypen GetTypes() const;
    QString GetLanguage() const;
};

// Pages that are printed for one type of order.
class TPrintBestellFormatTypSection : public TPrintSection
{
public:
    QString GetClassName() const override { return u"TPrintBestellFormatTypSection"_s; }
    QString GetTypeCaption() const override { return u"!!Steuerungsabschnitt Bestelltypen"_s; }
    void InitFromRegistryName(const QString &name) override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    bool PrintObject() override;

    TPrintPropertyOrderType *OrderType = nullptr;

protected:
    void CreateProperties() override;
};

// Prints what is in it for each item of the order.
class TPrintBandBestellPosition : public TPrintBand
{
public:
    QString GetClassName() const override { return u"TPrintBandBestellPosition"_s; }
    QString GetTypeCaption() const override { return u"!!Gruppierung für eine Bestellposition"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    void GetDataState(PrintDataState &state) override;
    bool HasPendingRows() const override;
    bool HasPendingOutput() const override { return TPrintBand::HasPendingOutput() || HasPendingRows(); }
    bool PrintObject() override;
};

// A table with a row for each entry of a list of the order.
class OrderTable : public TPrintTableObject
{
public:
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    void FillRows(int kind, TPrintTableObjectRows &rows) override;
    void RowsPrinted(int, TPrintTableObjectRows &rows) override { DeferPageNumbers(rows, Data()); }
    void PrepareRows(int kind, TPrintTableObjectRows &rows) override;
    bool IsAtListEnd() const override { return GetList().index >= GetCount(); }
    bool IsAtListStart() const override { return GetList().index == 0; }
    void NextItem() override { ++GetList().index; }
    int GetListPosition() const override { return GetList().index; }
    void SetListPosition(int position) override { GetList().index = position; }
    int GetColumnPage() const override { return GetList().columnPart; }
    void SetColumnPage(int index) override { GetList().columnPart = index; }

protected:
    void CreateProperties() override;
    TPrintDataObjectBestell &Data() const { return static_cast<TPrintDataObjectBestell &>(*GetDataObject()); }
    virtual TPrintDataObjectBestell::List &GetList() const = 0;
    virtual int GetCount() const = 0;

    struct Column {
        TVakMultiSprache caption;
        double width;
        QString key;
        bool isPrice = false; // the heading names the currency, where prices don't
        bool isRight = false;
        bool hasAddData = false; // shows what else there is of the entry, in a second row
    };
    void SetColumns(const std::vector<Column> &columns, bool withSides);
};

class TPrintViewerBestellLstObject : public OrderTable
{
public:
    QString GetClassName() const override { return u"TPrintViewerBestellLstObject"_s; }
    QString GetTypeCaption() const override { return u"!!Bestell-Liste"_s; }

    // Where the column of totals stands in the table; without one both are 0.
    struct TotalColumn {
        double left = 0;
        double width = 0;
    };
    TotalColumn BuildColumnsFromBasketType(const TStuecklistenFelderTyp &type, const QString &priceField);
    void BuildColumnsFromFields(const TStuecklistenFelder &fields, const QString &priceField);

protected:
    TPrintDataObjectBestell::List &GetList() const override { return Data().Positions; }
    int GetCount() const override { return Data().GetPositionCount(); }

private:
    bool HasTotalColumn() const;
    Column MakeTotalColumn(const QString &priceField) const;
};

// The additional charges of a quotation.
class TPrintViewerBestellQuoteAddCharges : public OrderTable
{
public:
    QString GetClassName() const override { return u"TPrintViewerBestellQuoteAddCharges"_s; }
    QString GetTypeCaption() const override { return u"!!Liste der Zusatzkosten"_s; }
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    int GetInheritedValue() const override { return 2; }
    // They follow the items: a band that waits for the end of the list is for them too.
    void GetDataState(PrintDataState &state) override;
    void BuildColumns();

protected:
    TPrintDataObjectBestell::List &GetList() const override { return Data().Charges; }
    int GetCount() const override { return Data().GetChargeCount(); }
};

// The logo of the dealer who makes the quotation.
class TPrintQuoteIconObject : public TPrintDrawingObject
{
public:
    QString GetClassName() const override { return u"TPrintQuoteIconObject"_s; }
    QString GetTypeCaption() const override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    QString GetDrawingFile() override;
};

void RegisterOrderPrintClasses();
