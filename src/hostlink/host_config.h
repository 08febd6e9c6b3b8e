#pragma once

#include "config/config_facade.h"
#include "hostlink/host_link.h"

// The host's settings, reached through its configuration call. Nothing is kept here: every read asks the host.
class TVakConfigNatDll : public ConfigStoreBase
{
public:
    void BeginCache() override { Call(hcBeginCache); }
    void EndCache() override { Call(hcEndCache); }
    void NotifyChanged() override { Call(hcNotifyChanged); }
    QString GetChangeId() override { return m_changeId; }
    void SetChangeId(const QString &id) override { m_changeId = id; }
    QString GetCurrentChangeId() override;
    // To be given before anything else is asked.
    void SetDllCallBackFunction(ConfigHostCall callback) override { m_hostCall = callback; }
    // Settings always travel as UTF-8.
    void SetDllUTF8Mode(bool) override {}
    QString GetRootDirectoryForWriteFileName() override { return {}; }

    bool ReadRawData(const QString &key, int &type, QString &value) override;
    QString ReadString(const QString &key, const QString &defaultValue = {}) override;
    QStringList ReadStringList(const QString &key) override { return ReadList(hcReadStringList, key); }
    void WriteString(const QString &key, const QString &value) override;
    void WriteBool(const QString &key, bool value) override;
    bool ReadBool(const QString &key, bool defaultValue) override;
    void WriteStringList(const QString &key, const QStringList &list) override;
    void WriteSubKeys(const QString &key, const QStringList &names) override;
    void DeleteKey(const QString &key) override;
    void DeleteAttribute(const QString &key, const QString &name) override;
    QStringList ReadSubKeys(const QString &key) override { return ReadList(hcReadSubKeys, key); }
    int ReadInteger(const QString &key, int defaultValue) override;
    void WriteInteger(const QString &key, int value) override;
    double ReadVersion() override;
    QStringList ReadAttributeList(const QString &key) override { return ReadList(hcReadAttributeList, key); }
    QString ReadAttribute(const QString &key, const QString &name) override;
    void WriteAttribute(const QString &key, const QString &name, const QString &value) override;

    QString GetFileNameForKey(const QString &key) override;
    bool SetFileDisabled(const QString &keyPrefix, bool disabled) override;
    bool HasAttributeOnPath(const QString &key, const QString &name, const QString &value) override;
    bool HasFiles() override;
    bool IsReadOnly(bool showMessage) override;
    bool KeyExists(const QString &key) override;
    QString GetMainConfigFile() override;
    bool GetPelmarIstRunning() override;
    void WriteRawData(const QString &key, int type, const QString &value) override;
    // Puts a checksum of the value at key into targetKey.
    void WriteChecksum(const QString &key, const QString &targetKey);

    // Refused: these need files of one's own.
    void Clear() override { RefuseInPlugin("Clear"); }
    void RefreshDom() override { RefuseInPlugin("RefreshDom"); }
    void SetRootDirectoryForWriteFileName(const QString &) override
    {
        RefuseInPlugin("SetRootDirectoryForWriteFileName");
    }
    void DeleteValue(const QString &) override { RefuseInPlugin("DeleteValue"); }
    void WriteRect(const QString &, const QRect &) override { RefuseInPlugin("WriteRect"); }
    void ReadRect(const QString &, QRect &) override { RefuseInPlugin("ReadRect"); }
    void WriteVersion(double) override { RefuseInPlugin("WriteVersion"); }
    void WriteProgVersiontoCVK(const QString &, const QString &) override { RefuseInPlugin("WriteProgVersiontoCVK"); }
    bool SetFileForKey(const QString &, const QString &, bool) override { RefuseInPlugin("SetFileForKey"); }
    void ClearFiles() override { RefuseInPlugin("ClearFiles"); }
    bool IsEqual(IVakConfigNat &, const QString &) override { RefuseInPlugin("IsEqual"); }
    QString MakeUserCfg(const QString &) override { RefuseInPlugin("MakeUserCfg"); }
    bool IsNewUserCfg() override { RefuseInPlugin("IsNewUserCfg"); }
    QString UpdateUserCfg() override { RefuseInPlugin("UpdateUserCfg"); }
    bool CompareAndUpdateUserCfg(const QString &) override { RefuseInPlugin("CompareAndUpdateUserCfg"); }
    bool SetMainConfigFile(const QString &, bool) override { RefuseInPlugin("SetMainConfigFile"); }
    void SetPelmarIstRunning(bool) override { RefuseInPlugin("SetPelmarIstRunning"); }
    QStringList ExtractTexte(const QStringList &) override { RefuseInPlugin("ExtractTexte"); }

private:
    int Call(HostConfigOperation operation, const char *key = nullptr, char *value = nullptr, char *reply = nullptr);
    // The text of the reply, until the next call.
    const char *Ask(HostConfigOperation operation, const char *key = nullptr, char *value = nullptr);
    QStringList ReadList(HostConfigOperation operation, const QString &key);
    void WriteList(HostConfigOperation operation, const QString &key, const QStringList &list);

    ConfigHostCall m_hostCall = nullptr;
    QString m_changeId;
    // Buffers for the host; their last bytes stay zero.
    std::vector<char> m_reply = std::vector<char>(HostConfigCapacity + 2);
    std::vector<char> m_type = std::vector<char>(HostConfigCapacity + 2);
};

// The configuration that the library shares with its host.
class TVakConfigDll : public TVakConfig
{
    Q_OBJECT

public:
    explicit TVakConfigDll(QObject *owner = nullptr) : TVakConfig(std::make_unique<TVakConfigNatDll>(), owner) {}
};
