#pragma once

#include "search/index_build.h"

#include "db/model/partslist_columns.h"

// Answers searches for parts without the database. For each configured field of MAT, and each language of its texts,
// the folder "MatIndex" has a compressed file with one line a part, in the same order in every file; the file IDS has
// the keys of the parts. With a protected database the files are enciphered.

class TVakMatSearchIndexCreator
{
public:
    // False, with a message, unless the index is valid afterwards.
    bool Execute(TVakDbsBase &database, IndexBuildMode mode, RunReport &report);
};

using TMatKey = VersionedKey;

class TMatKeys
{
public:
    // The parts that match all criteria, one for each column, with "*" and "?" and without regard to case. False when
    // there is no valid index or it does not cover the search: then the database has to answer.
    bool Search(TVakDbsBase &database, const TStuecklistenFelder &columns, const QString &language,
                const QStringList &criteria);
    int Count() const { return int(m_keys.size()); }
    const TMatKey &GetKey(int index) const { return m_keys.at(index); }

private:
    QList<TMatKey> m_keys;
};
