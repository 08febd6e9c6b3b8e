/*
 * Lets scripts control the program as a whole: its language, its end, the commands it has received
 * from the library and the properties of its Java machine. The lambdas hold a reference to the
 * main window, which must outlive them.
 */
#include "host/scripts/program_commands.h"

#include "base/java_bridge.h"

namespace
{
QString JavaSystemProperty(const QString &name)
{
    // Comes first, because JniEnv is tested right after it.
    InitJniGlobals();
    if (!JniEnv)
        throw CVException(u"there is no Java machine"_s);
    // Looked up at the first call and kept for later ones. Both must stay below the check, as they
    // need a running Java machine.
    static JavaMethods system("java/lang/System");
    static const auto getProperty = system.Static<QString>("getProperty", "(Ljava/lang/String;)Ljava/lang/String;");
    return getProperty.Call(name);
}
} // namespace

QList<ScriptCommand> ProgramCommands(MainWindow &window)
{
    const auto setLanguage = [&window](const QStringList &arguments) {
        window.SetLanguage(arguments.first());
        return QStringList();
    };
    const auto javaProperty = [](const QStringList &arguments) {
        return QStringList(JavaSystemProperty(arguments.first()));
    };
    const auto quit = [&window](const QStringList &) {
        // A window can refuse to close. The script then fails instead of ending the program with
        // code 0.
        if (!window.close())
            throw CVException(u"the program did not close"_s);
        QCoreApplication::exit(0);
        return QStringList();
    };
    const auto commands = [&window](const QStringList &) { return window.ReceivedCommands(); };
    return {
        {u"commands"_s, u""_s, u"list what the library has asked the program to show"_s, commands},
        {u"language"_s, u"CODE"_s, u"show all texts in this language, such as EN"_s, setLanguage},
        {u"java-property"_s, u"NAME"_s, u"print a system property of the Java machine"_s, javaProperty},
        {u"quit"_s, u""_s, u"close the program; lines that follow are not run"_s, quit},
    };
}
