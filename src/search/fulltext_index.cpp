/*
 * Writes and searches a Lucene index through static methods of a Java class, which finds the
 * writer and reader of an object by the id made in its constructor. The base class counts nested
 * opens for writing and refuses texts that are too long; TCVLucene makes the Java calls and counts
 * its opens for reading separately. Texts are added between WriteOpen and WriteClose, while
 * searches need an open reader. Failures come back as a number other than 0 or as false, mostly
 * with the reason kept in m_error.
 */
#include "search/fulltext_index.h"

#include "base/file_system.h"
#include "base/html_snippets.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/string_lists.h"
#include "base/translation.h"

namespace
{
// Must stay above the methods, which are made from it when the program starts, in the order of
// this file. Their names and signatures have to match the Java class exactly:
// "(Ljava/lang/String;)I" takes a string and returns an int.
JavaMethods lucene("de/corvane/util/lucene/Lucene");
const auto newId = lucene.Static<QString>("newId", "()Ljava/lang/String;");
const auto getLastError = lucene.Static<QString>("getLastError", "()Ljava/lang/String;");
const auto writeInit = lucene.Static<jint>(
    "writeIndexInit", "(ILjava/lang/String;Ljava/lang/Object;Ljava/lang/String;Ljava/lang/String;Z)I");
const auto writeIsLocked = lucene.Static<bool>("writeIndexIsLocked", "(Ljava/lang/String;)Z");
const auto writeAddTextFile = lucene.Static<jobject>(
    "writeIndexAddTextFile", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;JLjava/lang/String;"
                             "Ljava/lang/String;)Lorg/apache/lucene/document/Document;");
const auto writeOptimize = lucene.Static<jint>("writeIndexOptimize", "(Ljava/lang/String;)I");
const auto writeClose = lucene.Static<jint>("writeIndexClose", "(Ljava/lang/String;)I");
const auto writeRollback = lucene.Static<jint>("writeIndexRollback", "(Ljava/lang/String;)I");
const auto readInit = lucene.Static<jint>(
    "readIndexInit", "(ILjava/lang/String;Ljava/lang/Object;Ljava/lang/String;Ljava/lang/String;I)I");
const auto readIsCurrent = lucene.Static<bool>("readIndexIsCurrent", "(Ljava/lang/String;)Z");
const auto readFindIds =
    lucene.Static<jintArray>("readIndexFindDocumentIds", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)[I");
const auto readFindKeys = lucene.Static<QStringList>(
    "readIndexFindDocumentKeys", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)[Ljava/lang/String;");
const auto readGetContent =
    lucene.Static<QString>("readIndexGetContent", "(Ljava/lang/String;Ljava/lang/String;)Ljava/lang/String;");
const auto readGetModified = lucene.Static<jlong>("readIndexGetModified", "(Ljava/lang/String;Ljava/lang/String;)J");
const auto readGetSource = lucene.Static<jlong>("readIndexGetSource", "(Ljava/lang/String;Ljava/lang/String;)J");
const auto readGetContexts = lucene.Static<QStringList>(
    "readIndexGetContexts", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;"
                            "Ljava/lang/String;III)[Ljava/lang/String;");
const auto readRemove = lucene.Static<bool>("readIndexRemoveDocuments", "(Ljava/lang/String;[Ljava/lang/String;)Z");
const auto readClose = lucene.Static<jint>("readIndexClose", "(Ljava/lang/String;)I");

// Results of the class.
constexpr int luceneLocked = 4;
constexpr int luceneWrongPassword = 5;

const QString luceneKey = u"key"_s;
const QString luceneContent = u"content"_s;
constexpr int maxHits = 131072;

QString GetLockedText()
{
    return TranslateWideText(u"!!Ein anderes Programm schreibt gerade in den Volltextindex"_s);
}
} // namespace

// The order of the parts must stay the one that SplitDocumentKey expects, as the keys are stored
// in the index.
QString MakeDocumentKey(const LocalizedKey &document)
{
    return JoinWithTab3(document.language, document.key.number, document.key.version);
}

LocalizedKey SplitDocumentKey(const QString &key)
{
    // split returns at least one part, even for an empty key, so parts[0] exists. Missing parts
    // become empty: "de\t4711" gives language de, number 4711 and no version.
    const QStringList parts = key.split(u'\t');
    return {parts[0], {parts.value(1), parts.value(2)}};
}

bool IndexExists(const QString &folder)
{
    // Lucene lists the parts of an index in a file such as "segments_1"; a folder without one
    // holds no index, even if it exists.
    return !QDir(PathMap::ToNative(folder)).entryList({u"segments*"_s}, QDir::Files).isEmpty();
}

qint64 DateTimeToMillis(TDateTime local)
{
    // Rounds to the nearest second, so that a conversion that ends a millisecond short does not
    // lose one: 4999 becomes 5000, not 4000.
    return qRound64(double(FromDateTime(local).toMSecsSinceEpoch()) / 1000) * 1000;
}

TDateTime MillisToDateTime(qint64 millis)
{
    return ToDateTime(QDateTime::fromMSecsSinceEpoch(millis / 1000 * 1000));
}

// Opening and closing for writing

TCVLuceneBase::TCVLuceneBase(const QString &folder, const QString &password)
    : IndexPath(folder), Password(password), m_id(newId.Call())
{
}

int TCVLuceneBase::WriteOpen(bool create)
{
    if (IndexPath.isEmpty())
        return 0;
    // Only the outermost open starts a writer; create has no effect on an inner one. An open that
    // failed is not counted and must not be closed.
    const int result = m_writeCount > 0 ? 0 : OpenWriter(create);
    if (result == 0)
        ++m_writeCount;
    return result;
}

int TCVLuceneBase::WriteClose()
{
    if (m_writeCount == 0)
        return 0;
    // After two opens the first close just counts down to 1 and returns 0; the second reaches 0
    // and returns the result of CloseWriter. The count is 0 then even if that fails.
    return --m_writeCount > 0 ? 0 : CloseWriter();
}

void TCVLuceneBase::WriteCancel()
{
    // Sets the count to 0 whatever the depth, so the closes of the outer opens find nothing to do
    // and cannot write what was taken back.
    if (std::exchange(m_writeCount, 0) > 0)
        CancelWriter();
}

// The limit is a sixteenth of the Java heap, as a shift by 20 would give all its bytes: 512 MB
// allow 33554432. The length is in bytes for a file and in UTF-16 units for a string. If the index
// is not open, the answer is false without a new error text.
bool TCVLuceneBase::CanAdd(qint64 length)
{
    // A longer text could use up the memory of Java, and with it all that is not written yet.
    const qint64 maxLength = qint64(GetJavaMaxHeapMB()) << 16;
    if (m_writeCount > 0 && length > maxLength)
        m_error = TranslateWideText(u"!!Der Text ist zu lang"_s);
    return m_writeCount > 0 && length <= maxLength;
}

static QString SourceText(TDateTime time)
{
    return time == 0 ? u""_s : QString::number(DateTimeToMillis(time));
}

bool TCVLuceneBase::AddTextFiles(const QString &key, const QString &fileName, TDateTime source)
{
    QByteArray text;
    TDateTime modified = 0;
    // Asked before reading, so that a file that is too long is not loaded at all.
    if (!CanAdd(QueryFileSize(fileName)))
        return false;
    if (!GetFileWriteTime(fileName, modified)) {
        m_error = GetExceptionTextW(EFOpenError(fileName, ENOENT));
        return false;
    }
    ReadFileToString(fileName, text);
    return AddText(key, QString::fromUtf8(text), DateTimeToMillis(modified), SourceText(source));
}

bool TCVLuceneBase::AddTextFile(const QString &key, const QString &content, TDateTime modified, TDateTime source)
{
    return CanAdd(content.size()) && AddText(key, content, DateTimeToMillis(modified), SourceText(source));
}

bool TCVLuceneBase::IsLocked()
{
    // Asks by folder instead of id, because the lock belongs to the index and may be held by
    // another program.
    const bool isLocked = writeIsLocked.Call(PathMap::ToNative(IndexPath));
    if (isLocked)
        m_error = GetLockedText();
    return isLocked;
}

// Writing

TCVLucene::TCVLucene(const QString &folder, const QString &password) : TCVLuceneBase(folder, password) {}

TCVLucene::~TCVLucene()
{
    // Has to happen here: in the destructor of the base class CancelWriter of this class can no
    // longer be called.
    WriteCancel();
    // One call is enough for any number of nested opens, since only the first of them opened a
    // reader.
    if (m_readCount > 0)
        readClose.Call(m_id);
}

// Keeps the reason of a failure.
int TCVLucene::Check(int result)
{
    // Hands the result through, so that calls can be wrapped in it. A success leaves the former
    // error text in place; it has a meaning only after a failure.
    if (result == luceneLocked)
        m_error = GetLockedText();
    else if (result == luceneWrongPassword)
        m_error = TranslateWideText(u"!!Der Volltextindex hat ein anderes Kennwort"_s);
    else if (result != 0)
        m_error = getLastError.Call();
    return result;
}

int TCVLucene::OpenWriter(bool create)
{
    return Check(writeInit.Call(CipherMode(), m_id, PathMap::ToNative(IndexPath), CipherName(), Password, create));
}

int TCVLucene::CloseWriter()
{
    return Check(writeClose.Call(m_id));
}

void TCVLucene::CancelWriter()
{
    writeRollback.Call(m_id);
}

bool TCVLucene::AddText(const QString &key, const QString &content, qint64 modified, const QString &source)
{
    // Java returns the document that was added, or null. For null, Check gets 1, which is none of
    // the known results, and fetches the error text from Java.
    const bool added(writeAddTextFile.Call(m_id, key, content, modified, source, QString()));
    return Check(!added) == 0;
}

bool TCVLucene::Touch()
{
    if (WriteOpen(false) != 0)
        return false;
    const bool isOptimized = Check(writeOptimize.Call(m_id)) == 0;
    // WriteClose stands first so that it also runs when optimizing failed; the other way round &&
    // would skip it and leave the open uncounted.
    return WriteClose() == 0 && isOptimized;
}

// Reading

int TCVLucene::ReadOpen()
{
    if (IndexPath.isEmpty())
        return 0;
    // Inner opens share the reader of the first one and see the index as it was then. Newer
    // contents need the last close and another open.
    const int result =
        m_readCount > 0
            ? 0
            : Check(readInit.Call(CipherMode(), m_id, PathMap::ToNative(IndexPath), CipherName(), Password, maxHits));
    if (result == 0)
        ++m_readCount;
    return result;
}

int TCVLucene::ReadClose()
{
    // The first condition returns before the count is lowered, so a close too many does not make
    // it negative.
    if (m_readCount == 0 || --m_readCount > 0)
        return 0;
    return Check(readClose.Call(m_id));
}

bool TCVLucene::IsCurrent()
{
    return m_readCount > 0 && readIsCurrent.Call(m_id);
}

QString TCVLucene::GetContent(const QString &key)
{
    const Reading reading(*this);
    const QString text = reading ? readGetContent.Call(m_id, key) : QString();
    // If the index could not be opened, ReadOpen has kept the reason already, which this must not
    // replace.
    if (reading && text.isNull())
        m_error = getLastError.Call();
    return text;
}

TDateTime TCVLucene::GetModified(const QString &key)
{
    const Reading reading(*this);
    // -1 stands for an index that could not be opened; like a negative answer from Java it ends as
    // 0.
    const qint64 millis = reading ? readGetModified.Call(m_id, key) : -1;
    return millis < 0 ? 0 : MillisToDateTime(millis);
}

TDateTime TCVLucene::GetSourceTime(const QString &key)
{
    const Reading reading(*this);
    const qint64 millis = reading ? readGetSource.Call(m_id, key) : -1;
    return millis < 0 ? 0 : MillisToDateTime(millis);
}

bool TCVLucene::RemoveDocument(const QString &key)
{
    // Removal goes through the reader, so it needs ReadOpen and not WriteOpen.
    return m_readCount > 0 && Check(!readRemove.Call(m_id, QStringList{key})) == 0;
}

QStringList TCVLucene::FindDocumentKeys(const QString &query)
{
    // Without an open reader the list is empty, just as when nothing is found, and no error text
    // is set.
    if (m_readCount == 0)
        return {};
    return readFindKeys.Call(m_id, query, luceneContent);
}

QString TCVLucene::GetContext(const QString &key, const QString &query, int length)
{
    if (m_readCount == 0)
        return {};
    // Java wants the number that Lucene gives a document, so the key is looked up first. Such
    // numbers hold only for the open reader, which therefore has to stay open until the context is
    // read.
    const auto documents = readFindIds.Call(m_id, key, luceneKey);
    if (JniEnv->GetArrayLength(documents.Get()) == 0)
        return {};
    const QString before = u"\1"_s;
    const QString after = u"\2"_s;
    const int document = GetJIntArrayElement(documents.Get(), 0);
    const QStringList contexts = readGetContexts.Call(m_id, query, luceneContent, before, after, document, length, 1);
    // The words are marked with control characters and get their tags after encoding, which would
    // otherwise turn the tags into visible text: "\1pump\2" becomes "<b>pump</b>". Without a
    // context, value(0) gives an empty string.
    return HtmlEncodeText(contexts.value(0), false, false).replace(before, "<b>"_L1).replace(after, "</b>"_L1);
}
