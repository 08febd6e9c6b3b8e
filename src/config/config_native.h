#pragma once

#include "base/exceptions.h"
#include "config/setting.h"

#include <QRect>

// The types of stored values, as ReadRawData and WriteRawData number them.
enum ConfigValueType { cvString = 0, cvInteger = 1, cvBoolean = 2, cvStringList = 3 };

// The host's entry for configuration calls.
using ConfigHostCall = qint32 (*)(qint32 operation, const char *key, char *value, char *reply);

// All reading and writing of settings goes through this interface: the local store works on files, the plug-in's store
// passes each call to the host, and the facade TVakConfig maps keys to variants and forwards to one of the two. Used
// from the user-interface thread only.
//
// Keys are paths with "\" between the parts; the empty key is the root. A value that is missing or of another type
// reads as the given default. A write that fails raises CVException and leaves the old value.
class IVakConfigNat
{
public:
    virtual ~IVakConfigNat() = default;

    // Settings that are declared; the operations below take keys that are only known at run time.
    template <typename T>
    typename Setting<T>::Value Read(const Setting<T> &setting);
    template <typename T>
    void Write(const Setting<T> &setting, const typename Setting<T>::Value &value);

    virtual void Clear() = 0;
    // Reads the main file again.
    virtual void RefreshDom() = 0;
    // Brackets nest. Writes inside reach the files at the outermost EndCache, all at once. See ConfigCache below.
    virtual void BeginCache() = 0;
    virtual void EndCache() = 0;

    // The change id tells whether somebody else changed the settings since the caller last read them.
    virtual void NotifyChanged() = 0;
    virtual QString GetChangeId() = 0;
    virtual void SetChangeId(const QString &id) = 0;
    virtual QString GetCurrentChangeId() = 0;

    virtual void SetDllCallBackFunction(ConfigHostCall callback) = 0;
    virtual void SetDllUTF8Mode(bool value) = 0;

    // File names are stored relative to this folder; when it is empty, to that of the file that holds the key.
    virtual void SetRootDirectoryForWriteFileName(const QString &dir) = 0;
    virtual QString GetRootDirectoryForWriteFileName() = 0;
    virtual QString ReadFileName(const QString &key, const QString &defaultValue = {}) = 0;
    virtual QStringList ReadFileNameList(const QString &key) = 0;
    virtual void WriteFileName(const QString &key, const QString &fileName) = 0;
    virtual void WriteFileNameList(const QString &key, const QStringList &list) = 0;

    // The value text without its type; false when there is none.
    virtual bool ReadRawData(const QString &key, int &type, QString &value) = 0;
    virtual QString ReadString(const QString &key, const QString &defaultValue = {}) = 0;
    virtual QStringList ReadStringList(const QString &key) = 0;
    virtual void WriteString(const QString &key, const QString &value) = 0;
    virtual void WriteBool(const QString &key, bool value) = 0;
    virtual bool ReadBool(const QString &key, bool defaultValue) = 0;
    virtual void WriteStringList(const QString &key, const QStringList &list) = 0;

    // Makes names the children of key: missing ones are created empty, others deleted.
    virtual void WriteSubKeys(const QString &key, const QStringList &names) = 0;
    virtual void DeleteSubKeys(const QString &key) = 0;
    virtual void DeleteKey(const QString &key) = 0;
    virtual void DeleteAttribute(const QString &key, const QString &name) = 0;
    virtual void DeleteValue(const QString &key) = 0;
    virtual QStringList ReadSubKeys(const QString &key) = 0;
    // The paths of all keys below key, relative to it, each before its children.
    virtual QStringList ReadSubKeysRecursive(const QString &key) = 0;

    virtual int ReadInteger(const QString &key, int defaultValue) = 0;
    virtual void WriteInteger(const QString &key, int value) = 0;
    virtual double ReadFloat(const QString &key, double defaultValue) = 0;
    virtual void WriteFloat(const QString &key, double value) = 0;
    virtual void WriteFont(const QString &key, const TFontData &font) = 0;
    virtual TFontData ReadFont(const QString &key, const TFontData &defaultFont = {}) = 0;
    // The stored right and bottom edge are left + width and top + height.
    virtual void WriteRect(const QString &key, const QRect &rect) = 0;
    // Leaves rect alone when none is stored.
    virtual void ReadRect(const QString &key, QRect &rect) = 0;
    virtual void WriteVersion(double value) = 0;
    virtual double ReadVersion() = 0;

    // One line per attribute: name, "|", value.
    virtual QStringList ReadAttributeList(const QString &key) = 0;
    // Empty when missing.
    virtual QString ReadAttribute(const QString &key, const QString &name) = 0;
    virtual void WriteAttribute(const QString &key, const QString &name, const QString &value) = 0;
    virtual int ReadIntegerAttribute(const QString &key, const QString &name, int defaultValue) = 0;
    virtual void WriteIntegerAttribute(const QString &key, const QString &name, int value) = 0;
    virtual bool ReadBoolAttribute(const QString &key, const QString &name, bool defaultValue) = 0;
    virtual void WriteBoolAttribute(const QString &key, const QString &name, bool value) = 0;
    virtual double ReadFloatAttribute(const QString &key, const QString &name, double defaultValue) = 0;
    virtual void WriteFloatAttribute(const QString &key, const QString &name, double value) = 0;
    virtual void WriteProgVersiontoCVK(const QString &key, const QString &version) = 0;

    // Each key belongs to the file with the longest prefix that the key begins with; the main file has the empty
    // prefix.
    virtual QString GetFileNameForKey(const QString &key) = 0;
    // False when the file cannot be read; with raiseOnError the exception goes on.
    virtual bool SetFileForKey(const QString &keyPrefix, const QString &fileName, bool raiseOnError) = 0;
    virtual void ClearFiles() = 0;
    // A disabled file hands its keys to the file with the next shorter prefix.
    virtual bool SetFileDisabled(const QString &keyPrefix, bool disabled) = 0;
    // Whether the key, or a key above it, has the attribute with exactly this value.
    virtual bool HasAttributeOnPath(const QString &key, const QString &name, const QString &value) = 0;
    virtual bool HasFiles() = 0;
    virtual bool IsReadOnly(bool showMessage) = 0;

    // Replaces the subtree by that of source.
    virtual void CopyFrom(IVakConfigNat &source, const QString &key) = 0;
    virtual bool IsEqual(IVakConfigNat &other, const QString &key) = 0;

    // The file of one user with the "USER" subtree of the project. These return its name.
    virtual QString MakeUserCfg(const QString &sourceFile) = 0;
    virtual bool IsNewUserCfg() = 0;
    virtual QString UpdateUserCfg() = 0;
    virtual QString GetUserDirectory() = 0;
    virtual QString GetPersonalDirectory() = 0;
    // Adds what the project file has and the user's file lacks; true when there was something.
    virtual bool CompareAndUpdateUserCfg(const QString &projectFile) = 0;

    virtual bool KeyExists(const QString &key) = 0;
    virtual QString ExpandFileName(const QString &key, const QString &fileName) = 0;
    virtual QString MakeRelativeFileName(const QString &key, const QString &fileName) = 0;
    // Releases all files first. See SetFileForKey.
    virtual bool SetMainConfigFile(const QString &fileName, bool raiseOnError) = 0;
    virtual QString GetMainConfigFile() = 0;
    virtual void SetPelmarIstRunning(bool value) = 0;
    // Whether the authoring program is the host.
    virtual bool GetPelmarIstRunning() = 0;
    // One line for each multi-language text and language: key, ":", id, tab, language, tab, text. No languages: all.
    virtual QStringList ExtractTexte(const QStringList &languages) = 0;
    // type is a ConfigValueType; any other number raises.
    virtual void WriteRawData(const QString &key, int type, const QString &value) = 0;
    virtual bool GetUseLocalPath() = 0;
};

template <typename T>
typename Setting<T>::Value IVakConfigNat::Read(const Setting<T> &setting)
{
    const auto &[key, defaultValue] = setting;
    if constexpr (std::is_same_v<T, bool>) {
        return ReadBool(key, defaultValue);
    } else if constexpr (std::is_same_v<T, int> || std::is_enum_v<T>) {
        return T(ReadInteger(key, int(defaultValue)));
    } else if constexpr (std::is_same_v<T, double>) {
        return ReadFloat(key, defaultValue);
    } else if constexpr (std::is_same_v<T, QString>) {
        return ReadString(key, defaultValue);
    } else if constexpr (std::is_same_v<T, FilePath>) {
        return ReadFileName(key, defaultValue);
    } else if constexpr (std::is_same_v<T, TFontData>) {
        return ReadFont(key, defaultValue);
    } else {
        static_assert(std::is_same_v<T, QStringList>, "settings of this type have no stored form");
        const QStringList list = ReadStringList(key);
        return list.isEmpty() ? defaultValue : list;
    }
}

template <typename T>
void IVakConfigNat::Write(const Setting<T> &setting, const typename Setting<T>::Value &value)
{
    if constexpr (std::is_same_v<T, bool>)
        WriteBool(setting.key, value);
    else if constexpr (std::is_same_v<T, int> || std::is_enum_v<T>)
        WriteInteger(setting.key, int(value));
    else if constexpr (std::is_same_v<T, double>)
        WriteFloat(setting.key, value);
    else if constexpr (std::is_same_v<T, QString>)
        WriteString(setting.key, value);
    else if constexpr (std::is_same_v<T, FilePath>)
        WriteFileName(setting.key, value);
    else if constexpr (std::is_same_v<T, TFontData>)
        WriteFont(setting.key, value);
    else
        WriteStringList(setting.key, value);
}

// What every store makes of its own basic operations, so that the local and the host's store agree.
class ConfigStoreBase : public IVakConfigNat
{
public:
    QString ReadFileName(const QString &key, const QString &defaultValue = {}) override;
    QStringList ReadFileNameList(const QString &key) override;
    void WriteFileName(const QString &key, const QString &fileName) override;
    void WriteFileNameList(const QString &key, const QStringList &list) override;
    void DeleteSubKeys(const QString &key) override;
    QStringList ReadSubKeysRecursive(const QString &key) override;
    double ReadFloat(const QString &key, double defaultValue) override;
    void WriteFloat(const QString &key, double value) override;
    void WriteFont(const QString &key, const TFontData &font) override;
    TFontData ReadFont(const QString &key, const TFontData &defaultFont = {}) override;
    int ReadIntegerAttribute(const QString &key, const QString &name, int defaultValue) override;
    void WriteIntegerAttribute(const QString &key, const QString &name, int value) override;
    bool ReadBoolAttribute(const QString &key, const QString &name, bool defaultValue) override;
    void WriteBoolAttribute(const QString &key, const QString &name, bool value) override;
    double ReadFloatAttribute(const QString &key, const QString &name, double defaultValue) override;
    void WriteFloatAttribute(const QString &key, const QString &name, double value) override;
    void CopyFrom(IVakConfigNat &source, const QString &key) override;
    QString GetUserDirectory() override;
    QString GetPersonalDirectory() override;
    QString ExpandFileName(const QString &key, const QString &fileName) override;
    QString MakeRelativeFileName(const QString &key, const QString &fileName) override;
    bool GetUseLocalPath() override;
};

// A cache bracket of a store or a file that ends with its scope. Call Finish at the end of the work: it raises when the
// files cannot be written. When an exception leaves the scope before, what was written so far is still saved.
template <typename Config>
class ConfigCache
{
public:
    explicit ConfigCache(Config &config) : m_config(&config) { config.BeginCache(); }
    ~ConfigCache()
    {
        if (!m_config)
            return;
        try {
            m_config->EndCache();
        } catch (const std::exception &e) {
            qWarning("The settings could not be saved: %s", qUtf8Printable(GetExceptionTextW(e)));
        }
    }
    void Finish() { std::exchange(m_config, nullptr)->EndCache(); }
    ConfigCache(const ConfigCache &) = delete;
    ConfigCache &operator=(const ConfigCache &) = delete;

private:
    Config *m_config;
};

// The path of a key below another one, or below the root.
QString ChildKey(const QString &key, const QString &child);

// What stands for the catalogue in the names of folders.
QString CatalogueFolderName(IVakConfigNat &config);

// While it lives, settings are as the catalogue has them, not its user.
class WithoutUserFile
{
public:
    explicit WithoutUserFile(IVakConfigNat &config);
    ~WithoutUserFile();
    Q_DISABLE_COPY_MOVE(WithoutUserFile)

private:
    IVakConfigNat &m_config;
    const bool m_isDisabled;
};

// Copies the subtree at sourceKey, values with their types, attributes and children, over targetKey.
void CopyConfigSubtree(IVakConfigNat &source, const QString &sourceKey, IVakConfigNat &target,
                       const QString &targetKey);
