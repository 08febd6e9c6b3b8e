#pragma once

#include "catalogprint/pdf_bookmarks.h"
#include "print/print_tree.h"

// The order of the table of contents, where it is not that of the pages.
class TPrintPropertySortInhalt : public PrintPropertyOf<TPrintPropertySortInhalt>
{
public:
    TPrintPropertySortInhalt();
    bool SameAsBaugruppe = true;
    bool SortWithStruct = true; // only below each assembly; else all of them together
    TPrintPropertySort SortObject;

    void ResetSortInhalt();

    QString GetClassName() const override { return u"TPrintPropertySortInhalt"_s; }
    void SetOwner(TPrintConfigBaseObject *owner) override;
    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    bool IsDefault() const override { return SameAsBaugruppe; }
    bool UsesField(const QString &field) const override { return SortObject.UsesField(field); }
    void ValidateFields(TVakConfig &config) override { SortObject.ValidateFields(config); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// How a catalogue, or the part of it below an assembly, becomes a book.
class TPrintConfig : public TPrintConfigBase
{
public:
    QString GetClassName() const override { return u"TPrintConfig"_s; }
    void BeginPrintRun() override;
    void FinishPrintRun() override;
    void GetPageMarkerNames(QStringList &names) const override;
    QString GetPageMarkerCaption(const QString &name) const override;
    int GetConfigKind() const override { return 0; }
    bool SupportsLanguages() const override { return true; }
    int GetMaxPrintLanguages() const override { return 5; }
    bool AllowsControlFileFields() const override { return true; }
    bool AllowsPartPropertyFields() const override { return true; }
    bool GetDataTextOption() const override { return true; }
    quint8 GetDataKind() const override { return 0; }
    QString EditDatabaseField(const QStringList &tables, const QString &current, quint16 fieldTypes,
                              int level) override;

    TPrintPropertyBool *RepeatBaugruppen = nullptr;
    TPrintPropertyBool *RepeatBaugruppenInInhalt = nullptr;
    TPrintPropertySort *BaugruppenSort = nullptr;
    TPrintPropertyBool *BaugruppenSortStruct = nullptr; // only below each assembly; else all of them together
    TPrintPropertySortInhalt *InhaltSort = nullptr;
    TPrintPropertySort *StichWortSort = nullptr;
    TPrintPropertyGrouping *StichWortGrouping = nullptr;
    TPrintPropertySort *StuecklistenSort = nullptr;
    TPrintPropertyModuleFilterList *NichtAufzuloesendeTypen = nullptr;
    TPrintPropertyPDFBookMarks *PDFBookMarks = nullptr;

protected:
    void CreateProperties() override;
};

// All classes of this folder that can be stored; for the start of the program, after those of print.
void RegisterCataloguePrintClasses();
