#pragma once

#include "search/fulltext_index.h"

struct FoundText {
    QString key; // in the index
    QString title;
};

// The search in the texts of the documents. It finds those that people could also open through the chapters, or from an
// assembly or part. They are in their language or, where that has none, in the fallback language, and fit the machine.
class TextSearch
{
public:
    explicit TextSearch(TVakDbs &database) : m_database(database) {}

    // Looks only in the documents of this node of the structure, as when the catalogue begins there; an empty one
    // stands for all.
    void SetStart(const VersionedKey &node) { m_start = node; }

    // The best first. Raises CVException when there is no index.
    std::vector<FoundText> Find(const QString &words);
    // Where the words stand that were searched last, as HTML.
    QString GetContext(const FoundText &text, int length);

private:
    void OpenIndex();
    void ReadDocuments();
    QList<LocalizedKey> ReadChapters();
    void ReadParts();
    void AddLinked(const QString &key);

    TVakDbs &m_database;
    VersionedKey m_start;
    VersionedKey m_readStart;
    std::optional<QHash<QString, QString>> m_titles; // of all documents that can be found, by key
    QHash<QString, TVakRecords> m_links;             // likewise, where only these may lead to one
    QList<VersionedKey> m_assemblies;                // to which the structure leads from the start
    QSet<VersionedKey> m_parts;                      // these and what lies in them, once that is asked
    std::unique_ptr<TCVLucene> m_index;
    QString m_words;
};
