/*
 * Loads translation plug-ins from shared objects and finds their texts by language code and
 * number. LoadPlugins puts the German file first and passes each one to LoadPlugin, which keeps
 * only plug-ins with the same file version as the first one loaded. IndexOfText turns a German
 * text into its number, and GetText turns that number into the text of another language. Custom
 * replacements are read with each plug-in, but get their numbers only when IndexOfText builds its
 * index; until then the plug-ins' own texts are returned.
 */
#include "base/language_plugins.h"

#include "base/file_system.h"
#include "base/logs.h"
#include "base/path_map.h"
#include "base/text_files.h"
#include "base/wide_text.h"

#include <dlfcn.h>

void TCVCustomTrans::Load(const QString &fileName)
{
    Clear();
    if (!QFile::exists(PathMap::ToNative(fileName)))
        return;
    TUnicodeFileReader reader(fileName);
    while (!reader.Eof()) {
        const QString line = reader.ReadLine();
        const qsizetype tab = line.indexOf(u'\t');
        // The mark has nine characters, so "#Version 1.2" gives "1.2". Other lines that begin with
        // "#" and lines without a tab are skipped, and a later line replaces an earlier one with
        // the same German text.
        if (line.startsWith("#Version "_L1))
            Version = line.mid(9);
        else if (!line.startsWith(u'#') && tab >= 0)
            m_texts.insert(line.left(tab), line.mid(tab + 1) == "<empty>"_L1 ? u" "_s : line.mid(tab + 1));
    }
}

void TCVCustomTrans::Clear()
{
    m_texts.clear();
    m_byIndex.clear();
    Version.clear();
}

// One German text can stand under several numbers; each of them gets the replacement. A text
// without a replacement leaves no entry, so LookupByIndex finds nothing and the plug-in's own text
// counts.
void TCVCustomTrans::AssignIndex(const QString &key, int index)
{
    if (const auto text = m_texts.constFind(key); text != m_texts.cend())
        m_byIndex.insert(index, *text);
}

std::optional<QString> TCVCustomTrans::LookupByIndex(int index) const
{
    const auto text = m_byIndex.constFind(index);
    return text == m_byIndex.cend() ? std::nullopt : std::optional(*text);
}

void TCVLPlugin::Load(const QString &fileName)
{
    Unload();
    FileName = fileName;
    Name = QFileInfo(fileName).fileName();
    if (QDir::isRelativePath(fileName))
        throw ELoadPluginError(u"Error loading Plug-In \"%1\", the path is not complete"_s.arg(fileName));
    // Reset so that the code reported below cannot stem from an earlier call.
    errno = 0;
    m_handle = UniLoadLibrary(fileName);
    if (!m_handle) {
        // Taken before anything else runs, as later calls may change errno.
        const int code = errno;
        const char *reason = dlerror();
        throw ELoadPluginError(u"Error loading Plug-In \"%1\", "_s.arg(fileName) +
                               (reason ? u"\r\nMessage: %1, "_s.arg(QString::fromLocal8Bit(reason)) : QString()) +
                               QString::asprintf("ErrorCode = 0x%08X", unsigned(code)));
    }

    bool complete = true;
    // The pointer passed in decides the signature. A missing export only clears the flag, and the
    // search goes on, so completeness is checked once at the end.
    const auto find = [&]<typename Function>(const char *name, Function *&function) {
        function = reinterpret_cast<Function *>(dlsym(m_handle, name));
        complete = complete && function;
        return function != nullptr;
    };
    const auto text = [&](const char *name) {
        const char *(*function)() = nullptr;
        return find(name, function) ? QString::fromUtf8(function()) : QString();
    };
    const auto number = [&](const char *name) {
        int (*function)() = nullptr;
        return find(name, function) ? function() : 0;
    };
    Author = text("GetAuthor");
    Description = text("GetDescription");
    Code = UpperCaseText(text("GetSPK"));
    // The UTF-8 name is optional, so it is probed with dlsym directly: through find, its absence
    // would make the whole plug-in count as incomplete.
    FullName = text(dlsym(m_handle, "GetFullNameUTF8") ? "GetFullNameUTF8" : "GetFullName");
    LanguageId = number("GetSpkId");
    MaxEntry = number("GetMaxEntry");
    m_fileVersion = text("GetFileVersion");
    find("GetEntryText", m_getText);
    if (!complete) {
        Unload();
        throw ELoadPluginError(u"Error loading Plugin-Data \"%1\""_s.arg(fileName));
    }

    const QFileInfo file(fileName);
    // For "/app/lang_de.DLL" this reads "/app/TRANSLATIONS_CUSTOM/lang_de.cut". A file without a
    // version line fits every plug-in version; one that names another version is dropped again.
    CustomTrans.Load(file.path() + u"/TRANSLATIONS_CUSTOM/"_s + file.completeBaseName() + u".cut"_s);
    if (!CustomTrans.Version.isEmpty() && CustomTrans.Version != m_fileVersion)
        CustomTrans.Clear();
}

void TCVLPlugin::Unload()
{
    if (m_handle)
        dlclose(m_handle);
    m_handle = nullptr;
    // Points into the library just closed, so it must go together with the handle. GetText then
    // answers with the code and "?".
    m_getText = nullptr;
    CustomTrans.Clear();
}

QString TCVLPlugin::GetText(int index) const
{
    // A replacement is returned even when it is empty; only the plug-in's own text is tested for
    // that.
    if (const auto text = CustomTrans.LookupByIndex(index))
        return *text;
    const QString text = m_getText ? QString::fromUtf8(m_getText(index)) : QString();
    return text.isEmpty() ? Code + u'?' : text;
}

TCVLPluginManager::TCVLPluginManager(QObject *parent) : QObject(parent) {}

TCVLPluginManager::~TCVLPluginManager() = default;

void TCVLPluginManager::SetExtension(const QString &value)
{
    if (value == m_extension)
        return;
    if (value.isEmpty() || value.size() > 3)
        throw CVException(u"Extension must be between 1 and 3 characters"_s);
    m_extension = value;
}

void TCVLPluginManager::LoadPlugins()
{
    Q_EMIT OnBeforeLoading();
    const QString germanFile = FileName + u"lang_de."_s + m_extension;
    const QDir folder(Folder.isEmpty() ? QFileInfo(PathMap::ToNative(FindInstalled(germanFile))).path() : Folder);
    // Sorted by name, and the partition keeps that order behind the German file: bg, de, en
    // becomes de, bg, en. The language lists later follow this order.
    QStringList names = folder.entryList({FileName + u"lang_*."_s + m_extension}, QDir::Files, QDir::Name);
    // The German one decides which version the others must have.
    std::stable_partition(names.begin(), names.end(),
                          [&](const QString &name) { return SameTextNoCase(name, germanFile); });
    for (const QString &name : names) {
        try {
            // A directly connected slot can set this to false; the file is then skipped, and
            // OnAfterLoad is not emitted for it.
            bool allowLoad = true;
            Q_EMIT OnBeforeLoad(name, allowLoad);
            if (!allowLoad)
                continue;
            LoadPlugin(folder.absoluteFilePath(name));
            Q_EMIT OnAfterLoad(name);
        } catch (const std::exception &e) {
            ReportUnhandled(e);
        }
    }
    Q_EMIT OnAfterLoading();
}

void TCVLPluginManager::LoadPlugin(const QString &fileName)
{
    auto plugin = std::make_unique<TCVLPlugin>();
    plugin->Load(fileName);
    // Normally the German plug-in sets the version. If it failed to load, the next one that loads
    // does. A plug-in that does not match is destroyed at the end of this method, which closes its
    // library.
    if (m_identifier.isEmpty())
        m_identifier = plugin->GetFileVersion();
    if (plugin->GetFileVersion() == m_identifier)
        m_plugins.push_back(std::move(plugin));
}

void TCVLPluginManager::ClearPlugins()
{
    // These three belong together: the index comes from the German plug-in, and an old identifier
    // would keep out plug-ins of a new version. Offset keeps its value, even when it was doubled.
    m_plugins.clear();
    m_germanIndex.clear();
    m_identifier.clear();
}

TCVLPlugin &TCVLPluginManager::GetPlugin(int index) const
{
    if (index < 0 || index >= Count())
        throw CVException(u"Invalid index"_s);
    return *m_plugins[size_t(index)];
}

void TCVLPluginManager::DeletePlugin(int index)
{
    // Called only for its range check, since erasing outside the vector is undefined.
    GetPlugin(index);
    m_plugins.erase(m_plugins.begin() + index);
}

// The manager keeps ownership; the pointer is valid until the plug-in is deleted or all are
// cleared.
TCVLPlugin *TCVLPluginManager::FindPlugin(const QString &code) const
{
    for (const auto &plugin : m_plugins) {
        if (SameTextNoCase(plugin->Code, code))
            return plugin.get();
    }
    return nullptr;
}

int TCVLPluginManager::IndexOfText(const QString &germanText)
{
    // Built on first use. Without a German plug-in the count is 0, the index stays empty and the
    // next call tries again.
    if (m_germanIndex.isEmpty()) {
        const int count = GetMaxEntry(u"DE"_s);
        // The German keys must lie behind the numbered texts. With 4500 entries, 4001 would still
        // be an ordinary text, so Offset becomes 8000 and the key of entry 1 is read at 8001.
        if (count >= Offset)
            Offset *= 2;
        for (int index = 1; index <= count; ++index) {
            const QString key = GetRawText(u"DE"_s, index + Offset);
            m_germanIndex.insert(key, index);
            for (const auto &plugin : m_plugins)
                plugin->CustomTrans.AssignIndex(key, index);
        }
    }
    return m_germanIndex.value(germanText, -1);
}

QString TCVLPluginManager::GetText(const QString &code, int index) const
{
    const TCVLPlugin *plugin = FindPlugin(code);
    const QString text = plugin ? plugin->GetText(index) : code + "??"_L1;
    // Case is ignored because a plug-in answers with its upper-case code: asked for "fr", it gives
    // "FR?" for a missing text.
    if (text != code + "??"_L1 && !SameTextNoCase(text, code + u'?'))
        return text;
    const TCVLPlugin *english = FindPlugin(u"EN"_s);
    const QString englishText = english ? english->GetText(index) : QString();
    return englishText.isEmpty() || englishText.startsWith("EN?"_L1) ? text : englishText;
}

QString TCVLPluginManager::GetRawText(const QString &code, int index) const
{
    const TCVLPlugin *plugin = FindPlugin(code);
    // A loaded plug-in still answers an unknown number with its code and "?".
    return plugin ? plugin->GetText(index) : QString();
}

int TCVLPluginManager::GetMaxEntry(const QString &code) const
{
    const TCVLPlugin *plugin = FindPlugin(code);
    return plugin ? plugin->MaxEntry : 0;
}

QStringList TCVLPluginManager::GetLanguageCodes() const
{
    QStringList codes;
    for (const auto &plugin : m_plugins)
        codes << plugin->Code;
    return codes;
}

QStringList TCVLPluginManager::GetLanguageList() const
{
    QStringList lines;
    for (const auto &plugin : m_plugins) {
        lines << QStringList{plugin->Code, plugin->FullName, QString::number(plugin->LanguageId),
                             LowerCaseText(plugin->Name)}
                     .join(u'|');
    }
    return lines;
}

void RemoveUnloadedLanguages(const TCVLPluginManager &manager, QStringList &languages)
{
    languages.removeIf([&](const QString &code) { return !manager.HasLanguage(code); });
}
