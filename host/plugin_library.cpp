#include "host/plugin_library.h"

#include "base/exceptions_streams.h"

#include <dlfcn.h>

void LoadPluginLibrary(QWidget &hostWindow)
{
    const QString fileName = QCoreApplication::applicationDirPath() + u"/libcatalogplugin.so"_s;
    // Local, so that the library never uses the host's copies of the folders that both contain, nor the other way
    // round.
    void *library = dlopen(QFile::encodeName(fileName).constData(), RTLD_NOW | RTLD_LOCAL);
    using InitW = void(void *hostWindow, void *callbackRecord);
    auto *init = library ? reinterpret_cast<InitW *>(dlsym(library, "InitW")) : nullptr;
    if (!init)
        throw CVException(QString::fromLocal8Bit(dlerror()));
    init(&hostWindow, nullptr);
}
