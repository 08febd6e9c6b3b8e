/*
 * Turns the text files of a folder into records held in memory, and inserts such records into a
 * database in one transaction. ReadFile goes through the lines and keeps the current table, its
 * columns and its fixed values; from a line of cells ReadRow builds a record, which CountRow
 * numbers and AddRecord checks and stores. Texts in several languages branch off into rows of the
 * text table on the way. Counters and known keys last over all files, so the order of the files
 * decides which numbers are given.
 */
#include "db/sample_reader.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/string_lists.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "db/db_base.h"

namespace
{
const QString textTable = u"SPRACHE"_s;

class SampleReader
{
public:
    SampleReader(const QString &folder, const TVakDataBaseDescription &description)
        : m_folder(folder), m_description(description)
    {
    }

    void ReadFile(const QString &fileName);
    SampleTables &&Take() { return std::move(m_tables); }

private:
    // Takes the place from m_fileName and m_line. Since it does not return, callers use what they
    // have just tested, such as m_table, without another check.
    [[noreturn]] void Fail(const QString &message, const QString &value = {}) const;
    void BeginTable(const QString &name);
    void CheckColumn(const QString &column) const;
    void ReadRow(const QStringList &cells);
    QString CellValue(const QString &column) const;
    QString FieldValue(const TVakDataBaseField &field);
    QString StoreTexts(const TVakDataBaseField &field);
    void CountRow(TVakRecord &record);
    void CheckValue(const TVakDataBaseField &field, const QString &value) const;
    void AddRecord(const TVakDataBaseTable &table, TVakRecord record);

    const QString m_folder;
    const TVakDataBaseDescription &m_description;
    SampleTables m_tables;
    QSet<QStringList> m_keys;         // of all rows, each with its table
    QHash<QStringList, int> m_counts; // the last running number, by table and the other key fields
    QHash<QString, int> m_textCounts; // the last text number, by field

    // Where reading stands
    QString m_fileName;
    int m_line = 0;
    const TVakDataBaseTable *m_table = nullptr;
    QStringList m_columns; // empty until the line that names them
    // Values for columns that a row leaves empty. They hold until the next table heading and reach
    // only the rows below them.
    QMap<QString, QString> m_fixed;
    QMap<QString, QString> m_row;
};

void SampleReader::Fail(const QString &message, const QString &value) const
{
    throw CVException(u"%1, %2: "_s.arg(UniExtractFileName(m_fileName)).arg(m_line) +
                      WideFormatText(TranslateWideText(message), {value}));
}

void SampleReader::ReadFile(const QString &fileName)
{
    static const QRegularExpression heading(u"^\\[(\\w+)\\]$"_s);
    static const QRegularExpression fixedValue(u"^(\\w+(?::\\w+)?)\\s*=\\s*(.*)$"_s);
    m_fileName = fileName;
    m_line = 0;
    m_table = nullptr;
    QByteArray content;
    ReadFileToString(fileName, content);
    for (const QByteArray &bytes : content.split('\n')) {
        // Blank lines and remarks are counted too, so that a message names the line as an editor
        // shows it.
        ++m_line;
        const QString line = QString::fromUtf8(bytes).trimmed();
        if (line.isEmpty() || line.startsWith(u'#'))
            continue;
        if (const auto match = heading.match(line); match.hasMatch()) {
            BeginTable(match.captured(1));
            continue;
        }
        if (!m_table)
            Fail(u"!!Hier fehlt der Name der Tabelle, zum Beispiel [MAT]"_s);
        // Tested before the line is split, so fixed values can stand above the column names or
        // between rows; a later one replaces an earlier one of the same name.
        if (const auto match = fixedValue.match(line); match.hasMatch()) {
            CheckColumn(match.captured(1));
            m_fixed[match.captured(1)] = match.captured(2);
            continue;
        }
        QStringList cells = line.split(u'|');
        for (QString &cell : cells)
            cell = cell.trimmed();
        if (m_columns.isEmpty()) {
            for (const QString &column : std::as_const(cells))
                CheckColumn(column);
            m_columns = cells;
        } else {
            ReadRow(cells);
        }
    }
}

void SampleReader::BeginTable(const QString &name)
{
    m_table = m_description.FindTable(name);
    if (!m_table)
        Fail(u"!!Die Tabelle %s gibt es nicht"_s, name);
    m_columns.clear();
    m_fixed.clear();
}

void SampleReader::CheckColumn(const QString &column) const
{
    // For "NAME:DE" the field is NAME. The part after the colon is allowed for fields in several
    // languages alone, and is not checked itself.
    const TVakDataBaseField *field = m_table->FindField(column.section(u':', 0, 0));
    if (!field || (column.contains(u':') && !field->MehrSprachig))
        Fail(u"!!Die Spalte %s gibt es nicht"_s, column);
}

void SampleReader::ReadRow(const QStringList &cells)
{
    // Fewer cells are allowed, the missing ones count as empty. A bar at the end makes one cell
    // more: "A|B|" has three.
    if (cells.size() > m_columns.size())
        Fail(u"!!Die Zeile hat mehr Werte als Spalten"_s);
    m_row.clear();
    for (qsizetype i = 0; i < cells.size(); ++i)
        m_row[m_columns[i]] = cells[i];

    TVakRecord record;
    for (const TVakDataBaseField &field : m_table->fields) {
        if (field.GetName() != "T_STAMP"_L1)
            record.SetValue(field.GetName(), FieldValue(field));
    }
    // Has to come first: AddRecord compares whole keys, and the running number is part of them.
    CountRow(record);
    AddRecord(*m_table, std::move(record));
}

// A value that the row leaves out is the fixed one, in which "{COLUMN}" stands for another value of the row.
QString SampleReader::CellValue(const QString &column) const
{
    const QString cell = m_row.value(column);
    QString value = cell.isEmpty() ? m_fixed.value(column) : cell;
    // Braces in a cell of the row itself stay as they are. With NR 4711 in the row, the fixed
    // value "{NR}.png" becomes "4711.png"; a name found neither in the row nor among the fixed
    // values is left standing.
    if (cell.isEmpty() && value.contains(u'{')) {
        for (const QString &name : m_row.keys() + m_fixed.keys())
            value.replace(u'{' + name + u'}', m_row.value(name).isEmpty() ? m_fixed.value(name) : m_row.value(name));
    }
    // Comes last, so the signs for line ends also work in values put in for braces.
    return value.replace(u"\\n"_s, u"\r\n"_s).replace(u"\\r"_s, u"\r"_s).replace(u"\\l"_s, u"\n"_s);
}

QString SampleReader::FieldValue(const TVakDataBaseField &field)
{
    QString value = CellValue(field.GetName());
    // A value given without a language is taken as the text number itself.
    if (field.MehrSprachig && value.isEmpty())
        return StoreTexts(field);
    if (field.GetFieldType() == dtBlob && !value.isEmpty()) {
        // Names are written with "/", because CellValue has already turned a backslash before n, r
        // or l into a line end. The record then holds the whole path, which WriteSampleTables
        // passes on.
        value = m_folder + u'\\' + value.replace(u'/', u'\\');
        if (!IsExistingFile(value))
            Fail(u"!!Die Datei %s gibt es nicht"_s, value);
    }
    return value;
}

// Returns the number under which the texts are stored; empty without texts.
QString SampleReader::StoreTexts(const TVakDataBaseField &field)
{
    const QString owner = m_table->name + u'.' + field.GetName();
    const TVakDataBaseTable *table = m_description.FindTable(textTable);
    QString number;
    QStringList columns = m_row.keys() + m_fixed.keys();
    // A column both in the row and among the fixed values would otherwise add its text twice under
    // the same number.
    columns.removeDuplicates();
    columns.sort();
    for (const QString &column : std::as_const(columns)) {
        if (!column.startsWith(field.GetName() + u':'))
            continue;
        const QString text = CellValue(column);
        if (text.isEmpty())
            continue;
        // The number is drawn at the first text found and shared by all languages of the field; a
        // row without texts uses up none.
        if (number.isEmpty())
            number = IntToStr5(++m_textCounts[owner]);
        AddRecord(*table, {{u"S_FELD"_s, owner},
                           {u"S_SPRACH"_s, column.section(u':', 1)},
                           {u"S_TEXTNR"_s, number},
                           {u"S_BENENN"_s, text},
                           {u"S_TEXTID"_s, {}}});
    }
    return number;
}

// Rows keep their order: when the last key field is a running number and the row gives none, it gets the next one.
void SampleReader::CountRow(TVakRecord &record)
{
    QStringList key = m_description.GetPrimaryKeyFields(m_table->name);
    if (key.isEmpty() || !key.last().endsWith("LFDNR"_L1))
        return;
    const QString field = key.takeLast();
    if (record.Value(field).isEmpty()) {
        // Counts separately for each combination of the other key fields: two rows of A get 1 and
        // 2, the first of B gets 1 again. A number written in the file does not move the counter,
        // and a counted row that meets it is refused as a duplicate.
        record.SetValue(field, IntToStr5(++m_counts[QStringList(m_table->name) + record.GetValueList(key)]));
    }
    for (const QString &name : record.Names()) {
        if (name.endsWith("_SEQNR"_L1) && record.Value(name).isEmpty())
            record.SetInt64Value(name, record.Value(field).toInt());
    }
}

void SampleReader::CheckValue(const TVakDataBaseField &field, const QString &value) const
{
    switch (field.GetFieldType()) {
    case dtMemo:
    case dtBlob:
    case dtPicture:
    case dtEnumSet:
        return;
    case dtInteger:
        if (!value.isEmpty() && !IsIntegerText(value))
            Fail(u"!!%s ist keine ganze Zahl"_s, value);
        return;
    default:
        if (value.size() > field.GetSize())
            Fail(u"!!\"%s\" ist zu lang für die Datenbank"_s, value);
    }
}

void SampleReader::AddRecord(const TVakDataBaseTable &table, TVakRecord record)
{
    for (const TVakDataBaseField &field : table.fields)
        CheckValue(field, record.ValueOrEmpty(field.GetName()));
    const QStringList key = record.GetValueList(m_description.GetPrimaryKeyFields(table.name));
    if (!key.isEmpty()) {
        // The set grows with a new key; the same size means that the key was there. With the table
        // name in front, equal keys of two tables do not clash. Tables without a primary key are
        // not checked.
        const qsizetype before = m_keys.size();
        m_keys.insert(QStringList(table.name) + key);
        if (m_keys.size() == before)
            Fail(u"!!Der Schlüssel %s kommt schon vor"_s, key.join(u'/'));
    }
    m_tables[table.name].Add(std::move(record));
}
} // namespace

SampleTables ReadSampleTables(const QString &folder, const TVakDataBaseDescription &description)
{
    SampleReader reader(folder, description);
    QStringList files;
    FindFilesToList(files, folder, u"*.txt"_s);
    // Makes the running numbers the same on every run, whatever order the search gives.
    files.sort();
    for (const QString &file : std::as_const(files))
        reader.ReadFile(file);
    return reader.Take();
}

void WriteSampleTables(TVakDbsBase &database, const SampleTables &tables)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    QStringList warnings;
    DbTransaction transaction(database);
    for (const auto &[name, records] : tables) {
        QStringList blobFields;
        for (const TVakDataBaseField &field : description->FindTable(name)->fields) {
            if (field.GetFieldType() == dtBlob)
                blobFields << field.GetName();
        }
        // The copy loses the blob fields, since they hold file names and not contents; the
        // original keeps the names for the loop below, which finds the inserted rows by their
        // keys.
        TVakRecords rows = records;
        for (TVakRecord &row : rows) {
            for (const QString &field : std::as_const(blobFields))
                row.DeleteField(field);
        }
        database.InsertRecords(name, rows, &warnings);

        const QStringList keyFields = description->GetPrimaryKeyFields(name);
        for (const TVakRecord &record : records) {
            for (const QString &field : std::as_const(blobFields)) {
                if (const QString file = record.Value(field); !file.isEmpty())
                    database.WriteBlobFromFile(name, keyFields, record.GetValueList(keyFields), field, file, &warnings);
            }
        }
    }
    // Warnings of all tables are gathered first, so one message names them all. Throwing here
    // leaves before Commit.
    if (!warnings.isEmpty())
        throw CVException(JoinLines(warnings));
    transaction.Commit();
}
