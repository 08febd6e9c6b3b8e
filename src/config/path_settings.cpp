/*
 * Maps drives and servers of other computers to folders here and keeps them in the registry, with
 * the code page of 8-bit texts. Each place is one value below the Paths key: the root is its name,
 * the folder its data. Load and Apply run their steps through Try, which turns a std::exception
 * into a warning, while Save lets it reach the caller.
 */
#include "config/path_settings.h"

#include "base/path_map.h"
#include "base/registry.h"
#include "base/wide_text.h"
#include "config/program_settings.h"

namespace
{
const QString placesKey = Settings::registryKey + u"\\Paths"_s;
const QString codePageName = u"AnsiCodePage"_s;

// What is wrong with one of them must not keep the program from starting.
void Try(const std::function<void()> &apply)
{
    try {
        apply();
    } catch (const std::exception &e) {
        qWarning("A setting for paths of other computers does not work: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}
} // namespace

QString PathSettings::RootFromText(const QString &text)
{
    static const QRegularExpression drive(u"^[A-Ya-y]:?\\\\?$"_s);
    static const QRegularExpression server(u"^\\\\\\\\[^\\\\:*?\"<>|]+(\\\\[^\\\\:*?\"<>|]+)*\\\\?$"_s);
    const QString root = TrimText(text).replace(u'/', u'\\');
    if (drive.match(root).hasMatch())
        return UpperCaseText(root.left(1)) + u':';
    // endsWith counts as 1 or 0, so one closing backslash is cut: "//server/share/" becomes
    // "\\server\share".
    return server.match(root).hasMatch() ? root.mid(0, root.size() - root.endsWith(u'\\')) : QString();
}

PathSettings PathSettings::Load()
{
    PathSettings settings;
    Try([&] {
        for (const QString &root : RegistryStore::Instance().ValueNames(RegistryStore::CurrentUser, placesKey)) {
            if (!root.isEmpty())
                settings.places.append({root, RegReadText(RegistryStore::CurrentUser, placesKey, root)});
        }
        const QString codePage = RegReadTextDef(RegistryStore::CurrentUser, Settings::registryKey, codePageName);
        if (!codePage.isEmpty())
            settings.ansiCodePage = codePage.toLatin1();
    });
    return settings;
}

void PathSettings::Save() const
{
    // Without this, places taken off the list would come back with the next Load.
    RegistryStore::Instance().DeleteKey(RegistryStore::CurrentUser, placesKey);
    for (const Place &place : places)
        RegWriteText(RegistryStore::CurrentUser, placesKey, place.root, place.folder);
    RegWriteText(RegistryStore::CurrentUser, Settings::registryKey, codePageName, QString::fromLatin1(ansiCodePage));
}

void PathSettings::Apply() const
{
    for (const Place &place : places) {
        // One Try for each place, so that a bad one does not hold up those after it. The root must
        // not be empty, as its first character is read.
        Try([&] {
            if (place.root.startsWith(u'\\'))
                PathMap::SetServer(place.root, place.folder);
            else
                PathMap::SetDrive(place.root[0], place.folder);
        });
    }
    Try([&] { SetAnsiCodePage(ansiCodePage); });
}
