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
const char *const classNames[] = {
    "catalogue/JdbcSession",         "catalogue/JdbcRows",    "catalogue/Probe",      "catalogue/H2File",
    "catalogue/ServerCalls$Pending", "catalogue/ServerTrust", "java/sql/SQLException"};
enum { JdbcSessionClass, JdbcRowsClass, ProbeClass, H2FileClass, PendingClass, ServerTrustClass, SqlExceptionClass };

const TJavaMethodRow methodRows[] = {
    {classNames[JdbcSessionClass], "Static", "connectTo",
     "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)Ljava/lang/Object;"},
    {classNames[JdbcSessionClass], "", "execute", "(Ljava/lang/String;)Ljava/lang/Object;"},
    {classNames[JdbcSessionClass], "", "update", "(Ljava/lang/String;[BI[C)Ljava/lang/Object;"},
    {classNames[JdbcSessionClass], "", "select", "(Ljava/lang/String;I[C)Ljava/lang/Object;"},
    {classNames[JdbcSessionClass], "", "begin", "(I)Ljava/lang/Object;"},
    {classNames[JdbcSessionClass], "", "end", "(IZ)Ljava/lang/Object;"},
    {classNames[JdbcSessionClass], "", "idleStatements", "()[Ljava/lang/String;"},
    {classNames[JdbcSessionClass], "", "isClosed", "()Z"},
    {classNames[JdbcSessionClass], "", "findServer", "()Ljava/lang/Object;"},
    {classNames[JdbcSessionClass], "", "close", "()Ljava/lang/Object;"},
    {classNames[JdbcSessionClass], "", "closeH2File", "()J"},
    {classNames[JdbcRowsClass], "", "next", "()[C"},
    {classNames[JdbcRowsClass], "", "count", "()I"},
    {classNames[JdbcRowsClass], "", "blob", "(II)[B"},
    {classNames[JdbcRowsClass], "", "close", "()V"},
    {classNames[ProbeClass], "Static", "hasClass", "(Ljava/lang/String;)Z"},
    {classNames[H2FileClass], "Static", "compact", "(Ljava/lang/String;Ljava/lang/String;)V"},
    {classNames[H2FileClass], "Static", "lastState", "(Ljava/lang/String;Ljava/lang/String;)J"},
    {classNames[H2FileClass], "Static", "lastStateInside", "(Ljava/lang/String;Ljava/lang/String;)J"},
    {classNames[H2FileClass], "Static", "recover", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"},
    {classNames[H2FileClass], "Static", "compactInto", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)Z"},
    {classNames[PendingClass], "", "await", "(I)Ljava/lang/Object;"},
    {classNames[PendingClass], "", "giveUp", "()V"},
    {classNames[ServerTrustClass], "Static", "takeRefused", "()[Ljava/lang/String;"},
    {classNames[ServerTrustClass], "Static", "accept", "(Ljava/lang/String;)V"},
    {classNames[SqlExceptionClass], "", "getErrorCode", "()I"},
    {classNames[SqlExceptionClass], "", "getSQLState", "()Ljava/lang/String;"},
};
enum Method {
    SessionConnectTo,
    SessionExecute,
    SessionUpdate,
    SessionSelect,
    SessionBegin,
    SessionEnd,
    SessionIdleStatements,
    SessionIsClosed,
    SessionFindServer,
    SessionClose,
    SessionCloseH2File,
    RowsNext,
    RowsCount,
    RowsBlob,
    RowsClose,
    ProbeHasClass,
    H2FileCompact,
    H2FileLastState,
    H2FileLastStateInside,
    H2FileRecover,
    H2FileCompactInto,
    PendingAwait,
    PendingGiveUp,
    ServerTrustTakeRefused,
    ServerTrustAccept,
    SqlExceptionErrorCode,
    SqlExceptionState
};

std::vector<jclass> classes;
std::vector<jmethodID> methods;

void InitJdbcBindings()
{
    InitJniGlobals();
    if (!classes.empty())
        return;
    LookupJavaClassesAndMethods(classes, classNames, methods, methodRows);
    // An H2 engine in this program answers nobody else.
    SetJavaSystemProperty(u"h2.bindAddress"_s, u"localhost"_s);
    AddJavaExceptionHandler([](jthrowable javaException, ECVJNIException &e, bool &handled) {
        if (!JniEnv->IsInstanceOf(javaException, classes[SqlExceptionClass]))
            return;
        int errorCode = CallJava<jint>(javaException, methods[SqlExceptionErrorCode]);
        // H2 has found a part of a file that it cannot read; the log has its words.
        if (errorCode == 90030 ||
            (errorCode == 50000 && e.Message().contains("MVStoreException: "_L1) && e.Message().contains("/6]"_L1)))
            e = ECVJNIException(TranslateWideText(
                u"!!Die Daten sind nicht lesbar, weil die Datei der Datenbank beschädigt ist. Bitte eine Sicherung "
                "zurückspielen."_s));
        const JniLocal state = CallJava<jstring>(javaException, methods[SqlExceptionState]);
        const QString stateText = state ? JStringToWideString(state.Get()) : QString();
        if (stateText.startsWith("08"_L1) || stateText == "HYT01"_L1) { // the same for all servers
            e = ECVJNIException(TranslateWideText(u"!!Der Server der Datenbank antwortet nicht."_s) + u"\r\n("_s +
                                e.Message() + u')');
            if (errorCode == 0) // as the driver for SQL Server numbers whatever it finds itself
                errorCode = JdbcNoAnswer;
        }
        if (e.Message().contains("No space left on device"_L1))
            e = ECVJNIException(TranslateWideText(u"!!Der Datenträger ist voll"_s));
        e.JavaClassName = QLatin1String(classNames[SqlExceptionClass]);
        e.ErrorCode = errorCode;
        handled = true;
    });
}

QStringList ReadStringArray(jobjectArray array)
{
    QStringList texts;
    for (jsize i = 0; i < JniEnv->GetArrayLength(array); ++i)
        texts << JStringToWideString(JniLocal(static_cast<jstring>(JniEnv->GetObjectArrayElement(array, i))).Get());
    return texts;
}

// Values travel as the length in two characters, then the text.
class ValueWriter
{
public:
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
        CheckJavaException();
        JniEnv->SetCharArrayRegion(array.Get(), 0, jsize(m_chars.size()),
                                   reinterpret_cast<const jchar *>(m_chars.data()));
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
    explicit ValueReader(const JniLocal<jcharArray> &array) : m_chars(JniEnv->GetArrayLength(array.Get()))
    {
        JniEnv->GetCharArrayRegion(array.Get(), 0, jsize(m_chars.size()), reinterpret_cast<jchar *>(m_chars.data()));
    }
    bool AtEnd() const { return m_position == m_chars.size(); }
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
        return {.fieldType = quint8(size >= longText ? dtMemo : dtString),
                .length = size,
                .caseInsensitive = typeName == "VARCHAR_IGNORECASE"_L1};
    }
}

std::shared_ptr<const ResultSet::Columns> ReadColumns(QStringView description)
{
    auto columns = std::make_shared<ResultSet::Columns>();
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
        m_block = NextBlock();
        const QStringView description = m_block.Next();
        const auto found =
            std::find_if(known.begin(), known.end(), [&](const auto &entry) { return entry.first == description; });
        if (found != known.end()) {
            m_columns = found->second;
        } else {
            if (known.size() == 64)
                known.clear();
            m_columns = ReadColumns(description);
            known.emplace_back(description.toString(), m_columns);
        }
        Next();
    }
    ~TJDBCResultSet() override { Close(); }

    void Next() override
    {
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
            if (!m_row.isEmpty() && m_row[i] == text)
                row << m_row[i];
            else
                row << text.toString();
        }
        m_row = std::move(row);
    }

    int GetRecordCount() override { return m_rows ? CallJava<jint>(m_rows.Get(), methods[RowsCount]) : m_recordCount; }

    QByteArray ReadBlob(int column) override
    {
        if (!m_rows)
            throw CVException(u"H2 GetBlob is not allowed on a offline resultset"_s);
        const jvalue arguments[] = {{.i = m_rowNumber}, {.i = column + 1}};
        const auto bytes = CallJava<jbyteArray>(m_rows.Get(), methods[RowsBlob], arguments);
        QByteArray blob(bytes ? JniEnv->GetArrayLength(bytes.Get()) : 0, Qt::Uninitialized);
        if (!blob.isEmpty())
            JniEnv->GetByteArrayRegion(bytes.Get(), 0, jsize(blob.size()), reinterpret_cast<jbyte *>(blob.data()));
        return blob;
    }

    void Detach() override
    {
        if (!m_rows)
            return;
        m_recordCount = GetRecordCount();
        do
            m_detached.push_back(ValueReader(CallJava<jcharArray>(m_rows.Get(), methods[RowsNext])));
        while (!m_detached.back().AtEnd());
        Close();
    }

private:
    ValueReader NextBlock()
    {
        if (m_rows)
            return ValueReader(CallJava<jcharArray>(m_rows.Get(), methods[RowsNext]));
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
        try {
            CallJava(m_rows.Get(), methods[RowsClose]);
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
        InitJdbcBindings();
        TJniParameterList arguments;
        arguments.AddString(className);
        return CallJavaStatic<bool>(classes[ProbeClass], methods[ProbeHasClass], arguments.GetValues());
    } catch (const CVException &) {
        return false;
    }
}

template <typename Result = void, typename... Texts>
static Result CallForH2File(Method method, const QString &file, const Texts &...texts)
{
    InitJdbcBindings();
    TJniParameterList arguments;
    arguments.AddString(u"split:"_s + PathMap::ToNative(file));
    (arguments.AddString(texts), ...);
    return CallJavaStatic<Result>(classes[H2FileClass], methods[method], arguments.GetValues());
}

namespace
{
// Where Java writes what takes the place of the file. H2 itself removes one of this name when the program dies; here it
// goes when it has not taken that place.
class NewH2File : TTempFileStream
{
public:
    explicit NewH2File(const QString &file) : TTempFileStream(file + u".tempFile"_s) { TakeRights(FileName(), file); }
};
} // namespace

void CompactH2File(const QString &file, const QString &password)
{
    const NewH2File newFile(file);
    CallForH2File(H2FileCompact, file, password);
}

bool CompactH2FileInto(const QString &file, const QString &password, const QString &target)
{
    return CallForH2File<bool>(H2FileCompactInto, file, password, u"split:"_s + PathMap::ToNative(target));
}

qint64 GetH2State(const QString &file, const QString &password)
{
    return CallForH2File<jlong>(H2FileLastState, file, password);
}

qint64 FindH2State(const QString &file, const QString &password)
{
    return CallForH2File<jlong>(H2FileLastStateInside, file, password);
}

void RecoverH2File(const QString &file, const QString &password, const QString &copy)
{
    const NewH2File newFile(file);
    CallForH2File(H2FileRecover, file, password, u"split:"_s + PathMap::ToNative(copy));
    TakeRights(copy, file);
}

std::optional<ServerCertificate> TakeRefusedCertificate(const QString &server)
{
    const auto refused = CallJavaStatic<jobjectArray>(classes[ServerTrustClass], methods[ServerTrustTakeRefused]);
    if (!refused)
        return std::nullopt;
    const QStringList parts = ReadStringArray(refused.Get()); // digest, issuer and subject
    return ServerCertificate{.server = server,
                             .subject = parts[2].split(u','),
                             .issuer = parts[1].split(u','),
                             .status = TranslateWideText(u"!!Das System kennt den Aussteller nicht."_s),
                             .digest = QByteArray::fromHex(parts[0].toLatin1())};
}

void AcceptCertificate(const ServerCertificate &certificate)
{
    TJniParameterList arguments;
    arguments.AddString(QString::fromLatin1(certificate.digest.toHex()));
    CallJavaStatic(classes[ServerTrustClass], methods[ServerTrustAccept], arguments.GetValues());
}

TJDBCConnection::TJDBCConnection(const QString &url, const QString &user, const QString &password)
{
    static const QRegularExpression serverInUrl(u"//([^/;?]*)"_s);
    InitJdbcBindings();
    m_server = serverInUrl.match(url).captured(1);
    TJniParameterList arguments;
    arguments.AddString(url);
    arguments.AddString(user);
    arguments.AddString(password);
    m_session = WaitForAnswer(
        CallJavaStatic<jobject>(classes[JdbcSessionClass], methods[SessionConnectTo], arguments.GetValues()));
}

JniLocal<> TJDBCConnection::Ask(int method, const jvalue *arguments)
{
    return WaitForAnswer(CallJava<jobject>(m_session.Get(), methods[method], arguments));
}

// A server may be busy for long, as with a backup. After a while people see that it is waited for.
JniLocal<> TJDBCConnection::WaitForAnswer(JniLocal<> answer) const
{
    constexpr int silentMs = 3000;
    constexpr jvalue sliceMs{.i = 50};
    QDeadlineTimer silence(silentMs);
    std::unique_ptr<LockWaitDisplay> display;
    while (answer && JniEnv->IsInstanceOf(answer.Get(), classes[PendingClass])) {
        const auto message = [this] {
            return TranslateWideText(u"!!Es wird auf eine Antwort vom Server der Datenbank gewartet:"_s) + u' ' +
                   m_server;
        };
        if (!display && silence.hasExpired())
            display =
                UserInteraction::Current().StartLockWait(TranslateWideText(u"!!Datenbank ist belegt"_s), message(), 0);
        if (!display) {
            UserInteraction::Current().UpdateMainFormNow();
        } else if (display->ContinuePressed()) {
            display.reset();
            silence.setRemainingTime(10 * silentMs);
        } else if (display->ProcessAndCheckExit()) {
            CallJava(answer.Get(), methods[PendingGiveUp]);
            UserInteraction::Current().RequestClose(message());
            throw CVException(message());
        }
        answer = CallJava<jobject>(answer.Get(), methods[PendingAwait], &sliceMs);
    }
    return answer;
}

TJDBCConnection::~TJDBCConnection()
{
    try {
        Close();
    } catch (const CVException &e) {
        qWarning("A database connection could not be closed: %s", e.what());
    }
}

void TJDBCConnection::Close()
{
    Ask(SessionClose);
}

qint64 TJDBCConnection::CloseH2File()
{
    try {
        return CallJava<jlong>(m_session.Get(), methods[SessionCloseH2File]);
    } catch (const CVException &e) {
        qWarning("Space in a database could not be given back: %s", e.what()); // all else is stored
        return 0;
    }
}

void TJDBCConnection::Execute(const QString &sql)
{
    TJniParameterList arguments;
    arguments.AddString(sql);
    Ask(SessionExecute, arguments.GetValues());
}

void TJDBCConnection::Update(const QString &sql, std::span<const QStringList> rows, const QByteArray *blob)
{
    constexpr size_t blockChars = 1 << 19;
    TJniParameterList arguments;
    arguments.AddString(sql);
    if (blob) {
        JniLocal bytes(JniEnv->NewByteArray(jsize(blob->size())));
        CheckJavaException();
        JniEnv->SetByteArrayRegion(bytes.Get(), 0, jsize(blob->size()), reinterpret_cast<const jbyte *>(blob->data()));
        arguments.AddObject(bytes.Release(), true);
    } else {
        arguments.AddNull();
    }
    arguments.AddInt(jint(rows.empty() ? 0 : rows.front().size()));
    arguments.AddNull();
    ValueWriter writer;
    for (size_t i = 0; i < rows.size(); ++i) {
        for (const QString &value : rows[i])
            writer.Add(value);
        if (writer.Size() < blockChars && i + 1 < rows.size())
            continue;
        const auto values = writer.Take();
        arguments.SetObject(3, values.Get());
        Ask(SessionUpdate, arguments.GetValues());
    }
}

std::unique_ptr<ResultSet> TJDBCConnection::Select(const QString &sql, const QStringList &values)
{
    ValueWriter writer;
    for (const QString &value : values)
        writer.Add(value);
    const auto packed = writer.Take();
    TJniParameterList arguments;
    arguments.AddString(sql);
    arguments.AddInt(jint(values.size()));
    arguments.AddObject(packed.Get());
    return std::make_unique<TJDBCResultSet>(Ask(SessionSelect, arguments.GetValues()), m_knownColumns);
}

QStringList TJDBCConnection::GetCachedStatements()
{
    return ReadStringArray(CallJava<jobjectArray>(m_session.Get(), methods[SessionIdleStatements]).Get());
}

bool TJDBCConnection::IsOpen(bool askServer)
{
    return !CallJava<bool>(m_session.Get(), methods[SessionIsClosed]) && (!askServer || Ask(SessionFindServer));
}

void TJDBCConnection::Begin(int level)
{
    const jvalue argument{.i = level};
    Ask(SessionBegin, &argument);
}

void TJDBCConnection::End(int level, bool commit)
{
    const jvalue arguments[] = {{.i = level}, {.z = jboolean(commit)}};
    Ask(SessionEnd, arguments);
}
