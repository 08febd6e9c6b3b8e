/*
 * Builds a navigation structure in which assemblies of the configured levels are the machines, by
 * overriding single steps of TVakStructurCreator. ApplyFieldMapping finds the plant for a row and
 * leaves it in m_currentPlant, from where AddModuleEntries takes it, so a row has to be mapped
 * before the entries of its assembly are added. ClassifyModule notes whether there was a machine
 * at all, and HierarchyBuilt warns if not. ReadMachines asks the table without regard to the
 * structure, which lets StructureWritten log the machines that cannot be opened by a serial
 * number.
 */
#include "catalog/customer_structure.h"

#include "base/translation.h"
#include "catalog/schematics.h"
#include "db/field_types.h"

namespace
{
const QString documentKinds = u"Dokuart"_s; // their enumeration

class TBrannokStructurCreator : public TVakStructurCreator
{
public:
    using TVakStructurCreator::TVakStructurCreator;

protected:
    void StoreAdditionalTexts() override;
    QList<VersionedKey> FindEDocuRoots(const VersionedKey &module) override;
    void AddModuleEntries(TStructurCreatorNodeObject &item, const VersionedKey &module) override;
    void ApplyFieldMapping(TStructurCreatorNodeObject &item, const TVakRecord &row) override;
    void HierarchyBuilt() override;
    void StructureWritten() override;
    ModuleClass ClassifyModule(const QString &parentLevel, const QString &level, const VersionedKey &module) override;

private:
    QString FindPlant(const TVakRecord &row);
    QString FindPlantAbove(VersionedKey module);

    bool m_hasMachines = false;
    QString m_currentPlant;                // of the assembly that was reached last
    QHash<VersionedKey, QString> m_plants; // of the assemblies above
};

void TBrannokStructurCreator::HierarchyBuilt()
{
    if (!m_hasMachines)
        AddWarnings(
            {TranslateText(u"!!Keine Baugruppe hat einen Stücklistentyp, der für Maschinen gewählt ist: Die Ordner "
                           "führen nirgends hin."_s) +
             " ("_L1 + GetEngineLevels().join(", "_L1) + u')'});
}

// People type the series and the serial number, ZR10 and 345. That leads to the assembly ZR.10, where the structure has
// one.
void TBrannokStructurCreator::StructureWritten()
{
    // Two characters, a dot and two characters: ZR.10 fits, ZR10 and ZR.100 do not.
    static const QRegularExpression series(u"^[0-9A-Za-z]{2}\\.[0-9A-Za-z]{2}$"_s);
    const QSet<VersionedKey> opened = GetOpenedAssemblies();
    QStringList misnamed, unreachable;
    for (const VersionedKey &machine : ReadMachines(GetDbs(), GetEngineLevels())) {
        const QString name = TrimText(machine.number + u' ' + machine.version);
        // A version also rules a machine out, since a typed series carries none. Each machine is
        // listed under one reason only, the name before the place.
        if (!machine.version.isEmpty() || !series.match(machine.number).hasMatch())
            misnamed << name;
        else if (!opened.contains(machine))
            unreachable << name;
    }
    const VersionedKey &start = GetOptions().startModule;
    QStringList parts;
    const auto add = [&](const QStringList &machines, const QString &reason) {
        if (!machines.isEmpty())
            parts << machines.join(", "_L1) + " ("_L1 + reason + u')';
    };
    add(misnamed, TranslateText(u"!!die Nummer hat nicht die Form \"AB.10\""_s));
    add(unreachable, WideFormatText(TranslateText(u"!!nicht unter \"%s\""_s),
                                    {start.IsRoot() ? TranslateText(u"!!Gesamter Katalog"_s) : start.number}));
    if (!parts.isEmpty())
        Log(WideFormatText(TranslateText(u"!!Keine Seriennummer öffnet diese Maschinen: %s"_s), {parts.join("; "_L1)}));
}

// A circuit diagram can be shown under the name of its kind of documents.
void TBrannokStructurCreator::StoreAdditionalTexts()
{
    const TRefEnumValue kinds = GetVisObject().GetEnumValue(documentKinds);
    // Without entries there is nothing to name the diagrams by, and the standard text remains.
    if (!kinds || kinds->EntryCount() == 0) {
        AddWarnings({WideFormatText(TranslateText(u"!!Aufzählungstyp \"%s\" für Dokumentenarten nicht gefunden!"_s),
                                    {documentKinds})});
        return;
    }
    QStringList warnings;
    for (int i = 0; i < kinds->EntryCount(); ++i) {
        TVakMultiSprache texts = kinds->GetEntry(i).texts;
        // AddModuleEntries puts the same id together from the text id, an underscore and the
        // number of the diagram. Both must change together.
        texts.SetTextId(GetStructureEntryType(seCircuitDiagram).textId + u'_' + kinds->GetEntry(i).token);
        GetDbs().StoreMultiSprache(u"STRUKT.S_TEXT"_s, {}, {}, texts, &warnings);
    }
    AddWarnings(warnings);
}

QList<VersionedKey> TBrannokStructurCreator::FindEDocuRoots(const VersionedKey &module)
{
    // Only this way of linking reads the recorded diagrams from ESTRUCT; the others are left to
    // the base class.
    if (GetOptions().diagrams != StructureLink::SameNumber)
        return TVakStructurCreator::FindEDocuRoots(module);
    QList<VersionedKey> diagrams;
    if (!IsEDocuSupported(GetDbs().GetConfig()))
        return diagrams;
    TVakRecords rows;
    GetDbs().GetRecords(rows, u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s}, module.Values());
    for (const TVakRecord &row : rows)
        diagrams << row.GetKey(u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s);
    return diagrams;
}

void TBrannokStructurCreator::AddModuleEntries(TStructurCreatorNodeObject &item, const VersionedKey &module)
{
    if (module.IsRoot()) {
        TVakStructurCreator::AddModuleEntries(item, module);
        return;
    }
    TStructurCreatorNodeObject &parts = AddEntry(item, sePartsCatalogue, module);
    if (item.parent) // the whole catalogue comes from no single plant
        parts.extraFields[u"S_WERK"_s] = m_currentPlant;
    const QString textId = GetStructureEntryType(seCircuitDiagram).textId;
    const TRefEnumValue kinds = GetVisObject().GetEnumValue(documentKinds);
    const bool hasKindTexts = GetDbs().GetConfig().GetDataBaseVersion() >= 5.4; // StoreAdditionalTexts was called
    for (const VersionedKey &diagram : FindEDocuRoots(module)) {
        // The text of a kind is used when the diagram has a version and its number is a token of
        // the enumeration. Any other diagram gets the general text, as do all of them in databases
        // below 5.4.
        const bool isKind = hasKindTexts && !diagram.version.isEmpty() && kinds && kinds->FindEntry(diagram.number);
        AddEntry(item, seCircuitDiagram, diagram, isKind ? textId + u'_' + diagram.number : textId);
    }
    if (const auto chapter = FindDocuRoot(module))
        AddEntry(item, seDocumentation, *chapter);
}

void TBrannokStructurCreator::ApplyFieldMapping(TStructurCreatorNodeObject &item, const TVakRecord &row)
{
    // Set even when nothing was found, so that the plant of the row before does not stick to this
    // assembly.
    m_currentPlant = FindPlant(row);
    if (!m_currentPlant.isEmpty())
        item.extraFields[u"S_WERK"_s] = m_currentPlant;
}

// The row says it itself, or else the one below the root on the way up; without a plant there, the assembly that it
// opens stands for one.
QString TBrannokStructurCreator::FindPlant(const TVakRecord &row)
{
    const QString plant = row.ValueOrEmpty(u"K_WERK"_s);
    if (!plant.isEmpty())
        return plant;
    const VersionedKey parent = row.GetKey(u"K_VARI"_s, u"K_VER"_s);
    // Directly below the root there is nothing further up to ask, so the assembly in the row
    // itself stands for the plant.
    if (parent.IsRoot())
        return row.ValueOrEmpty(u"K_SACH"_s);
    const auto known = m_plants.constFind(parent);
    // An empty answer is kept too, so the way up is searched once for each parent, however many
    // rows it has.
    return known != m_plants.constEnd() ? *known : *m_plants.insert(parent, FindPlantAbove(parent));
}

QString TBrannokStructurCreator::FindPlantAbove(VersionedKey module)
{
    // Assemblies that contain each other would lead round in a circle; the loop ends at the first
    // one that comes again.
    QSet<VersionedKey> visited;
    while (!visited.contains(module)) {
        visited.insert(module);
        TVakRecords rows;
        GetDbs().GetRecords(rows, RowTable, {u"K_SACH"_s, u"K_SVER"_s}, module.Values());
        // Head rows describe an assembly and do not say where it is used. Of several uses the
        // first one found decides.
        const auto above = std::ranges::find_if_not(rows, &TVakDbs::IsBaugruppenKopf);
        if (above == rows.end())
            return {};
        // If M lies in G, and G in the root without K_WERK, the first pass goes on to G and the
        // second returns G as the plant.
        module = above->GetKey(u"K_VARI"_s, u"K_VER"_s);
        if (!module.IsRoot())
            continue;
        const QString plant = above->ValueOrEmpty(u"K_WERK"_s);
        return plant.isEmpty() ? above->ValueOrEmpty(u"K_SACH"_s) : plant;
    }
    return {}; // they only lie in each other
}

TVakStructurCreator::ModuleClass TBrannokStructurCreator::ClassifyModule(const QString &, const QString &level,
                                                                         const VersionedKey &)
{
    const bool isMachine = IsEngineLevel(level);
    m_hasMachines = m_hasMachines || isMachine;
    // The descent ends at a machine, so assemblies below it do not become folders or machines of
    // their own.
    return {.isMachine = isMachine, .stopsDescent = isMachine};
}
} // namespace

std::unique_ptr<TVakStructurCreator> CreateBrannokStructurCreator(TVakDbs &database, TVisObject &vis, RunReport &report)
{
    return std::make_unique<TBrannokStructurCreator>(database, vis, report);
}

QList<VersionedKey> ReadMachines(TVakDbs &database, const QStringList &levels)
{
    QList<VersionedKey> machines;
    for (const QString &level : levels) {
        TVakRecords rows;
        // An empty level would match the assemblies that have no type at all.
        if (!level.isEmpty())
            database.GetRecords(rows, RowTable, {u"K_EBENE"_s}, {level});
        for (const TVakRecord &row : rows) {
            if (TVakDbs::IsBaugruppenKopf(row))
                machines << row.GetKey(u"K_VARI"_s, u"K_VER"_s);
        }
    }
    // Puts the machines of all levels into one order, where the queries gave them level by level.
    std::ranges::sort(machines);
    return machines;
}
