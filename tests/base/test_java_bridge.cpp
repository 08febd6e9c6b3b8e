/*
 * Starts a real Java machine in this process and checks the layer between it and C++: lookup of
 * classes and methods, calls, conversion of texts and bytes, and the way Java exceptions become
 * C++ ones. The fixture starts Java once for the suite and fills two tables, from which the tests
 * take classes and methods by enum index. The tests after the fixture need no running Java; they
 * look for a runtime in made-up folders, build the class path and show failures to a scripted
 * user.
 */
#include "base/java_bridge.h"
#include "base/path_map.h"
#include "base/registry.h"
#include "base/streams.h"
#include "support/java_test.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

#include <clocale>

namespace
{
// The tables are static because exception handlers registered by a test outlive its fixture object
// and still use them.
class JavaBridge : public JavaTest
{
protected:
    // Java starts under the C locale and must leave both the locale and the variable as they were.
    // The old locale name is copied into a byte array first, since the next setlocale may
    // overwrite the string it returned.
    static void SetUpTestSuite()
    {
        // The poorest surroundings that a program may be started in.
        const QByteArray locale = setlocale(LC_ALL, nullptr);
        const QByteArray variable = qgetenv("LC_ALL");
        setlocale(LC_ALL, "C");
        qputenv("LC_ALL", "C");
        JavaTest::SetUpTestSuite();
        EXPECT_STREQ(setlocale(LC_ALL, nullptr), "C") << "Java changed how this program reads and writes numbers";
        EXPECT_EQ(qgetenv("LC_ALL"), "C");
        qputenv("LC_ALL", variable);
        setlocale(LC_ALL, locale.constData());
    }

    // The test framework builds a new fixture for each test, so the lookup is repeated before each
    // one.
    JavaBridge() { LookupJavaClassesAndMethods(classes, classNames, methods, methodRows); }

    // The values are indexes into the class table, so their order must be that of classNames; a
    // new class goes to the same place in both.
    enum { Probe, Integer, String, DriverManager, SqlException, File };
    static constexpr const char *classNames[] = {"catalogue/Probe",        "java/lang/Integer",     "java/lang/String",
                                                 "java/sql/DriverManager", "java/sql/SQLException", "java/io/File"};
    // These index the method table in the order of methodRows.
    enum { HasClass, ParseInt, Join, GetBytes, GetConnection, GetErrorCode, NewFile, Exists };
    // Each row gives the class, the kind of call, the name and the JNI signature, where
    // (Ljava/lang/String;)Z takes a string and returns a boolean. The class must also appear in
    // classNames, or the lookup throws. A constructor is named <init> and counts as Dynamic.
    static constexpr TJavaMethodRow methodRows[] = {
        {"catalogue/Probe", "Static", "hasClass", "(Ljava/lang/String;)Z"},
        {"java/lang/Integer", "Static", "parseInt", "(Ljava/lang/String;)I"},
        {"java/lang/String", "Static", "join", "(Ljava/lang/CharSequence;[Ljava/lang/CharSequence;)Ljava/lang/String;"},
        {"java/lang/String", "Dynamic", "getBytes", "(Ljava/lang/String;)[B"},
        {"java/sql/DriverManager", "Static", "getConnection", "(Ljava/lang/String;)Ljava/sql/Connection;"},
        {"java/sql/SQLException", "Dynamic", "getErrorCode", "()I"},
        {"java/io/File", "Dynamic", "<init>", "(Ljava/lang/String;)V"},
        {"java/io/File", "Dynamic", "exists", "()Z"},
    };
    static inline std::vector<jclass> classes;
    static inline std::vector<jmethodID> methods;
};

// The program would end here.
TEST_F(JavaBridge, LeavesTheProgramItsStack)
{
    volatile char block[4 << 20];
    // One write in each 4096 bytes touches the whole 4 MiB, from the high end down, as a stack
    // usually grows. The index runs 4194304, 4190208 and so on to 4096, so the last byte written
    // is block[4095], which is read below. The size must remain a multiple of 4096, or the
    // unsigned index would wrap past zero. Volatile keeps the writes from being dropped.
    for (size_t i = sizeof block; i > 0; i -= 4096)
        block[i - 1] = 1;
    EXPECT_EQ(block[4095], 1);
}

TEST_F(JavaBridge, FindsEveryJar)
{
    // One class of each jar.
    for (const char *name :
         {"org.h2.Driver", "org.apache.lucene.index.IndexWriter", "org.apache.batik.transcoder.image.PNGTranscoder",
          "org.apache.xmlgraphics.java2d.color.ColorUtil", "org.w3c.dom.svg.SVGDocument",
          "org.apache.commons.io.IOUtils", "org.apache.pdfbox.pdmodel.PDDocument", "org.apache.fontbox.ttf.TTFParser",
          "org.apache.pdfbox.tools.ExtractText", "org.apache.commons.logging.LogFactory"}) {
        TJniParameterList arguments;
        arguments.AddString(QString::fromLatin1(name));
        EXPECT_TRUE(CallJavaStatic<bool>(classes[Probe], methods[HasClass], arguments.GetValues())) << name;
    }
}

TEST_F(JavaBridge, NamesFilesAsThisProgramDoes)
{
    const StoredTempDir dir;
    // The name has letters outside ASCII, and Java was started under the C locale. If Java encoded
    // file names by that locale, it would not find this file.
    dir.Write(u"Größe"_s);
    TJniParameterList arguments;
    arguments.AddString(dir.Native(u"Größe"_s));
    const JniLocal file(JniEnv->NewObjectA(classes[File], methods[NewFile], arguments.GetValues()));
    EXPECT_TRUE(CallJava<bool>(file.Get(), methods[Exists]));
}

TEST_F(JavaBridge, RaisesJavaExceptions)
{
    const QString folder = PathMap::ToNative(GetPersonalFolder());
    // The log checked at the end is written into this folder, so the folder has to exist before
    // the exception is raised.
    QDir().mkpath(folder);
    TJniParameterList arguments;
    arguments.AddString(u"a\nb\rc\r\nd"_s);
    try {
        CallJavaStatic<jint>(classes[Integer], methods[ParseInt], arguments.GetValues());
        FAIL();
    } catch (const ECVJNIException &e) {
        // The three kinds of line break in the argument, LF, CR and CR LF, all arrive as CR LF.
        EXPECT_EQ(e.Message(), u"JNI-Exception: java.lang.NumberFormatException: For input string: "
                               u"\"a\r\nb\r\nc\r\nd\""_s);
        EXPECT_EQ(e.ErrorCode, 0);
    }
    // A Java exception left pending would spoil the next JNI call, so it must be cleared by the
    // time the C++ one is caught.
    EXPECT_FALSE(JniEnv->ExceptionCheck());
    QFile file(folder + "/CVJNIFail.log"_L1);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(QString(QStringDecoder(QStringDecoder::Utf16)(file.readAll())).contains(u"NumberFormatException"_s));
}

// Handlers call the exception object, which Java forbids while the exception is pending.
TEST_F(JavaBridge, LetsHandlersReadTheException)
{
    static int asked = 0; // handlers stay for the life of the program
    // Returning without setting handled passes the exception on to the next handler.
    AddJavaExceptionHandler([](jthrowable javaException, ECVJNIException &e, bool &handled) {
        if (!JniEnv->IsInstanceOf(javaException, classes[SqlException]))
            return;
        e.JavaClassName = u"java/sql/SQLException"_s;
        e.ErrorCode = CallJava<jint>(javaException, methods[GetErrorCode]);
        // This ends the search, so the handler registered next is not asked and its counter stays
        // 0.
        handled = true;
    });
    AddJavaExceptionHandler([](jthrowable, ECVJNIException &, bool &) { ++asked; });
    TJniParameterList arguments;
    // H2 does not know this setting and refuses the connection, which yields an SQLException with
    // an error code of its own.
    arguments.AddString(u"jdbc:h2:mem:;NO_SUCH_SETTING=1"_s);
    try {
        CallJavaStatic<jobject>(classes[DriverManager], methods[GetConnection], arguments.GetValues());
        FAIL();
    } catch (const ECVJNIException &e) {
        EXPECT_EQ(e.JavaClassName, u"java/sql/SQLException"_s);
        EXPECT_EQ(e.ErrorCode, 90113);
    }
    EXPECT_EQ(asked, 0);
}

TEST_F(JavaBridge, NamesWhatIsMissing)
{
    // The second case finds its only class, but the method row names another one that was not
    // looked up. In the third, parseInt exists but is static, so a lookup as Dynamic must fail.
    const struct {
        const char *className;
        TJavaMethodRow row;
        QString message;
    } cases[] = {
        {"no/such/Name", methodRows[ParseInt], u"Class \"no/such/Name\" missing"_s},
        {"java/lang/Object", methodRows[ParseInt], u"Class \"java/lang/Integer\" unknown"_s},
        {"java/lang/Integer",
         {"java/lang/Integer", "Dynamic", "parseInt", "(Ljava/lang/String;)I"},
         u"Method \"parseInt\" missing in Class \"java/lang/Integer\""_s},
    };
    for (const auto &[className, row, message] : cases) {
        std::vector<jclass> foundClasses;
        std::vector<jmethodID> foundMethods;
        try {
            LookupJavaClassesAndMethods(foundClasses, std::span(&className, 1), foundMethods, std::span(&row, 1));
            // This records the failure and lets the remaining cases run, which FAIL would not.
            ADD_FAILURE() << row.name;
        } catch (const CVException &e) {
            EXPECT_EQ(e.Message(), message);
        }
        EXPECT_FALSE(JniEnv->ExceptionCheck());
        // Even in the third case, where the class itself was found, the caller gets no half-filled
        // table.
        EXPECT_TRUE(foundClasses.empty());
    }
}

TEST_F(JavaBridge, CallsMethodsByTheirTypes)
{
    JavaMethods text("java/lang/String");
    const auto join =
        text.Static<QString>("join", "(Ljava/lang/CharSequence;[Ljava/lang/CharSequence;)Ljava/lang/String;");
    const auto split = text.Dynamic<QStringList>("split", "(Ljava/lang/String;)[Ljava/lang/String;");
    const auto getBytes = text.Dynamic<QByteArray>("getBytes", "(Ljava/lang/String;)[B");
    // The overloads of valueOf differ only in the signature, and the C++ argument has to fit it:
    // bool for Z, int for I, a 64-bit integer for J, double for D. The shift by 40 gives
    // 1099511627776, which would not survive a cut to 32 bits.
    const auto ofBool = text.Static<QString>("valueOf", "(Z)Ljava/lang/String;");
    const auto ofInt = text.Static<QString>("valueOf", "(I)Ljava/lang/String;");
    const auto ofLong = text.Static<QString>("valueOf", "(J)Ljava/lang/String;");
    const auto ofDouble = text.Static<QString>("valueOf", "(D)Ljava/lang/String;");
    EXPECT_EQ(join.Call(u", "_s, QStringList{ofBool.Call(true), ofInt.Call(-7), ofLong.Call(qint64(1) << 40),
                                             ofDouble.Call(0.5)}),
              u"true, -7, 1099511627776, 0.5"_s);
    const JniLocal words = WideStringToJString(u"groß, größer"_s);
    // A Dynamic method takes the Java object as its first argument, before those of the signature.
    EXPECT_EQ(split.Call(words.Get(), u", "_s), (QStringList{u"groß"_s, u"größer"_s}));
    EXPECT_EQ(getBytes.Call(words.Get(), u"UTF-8"_s), "groß, größer");

    JavaMethods arrays("java/util/Arrays");
    EXPECT_EQ(arrays.Static<QString>("toString", "([B)Ljava/lang/String;").Call(QByteArray("\1\2")), u"[1, 2]"_s);
    JavaMethods missing("no/such/Name");
    // Neither naming a missing class nor asking it for a method throws; the call does. The second
    // round shows that a failed lookup is not taken for a finished one.
    const auto call = missing.Static("call", "()V");
    for (int i = 0; i < 2; ++i)
        EXPECT_THROW(call.Call(), CVException);
}

TEST_F(JavaBridge, PassesTextsAndBytes)
{
    // An empty text, an embedded zero, a surrogate pair and a lone surrogate would suffer in a
    // conversion through zero-terminated or strict UTF-8 strings.
    const QStringList texts = {u"größer"_s, u""_s, u"a\0b"_s, u"\U0001F600"_s, u"\xD800"_s};
    TJniParameterList arguments;
    EXPECT_EQ(arguments.GetValues(), nullptr);
    arguments.AddString(u"?"_s);
    arguments.AddStringList(texts);
    // The values are fetched anew at each call, so the separator replaced below takes effect while
    // the list behind it stays.
    const auto join = [&] { return CallJavaStatic<QString>(classes[String], methods[Join], arguments.GetValues()); };
    EXPECT_EQ(join(), texts.join(u'?'));
    arguments.SetString(0, u"|"_s);
    EXPECT_EQ(join(), texts.join(u'|'));

    const JniLocal text = WideStringToJString(u"größer"_s);
    const JniLocal charset = WideStringToJString(u"UTF-8"_s);
    const jvalue charsetArgument{.l = charset.Get()};
    const auto bytes = CallJava<jbyteArray>(text.Get(), methods[GetBytes], &charsetArgument);
    TFastMemoryStream stream;
    // The stream starts out longer than the 8 bytes to come. They must replace its content;
    // neither the old start nor a tail of x may remain.
    stream.write(QByteArray(100, 'x'));
    JByteArrayToStream(bytes.Get(), stream);
    EXPECT_EQ(stream.Data(), "größer");
    const JniLocal copy = StreamToJByteArray(stream);
    EXPECT_EQ(JniEnv->GetArrayLength(copy.Get()), stream.size());
}
} // namespace

TEST(JavaRuntime, IsFoundBesideOrAboveTheProgram)
{
    // A runtime counts only with its libjvm.so, so the last row finds nothing. In the first row
    // the complete Java6u14 is taken rather than the incomplete Java, and in the third the runtime
    // lies one folder above the program.
    const struct {
        const char *files; // "|" between them
        const char *javaExe;
    } cases[] = {
        {"app/CVJava/Java6u14/bin/java|app/CVJava/Java6u14/lib/server/libjvm.so|app/CVJava/Java/bin/java",
         "app/CVJava/Java6u14/bin/java"},
        {"app/CVJava/Java/bin/java|app/CVJava/Java/lib/server/libjvm.so", "app/CVJava/Java/bin/java"},
        {"CVJava/Java/bin/java|CVJava/Java/lib/server/libjvm.so", "CVJava/Java/bin/java"},
        {"app/CVJava/Java/bin/java", nullptr},
    };
    for (const auto &[files, javaExe] : cases) {
        const StoredTempDir dir;
        for (const QString &name : QString::fromLatin1(files).split(u'|'))
            dir.Write(name);
        TJavaEnvProps props;
        FindLocalJavaRuntime(dir.Path(u"app\\"_s), props);
        EXPECT_EQ(props.JavaExe, javaExe ? PathMap::FromNative(dir.Native(QString::fromLatin1(javaExe))) : QString());
        // The folder of the runtime is set exactly when the program file was found.
        EXPECT_EQ(props.JreDir.isEmpty(), !javaExe);
    }
}

TEST(JavaRuntime, ClassPathIsHandedToTheHost)
{
    AddJavaClassPath("\\CVJava\\h2.jar");
    AddJavaClassPath("CVJava\\b.jar");
    char16_t buffer[100];
    GetJavaClassPath(buffer, 100);
    // The leading backslash is dropped, and the entries keep the order in which they were added.
    EXPECT_EQ(QString::fromUtf16(buffer), u"CVJava\\h2.jar|CVJava\\b.jar"_s);
}

TEST(JavaFailures, AreShownAsDetailsOnly)
{
    // A text that is nothing but a Java exception is replaced by a general message. In the second
    // row the part in brackets is cut out, and its known cause is put in German words. The Java
    // text moves to the details, whose lines are shown as separate entries, hence the bar between
    // them.
    const std::tuple<QString, QString, QString> cases[] = {
        {u"JNI-Exception: java.io.IOException"_s, u"Es ist ein innerer Fehler aufgetreten."_s,
         u"JNI-Exception: java.io.IOException"_s},
        {u"Nicht gespeichert\r\n\r\n(JNI-Exception: a\r\njava.io.IOException: No space left on device)"_s,
         u"Nicht gespeichert\r\n\r\nDer Datenträger ist voll"_s,
         u"JNI-Exception: a|java.io.IOException: No space left on device)"_s},
    };
    for (const auto &[text, message, details] : cases) {
        ScriptedUser user;
        // The answer has to be arranged before the message appears.
        user.Expect(message);
        ShowExceptionMessage(CVException(text));
        EXPECT_EQ(user.shown.join(u'|'), message + u'|' + details);
    }
}
