#pragma once

#include "base/exceptions.h"

#include <QHash>
#include <QObject>

// A language plug-in that cannot be loaded or lacks an export.
class ELoadPluginError : public CVException
{
public:
    using CVException::CVException;
};

// The texts that a file "TRANSLATIONS_CUSTOM/lang_xx.cut" puts in the place of those of one language plug-in: a line
// for each with the German text, a tab and the replacement; "#Version ..." ties the file to one version of the plug-in.
class TCVCustomTrans
{
public:
    // Does nothing when there is no such file.
    void Load(const QString &fileName);
    void Clear();
    void AssignIndex(const QString &key, int index);
    std::optional<QString> LookupByIndex(int index) const;

    QString Version;

private:
    QHash<QString, QString> m_texts;
    QHash<int, QString> m_byIndex;
};

// One language: a shared object whose texts are numbered from 1. The German one also holds the texts as they stand in
// the program, from Offset + 1 on.
class TCVLPlugin
{
public:
    TCVLPlugin() = default;
    ~TCVLPlugin() { Unload(); }
    TCVLPlugin(const TCVLPlugin &) = delete;
    TCVLPlugin &operator=(const TCVLPlugin &) = delete;

    // Needs the full path, so that no other file of that name runs. Raises ELoadPluginError.
    void Load(const QString &fileName);
    void Unload();

    // The language code and "?" when there is no such text.
    QString GetText(int index) const;
    QString GetFileVersion() const { return m_fileVersion; }

    QString Author;
    QString Name; // without folder
    QString FileName;
    QString Description;
    QString Code; // upper case
    QString FullName;
    int LanguageId = 0;
    int MaxEntry = 0;
    TCVCustomTrans CustomTrans;

private:
    void *m_handle = nullptr;
    const char *(*m_getText)(int) = nullptr;
    QString m_fileVersion;
};

// The languages that lie beside the program as "lang_xx.DLL". Plug-ins of another version than the German one are left
// out, because the numbers of their texts do not fit.
class TCVLPluginManager : public QObject
{
    Q_OBJECT

public:
    explicit TCVLPluginManager(QObject *parent = nullptr);
    ~TCVLPluginManager() override;

    const QString &GetExtension() const { return m_extension; }
    void SetExtension(const QString &value);
    QString FileName; // stands before "lang_"
    QString Folder;   // native; the program's own folder when empty
    int Offset = 4000;
    static constexpr const char *Version = "1.0";

    // One that cannot be loaded is reported to the user, and the others are loaded.
    void LoadPlugins();
    void LoadPlugin(const QString &fileName);
    void ClearPlugins();
    void DeletePlugin(int index);
    int Count() const { return int(m_plugins.size()); }
    TCVLPlugin &GetPlugin(int index) const;
    TCVLPlugin *FindPlugin(const QString &code) const;
    bool HasLanguage(const QString &code) const { return FindPlugin(code); }

    // The number of a German text, without its marker; -1 when the German plug-in does not hold it.
    int IndexOfText(const QString &germanText);
    // Falls back to English. What then is still missing gives the code with "?", or "??" when the language is not
    // loaded.
    QString GetText(const QString &code, int index) const;
    // Without fallback; empty when the language is not loaded.
    QString GetRawText(const QString &code, int index) const;
    int GetMaxEntry(const QString &code) const;

    QStringList GetLanguageCodes() const;
    QString GetLanguageCodesText() const { return GetLanguageCodes().join(u','); }
    // Code, full name, number of the language and file name, joined with "|".
    QStringList GetLanguageList() const;

Q_SIGNALS:
    void OnBeforeLoading();
    void OnAfterLoading();
    void OnBeforeLoad(const QString &fileName, bool &allowLoad);
    void OnAfterLoad(const QString &fileName);

private:
    QString m_extension = u"DLL"_s;
    QString m_identifier; // the version that all plug-ins share
    std::vector<std::unique_ptr<TCVLPlugin>> m_plugins;
    QHash<QString, int> m_germanIndex;
};

void RemoveUnloadedLanguages(const TCVLPluginManager &manager, QStringList &languages);
