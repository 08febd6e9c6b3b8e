#pragma once

#include "base/exceptions.h"

#include <jni.h>
#include <span>

// Calls into the Java machine that the host runs. All of it belongs to the user-interface thread.

// The host's environment; null until InitJniGlobals has found one.
extern JNIEnv *JniEnv;

// Before the text of a Java exception, also where that has become part of another message.
constexpr auto JavaFailureMark = "JNI-Exception: "_L1;

// Raised for a Java exception. A handler fills the fields for the classes it knows.
class ECVJNIException : public CVException
{
public:
    using CVException::CVException;

    QString JavaClassName; // with slashes, for example "java/sql/SQLException"
    qint32 ErrorCode = 0;
};

// Takes the environment from the host and resolves what this file needs. Call it before any use of Java; once that
// succeeded it does nothing. While the host has no Java machine, JniEnv stays null and the next call tries again.
void InitJniGlobals();

// Logs the pending Java exception to "CVJNIFail.log" in the personal folder, clears it and raises it.
[[noreturn]] void RaiseJavaException();
// After each JNI call that can throw. CallJava does it itself.
inline void CheckJavaException()
{
    if (JniEnv->ExceptionCheck())
        RaiseJavaException();
}
// Clears a pending Java exception and raises its text as a plain CVException, without log and handlers.
void RaiseJavaExceptionIfAny();

// Handlers are asked in order until one sets handled. The Java exception is no longer pending, so they may call it.
using TJavaExceptionHandler = std::function<void(jthrowable javaException, ECVJNIException &e, bool &handled)>;
void AddJavaExceptionHandler(TJavaExceptionHandler handler);

// Owns a local reference. These calls never return to Java, which would release local references: one that is dropped
// stays until the program ends.
template <typename T = jobject>
class JniLocal
{
public:
    JniLocal() = default;
    explicit JniLocal(T reference) : m_reference(reference) {}
    JniLocal(JniLocal &&other) noexcept : m_reference(other.Release()) {}
    JniLocal &operator=(JniLocal &&other) noexcept
    {
        std::swap(m_reference, other.m_reference);
        return *this;
    }
    ~JniLocal()
    {
        if (m_reference)
            JniEnv->DeleteLocalRef(m_reference);
    }

    T Get() const { return m_reference; }
    explicit operator bool() const { return m_reference; }
    // The caller owns the reference from now on.
    T Release() { return std::exchange(m_reference, nullptr); }
    void Reset() { *this = JniLocal(); }

private:
    T m_reference = nullptr;
};

struct TJavaMethodRow {
    const char *className; // one of the class names given with the rows
    const char *kind;      // "Static", else an instance method; constructors are instance methods named "<init>"
    const char *name;
    const char *signature;
};

// Resolves classes to global references and rows to method identifiers, in their order. Both stay for the life of the
// program: lists that are filled already are left alone, so each user may call this whenever it starts. Raises
// CVException, with both lists empty, when something is missing or there is no Java machine.
void LookupJavaClassesAndMethods(std::vector<jclass> &classRefs, std::span<const char *const> classNames,
                                 std::vector<jmethodID> &methodIds, std::span<const TJavaMethodRow> methodRows);

QString JStringToWideString(jstring text);
QByteArray JByteArrayToBytes(jbyteArray array);      // empty for null
QStringList JStringArrayToTexts(jobjectArray array); // likewise
JniLocal<jstring> WideStringToJString(const QString &text);
JniLocal<jbyteArray> BytesToJByteArray(QByteArrayView bytes);
JniLocal<jobjectArray> TextsToJStringArray(const QStringList &texts);
// The whole stream, whatever its position.
JniLocal<jbyteArray> StreamToJByteArray(QIODevice &stream);
// Writes from the beginning of the stream; nothing for a null array.
void JByteArrayToStream(jbyteArray array, QIODevice &stream);
jint GetJIntArrayElement(jintArray array, int index);
QString JavaObjectToString(jobject object);
QString JavaThrowableToString(jthrowable throwable);
// Returns the previous value.
QString SetJavaSystemProperty(const QString &name, const QString &value);

// Arguments for CallJava when they are more than plain numbers. It owns the Java texts and arrays it makes. Where the
// same call runs for every row, keep one list and replace its slots.
class TJniParameterList
{
public:
    void Clear();
    int Count() const { return int(m_values.size()); }
    // Null when the list is empty. Valid until the next slot is added.
    jvalue *GetValues() { return m_values.empty() ? nullptr : m_values.data(); }

    // A zeroed slot at the end.
    jvalue &NewSlot();
    void AddNull() { NewSlot(); }
    void AddString(const QString &text);
    void AddStringList(const QStringList &texts);
    void AddStringArray(const QStringList &texts) { AddStringList(texts); }
    void AddInt(jint value) { NewSlot().i = value; }
    void AddLong(jlong value) { NewSlot().j = value; }
    void AddBoolean(bool value) { NewSlot().z = value; }
    void AddFloat(jfloat value) { NewSlot().f = value; }
    // With owned the list releases the local reference.
    void AddObject(jobject object, bool owned = false);

    void ReleaseSlot(int index);
    void SetObject(int index, jobject object); // not owned
    void SetString(int index, const QString &text);

private:
    std::vector<jvalue> m_values;
    std::vector<JniLocal<>> m_owned; // beside each value; null where the list owns nothing
};

namespace JavaBridgeDetail
{
template <typename Result>
struct Calls { // references and texts
    static constexpr auto instance = &JNIEnv::CallObjectMethodA;
    static constexpr auto ofClass = &JNIEnv::CallStaticObjectMethodA;
};
template <>
struct Calls<void> {
    static constexpr auto instance = &JNIEnv::CallVoidMethodA;
    static constexpr auto ofClass = &JNIEnv::CallStaticVoidMethodA;
};
template <>
struct Calls<bool> {
    static constexpr auto instance = &JNIEnv::CallBooleanMethodA;
    static constexpr auto ofClass = &JNIEnv::CallStaticBooleanMethodA;
};
template <>
struct Calls<jint> {
    static constexpr auto instance = &JNIEnv::CallIntMethodA;
    static constexpr auto ofClass = &JNIEnv::CallStaticIntMethodA;
};
template <>
struct Calls<jlong> {
    static constexpr auto instance = &JNIEnv::CallLongMethodA;
    static constexpr auto ofClass = &JNIEnv::CallStaticLongMethodA;
};
template <>
struct Calls<jfloat> {
    static constexpr auto instance = &JNIEnv::CallFloatMethodA;
    static constexpr auto ofClass = &JNIEnv::CallStaticFloatMethodA;
};
template <>
struct Calls<jdouble> {
    static constexpr auto instance = &JNIEnv::CallDoubleMethodA;
    static constexpr auto ofClass = &JNIEnv::CallStaticDoubleMethodA;
};

template <typename Result, typename Call, typename Target>
auto CallAndCheck(Call call, Target target, jmethodID method, const jvalue *arguments)
{
    if constexpr (std::is_void_v<Result>) {
        (JniEnv->*call)(target, method, arguments);
        CheckJavaException();
    } else if constexpr (std::is_arithmetic_v<Result>) {
        const auto result = Result((JniEnv->*call)(target, method, arguments));
        CheckJavaException();
        return result;
    } else {
        JniLocal result((JniEnv->*call)(target, method, arguments));
        CheckJavaException();
        if constexpr (std::is_same_v<Result, QString>)
            return JStringToWideString(static_cast<jstring>(result.Get()));
        else if constexpr (std::is_same_v<Result, QStringList>)
            return JStringArrayToTexts(static_cast<jobjectArray>(result.Get()));
        else if constexpr (std::is_same_v<Result, QByteArray>)
            return JByteArrayToBytes(static_cast<jbyteArray>(result.Get()));
        else
            return JniLocal(static_cast<Result>(result.Release()));
    }
}

// Numbers, references, and the Java texts and arrays that are made for one call.
template <size_t count>
class Arguments
{
public:
    template <typename... Values>
    explicit Arguments(const Values &...values)
    {
        size_t i = 0;
        (Set(i++, values), ...);
    }
    const jvalue *Get() const { return m_values.data(); }

private:
    void Set(size_t i, bool value) { m_values[i].z = value; }
    void Set(size_t i, jint value) { m_values[i].i = value; }
    void Set(size_t i, qint64 value) { m_values[i].j = value; }
    void Set(size_t i, double value) { m_values[i].d = value; }
    void Set(size_t i, jobject value) { m_values[i].l = value; }
    void Set(size_t i, const QString &text) { Own(i, WideStringToJString(text).Release()); }
    void Set(size_t i, const QStringList &texts) { Own(i, TextsToJStringArray(texts).Release()); }
    void Set(size_t i, const QByteArray &bytes) { Own(i, BytesToJByteArray(bytes).Release()); }
    void Own(size_t i, jobject reference)
    {
        m_owned[i] = JniLocal(reference);
        m_values[i].l = reference;
    }

    std::array<jvalue, count> m_values{};
    std::array<JniLocal<>, count> m_owned;
};
} // namespace JavaBridgeDetail

// Calls a method and raises what it threw as ECVJNIException. Result is void, bool, jint, jlong, jfloat, jdouble,
// QString, QStringList or QByteArray for what Java has of them, or a reference type, which comes back as JniLocal.
template <typename Result = void>
auto CallJava(jobject object, jmethodID method, const jvalue *arguments = nullptr)
{
    return JavaBridgeDetail::CallAndCheck<Result>(JavaBridgeDetail::Calls<Result>::instance, object, method, arguments);
}

template <typename Result = void>
auto CallJavaStatic(jclass classRef, jmethodID method, const jvalue *arguments = nullptr)
{
    return JavaBridgeDetail::CallAndCheck<Result>(JavaBridgeDetail::Calls<Result>::ofClass, classRef, method,
                                                  arguments);
}

// The methods of a Java class that a source calls. They are looked up together before the first call, and stay:
//     JavaMethods xlsFile("catalogue/XlsFile");
//     const auto readXls = xlsFile.Static<QByteArray>("read", "(Ljava/lang/String;)[B");
//     const QByteArray cells = readXls.Call(path);
// Results are those of CallJava; arguments are bool, jint, qint64, double, texts, bytes and references.
class JavaMethods
{
    template <typename Result, bool isStatic>
    class Method
    {
    public:
        Method(JavaMethods &owner, size_t index) : m_owner(owner), m_index(index) {}

        template <typename... Values>
        requires isStatic auto Call(const Values &...values) const
        {
            const jclass classRef = m_owner.Class(); // before anything is made for the call
            const JavaBridgeDetail::Arguments<sizeof...(Values)> arguments(values...);
            return CallJavaStatic<Result>(classRef, Id(), arguments.Get());
        }
        template <typename... Values>
        requires(!isStatic) auto Call(jobject object, const Values &...values) const
        {
            const JavaBridgeDetail::Arguments<sizeof...(Values)> arguments(values...);
            return CallJava<Result>(object, Id(), arguments.Get());
        }
        jmethodID Id() const { return m_owner.Find(m_index); }

    private:
        JavaMethods &m_owner;
        size_t m_index;
    };

public:
    explicit JavaMethods(const char *className) : m_className(className) {}
    JavaMethods(const JavaMethods &) = delete;

    template <typename Result = void>
    auto Static(const char *name, const char *signature)
    {
        return Method<Result, true>(*this, Add("Static", name, signature));
    }
    template <typename Result = void>
    auto Dynamic(const char *name, const char *signature)
    {
        return Method<Result, false>(*this, Add("Dynamic", name, signature));
    }
    // Raises CVException when the class or one of the methods is missing, or Java itself.
    jclass Class();

private:
    size_t Add(const char *kind, const char *name, const char *signature);
    jmethodID Find(size_t index);

    const char *m_className;
    std::vector<TJavaMethodRow> m_rows;
    std::vector<jclass> m_classes;
    std::vector<jmethodID> m_methods;
};

// The Java runtime for programs of its own, in the stored form: the one installed in the folder "CVJava" beside or
// above the program's folder, else the system's.
struct TJavaEnvProps {
    QString JreDir;
    QString BinDir;
    QString JavaExe;
    QString JvmDll;
};
// All texts are empty when the folder has no whole runtime.
void FindLocalJavaRuntime(const QString &dir, TJavaEnvProps &props);
QString GetJavaExePath(); // empty when there is none
int GetJavaInitialHeapMB();
int GetJavaMaxHeapMB();

// Jars that the host puts on the class path of its machine: paths below its folder, joined with "|".
void AddJavaClassPath(const QByteArray &jarPath);
void GetJavaClassPath(char16_t *buffer, qsizetype maxChars);
