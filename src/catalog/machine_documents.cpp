/*
 * Decides which documents of a machine are offered for the parts list shown. FindMachine goes
 * along the path from its end towards the top and keeps the assembly where it finds a chapter;
 * SetPlace compares the place with that machine, so it has to follow FindMachine. IsOffered then
 * matches a document's parts and assemblies against two sets, one for the selected row and one for
 * the whole list. ReadParts fills them when they are first needed, and SetPlace drops what no
 * longer fits.
 */
#include "catalog/machine_documents.h"

#include "catalog/document_links.h"

void MachineDocuments::Contents::Add(const TVakRecord &entry)
{
    // Empty keys stay out. Otherwise a rule that names only an assembly, and so has an empty part,
    // would match through any row without a part.
    if (const VersionedKey part = entry.GetKey(u"K_MATNR"_s, u"K_MVER"_s); !part.IsEmpty())
        parts.insert(part);
    if (const VersionedKey assembly = entry.GetKey(u"K_SACH"_s, u"K_SVER"_s); !assembly.IsEmpty())
        assemblies.insert(assembly);
}

bool MachineDocuments::FindMachine(TVakDbs &database, const TRelInfoData &place, const QString &listType,
                                   const QString &language)
{
    m_machine = {};
    int walked = 0;
    for (int i = place.path.Count() - 1; i >= 0; --i) {
        const VersionedKey &module = place.path.GetModuleId(i).module;
        if (module.IsRoot())
            continue;
        ++walked;
        if (!listType.isEmpty() && database.GetBaugruppenEbene(module) != listType)
            continue;
        TVakRecords chapter;
        database.ReadKapitelRowsOfNode(chapter, language, module);
        if (chapter.Count() == 0)
            continue;
        m_machine = module;
        // Steps of another type of list count, too, but the root does not. On the path root, A, B
        // with the chapter at A, B is the first step and A the second, so the flag is set.
        m_isDirectlyBelow = walked == 2;
        return true;
    }
    return false;
}

void MachineDocuments::SetPlace(const TRelInfoData &place)
{
    const int count = place.path.Count();
    m_isMachineList = m_machine.IsEmpty() || (count > 0 && place.path.GetModuleId(count - 1).module == m_machine) ||
                      (count > 1 && place.path.GetModuleId(count - 2).module == m_machine);
    // Without a row the list was opened anew: somebody may have changed it.
    if (place.runningNumber.isEmpty() || place.subAssembly != m_place.subAssembly || place.path != m_place.path)
        m_list.reset();
    m_selected.reset();
    m_place = place;
}

void MachineDocuments::ReadParts(TVakDbs &database)
{
    if (!m_selected) {
        // Emplaced before the query, so that a row that is not found leaves empty sets and is not
        // looked for again with each document.
        m_selected.emplace();
        TVakRecord row;
        if (database.GetRecord(row, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s},
                               m_place.assembly.Values() << m_place.runningNumber))
            m_selected->Add(row);
    }
    if (m_list)
        return;
    m_list.emplace();
    // The assemblies on the way count as content, so a document that names one of them is offered
    // in the lists below it as well.
    for (const TModuleId &step : m_place.path)
        m_list->assemblies.insert(step.module);
    QString level;
    TVakRecords entries;
    database.ReadStuecklisteRecords(level, entries, true, false, m_place.subAssembly);
    for (const TVakRecord &entry : entries)
        m_list->Add(entry);
}

bool MachineDocuments::IsOffered(TVakDbs &database, const QString &visibleFormat, const QString &documentType)
{
    if (visibleFormat.isEmpty())
        return m_isMachineList;
    ReadParts(database);
    // Technical service information is about parts there: nearly all of it would name an assembly of the machine.
    const bool partsOnly = documentType == "TSI"_L1 && m_isDirectlyBelow;
    const T2DStringArray rules = ParseDocumentList(visibleFormat);
    for (int i = 0; i < rules.RowCount(); ++i) {
        const QStringList rule = rules.GetRow(i);
        const VersionedKey part{rule[0], rule[1]};
        const VersionedKey assembly{rule[2], rule[3]};
        if (m_list->parts.contains(part) || m_selected->parts.contains(part))
            return true;
        if (!partsOnly && (m_list->assemblies.contains(assembly) || m_selected->assemblies.contains(assembly)))
            return true;
    }
    return false;
}
