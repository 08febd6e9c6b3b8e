/*
 * Edits an assembly with its part, parts list, sheets and drawings in memory, and writes it back
 * in one transaction. Drawings are loaded when a sheet is first asked for its drawing and are then
 * kept by the key in the sheet; their pictures are read later still, one file at a time. Save
 * works on copies of the node and the drawings: it first brings in what others have renamed or
 * changed since loading, then writes the node, its part and documents, and last the drawings. The
 * free functions above the class choose the type of a new assembly, carry hotspots over to another
 * picture and merge the files of a drawing.
 */
#include "host/authoring/assembly_edit.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "catalog/references.h"
#include "catalog/viewer_start.h"
#include "db/drawing_variants.h"
#include "db/edit_fields.h"
#include "db/renames.h"
#include "drawings/drawing_import.h"
#include "drawings/gear3d.h"
#include "drawings/gear_factory.h"

namespace
{
// That of the catalogue's settings, until some assemblies have another one and more than have that: the first ones may
// be machines.
QString FindUsualType(TVakDbs &database)
{
    constexpr int someAssemblies = 5;
    const auto types = database.GetConfig().GetStuecklistenDescription();
    const QString preset = types->Count() > 0 ? types->GetDefaultEbene()->levelKey : QString();
    const OpenQuery query(database, database.CreateAbfrageSqlString(
                                        u"select K_EBENE, count(*) from KATALOG where K_VARI = K_SACH and K_EBENE is "
                                        "not null group by K_EBENE order by count(*) desc"_s,
                                        {}, {}));
    // The rows come with the largest count first, so the first type that is not empty decides.
    // With 40 assemblies of another type and 12 of the preset, the other type is returned; with
    // only 4 of the other type the preset stays.
    for (; !database.IsEof(query); database.NextRecord(query)) {
        const QString type = database.GetFieldValueByIndex(query, 0);
        if (type == preset || database.GetFieldValueByIndex(query, 1).toInt() < someAssemblies)
            break;
        if (!type.isEmpty())
            return type;
    }
    return preset;
}

// What was typed would come into something else.
CVException NumberIsReused(const VersionedKey &former, const QString &number)
{
    return CVException(TranslateText(u"!!\"%1\" hat inzwischen die Nummer \"%2\", und die frühere gehört zu etwas "
                                     "anderem. Bitte öffnen Sie \"%2\" und geben Sie Ihre Änderungen dort ein."_s)
                           .arg(former.number, number));
}

// Names a key for the lists of conflicts that people are asked about, with the field's display
// name in front.
QString DescribeKey(TVakDbs &database, const QString &table, const QString &field, const VersionedKey &key)
{
    return database.GetConfig().GetFieldDisplayName(table, field) + u" \""_s +
           TrimText(key.number + u' ' + key.version) + u'"';
}

// Copies only what was modified, so that values typed over an existing part are kept without the
// stored values of that part. A field without texts in several languages goes through the inner
// loop once, with an empty language.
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

// Goes by the original record, because the key fields may have been edited here and would no
// longer lead to the stored row.
PoolDrawing ReadStoredFile(TVakDbs &database, const TPoolZeichnung &drawing)
{
    const TVakRecord &file = drawing.GetOriginalRecord();
    return ReadPoolDrawing(database, file.GetKey(u"P_IMAGES"_s, u"P_VER"_s),
                           {.usage = file.ValueOrEmpty(u"P_USAGE"_s),
                            .language = file.ValueOrEmpty(u"P_SPRACH"_s),
                            .imageType = file.ValueOrEmpty(u"P_IMGTYPE"_s)});
}

// Null for a model, whose hotspots stand for its objects, wherever these are.
std::unique_ptr<TCVImageView> LoadFlatDrawing(const PoolDrawing &drawing)
{
    std::unique_ptr<TCVImageView> view(GetGearClass(drawing.type)(nullptr));
    if (qobject_cast<Gear3D *>(view.get()))
        return nullptr;
    // QBuffer needs a byte array that it may write to and that outlives it, hence the local copy,
    // declared before the stream.
    QByteArray file = drawing.file;
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    view->LoadImageFromStream(stream, drawing.type);
    return view;
}

// To where they are seen now, when another picture comes in the place of theirs.
void MoveHotspots(THotSpotListe &hotspots, const PoolDrawing &from, const PoolDrawing &to)
{
    const std::unique_ptr<TCVImageView> former = LoadFlatDrawing(from);
    const std::unique_ptr<TCVImageView> view = LoadFlatDrawing(to);
    // When just one of the two is a model, no place in one picture corresponds to a place in the
    // other, and the hotspots are dropped. When both are models, they stay as they are.
    if (!former != !view)
        return hotspots.MakeEmpty();
    // An empty extent gives no scale, and the former one would be a divisor of zero below.
    if (!former || former->GetExtent().isEmpty() || view->GetExtent().isEmpty())
        return;
    const QRectF before = former->GetExtent();
    const QRectF after = view->GetExtent();
    // Qt applies the last step first: move the former origin to zero, scale, then move to the new
    // origin. From an extent of 100 x 50 at (0, 0) to one of 200 x 100 at (10, 20), the point (50,
    // 25) goes to (110, 70).
    const QTransform move = QTransform::fromTranslate(after.x(), after.y())
                                .scale(after.width() / before.width(), after.height() / before.height())
                                .translate(-before.x(), -before.y());
    for (int i = 0; i < hotspots.Count(); ++i) {
        THotSpot &hotspot = hotspots.GetHotSpot(i);
        const TGearLink link = MakeHotspotLink(hotspot.GetRecord(), {});
        // A hotspot's stored place is not where it is seen; each view converts between the two in
        // its own way. So the former view gives the seen place, which is mapped, and the new view
        // turns the result into a place to store.
        const QRect seen = former->GetSeenPlace(former->GetLink(former->AddLink(link)));
        const QRect place{move.map(seen.topLeft()), move.map(seen.bottomRight())};
        hotspot.SetPlace(view->GetPlaceFor(view->GetLink(view->AddLink(link)), place));
    }
}

// Turns the exception into an answer, since a changed file is something to merge here and no
// reason to stop.
bool IsUnchanged(TVakDbs &database, const TPoolZeichnung &file)
{
    try {
        file.RequireUnchanged(database);
        return true;
    } catch (const CVException &) {
        return false;
    }
}

// What others have done to the drawing stays. Returns, for people, that they have deleted a file that was changed here,
// or given it another picture where one was chosen here, or hotspots for the former one; then theirs counts, unless
// keepMine is set.
QStringList MergeOthersFiles(TVakDbs &database, EditedDrawing &drawing, bool isRenamedByOthers, bool keepMine)
{
    QStringList both;
    std::vector<TPoolZeichnung> files;
    std::map<size_t, QString> newFiles;
    for (size_t i = 0; i < drawing.entry.GetDrawings().size(); ++i) {
        TPoolZeichnung &file = drawing.entry.GetDrawings()[i];
        // The key as it was loaded. When it is empty the file has not been in the pool yet, and so
        // cannot have been deleted by others.
        const QStringList key = file.GetOriginalRecord().GetValueList(file.GetKeyFields());
        const auto shown = drawing.contents.find(i);
        const auto newFile = drawing.newFiles.find(i);
        const bool isNew = newFile != drawing.newFiles.end();
        const bool isGone = !key.first().isEmpty() && !database.RecordExists(u"POOL"_s, file.GetKeyFields(), key);
        // The file was changed here while a picture was on view that is no longer the stored one.
        // This matters above all for hotspots, which were placed on the former picture.
        const bool showedOther = !isNew && file.IsModified() && shown != drawing.contents.end() &&
                                 shown->second.file != ReadStoredFile(database, file).file;
        // After a new number it is another row.
        const bool mustBeSame = !isRenamedByOthers && (isNew || file.TVakDatenSatz::IsModified());
        // A deleted file is a conflict only when something was done to it here. One that still
        // exists is a conflict when its picture was exchanged under the changes made here, or when
        // it had to stay the same and did not.
        const bool isOther =
            isGone ? isNew || file.IsModified() : showedOther || (mustBeSame && !IsUnchanged(database, file));
        if (isOther)
            both << TranslateText(u"!!Zeichnung"_s) + u" \""_s + drawing.entry.GetSavedKey().number + u'"';
        // A file that others deleted goes without a question when it was not changed here, and
        // after one when theirs counts.
        if (isGone && !(isOther && keepMine))
            continue;
        // Theirs counts: the stored row replaces the edited one, and a picture chosen here is not
        // taken over into newFiles.
        if (isOther && !keepMine) {
            file.LoadByKey(database, key);
        } else {
            if (isOther || isNew)
                file.TVakDatenSatz::MergeOthersChanges(database, keepMine); // the hotspots belong to the picture
            else
                both += file.MergeOthersChanges(database, keepMine);
            // Dropped files shift the indices, so the new ones are counted afresh. When file 1 of
            // 0, 1 and 2 is gone, the picture chosen for file 2 is kept under 1.
            if (isNew)
                newFiles[files.size()] = newFile->second;
        }
        files.push_back(file);
    }
    drawing.entry.GetDrawings() = std::move(files);
    drawing.newFiles = std::move(newFiles);
    return both;
}
} // namespace

AssemblyEdit::AssemblyEdit(TVakDbs &database, const VersionedKey &assembly) : m_database(database)
{
    if (assembly.IsEmpty()) {
        m_node.InitNew(database);
        m_node.GetHeader().GetRecord().SetValue(u"K_EBENE"_s, FindUsualType(database));
        // The preset type belongs to the starting state and is not a change that the user has
        // made.
        m_node.GetHeader().TakeOverAsOriginal();
    } else if (!m_node.Load(database, assembly))
        throw CVException(TranslateText(u"!!Die Baugruppe \"%1\" gibt es nicht."_s).arg(assembly.number));
    m_node.GetPartsList().Count(); // reads it, before somebody else gives it another number
    // The rest follows a new key when it is saved, not with every letter.
    m_node.GetHeader().OnKeyChanged = {};
}

void AssemblyEdit::TakePart()
{
    TKnotenDaten &header = m_node.GetHeader();
    const QString number = header.GetMaterialKey().number;
    // The part's number follows as long as it is blank or still the one given here last. When the
    // assembly goes from A1 to A12, a part A1 becomes A12 too; a part that the user has named B7
    // stays B7.
    if (IsNew() && (number.trimmed().isEmpty() || number == m_followedNumber)) {
        m_followedNumber = header.GetKey().number;
        header.GetRecord().SetValue(u"K_MATNR"_s, m_followedNumber);
    }
    const VersionedKey key = header.GetMaterialKey();
    TMaterial &part = header.GetMaterial();
    const bool isStored = !part.GetSavedKey().IsEmpty();
    if (isStored && part.GetKey() == key)
        return;
    // This has to come before loading, which overwrites the part. What was entered for a part that
    // does not exist is put aside whole; of an existing part only the values changed in it are
    // added, and only for a new assembly.
    if (!isStored)
        m_newPart = part;
    else if (IsNew())
        TakeChangedValues(part, m_newPart);
    if (part.LoadByKey(m_database, key.Values()))
        return;
    // No part has this number, so what was put aside comes back, under the number that the header
    // names now. Typing past the number of an existing part therefore loses nothing.
    if (m_newPart.IsFilled())
        part = m_newPart;
    part.SetMaterialNumber(key.number);
    part.SetMaterialVersion(key.version);
}

// Drawings

EditedDrawing &AssemblyEdit::GetDrawing(TKnotenZeichnung &sheet)
{
    const VersionedKey key = sheet.GetImage();
    // Sheets with the same image share one entry, so a change made on one shows on the other.
    // References into a std::map stay valid when more drawings are added, which callers that hold
    // one rely on.
    const auto [place, isFirst] = m_drawings.try_emplace(key);
    EditedDrawing &drawing = place->second;
    if (!isFirst)
        return drawing;
    drawing.isNew = !drawing.entry.LoadByKey(m_database, key.Values());
    if (drawing.isNew)
        drawing.entry.GetRecord().SetKey(u"PE_IMAGES"_s, u"PE_VER"_s, key);
    // Shows first the file that is chosen for the language of the database. Without a match it is
    // index 0, which HasFile refuses when the drawing has no files at all.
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
    // Must be asked before the next line, whose operator[] creates the element. A drawing without
    // a file gets an empty content, which is kept as well.
    const bool isFirst = !drawing.contents.contains(drawing.file);
    PoolDrawing &content = drawing.contents[drawing.file];
    if (isFirst && drawing.HasFile())
        content = ReadStoredFile(m_database, drawing.GetFile());
    return content;
}

VersionedKey AssemblyEdit::FindFreeDrawing(const QString &fileName)
{
    // The name has to fit into the key field, also with a suffix for duplicates.
    const int length =
        m_database.GetConfig().GetDataBaseDescription()->FindField(u"POOLENTRY"_s, u"PE_IMAGES"_s)->GetSize();
    const QString name = QFileInfo(PathMap::ToNative(fileName)).completeBaseName().left(length);
    VersionedKey key{name};
    // A name counts as taken when a drawing of this edit has it, though not saved yet, or when the
    // pool has it. With "pump" in the pool and "pump(1)" imported here before, the next one
    // becomes "pump(2)", if the field has room for it.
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
    // May raise an exception, so it works on the local drawing before the map and the sheets are
    // touched; a file that cannot be read leaves no empty sheet behind.
    ReplaceFile(drawing, fileName);
    m_drawings[key] = std::move(drawing);
    m_node.GetSheets().AddSheet().SetImage(key);
}

// Whether one of them leads to an entry of the parts list.
bool AssemblyEdit::HasPosition(THotSpotListe &hotspots)
{
    const auto levels = m_database.GetConfig().GetStuecklistenDescription();
    const TEbenenDaten *level = levels->GetEbene(m_node.GetHeader().GetKEbene());
    // KeyFeld has the form "TABLE.FIELD"; only the part after the first dot is the name in the
    // record.
    const QString field = level ? level->KeyFeld.section(u'.', 1) : QString();
    QSet<QString> positions;
    for (int i = 0; i < m_node.GetPartsList().Count(); ++i)
        positions << m_node.GetPartsList().GetEntry(i).GetRecord().ValueOrEmpty(field);
    for (int i = 0; i < hotspots.Count(); ++i) {
        if (positions.contains(hotspots.GetHotSpot(i).GetRecord().Value(u"L_TEXT"_s)))
            return true;
    }
    return false;
}

void AssemblyEdit::ReplaceFile(EditedDrawing &drawing, const QString &fileName)
{
    const bool isSvg = IsSvgFileExt(GetFileExtWithoutDot(fileName));
    QStringList missing;
    const QString prepared =
        PrepareDrawingFile(fileName, m_database.GetConfig(), isSvg ? &missing : nullptr, {.keepExtension = true});
    // A prepared file may be a temporary copy. It is deleted however this method is left, but the
    // user's own file never is.
    const auto cleanUp = qScopeGuard([&] {
        if (prepared != fileName)
            UniDeleteFile(prepared);
    });
    const QString extension = GetFileExtWithoutDot(prepared, {});
    PoolDrawing content{.type = IsGearFileExt(extension) ? extension : QString()};
    ReadFileToString(prepared, content.file);
    // With no file yet, the index shown is 0 and the new element gets just that index. This comes
    // after the preparation, so a file refused there adds nothing.
    if (!drawing.HasFile())
        drawing.entry.GetDrawings().emplace_back().InitEmpty(m_database);
    THotSpotListe &hotspots = drawing.GetFile().GetHotSpots();
    // A copy, so that the former hotspots are still there to be compared and, if need be, moved.
    THotSpotListe own = hotspots;
    own.BuildFromDrawing(fileName);
    const bool isTitleOnly = isSvg && HasPosition(hotspots) && !HasPosition(own); // its numbers are outlines
    // When the file brings usable hotspots they replace the former ones. Otherwise the former ones
    // are fitted to the new picture. For that GetContent must still return the former picture, so
    // contents is overwritten only further down.
    if (own.Count() > 0 && !isTitleOnly)
        hotspots.MakeEmpty();
    else if (hotspots.Count() > 0)
        MoveHotspots(hotspots, GetContent(drawing), content);
    // Nothing was there before, or moving has dropped all because one of the drawings is a model.
    // Then even hotspots that lead to no position are better than none.
    if (hotspots.Count() == 0)
        hotspots = own;
    // Keeps the name of the original file, since a prepared copy is deleted on return. SaveDrawing
    // imports from this name, so the file has to stay in place until then.
    drawing.newFiles[drawing.file] = fileName;
    drawing.contents[drawing.file] = content;
    if (!missing.isEmpty())
        MessageDialogWithLines(TranslateText(u"!!Die Zeichnung ist eingelesen, aber nicht alle Bilder darin:"_s),
                               missing, mtWarning, {mbOK}, mbOK);
}

void AssemblyEdit::AddFile(EditedDrawing &drawing, const QString &language, const QString &fileName)
{
    // All is done on a copy that is taken over at the end, so the drawing stays as it was when the
    // file is refused.
    EditedDrawing changed = drawing;
    // The index of the element that emplace_back adds below. It gets the content shown so far,
    // because the hotspots copied from there belong to that picture and ReplaceFile moves them
    // from it to the new one.
    changed.file = changed.entry.GetDrawings().size();
    changed.contents[changed.file] = GetContent(drawing);
    TPoolZeichnung &file = changed.entry.GetDrawings().emplace_back();
    file.InitEmpty(m_database);
    if (drawing.HasFile()) {
        THotSpotListe &shown = drawing.GetFile().GetHotSpots();
        for (int i = 0; i < shown.Count(); ++i)
            file.GetHotSpots().Add(shown.GetHotSpot(i));
    }
    ReplaceFile(changed, fileName);
    changed.GetFile().SetFieldValue(u"POOL"_s, u"P_SPRACH"_s, language);
    drawing = std::move(changed);
}

void AssemblyEdit::ExchangeSheets(int index, int other)
{
    TKnotenZeichnungen &sheets = m_node.GetSheets();
    // Loads both drawings, so that Save includes them when it merges renamed drawings and checks
    // that they still exist.
    for (const int sheet : {index, other})
        GetDrawing(sheets.GetDrawing(sheet));
    sheets.Exchange(index, other);
    const QString field = m_node.GetSheetField();
    // The sheets keep their numbers when their drawings change places, so these are the same
    // numbers as before the exchange. With sheets 1 and 3, entries on 1 go to 3 and those on 3 to
    // 1; the "else" keeps an entry from being moved back at once.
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

void AssemblyEdit::SaveDrawing(EditedDrawing &drawing, QStringList &messages)
{
    TPoolEntry &entry = drawing.entry;
    for (TPoolZeichnung &file : entry.GetDrawings())
        file.GetHotSpots().RemoveBlank(messages);
    if (!drawing.isNew) {
        entry.Update(m_database, &messages);
    } else {
        // Looks among the files and not the entries, so that a new drawing does not get mixed with
        // files that are already stored under its number.
        if (m_database.RecordExists(u"POOL"_s, {u"P_IMAGES"_s, u"P_VER"_s}, entry.GetKey().Values()))
            throw CVException(
                TranslateText(u"!!Die Zeichnung \"%1\" gibt es schon im Pool."_s).arg(entry.GetKey().number));
        entry.Insert(m_database, &messages);
    }
    // The files come after their entry has been written. Their indices are those of the merged
    // list, which MergeOthersFiles has counted afresh.
    for (const auto &[index, fileName] : drawing.newFiles) {
        TPoolZeichnung &file = entry.GetDrawings().at(index);
        const THotSpotListe hotspots = file.GetHotSpots(); // the user may have changed those of the file
        if (!file.ImportFile(m_database, fileName, messages))
            throw CVException(messages.join(u"\r\n"_s));
        file.GetHotSpots() = hotspots;
        file.GetHotSpots().Save(&messages);
    }
}

bool AssemblyEdit::CanRenamePart()
{
    const TKnotenDaten &header = m_node.GetHeader();
    const VersionedKey assembly = header.GetKey();
    // For example, the assembly goes from A1 to A2 and its part is still A1. Once a part A2
    // exists, the answer is no, since two parts would get the same key.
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

// Somebody else has given the assembly another number since it was loaded. It gets the former one again, so that all
// that was changed here finds its place, and is saved with the new one. Returns that for people when both have renamed
// it.
QStringList AssemblyEdit::MergeOthersNumber(TKatalogKnoten &node, bool keepMine, VersionedKey &renamed)
{
    const VersionedKey loaded = node.GetHeader().GetSavedKey();
    const QStringList found = IsNew() || IsRoot() ? QStringList() : FollowRename(m_database, node.GetHeader());
    if (found.isEmpty())
        return {}; // saving tells when it is gone
    // The former number exists although the assembly has moved away from it: it now belongs to
    // another assembly, which must not be overwritten.
    if (m_database.BaugruppeExists(loaded))
        throw NumberIsReused(loaded, found[0]);
    renamed = {found[0], found[1]};
    // Renames the stored assembly back inside the transaction of Save, because the node still
    // looks for its rows under the number it was loaded with.
    TKatalogKnoten stored;
    stored.Load(m_database, renamed);
    stored.Rename(loaded);
    stored.Save(nullptr);
    // Loaded as A1 and renamed to A2 by somebody else: a node that is still A1, or is A2 as well,
    // becomes A2 without a question. One that was made A3 here is a conflict; it stays A3 with
    // keepMine and becomes A2 without.
    const bool hasOther = node.GetKey() != loaded && node.GetKey() != renamed;
    if (!hasOther || !keepMine)
        node.Rename(renamed);
    return hasOther ? QStringList(DescribeKey(m_database, RowTable, u"K_VARI"_s, renamed)) : QStringList();
}

// The same for a drawing.
QStringList AssemblyEdit::MergeOthersNumber(EditedDrawing &drawing, bool keepMine)
{
    const QStringList keyFields = {u"PE_IMAGES"_s, u"PE_VER"_s};
    const VersionedKey loaded = drawing.entry.GetSavedKey();
    const bool isStored = m_database.RecordExists(u"POOLENTRY"_s, keyFields, loaded.Values());
    const QStringList found = FollowRename(m_database, drawing.entry);
    if (isStored && !found.isEmpty())
        throw NumberIsReused(loaded, found[0]);
    // Without a rename the list is empty, value() gives empty strings and the key is empty too.
    const VersionedKey renamed(found.value(0), found.value(1));
    const bool isRenamed = !renamed.IsEmpty();
    // An untouched drawing needs no merging. If it has been deleted, RequireDrawings finds that
    // out for the sheets that name it.
    if (!isRenamed && !IsModified(drawing))
        return {};
    if (!isRenamed && !isStored) {
        if (keepMine)
            drawing.entry.RequireUnchanged(m_database); // tells that it is gone
        // The user's changes are given up along with the drawing: emptied, it has nothing left for
        // Save to write.
        drawing = {};
        return {TranslateText(u"!!Zeichnung"_s) + u" \""_s + loaded.number + u"\": "_s +
                TranslateText(u"!!Der Datensatz wurde inzwischen gelöscht"_s)};
    }
    // The stored entry gets its former number back for the time of the transaction, so that the
    // merging below finds it under the key that was loaded.
    if (isRenamed) {
        TPoolEntry stored;
        stored.LoadByKey(m_database, renamed.Values());
        stored.GetRecord().SetKey(keyFields[0], keyFields[1], loaded);
        stored.Update(m_database, nullptr);
    }
    QStringList both = drawing.entry.MergeOthersChanges(m_database, keepMine);
    both += MergeOthersFiles(m_database, drawing, isRenamed, keepMine);
    // Read after merging and before the number is set; the rules for two new numbers are those of
    // the assembly.
    const VersionedKey mine = drawing.entry.GetKey();
    const bool hasOther = isRenamed && mine != loaded && mine != renamed;
    if (isRenamed && (!hasOther || !keepMine))
        drawing.entry.GetRecord().SetKey(keyFields[0], keyFields[1], renamed);
    if (hasOther)
        both << DescribeKey(m_database, u"POOLENTRY"_s, keyFields[0], renamed);
    return both;
}

// Somebody else may have deleted one since it was chosen here.
void AssemblyEdit::RequireDrawings(TKnotenZeichnungen &sheets) const
{
    for (const VersionedKey &image : sheets.GetImages()) {
        // Concerns only drawings that were loaded here from the pool; sheets with others are left
        // alone, and new ones are written later.
        const auto drawing = m_drawings.find(image);
        if (drawing != m_drawings.end() && !drawing->second.isNew &&
            !m_database.RecordExists(u"POOLENTRY"_s, {u"PE_IMAGES"_s, u"PE_VER"_s}, image.Values()))
            throw CVException(TranslateText(u"!!Die Zeichnung \"%1\" gibt es nicht."_s).arg(image.number));
    }
}

VersionedKey AssemblyEdit::Save(QStringList &messages, const SaveOptions &options)
{
    m_refusedEntry = -1;
    // Works on copies, so that after an exception the user can go on with what was entered.
    // IsNew() and IsRoot() below ask m_node and thus still tell how the assembly was loaded.
    TKatalogKnoten node = m_node;
    auto drawings = m_drawings;
    if (node.GetKey().number.trimmed().isEmpty())
        throw CVException(TranslateText(u"!!Es fehlt die Nummer."_s));
    // The constructor has switched off following the key, so the header may have a number that the
    // rest does not know. Renaming to that same number brings the rest along.
    if (node.GetKey() != node.GetHeader().GetSavedKey())
        node.Rename(node.GetKey());
    // New drawings are kept under the key they had at first. If one was imported as "pump" and
    // then renamed "P-7", its sheets get "P-7" only here.
    for (int i = 0; i < node.GetSheets().Count(); ++i) {
        TKnotenZeichnung &sheet = node.GetSheets().GetDrawing(i);
        const auto drawing = drawings.find(sheet.GetImage());
        if (drawing != drawings.end() && drawing->second.isNew)
            sheet.SetImage(drawing->second.entry.GetKey());
    }
    DbTransaction transaction(m_database);
    node.Hold();
    VersionedKey renamed;
    // Comes before the checks that follow, as it can change the node's number.
    QStringList bothRenamed = MergeOthersNumber(node, options.othersChanges.keepMine, renamed);
    for (auto &[key, drawing] : drawings) {
        if (IsModified(drawing) && drawing.entry.GetKey().number.trimmed().isEmpty())
            throw CVException(TranslateText(u"!!Es fehlt die Nummer der Zeichnung."_s));
        if (!drawing.isNew && (IsModified(drawing) || node.GetSheets().IsModified())) // these name it
            bothRenamed += MergeOthersNumber(drawing, options.othersChanges.keepMine);
    }
    // Asked within the transaction and after the number is final.
    if (IsNew() && m_database.BaugruppeExists(node.GetKey()))
        throw CVException(TranslateText(u"!!Schlüssel ist in Datenbank bereits vorhanden"_s));
    if (IsNew()) // documents of a deleted one
        m_database.DeleteRecordsWithTexts(u"DOKULINK"_s, {u"D_KVARI"_s, u"D_KVER"_s}, node.GetKey().Values());
    const VersionedKey loadedPart = node.GetHeader().GetOriginalRecord().GetKey(u"K_MATNR"_s, u"K_MVER"_s);
    // Only a part chosen here has to exist; an assembly that was loaded with a missing part can
    // still be saved.
    if (!IsNew() && !IsRoot() && node.GetHeader().GetMaterialKey() != loadedPart &&
        !node.GetHeader().GetMaterial().ExistsInDatabase(m_database))
        throw CVException(
            TranslateText(u"!!Das Material \"%1\" gibt es nicht."_s).arg(node.GetHeader().GetMaterialKey().number));
    // Gets m_refusedEntry by reference, so that GetRefusedEntry can tell which entry was refused
    // when this raises an exception.
    node.CheckEntries(m_refusedEntry);
    // Asked before the node is saved, while its changes can still be told from what is stored.
    const bool hasOtherSheets = node.GetSheets().IsModified();
    node.Save(&messages, options.othersChanges, bothRenamed);
    if (hasOtherSheets)
        RequireDrawings(node.GetSheets());
    if (options.renamePart) {
        // Loads the part again after the node has been saved, so that the values just written are
        // kept when it gets the new number.
        TMaterial part;
        part.LoadByKey(m_database, node.GetHeader().GetMaterialKey().Values());
        part.SetMaterialNumber(node.GetKey().number);
        part.SetMaterialVersion(node.GetKey().version);
        part.Update(m_database, &messages);
    }
    // Returns their former number. Those that somebody else has renamed along with the machine go on following it.
    const auto moveDocuments = [&](MachineDocument kind) {
        const VersionedKey loaded = m_node.GetHeader().GetSavedKey();
        if (!renamed.IsEmpty() && MoveMachineDocument(m_database, kind, renamed, node.GetKey()))
            return renamed;
        const bool isMoved = options.renameDocuments && MoveMachineDocument(m_database, kind, loaded, node.GetKey());
        return isMoved ? loaded : VersionedKey();
    };
    const VersionedKey chapter = moveDocuments(MachineDocument::Chapter);
    const VersionedKey schematics = moveDocuments(MachineDocument::Schematics);
    // The sheets are there when a drawing gets another number: they follow it.
    for (auto &[key, drawing] : drawings) {
        // Asks the merged copies: a drawing that was given up above has no changes any more and is
        // passed over.
        if (IsModified(drawing))
            SaveDrawing(drawing, messages);
    }
    transaction.Commit();
    // The start settings change only after the commit, so a save that fails leaves them with the
    // number that is still valid.
    if (!chapter.IsEmpty())
        RenameDokuStart(m_database.GetConfig(), chapter, node.GetKey());
    if (!schematics.IsEmpty())
        RenameEDocuStart(m_database.GetConfig(), schematics, node.GetKey());
    return node.GetKey();
}
