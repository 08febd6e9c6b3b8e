#pragma once

#include "catalogprint/parts_list_data.h"
#include "catalogprint/single_layout.h"
#include "print/drawing_object.h"

class TPrintDataObjectStkListe;
class TPrintDataObjectStkListeViewerSection;

// How the viewer prints the parts list on its screen: sections that are always printed, and one for each type of parts
// list.
class TPrintConfigStkListe : public SinglePrintLayout
{
public:
    TPrintDataObjectStkListeViewerSection *FindViewerSection(const QString &type) const;

    QString GetClassName() const override { return u"TPrintConfigStkListe"_s; }
    QString GetConfigKey() const override { return u"VIEWER\\Print\\Stueckliste"_s; }
    QString GetTypeCaption() const override { return u"!!Stückliste"_s; }
    bool AcceptsChildClass(const QString &registeredName) const override;
    int GetConfigKind() const override { return 1; }
    bool AllowsPartPropertyFields() const override { return true; }
    bool GetDataTextOption() const override { return true; }
    quint8 GetDataKind() const override { return 1; }
    QString EditDatabaseField(const QStringList &tables, const QString &current, quint16 fieldTypes,
                              int level) override;
    void GetPageMarkerNames(QStringList &names) const override;
    QString GetPageMarkerCaption(const QString &name) const override;
};

// The pages for one type of parts list.
class TPrintDataObjectStkListeViewerSection : public TPrintSection
{
public:
    QString GetClassName() const override { return u"TPrintDataObjectStkListeViewerSection"_s; }
    QString GetTypeCaption() const override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    int GetInheritedValue() const override { return 5; }
    bool PrintObject() override; // only when it is the one for the assembly
    const TPrintPropertySort &GetEntrySort(const QString &type);

    TPrintPropertyString *EbenenTyp = nullptr;
    TPrintPropertySort *StuecklistenSort = nullptr; // without fields: as the type says

protected:
    void CreateProperties() override;
    bool PrintChildren() override;

private:
    void MatchSheets(TPrintDataObjectStkListe &data) const;

    TPrintPropertySort StuecklistenSortIntern; // what the type says
};

// For what shows the assembly.
bool IsInViewerSection(const TPrintConfigBaseObject &target);

// Prints the parts list of one assembly with its drawings. Whoever starts the print says what of it.
class TPrintDataObjectStkListe : public TPrintDataObjectBaseStkListen
{
public:
    using TPrintDataObjectBaseStkListen::TPrintDataObjectBaseStkListen;

    VersionedKey Module;
    TNavigationPath Path;     // from the top of the catalogue to the assembly
    QString Language;         // of the layout's texts
    QString PropertyLanguage; // of the catalogue's texts and drawings
    bool WithEntries = true;
    bool WithDrawings = true;
    bool SingleSheet = false; // only one drawing, also without WithDrawings
    int SingleSheetIndex = -1;
    bool SectionDrawings = true; // false keeps them out of the pages for the type of parts list
    // Each drawing comes with the entries that belong to it: where the type has a field for that, or by their positions
    // too; then entries without a drawing are left out.
    bool MatchBySheetField = false;
    bool MatchByKey = false;
    TPrintCropArea CropArea; // what is printed of the drawings
    QString SeenDrawing;     // a picture file in place of the single drawing's

    QString GetPartsListType() const;

    QString GetViewerLanguage() override { return Language; }
    QString GetDrawingFileName() override { return {}; }
    QString GetLanguageCode(const QString &) override { return PropertyLanguage; }
    void PrepareData() override;
    const TPrintPropertySort &GetEntrySortProperty() const override;
    const TVakRecord *GetModuleRecord() const override { return m_header ? &*m_header : nullptr; }
    PrintLevels GetHigherLevelRecords() const override;
    const TVakRecord *GetRootRecord() const override;
    void LoadModule(const VersionedKey &assembly, const QString &language) override;
    using TPrintDataObjectBaseStkListen::RemoveImages;

private:
    void BuildPathRecords();

    std::optional<TVakRecord> m_header;
    std::vector<TVakRecord> m_pathRecords; // the headers of the path, the last one first
    std::optional<TVakRecord> m_reference; // the entry of the assembly above that opens the last one
};
