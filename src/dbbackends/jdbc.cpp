/*
 * Runs SQL on H2 files and database servers by calling Java classes through JNI. A call to a
 * session gives either its result or a Pending object; WaitForAnswer waits until the second has
 * become the first, and lets the user give up. Values travel to Java and rows come back as blocks
 * of characters, packed by ValueWriter and unpacked by ValueReader for TJDBCResultSet.
 * InitJdbcBindings comes before the first connection, as it has Java's exceptions turned into
 * messages and error numbers. Other functions work on H2 files without a connection, or handle
 * certificates that Java has refused.
 */
#include "dbbackends/jdbc.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"

#include <QDeadlineTimer>
#include <QRegularExpression>
#include <list>

namespace
{
JavaMethods jdbcSession("catalogue/JdbcSession");
// These calls are declared to return an Object because Java can answer with a Pending instead of
// the result. The signatures have to match the Java methods exactly, or JNI does not find them.
const auto sessionConnectTo = jdbcSession.Static<jobject>(
    "connectTo", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)Ljava/lang/Object;");
const auto sessionExecute = jdbcSession.Dynamic<jobject>("execute", "(Ljava/lang/String;)Ljava/lang/Object;");
// Takes the statement, a blob, the number of values in a row, and the packed values of as many
// rows as fit into a block.
const auto sessionUpdate = jdbcSession.Dynamic<jobject>("update", "(Ljava/lang/String;[BI[C)Ljava/lang/Object;");
const auto sessionSelect = jdbcSession.Dynamic<jobject>("select", "(Ljava/lang/String;I[C)Ljava/lang/Object;");
const auto sessionBegin = jdbcSession.Dynamic<jobject>("begin", "(I)Ljava/lang/Object;");
const auto sessionEnd = jdbcSession.Dynamic<jobject>("end", "(IZ)Ljava/lang/Object;");
const auto sessionIdleStatements = jdbcSession.Dynamic<QStringList>("idleStatements", "()[Ljava/lang/String;");
const auto sessionIsClosed = jdbcSession.Dynamic<bool>("isClosed", "()Z");
const auto sessionFindServer = jdbcSession.Dynamic<jobject>("findServer", "()Ljava/lang/Object;");
const auto sessionClose = jdbcSession.Dynamic<jobject>("close", "()Ljava/lang/Object;");
const auto sessionCloseH2File = jdbcSession.Dynamic("closeH2File", "()V");

JavaMethods jdbcRows("catalogue/JdbcRows");
const auto rowsNext = jdbcRows.Dynamic<jcharArray>("next", "()[C");
const auto rowsCount = jdbcRows.Dynamic<jint>("count", "()I");
const auto rowsBlob = jdbcRows.Dynamic<QByteArray>("blob", "(II)[B");
const auto rowsClose = jdbcRows.Dynamic("close", "()V");

JavaMethods probe("catalogue/Probe");
const auto probeHasClass = probe.Static<bool>("hasClass", "(Ljava/lang/String;)Z");

JavaMethods h2File("catalogue/H2File");
const auto h2FileCompact = h2File.Static("compact", "(Ljava/lang/String;Ljava/lang/String;)V");
const auto h2FileRecover = h2File.Static("recover", "(Ljava/lang/String;Ljava/lang/String;)V");
const auto h2FileFindState = h2File.Static<jint>("findState", "(Ljava/lang/String;Ljava/lang/String;)I");
const auto h2FileCompactInto =
    h2File.Static<bool>("compactInto", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)Z");

JavaMethods pending("catalogue/ServerCalls$Pending");
const auto pendingAwait = pending.Dynamic<jobject>("await", "(I)Ljava/lang/Object;");
const auto pendingGiveUp = pending.Dynamic("giveUp", "()V");

JavaMethods serverTrust("catalogue/ServerTrust");
const auto serverTrustTakeRefused = serverTrust.Static<QStringList>("takeRefused", "()[Ljava/lang/String;");
const auto serverTrustAccept = serverTrust.Static("accept", "(Ljava/lang/String;)V");

JavaMethods sqlException("java/sql/SQLException");
const auto sqlExceptionErrorCode = sqlException.Dynamic<jint>("getErrorCode", "()I");
const auto sqlExceptionState = sqlException.Dynamic<QString>("getSQLState", "()Ljava/lang/String;");

void InitJdbcBindings()
{
    // Set at the very end, so that after a failure in between the next call tries again.
    static bool isReady = false;
    if (isReady)
        return;
    // An H2 engine in this program answers nobody else.
    SetJavaSystemProperty(u"h2.bindAddress"_s, u"localhost"_s);
    AddJavaExceptionHandler([](jthrowable javaException, ECVJNIException &e, bool &handled) {
        // Exceptions of other classes are left as they came, with handled unchanged.
        if (!JniEnv->IsInstanceOf(javaException, sqlException.Class()))
            return;
        int errorCode = sqlExceptionErrorCode.Call(javaException);
        // What H2 tells of its files; the log has its words.
        const auto hasStoreFailed = [&](QLatin1StringView number) {
            // H2 passes failures of its store on under the general number 50000 and puts the
            // store's own number at the end of the text, after a slash. That is why the text is
            // searched and the number alone does not decide.
            return errorCode == 50000 && e.Message().contains("MVStoreException: "_L1) && e.Message().contains(number);
        };
        if (errorCode == 90030 || hasStoreFailed("/6]"_L1))
            e = ECVJNIException(TranslateWideText(
                u"!!Die Daten sind nicht lesbar, weil die Datei der Datenbank beschädigt ist. Bitte eine Sicherung "
                "zurückspielen."_s));
        else if (hasStoreFailed("/1]"_L1))
            e = ECVJNIException(
                TranslateWideText(u"!!Die Datei der Datenbank ließ sich nicht lesen. Vielleicht wird sie gerade "
                                  "ersetzt, oder ihr Laufwerk ist nicht mehr verbunden."_s));
        else if (errorCode == 90097) // as when the rights have changed since it was opened
            e = ECVJNIException(
                TranslateWideText(u"!!Die Datenbank ist schreibgeschützt. Es wurde nichts gespeichert."_s));
        // States that begin with 08 stand for a failed connection, those with 23 for any violated
        // constraint. So a duplicate needs both the state and one of the listed numbers: a missing
        // parent row also has 23, but keeps the words of the server, and the number 1 alone could
        // mean something else elsewhere.
        const QString state = sqlExceptionState.Call(javaException);
        if (state.startsWith("08"_L1) || state == "HYT01"_L1) { // the same for all servers
            e = ECVJNIException(TranslateWideText(u"!!Der Server der Datenbank antwortet nicht."_s) + u"\r\n("_s +
                                e.Message() + u')');
            if (errorCode == 0) // as the driver for SQL Server numbers whatever it finds itself
                errorCode = JdbcNoAnswer;
        }
        // Of H2, MariaDB, SQL Server and Oracle. Somebody else may have been quicker by a moment.
        if (state.startsWith("23"_L1) && QList{23505, 1062, 2601, 2627, 1}.contains(errorCode))
            e = ECVJNIException(TranslateWideText(u"!!Diese Nummer gibt es inzwischen schon."_s) + u"\r\n("_s +
                                e.Message() + u')');
        if (e.Message().contains("No space left on device"_L1))
            e = ECVJNIException(TranslateWideText(u"!!Der Datenträger ist voll"_s));
        // Each replacement above is a new object without class name and number, so both are set
        // after all of them. The number is the one changed above, such as JdbcNoAnswer in place of
        // 0.
        e.JavaClassName = u"java/sql/SQLException"_s;
        e.ErrorCode = errorCode;
        handled = true;
    });
    isReady = true;
}

// Values travel as the length in two characters, then the text.
class ValueWriter
{
public:
    // A text of 3 characters becomes 0, 3 and the characters; one of 70000 begins with 1 and 4464,
    // as 65536 + 4464 = 70000. A null text is written like an empty one, as 0 and 0, so Java
    // cannot tell them apart.
    void Add(const QString &text)
    {
        m_chars.push_back(char16_t(text.size() >> 16));
        m_chars.push_back(char16_t(text.size()));
        m_chars.insert(m_chars.end(), text.utf16(), text.utf16() + text.size());
    }
    size_t Size() const { return m_chars.size(); }
    JniLocal<jcharArray> Take()
    {
        JniLocal array(JniEnv->NewCharArray(jsize(m_chars.size())));
        // When memory runs out, NewCharArray gives null and leaves a Java exception, which has to
        // be raised before the array is filled.
        CheckJavaException();
        JniEnv->SetCharArrayRegion(array.Get(), 0, jsize(m_chars.size()),
                                   reinterpret_cast<const jchar *>(m_chars.data()));
        // Emptied so that Update can fill the same writer with the next block.
        m_chars.clear();
        return array;
    }

private:
    std::vector<char16_t> m_chars;
};

class ValueReader
{
public:
    ValueReader() = default;
    // The characters are copied, so the Java array is not needed afterwards.
    explicit ValueReader(const JniLocal<jcharArray> &array) : m_chars(JniEnv->GetArrayLength(array.Get()))
    {
        JniEnv->GetCharArrayRegion(array.Get(), 0, jsize(m_chars.size()), reinterpret_cast<jchar *>(m_chars.data()));
    }
    // True at once for an empty array and for a reader made without one; TJDBCResultSet takes such
    // a block as the end of the rows.
    bool AtEnd() const { return m_position == m_chars.size(); }
    // The reverse of ValueWriter::Add: 1 and 4464 give a length of 70000. The view points into
    // this block, so it must be copied before the block is replaced. There is no check for the end
    // here; ask AtEnd before a row.
    QStringView Next()
    {
        const qsizetype length = m_chars[m_position] << 16 | m_chars[m_position + 1];
        const QStringView text(m_chars.data() + m_position + 2, length);
        m_position += 2 + length;
        return text;
    }

private:
    std::vector<char16_t> m_chars;
    size_t m_position = 0;
};

TFieldInfo GetFieldInfo(int sqlType, QStringView typeName, int size)
{
    enum { // of java.sql.Types
        LongNVarchar = -16,
        TinyInt = -6,
        BigInt = -5,
        LongVarbinary = -4,
        Varbinary = -3,
        LongVarchar = -1,
        Numeric = 2,
        Decimal = 3,
        Integer = 4,
        SmallInt = 5,
        Blob = 2004,
        Clob = 2005,
        NClob = 2011
    };
    constexpr int longText = 1'000'000'000; // what H2 reports for a text without limit
    switch (sqlType) {
    case TinyInt:
    case BigInt:
    case Numeric:
    case Decimal:
    case Integer:
    case SmallInt:
        return {.fieldType = dtInteger, .length = 0};
    case Blob:
    case LongVarbinary:
    case Varbinary:
        return {.fieldType = dtBlob, .length = 0};
    case Clob:
    case NClob:
    case LongVarchar:
    case LongNVarchar:
        return {.fieldType = dtMemo, .length = longText};
    default:
        // Types that are not listed travel as text. A size of 40 gives a string of length 40,
        // while a size from longText upwards gives a memo. Only here can a column be marked as
        // ignoring case, by the name of its type.
        return {.fieldType = quint8(size >= longText ? dtMemo : dtString),
                .length = size,
                .caseInsensitive = typeName == "VARCHAR_IGNORECASE"_L1};
    }
}

std::shared_ptr<const ResultSet::Columns> ReadColumns(QStringView description)
{
    auto columns = std::make_shared<ResultSet::Columns>();
    // Each line holds name, type number, type name and size, separated by tabs. NAME, 12, VARCHAR
    // and 40 give a string column of length 40. The last line break is cut off, as it would
    // otherwise yield an empty line without these parts.
    for (const QStringView line : description.chopped(1).split(u'\n')) {
        const QList<QStringView> parts = line.split(u'\t');
        columns->Add(parts[0].toString(), GetFieldInfo(parts[1].toInt(), parts[2], parts[3].toInt()));
    }
    return columns;
}

class TJDBCResultSet : public ResultSet
{
public:
    TJDBCResultSet(JniLocal<> rows, TJDBCConnection::KnownColumns &known) : m_rows(std::move(rows))
    {
        // The first block begins with the description of the columns, and the rows follow directly
        // behind it.
        m_block = NextBlock();
        const QStringView description = m_block.Next();
        // The same statement brings the same description again and again, so the parsed columns
        // are kept with the connection and shared among results.
        const auto found =
            std::find_if(known.begin(), known.end(), [&](const auto &entry) { return entry.first == description; });
        if (found != known.end()) {
            m_columns = found->second;
        } else {
            // The list is simply emptied at 64 entries, which keeps the search short. Results that
            // still use such columns hold them through their shared pointer.
            if (known.size() == 64)
                known.clear();
            m_columns = ReadColumns(description);
            known.emplace_back(description.toString(), m_columns);
        }
        // Goes to the first row, so a new result can be read at once, and an empty one is at its
        // end already. It comes last because it can replace the block into which description
        // points.
        Next();
    }
    ~TJDBCResultSet() override { Close(); }

    void Next() override
    {
        // A row does not continue in the next block, so it is enough to look for the end of the
        // block before each row. If the block just fetched is empty too, there are no more rows.
        if (m_block.AtEnd())
            m_block = NextBlock();
        m_eof = m_block.AtEnd();
        if (m_eof) {
            m_row.clear();
            return;
        }
        ++m_rowNumber;
        // Neighbouring rows share many values.
        QStringList row;
        row.reserve(Names().size());
        for (qsizetype i = 0; i < Names().size(); ++i) {
            const QStringView text = m_block.Next();
            // Taking the QString of the former row shares its memory, where toString would make a
            // new copy. At the first row m_row is empty and there is nothing to compare.
            if (!m_row.isEmpty() && m_row[i] == text)
                row << m_row[i];
            else
                row << text.toString();
        }
        m_row = std::move(row);
    }

    int GetRecordCount() override { return m_rows ? rowsCount.Call(m_rows.Get()) : m_recordCount; }

    QByteArray ReadBlob(int column) override
    {
        if (!m_rows)
            throw CVException(u"H2 GetBlob is not allowed on a offline resultset"_s);
        // Blobs are not part of the blocks but are fetched one by one, by the number of the row,
        // which starts at 1, and the column, which Java also counts from 1: column 0 is asked as
        // 1. So they can be read only before Detach.
        return rowsBlob.Call(m_rows.Get(), m_rowNumber, column + 1);
    }

    void Detach() override
    {
        if (!m_rows)
            return;
        // Java has to be asked for the count before Close lets the rows go; later GetRecordCount
        // answers from here.
        m_recordCount = GetRecordCount();
        // Fetches all remaining blocks including the empty one, which then marks the end for Next.
        // The current block and row stay as they are, so reading goes on from the same place.
        do
            m_detached.push_back(ValueReader(rowsNext.Call(m_rows.Get())));
        while (!m_detached.back().AtEnd());
        Close();
    }

private:
    ValueReader NextBlock()
    {
        if (m_rows)
            return ValueReader(rowsNext.Call(m_rows.Get()));
        // After Detach the blocks come from the list, and each is freed once it has been read. An
        // exhausted list gives an empty reader, so a further Next stays at the end.
        if (m_detached.empty())
            return {};
        ValueReader block = std::move(m_detached.front());
        m_detached.pop_front();
        return block;
    }

    void Close()
    {
        if (!m_rows)
            return;
        // The destructor comes through here too, and nothing may be raised out of it.
        try {
            rowsClose.Call(m_rows.Get());
        } catch (const CVException &) {
            // It has ended with its connection.
        }
        m_rows.Reset();
    }

    JniLocal<> m_rows; // none once detached
    ValueReader m_block;
    std::list<ValueReader> m_detached;
    int m_rowNumber = 0;
    int m_recordCount = 0;
};
} // namespace

bool IsJdbcDriverInstalled(const QString &className)
{
    try {
        // If Java itself cannot be used, that also counts as a driver that is not installed.
        InitJdbcBindings();
        return probeHasClass.Call(className);
    } catch (const CVException &) {
        return false;
    }
}

// The prefix split: belongs to H2 and stands for a database file that may be divided into several
// parts. It is put before the first path only; further paths have to bring it themselves.
template <typename Method, typename... Texts>
static auto CallForH2File(const Method &method, const QString &file, const Texts &...texts)
{
    InitJdbcBindings();
    return method.Call(u"split:"_s + PathMap::ToNative(file), texts...);
}

namespace
{
// Where Java writes what takes the place of the file. H2 itself removes one of this name when the program dies; here it
// goes when it has not taken that place.
class NewH2File : TTempFileStream
{
public:
    // The new file exists with the rights of the old one before Java writes to it. Otherwise the
    // compacted database could have other rights than the one it replaces, and colleagues might be
    // shut out.
    explicit NewH2File(const QString &file) : TTempFileStream(file + u".tempFile"_s) { TakeRights(FileName(), file); }
};
} // namespace

void CompactH2File(const QString &file, const QString &password)
{
    // Has to be made before the call and to live until after it: it prepares the place and
    // afterwards removes what is left there.
    const NewH2File newFile(file);
    CallForH2File(h2FileCompact, file, password);
}

bool CompactH2FileInto(const QString &file, const QString &password, const QString &target)
{
    // The target gets its prefix here, as CallForH2File adds it to the source alone.
    return CallForH2File(h2FileCompactInto, file, password, u"split:"_s + PathMap::ToNative(target));
}

void RecoverH2File(const QString &file, const QString &password)
{
    CallForH2File(h2FileRecover, file, password);
}

H2FileState FindH2FileState(const QString &file, const QString &password)
{
    // The number from Java is converted without a check, so findState and the values of
    // H2FileState have to be changed together.
    return H2FileState(CallForH2File(h2FileFindState, file, password));
}

std::optional<ServerCertificate> TakeRefusedCertificate(const QString &server)
{
    const QStringList parts = serverTrustTakeRefused.Call(); // digest, issuer and subject
    if (parts.isEmpty())
        return std::nullopt;
    // The server is not asked of Java but taken from the caller. Java sends the digest as
    // hexadecimal text, which is kept as bytes here.
    return ServerCertificate{.server = server,
                             .subject = parts[2].split(u','),
                             .issuer = parts[1].split(u','),
                             .status = TranslateWideText(u"!!Das System kennt den Aussteller nicht."_s),
                             .digest = QByteArray::fromHex(parts[0].toLatin1())};
}

void AcceptCertificate(const ServerCertificate &certificate)
{
    // The way back of the digest: the bytes 0A FF become 0aff, in lower case and without
    // separators, which is the form that Java receives.
    serverTrustAccept.Call(QString::fromLatin1(certificate.digest.toHex()));
}

TJDBCConnection::TJDBCConnection(const QString &url, const QString &user, const QString &password)
{
    // Takes what stands between the two slashes and the next slash, semicolon or question mark:
    // from //db1:3306/kat it is db1:3306. A URL without two slashes gives an empty name. It serves
    // the message during a wait, so it has to be set before the first call that can wait.
    static const QRegularExpression serverInUrl(u"//([^/;?]*)"_s);
    InitJdbcBindings();
    m_server = serverInUrl.match(url).captured(1);
    m_session = WaitForAnswer(sessionConnectTo.Call(url, user, password));
}

// A server may be busy for long, as with a backup. After a while people see that it is waited for.
JniLocal<> TJDBCConnection::WaitForAnswer(JniLocal<> answer) const
{
    // Nothing is shown for the first 3 seconds, which are about 60 rounds of 50 ms. The short
    // rounds let the window and the buttons of the display react while the answer is still out.
    constexpr int silentMs = 3000;
    constexpr jint sliceMs = 50;
    QDeadlineTimer silence(silentMs);
    std::unique_ptr<LockWaitDisplay> display;
    // An answer of null is a finished one as well, so it ends the loop like any other object that
    // is not Pending.
    while (answer && JniEnv->IsInstanceOf(answer.Get(), pending.Class())) {
        const auto message = [this] {
            return TranslateWideText(u"!!Es wird auf eine Antwort vom Server der Datenbank gewartet:"_s) + u' ' +
                   m_server;
        };
        if (!display && silence.hasExpired())
            display =
                UserInteraction::Current().StartLockWait(TranslateWideText(u"!!Datenbank ist belegt"_s), message(), 0);
        if (!display) {
            // Before there is a display, the main window is still kept up to date, or it would
            // look frozen.
            UserInteraction::Current().UpdateMainFormNow();
        } else if (display->ContinuePressed()) {
            display.reset();
            // Whoever wants to go on waiting is left in peace for 30 seconds before the display
            // comes back.
            silence.setRemainingTime(10 * silentMs);
        } else if (display->ProcessAndCheckExit()) {
            // Java is told first that nobody waits for this answer any more; then the program is
            // asked to close, and the exception ends the call that was waiting.
            pendingGiveUp.Call(answer.Get());
            UserInteraction::Current().RequestClose(message());
            throw CVException(message());
        }
        answer = pendingAwait.Call(answer.Get(), sliceMs);
    }
    return answer;
}

TJDBCConnection::~TJDBCConnection()
{
    try {
        // Closing can wait for the server and raise, which must not leave a destructor.
        Close();
    } catch (const CVException &e) {
        qWarning("A database connection could not be closed: %s", e.what());
    }
}

void TJDBCConnection::Close()
{
    WaitForAnswer(sessionClose.Call(m_session.Get()));
}

void TJDBCConnection::CloseH2File()
{
    try {
        // This call has no Pending, so it holds up the program until Java is done, without a
        // display.
        sessionCloseH2File.Call(m_session.Get());
    } catch (const CVException &e) {
        qWarning("Space in a database could not be given back: %s", e.what()); // all else is stored
    }
}

void TJDBCConnection::Execute(const QString &sql)
{
    WaitForAnswer(sessionExecute.Call(m_session.Get(), sql));
}

void TJDBCConnection::Update(const QString &sql, std::span<const QStringList> rows, const QByteArray *blob)
{
    constexpr size_t blockChars = 1 << 19;
    const JniLocal statement = WideStringToJString(sql);
    const JniLocal blobBytes = blob ? BytesToJByteArray(*blob) : JniLocal<jbyteArray>();
    // The first row sets the number of values for all, so every row needs as many. Without rows
    // the loop does not run and nothing is executed; a statement without values needs one empty
    // row here, or Execute.
    const jint columns = jint(rows.empty() ? 0 : rows.front().size());
    ValueWriter writer;
    for (size_t i = 0; i < rows.size(); ++i) {
        for (const QString &value : rows[i])
            writer.Add(value);
        // Rows are collected until a block has 524288 characters, about 1 MB, or the last row is
        // reached. A row is not divided, so a block can become larger by its last row. Each block
        // is a call of its own, with the same statement and the same blob.
        if (writer.Size() < blockChars && i + 1 < rows.size())
            continue;
        const JniLocal values = writer.Take();
        WaitForAnswer(sessionUpdate.Call(m_session.Get(), statement.Get(), blobBytes.Get(), columns, values.Get()));
    }
}

std::unique_ptr<ResultSet> TJDBCConnection::Select(const QString &sql, const QStringList &values)
{
    ValueWriter writer;
    for (const QString &value : values)
        writer.Add(value);
    const JniLocal packed = writer.Take();
    // Waits for the first answer only. Further blocks are fetched by the result itself, without
    // the display for a wait. The list of known columns is used just while the result is being
    // made.
    return std::make_unique<TJDBCResultSet>(
        WaitForAnswer(sessionSelect.Call(m_session.Get(), sql, jint(values.size()), packed.Get())), m_knownColumns);
}

QStringList TJDBCConnection::GetCachedStatements()
{
    return sessionIdleStatements.Call(m_session.Get());
}

bool TJDBCConnection::IsOpen(bool askServer)
{
    // Without askServer this tells only what Java knows of the connection, so a server that has
    // gone meanwhile can go unnoticed. With it the server is asked too, which can take as long as
    // any other call; an answer of null counts as not open.
    return !sessionIsClosed.Call(m_session.Get()) &&
           (!askServer || WaitForAnswer(sessionFindServer.Call(m_session.Get())));
}

void TJDBCConnection::Begin(int level)
{
    WaitForAnswer(sessionBegin.Call(m_session.Get(), level));
}

void TJDBCConnection::End(int level, bool commit)
{
    // The user can give up this wait as well. Then an exception leaves here without word from the
    // server whether the transaction was ended.
    WaitForAnswer(sessionEnd.Call(m_session.Get(), level, commit));
}
