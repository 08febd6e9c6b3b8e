#include "base/java_vm.h"

#include "base/java_bridge.h"
#include "base/translation.h"

#include <clocale>

static JavaVM *machine = nullptr;

// What the jars above need themselves stands behind them.
static const char *const systemJars[] = {
    "h2",           // databases
    "lucene3-core", // full-text index
    "batik-all",
    "xmlgraphics-commons",
    "xml-apis-ext",
    "commons-io", // drawings
    "pdfbox2",
    "fontbox2",
    "pdfbox2-tools",
    "commons-logging", // PDF documents
};

QStringList JavaVm::AllJars()
{
    QStringList jars = {QCoreApplication::applicationDirPath() + "/catalogue.jar"_L1};
    for (const char *name : systemJars)
        jars << "/usr/share/java/"_L1 + QLatin1String(name) + ".jar"_L1;
    for (const QString &jar : jars) {
        if (!QFile::exists(jar))
            throw CVException(TranslateWideText(u"!!Datei %s wurde nicht gefunden"_s).replace("%s"_L1, jar));
    }
    return jars;
}

void JavaVm::Start(const QStringList &jars, const QStringList &options)
{
    if (machine)
        return;
    // -Xrs: signals that end the program stay the program's.
    QByteArrayList texts = {"-Xrs", "-Djava.awt.headless=true", "-Xmx" + QByteArray::number(GetJavaMaxHeapMB()) + "m",
                            "-Djava.class.path=" + QFile::encodeName(jars.join(u':'))};
    for (const QString &option : options)
        texts << QFile::encodeName(option);
    std::vector<JavaVMOption> vmOptions;
    for (QByteArray &text : texts)
        vmOptions.push_back({text.data(), nullptr});
    JavaVMInitArgs arguments{JNI_VERSION_10, jint(vmOptions.size()), vmOptions.data(), JNI_FALSE};

    // Java switches the whole process to the user's locale; numbers in texts would get a decimal comma.
    const QByteArray locale = setlocale(LC_ALL, nullptr);
    void *environment = nullptr;
    const jint error = JNI_CreateJavaVM(&machine, &environment, &arguments);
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
