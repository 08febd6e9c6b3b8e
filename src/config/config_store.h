/*
 * Keeps configuration values in local files, each bound to a key prefix, behind the interface of
 * ConfigStoreBase. Files have to be bound before keys are used, since a read or write needs a file
 * that covers its key. Besides the bindings the object holds a change id, the name of the main
 * file, a root directory and two flags, which the inline accessors expose without touching a file.
 */
#pragma once

#include "config/config_native.h"

#include <vector>

// A declaration is enough here, where the class appears only as a reference; code that calls into
// it needs the full type.
class TVakConfigXMLFast;

// The store over local configuration files. A key goes to the file with the longest matching prefix; among equal
// prefixes the file bound first wins. With no file for a key every operation raises.
class TVakConfigNat : public ConfigStoreBase
{
public:
    TVakConfigNat();
    // Defined outside the header, because destroying m_files needs the complete BoundFile, which
    // is only declared here.
    ~TVakConfigNat() override;

    void Clear() override;
    void RefreshDom() override;
    void BeginCache() override;
    void EndCache() override;
    void NotifyChanged() override {}
    // Hands back the stored id without a look at the files. Comparing it with GetCurrentChangeId
    // shows whether somebody else has changed one.
    QString GetChangeId() override { return m_changeId; }
    void SetChangeId(const QString &id) override { m_changeId = id; }
    // Another one after a file was changed by somebody else.
    QString GetCurrentChangeId() override;
    void SetDllCallBackFunction(ConfigHostCall callback) override;
    void SetDllUTF8Mode(bool value) override;
    // Only stores the name; whether the directory exists is not tested here.
    void SetRootDirectoryForWriteFileName(const QString &dir) override { m_rootDirectory = dir; }
    QString GetRootDirectoryForWriteFileName() override { return m_rootDirectory; }

    bool ReadRawData(const QString &key, int &type, QString &value) override;
    QString ReadString(const QString &key, const QString &defaultValue = {}) override;
    QStringList ReadStringList(const QString &key) override;
    void WriteString(const QString &key, const QString &value) override;
    void WriteBool(const QString &key, bool value) override;
    bool ReadBool(const QString &key, bool defaultValue) override;
    void WriteStringList(const QString &key, const QStringList &list) override;
    void WriteSubKeys(const QString &key, const QStringList &names) override;
    void DeleteKey(const QString &key) override;
    void DeleteAttribute(const QString &key, const QString &name) override;
    void DeleteValue(const QString &key) override;
    QStringList ReadSubKeys(const QString &key) override;
    QStringList ReadSubKeysRecursive(const QString &key) override;
    int ReadInteger(const QString &key, int defaultValue) override;
    void WriteInteger(const QString &key, int value) override;
    void WriteRect(const QString &key, const QRect &rect) override;
    void ReadRect(const QString &key, QRect &rect) override;
    void WriteVersion(double value) override;
    double ReadVersion() override;
    QStringList ReadAttributeList(const QString &key) override;
    QString ReadAttribute(const QString &key, const QString &name) override;
    void WriteAttribute(const QString &key, const QString &name, const QString &value) override;
    void WriteProgVersiontoCVK(const QString &key, const QString &version) override;

    QString GetFileNameForKey(const QString &key) override;
    bool SetFileForKey(const QString &keyPrefix, const QString &fileName, bool raiseOnError) override;
    void ClearFiles() override;
    bool SetFileDisabled(const QString &keyPrefix, bool disabled) override;
    bool HasAttributeOnPath(const QString &key, const QString &name, const QString &value) override;
    // True means that something is bound, not that a given key is covered, so an operation may
    // still raise.
    bool HasFiles() override { return !m_files.empty(); }
    bool IsReadOnly(bool showMessage) override;
    bool IsEqual(IVakConfigNat &other, const QString &key) override;
    QString MakeUserCfg(const QString &sourceFile) override;
    bool IsNewUserCfg() override { return m_newUserCfg; }
    QString UpdateUserCfg() override;
    bool CompareAndUpdateUserCfg(const QString &projectFile) override;
    bool KeyExists(const QString &key) override;
    bool SetMainConfigFile(const QString &fileName, bool raiseOnError) override;
    QString GetMainConfigFile() override { return m_mainConfigFile; }
    void SetPelmarIstRunning(bool value) override { m_pelmarIstRunning = value; }
    bool GetPelmarIstRunning() override { return m_pelmarIstRunning; }
    QStringList ExtractTexte(const QStringList &languages) override;
    void WriteRawData(const QString &key, int type, const QString &value) override;

private:
    struct BoundFile;

    // With files bound to "A" and "A\B", the key "A\B\C" goes to the second, the longer match. The
    // result is a reference, so callers have no null to test for.
    TVakConfigXMLFast &FindFile(const QString &key);
    QString UserCfgFile();

    std::vector<BoundFile> m_files;
    QString m_mainConfigFile;
    QString m_rootDirectory;
    QString m_changeId;
    // Holds what a caller last passed to SetPelmarIstRunning.
    bool m_pelmarIstRunning = false;
    bool m_newUserCfg = false;
};
