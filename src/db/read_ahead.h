#pragma once

#include "db/model/record.h"

#include <span>

class TVakDbsBase;

// Reads with a few queries what is about to be asked for row by row: on a server each question costs a journey. While
// it lives, GetRecord and GetRecords of the database are answered from it where it has read the keys. So it lives only
// while nobody writes these rows: for the time in which a list is filled, or a catalogue copied.
class ReadAhead
{
public:
    explicit ReadAhead(TVakDbsBase &database);
    ~ReadAhead();
    ReadAhead(const ReadAhead &) = delete;
    ReadAhead &operator=(const ReadAhead &) = delete;

    // Runs the work once more after all that it asks for was read, see ReadFor.
    static void Run(TVakDbsBase &database, const std::function<void()> &work);

    // Each key has a value for each of the fields.
    void Read(const QString &table, const QStringList &keyFields, const QList<QStringList> &keys);
    // Runs the work until all that it asks for was read, which is noted meanwhile and answered with no rows. So it must
    // only read, keep nothing from one run to the next, and take rows that are missing.
    void ReadFor(const std::function<void()> &work);

    // Null when the database has to be asked.
    const TVakRecords *Find(const QString &table, const QStringList &keyFields, const QStringList &keyValues);

private:
    struct Question {
        QString table;
        QStringList keyFields;
        bool operator==(const Question &) const = default;
        friend size_t qHash(const Question &question, size_t seed = 0)
        {
            return qHashMulti(seed, question.table, question.keyFields);
        }
    };
    using Answers = QHash<QStringList, TVakRecords>;

    using PlaceFor = std::function<QString(const QString &value)>; // notes a parameter

    void ReadBlock(const Question &question, std::span<const QStringList> keys, Answers &answers);
    QString GetListSql(const Question &question, const QList<QStringList> &keys, const PlaceFor &placeFor) const;
    // For H2, which looks through all rows for lists of several fields, but finds each of joined keys by an index.
    QString GetJoinSql(const Question &question, const QList<QStringList> &keys, const PlaceFor &placeFor) const;

    TVakDbsBase &m_database;
    ReadAhead *const m_outer;
    QHash<Question, Answers> m_answers;
    bool m_isNoting = false;
    QHash<Question, QList<QStringList>> m_noted;
};
