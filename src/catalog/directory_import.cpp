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
        if ((filter && !filter(path)) || m_visited.contains(entry.canonicalFilePath()))
            return true;
        if (entry.isDir()) {
            m_visited.insert(entry.canonicalFilePath());
            folders << path;
            HandleDirectory(path);
        } else {
            m_report->Position(++m_position, [&] { return PathMap::ToNative(path); });
            if (IsStopped())
                return false;
            HandleFile(path);
        }
        return !m_stop;
    });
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
    return QueryFileSize(a) == QueryFileSize(b) && CompareFiles(a, b);
}

// The folder that the chapter stands for, where its documents lie as their entries do. Depth 1 is the chapter's own.
QString FolderOf(TVakDbs &database, const TBasisDokument &document, int depth)
{
    QString folder = database.ExpandDokuFileName(document.GetFile());
    for (int level = 0; level < depth; ++level)
        folder = UniExtractFileDir(folder);
    return folder;
}

// Also the locks that Word keeps beside its open documents.
bool IsHiddenName(const QString &path)
{
    const QString name = UniExtractFileName(path);
    return name.startsWith(u'.') || name.startsWith("~$"_L1);
}

bool IsFormerFolder(TVakDbs &database, const QString &former, const QString &folder)
{
    return NameInPool(former) == NameInPool(folder) && !SameTextNoCase(former, GetDocumentPoolPath(database));
}

// The nearest documents tell it; nothing when there are none.
std::optional<bool> ShowsFolder(TVakDbs &database, TDokuKnoten &chapter, const QString &folder, int depth = 1)
{
    std::optional<bool> shows;
    for (int i = 0; i < chapter.ChildCount(); ++i) {
        if (const TBasisDokument &document = chapter.GetChild(i).GetDocument(); !document.GetFile().isEmpty())
            shows = shows.value_or(false) || IsFormerFolder(database, FolderOf(database, document, depth), folder);
    }
    for (int i = 0; !shows && i < chapter.ChildCount(); ++i) {
        if (TDokuKnoten &child = chapter.GetChild(i); child.IsChapter() && !child.IsRecursion())
            shows = ShowsFolder(database, child, folder, depth + 1);
    }
    return shows;
}

void CollectDocuments(TDokuKnoten &chapter, QSet<LocalizedKey> &documents)
{
    for (int i = 0; i < chapter.ChildCount(); ++i) {
        TDokuKnoten &child = chapter.GetChild(i);
        documents << child.GetDocument().GetKey();
        if (child.IsChapter() && !child.IsRecursion())
            CollectDocuments(child, documents);
    }
}

// Whether a folder of the pool has nothing but what the chapter shows. Manuals whose folders had the same name once
// came into the same one, and several languages can show the same files.
bool BelongsToChapter(TVakDbs &database, TDokuKnoten &chapter, const QString &poolFolder)
{
    const QString pool = GetDocumentPoolPath(database);
    if (!PathMap::IsInside(pool, pool + u'\\' + poolFolder))
        return false;
    QSet<LocalizedKey> shown;
    CollectDocuments(chapter, shown);
    TVakRecords rows;
    database.GetRecordsLikeByAnyFields(rows, u"DOKU"_s, {u"D_FILE"_s}, {poolFolder + u"\\*"_s}, true);
    return std::ranges::none_of(rows, [&](const TVakRecord &row) {
        TBasisDokument document;
        document.LoadFromRecord(database, row, true);
        return !shown.contains(document.GetKey()) && document.IsReferenced(database);
    });
}
} // namespace

TDirectoryParserForChapterInsert::TDirectoryParserForChapterInsert(TVakDbs &database, TDokuKnoten &topParent,
                                                                   bool copyToPool, int index)
    : m_database(database), m_topParent(topParent), m_copyToPool(copyToPool), m_index(index)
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
    return ShowsFolder(database, chapter, StripTrailingDelimiters(folder)).value_or(false);
}

bool TDirectoryParserForChapterInsert::Parse(const QString &folder, RunReport &report)
{
    m_folder = StripTrailingDelimiters(folder);
    if (!UniDirectoryExists(m_folder))
        throw CVException(TranslateText(u"!!Datei oder Ordner nicht vorhanden"_s) + u": "_s +
                          PathMap::ToNative(m_folder));
    if (QString error; m_copyToPool && !CheckDocumentPool(m_database, &error))
        throw CVException(error);
    ListFiles(report);
    if (report.Cancelled())
        return false;
    report.Step({}, m_files.size());

    m_reuseForAll.reset();
    m_former = FindFormerEdition();
    m_isNewEdition = m_former.changed > 0;
    const int choice = m_isNewEdition ? AskAboutNewEdition() : 0;
    if (choice < 0)
        return false;
    if (choice > 0)
        m_former = {};
    m_poolFolder = PathBelow(GetDocumentPoolPath(m_database), m_folder);
    if (m_poolFolder.isEmpty() && !m_former.poolFolder.isEmpty() &&
        (!m_isNewEdition || BelongsToChapter(m_database, *m_former.chapter, m_former.poolFolder)))
        m_poolFolder = m_former.poolFolder;
    if (m_poolFolder.isEmpty())
        m_poolFolder = GetFreePoolFolder(m_database, UniExtractFileName(m_folder));

    QString title = m_folder;
    for (int number = 1; choice > 0 && FindChapter(m_topParent, title); ++number)
        title = m_folder + u"(%1)"_s.arg(number);
    TDokuKnoten &chapter = m_former.chapter ? *m_former.chapter : FindOrAddChapter(m_topParent, title, m_index);
    m_topParent.StoreChildren(nullptr);
    m_chapters = {&chapter};
    const bool isDone = TDirectoryParserBreadthFirst::Parse(m_folder, report);
    if (!m_isNewEdition || !m_former.chapter)
        return isDone;
    if (!isDone) {
        Errors.AddErrorText(
            TranslateText(u"!!Die neue Ausgabe ist nur zum Teil übernommen. Der Ordner muss noch einmal "
                          "eingefügt werden."_s));
        return false;
    }
    QSet<LocalizedKey> renewed;
    for (const TBasisDokument &document : std::as_const(m_former.documents))
        renewed << document.GetKey();
    NameMissingDocuments(chapter, renewed);
    return true;
}

void TDirectoryParserForChapterInsert::ListFiles(RunReport &report)
{
    m_files.clear();
    m_otherFiles.clear();
    TDirectoryParserBreadthFirst list;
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

TDokuKnoten *TDirectoryParserForChapterInsert::FindChapter(TDokuKnoten &parent, const QString &path) const
{
    const QString title = ChapterTitle(path, parent);
    for (int i = 0; i < parent.ChildCount(); ++i) {
        TDokuKnoten &child = parent.GetChild(i);
        if (child.IsChapter() && !child.IsRecursion() && child.GetChildTitle() == title)
            return &child;
    }
    return nullptr;
}

TDokuKnoten &TDirectoryParserForChapterInsert::FindOrAddChapter(TDokuKnoten &parent, const QString &path, int index)
{
    TDokuKnoten *found = FindChapter(parent, path);
    return found ? *found : parent.AddTitleChild(true, ChapterTitle(path, parent), index);
}

// Several editions can stand beside each other: the one that is nearest to the folder counts. Its chapter may have got
// another title.
TDirectoryParserForChapterInsert::Edition TDirectoryParserForChapterInsert::FindFormerEdition()
{
    Edition nearest;
    for (int i = 0; i < m_topParent.ChildCount(); ++i) {
        TDokuKnoten &child = m_topParent.GetChild(i);
        if (!child.IsChapter() || child.IsRecursion() ||
            (child.GetChildTitle() != ChapterTitle(m_folder, m_topParent) && !IsMadeFrom(m_database, child, m_folder)))
            continue;
        Edition edition = Compare(child);
        if (!edition.documents.isEmpty() && (!nearest.chapter || edition.changed < nearest.changed))
            nearest = std::move(edition);
    }
    return nearest;
}

TDirectoryParserForChapterInsert::Edition TDirectoryParserForChapterInsert::Compare(TDokuKnoten &chapter) const
{
    Edition edition{.chapter = &chapter};
    QMap<QString, QStringList> folders;
    for (const QString &file : m_files)
        folders[UniExtractFileDir(file)] << file;
    for (const auto &[folder, files] : folders.asKeyValueRange()) {
        TDokuKnoten *place = &chapter;
        for (const QString &name : PathBelow(m_folder, folder).split(u'\\', Qt::SkipEmptyParts))
            place = place ? FindChapter(*place, name) : nullptr;
        if (place)
            MatchDocuments(*place, files, edition);
    }

    QSet<QString> poolFolders;
    for (const auto &[file, document] : edition.documents.asKeyValueRange()) {
        edition.changed += !IsSameFile(m_database.ExpandDokuFileName(document.GetFile()), file);
        const QString end = u'\\' + PathBelow(m_folder, file);
        const bool isAtPlace =
            !IsFullPathName(document.GetFile()) && document.GetFile().endsWith(end, Qt::CaseInsensitive);
        poolFolders << (isAtPlace ? document.GetFile().chopped(end.size()) : QString());
    }
    if (poolFolders.size() != 1 || !m_copyToPool)
        return edition;
    edition.poolFolder = *poolFolders.begin();
    for (const QString &file : m_files + m_otherFiles) {
        const QString former =
            GetDocumentPoolPath(m_database) + u'\\' + edition.poolFolder + u'\\' + PathBelow(m_folder, file);
        edition.changed += !edition.documents.contains(file) && IsExistingFile(former) && !IsSameFile(former, file);
    }
    return edition;
}

// The same name and the same content come first: numbers of the pool and those of the author look alike.
void TDirectoryParserForChapterInsert::MatchDocuments(TDokuKnoten &chapter, const QStringList &files,
                                                      Edition &edition) const
{
    struct Shown {
        TBasisDokument document;
        QString name, poolName;
    };
    std::vector<Shown> shown;
    for (int i = 0; i < chapter.ChildCount(); ++i) {
        const TBasisDokument &document = chapter.GetChild(i).GetDocument();
        if (const QString file = document.GetFile(); !file.isEmpty())
            shown.push_back({document, UpperCaseText(UniExtractFileName(file)), NameInPool(file)});
    }
    for (const auto &[sameContent, sameName] : {std::pair(true, true), {true, false}, {false, true}, {false, false}}) {
        for (const QString &file : files) {
            if (edition.documents.contains(file))
                continue;
            const QString name = sameName ? UpperCaseText(UniExtractFileName(file)) : NameInPool(file);
            const auto found = std::ranges::find_if(shown, [&](const Shown &former) {
                return name == (sameName ? former.name : former.poolName) &&
                       (!sameContent || IsSameFile(m_database.ExpandDokuFileName(former.document.GetFile()), file));
            });
            if (found == shown.end())
                continue;
            edition.documents.insert(file, found->document);
            shown.erase(found);
        }
    }
}

int TDirectoryParserForChapterInsert::AskAboutNewEdition() const
{
    if (!OnNewEdition)
        return 1;
    return OnNewEdition(
        TranslateText(u"!!Der Ordner %1 wurde hier schon eingefügt. Seitdem geänderte Dateien: %2."_s)
            .arg(PathMap::ToNative(m_folder))
            .arg(m_former.changed),
        {TranslateText(u"!!Ersetzen: Nummern und Titel bleiben, alle Verweise zeigen die neue Ausgabe."_s),
         TranslateText(u"!!Neues Kapitel: die bisherige Ausgabe bleibt daneben."_s)});
}

void TDirectoryParserForChapterInsert::NameMissingDocuments(TDokuKnoten &chapter, const QSet<LocalizedKey> &renewed,
                                                            int depth)
{
    for (int i = 0; i < chapter.ChildCount(); ++i) {
        TDokuKnoten &child = chapter.GetChild(i);
        const TBasisDokument &document = child.GetDocument();
        const QString former = m_database.ExpandDokuFileName(document.GetFile());
        const QString folder = FolderOf(m_database, document, depth);
        const bool isFormer = !document.GetFile().isEmpty() && !renewed.contains(document.GetKey()) &&
                              IsFormerFolder(m_database, folder, m_folder);
        if (isFormer && !IsExistingFile(m_folder + u'\\' + PathBelow(folder, former)))
            Errors.AddError(TranslateText(u"!!In der neuen Ausgabe fehlt das Dokument %1."_s).arg(document.GetTitel()),
                            {}, mlWarning);
        if (child.IsChapter() && !child.IsRecursion())
            NameMissingDocuments(child, renewed, depth + 1);
    }
}

void TDirectoryParserForChapterInsert::EnterDirectory(const QString &path)
{
    m_chapters.push_back(&FindOrAddChapter(*m_chapters.back(), path, -1));
}

void TDirectoryParserForChapterInsert::HandleDirectory(const QString &path)
{
    FindOrAddChapter(*m_chapters.back(), path, -1);
}

void TDirectoryParserForChapterInsert::DirectoryItemsDone()
{
    QStringList warnings;
    m_chapters.back()->StoreChildren(&warnings);
    Errors.AddLines(warnings, mlWarning);
}

TBasisDokument::PoolPlace TDirectoryParserForChapterInsert::GetPlace(const QString &path) const
{
    if (!m_copyToPool)
        return {};
    return {m_poolFolder + u'\\' + PathBelow(m_folder, path), m_folder};
}

// Whether a document of the same file exists and is to be used again. A page of another folder leads to the others
// there.
bool TDirectoryParserForChapterInsert::TakeSameDocument(const QString &path, TBasisDokument &document)
{
    const QString language = m_chapters.back()->GetParentChapter().language;
    if (m_isNewEdition || !TBasisDokument::FindSameDocumentUnderBase(m_database, m_folder, path, language, document) ||
        (IsServedDocument(path) && !SameTextNoCase(document.GetFile(), GetPlace(path).path)))
        return false;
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
        OpenToRead(file, path);
    } catch (const std::exception &e) { // costs only this file
        Errors.AddErrorText(GetExceptionTextW(e));
        return;
    }
    if (const auto former = m_former.documents.find(path); former != m_former.documents.end()) {
        if (m_isNewEdition) {
            former->ShowNewEdition(m_database, path, GetPlace(path));
            AddErrors(former->Errors);
        }
        return;
    }
    TDokuKnoten &chapter = *m_chapters.back();
    const QString language = chapter.GetParentChapter().language;
    TBasisDokument document;
    if (!m_copyToPool)
        document.RegisterFile(m_database, path, language);
    else if (!TakeSameDocument(path, document))
        document.ImportFileTo(m_database, path, language, GetPlace(path));
    AddErrors(document.Errors);
    chapter.AddDocumentChild(document);
}

// Each once: a picture can be missing for a hundred pages.
void TDirectoryParserForChapterInsert::AddErrors(const TCVErrorCascade &errors)
{
    for (int i = 0; i < errors.Count(); ++i) {
        const TCVError &error = errors.GetError(i);
        const QString text = error.Message + error.Details.join(u'\n');
        if (m_toldErrors.contains(text))
            continue;
        m_toldErrors << text;
        Errors.AddError(error.Message, error.Details, error.Severity);
    }
}
