#pragma once

#include "print/data_text.h"

// Settings that are lists: fields by which is sorted, grouped and indexed, and rules about assemblies and pages.

// The common part of all lists of fields.
class PrintFieldsProperty : public TPrintProperty
{
public:
    QStringList Tables; // offered by the editor, set by the owning object
    PrintFieldList Fields;

    virtual void ClearFields() { Fields.ClearFields(); }

    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    bool IsDefault() const override { return Fields.GetFieldCount() == 0; }
    bool UsesField(const QString &field) const override { return Fields.UsesField(field); }
    // A list with a field that the database has lost is of no use any more.
    void ValidateFields(TVakConfig &config) override;
    void LoadFromConfig(TVakConfig &config, const QString &key) override { Fields.LoadFields(config, key); }
    void SaveToConfig(TVakConfig &config, const QString &key) const override { Fields.SaveFields(config, key); }
    QString GetDisplayText() const override;
};

// The most significant field comes first.
class TPrintPropertySort : public PrintPropertyOf<TPrintPropertySort, PrintFieldsProperty>
{
public:
    bool AllowHigherLevel = false; // the editor offers values of assemblies above the record

    QString GetClassName() const override { return u"TPrintPropertySort"_s; }
    void Assign(const TPrintProperty &source) override;
};

// Whether something has an entry in an index, and the texts of the entry.
class PrintIndexProperty : public PrintFieldsProperty
{
public:
    bool IsInIndex = false;

    void ClearFields() override;
    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;

protected:
    virtual QLatin1StringView GetFlagKey() const = 0;
};

class TPrintPropertyPageIndexData : public PrintPropertyOf<TPrintPropertyPageIndexData, PrintIndexProperty>
{
public:
    bool &PageIsInPageIndex() { return IsInIndex; }
    QString GetClassName() const override { return u"TPrintPropertyPageIndexData"_s; }

protected:
    QLatin1StringView GetFlagKey() const override { return "\\PageIsInPageIndex"_L1; }
};

class TPrintPropertyMainIndexData : public PrintPropertyOf<TPrintPropertyMainIndexData, PrintIndexProperty>
{
public:
    bool &SectionIsInIndex() { return IsInIndex; }
    QString GetClassName() const override { return u"TPrintPropertyMainIndexData"_s; }

protected:
    QLatin1StringView GetFlagKey() const override { return "\\SectionIsInIndex"_L1; }
};

// How the places of one keyword are put together.
class TPrintPropertyGrouping : public PrintPropertyOf<TPrintPropertyGrouping>
{
public:
    struct Options {
        bool Enabled = false;
        bool LimitNumValues = false;
        QString Separator = u", "_s;
        QString PlaceHolder = u"..."_s; // in place of those beyond the limit
        int MaxNumValues = 10;
    };

    TPrintPropertyGrouping();
    Options Value;
    TPrintPropertySort Fields;

    void Reset();

    QString GetClassName() const override { return u"TPrintPropertyGrouping"_s; }
    void SetOwner(TPrintConfigBaseObject *owner) override;
    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    bool IsDefault() const override { return !Value.Enabled; }
    bool UsesField(const QString &field) const override { return Fields.UsesField(field); }
    void ValidateFields(TVakConfig &config) override { Fields.ValidateFields(config); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// A rule that keeps assemblies out of the print.
struct TPrintPropertyModuleFilterListElement {
    enum : quint8 { OfPartsListType = 0, WithoutDrawings = 1, WithoutEntries = 2 };
    static const QStringList FunctionNames; // marked

    quint8 FilterFunction = OfPartsListType;
    QString Value; // the type of parts list
    bool ShowInDirectory = false;
    bool ShowInDirectoryIfValidChilds = false;
    bool UseSubModulesForPageNo = true;
    bool HideModule = false;
    bool HideChilds = true;

    bool operator==(const TPrintPropertyModuleFilterListElement &) const = default;
    QString GetDisplayText() const;
};

class TPrintPropertyModuleFilterList : public PrintPropertyOf<TPrintPropertyModuleFilterList>
{
public:
    std::vector<TPrintPropertyModuleFilterListElement> Filters;

    QString GetClassName() const override { return u"TPrintPropertyModuleFilterList"_s; }
    void Assign(const TPrintProperty &source) override { Filters = Same(source).Filters; }
    bool IsEqual(const TPrintProperty &other) const override { return Filters == Same(other).Filters; }
    bool IsDefault() const override { return Filters.empty(); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// Page markers on which it depends whether a page is printed.
class TPrintPropertyPageDataFlow : public PrintPropertyOf<TPrintPropertyPageDataFlow>
{
public:
    TPageDataFlowValue DataFlow;

    QString GetClassName() const override { return u"TPrintPropertyPageDataFlow"_s; }
    void Assign(const TPrintProperty &source) override { DataFlow = Same(source).DataFlow; }
    bool IsEqual(const TPrintProperty &other) const override { return DataFlow == Same(other).DataFlow; }
    bool IsDefault() const override { return DataFlow == TPageDataFlowValue(); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};
