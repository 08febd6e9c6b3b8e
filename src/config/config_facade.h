#pragma once

#include "config/config_native.h"
#include "db/model/database_description.h"
#include "db/model/partslist_columns.h"

#include <QObject>

// The one object through which the system reads and writes settings. It forwards every key operation to a store, after
// mapping the key into a configuration variant when one is active, and adds what the store does not know: the database
// and parts-list descriptions with their caches, languages, encrypted values and the settings of each topic.
//
// A subclass only supplies the store. The facade lives until its owner frees it.
class TVakConfig : public QObject, public IVakConfigNat
{
    Q_OBJECT

public:
    // Empty: no variant.
    QString ReadVariant;
    QString WriteVariant;

    // Forwarded to the store. Operations that take a key map it first: reads fall back to the common configuration
    // where the variant has no valid branch; writes land in the variant and make the key valid there.
    void Clear() override { Store().Clear(); }
    void RefreshDom() override { Store().RefreshDom(); }
    void BeginCache() override { Store().BeginCache(); }
    void EndCache() override { Store().EndCache(); }
    void NotifyChanged() override { ResetCaches(true); }
    QString GetChangeId() override { return Store().GetChangeId(); }
    void SetChangeId(const QString &id) override { Store().SetChangeId(id); }
    QString GetCurrentChangeId() override { return Store().GetCurrentChangeId(); }
    void SetDllCallBackFunction(ConfigHostCall callback) override { Store().SetDllCallBackFunction(callback); }
    void SetDllUTF8Mode(bool value) override { Store().SetDllUTF8Mode(value); }
    void SetRootDirectoryForWriteFileName(const QString &dir) override
    {
        Store().SetRootDirectoryForWriteFileName(dir);
    }
    QString GetRootDirectoryForWriteFileName() override { return Store().GetRootDirectoryForWriteFileName(); }
    QString ReadFileName(const QString &key, const QString &defaultValue = {}) override
    {
        return Store().ReadFileName(MapReadKey(key), defaultValue);
    }
    QStringList ReadFileNameList(const QString &key) override { return Store().ReadFileNameList(MapReadKey(key)); }
    void WriteFileName(const QString &key, const QString &fileName) override
    {
        Store().WriteFileName(MapWriteKey(key), fileName);
    }
    void WriteFileNameList(const QString &key, const QStringList &list) override
    {
        Store().WriteFileNameList(MapWriteKey(key), list);
    }
    bool ReadRawData(const QString &key, int &type, QString &value) override
    {
        return Store().ReadRawData(MapReadKey(key), type, value);
    }
    QString ReadString(const QString &key, const QString &defaultValue = {}) override
    {
        return Store().ReadString(MapReadKey(key), defaultValue);
    }
    QStringList ReadStringList(const QString &key) override { return Store().ReadStringList(MapReadKey(key)); }
    void WriteString(const QString &key, const QString &value) override
    {
        Store().WriteString(MapWriteKey(key), value);
    }
    void WriteBool(const QString &key, bool value) override { Store().WriteBool(MapWriteKey(key), value); }
    bool ReadBool(const QString &key, bool defaultValue) override
    {
        return Store().ReadBool(MapReadKey(key), defaultValue);
    }
    void WriteStringList(const QString &key, const QStringList &list) override
    {
        Store().WriteStringList(MapWriteKey(key), list);
    }
    void WriteSubKeys(const QString &key, const QStringList &names) override
    {
        Store().WriteSubKeys(MapWriteKey(key), names);
    }
    void DeleteSubKeys(const QString &key) override { Store().DeleteSubKeys(MapWriteKey(key)); }
    void DeleteKey(const QString &key) override { Store().DeleteKey(MapWriteKey(key)); }
    void DeleteAttribute(const QString &key, const QString &name) override
    {
        Store().DeleteAttribute(MapWriteKey(key), name);
    }
    void DeleteValue(const QString &key) override { Store().DeleteValue(MapWriteKey(key)); }
    QStringList ReadSubKeys(const QString &key) override { return Store().ReadSubKeys(MapReadKey(key)); }
    QStringList ReadSubKeysRecursive(const QString &key) override
    {
        return Store().ReadSubKeysRecursive(MapReadKey(key));
    }
    int ReadInteger(const QString &key, int defaultValue) override
    {
        return Store().ReadInteger(MapReadKey(key), defaultValue);
    }
    void WriteInteger(const QString &key, int value) override { Store().WriteInteger(MapWriteKey(key), value); }
    double ReadFloat(const QString &key, double defaultValue) override
    {
        return Store().ReadFloat(MapReadKey(key), defaultValue);
    }
    void WriteFloat(const QString &key, double value) override { Store().WriteFloat(MapWriteKey(key), value); }
    void WriteFont(const QString &key, const TFontData &font) override { Store().WriteFont(MapWriteKey(key), font); }
    TFontData ReadFont(const QString &key, const TFontData &defaultFont = {}) override
    {
        return Store().ReadFont(MapReadKey(key), defaultFont);
    }
    void WriteRect(const QString &key, const QRect &rect) override { Store().WriteRect(MapWriteKey(key), rect); }
    void ReadRect(const QString &key, QRect &rect) override { Store().ReadRect(MapReadKey(key), rect); }
    void WriteVersion(double value) override { Store().WriteVersion(value); }
    double ReadVersion() override { return Store().ReadVersion(); }
    QStringList ReadAttributeList(const QString &key) override { return Store().ReadAttributeList(MapReadKey(key)); }
    QString ReadAttribute(const QString &key, const QString &name) override
    {
        return Store().ReadAttribute(MapReadKey(key), name);
    }
    void WriteAttribute(const QString &key, const QString &name, const QString &value) override
    {
        Store().WriteAttribute(MapWriteKey(key), name, value);
    }
    int ReadIntegerAttribute(const QString &key, const QString &name, int defaultValue) override
    {
        return Store().ReadIntegerAttribute(MapReadKey(key), name, defaultValue);
    }
    void WriteIntegerAttribute(const QString &key, const QString &name, int value) override
    {
        Store().WriteIntegerAttribute(MapWriteKey(key), name, value);
    }
    bool ReadBoolAttribute(const QString &key, const QString &name, bool defaultValue) override
    {
        return Store().ReadBoolAttribute(MapReadKey(key), name, defaultValue);
    }
    void WriteBoolAttribute(const QString &key, const QString &name, bool value) override
    {
        Store().WriteBoolAttribute(MapWriteKey(key), name, value);
    }
    double ReadFloatAttribute(const QString &key, const QString &name, double defaultValue) override
    {
        return Store().ReadFloatAttribute(MapReadKey(key), name, defaultValue);
    }
    void WriteFloatAttribute(const QString &key, const QString &name, double value) override
    {
        Store().WriteFloatAttribute(MapWriteKey(key), name, value);
    }
    void WriteProgVersiontoCVK(const QString &key, const QString &version) override
    {
        Store().WriteProgVersiontoCVK(key, version);
    }
    QString GetFileNameForKey(const QString &key) override { return Store().GetFileNameForKey(key); }
    bool SetFileForKey(const QString &keyPrefix, const QString &fileName, bool raiseOnError) override
    {
        return Store().SetFileForKey(keyPrefix, fileName, raiseOnError);
    }
    void ClearFiles() override { Store().ClearFiles(); }
    bool SetFileDisabled(const QString &keyPrefix, bool disabled) override
    {
        return Store().SetFileDisabled(keyPrefix, disabled);
    }
    bool HasAttributeOnPath(const QString &key, const QString &name, const QString &value) override
    {
        return Store().HasAttributeOnPath(key, name, value);
    }
    bool HasFiles() override { return Store().HasFiles(); }
    bool IsReadOnly(bool showMessage) override { return Store().IsReadOnly(showMessage); }
    void CopyFrom(IVakConfigNat &source, const QString &key) override;
    bool IsEqual(IVakConfigNat &other, const QString &key) override { return Store().IsEqual(other, key); }
    QString MakeUserCfg(const QString &sourceFile) override { return Store().MakeUserCfg(sourceFile); }
    bool IsNewUserCfg() override { return Store().IsNewUserCfg(); }
    QString UpdateUserCfg() override { return Store().UpdateUserCfg(); }
    QString GetUserDirectory() override { return Store().GetUserDirectory(); }
    QString GetPersonalDirectory() override { return Store().GetPersonalDirectory(); }
    bool CompareAndUpdateUserCfg(const QString &projectFile) override
    {
        return Store().CompareAndUpdateUserCfg(projectFile);
    }
    bool KeyExists(const QString &key) override { return Store().KeyExists(MapReadKey(key)); }
    QString ExpandFileName(const QString &key, const QString &fileName) override
    {
        return Store().ExpandFileName(key, fileName);
    }
    QString MakeRelativeFileName(const QString &key, const QString &fileName) override
    {
        return Store().MakeRelativeFileName(key, fileName);
    }
    bool SetMainConfigFile(const QString &fileName, bool raiseOnError) override;
    QString GetMainConfigFile() override { return Store().GetMainConfigFile(); }
    void SetPelmarIstRunning(bool value) override { Store().SetPelmarIstRunning(value); }
    bool GetPelmarIstRunning() override { return Store().GetPelmarIstRunning(); }
    QStringList ExtractTexte(const QStringList &languages) override { return Store().ExtractTexte(languages); }
    void WriteRawData(const QString &key, int type, const QString &value) override
    {
        Store().WriteRawData(MapWriteKey(key), type, value);
    }
    bool GetUseLocalPath() override { return Store().GetUseLocalPath(); }

    // Variants
    QStringList GetVariants();
    void AddVariant(const QString &name);
    void DeleteVariant(const QString &name);
    QString MapReadKey(const QString &key);
    QString MapWriteKey(const QString &key);
    void MarkVariantKeyValid(const QString &key, const QString &variant);
    bool IsVariantKeyValid(const QString &key, const QString &variant);
    // Removes every branch of a variant's subtree that holds no valid element.
    void PruneVariantKeys(const QString &key);
    // The list under the current read variant, then the entries that only other variants have.
    QStringList ReadStringListAllVariants(const QString &key);
    void DeleteKeyInAllVariants(const QString &key);

    // The caches are built on first use and dropped when the settings changed, here or in another program.
    void ResetCaches(bool notify);
    void CheckChangeId();
    // Grows with every reset, for those who keep something that was made of the settings.
    int CacheGeneration() const { return m_cacheGeneration; }
    bool IsSubtreeEqual(const QString &keyA, const QString &keyB);
    // Set on the configuration that an update import makes for itself.
    bool UpdateImportConfig = false;

    // The database description: built-in tables with the configured ones over them. A shared description stays as it is
    // for those who hold it, also when the settings change.
    TRefVakDataBaseDescription GetDataBaseDescription();
    void AssignDataBaseDescription(TVakDataBaseDescription &target);
    // Version 0: the configured one.
    void FillDataBaseDescription(TVakDataBaseDescription &description, double version);
    virtual void FillDefaultDataBaseDescription(TVakDataBaseDescription &description, double version);
    void WriteDataBaseDescription(const TVakDataBaseDescription &description);
    void ReadTypeConfiguration(const QString &fieldKey, TVakDataBaseField &field);
    virtual void WriteTypeConfiguration(const QString &fieldKey, const TVakDataBaseField &field);
    // From the configuration alone; false when it says nothing of the field.
    bool ReadFieldDescription(const QString &table, const QString &fieldName, TVakDataBaseField &field);
    // An empty language is the viewer's, no description the shared one.
    QString GetFieldDisplayName(const QString &table, const QString &fieldName, const QString &language = {},
                                const TVakDataBaseDescription *description = nullptr);
    QString GetTableDisplayName(const QString &table, const QString &language = {},
                                const TVakDataBaseDescription *description = nullptr);
    int GetFieldMaxNumber(const QString &table, const QString &fieldName);
    // Orders, notes and the other tables that belong to the user and not to the catalogue.
    bool IsUserDataTable(const QString &table);
    bool ChangeGlobalPriceConfig(bool removeGlobalKeys, bool writeBack);
    void RemoveGlobalPriceConfig();
    bool GetShowCurrencySymbol();
    bool GetShowAltPriceText();

    // Parts-list columns, for the current read variant.
    TRefStuecklistenDescription GetStuecklistenDescription();
    void AssignStuecklistenDescription(TStuecklistenDescription &target);
    void ReadStuecklistenDescription(TStuecklistenDescription &description);
    void ReadStuecklistenFelder(const QString &key, TStuecklistenFelder &felder);
    void WriteStuecklistenFelder(const QString &key, const TStuecklistenFelder &felder);
    void ApplyDataBaseDescription(TStuecklistenFelder &felder);
    void ApplyDataBaseDescriptionToFeld(TStuecklistenFeld &feld);
    void ReadStuecklistenFelderEditListe(const QString &key, TStuecklistenFelderEditListe &liste);
    QStringList GetStuecklistenEbenenNames(bool withEditSets);
    TInfoHeader ReadInfoHeader(const QString &keyPrefix, const QString &defaultFieldsText,
                               const QString &defaultMarkedCaption);

    // Languages, by their upper-case codes.
    QStringList GetViewerLanguages(bool allWhileAuthoring = false);
    QStringList GetAvailableLanguages(bool allWhileAuthoring = false);
    QStringList GetDataBaseLanguages();
    QStringList GetDokuLanguages();
    QStringList GetAllLanguages();
    QStringList GetLanguagesFallback();
    // In which people read the captions of fields: those of the viewer, and while authoring the program's own.
    QStringList GetCaptionLanguages();
    bool HasLanguagesFallback() { return !GetLanguagesFallback().isEmpty(); }
    // The lists that a language can be checked against; the first and the last hold all languages while authoring.
    enum LanguageKind { lkViewerOrAll = 0, lkViewer = 1, lkDataBase = 2, lkDoku = 3, lkAvailableOrAll = 4 };
    // The code when the list has it, else EN or the first of the list.
    QString ValidateLanguage(LanguageKind kind, const QString &code);
    virtual QString GetViewerLanguage();
    void SetViewerLanguage(const QString &code);
    QString GetDataBaseLanguage();
    QString GetDokuLanguage();
    void ReadMultiSprache(const QString &key, TVakMultiSprache &target, const QString &defaultMarkedText = {});
    void WriteMultiSprache(const QString &key, const TVakMultiSprache &source);
    void TranslateToMultiSprache(TVakMultiSprache &target, const QString &markedText);

    // Values that nobody reads in the file, but whoever has it can use. Version 0 or 1 is the method, -1 that of the
    // database version.
    QString ReadEncryptedString(const QString &key, const QString &defaultValue = {});
    void WriteEncryptedString(const QString &key, const QString &value, int version = -1);

    // Settings of the program
    double GetDataBaseVersion();
    void SetDataBaseVersion(double version);
    QString GetDataBaseType();
    QString GetLocalDataBaseFolder(const QString &defaultFolder = u"Data"_s);
    QString GetPdfPath();
    void SetPdfPath(const QString &folder);
    QString GetCurrency();
    void SetCurrency(const QString &code);
    void SetAllCurrencies(const QStringList &list);
    QString GetKennung(bool withAux);
    QString GetCatalogUserDirectory();
    QString ExpandRelativePath(const QString &path);
    QString ReadFilePath(const QString &key);
    QString ReadRelativeFileName(const QString &key);
    int GetPictureHeight(int kind);
    void ReadDateConfiguration(TDateTypeConfig &dateConfig);
    bool IsUnicodeLogFile();
    bool GetTimeStampLogFile();
    void SetTimeStampLogFile(bool value);
    void WriteSplashIni();

protected:
    TVakConfig(std::unique_ptr<IVakConfigNat> store, QObject *owner);
    IVakConfigNat &Store() const { return *m_store; }

private:
    void ReadTableDescription(TVakDataBaseTable &table);
    void ReadFieldSettings(const QString &key, TVakDataBaseField &field, quint8 flags);
    void WriteTableDescription(const TVakDataBaseTable &table);
    bool HasGlobalPriceSettings();
    std::optional<TPriceTypeConfig> ReadPriceConfiguration();
    void ReadEbene(TEbenenDaten &ebene);

    // Descriptions are built anew after this time, in case a change went unnoticed.
    static constexpr qint64 MaxCacheAgeMs = 599'000;
    static constexpr double DefaultDataBaseVersion = 5.9;

    const std::unique_ptr<IVakConfigNat> m_store;
    TRefVakDataBaseDescription m_description;
    QElapsedTimer m_descriptionAge;
    double m_descriptionVersion = 0;
    TStuecklistenDescriptionCache m_partsLists;
    QElapsedTimer m_partsListsAge;
    double m_partsListsVersion = 0;
    QString m_databaseVersionText; // as stored; empty for the default
    double m_databaseVersion = DefaultDataBaseVersion;
    int m_cacheGeneration = 0;
    QString m_localDataBaseFolder;
};

// The facade over local configuration files.
class TVakConfigExe : public TVakConfig
{
    Q_OBJECT

public:
    explicit TVakConfigExe(QObject *owner = nullptr);
};
