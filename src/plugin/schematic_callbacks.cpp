#include "plugin/plugin.h"

#include "catalog/forms/schematic_jump.h"
#include "catalog/module_hierarchy.h"
#include "db/api_records.h"
#include "db/module_heading.h"
#include "db/plugin_filter.h"
#include "imaging/named_pictures.h"
#include "serialstart/fallback_language.h"

#include <QBuffer>

// What the library adds to circuit diagrams: the document of a diagram, the assemblies whose drawings show an item, and
// the way from references in these drawings back to the diagrams.

namespace
{
const QString schematicsType = u"SCHEMATICS"_s;

bool IsSchematicsType(HostText type)
{
    return ToQString(type) == schematicsType;
}

// The last question about a document, with its answer; the host asks at every selection.
struct {
    QStringList question;
    bool answer = false;
} lastDocument;

// Shows the document of a diagram, or only asks whether there is one: in the user's language or the fallback language.
bool CheckSchematicDocument(bool onlyAsk, HostText hostRecord)
{
    TVakRecord record;
    ApiTextToRecord(hostRecord, record);
    const VersionedKey document = record.GetKey(u"EH_SCHEMAENTRY"_s, u"EH_SCHEMAENTRYVER"_s);
    TVakConfig &config = GetPlugin().config;
    const QStringList languages = {config.GetViewerLanguage(), GetBrannokFallbackLanguage(config)};
    const QStringList question = document.Values() + languages;
    if (onlyAsk && question == lastDocument.question)
        return lastDocument.answer;
    const auto isThere = [&](const QString &language) {
        return SendHostCommand({u"D2"_s, document.number, document.version, {}, language},
                               onlyAsk ? HostCommandEvent::Query : HostCommandEvent::Execute);
    };
    const bool answer = !document.IsEmpty() && std::any_of(languages.begin(), languages.end(), isThere);
    lastDocument = {question, answer};
    return answer;
}

const QByteArray &GetLinkIcon()
{
    static const QByteArray icon = [] {
        QBuffer stream;
        stream.open(QIODevice::WriteOnly);
        GetNamedPicture(u"ImgLink"_s).Pixmap(1).save(&stream, "PNG"); // in the colours of the desktop
        return stream.data();
    }();
    return icon;
}

void OfferSchematicDocuments(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(record, IsSchematicsInfoType, [](HostText type) { return qint32(IsSchematicsType(type)); });
    OfferToHost(record, GetSchematicsInfoTypeCaption,
                [](HostText type, qint32 index, char16_t *caption, qintptr, const void **icon, qint32 *iconSize) {
                    if (!IsSchematicsType(type) || index < 0 || index > 1)
                        return false;
                    if (index == 0) {
                        CopyTextToWideBuffer(u"!!PDF zu Schaltplan"_s, caption, HostShortTextCapacity);
                        *icon = GetLinkIcon().constData();
                        *iconSize = qint32(GetLinkIcon().size());
                    }
                    return true;
                });
    OfferToHost(
        record, HasSchematicsInfo,
        [](HostText type, qint32 mode, HostText hostRecord, HostBool *hasInfo, HostBool *flag2, HostBool *flag3) {
            if (!IsSchematicsType(type))
                return false;
            if (mode == 0) {
                *hasInfo = ToHostBool(CheckSchematicDocument(true, hostRecord));
                *flag2 = ToHostBool(true);
                *flag3 = ToHostBool(false);
            }
            return true;
        });
    OfferToHost(record, ShowSchematicsInfo, [](HostText type, qint32 mode, HostText hostRecord) {
        return IsSchematicsType(type) && (mode != 0 || CheckSchematicDocument(false, hostRecord));
    });
    OfferToHost(record, ReleaseStream, [](const void *memory) { ReleaseHostStream(memory); });
}

// An assembly and its drawing that shows an item of a circuit diagram.
struct MechanicalLink {
    VersionedKey assembly;
    VersionedKey drawing;
};
QList<MechanicalLink> mechanicalLinks; // of the last item

// The designation of the item in the diagram; empty when there is none.
QString GetSchematicItemText(const VersionedKey &schema, const QString &itemId, const QString &mainSheet)
{
    TVakDbs &database = GetPlugin().database;
    TVakRecord item, text;
    if (!HasSchematicTexts(database.GetConfig()) ||
        !database.GetRecord(item, u"EITEMS"_s, {u"EI_SCHEMA"_s, u"EI_SCHEMAVER"_s, u"EI_ITEMID"_s, u"EI_MAINSHEET"_s},
                            schema.Values() << itemId << mainSheet) ||
        !database.GetRecord(text, u"ETRANS"_s, {u"ET_SCHEMA"_s, u"ET_SCHEMAVER"_s, u"ET_TEXTID"_s},
                            schema.Values() << item.Value(u"EI_NAME"_s)))
        return {};
    return text.Value(u"ET_TEXT"_s);
}

// Each assembly once.
QList<MechanicalLink> CollectDrawingsForText(const QString &text)
{
    TVakDbs &database = GetPlugin().database;
    TVakRecords hotspots;
    const auto read = [&](const QString &designation) {
        return database.GetRecords(hotspots, u"LINKS"_s, {u"L_TEXT"_s, u"L_ART"_s}, {designation, u"G"_s}) > 0;
    };
    // What follows a blank is an addition, unless hardly anything stands before it.
    if (!read(text) && text.indexOf(u' ') >= 2)
        read(text.section(u' ', 0, 0));
    QList<MechanicalLink> links;
    for (const TVakRecord &hotspot : hotspots) {
        const VersionedKey drawing = hotspot.GetKey(u"L_IMAGES"_s, u"L_VER"_s);
        TVakRecords sheets;
        database.GetRecords(sheets, u"IMAGES"_s, {u"I_IMAGES"_s, u"I_PVER"_s}, drawing.Values());
        for (const TVakRecord &sheet : sheets) {
            const VersionedKey assembly = sheet.GetKey(u"I_TIFFNAME"_s, u"I_VER"_s);
            if (std::none_of(links.begin(), links.end(),
                             [&](const MechanicalLink &link) { return link.assembly == assembly; }))
                links << MechanicalLink{assembly, drawing};
        }
    }
    return links;
}

// Those of the item's drawings that the host can show, in an assembly that is linked with the diagram or below it.
void FindMechanicalLinks(const VersionedKey &schema, const QString &itemId, const QString &mainSheet)
{
    TVakDbs &database = GetPlugin().database;
    const QString text = GetSchematicItemText(schema, itemId, mainSheet);
    const QList<MechanicalLink> drawings = text.isEmpty() ? QList<MechanicalLink>() : CollectDrawingsForText(text);
    TVakRecords linked;
    if (drawings.isEmpty() ||
        database.GetRecords(linked, u"EMECHLINK"_s, {u"EM_SCHEMA"_s, u"EM_SCHEMAVER"_s}, schema.Values()) == 0)
        return;
    QList<QSet<VersionedKey>> above;
    for (const MechanicalLink &drawing : drawings)
        above << GetAssembliesAbove(database, drawing.assembly);
    for (const TVakRecord &link : linked) {
        const VersionedKey start = link.GetKey(u"EM_KVARI"_s, u"EM_KVER"_s);
        for (qsizetype i = 0; i < drawings.size() && !start.number.isEmpty(); ++i) {
            const VersionedKey &assembly = drawings[i].assembly;
            if (above[i].contains(start) &&
                SendHostCommand({u"MI"_s, assembly.number, assembly.version, {}, {}}, HostCommandEvent::Query))
                mechanicalLinks << drawings[i];
        }
    }
}

TVakRecord MakePartsListRow(const MechanicalLink &link)
{
    Plugin &plugin = GetPlugin();
    const VersionedKey &assembly = link.assembly;
    const QString heading =
        GetModuleHeadingLine(plugin.database, plugin.values, GetFilterWrapper(), {}, assembly,
                             plugin.config.GetDataBaseLanguage(), plugin.config.GetViewerLanguage(), true);
    return {
        {u"PLUG-IN"_s, u"1"_s},
        {u"TEILENUMMER"_s, assembly.number + (assembly.version.isEmpty() ? QString() : u" / "_s + assembly.version)},
        {u"BEZEICHNUNG"_s, heading},
        {u"MENGE"_s, {}},
        {u"K_VARI"_s, assembly.number},
        {u"K_VER"_s, assembly.version},
        {u"L_IMAGES"_s, link.drawing.number},
        {u"L_VER"_s, link.drawing.version}};
}

void OfferMechanicalLinks(THostCallbackRecord &record)
{
    using namespace HostCallback;
    const auto find = [](HostText kind, HostText itemId, qintptr, qintptr, qintptr, qintptr, qintptr, qintptr, qintptr,
                         HostText schema, HostText schemaVersion, HostText mainSheet) {
        mechanicalLinks.clear();
        if (ToQString(kind) != "E"_L1 || ToQString(schema).isEmpty())
            return false;
        ::FindMechanicalLinks({ToQString(schema), ToQString(schemaVersion)}, ToQString(itemId), ToQString(mainSheet));
        return true;
    };
    OfferToHost(record, HostCallback::FindMechanicalLinks, find);
    OfferToHost(record, FindMechanicalLinks2, find);
    OfferToHost(record, AddMechanicalLinkRows, [](const char16_t *const *hostRows) {
        TVakRecords rows;
        if (hostRows)
            ApiTextsToRecords(hostRows, rows);
        for (const MechanicalLink &link : std::as_const(mechanicalLinks))
            rows.Add(MakePartsListRow(link));
        return RecordsToApiArray(rows);
    });
}

void OfferReferences(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(record, HostCallback::CheckDestinationModule,
                [](HostText, HostText, HostText assembly, HostText version, HostText, HostText reference, HostText,
                   char16_t *linkText, HostText pathText) {
                    TNavigationPath path;
                    StrToNavigationPath(ToQString(pathText), path);
                    const bool found = ::CheckDestinationModule(
                        GetPlugin().database, {ToQString(assembly), ToQString(version)}, path, ToQString(reference));
                    if (found && linkText)
                        CopyTextToWideBuffer(u"Augenverweis"_s, linkText, HostShortTextCapacity);
                    return found;
                });
    OfferToHost(record, HostCallback::SelectDestinationModule,
                [](HostText, HostText, HostText assembly, HostText version, HostText, HostText reference, HostText,
                   char16_t *number, char16_t *numberVersion, char16_t *extra, HostText pathText) {
                    TNavigationPath path;
                    StrToNavigationPath(ToQString(pathText), path);
                    VersionedKey destination;
                    const bool found =
                        ::SelectDestinationModule(GetPlugin().mainWindow, {ToQString(assembly), ToQString(version)},
                                                  path, ToQString(reference), destination);
                    CopyTextToWideBuffer(destination.number, number, HostTextCapacity);
                    CopyTextToWideBuffer(destination.version, numberVersion, HostTextCapacity);
                    CopyTextToWideBuffer({}, extra, HostTextCapacity);
                    return found;
                });
}
} // namespace

void ClearSchematicDocumentCache()
{
    lastDocument = {};
}

void OfferSchematics(THostCallbackRecord &record)
{
    OfferReferences(record);
    OfferSchematicDocuments(record);
    OfferMechanicalLinks(record);
}
