#pragma once

#include "catalog/chapter_node.h"
#include "catalog/document_sources.h"

// Walks a tree of folders: first it reports all that lies in a folder, then it enters its sub-folders one after the
// other. A folder that links lead to several times is entered once.
class TDirectoryParserBreadthFirst
{
public:
    virtual ~TDirectoryParserBreadthFirst() = default;

    // False leaves the folder or file out. Without a function everything is taken.
    std::function<bool(const QString &path)> OnFilterDirectory;
    std::function<bool(const QString &path)> OnFilterFile;

    // False when it was stopped before the end. Each file is a position of the report.
    virtual bool Parse(const QString &folder, RunReport &report);
    void RequestStop() { m_stop = true; }

protected:
    virtual void HandleFile(const QString &) {}
    virtual void HandleDirectory(const QString &) {}
    virtual void DirectoryItemsDone() {} // also after a stop
    virtual void EnterDirectory(const QString &) {}
    virtual void LeaveDirectory() {}

private:
    void ParseFolder(const QString &folder);
    bool IsStopped() { return m_stop || m_report->Cancelled(); }

    RunReport *m_report = nullptr;
    QSet<QString> m_visited; // as the system names them
    qint64 m_position = 0;
    bool m_stop = false;
};

// Makes chapters of a tree of folders: the folder itself becomes a chapter below the given entry, each sub-folder one
// in it, and each file of a usual kind an entry that shows it as a document.
//
// What an earlier import of the same folder has made is found again and not made twice. Chapters are stored folder by
// folder: a run that is stopped leaves those that are done, and the next one adds the rest. In the pool each folder has
// one of its own, where its pages find each other: files of two editions never mix, and each document has its own.
class TDirectoryParserForChapterInsert : public TDirectoryParserBreadthFirst
{
public:
    // The entry stays with the caller. Files are copied into the document pool, or registered where they lie. The
    // chapter comes before the index, for -1 at the end.
    TDirectoryParserForChapterInsert(TVakDbs &database, TDokuKnoten &topParent, bool copyToPool, int index = -1);

    // Asks what to do with a file that another chapter shows already: returns the choice, or -1 to stop the import.
    // Without a function such a file becomes a new document.
    std::function<int(const QString &question, const QStringList &choices, bool &applyToAll)> OnQuestion;
    // Asks once what to do when a chapter shows other files of the same names, from this folder or from another one of
    // its name: returns the choice, or -1 to stop the import. The first one is what most people want. Without a
    // function these become a chapter of their own.
    std::function<int(const QString &question, const QStringList &choices)> OnNewEdition;
    // What was wrong with single files.
    TCVErrorCascade Errors;

    // Of the last import: files that are neither documents nor needed by one.
    QStringList GetLeftOut() const;

    // Raises CVException when there is no such folder, or no pool to copy into.
    bool Parse(const QString &folder, RunReport &report) override;
    static bool AcceptsExtension(const QString &extension);
    // Whether an import of the folder, or of another one of its name, has made the chapter.
    static bool IsMadeFrom(TVakDbs &database, TDokuKnoten &chapter, const QString &folder);

protected:
    void HandleFile(const QString &path) override;
    void HandleDirectory(const QString &path) override;
    void DirectoryItemsDone() override;
    void EnterDirectory(const QString &path) override;
    void LeaveDirectory() override { m_chapters.pop_back(); }

private:
    // What an earlier import has made.
    struct Edition {
        TDokuKnoten *chapter = nullptr;
        QString folder;                           // from which it came
        QHash<QString, TBasisDokument> documents; // by the file of the present folder that each shows
        QHash<QString, TBasisDokument> missing;   // there, by their path below the folder
        QString poolFolder;                       // has all of them; empty when they are scattered
        int same = 0;                             // files that are as they were
        int changed = 0;
    };
    void ListFiles(RunReport &report);
    QString ChapterTitle(const QString &path, const TDokuKnoten &parent) const;
    TDokuKnoten *FindChapter(TDokuKnoten &parent, const QString &path) const;
    TDokuKnoten &FindOrAddChapter(TDokuKnoten &parent, const QString &path, int index);
    Edition FindFormerEdition();
    Edition Compare(TDokuKnoten &chapter, const QString &folder) const;
    bool IsSameFolder(const Edition &edition) const;
    bool IsKnownFolder(const Edition &edition) const;
    bool IsNewEdition() const;
    std::optional<bool> AskWhetherToReplace() const;
    TDokuKnoten &ChooseChapter();
    void ChoosePoolFolder();
    TBasisDokument::PoolPlace GetPlace(const QString &path) const;
    TBasisDokument::PoolPlace TakePlace(const QString &path);
    bool TakeSameDocument(const QString &path, TBasisDokument &document);
    void AddErrors(const TCVErrorCascade &errors);

    TVakDbs &m_database;
    TDokuKnoten &m_topParent;
    const bool m_copyToPool;
    const int m_index;
    QString m_folder;
    QStringList m_files;      // that become documents
    QStringList m_otherFiles; // that these may need
    Edition m_former;
    bool m_isNewEdition = false;
    DocumentSources m_sources;
    QString m_poolFolder;
    QHash<QString, QString> m_takenPlaces; // of documents there, by their path in capitals
    std::vector<TDokuKnoten *> m_chapters; // from that of the folder to the current one
    std::optional<bool> m_reuseForAll;
    QSet<QString> m_toldErrors;
};
