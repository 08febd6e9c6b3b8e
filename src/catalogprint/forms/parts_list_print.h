#pragma once

#include "print/page_engine.h"
#include "print/print_forms.h"
#include "print/table_object.h"

#include "db/model/record.h"

// Printed parts lists, laid out by configurations that the catalogue keeps: assembly after assembly, each with its
// drawing and its entries.

class TVakForm;

class PartsListData : public TPrintDataObjectBase
{
public:
    // Texts are printed in the first language; layouts can ask for the others by their numbers.
    PartsListData(const PrintServices &services, const QStringList &languages);

    std::vector<VersionedKey> Assemblies;
    int ColumnPage = 0;

    bool AssembliesDone() const { return m_assembly >= int(Assemblies.size()); }
    void NextAssembly() { SelectAssembly(m_assembly + 1); }
    int GetEntryCount() const { return m_entries.Count(); }
    int GetEntry() const { return m_entry; }
    void SetEntry(int entry) { m_entry = entry; }
    void FillEntryValues(const std::vector<TPrintPropertyTextDataField *> &fields); // of the current entry

    QString GetFunctionValue(const QString &name, bool placeholder) override;
    QStringList GetLanguages() override { return m_languages; }
    QString GetViewerLanguage() override { return m_language; }
    QString GetDrawingFileName() override;
    QString GetPluginFieldValue(const QString &, const QString &) override { return {}; }
    QString GetLanguageCode(const QString &number) override;
    void FillFieldValues(const std::vector<TPrintPropertyTextDataField *> &fields) override;
    void PrepareData() override { SelectAssembly(0); }
    std::unique_ptr<TPrintDataObjectDataStateObject> CreateDataState() override;
    void RestoreDataState(const TPrintDataObjectDataStateObject &state) override;

private:
    void SelectAssembly(int index);
    void FillValues(const TVakRecord &record, const std::vector<TPrintPropertyTextDataField *> &fields);

    const QStringList m_languages;
    const QString m_language;
    int m_assembly = 0;
    int m_entry = 0;
    TVakRecord m_header;
    TVakRecords m_entries;
    std::optional<QString> m_drawing; // once it was asked for
};

class PartsListConfig : public TPrintConfigBase
{
public:
    QString GetClassName() const override { return u"PartsListConfig"_s; }
    quint8 GetDataKind() const override { return 0; }
    bool SupportsLanguages() const override { return true; }
    int GetMaxPrintLanguages() const override { return 5; }
    bool AllowsControlFileFields() const override { return true; }
    QString EditDatabaseField(const QStringList &tables, const QString &current, quint16 fieldTypes,
                              int level) override;
};

// Prints its pages for one assembly after the other.
class PartsListSection : public TPrintSection
{
public:
    QString GetClassName() const override { return u"PartsListSection"_s; }
    QString GetTypeCaption() const override;
    bool PrintObject() override;
};

class PartsListTable : public TPrintTableObject
{
public:
    QString GetClassName() const override { return u"PartsListTable"_s; }
    QString GetTypeCaption() const override { return u"!!Stückliste"_s; }
    void FillRows(int kind, TPrintTableObjectRows &rows) override;
    bool IsAtListEnd() const override { return Data().GetEntry() >= Data().GetEntryCount(); }
    bool IsAtListStart() const override { return Data().GetEntry() == 0; }
    void NextItem() override { Data().SetEntry(Data().GetEntry() + 1); }
    int GetListPosition() const override { return Data().GetEntry(); }
    void SetListPosition(int position) override { Data().SetEntry(position); }
    int GetColumnPage() const override { return Data().ColumnPage; }
    void SetColumnPage(int index) override { Data().ColumnPage = index; }

private:
    PartsListData &Data() const { return static_cast<PartsListData &>(*GetDataObject()); }
};

// The assembly and all below it that the record filter shows, each once, as one leafs through them.
std::vector<VersionedKey> GetAssembliesBelow(TVakDbs &database, const VersionedKey &root);

// The printed parts lists of some assemblies. Their drawings are files that live as long as this.
class PartsListDocument
{
public:
    // The form gives the catalogue. Without languages it is printed in that of the database.
    PartsListDocument(const TVakForm &form, const std::vector<VersionedKey> &assemblies,
                      const QStringList &languages = {});
    // False when nothing was printed, or when it was cancelled.
    bool Print(TPrintConfigBase &layout); // shows its progress
    bool Print(TPrintConfigBase &layout, RunReport &report);

    TCVVPEngine Engine;
    PartsListData Data;
};

// Makes everything ready that prints a catalogue. Host and library call it once at start; the settings live as long as
// they print.
void InstallCataloguePrint(TVakConfig &config);
