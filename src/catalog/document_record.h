#pragma once

#include "catalog/document_copy.h"
#include "db/catalogue_db.h"
#include "db/data_record.h"

// Documents and chapters have a language beside their key.
struct LocalizedKey {
    QString language;
    VersionedKey key;

    bool IsEmpty() const { return key.IsEmpty(); } // the language alone names nothing
    bool operator==(const LocalizedKey &) const = default;
};
inline size_t qHash(const LocalizedKey &key, size_t seed = 0)
{
    return qHashMulti(seed, key.language, key.key);
}

// Below the pool, with a number when it is taken.
QString GetFreePoolFolder(TVakDbs &database, const QString &name);
// Below the folder; empty for a path elsewhere.
QString PathBelow(const QString &folder, const QString &path);

// A document of the catalogue, a row of DOKU, and how files become documents: copied into the document pool, or
// registered where they lie.
class TBasisDokument : public TVakDatenSatz
{
public:
    TBasisDokument() : TVakDatenSatz(u"DOKU"_s) {}
    TBasisDokument(const TBasisDokument &) = default;
    TBasisDokument &operator=(const TBasisDokument &) = default;

    LocalizedKey GetKey() const;
    LocalizedKey GetSavedKey() const;
    void SetKey(const LocalizedKey &key);
    bool LoadDocument(TVakDbsBase &database, const LocalizedKey &key);
    QString GetTitel() const { return GetRecord().ValueOrEmpty(u"D_TITEL"_s); }
    void SetTitel(const QString &title) { GetRecord().SetValue(u"D_TITEL"_s, title); }
    // Relative to the pool, a full path or a web address.
    QString GetFile() const { return GetRecord().ValueOrEmpty(u"D_FILE"_s); }
    void SetFile(const QString &file);

    bool IsUsedInChapters(TVakDbsBase &database) const;
    bool IsUsedInLinks(TVakDbsBase &database) const;
    bool IsReferenced(TVakDbsBase &database) const override
    {
        return IsUsedInChapters(database) || IsUsedInLinks(database);
    }
    bool IsValidKeyValue(const QString &, const QString &) const override { return true; }
    // Entries that have the document's title get the new one.
    void Update(TVakDbsBase &database, QStringList *warnings) override;
    // Raises: documents have no columns.
    QStringList GetColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns) const override;

    static std::vector<TBasisDokument> FindDocumentsByFile(TVakDbs &database, const QString &file,
                                                           const QString &language);

    // These make this record the document of a file, and tell in Errors what did not work; then there is no document.
    // The first two copy the file into the pool with all that it refers to, unless it lies there already.
    // The same file gives the same document again.
    void ImportFile(TVakDbs &database, const QString &file, const QString &language);
    // Always a new document; the file keeps its place below the folder. Raises CVException for a file outside it.
    void ImportFileUnderBase(TVakDbs &database, const QString &baseFolder, const QString &file,
                             const QString &language);
    // The same for a file that has its place in the pool already. What lies there is the former edition and is written
    // over, as are the files that the imported folder has for it.
    struct PoolPlace {
        QString path;
        QString importedFolder;
    };
    void ImportFileTo(TVakDbs &database, const QString &file, const QString &language, const PoolPlace &place);
    // A new edition of the file, for a document that is stored: number and title stay, and with them all links. An
    // empty place leaves the file where it is.
    void ShowNewEdition(TVakDbs &database, const QString &file, const PoolPlace &place);
    // The same for a single file. Where others may need what lies beside the former one, it gets a new place.
    void ReplaceFile(TVakDbs &database, const QString &file, bool copyToPool);
    // The pages to which that of this document leads and which the catalogue does not have.
    QStringList FindMissingPages(TVakDbs &database, const QString &file) const;
    // The file stays where it is. Raises when it cannot be stored.
    void RegisterFile(TVakDbs &database, const QString &file, const QString &language);
    // Whether the pool has this very file as a document: whoever asks before ImportFileUnderBase can take that one.
    // Raises CVException for a file outside the folder.
    static bool FindSameDocumentUnderBase(TVakDbs &database, const QString &baseFolder, const QString &file,
                                          const QString &language, TBasisDokument &found);
    void TakeOverDocument(const TBasisDokument &found) { CopyFrom(found); }

protected:
    void UpdateReferences(TVakDbsBase &database) override;
    void DeleteReferences(TVakDbsBase &) override {}

private:
    static bool SameDocumentExists(TVakDbs &database, const QString &file, const QString &language,
                                   TBasisDokument &found);
    bool CheckPool(TVakDbs &database);
    // The record names the document and the place of its file in the pool.
    void InsertWithFile(TVakDbs &database, const QString &file, const DocumentCopyOptions &options);
    bool CopyIntoPool(TVakDbs &database, const QString &file, const DocumentCopyOptions &options);
    bool CheckFileFits(TVakDbs &database, const QString &path);
    // Runs the import; a failure leaves no document, only its language.
    void Protected(TVakDbs &database, const QString &language, const std::function<void()> &import);
    void ForgetDocument(TVakDbs &database, const QString &language);
};
