/*
 * Turns the parts list rows of the assemblies into a tree of navigation entries and writes that
 * tree to STRUKT. Execute sets the order: options, tree, the question about lost machines, then
 * keys and rows. The descent alternates between AddModuleNode, which adds an entry, and
 * AddModulesBelow, which goes through its rows, while m_modules keeps what was read of an assembly
 * for its other places. Cancelling throws nothing: the loops ask m_report and return early, so the
 * callers ask it again before they go on. HasStructureEntry and ReadStructureMachines look at the
 * present STRUKT, to tell what a run would take away.
 */
#include "catalog/structure_builder.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "catalog/schematics.h"
#include "catalog/structure_writer.h"
#include "catalog/viewer_start.h"
#include "db/database_setup.h"
#include "db/parts_list_rows.h"

namespace
{
QString ModuleText(const VersionedKey &module)
{
    // Number 4711 with version A gives "4711/A", without a version just "4711".
    return module.version.isEmpty() ? module.number : module.number + u'/' + module.version;
}

// Whether the entry or one above it stands for the assembly.
bool IsInWay(const TStructurCreatorNodeObject *entry, const VersionedKey &module)
{
    // Climbs from the entry itself to its root, whose parent is null. A pointer that is not null
    // at the end means the assembly was met on the way.
    while (entry && entry->module != module)
        entry = entry->parent;
    return entry;
}

void CollectOpened(const TStructurCreatorNodeObject::List &entries, QSet<VersionedKey> &assemblies)
{
    for (const auto &entry : entries) {
        // Entries for documents and diagrams have a start as well, but it names a chapter or a
        // diagram node and not an assembly, so they are left out.
        if (entry->type == GetStructureEntryType(sePartsCatalogue).type)
            assemblies.insert(entry->start);
        CollectOpened(entry->children, assemblies);
    }
}

std::optional<VersionedKey> FindStart(StructureLink link, const VersionedKey &module)
{
    switch (link) {
    case StructureLink::Root:
        return VersionedKey{u"0"_s};
    case StructureLink::SameNumber:
        return module;
    // None, and a stored number that is no StructureLink, mean that there is no entry.
    default:
        return std::nullopt;
    }
}
} // namespace

QStringList ReadEngineListTyps(TVakConfig &config, const QString &optionKey)
{
    const QString key = optionKey + "\\EngineListTyps"_L1;
    // The newer key wins as soon as it exists, even with an empty list. The older one held a
    // single type, which becomes a list of one.
    if (config.KeyExists(key))
        return config.ReadStringList(key);
    return {config.ReadString(optionKey + "\\EngineListTyp"_L1)}; // of older catalogues
}

bool HasStructureEntry(TVakDbs &database, StructureEntry kind, bool ofMachines)
{
    // The entry for all lies directly in the root node of its kind, those of machines in other
    // nodes, so comparing S_KNOTEN with that root tells them apart. Meant for documents and
    // diagrams: a kind other than seDocumentation is compared with diagramRoot.
    const QString sql = u"select count(*) from STRUKT where S_TYP = '%1' and S_KNOTEN %2 '%3'"_s.arg(
        GetStructureEntryType(kind).type, ofMachines ? u"<>"_s : u"="_s,
        kind == seDocumentation ? documentationRoot : diagramRoot);
    const OpenQuery query(database, database.CreateAbfrageSqlString(sql, {}, {}));
    return database.GetFieldValueByIndex(query, 0).toInt() > 0;
}

QList<VersionedKey> ReadStructureMachines(TVakDbs &database)
{
    const QString sql = u"select distinct S_KVARI, S_KVER from STRUKT where S_TYP = '%1' and S_KNOTEN <> '%2' "
                        "order by S_KVARI, S_KVER"_s.arg(GetStructureEntryType(sePartsCatalogue).type, catalogueRoot);
    QList<VersionedKey> machines;
    for (const OpenQuery query(database, database.CreateAbfrageSqlString(sql, {}, {})); !database.IsEof(query);
         database.NextRecord(query))
        machines.append({database.GetFieldValueByIndex(query, 0), database.GetFieldValueByIndex(query, 1)});
    // The node condition leaves out what lies in catalogueRoot; this also drops an entry elsewhere
    // that opens "0" without version.
    machines.removeAll({u"0"_s});
    return machines;
}

QStringList DescribeLostEntries(TVakDbs &database, const StructureOptions &options)
{
    QStringList lost;
    const auto check = [&](StructureEntry kind, StructureLink ofMachines, bool ofAll) {
        const QString caption = TranslateText(GetStructureEntryType(kind).caption);
        // Only a change to None counts as a loss for machines. If their entries used to lead to
        // the root and now lead to the same number, nothing is reported here.
        if (ofMachines == StructureLink::None && HasStructureEntry(database, kind, true))
            lost << caption + u": "_s + TranslateText(u"!!Einträge der Maschinen"_s);
        if (!ofAll && HasStructureEntry(database, kind, false))
            lost << caption + u": "_s + TranslateText(u"!!Eintrag für alle"_s);
    };
    check(seDocumentation, options.documents, options.createWithDocuRoot);
    check(seCircuitDiagram, options.diagrams, options.createWithEDocuRoot);
    return lost;
}

bool TVakStructurCreator::Execute(const QString &optionKey, const StructureOptions &options)
{
    const QString cancelled = TranslateText(u"!!Die Erstellung der Stuktur wurde abgebrochen"_s);
    m_options = options;
    // Log passes this flag on, so it is set before the first step that may log.
    m_timeStampLog = m_database.GetConfig().GetTimeStampLogFile();
    try {
        LoadOptions(optionKey);
        CreateStructure();
        // The comparison costs queries, so it is made only when somebody can be asked and the run
        // still goes on.
        const QStringList lost = m_report.Cancelled() || !OnMachinesLost ? QStringList() : DescribeLostMachines();
        // The order of the conditions matters: WriteStructure is reached only if the run is not
        // cancelled and the loss, if there is one, was accepted.
        if (m_report.Cancelled() || (!lost.isEmpty() && !OnMachinesLost(lost)) || !WriteStructure()) {
            AddWarnings({cancelled});
            return false;
        }
    } catch (const std::exception &e) {
        // Only reports; the exception goes on to the caller, who has to handle it.
        m_report.Message(cancelled + u": "_s + GetExceptionTextW(e), mlError, true);
        throw;
    }
    Log(WideFormatText(TranslateText(u"!!Die Struktur wurde mit %d Warnungen/Fehlern erzeugt"_s), {m_errorCount}));
    return true;
}

void TVakStructurCreator::LoadOptions(const QString &optionKey)
{
    TVakConfig &config = m_database.GetConfig();
    // Both settings must be loaded before the tree is built: ClassifyModule ends the descent by
    // the types, and ApplyFieldMapping copies by the mappings.
    m_engineListTyps = ReadEngineListTyps(config, optionKey);
    m_fieldMappings = ReadFieldMappings(config, optionKey + "\\DBFieldMapping"_L1);
}

void TVakStructurCreator::AddWarnings(const QStringList &warnings)
{
    for (const QString &warning : warnings)
        m_report.Message(warning, mlWarning, true);
    // Feeds the number in the closing message of Execute. Messages sent directly to m_report do
    // not count.
    m_errorCount += int(warnings.size());
}

// The tree

void TVakStructurCreator::CreateStructure()
{
    const VersionedKey &start = m_options.startModule;
    // The root of the catalogue is exempt from the check; another start without rows in the table
    // ends the run here, before a tree exists.
    if (!start.IsRoot() && !m_database.RecordExists(RowTable, {u"K_VARI"_s, u"K_VER"_s}, start.Values()))
        throw CVException(WideFormatText(TranslateText(u"!!Baugruppe %s nicht gefunden!"_s), {ModuleText(start)}));
    const QString step = TranslateText(u"!!Hierarchie wird ermittelt"_s);
    Log(step);
    m_report.Step(step);
    TStructurCreatorNodeObject &root = AddRoot(u"Root"_s, u"ALL"_s, u"ALL"_s);
    // The root entry carries the start assembly so that IsInWay also finds a row further down that
    // leads back to it.
    root.module = start;
    AddModulesBelow(root, start);
    Log(RowsDoneText(m_speed.Count()));
    // Also called when the descent was cancelled, so an override may meet a tree that is only
    // partly built.
    HierarchyBuilt();
    // The entries have their own copies of the texts, and the descent is over, so the rows and
    // headers read for it can go.
    m_modules.clear();
    if (m_report.Cancelled())
        return;

    // Gets the same entries as a machine, but for the start assembly: its parts catalogue and,
    // depending on the options, diagrams and documents.
    if (m_options.createWithRoot)
        AddModuleEntries(AddRoot(u"!!Stückliste Root"_s, catalogueRoot, u"!!Gesamter Katalog"_s), start);
    if (m_options.createWithEDocuRoot && IsEDocuSupported(m_database.GetConfig()))
        AddEntry(AddRoot(u"!!Schaltplan"_s, diagramRoot, u"!!Schaltplan"_s), seCircuitDiagram, {u"0"_s});
    if (m_options.createWithDocuRoot)
        AddEntry(AddRoot(u"!!Dokumentation"_s, documentationRoot, u"!!Dokumentation"_s), seDocumentation, {u"0"_s});
}

QSet<VersionedKey> TVakStructurCreator::GetOpenedAssemblies() const
{
    QSet<VersionedKey> assemblies;
    CollectOpened(m_tree, assemblies);
    return assemblies;
}

QStringList TVakStructurCreator::DescribeLostMachines()
{
    // Compares the new tree with the rows still in STRUKT, so this works only before ReplaceRows
    // has run.
    const QSet<VersionedKey> known = GetOpenedAssemblies();
    QStringList lines;
    for (const VersionedKey &machine : ReadStructureMachines(m_database)) {
        // A machine that has vanished from the catalogue itself is no loss of the navigation and
        // is not listed.
        if (known.contains(machine) || !m_database.BaugruppeExists(machine))
            continue;
        const QStringList titles = m_database.GetAssemblyTitles(machine, {m_database.GetConfig().GetViewerLanguage()});
        lines << TrimText(ModuleText(machine) + "  "_L1 + titles.value(0));
    }
    return lines;
}

TStructurCreatorNodeObject &TVakStructurCreator::AddRoot(const QString &caption, const QString &node,
                                                         const QString &text)
{
    m_tree.push_back(std::make_unique<TStructurCreatorNodeObject>());
    TStructurCreatorNodeObject &root = *m_tree.back();
    root.caption = TranslateText(caption);
    root.type = u"S"_s;
    root.opens = node;
    // Unlike AddEntry, which refers to a stored text by its id, a root carries its own text in
    // each language of the database.
    for (const QString &language : m_database.GetConfig().GetDataBaseLanguages())
        root.texts.SetText(language, TranslateText(text, language));
    return root;
}

TStructurCreatorNodeObject &TVakStructurCreator::AddEntry(TStructurCreatorNodeObject &parent, StructureEntry kind,
                                                          const VersionedKey &start, const QString &textId)
{
    const StructureEntryType &type = GetStructureEntryType(kind);
    TStructurCreatorNodeObject &entry = parent.AddChild();
    entry.caption = TranslateText(type.caption);
    entry.texts.SetTextId(textId.isEmpty() ? type.textId : textId);
    entry.type = type.type;
    entry.icon = type.icon;
    // Only the start is set, not the module, which belongs to entries that stand for an assembly
    // in the hierarchy.
    entry.start = start;
    return entry;
}

void TVakStructurCreator::AddModuleNode(TStructurCreatorNodeObject &parent, const VersionedKey &module,
                                        const QString &parentLevel, const ModuleRow &row)
{
    // Without this a parts list that contains itself would be followed without end. If A contains
    // B and B contains A, the second A is refused below B, as the way up from B meets A. An
    // assembly that lies in two different branches is no recursion and gets an entry in both.
    if (IsInWay(&parent, module)) {
        AddWarnings({TranslateText(u"!!Rekursion entdeckt!"_s) + " ("_L1 + ModuleText(module) + u')'});
        return;
    }
    m_speed.Increment();
    m_report.Position(m_speed.Count(), [&] { return m_speed.GetText(ModuleText(module)); });
    // Comes before AddChild, so a cancelled run adds no further entries while the loops above run
    // out.
    if (m_report.Cancelled())
        return;

    TStructurCreatorNodeObject &item = parent.AddChild();
    item.module = module;
    ModuleClass moduleClass;
    // The reference stays valid while deeper calls add assemblies, because m_modules is a
    // std::map, which does not move its elements.
    const Module &read = ReadModule(module);
    // Without a header the entry stays without type, texts and sort text and is not classified,
    // but its rows are still followed.
    if (read.header) {
        item.texts = read.texts;
        item.type = u"S"_s;
        // Belongs to the row and not to the assembly: the same assembly can be sorted differently
        // in each list that contains it.
        item.sortText = row.sortText;
        item.caption = item.texts.GetText(m_database.GetConfig().GetViewerLanguage());
        ApplyFieldMapping(item, row.row);
        moduleClass = ClassifyModule(parentLevel, read.header->ValueOrEmpty(u"K_EBENE"_s), module);
        if (moduleClass.isMachine) {
            // Set before the second ApplyFieldMapping, so that an override can tell by the type
            // that the entry is a machine.
            item.type = u"B"_s;
            ApplyFieldMapping(item, row.row);
            AddModuleEntries(item, module);
        }
    }
    // Independent of isMachine: a machine can have further assemblies below it, and something that
    // is no machine can end the way down.
    if (!moduleClass.stopsDescent)
        AddModulesBelow(item, module);
}

void TVakStructurCreator::AddModulesBelow(TStructurCreatorNodeObject &item, const VersionedKey &module)
{
    Module &read = ReadModule(module);
    const QString level = read.header ? read.header->ValueOrEmpty(u"K_EBENE"_s) : QString();
    // Read on the first descent only, so an assembly at which the way down ends never has its rows
    // fetched. Without a header the level has to come from GetBaugruppenEbene.
    if (!read.rows)
        read.rows = ReadModuleRows(module, read.header ? level : m_database.GetBaugruppenEbene(module));
    // Entries directly below the root get an empty parent level, even if the start assembly has
    // one.
    for (const ModuleRow &row : *read.rows)
        AddModuleNode(item, row.row.GetKey(u"K_SACH"_s, u"K_SVER"_s), item.parent ? level : QString(), row);
}

TVakStructurCreator::Module &TVakStructurCreator::ReadModule(const VersionedKey &module)
{
    const auto [place, isNew] = m_modules.try_emplace(module);
    Module &read = place->second;
    TVakRecord header;
    // The place is made before the header is read. An assembly without header thus stays in the
    // map with an empty one, and later calls return it without another query.
    if (!isNew || !m_database.ReadBaugruppenKopf(header, module))
        return read;
    const QStringList languages = m_database.GetConfig().GetDataBaseLanguages();
    const QStringList titles = m_database.GetAssemblyTitles(module, languages, nullptr, &header);
    // Titles are matched with the languages by position. The number steps in only where the list
    // is too short, not where a title is empty.
    for (qsizetype i = 0; i < languages.size(); ++i)
        read.texts.SetText(languages.at(i), titles.value(i, module.number)); // without a description of its type
    read.header = header;
    return read;
}

std::vector<TVakStructurCreator::ModuleRow> TVakStructurCreator::ReadModuleRows(const VersionedKey &module,
                                                                                const QString &level)
{
    TVakRecords found;
    m_database.GetRecords(found, RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_ART"_s}, module.Values() + QStringList(u""_s));
    TVakRecords records;
    for (TVakRecord &record : found) {
        // Drops the header rows of the assembly and the rows that lead to no other assembly, since
        // neither can become an entry.
        if (!TVakDbs::IsBaugruppenKopf(record) && !GetInnerAssembly(record).IsEmpty())
            records.Add(std::move(record));
    }
    const QStringList sortTexts = SortPartsList(m_database, level, records);
    std::vector<ModuleRow> rows;
    // The sort texts are matched with the records by index, so nothing may be added to or removed
    // from the records after SortPartsList.
    for (int i = 0; i < records.Count(); ++i)
        rows.push_back({std::move(records.GetRecord(i)), sortTexts.at(i)});
    return rows;
}

TVakStructurCreator::ModuleClass TVakStructurCreator::ClassifyModule(const QString &, const QString &level,
                                                                     const VersionedKey &)
{
    // isMachine keeps its default of true, so without an override each assembly with a header
    // becomes a machine, with entries of its own. The level decides only whether the way goes on
    // below it.
    return {.stopsDescent = IsEngineLevel(level)};
}

void TVakStructurCreator::AddModuleEntries(TStructurCreatorNodeObject &item, const VersionedKey &module)
{
    // The order of the calls is the order of the entries below the machine: parts catalogue,
    // diagrams, documents.
    AddEntry(item, sePartsCatalogue, module);
    for (const VersionedKey &diagram : FindEDocuRoots(module))
        AddEntry(item, seCircuitDiagram, diagram);
    if (const auto chapter = FindDocuRoot(module))
        AddEntry(item, seDocumentation, *chapter);
}

std::optional<VersionedKey> TVakStructurCreator::FindDocuRoot(const VersionedKey &module)
{
    const auto chapter = FindStart(m_options.documents, module);
    // An entry must not lead nowhere, so the chapter has to exist. With SameNumber, machine 4711/A
    // gets one only if KAPITEL has a row with node 4711 and version A; with Root the row of node
    // "0" is needed.
    if (!chapter || !m_database.RecordExists(u"KAPITEL"_s, {u"K_KNOTEN"_s, u"K_KNVER"_s}, chapter->Values()))
        return std::nullopt;
    return chapter;
}

QList<VersionedKey> TVakStructurCreator::FindEDocuRoots(const VersionedKey &module)
{
    const auto diagram = FindStart(m_options.diagrams, module);
    // Searches by ES_KEY, the node that rows lie in, so a node without entries in it gives no
    // diagram. The version is tested before the query, because older databases do not support
    // diagrams.
    if (!diagram || !IsEDocuSupported(m_database.GetConfig()) ||
        !m_database.RecordExists(u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s}, diagram->Values()))
        return {};
    // At most one here; the list allows an override to give a machine several diagrams.
    return {*diagram};
}

void TVakStructurCreator::ApplyFieldMapping(TStructurCreatorNodeObject &item, const TVakRecord &row)
{
    for (const DbFieldMapping &mapping : m_fieldMappings)
        item.extraFields[mapping.DestDBField] = row.ValueOrEmpty(mapping.OrgDBField);
}

// The table

bool TVakStructurCreator::AssignKeys()
{
    Log(TranslateText(u"!!Knotennummern bestimmen"_s));
    const auto description = m_database.GetConfig().GetDataBaseDescription();
    const auto lengthOf = [&](const QString &name, int otherwise) {
        const TVakDataBaseField *field = description->FindField(StructureTable, name);
        // The sizes limit the keys that can be given out. 20 and 5 apply when the description does
        // not know the field.
        return field ? field->GetSize() : otherwise;
    };
    AssignNodeKeys(m_tree, lengthOf(u"S_KNOTEN"_s, 20));
    const auto *last = AssignRunningNumbers(m_tree, u"0"_s, lengthOf(u"S_LFDNR"_s, 5));
    // Null means that each entry got a number. Otherwise it is the entry at which the numbers ran
    // out, and the run ends before the table is touched.
    if (!last)
        return true;
    ReportMissingNumber(*last);
    return false;
}

void TVakStructurCreator::ReportMissingNumber(const TStructurCreatorNodeObject &last)
{
    const auto part = [](const QString &name, const QString &value) { return TranslateText(name) + u' ' + value; };
    const QString number = part(u"!!Laufende Nummer:"_s, last.number);
    AddWarnings({TranslateText(u"!!Keine neue laufende Nummer für Sturkturknoten gefunden!"_s)});
    m_report.Message(number);
    m_report.Message(part(u"!!Knotennummer:"_s, last.node) + ", "_L1 + number);
    m_report.Message(part(u"!!Verweisknoten:"_s, last.opens));
}

bool TVakStructurCreator::WriteStructure()
{
    if (!AssignKeys())
        return false;
    const BulkWriting quietRows(m_database);
    QuietConnection connection(m_database);
    const bool isWritten = ReplaceRows();
    // Runs after ReplaceRows has returned, when its transaction has already ended, whether the
    // rows were written or not.
    connection.Finish();
    return isWritten;
}

// All or nothing.
bool TVakStructurCreator::ReplaceRows()
{
    // Each return before Commit gives up the whole change, including the cleared table, which is
    // how the old structure survives a cancelled run.
    DbTransaction transaction(m_database);
    StructureWriter writer(m_database, m_fieldMappings);
    // Warnings of the writer go through AddWarnings so that they count in the closing message too.
    writer.OnWarnings = [this](const QStringList &warnings) { AddWarnings(warnings); };
    writer.WriteRootIcons();
    if (m_options.deleteOld) {
        Log(TranslateText(u"!!Tabellen löschen"_s));
        m_database.ClearTables({StructureTable});
    } else {
        // Has to happen before the first Write, which needs the old rows to tell what stays the
        // same.
        writer.ReadOldRows();
    }
    writer.WriteRootTexts();
    if (m_database.GetConfig().GetDataBaseVersion() >= 5.4)
        StoreAdditionalTexts();

    qint64 count = 0;
    // Counts the entries of all roots first, so that the progress has a fixed end.
    for (const auto &entry : m_tree)
        count += entry->CountAll();
    const QString step = TranslateText(u"!!Struktur wird in Datenbank eingelesen"_s);
    Log(step);
    m_report.Step(step, count);
    qint64 done = 0;
    WriteEntries(writer, m_tree, done);
    // Must precede both the deletion of old rows and the commit, so that no entry is still waiting
    // in the writer.
    writer.Flush();
    if (!m_options.deleteOld)
        DeleteOldElements(writer.GetOldRows());
    // WriteEntries and DeleteOldElements simply stop when cancelled. Without this test a
    // half-written structure would be committed.
    if (m_report.Cancelled())
        return false;
    // Still inside the transaction: if an override throws here, the new rows are not committed.
    StructureWritten();
    transaction.Commit();
    return true;
}

void TVakStructurCreator::WriteEntries(StructureWriter &writer, const TStructurCreatorNodeObject::List &entries,
                                       qint64 &done)
{
    for (const auto &entry : entries) {
        if (m_report.Cancelled())
            return;
        writer.Write(*entry);
        // The counter is shared by reference through the recursion, parent before children: a root
        // with two children reports 1, 2 and 3.
        m_report.Position(++done);
        WriteEntries(writer, entry->children, done);
    }
}

void TVakStructurCreator::DeleteOldElements(const QHash<QStringList, TVakRecord> &rows)
{
    const QString step = TranslateText(u"!!Alte Elemente löschen"_s);
    Log(step);
    m_report.Step(step, rows.size());
    const auto description = m_database.GetConfig().GetDataBaseDescription();
    int done = 0;
    // After a full run these are the old rows that the new tree no longer has. Deleting them
    // checks for cancelling before each row, and ReplaceRows then skips the commit.
    for (auto row = rows.begin(); row != rows.end() && !m_report.Cancelled(); ++row) {
        // The hash key holds the values of these three fields, so the order of the names here must
        // match the order in which the key was made.
        m_database.DeleteRecordTextsAndRow(StructureTable, *row, {u"S_KNOTEN"_s, u"S_VER"_s, u"S_LFDNR"_s}, row.key(),
                                           *description);
        m_report.Position(++done);
    }
    m_report.Message(WideFormatText(TranslateText(u"!!%d Datensätze wurden gelöscht"_s), {done}));
}
