#pragma once

#include "base/exceptions.h"

#include <QVariant>
#include <optional>

struct RegistryKeys;

// The user's and the machine's settings outside the configuration, in the shape that the stored keys have: root keys
// with backslash-separated key paths, and typed values in each key. Kept in one file per root, shared by all programs
// of the user: every write is on the disk when it returns and keeps what other programs wrote. Names ignore case, and
// the name of a key's default value is empty. A damaged file reads as an empty one; the next write puts
// it aside and begins a new one.
class RegistryStore
{
public:
    enum Root : quint32 {
        ClassesRoot = 0x80000000,
        CurrentUser = 0x80000001,
        LocalMachine = 0x80000002,
        Users = 0x80000003,
        PerformanceData = 0x80000004,
        CurrentConfig = 0x80000005,
        DynData = 0x80000006
    };
    // QString for texts, quint32 for double words, QStringList for lists of texts, QByteArray for bytes.
    using Value = QVariant;

    static RegistryStore &Instance();
    // Where the files lie; tests and portable installations set it before the first use. Native path.
    static void SetFolder(const QString &nativeFolder);

    bool KeyExists(Root root, const QString &key) const;
    std::optional<Value> Read(Root root, const QString &key, const QString &name) const;
    QStringList ValueNames(Root root, const QString &key) const;
    QStringList SubKeys(Root root, const QString &key) const;
    // These create missing keys and raise CVException when the file cannot be written.
    void CreateKey(Root root, const QString &key);
    void Write(Root root, const QString &key, const QString &name, const Value &value);
    // False when there is nothing to delete. A key goes with all keys below it.
    bool DeleteValue(Root root, const QString &key, const QString &name);
    bool DeleteKey(Root root, const QString &key);

private:
    RegistryStore();
    QString FileName(Root root) const;
    void Change(Root root, const std::function<bool(RegistryKeys &)> &change);

    QString m_folder;
};
