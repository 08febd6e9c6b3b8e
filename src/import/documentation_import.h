#pragma once

#include "import/import_order.h"

#include "catalog/document_record.h"

class TVisObject;

namespace Settings
{
// What the author chose last. The files of service information are divided as the others.
inline const QString documentationImportKey = u"Plugin\\BrannokStart\\Import\\Documentation"_s;
inline const ImportKeys documentationFiles{.files = documentationImportKey + u"\\FileNames"_s,
                                           .format = documentationImportKey + u"\\FelderAscii"_s};
inline const ImportKeys serviceInfoFiles{.files = documentationImportKey + u"\\TEISEI"_s};
inline const Setting<QString> documentationPlants{documentationImportKey + u"\\Enum\\Werk"_s};
inline const Setting<QString> documentationSeries{documentationImportKey + u"\\Enum\\Baureihe"_s};
inline const Setting<QString> documentationTypes{documentationImportKey + u"\\Enum\\Dokumentenart"_s};
inline const Setting<bool> documentsOpenOutside{documentationImportKey + u"\\ExtView"_s, false};
inline const Setting<bool> onlyKnownDocuments{documentationImportKey + u"\\CreateOnlyWithID"_s, false};
inline const Setting<bool> deleteAllChapters{documentationImportKey + u"\\DeleteOld"_s, false};
} // namespace Settings

struct DocumentationOptions {
    // The enumerations that name the plants, the series and the types of documents.
    QString plants;
    QString series;
    QString documentTypes;
    bool isExternalView = false;     // how the documents open
    bool onlyKnownDocuments = false; // others get no entry
    bool deletesAllChapters = false; // not only those of the series in the files
};

// Makes the machines' documentation anew from files with fixed columns. Each row of the uses has a plant, two product
// levels, a series and a type of documents, which become chapters below each other, and the numbers of a document in
// all languages. The files of service information say for technical information which service information belongs to
// it; that is shown only below it.
class DocumentationImport
{
public:
    // What is given must live as long.
    DocumentationImport(ImportRun &run, TVisObject &values, const ImportTable &uses, const ImportTable &serviceInfos,
                        const DocumentationOptions &options);

    // Within the run's transaction. False when it has to be undone.
    bool Execute();

private:
    struct Document {
        QString title; // empty when there is no such document, or it has none
        QString plant;
        QString level;
        bool isKnown = false;
        bool isReported = false; // as missing
    };
    struct Chapter {
        int lastNumber = 0;     // of its entries
        bool isStored = false;  // some of them were there before those of the current series
        TVakRecords newEntries; // of the current series, not stored yet
    };
    // An entry that leads from one chapter to another.
    struct Link {
        QString from;
        QString to;
        QString documentType = {};
        QString plant = {};
    };

    bool DocumentRow(int row, const QStringList &cells);
    bool CheckUse(int row, const QStringList &cells);
    void GroupRow(const QStringList &group);
    void DeleteOldDocumentation(const QString &series);
    bool HasLink(const QString &language, const Link &link, bool fromAnywhere);
    void EnsureLink(const QString &language, const Link &link, const std::function<QString()> &getText,
                    bool fromAnywhere = true);
    QString GetTokenText(const QString &enumeration, const QString &token, const QString &language);
    QString ProductText(const QString &key, const QString &language);

    Document &LookupDocument(const QString &language, const QString &number);
    TVakRecords DocumentEntryWithFallback(const QString &language, const QStringList &cells);
    void DocumentEntry(TVakRecords &entries, TVakRecord entry, const QString &number, const QString &documentLanguage);
    void AddServiceInfo(TVakRecords &entries, TVakRecord entry, const QString &number);

    Chapter &GetChapter(const LocalizedKey &key);
    void StoreEntries();
    void RenumberChapter(const LocalizedKey &key);

    ImportRun &m_run;
    TVakDbs &m_database;
    TVisObject &m_values;
    const ImportTable &m_uses;
    const ImportTable &m_serviceInfos;
    const DocumentationOptions &m_options;
    const QStringList m_languages;
    QStringList m_storedLanguages; // of the chapters that were there before
    QHash<QString, QString> m_serviceOfTechnical;
    QSet<QString> m_serviceNumbers;
    QSet<QString> m_missedTechnical; // behind an empty row
    QSet<QString> m_loggedTechnical;
    QSet<QStringList> m_rows; // equal ones count once
    QStringList m_group;      // plant, product levels and series of the current rows
    QSet<QString> m_series;
    QSet<QStringList> m_links; // known to be there
    QHash<QStringList, Document> m_documents;
    QHash<LocalizedKey, Chapter> m_chapters;
    QSet<LocalizedKey> m_changedChapters; // have new entries that are not stored yet
    QSet<LocalizedKey> m_mixedChapters;   // have old and new entries
    QStringList m_warnings;
};

// Empty when all enumerations are chosen.
QString FindEnumerationProblem(TVakDbs &database, const DocumentationOptions &options);

struct DocumentationImportOrder : ImportOrder {
    void Check(TVakDbs &database, QStringList &problems) const override;
    bool Import(ImportRun &run) const override;

    ImportTable uses;
    ImportTable serviceInfos{.isRequired = false};
    DocumentationOptions options;

protected:
    std::vector<const ImportTable *> GetTables() const override { return {&uses, &serviceInfos}; }
};
DocumentationImportOrder LoadDocumentationImportOrder(TVakConfig &config);
