/*
 * Renames a damaged file out of the way and tells the user later, through the event loop.
 */
#include "base/damaged_file.h"

#include "base/translation.h"
#include "base/user_interaction.h"

#include <QFile>
#include <QTimer>

void PutDamagedFileAside(const QString &fileName, const QString &whatHappened)
{
    const QString aside = fileName + ".damaged"_L1;
    // QFile::rename refuses an existing target, so an earlier .damaged file is deleted first.
    QFile::remove(aside);
    if (!QFile::rename(fileName, aside))
        throw CVException(TranslateWideText(u"!!Datei %s ist beschädigt"_s).replace("%s"_L1, fileName));
    // Without an application there is no event loop to run the timer.
    if (!QCoreApplication::instance())
        return;
    constexpr int startMs = 1000;
    QTimer::singleShot(startMs, QCoreApplication::instance(), [whatHappened, aside] {
        ShowInfoMessage(TranslateWideText(whatHappened) + u' ' +
                        TranslateWideText(u"!!Die beschädigte Datei liegt hier:"_s) + u"\r\n"_s + aside);
    });
}
