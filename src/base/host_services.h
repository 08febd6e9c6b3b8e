#pragma once

#include <QString>
#include <QStringList>

#include <memory>
#include <optional>

struct JNIEnv_;

// What code below the host bridge asks of the program that it runs in. Each copy of this library gets its own at start;
// until then a default one answers that nothing is there. Used on the user-interface thread only.
class HostServices
{
public:
    virtual ~HostServices() = default;

    static HostServices &Current();
    // Returns the one installed before. Null installs the default one.
    static std::unique_ptr<HostServices> Install(std::unique_ptr<HostServices> services);

    // The environment of the program's Java machine for the user-interface thread; null when it has none.
    virtual JNIEnv_ *GetJniEnv() { return nullptr; }
    // The program's global named-value list of that name; empty when there is none.
    virtual QStringList GetHostValueList(const QString &name) { return {}; }
    // Its first entry.
    QString GetHostGlobalValue(const QString &name) { return GetHostValueList(name).value(0); }
    virtual void SetHostValueList(const QString &name, const QStringList &list) {}
    void SetHostGlobalValue(const QString &name, const QString &value) { SetHostValueList(name, {value}); }
    // The program's answer for a named value; nothing when it does not know the name.
    virtual std::optional<QString> GetHostValue(const QString &name) { return std::nullopt; }
    virtual QStringList GetHostTextList(const QString &name) { return {}; }
};

// The assembly that the program shows; empty where it does not say.
inline void GetActiveCatalogueKeys(QString &vari, QString &ver)
{
    vari = HostServices::Current().GetHostValue(QStringLiteral("ActiveKatalogKVari")).value_or(QString());
    ver = HostServices::Current().GetHostValue(QStringLiteral("ActiveKatalogKVer")).value_or(QString());
}
