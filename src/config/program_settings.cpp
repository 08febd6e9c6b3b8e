/*
 * Gives named access to single settings of a catalogue and its user. The plain methods read or
 * write one key at each call; the database version and the local database folder are also kept in
 * members, each with its own rule for when it is read again. The flags for log files lie in the
 * registry instead, and WriteSplashIni copies a few settings into a small file beside the main
 * configuration file.
 */
#include "config/config_facade.h"

#include "base/file_system.h"
#include "base/ini_files.h"
#include "base/registry.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "config/user_folder.h"
#include "db/model/database_types.h"

namespace
{
const QString versionKey = u"DATABASE\\Version"_s;

bool ReadProgramFlag(const QString &name)
{
    try {
        return RegReadNumberDef(RegistryStore::CurrentUser, Settings::registryKey, name, 0) != 0;
    } catch (const CVException &) {
        return false; // a flag that cannot be read is off
    }
}
} // namespace

// Asked for every row that is written, so the text becomes a number only when it has changed.
double TVakConfig::GetDataBaseVersion()
{
    const QString text = ReadString(versionKey);
    if (text != m_databaseVersionText) {
        m_databaseVersion = ReadFloat(versionKey, DefaultDataBaseVersion);
        // Set after the conversion: if ReadFloat raises an exception, the next call tries again.
        m_databaseVersionText = text;
    }
    return m_databaseVersion;
}

void TVakConfig::SetDataBaseVersion(double version)
{
    // The kept number needs no update here, since GetDataBaseVersion notices the changed text.
    WriteFloat(versionKey, version);
}

QString TVakConfig::GetDataBaseType()
{
    return Read(Settings::databaseType);
}

QString TVakConfig::GetLocalDataBaseFolder(const QString &defaultFolder)
{
    // Once found, the folder stays until GetPelmarIstRunning is true, even if a later caller
    // passes another default. For a type that is unknown or has no files, the former value is
    // returned, which may be empty.
    if (GetPelmarIstRunning() || m_localDataBaseFolder.isEmpty()) {
        const DatabaseType *type = FindDatabaseType(GetDataBaseType());
        if (type && type->IsFiles())
            m_localDataBaseFolder = ReadFileName(type->LocalFolderKey(), defaultFolder);
    }
    return m_localDataBaseFolder;
}

QString TVakConfig::GetPdfPath()
{
    return Read(Settings::pdfFolder);
}

void TVakConfig::SetPdfPath(const QString &folder)
{
    Write(Settings::pdfFolder, folder);
}

QString TVakConfig::GetCurrency()
{
    return Read(Settings::currency);
}

void TVakConfig::SetCurrency(const QString &code)
{
    Write(Settings::currency, code);
}

void TVakConfig::SetAllCurrencies(const QStringList &list)
{
    WriteStringList(u"USER\\Preis\\allwkz"_s, list);
}

QString TVakConfig::GetKennung(bool withAux)
{
    // The folder name is the first line and each further identifier adds one, so two of them give
    // three lines.
    QString text = CatalogueFolderName(*this);
    if (withAux) {
        for (const QString &identifier : Read(Settings::auxIdentifiers))
            text += u"\r\n"_s + identifier;
    }
    return text;
}

QString TVakConfig::GetCatalogUserDirectory()
{
    return StripTrailingDelimiters(GetUserDirectory() + u'\\' + UserFolder::GetName(*this));
}

QString TVakConfig::ExpandRelativePath(const QString &path)
{
    const QString root = GetRootDirectoryForWriteFileName();
    // The leading :: is needed, as the method would otherwise hide the free function of the same
    // name.
    return ::ExpandRelativePath(path, ExtractPathUpToDelimiter(root.isEmpty() ? GetMainConfigFile() : root, u"\\"_s));
}

QString TVakConfig::ReadFilePath(const QString &key)
{
    return ReadFileName(key);
}

QString TVakConfig::ReadRelativeFileName(const QString &key)
{
    const QString fileName = ReadString(key);
    // An empty name means that no file is set, and must not be turned into a path.
    return fileName.isEmpty() ? fileName : MakeRelativeFileName(key, fileName);
}

int TVakConfig::GetPictureHeight(int kind)
{
    return kind == 1 ? ReadInteger(u"VIEWER\\Optic\\PicturesHeight\\Small"_s, 32)
                     : ReadInteger(u"VIEWER\\Optic\\PicturesHeight\\Big"_s, 64);
}

void TVakConfig::ReadDateConfiguration(TDateTypeConfig &dateConfig)
{
    dateConfig.useSystemFormat = ReadBool(u"VIEWER\\DateUseOsSettings"_s, true);
    ReadMultiSprache(u"VIEWER\\DateMultiSprachMask"_s, dateConfig.formats, u"dd\".\"MM\".\"yyyy"_s);
}

bool TVakConfig::IsUnicodeLogFile()
{
    return ReadProgramFlag(u"UnicodeLogFile"_s);
}

bool TVakConfig::GetTimeStampLogFile()
{
    return ReadProgramFlag(u"TimeStampLogFile"_s);
}

void TVakConfig::SetTimeStampLogFile(bool value)
{
    // A flag that is missing or cannot be read counts as false, so setting it to false writes
    // nothing then.
    if (ReadProgramFlag(u"TimeStampLogFile"_s) != value)
        RegistryStore::Instance().Write(RegistryStore::CurrentUser, Settings::registryKey, u"TimeStampLogFile"_s,
                                        quint32(value));
}

void TVakConfig::WriteSplashIni()
{
    const QString fileName = UniExtractFileDir(GetMainConfigFile()) + u"\\Splash.ini"_s;
    // Deleted first, so that entries of an earlier file do not stay beside the new ones.
    DeleteFileQuiet(fileName);
    TBigIniFile splash(fileName);
    splash.WriteString(u"MAIN"_s, Settings::viewerLanguage.key, GetViewerLanguage());
    splash.WriteString(u"MAIN"_s, u"PictureFile"_s, ReadRelativeFileName(u"VIEWER\\Logos\\Start"_s));
    splash.WriteBool(u"MAIN"_s, u"ShowSplash"_s, ReadBool(u"VIEWER\\Optic\\ShowSplash"_s, false));
    splash.Finish();
}
