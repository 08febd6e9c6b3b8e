#pragma once

#include "search/fulltext_index.h"

// Keeps full-text indexes up to date. Only the texts of documents are taken whose file is not older than their entry in
// the index; those with the mark D_NOFULTXT have no entry. What is wrong with a document becomes a message of the
// report, and the run goes on. A run that is cancelled keeps what it has done.

struct FulltextTarget {
    QString folder;
    QString password;
    bool ownProcess = false;
};

// Brings the entries of these documents up to date, in any index: when a catalogue is copied, in that of the copy. The
// reference is another index whose entries are as good. False, with a message, when the index cannot be written.
bool UpdateFulltextIndex(TVakDbs &database, const FulltextTarget &target, const QList<LocalizedKey> &documents,
                         RunReport &report = RunReport::None(), TCVLucene *reference = nullptr);

// The same for all documents of the catalogue in its own index; entries of others go.
bool UpdateCatalogueIndex(TVakDbs &database, RunReport &report = RunReport::None());
// Takes all texts anew, into a new index that replaces the former one in the end. It has this password from then on, or
// is not encrypted when that is empty.
bool RebuildCatalogueIndex(TVakDbs &database, const QString &password, RunReport &report = RunReport::None());
// How many of these documents the catalogue's own index does not know as they are now.
int CountUnread(TVakDbs &database, const QList<LocalizedKey> &documents);
