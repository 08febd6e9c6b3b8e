/*
 * Checks whether the user's data and documents folders can be written, and if either cannot,
 * points the environment to a temporary home. This must happen before other code looks up those
 * folders.
 */
#include "host/temporary_home.h"

#include "base/translation.h"
#include "base/user_interaction.h"

#include <QFileInfo>
#include <QStandardPaths>

// By its rights: on a full disk the user's folders stay what they are.
static bool IsAllowedToWrite(QString folder)
{
    // Climbs to the nearest existing ancestor, since a missing folder would have to be created
    // there: if /home/a/.local is missing, /home/a is tested. The root is its own path, which ends
    // the loop.
    while (!QFileInfo::exists(folder) && folder != QFileInfo(folder).path())
        folder = QFileInfo(folder).path();
    return QFileInfo(folder).isWritable();
}

TemporaryHome::TemporaryHome()
{
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    m_keepsSettings = IsAllowedToWrite(data);
    if (m_keepsSettings && IsAllowedToWrite(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)))
        return;
    m_folder.emplace();
    if (!m_folder->isValid()) {
        m_folder.reset();
        return;
    }
    qputenv("HOME", QFile::encodeName(m_folder->path()));
    // If set, these would take precedence over the new HOME.
    for (const char *name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        qunsetenv(name);
    // Uses the path looked up before HOME changed, so settings stay in the user's real folder.
    if (m_keepsSettings)
        qputenv("XDG_DATA_HOME", QFile::encodeName(data));
}

void TemporaryHome::TellUser() const
{
    if (!m_folder)
        return;
    ShowInfoMessage(TranslateText(
        m_keepsSettings ? u"!!In Ihrem Ordner für Dokumente kann nichts gespeichert werden. Notizen, Bestellungen und "
                          "Ihre Einstellungen zu Katalogen gehen verloren, wenn Sie das Programm beenden."_s
                        : u"!!In Ihren eigenen Ordnern kann nichts gespeichert werden. Einstellungen, Notizen und "
                          "Bestellungen gehen verloren, wenn Sie das Programm beenden."_s));
}
