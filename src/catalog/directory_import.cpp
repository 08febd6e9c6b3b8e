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
// The pool adds "(1)" to names that it has already.
QString NameInPool(const QString &path)
{
    static const QRegularExpression number(u"(\\(\\d+\\))+(?=\\.[^.]*$|$)"_s);
    return UpperCaseText(UniExtractFileName(path).remove(number));
}

bool IsSameFile(const QString &a, const QString &b)
{
    return QueryFileSize(a) == QueryFileSize(b) && CompareFiles(a, b);
}
} // namespace

TDirectoryParserForChapterInsert::TDirectoryParserForChapterInsert(TVakDbs &database, TDokuKnoten &topParent,
                                                                   bool copyToPool, int index)
    : m_database(database), m_topParent(topParent), m_copyToPool(copyToPool), m_index(index)
{
    OnFilterFile = [](const QString &path) { return AcceptsExtension(UniExtractFileExt(path)); };
}

bool TDirectoryParserForChapterInsert::AcceptsExtension(const QString &extension)
{
    return IsExtInList(extension, {"PDF"_L1}) || IsBrowserFileExt(extension) || IsExcelFileExt(extension) ||
           IsWordFileExt(extension) || IsMediaFileExt(extension) || IsImageFileExt(extension) ||
           IsSvgFileExt(extension) || IsGearFileExt(extension);
}

bool TDirectoryParserForChapterInsert::Parse(const QString &folder, RunReport &report)
{
    const QString path = StripTrailingDelimiters(folder);
    if (!UniDirectoryExists(path))
        throw CVException(TranslateText(u"!!Datei oder Ordner nicht vorhanden"_s) + u": "_s + PathMap::ToNative(path));
    if (QString error; m_copyToPool && !CheckDocumentPool(m_database, &error))
        throw CVException(error);
    TDirectoryParserBreadthFirst count;
    qint64 files = 0;
    count.OnFilterFile = [&](const QString &file) {
        files += OnFilterFile(file);
        return false;
    };
    if (!count.Parse(path, report))
        return false;
    report.Step({}, files);

    m_baseFolder = UniExtractFileDir(path);
    m_reuseForAll.reset();
    m_chapters.clear();
    TDokuKnoten &chapter = FindOrAddChapter(m_topParent, path, m_index);
    m_topParent.StoreChildren(nullptr);
    PushChapter(chapter);
    return TDirectoryParserBreadthFirst::Parse(path, report);
}

TDokuKnoten &TDirectoryParserForChapterInsert::FindOrAddChapter(TDokuKnoten &parent, const QString &path, int index)
{
    // A long name is cut, and found again as it was cut.
    QString title;
    m_database.TruncateValueToField(UniExtractFileName(path), parent.GetTableName(), parent.Names().title, true, title);
    for (int i = 0; i < parent.ChildCount(); ++i) {
        TDokuKnoten &child = parent.GetChild(i);
        if (child.IsChapter() && !child.IsRecursion() && child.GetChildTitle() == title)
            return child;
    }
    return parent.AddTitleChild(true, title, index);
}

void TDirectoryParserForChapterInsert::PushChapter(TDokuKnoten &chapter)
{
    OpenChapter open{&chapter, {}};
    for (int i = 0; i < chapter.ChildCount(); ++i) {
        const QString file = chapter.GetChild(i).GetDocument().GetFile();
        if (!file.isEmpty())
            open.formerFiles.insert(NameInPool(file), m_database.ExpandDokuFileName(file));
    }
    m_chapters.push_back(std::move(open));
}

void TDirectoryParserForChapterInsert::EnterDirectory(const QString &path)
{
    PushChapter(FindOrAddChapter(*m_chapters.back().entry, path, -1));
}

void TDirectoryParserForChapterInsert::HandleDirectory(const QString &path)
{
    FindOrAddChapter(*m_chapters.back().entry, path, -1);
}

void TDirectoryParserForChapterInsert::DirectoryItemsDone()
{
    TDokuKnoten &chapter = *m_chapters.back().entry;
    QStringList warnings;
    chapter.StoreChildren(&warnings);
    Errors.AddLines(warnings, mlWarning);
}

// Whether the chapter has shown this very file before the import. Each of its entries stands for one file.
bool TDirectoryParserForChapterInsert::TakeFormerFile(const QString &path)
{
    auto &files = m_chapters.back().formerFiles;
    const auto [begin, end] = files.equal_range(NameInPool(path));
    for (auto file = begin; file != end; ++file) {
        if (IsSameFile(*file, path)) {
            files.erase(file);
            return true;
        }
    }
    return false;
}

// Whether a document of the same file exists and is to be used again.
bool TDirectoryParserForChapterInsert::TakeSameDocument(const QString &path, TBasisDokument &document)
{
    const QString language = m_chapters.back().entry->GetParentChapter().language;
    if (!TBasisDokument::FindSameDocumentUnderBase(m_database, m_baseFolder, path, language, document))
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
    if (TakeFormerFile(path))
        return;
    TDokuKnoten &chapter = *m_chapters.back().entry;
    const QString language = chapter.GetParentChapter().language;
    TBasisDokument document;
    if (!m_copyToPool)
        document.RegisterFile(m_database, path, language);
    else if (!TakeSameDocument(path, document))
        document.ImportFileUnderBase(m_database, m_baseFolder, path, language);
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
