#pragma once

#include "db/db_base.h"

#include <QElapsedTimer>

// The indexes that speed up searches. They are built while people work, by any of the programs that share the
// catalogue; until a new index is complete searches do without.

enum IndexBuildMode : quint8 {
    ibKeepValid = 0, // leaves a valid index alone, and one that another program builds
    ibAlways = 1,    // takes over from another program
    ibAsk = 2        // the same, but asks first
};

// Builds the index of the part numbers, when the catalogue has one, and that of the assembly hierarchy; clearOld builds
// the latter anew instead of changing what is different. False, with a message, unless the indexes are valid
// afterwards.
bool CreateSearchIndexes(TVakDbsBase &database, bool clearOld, IndexBuildMode mode,
                         RunReport &report = RunReport::None());

// One build of one index, with its progress and messages. Marks in the table KEYVALUE tell all programs who builds; who
// loses them to another program stops and leaves the index as it was.
class IndexBuild
{
public:
    using KeyValues = std::vector<std::pair<QString, QString>>;

    // The marks are named name + "Key" and name + "CreateIdentifier". The report must live as long as the build.
    IndexBuild(TVakDbsBase &database, const QString &name, RunReport &report);

    // Runs the build, which ends with Save, between its marks. What it raises becomes a message. True when the index is
    // valid afterwards.
    bool Run(IndexBuildMode mode, const std::function<void()> &build);
    // Writes the index and, with it, the settings and the mark that it is valid: all in one transaction. What was
    // written before the user cancelled stays, without the mark, for the next build.
    void Save(const KeyValues &settings, const std::function<void()> &write);

    const QString &GetIdentifier() const { return m_identifier; }
    // By the user or by another program.
    bool Cancelled();
    // Reads the marks, which Cancelled follows only from time to time.
    bool IsStillCreator();
    void Message(const QString &text, TMessageLogType kind = mlNormal) const;
    // A message, too. The positions that follow are rows read, or go to count.
    void StartStep(const QString &text, qsizetype count = 0);
    void Count(qint64 rows);
    void Position(qsizetype position) { m_report.Position(position); }

private:
    void WriteMarks(const QString &state, const QString &identifier);

    TVakDbsBase &m_database;
    const QString m_stateKey;
    const QString m_identifierKey;
    RunReport &m_report;
    QString m_identifier;
    QElapsedTimer m_sinceOwnerCheck;
    bool m_cancelled = false;
    bool m_saved = false;
};
