/*
 * Connects the program with the host's Java machine: it finds classes and methods, converts texts,
 * bytes and lists, and turns Java exceptions into C++ ones. JavaMethods objects first only note
 * names; the first use takes the environment through InitJniGlobals and resolves a class with its
 * methods in one go. Calls then run through CallJava in the header, which hands a pending
 * exception to RaiseJavaException. The last part finds a Java runtime on disk and gathers the
 * settings for starting one.
 */
#include "base/java_bridge.h"

#include "base/file_system.h"
#include "base/host_services.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/registry.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "base/wide_text.h"

JNIEnv *JniEnv = nullptr;

// Building these objects does not touch Java, so they can be static and exist before there is a
// machine.
static JavaMethods objectClass("java/lang/Object");
static const auto objectToString = objectClass.Dynamic<QString>("toString", "()Ljava/lang/String;");
static JavaMethods throwableClass("java/lang/Throwable");
static const auto getCause = throwableClass.Dynamic<jthrowable>("getCause", "()Ljava/lang/Throwable;");
static JavaMethods stringClass("java/lang/String");
static JavaMethods systemClass("java/lang/System");
static const auto setProperty =
    systemClass.Static<QString>("setProperty", "(Ljava/lang/String;Ljava/lang/String;)Ljava/lang/String;");

void InitJniGlobals()
{
    if (JniEnv)
        return;
    JniEnv = HostServices::Current().GetJniEnv();
    if (!JniEnv)
        return;
    // Resolved now because reporting an exception needs them, and a failing lookup there would
    // hide the exception. Class() calls InitJniGlobals again, which returns at once since JniEnv
    // is set. After a failure JniEnv goes back to null, so the next call tries again.
    try {
        for (JavaMethods *needed : {&objectClass, &throwableClass, &stringClass})
            needed->Class();
    } catch (...) {
        JniEnv = nullptr;
        throw;
    }
}

void LookupJavaClassesAndMethods(std::vector<jclass> &classRefs, std::span<const char *const> classNames,
                                 std::vector<jmethodID> &methodIds, std::span<const TJavaMethodRow> methodRows)
{
    if (!classRefs.empty())
        return;
    if (!JniEnv)
        throw CVException(TranslateWideText(u"!!Java ist nicht verfügbar"_s));
    // Gathered apart and moved to the caller only at the end: a filled list means that the whole
    // lookup succeeded.
    std::vector<jclass> foundClasses;
    std::vector<jmethodID> foundMethods;
    try {
        for (const char *className : classNames) {
            const JniLocal<jclass> found(JniEnv->FindClass(className));
            if (!found)
                throw CVException(u"Class \"%1\" missing"_s.arg(QLatin1String(className)));
            // A reference from FindClass is local; only a global one may be kept for later calls.
            foundClasses.push_back(static_cast<jclass>(JniEnv->NewGlobalRef(found.Get())));
        }
        for (const TJavaMethodRow &row : methodRows) {
            const auto known = std::ranges::find_if(
                classNames, [&](const char *className) { return qstrcmp(className, row.className) == 0; });
            if (known == classNames.end())
                throw CVException(u"Class \"%1\" unknown"_s.arg(QLatin1String(row.className)));
            const jclass classRef = foundClasses[known - classNames.begin()];
            const jmethodID method = qstrcmp(row.kind, "Static") == 0
                                         ? JniEnv->GetStaticMethodID(classRef, row.name, row.signature)
                                         : JniEnv->GetMethodID(classRef, row.name, row.signature);
            if (!method)
                throw CVException(u"Method \"%1\" missing in Class \"%2\""_s.arg(QLatin1String(row.name),
                                                                                 QLatin1String(row.className)));
            foundMethods.push_back(method);
        }
    } catch (...) {
        // A failed FindClass or method lookup leaves a Java exception pending, which would disturb
        // the next JNI call. The CVException replaces it.
        JniEnv->ExceptionClear();
        for (jclass classRef : foundClasses)
            JniEnv->DeleteGlobalRef(classRef);
        throw;
    }
    classRefs = std::move(foundClasses);
    methodIds = std::move(foundMethods);
}

jclass JavaMethods::Class()
{
    if (m_classes.empty()) {
        InitJniGlobals();
        LookupJavaClassesAndMethods(m_classes, std::span(&m_className, 1), m_methods, m_rows);
    }
    return m_classes.front();
}

// The index of the row is also that of its identifier in m_methods. Rows must be added before the
// first lookup, because Class() does not resolve again once m_classes is filled.
size_t JavaMethods::Add(const char *kind, const char *name, const char *signature)
{
    m_rows.push_back({m_className, kind, name, signature});
    return m_rows.size() - 1;
}

jmethodID JavaMethods::Find(size_t index)
{
    Class();
    return m_methods[index];
}

static std::vector<TJavaExceptionHandler> &ExceptionHandlers()
{
    // Made at the first call, so static objects of other sources can register handlers whatever
    // the order of initialization.
    static std::vector<TJavaExceptionHandler> handlers;
    return handlers;
}

void AddJavaExceptionHandler(TJavaExceptionHandler handler)
{
    ExceptionHandlers().push_back(std::move(handler));
}

// The text of a Java exception that is no longer pending; empty when it cannot tell it.
static QString ThrowableText(jthrowable throwable)
{
    // Called directly and not through CallJava: if toString throws too, that would lead back into
    // RaiseJavaException and here again.
    const JniLocal text(static_cast<jstring>(JniEnv->CallObjectMethodA(throwable, objectToString.Id(), nullptr)));
    if (!JniEnv->ExceptionCheck())
        return JStringToWideString(text.Get());
    JniEnv->ExceptionClear();
    return {};
}

// One line for each exception that led to this one. Only the last of them tells of a full disk.
static QString CausesText(jthrowable throwable)
{
    QString text;
    JniLocal<jthrowable> cause;
    constexpr int maxCauses = 10;
    // For A caused by B caused by C, the rounds fetch B, then C, then null, and the text is a line
    // for B and one for C. The limit ends a chain that leads back to itself.
    for (int i = 0; i < maxCauses; ++i) {
        const jthrowable next = i == 0 ? throwable : cause.Get();
        // The assignment swaps, so the previous cause is released only after the call that still
        // needs it as next.
        cause = JniLocal(static_cast<jthrowable>(JniEnv->CallObjectMethodA(next, getCause.Id(), nullptr)));
        if (JniEnv->ExceptionCheck())
            JniEnv->ExceptionClear();
        if (!cause)
            break;
        text += u'\n' + ThrowableText(cause.Get());
    }
    return text;
}

void RaiseJavaException()
{
    // While an exception is pending Java allows no other call than this and the next.
    const JniLocal<jthrowable> javaException(JniEnv->ExceptionOccurred());
    JniEnv->ExceptionClear();

    QString text = ThrowableText(javaException.Get()) + CausesText(javaException.Get());
    // Brought to a single form first, else an existing CR LF would become CR CR LF: "a\r\nb\rc"
    // turns into "a\nb\nc" and then "a\r\nb\r\nc".
    text.replace("\r\n"_L1, "\n"_L1).replace(u'\r', u'\n').replace("\n"_L1, "\r\n"_L1);
    try {
        WriteTextToFileCapped(GetPersonalFolder() + u"\\CVJNIFail.log"_s, text, true, 1048576, true);
    } catch (const std::exception &e) {
        // The caller needs to know of the Java exception, not of this one.
        qWarning("%s", e.what());
    }
    ECVJNIException e(JavaFailureMark + text);
    bool handled = false;
    // Setting handled only ends the search. The exception is raised in either case, with what the
    // handlers wrote into it.
    for (const TJavaExceptionHandler &handler : ExceptionHandlers()) {
        handler(javaException.Get(), e, handled);
        if (handled)
            break;
    }
    throw e;
}

void RaiseJavaExceptionIfAny()
{
    // May be called without a Java machine, unlike CheckJavaException.
    if (!JniEnv || !JniEnv->ExceptionCheck())
        return;
    const JniLocal<jthrowable> javaException(JniEnv->ExceptionOccurred());
    JniEnv->ExceptionClear();
    const QString text = ThrowableText(javaException.Get());
    throw CVException(text.isEmpty() ? u"Java Exception"_s : text);
}

QString JStringToWideString(jstring text)
{
    if (!text)
        return {};
    // Java counts UTF-16 units as QString does, so the units are copied without conversion.
    const jsize length = JniEnv->GetStringLength(text);
    QString result(length, Qt::Uninitialized);
    JniEnv->GetStringRegion(text, 0, length, reinterpret_cast<jchar *>(result.data()));
    return result;
}

JniLocal<jstring> WideStringToJString(const QString &text)
{
    JniLocal result(JniEnv->NewString(reinterpret_cast<const jchar *>(text.constData()), jsize(text.size())));
    if (!result) {
        JniEnv->ExceptionClear();
        throw CVException(u"Fehler in Methode WideStringToJString: %1"_s.arg(text.size()));
    }
    return result;
}

JniLocal<jbyteArray> BytesToJByteArray(QByteArrayView bytes)
{
    JniLocal array(JniEnv->NewByteArray(jsize(bytes.size())));
    // Without memory the array is null and an exception pending, so this has to come before the
    // array is filled.
    CheckJavaException();
    JniEnv->SetByteArrayRegion(array.Get(), 0, jsize(bytes.size()), reinterpret_cast<const jbyte *>(bytes.data()));
    return array;
}

QByteArray JByteArrayToBytes(jbyteArray array)
{
    if (!array)
        return {};
    QByteArray bytes(JniEnv->GetArrayLength(array), Qt::Uninitialized);
    JniEnv->GetByteArrayRegion(array, 0, jsize(bytes.size()), reinterpret_cast<jbyte *>(bytes.data()));
    return bytes;
}

JniLocal<jobjectArray> TextsToJStringArray(const QStringList &texts)
{
    JniLocal array(JniEnv->NewObjectArray(jsize(texts.size()), stringClass.Class(), nullptr));
    CheckJavaException();
    // Each temporary text is released at the end of its statement, so long lists do not pile up
    // local references. The array itself keeps the texts alive.
    for (jsize i = 0; i < texts.size(); ++i)
        JniEnv->SetObjectArrayElement(array.Get(), i, WideStringToJString(texts[i]).Get());
    return array;
}

QStringList JStringArrayToTexts(jobjectArray array)
{
    QStringList texts;
    const jsize count = array ? JniEnv->GetArrayLength(array) : 0;
    texts.reserve(count);
    // A null element becomes an empty text, so positions stay those of the array.
    for (jsize i = 0; i < count; ++i)
        texts << JStringToWideString(JniLocal(static_cast<jstring>(JniEnv->GetObjectArrayElement(array, i))).Get());
    return texts;
}

JniLocal<jbyteArray> StreamToJByteArray(QIODevice &stream)
{
    stream.seek(0);
    return BytesToJByteArray(stream.readAll());
}

void JByteArrayToStream(jbyteArray array, QIODevice &stream)
{
    if (!array)
        return;
    const QByteArray bytes = JByteArrayToBytes(array);
    stream.seek(0);
    WriteToStream(stream, bytes.constData(), bytes.size());
    // Removes the rest of a longer former content: 4 bytes written over 10 leave 4.
    SetStreamSize(stream, bytes.size());
}

jint GetJIntArrayElement(jintArray array, int index)
{
    jint element = 0;
    JniEnv->GetIntArrayRegion(array, index, 1, &element);
    // An index outside the array makes Java throw, which is raised here.
    CheckJavaException();
    return element;
}

QString JavaObjectToString(jobject object)
{
    return objectToString.Call(object);
}

QString JavaThrowableToString(jthrowable throwable)
{
    return JavaObjectToString(throwable);
}

QString SetJavaSystemProperty(const QString &name, const QString &value)
{
    // Java returns null for a property that had no value, which arrives as an empty text.
    return setProperty.Call(name, value);
}

void TJniParameterList::Clear()
{
    m_values.clear();
    m_owned.clear();
}

jvalue &TJniParameterList::NewSlot()
{
    // Both lists grow together, so an index means the same slot in each.
    m_owned.emplace_back();
    return m_values.emplace_back(jvalue{});
}

void TJniParameterList::AddObject(jobject object, bool owned)
{
    NewSlot().l = object;
    if (owned)
        m_owned.back() = JniLocal(object);
}

void TJniParameterList::AddString(const QString &text)
{
    // The text is made before the slot is added, so a failure leaves the list unchanged.
    AddObject(WideStringToJString(text).Release(), true);
}

void TJniParameterList::AddStringList(const QStringList &texts)
{
    AddObject(TextsToJStringArray(texts).Release(), true);
}

void TJniParameterList::ReleaseSlot(int index)
{
    if (!m_owned[index])
        return;
    m_owned[index].Reset();
    // The value would otherwise still point to the deleted reference.
    m_values[index] = {};
}

void TJniParameterList::SetObject(int index, jobject object)
{
    // Also ends the list's ownership of this slot, so it will not release the new object.
    ReleaseSlot(index);
    m_values[index].l = object;
}

void TJniParameterList::SetString(int index, const QString &text)
{
    ReleaseSlot(index);
    m_owned[index] = JniLocal<>(WideStringToJString(text).Release());
    m_values[index].l = m_owned[index].Get();
}

void FindLocalJavaRuntime(const QString &dir, TJavaEnvProps &props)
{
    const QString appDir = StripTrailingDelimiters(dir);
    const QString parentDir = StripTrailingDelimiters(UniExtractFileDir(appDir));
    // The parent folder is the fallback and is not checked here. With the program in \opt\cv\bin
    // and a runtime in \opt\cv\CVJava\Java, BinDir becomes \opt\cv\CVJava\Java\bin and JvmDll
    // \opt\cv\CVJava\Java\lib\server\libjvm.so.
    const auto belowEither = [&](const QString &folder) {
        return UniDirectoryExists(appDir + folder) ? appDir + folder : parentDir + folder;
    };
    for (const QString &version : {u"Java6u14"_s, u"Java"_s}) {
        props.JreDir = belowEither(u"\\CVJava"_s);
        props.BinDir = belowEither(u"\\CVJava\\%1\\bin"_s.arg(version));
        props.JavaExe = props.BinDir + u"\\java"_s;
        props.JvmDll = UniExtractFileDir(props.BinDir) + u"\\lib\\server\\libjvm.so"_s;
        if (IsExistingFile(props.JavaExe) && IsExistingFile(props.JvmDll))
            return;
    }
    // The fields still hold the paths of the last attempt; GetJavaExePath takes an empty JavaExe
    // as not found.
    props = {};
}

QString GetJavaExePath()
{
    // Searched once; an empty result is kept too, until the program ends.
    static const QString path = [] {
        TJavaEnvProps props;
        FindLocalJavaRuntime(GetApplicationDir(), props);
        if (!props.JavaExe.isEmpty())
            return props.JavaExe;
        const QString systemJava = QStandardPaths::findExecutable(u"java"_s);
        return systemJava.isEmpty() ? QString() : PathMap::FromNative(systemJava);
    }();
    return path;
}

int GetJavaInitialHeapMB()
{
    // With the memory in bytes this is a quarter of it in MB: 268435456 gives 64, and from
    // 536870912 on it stays 128.
    return int(std::min<qint64>(TotalPhysicalMemory() / 4194304, 128));
}

int GetJavaMaxHeapMB()
{
    // JavaVm::Start makes "-Xmx1024m" of it.
    return 1024;
}

static QByteArrayList &JavaClassPath()
{
    static QByteArrayList jars;
    return jars;
}

void AddJavaClassPath(const QByteArray &jarPath)
{
    // One leading backslash goes, as the paths are relative to the host's folder: "\lib\a.jar"
    // becomes "lib\a.jar".
    JavaClassPath() << (jarPath.startsWith('\\') ? jarPath.mid(1) : jarPath);
}

void GetJavaClassPath(char16_t *buffer, qsizetype maxChars)
{
    CopyTextToWideBuffer(AnsiToText(JavaClassPath().join('|')), buffer, maxChars);
}
