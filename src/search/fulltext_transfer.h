#pragma once

#include "search/fulltext_index.h"

class TVakConfig;

// Full-text indexes on their way between catalogues.

// Whoever shares the folder above can go on with what is written into this one meanwhile: Java gives its files to this
// user alone. And an index that is copied over another one takes its place, as with next year's edition: the files that
// tell where it begins, and whether it has a password, are always there under the same names. Lucene counts up instead,
// and reads the highest number.
class SharedIndex
{
public:
    explicit SharedIndex(const QString &folder);
    ~SharedIndex();
    Q_DISABLE_COPY_MOVE(SharedIndex)

private:
    const QString m_folder;
};

// Changes the index of a catalogue while no other program does, and mends what one left behind that was killed. With
// rebuild a new index is written into another folder and takes the place of the former in one step, if that succeeded.
// What else lies in the folder stays there.
bool ChangeIndex(const QString &folder, bool rebuild, RunReport &report,
                 const std::function<bool(const QString &folder)> &write);

// An empty one stands for an index that is not encrypted.
void StoreFulltextPassword(TVakConfig &config, const QString &password);

// Gives the copy of a catalogue an index with the documents that it has: that of the source, without the others.
class TVakCopyLuceneWorker
{
public:
    explicit TVakCopyLuceneWorker(TVakConfig &sourceConfig) : m_sourceConfig(sourceConfig) {}

    QString TargetFolder;                                // of the new index
    QString Password;                                    // likewise
    TVakConfig *TargetConfig = nullptr;                  // learns the password when it is another one than the source's
    std::function<bool(const QString &key)> OnAcceptKey; // whether the copy has the document; without it all
    // Of the catalogue that an update is for: the update gets only documents that are new or changed there.
    QString ReferenceFolder;

    // False when the index is not what it should be, or the user has cancelled; then there is none.
    bool Run(RunReport &report = RunReport::None());

private:
    // Whether the copy gets this document of an open index.
    using Selection = std::function<bool(const QString &key, TCVLucene &source)>;

    // These return how many documents the copy has; nothing when something failed.
    std::optional<qsizetype> Prune(const QString &source, const Selection &belongs, RunReport &report) const;
    std::optional<qsizetype> Rebuild(TCVLucene &source, const Selection &belongs, RunReport &report) const;

    TVakConfig &m_sourceConfig;
};

// Brings the index of an update into that of the installed catalogue, whose former texts of these documents go.
class TVakMergeLuceneWorker
{
public:
    QString TargetPath; // of the installed index
    QString SourcePath; // of the update's index, which has the same password
    QString Password;
    bool External = false; // in a process of its own

    // False when the installed index has stayed as it was.
    bool Run(RunReport &report = RunReport::None());
};
