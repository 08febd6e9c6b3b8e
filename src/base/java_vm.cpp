#include "base/java_vm.h"

#include "base/file_system.h"
#include "base/java_bridge.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <clocale>
#include <langinfo.h>

static JavaVM *machine = nullptr;

static const char *const systemJars[] = {
    // Databases and full-text index.
    "h2", "lucene3-core",
    // Drawings, and what their jar needs.
    "batik-all", "xmlgraphics-commons", "xml-apis-ext", "commons-io",
    // PDF documents, and what their jars need.
    "pdfbox2", "pdfbox2-tools", "fontbox2", "commons-logging",
    // Old spreadsheets, and what their jar needs.
    "poi", "commons-codec", "commons-collections4", "commons-math3"};

// Drivers of database servers. Where one is missing, the settings of its databases tell so.
static const char *const optionalJars[] = {"mariadb-java-client", "jtds", "ojdbc"};

QStringList JavaVm::AllJars()
{
    QStringList missing;
    const QStringList jars = FindJars(missing);
    if (!missing.isEmpty())
        throw CVException(WideFormatText(TranslateWideText(u"!!Datei %s wurde nicht gefunden"_s), {missing.first()}));
    return jars;
}

QStringList JavaVm::FindJars(QStringList &missing)
{
    const auto pathOf = [](const char *name) { return "/usr/share/java/"_L1 + QLatin1String(name) + ".jar"_L1; };
    QStringList needed = {PathMap::ToNative(FindInstalled(u"catalogue.jar"_s))};
    for (const char *name : systemJars)
        needed << pathOf(name);
    QStringList jars;
    for (const QString &jar : needed)
        (QFile::exists(jar) ? jars : missing) << jar;
    for (const char *name : optionalJars) {
        if (const QString jar = pathOf(name); QFile::exists(jar))
            jars << jar;
    }
    return jars;
}

void JavaVm::Start(const QStringList &jars, const QStringList &options)
{
    if (machine)
        return;
    // -Xrs: signals that end the program stay the program's.
    // -Xss: the calling thread keeps only this much of its stack, and all windows run on it. The default is 1 MB.
    // The filter: nothing here stores Java objects, and those in a stranger's file could run anything. Oracle's driver
    // keeps its tables of characters so.
    // The log: Java's own. One that is installed by chance would complain that nobody has set it up.
    // The home: Java's is that of the account, whatever HOME says.
    // The last two: else each start leaves files in the common temporary folder.
    QByteArrayList texts = {"-Xrs",
                            "-Xss8m",
                            "-Djava.awt.headless=true",
                            "-Djdk.serialFilter=oracle.sql.converter.*;oracle.i18n.text.converter.*;!*",
                            "-Dorg.apache.commons.logging.Log=org.apache.commons.logging.impl.Jdk14Logger",
                            "-Duser.home=" + QFile::encodeName(QDir::homePath()),
                            "-XX:+DisableAttachMechanism",
                            "-XX:-UsePerfData",
                            "-Xmx" + QByteArray::number(GetJavaMaxHeapMB()) + "m",
                            "-Djava.class.path=" + QFile::encodeName(jars.join(u':'))};
    for (const QString &option : options)
        texts << QFile::encodeName(option);
    std::vector<JavaVMOption> vmOptions;
    for (QByteArray &text : texts)
        vmOptions.push_back({text.data(), nullptr});
    JavaVMInitArgs arguments{JNI_VERSION_10, jint(vmOptions.size()), vmOptions.data(), JNI_FALSE};

    // Java takes the locale of the environment, and the whole process with it: numbers in texts would get a decimal
    // comma. It also names files in that locale's encoding, while this program always does so in UTF-8.
    const QByteArray locale = setlocale(LC_ALL, nullptr);
    const QByteArray variable = qgetenv("LC_ALL");
    setlocale(LC_ALL, "");
    if (qstrcmp(nl_langinfo(CODESET), "UTF-8") != 0)
        qputenv("LC_ALL", "C.UTF-8");
    void *environment = nullptr;
    const jint error = JNI_CreateJavaVM(&machine, &environment, &arguments);
    variable.isNull() ? qunsetenv("LC_ALL") : qputenv("LC_ALL", variable);
    setlocale(LC_ALL, locale.constData());
    if (error != JNI_OK) {
        machine = nullptr;
        throw CVException(u"JNI_CreateJavaVM: %1"_s.arg(error));
    }
}

JNIEnv *JavaVm::Env()
{
    void *environment = nullptr;
    if (!machine || machine->GetEnv(&environment, JNI_VERSION_10) != JNI_OK)
        return nullptr;
    return static_cast<JNIEnv *>(environment);
}

void JavaVm::Destroy()
{
    if (machine)
        machine->DestroyJavaVM();
    machine = nullptr;
}
