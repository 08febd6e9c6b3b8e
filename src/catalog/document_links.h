#pragma once

#include "db/catalogue_db.h"
#include "db/model/chapter_position.h"

// What the documents and chapters of the catalogue are linked to. With applyFilter only rows that the database's record
// filter shows are found; where it tests documents, a row whose document it hides counts as hidden.

// The rows of DOKULINK that have exactly these values.
struct DocumentLinkKey {
    QString language;
    VersionedKey module;
    VersionedKey part = {};
    VersionedKey node = {u"0"_s}; // links of items; otherwise the node of links that they lie in
};
TVakRecords ReadDocumentLinks(TVakDbs &database, const DocumentLinkKey &key, bool applyFilter);

// Whether an entry of a parts list has documents: those of the part in that assembly, else those of the part, else
// those of the second assembly. The text names the only document, or says that there are several.
bool FindDocumentsForItem(TVakDbs &database, const DocumentLinkKey &item, const VersionedKey &secondModule,
                          bool applyFilter, QString &text);

// Never empty: the link's own text, the title of the document or the name of its file.
QString GetDokuLinkTitle(TVakDbs &database, const TVakRecord &link);

// The entries of a chapter in their order.
TVakRecords ReadChapterEntries(TVakDbs &database, const QString &language, const VersionedKey &node, bool applyFilter);
// Those of all chapters of a language at once, by chapter, in no special order; what the filter hides is not among
// them.
QHash<VersionedKey, TVakRecords> ReadEntriesOfLanguage(TVakDbs &database, const QString &language);
// The entries of a chapter in no special order, each with the row of DOKU that it shows; its values are empty where
// there is none.
struct ChapterDocuments {
    TVakRecords entries;
    TVakRecords documents;
};
ChapterDocuments ReadChapterDocuments(TVakDbs &database, const QString &language, const VersionedKey &node,
                                      bool applyFilter);

// All chapter entries through which a place is reached: the entry itself or those that open the node, those that open
// their chapters, and so on up to the top. Every chapter is visited once.
TKapitelVerwendung GetChapterUsage(TVakDbs &database, const TDokuKapitelPosition &start, bool applyFilter);
// The same for a document; with a node version only from chapters of that version on.
TKapitelVerwendung GetChapterUsageOfDocument(TVakDbs &database, const QString &language, const VersionedKey &document,
                                             const std::optional<QString> &nodeVersion, bool applyFilter);

// Documents that the program itself serves to the browser.
bool IsLocalDocumentUrl(const QString &url);
// The path of the file below the server's root, empty for other addresses: http://127.0.0.1:3000/C:/docs/a.htm gives
// C:\docs\a.htm.
QString GetLocalDocumentPath(const QString &url);

// Reads lists such as "number$$version;number$$version" into four columns.
T2DStringArray ParseDocumentList(const QString &text);
