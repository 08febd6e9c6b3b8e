#include "host_api.h"

#include <QApplication>
#include <QFile>
#include <QFileInfo>
#include <QMap>
#include <QWidget>

#include <cstdio>
#include <dlfcn.h>

// The smallest authoring program that can use the library: it keeps settings, shows menus and has a job done. It runs
// no event loop, as a batch would. The library is its argument; it ends with the number of answers that were wrong,
// with "exit" as second argument before its application is gone.

static QMap<QByteArray, QByteArray> settings = {{"USER\\ViewerSprache", "EN"}};
static int menuItems = 0;
static int wrongAnswers = 0;

static void Expect(bool isRight, const char *what)
{
    if (!isRight)
        fprintf(stderr, "wrong: %s\n", what);
    wrongAnswers += !isRight;
}

THostFunctionRecord *GetExportFunktionRecordW()
{
    static THostFunctionRecord functions; // a real host offers its database here
    return &functions;
}

void AddMenuItem(const char *, const char *, const char *, void (*)())
{
    ++menuItems;
}

qint32 ExecTranslateW(HostText, char16_t *result)
{
    *result = 0; // none of its own
    return 0;
}

qint32 CallConfig(qint32 operation, const char *key, char *value, char *reply)
{
    const auto answer = [&](const QByteArray &text) { qstrncpy(reply, text.constData(), HostConfigCapacity); };
    switch (operation) {
    case hcReadBool:
    case hcReadInteger:
    case hcReadString:
        answer(settings.value(key, value));
        break;
    case hcWriteBool:
    case hcWriteInteger:
    case hcWriteString:
        settings.insert(key, value);
        break;
    case hcKeyExists:
        return settings.contains(key);
    case hcIsAuthoring:
        answer("1");
        break;
    case hcGetMainConfigFile:
        answer("/tmp/Části/small.cvk");
        break;
    case hcReadSubKeys:
    case hcReadStringList:
    case hcReadAttributeList:
        reply[0] = reply[1] = 0; // an empty list
        break;
    default:
        if (reply)
            answer({});
    }
    return 0;
}

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    QWidget window;
    void *library = argc >= 2 ? dlopen(argv[1], RTLD_NOW | RTLD_LOCAL) : nullptr;
    auto *init = library ? reinterpret_cast<InitWProcedure *>(dlsym(library, "InitW")) : nullptr;
    if (!init) {
        fprintf(stderr, "The library cannot be loaded: %s\n", dlerror());
        return 1;
    }
    THostCallbackRecord callbacks;
    init(&window, &callbacks);
    callbacks.Get(HostCallback::RegisterWindow)(u"MAINWINDOW", &window);
    Expect(callbacks.Get(HostCallback::CheckHostVersion)(u"6.0.27.0"), "the version of the host is taken");
    Expect(menuItems > 0, "the library has menus");

    char text[HostTextCapacity] = "!!Abbrechen";
    callbacks.Get(HostCallback::TranslateInPlace)(text);
    Expect(!qstrcmp(text, "Cancel"), "the languages beside the library are found");

    char16_t jars[4000];
    callbacks.Get(HostCallback::GetJavaClassPath)(jars, 4000);
    const QString ownJar = QFileInfo(QString::fromUtf8(argv[1])).path() + QStringLiteral("/catalogue.jar|");
    Expect(QString::fromUtf16(jars).startsWith(ownJar), "the host learns where the Java classes are");

    const auto runJob = [&](const char *name) {
        return callbacks.Get(HostCallback::RunCommand)(name, u"", u"", u"", u"", u"", u"", 0, 0, 0, 0);
    };
    Expect(!runJob("CreateUpdate"), "without a database the job fails");
    dlclose(library); // it stays until the process ends
    if (argc > 2)
        exit(wrongAnswers);
    return wrongAnswers;
}
