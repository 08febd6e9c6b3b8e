#include "host/authoring/assembly_edit.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "catalog/references.h"
#include "catalog/viewer_start.h"
#include "db/drawing_variants.h"
#include "db/edit_fields.h"
#include "drawings/drawing_import.h"

namespace
{
// That most assemblies have, for the first one that of the catalogue's settings. Those without one are missing in
// printed catalogues.
QString FindUsualType(TVakDbs &database)
{
    const OpenQuery query(database, database.CreateAbfrageSqlString(
                                        u"select K_EBENE from KATALOG where K_VARI = K_SACH and K_EBENE is not null "
                                        "group by K_EBENE order by count(*) desc"_s,
                                        {}, {}));
    QString type;
    for (; type.isEmpty() && !database.IsEof(query); database.NextRecord(query))
        type = database.GetFieldValueByIndex(query, 0);
    const auto types = database.GetConfig().GetStuecklistenDescription();
    return type.isEmpty() && types->Count() > 0 ? types->GetDefaultEbene()->levelKey : type;
}

void TakeChangedValues(const TMaterial &from, TMaterial &to)
{
    for (const QString &field : from.GetRecord().Names()) {
        const TVakMultiSprache *texts = from.GetMultiSprache(PartTable, field);
        for (const QString &language : texts ? texts->GetLanguages() : QStringList{QString()}) {
            if (from.IsFieldModified(PartTable, field, language))
                to.SetTextValue(language, PartTable, field, from.GetValue(PartTable, field, language));
        }
    }
}

PoolDrawing ReadStoredFile(TVakDbs &database, const TPoolZeichnung &drawing)
{
    const TVakRecord &file = drawing.GetOriginalRecord();
    return ReadPoolDrawing(database, file.GetKey(u"P_IMAGES"_s, u"P_VER"_s),
                           {.usage = file.ValueOrEmpty(u"P_USAGE"_s),
                            .language = file.ValueOrEmpty(u"P_SPRACH"_s),
                            .imageType = file.ValueOrEmpty(u"P_IMGTYPE"_s)});
}

// Where only hotspots were changed here, those of others stay. The drawing itself must be as it was shown.
void TakeOthersHotspots(TVakDbs &database, EditedDrawing &drawing)
{
    TPoolEntry &entry = drawing.entry;
    const bool isRenamed = entry.IsModified();
    if (isRenamed)
        entry.RequireUnchanged(database);
    else
        entry.TakeOthersChanges(database);
    for (size_t i = 0; i < entry.GetDrawings().size(); ++i) {
        TPoolZeichnung &file = entry.GetDrawings()[i];
        const auto shown = drawing.contents.find(i);
        if (isRenamed || file.TVakDatenSatz::IsModified() || drawing.newFiles.contains(i) ||
            (file.IsModified() && shown != drawing.contents.end() &&
             shown->second.file != ReadStoredFile(database, file).file))
            file.RequireUnchanged(database);
        else if (file.IsModified())
            file.TakeOthersChanges(database);
    }
}
} // namespace

AssemblyEdit::AssemblyEdit(TVakDbs &database, const VersionedKey &assembly) : m_database(database)
{
    if (assembly.IsEmpty()) {
        m_node.InitNew(database);
        m_node.GetHeader().GetRecord().SetValue(u"K_EBENE"_s, FindUsualType(database));
        m_node.GetHeader().TakeOverAsOriginal();
    } else if (!m_node.Load(database, assembly))
        throw CVException(TranslateText(u"!!Die Baugruppe \"%1\" gibt es nicht."_s).arg(assembly.number));
    // The rest follows a new key when it is saved, not with every letter.
    m_node.GetHeader().OnKeyChanged = {};
}

void AssemblyEdit::TakePart()
{
    TKnotenDaten &header = m_node.GetHeader();
    const QString number = header.GetMaterialKey().number;
    if (IsNew() && (number.trimmed().isEmpty() || number == m_followedNumber)) {
        m_followedNumber = header.GetKey().number;
        header.GetRecord().SetValue(u"K_MATNR"_s, m_followedNumber);
    }
    const VersionedKey key = header.GetMaterialKey();
    TMaterial &part = header.GetMaterial();
    const bool isStored = !part.GetSavedKey().IsEmpty();
    if (isStored && part.GetKey() == key)
        return;
    if (!isStored)
        m_newPart = part;
    else if (IsNew())
        TakeChangedValues(part, m_newPart);
    if (part.LoadByKey(m_database, key.Values()))
        return;
    if (m_newPart.IsFilled())
        part = m_newPart;
    part.SetMaterialNumber(key.number);
    part.SetMaterialVersion(key.version);
}

// Drawings

EditedDrawing &AssemblyEdit::GetDrawing(TKnotenZeichnung &sheet)
{
    const VersionedKey key = sheet.GetImage();
    const auto [place, isFirst] = m_drawings.try_emplace(key);
    EditedDrawing &drawing = place->second;
    if (!isFirst)
        return drawing;
    drawing.isNew = !drawing.entry.LoadByKey(m_database, key.Values());
    if (drawing.isNew)
        drawing.entry.GetRecord().SetKey(u"PE_IMAGES"_s, u"PE_VER"_s, key);
    const ImageVariant variant = FindImageVariant(m_database, key, {}, m_database.GetConfig().GetDataBaseLanguage());
    std::vector<TPoolZeichnung> &files = drawing.entry.GetDrawings();
    const auto shown = std::ranges::find_if(files, [&](const TPoolZeichnung &file) {
        return file.GetKey() == DrawingFileKey{key, variant.language, variant.usage};
    });
    drawing.file = shown == files.end() ? 0 : size_t(shown - files.begin());
    return drawing;
}

const PoolDrawing &AssemblyEdit::GetContent(EditedDrawing &drawing)
{
    const bool isFirst = !drawing.contents.contains(drawing.file);
    PoolDrawing &content = drawing.contents[drawing.file];
    if (isFirst && drawing.HasFile())
        content = ReadStoredFile(m_database, drawing.GetFile());
    return content;
}

VersionedKey AssemblyEdit::FindFreeDrawing(const QString &fileName)
{
    const int length =
        m_database.GetConfig().GetDataBaseDescription()->FindField(u"POOLENTRY"_s, u"PE_IMAGES"_s)->GetSize();
    const QString name = QFileInfo(PathMap::ToNative(fileName)).completeBaseName().left(length);
    VersionedKey key{name};
    for (int i = 1; m_drawings.contains(key) ||
                    m_database.RecordExists(u"POOLENTRY"_s, {u"PE_IMAGES"_s, u"PE_VER"_s}, key.Values());
         ++i)
        key.number = FitSuffixIntoLength(name, u'(' + QString::number(i) + u')', length);
    return key;
}

void AssemblyEdit::ImportSheet(const QString &fileName)
{
    const VersionedKey key = FindFreeDrawing(fileName);
    EditedDrawing drawing;
    drawing.isNew = true;
    drawing.entry.InitEmpty(m_database);
    drawing.entry.GetRecord().SetKey(u"PE_IMAGES"_s, u"PE_VER"_s, key);
    ReplaceFile(drawing, fileName);
    m_drawings[key] = std::move(drawing);
    m_node.GetSheets().AddSheet().SetImage(key);
}

void AssemblyEdit::ReplaceFile(EditedDrawing &drawing, const QString &fileName)
{
    const QString prepared = PrepareDrawingFile(fileName, m_database.GetConfig(), nullptr, {.keepExtension = true});
    const auto cleanUp = qScopeGuard([&] {
        if (prepared != fileName)
            UniDeleteFile(prepared);
    });
    const QString extension = GetFileExtWithoutDot(prepared, {});
    PoolDrawing content{.type = IsGearFileExt(extension) ? extension : QString()};
    ReadFileToString(prepared, content.file);
    if (!drawing.HasFile())
        drawing.entry.GetDrawings().emplace_back().InitEmpty(m_database);
    drawing.GetFile().GetHotSpots().BuildFromDrawing(fileName);
    drawing.newFiles[drawing.file] = fileName;
    drawing.contents[drawing.file] = content;
}

void AssemblyEdit::AddFile(EditedDrawing &drawing, const QString &language, const QString &fileName)
{
    EditedDrawing changed = drawing;
    changed.file = changed.entry.GetDrawings().size();
    ReplaceFile(changed, fileName);
    changed.GetFile().SetFieldValue(u"POOL"_s, u"P_SPRACH"_s, language);
    drawing = std::move(changed);
}

void AssemblyEdit::ExchangeSheets(int index, int other)
{
    TKnotenZeichnungen &sheets = m_node.GetSheets();
    sheets.Exchange(index, other);
    const QString field = m_node.GetSheetField();
    const auto numberOf = [&](int sheet) { return sheets.GetDrawing(sheet).GetRecord().Value(u"I_BLATT"_s); };
    for (int i = 0; !field.isEmpty() && i < m_node.GetPartsList().Count(); ++i) {
        TVakRecord &entry = m_node.GetPartsList().GetEntry(i).GetRecord();
        const QString sheet = entry.ValueOrEmpty(field);
        if (sheet == numberOf(index))
            entry.SetValue(field, numberOf(other));
        else if (sheet == numberOf(other))
            entry.SetValue(field, numberOf(index));
    }
}

// Saving

bool AssemblyEdit::IsModified(EditedDrawing &drawing)
{
    if (drawing.isNew) // without a file a sheet names a drawing that there is not
        return !drawing.newFiles.empty();
    return !drawing.newFiles.empty() || drawing.entry.IsModified() ||
           std::ranges::any_of(drawing.entry.GetDrawings(), &TPoolZeichnung::IsModified);
}

bool AssemblyEdit::IsModified()
{
    return m_node.IsModified() ||
           std::ranges::any_of(m_drawings, [](auto &drawing) { return IsModified(drawing.second); });
}

void AssemblyEdit::SaveDrawing(TVakDbs &database, EditedDrawing &drawing, QStringList &messages)
{
    TPoolEntry &entry = drawing.entry;
    if (entry.GetKey().number.trimmed().isEmpty())
        throw CVException(TranslateText(u"!!Es fehlt die Nummer der Zeichnung."_s));
    if (drawing.isNew) {
        if (database.RecordExists(u"POOL"_s, {u"P_IMAGES"_s, u"P_VER"_s}, entry.GetKey().Values()))
            throw CVException(
                TranslateText(u"!!Die Zeichnung \"%1\" gibt es schon im Pool."_s).arg(entry.GetKey().number));
        entry.Insert(database, &messages);
    } else {
        TakeOthersHotspots(database, drawing);
        entry.Update(database, &messages);
    }
    for (const auto &[index, fileName] : drawing.newFiles) {
        TPoolZeichnung &file = entry.GetDrawings().at(index);
        const THotSpotListe hotspots = file.GetHotSpots(); // the user may have changed those of the file
        if (!file.ImportFile(database, fileName, messages))
            throw CVException(messages.join(u"\r\n"_s));
        file.GetHotSpots() = hotspots;
        file.GetHotSpots().Save(&messages);
    }
}

bool AssemblyEdit::CanRenamePart()
{
    const TKnotenDaten &header = m_node.GetHeader();
    const VersionedKey assembly = header.GetKey();
    return !IsNew() && !IsRoot() && assembly != header.GetSavedKey() &&
           header.GetMaterialKey() == header.GetSavedKey() &&
           !m_database.RecordExists(PartTable, {PartNumber, u"M_VER"_s}, assembly.Values());
}

bool AssemblyEdit::CanRenameDocuments()
{
    const VersionedKey former = m_node.GetHeader().GetSavedKey();
    return !IsNew() && !IsRoot() && m_node.GetKey() != former &&
           (CanMoveMachineDocument(m_database, MachineDocument::Chapter, former, m_node.GetKey()) ||
            CanMoveMachineDocument(m_database, MachineDocument::Schematics, former, m_node.GetKey()));
}

void AssemblyEdit::Save(QStringList &messages, const SaveOptions &options)
{
    m_refusedEntry = -1;
    TKatalogKnoten node = m_node;
    auto drawings = m_drawings;
    if (node.GetKey().number.trimmed().isEmpty())
        throw CVException(TranslateText(u"!!Es fehlt die Nummer."_s));
    if (node.GetKey() != node.GetHeader().GetSavedKey())
        node.Rename(node.GetKey());
    for (int i = 0; i < node.GetSheets().Count(); ++i) {
        TKnotenZeichnung &sheet = node.GetSheets().GetDrawing(i);
        const auto drawing = drawings.find(sheet.GetImage());
        if (drawing != drawings.end() && drawing->second.isNew)
            sheet.SetImage(drawing->second.entry.GetKey());
    }
    DbTransaction transaction(m_database);
    node.Hold();
    if (IsNew() && m_database.BaugruppeExists(node.GetKey()))
        throw CVException(TranslateText(u"!!Schlüssel ist in Datenbank bereits vorhanden"_s));
    if (IsNew()) // documents of a deleted one
        m_database.DeleteRecordsWithTexts(u"DOKULINK"_s, {u"D_KVARI"_s, u"D_KVER"_s}, node.GetKey().Values());
    const VersionedKey loadedPart = node.GetHeader().GetOriginalRecord().GetKey(u"K_MATNR"_s, u"K_MVER"_s);
    if (!IsNew() && !IsRoot() && node.GetHeader().GetMaterialKey() != loadedPart &&
        !node.GetHeader().GetMaterial().ExistsInDatabase(m_database))
        throw CVException(
            TranslateText(u"!!Das Material \"%1\" gibt es nicht."_s).arg(node.GetHeader().GetMaterialKey().number));
    node.CheckEntries(m_refusedEntry);
    node.Save(&messages, options.othersChanges);
    if (options.renamePart) {
        TMaterial part;
        part.LoadByKey(m_database, node.GetHeader().GetMaterialKey().Values());
        part.SetMaterialNumber(node.GetKey().number);
        part.SetMaterialVersion(node.GetKey().version);
        part.Update(m_database, &messages);
    }
    const VersionedKey former = m_node.GetHeader().GetSavedKey();
    const bool movesChapter =
        options.renameDocuments && MoveMachineDocument(m_database, MachineDocument::Chapter, former, node.GetKey());
    const bool movesSchematics =
        options.renameDocuments && MoveMachineDocument(m_database, MachineDocument::Schematics, former, node.GetKey());
    // The sheets are there when a drawing gets another number: they follow it.
    for (auto &[key, drawing] : drawings) {
        if (IsModified(drawing))
            SaveDrawing(m_database, drawing, messages);
    }
    transaction.Commit();
    if (movesChapter)
        RenameDokuStart(m_database.GetConfig(), former, node.GetKey());
    if (movesSchematics)
        RenameEDocuStart(m_database.GetConfig(), former, node.GetKey());
}
