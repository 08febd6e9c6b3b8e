/*
 * Leaves a trace in a key-value table when a row gets a new key, so that whoever still has the row
 * open under its old key can find it again. NoteRename stores the new key under a hash of the
 * table and the old key, and FollowRename goes from trace to trace up to the last key. RenameWatch
 * compares the traces before and after a longer task and names what was renamed meanwhile.
 */
#include "db/renames.h"

#include "base/ciphers.h"
#include "base/translation.h"
#include "db/data_record.h"

#include <QUrl>

namespace
{
const QString keyValues = u"KEYVALUE"_s;
const QString keyField = u"KV_KEY"_s;
const QString mark = u"Renamed"_s;

// The table holds 50 letters each, so a long key takes several rows. The last one has room left.
constexpr qsizetype rowLength = 50;

QString TraceOf(const QString &table, const QStringList &key, int part)
{
    // The tabs keep the keys "AB", "C" and "A", "BC" apart. The hash has 40 letters however long
    // the key is, so the result has 48 for parts 0 to 9.
    const QByteArray former = (table + u'\t' + key.join(u'\t')).toUtf8();
    return mark + QString::number(part) + QString::fromLatin1(Sha1Digest(former).toHex());
}

// The next key; empty when there is no trace, or only one from before the row was written that people had open: it
// belongs to another row with that key.
QStringList ReadTrace(TVakDbsBase &database, const QString &table, const QStringList &key, const QString &rowStamp)
{
    QString text;
    // A full row means that another follows: 120 letters are read as 50, 50 and 20, and the short
    // one ends the loop.
    for (int part = 0; text.size() == part * rowLength; ++part) {
        TVakRecord row;
        if (!database.GetRecord(row, keyValues, {keyField}, {TraceOf(table, key, part)}) ||
            row.ValueOrEmpty(u"T_STAMP"_s) < rowStamp)
            return {};
        text += row.ValueOrEmpty(u"KV_VALUE"_s);
    }
    return QUrl::fromPercentEncoding(text.toLatin1()).split(u'\t');
}

// Each with the new number at its end.
QStringList ListTraces(TVakDbsBase &database)
{
    TVakRecords rows;
    if (database.TableExists(keyValues))
        database.GetAllRecords(rows, keyValues);
    QStringList traces;
    for (const TVakRecord &row : rows) {
        // Part 0 stands for the whole trace, so a long key is counted once.
        if (row.Value(keyField).startsWith(mark + u'0'))
            traces << row.Value(keyField) + row.Value(u"T_STAMP"_s) + u'\t' +
                          QUrl::fromPercentEncoding(row.Value(u"KV_VALUE"_s).toLatin1()).section(u'\t', 0, 0);
    }
    return traces;
}
} // namespace

void NoteRename(TVakDbsBase &database, const QString &table, const QStringList &from, const QStringList &to)
{
    // The new key now belongs to a living row. If A became B and then A again, the old trace from
    // A would send FollowRename round in a circle.
    ForgetRename(database, table, to);
    const QString text = QString::fromLatin1(QUrl::toPercentEncoding(to.join(u'\t')));
    // With exactly 50 letters an empty second row is written, which tells ReadTrace where the text
    // ends.
    for (int part = 0; part * rowLength <= text.size(); ++part)
        database.WriteKeyValue(TraceOf(table, from, part), text.mid(part * rowLength, rowLength));
}

void ForgetRename(TVakDbsBase &database, const QString &table, const QStringList &key)
{
    // Part 0 is enough, as ReadTrace starts there and gives up without it.
    if (database.TableExists(keyValues))
        database.DeleteRecords(keyValues, {keyField}, {TraceOf(table, key, 0)});
}

QStringList FollowRename(TVakDbsBase &database, const TVakDatenSatz &row)
{
    if (!database.TableExists(keyValues))
        return {};
    // The key as it was loaded, since the one in the row may have been edited.
    const TVakRecord &loaded = row.GetOriginalRecord();
    const QStringList former = loaded.GetValueList(row.GetKeyFields());
    QString stamp = loaded.ValueOrEmpty(u"T_STAMP"_s);
    TVakRecord present;
    if (database.GetRecord(present, row.GetTableName(), row.GetKeyFields(), former)) {
        // The same stamp means that the row is still there unchanged, so there is nothing to
        // follow.
        if (present.ValueOrEmpty(u"T_STAMP"_s) == stamp)
            return {};
        stamp += u'0'; // of the same moment, the trace can be older than this row
    }
    QStringList found;
    // From A by B to C, found ends as C, the last key that a trace led to.
    for (QStringList key = former; !key.isEmpty();) {
        key = ReadTrace(database, row.GetTableName(), key, stamp);
        if (!key.isEmpty())
            found = key;
    }
    // The row may have been deleted after its last renaming.
    return !found.isEmpty() && database.RecordExists(row.GetTableName(), row.GetKeyFields(), found) ? found
                                                                                                    : QStringList();
}

bool IsRenameTrace(const TVakRecord &row)
{
    return row.ValueOrEmpty(keyField).startsWith(mark);
}

void ForgetAllRenames(TVakDbsBase &database)
{
    if (database.TableExists(keyValues))
        database.DeleteRecordsLike(keyValues, {keyField}, {mark + u'%'});
}

// Has to be created before the work starts, as only later traces are reported.
RenameWatch::RenameWatch(TVakDbsBase &database) : m_database(database), m_before(ListTraces(database)) {}

QString RenameWatch::GetWarning() const
{
    const QSet<QString> before(m_before.begin(), m_before.end());
    QStringList numbers;
    for (const QString &trace : ListTraces(m_database)) {
        // The stamp is part of the text, so a trace that was written anew counts as well.
        if (!before.contains(trace))
            numbers << trace.section(u'\t', 1);
    }
    numbers.removeDuplicates();
    if (numbers.isEmpty())
        return {};
    return WideFormatText(TranslateWideText(u"!!Inzwischen wurde umbenannt: %s. Zeichnungen, Preise oder Seiten davon "
                                            "können fehlen. Bitte wiederholen Sie den Vorgang."_s),
                          {numbers.join(u", "_s)});
}
