#include "search/fulltext_index.h"

#include "base/file_system.h"
#include "base/html_snippets.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/string_lists.h"
#include "base/translation.h"

namespace
{
const char *const luceneClass[] = {"de/corvane/util/lucene/Lucene"};
const TJavaMethodRow luceneRows[] = {
    {luceneClass[0], "Static", "newId", "()Ljava/lang/String;"},
    {luceneClass[0], "Static", "getLastError", "()Ljava/lang/String;"},
    {luceneClass[0], "Static", "writeIndexInit",
     "(ILjava/lang/String;Ljava/lang/Object;Ljava/lang/String;Ljava/lang/String;Z)I"},
    {luceneClass[0], "Static", "writeIndexIsLocked", "(Ljava/lang/String;)Z"},
    {luceneClass[0], "Static", "writeIndexAddTextFiles",
     "(Ljava/lang/String;[Ljava/lang/String;[Ljava/lang/String;Ljava/lang/String;)Z"},
    {luceneClass[0], "Static", "writeIndexAddTextFile",
     "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;JLjava/lang/String;Ljava/lang/String;)"
     "Lorg/apache/lucene/document/Document;"},
    {luceneClass[0], "Static", "writeIndexOptimize", "(Ljava/lang/String;)I"},
    {luceneClass[0], "Static", "writeIndexClose", "(Ljava/lang/String;)I"},
    {luceneClass[0], "Static", "writeIndexRollback", "(Ljava/lang/String;)I"},
    {luceneClass[0], "Static", "readIndexInit",
     "(ILjava/lang/String;Ljava/lang/Object;Ljava/lang/String;Ljava/lang/String;I)I"},
    {luceneClass[0], "Static", "readIndexIsCurrent", "(Ljava/lang/String;)Z"},
    {luceneClass[0], "Static", "readIndexFindDocumentIds",
     "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)[I"},
    {luceneClass[0], "Static", "readIndexFindDocumentKeys",
     "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)[Ljava/lang/String;"},
    {luceneClass[0], "Static", "readIndexGetContent", "(Ljava/lang/String;Ljava/lang/String;)Ljava/lang/String;"},
    {luceneClass[0], "Static", "readIndexGetModified", "(Ljava/lang/String;Ljava/lang/String;)J"},
    {luceneClass[0], "Static", "readIndexGetContexts",
     "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;III)"
     "[Ljava/lang/String;"},
    {luceneClass[0], "Static", "readIndexRemoveDocuments", "(Ljava/lang/String;[Ljava/lang/String;)Z"},
    {luceneClass[0], "Static", "readIndexClose", "(Ljava/lang/String;)I"},
};
enum LuceneMethod {
    LuceneNewId,
    LuceneGetLastError,
    LuceneWriteInit,
    LuceneWriteIsLocked,
    LuceneWriteAddTextFiles,
    LuceneWriteAddTextFile,
    LuceneWriteOptimize,
    LuceneWriteClose,
    LuceneWriteRollback,
    LuceneReadInit,
    LuceneReadIsCurrent,
    LuceneReadFindIds,
    LuceneReadFindKeys,
    LuceneReadGetContent,
    LuceneReadGetModified,
    LuceneReadGetContexts,
    LuceneReadRemove,
    LuceneReadClose
};
std::vector<jclass> luceneClasses;
std::vector<jmethodID> luceneMethods;

// Results of the class.
constexpr int luceneLocked = 4;
constexpr int luceneWrongPassword = 5;

const QString luceneKey = u"key"_s;
const QString luceneContent = u"content"_s;
constexpr int maxHits = 131072;

template <typename T>
void AddArgument(TJniParameterList &list, const T &value)
{
    if constexpr (std::is_same_v<T, QString>)
        list.AddString(value);
    else if constexpr (std::is_same_v<T, QStringList>)
        list.AddStringArray(value);
    else if constexpr (std::is_same_v<T, bool>)
        list.AddBoolean(value);
    else if constexpr (std::is_same_v<T, int>)
        list.AddInt(value);
    else
        list.AddLong(value);
}

template <typename Result, typename... Arguments>
auto CallLucene(LuceneMethod method, const Arguments &...arguments)
{
    TJniParameterList list;
    (AddArgument(list, arguments), ...);
    return CallJavaStatic<Result>(luceneClasses[0], luceneMethods[method], list.GetValues());
}

QStringList ReadTexts(const JniLocal<jobjectArray> &array)
{
    const jsize count = JniEnv->GetArrayLength(array.Get());
    QStringList texts;
    texts.reserve(count);
    for (jsize i = 0; i < count; ++i) {
        const JniLocal text(static_cast<jstring>(JniEnv->GetObjectArrayElement(array.Get(), i)));
        texts << JStringToWideString(text.Get());
    }
    return texts;
}

QString GetLockedText()
{
    return TranslateWideText(u"!!Ein anderes Programm schreibt gerade in den Volltextindex"_s);
}

QString NewLuceneId()
{
    InitJniGlobals();
    if (luceneClasses.empty())
        LookupJavaClassesAndMethods(luceneClasses, luceneClass, luceneMethods, luceneRows);
    return CallLucene<QString>(LuceneNewId);
}
} // namespace

QString MakeDocumentKey(const LocalizedKey &document)
{
    return JoinWithTab3(document.language, document.key.number, document.key.version);
}

LocalizedKey SplitDocumentKey(const QString &key)
{
    const QStringList parts = key.split(u'\t');
    return {parts[0], {parts.value(1), parts.value(2)}};
}

bool IndexExists(const QString &folder)
{
    return !QDir(PathMap::ToNative(folder)).entryList({u"segments*"_s}, QDir::Files).isEmpty();
}

qint64 DateTimeToMillis(TDateTime local)
{
    return qRound64(double(FromDateTime(local).toMSecsSinceEpoch()) / 1000) * 1000;
}

TDateTime MillisToDateTime(qint64 millis)
{
    return ToDateTime(QDateTime::fromMSecsSinceEpoch(millis / 1000 * 1000));
}

// Opening and closing for writing

TCVLuceneBase::TCVLuceneBase(const QString &folder, const QString &password)
    : IndexPath(folder), Password(password), m_id(NewLuceneId())
{
}

int TCVLuceneBase::WriteOpen(bool create)
{
    if (IndexPath.isEmpty())
        return 0;
    const int result = m_writeCount > 0 ? 0 : OpenWriter(create);
    if (result == 0)
        ++m_writeCount;
    return result;
}

int TCVLuceneBase::WriteClose()
{
    if (m_writeCount == 0)
        return 0;
    return --m_writeCount > 0 ? 0 : CloseWriter();
}

void TCVLuceneBase::WriteCancel()
{
    if (std::exchange(m_writeCount, 0) > 0)
        CancelWriter();
}

bool TCVLuceneBase::CanAdd(qint64 length)
{
    // A longer text could use up the memory of Java, and with it all that is not written yet.
    const qint64 maxLength = qint64(GetJavaMaxHeapMB()) << 16;
    if (m_writeCount > 0 && length > maxLength)
        m_error = TranslateWideText(u"!!Der Text ist zu lang"_s);
    return m_writeCount > 0 && length <= maxLength;
}

bool TCVLuceneBase::AddTextFiles(const QString &key, const QString &fileName)
{
    return CanAdd(QueryFileSize(fileName)) && AddFile(key, fileName);
}

bool TCVLuceneBase::AddTextFile(const QString &key, const QString &content, TDateTime modified)
{
    return CanAdd(content.size()) && AddText(key, content, DateTimeToMillis(modified));
}

bool TCVLuceneBase::IsLocked()
{
    const bool isLocked = CallLucene<bool>(LuceneWriteIsLocked, PathMap::ToNative(IndexPath));
    if (isLocked)
        m_error = GetLockedText();
    return isLocked;
}

// Writing

TCVLucene::TCVLucene(const QString &folder, const QString &password) : TCVLuceneBase(folder, password) {}

TCVLucene::~TCVLucene()
{
    WriteCancel();
    if (m_readCount > 0)
        CallLucene<jint>(LuceneReadClose, m_id);
}

// Keeps the reason of a failure.
int TCVLucene::Check(int result)
{
    if (result == luceneLocked)
        m_error = GetLockedText();
    else if (result == luceneWrongPassword)
        m_error = TranslateWideText(u"!!Der Volltextindex hat ein anderes Kennwort"_s);
    else if (result != 0)
        m_error = CallLucene<QString>(LuceneGetLastError);
    return result;
}

int TCVLucene::OpenWriter(bool create)
{
    return Check(CallLucene<jint>(LuceneWriteInit, CipherMode(), m_id, PathMap::ToNative(IndexPath), CipherName(),
                                  Password, create));
}

int TCVLucene::CloseWriter()
{
    return Check(CallLucene<jint>(LuceneWriteClose, m_id));
}

void TCVLucene::CancelWriter()
{
    CallLucene<jint>(LuceneWriteRollback, m_id);
}

bool TCVLucene::AddFile(const QString &key, const QString &fileName)
{
    const bool added = CallLucene<bool>(LuceneWriteAddTextFiles, m_id, QStringList{PathMap::ToNative(fileName)},
                                        QStringList{key}, u"UTF8"_s);
    return Check(!added) == 0;
}

bool TCVLucene::AddText(const QString &key, const QString &content, qint64 modified)
{
    const bool added(CallLucene<jobject>(LuceneWriteAddTextFile, m_id, key, content, modified, QString(), QString()));
    return Check(!added) == 0;
}

bool TCVLucene::Touch()
{
    if (WriteOpen(false) != 0)
        return false;
    const bool isOptimized = Check(CallLucene<jint>(LuceneWriteOptimize, m_id)) == 0;
    return WriteClose() == 0 && isOptimized;
}

// Reading

int TCVLucene::ReadOpen()
{
    if (IndexPath.isEmpty())
        return 0;
    const int result = m_readCount > 0
                           ? 0
                           : Check(CallLucene<jint>(LuceneReadInit, CipherMode(), m_id, PathMap::ToNative(IndexPath),
                                                    CipherName(), Password, maxHits));
    if (result == 0)
        ++m_readCount;
    return result;
}

int TCVLucene::ReadClose()
{
    if (m_readCount == 0 || --m_readCount > 0)
        return 0;
    return Check(CallLucene<jint>(LuceneReadClose, m_id));
}

bool TCVLucene::IsCurrent()
{
    return m_readCount > 0 && CallLucene<bool>(LuceneReadIsCurrent, m_id);
}

QString TCVLucene::GetContent(const QString &key)
{
    const Reading reading(*this);
    const QString text = reading ? CallLucene<QString>(LuceneReadGetContent, m_id, key) : QString();
    if (reading && text.isNull())
        m_error = CallLucene<QString>(LuceneGetLastError);
    return text;
}

TDateTime TCVLucene::GetModified(const QString &key)
{
    const Reading reading(*this);
    const qint64 millis = reading ? CallLucene<jlong>(LuceneReadGetModified, m_id, key) : -1;
    return millis < 0 ? 0 : MillisToDateTime(millis);
}

bool TCVLucene::RemoveDocument(const QString &key)
{
    return m_readCount > 0 && Check(!CallLucene<bool>(LuceneReadRemove, m_id, QStringList{key})) == 0;
}

QStringList TCVLucene::FindDocumentKeys(const QString &query)
{
    if (m_readCount == 0)
        return {};
    return ReadTexts(CallLucene<jobjectArray>(LuceneReadFindKeys, m_id, query, luceneContent));
}

QString TCVLucene::GetContext(const QString &key, const QString &query, int length)
{
    if (m_readCount == 0)
        return {};
    const auto documents = CallLucene<jintArray>(LuceneReadFindIds, m_id, key, luceneKey);
    if (JniEnv->GetArrayLength(documents.Get()) == 0)
        return {};
    const QString before = u"\1"_s;
    const QString after = u"\2"_s;
    const int document = GetJIntArrayElement(documents.Get(), 0);
    const QStringList contexts = ReadTexts(CallLucene<jobjectArray>(LuceneReadGetContexts, m_id, query, luceneContent,
                                                                    before, after, document, length, 1));
    return HtmlEncodeText(contexts.value(0), false, false).replace(before, "<b>"_L1).replace(after, "</b>"_L1);
}
