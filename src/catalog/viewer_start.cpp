/*
 * Keeps in the configuration where a viewer begins, either as a start point for each area or as a
 * list of root nodes of the navigation structure, and derives from it a name for the part of the
 * catalogue that can be reached. GetCataloguePart prefers the root nodes and falls back on the
 * start point when there are none. Renaming loads a start point, replaces the old key and saves it
 * only if that key was in use. Names are compared as text, so equal parts must lead to equal
 * strings.
 */
#include "catalog/viewer_start.h"

#include "base/translation.h"
#include "config/documentation_start.h"
#include "config/program_settings.h"

namespace
{
const QString startKey = u"DATABASE\\Rootknoten\\"_s;
const QString structureKey = startKey + u"Struktur\\"_s;
} // namespace

TVakViewerStartPoint::TVakViewerStartPoint()
{
    DokuPosition.SetRootNode(u"EN"_s);
}

void TVakViewerStartPoint::LoadFromConfig(TVakConfig &config, const QString &language)
{
    const auto text = [&](QLatin1StringView name, const QString &defaultValue = {}) {
        return config.ReadString(startKey + name, defaultValue);
    };
    // Missing keys count as enabled, and missing numbers as "0", so an empty configuration opens
    // everything.
    PartsEnabled = config.ReadBool(startKey + "PARTSENABLED"_L1, true);
    Module = {text("KVARI"_L1, u"0"_s), text("KVER"_L1)};
    DokuEnabled = config.ReadBool(startKey + "DOKUENABLED"_L1, true);
    DokuPosition.SetPosition(language, {text("KDOKU"_L1, u"0"_s), text("KDOKUVER"_L1)}, text("KDOKULFDNR"_L1));
    // Stored the other way round: the key says that all languages share one start. SaveToConfig
    // negates it again.
    LanguageDependentDoku = !config.ReadBool(startKey + "SameDokuStartKnoten"_L1, true);
    LoadDokuRootKnotenData(config, DokuRootData);
    EDocuEnabled = config.ReadBool(startKey + "EDOCUENABLED"_L1, true);
    EDocuPosition.SetPosition({text("KEDOCU"_L1, u"0"_s), text("KEDOCUVER"_L1)}, text("KEDOCULFDNR"_L1));
}

void TVakViewerStartPoint::SaveToConfig(TVakConfig &config) const
{
    ConfigCache cache(config);
    config.WriteBool(startKey + "PARTSENABLED"_L1, PartsEnabled);
    config.WriteString(startKey + "KVARI"_L1, Module.number);
    config.WriteString(startKey + "KVER"_L1, Module.version);
    config.WriteBool(startKey + "DOKUENABLED"_L1, DokuEnabled);
    config.WriteString(startKey + "KDOKU"_L1, DokuPosition.GetPositionKnoten());
    config.WriteString(startKey + "KDOKUVER"_L1, DokuPosition.GetPositionKnVer());
    config.WriteString(startKey + "KDOKULFDNR"_L1, DokuPosition.GetEntryLfdNr());
    config.WriteBool(startKey + "SameDokuStartKnoten"_L1, !LanguageDependentDoku);
    // With one start for all languages, the positions stored for each language are not written
    // here.
    if (LanguageDependentDoku)
        SaveDokuRootKnotenData(config, DokuRootData);
    config.WriteBool(startKey + "EDOCUENABLED"_L1, EDocuEnabled);
    config.WriteString(startKey + "KEDOCU"_L1, EDocuPosition.GetKey());
    config.WriteString(startKey + "KEDOCUVER"_L1, EDocuPosition.GetVersion());
    config.WriteString(startKey + "KEDOCULFDNR"_L1, EDocuPosition.GetEntryLfdNr());
    cache.Finish();
}

QString TVakViewerStartPoint::GetPart() const
{
    // With a start for each language the chapter stays "0" only if every language is enabled and
    // begins at the root in its own language. A single exception gives "*", which stands for a
    // mixed choice without telling which.
    VersionedKey chapter = LanguageDependentDoku ? VersionedKey{u"0"_s} : DokuPosition.GetPositionKey();
    for (int i = 0; LanguageDependentDoku && i < DokuRootData.GetCount(); ++i) {
        const auto &[language, isEnabled, start] = DokuRootData.GetItem(i);
        if (!isEnabled || start.GetSprache() != language || !start.GetPositionKey().IsRoot())
            chapter = {u"*"_s};
    }
    // Machines stand before the semicolon and documents behind it, and an area that is switched
    // off leaves its side empty. Module 4711 without documentation gives "4711;". The circuit
    // diagrams have no share in the name.
    const QString part =
        (PartsEnabled ? GetNodeName(Module) : QString()) + u';' + (DokuEnabled ? GetNodeName(chapter) : QString());
    // Everything has the short name "0", the same that GetCataloguePart returns for root nodes
    // that hold all machines.
    return part == "0;0"_L1 ? u"0"_s : part;
}

void TVakViewerStartPoint::SetParts(bool enabled, const VersionedKey &module)
{
    PartsEnabled = enabled;
    Module = module;
}

void TVakViewerStartPoint::SetDoku(bool enabled, const TDokuKapitelPosition *position)
{
    DokuEnabled = enabled;
    if (position)
        DokuPosition = *position;
}

void TVakViewerStartPoint::SetEDocu(bool enabled, const TEDocuPosition *position)
{
    EDocuEnabled = enabled;
    if (position)
        EDocuPosition = *position;
}

// Checks the parts first, then the circuit diagrams, then the documentation, and stops at the
// first start that is not found. Areas that are switched off or not offered by the configuration
// are passed over. The index in the result has a meaning only for DocumentationOfLanguage.
StartProblem FindStartProblem(const TVakViewerStartPoint &start, TVakDbs &database)
{
    TVakConfig &config = database.GetConfig();
    if (start.PartsEnabled && !database.BaugruppeExists(start.Module))
        return {StartProblem::Parts, 0, TranslateText(u"!!Die Baugruppe existiert nicht."_s)};
    if (start.EDocuEnabled && IsEDocuSupported(config) && !start.EDocuPosition.Exists(database))
        return {StartProblem::Schematics, 0, TranslateText(u"!!Startknoten der Schaltpläne wurde nicht gefunden"_s)};
    if (!start.DokuEnabled || !config.Read(Settings::withDocuments))
        return {};
    const QString noChapter = TranslateText(u"!!Startknoten der Dokumentation wurde nicht gefunden"_s);
    if (!start.LanguageDependentDoku && !start.DokuPosition.ExistsInDatabase(database))
        return {StartProblem::Documentation, 0, noChapter};
    for (int i = 0; start.LanguageDependentDoku && i < start.DokuRootData.GetCount(); ++i) {
        if (!start.DokuRootData.GetItem(i).position.ExistsInDatabase(database))
            return {StartProblem::DocumentationOfLanguage, i, noChapter};
    }
    return {};
}

void RenameDokuStart(TVakConfig &config, const VersionedKey &oldChapter, const VersionedKey &newChapter)
{
    TVakViewerStartPoint start;
    start.LoadFromConfig(config, {});
    // Works on a copy and changes only the chapter; language and entry number stay. Other
    // positions come back as they were.
    const auto rename = [&](TDokuKapitelPosition position) {
        if (position.GetPositionKey() == oldChapter)
            position.SetPosition(position.GetSprache(), newChapter, position.GetEntryLfdNr());
        return position;
    };
    // Has to be asked before renaming, as the old chapter can no longer be found afterwards.
    bool isNamed = start.DokuPosition.GetPositionKey() == oldChapter;
    start.DokuPosition = rename(start.DokuPosition);
    for (int i = 0; i < start.DokuRootData.GetCount(); ++i) {
        // A copy, because the list is changed while the item is still in use.
        const TDokuKapitelPositionForKnotenData item = start.DokuRootData.GetItem(i);
        isNamed |= item.position.GetPositionKey() == oldChapter;
        start.DokuRootData.SetStartPosition(item.language, item.Enabled, rename(item.position));
    }
    // Without a match the configuration is not written at all.
    if (isNamed)
        start.SaveToConfig(config);
}

void RenameEDocuStart(TVakConfig &config, const VersionedKey &oldNode, const VersionedKey &newNode)
{
    TVakViewerStartPoint start;
    start.LoadFromConfig(config, {});
    // Number and version must both match; another version of the same node is a different start.
    if (start.EDocuPosition.GetKey() != oldNode.number || start.EDocuPosition.GetVersion() != oldNode.version)
        return;
    start.EDocuPosition.SetPosition(newNode, start.EDocuPosition.GetEntryLfdNr());
    start.SaveToConfig(config);
}

bool HasStructure(TVakDbsBase &database)
{
    // Node "0" without a version is the top of the structure, so one entry there is enough.
    return database.RecordExists(StructureTable, {u"S_KNOTEN"_s, u"S_VER"_s}, {u"0"_s, {}});
}

QList<VersionedKey> ReadStrukturRootNodes(TVakConfig &config)
{
    // A single node is kept apart from lists.
    if (config.KeyExists(structureKey + "Knoten"_L1)) {
        const VersionedKey node{config.ReadString(structureKey + "Knoten"_L1),
                                config.ReadString(structureKey + "Ver"_L1)};
        // If the single key exists but is empty, the result is an empty list, and the lists below
        // are not looked at.
        return node.IsEmpty() ? QList<VersionedKey>() : QList{node};
    }
    const QStringList versions = config.ReadStringList(structureKey + "VerList"_L1);
    QList<VersionedKey> nodes;
    // The size before appending is the index of the node, which pairs it with its version. If the
    // version list is shorter, the remaining nodes get an empty version.
    for (const QString &node : config.ReadStringList(structureKey + "KnotenList"_L1))
        nodes << VersionedKey{node, versions.value(nodes.size())};
    return nodes;
}

void WriteStrukturRootNodes(TVakConfig &config, const QList<VersionedKey> &nodes)
{
    ConfigCache cache(config);
    // The key is marked without its trailing backslash.
    if (!config.WriteVariant.isEmpty()) // what a variant lacks would else come from the standard configuration
        config.MarkVariantKeyValid(structureKey.chopped(1), config.WriteVariant);
    // All forms go first, since a single node left behind would hide a list written now. With no
    // nodes given, nothing is written afterwards and reading gives an empty list.
    for (const auto name : {"Knoten"_L1, "Ver"_L1, "KnotenList"_L1, "VerList"_L1})
        config.DeleteKey(structureKey + name);
    if (nodes.size() == 1) {
        config.WriteString(structureKey + "Knoten"_L1, nodes.first().number);
        config.WriteString(structureKey + "Ver"_L1, nodes.first().version);
    } else if (!nodes.isEmpty()) {
        QStringList keys, versions;
        for (const VersionedKey &node : nodes) {
            keys << node.number;
            versions << node.version;
        }
        config.WriteStringList(structureKey + "KnotenList"_L1, keys);
        config.WriteStringList(structureKey + "VerList"_L1, versions);
    }
    cache.Finish();
}

QString GetNodeName(const VersionedKey &assembly)
{
    // Number 4711 with version 2 gives "4711|2", without a version just "4711".
    return assembly.version.isEmpty() ? assembly.number : assembly.number + u'|' + assembly.version;
}

bool HoldAllMachines(const QList<VersionedKey> &nodes)
{
    // Who marks machines beside the whole catalogue has left out others.
    const auto isMachine = [](const VersionedKey &node) {
        return node.number != catalogueRoot && node.number != documentationRoot && node.number != diagramRoot;
    };
    // {Stuel, DOKU} holds all machines, but {Stuel, 4711} does not, and neither does {DOKU} or an
    // empty list. "0" and "ALL" count whatever stands beside them, provided that they have no
    // version.
    return nodes.contains({u"0"_s}) || nodes.contains({u"ALL"_s}) ||
           (nodes.contains({catalogueRoot}) && std::ranges::none_of(nodes, isMachine));
}

QString GetCataloguePart(TVakConfig &config)
{
    QList<VersionedKey> nodes = ReadStrukturRootNodes(config);
    if (nodes.isEmpty()) {
        TVakViewerStartPoint start;
        start.LoadFromConfig(config, {});
        return start.GetPart();
    }
    if (HoldAllMachines(nodes))
        return u"0"_s;
    // Sorting makes the name independent of the order in which the nodes were chosen.
    std::ranges::sort(nodes);
    QStringList names;
    for (const VersionedKey &node : std::as_const(nodes))
        names << GetNodeName(node);
    return names.join(u',');
}

bool IsStructureStartType(const QString &type)
{
    // AssignKeysBelow relies on this too: an entry with such a child gets the type B.
    return type == "K"_L1 || type == "D"_L1 || type == "E"_L1;
}
