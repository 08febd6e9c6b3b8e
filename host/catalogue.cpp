#include "host/catalogue.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "db/record_filter.h"

Catalogue::Catalogue(bool authoring)
{
    m_config.SetPelmarIstRunning(authoring);
    m_database.SetConfig(&m_config);
    m_database.OnFilterChanged = [this](TVakDbsBase &) { ReloadFilter(); };
    m_formOwner.SetConfig(&m_config);
    m_formOwner.SetDbs(&m_database);
    m_formOwner.SetVisObject(&m_values);
}

Catalogue::~Catalogue()
{
    try {
        Close();
    } catch (const std::exception &e) {
        qWarning("The catalogue was not closed in order: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

void Catalogue::Open(const QString &projectFile)
{
    const QString previous = IsOpen() ? m_config.GetMainConfigFile() : QString();
    Close();
    try {
        OpenFiles(projectFile);
    } catch (const std::exception &e) {
        const QString reason = GetExceptionTextW(e);
        m_database.SetConnected(false);
        if (!previous.isEmpty())
            Open(previous);
        throw CVException(TranslateText(u"!!Der Katalog lässt sich nicht öffnen:"_s) + u' ' +
                          PathMap::ToNative(projectFile) + u"\r\n\r\n"_s + reason);
    }
    Q_EMIT Changed();
}

void Catalogue::OpenFiles(const QString &projectFile)
{
    if (!IsExistingFile(projectFile))
        throw CVException(TranslateText(u"!!Es gibt keine solche Datei."_s));
    m_config.SetMainConfigFile(projectFile, true);
    // Who reads a catalogue from a medium has settings all the same.
    if (IsFileWriteProtected(projectFile, true))
        m_config.SetFileForKey(u"USER"_s, m_config.MakeUserCfg(projectFile), true);
    m_database.SetConnected(true);
    if (!m_database.TableExists(u"KATALOG"_s))
        throw CVException(TranslateText(u"!!Die Datenbank des Katalogs ist leer."_s));
    m_values.Init(&m_config, &m_database);
    m_database.GetFilter().LoadFromConfig(m_config, nullptr);
}

void Catalogue::Close()
{
    if (!IsOpen())
        return;
    m_database.SetConnected(false);
    Q_EMIT Changed();
}

void Catalogue::SetLanguage(const QString &code)
{
    m_config.SetViewerLanguage(code);
    m_config.WriteString(u"USER\\DataBaseSprache"_s, code);
    m_config.WriteString(u"USER\\DokuSprache"_s, code);
    Q_EMIT LanguageChanged();
}

void Catalogue::ReloadFilter()
{
    m_database.GetFilter().LoadFromConfig(m_config, nullptr);
    Q_EMIT FilterChanged();
}

#include "moc_catalogue.cpp"
