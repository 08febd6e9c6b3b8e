#pragma once

#include "base/run_report.h"
#include "catalog/structure_node.h"
#include "db/catalogue_db.h"
#include "db/field_mapping.h"

class StructureWriter;
class TVisObject;

// Where the entries of a machine for its documents and circuit diagrams lead. Stored as numbers.
enum class StructureLink { None = 0, Root = 1, SameNumber = 2 };

struct StructureOptions {
    VersionedKey startModule = {u"0"_s};
    bool deleteOld = true; // else entries that stay the same are not written again
    // Entries beside the structure, for the whole catalogue and for all documents and circuit diagrams.
    bool createWithRoot = true;
    bool createWithDocuRoot = false;
    bool createWithEDocuRoot = false;
    StructureLink documents = StructureLink::None;
    StructureLink diagrams = StructureLink::None;
};

// The types of parts lists at which the way down to the machines ends, from the settings below the key.
QStringList ReadEngineListTyps(TVakConfig &config, const QString &optionKey);

// Whether the navigation leads from any machine to documents or circuit diagrams, or else from the entry for all.
bool HasStructureEntry(TVakDbs &database, StructureEntry kind, bool ofMachines);

// That the navigation leads to, without the whole catalogue.
QList<VersionedKey> ReadStructureMachines(TVakDbs &database);

// What the navigation leads to now and would no longer with these options: a translated line for each kind of entries.
QStringList DescribeLostEntries(TVakDbs &database, const StructureOptions &options);

// Makes the navigation structure, the table STRUKT that leads to the machines, from the hierarchy of the assemblies.
// Every assembly gets an entry and every machine, below its own, the entries that open its parts catalogue, its circuit
// diagrams and its documents. First all of it is built in memory; then it replaces the old structure in one step.
//
// Catalogues with rules of their own derive from it. One object is for one run.
class TVakStructurCreator
{
public:
    // What is given must live as long.
    TVakStructurCreator(TVakDbs &database, TVisObject &vis, RunReport &report)
        : m_database(database), m_vis(vis), m_report(report)
    {
    }
    virtual ~TVakStructurCreator() = default;
    Q_DISABLE_COPY(TVakStructurCreator)

    // Asked before the old structure goes, with the machines that only it leads to although they still exist: a line
    // for each. False leaves all as it is. Without it nobody is asked.
    std::function<bool(const QStringList &machines)> OnMachinesLost;

    // Below the option key lie the types of parts lists at which the way down ends, and the fields to copy. False when
    // the run was cancelled or cannot go on, which the report tells: then, and after an exception, the old structure is
    // still there.
    bool Execute(const QString &optionKey, const StructureOptions &options);
    // What is built so far. Entries are only added, each behind its siblings.
    const TStructurCreatorNodeObject::List &GetTree() const { return m_tree; }

protected:
    // What the catalogue knows of an assembly.
    struct ModuleClass {
        bool isMachine = true;
        bool stopsDescent = false;
    };

    // Stores the texts that further entries share, after those of the usual ones.
    virtual void StoreAdditionalTexts() {}
    virtual std::optional<VersionedKey> FindDocuRoot(const VersionedKey &module);
    virtual QList<VersionedKey> FindEDocuRoots(const VersionedKey &module);
    virtual void AddModuleEntries(TStructurCreatorNodeObject &item, const VersionedKey &module);
    virtual void HierarchyBuilt() {}
    // Before all is committed.
    virtual void StructureWritten() {}
    virtual void LoadOptions(const QString &optionKey);
    // Copies fields of the row that led to the assembly. Called again when it turns out to be a machine.
    virtual void ApplyFieldMapping(TStructurCreatorNodeObject &item, const TVakRecord &row);
    virtual ModuleClass ClassifyModule(const QString &parentLevel, const QString &level, const VersionedKey &module);

    // An entry that opens something. With a text id it has the text that is stored under it.
    TStructurCreatorNodeObject &AddEntry(TStructurCreatorNodeObject &parent, StructureEntry kind,
                                         const VersionedKey &start, const QString &textId = {});
    void AddWarnings(const QStringList &warnings);
    // Whose parts catalogues the new structure leads to.
    QSet<VersionedKey> GetOpenedAssemblies() const;

    TVakDbs &GetDbs() const { return m_database; }
    TVisObject &GetVisObject() const { return m_vis; }
    const StructureOptions &GetOptions() const { return m_options; }
    const QStringList &GetEngineLevels() const { return m_engineListTyps; }
    bool IsEngineLevel(const QString &level) const { return m_engineListTyps.contains(level); }
    void Log(const QString &text) { m_report.Message(text, mlNormal, m_timeStampLog); }

private:
    struct ModuleRow {
        TVakRecord row;
        QString sortText;
    };
    // An assembly, which is read once however many others it lies in.
    struct Module {
        std::optional<TVakRecord> header;
        TVakMultiSprache texts;
        std::optional<std::vector<ModuleRow>> rows; // those that open other assemblies, in their order
    };

    void CreateStructure();
    QStringList DescribeLostMachines();
    TStructurCreatorNodeObject &AddRoot(const QString &caption, const QString &node, const QString &text);
    void AddModuleNode(TStructurCreatorNodeObject &parent, const VersionedKey &module, const QString &parentLevel,
                       const ModuleRow &row);
    void AddModulesBelow(TStructurCreatorNodeObject &item, const VersionedKey &module);
    Module &ReadModule(const VersionedKey &module);
    std::vector<ModuleRow> ReadModuleRows(const VersionedKey &module, const QString &level);
    bool AssignKeys();
    void ReportMissingNumber(const TStructurCreatorNodeObject &last);
    bool WriteStructure();
    bool ReplaceRows();
    void WriteEntries(StructureWriter &writer, const TStructurCreatorNodeObject::List &entries, qint64 &done);
    void DeleteOldElements(const QHash<QStringList, TVakRecord> &rows);

    TVakDbs &m_database;
    TVisObject &m_vis;
    RunReport &m_report;
    StructureOptions m_options;
    QStringList m_engineListTyps;
    std::vector<DbFieldMapping> m_fieldMappings;
    TStructurCreatorNodeObject::List m_tree;
    std::map<VersionedKey, Module> m_modules;
    TCVSpeedCounter m_speed;
    int m_errorCount = 0;
    bool m_timeStampLog = false;
};

using StructurCreatorFactory = std::unique_ptr<TVakStructurCreator> (*)(TVakDbs &database, TVisObject &vis,
                                                                        RunReport &report);
