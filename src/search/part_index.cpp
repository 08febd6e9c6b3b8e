/*
 * Keeps the searchable columns of the part table in compressed text files and searches these in
 * place of the database. Line n belongs to the same part in all files of a build, the one with the
 * keys included, and Search reads them side by side on this ground. PartIndexWriter reads the
 * parts in batches and puts the finished files in place of the former ones; only then does
 * IndexBuild::Save store the identifier of the build. Each file carries that identifier in its
 * first line, and a reader refuses a file with another one. Whenever the files cannot answer,
 * Search returns false.
 */
#include "search/part_index.h"

#include "base/ciphers.h"
#include "base/compression.h"
#include "base/file_system.h"
#include "base/text_files.h"
#include "base/wide_text.h"
#include "db/catalogue_selects.h"
#include "db/database_setup.h"

#include <QBuffer>

namespace
{
const QString keysName = u"IDS"_s;
const QString numberField = u"M_MATNR"_s;
const QString versionField = u"M_VER"_s;

QString GetMatIndexFolder(TVakConfig &config)
{
    return config.ExpandRelativePath(u"MatIndex"_s);
}

// Depends on whether the files are enciphered.
QString GetMatIndexExtension(const QString &password)
{
    return password.isEmpty() ? u".idx.gzip"_s : u".idx.gzip.crypt"_s;
}

// Texts in several languages have one file for each: field X in language DE is in X_DE. Writer and
// Search must form the same name.
QString GetFileName(const TStuecklistenFeld &column, const QString &language)
{
    return column.multiLanguage ? column.GetFieldName() + u'_' + language : column.GetFieldName();
}

// Ties a file to its build and its column: the writer puts this on the first line, and Open
// compares it.
QString GetHeader(const QString &identifier, const QString &name)
{
    return identifier + u',' + UpperCaseText(name);
}

// One file of the index while it is written. Its plain text does not outlive the object, and has a name of its own:
// another program may have taken over and write the same index.
class TVakMatSearchIndexFile
{
public:
    TVakMatSearchIndexFile(const QString &folder, const QString &name, const QString &identifier)
        : m_plainFile(folder + u'\\' + name + u'.' + identifier + u".idx"_s),
          m_compressedFile(folder + u'\\' + name + u".idx.gzip"_s)
    {
        // The reader skips the three bytes of this mark without looking at them, so both places
        // have to change together.
        m_writer.SetEncodingKind(ekUtf8Bom);
        m_writer.OpenFile(m_plainFile);
        m_writer.WriteLine(GetHeader(identifier, name));
    }
    ~TVakMatSearchIndexFile() { UniDeleteFile(m_plainFile); }
    TVakMatSearchIndexFile(const TVakMatSearchIndexFile &) = delete;
    TVakMatSearchIndexFile &operator=(const TVakMatSearchIndexFile &) = delete;

    void WriteLine(const QString &line) { m_writer.WriteLine(line); }
    // Stays on one line, whatever it holds.
    void WriteValue(QString value)
    {
        // Comes before the single characters, so that a line break becomes one space and not two.
        value.replace(u"\r\n"_s, u" "_s);
        for (QChar &ch : value) {
            // A tab separates the two halves of the line, and a line break would shift all later
            // parts against the other files.
            if (ch == u'\r' || ch == u'\n' || ch == u'\t')
                ch = u' ';
        }
        // The upper-case form in front lets Search compare bytes before it does the costlier
        // match: Bolt M8 is written as BOLT M8, a tab and Bolt M8. An empty value leaves just the
        // tab, which Matches takes for a missing text.
        WriteLine(UpperCaseText(value) + u'\t' + value);
    }
    void Finish(const QString &password)
    {
        // Until the file is closed, lines may still be in the buffer of the writer and would be
        // missing in the compressed file.
        m_writer.CloseFile();
        CompressFile(m_plainFile, m_compressedFile, 3);
        if (password.isEmpty())
            return;
        // Enciphering comes last because enciphered data hardly compresses any more. The readable
        // compressed file is deleted afterwards.
        EncryptFileToFile(m_compressedFile, m_compressedFile + u".crypt"_s, password);
        UniDeleteFile(m_compressedFile);
    }

private:
    const QString m_plainFile;
    const QString m_compressedFile;
    TUnicodeFileWriter m_writer;
};

// Reads all parts and writes them, with their texts, in the order of their numbers.
class PartIndexWriter
{
public:
    PartIndexWriter(TVakDbsBase &database, IndexBuild &build)
        : m_database(database), m_build(build), m_password(ReadDatabasePassword(database)),
          m_languages(database.GetConfig().GetDataBaseLanguages())
    {
    }
    void Run();

private:
    struct Column {
        QString field;
        int place;                                                  // in the row; -1 for texts in several languages
        std::vector<std::unique_ptr<TVakMatSearchIndexFile>> files; // one, or one for each language
        QHash<VersionedKey, QStringList> texts;                     // of the parts in the batch
    };

    void OpenFiles();
    void LoadLanguageTexts(Column &column);
    void WriteBatch();
    void CountRow() { m_build.Count(++m_rows / 2); } // about every part is read twice

    TVakDbsBase &m_database;
    IndexBuild &m_build;
    const QString m_password;
    const QStringList m_languages;
    TSqlSelect m_select;
    std::unique_ptr<TVakMatSearchIndexFile> m_keys;
    std::vector<Column> m_columns;
    std::vector<QStringList> m_batch; // rows with number and version in front
    qint64 m_rows = 0;
};

void PartIndexWriter::OpenFiles()
{
    TVakConfig &config = m_database.GetConfig();
    const QString folder = GetMatIndexFolder(config);
    UniForceDirectories(folder);
    // Of a program that was ended. The folder can be a link to one of somebody's own.
    DeleteFilesInDirectory(folder, u"*."_s + QString(m_build.GetIdentifier().size(), u'?') + u".idx"_s, false, false);

    const auto open = [&](const QString &name) {
        return std::make_unique<TVakMatSearchIndexFile>(folder, name, m_build.GetIdentifier());
    };
    m_keys = open(keysName);
    m_select.SetMainTable(PartTable);
    m_select.fields.AddFields(PartTable, {numberField, versionField});
    for (const QString &field : config.ReadStringList(u"DATABASE\\Creator\\SearchIndexMatIndexFields"_s)) {
        TStuecklistenFeld feld(PartTable + u'.' + field);
        config.ApplyDataBaseDescriptionToFeld(feld);
        Column &column = m_columns.emplace_back(Column{field, -1, {}, {}});
        if (feld.multiLanguage) {
            // The files follow the order of m_languages; LoadLanguageTexts and WriteBatch find the
            // text of a file by the same position.
            for (const QString &language : m_languages)
                column.files.push_back(open(GetFileName(feld, language)));
            continue;
        }
        column.files.push_back(open(field));
        // Number and version are already in the select as fields 0 and 1 and are not read twice.
        // Any other field gets the place that AddField is about to fill: the first one 2, the next
        // 3.
        column.place = field == numberField ? 0 : field == versionField ? 1 : m_select.fields.Count();
        if (column.place > 1)
            m_select.fields.AddField(PartTable, field);
    }
}

void PartIndexWriter::Run()
{
    constexpr size_t batchSize = 10'000;
    OpenFiles();
    // LoadLanguageTexts asks for all numbers from the first to the last of a batch, which fits
    // only when the rows come in this order.
    m_select.orderBy.AddOrderField(PartTable, numberField, omAscending);
    m_select.orderBy.AddOrderField(PartTable, versionField, omAscending);
    const OpenQuery query(m_database, m_database.OpenSqlSelect(m_select));
    for (; !m_database.IsEof(query) && !m_build.Cancelled(); m_database.NextRecord(query)) {
        QStringList &row = m_batch.emplace_back();
        for (int i = 0; i < m_select.fields.Count(); ++i)
            row << m_database.GetFieldValueByIndex(query, i);
        CountRow();
        // Batches limit the memory that rows and texts take; one is written when its 10,001st row
        // has come.
        if (m_batch.size() > batchSize)
            WriteBatch();
    }
    // Writes the rest, which is smaller than a batch or empty.
    WriteBatch();
    // From here on files in the common folder are replaced. The marks are read afresh, as
    // Cancelled may have last looked at them seconds ago, and the files of a program that has
    // taken over must stay.
    if (m_build.Cancelled() || !m_build.IsStillCreator())
        return;

    // Both kinds go, since a password may have been set or removed since the last build, and files
    // of columns that are no longer configured go with them. Until Save has set the valid mark
    // again, Search does not use the folder.
    for (const QString &mask : {u"*.idx.gzip.crypt"_s, u"*.idx.gzip"_s})
        DeleteFilesInDirectory(GetMatIndexFolder(m_database.GetConfig()), mask, false, false);
    m_keys->Finish(m_password);
    for (const Column &column : m_columns) {
        for (const auto &file : column.files)
            file->Finish(m_password);
    }
}

void PartIndexWriter::LoadLanguageTexts(Column &column)
{
    column.texts.clear();
    TSqlDbsSelect select;
    select.SetMainTable(PartTable);
    select.fields.AddFields(PartTable, {numberField, versionField});
    // One join for each language: with two languages the aliases are t0 and t1, and their texts
    // are fields 2 and 3, behind number and version.
    for (int i = 0; i < m_languages.size(); ++i) {
        const QString alias = u't' + QString::number(i);
        select.AddSpracheJoin(PartTable, PartTable, alias, column.field, m_languages[i],
                              m_database.GetDatabaseTyp() == "ADSTABLE"_L1, m_database, false);
        select.fields.AddField(alias, u"S_BENENN"_s);
    }
    // Bounded by the number alone, so other versions of the first and last number can come along
    // from neighbouring batches. They are not looked up, as the key includes the version.
    select.where.AddValueCompare({}, PartTable, numberField, u">="_s, m_batch.front()[0]);
    select.where.AddValueCompare(u"and"_s, PartTable, numberField, u"<="_s, m_batch.back()[0]);
    const OpenQuery query(m_database, m_database.OpenSqlSelect(select));
    for (; !m_database.IsEof(query) && !m_build.Cancelled(); m_database.NextRecord(query)) {
        QStringList &texts =
            column.texts[{m_database.GetFieldValueByIndex(query, 0), m_database.GetFieldValueByIndex(query, 1)}];
        // If a part comes in more than one row, the last one counts; without this the texts of the
        // first would stay in front.
        texts.clear();
        for (int i = 0; i < m_languages.size(); ++i)
            texts << m_database.GetFieldValueByIndex(query, 2 + i);
        CountRow();
    }
}

void PartIndexWriter::WriteBatch()
{
    // The last call from Run can find nothing left, and front and back need at least one row.
    if (m_batch.empty())
        return;
    for (Column &column : m_columns) {
        if (column.place < 0)
            LoadLanguageTexts(column);
    }
    // Every file gets one line for each row, even when a text is missing: value then yields an
    // empty string. A line left out would give all later parts the texts of their neighbours.
    for (const QStringList &row : m_batch) {
        m_keys->WriteLine(row[0] + u'\t' + row[1]);
        for (const Column &column : m_columns) {
            const QStringList texts = column.place < 0 ? column.texts.value({row[0], row[1]}) : QStringList();
            for (size_t i = 0; i < column.files.size(); ++i)
                column.files[i]->WriteValue(column.place < 0 ? texts.value(qsizetype(i)) : row[column.place]);
        }
    }
    m_batch.clear();
}

// The files of the last build.
struct IndexFiles {
    QString folder;
    QString password;
    QString identifier;

    // The extension depends on the password, so files written before it was set or removed are not
    // found, and Search leaves the answer to the database.
    QString GetPath(const QString &name) const { return folder + u'\\' + name + GetMatIndexExtension(password); }
    bool Has(const QString &name) const { return IsExistingFile(GetPath(name)); }
};

// The lines of one file, which is read as a whole when the first one is asked for. Raises CVException when the file is
// damaged or belongs to another build.
class TIndexReaderMaxMemory
{
public:
    TIndexReaderMaxMemory(const IndexFiles &files, const QString &name) : m_files(files), m_name(name) {}

    // Line 0 is the header. Lines can only be asked for in their order.
    QByteArrayView GetLine(int number)
    {
        if (m_next == 0)
            Open();
        while (m_next <= number)
            ReadLine();
        return m_line;
    }
    bool HasMore() const { return m_position < m_data.size(); }

private:
    void Open()
    {
        const QString path = m_files.GetPath(m_name);
        std::unique_ptr<QIODevice> file = OpenFileForReading(path);
        if (!m_files.password.isEmpty()) {
            auto plain = std::make_unique<TFastMemoryStream>(true);
            if (!DecryptStreamWithText(*file, *plain, m_files.password))
                throw CVException(u"Cannot Decrypt File: "_s + path);
            // Writing has left the position at the end, where there would be nothing to
            // decompress.
            plain->seek(0);
            file = std::move(plain);
        }
        QBuffer data(&m_data);
        data.open(QIODevice::ReadWrite);
        if (!DecompressStream(*file, data, true))
            throw CVException(u"Cannot Decompress File: "_s + path);
        // The length of the UTF-8 mark at the start. If there are fewer bytes than that, ReadLine
        // finds no line end and raises its exception.
        constexpr int markSize = 3;
        m_position = markSize;
        ReadLine();
        if (QString::fromUtf8(m_line) != GetHeader(m_files.identifier, m_name))
            throw CVException(u"Another index: "_s + path);
    }
    void ReadLine()
    {
        // Values hold no CR, as WriteValue replaces it, so the first one found ends the line. With
        // AB, a tab and Ab from position 3 on, CR is at 8 and the next line begins at 10.
        const qsizetype end = m_data.indexOf('\r', m_position);
        if (end < 0)
            throw CVException(u"The index is incomplete: "_s + m_name);
        // A view into m_data without a copy; it holds because m_data does not change after Open.
        m_line = QByteArrayView(m_data).sliced(m_position, end - m_position);
        m_position = end + 2; // behind CR LF
        ++m_next;
    }

    // Only a reference: the IndexFiles object has to outlive the reader.
    const IndexFiles &m_files;
    const QString m_name;
    QByteArray m_data;
    qsizetype m_position = 0;
    QByteArrayView m_line;
    int m_next = 0;
};

bool IsOnlyWildcards(const QString &criterion)
{
    return criterion.contains(u'*') &&
           std::all_of(criterion.begin(), criterion.end(), [](QChar ch) { return ch == u'*' || ch == u'?'; });
}

// What the upper-case value must contain in any case, the longest piece first.
QByteArrayList BuildSearchParts(const QString &criterion)
{
    // Both wildcards separate pieces: ab*c?def becomes AB, C and DEF, sorted as DEF, AB, C. A long
    // piece is usually the rarest, so testing it first rules out most lines early.
    QByteArrayList parts;
    for (const QString &part : UpperCaseText(criterion).replace(u'?', u'*').split(u'*', Qt::SkipEmptyParts))
        parts << part.toUtf8();
    std::stable_sort(parts.begin(), parts.end(),
                     [](const QByteArray &a, const QByteArray &b) { return a.size() > b.size(); });
    return parts;
}

// One column of a search with its criterion.
struct SearchColumn {
    // The second and further files hold the texts of the fallback languages, which stand in for missing ones.
    std::vector<TIndexReaderMaxMemory> files;
    QString criterion;
    QByteArrayList parts;

    bool Matches(int line)
    {
        QByteArrayView value;
        // The first file that has a text for this part decides. If none has, the value is the lone
        // tab of the last one.
        for (TIndexReaderMaxMemory &file : files) {
            value = file.GetLine(line);
            if (value.size() > 1) // more than the tab
                break;
        }
        // A quick test that only rules out: it knows nothing of the order of the pieces and also
        // finds them in the text behind the tab. What passes is decided by MatchesWildcard.
        for (const QByteArray &part : parts) {
            if (!value.contains(part))
                return false;
        }
        const QString text = QString::fromUtf8(value.sliced(value.indexOf('\t') + 1));
        // An empty criterion matches no part.
        return !criterion.isEmpty() && MatchesWildcard(text, criterion, 1, true);
    }
};
} // namespace

bool TVakMatSearchIndexCreator::Execute(TVakDbsBase &database, IndexBuildMode mode, RunReport &report)
{
    IndexBuild build(database, u"SearchMatIndex"_s, report);
    return build.Run(mode, [&] {
        build.StartStep(u"!!Teilesuchindex wird erstellt"_s);
        PartIndexWriter(database, build).Run();
        // The files are in place by now, so there is nothing to write in the transaction. The
        // identifier is stored together with the valid mark, and from then on Search accepts the
        // headers of these files.
        if (!build.Cancelled())
            build.Save({{u"SearchMatIndexGUID"_s, build.GetIdentifier()}}, [] {});
    });
}

// False means that the index cannot answer and m_keys is empty; true with empty m_keys means that
// no part matches. There must be a criterion for every column, as criteria is read at the same
// positions without a check. Without columns every part is a hit.
bool TMatKeys::Search(TVakDbsBase &database, const TStuecklistenFelder &columns, const QString &language,
                      const QStringList &criteria)
{
    m_keys.clear();
    TVakConfig &config = database.GetConfig();
    if (config.GetDataBaseVersion() < 4.3 || database.ReadKeyValue(u"SearchMatIndexKey"_s) != "Valid"_L1)
        return false;
    const IndexFiles files = {GetMatIndexFolder(config), ReadDatabasePassword(database),
                              database.ReadKeyValue(u"SearchMatIndexGUID"_s)};
    if (!files.Has(keysName))
        return false;
    std::vector<SearchColumn> searches;
    for (int i = 0; i < columns.Count(); ++i) {
        const TStuecklistenFeld &column = columns.GetFeld(i);
        const QString name = GetFileName(column, language);
        // One column that the index cannot serve is enough to give up, since all criteria have to
        // hold for the same part.
        if (column.GetTableName() != PartTable || !files.Has(name) || IsOnlyWildcards(criteria[i]))
            return false;
        SearchColumn &search = searches.emplace_back(SearchColumn{{}, criteria[i], BuildSearchParts(criteria[i])});
        search.files.emplace_back(files, name);
        // Fallback languages keep the order of the configuration, which is the order Matches tries
        // them in. Those without a file are left out, and the language itself already comes first.
        for (const QString &fallback : column.multiLanguage ? config.GetLanguagesFallback() : QStringList()) {
            if (fallback != language && files.Has(GetFileName(column, fallback)))
                search.files.emplace_back(files, GetFileName(column, fallback));
        }
    }

    try {
        TIndexReaderMaxMemory keys(files, keysName);
        // Opens the file and checks its header. Before that HasMore is false, and the loop would
        // end without a single part.
        keys.GetLine(0);
        // Starts behind the header; the same number picks the line of this part in every column.
        for (int line = 1; keys.HasMore(); ++line) {
            const QByteArrayView key = keys.GetLine(line);
            if (!std::all_of(searches.begin(), searches.end(),
                             [line](SearchColumn &search) { return search.Matches(line); }))
                continue;
            const qsizetype tab = key.indexOf('\t');
            m_keys.append({QString::fromUtf8(key.first(tab)), QString::fromUtf8(key.sliced(tab + 1))});
        }
        return true;
    } catch (const std::exception &e) {
        // The database answers instead.
        qWarning("The part index cannot be used: %s", qUtf8Printable(GetExceptionTextW(e)));
        // Parts found before the failure are dropped, so that no half result remains beside the
        // answer false.
        m_keys.clear();
        return false;
    }
}
