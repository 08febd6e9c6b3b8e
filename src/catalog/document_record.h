#pragma once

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

// Copies a document file with everything that it refers to; filled by the folder that reads documents. The default
// copies the file alone. Raises CVException; what did not stop it is added to the messages.
using DocumentFileCopier =
    std::function<void(TVakDbs &database, const QString &source, const QString &target, QStringList &messages)>;
DocumentFileCopier &GetDocumentFileCopier();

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

    static std::vector<TBasisDokument> FindDocumentsByFile(TVakDbs &database, const QString &file,
                                                           const QString &language);

    // These make this record the new document, or the one that is there already for the same file, and tell in Errors
    // what did not work; then there is no document. RegisterFile raises instead.
    void ImportFile(TVakDbs &database, const QString &file, const QString &language);
    // The file keeps its place below the folder. Raises CVException for a file outside it.
    void ImportFileUnderBase(TVakDbs &database, const QString &baseFolder, const QString &file,
                             const QString &language);
    void RegisterFile(TVakDbs &database, const QString &file, const QString &language);
    // Whether the pool has this very file as a document.
    static bool FindSameDocument(TVakDbs &database, const QString &file, const QString &language,
                                 TBasisDokument &found);

protected:
    void UpdateReferences(TVakDbsBase &database) override;
    void DeleteReferences(TVakDbsBase &) override {}

private:
    void Import(TVakDbs &database, const QString &file, const QString &language, const QString &pathInPool,
                bool isInPool);
    bool CheckPool(TVakDbs &database);
};
