/*
 * Imports a folder of documents as a tree of chapters and can replace an edition that was imported
 * before. The general walker deals with all entries of a folder, then calls DirectoryItemsDone,
 * and only then enters the subfolders. TDirectoryParserForChapterInsert first lists the files,
 * compares them with the chapters present, asks whether to replace, and chooses pool folder and
 * chapter; then it starts the walk, whose callbacks add to the chapter at the end of m_chapters.
 * Each of these steps reads what the earlier ones left in the members, above all m_files, m_former
 * and m_isNewEdition, so their order has to stay.
 */
#include "catalog/directory_import.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "db/edit_fields.h"

bool TDirectoryParserBreadthFirst::Parse(const QString &folder, RunReport &report)
{
    m_report = &report;
    // Starts with the folder itself, in canonical form, so that a link leading back to it is not
    // followed.
    m_visited = {QFileInfo(PathMap::ToNative(folder)).canonicalFilePath()};
    m_position = 0;
    m_stop = false;
    ParseFolder(folder);
    return !IsStopped();
}

void TDirectoryParserBreadthFirst::ParseFolder(const QString &folder)
{
    QStringList folders;
    EnumerateDirectory(folder, u"*.*"_s, [&](const QString &parent, const QFileInfo &entry) {
        const QString path = parent + entry.fileName();
        const auto &filter = entry.isDir() ? OnFilterDirectory : OnFilterFile;
        // Returning true goes on to the next entry, false ends the listing. A folder that is
        // reached a second time through a link is skipped here.
        if ((filter && !filter(path)) || m_visited.contains(entry.canonicalFilePath()))
            return true;
        if (entry.isDir()) {
            m_visited.insert(entry.canonicalFilePath());
            folders << path;
            HandleDirectory(path);
        } else {
            m_report->Position(++m_position, [&] { return PathMap::ToNative(path); });
            // Asked after the progress was reported and before the file is touched, so a stop
            // costs no further file.
            if (IsStopped())
                return false;
            HandleFile(path);
        }
        return !m_stop;
    });
    // Runs also after a stop, so that a derived class can still store what was handled in this
    // folder.
    DirectoryItemsDone();
    for (const QString &path : std::as_const(folders)) {
        if (IsStopped())
            return;
        EnterDirectory(path);
        ParseFolder(path);
        LeaveDirectory();
    }
}

namespace
{
bool IsSameFile(const QString &a, const QString &b)
{
    // Comparing the sizes first spares reading files that cannot be equal.
    return QueryFileSize(a) == QueryFileSize(b) && CompareFiles(a, b);
}

// Also the locks that Word keeps beside its open documents.
bool IsHiddenName(const QString &path)
{
    const QString name = UniExtractFileName(path);
    return name.startsWith(u'.') || name.startsWith("~$"_L1);
}

// The folders for which a chapter can stand: its nearest documents came from there.
QStringList FindFolders(const DocumentSources &sources, TDokuKnoten &chapter, int depth = 1)
{
    QStringList folders;
    for (int i = 0; i < chapter.ChildCount(); ++i) {
        const QString file = chapter.GetChild(i).GetDocument().GetFile();
        if (file.isEmpty())
            continue;
        folders << sources.Find(file);
        // Goes up one folder for each level of chapters. A document from Manual\Engine\a.pdf that
        // lies one chapter deeper has depth 2, which leads from the file to Engine and on to
        // Manual.
        for (int level = 0; level < depth; ++level)
            folders.last() = UniExtractFileDir(folders.last());
    }
    // Deeper chapters are asked only while no document was found directly in this one, and the
    // first that knows a folder decides.
    for (int i = 0; folders.isEmpty() && i < chapter.ChildCount(); ++i) {
        if (TDokuKnoten &child = chapter.GetChild(i); child.IsChapter() && !child.IsRecursion())
            folders = FindFolders(sources, child, depth + 1);
    }
    return folders;
}

void ForEachDocument(TDokuKnoten &chapter, const std::function<void(const TBasisDokument &)> &look)
{
    for (int i = 0; i < chapter.ChildCount(); ++i) {
        TDokuKnoten &child = chapter.GetChild(i);
        if (!child.GetDocument().GetFile().isEmpty())
            look(child.GetDocument());
        if (child.IsChapter() && !child.IsRecursion())
            ForEachDocument(child, look);
    }
}

bool HaveSameName(const QString &a, const QString &b)
{
    return SameTextNoCase(UniExtractFileName(a), UniExtractFileName(b));
}
} // namespace

TDirectoryParserForChapterInsert::TDirectoryParserForChapterInsert(TVakDbs &database, TDokuKnoten &topParent,
                                                                   bool copyToPool, int index)
    : m_database(database), m_topParent(topParent), m_copyToPool(copyToPool), m_index(index), m_sources(database)
{
    OnFilterDirectory = [](const QString &path) { return !IsHiddenName(path); };
    OnFilterFile = [](const QString &path) { return !IsHiddenName(path) && AcceptsExtension(UniExtractFileExt(path)); };
}

bool TDirectoryParserForChapterInsert::AcceptsExtension(const QString &extension)
{
    return IsExtInList(extension, {"PDF"_L1}) || IsBrowserFileExt(extension) || IsExcelFileExt(extension) ||
           IsWordFileExt(extension) || IsMediaFileExt(extension) || IsImageFileExt(extension) ||
           IsSvgFileExt(extension) || IsGearFileExt(extension);
}

bool TDirectoryParserForChapterInsert::IsMadeFrom(TVakDbs &database, TDokuKnoten &chapter, const QString &folder)
{
    // Only the last part of the path counts, so the same folder on another drive is recognised.
    return std::ranges::any_of(FindFolders(DocumentSources(database), chapter), [&](const QString &former) {
        return HaveSameName(former, StripTrailingDelimiters(folder));
    });
}

bool TDirectoryParserForChapterInsert::Parse(const QString &folder, RunReport &report)
{
    m_folder = StripTrailingDelimiters(folder);
    if (!UniDirectoryExists(m_folder))
        throw CVException(TranslateText(u"!!Datei oder Ordner nicht vorhanden"_s) + u": "_s +
                          PathMap::ToNative(m_folder));
    if (QString error; m_copyToPool && !CheckDocumentPool(m_database, &error))
        throw CVException(error);
    // Comes before the search for a former edition, which compares with this list, and gives the
    // number of steps for the progress.
    ListFiles(report);
    if (report.Cancelled())
        return false;
    report.Step({}, m_files.size());

    m_reuseForAll.reset();
    m_former = FindFormerEdition();
    m_isNewEdition = IsNewEdition();
    if (m_isNewEdition) {
        const std::optional<bool> replaces = AskWhetherToReplace();
        if (!replaces)
            return false;
        // Without a former edition a new chapter is made and every file is imported.
        // m_isNewEdition stays true, which keeps TakeSameDocument from using documents of the old
        // edition.
        if (!*replaces)
            m_former = {};
    }
    ChoosePoolFolder();
    TDokuKnoten &chapter = ChooseChapter();
    // Stores the row of the chapter itself before the walk stores anything below it.
    m_topParent.StoreChildren(nullptr);
    m_chapters = {&chapter};
    const bool isDone = TDirectoryParserBreadthFirst::Parse(m_folder, report);
    if (!isDone) {
        // A stopped replacement leaves old and new documents side by side in one chapter, so the
        // author is told to repeat it. An ordinary import needs no such hint.
        if (m_isNewEdition && m_former.chapter)
            Errors.AddErrorText(
                TranslateText(u"!!Die neue Ausgabe ist nur zum Teil übernommen. Der Ordner muss noch einmal "
                              "eingefügt werden."_s));
        return false;
    }
    for (const auto &[path, document] : m_former.missing.asKeyValueRange()) {
        // What is left in this list had no partner among the accepted files. A file that exists
        // but was filtered out is not reported as missing.
        if (!IsExistingFile(m_folder + u'\\' + path))
            Errors.AddError(TranslateText(u"!!In der neuen Ausgabe fehlt das Dokument %1."_s).arg(document.GetTitel()),
                            {}, mlWarning);
    }
    return true;
}

bool TDirectoryParserForChapterInsert::IsSameFolder(const Edition &edition) const
{
    return SameTextNoCase(edition.folder, m_folder);
}

// Whether the list of sources says from where it came. In pools from before there was one, only the place there is
// known.
bool TDirectoryParserForChapterInsert::IsKnownFolder(const Edition &edition) const
{
    return !PathMap::IsInside(GetDocumentPoolPath(m_database), edition.folder);
}

bool TDirectoryParserForChapterInsert::IsNewEdition() const
{
    // Changed files always make a new edition. Without a former chapter, or from the same folder
    // with nothing changed, there is none.
    if (!m_former.chapter || m_former.changed > 0 || IsSameFolder(m_former))
        return m_former.changed > 0;
    // Nothing has changed here, but the folder is another one. A known source is enough then; if
    // only the place in the pool is known, there must be more files than documents, such as five
    // files for three documents.
    return IsKnownFolder(m_former) || m_former.documents.size() < m_files.size();
}

// The author may have made one without documents.
TDokuKnoten &TDirectoryParserForChapterInsert::ChooseChapter()
{
    if (m_former.chapter)
        return *m_former.chapter;
    QString title = m_folder;
    TDokuKnoten *found = FindChapter(m_topParent, title);
    // Tries Manual, Manual(1), Manual(2) and so on until a title is free or belongs to a chapter
    // for which no source folder can be found. Such a chapter is filled instead of adding another.
    for (int number = 1; found && !FindFolders(m_sources, *found).isEmpty(); ++number) {
        title = m_folder + u"(%1)"_s.arg(number);
        found = FindChapter(m_topParent, title);
    }
    return found ? *found : m_topParent.AddTitleChild(true, ChapterTitle(title, m_topParent), m_index);
}

// That of the former edition. In a pool from before there was a list of sources, files of other manuals can lie in it
// as well: then it only stays when nothing in it changes.
void TDirectoryParserForChapterInsert::ChoosePoolFolder()
{
    m_takenPlaces.clear();
    // Not empty when the folder already lies in the pool. Its files then keep their places, and no
    // other folder is chosen.
    m_poolFolder = PathBelow(GetDocumentPoolPath(m_database), m_folder);
    if (!m_copyToPool || !m_poolFolder.isEmpty())
        return;
    if (m_former.chapter && (IsKnownFolder(m_former) || !m_isNewEdition))
        m_poolFolder = m_former.poolFolder;
    if (m_poolFolder.isEmpty())
        m_poolFolder = GetFreePoolFolder(m_database, UniExtractFileName(m_folder));
    m_sources.Note(m_poolFolder, m_folder);
    // Those that lie elsewhere, or have other names there; also for the next run when this one is stopped.
    for (const auto &[file, document] : m_former.documents.asKeyValueRange())
        m_sources.Note(document.GetFile(), file);
    TVakRecords rows;
    m_database.GetRecordsLikeByAnyFields(rows, u"DOKU"_s, {u"D_FILE"_s}, {m_poolFolder + u"\\*"_s}, true);
    // The upper-case path is the key, so that names differing only in case collide; the value
    // keeps the spelling for the message in TakePlace.
    for (const TVakRecord &row : rows)
        m_takenPlaces.insert(UpperCaseText(row.Value(u"D_FILE"_s)), row.Value(u"D_FILE"_s));
}

void TDirectoryParserForChapterInsert::ListFiles(RunReport &report)
{
    m_files.clear();
    m_otherFiles.clear();
    TDirectoryParserBreadthFirst list;
    // The filter does all the work: it sorts each file into one of two lists and refuses it, so
    // the walk handles none. The folders are filtered as in the real import, which keeps both
    // walks alike.
    list.OnFilterFile = [this](const QString &file) {
        (OnFilterFile(file) ? m_files : m_otherFiles) << file;
        return false;
    };
    list.OnFilterDirectory = OnFilterDirectory;
    list.Parse(m_folder, report);
}

QStringList TDirectoryParserForChapterInsert::GetLeftOut() const
{
    QStringList files;
    for (const QString &file : m_otherFiles) {
        const bool isPartOfPages = IsExtInList(UniExtractFileExt(file), {"CSS"_L1, "JS"_L1, "XSL"_L1, "DTD"_L1});
        const QString copy = GetDocumentPoolPath(m_database) + u'\\' + GetPlace(file).path;
        // Style sheets, scripts and the like belong to pages and are not reported, nor are files
        // that have reached the pool along with a document.
        if (!IsHiddenName(file) && !isPartOfPages && !(m_copyToPool && IsExistingFile(copy)))
            files << file;
    }
    return files;
}

// A long name is cut, and found again as it was cut.
QString TDirectoryParserForChapterInsert::ChapterTitle(const QString &path, const TDokuKnoten &parent) const
{
    QString title;
    m_database.TruncateValueToField(UniExtractFileName(path), parent.GetTableName(), parent.Names().title, true, title);
    return title;
}

// One that has got another title is found by its documents.
TDokuKnoten *TDirectoryParserForChapterInsert::FindChapter(TDokuKnoten &parent, const QString &path) const
{
    const QString title = ChapterTitle(path, parent);
    // The title is tried on all children before any documents are looked at, so a chapter with the
    // right title wins over an earlier one that only has the right source.
    for (const bool byTitle : {true, false}) {
        for (int i = 0; i < parent.ChildCount(); ++i) {
            TDokuKnoten &child = parent.GetChild(i);
            if (child.IsChapter() && !child.IsRecursion() &&
                (byTitle ? child.GetChildTitle() == title : FindFolders(m_sources, child).contains(path)))
                return &child;
        }
    }
    return nullptr;
}

TDokuKnoten &TDirectoryParserForChapterInsert::FindOrAddChapter(TDokuKnoten &parent, const QString &path, int index)
{
    // HandleDirectory makes the chapter when the folder is listed, and EnterDirectory finds that
    // same one here when the walk goes down.
    TDokuKnoten *found = FindChapter(parent, path);
    return found ? *found : parent.AddTitleChild(true, ChapterTitle(path, parent), index);
}

// Several editions can stand beside each other: those of this very folder come first, then the nearest. The chapter may
// have got another title.
TDirectoryParserForChapterInsert::Edition TDirectoryParserForChapterInsert::FindFormerEdition()
{
    Edition nearest;
    const auto rank = [this](const Edition &edition) {
        // The smaller tuple wins: false sorts before true, so this very folder comes first, then
        // the most equal files, then the fewest changed ones. With 8 equal files an edition goes
        // before one with 5.
        return std::tuple(!IsSameFolder(edition), -edition.same, edition.changed);
    };
    for (int i = 0; i < m_topParent.ChildCount(); ++i) {
        TDokuKnoten &child = m_topParent.GetChild(i);
        if (!child.IsChapter() || child.IsRecursion())
            continue;
        const QStringList folders = FindFolders(m_sources, child);
        auto folder =
            std::ranges::find_if(folders, [&](const QString &path) { return SameTextNoCase(path, m_folder); });
        if (folder == folders.end())
            folder = std::ranges::find_if(folders, [&](const QString &path) { return HaveSameName(path, m_folder); });
        // A chapter with the expected title counts even if its folder had another name. If no
        // folder is known at all, begin and end are the same and the chapter is skipped below.
        if (folder == folders.end() && child.GetChildTitle() == ChapterTitle(m_folder, m_topParent))
            folder = folders.begin();
        if (folder == folders.end())
            continue;
        Edition edition = Compare(child, *folder);
        // An edition that shares no file with the folder is no former one, whatever its name.
        if (!edition.documents.isEmpty() && (!nearest.chapter || rank(edition) < rank(nearest)))
            nearest = std::move(edition);
    }
    return nearest;
}

TDirectoryParserForChapterInsert::Edition TDirectoryParserForChapterInsert::Compare(TDokuKnoten &chapter,
                                                                                    const QString &folder) const
{
    Edition edition{.chapter = &chapter, .folder = folder};
    // At first every document from below the folder counts as missing. The loop over the files
    // moves those that are found into documents, and the rest is what the new edition lacks.
    ForEachDocument(chapter, [&](const TBasisDokument &document) {
        if (const QString path = PathBelow(folder, m_sources.Find(document.GetFile())); !path.isEmpty())
            edition.missing.insert(path, document);
    });
    QSet<QString> poolFolders;
    for (const QString &file : m_files) {
        const auto found = edition.missing.find(PathBelow(m_folder, file));
        if (found == edition.missing.end())
            continue;
        const QString former = found->GetFile();
        ++(IsSameFile(m_database.ExpandDokuFileName(former), file) ? edition.same : edition.changed);
        // Collects the first folder of each path in the pool, or an empty text for a file outside
        // it. Only when all documents agree is there one pool folder to go on with.
        poolFolders << (IsFullPathName(former) ? QString() : former.left(former.indexOf(u'\\')));
        edition.documents.insert(file, *found);
        edition.missing.erase(found);
    }
    if (poolFolders.size() != 1 || !m_copyToPool)
        return edition;
    edition.poolFolder = *poolFolders.begin();
    for (const QString &file : m_files + m_otherFiles) {
        const QString former =
            GetDocumentPoolPath(m_database) + u'\\' + edition.poolFolder + u'\\' + PathBelow(m_folder, file);
        // Files without a document of their own count as well, such as a picture in a page: each
        // adds one if a copy with other content lies in the pool.
        edition.changed += !edition.documents.contains(file) && IsExistingFile(former) && !IsSameFile(former, file);
    }
    return edition;
}

// Nothing stops the import. Sticks and folders for downloads have the same path for every machine: who only presses
// Enter replaces what has come from there and is there still, and nothing else.
std::optional<bool> TDirectoryParserForChapterInsert::AskWhetherToReplace() const
{
    // With nobody to ask, the former edition stays and the import makes a new chapter.
    if (!OnNewEdition)
        return false;
    // Replacing is offered first only if the folder is the same and at least one file in it is
    // unchanged.
    const bool isOwn = IsSameFolder(m_former) && m_former.same > 0;
    const QString folder = PathMap::ToNative(m_former.folder);
    const QString question =
        isOwn ? TranslateText(u"!!Der Ordner %1 wurde hier schon eingefügt. Seitdem geänderte Dateien: %2."_s)
                    .arg(folder)
                    .arg(m_former.changed)
              : TranslateText(u"!!Das Kapitel %1 zeigt schon Dateien mit diesen Namen, aus dem Ordner %2."_s)
                    .arg(m_former.chapter->GetChildTitle(), folder);
    QStringList choices = {
        TranslateText(u"!!Ersetzen: Nummern und Titel bleiben, alle Verweise zeigen die neue Ausgabe."_s),
        TranslateText(u"!!Neues Kapitel: die bisherige Ausgabe bleibt daneben."_s)};
    if (!isOwn)
        choices.swapItemsAt(0, 1);
    const int choice = OnNewEdition(question, choices);
    // The first choice means replacing only when isOwn holds, as the two were swapped otherwise.
    // With isOwn false, choice 1 gives false == false and so replaces. A negative choice gives no
    // value, and Parse ends before anything is written.
    return choice < 0 ? std::nullopt : std::optional((choice == 0) == isOwn);
}

void TDirectoryParserForChapterInsert::EnterDirectory(const QString &path)
{
    m_chapters.push_back(&FindOrAddChapter(*m_chapters.back(), path, -1));
}

void TDirectoryParserForChapterInsert::HandleDirectory(const QString &path)
{
    // Adds the chapters of subfolders while the listing runs, so they stand among the documents in
    // the order of the folder and are stored with them.
    FindOrAddChapter(*m_chapters.back(), path, -1);
}

void TDirectoryParserForChapterInsert::DirectoryItemsDone()
{
    QStringList warnings;
    // The chapters of the subfolders get their rows here, before the walk enters them and adds
    // children.
    m_chapters.back()->StoreChildren(&warnings);
    Errors.AddLines(warnings, mlWarning);
}

TBasisDokument::PoolPlace TDirectoryParserForChapterInsert::GetPlace(const QString &path) const
{
    if (!m_copyToPool)
        return {};
    // With the pool folder Manual, the file a\b.pdf below the imported folder gets the place
    // Manual\a\b.pdf. The imported folder goes along as the second value.
    return {m_poolFolder + u'\\' + PathBelow(m_folder, path), m_folder};
}

// That of a document, which no other has: paths do not tell "A.pdf" from "a.pdf".
TBasisDokument::PoolPlace TDirectoryParserForChapterInsert::TakePlace(const QString &path)
{
    TBasisDokument::PoolPlace place = GetPlace(path);
    // A file that already lies in the pool is not copied, so it needs no free name.
    if (!m_copyToPool || PathMap::IsInside(GetDocumentPoolPath(m_database), path))
        return place;
    const QString wanted = place.path;
    // The number goes before the extension and is always added to the wanted name: a.pdf becomes
    // a(1).pdf and then a(2).pdf.
    for (int number = 1; m_takenPlaces.contains(UpperCaseText(place.path)); ++number)
        place.path = StripFileExtension(wanted) + u"(%1)"_s.arg(number) + UniExtractFileExt(wanted);
    if (place.path != wanted)
        Errors.AddError(TranslateText(u"!!%1 heißt im Dokumentenpool %2, weil %3 dort schon liegt."_s)
                            .arg(PathMap::ToNative(path), UniExtractFileName(place.path),
                                 UniExtractFileName(m_takenPlaces.value(UpperCaseText(wanted)))),
                        {}, mlWarning);
    // Reserves the place for the files still to come, which the rows read in ChoosePoolFolder do
    // not include.
    m_takenPlaces.insert(UpperCaseText(place.path), place.path);
    m_sources.Note(place.path, path);
    return place;
}

// Whether a document of the same file exists and is to be used again. A page of another folder leads to the others
// there.
bool TDirectoryParserForChapterInsert::TakeSameDocument(const QString &path, TBasisDokument &document)
{
    const QString language = m_chapters.back()->GetParentChapter().language;
    // A new edition never takes over documents found this way. For a served document the path in
    // the pool must be the one this file would get, or its links would lead into the other folder.
    if (m_isNewEdition || !TBasisDokument::FindSameDocumentUnderBase(m_database, m_folder, path, language, document) ||
        (IsServedDocument(path) && !SameTextNoCase(document.GetFile(), GetPlace(path).path)))
        return false;
    // An answer given for all files is used without asking again. Without a handler for questions
    // a new document is made.
    if (m_reuseForAll || !OnQuestion)
        return m_reuseForAll.value_or(false);
    const QString question =
        WideFormatText(TranslateText(u"!!Das Dokument %s (%s/%s/%s) existiert bereits."_s),
                       {document.GetTitel(), language, document.GetKey().key.number, document.GetKey().key.version}) +
        u"\r\n"_s + TranslateText(u"!!Wie soll weiter verfahren werden?"_s);
    bool applyToAll = false;
    const int choice = OnQuestion(question,
                                  {TranslateText(u"!!Es soll ein neues Dokument angelegt werden."_s),
                                   TranslateText(u"!!Das vorhandene Dokument soll wieder verwendet werden."_s)},
                                  applyToAll);
    if (choice < 0)
        RequestStop();
    else if (applyToAll)
        m_reuseForAll = choice == 1;
    return choice == 1;
}

void TDirectoryParserForChapterInsert::HandleFile(const QString &path)
{
    try {
        QFile file;
        // Opened only to find out whether it can be read, before any document or place in the pool
        // is made for it.
        OpenToRead(file, path);
    } catch (const std::exception &e) { // costs only this file
        Errors.AddErrorText(GetExceptionTextW(e));
        return;
    }
    if (const auto former = m_former.documents.find(path); former != m_former.documents.end()) {
        if (m_isNewEdition) {
            // A document within the chosen pool folder keeps its path, so that whatever refers to
            // it finds the new content there. Others take a free place.
            const bool hasPlace = m_copyToPool && !PathBelow(m_poolFolder, former->GetFile()).isEmpty();
            former->ShowNewEdition(m_database, path,
                                   hasPlace ? TBasisDokument::PoolPlace{former->GetFile(), m_folder} : TakePlace(path));
            AddErrors(former->Errors);
        }
        // The chapter shows this document already. Whether it was renewed above or is unchanged,
        // it must not be added a second time.
        return;
    }
    TDokuKnoten &chapter = *m_chapters.back();
    const QString language = chapter.GetParentChapter().language;
    TBasisDokument document;
    if (!m_copyToPool)
        document.RegisterFile(m_database, path, language);
    else if (!TakeSameDocument(path, document))
        document.ImportFileTo(m_database, path, language, TakePlace(path));
    AddErrors(document.Errors);
    chapter.AddDocumentChild(document);
}

// Each once: a picture can be missing for a hundred pages.
void TDirectoryParserForChapterInsert::AddErrors(const TCVErrorCascade &errors)
{
    for (int i = 0; i < errors.Count(); ++i) {
        const TCVError &error = errors.GetError(i);
        // Message and details together make up the key, so the same message about another file is
        // still told.
        const QString text = error.Message + error.Details.join(u'\n');
        if (m_toldErrors.contains(text))
            continue;
        m_toldErrors << text;
        Errors.AddError(error.Message, error.Details, error.Severity);
    }
}
