/*
 * Prints the parts list of one assembly for the viewer, with a layout that holds a section for
 * each type of parts list. The data object loads the assembly, its header and the headers along
 * its path, then cuts entries and drawings down to what was asked for. The type in the header
 * selects the section, which gives the sort order and prints its content once per sheet. So the
 * header has to be loaded before sections or sorting are asked for.
 */
#include "catalogprint/viewer_parts_list.h"

#include "catalogprint/page_markers.h"
#include "catalogprint/parts_list_sections.h"

#include "base/translation.h"
#include "db/catalogue_db.h"
#include "print/print_forms.h"

TPrintDataObjectStkListeViewerSection *TPrintConfigStkListe::FindViewerSection(const QString &type) const
{
    return FindSectionOfType<TPrintDataObjectStkListeViewerSection>(*this, type);
}

bool TPrintConfigStkListe::AcceptsChildClass(const QString &registeredName) const
{
    return registeredName == "TPrintSection"_L1 ||
           IsRegisteredPrintClassOf<TPrintDataObjectStkListeViewerSection>(registeredName);
}

QString TPrintConfigStkListe::EditDatabaseField(const QStringList &tables, const QString &current, quint16, int level)
{
    // The field types of the caller are ignored here in favour of one fixed choice.
    const quint16 allTypes = TPrintConfigBaseObject::GetTextDataCode({});
    return PrintForms::Call(&PrintForms::chooseField, *this, tables, current, allTypes, level);
}

void TPrintConfigStkListe::GetPageMarkerNames(QStringList &names) const
{
    names = GetPartsListMarkerNames();
}

QString TPrintConfigStkListe::GetPageMarkerCaption(const QString &name) const
{
    return GetPartsListMarkerCaption(name);
}

void TPrintDataObjectStkListeViewerSection::CreateProperties()
{
    TPrintSection::CreateProperties();
    DisableProperties({Name, MainIndexData});
    EbenenTyp = &AddProperty<TPrintPropertyString>(u"EbenenTyp"_s, u"!!Stücklistentyp"_s);
    StuecklistenSort =
        &AddProperty<TPrintPropertySort>(u"StuecklistenSort"_s, u"!!Sortierung der Stücklisteneinträge"_s);
    StuecklistenSort->Tables = {u"KATALOG"_s, u"MAT"_s, u"PREISE"_s};
}

QString TPrintDataObjectStkListeViewerSection::GetTypeCaption() const
{
    return TranslateText(u"!!Stücklistentyp"_s) + u' ' + EbenenTyp->Value;
}

bool TPrintDataObjectStkListeViewerSection::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return dynamic_cast<const TPrintConfigStkListe *>(&target);
}

const TPrintPropertySort &TPrintDataObjectStkListeViewerSection::GetEntrySort(const QString &type)
{
    // Fields set in the section take precedence over the sort field of the type.
    if (StuecklistenSort->Fields.GetFieldCount() > 0)
        return *StuecklistenSort;
    // The member is rebuilt at each such call, so a returned reference shows the type asked for
    // last. An unknown type, or one without a sort field, leaves it without fields.
    StuecklistenSortIntern.ClearFields();
    const auto levels = GetConfig().GetStuecklistenDescription();
    if (const TEbenenDaten *level = levels->GetEbene(type); level && !level->SortFeld.isEmpty()) {
        TPrintPropertyTextDataField field;
        field.Value = level->SortFeld;
        StuecklistenSortIntern.Fields.AddField(field);
    }
    return StuecklistenSortIntern;
}

bool TPrintDataObjectStkListeViewerSection::PrintObject()
{
    const auto &data = static_cast<TPrintDataObjectStkListe &>(*GetDataObject());
    const auto *layout = FindParentOfClass<TPrintConfigStkListe>();
    // If two sections have the same type, only the one that FindViewerSection returns prints. The
    // layout is not tested for null because CanAddTo accepts no other parent.
    return layout->FindViewerSection(data.GetPartsListType()) == this && TPrintSection::PrintObject();
}

bool TPrintDataObjectStkListeViewerSection::PrintChildren()
{
    auto &data = static_cast<TPrintDataObjectStkListe &>(*GetDataObject());
    // Sheets are matched while the drawings are still there; only afterwards may they be removed
    // for this section.
    MatchSheets(data);
    if (!data.SectionDrawings)
        data.RemoveImages();
    for (data.ResetSheet(); !data.AllSheetsDone(); data.NextSheet()) {
        // A failure ends the printing at once, without the remaining sheets.
        if (!TPrintSection::PrintChildren())
            return false;
    }
    return true;
}

void TPrintDataObjectStkListeViewerSection::MatchSheets(TPrintDataObjectStkListe &data) const
{
    const auto levels = GetConfig().GetStuecklistenDescription();
    const TEbenenDaten *level = levels->GetEbene(data.GetPartsListType());
    if (!level || !(data.MatchByKey || data.MatchBySheetField))
        return;
    // A sheet field of the type wins even if only MatchByKey is set; the key field is used when
    // there is none. Entries without a sheet are dropped only with MatchByKey, whichever field was
    // used.
    const bool bySheetField = !level->BlattIndexFeld.isEmpty();
    const QString byKey = data.MatchByKey ? level->KeyFeld : QString();
    data.PrepareSheetIndex(1, bySheetField ? level->BlattIndexFeld : byKey, bySheetField);
    if (data.MatchByKey)
        data.DropEntriesWithoutSheet();
}

bool IsInViewerSection(const TPrintConfigBaseObject &target)
{
    using Section = TPrintDataObjectStkListeViewerSection;
    // The object may be the section itself or lie at any depth below it.
    return dynamic_cast<const Section *>(&target) || target.FindParentOfClass<Section>();
}

// The data

QString TPrintDataObjectStkListe::GetPartsListType() const
{
    return m_header ? m_header->ValueOrEmpty(u"K_EBENE"_s) : QString();
}

void TPrintDataObjectStkListe::PrepareData()
{
    BuildPathRecords();
    // Everything is loaded first and then reduced. SingleSheet is tested before WithDrawings, so
    // the one drawing stays even when drawings are switched off.
    LoadModule(Module, PropertyLanguage);
    if (!WithEntries)
        SetEntries({});
    if (SingleSheet)
        KeepOnlyImage(SingleSheetIndex);
    else if (!WithDrawings)
        RemoveImages();
}

void TPrintDataObjectStkListe::LoadModule(const VersionedKey &assembly, const QString &language)
{
    TVakRecord header;
    // Reset first, so that a failed read leaves no header of the previous assembly. It is set
    // before the base class loads, so the methods that depend on the type already answer for the
    // new one.
    m_header.reset();
    if (GetDbs().ReadBaugruppenKopf(header, assembly))
        m_header = header;
    TPrintDataObjectBaseStkListen::LoadModule(assembly, language);
}

void TPrintDataObjectStkListe::BuildPathRecords()
{
    m_pathRecords.clear();
    m_reference.reset();
    for (const TModuleId &step : Path) {
        TVakRecord header;
        // Inserting at the front reverses the path: A, B, C becomes C, B, A, with the assembly at
        // 0 and the one above it at 1. Steps whose header cannot be read are left out.
        if (GetDbs().ReadBaugruppenKopf(header, step.module))
            m_pathRecords.insert(m_pathRecords.begin(), header);
    }
    // An assembly at the top is not an entry of another one, so it has no reference.
    if (m_pathRecords.size() < 2)
        return;
    const auto keyOf = [this](size_t level) { return m_pathRecords[level].GetKey(u"K_VARI"_s, u"K_VER"_s).Values(); };
    TVakRecord reference;
    // The key of the assembly above fills K_VARI and K_VER, that of the assembly itself K_SACH and
    // K_SVER; the order of the sum must match the column names.
    if (GetDbs().GetRecord(reference, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s},
                           keyOf(1) + keyOf(0)))
        m_reference = reference;
}

const TPrintPropertySort &TPrintDataObjectStkListe::GetEntrySortProperty() const
{
    static const TPrintPropertySort unsorted;
    // With another kind of layout, or without a section for the type, the entries stay unsorted.
    const auto *layout = dynamic_cast<const TPrintConfigStkListe *>(PrintConfig);
    auto *section = layout ? layout->FindViewerSection(GetPartsListType()) : nullptr;
    return section ? section->GetEntrySort(GetPartsListType()) : unsorted;
}

PrintLevels TPrintDataObjectStkListe::GetHigherLevelRecords() const
{
    PrintLevels levels;
    // The levels only point to the stored records and become invalid when BuildPathRecords runs
    // again. Each header stands in as its own reference at first.
    for (const TVakRecord &header : m_pathRecords)
        levels.push_back({&header, &header});
    // A reference exists only with at least two path records, so there is a first level to put it
    // in.
    if (m_reference)
        levels.front().reference = &*m_reference;
    return levels;
}

const TVakRecord *TPrintDataObjectStkListe::GetRootRecord() const
{
    // The path is stored in reverse, so the top of the catalogue is at the end.
    return m_pathRecords.empty() ? nullptr : &m_pathRecords.back();
}
